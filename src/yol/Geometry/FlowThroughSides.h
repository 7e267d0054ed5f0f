#pragma once

#include "yol/DataHandling/JoinedLists.h"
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
        for (const std::span<const Part> parts : byElements)
            parts_.push(parts);
    }
    void append(const FlowThroughSides& others) {
        areas_.insert(areas_.end(), others.areas_.begin(), others.areas_.end());
        parts_.append(others.parts_);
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
        const std::span<const Part> parts = parts_[list];
        if (parts.empty())
            return {};
        Told told{.through = 0, .element = parts.back().element};
        for (const Part& part : parts)
            told.through += flowIn(part.element).dot(TripletD(part.area));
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
    JoinedLists<Part> parts_; // two lists for each side
};

} // namespace yol
