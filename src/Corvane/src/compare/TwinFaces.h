#pragma once

#include <memory>
#include <string>

namespace yol {

class Geometry;
class Variable;

// A part of meshes has its own values on faces where the results have them in elements, and others at its vertices.
// These are for a comparison of the two, and of meshes that number their faces otherwise.

// `twin` has the faces of a part where they are in the other case. Gives them what that case shows there itself: the
// values of the faces on which their middles lie. These may be `beside` them by a part of their size, as flat faces of
// round walls are. False where there is none for one of them.
bool takeValuesOfFaces(Geometry& twin, const Geometry& shown, double beside);

// What lies at the vertices alone counts on a face by its mean there. Null when both have nothing else.
std::unique_ptr<Variable> subtractOnFaces(const std::string& variable, Geometry& part, Geometry& twin, bool isOwnFirst);

} // namespace yol
