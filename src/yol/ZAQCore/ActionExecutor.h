#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Runs the actions of one or several words.
struct IActionExecutor {
    virtual ~IActionExecutor() = default;
    virtual void processAndInvoke(const std::string& line) = 0; // the line without its ">"
    // True when the action only edits objects: what is pending then needs no update before it.
    virtual bool onlyEdits() const { return false; }
};

// An executor that gets its action cut into tokens: the word as written, then the rest of the line cut at commas.
// Commas in double quotes don't cut; "\," stands for a comma. Tokens are trimmed.
class ActionExecutor : public IActionExecutor {
  public:
    void processAndInvoke(const std::string& line) override { invoke(splitAction(line)); }
    virtual void invoke(const Names& tokens) = 0;

    static Names splitAction(const std::string& line);
};

} // namespace yol
