#pragma once

#include <algorithm>
#include <limits>
#include <utility>
#include <vector>

namespace yol {

// Of values with weights: the one at which half of all weight is reached. Not a number where there are none.
inline double findMiddle(std::vector<std::pair<double, double>> values) {
    std::ranges::sort(values);
    double all = 0, sum = 0;
    for (const auto& [value, weight] : values)
        all += weight;
    for (const auto& [value, weight] : values)
        if ((sum += weight) >= all / 2)
            return value;
    return std::numeric_limits<double>::quiet_NaN();
}

} // namespace yol
