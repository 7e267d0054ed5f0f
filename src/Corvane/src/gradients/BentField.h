#pragma once

#include "Corvane/src/gradients/LayerBend.h"
#include "Corvane/src/gradients/QuadraticFit.h"

namespace yol {

// How a field changes around a point that lies in bent layers of cells. Where it changes from one layer to the next it
// is quadratic once these are flattened, elsewhere in space: this one may be either, or a sum of both.
class BentField {
  public:
    BentField() = default;
    BentField(std::span<const ValueAt> places, const LayerBend& layers); // by least squares

    const LayerBend& layers() const { return layers_; }
    const Quadratic& flat() const { return flat_; } // but for a slope that is the same everywhere
    TripletD slope() const { return mean_ + flat_.slope; }
    TripletD slopeAt(const TripletD& offset) const;
    // By how much the slope changes up to there because the area of the layers does, if that counts.
    TripletD changeByArea(const TripletD& offset) const;
    double valueAt(const TripletD& offset, double lift) const; // see ValueAt
    // How much the slope across the layers changes along them, as cells tell it whose sides aren't parallel.
    TripletD changeAlong(const TripletD& offset) const;
    void addSlope(const TripletD& more) { mean_ += more; }

  private:
    void fit(std::span<const ValueAt> places, const LayerBend& layers);

    LayerBend layers_;
    Quadratic flat_;
    double ofHeight_ = 0, ofDifference_ = 0; // shares
    TripletD mean_; // slope: where places don't tell whether a field follows the layers it is linear in space
};

} // namespace yol
