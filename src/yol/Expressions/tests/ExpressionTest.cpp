/*
 * Checks what the evaluator makes of texts: single values, units, error messages, the names they
 * refer to, and whether a result is a temperature or a difference of two. Most tests run a table
 * of texts through a helper that returns a string, and compare it with the expected one. A
 * FakeEngine must be alive before the first text is evaluated, as the evaluator looks up names
 * through it. The base unit of length and the temperature counter outlive a test, so the tests
 * that change them set them back.
 */
#include "FakeEngine.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/Temperatures.h"

#include <gtest/gtest.h>

using namespace yol;

namespace {

// Compares the text a user would see, so the tables also fix the digits and the choice of units.
std::string valueOf(const std::string& text) {
    return ExpressionEvaluator::evalSingleValue(text, "").getValUnitsString();
}

// Asks for dimensions alone, which works for variables without values, too.
std::string unitsOf(const std::string& text) {
    return UnitsConverter::instance().getBaseUnitName(ExpressionEvaluator::getDimensions(text, ""));
}

// A text that unexpectedly works gives its value after "no error", so the failed comparison shows
// what came out. Exceptions of other types pass through and fail the test.
std::string messageOf(const std::string& text) {
    try {
        return "no error: " + valueOf(text);
    } catch (const expressions::error& problem) {
        return problem.getMessage();
    }
}

} // namespace

TEST(Expression, SingleValues) {
    struct Case {
        const char* text;
        const char* value;
    };
    // Temperatures turn into K as soon as something is calculated: 20 [C] -5 [C] is 293.15 -
    // 278.15 = 15, while - -5 [C] has a signed number and gives 293.15 - 268.15 = 25. Powers go
    // before the sign and from right to left: -2^2 is -4, and 2^-1 + 2^3^0 is 0.5 + 2^1 = 2.5.
    // Radians drop out of products: 60 rev/min is 2 pi radian per second, so times 1 [m] / pi it
    // is 2 [m s^-1].
    const Case cases[] = {
        {"2 [m] * 5 [%]", "0.1 [m]"},
        {"2 [m s^-1] * 3 [s]", "6 [m]"},
        {"300 [K]", "300 [K]"},
        {"-20[C]", "-20 [C]"},
        {"20 [C] + 0 [K]", "293.15 [K]"},
        {"0 [K] + -20 [C]", "253.15 [K]"}, // the sign belongs to the number
        {"20 [C] -5 [C]", "15 [K]"},
        {"20 [C] - -5 [C]", "25 [K]"},
        {"max(-40 [F], -50 [C])", "233.15 [K]"},
        {"-(5 [C])", "-278.15 [K]"},
        {"-2 [m]^2", "-4 [m^2]"},
        {"1e-5*2", "2e-05"},
        {"-2^2", "-4"},
        {"2^-1 + 2^3^0", "2.5"},
        {"8 / 4 / 2 - 1 - 1", "-1"},
        {"2 [bar] + 1 [kPa]", "201000 [Pa]"},
        {"(4 [m^2])^0.5 + sqrt(9 [m^2])", "5 [m]"},
        {"1 + 2 * 3 == 7 && !(2 > 3) || 0", "1"},
        {"max(0, 2 [m], 3 [m]) / min(1, 2, 0.5)", "6 [m]"},
        {"if(1 < 2, 5 [s], 1 / 0 * 1 [s])", "5 [s]"},
        {"mod(-10, 360)", "350"},
        {"sin(90 [degree]) + cos(pi)", "0"},
        {"round(-2.5) + floor(2.5) + sign(-3 [m]) + step(0)", "-1"},
        {"60 [rev min^-1] * 1 [m] / pi", "2 [m s^-1]"},
        {"Half * Head", "50 [Pa]"},
        {"massFlow()@inlet * 2", "4 [kg s^-1]"},
    };
    FakeEngine engine;
    engine.expressions = {{"Half", "1/2"}, {"Head", "100 [Pa]"}};
    // Has no units on purpose: the kg s^-1 of massFlow come from the engine's getDimensions, the 2
    // from here.
    engine.callResult = Quantity(2, "");
    for (const Case& c : cases)
        EXPECT_EQ(valueOf(c.text), c.value) << c.text;
    // Undefined values are no errors but come back as invalid quantities, and they spread: 1/(1/0)
    // isn't 0, (1/0)^0 isn't 1 and min(1, 1/0) isn't 1. An overflow counts as undefined, too, so
    // 1/exp(1e5) isn't 0.
    for (const char* text :
         {"1/0", "1/(1/0)", "log(0)", "sqrt(-1)", "1/exp(1e5)", "(1/0)^0", "min(1, 1/0)", "(1/0) > 1"})
        EXPECT_FALSE(ExpressionEvaluator::evalSingleValue(text, "").isValid()) << text;
}

TEST(Expression, Units) {
    struct Case {
        const char* text;
        const char* units;
    };
    // A bare 0 may be compared with a pressure, and a plain number added to an angle. The minus in
    // "Stress on inlet-1" is part of the name, the next one subtracts.
    const Case cases[] = {
        {"0.5 * Density * Velocity^2", "Pa"},
        {"Pressure > 0", ""},
        {"sqrt(Pressure / Density)", "m s^-1"},
        {"2 [radian s^-1] * x", "m s^-1"},
        {"theta + 1", "radian"},
        {"atan2(x, X)", "radian"},
        {"Stress on inlet-1 - Pressure", "Pa"},
        {"areaInt(Pressure)@inlet", "N"},
        {"countTrue(Pressure > 1 [Pa])@inlet", ""},
    };
    // No values are filled in: the units follow from the descriptions of the variables and
    // functions.
    FakeEngine engine;
    for (const Case& c : cases)
        EXPECT_EQ(unitsOf(c.text), c.units) << c.text;
}

TEST(Expression, ErrorsNameThePlace) {
    struct Case {
        const char* text;
        const char* message;
    };
    // Places count from 1 and in characters, not bytes: the first letter of "\xc3\xa4 + ]" has two
    // bytes, yet the bracket is at 5. What is missing at the end is placed one behind it, as 5 in
    // "2*(3", but a missing ']' at its opening bracket. Messages about units quote the smallest
    // part that doesn't match, so "1 + Temperature > 300" is cut before the comparison.
    const Case cases[] = {
        {" ", "Expression ' ' is empty."},
        {"2 [m] + 3 [s]", "Units do not match in '2 [m] + 3 [s]': [m] and [s]."},
        {"1 + Temperature > 300", "Units do not match in '1 + Temperature': [] and [K]."},
        {"Temperature < 0", "Units do not match in 'Temperature < 0': [K] and []."}, // which may mean 0 C
        {"step(Temperature - 0)", "Units do not match in 'step(Temperature - 0)': [K] and []."},
        {"max(0, maxVal(Temperature)@inlet)", "Units do not match in 'max(0, maxVal(Temperature)@inlet)': [] and [K]."},
        {"2*(3", "Syntax error in expression '2*(3' at character 5: ')' is missing."},
        {"2 + * 3", "Syntax error in expression '2 + * 3' at character 5: a value is missing."},
        {"103,5", "Syntax error in expression '103,5' at character 4: decimals follow a point, not a comma."},
        {"2 [m", "Syntax error in expression '2 [m' at character 3: ']' is missing."},
        {"2 & 3", "Syntax error in expression '2 & 3' at character 3: this character has no meaning here."},
        {"\xc3\xa4 + ]",
         "Syntax error in expression '\xc3\xa4 + ]' at character 5: this character has no meaning here."},
        {"Foo + 1", "'Foo' is not a variable, an expression or a constant."},
        {"Span + 1", "Cannot find turbo variable 'Span'.\nTurbo mode may not be initialized properly."},
        {"Sin(1)", "Function 'Sin' does not exist. Did you mean 'sin'?"},
        {"atan2(1)", "Function 'atan2' needs 2 argument(s)."},
        {"exp(1 [m])", "'exp' cannot be applied to a value with units [m]."},
        {"(2 [m])^Pressure", "'^' cannot be applied to a value with units [Pa]."},
        {"2 * 5%", "'5%' is not a number. Units stand in brackets: '5 [%]'."},
        {"3 m2", "'3 m2' is not a number. Units stand in brackets: '3 [m^2]'."},
        {"3D Thing", "'3D Thing' is not a variable, an expression or a constant."},
        {"2 [kpa]", "'kpa' is not a unit. Did you mean 'kPa'?"},
        {"1 + 2 [m/Hour]", "'m/Hour' is not a unit. Did you mean 'hour'?"},
        {"areaAve(Pressure)",
         "Syntax error in expression 'areaAve(Pressure)' at character 18: '@' and a location are missing."},
        {"area()@outlet", "Location 'outlet' does not exist."},
        {"Oil.massFlow()@inlet", "Fluid 'Oil' does not exist."},
        {"a", "Expression 'a' depends on itself."},
        {"Pressure", "Expression 'Pressure' has no single value."},
    };
    FakeEngine engine;
    // The circle runs through the argument of maxVal, so it is found only if arguments of
    // functions on locations are followed as well.
    engine.expressions = {{"a", "b + 1"}, {"b", "2 * maxVal(a)@inlet"}};
    for (const Case& c : cases)
        EXPECT_EQ(messageOf(c.text), c.message);
    // Here the text is evaluated as the definition of "a", to which b leads back.
    EXPECT_THROW(ExpressionEvaluator::evalSingleValue("b + 1", "a"), expressions::error);
}

TEST(Expression, HugeTextsEndInAMessage) {
    const auto repeat = [](const std::string& part, int count) {
        std::string text;
        for (int i = 0; i < count; ++i)
            text += part;
        return text;
    };
    // A long sum is not a deep one and must give its value: 50000 ones and the last.
    EXPECT_EQ(valueOf(repeat("1+", 50000) + "1"), "50001");
    // An even number of signs cancels out.
    EXPECT_EQ(valueOf(repeat("-", 100000) + "1"), "1");
    // These texts have up to a million characters, so a message below 300 can't quote them in
    // full. Nesting this deep must not use up the stack either, which would end the whole test
    // program.
    for (const std::string& text :
         {repeat("(", 100000), repeat("2^", 50000) + "2", repeat("abs(", 40000), repeat("1+", 500000)})
        EXPECT_LT(messageOf(text).size(), 300u) << messageOf(text);

    // 60 definitions that use the one before twice: 2^60 without sharing.
    FakeEngine engine;
    engine.expressions["e0"] = "Pressure";
    // A chain of 60 definitions must also not be taken for a circle or for too deep a nesting.
    for (int i = 1; i <= 60; ++i)
        engine.expressions["e" + std::to_string(i)] = "e" + std::to_string(i - 1) + " + e" + std::to_string(i - 1);
    EXPECT_EQ(unitsOf("e60"), "Pa");
}

TEST(Expression, FunctionsOnLocations) {
    FakeEngine engine;
    engine.callResult = Quantity(7, "N m");
    EXPECT_EQ(valueOf("Water.torque_x_Coord 1()@CASE:C1.wall"), "7 [N m]");
    // The name is taken apart into function, axis and frame, and the axis moves behind the frame:
    // "x_Coord 1" becomes "Coord 1_X". The fluid comes from before the dot.
    EXPECT_EQ(engine.lastCall, (LocatorCall{"torque", "", "CASE:C1.wall", "Coord 1_X", "Water"}));

    // Names may hold operators, which else stay what they are.
    EXPECT_EQ(valueOf("2 * phase-1.force_x_Frame-1()@inlet / Water.force_y_Frame-1()@inlet"), "2");
    // The engine keeps the latest call, here that of the divisor; 2 * 7 / 7 gives the 2 above.
    EXPECT_EQ(engine.lastCall, (LocatorCall{"force", "", "inlet", "Frame-1_Y", "Water"}));
    // "phase-1" is also the name of a fluid, but no function or variable of it follows here, so
    // the minus subtracts: 3 - 1.5, 3 - 1 and 3 - 2.
    engine.expressions = {{"phase", "3"}, {"a", "2"}};
    EXPECT_EQ(valueOf("phase-1.5"), "1.5");
    EXPECT_EQ(valueOf("phase-1"), "2");
    EXPECT_EQ(valueOf("phase-a"), "1");

    // Those of a torque tell it from an energy, which has the same dimensions.
    engine.expressions["Rated"] = "12 [N m]";
    // Plain factors, sums, if and the root of a sum of squares keep N m: sqrt(49 + 49) - sqrt(2) *
    // 7 is 0 [N m]. A factor with units turns it into J, even radian, which has no dimensions of
    // length or mass: 7 * 2 gives 14 [J]. Dividing by Rated leaves a plain number, 7 / 12, which
    // takes the J of the last factor.
    for (const auto& [text, value] : std::map<std::string, std::string>{
             {"2 * torque_x()@inlet", "14 [N m]"},
             {"abs(torque_x()@inlet) / 2 + Rated", "15.5 [N m]"},
             {"sqrt(torque_x()@inlet^2 + torque_y()@inlet^2) - sqrt(2) * torque_x()@inlet", "0 [N m]"},
             {"if(torque_x()@inlet > Rated, Rated, -torque_x()@inlet)", "-7 [N m]"},
             {"Rated * 2", "24 [N m]"},
             {"torque_x()@inlet * 2 [radian s^-1] * 3 [s]", "42 [J]"},
             {"torque_x()@inlet * 2 [radian]", "14 [J]"},
             {"torque_x()@inlet / Rated * 12 [J]", "7 [J]"},
             {"2 [N] * 3 [m]", "6 [J]"}})
        EXPECT_EQ(valueOf(text), value) << text;
    // With mm as the base unit, a torque must still be shown in N m and keep its number.
    UnitsConverter::instance().setBaseUnitFor(UnitDimensions::LENGTH, "mm");
    EXPECT_EQ(valueOf("2 * torque_x()@inlet"), "14 [N m]");
    // The converter is shared by all tests of the program, so later ones would see mm. EXPECT_EQ
    // doesn't leave the function, so a failed comparison above still gets here.
    UnitsConverter::instance().setBaseUnitFor(UnitDimensions::LENGTH, "m");

    // The longest text that is a location wins.
    engine.callResult = Quantity(2, "Pa");
    // Both "inlet" and "inlet-1" are locations. With the shorter one, a plain 1 would be
    // subtracted from a pressure, and the units wouldn't match.
    EXPECT_EQ(valueOf("areaAve( Pressure * 2 )@inlet-1 - 1 [Pa]"), "1 [Pa]");
    // The argument arrives without the blanks around it.
    EXPECT_EQ(engine.lastCall, (LocatorCall{"areaAve", "Pressure * 2", "inlet-1", "", ""}));
    // This location begins with a slash and holds a blank; the second slash divides, 2 [Pa] / 2
    // [Pa].
    EXPECT_EQ(valueOf("ave(Pressure)@/PLANE:Plane 1 / 2 [Pa]"), "1");

    // A quantity made from words is invalid. It makes the sum invalid and throws nothing.
    engine.callResult = Quantity("nothing there");
    EXPECT_FALSE(ExpressionEvaluator::evalSingleValue("1 [Pa] + ave(Pressure)@inlet", "").isValid());
}

TEST(Expression, FindsReferencesInFragments) {
    FakeEngine engine;
    engine.expressions = {{"Head", "0.5 * Density * Velocity^2"}, {"Loop", "Loop + maxVal(Temperature)@inlet-1"}};
    using Names = std::set<std::string>;
    // Neither fragment is a complete expression, as when an argument list was cut at its comma,
    // and still no error may come.
    EXPECT_EQ(ExpressionEvaluator::getVariablesUsed(std::vector<std::string>{"min(Pressure", "Density)"}, false, ""),
              (Names{"Pressure", "Density"}));
    // With false, the arguments of functions on locations are left out, so Pressure is missing.
    // Head is followed into its definition, and the unknown Nobody is passed over.
    EXPECT_EQ(ExpressionEvaluator::getVariablesUsed("Head + areaAve(Pressure)@inlet + Nobody", false, ""),
              (Names{"Density", "Velocity"}));
    // With true, Temperature is found inside maxVal. Loop names itself, so the search must not
    // enter a definition twice. The coordinate x counts as its variable X.
    EXPECT_EQ(ExpressionEvaluator::getVariablesUsed("x + Loop", true, ""), (Names{"X", "Temperature"}));
    // inlet-1 is found through the definition of Loop.
    EXPECT_EQ(ExpressionEvaluator::getLocatorsUsed("area()@CASE:C1.wall + Loop - area()@outlet * 2", ""),
              (std::vector<std::string>{"CASE:C1.wall", "inlet-1", "outlet"}));
    // Here the brackets are part of the names, so the bracket that closes the name must be told
    // from the one that closes the group.
    EXPECT_EQ(ExpressionEvaluator::getLocatorsUsed("(area()@(x)) + 2 * (area()@[1])", ""),
              (std::vector<std::string>{"(x)", "[1]"}));
    // The engine doesn't know CASE:C1-b.wall, but a minus inside the name of a case still belongs
    // to it, while the one after "wall" ends the location.
    EXPECT_EQ(ExpressionEvaluator::getLocatorsUsed("area()@CASE:C1-b.wall - area()@CASE:C1.wall-area()@inlet", ""),
              (std::vector<std::string>{"CASE:C1-b.wall", "CASE:C1.wall", "inlet"}))
        << "the first case isn't loaded";
    // The names come in the order of the text, not of the alphabet, and Loop is listed once though
    // it refers to itself.
    EXPECT_EQ(ExpressionEvaluator::getExpressionsUsed("Loop + Head"), (std::vector<std::string>{"Loop", "Head"}));
}

// Both are in K. Only what is surely a temperature may be shown in C or F.
TEST(Expression, TellsTemperaturesFromTheirDifferences) {
    FakeEngine engine;
    engine.expressions = {{"Rise", "Temperature - maxVal(Temperature)@inlet"}, {"Wall", "20 [C]"}};
    engine.variables["Reference"] = {"K", 1, {}}; // such as "300 [K]"
    // The counter tells how many temperatures a variable counts as, and NAN that this isn't known.
    expressions::setTemperatureCounter([](const std::string& variable) { return variable == "Reference" ? NAN : 1.; });
    // The results agree with a count: (Temperature + Wall) / 2 is (1 + 1) / 2 = 1 and so is 0.3 +
    // 0.7, a temperature; Temperature - Wall is 1 - 1 = 0, a difference. A constant in K can be
    // either, one in C, like Wall, is a temperature. A sum over a location counts an unknown
    // number of them. Pressure is false because it isn't in K at all.
    const std::pair<const char*, bool> cases[] = {
        {"Temperature", false},
        {"maxVal(Temperature)@inlet", false},
        {"Wall", false},
        {"Temperature + 10 [K]", false},
        {"Temperature + Rise", false},
        {"Temperature - Rise", false},
        {"(Temperature + Wall) / 2", false},
        {"0.3 * Temperature + Wall * 0.7", false},
        {"max(Temperature, Wall)", false},
        {"max(Temperature, 250 [K])", false},
        {"Temperature - Reference", true},
        {"max(Temperature, Reference)", false},
        {"if(Rise > 0, Rise, 0)", true},
        {"(Temperature - Wall) + 300 [K]", true},
        {"Rise", true},
        {"maxVal(Rise)@inlet", true},
        {"2 * (Temperature - Wall)", true},
        {"Temperature - 300 [K]", true},
        {"10 [K]", true},
        {"0.1 * Temperature", true},
        {"sum(Temperature)@inlet", true},
        {"Pressure", false},
    };
    for (const auto& [text, mayBeDifference] : cases)
        EXPECT_EQ(ExpressionEvaluator::compile({text}, "").mayBeTemperatureDifference(), mayBeDifference) << text;
    // The stricter question: true needs certainty. A constant in K and Temperature - Reference,
    // which may be differences above, are therefore false here.
    for (const auto& [text, isDifference] : std::map<std::string, bool>{{"Rise", true},
                                                                        {"Rise * (Pressure / 1 [Pa])", true},
                                                                        {"max(Rise, 0)", true},
                                                                        {"300 [K]", false},
                                                                        {"Temperature - Reference", false},
                                                                        {"Temperature", false}})
        EXPECT_EQ(expressions::isTemperatureDifference(ExpressionEvaluator::compile({text}, "")), isDifference) << text;
    // The counter is global and would otherwise answer for the engines of later tests.
    expressions::setTemperatureCounter(nullptr);
}
