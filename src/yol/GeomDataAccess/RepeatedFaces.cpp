/*
 * Keeps a face that several surfaces share in just one of them. Faces are reduced to 64-bit keys
 * made from the coordinates of their corners, and the surfaces are taken in turn, each compared
 * with the sorted keys of those before it. A surface adds its own keys only after that comparison,
 * so faces repeated within it stay.
 */
#include "yol/GeomDataAccess/RepeatedFaces.h"

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <bit>
#include <numeric>

namespace yol {

namespace {

using Keys = std::vector<uint64_t>;

// The same for the same corners in the same direction, whichever comes first: the two sides of a thin wall differ.
uint64_t getKey(const TripletYOLVector& vertices, std::span<const int> corners) {
    const auto place = [&](size_t i) {
        const Triplet& corner = vertices[static_cast<size_t>(corners[i % corners.size()])];
        return std::array{corner[0] + 0.f, corner[1] + 0.f, corner[2] + 0.f}; // no -0
    };
    // Starting at the smallest corner makes a, b, c and b, c, a alike, while a, c, b still
    // differs. The coordinates must agree to the last bit, since their bits go into the key.
    size_t first = 0;
    for (size_t i = 1; i < corners.size(); ++i)
        if (place(i) < place(first))
            first = i;
    uint64_t key = corners.size();
    for (size_t i = first; i < first + corners.size(); ++i)
        for (const float coordinate : place(i)) {
            key = (key ^ std::bit_cast<uint32_t>(coordinate)) * 0x9E3779B97F4A7C15u;
            key ^= key >> 32;
        }
    return key;
}

Keys getKeys(const Geometry& surface) {
    // Numbered through all face sets in their order, which is the numbering that the selection
    // below uses to look up a face.
    Keys keys(static_cast<size_t>(surface.getNumFaces()));
    size_t first = 0;
    for (const ShapeSet* set : surface.getFaceSets()) {
        parallelFor(set->size(), 1 << 13, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                keys[first + i] = getKey(surface.getVertices(), set->getVertices(i));
        });
        first += set->size();
    }
    return keys;
}

} // namespace

std::vector<GeometryAutoPtr> leaveOutRepeatedFaces(std::vector<const Geometry*>& surfaces) {
    std::vector<size_t> order(surfaces.size()); // the largest first: it stays whole, with its own flows
    std::iota(order.begin(), order.end(), size_t{0});
    // Stable, so of two surfaces with equally many faces the one named earlier keeps the shared
    // ones.
    std::ranges::stable_sort(order, std::greater(), [&](size_t i) { return surfaces[i]->getNumFaces(); });
    std::vector<GeometryAutoPtr> remainders;
    Keys taken; // sorted
    for (const size_t place : order) {
        const Geometry& surface = *surfaces[place];
        Keys keys = getKeys(surface);
        std::vector<char> isNew(keys.size());
        parallelFor(keys.size(), 1 << 13, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                isNew[i] = !std::ranges::binary_search(taken, keys[i]);
        });
        const auto count = static_cast<size_t>(std::ranges::count(isNew, 1));
        // A surface that had no faces from the start also has a count of 0, but stays in the list.
        if (count == 0 && !keys.empty())
            surfaces[place] = nullptr;
        if (count == 0)
            continue;
        if (count < keys.size()) {
            remainders.push_back(SurfaceOps::select(
                surface, [&](size_t face, std::span<const int>) { return isNew[face] != 0; },
                [](size_t) { return true; }));
            remainders.back()->setName(surface.getName());
            // Stays valid while the list of remainders grows, as that moves the owning pointers
            // and not the geometries.
            surfaces[place] = remainders.back().get();
        }
        const auto middle = static_cast<std::ptrdiff_t>(taken.size());
        // Keys that were already taken go in again, which does not disturb the binary search. Just
        // the new part needs sorting before the two are merged.
        taken.insert(taken.end(), keys.begin(), keys.end());
        tbb::parallel_sort(taken.begin() + middle, taken.end());
        std::inplace_merge(taken.begin(), taken.begin() + middle, taken.end());
    }
    // Not done sooner, because the order holds positions in this list.
    std::erase(surfaces, nullptr);
    return remainders;
}

} // namespace yol
