#pragma once

#include <string>

namespace yol {

class Geometry;
class GeometricZAQObject;

// A force on a line is one for each width. These measure that across what cut the line out of faces, where the faces
// are known.

// A location: a plane, an isosurface or any other surface.
void measureAcross(GeometricZAQObject& cut, Geometry& lines);
// The isosurfaces of a variable, where its values follow from the place alone, as those of "Radius" do, also in an
// expression. Returns false, and leaves the lines as they are, for all others.
bool measureAcrossLevels(const std::string& variable, Geometry& lines);

} // namespace yol
