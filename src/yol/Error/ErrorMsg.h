#pragma once

#include "yol/Exception/Exceptions.h"

#include <string>

namespace yol {

// One failure as it is reported to the user.
class ErrorMsg : public Incident {
  public:
    ErrorMsg(MessageText message, int errorType = errorType::error, const CodePlace& place = CodePlace::current());
    // What was thrown, with its place. Type errorType::asReported keeps its type.
    ErrorMsg(const Incident& thrown, int errorType = errorType::asReported);

    // "SEVERE", "ERROR", "WARNING", "INFORMATION" or "INTERNAL".
    std::string getKeyword() const;
};

} // namespace yol
