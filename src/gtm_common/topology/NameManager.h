#pragma once

#include "gtm_common/topology/Atlas.h"
#include "gtm_common/topology/Region.h"

namespace gtm {

// What to do about a name that stands for nothing.
enum class UnknownNames { refuse, ignore };

// Keeps the names of a topology's regions, assemblies and composites apart. A name that is taken gets " 2", " 3" ...
class NameManager : public Object {
  public:
    static constexpr int typeId = 13;
    static NameManager& create(StateManager& manager);

    bool isNameInUse(const std::string& name) const { return names_.contains(name); }
    bool isCompositeName(const std::string& name) const { return isNameInUse(name) && !findName(name); }
    Named* findName(const std::string& name) const; // null for composite and unknown names
    const std::map<std::string, Named*>& names() const { return names_; }
    std::string makeUniqueName(const std::string& name, bool isAlwaysNumbered = false) const;

    // These give a name and an id. A wanted name is one that the command language takes.
    void nameRegion(Region& region, const std::string& wanted = "");
    void nameAssembly(Assembly& assembly, const std::string& wanted = "");
    // A region whose name from the file needs no change gets it back from one that was named earlier.
    void restoreOriginalName(Region& region);
    // Composites that use the old name go on to mean the region.
    void changeRegionName(Region& region, const std::string& wanted);
    void changeAssemblyName(Assembly& assembly, const std::string& wanted);
    // Keeps a name from being given; false when it is in use.
    bool reserveName(const std::string& name) { return names_.emplace(name, nullptr).second; }
    void removeName(const std::string& name) { names_.erase(name); }

    void createCompositeName(const Composite& composite);
    void destroyCompositeName(const std::string& name);
    Names getCompositeNames() const { return atlas->getCompositeNames(); }
    // Composites from elsewhere. They get the wanted names as far as those are free, and their members the names that
    // they have here: `renamed` tells those of regions and assemblies. Returns the names that they have got.
    Names addComposites(std::vector<Composite> composites, const Names& wanted,
                        std::map<std::string, std::string> renamed);
    // The region map of a mesh file, before its regions have names.
    void importPrimaryMap(const Names& lines);

    // The regions that a name of any kind stands for; a region may come twice.
    Regions resolveName(const std::string& name, UnknownNames unknown) const;
    bool isNameResolvable(const std::string& name) const;

    // The region map of a definition file that has only some of the regions.
    Names getActiveZAQ(const std::function<bool(const Region&)>& isWritten) const;

    void exchange(Attributes& attributes) override;

    Atlas* atlas = nullptr;
    std::string defaultAssemblyName = "Assembly";

  private:
    std::string deduceRegionName(const Region& region) const;
    void give(Named& object, const std::string& name);
    void exchangeNames(Attributes& attributes);
    void exchangeStrategy(Attributes& attributes);

    std::map<std::string, Named*> names_;
    int createdAssemblies_ = 0;
    std::vector<int> createdRegions_{0, 0, 0, 0}; // by dimensionality

    // A database may say otherwise.
    std::string defaultRegionName_ = "Region";
    int defaultRegionNameStrategy_ = 1; // 1 "Region 2.1", 2 "Region2.1"
    int regionNameStrategy_ = 2;        // 1 generated, 2 from the base name; 3 and 4 the same, always numbered
    int compositeCopyingStrategy_ = 1;
};

} // namespace gtm
