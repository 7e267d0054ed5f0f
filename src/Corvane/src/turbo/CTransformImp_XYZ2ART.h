#pragma once

#include "yol/CoordTransform/Outline.h"
#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/HalfPlane.h"

#include <array>
#include <numbers>
#include <optional>

namespace yol {

class Geometry;
class GeomTransformer;

inline constexpr double fullTurn = 2 * std::numbers::pi;

struct ThetaRange {
    double min = 0, max = 0;
};

// Axial distance, radius and theta about the axis of a machine. Theta is in radian and right-handed. It counts from the
// zero-theta point, less an offset that the whole case shares, so its seam lies at minus that offset.
class CTransformImp_XYZ2ART {
  public:
    // Two different points of the axis; axial distances count from the first. Theta counts from a coordinate direction.
    CTransformImp_XYZ2ART(const Triplet& from, const Triplet& to);

    void resetZeroTheta();                        // to that direction
    bool setZeroThetaPoint(const Triplet& point); // false for one on the axis, which changes nothing
    void setThetaOffset(double offset) { offset_ = offset; }
    double getThetaOffset() const { return offset_; }
    // Theta goes on beyond the seam: it has values within half a turn of this angle, which counts without the offset.
    void keepThetaNear(double middle) { middle_ = middle; }
    // The axis of a domain that has gone from one placement to another. Theta stays at rest: a rotor turns through it.
    CTransformImp_XYZ2ART moved(const GeomTransformer& from, const GeomTransformer& to) const;

    Triplet getAxisOrigin() const { return Triplet(origin_); }
    Triplet getAxisUnitVector() const { return Triplet(axis_); }
    bool hasSameAxis(const CTransformImp_XYZ2ART& other) const;

    MeridionalPoint toMeridional(const Triplet& point) const {
        const TripletD away = TripletD(point) - origin_;
        const double x = away.dot(zeroRadial_), y = away.dot(zeroTangent_);
        return {away.dot(axis_), std::sqrt(x * x + y * y)};
    }
    double getTheta(const Triplet& point) const; // 0 on the axis
    bool isOnAxis(const Triplet& point) const;   // as near as rounded coordinates tell
    Triplet toCartesian(const MeridionalPoint& point, double theta) const;
    HalfPlane getHalfPlane(double theta) const; // where theta has this value

    // Unit vectors at a point; on the axis they are zero.
    Triplet getRadialDirection(const Triplet& point) const;
    Triplet getThetaDirection(const Triplet& point) const { return Triplet(axis_).cross(getRadialDirection(point)); }

  private:
    friend class ThetaSectors;
    bool setZeroThetaDirection(const TripletD& direction);
    // Coordinates are rounded: nearer to the axis than this, a point has only a chance angle.
    double getRadiusLimit(const Triplet& point, const TripletD& away) const {
        return 2 * FLT_EPSILON * (point.length() + origin_.length()) + axisRounding_ * std::abs(away.dot(axis_));
    }

    TripletD origin_, axis_;
    double axisRounding_;               // of its direction, in radian
    TripletD zeroRadial_, zeroTangent_; // at the zero-theta point
    double offset_ = 0;
    std::optional<double> middle_;
};

// Which part of the circle around an axis some points fill. Angles count from the zero-theta point, without the offset.
class ThetaSectors {
  public:
    ThetaSectors() = default;
    ThetaSectors(const CTransformImp_XYZ2ART& converter, const TripletYOLVector& points);
    // With the cells between the points of a mesh, which may be so few that they leave gaps.
    ThetaSectors(const CTransformImp_XYZ2ART& converter, const TripletYOLVector& points, const Geometry& mesh);
    void add(const ThetaSectors& other);

    bool isEmpty() const; // no point lies beside the axis
    ThetaRange getRange() const;
    // From the first point behind a gap round to the last one, which may lie beyond the seam. Without a gap, all round.
    ThetaRange getArc() const;
    // The angle halfway along an arc that passes the seam; none when it doesn't.
    std::optional<double> getMiddleBeyondSeam() const;
    std::optional<Triplet> getStartOfArc() const;

  private:
    // Turns grow with the angle, from 0 to 4, and need no arc tangent.
    struct Sector {
        double lowestTurn = 4, highestTurn = -1;
        Triplet lowestPoint;

        bool isFilled() const { return highestTurn >= 0; }
    };
    static constexpr size_t count = 32;
    static constexpr double widest = 2;      // of a cell, as a turn
    static constexpr size_t grain = 1 << 16; // points at a time

    static double findSmallestRadius(const CTransformImp_XYZ2ART& converter, const TripletYOLVector& points);
    static double findTurn(const CTransformImp_XYZ2ART& converter, const Triplet& point, double smallestRadius);

    struct Gap {
        size_t first, last; // of its sectors, which may lie beyond the seam
        double middle;      // as a turn
    };
    std::vector<Gap> findNarrowGaps() const;
    std::optional<size_t> findSectorBehindGap() const;
    const Sector& findFilled(size_t first, size_t step) const;

    std::array<Sector, count> sectors_;
    std::array<bool, count> isInCell_{}; // between the points of one
};

} // namespace yol
