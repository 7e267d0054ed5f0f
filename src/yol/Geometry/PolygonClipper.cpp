/*
 * Clips a surface face by face, keeping either what lies within all sides of the polygon or what
 * lies beyond at least one. A face wholly beyond one side is kept whole or dropped at once, and
 * the others are cut by one side after another. The pieces gather in a DerivedGeometry, with the
 * number of the face and of the element they come from.
 */
#include "ConvexParts.h"
#include "SurfaceOps.h"

namespace yol {

static void addFace(DerivedGeometry& geometry, const Corners& corners, int face, int element) {
    std::vector<int> added;
    for (const Corner& corner : corners)
        added.push_back(corner.addTo(geometry));
    geometry.addFace(std::move(added), face, element);
}

std::unique_ptr<Geometry> SurfaceOps::clipByPolygon(const Geometry& surface, const std::vector<Triplet>& polygon,
                                                    bool keepInside) {
    const std::vector<Border> sides = makeSides(polygon);
    const TripletYOLVector& vertices = surface.getVertices();
    DerivedGeometry result(surface);
    size_t separating = 0; // the side beyond which the last face lay: its neighbours probably do, too
    Corners rest, inner, outer;

    const auto isBeyond = [&](std::span<const int> corners, size_t side) {
        return std::all_of(corners.begin(), corners.end(),
                           [&](int v) { return sides[side].distance(TripletD(vertices[v])) <= 0; });
    };
    const auto isOutside = [&](std::span<const int> corners) {
        // Starts with the side that settled an earlier face: with 4 sides and `separating` 2 it
        // tries 2, 3, 0, 1. False doesn't prove that the face reaches inside, as it may pass a
        // corner of the polygon.
        for (size_t i = 0; i < sides.size(); ++i)
            if (const size_t side = (separating + i) % sides.size(); isBeyond(corners, side)) {
                separating = side;
                return true;
            }
        return false;
    };

    int face = -1; // counted through all sets
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t f = 0; f < set->size(); ++f) {
            ++face;
            const std::span<const int> corners = set->getVertices(f);
            const int element = set->getNum(f);
            const bool isApart = isOutside(corners);
            if (isApart && keepInside)
                continue;
            rest.clear();
            for (const int v : corners)
                rest.push_back({TripletD(vertices[v]), {v}, {1.0}});
            if (isApart) {
                addFace(result, rest, face, element);
                continue;
            }
            for (size_t i = 0; i < sides.size() && rest.size() >= 3; ++i) {
                split(rest, sides[i], static_cast<int>(i), inner, outer);
                // Only the inner rest goes on to the next side, so pieces cut off here don't
                // overlap.
                if (!keepInside && outer.size() >= 3)
                    addFace(result, outer, face, element);
                std::swap(rest, inner);
            }
            if (keepInside && rest.size() >= 3)
                addFace(result, rest, face, element);
        }
    return result.finish();
}

} // namespace yol
