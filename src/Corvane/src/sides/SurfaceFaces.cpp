#include "Corvane/src/sides/SurfaceFaces.h"

#include "Corvane/src/sides/ElementRows.h"
#include "yol/Geometry/FacePolygon.h"

#include <algorithm>

namespace yol {

// How many corners the face beyond each edge of this one has.
static std::vector<size_t> findFacesAround(const Shape& element, int side) {
    const std::span<const LocalNode> own = element.getFace(side);
    std::vector<size_t> counts(own.size());
    for (int i = 0; i < element.getNumFaces(); ++i) {
        const std::span<const LocalNode> other = element.getFace(i);
        const auto has = [&](LocalNode node) { return std::ranges::find(other, node) != other.end(); };
        for (size_t k = 0; k < own.size() && i != side; ++k)
            if (has(own[k]) && has(own[(k + 1) % own.size()]))
                counts[k] = other.size();
    }
    return counts;
}

// How far a value goes along the side of its face, in parts of that, where the mesh is turned. Beyond the edge others
// have theirs, and thin layers change much from one to the next: there it goes no further than the triangles' own sides
// lead.
static double keepBesideFace(double part) {
    constexpr double edge = 0.5, most = 1. / 6;
    return std::abs(part) > edge ? std::clamp(part, -most, most) : part;
}

// Along the face, from its middle to the place from which the value behind it goes on to it, where the flow passes. A
// mesh may lean against the boundary there, and the flow with it: values go on along its lines. Between two planes, as
// those of prisms are, they don't leave these.
static Triplet findOffset(const DomainGeometry& mesh, const EndOfRow& end, const Triplet& centre,
                          SurfaceMeans::Face& face) {
    if (findOppositeSide(end) >= 0)
        return {};
    const auto& [element, number, side] = end;
    const std::vector<size_t> around = findFacesAround(element, side);
    if (around.size() == 4)
        for (const size_t k : {0, 1})
            if (around[k] == around[k + 2] && around[k] != 4) {
                const std::span<const LocalNode> nodes = element.getFace(side);
                const auto corner = [&](size_t i) {
                    return TripletD(mesh.getVertices()[size_t(element.getVertex(nodes[i % 4]))]);
                };
                const TripletD along = (corner(k + 1) - corner(k) + corner(k + 2) - corner(k + 3)) * 0.5;
                const double length = along.length();
                if (!(length > 0))
                    return {};
                const double part = (TripletD(centre) - face.middle).dot(along) / (length * length);
                if (!findTurnedPrism(element, mesh.getVertices()))
                    return Triplet(along * part);
                face.row = {int(k), Triplet(along / length)};
                return Triplet(along * keepBesideFace(part));
            }
    return face.findFoot(TripletD(centre));
}

// Walls have the values straight below them, however the mesh leans: they hardly change across the flow along a wall.
SurfaceMeans::Face makeSurfaceFace(const DomainGeometry& mesh, const EndOfRow& end, int part, bool isPassed) {
    SurfaceMeans::Face face(FacePolygon(end.element, end.side, mesh.getVertices()));
    face.part = part;
    if (const Triplet& centre = mesh.getElementCenters()[end.number]; !centre.isUndefined()) {
        const Triplet foot = face.findFoot(TripletD(centre));
        face.offset = isPassed ? findOffset(mesh, end, centre, face) : foot;
        face.lean = foot - face.offset;
    }
    return face;
}

RowsBehindFaces::Face findEndAtFace(const DomainGeometry& mesh, uint32_t element, int side,
                                    const SurfaceMeans::Face& face, bool isPassed) {
    const Triplet& centre = mesh.getElementCenters()[element];
    if (!isPassed || centre.isUndefined())
        return {element, -1, {}};
    return {element, side, Triplet(face.middle + TripletD(face.offset) - TripletD(centre))};
}

} // namespace yol
