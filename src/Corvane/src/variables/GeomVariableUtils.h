#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/GeometryTypes.h"

#include <optional>
#include <string>

namespace yol {

class Geometry;
class Variable;

// Values at the vertices of a geometry, whether the results have them for each phase or for all together.
namespace GeomVariableUtils {

// The values of that kind, or else the variable's current ones. Null for no variable, and for one of the other rank.
const FloatYOLVector* getScalars(const Variable* variable, VarType type);
const TripletYOLVector* getVectors(const Variable* variable, VarType type);

// The sum of the phases' values, each times its volume fraction; undefined where no phase has both. Nothing when no
// phase has the variable.
std::optional<FloatYOLVectorConcrete> calculateMixture(const std::string& name, Geometry& geometry, VarType type);

// The variable itself, and the mixture where it has no values. Throws data::invalid when there is neither.
FloatYOLVectorConcrete calculateBulkVariable(const std::string& name, Geometry& geometry, VarType type);

} // namespace GeomVariableUtils

} // namespace yol
