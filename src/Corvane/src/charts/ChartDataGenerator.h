#pragma once

#include <string>

namespace yol {

class ChartZAQObject;

// All that is needed to draw the chart as it was computed last, as the text of a ChartMessage. Empty when the chart
// waits for a refresh.
std::string getChartData(const ChartZAQObject&);

} // namespace yol
