/*
 * Tells how the bend of a field goes on towards a side, and how far a slope given at that side
 * falls short of it. The constructor fits the field along the flow, takes velocity times slope as
 * what the flow brings to a place, fits that too and sets a trust from 0 to 1. findDifference then
 * scales the bend by what is brought on the way to the side. If the constructor returns early, the
 * trust stays 0 and so does the difference.
 */
#include "Corvane/src/variables/FlowBend.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

namespace yol {

namespace {

// Along a flow a field changes in another way in each layer.
class AlongFlow {
  public:
    AlongFlow(std::span<const FlowBend::Place> places, const TripletD& layer) : depth_(layer * (1 / layer.dot(layer))) {
        for (const auto& [value, velocity] : places)
            along_ += TripletD(velocity);
        // Takes out the flow's part through the layers, so that along_ lies in them.
        // offset.dot(depth_) counts layers: for `layer` itself it is 1.
        along_ -= layer * along_.dot(depth_);
        along_.normalize();
        double longest = 0;
        for (const auto& [value, velocity] : places)
            longest = std::max(longest, std::abs(value.offset.dot(along_)));
        along_ *= 1 / std::max(longest, DBL_MIN);
        thread_local std::vector<ValueAt> values;
        thread_local std::vector<std::array<double, 2>> more;
        values.clear();
        more.clear();
        for (const auto& [value, velocity] : places) {
            values.push_back(value);
            const double depth = value.offset.dot(depth_);
            more.push_back({value.offset.dot(along_) * depth * depth, 0});
        }
        std::array<double, 2> shares{};
        field_ = fitQuadratic(values, more, shares);
        share_ = shares[0];
    }

    TripletD slopeAt(const TripletD& offset) const {
        const double depth = offset.dot(depth_), along = offset.dot(along_);
        // The gradient of share_ * along * depth², the term that the constructor fits beside the
        // quadratic; both must change together.
        return field_.slopeAt(offset) + (along_ * depth + depth_ * (2 * along)) * (depth * share_);
    }

  private:
    TripletD depth_, along_; // per length
    Quadratic field_;
    double share_ = 0;
};

// As at an opening, where the field needn't go on.
bool leadsAcross(std::span<const FlowBend::Place> places, const TripletD& layer) {
    constexpr double steep = 0.5;
    TripletD flow;
    for (const auto& [value, velocity] : places)
        flow += TripletD(velocity);
    return std::abs(flow.dot(layer)) > steep * flow.length() * layer.length();
}

// How far two numbers agree.
double findTrust(double one, double other) {
    constexpr double alike = 0.06, unlike = 0.16;
    const double off = std::abs(one - other) / std::max(std::abs(one), std::abs(other));
    // 1 and 0.9 are off by 0.1, which gives a trust of 0.6. Two zeros give not a number, which
    // fails the comparison and so gives 0.
    return off < unlike ? std::min((unlike - off) / (unlike - alike), 1.) : 0;
}

} // namespace

FlowBend::FlowBend(const BentField& field, std::span<const Place> places, const TripletD& layer, double bendInside)
    : slope_(field.slope()), layer_(layer) {
    constexpr double rounding = 1e-4; // of a flow across the slope
    if (leadsAcross(places, layer))
        return;
    const double square = layer.dot(layer);
    const AlongFlow alongFlow(places, layer);
    thread_local std::vector<ValueAt> brought;
    brought.clear();
    double deepest = 0; // of the layers that the field comes from
    double most = 0;
    for (const auto& [value, velocity] : places) {
        const TripletD slope = alongFlow.slopeAt(value.offset), speed(velocity);
        const double change = speed.dot(slope);
        const bool isRounding = std::abs(change) < rounding * speed.length() * slope.length();
        brought.push_back({value.offset, isRounding ? 0 : change});
        most = std::max(most, std::abs(brought.back().value));
        deepest = std::max(deepest, value.offset.dot(layer) / square);
    }
    brought_ = fitQuadratic(brought);
    // Past this check the value at half a layer isn't 0, so it can be divided by here and in
    // findDifference.
    if (std::abs(brought_.valueAt(layer * 0.5)) <= rounding * most) // it brings here what it takes beside, as a swirl
        return;
    const double across = (field.slopeAt(layer) - field.slope()).dot(layer) / square;
    trust_ = findTrust(brought_.valueAt(layer * deepest) / brought_.valueAt(layer * 0.5),
                       1 + (bendInside - 1) * across / field.bendAllAround());
}

double FlowBend::findDifference(const BentField& field, const TripletD& way, const TripletD& slope) const {
    constexpr double most = 4, least = 0.2; // of a layer
    const double depth = way.dot(layer_) / layer_.dot(layer_);
    if (trust_ == 0 || depth > -least)
        return 0;
    // At depth -1 with a part of 0.5, depth * (part - 1) adds half the bend; a part of 1 adds
    // nothing.
    const double part = std::clamp(brought_.valueAt(layer_ * (depth / 2)) / brought_.valueAt(layer_ * 0.5), 0., most);
    const TripletD expected =
        slope_ + field.slopeAt(way) - field.slope() + layer_ * (depth * (part - 1) * field.bendAllAround());
    return trust_ * (expected - slope).dot(layer_) / layer_.dot(layer_);
}

} // namespace yol
