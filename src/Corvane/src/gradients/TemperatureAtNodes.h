#pragma once

#include "Corvane/src/gradients/StoredHeat.h"
#include "Corvane/src/store/DomainGeometry.h"

#include <array>
#include <limits>
#include <map>
#include <span>
#include <vector>

namespace yol {

// A solid that has its temperature at the nodes.
struct TemperatureAtNodes {
    const DomainGeometry* mesh = nullptr; // null when the domain takes no part
    const FloatYOLVector* values = nullptr;
    std::array<const FloatYOLVector*, 3> conductivities = {}; // along the axes; null when they aren't known
    TripletYOLVector* slopes = nullptr;                       // at the nodes
    std::vector<int> closed = {};                             // face sets through which nothing flows
    std::vector<int> endsOfSlice = {};             // nor through these where a single element lies between them
    std::span<const int> joined = {};              // nodes where another block of its material goes on, ascending
    StoredAtNodes stored = {};                     // as it warms up
    std::map<uint32_t, uint32_t> beyondWalls = {}; // the solids that touch its outer faces, though these count as walls

    double getValue(int node) const { return valueAt(*values, node); }
    // Along each axis: as if all solids conducted alike, where that isn't known.
    TripletD getConductivity(int node) const {
        const auto& [x, y, z] = conductivities;
        return x ? TripletD(valueAt(*x, node), valueAt(*y, node), valueAt(*z, node)) : TripletD(1, 1, 1);
    }

  private:
    static double valueAt(const FloatYOLVector& values, int node) {
        const auto i = size_t(node);
        return i < values.size() && isDefined(values[i]) ? double(values[i]) : std::numeric_limits<double>::quiet_NaN();
    }
};

// What flows down a slope, against it.
inline TripletD findFlow(const TripletD& slope, const TripletD& conductivity) {
    return {slope[0] * conductivity[0], slope[1] * conductivity[1], slope[2] * conductivity[2]};
}

} // namespace yol
