/*
 * Chooses the unit in which a quantity is shown, from the table of a unit system or from the
 * user's own setting. Both are texts in one format, read by readSetting; what they leave out is
 * the SI unit of the type or is composed from the system's base units. The quantity is found by
 * its type name or, without one, by the dimensions of its units. The current system and the custom
 * setting are asked for through the virtual getters when needed and are not stored here.
 */
#include "yol/Units/UnitSystemHandler.h"

#include "yol/Exception/Exceptions.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitSystemTypes.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>

namespace yol {

namespace {

constexpr const char* customSystem = "Custom";

// All units of a system follow from its base units, except those that have names of their own.
struct UnitSystem {
    const char* name;
    // In the order of QUANTITY, since compose takes the position for the quantity.
    std::array<std::string, UnitDimensions::count> baseUnits;
    // The type names must match those of UnitSystemTypes letter for letter, or they are not found.
    std::string ownUnits; // "quantity type,unit,quantity type,unit,..."
};

const std::vector<UnitSystem>& unitSystems() {
    // SI has to stay first: findSystem falls back to the first system, and unitsOfType recognizes
    // SI by that place.
    static const std::vector<UnitSystem> systems = {
        {"SI", {"kg", "m", "s", "K", "radian", "mol", "cd", "A", "steradian", "GBP"}, ""},
        {"CGS",
         {"g", "cm", "s", "K", "radian", "mol", "cd", "A", "steradian", "GBP"},
         "Pressure,dyne cm^-2,Force,dyne,Torque,dyne cm,Energy,erg,Power,erg s^-1,Dynamic Viscosity,poise,"
         "Specific Heat Capacity,erg g^-1 K^-1,Specific Energy,erg g^-1,Surface Tension,dyne cm^-1,Voltage,V"},
        {"US Customary",
         {"lbm", "in", "s", "F", "degree", "mol", "cd", "A", "steradian", "GBP"},
         "Pressure,psi,Pressure Gradient,psi ft^-1,Force,lbf,Torque,lbf ft,Energy,BTU,Power,HP,"
         "Angular Velocity,rev min^-1,Heat Flux,BTU s^-1 ft^-2,Heat Flux in,BTU s^-1 ft^-2,"
         "Heat Transfer Coefficient,BTU s^-1 ft^-2 R^-1,Thermal Conductivity,BTU s^-1 ft^-1 R^-1,"
         "Specific Heat Capacity,BTU lbm^-1 R^-1,Specific Energy,BTU lbm^-1,Surface Tension,lbf ft^-1,Voltage,V"},
        {"English Engineering",
         {"lbm", "ft", "s", "F", "degree", "mol", "cd", "A", "steradian", "GBP"},
         "Pressure,psf,Force,lbf,Torque,lbf ft,Energy,BTU,Power,BTU s^-1,"
         "Angular Velocity,rev min^-1,Heat Flux,BTU s^-1 ft^-2,Heat Flux in,BTU s^-1 ft^-2,"
         "Heat Transfer Coefficient,BTU s^-1 ft^-2 R^-1,Thermal Conductivity,BTU s^-1 ft^-1 R^-1,"
         "Specific Heat Capacity,BTU lbm^-1 R^-1,Specific Energy,BTU lbm^-1,Surface Tension,lbf ft^-1,Voltage,V"},
        {"British Technical",
         {"slug", "ft", "s", "F", "degree", "mol", "cd", "A", "steradian", "GBP"},
         "Pressure,psf,Force,lbf,Torque,lbf ft,Energy,BTU,Power,BTU s^-1,"
         "Angular Velocity,rev min^-1,Heat Flux,BTU s^-1 ft^-2,Heat Flux in,BTU s^-1 ft^-2,"
         "Heat Transfer Coefficient,BTU s^-1 ft^-2 R^-1,Thermal Conductivity,BTU s^-1 ft^-1 R^-1,"
         "Surface Tension,lbf ft^-1,Voltage,V"},
    };
    return systems;
}

// Unknown names and "Custom" get SI. The reference points into the static list, and unitsOfType
// relies on that when it compares addresses; a copy would never be equal.
const UnitSystem& findSystem(const std::string& name) {
    const auto& systems = unitSystems();
    const auto found = std::find_if(systems.begin(), systems.end(), [&](const auto& s) { return s.name == name; });
    return found == systems.end() ? systems.front() : *found;
}

// The unit of a quantity type in a setting text; empty when it is not there.
std::string findInSetting(const std::string& setting, const std::string& type) {
    // The first entry of a type decides. One without a unit counts as missing.
    for (const auto& [name, units] : UnitSystemHandler::readSetting(setting))
        if (name == type)
            return units;
    return "";
}

// In a product a temperature counts from zero and an angle is a number.
std::string compose(const UnitSystem& system, const UnitDimensions& dimensions) {
    // One base quantity to the power 1 keeps its unit as it stands: in US Customary a temperature
    // is in F and an angle in degree.
    for (int i = 0; i < UnitDimensions::count; ++i) {
        UnitDimensions single;
        single.setValue(i, 1);
        if (dimensions == single)
            return system.baseUnits[i];
    }
    // Works on a copy, as the system itself must keep F and degree. In English Engineering a
    // temperature over a length becomes "R ft^-1".
    auto baseUnits = system.baseUnits;
    for (std::string& unit : baseUnits)
        unit = unit == "F" ? "R" : unit == "degree" ? "radian" : unit;
    return dimensions.composeUnits(baseUnits);
}

// Names of the system's own come first: a pressure in CGS is "dyne cm^-2", not the composed "g
// cm^-1 s^-2". For "Custom" the setting takes the place of that table, and what it lacks is in SI
// units. The type must be a valid position.
std::string unitsOfType(const std::string& systemName, const std::string& setting, int type) {
    const UnitSystem& system = findSystem(systemName);
    const std::string own =
        findInSetting(systemName == customSystem ? setting : system.ownUnits, UnitSystemTypes::all()[type].name);
    if (!own.empty())
        return own;
    return &system == &unitSystems().front() ? UnitSystemTypes::siUnits(type)
                                             : compose(system, UnitSystemTypes::dimensions(type));
}

} // namespace

// "Length,in,Mass" gives Length with "in" and Mass with an empty unit. Names and units are not
// checked here.
std::vector<std::pair<std::string, std::string>> UnitSystemHandler::readSetting(const std::string& text) {
    std::vector<std::pair<std::string, std::string>> setting;
    const std::vector<std::string> items = StringUtilities::stringToVector(text, ',');
    for (size_t i = 0; i < items.size(); i += 2)
        setting.emplace_back(items[i], i + 1 < items.size() ? items[i + 1] : "");
    return setting;
}

std::vector<std::string> UnitSystemHandler::getUnitSystemNames() const {
    std::vector<std::string> names;
    for (const UnitSystem& system : unitSystems())
        names.push_back(system.name);
    // Has no entry in unitSystems, since its units come from getCustomSetting.
    names.push_back(customSystem);
    return names;
}

std::string UnitSystemHandler::getUnitsFor(const std::string& system, const std::string& type) const {
    const int index = UnitSystemTypes::quantityIndex(type);
    return index < 0 ? "" : unitsOfType(system, system == customSystem ? getCustomSetting() : "", index);
}

std::string UnitSystemHandler::getPreferredUnitFor(const std::string& type) const {
    return getUnitsFor(getCurrentSystem(), type);
}

std::string UnitSystemHandler::getMasterUnitsFor(const std::string& type) const {
    const int index = UnitSystemTypes::quantityIndex(type);
    return index < 0 ? "" : UnitSystemTypes::all()[index].units;
}

std::string UnitSystemHandler::getQuantityTypeFromUnits(const std::string& units) const {
    // An unknown unit throws in quantityIndexFromUnits; here that means the same as dimensions
    // that belong to no type.
    try {
        const int type = UnitSystemTypes::quantityIndexFromUnits(units);
        return type < 0 ? "" : UnitSystemTypes::all()[type].name;
    } catch (const data::invalid&) {
        return "";
    }
}

// An empty or unknown type gives no preferred unit, so the dimensions decide. A known type wins
// even where the units do not fit it, which is why convertToUserUnits checks that the two convert.
std::string UnitSystemHandler::getPreferredUnitsFromUnits(const std::string& units, const std::string& type) const {
    const std::string preferred = getPreferredUnitFor(type);
    return preferred.empty() ? getUnitsFromSystemAndUnits(getCurrentSystem(), units) : preferred;
}

// A difference of 10 C is 10 K, while a temperature of 10 C is 283.15 K. K and R start at absolute
// zero, so no offset can slip into a difference.
std::string UnitSystemHandler::getDifferenceUnits(const std::string& units) {
    return units == "C" ? "K" : units == "F" ? "R" : units;
}

Quantity UnitSystemHandler::inPreferredUnits(Quantity value) const {
    const std::string units = getPreferredUnitsFromUnits(value.getUnits());
    return value.convertTo(value.mayBeTemperatureDifference() ? getDifferenceUnits(units) : units);
}

// The type is tried before the base units in order to get the system's own names: in US Customary
// "J" becomes "BTU" and "N m" becomes "lbf ft", while "kg m", which belongs to no type, is
// composed as "lbm in".
std::string UnitSystemHandler::getUnitsFromSystemAndUnits(const std::string& system, const std::string& units) const {
    try {
        const UnitDimensions dimensions = UnitsConverter::instance().dimsFromUnits(units);
        if (dimensions.isDimensionless())
            return units;
        const std::string type = getQuantityTypeFromUnits(units);
        return type.empty() ? compose(findSystem(system), dimensions) : getUnitsFor(system, type);
    } catch (const data::invalid&) {
        return units;
    }
}

// Empty units stand for the base units of the type. Value and units change together or not at all:
// in CGS 1 m becomes 100 cm, and where no conversion exists both stay as they came.
void UnitSystemHandler::convertToUserUnits(double& value, std::string& units, const std::string& type) const {
    const UnitsConverter& converter = UnitsConverter::instance();
    const std::string from = units.empty() ? converter.getBaseUnitsFromQuant(type) : units;
    const std::string preferred = getPreferredUnitsFromUnits(from, type);
    if (!converter.canConvert(from, preferred))
        return;
    value = Quantity(value, from).convertTo(preferred).getVal();
    units = preferred;
}

} // namespace yol
