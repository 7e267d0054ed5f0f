#pragma once

#include "yol/Geometry/GeometryInterfaces.h"

namespace yol {

// By the linear field that comes nearest to what the element and those around it have. It need not be the element's own
// value in the middle: so what bends along a side of the mesh doesn't count as a slope across it.
class ElementsAroundWays : public WaysInElements {
  public:
    ElementsAroundWays(const Geometry& mesh, const std::vector<int>& elements, const std::vector<Triplet>& ways);
    Around getAround(size_t way) const override {
        const size_t first = firsts_[way], count = firsts_[way + 1] - first;
        const size_t node = firstNodes_[way], nodes = firstNodes_[way + 1] - node;
        return {{elements_.data() + first, count}, {weights_.data() + first, count}, {nodes_.data() + node, nodes}};
    }

  private:
    // Of way i from firsts_[i] to firsts_[i + 1].
    std::vector<size_t> firsts_{0};
    std::vector<int> elements_;
    std::vector<float> weights_;
    std::vector<size_t> firstNodes_{0}; // the same
    std::vector<int> nodes_;
};

} // namespace yol
