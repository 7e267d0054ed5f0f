/*
 * Holds the faces of one side of a joint as triangles in a box tree and finds the place on them
 * that is nearest to a point. The constructor cuts the faces up and builds the tree; find()
 * searches it, and findInCopies() repeats that search for the copies of the surface that a passage
 * leads to. Distances are squared and compared with areas, so the limits don't depend on the size
 * of the mesh.
 */
#include "Corvane/src/store/JointSurface.h"

#include "Corvane/src/store/forFaces.h"
#include "yol/Geometry/ShapeWeights.h"

namespace yol {

JointSurface::JointSurface(const DomainGeometry& mesh, const std::vector<int>& faceSets)
    : vertices_(mesh.getVertices()), triangles_(ShapeType::Triangle, 0) {
    std::vector<std::array<int, 3>> all;
    forFaces(mesh, faceSets, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
        // A fan around the first node: a quad 0, 1, 2, 3 gives 0, 1, 2 and 0, 2, 3.
        for (size_t i = 2; i < nodes.size(); ++i)
            all.push_back({nodes[0], nodes[i - 1], nodes[i]});
        const Triplet area = getArea(mesh, face);
        // Grows `faces_` along with the triangles, so both have the same index. The area is that
        // of the whole face, also for a triangle that is half of it.
        faces_.resize(all.size(), {face, area});
        largestArea_ = std::max(largestArea_, area.length());
    });
    triangles_.resize(all.size());
    for (size_t i = 0; i < all.size(); ++i)
        for (int corner = 0; corner < 3; ++corner)
            triangles_[i].setVertex(corner, all[i][size_t(corner)]);
    // Built last, because the tree gets the address of `triangles_`, which has to be filled by
    // then.
    tree_.emplace(std::vector<const ShapeSet*>{&triangles_}, vertices_);
}

std::optional<JointSurface::Place> JointSurface::find(const Triplet& point, const Triplet& outwards) const {
    constexpr double farthest = 0.25 * 0.25; // of the area of a face: rounded joints gape where the faces differ
    const TripletD p(point);
    // The search starts from the largest face, as it isn't known yet which will be hit: an area of
    // 4 allows a squared distance of 0.25, thus 0.5. The visitor returns the limit for what
    // follows, which shrinks with each hit.
    double nearest = farthest * double(largestArea_);
    Place place{};
    tree_->visitNearest(
        nearest, [&](const Boxes& boxes, int k) { return boxes.squaredDistance(k, p); },
        [&](const BoxTree::Item& item) {
            const Face& face = faces_[item.element];
            if (face.area.dot(outwards) > 0)
                return nearest;
            const Shape triangle = tree_->getShape(item);
            double weights[3], height = 0;
            if (findFaceWeights(triangle, p, vertices_.data(), weights, height) > 1)
                return nearest;
            limitWeights(weights, 3);
            TripletD away = -p;
            for (int corner = 0; corner < 3; ++corner)
                away += TripletD(vertices_[size_t(triangle.getVertex(corner))]) * weights[corner];
            if (away.dot(away) >= nearest)
                return nearest;
            nearest = away.dot(away);
            place.face = face.face;
            place.area = face.area.length();
            for (size_t corner = 0; corner < 3; ++corner) {
                place.nodes[corner] = uint32_t(triangle.getVertex(int(corner)));
                place.weights[corner] = weights[corner];
            }
            return nearest;
        });
    // Now the face that was hit sets the limit: one of area 1 at a squared distance of 0.1 is
    // refused, though 0.25 let it through above. If nothing was hit the area is 0, the quotient
    // infinite or NaN, and the comparison fails.
    place.apart = nearest / double(place.area);
    return place.apart < farthest ? std::optional(place) : std::nullopt;
}

std::optional<JointSurface::PlaceInCopy> JointSurface::findInCopies(const Triplet& point, const Triplet& outwards,
                                                                    const Passage& passage, double stretch) const {
    constexpr double close = 1e-3; // in parts of the area of a face
    const Triplet there = stretch == 0 ? point : passage.moveBy(stretch).transformVertex(point);
    std::optional<PlaceInCopy> nearest;
    // Keeps the closest place so far and returns true once it is close enough to end the search.
    // The length is what the passage moves, less the stretch that the point has already gone.
    const auto add = [&](const std::optional<Place>& place, double length) {
        if (place && (!nearest || place->apart < nearest->place.apart))
            nearest = {*place, length - stretch};
        return nearest && nearest->place.apart < close;
    };
    bool isFound = add(find(there, outwards), 0);
    // Moves the point back instead of the surface forward, so one tree serves all copies.
    for (size_t way = 0; way < passage.ways.size() && !isFound; ++way)
        isFound = add(find(passage.ways[way].reverseVertex(there)), passage.getLength(way));
    return nearest;
}

} // namespace yol
