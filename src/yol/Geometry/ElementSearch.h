#pragma once

#include "yol/Geometry/BoxTree.h"

#include <optional>

namespace yol {

// The element that holds a point, with a weight for each of its nodes. On a face that elements share, the first of them
// counts, so that the result doesn't depend on the way there. The hint is tried first. May run in many threads.
std::optional<BoxTree::Item> findElementAt(const BoxTree& tree, const Triplet& point, const Triplet* vertices,
                                           const std::optional<BoxTree::Item>& hint, std::vector<float>& weights);

} // namespace yol
