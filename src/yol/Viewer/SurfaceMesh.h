#pragma once

#include "yol/Geometry/JointNormals.h"

#include <cstdint>
#include <span>
#include <vector>

namespace yol {

class Geometry;

// The faces of a geometry as the viewer takes them: for each its number of vertices, then the vertices.
struct FaceList {
    int count = 0;
    std::vector<int32_t> entries;
};
FaceList collectFaces(const Geometry& geometry);

// Each side of the faces once, as pairs of vertices; with an angle (degrees) above 0 only free sides and those at
// which faces turn by more, also to those behind a joint.
std::vector<int32_t> collectEdges(const FaceList& faces, std::span<const float> xyz, float angle,
                                  const std::vector<JointNormals::Side>& joints = {});

} // namespace yol
