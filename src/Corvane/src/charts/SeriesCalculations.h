#pragma once

#include "Corvane/src/charts/XYData.h"

#include <functional>

namespace yol {

class ChartLineZAQObject;
class ChartSeriesZAQObject;
class ChartZAQObject;
class ZAQObject;
struct LocationPart;

// Names that stand for no variable of the results.
inline constexpr const char *chartCount = "Chart Count", *streamwiseFraction = "Streamwise (0-1)";

// What keeps single lines from being drawn: the others are.
class LineFailures {
  public:
    // Calculates a line, or all lines of a series. An Error is kept, anything else passes.
    void tryTo(const ZAQObject& lineOrSeries, const std::function<void()>& calculate);
    void add(const ZAQObject& lineOrSeries, const Error& error);
    // Tells each once. Throws the first when the chart has no lines.
    void settle(const ChartZAQObject&, bool hasLines) const;

  private:
    std::vector<std::pair<std::string, Error>> failures_; // by the title of the line
};

// The data of each type of chart, with an entry for each series that was asked for. What one line lacks is reported as
// a warning. They throw for settings of the chart that make no sense, and Interrupt when the user stops them.

XYDataStorage calcXYChart(const std::vector<ChartSeriesZAQObject*>&, LineFailures&);
// Many profiles stand upright: the place is on the Y axis, and what cases differ in on the X axis.
bool isUprightProfile(const ChartSeriesZAQObject&);

// Loads the timesteps one by one. However it ends, each case is at its old timestep again.
XYDataStorage calcSequenceChart(ChartZAQObject&, const std::vector<ChartSeriesZAQObject*>&, LineFailures&);
bool isSteppingThroughTime();

// Also writes "Histogram Divisions", when they are automatic.
XYDataStorage calcHistogramChart(ChartZAQObject&, std::vector<double>& binEdges, LineFailures&);

// --- What they share

// Of a series "From File" or "From Monitor Data". The arguments give name and units to columns that have none, and say
// which units are wanted. For a histogram the second column holds the values.
struct WantedColumn {
    std::string name;
    bool isAbsolute = false;
};
SeriesData readSeriesData(const ChartSeriesZAQObject&, const WantedColumn& x, const WantedColumn& y);
bool hasMonitorVariables(const ChartSeriesZAQObject&, const std::string& resultsFile);
std::string getMonitorDataFile(const std::string& resultsFile); // of several configurations the last
char getChartFileSeparator(const std::string& file);

bool reportMissingLocations(const ChartSeriesZAQObject&); // false: there are none
std::vector<LocationPart> getPartsForLine(const ChartSeriesZAQObject&, const ChartLineZAQObject&);
// The variable itself; for the line of a difference, that of the compared cases.
std::string getVariableForLine(const std::string& variable, const ChartLineZAQObject&);
void reportMissingVariable(const std::string& variable, const ChartSeriesZAQObject&, const ChartLineZAQObject&);
void throwWhenChartIsStopped();

} // namespace yol
