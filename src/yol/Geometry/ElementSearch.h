#pragma once

#include "yol/Geometry/BoxTree.h"

#include <functional>
#include <optional>

namespace yol {

// The element that holds a point, with a weight for each of its nodes. On a face that elements share, the first of them
// counts, so that the result doesn't depend on the way there. The hint is tried first. May run in many threads.
std::optional<BoxTree::Item> findElementAt(const BoxTree& tree, const Triplet& point, const Triplet* vertices,
                                           const std::optional<BoxTree::Item>& hint, std::vector<float>& weights);

// The same for many points that lie near each other: calls take(point's number, element, weights) for those that lie in
// one. Most of the time of a search in a large mesh is waiting for memory, which is fetched here for several at once.
void findElementsAt(const BoxTree& tree, std::span<const Triplet> points, const Triplet* vertices,
                    const std::function<void(size_t, const BoxTree::Item&, const std::vector<float>&)>& take);

} // namespace yol
