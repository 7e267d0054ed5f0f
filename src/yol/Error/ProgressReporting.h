#pragma once

#include <atomic>
#include <string>

// Implemented by whatever stands between the engine and its user (console, GUI, hosting platform).
namespace yol {

class ProgressReporting {
  public:
    virtual ~ProgressReporting() = default;
    virtual void reportProgress(int percent, const std::string& text = "") = 0;
};

class ProgressAbortMode {
  public:
    virtual ~ProgressAbortMode() = default;

    // Has the user asked to stop the running work?
    virtual bool isAbortRequested() = 0;

    // While watching is on the caller asks isAbortRequested() himself and ProgressTracker throws nothing.
    void setAbortWatching(bool on) { watching_ = on; }
    bool isAbortWatching() const { return watching_; }

  private:
    std::atomic<bool> watching_{false};
};

class AnimationProgressReporter {
  public:
    virtual ~AnimationProgressReporter() = default;

    // "status,frame", such as "Forward,12".
    virtual void reportAnimation(const std::string& text) = 0;
};

} // namespace yol
