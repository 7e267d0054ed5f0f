/*
 * Lists the quantity types with the units offered for each, and finds a type by its name, its
 * dimensions or a unit text. A type is passed around as its position in the table, and siUnits and
 * dimensions expect a valid one. Dimensions are not written in the table but worked out by
 * UnitsConverter from each row's first unit; UnitsConverter in turn asks here for the names of SI
 * units.
 */
#include "yol/Units/UnitSystemTypes.h"

#include "yol/Units/UnitsConverter.h"

#include <algorithm>

namespace yol {

namespace {

using Reading = UnitSystemTypes::Reading;

// Order counts twice. The first unit of a row is the one its dimensions are worked out from, and
// rows marked fromDimensions are searched from the top, so the first of several with equal
// dimensions would hide the others. "N m" and "J" have equal dimensions: Torque is marked
// ownUnits, and so Energy answers for them.
constexpr UnitSystemTypes::QuantityType types[] = {
    {"Length", "m,mm,cm,km,micron,in,ft,yd,mile"},
    {"Mass", "kg,g,tonne,lbm,slug"},
    {"Time", "s,ms,min,hr,day"},
    {"Temperature", "K,C,F,R"},
    {"Angle", "radian,degree,rev"},
    {"Amount", "mol,kmol,lbmmol"},
    {"Current", "A"},
    {"Voltage", "V,mV,kV"},
    {"Area", "m^2,cm^2,mm^2,in^2,ft^2"},
    {"Volume", "m^3,cm^3,mm^3,litre,in^3,ft^3"},
    {"Volume Inverse", "m^-3,cm^-3,in^-3,ft^-3"},
    {"Velocity", "m s^-1,cm s^-1,mm s^-1,km hr^-1,ft s^-1,in s^-1,mile hr^-1,knot"},
    {"Acceleration", "m s^-2,cm s^-2,ft s^-2"},
    {"Angular Velocity", "radian s^-1,degree s^-1,rev s^-1,rev min^-1"},
    {"Frequency", "Hz,kHz,MHz", Reading::ownUnits},
    {"Strain Rate", "s^-1"},
    {"Density", "kg m^-3,g cm^-3,lbm ft^-3,lbm in^-3,slug ft^-3"},
    {"Specific Volume", "m^3 kg^-1,cm^3 g^-1,ft^3 lbm^-1"},
    {"Pressure", "Pa,hPa,kPa,MPa,bar,atm,torr,mmHg,dyne cm^-2,psi,psf"},
    {"Pressure Gradient", "Pa m^-1,psi ft^-1"},
    {"Force", "N,kN,dyne,kgf,lbf"},
    {"Torque", "N m,dyne cm,lbf ft,lbf in", Reading::ownUnits},
    {"Energy", "J,kJ,MJ,erg,calorie,BTU,kWh,ftlb"},
    {"Power", "W,kW,MW,HP,erg s^-1,BTU s^-1,BTU hr^-1"},
    {"Mass Flow", "kg s^-1,g s^-1,kg min^-1,kg hr^-1,lbm s^-1,lbm hr^-1,slug s^-1"},
    {"Mass Flux", "kg m^-2 s^-1,lbm ft^-2 s^-1,slug ft^-2 s^-1"},
    {"Volumetric Flow", "m^3 s^-1,m^3 hr^-1,litre s^-1,litre min^-1,ft^3 s^-1,ft^3 min^-1"},
    {"Heat Flux", "W m^-2,kW m^-2,BTU s^-1 ft^-2,BTU hr^-1 ft^-2"},
    {"Heat Flux in", "W m^-2,kW m^-2,BTU s^-1 ft^-2,BTU hr^-1 ft^-2", Reading::sameUnits},
    {"Heat Transfer Coefficient", "W m^-2 K^-1,BTU s^-1 ft^-2 R^-1,BTU hr^-1 ft^-2 R^-1"},
    {"Thermal Conductivity", "W m^-1 K^-1,BTU s^-1 ft^-1 R^-1"},
    {"Temperature Gradient", "K m^-1,R ft^-1"},
    {"Specific Heat Capacity", "J kg^-1 K^-1,kJ kg^-1 K^-1,erg g^-1 K^-1,BTU lbm^-1 R^-1"},
    {"Specific Energy", "J kg^-1,kJ kg^-1,erg g^-1,BTU lbm^-1", Reading::sameUnits},
    {"Turbulence Kinetic Energy", "m^2 s^-2,cm^2 s^-2,ft^2 s^-2"},
    {"Turbulence Eddy Dissipation", "m^2 s^-3,cm^2 s^-3,ft^2 s^-3"},
    {"Dynamic Viscosity", "Pa s,poise,lbm ft^-1 s^-1,slug ft^-1 s^-1"},
    {"Kinematic Viscosity", "m^2 s^-1,stokes,ft^2 s^-1"},
    {"Surface Tension", "N m^-1,dyne cm^-1,lbf ft^-1"},
    {"Molar Mass", "kg mol^-1,kg kmol^-1,g mol^-1"},
    {"Concentration", "mol m^-3,kmol m^-3"},
};

} // namespace

std::span<const UnitSystemTypes::QuantityType> UnitSystemTypes::all() {
    return types;
}

// Names are compared letter for letter, so "length" gives -1.
int UnitSystemTypes::quantityIndex(const std::string& type) {
    const auto found = std::find_if(std::begin(types), std::end(types), [&](const auto& t) { return t.name == type; });
    return found == std::end(types) ? -1 : static_cast<int>(found - types);
}

// Passes over types for whose dimensions another one answers: those of "J kg^-1" give "Turbulence
// Kinetic Energy", not "Specific Energy".
int UnitSystemTypes::quantityIndex(const UnitDimensions& wanted) {
    for (int i = 0; i < static_cast<int>(std::size(types)); ++i)
        if (types[i].reading == Reading::fromDimensions && dimensions(i) == wanted)
            return i;
    return -1;
}

int UnitSystemTypes::quantityIndexFromUnits(const std::string& units) {
    // The text comes before the dimensions, which would make an energy of "N m". It has to be
    // exactly the first unit of the row: "lbf ft" goes by its dimensions and is taken for an
    // energy.
    for (int i = 0; i < static_cast<int>(std::size(types)); ++i)
        if (types[i].reading == Reading::ownUnits && siUnits(i) == units)
            return i;
    return quantityIndex(UnitsConverter::instance().dimsFromUnits(units));
}

std::string UnitSystemTypes::siUnits(int index) {
    const std::string_view units = types[index].units;
    // Without a comma, as for "A", find gives npos and substr takes the whole text.
    return std::string(units.substr(0, units.find(',')));
}

const UnitDimensions& UnitSystemTypes::dimensions(int index) {
    // Filled at the first call and kept, so the references handed out stay valid. dimsFromUnits
    // must not call this function, or the static would be entered again while it is being set up.
    // A first unit that the converter refuses makes this throw data::invalid.
    static const std::vector<UnitDimensions> all = [] {
        std::vector<UnitDimensions> result;
        for (int i = 0; i < static_cast<int>(std::size(types)); ++i)
            result.push_back(UnitsConverter::instance().dimsFromUnits(siUnits(i)));
        return result;
    }();
    return all[index];
}

} // namespace yol
