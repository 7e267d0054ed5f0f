#pragma once

#include "yol/DataInterfaceBase/DITypes.h"

#include <memory>
#include <set>
#include <string>
#include <vector>

namespace trovdi {
struct DIVarRanges;
} // namespace trovdi

namespace yol {

class DomainTransformer;
class TROVDI;
class TROVDIImp;
class Variable;
class ZAQObject;

// The cases that are loaded: which case, file and domain is which, and the values in their files. Only the DataReader
// changes them.
class OpenCases {
  public:
    OpenCases(const OpenCases&) = delete;
    OpenCases& operator=(const OpenCases&) = delete;

    // --- The data interface. An empty case name takes that of the domain

    static TROVDI* getDI(); // null when no file is open
    static TROVDIImp* getDI(const std::string& domain, const std::string& caseName);
    // The same for a domain, to read what belongs to its current timestep: who does that follows each change of it.
    static TROVDIImp* getShownResults(const std::string& domain);
    // While one lives, who asks for the results of a case gets others.
    class Replaced {
      public:
        Replaced(const TROVDIImp& results, TROVDIImp& others);
        ~Replaced();
        Replaced(const Replaced&) = delete;
        Replaced& operator=(const Replaced&) = delete;
    };

    // --- Cases and domains

    static std::string getCasePath(const std::string& caseName) { return "/DATA READER/CASE:" + caseName; }
    // By name, or by results file. Two cases of one file throw internal::error, unless the first will do.
    ZAQObject* getCaseObject(const std::string& nameOrFile, bool firstFileMatch) const;
    static std::vector<std::string> getCurrentCaseList();
    static bool hasSeveralTimesteps(const std::string& caseName);   // false for one that isn't loaded
    static std::string getFileForCase(const std::string& caseName); // no name: the file loaded last
    static std::string getFileForTimestepAndCase(int timestep, const std::string& caseName);
    std::set<std::string> getLoadedDomains(const std::string& caseName) const; // DOMAIN paths; no name: of all cases
    DomainTransformer* getDomainTransformer() const { return transformer_.get(); }
    static const std::set<std::string>& getSystemExpressions(); // "Time", "Current Time Step" ...

    // --- Variables

    // The values of one domain at its current timestep, from the results file. undefined: the domain has no such
    // values. Throws data::error when they can't be read; null when the domain has no mesh.
    std::unique_ptr<Variable> loadVariable(const std::string& name, const std::string& domain, bool& undefined);

  protected:
    OpenCases(); // the data store asks it from now on
    ~OpenCases();

    std::unique_ptr<DomainTransformer> transformer_;
    std::set<std::string> loadedDomains_;
};

} // namespace yol
