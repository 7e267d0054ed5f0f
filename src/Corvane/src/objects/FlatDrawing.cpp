/*
 * Finds the lines in which a flat drawing cuts given faces. Normally the intersection of the two
 * surfaces gives them. If that has no lines, the faces are cut with the whole plane of the
 * drawing, and of each line just the stretches that lie on the drawing are kept.
 */
#include "Corvane/src/objects/FlatDrawing.h"

#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/SurfaceOps.h"

namespace yol {

namespace {

// Signed distances from the plane through the mean of the vertices. Its normal is the sum of the
// area vectors, so large faces weigh more than small ones.
FloatYOLVectorConcrete findDistances(const TripletYOLVector& points, const Geometry& surface) {
    TripletD normal, centre;
    for (const Triplet& area : surface.getFaceAreaVectors())
        normal += TripletD(area);
    normal *= 1 / normal.length();
    for (const Triplet& point : surface.getVertices())
        centre += TripletD(point) * (1 / double(surface.getVertices().size()));
    FloatYOLVectorConcrete distances;
    for (const Triplet& point : points)
        distances.push_back(float(normal.dot(TripletD(point) - centre)));
    return distances;
}

bool isOn(const Geometry& surface, const TripletD& point) {
    // Relative to the nearest face: if its box has a diagonal of 10, a point up to 0.00002 away is
    // on it.
    constexpr double rounding = 2e-6; // of a face
    Triplet nearest, low, high;
    std::vector<float> weights;
    const shapeIndex face = surface.findNearestFace(Triplet(point), nearest, weights);
    if (!face.isValid())
        return false;
    face.shape.calcExtents(surface.getVertices(), low, high);
    return (point - TripletD(nearest)).length() <= rounding * (high - low).length();
}

} // namespace

std::unique_ptr<Geometry> FlatDrawing::cutFaces(const Geometry& faces) const {
    if (std::unique_ptr<Geometry> lines = SurfaceOps::intersectSurfaces(faces, getDrawing());
        !lines->getLines().empty())
        return lines;
    // It may lie in a wall itself, which ends there.
    FloatYOLVectorConcrete distances = findDistances(faces.getVertices(), getDrawing());
    settleOnSurface(faces, distances);
    // The plane has no rim, so these lines may run on past the drawing; the loop below shortens
    // them.
    const std::unique_ptr<Geometry> whole = SurfaceOps::clip(faces, distances, 0, SurfaceOps::Side::Equal);
    DerivedGeometry part(*whole);
    const IntYOLVector& lines = whole->getLines();
    for (size_t i = 0; i + 1 < lines.size(); i += 2) {
        const TripletD from(whole->getVertices()[size_t(lines[i])]);
        const TripletD along = TripletD(whole->getVertices()[size_t(lines[i + 1])]) - from;
        const auto isOnAt = [&](double share) { return isOn(getDrawing(), from + along * share); };
        // Halves the stretch between a place on the drawing and one off it. Twelve steps narrow a
        // quarter of the line to 0.25 / 4096, about 0.00006 of it, and the end returned is still
        // on the drawing.
        const auto findEnd = [&](double on, double off) {
            for (int step = 0; step < 12; ++step)
                (isOnAt((on + off) / 2) ? on : off) = (on + off) / 2;
            return on;
        };
        constexpr int parts = 4; // a narrow surface may cross a wide face
        // Starts and ends of the stretches in turn, as shares of the line. If just 0.25 and 0.5
        // are on the drawing, there is one start between 0 and 0.25 and one end between 0.5 and
        // 0.75.
        std::vector<double> ends;
        bool wasOn = false;
        for (int k = 0; k <= parts; ++k) {
            const double share = double(k) / parts;
            const bool isNowOn = isOnAt(share);
            if (isNowOn != wasOn)
                ends.push_back(k == 0    ? 0
                               : isNowOn ? findEnd(share, share - 1.0 / parts)
                                         : findEnd(share - 1.0 / parts, share));
            wasOn = isNowOn;
        }
        // A stretch that reaches the end of the line is closed there, so the ends stay in pairs.
        if (wasOn)
            ends.push_back(1);
        for (size_t k = 0; k + 1 < ends.size(); k += 2) {
            const int first = part.addOnEdge(lines[i], lines[i + 1], ends[k], int(k));
            part.addPartOfLine(i / 2, first, part.addOnEdge(lines[i], lines[i + 1], ends[k + 1], int(k) + 1));
        }
    }
    std::unique_ptr<Geometry> found = part.finish();
    // Null tells the caller that no line lies on the drawing.
    return found->getLines().empty() ? nullptr : std::make_unique<CutPart>(std::move(*found), onlyTouches(*whole));
}

} // namespace yol
