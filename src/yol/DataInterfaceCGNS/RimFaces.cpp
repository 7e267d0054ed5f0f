/*
 * Decides which outer faces each patch of a mesh keeps, where faces derived from vertices or cells
 * may have given a patch too many. The three functions that change the face sets work alike:
 * listClaims turns these into one list sorted by face, the rules set isNeeded on its entries, and
 * remove writes the outcome back. Two of them then hand the faces that no patch keeps to `rest`.
 * The rules go by shared vertices, edges and cells, without coordinates. Each function returns
 * early when no patch carries the flag it asks for.
 */
#include "yol/DataInterfaceCGNS/RimFaces.h"

#include "yol/DataInterfaceCGNS/forElementFaces.h"

#include <algorithm>
#include <array>
#include <map>
#include <numeric>
#include <set>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace yol {

namespace {

using Place = FacePlace;

// One patch's claim to one face. A face in two patches gives two claims, and either can be dropped
// without the other. The place is copied, so claims remain usable after remove has rewritten the
// face sets.
struct Claim {
    Place place;
    size_t patch;
    bool isNeeded = true;
};

std::vector<Claim> listClaims(const std::vector<trovdi::DIFaceSet>& faceSets) {
    std::vector<Claim> claims;
    for (size_t patch = 0; patch < faceSets.size(); ++patch)
        for (size_t i = 0; i < faceSets[patch].data.size(); i += 3) {
            const int* const face = &faceSets[patch].data[i];
            claims.push_back({{face[0], face[1], face[2]}, patch});
        }
    // Brings the claims to one face next to each other, as forEachFace and the binary search for
    // kept faces need them. The order of the patches within one face is not fixed by this.
    std::ranges::sort(claims, {}, &Claim::place);
    return claims;
}

// Calls this for all claims to one face after the other.
template <class F>
void forEachFace(std::vector<Claim>& claims, F visit) {
    for (auto first = claims.begin(); first != claims.end();) {
        const auto next = std::find_if(first, claims.end(), [&](const Claim& c) { return c.place != first->place; });
        // The span refers to the claims themselves, so a visitor can set isNeeded for later
        // passes.
        visit(std::span<Claim>(first, next));
        first = next;
    }
}

// Rewrites only patches that lose a face; the others keep their data and its order. A rewritten
// patch is built from the claims alone, so these must hold every face of it, and its faces then
// come in the order of the claims.
void remove(const std::vector<Claim>& claims, std::vector<trovdi::DIFaceSet>& faceSets) {
    std::set<size_t> patches;
    for (const Claim& claim : claims)
        if (!claim.isNeeded && patches.insert(claim.patch).second)
            faceSets[claim.patch].data.clear();
    // A second pass, because the claims of one patch are scattered over the list: clearing must be
    // over before the first face is put back.
    for (const Claim& claim : claims)
        if (claim.isNeeded && patches.contains(claim.patch))
            faceSets[claim.patch].data.insert(faceSets[claim.patch].data.end(), claim.place.begin(), claim.place.end());
    for (const size_t patch : patches)
        faceSets[patch].count = int(faceSets[patch].data.size() / 3);
}

// Patches that share a face with another one, or touch what belongs to none: some of their faces may not be theirs.
std::set<size_t> findDoubtful(const std::vector<char>& isJoint, const std::vector<trovdi::DIElementSet>& sets,
                              std::vector<Claim>& claims, const trovdi::DIFaceSet* rest) {
    // Indexed by vertex and grown only as far as the highest one on `rest`, hence the size check
    // where it is read. Without `rest` it stays empty, and only shared faces raise a doubt.
    std::vector<char> isOnRest;
    for (size_t i = 0; rest && i < rest->data.size(); i += 3)
        forEachVertex(sets, {rest->data[i], rest->data[i + 1], rest->data[i + 2]}, [&](int vertex) {
            isOnRest.resize(std::max(isOnRest.size(), size_t(vertex) + 1));
            isOnRest[size_t(vertex)] = 1;
        });
    std::set<size_t> doubtful;
    forEachFace(claims, [&](std::span<Claim> face) {
        for (const Claim& claim : face) {
            if (!isJoint[claim.patch] || doubtful.contains(claim.patch))
                continue;
            bool isDoubtful = face.size() > 1;
            forEachVertex(sets, claim.place, [&](int vertex) {
                isDoubtful |= size_t(vertex) < isOnRest.size() && isOnRest[size_t(vertex)];
            });
            if (isDoubtful)
                doubtful.insert(claim.patch);
        }
    });
    return doubtful;
}

using Faces = std::vector<std::vector<int>>; // their vertices

// Which of the faces on the two sides have the same corners. One face may be split into several on the other side.
std::array<std::vector<char>, 2> matchFaces(Faces own, Faces others) {
    // Sorted corners without repeats make faces comparable wherever they start and whichever way
    // they turn. This changes the faces, which is why they are taken as copies.
    for (Faces* faces : {&own, &others})
        for (std::vector<int>& face : *faces) {
            std::ranges::sort(face);
            face.erase(std::unique(face.begin(), face.end()), face.end());
        }
    std::array matched = {std::vector<char>(own.size()), std::vector<char>(others.size())};
    const auto match = [&](size_t one, size_t other) { matched[0][one] = matched[1][other] = true; };
    // Sorts numbers instead of the faces, because the result must follow the order in which the
    // caller has them.
    std::vector<size_t> order(others.size());
    std::iota(order.begin(), order.end(), 0);
    const auto cornersOf = [&](size_t other) -> const std::vector<int>& { return others[other]; };
    std::ranges::sort(order, {}, cornersOf);
    for (size_t f = 0; f < own.size(); ++f)
        if (const auto same = std::ranges::lower_bound(order, own[f], {}, cornersOf);
            same != order.end() && others[*same] == own[f])
            match(f, *same);

    std::unordered_multimap<int, size_t> othersAt;
    for (size_t f = 0; f < others.size(); ++f)
        for (const int corner : others[f])
            if (!matched[1][f])
                othersAt.emplace(corner, f);
    for (size_t f = 0; f < own.size(); ++f) {
        std::map<size_t, size_t> common;
        for (const int corner : own[f])
            for (auto [at, end] = othersAt.equal_range(corner); !matched[0][f] && at != end; ++at)
                ++common[at->second];
        // The smaller face must have all of its corners in the larger one. A quad 1 2 3 4 here and
        // triangles 1 2 3 and 1 3 4 there have three in common each, and min(4, 3) = 3, so the
        // quad and both triangles are matched. Triangles 1 2 3 and 1 2 4 share only two corners
        // and stay unmatched.
        for (const auto& [other, count] : common)
            if (count == std::min(own[f].size(), others[other].size()))
                match(f, other);
    }
    return matched;
}

// Of the faces that match none: those that the other side hasn't got at all. Where the two only divide the same area
// otherwise, their faces there close around it; the others have open ends, and what hangs on these is open too.
std::vector<size_t> findOpen(const Faces& own, const Faces& others) {
    if (others.empty())
        return {};
    const auto [isMatched, isOtherMatched] = matchFaces(own, others);
    // The unmatched faces of both sides, those from here first: so an index i below numbers.size()
    // stands for face numbers[i] here, and higher ones for the other side.
    std::vector<const std::vector<int>*> alone;
    std::vector<size_t> numbers;
    for (size_t f = 0; f < own.size(); ++f)
        if (!isMatched[f]) {
            alone.push_back(&own[f]);
            numbers.push_back(f);
        }
    for (size_t f = 0; f < others.size(); ++f)
        if (!isOtherMatched[f])
            alone.push_back(&others[f]);

    std::map<std::pair<int, int>, std::set<size_t>> facesAtEdge;
    const auto forEdges = [&](size_t face, auto visit) {
        // Starting from the last vertex includes the edge that closes the ring. A vertex that
        // follows itself, as in a collapsed face, gives no edge.
        int last = alone[face]->back();
        for (const int vertex : *alone[face])
            if (const int from = std::exchange(last, vertex); from != vertex)
                visit(facesAtEdge[std::minmax(from, vertex)]);
    };
    for (size_t f = 0; f < alone.size(); ++f)
        forEdges(f, [&](std::set<size_t>& faces) { faces.insert(f); });
    std::vector<char> isOpen(alone.size());
    std::vector<size_t> waiting;
    const auto check = [&](const std::set<size_t>& faces) {
        // An edge with a single face left is an open end. The exchange marks that face at once, so
        // it is queued only once even if several of its edges are open.
        if (faces.size() == 1 && !std::exchange(isOpen[*faces.begin()], 1))
            waiting.push_back(*faces.begin());
    };
    for (const auto& [edge, faces] : facesAtEdge)
        check(faces);
    // Peels off the open faces: each one taken away may leave a neighbour alone at their common
    // edge, which is then open too. If a quad is cut into 1 2 3 and 1 3 4 here but into 1 2 4 and
    // 2 3 4 there, each of the six edges has two faces, so none of the four is open.
    while (!waiting.empty()) {
        const size_t face = waiting.back();
        waiting.pop_back();
        forEdges(face, [&](std::set<size_t>& faces) {
            faces.erase(face);
            check(faces);
        });
    }
    std::vector<size_t> open;
    for (size_t i = 0; i < numbers.size(); ++i)
        if (isOpen[i])
            open.push_back(numbers[i]);
    return open.size() < own.size() ? open : std::vector<size_t>(); // a joint has some: the file pairs others
}

} // namespace

std::vector<std::vector<int>> listVertices(const std::vector<trovdi::DIElementSet>& sets,
                                           const trovdi::DIFaceSet& faces) {
    std::vector<std::vector<int>> all(faces.data.size() / 3);
    for (size_t i = 0; i < all.size(); ++i)
        forEachVertex(sets, {faces.data[3 * i], faces.data[3 * i + 1], faces.data[3 * i + 2]},
                      [&](int vertex) { all[i].push_back(vertex); });
    return all;
}

void leaveOutFacesOfOneSide(const std::vector<char>& isJoint, const std::vector<trovdi::DIElementSet>& sets,
                            std::vector<trovdi::DIFaceSet>& faceSets, trovdi::DIFaceSet* rest,
                            const std::function<std::vector<std::vector<int>>(size_t patch)>& findOthers) {
    if (std::ranges::count(isJoint, true) == 0)
        return;
    std::vector<Claim> claims = listClaims(faceSets);
    std::set<std::pair<size_t, Place>> leftOut;
    for (const size_t patch : findDoubtful(isJoint, sets, claims, rest))
        for (const size_t f : findOpen(listVertices(sets, faceSets[patch]), findOthers(patch))) {
            // findOpen numbers the faces as listVertices does, in the order of the triples, so
            // face f starts at 3 * f. That order may be gone after remove, so the places are
            // gathered for all patches first.
            const int* const place = &faceSets[patch].data[3 * f];
            leftOut.insert({patch, {place[0], place[1], place[2]}});
        }
    if (leftOut.empty())
        return;
    for (Claim& claim : claims)
        claim.isNeeded = !leftOut.contains({claim.patch, claim.place});
    remove(claims, faceSets);
    // The claims still name the faces that remove took away. A face goes to `rest` only when every
    // patch that had it gave it up, and then once, by its first claim.
    forEachFace(claims, [&](std::span<Claim> face) {
        if (rest && std::ranges::none_of(face, &Claim::isNeeded))
            rest->data.insert(rest->data.end(), face[0].place.begin(), face[0].place.end());
    });
    if (rest)
        rest->count = int(rest->data.size() / 3);
}

void leaveRimFacesToOne(const std::vector<char>& isByVertices, const std::vector<trovdi::DIElementSet>& sets,
                        std::vector<trovdi::DIFaceSet>& faceSets) {
    if (std::ranges::count(isByVertices, true) == 0)
        return;
    std::vector<Claim> claims = listClaims(faceSets);
    // Vertices of the faces that more than one patch has. Only these matter for the choice, so
    // `covered` is limited to them.
    std::unordered_set<int> onShared;
    forEachFace(claims, [&](std::span<Claim> face) {
        if (face.size() > 1)
            forEachVertex(sets, face[0].place, [&](int vertex) { onShared.insert(vertex); });
    });
    if (onShared.empty())
        return;

    std::set<std::pair<size_t, int>> covered; // by faces that a patch has for itself
    forEachFace(claims, [&](std::span<Claim> face) {
        if (face.size() == 1 && isByVertices[face[0].patch])
            forEachVertex(sets, face[0].place, [&](int vertex) {
                if (onShared.contains(vertex))
                    covered.emplace(face[0].patch, vertex);
            });
    });
    std::set<std::pair<size_t, size_t>> overlapping;
    forEachFace(claims, [&](std::span<Claim> face) {
        // The span is empty for a face with one claim, which thus stays needed. Say A and B both
        // claim face 1 2 3 4: if A has faces for itself at 1, 2 and 3 only, it needs this one for
        // vertex 4; if B has some at all four, it can do without. A patch that isn't given by
        // vertices keeps its claim in any case.
        for (Claim& claim : face.subspan(0, face.size() > 1 ? face.size() : 0)) {
            claim.isNeeded = !isByVertices[claim.patch];
            forEachVertex(sets, claim.place, [&](int vertex) {
                claim.isNeeded |= !covered.contains({claim.patch, vertex});
            });
        }
        // Two patches that both need one face really overlap. The pair is stored both ways round,
        // so the lookup below works whichever of them is the owner.
        for (const Claim& a : face)
            for (const Claim& b : face)
                if (&a != &b && a.isNeeded && b.isNeeded)
                    overlapping.emplace(a.patch, b.patch);
    });
    // A separate pass, since a later face may be the one that shows an overlap. The owner is a
    // patch that needs the face or, if none does, the one with the fewest faces, so that no face
    // is lost. Patches that overlap with the owner's keep the face too, even where they could do
    // without.
    forEachFace(claims, [&](std::span<Claim> face) {
        const auto owner = std::ranges::find(face, true, &Claim::isNeeded);
        Claim& first = owner != face.end() ? *owner : *std::ranges::min_element(face, {}, [&](const Claim& claim) {
            return faceSets[claim.patch].count;
        });
        first.isNeeded = true;
        for (Claim& claim : face)
            claim.isNeeded |= overlapping.contains({claim.patch, first.patch});
    });
    remove(claims, faceSets);
}

namespace {

using Cell = std::pair<int, int>; // element set, element

Cell cellOf(const Place& face) {
    return {face[0], face[1]};
}

// Those that are linked with the first ones by edges between two cells.
std::vector<char> findConnected(const std::vector<trovdi::DIElementSet>& sets, const std::vector<Claim>& faces,
                                std::vector<char> isFound) {
    std::vector<std::vector<uint64_t>> edges(faces.size());
    std::unordered_multimap<uint64_t, size_t> facesAtEdge;
    for (size_t f = 0; f < faces.size(); ++f) {
        std::vector<uint64_t> ring;
        forEachVertex(sets, faces[f].place, [&](int vertex) { ring.push_back(uint64_t(vertex)); });
        for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
            // The lower vertex goes into the upper 32 bits, so the faces at an edge get the same
            // key whichever way they run: 7 to 3 and 3 to 7 both give 3 << 32 | 7.
            edges[f].push_back(std::min(ring[i], ring[last]) << 32 | std::max(ring[i], ring[last]));
            facesAtEdge.emplace(edges[f].back(), f);
        }
    }
    std::vector<size_t> waiting;
    for (size_t f = 0; f < faces.size(); ++f)
        if (isFound[f])
            waiting.push_back(f);
    while (!waiting.empty()) {
        const size_t face = waiting.back();
        waiting.pop_back();
        // Goes on only to faces of another cell. Two faces of one cell share an edge as well, and
        // crossing it would lead the search around the corner, to the very faces that are to be
        // left out.
        for (const uint64_t edge : edges[face])
            for (auto [next, end] = facesAtEdge.equal_range(edge); next != end; ++next)
                if (!isFound[next->second] && cellOf(faces[next->second].place) != cellOf(faces[face].place)) {
                    isFound[next->second] = true;
                    waiting.push_back(next->second);
                }
    }
    return isFound;
}

// Cells with a single face tell it; where there are none, those that no other patch has.
std::vector<char> findCertain(const std::vector<Claim>& faces, const std::map<Cell, std::set<size_t>>& patchesOfCell) {
    std::map<Cell, int> facesOfCell;
    for (const Claim& face : faces)
        ++facesOfCell[cellOf(face.place)];
    std::vector<char> isSingle, isOwn;
    for (const Claim& face : faces) {
        isSingle.push_back(facesOfCell[cellOf(face.place)] == 1);
        isOwn.push_back(patchesOfCell.at(cellOf(face.place)).size() == 1);
    }
    // If there are neither single faces nor cells of this patch alone, nothing is marked.
    // findConnected then finds nothing, and the caller falls back on the faces that no patch has
    // taken.
    return std::ranges::count(isSingle, true) > 0 ? isSingle : isOwn;
}

} // namespace

void leaveOutFacesAroundCorners(const std::vector<char>& isByCells, const std::vector<trovdi::DIElementSet>& sets,
                                std::vector<trovdi::DIFaceSet>& faceSets, trovdi::DIFaceSet* rest) {
    if (std::ranges::count(isByCells, true) == 0)
        return;
    std::vector<Claim> claims = listClaims(faceSets);
    // Other patches are not judged, and don't count as rivals for a cell. The claims that remain
    // are still sorted by face.
    std::erase_if(claims, [&](const Claim& claim) { return !isByCells[claim.patch]; });
    std::map<Cell, std::set<size_t>> patchesOfCell;
    std::map<size_t, std::vector<Claim>> byPatch;
    for (const Claim& claim : claims) {
        patchesOfCell[cellOf(claim.place)].insert(claim.patch);
        byPatch[claim.patch].push_back(claim);
    }
    std::set<Place> taken;
    std::set<std::pair<size_t, Cell>> served;
    for (auto& [patch, faces] : byPatch) {
        const std::vector<char> isFound = findConnected(sets, faces, findCertain(faces, patchesOfCell));
        for (size_t f = 0; f < faces.size(); ++f) {
            faces[f].isNeeded = isFound[f];
            if (isFound[f]) {
                taken.insert(faces[f].place);
                served.emplace(patch, cellOf(faces[f].place));
            }
        }
    }
    // Each cell of a patch has a face there.
    for (auto& [patch, faces] : byPatch) {
        // This needs `taken` from all patches, hence the second loop. Where one of a cell's three
        // faces was found, the two others go; where none was, the patch keeps those of the three
        // that no patch has taken.
        for (Claim& face : faces)
            face.isNeeded |= !taken.contains(face.place) && !served.contains({patch, cellOf(face.place)});
        remove(faces, faceSets);
    }
    if (!rest)
        return;
    // Listed anew from all patches, so a face that is also in a patch not judged here doesn't get
    // into `rest`.
    const std::vector<Claim> kept = listClaims(faceSets);
    forEachFace(claims, [&](std::span<Claim> face) {
        const Place& place = face[0].place;
        if (!std::ranges::binary_search(kept, place, {}, &Claim::place))
            rest->data.insert(rest->data.end(), place.begin(), place.end());
    });
    rest->count = int(rest->data.size() / 3);
}

} // namespace yol
