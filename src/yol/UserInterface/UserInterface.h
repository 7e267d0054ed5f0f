#pragma once

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressReporting.h"
#include "yol/ZAQCore/ZAQInterface.h"

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace yol {

// How text, questions and interruptions reach the engine, and how it answers. One object lives for the whole run; the
// thread that calls run() is the command thread, on which everything happens.
class UserInterface : public ErrorSinkIF, public ProgressReporting, public ProgressAbortMode {
  public:
    UserInterface();
    ~UserInterface() override;
    UserInterface(const UserInterface&) = delete;
    UserInterface& operator=(const UserInterface&) = delete;

    virtual int run() = 0; // the main loop, until the user quits; returns the program's result

    // --- From any thread
    void post(std::function<void()> job); // runs on the command thread, between commands
    void requestAbort();                  // the running work ends with yol::Interrupt at its next progress step
    void requestQuit();                   // run() returns after the running command
    // The process must end: the running work stops, no further text runs, and run() returns. The GUI is not told that
    // all is well.
    void breakOff();

    // --- Command thread
    enum class Result { ok, failed, interrupted };
    // Runs a text of the engine's own: it enters neither the history nor a recorded session. Reports what goes wrong.
    Result runEngineText(const std::string& zaq) { return execute(zaq, std::nullopt); }
    // What the user has asked for when he started the program: a step like those that follow.
    Result runUserText(const std::string& zaq) { return execute(zaq, ZAQInterface::Step::begins); }
    // Waits and runs posted jobs meanwhile. yol::Interrupt when the user asks to stop.
    void sleep(int milliseconds);
    bool isSleeping() const { return isSleeping_; }

    // Has the user asked to stop this ("AnimationStop", "ChartOperationStop" …)? Holds until the running command ends.
    virtual bool interruptReceived(const std::string& name);
    virtual bool isRemoteServerMode() const; // does the user sit at another machine?
    bool isAbortRequested() override { return abort_; }

    void reportError(const ErrorMsg& message) override = 0;
    void reportProgress(int percent, const std::string& text = "") override;
    virtual void reportAnimation(const std::string& statusAndFrame); // "Forward,12"

    // Called before each text; what it returns lives until the text is done. The engine holds the viewer back this way.
    using ScopeHook = std::function<std::shared_ptr<void>(const std::string& zaq)>;
    void setScopeHook(ScopeHook hook) { scopeHook_ = std::move(hook); }

  protected:
    // The one place that runs commands. Whatever they throw is reported here and never leaves. Without a step, the text
    // is none of the user's.
    Result execute(const std::string& zaq, std::optional<ZAQInterface::Step> step);
    virtual std::string
    placeOfError(int line) const;    // put before the message; line of the text, 0 when none is to blame
    virtual void objectsChanged() {} // after a text that changed something, and after jobs
    virtual void commandEnded();
    virtual void ownWork(bool) {} // jobs of other threads begin (true) and end

    bool isQuitRequested() const { return quit_; }
    bool isBrokenOff() const { return isBrokenOff_; }
    // Waits until the descriptor (-1: none) has something to read, a job is there or the time is over (-1: no end).
    // Runs the jobs. True when there is something to read.
    bool waitFor(int descriptor, int milliseconds);
    void wake();    // from any thread: waitFor() looks around
    void runJobs(); // those that wait; between commands too, which may follow each other without a pause

  private:
    Result guard(const std::function<void()>& work); // reports what the work throws

    std::mutex jobsLock_;
    std::vector<std::function<void()>> jobs_;
    int wakeDescriptor_;
    std::atomic<bool> abort_{false};
    std::atomic<bool> quit_{false};
    std::atomic<bool> isBrokenOff_{false};
    bool isSleeping_ = false;
    ScopeHook scopeHook_;
};

} // namespace yol
