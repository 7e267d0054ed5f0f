#include "yol/Error/ProgressTracker.h"

#include "yol/Error/ProgressReporting.h"
#include "yol/Exception/Exceptions.h"

#include <atomic>
#include <mutex>

namespace yol {

namespace {

using namespace std::chrono_literals;

// What the user was told last. All threads report through it.
struct Display {
    std::mutex mutex;
    ProgressReporting* reporting = nullptr;
    int percent = -1;
    std::string text;
    std::chrono::steady_clock::time_point time;
} display;

std::atomic<ProgressAbortMode*> abortModeOfUser = nullptr; // all threads ask it, in their innermost loops

thread_local ProgressTracker* innermost = nullptr;

} // namespace

void ProgressTracker::setUser(ProgressReporting* reporting, ProgressAbortMode* abortMode) {
    const std::lock_guard lock(display.mutex);
    display.reporting = reporting;
    abortModeOfUser = abortMode;
}

ProgressTracker::ProgressTracker(std::string title, bool showSteps)
    : title_(std::move(title)), showSteps_(showSteps), lastLook_(Clock::now()), outer_(innermost) {
    if (outer_ && outer_->current_ < outer_->steps_.size()) {
        begin_ = outer_->reached_;
        // A step of several increments is a loop in which each turn makes a tracker of its own.
        const int increments = outer_->steps_[outer_->current_].increments;
        end_ = std::max(begin_, outer_->position(increments > 1 ? double(outer_->count_ + 1) : 1e300));
    } else if (outer_) {
        begin_ = end_ = outer_->reached_;
    }
    reached_ = begin_;
    innermost = this;
}

ProgressTracker::~ProgressTracker() {
    stop();
    ProgressTracker** link = &innermost; // trackers that somebody owns may end in any order
    while (*link && *link != this)
        link = &(*link)->outer_;
    if (*link)
        *link = outer_;
}

void ProgressTracker::add(const std::string& step, float weight, int increments) {
    const bool running = current_ < steps_.size();
    steps_.push_back({step, weight, increments});
    if (!running)
        current_ = steps_.size();
}

void ProgressTracker::start(const std::string& name, int increments) {
    // Names may repeat (a timestep in each cycle of an animation): the next one of that name is meant.
    const auto isMeant = [&](const Step& step) { return step.name == name; };
    const auto from = current_ < steps_.size() ? steps_.begin() + long(current_) + 1 : steps_.begin();
    auto found = std::find_if(from, steps_.end(), isMeant);
    if (found == steps_.end())
        found = std::find_if(steps_.begin(), steps_.end(), isMeant);
    if (found == steps_.end()) {
        steps_.push_back({name, 1, increments});
        found = steps_.end() - 1;
    }
    if (increments > 0)
        found->increments = increments;
    current_ = size_t(found - steps_.begin());
    count_ = 0;
    stride_ = nextLook_ = 1;
    throwWhenAborted();
    report(showSteps_);
}

// Called often when increments are slow, else only now and then: reading the clock costs more than counting. After a
// few quick ones a slow one may follow.
void ProgressTracker::look() {
    const Clock::time_point now = Clock::now();
    stride_ = now - lastLook_ < 1ms ? std::min({stride_ * 2, 1 + count_ / 64, 256LL}) : 1;
    nextLook_ = count_ + stride_;
    lastLook_ = now;
    throwWhenAborted();
    report(false);
}

static std::atomic<int> uninterruptedWorks{0};

UninterruptedWork::UninterruptedWork() {
    ++uninterruptedWorks;
}
UninterruptedWork::~UninterruptedWork() {
    --uninterruptedWorks;
}

bool isWorkStopped() {
    ProgressAbortMode* const abortMode = abortModeOfUser;
    return uninterruptedWorks == 0 && abortMode && abortMode->isAbortRequested();
}

void throwWhenStopped() {
    if (isWorkStopped())
        throw Interrupt();
}

void ProgressTracker::throwWhenAborted() {
    throwWhenStopped();
}

// Where the operation is after so many increments of the running step.
double ProgressTracker::position(double countInStep) const {
    double before = 0;
    double all = 0;
    for (size_t i = 0; i < steps_.size(); ++i) {
        before += i < current_ ? steps_[i].weight : 0;
        all += steps_[i].weight;
    }
    if (current_ >= steps_.size() || all <= 0)
        return begin_;
    const double part = std::min(1.0, countInStep / std::max(1, steps_[current_].increments));
    return begin_ + (end_ - begin_) * (before + part * steps_[current_].weight) / all;
}

const std::string& ProgressTracker::shownText() const {
    const ProgressTracker* teller = this;
    for (const ProgressTracker* tracker = this; tracker; tracker = tracker->outer_)
        if (tracker->showSteps_)
            teller = tracker; // what happens inside a step that is shown by name doesn't replace that name
    return teller->showSteps_ && teller->current_ < teller->steps_.size() ? teller->steps_[teller->current_].name
                                                                          : teller->title_;
}

void ProgressTracker::report(bool always) {
    reached_ = std::max(reached_, position(double(count_)));
    const ProgressTracker* whole = this;
    while (whole->outer_)
        whole = whole->outer_;
    const bool isKnown = !whole->steps_.empty() || whole->stopped_;
    const int percent = isKnown ? int(100 * std::min(reached_, 1.0) + 1e-9) : ProgressReporting::unknown;

    const std::lock_guard lock(display.mutex);
    if (!display.reporting)
        return;
    const Clock::time_point now = Clock::now();
    if (!always && now - display.time < 100ms)
        return;
    const std::string& text = shownText();
    if (!always && percent == display.percent && text == display.text)
        return;
    display.time = now;
    display.percent = percent;
    display.text = text;
    display.reporting->reportProgress(percent, text);
}

void ProgressTracker::stop() {
    if (stopped_)
        return;
    stopped_ = true;
    reached_ = end_;
    if (outer_)
        outer_->reached_ = std::max(outer_->reached_, reached_);
    try {
        report(!outer_); // the last report of an operation always arrives
    } catch (...) {      // runs in the destructor; the work is done, whoever shows it
    }
}

} // namespace yol
