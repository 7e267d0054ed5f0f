#pragma once

#include <cstddef>
#include <vector>

namespace yol {

class TROVDIImp;

struct Instant {
    int timestep;
    double time;               // after that of the timestep that is shown, in s
    double share = 0;          // of its values in the slope over time at the one that is shown, in 1/s
    double shareOfNearest = 0; // the same from there straight to the nearest other one
};

// The timesteps next to the one that is shown, and that itself, ascending: at most so many. Their shares are those of
// the curve through all of them. None where nothing tells how values change.
std::vector<Instant> findInstantsAround(const TROVDIImp& results, size_t most);

} // namespace yol
