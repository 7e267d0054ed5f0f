#pragma once

#include "yol/Geometry/RowThroughElement.h"
#include "yol/Geometry/StepsOverSides.h"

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
    // there. Along rows of elements these tell it, beside them and where there are none those around do. By them it
    // changes no more than up to one of them or up to the nodes, which know what lies beyond a joint: behind a front
    // there is nothing beyond.
    template <class F, class G>
    TripletD findChange(size_t way, const TripletD& own, const QuantityKind& kind, F inElement, G atNode) const {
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
        const auto changeBeside = [&] {
            const Around around = getAround(way);
            const double share = !kind.isFlow ? 1 : getOverSides().findShare(way, [&](size_t i) {
                return stepTo(inElement(around.elements[i]));
            });
            const TripletD change = addUp(around) * share;
            const double length = change.length();
            if (!(length > 0))
                return TripletD();
            if (leadsToWall(way))
                return kind.isFlow || kind.isAmount() ? keepSign(own, change) : change;
            const TripletD direction = change / length;
            const auto [before, beforeThat] = getBefore(way);
            double most = goOn(length, addUp(before).dot(direction), addUp(beforeThat).dot(direction));
            // To a corner in a wall it may be twice as far as to the middle of the next element.
            const double reach = leadsToCornerInWall(way) ? 2 : 1;
            for (const int element : around.elements)
                most = std::max(most, reach * stepTo(inElement(element)).dot(direction));
            for (const int node : getNodes(way))
                most = std::max(most, stepTo(atNode(node)).dot(direction));
            return change * std::clamp(most / length, 0., 1.);
        };
        const RowThroughElement* const row = getRow(way);
        return changeBeside() + (row ? row->findChange(own, kind, inElement) : TripletD());
    }
    // How much of the step from the way's element to the next one may be a front that begins there.
    template <class F>
    double findShareOfFront(size_t way, int element, int next, F inElement) const {
        const TripletD own = inElement(element);
        const std::span<const int> around = getAround(way).elements;
        return getOverSides().findShareOfFront(way, inElement(next) - own, [&](size_t i) {
            return around[i] == next ? TripletD() : inElement(around[i]) - own;
        });
    }
    // How much a flow changes on a way as one quantity, and not as its density and velocity do: see the rows.
    template <class F, class G>
    double compareEvenness(size_t way, F densityIn, G velocityIn) const {
        const RowThroughElement* const row = getRow(way);
        return row ? row->compareEvenness(densityIn, velocityIn) : 1;
    }

  protected:
    struct Around {
        std::span<const int> elements;
        std::span<const float> weights; // add up to 0
    };
    virtual const RowThroughElement* getRow(size_t way) const = 0; // none where the elements lie in no row
    virtual Around getAround(size_t way) const = 0;                // what tells of the rest of the way
    virtual std::span<const int> getNodes(size_t way) const = 0;   // of the element itself

    virtual const StepsOverSides& getOverSides() const = 0; // of the element of each way, by those that getAround gives
    virtual bool leadsToWall(size_t way) const = 0;         // through a side of the element
    virtual bool leadsToCornerInWall(size_t way) const = 0;
    // Where it leads out through an opening or a joint, a quantity goes on changing as it does on the same way among
    // the elements behind, and before that. Empty elsewhere, and where there is a row.
    virtual std::pair<Around, Around> getBefore(size_t way) const = 0;

  private:
    static constexpr double steepest = 2; // beside the change before, or on the other side

    // How far a change may go that nothing lies ahead of. One that gets less on the way ends there, as the foot of a
    // front does.
    static double goOn(double change, double before, double beforeThat) {
        const double most = std::min(steepest * before, steepest * steepest * beforeThat);
        return std::min(most, change * std::clamp((5 - 2 * before / change) / 3, 0., 1.));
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
