#pragma once

#include <set>
#include <string>

namespace yol {

class ChartZAQObject;

// The cases that a chart may read whichever line it calculates, since an expression names them:
// "maxVal(Pressure)@CASE:pump.Chamber". None while there is only one case.
std::set<std::string> findNamedCases(const ChartZAQObject&);

// Where they stand while another case goes through its timesteps. Histories are others when that changes.
std::string describeNamedCases(const ChartZAQObject&);

} // namespace yol
