/*
 * Feeds command text to the engine on small sample results, then reads back parameters of objects,
 * values in the store or single expressions. Blocks that close with END set up objects, and lines
 * after "> " act on them. The tests cover the calculators, variables whose values are replaced in
 * the results file, temperatures against differences of temperatures, and formulas that have no
 * value at some points. Settings, loaded results and warnings live on between the runs of one
 * test, and several steps build on what the step before has left.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/Units/UnitsType.h"

using namespace yol;

class CalculatorTest : public EngineFixture {
  protected:
    // A test begins with the duct loaded; those that need another sample load it on top of this.
    void SetUp() override { load("duct.res", resultswriter::writeDuct); }
    // Number and units come as one string, so "120" and "Pa" are compared as "120Pa", and a result
    // without either is "".
    static std::string result(const std::string& path) { return value(path, "Result") + value(path, "Result Units"); }
};

TEST_F(CalculatorTest, GivesItsResultOrNone) {
    run("CALCULATOR:CALCULATOR\n  Function = areaAve\n  Location = Outlet\n  Expression = Pressure\nEND\n> "
        "calculate\n");
    EXPECT_EQ(result("/CALCULATOR"), "120Pa");
    run("CALCULATOR:CALCULATOR\n  Function = force\n  Location = Inlet\n  Axis = X\nEND\n> calculate\n");
    EXPECT_EQ(result("/CALCULATOR"), "-104N");
    // No location is given here, so Inlet stays from the run before, and 2 kg/s enter there.
    run("CALCULATOR:CALCULATOR\n  Function = massFlow\n  Fluid = All Fluids\nEND\n> calculate\n");
    EXPECT_EQ(result("/CALCULATOR"), "2kg s^-1");
    EXPECT_THROW(run("CALCULATOR:CALCULATOR\n  Location = Nowhere\nEND\n> calculate\n"), Error);
    // A calculation that fails must also clear the last result, or 2 kg/s would still stand there
    // as if it belonged to the new location.
    EXPECT_EQ(result("/CALCULATOR"), "");
}

TEST_F(CalculatorTest, TellsAboutTheMesh) {
    run("MESH CALCULATOR:MESH CALCULATOR\n  Mesh Function = Connectivity Number\nEND\n> mesh\n");
    // Two hexahedra in a row share the four nodes between them: 8 + 4 = 12 nodes. Those at the
    // ends belong to one element, the shared ones to two.
    EXPECT_EQ(value("/MESH CALCULATOR", "Min Result"), "1");
    EXPECT_EQ(value("/MESH CALCULATOR", "Max Result"), "2");
    run("MESH CALCULATOR:MESH CALCULATOR\n  Mesh Function = Mesh Statistics\nEND\n> mesh case=Case duct\n");
    EXPECT_EQ(value("/MESH CALCULATOR", "Number of Nodes"), "12");
    EXPECT_EQ(value("/MESH CALCULATOR", "Number of Hexahedra"), "2");
}

// The file keeps the replaced values and the solver's own, through any number of changes and loads.
TEST_F(CalculatorTest, ReplacesAVariableInTheFile) {
    const std::string duct = "/DATA READER/CASE:Case duct/DOMAIN:Duct", pressure = "/SCALAR VARIABLE:Pressure";
    const auto replaceBy = [&](const std::string& expression) {
        run("SCALAR VARIABLE:Pressure\n  Expression = " + expression + "\nEND\n> writevariable variable=Pressure\n");
    };
    const auto highest = [&] {
        const std::vector<float> values = scalar("Pressure", duct);
        return values.empty() ? 0 : *std::max_element(values.begin(), values.end());
    };
    replaceBy("2 * Pressure");
    EXPECT_FLOAT_EQ(highest(), 240);
    replaceBy("3 * Pressure");
    // The expression works on the solver's own 120 Pa and not on the 240 Pa that replaced them,
    // which would give 720.
    EXPECT_FLOAT_EQ(highest(), 360);
    run("> close\n> load filename=" + folder + "duct.res\n");
    EXPECT_FLOAT_EQ(highest(), 360);
    EXPECT_EQ(value(pressure, "Replaced with Expression"), "Yes");
    EXPECT_EQ(value(pressure, "Expression"), "3 * Pressure");
    // The state is saved while the replacement is in force and read after the file has its own
    // values back. Reading it must not bring the replacement back.
    run("> savestate filename=" + folder + "state.cst, mode=overwrite\n");
    run("> writevariable variable=Pressure, action=restore\n");
    EXPECT_FLOAT_EQ(highest(), 120);
    EXPECT_EQ(value(pressure, "Replaced with Expression"), "No");
    run("> readstate filename=" + folder + "state.cst, mode=overwrite, load=true\n");
    EXPECT_EQ(value(pressure, "Replaced with Expression"), "No") << "the file tells, not the state";
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_THROW(run("> writevariable variable=X\n"), data::error);
}

TEST_F(CalculatorTest, ReplacesBoundaryValuesToo) {
    load("walls.res", resultswriter::writeDuct, "", 64);
    const std::string domain = "/DATA READER/CASE:Case walls/DOMAIN:Duct";
    // The least and the greatest length of the velocity among the values of one type. Hybrid
    // values include the zeros on the walls, hence 0 to 2 before the change.
    const auto lengths = [&](VarType type) {
        const Variable* velocity = store.getVariable("Velocity", domain);
        return std::pair(velocity->getMin(type), velocity->getMax(type));
    };
    const auto reload = [&] { run("> close\n> load filename=" + folder + "walls.res\n"); };
    using Range = std::pair<float, float>;
    EXPECT_EQ(lengths(VarType::Hybrid), Range(0, 2));
    // From the conservative u of 2 m/s come (6, 0, 8), whose length is 10. Had the zero velocity
    // on the walls gone into the expression, the hybrid lengths would start at 8.
    run("VECTOR VARIABLE:Velocity\n  X Expression = 3 * Velocity u\n  Y Expression = Velocity v\n"
        "  Z Expression = 8 [m s^-1]\nEND\n> writevariable variable=Velocity\n");
    // The first pass looks at the running session; the reload in the loop's step makes the second
    // look at what the file holds.
    for (int i = 0; i < 2; ++i, reload()) {
        EXPECT_EQ(lengths(VarType::Conservative), Range(10, 10));
        EXPECT_EQ(lengths(VarType::Hybrid), Range(10, 10));
        EXPECT_EQ(value("/SCALAR VARIABLE:Velocity w", "VarMax"), "8.0000000000e+00 [m s^-1]");
    }
    run("> writevariable variable=Velocity, action=restore\n");
    for (int i = 0; i < 2; ++i, reload()) {
        EXPECT_EQ(lengths(VarType::Conservative), Range(2, 2));
        EXPECT_EQ(lengths(VarType::Hybrid), Range(0, 2));
        EXPECT_EQ(value("/SCALAR VARIABLE:Velocity w", "VarMax"), "0.0000000000e+00 [m s^-1]");
    }
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// It has turned by 10 radians since the position in which the file holds its vectors.
TEST_F(CalculatorTest, ReplacesVectorsOfATurnedRotor) {
    load("annulus.res", resultswriter::writeTurningAnnulus, "", 500);
    // Left without its END, so that expressions can follow it below, or END alone when the setting
    // is made again after a load.
    const std::string velocity = "VECTOR VARIABLE:Water.Velocity\n  Boundary Values = Hybrid\n";
    // X is the place where the rotor is now. The vectors must be turned back for the file and
    // forth again on loading, or the second pass would find other components.
    run(velocity + "  X Expression = 3 [s^-1] * X\n  Y Expression = 2 [m s^-1]\n  Z Expression = Water.Velocity w\n"
                   "END\n> writevariable variable=Water.Velocity\n");
    for (int i = 0; i < 2; ++i) {
        for (const char* location : {"@Rotor", "@Rotor Hub", "@Stator"}) {
            const std::string where = location;
            EXPECT_NEAR(evaluate("maxVal(abs(Water.Velocity u - 3 [s^-1] * X))" + where), 0, 1e-4) << where;
            EXPECT_NEAR(evaluate("maxVal(abs(Water.Velocity v - 2 [m s^-1]))" + where), 0, 1e-4) << where;
        }
        run("> close\n> load filename=" + folder + "annulus.res\n" + velocity + "END\n");
    }
    EXPECT_TRUE(errors.empty()) << errors.front();
}

TEST_F(CalculatorTest, ReplacesWhatOtherVariablesAreMadeOf) {
    // A case replaces one variable and tells by how much another, made of it, must grow. Doubling
    // the density doubles the dynamic part of the total pressure, so this grows by itself less the
    // pressure.
    const std::string total = "ave(Total Pressure in Stn Frame)@Rotor", mean = "Pressure.Fourier Coefficient A0";
    const struct {
        std::string (*write)(const std::string&, int64_t);
        std::string variable, expression, follower, growth;
    } cases[] = {
        {resultswriter::writeTurningAnnulus, "Pressure", "Pressure + 1000 [Pa]", total, "1000 [Pa]"},
        {resultswriter::writeTurningAnnulus, "Density", "2 * Density", total, total + " - ave(Pressure)@Rotor"},
        {resultswriter::writeBladeRowAnnulus, mean, mean + " + 1000 [Pa]", "ave(Pressure)@Rotor", "1000 [Pa]"},
    };
    for (const auto& each : cases) {
        load("annulus.res", each.write, "", 500);
        // Evaluated before the replacement, since the follower and the growth may both have
        // changed after it.
        const double expected = evaluate(each.follower + " + " + each.growth);
        run("SCALAR VARIABLE:" + each.variable + "\n  Expression = " + each.expression +
            "\nEND\n> writevariable variable=" + each.variable + "\n");
        EXPECT_NEAR(evaluate(each.follower), expected, 1e-2) << each.variable;
    }
    // The blade rows of the last case are still loaded here, and their pressure comes from its
    // Fourier coefficients.
    EXPECT_THROW(run("> writevariable variable=Pressure\n"), data::error) << "no values of its own";
}

// 380 to 400 K. An offset of C or F belongs to a temperature, not to the difference of two.
TEST_F(CalculatorTest, ShowsTemperatureDifferencesWithoutAnOffset) {
    load("plate.res", resultswriter::writeHeatedPlate);
    run("LIBRARY:\n WYL:\n EXPRESSIONS:\n"
        "  Low = minVal(Temperature)@Channel\n  Rise = maxVal(Temperature)@Channel - Low\n END\n END\nEND\n"
        "USER SCALAR VARIABLE:Above\n Expression = Temperature - Low\nEND\n");
    // 380 K are 380 - 273.15 = 106.85 C and 380 * 1.8 - 459.67 = 224.33 F. The rise of 20 K has no
    // offset: it stays 20 K beside C, and is 20 * 1.8 = 36 R beside F.
    for (const auto& [units, low, rise] :
         {std::tuple("C", "106.85C", "20K"), {"F", "224.33F", "36R"}, {"K", "380K", "20K"}}) {
        run("UNIT SYSTEM:\n Preferred Units System = Custom\n Custom Units Setting = Temperature," +
            std::string(units) + "\nEND\n");
        for (const auto& [name, shown] : {std::pair("Low", low), {"Rise", rise}}) {
            run("EXPRESSION EVALUATOR:\n Evaluated Expression = " + std::string(name) +
                "\nEND\n> forceupdate EXPRESSION EVALUATOR\n");
            EXPECT_EQ(result("/EXPRESSION EVALUATOR"), shown) << name;
        }
        run("CALCULATOR:\n Function = maxVal\n Location = Channel\n Expression = Above\nEND\n> calculate\n");
        EXPECT_EQ(result("/CALCULATOR"), rise);

        // As editors show numbers that belong to a variable.
        for (const auto& [variable, number, written] :
             {std::tuple("Above", "20 [K]", rise), {"Temperature", "380 [K]", low}}) {
            // Value and Min get their meaning from the variable: 20 K of "Above" remain 20 K,
            // while 380 K of "Temperature" are shown as 106.85 C. The plot variable also sets the
            // colours, so Min follows the same rule.
            run("ISOSURFACE:Level\n Variable = " + std::string(variable) + "\n Value = " + number +
                "\n Colour Mode = Use Plot Variable\n Range = User Specified\n Min = " + number + "\nEND\n");
            for (const char* parameter : {"Value", "Min"}) {
                const Quantity seen(
                    ObjectDB::instance()->getObjectByPath("/ISOSURFACE:Level")->getValueInUnits(parameter, PREFERRED));
                EXPECT_NEAR(seen.getVal(), std::stod(written), 1e-3) << variable;
                // The last letter of the expected text is its unit, and std::stod above reads the
                // number up to that letter.
                EXPECT_EQ(seen.getUnits(), std::string(1, std::string(written).back())) << variable;
            }
        }
    }
}

// One formula gives one number, wherever it is written and whatever units the user prefers.
TEST_F(CalculatorTest, TemperaturesOfTheUsersOwn) {
    load("plate.res", resultswriter::writeHeatedPlate);
    run("USER SCALAR VARIABLE:Reference\n Expression = 300 [K]\nEND\n"
        "USER SCALAR VARIABLE:Limited\n Expression = max(Temperature, 250 [K])\nEND\n"
        "USER SCALAR VARIABLE:Above\n Expression = Temperature - Reference\nEND\n");
    // The hottest place has 400 K, which is 126.85 C or 260.33 F. Above the reference of 300 K
    // that leaves 100 K or 180 R. The limit of -5 C is 268.15 K or 23 F.
    for (const auto& [units, limited, above, least] : {std::tuple("C", "126.85C", "100K", "-5C"),
                                                       {"F", "260.33F", "180R", "23F"},
                                                       {"K", "400K", "100K", "268.15K"}}) {
        run("UNIT SYSTEM:\n Preferred Units System = Custom\n Custom Units Setting = Temperature," +
            std::string(units) + "\nEND\n");
        // The named variables and the same formulas written out must agree, so a variable of the
        // user's own has to keep whether it is a temperature or a difference.
        for (const auto& [expression, shown] : {std::pair("Limited", limited),
                                                {"max(Temperature, Reference)", limited},
                                                {"Above", above},
                                                {"Temperature - Reference", above},
                                                {"min(Temperature, -5 [C])", least}}) {
            run("CALCULATOR:\n Function = maxVal\n Location = Channel\n Expression = " + std::string(expression) +
                "\nEND\n> calculate\n");
            EXPECT_EQ(result("/CALCULATOR"), shown) << expression;
        }
    }
    // 380 to 400 K along the channel.
    for (const char* variable : {"Temperature", "Limited"}) {
        // 116.85 C are 390 K. If "Limited" passed for a difference, the limit would be 116.85 K
        // and the clip would begin at 380 K.
        run("ISO CLIP:Warm\n Location List = Channel\n ISO CLIP LIMITER:Limit\n  Variable = " + std::string(variable) +
            "\n  Value = 116.85 [C]\n END\nEND\n");
        EXPECT_NEAR(evaluate("minVal(Temperature)@Warm"), 390, 1e-3) << variable;
    }
}

TEST_F(CalculatorTest, TellsWhereAFormulaHasNoValue) {
    // The nodes have 100, 110 and 120 Pa, a third each. The logarithm of -5 has no value and is
    // left out of the mean, which is that of log 5 and log 15.
    EXPECT_NEAR(evaluate("ave(log(Pressure / 1 [Pa] - 105))@Duct"), (std::log(5) + std::log(15)) / 2, 1e-5);
    ASSERT_EQ(warnings.size(), 1u); // the inlet has 100 Pa, a third of the points
    EXPECT_TRUE(warnings[0].find("has no value at 33% of the points of 'Duct'") != std::string::npos) << warnings[0];
    // These formulas have values everywhere, so the count of warnings stays at one.
    evaluate("ave(Pressure)@Duct + ave(log(Pressure / 1 [Pa]))@Duct * 1 [Pa]");
    EXPECT_EQ(warnings.size(), 1u);
}
