#pragma once

#include <string>

namespace yol {

// Whether the program fills a variable itself, whatever the results hold: "Area", "Mass Flow", "Water.Mass Flow".
bool isSystemVariable(const std::string& name);

} // namespace yol
