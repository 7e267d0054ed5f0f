#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>

namespace trovdi {
struct DIVariableInfo;
}

namespace yol {

class TROVDIImp;
class Variable;
class VariableZAQObject;

// Finds variable objects, and makes those of a loaded case.
class VariableUtilities {
  public:
    static VariableZAQObject* findVariableObject(const std::string& nameOrPath); // null when there is none

    static std::vector<std::pair<int, std::string>> getVectorComponentNames(const std::string& vector); // from 0
    static bool hasFaceValues(const std::string& name); // flows and the like, which solvers write for faces
    // The user's own variable, also while results bring one of that name. Null when there is none.
    static VariableZAQObject* findOfUser(const std::string& name);
    // The loaded cases whose results have a variable (DataStorage::isOfResults), or the others.
    static Names findCasesWith(const std::string& name, bool isThere = true);
    // Deletes one that no results bring, as the program's own total pressure. False for the others, which stay.
    static bool makeWayForUsers(const VariableZAQObject& variable);

    // False for one that isn't there, or that a text has only named: "SCALAR VARIABLE: Span" before the turbo set-up.
    static bool isDescribed(const std::string& name);

    struct Options {
        bool keepsSettings = false; // of an object that exists: what the user has changed stays
        bool canBeOverwritten = true;
        bool leavesUsers = false; // a component is missing where the user has a variable of its name
        std::string relatedObject;
        bool isLocal = false; // it belongs to the related object alone
    };
    // The object of a variable, with three more for the components of a vector.
    static void createVariableZAQObject(const trovdi::DIVariableInfo& info, const Options& options);
    // Those of a results file, and those that the engine computes for every case: coordinates, areas, flows. The user's
    // own of these names stay beside them (DataStorage::getFormulaForOthers).
    static void createVariableObjects(const std::string& caseName, const TROVDIImp& results, bool append);
    static void markResults(const std::map<std::string, trovdi::DIVariableInfo>& infos); // files have grown
    // Takes computed values of a domain into the data store.
    static Variable* storeGenerated(const std::string& name, const std::string& domain,
                                    std::unique_ptr<Variable> values);
    // Variable objects of results that no open case has any more.
    static Names getVariablesToUnload();
};

} // namespace yol
