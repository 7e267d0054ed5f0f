#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Repairs statements of old sessions, each immediately before it runs: what it refers to exists by then.
class SessionUpdateStrategy {
  public:
    virtual Names updateContents(Names lines) = 0; // the lines of one statement

  protected:
    ~SessionUpdateStrategy() = default;
};

} // namespace yol
