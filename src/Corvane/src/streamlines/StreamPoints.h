#pragma once

#include "yol/DataHandling/Triplet.h"

#include <atomic>
#include <functional>
#include <span>
#include <vector>

namespace yol {

class ProgressTracker;
struct StreamSeed;

// What some lines have left in one domain, point after point.
struct StreamPoints {
    struct Point {
        Triplet position;
        Triplet velocity;
        float time = 0;
        float spin = 0;        // how fast the fluid turns about the line, in radians for a unit of time
        int number = 0;        // of the line
        bool isJoined = false; // to the point before
        uint32_t nodeCount = 0;
    };
    std::vector<Point> points;
    std::vector<int> nodes; // of which the points are made
    std::vector<float> weights;
    int endedLines = 0;                                      // here, and not in another domain
    int linesWithMostSegments = 0, linesWithMostPeriods = 0; // of those: a limit has cut them off

    void add(Point point, std::span<const int> ofNodes, std::span<const double> withWeights);
    void clear(); // keeps the memory
};

using StreamParts = std::vector<StreamPoints>; // of one domain, in the order of the seeds

// Traces one line into the points of each domain. It gives up when `isStopped` is set.
using TraceLine =
    std::function<void(const StreamSeed& seed, std::span<StreamPoints> byDomain, const std::atomic<bool>& isStopped)>;

// Traces all lines on all cores, with the same result on any number of them: the parts of each domain. Counts the lines
// in the running step of `progress`, and throws Interrupt when the user stops it.
std::vector<StreamParts> traceLines(std::span<const StreamSeed> seeds, size_t domainCount, const TraceLine& trace,
                                    ProgressTracker& progress);

} // namespace yol
