/*
 * Follows rows of elements through a mesh, by stepping from a side of an element to the opposite
 * one and from there to the element that has the same nodes in a side of its own. An EndOfRow
 * carries the walk: each step hands on the next element with the side that looks back, and one
 * without an element ends it. The same search for opposite sides tells prisms from hexahedra, and
 * findTurnedPrism keeps those whose ends are askew.
 */
#include "Corvane/src/sides/ElementRows.h"

#include "yol/Geometry/FacePolygon.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace yol {

int findOppositeSide(const EndOfRow& end) {
    const std::span<const LocalNode> own = end.element.getFace(end.side);
    int found = -1;
    for (int side = 0; side < end.element.getNumFaces(); ++side) {
        const std::span<const LocalNode> other = end.element.getFace(side);
        if (other.size() != own.size() || std::ranges::find_first_of(own, other) != own.end())
            continue;
        // Two candidates leave it open where the row goes on. Each quadrilateral of a hexagonal
        // prism has three, so only its two ends pair up.
        if (found >= 0)
            return -1;
        found = side;
    }
    return found;
}

EndOfRow findBeyond(const EndOfRow& end, const ElementsAround& around) {
    const std::span<const LocalNode> between = end.element.getFace(end.side);
    const int* const own = end.element.getVertices();
    const auto isBetween = [&](int node) {
        return std::ranges::any_of(between, [&](LocalNode local) { return own[local] == node; });
    };
    const auto at = [&](size_t node) { return around.at(own[between[node]]); };
    const std::array others{at(1), at(between.size() - 1)}; // few of the first node's elements have these, too
    for (const uint32_t number : at(0)) {
        // The binary search relies on the ascending lists of ElementsAround. What passes has three
        // nodes of the side at least, so the faces are still compared as a whole below.
        if (number == end.number ||
            !std::ranges::all_of(others, [&](auto all) { return std::ranges::binary_search(all, number); }))
            continue;
        const Shape element = around[number];
        const int* const nodes = element.getVertices();
        for (int side = 0; side < element.getNumFaces(); ++side)
            if (const std::span<const LocalNode> face = element.getFace(side);
                face.size() == between.size() &&
                std::ranges::all_of(face, [&](LocalNode local) { return isBetween(nodes[local]); }))
                return {element, number, side};
    }
    return {};
}

EndOfRow findNextInRow(const EndOfRow& end, const ElementsAround& around) {
    const int opposite = findOppositeSide(end);
    return opposite < 0 ? EndOfRow() : findBeyond({end.element, end.number, opposite}, around);
}

std::vector<EndOfRow> collectRow(EndOfRow last, size_t most, const ElementsAround& around) {
    std::vector<EndOfRow> row;
    while (last.element) {
        row.push_back(last);
        if (row.size() == most)
            break;
        last = findNextInRow(last, around);
    }
    return row;
}

static std::optional<TurnedPrism> findPrism(const Shape& element) {
    std::optional<TurnedPrism> prism;
    for (int side = 0; side < element.getNumFaces(); ++side) {
        const std::span<const LocalNode> lower = element.getFace(side);
        const int opposite = findOppositeSide({element, 0, side});
        // A side without an opposite one has -1 and drops out here, as does the second look at a
        // pair. The ends of a prism hold all its nodes: 3 and 3 of 6.
        if (opposite < side || 2 * lower.size() != nodesOf(element).size())
            continue;
        if (prism)
            return std::nullopt; // a hexahedron
        prism = {lower, element.getFace(opposite), {}};
    }
    return prism;
}

std::optional<TurnedPrism> findTurnedPrism(const Shape& element, const TripletYOLVector& vertices) {
    constexpr double parallel = 1e-3; // sine of the angle between the ends
    std::optional<TurnedPrism> prism = findPrism(element);
    if (!prism)
        return std::nullopt;
    const FacePolygon lower(prism->lower, element.getVertices(), vertices.data()),
        upper(prism->upper, element.getVertices(), vertices.data());
    const TripletD normal = lower.areaVector(), other = upper.areaVector();
    // Whether the two vectors point the same way or apart doesn't change the sine. The negation
    // also turns away NaN and ends without area, for which 0 > 0 fails.
    if (!(normal.cross(other).length() > parallel * normal.length() * other.length()))
        return std::nullopt;
    prism->axis = upper.mean() - lower.mean();
    return prism;
}

float findWidth(const EndOfRow& end, const TripletYOLVector& vertices) {
    const FacePolygon side(end.element, end.side, vertices);
    // A side of 2 by 8 has the width 4.
    return float(std::sqrt(side.areaVector().length()));
}

} // namespace yol
