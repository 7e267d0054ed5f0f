/*
 * Finds which cases a chart's expressions read besides the case of the line that shows them, so
 * that a walk through the timesteps of one case can take the others along. Two sources are joined:
 * a search for "CASE:" in the gathered texts of the chart, and the formulas that stand behind its
 * series. NamedCases is built anew from both, and its callers pick from its two sets by whether
 * the cases keep step. The checks per series set the named cases against those of the visible
 * lines.
 */
#include "Corvane/src/charts/NamedCases.h"

#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/SeriesLines.h"
#include "Corvane/src/commands/ZAQObjectDependencyUtilities.h"
#include "Corvane/src/loading/RunsAtRest.h"
#include "Corvane/src/loading/TimestepMatch.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

// What the chart's own texts say, and those of the user's objects and expressions that it is made from.
static std::string gatherTexts(const ChartZAQObject& chart) {
    // Each value ends with a line break, so that a name can't be found across the end of one value
    // and the start of the next.
    std::string texts;
    const auto add = [&](const ZAQObject* object) {
        if (object)
            object->visitParameters([&](const ParameterFacets&, const std::string& value) { texts += value + '\n'; });
    };
    add(&chart);
    add(ExpressionsZAQObject::find());
    for (const ChartSeriesZAQObject* series : chart.getSeries())
        add(series);
    // A path that has no object in the database is passed over.
    for (const std::string& path : ZAQObjectDependencyUtilities::getAllObjectsThisItemDependsOn(chart.getPath()))
        if (const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path); object && object->isA("deletable"))
            add(object);
    // NamedCases puts what it looks for in lower case too, so capitals make no difference.
    return StringUtilities::toLowerCase(texts);
}

namespace {

using Formulas = std::set<std::string>;

// By what the user sees in the series: a formula, a variable or a point.
std::vector<std::pair<std::string, Formulas>> findFormulas(const ChartSeriesZAQObject& series) {
    // Pairs each text with the formulas behind it, so that a caller can name the text that the
    // user knows. A variable at two places gives four pairs: the variable, the X expression and
    // the two places. An expression gives two, since its source is the formula itself and no list
    // of places.
    const bool isFormula = series.plotsExpression();
    std::vector<std::pair<std::string, Formulas>> found;
    for (const std::string& text : {isFormula ? series.getSource() : series.getSetting("Time Chart Variable"),
                                    series.getSetting("Time Chart X Expression")})
        found.emplace_back(text, ZAQObjectDependencyUtilities::getFormulasBehind(text));
    for (const std::string& place : isFormula ? Names() : splitListValue(series.getSource()))
        found.emplace_back(place, ZAQObjectDependencyUtilities::getFormulasBehind(
                                      findNamedInEachCase(place, series.getKindOfLocation())));
    return found;
}

struct NamedCases {
    explicit NamedCases(const ChartZAQObject& chart) {
        const std::vector<ZAQObject*> cases = CaseObjects::getCases();
        // With fewer than two cases the texts stay empty, none of the searches below finds
        // anything, and both sets stay empty.
        const std::string texts = cases.size() > 1 ? gatherTexts(chart) : "";
        const auto says = [&](const std::string& text) {
            return texts.find(StringUtilities::toLowerCase(text)) != std::string::npos;
        };
        // A case may be written by its name or by its label; the set keeps the name either way.
        for (const ZAQObject* object : cases)
            for (const std::string& written : {object->getName(), caseLabelWithTime(object->getName(), false, false)})
                if (says("CASE:" + written))
                    all.insert(object->getName());
        for (const ChartSeriesZAQObject* series : chart.getSeries())
            if (cases.size() > 1 && series->isRegular())
                for (const auto& [shown, formulas] : findFormulas(*series))
                    all.merge(findNamedCases(formulas));
        // Outside comparison mode nothing goes into compared, so findCompanions gives no cases
        // unless they keep step.
        if (!isComparisonModeActive())
            return;
        const auto [first, second] = getComparedCaseNames();
        // "CASE:2" alone brings both compared cases into all, but leaves compared empty: that one
        // is for differences.
        const bool isDifference = says(".Difference") || says("CASE:Difference");
        if (isDifference || says("CASE:1") || says("CASE:2"))
            all.insert({first, second});
        if (isDifference && !areComparedCasesOfOneFile()) // else one of them is the time that all others differ from
            compared = {first, second};
    }

    // What goes into compared was put into all just before, so it holds no name that all lacks.
    std::set<std::string> all, compared; // of which the chart shows a difference
};

} // namespace

std::set<std::string> findCompanions(const ChartZAQObject& chart) {
    const NamedCases named(chart);
    return TimestepMatch::keepsStep() ? named.all : named.compared;
}

static std::set<std::string> findShownCases(const ChartSeriesZAQObject& series) {
    std::set<std::string> cases;
    // Hidden lines don't count. The line of a difference stands for both compared cases.
    for (const ChartLineZAQObject* line : series.getValidLines()) {
        if (line->isShown() && line->isDifference())
            cases.insert({getComparedCaseNames().first, getComparedCaseNames().second});
        else if (line->isShown())
            cases.insert(line->getCase());
    }
    return cases;
}

// One visible line of a different case is enough. With lines of A and B and a formula that names
// A, the line of B reads another case. Without visible lines the answer is false.
static bool readsOtherCases(const ChartSeriesZAQObject& series) {
    const std::set<std::string> shown = findShownCases(series);
    for (const auto& [text, formulas] : findFormulas(series))
        for (const std::string& named : findNamedCases(formulas))
            if (std::ranges::any_of(shown, [&](const std::string& caseName) { return caseName != named; }))
                return true;
    return false;
}

bool readOtherCases(const std::vector<ChartSeriesZAQObject*>& wanted) {
    return isComparisonModeActive() || std::ranges::any_of(wanted, [](const ChartSeriesZAQObject* series) {
               return series->isRegular() && readsOtherCases(*series);
           });
}

// Gives the first text that is out of step, not all of them. If the line of A is visible and a
// formula names B, which is no companion, standsStill decides whether B stays behind.
static std::string findFormulaOutOfStep(const ChartSeriesZAQObject& series, const std::set<std::string>& companions) {
    const std::set<std::string> shown = findShownCases(series);
    const auto isOutOfStep = [&](const Formulas& formulas) {
        return std::ranges::any_of(findNamedCases(formulas), [&](const std::string& other) {
            return !companions.contains(other) && std::ranges::any_of(shown, [&](const std::string& caseName) {
                return standsStill(other, caseName);
            });
        });
    };
    for (const auto& [text, formulas] : findFormulas(series))
        if (isOutOfStep(formulas))
            return text;
    return "";
}

Names findFormulasOutOfStep(const ChartZAQObject& chart, const std::vector<ChartSeriesZAQObject*>& wanted) {
    // When the cases keep step, all named ones are companions, and a single case has no other to
    // wait for. Either way the texts needn't be gathered.
    if (TimestepMatch::keepsStep() || CaseObjects::getCases().size() < 2)
        return {};
    const std::set<std::string> companions = findCompanions(chart);
    Names found;
    for (const ChartSeriesZAQObject* series : wanted)
        if (series->isRegular())
            found.push_back(findFormulaOutOfStep(*series, companions));
    // Series that are in step have added an entry as well; these go, so that each one left is a
    // formula to report.
    std::erase(found, "");
    return found;
}

std::string describeNamedCases(const ChartZAQObject& chart) {
    const NamedCases named(chart);
    std::string text;
    // The settings for matching count only when a case is named. Otherwise a change of them would
    // make histories look outdated that don't depend on them.
    if (!named.all.empty())
        for (const char* choice : {"Timestep Sync Mode", "Timestep Match Criterion", "Timevalue Match Criterion"})
            text += CaseObjects::getReader().getValue(choice) + '\n';
    // Cases that stay behind are read at the timestep they show, so it is part of the description.
    // The compared ones travel along, and where they stand now doesn't matter.
    if (!TimestepMatch::keepsStep())
        for (const std::string& name : named.all)
            if (!named.compared.contains(name))
                text += name + '\n' + CaseObjects::findCase(name)->getValue("Current Timestep") + '\n';
    return text;
}

} // namespace yol
