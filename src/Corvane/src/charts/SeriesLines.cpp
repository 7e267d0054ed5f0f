#include "Corvane/src/charts/SeriesLines.h"

#include "Corvane/src/charts/ChartLocations.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/SeriesCalculations.h"
#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"

#include <functional>
#include <span>

namespace yol {

namespace {

// The window gives each of their lines a colour and a symbol.
const std::set<std::string> turboCharts = {"Blade Loading Chart", "Circumferential Chart", "Hub to Shroud Chart",
                                           "Inlet to Outlet Chart"};

bool canShow(const ChartSeriesZAQObject& series, const std::string& caseName) {
    if (series.dataFromMonDatabase())
        return hasMonitorVariables(series, OpenCases::getFileForCase(caseName));
    const std::string locations = series.plotsExpression() ? "" : series.getSource();
    return locations.empty() || !getLocationParts(locations, caseName, series.getKindOfLocation()).empty();
}

// Of a formula over time whose places all name their cases: it is that of these. In the line of another it would have
// the same values, at the times of that one. None for others, and where it takes a difference itself, which is that of
// both compared cases.
Names findCasesOfFormula(const ChartSeriesZAQObject& series) {
    if (!series.getChart().isTimeChart() || !series.plotsExpression() ||
        std::ranges::any_of(ExpressionEvaluator::getVariablesUsed(series.getSource(), true, ""), dependsOnDifferences))
        return {};
    Names named;
    for (std::string& place : ExpressionEvaluator::getLocatorsUsed(series.getSource(), "")) {
        std::string caseName;
        PostWylLocatorsIF::parseLocatorForCase(place, caseName);
        if (caseName.empty() || isDifferenceCaseName(caseName))
            return {};
        named.push_back(resolveComparisonCaseName(caseName, false));
    }
    return named;
}

// The names for "Case Name", in the order in which the cases were loaded. The difference of compared ones is the last.
Names getCasesToShow(const ChartSeriesZAQObject& series) {
    if (series.dataFromFile())
        return {};
    std::vector<ZAQObject*> cases = series.getChart().getChartUpdater().getCases();
    const bool haveSameHistory = series.getChart().isTimeChart() && areComparedCasesOfOneFile();
    const Names named = haveSameHistory ? Names() : findCasesOfFormula(series);
    const auto isNamed = [&](const ZAQObject* object) { return std::ranges::count(named, object->getName()) > 0; };
    if (std::ranges::any_of(cases, isNamed))
        std::erase_if(cases, std::not_fn(isNamed));
    const auto isOfComparison = [](const ZAQObject* object) { return isComparedCase(object->getName()); };
    const bool areCompared =
        isComparisonModeActive() && !haveSameHistory &&
        std::ranges::count_if(cases, isOfComparison) == std::ranges::count_if(CaseObjects::getCases(), isOfComparison);
    Names names;
    for (const ZAQObject* object : cases)
        if (const std::string& name = object->getName();
            cases.size() == 1 || (areCompared && isComparedCase(name)) || canShow(series, name))
            names.push_back(areCompared ? comparisonAliasForCase(name) : name);
    if (haveSameHistory)
        std::erase(names, resolveComparisonCaseName("Case:2", false));
    const bool isSameInBoth = !named.empty(); // so there is nothing to subtract
    if (areCompared && !isSameInBoth && !(series.dataFromMonDatabase() && series.getChart().isHistogramChart()))
        names.emplace_back("Difference");
    return names;
}

// Like the series' other lines, in a colour that differs from the last one's.
void takeLook(ChartLineZAQObject& line, const ChartLineZAQObject& last) {
    for (const char* parameter : {"Chart Line Style", "Chart Symbol Style", "Auto Chart Line Colour"})
        line.setValueWithoutPending(parameter, last.getValue(parameter));
    for (const char* parameter : {"Chart Line Colour", "Chart Symbol Colour"}) {
        Names parts = StringUtilities::stringToVector(last.getValue(parameter), ',');
        std::ranges::rotate(parts, parts.begin() + !parts.empty());
        line.setValueWithoutPending(parameter, StringUtilities::vectorToString(parts, ", "));
    }
}

void addLine(ChartSeriesZAQObject& series) {
    int highest = 0;
    for (const ChartSeriesZAQObject* each : series.getChart().getSeries()) {
        for (const ChartLineZAQObject* line : each->getLines()) {
            if (int number = 0; std::sscanf(line->getName().c_str(), "Chart Line %9d", &number) == 1)
                highest = std::max(highest, number);
        }
    }
    ZAQObject* line = ObjectFactory::instance()->createObject(series.getPath(), "CHART LINE",
                                                              "Chart Line " + std::to_string(highest + 1));
    if (const auto lines = series.getLines(); !lines.empty() && turboCharts.contains(series.getChart().getName()))
        takeLook(dynamic_cast<ChartLineZAQObject&>(*line), *lines.back());
    ObjectDB::instance()->addObject(line);
    line->update(); // now, while the chart takes no notice
}

bool isOf(const ChartLineZAQObject& line, const std::string& caseName) {
    const std::string owner = line.getOwner();
    return caseName == owner || caseName == comparisonAliasForCase(owner);
}

// The line that has shown this case, or else one that is none of the others'.
ChartLineZAQObject& findLine(std::span<ChartLineZAQObject* const> lines, const std::string& caseName,
                             const Names& cases) {
    auto found = std::ranges::find_if(lines, [&](const auto* line) { return isOf(*line, caseName); });
    if (found == lines.end())
        found = std::ranges::find_if(lines, [&](const auto* line) {
            return std::ranges::none_of(cases, [&](const std::string& name) { return isOf(*line, name); });
        });
    return found == lines.end() ? *lines.front() : **found;
}

// The window names the lines of turbo charts, not their series.
std::string findTitle(const ChartSeriesZAQObject& series) {
    const std::string ofLine =
        turboCharts.contains(series.getChart().getName()) ? series.getLines().front()->getValue("Line Name") : "";
    return ofLine.empty() ? series.getValue("Series Name") : ofLine.substr(0, ofLine.find(" for "));
}

// The first line shows the first case, and so on, whichever were shown before. Looks go with their case.
void shareOutCases(ChartSeriesZAQObject& series, const Names& cases) {
    const bool withTime = areComparedCasesOfOneFile() && !series.getChart().isTimeChart();
    const std::vector<ChartLineZAQObject*> lines = series.getLines(), before = series.getValidLines();
    const std::string stem = findTitle(series);
    for (size_t i = 0; i < lines.size(); ++i) {
        ChartLineZAQObject& line = *lines[i];
        const bool isValid = i < std::max<size_t>(cases.size(), 1);
        std::string name = stem;
        bool isOfOther = false;
        if (i < cases.size()) {
            line.exchangeLooks(findLine(std::span(lines).subspan(i), cases[i], cases));
            isOfOther = !line.getOwner().empty() && !isOf(line, cases[i]);
            line.takeCase(cases[i]);
        } else if (!isComparisonModeActive()) { // "Case:1" means nothing now
            line.takeCase(line.getOwner());
        }
        if (cases.size() > 1 && isValid)
            name += " for " + caseLabelWithTime(cases[i], false, withTime);
        if (isValid && std::ranges::count(before, &line) == 0) // whoever has ordered them meanwhile didn't see it
            series.getChart().addToLinesOrder(series.getName(), line.getName());
        line.setValueWithoutPending("Is Valid", StringUtilities::boolToString(isValid));
        if (isValid && (line.getBoolValue("Use Automatic Line Naming") || (isOfOther && cases.size() > 1)))
            line.setValueWithoutPending("Line Name", name);
    }
}

Names describeLines(const ChartSeriesZAQObject& series) {
    Names lines;
    for (const ChartLineZAQObject* line : series.getValidLines())
        lines.push_back(line->getName() + '\n' + line->getValue("Case Name"));
    return lines;
}

} // namespace

bool validateCaseInLine(ChartSeriesZAQObject& series) {
    const Names before = describeLines(series), cases = getCasesToShow(series);
    for (size_t count = series.getLines().size(); count < std::max<size_t>(cases.size(), 1); ++count)
        addLine(series);
    shareOutCases(series, cases);
    return std::ranges::any_of(describeLines(series),
                               [&](const std::string& line) { return std::ranges::count(before, line) == 0; });
}

} // namespace yol
