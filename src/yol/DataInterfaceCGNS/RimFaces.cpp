#include "yol/DataInterfaceCGNS/RimFaces.h"

#include "yol/DataInterfaceBase/ElementFaces.h"

#include <algorithm>
#include <array>
#include <set>
#include <span>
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

} // namespace yol
