#include "Orvo/src/base/CaseComparison.h"

#include "Orvo/src/base/Names.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/Utilities/ZAQPath.h"

using namespace QStringUtils;

namespace {

const QString plotEnding = " Difference Plot Object";

// The name of an object below the comparison; empty for all others.
QString nameBelowComparison(const QString& path) {
    const yol::ZAQPath object(path.toStdString());
    return object.getType(1) == "CASE COMPARISON" ? yol::MakeQString(object.getLastName()) : QString();
}

} // namespace

QStringVector loadedCaseNames() {
    return engine().getObjectsByTypeAndPath("CASE", paths::dataReader);
}

bool hasMultipleCases() {
    return loadedCaseNames().size() > 1;
}

QString casePath(const QString& caseName) {
    return paths::casePrefix + caseName;
}

QString caseResultsFile(const QString& caseName) {
    return engine().getObjectParamValueByPath(casePath(caseName), "Current Results File");
}

bool isCaseTransient(const QString& caseName) {
    return isTrue(engine().getObjectParamValueByPath(casePath(caseName), "Case Is Transient"));
}

QString getCaseDisplayName(const QString& caseName, bool usesComparisonLabel, bool showsTime) {
    const QString own = caseName.startsWith('/') ? getNameFromPath(caseName) : caseName;
    QString name = usesComparisonLabel ? caseComparisonLabel(own) : own;
    if (name == firstCaseLabel() || name == secondCaseLabel()) {
        const QString compared = getCaseDisplayName(caseNameForComparisonLabel(name), false, showsTime);
        return name.replace(':', ' ') + " (" + compared + ")";
    }
    if (!name.startsWith(caseNamePrefix))
        return name;
    const auto read = [&](const char* parameter) {
        return engine().getObjectParamValueByPath(casePath(own), parameter);
    };
    const QString time = showsTime && isCaseTransient(name) ? read("Current Timevalue") : "";
    name.remove(0, caseNamePrefix.size());
    return time.isEmpty() ? name : name + " " + QUserMsg("at").str() + " " + time + read("File Time Units");
}

QStringList caseComparisonLabels() {
    return {firstCaseLabel(), secondCaseLabel(), differenceCaseLabel()};
}

bool isCaseComparisonLabel(const QString& text) {
    return caseComparisonLabels().contains(text);
}

bool caseComparisonExists() {
    return engine().doesObjectExist(caseComparisonPath());
}

bool isCaseComparisonActive() {
    return isTrue(engine().getObjectParamValueByPath(caseComparisonPath(), "Mode Is Active"));
}

QStringPair comparedCaseNames(bool asPaths) {
    if (!caseComparisonExists())
        return {};
    const auto read = [&](const char* parameter) {
        const QString name = engine().getObjectParamValueByPath(caseComparisonPath(), parameter);
        return asPaths ? casePath(name) : name;
    };
    return {read("Case Name 1"), read("Case Name 2")};
}

int caseComparisonIndex(const QString& nameOrPath) {
    const QString name = getNameFromPath(nameOrPath);
    const auto [first, second] = comparedCaseNames();
    return name.isEmpty() ? 0 : name == first ? 1 : name == second ? 2 : 0;
}

QString caseComparisonLabel(const QString& caseName) {
    const int index = isCaseComparisonActive() ? caseComparisonIndex(caseName) : 0;
    return index ? caseComparisonLabels()[index - 1] : caseName;
}

QString caseNameForComparisonLabel(const QString& label) {
    if (!isCaseComparisonLabel(label))
        return {};
    return label == secondCaseLabel() ? comparedCaseNames().second : comparedCaseNames().first;
}

bool isCaseDifferenceObject(const QString& path) {
    const QString name = nameBelowComparison(path);
    return name.endsWith(plotEnding) || name.endsWith(" Difference Legend");
}

bool isDifferencePlotObjectName(const QString& name) {
    return name.endsWith(plotEnding) && !engine().getObjectPathByName(name, caseComparisonPath()).isEmpty();
}

QString getDifferenceSourcePath(const QString& path) {
    const QString name = nameBelowComparison(path);
    if (!name.endsWith(plotEnding))
        return {};
    const auto [first, second] = comparedCaseNames(true);
    for (const QString& scope : {QString(), first, second})
        if (scope.isEmpty() || engine().doesObjectExist(scope))
            if (QString source = engine().getObjectPathByName(name.chopped(plotEnding.size()), scope);
                !source.isEmpty())
                return source;
    return {};
}

bool isDifferenceVariable(const QString& nameOrPath) {
    const QString name = nameOrPath.startsWith('/') ? getNameFromPath(nameOrPath) : nameOrPath;
    if (!name.contains("Difference"))
        return false;
    const QString recipe = engine().getObjectParamValue(name, "Recipe");
    const QString vector = recipe == "Vector Component" ? engine().getObjectParamValue(name, "Variable") : "";
    return recipe == "Difference" || (vector != name && isDifferenceVariable(vector));
}

bool expressionUsesUnqualifiedLocation(const QString& expressionName) {
    const QString definition = engine().getObjectParamValueByPath(paths::expressions, expressionName);
    return definition.count("@CASE:") < definition.count('@');
}
