/*
 * Matches the faces of a mesh's elements with the patches that were added before, and gives for
 * each patch the places of its faces. All patches must be known when find() starts. There
 * findNamed() visits the elements in parallel, and addHits() notes a hit for each patch that a
 * face may belong to. Sorting then brings the hits of one face together, which tells inner faces
 * from outer ones. The outer faces that no patch has by then go through addRemaining() to the
 * patch for the rest, if there is one.
 */
#include "yol/DataInterfaceCGNS/FaceFinder.h"

#include "yol/DataHandling/OuterFaces.h"
#include "yol/DataInterfaceCGNS/forElementFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <mutex>
#include <span>
#include <tuple>

namespace yol {

void FaceFinder::addVertices(int patch, std::span<const int> vertices) {
    for (const int vertex : vertices) {
        isWanted_[size_t(vertex)] = 1;
        patchesAtVertices_.emplace_back(vertex, patch);
    }
}

void FaceFinder::addPlanesOfLayer(int backPatch, int frontPatch) {
    backPatch_ = backPatch;
    frontPatch_ = frontPatch;
    // findNamed() passes over faces with a vertex that isn't wanted, and the planes take in every
    // vertex.
    std::ranges::fill(isWanted_, 1);
}

// One for each patch that the face may belong to.
void FaceFinder::addHits(Hit hit, std::span<const int> vertices, std::vector<Hit>& hits) const {
    hit.key = keyOf(vertices);
    // The face has collapsed to a line, such as 5 5 8 8, and belongs to no patch.
    if (hit.key == 0)
        return;
    const auto add = [&](int patch, bool mustBeOuter) {
        hit.patch = patch;
        hit.mustBeOuter = mustBeOuter;
        hits.push_back(hit);
    };
    if (backPatch_ >= 0) {
        const auto [lowest, highest] = std::ranges::minmax(vertices);
        // isWanted_ has one entry more than there are vertices, which the division drops: 8
        // vertices make 9 entries and a half of 4, so a face within 1 to 4 is at the back and one
        // within 5 to 8 in front. Faces that join the planes go on to the names.
        if (const int half = int(isWanted_.size() / 2); highest <= half || lowest > half)
            return add(highest <= half ? backPatch_ : frontPatch_, false);
    }
    const auto [first, end] = namesOfFace_.equal_range(hit.key);
    for (auto name = first; name != end; ++name) {
        const auto [patch, isWayRound] = name->second;
        const bool isOuterOnly = isOuterOnly_[size_t(patch)];
        hit.isNamedSide = isWayRound == isRising(vertices);
        // Another name has this face the other way round, be it in this patch or in another one.
        hit.hasOtherSide = !isOuterOnly && std::any_of(first, end, [&, isWayRound = isWayRound](const auto& other) {
            return other.second.isRising != isWayRound && !isOuterOnly_[size_t(other.second.patch)];
        });
        add(patch, isOuterOnly);
    }
    hit.isNamedSide = hit.hasOtherSide = false;
    // The patches of the first vertex are the candidates, and each must have the other vertices as
    // well. Both searches need the pairs in ascending order.
    for (const auto& [vertex, patch] :
         std::ranges::equal_range(patchesAtVertices_, vertices[0], {}, &std::pair<int, int>::first))
        if (std::ranges::all_of(vertices.subspan(1), [&, patch = patch](int other) {
                return std::ranges::binary_search(patchesAtVertices_, std::pair(other, patch));
            }))
            add(patch, true);
}

// By patch, set, element and face.
std::vector<FaceFinder::Hit> FaceFinder::findNamed(const std::vector<trovdi::DIElementSet>& sets) const {
    if (namesOfFace_.empty() && patchesAtVertices_.empty() && backPatch_ < 0)
        return {};
    std::vector<Hit> hits;
    std::mutex mutex;
    for (const trovdi::DIElementSet& set : sets)
        parallelFor(size_t(set.count), 1 << 11, [&](size_t begin, size_t end) {
            std::vector<Hit> found;
            const auto wanted = [&](int vertex) { return isWanted_[size_t(vertex)] != 0; };
            const auto stride = size_t(set.stride);
            for (size_t element = begin; element < end; ++element) {
                const std::span nodes(set.connectivity.data() + element * stride, stride);
                // Sets without a stride have no nodes here, and none_of() would pass over all
                // their elements.
                if (stride > 0 && std::ranges::none_of(nodes, wanted))
                    continue;
                forEachFace(set, element, [&](int face, std::span<const int> vertices) {
                    if (std::ranges::all_of(vertices, wanted))
                        addHits({0, 0, set.number, int(element + 1), face}, vertices, found);
                });
            }
            const std::lock_guard guard(mutex);
            // Threads get here in any order; the sorting below makes the result the same each
            // time.
            hits.insert(hits.end(), found.begin(), found.end());
        });

    // A face between two elements is found twice: it is no outer face, and of a named one the first side counts.
    std::sort(hits.begin(), hits.end(), [](const Hit& a, const Hit& b) {
        return std::tie(a.patch, a.key, a.set, a.element) < std::tie(b.patch, b.key, b.set, b.element);
    });
    std::vector<Hit> kept;
    for (size_t i = 0; i < hits.size();) {
        size_t next = i + 1;
        while (next < hits.size() && hits[next].patch == hits[i].patch && hits[next].key == hits[i].key)
            ++next;
        const Hit& last = hits[next - 1]; // a file may name a face twice
        // Hits of one element alone are repeated names, not a second side.
        hits[i].isInside = std::tie(last.set, last.element) != std::tie(hits[i].set, hits[i].element);
        if (hits[i].isInside && hits[i].hasOtherSide) {
            const size_t first = kept.size();
            // With one name in patch 0 and the opposite one in patch 1, each patch gets the
            // element whose face runs its way. Repeated names give an element's face several hits
            // in a row, of which one is kept.
            for (size_t k = i; k < next; ++k)
                if (hits[k].isNamedSide && (kept.size() == first || kept.back().set != hits[k].set ||
                                            kept.back().element != hits[k].element)) {
                    kept.push_back(hits[k]);
                    kept.back().isInside = false;
                    kept.back().isOfSheet = true;
                }
            if (kept.size() == first) // no element has it that way round
                kept.push_back(hits[i]);
        } else if (hits[i].isInside && !hits[i].mustBeOuter && hasBothSides_[size_t(hits[i].patch)]) {
            // The file names one side, so the elements on both sides are taken: the first and the
            // last of the group.
            for (Hit side : {hits[i], last}) {
                side.isInside = false;
                side.isOfSheet = true;
                kept.push_back(side);
            }
        } else if (!hits[i].isInside || !hits[i].mustBeOuter) {
            // An inner face that may stay keeps its mark, from which find() sets the kind of the
            // face set.
            kept.push_back(hits[i]);
        }
        i = next;
    }
    std::sort(kept.begin(), kept.end(), [](const Hit& a, const Hit& b) {
        return std::tie(a.patch, a.set, a.element, a.face) < std::tie(b.patch, b.set, b.element, b.face);
    });
    return kept;
}

void FaceFinder::addRemaining(const std::vector<trovdi::DIElementSet>& sets, std::vector<Hit> named,
                              trovdi::DIFaceSet& faces) const {
    constexpr int firstSolid = 4;
    std::vector<ElementList> lists;
    for (const trovdi::DIElementSet& set : sets) {
        lists.push_back({size_t(set.count), size_t(set.shapeType - firstSolid), set.connectivity.data()});
        if (!set.elementFaces.empty())
            lists.back().visitFaces = [&set](size_t element, const ElementList::FaceVisitor& visit) {
                forEachFace(set, element, [&](int, std::span<const int> vertices) { visit(vertices); });
            };
    }
    const auto placeOf = [](const Hit& hit) { return std::array{hit.set, hit.element, hit.face}; };
    // The hits come by patch, but the search below needs them by place alone.
    std::ranges::sort(named, {}, placeOf);
    for (const ElementFace& outer : findOuterFaces(lists, isWanted_.size()))
        if (const std::array place{sets[outer.set].number, int(outer.element + 1), outer.face + 1};
            !std::ranges::binary_search(named, place, {}, placeOf)) {
            faces.data.insert(faces.data.end(), place.begin(), place.end());
            ++faces.count;
        }
}

std::vector<trovdi::DIFaceSet> FaceFinder::find(const std::vector<trovdi::DIElementSet>& sets) {
    // addHits() searches these pairs, so this must come before findNamed(). A pair left twice
    // would give the same hit twice.
    std::ranges::sort(patchesAtVertices_);
    const auto repeated = std::ranges::unique(patchesAtVertices_);
    patchesAtVertices_.erase(repeated.begin(), repeated.end());
    std::vector<Hit> named = findNamed(sets);
    std::vector<trovdi::DIFaceSet> faceSets(patches_);
    // A patch without faces keeps its empty set, so that the numbers still match the patches.
    for (size_t p = 0; p < patches_; ++p)
        faceSets[p].number = int(p + 1);
    for (const Hit& hit : named) {
        trovdi::DIFaceSet& faces = faceSets[size_t(hit.patch)];
        faces.data.insert(faces.data.end(), {hit.set, hit.element, hit.face});
        ++faces.count;
        if (hit.isInside)
            faces.kind = trovdi::DIFaceSet::hasInnerFaces;
        faces.hasSheets |= hit.isOfSheet;
    }
    if (remainingPatch_ >= 0)
        addRemaining(sets, std::move(named), faceSets[size_t(remainingPatch_)]);
    return faceSets;
}

} // namespace yol
