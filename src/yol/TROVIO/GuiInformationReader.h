#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace yol {

class GuiInformationObserver;

// Follows the file in which a running solver reports its progress. Call processNewLines now and then: it costs one look
// at the file's size unless the solver has written something.
class GuiInformationReader {
  public:
    // fromStart: report also what stands in the file already.
    GuiInformationReader(bool fromStart, const std::string& runDirectory, const std::string& caseName);

    void addObserver(GuiInformationObserver* observer) { observers_.push_back(observer); } // not owned
    bool isActive() const; // the file is there and can be read
    // Tells the observers of all complete lines written since the last call. True once the run has ended.
    bool processNewLines();

  private:
    void processLine(const std::string& line);

    std::string path_;
    std::string caseName_;
    std::vector<GuiInformationObserver*> observers_;
    uint64_t position_ = 0;
    bool hasEnded_ = false;
};

} // namespace yol
