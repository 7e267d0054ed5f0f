#pragma once

#include "yol/DataHandling/Triplet.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <span>
#include <vector>

namespace yol {

// What passes sides between elements, as the flow in these and in those around tells: it balances the elements on both
// sides. Beside a shock it only lies between what each of them tells.
class FlowThroughSides {
  public:
    struct Part {
        int element;
        Triplet area; // through which its flow counts
    };
    // The next side, by one of its elements and by the other, which come last. Nothing is known without parts.
    void push(const Triplet& area, const std::array<std::span<const Part>, 2>& byElements) {
        areas_.push_back(area);
        for (const std::span<const Part> parts : byElements) {
            parts_.insert(parts_.end(), parts.begin(), parts.end());
            ends_.push_back(parts_.size());
        }
    }
    void append(const FlowThroughSides& others) {
        const size_t first = parts_.size();
        for (size_t i = 1; i < others.ends_.size(); ++i)
            ends_.push_back(first + others.ends_[i]);
        areas_.insert(areas_.end(), others.areas_.begin(), others.areas_.end());
        parts_.insert(parts_.end(), others.parts_.begin(), others.parts_.end());
    }

    // Gives a flow there that has as much along the side as before.
    template <class F, class G>
    TripletD correct(size_t side, const TripletD& flow, F flowIn, G densityIn) const {
        const TripletD area(areas_[side]);
        const Told first = addUp(2 * side, area, flowIn), second = addUp(2 * side + 1, area, flowIn);
        if (std::isnan(first.through) || std::isnan(second.through) || std::isnan(flow.length()))
            return flow;
        const double before = flow.dot(area),
                     within = std::clamp(before, std::min(first.through, second.through),
                                         std::max(first.through, second.through)),
                     shock = findShareOfShock(first, second, densityIn(first.element), densityIn(second.element)),
                     through = std::lerp((first.through + second.through) / 2, within, shock);
        return flow + area * ((through - before) / area.dot(area));
    }

  private:
    struct Told { // by one element
        double through = std::numeric_limits<double>::quiet_NaN();
        double beside = 0; // how much of it is there because of what passes its other sides
        int element = 0;
    };
    template <class F>
    Told addUp(size_t list, const TripletD& area, F flowIn) const {
        if (ends_[list] == ends_[list + 1])
            return {};
        Told told{.through = 0, .element = parts_[ends_[list + 1] - 1].element};
        for (size_t i = ends_[list]; i < ends_[list + 1]; ++i)
            told.through += flowIn(parts_[i].element).dot(TripletD(parts_[i].area));
        told.beside = std::abs(told.through - flowIn(told.element).dot(area));
        return told;
    }
    // Within a shock an element has more than what passes it. Then both don't agree, whatever passes their other sides.
    static double findShareOfShock(const Told& first, const Told& second, double density, double other) {
        constexpr double slight = 0.02, considerable = 0.1;
        const double step = std::abs(density - other) / std::max(density, other),
                     apart = std::abs(first.through - second.through), beside = first.beside + second.beside;
        return apart > beside
                   ? std::min(apart / beside - 1, 1.) * std::clamp((step - slight) / (considerable - slight), 0., 1.)
                   : 0;
    }

    std::vector<Triplet> areas_;
    std::vector<Part> parts_;
    std::vector<size_t> ends_{0}; // of both lists of each side, after a first one
};

} // namespace yol
