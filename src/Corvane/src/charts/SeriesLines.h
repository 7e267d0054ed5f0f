#pragma once

namespace yol {

class ChartSeriesZAQObject;

// Gives the series one valid line for each case that it can show, and one for the difference of compared cases. Lines
// keep their case, and so their look, as long as it is loaded. True when other lines or cases are to be computed now.
bool validateCaseInLine(ChartSeriesZAQObject&);

} // namespace yol
