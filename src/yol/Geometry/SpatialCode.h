#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <array>
#include <cstdint>
#include <span>

namespace yol {

// Through each cube the curve runs in one of 24 ways. A way is known by the corner where it enters and the axis along
// which it leaves. The parts of a cube are named by one bit for each axis.
struct CurveStep {
    uint8_t place = 0; // on the curve through the cube
    uint8_t way = 0;   // through the part that lies there

    constexpr CurveStep() = default;
    constexpr CurveStep(int p, int w) : place(static_cast<uint8_t>(p)), way(static_cast<uint8_t>(w)) {}
    static constexpr CurveStep make(int way, int part) {
        const auto turn = [](int corner, int by) { return ((corner << by) | (corner >> (3 - by))) & 7; };
        const int enters = way / 3, axis = way % 3;
        const int turned = turn(part ^ enters, 2 - axis);
        const int place = turned ^ (turned >> 1) ^ (turned >> 2);
        constexpr int corners[] = {0, 0, 0, 3, 3, 6, 6, 5}, axes[] = {0, 1, 1, 2, 2, 1, 1, 0};
        return {place, (enters ^ turn(corners[place], (axis + 1) % 3)) * 3 + (axis + axes[place] + 1) % 3};
    }
};
// Two cubes at once, one in the other.
inline constexpr std::array<std::array<CurveStep, 64>, 24> curveSteps = [] {
    std::array<std::array<CurveStep, 64>, 24> steps;
    for (int way = 0; way < 24; ++way)
        for (int parts = 0; parts < 64; ++parts) {
            const CurveStep outer = CurveStep::make(way, parts >> 3), inner = CurveStep::make(outer.way, parts & 7);
            steps[static_cast<size_t>(way)][static_cast<size_t>(parts)] = {outer.place << 3 | inner.place, inner.way};
        }
    return steps;
}();

// The place of a point on a curve that runs through all of a box without a jump (Hilbert's), so that places near each
// other on the curve are neighbours in space: 20 bits for each axis.
class SpatialCode {
  public:
    explicit SpatialCode(const TripletYOLVector& points) {
        const Extents extents = getExtents(points);
        if (extents.min.isUndefined())
            return;
        const TripletD size = TripletD(extents.max) - TripletD(extents.min);
        const double longest = std::max({size.x(), size.y(), size.z()});
        origin_ = TripletD(extents.min);
        scale_ = longest > 0 ? last / longest : 0;
    }

    uint64_t operator()(const Triplet& point) const { return toCurve(getParts(TripletD(point), 1)); }

    // In two steps for the middles of many shapes: the first waits for memory, the second computes, and the processor
    // does each faster alone.
    static constexpr int bits = 60;
    uint64_t getParts(std::span<const int> nodes, const Triplet* vertices) const {
        TripletD sum;
        for (const int node : nodes)
            sum += TripletD(vertices[node]);
        return getParts(sum, static_cast<double>(nodes.size()));
    }
    // Only the first bits of the place, a multiple of 6, take less time.
    static uint64_t toCurve(uint64_t parts, int length = bits) {
        uint64_t code = 0;
        size_t way = 0;
        for (int shift = bits - 6; shift >= bits - length; shift -= 6) {
            const CurveStep step = curveSteps[way][parts >> shift & 63];
            code = code << 6 | step.place;
            way = step.way;
        }
        return code;
    }

  private:
    static constexpr double last = 1048575;

    // One bit for each axis, from the whole box to the smallest cube.
    uint64_t getParts(const TripletD& sum, double count) const {
        uint64_t parts = 0;
        for (size_t c = 0; c < 3; ++c) {
            const double place = (sum[c] / count - origin_[c]) * scale_;
            parts |= spread(place > 0 ? static_cast<uint64_t>(std::min(place, last)) : 0) << c;
        }
        return parts;
    }
    // Puts two zeros between the bits.
    static uint64_t spread(uint64_t x) {
        x = (x | x << 32) & 0x1f00000000ffff;
        x = (x | x << 16) & 0x1f0000ff0000ff;
        x = (x | x << 8) & 0x100f00f00f00f00f;
        x = (x | x << 4) & 0x10c30c30c30c30c3;
        return (x | x << 2) & 0x1249249249249249;
    }

    TripletD origin_;
    double scale_ = 0;
};

} // namespace yol
