#pragma once

#include "yol/DataInterfaceBase/DIOpenOptions.h"
#include "yol/DataInterfaceBase/DIRegionInfo.h"
#include "yol/DataInterfaceBase/DITransientInfo.h"
#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"

#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace yol {

class TROVDIImp;

// The one door to every results file: opens files as cases, and answers what concerns several of them. What a single
// case holds is told by its TROVDIImp.
//
//     TROVDI* di = TROVDI::instance();
//     DIOpenOptions options{.file = "duct.res", .caseName = "duct"};
//     options.generator = std::make_unique<PostUserNameGenerator>("duct");
//     TROVDIImp& duct = di->initialize(std::move(options), TROVDI::replaceCases);
//
// An empty case name means the current case (the one opened last); an unknown one answers false or nothing. What has to
// read a file throws trovdi::DIFailure. Used from one thread at a time.
class TROVDI {
  public:
    static TROVDI* instance(); // never null
    TROVDI(const TROVDI&) = delete;
    TROVDI& operator=(const TROVDI&) = delete;
    ~TROVDI();

    // --- Files and cases

    enum OpenMode { replaceCases, appendCase };

    // Opens the file as a case, which is the current one from then on. When that fails, the others stay as they were.
    TROVDIImp& initialize(DIOpenOptions, OpenMode);
    bool isInitialized(const std::string& caseName) const; // empty: any file open
    int getFileCount() const;
    void unloadCaseOrFile(const std::string& caseOrFile);
    void terminate(); // closes everything

    // By case when given, else by the path of a domain or any region of a case; null when unknown.
    TROVDIImp* getImp(const std::string& geometryPath, const std::string& caseName) const;
    std::string getDomainCaseName(const std::string& path) const; // empty when no case holds the domain

    // "TROV5", "CGNS", "Unknown", or "Bad" for a damaged file. Cheap.
    static std::string getFileType(const std::string& file);
    // The release that wrote the file; empty when it can't be read.
    std::string getFileVersionString(const std::string& file) const;

    static const std::string s_caseNamePrefix; // "Case "
    static std::string getCaseNamePrefix() { return s_caseNamePrefix; }
    // A case name made of a file name: "pump_001.res" gives "pump_001". addPrefix: "Case " in front;
    // makeUnique (unless ignoreLoaded): " 1", " 2" … behind a name that an open case has.
    std::string getCaseName(const std::string& source, bool ignoreLoaded, bool addPrefix, bool makeUnique) const;
    static bool isIllegalNameChar(char);

    // Full paths of the results files of a multi-configuration file in running order; of another file, and of one that
    // can't be read, itself.
    static std::vector<std::string> getMultiConfigurationFileList(const std::string& file);
    // Of several configurations that lie in one file; else none.
    static std::vector<std::string> getConfigurationNames(const std::string& file);

    // Quantities count from 0: mass, length, time, temperature, angle, amount, luminous intensity, current, solid
    // angle, currency.
    static bool doesFileHaveUnits(const std::string& file);
    std::map<int, std::string> getFileUnits(const std::string& caseName) const;
    // The ten units in which the case's file is written, where the file doesn't say so itself.
    void setBaseUnitNames(const std::string& caseName, const std::vector<std::string>& tenNames);
    void systemBaseUnitsChanged();

    // Of all open cases: DIOpenOptions::takeVariablesFromNearestFullTimestep.
    void setLoadVarsFromNearestFullTimestepFlag(bool);

    // --- Timesteps

    // Of a case, of the results file of an open case, or of any other file; empty when that can't be read.
    const std::map<int, trovdi::DITransientInfo>& getTransientInfoMap(const std::string& caseOrFile) const;
    // The timestep that a further results file brings: its final state.
    static trovdi::DITransientInfo getTransientInfo(const std::string& file);
    // Plain domain names in the file's order, and how many vertices each has; none when the file holds no topology.
    static std::vector<std::string> getDomainNameList(const std::string& file);
    static std::vector<int> getNumberOfNodes(const std::string& file);

    // --- Variables, phases, domains. An empty case name or path means all open cases together.

    const std::map<std::string, trovdi::DIVariableInfo>& getVariableInfoMap(const std::string& caseName) const;
    bool hasVariable(const std::string& name, const std::string& domain) const;
    std::set<std::string> getAllFlowVariableNames() const;
    std::vector<std::string> getAllFluids(const std::string& caseName) const;
    // What may stand behind a variable's name: (suffix with its dot, description).
    std::vector<std::pair<std::string, std::string>> getVariableSuffixes(const std::string& caseName) const;
    std::vector<std::string> getPhases(int kind, const std::string& domain, const std::string& caseName) const;
    bool isMultiphase(const std::string& domain, const std::string& caseName) const;
    bool isFileTurbo(const std::string& caseName) const;
    bool isTBRDomain(const std::string& domain) const;
    bool variableScatteringNeeded(const std::string& domain) const;
    // A plain name or a path of a region, surface, track or variable of the file.
    bool isResObject(const std::string& name, const std::string& caseName) const;

  private:
    TROVDI();
    struct Cases;
    std::unique_ptr<Cases> cases_;
};

} // namespace yol
