#pragma once

#include "yol/UserInterface/InfoQueryHandler.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <functional>

namespace yol {

// Answers the named questions of the GUI: "transient info, Case duct". The name ends at the first comma.
// Truth values are "true" and "false", lists of names are joined by ",".
class IQHCorvane : public InfoQueryHandler {
  public:
    using QueryFunction = std::function<std::string(const std::string& argument)>;
    // yol::internal::error for a name that has a function already.
    static void registerQueryFunction(const std::string& name, QueryFunction function);
    static void clearQueryFunctions();

    std::string answerQuery(const std::string& query) override;

    // --- For the functions
    static Names splitArguments(const std::string& argument); // at commas; "\," stands for one
    static std::string truth(bool value) { return value ? "true" : "false"; }
};

} // namespace yol
