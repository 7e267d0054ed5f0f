#pragma once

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
        slopes_.insert(slopes_.end(), slopes.begin(), slopes.end());
        sides_.insert(sides_.end(), sides.begin(), sides.end());
        ends_.push_back({slopes_.size(), sides_.size()});
    }
    void append(const StepsOverSides& others) {
        const Ends before = ends_.back();
        for (size_t i = 1; i < others.ends_.size(); ++i)
            ends_.push_back({before.slopes + others.ends_[i].slopes, before.sides + others.ends_[i].sides});
        slopes_.insert(slopes_.end(), others.slopes_.begin(), others.slopes_.end());
        sides_.insert(sides_.end(), others.sides_.begin(), others.sides_.end());
    }
    // How much of what the slopes tell is there over the sides of an element: from 0 to 1. getStep(i) gives how much
    // more the i-th one around has.
    template <class F>
    double findShare(size_t element, F getStep) const {
        const Ends &begin = ends_[element], &end = ends_[element + 1];
        TripletD alongX, alongY, alongZ;
        for (size_t i = begin.slopes; i < end.slopes; ++i) {
            const TripletD step = getStep(i - begin.slopes), slope(slopes_[i]);
            alongX += step * slope[0];
            alongY += step * slope[1];
            alongZ += step * slope[2];
        }
        const std::span sides = std::span(sides_).subspan(begin.sides, end.sides - begin.sides);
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

  private:
    // Where the flow changes along the sides, as between two walls that glide, what passes them is rounding and tells
    // nothing. Beside the same steps through all sides, so that flat elements count like others; squares.
    static constexpr double slight = 0.01;

    struct Ends {
        size_t slopes, sides;
    };
    std::vector<Triplet> slopes_;
    std::vector<Side> sides_;
    std::vector<Ends> ends_{{0, 0}}; // of each element, after a first one
};

} // namespace yol
