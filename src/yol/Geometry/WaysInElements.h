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
    // behind a front there is nothing beyond. Where it is even before an element and changes behind it, as where a pipe
    // ends in a room, it is still even in there.
    template <class F, class G>
    TripletD findChange(size_t way, const TripletD& own, F inElement, G atNode) const {
        constexpr double steepest = 2; // beside the change before, or on the other side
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
        TripletD change = addUp(around);
        if (const Row row = getRow(way); row.ahead >= 0 && row.behind >= 0) {
            const TripletD ahead = stepTo(inElement(row.ahead)) * double(row.partAhead),
                           behind = stepTo(inElement(row.behind)) * double(row.partBehind);
            const TripletD mean = (ahead + behind) / 2.;
            const double all = change.dot(change), told = all > 0 ? std::clamp(2 * mean.dot(change) / all, 0., 1.) : 0;
            change -= (change * told + mean * (1 - told)) * findKink(ahead, behind, steepest);
        }
        const double length = change.length();
        if (!(length > 0))
            return {};
        const TripletD direction = change / length;
        double most = addUp(getBefore(way)).dot(direction) * steepest;
        for (const int element : around.elements)
            most = std::max(most, stepTo(inElement(element)).dot(direction));
        for (const int node : getNodes(way))
            most = std::max(most, stepTo(atNode(node)).dot(direction));
        return change * std::clamp(most / length, 0., 1.);
    }

  protected:
    struct Around {
        std::span<const int> elements;
        std::span<const float> weights; // add up to 0
    };
    virtual Around getAround(size_t way) const = 0;
    // The next elements in the row along which a way leads, and the parts of the steps to them that are on it. None at the
    // ends of rows.
    struct Row {
        int ahead = -1, behind = -1;
        float partAhead = 0, partBehind = 0; // the latter lies below 0
    };
    virtual Row getRow(size_t way) const = 0;
    virtual std::span<const int> getNodes(size_t way) const = 0; // of the element itself
    // Where a way leads out through an opening, no elements lie ahead: there a quantity goes on changing as it does on
    // the same way among the elements behind. Empty elsewhere.
    virtual Around getBefore(size_t way) const = 0;

  private:
    // The part of the mean of two changes that is too much, as one is far smaller than the other, or leads back.
    static double findKink(const TripletD& one, const TripletD& other, double steepest) {
        const TripletD mean = (one + other) / 2.;
        const double square = mean.dot(mean), least = std::min(one.dot(mean), other.dot(mean)) * steepest;
        return square > 0 ? 1 - std::clamp(least / square, 0., 1.) : 0;
    }
};

} // namespace yol
