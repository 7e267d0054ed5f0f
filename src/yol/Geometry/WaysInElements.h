#pragma once

#include "yol/DataHandling/Triplet.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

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
        const Ahead lies = getAhead(way);
        TripletD change = addUp(around);
        if (lies.next >= 0 && lies.behind >= 0)
            change -= findKink(change, stepTo(inElement(lies.next)) * double(lies.partToNext),
                               stepTo(inElement(lies.behind)) * double(lies.partToBehind));
        const double length = change.length();
        if (!(length > 0))
            return {};
        const TripletD direction = change / length;
        if (lies.isWall)
            return keepSign(own, change);
        const auto [before, beforeThat] = getBefore(way);
        double most = goOn(length, addUp(before).dot(direction), addUp(beforeThat).dot(direction));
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
    virtual std::span<const int> getNodes(size_t way) const = 0; // of the element itself

    // What a way leads to: the next element in a row, with the one behind, and how much of the steps to them is on it.
    struct Ahead {
        int next = -1, behind = -1;
        float partToNext = 0, partToBehind = 0; // the latter lies below 0
        bool isWall = false;
    };
    virtual Ahead getAhead(size_t way) const = 0;
    // Where it leads out through an opening or a joint, a quantity goes on changing as it does on the same way among
    // the elements behind, and before that. Empty elsewhere.
    virtual std::pair<Around, Around> getBefore(size_t way) const = 0;

  private:
    static constexpr double steepest = 2; // beside the change before, or on the other side

    // How far a change may go that nothing lies ahead of. One that gets less on the way ends there, as the foot of a
    // front does.
    static double goOn(double change, double before, double beforeThat) {
        const double most = std::min(steepest * before, steepest * steepest * beforeThat);
        return std::min(most, change * std::clamp((5 - 2 * before / change) / 3, 0., 1.));
    }

    // How much of a change is too much, as that from one side is far smaller than that from the other, or leads back.
    static TripletD findKink(const TripletD& change, const TripletD& fromNext, const TripletD& fromBehind) {
        const TripletD mean = (fromNext + fromBehind) / 2.;
        const double square = mean.dot(mean), all = change.dot(change);
        if (!(square > 0) || !(all > 0))
            return {};
        const double least = std::min(fromNext.dot(mean), fromBehind.dot(mean)) * steepest,
                     told = std::clamp(2 * mean.dot(change) / all, 0., 1.); // by the row alone
        return (change * told + mean * (1 - told)) * (1 - std::clamp(least / square, 0., 1.));
    }

    // Up to a wall it goes on as it comes from the other side, so that the mean in the element stays what it is. What
    // gets less on the way, such as the water in a gas, doesn't get less than nothing.
    static TripletD keepSign(const TripletD& own, const TripletD& change) {
        const TripletD behind = own - change * 2.;
        const double before = own.dot(behind), after = change.dot(behind);
        return before >= 0 && before + after < 0 ? change * (-before / after) : change;
    }
};

} // namespace yol
