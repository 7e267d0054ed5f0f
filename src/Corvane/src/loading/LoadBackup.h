#pragma once

#include "Corvane/src/commands/StateBackup.h"
#include "Corvane/src/store/ResultsExpressions.h"

namespace yol {

// What a load changes besides the results themselves, so that one that fails can be undone.
class LoadBackup {
  public:
    // The DATA READER, and these cases with what the user has set below them: how a case lies, its blade-row options.
    // With them the expressions and the wireframe.
    void takeCases(const Names& caseNames);
    // Deletes what LoadRequest::clearsObjects takes away: all that users make or change but for frozen variables and
    // instance transforms, and their expressions. Cases that stay keep their views.
    void clearUserObjects(bool othersStay);

    void giveBackCases() const; // the objects only; their results are the caller's
    void giveBackUserObjects() const;
    // After the load: what the user has made of expressions that results define. Where the case has taken the place of
    // another, that holds only for the same machine and as long as its results say the same; else the user is told.
    enum class Results { further, ofSameMachine, ofOtherMachine };
    void giveBackEditedExpressions(const std::string& caseName, Results results) const;

  private:
    std::vector<std::pair<std::string, ParamMap>> objects_; // by path, in their order
    ParamMap expressions_;
    ResultsExpressions ofResults_;
    ParamMap edited_;
    StateBackup userObjects_;
};

} // namespace yol
