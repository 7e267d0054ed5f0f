/*
 * Warns when a number typed without units counts in engine units that the user may not expect.
 * check takes the changed parameters of a block one by one, findUnits tells in which units such a
 * number counts, from the quantity of the parameter or from the variable whose value it is, and
 * findExpectedUnits tells which others the user may mean. Other parameters are looked up among the
 * new values of the block first, then in the object. It has to run before the changes are applied:
 * afterwards old and new values are equal, and nothing is told.
 */
#include "yol/ZAQCore/PlainNumbers.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQCore/ObjectBlock.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>

namespace yol {

namespace {

using GetValue = std::function<std::string(const std::string&)>;

// Of which variable the number is a value; empty when it is none's.
std::string findVariable(const TypeDefinition& type, const std::string& parameter, const GetValue& getValue) {
    static const std::set<std::string> ofColours = {"Min", "Max", "Value List"},
                                       ofPlot = {"Value", "Value 1", "Value 2", "Volume Rendering Min",
                                                 "Volume Rendering Max"};
    // A colour variable of its own gives the limits their units. With "Use Plot Variable" they
    // follow "Variable" below, as they do for a type that has no colour variable.
    if (ofColours.contains(parameter) && type.indexOf("Colour Variable") >= 0 &&
        getValue("Colour Mode") != "Use Plot Variable")
        return getValue("Colour Variable");
    return ofColours.contains(parameter) || ofPlot.contains(parameter) ? getValue("Variable") : "";
}

// Whether any of the numbers without units is of the kind.
bool isAny(const std::string& value, bool (*isOfKind)(double)) {
    // Items with units are passed over: of "5 [m], 0" the 0 alone is tested.
    return std::ranges::any_of(splitListValue(value), [&](const std::string& item) {
        const Quantity number(item);
        return number.isValid() && number.getUnits().empty() && isOfKind(number.getVal());
    });
}

// Zero is the same in units that differ by a factor alone, so it needs no warning there.
bool isNotZero(double number) {
    return number != 0;
}

// Units in which some results give this quantity, if others than these.
std::string findUnitsOfFiles(const std::string& quantity, const std::string& others) {
    for (const ZAQObject* results : ObjectDB::instance()->getAllObjectsByType("CASE")) {
        std::string units = results->getValue("File " + quantity + " Units");
        double scale = 1, offset = 0;
        if (!units.empty())
            UnitsConverter::instance().getConversionFactors(units, others, scale, offset);
        // The offset counts too: C and K have the same scale and differ by 273.15.
        if (scale != 1 || offset != 0)
            return units;
    }
    return "";
}

// Those that the user may think of where the engine's are no choice of the results: "degree", "C". Else empty.
std::string findExpectedUnits(const std::string& units, const std::string& value) {
    constexpr auto isOverATurn = [](double angle) { return std::abs(angle) > 2 * std::numbers::pi; };
    // 90 is over 6.28 and gives "degree" at once; 3 gives units only if some results have their
    // angles in others than radian; 0 gives none.
    if (units == "radian")
        return isAny(value, isOverATurn) ? "degree" : isAny(value, isNotZero) ? findUnitsOfFiles("Angle", units) : "";
    // Zero is not exempt here, because 0 C is not 0 K.
    return units == "K" || units == "R" ? findUnitsOfFiles("Temperature", units) : "";
}

} // namespace

std::string PlainNumbers::findUnits(const TypeDefinition& type, const ParameterFacets& parameter,
                                    const GetValue& getValue) {
    if (!parameter.type.starts_with("Real"))
        return "";
    if (!parameter.quantity.empty())
        return UnitsConverter::instance().getBaseUnitsFromQuant(parameter.quantity);
    const ZAQObject* const variable = findNamedObject(findVariable(type, parameter.name, getValue), {"variable"});
    return variable ? UnitsConverter::instance().getBaseUnitsFromUnits(variable->getValue("Base Units")) : "";
}

static void checkValue(const ZAQObject& object, const ParameterFacets& parameter, const std::string& value,
                       const GetValue& getValue) {
    // Apart from the shared converter: where this one turns the engine's units into others, they
    // come from the results.
    static const UnitsConverter si;
    if (value == parameter.defaultValue || object.getValue(parameter.name) == value)
        return;
    const std::string units = PlainNumbers::findUnits(*object.getDefinition(), parameter, getValue);
    if (units.empty() || !isAny(value, [](double) { return true; }))
        return;
    const std::string expected = findExpectedUnits(units, value);
    const bool followsResults = si.getBaseUnitsFromUnits(units) != units && isAny(value, isNotZero);
    // isNew is asked last, so that a value that needs no warning does not use up the one that is
    // told. The key has the type and not the object's name: a second object of the type stays
    // silent unless its units differ.
    if ((expected.empty() && !followsResults) ||
        !WarningsOnce::isNew(object.getType() + "/" + parameter.name + " in " + units))
        return;
    const UserMsg subject =
        UserMsg("'%1 = %2' of '%3' counts in [%4]").arg(parameter.name).arg(value).arg(object.getName()).arg(units);
    warn(expected.empty()
             ? UserMsg("%1, the units of the results. With units it means the same for all results.").arg(subject)
             : UserMsg("%1, not in [%2]. Write the units that you mean.").arg(subject).arg(expected));
}

void PlainNumbers::check(const ZAQObject& object, const ObjectBlock& changes) {
    const TypeDefinition* const type = object.getDefinition();
    if (!type || type->isOpen)
        return;
    const auto getValue = [&](const std::string& name) {
        // A block that sets "Variable" and "Value" together has its number counted in the units of
        // the new variable.
        const auto changed = std::ranges::find(changes.parameters, name, &ObjectBlock::Parameter::name);
        return changed == changes.parameters.end() ? object.getValue(name) : changed->value;
    };
    for (const ObjectBlock::Parameter& parameter : changes.parameters)
        if (const int index = type->indexOf(parameter.name); index >= 0)
            checkValue(object, *type->parameters[static_cast<std::size_t>(index)], parameter.value, getValue);
}

} // namespace yol
