#pragma once

#include <string>

namespace yol {

class GeometricZAQObject;

// Some results hold one mesh in many blocks, each a domain of its own.
bool isBlock(const std::string& domainPath);

// Domains, and copies of them, touch in joints that the results declare. Leaves out the faces of a volume there, behind
// which it goes on: it is one body, with the walls in it.
void openJoints(const GeometricZAQObject& volume);

} // namespace yol
