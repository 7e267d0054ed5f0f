#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <set>

namespace yol {

class ChartSeriesZAQObject;
class ChartZAQObject;

// A history may read other cases than that of the line which it calculates, since an expression names them:
// "maxVal(Pressure)@CASE:pump.Chamber", or as it shows a difference. These go along through the timesteps: all when the
// cases keep step, else the two that are compared.
std::set<std::string> findCompanions(const ChartZAQObject&);

// Does a line of these series take values of another case than its own?
bool readOtherCases(const std::vector<ChartSeriesZAQObject*>&);

// Of each of these series the formula, variable or point that takes values of other transient cases than that of a
// visible line, when these cases don't go along: while the history goes through one, the others stand still. It may do
// so through variables, expressions and places.
Names findFormulasOutOfStep(const ChartZAQObject&, const std::vector<ChartSeriesZAQObject*>&);

// How they go along, and where the others stand meanwhile. Histories are others when that changes.
std::string describeNamedCases(const ChartZAQObject&);

} // namespace yol
