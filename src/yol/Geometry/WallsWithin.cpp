#include "yol/Geometry/WallsWithin.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/OuterSides.h"
#include "yol/Geometry/SideTable.h"
#include "yol/Geometry/SurfaceOps.h"

namespace yol {
namespace {

constexpr double farthest = 2 * mostBulge, withNeighbours = 2; // of a face's length

double findSize(const Shape& face, const TripletYOLVector& vertices) {
    Triplet low, high;
    face.calcExtents(vertices, low, high);
    return (high - low).length();
}

// The faces that bend on into one beside them, and don't only end at an edge.
std::unique_ptr<Geometry> selectRound(const Geometry& faces) {
    constexpr float flat = 1e-4f, edge = 0.65f; // sines of angles between them
    const TripletYOLVector& normals = faces.getFaceNormals();
    const SideTable sides(faces.getFaceSets());
    std::vector<char> isRound(normals.size());
    for (size_t i = 0; i < sides.size(); ++i) {
        if (sides.getNumFaces(i) != 2)
            continue;
        const size_t one = sides.getFaceNumber(i, 0), other = sides.getFaceNumber(i, 1);
        const float turn = normals[one].cross(normals[other]).length();
        if (turn > flat && turn < edge)
            isRound[one] = isRound[other] = true;
    }
    return SurfaceOps::select(
        faces, [&](size_t face, std::span<const int>) { return isRound[face] != 0; }, nullptr);
}

} // namespace

WallsWithin::WallsWithin(const std::vector<const Geometry*>& meshes, const TripletYOLVector& points) : meshes_(meshes) {
    const Extents extents = getExtents(points);
    if (extents.min.isUndefined())
        return;
    for (const Geometry* mesh : meshes) {
        const std::unique_ptr<Geometry> near = selectOuterFaces(*mesh, [&](const Triplet& low, const Triplet& high) {
            const double reach = withNeighbours * (high - low).length();
            for (size_t c = 0; c < 3; ++c)
                if (low[c] - reach > extents.max[c] || high[c] + reach < extents.min[c])
                    return false;
            return true;
        });
        std::unique_ptr<Geometry> walls = near->getNumFaces() > 0 ? selectRound(*near) : nullptr;
        if (!walls || walls->getNumFaces() == 0)
            continue;
        reach_ = std::max(reach_, farthest * findLongest(*walls));
        walls->getFaceTree(); // before many threads ask
        walls_.push_back(std::move(walls));
    }
}

void WallsWithin::setFace(const Shape& shape, const Geometry& wall, const Triplet& inwards, Face& face) const {
    const TripletYOLVector& vertices = wall.getVertices();
    const std::span corners(shape.getVertices(), size_t(shape.getNumVertices()));
    face = {shape, getNormal(corners, vertices), findSize(shape, vertices), {}};
    if (face.normal.isUndefined())
        return;
    face.normal *= std::copysign(1.f, face.normal.dot(inwards));
    const Triplet middle = shape.calcCentroid(vertices);
    std::function<Bulge(const Triplet&)> bulge = findBulge(meshes_, middle, face.normal);
    const auto [height, doubt] = bulge(middle);
    if (height + doubt <= 0) // the wall lies behind the face, as in a pipe
        return;
    const double behind = 2 * std::abs(height) + 1e-3 * face.size;
    const auto isBehind = [&](const Geometry* mesh) {
        std::vector<float> weights;
        return mesh->findElement(middle - face.normal * float(behind), weights, {}).isValid();
    };
    if (std::ranges::none_of(meshes_, isBehind))
        face.bulge = std::move(bulge);
}

std::optional<Triplet> WallsWithin::findPlace(const Triplet& point, Face& last) const {
    constexpr float steepest = 0.77f; // cosine between the way from a side and its normal
    double shortest = reach_;
    Triplet nearest;
    Shape shape;
    const Geometry* of = nullptr;
    std::vector<float> weights;
    for (const auto& wall : walls_) {
        Triplet place;
        const Shape face = wall->findNearestFaceAgainst({}, shortest, point, place, weights).shape;
        if (!face)
            continue;
        shortest = (TripletD(point) - TripletD(place)).length();
        nearest = place;
        shape = face;
        of = wall.get();
    }
    if (!of || !(shortest > 0))
        return std::nullopt;
    const Triplet way = point - nearest;
    if (shape != last.shape)
        setFace(shape, *of, way, last);
    const double over = last.normal.dot(way); // the flat face
    if (!last.bulge || shortest > farthest * last.size || over < steepest * shortest)
        return std::nullopt;
    const Bulge bulge = last.bulge(point);
    const double wall = bulge.height + over + bulge.doubt;
    if (over >= 2 * wall)
        return std::nullopt;
    return nearest + way * float(2 * std::max(0., over - wall) / over);
}

} // namespace yol
