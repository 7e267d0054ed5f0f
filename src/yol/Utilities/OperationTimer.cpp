/*
 * Reports a step's duration when its timer is destroyed; the setting object is made once, when the
 * first timer ends.
 */
#include "yol/Utilities/OperationTimer.h"

#include "yol/Utilities/BoolFromEnvironment.h"

#include <cstdio>

namespace yol {

OperationTimer::~OperationTimer() {
    static const BoolFromEnvironment shown("YOL_TIMING");
    if (shown)
        std::fprintf(stderr, "%s: %.3f s\n", name_,
                     std::chrono::duration<double>(std::chrono::steady_clock::now() - begin_).count());
}

} // namespace yol
