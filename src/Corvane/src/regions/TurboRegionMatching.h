#pragma once

#include <set>
#include <string>

namespace yol {

// The regions of a domain whose names say that they are of a kind: "Hub Region", "Periodic 1 Region" ... Users add
// their own words with the preferences "Hub Region Names" and so on. Gives paths; with the components of a split domain
// "Component:path" for each component that the region touches. What is `assigned` already is left out. Where no name in
// a file of another solver says so, its joints, further words and the types of boundaries do.
std::set<std::string> matchTurboRegions(const std::string& kind, const std::string& domain,
                                        const std::set<std::string>& components, const std::set<std::string>& assigned);

} // namespace yol
