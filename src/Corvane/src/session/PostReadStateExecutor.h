#pragma once

#include "Corvane/src/loading/CaseSettings.h"
#include "yol/ZAQCore/ReadStateExecutor.h"

#include <map>
#include <set>

namespace yol {

class DataReader;
struct StateText;

// > readstate filename=/data/a.cst, mode=overwrite, load=true, keepexpressions=true
//
// Beside the objects of the file, `load` brings back the results that it names. Nothing is lost when they cannot be
// found. With keepexpressions, expressions that the loaded results define stay as they are. loadnotovalin leaves out
// cases of a hosting platform.
class PostReadStateExecutor : public ReadStateExecutor {
  public:
    explicit PostReadStateExecutor(DataReader& reader);

  protected:
    std::string processParams(const Names& tokens) override;
    void prepareStateContents(Names& lines, std::string& settings) override;
    void loadStateData(Names& lines) override;
    void deleteUserObjects() override;
    void finishStateLoad() override;

  private:
    void runState(const Names& lines); // in the current language
    struct Before;
    void bringBack(const Before& before, bool isStopped);
    std::set<std::string> findResultsExpressions(const StateText& state) const;
    void expectCases(const std::vector<ObjectBlock>& cases, CaseSettings::Absence absence) const;

    DataReader& reader_;
    bool keepResultsExpressions_ = true;
    bool loadNoTovalin_ = false;
    std::map<std::string, std::string> defaultLegendPlots_; // legend -> plot, as the state has it
};

} // namespace yol
