// Variables along locations, and what the other types of chart share with these.

#include "Corvane/src/charts/ChartLocations.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/SeriesCalculations.h"
#include "Corvane/src/compare/ComparisonZAQObject.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/ProgressReporting.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/FloatUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <numbers>

namespace yol {

// Lets the work go on when a line or series fails: the Error is kept with its title until settle.
// Nothing that calculate did is undone here, so it should store its result as its last step;
// calcXYSeries inserts a line after calcLine has returned, and a line that failed leaves no entry.
void LineFailures::tryTo(const ZAQObject& lineOrSeries, const std::function<void()>& calculate) {
    try {
        calculate();
    } catch (const Error& error) {
        add(lineOrSeries, error);
    }
}

// The type decides which parameter holds the title: a chart line has 'Line Name', and whatever
// else comes here is taken for a series.
void LineFailures::add(const ZAQObject& lineOrSeries, const Error& error) {
    const char* title = lineOrSeries.getType() == "CHART LINE" ? "Line Name" : "Series Name";
    failures_.emplace_back(lineOrSeries.getValue(title), error);
}

// Tells of equal messages once, under the first line that had them. Without lines the first
// failure is thrown instead of told: for failures a, a, b with no lines, b is warned of and a is
// thrown; with lines, a and b are both warned of.
void LineFailures::settle(const ChartZAQObject& chart, bool hasLines) const {
    std::set<std::string> told;
    for (const auto& [line, error] : failures_) {
        // Must be read before the insertion below, after which told is no longer empty.
        const bool isThrown = !hasLines && told.empty();
        if (told.insert(error.getMessage()).second && !isThrown)
            reportChartWarning(
                UserMsg("The chart '%1' lacks the line '%2':\n%3").arg(chart.getName()).arg(line).arg(error.getText()));
    }
    if (!hasLines && !failures_.empty())
        throw Error(failures_.front().second);
}

// What is left in the list after erase_if has no location and is reported name by name; true when
// there was at least one. getPartsForLine ignores the answer and still asks for the parts of the
// whole source.
bool reportMissingLocations(const ChartSeriesZAQObject& series) {
    Names missing = StringUtilities::stringToVector(series.getSource(), ',');
    std::erase_if(missing, existsAsLocation);
    for (const std::string& name : missing)
        Shortfalls::report(
            {UserMsg("The location '%1' of the series '%2' does not exist.").arg(name).arg(series.getName()),
             errorType::warning});
    return !missing.empty();
}

std::vector<LocationPart> getPartsForLine(const ChartSeriesZAQObject& series, const ChartLineZAQObject& line) {
    if (CaseObjects::getCases().empty())
        return {};
    reportMissingLocations(series);
    return getLocationParts(series.getSource(), line.getCase(), series.getKindOfLocation());
}

std::string getVariableForLine(const std::string& variable, const ChartLineZAQObject& line) {
    if (!line.isDifference())
        return variable;
    const std::string difference = createDifferenceVariableObject(variable);
    return difference.empty() ? differenceVariableName(variable) : difference; // which the caller reports as missing
}

// Warns at once, and leaves Shortfalls a check that looks the series up by its path again. That
// check gives nothing when the series is gone, the variable has come to exist or neither axis
// names it.
void reportMissingVariable(const std::string& variable, const ChartSeriesZAQObject& series,
                           const ChartLineZAQObject& line) {
    const UserMsg missing = UserMsg("No data exists for variable '%1' specified in the series '%2', line '%3'.")
                                .arg(variable)
                                .arg(series.getName())
                                .arg(line.getName());
    const UserMsg text = isUnknownVariable(variable) ? describeUnknownVariable(variable, missing) : missing;
    reportChartWarning(text);
    // A chart that is written says so by itself.
    Shortfalls::doubt(series.getPath(), [path = series.getPath(), variable, text]() -> std::optional<ErrorMsg> {
        const auto* now = dynamic_cast<const ChartSeriesZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
        // Reads now without a test, so it may be called only after !now was ruled out, which the
        // order of the condition below does.
        const auto names = [&](const char* parameter) { return now->getSetting(parameter) == variable; };
        if (!now || !isUnknownVariable(variable) || !(names("Chart X Variable") || names("Chart Y Variable")))
            return std::nullopt;
        return ErrorMsg(text, errorType::warning);
    });
}

void throwWhenChartIsStopped() {
    if (isWorkStopped())
        throw Interrupt();
}

namespace {

// For "Chart Count" the numbers are left to the caller.
std::optional<ChartValues> getXValues(const ChartSeriesZAQObject& series, const LocationPart& part) {
    const std::string name = series.getSetting("Chart X Variable"),
                      kind = series.getSetting("X Variable Boundary Values");
    // No values here: calcLine numbers the points itself, as the count runs on through the parts.
    if (name == chartCount)
        return ChartValues{name, ""};
    if (name != streamwiseFraction)
        return part.getValues(name, kind, series.isOn("X Variable Absolute Value"));
    std::optional<ChartValues> x = part.getValues("Streamwise Location", kind, false);
    // A part is scaled by its own range: with 2 to 6, a location of 3 becomes 0.25. When no range
    // is found or the values are all equal they stay unscaled, which avoids a division by zero.
    if (float min = 0, max = 0; x && FloatUtilities::getMinMax(x->values, min, max) && max > min) {
        // Undefined values are passed over, as scaling them would hide the breaks.
        for (double& value : x->values)
            value = FloatUtilities::isValidFloat(float(value)) ? float((value - min) / (max - min)) : value;
    }
    return x ? std::optional(ChartValues{name, "", std::move(x->values)}) : x;
}

// One for each part; those parts that lack a variable are taken out.
std::vector<XYData> getValuesOfParts(const ChartSeriesZAQObject& series, const ChartLineZAQObject& line,
                                     std::vector<LocationPart>& parts) {
    const std::string yName = getVariableForLine(series.getSetting("Chart Y Variable"), line);
    std::vector<XYData> values;
    bool lacksX = false, lacksY = false;
    // Takes the list out of parts so that the loop can refill it. Afterwards values[i] belongs to
    // parts[i], on which the indexing by piece.part in calcLine rests.
    for (const LocationPart& part : std::exchange(parts, {})) {
        auto y = part.getValues(yName, series.getSetting("Y Variable Boundary Values"),
                                series.isOn("Y Variable Absolute Value"));
        auto x = getXValues(series, part);
        lacksX |= !x;
        lacksY |= !y;
        if (x && y) {
            values.push_back({std::move(*x), std::move(*y)});
            parts.push_back(part);
        }
    }
    if (lacksY)
        reportMissingVariable(yName, series, line);
    if (lacksX)
        reportChartWarning(SystemMsg("No data exists for variable '%1' specified in object '%2'.")
                               .arg(series.getSetting("Chart X Variable"))
                               .arg(line.getName()));
    return values;
}

// Of the angle around the axis, which begins anew after a circle; else 0.
double getPeriod(const ChartValues& values) {
    // Converts a full circle to the units of the axis: 360 for degrees. Units that are no angle
    // don't convert and give 0, which switches off the wrapping in calcLine.
    ChartValues circle{"", "radian", {2 * std::numbers::pi}};
    return values.name == "Theta" && circle.convertTo(values.units) ? circle.values[0] : 0;
}

XYData calcLine(const ChartSeriesZAQObject& series, const ChartLineZAQObject& line) {
    std::vector<LocationPart> parts = getPartsForLine(series, line);
    // Shortens parts to those with both variables, so it must come before getPiecesInOrder, whose
    // indices then fit both lists.
    const std::vector<XYData> values = getValuesOfParts(series, line, parts);
    XYData data{{series.getSetting("Chart X Variable"), values.empty() ? "" : values.front().x.units},
                {series.getSetting("Chart Y Variable"), values.empty() ? "" : values.front().y.units}};
    std::vector<std::vector<Matter>> matter; // for the difference of two cases
    if (isComparisonModeActive())
        std::ranges::transform(parts, std::back_inserter(matter), &LocationPart::getMatter);
    const bool isCounted = data.x.name == chartCount;
    const double period = getPeriod(data.x);
    size_t count = 0;
    for (const LocationPiece& piece : getPiecesInOrder(parts)) {
        // No break comes before the first point. cutBreaks takes the size before the break is
        // added, which is the place that the break gets.
        if (piece.followsBreak && count > 0) {
            if (parts[piece.part].object->getValue("Line Type") == "Cut")
                data.cutBreaks.push_back(data.size());
            data.addBreak();
            // Keeps places as long as the values, with one undefined place for the break.
            data.places.push_back(Triplet::undefined());
        }
        const XYData& source = values[piece.part];
        const TripletYOLVector& places = parts[piece.part].geometry->getVertices();
        const auto add = [&](double x, int vertex) {
            data.add(x, source.y.values[size_t(vertex)],
                     matter.empty() ? Matter::Unknown : matter[piece.part][size_t(vertex)]);
            data.places.push_back(places[size_t(vertex)]);
        };
        for (size_t i = 0; i < piece.vertices.size(); ++i, ++count) {
            const int vertex = piece.vertices[i];
            const double x = isCounted ? double(count) : source.x.values[size_t(vertex)];
            const double back = data.size() == 0 ? 0 : data.x.values.back() - x; // to the last point
            // A jump back by 0.6 to 1.01 periods is the angle beginning anew: in degrees, 359
            // followed by 1 gives 361, a break and then 1. After a break the last x is UNDEFINED,
            // so the difference is far beyond these bounds and the point is added plainly.
            if (period == 0 || !(std::abs(back) > 0.6 * period && std::abs(back) < 1.01 * period)) {
                add(x, vertex);
                continue;
            }
            // The line goes on to the end of the circle, and from its start.
            add(float(x + std::copysign(period, back)), vertex);
            // Nothing follows the closing point of a piece, so a fresh start there would leave a
            // lone point after a break.
            if (i + 1 == piece.vertices.size())
                continue;
            data.addBreak();
            data.places.push_back(Triplet::undefined());
            add(x, vertex);
        }
    }
    return data;
}

// Such as an average round the axis, which has no difference in the domains.
bool isOfOneLocation(const std::string& variable) {
    const ZAQObject* object = DataStorage::instance()->getVariableObject(variable);
    return object && !object->getValue("Related Object").empty();
}

// Else the lines of the two cases are subtracted.
bool takesDifferenceFromVariable(const ChartSeriesZAQObject& series) {
    return series.getChart().getValue("Default Difference Line Calculation") == "From Variable" &&
           Preferences::instance()->getBoolValue("Enable Beta Features") &&
           !isMadeOfDifferences(series.getSetting("Chart Y Variable")) && !isUprightProfile(series) &&
           !isOfOneLocation(series.getSetting("Chart Y Variable"));
}

// Lines of unlike meshes have other points at equal counts.
bool countsOtherPlaces(const ChartSeriesZAQObject& series, const SeriesData& ofCases) {
    // Asked when the difference, the last line, is due, so ofCases has the lines of the cases made
    // so far. With none of them any_of is false and begin() isn't read.
    const std::string y = series.getSetting("Chart Y Variable");
    return series.getSetting("Chart X Variable") == chartCount && !isMadeOfDifferences(y) && !isOfOneLocation(y) &&
           std::ranges::any_of(ofCases,
                               [&](const auto& line) { return line.second.places != ofCases.begin()->second.places; });
}

SeriesData calcXYSeries(const ChartSeriesZAQObject& series, LineFailures& failures) {
    const WantedColumn x{series.getSetting("Chart X Variable"), series.isOn("X Variable Absolute Value")};
    const WantedColumn y{series.getSetting("Chart Y Variable"), series.isOn("Y Variable Absolute Value")};
    if (!series.isRegular())
        return readSeriesData(series, x, y);
    SeriesData data;
    // A series that isn't filled in yet gives no lines, and no failure either.
    if (x.name.empty() || y.name.empty() || series.getSource().empty())
        return data;
    for (const ChartLineZAQObject* line : series.getValidLines()) // the difference is the last
        if (!line->isDifference() || takesDifferenceFromVariable(series) || countsOtherPlaces(series, data))
            failures.tryTo(*line, [&] { data.insert_or_assign(line->getName(), calcLine(series, *line)); });
    return data;
}

} // namespace

// True when y is made of places and x is not, so that the profile has its locations along y. Time
// charts and a count or streamwise fraction on x are ruled out.
bool isUprightProfile(const ChartSeriesZAQObject& series) {
    const std::string x = series.getSetting("Chart X Variable");
    return series.isRegular() && !series.getChart().isTimeChart() &&
           isMadeOfPlaces(series.getSetting("Chart Y Variable")) && x != chartCount && x != streamwiseFraction &&
           !isMadeOfPlaces(x);
}

XYDataStorage calcXYChart(const std::vector<ChartSeriesZAQObject*>& wanted, LineFailures& failures) {
    XYDataStorage data;
    for (const ChartSeriesZAQObject* series : wanted) {
        // The entry is made before the calculation, so a series that fails still has its name,
        // with no lines. Failures of single lines are caught inside calcXYSeries; this one catches
        // what concerns the whole series, such as reading its data.
        SeriesData& lines = data[series->getName()];
        failures.tryTo(*series, [&] { lines = calcXYSeries(*series, failures); });
    }
    return data;
}

} // namespace yol
