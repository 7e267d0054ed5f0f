#pragma once

#include "Corvane/src/streamlines/StreamPoints.h"
#include "Corvane/src/streamlines/StreamSettings.h"
#include "Corvane/src/streamlines/SurfaceJoints.h"
#include "yol/Geometry/Edge.h"

namespace yol {

// Traces one line over surfaces, from side to side of their faces, and in shorter steps where the flow bends. It starts
// at the place of its first surface that is nearest to the seed. Where another one touches, a new piece begins there.
//
// The line ends at the rim of all surfaces; where the velocity along the surface is zero or undefined; where the flow
// of two faces presses on the side between them, or from both sides on a line along a slender face, as at the trailing
// edge of a wing; and at the limits of the settings.
class Frictionline {
  public:
    // All lines: the parts of each surface, whose nodes are its vertices. See traceLines.
    static std::vector<StreamParts> traceAll(std::span<const StreamSurface> surfaces, std::span<const StreamSeed> seeds,
                                             const StreamSettings& settings, ProgressTracker& progress);

  private:
    Frictionline(std::span<const StreamSurface> surfaces, const SurfaceJoints& joints, const StreamSeed& seed,
                 const StreamSettings& settings, std::span<StreamPoints> output)
        : surfaces_(surfaces), joints_(joints), seed_(seed), settings_(settings), output_(output),
          surface_(seed.domain) {}
    void trace(const std::atomic<bool>& isStopped);
    bool doStep();                                                                   // false: the line has ended
    TripletD integrate(double time, const TripletD& from, const TripletD& velocity); // in the current face
    double findSafePart(const TripletD& way, double time);
    // The face behind a side of another one, at the current point. Without a face at the rim of all surfaces.
    SurfaceRims::Rim findBeyond(SurfaceRims::Rim exit) const;
    bool leaveThinFace();
    bool crossSide(const Edge& side);
    void enter(const SurfaceRims::Rim& rim);
    // The part of the speed here with which the line leaves the current face over one of its sides.
    double getOutflow(const Edge& side) const;
    bool accept(const TripletD& position, bool isJoined); // false where the velocity is undefined
    // Along the current face, for a place that may lie beside it by a part of its size. Sets the weights.
    std::optional<TripletD> findVelocity(const TripletD& place, double reach);
    const TripletYOLVector& getVertices() const { return surfaces_[surface_].mesh->getVertices(); }

    std::span<const StreamSurface> surfaces_;
    const SurfaceJoints& joints_;
    const StreamSeed& seed_;
    const StreamSettings& settings_;
    std::span<StreamPoints> output_; // by surface
    size_t surface_;
    size_t surfaceOfPiece_ = 0; // where the last point was accepted
    Shape face_;
    Edge entry_; // through which the line has just come
    TripletD position_, velocity_;
    double time_ = 0;
    std::vector<double> weights_;
    Edge lastExit_;
    int repeats_ = 0;      // of that exit
    int stepsInPlace_ = 0; // around a vertex
    int shortSteps_ = 0;   // in a row, within the face
};

} // namespace yol
