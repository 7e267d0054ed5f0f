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
    explicit ReadSessionExecutor(SessionUpdateStrategy* strategy = nullptr); // not owned

  protected:
    void processContents(Names& lines, const std::string& file) override;
    // For lines that were converted: sourceLines tells where each stood in the file, from 1.
    void runLines(const Names& lines, const std::string& file, const std::vector<int>& sourceLines);

  private:
    std::string update(const std::string& statement);

    SessionUpdateStrategy* strategy_;
};

} // namespace yol
