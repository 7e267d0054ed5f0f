#pragma once

#include "bastel/StringList.h"

#include <array>

namespace bastel {

enum class Combination {
    unite = 1,
    intersection,
    complement, // known to texts, but not supported
    difference,
    symmetricDifference,
    merge, // known to texts, but not supported
    alias,
};
const char* combinationName(Combination combination); // as texts have it: "Symmetric Difference"
Combination combinationOf(std::string_view name);     // exactly as written
bool isTwoSided(Combination combination);             // has the lists A and B

enum class Side { a = 1, b = 2 };

// How a composite region is made of others: the union of two surfaces, one volume without another.
//
//     map.addRegionDefinition({"Walls", Combination::unite, {"casing", "hub"}});
//
// Differences and symmetric differences have a second list of components. A difference takes away the names of its
// second list as they stand: composites there aren't resolved.
class RegionDefinition {
  public:
    RegionDefinition(std::string_view name, Combination combination, const std::vector<std::string>& listA,
                     const std::vector<std::string>& listB = {});

    const std::string& getName() const { return NameDictionary::name(name_); }
    NameToken getToken() const { return name_; }
    Combination getCombination() const { return combination_; }
    bool isTwoSided() const { return bastel::isTwoSided(combination_); }
    const StringList& getComponents(Side side) const { return components_[indexOf(side)]; }
    const StringList& getTags() const { return tags_; }

    // To change a definition of a map, change a copy and call RegionMap::replaceRegionDefinition. Components may be
    // incomplete in between; checkComponents (called when a definition joins a map) tells what is wrong.
    void rename(std::string_view name);
    void setCombination(Combination combination); // one-sided ones drop list B
    void addComponents(Side side, const std::vector<std::string>& names);
    void removeComponents(Side side, const std::vector<std::string>& names); // must be there; one must stay
    void replaceComponents(Side side, const std::vector<std::string>& names);
    void checkComponents() const;

    void addTag(const std::string& tag);
    void removeTag(const std::string& tag);
    bool hasTag(std::string_view tag) const { return tags_.contains(tag); }

    // The name, or a substitute for one that object lines can't hold; "Real Name" then stands in the object.
    std::string getObjectName() const;
    std::string getZAQ() const; // command text: a REGION object

  private:
    NameToken name_ = 0;
    Combination combination_;
    std::array<StringList, 2> components_; // the second one of two-sided combinations only
    StringList tags_;

    std::size_t indexOf(Side side) const; // fails when the combination has no such side
    void checkNotOwnComponent(NameToken name) const;
};

} // namespace bastel
