#pragma once

#include <iosfwd>

namespace yol {

class ChartZAQObject;

// Writes the numbers of the lines that the chart shows, after a refresh if it needs one: a block for each line, as
// CSVParser reads them. A gap is one row of "undef"; the gaps of cut lines count only with splitCutLines.
void exportChartData(std::ostream&, ChartZAQObject&, bool splitCutLines);

} // namespace yol
