#pragma once

#include "yol/DataHandling/WeightedSum.h"

#include <functional>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;
class Variable;

// Where two fluids lie side by side, as water under air, what tells them apart is a step. Its surface meets a wall at
// any angle: on a hull's flare it is level. Other quantities hardly change straight across the flow beside a wall.
bool isFluidStep(const Variable& variable);
bool isVolumeFraction(const std::string& variable);
bool hasPhases(const TROVDIImp& results);

// What it comes to on ways from the middles of some elements, which count through all sets of the mesh: as the elements
// around each tell, and between their values. UNDEFINED where one has none.
std::vector<float> followFluidStep(const Variable& variable, const DomainGeometry& mesh, std::span<const int> elements,
                                   std::span<const Triplet> ways);

// What a variable has at the nodes of some face sets, with the weight of the elements around them: as it goes on from
// the middles of these.
using FollowFromElements =
    std::function<std::vector<float>(const std::vector<int>& elements, const std::vector<Triplet>& ways)>;
std::vector<std::pair<int, WeightedMean>> goOnToNodes(const DomainGeometry& mesh, const std::vector<int>& faceSets,
                                                      const FollowFromElements& follow);

} // namespace yol
