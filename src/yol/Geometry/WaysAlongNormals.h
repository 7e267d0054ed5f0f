#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/DataHandling/YOLVector.h"

namespace yol {

class Geometry;

// How the vertices of a surface move along its normals. Those in one place go together, also where parts in several
// domains touch. The sides of a wall part: those of a fluid and of the solid behind it, and both of a sheet without
// thickness.
struct WaysAlongNormals {
    TripletYOLVector directions; // of length 1; none where no face has an area
    IntYOLVector copied;         // vertices that two sides had in common: the last ones are copies of them
};
WaysAlongNormals partAlongNormals(Geometry& surface);

// Gives each side of a sheet without thickness vertices of its own, also along its rim, and with `OfEdges` each side of
// a sharp edge, too, where the body sticks out to which the normals point. They come last; the result are those that
// they are copies of.
enum class PartedSides { OfSheets, OfEdges };
IntYOLVector partCommonVertices(Geometry& surface, PartedSides parted);

} // namespace yol
