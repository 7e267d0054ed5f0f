#pragma once

#include "io/samples/Topology.h"

namespace resultswriter {

// Two surfaces whose faces lie on each other, the one in the zone with the lower number first.
struct MatchedSurfaces {
    static constexpr int faceRecord = 12;
    std::vector<int32_t> surfaces; // their numbers
    std::vector<int32_t> faces;    // per pair: both zones, both faces, 4 vertices of the first (0 without), partners
};

MatchedSurfaces matchSurfaces(const Model& model, const Topology& topology, const Interface& interface);

} // namespace resultswriter
