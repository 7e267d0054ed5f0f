/*
 * Keeps account of what commands left out, so that a batch run can fail for it. Shortfalls come in
 * through report and reportUnlessShown; in a batch run those passed to report wait in a list until
 * requireNone throws the first or tellOpen shows them as warnings. Doubts are kept apart, as
 * checks that settleDoubts asks after a command and requireNoDoubts at the end. One process-wide
 * state holds both.
 */
#include "yol/Error/Shortfalls.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Failures.h"
#include "yol/Error/UserMsg.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

namespace yol::Shortfalls {

namespace {

struct State {
    std::mutex mutex;
    bool isBatchRun = false;
    bool hasWindow = false;
    std::vector<ErrorMsg> open;
    // The reporter's error count up to which errors no longer end the batch run.
    unsigned toleratedErrors = 0;
    // Never goes back, and repetitions count: the same shortfall three times in a batch run leaves
    // one entry in open, but adds 3 here.
    unsigned count = 0;
    struct Doubt {
        std::function<std::optional<ErrorMsg>()> check;
        std::string place;
    };
    std::map<std::string, Doubt> doubts; // of the command thread
};

State& state() {
    static State only;
    return only;
}

} // namespace

void report(const ErrorMsg& warning) noexcept {
    {
        const std::lock_guard lock(state().mutex);
        ++state().count;
        std::vector<ErrorMsg>& open = state().open;
        if (state().isBatchRun) {
            if (std::ranges::find(open, warning.getMessage(), &ErrorMsg::getMessage) == open.end())
                open.push_back(warning);
            return;
        }
    }
    ErrorReporter::instance().reportError(warning);
}

void reportUnlessShown(const ErrorMsg& warning, bool isReason) noexcept {
    if (!state().hasWindow)
        return isReason ? report(warning) : ErrorReporter::instance().reportError(warning);
    const std::lock_guard lock(state().mutex);
    state().count += isReason ? 1 : 0;
}

void doubt(const std::string& subject, std::function<std::optional<ErrorMsg>()> check) {
    if (!state().hasWindow)
        state().doubts[subject] = {std::move(check), ""};
}

void settleDoubts(const std::string& place) {
    // The loop walks the old map, which exchange has taken out, so doubts that stay can go into
    // the new one meanwhile. They keep the place where they were first found open. Outside a batch
    // run a doubt is told once and dropped.
    for (auto& [subject, doubt] : std::exchange(state().doubts, {}))
        if (const std::optional<ErrorMsg> message = doubt.check(); message && state().isBatchRun)
            state().doubts[subject] = {std::move(doubt.check), doubt.place.empty() ? place : doubt.place};
        else if (message)
            ErrorReporter::instance().reportError(*message);
}

void requireNoDoubts() {
    for (const auto& [subject, doubt] : std::exchange(state().doubts, {}))
        if (const std::optional<ErrorMsg> message = doubt.check())
            throw Error({doubt.place + message->getEnglishMessage(), doubt.place + message->getMessage()},
                        message->getPlace());
}

void forgetDoubts() {
    state().doubts.clear();
}

void setWindow(bool isThere) {
    state().hasWindow = isThere;
}

void setBatchRun(bool isOn) {
    const std::lock_guard lock(state().mutex);
    state().isBatchRun = isOn;
}

bool isBatchRun() {
    const std::lock_guard lock(state().mutex);
    return state().isBatchRun;
}

void tellOpen() {
    std::vector<ErrorMsg> open;
    {
        const std::lock_guard lock(state().mutex);
        open.swap(state().open);
    }
    for (const ErrorMsg& warning : open)
        ErrorReporter::instance().reportError(warning);
}

void tolerate() {
    // Comes before the lock, because tellOpen() locks the same mutex.
    tellOpen();
    const std::lock_guard lock(state().mutex);
    state().toleratedErrors = ErrorReporter::instance().getErrorCount();
}

void requireNone() {
    std::vector<ErrorMsg> open;
    bool hasFailed = false;
    {
        const std::lock_guard lock(state().mutex);
        // Must be read before tolerate() raises the limit: with 2 tolerated and 3 counted it is
        // true now, but false next time unless another error comes.
        hasFailed = state().isBatchRun && ErrorReporter::instance().getErrorCount() > state().toleratedErrors;
        if (!state().open.empty()) {
            // Taken out of the list, so that tolerate() shows the others as warnings but not this
            // one, which is thrown below.
            open.push_back(state().open.front());
            state().open.erase(state().open.begin());
        }
    }
    tolerate();
    for (const ErrorMsg& first : open)
        throw Error(first.getText(), first.getPlace());
    if (hasFailed)
        throw Error(UserMsg("This command has failed, so the batch run ends here."));
}

} // namespace yol::Shortfalls

unsigned yol::countFailures() {
    const std::lock_guard lock(Shortfalls::state().mutex);
    return ErrorReporter::instance().getErrorCount() + Shortfalls::state().count;
}
