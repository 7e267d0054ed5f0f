#pragma once

#include <string>

namespace yol {

// What is known of one object in the viewer.
struct ViewerObjectInfo {
    std::string viewerName; // see ViewerName
    std::string objectPath;
    std::string geometryPath; // the domain; may be empty
    int subObject = 0;
    std::string frame; // "Cartesian", "3D Turbo" ...
    int instance = 0;
    bool isHighlight = false;
};

} // namespace yol
