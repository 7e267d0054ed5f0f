#pragma once

#include "yol/Geometry/GeometryTypes.h"

#include <string>
#include <vector>

namespace yol {

class Geometry;

// Solvers write surfaces with values of their own: the skin of a car or a tower, but also openings, porous baffles and
// planes in the flow. Files don't tell which is what. Nor does anything tell triangles from a file, or a moved copy of
// a surface, that they lie in a wall. For other geometries these are all false, or unknown.

bool isSkin(Geometry& surface);         // nothing flows through it
bool mayBeOfBody(Geometry& surface);    // the same where a file of surfaces alone doesn't tell what flows there
bool hasOwnPressure(Geometry& surface); // from the solver, also where the mesh of the volume doesn't reach
bool hasOwnFriction(Geometry& surface);

// Gives the faces of a group or a clip what the solver wrote on those of such surfaces. False for other locations.
bool takeFacesOfResults(const std::string& name, Geometry& part, VarLocation location);

// On which side of its faces the flow is. Their normals point to the front.
enum class FlowSide { unknown, back, front };
// By the walls of the volume on which it lies. In a file of surfaces alone, by the body that they enclose: a flow
// through them would have two openings.
FlowSide findFlowSide(Geometry& surface);
// The same for pieces of a surface that is being made, by the piece to which each face belongs. Empty for one of a file
// of surfaces alone.
std::vector<FlowSide> findSidesBesideVolume(const Geometry& surface, const std::vector<size_t>& pieces, size_t count);
// Whether the normals of such a surface point the other way than those of the same one in another case, by the body
// that it encloses or the plane in which it lies.
bool lookOppositeWays(Geometry& surface, Geometry& other);
// To be called before forces go to where nobody can turn them: says what they take for granted.
void warnOfUntoldFlowSide(Geometry& surface);

} // namespace yol
