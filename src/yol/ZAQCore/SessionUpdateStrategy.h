#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Repairs statements of old sessions, each immediately before it runs: what it refers to exists by then.
class SessionUpdateStrategy {
  public:
    virtual void startUpdate() = 0;
    virtual Names updateContents(Names lines) = 0; // the lines of one statement
    virtual Names updateAction(std::string first, std::string second, std::string action, Names arguments) = 0;
    virtual bool isUpdateActive() = 0;
    virtual std::string updateText(std::string first, std::string text) = 0;

  protected:
    ~SessionUpdateStrategy() = default;
};

} // namespace yol
