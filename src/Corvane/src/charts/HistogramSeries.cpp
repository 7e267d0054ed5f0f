// How the values of a variable on locations are distributed.

#include "Corvane/src/charts/ChartLocations.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/HistogramData.h"
#include "Corvane/src/charts/SeriesCalculations.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

namespace yol {

namespace {

// When set, the percentages refer to what lies within the bins. Otherwise values beyond the outer
// edges count in the whole too, so the bins may add up to less than 100.
const BoolFromEnvironment isPercentageOfShown("LUMORA_HISTOGRAM_PERCENTAGE_FROM_DISPLAYED");

// --- Values and weights

// At the vertices, or where the results have their values. A chosen kind of boundary values lies at the vertices.
VarLocation findLocation(const LocationPart& part, const std::string& variable, const std::string& boundaryValues) {
    if (Variable::getVarType(boundaryValues) == VarType::Hybrid)
        return VarLocation::Vertex;
    try {
        return FunctionCalculator::findPlaceOfValues(*part.geometry, variable);
    } catch (const expressions::error&) { // whoever asks for its values learns what is wrong with it
        return VarLocation::Vertex;
    }
}

// Ties a part to the one location chosen for it. Values and weights are both read through it, so
// that row i of one belongs to row i of the other; reading them at different locations would break
// that pairing.
struct Places {
    const LocationPart& part;
    VarLocation location;

    std::optional<ChartValues> getValues(const std::string& variable, const std::string& boundaryValues,
                                         bool isAbsolute) const {
        return location == VarLocation::Vertex ? part.getValues(variable, boundaryValues, isAbsolute)
                                               : part.getValuesIn(location, variable, isAbsolute);
    }
};

// Throws for anything but a surface. With two or more phases the flow is looked up under the name
// of a phase, from the last phase to the first, and the first one found is used alone, not a sum.
// None if no phase has it.
std::optional<ChartValues> getMassFlows(const Places& places) {
    const LocationPart& part = places.part;
    if (!part.object->isA("surface"))
        throw data::invalid(UserMsg("Cannot calculate Mass Flow for a locator of type '%1' for Histogram chart. Either "
                                    "select a different Location or do not select 'Mass Flow' as your Weighting.")
                                .arg(part.object->getType()));
    const Names phases = DataStorage::instance()->getPhases(
        1, SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(part.domain));
    if (phases.size() < 2)
        return places.getValues("Mass Flow", "", true);
    std::optional<ChartValues> flows;
    for (auto phase = phases.rbegin(); phase != phases.rend() && !flows; ++phase)
        flows = places.getValues(*phase + ".Mass Flow", "", true);
    return flows;
}

// Goes from the highest dimension down, so a geometry with both elements and faces is weighted by
// volume. One without even lines has no size, which collectValues treats as missing weights.
std::optional<ChartValues> getSizes(const Places& places) {
    const Geometry& geometry = *places.part.geometry;
    if (geometry.getNumElements() > 0)
        return places.getValues("Volume", "", true);
    if (geometry.getNumFaces() > 0)
        return places.getValues("Area", "", true);
    return geometry.getLines().empty() ? std::nullopt : places.getValues("Length", "", true);
}

// The first part with values also brings its name and units; later parts add only their numbers.
// That is how the "Count" that collectValues starts with gives way to the name of the weights.
void append(ChartValues& all, ChartValues more) {
    if (all.values.empty())
        all = std::move(more);
    else
        all.values.insert(all.values.end(), more.values.begin(), more.values.end());
}

// Joins the rows of all parts of a line. The y values are the weights: either none at all, so that
// each row counts as 1 in getTotals, or one for each x. Both are appended in the same pass to keep
// them aligned.
std::optional<XYData> collectValues(const ChartSeriesZAQObject& series, const ChartLineZAQObject& line) {
    const std::string name = series.getSetting("Chart X Variable"), variable = getVariableForLine(name, line);
    const std::string weighting = series.getSetting("Histogram Y Axis Weighting");
    const std::vector<LocationPart> parts = getPartsForLine(series, line);
    XYData data{{}, {"Count", ""}};
    for (const LocationPart& part : parts) {
        throwWhenChartIsStopped();
        const std::string boundaryValues = series.getSetting("X Variable Boundary Values");
        const Places places{part, findLocation(part, variable, boundaryValues)};
        auto values = places.getValues(variable, boundaryValues, series.isOn("X Variable Absolute Value"));
        // This has to come before the weights are read, or y would get rows that x lacks.
        if (!values) // some domains may lack it
            continue;
        append(data.x, std::move(*values));
        if (weighting != "Mass Flow" && weighting != "Geometrical")
            continue;
        std::optional<ChartValues> weights = weighting == "Mass Flow" ? getMassFlows(places) : getSizes(places);
        if (!weights) {
            reportChartWarning(
                SystemMsg("No data exists for %1 variable specified in series '%2' and line '%3' regarding '%4'.")
                    .arg(weighting)
                    .arg(series.getValue("Series Name"))
                    .arg(line.getValue("Line Name"))
                    .arg(part.object->getName()));
            // One part without weights gives up the whole line, because its values are already in
            // data.x and would have no partner in data.y.
            return {};
        }
        append(data.y, std::move(*weights));
    }
    if (data.size() == 0 && !parts.empty())
        reportMissingVariable(variable, series, line);
    data.x.name = name;
    return data.size() > 0 ? std::optional(std::move(data)) : std::nullopt;
}

// A series that isn't regular gets its lines from readSeriesData at the start, and the loop only
// removes the hidden ones. For a regular series the map starts empty and is filled line by line,
// except that a difference line is skipped when the variable itself is made of differences.
SeriesData calcHistogramSeries(const ChartSeriesZAQObject& series, LineFailures& failures) {
    const std::string variable = series.getSetting("Chart X Variable");
    SeriesData data;
    if (!series.isRegular())
        data = readSeriesData(series, {variable, series.isOn("X Variable Absolute Value")}, {"Count"});
    for (ChartLineZAQObject* line : series.getValidLines()) {
        const bool isComputed =
            series.isRegular() && !variable.empty() && !(line->isDifference() && isMadeOfDifferences(variable));
        if (!line->isShown())
            data.erase(line->getName());
        else if (isComputed)
            failures.tryTo(*line, [&] {
                if (std::optional<XYData> values = collectValues(series, *line))
                    data[line->getName()] = std::move(*values);
            });
    }
    return data;
}

// --- Bins

struct ValueRange {
    // Starts inside out, so the first value sets both ends and a range without values is
    // recognised by max < min. A single value of 5 gives 5 to 5, which isn't empty.
    double min = INFINITY, max = -INFINITY, smallestPositive = INFINITY;
    std::string units;

    bool isEmpty() const { return max < min; }

    void add(const XYData& line) {
        const ValueStatistics values = getStatistics(line.sourceEdges.empty() ? line.x.values : line.sourceEdges);
        if (values.count == 0)
            return;
        min = std::min(min, values.min);
        max = std::max(max, values.max);
        // Without a positive value smallestPositive stays infinite, which makes makeAutomaticBins
        // refuse logarithmic bins.
        if (values.smallestPositive > 0)
            smallestPositive = std::min(smallestPositive, values.smallestPositive);
        if (units.empty())
            units = line.x.units;
    }
};

// Numbers without units count in those of the values.
HistogramData makeGivenBins(const ChartZAQObject& chart, std::string units) {
    std::vector<Quantity> given;
    for (const std::string& item : StringUtilities::stringToVector(chart.getValue("Histogram Divisions"), ',')) {
        given.push_back(ExpressionEvaluator::evalSingleValue(item, "Histogram Divisions"));
        if (units.empty() && !given.back().getUnits().empty())
            units = EngineUnitSystemHandler::instance()->getPreferredUnitsFromUnits(given.back().getUnits());
    }
    std::vector<double> edges;
    // A second loop, because the units may come from a later item: in "1, 2 m" the 1 can be
    // converted only once the 2 has been read.
    for (Quantity& edge : given)
        edges.push_back(edge.convertTo(units).getVal());
    return HistogramData(std::move(edges));
}

// Returns none when there is nothing to divide: no values, a set range that doesn't ascend, or
// logarithmic scaling without a positive value below the upper end.
std::optional<HistogramData> makeAutomaticBins(const ChartZAQObject& chart, const ValueRange& values) {
    const int count = chart.getIntValue("Histogram Divisions Count");
    const auto range = chart.findRange("X", values.units);
    const bool isAutomatic = !range;
    const double min = range ? range->first : values.min, max = range ? range->second : values.max;
    if (chart.getBoolValue("X Axis Logarithmic Scaling")) {
        // A single positive value of 5 would give edges that don't ascend, so the bins then reach
        // from 2.5 to 10.
        const double widening = isAutomatic && values.smallestPositive == max ? 2 : 1;
        if (values.smallestPositive / widening < max * widening)
            return HistogramData::makeLogarithmic(values.smallestPositive / widening, max * widening, count);
    } else if (isAutomatic && min == max) {
        // When all values are 300, the bins span 299 to 301. At 1e9 a step of 1 would vanish once
        // getTotals rounds the edges to single precision, so the widening grows to 1000 there.
        const double widening = std::max(1., 1e-6 * std::abs(min));
        return HistogramData::makeEven(min - widening, max + widening, count, 1e-4);
    } else if (min < max) {
        // For 0 to 10 in 5 bins the outer edges move out by 0.0002, or by 0.00002 when the range
        // is set by the chart.
        return HistogramData::makeEven(min, max, count, isAutomatic ? 1e-4 : 1e-5);
    }
    return {};
}

// How much warmer it has become is no temperature. So the cases tell the categories, and their difference has a line
// only where all of it lies within these. A part of it would mislead.
void leaveOutDifferencesBeyond(const ValueRange& ofCases, const ChartZAQObject& chart, XYDataStorage& data) {
    for (const ChartSeriesZAQObject* series : chart.getSeries())
        for (const ChartLineZAQObject* line : series->getValidLines()) {
            SeriesData& lines = data[series->getName()];
            const auto found = line->isDifference() ? lines.find(line->getName()) : lines.end();
            if (found == lines.end())
                continue;
            ValueRange own;
            own.add(found->second);
            // With cases from 290 to 310, a difference from -2 to 3 is erased. One without any
            // defined values stays, since its empty range fails both tests.
            if (own.min < ofCases.min || own.max > ofCases.max)
                lines.erase(found);
        }
}

// Comma-separated, as makeGivenBins splits it. Sixteen digits write 0.1 as 0.1, where seventeen
// would show its binary rounding.
std::string listOf(const std::vector<double>& numbers) {
    Names texts;
    for (const double number : numbers)
        texts.push_back(StringUtilities::toString(number, "%.16g"));
    return StringUtilities::vectorToString(texts, ',');
}

void fillBins(const ChartZAQObject& chart, const HistogramData& bins, XYData& data) {
    using enum HistogramData::Measure;
    const bool inPercent = chart.getValue("Histogram Y Axis Value") == "Percentage";
    data.binTotals = bins.getTotals(data, !inPercent ? total : isPercentageOfShown ? percentOfShown : percentOfAll);
    // Only now, since getTotals has just read these as weights. From here on binTotals holds the
    // result, and y keeps merely its name and units.
    data.y.values = ChartNumbers();
    // "Count" becomes "Percentage of Count". The test keeps a name that already begins so from
    // getting the prefix twice.
    if (inPercent && !data.y.name.starts_with("Percentage"))
        data.y = {data.y.name.empty() ? "Percentage" : "Percentage of " + data.y.name, ""};
}

} // namespace

// Works in two passes, because all series share the same bins: the first collects every line and
// the range of its values, the second sorts them into the bins. The edges are handed out through
// binEdges, which stays untouched when no bins can be made.
XYDataStorage calcHistogramChart(ChartZAQObject& chart, std::vector<double>& binEdges, LineFailures& failures) {
    ProgressTracker progress(UserMsg("Calculating Histogram Chart"), false);
    for (const ChartSeriesZAQObject* series : chart.getSeries())
        progress.add(series->getName(), 1, 1);
    XYDataStorage data;
    ValueRange ofCases, ofDifferences;
    for (const ChartSeriesZAQObject* series : chart.getSeries()) {
        progress.start(series->getName());
        SeriesData& lines = data[series->getName()];
        failures.tryTo(*series, [&] { lines = calcHistogramSeries(*series, failures); });
        for (const ChartLineZAQObject* line : series->getValidLines())
            if (const auto found = lines.find(line->getName()); found != lines.end())
                (line->isDifference() ? ofDifferences : ofCases).add(found->second);
    }
    // Differences decide the range only if no other line has values; mixed in, they would stretch
    // the bins far beyond the cases.
    const ValueRange& range = ofCases.isEmpty() ? ofDifferences : ofCases;

    const bool isAutomatic = chart.getValue("Histogram Automatic Divisions") == "Automatic";
    const auto bins = isAutomatic ? makeAutomaticBins(chart, range) : makeGivenBins(chart, range.units);
    // Lines without bins can't be drawn as a histogram, so all are cleared, but the warning
    // appears only if there were any.
    if (!bins) {
        if (std::ranges::any_of(data, [](const auto& series) { return !series.second.empty(); }))
            reportChartWarning(SystemMsg("Error calculating histogram bin ranges."));
        for (auto& [series, lines] : data)
            lines.clear();
        return data;
    }
    // Given divisions or a set range keep the difference lines; what lies outside of the bins is
    // then left out of them by getTotals.
    if (isAutomatic && !ofCases.isEmpty() && !chart.findRange("X", range.units))
        leaveOutDifferencesBeyond(ofCases, chart, data);
    binEdges = bins->getEdges();
    // Writes the computed edges back, so that the setting lists the divisions in use.
    if (isAutomatic)
        chart.setValueWithoutPending("Histogram Divisions", listOf(binEdges));
    for (const ChartSeriesZAQObject* series : chart.getSeries()) {
        SeriesData& lines = data[series->getName()];
        for (ChartLineZAQObject* line : series->getLines()) {
            if (const auto found = lines.find(line->getName()); found != lines.end())
                fillBins(chart, *bins, found->second);
        }
    }
    return data;
}

} // namespace yol
