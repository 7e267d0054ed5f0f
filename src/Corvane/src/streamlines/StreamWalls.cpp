#include "Corvane/src/streamlines/StreamWalls.h"

#include "yol/Geometry/Geometry.h"

#include <numeric>

namespace yol {

namespace {

// The normal of a face that a way pierces; 0 for any other.
TripletD findPiercedNormal(std::span<const int> face, const TripletYOLVector& vertices, const TripletD& from,
                           const TripletD& along, double first) {
    constexpr double grazing = 1e-3; // a way in the plane of a wall pierces nothing
    const auto corner = [&](size_t i) { return TripletD(vertices[static_cast<size_t>(face[i])]) - from; };
    const TripletD a = corner(0);
    for (size_t i = 2; i < face.size(); ++i) {
        const TripletD b = corner(i - 1), c = corner(i), normal = (b - a).cross(c - a);
        const double slope = normal.dot(along), t = normal.dot(a) / slope;
        if (!(std::abs(slope) > grazing * normal.length() * along.length()) || !(t > first && t <= 1))
            continue;
        const double sides[] = {along.dot(a.cross(b)), along.dot(b.cross(c)), along.dot(c.cross(a))};
        if (std::ranges::all_of(sides, [](double side) { return side >= 0; }) ||
            std::ranges::all_of(sides, [](double side) { return side <= 0; }))
            return normal * (1 / normal.length());
    }
    return {};
}

} // namespace

StreamWalls::StreamWalls(std::vector<const Geometry*> walls) : walls_(std::move(walls)), boxes_(ShapeType::Edge, 0) {
    std::erase_if(walls_, [](const Geometry* wall) { return wall->getNumFaces() == 0; });
    for (const Geometry* wall : walls_) {
        wall->getFaceTree(); // before many threads ask for it
        corners_.push_back(wall->getExtents().min);
        corners_.push_back(wall->getExtents().max);
    }
    boxes_.resize(walls_.size());
    std::iota(boxes_.vertices(), boxes_.vertices() + corners_.size(), 0);
    tree_.emplace(std::vector<const ShapeSet*>{&boxes_}, corners_);
}

bool StreamWalls::areBetween(const TripletD& from, const TripletD& to, bool isFromWall) const {
    constexpr double opposite = -0.5;
    const TripletD along = to - from;
    const auto enter = [&](const Boxes& boxes) { return boxes.meeting(from, along, 0, 1); };
    std::array<TripletD, 8> normals; // of the faces that were pierced; further ones have others like these
    size_t count = 0;
    const auto isBehindAnother = [&](const TripletD& normal) {
        for (size_t i = 0; i < count; ++i)
            if (normals[i].dot(normal) < opposite)
                return true;
        if (count < normals.size())
            normals[count++] = normal;
        return false;
    };
    bool isFound = false;
    tree_->visit(enter, [&](const BoxTree::Item& wall) {
        const Geometry& faces = *walls_[wall.number];
        const BoxTree& tree = faces.getFaceTree();
        tree.visit(enter, [&](const BoxTree::Item& face) {
            const TripletD normal = findPiercedNormal(tree.getSet(face.set).getVertices(face.element),
                                                      faces.getVertices(), from, along, isFromWall ? 1e-3 : 0);
            return isFound = normal.length() > 0 && isBehindAnother(normal);
        });
        return isFound;
    });
    return isFound;
}

} // namespace yol
