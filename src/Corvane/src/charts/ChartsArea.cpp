/*
 * Joins charts to the rest of the program. registerCharts announces the chart, series and line
 * objects, the chart action, three queries and the result parameters, whose values are worked out
 * from a chart's current numbers when somebody asks. Those numbers belong to the ChartUpdater of
 * each chart, and the find functions here look them up there. The ChartObserver reacts when cases
 * are read, go or change their timestep: it marks series as pending, or has a time chart keep its
 * data, and computes nothing itself.
 */
#include "Corvane/src/charts/ChartsArea.h"

#include "Corvane/src/charts/ChartDataGenerator.h"
#include "Corvane/src/charts/ChartExecutor.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/SeriesCalculations.h"
#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/DataReader.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/CSVParser.h"
#include "yol/MonitorData/MonitorUtils.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ResultParameters.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

namespace {

// An unknown path gets an empty answer, while an object of another type at that path throws
// internal::error.
std::string answerChartViewData(const std::string& path) {
    ZAQObject* object = ObjectDB::instance()->getObjectByPath(path);
    if (!object)
        return "";
    auto* chart = dynamic_cast<ChartZAQObject*>(object);
    if (!chart)
        throw internal::error(UserMsg("Bad cast of %1 '%2' to %3.").arg("ZAQObject").arg(path).arg("ChartZAQObject"));
    return getChartData(*chart);
}

// For an mres file the answer comes from the last file in its list, the same one that readMonitors
// takes.
std::string answerMonitorVariables(const std::string& file) {
    return file.empty() ? "" : MonitorUtils::instance().getNamesAndLabels(getMonitorDataFile(file));
}

// Each section gives two lines: a section Run with columns X and Y becomes Run, then Result
// Fields="X","Y". A data::error from parsing is returned as text after "ERROR: " and does not
// reach the caller as an exception.
std::string answerCsvVariables(const std::string& file) {
    if (file.empty())
        return "";
    CSVParser parser(file);
    parser.separator = getChartFileSeparator(file);
    try {
        parser.parse();
    } catch (const data::error& error) {
        return "ERROR: " + UserMsg("No data could be read from the file '%1':\n").arg(file).str() + error.getMessage();
    }
    Names lines;
    for (const CSVParser::Section& section : parser.getSections()) {
        Names variables;
        for (const CSVParser::Column& column : section.columns)
            variables.push_back('"' + column.name + '"');
        lines.push_back(section.name);
        lines.push_back("Result Fields=" + StringUtilities::vectorToString(variables, ','));
    }
    return StringUtilities::vectorToString(lines, '\n');
}

// --- Results that stand in no chart: they are found in its numbers when somebody asks

template <class Data>
const Data* findOfLine(const ZAQObject& object, const Data* (ChartUpdater::*find)(const ChartSeriesZAQObject&,
                                                                                  const ChartLineZAQObject&) const) {
    // The pointer to a member function lets one lookup serve values, data and spectra. The object
    // must be a chart line, or the cast throws std::bad_cast. Callers take a null result as
    // "nothing there yet".
    const auto& line = dynamic_cast<const ChartLineZAQObject&>(object);
    const ChartSeriesZAQObject& series = line.getSeries();
    return (series.getChart().getChartUpdater().*find)(series, line);
}

// The heights of a histogram's bars.
std::string findCategoryValues(const ZAQObject& object, const std::string&) {
    const XYData* data = findOfLine(object, &ChartUpdater::findData);
    Names heights;
    for (const double height : data ? data->binTotals : std::vector<double>())
        heights.push_back(StringUtilities::toString(height, "%.16g"));
    return StringUtilities::vectorToString(heights, ',');
}

// Along x, then along y.
std::string findStatistic(const ZAQObject& object, const std::string& name) {
    // The keys must match the names that registerCharts defines, as figures.at throws
    // std::out_of_range for another one.
    static const std::map<std::string, double ValueStatistics::*> figures = {
        {"Statistics Min", &ValueStatistics::min},
        {"Statistics Max", &ValueStatistics::max},
        {"Statistics Mean", &ValueStatistics::mean},
        {"Statistics Variance", &ValueStatistics::variance}};
    const XYData* data = findOfLine(object, &ChartUpdater::findValues);
    const ValueStatistics x = data ? getStatistics(data->x.values) : ValueStatistics();
    if (x.count == 0)
        return "";
    const bool isHistory = dynamic_cast<const ChartLineZAQObject&>(object).getSeries().getChart().isTimeChart();
    // Over time, y has statistics of its own that need the whole data. Where there are bins, their
    // totals count as the y values, so the maximum of a histogram is its highest bar.
    const ValueStatistics y =
        isHistory
            ? getStatisticsOverTime(*data)
            : getStatistics(data->binTotals.empty() ? data->y.values
                                                    : ChartNumbers(data->binTotals.begin(), data->binTotals.end()));
    // Variance has squared units: m becomes (m)^2, whereas a value without units gets no brackets.
    const auto describe = [figure = figures.at(name)](const ValueStatistics& statistics, const std::string& units) {
        const bool isSquared = figure == &ValueStatistics::variance && !units.empty();
        return StringUtilities::floatAndUnitsToString(float(statistics.*figure),
                                                      isSquared ? "(" + units + ")^2" : units);
    };
    return describe(x, data->x.units) + "," + describe(y, data->y.units);
}

// The level of each, then its place.
std::string findPeaks(const ZAQObject& object, const std::string&) {
    const ChartSpectrum* spectrum = findOfLine(object, &ChartUpdater::findSpectrum);
    Names peaks;
    // Levels 3 and 1 at places 50 and 100 come out as 3,50,1,100, each with its units.
    for (const auto& [x, y] : spectrum ? spectrum->peaks : std::vector<ChartSpectrum::Peak>()) {
        peaks.push_back(StringUtilities::floatAndUnitsToString(y, spectrum->curve.y.units));
        peaks.push_back(StringUtilities::floatAndUnitsToString(x, spectrum->curve.x.units));
    }
    return StringUtilities::vectorToString(peaks, ',');
}

// The part of the history that the last spectrum was made from.
std::string findAnalysedRange(const ZAQObject& object, const std::string&) {
    const auto& chart = dynamic_cast<const ChartZAQObject&>(object);
    std::string range;
    // A later line with a spectrum overwrites the range of an earlier one, so the chart's order
    // decides. Without a spectrum the answer is empty.
    for (const auto& [series, line] : chart.getLinesInOrder())
        if (const ChartSpectrum* spectrum = chart.getChartUpdater().findSpectrum(*series, *line))
            range = StringUtilities::toString(spectrum->signalMin, "%12g") + "," +
                    StringUtilities::toString(spectrum->signalMax, "%12g");
    return range;
}

class ChartObserver : public CaseObserver {
    // Takes the numbers now and returns a function that gives them back later. Charts are matched
    // by path and not by pointer, so one deleted in between is passed over, and one created since
    // is left as it is.
    std::function<void()> remember() override {
        std::map<std::string, ChartUpdater::Numbers> numbers;
        for (ChartZAQObject* chart : ChartZAQObject::getAll())
            numbers[chart->getPath()] = chart->getChartUpdater().getNumbers();
        return [numbers = std::move(numbers)] {
            for (ChartZAQObject* chart : ChartZAQObject::getAll())
                if (const auto before = numbers.find(chart->getPath()); before != numbers.end())
                    chart->getChartUpdater().comeBack(before->second);
        };
    }

    void resultsRead(const std::string&) override { recomputeAll(); }
    void gone(const std::string&) override { recomputeAll(); }

    // What other charts show depends on the timestep, so their series are made anew. A time chart
    // covers all timesteps: its data stay and a render is scheduled, but during a change in
    // progress it is left alone.
    void timestepChanged(const std::string&) override {
        for (ChartZAQObject* chart : ChartZAQObject::getAll()) {
            if (!chart->isTimeChart()) {
                recompute(*chart);
            } else if (!DataReader::isTimestepChangeInProgress()) { // else the update is a long way off
                chart->getChartUpdater().keepDataUntilUpdate();
                chart->findScheduler("render")->setPending();
            }
        }
    }

    static void recomputeAll() {
        for (ChartZAQObject* chart : ChartZAQObject::getAll())
            recompute(*chart);
    }

    // A series with a file of its own takes nothing from a case, so no change of cases or
    // timesteps can alter it.
    static void recompute(const ChartZAQObject& chart) {
        for (ChartSeriesZAQObject* series : chart.getSeries()) {
            if (!series->dataFromFile())
                series->setPending();
        }
    }
};

} // namespace

void registerCharts() {
    ChartZAQObject::registerBaseType();
    ChartSeriesZAQObject::registerBaseType();
    ChartLineZAQObject::registerBaseType();
    ResultParameters::define("Category Values", findCategoryValues);
    for (const char* figure : {"Min", "Max", "Mean", "Variance"})
        ResultParameters::define("Statistics " + std::string(figure), findStatistic);
    ResultParameters::define("FFT Peaks", findPeaks);
    ResultParameters::define("FFT X Original Min Max", findAnalysedRange);
    addAction({"chart"}, new ChartExecutor);
    IQHCorvane::registerQueryFunction("chart view data", answerChartViewData);
    IQHCorvane::registerQueryFunction("available monitor variables", answerMonitorVariables);
    IQHCorvane::registerQueryFunction("available csv variables", answerCsvVariables);
}

std::unique_ptr<CaseObserver> makeChartObserver() {
    return std::make_unique<ChartObserver>();
}

} // namespace yol
