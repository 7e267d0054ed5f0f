/*
 * Splits the faces of one side of a joint into triangles and puts these into a box tree, which
 * then tells where a point meets this side and which of its faces lie upon a polygon. The
 * constructor builds all of it; the queries only read it and keep their scratch lists per thread.
 * A triangle has the same number in triangles_ and in faces_, which leads from a hit back to the
 * face of the mesh. For periodic copies the point is moved back to this side and searched for as
 * usual.
 */
#include "Corvane/src/sides/JointSurface.h"

#include "Corvane/src/sides/forFaces.h"
#include "yol/Geometry/ShapeWeights.h"

namespace yol {

// The vertices are held by reference, so the mesh has to outlive this object.
JointSurface::JointSurface(const DomainGeometry& mesh, const std::vector<int>& faceSets)
    : vertices_(mesh.getVertices()), triangles_(ShapeType::Triangle, 0) {
    std::vector<std::array<int, 3>> all;
    forFaces(mesh, faceSets, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
        if (!FacePolygon(face.element, face.side, vertices_).hasArea())
            return;
        // A fan from the first node: nodes 4, 7, 9, 2 give {4, 7, 9} and {4, 9, 2}.
        for (size_t i = 2; i < nodes.size(); ++i)
            all.push_back({nodes[0], nodes[i - 1], nodes[i]});
        const Triplet area = getArea(mesh, face);
        // Earlier entries stay as they are and the new ones get this face, so that all its
        // triangles lead to it. The area is that of the whole face, not of one triangle.
        faces_.resize(all.size(), {face, area});
        largestArea_ = std::max(largestArea_, area.length());
    });
    triangles_.resize(all.size());
    for (size_t i = 0; i < all.size(); ++i)
        for (int corner = 0; corner < 3; ++corner)
            triangles_[i].setVertex(corner, all[i][size_t(corner)]);
    tree_.emplace(std::vector<const ShapeSet*>{&triangles_}, vertices_);
}

std::optional<JointSurface::Place> JointSurface::find(const Triplet& point, const Triplet& outwards) const {
    constexpr double most = farthest * farthest;
    constexpr float aslant = 0.2f; // a side that runs around an edge may go on beside the joint
    const float leastFacing = aslant * outwards.length();
    const TripletD p(point);
    // The search begins with the widest reach that any face could have, and each hit narrows it.
    // With a largest area of 4 this is 0.0625 * 4 = 0.25, as a squared distance.
    double nearest = most * double(largestArea_);
    Place place{};
    tree_->visitNearest(
        nearest, [&](const Boxes& boxes, int k) { return boxes.squaredDistance(k, p); },
        [&](const BoxTree::Item& item) {
            const Face& face = faces_[item.element];
            // A face counts if the cosine between its area and `outwards` is at most -0.2, which
            // is an angle of about 102 degrees or more. With a zero `outwards` both sides are 0
            // and no face is skipped.
            if (face.area.dot(outwards) > -leastFacing * face.area.length())
                return nearest;
            const Shape triangle = tree_->getShape(item);
            double weights[3], height = 0;
            if (findFaceWeights(triangle, p, vertices_.data(), weights, height) > 1)
                return nearest;
            limitWeights(weights, 3);
            // Measured with the limited weights, so that the distance is that of the very place
            // which is returned.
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
    // Now the reach is judged by the face's own area: a squared distance of 0.1 from a face of
    // area 1 is too far, even if a larger face let the search go on to there. Without a hit the
    // area is still 0, and the quotient is infinite or NaN, which fails the comparison as well.
    place.apart = nearest / double(place.area);
    return place.apart < most ? std::optional(place) : std::nullopt;
}

// Keeps what lies to the left of a line, as seen against the normal.
static void cutBeside(std::vector<TripletD>& polygon, const TripletD& from, const TripletD& to,
                      const TripletD& normal) {
    thread_local std::vector<TripletD> kept;
    kept.clear();
    const TripletD inwards = normal.cross(to - from);
    for (size_t i = 0; i < polygon.size(); ++i) {
        const TripletD &here = polygon[i], &next = polygon[i + 1 < polygon.size() ? i + 1 : 0];
        const double inside = inwards.dot(here - from), nextInside = inwards.dot(next - from);
        if (inside >= 0)
            kept.push_back(here);
        // The signs differ here, so the divisor can't be 0. With 1 inside and -3 outside, the cut
        // lies a quarter of the way along. A corner right on the line may be added twice, which
        // changes no area.
        if ((inside >= 0) != (nextInside >= 0))
            kept.push_back(here + (next - here) * (inside / (inside - nextInside)));
    }
    polygon.swap(kept);
}

// The part of a polygon on which a triangle lies, seen along the normal; may be empty.
static void cutByTriangle(std::vector<TripletD>& polygon, const FacePolygon& triangle, const TripletD& normal) {
    // Faces of the other side usually run the other way round as seen along this normal. Their
    // edges are then taken backwards, as otherwise the outside of the triangle would be kept.
    const bool isTurned = triangle.areaVector().dot(normal) < 0;
    for (size_t i = 0; i < 3; ++i) {
        const TripletD &from = triangle[i], &to = triangle[(i + 1) % 3];
        isTurned ? cutBeside(polygon, to, from, normal) : cutBeside(polygon, from, to, normal);
    }
}

std::vector<JointSurface::Overlap> JointSurface::findOverlaps(const FacePolygon& polygon,
                                                              const Triplet& outwards) const {
    std::vector<Overlap> overlaps;
    const auto add = [&](const DomainGeometry::ElementFace& face, double area, const TripletD& middle) {
        const auto isSame = [&](const Overlap& other) {
            return other.face.element == face.element && other.face.side == face.side;
        };
        auto known = std::ranges::find_if(overlaps, isSame); // by another triangle of it
        if (known == overlaps.end())
            known = overlaps.insert(known, {face, 0, middle});
        known->area += area;
        // A running mean by area, which needs the new total first: area 1 at x = 0, then area 3 at
        // x = 4, give 0 + 4 * 3 / 4 = 3. For a new entry the part is 1 and the middle stays.
        known->middle += (middle - known->middle) * (area / known->area);
    };
    const TripletD normal = polygon.normal().value_or(TripletD());
    const float gap = float(farthest) * std::sqrt(largestArea_);
    Extents box;
    for (size_t i = 0; i < polygon.size(); ++i)
        box.add({Triplet(polygon[i]), Triplet(polygon[i])});
    box = {box.min - Triplet(gap, gap, gap), box.max + Triplet(gap, gap, gap)};
    thread_local std::vector<TripletD> part;
    const auto addTriangle = [&](const BoxTree::Item& item) {
        const Face& face = faces_[item.element];
        const FacePolygon triangle(tree_->getShape(item), vertices_);
        // The box only sorts out roughly. Along the normal the middles may be no farther apart
        // than the gap, or a face behind the joint would count as lying on the polygon.
        if (face.area.dot(outwards) > 0 || std::abs((triangle.mean() - polygon.mean()).dot(normal)) > double(gap))
            return false;
        part.clear();
        for (size_t i = 0; i < polygon.size(); ++i)
            part.push_back(polygon[i]);
        cutByTriangle(part, triangle, normal);
        // Taken from the middle of the polygon, so that rounding to Triplet depends on the size of
        // the face and not on how far it is from the origin.
        const FacePolygon common(part.size(), [&](size_t i) { return Triplet(part[i] - polygon.mean()); });
        if (const double area = common.areaVector().length(); area > 0)
            add(face.face, area, polygon.mean() + common.centreOfArea());
        return false; // go on
    };
    tree_->visit([&](const Boxes& boxes) { return boxes.overlapping(&box.min[0], &box.max[0]); }, addTriangle);
    return overlaps;
}

std::optional<JointSurface::PlaceInCopy> JointSurface::findInCopies(const Triplet& point, const Triplet& outwards,
                                                                    const Passage& passage, double stretch) const {
    constexpr double close = 1e-3; // in parts of the area of a face
    const Triplet there = stretch == 0 ? point : passage.moveBy(stretch).transformVertex(point);
    std::optional<PlaceInCopy> nearest;
    const auto add = [&](const std::optional<Place>& place, double length) {
        // Compared in parts of each face's own area, not as plain distances. On a tie the earlier
        // one stays, and this side is asked first.
        if (place && (!nearest || place->apart < nearest->place.apart))
            nearest = {*place, length - stretch};
        // True ends the search: the point is within about 3% of the face's size, the root of 1e-3,
        // and no other copy needs to be tried.
        return nearest && nearest->place.apart < close;
    };
    bool isFound = add(find(there, outwards), 0);
    for (size_t way = 0; way < passage.ways.size() && !isFound; ++way)
        isFound = add(find(passage.ways[way].reverseVertex(there)), passage.getLength(way));
    return nearest;
}

} // namespace yol
