#include "Corvane/src/charts/NamedCases.h"

#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/commands/ZAQObjectDependencyUtilities.h"
#include "Corvane/src/loading/TimestepMatch.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"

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

std::set<std::string> findNamedCases(const ChartZAQObject& chart) {
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    const std::string texts = cases.size() > 1 ? gatherTexts(chart) : "", locator = "case:";
    std::set<std::string> named;
    if (texts.find(locator) == std::string::npos)
        return named;
    for (const ZAQObject* object : cases)
        for (const std::string& written : {object->getName(), caseLabelWithTime(object->getName(), false, false)})
            if (texts.find(locator + StringUtilities::toLowerCase(written)) != std::string::npos)
                named.insert(object->getName());
    for (const char* alias : {"Case:1", "Case:2", "Case:Difference"})
        if (isComparisonModeActive() && texts.find(StringUtilities::toLowerCase(alias)) != std::string::npos)
            named.merge(std::set{getComparedCaseNames().first, getComparedCaseNames().second});
    return named;
}

std::string describeNamedCases(const ChartZAQObject& chart) {
    const std::set<std::string> named = findNamedCases(chart);
    std::string text;
    if (!named.empty() && TimestepMatch::keepsStep())
        for (const char* choice : {"Timestep Sync Mode", "Timestep Match Criterion", "Timevalue Match Criterion"})
            text += CaseObjects::getReader().getValue(choice) + '\n';
    else
        for (const std::string& name : named)
            text += name + '\n' + CaseObjects::findCase(name)->getValue("Current Timestep") + '\n';
    return text;
}

} // namespace yol
