#pragma once

#include <string>
#include <vector>

namespace yol {

class Geometry;
class Variable;

// Where a boundary with values on its faces meets others, its vertices take those of its own faces: the nodes of the
// mesh have one value for all of them. `atVertices` is a variable that came from the nodes; others stay as they are.
// Returns the boundary's variable: making that on the faces may replace it.
Variable* takeOwnFaceValues(Geometry& boundary, Variable& atVertices);

// Gives the vertices of inlets and outlets what their faces have, where the mesh has its values in elements: see
// OpeningNodes. Returns the boundary's variable as above; null where nothing has changed.
Variable* takeValuesOfOpenings(Geometry& boundary, Variable& atVertices);
bool mayBeOpening(const Geometry& boundary); // by its type alone: several threads may ask, before there are values

// Where a fluid touches metal, its boundary shows the temperature of the wall, and the nodes of its mesh may have that
// of its cells: see WallFilms. Gives the vertices the former, and tells whether there are any.
bool takeWallTemperatures(const Geometry& boundary, Variable& atVertices);
bool mayShowWall(const Geometry& boundary);

// What the temperature that lies in the elements of a solid comes to at the vertices of its boundary, by conduction
// from those behind it; UNDEFINED where these don't tell. Empty when it has none there.
std::vector<float> extendToWall(const Geometry& boundary, const std::string& temperature);

} // namespace yol
