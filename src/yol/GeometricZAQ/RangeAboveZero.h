#pragma once

#include "yol/Geometry/GeometryTypes.h"

#include <string>
#include <utility>
#include <vector>

namespace yol {

class GeometricZAQObject;
class Variable;

// What a logarithmic scale can show of the range of a plot's variable, given by its kind ("Global", "Local" ...).
// Velocities and species begin at 0, their logarithms at the smallest value above it. That belongs to the variable, so
// that all plots have one scale; to the plot only where its range does. Throws data::invalid where nothing is above 0.
std::pair<float, float> getRangeAboveZero(GeometricZAQObject& plot, std::pair<float, float> range,
                                          const std::string& rangeKind, const std::string& variable, VarType type);

// Of the values at the vertices (vectors: their length); UNDEFINED when there is none.
float findSmallestAboveZero(const std::vector<Variable*>& variables, VarType type);

// Who knows it of a variable over all that is loaded; UNDEFINED when it has no such range.
using FindAboveZero = float (*)(const std::string& variable, bool isHybrid);
void setAboveZeroFinder(FindAboveZero find);

} // namespace yol
