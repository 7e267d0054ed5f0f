#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Brings the lines of a text from an older release to the current language. The engine derives its own.
class BackCompatibilityFunctor {
  public:
    virtual ~BackCompatibilityFunctor() = default;
    virtual void operator()(Names& lines, bool flag) { componentBackCompatibilityChanges(lines, flag); }

  protected:
    virtual void componentBackCompatibilityChanges(Names& lines, bool flag) = 0;
};

} // namespace yol
