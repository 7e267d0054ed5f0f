/*
 * Collects from the engine and the expression language what the insertion menus offer, as a label
 * and the text to insert. Each call asks again and returns a set, which sorts the items by label
 * and drops those that agree in label and text. For functions an item also places the cursor,
 * counted back from the end.
 */
#include "yol/GuiExpressions/ExpressionPopupsDataBase.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/LocatorFunctions.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <ranges>

using Items = ExpressionPopupsDataBase::Items;

static std::map<int, QStringSet> variablesByLevel() {
    QStringMap levels = engine().getParamForAllObjects("User Level");
    std::map<int, QStringSet> variables;
    // A level that is missing, unreadable or below 1 counts as 1, so "" and "0" join "1".
    for (const QString& path : engine().getObjectPathsByCategory("variable"))
        variables[std::max(levels[path].toInt(), 1)].insert(QStringUtils::getNameFromPath(path));
    return variables;
}

Items ExpressionPopupsDataBase::getLocations(const QString& type) {
    QStringSet names, shared;
    // insert() fails at the second sighting of a name, which marks it as shared; only shared names
    // cost a query below.
    for (const QString& name : engine().getAllObjectNames())
        if (!names.insert(name).second)
            shared.insert(name);
    Items items;
    for (const QString& name : engine().getObjectsByType(type)) {
        const auto meant =
            shared.contains(name) ? engine().getRecords({"pathof", name, "", "geometry"}) : std::vector<QStringList>();
        // The label stays the bare name. The text gets the type in front, as in "PLANE:Cut", when
        // the engine's first path for the name is of another type.
        const bool meansAnother = !meant.empty() && QStringUtils::getTypeFromPath(meant.front().value(0)) != type;
        items.insert({name, meansAnother ? type + ":" + name : name});
    }
    return items;
}

std::set<int> ExpressionPopupsDataBase::getAllVariableLevels() {
    std::set<int> levels;
    for (const auto& [level, names] : variablesByLevel())
        levels.insert(level);
    return levels;
}

Items ExpressionPopupsDataBase::getVariables(int level) {
    // A level without variables gives an empty set.
    return asItems(variablesByLevel()[level]);
}

Items ExpressionPopupsDataBase::getExpressionNames() {
    const ParamMap expressions = engine().getObjectParamsByPath("/LIBRARY/WYL/EXPRESSIONS");
    return asItems(std::views::keys(expressions));
}

Items ExpressionPopupsDataBase::getLocatorFuncNames() {
    using Function = yol::LocatorFunction;
    Items items;
    for (const Function& function : yol::locatorFunctions())
        for (const QString& axis :
             function.axis == Function::Axis::required ? QStringList{"_x", "_y", "_z"} : QStringList{""}) {
            // In "areaAve()@" the offset -2 puts the cursor after "(", and 0 leaves it after "@",
            // where the location goes.
            const QString name = function.name + axis;
            items.insert({name, name + "()@", function.argument == Function::Argument::none ? 0 : -2});
        }
    return items;
}

Items ExpressionPopupsDataBase::getWylFuncNames() {
    Items items;
    for (const yol::FunctionInfo& function : yol::ExpressionEvaluator::functions())
        items.insert({yol::MakeQString(function.name), yol::MakeQString(function.name) + "()", -1});
    return items;
}

Items ExpressionPopupsDataBase::getConstants() {
    QStringList names;
    for (const yol::ConstantInfo& constant : yol::ExpressionEvaluator::constants())
        names << yol::MakeQString(constant.name);
    return asItems(names);
}
