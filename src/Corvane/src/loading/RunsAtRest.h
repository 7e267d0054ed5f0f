#pragma once

#include <set>
#include <string>

namespace yol {

// While one run is taken through its timesteps alone, the others stay at theirs. What takes values of both then mixes
// times that don't belong together.

// A steady case counts for every time of a run. Where the other one is steady too, a single result counts for all of
// its iterations.
bool lastsBeside(const std::string& other, const std::string& caseName);

// Of two runs that have several timesteps.
bool standsStill(const std::string& other, const std::string& caseName);

// A run over time has its own, whatever is beside it. Of two steady cases that have several iterations, each has.
bool hasOwnTimes(const std::string& caseName, const std::string& other);

// The loaded cases in the locations of formulas. A difference needs none of them: it has both of its own.
std::set<std::string> findNamedCases(const std::set<std::string>& formulas);

// Whether a formula takes values of this case and of others that stand still while it goes through its timesteps alone.
bool mixesTimes(const std::string& formula, const std::string& caseName);

} // namespace yol
