#include "Corvane/src/loading/TypedNumbers.h"

#include "Corvane/src/loading/CaseUpdates.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

using GetValue = std::function<std::string(const std::string&)>;

// Of which variable the number is a value; empty when it is none's.
std::string findVariable(const TypeDefinition& type, const std::string& parameter, const GetValue& getValue) {
    static const std::set<std::string> ofColours = {"Min", "Max", "Value List"},
                                       ofPlot = {"Value", "Value 1", "Value 2", "Volume Rendering Min",
                                                 "Volume Rendering Max"};
    if (ofColours.contains(parameter) && type.indexOf("Colour Variable") >= 0 &&
        getValue("Colour Mode") != "Use Plot Variable")
        return getValue("Colour Variable");
    return ofColours.contains(parameter) || ofPlot.contains(parameter) ? getValue("Variable") : "";
}

// A number without units, or an expression that gives one.
bool isPlain(const std::string& item) {
    const Quantity number(item);
    if (number.isValid())
        return number.getUnits().empty();
    try {
        return !item.empty() && ExpressionEvaluator::compile({item}, "").dimensions().isDimensionless();
    } catch (const Error&) {
        return false; // it has a fault, or waits for something
    }
}

std::string addUnits(const std::string& value, const std::string& units) {
    Names items = ParamDefinition::splitValue(value);
    if (std::ranges::none_of(items, isPlain))
        return value;
    for (std::string& item : items)
        if (isPlain(item))
            item = (Quantity(item).isValid() ? item : "(" + item + ") * 1") + " [" + units + "]";
    return StringUtilities::vectorToString(items, ", ");
}

} // namespace

UnitsThen::UnitsThen(const std::map<int, std::string>& told) {
    for (auto& [quantity, units] : CaseUpdates::getBaseUnits()) {
        const auto own = told.find(quantity);
        const bool isTold = own != told.end() && CaseUpdates::canBeBaseUnits(quantity, own->second);
        converter_.setBaseUnitFor(quantity, isTold ? own->second : units);
    }
}

std::string UnitsThen::explain(const std::string& value, const std::string& units) const {
    const std::string then = converter_.getBaseUnitsFromUnits(units);
    return then == UnitsConverter::instance().getBaseUnitsFromUnits(units) ? value : addUnits(value, then);
}

std::string UnitsThen::findUnits(const TypeDefinition& type, const ParameterFacets& parameter,
                                 const GetValue& getValue) {
    if (!parameter.type.starts_with("Real"))
        return "";
    if (!parameter.quantity.empty())
        return UnitsConverter::instance().getBaseUnitsFromQuant(parameter.quantity);
    const ZAQObject* const variable = findNamedObject(findVariable(type, parameter.name, getValue), {"variable"});
    return variable ? variable->getValue("Base Units") : "";
}

std::string UnitsThen::findUnits(const ZAQObject& object, const ParameterFacets& parameter) {
    return object.getDefinition() ? findUnits(*object.getDefinition(), parameter,
                                              [&](const std::string& name) { return object.getValue(name); })
                                  : "";
}

TypedNumbers::TypedNumbers() {
    const UnitsConverter& converter = UnitsConverter::instance();
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (!object->getPath().starts_with("/DATA READER"))
            object->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
                if (facets.internal == ParameterFacets::Internal::yes || value == facets.defaultValue)
                    return;
                const std::string units = converter.getBaseUnitsFromUnits(UnitsThen::findUnits(*object, facets));
                if (std::string explained = units.empty() ? value : addUnits(value, units); explained != value)
                    numbers_.push_back({object->getPath(), facets.name, std::move(explained), units});
            });
}

void TypedNumbers::keepMeaning() const {
    for (const Number& number : numbers_)
        if (ZAQObject* object = ObjectDB::instance()->getObjectByPath(number.path);
            object && UnitsConverter::instance().getBaseUnitsFromUnits(number.units) != number.units)
            object->setValue(number.parameter, number.explained);
}

} // namespace yol
