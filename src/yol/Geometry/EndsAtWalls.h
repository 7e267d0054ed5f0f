#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// The lines on faces of a mesh's border at which the part of a bent surface that lies in the mesh ends. Where such a
// surface leaves a round wall at a small angle, it would meet the wall's flat faces again and again.
std::unique_ptr<Geometry> findEndsAtWalls(const Geometry& faces, const Geometry& surface, const Geometry& mesh);

// The faces with meshes on both sides, where no surface ends: joints, and walls without thickness. Null without any.
std::unique_ptr<Geometry> selectWithin(const Geometry& faces, const std::vector<const Geometry*>& meshes);

} // namespace yol
