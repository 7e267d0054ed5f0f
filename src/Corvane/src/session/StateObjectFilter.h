#pragma once

#include "Corvane/src/loading/CountedRows.h"
#include "Corvane/src/session/StateText.h"
#include "yol/Utilities/ZAQPath.h"

#include <map>
#include <set>

namespace yol {

class DomainGeometricZAQObject;

// Keeps what of a state can be made with the results that are loaded now. Objects that come with results only take
// settings, those of other results are left out. Which case of the state is which here, StateCases has told.
class StateObjectFilter {
  public:
    explicit StateObjectFilter(bool isAdded); // to what the user has now: his own settings stay

    void apply(StateText& state);

    Names toDelete;                                 // existing objects whose names the state gives to others
    std::map<std::string, std::string> legendPlots; // "Legend Plot" of each DEFAULT LEGEND
    Names paths;                                    // of the objects that stay, in the order of the state
    CountedRows countedRows;                        // as the state has them

  private:
    void matchCases(const StateText& state);
    bool keep(ObjectBlock& block, const ZAQPath& parent); // false: nothing of it stays
    bool isTakenFromState(const ObjectBlock& block, const ZAQPath& path);
    void leaveToResults(ObjectBlock& domain, const DomainGeometricZAQObject& now) const;
    void releaseFromOthers(std::string& cases) const;
    void nameMissingCases(ObjectBlock& picture) const;
    void showAllCases(std::string& ownCases) const;

    const bool isAdded_;
    std::set<std::string> resultsTypes_; // of the objects that come with results files
    Names casesOfState_;
    std::string activeOfState_;
    std::set<std::string> foreignCases_; // of these, not loaded
    std::string caseOfNumbers_;          // the active one, when another is active here or stands beside it
    bool areResultsPresent_ = false;
    bool areResultsOthers_ = false; // none of the state's cases is loaded
};

} // namespace yol
