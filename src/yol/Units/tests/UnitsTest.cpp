/*
 * Tests the units layer from single conversions up to the user's settings, mostly with tables of
 * literal cases that a loop runs through. The first tests fix converted values, refusals and
 * spelling hints, the middle ones fix how dimensions and quantities are read and written as text.
 * The last ones pass units through a handler whose current system and custom setting are plain
 * fields, so a test can switch them between calls. The test that changes base units does so on a
 * local converter and not on the shared instance.
 */
#include "yol/Exception/Exceptions.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitSpellings.h"
#include "yol/Units/UnitsUtilities.h"
#include "yol/Units/UnitSystemHandler.h"
#include "yol/Units/UnitSystemTypes.h"

#include <gtest/gtest.h>

#include <cfloat>

using namespace yol;

namespace {

// Supplies the two settings that UnitSystemHandler asks for. Both are read anew at each call, so
// assigning to a field is enough to change the system.
struct Handler : UnitSystemHandler {
    std::string system = "SI", custom;
    std::string getCurrentSystem() const override { return system; }
    std::string getCustomSetting() const override { return custom; }
};

// An empty list gives no items, and a comma at the end adds none, but two commas in a row give an
// empty item between them.
std::vector<std::string> split(const std::string& list) {
    std::istringstream stream(list);
    std::vector<std::string> items;
    for (std::string item; std::getline(stream, item, ',');)
        items.push_back(item);
    return items;
}

} // namespace

TEST(UnitsConverter, Converts) {
    struct Case {
        const char* from;
        const char* to;
        float value;
        float result;
    };
    // Equal texts return the value even if the unit is unknown, as "nonsense" shows. FLT_MAX comes
    // back unscaled. Turns become radians, which then count as numbers: 60 rev/min is 60 *
    // 6.2831853 / 60 = 6.2831853 s^-1.
    const Case cases[] = {
        {"bar", "kPa", 1.5f, 150},
        {"[ C ]", "F", 100, 212},
        {"F", "K", 32, 273.15f},
        {"degree", "", 180, 3.14159265f},
        {"rev min^-1", "s^-1", 60, 6.2831853f},
        {"rpm", "rev min^-1", 1450, 1450},
        {"dam", "m", 2, 20},
        {"((Pa)^2)/(Hz)", "Pa^2 s", 3, 3},
        {"dB", "dB", 80, 80},
        {"nonsense", "nonsense", 5, 5},
        {"m", "mm", FLT_MAX, FLT_MAX},
        {"lbf-ft", "N m", 1, 1.3558179f}, // as in American papers
        {"kW-h", "J", 1, 3.6e6f},
        {"BTU/hr-ft^2-F", "W m^-2 K^-1", 1, 5.6782633f},
        {"kg-m/s^2", "N", 1, 1},
    };
    const UnitsConverter converter;
    for (const Case& c : cases)
        EXPECT_FLOAT_EQ(converter.convertUnits(c.from, c.to, c.value), c.result) << c.from << " to " << c.to;
    // A difference takes the factor without the offset: 10 * 1.8 = 18. As a temperature, 10 K
    // would be -441.67 F.
    EXPECT_FLOAT_EQ(converter.convertDifferenceUnits("K", "F", 10), 18);

    // The float nearest to 273.15 is about 273.149994, so a plain subtraction in double leaves a
    // small remainder. EXPECT_EQ is needed here because it demands exactly 0.
    EXPECT_EQ(converter.convertUnits("K", "C", 273.15f), 0); // not -6.1e-06

    // The vector is converted in place, and an element of FLT_MAX keeps its value while its
    // neighbours are shifted.
    std::vector<float> temperatures = {0, FLT_MAX, 100};
    converter.convertUnits("C", "K", temperatures);
    EXPECT_EQ(temperatures, (std::vector<float>{273.15f, FLT_MAX, 373.15f}));

    // The same refusal has two forms: one overload throws, the other returns false and hands the
    // input value back in result. Starting result at 0 proves that the 7 was written by the call.
    for (const char* units : {"dB", "s", "furlongs", "m+"}) {
        float result = 0;
        EXPECT_THROW(converter.convertUnits("m", units, 1), data::invalid) << units;
        EXPECT_FALSE(converter.convertUnits("m", units, 7, result));
        EXPECT_EQ(result, 7);
    }
}

// As other programs and people write them. What isn't this program's spelling is refused with a hint.
TEST(UnitSpellings, FindsWhatIsMeant) {
    // An empty second text means that no hint is given. That holds for a unit that is already
    // understood, such as "m", as well as for a word without a likely meaning, such as "furlongs".
    const std::pair<const char*, const char*> cases[] = {
        {"°C", "C"},
        {"deg F", "F"},
        {"µm", "um"},
        {"m3/h", "m^3/h"},
        {"kg/m³", "kg/m^3"},
        {"W·m⁻²·K⁻¹", "W m^-2 K^-1"},
        {"U/min", "rpm"},
        {"m2", "m^2"},
        {"N.m", "N m"},
        {"°", "deg"},
        {"m", ""},
        {"furlongs", ""},
        {"H2O", ""},
        {"W/m2K", "W/m^2-K"},
        {"J/kg·K", "J/kg-K"},
        {"mL/min", "ml/min"},
        {"L", "l"},
        {"W/mK", "W/m-K"},
        {"nmi", "nauticalmile"},
        {"ACH", "hr^-1"},
        {"bar(g)", "bar"}, // as labs write it
        {"barA", "bar"},
        {"mbar abs.", "mbar"},
        {"PSIG", "psi"},
        {"hPa", ""},
        {"mg", ""},
        {"mmH2O", "mm Wg"},
        {"1/min", "min^-1"},
        {"Vol.-%", "%"},
        {"%/K", ""},
        {"Nm³/h", ""}, // an amount of gas, whose volume is another one
        {"Nm", "N m"},
    };
    for (const auto& [written, meant] : cases)
        EXPECT_EQ(findMeantUnits(written), meant) << written;
    const std::pair<const char*, const char*> passForOthers[] = {{"deg C", "C"},    {"mL min^-1", "ml min^-1"},
                                                                 {"W/mK", "W/m-K"}, {"bar(g)", "bar"},
                                                                 {"bar a", "bar"},  {"mol %", "%"}};
    for (const auto& [written, meant] : passForOthers)
        try {
            // The failure line is reached only if nothing was thrown. Comparing the whole message
            // also checks that the hint reaches the user.
            UnitsConverter::instance().dimsFromUnits(written);
            ADD_FAILURE() << written;
        } catch (const data::invalid& error) {
            EXPECT_EQ(error.getMessage(),
                      std::string("'") + written + "' is not a unit. Did you mean '" + meant + "'?");
        }
    // With an exponent written on it, "mK" is accepted as a millikelvin, whereas "W/mK" above is
    // refused. Dimensions carry no prefix, so the result equals that of "W K^-1".
    EXPECT_EQ(UnitsConverter::instance().dimsFromUnits("W mK^-1"), UnitsConverter::instance().dimsFromUnits("W K^-1"));
}

TEST(UnitsConverter, TakesThePrefixesThatAreInUse) {
    const UnitsConverter converter;
    // The number is what one unit amounts to in the second text: a kft is 1000 * 0.3048 = 304.8 m.
    // The tolerance is relative, as the factors run from 1e-9 to 1e15.
    const std::tuple<const char*, const char*, double> known[] = {
        {"kft", "m", 304.8},      {"klbf", "N", 4448.2216},    {"Mgal", "m^3", 4546.1},   {"uin", "nm", 25.4},
        {"mpsi", "Pa", 6.894757}, {"mtorr", "Pa", 0.1333224},  {"cst", "m^2 s^-1", 1e-6}, {"nm", "m", 1e-9},
        {"min", "s", 60},         {"ft", "m", 0.3048},         {"cd", "cd", 1},           {"nauticalmile", "m", 1852},
        {"hp", "W", 745.69987},   {"PS", "W", 735.49875},      {"at", "Pa", 98066.5},     {"kp", "N", 9.80665},
        {"kt", "kg", 1e6},        {"mb", "Pa", 100},           {"%", "", 0.01},           {"ug", "kg", 1e-9},
        {"cp", "Pa s", 1e-3},     {"TBTU", "J", 1.05505585e15}};
    for (const auto& [units, base, factor] : known)
        EXPECT_NEAR(converter.convertUnits(units, base, 1), factor, 1e-6 * factor) << units;
    // Case counts, so "pa", "PA", "Min" and "db" are refused although "Pa", "min" and "dB" are
    // known. A known unit doesn't take every prefix either: "ft" accepts k but not m or da.
    for (const char* units : {"nmile", "nanomile", "mton", "md", "pa", "mft", "ngal", "mhour", "daft", "nin", "mt",
                              "kat", "k%", "PA", "Min", "db"})
        EXPECT_THROW(converter.dimsFromUnits(units), data::invalid) << units;
    EXPECT_THROW(converter.convertUnits("min", "m", 1), data::invalid); // no thousandth of an inch
    EXPECT_THROW(converter.convertUnits("Pa", "s", 1), data::invalid);  // no 10^15 years
    EXPECT_EQ(converter.dimsFromUnits("hp"), converter.dimsFromUnits("W"));
}

TEST(UnitsConverter, NamesBaseUnits) {
    UnitsConverter converter;
    // The converter is captured by reference, so calls made after setBaseUnitFor see the changed
    // base units.
    const auto baseOf = [&](const char* units) { return converter.getBaseUnitName(converter.dimsFromUnits(units)); };
    EXPECT_EQ(baseOf("bar"), "Pa");
    EXPECT_EQ(baseOf("kWh"), "J");
    EXPECT_EQ(baseOf("degree"), "radian");
    EXPECT_EQ(baseOf("kg kg^-1"), "");
    // Dimensions without a name of their own are spelt out as powers of base units, and a unit
    // over itself gives an empty name.
    EXPECT_EQ(baseOf("m^0.5 K"), "m^0.5 K");
    EXPECT_EQ(converter.getBaseUnitsFromQuant("Torque"), "N m");
    EXPECT_EQ(converter.getBaseUnitsFromQuant("Specific Energy"), baseOf("J kg^-1"));
    EXPECT_EQ(converter.getBaseUnitsFromQuant("Pressure 2"), "");

    // With mm as the base length the name Pa no longer fits, and the pressure is spelt out from
    // its parts. Angular speed is still given in radian after the change to degree.
    converter.setBaseUnitFor(UnitDimensions::LENGTH, "mm");
    converter.setBaseUnitFor(UnitDimensions::ANGLE, "degree");
    EXPECT_EQ(baseOf("Pa"), "kg mm^-1 s^-2");
    EXPECT_EQ(baseOf("rev min^-1"), "radian s^-1");
    EXPECT_EQ(converter.getBaseUnitsFromQuant("Torque"), baseOf("J"));
    // C has the right dimension but an offset against K, and s has the wrong dimension; both are
    // refused as base units.
    EXPECT_THROW(converter.setBaseUnitFor(UnitDimensions::TEMPERATURE, "C"), data::invalid);
    EXPECT_THROW(converter.setBaseUnitFor(UnitDimensions::LENGTH, "s"), data::invalid);
}

TEST(UnitDimensions, Texts) {
    const UnitDimensions velocity = UnitsConverter::instance().dimsFromUnits("km hr^-1");
    // The second place is length and the third is time, so km hr^-1 gives 1 and -1 there. The
    // factor of 1/3.6 leaves no trace.
    EXPECT_EQ(velocity.commaString(), "0,1,-1,0,0,0,0,0,0,0");
    EXPECT_EQ(velocity.toString(), "[0 1 -1 0 0 0 0 0 0 0]");
    const UnitsConverter& converter = UnitsConverter::instance();
    // The units are listed in the order of the exponents. One of them already carries a power, so
    // the composed text must still read back as length squared.
    const std::string area = converter.dimsFromUnits("m^2").composeUnits({"kg", "km^1", "s"}); // a file's own units
    EXPECT_EQ(converter.dimsFromUnits(area), converter.dimsFromUnits("m^2")) << area;
}

TEST(Quantity, ReadsAndWritesValuesWithUnits) {
    for (const char* text : {"2.5[m]", " 2.5 [m]", "2.5 [ m ]"})
        EXPECT_EQ(Quantity(text).getValUnitsString(), "2.5 [m]") << text;
    for (const char* text : {"0.1", "-1e-07", "100000", "1.5e+09", "0.3333333333"})
        EXPECT_EQ(Quantity(text).getValUnitsString(), text);
    // A number must be finite, and a unit must stand in one closed pair of brackets with nothing
    // after it.
    for (const char* text : {"", "m", "inf", "nan", "2 m", "2 [m", "2 [m] 3", "[m]", "2 []]"})
        EXPECT_FALSE(Quantity(text).isValid()) << text;

    EXPECT_EQ(Quantity("101325 [Pa]").convertTo("kPa").getValUnitsString(), "101.325 [kPa]");
    // A plain number has no unit to convert from, so it takes the new unit and keeps its value.
    EXPECT_EQ(Quantity("25").convertTo("mm").getValUnitsString(), "25 [mm]");
    EXPECT_EQ(Quantity("20 [C]").convertToBase().getValUnitsString(), "293.15 [K]");
    EXPECT_THROW(Quantity("1 [m]").convertTo("s"), data::invalid);
}

// Every unit that a user can choose means what its quantity says, in every system.
TEST(UnitSystemHandler, EveryChoiceConverts) {
    Handler handler;
    // The setting is a flat list in which each quantity is followed by its unit.
    handler.custom = "Length,mm,Pressure,bar";
    const UnitsConverter& converter = UnitsConverter::instance();
    for (const auto& type : UnitSystemTypes::all()) {
        std::vector<std::string> units = split(type.units);
        for (const std::string& system : handler.getUnitSystemNames())
            units.push_back(handler.getUnitsFor(system, type.name));
        // The first unit is the yardstick for the others: each must have its dimensions and also
        // be reachable from it by a real conversion. The units that the systems prescribe are
        // appended to the list, so they are held to the same rule.
        for (const std::string& unit : units) {
            EXPECT_EQ(converter.dimsFromUnits(unit), converter.dimsFromUnits(units.front())) << type.name << unit;
            EXPECT_NO_THROW(converter.convertUnits(units.front(), unit, 1)) << type.name << " " << unit;
        }
    }
}

TEST(UnitSystemHandler, PrefersTheUsersUnits) {
    struct Case {
        const char* system;
        const char* units;
        const char* preferred;
    };
    // Units without a preference come back as written, even unreadable ones. Alone, K becomes F,
    // but inside a product it becomes R, since a unit with an offset can't be raised to a power or
    // multiplied. The custom setting names no mass, so kg stays.
    const Case cases[] = {
        {"SI", "psi", "Pa"},
        {"SI", "s^-1", "s^-1"},
        {"SI", "N m", "N m"},
        {"SI", "kg kg^-1", "kg kg^-1"},
        {"SI", "odd units", "odd units"},
        {"CGS", "kg m^-3", "g cm^-3"},
        {"US Customary", "K", "F"},
        {"US Customary", "K^2 kg", "lbm R^2"},
        {"US Customary", "radian s^-1", "rev min^-1"},
        {"Custom", "Pa", "bar"},
        {"Custom", "kg", "kg"},
    };
    Handler handler;
    handler.custom = "Length,mm,Pressure,bar";
    for (const Case& c : cases) {
        handler.system = c.system;
        EXPECT_EQ(handler.getPreferredUnitsFromUnits(c.units), c.preferred) << c.system << ": " << c.units;
    }

    double value = 300;
    std::string units = "K";
    handler.system = "US Customary";
    // Both arguments are changed together: 300 * 1.8 - 459.67 = 80.33, and the unit becomes F.
    handler.convertToUserUnits(value, units);
    EXPECT_NEAR(value, 80.33, 1e-3);
    EXPECT_EQ(units, "F");

    // A computed temperature may be a difference and is shown without offset.
    const Quantity rise(10, "K");
    ASSERT_TRUE(UnitsUtilities::requiresAbsoluteTemperatureConversion(handler, rise));
    // Scaling alone gives 10 * 1.8 = 18 R. With the offset of F the same rise would be shown as
    // -441.67.
    EXPECT_EQ(UnitsUtilities::convertToAbsoluteTemperatureUserUnits(handler, rise).getValUnitsString(), "18 [R]");
}
