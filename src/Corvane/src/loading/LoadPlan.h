#pragma once

#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/KeptTimestep.h"
#include "yol/DataInterfaceBase/DIOpenOptions.h"
#include "yol/Exception/Exceptions.h"

#include <optional>

namespace yol {

// What a LoadRequest comes to, together with what the DATA READER and the open cases say: which case is loaded, from
// which file, and how. Complete before anything changes.
class LoadPlan : public LoadRequest {
  public:
    // appends: the other cases stay. A foreign file is converted here.
    LoadPlan(LoadRequest request, const OpenCases& cases, bool appends);

    int getTimestep() const { return std::atoi(timestep.c_str()); }
    // How the file is read, for the data interface and as a text to compare.
    DIOpenOptions getOpenOptions() const;
    std::string describeReading() const;
    // False: the case is open, and only shows another timestep. lastReading: describeReading() of when it was read.
    bool needsEverything(const OpenCases& cases, const std::string& lastReading) const;
    static std::set<std::string> getDomains(const TROVDIImp& results); // their paths, in all configurations
    // Those that a list names. When it names every domain, or something that is none, it means all.
    std::set<std::string> chooseDomains(const TROVDIImp& results, const std::string& list) const;

    bool appends;
    std::optional<KeptTimestep> keptTimestep{}; // in place of the number
    bool joinsOthers = false; // shows a timestep that goes with theirs, if they keep step and nobody has named one
    bool isNewCase = false;
    bool isOtherFile = false; // for a case that is loaded already, or the same file once more by force
    bool isAskedAnew = false; // by a user who names no case: nothing is left of how the file was loaded before
    std::string sourceFile{}; // that the file was converted from
    std::string fileType = "Unknown";
    std::optional<MessageText> refusal{}; // why the file can't be loaded

  private:
    const ZAQObject* findCase(const OpenCases& cases) const; // that is there already
    void takeFromCase(const ZAQObject& known);
    void completeOptions(const ZAQObject* known, bool isNamed);
    void convertFile();
    bool asksForOtherReading(const ZAQObject& caseObject, const std::string& lastReading) const;
};

} // namespace yol
