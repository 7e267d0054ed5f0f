#pragma once

#include "yol/ZAQCore/ZAQFileReadExecutor.h"

namespace yol {

class SessionUpdateStrategy;

// > readsession filename=/data/a.cse
//
// Runs a recorded session statement by statement, as if the user typed it. The first error ends it and is told with
// file and line; what was done before stays. Only what had failed when it was recorded may fail again.
class ReadSessionExecutor : public ZAQFileReadExecutor {
  public:
    explicit ReadSessionExecutor(SessionUpdateStrategy* strategy = nullptr); // not owned

  protected:
    void processContents(Names& lines, const std::string& file) override;
    // For lines that were converted: sourceLines tells where each stood in the file, from 1.
    void runLines(const Names& lines, const std::string& file, const std::vector<int>& sourceLines);

  private:
    struct Source { // where the lines come from
        std::string file;
        const std::vector<int>& lines;
        bool hasFailures = false; // from when it was recorded: what they have left undone may come up at any later time
        int find(int line) const;
    };
    void runStatements(const std::string& text, const Source& source, bool together = false);
    void runFailedText(const std::string& text, const Source& source);
    void runStep(const std::string& text, const Source& source);
    std::string update(const std::string& statement);

    SessionUpdateStrategy* strategy_;
};

} // namespace yol
