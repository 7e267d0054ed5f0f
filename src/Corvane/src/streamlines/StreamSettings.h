#pragma once

#include "yol/DataHandling/Triplet.h"

#include <optional>

namespace yol {

// How lines are traced, in space and on surfaces.
struct StreamSettings {
    enum class Method { euler, rungeKutta2, rungeKutta4 };
    Method method = Method::rungeKutta2;
    bool isGridRelative = true;
    double tolerance = 0.01; // the error of a step: a part of the element's size, or else a length
    int maximumSegments = 10000;
    double maximumTime = 0;  // 0: no limit
    int maximumPeriods = 20; // periodic crossings; negative: no limit

    double getTolerance(double elementSize) const { return isGridRelative ? tolerance * elementSize : tolerance; }
    bool isOutOfTime(double time) const {
        constexpr double rounding = 1e-12; // of a step that was limited
        return maximumTime != 0 && std::fabs(time) >= maximumTime * (1 - rounding);
    }
    // No farther than to the end of that time.
    double limitStep(double step, double time) const {
        const double left = maximumTime - std::fabs(time);
        return maximumTime != 0 && std::fabs(step) > left ? std::copysign(left, step) : step;
    }
};

// Where one line starts.
struct StreamSeed {
    Triplet position;
    size_t domain = 0; // which of the domains, or of the surfaces
    int number = 0;    // the two lines of a seed have the same
    bool isForward = true;
};

// Where a point is after a time, which may be negative. velocityAt(place) gives an optional velocity; where a stage of
// the method finds none, the point moves straight on. `halfway` gets the velocity there from a method that reads it.
template <class F>
TripletD integrate(StreamSettings::Method method, const TripletD& from, const TripletD& velocity, double time,
                   F velocityAt, std::optional<TripletD>* halfway = nullptr) {
    const TripletD straightOn = from + velocity * time;
    if (method == StreamSettings::Method::euler)
        return straightOn;
    if (method == StreamSettings::Method::rungeKutta2) {
        const std::optional<TripletD> end = velocityAt(straightOn);
        return end ? from + (velocity + *end) * (time / 2) : straightOn;
    }
    const std::optional<TripletD> second = velocityAt(from + velocity * (time / 2));
    const std::optional<TripletD> third = second ? velocityAt(from + *second * (time / 2)) : std::nullopt;
    if (halfway)
        *halfway = third;
    const std::optional<TripletD> fourth = third ? velocityAt(from + *third * time) : std::nullopt;
    return fourth ? from + (velocity + (*second + *third) * 2 + *fourth) * (time / 6) : straightOn;
}

} // namespace yol
