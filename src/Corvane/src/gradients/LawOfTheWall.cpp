/*
 * Finds the friction at a wall from the change of velocity between two cells, and from that how
 * the velocity goes on at other depths. findSpeed() inverts the dimensionless curve, the
 * constructor fits its scale by Newton's method, and findPart() reads the fitted curve. Proof
 * compares this with a parabola on cells behind each other and lets the smaller sum of squares
 * decide.
 */
#include "Corvane/src/gradients/LawOfTheWall.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

// The slope is that of the speed by the depth, both without dimension.
struct SpeedInLayer {
    double speed, slope;
};

// Spalding's curve tells the depth by the speed: even beside the wall, and far from it by the logarithm.
SpeedInLayer findSpeed(double depth) {
    constexpr double ofMixing = 0.41, shift = 5, exact = 1e-9;
    const double least = std::exp(-ofMixing * shift);
    // Depth 100 starts at ln(100) / 0.41 + 5 = 16.2, a little above the answer. As the depth grows
    // ever faster with the speed, Newton's steps from above stay above.
    double speed = std::min(depth, std::log(std::max(depth, 1.)) / ofMixing + shift); // never too low
    for (int step = 0;; ++step) {
        const double part = ofMixing * speed, power = std::exp(part), square = part * part / 2,
                     slope = 1 + least * ofMixing * (power - 1 - part - square),
                     off = speed + least * (power - 1 - part - square - square * part / 3) - depth;
        // No absolute value is needed, as `off` comes down to zero from above. Depth 0 ends at
        // once with speed 0 and slope 1.
        if (step == 20 || off <= exact * depth)
            return {speed, 1 / slope};
        speed -= off / slope;
    }
}

} // namespace

LawOfTheWall::LawOfTheWall(double depth, double next, double change, double viscosity) {
    constexpr double exact = 1e-6;
    // `next` has to be deeper than `depth`. Without a change the friction is 0, the loop is
    // skipped, and findPart() gives 0 everywhere.
    double friction = std::sqrt(viscosity * change / (next - depth)); // without eddies
    for (int step = 0; step < 20 && friction > 0; ++step) {
        scale_ = friction / viscosity;
        const auto [here, slopeHere] = findSpeed(depth * scale_);
        const auto [there, slopeThere] = findSpeed(next * scale_);
        first_ = here;
        all_ = there - here;
        // Newton's step for friction * all_ = change. The friction also stretches the depths,
        // hence the second term of the derivative.
        const double more = (change - friction * all_) / (all_ + (next * slopeThere - depth * slopeHere) * scale_);
        if (std::abs(more) <= exact * friction)
            break;
        friction += more;
    }
}

double LawOfTheWall::findPart(double depth) const {
    return all_ > 0 ? (findSpeed(depth * scale_).speed - first_) / all_ : 0;
}

void LawOfTheWall::Proof::add(std::span<const TripletD> velocities, std::span<const double> depths, double viscosity,
                              double weight) {
    // Four cells are needed; fewer add nothing. Written as a sum, the test can't wrap below zero
    // for short lists.
    for (size_t i = 0; i + 3 < velocities.size(); ++i) {
        const TripletD middle = velocities[i + 1] - velocities[i], last = velocities[i + 2] - velocities[i],
                       next = velocities[i + 3] - velocities[i];
        const double toMiddle = depths[i + 1] - depths[i], toLast = depths[i + 2] - depths[i],
                     toNext = depths[i + 3] - depths[i];
        // The law gets the first and third cell, the parabola the second as well. At even
        // distances the parabola gives 3 * (last - middle): for squares of the depth 3 * (4 - 1) =
        // 9, as it should be.
        const TripletD
            offByLaw =
                last * LawOfTheWall(depths[i], depths[i + 2], last.length(), viscosity).findPart(depths[i + 3]) - next,
            offByParabola = (last * ((toNext - toMiddle) / toLast) - middle * ((toNext - toLast) / toMiddle)) *
                                (toNext / (toLast - toMiddle)) -
                            next;
        offByLaw_ += weight * offByLaw.dot(offByLaw);
        offByParabola_ += weight * offByParabola.dot(offByParabola);
    }
}

bool LawOfTheWall::Proof::holds() const {
    constexpr double little = 0.5; // cells that scatter are nearer to it than to a parabola, too
    // The sums are of squares, so half the error is a quarter here: 1 against 5 holds, 1 against 4
    // doesn't. Without any cells it is false.
    return offByLaw_ < little * little * offByParabola_;
}

} // namespace yol
