#pragma once

#include <array>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace yol {

class ZAQObject;

// In which a kind is looked for. They are found once for all kinds: there may be thousands of domains.
struct RegionsOfDomain {
    using Regions = std::vector<const ZAQObject*>;

    explicit RegionsOfDomain(const std::string& path);
    const Regions& getBoundaries() const { return byType[0].second; }

    std::string domain;
    std::array<std::pair<std::string, Regions>, 5> byType{{{"BOUNDARY", {}},
                                                           {"PRIMITIVE2D", {}},
                                                           {"COMPOSITE", {}},
                                                           {"COMPOSITE PERIODIC", {}},
                                                           {"COMPOSITE INTER BLOCK", {}}}};
    std::set<std::string> typesOfCase; // of its boundaries, where another solver has written them
};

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
