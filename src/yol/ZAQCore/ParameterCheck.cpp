#include "yol/ZAQCore/ParameterCheck.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <set>

namespace yol {

static UserMsg describeUnknownParameter(const ZAQObject& object, const std::string& parameter) {
    Names known;
    for (const auto& facets : object.getDefinition()->parameters)
        if (facets->internal != ParameterFacets::Internal::yes)
            known.push_back(facets->name);
    const UserMsg text = UserMsg("'%1' is not a parameter of %2 objects ('%3').")
                             .arg(parameter)
                             .arg(object.getType())
                             .arg(object.getPath());
    return withNameHint(text, parameter, known);
}

std::optional<UserMsg> findFault(const ZAQObject& object, const std::string& parameter, const std::string& value) {
    const TypeDefinition* type = object.getDefinition();
    if (!type || type->isOpen)
        return std::nullopt;
    const int index = type->indexOf(parameter);
    if (index < 0)
        return describeUnknownParameter(object, parameter);
    const ParameterFacets& facets = *type->parameters[static_cast<std::size_t>(index)];
    if (isAllowedValue(facets, StringUtilities::simplifyWhitespace(value)) || object.getValue(parameter) == value)
        return std::nullopt;
    return UserMsg("'%1' of '%2': '%3' is none of the known values%4.")
        .arg(parameter)
        .arg(object.getPath())
        .arg(value)
        .arg(facets.allowedValues.empty()
                 ? ""
                 : " (" + StringUtilities::vectorToString(facets.allowedValues, ", ") + ")");
}

void doubtName(const ZAQObject& object, const std::string& parameter, const std::string& value) {
    static const std::set<std::string> kinds = {"colourmap", "instance-transformation", "COORDINATE FRAME",
                                                "CLIP PLANE", "has-variable-colour"};
    static const std::set<std::string> nothing = {"", "None", "Off", "Global"};
    const TypeDefinition* type = object.getDefinition();
    const int index = type ? type->indexOf(parameter) : -1;
    if (index < 0)
        return;
    const ParameterFacets& facets = *type->parameters[static_cast<std::size_t>(index)];
    if (!kinds.contains(facets.refersTo) || facets.type != "String" || nothing.contains(value) ||
        value == facets.defaultValue)
        return;
    const auto check = [path = object.getPath(), parameter, value, kind = facets.refersTo]() -> std::optional<ErrorMsg> {
        const ZAQObject* user = ObjectDB::instance()->getObjectByPath(path);
        if (!user || user->getValue(parameter) != value || findNamedObject(value, {kind}))
            return std::nullopt;
        return ErrorMsg(UserMsg("'%1' of '%2': there is no '%3'.").arg(parameter).arg(path).arg(value),
                        errorType::warning);
    };
    Shortfalls::doubt(object.getPath() + "/" + parameter, check);
}

void warnOfMissingCalculation(const std::string& calculation, const std::string& type) {
    static std::set<std::string> told;
    if (told.insert(calculation).second)
        ErrorReporter::instance().reportError(
            {UserMsg("%1 objects are not computed: this program has no '%2'.").arg(type).arg(calculation),
             errorType::warning});
}

} // namespace yol
