#pragma once

#include "yol/Geometry/Shape.h"

namespace yol {

// An element or face that was found: the number of its set, its own number there, and itself.
struct shapeIndex {
    int first = -1;
    int second = -1;
    Shape shape;

    bool isValid() const { return first >= 0; }
};

// A search object that is used again remembers the last element found, where the next point of a line most likely lies
// too; give each thread its own.
class GeometrySearchInfo {
  public:
    const shapeIndex& getHint() const { return hint_; }
    void setHint(const shapeIndex& hint) const { hint_ = hint; }

  private:
    mutable shapeIndex hint_;
};

} // namespace yol
