#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <concepts>
#include <map>
#include <set>
#include <string>

namespace trovdi {
struct DITransientInfo;
}

namespace yol {

class UserMsg;
class ZAQObject;

// What those who load and describe results share: the objects below "/DATA READER", names of domains and domain groups,
// and the search for timesteps.
namespace CaseObjects {

ZAQObject* findReader();                               // "/DATA READER"; null before the first load
ZAQObject& getReader();                                // made when it is missing
ZAQObject& getOrCreate(const std::string& objectPath); // yol::internal::error for a type that isn't known
ZAQObject* findCase(const std::string& caseName);
std::vector<ZAQObject*> getCases();
bool isOwnSetting(const ZAQObject& childOfCase);                          // the user's, not a part of the results
bool belongsToCase(const ZAQObject* object, const std::string& caseName); // by its "Case Name"

void set(ZAQObject& object, const std::string& parameter, const std::string& value);
template <std::same_as<bool> T> // no text becomes a truth value by mistake
void set(ZAQObject& object, const std::string& parameter, T value) {
    set(object, parameter, std::string(value ? "true" : "false"));
}
void deleteObjects(const Names& paths); // those that exist

// "Rotor" and "/DATA READER/CASE:a/DOMAIN:Rotor" both become the DOMAIN path in this case.
std::set<std::string> getDomainPaths(const std::string& caseName, const Names& namesOrPaths);
// To which the pressures in a domain, or a copy of one, are added. 0 for none.
double getReferencePressure(const std::string& domainPath);
std::string getDomainGroupName(const std::string& caseName); // "All duct Domains" for "Case duct"
std::string getDomainGroupPath(const std::string& groupName);

using Timesteps = std::map<int, trovdi::DITransientInfo>;
enum class TimeMeasure { time, crankAngle };
// The timestep whose time or crank angle is nearest, and that value; of two equally near the later one. UNDEFINED for a
// case without timesteps.
double findNearestTimestep(const Timesteps& timesteps, double target, TimeMeasure measure, int& timestep);
int findNearestTimestep(const Timesteps& timesteps, int wanted); // by its number, of two the earlier one
UserMsg describeMissingTimestep(int timestep, const std::string& caseName);

} // namespace CaseObjects

} // namespace yol
