/*
 * Makes turbo surfaces, turbo lines and the circumferential averages on them by command text, and
 * compares the results with numbers worked out from the shape of small machines. A test loads a
 * machine, starts turbo mode if it needs it, sets objects by name with make(), and reads them back
 * with evaluate() for one number or along() for the values at the points. An object keeps its
 * parameters until it is deleted, so the tests either delete it or set it again under the same
 * name. The lists of errors and warnings are shared with the fixture, whose TearDown() fails on
 * leftovers, so a test that provokes messages has to take them out.
 */
#include "Corvane/src/turbo/tests/TurboFixture.h"
#include "yol/System/YOLStream.h"
#include "yol/ZAQCore/ZAQInterface.h"

namespace yol {
namespace {

using TurboObjects = TurboFixture;

// The sizes come first because the loop indexes both vectors by the length of one; that ASSERT
// leaves only this helper, and the calling test goes on. The tolerance is relative, and the added
// 1e-4 gives an expected 0 some room. Two empty vectors agree, so a caller that might get no
// points has to check that itself.
void expectNear(const std::vector<float>& values, const std::vector<float>& expected, double tolerance = 0.005) {
    ASSERT_EQ(values.size(), expected.size());
    for (size_t i = 0; i < values.size(); ++i)
        EXPECT_NEAR(values[i], expected[i], tolerance * std::abs(expected[i]) + 1e-4) << "at point " << i;
}

// The expected values are those of an annulus from radius 1 to 2, over 30 degrees, with a length
// of 2. A surface at span s then has the area (1 + s) * pi/6 * 2, which gives pi/3, pi/2 and 2
// pi/3. One across the flow has (4 - 1)/2 * pi/6 = pi/4, and one of constant theta has 2 * 1.
TEST_F(TurboObjects, SurfacesHaveTheirAreas) {
    initAnnulus();
    // A cell covers 30/7 = 4.29 degrees, so a limit of 17 keeps four of seven: 1.5 * 1 * 4/7 *
    // pi/6 = pi/7, and the inverted bound has the rest, pi/2 - pi/7 = 5 pi/14. A sampled surface
    // ends at the limit itself: 10 degrees give 1.5 * pi/18 = pi/12.
    const std::string bound = "Surface Bound = Rectangular;", sample = "Surface Type = Sample;";
    // A Span Max of 0.55 lies in the fifth of nine cells, so the slice reaches span 5/9, which is
    // radius 14/9, and has the area ((14/9)^2 - 1) * pi/12.
    const std::string across = "Option = Constant Streamwise Location;", meridional = "Option = Constant Theta;";
    // Cylindrical points are an axial position and a radius. From (-1, 1) to (1, 2) the slant is
    // sqrt(5) and the mean radius 1.5, hence sqrt(5) * 1.5 * pi/6. The last cone has two Cartesian
    // points with z = 0.4, which flattens it to a plane across the axis.
    const std::string cone = "Option = Cone; Point Coord System = Cylindrical;";
    // Bounds keep whole faces of a slice: the mesh has 7 cells round the axis and 9 from hub to shroud.
    const std::pair<std::string, double> surfaces[] = {
        {"Span = 0.5", pi / 2},
        {"Span = 0", pi / 3},
        {"Span = 1", 2 * pi / 3},
        {sample, pi / 2},
        {bound + "Streamwise Min = 0.25; Streamwise Max = 1.25; Theta Max = 17 [degree]", pi / 7},
        {bound + "Streamwise Min = 0.25; Streamwise Max = 1.25; Theta Max = 17 [degree]; Invert Surface Bound = On",
         5 * pi / 14},
        {bound + sample + "Streamwise Min = 0.3; Streamwise Max = 1.3; Theta Max = 10 [degree]", pi / 12},
        {across + "Streamwise Location = 1", pi / 4},
        {across + "Streamwise Location = 2", pi / 4},
        {across + sample + "Streamwise Location = 1", pi / 4},
        {across + bound + "Span Max = 0.55", (196 / 81.0 - 1) * pi / 12},
        {meridional, 2},
        {meridional + "Theta = 11 [degree]", 2},
        {meridional + sample, 2},
        {cone + "Point 1 = -1 [m], 1 [m]; Point 2 = 1 [m], 2 [m]", std::sqrt(5) * pi / 4},
        {cone + "Point 1 = 0 [m], 1.55 [m]; Point 2 = 0.25 [m], 1.55 [m]; Clip Cone = On", 0.25 * 1.55 * pi / 6},
        {"Option = Cone; Point 1 = 1.2 [m], 0 [m], 0.4 [m]; Point 2 = 0 [m], 1.5 [m], 0.4 [m]", pi / 4},
    };
    for (const auto& [parameters, area] : surfaces) {
        make("TURBO SURFACE:Surface", parameters);
        EXPECT_NEAR(evaluate("area()@Surface"), area, 0.005 * area) << parameters;
        // A right area doesn't show that values have reached the points, so no pressure may be
        // UNDEFINED.
        EXPECT_FALSE(std::ranges::count(along("Surface", "Pressure"), UNDEFINED)) << parameters;
        // The next set names only what differs from the defaults; a bound or option left over from
        // this one would change its area.
        run("> delete Surface\n");
    }
}

// Hub and shroud are arcs about Z = 0, Radius = 0.5, with radii 0.4 and 0.25, and an edge is the
// straight line between a point on each. Location 0.25 has to lie on the leading edge and 0.75 on
// the trailing edge, for the surface and the line alike.
TEST_F(TurboObjects, BladeAlignedSurfacesTouchTheEdges) {
    loadMachine("impeller", resultswriter::writeImpeller, 20000);
    run("> turbo init\n");
    // Returns both sides of the edge's equation as expression text: Z * dr - Radius * dz is the
    // same for each point of the edge as for its hub point (z0, r0). Division by the edge's length
    // makes the difference of the two sides a distance in metres, so the tolerance of 5e-4 is half
    // a millimetre.
    const auto onEdge = [](double hubPart, double shroudPart) { // the distance from it in the meridional plane
        const double z0 = 0.4 * std::sin(hubPart * pi / 2), r0 = 0.5 - 0.4 * std::cos(hubPart * pi / 2);
        const double dz = 0.25 * std::sin(shroudPart * pi / 2) - z0,
                     dr = 0.5 - 0.25 * std::cos(shroudPart * pi / 2) - r0;
        // The brackets let a negative number stand behind an operator.
        const auto text = [&](double value) {
            return "(" + StringUtilities::toString(value / std::hypot(dz, dr)) + ")";
        };
        return std::pair("Z * " + text(dr) + " - Radius * " + text(dz), text(z0 * dr - r0 * dz) + " * 1 [m]");
    };
    for (const std::string variant : {"Blade Aligned", "Blade Aligned Linear"})
        for (const auto& [location, edge] : {std::pair("0.25", onEdge(0.15, 0.3)), {"0.75", onEdge(0.85, 0.75)}}) {
            SCOPED_TRACE(variant + " " + location);
            make("TURBO SURFACE:Surface", "Option = Constant " + variant + "; Streamwise Location = " + location);
            make("TURBO LINE:Line",
                 "Option = Hub to Shroud; Turbo Line Mode = " + variant + "; Streamwise Location = " + location);
            for (const char* object : {"Surface", "Line"})
                expectEqual(object, edge.first, edge.second, 5e-4);
            // The arcs are 0.4 - 0.25 = 0.15 m apart. A surface that covered only a piece of the
            // edge would pass the check of distance, but not this one.
            EXPECT_NEAR(evaluate("maxVal(Span)@Surface - minVal(Span)@Surface"), 0.15, 1e-3);
        }
    expectEqual("Exit", "BA Streamwise Location", "2", 1e-4);
}

TEST_F(TurboObjects, KeepTheEdgesOfTheirBladesWhenAKeyframeIsShown) {
    initAnnulus();
    run("> animate new=\n");
    // The keyframe is older than this evaluation, after which the domain has the location of its
    // leading edge. Going to the keyframe could therefore bring back the state without it.
    evaluate("maxVal(BA Streamwise Location)@Rotor");
    const std::string edge = value(domain("Rotor"), "LE BA Location");
    EXPECT_NE(edge, "0");
    run("> animate goto=1\n");
    EXPECT_EQ(value(domain("Rotor"), "LE BA Location"), edge);
    run("> savestate filename=" + folder + "a.cst\n");
    EXPECT_EQ(YOLStream(folder + "a.cst").getFileAsString().find("BA Location"), std::string::npos) << "not the user's";
}

// Points come domain by domain, and the downstream domain is listed first: three points in each
// give Z from 0 to 1 and then from -1 to 0. Streamwise location 1 is Z = 0, so the bounds 1.2 and
// 1.6 give 0.2 and 0.6.
TEST_F(TurboObjects, LinesHaveTheirPoints) {
    initAnnulus();
    const std::string across = "Option = Hub to Shroud; Span Points = 4;",
                      straight = across + "Turbo Line Mode = Two Points Linear;";
    // Equal areas divide the square of the radius evenly into 1, 2, 3, 4. Without boundary points,
    // the points are the middles of the bands by area: two bands part at 2.5, with middles 1.75
    // and 3.25. A reduction factor of 5 takes nodes 0 and 5 of the ten and keeps the last, which
    // gives 1, 14/9 and 2.
    const std::vector<float> equalAreas = {1, std::sqrt(2.f), std::sqrt(3.f), 2};
    // The circle has radius 1.5, so its points at 0, 15 and 30 degrees have Y = 1.5 * sin(theta),
    // which is 0.388 for the second. A line through two points starts at the hub even if Point 1
    // is at the shroud, so Z rises from 0.2 to 0.8.
    const std::tuple<std::string, const char*, std::vector<float>> lines[] = {
        {"Streamwise Points = 3", "Z", {0, 0.5, 1, -1, -0.5, 0}},
        {"Streamwise Points = 2; Line Bound = End Points; Streamwise Min = 1.2; Streamwise Max = 1.6",
         "Z",
         {0.2f, 0.6f}},
        {"Option = Circumferential; Theta Points = 3; Streamwise Location = 1", "Y", {0, 0.38823f, 0.75}},
        {across, "Radius", {1, 4 / 3.f, 5 / 3.f, 2}},
        {across + "Point Distribution Method = Equal Area", "Radius", equalAreas},
        {across + "Point Distribution Method = Equal Mass Flow", "Radius", equalAreas},
        {across + "Point Distribution Method = Equal Area; Include Boundary Points = Off; Span Points = 2",
         "Radius",
         {std::sqrt(1.75f), std::sqrt(3.25f)}},
        {across + "Point Distribution Method = Mesh Density Based; Reduction Factor = 5", "Radius", {1, 14 / 9.f, 2}},
        {straight + "Point 1 = 0.8 [m], 2 [m]; Point 2 = 0.2 [m], 1 [m]", "Z", {0.2f, 0.4f, 0.6f, 0.8f}},
        {straight + "Point Type = Streamwise Location; Position 1 = 0.1; Position 2 = 0.7;"
                    "Point Distribution Method = Equal Area",
         "Radius", equalAreas},
    };
    for (const auto& [parameters, variable, expected] : lines) {
        SCOPED_TRACE(parameters);
        make("TURBO LINE:Line", parameters);
        expectNear(along("Line", variable), expected);
        run("> delete Line\n");
    }
}

// The pressure is 1000 times the radius. Its area average from hub to shroud is 1000 * 2/3 * (8 -
// 1)/(4 - 1) = 14000/9, the same at the six points of Along. On Across, the first band goes from
// radius 1 to 1.2 and has 1000 * 2/3 * 0.728/0.44 = 1103.
TEST_F(TurboObjects, AverageRoundTheAxis) {
    initAnnulus();
    make("TURBO LINE:Along", "Streamwise Points = 3");
    make("TURBO LINE:Across", "Option = Hub to Shroud; Span Points = 6; Streamwise Location = 1.5");
    make("TURBO SURFACE:Meridional", "Option = Constant Theta; Surface Type = Sample; Span Points = 101");
    // Counted once the three objects exist, so that geometry left behind by the making of averages
    // would show in the second count.
    const size_t objects = ObjectDB::instance()->getAllObjectsByCategory("geometry").size();
    for (const std::string mode : {"A", "M"}) {
        expectNear(along("Along", "Pressure " + mode + "CA on Along"), std::vector<float>(6, 14000 / 9.f));
        // The ends have the value of their one band.
        expectNear(along("Across", "Pressure " + mode + "CA on Across"), {1103, 1200, 1400, 1600, 1800, 1902});
        // With 101 points the bands are thin enough for the average to come close to the pressure
        // itself. The band at the hub, from 1 to 1.01, still has 1005.01 instead of 1000, just
        // beyond the usual half percent, hence 0.006.
        expectNear(along("Meridional", "Pressure " + mode + "CA on Meridional"), along("Meridional", "Pressure"),
                   0.006);
    }
    // A length average belongs to the circle through the point and needs no band, so the ends have
    // their own 1000 and 2000.
    expectNear(along("Across", "Pressure LCA on Across"), {1000, 1200, 1400, 1600, 1800, 2000});
    const auto getLine = [] { return GeometricZAQObject::find("Across")->getGeometry().front()->getRevision(); };
    const uint64_t line = getLine();
    evaluate("ave(Z LCA on Across)@Across");
    EXPECT_EQ(getLine(), line) << "an average more is no reason to build it anew";
    EXPECT_EQ(ObjectDB::instance()->getAllObjectsByCategory("geometry").size(), objects);

    // Averaged by its Cartesian parts it would turn, and be shorter.
    for (const std::string mode : {"L", "A"}) {
        const std::string name = "Velocity in Stn Frame " + mode + "CA on Across";
        const auto* velocity =
            dynamic_cast<VectorVariable*>(GeometricZAQObject::find("Across")->getVariable(name).at(0));
        // Index 2 is at radius 1.4 and theta 0, where the way round the axis is along Y. A
        // Cartesian mean over the 30 degrees would point 15 degrees further and have only sin(15
        // degrees)/0.2618 = 0.989 of the length of the part round the axis.
        EXPECT_LT((velocity->getTripletValues()[2] - Triplet(0, 140, 10)).length(), 0.5) << name;
    }
    run("> delete Across\n");
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Pressure ACA on Across"));
}

// Blades that bend back by more than a pitch: a circle lies in the flow for a part only of the angle that the mesh
// fills.
TEST_F(TurboObjects, AverageByLengthFromBladeToBlade) {
    loadMachine("impeller", resultswriter::writeImpeller, 6000);
    run("> turbo init\n");
    make("USER SCALAR VARIABLE:Angle", "Expression = Theta");
    // The parts of the way at which the blade's edges meet the hub (span 0) and the shroud (span
    // 1).
    const std::tuple<std::string, float, float> walls[] = {{"0", 0.15f, 0.85f}, {"1", 0.3f, 0.75f}};
    for (const auto& [span, leadingEdge, trailingEdge] : walls)
        for (const std::string object : {"TURBO LINE", "TURBO SURFACE"}) {
            SCOPED_TRACE(object + " at span " + span);
            make(object + ":Way", "Span = " + span);
            const std::vector<float> places = along("Way", "Streamwise Location");
            std::vector<float> middles;
            for (const float place : places) {
                // Halfway along the blade, part is 0.5 and the middle of the passage is at 0.262 +
                // 0.6 * 0.75 = 0.712. The clamp holds the angle at 0.862 before the blade and at
                // 0.262 behind it.
                const float part = std::clamp((place - leadingEdge) / (trailingEdge - leadingEdge), 0.f, 1.f);
                middles.push_back(static_cast<float>(pi / 12) + 0.6f * (1 - part * part));
            }
            // Without points, both lists would be empty and agree.
            EXPECT_GT(places.size(), 20);
            expectNear(along("Way", "Angle LCA on Way"), middles, 0.002);
            run("> delete Way\n");
        }
}

TEST_F(TurboObjects, UndoTakesTheirAveragesAlong) {
    ZAQInterface& user = *ZAQInterface::instance();
    initAnnulus();
    make("TURBO SURFACE:Cut", "Option = Constant Theta; Colour Mode = Variable");
    // The first step asks for an average through the surface's own mode, the second only by naming
    // it as the colour of another object. Either way the average has to be a part of that one
    // step.
    const std::pair<std::string, std::string> steps[] = {
        {"TURBO SURFACE:Cut\n Circumferential Average Mode = Length\nEND\n", "/SCALAR VARIABLE:Pressure LCA on Cut"},
        {"CONTOUR:Bands\n Location List = Cut\n Colour Variable = Velocity LCA on Cut\nEND\n",
         "/VECTOR VARIABLE:Velocity LCA on Cut"}};
    // A round ends with its step undone, so the second starts from the same objects. The count of
    // variables also catches extras that come along with an average, and the last undo shows that
    // a redone step can be taken back again.
    for (const auto& [step, average] : steps) {
        const size_t before = ObjectDB::instance()->getAllObjectsByCategory("variable").size();
        user.runUserText(step);
        EXPECT_TRUE(exists(average));
        user.runUserText("> undo\n");
        EXPECT_EQ(ObjectDB::instance()->getAllObjectsByCategory("variable").size(), before) << average;
        user.runUserText("> redo\n");
        EXPECT_TRUE(exists(average));
        user.runUserText("> undo\n");
        EXPECT_FALSE(exists(average));
    }
}

TEST_F(TurboObjects, TellTheModesApart) {
    loadMachine("passage", resultswriter::writePassage, 20000);
    run("> turbo init\n");
    // With the stator alone and three points, index 1 is the middle of the domain at location 0.5,
    // where Cut and Circle lie too.
    make("TURBO LINE:Line", "Turbo Domain List = Stator; Streamwise Points = 3");
    make("TURBO SURFACE:Cut", "Option = Constant Streamwise Location; Streamwise Location = 0.5");
    make("USER SCALAR VARIABLE:Speed", "Expression = Velocity w");
    const float byArea = along("Line", "Speed ACA on Line")[1], byMass = along("Line", "Speed MCA on Line")[1];
    EXPECT_NEAR(byArea, evaluate("areaAve(Speed)@Cut"), 0.002 * byArea);
    EXPECT_NEAR(byMass, evaluate("massFlowAveAbs(Speed)@Cut"), 0.002 * byMass);
    // Fast flow weighs more in an average by mass flow. The two have to differ by over 1 %, five
    // times the tolerance above, so neither could pass for the other.
    EXPECT_GT(byMass, 1.01 * byArea);
    make("TURBO LINE:Circle", "Option = Circumferential; Streamwise Location = 0.5; Theta Points = 400");
    // The circle reaches a little into the blades, where the speed is that of the wall, none.
    make("USER SCALAR VARIABLE:Flow", "Expression = step(Speed - 0.01 [m s^-1])");
    // Flow is 1 in the passage and 0 at the wall's speed, so its average is the share of the
    // circle that counts. With a tenth of the circle in the blades, both averages would be 0.9 of
    // their proper value, and the quotient cancels that.
    EXPECT_NEAR(along("Line", "Speed LCA on Line")[1], evaluate("lengthAve(Speed)@Circle / lengthAve(Flow)@Circle"),
                0.004 * byArea);

    // A new expression under the old name has to reach the averages that exist already.
    make("USER SCALAR VARIABLE:Speed", "Expression = 2 * Velocity w");
    EXPECT_NEAR(along("Line", "Speed ACA on Line")[1], 2 * byArea, 1e-3);
}

TEST_F(TurboObjects, AveragesKeepTheUnitsOfTheirVariable) {
    initAnnulus();
    make("TURBO LINE:Line", "Streamwise Points = 3");
    make("USER SCALAR VARIABLE:Own", "Expression = 2 * Pressure");
    // Asks the average, not the variable, so units kept from an earlier expression would show when
    // Own changes from a pressure to a radius and back.
    const auto units = [] { return ExpressionEvaluator::evalSingleValue("ave(Own ACA on Line)@Line", "").getUnits(); };
    const std::string ofPressure = units();
    make("USER SCALAR VARIABLE:Own", "Expression = Radius");
    EXPECT_EQ(units(), "m");
    make("USER SCALAR VARIABLE:Own", "Expression = Pressure");
    run("> savestate filename=" + folder + "own.cst\n");
    run("> readstate filename=" + folder + "own.cst, mode=overwrite, load=true\n");
    EXPECT_EQ(units(), ofPressure);

    make("EXPORT:", "Location List = Line; Variable List = Pressure MCA on Line"); // which nothing has named before
    run("> export filename=" + folder + "line.csv\n");
    EXPECT_NE(YOLStream(folder + "line.csv").getFileAsString().find("Pressure MCA on Line [ Pa ]"), std::string::npos);
}

TEST_F(TurboObjects, LendTheirAveragesToPlotsAndOtherLines) {
    loadMachine("row", resultswriter::writeBladeRowAnnulus);
    run("> turbo init\n");
    const std::string averaged = "; Colour Mode = Variable; Circumferential Average Mode = Area";
    make("TURBO SURFACE:Meridional", "Option = Constant Theta; Surface Type = Sample" + averaged);
    make("CONTOUR:Contour", "Location List = Meridional; Colour Variable = Pressure ACA on Meridional");
    make("TURBO LINE:Front", "Option = Hub to Shroud; Streamwise Location = 0.1" + averaged);
    make("TURBO LINE:Back", "Option = Hub to Shroud; Streamwise Location = 1.9"); // naming its average makes it
    // The averages at both ends of the machine agree, so only the added 1 Pa remains. With 0
    // expected, expectNear() would allow no more than 1e-4; with 1 it allows 0.1.
    run("> turbo createvarname=Loss, expression=Pressure ACA on Front - Pressure ACA on Back + 1 [Pa]\n");
    // Another time step brings other pressures, so averages kept from the step before would fail
    // here.
    for (const int step : {100, 110}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        EXPECT_NEAR(evaluate("areaAve(Pressure ACA on Meridional)@Contour"), evaluate("areaAve(Pressure)@Meridional"),
                    3);
        expectNear(along("Front", "Loss"), std::vector<float>(along("Front", "X").size(), 1), 0.1);
    }
    // Alone, the other line's average is no number of this one.
    make("TURBO LINE:Front", "Colour Variable = Velocity"); // which makes the average and its components
    const auto isKnown = [](const std::string& value) {
        return ExpressionEvaluator::evalSingleValue("ave(" + value + ")@Front", "").getVal() != UNDEFINED;
    };
    const std::string front = "Pressure ACA on Front", back = "Pressure ACA on Back";
    // An expression has a value on Front if it holds one of Front's own averages, as the quotient
    // does beside the one of Back.
    for (const std::string& own : {front, back + " / " + front, std::string("Velocity ACA on Front w")})
        EXPECT_TRUE(isKnown(own)) << own;
    make("USER SCALAR VARIABLE:Doubled", "Expression = 2 * " + back);
    for (const std::string& alone : {back, back + " * Radius", std::string("Doubled")})
        EXPECT_FALSE(isKnown(alone)) << alone;
    // One warning for each of the three refused expressions; the exchange also empties the list
    // for TearDown().
    EXPECT_EQ(std::exchange(warnings, {}).size(), 3u);

    // The difference follows the other line too, whose points now lie further out.
    make("TURBO LINE:Back", "Point Distribution Method = Equal Area");
    // Equal areas move the inner points outwards: of four points between radii 1 and 2, the second
    // would go from 1.33 to 1.41. Back then has the higher pressure at this point, and the
    // difference falls from 1 to below -10.
    EXPECT_LT(along("Front", "Loss")[10], -10);
}

// The window's charts leave their lines behind. The user has no such object, so he hears nothing of it.
TEST_F(TurboObjects, LinesOfChartsWaitForTheirMachine) {
    initAnnulus();
    make("INTERNAL TURBO LINE:Line", "Option = Inlet to Outlet; Colour Mode = Variable");
    make("INTERNAL SURFACE GROUP:Blades", "Line Width = 2");
    make("INTERNAL ISOSURFACE:Section", "Domain List = Rotor; Variable = Span Normalized; Value = 0.5");
    make("INTERNAL POLYLINE:Loading",
         "Option = Boundary Intersection; Domain List = Rotor; Boundary List = Rotor blade; Location = Section");
    // Turbo mode isn't started for the duct, so the line has no machine to lie in and must keep
    // quiet about it.
    loadMachine("duct", resultswriter::writeDuct);
    // The message is put together only if the check fails, and then the list has a first entry.
    EXPECT_TRUE(errors.empty()) << errors.front();
    loadMachine("impeller", resultswriter::writeImpeller);
    run("> turbo init\n");
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_TRUE(warnings.empty()) << warnings.front();
    initAnnulus();
    // Back in the annulus, the line works without being set again and reaches from Z = -1 to 1.
    EXPECT_NEAR(evaluate("length()@/INTERNAL TURBO LINE:Line"), 2, 1e-3);
}

TEST_F(TurboObjects, HaveNoLengthWithoutTheirMachine) {
    initAnnulus();
    make("TURBO LINE:Line", "Option = Inlet to Outlet");
    EXPECT_GT(evaluate("length()@Line"), 0);
    run("> turbo uninit\n");
    EXPECT_EQ(evaluate("length()@Line"), UNDEFINED);
    // Comparing the whole list allows exactly this one warning, and no error from the failed
    // evaluation.
    EXPECT_EQ(std::exchange(warnings, {}), Names{"'length' has no result: 'Line' is empty here."});
}

// What a chart names, but doesn't show, is no reason to leave a value out.
TEST_F(TurboObjects, ThatFailLeaveTheHistoryOfAPoint) {
    loadMachine("turning", resultswriter::writeTurningAnnulus, 500);
    run("> turbo init\n");
    make("TURBO LINE:Line", "Option = Inlet to Outlet");
    make("POINT:Probe", "Option = Variable Minimum; Location = Rotor; Variable = X");
    // The END in this text closes the series; make() adds the one that closes the chart.
    make("CHART:C", "Chart Type = Time; Default Time Chart Variable = Pressure; CHART SERIES:S; "
                    "Time Chart Location = Probe; Time Chart Expression = length()@Line; END");
    const auto exported = [&] {
        run("> export chart, chart name=C, overwrite=on, filename=" + folder + "chart.csv\n");
        return YOLStream(folder + "chart.csv").getFileAsString();
    };
    const std::string before = exported();
    // A file with nothing but headings would stay the same too, so it must have rows.
    EXPECT_GT(std::ranges::count(before, '\n'), 7);
    run("> turbo uninit\n");
    EXPECT_EQ(exported(), before);
    EXPECT_TRUE(wasTold("Line: Cannot find turbo variable"));
}

TEST_F(TurboObjects, SayWhatIsWrongAndLeaveTheOthersAlone) {
    initAnnulus();
    make("TURBO SURFACE:Good", "Span = 0.5");
    const std::string across = "Option = Hub to Shroud;";
    const std::tuple<const char*, std::string, const char*> faults[] = {
        {"TURBO SURFACE", "Span = 1.7", "Span (1.7) must be between 0 and 1."},
        {"TURBO SURFACE", "Surface Type = Sample; Theta Points = 1", "requires at least two points"},
        {"TURBO SURFACE", "Option = Constant Blade Aligned; Surface Type = Sample", "not available for blade aligned"},
        {"TURBO SURFACE", "Surface Bound = Rectangular; Streamwise Min = 3", "greater than the maximum streamwise"},
        {"TURBO LINE", across + "Point Distribution Method = Equal Area; Span Points = 321", "(321) exceeds the"},
        {"TURBO LINE", across + "Turbo Line Mode = Two Points Linear", "too far outside the domain"},
        {"TURBO LINE", "Line Bound = End Points; Streamwise Max = 0", "Invalid bounds specified"},
        {"TURBO LINE", "Theta = 400 [degree]", "Theta (400) must be between 0 and 360."},
    };
    for (const auto& [type, parameters, message] : faults) {
        // A fault may be thrown by make() or only be put in a list. With the caught message added
        // to the errors, wasTold() finds either kind.
        try {
            make(std::string(type) + ":Bad", parameters);
        } catch (const Error& error) {
            errors.push_back(error.getMessage());
        }
        EXPECT_TRUE(wasTold(message)) << parameters;
        EXPECT_FALSE(GeometricZAQObject::find("Bad")->hasGeometry());
        run("> delete Bad\n");
    }
    // Asked after the eight faults, so that damage done by one of them to another object would
    // show.
    EXPECT_NEAR(evaluate("area()@Good"), pi / 2, 0.005);
}

// The velocity is 10 m/s everywhere, and turns from vertex to vertex.
TEST_F(TurboObjects, HaveOneColourWhereTheVariableIsConstant) {
    loadMachine("impeller", resultswriter::writeImpeller);
    for (const std::string range : {"Global", "Local"}) {
        make("PLANE:Cut",
             "Option = XY Plane; Z = 0.02 [m]; Colour Mode = Variable; Colour Variable = Velocity; Range = " + range);
        // Lengths worked out from components that turn can differ in their last digits. The range
        // still has to be a single value, so its ends are compared exactly and only the 10 has a
        // tolerance.
        const auto [min, max] = GeometricZAQObject::find("/PLANE:Cut")->getColourVariableRange();
        EXPECT_EQ(min, max) << range;
        EXPECT_NEAR(min, 10, 1e-4);
    }
}

} // namespace
} // namespace yol
