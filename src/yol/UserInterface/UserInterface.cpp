/*
 * Lets the command thread wait for input and for other threads in one place, and turns the outcome
 * of command text into a result. Other threads leave a job or a flag and write to an event
 * descriptor; waitFor() polls it together with the input and then runs the jobs. execute() runs a
 * text within guard(), looks for errors and shortfalls that were not thrown, and lets
 * commandEnded() lower the abort flag.
 */
#include "yol/UserInterface/UserInterface.h"

#include "yol/Error/describeException.h"
#include "yol/Error/Failures.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/ZAQCore/ChangeJournal.h"
#include "yol/ZAQCore/SessionRecorder.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <chrono>

namespace yol {

// Non-blocking, so that wake() does not hang when the counter is full.
UserInterface::UserInterface() : wakeDescriptor_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    if (wakeDescriptor_ < 0)
        throw resources::outOfMemory(UserMsg("No descriptor is free."));
}

UserInterface::~UserInterface() {
    ::close(wakeDescriptor_);
}

// ---- Waiting, and work from other threads

void UserInterface::wake() {
    const std::uint64_t one = 1;
    [[maybe_unused]] const auto written = ::write(wakeDescriptor_, &one, sizeof one); // full: awake already
}

void UserInterface::post(std::function<void()> job) {
    {
        const std::lock_guard lock(jobsLock_);
        jobs_.push_back(std::move(job));
    }
    // After the job is in the list: an earlier wake could be used up while there is nothing to do,
    // and the job would lie there.
    wake();
}

void UserInterface::requestAbort() {
    abort_ = true;
    wake();
}

void UserInterface::requestQuit() {
    quit_ = true;
    wake();
}

void UserInterface::breakOff() {
    isBrokenOff_ = true;
    abort_ = true;
    requestQuit();
}

void UserInterface::runJobs() {
    std::vector<std::function<void()>> jobs;
    {
        const std::lock_guard lock(jobsLock_);
        // The jobs run without the lock, so one of them may call post() itself; the new job waits
        // for the next round.
        jobs.swap(jobs_);
    }
    if (jobs.empty())
        return;
    ownWork(true);
    for (const auto& job : jobs) {
        const std::shared_ptr<void> scope = scopeHook_ ? scopeHook_("") : nullptr;
        // A job that throws is reported and does not keep the others from running.
        guard(job);
    }
    objectsChanged(); // what a job changes outside a text is in no journal
    // During sleep() a command is still running, and commandEnded() would clear an abort that is
    // meant for it.
    if (!isSleeping_)
        commandEnded();
    ownWork(false);
}

bool UserInterface::waitFor(int descriptor, int milliseconds) {
    pollfd waited[] = {{wakeDescriptor_, POLLIN, 0}, {descriptor, POLLIN, 0}};
    ::poll(waited, 2, milliseconds); // poll leaves out negative descriptors; a signal ends it early
    // Reading sets the counter back to zero, so several wakes count as one and the next poll can
    // sleep. It comes before runJobs(), so that a job posted meanwhile wakes the thread again.
    if (waited[0].revents) {
        std::uint64_t count = 0;
        [[maybe_unused]] const auto taken = ::read(wakeDescriptor_, &count, sizeof count);
    }
    runJobs();
    // Not just POLLIN: a hang-up or an error also counts as ready, and the caller meets it when it
    // reads.
    return waited[1].revents != 0;
}

void UserInterface::sleep(int milliseconds) {
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::milliseconds(milliseconds);
    for (auto now = Clock::now(); now < end; now = Clock::now()) {
        if (isAbortRequested())
            throw Interrupt();
        const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - now);
        const bool wasSleeping = std::exchange(isSleeping_, true);
        // A wake ends this early, and the loop computes the rest anew. The cast cuts off
        // fractions: with 0.4 ms left it gives 0, and without the 1 the loop would spin.
        waitFor(-1, static_cast<int>(left.count()) + 1);
        // A job that runs in waitFor() may sleep too; the flag must stay set for the outer sleep.
        isSleeping_ = wasSleeping;
    }
}

// ---- Running commands

UserInterface::Result UserInterface::guard(const std::function<void()>& work) {
    const WarningsOnce warningsOnce;
    try {
        work();
        return Result::ok;
    } catch (const Interrupt& interrupt) {
        ErrorReporter::instance().reportError(interrupt);
        return Result::interrupted;
    } catch (const Error& error) {
        ErrorReporter::instance().reportError(error);
    } catch (const std::exception& error) {
        ErrorReporter::instance().reportError(ErrorMsg(describeException(error), errorType::severe));
    } catch (...) {
        ErrorReporter::instance().reportError(
            ErrorMsg(UserMsg("The command failed for an unknown reason."), errorType::severe));
    }
    return Result::failed;
}

UserInterface::Result UserInterface::execute(const std::string& zaq, std::optional<ZAQInterface::Step> step) {
    if (isBrokenOff_)
        return Result::interrupted;
    const WarningsOnce warningsOnce;
    Shortfalls::tolerate();
    const unsigned errorsBefore = ErrorReporter::instance().getErrorCount();
    const unsigned failuresBefore = countFailures();
    const std::shared_ptr<void> scope = scopeHook_ ? scopeHook_(zaq) : nullptr;
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    Result result = guard([&] {
        try {
            step ? ZAQInterface::instance()->runUserText(zaq, *step) : core.processZAQ(zaq, zaqUpdateNormal);
        } catch (const Error& error) {
            // The place goes before both the English and the shown text, and the error is thrown
            // again for guard() to report.
            const std::string place = placeOfError(core.getErrorLine()) + core.getErrorPrefix(error.getMessage());
            const MessageText text(place + error.getEnglishMessage(), place + error.getMessage());
            throw Error(text, error.getErrorType(), error.getPlace());
        }
    });
    // An error that was reported but not thrown leaves guard() at ok. The count reveals it: 3
    // before and 4 after means failed.
    if (result == Result::ok && ErrorReporter::instance().getErrorCount() > errorsBefore)
        result = Result::failed;
    else if (result == Result::ok)
        result = guard([] { Shortfalls::requireNone(); });
    if (step && (result == Result::failed || countFailures() > failuresBefore))
        SessionRecorder::instance()->markFailure();
    guard([] { Shortfalls::settleDoubts(""); });
    // Asked whatever the result is, as a text that failed may have changed objects before.
    if (ChangeJournal::instance().size() > 0)
        objectsChanged();
    commandEnded();
    return result;
}

void UserInterface::commandEnded() {
    // Not simply false: after breakOff() the abort outlasts the command.
    abort_ = isBrokenOff_.load();
}

// ---- What an interface may leave as it is

std::string UserInterface::placeOfError(int) const {
    return "";
}
bool UserInterface::interruptReceived(const std::string&) {
    return false;
}
bool UserInterface::isRemoteServerMode() const {
    return false;
}
void UserInterface::reportProgress(int, const std::string&) {}
void UserInterface::reportAnimation(const std::string&) {}

} // namespace yol
