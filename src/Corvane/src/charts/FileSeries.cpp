// Series from text files and from the monitors of a run.

#include "Corvane/src/charts/ChartLocations.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/SeriesCalculations.h"
#include "Corvane/src/objects/MeasuredUnits.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/UserMsg.h"
#include "yol/MonitorData/MonitorUtils.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

namespace yol {

namespace {

// Each row that is a point becomes one value of a histogram.
XYData asSamples(XYData rows) {
    // The y values move to the x side, where a histogram has its variable. The x values of the
    // rows are dropped, and y is left empty under the name Count.
    return {std::move(rows.y), {"Count", ""}};
}

// --- Text files

const CSVParser::Section& findSection(const CSVParser& file, const std::string& name) {
    // The reference points into the parser, which must outlive it. An empty name means the first
    // section, and DefaultSectionName also stands for a single section without a name. Otherwise
    // the name must match exactly, and the first match wins.
    const std::vector<CSVParser::Section>& sections = file.getSections();
    if (sections.empty())
        throw data::error(UserMsg("It holds no table."));
    if (name.empty() || (name == "DefaultSectionName" && sections.size() == 1 && sections[0].name.empty()))
        return sections[0];
    const auto found = std::ranges::find(sections, name, &CSVParser::Section::name);
    if (found == sections.end())
        throw data::error(UserMsg("It has no section '%1'.").arg(name));
    return *found;
}

// With an empty name the position in otherwise decides; the check for two columns keeps 0 and 1 in
// range.
ChartValues getColumn(const CSVParser::Section& section, const std::string& name, size_t otherwise) {
    if (section.columns.size() < 2)
        throw data::error(UserMsg("A chart needs two columns."));
    const auto found = name.empty() ? section.columns.begin() + std::ptrdiff_t(otherwise)
                                    : std::ranges::find(section.columns, name, &CSVParser::Column::name);
    if (found == section.columns.end())
        throw data::error(UserMsg("It has no variable '%1'.").arg(name));
    CSVParser::Column column = *found;
    column.checkNumbers();
    settleUnits(column);
    ChartNumbers values(column.values.begin(), column.values.end());
    // Nine digits tell a float, as exported ones are. Those of a late time are more than one can hold.
    const auto isSingle = [](double value) { return std::abs(float(value) - value) <= 5e-9 * std::abs(value); };
    // One value that fails keeps the whole column as read. 0.100000001 lies 4.9e-10 from its
    // float, within the 5e-10 allowed, and passes; a plain 0.1 lies 1.5e-9 away and fails. Values
    // that pass are replaced by the float itself.
    if (std::ranges::all_of(values, isSingle))
        std::ranges::transform(values, values.begin(), [](double value) { return float(value); });
    return {section.hasNames ? column.name : "", column.units, std::move(values)};
}

// To the units of the chart's variable, if they fit, else to those that the user prefers for such values.
void alignUnits(ChartValues& column, const WantedColumn& wanted, const char* nameless) {
    // Signs go before any conversion, so they are judged in the units of the file. That matters
    // where a conversion shifts the zero.
    if (wanted.isAbsolute)
        column.makeAbsolute();
    std::string units = getPreferredUnits(wanted.name);
    if (units.empty() && (wanted.name == "Time" || wanted.name == "Pressure")) // no results are loaded
        units = EngineUnitSystemHandler::instance()->getPreferredUnitFor(wanted.name);
    // A column without a name is taken for the wanted variable, in its preferred units already:
    // its numbers get a label and stay as they are.
    if (column.name.empty()) {
        column.name = wanted.name.empty() ? nameless : wanted.name;
        column.units = units;
    }
    const EngineUnitSystemHandler& system = *EngineUnitSystemHandler::instance();
    // A conversion is tried only if the one before it failed: first to the units of the chart's
    // variable, then by the column's own name, last by its units alone. Values without units are
    // not touched.
    if (!column.units.empty() && !column.convertTo(units) &&
        !column.convertTo(system.getPreferredUnitsForVariable(column.name)))
        column.convertTo(system.getPreferredUnitsFromUnits(column.units));
}

// Each count stands at the centre of its bin.
XYData fromBins(ChartValues edges, const ChartValues& counts) {
    // Edges 0, 10, 20 with counts 4 and 6 give the points (5, 4) and (15, 6). A count beside the
    // last edge is not read, and equal neighbours pass as ascending.
    if (!std::ranges::all_of(edges.values, isDefined) || !std::ranges::is_sorted(edges.values))
        throw data::error(UserMsg("The divisions of a histogram must ascend."));
    XYData data{{edges.name, edges.units}, {counts.name, counts.units}};
    for (size_t i = 0; i + 1 < edges.values.size(); ++i)
        data.add((edges.values[i] + edges.values[i + 1]) / 2, counts.values[i]);
    data.sourceEdges = std::move(edges.values);
    return data;
}

XYData readTextFile(const ChartSeriesZAQObject& series, const WantedColumn& wantedX, const WantedColumn& wantedY) {
    CSVParser file(series.getSource());
    file.separator = getChartFileSeparator(series.getSource());
    file.parse();
    const CSVParser::Section& section = findSection(file, series.getValue("File Data Section Name"));
    ChartValues x = getColumn(section, series.getValue("File Data X Variable"), 0);
    ChartValues y = getColumn(section, series.getValue("File Data Y Variable"), 1);
    const bool isHistogram = series.getChart().isHistogramChart(), hasBins = file.containsHistogramData(section.name);
    if (hasBins) {
        // Only the name is passed on, because absolute edges would lose their order: -10, 0, 10
        // would become 10, 0, 10, which fromBins refuses. The centres -5 and 5 are made absolute
        // afterwards, and the edges are cleared as they no longer fit them.
        alignUnits(x, {wantedX.name}, "Loaded X Values");
        alignUnits(y, wantedY, "Loaded Y Values");
        XYData bins = fromBins(std::move(x), y);
        if (wantedX.isAbsolute) {
            bins.x.makeAbsolute();
            bins.sourceEdges.clear();
        }
        return bins;
    }
    alignUnits(x, wantedX, "Loaded X Values");
    // The samples of a histogram stand in the y column but end up along x, so they follow the
    // chart's x variable in units and absolute values.
    alignUnits(y, isHistogram ? wantedX : wantedY, "Loaded Y Values");
    XYData rows{{x.name, x.units}, {y.name, y.units}};
    for (size_t i = 0; i < x.values.size(); ++i)
        rows.add(x.values[i], y.values[i]);
    return isHistogram ? asSamples(std::move(rows)) : rows;
}

// --- Monitors

// "TIME" stands for the time that goes with the other variable.
ChartValues readMonitor(const ChartSeriesZAQObject& series, const std::string& file, const std::string& axis,
                        const std::string& otherAxis) {
    MonitorUtils& monitors = MonitorUtils::instance();
    const std::string name = series.getValue("Monitor Data " + axis + " Variable");
    const std::string source =
        name == "TIME" ? monitors.getTimeVariable(file, series.getValue("Monitor Data " + otherAxis + " Variable"))
                       : name;
    const std::vector<float> values = monitors.getVariableData(file, source);
    ChartValues column{monitors.getVariableLabel(file, name), "", {values.begin(), values.end()}};
    // An empty result counts as a failure; whether the file exists only chooses the message.
    if (column.values.empty())
        throw data::error(YOLFile::exists(file) ? UserMsg("It has no variable '%1'.").arg(name)
                                                : UserMsg("Cannot open the file '%1'.").arg(file));
    if (series.getBoolValue("Monitor Data " + axis + " Variable Absolute Value"))
        column.makeAbsolute();
    return column;
}

XYData readMonitors(const ChartSeriesZAQObject& series, const std::string& resultsFile) {
    const std::string file = getMonitorDataFile(resultsFile);
    const ChartValues x = readMonitor(series, file, "X", "Y"), y = readMonitor(series, file, "Y", "X");
    XYData rows{{x.name, ""}, {y.name, ""}};
    // The shorter column limits the rows, and a pair with one undefined value is dropped whole, so
    // x and y stay in step.
    for (size_t i = 0; i < std::min(x.values.size(), y.values.size()); ++i) {
        if (isDefined(x.values[i]) && isDefined(y.values[i]))
            rows.add(x.values[i], y.values[i]);
    }
    return series.getChart().isHistogramChart() ? asSamples(std::move(rows)) : rows;
}

} // namespace

SeriesData readSeriesData(const ChartSeriesZAQObject& series, const WantedColumn& x, const WantedColumn& y) {
    SeriesData data;
    // Until both monitor variables are chosen there is nothing to read, and no warning is due.
    if (series.dataFromMonDatabase() &&
        (series.getValue("Monitor Data X Variable").empty() || series.getValue("Monitor Data Y Variable").empty()))
        return data;
    for (const ChartLineZAQObject* line : series.getValidLines()) {
        const std::string file =
            series.dataFromFile() ? series.getSource() : OpenCases::getFileForCase(line->getCase());
        // A difference of cases has no results file of its own, but a text file serves all lines
        // of its series alike.
        if (file.empty() || (line->isDifference() && !series.dataFromFile()))
            continue;
        // A line that fails with data::error gives a warning and the others go on. The right side
        // of the assignment is evaluated first, so a throw leaves no empty entry under the line's
        // name.
        try {
            data[line->getName()] =
                series.dataFromMonDatabase() ? readMonitors(series, file) : readTextFile(series, x, y);
        } catch (const data::error& error) {
            reportChartWarning(
                UserMsg("No data could be read from the file '%1':\n'%2'").arg(file).arg(error.getMessage()));
        }
    }
    return data;
}

// An empty label is taken to mean that the file lacks the variable.
bool hasMonitorVariables(const ChartSeriesZAQObject& series, const std::string& resultsFile) {
    const auto has = [file = getMonitorDataFile(resultsFile)](const std::string& variable) {
        return !MonitorUtils::instance().getVariableLabel(file, variable).empty();
    };
    return has(series.getValue("Monitor Data X Variable")) && has(series.getValue("Monitor Data Y Variable"));
}

// The last file in the list of an mres file stands for all of them.
std::string getMonitorDataFile(const std::string& resultsFile) {
    const bool hasSeveral = StringUtilities::toLowerCase(YOLFile::getExtension(resultsFile)) == "mres";
    return hasSeveral ? TROVDI::getMultiConfigurationFileList(resultsFile).back() : resultsFile;
}

// The extension alone decides. The query for CSV variables uses this too, so it splits a file just
// as readTextFile does.
char getChartFileSeparator(const std::string& file) {
    const std::string extension = YOLFile::getExtension(file);
    return extension == "xy" || extension == "out" || extension == "ard" ? ' ' : ',';
}

} // namespace yol
