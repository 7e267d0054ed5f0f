#pragma once

#include "yol/DataHandling/FloatYOLVector.h"
#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Utilities/parallelFor.h"

#include <cfloat>
#include <cmath>
#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

namespace yol {

class Geometry;

// How far rounding alone may carry the points of a mesh from a surface, also when the mesh is a copy that was turned.
// All points share this distance, so that a side of the mesh lies in the surface as a whole or not at all.
double getRounding(const Extents& mesh);
// Further from a surface no point counts as lying on it but for rounding.
inline double getReachOfRounding(const Extents& mesh) {
    return 2.7 * getRounding(mesh);
}

// Points beside a mesh count as lying on its sides where flat faces cut off a part of something round, but never
// farther off than this.
inline double getReachOfSides(const Extents& mesh) {
    return 0.01 * double(mesh.diagonal());
}

// While it lives, getRounding() gives the same distance for all meshes within a box. So a side that two meshes share
// lies in a surface for both of them or for none. For the command thread, around parallel work.
class CommonRounding {
  public:
    explicit CommonRounding(const Extents& whole);
    ~CommonRounding();
    CommonRounding(const CommonRounding&) = delete;

  private:
    const Extents before_;
};

// Whether a distance from a place may be due to single precision alone.
inline bool isRounding(double distance, const TripletD& place) {
    return distance <= 4 * FLT_EPSILON * place.length();
}
// Whether a place beside a mesh, on the way `out` from its side, may be meant to lie on that. In an oil film a few
// digits are a part of its thickness: the mesh must be much deeper there. Its search is to be prepared.
bool isMeantOnSide(const Geometry& mesh, const TripletD& side, const TripletD& out, double deeper = 1000);

// How far beside a mesh a place may lie and still count as on its side: users type six digits. It is a small part of
// the mesh, also where that lies thousands of kilometres from the origin, as a town in the coordinates of a map.
double getSlack(const Extents& mesh);
// The same beside a plane with a normal of length 1: a town is far away on the map, but not in height.
double getSlack(const Extents& mesh, const TripletD& normal);
// The same beside one element, which may be much smaller than the mesh: a house on a map is only metres wide, and a
// nozzle stays whole in the hall that its jet blows through. The shares tell how much of each axis leads from the
// element to the place.
class SlackOfElements {
  public:
    SlackOfElements() = default;
    SlackOfElements(const Extents& mesh, const TripletD& shares);
    // Elements in thin layers are much wider than their size.
    double get(double size, double width, const TripletD& place) const {
        double rounding = 0;
        for (size_t c = 0; c < 3; ++c)
            rounding += 2 * FLT_EPSILON * std::fabs(shares_[c] * place[c]);
        return std::max({0.1 * size, std::min(most_, 0.02 * width), rounding});
    }

  private:
    double most_ = 0; // what is nothing beside the whole mesh
    TripletD shares_;
};
// What six digits leave out of a place along a direction of length 1: a tunnel is long, but not wide. Where that is the
// normal of a plane, it misses digits, too, and the plane lies further away at the end of the mesh.
double getReachOfDigits(const Extents& mesh, const TripletD& direction, bool isNormal);
// How far rounding may carry a computed value, such as a radius, from the level of an isosurface.
inline double getRounding(double level) {
    return 2 * FLT_EPSILON * std::fabs(level);
}
// The same for a variable of a mesh. It may be larger, as a coordinate along a slope is a small difference of large
// numbers. value(node) is NaN where the variable has none.
double findRounding(const Geometry& mesh, size_t count, const std::function<double(size_t)>& value, double level);
// Whether there may be an isosurface between these values, or in a side of the mesh that lies a hair beside it.
inline bool mayReach(double min, double max, double level) {
    const double beyond = getRounding(level) + 0.01 * (max - min);
    return min <= level + beyond && max >= level - beyond;
}

// The distance from which on nodes lie no more on a surface: about the rounding, in the widest gap between those of the
// nodes, so that a side of the mesh is on the surface as a whole or not at all. distance(node) is NaN without a value.
double drawLimit(size_t count, const std::function<double(size_t)>& distance, double rounding);

// A mark for each node that lies on a surface but for rounding; none when there is no such node. Elements around such a
// node reach much further, for in a thin layer far from the origin the same distance is a real one.
std::vector<uint8_t> chooseNodesOnSurface(const Geometry& mesh, size_t count, const std::vector<size_t>& candidates,
                                          const std::function<double(size_t)>& distance, double rounding);
template <class Distance>
std::vector<uint8_t> findNodesOnSurface(const Geometry& mesh, size_t count, const Distance& distance, double rounding) {
    constexpr size_t grain = 1 << 16;
    std::vector<std::vector<size_t>> found((count + grain - 1) / grain);
    parallelFor(count, grain, [&](size_t begin, size_t end) {
        for (size_t node = begin; node < end; ++node)
            if (const double away = std::fabs(distance(node)); away > 0 && away <= 3 * rounding)
                found[begin / grain].push_back(node);
    });
    std::vector<size_t> candidates;
    for (const std::vector<size_t>& some : found)
        candidates.insert(candidates.end(), some.begin(), some.end());
    return candidates.empty() ? std::vector<uint8_t>()
                              : chooseNodesOnSurface(mesh, count, candidates, distance, rounding);
}

// Makes the distances 0 of those nodes that lie on the surface but for rounding.
void settleOnSurface(const Geometry& mesh, FloatYOLVector& distances);

// The direction in which a coordinate of that name grows: its isosurfaces are planes.
inline std::optional<Triplet> findAxis(std::string_view variable) {
    if (variable.size() != 1 || variable < "X" || variable > "Z")
        return std::nullopt;
    Triplet axis;
    axis[static_cast<size_t>(variable[0] - 'X')] = 1;
    return axis;
}

} // namespace yol
