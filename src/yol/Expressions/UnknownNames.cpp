/*
 * Builds the messages for names that cannot be resolved. The functions gather the names known to
 * the current environment and hand them to withNameHint() along with the wrong one; where a more
 * specific reason can be found, it takes the place of the hint. Parts of the environment may be
 * absent, and the lists then just stay shorter or empty.
 */
#include "yol/Expressions/UnknownNames.h"

#include "yol/Expressions/Environment.h"
#include "yol/Expressions/Language.h"
#include "yol/Expressions/LocatorFunctions.h"
#include "yol/Utilities/NameHints.h"
#include "yol/VariableData/VariableNameUtils.h"

#include <algorithm>

namespace yol {

bool isUnknownVariable(const std::string& name) {
    return expressions::findMeaning(name).kind == expressions::Meaning::unknown;
}

// Of a variable that there is, while there is no difference at all.
static bool isDifferenceWithoutComparison(const std::string& name, const std::vector<std::string>& known) {
    // The part before the mark must itself be known, and no known name may contain the mark;
    // otherwise the usual hint is more useful.
    const size_t mark = name.find(differenceMark);
    return mark != std::string::npos && std::ranges::count(known, name.substr(0, mark)) > 0 &&
           std::ranges::none_of(
               known, [](const std::string& variable) { return variable.find(differenceMark) != std::string::npos; });
}

UserMsg describeUnknownVariable(const std::string& name, const UserMsg& text) {
    const expressions::Environment& engine = expressions::environment();
    std::vector<std::string> known, plain;
    if (engine.variables)
        known = engine.variables->listVariables();
    // Filled before the expressions are added to known, so plain holds variables only.
    for (const std::string& variable : known)
        if (variable.find('.') == std::string::npos) // "Pressure", but not its gradient and statistics
            plain.push_back(variable);
    if (engine.store)
        for (const std::string& expression : engine.store->listExpressions())
            known.push_back(expression);
    if (isDifferenceWithoutComparison(name, known))
        return UserMsg("%1 There are differences only while two cases are compared.").arg(text);
    return VariableNameUtils::describeMissing(name, withNameHint(text, name, known, plain), known);
}

UserMsg describeUnknownLocation(const std::string& location, const UserMsg& text) {
    ExpressionLocatorsInterface* const locators = expressions::environment().locators;
    return describeUnknownLocation(location, text, locators ? locators->listLocators() : std::vector<std::string>());
}

UserMsg describeUnknownLocation(const std::string& location, const UserMsg& text,
                                const std::vector<std::string>& known) {
    // Only the last part is compared with the known names: "CASE:duct.inlet" is looked up as
    // "inlet". The last point counts, since the name of a case may contain points too. Without a
    // separator the whole text is used.
    const size_t separator = location.starts_with("CASE:") ? location.rfind('.') : location.rfind(':');
    return withNameHint(text, separator == std::string::npos ? location : location.substr(separator + 1), known);
}

UserMsg describeUnknownLocation(const std::string& location, const std::string& caseName) {
    // A location that already names its case keeps it, whatever caseName says. Otherwise "inlet"
    // with the case "duct" is asked for as "CASE:duct.inlet", and without a case name it goes
    // unchanged.
    const bool isInCase = location.starts_with("CASE:") || caseName.empty();
    if (ExpressionLocatorsInterface* const locators = expressions::environment().locators)
        if (const std::optional<UserMsg> reason =
                locators->describeMissingInCase(isInCase ? location : "CASE:" + caseName + '.' + location))
            return *reason;
    return describeUnknownLocation(location, UserMsg("Location '%1' does not exist.").arg(location));
}

// Locator functions and ordinary functions are kept in separate tables, so both are joined for the
// hint.
UserMsg describeUnknownFunction(const std::string& name) {
    std::vector<std::string> known;
    for (const LocatorFunction& function : locatorFunctions())
        known.emplace_back(function.name);
    for (const expressions::Function& function : expressions::functions())
        known.emplace_back(function.name);
    return withNameHint(UserMsg("Function '%1' does not exist.").arg(name), name, known);
}

} // namespace yol
