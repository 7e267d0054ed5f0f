#pragma once

#include "yol/DataHandling/JoinedLists.h"
#include "yol/DataHandling/Triplet.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

namespace yol {

// How a flow changes from elements that stand in no rows, such as prisms and tetrahedra, to those beyond their sides.
// Many solvers make the velocity in an element from what passes its sides. Then it passes each of them as the one
// beyond does, and so it also passes an opening or a plane there, though the elements around show a slope. With others
// it changes from one to the next as that slope tells.
class StepsOverSides {
  public:
    struct Side {
        size_t beyond;  // the other element, among those that tell the slopes
        Triplet way;    // to its middle
        Triplet normal; // as long as the root of the side's area
    };
    // Of the next element: how much each one around counts for its slopes along x, y and z. Empty where it changes as
    // these tell.
    void push(std::span<const Triplet> slopes, std::span<const Side> sides) {
        slopes_.push(slopes);
        sides_.push(sides);
    }
    void append(const StepsOverSides& others) {
        slopes_.append(others.slopes_);
        sides_.append(others.sides_);
    }
    // How much of what the slopes tell is there over the sides of an element: from 0 to 1. getStep(i) gives how much
    // more the i-th one around has.
    template <class F>
    double findShare(size_t element, F getStep) const {
        const std::span<const Triplet> slopes = slopes_[element];
        const std::span<const Side> sides = sides_[element];
        TripletD alongX, alongY, alongZ;
        for (size_t i = 0; i < slopes.size(); ++i) {
            const TripletD step = getStep(i), slope(slopes[i]);
            alongX += step * slope[0];
            alongY += step * slope[1];
            alongZ += step * slope[2];
        }
        double missing = 0, told = 0, most = 0;
        for (const Side& side : sides) {
            const TripletD step = alongX * side.way[0] + alongY * side.way[1] + alongZ * side.way[2],
                           normal(side.normal);
            const double passing = step.dot(normal);
            missing += passing * (passing - getStep(side.beyond).dot(normal));
            told += passing * passing;
            for (const Side& any : sides)
                most += std::pow(step.dot(TripletD(any.normal)), 2);
        }
        return most > 0 ? std::clamp(1 - missing / std::max(told, slight * most), 0., 1.) : 1;
    }

    // How much of a scalar's or a flow's step from an element to the next one may be a front that begins there. Before
    // that the flow has none of it: what differs as much from those beyond the other sides only scatters from element
    // to element, as between the two kinds of triangles in a regular mesh. Rows tell by themselves what a front is.
    template <class F>
    double findShareOfFront(size_t element, const TripletD& toNext, F getStep) const {
        const std::span<const Side> sides = sides_[element];
        const double step = toNext.length();
        double beside = 0;
        for (const Side& side : sides)
            beside = std::max(beside, getStep(side.beyond).length());
        return sides.empty() ? 1 : step > beside ? 1 - beside / step : 0;
    }

  private:
    // Where the flow changes along the sides, as between two walls that glide, what passes them is rounding and tells
    // nothing. Beside the same steps through all sides, so that flat elements count like others; squares.
    static constexpr double slight = 0.01;

    JoinedLists<Triplet> slopes_; // of each element, as the next ones
    JoinedLists<Side> sides_;
};

} // namespace yol
