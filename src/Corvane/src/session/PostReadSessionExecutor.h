#pragma once

#include "yol/ZAQCore/ReadSessionExecutor.h"

namespace yol {

// > readsession filename=/data/a.cse
//
// Sessions of older releases are converted first. Each object is up to date before the next statement runs.
class PostReadSessionExecutor : public ReadSessionExecutor {
  public:
    using ReadSessionExecutor::ReadSessionExecutor;

  protected:
    void processContents(Names& lines, const std::string& file) override;
};

} // namespace yol
