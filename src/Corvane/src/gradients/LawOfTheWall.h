#pragma once

#include "yol/DataHandling/Triplet.h"

#include <span>

namespace yol {

// How the velocity of a turbulent flow changes beside a wall, however that moves: all layers follow one curve, on which
// their friction alone tells the scale. Two cells tell that.
class LawOfTheWall {
  public:
    // `change`: the length of that between two cells at these depths. `viscosity`: by the density.
    LawOfTheWall(double depth, double next, double change, double viscosity);

    // What the velocity has changed by from the first cell to there, as a part of the change to the next one.
    double findPart(double depth) const;

    // Whether the cells behind a wall follow it: each three lead on to the next one by the law, or else by a parabola.
    class Proof {
      public:
        // Of cells behind each other.
        void add(std::span<const TripletD> velocities, std::span<const double> depths, double viscosity, double weight);
        bool holds() const;

      private:
        double offByLaw_ = 0, offByParabola_ = 0; // squares
    };

  private:
    double scale_ = 0;           // of depths
    double first_ = 0, all_ = 0; // the speed in the first cell, and what it changes by to the next one
};

} // namespace yol
