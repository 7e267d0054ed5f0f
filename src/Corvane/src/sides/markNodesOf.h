#pragma once

#include "Corvane/src/sides/ElementsAround.h"

#include <vector>

namespace yol {

// 1 for each node of the elements with these numbers, 0 for others: what lies around them is found by that.
template <class Numbers>
std::vector<char> markNodesOf(Numbers&& elements, const Geometry& mesh) {
    const NumberedElements numbered(mesh);
    std::vector<char> marks(mesh.getVertices().size());
    for (const auto element : elements)
        for (const int node : nodesOf(numbered[uint32_t(element)]))
            marks[size_t(node)] = 1;
    return marks;
}

} // namespace yol
