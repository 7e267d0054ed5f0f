#pragma once

#include "yol/Geometry/GeometryTypes.h"

#include <string>
#include <vector>

namespace yol {

class Geometry;
class Variable;
class ZAQObject;

// The surfaces that a surface group is made of, in its domain; none for other geometries, and when they have changed
// since.
std::vector<Geometry*> findPartsOfGroup(const Geometry& group);

// Gives a group the values that its surfaces have, which may be the solver's own. Null when none of them has any.
Variable* joinVariables(Geometry& group, const std::vector<Geometry*>& parts, const std::string& name,
                        VarLocation location, VarType type = VarType::System);

// The parameter with the surfaces of which an object shows parts, as an iso clip does, or lines; null for other
// objects.
const char* findParameterOfClipped(const ZAQObject& object);
// These surfaces, in the domain of the clip; none for other geometries.
std::vector<Geometry*> findClipped(const Geometry& clip);

// For each face of a clip, or piece of a line, the one of these surfaces that it lies on.
std::vector<size_t> findSurfacesUnder(const Geometry& clip, const std::vector<Geometry*>& surfaces);

// For each of these surfaces, -1 where a group, a clip or a line shows it with normals that point the other way;
// else 1.
std::vector<float> findTurns(const Geometry& clip, const std::vector<Geometry*>& surfaces);

// Gives a clip the values that these surfaces have where it lies. Null when none of them has any.
Variable* takeFromClipped(Geometry& clip, const std::vector<Geometry*>& surfaces, const std::string& name,
                          VarLocation location, VarType type = VarType::System);

// The boundaries that a group of surfaces or a region, such as a family, consists of in its domain. For other surfaces
// only themselves.
std::vector<Geometry*> findBoundariesUnder(Geometry& surface);

// Gives a region that consists of boundaries, such as a family, the sum of their values at each vertex: of a flow
// through them, or a force. Null for other regions, and when a boundary has none.
Variable* addUpBoundaries(Geometry& region, const std::string& name);

} // namespace yol
