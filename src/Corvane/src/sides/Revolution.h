#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <cmath>
#include <vector>

namespace yol {

class DomainGeometry;
class Variable;

// What the sheet of a two-dimensional case stands for. Where the case is axially symmetric, each cell and face is a
// ring around the axis: the farther from there, the larger. Hardly any file tells that, but what flows from cell to
// cell does: only in the right shape nothing is lost on the way.
struct Revolution {
    int outwards = -1; // the axis of coordinates that leads away from the one it goes around; none in a plane flow
    double rim = 1;    // the farthest place on that

    // What areas and volumes in the sheet count there, beside those at the rim: nothing on the axis.
    double sizeAt(const TripletD& place) const {
        constexpr double rounding = 1e-6;
        const double size = isPlane() ? 1 : std::abs(place[size_t(outwards)]) / rim;
        return size > rounding ? size : 0;
    }
    bool isPlane() const { return outwards < 0; }
    bool operator==(const Revolution&) const = default;

    // The plane comes first, and is the only one unless the meshes are a single layer of cells beside an axis.
    static std::vector<Revolution> findPossible(const std::vector<const DomainGeometry*>& meshes);
    // `left`: the part of all flows that is lost on the way, in two shapes. In doubt the first one holds: by chance
    // heaters, fins and what warms up may fit the other one somewhat better.
    static bool isBetter(double left, double leftInFirst, double clearly = 0.1) {
        constexpr double rounding = 1e-4;
        return leftInFirst > rounding && left < clearly * leftInFirst;
    }
    // By the velocity in the cells. `density`: null for a fluid of one density.
    static Revolution find(const Variable& velocity, const Variable* density, const DomainGeometry& mesh);
};

} // namespace yol
