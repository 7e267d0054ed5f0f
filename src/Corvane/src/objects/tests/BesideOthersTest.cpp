/*
 * Checks that results loaded side by side don't disturb each other. Most tests write small CGNS
 * boxes, append them as further cases, make locations with command text and then evaluate
 * functions on one case at a time, comparing them with numbers worked out by hand or measured
 * while a case was alone. Cases are loaded, stepped and unloaded in a set order, since what a
 * location looks like after each of these steps is the point. The fixture's lists of warnings and
 * errors gather what the user would read.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/Utilities/StringUtilities.h"

using namespace yol;
using namespace yol::cgnsNodes;

namespace {

// A box of cubes of 1 m^3. At the n-th of its timesteps, after n seconds, the pressure is n times as high.
class BesideOthers : public EngineFixture {
  protected:
    // The file name becomes the name of the case: "narrow" is "Case narrow" in commands and
    // "CASE:narrow" in expressions. Appending keeps the cases that are already loaded. The cells
    // are cubes of 1 m, so {4, 2, 2} reaches from 0 to 4 in X.
    void loadBox(const std::string& name, const BlockGrid::Index& cells, double pressure, int timesteps = 3) {
        const std::string path = folder + name + ".cgns";
        Nodes parts = BlockGrid{.blocks = {1, 1, 1},
                                .cells = cells,
                                .pressure = [=](double x, double y, double z) { return pressure * (1 + x + y * z); },
                                .steps = timesteps}
                          .makeZones();
        // Only a run of three steps gets times. The tests pass 1 for a steady case, which has
        // none.
        if (timesteps == 3)
            parts.push_back({"Times", "BaseIterativeData_t", Ints{3}, {array("TimeValues", Reals{1, 2, 3})}});
        writeFile(path, {base("Base", 3, parts)});
        run("> load filename=" + path + ", multifile=append\n");
    }
    // Puts together expressions such as "ave(X)@CASE:first.Carried", which measure only the part
    // of a place that lies in that case.
    static double inCase(const std::string& function, const std::string& caseName, const std::string& place) {
        return evaluate(function + "@CASE:" + caseName + "." + place);
    }
    static void goTo(int timestep, const std::string& caseName) {
        run("> load timestep=" + std::to_string(timestep) + ", case=Case " + caseName + "\n");
    }
};

} // namespace

// What a location takes from results, such as their extents or ranges, it takes from each case for itself.
TEST_F(BesideOthers, LocationsStayWhereTheyAre) {
    // Each row is one location and the function that measures it. The planes have bounds or
    // samples, which depend on the extents of the results, and the last rows have formulas with
    // maxVal(X)@High X: 0.3 times that is 1.2 in the narrow box, which ends at 4, but 1.5 in the
    // wide one, which ends at 5.
    const std::string bound = "  Plane Bound = Rectangular\n  Direction 1 Bound = 2\n  Direction 2 Bound = 1\n";
    const struct {
        std::string type, parameters, function;
    } locations[] = {
        {"PLANE", "  X = 1.2\n" + bound, "ave(Y)"},
        {"PLANE", "  X = 1.2\n  Plane Bound = Circular\n  Bound Radius = 1\n", "ave(Z)"},
        {"PLANE", "  X = 1.2\n  Plane Type = Sample\n  Direction 1 Points = 20\n  Direction 2 Points = 20\n", "area()"},
        {"PLANE", "  X = 1.2\n  Plane Type = Sample\n" + bound, "areaAve(Pressure)"},
        {"VORTEX CORE REGION", "  Method Name = Pressure\n  Fractional Value = 0.2\n", "areaAve(Pressure)"},
        {"ISOSURFACE", "  Variable = X\n  Value = 0.3 * maxVal(X)@High X\n", "areaAve(X)"},
        {"POINT", "  Point = 0.3 * maxVal(X)@High X, 1, 1\n", "probe(X)"},
        {"VOLUME", "  Option = Sphere\n  Point = 1, 1, 1\n  Radius = 0.5 * maxVal(X)@High X\n", "volume()"},
    };
    loadBox("narrow", {4, 4, 4}, 100);
    std::string texts;
    Names names;
    for (const auto& [type, parameters, function] : locations) {
        // The name is made before it is added, so the names run from L0 and each has the index of
        // its row in locations.
        names.push_back("L" + std::to_string(names.size()));
        texts += type + ": " + names.back() + "\n" + parameters + "END\n";
    }
    run(texts);
    const auto measure = [&](const std::string& caseName) {
        std::vector<double> numbers;
        for (size_t i = 0; i < names.size(); ++i)
            numbers.push_back(inCase(locations[i].function, caseName, names[i]));
        return numbers;
    };
    // Taken while the narrow case is alone, as the measure for what it must still give with the
    // wide one beside it.
    const std::vector<double> before = measure("narrow");
    loadBox("wide", {5, 6, 8}, 700);
    const std::vector<double> beside = measure("narrow"), ofWide = measure("wide");
    run("> unload case=Case narrow\n");
    // The wide case was never alone before, so its reference comes last, after the other one has
    // gone.
    const std::vector<double> alone = measure("wide");
    for (size_t i = 0; i < names.size(); ++i) {
        const std::string text = locations[i].type + "\n" + locations[i].parameters;
        EXPECT_NEAR(beside[i], before[i], 1e-5 * std::abs(before[i])) << text;
        EXPECT_NEAR(ofWide[i], alone[i], 1e-5 * std::abs(alone[i])) << text;
        // Without this the test would prove little: if both cases gave the same number, a location
        // that took its extents from the wrong case would pass unnoticed.
        EXPECT_GT(std::abs(ofWide[i] - beside[i]), 0.01 * std::abs(beside[i])) << text;
    }
}

TEST_F(BesideOthers, PlacesGoByTheTimeOfTheirOwnCase) {
    // Carried, Moved and Offset all stand at X = Time, as Low X lies at 0. Led instead takes its
    // place from the pressure, which grows with the timestep.
    loadBox("first", {4, 2, 2}, 100);
    run("PLANE: Carried\n  X = 1 [m s^-1] * Time\nEND\n"
        "PLANE: Led\n  X = 0.01 [m Pa^-1] * minVal(Pressure)@Low X\nEND\n"
        "USER SURFACE: Moved\n  Option = Transformed Surface\n  Surface Name = Low X\n  Apply Translation = On\n"
        "  Translation Vector = 1 [m s^-1] * Time, 0, 0\nEND\n"
        "USER SURFACE: Offset\n  Option = Offset From Surface\n  Surface Name = Low X\n  Offset Type = Translational\n"
        "  Offset Direction = 1, 0, 0\n  Offset Distance = 1 [m s^-1] * Time\nEND\n");
    loadBox("second", {4, 2, 2}, 50);
    // The first case is once behind and once ahead of the second, so neither the later time nor
    // the one set last can serve for both.
    for (const auto& [first, second] : {std::pair(1, 3), {2, 1}}) {
        goTo(first, "first");
        goTo(second, "second");
        for (const char* place : {"Carried", "Moved", "Offset"}) {
            EXPECT_NEAR(inCase("ave(X)", "first", place), first, 1e-5) << place;
            EXPECT_NEAR(inCase("ave(X)", "second", place), second, 1e-5) << place;
        }
        // The base pressures are 100 and 50 and grow with the timestep, so the ratio of the places
        // is 2 * first / second: 2/3 for steps 1 and 3, and 4 for steps 2 and 1. Comparing the two
        // spares knowing the smallest pressure itself.
        EXPECT_NEAR(inCase("ave(X)", "first", "Led"), 2 * inCase("ave(X)", "second", "Led") * first / second, 1e-4);
    }
}

// A line and a surface have no formula themselves, and no case of their own.
TEST_F(BesideOthers, WhatAPlaneCutsStaysWithIt) {
    // The plane is made while only the short box is there, at 0.5 * 4 = 2. It has to stay at 2 in
    // the long box as well, although half of that one's length would be 3, and the line and the
    // volume have to stay with it.
    loadBox("short", {4, 2, 2}, 100, 1);
    run("PLANE: Middle\n  X = 0.5 * maxVal(X)@High X\nEND\n"
        "POLYLINE: Around\n  Option = Boundary Intersection\n  Boundary List = Low Y\n  Location = Middle\nEND\n"
        "VOLUME: Before\n  Option = From Surface\n  Location List = Middle\nEND\n");
    const double volume = inCase("volume()", "short", "Before");
    loadBox("long", {6, 2, 2}, 100, 1);
    for (const char* caseName : {"short", "long"})
        for (const char* place : {"Middle", "Around"})
            EXPECT_NEAR(inCase("ave(X)", caseName, place), 2, 1e-5) << caseName << place;
    EXPECT_NEAR(inCase("volume()", "short", "Before"), volume, 1e-5);
}

// Wherever the user has made them, and whichever case goes. A steady case keeps the place that their own case gives it.
TEST_F(BesideOthers, PlacesInRunsGoByTheseBesideASteadyCase) {
    // The planes and isosurfaces are both checked, as one goes by the time and the other by the
    // extent of the case.
    const auto expectPlaces = [](const std::string& caseName, double carried, double middle) {
        EXPECT_NEAR(inCase("ave(X)", caseName, "Carried"), carried, 1e-5) << caseName;
        EXPECT_NEAR(inCase("ave(X)", caseName, "Middle"), middle, 1e-5) << caseName;
    };
    loadBox("first", {4, 2, 2}, 100);
    loadBox("second", {6, 2, 2}, 100);
    loadBox("steady", {2, 2, 2}, 100, 1);
    run("PLANE: Carried\n  X = 0.5 [m] + 0.5 [m s^-1] * Time\nEND\n"
        "ISOSURFACE: Middle\n  Variable = X\n  Value = 0.5 * maxVal(X)@High X\nEND\n"
        "PLANE: Only There\n  X = 0.5 [m] + 0.5 [m s^-1] * Time\n"
        "  Domain List = /DATA READER/CASE:Case second/DOMAIN:Block 1\nEND\n");
    goTo(3, "first");
    goTo(2, "second");
    // At step 3 the first case has Carried at 0.5 + 0.5 * 3 = 2, and at step 2 the second has it
    // at 0.5 + 0.5 * 2 = 1.5. Middle is at half of each length, 4 and 6.
    expectPlaces("first", 2, 2);
    expectPlaces("second", 1.5, 3);
    // Without times of its own, the steady case counts as being at time 0, which leaves 0.5 for
    // Carried. Its length of 2 puts Middle at 1.
    expectPlaces("steady", 0.5, 1);
    EXPECT_NEAR(inCase("ave(X)", "second", "Only There"), 1.5, 1e-5);
    // The case loaded first goes, and the places in the others must not move for that.
    run("> unload case=Case first\n");
    expectPlaces("second", 1.5, 3);
    expectPlaces("steady", 0.5, 1);
}

TEST_F(BesideOthers, WhatStandsOnSeveralWallsKeepsThoseThatAreLeft) {
    // Outlet belongs to the duct and High X to the box, so each list of locations below spans two
    // cases.
    load("duct.res", resultswriter::writeDuct);
    loadBox("box", {2, 2, 2}, 100, 1);
    run("PLANE: Cut\n  Option = XY Plane\n  Z = 0.5\nEND\n"
        "ISO CLIP: Clip\n  Location List = Outlet, High X\n"
        "  ISO CLIP LIMITER: Limit\n    Variable = Y\n    Value = 1\n  END\nEND\n"
        "POLYLINE: Line\n  Option = Boundary Intersection\n  Boundary List = Outlet, High X\n  Location = Cut\nEND\n");
    for (const bool isAlone : {false, true}) {
        if (isAlone)
            run("> unload case=Case duct\n");
        // High X measures 2 by 2, and the limit at Y = 1 leaves half of that, 2. The line in which
        // Cut crosses it at Z = 0.5 is 2 long.
        EXPECT_NEAR(inCase("area()", "box", "Clip"), 2, 1e-5) << isAlone;
        EXPECT_NEAR(inCase("length()", "box", "Line"), 2, 1e-5) << isAlone;
        // The missing wall is to be told once the duct has gone, and not while it is still there.
        // The warnings are joined, so it doesn't matter at which place the message stands.
        EXPECT_EQ(StringUtilities::vectorToString(warnings, "\n").find("Clip leaves out 'Outlet'") != std::string::npos,
                  isAlone);
    }
    // With no wall left at all there is nothing to build on, so this is an error and no longer a
    // warning.
    EXPECT_THROW(run("ISO CLIP: Clip\n  Location List = Outlet\nEND\n"), data::notFound);
}

// What a case lacks is no news, but why a place that could be there isn't.
TEST_F(BesideOthers, APlaceThatFailsInOneCaseTellsWhy) {
    load("duct.res", resultswriter::writeDuct);
    loadBox("small", {2, 2, 2}, 100, 1);
    loadBox("large", {4, 4, 4}, 100, 1);
    // Only the duct has a velocity. That the two boxes lack it must not cause a warning.
    run("VOLUME: Fast\n  Option = Isovolume\n  Variable = Velocity u\n  Value 1 = 1\n"
        "  Isovolume Intersection Mode = Above Value\nEND\n");
    EXPECT_GT(inCase("volume()", "duct", "Fast"), 0);
    EXPECT_TRUE(warnings.empty()) << warnings[0];
    run("POINT: Node\n  Option = Node Number\n  Node Number = 100\n  Domain List = /DATA READER/CASE:Case "
        "small/DOMAIN:Block 1, /DATA READER/CASE:Case large/DOMAIN:Block 1\nEND\n");
    // The small box has 3 * 3 * 3 = 27 nodes and the large one 5 * 5 * 5 = 125, so only the latter
    // has a node 100.
    EXPECT_EQ(inCase("count()", "large", "Node"), 1);
    EXPECT_EQ(warnings, Names{"In 'Case small', Node: there is no node 100."});
}

// Nothing passes a wall, but that isn't all of the flow.
TEST_F(BesideOthers, AGroupHasNoFlowWhereAPartOfItHasNone) {
    load("duct.res", resultswriter::writeDuct);
    loadBox("box", {2, 2, 2}, 100, 1); // without a density
    run("PLANE: Cut\n  X = 1\nEND\n"
        "SURFACE GROUP: Both\n  Location List = Cut, High X\nEND\n");
    // The wall needs no density for its answer, so the result is 0 without any warning.
    EXPECT_EQ(inCase("massFlow()", "box", "High X"), 0);
    EXPECT_TRUE(warnings.empty()) << warnings[0];
    // The group adds the plane, whose flow can't be known here. Counting just the wall's 0 would
    // look like a real result.
    EXPECT_EQ(inCase("massFlow()", "box", "Both"), UNDEFINED);
    ASSERT_FALSE(warnings.empty());
    EXPECT_EQ(warnings.back(), "'massFlow' needs variables that the results don't have: Density, Velocity.");
}

// One solver writes the heat flux as a number, which may be negative, the other one as a vector.
TEST_F(BesideOthers, ANumberAndAVectorMayHaveOneName) {
    const auto loadFlux = [&](const std::string& name, const Nodes& flux) {
        // The grid has eight cells in its one block, as the arrays of eight values below require.
        Nodes blocks = BlockGrid{.blocks = {1, 1, 1}}.makeZones();
        Nodes& values = std::ranges::find(blocks[0].children, "Values 1", &Node::name)->children;
        values.insert(values.end(), flux.begin(), flux.end());
        writeFile(folder + name + ".cgns", {base("Base", 3, blocks)});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    const auto fill = [](const char* name, double value) { return array(name, Reals(8, value)); };
    // Both orders of loading are tried, since the case that comes first could settle for both
    // whether the name means a number or a vector.
    for (const std::string first : {"number", "vector"}) {
        for (const std::string& name : {first, std::string(first == "number" ? "vector" : "number")})
            loadFlux(name, name == "number"
                               ? Nodes{fill("HeatFlux", -100)}
                               : Nodes{fill("HeatFluxX", 0), fill("HeatFluxY", 30), fill("HeatFluxZ", 40)});
        // The second form sends the variable through an expression, which has to keep the two
        // kinds apart as well.
        for (const std::string flux : {"HeatFlux", "2 * HeatFlux / 2"}) {
            // The number must keep its sign. The vector (0, 30, 40) counts by its length, the root
            // of 900 + 1600, which is 50.
            EXPECT_NEAR(evaluate("areaAve(" + flux + ")@CASE:number.High X"), -100, 1e-3) << first << flux;
            EXPECT_NEAR(evaluate("areaAve(" + flux + ")@CASE:vector.High X"), 50, 1e-3) << first << flux;
        }
        EXPECT_NEAR(evaluate("areaAve(HeatFlux Y)@CASE:vector.High X"), 30, 1e-3) << first;
        run("> close\n");
    }
}

// The first of two blocks alone has temperatures.
TEST_F(BesideOthers, FunctionsTellWhichDomainsLackAVariable) {
    // Each block is 2 m long, wide and high, and the two stand side by side along X. High X is
    // therefore the end of Block 2, which gets no temperature.
    Nodes blocks = BlockGrid{.blocks = {2, 1, 1}}.makeZones();
    const auto values = std::ranges::find(blocks[0].children, "Values 1", &Node::name);
    ASSERT_NE(values, blocks[0].children.end());
    values->children.push_back(array("Temperature", Reals(8, 300)));
    writeFile(folder + "half.cgns", {base("Base", 3, blocks)});
    run("> load filename=" + folder + "half.cgns\nPLANE: Along\n  Option = XY Plane\n  Z = 1\nEND\n");
    // Along cuts both blocks with 4 * 2 = 8 m^2. Only the 4 m^2 in the first have a temperature,
    // which gives 300 * 4 = 1200 and a warning about the rest. On High X no value is left, so the
    // result is undefined.
    const struct {
        const char* expression;
        double result;
        Names told;
    } cases[] = {{"area()@Along", 8, {}},
                 {"areaInt(Temperature)@Along",
                  1200,
                  {"'Temperature' has no values in 'Block 2': 'areaInt' leaves that out of 'Along'."}},
                 {"areaInt(Temperature)@High X",
                  UNDEFINED,
                  {"'Temperature' has no values on 'High X', which 'areaInt' needs."}}};
    for (const auto& [expression, result, told] : cases) {
        warnings.clear();
        EXPECT_NEAR(evaluate(expression), result, 1e-3) << expression;
        EXPECT_EQ(warnings, told) << expression;
    }
}

TEST_F(BesideOthers, AnEmptyVolumeTellsTheRangeOfTheTimestepShown) {
    loadBox("box", {2, 2, 2}, 100);
    // The range has to be that of step 1. Over all steps it would go up to 3 * 475 = 1425, and
    // 1000 would lie inside it.
    goTo(1, "box");
    warnings.clear();
    run("VOLUME: High\n  Option = Isovolume\n  Variable = Pressure\n  Isovolume Intersection Mode = Above Value\n"
        "  Value 1 = 1000\nEND\n");
    ASSERT_EQ(warnings.size(), 1u);
    // The values belong to the centres of the cells. The lowest is at (0.5, 0.5, 0.5), 100 * (1 +
    // 0.5 + 0.25) = 175, and the highest at (1.5, 1.5, 1.5), 100 * (1 + 1.5 + 2.25) = 475.
    EXPECT_TRUE(warnings[0].find("lies between 175 [Pa] and 475 [Pa]") != std::string::npos) << warnings[0];
}

// Water over air. Each solver has other variables for that, and calls them otherwise.
TEST_F(BesideOthers, FluidsFlowAndPressByWhatTheirOwnCaseTells) {
    const Names oneVelocity = {"Velocity"}, ofEach = {"Water.Velocity", "Air.Velocity"};
    // The velocities and the share are given by name, so that two tanks with the same physics can
    // differ in what their files call it. A prefix such as "Water." makes a field that of one
    // fluid.
    const auto loadTank = [&](const std::string& name, const Names& velocities, const std::string& share) {
        constexpr int cells = 2 * 2 * 2;
        Nodes zones = BlockGrid{.blocks = {1, 1, 1}}.makeZones();
        const auto values = std::ranges::find(zones[0].children, "Values 1", &Node::name);
        const auto add = [&](const std::string& field, double value) {
            values->children.push_back(array(field, Reals(cells, value)));
        };
        // All velocities get the same value of 2 along X, so a tank with one common velocity and
        // one with a velocity for each fluid carry the same flow.
        for (const std::string& velocity : velocities)
            for (const auto& [axis, speed] : {std::pair("X", 2), {"Y", 0}, {"Z", 0}})
                add(velocity + axis, speed);
        for (const auto& [fluid, density, part] : {std::tuple("Water.", 1000., 0.75), {"Air.", 1.2, 0.25}}) {
            add(fluid + std::string("Density"), density);
            add(fluid + share, part);
        }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    const Names functions = {"Water.massFlow()", "Air.massFlow()", "Water.massFlowAve(Pressure)", "Water.force_x()",
                             "force_x()"};
    const struct {
        const char* label;
        Names own, others;
        std::string share, shareOfOthers;
    } pairs[] = {
        {"one velocity beside two", oneVelocity, ofEach, "VolumeFraction", "VolumeFraction"},
        {"two velocities beside one", ofEach, oneVelocity, "VolumeFraction", "VolumeFraction"},
        {"shares by another name", ofEach, ofEach, "VolumeFraction", "Volume Fraction"},
    };
    // The plane is made before any case is there and outlives each pair, so every round finds it
    // again in newly loaded results.
    run("PLANE:Cut\n  Option = YZ Plane\n  X = 0.9\nEND\n");
    for (const auto& [label, own, others, share, shareOfOthers] : pairs) {
        SCOPED_TRACE(label);
        loadTank("own", own, share);
        std::vector<double> alone;
        for (const std::string& function : functions)
            alone.push_back(inCase(function, "own", "Cut"));
        // Share, density, speed and the 2 by 2 area of the cut give 0.75 * 1000 * 2 * 4 = 6000,
        // with the sign that a flow along X has through this plane. A firm number here keeps the
        // comparison below from passing on two equally wrong results.
        EXPECT_NEAR(alone[0], -0.75 * 1000 * 2 * 4, 1e-2);
        loadTank("others", others, shareOfOthers);
        // The other tank is now loaded too, and its names for velocities or shares must not change
        // what is found in the first.
        for (size_t i = 0; i < functions.size(); ++i)
            EXPECT_NEAR(inCase(functions[i], "own", "Cut"), alone[i], 1e-6 * std::abs(alone[i])) << functions[i];
        // Both go, because the next round loads files under the same names and needs the first one
        // to be alone again.
        run("> unload case=Case own\n> unload case=Case others\n");
    }
    EXPECT_EQ(errors, Names());
}
