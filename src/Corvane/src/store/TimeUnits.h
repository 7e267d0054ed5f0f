#pragma once

#include <string>

namespace yol {

std::string getTimeUnits(const std::string& caseName); // of the times that its timesteps have

} // namespace yol
