#pragma once

#include <string>

namespace yol {

// The names of the sets of a mesh. Whoever needs one asks here: results, variables and geometry must agree.

// "Element Set 00001" for index 0: sorting by name gives the order of the indices.
std::string elementSetName(int index);
// The full name of the faces of one type ("TRI", "QUAD", "POLYGON") on a boundary: "/…/BOUNDARY:Inlet:TRI".
std::string faceSetName(const std::string& boundary, const std::string& plainName);
// The plain name of the faces with so many corners.
const char* faceTypeName(size_t corners);

} // namespace yol
