#pragma once

#include "Corvane/src/streamlines/StreamPoints.h"
#include "Corvane/src/streamlines/StreamSettings.h"
#include "Corvane/src/streamlines/StreamSurface.h"

namespace yol {

// Traces one line over a surface, from side to side of its faces, and in shorter steps where the flow bends. It starts
// at the place of the surface that is nearest to the seed.
//
// The line ends at the rim of its surface; where the velocity along the surface is zero or undefined; where the flow of
// two faces presses on the side between them; and at the limits of the settings.
class Frictionline {
  public:
    // All lines: the parts of each surface, whose nodes are its vertices. See traceLines.
    static std::vector<StreamParts> traceAll(std::span<const StreamSurface> surfaces, std::span<const StreamSeed> seeds,
                                             const StreamSettings& settings, ProgressTracker& progress);

  private:
    Frictionline(const StreamSurface& surface, const StreamSeed& seed, const StreamSettings& settings,
                 StreamPoints& output)
        : surface_(surface), seed_(seed), settings_(settings), output_(output) {}
    void trace(const std::atomic<bool>& isStopped);
    bool doStep(); // false: the line has ended
    double findSafePart(const TripletD& way, double time);
    bool crossSide(const Edge& side);
    bool accept(const TripletD& position, bool isJoined); // false where the velocity is undefined
    // Along the current face, for a place that may lie beside it by a part of its size. Sets the weights.
    std::optional<TripletD> findVelocity(const TripletD& place, double reach);

    const StreamSurface& surface_;
    const StreamSeed& seed_;
    const StreamSettings& settings_;
    StreamPoints& output_;
    Shape face_;
    Edge entry_; // through which the line has just come
    TripletD position_, velocity_;
    double time_ = 0;
    std::vector<double> weights_;
    Edge lastExit_;
    int repeats_ = 0;      // of that exit
    int stepsInPlace_ = 0; // around a vertex
};

} // namespace yol
