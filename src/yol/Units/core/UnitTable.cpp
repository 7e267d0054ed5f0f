/*
 * Turns constant rows of prefixes, base units and derived units into the two tables against which
 * unit texts are read, and searches them. Each table is built once, on first use, by builtInTable,
 * which puts the base units first because a base unit's position is also its column in the
 * exponents. The constructor then sorts two indexes, by name and by symbol, whose entries are
 * views into the units' own strings. find looks a text up in them and may return several units;
 * takesPrefix tells which of these may be counted with a given prefix.
 */
#include "yol/Units/core/UnitTable.h"

#include <algorithm>

namespace unitcore {

namespace {

// The factor of micro must stay the very number 1e-6, because takesPrefix compares it by equality
// to let inches through.
struct PrefixRow {
    const char* name;
    const char* symbol;
    double factor;
};

// Base rows need no factor or offset: the defaults of Unit, 1 and 0, fit them.
struct BaseRow {
    const char* name;
    const char* symbol;
};

// The order of the rows counts where units share a symbol, since find returns them in table order
// and some callers take the first. "C" is centigrade before coulomb and "F" Fahrenheit before
// farad, so both are temperatures there.
struct DerivedRow {
    const char* name;
    const char* symbol; // empty for none
    double factor;
    std::array<std::int8_t, dimensionCount> exponents;
    // In base units, added after the factor: 32 Fahrenheit give 32 * 5 / 9 + 255.3722 = 273.15 K.
    // Rows that leave it out get 0.
    double offset = 0;
};

// Upper and lower case differ: "m" is milli and "M" mega. Micro has the plain letter u.
constexpr PrefixRow prefixRows[] = {
    {"exa", "E", 1e18},    {"peta", "P", 1e15},  {"tera", "T", 1e12},  {"giga", "G", 1e9},  {"mega", "M", 1e6},
    {"kilo", "k", 1e3},    {"hecto", "h", 1e2},  {"deca", "da", 10},   {"deka", "da", 10},  {"deci", "d", 0.1},
    {"centi", "c", 0.01},  {"milli", "m", 1e-3}, {"micro", "u", 1e-6}, {"nano", "n", 1e-9}, {"pico", "p", 1e-12},
    {"femto", "f", 1e-15}, {"atto", "a", 1e-18},
};

// Three things depend on this order: position i gets exponent column i, the Row constants below
// are written in these columns, and baseUnitOfDimension names the positions. The kilogram is the
// base of mass, so the gram is a derived unit of 0.001.
constexpr BaseRow baseRows[] = {
    {"mole", "mol"},   {"kilogram", "kg"},  {"candela", "cd"}, {"ampere", "A"}, {"metre", "m"},
    {"radian", "rad"}, {"steradian", "sr"}, {"second", "s"},   {"kelvin", "K"}, {"sterling", "GBP"},
};

using Row = std::array<std::int8_t, dimensionCount>;
// clang-format off
//                                mol  kg  cd   A   m rad  sr   s   K GBP
constexpr Row amount              { 1,  0,  0,  0,  0,  0,  0,  0,  0,  0};
constexpr Row mass                { 0,  1,  0,  0,  0,  0,  0,  0,  0,  0};
constexpr Row luminousIntensity   { 0,  0,  1,  0,  0,  0,  0,  0,  0,  0};
constexpr Row current             { 0,  0,  0,  1,  0,  0,  0,  0,  0,  0};
constexpr Row length              { 0,  0,  0,  0,  1,  0,  0,  0,  0,  0};
// Angles are a dimension of their own, so "rad/s" and "Hz" differ unless the conversion is told to
// ignore angles.
constexpr Row angle               { 0,  0,  0,  0,  0,  1,  0,  0,  0,  0};
constexpr Row time                { 0,  0,  0,  0,  0,  0,  0,  1,  0,  0};
constexpr Row temperature         { 0,  0,  0,  0,  0,  0,  0,  0,  1,  0};
constexpr Row area                { 0,  0,  0,  0,  2,  0,  0,  0,  0,  0};
constexpr Row volume              { 0,  0,  0,  0,  3,  0,  0,  0,  0,  0};
constexpr Row frequency           { 0,  0,  0,  0,  0,  0,  0, -1,  0,  0};
constexpr Row angularVelocity     { 0,  0,  0,  0,  0,  1,  0, -1,  0,  0};
constexpr Row velocity            { 0,  0,  0,  0,  1,  0,  0, -1,  0,  0};
constexpr Row kinematicViscosity  { 0,  0,  0,  0,  2,  0,  0, -1,  0,  0};
constexpr Row specificEnergy      { 0,  0,  0,  0,  2,  0,  0, -2,  0,  0};
constexpr Row dynamicViscosity    { 0,  1,  0,  0, -1,  0,  0, -1,  0,  0};
// As W m^-2 Hz^-1: the square metres cancel, and dividing s^-3 by a frequency leaves s^-2.
constexpr Row fluxDensity         { 0,  1,  0,  0,  0,  0,  0, -2,  0,  0};
constexpr Row pressure            { 0,  1,  0,  0, -1,  0,  0, -2,  0,  0};
// A length in front makes this a pressure: "mm Hg" is 0.001 * 133322 = 133.322 Pa.
constexpr Row pressurePerLength   { 0,  1,  0,  0, -2,  0,  0, -2,  0,  0};
constexpr Row force               { 0,  1,  0,  0,  1,  0,  0, -2,  0,  0};
// A torque in "N m" has the same powers, force times length, and so converts to "J".
constexpr Row energy              { 0,  1,  0,  0,  2,  0,  0, -2,  0,  0};
constexpr Row power               { 0,  1,  0,  0,  2,  0,  0, -3,  0,  0};
constexpr Row charge              { 0,  0,  0,  1,  0,  0,  0,  1,  0,  0};
constexpr Row dipole              { 0,  0,  0,  1,  1,  0,  0,  1,  0,  0};
constexpr Row magneticField       { 0,  0,  0,  1, -1,  0,  0,  0,  0,  0};
// Charge divided by voltage: 1 - (-1) = 2 for the ampere and 1 - (-3) = 4 for the second.
constexpr Row capacitance         { 0, -1,  0,  2, -2,  0,  0,  4,  0,  0};
constexpr Row inductance          { 0,  1,  0, -2,  2,  0,  0, -2,  0,  0};
constexpr Row voltage             { 0,  1,  0, -1,  2,  0,  0, -3,  0,  0};
constexpr Row resistance          { 0,  1,  0, -2,  2,  0,  0, -3,  0,  0};
constexpr Row conductance         { 0, -1,  0,  2, -2,  0,  0,  3,  0,  0};
constexpr Row magneticFluxDensity { 0,  1,  0, -1,  0,  0,  0, -2,  0,  0};
constexpr Row magneticFlux        { 0,  1,  0, -1,  2,  0,  0, -2,  0,  0};
constexpr Row luminousFlux        { 0,  0,  1,  0,  0,  0,  1,  0,  0,  0};
constexpr Row illuminance         { 0,  0,  1,  0, -2,  0,  1,  0,  0,  0};
constexpr Row luminance           { 0,  0,  1,  0, -2,  0,  0,  0,  0,  0};
// clang-format on

constexpr DerivedRow derivedRows[] = {
    {"acre", "", 4046.8564224, area},
    {"amp", "", 1, current},
    {"angstrom", "A", 1e-10, length},
    {"atmosphere", "atm", 101325, pressure},
    {"atomicmassunit", "amu", 1.66053906660e-27, mass},
    {"bar", "", 1e5, pressure},
    {"barn", "b", 1e-28, area},
    {"barye", "", 0.1, pressure},
    {"barrelUS", "", 0.158987294928, volume},
    {"biot", "Bi", 10, current},
    {"BritishThermalUnit", "BTU", 1055.05585262, energy},
    {"bushelUK", "", 0.03636872, volume},
    {"bushelUS", "", 0.03523907016688, volume},
    {"calorie", "cal", 4.1868, energy},
    {"candle", "", 1, luminousIntensity},
    {"carat", "CM", 2e-4, mass},
    {"Celsius", "", 1, temperature, 273.15},
    {"centigrade", "C", 1, temperature, 273.15},
    {"chain", "ch", 20.1168, length},
    {"circularmil", "cmil", 5.06707479097498e-10, area},
    {"coulomb", "C", 1, charge},
    {"cubit", "", 0.4572, length},
    {"day", "d", 86400, time},
    {"debye", "D", 3.33564e-30, dipole},
    {"degree", "deg", 0.0174532925199433, angle},
    {"dram", "", 0.0017718451953125, mass},
    {"dyne", "", 1e-5, force},
    {"electronVolt", "eV", 1.602176634e-19, energy},
    {"erg", "", 1e-7, energy},
    {"Fahrenheit", "F", 5.0 / 9, temperature, 459.67 * 5 / 9},
    {"farad", "F", 1, capacitance},
    {"fathom", "", 1.8288, length},
    {"fermi", "", 1e-15, length},
    {"fluidounce", "floz", 2.84130625e-5, volume},
    {"fluxunit", "fu", 1e-26, fluxDensity},
    {"foot", "ft", 0.3048, length},
    {"footcandle", "fc", 10.7639104167097, illuminance},
    {"footlambert", "ftl", 3.42625909963539, luminance},
    {"footpound", "ftlb", 1.3558179483314, energy},
    {"furlong", "", 201.168, length},
    {"gallon", "", 0.0045461, volume},
    {"gallonUK", "gal", 0.0045461, volume},
    {"gallonUSdry", "", 0.00440488377086, volume},
    {"gallonUSliquid", "galUS", 0.00378541, volume},
    {"gauss", "G", 1e-4, magneticFluxDensity},
    {"grade", "grad", 0.0157079632679490, angle},
    {"grain", "gr", 6.479891e-5, mass},
    {"gram", "g", 0.001, mass},
    {"gramme", "", 0.001, mass},
    {"gray", "Gy", 1, specificEnergy},
    {"hectare", "", 10000, area},
    {"henry", "H", 1, inductance},
    {"hertz", "Hz", 1, frequency},
    {"horsepower", "HP", 745.69987158227, power},
    {"hour", "h", 3600, time},
    {"hr", "", 3600, time},
    {"hundredweight", "cwt", 50.80234544, mass},
    {"inch", "in", 0.0254, length},
    {"inHg", "", 3386.38, pressure},
    {"inWg", "", 249.082, pressure},
    {"joule", "J", 1, energy},
    {"kilowatthour", "kWh", 3.6e6, energy},
    {"knot", "kn", 0.514444444444444, velocity},
    {"kilogramforce", "kgf", 9.80665, force},
    {"lambert", "L", 3183.09886183791, luminance},
    {"league", "", 4828.032, length},
    {"lightyear", "lyr", 9.4607304725808e15, length},
    {"line", "", 0.00211666666666667, length},
    {"link", "", 0.201168, length},
    {"litre", "l", 0.001, volume},
    {"lumen", "lm", 1, luminousFlux},
    {"lux", "lx", 1, illuminance},
    {"maxwell", "Mx", 1e-8, magneticFlux},
    {"mercury", "Hg", 133322, pressurePerLength},
    {"mho", "", 1, conductance},
    {"micron", "", 1e-6, length},
    {"mile", "", 1609.344, length},
    {"minute", "min", 60, time},
    {"mmHg", "", 133.322387415, pressure},
    {"nauticalmile", "", 1852, length},
    {"newton", "N", 1, force},
    {"noggin", "", 1.420653125e-4, volume},
    {"ohm", "Ohm", 1, resistance},
    {"oersted", "Oe", 79.5774715459477, magneticField},
    {"ounce", "oz", 0.028349523125, mass},
    {"parsec", "pc", 3.0856775814913673e16, length},
    {"pascal", "Pa", 1, pressure},
    {"peckUK", "", 0.00909218, volume},
    {"peckUS", "", 0.00880976754172, volume},
    {"perch", "", 5.0292, length},
    {"pintUK", "pt", 5.6826125e-4, volume},
    {"pintUSdry", "", 5.506104713575e-4, volume},
    {"pintUSliquid", "", 4.73176473e-4, volume},
    {"poise", "p", 0.1, dynamicViscosity},
    {"pole", "", 5.0292, length},
    {"pound", "lb", 0.45359237, mass},
    {"poundal", "pdl", 0.138254954376, force},
    {"Poundcentigradeunits", "pcu", 1899.11, energy},
    {"poundforce", "lbf", 4.4482216152605, force},
    {"poundmass", "lbm", 0.45359237, mass},
    {"poundmassmole", "lbmmol", 453.5924, amount},
    {"psi", "", 6894.75729316836, pressure},
    {"psf", "", 47.8802589803358, pressure},
    {"quartUK", "qt", 0.0011365225, volume},
    {"quartUSdry", "", 0.001101220942715, volume},
    {"quartUSliquid", "", 9.46352946e-4, volume},
    {"rankine", "R", 5.0 / 9, temperature},
    {"revolution", "rev", 6.2831853071795862, angle},
    {"rod", "", 5.0292, length},
    {"sec", "", 1, time},
    {"siemens", "S", 1, conductance},
    {"slinch", "", 175.126835246476, mass},
    {"slug", "", 14.5939029372064, mass},
    {"slugmol", "", 14593.9029372064, amount},
    {"stokes", "st", 1e-4, kinematicViscosity},
    {"stone", "", 6.35029318, mass},
    {"tesla", "T", 1, magneticFluxDensity},
    {"therm", "", 1.05505585262e8, energy},
    {"thou", "", 2.54e-5, length},
    {"tonne", "t", 1000, mass},
    {"tonUK", "ton", 1016.0469088, mass},
    {"tonUS", "", 907.18474, mass},
    {"torr", "", 133.322368421053, pressure},
    {"volt", "V", 1, voltage},
    {"water", "Wg", 9806.38, pressurePerLength},
    {"watt", "W", 1, power},
    {"weber", "Wb", 1, magneticFlux},
    {"yard", "yd", 0.9144, length},
    {"year", "a", 3.15576e7, time},
};

// Others that people write. Most would pass for a prefix with a unit: "hp" for hectopoises, "mb" for millibarns.
constexpr DerivedRow writtenRows[] = {
    {"%", "", 0.01, {}},
    {"at", "", 98066.5, pressure},
    {"hp", "", 745.69987158227, power},
    {"kp", "", 9.80665, force},
    {"mb", "", 100, pressure},
    {"PS", "", 735.49875, power},
    {"ppm", "", 1e-6, {}},
    {"ppb", "", 1e-9, {}},
    {"‰", "", 1e-3, {}},
    {"rpm", "", 0.10471975511965977, angularVelocity},
};

// Matched with the rows by name, not by symbol, and only for the exact table. These take kilo to
// tera, so "kft" is 304.8 m, while "min" is a minute and not also a thousandth of an inch.
constexpr std::string_view customaryUnits[] = {"acre",           "barrelUS",     "BritishThermalUnit",
                                               "bushelUK",       "bushelUS",     "chain",
                                               "circularmil",    "cubit",        "day",
                                               "dram",           "fathom",       "fluidounce",
                                               "foot",           "footpound",    "furlong",
                                               "gallon",         "gallonUK",     "gallonUSdry",
                                               "gallonUSliquid", "grain",        "hectare",
                                               "hour",           "hr",           "hundredweight",
                                               "inch",           "knot",         "league",
                                               "line",           "link",         "mile",
                                               "minute",         "nauticalmile", "noggin",
                                               "ounce",          "peckUK",       "peckUS",
                                               "perch",          "pintUK",       "pintUSdry",
                                               "pintUSliquid",   "pole",         "pound",
                                               "poundmass",      "quartUK",      "quartUSdry",
                                               "quartUSliquid",  "rod",          "slinch",
                                               "slug",           "stone",        "therm",
                                               "thou",           "tonne",        "tonUK",
                                               "tonUS",          "yard",         "year"};

// Adds base, derived and written units in this order; the exponent columns and the first meaning
// of a shared symbol depend on it.
UnitTable builtInTable(bool rounded) {
    std::vector<Prefix> prefixes;
    for (const PrefixRow& row : prefixRows)
        prefixes.push_back({row.name, row.symbol, row.factor});

    std::vector<Unit> units;
    for (const BaseRow& row : baseRows) {
        Unit unit{row.name, row.symbol};
        // units.size() is still the index that this unit is about to get, so kilogram, the second
        // row, sets exponents[1].
        unit.exponents[units.size()] = 1;
        unit.isBase = true;
        units.push_back(unit);
    }
    const auto add = [&](const DerivedRow& row, Unit::Prefixes prefixesTaken) {
        Unit unit{row.name, row.symbol, row.factor, row.offset};
        // The row has ten columns and the unit sixteen; the rest stay 0.
        std::copy(row.exponents.begin(), row.exponents.end(), unit.exponents.begin());
        if (rounded && (unit.name == "Fahrenheit" || unit.name == "rankine")) {
            unit.factor = 0.555555555;
            // Rankine starts at absolute zero and keeps its offset of 0; only Fahrenheit gets the
            // shortened one.
            unit.offset = unit.offset == 0 ? 0 : 255.3722222;
        }
        unit.prefixes = prefixesTaken;
        units.push_back(unit);
    };
    for (const DerivedRow& row : derivedRows) {
        // The names in the list are string_views, so this compares letters and not addresses.
        const bool isCustomary = !rounded && std::ranges::find(customaryUnits, row.name) != std::end(customaryUnits);
        add(row, isCustomary ? Unit::Prefixes::large : Unit::Prefixes::all);
    }
    // Without these rows "mb" can only be read as millibarn, an area, and "%" is unknown.
    if (!rounded)
        for (const DerivedRow& row : writtenRows)
            add(row, Unit::Prefixes::none);
    // Returned as a temporary, which is constructed directly in the caller's variable: the table
    // can be neither copied nor moved.
    return UnitTable(std::move(prefixes), std::move(units));
}

using Index = std::vector<std::pair<std::string_view, int>>;

// Finds the entries with this text by binary search, so the index must be sorted. Both ends are
// equal when the text does not occur.
std::pair<Index::const_iterator, Index::const_iterator> entries(const Index& index, std::string_view text) {
    const auto first = std::lower_bound(index.begin(), index.end(), text,
                                        [](const auto& entry, std::string_view key) { return entry.first < key; });
    auto last = first;
    while (last != index.end() && last->first == text)
        ++last;
    return {first, last};
}

} // namespace

// The language runs the construction once, even if several threads arrive together. References to
// the table and its units hold until the program ends.
const UnitTable& UnitTable::exact() {
    static const UnitTable table = builtInTable(false);
    return table;
}

// A unit has the same index here as in the exact table, since the rows that are left out stand
// last there.
const UnitTable& UnitTable::rounded() {
    static const UnitTable table = builtInTable(true);
    return table;
}

// The indexes hold views into the strings of units_, so they are filled only after units_ has its
// final place, and units_ must not change afterwards. A copied table would keep views into the
// strings of the other one.
UnitTable::UnitTable(std::vector<Prefix> prefixes, std::vector<Unit> units)
    : prefixes_(std::move(prefixes)), units_(std::move(units)) {
    for (int i = 0; i < size(); ++i) {
        baseUnitCount_ += units_[i].isBase;
        byName_.emplace_back(units_[i].name, i);
        if (!units_[i].symbol.empty())
            bySymbol_.emplace_back(units_[i].symbol, i);
    }
    // Pairs sort by text and then by index, so entries of one text lie side by side in table
    // order.
    std::sort(byName_.begin(), byName_.end());
    std::sort(bySymbol_.begin(), bySymbol_.end());
}

// Units with Prefixes::none refuse every factor and those with Prefixes::large refuse 1, so a bare
// unit must not be asked about here.
bool UnitTable::takesPrefix(int unit, double factor) const {
    // Inches are also counted in millionths: "uin" is 2.54e-8 m.
    const bool isOfRoughness = units_[unit].name == "inch" && factor == 1e-6;
    const bool isLarge = factor >= 1e3 && factor <= 1e12; // "Pa" is no 10^15 years
    return units_[unit].prefixes == Unit::Prefixes::all ||
           (units_[unit].prefixes == Unit::Prefixes::large && (isLarge || isOfRoughness));
}

// Compares the whole text, with its case, and knows neither prefixes nor plurals: for "kPa" the
// caller has to cut off the "k" and ask for "Pa". The result is empty when nothing matches.
std::vector<int> UnitTable::find(std::string_view text) const {
    // Only the exact word is respelt. "kilometer" works too, since the caller asks for "meter"
    // once "kilo" is cut off.
    constexpr std::pair<std::string_view, std::string_view> americanSpellings[] = {{"meter", "metre"},
                                                                                   {"liter", "litre"}};
    for (const auto& [american, british] : americanSpellings)
        if (text == american)
            text = british;
    const auto [name, nameEnd] = entries(byName_, text);
    const auto [symbol, symbolEnd] = entries(bySymbol_, text);
    // A sole bearer of the name wins even if the text is also the symbol of other units.
    if (nameEnd - name == 1)
        return {name->second};
    if (nameEnd == name && symbolEnd - symbol == 1)
        return {symbol->second};
    // From here the text is unknown or shared: "A" gives ampere and angstrom, "C" centigrade and
    // coulomb.
    std::vector<int> found;
    for (auto entry = name; entry != nameEnd; ++entry)
        found.push_back(entry->second);
    for (auto entry = symbol; entry != symbolEnd; ++entry)
        found.push_back(entry->second);
    // Table order puts base units first, so "A" leads with ampere, and findCandidates looks only
    // at the first entry to recognise a base unit. Sorting also brings a unit found by both name
    // and symbol next to itself, as std::unique needs.
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
}

} // namespace unitcore
