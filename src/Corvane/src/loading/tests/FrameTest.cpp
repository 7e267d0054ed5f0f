/*
 * Loads small result files that a writer makes for each test and compares what the engine derives
 * from them with closed formulas: velocities and totals seen from the stationary frame, and heat
 * and force per unit area. A test first calls load, then reads values through the store, the
 * function calculator or the range of an object. The helpers of the fixture wrap these three ways.
 * Paths, regions and ranges exist only once the file is loaded, and what a run command sets holds
 * for the checks behind it.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Units/Quantity.h"

using namespace yol;

namespace {

class Frames : public EngineFixture {
  protected:
    using Formula = Triplet (*)(const Triplet&);
    // An ASSERT leaves only this helper, not the test that calls it. The sizes are compared first
    // because the loop takes its indices from the values and reads the points with them. Empty
    // vectors are refused, as a loop over nothing would pass.
    void expect(const TripletYOLVector& values, const TripletYOLVector& points, Formula formula) {
        ASSERT_EQ(values.size(), points.size());
        ASSERT_FALSE(values.empty());
        for (size_t i = 0; i < values.size(); ++i)
            ASSERT_LT((values[i] - formula(points[i])).length(), 1e-3) << i;
    }
    // This overload hides the one of the fixture that takes a whole expression, so tests that need
    // that one have to write EngineFixture::evaluate.
    static double evaluate(const std::string& function, const std::string& location, const std::string& expression) {
        return FunctionCalculator::instance()->evaluate(function, location, expression, "", "").getVal();
    }
    // The path has to name an object with variable ranges, since the result of the cast is used at
    // once. The first of the pair is the lower end.
    static std::pair<float, float> globalRange(const std::string& plot, const std::string& variable) {
        auto* object = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(plot));
        return object->getVariableRangeForType("Global", variable, VarType::Current, VarLocation::Vertex);
    }
};

} // namespace

// The rotor turns about z, with its mesh; its results know the velocity in the turning frame only.
TEST_F(Frames, VelocityAndTotalPressureAreSeenFromTheStationaryFrame) {
    load("annulus.res", resultswriter::writeTurningAnnulus, "", 500);
    const std::string rotor = "/DATA READER/CASE:Case annulus/DOMAIN:Rotor",
                      stator = "/DATA READER/CASE:Case annulus/DOMAIN:Stator";
    run("PLANE:Plane 1\n  Option = XY Plane\n  Z = -0.5 [m]\nEND\n");
    EXPECT_EQ(value("/VECTOR VARIABLE:Velocity in Stn Frame", "Base Units"), "m s^-1");
    for (const int step : {0, 4}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        // The return type is written out so that a reference to the stored values comes back and
        // not a copy. A variable that isn't a vector makes the cast to a reference throw.
        const auto velocity = [&](const std::string& domain) -> const TripletYOLVector& {
            return dynamic_cast<VectorVariable&>(*store.getVariable("Velocity in Stn Frame", domain))
                .getTripletValues();
        };
        const TripletYOLVector& points = store.getGeometry(rotor)->getVertices();
        // The rotor turns with 100 rad/s, which adds (-100 y, 100 x) to the 10 m/s along the axis.
        // A point at (1.5, 0) moves with (0, 150, 10).
        expect(velocity(rotor), points, [](const Triplet& p) { return Triplet(-100 * p.y(), 100 * p.x(), 10); });
        expect(velocity(stator), store.getGeometry(stator)->getVertices(),
               [](const Triplet&) { return Triplet(0, 0, 10); });
        EXPECT_NEAR(scalar("Velocity in Stn Frame v", rotor)[5], 100 * points[5].x(), 1e-3);

        // With a density of 1 kg/m^3 the axial 10 m/s add 50 Pa to a static pressure of 1000 times
        // the radius. In the stationary frame the turning adds 1e4 r^2 / 2: at a radius of 1 m
        // that makes 1000 + 5050 = 6050 Pa.
        const double radius = std::hypot(points[5].x(), points[5].y());
        EXPECT_NEAR(scalar("Total Pressure", rotor)[5], 1000 * radius + 50, 0.1); // the flow runs along the axis
        EXPECT_NEAR(scalar("Total Pressure in Stn Frame", rotor)[5], 1000 * radius + (1e4 * radius * radius + 100) / 2,
                    0.1);
        // The plane lies in the stator alone; the range is that of all domains.
        const auto [low, high] = globalRange("/PLANE:Plane 1", "Velocity in Stn Frame");
        // The slowest points are those of the stator with 10 m/s. The fastest lie at a radius of 2
        // m in the rotor: hypot(200, 10) is about 200.25 m/s.
        EXPECT_NEAR(low, 10, 1e-3);
        EXPECT_NEAR(high, std::hypot(200, 10), 1e-2);
    }
    // The message is only evaluated when the check fails, so front() isn't called on an empty
    // list.
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// Water flows along z at 5 m/s, but sticks to the hub, which turns with the rotor.
TEST_F(Frames, PhasesAndTotalsHaveWallValuesInTheStationaryFrame) {
    load("annulus.res", resultswriter::writeTurningAnnulus, "", 500);
    const std::string velocity = "Water.Velocity in Stn Frame";
    // More copies of the rotor around the axis may change neither the extremes nor the averages on
    // its walls.
    for (const char* const copies : {"1", "3"}) {
        run("DATA READER:\n  CASE: Case annulus\n    DOMAIN: Rotor\n      Number of Data Instances = " +
            std::string(copies) + "\n    END\n  END\nEND\n");
        // Hybrid values are those of the wall itself, 100 m/s at a radius of 1 m. Conservative
        // ones keep the water's 5 m/s along z as well: hypot(100, 5) is about 100.125 m/s.
        for (const auto& [kind, speed] : {std::pair("Hybrid", 100.0), std::pair("Conservative", std::hypot(100, 5))}) {
            run("VECTOR VARIABLE:" + velocity + "\n  Boundary Values = " + kind + "\nEND\n");
            EXPECT_NEAR(evaluate("minVal", "Rotor Hub", velocity), speed, 1e-3) << kind;
            EXPECT_NEAR(evaluate("maxVal", "Rotor Hub", velocity), speed, 1e-3) << kind;
            // The turning gives u = -100 y on the hub for both kinds, so the sum vanishes at each
            // point and not only on average.
            EXPECT_NEAR(evaluate("maxVal", "Rotor Hub", "abs(" + velocity + " u + 100 [s^-1] * Y)"), 0, 1e-3) << kind;
        }
        // Half the square of the speed: 50 at the stator, 5050 at the rotor's hub and 20050 at its shroud.
        EXPECT_NEAR(evaluate("ave", "Rotor Shroud", "Total Temperature in Stn Frame"), 300 + 20.05, 1e-3);
        EXPECT_NEAR(evaluate("ave", "Rotor Hub", "Total Enthalpy in Stn Frame"), 2000 + 5050, 1e-2);
        EXPECT_NEAR(evaluate("ave", "Stator Hub", "Total Enthalpy in Stn Frame"), 2000 + 50, 1e-2);
    }
    EXPECT_TRUE(errors.empty()) << errors.front();
}

TEST_F(Frames, ElementsAndBoundaryFacesHaveValuesInTheStationaryFrame) {
    load("duct.res", resultswriter::writeElementDuct, "", 1000);
    const std::string duct = "/DATA READER/CASE:Case duct/DOMAIN:Duct";
    const auto* velocity = dynamic_cast<VectorVariable*>(store.getVariable("Velocity in Stn Frame", duct));
    ASSERT_TRUE(velocity);
    const Geometry* mesh = store.getGeometry(duct);
    // The duct turns about x with 10 rad/s while the flow has 2 m/s along it. The same formula has
    // to hold at the nodes and in the middles of the elements.
    const Formula formula = [](const Triplet& p) { return Triplet(2, -10 * p.z(), 10 * p.y()); };
    expect(velocity->getTripletValues(), mesh->getVertices(), formula);
    expect(velocity->getTripletValues({VarType::Conservative, VarLocation::Element, "All"}), mesh->getElementCenters(),
           formula);
    const TripletYOLVector& outlet =
        velocity->getFaceValues("/DATA READER/CASE:Case duct/BOUNDARY:Outlet:QUAD", VarType::Conservative);
    ASSERT_FALSE(outlet.empty());
    // As v is -10 z, the least and the greatest value add up to -10 times the sum of the lowest
    // and highest z. A result of -10 means that the faces lie evenly around z = 0.5, however many
    // there are.
    EXPECT_NEAR(outlet.getMinExtents().y() + outlet.getMaxExtents().y(), -10, 1e-3);
    run("PLANE:Near Wall\n  Option = ZX Plane\n  Y = 0.04 [m]\nEND\n");
    // At y = 0.04 m the turning gives w = 10 * 0.04 = 0.4 m/s. Dividing by the unit leaves a plain
    // number.
    EXPECT_NEAR(EngineFixture::evaluate("areaAve(Velocity in Stn Frame w)@Near Wall / 1 [m s^-1]"), 0.4, 1e-4);
}

// The file holds the heat of each face and the force on it.
TEST_F(Frames, TotalsOfFacesBecomeValuesPerUnitArea) {
    load("duct.res", resultswriter::writeElementDuct, "", 1000);
    EXPECT_NEAR(evaluate("areaAve", "Walls", "Radiation Heat Flux"), 50, 1e-3);
    EXPECT_NEAR(evaluate("minVal", "Walls", "Surface Traction"), 5, 1e-4);
    EXPECT_NEAR(evaluate("maxVal", "Outlet", "Surface Traction Z"), 4, 1e-4);
    EXPECT_NEAR(globalRange("/DATA READER/CASE:Case duct/BOUNDARY:Walls", "Radiation Heat Flux").second, 50, 1e-3);
    // The first case has to go before the exchanger is loaded, as the first file in the engine
    // sets the unit of length. An area left in the wrong unit would put the values per area off by
    // a factor of a million.
    run("> unload case=Case duct\n");
    load("exchanger.res", resultswriter::writeExchanger, "", 64); // in mm, which all that follows is converted to
    load("duct.res", resultswriter::writeElementDuct, ", multifile=append", 1000);
    EXPECT_NEAR(EngineFixture::evaluate("areaAve(Radiation Heat Flux)@Walls / 1 [W m^-2]"), 50, 1e-3);
    EXPECT_NEAR(EngineFixture::evaluate("minVal(Surface Traction)@Walls / 1 [Pa]"), 5, 1e-4);
}
