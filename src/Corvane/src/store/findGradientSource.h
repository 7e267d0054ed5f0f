#pragma once

#include <string>

namespace yol {

// The variable that a gradient is made of; "" when the name means no gradient.
std::string findGradientSource(const std::string& name);

} // namespace yol
