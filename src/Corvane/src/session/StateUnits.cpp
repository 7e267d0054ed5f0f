#include "Corvane/src/session/StateUnits.h"

#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/session/StateText.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

std::string getValue(const ObjectBlock& object, const TypeDefinition& type, const std::string& parameter) {
    const std::string* const value = StateText::findParameter(object, parameter);
    const int index = type.indexOf(parameter);
    return value ? *value : index < 0 ? "" : type.parameters[static_cast<std::size_t>(index)]->defaultValue;
}

// Of which variable the number is a value; empty when it is none's.
std::string findVariable(const ObjectBlock& object, const TypeDefinition& type, const std::string& parameter) {
    static const std::set<std::string> ofColours = {"Min", "Max", "Value List"},
                                       ofPlot = {"Value", "Value 1", "Value 2", "Volume Rendering Min",
                                                 "Volume Rendering Max"};
    if (ofColours.contains(parameter) && type.indexOf("Colour Variable") >= 0 &&
        getValue(object, type, "Colour Mode") != "Use Plot Variable")
        return getValue(object, type, "Colour Variable");
    return ofColours.contains(parameter) || ofPlot.contains(parameter) ? getValue(object, type, "Variable") : "";
}

void changeItems(std::string& value, const std::function<void(std::string&)>& change) {
    const Names before = ParamDefinition::splitValue(value);
    Names items = before;
    std::ranges::for_each(items, change);
    if (items != before)
        value = StringUtilities::vectorToString(items, ", ");
}

bool isPlainExpression(const std::string& text) {
    try {
        return !text.empty() && !Quantity(text).isValid() &&
               ExpressionEvaluator::getDimensions(text, "").isDimensionless();
    } catch (const Error&) { // its object will tell
        return false;
    }
}

} // namespace

StateUnits::StateUnits(const StateText& state) {
    const ObjectBlock* const reader = state.find("DATA READER");
    for (int quantity = 0; quantity < UnitDimensions::count; ++quantity) {
        const std::string told = reader ? StateText::getParameter(*reader, CaseUpdates::unitsParameter(quantity)) : "";
        UnitDimensions dimensions;
        dimensions.setValue(quantity, 1);
        converter_.setBaseUnitFor(quantity, CaseUpdates::canBeBaseUnits(quantity, told)
                                                ? told
                                                : UnitsConverter::instance().getBaseUnitName(dimensions));
    }
}

// Empty where they are the engine's.
std::string StateUnits::find(const ObjectBlock& object, const TypeDefinition& type,
                             const ParameterFacets& parameter) const {
    const UnitsConverter& here = UnitsConverter::instance();
    std::string units = here.getBaseUnitsFromQuant(parameter.quantity);
    if (parameter.quantity.empty())
        if (const ZAQObject* variable = findNamedObject(findVariable(object, type, parameter.name), {"variable"}))
            units = variable->getValue("Base Units");
    const std::string then = converter_.getBaseUnitsFromUnits(units);
    return then == here.getBaseUnitsFromUnits(units) ? "" : then;
}

void StateUnits::addTo(std::vector<ObjectBlock>& objects, const std::string& parent) {
    for (ObjectBlock& object : objects) {
        const std::string path = parent + "/" + object.type + (object.name.empty() ? "" : ":" + object.name);
        addTo(object.children, path);
        const auto type = TypeDefinitions::instance().find(object.type);
        for (ObjectBlock::Parameter& parameter : object.parameters) {
            const int index = type ? type->indexOf(parameter.name) : -1;
            if (index < 0 || !type->parameters[static_cast<std::size_t>(index)]->type.starts_with("Real"))
                continue;
            const std::string units = find(object, *type, *type->parameters[static_cast<std::size_t>(index)]);
            if (units.empty())
                continue;
            bool hasExpression = false;
            changeItems(parameter.value, [&](std::string& item) {
                const Quantity number(item);
                hasExpression |= !number.isValid();
                if (number.isValid() && number.getUnits().empty())
                    item += " [" + units + "]";
            });
            if (hasExpression)
                expressions_.push_back({path, parameter.name, units});
        }
    }
}

StateUnits::OfExpressions::OfExpressions(const StateUnits& units) : units_(units) {
    ZAQCoreAPI::instance()->attach(this, zaqNotify::aboutToUpdate);
}

StateUnits::OfExpressions::~OfExpressions() {
    ZAQCoreAPI::instance()->detach(this);
}

void StateUnits::OfExpressions::update(NotifyType) {
    for (const Expression& expression : units_.expressions_) {
        ZAQObject* const object = ObjectDB::instance()->getObjectByPath(expression.object);
        std::string value = object ? object->getValue(expression.parameter) : "";
        changeItems(value, [&](std::string& item) {
            if (isPlainExpression(item))
                item = "(" + item + ") * 1 [" + expression.units + "]";
        });
        if (object && value != object->getValue(expression.parameter))
            object->setValue(expression.parameter, value);
    }
}

} // namespace yol
