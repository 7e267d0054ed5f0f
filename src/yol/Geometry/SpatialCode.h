#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <cstdint>
#include <span>

namespace yol {

// The place of a point on a curve that runs through all of a box and keeps neighbours together: 21 bits for each axis.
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

    uint64_t operator()(const Triplet& point) const { return code(TripletD(point), 1); }
    // Of the middle of a shape.
    uint64_t operator()(std::span<const int> nodes, const Triplet* vertices) const {
        TripletD sum;
        for (const int node : nodes)
            sum += TripletD(vertices[node]);
        return code(sum, static_cast<double>(nodes.size()));
    }

  private:
    static constexpr double last = 2097151;

    uint64_t code(const TripletD& sum, double count) const {
        uint64_t code = 0;
        for (size_t c = 0; c < 3; ++c) {
            const double place = (sum[c] / count - origin_[c]) * scale_;
            code |= spread(place > 0 ? static_cast<uint64_t>(std::min(place, last)) : 0) << c;
        }
        return code;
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
