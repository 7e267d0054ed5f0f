#pragma once

#include "yol/DataHandling/Triplet.h"

#include <array>
#include <cstdint>
#include <span>

namespace yol {

// Whether all corners lie in a plane, but for a thousandth of the face's width.
bool isFlat(std::span<const Triplet> corners);

// Whether triangles around any corner keep to the face: a concave one has some beyond it, and where one with more than
// four corners bends from side to side, some stand upright on it.
bool isFan(std::span<const Triplet> corners);

// Cuts a face into triangles of its corner numbers, two less than it has corners: around its first one where isFan.
void triangulate(std::span<const Triplet> corners, std::vector<std::array<uint32_t, 3>>& triangles);

// From which corner pictures cut a quadrilateral: the same, wherever its list begins and whichever way it goes. Where
// it leaves its plane, the two sides of a wall would else pass through one another. 0 for other faces.
size_t findFirstCorner(std::span<const Triplet> corners);

} // namespace yol
