#pragma once

#include "gtm_common/support/Text.h"

#include <exception>
#include <source_location>

// How the converter tells of problems: a record with a code, the routine's name and a message is shown on standard
// output and noted in the error log (GTM_ERROR_LOG). Whoever knows more about a failure catches it and fails again.
namespace gtm {

enum ErrorCode : int {
    GTM_W_INVALID_INPUT_IGNORED = 3,
    GTM_W_INVALID_DATA_IGNORED = 4,
    GTM_W_INVALID_RESULT_IGNORED = 5,
    GTM_U_UNABLE_TO_OPEN_DATABASE = 10003,
    GTM_U_UNABLE_TO_UPGRADE_DATABASE = 10007,
    GTM_U_UNABLE_TO_READ_DATASET = 10009,
    GTM_U_UNABLE_TO_WRITE_DATASET = 10010,
    GTM_U_DATABASE_IS_LOCKED = 10012,
    GTM_U_INVALID_LENGTH_UNITS = 10013,
    GTM_U_INVALID_PORT_NUMBER = 10017,
    GTM_U_INVALID_INPUT = 10020,
    GTM_U_INVALID_DATA = 10021,
    GTM_U_INVALID_RESULT = 10022,
    GTM_U_FILE_DOES_NOT_EXIST = 10026,
    GTM_U_UNABLE_TO_IMPORT_MESH = 10032,
    GTM_U_UNRECOGNISED_NAME = 10039,
    GTM_U_UNRESOLVED_NAME = 10040,
    GTM_U_INVALID_ZAQ = 10041,
    GTM_U_INVALID_TOPOLOGY = 10042,
    GTM_U_UNABLE_TO_SPAWN_PROCESS = 10045,
    GTM_I_INTERNAL_ERROR = 20006,
};

// Where a problem was found; written as the routine's name alone.
struct Origin {
    Origin(const char* routine, std::source_location place = std::source_location::current())
        : routine(routine), place(place) {}
    const char* routine;
    std::source_location place;
};

// An operation has failed, and the user has been told why.
struct Failure : std::exception {
    explicit Failure(ErrorCode code) : code(code) {}
    const char* what() const noexcept override;
    ErrorCode code;
};

// Opens the logs; the first record does it otherwise.
void startErrorManager();

void publishText(ErrorCode code, const Origin& origin, const std::string& message);

// Tells of a problem and goes on. GTM_SUPPRESS_WARNINGS keeps warnings off the screen.
template <class... Args>
void publish(ErrorCode code, const Origin& origin, const char* message, const Args&... arguments) {
    publishText(code, origin, format(message, arguments...));
}

template <class... Args>
[[noreturn]] void fail(ErrorCode code, const Origin& origin, const char* message, const Args&... arguments) {
    publish(code, origin, message, arguments...);
    throw Failure(code);
}

} // namespace gtm
