/*
 * Finds at which angles a circle round the axis goes into a mesh or out of it. The constructor
 * does the heavy work once: outer faces become triangles in axial distance, radius and theta,
 * those that such circles only graze are dropped, and the rest are laid flat in the meridional
 * plane with a search tree over them. A query then looks up the triangles over a point and blends
 * the thetas of their corners. Triangle i owns the points 3i to 3i + 2 and entry i of faces_, so
 * these must grow in step.
 */
#include "Corvane/src/turbo/PassageSides.h"

#include "yol/Geometry/BoxTree.h"
#include "yol/Geometry/ElementLists.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

// An axial distance, a radius and a theta. On the axis the radius is exactly 0, and others are to tell the theta.
using Node = TripletD;

struct PassageSide {
    std::array<Node, 3> corners;
    bool isEntry;
};

// Thetas are counted from the first node off the axis, so an element across the seam stays in one
// piece: after 170 degrees, -170 becomes 170 + remainder(-340, 360) = 190. This holds while the
// nodes lie within half a turn of the first.
void convertNodes(const Shape& element, const TripletYOLVector& vertices, const CTransformImp_XYZ2ART& axis,
                  std::vector<Node>& nodes) {
    nodes.clear();
    std::optional<double> first;
    for (int k = 0; k < element.getNumVertices(); ++k) {
        const Triplet& vertex = vertices[size_t(element.getVertex(k))];
        const auto [axial, radial] = axis.toMeridional(vertex);
        if (axis.isOnAxis(vertex)) {
            nodes.push_back({axial, 0, 0});
            continue;
        }
        const double theta = axis.getTheta(vertex);
        first = first.value_or(theta);
        nodes.push_back({axial, radial, *first + std::remainder(theta - *first, fullTurn)});
    }
}

// Those on the axis get the theta of the first other one.
void settleAxis(std::span<Node> nodes) {
    // If all nodes lie on the axis, there is none to copy from and they keep theta 0.
    const auto other = std::ranges::find_if(nodes, [](const Node& node) { return node.y() > 0; });
    for (Node& node : nodes)
        if (node.y() == 0 && other != nodes.end())
            node = {node.x(), 0, other->z()};
}

// Cuts the face into a fan round its first corner: 0, 1, 2, 3 gives 0, 1, 2 and 0, 2, 3.
void addSides(std::span<Node> face, const Node& centreOfElement, std::vector<PassageSide>& sides) {
    constexpr double leastPart = 0.02; // of a face's area; round walls have none, but for digits and bends
    settleAxis(face);
    for (size_t k = 2; k < face.size(); ++k) {
        const std::array corners{face[0], face[k - 1], face[k]};
        const TripletD normal = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
        const double radius = (corners[0].y() + corners[1].y() + corners[2].y()) / 3;
        // normal.z() is the area seen in the meridional plane, and the radius turns the angles in
        // the other two parts into lengths. A normal of (0, 4, 0.03) at radius 0.5 is dropped, as
        // 0.03 is below 0.02 * 0.5 * 4 = 0.04. The normal counts twice in the test for an entry,
        // so the order of the corners doesn't matter: it is one if the element's centre lies at
        // the greater theta.
        if (std::abs(normal.z()) > leastPart * radius * std::hypot(normal.x(), normal.y()))
            sides.push_back({corners, (centreOfElement - corners[0]).dot(normal) * normal.z() > 0});
    }
}

std::vector<PassageSide> findSides(const Geometry& mesh, const CTransformImp_XYZ2ART& axis) {
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    const std::vector<ElementFace> faces = findOuterFaces(listElements(sets), mesh.getVertices().size());
    constexpr size_t grain = 1 << 12;
    // One list for each grain, so threads share none and need no lock. It relies on ranges that
    // begin in different grains.
    std::vector<std::vector<PassageSide>> parts(faces.size() / grain + 1);
    parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        std::vector<Node> nodes, corners;
        for (size_t f = begin; f < end; ++f) {
            const Shape element = (*sets[faces[f].set])[faces[f].element];
            // The whole element is converted, not just the face, so that its corners and the
            // centre count theta from the same node.
            convertNodes(element, mesh.getVertices(), axis, nodes);
            corners.clear();
            for (const LocalNode node : element.getFace(faces[f].face))
                corners.push_back(nodes[size_t(node)]);
            // Only after the corners are copied: a face with an edge on the axis must take the
            // theta of its own other corners, not that of a node across the element, or it would
            // be twisted.
            settleAxis(nodes);
            Node centre;
            for (const Node& node : nodes)
                centre += node * (1.0 / static_cast<double>(nodes.size()));
            addSides(corners, centre, parts[begin / grain]);
        }
    });
    // Joined in the order of the grains, so the result doesn't depend on which thread was first.
    std::vector<PassageSide> all;
    for (const std::vector<PassageSide>& part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

} // namespace

PassageSides::PassageSides(const Geometry& mesh, const CTransformImp_XYZ2ART& axis)
    : triangles_(GeometryAPI::instance()->newGeometry()) {
    const std::vector<PassageSide> sides = findSides(mesh, axis);
    if (sides.empty())
        return;
    ShapeSet& set = *triangles_->addFaceSet("TRI", ShapeType::Triangle, sides.size());
    TripletYOLVector& points = triangles_->getVertices();
    for (const auto& [corners, isEntry] : sides) {
        faces_.push_back({{corners[0].z(), corners[1].z(), corners[2].z()}, isEntry});
        // Corners are not shared between triangles, even at the same place: their thetas may
        // differ, and findAt() reckons the points from the number of the triangle.
        for (const Node& corner : corners) {
            set.vertices()[points.size()] = static_cast<int>(points.size());
            points.push_back(Triplet(TripletD(corner.x(), corner.y(), 0)));
        }
    }
    reach_ = 1e-5f * static_cast<float>(triangles_->getExtents().diagonal());
    triangles_->getFaceTree(); // before many threads ask
}

void PassageSides::findCrossings(const MeridionalPoint& point, std::vector<PassageCrossing>& crossings) const {
    if (faces_.empty())
        return;
    const Triplet at(TripletD(point.axial, point.radial, 0));
    if (findAt(at, crossings))
        return;
    // Walls are facets, so a point on one may lie a little outside of the mesh.
    constexpr float farthest = 500; // times the reach
    Triplet place;
    std::vector<float> weights;
    // Up to 500 * 1e-5 = 0.005 of the mesh's diagonal away. The crossings are then those at the
    // nearest place, and beyond that distance none are added.
    if (triangles_->findNearestFaceAgainst({}, farthest * reach_, at, place, weights).isValid())
        findAt(place, crossings);
}

bool PassageSides::findAt(const Triplet& point, std::vector<PassageCrossing>& crossings) const {
    // The list may hold crossings of earlier calls, so success is told by its growth.
    const size_t before = crossings.size();
    const TripletD at(point);
    const auto take = [&](const BoxTree::Item& item) {
        const Triplet* const corners = &triangles_->getVertices()[3 * size_t(item.element)];
        const TripletD a = TripletD(corners[0]) - at, b = TripletD(corners[1]) - at, c = TripletD(corners[2]) - at;
        const double area = (b - a).cross(c - a).z();
        // The share of a corner is the area opposite to it over the whole. Both change sign with
        // the order of the corners, so inside the triangle all shares are positive either way.
        std::array shares{b.cross(c).z() / area, c.cross(a).z() / area, a.cross(b).z() / area};
        double sum = 0;
        // Outside, negative shares become 0, which moves the point to the border: 1.1, -0.1, 0
        // turns into 1.1, 0, 0 with the sum 1.1, which is the first corner and its theta. As the
        // corners are relative to the point, the length tested next is how far it was moved, times
        // the sum.
        for (double& share : shares)
            sum += share = std::max(share, 0.0);
        if ((a * shares[0] + b * shares[1] + c * shares[2]).length() <= reach_ * sum) {
            const auto& [thetas, isEntry] = faces_[item.element];
            crossings.push_back(
                {(thetas[0] * shares[0] + thetas[1] * shares[1] + thetas[2] * shares[2]) / sum, isEntry});
        }
        return false;
    };
    // Widened by the reach, or the tree would pass over triangles whose border lies just beside
    // the point.
    const float low[] = {point.x() - reach_, point.y() - reach_, 0};
    const float high[] = {point.x() + reach_, point.y() + reach_, 0};
    triangles_->getFaceTree().visit([&](const Boxes& boxes) { return boxes.overlapping(low, high); }, take);
    return crossings.size() > before;
}

} // namespace yol
