#include "Corvane/src/compare/MovedWalls.h"

#include "Corvane/src/compare/BoundaryInterpolant.h"
#include "Corvane/src/compare/PlacesInOthers.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>

namespace yol {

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
    wall.getFaceTree(); // before many threads search
    walls_.push_back({&wall, there.way, std::move(places), std::move(depths), greatest});
}

// The wall that stands there between a point and the place that was found for it.
MovedWalls::PlaceOnWall MovedWalls::findWallBefore(const Triplet& point, const TripletD& place) const {
    constexpr double rounding = 0.01; // of the way that the wall has moved
    PlaceOnWall on;
    Triplet beside, outwards;
    for (const Wall& wall : walls_) {
        const Geometry& surface = *wall.surface;
        if (!overlap(surface.getExtents(), {point - Triplet(wall.greatest), point + Triplet(wall.greatest)}))
            continue;
        on.face = surface.findNearestFaceAgainst({}, wall.greatest, point, beside, on.weights).shape;
        if (!on.face || !on.face.getNormal(surface.getVertices(), outwards))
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
        if (isThere && depth > 0 && (place - there).dot(TripletD(outwards)) > rounding * depth) {
            on.wall = &wall;
            on.place = Triplet(there);
            return on;
        }
    }
    return {};
}

void MovedWalls::bringBack(const std::vector<size_t>& some, const TripletYOLVector& points,
                           const HybridInterpolant& way, std::vector<PointsOnBoundary>& found) const {
    if (walls_.empty())
        return;
    const auto numberOf = [&](size_t k) { return some.empty() ? k : some[k]; };
    std::vector<PlaceOnWall> places(some.empty() ? points.size() : some.size());
    parallelFor(places.size(), 512, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (const size_t point = numberOf(i); isFound(&way, point))
                places[i] = findWallBefore(points[point], findPlace(way, point));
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

bool MovedWalls::bringBack(const TripletYOLVector& places, TripletYOLVector& points) const {
    bool isAny = false;
    for (size_t i = 0; i < points.size() && !walls_.empty(); ++i)
        if (const PlaceOnWall on =
                places[i].isUndefined() ? PlaceOnWall() : findWallBefore(points[i], TripletD(places[i]));
            on.wall) {
            points[i] = on.place;
            isAny = true;
        }
    return isAny;
}

} // namespace yol
