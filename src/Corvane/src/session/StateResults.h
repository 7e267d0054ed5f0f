#pragma once

#include "Corvane/src/session/MonitoredCase.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <map>
#include <string>
#include <vector>

namespace yol {

struct ObjectBlock;
struct StateText;

// The files that a state names, and the text that loads its results again.
class StateResults {
  public:
    // Looks where the state says, beside the state file and in its folders, in the working directory. Empty when there
    // is none.
    static std::string locateFile(const std::string& recorded, const std::string& stateFile);
    // Warns when it took one from elsewhere.
    static std::string findFile(const std::string& recorded, const std::string& stateFile, bool isResults = true);
    // A folder that was copied keeps the names of the files in the old one, which a state takes as long as they are
    // there. Warns of each that has a namesake where the copy would have it, unless the state means both.
    static void warnOfNamesakes(const Names& files, const std::string& stateFile);
    // The same for what its objects read: surfaces, charts, pictures. What is nowhere keeps its name.
    static void findInputFiles(std::vector<ObjectBlock>& objects, const std::string& stateFile);
    static bool isInputFile(const std::string& parameter);
    // Of a case's "Current Results File" and "Current Case Name" the one to load: converted files are converted again.
    static std::string chooseFile(const std::string& resultsFile, const std::string& source);

    // Throws yol::data::invalid when the state names files and none can be found.
    // withoutPlatformCases: those of a hosting platform are not loaded from files, and only get their timesteps.
    static StateResults find(const StateText& state, const std::string& stateFile, bool withoutPlatformCases);

    // yol::data::error when nothing could be loaded.
    void load() const;

  private:
    std::map<std::string, int> platformTimesteps_;          // by the platform's names for its cases
    std::map<std::string, MonitoredCase::Before> followed_; // by case, of those whose solver is still running
    std::string loadText_;                                  // empty: the state names no results
    std::string activeCase_;
    std::map<int, std::string> baseUnits_; // in which the state's numbers count that tell no units
    std::string comparisonText_;           // settings of the case comparison, once the cases are there
};

} // namespace yol
