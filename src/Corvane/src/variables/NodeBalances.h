#pragma once

#include "Corvane/src/store/JointFaces.h"
#include "Corvane/src/store/SharedNodes.h"

#include <array>
#include <optional>
#include <span>

namespace yol {

// A solid that has its temperature at the nodes.
struct TemperatureAtNodes {
    const DomainGeometry* mesh = nullptr; // null when the domain takes no part
    const FloatYOLVector* values = nullptr;
    std::array<const FloatYOLVector*, 3> conductivities = {}; // along the axes; null when they aren't known
    TripletYOLVector* slopes = nullptr;                       // at the nodes
    std::vector<int> closed = {};                             // face sets through which nothing flows
    std::vector<int> endsOfSlice = {}; // nor through these where a single element lies between them
    std::span<const int> joined = {};  // nodes where another block of its material goes on, ascending
};

enum class Conduction { known, alike, unknown };

// The slopes on the outer faces of solids that have edges around which heat flows unevenly, as at the foot of a fin or
// the end of a heater, or are a single element thick somewhere; none for others. The nodes there get them, too. The
// temperature bends without end there, and no values tell how its slope goes on to the side. But what the elements
// around a node take from it has come through the sides on which it lies: that is exact for what finite elements have
// balanced. `shared`: nodes at which the solids touch, and `contacts` the faces there. Heat passes these. Where nobody
// knows how the solids conduct beside each other, it tells that, too: nothing if it doesn't.
std::optional<std::vector<TripletYOLVector>> findSlopesOnSides(const std::vector<TemperatureAtNodes>& solids,
                                                               const SharedNodes& shared, const JointFaces& contacts,
                                                               Conduction conduction);

} // namespace yol
