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
    // How far points may lie apart along each axis, or in any direction.
    explicit PointNumbers(const Triplet& tolerance)
        : tolerance_(std::max(tolerance[0], 1e-30f), std::max(tolerance[1], 1e-30f), std::max(tolerance[2], 1e-30f)) {}
    explicit PointNumbers(float tolerance) : PointNumbers(Triplet(tolerance, tolerance, tolerance)) {}
    // What rounding may do to a point in this box that was worked out there, as by a turn or a cut.
    static float toleranceIn(const Extents& box) {
        const Triplet greatest = findGreatest(box);
        return 2 * FLT_EPSILON * std::max({greatest[0], greatest[1], greatest[2]});
    }
    // The same for points as the results have them: each coordinate was rounded by itself. Far along a pipe the layers
    // at its wall are thinner than the last digit of the way along it.
    static Triplet tolerancesIn(const Extents& box) { return findGreatest(box) * (2 * FLT_EPSILON); }
    // Whether rounding may part two points that lie so far apart.
    static bool isWithin(const Triplet& way, const Triplet& tolerance) {
        for (size_t c = 0; c < 3; ++c)
            if (std::abs(way[c]) > tolerance[c]) // most are much further apart
                return false;
        return measure(way, tolerance) <= 1;
    }

    uint32_t number(const Triplet& point) {
        const auto cell = [&](size_t c, double shift) {
            return int64_t(std::clamp(std::floor(double(point[c]) / (4 * double(tolerance_[c])) + shift), -9e18, 9e18));
        };
        uint32_t found = none;
        double nearest = 1;
        for (int corner = 0; corner < 8; ++corner) { // the cells that a point this near may lie in
            const uint64_t key = hash(cell(0, corner & 1 ? 0.5 : -0.5), cell(1, corner & 2 ? 0.5 : -0.5),
                                      cell(2, corner & 4 ? 0.5 : -0.5));
            for (auto [at, end] = cells_.equal_range(key); at != end; ++at)
                if (const double distance = measure(points_[at->second] - point, tolerance_); distance <= nearest) {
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
    static Triplet findGreatest(const Extents& box) {
        Triplet greatest;
        for (size_t c = 0; c < 3 && isDefined(box.max[c]); ++c)
            greatest[c] = std::max(std::abs(box.min[c]), std::abs(box.max[c]));
        return greatest;
    }
    static double measure(const Triplet& way, const Triplet& tolerance) { // 1 at the limit
        double sum = 0;
        for (size_t c = 0; c < 3; ++c)
            if (way[c] != 0)
                sum += std::pow(double(way[c]) / double(std::max(tolerance[c], 1e-30f)), 2);
        return std::sqrt(sum);
    }
    static uint64_t hash(int64_t i, int64_t j, int64_t k) {
        uint64_t key = uint64_t(i) * 0x9e3779b97f4a7c15u ^ uint64_t(j) * 0xbf58476d1ce4e5b9u;
        return (key ^ key >> 29) * 0x94d049bb133111ebu ^ uint64_t(k) * 0xd6e8feb86659fd93u;
    }

    Triplet tolerance_;
    std::vector<Triplet> points_;
    std::unordered_multimap<uint64_t, uint32_t> cells_;
};

} // namespace yol
