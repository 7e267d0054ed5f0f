#pragma once

#include "yol/DataHandling/Triplet.h"

#include <limits>

namespace yol {

// One of those that stand one after the other: scalars as the first component. Not a number: it isn't known.
template <class Floats>
TripletD valueAt(const Floats& values, size_t i, size_t components) {
    TripletD value;
    for (size_t c = 0; c < components; ++c)
        value[c] = isDefined(values[i * components + c]) ? double(values[i * components + c])
                                                         : std::numeric_limits<double>::quiet_NaN();
    return value;
}

} // namespace yol
