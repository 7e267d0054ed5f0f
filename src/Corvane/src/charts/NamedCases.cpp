#include "Corvane/src/charts/NamedCases.h"

#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/SeriesLines.h"
#include "Corvane/src/commands/ZAQObjectDependencyUtilities.h"
#include "Corvane/src/loading/TimestepMatch.h"
#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

// What the chart's own texts say, and those of the user's objects and expressions that it is made from.
static std::string gatherTexts(const ChartZAQObject& chart) {
    std::string texts;
    const auto add = [&](const ZAQObject* object) {
        if (object)
            object->visitParameters([&](const ParameterFacets&, const std::string& value) { texts += value + '\n'; });
    };
    add(&chart);
    add(ExpressionsZAQObject::find());
    for (const ChartSeriesZAQObject* series : chart.getSeries())
        add(series);
    for (const std::string& path : ZAQObjectDependencyUtilities::getAllObjectsThisItemDependsOn(chart.getPath()))
        if (const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path); object && object->isA("deletable"))
            add(object);
    return StringUtilities::toLowerCase(texts);
}

namespace {

struct NamedCases {
    explicit NamedCases(const ChartZAQObject& chart) {
        const std::vector<ZAQObject*> cases = CaseObjects::getCases();
        const std::string texts = cases.size() > 1 ? gatherTexts(chart) : "";
        const auto says = [&](const std::string& text) {
            return texts.find(StringUtilities::toLowerCase(text)) != std::string::npos;
        };
        for (const ZAQObject* object : cases)
            for (const std::string& written : {object->getName(), caseLabelWithTime(object->getName(), false, false)})
                if (says("CASE:" + written))
                    all.insert(object->getName());
        if (!isComparisonModeActive())
            return;
        const auto [first, second] = getComparedCaseNames();
        const bool isDifference = says(".Difference") || says("CASE:Difference");
        if (isDifference || says("CASE:1") || says("CASE:2"))
            all.insert({first, second});
        if (isDifference && !areComparedCasesOfOneFile()) // else one of them is the time that all others differ from
            compared = {first, second};
    }

    std::set<std::string> all, compared; // of which the chart shows a difference
};

} // namespace

std::set<std::string> findCompanions(const ChartZAQObject& chart) {
    const NamedCases named(chart);
    return TimestepMatch::keepsStep() ? named.all : named.compared;
}

bool lastsBeside(const std::string& other, const std::string& caseName) {
    const TROVDIImp *results = OpenCases::getDI("", caseName), *others = OpenCases::getDI("", other);
    if (!results || results->isTransientCase())
        return false;
    const size_t count = results->getTransientInfoMap().size();
    return count == 1 || (count > 1 && others && others->isTransientCase());
}

// Those in the locations of formulas. A difference needs none of them: both of its cases go along.
static std::set<std::string> findCasesIn(const std::set<std::string>& formulas) {
    std::set<std::string> found;
    for (const std::string& formula : formulas)
        for (const ExpressionEvaluator::Reference& place : ExpressionEvaluator::getReferences(formula).locators) {
            std::string location = place.text, caseName;
            if (PostWylLocatorsIF::parseLocatorForCase(location, caseName) && !isDifferenceCaseName(caseName))
                found.insert(resolveComparisonCaseName(caseName, false));
        }
    return found;
}

static std::set<std::string> findShownCases(const ChartSeriesZAQObject& series) {
    std::set<std::string> cases;
    for (const ChartLineZAQObject* line : series.getValidLines()) {
        if (line->isShown() && line->isDifference())
            cases.insert({getComparedCaseNames().first, getComparedCaseNames().second});
        else if (line->isShown())
            cases.insert(line->getCase());
    }
    return cases;
}

std::string findFormulaOutOfStep(const ChartSeriesZAQObject& series) {
    if (TimestepMatch::keepsStep() || CaseObjects::getCases().size() < 2)
        return "";
    const std::set<std::string> companions = findCompanions(series.getChart()), shown = findShownCases(series);
    const auto isOutOfStep = [&](const std::set<std::string>& formulas) {
        const std::set<std::string> named = findCasesIn(formulas);
        return std::ranges::any_of(named, [&](const std::string& other) {
            return OpenCases::hasSeveralTimesteps(other) && !companions.contains(other) &&
                   std::ranges::any_of(shown, [&](const std::string& caseName) {
                       return caseName != other && OpenCases::hasSeveralTimesteps(caseName) &&
                              !lastsBeside(caseName, other);
                   });
        });
    };
    using Dependencies = ZAQObjectDependencyUtilities;
    const std::string formula =
        series.plotsExpression() ? series.getSource() : series.getSetting("Time Chart Variable");
    for (const std::string& text : {formula, series.getSetting("Time Chart X Expression")})
        if (isOutOfStep(Dependencies::getFormulasBehind(text)))
            return text;
    if (!series.plotsExpression())
        for (const std::string& place : splitListValue(series.getSource()))
            if (isOutOfStep(Dependencies::getFormulasBehind(findNamedInEachCase(place, series.getKindOfLocation()))))
                return place;
    return "";
}

std::string describeNamedCases(const ChartZAQObject& chart) {
    const NamedCases named(chart);
    std::string text;
    if (!named.all.empty())
        for (const char* choice : {"Timestep Sync Mode", "Timestep Match Criterion", "Timevalue Match Criterion"})
            text += CaseObjects::getReader().getValue(choice) + '\n';
    if (!TimestepMatch::keepsStep())
        for (const std::string& name : named.all)
            if (!named.compared.contains(name))
                text += name + '\n' + CaseObjects::findCase(name)->getValue("Current Timestep") + '\n';
    return text;
}

} // namespace yol
