/*
 * Turns the name of a variable, or the text of a formula, into the name of the variable that holds
 * its difference between two cases. A text that names no variable first becomes an object of type
 * FORMULA, whose name then stands for it. These objects live in the shared object database, so a
 * later request for the same text finds them again, and the destructor clears them away.
 */
#include "Corvane/src/variables/DifferencesOfValues.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/SchedulerObject.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

#include <ranges>

namespace yol {

static const std::string formulaType = "FORMULA";

// As what a plane's place is made of: the plane moves with it.
static bool isFollowed(const VariableZAQObject& formula) {
    const SchedulerObject& event = *formula.findScheduler("top");
    return !event.getDependents().empty() || Reads::isRead(Reads::result(event));
}

// Goes through all objects of the formula type, not a list of its own. A formula that something
// still depends on or reads stays as an object and loses only its values, as deleting it would
// leave its followers without a source.
DifferencesOfValues::~DifferencesOfValues() {
    if (!hasFormulas_)
        return;
    // The newest first: a difference follows its formula.
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByType(formulaType) | std::views::reverse)
        if (auto& formula = dynamic_cast<VariableZAQObject&>(*object); isFollowed(formula))
            formula.forgetValues();
        else
            ObjectDB::instance()->deleteObject(formula.getPath());
}

std::string DifferencesOfValues::nameFormula(const std::string& text) {
    hasFormulas_ = true;
    // The same text gets the same object, so asking twice makes no second formula; the comparison
    // is exact, and another spacing counts as another formula.
    for (const ZAQObject* known : ObjectDB::instance()->getAllObjectsByType(formulaType))
        if (known->getValue("Expression") == text)
            return known->getName();
    ZAQObject& made = CaseObjects::getOrCreate('/' + formulaType + ':' +
                                               ZAQCoreAPI::instance()->getUniqueObjectName(formulaType, "Formula"));
    CaseObjects::set(made, "Expression", text);
    made.calculate("top"); // whoever asks for the difference wants its units at once
    return made.getName();
}

std::string DifferencesOfValues::getOf(const std::string& value) {
    const VariableZAQObject* const variable = VariableUtilities::findVariableObject(value);
    const std::string own = variable ? value : nameFormula(value), name = differenceVariableName(own);
    // The short-circuit matters: a variable is made only when the name is not there yet, and a
    // failure to make it ends in the exception.
    const bool isThere = name == own || isDifferenceVariable(name); // it may be a difference already, or made of one
    if (!isThere && !PostExpressionServer::makeNamedVariable(name))
        throw expressions::error(
            UserMsg("The variable '%1' has no difference. Subtract its results for the two cases.").arg(value));
    if (variable && variable->isVector())
        warn(
            UserMsg("'%1' is a vector, and so is its difference: its length, which counts here, is never negative. For "
                    "the difference of the lengths, make a variable with the expression '%1' and take that one.")
                .arg(value));
    return name;
}

} // namespace yol
