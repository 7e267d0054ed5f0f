/*
 * Implements the tree of chart, series and lines whose parameters say what is plotted and from
 * where. Children reach their parent by its path in ObjectDB, and parents list their children by
 * type. A change runs upwards as an event: a line hands it to its series, which clears its own
 * data in the updater of the chart, and "render" on the chart then computes what is missing.
 * Beside the tree, the chart keeps the order of its lines as one text parameter, which new lines
 * add themselves to.
 */
#include "Corvane/src/charts/ChartZAQObject.h"

#include "Corvane/src/charts/ChartConverter.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "yol/Error/UserMsg.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ResultParameters.h"

namespace yol {

namespace {

// Expressions of time charts would mean the object by these.
void refuseReservedName(const std::string& name, const char* type) {
    static const std::set<std::string> reserved = {
        "Time", "Accumulated Time Step", "atstep", "Current Time Step", "Sequence Step", "t", "sstep"};
    // The match is exact: "Time" is refused, "time" is not.
    if (reserved.contains(name))
        throw data::error(UserMsg("Cannot use '%1' for %2 name as it is reserved.").arg(name).arg(type));
}

// Children of other types are skipped, and the order of getChildObjects() is kept.
template <class Child>
std::vector<Child*> getChildren(const ZAQObject& parent) {
    std::vector<Child*> children;
    for (ZAQObject* object : parent.getChildObjects()) {
        if (auto* child = dynamic_cast<Child*>(object))
            children.push_back(child);
    }
    return children;
}

} // namespace

// --- Lines

void ChartLineZAQObject::initialize(const std::string& parentPath, const std::string& name) {
    // Comes first, so that a reserved name throws before the base class or the lines order has
    // taken it up.
    refuseReservedName(name, "CHART LINE");
    GenericZAQObject::initialize(parentPath, name);
    // A line with another kind of parent, or none, is simply not entered. getSeries() would throw
    // here instead.
    if (auto* series = dynamic_cast<ChartSeriesZAQObject*>(ObjectDB::instance()->getObjectByPath(parentPath)))
        series->getChart().addToLinesOrder(series->getName(), name);
}

// The chart's "render" follows each of these events by itself.
void ChartLineZAQObject::calculate(const std::string& event) {
    // The series acts on "top" alone, and then drops the data of all its lines, not just of this
    // one.
    getSeries().calculate(event);
}

ChartSeriesZAQObject& ChartLineZAQObject::getSeries() const {
    auto* series = dynamic_cast<ChartSeriesZAQObject*>(ObjectDB::instance()->getObjectByPath(getParentPath()));
    if (!series)
        throw data::error(UserMsg("Error obtaining chart line series object for %1.").arg(getName()));
    return *series;
}

// Outside comparison mode a line whose case is named "Difference" is treated like the others.
bool ChartLineZAQObject::isDifference() const {
    return isComparisonModeActive() && getValue("Case Name") == "Difference";
}

std::string ChartLineZAQObject::getCase() const {
    return resolveComparisonCaseName(getValue("Case Name"), false);
}

// The name of a difference case stands for itself; other names are resolved to a case.
static std::string findOwner(const std::string& caseName) {
    return isDifferenceCaseName(caseName) ? caseName : resolveComparisonCaseName(caseName, false);
}

// The owner found by takeCase() holds for as long as "Case Name" still has the text stored then,
// even if that text would resolve to another case by now. Once the parameter is changed, the new
// name is resolved at each call.
std::string ChartLineZAQObject::getOwner() const {
    const std::string caseName = getValue("Case Name");
    return caseName == shownAs_ ? shown_ : findOwner(caseName);
}

// Fixes the owner at this moment: shownAs_ keeps the name as given, shown_ what it resolved to.
// Both must be set together, as getOwner() trusts shown_ only while shownAs_ equals the parameter.
void ChartLineZAQObject::takeCase(const std::string& caseName) {
    setValueWithoutPending("Case Name", caseName);
    shownAs_ = caseName;
    shown_ = findOwner(caseName);
}

// Swaps the parameters of two lines, while each object keeps its name and its place in the tree.
// With "Case Name" A here and B there, A is saved first, this line takes B, and the other then
// gets the saved A.
void ChartLineZAQObject::exchangeLooks(ChartLineZAQObject& other) {
    if (&other == this)
        return;
    std::map<std::string, std::string> before;
    visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        // Results stay with the line they belong to.
        if (!ResultParameters::get(facets))
            before[facets.name] = value;
    });
    for (const auto& [parameter, value] : before) {
        setValueWithoutPending(parameter, other.getValue(parameter));
        other.setValueWithoutPending(parameter, value);
    }
    // These go along with "Case Name". Left behind, they would no longer match it, and getOwner()
    // would resolve the name afresh.
    std::swap(shownAs_, other.shownAs_);
    std::swap(shown_, other.shown_);
}

// --- Series

void ChartSeriesZAQObject::initialize(const std::string& parentPath, const std::string& name) {
    refuseReservedName(name, "CHART");
    GenericZAQObject::initialize(parentPath, name);
}

// A variable that came into being only while the chart is gathered would outdate its values at once.
static void makeNamedVariables(const ChartSeriesZAQObject& series) {
    for (const char* axis : {"Chart X Variable", "Chart Y Variable"})
        PostExpressionServer::makeNamedVariable(series.getSetting(axis));
}

// Events other than "top" leave the data alone. The numbers are only cleared here; the update of
// the chart gathers them again.
void ChartSeriesZAQObject::calculate(const std::string& event) {
    if (event != "top")
        return;
    makeNamedVariables(*this);
    getChart().getChartUpdater().clearDataForSeries(getName());
}

ChartZAQObject& ChartSeriesZAQObject::getChart() const {
    auto* chart = dynamic_cast<ChartZAQObject*>(ObjectDB::instance()->getObjectByPath(getParentPath()));
    if (!chart)
        throw data::error(UserMsg("Error obtaining chart series chart object for %1.").arg(getName()));
    return *chart;
}

std::vector<ChartLineZAQObject*> ChartSeriesZAQObject::getLines() const {
    return getChildren<ChartLineZAQObject>(*this);
}

std::vector<ChartLineZAQObject*> ChartSeriesZAQObject::getValidLines() const {
    std::vector<ChartLineZAQObject*> lines = getLines();
    std::erase_if(lines, [](const ChartLineZAQObject* line) { return !line->isValid(); });
    return lines;
}

// The parameter is passed without "Default ": unless the series has its own data selection, "Chart
// X Variable" is read from "Default Chart X Variable" of the chart.
std::string ChartSeriesZAQObject::getSetting(const std::string& parameter) const {
    return getBoolValue("Chart Line Custom Data Selection") ? getValue(parameter)
                                                            : getChart().getValue("Default " + parameter);
}

bool ChartSeriesZAQObject::isOn(const std::string& setting) const {
    return StringUtilities::isTrue(getSetting(setting));
}

bool ChartSeriesZAQObject::dataFromFile() const {
    return dataFromMonDatabase() ? getValue("Monitor Data Source") == "File" : !isRegular();
}

// Every type of time chart but "Point" counts as an expression.
bool ChartSeriesZAQObject::plotsExpression() const {
    return getChart().isTimeChart() && getValue("Time Chart Type") != "Point";
}

std::string ChartSeriesZAQObject::getSource() const {
    // Monitor data must be asked about first, because dataFromFile() is also true for a monitor
    // file, whose name is in another parameter. Monitor data that come from no file have an empty
    // source.
    if (dataFromMonDatabase())
        return dataFromFile() ? getValue("Monitor Data Filename") : "";
    if (dataFromFile())
        return getValue("Chart Line Filename");
    if (plotsExpression())
        return getValue("Time Chart Expression");
    return getValue(getChart().isTimeChart() ? "Time Chart Location" : "Location");
}

// A chart along locations asks for lines, but shows the points of others too.
std::string ChartSeriesZAQObject::getKindOfLocation() const {
    return getChart().isTimeChart()        ? "point-only, geometry"
           : getChart().isHistogramChart() ? "geometry"
                                           : "line, geometry";
}

// --- Charts

ChartZAQObject::ChartZAQObject() {
    registerConverter(new ChartConverter);
}

ChartZAQObject& ChartZAQObject::find(const std::string& name) {
    if (auto* chart = dynamic_cast<ChartZAQObject*>(findNamedObject(name, {"CHART"})))
        return *chart;
    // The second search, without a type, only picks the message: an object that exists but is no
    // chart gives the first text, an unknown name the second.
    const char* text =
        findNamedObject(name) ? "Invalid chart name specified: '%1'." : "Invalid object name specified: '%1'.";
    throw zaq::invalid(UserMsg(text).arg(name));
}

std::vector<ChartZAQObject*> ChartZAQObject::getAll() {
    std::vector<ChartZAQObject*> charts;
    // The cast is to a reference, so an object of type "CHART" of another class would throw
    // std::bad_cast instead of being left out.
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("CHART"))
        charts.push_back(&dynamic_cast<ChartZAQObject&>(*object));
    return charts;
}

void ChartZAQObject::initialize(const std::string& parentPath, const std::string& name) {
    refuseReservedName(name, "CHART");
    GenericZAQObject::initialize(parentPath, name);
}

// "top" discards the numbers of all series, "fft" just the spectra, so that the data they are
// computed from can be used again. Neither computes anything; that is left to "render", which is
// not forced and therefore lets a time chart merely note that it needs a refresh.
void ChartZAQObject::calculate(const std::string& event) {
    if (event == "top") {
        for (const ChartSeriesZAQObject* series : getSeries())
            makeNamedVariables(*series);
        updater_.clearAllData();
    } else if (event == "fft") {
        updater_.clearSpectra();
    } else if (event == "render") {
        updater_.updateChart(false);
    }
}

void ChartZAQObject::findDependencies(const ParameterFacets& facets, const std::string& value,
                                      std::vector<Dependency>& found, std::set<std::string>& mentioned) const {
    GenericZAQObject::findDependencies(facets, value, found, mentioned);
    // Parameters come here one by one, so tying the addition to a single one enters it once per
    // chart.
    if (facets.name != "Chart Type") // it stands for the chart as a whole
        return;
    mentioned.insert("UNIT SYSTEM");
    // The "render" of the chart is tied to the units, not its "top", which would clear all data.
    if (const auto* units = dynamic_cast<GenericZAQObject*>(ObjectDB::instance()->getObjectByPath("/UNIT SYSTEM")))
        found.push_back({findScheduler("render"), units->findScheduler("top")});
}

// With empty units the number is returned in the unit the parameter itself has.
double ChartZAQObject::getLimit(const std::string& parameter, const std::string& units) const {
    Quantity limit = getQuantityValue(parameter);
    return (units.empty() ? limit : limit.convertTo(units)).getVal();
}

// Nothing is returned for an automatic range, nor when a limit has a unit that cannot be converted
// to that of the axis, such as a limit in metres on an axis in seconds. Both limits are tested
// before either is converted. A limit without a unit, or an axis without one, passes the test.
std::optional<std::pair<double, double>> ChartZAQObject::findRange(const std::string& axis,
                                                                   const std::string& units) const {
    if (getBoolValue(axis + " Axis Automatic Range"))
        return {};
    const std::string min = "Min " + axis, max = "Max " + axis;
    for (const std::string& limit : {min, max}) {
        const std::string own = getQuantityValue(limit).getUnits();
        if (!own.empty() && !units.empty() && !UnitsConverter::instance().canConvert(own, units))
            return {};
    }
    return std::pair(getLimit(min, units), getLimit(max, units));
}

std::vector<ChartSeriesZAQObject*> ChartZAQObject::getSeries() const {
    return getChildren<ChartSeriesZAQObject>(*this);
}

// An empty order means all valid lines as they stand in the tree; otherwise lines that are not
// listed are left out. If the tree has S1 with L1 and L2, and S2 with L1, the order "S2,L1,S1,L1"
// gives S2/L1, then S1/L1, and drops S1/L2.
std::vector<std::pair<ChartSeriesZAQObject*, ChartLineZAQObject*>> ChartZAQObject::getLinesInOrder() const {
    const LineNames order = getLinesOrder();
    const auto placeOf = [&](const std::pair<ChartSeriesZAQObject*, ChartLineZAQObject*>& line) {
        return std::ranges::find(order, std::pair(line.first->getName(), line.second->getName()));
    };
    std::vector<std::pair<ChartSeriesZAQObject*, ChartLineZAQObject*>> lines;
    for (ChartSeriesZAQObject* series : getSeries()) {
        for (ChartLineZAQObject* line : series->getValidLines()) {
            if (order.empty() || placeOf({series, line}) != order.end())
                lines.emplace_back(series, line);
        }
    }
    // The key is the position in the order. When that is empty, all keys are its end, and the
    // stable sort keeps the sequence of the tree.
    std::ranges::stable_sort(lines, {}, placeOf);
    return lines;
}

// A line already listed keeps its place; a new one goes to the end. Without an entry it would be
// missing from getLinesInOrder() as soon as others are listed.
void ChartZAQObject::addToLinesOrder(const std::string& series, const std::string& line) {
    LineNames order = getLinesOrder();
    if (std::ranges::find(order, std::pair(series, line)) != order.end())
        return;
    order.emplace_back(series, line);
    setLinesOrder(order);
}

// Drops the names of lines that no longer exist, and repeated ones.
void ChartZAQObject::tidyLinesOrder() {
    LineNames order;
    for (const auto& names : getLinesOrder()) {
        // Of repeated names the last one counts: A, B, A becomes B, A.
        std::erase(order, names);
        if (ObjectDB::instance()->hasObject(getPath() + "/CHART SERIES:" + names.first + "/CHART LINE:" + names.second))
            order.push_back(names);
    }
    setLinesOrder(order);
}

ChartZAQObject::LineNames ChartZAQObject::getLinesOrder() const {
    const Names items = StringUtilities::stringToVector(getValue("Chart Lines Order"), ',');
    LineNames order;
    // The list is flat, with series and line in turn: "S1,L1,S2,L3" gives (S1, L1) and (S2, L3).
    // Testing i + 1 ignores a single name left at the end and copes with an empty list.
    for (size_t i = 0; i + 1 < items.size(); i += 2)
        order.emplace_back(items[i], items[i + 1]);
    return order;
}

// Writes the same flat form that getLinesOrder() reads, replacing the whole list.
void ChartZAQObject::setLinesOrder(const LineNames& order) {
    Names items;
    for (const auto& [series, line] : order)
        items.insert(items.end(), {series, line});
    setValueWithoutPending("Chart Lines Order", StringUtilities::vectorToString(items, ','));
}

} // namespace yol
