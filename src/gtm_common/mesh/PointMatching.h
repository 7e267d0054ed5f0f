#pragma once

#include "gtm_common/mesh/AffineTransform.h"
#include "gtm_common/support/Array.h"

#include <optional>
#include <span>

// Which points of two sets lie at the same place.
namespace gtm {

// For each point the nearest candidate within the radius, or -1.
Array<int> identifyPoints(std::span<const Point> points, std::span<const Point> candidates, double radius);

// For each point a candidate of its own within the radius; none unless all points get one and no candidate is left.
std::optional<Array<int>> matchVertices(std::span<const Point> points, std::span<const Point> candidates,
                                        double radius);

} // namespace gtm
