#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

namespace yol {

// A float without a value is FLT_MAX.
struct FloatUtilities {
    // False for FLT_MAX, -FLT_MAX, infinities and NaN.
    static bool isValidFloat(float value) { return std::fabs(value) < FLT_MAX; }

    // The range of the valid values; false when there are none, and then min and max keep their values.
    template <class List>
    static bool getMinMax(const List& values, float& min, float& max) {
        bool found = false;
        const auto count = values.size();
        for (decltype(values.size()) i = 0; i < count; ++i) {
            const float value = values[i];
            if (!isValidFloat(value))
                continue;
            min = found && min < value ? min : value;
            max = found && max > value ? max : value;
            found = true;
        }
        return found;
    }

    // How far apart the same time may lie in two runs: solvers add up their steps, and some programs have seven digits
    // only. Late in a run that alone would be many steps, so it is never more than a hundredth of the shortest one.
    template <class List>
    static double findRoundingOfTimes(const List& times) {
        constexpr double ofSums = 1e-12; // a run may end with a step of nothing else
        double largest = 0, shortest = INFINITY, before = INFINITY;
        for (const double time : times) {
            if (!(std::fabs(time) < FLT_MAX))
                continue;
            largest = std::max(largest, std::fabs(time));
            if (const double step = std::fabs(time - before); step > ofSums * largest)
                shortest = std::min(shortest, step);
            before = time;
        }
        return std::min(1e-6 * largest, 0.01 * shortest);
    }

    // min, min + d, ... with d = (max - min) / count: max itself is left out, as in the phases of a period.
    static std::vector<double> getUniformValuesInRange(int count, double min, double max) {
        std::vector<double> values;
        for (int i = 0; i < count; ++i)
            values.push_back(min + (max - min) * i / count);
        return values;
    }
};

} // namespace yol
