#pragma once

#include "Corvane/src/gradients/StoredHeat.h"

#include <span>
#include <vector>

namespace yol {

// How much counts of what a solid seems to store as it warms up, by other timesteps. What flows inside bears that out,
// or contradicts it.
struct StoredShare {
    struct Part {                                  // of a solid, inside
        double gained = 0, stored = 0, volume = 0; // the former: what flows in
        double melting = 0;                        // what it would take to melt, if it did so like wax
    };
    struct Known {
        bool isConducting = false;  // the conductivity
        bool isCapacity = false;    // else the parts seem to store as much as solids usually do
        bool isAlsoOutside = false; // where there are no parts inside
    };

    float counting = 0;
    float otherwise = 0; // the same, unless nothing tells how much heat the solid takes: then that is as likely
    float melting = 0;   // how much more it takes to melt than wax; 0 where the parts don't tell it

    float findStored(const StoredHeat::Seeming& heat) const { return counting * heat.now + melting * heat.melting; }
    float findByNearest(const StoredHeat::Seeming& heat) const {
        return counting * heat.byNearest + melting * heat.meltingByNearest;
    }
    float findOtherwise(const StoredHeat::Seeming& heat) const { return otherwise * heat.now + melting * heat.melting; }
    // What a place may take beyond this as it melts, by volume. `made`: what seems to be made here.
    float findHidden(const StoredHeat::Seeming& heat, float made) const;

    // `passing`: all that flows into the parts, and out of them.
    static StoredShare find(std::vector<Part> inside, double passing, const Known& known);

  private:
    static StoredShare findOfWarming(std::span<const Part> inside, double passing, const Known& known);
};

} // namespace yol
