/*
 * Joins loose pieces of curves, given by place along the axis, radius and angle, into strands, and
 * turns and measures these. PieceChains pairs the ends of pieces, narrowest gap first, and walks
 * from a free end over the pairs to assemble a strand. Pieces that touch become one curve, while a
 * wider gap stays between two curves of the strand. joinPieces then makes the angles continuous.
 * turnUpwards and getPlacesOn need a strand that has points.
 */
#include "Corvane/src/objects/CurveStrands.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace yol {

namespace {

using CurvePoint = RevolvedGrid::CurvePoint;
using Curve = RevolvedGrid::Curve;

double getDistance(const CurvePoint& a, const CurvePoint& b, bool isFullCircle) {
    // The chord that, with the difference of the radii, gives the exact distance in space. At
    // radius 1 and half a turn apart it is 2 * 1 * sin(pi / 2) = 2, the diameter.
    const double across = isFullCircle ? 0 : 2 * std::sqrt(a.radius * b.radius) * std::sin((b.theta - a.theta) / 2);
    return std::hypot(b.along - a.along, b.radius - a.radius, across);
}

double getLength(const Curve& curve, bool isFullCircle) {
    double length = 0;
    for (size_t i = 0; i + 1 < curve.size(); ++i)
        length += getDistance(curve[i], curve[i + 1], isFullCircle);
    return length;
}

// The ends of piece i have the numbers 2i and 2i + 1.
class PieceChains {
  public:
    PieceChains(std::vector<Curve> pieces, bool isFullCircle, bool areInOrder)
        : pieces_(std::move(pieces)), isFullCircle_(isFullCircle), areInOrder_(areInOrder),
          next_(2 * pieces_.size(), none), farEnd_(next_.size()) {
        for (const Curve& piece : pieces_)
            touching_ = std::max(touching_, 1e-4 * getLength(piece, isFullCircle));
        for (size_t end = 0; end < farEnd_.size(); ++end)
            farEnd_[end] = end ^ 1;
        // An end is used once, and the test of farEnd_ keeps a strand from closing into a ring, as
        // take needs a free end to start at. Joining end 1 of piece 0 to end 2 of piece 1 makes 0
        // and 3 each other's far ends; the entries of 1 and 2 are no longer kept up.
        for (const auto& [gap, one, other] : findJoints())
            if (next_[one] == none && next_[other] == none && farEnd_[one] != other) {
                next_[one] = other;
                next_[other] = one;
                const size_t first = farEnd_[one], last = farEnd_[other];
                farEnd_[first] = last;
                farEnd_[last] = first;
            }
    }

    std::vector<Strand> take() {
        std::vector<Strand> strands;
        // A strand has two free ends. The first one met takes it whole and leaves its pieces
        // empty, so the second is passed over.
        for (size_t end = 0; end < next_.size(); ++end)
            if (next_[end] == none && !pieces_[end / 2].empty())
                strands.push_back(takeFrom(goesMostlyAhead(end) ? end : farEnd_[end]));
        return strands;
    }

    bool isClosed(const Strand& strand) const { return strand.size() == 1 && isLoop(strand[0]); }

  private:
    bool isLoop(const Curve& curve) const {
        return curve.size() > 3 && getDistance(curve.front(), curve.back(), isFullCircle_) <= touching_;
    }
    static constexpr size_t none = SIZE_MAX;
    struct Joint {
        double gap;
        size_t one, other;
        auto operator<=>(const Joint&) const = default;
    };

    // Counts inwards from the given end. goesOn asks for the second point, so pieces that are
    // compared need at least two.
    const CurvePoint& at(size_t end, size_t inwards = 0) const {
        const Curve& piece = pieces_[end / 2];
        return piece[end % 2 ? piece.size() - 1 - inwards : inwards];
    }

    std::vector<Joint> findJoints() const {
        std::vector<Joint> joints;
        // Starting at (one | 1) + 1 skips the other end of the same piece and pairs already seen:
        // for ends 0 and 1 it starts at 2.
        for (size_t one = 0; one < next_.size(); ++one)
            for (size_t other = (one | 1) + 1; other < next_.size(); ++other)
                if (const double gap = getDistance(at(one), at(other), isFullCircle_);
                    goesOn(one, other, gap) && !isLoop(pieces_[one / 2]) && !isLoop(pieces_[other / 2]))
                    joints.push_back({gap, one, other});
        std::ranges::sort(joints);
        return joints;
    }

    // What leads back beside itself, as a line does behind the axis, is another one.
    bool goesOn(size_t one, size_t other, double gap) const {
        constexpr double steepest = -0.05; // a step lies across the line
        constexpr double sharpest = -0.9;
        const CurvePoint &a = at(one), &b = at(other), &beforeA = at(one, 1), &behindB = at(other, 1);
        const double bend = compareWays(beforeA, a, b, behindB);
        if (areInOrder_ && one % 2 == other % 2) // a streamline may lead both ways from its start
            return gap <= touching_ && bend > 0;
        if (gap <= touching_)
            return bend > sharpest;
        // The gap itself must not lead back, either. Where a and b differ in angle alone, its way
        // has no length here, so compareWays gives 0 and it passes.
        return bend > steepest && compareWays(beforeA, a, a, b) > steepest && compareWays(b, behindB, a, b) > steepest;
    }

    bool goesMostlyAhead(size_t end) const {
        double ahead = 0;
        // The walk leaves a piece at end ^ 1 and enters the next at the end joined there. Entering
        // at an odd end means running against the piece.
        for (; end != none; end = next_[end ^ 1])
            ahead += (end % 2 ? -1 : 1) * getLength(pieces_[end / 2], isFullCircle_);
        return ahead >= 0;
    }

    Strand takeFrom(size_t end) {
        Strand strand;
        for (; end != none; end = next_[end ^ 1]) {
            Curve piece = std::exchange(pieces_[end / 2], {});
            if (end % 2)
                std::ranges::reverse(piece);
            // The first point of the piece coincides with the last one of the strand and is
            // dropped.
            if (!strand.empty() && getDistance(strand.back().back(), piece.front(), isFullCircle_) <= touching_)
                strand.back().insert(strand.back().end(), piece.begin() + 1, piece.end());
            else
                strand.push_back(std::move(piece));
        }
        return strand;
    }

    std::vector<Curve> pieces_;
    const bool isFullCircle_, areInOrder_;
    double touching_ = 0;
    std::vector<size_t> next_, farEnd_; // of each end: the one that goes on there, and that of its whole strand
};

// On past half a turn.
void countAnglesOn(Curve& curve) {
    // Builds on the angle already corrected before it, so several turns add up: 3 followed by -3
    // becomes 3 + 0.283 = 3.283.
    for (size_t i = 1; i < curve.size(); ++i)
        curve[i].theta = curve[i - 1].theta + std::remainder(curve[i].theta - curve[i - 1].theta, 2 * std::numbers::pi);
}

void startAtLowest(Curve& loop) {
    // The repeated point goes before the rotation and is made anew after it: A B C A with C lowest
    // becomes C A B C.
    loop.pop_back();
    std::ranges::rotate(loop, std::ranges::min_element(loop, {}, getHeight));
    loop.push_back(loop.front());
}

} // namespace

double compareWays(const CurvePoint& a, const CurvePoint& b, const CurvePoint& c, const CurvePoint& d) {
    const double x = b.along - a.along, y = b.radius - a.radius, u = d.along - c.along, v = d.radius - c.radius;
    // A way without length gives 0 instead of a division by zero.
    return (x * u + y * v) / std::max(std::hypot(x, y) * std::hypot(u, v), DBL_MIN);
}

std::vector<Strand> joinPieces(std::vector<Curve> pieces, bool isFullCircle, bool areInOrder) {
    PieceChains chains(std::move(pieces), isFullCircle, areInOrder);
    std::vector<Strand> strands = chains.take();
    for (Strand& strand : strands) {
        // Must come before the angles are counted on, since the rotation moves the old seam, where
        // they may jump, inside the curve.
        if (!areInOrder && chains.isClosed(strand))
            startAtLowest(strand[0]);
        std::ranges::for_each(strand, countAnglesOn);
    }
    return strands;
}

void turnUpwards(Strand& strand) {
    const CurvePoint &first = strand.front().front(), &last = strand.back().back();
    const double rise = getHeight(last) - getHeight(first);
    double length = 0, area = 0;
    // Starting at the last point includes the way that closes the curve.
    const CurvePoint* before = &last;
    for (const Curve& curve : strand)
        for (const CurvePoint& point : curve) {
            length += std::hypot(point.along - before->along, point.radius - before->radius);
            // Adds up to twice the enclosed area, positive if the outer side runs upwards: (0, 1),
            // (0, 2), (1, 2), (1, 1), as along and radius, give 2.
            area += (point.along - before->along) * (point.radius + before->radius - 2 * first.radius);
            before = &point;
        }
    const bool isClosed = std::hypot(last.along - first.along, last.radius - first.radius) <= 1e-4 * length;
    if ((isClosed ? area : rise) >= 0)
        return;
    std::ranges::reverse(strand);
    std::ranges::for_each(strand, [](Curve& curve) { std::ranges::reverse(curve); });
}

std::vector<double> getPlacesOn(const Strand& strand) {
    std::vector<double> places, onArc;
    const CurvePoint* before = nullptr;
    for (const Curve& curve : strand)
        for (const CurvePoint& point : curve) {
            places.push_back(before ? places.back() + getDistance(*before, point, true) : 0);
            onArc.push_back(before ? onArc.back() + getDistance(*before, point, false) : 0);
            before = &point;
        }
    if (places.back() < 1e-3 * onArc.back())
        places = std::move(onArc);
    // A strand without length keeps its zeros. Points at 0, 1, 3 and 4 along the axis get 0, 0.25,
    // 0.75 and 1.
    const double whole = places.back();
    for (double& place : places)
        place /= whole > 0 ? whole : 1;
    return places;
}

} // namespace yol
