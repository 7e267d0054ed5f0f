#pragma once

#include <string>

namespace yol {

class ZAQObject;

inline constexpr const char* comparisonPath = "/DATA READER/CASE COMPARISON";
ZAQObject* findComparison(); // null when there is none

// While two cases are compared, "Case:1", "Case:2" and "Difference" can stand where a case name does.
bool isComparisonModeActive();
// The case behind such a name ("Difference": the first); "" when nothing is compared. Other names come back unchanged.
// asPath: "/DATA READER/CASE:a" for "a".
std::string resolveComparisonCaseName(const std::string& caseName, bool asPath);

} // namespace yol
