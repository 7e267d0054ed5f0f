#include "yol/ZAQCore/ParameterCheck.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

static bool isFirstTime(const std::string& subject) {
    static std::set<std::string> told;
    static constexpr std::size_t enough = 1000; // a strange file must not fill the memory or the log
    return told.size() < enough && told.insert(subject).second;
}

static void warn(const UserMsg& text, const CodePlace& place = CodePlace::current()) {
    ErrorReporter::instance().reportError(ErrorMsg(text, errorType::warning, place));
}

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

void warnOfUnusualValue(const ZAQObject& object, const ParameterFacets* facets, const std::string& parameter,
                        const std::string& value) {
    if (!object.getDefinition() || object.getDefinition()->isOpen)
        return;
    if (!facets && isFirstTime(object.getType() + "/" + parameter))
        warn(describeUnknownParameter(object, parameter));
    if (facets && !isAllowedValue(*facets, StringUtilities::simplifyWhitespace(value)) &&
        isFirstTime(object.getType() + "/" + parameter + "=" + value))
        warn(UserMsg("'%1' of '%2': '%3' is none of the known values%4.")
                 .arg(parameter)
                 .arg(object.getPath())
                 .arg(value)
                 .arg(facets->allowedValues.empty()
                          ? ""
                          : " (" + StringUtilities::vectorToString(facets->allowedValues, ", ") + ")"));
}

void warnOfMissingCalculation(const std::string& calculation, const std::string& type) {
    if (isFirstTime(calculation))
        warn(UserMsg("%1 objects are not computed: this program has no '%2'.").arg(type).arg(calculation));
}

} // namespace yol
