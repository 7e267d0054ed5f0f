#pragma once

#include "yol/ZAQCore/ZAQFileReadExecutor.h"

namespace yol {

class SessionUpdateStrategy;

// > readsession filename=/data/a.cse
//
// Runs a recorded session statement by statement, as if the user typed it. The first error ends it and is told with
// file and line; what was done before stays.
class ReadSessionExecutor : public ZAQFileReadExecutor {
  public:
    explicit ReadSessionExecutor(SessionUpdateStrategy* strategy = nullptr, bool flag = false); // not owned

  protected:
    void processContents(Names& lines, const std::string& file) override;

  private:
    void runStatement(const std::string& statement);

    SessionUpdateStrategy* strategy_;
};

} // namespace yol
