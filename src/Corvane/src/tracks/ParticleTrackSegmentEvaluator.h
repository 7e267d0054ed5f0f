#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/DataHandling/YOLVector.h"

#include <cstdint>
#include <functional>
#include <span>

namespace yol {

// A drawn point: a node of the stored tracks, or the place between two where a track was cut.
struct TrackPoint {
    int from = 0, to = 0;
    float share = 0; // of the second
};

// The drawn parts of some tracks.
struct TrackLines {
    struct Start {
        uint64_t track = 0;
        size_t point = 0;
    };
    std::vector<TrackPoint> points;
    IntYOLVector lines;        // pairs of points
    std::vector<Start> starts; // of the tracks that have a point
};

// The part of each track that is shown: where a value of its nodes lies within limits, both included.
struct TrackWindow {
    std::vector<float> values; // by node; none: all is shown
    float lower = -UNDEFINED, upper = UNDEFINED;
};

// Turns tracks into lines. Where the values rise through a limit of the window, the line is cut exactly there; where
// they fall, it begins and ends at nodes. It is broken where a track leaves the window and comes back, and at jumps.
class ParticleTrackSegmentEvaluator {
  public:
    explicit ParticleTrackSegmentEvaluator(TrackWindow window = {}) : window_(std::move(window)) {}

    using IsJump = std::function<bool(int from, int to)>; // across a periodic boundary
    // Throws data::invalid for a node that the window has no value for.
    void addTrack(uint64_t number, std::span<const int> nodes, const IsJump& isJump = {});
    TrackLines finish() { return std::move(result_); }

  private:
    bool nodeIsValid(int node) const;
    void processSegment(int from, int to);
    bool cut(float limit, int from, int to, bool isConnected);
    void add(const TrackPoint& point, bool isConnected);

    TrackWindow window_;
    TrackLines result_;
};

} // namespace yol
