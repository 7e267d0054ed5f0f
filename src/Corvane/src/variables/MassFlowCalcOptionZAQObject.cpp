/*
 * Stores how mass flows through cuts are to be found, and updates the variables that rest on it.
 * calculate() sets the choice first, so that isInterpolated() already gives the new one when
 * variables are computed. Then it picks user variables by their expressions and fundamental ones
 * by their names. The choice is a single one for the whole program.
 */
#include "Corvane/src/variables/MassFlowCalcOptionZAQObject.h"

#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

const BoolFromEnvironment keepsComputedFlows("TROVPOST_IGNORE_MASSFLOW_CALC_OPTION_STATE");
bool interpolates = false;

// Only flows through cuts depend on the option; boundaries have those of the solver.
bool usesFlowThroughCut(const ZAQObject& variable) {
    if (variable.getValue("Recipe") != "Expression")
        return false;
    for (const char* parameter : {"Expression", "X Expression", "Y Expression", "Z Expression"}) {
        const std::string expression = variable.getValue(parameter);
        // Spares the search for locators where the expression can't hold such a flow.
        if (expression.find("massFlow") == std::string::npos)
            continue;
        const std::vector<std::string> locators = ExpressionEvaluator::getLocatorsUsed(expression, "");
        for (const std::string& path : PostWylLocatorsIF().fixDependantLocators(locators)) {
            const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path);
            if (object && object->isA("edge-based"))
                return true;
        }
    }
    return false;
}

// Those of single fluids too, and forces, which the momentum of the flow is a part of.
bool isMadeOfMassFlow(const std::string& variable) {
    // "Water.Mass Flow" gives "Mass Flow". Without a dot rfind() gives npos, and npos + 1 is 0, so
    // the whole name is compared.
    const std::string_view name = std::string_view(variable).substr(variable.rfind('.') + 1);
    return name == "Mass Flow" || name == "Interpolated Mass Flow" || name == "Force" || name == "Force X" ||
           name == "Force Y" || name == "Force Z";
}

} // namespace

bool MassFlowCalcOptionZAQObject::isInterpolated() {
    return interpolates;
}

void MassFlowCalcOptionZAQObject::calculate(const std::string& event) {
    if (event != "top")
        return;
    interpolates = getValue("Option") == "Interpolated";
    // The choice is already stored, so it still holds for what asks for it later.
    if (keepsComputedFlows)
        return;
    std::vector<ZAQObject*> outdated;
    for (ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("user-variable"))
        if (usesFlowThroughCut(*variable))
            outdated.push_back(variable);
    for (ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable"))
        if (isMadeOfMassFlow(variable->getName()))
            outdated.push_back(variable);
    // Updates start only when both lists have been gone through; objects of other classes are
    // passed over.
    for (ZAQObject* object : outdated)
        if (auto* variable = dynamic_cast<GenericZAQObject*>(object)) {
            variable->setPending();
            variable->update();
        }
}

} // namespace yol
