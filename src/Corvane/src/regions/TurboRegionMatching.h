#pragma once

#include <array>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace yol {

class ZAQObject;

// In which a kind is looked for.
struct RegionsOfDomain {
    using Regions = std::vector<const ZAQObject*>;

    // What the regions of all its domains have in common, where another solver has written them.
    struct Case {
        struct Family {
            std::set<std::string> boundaries; // those with faces in it
            std::string type;                 // of all of them; empty when they have several
        };
        std::set<std::string> boundaryTypes;
        std::vector<std::string> domains;  // their names in lower case, "inlet block 2" before "inlet block"
        std::set<std::string> secondSides; // of its periodic joints
        std::map<std::string, Family> families;
    };

    const Regions& getBoundaries() const { return byType[0].second; }

    std::string domain;
    std::shared_ptr<const Case> ofCase;
    std::array<std::pair<std::string, Regions>, 5> byType{{{"BOUNDARY", {}},
                                                           {"PRIMITIVE2D", {}},
                                                           {"COMPOSITE", {}},
                                                           {"COMPOSITE PERIODIC", {}},
                                                           {"COMPOSITE INTER BLOCK", {}}}};
};

// Those of all domains of a case, by path. They are found at once: there may be thousands of domains.
std::map<std::string, RegionsOfDomain> findRegionsOfDomains(const std::string& casePath);

// The regions of a domain whose names say that they are of a kind: "Hub Region", "Periodic 1 Region" ... Users add
// their own words with the preferences "Hub Region Names" and so on. Gives paths; with the components of a split domain
// "Component:path" for each component that the region touches. What is `assigned` already is left out. In a file of
// another solver, the types of boundaries count more than names, and where no name says so, its joints and further
// words do. All its inflows are inlets, also those that lie in a wall.
std::set<std::string> matchTurboRegions(const std::string& kind, const RegionsOfDomain&,
                                        const std::set<std::string>& components, const std::set<std::string>& assigned);

// Some names leave the shape of a wall to tell which it is: a "Blade Platform" lies at the hub or the shroud, a "Hub
// Blade" is a blade or the hub beside it. Gives the kinds, such as "Hub Region"; none where the name is clear or tells
// nothing.
std::set<std::string> findWallsThatNameMayMean(const std::string& region);

} // namespace yol
