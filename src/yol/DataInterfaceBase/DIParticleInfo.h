#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"

#include <set>
#include <string>
#include <vector>

namespace trovdi {

// The nodes at which a track has crossed a periodic boundary.
struct TrackIndexClass {
    std::vector<int> nodes;
};

// The particle tracks of one material. Tracks count from 1. Lists "per domain" are indexed by the digits of the
// domain's solver name ("ZN2": 2), or have entry 0 alone when `singleNumbering` is set.
struct DIParticleTrackInfo {
    std::string material;
    unsigned trackCount = 0;
    std::set<int> trackNumbers;
    std::vector<std::string> startBoundaries, endBoundaries; // of track 1, 2 …
    std::vector<float> diameters;                            // indexed by track number, [0] unused
    bool singleNumbering = false;
    std::string diameterUnits;
    std::vector<float> travelTimeOffsets;     // indexed by track number: when each track started
    std::vector<std::string> coordinateNames; // per domain: what readParticleTrackVariable reads with 3 components
    std::vector<std::vector<std::vector<int>>> nodes;    // per domain and track: its nodes from 1, in track order
    std::vector<std::vector<TrackIndexClass>> crossings; // per domain and track
    std::vector<std::vector<DIVariableInfo>> variables;  // per domain
    std::string source;                                  // the case path
};

// A cloud of particles at the current timestep.
struct DIParticleSetInfo {
    std::string name;
    std::vector<std::string> domains;
    std::vector<DIVariableInfo> variables;
};

} // namespace trovdi
