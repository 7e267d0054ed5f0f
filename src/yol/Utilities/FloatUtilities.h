#pragma once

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

    // min, min + d, ... with d = (max - min) / count: max itself is left out, as in the phases of a period.
    static std::vector<double> getUniformValuesInRange(int count, double min, double max) {
        std::vector<double> values;
        for (int i = 0; i < count; ++i)
            values.push_back(min + (max - min) * i / count);
        return values;
    }
};

} // namespace yol
