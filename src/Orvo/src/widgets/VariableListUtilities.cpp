/*
 * Builds the lists of variable names that menus offer, from the engine's object paths narrowed to
 * a category and an owning object. Names that the user picked by hand, or that are in use already,
 * are remembered as extras, so later lists keep offering them although they are not common ones.
 * Names used last are kept apart, newest first, and go ahead of the fixed names when a default is
 * proposed.
 */
#include "Orvo/src/widgets/VariableListUtilities.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/widgets/VariableSelector.h"
#include "yol/GuiProxy/EngineInterface.h"

using namespace QStringUtils;

namespace {

// These never count as common: they get into a list only as an extra or as a variable of the user.
const QStringList meshStatisticNames = {"X",
                                        "Y",
                                        "Z",
                                        "Area",
                                        "Length",
                                        "Normal",
                                        "Normal X",
                                        "Normal Y",
                                        "Normal Z",
                                        "Volume",
                                        "Maximum Face Angle",
                                        "Minimum Face Angle",
                                        "Edge Length Ratio",
                                        "Connectivity Number",
                                        "Element Volume Ratio"};

// Using C on the list A, B, C gives C, A, B: the old entry goes first, so a name occurs once. The
// 21st distinct name pushes out the oldest.
void putInFront(QStringList& recent, const QString& name) {
    constexpr int maxRecent = 20;
    if (name.isEmpty())
        return;
    recent.removeAll(name);
    recent.prepend(name);
    recent = recent.mid(0, maxRecent);
}

// The order of the names decides, not that of the paths. Empty when no name is among the paths.
QString firstValidVariable(const QStringList& names, const QStringList& paths) {
    for (const QString& name : names)
        if (std::ranges::count(paths, name, getNameFromPath) > 0)
            return name;
    return {};
}

} // namespace

QStringList VariableListUtilities::pathsIn(const QString& category, const QString& filter) const {
    QStringMap owners = engine().getParamForAllObjects("Related Object");
    QStringList paths;
    // A variable without an owner passes under any filter; allowsRelated_ matters only for one
    // that has an owner.
    for (const QString& path : engine().getObjectPathsByCategory(category))
        if (filter.isEmpty() || filter == "_ALL_" || owners[path].isEmpty() ||
            (allowsRelated_ && isInList(owners[path], filter)))
            paths << path;
    return paths;
}

// Also changes extraVariables_: a current variable that passes the filter but is not common is
// remembered, so it stays on offer after current has moved on.
QStringList VariableListUtilities::listFor(const QString& category, const QString& current, const QString& filter,
                                           int maxUserVariables) {
    QStringMap levels = engine().getParamForAllObjects("User Level"),
               recipes = engine().getParamForAllObjects("Recipe");
    QStringList names, ofUser;
    for (const QString& path : pathsIn(category, filter)) {
        const QString name = getNameFromPath(path);
        const bool isPlain =
            path.startsWith("/VECTOR") || recipes[path] == "Standard" || recipes[path] == "Fourier Coefficients";
        const bool isCommon = levels[path] == "1" && isPlain && !meshStatisticNames.contains(name);
        if (name == current && !isCommon && !extraVariables_.contains(name))
            extraVariables_ << name;
        // Extras pass even when they are difference variables, which are left out otherwise.
        if (extraVariables_.contains(name) || (isCommon && !isDifferenceVariable(path)))
            names << name;
        else if (path.startsWith("/USER") && !isDifferenceVariable(path))
            ofUser << name;
    }
    ofUser.sort();
    // Cut after sorting, so with a limit of 2 the names c, a, b leave a and b; a length of -1
    // takes all. Extras went into names above and do not count towards the limit.
    names += ofUser.mid(0, maxUserVariables > 0 ? maxUserVariables : -1);
    names.sort();
    names.removeDuplicates(); // the user may have a formula for results that lack one
    return names;
}

QStringList VariableListUtilities::getVariablesFor(const QString& current, const QString& filter,
                                                   int maxUserVariables) {
    return listFor("variable", current, filter, maxUserVariables);
}

QStringList VariableListUtilities::getVectorVariablesFor(const QString& current, const QString& filter) {
    return listFor("vector-variable", current, filter, -1);
}

// Recent names come before the three fixed ones, and a name counts only if it exists under the
// filter.
QString VariableListUtilities::getDefaultVariableFor(const QString& filter) const {
    return firstValidVariable(recentVariables_ + QStringList{"Pressure", "Temperature", "Total Mesh Displacement"},
                              pathsIn("variable", filter));
}

QString VariableListUtilities::getVectorVariableFor(const QString& path) {
    // A vector that colours the object already becomes the most recent one, and so the first
    // candidate below.
    const ParamMap object = engine().getObjectParamsByPath(path);
    if (object.value("Colour Mode") == "Variable" &&
        engine().isObjectInCategory(object.value("Colour Variable"), "vector-variable"))
        addRecentVectorVariable(object.value("Colour Variable"));
    const QStringList offered = getVectorVariablesFor({}, path);
    // From the most to the least wanted. The pattern finds the velocity of a phase, such as
    // Water.Velocity. Duplicates do no harm, as the first match wins.
    const QStringList candidates = recentVectorVariables_ + QStringList{"Velocity"} +
                                   offered.filter(QRegularExpression(R"(\.Velocity$)")) +
                                   QStringList{"Total Mesh Displacement"} + offered;
    return firstValidVariable(candidates, pathsIn("vector-variable", path));
}

QString VariableListUtilities::chooseVariableFromCategory(const QString& category, const QString& filter) {
    const QString name =
        DecoratedVariableSelector::chooseVariable(QApplication::activeWindow(), pathsIn(category, filter));
    // Remembered, so that listFor offers it from now on, common or not.
    if (!name.isEmpty() && !extraVariables_.contains(name))
        extraVariables_ << name;
    return name;
}

void VariableListUtilities::addRecentVariable(const QString& name) {
    putInFront(recentVariables_, name);
}

void VariableListUtilities::addRecentVectorVariable(const QString& name) {
    putInFront(recentVectorVariables_, name);
}

// The setting for variables of related objects stays as it is.
void VariableListUtilities::clearLists() {
    extraVariables_.clear();
    recentVariables_.clear();
    recentVectorVariables_.clear();
}
