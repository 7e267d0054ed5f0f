/*
 * Checks integrals, averages, gradients and mesh measures on sample flows whose answers follow by
 * hand. A test loads or writes a small results file, sets up locations and variables with command
 * text, and hands a table of expressions to a common check, which evaluates them one by one and
 * compares number and units. Some tests write CGNS files of their own to control units, names of
 * fields or the way blocks meet. Warnings and errors gather in the fixture, so tests that count
 * warnings clear them first. Objects and settings last from one run to the next, and some tables
 * of cases depend on that order.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/HalfDuct.h"
#include "io/samples/Variables.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Units/Quantity.h"

#include <numbers>

using namespace yol;

namespace {

// What engineers ask about a flow, on samples whose answers are known.
class Quantities : public EngineFixture {
  protected:
    struct Case {
        const char* expression;
        double value;
        const char* units;
        // Relative for values above 1 and absolute below: 110 may be off by 0.011, but 0.3 by
        // 0.0001. Small quantities are therefore scaled up in the expressions.
        double tolerance = 1e-4;
    };
    void check(const std::vector<Case>& cases) {
        for (const Case& c : cases) {
            SCOPED_TRACE(c.expression);
            // An expression that throws counts as one failure, and the rest of the table is still
            // evaluated.
            try {
                const Quantity result = ExpressionEvaluator::evalSingleValue(c.expression, "");
                EXPECT_NEAR(result.getVal(), c.value, c.tolerance * std::max(1.0, std::abs(c.value)));
                EXPECT_EQ(result.getUnits(), c.units);
            } catch (const Error& error) {
                ADD_FAILURE() << error.getMessage();
            }
        }
        // Errors that the engine has gathered by now fail the test too, even those from a load or
        // a run before this call.
        for (const std::string& error : errors)
            ADD_FAILURE() << error;
    }
};

} // namespace

TEST_F(Quantities, OfTheDuctAreThoseOfItsFormulas) {
    load("duct.res", resultswriter::writeDuct);
    // Axis 3 of the frame points along X and axis 1 along Y, from the middle of the inlet. So a
    // force along its z is the global force along X. "Twist" holds one number for the outlet times
    // a field: -62 N m * (1 + 2) = -186 N m at X = 2 m.
    run("PLANE:Plane 1\n  Option = YZ Plane\n  X = 1 [m]\nEND\n"
        "LINE:On the Wall\n  Point 1 = 0 [m], 1 [m], 0.5 [m]\n  Point 2 = 2 [m], 1 [m], 0.5 [m]\nEND\n"
        "COORDINATE FRAME:Frame 1\n  Origin Point = 0 [m], 0.5 [m], 0.5 [m]\n  Axis 3 Point = 1 [m], 0.5 [m], 0.5 [m]\n"
        "  Plane 13 Point = 0 [m], 1 [m], 0.5 [m]\nEND\n"
        "USER SCALAR VARIABLE:Head\n  Recipe = Expression\n  Expression = Pressure - areaAve(Pressure)@Inlet\nEND\n"
        "USER SCALAR VARIABLE:Twist\n  Expression = torque_z()@Outlet * (1 + X / 1 [m])\nEND\n");
    // Mass flow counts against the normal: the inlet's points out of the duct, so inflow is 2, and
    // a plane whose normal points along the flow gives -2. A force has pressure and momentum along
    // the normal: (120 Pa + 1 kg/m^3 * (2 m/s)^2) * 1 m^2 = 124 N at the outlet. Its torque about
    // z is -0.5 m * 124 N = -62 N m.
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
           {"minVal(Twist)@Duct", -186, "N m"},
           {"2 * ave(Twist)@Outlet", -372, "N m"},
           {"ave(Twist * 1 [s^-1])@Outlet", -186, "W"},
           {"force_z_Frame 1()@Inlet", -104, "N"},
           {"torque_y_Frame 1()@Outlet", 0, "N m"}, // the axis runs through the middle
           {"length()@On the Wall", 2, "m"},
           {"forceNorm_y()@On the Wall", 220, "N m^-1"},
           {"areaAve(Pressure + Reference Pressure)@Plane 1", 101435, "Pa"}});
    EXPECT_EQ(value("/USER SCALAR VARIABLE:Twist", "Base Units"), "N m");
    run("MASS FLOW CALC OPTION ON PHYSICAL SURFACES:\n  Option = Interpolated\nEND\n");
    // With flows made of interpolated values, the whole plane and the sum over its points must
    // still give the same -2 kg/s.
    check({{"massFlow()@Plane 1", -2, "kg s^-1"}, {"sum(Interpolated Mass Flow)@Plane 1", -2, "kg s^-1"}});
}

TEST_F(Quantities, NothingFlowsThroughPartsOfWallsAndPlanesOfSymmetry) {
    for (const char* type : {"WALL", "SYMMETRY"}) {
        SCOPED_TRACE(type);
        // The second pass needs a forced reload, since the file has the same name and the inlet
        // has been given another type in between.
        load("duct.res", resultswriter::writeDuct, ", force_reload=true", 1000);
        // The walls of the sample lie along its flow.
        ObjectDB::instance()
            ->getObjectByPath("/DATA READER/CASE:Case duct/BOUNDARY:Inlet")
            ->setValue("Boundary Type", type);
        // Ends in the middle of a line, so that the caller can add Y or Z as the variable to cut
        // by.
        const std::string half =
            "  ISO CLIP LIMITER:L\n    Limiter Operation = Less Or Equal To\n    Value = 0.5 [m]\n    Variable = ";
        // Clips of groups and clips of clips: what a face is, wall or outlet, must come through
        // each step. "Ends" has faces of both kinds, so the rule has to be applied face by face
        // and not to the location as a whole.
        run("SURFACE GROUP:Walled\n  Location List = Inlet\nEND\nSURFACE GROUP:Open\n  Location List = Walls, "
            "Outlet\nEND\n"
            "ISO CLIP:Half\n  Location List = Walled\n" +
            half +
            "Y\n  END\nEND\n"
            "ISO CLIP:Quarter\n  Location List = Half\n" +
            half +
            "Z\n  END\nEND\n"
            "ISO CLIP:Halves\n  Location List = Open\n" +
            half + "Y\n  END\nEND\nISO CLIP:Ends\n  Location List = Inlet, Outlet\n" + half +
            "Y\n  END\nEND\nISO CLIP:Corners\n  Location List = Ends\n" + half + "Z\n  END\nEND\n");
        run("PLANE:Middle\n  Option = ZX Plane\n  Y = 0.5 [m]\nEND\nUSER SURFACE:Beside\n"
            "  Option = Boundary Intersection\n  Boundary List = Inlet\n  Location = Middle\nEND\n");
        // Half of the inlet takes 100 Pa * 0.5 m^2 = 50 N and no momentum, where an open one would
        // have 52 N. Half of the outlet keeps its momentum: 124 / 2 = 62 N. The quarters halve
        // this once more, to 25 N and 0.5 kg/s.
        check({{"massFlow()@Beside", 0, "kg s^-1"},
               {"force_x()@Beside", -50, "N"},
               {"massFlow()@Ends", -1, "kg s^-1"}, // through the outlet
               {"force_x()@Ends", 62 - 50, "N"},
               {"massFlow()@Corners", -0.5, "kg s^-1"},
               {"massFlow()@Half", 0, "kg s^-1"},
               {"force_x()@Half", -50, "N"},
               {"massFlow()@Quarter", 0, "kg s^-1"},
               {"force_x()@Quarter", -25, "N"},
               {"massFlow()@Halves", -1, "kg s^-1"}});
    }
}

TEST_F(Quantities, GradientsMatchTheirFormulas) {
    load("annulus.res", resultswriter::writeAnnulus, "", 40000);
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n"
        "USER SCALAR VARIABLE:Square\n  Expression = X^2\nEND\n"
        "USER VECTOR VARIABLE:Square Slope\n  Recipe = Gradient\n  Variable to Gradient = Square\nEND\n"
        "USER VECTOR VARIABLE:Spin\n  Recipe = Gradient\n  Variable to Gradient = Velocity in Stn Frame v\nEND\n");
    // X^2 has the slope 2 X, so its ratio to X is 2 wherever the cell lies. In the stationary
    // frame v grows by 100 m/s per metre of X, while Velocity has no curl. For the slope that
    // should be 0 the tolerance of 1 is absolute, 1/s beside 100/s.
    check({{"minVal(Slope)@Rotor", 1000, "Pa m^-1", 0.02},
           {"maxVal(Slope)@Rotor", 1000, "Pa m^-1", 0.02},
           {"volumeAve(Square Slope X / X)@Rotor", 2, "", 0.01},
           {"volumeAve(Spin X)@Rotor", 100, "s^-1", 0.001},
           {"maxVal(Spin Y)@Rotor", 0, "s^-1", 1},
           {"maxVal(Velocity.Curl)@Rotor", 0, "s^-1"},
           {"maxVal(Connectivity Number)@Rotor", 8, ""},
           {"maxVal(Maximum Face Angle)@Rotor", 1.5708, "radian", 0.02}});
    // The range stored with the variable must fit its values, here within 2 percent.
    EXPECT_NEAR(Quantity(value("/USER VECTOR VARIABLE:Slope", "VarMax")).getVal(), 1000, 20);
}

// Hexahedra, prisms, pyramids and tetrahedra; at some corners there is one alone.
TEST_F(Quantities, GradientsOfALinearFieldAreExactUpToTheCorners) {
    load("duct.res", resultswriter::writeDuct, "", 64);
    run("USER SCALAR VARIABLE:Ramp\n  Expression = 2 * X - 3 * Y + Z\nEND\n"
        "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Ramp\nEND\n");
    // If both the least and the greatest value equal the slope, no node is off, at the corners
    // neither.
    for (const char* extreme : {"minVal", "maxVal"})
        for (const auto& [component, slope] : {std::pair("X", 2), std::pair("Y", -3), std::pair("Z", 1)})
            EXPECT_NEAR(evaluate(extreme + std::string("(Slope ") + component + ")@Duct"), slope, 1e-4) << component;

    // As a scalar it is the length, in its values as in its range.
    run("USER SCALAR VARIABLE:Steepness\n  Recipe = Gradient\n  Variable to Gradient = Ramp\nEND\n");
    // The length of (2, -3, 1) is the root of 4 + 9 + 1 = 14. A component can still be asked for
    // by its letter, with its sign.
    EXPECT_NEAR(evaluate("maxVal(Steepness)@Duct"), std::sqrt(14), 1e-4);
    EXPECT_NEAR(std::stod(value("/USER SCALAR VARIABLE:Steepness", "VarMax")), std::sqrt(14), 1e-4);
    EXPECT_NEAR(evaluate("maxVal(Steepness Y)@Duct"), -3, 1e-4);
}

// Oblique cuts have faces of many shapes, and the mean over them is that of the plane, whatever the mesh.
TEST_F(Quantities, MeansOfALinearFieldAreExactOnAnyMesh) {
    std::optional<double> first;
    for (const int cells : {2, 64, 5000}) {
        load("duct.res", resultswriter::writeDuct, "", cells);
        run("PLANE:Cut\n  Option = Point and Normal\n  Point = 0.7 [m], 0.4 [m], 0.3 [m]\n  Normal = 1, 2, 3\nEND\n");
        const double mean = evaluate("areaAve(2 * X - 3 * Y + Z)@Cut");
        // The first mesh is compared with itself; each later one with the mesh before it.
        EXPECT_NEAR(mean, first.value_or(mean), 1e-4) << cells;
        first = mean;
        // At the middle of the duct, (1, 0.5, 0.5), the field is 2 - 1.5 + 0.5 = 1, which is also
        // its mean.
        EXPECT_NEAR(evaluate("volumeAve(2 * X - 3 * Y + Z)@Duct"), 1, 1e-4) << cells;
        // A coarse check that the plane does cut the duct: anything from 0.5 to 1.9 m^2 passes.
        EXPECT_NEAR(evaluate("area()@Cut"), 1.2, 0.7) << cells;
    }
}

// Its file has no flows: they are made of density and velocity.
TEST_F(Quantities, FlowsAreApproximatedWhereTheSolverWroteNone) {
    load("passage.res", resultswriter::writePassage, "", 20000);
    // Inflow counts as positive, and so does Velocity w along Z. The flow enters along Z and
    // leaves along Z, hence 1 at the inlet and -1 at the outlet.
    check({{"massFlow()@Stator Inlet / areaInt(Density * Velocity w)@Stator Inlet", 1, "", 0.01},
           {"massFlow()@Rotor Outlet / areaInt(Density * Velocity w)@Rotor Outlet", -1, "", 0.01}});
}

TEST_F(Quantities, GradientsOfExpressionsOfValuesInElementsHoldUpToTheBoundaries) {
    load("duct.res", resultswriter::writeElementDuct, "", 300);
    // Expressions of expressions: the flow runs along X, so Velocity u / Velocity is 1 and "Three
    // Z" equals "Double". Its slope of 20 Pa/m less the 5 Pa/m in "Mixed" leaves 15 Pa/m.
    run("USER SCALAR VARIABLE:Double\n  Expression = 2 * Pressure\nEND\n"
        "USER VECTOR VARIABLE:Three\n  X Expression = Pressure\n  Y Expression = 3 * Pressure\n"
        "  Z Expression = Double * Velocity u / Velocity\nEND\n"
        "USER SCALAR VARIABLE:Mixed\n  Expression = Three Z - 5 [Pa m^-1] * X\nEND\n");
    for (const auto& [source, slope] : {std::pair<std::string, double>{"Double", 20}, {"Three Y", 30}, {"Mixed", 15}}) {
        SCOPED_TRACE(source);
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = " + source + "\nEND\n");
        // The least X component and the greatest length are both the slope only if it is the same
        // everywhere and points along X.
        check({{"minVal(Slope X)@Duct", slope, "Pa m^-1"}, {"maxVal(Slope)@Duct", slope, "Pa m^-1"}});
    }
}

// For vortices the gradients of all velocities are made together.
TEST_F(Quantities, GradientsAreTheSameOneByOneAndTogether) {
    load("passage.res", resultswriter::writePassage, "", 20000);
    run("USER VECTOR VARIABLE:Alone\n  Recipe = Gradient\n  Variable to Gradient = Velocity v\nEND\n");
    // The divergence divided by itself tells nothing of its value, but it asks for the gradients
    // of the velocity before they are compared. The last line gives 1 only if some slope exceeds
    // 1/s, so that the differences of 0 above are not those between fields of zeros.
    check({{"maxVal(Velocity.Divergence / Velocity.Divergence)@Rotor", 1, ""},
           {"maxVal(abs(Velocity v.Gradient X - Alone X))@Rotor", 0, "s^-1"},
           {"maxVal(abs(Velocity v.Gradient Z - Alone Z))@Rotor", 0, "s^-1"},
           {"step(maxVal(abs(Alone Z))@Rotor / 1 [s^-1] - 1)", 1, ""}});
}

// On boundaries the solver's own values count. It wrote none where the domains meet and on the plane of symmetry.
TEST_F(Quantities, OfResultsInElementsAreThoseOfTheirFormulas) {
    load("half.res", resultswriter::writeHalfDuct, "", 1000);
    // The pressure is 100 Pa + 10 Pa/m * X, and the domains meet at X = 1 m. "Double" reaches 211
    // Pa where the pressure is 105.5 Pa, at X = 0.55 m. The limit of the volume lies a little
    // above the 220 Pa of the joint, so that rounding there doesn't decide what belongs to it.
    run("PLANE:Plane 1\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n"
        "LINE:In the Middle\n  Point 1 = 0 [m], 0 [m], 0.5 [m]\n  Point 2 = 1 [m], 0 [m], 0.5 [m]\nEND\n"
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
           {"areaAve(Pressure)@Front Middle", 105, "Pa"},
           {"minVal(Pressure)@Front End", 110, "Pa"},
           {"maxVal(Pressure)@Back Begin", 110, "Pa"},
           {"maxVal(Velocity v)@Front Middle", 0, "m s^-1"},
           {"maxVal(Velocity v)@In the Middle", 0, "m s^-1"},
           {"minVal(Velocity u)@In the Middle", 2, "m s^-1"},
           {"areaAve(Pressure)@Plane 1", 110, "Pa"},
           {"areaAve(Double)@Plane 1", 220, "Pa"},
           {"areaAve(Three Y)@Plane 1", 220, "Pa"},
           {"volumeAve(Double)@Front", 210, "Pa"},
           {"minVal(Slope X)@Front", 10, "Pa m^-1", 0.001},
           {"maxVal(abs(Slope Y))@Back", 0, "Pa m^-1", 0.001},
           {"area()@Across", 1, "m^2"},
           {"areaAve(X)@Across", 0.55, "m", 0.01},
           {"volume()@Front Half", 1, "m^3"}});
}

TEST_F(Quantities, FitEveryKindOfLocation) {
    load("duct.res", resultswriter::writeDuct, "", 1000);
    // Slice and Grid lie in the same place, one cut from the mesh and one sampled, and must give
    // the same integrals. The offset of -0.5 m runs against the inlet's outward normal, so "Moved"
    // stands inside the duct at X = 0.5 m, where the pressure is 105 Pa.
    run("PLANE:Slice\n  Option = YZ Plane\n  X = 0.9 [m]\nEND\n"
        "PLANE:Grid\n  Option = YZ Plane\n  X = 0.9 [m]\n  Plane Type = Sample\nEND\n"
        "ISOSURFACE:Iso\n  Variable = Pressure\n  Value = 107 [Pa]\nEND\n"
        "ISO CLIP:Clip\n  Location List = Slice\n"
        "  ISO CLIP LIMITER:Limiter 1\n    Variable = Y\n    Value = 0.3 [m]\n"
        "    Limiter Operation = Greater Or Equal To\n  END\nEND\n"
        "USER SURFACE:Moved\n  Option = Offset From Surface\n  Surface Name = Inlet\n  Offset Mode = Uniform\n"
        "  Offset Type = Normal\n  Offset Distance = -0.5 [m]\nEND\n"
        "VOLUME:Half\n  Option = Isovolume\n  Variable = X\n  Value 1 = 1 [m]\n"
        "  Isovolume Intersection Mode = Above Value\nEND\n"
        "LINE:Straight\n  Point 1 = 0.5 [m], 0.5 [m], 0.5 [m]\n  Point 2 = 1.5 [m], 0.5 [m], 0.5 [m]\nEND\n"
        "POLYLINE:Around\n  Option = Boundary Intersection\n  Boundary List = Walls\n  Location = Slice\nEND\n"
        "POINT:Probe\n  Point = 1.25 [m], 0.5 [m], 0.5 [m]\nEND\n");
    // At X = 0.9 m the pressure is 109 Pa and the momentum adds 4, hence 113 N. "Moved" keeps the
    // inlet's normal, so its flow is +2 kg/s and the integral of pressure over it 2 * 105 = 210.
    // Around the section, opposite walls have equal pressure and their forces cancel.
    check({{"area_x()@Slice", 1, "m^2"},
           {"area_x()@Grid", 1, "m^2"},
           {"massFlow()@Grid", -2, "kg s^-1"},
           {"force_x()@Slice", 113, "N"}, // pressure, and the momentum that the flow takes along
           {"force_x()@Grid", 113, "N"},
           {"massFlowAve(Pressure)@Iso", 107, "Pa"},
           {"area()@Clip", 0.7, "m^2"},
           {"minVal(Y)@Clip", 0.3, "m"},
           {"massFlow()@Moved", 2, "kg s^-1"},
           {"massFlowInt(Pressure)@Moved", 210, "kg^2 m^-1 s^-3"},
           {"areaAve_x(Pressure)@Moved", 105, "Pa"},
           {"volumeAve(Pressure)@Half", 115, "Pa"},
           {"lengthAve(Pressure)@Straight", 110, "Pa"},
           {"lengthInt(Pressure)@Straight", 110, "N m^-1"},
           {"length()@Around", 4, "m"},
           {"maxVal(Pressure)@Around", 109, "Pa"},
           {"forceNorm_y()@Around", 0, "N m^-1"},
           {"probe(Pressure)@Probe", 112.5, "Pa"},
           {"countTrue(Pressure > 112 [Pa])@Probe", 1, ""},
           {"volume()@_Entire_Case_", 2, "m^3"}});

    // A function used on the wrong kind of location must be refused with words that name both, and
    // not answered with a number.
    const std::pair<const char*, const char*> wrong[] = {
        {"area()@Straight", "Function 'area' cannot be used on location 'Straight'."},
        {"massFlow()@Half", "Function 'massFlow' cannot be used on location 'Half'."},
        {"volume()@Slice", "Function 'volume' cannot be used on location 'Slice'."},
        {"forceNorm_x()@Walls", "Function 'forceNorm' cannot be used on location 'Walls'."},
        {"probe(Pressure)@Around", "Function 'probe' cannot be used on location 'Around'."},
        {"Mercury.massFlow()@Slice", "Fluid 'Mercury' does not exist."},
    };
    for (const auto& [expression, message] : wrong)
        try {
            // The expected exception leaves this statement before a failure is recorded. Only a
            // value that does come back is reported, together with its number.
            ADD_FAILURE() << expression << " = " << evaluate(expression);
        } catch (const Error& error) {
            EXPECT_EQ(error.getMessage(), message);
        }
}

// The faces of a boundary have values of their own, whatever else shows them.
TEST_F(Quantities, OfABoundaryAreTheSameOnWhatIsMadeOfIt) {
    load("duct.res", resultswriter::writeElementDuct);
    // "Outer" has the outlet twice, directly and by way of "Group". The pressure rises along the
    // duct and is 120 Pa just at the outlet, so the mean of the elements behind it would be too
    // low.
    run("SURFACE GROUP:Group\n Location List = Outlet\nEND\nSURFACE GROUP:Outer\n Location List = Group, Outlet\nEND\n"
        "CONTOUR:Bands\n Location List = Group\nEND\n"
        "ISO CLIP:Half\n Location List = Outlet\n ISO CLIP LIMITER:A\n  Variable = Y\n  Value = 0.5 [m]\n END\nEND\n");
    for (const char* location : {"Outlet", "Group", "Outer", "Bands", "Half"})
        EXPECT_NEAR(evaluate("areaAve(Pressure)@" + std::string(location)), 120, 1e-3) << location;
}

TEST_F(Quantities, OfSeveralFluidsAddUp) {
    load("exchanger.res", resultswriter::writeExchanger, "", 1000);
    run("PLANE:Plane 1\n  Option = YZ Plane\n  X = 42 [mm]\nEND\n"
        "SURFACE GROUP:Ends\n  Location List = Inlet, Outlet, Tube Side\nEND\n");
    warnings.clear();
    // The flow of air is multiplied by 1000, since 0.0001 kg/s would lie within the tolerance of
    // zero. The table is kept, as the same numbers must come out below with interpolated flows.
    const std::vector<Case> flows = {
        {"massFlow()@Inlet", 0.3001, "kg s^-1"},           {"Water.massFlow()@Inlet", 0.3, "kg s^-1"},
        {"Air.massFlow()@Outlet * 1000", -0.1, "kg s^-1"}, {"massFlow()@Plane 1", -0.3001, "kg s^-1"},
        {"Water.massFlow()@Plane 1", -0.3, "kg s^-1"},     {"Air.massFlow()@Plane 1 * 1000", -0.1, "kg s^-1"}};
    check(flows);
    EXPECT_EQ(warnings, std::vector<std::string>());  // the plane also cuts the solid wall
    // The pressure gives 0.04 N, which is 40 kg mm/s^2, and the momentum 300 of water and 0.1 of
    // air. On the inlet, water has three quarters of the whole force; on a plane it has three
    // quarters of the pressure, 30, and its own momentum, 300.
    check({{"force_x()@Inlet", -340.1, "kg mm s^-2"}, // 100 Pa on 4 cm^2, and the momentum of the flow
           {"Water.force_x()@Inlet", -0.75 * 340.1, "kg mm s^-2"},
           {"force_x()@Plane 1", 340.1, "kg mm s^-2"},
           {"Water.force_x()@Plane 1", 330, "kg mm s^-2"},
           {"force_y()@Tube Casing", -200, "kg mm s^-2"},
           {"Drops.massFlow()@Outlet", -0.004, "kg s^-1"}, // no part of the mixture
           {"maxVal(Drops.Mass Flow)@Ends / maxVal(Drops.Mass Flow)@Inlet", 1, ""},
           {"areaAve(Heat Flux)@Tube Side", -500, "kg s^-3"},
           {"minVal(Heat Flux)@Ends", -500, "kg s^-3"},
           {"areaAve(Heat Flux)@Wall Side", 500, "kg s^-3"}});
    run("MASS FLOW CALC OPTION ON PHYSICAL SURFACES:\n  Option = Interpolated\nEND\n");
    check(flows);
}

// Air over water with one velocity, and water alone. The file has no density but that of all that flows.
static std::string writeFluidsOfOneDensity(const std::string& file, int64_t) {
    using namespace resultswriter;
    Model model;
    model.phases = {{"Water"}, {"Air"}};
    // Two separate unit cubes. The names that the surfaces get here are the ones that the
    // boundaries below refer to, so both must change together.
    for (const std::string name : {"Open", "Full"}) {
        BlockMesh cube;
        cube.position = [](double x, double y, double z) { return Position{x, y, z}; };
        cube.surface = [=](BlockMesh::Side side, int, int, int) {
            return name + (side == BlockMesh::iLow ? " begin" : side == BlockMesh::iHigh ? " end" : " sides");
        };
        model.zones.push_back(cube.makeZone(name, {name}));
        model.boundaries.push_back({name + " In", name, "INLET", {name + " begin"}});
        model.boundaries.push_back({name + " Out", name, "OUTLET", {name + " end"}});
        model.boundaries.push_back({name + " Walls", name, "WALL", {name + " sides"}});
    }
    // Phases are numbered from 1 in their order above: "Open" holds water and air, "Full" water
    // alone.
    model.zones[0].phases = {1, 2};
    model.zones[1].phases = {1};
    ResultsWriter results(file, std::move(model));
    results.addTimestep({1});
    // The density goes in without a fluid's name. In "Full" it is that of water, the one fluid
    // there; in "Open" it is that of both fluids together.
    for (const auto& [name, density] : {std::pair("Open", 501.f), std::pair("Full", 1000.f)}) {
        results.writeConstant(variables::velocity, results.zone(name), 1, {2, 0, 0});
        results.writeConstant(variables::density, results.zone(name), 1, {density});
    }
    for (const char* name : {"Water.Volume Fraction", "Air.Volume Fraction"})
        results.writeConstant({{name, 1, "Volume Fraction", {}}}, results.zone("Open"), 1, {0.5});
    results.close();
    return "";
}

TEST_F(Quantities, OfOneFluidAmongOthersNeedItsOwnDensity) {
    load("fluids.res", writeFluidsOfOneDensity);
    // 501 kg/m^3 * 2 m/s * 1 m^2 = 1002 kg/s for both fluids. Water alone in "Full" can use the
    // common density. Air through walls is 0 without any density, and none of these may warn.
    check({{"massFlow()@Open In", 1002, "kg s^-1"},
           {"Water.massFlow()@Full In", 2000, "kg s^-1"},
           {"Air.massFlow()@Open Walls", 0, "kg s^-1"}});
    EXPECT_TRUE(warnings.empty()) << warnings.front();
    // The share of air in "Open" can't be told from the common density. The result is then an
    // undefined number with a warning, not an exception and not a guess.
    EXPECT_FALSE(isDefined(float(evaluate("Air.massFlow()@Open In"))));
    ASSERT_FALSE(warnings.empty());
    EXPECT_NE(warnings.front().find("'Air.Density' isn't in the results"), std::string::npos) << warnings.front();
}

TEST_F(Quantities, FlowsThroughCutsAreApproximatedWhereTheFileHasNone) {
    load("half-duct.res", resultswriter::writeHalfDuct);
    run("PLANE:Cut\n  X = 0.5 [m]\nEND\n");
    // The default falls back on the same calculation that "Interpolated" asks for, so the two
    // numbers must be equal to the last digit.
    const double approximated = evaluate("massFlow()@Cut");
    run("MASS FLOW CALC OPTION ON PHYSICAL SURFACES:\n  Option = Interpolated\nEND\n");
    EXPECT_EQ(evaluate("massFlow()@Cut"), approximated);
}

// 100 kg/(m^2 s) of a gas flow along a duct of 0.5 m x 0.2 m and through a shock at x = 1 m, where two blocks meet.
// Their faces may match there or not, and the second may turn slowly.
TEST_F(Quantities, AsMuchFlowsThroughAShockAsBeforeAndBehindIt) {
    using namespace cgnsNodes;
    struct Duct {
        // Whether the values stand in the middle of cells or at the vertices.
        bool isInCells;
        // Rows of vertices across the second block. The first has 6, so 6 gives faces that match
        // and 9 gives faces that don't.
        int rowsBehind;
        double speedBehind; // about the x axis
    };
    const auto writeDuct = [&](double shockWidth, const Duct& duct) {
        constexpr int size = 11;
        Nodes blocks;
        for (const int block : {0, 1}) {
            const int rows = block == 0 ? 6 : duct.rowsBehind;
            // The second block begins at index 10, where the first ends, so that both have the
            // vertices at x = 1 m.
            Nodes places = lattice(size, rows, 3, 10 * block);
            // Steps of 0.1 m along X and Z. Along Y the step depends on the number of rows, so
            // that either block is 0.5 m high.
            for (Node& axis : places)
                for (double& place : std::get<Reals>(axis.data))
                    place *= axis.name == "CoordinateY" ? 0.5 / (rows - 1) : 0.1;
            Reals density, along, across;
            // There is one cell less than vertices in each direction, and the middle of a cell
            // lies half a step further on. The first value of the second block belongs to x = 1.05
            // m in cells and to x = 1 m at vertices.
            const int less = duct.isInCells ? 1 : 0;
            for (int i = 0; i < (size - less) * (rows - less) * (3 - less); ++i) {
                const double x = 0.1 * (i % (size - less) + 0.5 * less + 10 * block);
                // The density climbs from 1 to 2.667 over the width of the shock around x = 1 m.
                // With a width of 0.2 m, it is 1 + 1.667 * 0.25 = 1.417 at x = 0.95 m.
                density.push_back(1 + 1.667 * std::clamp((x - 1) / shockWidth + 0.5, 0.0, 1.0));
                // Density times velocity is 100 everywhere. Interpolated one by one they would not
                // keep that: halfway between 1 and 2.667 the means are 1.83 and 68.75, whose
                // product is 126.
                along.push_back(100 / density.back());
                across.push_back(0);
            }
            // The joint is the last plane of vertices in the first block, 11, and plane 1 in the
            // second. The neighbour's is the other of the two, 12 less this one.
            const int here = block == 0 ? size : 1, there = size + 1 - here;
            const std::string neighbour = block == 0 ? "Behind" : "Before";
            const Node range{"PointRange", "IndexRange_t", Ints{here, 1, 1, here, rows, 3}};
            // Matching faces name the vertices on the other side and how the axes correspond: here
            // each to its own.
            const Node matching{"Joint",
                                "GridConnectivity1to1_t",
                                neighbour,
                                {range,
                                 {"PointRangeDonor", "IndexRange_t", Ints{there, 1, 1, there, rows, 3}},
                                 {"Transform", "\"int[IndexDimension]\"", Ints{1, 2, 3}}}};
            // Faces that don't match are only said to abut, with the neighbour's name but no
            // vertices of it.
            const Node sliding{"Joint",
                               "GridConnectivity_t",
                               neighbour,
                               {range, {"GridConnectivityType", "GridConnectivityType_t", "Abutting"}}};
            const Node& joint = duct.rowsBehind == 6 ? matching : sliding;
            blocks.push_back(
                with(zone(block == 0 ? "Before" : "Behind", {size, rows, 3, 10, rows - 1, 2, 0, 0, 0}, places),
                     {solution("Values",
                               {location(duct.isInCells ? "CellCenter" : "Vertex"), array("Density", density),
                                array("VelocityX", along), array("VelocityY", across), array("VelocityZ", across)}),
                      {"Joints", "ZoneGridConnectivity_t", {}, {joint}}}));
        }
        // Only a speed other than zero makes the second block a rotating one. It turns about the
        // axis along which the gas flows.
        if (duct.speedBehind != 0)
            blocks[1] = with(blocks[1], {{"RotatingCoordinates",
                                          "RotatingCoordinates_t",
                                          {},
                                          {array("RotationCenter", Reals(3, 0)),
                                           array("RotationRateVector", Reals{duct.speedBehind, 0, 0})}}});
        writeFile(folder + "shock.cgns", {base("Base", 3, blocks)});
    };
    // Values at vertices are tried with matching blocks at rest; values in cells with both kinds
    // of joint, at rest and turning.
    for (const Duct& duct : {Duct{false, 6, 0}, {true, 6, 0}, {true, 9, 0}, {true, 6, 0.01}, {true, 9, 0.01}})
        for (const double shockWidth : {0.1, 0.2, 0.3}) {
            // The file and its name are used again, so the trace tells which width, layout, rows
            // and speed a failure belongs to.
            SCOPED_TRACE(testing::Message() << shockWidth << (duct.isInCells ? " in cells, " : " at vertices, ")
                                            << duct.rowsBehind << ", " << duct.speedBehind);
            writeDuct(shockWidth, duct);
            run("> load filename=" + folder + "shock.cgns\n");
            // Planes well before the shock, just before the joint and just behind it. At a width
            // of 0.1 m the whole jump lies between the cell centres at 0.95 and 1.05 m.
            for (const char* place : {"0.51", "0.93", "0.97", "1.02", "1.06"}) {
                run("PLANE:Across\n  X = " + std::string(place) + " [m]\nEND\n");
                check({{"massFlow()@Across", -10, "kg s^-1"}});
            }
            // An oblique plane crosses the joint, and the isosurface of the density lies within
            // the shock. The sign of the flow through the latter depends on where its normal
            // points, so its size alone is compared.
            run("PLANE:Aslant\n  Option = Point and Normal\n  Point = 1.03 [m], 0.25 [m], 0.1 [m]\n"
                "  Normal = 1, 0.4, -0.2\nEND\nISOSURFACE:Level\n  Variable = Density\n  Value = 1.7 [kg m^-3]\nEND\n");
            check({{"massFlow()@Aslant", -10, "kg s^-1"}, {"abs(massFlow()@Level)", 10, "kg s^-1"}});
        }
}

// The same in one block with hexahedra before the shock and prisms behind it. More of these meet at a vertex.
TEST_F(Quantities, AsMuchFlowsThroughAShockWhereOtherShapesBegin) {
    using namespace cgnsNodes;
    constexpr int cells = 10;
    Ints hexahedra, prisms;
    Reals density, along;
    // Adds the elements of one half of the duct, five steps long with four cells in each, and
    // their values in the same order.
    const auto addAll = [&](bool isBehind) {
        for (int x = isBehind ? cells / 2 : 0; x < (isBehind ? cells : cells / 2); ++x)
            for (const int yz : {0, 1, 2, 3}) {
                std::array<int, 8> corners;
                // Corners in the order of a CGNS hexahedron, counted from 1: a step in y skips the
                // 11 vertices of a row and a step in z the 33 of a layer. The first cell has 1, 2,
                // 13, 12, 34, 35, 46, 45.
                for (int c = 0; c < 8; ++c)
                    corners[size_t(c)] = 1 + x + (c % 4 == 1 || c % 4 == 2) +
                                         (cells + 1) * (yz % 2 + (c % 4 > 1) + 3 * (yz / 2 + c / 4));
                if (!isBehind)
                    hexahedra.insert(hexahedra.end(), corners.begin(), corners.end());
                else
                    for (const int corner : {0, 1, 2, 4, 5, 6, 0, 2, 3, 4, 6, 7})
                        prisms.push_back(corners[size_t(corner)]);
                // One value for a hexahedron and two for the prisms made of one, since the lists
                // must have as many values as there are elements.
                for (int element = 0; element < 1 + isBehind; ++element) {
                    density.push_back(isBehind ? 3 : 1);
                    along.push_back(100 / density.back());
                }
            }
    };
    // The hexahedra must come first, since the values follow the numbers of the elements: 1 to 20
    // are hexahedra, 21 to 60 prisms.
    addAll(false);
    addAll(true);
    const auto count = int64_t(density.size()), first = int64_t(hexahedra.size() / 8);
    const Reals none(density.size());
    writeFile(
        folder + "mixed.cgns",
        {base("Base", 3,
              {with(zone("Duct", {(cells + 1) * 9, count, 0}, lattice(cells + 1, 3, 3)),
                    {section("Before", 17, {1, first}, {array("ElementConnectivity", hexahedra)}),
                     section("Behind", 14, {first + 1, count}, {array("ElementConnectivity", prisms)}),
                     solution("Values", {location("CellCenter"), array("Density", density), array("VelocityX", along),
                                         array("VelocityY", none), array("VelocityZ", none)})})})});
    run("> load filename=" + folder + "mixed.cgns\n");
    // The middle plane lies exactly on the vertices where the shapes change, the others within
    // cells on either side. The duct is 2 m by 2 m, so 100 * 4 = 400 kg/s pass.
    for (const char* place : {"4.2", "5", "5.6"}) {
        run("PLANE:Across\n  X = " + std::string(place) + " [m]\nEND\n");
        check({{"massFlow()@Across", -400, "kg s^-1"}});
    }
}

TEST_F(Quantities, OnAnImmersedBodyAreThoseOfTheFluidAroundIt) {
    const auto force = [](const std::string& skin) { return evaluate("force_x()@" + skin); };
    load("tank.res", resultswriter::writeImmersedBody);
    // As with buoyancy, the force is the slope of the pressure, 100 Pa/m, times the volume of
    // 0.008 m^3.
    EXPECT_NEAR(force("Body Skin"), -100 * 0.008, 1e-4) << "towards the lower pressure, by its volume";
    load("exchanger.res", resultswriter::writeExchanger); // a solid in two fluids that flow evenly
    EXPECT_NEAR(force("Probe Skin"), 0, 1e-3);
    EXPECT_NEAR(evaluate("massFlow()@Probe Skin"), 0, 1e-6);
    EXPECT_TRUE(warnings.empty()) << warnings.front();
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// On walls with triangles and quadrilaterals a force in the wrong place would not stand upright.
TEST_F(Quantities, OnFacesKeepTheirPlace) {
    load("duct.res", resultswriter::writeElementDuct, "", 500);
    run("USER SURFACE:Moved\n  Option = Offset From Surface\n  Surface Name = Inlet\n  Offset Mode = Uniform\n"
        "  Offset Type = Normal\n  Offset Distance = -0.5 [m]\nEND\nPLANE:Slice\n  Option = YZ Plane\n  X = 0.9 "
        "[m]\nEND\n"
        "SURFACE GROUP:Skin\n  Location List = Outlet, Walls\nEND\n");
    // On walls that lie along the axes, a face with a normal along Z must have no force along Y. A
    // force stored for a neighbouring face would show in this product, and also in the comparison
    // of force per area with the pressure.
    check({{"massFlow()@Inlet", 2, "kg s^-1"},
           {"massFlow()@Moved", 2, "kg s^-1"},
           {"force_x()@Slice", 113, "N", 0.01},
           {"areaAve(Pressure)@Outlet", 120, "Pa"},
           {"force_x()@Outlet", 124, "N"},
           {"maxVal(abs(Force Y * Normal Z))@Walls", 0, "N"},
           {"maxVal(abs(Force Y / Area - Pressure * Normal Y))@Walls", 0, "Pa", 0.2},
           {"massFlow()@Skin", -2, "kg s^-1"},
           {"force_x()@Skin", 124, "N"}});
    // "Strip" keeps what lies above Y = 0.57 m, 0.43 of the inlet, and so 0.43 * 2 = 0.86 kg/s.
    run("PLANE:Z\n  Option = YZ Plane\n  X = 0.9 [m]\nEND\n" // a variable has this name, too
        "SURFACE GROUP:Mixed\n  Location List = Z, Walls\nEND\n"
        "ISO CLIP:Strip\n  Location List = Inlet\n  ISO CLIP LIMITER:A\n    Variable = Y\n    Value = 0.57 [m]\n  "
        "END\nEND\n");
    check({{"massFlow()@Mixed", -2, "kg s^-1"}, // the flows that Walls and Inlet know by now are theirs alone
           {"massFlow()@Strip", 0.86, "kg s^-1"}});

    // Looks at the stored faces themselves, as sums over the group would hide two forces that have
    // changed places.
    const auto* skin = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath("/SURFACE GROUP:Skin"));
    Geometry& faces = *skin->getGeometryInStorage().at(0);
    const TripletYOLVector& areas = faces.getFaceAreaVectors();
    const VectorVariable& force = *faces.getVectorVariable("Force", false, VarLocation::Face);
    const TripletYOLVector& forces = force.getTripletValues({VarType::Current, VarLocation::Face});
    // Forces and areas are matched by index below, so the loop may run only if there are as many
    // of one as of the other.
    ASSERT_EQ(forces.size(), areas.size());
    for (size_t i = 0; i < areas.size(); ++i)
        EXPECT_LT(forces[i].cross(areas[i]).length(), 1e-4 * forces[i].length() * areas[i].length());
}

TEST_F(Quantities, OfBladeRowsComeFromTheirHarmonics) {
    load("rows.res", resultswriter::writeBladeRowAnnulus, "", 20000);
    const std::string rotor = "/DATA READER/CASE:Case rows/DOMAIN:Rotor";
    // Asks for the pressure first, so that errors from this can be cleared; check() would
    // otherwise count them against the expressions.
    store.getVariable("Pressure", rotor);
    errors.clear(); // the file holds its coefficients only
    // The phase is a part of a period, so a whole period is 1. The values swing with its cosine
    // around their mean.
    const double phase = store.getDIImp(rotor)->getCurrentPhase(), swing = std::cos(2 * std::numbers::pi * phase);
    const double area = std::numbers::pi / 4;
    // The flow swings by a tenth around its mean and the pressure by 50 Pa. The standard deviation
    // of a cosine is its amplitude divided by the root of 2, so the flow's is 0.1 * 10 * area /
    // sqrt(2).
    check({{"massFlow()@Rotor Inlet", 10 * area * (1 + 0.1 * swing), "kg s^-1", 0.01},
           {"sum(Mass Flow.Trnavg)@Rotor Outlet", -10 * area, "kg s^-1", 0.01},
           {"sum(Mass Flow.Trnsdv)@Rotor Outlet", area / std::sqrt(2), "kg s^-1", 0.01},
           {"sum(Force Z.Trnsdv)@Rotor Inlet", 60 * area / std::sqrt(2), "N", 0.01},
           {"areaAve(Pressure - Pressure.Trnavg)@Rotor Inlet", 50 * swing, "Pa"},
           {"areaAve(Pressure.Trnsdv)@Rotor Inlet", 50 / std::sqrt(2), "Pa"}});
}

// Cubes of equal size, of which some are cut into tetrahedra around their middle and others into prisms.
TEST_F(Quantities, TellHowGoodAMeshIs) {
    load("duct.res", resultswriter::writeDuct, "", 64);
    // In a cube of side 1, a tetrahedron around the middle has one edge of sqrt(2) and others of
    // sqrt(3)/2, a ratio of sqrt(8/3). The triangle of two such half diagonals has the angles
    // 109.47 and 35.26 degrees. Twelve of these tetrahedra fill a cube, hence the volume ratio of
    // 12. The cubes have sides of 1/3 m: 1 / 27 m^3.
    check({{"maxVal(Maximum Face Angle)@Duct", std::acos(-1.0 / 3), "radian"},
           {"minVal(Minimum Face Angle)@Duct", std::acos(std::sqrt(2.0 / 3)), "radian"},
           {"maxVal(Edge Length Ratio)@Duct", std::sqrt(8.0 / 3), ""},
           {"minVal(Edge Length Ratio)@Duct", 1, ""},
           {"maxVal(Element Volume Ratio)@Duct", 12, ""},
           {"minVal(Connectivity Number)@Duct", 1, ""},
           {"minVal(Element Volume Inverse)@Duct", 27, "m^-3"},
           {"sum(Volume)@Duct", 2, "m^3"},
           {"sum(Area)@Walls", 8, "m^2"},
           {"minVal(Normal X)@Inlet", -1, ""}});
}

// A solid rotation about z with 3 rad/s, stretched along z. Everything computed from the velocity follows its new
// values.
TEST_F(Quantities, OfAVortexAreThoseOfItsFormulas) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:Duct Middle\n  Option = YZ Plane\n  X = 1 [m]\nEND\n");
    // Has the curl and the flow computed from the old velocity first. If they were kept after the
    // replacement, the checks below would still see 0 and -2.
    check({{"maxVal(Velocity.Curl Z)@Duct", 0, "s^-1"}, {"sum(Approximated Mass Flow)@Duct Middle", -2, "kg s^-1"}});
    run("VECTOR VARIABLE:Velocity\n  X Expression = -3 [s^-1] * (Y - 0.5 [m])\n"
        "  Y Expression = 3 [s^-1] * (X - 1 [m])\n  Z Expression = 0.5 [s^-1] * Z\nEND\n"
        "> writevariable variable=Velocity\n");
    // The gradient has -3 and 3 off its diagonal and 0.5 for z. So the curl is 3 + 3 = 6, the
    // eigenvalues are 0.5 and a pair with the imaginary part 3, and Q is the sum of the principal
    // minors, 9. Lambda 2 is the middle one of -9, -9 and 0.25. Helicity is 6 * 0.5 * Z, at most
    // 3. Through X = 1 m as much flows back as forth.
    check({{"minVal(Velocity.Curl Z)@Duct", 6, "s^-1"},
           {"maxVal(Velocity.Divergence)@Duct", 0.5, "s^-1"},
           {"maxVal(Velocity.Invariant Q)@Duct", 9, "s^-2"},
           {"maxVal(Velocity.Lambda 2)@Duct", -9, "s^-2"},
           {"maxVal(Velocity.Swirling Strength)@Duct", 3, "s^-1"},
           {"minVal(Velocity.Real Eigenvalue)@Duct", 0.5, "s^-1"},
           {"minVal(Velocity.Swirling Normal Z)@Duct", 3, "s^-1"},
           {"minVal(Velocity.Swirling Vector Z)@Duct", 3, "s^-1"},
           {"minVal(Velocity.Stretched Swirling Strength)@Duct", 3, "s^-1"},
           {"minVal(Velocity.Normal Eigen Helicity)@Duct", 6, "s^-1"},
           {"minVal(Velocity.Real Eigen Helicity)@Duct", 6, "s^-1"},
           {"maxVal(Velocity.Helicity)@Duct", 3, "m s^-2"},
           {"sum(Approximated Mass Flow)@Duct Middle", 0, "kg s^-1"}});
}

// The walls lean and are twisted. Below them the pressure is 200 Pa higher than above.
TEST_F(Quantities, OfASectionArePerMetreAcrossIt) {
    using namespace cgnsNodes;
    BlockGrid body{.blocks = {1, 1, 1}, .cells = {4, 4, 2}};
    body.finished = {1};
    body.pressure = [](double, double, double z) { return 1000 + 100 * z; };
    // The height of the walls: the slope along X is 0.75 + 0.1 * y, so it changes across the body.
    body.lift = [](double x, double y) { return 0.75 * x + 0.1 * x * y; };
    writeFile(folder + "body.cgns", {base("Base", 3, body.makeZones())});
    run("> load filename=" + folder + "body.cgns\n");
    // The text for the polyline stops before END, so that a way can add another line to it, such
    // as a second Location that takes the place of the first.
    const std::string walls = "Low Y, High Y, Low Z, High Z", name = "POLYLINE: Around\n",
                      cut = name + "  Option = Boundary Intersection\n  Location = Cut\n  Boundary List = " + walls;
    // Five ways to the same section at X = 2.5 m. Their order matters: the grid only changes the
    // type of the plane left by the first way, and the file is exported from the polyline that the
    // contour has made.
    const std::pair<const char*, std::string> ways[] = {
        {"a plane", "PLANE: Cut\n  Option = YZ Plane\n  X = 2.5 [m]\nEND\n" + cut},
        {"a grid", "PLANE: Cut\n  Plane Type = Sample\nEND\n" + cut},
        {"an isosurface", "USER SCALAR VARIABLE: Span\n  Expression = X^2\nEND\n"
                          "ISOSURFACE: Iso\n  Variable = Span\n  Value = 6.25 [m^2]\nEND\n" +
                              cut + "\n  Location = Iso"},
        {"a contour", "SURFACE GROUP: Walls\n  Location List = " + walls +
                          "\nEND\nCONTOUR: Levels\n  Location List = Walls\n  Colour Variable = X\n"
                          "  Contour Range = Value List\n  Value List = 2.5 [m]\nEND\n" +
                          name + "  Option = From Contour\n  Contour Name = Levels\n  Contour Level = 1"},
        {"a file", "EXPORT:\n  Location List = Around\n  Export Connectivity = On\n  Variable List = X, Y, Z\nEND\n"
                   "> export filename=" +
                       folder + "around.csv, overwrite=on\n" + name + "  Option = From File\n  Input File = " + folder +
                       "around.csv"},
    };
    for (const auto& [way, text] : ways) {
        SCOPED_TRACE(way);
        run(text + "\nEND\n");
        // Along Z the 200 Pa act on a width of 4 m. Along X they act on the slope of the walls,
        // summed over y from 0 to 4: 0.75 * 4 + 0.1 * 8 = 3.8, which gives -760 N/m.
        check({{"forceNorm_x()@Around", -200 * (0.75 * 4 + 0.1 * 8), "N m^-1", 0.01},
               {"forceNorm_z()@Around", 200 * 4, "N m^-1"}});
    }
    // One of the walls lies in the cut itself.
    run("PLANE: Cut\n  Plane Type = Slice\n  X = 4 [m]\nEND\n" + cut + ", High X\nEND\n");
    // The end wall at X = 4 m adds nothing to the force along Z, which is the same 800 N/m as in
    // the middle.
    check({{"forceNorm_z()@Around", 200 * 4, "N m^-1"}});
}

// A cylinder stands upright on the wall Y = 0, and crosses Y = 1 m at an angle.
TEST_F(Quantities, OfACurvedSectionArePerMetreAcrossIt) {
    load("duct.res", resultswriter::writeDuct, "", 10000);
    // Radius 1.25 m about the Z axis: it meets the wall Y = 0 at X = 1.25 m, and Y = 1 m at X =
    // 0.75 m, as 0.75^2 + 1^2 = 1.25^2. The limiter describes the same surface by the distance
    // from the axis.
    const std::string cylinder = "SURFACE OF REVOLUTION: Cut\n  Option = Cylinder\n  Principal Axis = Z\n"
                                 "  Meridional Point 1 = -1 [m], 1.25 [m]\n  Meridional Point 2 = 2 [m], 1.25 [m]\n"
                                 "  Theta Points = 20\nEND\n",
                      cut = "POLYLINE: Around\n  Option = Boundary Intersection\n  Boundary List = Walls\n"
                            "  Location = Cut\nEND\n",
                      distance = "USER SCALAR VARIABLE: Distance\n  Expression = sqrt(X^2 + Y^2)\nEND\n",
                      limiter = "  ISO CLIP LIMITER: Level\n    Variable = Distance\n    Value = 1.25 [m]\n"
                                "    Limiter Operation = Equal To\n  END\nEND\n";
    // The ways run one after the other in the same session. The second relies on the cylinder and
    // the polyline of the first, and the last deletes the polyline before a clip takes its name.
    // The moved cylinder is made about an axis at X = -0.25 m and shifted by 0.25 m, back to the
    // same place.
    const std::pair<const char*, std::string> ways[] = {
        {"a cylinder", cylinder + cut},
        {"a cylinder that was there before a load", "> load filename=" + folder + "duct.res, force_reload=true\n"},
        {"a group", cylinder + "SURFACE GROUP: Both\n  Location List = Cut\nEND\n" + cut +
                        "POLYLINE: Around\n  Location = Both\nEND\n"},
        {"an isosurface", distance + "ISOSURFACE: Iso\n  Variable = Distance\n  Value = 1.25 [m]\nEND\n" + cut +
                              "POLYLINE: Around\n  Location = Iso\nEND\n"},
        {"a moved cylinder", cylinder +
                                 "SURFACE OF REVOLUTION: Cut\n  Theta Points = 300\n"
                                 "  Rotation Axis Type = Rotation Axis\n  Rotation Axis From = -0.25, 0, 0 [m]\n"
                                 "  Rotation Axis To = -0.25, 0, 1 [m]\nEND\n"
                                 "USER SURFACE: Moved\n  Option = Transformed Surface\n  Surface Name = Cut\n"
                                 "  Apply Translation = On\n  Translation Vector = 0.25, 0, 0 [m]\nEND\n" +
                                 cut + "POLYLINE: Around\n  Location = Moved\nEND\n"},
        {"a limit",
         "> delete Around\nISO CLIP: Around\n  Location List = Walls\n  Iso Clip Geometry = Lines Only\n" + limiter},
    };
    for (const auto& [way, text] : ways) {
        SCOPED_TRACE(way);
        run(text);
        // The pressures are 112.5 Pa at X = 1.25 m and 107.5 Pa at X = 0.75 m. The upper wall is
        // crossed at an angle: a strip 1 mm thick across the cylinder covers 1.25 / 0.75 = 1.67 mm
        // of that wall, so its pressure counts by this factor. Together that makes 66.7 N/m.
        check({{"forceNorm_y()@Around", 107.5 * 1.25 / 0.75 - 112.5, "N m^-1", 0.011}});
    }
}

TEST_F(Quantities, OfAComponentThatNoVectorHasAreRefused) {
    load("duct.res", resultswriter::writeDuct);
    // Components are counted from 1 to 3, so these are the nearest numbers outside on either side.
    // The exception may come from the setting or from the evaluation.
    for (const std::string index : {"0", "4"})
        EXPECT_THROW(
            {
                run("SCALAR VARIABLE:Velocity u\n Component Index = " + index + "\nEND\n");
                ExpressionEvaluator::evalSingleValue("areaAve(Velocity u)@Inlet", "");
            },
            Error);
}

// A round rod of 1 m, for which the mesh has 16 flat faces: 3 Pa rub along it. Tubes of other faces lie in its wall, or
// 50 mm before it.
TEST_F(Quantities, OfATubeFromAFileHoldTheFrictionOfTheWallInWhichItLies) {
    using namespace cgnsNodes;
    constexpr int around = 16;
    const auto turn = [](double part) { return 2 * std::numbers::pi * part; };
    Reals x, y, z;
    Longs cells, walls;
    // Four rings of 16 nodes: at z = 0 the rod's surface and then the outer ring at 1.2 m, and the
    // same two again at z = 1 m.
    for (int i = 0; i < 4 * around; ++i) {
        const double radius = i / around % 2 ? 1.2 : 1;
        x.push_back(radius * std::cos(turn(double(i) / around)));
        y.push_back(radius * std::sin(turn(double(i) / around)));
        z.push_back(i / around / 2);
    }
    for (int i = 0; i < around; ++i) {
        // The number of a node, counted from 1. The remainder closes the ring, so the last cell
        // shares nodes with the first.
        const auto node = [&](int step, int layer, int level) {
            return 1 + (i + step) % around + around * (layer + 2 * level);
        };
        for (const int level : {0, 1})
            for (const auto& [step, layer] : {std::pair{0, 0}, {0, 1}, {1, 1}, {1, 0}})
                cells.push_back(node(step, layer, level));
        for (const auto& [step, level] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}})
            walls.push_back(node(step, 0, level));
    }
    const auto constant = [](const char* name, double value) { return array(name, Reals(around, value)); };
    // The 16 cells have the numbers 1 to 16, so the faces of the rod are 17 to 32.
    const Node wall{"Rod", "BC_t", "BCWall", {location("FaceCenter"), {"PointRange", "IndexRange_t", Ints{17, 32}}}};
    writeFile(folder + "rod.cgns",
              {base("Base", 3,
                    {with(zone("Oil", {4 * around, around, 0},
                               {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                          {section("Cells", 17, {1, 16}, {array("ElementConnectivity", cells)}),
                           section("Faces", 7, {17, 32}, {array("ElementConnectivity", walls)}),
                           Node{"ZoneBC", "ZoneBC_t", {}, {wall}},
                           solution("Values", {location("CellCenter"), constant("Pressure", 0), constant("Density", 1),
                                               constant("VelocityX", 0), constant("VelocityY", 0),
                                               constant("VelocityZ", 0), constant("SkinFrictionX", 0),
                                               constant("SkinFrictionY", 0), constant("SkinFrictionZ", 3)})})})});
    run("> load filename=" + folder + "rod.cgns\n");
    using Corners = std::array<std::pair<int, int>, 3>;
    // Faces of the tube, its radius, and the friction expected on it. With 12 faces, the middle of
    // a face lies 1 - cos(15 degrees) = 34 mm inside the circle and must still count as part of
    // the wall, whereas tubes with a radius of 1.05 m must get none.
    for (const auto& [faces, radius, friction] :
         {std::tuple{12, 1.0, 3.0}, {16, 1.0, 3.0}, {40, 1.0, 3.0}, {16, 1.05, 0.0}, {40, 1.05, 0.0}}) {
        std::ofstream file(folder + "tube.stl");
        file << "solid\n";
        for (int i = 0; i < faces; ++i)
            for (const Corners& corners : {Corners{{{0, 0}, {1, 0}, {1, 1}}}, Corners{{{0, 0}, {1, 1}, {0, 1}}}}) {
                file << "facet normal 0 0 1\nouter loop\n";
                for (const auto& [step, level] : corners) {
                    // Turned by 0.3 of a face, so that the edges of a tube with 16 faces don't
                    // coincide with those of the rod.
                    const double angle = turn((i + step + 0.3) / faces);
                    file << "vertex " << radius * std::cos(angle) << " " << radius * std::sin(angle) << " " << level
                         << "\n";
                }
                file << "endloop\nendfacet\n";
            }
        file << "endsolid\n";
        // The file must be closed before the engine reads it, as the last lines may still be in
        // the stream's buffer.
        file.close();
        run("USER SURFACE: Tube\n  Option = From STL File\n  File Units = m\n  Input File = " + folder +
            "tube.stl\nEND\n");
        // 3 Pa on a circumference of 2 pi and a length of 1 m are 18.85 N. The 12 flat faces have
        // a little less area, 18.64 N, hence the wide tolerance. The sign depends on which way the
        // faces look, so it is dropped.
        EXPECT_NEAR(std::abs(evaluate("force_z()@Tube")), friction * turn(1), 0.3) << faces << " faces, " << radius;
        // The next pass must make the surface anew from the new contents of the file, which has
        // the same name.
        run("> delete USER SURFACE:Tube\n");
    }
}

namespace {

// A cell of 1 m with a wall and an inlet, in which each field has one number, and perhaps units of its own.
cgnsNodes::Node makeRubbedCube(const std::string& name, const std::map<std::string, double>& fields,
                               const std::map<std::string, cgnsNodes::Node>& units = {}) {
    using namespace cgnsNodes;
    Nodes values = {location("CellCenter")};
    for (const auto& [field, value] : fields) {
        values.push_back(array(field, Reals{value}));
        // Units go below their field as a child node; fields without an entry follow what the base
        // says of all.
        if (const auto own = units.find(field); own != units.end())
            values.back().children.push_back(own->second);
    }
    const auto side = [](const std::string& patch, const char* type, int face) {
        return Node{patch, "BC_t", type, {location("FaceCenter"), {"PointRange", "IndexRange_t", Ints{face, face}}}};
    };
    // Element 1 is the cell; 2 is its side at z = 0, the wall, and 3 its side at x = 0, the inlet.
    // Pressure on this wall acts along Z, so its force along X is friction alone.
    return with(
        zone(name, {8, 1, 0}, lattice(2, 2, 2)),
        {section("Cells", 17, {1, 1}, {array("ElementConnectivity", Longs{1, 2, 4, 3, 5, 6, 8, 7})}),
         section("Faces", 7, {2, 3}, {array("ElementConnectivity", Longs{1, 3, 4, 2, 1, 5, 7, 3})}),
         Node{"ZoneBC", "ZoneBC_t", {}, {side(name + " Wall", "BCWall", 2), side(name + " Inlet", "BCInflow", 3)}},
         solution("Values", values)});
}

// On the inlet the force along X is -(5 + 2 * 3 * 3) = -23, pressure and momentum on 1 m^2.
const std::map<std::string, double> flowOfCube = {
    {"Pressure", 5}, {"Density", 2}, {"VelocityX", 3}, {"VelocityY", 0}, {"VelocityZ", 0}};
std::map<std::string, double> withFriction() {
    std::map<std::string, double> fields = flowOfCube;
    fields.insert({{"SkinFrictionX", 7}, {"SkinFrictionY", 0}, {"SkinFrictionZ", 0}});
    return fields;
}

} // namespace

TEST_F(Quantities, ForcesTellWhereFrictionIsMissing) {
    using namespace cgnsNodes;
    // Evaluates the force on a place and returns whether this gave a warning. Earlier ones are
    // cleared first. Only the rough wall has friction, 7 Pa on 1 m^2.
    const auto tells = [&](const std::string& place) {
        warnings.clear();
        EXPECT_NEAR(evaluate("force_x()@" + place), place.ends_with("Rough Wall") ? 7 : 0, 1e-4) << place;
        return !warnings.empty();
    };
    writeFile(folder + "smooth.cgns", {base("Base", 3, {makeRubbedCube("Smooth", flowOfCube)})});
    run("> load filename=" + folder + "smooth.cgns\n");
    EXPECT_FALSE(tells("Smooth Wall")) << "no results have friction";
    writeFile(folder + "both.cgns",
              {base("Base", 3, {makeRubbedCube("Rough", withFriction()), makeRubbedCube("Plain", flowOfCube)})});
    run("> load filename=" + folder + "both.cgns, multifile=append\n");
    // The same wall as before, but now other loaded results do have friction, so a force without
    // it would be misleading in a comparison.
    EXPECT_TRUE(tells("CASE:smooth.Smooth Wall"));
    EXPECT_TRUE(tells("CASE:both.Plain Wall"));
    EXPECT_FALSE(tells("CASE:both.Rough Wall"));
    warnings.clear();
    // An inlet isn't a wall, so nothing needs to be said about friction there.
    evaluate("force_x()@CASE:both.Plain Inlet");
    EXPECT_TRUE(warnings.empty()) << warnings[0];
}

// Incompressible solvers divide stresses by the density, and normalised results have no units.
TEST_F(Quantities, ForcesHaveTheFrictionInUnitsOfThePressure) {
    using namespace cgnsNodes;
    // The exponents stand for mass, length, time, temperature and angle: m^2/s^2, a pressure
    // divided by a density. Times an area this gives m^4/s^2.
    const Node plain{"DataClass", "DataClass_t", "NormalizedByUnknownDimensional"},
        perDensity{"Exponents", "DimensionalExponents_t", Reals{0, 2, -2, 0, 0}};
    // Writes and loads the cube with units for some fields and one statement for the rest, then
    // drops the warnings of loading so that those of the forces can be counted.
    const auto open = [&](const std::map<std::string, Node>& units, const Node& ofAll) {
        Node all = base("Base", 3, {makeRubbedCube("Cube", withFriction(), units)});
        all.children.push_back(ofAll);
        writeFile(folder + "cube.cgns", {all});
        run("> load filename=" + folder + "cube.cgns\n");
        warnings.clear();
    };
    const Node usual{"DataClass", "DataClass_t", "Dimensional"};
    open({}, plain);
    check({{"force_x()@Cube Wall", 7, ""}, {"force_x()@Cube Inlet", 5 * -1 - 2 * 3 * 3, ""}});
    open({{"Pressure", perDensity},
          {"SkinFrictionX", perDensity},
          {"SkinFrictionY", perDensity},
          {"SkinFrictionZ", perDensity}},
         usual);
    check({{"force_x()@Cube Wall", 7, "m^4 s^-2"}});
    EXPECT_TRUE(warnings.empty()) << warnings[0];
    // The inlet needs the momentum as well, which is in N as density and velocity have their usual
    // units. It can't be added to a pressure per density.
    EXPECT_THROW(evaluate("force_x()@Cube Inlet"), Error) << "N and m^4/s^2";
    open({{"Pressure", perDensity}}, usual);
    // Friction in Pa can't be added to a pressure in m^2/s^2. It is left out, which gives 0 here,
    // and a warning says so.
    check({{"force_x()@Cube Wall", 0, "m^4 s^-2"}});
    EXPECT_EQ(warnings.size(), 1u);
}

// Solvers have names of their own for it, and some tell how the wall rubs the flow, or nothing but how strong it is.
TEST_F(Quantities, ForcesHaveTheFrictionByAnyOfItsNames) {
    using namespace cgnsNodes;
    const Node wall{"Wall", "BC_t", "BCWall", {location("FaceCenter"), {"PointRange", "IndexRange_t", Ints{2, 2}}}};
    // Each case has a field with the plain name and the value 3, the strength. The flow runs along
    // +X, so friction of -3 points against it: the force keeps that sign, but with a warning.
    // Where there is only a strength, no direction is known, and the force is 0 with a warning.
    const struct {
        std::string name;
        double friction; // 0 for one without components
        size_t warnings;
    } cases[] = {{"SkinFriction", 3, 0},
                 {"SkinFriction", -3, 1},
                 {"WallShearStress", 3, 0},
                 {"wall_shear_", 3, 0},
                 {"WSS", 3, 0},
                 {"WSS", -3, 1},
                 {"WSS", 0, 1},
                 {"SkinFrictionMagnitude", 0, 1},
                 {"WallFriction", 3, 0}};
    for (const auto& [name, friction, count] : cases) {
        Nodes fields = {location("CellCenter"), array(name, Reals{3})};
        for (const auto& [field, value] :
             {std::pair("Pressure", 0.), {"Density", 1.}, {"VelocityX", 2.}, {"VelocityY", 0.}, {"VelocityZ", 0.}})
            fields.push_back(array(field, Reals{value}));
        // The components take the letter right after the name, as in "WSSX" or "wall_shear_X".
        for (const char axis : {'X', 'Y', 'Z'})
            if (friction != 0)
                fields.push_back(array(name + axis, Reals{axis == 'X' ? friction : 0}));
        writeFile(
            folder + "plate.cgns",
            {base("Base", 3,
                  {with(zone("Cube", {8, 1, 0}, lattice(2, 2, 2)),
                        {section("Cells", 17, {1, 1}, {array("ElementConnectivity", Longs{1, 2, 4, 3, 5, 6, 8, 7})}),
                         section("Faces", 7, {2, 2}, {array("ElementConnectivity", Longs{1, 3, 4, 2})}),
                         Node{"ZoneBC", "ZoneBC_t", {}, {wall}}, solution("Values", fields)})})});
        run("> load filename=" + folder + "plate.cgns\n");
        warnings.clear();
        EXPECT_NEAR(evaluate("force_x()@Wall"), friction, 1e-5) << name;
        EXPECT_EQ(warnings.size(), count) << name << friction;
    }
}

// A road that moves drags the air along, which lags behind it and so holds it back.
TEST_F(Quantities, ForcesTellFrictionAgainstTheFlowFromThatOfAWallThatMoves) {
    using namespace cgnsNodes;
    constexpr int cells = 4;
    const Node road{"Road", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, 3, 3, 1}}}};
    // The friction on the road is -3 in both cases; what differs is how the speed changes away
    // from it. If it grows from 2 to 8, the road should hold the air back by its drag along +X, so
    // the sign is doubtful and a warning is due. If it falls from 8 to 2, the road pulls the air
    // along and the sign is right.
    for (const auto& [speeds, count] : {std::pair(Reals{2, 4, 6, 8}, 1u), {Reals{8, 6, 4, 2}, 0u}}) {
        // Repeats the value of a layer for its 2 by 2 cells, as the numbers of the cells run
        // through one layer after the other.
        const auto inLayers = [](const Reals& values) {
            Reals all;
            for (const double value : values)
                all.insert(all.end(), 4, value);
            return all;
        };
        Nodes fields = {location("CellCenter"), array("VelocityX", inLayers(speeds)),
                        array("SkinFrictionX", inLayers({-3, 0, 0, 0}))};
        for (const char* zero : {"Pressure", "VelocityY", "VelocityZ", "SkinFrictionY", "SkinFrictionZ"})
            fields.push_back(array(zero, Reals(4 * cells)));
        writeFile(folder + "road.cgns",
                  {base("Base", 3,
                        {with(zone("Air", {3, 3, cells + 1, 2, 2, cells, 0, 0, 0}, lattice(3, 3, cells + 1)),
                              {Node{"ZoneBC", "ZoneBC_t", {}, {road}}, solution("Values", fields)})})});
        run("> load filename=" + folder + "road.cgns\n");
        warnings.clear();
        // The force is the file's friction times 4 m^2 in both cases, as a doubtful sign leads to
        // a warning and not to another number.
        EXPECT_NEAR(evaluate("force_x()@Road"), -3 * 4, 1e-5);
        EXPECT_EQ(warnings.size(), count) << speeds[0];
    }
}
