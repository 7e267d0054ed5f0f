#pragma once

#include <map>
#include <string>
#include <vector>

namespace yol {

class ComponentSettings;
class CTransformImp_XYZ2MTS;
class TROVDIImp;

// The position of each initialised component in its machine, from 0 at the inlet: as the results file links them, or
// else the shortest way from outlet to inlet through `all`, where those that the file connects touch. Components beside
// each other have one position.
std::map<std::string, int> findComponentOffsets(const std::vector<ComponentSettings>& all,
                                                const std::map<std::string, const CTransformImp_XYZ2MTS*>& initialised,
                                                TROVDIImp& results);

} // namespace yol
