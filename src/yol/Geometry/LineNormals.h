#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

namespace yol {

class Geometry;

// The normals of the faces on which lines lie: one for each segment, undefined where it lies on none. A geometry that
// has lines only keeps them as its "Normal" on faces. Empty for lines that know no faces.
//
// Where a surface cuts faces, a force on the line is one per width between two such cuts. A face that leans has more of
// its area there than one that stands upright on the cut: its normal is longer than 1 by that.
const TripletYOLVector& getLineNormals(const Geometry& lines);
void setLineNormals(Geometry& lines, TripletYOLVector normals);
// That of one segment, from such a list.
inline Triplet getLineNormal(const TripletYOLVector& normals, size_t line) {
    return line < normals.size() ? normals[line] : Triplet::undefined();
}

// Measures the width across the surface that made the lines: one with this normal, or with one for each segment, which
// may have any length, or these.
void measureAcross(const Triplet& normal, Geometry& lines);
void measureAcross(const TripletYOLVector& normals, Geometry& lines);
void measureAcross(const std::vector<const Geometry*>& surfaces, Geometry& lines);
// That of one face and the part of the line on it. One that lies in the cut itself has no such width, and keeps its
// normal. All normals have the length 1.
Triplet stretchAcross(const Triplet& normalOfCut, const Triplet& along, const Triplet& normalOfFace);

TripletYOLVector getMiddlesOfLines(const Geometry& lines);
// The mean at each vertex, of length 1 or undefined.
TripletYOLVector getNormalsAtVertices(const Geometry& lines);

} // namespace yol
