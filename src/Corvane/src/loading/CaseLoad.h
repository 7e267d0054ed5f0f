#pragma once

#include "Corvane/src/loading/CasesBefore.h"
#include "Corvane/src/loading/LoadPlan.h"
#include "yol/DataHandling/Triplet.h"

namespace yol {

// One results file on its way to a case.
class DataReader::CaseLoad {
  public:
    // appends: the other cases stay.
    CaseLoad(DataReader& reader, const LoadRequest& request, bool appends)
        : reader_(reader), plan_(request, reader, appends), timestep_(plan_.timestep), before_(reader) {}
    static void requireReadable(const std::string& file); // throws otherwise
    void run();
    void takeBack() { before_.bringBack(true); } // what run() has changed; nothing when that has been done
    // A name for where that leads; empty: it is more than another timestep.
    std::string getPlaceBefore() const { return isWholeCase_ ? "" : "timestep of " + plan_.caseName; }

  private:
    // The ball around the meshes of domains, in metres: results that come after others may have other units.
    struct Place {
        Triplet centre;
        float radius = 0; // of none: 0
    };
    static Place findPlace(const std::set<std::string>& domains);

    std::set<std::string> getWantedDomains(const TROVDIImp& results) const;
    void tellUnknownDomains(const TROVDIImp& results) const;
    void tellReplacedFile() const;
    bool isWrittenAgain() const;

    void loadEverything();
    Names findViewsOfGone() const;
    void openFile();
    void removePrevious();
    void writeCase(TROVDIImp& results);
    void buildDomains(TROVDIImp& results, const std::set<std::string>& domains);
    void createRegions(TROVDIImp& results, const std::set<std::string>& domains) const;
    void updateDomains(TROVDIImp& results, const std::set<std::string>& domains) const;
    bool areBackAgain() const;
    bool isSuccessor() const;                      // of cases that were unloaded
    const std::string& getReplaced() const;        // the case whose place this one takes, or itself when it is added
    void takeOverSettings(const TROVDIImp&) const; // that the user has made before
    void readSurfaceGroups(TROVDIImp& results) const;
    void tellCountedNumbers() const;
    void addUserTimesteps(TROVDIImp& results);
    void chooseTimestep(TROVDIImp& results);
    void takeKeptTimestep();
    void joinOthers(); // that keep step
    int getTimestep() const { return std::atoi(timestep_.c_str()); }
    void reportMissingTimestep() const;

    bool showTimestep(); // false: there is none, and nothing has changed
    void takeOtherExpressions(const TROVDIImp& results) const;
    void takeOtherMesh(TROVDIImp& results, const std::set<std::string>& domains);

    void writeTimestep(const TROVDIImp& results);
    void finish(bool isWholeCase);
    void updateObjectsAndViews(bool isOneOfMany) const;
    bool isOutOfSight() const;
    bool opensInNewView() const;
    void updateViews() const;
    void prepareHighlights() const;
    void reportFailure(const Error& error) const;

    DataReader& reader_;
    const LoadPlan plan_;
    std::string timestep_; // the wanted one, or what is shown in its place
    CasesBefore before_;
    bool isWholeCase_ = false;
    CountedNumbers countedNumbers_; // before
    Place placeBefore_;             // of all cases
    Names viewsOfGone_;             // that were kept to one of the cases which this one replaces
};

} // namespace yol
