#pragma once

#include <chrono>
#include <string>
#include <vector>

namespace yol {

class ProgressAbortMode;
class ProgressReporting;

// While it lives no tracker throws yol::Interrupt: what the user has stopped, or what has failed, is being put back.
class UninterruptedWork {
  public:
    UninterruptedWork();
    ~UninterruptedWork();
    UninterruptedWork(const UninterruptedWork&) = delete;
    UninterruptedWork& operator=(const UninterruptedWork&) = delete;
};

// Shows how far a long operation is, and ends it with yol::Interrupt when the user asks for that.
//
//     ProgressTracker progress(UserMsg("Streamline"), false);
//     progress.add("Seeds", 0.1, 0);
//     progress.add("Lines", 0.9, lineCount);
//     progress.start("Lines");
//     for (...) progress.increment();
//
// A tracker made while a step of another one runs (on the same thread) fills that step. The end of its scope ends it.
class ProgressTracker {
  public:
    // With showSteps the user reads the name of the running step, else the title.
    ProgressTracker(std::string title, bool showSteps);
    ~ProgressTracker();
    ProgressTracker(const ProgressTracker&) = delete;
    ProgressTracker& operator=(const ProgressTracker&) = delete;

    // Weights are relative to each other; they need not add up to 1. Without steps, nobody knows how far it is.
    void add(const std::string& step, float weight, int increments);

    // Begins a step; the one before is complete. Increments above 0 replace the number given to add().
    void start(const std::string& step, int increments = 0);

    // Cheap enough for each face of a mesh. Throws yol::Interrupt when the user has asked to stop.
    void increment() {
        if (++count_ >= nextLook_)
            look();
    }
    void operator++(int) { increment(); }
    void throwWhenAborted(); // for waits, in which there is nothing to count

    // The operation is complete.
    void stop();

    // Where all trackers report to and ask; null for nowhere. Set once by the application.
    static void setUser(ProgressReporting*, ProgressAbortMode*);

  private:
    struct Step {
        std::string name;
        float weight;
        int increments;
    };
    using Clock = std::chrono::steady_clock;

    void look();
    void report(bool always);
    double position(double countInStep) const;
    const std::string& shownText() const;

    std::string title_;
    bool showSteps_;
    bool stopped_ = false;
    std::vector<Step> steps_;
    size_t current_ = 0; // running step; steps_.size() before the first one
    long long count_ = 0;
    long long nextLook_ = 1;
    long long stride_ = 1;
    Clock::time_point lastLook_;
    ProgressTracker* outer_;
    double begin_ = 0, end_ = 1; // the part of the whole operation that this tracker fills
    double reached_ = 0;         // within the whole operation; never goes back
};

} // namespace yol
