#include "yol/DataInterfaceCGNS/RimFaces.h"

#include "yol/DataInterfaceBase/ElementFaces.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <span>
#include <unordered_map>
#include <unordered_set>

namespace yol {

namespace {

using Place = std::array<int, 3>; // element set, element, local face

struct Claim {
    Place place;
    size_t patch;
    bool isNeeded = true;
};

template <class F>
void forEachVertex(const std::vector<trovdi::DIElementSet>& sets, const Place& place, F visit) {
    const trovdi::DIElementSet& set = sets[size_t(place[0]) - 1];
    const size_t element = size_t(place[1]) - 1;
    if (!set.elementFaces.empty()) {
        const int slot = set.elementFaces[element].second + place[2] - 1;
        const auto [size, first] = set.faceRecords[size_t(set.faceSlots[size_t(slot)])];
        std::ranges::for_each(std::span(set.vertexSlots).subspan(size_t(first), size_t(size)), visit);
        return;
    }
    for (const uint16_t corner : trovdi::faceNodes(set.shapeType, place[2]))
        visit(set.connectivity[element * size_t(set.stride) + corner]);
}

std::vector<Claim> listClaims(const std::vector<trovdi::DIFaceSet>& faceSets) {
    std::vector<Claim> claims;
    for (size_t patch = 0; patch < faceSets.size(); ++patch)
        for (size_t i = 0; i < faceSets[patch].data.size(); i += 3) {
            const int* const face = &faceSets[patch].data[i];
            claims.push_back({{face[0], face[1], face[2]}, patch});
        }
    std::ranges::sort(claims, {}, &Claim::place);
    return claims;
}

// Calls this for all claims to one face after the other.
template <class F>
void forEachFace(std::vector<Claim>& claims, F visit) {
    for (auto first = claims.begin(); first != claims.end();) {
        const auto next = std::find_if(first, claims.end(), [&](const Claim& c) { return c.place != first->place; });
        visit(std::span<Claim>(first, next));
        first = next;
    }
}

void remove(const std::vector<Claim>& claims, std::vector<trovdi::DIFaceSet>& faceSets) {
    std::set<size_t> patches;
    for (const Claim& claim : claims)
        if (!claim.isNeeded && patches.insert(claim.patch).second)
            faceSets[claim.patch].data.clear();
    for (const Claim& claim : claims)
        if (claim.isNeeded && patches.contains(claim.patch))
            faceSets[claim.patch].data.insert(faceSets[claim.patch].data.end(), claim.place.begin(), claim.place.end());
    for (const size_t patch : patches)
        faceSets[patch].count = int(faceSets[patch].data.size() / 3);
}

} // namespace

void leaveRimFacesToOne(const std::vector<char>& isByVertices, const std::vector<trovdi::DIElementSet>& sets,
                        std::vector<trovdi::DIFaceSet>& faceSets) {
    if (std::ranges::count(isByVertices, true) == 0)
        return;
    std::vector<Claim> claims = listClaims(faceSets);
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
        for (Claim& claim : face.subspan(0, face.size() > 1 ? face.size() : 0)) {
            claim.isNeeded = !isByVertices[claim.patch];
            forEachVertex(sets, claim.place, [&](int vertex) {
                claim.isNeeded |= !covered.contains({claim.patch, vertex});
            });
        }
        for (const Claim& a : face)
            for (const Claim& b : face)
                if (&a != &b && a.isNeeded && b.isNeeded)
                    overlapping.emplace(a.patch, b.patch);
    });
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
    return std::ranges::count(isSingle, true) > 0 ? isSingle : isOwn;
}

} // namespace

void leaveOutFacesAroundCorners(const std::vector<char>& isByCells, const std::vector<trovdi::DIElementSet>& sets,
                                std::vector<trovdi::DIFaceSet>& faceSets, trovdi::DIFaceSet* rest) {
    if (std::ranges::count(isByCells, true) == 0)
        return;
    std::vector<Claim> claims = listClaims(faceSets);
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
        for (Claim& face : faces)
            face.isNeeded |= !taken.contains(face.place) && !served.contains({patch, cellOf(face.place)});
        remove(faces, faceSets);
    }
    if (!rest)
        return;
    const std::vector<Claim> kept = listClaims(faceSets);
    forEachFace(claims, [&](std::span<Claim> face) {
        const Place& place = face[0].place;
        if (!std::ranges::binary_search(kept, place, {}, &Claim::place))
            rest->data.insert(rest->data.end(), place.begin(), place.end());
    });
    rest->count = int(rest->data.size() / 3);
}

} // namespace yol
