/*
 * Moves points near a round wall to the place whose values they take. The constructor gathers the
 * meshes with round sides, areNear() compares boxes alone, and findPlace() works on one point. The
 * caller's Face keeps the last wall found, so that findWall() runs again only when the face
 * changes.
 */
#include "yol/Geometry/WallsWithin.h"

#include "yol/Geometry/BoxTree.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/OuterSides.h"

#include <cfloat>

namespace yol {

WallsWithin::WallsWithin(const std::vector<const Geometry*>& meshes) : meshes_(meshes) {
    for (const Geometry* mesh : meshes)
        if (const RoundSides& sides = mesh->getRoundSides(); sides.faces) {
            walls_.push_back(sides.faces.get());
            sides_.push_back(&sides);
            // Twice the height, as findPlace() leaves a point alone from there on.
            reach_ = std::max(reach_, 2. * std::ranges::max(sides.heights));
        }
}

bool WallsWithin::areNear(std::span<const Triplet> points) const {
    Triplet low(FLT_MAX), high(-FLT_MAX);
    for (const Triplet& point : points)
        for (size_t c = 0; c < 3; ++c) {
            low[c] = std::min(low[c], point[c] - float(reach_));
            high[c] = std::max(high[c], point[c] + float(reach_));
        }
    bool isAny = false;
    for (const Geometry* wall : walls_)
        wall->getFaceTree().visitLeaves([&](const Boxes& boxes) { return boxes.overlapping(&low[0], &high[0]); },
                                        [&](std::span<const uint32_t>) { return isAny = true; });
    return isAny;
}

std::function<Bulge(const Triplet& point)> WallsWithin::findWall(const Triplet& middle, const Triplet& normal) const {
    std::function<Bulge(const Triplet&)> bulge = findBulge(walls_, middle, normal);
    const double height = bulge(middle).height;
    if (height <= 0) // the wall lies behind the face, as in a pipe
        return {};
    // On the other side of the face: where one of the meshes has an element there, the face is a
    // joint and no wall.
    const Triplet behind = middle - normal * float(2 * height);
    const auto isBehind = [&](const Geometry* mesh) {
        std::vector<float> weights;
        return mesh->findElement(behind, weights, {}).isValid();
    };
    return std::ranges::any_of(meshes_, isBehind) ? nullptr : std::move(bulge);
}

std::optional<Triplet> WallsWithin::findPlace(const Triplet& point, Face& last) const {
    constexpr float steepest = 0.77f; // cosine between the way from a side and its normal
    double shortest = reach_, highest = 0;
    Triplet nearest;
    Shape shape;
    const Geometry* of = nullptr;
    for (size_t i = 0; i < walls_.size(); ++i)
        if (const shapeIndex face = sides_[i]->findNearest(shortest, point, nearest, last.weights); face.isValid()) {
            // Narrows the search, so that a later mesh wins only with a nearer face.
            shortest = (TripletD(point) - TripletD(nearest)).length();
            highest = sides_[i]->heights[size_t(face.second)];
            shape = face.shape;
            of = walls_[i];
        }
    if (!of || !(shortest > 0) || shortest >= 2 * highest)
        return std::nullopt;
    const Triplet way = point - nearest;
    const std::optional<TripletD> outwards = FacePolygon(shape, of->getVertices()).normal(); // of the mesh
    const double over = outwards ? -outwards->dot(TripletD(way)) : 0;                        // the flat face
    // Also ends here without a normal, as `over` is then 0 and `shortest` is not; below,
    // `outwards` has a value.
    if (over < steepest * shortest)
        return std::nullopt;
    if (shape != last.shape) {
        last.bulge = findWall(shape.calcCentroid(of->getVertices()), -Triplet(*outwards));
        last.shape = shape;
    }
    if (!last.bulge)
        return std::nullopt;
    // From the flat face up to the wall; taking off the weighted heights at the corners makes it 0
    // there.
    double wall = last.bulge(point).height + over;
    for (size_t i = 0; i < last.weights.size(); ++i) // it passes through the corners of the face
        wall -= last.weights[i] * last.bulge(of->getVertices()[size_t(shape.getVertex(int(i)))]).height;
    if (over >= 2 * wall)
        return std::nullopt;
    // With the wall at 1, a point at 1 or below goes to the face, one at 1.5 to 2/3 of its way,
    // and at 2 the factor reaches 1, where the point stays itself.
    return nearest + way * float(2 * std::max(0., over - wall) / over);
}

} // namespace yol
