#pragma once

#include "Corvane/src/variables/BentField.h"

namespace yol {

// How a field that a flow carries along, such as its temperature, goes on to a side. It bends by as much as the flow
// brings to a place: on a wall at rest that is nothing. Where it doesn't do so farther inside either, something else
// bends it, such as heat that is made or eddies, and the flow tells nothing.
class FlowBend {
  public:
    struct Place {
        ValueAt value; // in flat layers
        Triplet velocity;
    };
    FlowBend() = default; // tells nothing
    // `layer`: the way through that behind the point, away from the side. `bendInside`: what the field bends by there,
    // as a part of that around the point.
    FlowBend(const BentField& field, std::span<const Place> places, const TripletD& layer, double bendInside);

    // By how many layers another slope, at a side, is less than this tells. Of the field, only its bend counts.
    double findDifference(const BentField& field, const TripletD& way, const TripletD& slope) const;
    const TripletD& layer() const { return layer_; }

  private:
    TripletD slope_, layer_; // the slope is that at the point
    Quadratic brought_;      // by the flow
    double trust_ = 0;
};

} // namespace yol
