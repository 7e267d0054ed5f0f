/*
 * Collects the element faces that bound volumes or have names, finds for each the face on its
 * other side, and works out which vertices count as one. Faces with the same vertices are paired
 * first; then the names are given out, because they tell which faces belong to a joint; then
 * `Joiner` pairs by position those that are still free. Partners are positions in the list of
 * sides, which therefore keeps its order until the end, when seams are taken out and the partners
 * renumbered. Merged vertices form trees in `sharedVertices`, which are flattened after the last
 * join.
 */
#include "meshimport/Sides.h"

#include "yol/DataHandling/OuterFaces.h"
#include "yol/DataInterfaceBase/ElementFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace meshimport {

namespace {

// How far apart the corners of two faces that meet may be, as parts of the shortest edge.
constexpr double touchingGap = 1e-4, jointGap = 0.1;

// --- Which faces

std::vector<Face> findOuterFaces(const SourceMesh& mesh) {
    std::vector<Face> faces;
    for (int volume = 0; volume < std::ssize(mesh.volumes); ++volume) {
        std::vector<yol::ElementList> lists;
        for (const trovdi::DIElementSet& set : mesh.volumes[volume].sets)
            lists.push_back({size_t(set.count), tableOf(set), set.connectivity.data()});
        // Vertices count from 1 in the connectivity, hence one more than the vertex count. Local
        // faces count from 0 here but from 1 in `Face`.
        for (const auto& [set, element, face] : findOuterFaces(lists, size_t(mesh.volumes[volume].vertexCount) + 1))
            faces.push_back({volume, int(set), int(element), face + 1});
    }
    // `findSides` and `giveNames` look faces up by binary search, which needs this order.
    std::ranges::sort(faces);
    return faces;
}

// All faces that have the vertices of one of these.
std::vector<Face> findBothSides(const SourceMesh& mesh, const std::vector<Face>& inner) {
    std::vector<Face> both;
    std::vector<std::array<int, 4>> keys;
    std::set<int> volumes;
    // Marks one vertex of each wanted face, the last of its sorted key. An element without a
    // marked vertex can't have a wanted face, so most of the costly comparisons of keys are
    // avoided.
    std::vector<char> isWanted(inner.empty() ? 0 : mesh.coordinates.size() / 3, false);
    for (const Face& face : inner) {
        // An inner face has both its elements in the same volume, so only these volumes are
        // searched.
        volumes.insert(face.volume);
        isWanted[keys.emplace_back(mesh.cornersOf(face).sorted())[3]] = true;
    }
    std::ranges::sort(keys);
    for (const int volume : volumes)
        for (const trovdi::DIElementSet& set : mesh.volumes[volume].sets)
            for (Face face{volume, set.number - 1, 0, 0}; face.element < set.count; ++face.element) {
                const std::span nodes(&set.connectivity[size_t(face.element) * set.stride], set.stride);
                const int first = mesh.volumes[volume].firstVertex;
                if (std::ranges::none_of(nodes, [&](int node) { return isWanted[first + node - 1]; }))
                    continue;
                for (face.local = 1; face.local <= trovdi::faceCount(set.shapeType); ++face.local)
                    if (std::ranges::binary_search(keys, mesh.cornersOf(face).sorted()))
                        both.push_back(face);
            }
    return both;
}

std::vector<Sides::Side> findSides(const SourceMesh& mesh) {
    std::vector<Face> faces = findOuterFaces(mesh), inner;
    // A named face that isn't an outer one lies within its volume. It needs both its sides in the
    // list, or it would find no partner later.
    for (const SourceMesh::NamedFaces& named : mesh.namedFaces)
        for (const Face& face : named.faces)
            if (!std::ranges::binary_search(faces, face))
                inner.push_back(face);
    if (!inner.empty()) {
        std::ranges::copy(findBothSides(mesh, inner), std::back_inserter(faces));
        std::ranges::sort(faces);
        // Each face must be in the list just once, since a look-up by face returns a single side.
        faces.erase(std::unique(faces.begin(), faces.end()), faces.end());
    }
    std::vector<Sides::Side> sides;
    sides.reserve(faces.size());
    for (const Face& face : faces)
        sides.push_back({face});
    return sides;
}

void pairByVertices(const SourceMesh& mesh, std::vector<Sides::Side>& sides) {
    // Sorting by corners puts sides with the same vertices next to each other, and the side number
    // behind them makes the order definite.
    std::vector<std::pair<std::array<int, 4>, int>> keys(sides.size());
    for (int side = 0; side < std::ssize(sides); ++side)
        keys[side] = {mesh.cornersOf(sides[side].face).sorted(), side};
    std::ranges::sort(keys);
    // Testing the partner of the former side keeps pairs apart. Of three equal sides 4, 7 and 9,
    // the first two are paired; 7 is then taken, so 9 stays free.
    for (size_t i = 1; i < keys.size(); ++i)
        if (const int a = keys[i - 1].second, b = keys[i].second;
            keys[i - 1].first == keys[i].first && sides[a].partner < 0) {
            sides[a].partner = b;
            sides[b].partner = a;
        }
}

void giveNames(const SourceMesh& mesh, Sides& sides) {
    for (int name = 0; name < std::ssize(mesh.namedFaces); ++name) {
        const SourceMesh::NamedFaces& named = mesh.namedFaces[name];
        // If no face of the group lies on the volume that it was named for, the name goes to the
        // partners on that volume instead.
        const bool isOnItsVolume = std::ranges::count(named.faces, named.volume, &Face::volume) > 0;
        // Sides with the same names share one list, so a name is added per list and not per side.
        // If two sides have list 0, the first creates list 1 with the name added and the second
        // finds 0 mapped to 1. List 1 is mapped to itself, which leaves a side alone when it comes
        // up again.
        std::map<int, int> withName; // the list that each list becomes
        for (const Face& face : named.faces) {
            Sides::Side* side = &*std::ranges::lower_bound(sides.all, face, {}, &Sides::Side::face);
            if (!isOnItsVolume && side->partner >= 0 && sides.all[side->partner].face.volume == named.volume)
                side = &sides.all[side->partner];
            const auto [longer, isNew] = withName.try_emplace(side->names, int(sides.nameLists.size()));
            if (isNew) {
                withName[longer->second] = longer->second; // a face may be listed twice
                // The list is extended as a copy, since sides without this name still refer to the
                // old one.
                std::vector<int> list = sides.nameLists[side->names];
                list.push_back(name);
                sides.nameLists.push_back(std::move(list));
            }
            side->names = longer->second;
        }
    }
}

// --- Faces that touch without sharing vertices

double distance(const Point& a, const Point& b) {
    return std::sqrt((a[0] - b[0]) * (a[0] - b[0]) + (a[1] - b[1]) * (a[1] - b[1]) + (a[2] - b[2]) * (a[2] - b[2]));
}

// Pairs faces by position and merges their corners. The candidates are sorted by height, so that
// each is compared only with those in a narrow band around it. `join` may be called repeatedly: it
// gathers the sides that are still free each time.
class Joiner {
  public:
    Joiner(const SourceMesh& mesh, Sides& sides) : mesh_(mesh), sides_(sides) {}

    // Pairs the free sides that are each other's nearest, and makes them share their vertices.
    void join(double gap, bool takesAllZones) {
        findCandidates(gap, takesAllZones);
        std::vector<Fit> best(candidates_.size());
        // The search only reads shared data and can run in parallel. The pairing changes the sides
        // and the vertex trees, so it follows in one thread.
        yol::parallelFor(best.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                best[i] = findBest(candidates_[i], takesAllZones);
        });
        // Both must choose each other: if 2 prefers 5 but 5 prefers 8, then 2 stays free. The
        // first condition handles each pair once and also stops -1, no fit, from being used as an
        // index.
        for (int i = 0; i < std::ssize(best); ++i)
            if (best[i].other > i && best[best[i].other].other == i)
                pair(candidates_[i], candidates_[best[i].other], best[i].turn);
    }

    int root(int vertex) {
        std::vector<int>& shared = sides_.sharedVertices;
        // Each step also shortens the path by pointing the vertex at its grandparent. From 9 to 7
        // to 3, entry 9 becomes 3 and the loop ends there.
        while (shared[vertex] != vertex)
            vertex = shared[vertex] = shared[shared[vertex]];
        return vertex;
    }

    std::vector<int> seams; // sides that have become inner faces of their volume

  private:
    struct Candidate {
        double height; // of its centre along a direction that no mesh follows; faces that meet have nearly the same
        Point centre;
        double reach;
        Corners corners;
        int side, joint, zone;
    };
    struct Fit {
        int other = -1;
        int turn = 0; // its corner at the first of ours; the others follow the other way round
    };

    // Returns -1 for a side that is in no joint, and the highest number if its names belong to
    // several.
    int jointOf(const Sides::Side& side) const {
        int joint = -1;
        for (const int name : sides_.nameLists[side.names])
            joint = std::max(joint, mesh_.namedFaces[name].joint);
        return joint;
    }

    void findCandidates(double gap, bool takesAllZones) {
        candidates_.clear();
        for (int number = 0; number < std::ssize(sides_.all); ++number) {
            const Sides::Side& side = sides_.all[number];
            if (side.partner >= 0 || (!takesAllZones && jointOf(side) < 0))
                continue;
            const int zone = mesh_.volumes[side.face.volume].firstVertex;
            Candidate face{0, {}, HUGE_VAL, mesh_.cornersOf(side.face), number, jointOf(side), zone};
            const int size = face.corners.size();
            int edges = 0;
            for (int k = 0; k < size; ++k) {
                const Point corner = mesh_.position(face.corners.vertices[k]);
                for (int c = 0; c < 3; ++c)
                    face.centre[c] += corner[c] / size;
                // Edges of no length are left out, or the reach would be 0 and nothing could fit.
                // Edges of 2, 1, 2 and 1 with a gap of 0.1 give a reach of 0.1.
                if (const double edge = distance(corner, mesh_.position(face.corners.vertices[(k + 1) % size]));
                    edge > 0) {
                    face.reach = std::min(face.reach, gap * edge);
                    ++edges;
                }
            }
            // The squares of the factors add up to about 0.989, so the direction is slightly
            // shorter than 1 and two heights differ by no more than the distance of the centres.
            // `findBest` relies on this for its band; longer factors could make it miss faces.
            face.height = 0.4364357804 * face.centre[0] + 0.5641895835 * face.centre[1] + 0.6931471806 * face.centre[2];
            if (edges >= 3) // else it has collapsed onto an axis
                candidates_.push_back(face);
        }
        std::ranges::sort(candidates_, {}, &Candidate::height);
    }

    // Two faces that meet run round in opposite directions, seen from their own elements. With 4
    // corners and a turn of 1, our corners 0, 1, 2, 3 meet the other's 1, 0, 3, 2.
    static int opposite(const Candidate& other, int turn, int corner) {
        const int size = other.corners.size();
        return other.corners.vertices[(turn + size - corner) % size];
    }

    // The worst corner decides, so a face that fits at all corners but one is no match.
    double misfit(const Candidate& own, const Candidate& other, int turn) const {
        double worst = 0;
        for (int k = 0; k < own.corners.size(); ++k)
            worst = std::max(
                worst, distance(mesh_.position(own.corners.vertices[k]), mesh_.position(opposite(other, turn, k))));
        return worst;
    }

    Fit findBest(const Candidate& own, bool takesAllZones) const {
        Fit best;
        // Starting from the reach means that a fit must be closer than the allowed gap. As only a
        // smaller misfit replaces it, the first of equals is kept.
        double least = own.reach;
        for (auto other = std::ranges::lower_bound(candidates_, own.height - own.reach, {}, &Candidate::height);
             other != candidates_.end() && other->height <= own.height + own.reach; ++other) {
            // The test for 0 or more matters because two sides without a joint both have -1 and
            // would seem to share one.
            const bool mayMeet =
                (own.joint >= 0 && own.joint == other->joint) || (takesAllZones && own.zone != other->zone);
            // If all corners are within reach, so are the centres, which are their means. This
            // cheap test therefore drops no face that could fit.
            if (!mayMeet || &*other == &own || other->corners.size() != own.corners.size() ||
                distance(own.centre, other->centre) > own.reach)
                continue;
            for (int turn = 0; turn < own.corners.size(); ++turn)
                if (const double off = misfit(own, *other, turn); off < least) {
                    least = off;
                    best = {int(other - candidates_.begin()), turn};
                }
        }
        return best;
    }

    void pair(const Candidate& own, const Candidate& other, int turn) {
        for (int k = 0; k < own.corners.size(); ++k) {
            const int a = root(own.corners.vertices[k]), b = root(opposite(other, turn, k));
            // The larger root is hung below the smaller, so each group is represented by its
            // lowest vertex number, and no cycle can arise.
            sides_.sharedVertices[std::max(a, b)] = std::min(a, b);
        }
        sides_.all[own.side].partner = other.side;
        sides_.all[other.side].partner = own.side;
        // Within one block such a pair is a seam and no boundary. It is only noted here, because
        // removing it now would shift the positions that the candidates and partners hold.
        if (mesh_.zonesAreBlocks && own.zone == other.zone)
            seams.insert(seams.end(), {own.side, other.side});
    }

    const SourceMesh& mesh_;
    Sides& sides_;
    std::vector<Candidate> candidates_;
};

// Both sides of a pair go, or neither.
void removeSides(std::vector<Sides::Side>& sides, const std::vector<int>& removed) {
    // Holds the new position of each side, or -1 for a removed one. Without the sides 1 and 2 of
    // four it is {0, -1, -1, 1}, and a partner 3 becomes 1.
    std::vector<int> places(sides.size(), 0);
    for (const int side : removed)
        places[side] = -1;
    int kept = 0;
    // Sides move only towards the front, so none is overwritten before it has been moved itself.
    for (size_t side = 0; side < sides.size(); ++side)
        if (places[side] >= 0)
            sides[places[side] = kept++] = sides[side];
    sides.resize(kept);
    // This needs a loop of its own, as a partner may stand further back and must have its new
    // position first.
    for (Sides::Side& side : sides)
        if (side.partner >= 0)
            side.partner = places[side.partner];
}

} // namespace

Sides::Sides(const SourceMesh& mesh) : all(findSides(mesh)), sharedVertices(mesh.coordinates.size() / 3) {
    pairByVertices(mesh, all);
    giveNames(mesh, *this);

    // Each vertex starts as its own root, which `Joiner` needs before its first merge.
    std::iota(sharedVertices.begin(), sharedVertices.end(), 0);
    Joiner joiner(mesh, *this);
    // The narrow gap comes first and takes the faces that match almost exactly. The wide one then
    // sees only what is left of the joints, so it can't tear such pairs apart.
    joiner.join(touchingGap, mesh.zonesAreBlocks && mesh.volumes.size() > 1);
    joiner.join(jointGap, false);
    // From here on each entry names its root directly, and users of the list need no search.
    for (int vertex = 0; vertex < std::ssize(sharedVertices); ++vertex)
        sharedVertices[vertex] = joiner.root(vertex);
    // The seams are positions in the list as it was during the joins, so they are removed only
    // after both.
    removeSides(all, joiner.seams);
}

} // namespace meshimport
