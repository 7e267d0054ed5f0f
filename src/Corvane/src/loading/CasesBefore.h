#pragma once

#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/LoadBackup.h"
#include "yol/ZAQCore/ZAQInterface.h"

#include <optional>

namespace yol {

// The cases that a load changes, as they were before. Those that it makes take over from them; when it fails or is
// stopped, they come back.
class DataReader::CasesBefore {
  public:
    explicit CasesBefore(DataReader& reader) : reader_(reader) {}

    // While nothing has changed yet. The loaded case, when it is there already, or all.
    void take(const std::string& loadedCase, bool all);
    const std::vector<LoadRequest>& getCases() const { return cases_; } // each as a request that loads it again
    Names getNames() const;
    const std::string& getActiveCase() const { return activeCase_; }

    // From here on a failure must be undone. shownTimestep: of a case that stays open, and only shows another.
    void beginChange(std::optional<int> shownTimestep = {});
    void clearUserObjects(bool othersStay); // what a new session begins with is there again
    // What the user has set on the parts of one of them, and his objects that name it.
    void giveBackSettings(const std::string& oldCase, const std::string& newCase) const;
    void shareMachine(const std::string& newCase) const;
    void giveBackEditedExpressions(const std::string& oldCase, const std::string& newCase) const;
    void renameReferences(const std::string& oldCase, const std::string& newCase);

    void bringBack(bool isStopped);             // nothing when that has been done
    void giveBackHistory(bool isStopped) const; // of the user's steps: nothing has changed

  private:
    bool returnToTimestep(); // false: that takes a whole load
    bool bringBackCases();   // false: not all can be read any more
    void bringBackOrder() const;

    DataReader& reader_;
    std::string loadedCase_;
    Names order_; // of all objects
    std::vector<LoadRequest> cases_;
    std::string activeCase_;
    LoadBackup objects_;
    CaseSettings settings_;
    bool isChanging_ = false; // the data interface has changed
    std::optional<int> shownTimestep_;
    std::function<void()> giveBackReferences_ = [] {}; // of the user's objects, to the cases that go
    std::shared_ptr<const ZAQInterface::History> history_;
    std::function<void()> giveBackFrozenCopies_, giveBackOwnCases_;
    std::vector<std::function<void()>> giveBackOthers_; // of the areas above
    std::map<std::string, CaseSettings> unloaded_;
    std::map<std::string, Viewports> viewports_;
    std::map<std::string, std::string> readings_;
};

} // namespace yol
