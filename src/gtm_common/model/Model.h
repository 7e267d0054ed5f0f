#pragma once

#include "gtm_common/mesh/Representation.h"
#include "gtm_common/topology/Topology.h"

namespace gtm {

struct SimplifyOptions {
    bool keepsDirectConnections = false;
    bool combinesUnreferenced = false; // the surfaces of a volume that no composite name covers become one
};

// A mesh with its named regions: what a database holds, and what an import makes.
struct Model : Object {
    static constexpr int typeId = 12;
    static constexpr double defaultTolerance = 0.005;
    static bool isTolerance(double value) { return value >= 0 && std::isfinite(value); } // with others nothing matches
    static Model& create(Object& repository);

    // The relative tolerance, unless GTM_OVERRIDE_MATCHING_TOLERANCE gives another.
    double matchingTolerance() const;

    // Takes over all that another model has, and destroys it.
    void combine(Model& other, const std::vector<Assembly*>& keepingNames);

    // Puts as few surfaces as the topology allows in the place of these and of those connected to them, and returns
    // them. When there are several, the name goes to a composite of them.
    Regions mergeRegions(const std::string& name, const Regions& surfaces);
    void removeSurface(Region& surface);

    // Turns the composites of the assemblies' surfaces into surfaces, where nothing is lost by it.
    void simplifyTopology(const std::vector<Assembly*>& assemblies, SimplifyOptions options);

    // Fails unless all objects fit together as the operations leave them. For a model that comes from a file.
    void check() const;

    void exchange(Attributes& attributes) override;

    Topology* topology = nullptr;
    Representation* representation = nullptr;
    Mesh* mesh = nullptr;
    Object* repository = nullptr;
    double relativeTolerance = defaultTolerance;
};

} // namespace gtm
