#pragma once

#include "yol/TROVIO/GuiInformationObserver.h"
#include "yol/TROVIO/GuiInformationReader.h"

namespace yol {

// What the solver in a run directory says about the end of its run.
class SolutionRunInfo : private GuiInformationObserver {
  public:
    explicit SolutionRunInfo(const std::string& runDirectory);
    SolutionRunInfo(const SolutionRunInfo&) = delete;
    SolutionRunInfo& operator=(const SolutionRunInfo&) = delete;

    bool update(); // reads what is new. True when the run has stopped, or has taken its files away

    bool hasFailed() const { return hasFailed_; }
    // Where the final results will be, the best place first: beside the run directory, also when the solver sees
    // that under another path.
    std::vector<std::string> getFinalResultsCandidates() const;

  private:
    void linesRead(const std::string&, int) override {}
    void runIdentifierChanged(const std::string&, const std::string& identifier) override;
    void runInformationChanged(const std::string&, const std::array<std::string, 5>&) override {}
    void runStatusChanged(const std::string&, const std::array<std::string, 3>& record) override;
    void runAborted(const std::string&) override { hasFailed_ = true; }

    std::string runDirectory_;
    GuiInformationReader reader_;
    std::string runIdentifier_;
    std::string resultsFile_;
    bool hasFailed_ = false;
};

} // namespace yol
