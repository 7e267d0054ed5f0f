#pragma once

#include <cmath>
#include <vector>

namespace yol {

// A point of the meridional plane.
struct MeridionalPoint {
    double axial = 0;
    double radial = 0;

    MeridionalPoint operator+(const MeridionalPoint& o) const { return {axial + o.axial, radial + o.radial}; }
    MeridionalPoint operator-(const MeridionalPoint& o) const { return {axial - o.axial, radial - o.radial}; }
    MeridionalPoint operator*(double s) const { return {axial * s, radial * s}; }
    double dot(const MeridionalPoint& o) const { return axial * o.axial + radial * o.radial; }
    double cross(const MeridionalPoint& o) const { return axial * o.radial - radial * o.axial; }
    double length() const { return std::hypot(axial, radial); }
};

// A curve in the meridional plane, read by its length.
class Outline {
  public:
    Outline() = default;
    explicit Outline(const std::vector<MeridionalPoint>& points); // repeated points are dropped

    bool isUsable() const { return points_.size() > 1 && std::isfinite(length()) && length() > 0; }
    double length() const { return ends_.empty() ? 0 : ends_.back(); }
    MeridionalPoint at(double distance) const;
    double nearest(const MeridionalPoint& point) const; // the distance along the curve
    const std::vector<MeridionalPoint>& points() const { return points_; }
    double distanceOf(size_t point) const { return ends_[point]; }

    // The piece between two distances; it runs backwards when the first is larger.
    Outline piece(double from, double to) const;

  private:
    std::vector<MeridionalPoint> points_;
    std::vector<double> ends_; // length up to each point
};

// Where two curves meet: at a crossing, the one nearest to the given distances if there are several, else where they
// come nearest to each other.
struct Meeting {
    double first; // distances along the curves
    double second;
};
Meeting findMeeting(const Outline& first, const Outline& second, double nearFirst, double nearSecond);

} // namespace yol
