#pragma once

#include "yol/ZAQCore/BackCompatibilityFunctor.h"

namespace yol {

// Brings texts of older releases to the current language. A text of the current release passes unchanged, and so does
// one that doesn't say its release. Older ones cannot be converted yet: yol::zaq::invalid names their release.
class PostBackCompatibilityFunctor : public BackCompatibilityFunctor {
  protected:
    void componentBackCompatibilityChanges(Names& lines, bool flag) override;
};

} // namespace yol
