#pragma once

#include <string>

namespace yol {

// Answers the named questions of the GUI ("results file count", "transient info, Case a"). Called on the command thread
// between commands; may run command text. An exception tells the asker why there is no answer.
class InfoQueryHandler {
  public:
    virtual ~InfoQueryHandler() = default;
    virtual std::string answerQuery(const std::string& query) = 0;
};

} // namespace yol
