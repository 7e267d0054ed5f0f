#pragma once

#include "yol/DataHandling/Triplet.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace yol {

// Numbers for points in space, from 0: equal for those that only the rounding of numbers keeps apart, as at the joint
// of two domains.
class PointNumbers {
  public:
    explicit PointNumbers(float tolerance) : tolerance_(std::max(tolerance, 1e-30f)) {}
    // What rounding may do to a point in this box.
    static float toleranceIn(const Extents& box) {
        float greatest = 0;
        for (size_t c = 0; c < 3 && isDefined(box.max[c]); ++c)
            greatest = std::max({greatest, std::abs(box.min[c]), std::abs(box.max[c])});
        return 2 * FLT_EPSILON * greatest;
    }

    uint32_t number(const Triplet& point) {
        const auto cell = [&](size_t c, double shift) {
            return int64_t(std::clamp(std::floor(double(point[c]) / (4 * double(tolerance_)) + shift), -9e18, 9e18));
        };
        uint32_t found = none;
        float nearest = tolerance_;
        for (int corner = 0; corner < 8; ++corner) { // the cells that a point this near may lie in
            const uint64_t key = hash(cell(0, corner & 1 ? 0.5 : -0.5), cell(1, corner & 2 ? 0.5 : -0.5),
                                      cell(2, corner & 4 ? 0.5 : -0.5));
            for (auto [at, end] = cells_.equal_range(key); at != end; ++at)
                if (const float distance = (points_[at->second] - point).length(); distance <= nearest) {
                    nearest = distance;
                    found = at->second;
                }
        }
        if (found != none)
            return found;
        cells_.emplace(hash(cell(0, 0), cell(1, 0), cell(2, 0)), uint32_t(points_.size()));
        points_.push_back(point);
        return uint32_t(points_.size() - 1);
    }
    size_t size() const { return points_.size(); }

  private:
    static constexpr uint32_t none = UINT32_MAX;
    static uint64_t hash(int64_t i, int64_t j, int64_t k) {
        uint64_t key = uint64_t(i) * 0x9e3779b97f4a7c15u ^ uint64_t(j) * 0xbf58476d1ce4e5b9u;
        return (key ^ key >> 29) * 0x94d049bb133111ebu ^ uint64_t(k) * 0xd6e8feb86659fd93u;
    }

    float tolerance_;
    std::vector<Triplet> points_;
    std::unordered_multimap<uint64_t, uint32_t> cells_;
};

} // namespace yol
