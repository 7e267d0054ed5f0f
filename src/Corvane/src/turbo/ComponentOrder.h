#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

namespace yol {

class ComponentSettings;
class TROVDIImp;

// The position of each wanted component along the flow, from 0. It is the one that the results file gives, unless the
// user prefers otherwise or the file lacks some. Else a component follows the one whose outlet faces its inlet, or
// which the file names as upstream of it; `all` holds the whole machine, so that gaps don't break the chain.
std::map<std::string, int> findComponentOffsets(const std::vector<ComponentSettings>& all,
                                                const std::set<std::string>& wanted, TROVDIImp& results);

} // namespace yol
