#pragma once

#include "yol/Error/ProgressReporting.h"
#include "yol/Error/ProgressTracker.h"

namespace yol {

// While it lives, a user stops the work when it has looked for that so many times.
struct Stop : ProgressAbortMode {
    explicit Stop(int looks) : left(looks) { ProgressTracker::setUser(nullptr, this); }
    ~Stop() override { ProgressTracker::setUser(nullptr, nullptr); }
    Stop(const Stop&) = delete;
    Stop& operator=(const Stop&) = delete;
    bool isAbortRequested() override { return --left < 0; }
    int left;
};

} // namespace yol
