/*
 * Climbs from a node on one side of a mesh through its elements, edge by edge, until it meets a
 * facing side or a joint, and gathers the nodes on its way. findColumn tries the faces around the
 * node as a start, and follow does the climbing. The depths and joints are only referred to, so
 * the caller must keep them alive and unchanged.
 */
#include "Corvane/src/gradients/NarrowGaps.h"

#include <algorithm>

namespace yol {

namespace {

bool has(const Shape& element, int side, int node) {
    return std::ranges::any_of(element.getFace(side),
                               [&](LocalNode corner) { return element.getVertex(corner) == node; });
}

// Along an edge to another side of the element.
int findAbove(const Shape& element, int node, int side) {
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        for (size_t i = 0; i < face.size(); ++i) {
            // The last corner is followed by the first: in a face of four, 3 goes to 0.
            const int a = element.getVertex(face[i]), b = element.getVertex(face[i + 1 < face.size() ? i + 1 : 0]);
            if (a == node && has(element, side, b))
                return b;
        }
    }
    return -1;
}

} // namespace

NarrowGaps::NarrowGaps(const Geometry& mesh, const std::vector<float>& depths, const std::vector<int>& joints,
                       const std::vector<char>& mayBeWithin)
    : depths_(depths), joints_(joints) {
    // With no node marked, around_ stays empty, and findColumn then finds nothing.
    if (std::ranges::find(mayBeWithin, char(1)) != mayBeWithin.end())
        around_ = ElementsAround(mesh, mayBeWithin);
}

bool NarrowGaps::isOnSide(const EndOfRow& end) const {
    return std::ranges::all_of(end.element.getFace(end.side),
                               [&](LocalNode corner) { return depths_[size_t(end.element.getVertex(corner))] == 0; });
}

bool NarrowGaps::isAtJoint(const EndOfRow& end) const {
    return std::ranges::all_of(end.element.getFace(end.side), [&](LocalNode corner) {
        // A binary search, which is why the joints must be ascending.
        return std::ranges::binary_search(joints_, end.element.getVertex(corner));
    });
}

// Goes on through layers of elements. Returns whether they end at a side, or at a joint.
bool NarrowGaps::follow(EndOfRow from, Column& column) const {
    // Needs the starting node in the column already. Each layer adds one node, so three layers
    // give four. On failure the nodes gathered so far stay behind for the caller to discard.
    while (from.element) {
        const EndOfRow to{from.element, from.number, findOppositeSide(from)};
        const int next = to.side < 0 ? -1 : findAbove(to.element, column.nodes.back(), to.side);
        if (next < 0)
            return false;
        column.nodes.push_back(next);
        column.endsAtJoint = isAtJoint(to);
        if (column.endsAtJoint || isOnSide(to))
            return true;
        from = findBeyond(to, around_);
    }
    return false;
}

void NarrowGaps::findColumn(int node, Column& column) const {
    for (const uint32_t number : around_.empty() ? std::span<const uint32_t>() : around_.at(node)) {
        const Shape element = around_[number];
        for (int side = 0; side < element.getNumFaces(); ++side) {
            // Drops what a failed attempt has left.
            column.nodes.assign(1, node);
            if (const EndOfRow start{element, number, side};
                has(element, side, node) && isOnSide(start) && follow(start, column))
                return;
        }
    }
    // Only nodes are cleared, so endsAtJoint means something only for a column that has some.
    column.nodes.clear();
}

} // namespace yol
