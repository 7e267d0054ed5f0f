#pragma once

#include "Corvane/src/results/CaseSettings.h"
#include "yol/DataInterfaceBase/DITypes.h"

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

namespace trovdi {
struct DIVarRanges;
} // namespace trovdi

namespace yol {

class DomainTransformer;
class FileChangeManager;
class TROVDI;
class TROVDIImp;
class Variable;
class ZAQObject;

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
    std::string appendResults{};            // "true": adds a case
    std::string domainsToLoad{};            // names or paths with commas between them
    std::string multiConfiguration{};       // "Single Case", "Separate Cases", "Last Case"
    std::string constructFromFourier{};     // "true", "false"
    std::string platformId{};               // of a hosting platform
    std::map<int, std::string> fileUnits{}; // by UnitDimensions::QUANTITY, for files that don't tell theirs
    GTMArgs converterArguments{};
    bool monitorRefresh = false; // a running solver has written new results
};

// Turns results files into cases: keeps the objects below "/DATA READER", the data interface and the data store in
// step. Whatever loads, changes a timestep or unloads goes through the engine's one reader.
//
//     reader->load({.fileName = "duct.res"});           // /DATA READER/CASE:Case duct with its domains and regions
//     reader->changeTimestepByCase(10, "Case duct", false);
//     reader->unloadCase("Case duct", false);
//
// A load that fails is reported, and what was loaded before is loaded again.
class DataReader {
  public:
    static DataReader* instance();                           // the one made by the engine; null before
    explicit DataReader(FileChangeManager* files = nullptr); // not owned
    ~DataReader();
    DataReader(const DataReader&) = delete;
    DataReader& operator=(const DataReader&) = delete;

    // Makes the objects that are always there, after clearAndReset() has deleted all.
    void setInitialState(std::function<void()> make) { makeInitialState_ = std::move(make); }

    // --- Loading and unloading

    void load(const LoadRequest& request);
    void replaceCase(const std::string& caseName, const std::string& fileName); // the same case from another file
    // cleanReferences: objects that name the case's domain group lose it, or are deleted when they name nothing else.
    void unloadCase(const std::string& caseName, bool cleanReferences);
    void unloadFile(const std::string& fileName, bool cleanReferences);
    void clearAndReset();                             // as after the start of the engine
    bool isAppendMode() const { return appendMode_; } // does the current load add a case?

    // --- Timesteps. quiet: the caller steps through many, so objects are marked only and the undo history stays

    void addTimestep(const std::string& fileName, const std::string& caseName, bool ignoreDuplicates);
    void removeTimestep(int timestep, const std::string& caseName);
    void changeTimestep(int timestep, const std::string& fileName, bool setMasterFile, bool quiet);
    void changeTimestepByCase(int timestep, const std::string& caseName, bool quiet);
    static bool isTimestepChangeInProgress();

    // --- The data interface. An empty case name takes that of the domain

    static TROVDI* getDI(); // null when no file is open
    static TROVDIImp* getDI(const std::string& domain, const std::string& caseName);
    static std::string getErrorText(const TROVDIImp& results, int code); // why a read failed; " " when it doesn't say

    // --- Cases and domains

    static std::string getCasePath(const std::string& caseName) { return "/DATA READER/CASE:" + caseName; }
    // By name, or by results file. Two cases of one file throw internal::error, unless the first will do.
    ZAQObject* getCaseObject(const std::string& nameOrFile, bool firstFileMatch) const;
    std::string getCaseNameFromFile(const std::string& fileName) const;
    static std::vector<std::string> getCurrentCaseList();
    static std::string getFileForCase(const std::string& caseName); // no name: the file loaded last
    static std::string getFileForTimestepAndCase(int timestep, const std::string& caseName);
    std::set<std::string> getLoadedDomains(const std::string& caseName) const; // DOMAIN paths; no name: of all cases
    bool isDomainLoaded(const std::string& domain) const;
    void loadAllBoundaries(); // gives every boundary its geometry now
    DomainTransformer* getDomainTransformer() const { return transformer_.get(); }
    static const std::set<std::string>& getSystemExpressions(); // "Time", "Current Time Step" ...

    // --- Variables

    // The values of one domain at its current timestep, from the results file. undefined: the domain has no such
    // values. Throws data::error when they can't be read; null when the domain has no mesh.
    std::unique_ptr<Variable> loadVariable(const std::string& name, const std::string& domain, bool& undefined,
                                           trovdi::DIVarRanges& ranges);

  private:
    class CaseLoad;     // one run of load()
    class QuietChange { // while it lives, isTimestepChangeInProgress() holds
      public:
        explicit QuietChange(bool isQuiet);
        ~QuietChange();
        QuietChange(const QuietChange&) = delete;
        QuietChange& operator=(const QuietChange&) = delete;

      private:
        bool before_;
    };

    void reload(const LoadRequest& request);             // every case, or the active one
    bool loadConfigurations(const LoadRequest& request); // each as a case; false: the file has only one
    void removeCase(const std::string& caseName, bool keepsCaseObject);
    void remakeVariables();
    void followRemainingCases();

    FileChangeManager* files_;
    std::function<void()> makeInitialState_;
    std::unique_ptr<DomainTransformer> transformer_;
    bool appendMode_ = false;
    bool isRestoring_ = false; // what was loaded before a load that failed
    bool isReloading_ = false; // several cases: objects are updated once at the end
    bool allBoundariesLoaded_ = false;
    std::set<std::string> loadedDomains_;
    std::map<std::string, CaseSettings> unloaded_; // by results file, for when it is loaded again
};

} // namespace yol
