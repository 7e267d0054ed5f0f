/*
 * Pairs the surfaces on the two sides of a domain interface and writes which faces, and in some
 * cases which vertices, belong together. The constructor first takes the matches that the mesh
 * has, then compares the remaining surfaces by geometry, and passes the resulting face order to
 * the zones. Writing combines the matches with the zones' face and vertex numbers, which a new
 * face order leaves as they are. The zones, the interface and the region ids are kept by pointer
 * or reference, so they must outlive this object and stay in place.
 */
#include "gtm_common/export/ZoneInterface.h"

namespace gtm {

namespace {

// The zones, the faces, and four vertices of each face.
constexpr int faceRecord = 12;

} // namespace

ZoneInterface::ZoneInterface(const Mesh& mesh, const DomainInterface& interface, double tolerance, const RegionIds& ids,
                             std::deque<Zone>& zones)
    : interface_(interface), ids_(ids), where_(format("ZIF%d", interface.number)) {
    const Routine routine("ZoneInterface_new", "Create a new zone interface.");
    Sides sides;
    std::unordered_map<const FaceMesh*, Zone*> zoneOf;
    for (int side = 0; side < 2; ++side) {
        // The zones are looked up by domain number, so they must stand in the order that
        // ZoneMap::order gave the domains, the first having number 1.
        for (const Patch* const boundary : interface.boundaries[side])
            for (const Region* const surface : boundary->regions)
                zoneOf[sides[side].emplace_back(mesh.faceMeshes.find(surface))] = &zones[boundary->domain->number - 1];
        if (sides[side].empty())
            fail(GTM_U_INVALID_ZAQ, "ZoneInterface_new", "There are no %s on side %d of interface %s.\n",
                 interface.boundaries[side].empty() ? "boundaries" : "boundary regions", side, interface.name);
    }
    // Remembered now, because the matching below removes surfaces from the sides.
    const std::set<const FaceMesh*> firstSide(sides[0].begin(), sides[0].end());

    std::vector<const Match*> matches = takeKnownMatches(mesh, sides);
    findNewMatches(sides, tolerance);
    isComplete_ = sides[0].empty() && sides[1].empty();
    // A new match was unknown when the zones were built, so the second side gets its order here.
    // Order 2, 0, 1 on the first side and face map 1, 2, 0 give 0, 1, 2 on the second, which puts
    // partners at the same position.
    for (const Match& match : newMatches_) {
        Array<int> order = zoneOf[match.sides[0]]->faceOrder(*match.sides[0]);
        for (int& face : order)
            face = match.faceMap[face];
        zoneOf[match.sides[1]]->setFaceOrder(*match.sides[1], std::move(order));
        matches.push_back(&match);
    }

    routine.trace("ZoneInterface %d\nNo of matched meshes   = %d\n  Side   Zone        Faces     Vertices   Region  \n",
                  interface.number, matches.size());
    for (const Match* const match : matches) {
        const std::array<const Zone*, 2> its = {zoneOf[match->sides[0]], zoneOf[match->sides[1]]};
        // A match may name its sides the other way round than the interface does; own is the
        // match's side that lies on the interface's first side.
        const int own = firstSide.contains(match->sides[0]) ? 0 : 1;
        // The surface in the zone with the lower number comes first in the file; within one zone
        // it is the one on the interface's first side. With own in zone 5 and the other in zone 2,
        // the other comes first.
        const int first = its[own]->number() > its[1 - own]->number() ? 1 - own : own;
        matched_.push_back({match, its, first, ids.at(match->sides[own]->region)});
        for (const int side : {own, 1 - own})
            routine.trace("     %d  %5d %12d %12d   %s\n", side != own, its[side]->number(), match->faceMap.size(),
                          match->vertexMap.size(), match->sides[side]->region->name);
    }
    // Sorting by the surface number on the first side makes the file independent of the order in
    // which matches were found.
    std::ranges::sort(matched_, {}, &MatchedMesh::rank);
}

// Both of these take what they match off the sides.
std::vector<const Match*> ZoneInterface::takeKnownMatches(const Mesh& mesh, Sides& sides) const {
    std::vector<const Match*> matches;
    std::set<const FaceMesh*> taken;
    const std::set<const FaceMesh*> secondSide(sides[1].begin(), sides[1].end());
    for (const FaceMesh* const own : sides[0]) {
        // The comparison serves as an index: it is 1 when own is side 0 and 0 otherwise, so it
        // picks the opposite surface. Surfaces already taken are skipped, so a match isn't added
        // again through its other surface.
        const Match* const match = mesh.findMatch(*own->region);
        if (!match || taken.contains(own) || !secondSide.contains(match->sides[match->sides[0] == own]))
            continue;
        taken.insert(match->sides.begin(), match->sides.end());
        matches.push_back(match);
    }
    // Removal waits until here, as the loop above walks through one of these lists.
    for (std::vector<FaceMesh*>& side : sides)
        std::erase_if(side, [&](const FaceMesh* surface) { return taken.contains(surface); });
    return matches;
}

void ZoneInterface::findNewMatches(Sides& sides, double tolerance) {
    // Derived from all surfaces that are left, before any of them is removed.
    const AffineTransform transform = findPeriodicTransformation(interface_.periodicity, sides);
    // Each surface takes the first partner that fits, and that partner leaves the list so that no
    // other can claim it. Erasing invalidates the inner loop, which is why the function returns
    // right after it.
    std::erase_if(sides[0], [&](FaceMesh* own) {
        for (FaceMesh* const other : sides[1])
            if (std::optional<Match> match = matchFaceMeshes({own, other}, transform, tolerance)) {
                newMatches_.push_back(std::move(*match));
                std::erase(sides[1], other);
                return true;
            }
        return false;
    });
}

void ZoneInterface::write(NewDefFile& file) const {
    // The boundaries of both sides in one list, with the start of each side and the end: two
    // boundaries on the first side and one on the second give starts 1, 3, 4.
    std::vector<int> boundaries, starts{1};
    for (const std::vector<const Patch*>& side : interface_.boundaries) {
        for (const Patch* const boundary : side)
            boundaries.push_back(boundary->number);
        starts.push_back(static_cast<int>(boundaries.size()) + 1);
    }
    file.write({"G/KBCPZIF", where_}, boundaries);
    file.write({"G/IPBCPZIF", where_}, starts);
    if (matched_.empty())
        return;

    std::vector<int> surfaces;
    for (const MatchedMesh& matched : matched_)
        for (const int side : {matched.first, 1 - matched.first})
            surfaces.push_back(ids_.at(matched.match->sides[side]->region));
    file.write({"G/NSFZIF", where_}, static_cast<int>(matched_.size()));
    file.write({"G/KZSFZSF", where_}, surfaces, 2);

    const Array<int> records = faceRecords();
    // Matched surfaces may have no faces; the test further down reads the first record and relies
    // on this return.
    if (records.empty())
        return;
    file.write({"G/KZFCZFC", where_}, records, faceRecord);
    file.write({"G/NFCZIF", where_}, static_cast<int>(records.size() / faceRecord));

    // A list of vertex pairs names no zones, so it is written only if all matches join the same
    // two zones, in either order. Beyond that the interface must be periodic or lie within one
    // zone, which the first two entries of a record show.
    const bool joinsTheSameZones = std::ranges::all_of(matched_, [&](const MatchedMesh& matched) {
        return std::ranges::is_permutation(matched.zones, matched_[0].zones);
    });
    if (joinsTheSameZones && (interface_.periodicity.kind != Periodicity::none || records[0] == records[1]))
        writeVertexPairs(file, records);
}

// In a record, entries 0 and 1 are the zones, 2 and 3 the faces, 4 to 7 the vertices on the side
// named first and 8 to 11 their partners. The fill with 0 marks the missing fourth vertex of a
// triangle.
Array<int> ZoneInterface::faceRecords() const {
    Array<int> records;
    for (const auto& [match, zones, first, rank] : matched_) {
        const std::array<Array<Face>, 2> faces = {match->sides[0]->faces(), match->partnerVertices()};
        const bool isReflected = match->sides[0]->elementMesh->vertices->areReflected();
        const size_t start = records.size();
        records.resize(start + faceRecord * faces[0].size(), 0);
        for (int side = 0; side < 2; ++side) {
            const int column = side == first ? 0 : 1;
            const int firstFace = zones[side]->firstFaceOf(*match->sides[side]);
            const std::span<const int> numbers = zones[side]->numbering().numbersOf(*match->sides[side]->elementMesh);
            for (size_t i = 0; i < faces[side].size(); ++i) {
                int* const record = &records[start + faceRecord * i];
                record[column] = zones[side]->number();
                record[2 + column] = firstFace + (side == 0 ? static_cast<int>(i) : match->faceMap[i]);
                const Face& face = faces[side][i];
                // A reflected mesh has its corners turned round with the first one kept: 0 1 2 3
                // is read as 0 3 2 1. Both sides use the same flag, so partner vertices stay at
                // the same k.
                for (int k = 0, count = cornerCount(face); k < count; ++k)
                    record[4 + 4 * column + k] = numbers[face[isReflected ? (count - k) % count : k]];
            }
        }
    }
    return records;
}

// Boils the face records down to one entry per vertex pair. All matches join the same zones and
// the lower zone number comes first, so one column of vertices belongs to one zone throughout. The
// tables have one entry more than there are vertices because the numbers start at 1.
void ZoneInterface::writeVertexPairs(NewDefFile& file, const Array<int>& records) const {
    const MatchedMesh& matched = matched_[0];
    std::array<Array<int>, 2> partners; // of the vertices of both zones; 0 for none
    partners[0].assign(matched.zones[matched.first]->numbering().size() + 1, 0);
    partners[1].assign(matched.zones[1 - matched.first]->numbering().size() + 1, 0);
    // Stores the first partner and accepts only that one later: 0 with partner 7 becomes 7,
    // another 7 passes, and 8 fails. Testing both directions keeps the pairing one to one.
    const auto isNewOrSame = [](int& known, int partner) {
        return std::exchange(known, known ? known : partner) == 0 || known == partner;
    };
    for (size_t start = 0; start < records.size(); start += faceRecord)
        for (size_t k = start + 4; k < start + 8 && records[k] != 0; ++k)
            if (const int a = records[k], b = records[k + 4];
                !isNewOrSame(partners[0][a], b) || !isNewOrSame(partners[1][b], a))
                fail(GTM_U_INVALID_TOPOLOGY, "ZoneInterface_write",
                     "There was a problem writing the data set [\"G/KZVXZVX\", \"%s\", 0].\nA vertex of interface %s "
                     "has "
                     "more than one partner.\n",
                     where_, interface_.name);
    Array<int> pairs;
    for (int vertex = 1; vertex < std::ssize(partners[0]); ++vertex)
        if (partners[0][vertex] != 0)
            pairs.insert(pairs.end(), {vertex, partners[0][vertex]});
    file.write({"G/NVXZIF", where_}, static_cast<int>(pairs.size() / 2));
    file.write({"G/KZVXZVX", where_}, pairs, 2);
}

} // namespace gtm
