#pragma once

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
class UserNameGeneratorIF;

// The one door to every results file: opens files as cases, and answers what concerns several of them. What a single
// case holds is told by its TROVDIImp.
//
//     TROVDI* di = TROVDI::instance();
//     int code = di->initialize(file, -1, TROVDI::replaceCases, 0, false, false, trovdi::DIInterfaceType::unknown,
//                               new PostUserNameGenerator("duct", false), "duct", false);
//     TROVDIImp* duct = code == 0 ? di->getImp("", "duct") : nullptr;
//
// An empty case name means the current case (the one opened last); an unknown one answers false, 0 or nothing and
// throws nothing. Used from one thread at a time.
class TROVDI {
  public:
    static TROVDI* instance(); // never null
    TROVDI(const TROVDI&) = delete;
    TROVDI& operator=(const TROVDI&) = delete;
    ~TROVDI();

    // --- Files and cases

    static constexpr int replaceCases = 0;
    static constexpr int appendCase = 2;

    // Opens the file as a case: 0 or an error code (getErrorMessage, trovdi::getDIIOError). After a failure no case is
    // left behind and, when appending, the others stay. The generator belongs to the case from then on, also on
    // failure. multiConfigMode: 0 all configurations as one case, 1 the last one only. type unknown: found out from the
    // file. configuration: of several in one file, this in place of the last.
    int initialize(const std::string& file, int timestep, int openMode, int multiConfigMode, bool reserved,
                   bool constructFromFourier, trovdi::DIInterfaceType type, UserNameGeneratorIF* generator,
                   const std::string& caseName, bool monitorRefresh, const std::string& configuration = {});
    bool isInitialized(const std::string& caseName) const; // empty: any file open
    int getFileCount() const;
    void unloadCaseOrFile(const std::string& caseOrFile);
    void terminate(); // closes everything

    // By case when given, else by the path of a domain or any region of a case; null when unknown.
    TROVDIImp* getImp(const std::string& geometryPath, const std::string& caseName) const;
    std::string getDomainCaseName(const std::string& path) const; // empty when no case holds the domain
    trovdi::DIError getErrorMessage(int code) const;

    // "TROV5", "CGNS", "Unknown", or "Bad" for a damaged file. Cheap.
    static std::string getFileType(const std::string& file);
    // The release that wrote the file.
    std::string getFileVersionString(const std::string& file) const;

    static const std::string s_caseNamePrefix; // "Case "
    static std::string getCaseNamePrefix() { return s_caseNamePrefix; }
    // A case name made of a file name: "pump_001.res" gives "pump_001". addPrefix: "Case " in front;
    // makeUnique (unless ignoreLoaded): " 1", " 2" … behind a name that an open case has.
    std::string getCaseName(const std::string& source, bool ignoreLoaded, bool addPrefix, bool makeUnique) const;
    static bool isIllegalNameChar(char, bool objectName);

    // Full paths of the results files of a multi-configuration file in running order; of another file, itself.
    static int getMultiConfigurationFileList(const std::string& file, const std::string& type,
                                             std::vector<std::string>& files, bool reserved);
    // Of several configurations that lie in one file; else none.
    static std::vector<std::string> getConfigurationNames(const std::string& file);

    // Quantities count from 0: mass, length, time, temperature, angle, amount, luminous intensity, current, solid
    // angle, currency.
    static bool doesFileHaveUnits(const std::string& file, const std::string& type);
    std::map<int, std::string> getFileUnits(const std::string& caseName) const;
    // The ten units in which the case's file is written, where the file doesn't say so itself.
    void setBaseUnitNames(const std::string& caseName, const std::vector<std::string>& tenNames);
    void systemBaseUnitsChanged();

    // --- Options of later loads

    static void setLoadFlags(trovdi::DIDisableLoadFlags);
    // For files of other solvers: the engine's names for their variables, and ranges before a variable is used.
    void setVariableNameTranslation(bool);
    void setRangePrecalculation(bool);
    // Take a variable that a partial timestep lacks from the full timestep nearest in time.
    void setLoadVarsFromNearestFullTimestepFlag(bool);

    // --- Timesteps

    // Of a case, of the results file of an open case, or of any other file.
    const std::map<int, trovdi::DITransientInfo>& getTransientInfoMap(const std::string& caseOrFile) const;
    static int getTransientInfoMap(const std::string& file, const std::string& type, bool singleCase,
                                   std::map<int, trovdi::DITransientInfo>&);
    // The timestep that a further results file brings: its final state.
    static int getTransientInfo(const std::string& file, const std::string& type, trovdi::DITransientInfo&);
    // Plain domain names in the file's order; none when the file holds no topology.
    static int getDomainNameList(const std::string& file, const std::string& type, std::vector<std::string>& names);
    static int getNumberOfNodes(const std::string& file, const std::string& type, std::vector<int>& counts,
                                int timestep);
    int addTimestep(const trovdi::DITransientInfo&, const std::string& caseName);
    int removeTimestep(int timestep, const std::string& caseName);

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
