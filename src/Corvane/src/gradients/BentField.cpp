/*
 * Fits a field by least squares to values at places around a point, then tells its value and slope
 * at offsets from there. Unbent layers need just one quadratic in space. For bent ones a mean
 * slope is taken off, each place is moved by its height to flatten the layers, and two more terms
 * are fitted beside the quadratic. The methods that evaluate the field add these parts up again,
 * so their terms have to match those of the fit.
 */
#include "Corvane/src/gradients/BentField.h"

#include "Corvane/src/gradients/GradientSums.h"

#include <algorithm>
#include <vector>

namespace yol {

namespace {

// Offsets and values count from their means, so that the constant drops out of the fit. If it
// can't be solved, a default slope is returned.
TripletD findMeanSlope(std::span<const ValueAt> places) {
    constexpr double faint = 1e-12;
    const double part = 1 / static_cast<double>(places.size());
    ValueAt mean{};
    for (const ValueAt& place : places) {
        mean.offset += place.offset * part;
        mean.value += place.value * part;
    }
    LinearFit fit;
    for (const ValueAt& place : places)
        fit.add(place.offset - mean.offset, place.value - mean.value);
    fit.hold(faint);
    TripletD slope;
    return fit.solve(slope, 0) ? slope : TripletD();
}

// Halved, what the squares of the depth in space and in flat layers differ by.
double findDifference(double depth, double height) {
    // Depth 3 and height 1 give 2.5, half of 9 - 4. The depth is that in space, with the height
    // not yet taken off.
    return (depth - 0.5 * height) * height;
}

} // namespace

BentField::BentField(std::span<const ValueAt> places, const LayerBend& layers) {
    if (layers.isBent())
        fit(places, layers);
    else
        flat_ = fitQuadratic(places);
}

void BentField::fit(std::span<const ValueAt> places, const LayerBend& layers) {
    constexpr double considerable = 0.2, faint = 1e-3; // beside the squares of the depths
    layers_ = layers;
    mean_ = findMeanSlope(places);
    thread_local std::vector<ValueAt> flattened;
    thread_local std::vector<std::array<double, 2>> more;
    flattened.clear();
    more.clear();
    const double part = 1 / static_cast<double>(places.size());
    const TripletD across = layers_.across();
    double depths = 0, squares = 0, heights = 0, differences = 0;
    for (const ValueAt& place : places) {
        const double height = layers_.heightAt(place.offset, place.lift), inSpace = place.offset.dot(across),
                     depth = inSpace - height;
        flattened.push_back({place.offset - across * height, place.value - mean_.dot(place.offset)});
        more.push_back({height, findDifference(inSpace, height)});
        depths += depth * part;
        squares += depth * depth * part;
        heights += more.back()[0] * more.back()[0] * part;
        differences += more.back()[1] * more.back()[1] * part;
    }
    const double spread = squares - depths * depths;
    // This also catches heights that are all zero, which the scales below would divide by. Both
    // shares then stay 0.
    if (heights <= faint * faint * spread) {
        flat_ = fitQuadratic(flattened);
        return;
    }
    // A faint second column stays below a root mean square of 1: with a spread of 10 and a root of
    // 1 it is halved.
    const std::array<double, 2> scales = {1 / std::sqrt(heights),
                                          1 / std::max(considerable * spread, std::sqrt(differences))};
    for (std::array<double, 2>& one : more)
        one = {one[0] * scales[0], one[1] * scales[1]};
    std::array<double, 2> shares{};
    flat_ = fitQuadratic(flattened, more, shares);
    // The shares were found for scaled columns; times the scales they fit plain heights.
    ofHeight_ = shares[0] * scales[0];
    ofDifference_ = shares[1] * scales[1];
}

TripletD BentField::slopeAt(const TripletD& offset) const {
    if (!layers_.isBent())
        return mean_ + flat_.slopeAt(offset);
    const TripletD across = layers_.across();
    const double height = layers_.heightAt(offset), depth = offset.dot(across) - height;
    const TripletD inFlat = flat_.slopeAt(offset - across * height);
    // The gradient of valueAt() by the chain rule, as the height changes with the offset too. Here
    // `depth` has the height taken off, in valueAt() it hasn't.
    return mean_ + inFlat + across * (ofDifference_ * height) +
           layers_.slopeOfHeight(offset) * (ofHeight_ + ofDifference_ * depth - inFlat.dot(across));
}

TripletD BentField::changeByArea(const TripletD& offset) const {
    if (!layers_.isBent())
        return {};
    const TripletD across = layers_.across(), along = across * offset.dot(across);
    // The factor is that of slopeAt(), without its depth term and with the flat slope at the point
    // itself.
    return layers_.slopeOfHeight(along) * (ofHeight_ - flat_.slope.dot(across));
}

double BentField::valueAt(const TripletD& offset, double lift) const {
    if (!layers_.isBent())
        return mean_.dot(offset) + flat_.valueAt(offset);
    const double height = layers_.heightAt(offset, lift), depth = offset.dot(layers_.across());
    return mean_.dot(offset) + flat_.valueAt(offset - layers_.across() * height) + height * ofHeight_ +
           findDifference(depth, height) * ofDifference_;
}

TripletD BentField::changeAlong(const TripletD& offset) const {
    const TripletD across = layers_.across(), along = offset - across * offset.dot(across);
    return across * (ofDifference_ * layers_.heightAt(along) -
                     0.5 * layers_.turnTo(along).dot(flat_.slopeAt(along) - flat_.slope));
}

} // namespace yol
