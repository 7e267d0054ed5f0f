#pragma once

#include <string>

namespace yol {

class GeometricZAQObject;

// Plots that aren't shown are not computed, so a batch run wouldn't notice that a parameter of theirs names no
// variable: it hears of it at its end, unless a later command brings the variable or takes the plot away.
void expectVariable(const GeometricZAQObject& plot, const std::string& parameter);

} // namespace yol
