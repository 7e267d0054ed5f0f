#include "Corvane/src/results/tests/EngineFixture.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Units/Quantity.h"

using namespace yol;

namespace {

// What engineers ask about a flow, on samples whose answers are known.
class Quantities : public EngineFixture {
  protected:
    struct Case {
        const char* expression;
        double value;
        const char* units;
        double tolerance = 1e-4;
    };
    void check(const std::vector<Case>& cases) {
        for (const Case& c : cases) {
            SCOPED_TRACE(c.expression);
            try {
                const Quantity result = ExpressionEvaluator::evalSingleValue(c.expression, "");
                EXPECT_NEAR(result.getVal(), c.value, c.tolerance * std::max(1.0, std::abs(c.value)));
                EXPECT_EQ(result.getUnits(), c.units);
            } catch (const Error& error) {
                ADD_FAILURE() << error.getMessage();
            }
        }
        for (const std::string& error : errors)
            ADD_FAILURE() << error;
    }
};

} // namespace

TEST_F(Quantities, OfTheDuctAreThoseOfItsFormulas) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:Plane 1\n  Option = YZ Plane\n  X = 1 [m]\nEND\n"
        "LINE:On the Wall\n  Point 1 = 0 [m], 1 [m], 0.5 [m]\n  Point 2 = 2 [m], 1 [m], 0.5 [m]\nEND\n"
        "COORDINATE FRAME:Frame 1\n  Origin Point = 0 [m], 0.5 [m], 0.5 [m]\n  Axis 3 Point = 1 [m], 0.5 [m], 0.5 [m]\n"
        "  Plane 13 Point = 0 [m], 1 [m], 0.5 [m]\nEND\n"
        "USER SCALAR VARIABLE:Head\n  Recipe = Expression\n  Expression = Pressure - areaAve(Pressure)@Inlet\nEND\n");
    check({{"massFlow()@Inlet", 2, "kg s^-1"},
           {"massFlow()@Outlet", -2, "kg s^-1"},
           {"massFlow()@Inlet + massFlow()@Outlet", 0, "kg s^-1"},
           {"massFlow()@Plane 1", -2, "kg s^-1"},
           {"massFlowAve(Pressure)@Plane 1", 110, "Pa"},
           {"area()@Walls", 8, "m^2"},
           {"areaAve(Pressure)@Plane 1", 110, "Pa"},
           {"areaAve(Head)@Outlet", 20, "Pa"},
           {"volume()@Duct", 2, "m^3"},
           {"volumeAve(X)@Duct", 1, "m"},
           {"volumeInt(Pressure)@Duct", 220, "J"},
           {"maxVal(Pressure)@Duct", 120, "Pa"},
           {"force_x()@Inlet", -104, "N"},
           {"force_x()@Outlet", 124, "N"},
           {"force_x()@Walls", 0, "N"},
           {"torque_z()@Outlet", -62, "N m"},
           {"force_z_Frame 1()@Inlet", -104, "N"},
           {"torque_y_Frame 1()@Outlet", 0, "N m"}, // the axis runs through the middle
           {"length()@On the Wall", 2, "m"},
           {"forceNorm_y()@On the Wall", 220, "N m^-1"}});
    run("MASS FLOW CALC OPTION ON PHYSICAL SURFACES:\n  Option = Interpolated\nEND\n");
    check({{"massFlow()@Plane 1", -2, "kg s^-1"}, {"sum(Interpolated Mass Flow)@Plane 1", -2, "kg s^-1"}});
}

TEST_F(Quantities, GradientsMatchTheirFormulas) {
    load("annulus.res", resultswriter::writeAnnulus, "", 40000);
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n"
        "USER SCALAR VARIABLE:Square\n  Expression = X^2\nEND\n"
        "USER VECTOR VARIABLE:Square Slope\n  Recipe = Gradient\n  Variable to Gradient = Square\nEND\n"
        "USER VECTOR VARIABLE:Spin\n  Recipe = Gradient\n  Variable to Gradient = Velocity in Stn Frame v\nEND\n");
    check({{"minVal(Slope)@Rotor", 1000, "Pa m^-1", 0.02},
           {"maxVal(Slope)@Rotor", 1000, "Pa m^-1", 0.02},
           {"volumeAve(Square Slope X / X)@Rotor", 2, "", 0.01},
           {"volumeAve(Spin X)@Rotor", 100, "s^-1", 0.001},
           {"maxVal(Spin Y)@Rotor", 0, "s^-1", 1},
           {"maxVal(Velocity.Curl)@Rotor", 0, "s^-1"},
           {"maxVal(Connectivity Number)@Rotor", 8, ""},
           {"maxVal(Maximum Face Angle)@Rotor", 1.5708, "radian", 0.02}});
    EXPECT_NEAR(Quantity(value("/USER VECTOR VARIABLE:Slope", "VarMax")).getVal(), 1000, 20);
}

// Its file has no flows: they are made of density and velocity.
TEST_F(Quantities, FlowsAreApproximatedWhereTheSolverWroteNone) {
    load("passage.res", resultswriter::writePassage, "", 20000);
    check({{"massFlow()@Stator Inlet / areaInt(Density * Velocity w)@Stator Inlet", 1, "", 0.01},
           {"massFlow()@Rotor Outlet / areaInt(Density * Velocity w)@Rotor Outlet", -1, "", 0.01}});
}

// On boundaries the solver's own values count. It wrote none where the domains meet and on the plane of symmetry.
TEST_F(Quantities, OfResultsInElementsAreThoseOfTheirFormulas) {
    load("half.res", resultswriter::writeHalfDuct, "", 1000);
    run("PLANE:Plane 1\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n"
        "LINE:In the Middle\n  Point 1 = 0.3 [m], 0 [m], 0.5 [m]\n  Point 2 = 0.7 [m], 0 [m], 0.5 [m]\nEND\n"
        "USER SCALAR VARIABLE:Double\n  Recipe = Expression\n  Expression = 2 * Pressure\nEND\n"
        "USER VECTOR VARIABLE:Three\n  Recipe = Expression\n  X Expression = Pressure\n"
        "  Y Expression = 2 * Pressure\n  Z Expression = 3 * Pressure\nEND\n"
        "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n"
        "ISOSURFACE:Across\n  Variable = Double\n  Value = 211 [Pa]\nEND\n"
        "VOLUME:Front Half\n  Option = Isovolume\n  Variable = Double\n"
        "  Isovolume Intersection Mode = Below Value\n  Value 1 = 220.001 [Pa]\n  Inclusive = Off\nEND\n");
    check({{"areaAve(Pressure)@Inlet", 100, "Pa"},
           {"areaAve(2 * Pressure)@Outlet", 240, "Pa"},
           {"areaAve(X)@Outlet", 2, "m"},
           {"minVal(Pressure)@Front End", 110, "Pa"},
           {"maxVal(Pressure)@Back Begin", 110, "Pa"},
           {"maxVal(Velocity v)@Front Middle", 0, "m s^-1"},
           {"maxVal(Velocity v)@In the Middle", 0, "m s^-1"},
           {"minVal(Velocity u)@In the Middle", 2, "m s^-1"},
           {"areaAve(Pressure)@Plane 1", 110, "Pa"},
           {"areaAve(Double)@Plane 1", 220, "Pa"},
           {"areaAve(Three Y)@Plane 1", 220, "Pa"},
           {"volumeAve(Double)@Front", 210, "Pa"},
           {"volumeAve(Slope X)@Back", 10, "Pa m^-1"},
           {"area()@Across", 1, "m^2"},
           {"areaAve(X)@Across", 0.55, "m", 0.01},
           {"volume()@Front Half", 1, "m^3"}});
}
