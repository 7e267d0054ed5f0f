/*
 * Writes small CGNS files whose geometry and fields are simple enough to work out results by hand,
 * loads them through the engine and compares what comes out with those numbers. A test hands load
 * a writer, or writes the files itself, then sends further commands as text through run and reads
 * results back as object values, fields, volumes or evaluated expressions. Messages gather in the
 * errors and warnings lists, so a check on these covers what ran before it in the same test. Where
 * a writer depends on flags, they must be set before load is called, because they decide what goes
 * into the file.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "io/samples/CgnsDuct.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlocks.h"
#include "yol/DataInterfaceCGNS/tests/CgnsPolyhedra.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"

#include <sys/stat.h>

using namespace yol;

namespace {

class CgnsLoad : public EngineFixture {
  protected:
    // Has the signature that load takes for its writers. The number is of no use for these files,
    // which are the same whatever it is.
    static std::string write(const std::string& path, int64_t) {
        writeCgnsDuct(path);
        return {};
    }
};

} // namespace

// The same answers as from the solver's own files, at each timestep.
TEST_F(CgnsLoad, GivesMeshAndValues) {
    load("duct.cgns", write);
    // The streamed errors.front() is evaluated only when the check fails, so it is not reached
    // with an empty list.
    EXPECT_TRUE(errors.empty()) << errors.front();
    const std::string block = "/DATA READER/CASE:Case duct/DOMAIN:Block",
                      cells = "/DATA READER/CASE:Case duct/DOMAIN:Cells";
    EXPECT_EQ(value("/DATA READER/CASE:Case duct", "Timestep List"), "10, 20, 30");
    EXPECT_FLOAT_EQ(volume(block), 2);
    EXPECT_FLOAT_EQ(volume(cells), 3);
    double time = 1;
    // The time that belongs to a step is kept beside the loop: -1 is compared at time 1, step 10
    // at 0 and step 20 at 0.5. So -1 has to give the end of the run, not its first step.
    for (const char* step : {"-1", "10", "20"}) {
        run("> load filename=" + folder + "duct.cgns, timestep=" + step + "\n");
        for (const std::string& domain : {block, cells}) {
            const std::vector<float> pressure = scalar("Pressure", domain);
            const Geometry* mesh = store.getGeometry(domain);
            // Stops the test on a mismatch, as the loop below uses one index for both arrays.
            ASSERT_EQ(pressure.size(), mesh->getVertices().size());
            // The expected pressure is computed from x and time alone, with y and z set to zero.
            // It therefore holds for both domains, whatever the order of their vertices.
            for (size_t i = 0; i < pressure.size(); ++i)
                EXPECT_FLOAT_EQ(pressure[i], float(CgnsDuct::pressure({mesh->getVertices()[i].x(), 0, 0}, time)));
        }
        time = time == 1 ? 0 : 0.5;
    }
}

// Whoever has looked at which of its timesteps: a state that is read again has the same colours.
TEST_F(CgnsLoad, RangesGoOverTheWholeRun) {
    // The three rounds build on each other: a first load, then another timestep, then a forced
    // reload at a third. The limits 100 and 141 belong to the run as a whole, so they must not
    // shrink to those of the step just read.
    for (const char* options : {"", ", timestep=20", ", timestep=10, force_reload=true"}) {
        load("duct.cgns", write, options);
        EXPECT_NEAR(Quantity(value("/SCALAR VARIABLE:Pressure", "VarMin")).getVal(), 100, 1e-4) << options;
        EXPECT_NEAR(Quantity(value("/SCALAR VARIABLE:Pressure", "VarMax")).getVal(), 141, 1e-4) << options;
    }
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// So do those of formulas, unless these need more than the file has for another timestep.
TEST_F(CgnsLoad, RangesOfFormulasGoOverTheWholeRun) {
    load("duct.cgns", write);
    const auto formula = [](const std::string& name, const std::string& text) {
        return "USER SCALAR VARIABLE:" + name + "\n  Expression = " + text + "\n  Calculate Global Range = On\nEND\n";
    };
    // Sets a named expression that the formula Rise refers to, so that a later call can change the
    // results of formulas without touching their own text.
    const auto set = [](const std::string& least) {
        return "LIBRARY:\n WYL:\n  EXPRESSIONS:\n   Least = " + least + "\n  END\n END\nEND\n";
    };
    // Rounds both limits to whole numbers, so that the pairs can be compared exactly in spite of
    // small floating-point errors.
    const auto range = [](const std::string& name) {
        const std::string object = "/USER SCALAR VARIABLE:" + name;
        return std::pair(std::round(Quantity(value(object, "VarMin")).getVal()),
                         std::round(Quantity(value(object, "VarMax")).getVal()));
    };
    // The formulas form a chain: Twice uses Rise, and Rise uses Least. With pressures from 100 to
    // 141 and Least at 100, Rise goes from 0 to 41 and Twice from 0 to 82.
    run(set("100 [Pa]") + formula("Rise", "Pressure - Least") + formula("Twice", "2 * Rise") +
        formula("Later", "Pressure * Time / 1 [s]") +
        formula("Of Cells", "Pressure * Cell Number")); // at vertices, and in elements
    // Collects the range of Later for each step. A range over the whole run would be the same pair
    // three times and leave one entry in the set; three entries show that it follows the loaded
    // timestep.
    std::set<std::pair<double, double>> ofTime;
    for (const char* step : {"10", "20", "30"}) {
        run("> load timestep=" + std::string(step) + "\n");
        EXPECT_EQ(range("Rise"), std::pair(0., 41.)) << step;
        EXPECT_EQ(range("Twice"), std::pair(0., 82.)) << step;
        EXPECT_EQ(range("Of Cells"), std::pair(125., 1224.)) << step;
        ofTime.insert(range("Later"));
    }
    EXPECT_EQ(ofTime.size(), 3u);
    // Nothing is loaded after this change, so the new range has to come through the chain of
    // formulas: 2 * (100 - 90) = 20 and 2 * (141 - 90) = 102.
    run(set("90 [Pa]"));
    EXPECT_EQ(range("Twice"), std::pair(20., 102.));
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// As running solvers do it: new values must not come together with old ones. And a link may lead to what never answers.
TEST_F(CgnsLoad, AFileThatIsWrittenAnewIsRefusedUntilItIsLoadedAgain) {
    const auto writeGrid = [](const std::string& path, int64_t) {
        cgnsNodes::Nodes zones = cgnsNodes::BlockGrid{.blocks = {1, 1, 1}, .cells = {9, 9, 9}}.makeZones();
        // Adds a solution that is a link to another file. Its target is the named pipe made below,
        // and opening a pipe for reading normally waits until someone writes to it, so a loader
        // that simply followed the link would hang.
        zones[0].children.push_back(
            {.name = "Elsewhere", .label = "FlowSolution_t", .data = "/Base", .linkedFile = "pipe"});
        cgnsNodes::writeFile(path, {cgnsNodes::base("Base", 3, zones)});
        return std::string();
    };
    ASSERT_EQ(mkfifo((folder + "pipe").c_str(), 0600), 0);
    load("grid.cgns", writeGrid);
    // The link costs a warning that names the node and its target, while the rest of the file
    // still loads. The test stops here on another count, as the next line reads the first warning.
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("Elsewhere (pipe)"), std::string::npos) << warnings[0];
    const std::string domain = ObjectDB::instance()->getAllObjectPathsByType("DOMAIN").at(0);
    // Writes the same content over the file after it was loaded but before the test has asked for
    // the pressure. Even equal values are to be refused, since the reader can't know that they
    // belong to the mesh it already holds.
    writeGrid(folder + "grid.cgns", 0);
    EXPECT_TRUE(scalar("Pressure", domain).empty());
    ASSERT_FALSE(errors.empty());
    EXPECT_NE(errors[0].find("has changed since it was opened"), std::string::npos) << errors[0];
    run("> load filename=" + folder + "grid.cgns, force_reload=true\n");
    // Nine cells along each side make ten vertices, hence 10 * 10 * 10 = 1000 values once the file
    // has been loaded again.
    EXPECT_EQ(scalar("Pressure", domain).size(), 1000u);
}

// A file may tell what an observer at rest sees, or what turns with the rotor: there the flow goes straight on, at 5
// m/s. The second block stands still, and has its values at the vertices.
TEST_F(CgnsLoad, RotorsShowTheFlowInBothFrames) {
    // Static variables can be used in a lambda without being captured, which lets the writer see
    // the current settings although its parameters have no place for them.
    static bool isRelative;
    static bool hasTotals;
    hasTotals = true;
    const auto writeRotor = [](const std::string& path, int64_t) {
        using namespace cgnsNodes;
        Nodes zones =
            BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .hasVelocity = true, .finished = {2}}.makeZones();
        Reals u, v;
        // Cells count fastest along x, then y, then z, with centres half a metre in. The rotor
        // turns at -10 about the axis through x = 1, so its own motion is (10 * y, -10 * (x - 1)).
        // That is what an observer at rest sees of a flow going straight on; seen from the rotor
        // both components are zero.
        for (int cell = 0; cell < 27; ++cell) {
            u.push_back(isRelative ? 0 : 10 * (cell / 3 % 3 + 0.5));
            v.push_back(isRelative ? 0 : -10 * (cell % 3 + 0.5 - 1));
        }
        const std::string prefix = isRelative ? "Rotating" : "", name = prefix + "Velocity";
        zones[0].children.push_back(
            {"Turning",
             "RotatingCoordinates_t",
             {},
             {array("RotationCenter", Reals{1, 0, 0}), array("RotationRateVector", Reals{0, 0, -10})}});
        // Replaces the whole solution of the first block by 27 values per field, one for each
        // cell. The prefix moves velocity, total pressure and Mach number to the frame of the
        // file, whereas the enthalpy keeps its plain name in both.
        for (Node& part : zones[0].children)
            if (part.label == "FlowSolution_t")
                part.children = {location("CellCenter"),
                                 array(name + "X", u),
                                 array(name + "Y", v),
                                 array(name + "Z", Reals(27, 5)),
                                 array("Pressure", Reals(27, 100)),
                                 array("Density", Reals(27, 2)),
                                 array(prefix + "PressureStagnation", Reals(27, 500)),
                                 array("EnthalpyStagnation", Reals(27, 1000)),
                                 array(prefix + "Mach", Reals(27, 0.5))};
        for (Node& part : zones[1].children)
            if (part.label == "FlowSolution_t") {
                // Here the fields of the grid stay and two are added, with 4 * 4 * 4 = 64 values
                // for the vertices of 3 * 3 * 3 cells.
                part.children.push_back(array(prefix + "PressureStagnation", Reals(64, 700)));
                part.children.push_back(array(prefix + "Mach", Reals(64, 0.7)));
            }
        // Matches the end of the name, so that the total pressure goes from both blocks with or
        // without the prefix.
        for (Node& zone : zones)
            for (Node& part : zone.children)
                std::erase_if(part.children, [](const Node& field) {
                    return !hasTotals && field.name.ends_with("PressureStagnation");
                });
        for (Node& zone : zones)
            for (Node& part : zone.children)
                for (Node& end : part.children)
                    if (end.label == "BC_t")
                        end.data = "BCFarfield";
        writeFile(path, {base("Base", 3, zones)});
        return std::string();
    };
    for (const bool isToldInRotor : {false, true}) {
        isRelative = isToldInRotor;
        SCOPED_TRACE(isRelative);
        // The checks below use short names such as Block 1 without a case, hence the multifile=new
        // in each round.
        load(isRelative ? "relative.cgns" : "absolute.cgns", writeRotor, ", multifile=new");
        EXPECT_EQ(value("/LIBRARY/WYL/EXPRESSIONS", "Angular Velocity"), "-10 [radian s^-1]");
        run("PLANE:Cut\n  X = 1.5 [m]\nEND\n");
        // Velocity without a suffix is the one seen from the rotor, where just the 5 m/s along the
        // axis remain.
        EXPECT_NEAR(evaluate("areaAve(Velocity)@Cut"), 5, 1e-4) << "also at the vertices";
        EXPECT_NEAR(evaluate("volumeAve(Velocity w)@Block 1"), 5, 1e-4);
        // The mean of 10 * y over centres 0.5, 1.5 and 2.5 is 15, and that of -10 * (x - 1) is -5.
        // Both must come out whichever velocity the file holds.
        EXPECT_NEAR(evaluate("volumeAve(Velocity in Stn Frame u)@Block 1"), 15, 1e-4);
        EXPECT_NEAR(evaluate("volumeAve(Velocity in Stn Frame v)@Block 1"), -5, 1e-4);
        EXPECT_LT(evaluate("maxVal(abs(Velocity in Stn Frame u - Velocity u))@Block 2"), 1e-6);
        // The comparison above would also pass if both velocities were zero, so this makes sure
        // that the block has real values.
        EXPECT_GT(evaluate("minVal(Velocity u)@Block 2"), 100);
        // Splits the names by what the file tells and what must be derived. A file in the frame at
        // rest tells the values with the suffix, and those without it are the other ones.
        const std::string still = " in Stn Frame", told = isRelative ? "" : still, other = isRelative ? still : "";
        EXPECT_NEAR(evaluate("volumeAve(Total Pressure" + told + ")@Block 1"), 500, 1e-3);
        // The total pressure of the other frame is to be the static one plus the dynamic one of
        // that frame, not a copy of the 500 in the file. With density 2 and a speed of 5 in the
        // rotor this is 100 + 2 * 25 / 2 = 125, and taking the dynamic part off again leaves 100.
        EXPECT_NEAR(evaluate("volumeAve(Total Pressure" + other + " - Velocity" + other + "^2 * Density / 2)@Block 1"),
                    100, 1e-3);
        EXPECT_NEAR(evaluate("volumeAve(Mach Number" + told + ")@Block 1"), 0.5, 1e-6);
        // The Mach number is not carried over to the other frame: asking for it there gives no
        // values in the first block.
        EXPECT_TRUE(
            scalar("Mach Number" + other, ObjectDB::instance()->getAllObjectPathsByType("DOMAIN").at(0)).empty());
        if (!isRelative) {
            // Changing the frame swaps one kinetic energy for the other: 1000 - Vstn^2 / 2 + 5^2 /
            // 2. Adding the part of the frame at rest again gives 1012.5 in every cell, so the
            // mean is easy to state although Vstn varies.
            EXPECT_NEAR(evaluate("volumeAve(Total Enthalpy + Velocity in Stn Frame^2 / 2)@Block 1"), 1000 + 5 * 5 / 2.,
                        1e-3);
        }
        for (const std::string& frame : {std::string(), still}) {
            EXPECT_NEAR(evaluate("volumeAve(Total Pressure" + frame + ")@Block 2"), 700, 1e-3);
            EXPECT_NEAR(evaluate("volumeAve(Mach Number" + frame + ")@Block 2"), 0.7, 1e-6);
        }
    }
    // The flag isRelative is still true from the last round, so this file tells the velocity seen
    // from the rotor. With no total pressure to start from, that of both frames has to be built
    // from static pressure, density and velocity.
    hasTotals = false;
    load("no totals.cgns", writeRotor, ", multifile=new");
    for (const std::string frame : {"", " in Stn Frame"})
        EXPECT_NEAR(evaluate("volumeAve(Total Pressure" + frame + " - Velocity" + frame + "^2 * Density / 2)@Block 1"),
                    100, 1e-3);
    EXPECT_EQ(warnings, Names());
}

// The density in cells and the velocity in nodes, or the other way round.
TEST_F(CgnsLoad, AFlowIsMadeOfValuesInCellsAndNodes) {
    static bool isDenseInCells;
    const auto write = [](const std::string& path, int64_t) {
        using namespace cgnsNodes;
        Nodes zones = BlockGrid{.blocks = {1, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        const auto velocity = [](size_t count) {
            return Nodes{array("VelocityX", Reals(count, 5)), array("VelocityY", Reals(count, 0)),
                         array("VelocityZ", Reals(count, 0))};
        };
        // Puts one quantity in the 27 cells and the other at the 64 nodes, so that mass flow can't
        // be formed without bringing them to a common place.
        Nodes inCells = isDenseInCells ? Nodes{array("Density", Reals(27, 2))} : velocity(27),
              inNodes = isDenseInCells ? velocity(64) : Nodes{array("Density", Reals(64, 2))};
        inCells.push_back(location("CellCenter"));
        // Takes out the solution and boundaries that the grid comes with, as the ones added below
        // would otherwise stand beside them.
        std::erase_if(zones[0].children,
                      [](const Node& part) { return part.label == "FlowSolution_t" || part.label == "ZoneBC_t"; });
        // The range runs from point (1, 1, 1) to (1, 4, 4), which is the side of the block at the
        // lowest first index, with 3 * 3 faces.
        const Node inlet{"Inlet", "BC_t", "BCInflow", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, 1, 4, 4}}}};
        for (const Node& part :
             {solution("Cells", inCells), solution("Nodes", inNodes), Node{"ZoneBC", "ZoneBC_t", {}, {inlet}}})
            zones[0].children.push_back(part);
        writeFile(path, {base("Base", 3, zones)});
        return std::string();
    };
    for (const bool isDense : {true, false}) {
        isDenseInCells = isDense;
        load(isDense ? "dense.cgns" : "fast.cgns", write, ", multifile=new");
        run("PLANE:Cut\n  X = 1.5 [m]\nEND\n");
        // Density 2, speed 5 and an area of 9 m^2 give 90 kg/s. At the plane the sign is dropped,
        // so the check doesn't depend on which way its normal points.
        EXPECT_NEAR(evaluate("massFlow()@Inlet"), 90, 1e-3) << isDense;
        EXPECT_NEAR(std::abs(evaluate("massFlow()@Cut")), 90, 1e-3) << isDense;
    }
    EXPECT_EQ(warnings, Names());
}

// Of a rotor with values in cells, whichever velocity the file tells. The water stands still, or turns with it.
TEST_F(CgnsLoad, WhatStandsStillHasNoSpeedInARotorNorAtItsEdge) {
    static bool turns, isSeenFromRotor;
    const auto writeRotor = [](const std::string& path, int64_t) {
        using namespace cgnsNodes;
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .hasVelocity = true}.makeZones();
        zones[0].children.push_back(
            {"Turning",
             "RotatingCoordinates_t",
             {},
             {array("RotationCenter", Reals{0, 0, 0}), array("RotationRateVector", Reals{0, 0, 10})}});
        for (Node& zone : zones)
            for (Node& part : zone.children)
                if (part.label == "ZoneBC_t" && &zone == &zones[0]) {
                    part.children = {
                        {"Hub", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, 1, 4, 4}}}}};
                } else if (part.label == "FlowSolution_t") {
                    const bool isRotor = &zone == &zones[0], isRelative = isRotor && isSeenFromRotor;
                    // The flags count as 0 or 1, so the rate is that of the water minus that of
                    // the frame: still water seen from the rotor turns at -10, turning water seen
                    // at rest at 10, and the two other cases give 0. The second block always has
                    // zero.
                    const double rate = isRotor ? 10. * (turns - isRelative) : 0;
                    Reals u, v;
                    for (int cell = 0; cell < 27; ++cell) {
                        u.push_back(-rate * (cell / 3 % 3 + 0.5));
                        v.push_back(rate * (cell % 3 + 0.5));
                    }
                    const std::string name = isRelative ? "RotatingVelocity" : "Velocity";
                    part.children = {location("CellCenter"), array(name + "X", u), array(name + "Y", v),
                                     array(name + "Z", Reals(27, 0))};
                }
        writeFile(path, {base("Base", 3, zones)});
        return std::string();
    };
    for (const auto& [file, areTurning, isRelative] : {std::tuple("still.cgns", false, false),
                                                       {"stillFromRotor.cgns", false, true},
                                                       {"turning.cgns", true, false},
                                                       {"turningFromRotor.cgns", true, true}}) {
        SCOPED_TRACE(file);
        turns = areTurning;
        isSeenFromRotor = isRelative;
        load(file, writeRotor, ", multifile=new");
        run("PLANE:Cut\n  Option = XY Plane\n  Z = 1.5 [m]\nEND\n"
            "LINE:Along Hub\n  Point 1 = 0 [m], 0 [m], 1.5 [m]\n  Point 2 = 0 [m], 3 [m], 1.5 [m]\nEND\n");
        // The line lies at x = 0 and ends at y = 3, where turning water moves at 10 * 3 = 30. The
        // nearest cell centre, at 0.5 and 2.5, has about 25.5, so a value merely copied from the
        // cell fails. Still water must give zero over the whole cut, where an error in the
        // conversion at the edge would show.
        if (turns)
            EXPECT_NEAR(evaluate("maxVal(Velocity in Stn Frame)@Along Hub"), 30, 1e-4);
        else
            EXPECT_NEAR(evaluate("maxVal(Velocity in Stn Frame)@Cut"), 0, 1e-4);
    }
}

// Such a run has no velocity in another frame. Beside one with a rotor it is asked for by both names.
TEST_F(CgnsLoad, ARunWithoutARotorHasOneVelocityByBothNames) {
    static bool hasRotor;
    const auto write = [](const std::string& path, int64_t) {
        using namespace cgnsNodes;
        Nodes zones = BlockGrid{.blocks = {1, 1, 1}, .cells = {3, 3, 3}, .hasVelocity = true}.makeZones();
        if (hasRotor)
            zones[0].children.push_back(
                {"Turning",
                 "RotatingCoordinates_t",
                 {},
                 {array("RotationCenter", Reals{0, 0, 0}), array("RotationRateVector", Reals{0, 0, 10})}});
        for (Node& part : zones[0].children)
            if (part.label == "FlowSolution_t")
                part.children = {location("CellCenter"), array("VelocityX", Reals(27, 0)),
                                 array("VelocityY", Reals(27, 0)), array("VelocityZ", Reals(27, 4.5))};
        writeFile(path, {base("Base", 3, zones)});
        return std::string();
    };
    // The order matters: the case without a rotor comes first with multifile=new and the one with
    // a rotor is appended, so both are loaded when the names are asked for.
    for (const bool turns : {false, true}) {
        hasRotor = turns;
        load(turns ? "turning.cgns" : "still.cgns", write, turns ? ", multifile=append" : ", multifile=new");
    }
    run("USER SCALAR VARIABLE:Axial\n  Expression = Velocity in Stn Frame w\nEND\n");
    // Axial is added to see that a formula finds the velocity by its second name too, not just a
    // direct request.
    for (const char* name : {"Velocity w", "Velocity in Stn Frame w", "Axial"})
        for (const char* function : {"volumeAve", "maxVal"})
            EXPECT_NEAR(evaluate(std::string(function) + "(" + name + ")@CASE:still."), 4.5, 1e-4) << function << name;
}

// Three blocks of one cell each, of which the first turns at 100, the second at -30 and the third
// not at all. The speed must be looked up by domain, even where a location spans several of them.
TEST_F(CgnsLoad, EachRotorHasItsOwnSpeed) {
    load("rotors.cgns", [](const std::string& path, int64_t) {
        using namespace cgnsNodes;
        Nodes zones = BlockGrid{.blocks = {3, 1, 1}, .cells = {1, 1, 1}}.makeZones();
        for (const auto& [zone, speed] : {std::pair{0, 100.}, {1, -30.}})
            zones[size_t(zone)].children.push_back(
                {"Turning",
                 "RotatingCoordinates_t",
                 {},
                 {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{0, 0, speed})}});
        writeFile(path, {base("Base", 3, zones)});
        return std::string();
    });
    // Adding zero times X leaves the number as it is but makes the formula depend on the position.
    // The line below has its three samples at x = 0.3, 1.5 and 2.7, one in each block.
    run("USER SCALAR VARIABLE:Speed\n  Expression = Angular Velocity + 0 [radian s^-1 m^-1] * X\nEND\n"
        "LINE:Through All\n  Line Type = Sample\n  Line Samples = 3\n"
        "  Point 1 = 0.3 [m], 0.5 [m], 0.5 [m]\n  Point 2 = 2.7 [m], 0.5 [m], 0.5 [m]\nEND\n");
    for (const std::string speed : {"Angular Velocity", "omega", "Speed"}) {
        EXPECT_NEAR(evaluate("maxVal(" + speed + ")@Block 1"), 100, 1e-4) << speed;
        EXPECT_NEAR(evaluate("maxVal(" + speed + ")@Block 2"), -30, 1e-4) << speed;
        EXPECT_NEAR(evaluate("maxVal(" + speed + ")@Block 3"), 100, 1e-4) << "of the machine, as stators have none";
        EXPECT_NEAR(evaluate("maxVal(" + speed + ")@CASE:rotors.Block 2"), -30, 1e-4) << speed;
        EXPECT_NEAR(evaluate("ave(" + speed + ")@Through All"), (100 - 30 + 100) / 3., 1e-4)
            << "of each point's domain";
        EXPECT_NEAR(evaluate("minVal(" + speed + ")@CASE:rotors.Through All"), -30, 1e-4) << speed;
        EXPECT_NEAR(evaluate("ave(" + speed + " + 0 [radian s^-1 m^-1] * X)@CASE:rotors."), (100 - 30 + 100) / 3., 1e-4)
            << "of each cell's domain";
    }
    // Without a location there is no domain to choose by, and the answer is the 100 of the first
    // rotor.
    EXPECT_NEAR(evaluate("omega"), 100, 1e-4);
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Angular Velocity = 5 [radian s^-1]\n    END\n  END\nEND\n");
    // The minimum was -30 before; 5 shows that the user's value replaces those of the single
    // rotors.
    EXPECT_NEAR(evaluate("minVal(Speed)@Through All"), 5, 1e-4) << "the user's own holds everywhere";
}

// Writes one cube with a ninth node in its middle that the element doesn't use. Its pressure of
// 1000 would stand out at once in a maximum, a mean or the range of the variable.
TEST_F(CgnsLoad, ValuesAtNodesOfNoElementDontCount) {
    const auto writeCube = [](const std::string& path, int64_t) {
        int file = 0, base = 0, zone = 0, solution = 0, number = 0;
        cg_open(path.c_str(), CG_MODE_WRITE, &file);
        cg_base_write(file, "Base", 3, 3, &base);
        // The sizes are those of an unstructured zone: nine vertices, one cell and no sorted
        // boundary vertices. Node numbers in the connectivity start at 1, so number 9 is the one
        // left out.
        const cgsize_t size[3] = {9, 1, 0}, cube[] = {1, 2, 3, 4, 5, 6, 7, 8};
        cg_zone_write(file, base, "Cube", size, CGNS_ENUMV(Unstructured), &zone);
        const double x[] = {0, 1, 1, 0, 0, 1, 1, 0, 0.5}, y[] = {0, 0, 1, 1, 0, 0, 1, 1, 0.5},
                     z[] = {0, 0, 0, 0, 1, 1, 1, 1, 0.5}, pressure[] = {1, 2, 3, 4, 5, 6, 7, 8, 1000};
        for (const auto& [name, values] : {std::pair("CoordinateX", x), {"CoordinateY", y}, {"CoordinateZ", z}})
            cg_coord_write(file, base, zone, CGNS_ENUMV(RealDouble), name, values, &number);
        cg_section_write(file, base, zone, "Cube", CGNS_ENUMV(HEXA_8), 1, 1, 0, cube, &number);
        cg_sol_write(file, base, zone, "Flow", CGNS_ENUMV(Vertex), &solution);
        cg_field_write(file, base, zone, solution, CGNS_ENUMV(RealDouble), "Pressure", pressure, &number);
        cg_close(file);
        return std::string();
    };
    load("cube.cgns", writeCube);
    EXPECT_EQ(evaluate("maxVal(Pressure)@Cube"), 8);
    // The mean of 1 to 8 is 4.5; with the loose node it would be above 100.
    EXPECT_EQ(evaluate("ave(Pressure)@Cube"), 4.5);
    EXPECT_EQ(Quantity(value("/SCALAR VARIABLE:Pressure", "VarMax")).getVal(), 8);
}

// The file has no values on boundaries that could close the volumes of the outer vertices.
TEST_F(CgnsLoad, GivesGradientsOfValuesInCells) {
    load("duct.cgns", write);
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Cell Level\nEND\n");
    const VectorVariable* slope =
        store.getGeometry("/DATA READER/CASE:Case duct/DOMAIN:Cells")->getVectorVariable("Slope");
    ASSERT_TRUE(slope);
    // The slope is to vanish at the outer vertices as well, where a volume left open would yield a
    // gradient that the field doesn't have.
    EXPECT_NEAR(slope->getMax(), 0, 1e-5);
}

// Nothing but zones, a contact between them, and a field that each zone has at another place.
TEST_F(CgnsLoad, MakesDoWithLittle) {
    load("blocks.cgns", [](const std::string& path, int64_t) {
        writeCgnsBlocks(path);
        return std::string();
    });
    EXPECT_TRUE(errors.empty()) << errors.front();
    struct Case {
        const char *function, *location;
        float value;
    };
    // The numbers fit together: 20 and 4 make the 24 m^2 around a cube of 2 m, the contact has the
    // mean of 110 and 130, and 20 * 108 + 4 * 120 equals 24 * 110.
    for (const Case& c : {Case{"area", "Front Outer Faces", 20},
                          {"area", "Back Outer Faces", 20},
                          {"area", "Front Contact", 4},
                          {"areaAve", "Front Contact", 120},
                          {"areaAve", "Front Outer Faces", 108},
                          {"volumeAve", "Front", 110},
                          {"volumeAve", "Back", 130}}) {
        SCOPED_TRACE(std::string(c.function) + " of " + c.location);
        EXPECT_NEAR(FunctionCalculator::instance()->evaluate(c.function, c.location, "Pressure", "", "").getVal(),
                    c.value, 1e-4);
    }
    EXPECT_TRUE(errors.empty()) << errors.front();
    FunctionCalculator::instance()->evaluate("massFlow", "Front Contact", "", "", "");
    // The count also shows that the functions before this one gave no warning. A missing variable
    // is reported as a warning that lists what is needed, not as an error.
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_EQ(warnings[0], "'massFlow' needs variables that the results don't have: Density, Velocity.");
}

// Polyhedra, periodic sides and values in the cells: all that the functions need.
TEST_F(CgnsLoad, CalculatesOnPolyhedra) {
    load("cubes.cgns", [](const std::string& path, int64_t) {
        writeCgnsPolyhedra(path);
        return std::string();
    });
    run("PLANE:Middle\n  Option = YZ Plane\n  X = 1.25 [m]\nEND\n");
    EXPECT_TRUE(errors.empty()) << errors.front();
    struct Case {
        const char *function, *location;
        float value;
    };
    // Inflow counts as positive and outflow as negative, so inlet and outlet cancel. 24 kg/s
    // through 4 m^2 is 6 kg/s per square metre, which the cut through the polyhedra must give too,
    // apart from its sign.
    for (const Case& c : {Case{"volume", "Cubes", 8},
                          {"area", "Inlet", 4},
                          {"area", "Cubes Low", 4},
                          {"area", "Middle", 4},
                          {"massFlow", "Inlet", 24},
                          {"massFlow", "Outlet", -24},
                          {"massFlow", "Middle", -24},
                          {"volumeAve", "Cubes", 110},
                          {"areaAve", "Cubes High", 110}}) {
        SCOPED_TRACE(std::string(c.function) + " of " + c.location);
        EXPECT_NEAR(FunctionCalculator::instance()->evaluate(c.function, c.location, "Pressure", "", "").getVal(),
                    c.value, 1e-4);
    }
}

TEST_F(CgnsLoad, TakesUnitsForAFileThatHasNone) {
    const std::string with = folder + "with.cgns", without = folder + "without.cgns";
    writeCgnsDuct(with);
    writeCgnsDuct(without);
    int file = 0;
    ASSERT_EQ(cg_open(without.c_str(), CG_MODE_MODIFY, &file), CG_OK);
    // Deleting works on the node that was gone to last, so the base has to be selected before its
    // units can be removed.
    cg_goto(file, 1, "end");
    ASSERT_EQ(cg_delete_node("DimensionalUnits"), CG_OK);
    cg_close(file);
    EXPECT_TRUE(TROVDI::doesFileHaveUnits(with));
    EXPECT_FALSE(TROVDI::doesFileHaveUnits(without));

    run("> load filename=" + with + "\n> load filename=" + without + ", multifile=append, lengthUnit=mm\n");
    // The duct has a volume of 2 in its own unit. Taken as millimetres this is 2 * 0.001^3 = 2e-9
    // m^3.
    EXPECT_NEAR(volume("/DATA READER/CASE:Case without/DOMAIN:Block"), 2e-9, 1e-13);
    // The rows depend on their order, as each load meets what the one before left. The fourth
    // names no unit and must keep the millimetres of the third, while the last, without options,
    // must return to metres.
    for (const auto& [options, expected] : {std::pair(", multifile=new, lengthUnit=mm", 2e-9),
                                            {", multifile=new, lengthUnit=m", 2.}, // of the file that is loaded
                                            {", lengthUnit=mm", 2e-9},
                                            {", case=Case without, timestep=10", 2e-9}, // a case stays as it is
                                            {"", 2.}}) {                                // not as it was loaded before
        run("> load filename=" + without + options + "\n");
        // The tolerance is relative because the results lie nine orders of magnitude apart: a
        // fixed 1e-4 would accept zero in place of 2e-9.
        EXPECT_NEAR(evaluate("volume()@Block / 1 [m^3]"), expected, 1e-4 * expected) << options;
    }
}
