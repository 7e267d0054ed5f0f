#pragma once

#include "yol/DataHandling/Triplet.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace yol {

// Ways through elements, each from the middle of one. The elements around tell how a field changes on them.
class WaysInElements {
  public:
    virtual ~WaysInElements() = default;

    // How a quantity changes on a way, from what it is in each element and at each node; not a number: it isn't known
    // there. It changes no more than up to the elements around or up to the nodes, which know what lies beyond a joint:
    // behind a front there is nothing beyond.
    template <class F, class G>
    TripletD findChange(size_t way, const TripletD& own, F inElement, G atNode) const {
        constexpr double steepest = 2; // beside the change before
        const auto stepTo = [&](const TripletD& value) {
            const TripletD step = value - own;
            return std::isnan(step.length()) ? TripletD() : step;
        };
        const auto addUp = [&](const Around& around) {
            TripletD change;
            for (size_t i = 0; i < around.elements.size(); ++i)
                change += stepTo(inElement(around.elements[i])) * double(around.weights[i]);
            return change;
        };
        const Around around = getAround(way);
        const TripletD change = addUp(around);
        const double length = change.length();
        if (!(length > 0))
            return {};
        double most = addUp(getBefore(way)).dot(change) / length * steepest;
        for (const int element : around.elements)
            most = std::max(most, stepTo(inElement(element)).dot(change) / length);
        for (const int node : getNodes(way))
            most = std::max(most, stepTo(atNode(node)).dot(change) / length);
        return change * std::clamp(most / length, 0., 1.);
    }

  protected:
    struct Around {
        std::span<const int> elements;
        std::span<const float> weights; // add up to 0
    };
    virtual Around getAround(size_t way) const = 0;
    virtual std::span<const int> getNodes(size_t way) const = 0; // of the element itself
    // Where a way leads out through an opening, no elements lie ahead: there a quantity goes on changing as it does on
    // the same way among the elements behind. Empty elsewhere.
    virtual Around getBefore(size_t way) const = 0;
};

} // namespace yol
