#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/VariableData/QuantityKind.h"

#include <array>
#include <cstdint>
#include <limits>

namespace yol {

// The elements before and behind one that meet in whole sides, and a place on the way along them. A side has the value
// that both parts of the row go on to, and the part with the smaller error counts more: so what passes the mouth of a
// branch is what passes the cells in it, and not the mean with those below. Within the element the value follows the
// parabola that meets both sides and has the element's own mean, unless there is a front.
struct RowThroughElement {
    static constexpr size_t reach = 5; // in each direction
    static constexpr int none = -1;
    enum class End : uint8_t { Wall, Joint, Opening };
    template <class T>
    using OfElements = std::array<T, 2 * reach + 1>; // the element itself lies in the middle

    OfElements<int> elements; // none: the row has ended
    OfElements<float> middles{};
    std::array<float, 2> sides{};              // of the element itself: before and behind its middle, which is 0
    std::array<End, 2> ends{};                 // what lies there when no element does
    std::array<float, 2 * reach + 2> widths{}; // at the sides of all elements: roots of the areas
    float place = 0;
    Triplet direction; // of the row

    RowThroughElement() {
        elements.fill(none);
        widths.fill(1);
    }

    // From the middle of the element to the place.
    template <class F>
    TripletD findChange(const TripletD& own, const QuantityKind& kind, F inElement) const {
        OfElements<TripletD> values;
        for (size_t i = 0; i < elements.size(); ++i)
            values[i] = i == reach ? own : elements[i] == none ? TripletD(unknown, 0, 0) : inElement(elements[i]);
        return findChange(values, kind);
    }

    // Whether what flows changes more evenly along the row than the speed does, from 0 to 1: it counts where the
    // density has a front. The flow goes on through a flame or a shock. Where a liquid ends that something draws off,
    // the speed does.
    template <class F, class G>
    double compareEvenness(F densityIn, G velocityIn) const {
        OfElements<TripletD> densities, speeds;
        for (size_t i = 0; i < elements.size(); ++i) {
            const bool isAny = elements[i] != none;
            densities[i] = TripletD(isAny ? densityIn(elements[i]) : unknown, 0, 0);
            speeds[i] = TripletD(isAny ? velocityIn(elements[i]).dot(TripletD(direction)) : unknown, 0, 0);
        }
        return compareEvenness(densities, speeds);
    }

  private:
    static constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
    struct Side;

    static double compareEvenness(const OfElements<TripletD>& densities, const OfElements<TripletD>& speeds);

    TripletD findChange(const OfElements<TripletD>& values, const QuantityKind& kind) const;
    TripletD findChangeAlong(const OfElements<TripletD>& speeds, const QuantityKind& kind) const;
    TripletD findChangeOfPart(const OfElements<TripletD>& values, const QuantityKind& kind) const;
    Side goOn(const OfElements<TripletD>& values, size_t last, int step, double toSide, const QuantityKind& kind) const;
    TripletD findAtSide(const OfElements<TripletD>& values, bool isBehind, const QuantityKind& kind) const;
    TripletD findAtEnd(const OfElements<TripletD>& values, bool isBehind, const TripletD& linear,
                       const QuantityKind& kind) const;
};

} // namespace yol
