#pragma once

#include "bastel/RegionDefinition.h"

#include <functional>
#include <map>
#include <optional>
#include <set>

namespace bastel {

enum class MapType { gtm = 1, secondary = 2, primary = 3 }; // lowest, highest and middle level of an atlas
const char* mapTypeName(MapType type);                      // "GTM", "SECONDARY" and "PRIMARY"

// A named collection of region definitions, alone or as one level of a RegionAtlas.
//
// A map knows the names that it defines (composites) and those that it takes for regions of the mesh (primitives):
// the ones declared as explicit primitives, the components of its definitions, and all names of the levels below.
// A name is defined once in an atlas, and never in terms of itself. All lists are in ascending order of tokens.
class RegionMap {
  public:
    explicit RegionMap(std::string name) : name_(std::move(name)) {}
    RegionMap(const RegionMap&) = delete;
    RegionMap& operator=(const RegionMap&) = delete;

    const std::string& getName() const { return name_; }
    void setName(std::string name) { name_ = std::move(name); }
    const std::string& getOwner() const { return owner_; } // may be empty
    void setOwner(std::string owner) { owner_ = std::move(owner); }
    MapType getType() const; // a map outside an atlas has none

    void addRegionDefinition(const RegionDefinition& definition);
    void removeRegionDefinition(std::string_view name); // what others use stays as a primitive
    void replaceRegionDefinition(std::string_view name, const RegionDefinition& changed); // may have another name
    void addExplicitPrimitive(std::string_view name);
    void removeExplicitPrimitive(std::string_view name);

    bool hasName(std::string_view name) const { return knows(NameDictionary::lookup(name)); }
    bool definesName(std::string_view name) const { return findDefinition(NameDictionary::lookup(name)); }
    bool isExplicitPrimitive(std::string_view name) const;
    const RegionDefinition& regionDefinitionFromName(std::string_view name) const;

    StringList getAllCompositeNames() const;
    StringList explicitPrimitives() const;
    StringList implicitPrimitives() const;  // components of the map's definitions, defined here or not
    StringList inheritedPrimitives() const; // names of the levels below
    StringList primitives() const;          // all names but the composites
    StringList exportedNames() const;       // all names
    StringList taggedNames(std::string_view tag) const;

    std::string getZAQ(bool withPrimitives) const; // command text: a REGION MAP object

  private:
    friend class RegionAtlas;
    // What the atlas that holds the map is told: a definition left or joined it, or its explicit primitives changed.
    enum class Change { removed = 0, added = 1, primitives };
    using ChangeHandler = std::function<void(const RegionMap& map, Change change, const std::string& name)>;

    std::string name_;
    std::string owner_;
    std::map<NameToken, RegionDefinition> composites_;
    std::set<NameToken> explicitPrimitives_;
    std::map<NameToken, int> uses_; // by how many component lists of the map

    std::optional<MapType> type_; // this and the following are set by the atlas that holds the map
    RegionMap* below_ = nullptr;
    RegionMap* above_ = nullptr;
    ChangeHandler changeHandler_;

    const RegionDefinition* findDefinition(NameToken name) const;         // of this map
    const RegionDefinition* findDefinitionAnywhere(NameToken name) const; // or of another level
    const RegionMap* findDefiningMapAbove(NameToken name) const;
    bool knows(NameToken name) const;
    bool uses(NameToken name) const { return uses_.contains(name); }
    bool isUsedAnywhere(NameToken name) const;
    void checkAddition(const RegionDefinition& definition) const;
    void checkLevels(const RegionDefinition& definition) const;
    void checkNoCycle(const RegionDefinition& definition) const;
    void insert(const RegionDefinition& definition);
    RegionDefinition extract(NameToken name);
    void countUses(const RegionDefinition& definition, int change);
    void tellChange(Change change, const std::string& name) const;
};

} // namespace bastel
