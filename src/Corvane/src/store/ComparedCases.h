#pragma once

#include <memory>
#include <string>
#include <utility>

namespace yol {

class ScalarVariable;
class VectorVariable;
class ZAQObject;

// What all areas may ask about the comparison of two cases. The area `compare` does the work.

inline constexpr const char* comparisonPath = "/DATA READER/CASE COMPARISON";
ZAQObject* findComparison(); // null when there is none
bool isComparisonModeActive();

// --- Cases. While two are compared, "Case:1", "Case:2" and "Difference" can stand where a case name does

std::pair<std::string, std::string> getComparedCaseNames();
// That of a file of this name, or to which the user has given it. "1" isn't the first compared case then.
const ZAQObject* findCaseCalled(const std::string& name);
bool isComparisonCaseNameMisleading();              // since other cases are called "Case 1" or "Case 2"
bool isComparisonCaseName(const std::string& name); // one of those three
inline bool isDifferenceCaseName(const std::string& name) {
    return name == "Difference";
}
bool isComparedCase(const std::string& nameOrPath);              // also while the mode is off
bool areComparedCasesOfOneFile();                                // two times of one run
std::string comparisonAliasForCase(const std::string& caseName); // "Case:1", "Case:2", or the name itself
// The case behind such a name ("Difference": the first); "" when nothing is compared. "duct" stands for "Case duct"
// when no case is called so. Other names come back unchanged. asPath: "/DATA READER/CASE:a" for "a".
std::string resolveComparisonCaseName(const std::string& caseName, bool asPath);
// "Case:1", "Case:2" or "" for a case, or for what stands directly in one.
std::string comparedCaseAliasOfPath(const std::string& path);
// The twin of such an object in the other compared case; "" when it has none, or the mode is off.
std::string mapPathToOtherComparedCase(const std::string& path);
// For charts: "Case 2 (pump at 0.5s)" for "Case:2", "pump" for "Case pump". asAlias: "Case:2" for both.
std::string caseLabelWithTime(const std::string& caseName, bool asAlias, bool withTime);

// --- Variables. While the mode is on, those with values in domains have a difference: case 1 minus case 2

// Such as "Z", "Radius" and formulas of such: values of which none comes from the flow.
bool isMadeOfPlaces(const std::string& variable);
// Such as "Pressure.Difference" and formulas of such. Both cases have the same values of it, so it stands for itself.
bool isMadeOfDifferences(const std::string& variable);
bool dependsOnDifferences(const std::string& variable);          // also beside others
std::string differenceVariableName(const std::string& variable); // "Velocity.Difference X" for "Velocity u"
bool isDifferenceVariable(const std::string& name);              // and it exists
std::string findDifferenceVariable(const std::string& variable); // its name; "" when the variable has none
bool areDifferencesAbsolute();                                   // the user wants to see numbers without their sign
// The vector of a difference keeps its direction, but its component from 0 to 2 is a number like others.
std::unique_ptr<ScalarVariable> takeComponent(const VectorVariable& difference, int component);

// --- Objects. What shows a variable has a counterpart that shows its difference, in the views of "Difference"

bool needsDifferenceObject(const std::string& path);
std::string createDifferenceObjectPath(const std::string& path); // of its counterpart, whether that exists or not
bool isDifferenceObject(const std::string& path);
std::string getOriginalName(const std::string& differenceObjectPath);

} // namespace yol
