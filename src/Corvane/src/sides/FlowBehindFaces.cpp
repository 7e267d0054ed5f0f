#include "Corvane/src/sides/FlowBehindFaces.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace yol {

double findStepOfDensity(const TripletD& own, const RowsBehindFaces::Change& density) {
    const double steepest = findSteepest(density.inRow);
    return steepest > 0 ? steepest / own.length() : 0;
}

static TripletD toTriplet(double value) {
    return TripletD(value, 0, 0);
}
static TripletD toTriplet(const TripletD& value) {
    return value;
}

template <class F>
RowsBehindFaces::Change FlowBehindFaces::findChange(size_t i, const QuantityKind& kind, const F& getValue) const {
    const auto get = [&](const FlowFactors& there, size_t k) { return toTriplet(getValue(there, k)); };
    return rows.findChange(i, get(own, i), kind, [&](size_t step, size_t k) { return get(tellers[step], k); });
}

// Of what passes the face: a swirl has nothing to do with that.
static double findErrorAlong(const TripletD& way, const RowsBehindFaces::Change& change) {
    RowChanges along;
    std::ranges::transform(change.inRow, along.begin(),
                           [&](const TripletD& each) { return TripletD(each.dot(way), 0, 0); });
    return findErrorInRow(along, along.size());
}

// Where the density has a front, what changes more evenly tells: the flow does through a flame or a shock that stands
// there, and the velocity where a liquid ends a few cells away. What is made of an amount goes no further than that,
// either: a crest of the flow may be the end of a bubble.
template <class F>
TripletD FlowBehindFaces::compareFlow(size_t i, double densityOnFace, const F& getDensity) const {
    const auto getVelocity = std::mem_fn(&FlowFactors::getVelocity);
    const auto getFlow = [&](const FlowFactors& there, size_t k) {
        return there.getVelocity(k) * getDensity(there, k);
    };
    const Change density = findChange(i, {}, getDensity), velocity = findChange(i, velocityKinds[i], getVelocity);
    const double step = findStepOfDensity(TripletD(getDensity(own, i), 0, 0), density);
    const Change flow = findChange(i, {.isFlow = true, .stepOfDensity = step}, getFlow),
                 besideFront = findChange(i, {.isFlow = true, .lowest = 0}, getFlow);
    const TripletD way(rows.getWay(i)), ownVelocity = own.getVelocity(i);
    const double ofVelocity = findErrorAlong(way, velocity) * getDensity(own, i),
                 ofDensity = density.error * std::abs(ownVelocity.dot(way)),
                 share = findShareOfFlow(std::min(ofVelocity, ofDensity), findErrorAlong(way, flow)),
                 smoothness = findSmoothness(density.inRow);
    const TripletD product = (ownVelocity + velocity.further) * densityOnFace, more = getFlow(own, i) - product;
    return (more + flow.further) * smoothness + (more + besideFront.further) * (share * (1 - smoothness));
}

TripletD FlowBehindFaces::compare(size_t i, double share) const {
    const auto getDensity = std::mem_fn(&FlowFactors::getDensity), getFraction = std::mem_fn(&FlowFactors::getFraction);
    const double density = own.getDensity(i) + findChange(i, densityKind, getDensity).further[0],
                 fraction = own.getFraction(i) + findChange(i, fractionKind, getFraction).further[0];
    const TripletD more = compareFlow(i, density * fraction, [](const FlowFactors& there, size_t k) {
        return there.getDensity(k) * there.getFraction(k);
    });
    if (!(share < 1))
        return more;
    return more * share + compareFlow(i, density, getDensity) * (own.getFraction(i) * (1 - share));
}

} // namespace yol
