#include "yol/Error/Shortfalls.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"

#include <algorithm>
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
    unsigned toleratedErrors = 0;
};

State& state() {
    static State only;
    return only;
}

} // namespace

void report(const ErrorMsg& warning) noexcept {
    {
        const std::lock_guard lock(state().mutex);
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
        isReason ? report(warning) : ErrorReporter::instance().reportError(warning);
}

void setWindow(bool isThere) {
    state().hasWindow = isThere;
}

void setBatchRun(bool isOn) {
    const std::lock_guard lock(state().mutex);
    state().isBatchRun = isOn;
}

void tolerate() {
    std::vector<ErrorMsg> open;
    {
        const std::lock_guard lock(state().mutex);
        open.swap(state().open);
    }
    for (const ErrorMsg& warning : open)
        ErrorReporter::instance().reportError(warning);
    const std::lock_guard lock(state().mutex);
    state().toleratedErrors = ErrorReporter::instance().getErrorCount();
}

void requireNone() {
    std::vector<ErrorMsg> open;
    bool hasFailed = false;
    {
        const std::lock_guard lock(state().mutex);
        hasFailed = state().isBatchRun && ErrorReporter::instance().getErrorCount() > state().toleratedErrors;
        if (!state().open.empty()) {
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
