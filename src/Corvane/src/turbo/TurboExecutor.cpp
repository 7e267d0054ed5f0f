/*
 * Carries out one command of the action "turbo". The tokens are sorted into options and a set of
 * cases, then a single option is chosen as the command and passed to a function of
 * TurboInitialization, to a helper here, or to an error that suggests known names. Afterwards the
 * pending updates are run, except after setup_cyl.
 */
#include "Corvane/src/turbo/TurboExecutor.h"

#include "Corvane/src/turbo/TurboInitialization.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

using namespace TurboInitialization;

void createTurboVarUsingExpression(const std::string& name, const std::string& expression) {
    // Both texts are required, so a missing value ends here before any object is made.
    if (name.empty() || expression.empty())
        throw data::error(UserMsg("Action %1 failed.").arg("createvarname"));
    ZAQBuilder text;
    text.pushObject("USER SCALAR VARIABLE", name);
    text.addParam("Recipe", "Expression");
    text.addParam("Expression", expression);
    text.addParam("Calculate Global Range", "On");
    ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateNormal);
    // The object is looked up only after the text has been processed, since that is what creates
    // it.
    if (ZAQObject* variable = ObjectDB::instance()->getObjectByPath("/USER SCALAR VARIABLE:" + name))
        variable->setValue("Variable Group", "User Locations and Plots");
}

void calcCylindricalVariables(const NameSet& cases) {
    initializeCylindrical(cases);
    // What the initialisation has left pending is worked off first, so that the offsets are
    // updated from its outcome.
    ZAQCoreAPI::instance()->updateNow();
    updateGlobalThetaOffsets(cases);
}

} // namespace

void TurboExecutor::invoke(const Names& tokens) {
    std::map<std::string, std::string> options;
    NameSet cases;
    for (size_t i = 1; i < tokens.size(); ++i) {
        // The first token is skipped. Of repeated options the first value that is not empty stays,
        // while a later "case" replaces an earlier one.
        const auto [name, value] = StringUtilities::splitNameValue(tokens[i]);
        if (tokens[i].find('=') == std::string::npos)
            options.emplace(name, "");
        else if (const std::string key = StringUtilities::toLowerCase(name); key == "case")
            cases = StringUtilities::stringToSet(value, ':');
        else if (std::string& known = options[key]; known.empty()) // "init, init=Rotor" means the rotor
            known = value;
    }
    // With cases alone there is no command, and nothing happens.
    if (options.empty())
        return;

    static const std::map<std::string, void (*)(const NameSet&)> ofCases = {{"more_vars", createAdditionalVariables},
                                                                            {"setup_cyl", initializeCylindrical},
                                                                            {"cyl_vars", calcCylindricalVariables},
                                                                            {"update_theta", updateGlobalThetaOffsets}};
    // The order matters for "createvarname" with "expression": c comes before e, so the former is
    // the command and the latter its argument. "expression" beside "init" would itself become the
    // command and be rejected.
    const auto& [command, value] = *options.begin(); // of several, the first in the alphabet
    const std::string word = StringUtilities::replaceSubstring(command, " ", "_");
    if (const auto found = ofCases.find(word); found != ofCases.end())
        found->second(cases);
    else if (command == "init")
        initializeTurbo(StringUtilities::stringToSet(value, ':'), cases);
    else if (command == "uninit")
        uninitializeTurbo(StringUtilities::stringToSet(value, ':'), cases);
    else if (command == "createvarname" && options.contains("expression"))
        createTurboVarUsingExpression(value, options["expression"]);
    else {
        // The table supplies its own words, so a command added there also appears among the
        // suggestions.
        Names known = {"init", "uninit", "createvarname", "expression", "case"};
        for (const auto& [word, run] : ofCases)
            known.push_back(word);
        throw zaq::invalid(
            withNameHint(UserMsg("Invalid parameter '%1' for action '%2'.").arg(command).arg("turbo"), command, known));
    }
    if (word != "setup_cyl") // the axes that it shall take may stand in the next lines
        ZAQCoreAPI::instance()->updateNow();
}

} // namespace yol
