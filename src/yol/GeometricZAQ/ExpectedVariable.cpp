/*
 * Raises a doubt when a plot names an unknown variable, and hands over a check that decides
 * whether there is still something to report. The check keeps the path and not a pointer, so it
 * can outlive the plot; it stays quiet if the plot is gone, its parameter has changed or the
 * variable has become known.
 */
#include "yol/GeometricZAQ/ExpectedVariable.h"

#include "yol/Error/Shortfalls.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

// What is made from results waits while none are loaded.
static bool isMissing(const std::string& variable, const ZAQObject& plot) {
    return isUnknownVariable(variable) &&
           !(plot.isA("domain-dependent") && ObjectDB::instance()->getAllObjectsByType("DOMAIN").empty());
}

void expectVariable(const GeometricZAQObject& plot, const std::string& parameter) {
    const std::string name = plot.getValue(parameter);
    if (name.empty() || !plot.isA("deletable") || plot.getType().starts_with("INTERNAL") || !isMissing(name, plot))
        return;
    const auto check = [path = plot.getPath(), parameter, name]() -> std::optional<ErrorMsg> {
        const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path);
        if (!object || object->getValue(parameter) != name || !isMissing(name, *object))
            return std::nullopt;
        return ErrorMsg(describeUnknownVariable(
                            name, UserMsg("Couldn't find variable %1 for %2.").arg(name).arg(object->getName())),
                        errorType::warning);
    };
    // The key holds path and parameter, so two parameters of one plot raise separate doubts.
    Shortfalls::doubt(plot.getPath() + '/' + parameter, check);
}

} // namespace yol
