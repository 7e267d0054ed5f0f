#pragma once

#include <string>

namespace yol {

// The results of a single vane row or seal may name no axis. Then its walls tell which coordinate axis they run round:
// "X", "Y" or "Z". "" when they don't, as in a box.
std::string findAxisByShape(const std::string& casePath);

} // namespace yol
