#include "Corvane/src/charts/SeriesLines.h"

#include "Corvane/src/charts/ChartLocations.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/SeriesCalculations.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"

namespace yol {

namespace {

// The turbo plots choose the cases of their lines themselves.
const std::set<std::string> turboCharts = {"Blade Loading Chart", "Circumferential Chart", "Hub to Shroud Chart",
                                           "Inlet to Outlet Chart"};

bool canShow(const ChartSeriesZAQObject& series, const std::string& caseName) {
    if (series.dataFromMonDatabase())
        return hasMonitorVariables(series, OpenCases::getFileForCase(caseName));
    const std::string locations = series.plotsExpression() ? "" : series.getSource();
    return locations.empty() || !getLocationParts(locations, caseName, series.getKindOfLocation()).empty();
}

// The names for "Case Name", those of a comparison first.
Names getCasesToShow(const ChartSeriesZAQObject& series) {
    if (series.dataFromFile())
        return {};
    Names names;
    for (const ZAQObject* object : CaseObjects::getCases())
        names.push_back(object->getName());
    if (names.size() > 1)
        std::erase_if(names, [&](const std::string& name) { return !canShow(series, name); });
    if (!isComparisonModeActive())
        return names;
    if (series.getChart().isTimeChart() && areComparedCasesOfOneFile()) { // they have the same history
        std::erase(names, resolveComparisonCaseName("Case:2", false));
        return names;
    }
    std::erase_if(names, isComparedCase);
    names.insert(names.begin(), {"Case:1", "Case:2"});
    if (!(series.dataFromMonDatabase() && series.getChart().isHistogramChart()))
        names.insert(names.begin(), "Difference");
    return names;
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
    ObjectDB::instance()->addObject(line);
    line->update(); // now, while the chart takes no notice
}

void exchangeLooks(ChartLineZAQObject& one, ChartLineZAQObject& other) {
    std::map<std::string, std::string> before;
    one.visitParameters([&](const ParameterFacets& facets, const std::string& value) { before[facets.name] = value; });
    for (const auto& [parameter, value] : before) {
        one.setValueWithoutPending(parameter, other.getValue(parameter));
        other.setValueWithoutPending(parameter, value);
    }
}

// The first, with the look of the case that it is about now.
void keepOneLine(ChartSeriesZAQObject& series, const Names& cases) {
    const std::vector<ChartLineZAQObject*> lines = series.getLines();
    ChartLineZAQObject& kept = *lines.front();
    if (!cases.empty() && kept.getOwner() != cases.front())
        for (ChartLineZAQObject* line : lines)
            if (line->getOwner() == cases.front()) {
                const std::string before = kept.getOwner();
                exchangeLooks(kept, *line);
                line->takeCase(before);
                break;
            }
    for (ChartLineZAQObject* line : lines)
        line->setValueWithoutPending("Is Valid", StringUtilities::boolToString(line == &kept));
    if (!cases.empty())
        kept.takeCase(cases.front());
    if (kept.getBoolValue("Use Automatic Line Naming"))
        kept.setValueWithoutPending("Line Name", series.getValue("Series Name"));
}

void shareOutCases(ChartSeriesZAQObject& series, Names cases) {
    const bool withTime = areComparedCasesOfOneFile() && !series.getChart().isTimeChart();
    const auto give = [&](ChartLineZAQObject& line, Names::iterator caseName, bool names) {
        line.setValueWithoutPending("Is Valid", "True");
        line.takeCase(*caseName);
        if (names)
            line.setValueWithoutPending("Line Name", series.getValue("Series Name") + " for " +
                                                         caseLabelWithTime(*caseName, false, withTime));
        cases.erase(caseName);
    };
    std::vector<ChartLineZAQObject*> free;
    for (ChartLineZAQObject* line : series.getLines()) {
        const std::string owner = line->getOwner();
        const auto found = std::ranges::find_if(
            cases, [&](const std::string& name) { return name == owner || name == comparisonAliasForCase(owner); });
        if (found != cases.end())
            give(*line, found, line->getBoolValue("Use Automatic Line Naming"));
        else
            free.push_back(line);
    }
    for (ChartLineZAQObject* line : free) {
        if (cases.empty())
            line->setValueWithoutPending("Is Valid", "False");
        else
            give(*line, cases.begin(), line->getBoolValue("Use Automatic Line Naming") || !line->getOwner().empty());
    }
}

Names describeLines(const ChartSeriesZAQObject& series) {
    Names lines;
    for (const ChartLineZAQObject* line : series.getValidLines())
        lines.push_back(line->getName() + '\n' + line->getValue("Case Name"));
    return lines;
}

} // namespace

bool areComparedCasesOfOneFile() {
    const auto fileOf = [](const char* alias) {
        return OpenCases::getFileForCase(resolveComparisonCaseName(alias, false));
    };
    return isComparisonModeActive() && fileOf("Case:1") == fileOf("Case:2");
}

bool validateCaseInLine(ChartSeriesZAQObject& series) {
    if (turboCharts.contains(series.getChart().getName()))
        return false;
    const Names before = describeLines(series), cases = getCasesToShow(series);
    for (size_t count = series.getLines().size(); count < std::max<size_t>(cases.size(), 1); ++count)
        addLine(series);
    if (cases.size() > 1)
        shareOutCases(series, cases);
    else
        keepOneLine(series, cases);
    return describeLines(series) != before;
}

} // namespace yol
