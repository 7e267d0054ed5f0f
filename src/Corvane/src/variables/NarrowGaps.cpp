/*
 * Finds the column of nodes that leads from a node on a side of the mesh straight through layers
 * of elements to another side or to a joint. findColumn tries the faces around the node that lie
 * on a side, and follow climbs from each: to the opposite face of the element, along an edge to
 * the next node, and through findBehind into the next element. The elements around each node are
 * gathered only if some node may be within a gap; otherwise each column comes out empty.
 */
#include "Corvane/src/variables/NarrowGaps.h"

#include <algorithm>

namespace yol {

namespace {

bool has(const Shape& element, int side, int node) {
    return std::ranges::any_of(element.getFace(side),
                               [&](LocalNode corner) { return element.getVertex(corner) == node; });
}

// The side of an element that has all nodes which the given one lacks; -1 when there is none.
int findOpposite(const Shape& element, int side) {
    const std::span<const LocalNode> own = element.getFace(side);
    const auto isOwn = [&](LocalNode corner) { return std::ranges::find(own, corner) != own.end(); };
    // The opposite face must hold exactly half of the nodes. A hexahedron has one for each side,
    // since 2 * 4 = 8. A prism has one only for its triangles, since 2 * 3 = 6, and a tetrahedron
    // has none, so columns end there without success.
    for (int other = 0; other < element.getNumFaces(); ++other)
        if (const std::span<const LocalNode> face = element.getFace(other);
            2 * face.size() == nodesOf(element).size() && face.size() == own.size() &&
            std::ranges::none_of(face, isOwn))
            return other;
    return -1;
}

// Along an edge to another side of the element.
int findAbove(const Shape& element, int node, int side) {
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        for (size_t i = 0; i < face.size(); ++i) {
            // The last corner pairs with the first to close the ring. An edge is read only from a
            // to b, so it is found in a face that lists its ends in this order.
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
    if (std::ranges::find(mayBeWithin, char(1)) != mayBeWithin.end())
        around_ = ElementsAround(mesh, mayBeWithin);
}

bool NarrowGaps::isOnSide(const Face& face) const {
    // One corner with another depth than 0 rules the face out.
    return std::ranges::all_of(face.element.getFace(face.side),
                               [&](LocalNode corner) { return depths_[size_t(face.element.getVertex(corner))] == 0; });
}

bool NarrowGaps::isAtJoint(const Face& face) const {
    return std::ranges::all_of(face.element.getFace(face.side), [&](LocalNode corner) {
        // The search needs joints_ in ascending order.
        return std::ranges::binary_search(joints_, face.element.getVertex(corner));
    });
}

// The same face, as that of the next element; none at the end of the mesh.
NarrowGaps::Face NarrowGaps::findBehind(const Face& face) const {
    const std::span<const LocalNode> corners = face.element.getFace(face.side);
    // An element behind the face has all of its corners, so those around the first corner are
    // enough to look through.
    for (const uint32_t number : around_.at(face.element.getVertex(corners[0]))) {
        const Shape next = around_[number];
        if (next == face.element)
            continue;
        for (int side = 0; side < next.getNumFaces(); ++side)
            if (next.getFace(side).size() == corners.size() && std::ranges::all_of(corners, [&](LocalNode corner) {
                    // The order of the corners doesn't matter, as the neighbour may list them the
                    // other way round.
                    return has(next, side, face.element.getVertex(corner));
                }))
                return {next, side};
    }
    return {};
}

// Goes on through layers of elements. Returns whether they end at a side, or at a joint.
bool NarrowGaps::follow(Face from, Column& column) const {
    // The last node of the column must lie on from.side when a round begins. Each round adds one
    // node, so three layers make a column of four. A face without an element, as findBehind
    // returns at the end of the mesh, stops the climb.
    while (from.element) {
        const Face to{from.element, findOpposite(from.element, from.side)};
        const int next = to.side < 0 ? -1 : findAbove(to.element, column.nodes.back(), to.side);
        if (next < 0)
            return false;
        column.nodes.push_back(next);
        column.endsAtJoint = isAtJoint(to);
        if (column.endsAtJoint || isOnSide(to))
            return true;
        from = findBehind(to);
    }
    return false;
}

void NarrowGaps::findColumn(int node, Column& column) const {
    for (const uint32_t number : around_.empty() ? std::span<const uint32_t>() : around_.at(node)) {
        const Shape element = around_[number];
        for (int side = 0; side < element.getNumFaces(); ++side) {
            // Starts afresh for each side, as a climb that failed leaves its nodes behind. The
            // first climb that succeeds is kept.
            column.nodes.assign(1, node);
            if (has(element, side, node) && isOnSide({element, side}) && follow({element, side}, column))
                return;
        }
    }
    column.nodes.clear();
}

} // namespace yol
