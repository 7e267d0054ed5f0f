/*
 * Finds the sides at which a surface ends and makes them searchable by place. findFreeSides goes
 * by vertex numbers: a sum at each vertex picks candidates, then a sort shows which of them a
 * single face has. findRim compares positions instead and drops sides where meshes with separate
 * vertices touch. SurfaceRims holds such sides of several surfaces as lines in a box tree.
 */
#include "SurfaceRims.h"

#include "Geometry.h"
#include "PointNumbers.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>
#include <map>
#include <numeric>

namespace yol {

std::vector<Side> findFreeSides(const Geometry& surface) {
    // Around a vertex within the surface each neighbour comes once before it and once after it, so that a sum that
    // takes both counts it as nothing. Few vertices are left, and the sides between them.
    const auto mixed = [](int vertex) {
        // The added 1 keeps vertex 0 from giving 0 and so vanishing from the sums. Plain numbers
        // wouldn't do: neighbours 1 and 4 after a vertex, 2 and 3 before it, would cancel.
        const uint64_t x = (static_cast<uint64_t>(vertex) + 1) * 0x9e3779b97f4a7c15u;
        return (x ^ x >> 32) * 0xbf58476d1ce4e5b9u;
    };
    std::vector<uint64_t> sums(surface.getVertices().size());
    constexpr size_t grain = 1 << 12;
    const auto forCorners = [](const ShapeSet& set, size_t begin, size_t end, auto fn) {
        for (size_t f = begin; f < end; ++f) {
            const std::span<const int> nodes = set.getVertices(f);
            for (size_t k = 0; k < nodes.size(); ++k)
                fn(nodes[k], nodes[k + 1 < nodes.size() ? k + 1 : 0], f);
        }
    };
    std::vector<const ShapeSet*> sets = surface.getFaceSets();
    std::erase_if(sets, [](const ShapeSet* set) { return set->isAuxiliary(); });
    for (const ShapeSet* set : sets)
        parallelFor(set->size(), grain, [&](size_t begin, size_t end) {
            forCorners(*set, begin, end, [&](int from, int to, size_t) {
                // Blocks may add to the same vertex at once, hence the atomics; the order is free,
                // as unsigned sums wrap and commute. Neighbouring faces that run in opposite
                // directions merely give more candidates.
                std::atomic_ref(sums[static_cast<size_t>(from)]).fetch_add(mixed(to), std::memory_order_relaxed);
                std::atomic_ref(sums[static_cast<size_t>(to)]).fetch_sub(mixed(from), std::memory_order_relaxed);
            });
        });
    std::vector<Side> sides;
    for (const ShapeSet* set : sets) {
        std::vector<std::vector<Side>> found((set->size() + grain - 1) / grain);
        parallelFor(set->size(), grain, [&](size_t begin, size_t end) {
            forCorners(*set, begin, end, [&](int from, int to, size_t face) {
                if (sums[static_cast<size_t>(from)] != 0 && sums[static_cast<size_t>(to)] != 0)
                    found[begin / grain].push_back({from, to, (*set)[face]});
            });
        });
        for (const std::vector<Side>& some : found)
            sides.insert(sides.end(), some.begin(), some.end());
    }
    const auto ends = [](const Side& side) { return std::minmax(side.first, side.second); };
    std::ranges::stable_sort(sides, [&](const Side& a, const Side& b) { return ends(a) < ends(b); });
    std::vector<Side> free;
    // Equal ends are adjacent now, whichever way a face runs along them. A side stays if it
    // differs from the one before and the one after, so those of two, three or more faces go
    // altogether.
    for (size_t i = 0; i < sides.size(); ++i)
        if ((i == 0 || ends(sides[i - 1]) != ends(sides[i])) &&
            (i + 1 == sides.size() || ends(sides[i + 1]) != ends(sides[i])))
            free.push_back(sides[i]);
    return free;
}

std::vector<Side> findRim(const Geometry& surface, std::vector<Side> sides) {
    PointNumbers places(PointNumbers::toleranceIn(surface.getExtents()));
    std::vector<std::pair<uint32_t, uint32_t>> ends;
    std::map<std::pair<uint32_t, uint32_t>, int> uses;
    for (const Side& side : sides) {
        ends.push_back(std::minmax({places.number(surface.getVertices()[size_t(side.first)]),
                                    places.number(surface.getVertices()[size_t(side.second)])}));
        ++uses[ends.back()];
    }
    size_t next = 0;
    // The predicate isn't told a position, so `next` counts along with `ends`. Sides 3-4 and 10-9
    // whose places are numbered 0 and 1 both become (0, 1), count 2 and go.
    std::erase_if(sides, [&](const Side&) { return uses[ends[next++]] > 1; });
    return sides;
}

SurfaceRims::SurfaceRims(std::vector<const Geometry*> surfaces, const std::vector<std::vector<Side>>& freeSides)
    : surfaces_(std::move(surfaces)), lines_(ShapeType::Edge, 0) {
    for (size_t s = 0; s < freeSides.size(); ++s)
        for (const Side& side : freeSides[s])
            rims_.push_back({s, side});
    ends_.resize(2 * rims_.size());
    lines_.resize(rims_.size());
    // Line i joins ends 2i and 2i + 1. Its number is thus that of its rim, on which visitNear
    // relies to get from a tree item to rims_.
    std::iota(lines_.vertices(), lines_.vertices() + ends_.size(), 0);
    parallelFor(rims_.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            ends_[2 * i] = getVertices(rims_[i])[static_cast<size_t>(rims_[i].side.first)];
            ends_[2 * i + 1] = getVertices(rims_[i])[static_cast<size_t>(rims_[i].side.second)];
        }
    });
    tree_.emplace(std::vector<const ShapeSet*>{&lines_}, ends_);
}

const TripletYOLVector& SurfaceRims::getVertices(const Rim& rim) const {
    return surfaces_[rim.surface]->getVertices();
}

} // namespace yol
