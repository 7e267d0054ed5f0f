#include "yol/Error/ErrorMsg.h"

namespace yol {

ErrorMsg::ErrorMsg(std::string className, std::string methodName, MessageText message, int errorType)
    : className_(std::move(className)), methodName_(std::move(methodName)), message_(std::move(message)),
      errorType_(errorType) {}

ErrorMsg::ErrorMsg(const Error& error, int errorType)
    : ErrorMsg(error.getClassName(), error.getMethodName(), {error.getEnglishMessage(), error.getMessage()},
               errorType == errorType::asReported ? error.getErrorType() : errorType) {}

ErrorMsg::ErrorMsg(const Interrupt& interrupt, int errorType)
    : ErrorMsg(interrupt.getClassName(), interrupt.getMethodName(),
               {interrupt.getEnglishMessage(), interrupt.getMessage()},
               errorType == errorType::asReported ? interrupt.getErrorType() : errorType) {}

std::string ErrorMsg::getKeyword() const {
    switch (errorType_) {
    case errorType::severe:
        return "SEVERE";
    case errorType::warning:
        return "WARNING";
    case errorType::information:
        return "INFORMATION";
    case errorType::internal:
        return "INTERNAL";
    default:
        return "ERROR";
    }
}

} // namespace yol
