#pragma once

#include "yol/Exception/Exceptions.h"

#include <string>

namespace yol {

// One failure as it is reported to the user.
class ErrorMsg {
  public:
    ErrorMsg(std::string className, std::string methodName, MessageText message, int errorType = errorType::error);
    // Type errorType::asReported keeps the type of the error.
    ErrorMsg(const Error& error, int errorType = errorType::asReported);
    ErrorMsg(const Interrupt& interrupt, int errorType = errorType::asReported);

    const std::string& getMessage() const { return message_.shown; }
    const std::string& getEnglishMessage() const { return message_.english; }
    const std::string& getClassName() const { return className_; }
    const std::string& getMethodName() const { return methodName_; }
    int getErrorType() const { return errorType_; }

    // "SEVERE", "ERROR", "WARNING", "INFORMATION" or "INTERNAL".
    std::string getKeyword() const;

  private:
    std::string className_;
    std::string methodName_;
    MessageText message_;
    int errorType_;
};

} // namespace yol
