#pragma once

#include <cstddef>
#include <string>

// Implemented by whatever stands between the engine and its user (console, GUI, hosting platform).
namespace yol {

class ProgressReporting {
  public:
    static constexpr int unknown = -1; // the percentage of work whose end nobody can tell

    virtual ~ProgressReporting() = default;
    virtual void reportProgress(int percent, const std::string& text = "") = 0;
};

class ProgressAbortMode {
  public:
    virtual ~ProgressAbortMode() = default;

    // Has the user asked to stop the running work?
    virtual bool isAbortRequested() = 0;
};

// Has he, and is the running work not the way back to what was before?
bool isWorkStopped();

// For long work without a ProgressTracker: throws yol::Interrupt when he has. From any thread.
void throwWhenStopped();

// The same now and then, in each turn of a loop that may be long.
inline void throwWhenStopped(std::size_t turn) {
    if (turn % (1 << 16) == (1 << 16) - 1)
        throwWhenStopped();
}

} // namespace yol
