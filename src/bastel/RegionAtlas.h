#pragma once

#include "bastel/RegionMap.h"
#include "bastel/ResolutionCache.h"

#include <memory>

namespace bastel {

// Tells for every region name of a case which regions of the mesh it stands for.
//
//     RegionAtlas atlas("Composites");
//     RegionMap& map = atlas.addMap(std::make_unique<RegionMap>("GTM MAP"), MapType::gtm);
//     map.addRegionDefinition({"Walls", Combination::unite, {"casing", "hub"}});
//     atlas.resolveName("Walls"); // casing, hub
//
// Up to three maps lie on top of each other: GTM, PRIMARY and SECONDARY. A map may use the names of the maps below it.
class RegionAtlas {
  public:
    explicit RegionAtlas(std::string name);
    RegionAtlas(const RegionAtlas&) = delete;
    RegionAtlas& operator=(const RegionAtlas&) = delete;

    const std::string& getName() const { return name_; }
    void setName(std::string name) { name_ = std::move(name); }

    // A map that doesn't fit stays with the caller.
    RegionMap& addMap(std::unique_ptr<RegionMap>&& map, MapType type);
    std::unique_ptr<RegionMap> detachMap(MapType type);
    bool hasMap(MapType type) const { return slot(type) != nullptr; }
    RegionMap& getMap(MapType type) const;

    bool findName(std::string_view name) const { return top() && top()->hasName(name); }
    bool isPrimitive(std::string_view name) const { return !findDefinition(NameDictionary::lookup(name)); }
    const RegionDefinition& definitionByName(std::string_view name) const;

    // The primitive names that a name stands for. A name that the atlas doesn't know stands for itself, but one that
    // the process never met is an error.
    std::vector<std::string> resolveName(std::string_view name) const;
    std::vector<std::string> resolveDefinition(const RegionDefinition& definition) const;

    StringList exportedNames() const; // all names
    StringList compositeNames() const;
    StringList primitiveNames() const;
    StringList namesWithTag(std::string_view tag) const;
    // Composite names, grouped by the tags in the order of the list, alphabetically in each group. Two words of the
    // list stand for the names without tags and for those that nothing else selects.
    std::vector<std::string> orderByTags(std::string_view tags, std::string_view untaggedWord,
                                         std::string_view restWord) const;

    // Hears of each definition that joins or leaves the PRIMARY or SECONDARY map.
    using NameManager = std::function<void(bool isAdded, const std::string& name)>;
    void setNameManager(NameManager manager);

    std::string getZAQ() const; // command text: a REGION ATLAS object

  private:
    std::string name_;
    std::unique_ptr<RegionMap> maps_[3]; // from the lowest level up
    NameManager nameManager_;
    mutable ResolutionCache cache_;

    const std::unique_ptr<RegionMap>& slot(MapType type) const;
    std::unique_ptr<RegionMap>& slot(MapType type);
    const RegionMap* top() const;
    const RegionDefinition* findDefinition(NameToken name) const;
    void checkComposites(const RegionMap& map, MapType type) const;
    void checkPrimitives(const RegionMap& map, MapType type) const;
    void linkMaps();
    void handleChange(const RegionMap& map, RegionMap::Change change, const std::string& name);
};

} // namespace bastel
