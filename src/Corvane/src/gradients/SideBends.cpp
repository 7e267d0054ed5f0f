/*
 * Finds how layers of cells bend beside the sides of a mesh. The constructor stores the side faces
 * with their areas, flags nodes around which they turn, and sorts them by element, which the later
 * searches rely on. find() works from side faces near a node, findCut() from faces between cells
 * where a side cuts through the layers; both end in findAlong(), which hands corners and a common
 * direction to LayerBend. findBendWithinElements() then compares such a bend with the height of
 * the cells.
 */
#include "Corvane/src/gradients/SideBends.h"

#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <atomic>
#include <cfloat>

namespace yol {

namespace {

// The limit is about 45 degrees: faces 30 degrees apart (cosine 0.87) belong together, those at a
// right angle don't. A face without area goes with any other, as both sides of the comparison are
// 0.
bool isOneSide(const TripletD& area, const TripletD& other) {
    constexpr double smooth = 0.7; // cosine of the angle
    return area.dot(other) >= smooth * area.length() * other.length();
}

} // namespace

SideBends::SideBends(const DomainGeometry& mesh, const std::vector<DomainGeometry::ElementFace>& sides)
    : vertices_(mesh.getVertices()), faces_(sides.size()) {
    const NumberedElements elements(mesh);
    parallelFor(sides.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto& [element, side] = sides[i];
            faces_[i] = {elements.numberOf(element), side, TripletD(element.getAreaVectorForFace(side, vertices_))};
        }
    });
    // Without flags find() returns at once for each node.
    if (!findBentNodes(sides))
        isBent_.clear();
    // Must come after findBentNodes(), which takes `faces_[i]` to be the face of `sides[i]`. From
    // here on equal_range() can look faces up by element.
    tbb::parallel_sort(faces_, [](const Face& a, const Face& b) {
        return std::pair(a.element, a.side) < std::pair(b.element, b.side);
    });
}

// Most sides are flat: there is nothing to find.
bool SideBends::findBentNodes(const std::vector<DomainGeometry::ElementFace>& sides) {
    // Compared with the squared sine of the angle, so faces count as turned from about 0.00001
    // radians on; less is taken for rounding.
    constexpr double faint = 1e-10;
    const auto forCorners = [&](auto visit) {
        parallelFor(sides.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                for (const LocalNode corner : sides[i].element.getFace(sides[i].side))
                    visit(static_cast<uint32_t>(i), size_t(sides[i].element.getVertex(corner)));
        });
    };
    ScratchList<uint32_t> firsts = makeScratchList(vertices_.size(), UINT32_MAX); // the first face at each node
    forCorners([&](uint32_t face, size_t node) {
        // Keeps the smallest index whatever order the threads come in, so the result doesn't
        // depend on them. A failed exchange reloads `known`, and the loop ends once a smaller one
        // is there.
        const std::atomic_ref first(firsts[node]);
        for (uint32_t known = first; face < known && !first.compare_exchange_weak(known, face);)
            ;
    });
    isBent_ = makeScratchList(vertices_.size(), char(0));
    std::atomic<bool> isAny{false};
    forCorners([&](uint32_t face, size_t node) {
        const TripletD &area = faces_[face].area, &first = faces_[firsts[node]].area, turn = area.cross(first);
        if (isOneSide(area, first) && turn.dot(turn) > faint * area.dot(area) * first.dot(first)) {
            // Several threads may set the same flag, but they all write 1, and it is read after
            // the loop has ended; so no stricter order is needed.
            std::atomic_ref(isBent_[node]).store(1, std::memory_order_relaxed);
            isAny.store(true, std::memory_order_relaxed);
        }
    });
    return isAny;
}

// In edges there are several sides, of which flat ones don't matter.
LayerBend SideBends::find(int node, const ElementsAround& around, std::span<const int> onSides) const {
    if (isBent_.empty() || std::ranges::none_of(onSides, [&](int side) { return isBent_[size_t(side)] != 0; }))
        return {};
    thread_local std::vector<uint32_t> elements;
    thread_local std::vector<Face> faces;
    around.collect(onSides, elements);
    faces.clear();
    // Element numbers from `around` must mean the same as those of NumberedElements, by which the
    // faces were stored.
    for (const uint32_t element : elements)
        std::ranges::copy(std::ranges::equal_range(faces_, element, {}, &Face::element), std::back_inserter(faces));
    const LayerBend bend = findMost(faces, node, around);
    if (bend.isBent())
        return bend;
    // Where few faces go round, those farther off turn away too much.
    std::erase_if(faces, [&](const Face& face) {
        // The second try keeps faces with all corners in `onSides`, which must be sorted for the
        // binary search.
        return !std::ranges::all_of(around[face.element].getFace(face.side), [&](LocalNode corner) {
            return std::ranges::binary_search(onSides, around[face.element].getVertex(corner));
        });
    });
    return findMost(faces, node, around);
}

LayerBend SideBends::findMost(std::span<Face> left, int node, const ElementsAround& around) const {
    LayerBend most;
    // Splits the faces by direction and keeps the strongest bend. Faces at 0, 90 and 20 degrees
    // give the groups {0, 20} and {90}, each measured by itself, so that an edge between sides
    // isn't taken for a bend.
    while (!left.empty()) {
        const TripletD first = left.front().area;
        const auto others =
            std::ranges::stable_partition(left, [&](const Face& face) { return isOneSide(face.area, first); });
        const auto count = size_t(others.begin() - left.begin());
        if (const LayerBend bend = findAlong(left.first(count), node, around); bend.size() > most.size())
            most = bend;
        // Goes on by at least one face, so the loop ends even if a face isn't on one side with
        // itself, as when its area is not a number.
        left = left.subspan(std::max(count, size_t(1)));
    }
    return most;
}

// A face between two elements at the node comes up twice, once from each.
void SideBends::collectFaces(int node, const ElementsAround& around, std::vector<Face>& faces) const {
    faces.clear();
    for (const uint32_t number : around.at(node)) {
        const Shape element = around[number];
        const auto isHere = [&](LocalNode corner) { return element.getVertex(corner) == node; };
        for (int side = 0; side < element.getNumFaces(); ++side)
            if (std::ranges::any_of(element.getFace(side), isHere))
                faces.push_back({number, side, TripletD(element.getAreaVectorForFace(side, vertices_))});
    }
}

LayerBend SideBends::findCut(int node, const ElementsAround& around) const {
    thread_local std::vector<Face> faces;
    collectFaces(node, around, faces);
    const auto sizeOf = [](const Face& face) { return face.area.dot(face.area); };
    // In a cell of 10 by 10 by 1 the faces along the layer have an area of 100, the others 10, so
    // the largest one tells the direction. At least one element must lie at the node.
    const TripletD across = std::ranges::max_element(faces, {}, sizeOf)->area; // the layer is thin
    const auto isAlong = [&](const Face& face) {
        return isOneSide(face.area, across) || isOneSide(face.area, -across);
    };
    // An element is cut if one of its side faces runs across the layer. Those without side faces
    // never are.
    const auto isCut = [&](uint32_t element) {
        return !std::ranges::all_of(std::ranges::equal_range(faces_, element, {}, &Face::element), isAlong);
    };
    if (std::ranges::none_of(around.at(node), isCut))
        return {};
    std::erase_if(faces, [&](const Face& face) { return !isOneSide(face.area, across); });
    return findAlong(faces, node, around);
}

LayerBend SideBends::findAlong(std::span<const Face> faces, int node, const ElementsAround& around) const {
    thread_local std::vector<int> corners;
    thread_local std::vector<TripletD> places;
    TripletD across;
    corners.clear();
    for (const Face& face : faces) {
        across += face.area;
        for (const LocalNode corner : around[face.element].getFace(face.side))
            corners.push_back(around[face.element].getVertex(corner));
    }
    std::ranges::sort(corners);
    // Neighbouring faces share corners; each is to be passed on once.
    corners.erase(std::unique(corners.begin(), corners.end()), corners.end());
    places.clear();
    for (const int corner : corners)
        places.push_back(TripletD(vertices_[size_t(corner)]) - TripletD(vertices_[size_t(node)]));
    return LayerBend(places, across);
}

double SideBends::findBendWithinElements(const LayerBend& layers, const ElementsAround& around, int node) const {
    double bend = 0, height = 0;
    for (const uint32_t element : around.at(node)) {
        const std::span<const int> nodes = nodesOf(around[element]);
        const auto wayTo = [&](int other, int from) {
            return TripletD(vertices_[size_t(other)]) - TripletD(vertices_[size_t(from)]);
        };
        double lowest = DBL_MAX, highest = -DBL_MAX;
        for (const int other : nodes) {
            const TripletD edge = wayTo(other, nodes[0]);
            // The height of an arc over its chord: an edge of 0.2 along which the direction turns
            // by 0.2, as on a radius of 1, gives 0.2 * 0.2 / 8 = 0.005.
            bend = std::max(bend, std::abs(edge.dot(layers.turnTo(edge))) / 8);
            const double depth = layers.flatten(wayTo(other, node)).dot(layers.across());
            lowest = std::min(lowest, depth);
            highest = std::max(highest, depth);
        }
        height = std::max(height, highest - lowest);
    }
    // Both are the greatest among the elements here, not always of the same one. A bend of 0.005
    // in cells 0.01 high gives 0.5; without any height the result is 0 instead of a division by
    // it.
    return height > 0 ? bend / height : 0;
}

} // namespace yol
