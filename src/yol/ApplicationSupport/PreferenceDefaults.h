#pragma once

#include <string>

namespace yol {

// The built-in value of a preference, empty when it has none.
std::string preferenceDefault(const std::string& key);

} // namespace yol
