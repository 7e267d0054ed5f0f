#pragma once

#include "Corvane/src/tracks/ParticleTrackSegmentEvaluator.h"

#include <optional>
#include <string>

namespace yol {

class TROVDIImp;
class ZAQObject;

// Which tracks a track object shows, and which part of them, as its parameters say.

// What the filters ask about a track.
struct TrackFacts {
    uint64_t number = 0;
    float diameter = UNDEFINED; // at its start, in base units
    std::string startBoundary = {}, endBoundary = {};
    bool isInjected = true; // by one of the injections that the object shows
};

// What a source knows about its tracks; filters that ask for anything else don't apply.
struct TrackKnowledge {
    bool hasDiameters = false;
    bool hasBoundaries = false;
    // Its tracks are named by identifiers of any size, where others count from 1 and take the nearest track for a
    // number beyond them. The injections count as one more filter.
    bool hasInjections = false;
    uint64_t identifierBits = UINT64_MAX; // those that tell its tracks apart
};

struct TrackChoice {
    std::vector<size_t> shown; // ascending positions
    size_t leftOut = 0;        // those that pass the filters, but are too many
};
// Of `tracks`, whose numbers ascend. Throws data::invalid when "Track Selection" cannot be read.
TrackChoice selectTracks(const ZAQObject& object, const std::vector<TrackFacts>& tracks,
                         const TrackKnowledge& knowledge);

struct TrackLimits {
    std::string type; // "Time", "Distance" or "Diameter"
    float lower = -UNDEFINED, upper = UNDEFINED;
};
// Tells the user of a filter or limit for which the tracks' file lacks the data.
void warnOfMissingData(const ZAQObject& object, const std::string& parameter);
// None when whole tracks are shown. Limits by timestep follow `results`.
std::optional<TrackLimits> findTrackLimits(const ZAQObject& object, const TROVDIImp& results);

// In base units; none when the case doesn't list its current timestep.
std::optional<float> findCurrentTime(const TROVDIImp& results);

} // namespace yol
