#pragma once

#include "gtm_common/topology/NameManager.h"

namespace gtm {

// All regions and assemblies of a model, and their names.
struct Topology : Object {
    static constexpr int typeId = 17;
    static Topology& create(StateManager& manager);

    void addRegion(Region& region, const std::string& wantedName = "");
    void removeRegion(Region& region);
    Regions getRegions() const;

    // Gives an assembly to each of these regions that has none.
    void buildAssemblies(const Regions& members);
    // After a link was taken away: what doesn't hang together with the region any more leaves its assembly.
    void splitAssembly(Region& region);

    // The regions that a list of names stands for, each once.
    Regions resolveLocation(const std::string& location, UnknownNames unknown) const;

    // Takes over all that another topology has, and destroys it. Of its assemblies those that aren't listed get default
    // names.
    void combine(Topology& source, const std::vector<Assembly*>& keepingNames);

    void exchange(Attributes& attributes) override;

    std::vector<Assembly*> assemblies;
    std::array<Regions, 4> regions; // by dimensionality
    NameManager* nameManager = nullptr;

  private:
    void addAssembly(Assembly& assembly, const std::string& wantedName = "");
};

} // namespace gtm
