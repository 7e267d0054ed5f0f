#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// Points at which symbols are drawn, each with a direction and an orientation of its own.
class SymbolGeometry : public Geometry {
  public:
    std::unique_ptr<Geometry> newGeometry() const override { return std::make_unique<SymbolGeometry>(); }

    // One for each vertex.
    TripletYOLVector& getDirections() { return directions_; }
    const TripletYOLVector& getDirections() const { return directions_; }
    TripletYOLVector& getOrientations() { return orientations_; }
    const TripletYOLVector& getOrientations() const { return orientations_; }

  private:
    TripletYOLVector directions_;
    TripletYOLVector orientations_;
};

} // namespace yol
