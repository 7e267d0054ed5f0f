#pragma once

#include "Corvane/src/objects/CurveStrands.h"
#include "yol/DataHandling/FloatYOLVector.h"

namespace yol {

class Geometry;
struct HybridInterpolantData;

// The curves of lines that are turned about an axis. What turns into the same surface is there once, and all that does
// runs one way.
class TurnedLines {
  public:
    // On a full circle, and where lines are projected into one plane, it doesn't matter at which angles they lie.
    TurnedLines(const RotationAxis& axis, bool isProjected, bool isFullCircle)
        : axis_(axis), isProjected_(isProjected), isFullCircle_(isFullCircle) {}

    // A section has no direction of its own: it runs upwards, however its mesh is numbered. One that follows the flow
    // has the times at its vertices, and runs with it, also where it was traced back.
    void add(const Geometry& line, bool isSection, const FloatYOLVector* times);
    bool areInPieces() const { return areInPieces_; } // their segments are in no order: a section of a mesh

    struct Curves {
        Strand strand;
        std::vector<double> places; // of all its points along the line, from 0 to 1
    };
    std::vector<Curves> take();
    // Then: whether some turn into places that others have taken, when each makes a surface of so many radians.
    bool overlap(double range) const;

  private:
    using CurvePoint = RevolvedGrid::CurvePoint;
    using Line = RevolvedGrid::Curve;
    struct Repetitions;

    std::vector<std::vector<int>> join(const Geometry& geometry, const FloatYOLVector* times);
    CurvePoint locate(const Triplet& place) const;
    void addPoint(const Triplet& place, double bulge);
    void addWay(const TripletD& from, const TripletD& to, double bulge, int depth);
    double findBulgeAt(const Geometry& mesh, const Triplet& point, const HybridInterpolantData& nodes) const;
    std::vector<double> findBulges(const Geometry& section) const;

    const RotationAxis& axis_;
    const bool isProjected_, isFullCircle_;
    std::vector<Line> lines_;
    bool areInPieces_ = false;
    bool areSections_ = true;
};

} // namespace yol
