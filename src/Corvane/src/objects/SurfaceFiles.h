#pragma once

#include "yol/Geometry/GeometryAPI.h"

#include <string>
#include <vector>

namespace yol {

// Surfaces and lines from files of their own. Failures leave as yol::data::error with the file's name.

// The engine's own export text: points with faces or lines, and columns of values, which the geometry then knows as
// variables of its own: "Pressure on Polyline 1". `variables` gets their names and units. Of several named blocks
// `block` chooses one; without it they are joined.
struct FileVariable {
    std::string name, units; // units as the values are held
};
GeometryAutoPtr readDataFile(const std::string& fileName, const std::string& block, const std::string& objectName,
                             std::vector<FileVariable>& variables);

// Triangles of an STL file, text or binary; its numbers are lengths in these units.
GeometryAutoPtr readStlFile(const std::string& fileName, const std::string& units);

} // namespace yol
