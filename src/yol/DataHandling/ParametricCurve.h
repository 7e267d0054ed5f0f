#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

namespace yol {

// A curve through points whose x never falls, to be read at equal steps of x (a signal for a spectrum).
// Normalisation and dimension are those of the callers, 0 and 1; they have no effect.
class ParametricCurve {
  public:
    ParametricCurve(const TripletYOLVector& points, int normalization, int dimension);

    // `count` points from the first to the last x, linear between the given ones; of equal x the first counts.
    void getCurveForEquidistantS(size_t count, TripletYOLVector& out) const;

  private:
    TripletYOLVector points_;
};

} // namespace yol
