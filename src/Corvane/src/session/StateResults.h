#pragma once

#include <string>

namespace yol {

struct StateText;

// The results files that a state names, and the text that loads them again.
class StateResults {
  public:
    // Looks for the files: where the state says, beside the state file, in the working directory. Warns when it took
    // one from elsewhere. Throws yol::data::invalid when the state names some and none can be found.
    // withoutPlatformCases: those of a hosting platform are not loaded from files.
    static StateResults find(const StateText& state, const std::string& stateFile, bool withoutPlatformCases);

    // yol::data::error when nothing could be loaded.
    void load() const;

  private:
    std::string loadText_;       // empty: the state names no results
    std::string comparisonText_; // settings of the case comparison, once the cases are there
};

} // namespace yol
