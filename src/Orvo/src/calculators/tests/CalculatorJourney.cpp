/*
 * Drives the calculators as a user would, through menus, fields and buttons, and checks the text
 * they show or the expressions they leave in the engine. Each test starts its own User on a small
 * set of results whose answers can be worked out by hand. Commands sent between the steps load
 * further cases, change the timestep or create objects, which shows when results are kept, dropped
 * or marked as out of date.
 */
#include "Orvo/journey/User.h"
#include "Orvo/src/base/CaseComparison.h"

#include <numbers>

// Calculates on one case, where the duct's outlet has an average pressure of 120 Pa.
TEST(Calculators, GiveTheAnswersOfTheDuct) {
    User user("duct");
    user.menu("Tools", "Function Calculator").choose("Function", "areaAve").choose("Location", "Outlet");
    EXPECT_TRUE(user.press("Calculate").sees("120 [Pa]"));
    user.choose("Function", "force").check("Show equivalent expression").press("Calculate");
    EXPECT_TRUE(user.sees("124 [N]") && user.sees("force_x()@Outlet"));
    // The first answer is gone because clearing before each calculation is checked by default.
    EXPECT_FALSE(user.sees("120 [Pa]"));
    EXPECT_TRUE(user.choose("Function", "volume").press("Calculate").sees("2 [m^3]")); // on a location that has one
    user.choose("Function", "countTrue").choose("Location", "Duct").type("Variable", "Pressure > 105 [Pa]");
    // simplified() turns line breaks and runs of spaces into single spaces, so heading, expression
    // and value compare as one line.
    EXPECT_EQ(user.press("Calculate").read("Results").simplified(),
              "Count Where True of Pressure > 105 [Pa] on Duct countTrue(Pressure > 105 [Pa])@Duct 8");
    user.select("Mesh Calculator").choose("Function", "Mesh Information").press("Calculate");
    EXPECT_TRUE(user.sees("Number of Nodes: 12"));
}

// Loads a second case beside the duct and checks what "All Cases" lists, first without and then
// with case comparison.
TEST(Calculators, ListEachOfAllCases) {
    User user("duct");
    user.send(">load filename=" + user.makeResults("pump") + ", multifile=append\n");
    user.send("PLANE: Cut\n  Option = YZ Plane\n  X = 0.5 [m]\nEND\n");
    user.menu("Tools", "Function Calculator").choose("Function", "areaAve").choose("Location", "Cut");
    user.choose("Case", "All Cases").check("Show equivalent expression").press("Calculate");
    EXPECT_TRUE(user.sees("105 [Pa]") && user.sees("110.5 [Pa]")) << user.read("Results").toStdString();
    EXPECT_TRUE(user.sees("areaAve(Pressure)@CASE:pump.Cut"));
    // Evaluates the expression that was shown, to prove that it can be used elsewhere and gives
    // the listed value.
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@CASE:pump.Cut"), 110.5, 1e-3);
    user.choose("Function", "volumeAve").choose("Location", "Duct").press("Calculate"); // which the pump lacks
    // A case without the location is passed over: no message box appears, and the duct's own 110
    // Pa is still listed.
    EXPECT_TRUE(user.box().isEmpty() && user.sees("110 [Pa]")) << user.box().toStdString();
    user.choose("Function", "maxVal").choose("Location", "All duct Domains").press("Calculate");
    EXPECT_EQ(user.read("Location"), "All duct Domains");
    // The location belongs to the duct alone, so there is one value although all cases are chosen.
    EXPECT_EQ(user.read("Results").count("[Pa]"), 1) << user.read("Results").toStdString();
    user.choose("Function", "areaAve").choose("Location", "Cut");
    user.select("Mesh Calculator").choose("Case", "All Cases").press("Calculate");
    EXPECT_TRUE(user.sees("for Case duct") && user.sees("for Case pump"));

    user.send("DATA READER:\n  CASE COMPARISON:\n    Case Name 1 = Case duct\n    Case Name 2 = Case pump\n"
              "    Mode Is Active = On\n  END\nEND\n");
    user.select("Function Calculator").choose("Case", "All Cases").press("Calculate");
    // The difference is case 1 less case 2: 105 - 110.5 = -5.5 Pa.
    EXPECT_TRUE(user.sees("Difference") && user.sees("-5.5 [Pa]")) << user.read("Results").toStdString();
}

TEST(Calculators, ShowNoResultOfAnotherTimestep) {
    User user("pump");
    const auto timestep = [&](int number) { user.send(QString("> load timestep=%1\n").arg(number)); };
    user.menu("Tools", "Function Calculator").choose("Function", "areaAve").choose("Location", "Inlet");
    // Creating a plane and hiding the inlet do not touch what the average was made from, so the
    // result has to survive both.
    user.press("Calculate").send("PLANE: Cut\n  Option = YZ Plane\nEND\n> hide Inlet\n");
    EXPECT_TRUE(user.sees("[Pa]"));
    timestep(0);
    EXPECT_EQ(user.read("Results"), "");
    user.press("Calculate").select("Mesh Calculator").press("Calculate");
    EXPECT_TRUE(user.sees("Min: "));
    timestep(5);
    EXPECT_EQ(user.read("Results"), "");
    // The function calculator was not in front when the timestep changed, yet it must not show its
    // old result either.
    EXPECT_EQ(user.select("Function Calculator").read("Results"), "");
    // With clearing off, the old value stays and the note is added below it.
    user.check("Clear previous results on calculate", false).press("Calculate");
    timestep(0);
    EXPECT_TRUE(user.sees("[Pa]") && user.sees("has changed since"));
}

// Writes a macro file with two macros, loads it through the environment, and runs one of them with
// a missing and then a complete set of inputs.
TEST(Calculators, RunAMacroOfTheUser) {
    User user("duct");
    QFile file(user.file("mine.cse"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("#@macro Rise\n#@input End | location | location category = surface\n"
               "#@input From | location\n#@input Offset | float | quantity = Pressure; default = 100 [Pa]\n"
               "#@zaq LIBRARY:\n#@zaq WYL:\n#@zaq EXPRESSIONS:\n"
               "#@zaq Rise = areaAve(Pressure)@${End} - ave(Pressure)@${From} + ${Offset}\n"
               "#@zaq END\n#@zaq END\n#@zaq END\n"
               "#@macro Cp Polar Plot\n#@input Own Input | text | default = mine\n");
    file.close();
    // Must be set before the menu is used, since the macro files are loaded when the page is first
    // made. It is unset right afterwards so that later tests do not load this file.
    qputenv("TROVPOST_USER_MACROS", file.fileName().toUtf8());
    user.menu("Tools", "Macro Calculator");
    qunsetenv("TROVPOST_USER_MACROS");
    EXPECT_EQ(user.read("Own Input"), "mine"); // it has replaced the macro that is shown first
    EXPECT_TRUE(user.choose("Macro", "Rise").press("Calculate").box().contains("'End' needs a value"));
    user.press("OK").choose("End", "Outlet").choose("From", "Inlet").type("Offset", "5").press("Calculate");
    // 120 Pa at the outlet less 100 Pa at the inlet, plus the typed offset of 5, gives 25. The
    // offset's default of 100 Pa is thereby replaced.
    EXPECT_NEAR(user.evaluate("Rise"), 25, 1e-3);
}

// The duct as a machine: 2 kg/s of a fluid of 1 kg/m^3 gain 20 Pa, and the outlet's 124 N act 0.5 m from the axis.
TEST(Calculators, TheirOwnMacrosFollowTheTextbook) {
    User user("duct");
    user.menu("Tools", "Macro Calculator");
    // Fills the inputs that the machine macros share. Inlet and outlet are parameters because the
    // turbines are run with the two swapped, so that pressure falls along the flow.
    const auto runOnDuct = [&](const char* macro, const char* inlet, const char* outlet) -> User& {
        user.choose("Macro", macro).choose("Inlet Region", inlet).choose("Outlet Region", outlet);
        return user.choose("Rotor Blades", "Outlet").choose("Total Pressure", "Pressure");
    };
    runOnDuct("Pump Performance", "Inlet", "Outlet").press("Calculate");
    EXPECT_TRUE(user.sees("has errors. 'Angular Velocity'")) << "nothing turns";
    user.type("Rotation Speed", "100").press("Calculate");
    // Head is the pressure rise over density times gravity: 20 / (1 * 9.80665), about 2.04 m.
    EXPECT_NEAR(user.evaluate("Pump Head"), 20 / 9.80665, 1e-4);
    // The fluid gains 2 kg/s / 1 kg/m^3 * 20 Pa = 40 W. The shaft takes 124 N * 0.5 m * 100 rad/s
    // = 6200 W, so the efficiency is about 0.0065.
    EXPECT_NEAR(user.evaluate("Pump Efficiency"), 40. / 6200, 1e-6);
    EXPECT_TRUE(user.press("View Report").sees("Hydraulic Power"));
    user.key(Qt::Key_Escape);
    runOnDuct("Liquid Turbine Performance", "Outlet", "Inlet").type("Rotation Speed", "100").press("Calculate");
    // A turbine's efficiency is shaft power over fluid power, the inverse of the pump's: 6200 / 40
    // = 155. The number is unphysical but checks the formula.
    EXPECT_NEAR(user.evaluate("Liquid Turbine Efficiency"), 6200. / 40, 1e-2);
    EXPECT_TRUE(user.sees("The macro has run."));

    runOnDuct("Gas Turbine Performance", "Outlet", "Inlet").type("Rotation Speed", "100").press("Calculate");
    EXPECT_TRUE(user.sees("has errors. 'Total Temperature in Stn Frame'")) << "the duct has no temperature";

    // Gives the duct a temperature that rises from 300 K to 324 K at the outlet, a ratio of 1.08.
    user.send("USER SCALAR VARIABLE: Temperature\n  Expression = 300 [K] * (1 + X / 25 [m])\nEND\n");
    // The ideal temperature ratio for a pressure ratio of 120 / 100 = 1.2, with the exponent (1.4
    // - 1) / 1.4 = 2/7: about 1.0535.
    const double ideal = std::pow(1.2, 2. / 7);
    runOnDuct("Gas Compressor Performance", "Inlet", "Outlet").choose("Total Temperature", "Temperature");
    // A reference of 0 makes the pressures count as absolute, so that their ratio is 1.2. Added to
    // 101325 Pa, they would give a ratio close to 1.
    user.type("Reference Pressure", "0").press("Calculate");
    // Ideal over actual temperature rise: 0.0535 / 0.08, about 0.67.
    EXPECT_NEAR(user.evaluate("Compressor Isentropic Efficiency"), (ideal - 1) / 0.08, 1e-4);
    runOnDuct("Gas Turbine Performance", "Outlet", "Inlet").choose("Total Temperature", "Temperature");
    user.press("Calculate");
    // The inlet is the duct's outlet here, hence 120 Pa, and the reference has not yet been set to
    // 0 for this macro.
    EXPECT_NEAR(user.evaluate("Turbine Inlet Total Pressure"), 101325 + 120, 0.1) << "relative to that of the results";
    user.type("Reference Pressure", "0").press("Calculate");
    // Actual over ideal temperature drop, each as a fraction of the inlet temperature: 0.0741 /
    // 0.0508, about 1.46.
    EXPECT_NEAR(user.evaluate("Turbine Isentropic Efficiency"), (1 - 1 / 1.08) / (1 - 1 / ideal), 1e-4);

    user.choose("Macro", "Fan Noise")
        .choose("Rotor Blades", "Outlet")
        .type("Rotation Speed", "80+32")
        .type("Tip Radius", "sqrt(5)")
        .press("Calculate");
    const double argument = 6 * 112 * 0.8 * std::sqrt(5) * std::sin(105 * std::numbers::pi / 180) / 340;
    // Dividing by the expected value turns the tolerance into a relative one, a thousandth of the
    // result.
    EXPECT_NEAR(user.evaluate("Fan Bessel") / std::cyl_bessel_j(6, argument), 1, 1e-3);

    user.choose("Macro", "Comfort Factors").choose("Occupied Zone", "Duct").press("Calculate");
    // The mean of 295 and the outlet's 324 K, with weights 1 and sqrt(20): about 318.7.
    EXPECT_NEAR(user.evaluate("maxVal(Resultant Temperature)@Outlet"),
                (295 + 324 * std::sqrt(20)) / (1 + std::sqrt(20)), 0.01);
    user.choose("Macro", "Cp Polar Plot").choose("Boundary", "Walls").type("Slice Position", "0.5").press("Calculate");
    EXPECT_NEAR(user.evaluate("maxVal(Cp Value)@Cp Line"), 120, 1e-3);
    EXPECT_TRUE(user.sees("The macro has run."));
    // The copies of the chart and the table still refer to the macro's line, so running it again
    // at another position changes them too, and the message has to name them.
    user.send("> copy from=Cp Polar, to=Kept Chart\n> copy from=/TABLE:Cp Polar Plot, to=/TABLE:Kept Table\n");
    user.type("Slice Position", "0.4").press("Calculate");
    EXPECT_TRUE(user.sees("Its line has changed for 'Kept Chart', 'Kept Table', too."));
}

TEST(Calculators, OfferNoReportOfAnotherMachine) {
    User user("duct");
    // Looks for a button that is both visible and enabled, since a disabled "View Report" would
    // still show its text.
    const auto canView = [&user] {
        return std::ranges::any_of(user.visible<QPushButton>(), [](const QPushButton* button) {
            return button->text() == "View Report" && button->isEnabled();
        });
    };
    user.menu("Tools", "Macro Calculator").choose("Macro", "Pump Performance");
    user.choose("Inlet Region", "Inlet").choose("Outlet Region", "Outlet").choose("Rotor Blades", "Outlet");
    user.choose("Total Pressure", "Pressure").type("Rotation Speed", "100").press("Calculate");
    EXPECT_TRUE(canView());
    // Overwriting the loaded results makes the report stale: the button is disabled until the
    // macro has run again.
    user.send("> load filename=" + user.makeResults("duct-variant") + ", multifile=overwrite\n");
    EXPECT_FALSE(canView());
    EXPECT_TRUE(user.sees("has changed since the macro has run"));
    EXPECT_TRUE(user.press("Calculate").sees("The macro has run.") && canView());
}

// Compares the duct with a variant of it and checks that "All Cases" lists the difference after
// the two cases.
TEST(Calculators, AddTheDifferenceOfComparedCases) {
    User user("duct");
    user.send(">load filename=" + user.makeResults("duct-variant") + ", multifile=append\n");
    // The variant was appended last, so its case name is the last one loaded.
    user.send("DATA READER:\nCASE COMPARISON:\nCase Name 1 = Case duct\nCase Name 2 = " + loadedCaseNames().back() +
              "\nMode Is Active = On\nEND\nEND\n");
    EXPECT_TRUE(user.hasItem("Case 1 (duct)"));
    user.menu("Tools", "Function Calculator").choose("Function", "areaAve").choose("Location", "Inlet");
    user.choose("Case", "All Cases").check("Show equivalent expression");
    const QString results = user.press("Calculate").read("Results");
    EXPECT_TRUE(results.contains("Case 2 (")) << results.toStdString();
    EXPECT_TRUE(results.contains("areaAve(Pressure)@CASE:Difference.Inlet")) << results.toStdString();
    // One value each for case 1, case 2 and their difference; the equivalent expressions contain
    // no units.
    EXPECT_EQ(results.count("[Pa]"), 3) << results.toStdString();
    // The white space before 10 keeps values such as 110 or -10 from matching.
    EXPECT_TRUE(results.contains(QRegularExpression(R"(\s10 \[Pa\])"))) << results.toStdString(); // 100 less 90
    // The 5 Pa cancel out, 95 - 85 = 10, so a difference of the formula must equal that of the
    // plain pressure.
    user.type("Variable", "Pressure - 5 [Pa]");
    for (const char* function : {"areaAve", "maxVal"}) {
        const QString ofFormula = user.choose("Function", function).press("Calculate").read("Results");
        EXPECT_TRUE(ofFormula.contains(QRegularExpression(R"(\s10 \[Pa\])"))) << ofFormula.toStdString();
    }
}
