#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

namespace yol {

// A curve through points whose x never falls, to be read at equal steps of x (a signal for a spectrum).
class ParametricCurve {
  public:
    explicit ParametricCurve(const TripletYOLVector& points);

    // `count` points from the first to the last x, linear between the given ones; of equal x the first counts.
    void getCurveForEquidistantS(size_t count, TripletYOLVector& out) const;

  private:
    TripletYOLVector points_;
};

} // namespace yol
