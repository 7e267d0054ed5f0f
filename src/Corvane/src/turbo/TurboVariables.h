#pragma once

#include "Corvane/src/turbo/DomainCoordinates.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Geometry/GeometryTypes.h"

#include <memory>
#include <string>
#include <variant>

namespace yol {

class Variable;

// The variables that coordinates give a machine: "Radius", "Span Normalized", "Theta Direction" and their kin. Their
// objects exist as long as some domain has the coordinates; values are made on request (TurboVariableGenerator).
namespace TurboVariables {

struct Entry {
    const char* name;
    std::variant<CoordVariable, UnitVecVariable> kind;
    bool isCylindrical = false;
    const char* quantityType = "";
};
// Null also where that is the name of somebody else's variable. No domain: for all of them.
const Entry* findEntry(const std::string& name, const std::string& domain = "");
const char* getTurboVariableName(CoordVariable kind);

// At the points of a domain, or of any geometry in it. Cylindrical ones need no places.
std::unique_ptr<Variable> makeValues(const Entry& entry, const std::string& domain, const Geometry& geometry,
                                     const FloatYOLVector& streamwise, const FloatYOLVector& span);
// "Radius" and "Theta" from a geometry's own points, for interpolation would take the chord and cross the seam. False
// for other names, and without an axis.
bool createLocalTurboVariable(const std::string& name, Geometry& geometry, VarLocation location);

// Makes the objects that the coordinates of the cases allow, and deletes those that they no longer do. The user's own
// variables of such names stay, and he is told.
void updateObjects();
// The coordinates are others now: what is made of them follows.
void resetTurboVariables();
VariableZAQObject::Range findThetaRange(const Names& domains);

} // namespace TurboVariables

} // namespace yol
