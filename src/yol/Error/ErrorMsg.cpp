/*
 * Builds the message for a report from a text or from something thrown, and names its severity by
 * a keyword.
 */
#include "yol/Error/ErrorMsg.h"

namespace yol {

ErrorMsg::ErrorMsg(MessageText message, int errorType, const CodePlace& place)
    : Incident(std::move(message), errorType, place) {}

ErrorMsg::ErrorMsg(const Incident& thrown, int errorType)
    : ErrorMsg(thrown.getText(), errorType == errorType::asReported ? thrown.getErrorType() : errorType,
               thrown.getPlace()) {}

std::string ErrorMsg::getKeyword() const {
    switch (getErrorType()) {
    case errorType::severe:
        return "SEVERE";
    case errorType::warning:
        return "WARNING";
    case errorType::information:
        return "INFORMATION";
    case errorType::internal:
        return "INTERNAL";
    // A type without a case of its own reads "ERROR", and ErrorReporter, which goes by the
    // keyword, then counts it.
    default:
        return "ERROR";
    }
}

} // namespace yol
