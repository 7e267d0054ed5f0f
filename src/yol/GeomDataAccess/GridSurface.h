#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/Geometry/GeometryAPI.h"

#include <functional>

namespace yol {

// A surface of quadrilaterals between rows of points. In a closed one the last point of each row joins the first. Rows
// whose points fall together (the middle of a disc, the pole of a sphere) become one point with triangles around it.
GeometryAutoPtr makeGridSurface(int rows, int columns, bool isClosed,
                                const std::function<Triplet(int row, int column)>& pointAt);

} // namespace yol
