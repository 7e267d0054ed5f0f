#pragma once

#include "yol/Geometry/ShapeSet.h"

namespace yol {

struct ElementFace {
    size_t set;
    size_t element;
    int face;
};

// The faces that only one element has, in the order of the elements.
std::vector<ElementFace> findOuterFaces(const std::vector<const ShapeSet*>& elementSets, size_t vertexCount);

} // namespace yol
