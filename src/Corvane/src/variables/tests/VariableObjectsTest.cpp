#include "Corvane/src/results/tests/EngineFixture.h"
#include "yol/Units/Quantity.h"

using namespace yol;

namespace {

class VariableObjects : public EngineFixture {
  protected:
    static constexpr const char* duct = "/DATA READER/CASE:Case duct/DOMAIN:Duct";
    static double number(const std::string& path, const std::string& parameter) {
        return Quantity(value(path, parameter)).getVal();
    }
};

} // namespace

TEST_F(VariableObjects, DescribeTheResultsWithoutReadingValues) {
    load("duct.res", resultswriter::writeDuct);
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_EQ(store.getNumVars(), 0u);
    const std::string pressure = "/SCALAR VARIABLE:Pressure";
    EXPECT_EQ(value(pressure, "Base Units"), "Pa");
    EXPECT_NEAR(number(pressure, "VarMin"), 100, 1e-4);
    EXPECT_NEAR(number(pressure, "VarMax"), 120, 1e-4);
    EXPECT_NEAR(number("/SCALAR VARIABLE:X", "VarMax"), 2, 1e-6);
    EXPECT_EQ(value("/SCALAR VARIABLE:Velocity u", "Variable"), "Velocity");
    EXPECT_TRUE(exists("/SCALAR VARIABLE:Mass Flow"));

    for (const float u : scalar("Velocity u", duct))
        EXPECT_FLOAT_EQ(u, 2);
    const std::vector<float> x = scalar("X", duct);
    ASSERT_EQ(x.size(), 12u);
    EXPECT_FLOAT_EQ(x[2], 2);
}

TEST_F(VariableObjects, OfTheUserFollowTheirExpression) {
    load("duct.res", resultswriter::writeDuct);
    run("USER SCALAR VARIABLE:Double\n  Recipe = Expression\n  Expression = 2 * Pressure\n"
        "  Calculate Global Range = On\nEND\n");
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_EQ(value("/USER SCALAR VARIABLE:Double", "Base Units"), "Pa");
    EXPECT_NEAR(number("/USER SCALAR VARIABLE:Double", "VarMax"), 240, 1e-3);
    run("USER SCALAR VARIABLE:Double\n  Expression = 3 * Pressure\nEND\n");
    EXPECT_NEAR(number("/USER SCALAR VARIABLE:Double", "VarMax"), 360, 1e-3);
    EXPECT_THROW(run("USER SCALAR VARIABLE:Pressure\nEND\n"), data::error);
    EXPECT_THROW(run("USER SCALAR VARIABLE:Water.Area\nEND\n"), data::error);
}

TEST_F(VariableObjects, GoWithTheLastCaseThatHasThem) {
    load("duct.res", resultswriter::writeDuct);
    load("pump.res", resultswriter::writePump, ", multifile=append", 8);
    EXPECT_TRUE(exists("/VECTOR VARIABLE:Total Mesh Displacement"));
    run("> unload case=Case pump\n");
    EXPECT_FALSE(exists("/VECTOR VARIABLE:Total Mesh Displacement"));
    EXPECT_TRUE(exists("/SCALAR VARIABLE:Pressure"));
    run("> unload case=Case duct\n");
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Pressure"));
    EXPECT_FALSE(exists("/SCALAR VARIABLE:X"));
}
