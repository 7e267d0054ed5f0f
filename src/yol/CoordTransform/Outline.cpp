/*
 * Keeps a polyline together with its running length, so that a place on it is a single number.
 * Outline::at turns a distance into a point and nearest turns a point into a distance; cutting
 * pieces and finding where two curves meet build on both. Reading a point needs an outline with at
 * least two distinct points, which isUsable tells.
 */
#include "Outline.h"

#include <algorithm>
#include <limits>

namespace yol {

Outline::Outline(const std::vector<MeridionalPoint>& points) {
    for (const MeridionalPoint& point : points) {
        // Measured from the last point kept, so no side has zero length; at and nearest divide by
        // it.
        const double step = points_.empty() ? 0 : (point - points_.back()).length();
        if (!points_.empty() && step == 0)
            continue;
        ends_.push_back(points_.empty() ? 0 : ends_.back() + step);
        points_.push_back(point);
    }
}

MeridionalPoint Outline::at(double distance) const {
    // The first and last entries are left out of the search, so i always names the end of an
    // existing side. With lengths 0, 2, 5 a distance of 3 gives i = 2 and a share of 1/3; a
    // distance of 9 also gives i = 2, and the clamp yields the last point.
    const auto next = std::upper_bound(ends_.begin() + 1, ends_.end() - 1, distance) - ends_.begin();
    const auto i = static_cast<size_t>(next);
    const double share = std::clamp((distance - ends_[i - 1]) / (ends_[i] - ends_[i - 1]), 0.0, 1.0);
    return points_[i - 1] * (1 - share) + points_[i] * share;
}

double Outline::nearest(const MeridionalPoint& point) const {
    double best = 0, shortest = std::numeric_limits<double>::max();
    for (size_t i = 1; i < points_.size(); ++i) {
        const MeridionalPoint side = points_[i] - points_[i - 1];
        const double share = std::clamp((point - points_[i - 1]).dot(side) / side.dot(side), 0.0, 1.0);
        const MeridionalPoint away = points_[i - 1] + side * share - point;
        if (const double d = away.dot(away); d < shortest) {
            shortest = d;
            best = ends_[i - 1] + (ends_[i] - ends_[i - 1]) * share;
        }
    }
    return best;
}

Outline Outline::piece(double from, double to) const {
    const auto [low, high] = std::minmax(from, to);
    std::vector<MeridionalPoint> points{at(low)};
    // Corners exactly at a cut are left out, as at adds them. Equal distances leave a single
    // point, an outline that is not usable.
    for (size_t i = 0; i < points_.size(); ++i)
        if (ends_[i] > low && ends_[i] < high)
            points.push_back(points_[i]);
    points.push_back(at(high));
    if (from > to)
        std::reverse(points.begin(), points.end());
    return Outline(points);
}

Meeting findMeeting(const Outline& first, const Outline& second, double nearFirst, double nearSecond) {
    Meeting best{};
    double shortest = std::numeric_limits<double>::max();
    const std::vector<MeridionalPoint>&a = first.points(), &b = second.points();
    for (size_t i = 1; i < a.size(); ++i)
        for (size_t k = 1; k < b.size(); ++k) {
            const MeridionalPoint u = a[i] - a[i - 1], v = b[k] - b[k - 1], w = b[k - 1] - a[i - 1];
            const double scale = u.cross(v);
            if (scale == 0)
                continue;
            // Solves a[i - 1] + u * s = b[k - 1] + v * t. Both shares must lie from 0 to 1 for the
            // sides themselves to cross; parallel sides were skipped above.
            const double s = w.cross(v) / scale, t = w.cross(u) / scale;
            if (s < 0 || s > 1 || t < 0 || t > 1)
                continue;
            const Meeting meeting{first.distanceOf(i - 1) + u.length() * s, second.distanceOf(k - 1) + v.length() * t};
            const double away = std::fabs(meeting.first - nearFirst) + std::fabs(meeting.second - nearSecond);
            if (away < shortest) {
                shortest = away;
                best = meeting;
            }
        }
    if (shortest < std::numeric_limits<double>::max())
        return best;

    // No crossing: the nearest place lies at a corner of one of the curves.
    const auto tryCorners = [&](const Outline& corners, const Outline& other, bool swapped) {
        // From here shortest measures the gap between the curves, no longer the distance from the
        // wanted places.
        for (size_t i = 0; i < corners.points().size(); ++i) {
            const double place = other.nearest(corners.points()[i]);
            const double away = (other.at(place) - corners.points()[i]).length();
            if (away < shortest) {
                shortest = away;
                best = swapped ? Meeting{place, corners.distanceOf(i)} : Meeting{corners.distanceOf(i), place};
            }
        }
    };
    tryCorners(first, second, false);
    tryCorners(second, first, true);
    return best;
}

} // namespace yol
