/*
 * Copies one element into another mesh: its nodes go one by one through numberOf, while their
 * order within the element stays.
 */
#pragma once

#include "yol/Geometry/ShapeSet.h"

#include <vector>

namespace yol {

// Into another mesh, where numberOf(node) tells the number that a node has.
template <class F>
void copyElement(const Shape& from, WritableShape to, F numberOf) {
    const std::span<const int> nodes = from.getSet()->getVertices(from.getIndex());
    if (from.getType() == ShapeType::Polyhedron) {
        to.setNumFaces(from.getNumFaces());
        for (int face = 0; face < from.getNumFaces(); ++face) {
            // Corners are places in the element's own list of nodes, whose order is kept, so they
            // need no new numbers.
            const std::span<const LocalNode> corners = from.getFace(face);
            to.setFace(face, std::vector<int>(corners.begin(), corners.end()));
        }
        to.setNumVertices(int(nodes.size()));
    }
    for (size_t i = 0; i < nodes.size(); ++i)
        to.setVertex(int(i), numberOf(nodes[i]));
}

} // namespace yol
