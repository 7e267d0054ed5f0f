#pragma once

#include "yol/Error/ProgressReporting.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

// parallelFor for long work: ends with yol::Interrupt before the next block once the user has asked to stop. What it
// fills is then half done, so it must be something that nobody else has yet.
template <class F>
void stoppableFor(size_t n, size_t grain, F fn) {
    parallelFor(n, grain, [&fn, isShort = n <= grain](size_t begin, size_t end) {
        if (!isShort)
            throwWhenStopped();
        fn(begin, end);
    });
}

} // namespace yol
