#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// All elements of a mesh, by their number among those of all sets.
class NumberedElements {
  public:
    NumberedElements() = default;
    explicit NumberedElements(const Geometry& mesh);

    uint32_t numberOf(const Shape& element) const;
    Shape operator[](uint32_t number) const;

  private:
    std::vector<const ShapeSet*> sets_;
    std::vector<uint32_t> firsts_;
};

} // namespace yol
