/*
 * Turns a code, an origin and a message into a framed text on standard output and a group of
 * entries in the error log. Everything passes through one ErrorManager, whose constructor opens
 * the logs and then publishes the problems left over from the control file, so these come before
 * the first problem of a caller. The range of the code decides the class, and with it the title,
 * the advice and whether the text may be kept off the screen.
 */
#include "gtm_common/support/Errors.h"

#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Program.h"

namespace gtm {

namespace {

const char* problemOf(ErrorCode code) {
    switch (code) {
    case GTM_W_INVALID_INPUT_IGNORED:
        return "Invalid input has been ignored.";
    case GTM_W_INVALID_DATA_IGNORED:
        return "Invalid data has been ignored.";
    case GTM_W_INVALID_RESULT_IGNORED:
        return "Invalid result has been ignored.";
    case GTM_U_UNABLE_TO_OPEN_DATABASE:
        return "Unable to open the requested database.";
    case GTM_U_UNABLE_TO_UPGRADE_DATABASE:
        return "Unable to upgrade the requested database.";
    case GTM_U_UNABLE_TO_READ_DATASET:
        return "Unable to read the requested data set.";
    case GTM_U_UNABLE_TO_WRITE_DATASET:
        return "Unable to write the requested data set.";
    case GTM_U_DATABASE_IS_LOCKED:
        return "Unable to open the requested database because a lock file is present.";
    case GTM_U_INVALID_LENGTH_UNITS:
        return "The supplied name for length units has not been recognised.";
    case GTM_U_INVALID_PORT_NUMBER:
        return "The requested port number is invalid.";
    case GTM_U_INVALID_INPUT:
        return "Invalid input has been encountered.";
    case GTM_U_INVALID_DATA:
        return "Invalid data has been encountered.";
    case GTM_U_INVALID_RESULT:
        return "The requested operation has produced an invalid result.";
    case GTM_U_FILE_DOES_NOT_EXIST:
        return "The requested file does not exist.";
    case GTM_U_UNABLE_TO_IMPORT_MESH:
        return "Unable to import an externally generated mesh.";
    case GTM_U_UNRECOGNISED_NAME:
        return "The supplied region name, or a name in a location string, was not recognised.";
    case GTM_U_UNRESOLVED_NAME:
        return "The supplied region name, or a name in a location string, could not be resolved into primitive "
               "regions.";
    case GTM_U_INVALID_ZAQ:
        return "The supplied ZAQ is not valid.";
    case GTM_U_INVALID_TOPOLOGY:
        return "The topology of the model is not valid for the requested operation.";
    case GTM_U_UNABLE_TO_SPAWN_PROCESS:
        return "Unable to spawn a sub-process.";
    case GTM_I_INTERNAL_ERROR:
        break;
    }
    // Reached by GTM_I_INTERNAL_ERROR and by any value without a case, which can occur since codes
    // are also cast from plain integers. Having no default label lets compilers warn about an
    // enumerator that lacks a text.
    return "The program is unable to continue as an internal error has been encountered.";
}

struct ErrorClass {
    const char* name;
    const char* title;
    const char* advice;
};
constexpr ErrorClass warning{"gtmWarning", "Warning", ""};
constexpr ErrorClass userError{"gtmUserError", "Error", ""};
constexpr ErrorClass internalError{
    "gtmInternalError", "Internal Error",
    "  Please contact customer support with the following information:\n\n  (Details on how to contact customer "
    "support can be found in the User\n  Documentation on the Master Contents page)\n\n  Information for customer "
    "support:\n  ---------------------------------\n"};

// Both bounds are inclusive: 4 is a warning, 10020 a user error and 20006 an internal error. The
// result refers to one of the three constants above, so callers may compare addresses to tell the
// class; returning a copy would break that.
const ErrorClass& classOf(ErrorCode code) {
    return code <= 10000 ? warning : code <= 20000 ? userError : internalError;
}

std::string buildLayout(ErrorCode code, const Origin& origin, const std::string& message) {
    const ErrorClass& kind = classOf(code);
    // The underline is one longer than the title to reach below the colon: "Warning" has 7 letters
    // and gets 8 dashes.
    return format("\n  %s:\n  %s\n%s\n  Program:     %s\n  Subroutine:  %s\n\n  Problem: %s\n\n%s\n\n", kind.title,
                  std::string(std::strlen(kind.title) + 1, '-'), kind.advice, Program::name, origin.routine,
                  problemOf(code), message);
}

// The fuller form for the raw display, with time, version, host and directory, so that a record
// can be understood apart from its run.
std::string rawLayout(ErrorCode code, const Origin& origin, const std::string& message) {
    const std::string rule(80, '-');
    return format("\n%s\n%s: %s\n%s\nProgram:     %s\nSubroutine:  %s\nTime:        %s %s\nVersion:     %s [%s]\n"
                  "Host:        %s\nDirectory:   %s\n%s\n\n%s\n%s\n\n",
                  rule, classOf(code).title, problemOf(code), rule, Program::name, origin.routine, Program::date(),
                  Program::time(), Program::releaseNumber(), Program::buildNumber(), Program::hostName(),
                  Program::currentDirectory(), rule, message, rule);
}

class ErrorManager {
  public:
    static ErrorManager& instance() {
        static ErrorManager manager;
        return manager;
    }

    // Writes up to three log entries tied together by the identity, which counts from 0. isForced
    // is set for problems from the control file and shows them even when warnings are suppressed.
    void publish(ErrorCode code, const Origin& origin, const std::string& message, bool isForced) {
        const int identity = nextIdentity_++;
        log("gtmError_new",
            format("Identity    = %d\nClass       = %s\nProgram     = %s\nFunction    = %s\nFile        = %s\n"
                   "Line number = %d\nError code  = %d\nDescription = %s\nFatal       = %d\nDate        = %s\n"
                   "Time        = %s\n",
                   identity, classOf(code).name, Program::name, origin.routine, sourceFile(origin), origin.place.line(),
                   code, problemOf(code), &classOf(code) == &internalError, Program::date(), Program::time()));
        log("gtmError_addMessage", format("Identity    = %d\nMessage     = \\\n%s", identity, message));
        // Suppression touches the screen alone; a hidden warning still gets its log entries, with
        // Displayed = 0.
        const bool isShown = isForced || showsWarnings_ || &classOf(code) != &warning;
        if (isShown) {
            // Takes nothing unless DisplayErrors was 1 or 2. With 1, standard output receives both
            // layouts.
            rawDisplay_.write(rawLayout(code, origin, message));
            Log("stdout").write(buildLayout(code, origin, message));
        }
        log(isForced ? "gtmError_display" : "gtmError_publish",
            format("Identity    = %d\nDisplayed   = %d\n", identity, isShown));
    }

  private:
    // The presence of GTM_SUPPRESS_WARNINGS counts, not its value, so setting it to 0 suppresses
    // warnings too.
    ErrorManager() : showsWarnings_(!Program::isSet("GTM_SUPPRESS_WARNINGS")) {
        // Asking for the control first also completes the debug manager before
        // readEnvironmentVariable below constructs a Routine.
        const DebugControl& control = debugControl();
        if (control.displayErrors == 1 || control.displayErrors == 2)
            rawDisplay_ = Log(control.displayErrors == 1 ? "stdout" : "stderr");
        // A variable that is set wins over the control file's name, even when its value is empty.
        log_ = Log(Program::readEnvironmentVariable("GTM_ERROR_LOG").value_or(control.errorLog));
        logLines(format("Started:        %s %s\n", Program::date(), Program::time()) + Program::identityLines());
        std::string levels;
        // These levels are just written to the log; publish goes by showsWarnings_. Under
        // suppression the line for kind 1 says 0 and the other four say 3.
        for (int kind = 0; kind < 5; ++kind)
            levels += format("m_errorLevel[%d] = %d\n", kind, kind == 1 && !showsWarnings_ ? 0 : 3);
        log("gtmErrorManager_new", levels);
        // Comes last because publish needs the open logs. It is called on this object directly, as
        // instance() can't be entered again before the constructor returns. The codes are plain
        // integers because Debug.h doesn't know ErrorCode.
        for (const auto& [code, message] : control.problems)
            publish(static_cast<ErrorCode>(code), "gtmDebugManager_readControlFile", message, true);
    }

    // Cuts off the directories of the build machine: "/build/src/gtm_common/support/Text.cpp"
    // becomes "gtm_common/support/Text.cpp". The last occurrence counts, and a path without one
    // stays whole.
    static std::string sourceFile(const Origin& origin) {
        const std::string path = origin.place.file_name();
        const size_t start = path.rfind("gtm_common/");
        return start == std::string::npos ? path : path.substr(start);
    }

    void log(const char* routine, const std::string& text) {
        const std::string rule(53, '-');
        logLines(format("%s\n%s\n%s\n%s", rule, routine, rule, text));
    }

    // Each line gets its own date and time, so a message of several lines remains readable line by
    // line in the log.
    void logLines(const std::string& text) {
        if (log_)
            for (const std::string& line : splitLines(text))
                log_.write(format("%s (%s): %s\n", Program::date(), Program::time(), line));
    }

    const bool showsWarnings_;
    Log log_;
    Log rawDisplay_;
    int nextIdentity_ = 0;
};

} // namespace

// Gives the general text for the code. The specific message was published before the throw and
// isn't carried along.
const char* Failure::what() const noexcept {
    return problemOf(code);
}

// Constructing the static object does the work, so a second call has no effect.
void startErrorManager() {
    ErrorManager::instance();
}

void publishText(ErrorCode code, const Origin& origin, const std::string& message) {
    ErrorManager::instance().publish(code, origin, message, false);
}

} // namespace gtm
