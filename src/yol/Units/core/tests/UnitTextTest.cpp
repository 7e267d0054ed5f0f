/*
 * Runs pairs of unit texts through convert and compares status, factor and offset. One table of
 * literal cases uses the rounded unit table, a round trip covers each unit of the exact one, and a
 * last test feeds very long texts. The rules are left at their defaults throughout, so readings
 * that differ are refused and angles count as dimensions.
 */
#include "yol/Units/core/UnitText.h"

#include <gtest/gtest.h>

using namespace unitcore;

namespace {

Conversion convertStrictly(const char* from, const char* to) {
    return convert(UnitTable::rounded(), from, to, {});
}

} // namespace

TEST(UnitText, ConvertsOrTellsWhyNot) {
    struct Case {
        const char* from;
        const char* to;
        int status;
        double factor;
        double offset;
    };
    // A refused character is reported as base minus position: in "N.m" the dot is second, so the
    // status is -1000 - 2 = -1002. For F to C the offset is -17.7778, and 32 * 0.5556 - 17.7778
    // gives 0.
    const Case cases[] = {
        {"", "m/m", 0, 1, 0},
        {"m", "m", 0, 1, 0},
        {"C", "K", 0, 1, 273.15},
        {"F", "C", 0, 0.555555555, 255.3722222 - 273.15},
        {"W m^-2 C^-1", "W m^-2 K^-1", 0, 1, 0},
        {"min", "s", 0, 60, 0},
        {"kilometer", "meter", 0, 1000, 0},
        {"centimeter^3", "milliliter", 0, 1, 0},
        {"kPa", "Pa", 0, 1000, 0},
        {"W/m K", "W m^-1 K", 0, 1, 0},
        {"m-1", "m^-1", 0, 1, 0},
        {"m^+2", "cm m", 0, 100, 0},
        {"J/(kg K)", "kJ kg^-1 K^-1", 0, 1e-3, 0},
        {"(m s^-1)^2", "J/kg", 0, 1, 0},
        {"m", "s", status::dimensionsDiffer, 0, 0},
        {"dam", "m", status::ambiguous, 0, 0},
        {"m2", "m", status::unknownSourceUnit, 0, 0},
        {"m", "furlongs", status::unknownDestinationUnit, 0, 0},
        {"*", "*^", status::noUnits, 0, 0},
        {"N.m", "J", status::badSourceCharacter - 2, 0, 0},
        {"J", "N.m", status::badDestinationCharacter - 2, 0, 0},
        {"kg_", "kg", status::badSourceCharacter - 3, 0, 0},
        {"7 m", "m", status::badSourceCharacter - 1, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.from) + " to " + c.to);
        const Conversion conversion = convertStrictly(c.from, c.to);
        EXPECT_EQ(conversion.status, c.status);
        // The tolerance scales with the expected factor, so a refused conversion must leave
        // exactly 0.
        EXPECT_NEAR(conversion.factor, c.factor, 1e-12 * c.factor);
        EXPECT_NEAR(conversion.offset, c.offset, 1e-9);
    }
}

TEST(UnitText, EveryUnitConvertsToItsBaseUnitsAndBack) {
    const UnitTable& table = UnitTable::exact();
    ASSERT_EQ(table.size(), 149);
    for (int i = 0; i < table.size(); ++i) {
        const Unit& unit = table.unit(i);
        SCOPED_TRACE(unit.name);
        std::string base;
        // Index k serves both as the position of an exponent and as the row of its base unit, so
        // the base units must come first in the table, in that order. A unit without dimensions
        // leaves the text empty, which convert must accept.
        for (int k = 0; k < table.baseUnitCount(); ++k)
            if (unit.exponents[k] != 0)
                base += table.unit(k).name + "^" + std::to_string(unit.exponents[k]) + " ";
        const Conversion there = convert(table, unit.name, base, {});
        const Conversion back = convert(table, base, unit.name, {});
        ASSERT_EQ(there.status, 0);
        ASSERT_EQ(back.status, 0);
        EXPECT_DOUBLE_EQ(there.factor, unit.factor);
        const double value = 12.5;
        EXPECT_NEAR((value * there.factor + there.offset) * back.factor + back.offset, value, 1e-10);
    }
}

TEST(UnitText, EndlessTextsEnd) {
    // If each "min" has two readings, 50 of them make 2^50 combinations, about 10^15, too many to
    // try one by one. The open brackets test depth instead: parsing them must end with a negative
    // status and not exhaust the stack.
    std::string ambiguous, nested(100000, '(');
    for (int i = 0; i < 50; ++i)
        ambiguous += "min ";
    EXPECT_EQ(convertStrictly(ambiguous.c_str(), "kg").status, status::ambiguous);
    EXPECT_LT(convertStrictly(nested.c_str(), "kg").status, 0);
}
