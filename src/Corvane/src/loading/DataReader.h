#pragma once

#include "Corvane/src/loading/CaseSettings.h"
#include "Corvane/src/loading/CountedFlows.h"
#include "Corvane/src/loading/CountedRows.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/views/ViewportUtilities.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace yol {

class CaseObserver;

// Arguments for the converter of foreign files.
struct GTMArgs {
    bool hasArguments = false;
    std::string arguments;
};

// What to load. Empty texts take what the DATA READER and CASE objects say.
struct LoadRequest {
    std::string caseName{}; // with an empty file name too: reload what is loaded
    std::string fileName{};
    std::string timestep{};                 // -1: the final state
    bool takesNearestTimestep = false;      // where the results lack it: it was shown once, and nobody asks for it now
    std::string appendResults{};            // "true": adds a case
    std::string domainsToLoad{};            // names or paths with commas between them
    std::string multiConfiguration{};       // "Single Case", "Separate Cases", "Last Case"
    std::string configuration{};            // of several in one file: this in place of the last
    std::string constructFromFourier{};     // "true", "false"
    std::string platformId{};               // of a hosting platform
    std::map<int, std::string> fileUnits{}; // by UnitDimensions::QUANTITY, for files that don't tell theirs
    GTMArgs converterArguments{};
    bool isForced = false;      // reads a file again that is loaded already
    bool isOfUser = false;      // who names the file: it is also read again if that was done otherwise than he now asks
    bool clearsObjects = false; // all that the user has made goes, but for frozen variables
    bool keepsCamera = true;

    void takeStandardUnits(); // where the user names none: of how the file was loaded before nothing is left
};

// Turns results files into cases: keeps the objects below "/DATA READER", the data interface and the data store in
// step. Whatever loads, changes a timestep or unloads goes through the engine's one reader.
//
//     reader->load({.fileName = "duct.res"});           // /DATA READER/CASE:Case duct with its domains and regions
//     reader->changeTimestepByCase(10, "Case duct", false);
//     reader->unloadCase("Case duct", false);
//
// A load that fails is reported, and what was loaded before is loaded again.
class DataReader : public OpenCases {
  public:
    static DataReader* instance(); // the one made by the engine; null before
    DataReader();
    ~DataReader();

    // Makes the objects that are always there, after clearAndReset() has deleted all.
    void setInitialState(std::function<void()> make) { makeInitialState_ = std::move(make); }

    void addObserver(std::unique_ptr<CaseObserver> observer); // they hear of everything in the order of these calls

    // --- Loading and unloading

    void load(const LoadRequest& request);
    void replaceCase(const std::string& caseName, const std::string& fileName); // the same case from another file
    // cleanReferences: objects that name the case's domain group lose it, or are deleted when they name nothing else.
    void unloadCase(const std::string& caseName, bool cleanReferences);
    void unloadFile(const std::string& fileName, bool cleanReferences);
    // The settings of a case, for when it is loaded.
    void expectCase(const std::string& resultsFile, const ObjectBlock& savedCase, CaseSettings::Absence absence);
    std::vector<ObjectBlock> describeCases(CaseSettings::Absence absence) const; // for states
    void clearAndReset();                                                        // as after the start of the engine

    void announceState() const; // to the observers

    bool isRestoring() const { return isRestoring_; } // does it load again what was there before a load that failed?

    // --- Timesteps. quiet: the caller steps through many, so objects are marked only and the undo history stays

    void addTimestep(const std::string& fileName, const std::string& caseName, bool ignoreDuplicates);
    void removeTimestep(int timestep, const std::string& caseName);
    void changeTimestep(int timestep, const std::string& fileName, bool setMasterFile, bool quiet);
    void changeTimestepByCase(int timestep, const std::string& caseName, bool quiet);
    static bool isTimestepChangeInProgress();

  private:
    class CaseLoad;     // one run of load()
    class CasesBefore;  // the way back from it
    class QuietChange { // while it lives, isTimestepChangeInProgress() holds
      public:
        explicit QuietChange(bool isQuiet);
        ~QuietChange();
        QuietChange(const QuietChange&) = delete;
        QuietChange& operator=(const QuietChange&) = delete;

      private:
        bool before_;
    };

    static bool keepsOthers(const LoadRequest& request);
    void reload(const LoadRequest& request); // every case, or the active one
    void loadTogether(const std::vector<LoadRequest>& loads, const std::string& activeCase);
    bool loadConfigurations(const LoadRequest& request);   // each as a case; false: the file has only one
    bool loadAgain(const std::vector<LoadRequest>& cases); // after a load that failed; false: not all can be read
    void closeCase(const std::string& caseName, bool cleanReferences);
    void removeCase(const std::string& caseName, bool keepsCaseObject);
    static void keepAddedTimesteps(const std::string& caseName);
    void remakeVariables();
    void followRemainingCases();
    void giveBackViews();
    void forgetAbsentCases();
    void forgetSettings(); // of all cases that there are or were
    template <class... Parameters, class... Arguments>
    void tell(void (CaseObserver::*event)(Parameters...), const Arguments&... arguments) const {
        for (const std::unique_ptr<CaseObserver>& observer : observers_)
            (*observer.*event)(arguments...);
    }

    std::vector<std::unique_ptr<CaseObserver>> observers_;
    std::function<void()> makeInitialState_;
    bool isRestoring_ = false;                        // what was loaded before a load that failed
    bool isReloading_ = false;                        // several cases: objects are updated once at the end
    std::vector<std::shared_ptr<CaseLoad>> reloaded_; // those of them that were open before
    std::map<std::string, CaseSettings> unloaded_;    // by results file, for when it is loaded again
    std::map<std::string, Viewports> viewports_;      // by case that had some for itself: those before it was unloaded
    CaseSettings settings_;                           // of the open cases, also on what loads have left out of them
    struct CountedNumbers {                           // those that formulas count with, of all cases
        CountedRows rows;
        CountedFlows flows;
    };
    static CountedNumbers findCountedNumbers();
    std::pair<std::string, CountedNumbers> numbersOfGone_; // the last case that was unloaded, and those before that
    std::map<std::string, std::string> readings_;          // how the file of each case was read
};

} // namespace yol
