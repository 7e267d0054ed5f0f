#include "Corvane/src/streamlines/SurfaceJoints.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/ZAQPath.h"

namespace yol {

namespace {

// As parts of the length of a side.
constexpr double rounding = 1e-4; // between the two sides of a joint
constexpr double gap = 0.05;      // where meshes of different fineness meet on a curved surface
constexpr double reach = 0.5;     // within which a much longer side may lie that far away

// A side and how its face lies there.
struct Border {
    TripletD from, along;
    TripletD normal, outward; // of length 1

    Border(const Side& side, const TripletYOLVector& vertices)
        : from(vertices[size_t(side.first)]), along(TripletD(vertices[size_t(side.second)]) - from),
          normal(FacePolygon(side.face, vertices).normal().value_or(TripletD())), outward(along.cross(normal)) {
        outward.normalize();
    }
    double getDistance(const TripletD& place) const { return (findNearestOnSide(from, along, place) - place).length(); }
};

// From 0 to 1: how far the other side runs along the own one. At a vertex where many surfaces meet, all touch the
// place.
double rateOverlap(const Border& own, const Border& other, const TripletD& place) {
    const bool isInFirstHalf = (place - own.from).dot(own.along) < own.along.dot(own.along) / 2;
    const TripletD on = own.along * (isInFirstHalf ? 0.1 : -0.1);
    return on.length() > 0 ? std::max(1 - other.getDistance(place + on) / on.length(), 0.0) : 0;
}

// How well a line goes on from one face to another: not at all below 0.
double rate(const Border& own, const Border& other, const TripletD& place) {
    const double straightness = -own.outward.dot(other.outward);
    const double distance = other.getDistance(place), size = std::max(own.along.length(), other.along.length());
    const double greatest = std::max({std::fabs(place.x()), std::fabs(place.y()), std::fabs(place.z())});
    if (distance <= rounding * size + 4 * double(FLT_EPSILON) * greatest)
        return 3 + 3 * rateOverlap(own, other, place) + straightness + // also around a corner
               0.1 * own.normal.dot(other.normal);
    return straightness > 0.5 && distance <= gap * size ? 1 - distance / size : -1;
}

// The mesh itself joins what has a vertex in common, but for sides in one place: a cut close to a node of the mesh may
// have two vertices there, with a thin face between them that lies in the next block.
bool areNeighbours(const SurfaceRims::Rim& a, const SurfaceRims::Rim& b, const TripletYOLVector& vertices) {
    if (a.surface != b.surface || a.side.face == b.side.face)
        return a.surface == b.surface;
    using Ends = std::pair<int, int>;
    for (const Ends& own : {Ends(a.side.first, a.side.second), Ends(a.side.second, a.side.first)})
        for (const Ends& other : {Ends(b.side.first, b.side.second), Ends(b.side.second, b.side.first)})
            if (own.first == other.first) {
                const auto distance = [&](int from, int to) {
                    return (TripletD(vertices[size_t(from)]) - TripletD(vertices[size_t(to)])).length();
                };
                return distance(own.second, other.second) > rounding * distance(own.first, own.second);
            }
    return false;
}

std::vector<const Geometry*> getMeshes(std::span<const StreamSurface> surfaces) {
    std::vector<const Geometry*> meshes;
    std::ranges::transform(surfaces, std::back_inserter(meshes), &StreamSurface::mesh);
    return meshes;
}

std::vector<std::vector<Side>> findFreeSides(std::span<const StreamSurface> surfaces) {
    std::vector<std::vector<Side>> free(surfaces.size());
    parallelFor(free.size(), 1, [&](size_t s, size_t) { free[s] = surfaces[s].sides.getFreeSides(); });
    return free;
}

} // namespace

SurfaceJoints::SurfaceJoints(std::span<const StreamSurface> surfaces)
    : rims_(getMeshes(surfaces), findFreeSides(surfaces)) {
    std::map<std::string, size_t> numbers;
    for (const StreamSurface& surface : surfaces)
        cases_.push_back(
            numbers.emplace(ZAQPath(surface.mesh->getDomain()).getParentPath(), numbers.size()).first->second);
}

SurfaceRims::Rim SurfaceJoints::findBeyond(const SurfaceRims::Rim& rim, const TripletD& place) const {
    const Border own(rim.side, rims_.getVertices(rim));
    SurfaceRims::Rim best;
    double highest = 0;
    rims_.visitNear(place, reach * own.along.length(), [&](const SurfaceRims::Rim& other) {
        if (cases_[other.surface] != cases_[rim.surface] || areNeighbours(rim, other, rims_.getVertices(rim)))
            return;
        if (const double rating = rate(own, Border(other.side, rims_.getVertices(other)), place); rating > highest) {
            highest = rating;
            best = other;
        }
    });
    return best;
}

} // namespace yol
