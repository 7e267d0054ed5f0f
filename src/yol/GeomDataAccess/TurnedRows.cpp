/*
 * Finds the faces of a cut that show the same flow a second time, some passages away across a
 * joint. Each part is split into ends by the side on which its mesh lies. What an end of the other
 * side covers in place is dropped, and the rest is compared with turned copies of the other ends.
 * An order between the parts settles which of two copies stays, so that the flow is not left out
 * on both sides.
 */
#include "yol/GeomDataAccess/TurnedRows.h"

#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/Passages.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

// The faces of a part that end its mesh on one side.
struct End {
    size_t part;
    int side; // 1: the mesh lies along their normals, -1: against them
    GeometryAutoPtr faces;
};

// Meshes that meet in a joint lie on opposite sides of it, so ends of the same side or the same
// part are never matched.
bool mayMeet(const End& one, const End& other) {
    return one.side != other.side && one.part != other.part && mayShareJoint(*one.faces, *other.faces);
}

void addEnds(size_t number, const Geometry& part, std::vector<End>& ends) {
    constexpr float hair = 1e-3f; // of the mesh
    const Geometry* const mesh = DataStorageBase::instance()->getGeometry(part.getDomain());
    if (!mesh || part.getNumFaces() == 0)
        return;
    const float reach = hair * mesh->getExtents().diagonal();
    const TripletYOLVector &centres = part.getFaceCenters(), &normals = part.getFaceNormals();
    // A point is tried on both sides of each face, a thousandth of the mesh's diagonal away. Mesh
    // only along the normal gives 1 - 0 = 1, only against it 0 - 1 = -1. A face with mesh on both
    // sides or on neither gives 0 and belongs to no end.
    std::vector<int> sides(centres.size());
    mesh->prepareSearch();
    parallelFor(sides.size(), 256, [&](size_t begin, size_t end) {
        std::vector<float> weights;
        const auto isInMesh = [&](const Triplet& place) { return mesh->findElement(place, weights, {}).isValid(); };
        for (size_t i = begin; i < end; ++i)
            sides[i] = int(isInMesh(centres[i] + normals[i] * reach)) - int(isInMesh(centres[i] - normals[i] * reach));
    });
    for (const int side : {1, -1})
        if (std::ranges::find(sides, side) != sides.end())
            ends.push_back(
                {number, side,
                 SurfaceOps::select(
                     part, [&](size_t face, std::span<const int>) { return sides[face] == side; }, nullptr)});
}

// No result from leaveOutCovered counts as nothing covered, so the caller gets a geometry of its
// own in either case.
GeometryAutoPtr leaveOut(const Geometry& faces, const std::vector<const Geometry*>& others) {
    GeometryAutoPtr rest = others.empty() ? nullptr : SurfaceOps::leaveOutCovered(faces, others);
    return rest ? std::move(rest) : std::make_unique<Geometry>(faces);
}

// What only one row has at its place.
std::vector<End> findThoseAlone(const std::vector<End>& ends) {
    std::vector<End> alone;
    for (const End& end : ends) {
        std::vector<const Geometry*> opposite;
        for (const End& other : ends)
            if (mayMeet(end, other))
                opposite.push_back(other.faces.get());
        if (GeometryAutoPtr rest = leaveOut(*end.faces, opposite); rest->getNumFaces() > 0)
            alone.push_back({end.part, end.side, std::move(rest)});
    }
    return alone;
}

End move(const End& end, const GeomTransformer& way) {
    // The end is copied because each way turns it anew from its first place. What was cached for
    // the old vertices must go before the faces are compared.
    auto faces = std::make_unique<Geometry>(*end.faces);
    way.transformVertices(faces->getVertices());
    faces->clearCache();
    return {end.part, end.side, std::move(faces)};
}

} // namespace

std::vector<std::pair<size_t, GeometryAutoPtr>>
findRepeatedFlow(const std::vector<const Geometry*>& parts,
                 const std::function<bool(const Geometry&, const Geometry&)>& comesFirst) {
    std::vector<std::string> domains;
    for (const Geometry* part : parts)
        domains.push_back(part->getDomain());
    const std::vector<Passage> passages = findPassages(domains);
    std::vector<End> ends;
    for (size_t i = 0; i < parts.size(); ++i)
        if (!passages[i].ways.empty())
            addEnds(i, *parts[i], ends);
    // A strict order, so of two parts at most one gives way to the other. A part that does more
    // than touch its domain never gives way; then the wider passage stays, then the choice of
    // comesFirst, and the lower number where that prefers neither.
    const auto staysBefore = [&](size_t one, size_t other) {
        const Geometry &first = *parts[one], &last = *parts[other];
        if (!onlyTouches(first) || !onlyTouches(last))
            return onlyTouches(last);
        if (passages[one].isWiderThan(passages[other]) || passages[other].isWiderThan(passages[one]))
            return passages[one].isWiderThan(passages[other]);
        return comesFirst(first, last) || (!comesFirst(last, first) && one < other);
    };
    std::vector<std::pair<size_t, GeometryAutoPtr>> repeated;
    const std::vector<End> alone = findThoseAlone(ends);
    for (const End& end : alone) {
        std::vector<End> elsewhere;
        for (const End& other : alone)
            if (end.side != other.side && staysBefore(other.part, end.part))
                for (const GeomTransformer& way : passages[other.part].ways)
                    if (End moved = move(other, way); mayMeet(end, moved))
                        elsewhere.push_back(std::move(moved));
        std::vector<const Geometry*> covering;
        for (const End& other : elsewhere)
            covering.push_back(other.faces.get());
        const GeometryAutoPtr rest = covering.empty() ? nullptr : SurfaceOps::leaveOutCovered(*end.faces, covering);
        // The repeated faces are the end without its uncovered rest: if 3 of 10 faces are covered,
        // rest has 7, and leaving those out gives the 3. An empty rest means that the whole end is
        // repeated, null that none of it is.
        if (rest)
            repeated.emplace_back(end.part, rest->getNumFaces() > 0 ? leaveOut(*end.faces, {rest.get()})
                                                                    : std::make_unique<Geometry>(*end.faces));
    }
    return repeated;
}

} // namespace yol
