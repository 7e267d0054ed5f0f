#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

namespace yol {

class Geometry;

// The normals of the faces on which lines lie: one for each segment, undefined where it lies on none. A geometry that
// has lines only keeps them as its "Normal" on faces. Empty for lines that know no faces.
const TripletYOLVector& getLineNormals(const Geometry& lines);
void setLineNormals(Geometry& lines, TripletYOLVector normals);
// That of one segment, from such a list.
inline Triplet getLineNormal(const TripletYOLVector& normals, size_t line) {
    return line < normals.size() ? normals[line] : Triplet::undefined();
}

// The mean at each vertex, of length 1 or undefined.
TripletYOLVector getNormalsAtVertices(const Geometry& lines);

} // namespace yol
