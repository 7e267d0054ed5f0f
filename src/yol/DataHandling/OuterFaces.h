#pragma once

#include <cstddef>
#include <functional>
#include <span>
#include <vector>

namespace yol {

// Elements of one shape, wherever they are kept.
struct ElementList {
    using FaceVisitor = std::function<void(std::span<const int> vertices)>;

    size_t count = 0;
    size_t table = 0; // the shape's place in elementTables
    const int* nodes = nullptr;
    // In place of both, for polyhedra: visits the faces of one in their order. Called from several threads.
    std::function<void(size_t element, const FaceVisitor&)> visitFaces{};
};

// All from 0.
struct ElementFace {
    size_t set;
    size_t element;
    int face;
};

// The faces that only one element has, in the order of the elements. All vertex numbers are below the limit.
std::vector<ElementFace> findOuterFaces(const std::vector<ElementList>& sets, size_t vertexLimit);

} // namespace yol
