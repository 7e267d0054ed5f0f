#pragma once

#include "yol/DataHandling/Triplet.h"

#include <string>

namespace yol {

class TROVDIImp;

// The motion of a domain's frame, about the place where its mesh stands at present.
class FrameMotion {
  public:
    // forwards: what is added to the velocity that the domain sees; else what leads back there.
    FrameMotion(const TROVDIImp& results, const std::string& domain, bool forwards);

    Triplet at(const Triplet& point) const { return spin_.cross(point - origin_) + translation_; }
    // A velocity in the other frame. What moves with that stands still there: rounding leaves no flow.
    Triplet convert(const Triplet& velocity, const Triplet& point) const;
    const Triplet& getSpin() const { return spin_; }
    bool isAtRest() const { return spin_ == Triplet() && translation_ == Triplet(); }

  private:
    Triplet origin_, spin_, translation_;
};

} // namespace yol
