#pragma once

#include <string>

namespace yol {

class GeometricZAQObject;

// Some results hold one mesh in many blocks, each a domain of its own. Where two of them touch there is no wall.

bool isBlock(const std::string& domainPath);
// Leaves out the faces that volumes in two blocks have in common.
void openJoints(const GeometricZAQObject& volume);

} // namespace yol
