#pragma once

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/ShapeSet.h"

namespace yol {

// For findOuterFaces.
std::vector<ElementList> listElements(const std::vector<const ShapeSet*>& sets);

} // namespace yol
