/*
 * Finds the factor that turns a number in one unit into another, for lengths and angles.
 * findConversionFactor does the work, either from the two tables here or through the units
 * library, and returns nothing when the units don't convert. The other two functions rest on it:
 * getConversionFactor turns an empty result into a failure, and isValidUnit tries the unit against
 * the metre and the radian.
 */
#include "gtm_common/units/Units.h"

#include "gtm_common/support/Errors.h"
#include "gtm_common/support/Program.h"
#include "gtm_common/units/UnitsLibrary.h"

namespace gtm::Units {

namespace {

// The factor is the unit's size in metres, or in radians when isAngle is set. An empty symbol
// means that the unit goes by its name alone.
struct LocalUnit {
    std::string_view name;
    std::string_view symbol;
    double factor;
    bool isAngle = false;
};

// In front of "metre" or "meter", and of "m".
constexpr LocalUnit prefixes[] = {
    {"exa", "E", 1e18},   {"peta", "P", 1e15},   {"tera", "T", 1e12},  {"giga", "G", 1e9},   {"mega", "M", 1e6},
    {"kilo", "k", 1000},  {"hecto", "h", 100},   {"deca", "da", 10},   {"deka", "da", 10},   {"deci", "d", 0.1},
    {"", "", 1},          {"centi", "c", 0.01},  {"milli", "m", 1e-3}, {"micro", "u", 1e-6}, {"nano", "n", 1e-9},
    {"pico", "p", 1e-12}, {"femto", "f", 1e-15}, {"atto", "a", 1e-18}};

constexpr LocalUnit otherUnits[] = {{"angstrom", "A", 1e-10},
                                    {"astronomicalunit", "AU", 149597870690},
                                    {"cable", "", 219.456},
                                    {"chain", "ch", 20.1168},
                                    {"cubit", "", 0.4572},
                                    {"fathom", "", 1.8288},
                                    {"fermi", "", 1e-15},
                                    {"foot", "ft", 0.3048},
                                    {"furlong", "", 201.168},
                                    {"hand", "", 0.1016},
                                    {"inch", "in", 0.0254},
                                    {"league", "", 4828.03},
                                    {"lightyear", "lyr", 9.4605e15},
                                    {"link", "", 0.201168},
                                    {"micron", "", 1e-6},
                                    {"mile", "mi", 1609.34},
                                    {"nauticalmile", "", 1853.18},
                                    {"parsec", "pc", 3.085678e16},
                                    {"perch", "", 5.0292},
                                    {"pole", "", 5.0292},
                                    {"rod", "rd", 5.0292},
                                    {"thou", "", 2.54e-5},
                                    {"yard", "yd", 0.9144},
                                    {"radian", "rad", 1, true},
                                    {"degree", "deg", 0.0174533, true},
                                    {"grade", "grad", 0.015708, true},
                                    {"revolution", "rev", 6.28318, true}};

// The match is exact, so case counts and plurals such as "metres" aren't found. "km" gives the
// kilo entry, and plain "m" the one with the empty prefix. The result points into the constant
// tables and needs no freeing.
const LocalUnit* lookupLocalUnit(const std::string& text) {
    for (const LocalUnit& prefix : prefixes) {
        const std::string name(prefix.name);
        if (text == std::string(prefix.symbol) + "m" || text == name + "metre" || text == name + "meter")
            return &prefix;
    }
    // Without the test for empty text, "" would match the first entry that has no symbol.
    for (const LocalUnit& unit : otherUnits)
        if (!text.empty() && (text == unit.symbol || text == unit.name))
            return &unit;
    return nullptr;
}

} // namespace

std::optional<double> findConversionFactor(const std::string& from, const std::string& to) {
    if (Program::isSet("GTM_USE_LOCAL_UNITS")) {
        const LocalUnit* const source = lookupLocalUnit(from);
        const LocalUnit* const destination = lookupLocalUnit(to);
        if (!source || !destination || source->isAngle != destination->isAngle)
            return {};
        // Both factors refer to the same base unit, which cancels out: from "ft" to "in" is 0.3048
        // / 0.0254 = 12.
        return source->factor / destination->factor;
    }
    double factor = 0, offset = 0;
    int status = 0;
    u_inline_init(&status);
    convert(from.c_str(), to.c_str(), &factor, &offset, &status);
    // A success status isn't enough: isnormal also turns away zero, subnormal, infinite and NaN
    // factors.
    return status == 0 && std::isnormal(factor) ? std::optional(factor) : std::nullopt;
}

double getConversionFactor(const std::string& from, const std::string& to) {
    if (const std::optional<double> factor = findConversionFactor(from, to))
        return *factor;
    // The message blames `to` when `from` converts to metres, and `from` otherwise.
    fail(GTM_U_INVALID_LENGTH_UNITS, "gtmUnits_getConversionFactor", "Supplied units for coordinates were: %s.\n",
         findConversionFactor(from, "m") ? to : from);
}

bool isValidUnit(const std::string& units) {
    // This tests whether a factor exists, not its value.
    return findConversionFactor(units, "m") || findConversionFactor(units, "rad");
}

} // namespace gtm::Units
