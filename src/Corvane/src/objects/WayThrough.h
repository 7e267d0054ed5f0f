#pragma once

#include "yol/Geometry/Shape.h"

namespace yol {

// How far one goes in a direction of unit length until the next layer of elements begins, however they are turned. What
// leads along thin layers, such as those on the wall of a drawn body, takes no notice of them. 0 when the element has
// no volume or a vertex is undefined.
double findWayThrough(const Shape& element, const TripletYOLVector& vertices, const TripletD& direction);

} // namespace yol
