#pragma once

#include <span>

namespace yol {

// How much counts of what a solid seems to store as it warms up, by other timesteps. What flows inside bears that out,
// or contradicts it.
struct StoredShare {
    struct Part {                                  // of a solid, inside
        double gained = 0, stored = 0, volume = 0; // the former: what flows in
    };
    struct Known {
        bool isConducting = false;  // the conductivity
        bool isCapacity = false;    // else the parts seem to store as much as solids usually do
        bool isAlsoOutside = false; // where there are no parts inside
    };

    float counting = 0;
    float otherwise = 0; // the same, unless nothing tells how much heat the solid takes: then that is as likely

    // `passing`: all that flows into the parts, and out of them.
    static StoredShare find(std::span<const Part> inside, double passing, const Known& known);
};

} // namespace yol
