#pragma once

#include <string>
#include <vector>

namespace yol {

class Geometry;

// What lies in the meshes of a surface from a drawing; null when nothing does.
const Geometry* findPartInMeshes(const Geometry& surface, const std::vector<std::string>& domains);

} // namespace yol
