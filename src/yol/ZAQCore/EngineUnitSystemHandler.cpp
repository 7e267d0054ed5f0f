/*
 * Answers in which units a variable is stored and in which the user wants to see it, and converts
 * values between the two. Every answer is read from the objects in the database at the time of the
 * call, so a change of settings needs no notice here. A missing object or variable yields empty
 * units, not an error.
 */
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/TemperatureKinds.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

EngineUnitSystemHandler* EngineUnitSystemHandler::instance() {
    static EngineUnitSystemHandler handler;
    return &handler;
}

static std::string unitSystemValue(const std::string& parameter) {
    const ZAQObject* unitSystem = ObjectDB::instance()->getObjectByPath("/UNIT SYSTEM");
    return unitSystem ? unitSystem->getValue(parameter) : "";
}

std::string EngineUnitSystemHandler::getCurrentSystem() const {
    const std::string chosen = unitSystemValue("Preferred Units System");
    return chosen.empty() ? "SI" : chosen;
}

std::string EngineUnitSystemHandler::getCustomSetting() const {
    return unitSystemValue("Custom Units Setting");
}

static const ZAQObject* findVariable(const std::string& name) {
    return findNamedObject(name, {"variable"});
}

std::string EngineUnitSystemHandler::getBaseUnitsForVariable(const std::string& variable) const {
    const ZAQObject* object = findVariable(variable);
    return object ? object->getValue("Base Units") : "";
}

// The user's. A difference has those of its variable, unless it was given others.
static std::string getUserUnits(const ZAQObject& variable) {
    const std::string units = variable.getValue("User Units");
    if (!units.empty() || variable.getValue("Recipe") != "Difference")
        return units;
    // One step only: the source's own entry is read, so a difference of a difference does not look
    // further.
    const ZAQObject* const source = findVariable(variable.getValue("Variable"));
    return source ? source->getValue("User Units") : "";
}

std::string EngineUnitSystemHandler::getPreferredUnitsForVariable(const std::string& variable) const {
    const ZAQObject* object = findVariable(variable);
    if (!object)
        return "";
    // The user's units hold if the base units can be converted to them. With base units "m" and
    // user units "s" they cannot, and the choice of the unit system for "m" is taken. Without base
    // units, the user's entry stays as it is.
    std::string units = getUserUnits(*object);
    if (const std::string base = object->getValue("Base Units");
        !base.empty() && (units.empty() || !UnitsConverter::instance().canConvert(base, units)))
        units = getPreferredUnitsFromUnits(base, object->getValue("Quantity Type"));
    // Comes last, as units from either source may need it.
    return mayBeTemperatureDifference(variable) ? getDifferenceUnits(units) : units;
}

bool EngineUnitSystemHandler::isTemperatureDifference(const std::string& variable) const {
    const ZAQObject* object = findVariable(variable);
    return object && object->getBoolValue("Is Temperature Difference");
}

std::string EngineUnitSystemHandler::convertToBase(const std::string& variable, const std::string& units,
                                                   std::vector<float>& values) const {
    // The base follows from the given units, not from the variable, which just decides whether the
    // values are differences: 10 C is 283.15 K as a temperature, but 10 K as a difference.
    std::string base = UnitsConverter::instance().getBaseUnitsFromUnits(units);
    if (!units.empty())
        UnitsConverter::instance().convertUnits(units, base, values, isTemperatureDifference(variable));
    return base;
}

void EngineUnitSystemHandler::convertToPreferredUnits(const std::string& variable, float& value,
                                                      std::string& units) const {
    const std::string from = units.empty() ? getBaseUnitsForVariable(variable) : units;
    const std::string preferred = getPreferredUnitsForVariable(variable);
    // The result goes to a variable of its own, so value and units change together or, when the
    // conversion fails, not at all.
    float converted = 0;
    if (!preferred.empty() &&
        UnitsConverter::instance().convertUnits(from, preferred, value, converted, isTemperatureDifference(variable))) {
        value = converted;
        units = preferred;
    }
}

} // namespace yol
