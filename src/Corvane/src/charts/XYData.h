#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/FieldValues.h"

#include <map>
#include <string>
#include <vector>

namespace yol {

// In double precision: an hour after its start a signal needs the tenth digit of its times.
using ChartNumbers = std::vector<double, UnfilledAllocator<double>>;

// What one line of a chart has along one axis.
struct ChartValues {
    std::string name, units;
    ChartNumbers values{}; // UNDEFINED where the line is broken

    std::string getLabel() const { return units.empty() ? name : name + " [ " + units + " ]"; }
    bool convertTo(const std::string& wantedUnits); // false, and nothing changes, when the units don't fit
    void makeAbsolute();
};

// What a point lies in. Unknown, too, where each case may have the location at another place, and on walls.
enum class Matter : uint32_t { Unknown, Fluid, Solid, Kinds };
// Of a value that is made from several points: equal only when each of them is.
inline Matter operator+(Matter some, Matter next) {
    return Matter(uint32_t(some) * uint32_t(Matter::Kinds) + uint32_t(next));
}

// The numbers of one line of a chart.
struct XYData {
    ChartValues x, y;                // of a histogram: its values and their weights, if these are not 1
    std::vector<size_t> cutBreaks{}; // ascending places of the breaks between the pieces of a cut line
    std::vector<double> binTotals{}; // of a histogram
    ChartNumbers sourceEdges{};      // when the values are the centres of bins in a file
    std::vector<Triplet> places{};   // of each point, when the line follows a location
    std::vector<Matter> matter{};    // of the points up to the last one for which it is known

    size_t size() const { return x.values.size(); }
    bool hasPoint(size_t i) const;
    bool hasPoints() const; // or values in the bins of a histogram
    Matter getMatter(size_t i) const { return i < matter.size() ? matter[i] : Matter::Unknown; }
    void add(double xValue, double yValue, Matter in = Matter::Unknown); // a break when a value is undefined
    void addBreak();
};

// With what lies beside a limit by rounding alone, as the time 1.5000000000000002 s beside 1.5 s.
std::pair<double, double> withRounding(const std::pair<double, double>& range, const ChartNumbers& x);
inline bool isInRange(double x, const std::pair<double, double>& range) {
    return x >= range.first && x <= range.second;
}

using SeriesData = std::map<std::string, XYData>;        // by the names of the lines
using XYDataStorage = std::map<std::string, SeriesData>; // by the names of the series

// Of the defined values; all 0 when there are none.
struct ValueStatistics {
    size_t count = 0;
    double min = 0, max = 0, mean = 0;
    double variance = 0; // of a sample: with count - 1 as the divisor
    double smallestPositive = 0;
};
ValueStatistics getStatistics(const ChartNumbers& values);
// Of y, where each point counts for the time around it: solvers take short and long steps. x must grow.
ValueStatistics getStatisticsOverTime(const XYData& history);

// first - second, at each x of either line where the other one has values. A line that turns back in x, as round a
// blade, has several there: those count that lie nearest to each other. Where one has a solid and the other a fluid in
// its place, there is a gap.
XYData subtractLines(const XYData& first, const XYData& second, bool isAbsolute);

// Tells the user of something that a chart lacks; the work goes on.
struct MessageText;
void reportChartWarning(const MessageText&, const CodePlace& place = CodePlace::current());

} // namespace yol
