#include "Corvane/src/compare/MovedWalls.h"

#include "Corvane/src/compare/BoundaryInterpolant.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>
#include <atomic>

namespace yol {

static constexpr double behindWall = 0.01; // by the way that it has moved: a wall's own places lie on it

MovedWalls::MovedWalls(const Geometry* flow) : flow_(flow) {}

void MovedWalls::add(const Geometry& wall, const MovedBoundary& there, const Names& inOneFrame, bool mayBeFar) {
    const TripletYOLVector &points = wall.getVertices(), &normals = wall.getVertexNormals();
    constexpr float little = 0.02f; // of the wall
    const float farthest = little * wall.getExtents().diagonal();
    const Names& domains = there.way->getDomains();
    TripletYOLVector places = there.places;
    std::vector<float> depths(points.size());
    float greatest = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        const int domain = there.way->getDomainNumber(i);
        if (domain < 0 || std::ranges::count(inOneFrame, domains[size_t(domain)]) == 0 ||
            (!mayBeFar && (points[i] - places[i]).length() > farthest))
            places[i] = Triplet::undefined();
        else if (!there.hasStayed[i])
            greatest = std::max(greatest, depths[i] = (points[i] - places[i]).dot(normals[i]));
    }
    if (greatest == 0)
        return;
    constexpr float rounding = 1.01f; // for points that lie on the wall there
    wall.getFaceTree();               // before many threads search
    if (flow_)
        flow_->prepareSearch(); // takes long, and most walls haven't moved
    walls_.push_back({&wall, there.way, std::move(places), std::move(depths), rounding * greatest, farthest, mayBeFar});
}

// Where the edge of a wall is near, the flow goes around it from one side to the other: a door in a partition, a flap
// that stands open. Both sides are one flow there, but not in the middle of a long plate.
bool MovedWalls::goesOnAround(const Triplet& place, const Triplet& outwards, double depth) const {
    constexpr std::array near = {1., 2., 4.}; // by the way that the wall has moved
    if (!flow_)
        return false;
    std::vector<float> weights;
    Triplet nearest;
    const auto isWallAt = [&](const Triplet& beside) {
        return std::ranges::any_of(walls_, [&](const Wall& wall) {
            return wall.surface->findNearestFaceAgainst(-outwards, depth / 2, beside, nearest, weights).isValid();
        });
    };
    const auto findEnd = [&](const Triplet& way) { // of the wall, before that of the flow
        for (const double moves : near) {
            const Triplet beside = place + way * float(moves * depth);
            if (!isWallAt(beside))
                return flow_->findElement(beside - outwards * float(depth / 2), weights, {}).isValid();
        }
        return false;
    };
    Triplet along = outwards.cross(std::abs(outwards[0]) < 0.7f ? Triplet(1, 0, 0) : Triplet(0, 1, 0));
    along.normalize();
    const Triplet across = outwards.cross(along);
    return std::ranges::none_of(std::array{along, -along, across, -across}, findEnd);
}

// The wall that stands there between a point and the place that was found for it. `leastBehind`: how far the place lies
// behind it, by the way that the wall has moved. Both sides of a sheet without thickness are equally near: the one that
// the point's own flow lies at counts.
MovedWalls::PlaceOnWall MovedWalls::findWallBefore(const Triplet& point, const FindInside& findInside,
                                                   const TripletD& place, double leastBehind) const {
    PlaceOnWall on;
    Triplet beside, outwards;
    for (const Wall& wall : walls_) {
        const Geometry& surface = *wall.surface;
        if (!overlap(surface.getExtents(), {point - Triplet(wall.greatest), point + Triplet(wall.greatest)}))
            continue;
        const auto findFace = [&](const Triplet& against) {
            on.face = surface.findNearestFaceAgainst(against, wall.greatest, point, beside, on.weights).shape;
            return on.face && on.face.getNormal(surface.getVertices(), outwards);
        };
        if (!findFace({}) || ((beside - findInside()).dot(outwards) < 0 && !findFace(Triplet(outwards))))
            continue;
        TripletD there;
        double depth = 0;
        bool isThere = true;
        for (size_t k = 0; k < on.weights.size(); ++k) {
            const auto vertex = size_t(on.face.getVertex(int(k)));
            isThere &= !wall.places[vertex].isUndefined();
            depth += on.weights[k] * wall.depths[vertex];
            there += TripletD(wall.places[vertex]) * on.weights[k];
        }
        if (!isThere || depth <= 0 || (place - there).dot(TripletD(outwards)) <= leastBehind * depth)
            continue;
        on.isFar = (Triplet(there) - beside).length() > wall.farthest;
        if (on.isFar && !goesOnAround(beside, outwards, depth))
            continue;
        on.wall = &wall;
        on.place = Triplet(there);
        return on;
    }
    return {};
}

std::vector<size_t> MovedWalls::bringBack(const std::vector<size_t>& some, const PointsOfDomain& points,
                                          const HybridInterpolant& way, std::vector<PointsOnBoundary>& found) const {
    constexpr double onWall = -0.01; // a search there may have found the far side of a sheet
    if (walls_.empty())
        return {};
    const auto numberOf = [&](size_t k) { return some.empty() ? k : some[k]; };
    std::vector<PlaceOnWall> places(some.empty() ? points.places.size() : some.size());
    parallelFor(places.size(), 512, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (const size_t point = numberOf(i); isFound(&way, point))
                places[i] = findWallBefore(
                    points.places[point], [&] { return points.findInside(point); }, findPlace(way, point), onWall);
    });
    std::vector<size_t> withoutTwin;
    for (size_t i = 0; i < places.size(); ++i) {
        if (places[i].isFar)
            withoutTwin.push_back(numberOf(i));
        if (!places[i].wall || places[i].isFar)
            continue;
        auto on = std::ranges::find(found, places[i].wall->way, &PointsOnBoundary::there);
        if (on == found.end())
            on = found.insert(on, {.there = places[i].wall->way});
        on->points.push_back(numberOf(i));
        for (size_t k = 0; k < places[i].weights.size(); ++k) {
            on->mixed.push_back(places[i].face.getVertex(int(k)));
            on->weights.push_back(places[i].weights[k]);
        }
        on->offsets.push_back(on->mixed.size());
    }
    return withoutTwin;
}

std::vector<char> MovedWalls::findThoseBehind(const TripletYOLVector& places) const {
    std::vector<char> areBehind(places.size());
    parallelFor(places.size(), 512, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Wall* const wall = findWallBefore(
                                         places[i], [&] { return places[i]; }, TripletD(places[i]), behindWall)
                                         .wall;
            areBehind[i] = wall && wall->mayBeFar;
        }
    });
    return areBehind;
}

bool MovedWalls::bringBack(const Geometry& boundary, const TripletYOLVector& places, const std::vector<char>& areKnown,
                           TripletYOLVector& points) const {
    if (walls_.empty())
        return false;
    const TripletYOLVector inside = findPointsInside(boundary);
    std::atomic<bool> isAny = false;
    parallelFor(points.size(), 512, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (places[i].isUndefined() || (!areKnown.empty() && areKnown[i]))
                continue;
            const PlaceOnWall on = findWallBefore(
                points[i], [&] { return inside[i]; }, TripletD(places[i]), behindWall);
            if (on.wall && !on.isFar) {
                points[i] = on.place;
                isAny = true;
            }
        }
    });
    return isAny;
}

} // namespace yol
