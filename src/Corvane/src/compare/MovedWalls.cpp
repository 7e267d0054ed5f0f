#include "Corvane/src/compare/MovedWalls.h"

#include "Corvane/src/compare/BoundaryInterpolant.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>

namespace yol {

static constexpr double behindWall = 0.01; // by the way that it has moved: a wall's own places lie on it

void MovedWalls::add(const Geometry& wall, const MovedBoundary& there, const Names& inOneFrame) {
    const TripletYOLVector &points = wall.getVertices(), &normals = wall.getVertexNormals();
    constexpr float little = 0.02f; // of the wall: a blade that is further off has turned into another passage
    const float farthest = little * wall.getExtents().diagonal();
    const Names& domains = there.way->getDomains();
    TripletYOLVector places = there.places;
    std::vector<float> depths(points.size());
    float greatest = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        const int domain = there.way->getDomainNumber(i);
        if (domain < 0 || std::ranges::count(inOneFrame, domains[size_t(domain)]) == 0 ||
            (points[i] - places[i]).length() > farthest)
            places[i] = Triplet::undefined();
        else if (!there.hasStayed[i])
            greatest = std::max(greatest, depths[i] = (points[i] - places[i]).dot(normals[i]));
    }
    if (greatest == 0)
        return;
    constexpr float rounding = 1.01f; // for points that lie on the wall there
    wall.getFaceTree();               // before many threads search
    walls_.push_back({&wall, there.way, std::move(places), std::move(depths), rounding * greatest});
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
        if (isThere && depth > 0 && (place - there).dot(TripletD(outwards)) > leastBehind * depth) {
            on.wall = &wall;
            on.place = Triplet(there);
            return on;
        }
    }
    return {};
}

void MovedWalls::bringBack(const std::vector<size_t>& some, const PointsOfDomain& points, const HybridInterpolant& way,
                           std::vector<PointsOnBoundary>& found) const {
    constexpr double onWall = -0.01; // a search there may have found the far side of a sheet
    if (walls_.empty())
        return;
    const auto numberOf = [&](size_t k) { return some.empty() ? k : some[k]; };
    std::vector<PlaceOnWall> places(some.empty() ? points.places.size() : some.size());
    parallelFor(places.size(), 512, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (const size_t point = numberOf(i); isFound(&way, point))
                places[i] = findWallBefore(
                    points.places[point], [&] { return points.findInside(point); }, findPlace(way, point), onWall);
    });
    for (size_t i = 0; i < places.size(); ++i) {
        if (!places[i].wall)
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
}

std::vector<char> MovedWalls::findThoseBehind(const TripletYOLVector& places) const {
    std::vector<char> areBehind(places.size());
    parallelFor(places.size(), 512, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            areBehind[i] = findWallBefore(
                               places[i], [&] { return places[i]; }, TripletD(places[i]), behindWall)
                               .wall != nullptr;
    });
    return areBehind;
}

bool MovedWalls::bringBack(const Geometry& boundary, const TripletYOLVector& places, TripletYOLVector& points) const {
    if (walls_.empty())
        return false;
    const TripletYOLVector inside = findPointsInside(boundary);
    bool isAny = false;
    for (size_t i = 0; i < points.size(); ++i) {
        if (places[i].isUndefined())
            continue;
        const PlaceOnWall on = findWallBefore(
            points[i], [&] { return inside[i]; }, TripletD(places[i]), behindWall);
        if (on.wall) {
            points[i] = on.place;
            isAny = true;
        }
    }
    return isAny;
}

} // namespace yol
