#pragma once

#include <algorithm>
#include <limits>
#include <utility>
#include <vector>

namespace yol {

// Of values with weights: the one up to which this part of all weight lies. Not a number where there are none.
inline double findQuantile(double part, std::vector<std::pair<double, double>> values) {
    std::ranges::sort(values);
    double all = 0, sum = 0;
    for (const auto& [value, weight] : values)
        all += weight;
    for (const auto& [value, weight] : values)
        if ((sum += weight) >= part * all)
            return value;
    return std::numeric_limits<double>::quiet_NaN();
}

} // namespace yol
