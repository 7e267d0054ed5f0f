#pragma once

#include "yol/ZAQCore/ReadSessionExecutor.h"

namespace yol {

// > readsession filename=/data/a.cse
//
// Sessions of older releases are converted first. Each object is up to date before the next statement runs. A saved
// state is read as one, into what is there, and without its results.
class PostReadSessionExecutor : public ReadSessionExecutor {
  public:
    using ReadSessionExecutor::ReadSessionExecutor;
    void invoke(const Names& tokens) override;

  protected:
    void processContents(Names& lines, const std::string& file) override;
};

} // namespace yol
