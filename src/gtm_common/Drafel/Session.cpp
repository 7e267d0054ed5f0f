/*
 * Runs operations and logs them between a start and a stop line, writing an operation's lines only
 * once it has ended. Levels 1 to 3 log successes, 3 also failures, and other levels neither.
 */
#include "gtm_common/Drafel/Session.h"

#include "gtm_common/support/Errors.h"
#include "gtm_common/support/Program.h"

namespace drafel {

using namespace gtm;

Session::Session()
    : file_(Program::readEnvironmentVariable("GTM_SESSION_FILE").value_or(debugControl().sessionLog), true) {
    if (!file_)
        return;
    // Text that is no number leaves the level at 2, and nine digits at most fit an int.
    std::sscanf(Program::readEnvironmentVariable("GTM_SESSION_FILE_LEVEL").value_or("").c_str(), "%9d", &level_);
    file_.write(format("# Session file started: %s %s\n# Application:          %s\n# GTM build:            %s\n"
                       "# Release number:       %s\n# Running on:           %s\n# Running in:           %s\n",
                       Program::date(), Program::time(), Program::name, Program::buildNumber(),
                       Program::releaseNumber(), Program::hostName(), Program::currentDirectory()));
}

Session::~Session() {
    file_.write(format("# Session file stopped: %s %s\n", Program::date(), Program::time()));
}

void Session::call(const Names& lines, const std::function<void()>& operation) const {
    try {
        operation();
    } catch (const Failure&) {
        if (level_ == 3)
            file_.write(joinLines(lines));
        // Logging doesn't swallow the Failure; the caller still has to handle it.
        throw;
    }
    if (level_ >= 1 && level_ <= 3)
        file_.write(joinLines(lines));
}

} // namespace drafel
