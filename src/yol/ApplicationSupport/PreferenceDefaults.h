#pragma once

#include <map>
#include <string>

namespace yol {

// All preferences with their built-in values; empty: off, or none.
const std::map<std::string, std::string>& preferenceDefaults();

} // namespace yol
