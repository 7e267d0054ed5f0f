/*
 * Fits a curved surface to places on a side of the mesh and carries its bend over to the layer
 * through the point. The constructor turns the way across until the surface has no slope left, and
 * sets members only once the fit has passed its tests, so that a failed one leaves the layer flat.
 * countByArea() then prepares the sums by which the header's methods weigh depths.
 */
#include "Corvane/src/gradients/LayerBend.h"

#include "Corvane/src/gradients/QuadraticFit.h"

#include <vector>

namespace yol {

LayerBend::LayerBend(std::span<const TripletD> side, const TripletD& about) {
    constexpr size_t fewest = 6; // tell how a surface is bent
    constexpr double steepest = 0.5, faint = 1e-3, off = 1e-2, near = 1e-4;
    if (side.size() < fewest)
        return;
    thread_local std::vector<ValueAt> heights;
    Quadratic bend;
    TripletD across = about;
    double largest = 0, before = 0;
    for (int step = 0;; ++step) { // first as a parabola, and about a way that may be aslant
        // The slope left over from the last fit tilts the way across; in the first round it is
        // zero.
        across -= bend.slope;
        across.normalize();
        heights.clear();
        largest = 0;
        for (const TripletD& place : side) {
            const double height = place.dot(across);
            const TripletD along = place - across * height, turn = bend.slopeAt(along) - bend.slope;
            const double square = turn.dot(turn);
            largest = std::max(largest, square);
            // Turns the drop of a circle into that of a parabola, which the fit can follow. With
            // radius 1 and a turn of 0.6 the drop is 0.2, and 0.2 * (1 + 0.8) / 2 = 0.18 = 0.6² /
            // 2.
            heights.push_back({along, (height - bend.value) * (1 + std::sqrt(std::max(1 - square, 0.))) / 2});
        }
        // Written so that NaN leaves, too.
        if (!(largest < steepest) || std::abs(bend.value) * bend.bend() > steepest)
            return;
        if (step == 5 || (step > 1 && bend.slope.length() < near && std::abs(bend.bend() - before) < near * before))
            break;
        before = bend.bend();
        const double above = bend.value;
        bend = fitQuadratic(heights);
        // The heights were taken from the previous value, so the fit tells only what to add to it.
        bend.value += above;
    }
    if (bend.slope.length() > off)
        return;
    across_ = Triplet(across);
    isBent_ = largest > faint * faint;
    // Towards the point the layers around a bore are bent less, and those in a rod more.
    std::array<TripletD, 3> turns = bend.changes;
    // Solves for the bend at the point by repetition, which closes in because value times bend was
    // limited above. A bend of 1 at a height of 0.5 goes 0.5, 0.75, 0.625 and on to 1 / 1.5.
    for (int step = 0; step < 8; ++step)
        for (TripletD& turn : turns) {
            const size_t i = size_t(&turn - turns.data());
            turn = bend.changes[i] - (bend.slopeAt(turn) - bend.slope) * bend.value;
        }
    std::ranges::transform(turns, turns_.begin(), [](const TripletD& turn) { return Triplet(turn); });
    most_ = static_cast<float>(std::sqrt(size()));
}

double LayerBend::liftOf(std::span<const TripletD> corners) const {
    const double part = 1 / static_cast<double>(corners.size());
    TripletD middle;
    double height = 0;
    for (const TripletD& corner : corners) {
        middle += corner * part;
        height += measure(corner).height * part;
    }
    return measure(middle).height - height;
}

void LayerBend::countByArea() {
    const double sum = turns_[0].x() + turns_[1].y() + turns_[2].z();
    sum_ = static_cast<float>(sum);
    // From the sum and the squares of the two main turns: for 2 and 3 it is (25 - 13) / 2 = 6.
    product_ = static_cast<float>((sum * sum - size()) / 2);
}

} // namespace yol
