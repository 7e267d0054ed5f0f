#pragma once

#include <string>

namespace yol {

// While two cases are compared, "Case:1", "Case:2" and "Difference" can stand where a case name does.
bool isComparisonModeActive();
// The case behind such a name ("Difference": the first); "" when nothing is compared. Other names come back unchanged.
// asPath: "/DATA READER/CASE:a" for "a".
std::string resolveComparisonCaseName(const std::string& caseName, bool asPath);

// Compares the two cases that the DATA READER's "Files to Compare" names, by file or by case name, once both are loaded
// and "Open to Compare" is on.
void compareLoadedCases();
void stopComparisonOf(const std::string& caseName); // it is about to go

} // namespace yol
