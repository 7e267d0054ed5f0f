#pragma once

#include <string>

namespace yol {

class TROVDIImp;

// Do these results lie in a CGNS file? Whoever wrote that names things in his own way, and its blocks touch each other.
// What follows from values alone holds for the solver's own results, too: see ValuesOfResults.
bool isCgns(const TROVDIImp& results);
bool isCgns(const std::string& domain, const std::string& caseName = {}); // false where no results are open

} // namespace yol
