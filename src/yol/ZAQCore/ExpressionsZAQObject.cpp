/*
 * Keeps one event per expression, named like the parameter that holds its definition, so that
 * other objects can follow a single expression. setValue adds the event before the value is stored
 * and removes it after the value is emptied; findDependencies looks it up by the parameter's name
 * in between.
 */
#include "yol/ZAQCore/ExpressionsZAQObject.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/ZAQCore/DependencyLinks.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

GenericZAQObject* ExpressionsZAQObject::find() {
    return dynamic_cast<GenericZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
}

void ExpressionsZAQObject::invalidateExpressionsCache() {
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("EXPRESSIONS"))
        for (const auto& expression : static_cast<GenericZAQObject*>(object)->getSchedulers())
            expression->setPending();
}

std::string ExpressionsZAQObject::setValue(const std::string& name, const std::string& value) {
    if (!value.empty())
        ExpressionEvaluator::checkSyntax(value);
    const std::string before = getValue(name);
    const bool isNew = !findScheduler(name);
    // The event has to exist before the value is stored, because findDependencies hangs the links
    // on it.
    if (isNew && !value.empty()) {
        addScheduler(name);
        if (isInDatabase()) // what has waited for it counts when circles are looked for
            DependencyLinks::instance().nameAppeared(name);
    }
    std::string result;
    try {
        result = GenericZAQObject::setValue(name, value);
    } catch (...) {
        // Undoes the attempt: a new event goes first, so that putting the old value back finds
        // none to link.
        if (isNew)
            removeScheduler(name);
        GenericZAQObject::setValue(name, before);
        throw;
    }
    if (SchedulerObject* expression = findScheduler(name))
        expression->setPending();
    // Last, when storing the empty value has dropped the links of this event; its removal makes
    // those pending that used the expression.
    if (value.empty())
        removeScheduler(name);
    return result;
}

void ExpressionsZAQObject::findDependencies(const ParameterFacets& facets, const std::string& value,
                                            std::vector<Dependency>& found, std::set<std::string>& mentioned) const {
    if (SchedulerObject* expression = findScheduler(facets.name))
        findExpressionDependencies(expression, value, found, mentioned);
}

} // namespace yol
