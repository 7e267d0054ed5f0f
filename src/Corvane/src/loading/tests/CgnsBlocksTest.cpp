// A mesh that is cut into blocks looks as it does in one piece, whichever way the file tells of the joints.

#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/regions/DomainInstances.h"
#include "yol/ChartChannel/ChartMessage.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <array>
#include <numbers>
#include <numeric>

using namespace yol;
using namespace yol::cgnsNodes;

namespace {

// Checks that a mesh cut into blocks gives the same values, slopes, surfaces, flows and
// streamlines as one in a single piece, and that solids are told from the fluids beside them. A
// test takes zones from BlockGrid or builds them itself, edits their solution, joint and boundary
// nodes, and writes them to a CGNS file in the fixture's folder. It then steers the engine with
// text commands and reads the outcome through forNodes, findValuesAt, calculate or evaluate.
// Errors and warnings gather in the fixture, so a test that loads repeatedly clears the warnings
// before it judges them.
class CgnsBlocks : public EngineFixture {
  protected:
    // The number in the file name grows with each call, and GoogleTest makes a new fixture for
    // each test. So the first grid a test opens is blocks1.cgns, and the test that compares two
    // cases can rely on the name "Case blocks1".
    void open(const BlockGrid& grid) {
        const std::string path = folder + "blocks" + std::to_string(++files_) + ".cgns";
        Nodes parts = grid.makeZones();
        // A grid of several steps needs a list of times beside its zones. With steps = 3 the times
        // are 1, 2 and 3, the same numbers that tests later give to "load timestep". A grid of one
        // step goes into the file without such a list.
        if (grid.steps > 1) {
            Reals times;
            for (int step = 1; step <= grid.steps; ++step)
                times.push_back(step);
            parts.push_back({"Times", "BaseIterativeData_t", Ints{grid.steps}, {array("TimeValues", times)}});
        }
        writeFile(path, {base("Base", 3, parts)});
        run("> load filename=" + path + "\n");
        // GoogleTest evaluates what is streamed into an expectation only when that fails, so
        // front() isn't called on an empty list. The same pattern is used wherever errors or
        // warnings are printed below.
        EXPECT_TRUE(errors.empty()) << errors.front();
    }
    // Two cubes of 8 cells each or more, one behind the other along x, with a gradient in them. `fieldsIn`: what the
    // cells of a side have.
    void openWithSlope(const std::string& variable, const std::function<Nodes(size_t side)>& fieldsIn, int cells = 2) {
        // The zones are made in the usual way for their places and joints, and the solution is
        // exchanged afterwards. With the default of 2 cells each way a block has 8 values in a
        // field, with 4 it has 64, and `fieldsIn` has to return arrays of that length.
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {cells, cells, cells}}.makeZones();
        // All children of a solution node are replaced, the one that tells where the values stand
        // included. That is why the callbacks in this file begin their list with
        // location("CellCenter").
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t")
                    part.children = fieldsIn(side);
        const std::string path = folder + "surface.cgns";
        writeFile(path, {base("Base", 3, zones)});
        // The gradient is defined in the same run as the load, after it, because it names a
        // variable that comes with the file. Tests then read it by its components, such as "Slope
        // X".
        run("> load filename=" + path +
            "\nUSER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = " + variable + "\nEND\n");
    }
    // Two blocks, one behind the other along x, with a wall on both sides of what they have in common.
    void openWithBaffle(const BlockGrid& grid, std::array<int, 2> from, std::array<int, 2> to) {
        // The wall is entered in both zones, as the last layer of nodes of the first and the first
        // layer of the second. Indices count from 1, so for 2 cells along x these are the layers 3
        // and 1.
        Nodes zones = grid.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (const int x = side == 0 ? grid.cells[0] + 1 : 1; part.label == "ZoneBC_t")
                    part.children.push_back(
                        {"Baffle",
                         "BC_t",
                         "BCWall",
                         {{"PointRange", "IndexRange_t", Ints{x, from[0], from[1], x, to[0], to[1]}}}});
        // `from` and `to` are corners in y and z, while x is the same in both corners of the
        // range. That makes the patch a plane: {1, 1} to {3, 3} covers the whole joint of blocks
        // with 2 x 2 cells across, {2, 1} to {3, 4} a single row of a joint with 3 x 3.
        const std::string path = folder + "baffle.cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path + "\n");
    }
    // Tests take the blocks by their position in this list, so domains()[1] has to stand for the
    // second zone of the file.
    static std::vector<std::string> domains() { return TROVDI::instance()->getImp("", "")->getDomainNames(); }
    // The variable may be left out where the function needs none, as for a count, a mass flow or a
    // force. A plain minVal or maxVal without one gives the range of X, which is how tests find
    // the end of a streamline.
    static double calculate(const char* function, const char* place, const char* variable = "X") {
        return FunctionCalculator::instance()->evaluate(function, place, variable, "", "").getVal();
    }
    // Calls check(place, value) for all nodes of all domains.
    template <class F>
    void forNodes(const std::string& variable, F check) {
        // A node on a joint comes up once for each domain that has it, with that domain's own
        // value. So `check` sees both sides of a joint, and tests can compare them or collect them
        // in a set.
        for (const std::string& domain : domains()) {
            const std::vector<float> values = scalar(variable, domain);
            const TripletYOLVector& nodes = store.getGeometry(domain)->getVertices();
            // A failing assertion leaves this method alone: the test that called it goes on with
            // its next step. The check keeps the loop below from reading beyond the shorter of the
            // two lists.
            ASSERT_EQ(values.size(), nodes.size()) << variable << " in " << domain;
            for (size_t i = 0; i < values.size(); ++i)
                check(nodes[i], values[i]);
        }
    }

    // The place is compared exactly, which works because the joints asked for lie at whole
    // numbers. The set holds different values just once: a single entry means that both sides of a
    // joint agree to the last bit. Callers that expect small differences round the values first.
    std::set<float> findValuesAt(float x, const std::string& variable) {
        std::set<float> found;
        forNodes(variable, [&](const Triplet& at, float value) {
            if (at.x() == x)
                found.insert(value);
        });
        return found;
    }

    // Of 100 from x = 4 on, at so many nodes.
    void checkSlopeOfPlates(float end, int expected) {
        // Counting the nodes is as much part of the test as their slopes. Without it the check
        // would also pass if no node had the steep slope.
        int count = 0;
        forNodes("Slope X", [&](const Triplet& at, float slope) {
            // Nodes on a joint appear with the steep slope of the plate and with the flat one of
            // the neighbour, 5 or 7 in the tests that use this. The limit of 50 picks those of the
            // plate, which ought to have 100.
            if (at.x() < 4 || at.x() > end || slope < 50)
                return; // the joints have two slopes
            EXPECT_NEAR(slope, 100, 0.1);
            ++count;
        });
        EXPECT_EQ(count, expected);
    }

    // One name may stand for an object in more than one case, so a list is returned. An object of
    // another type gives a null entry, as the cast yields null for it.
    static std::vector<GeometricZAQObject*> findLocations(const std::string& name) {
        std::vector<GeometricZAQObject*> found;
        for (ZAQObject* object : findNamedInEachCase(name, "geometry"))
            found.push_back(dynamic_cast<GeometricZAQObject*>(object));
        return found;
    }
    // Lines are stored as pairs of indices into the vertices of their own part: entries 0 and 1
    // are the first piece, 2 and 3 the second. So the loop goes in steps of two, and pieces
    // needn't be in order for the sum to be right.
    static double lengthOf(const std::string& lines) {
        double length = 0;
        for (const Geometry* part : GeometricZAQObject::find(lines)->getGeometry())
            for (size_t i = 0; i < part->getLines().size(); i += 2)
                length += (part->getVertices()[size_t(part->getLines()[i + 1])] -
                           part->getVertices()[size_t(part->getLines()[i])])
                              .length();
        return length;
    }

  private:
    // Raised before its use, so the first file has the number 1.
    int files_ = 0;
};

} // namespace

TEST_F(CgnsBlocks, HaveTheSameValuesAtTheirJointsAsAWholeMesh) {
    // One way to write the same box into a file. The defaults of BlockGrid fill in what a row of
    // the table doesn't name.
    struct Way {
        const char* name;
        BlockGrid grid;
        bool goesOnAlongX = false; // beyond the ends
    };
    // Together the blocks make up 4 x 4 x 6 cells, the box that the first way has in one piece. So
    // one formula can serve for the whole table.
    const BlockGrid::Index cells = {2, 2, 3};
    // Joints may be told by pairs of ranges, by lists of points, by rind layers with the
    // neighbours' values, or by nothing but equal places, and the result has to be the same. In
    // the way with missing blocks 1, 4 and 7 remain, which touch at edges alone, so their rind is
    // the one source of what lies beyond their sides.
    const Way ways[] = {
        {"one block", {.blocks = {1, 1, 1}, .cells = {4, 4, 6}}},
        {"joints", {.cells = cells, .hasVelocity = true}},
        {"turned axes", {.cells = cells, .hasVelocity = true, .areTurned = true}},
        {"nothing but places", {.cells = cells, .areTurned = true, .hasJoints = false}},
        {"lists of points", {.cells = cells, .hasVelocity = true, .areTurned = true, .isUnstructured = true}},
        {"lists without joints", {.cells = cells, .isUnstructured = true, .hasJoints = false}},
        {"steps", {.cells = cells, .hasVelocity = true, .steps = 3}},
        {"neighbours and rind", {.cells = cells, .hasVelocity = true, .areTurned = true, .rind = 1}},
        {"rind in place of neighbours",
         {.cells = cells, .hasVelocity = true, .areTurned = true, .rind = 2, .steps = 2, .missing = {2, 3, 5, 6, 8}}},
        {"periodic ends", {.cells = cells, .isPeriodic = true}, true},
        {"periodic lists", {.cells = cells, .isUnstructured = true, .isPeriodic = true}, true},
        {"periodic ends with a rind", {.cells = cells, .areTurned = true, .isPeriodic = true, .rind = 1}, true},
        {"one periodic block", {.blocks = {1, 1, 1}, .cells = {4, 4, 6}, .isPeriodic = true, .rind = 1}, true}};
    for (const auto& [name, grid, goesOn] : ways) {
        SCOPED_TRACE(name);
        open(grid);
        for (int step = 1; step <= grid.steps; ++step) {
            // A file with one step has no list of times to choose from, so a step is loaded by
            // number just for the others.
            if (grid.steps > 1)
                run("> load timestep=" + std::to_string(step) + "\n");
            // The outermost cells alone give the values on the sides of the box.
            const auto expected = [&](const Triplet& at) {
                // Values stand in the middle of cells, so beyond the middle of the outermost cell
                // there is nothing to lean on and the value stays. With 4 cells along x that range
                // is 0.5 to 3.5. Periodic ends have a neighbour behind them, so x counts there as
                // it is.
                const float x = goesOn ? at[0] : std::clamp(at[0], 0.5f, 3.5f);
                // At the corner 0, 0, 0 of a box without periodic ends the first step gives 100 +
                // 0.5 + 5 + 10 = 115.5, the second twice that. The factor for the step shows
                // whether the values of the right step were loaded.
                return float(step) *
                       (100 + x + 10 * std::clamp(at[1], 0.5f, 3.5f) + 20 * std::clamp(at[2], 0.5f, 5.5f));
            };
            // The three velocity components are expected to have the same numbers as the pressure,
            // so one formula does for all four variables.
            for (const char* variable : {"Pressure", "Velocity u", "Velocity v", "Velocity w"})
                if (grid.hasVelocity || variable == std::string("Pressure"))
                    forNodes(variable, [&](const Triplet& at, float value) {
                        EXPECT_NEAR(value, expected(at), 1e-2)
                            << variable << " at " << at[0] << " " << at[1] << " " << at[2];
                    });
        }
        // The line below ends in the block with the highest x, y and z, which is among those left
        // out here. So these grids are done after the check of their nodes.
        if (!grid.missing.empty())
            continue;
        // The last step loaded stays in place after the loop, and its values are as many times
        // those of the first as there are steps. Dividing by that number allows the same expected
        // values for all grids.
        const std::string scaled = "Pressure / " + std::to_string(grid.steps);
        // Both ends lie between the middles of the outermost cells, so the field is linear along
        // the whole line. The line passes through the middle of the box from the first block to
        // the last, and so over joints.
        run("LINE: Across\n  Option = Two Points\n  Point 1 = 1.1 [m], 1.2 [m], 1.3 [m]\n"
            "  Point 2 = 2.9 [m], 2.8 [m], 4.7 [m]\n  Line Type = Sample\n  Line Samples = 30\nEND\n");
        // A lower limit, since points may be added to the 30 samples, for example where the line
        // passes from one block to another.
        EXPECT_GE(calculate("count", "Across"), 30);
        // The field rises along the line, so its highest value is at the second point: 2.9 + 10 *
        // 2.8 + 20 * 4.7 = 124.9 above the 100 Pa.
        EXPECT_NEAR(calculate("maxVal", "Across", (scaled + " - 100 [Pa]").c_str()), 2.9 + 28 + 94, 1e-3);
        // The largest distance from the linear formula over the whole line. If one joint had a
        // step or a gap filled with another value, this would exceed the tolerance although the
        // maximum above is right.
        EXPECT_NEAR(calculate("maxVal", "Across",
                              ("abs(" + scaled + " - 100 [Pa] - (X + 10 * Y + 20 * Z) * 1 [Pa m^-1])").c_str()),
                    0, 1e-3);
    }
}

TEST_F(CgnsBlocks, HaveOneMeanOnBothSidesOfAJoint) {
    // Both sides of a joint are boundaries of the type INTERFACE, one for each block. The test
    // doesn't need to know which belong together: it counts how often a mean occurs.
    open({.cells = {2, 2, 3}, .hasVelocity = true});
    std::map<long, int> sides;
    // Means are rounded to hundredths to serve as keys. If the two sides of a joint had different
    // means, both keys would get an odd count.
    for (const ZAQObject* boundary : ObjectDB::instance()->getAllObjectsByType("BOUNDARY"))
        if (boundary->getValue("Boundary Type") == "INTERFACE")
            ++sides[std::lround(100 * calculate("areaAve", boundary->getName().c_str(), "Pressure"))];
    // Without this the loop below would pass for a file in which no joint was found.
    EXPECT_FALSE(sides.empty());
    // Even and not exactly 2, because two different joints may happen to have the same mean.
    for (const auto& [pressure, count] : sides)
        EXPECT_EQ(count % 2, 0) << pressure / 100.;
}

// As around a wing: the first cells of the block lie beside its last, unless there is a wall between them.
TEST_F(CgnsBlocks, CloseToARing) {
    // Nodes of a ring of one layer of cells: 9 around, 2 radii and 2 heights, which makes 36. The
    // places are used for a structured zone and for a list of hexahedra alike.
    Reals xyz[3], pressure;
    Longs hexahedra;
    for (int v = 0; v < 9 * 2 * 2; ++v) {
        // The index around is v % 9, and % 8 gives the ninth node the angle of the first, so both
        // lie in exactly the same place. The radius is 1 for the first nine nodes and 2 for the
        // next nine.
        const double angle = v % 9 % 8 * std::numbers::pi / 4, radius = 1 + v / 9 % 2;
        xyz[0].push_back(radius * std::cos(angle));
        xyz[1].push_back(radius * std::sin(angle));
        // Whole-number division: the first 18 nodes have the height 0, the others 1.
        xyz[2].push_back(v / 18);
    }
    // The pressure rises by 10 from cell to cell, so the first has 0 and the last 70. These two
    // meet where the ring closes, and their mean is 35.
    for (int cell = 0; cell < 8; ++cell) {
        pressure.push_back(10 * cell);
        // Nodes count from 1. From one radius to the next it is 9 further, from one height to the
        // next 18. The last cell has 8, 17, 18, 9 and 26, 35, 36, 27, so it ends on 9, 18, 27 and
        // 36, which lie where 1, 10, 19 and 28 are.
        for (const int node : {1, 10, 11, 2, 19, 28, 29, 20})
            hexahedra.push_back(cell + node);
    }
    // The two ends of the block, as planes with the first index fixed at 1 and at 9. Both lie in
    // the same place.
    const Node first{"PointRange", "IndexRange_t", Ints{1, 1, 1, 1, 2, 2}},
        last{"PointRange", "IndexRange_t", Ints{9, 1, 1, 9, 2, 2}};
    // The range comes by value, so renaming it leaves `first` and `last` as they are. Each of them
    // serves as the near side of one joint and as the far side of the other.
    const auto asDonor = [](Node range) {
        range.name = "PointRangeDonor";
        return range;
    };
    // The zone that the joint leads to is "Ring" itself.
    const auto joint = [](const char* name, const Nodes& ranges) {
        return Node{name, "GridConnectivity1to1_t", "Ring", ranges};
    };
    // A joint may call itself periodic with an angle of 2 pi. Such a turn leads back to the same
    // place, so the ring has to close as it does without it.
    const Node turn{"Turn",
                    "GridConnectivityProperty_t",
                    {},
                    {{"Periodic", "Periodic_t", {}, {array("RotationAngle", Reals{0, 0, 2 * std::numbers::pi})}}}};
    const auto wall = [](const char* name, const Node& points) { return Node{name, "BC_t", "BCWall", {points}}; };
    // These two lists are empty frames. The table below adds the joints or walls of a way to
    // copies of them.
    const Node joints{"Joints", "ZoneGridConnectivity_t", {}, {}}, conditions{"Conditions", "ZoneBC_t", {}, {}};
    // The nodes on the inner radius: 1 to 9 at the height 0 and 19 to 27 at the height 1. Naming
    // this wall tells that the file has conditions at all, but none for the ends of the block.
    const Node shaft = wall(
        "Shaft", {"PointList", "IndexArray_t", Ints{1, 2, 3, 4, 5, 6, 7, 8, 9, 19, 20, 21, 22, 23, 24, 25, 26, 27}});
    // {35} means that the first and the last cell share their values at the joint. {0, 70} means
    // that both keep their own.
    struct Way {
        const char* name;
        Node tells;
        std::set<long> pressures;                        // in the joint
        bool isUnstructured = false, hasSection = false; // of both sides of the joint
    };
    // A structured ring closes unless a wall is named at its ends, even if nothing but equal
    // places tells of it. With a list of cells the ends close if the file names another wall, so
    // that an unnamed one would be remarkable. If it names none, the two sides might be a wall and
    // stay apart, with or without a section of their faces.
    const Way ways[] = {
        {"pairs", with(joints, {joint("Begin", {first, asDonor(last)}), joint("End", {last, asDonor(first)})}), {35}},
        {"a whole turn",
         with(joints, {joint("Begin", {first, asDonor(last), turn}), joint("End", {last, asDonor(first), turn})}),
         {35}},
        {"sides", with(joints, {joint("Begin", {first}), joint("End", {last})}), {35}},
        {"places", conditions, {35}},
        {"a wall", with(conditions, {wall("Begin", first), wall("End", last)}), {0, 70}},
        {"places of a list", with(conditions, {shaft}), {35}, true},
        {"a list that names no wall at all", conditions, {0, 70}, true},
        {"a section beside a wall", with(conditions, {shaft}), {35}, true, true},
        {"nothing but a section", conditions, {0, 70}, true, true},
    };
    for (const Way& way : ways) {
        const std::string path = folder + way.name + ".cgns";
        // The sizes of a structured zone are its nodes, its cells and a row of zeros, three
        // numbers each. An unstructured one has a single number each: 36 nodes, 8 cells and 0.
        const Node mesh =
            zone("Ring", way.isUnstructured ? Longs{36, 8, 0} : Longs{9, 2, 2, 8, 1, 1, 0, 0, 0},
                 {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])});
        Nodes parts = {solution("Values", {location("CellCenter"), array("Pressure", pressure)}), way.tells};
        // Just the list of hexahedra needs this section, since in a structured zone the cells
        // follow from the order of the nodes.
        if (way.isUnstructured)
            parts.push_back(section("Cells", 17, {1, 8}, {array("ElementConnectivity", hexahedra)}));
        // Two faces at the ends of the ring, numbered 9 and 10 after the 8 cells. Their corners
        // are the nodes of the first angle and those of the last, so the section covers both sides
        // of the joint.
        if (way.hasSection)
            parts.push_back(
                section("Ends", 7, {9, 10}, {array("ElementConnectivity", Longs{1, 10, 28, 19, 9, 18, 36, 27})}));
        writeFile(path, {base("Base", 3, {with(mesh, parts)})});
        run("> load filename=" + path + "\n");
        std::set<long> pressures;
        forNodes("Pressure", [&](const Triplet& at, float value) {
            // The joint lies at the angle 0, where the sine is exactly 0. The first condition
            // leaves out the opposite side of the ring, at negative x.
            if (at[0] > 0 && at[1] == 0)
                pressures.insert(std::lround(value));
        });
        EXPECT_EQ(pressures, way.pressures) << way.name;
        // Around go 8 chords of 2 * sin(pi / 8) times the radius, for the radii 1 and 2 and at two
        // heights. Along go 8 lines of length 1 at both radii. Radial edges are missing from the
        // sum: they would appear if the ends of the block were taken for outer sides.
        const double around = 8 * 2 * std::sin(std::numbers::pi / 8) * (1 + 2) * 2, along = 8 * 2;
        // The length of the wireframe is compared for structured rings that have closed, as the
        // sum above holds for these.
        if (!way.isUnstructured && pressures.size() == 1) {
            EXPECT_NEAR(lengthOf("/WIREFRAME:Wireframe"), around + along, 1e-3) << way.name;
            const auto show = [&](const char* angle, const char* copies) {
                // Copies of the ring are set beside it along z, 9 further each. The same commands
                // serve to try this and to go back to a single ring.
                run(std::string("WIREFRAME: Wireframe\n  Edge Angle = ") + angle +
                    " [degree]\nEND\nDATA READER:\n  CASE: Case " + way.name +
                    "\n    DOMAIN: Ring\n      Apply Translation = On\n      Translation Vector = 0, 0, 9\n"
                    "      Number of Data Instances = " +
                    copies + "\n    END\n  END\nEND\n");
            };
            // Neighbouring facets meet at 45 degrees and the rims at 90, so with a limit of 100 no
            // edge is left to draw. An open joint in the ring or in its copy would still show
            // edges of its own.
            show("100", "2");
            EXPECT_EQ(lengthOf("/WIREFRAME:Wireframe"), 0) << way.name << " and its copy, without edges";
            show("30", "1");
            // Without the translation the copies of a closed ring would lie on top of it, so sums
            // over them would be 8 times too large. The engine is expected to refuse this.
            EXPECT_THROW(run("DATA READER:\n CASE: Case " + std::string(way.name) +
                             "\n  DOMAIN: Ring\n   Apply Translation = Off\n   Number of Data Instances = 8\n  END\n"
                             " END\nEND\n"),
                         Error)
                << "each place would count 8 times";
        }
    }
}

// Four cells around a plate without thickness, from below its wake to above it.
TEST_F(CgnsBlocks, CloseBehindAPlate) {
    // Twenty nodes: 5 along the block, an inner and an outer row, and two heights. The block is
    // folded around the plate, so its inner row runs to the plate's nose and back.
    Reals xyz[3];
    for (int v = 0; v < 5 * 2 * 2; ++v) {
        const int i = v % 5, isOutside = v / 5 % 2;
        // The inner row has x = 2, 1, 0, 1, 2 and the outer one 2, 1, -1, 1, 2, since its middle
        // node is moved ahead of the nose.
        xyz[0].push_back(std::abs(i - 2) - (i == 2 ? isOutside : 0));
        // Zero for the whole inner row, so its first and last node lie in one place and so do its
        // second and fourth. The outer row has -1, -1, 0, 1, 1.
        xyz[1].push_back(isOutside * (i < 2 ? -1 : i > 2));
        xyz[2].push_back(v / 10);
    }
    // The nodes 2 to 4 of the inner row, from x = 1 below the plate over the nose to x = 1 above
    // it. Between x = 1 and 2 lies the wake, where the first and the last cell touch without a
    // wall.
    const Node plate{"Plate", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{2, 1, 1, 4, 1, 2}}}};
    // The plate is named in one file. In the other the list of conditions is empty, and nothing
    // tells whether the two coincident faces are a wall.
    for (const bool isNamed : {true, false}) {
        const std::string path = folder + (isNamed ? "plate.cgns" : "unnamed.cgns");
        writeFile(path,
                  {base("Base", 3,
                        {with(zone("Around", {5, 2, 2, 4, 1, 1, 0, 0, 0},
                                   {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]),
                                    array("CoordinateZ", xyz[2])}),
                              {solution("Values", {location("CellCenter"), array("Pressure", Reals{0, 10, 20, 30})}),
                               {"Conditions", "ZoneBC_t", {}, isNamed ? Nodes{plate} : Nodes{}}})})});
        run("> load filename=" + path + "\n");
        std::set<long> inWake;
        forNodes("Pressure", [&](const Triplet& at, float value) {
            // The nodes at the end of the wake belong to the first cell, with a pressure of 0, and
            // to the last, with 30.
            if (at[0] == 2 && at[1] == 0)
                inWake.insert(std::lround(value));
        });
        // The wake closes if the plate is named, and has the mean of 0 and 30. Otherwise the two
        // sides stay apart, as they might be part of the plate.
        EXPECT_EQ(inWake, isNamed ? (std::set<long>{15}) : (std::set<long>{0, 30}));
        // What follows needs the boundary "Plate", which the second file doesn't have.
        if (!isNamed)
            continue;
        run("PLANE: Section\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\nPOLYLINE: Around Plate\n"
            "  Option = Boundary Intersection\n  Boundary List = Plate\n  Location = Section\nEND\n");
        // The cell below the plate pushes up with 10, the one above pushes down with 20, each on 1
        // m^2. The difference shows that the two sides aren't mixed, although they lie in the same
        // place.
        EXPECT_NEAR(evaluate("force_y()@Plate"), 10 - 20, 1e-4);
        EXPECT_NEAR(evaluate("forceNorm_y()@Around Plate"), 10 - 20, 1e-4) << "its edges have the mean of both sides";
    }
}

// At the vertices around a hot cell are means, of which warmer surroundings may have higher ones.
TEST_F(CgnsBlocks, APointAtTheMaximumStandsInTheHottestCell) {
    // 4 x 2 x 2 cells. The pressure is the number of the cell and serves to tell in which one the
    // point stands. The right half is at 900, so that means near it can rise above those around
    // the single hot cell.
    Reals temperature(4 * 2 * 2, 300), pressure;
    for (size_t cell = 0; cell < temperature.size(); ++cell) {
        pressure.push_back(float(cell));
        if (cell % 4 > 1)
            temperature[cell] = 900;
    }
    // Cell 4 is the first along x in the second row, so its middle is at 0.5, 1.5, 0.5. These are
    // the places that the probes below expect, and 4 is the pressure there.
    temperature[4] = 2000; // in the first column, the upper row of the first layer
    const std::string path = folder + "hot.cgns";
    writeFile(path, {base("Base", 3,
                          {with(zone("Furnace", {5, 3, 3, 4, 2, 2, 0, 0, 0}, lattice(5, 3, 3)),
                                {solution("Values", {location("CellCenter"), array("Temperature", temperature),
                                                     array("Pressure", pressure)})})})});
    run("> load filename=" + path + "\nPOINT:Top\n  Option = Variable Maximum\n  Variable = Temperature\nEND\n");
    // The probes cover the variable itself, an expression of it, another field and the place. All
    // have to come from the same cell, not from means at a vertex beside it.
    for (const auto& [variable, expected] : {std::pair{"Temperature", 2000.},
                                             {"Temperature - 300 [K]", 1700.},
                                             {"Pressure", 4.},
                                             {"X", 0.5},
                                             {"Y", 1.5},
                                             {"Z", 0.5}})
        EXPECT_NEAR(evaluate("probe(" + std::string(variable) + ")@Top"), expected, 1e-3) << variable;
    // A place isn't a value of cells: its maximum is at the end of the mesh at x = 4, not at the
    // middle of the last cell at 3.5.
    run("POINT:Top\n  Variable = X\nEND\n");
    EXPECT_NEAR(evaluate("probe(X)@Top"), 4, 1e-6) << "a place reaches to the outermost vertices";
}

TEST_F(CgnsBlocks, TakeOverValuesThatStandAtTheVerticesOfTheirNeighbours) {
    // `finished` names the blocks whose values stand at the vertices, here the second. The first
    // has its values in the cells.
    open({.blocks = {2, 1, 1}, .finished = {2}});
    // After a forced reload either block is asked for first. So the result at the joint can't
    // depend on which of them has been read when the other needs it.
    for (const char* first : {"Block 1", "Block 2"}) {
        run("> load force_reload=true\n");
        calculate("maxVal", first, "Pressure");
        forNodes("Pressure", [&](const Triplet& at, float value) {
            if (at[0] == 2) {
                // At x = 2 the exact field is 100 + 2 + 10 * y + 20 * z, right up to the edges of
                // the joint. Means of cells would stay at the middle of the outermost ones, so the
                // first block must have taken what the second has at its vertices.
                EXPECT_NEAR(value, 102 + 10 * at[1] + 20 * at[2], 1e-3) << first;
            }
        });
    }
}

// Of a field whose slope changes, each block alone has another gradient at the joint.
TEST_F(CgnsBlocks, HaveOneGradientAtAJoint) {
    // The slopes of this field change from cell to cell. With a linear field the blocks would
    // agree at the joint even if each worked alone.
    const auto waves = [](double x, double y, double z) { return x * x + y * y * y + x * z; };
    for (const bool isFinished : {false, true}) {
        // For each place the values that any of the blocks has there. Where eight blocks meet in a
        // corner, eight values go into one set.
        std::map<std::array<float, 3>, std::set<float>> gradients;
        BlockGrid grid{.cells = {3, 3, 3}, .pressure = waves, .areTurned = true};
        // In the second pass all eight blocks have their values at the vertices, in the first in
        // the cells. Both kinds of slope have to agree at joints.
        if (isFinished)
            grid.finished = {1, 2, 3, 4, 5, 6, 7, 8};
        open(grid);
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n");
        for (const char* component : {"Slope X", "Slope Y", "Slope Z"}) {
            // Emptied for each component, because the places are the same and the values of
            // another component would be added to theirs.
            gradients.clear();
            forNodes(component, [&](const Triplet& at, float value) {
                // Rounded to thousandths, so that differences from the order of sums in single
                // precision don't count as another value.
                gradients[{at[0], at[1], at[2]}].insert(std::round(value * 1000) / 1000);
            });
            for (const auto& [at, values] : gradients)
                EXPECT_EQ(values.size(), 1u) << component << " at " << at[0] << " " << at[1] << " " << at[2];
        }
    }
}

// How it goes on to a side is told by cells around it, of which another block has some.
TEST_F(CgnsBlocks, HaveTheGradientsOfAWholeMeshAtTheirSides) {
    for (const bool isFinished : {false, true}) {
        // The slopes of the undivided mesh by place, filled in the first pass and compared with in
        // the second. For that the whole mesh has to come first in the loop.
        std::map<std::array<float, 3>, float> whole;
        for (const bool isWhole : {true, false}) {
            // The slope along y is x^2 + 3 * y^2. It changes along both axes at which the mesh is
            // cut, so a side that lacks the cells of its neighbour would show it.
            BlockGrid grid{.pressure = [](double x, double y, double z) { return x * x * y + y * y * y + x * z * z; }};
            // Once 10 x 8 x 4 cells in one block, then 2 x 2 blocks of 5 x 4 x 4, which fill the
            // same box.
            grid.blocks = isWhole ? BlockGrid::Index{1, 1, 1} : BlockGrid::Index{2, 2, 1};
            grid.cells = isWhole ? BlockGrid::Index{10, 8, 4} : BlockGrid::Index{5, 4, 4};
            grid.areTurned = !isWhole;
            if (isFinished)
                grid.finished = {1, 2, 3, 4};
            open(grid);
            run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n");
            forNodes("Slope Y", [&](const Triplet& at, float slope) {
                // emplace leaves a known entry as it is and tells whether it was new. `known` thus
                // refers to the value of the whole mesh in the second pass.
                const auto [known, isFirst] = whole.emplace(std::array{at[0], at[1], at[2]}, slope);
                // In the whole mesh a place occurs once, so each is new. With blocks none may be
                // new, otherwise the two meshes wouldn't have the same nodes.
                EXPECT_EQ(isFirst, isWhole);
                EXPECT_NEAR(slope, known->second, 0.01) << at[0] << " " << at[1] << " " << at[2];
            });
        }
    }
}

// The heat flows from a block of a steep slope into one of a flat one. Within one solid it hardly changes.
TEST_F(CgnsBlocks, HaveInCommonWhatTheirMaterialsAllow) {
    // Tells for a pair of blocks what they are and what they have in common at the joint: a
    // temperature, a slope, or neither. The last flag is false where the fluid has no conductivity
    // in the file.
    struct Way {
        const char* name;
        std::array<bool, 2> areSolid;
        std::array<const char*, 2> families;
        bool hasWall, haveOneTemperature, haveOneSlope, areConductorsKnown = true;
    };
    for (const auto& [name, areSolid, families, hasWall, haveOneTemperature, haveOneSlope, areConductorsKnown] :
         {Way{"a fluid", {false, false}, {"Stator", "Rotor"}, false, true, true},
          {"fluids that conduct differently", {false, false}, {"", ""}, false, true, false},
          {"fluids with a wall between them", {false, false}, {"", ""}, true, false, false},
          {"a fluid and a solid", {false, true}, {"", ""}, false, true, false},
          {"the same where nothing tells how the fluid conducts", {false, true}, {"", ""}, false, false, false, false},
          {"the same with a wall", {true, false}, {"", ""}, true, false, false},
          {"two solids", {true, true}, {"Steel", "Copper"}, false, true, false},
          {"solids of which the file tells nothing", {true, true}, {"", ""}, false, true, false},
          {"two solids in the family of an assembly", {true, true}, {"Solids", "Solids"}, false, true, false},
          {"one solid", {true, true}, {"Steel", "Steel"}, false, true, true}})
        for (const bool isUnstructured : {false, true}) {
            // Each pair is tried as structured blocks and as lists of cells, since the joints and
            // walls are told in different ways there.
            SCOPED_TRACE(name);
            const bool isOneSolid = haveOneSlope && areSolid[0];
            // Behind the joint the temperature rises by 9 per metre in a single solid and by 1
            // otherwise. Before it the slope is 10, so within one solid it hardly changes.
            const double behind = isOneSolid ? 9 : 1;
            // The field is made as a pressure, because BlockGrid writes one, and gets its right
            // name below. At the joint both branches have 30. The cells beside it have 25 on the
            // first side and 30.5 or 34.5 on the second.
            Nodes zones =
                BlockGrid{.blocks = {2, 1, 1},
                          .cells = {3, 3, 3},
                          .pressure = [&](double x, double, double) { return x < 3 ? 10 * x : 30 + behind * (x - 3); },
                          .isUnstructured = isUnstructured}
                    .makeZones();
            for (const size_t side : {0u, 1u}) {
                for (Node& part : zones[side].children) {
                    if (part.label == "FlowSolution_t") {
                        for (Node& field : part.children)
                            field.name = field.name == "Pressure" ? "Temperature" : field.name;
                        // Conductivities of 1 and 10 fit the slopes of 10 and 1, so the heat is
                        // the same on both sides. Where one slope is expected both get 5.5. A
                        // fluid gets none if the case says that it is unknown.
                        if (areConductorsKnown || areSolid[side])
                            part.children.push_back(array("ThermalConductivity", Reals(27, haveOneSlope ? 5.5
                                                                                           : side == 0  ? 1
                                                                                                        : 10)));
                        // A pressure is what makes a zone a fluid here: a zone with a temperature
                        // alone counts as a solid.
                        if (!areSolid[side])
                            part.children.push_back(array("Pressure", Reals(27, 5)));
                    }
                    // The wall gets the very points of the joint, taken from the first joint in
                    // the list. They are a range in structured zones and a list in the others, so
                    // copying the node serves both.
                    if (part.label == "ZoneBC_t" && hasWall)
                        for (const Node& joint : zones[side].children)
                            if (joint.label == "ZoneGridConnectivity_t")
                                part.children.push_back({"Plate", "BC_t", "BCWall", {joint.children[0].children[0]}});
                }
                // An empty name stands for a zone without a family, which then has no such node at
                // all.
                if (*families[side])
                    zones[side].children.push_back({"FamilyName", "FamilyName_t", families[side]});
            }
            const std::string path = folder + "materials.cgns";
            writeFile(path, {base("Base", 3, zones)});
            // Warnings of earlier cases would otherwise count for this one.
            warnings.clear();
            run("> load filename=" + path +
                "\nUSER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
            std::set<long> temperatures, slopes, conductivities; // in hundredths
            // Makes a check for forNodes that puts the values at the joint, x = 3, into the given
            // set, in hundredths. The sets outlive the calls, so the check may refer to them.
            const auto collectAtJoint = [](std::set<long>& values) {
                return [&](const Triplet& at, float value) {
                    if (at[0] == 3)
                        values.insert(std::lround(100 * value));
                };
            };
            forNodes("Temperature", collectAtJoint(temperatures));
            forNodes("Slope X", collectAtJoint(slopes));
            // Without a common temperature both sides keep that of their cells, 25 and 30.5. One
            // solid takes the mean of 25 and 34.5, which is 29.75. Else it is 30: with
            // conductivities of 1 and 10 that is (25 + 10 * 30.5) / 11, and the slopes of both
            // sides lead there as well.
            const std::set<long> expected = !haveOneTemperature ? std::set<long>({2500, 3050})
                                            : isOneSolid
                                                ? std::set<long>{2975}
                                                : std::set<long>{3000}; // the heat is the same, and a flow goes on
            EXPECT_EQ(temperatures, expected);
            // The boundaries at the joint must tell the same as the nodes of the blocks. If both
            // sides have one temperature, the set has a single entry.
            std::set<long> onSides;
            for (const char* side : {"Block 1 to Block 2", "Block 2 to Block 1"})
                onSides.insert(std::lround(100 * calculate("areaAve", side, "Temperature")));
            EXPECT_EQ(onSides, expected);
            // The temperatures of the cells are 25 and 30.5, so they differ by 5.5 K, which the
            // text gives as 6.
            const std::string difference = "the temperatures of their own cells, which differ by 6 K";
            EXPECT_EQ(
                std::ranges::any_of(
                    warnings, [&](const std::string& text) { return text.find(difference) != std::string::npos; }),
                areSolid[0] != areSolid[1] && !haveOneTemperature);
            // The conductivity belongs to the material, so the two sides keep 1 and 10 even where
            // the temperature is shared.
            if (areConductorsKnown) {
                forNodes("ThermalConductivity", collectAtJoint(conductivities));
                EXPECT_EQ(conductivities, haveOneSlope ? std::set<long>{550} : std::set<long>({100, 1000}));
            }
            // Where the materials differ, the slopes at the joint are those within each block, 10
            // and 1. A shared slope may have a value between them, so here it just has to be one.
            if (haveOneSlope)
                EXPECT_EQ(slopes.size(), 1u);
            else
                EXPECT_EQ(slopes, std::set<long>({100, 1000}));
        }
}

// Of an assembly, which is one family. How each zone conducts may be told there, elsewhere or nowhere: then the
// temperature tells whether both are of one material.
TEST_F(CgnsBlocks, OfSolidsOfOneFamilyShareASlopeIfTheyAreOfOneMaterial) {
    // Three blocks in a row, of one material or with another one from x = 4 on. The name tells
    // which of them has a conductivity in the file, and the empty one fits none of the zones.
    for (const bool isOneMaterial : {false, true})
        for (const char* const conductor : {"", "Block 1", "Block 3"}) {
            SCOPED_TRACE(conductor);
            Nodes zones = BlockGrid{
                .blocks = {3, 1, 1}, .cells = {4, 2, 2}, .pressure = [&](double x, double, double) {
                    // Both branches have 40 at x = 4, so the temperature goes on there. Just its
                    // slope changes, from 10 to 1, and that is what reveals a second material.
                    return isOneMaterial || x < 4 ? 10 * x : 36 + x;
                }}.makeZones();
            for (Node& zone : zones) {
                for (Node& part : zone.children)
                    if (part.label == "FlowSolution_t") {
                        // The pressure is the last field of the solution and becomes the
                        // temperature. Without a pressure the zones are solids.
                        part.children.back().name = "Temperature";
                        if (zone.name == conductor)
                            part.children.push_back(array("ThermalConductivity", Reals(16, 5)));
                    }
                zone.children.push_back({"FamilyName", "FamilyName_t", "Solids"});
            }
            writeFile(folder + "assembly.cgns", {base("Base", 3, zones)});
            // The file keeps its name through all cases, so it has to be read again although it is
            // loaded already.
            run("> load filename=" + folder +
                "assembly.cgns, force_reload=true\nUSER VECTOR VARIABLE:Slope\n"
                "  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
            std::set<long> slopes;
            // The joint between the first and the second block. One material shares its slope of
            // 10. With two of them each side keeps its own, whichever zone tells how it conducts.
            for (const float slope : findValuesAt(4, "Slope X"))
                slopes.insert(std::lround(slope));
            EXPECT_EQ(slopes, isOneMaterial ? std::set<long>{10} : std::set<long>({1, 10}));
        }
}

// By the slopes of these alone: nothing else in the file differs, or there is nothing else.
TEST_F(CgnsBlocks, OfAChannelAndAPorousLayerKeepTheSlopesOfHeatAndSubstances) {
    // In the first block the values rise by 10 per cell, in the second by 1. Continued by half a
    // cell both lead to 40 at the joint, so the value goes on and the slope jumps, as it does
    // where the conductivity changes.
    const Reals layer{5, 15, 25, 35, 40.5, 41.5, 42.5, 43.5};
    struct Way {
        const char* name;
        Reals inCells;                 // along x
        Reals besideThird;             // the same in the first row, at the end of the joint
        std::optional<double> through; // m/s; without it the file has no other fields
        std::set<long> slopes;
        std::vector<std::string> variables = {"Oxygen", "Temperature"};
    };
    // In the ways where one slope is expected it follows the cells across the joint: 30 - 22 = 8
    // for the fluid, and 40 - 40 = 0 for the jet. In the layers and conductors the two sides keep
    // their slopes, here 1 and 10 or 0 and 10.
    for (const auto& [name, inCells, besideThird, through, slopes, variables] :
         {Way{"a porous layer", layer, layer, 0, {1, 10}},
          {"a porous layer that ends at a rib", layer, {5, 15, 25, 35, 43.5, 44.5, 45.5, 46.5}, 0, {1, 10}},
          {"two conductors", layer, layer, std::nullopt, {1, 10}, {"ElectricPotential"}},
          {"a conductor beside a gas",
           {5, 15, 25, 35, 0, 0, 0, 0},
           {5, 15, 25, 35, 0, 0, 0, 0},
           0,
           {0, 10},
           {"Potential"}},
          {"one fluid", {10, 12, 16, 22, 30, 40, 52, 66}, {10, 12, 16, 22, 30, 40, 52, 66}, 0, {8}},
          {"streams side by side", {90, 90, 90, 80, 12, 10, 10, 10}, {90, 90, 90, 80, 12, 10, 10, 10}, 0, {-68, -37}},
          {"a flow that is heated before the joint", layer, layer, 1, {1, 10}},
          {"a jet in the joint", {10, 20, 30, 40, 40, 30, 20, 10}, {10, 20, 30, 40, 40, 30, 20, 10}, 1, {0}},
          {"a shock behind the joint", {0, 0, 0, 0, 4, 16, 22, 22}, {0, 0, 0, 0, 4, 16, 22, 22}, 1, {5}},
          {"a flow through the joint", {10, 12, 16, 22, 30, 40, 52, 66}, {10, 12, 16, 22, 30, 40, 52, 66}, 1, {8}}})
        for (const std::string& variable : variables) {
            // Most ways are tried with oxygen and with a temperature, as both spread by the same
            // rules. The potentials have a list of their own.
            SCOPED_TRACE(variable + " in " + name);
            Nodes zones = BlockGrid{
                .blocks = {2, 1, 1}, .cells = {4, 4, 2}, .pressure = [&](double x, double y, double) {
                    // x and y are the middles of cells, so cutting off the fraction of x gives the
                    // number of the cell over both blocks, 0 to 7. Below y = 1 is the first row,
                    // which may have other values.
                    return (y < 1 ? besideThird : inCells)[size_t(x)];
                }}.makeZones();
            for (Node& zone : zones)
                for (Node& part : zone.children)
                    if (part.label == "FlowSolution_t") {
                        part.children.back().name = variable;
                        // The flow along y is 1 m/s in both blocks, so neither is at rest. What
                        // differs between the ways is the velocity through the joint. Without
                        // `through` none of these fields is written, and the values have to speak
                        // for themselves.
                        for (const auto& [field, value] : {std::pair("Density", 1.),
                                                           {"VelocityX", through.value_or(0)},
                                                           {"VelocityY", 1.},
                                                           {"VelocityZ", 0.}})
                            if (through)
                                part.children.push_back(array(field, Reals(32, value)));
                    }
            writeFile(folder + "layer.cgns", {base("Base", 3, zones)});
            // Each way writes the same file anew, hence the forced reload.
            run("> load filename=" + folder +
                "layer.cgns, force_reload=true\nUSER VECTOR VARIABLE:Slope\n"
                "  Recipe = Gradient\n  Variable to Gradient = " +
                variable + "\nEND\n");
            std::set<long> found;
            // Rounded to whole numbers, since the set holds what the nodes of the whole joint
            // have, in the first row and in the others.
            for (const float slope : findValuesAt(4, "Slope X"))
                found.insert(std::lround(slope));
            EXPECT_EQ(found, slopes);
        }
}

// A membrane that no mesh shows parts two flows. Where nothing comes to rest, a front stands in the joint.
TEST_F(CgnsBlocks, HaveTheirOwnSharesOnBothSidesOfAMembraneInTheirJoint) {
    // The shares are the same in both passes. What changes is whether the velocity along the joint
    // comes to rest there.
    for (const bool isMembrane : {true, false}) {
        SCOPED_TRACE(isMembrane ? "a membrane" : "a front");
        openWithSlope(
            "CO2",
            [&](size_t side) {
                Reals shares, speeds;
                for (int cell = 0; cell < 64; ++cell) {
                    // `x` counts within the block, and `toJoint` is the distance from the joint on
                    // either side: 0.5 for the nearest cells, 3.5 for the farthest.
                    const double x = cell % 4 + 0.5, toJoint = side == 0 ? 4 - x : x;
                    // Falls by 1 per metre on both sides. The cells beside the joint have 80 - 3.5
                    // = 76.5 and 24 - 0.5 = 23.5.
                    shares.push_back((side == 0 ? 80 : 24) - x);
                    // At a membrane the speed falls to 0.5 in the cells beside the joint, as
                    // friction makes it. At a front it is 9.5 there, the highest of the block, so
                    // nothing holds the flow.
                    speeds.push_back(isMembrane ? toJoint : 10 - toJoint);
                }
                return Nodes{location("CellCenter"),        array("CO2", shares),       array("Density", Reals(64, 1)),
                             array("VelocityX", Reals(64)), array("VelocityY", speeds), array("VelocityZ", Reals(64))};
            },
            4);
        // The sides of a membrane keep the values of their cells. A front has their mean, (76.5 +
        // 23.5) / 2 = 50.
        EXPECT_EQ(findValuesAt(4, "CO2"), isMembrane ? std::set<float>({23.5, 76.5}) : std::set<float>{50});
        // Within each side of the membrane the slope stays -1. Over a front it follows the fall of
        // 53 between the two cells, so it is far steeper than -5.
        for (const float slope : findValuesAt(4, "Slope X"))
            EXPECT_TRUE(isMembrane ? std::abs(slope + 1) < 0.01 : slope < -5) << slope;
    }
}

// Nine tenths react in each cell of a catalyst. Neither the names of the blocks nor the way the plane looks decide.
TEST_F(CgnsBlocks, ShowWhatTheFlowBringsWhereACatalystBegins) {
    // The reacting half is tried behind and before the joint, with a flow in the matching
    // direction, and the plane with either normal. The single block shows that the rule doesn't
    // hang on a joint being there.
    for (const bool isOneBlock : {false, true})
        for (const int ahead : {1, -1})
            for (const int normal : {1, -1}) {
                SCOPED_TRACE(testing::Message() << isOneBlock << ahead << normal);
                const auto carbonMonoxideAt = [&](double x, double, double) {
                    // For a flow along x the cells at 3.5, 4.5 and 5.5 have 1, 0.1 and 0.01. For
                    // the opposite one it is 0.1, 1 and 1, with the catalyst before the joint. In
                    // both cases the flow brings 1 to x = 4.
                    return std::pow(0.1, std::max(0., std::ceil(ahead * (x - 4))));
                };
                BlockGrid grid{.blocks = {2, 1, 1}, .cells = {4, 2, 2}, .pressure = carbonMonoxideAt};
                if (isOneBlock) {
                    grid.blocks = {1, 1, 1};
                    grid.cells = {8, 2, 2};
                }
                Nodes zones = grid.makeZones();
                // Eight by two by two cells in one block, or half of them in each of two.
                const size_t cells = isOneBlock ? 32 : 16;
                for (Node& zone : zones)
                    for (Node& part : zone.children)
                        if (part.label == "FlowSolution_t") {
                            // The solution has the pressure as its last field, which thereby
                            // becomes the share of carbon monoxide. The fields added after it make
                            // up a flow of density 1 and speed 1.
                            part.children.back().name = "CO";
                            part.children.push_back(array("Density", Reals(cells, 1)));
                            part.children.push_back(array("VelocityX", Reals(cells, ahead)));
                            part.children.push_back(array("VelocityY", Reals(cells)));
                            part.children.push_back(array("VelocityZ", Reals(cells)));
                        }
                writeFile(folder + "catalyst.cgns", {base("Base", 3, zones)});
                run("> load filename=" + folder +
                    "catalyst.cgns, force_reload=true\nPLANE:Front\n  Option = Point and Normal\n"
                    "  Point = 4 [m], 1 [m], 1 [m]\n  Normal = " +
                    std::to_string(normal) + ", 0, 0\nEND\n");
                // A mean of the two cells beside the plane would be 0.55. What passes is the gas
                // that hasn't reacted yet, so the average over the mass flow has to be 1.
                EXPECT_NEAR(calculate("massFlowAve", "Front", "CO"), 1, 0.01);
                // A single block has no boundaries between blocks to ask.
                if (isOneBlock)
                    continue;
                for (const char* side : {"Block 1 to Block 2", "Block 2 to Block 1"})
                    EXPECT_NEAR(calculate("areaAve", side, "CO"), 1, 0.01);
            }
}

// Air comes along x to another block, which begins at 4, or can't get there.
TEST_F(CgnsBlocks, GiveTheNodesOfTheirJointWhatItsFacesHave) {
    // Values and densities along x, four cells in each block, and the set of values that the nodes
    // of the joint may have in the end. One entry means a value in common, two that the sides stay
    // apart.
    struct Way {
        const char *name, *variable;
        Reals inCells, densities; // along x
        std::set<float> inJoint;
        double speed = 10; // for a density of 1
    };
    const Reals air(8, 1.2);
    // Filter: the values lead to 50 from both sides, as 45 + 5 does from behind. Fan: each side
    // continues its own row, -4 - 0.5 and 55 + 0.5. Wave and shock: the means (25 + 16) / 2 = 20.5
    // and (10 + 20) / 2 = 15. A shut valve has no flow worth the name, so 90 and 10 stay on their
    // sides.
    for (const auto& [name, variable, inCells, densities, inJoint, speed] :
         {Way{"filter", "Pressure", {50, 50, 50, 50, 45, 35, 25, 15}, air, {50}},
          {"catalyst", "CO", {1, 1, 1, 1, 0.5, 0.25, 0.125, 0.0625}, air, {1}},
          {"fan", "Pressure", {-1, -2, -3, -4, 55, 54, 53, 52}, air, {-4.5, 55.5}},
          {"wave in a duct", "Pressure", {64, 49, 36, 25, 16, 9, 4, 1}, air, {20.5}},
          {"middle of a jet", "CO", {1, 4, 9, 16, 16, 9, 4, 1}, air, {16}},
          {"shock", "Pressure", {10, 10, 10, 10, 20, 20, 20, 20}, {1, 1, 1, 1, 2, 2, 2, 2}, {15}},
          {"shut valve", "Pressure", {90, 90, 90, 90, 10, 10, 10, 10}, air, {10, 90}, 0},
          {"shut valve that leaks",
           "Pressure",
           {90, 90, 90, 90, 10, 10, 10, 10},
           {9, 9, 9, 9, 1, 1, 1, 1},
           {10, 90},
           1e-3},
          {"two gases at rest", "Pressure", {90, 90, 90, 90, 90, 90, 90, 90}, {9, 9, 9, 9, 1, 1, 1, 1}, {90}, 0}}) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{
            .blocks = {2, 1, 1}, .cells = {4, 2, 2}, .pressure = [&](double x, double, double) {
                return inCells[size_t(x)];
            }}.makeZones();
        for (size_t block = 0; block < zones.size(); ++block)
            for (Node& part : zones[block].children)
                if (part.label == "FlowSolution_t") {
                    // The velocity is divided by the density, so both blocks pass the same mass:
                    // in the shock 10 m/s at a density of 1 and 5 m/s at 2. The density is the
                    // same throughout a block, so entry 0 or 4 of the list stands for it.
                    part.children.back().name = variable;
                    part.children.push_back(array("Density", Reals(16, densities[block * 4])));
                    part.children.push_back(array("VelocityX", Reals(16, speed / densities[block * 4])));
                    part.children.push_back(array("VelocityY", Reals(16)));
                    part.children.push_back(array("VelocityZ", Reals(16)));
                }
        writeFile(folder + "joint.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "joint.cgns, force_reload=true\n");
        std::set<float> found;
        // Rounded to hundredths before they go into the set, so that values which differ by
        // rounding alone count as one.
        for (const float value : findValuesAt(4, variable))
            found.insert(std::round(value * 100) / 100);
        EXPECT_EQ(found, inJoint);
    }
}

// Two blocks of a gas, and a third one. A gas goes on through shocks and flames, however thin they are.
TEST_F(CgnsBlocks, KeepTheDensitiesOfALiquidAndAGasApart) {
    // The third fluid is a liquid, a denser gas or a lighter one. The first two blocks stay the
    // same, so their joint shows that two gases share their density in any case.
    for (const double third : {998.0, 12.0, 0.2}) {
        SCOPED_TRACE(third);
        Nodes zones = BlockGrid{
            .blocks = {3, 1, 1}, .pressure = [&](double x, double, double) {
                // The densities by block: 1 up to x = 2, 2 up to x = 4, then that of the third.
                // They are made as a pressure, because that is the field BlockGrid writes.
                return x < 2 ? 1 : x < 4 ? 2 : third;
            }}.makeZones();
        for (size_t block = 0; block < zones.size(); ++block)
            for (Node& part : zones[block].children)
                if (part.label == "FlowSolution_t") {
                    // The field is found by its name and renamed. A pressure and a velocity of
                    // their own follow, which rise by 1 from block to block.
                    std::ranges::find(part.children, "Pressure", &Node::name)->name = "Density";
                    part.children.push_back(array("Pressure", Reals(8, double(block + 1))));
                    part.children.push_back(array("VelocityX", Reals(8, double(block + 1))));
                }
        const std::string path = folder + "fluids.cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path +
            "\nUSER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Density\nEND\n");
        // The distinct values at a layer of nodes, in thousandths, which is fine enough for
        // densities such as 1.1 and coarse enough to hide rounding.
        const auto valuesAt = [&](const char* variable, float x) {
            std::set<float> values;
            forNodes(variable, [&](const Triplet& at, float value) {
                if (at[0] == x)
                    values.insert(std::round(value * 1000) / 1000);
            });
            return values;
        };
        const bool isLiquid = third > 900;
        EXPECT_EQ(valuesAt("Density", 2).size(), 1u);
        // The gas keeps 2 and the liquid 998. Between gases it is the mean: (2 + 12) / 2 = 7 or (2
        // + 0.2) / 2 = 1.1.
        EXPECT_EQ(valuesAt("Density", 4), isLiquid ? std::set<float>({2, 998}) : std::set{float(2 + third) / 2});
        // The slope rises steeply for the denser gas, from 2 to 12. For the lighter one it falls,
        // and for the liquid each side has just the slope of its own fluid, so no value above 1
        // may occur.
        EXPECT_EQ(*valuesAt("Slope X", 4).rbegin() > 1, third == 12);
        // The velocity and the pressure go on through the joint even where the density doesn't: 2
        // and 3 give 2.5 in all three cases.
        for (const char* variable : {"Pressure", "VelocityX"})
            EXPECT_EQ(valuesAt(variable, 4), std::set{2.5f}) << variable;
    }
}

TEST_F(CgnsBlocks, PassOnTheirFlowWhereTheDensityJumps) {
    // What fills one block: the same density and speed in its 8 cells.
    struct Fluid {
        double density, speed;
    };
    // isOneFluid tells whether the two blocks may share a density at the joint. isOneSpeed is
    // false where a bed begins or ends, since the speed between grains isn't that outside.
    struct Way {
        const char* name;
        Fluid first, second;
        bool isOneFluid = true, isOneSpeed = true;
    };
    // In the flame and the boiling liquid the product of density and speed is the same on both
    // sides, 60 and 1000. At the pond and the oil nothing moves, so the tolerance is 0 as well and
    // exactly no flow is asked for.
    for (const auto& [name, first, second, isOneFluid, isOneSpeed] :
         {Way{"a flame", {4, 15}, {1, 60}},
          {"a liquid that boils", {1000, 1}, {20, 50}},
          {"water pushes air", {1000, 5}, {1, 5}, false},
          {"wind over a pond", {1000, 0}, {1, 0}, false},
          {"oil over water", {1000, 0}, {850, 0}, false},
          {"air between the grains of a bed", {1, 10}, {1, 25}, true, false},
          {"air that leaves the grains of a bed", {1, 25}, {1, 10}, true, false}}) {
        SCOPED_TRACE(name);
        // The solution is written anew below, so the grid provides the places and joints alone.
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}}.makeZones(); // which share 4 m^2 at x = 2
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (const auto& [density, speed] = side == 0 ? first : second; part.label == "FlowSolution_t")
                    part.children = {location("CellCenter"),
                                     array("Density", Reals(8, density)),
                                     array("Pressure", Reals(8, 100)),
                                     array("VelocityX", Reals(8, speed)),
                                     array("VelocityY", Reals(8, side == 0 ? 0 : 7)),
                                     array("VelocityZ", Reals(8, 0))};
        const std::string path = folder + "jump.cgns";
        writeFile(path, {base("Base", 3, zones)});
        // One plane lies in the first block, one in the joint itself. The clip keeps the half of
        // the joint below y = 1.
        run("> load filename=" + path +
            "\nPLANE:Before\n  Option = YZ Plane\n  X = 1.9 [m]\nEND\n"
            "PLANE:Between\n  Option = YZ Plane\n  X = 2 [m]\nEND\n"
            "ISO CLIP:Half\n  Location List = Block 1 to Block 2\n  ISO CLIP LIMITER:Below\n    Variable = Y\n"
            "    Value = 1 [m]\n    Visibility Filter = Less Than\n  END\nEND\n");
        // Over 4 m^2 the flame passes 4 * 4 * 15 = 240 kg/s on both sides. Water that pushes air
        // has 20000 on its own side and 20 on the other.
        const double flow = 4 * first.density * first.speed, otherFlow = 4 * second.density * second.speed;
        EXPECT_NEAR(calculate("massFlow", "Before"), -flow, 1e-5 * flow);
        // Both sides of the joint are asked for separately, and each has to tell the flow of its
        // own block. The sign differs because their normals point in opposite directions.
        EXPECT_NEAR(calculate("massFlow", "Block 1 to Block 2"), -flow, 1e-5 * flow);
        EXPECT_NEAR(calculate("massFlow", "Block 2 to Block 1"), otherFlow, 1e-5 * flow);
        EXPECT_NEAR(calculate("massFlow", "Half"), -flow / 2, 1e-5 * flow);
        if (isOneFluid) { // a plane at the end of a bed has the flow outside it
            // For a bed that air enters these are 40 and 100 kg/s, and for one that it leaves 100
            // and 40. The plane has the lower one in both cases, which is that outside the grains.
            EXPECT_NEAR(calculate("massFlow", "Between"), -std::min(flow, otherFlow), 1e-5 * flow);
        }
        // The momentum is taken with the mean speed where the flow goes on, and with that of the
        // first block where grains make it faster.
        const double speed = isOneSpeed ? (first.speed + second.speed) / 2 : first.speed;
        // The pressure gives 100 Pa * 4 m^2 = 400 N. In the flame the flow adds 240 kg/s * 37.5
        // m/s = 9000 N.
        EXPECT_NEAR(calculate("force_x", "Block 1 to Block 2"), 400 + flow * speed, 1e-5 * (400 + flow * second.speed));
        EXPECT_NEAR(calculate("areaAve", "Block 1 to Block 2", "Density"), first.density, 1e-3 * first.density);
        // Where it is one fluid, the second side has the density of the first as well, from which
        // the flow comes. Different fluids keep their own.
        EXPECT_NEAR(calculate("areaAve", "Block 2 to Block 1", "Density"), isOneFluid ? first.density : second.density,
                    1e-3 * first.density);
    }
}

// Which may be there for a contour: the file doesn't tell what "Pressure" is relative to.
TEST_F(CgnsBlocks, PressAsHardBesideAnAbsolutePressure) {
    // The absolute pressure is either a field of the file or a variable made from the relative
    // one. Neither may change what the force is computed from.
    for (const bool isInFile : {true, false}) {
        SCOPED_TRACE(isInFile);
        Nodes zones =
            BlockGrid{.blocks = {1, 1, 1}, .pressure = [](double, double, double) { return 100; }}.makeZones();
        for (Node& part : zones[0].children)
            if (part.label == "FlowSolution_t" && isInFile)
                part.children.push_back(array("Absolute Pressure", Reals(8, 101425)));
        const std::string path = folder + (isInFile ? "told.cgns" : "made.cgns");
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path +
            (isInFile ? "\n"
                      : "\nUSER SCALAR VARIABLE:Absolute Pressure\n  Expression = Pressure + 101325 [Pa]\nEND\n"));
        // 100 + 101325 Pa. This makes sure that the second pressure is really there before the
        // force is looked at.
        EXPECT_NEAR(calculate("areaAve", "High Z", "Absolute Pressure"), 101425, 0.1);
        // 100 Pa on 2 m x 2 m. With the absolute pressure it would be 405700 N.
        EXPECT_NEAR(calculate("force_z", "High Z"), 400, 1e-3);
    }
}

// 12 kg/(m^2 s) of air leave a bed, of which it fills a half, at the joint.
TEST_F(CgnsBlocks, CountTheFlowOfAPhaseInItsShareOfTheSpace) {
    // How a file may name the fields of a phase and its companions. isOfPhase tells whether
    // density and velocity belong to the phase alone, so that its share of the space counts for
    // the flow.
    struct Way {
        const char* name;
        std::vector<std::pair<std::string, std::array<double, 2>>> others; // numbers in both blocks
        bool isOfPhase;
        std::string fluid{};
        std::array<double, 2> density = {1.2, 1.2};
        // The default takes the member `fluid` of the same object, which works because that is
        // declared before it and so has its value already. One way sets it to nothing, where the
        // phases have names but the velocity belongs to them all.
        std::string moving = fluid; // what the velocity belongs to
    };
    // The fluid fills a half of the first block and the whole of the second.
    const std::array<double, 2> share = {0.5, 1}, none = {0, 0};
    // A second velocity or the density of grains shows that there are several phases. Means over
    // time also come with a second velocity or density, but are no phase, so the share must not
    // count there.
    for (const auto& [name, others, isOfPhase, fluid, density, moving] :
         {Way{"grains with a velocity", {{"VelocityCoarse", none}, {"VolumeFractionCoarse", {0.5, 0}}}, true},
          {"grains with a density", {{"Coarse_Velocity_", none}, {"Coarse_Density", {2500, 2500}}}, true},
          {"each with a name", {{"Grains.Velocity", none}}, true, "Air."},
          {"names with hyphens", {{"phase-2.Velocity", none}}, true, "phase-1."},
          {"names with points", {{"Sand 0.1mm.Velocity", none}}, true, "air-1.2."},
          {"names, but one velocity", {{"Grains.Density", {2500, 2500}}}, true, "Air.", {1.2, 1.2}, ""},
          {"a mixture through which bubbles rise",
           {{"VelocityGas", {25, 10}}, {"VolumeFractionGas", {0.5, 0}}},
           false,
           "",
           {1.2, 2.4}},
          {"one velocity for all", {{"DensityWater", {1000, 1000}}, {"VolumeFractionWater", {0.5, 0}}}, false},
          {"means over time", {{"VelocityMean", {20, 10}}, {"VolumeFractionMean", {0.4, 0.9}}}, false},
          {"means of the density alone", {{"VelocityMean", {20, 10}}, {"DensityMean", {1.2, 1.2}}}, false}}) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}}.makeZones(); // which share 4 m^2 at x = 2
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    part.children = {location("CellCenter"), array("Pressure", Reals(8, 100))};
                    const auto add = [&](const std::string& field, double value) {
                        part.children.push_back(array(field, Reals(8, value)));
                    };
                    // A velocity has its value along x and zeros in the other two directions. The
                    // letter of the axis goes behind the name, so "Coarse_Velocity_" becomes
                    // "Coarse_Velocity_X".
                    const auto addVector = [&](const std::string& field, double value) {
                        for (const char* axis : {"X", "Y", "Z"})
                            add(field + axis, *axis == 'X' ? value : 0);
                    };
                    add(fluid + "Density", density[side]);
                    add(fluid + "VolumeFraction", share[side]);
                    // The fluid is faster where it has less room: 20 m/s between the grains and 10
                    // behind them. Density times share times speed is 12 on both sides.
                    addVector(moving + "Velocity", 10 / share[side]);
                    // Names with "Velocity" in them are written as three components, the others as
                    // a single field.
                    for (const auto& [field, values] : others)
                        field.find("Velocity") == field.npos ? add(field, values[side])
                                                             : addVector(field, values[side]);
                }
        const std::string path = folder + "bed.cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path + "\nPLANE:Inside\n  Option = YZ Plane\n  X = 1 [m]\nEND\n");
        // In the first block 1.2 * 0.5 * 20 * 4 = 48 kg/s if the share counts, and 1.2 * 20 * 4 =
        // 96 if it doesn't.
        EXPECT_NEAR(evaluate(fluid + "massFlow()@Inside"), isOfPhase ? -48 : -96, 1e-3);
        // At the joint the share jumps from a half to the whole and the speed from 20 to 10. Both
        // sides must still tell the same flow.
        if (isOfPhase) {
            EXPECT_NEAR(evaluate(fluid + "massFlow()@Block 1 to Block 2"), -48, 1e-3);
            EXPECT_NEAR(evaluate(fluid + "massFlow()@Block 2 to Block 1"), 48, 1e-3);
        }
    }
}

TEST_F(CgnsBlocks, LetAPhasePassAPlaneInTheirJointThatTheFileDoesntList) {
    // Nothing in the file tells of the joint, so it has to be found by the places of the nodes.
    // The plane lies exactly in it.
    Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .hasJoints = false}.makeZones(); // which share 4 m^2 at x = 2
    for (Node& zone : zones)
        for (Node& part : zone.children)
            if (part.label == "FlowSolution_t") {
                part.children = {location("CellCenter"), array("Air.Density", Reals(8, 1.2)),
                                 array("Air.VolumeFraction", Reals(8, 1))};
                // The phase is the one fluid of the file and fills the whole space, so the flow is
                // 1.2 * 10 * 4 = 48 kg/s against the normal of the plane.
                for (const auto& [field, value] :
                     {std::pair("Air.VelocityX", 10), {"Air.VelocityY", 0}, {"Air.VelocityZ", 0}})
                    part.children.push_back(array(field, Reals(8, value)));
            }
    const std::string path = folder + "phase.cgns";
    writeFile(path, {base("Base", 3, zones)});
    run("> load filename=" + path + "\nPLANE:Between\n  Option = YZ Plane\n  X = 2 [m]\nEND\n");
    EXPECT_NEAR(evaluate("Air.massFlow()@Between"), -48, 1e-3);
}

// Bubbles rise in a column beside a jacket of cooling water, whose solver names no phase. Some files have all fields in
// all zones.
TEST_F(CgnsBlocks, CountAPhaseOnlyWhereItIs) {
    // In the second pass the jacket has the fields of the air too, filled with zeros. The results
    // must be the same as without them.
    for (const bool isFilled : {false, true}) {
        // The two blocks lie side by side along y. So a plane across z cuts both of them, 4 m^2
        // each.
        Nodes zones = BlockGrid{.blocks = {1, 2, 1}}.makeZones(); // of 2 x 2 x 2 m
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    part.children = {location("CellCenter"), array("Pressure", Reals(8, side == 0 ? 100 : 300)),
                                     array("Temperature", Reals(8, 300))};
                    // Just the column has the phase in the names of its fields. The water has a
                    // plain density and velocity.
                    const std::string phase = side == 0 ? "Air." : "";
                    for (const auto& [field, value] : {std::pair("Density", side == 0 ? 1.2 : 998),
                                                       {"VelocityX", 0},
                                                       {"VelocityY", 0},
                                                       {"VelocityZ", side == 0 ? 10 : -1}})
                        part.children.push_back(array(phase + field, Reals(8, value)));
                    if (side == 0)
                        part.children.push_back(array("Air.VolumeFraction", Reals(8, 0.5)));
                    if (side == 0 || isFilled)
                        part.children.push_back(array("Air.Temperature", Reals(8, side == 0 ? 350 : 0)));
                    for (const char* field : {"Density", "VolumeFraction", "VelocityX", "VelocityY", "VelocityZ"})
                        if (side == 1 && isFilled)
                            part.children.push_back(array(std::string("Air.") + field, Reals(8)));
                }
        const std::string path = folder + "jacket.cgns";
        writeFile(path, {base("Base", 3, zones)});
        // The file is written under the same name again, so the case is closed before it is
        // loaded.
        run("> close\n> load filename=" + path + "\nPLANE:Across\n  Option = XY Plane\n  Z = 1 [m]\nEND\n");
        EXPECT_EQ(store.getPhases(7, domains()[0]), Names{"Fluid"});
        // Over the column alone: 1.2 * 0.5 * 10 * 4 = 24 kg/s. The water that runs down in the
        // jacket isn't air.
        EXPECT_NEAR(evaluate("Air.massFlow()@Across"), -24, 1e-3);
        // The mean would fall to 175 if the zeros of a filled jacket counted.
        EXPECT_NEAR(evaluate("areaAve(Air.Temperature)@Across"), 350, 1e-3);
        const double whole = evaluate("force_z()@Across"); // of both
        // Air presses with 100 * 4 = 400 N and carries 24 * 10 = 240 N of momentum. Water presses
        // with 300 * 4 = 1200 N and carries 998 * 1 * 1 * 4 = 3992 N.
        EXPECT_NEAR(std::abs(whole), 400 + 240 + 1200 + 3992, 0.1);
        // Both blocks get a second instance. The force over all of them has to double, so each
        // copy counts both with its phase and without one.
        for (const std::string& domain : domains())
            run("DATA READER:\nCASE: Case jacket\nDOMAIN: " + ZAQPath(domain).getLastName() +
                "\nNumber of Data Instances = 2\nEND\nEND\nEND\n");
        EXPECT_NEAR(evaluate("force_z()@Across"), 2 * whole, 0.1);
    }
}

// Some solvers tell the true velocity between the grains, perhaps that of each phase. Here it rises from the walls, and
// in prisms the cells on one side of the joint stand beside those on the other.
TEST_F(CgnsBlocks, KeepTheirVelocitiesWhereAPorousZoneBeginsBetweenPrisms) {
    // The velocity in the second block is divided by this, so it is the true one between the
    // grains while the flow stays the same.
    constexpr double porosity = 0.7;
    constexpr int height = 6;
    for (const std::string phase : {"", "Air."}) {
        SCOPED_TRACE(phase);
        // Prisms are cut from the hexahedra, which needs lists of cells.
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {4, height, 2}, .isUnstructured = true}.makeZones();
        for (const size_t side : {0u, 1u}) {
            cutIntoPrisms(zones[side], prismsAlongZ);
            Reals speeds;
            // 4 * 6 * 2 = 48 cells in a block, and two prisms from each. Their middles lie at a
            // third and two thirds of the height of the cell, so the two get different speeds.
            for (size_t cell = 0; cell < 8 * height; ++cell)
                for (const double part : {1. / 3, 2. / 3}) {
                    const double y = double(cell / 4 % height) + part;
                    // A profile that is 0 at both walls, y = 0 and y = 6, and 9 in the middle.
                    speeds.push_back(y * (height - y) / (side == 0 ? 1 : porosity));
                }
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t")
                    part.children = {location("CellCenter"),
                                     array(phase + "Density", Reals(speeds.size(), 1)),
                                     array(phase + "VolumeFraction", Reals(speeds.size(), 1)),
                                     array("Pressure", Reals(speeds.size(), 100)),
                                     array(phase + "VelocityX", speeds),
                                     array(phase + "VelocityY", Reals(speeds.size())),
                                     array(phase + "VelocityZ", Reals(speeds.size()))};
        }
        const std::string path = folder + "porous.cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path + "\n");
        // A variable that the engine is expected to provide for this file, with the names of a
        // phase and without.
        EXPECT_NE(store.getVariableObject("Force"), nullptr) << "which is turned with copies";
        // The profile y * (6 - y) has the integral 6^3 / 6 = 36, and the joint is 2 m wide, so the
        // flow is 72 kg/s.
        const double flow = 2 * std::pow(height, 3) / 6;
        // The first side has to tell 72 and the second 72 / 0.7, about 103, as the share in the
        // file is 1 on both sides. Means over the joint would bring the two closer together. The
        // tolerance of a twentieth is for the coarse steps of the profile.
        EXPECT_NEAR(evaluate(phase + "massFlow()@Block 1 to Block 2"), -flow, 0.05 * flow);
        EXPECT_NEAR(evaluate(phase + "massFlow()@Block 2 to Block 1"), flow / porosity, 0.05 * flow);
    }
}

// What lies a little behind the last prisms is beside them, and tells nothing of the way to the opening. Each step
// behind these tells of its own change: so a front is seen as such.
TEST_F(CgnsBlocks, TellTheirPressureAtAnOpeningBehindPrisms) {
    constexpr int width = 4;
    // A pressure given by the distance from the opening, and the value it should have there. The
    // first rises evenly from 100, so continued to the opening it is 100. The second has 400 in
    // the last cells and drops behind them.
    const struct {
        const char* name;
        int length;
        std::function<double(double)> pressure; // by the way from the opening
        double atOpening;
    } cases[] = {{"three in a row", 3, [](double way) { return 100 + way; }, 100},
                 {"a front", 6, [](double way) { return way < 1   ? 400
                                                        : way < 2 ? 320
                                                                  : 300; }, 400}};
    for (const auto& each : cases) {
        const int length = each.length;
        Node zone = BlockGrid{.blocks = {1, 1, 1}, .cells = {length, width, 2}, .isUnstructured = true}.makeZones()[0];
        cutIntoPrisms(zone, prismsAlongZ);
        Reals pressure;
        // Two values for each hexahedron, as it is cut into two prisms whose middles are 2 / 3 and
        // 1 / 3 of a cell from its lower end.
        for (int cell = 0; cell < length * width * 2; ++cell)
            for (const double part : {2. / 3, 1. / 3})
                pressure.push_back(each.pressure(length - cell % length - part));
        // The boundary "High X" has to be in the list, as the result of the search is used at
        // once. As an outflow it is an opening and no wall.
        for (Node& part : zone.children)
            if (part.label == "FlowSolution_t")
                part.children = {location("CellCenter"),
                                 array("Density", Reals(pressure.size(), 1)),
                                 array("Pressure", pressure),
                                 array("VelocityX", Reals(pressure.size(), 1)),
                                 array("VelocityY", Reals(pressure.size())),
                                 array("VelocityZ", Reals(pressure.size()))};
            else if (part.label == "ZoneBC_t")
                std::ranges::find(part.children, "High X", &Node::name)->data = "BCOutflow";
        const std::string path = folder + "prisms.cgns";
        writeFile(path, {base("Base", 3, {zone})});
        run("> load filename=" + path + "\n");
        // The least and the greatest value are compared with the same number, so the whole opening
        // has to have it, not just its mean.
        for (const char* extreme : {"minVal", "maxVal"})
            EXPECT_NEAR(calculate(extreme, "High X", "Pressure"), each.atOpening, 0.01) << each.name << ": " << extreme;
    }
}

TEST_F(CgnsBlocks, AreOneFlowWhereTheirFluidsMix) {
    using Layers = std::array<double, 4>; // of cells across the joint, two on each side
    // The fluids across a joint, cell by cell, and whether they are one flow. If so the sides
    // share their properties there, else each keeps its own.
    struct Way {
        const char* name;
        Layers density, conductivity, temperature;
        bool isOneFlow;
    };
    // The cells within a block tell how far a value spreads: fuel gas and air have mixed a little
    // on both sides. Warm oil over water gets lighter with height on both sides as it expands, and
    // still the step between them is that of two fluids.
    for (const auto& [name, density, conductivity, temperature, isOneFlow] :
         {Way{"fuel gas beside air", {1.2, 1.17, 0.68, 0.65}, {26, 26.5, 33.5, 34}, {300, 300, 300, 300}, true},
          {"hot and cold gas that have just met", {1.2, 1.2, 0.6, 0.6}, {26, 26, 50, 50}, {300, 300, 600, 600}, true},
          {"hot and cold water", {998, 997, 966, 965}, {600, 602, 668, 670}, {300, 302, 358, 360}, true},
          {"warm water under oil", {998, 998, 850, 850}, {600, 600, 130, 130}, {340, 337, 315, 310}, false},
          {"warm oil over water, as they expand",
           {995, 993, 853, 850},
           {600, 602, 130, 130},
           {310, 314, 335, 340},
           false},
          {"air over a hot wick", {1.2, 1.2, 1.2, 1.2}, {26, 26, 5000, 5000}, {300, 305, 339.7, 340}, false}}) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}}.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    part.children = {location("CellCenter"), array("Pressure", Reals(8, 100)),
                                     array("VelocityX", Reals(8)), array("VelocityY", Reals(8, 5)),
                                     array("VelocityZ", Reals(8))};
                    // Each of the three fields has four layers along x. A block has two cells in
                    // that direction, so cell % 2 picks the layer and the side adds 2.
                    for (const auto& [field, layers] : {std::pair("Density", density),
                                                        {"ThermalConductivity", conductivity},
                                                        {"Temperature", temperature}}) {
                        Reals values;
                        for (size_t cell = 0; cell < 8; ++cell)
                            values.push_back(layers[2 * side + cell % 2]);
                        part.children.push_back(array(field, values));
                    }
                }
        const std::string path = folder + "mixed.cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path +
            "\nUSER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // The sides are expected to have the same density and conductivity in one flow. Else they
        // differ by the step between the cells beside the joint, of which a tenth is allowed as
        // deviation. The small constant is for a step of 0, as with the density of air over a
        // wick.
        for (const auto& [field, layers] : {std::pair("Density", density), {"ThermalConductivity", conductivity}}) {
            const double own = calculate("areaAve", "Block 1 to Block 2", field),
                         other = calculate("areaAve", "Block 2 to Block 1", field);
            EXPECT_NEAR(other - own, isOneFlow ? 0 : layers[2] - layers[1],
                        0.1 * std::abs(layers[2] - layers[1]) + 1e-6)
                << field;
        }
        // Solvers have it flow from one middle to the other, however thin the layers are in which the temperature
        // changes.
        const double heat = 2 * (temperature[2] - temperature[1]) / (1 / conductivity[1] + 1 / conductivity[2]);
        for (const char* joint : {"Block 1 to Block 2", "Block 2 to Block 1"})
            if (!isOneFlow) {
                // The conductivity and the slope of the same side are multiplied, so both sides
                // must pass this heat although their slopes differ.
                EXPECT_NEAR(calculate("areaAve", joint, "ThermalConductivity") * calculate("areaAve", joint, "Slope X"),
                            heat, 0.01 * std::abs(heat))
                    << joint;
            }
    }
}

// Multiplied with the slope on a side these give the heat that the side tells.
constexpr std::array<double, 2> conductivityOfFluids{1, 20}; // of a gas, and of a liquid under it

// What one of them has in its cells. `eddies`: the viscosity of those in the gas.
static Nodes makeGasOverLiquid(size_t side, const Reals& temperature, double eddies = 0) {
    // Lists the fields of one block of 8 cells. Density and conductivity set gas and liquid apart,
    // and both stream along the surface at 5 m/s, not through it. The eddies are given to the gas
    // alone.
    return {location("CellCenter"),
            array("Density", Reals(8, side == 0 ? 1 : 1000)),
            array("Pressure", Reals(8, 100)),
            array("Temperature", temperature),
            array("ThermalConductivity", Reals(8, conductivityOfFluids[side])),
            array("VelocityX", Reals(8)),
            array("VelocityY", Reals(8)),
            array("VelocityZ", Reals(8, 5)),
            array("ViscosityEddy", Reals(8, side == 0 ? eddies : 0)),
            array("ViscosityMolecular", Reals(8, 1))};
}

// Its own cells tell what heat a liquid conducts to its surface, where a gas alone takes or brings less than that.
TEST_F(CgnsBlocks, KeepTheHeatOfALiquidWhoseSurfaceMakesLosesOrPassesOnMore) {
    // At rest the two half cells resist by 0.5 + 0.5 / 20 = 0.525, so 37.1 K drive 70.7 W/m^2.
    // Under lamps the liquid falls from 350 to 340, which makes its surface 355. The gas then
    // takes 2 * (355 - 302) = 106, and the liquid passes 20 * -10 = -200 inwards.
    const struct {
        const char* name;
        std::array<double, 4> temperature; // of cells across the surface, two of gas and two of the liquid
        double eddies;                     // their viscosity, beside that of the fluid
        std::array<double, 2> heat;
    } cases[] = {{"at rest", {300, 302, 339.1, 341}, 0, {2 * 37.1 / 1.05, 2 * 37.1 / 1.05}},
                 {"under lamps", {300, 302, 350, 340}, 0, {2 * 53, -200}},
                 {"evaporates into air as warm", {340, 340, 340, 350}, 0, {-10, 200}},
                 {"boils under air", {300, 302, 340, 340}, 0, {2 * 38, 0}},
                 {"gives it to eddies", {300, 302, 340, 350}, 100, {200, 200}},
                 {"under lamps and turbulent air", {300, 302, 350, 340}, 100, {2 * 53, -200}}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        // The four temperatures are taken as layers along x, two for each side, and are the same
        // in all rows.
        openWithSlope("Temperature", [&](size_t side) {
            Reals temperature;
            for (size_t cell = 0; cell < 8; ++cell)
                temperature.push_back(each.temperature[2 * side + cell % 2]);
            return makeGasOverLiquid(side, temperature, each.eddies);
        });
        // Both sides have their own expected heat, since a surface may give off or take up some of
        // it. They are equal where it does neither.
        for (const auto& [side, joint] : {std::pair(0u, "Block 1 to Block 2"), {1u, "Block 2 to Block 1"}})
            EXPECT_NEAR(conductivityOfFluids[side] * calculate("areaAve", joint, "Slope X"), each.heat[side], 0.1)
                << joint;
    }
}

// Much more heat runs along the surface of this liquid than through it, as beside a wall of metal. So its slope changes
// within the first cells, which seem to pass more than the gas takes.
TEST_F(CgnsBlocks, PassWhatBothConductWhereMoreHeatRunsAlongTheirJoint) {
    // The heat that passes between the two cells at the surface, by rows. The liquid is 30 K
    // warmer than the gas in the first row and 10 K colder in the second, which over a resistance
    // of 0.525 gives 57.1 and -19.0.
    const std::array<double, 2> outer{60 / 1.05, -20 / 1.05}; // the heat, by the liquid's rows
    // Each list has two cells along x for the first row, then two for the second. Within the
    // liquid the temperature changes by about 43 and -41 from cell to cell, so its slope times 20
    // would be some 15 times the heat that the gas takes.
    const std::array<Reals, 2> temperature{Reals{299, 300, 300.5, 300},
                                           {330, 330 + 40 + outer[0] / 20, 290, 290 - 40 + outer[1] / 20}};
    openWithSlope("Temperature", [&](size_t side) {
        Reals inCells = temperature[side];
        // The second layer along z is a copy of the first, which makes the 8 cells of a block.
        inCells.insert(inCells.end(), temperature[side].begin(), temperature[side].end());
        return makeGasOverLiquid(side, inCells);
    });
    for (const auto& [side, joint] : {std::pair(0u, "Block 1 to Block 2"), {1u, "Block 2 to Block 1"}}) {
        // The two rows have heat in opposite directions. So the greatest slope on a side belongs
        // to the first row and the least to the second.
        EXPECT_NEAR(conductivityOfFluids[side] * calculate("maxVal", joint, "Slope X"), outer[0], 0.1) << joint;
        EXPECT_NEAR(conductivityOfFluids[side] * calculate("minVal", joint, "Slope X"), outer[1], 0.1) << joint;
    }
}

// The second block has no temperature, not even beside the first.
TEST_F(CgnsBlocks, TellWhichOfThemLacksAGradient) {
    // Both blocks have a pressure, so both are fluids. The second can't be told as a mere solid
    // and its lack has to be named.
    openWithSlope("Temperature", [](size_t side) {
        Nodes fields = {location("CellCenter"), array("Pressure", Reals(8, 100))};
        if (side == 0)
            fields.push_back(array("Temperature", Reals{300, 310, 300, 310, 300, 310, 300, 310}));
        return fields;
    });
    run("PLANE:Along\n  Option = XY Plane\n  Z = 0.6 [m]\nEND\n");
    // What loading and defining may have said isn't meant here, just what the calculation says.
    warnings.clear();
    // The plane cuts 2 x 2 m of each block. The slope is 10 K/m in the first, which gives 40, and
    // the second adds nothing.
    EXPECT_NEAR(calculate("areaInt", "Along", "Slope X"), 4 * 10, 1e-3);
    // An assertion and not a mere expectation, because the next line reads the first warning.
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_EQ(warnings[0], "'Slope X' has no values in 'Block 2': 'areaInt' leaves that out of 'Along'.");
}

// The shear stress goes on from one melt into another, not the slope of the velocity.
TEST_F(CgnsBlocks, KeepTheirShearWhereTheViscosityJumps) {
    // In the first case the speeds lead to 17.5 from both sides: 15 + 2.5 and 18 - 0.5. The shear
    // is the same too, 200 * 5 and 1000 * 1, so both keep their slopes. In the other two the slope
    // is the 3 m/s between the cells at the joint.
    const struct {
        const char* name;
        std::array<double, 4> viscosity; // of cells across the joint, two on each side
        std::array<double, 2> slopes;
        double jump;
        const char* other;
    } cases[] = {{"two grades of a polymer", {200, 200, 1000, 1000}, {5, 1}, 800, "Displacement"},
                 {"a melt that is thinner beside its wall", {80, 200, 1000, 2000}, {3, 3}, 0, "Displacement"},
                 {"hot and cold water with eddies", {200, 200, 1000, 1000}, {3, 3}, 0, "ViscosityEddy"}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        openWithSlope("Velocity v", [&](size_t side) {
            Reals speed, viscosity;
            for (size_t cell = 0; cell < 8; ++cell) {
                // 10 and 15 m/s in the first block, 18 and 19 in the second. These are the same in
                // all cases, so that just the viscosities decide.
                speed.push_back(side == 0 ? 10 + 5 * double(cell % 2) : 18 + double(cell % 2));
                viscosity.push_back(each.viscosity[2 * side + cell % 2]);
            }
            // `other` adds a field with a huge value in both blocks. As a displacement it has no
            // bearing on the shear. As the viscosity of eddies it outweighs the step between the
            // molecular ones.
            return Nodes{location("CellCenter"),           array("Density", Reals(8, 780)),
                         array("Pressure", Reals(8, 100)), array("VelocityX", Reals(8)),
                         array("VelocityY", speed),        array("VelocityZ", Reals(8)),
                         array(each.other, Reals(8, 1e6)), array("ViscosityMolecular", viscosity)};
        });
        for (const auto& [side, joint] : {std::pair(0u, "Block 1 to Block 2"), {1u, "Block 2 to Block 1"}})
            EXPECT_NEAR(calculate("areaAve", joint, "Slope X"), each.slopes[side], 0.01) << joint;
        // The file's "ViscosityMolecular" is asked for under the engine's name. Two melts keep the
        // step of 800 between them, one fluid has the same value on both sides.
        EXPECT_NEAR(calculate("areaAve", "Block 2 to Block 1", "Dynamic Viscosity") -
                        calculate("areaAve", "Block 1 to Block 2", "Dynamic Viscosity"),
                    each.jump, 0.01);
    }
}

// Their surface may lie in the last cells below a joint, or in that itself. A bed stays another flow.
TEST_F(CgnsBlocks, AreOneFlowWhereAFractionTellsWaterFromAir) {
    using Layers = std::array<double, 9>; // of cells across the joints of three blocks
    // Nine layers of cells over three blocks, with joints at x = 3 and x = 6. The first joint has
    // a bed on one side, at the second water may meet air.
    struct Way {
        const char* name;
        Layers fraction, conductivity;
        double heavier; // what fills the cells, than air
        double atSurface;
    };
    // In the first way the last water cell is filled by 0.75 and the air beyond has 0, so the
    // joint gets 0.375. In the second the surface is the joint, with the mean of 1 and 0. In the
    // third there is air on both sides, and 1 it stays.
    for (const auto& [name, fraction, conductivity, heavier, atSurface] :
         {Way{"a bed in water under air",
              {1, 1, 1, 1, 1, 0.75, 0, 0, 0},
              {5000, 5000, 5000, 600, 600, 450, 26, 26, 26},
              999,
              0.375},
          {"the same with the surface in the joint",
           {1, 1, 1, 1, 1, 1, 0, 0, 0},
           {5000, 5000, 5000, 600, 600, 600, 26, 26, 26},
           999,
           0.5},
          {"air that leaves a bed",
           {0.4, 0.4, 0.4, 1, 1, 1, 1, 1, 1},
           {5000, 5000, 5000, 26, 26, 26, 26, 26, 26},
           0,
           1}}) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{.blocks = {3, 1, 1}, .cells = {3, 2, 2}}.makeZones();
        for (size_t block = 0; block < 3; ++block)
            for (Node& part : zones[block].children)
                if (part.label == "FlowSolution_t") {
                    Reals fractions, densities, conductivities;
                    for (size_t cell = 0; cell < 12; ++cell) {
                        const size_t layer = 3 * block + cell % 3;
                        fractions.push_back(fraction[layer]);
                        // With `heavier` = 999 a cell full of water has a density of 1000 and one
                        // of air 1. A share of 0.75 gives 750.25. In the third way it is 0 and the
                        // density the same everywhere.
                        densities.push_back(1 + heavier * fraction[layer]);
                        conductivities.push_back(conductivity[layer]);
                    }
                    part.children = {location("CellCenter"),
                                     array("VolumeFraction", fractions),
                                     array("Density", densities),
                                     array("ThermalConductivity", conductivities),
                                     array("Pressure", Reals(12, 100)),
                                     array("VelocityX", Reals(12)),
                                     array("VelocityY", Reals(12, 5)),
                                     array("VelocityZ", Reals(12))};
                }
        const std::string path = folder + "water.cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path + "\n");
        // The bed conducts otherwise than what is behind it, so both sides keep their value. At
        // the other joint there is one flow and so one value, although water conducts much better
        // than air.
        EXPECT_EQ(findValuesAt(3, "ThermalConductivity").size(), 2u);
        EXPECT_EQ(findValuesAt(6, "ThermalConductivity").size(), 1u);
        EXPECT_EQ(findValuesAt(6, "VolumeFraction"), std::set{float(atSurface)});
    }
}

// Some writers give solids a pressure, or all that a flow has, as zeros or with the pressure of their surroundings.
TEST_F(CgnsBlocks, AreSolidWhereNothingFlows) {
    using Fields = std::vector<std::pair<const char*, double>>;
    // What the second block has in the file, whether it is a solid, and whether the two keep their
    // own values at the joint. `first` are the fields of the first block, a flow unless a way says
    // otherwise.
    struct Way {
        const char* name;
        Fields others;
        bool isSolid, isApart;
        Fields first = {{"Pressure", 5}, {"VelocityX", 1}};
        double noise = 0; // in the second pressure
        std::string variable = "Temperature";
    };
    constexpr double noNumber = std::numeric_limits<double>::quiet_NaN();
    const Fields rest{{"Pressure", 5}, {"VelocityX", 0}};
    // Zeros, no numbers and rounding in the last digits don't make a flow: a speed of 1e-12 is
    // left over, one of 1e-7 is convection. A pressure that varies by 0.01 marks a gas at rest,
    // one that varies by 1e-6 doesn't. Beside a fluid at rest a block at rest with the same
    // pressure is one with it.
    for (const auto& [name, others, isSolid, isApart, first, noise, variable] :
         {Way{"a temperature alone", {}, true, true},
          {"a membrane in a run without temperatures", {}, true, true, {{"Pressure", 5}, {"VelocityX", 1}}, 0, "CO2"},
          {"a pressure without a velocity", {{"Pressure", 5}}, true, true},
          {"zeros", {{"Pressure", 0}, {"VelocityX", 0}}, true, true},
          {"no numbers", {{"Pressure", noNumber}, {"VelocityX", noNumber}}, true, true},
          {"what a solver leaves over",
           {{"Pressure", 0}, {"VelocityX", 1e-12}},
           true,
           true,
           {{"Pressure", 5}, {"VelocityX", 1}},
           1e-6},
          {"convection that begins", {{"Pressure", 0}, {"VelocityX", 1e-7}}, false, false},
          {"a light gas at rest",
           {{"Pressure", 0}, {"VelocityX", 0}},
           false,
           false,
           {{"Pressure", 5}, {"VelocityX", 1}},
           0.01},
          {"one pressure and no flow", rest, false, true},
          {"the same beside a fluid at rest", rest, false, false, rest},
          {"a flow into a vacuum", {{"Pressure", 0}, {"VelocityX", 1}}, false, false}}) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    part.children = {location("CellCenter"), array(variable, Reals(27, side == 0 ? 300 : 400))};
                    for (const auto& [field, value] : side == 0 ? first : others) {
                        Reals values(27, value);
                        // Adds the noise to the pressure of the second block alone, in every
                        // second cell. So neighbours differ, and the field can't be taken for a
                        // constant.
                        for (size_t cell = 0; side == 1 && field == std::string_view("Pressure") && cell < 27;
                             cell += 2)
                            values[cell] += noise;
                        part.children.push_back(array(field, values));
                    }
                }
        const std::string path = folder + "flows.cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path + "\n");
        // With 300 and 400 in the cells the joint has both values or their mean.
        EXPECT_EQ(findValuesAt(3, variable), isApart ? std::set<float>({300, 400}) : std::set<float>{350});
        // The pressure of a solid doesn't count for the case, so the least is the 5 of the flow.
        // `isSolid` has to be asked first: some of the solids have no fields at all, and there
        // would be no first one to read.
        EXPECT_NEAR(calculate("minVal", "CASE:flows.", "Pressure"), isSolid || others[0].second == 5 ? 5 : 0, 0.01);
        EXPECT_EQ(store.getPhases(7, domains()[1]), Names{isSolid ? "Solid" : "Fluid"});
    }
}

// Solvers write zeros for what a fluid carries along into solids. What these may have as well counts there.
TEST_F(CgnsBlocks, LeaveOutSpeciesInSolidsAlone) {
    // A field, whether it should count in the fluid alone, and its values: in the fluid, in the
    // solid beside it and in the one behind that.
    struct Way {
        const char* field;
        bool isInFluidsAlone;
        double inLast = 0; // of two solids
        double inFluid = 1;
        double inFirst = 0;
    };
    // With zeros in the solids the name decides: species, fuel and the fields of a flowing phase
    // are left out there, while sources, potentials and stresses stay. A value that is the same in
    // all three blocks stays as well, as with "Salinity at Start". For shares of a phase the 1 in
    // the solids is a filling too.
    const Way ways[] = {{"CO2", true},
                        {"Y_nC7H16", true},
                        {"ch4", true},
                        {"O2", true},
                        {"Mean NO", true},
                        {"Fuel", true},
                        {"MassFractionH", true},
                        {"RelativeHumidity", true},
                        {"AgeOfAir", true},
                        {"water-liquid.VelocityX", true},
                        {"water-liquid.Temperature", true},
                        {"coil.Temperature", false, 0, 0.5},
                        {"MassFractionH2O", true, 1e-10, 1, 1e-10},
                        {"Tracer", true, 1e-10, 1, 1e-10},
                        {"MoistureDiffusivity", false, 1e-10, 1e-6, 1e-10},
                        {"Oil.VolumeFraction", true, 1, 0.5, 1}, // what the others leave
                        {"alpha.oil", true, 1, 0.5, 1},
                        {"Steel.VolumeFraction", false, 1, 0, 1},
                        {"Salinity", true, 0, 0.5},
                        {"Salinity at Start", false, 0.5, 0.5},
                        {"Material", false},
                        {"Porosity", false, 0, 0.5},
                        {"UserScalar2", false, 0, 0.5},
                        {"Ex", false, 0, 0.5},
                        {"Humidity", false, 1},
                        {"CO2 Source", false},
                        {"Cos", false},
                        {"HF", false},
                        {"C2", false},
                        {"HeatSource", false},
                        {"StressXX", false},
                        {"ElectricPotential", false},
                        {"Water Temperature", false},
                        {"Scalar1", false}};
    enum class Values { cells, vertices, verticesInCommon }; // the last with those of the fluid at its joint
    for (const Values values : {Values::cells, Values::vertices, Values::verticesInCommon}) {
        Nodes zones = BlockGrid{.blocks = {3, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        // The first zone is the fluid, the other two are solids by their density and their lack of
        // motion.
        for (const size_t zone : {0u, 1u, 2u})
            for (Node& part : zones[zone].children)
                if (part.label == "FlowSolution_t") {
                    part.children = {location(values == Values::cells ? "CellCenter" : "Vertex")};
                    // A block has 27 cells or 64 vertices. With vertices in common every fourth
                    // value of the second zone, which is the layer at the joint, gets the value of
                    // the fluid. So a solid may not be taken for a fluid because of its border.
                    const auto add = [&](const std::string& field, double inFluid, double inSolid, bool isInCommon) {
                        Reals all(values == Values::cells ? 27 : 64, zone == 0 ? inFluid : inSolid);
                        for (size_t i = 0; i < all.size() && zone == 1 && isInCommon; i += 4)
                            all[i] = values == Values::verticesInCommon ? inFluid : inSolid;
                        part.children.push_back(array(field, all));
                    };
                    add("Temperature", 300, 300, false);
                    add("Density", 1.2, 7850, false);
                    // The pressure and the species are marked as shared at the joint. The
                    // temperature, the density and the velocity have their own value at each node.
                    add("Pressure", 5, 0, true);
                    add("VelocityX", 1, 0, false);
                    for (const Way& way : ways)
                        add(way.field, way.inFluid, zone == 2 ? way.inLast : way.inFirst, true);
                }
        writeFile(folder + "species.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "species.cgns\n");
        for (const auto& [field, isInFluidsAlone, inLast, inFluid, inFirst] : ways) {
            SCOPED_TRACE(field + std::string(" ") + std::to_string(int(values)));
            // The range over all three blocks, which is expected for fields that count in the
            // solids too. For the others both ends are the value of the fluid.
            const auto [least, most] = std::minmax({inFluid, inFirst, inLast});
            EXPECT_FLOAT_EQ(calculate("minVal", "CASE:species.", field), isInFluidsAlone ? inFluid : least);
            EXPECT_FLOAT_EQ(calculate("maxVal", "CASE:species.", field), isInFluidsAlone ? inFluid : most);
        }
        // The zeros that the solids have as a pressure may not become the minimum of the case.
        EXPECT_EQ(calculate("minVal", "CASE:species.", "Pressure"), 5) << int(values);
    }
}

// No list of names has all that a flow may carry. What a short one stands for, the values tell.
TEST_F(CgnsBlocks, LeaveOutSharesWithUnclearNamesInSolids) {
    // The fluid has a range here, not one value, because the values have to tell what the name
    // leaves open.
    struct Way {
        const char* field;
        std::array<double, 2> inFluid; // from and to
        std::array<double, 2> inSolids;
        bool isInFluidsAlone;
    };
    // Zeros or one filling in both solids beside a share between 0 and 1 speak for a species.
    // Values such as 300 to 500 or below 0 are no share, and "Phi" has 0 in one solid and 1 in the
    // other, so it means something there. Plain words such as "Radiation" stay whatever their
    // values are.
    const Way ways[] = {{"Ar", {0.2, 0.7}, {0, 0}, true},
                        {"Y_SiH4", {0.1, 0.3}, {1e-12, 1e-12}, true},
                        {"VOF", {0, 0.9}, {0, 0}, true},
                        {"PM10", {2e-8, 5e-8}, {0, 0}, true},
                        {"He", {0.2, 0.7}, {1, 1}, true}, // what the others leave
                        {"HF", {300, 500}, {0, 0}, false},
                        {"Ey", {-0.5, 0.5}, {0, 0}, false},
                        {"Phi", {0.2, 0.8}, {0, 1}, false}, // between two electrodes
                        {"Bed", {0, 1}, {0, 0}, false},
                        {"User1", {0.2, 0.7}, {0, 0}, false},
                        {"HeatSource", {0.2, 0.7}, {0, 0}, false},
                        {"Radiation", {0.2, 0.7}, {0, 0}, false},
                        {"ElectricPotential", {0.2, 0.7}, {0, 0}, false}};
    for (const bool atCells : {true, false}) {
        Nodes zones = BlockGrid{.blocks = {3, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (const size_t zone : {0u, 1u, 2u})
            for (Node& part : zones[zone].children)
                if (part.label == "FlowSolution_t") {
                    part.children = {location(atCells ? "CellCenter" : "Vertex")};
                    const auto add = [&](const std::string& field, std::array<double, 2> inFluid, double inSolid) {
                        Reals all(atCells ? 27 : 64, inSolid);
                        // The values alternate between the two ends of the range from one cell or
                        // node to the next. The other two zones keep the value they were filled
                        // with.
                        for (size_t i = 0; i < all.size() && zone == 0; ++i)
                            all[i] = inFluid[i % 2];
                        part.children.push_back(array(field, all));
                    };
                    add("Temperature", {300, 300}, 300);
                    add("Density", {1.2, 1.2}, 7850);
                    add("Pressure", {5, 6}, 0);
                    add("VelocityX", {1, 1}, 0);
                    // The comparison gives 0 for the second zone and 1 for the third, which picks
                    // the value of either solid. What it picks for the fluid is overwritten in
                    // `add`.
                    for (const Way& way : ways)
                        add(way.field, way.inFluid, way.inSolids[zone == 2]);
                }
        writeFile(folder + "shares.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "shares.cgns\n");
        for (const auto& [field, inFluid, inSolids, isInFluidsAlone] : ways) {
            SCOPED_TRACE(field + std::string(atCells ? " in cells" : " at vertices"));
            const auto [least, most] = std::minmax({inFluid[0], inFluid[1], inSolids[0], inSolids[1]});
            // A field that is left out in the solids has the range of the fluid, any other that of
            // all four numbers.
            EXPECT_FLOAT_EQ(calculate("minVal", "CASE:shares.", field), isInFluidsAlone ? inFluid[0] : least);
            EXPECT_FLOAT_EQ(calculate("maxVal", "CASE:shares.", field), isInFluidsAlone ? inFluid[1] : most);
        }
    }
}

// Solvers leave other values than zeros in solids, too: those that they began with, or the least that they allow.
TEST_F(CgnsBlocks, LeaveOutSpeciesThatNoSolidHas) {
    // Values of three species and of the turbulence in the second block. Its density makes it a
    // solid or a gas, and the last member tells whether the values are a mere filling.
    struct Way {
        const char* name;
        std::array<double, 4> values; // in the second block
        double density;
        bool areLeftOver;
    };
    const char* const fields[] = {"YCO2", "YO2", "YN2", "TurbulentEnergyKinetic"};
    // The three species add up to 1 in the gas. The fourth entry belongs to the turbulence, which
    // is checked for itself below.
    const std::array<double, 4> inGas{0.25, 0.125, 0.625, 1};
    // A solid that holds a whole gas, with shares that add up to 1, has been left with what the
    // run began with. Shares of a few hundredths that don't add up to it have soaked in and count.
    // The same air at a density of 1.2 is a real gas.
    for (const auto& [name, values, density, areLeftOver] :
         {Way{"the last species is what the others leave", {0, 0, 1, 0}, 2000, true},
          {"air", {0, 0.23, 0.77, 0.001}, 2000, true},
          {"the least that the solver allows", {1e-10, 1e-10, 1e-10, 1e-10}, 2000, true},
          {"what has soaked in", {0.01, 0.02, 0.03, 0}, 2000, false},
          {"air at rest", {0, 0.23, 0.77, 0.001}, 1.2, false}})
        for (const bool atCells : {true, false}) {
            SCOPED_TRACE(name + std::string(atCells ? " in cells" : " at vertices"));
            Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
            for (const size_t zone : {0u, 1u})
                for (Node& part : zones[zone].children)
                    if (part.label == "FlowSolution_t") {
                        part.children = {location(atCells ? "CellCenter" : "Vertex")};
                        const auto add = [&](const char* field, double inFirst, double inSecond, bool isInCommon) {
                            Reals all(atCells ? 27 : 64, zone == 0 ? inFirst : inSecond);
                            // With values at the vertices the layer at the joint has those of the
                            // gas, as files tend to have it. So the solid must be judged by what
                            // lies behind that layer.
                            for (size_t i = 0; i < all.size() && zone == 1 && isInCommon && !atCells; i += 4)
                                all[i] = inFirst; // at the joint
                            part.children.push_back(array(field, all));
                        };
                        add("Temperature", 900, 800, false);
                        add("Density", 1.2, density, false);
                        add("Pressure", 5, 0, true);
                        add("VelocityX", 1, 0, false);
                        for (size_t f = 0; f < 4; ++f)
                            add(fields[f], inGas[f], values[f], true);
                    }
            writeFile(folder + "filled.cgns", {base("Base", 3, zones)});
            run("> load filename=" + folder + "filled.cgns\n");
            for (size_t f = 0; f < 3; ++f) {
                // If the values of the solid are left out, both ends of the range are those of the
                // gas. Otherwise the range spans both blocks.
                const double other = areLeftOver ? inGas[f] : values[f];
                EXPECT_NEAR(calculate("minVal", "CASE:filled.", fields[f]), std::min(inGas[f], other), 1e-6);
                EXPECT_NEAR(calculate("maxVal", "CASE:filled.", fields[f]), std::max(inGas[f], other), 1e-6);
            }
            // The turbulence goes with the species: where these are a filling, the 0 or 0.001 in
            // the solid may not be the minimum.
            if (areLeftOver) {
                EXPECT_EQ(calculate("minVal", "CASE:filled.", "Turbulence Kinetic Energy"), 1);
            }
        }
}

// Zeros, or one pressure, are what solvers write into metal, and what a fluid has that no wave has reached.
TEST_F(CgnsBlocks, AreToldFromAFluidAtRestByAllThatTheFileHas) {
    // The fluid on the way to the joint, cell by cell along x, and the block behind it, which is
    // at rest with one pressure. A value of -1 stands for a field that the file doesn't have.
    struct Way {
        const char* name;
        std::array<double, 3> pressures, speeds; // of the cells on the way to the other block
        double beyond;                           // the pressure there
        std::array<double, 2> densities;
        bool hasOutlet;
        const char* matter;
        const char* density = "Density";
        std::array<double, 2> viscosities = {-1, -1}, conductivities = {-1, -1}; // as the densities
    };
    // `slowing` reaches 0 in the last cell, so it fits a fluid that hasn't been set in motion yet,
    // while `one` flows up to the joint without being held. `wave` has fallen to 0 where the other
    // block begins.
    const std::array<double, 3> even{4e5, 4e5, 4e5}, wave{1500, 700, 0}, one{1, 1, 1}, slowing{4, 2, 0}, none{};
    constexpr double untold = -1;
    // Densities decide where they differ as much as those of water and steel. Where they don't,
    // the pressure and the speed beside the joint do, and then the viscosity or the conductivity.
    // An outlet explains a fluid at rest behind a shut valve, but steel in its plane stays steel.
    for (const auto& [name, pressures, speeds, beyond, densities, hasOutlet, matter, density, viscosities,
                      conductivities] :
         {Way{"steel under water", even, one, 0, {998, 7850}, false, "Solid"},
          {"steel with a pressure of its own", even, one, 101325, {untold, untold}, false, "Solid"},
          {"steel with a density of 0", wave, one, 0, {998, 0}, false, "Solid"},
          {"steel with the density of water", even, one, 0, {998, 998}, false, "Solid"},
          {"steel in the plane of the outlet", wave, one, 0, {998, 7850}, true, "Solid"},
          {"air before a wave", wave, slowing, 0, {untold, untold}, false, "Fluid"},
          {"air that a wave has just reached", {1500, 1500, 700}, {4, 4, 2}, 0, {1.2, 1.2}, false, "Fluid"},
          {"water behind a shut valve", even, none, 0, {untold, untold}, true, "Fluid"},
          {"water behind a shut valve beside a flow", even, one, 6e5, {998, 998}, false, "Fluid"},
          {"steel that has none of the water", even, one, 4e5, {998, 0}, false, "Solid", "Water.Density"},
          {"a vacuum", {1e5, 1e5, 1e5}, one, 0.01, {1.2, 1e-7}, false, "Fluid"},
          {"plastic in water", wave, one, 0, {998, 965}, false, "Solid"},
          {"wood that bears the pressure of the air", {4, 2, 1}, slowing, 1, {1.2, 700}, false, "Solid"},
          {"steel to which its solver gives the density of water",
           wave,
           slowing,
           0,
           {998, 998},
           false,
           "Solid",
           "Density",
           {untold, untold},
           {0.6, 16}},
          {"water before a wave",
           wave,
           slowing,
           0,
           {998, 998},
           false,
           "Fluid",
           "Density",
           {untold, untold},
           {0.6, 0.6}},
          {"a gel with the density of water", wave, one, 0, {998, 998}, false, "Solid", "Density", {1e-3, 0}},
          {"oil over water", wave, one, 0, {998, 870}, false, "Fluid", "Density", {1e-3, 0.05}}})
        for (const auto& [velocity, hasTemperature] : // the latter tells nothing
             {std::pair("VelocityX", false), {"VelocityX", true}, {"Water.VelocityX", true}}) {
            SCOPED_TRACE(std::string(name) + " by its " + velocity + (hasTemperature ? " with a temperature" : ""));
            Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
            for (const size_t side : {0u, 1u})
                for (Node& part : zones[side].children)
                    if (part.label == "FlowSolution_t") {
                        Reals pressure(27, beyond), speed(27);
                        // The first block gets its layers along x, while the second keeps the
                        // pressure `beyond` and a speed of 0 from the line above.
                        for (size_t cell = 0; cell < 27 && side == 0; ++cell) {
                            pressure[cell] = pressures[cell % 3];
                            speed[cell] = speeds[cell % 3];
                        }
                        part.children = {location("CellCenter"), array("Pressure", pressure), array(velocity, speed)};
                        if (densities[side] != untold)
                            part.children.push_back(array(density, Reals(27, densities[side])));
                        if (viscosities[side] != untold)
                            part.children.push_back(array("ViscosityMolecular", Reals(27, viscosities[side])));
                        if (conductivities[side] != untold)
                            part.children.push_back(array("ThermalConductivity", Reals(27, conductivities[side])));
                        if (hasTemperature)
                            part.children.push_back(array("Temperature", Reals(27, 300)));
                    } else if (part.label == "ZoneBC_t" && side == 1 && hasOutlet) {
                        // The first boundary of the second block becomes the outlet.
                        part.children.front().data = "BCOutflow";
                    }
            writeFile(folder + "rest.cgns", {base("Base", 3, zones)});
            run("> load filename=" + folder + "rest.cgns\n");
            EXPECT_EQ(store.getPhases(7, domains()[1]), Names{matter});
            // Beside a solid the fluid keeps the pressure of its last cells at the joint. If the
            // block is a fluid, the pressure it has in the file must still be there: it may not
            // have been left out as that of a solid.
            if (matter == std::string("Solid"))
                EXPECT_NEAR(calculate("areaAve", "Block 1 to Block 2", "Pressure"), pressures[2], 0.1);
            else
                EXPECT_NEAR(calculate("volumeAve", domains()[1].c_str(), "Pressure"), beyond, 1e-3);
        }
}

// Solvers may give insulation the pressure of the air beside it, one that they began with, or none. Here the air is at
// 320 K where it touches that, at 0.026 W/m/K, and the insulation at 0.13.
TEST_F(CgnsBlocks, LeaveInsulationOutWhateverPressureItHas) {
    // The pressure of the air, another one that is as likely, and none. The density of 40 and the
    // temperatures are the same in all three.
    for (const double inside : {101325, 101300, 0}) {
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    Reals pressure(27, inside), speed(27), temperature(27);
                    for (size_t cell = 0; cell < 27; ++cell) {
                        // The distance from the joint: 2.5, 1.5 and 0.5 along x in the air, and
                        // the reverse in the insulation.
                        const double fromJoint = side == 0 ? 2.5 - double(cell % 3) : 0.5 + double(cell % 3);
                        // The temperature falls by 10 K/m into the air and rises by 2 K/m into the
                        // insulation, seen from the joint. Times the conductivities of 0.026 and
                        // 0.13 both give the same heat, 0.26 W/m^2.
                        temperature[cell] = side == 0 ? 320 - 10 * fromJoint : 320 + 2 * fromJoint;
                        if (side == 0) {
                            // Falls by 20 Pa from layer to layer along z, so the air has 101325,
                            // 101305 and 101285, and a mean of 101305.
                            pressure[cell] = 101325 - 20 * double(cell / 9);
                            // 25, 15 and 5 m/s towards the joint, as beside a wall. The mean is
                            // 15.
                            speed[cell] = 10 * fromJoint;
                        }
                    }
                    part.children = {location("CellCenter"),
                                     array("Pressure", pressure),
                                     array("VelocityZ", speed),
                                     array("Temperature", temperature),
                                     array("Density", Reals(27, side == 0 ? 1.2 : 40)),
                                     array("ThermalConductivity", Reals(27, side == 0 ? 0.026 : 0.13))};
                }
        writeFile(folder + "insulation.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder +
            "insulation.cgns\nPLANE:Across\n  Option = ZX Plane\n  Y = 1.4 [m]\nEND\n"
            "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // The plane cuts both blocks. The means are those of the air alone, so neither the
        // pressure nor the zero speed of the insulation may count.
        EXPECT_NEAR(calculate("areaAve", "Across", "Pressure"), 101305, 0.1);
        EXPECT_NEAR(calculate("areaAve", "Across", "VelocityZ"), 15, 1e-3);
        // Continued to the joint both sides give 320: 315 + 5 and 321 - 1. So they have one
        // temperature, while the slopes below stay apart.
        for (const char* side : {"Block 1 to Block 2", "Block 2 to Block 1"})
            EXPECT_NEAR(calculate("areaAve", side, "Temperature"), 320, 1e-3);
        EXPECT_NEAR(calculate("areaAve", "Block 1 to Block 2", "Slope X"), 10, 1e-3);
        EXPECT_NEAR(calculate("areaAve", "Block 2 to Block 1", "Slope X"), 2, 1e-3);
    }
}

// Steam under pressure is as heavy as insulation, and a dead leg colder than the flow. Its density tells it.
TEST_F(CgnsBlocks, AreOneGasByTheirPressureAndTemperature) {
    // The gas constant of steam and the temperature of the dead leg. With these the density of
    // steam at 4 MPa is 4e6 / 461.5 / 523, about 16.6 kg/m^3.
    constexpr double ofSteam = 461.5, inLeg = 523;
    // The second density is of the same order but doesn't fit the pressure and temperature of
    // steam. So this block is a solid, although nothing else differs.
    for (const auto& [density, matter] : {std::pair(4e6 / ofSteam / inLeg, "Fluid"), {35., "Solid"}}) {
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    Reals pressures(27, 4e6), densities(27, density);
                    for (size_t cell = 0; cell < 27 && side == 0; ++cell) {
                        // The flow has a small range of pressures, 1000 Pa up and down from the
                        // middle layer, and a density that follows from each. At 673 K it is about
                        // 12.9, so the two blocks differ in density without being different gases.
                        pressures[cell] += 1e3 * (1 - double(cell / 9));
                        densities[cell] = pressures[cell] / ofSteam / 673;
                    }
                    part.children = {location("CellCenter"), array("Pressure", pressures),
                                     array("VelocityZ", Reals(27, side == 0 ? 30 : 0)),
                                     array("Temperature", Reals(27, side == 0 ? 673 : inLeg)),
                                     array("Density", densities)};
                } else if (part.label == "ZoneGridConnectivity_t") {
                    part.children.clear(); // a shut valve
                }
        writeFile(folder + "leg.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "leg.cgns\n");
        // With its joints removed the second block has to be judged by its own fields and those of
        // the other.
        EXPECT_EQ(store.getPhases(7, domains()[1]), Names{matter});
    }
}

// At the nodes of their joints solids may have the pressure of the flow, and none behind them.
TEST_F(CgnsBlocks, AreSolidBehindNodesWithThePressureOfTheFlow) {
    // In the first case there is no pressure behind the joint, in the second there is that of the
    // flow.
    for (const double inside : {0., 5.}) {
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    Reals pressure(64), speed(64);
                    for (size_t node = 0; node < 64; ++node) {
                        // A row has 4 nodes along x, so every fourth one of the second block lies
                        // in the joint. These have the pressure of the flow in both cases.
                        const bool isInFlow = side == 0 || node % 4 == 0;
                        pressure[node] = isInFlow ? 5 + double(node / 16) : inside;
                        // Falls to 0 at the joint, as beside a wall, and is 0 in the whole second
                        // block.
                        speed[node] = side == 0 ? 3 - double(node % 4) : 0;
                    }
                    part.children = {location("Vertex"), array("Pressure", pressure), array("VelocityZ", speed)};
                }
        writeFile(folder + "nodes.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "nodes.cgns\n");
        EXPECT_EQ(store.getPhases(7, domains()[1]), Names{inside == 0 ? "Solid" : "Fluid"});
        // The lowest pressure of the flow is 5, in its first layer. In the first case the zeros
        // behind the joint belong to a solid and may not count.
        EXPECT_EQ(calculate("minVal", "CASE:nodes.", "Pressure"), 5);
    }
}

// Here with the pressure around it. The file doesn't tell its units, and results before it may have had others.
TEST_F(CgnsBlocks, AreSolidByTheirDensityInAnyUnits) {
    // The same densities, once in kilograms per cubic metre and once in those per cubic
    // millimetre, together with the option that tells so. The ratio of 1.2 to 2330 is what both
    // have in common.
    for (const auto& [options, inFile] : {std::pair(", lengthUnit=mm", 1e-9), {"", 1.}}) {
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t")
                    part.children = {location("CellCenter"), array("Pressure", Reals(27, 5)),
                                     array("VelocityX", Reals(27, side == 0 ? 1 : 0)),
                                     array("Density", Reals(27, inFile * (side == 0 ? 1.2 : 2330)))};
        writeFile(folder + "chip.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "chip.cgns" + options + "\n");
        // The blocks have the same pressure and the second is at rest, so the density is all that
        // tells them apart.
        EXPECT_EQ(store.getPhases(7, domains()[1]), Names{"Solid"}) << options;
    }
}

// The last of three blocks has a density that can't be read.
TEST_F(CgnsBlocks, AreToldFromAFluidAtRestBesideADamagedOne) {
    Nodes zones = BlockGrid{.blocks = {3, 1, 1}, .cells = {3, 3, 3}}.makeZones();
    // Blocks two and three look alike: no motion, no pressure and the density of the first. The
    // third has one value too many, 28 for 27 cells, so its density can't be used.
    for (const size_t block : {0u, 1u, 2u})
        for (Node& part : zones[block].children)
            if (part.label == "FlowSolution_t")
                part.children = {location("CellCenter"), array("Pressure", Reals(27, 0)),
                                 array("VelocityX", Reals(27, block == 0 ? 1 : 0)),
                                 array("Density", Reals(block == 2 ? 28 : 27, 1.2))};
    writeFile(folder + "damaged.cgns", {base("Base", 3, zones)});
    run("> load filename=" + folder + "damaged.cgns\n");
    // The second block has the density of the flow and is a fluid at rest. The damaged one lacks
    // that hint and stays a solid. It must not take the second one with it.
    EXPECT_EQ(store.getPhases(7, domains()[1]), Names{"Fluid"});
    EXPECT_EQ(store.getPhases(7, domains()[2]), Names{"Solid"});
}

// Above the layers at a plate some solvers leave the friction out. The second block has no opening of its own.
TEST_F(CgnsBlocks, AreFluidWhereTheOuterStreamGoesOn) {
    // An inlet in the outer stream, or full speed in the layers below it, shows that the stream
    // goes on. With 4.999 beneath 5 it might as well be a strip that moves.
    const struct {
        bool hasInlet;
        double fastestBelow;
        const char* matter;
    } cases[] = {{true, 3, "Fluid"}, {false, 5, "Fluid"}, {false, 4.999, "Solid"}}; // the last may be a strip
    for (const auto& [hasInlet, fastestBelow, matter] : cases) {
        Nodes zones = BlockGrid{.blocks = {2, 1, 2}, .cells = {3, 3, 3}}.makeZones();
        for (size_t block = 0; block < zones.size(); ++block)
            for (Node& part : zones[block].children)
                if (part.label == "FlowSolution_t") {
                    // Blocks are numbered along x first, so 0 and 1 lie below and 2 and 3 above.
                    // All cells above have 5 m/s and no viscosity.
                    const bool isOuter = block >= 2;
                    Reals speeds(27, 5);
                    for (size_t cell = 0; cell < speeds.size() && !isOuter; ++cell)
                        speeds[cell] = fastestBelow * double(cell / 9 + 1) / 3;
                    part.children = {location("CellCenter"), array("VelocityX", speeds),
                                     array("Pressure", Reals(27, 1000)), array("Density", Reals(27, 1.2)),
                                     array("ViscosityMolecular", Reals(27, isOuter ? 0 : 2e-5))};
                } else if (part.label == "ZoneBC_t" && block == 2 && hasInlet) {
                    // The inlet goes to the block above the first one. The one judged below is the
                    // fourth, which has none of its own.
                    part.children.front().data = "BCInflow";
                }
        writeFile(folder + "outer.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "outer.cgns\n");
        EXPECT_EQ(store.getPhases(7, domains()[3]), Names{matter}) << fastestBelow;
    }
}

// Its solver calls the stress a pressure, and may write no velocity. A fluid whose mesh moves is displaced as well.
TEST_F(CgnsBlocks, AreSolidWhereAnElasticWallGivesWay) {
    // A displacement without a motion is a solid, whether the velocity is written as 0 or left
    // out. With a velocity, or without any displacement, the same block is a fluid.
    const struct {
        const char* matter;
        Nodes fields;
    } cases[] = {{"Solid", {array("DisplacementX", Reals(27, 1e-5)), array("VelocityX", Reals(27, 0))}},
                 {"Solid", {array("DisplacementX", Reals(27, 1e-5))}},
                 {"Fluid", {array("DisplacementX", Reals(27, 1e-5)), array("VelocityX", Reals(27, 1))}},
                 {"Fluid", {array("DisplacementX", Reals(27, 0)), array("VelocityX", Reals(27, 0))}}};
    Reals stress;
    // The stress is 1e4, 2e4 and 3e4 in the three layers along x, so unlike the pressure in most
    // solids of these tests it isn't constant.
    for (int cell = 0; cell < 27; ++cell)
        stress.push_back(1e4 * (1 + cell % 3));
    for (const auto& [matter, fields] : cases) {
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    part.children = {location("CellCenter"), array("Density", Reals(27, side == 0 ? 1060 : 1100)),
                                     array("Pressure", side == 0 ? Reals(27, 2000) : stress)};
                    if (side == 0)
                        part.children.push_back(array("VelocityX", Reals(27, 1)));
                    else
                        part.children.insert(part.children.end(), fields.begin(), fields.end());
                }
        writeFile(folder + "vessel.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "vessel.cgns\n");
        EXPECT_EQ(store.getPhases(7, domains()[1]), Names{matter});
        if (matter == std::string("Solid")) {
            // Beside a solid the blood keeps its own pressure at the joint and isn't mixed with
            // the stress behind it.
            EXPECT_NEAR(calculate("areaAve", "Block 1 to Block 2", "Pressure"), 2000, 0.1);
        }
        // Asked of the block itself, the mean is (1 + 2 + 3) / 3 * 1e4, in the solid as in the
        // fluid.
        EXPECT_NEAR(calculate("volumeAve", domains()[1].c_str(), "Pressure"), 2e4, 1) << "it stays as it is told";
    }
}

// Solvers also write how metal moves. The fluid rubs along it, whether or not the file names a wall at their joint.
TEST_F(CgnsBlocks, AreSolidWhereABodyMoves) {
    using Field = std::function<double(double y, double z)>;
    // The functions give the second block its fields by the place of a cell. The optional members
    // stay out of the file if they are empty.
    struct Way {
        const char* name;
        Field pressure, velocityY, velocityZ;
        std::optional<double> turbulence;
        bool isSolid, hasOutlet = false;
        double density = 8, around = 0; // the latter a pressure
        std::optional<double> viscosity = {};
    };
    constexpr double untold = -1;
    const auto constant = [](double value) { return [value](double, double) { return value; }; };
    // turnY and turnZ are a rigid turn of 4 radians per second about the line y = z = 1. The
    // pressure ofVortex grows with the square of the distance from there, as in a fluid that is
    // held on its circle by it.
    const Field none = constant(0), turnY = [](double, double z) { return 4 - 4 * z; },
                turnZ = [](double y, double) { return 4 * y - 4; },
                ofVortex = [](double y, double z) { return 8 * (std::pow(y - 1, 2) + std::pow(z - 1, 2)); };
    // A rigid motion with one pressure is a body, and one with the pressure of a vortex is a
    // fluid. Any shear, as between plates, or a slight motion outwards shows a fluid too. For a
    // plain shift such as a belt the turbulence, the density, the viscosity and the pressure
    // around it have to decide.
    for (const auto& [name, pressure, velocityY, velocityZ, turbulence, isSolid, hasOutlet, density, around,
                      viscosity] :
         {Way{"a disc", none, turnY, turnZ, 0, true},
          {"a disc that bears the pressure around it", constant(5), turnY, turnZ, 0, true},
          {"a fluid that turns", ofVortex, turnY, turnZ, 0, false},
          {"a film that a disc throws off", constant(5), [](double y, double z) { return 0.08 * (y - 1) + 4 - 4 * z; },
           [](double y, double z) { return 4 * y - 4 + 0.08 * (z - 1); }, 0, false},
          {"a film that hardly flows", constant(5), turnY, turnZ, 0, false, true},
          {"a belt", none, constant(2), none, 0, true},
          {"a stream", none, constant(2), none, 1, false},
          {"a fluid between plates", none, [](double, double z) { return z; }, none, 0, false},
          {"a spool that bears the pressure around it", constant(5), constant(2), none, 0, true, false, 7800},
          {"a plastic film", none, constant(2), none, {}, true, false, 1000, 1e5},
          {"a film of water", constant(1e5), constant(2), none, {}, false, false, 1000, 1e5},
          {"a film that bears the pressure around it", constant(1e5), constant(2), none, {}, true, false, 1000, 1e5, 0},
          {"water with a relative pressure", none, constant(2), none, {}, false, false, 1000, 1e5, 1e-3},
          {"a gas before a shock", none, constant(2), none, {}, false, false, 4, 1e5},
          {"a strip with the density of the flow", constant(5), constant(1), none, {}, true, false, 1, 0, 0},
          {"an outer stream without friction",
           constant(5),
           [](double, double z) { return 1 + 1e-4 * z; },
           none,
           {},
           false,
           false,
           untold,
           0,
           0},
          {"a strip without densities", constant(5), constant(1), none, {}, true, false, untold, 0, 0},
          {"a film of molten metal", none, [](double, double z) { return z * z; }, none, 0, false, false, 7800},
          {"a molten metal", ofVortex, [](double, double z) { return z * z; }, none, 0, false, false, 7800}}) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    part.children = {location("CellCenter")};
                    // Writes one field for the block at hand, with a function for either side. A
                    // cell's place across the joint is the middle of its row and layer, from 0.5
                    // to 2.5.
                    const auto add = [&](const char* field, const Field& inFirst, const Field& inSecond) {
                        Reals values;
                        for (int cell = 0; cell < 27; ++cell)
                            values.push_back((side == 0 ? inFirst : inSecond)(cell / 3 % 3 + 0.5, cell / 9 + 0.5));
                        part.children.push_back(array(field, values));
                    };
                    add("Temperature", constant(300), constant(400));
                    // Both sides lose their density if the way has none, so the two can't be
                    // compared.
                    if (density != untold)
                        add("Density", constant(1), constant(density));
                    // The fluid has the pressure of a vortex on top of `around`. It varies, while
                    // a solid that bears the pressure around it has a single value.
                    add(
                        "Pressure", [&](double y, double z) { return around + ofVortex(y, z); }, pressure);
                    add("VelocityX", none, none);
                    add("VelocityY", constant(1), velocityY);
                    add("VelocityZ", none, velocityZ);
                    if (turbulence)
                        add("TurbulentEnergyKinetic", constant(1), constant(*turbulence));
                    if (viscosity)
                        add("ViscosityMolecular", constant(2e-5), constant(*viscosity));
                    // The friction is the same number in both blocks. It counts on a wall, and so
                    // shows through the force whether the joint was taken for one.
                    add("SkinFrictionY", constant(3), constant(3));
                    add("SkinFrictionX", none, none);
                    add("SkinFrictionZ", none, none);
                } else if (part.label == "ZoneBC_t" && side == 1 && hasOutlet) {
                    part.children.front().data = "BCOutflow";
                }
        writeFile(folder + "moves.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "moves.cgns\n");
        EXPECT_EQ(store.getPhases(7, domains()[1]), Names{isSolid ? "Solid" : "Fluid"});
        // A solid keeps its 400 K to itself and the fluid has 300 at the joint. Two fluids meet at
        // the mean of 350.
        EXPECT_NEAR(calculate("maxVal", "Block 1 to Block 2", "Temperature"), isSolid ? 300 : 350, 1e-3);
        if (isSolid || density != untold) { // which the momentum of a flow takes
            // Friction of 3 Pa on the 3 m x 3 m of the joint gives 27 N along y. Between two
            // fluids there is no wall and no such force.
            EXPECT_NEAR(calculate("force_y", "Block 1 to Block 2"), isSolid ? 27 : 0, 1e-4);
        }
    }
}

TEST_F(CgnsBlocks, AreSolidAlsoWhereTheFlowStopsInTheEnd) {
    constexpr int steps = 3;
    // With 0 the second block rests in all steps, with 1 it turns rigidly in all of them.
    for (const double turn : {0., 1.}) { // a disc may go on
        SCOPED_TRACE(turn);
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .steps = steps}.makeZones();
        for (const size_t side : {0u, 1u}) {
            int step = 0;
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    // The counter goes up for the first block alone, where it is evaluated. Steps
                    // 1 and 2 have a flow and the third has none, so at that time both blocks look
                    // the same.
                    const bool flows = side == 0 && ++step < steps;
                    Reals y(27), z(27);
                    for (int cell = 0; cell < 27 && side == 1; ++cell) {
                        // A turn about the middle of the block: y follows the layer along z, z the
                        // row along y with the opposite sign.
                        y[size_t(cell)] = turn * (cell / 9 - 1);
                        z[size_t(cell)] = turn * (1 - cell / 3 % 3);
                    }
                    part.children = {location("CellCenter"),
                                     array("Temperature", Reals(27, side == 0 ? 300 : 400)),
                                     array("Pressure", Reals(27, flows ? 5 : 0)),
                                     array("VelocityX", Reals(27, flows ? 1 : 0)),
                                     array("VelocityY", y),
                                     array("VelocityZ", z)};
                }
        }
        zones.push_back({"Times", "BaseIterativeData_t", Ints{steps}, {array("TimeValues", Reals{1, 2, 3})}});
        writeFile(folder + "stops.cgns", {base("Base", 3, zones)});
        // At the first step the flow has a pressure of 5, and the zeros of the second block may
        // not count. What the last step looks like must not have made that a fluid.
        run("> load filename=" + folder + "stops.cgns\n> load timestep=1\n");
        EXPECT_EQ(calculate("minVal", "CASE:stops.", "Pressure"), 5);
    }
}

// The lining and the shell of a kiln turn together, and no flow tells that they are solids. Nor does one where a strip
// moves along with its coating.
TEST_F(CgnsBlocks, KeepTheirMaterialsWhereADrumTurns) {
    // The velocity of a rigid turn of 1 radian per second about the x axis, at the middles of the
    // cells. ofVortex is half the square of the speed, the pressure that a fluid of density 1 has
    // in such a turn.
    Reals y(27), z(27), ofVortex(27);
    for (size_t cell = 0; cell < 27; ++cell) {
        y[cell] = -0.5 - double(cell / 9);
        z[cell] = 0.5 + double(cell / 3 % 3);
        ofVortex[cell] = (y[cell] * y[cell] + z[cell] * z[cell]) / 2;
    }
    // A third block exists if `speedOfGas` has a value, and 0 is one. `ofStrip` replaces the turn
    // by a straight motion with that density.
    struct Way {
        const char* name;
        Reals pressure;
        std::optional<double> speedOfGas; // in a third block
        bool areApart;
        std::optional<double> ofStrip = {}; // its density
    };
    // Both blocks move together, so their joint has no flow that could tell them from one another.
    // One pressure or none speaks for solids, one that grows outwards for a fluid. For a straight
    // motion it is the density: 7800 is metal, 998 water.
    for (const auto& [name, pressure, speedOfGas, areApart, ofStrip] :
         {Way{"a drum", Reals(27), {}, true},
          {"a drum in the air", Reals(27, 1e5), {}, true},
          {"a drum beside a gas at rest", Reals(27, 1e5), 0, true},
          {"a drum without a pressure", {}, {}, true},
          {"a drum without a pressure in a flow", {}, 1, true},
          {"a fluid that turns", ofVortex, {}, false},
          {"a strip", Reals(27, 1e5), {}, true, 7800},
          {"a strip without a pressure", {}, {}, true, 7800},
          {"a stream of water", {}, {}, false, 998}}) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{.blocks = {speedOfGas ? 3 : 2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (size_t block = 0; block < zones.size(); ++block)
            for (Node& part : zones[block].children)
                if (part.label == "FlowSolution_t") {
                    part.children = {location("CellCenter"),
                                     array("Temperature", Reals(27, 300)),
                                     array("MassFractionIron", Reals(27, block == 0 ? 45 : 1)),
                                     array("VelocityX", Reals(27)),
                                     array("VelocityY", block == 2 ? Reals(27, *speedOfGas) : y),
                                     array("VelocityZ", block == 2 ? Reals(27) : z)};
                    if (!pressure.empty())
                        part.children.push_back(array("Pressure", pressure));
                    if (ofStrip) {
                        // The strip moves at 4 m/s along y. The two velocity fields are in the
                        // list already, so their data is exchanged instead of adding them a second
                        // time.
                        part.children.push_back(array("Density", Reals(27, *ofStrip)));
                        std::ranges::find(part.children, "VelocityY", &Node::name)->data = Reals(27, 4);
                        std::ranges::find(part.children, "VelocityZ", &Node::name)->data = Reals(27);
                    }
                }
        writeFile(folder + "drum.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "drum.cgns\n");
        // Two materials keep their 45 and 1 at the joint. In one fluid it would be the mean, 23.
        EXPECT_EQ(findValuesAt(3, "MassFractionIron"), areApart ? std::set<float>({1, 45}) : std::set<float>{23});
        EXPECT_EQ(store.getPhases(7, domains()[0]), Names{"Fluid"}); // it may be one at rest in a rotor
        // The drum has to keep its motion although it is treated as solid: its fastest cell has
        // about 3.5 m/s, the strip 4.
        EXPECT_GT(calculate("maxVal", "CASE:drum.", "Velocity"), 3);
    }
}

// In a slice of a disc with a single layer of cells all velocities point the same way, as between plates.
TEST_F(CgnsBlocks, AreSolidWhereASliceOfADiscTurns) {
    // Both shapes have the same speeds in their rows. Whether the layer gets thicker with the
    // distance from the axis is the one thing that tells a turning disc from a fluid between
    // plates.
    for (const bool isWedge : {true, false})
        for (const bool isUnstructured : {true, false}) {
            SCOPED_TRACE(isWedge ? "wedge" : "plates");
            Nodes zones =
                BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 1}, .isUnstructured = isUnstructured}.makeZones();
            for (const size_t side : {0u, 1u})
                for (Node& part : zones[side].children) {
                    if (part.label == "GridCoordinates_t") {
                        Reals &y = std::get<Reals>(part.children[1].data), &z = std::get<Reals>(part.children[2].data);
                        // For the wedge y is first moved up by 1, to 1 to 4, and the new y then
                        // sets the thickness, so the sides meet at the axis y = 0. For the plates
                        // the thickness is 0.1 throughout and y stays as it is.
                        for (size_t v = 0; v < y.size(); ++v)
                            z[v] = (z[v] - 0.5) * 0.1 * (isWedge ? ++y[v] : 1);
                    }
                    if (part.label != "FlowSolution_t")
                        continue;
                    Reals square(9), speed(9);
                    for (size_t cell = 0; cell < 9; ++cell) {
                        // The speed equals y at the middle of the row, 1.5 to 3.5 in the wedge. So
                        // it is proportional to the distance from the axis, as in a rigid turn.
                        // Between the plates it is the shear of a flow.
                        speed[cell] = double(cell / 3) + (isWedge ? 1.5 : 0.5);
                        square[cell] = speed[cell] * speed[cell];
                    }
                    part.children = {location("CellCenter"),
                                     array("Temperature", Reals(9, side == 0 ? 300 : 400)),
                                     array("Pressure", side == 0 ? square : Reals(9)),
                                     array("VelocityX", Reals(9)),
                                     array("VelocityY", Reals(9)),
                                     array("VelocityZ", speed)};
                }
            writeFile(folder + "slice.cgns", {base("Base", 3, zones)});
            run("> load filename=" + folder + "slice.cgns\n");
            EXPECT_EQ(store.getPhases(7, domains()[1]), Names{isWedge ? "Solid" : "Fluid"});
        }
}

// There metal at rest turns backwards, and a disc is at rest.
TEST_F(CgnsBlocks, AreSolidAlsoAsSeenFromARotor) {
    // `backwards` is the rate at which the second block turns as seen from the rotor, 10 for what
    // rests outside and 0 for what turns with it.
    struct Way {
        const char* name;
        bool hasBoth;
        double backwards, pressure;
        bool isSolid;
    };
    for (const auto& [name, hasBoth, backwards, pressure, isSolid] :
         {Way{"a casing", false, 10, 0, true},
          {"a casing with both velocities", true, 10, 0, true},
          {"a fluid at rest", false, 10, 5, false},
          {"a fluid at rest with both velocities", true, 10, 5, false},
          {"a disc that bears the pressure around it", false, 0, 5, true}}) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (const size_t side : {0u, 1u}) {
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    Reals y(27), z(27), flow(27);
                    // What the solver leaves instead of exact zeros. It must not be taken for a
                    // flow.
                    const Reals rounding(27, 1e-6);
                    for (int cell = 0; cell < 27; ++cell) {
                        // A body at rest seen from a frame that turns at 10 about x moves at 10 *
                        // z along y and at -10 * y along z. The factor `side` makes both 0 in the
                        // first block.
                        y[size_t(cell)] = side * backwards * (cell / 9 + 0.5);
                        z[size_t(cell)] = side * -backwards * (cell / 3 % 3 + 0.5);
                        flow[size_t(cell)] = cell + 1;
                    }
                    part.children = {location("CellCenter"),
                                     array("Temperature", Reals(27, side == 0 ? 300 : 400)),
                                     array("Pressure", side == 0 ? flow : Reals(27, pressure)),
                                     array("RotatingVelocityX", side == 0 ? flow : rounding),
                                     array("RotatingVelocityY", y),
                                     array("RotatingVelocityZ", z)};
                    // Some files also have the velocity as seen from outside. For the second block
                    // that is at rest but for the rounding.
                    for (const char* field : {"VelocityX", "VelocityY", "VelocityZ"})
                        if (hasBoth)
                            part.children.push_back(array(field, side == 0 ? flow : rounding));
                }
            zones[side].children.push_back(
                {"Turning", "RotatingCoordinates_t", {}, {array("RotationRateVector", Reals{10, 0, 0})}});
        }
        writeFile(folder + "rotor.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "rotor.cgns\n");
        EXPECT_EQ(store.getPhases(7, domains()[1]), Names{isSolid ? "Solid" : "Fluid"});
        // If it is a solid, its motion doesn't count and the rest has no velocity along y. A fluid
        // at rest is seen to move at up to 10 * 2.5 = 25 from the rotor.
        EXPECT_NEAR(calculate("maxVal", "CASE:rotor.", "Velocity v"), isSolid ? 0 : 25, 1e-4);
    }
}

// With the pressure around it, a disc at rest alone might be a fluid.
TEST_F(CgnsBlocks, AreSolidAlsoWhereADiscStopsInTheEnd) {
    // With a turn in earlier steps the block is known as a body. Without one it might be a fluid
    // that rests under the pressure of 5.
    for (const bool hasTurned : {true, false}) {
        SCOPED_TRACE(hasTurned);
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .steps = 3}.makeZones();
        for (const size_t side : {0u, 1u}) {
            int turn = hasTurned ? 3 : 0;
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    // Goes down before each step is written, so the three steps have turns of 2, 1
                    // and 0. It stays 0 where there was none.
                    turn = std::max(turn - 1, 0);
                    Reals y(27), z(27), flow(27);
                    for (int cell = 0; cell < 27; ++cell) {
                        y[size_t(cell)] = turn * (cell / 9 - 1);
                        z[size_t(cell)] = turn * (1 - cell / 3 % 3);
                        flow[size_t(cell)] = cell + 1;
                    }
                    part.children = {location("CellCenter"),
                                     array("Temperature", Reals(27, 300)),
                                     array("Pressure", side == 0 ? flow : Reals(27, 5)),
                                     array("VelocityX", Reals(27)),
                                     array("VelocityY", side == 0 ? flow : y),
                                     array("VelocityZ", side == 0 ? flow : z)};
                }
        }
        zones.push_back({"Times", "BaseIterativeData_t", Ints{3}, {array("TimeValues", Reals{1, 2, 3})}});
        writeFile(folder + "disc.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "disc.cgns\n");
        // Judging by the last step alone would give the same answer for both files, since these
        // have the same fields there.
        EXPECT_EQ(store.getPhases(7, domains()[1]), Names{hasTurned ? "Solid" : "Fluid"});
    }
}

TEST_F(CgnsBlocks, AreSolidAlsoBesideARotor) {
    // With hasVelocity the velocity has the numbers of the pressure on each axis: 5 in the first
    // block and 0 in the second.
    BlockGrid grid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .hasVelocity = true};
    grid.pressure = [](double x, double, double) { return x < 3 ? 5 : 0; };
    Nodes zones = grid.makeZones();
    for (Node& zone : zones)
        for (Node& part : zone.children)
            if (part.label == "FlowSolution_t")
                part.children.push_back(array("Temperature", Reals(27, 300)));
    // Just the first block turns. The second has no pressure and no motion, so it is a solid
    // beside a rotor.
    zones[0].children.push_back(
        {"Turning", "RotatingCoordinates_t", {}, {array("RotationRateVector", Reals{10, 0, 0})}});
    writeFile(folder + "shaft.cgns", {base("Base", 3, zones)});
    run("> load filename=" + folder + "shaft.cgns\n");
    // The air moves at 5 m/s along each axis, which makes the square root of 75. If the shaft
    // counted with its zeros, the mean would be half of it.
    EXPECT_NEAR(calculate("volumeAve", "CASE:shaft.", "Velocity in Stn Frame"), std::sqrt(75), 1e-4);
}

// A hair beside the joint of a fluid and a solid, where the border of either may stand for what is meant.
TEST_F(CgnsBlocks, HaveTheirOwnValuesBesideAJoint) {
    // Both branches have 30 at x = 3, with a slope of 10 before and 1 behind. So the slope tells
    // which side a place was taken from.
    const BlockGrid grid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .pressure = [](double x, double, double) {
                             return x < 3 ? 10 * x : 27 + x;
                         }};
    Nodes zones = grid.makeZones();
    for (const size_t side : {0u, 1u})
        for (Node& part : zones[side].children)
            if (part.label == "FlowSolution_t") {
                for (Node& field : part.children)
                    field.name = field.name == "Pressure" ? "Temperature" : field.name;
                // A pressure makes the first block the fluid. The second has a temperature alone.
                if (side == 0) // the fluid
                    part.children.push_back(array("Pressure", Reals(27, 5)));
            }
    const std::string path = folder + "beside.cgns";
    writeFile(path, {base("Base", 3, zones)});
    run("> load filename=" + path +
        "\nUSER VECTOR VARIABLE: Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n"
        "USER SCALAR VARIABLE: Way\n  Expression = X\nEND\n");
    // Six kinds of places at the same x, with a sign to be replaced by the number. The isosurface
    // uses a variable made from X, so it is cut by values and not by a plane.
    const std::string objects =
        "PLANE: Plane\n  Option = YZ Plane\n  X = $ [m]\nEND\n"
        "PLANE: Bounded\n  Option = Point and Normal\n  Point = $, 1.5, 1.5\n  Normal = -1, 0, 0\n"
        "  Plane Bound = Circular\n  Bound Radius = 1 [m]\nEND\n"
        "ISOSURFACE: Isosurface\n  Variable = Way\n  Value = $ [m]\nEND\n"
        "LINE: Line\n  Line Type = Cut\n  Point 1 = $, 0, 1\n  Point 2 = $, 3, 1\nEND\n"
        "POLYLINE: Polyline\n  Option = Boundary Intersection\n  Boundary List = Low Z\n  Location = Plane\nEND\n"
        "POINT: Point\n  Option = XYZ\n  Point = $, 1, 1\nEND\n";
    // Up to and including 3 the slope has to be that of the fluid, beyond it that of the solid,
    // even at a distance of 0.00005 from the joint.
    for (const std::string place : {"2.9999", "2.99995", "3", "3.00005", "3.0001"}) {
        SCOPED_TRACE(place);
        const double slope = std::stod(place) > 3 ? 1 : 10;
        std::string text = objects;
        // The search goes on from the place that was just replaced. The number has no such sign in
        // it, so the loop comes to an end.
        for (size_t at = 0; (at = text.find('$', at)) != std::string::npos;)
            text.replace(at, 1, place);
        run(text);
        ASSERT_TRUE(errors.empty()) << errors.front();
        for (const char* location : {"Plane", "Bounded", "Isosurface", "Line", "Polyline", "Point"})
            EXPECT_NEAR(evaluate(std::string("ave(Slope X)@") + location), slope, 1e-3) << location;
        // The places have to be whole as well: with nodes so close to the joint, pieces of a cut
        // could get lost or be counted on both sides.
        EXPECT_NEAR(evaluate("area()@Plane"), 9, 1e-3);
        EXPECT_NEAR(evaluate("length()@Line"), 3, 1e-3);
        EXPECT_NEAR(evaluate("length()@Polyline"), 3, 1e-3);
    }
}

// As a train in a tunnel: a millimetre beside the tunnel, a cut through the train's block shows that alone.
TEST_F(CgnsBlocks, LieBesideACutThatRunsThroughAnother) {
    // Blocks of 50 x 3 x 4 m in two rows of four. Without 1, 2 and 4 the lower row has just the
    // third left, which is the train. The upper row is whole, so the joint at y = 3 is as long as
    // the train on one side and four times that on the other.
    open({.blocks = {4, 2, 1}, .cells = {50, 3, 4}, .missing = {1, 2, 4}});
    // Below 3 the cut runs through the single block, 50 m x 4 m = 200 m^2. At 3, or a hair above
    // it, it shows all four of the upper row.
    for (const auto& [y, share] : {std::pair("2.999", 1), std::pair("3", 4), std::pair("3.00001", 4)}) {
        run(std::string("PLANE: Plane\n  Option = ZX Plane\n  Y = ") + y + "\nEND\nLINE: Line\n  Line Type = Cut\n" +
            "  Point 1 = 0, " + y + ", 1.3\n  Point 2 = 200, " + y + ", 1.3\nEND\n");
        EXPECT_NEAR(evaluate("area()@Plane"), share * 200, 0.1) << y;
        EXPECT_NEAR(evaluate("length()@Line"), share * 50, 0.1) << y;
    }
}

// Beside an edge a kilometre from the origin: whoever types a point inside means that place, and whoever types one a
// hair outside means the edge.
TEST_F(CgnsBlocks, AreCutFromWhereAPlaneWasTypedToBegin) {
    // Lifted by 1000 m, where single precision has steps of about 0.00006 m, so that small
    // distances from the edge are at the limit of what it can tell.
    open({.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .lift = [](double, double) { return 1000.; }});
    struct Place {
        double x, z, end, right; // where it begins, its height at the other end, and how long it is
    };
    // The first two planes begin 0.016 and 0.03 m inside the block and have to be shorter by that.
    // The third is typed 0.01 m below the lower edge, and has to begin at the edge and be whole.
    for (const auto& [x, z, end, right] : {Place{0.016, 1000, 1003, std::hypot(5.984, 3)},
                                           {0.03, 1000, 1002, std::hypot(5.97, 2)},
                                           {0, 999.99, 1002, std::hypot(6, 2)}}) {
        // The first two points differ just in y, for which the sign stands. They are replaced by 0
        // and 3, the width of the block.
        const std::string begin = std::to_string(x) + ", %, " + std::to_string(z);
        run("PLANE: Plane\n  Option = Three Points\n  Point 1 = " + StringUtilities::replaceSubstring(begin, "%", "0") +
            "\n  Point 2 = " + StringUtilities::replaceSubstring(begin, "%", "3") + "\n  Point 3 = 6, 0, " +
            std::to_string(end) + "\nEND\n");
        // Divided by the width of 3 m the area gives the length of the cut, for example
        // hypot(5.984, 3) = 6.694. The tolerance is less than what the first 0.016 m would add.
        EXPECT_NEAR(evaluate("area()@Plane") / 3, right, 0.008) << x << ", " << z;
    }
}

TEST_F(CgnsBlocks, WarnOfPlatesInWhichNothingTellsTheSlope) {
    // One kind of plate between two others: its cells, what it is made of, where its values stand
    // and what the file says of its sides.
    struct Way {
        const char* name;
        BlockGrid::Index cells;
        bool isSolid, isAtVertices;
        const char *family, *sides;
        bool isWarned;
    };
    // One cell between walls, or sides of no known type, leaves nothing to tell the slope by.
    // Vertices, a second cell or neighbours of the same material do. A symmetry plane or no
    // condition at all marks a slice, whose thickness isn't meant to have a slope.
    for (const auto& [name, cells, isSolid, isAtVertices, family, sides, isWarned] :
         {Way{"one cell", {1, 4, 4}, true, false, "", "BCWall", true},
          Way{"sides of which nothing tells what they are", {1, 4, 4}, true, false, "", "BCGeneral", true},
          Way{"a narrow slice between such sides", {2, 4, 1}, true, false, "", "BCGeneral", false},
          Way{"two cells", {2, 4, 4}, true, false, "", "BCWall", false},
          Way{"values at the vertices", {1, 4, 4}, true, true, "", "BCWall", false},
          Way{"one material", {1, 4, 4}, true, false, "Steel", "BCWall", false},
          Way{"a fluid", {1, 4, 4}, false, false, "", "BCWall", false},
          Way{"a slice", {4, 4, 1}, true, false, "", "BCSymmetryPlane", false},
          Way{"a slice without conditions", {4, 4, 1}, true, false, "", "", false}})
        for (const bool isUnstructured : {false, true}) {
            SCOPED_TRACE(name);
            BlockGrid grid{.blocks = {3, 1, 1}, .cells = cells};
            grid.isUnstructured = isUnstructured;
            if (isAtVertices)
                grid.finished = {1, 2, 3};
            Nodes zones = grid.makeZones();
            for (Node& zone : zones) {
                // An empty name removes the conditions from the zones, so the file tells nothing
                // of their sides.
                if (!*sides)
                    std::erase_if(zone.children, [](const Node& part) { return part.label == "ZoneBC_t"; });
                for (Node& part : zone.children) {
                    if (part.label == "FlowSolution_t") {
                        for (Node& field : part.children)
                            field.name = field.name == "Pressure" ? "Temperature" : field.name;
                        // Written for the fluid alone, whose zones have 1 x 4 x 4 = 16 cells.
                        if (!isSolid)
                            part.children.push_back(array("Pressure", Reals(16, 5)));
                    }
                    if (part.label == "ZoneBC_t")
                        for (Node& side : part.children)
                            side.data = sides;
                }
                if (*family)
                    zone.children.push_back({"FamilyName", "FamilyName_t", family});
            }
            const std::string path = folder + "plates.cgns";
            writeFile(path, {base("Base", 3, zones)});
            warnings.clear();
            run("> load filename=" + path +
                "\nUSER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
            // The check does nothing. Asking for the values is what has the slope computed, and
            // the warning comes with that.
            forNodes("Slope X", [](const Triplet&, float) {});
            const bool hasWarned = std::ranges::any_of(
                warnings, [](const std::string& text) { return text.find("a single cell") != std::string::npos; });
            EXPECT_EQ(hasWarned, isWarned);
        }
}

// Blocks of solids, one behind the other along x, with a temperature in each cell.
struct Slab {
    // Slabs with different numbers of cells across have faces that don't match at their joint,
    // while both still cover 3 m x 3 m.
    int cells, across = 3; // of its 3 x 3
    // Counted along both directions across, so 4 leaves out a square of 4 x 4 cells in the middle.
    // 0 leaves out none.
    int cavity = 0;        // cells across that are missing behind the first layer
};
// Lays the slabs end to end along x, each cell 1 m long, and writes each as a list of hexahedra.
// The temperature is taken at the middle of a cell. As the zones have no other field, they count
// as solids.
Nodes makeSlabs(const std::vector<Slab>& slabs, const std::function<double(double x, double y)>& temperature) {
    Nodes zones;
    double start = 0;
    for (const auto& [cells, across, cavity] : slabs) {
        // The cells get smaller as their number grows, so that a slab is 3 m wide with any number.
        const double size = 3.0 / across;
        Reals xyz[3], values;
        Longs corners;
        for (int k = 0; k <= across; ++k)
            for (int j = 0; j <= across; ++j)
                for (int i = 0; i <= cells; ++i) {
                    xyz[0].push_back(start + i);
                    xyz[1].push_back(size * j);
                    xyz[2].push_back(size * k);
                    // Compares twice the distance of a cell from the middle, so that it works for
                    // even numbers too. With 8 cells across and a cavity of 4 it holds for the
                    // places 2 to 5.
                    const auto isInCavity = [=](int place) { return std::abs(2 * place + 1 - across) < cavity; };
                    // There is one node more than cells in each direction, and a cell is made at
                    // its lowest node, so the last ones make none. The cavity begins behind the
                    // first layer. Its inner nodes stay in the list but have no cell.
                    if (i == cells || j == across || k == across || (i > 0 && isInCavity(j) && isInCavity(k)))
                        continue;
                    // Nodes count from 1, first along x, then y, then z. For a slab of 4 cells and
                    // 3 across a row has 5 nodes and a layer 20.
                    const int64_t row = cells + 1, layer = (across + 1) * row, first = 1 + i + j * row + k * layer;
                    // Four corners around the lower face and four around the upper one in the same
                    // sense, which is the order of a hexahedron.
                    for (const int64_t corner : {first, first + layer})
                        corners.insert(corners.end(), {corner, corner + 1, corner + row + 1, corner + row});
                    values.push_back(temperature(start + i + 0.5, size * (j + 0.5)));
                }
        // The names begin with "Block0", as the number of zones made so far is taken.
        zones.push_back(
            zone("Block" + std::to_string(zones.size()), {int64_t(xyz[0].size()), int64_t(values.size()), 0},
                 {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}));
        zones.back().children.push_back(
            section("Cells", 17, {1, int64_t(values.size())}, {array("ElementConnectivity", corners)}));
        zones.back().children.push_back(solution("Values", {location("CellCenter"), array("Temperature", values)}));
        // The next slab begins where this one ends, so their faces lie in the same plane.
        start += cells;
    }
    return zones;
}

// An isosurface or a limit at that value would tear the region to rags.
TEST_F(CgnsBlocks, KeepARegionOfOneValue) {
    // 300.1 has no exact form in single precision. So a mean at a vertex or a value taken over
    // from faces that don't match could differ from it in the last digit.
    constexpr double value = 300.1;
    writeFile(folder + "even.cgns",
              {base("Base", 3, makeSlabs({{4}, {5, 2}, {4, 7}}, [](double, double) { return value; }))});
    run("> load filename=" + folder + "even.cgns\n");
    std::set<float> found;
    forNodes("Temperature", [&](const Triplet&, float each) { found.insert(each); });
    // The numbers are compared exactly: the region needs one single value, in all three blocks and
    // at their joints.
    EXPECT_EQ(found, std::set<float>{float(value)});
}

// A plate of one cell between two of four. The heat is the same in all, the materials are not. Their cells may match.
TEST_F(CgnsBlocks, TellTheSlopeAcrossAPlateBetweenThem) {
    // The slope along x is 5, then 100 in the plate, then 7, and the pieces meet at 20 and 120.
    // The 2 * y gives a slope along the plate too, so the neighbours' cells can't be taken as
    // having one temperature.
    const auto temperature = [](double x, double y) {
        return 300 + 2 * y + (x < 4 ? 5 * x : x < 5 ? 20 + 100 * (x - 4) : 120 + 7 * (x - 5));
    };
    // With 3 cells across the plate matches its neighbours, with 2 it doesn't. The first is tried
    // through a variable made from the temperature, which has to be treated as the temperature
    // itself.
    for (const auto& [ofPlate, variable] : {std::pair{3, "Temperature Rise"}, {2, "Temperature"}}) {
        const std::string path = folder + "between" + std::to_string(ofPlate) + ".cgns";
        writeFile(path, {base("Base", 3, makeSlabs({{4}, {1, ofPlate}, {4}}, temperature))});
        run("> load filename=" + path +
            "\nUSER SCALAR VARIABLE:Temperature Rise\n  Expression = Temperature\nEND\n"
            "USER VECTOR VARIABLE:First Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n"
            "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = " +
            variable + "\nEND\n");
        forNodes("First Slope X", [](const Triplet&, float) {}); // what it has found out serves the next
        // A plate of one cell has two layers of nodes with (n + 1)^2 each, 32 for 3 cells across
        // and 18 for 2.
        checkSlopeOfPlates(5, 2 * (ofPlate + 1) * (ofPlate + 1));
        run("PLANE:Within\n  Option = YZ Plane\n  X = 4.5 [m]\nEND\n");
        // Halfway through the plate there is nothing but the one cell to take the slope from.
        EXPECT_NEAR(calculate("areaAve", "Within", "Slope X"), 100, 0.1) << variable;
    }
}

// Two plates of one cell between two of four. The heat is the same in all, the materials are not.
TEST_F(CgnsBlocks, TellTheSlopeAcrossPlatesBetweenThem) {
    // The two plates are alike, with 100 per metre from x = 4 to 6, so a slope can be found for
    // both though neither has a thick neighbour on both sides.
    Nodes zones = makeSlabs({{4}, {1}, {1}, {4}}, [](double x, double y) {
        return 300 + 2 * y + (x < 4 ? 5 * x : x < 6 ? 20 + 100 * (x - 4) : 220 + 7 * (x - 6));
    });
    const std::string path = folder + "between.cgns";
    // The file keeps its name, and the warnings are emptied before loading, so that they belong to
    // the zones given here.
    const auto load = [&](const Nodes& all) {
        writeFile(path, {base("Base", 3, all)});
        warnings.clear();
        run("> load filename=" + path +
            "\nUSER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    };
    for (const bool areCoats : {false, true}) { // on the last one alone
        // Without the first slab the plates lie free on one side, as coats on the last one.
        load(areCoats ? Nodes(zones.begin() + 1, zones.end()) : zones);
        // Two plates with two layers of 16 nodes each make 64, as the nodes between the plates
        // count for both.
        checkSlopeOfPlates(6, 64);
        EXPECT_EQ(warnings.size(), size_t(areCoats)) << "what leaves the free side of a coat may be made in it";
    }

    // The number is that of the nodes in a row along x: 2 in a plate of one cell, 5 in the slab of
    // four. Every such step leads to the first node of the next row, so the 16 nodes are the side
    // with the lowest x.
    for (const int row : {2, 5}) { // walls on the first plate, and on what lies behind the second
        Ints nodes;
        for (int i = 0; i < 16; ++i)
            nodes.push_back(1 + i * row);
        const Node side{"Side", "BC_t", "BCWall", {location("Vertex"), {"PointList", "IndexArray_t", nodes}}};
        zones[row == 2 ? 1 : 3].children.push_back({"ZoneBC", "ZoneBC_t", {}, {side}});
    }
    // Walls now stand at x = 4 and x = 6. So the two plates are cut off from the slabs before and
    // behind them, which could tell how the heat goes on.
    load(zones);
    forNodes("Slope X", [](const Triplet&, float) {});
    // `find` gives a number beyond the end of the text if there is no match, which makes the
    // comparison false. Each kind of warning has to come once, not for each plate.
    for (const char* told : {"a single cell", "the temperatures of their own cells"})
        EXPECT_EQ(std::ranges::count_if(warnings, [=](const auto& each) { return each.find(told) < each.size(); }), 1)
            << told;
}

// A lid of two cells, or one in its middle, with walls all around.
TEST_F(CgnsBlocks, WarnOfSolidsThatAreThinInParts) {
    // Without a cavity the lid is two cells thick everywhere. With one of 4 x 4 it has a single
    // cell in its middle.
    for (const int cavity : {0, 4}) {
        Nodes zones = makeSlabs({{2, 8, cavity}, {4}}, [](double x, double) { return 300 + x; });
        // The nodes are numbered from 1 to 3 * 9 * 9 = 243, which are all of the first slab, so
        // all its sides are walls. With a cavity that list still holds the nodes inside it.
        Ints nodes(3 * 9 * 9);
        std::iota(nodes.begin(), nodes.end(), 1);
        const Node skin{"Skin", "BC_t", "BCWall", {location("Vertex"), {"PointList", "IndexArray_t", nodes}}};
        zones[0].children.push_back({"ZoneBC", "ZoneBC_t", {}, {skin}});
        writeFile(folder + "lid.cgns", {base("Base", 3, zones)});
        warnings.clear();
        run("> load filename=" + folder +
            "lid.cgns\nUSER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        forNodes("Slope X", [](const Triplet&, float) {});
        // The warning has to speak of parts of the block, since most of the lid is thick enough.
        const bool isWarned = std::ranges::any_of(warnings, [](const std::string& text) {
            return text.find("the thin parts of 'Block0'") != std::string::npos;
        });
        EXPECT_EQ(isWarned, cavity > 0);
    }
}

// One side of the block is the axis: each of its elements sees a slice of what lies around it. Another side of a cone
// is only its tip.
TEST_F(CgnsBlocks, KnowTheSlopeAtAnAxisAndATip) {
    // The pipe has the axis as a side without width. In the cone the side at x = 0 shrinks to a
    // point too.
    for (const bool isCone : {false, true}) {
        Reals xyz[3], pressure;
        for (int v = 0; v < 3 * 3 * 7; ++v) {
            // Seven steps of 15 degrees make a quarter of a circle. The tiny number added to the
            // radius keeps the nodes of the axis from lying exactly in one place, so that equality
            // can't be used to find them.
            const double angle = v / 9 * std::numbers::pi / 12, radius = v / 3 % 3 + 1e-16; // as sin(pi) leaves it
            const double x = v % 3, width = isCone ? x : 1;
            const double y = width * radius * std::cos(angle), z = width * radius * std::sin(angle);
            xyz[0].push_back(x);
            xyz[1].push_back(y);
            xyz[2].push_back(z);
            // Linear, so the exact slopes 3, 2 and -5 hold at every node. A side without area that
            // is taken as it stands would spoil them at the axis and the tip.
            pressure.push_back(3 * x + 2 * y - 5 * z);
        }
        const std::string path = folder + (isCone ? "cone.cgns" : "pipe.cgns");
        writeFile(path, {base("Base", 3,
                              {with(zone("Block", {3, 3, 7, 2, 2, 6, 0, 0, 0},
                                         {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]),
                                          array("CoordinateZ", xyz[2])}),
                                    {solution("Values", {array("Pressure", pressure)})})})});
        run("> load filename=" + path +
            "\nUSER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n"
            "  Variable to Gradient = Pressure\nEND\n");
        for (const auto& [component, slope] : {std::pair("Slope X", 3), {"Slope Y", 2}, {"Slope Z", -5}})
            forNodes(component,
                     [&](const Triplet&, float value) { EXPECT_NEAR(value, slope, 1e-4) << component << isCone; });
    }
}

TEST_F(CgnsBlocks, AnswerLikeAWholeMesh) {
    // Parts of commands that several point clouds and streamlines below have in common.
    const std::string samples = "  Number of Samples = 5\n  Locator Sampling Method = ";
    // Each kind of object that is made from a mesh, placed so that it crosses joints. "Cut" runs
    // through the cells, "Through Nodes" through the corner at 3, 3, 3 where all eight blocks
    // meet.
    const std::string objects =
        "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n"
        "USER SCALAR VARIABLE:Twice the Area\n  Expression = 2 * Area\nEND\n"
        "POINT:Probe\n  Option = XYZ\n  Point = 2.8 [m], 2.6 [m], 2.9 [m]\nEND\n"
        "LINE:Across\n  Option = Two Points\n  Point 1 = 0.2 [m], 0.2 [m], 5.8 [m]\n"
        "  Point 2 = 5.8 [m], 5.8 [m], 0.2 [m]\nEND\n"
        "PLANE:Cut\n  Option = XY Plane\n  Z = 2.5 [m]\nEND\n"
        "PLANE:Through Nodes\n  Option = Point and Normal\n  Point = 3, 3, 3 [m]\n  Normal = 1, 1, 1\nEND\n"
        "ISOSURFACE:Iso\n  Variable = Pressure\n  Value = 30 [Pa]\nEND\n"
        "VOLUME:Part\n  Option = Isovolume\n  Variable = X\n  Value 1 = 2 [m]\n"
        "  Isovolume Intersection Mode = Above Value\nEND\n"
        "ISO CLIP:Line\n  Location List = Through Nodes\n  ISO CLIP LIMITER:Limit\n  Variable = X\n  Value = 3 [m]\n"
        "  Limiter Operation = Equal To\n  END\nEND\n"
        "POINT CLOUD:Row\n  Location List = Across\n" +
        samples +
        "Equally Spaced\nEND\n"
        "POINT CLOUD:Few\n  Location List = Cut\n" +
        samples +
        "Equally Spaced\nEND\n"
        "POINT CLOUD:Grid\n  Location List = Cut\n  Locator Sampling Method = Rectangular Grid\nEND\n"
        "POINT CLOUD:Rim\n  Location List = High Z\n  Locator Sampling Method = Free Edge\nEND\n"
        "POINT CLOUD:Nodes\n  Location List = High Z\n  Locator Sampling Method = Vertex\nEND\n"
        "STREAMLINE:Lines\n  Location List = Across\n  Streamline Direction = Forward\n" +
        samples +
        "Equally Spaced\nEND\n"
        "STREAMLINE:On Wall\n  Streamline Type = Surface Streamline\n  Location List = High Z\n"
        "  Surface Streamline Direction = Forward\n  Seed Point Type = Equally Spaced Samples\n"
        "  Number of Samples = 5\nEND\n"
        "USER SURFACE:Shell\n  Option = Offset From Surface\n  Surface Name = Skin\n"
        "  Offset Distance = -0.5 [m]\nEND\n";
    // Comes before the other objects when they are run, because "Shell" is offset from it.
    const std::string group = "SURFACE GROUP:Skin\n  Location List = High Z, High X, Low Y\nEND\n";
    // Counts and sums show a node or a face that is taken twice at a joint or left out there.
    // Means and integrals show values that differ. The questions are in a fixed order, by which
    // the answers of the two meshes are compared.
    const char* const questions[] = {"ave(Slope X)@Probe",
                                     "ave(Slope Y)@Probe",
                                     "ave(Slope Z)@Probe",
                                     "count()@Row",
                                     "sum(X * X)@Row",
                                     "count()@Few",
                                     "count()@Grid",
                                     "sum(X * Y)@Grid",
                                     "count()@Rim",
                                     "count()@Nodes",
                                     "maxVal(Streamline Number on Lines)@Lines",
                                     "maxVal(Streamline Number on On Wall)@On Wall",
                                     "count()@Cut",
                                     "ave(X * X)@Cut",
                                     "areaAve(X * X)@Cut",
                                     "count()@Through Nodes",
                                     "area()@Through Nodes",
                                     "sum(Area)@Through Nodes",
                                     "sum(Twice the Area)@High Z",
                                     "ave(Twice the Area)@High Z",
                                     "countTrue(X > 2.5 [m])@High Z",
                                     "sum(X * Y)@Iso",
                                     "areaInt(X * Y)@Iso",
                                     "volume()@Part",
                                     "sum(Volume)@Part",
                                     "sum(Pressure)@Part",
                                     "sum(Pressure)@Skin",
                                     "length()@Line",
                                     "ave(Y * Y)@Line",
                                     "count()@Shell",
                                     "area()@Shell",
                                     "areaInt_x(Pressure)@Shell"};
    for (const bool isFinished : {false, true}) {
        BlockGrid grid{.blocks = {1, 1, 1}, .cells = {6, 6, 6}, .hasVelocity = true};
        // Curved along all axes, so that slopes and cuts depend on how the values are spread over
        // the cells.
        grid.pressure = [](double x, double y, double z) { return 1 + x * x + y * y * y + x * z; };
        std::vector<double> whole;
        // Once a single block of 6 x 6 x 6 cells and then eight of 3 x 3 x 3 with turned axes. The
        // single one has to come first, as its answers are the standard.
        for (const int blocks : {1, 2}) {
            grid.blocks = {blocks, blocks, blocks};
            grid.cells = {6 / blocks, 6 / blocks, 6 / blocks};
            grid.areTurned = blocks > 1;
            // The second mesh has the blocks 1 to 8, while the first has just the one with the
            // number 1. The same set serves both.
            grid.finished = isFinished ? std::set{1, 2, 3, 4, 5, 6, 7, 8} : std::set<int>();
            run("> close\n");
            open(grid);
            run(group + objects);
            EXPECT_TRUE(errors.empty()) << errors.front();
            for (size_t i = 0; i < std::size(questions); ++i) {
                const double answer = ExpressionEvaluator::evalSingleValue(questions[i], "").getVal();
                // An undefined answer would fail in the comparison without telling why, so it is
                // caught here with its question.
                ASSERT_TRUE(isDefined(float(answer))) << questions[i];
                if (blocks == 1)
                    whole.push_back(answer);
                else // what changes within a cell is told by those around it in its own block, where rows end sooner
                    EXPECT_NEAR(answer, whole[i],
                                (std::string_view(questions[i]).ends_with("@Shell") ? 5e-3 : 1e-4) * std::abs(whole[i]))
                        << questions[i] << isFinished;
            }
        }
    }
}

// On a hilly surface, for joints of every kind. Lines go on over them, and there the surface stands as in one piece.
TEST_F(CgnsBlocks, MakeOneSurface) {
    // Ends where the name of the surface has to follow, so each streamline below adds its own to
    // the same options.
    const std::string lines = "  Streamline Type = Surface Streamline\n  Seed Point Type = Locations\n"
                              "  Seed Location List = Seeds\n  Surface Streamline Direction = Forward and Backward\n"
                              "  Location List = ";
    // The lines start from 12 places along a slanted line. Their surfaces are a wall, a cut, an
    // isosurface, a group of walls and two walls given one by one.
    const std::string objects = "LINE:Seeds\n  Point 1 = 0.2 [m], 3.1 [m], 5.8 [m]\n  Line Samples = 12\n"
                                "  Point 2 = 5.4 [m], 2.3 [m], 2.7 [m]\nEND\n"
                                "PLANE:Cut\n  Option = XY Plane\n  Z = 3.1 [m]\nEND\n"
                                "ISOSURFACE:Iso\n  Variable = Pressure\n  Value = 25 [Pa]\nEND\n"
                                "SURFACE GROUP:Skin\n  Location List = High Z, High X\nEND\n"
                                "STREAMLINE:On Wall\n" +
                                lines + "High Z\nEND\n" + "STREAMLINE:On Cut\n" + lines + "Cut\nEND\n" +
                                "STREAMLINE:On Iso\n" + lines + "Iso\nEND\n" + "STREAMLINE:On Skin\n" + lines +
                                "Skin\nEND\n" + "STREAMLINE:On Both\n" + lines + "High Z, High X\nEND\n";
    BlockGrid whole{.blocks = {1, 1, 1}, .cells = {6, 6, 6}, .hasVelocity = true};
    whole.pressure = [](double x, double y, double z) { return 10 + x * x + 2 * y + z; };
    // Makes the surfaces hilly, so that their normals change from node to node and a joint with
    // normals of its own would stand out.
    whole.lift = [](double x, double y) { return 0.4 * std::sin(x) + 0.05 * y * y; };
    BlockGrid blocks = whole;
    blocks.blocks = {2, 2, 2};
    blocks.cells = {3, 3, 3};
    // The same blocks with turned axes, then without any joints in the file, then as lists of
    // cells. The chain of copies keeps the field, the hills and the size the same.
    BlockGrid turned = blocks, places = blocks, lists = blocks;
    turned.areTurned = places.areTurned = lists.areTurned = true;
    places.hasJoints = false;
    lists.isUnstructured = true;

    // Both maps are filled by the first mesh that has an entry, which for most is the undivided
    // one, since it comes first in the loop below.
    std::map<std::string, double> lengths;
    std::map<std::array<int, 3>, Triplet> normals;
    for (const BlockGrid& grid : {whole, blocks, turned, places, lists}) {
        run("> close\n");
        open(grid);
        run(objects);
        EXPECT_TRUE(errors.empty()) << errors.front();
        for (const char* name : {"On Wall", "On Cut", "On Iso", "On Skin", "On Both"}) {
            const double length = lengthOf(std::string("/STREAMLINE:") + name);
            // emplace gives back the entry that was there before or the one just made. So the
            // first mesh is compared with itself and the others with it, within a hundredth.
            EXPECT_NEAR(length, lengths.emplace(name, length).first->second, 0.01 * length) << name;
        }
        for (const char* name : {"High Z", "Iso"})
            for (GeometricZAQObject* object : findLocations(name))
                for (Geometry* part : object->getGeometry()) {
                    const TripletYOLVector& found = part->getVectorVariable("Normal")->getTripletValues();
                    for (size_t i = 0; i < found.size(); ++i) {
                        // The place in thousandths and rounded serves as the key, so that nodes of
                        // different blocks and meshes meet in one entry in spite of small
                        // differences.
                        const Triplet at = part->getVertices()[i] * 1000;
                        const std::array key{int(std::lround(at[0])), int(std::lround(at[1])), int(std::lround(at[2]))};
                        // The difference of two unit vectors, so a thousandth is about a twentieth
                        // of a degree. At a joint the normals of all parts have to agree, also
                        // within one mesh.
                        EXPECT_LT((found[i] - normals.emplace(key, found[i]).first->second).length(), 1e-3)
                            << name << " at " << key[0] << " " << key[1] << " " << key[2];
                    }
                }
    }
}

// The file lists no joints. Two blocks of 2 m, one behind the other, and one line that begins in the first.
TEST_F(CgnsBlocks, LetStreamlinesPassWhereNothingStandsBetweenThem) {
    // A side of a block of 3 x 3 x 3 nodes: x = 3 is the end of the first, x = 1 the beginning of
    // the second.
    const auto atX = [](const char* type, int x) {
        return Nodes{{"Side", "BC_t", type, {{"PointRange", "IndexRange_t", Ints{x, 1, 1, x, 3, 3}}}}};
    };
    // A wall that has nothing to do with the way of the line. It shows that the file does name its
    // boundaries.
    const auto top = [](const char* name) {
        return Node{name, "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 3, 3, 3, 3}}}};
    };
    // `end` is the x at which the line has to stop. The second block is 2 m long, so a line that
    // passes ends at its start plus 2, and one that doesn't stops at 2.
    const struct {
        const char* name;
        double start; // of the second block
        Nodes onFirst, onSecond;
        double end; // of the line
    } cases[] = {{"they touch", 2, {}, {}, 4},
                 {"they touch, and have a boundary elsewhere", 2, {top("High")}, {top("High")}, 4},
                 {"they overlap", 1.3, {}, {}, 3.3},
                 {"a gap", 2.05, {}, {}, 2},
                 {"a thin wall", 2, atX("BCWall", 3), atX("BCWall", 1), 2},
                 {"a wall that only the second block has", 2, {top("High")}, atX("BCWall", 1), 2},
                 {"boundaries of no known type", 2, atX("BCGeneral", 3), atX("BCGeneral", 1), 4},
                 {"the same with the gap between facets", 2.05, atX("BCGeneral", 3), atX("BCGeneral", 1), 4.05},
                 {"one before a larger gap", 2.7, atX("BCGeneral", 3), atX("BCGeneral", 1), 2},
                 {"an inlet behind one of no known type", 2, atX("BCGeneral", 3), atX("BCInflow", 1), 2},
                 {"an outlet", 2, atX("BCOutflow", 3), {}, 2},
                 {"an inlet", 2, {top("High")}, atX("BCInflow", 1), 2}};
    for (const auto& [name, start, onFirst, onSecond, end] : cases) {
        SCOPED_TRACE(name);
        Nodes zones;
        for (const bool isFirst : {true, false}) {
            // The second block is the same lattice moved along x by `start`. With 2 the blocks
            // touch, with 1.3 they overlap and with 2.05 or 2.7 there is a gap.
            Nodes places = lattice(3, 3, 3);
            for (double& x : std::get<Reals>(places[0].data))
                x += isFirst ? 0 : start;
            zones.push_back(
                with(zone(isFirst ? "First" : "Second", {3, 3, 3, 2, 2, 2, 0, 0, 0}, places),
                     {solution("Values", {array("VelocityX", Reals(27, 1)), array("VelocityY", Reals(27, 0)),
                                          array("VelocityZ", Reals(27, 0))}),
                      {"ZoneBC", "ZoneBC_t", {}, isFirst ? onFirst : onSecond}}));
        }
        writeFile(folder + "two.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder +
            "two.cgns\nPOINT:Seed\n  Point = 0.3, 0.7, 0.6 [m]\nEND\n"
            "STREAMLINE:Lines\n  Location List = Seed\nEND\n");
        // Without a variable the maximum is that of X, which is the end of the line, as the flow
        // goes along x at 1 m/s.
        EXPECT_NEAR(calculate("maxVal", "Lines"), end, 0.02);
        // The next case writes the same file with other places.
        run("> close\n");
    }
}

// The joints are listed, and the flow doesn't vanish at them. But the plate between the two streams has no flow.
TEST_F(CgnsBlocks, LetNoStreamlineThroughASolid) {
    // Three blocks of 2 m along x, of which the middle one loses its velocity and so becomes the
    // plate.
    Nodes zones = BlockGrid{.blocks = {3, 1, 1}, .hasVelocity = true}.makeZones();
    for (Node& part : zones[1].children)
        std::erase_if(part.children, [](const Node& field) { return field.name.starts_with("Velocity"); });
    for (Node& zone : zones) // the plate is thin
        for (double& x : std::get<Reals>(zone.children[1].children[0].data))
            x -= 1.9 * std::clamp(x - 2, 0.0, 2.0) / 2;
    writeFile(folder + "plate.cgns", {base("Base", 3, zones)});
    // The velocity has about the same number on all three axes, so the line runs diagonally. From
    // 0.3, 0.1, 0.1 it comes to x = 2 at y = z = 1.8, just before it would leave the block at its
    // side.
    run("> load filename=" + folder +
        "plate.cgns\nPOINT:Seed\n  Point = 0.3, 0.1, 0.1 [m]\nEND\n"
        "STREAMLINE:Lines\n  Location List = Seed\nEND\n");
    EXPECT_NEAR(calculate("maxVal", "Lines"), 2, 0.01);

    // The variable made from the velocity has to leave out the plate just as the velocity does.
    run("USER SCALAR VARIABLE:Twice\n  Expression = 2 * Velocity u\nEND\n");
    const char* const everywhere = "CASE:plate.";
    // The lowest value is that of the very first cell. With zeros in the plate it would be 0.
    EXPECT_NEAR(calculate("minVal", everywhere, "Velocity u"), 100 + 0.5 + 5 + 10, 1e-3)
        << "the solid has no part in it";
    EXPECT_NEAR(calculate("minVal", everywhere, "Twice"), 2 * (100 + 0.5 + 5 + 10), 1e-3);
    // In the plate the quotient would have no value. The mean over the case is 1 if it is left out
    // there.
    EXPECT_NEAR(calculate("volumeAve", everywhere, "Velocity u / Velocity u"), 1, 1e-5);
}

// Which only lie in the same place.
TEST_F(CgnsBlocks, CountTheTwoSidesOfAThinWall) {
    openWithBaffle({.blocks = {2, 1, 1}, .hasJoints = false}, {1, 1}, {3, 3});
    // Four faces on either side. Taken as one boundary by their places, they would be just 4.
    EXPECT_EQ(evaluate("count()@Baffle"), 8) << "faces, as the values are in the cells";
    EXPECT_NEAR(evaluate("sum(Area)@Baffle"), 8, 1e-5);
    run("POINT CLOUD: Rim\n  Location List = Baffle\n  Locator Sampling Method = Free Edge\nEND\n");
    // The rim of 2 x 2 faces has 8 nodes, and both sides have their own.
    EXPECT_EQ(evaluate("count()@Rim"), 2 * 8);

    // The polyline runs along both sides of the wall where the section cuts it, so it has twice
    // the height of 2 m.
    run("PLANE: Section\n  Option = XY Plane\nEND\nPOLYLINE: Around\n  Option = Boundary Intersection\n"
        "  Boundary List = Baffle\n  Location = Section\nEND\n");
    // The section is moved by its Z alone. Where it lies in a layer of nodes, it touches faces
    // from two sides and could count them twice or not at all.
    for (const char* z : {"0", "1", "1.3"}) { // in a side, in a layer of nodes and in cells
        run(std::string("PLANE: Section\n  Z = ") + z + " [m]\nEND\n");
        EXPECT_NEAR(evaluate("length()@Around"), 4, 1e-5) << z;
        // The normals of the two sides point in opposite directions and cancel. Their absolute
        // values below don't, which shows that both sides are there.
        EXPECT_NEAR(evaluate("lengthInt(Normal X)@Around"), 0, 1e-5) << z;
        EXPECT_NEAR(evaluate("lengthInt(abs(Normal X))@Around"), 4, 1e-5) << z;
    }
}

TEST_F(CgnsBlocks, HaveEachSideOfAWallOffsetIntoItsOwnBlock) {
    // The wall is at x = 2 and covers the whole joint of 4 m^2 on both sides.
    openWithBaffle({.blocks = {2, 1, 1}, .hasJoints = false}, {1, 1}, {3, 3});
    struct Case {
        const char* domains;
        double area, least, greatest;
    };
    // A negative distance goes into the block that a side belongs to: 0.5 m from the wall these
    // are x = 1.5 and x = 2.5. With one domain chosen, just its side of the wall is offset.
    for (const auto& [domains, area, least, greatest] :
         {Case{"All Domains", 8, 1.5, 2.5}, Case{"Block 1", 4, 1.5, 1.5}, Case{"Block 2", 4, 2.5, 2.5}}) {
        run(std::string("USER SURFACE: Near\n  Option = Offset From Surface\n  Surface Name = Baffle\n"
                        "  Offset Distance = -0.5 [m]\n  Domain List = ") +
            domains + "\nEND\n");
        EXPECT_NEAR(evaluate("area()@Near"), area, 1e-5) << domains;
        EXPECT_NEAR(evaluate("minVal(X)@Near"), least, 1e-5) << domains;
        EXPECT_NEAR(evaluate("maxVal(X)@Near"), greatest, 1e-5) << domains;
    }
    // Without a distance the surface lies in the wall itself, where both sides have the same
    // places. It must still have the values of its own side.
    run("USER SURFACE: Near\n  Offset Distance = 0 [m]\n  Domain List = All Domains\nEND\n");
    for (const char* value : {"areaAve(Pressure)@", "areaInt_x(Pressure)@"}) // of cells, which differ by 1 Pa
        EXPECT_NEAR(evaluate(std::string(value) + "Near"), evaluate(std::string(value) + "Baffle"), 1e-4) << value;
    // The cells beside the wall differ by 1 Pa, and the two sides have opposite normals. On 4 m^2
    // that leaves -4 N. With mixed values it would be 0.
    EXPECT_NEAR(evaluate("areaInt_x(Pressure)@Near"), -4, 1e-4);
}

// The wall covers one row of cells: all corners of its faces lie in the joint, or on the outside.
TEST_F(CgnsBlocks, KeepAThinWallInTheirVolume) {
    // The range of nodes covers y from 1 to 2 and z from 0 to 3, 3 m^2 of the joint. As all its
    // corners are on the outline of other faces, corners alone can't tell the wall from the rest
    // of the joint.
    openWithBaffle({.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .hasJoints = false}, {2, 1}, {3, 4});
    run("VOLUME:Whole\n  Option = Isovolume\n  Variable = X\n  Isovolume Intersection Mode = Above Value\n"
        "  Value 1 = -1 [m]\nEND\n");
    // The box of 6 x 3 x 3 m has 4 * 18 + 2 * 9 = 90 m^2 outside. Both sides of the wall add 3
    // each, while the rest of the joint adds nothing.
    EXPECT_NEAR(evaluate("sum(Area)@Whole"), 90 + 2 * 3, 1e-4);
}

TEST_F(CgnsBlocks, MakeOneCloud) {
    // The area of the cloud in one piece, which the first pass stores for the second.
    double whole = 0;
    for (const int blocks : {1, 2}) {
        run("> close\n");
        open({.blocks = {blocks, blocks, blocks}, .cells = {6 / blocks, 6 / blocks, 6 / blocks}});
        run("VOLUME RENDERING:Fog\n  Variable = Pressure\n  Volume Resolution = 24\nEND\n");
        double area = 0;
        // The cloud is made of faces, so its area grows if blocks overlap in it and shrinks if
        // there is a gap.
        for (const Geometry* part : GeometricZAQObject::find("/VOLUME RENDERING:Fog")->getGeometry())
            for (size_t face = 0; face < part->getFaceAreas().size(); ++face)
                area += part->getFaceAreas()[face];
        // Without this an empty cloud would agree with another empty one.
        EXPECT_GT(area, 0);
        if (blocks == 1)
            whole = area;
        EXPECT_NEAR(area, whole, 1e-5 * whole);
    }
}

TEST_F(CgnsBlocks, MakeOneVolume) {
    // Once as a single block and once as eight. The volume takes in the whole mesh, since its
    // limit of -1 m lies before the first node.
    for (const int blocks : {1, 2}) {
        run("> close\n");
        open({.blocks = {blocks, blocks, blocks}, .cells = {6 / blocks, 6 / blocks, 6 / blocks}});
        run("VOLUME:Whole\n  Option = Isovolume\n  Variable = X\n  Isovolume Intersection Mode = Above Value\n"
            "  Value 1 = -1 [m]\nEND\n");
        int faces = 0;
        for (const Geometry* part : GeometricZAQObject::find("/VOLUME:Whole")->getGeometry())
            faces += part->getNumFaces();
        // Six sides of 6 x 6 faces make 216. Eight blocks would have 432 if the sides at their
        // joints were still there.
        EXPECT_EQ(faces, 6 * 6 * 6) << "without those between " << blocks << " blocks";
    }
}

TEST_F(CgnsBlocks, DifferInTheMeanByTheDifferenceOfTheirMeans) {
    // The two cases have the same mesh and different fields, so the difference of their means has
    // to be the mean of their difference.
    BlockGrid grid{.pressure = [](double x, double y, double) { return x * x * x + y; }};
    open(grid);
    // The grid is used a second time with another field. The first file has been written by then
    // and isn't touched by this.
    grid.pressure = [](double x, double, double z) { return x * z * z; };
    writeFile(folder + "other.cgns", {base("Base", 3, grid.makeZones())});
    run("> load filename=" + folder + "other.cgns, multifile=append\n");
    // The first file was written by open and so goes by "blocks1", the second has the name given
    // here.
    run("DATA READER:\n CASE COMPARISON:\n  Case Name 1 = Case blocks1\n  Case Name 2 = Case other\n"
        "  Mode Is Active = On\n END\nEND\n");
    EXPECT_TRUE(errors.empty()) << errors.front();
    const auto mean = [](const char* ofCase) { return calculate("volumeAve", ofCase, "Pressure"); };
    EXPECT_NEAR(mean("CASE:Difference."), mean("CASE:blocks1.") - mean("CASE:other."), 1e-3);
}

// As when one of them was made longer, or changed its name.
TEST_F(CgnsBlocks, DifferEverywhereThoughTheyMeetElsewhere) {
    // Writes a bar of 6 m in two parts that meet at `joint`. The pressure is `more` higher than in
    // a bar with 0, at the same place, wherever the joint is.
    const auto write = [&](const std::string& name, const char* first, const char* second, int joint, double more) {
        const auto part = [&](const char* block, int from, int to) {
            Reals pressure;
            // The places of a part go from `from` to `to` along x, and the pressure rises by 10
            // per metre from 0 on. So both files have the same field apart from `more`, even where
            // a place belongs to different parts.
            for (int v = 0; v < (to - from + 1) * 9; ++v)
                pressure.push_back(more + 10 * (from + v % (to - from + 1)));
            return with(
                zone(block, {to - from + 1, 3, 3, to - from, 2, 2, 0, 0, 0}, lattice(to - from + 1, 3, 3, from)),
                {solution("Values", {array("Pressure", pressure)})});
        };
        writeFile(folder + name, {base("Base", 3, {part(first, 0, joint), part(second, joint, 6)})});
    };
    // Against the first, the second file has its joint further on, and the third has the names of
    // the parts exchanged. So parts of one name don't cover the same space in either.
    write("before.cgns", "A", "B", 2, 0);
    write("longer.cgns", "A", "B", 4, 50);
    write("renamed.cgns", "B", "A", 2, 50);
    for (const std::string other : {"longer", "renamed"}) {
        run("> close\n> load filename=" + folder + "before.cgns\n> load filename=" + folder + other +
            ".cgns, multifile=append\nDATA READER:\n  CASE COMPARISON:\n    Case Name 1 = Case " + other +
            "\n    Case Name 2 = Case before\n    Mode Is Active = On\n  END\nEND\n");
        // 50 Pa over 6 x 2 x 2 = 24 m^3. If just the space that parts of the same name share were
        // compared, the integral would be smaller.
        EXPECT_NEAR(calculate("volumeInt", "CASE:Difference.", "Pressure"), 50 * 24, 1e-2) << other;
    }
}

// Beside a joint of the second case, the first has the middle of a wall, a plane or a cell.
TEST_F(CgnsBlocks, AreSubtractedAsAWholeMeshIs) {
    // Loads each file as soon as it is written and keeps what is loaded, so two calls make the two
    // cases. The `more` is what they differ by.
    const auto write = [&](const std::string& name, BlockGrid grid, bool isAtVertices, double more) {
        grid.pressure = [more](double x, double y, double z) { return 100 + 10 * x + 3 * y - 4 * z + more; };
        grid.hasVelocity = true;
        if (isAtVertices)
            grid.finished = {1, 2, 3, 4};
        writeFile(folder + name + ".cgns", {base("Base", 3, grid.makeZones())});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    // Both fill the box of 8 x 6 x 4 m. The parts meet at x = 4 and y = 3, where the cut and the
    // isosurface below lie.
    const BlockGrid whole{.blocks = {1, 1, 1}, .cells = {8, 6, 4}}, parts{.blocks = {2, 2, 1}, .cells = {4, 3, 4}};
    // The values stand in the cells of both cases or at the vertices of one, as the subtraction
    // has to bring them to common places.
    for (const auto& [isFirstAtVertices, isSecondAtVertices] :
         {std::pair(false, false), {true, false}, {false, true}}) {
        std::map<std::string, double> ofWhole;
        // The answers with an undivided second case, by their question. It comes first in the
        // loop, so that the blocks are compared with it.
        for (const BlockGrid& second : {whole, parts}) {
            run("> close\n");
            write("first", whole, isFirstAtVertices, 0);
            write("second", second, isSecondAtVertices, 500);
            run("USER SCALAR VARIABLE:Twice\n  Expression = 2 * Pressure\nEND\n"
                "SURFACE GROUP:Walls\n  Location List = Low X, High Y, Low Z\nEND\n"
                "PLANE:Cut\n  Option = ZX Plane\n  Y = 3 [m]\nEND\n"
                "ISOSURFACE:Iso\n  Variable = X\n  Value = 4 [m]\nEND\n"
                "POINT:Beside\n  Option = XYZ\n  Point = 4.3 [m], 1.5 [m], 0 [m]\nEND\n"
                "DATA READER:\n CASE COMPARISON:\n  Case Name 1 = Case first\n  Case Name 2 = Case second\n"
                "  Same Mesh Detection Mode = Different Mesh\n  Mode Is Active = On\n END\nEND\n");
            // try_emplace stores the first answer and later gives it back, so the same call
            // records and compares.
            const auto check = [&](const char* function, const std::string& place, const char* variable) {
                const std::string text = std::string(function) + "(" + variable + ") at " + place;
                const double value = calculate(function, ("CASE:Difference." + place).c_str(), variable);
                const double expected = ofWhole.try_emplace(text, value).first->second;
                EXPECT_NEAR(value, expected, 1e-5 * std::abs(expected))
                    << text << (isFirstAtVertices ? ", vertices" : ", cells") << " less "
                    << (isSecondAtVertices ? "vertices" : "cells");
            };
            for (const char* variable : {"Pressure", "Twice"}) {
                for (const char* place : {"Low X", "High Y", "Walls", "Cut", "Iso"})
                    for (const char* function : {"areaInt", "minVal", "maxVal"})
                        check(function, place, variable);
                check("probe", "Beside", variable);
            }
        }
        // The point lies in the wall at z = 0. The slope along z is -4 Pa/m, so the middle of the
        // cell differs from the wall by 2 Pa, and by 4 in the doubled variable. That is what one
        // case in cells and one at vertices may differ by beyond the 1000.
        EXPECT_NEAR(ofWhole.at("probe(Twice) at Beside"), -1000, 4.1) << "a wall has what the cells behind it have";
    }
}

// A channel that turns back around a plate of 2 cm. When the plate has moved by more than that, one side of it lies on
// the other side of what was there before.
TEST_F(CgnsBlocks, DifferOnEachSideOfAThinPlateThatHasMoved) {
    // One block is folded around the plate, as a row of 4 nodes inside and 4 outside, at two
    // heights. The inner row runs along the lower side, around the end at x = 0 and back along the
    // upper side.
    const auto write = [&](const char* name, double moved, double more) {
        constexpr std::array<std::array<double, 2>, 8> corners = {
            {{4, -0.01}, {0, -0.01}, {0, 0.01}, {4, 0.01}, {4, -1}, {-1, -1}, {-1, 1}, {4, 1}}};
        std::array<Reals, 3> xyz;
        Reals pressure;
        for (size_t k = 0; k < 2; ++k)
            for (size_t j = 0; j < 2; ++j)
                for (size_t i = 0; i < 4; ++i) {
                    xyz[0].push_back(corners[4 * k + i][0]);
                    // Just the inner row moves, which is the plate. The outer walls of the channel
                    // stay.
                    xyz[1].push_back(corners[4 * k + i][1] + (k == 0 ? moved : 0));
                    xyz[2].push_back(double(j));
                    // -100 along the lower side and 100 along the upper, so that taking the wrong
                    // side would give an error of 200.
                    pressure.push_back((i < 2 ? -100 : 100) + more);
                }
        // The whole inner row at both heights, so one boundary has both sides of the plate.
        const Node plate = {"Plate", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, 4, 2, 1}}}};
        writeFile(folder + name + ".cgns",
                  {base("Base", 3,
                        {with(zone("Channel", {4, 2, 2, 3, 1, 1, 0, 0, 0},
                                   {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]),
                                    array("CoordinateZ", xyz[2])}),
                              {{"ZoneBC", "ZoneBC_t", {}, {plate}},
                               solution("Values", {location("Vertex"), array("Pressure", pressure)})})})});
    };
    // The plate moves by 0.05 m, which is more than its 0.02. Its lower side is then at 0.04,
    // above the place 0.01 where the upper side was before.
    write("before", 0, 0);
    write("after", 0.05, 10);
    run("> load filename=" + folder + "before.cgns\n> load filename=" + folder + "after.cgns, multifile=append\n" +
        "USER SCALAR VARIABLE:Twice\n  Expression = 2 * Pressure\nEND\n"
        "SURFACE GROUP:Group\n  Location List = Plate\nEND\n");
    // The cases are compared in both orders, so the plate that lies where the other has fluid is
    // once the first and once the second. The difference is 10 on both sides in any case.
    for (const auto& [first, second, difference] : {std::tuple{"before", "after", -10}, {"after", "before", 10}}) {
        run("DATA READER:\n CASE COMPARISON:\n  Case Name 1 = Case " + std::string(first) + "\n  Case Name 2 = Case " +
            second + "\n  Mode Is Active = On\n END\nEND\n");
        warnings.clear();
        // The group holds nothing but the plate and has to give the same as the boundary itself,
        // for the field of the file and for the variable made from it.
        for (const char* place : {"CASE:Difference.Plate", "CASE:Difference.Group"})
            for (const char* function : {"minVal", "maxVal"}) {
                EXPECT_NEAR(calculate(function, place, "Pressure"), difference, 1e-3) << place;
                EXPECT_NEAR(calculate(function, place, "Twice"), 2 * difference, 1e-3) << place;
            }
        EXPECT_EQ(warnings, std::vector<std::string>());
    }
}

// Two designs, of which the second has a shield on its chip, where the first has air.
TEST_F(CgnsBlocks, DifferPartByPart) {
    // Makes three parts in a row with the given names and one temperature each. The two files
    // agree in the first and the last part but not in what lies between them.
    const auto write = [&](const char* name, const std::vector<std::pair<const char*, double>>& temperatures) {
        Nodes zones = BlockGrid{.blocks = {3, 1, 1}, .cells = {3, 3, 3}}.makeZones();
        for (size_t i = 0; i < zones.size(); ++i) {
            const auto& [part, temperature] = temperatures[i];
            Node fields = solution("Values", {array("Temperature", Reals(64, temperature))});
            // A pressure makes a part a fluid, so parts without "Air" in front are solids.
            if (std::string_view(part).starts_with("Air"))
                fields.children.push_back(array("Pressure", Reals(64, 5)));
            zones[i].name = part;
            // The joints are removed because they lead to zones by the names that have just been
            // changed. The solution is replaced by the one made above.
            std::erase_if(zones[i].children, [](const Node& node) {
                return node.label == "FlowSolution_t" || node.label == "ZoneGridConnectivity_t";
            });
            zones[i].children.push_back(fields);
        }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
    };
    write("plain", {{"Chip", 360}, {"Air behind", 300}, {"Air", 300}});
    write("shielded", {{"Chip", 350}, {"Shield", 330}, {"Air", 296}});
    const auto differenceOf = [](const char* function, const std::string& part) {
        return calculate(function, ("CASE:Difference." + part).c_str(), "Temperature");
    };
    // Both orders are tried, with the sign for the expected differences turned round. The files
    // are loaded in the same order in both cases.
    for (const auto& [first, second, sign] : {std::tuple{"plain", "shielded", 1}, {"shielded", "plain", -1}}) {
        run("> close\n> load filename=" + folder + "plain.cgns\n> load filename=" + folder +
            "shielded.cgns, multifile=append\nDATA READER:\n  CASE COMPARISON:\n    Case Name 1 = Case " + first +
            "\n    Case Name 2 = Case " + second + "\n    Mode Is Active = On\n  END\nEND\n");
        warnings.clear();
        // The chip has 360 and 350 K, the air 300 and 296.
        EXPECT_NEAR(differenceOf("volumeAve", "Chip"), 10 * sign, 1e-3);
        EXPECT_NEAR(differenceOf("volumeAve", "Air"), 4 * sign, 1e-3);
        // The parts that both designs have differ by 10 and 4 K. Air at 300 against a shield at
        // 330 would give -30, which may not occur.
        EXPECT_NEAR(differenceOf("minVal", ""), sign > 0 ? 4 : -10, 1e-3) << "not where air became a shield";
        EXPECT_NEAR(differenceOf("maxVal", ""), sign > 0 ? 10 : -4, 1e-3) << "not where air became a shield";
        // With the plain design first, a part of its air has no partner in the other, which is
        // worth a warning. With the shielded one first it is the whole shield that has none.
        EXPECT_EQ(warnings.empty(), sign < 0) << "the shield as a whole is no gap, a hole in the air is";

        // Nine samples at 0.5, 1.5 and so on, so three lie in each part. The two points stand in
        // the chip and in the shield.
        run("LINE: Through\n  Point 1 = 0.5 [m], 1.5 [m], 1.5 [m]\n  Point 2 = 8.5 [m], 1.5 [m], 1.5 [m]\n"
            "  Line Samples = 9\nEND\nPOINT: Chip\n  Point = 1.5 [m], 1.5 [m], 1.5 [m]\nEND\n"
            "POINT: Shield\n  Point = 4.5 [m], 1.5 [m], 1.5 [m]\nEND\n");
        const std::string overTime = "Chart Type = Time\n  Default Time Chart Variable = Temperature";
        // The numbers are for the plain design less the shielded one, and NAN stands for a place
        // without a difference.
        const struct {
            std::string chart, series;
            std::vector<double> differences;
        } charts[] = {
            {"Default Chart X Variable = X\n  Default Chart Y Variable = Temperature",
             "Location = Through",
             {10, 10, 10, NAN, NAN, NAN, 4, 4, 4}},
            {overTime, "Time Chart Type = Point\n    Time Chart Location = Chip", {10}},
            {overTime, "Time Chart Type = Point\n    Time Chart Location = Shield", {NAN}},
            {overTime,
             "Time Chart Type = Expression\n    Time Chart Expression = probe(Temperature)@Shield - "
             "probe(Temperature)@Chip",
             {NAN}},
            {overTime,
             "Time Chart Type = Expression\n    Time Chart Expression = ave(Temperature)@Through",
             {-16. / 3}},
        };
        // The chart and its series are made anew for each entry, since their options would
        // otherwise remain.
        for (const auto& [chart, series, differences] : charts) {
            SCOPED_TRACE(series);
            run("> delete /CHART:C\nCHART: C\n  " + chart + "\n  CHART SERIES: S\n    " + series +
                "\n  END\nEND\n> chart refresh=all\n");
            const std::vector<double> shown = ChartMessage(IQHCorvane().answerQuery("chart view data, /CHART:C"))
                                                  .getNumbers("S Chart Line 3 Line Y Data");
            ASSERT_EQ(shown.size(), differences.size());
            for (size_t i = 0; i < shown.size(); ++i)
                EXPECT_TRUE(std::isnan(differences[i]) ? std::isnan(shown[i])
                                                       : std::abs(shown[i] - sign * differences[i]) < 1e-3)
                    << shown[i] << " at " << i;
        }
    }
}

// A hot coat of thin cells, which begins later in the second design. Cells that it has more than half of are compared
// with the coat, and else there is air, which isn't as hot as the coat's nearest place, nor is the metal below.
TEST_F(CgnsBlocks, DifferNowhereBesideAThinPart) {
    // Three blocks on top of each other: metal up to z = 3, a coat of a tenth of that thickness,
    // and gas. `start` is where the coat begins along x.
    const auto write = [&](const char* name, double start, double more) {
        Nodes zones = BlockGrid{.blocks = {1, 1, 3}, .cells = {3, 3, 3}}.makeZones();
        for (size_t i = 0; i < zones.size(); ++i) {
            std::erase_if(zones[i].children, [](const Node& node) { return node.label == "FlowSolution_t"; });
            Reals temperature;
            for (Node& part : zones[i].children)
                if (part.label == "GridCoordinates_t") {
                    // The coat is pressed together along x, so that it goes from `start` to 3 with
                    // as many cells as before.
                    for (double& x : std::get<Reals>(part.children[0].data))
                        x = i == 1 ? start + x * (3 - start) / 3 : x;
                    for (double& z : std::get<Reals>(part.children[2].data)) {
                        // The coat goes from 3 to 3.3, and the gas moves down by 2.7 to lie on it.
                        // The temperature is computed from the new z, so it is the same function
                        // of the place in all parts.
                        z = i == 1 ? 3 + (z - 3) / 10 : i == 2 ? z - 2.7 : z;
                        temperature.push_back(1000 + 500 * z + more);
                    }
                }
            Node fields = solution("Values", {array("Temperature", temperature)});
            // The gas has a pressure, the metal and the coat have none.
            if (i == 2)
                fields.children.push_back(array("Pressure", Reals(64, 5)));
            zones[i].name = std::array{"Metal", "Coat", "Gas"}[i];
            zones[i].children.push_back(fields);
        }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
    };
    // The coat has 4 x 4 x 4 = 64 nodes. If it begins at 0.03 in the second design, all of them
    // still find a partner. At 0.6 the 16 nodes at x = 0 have none, as the cell of 1 m beside them
    // is mostly air, and 48 remain.
    for (const auto& [start, count] : {std::pair{0.001, 64}, {0.03, 64}, {0.6, 48}}) {
        write("first", 0, 0);
        write("second", start, 15);
        run("> close\n> load filename=" + folder + "first.cgns\n> load filename=" + folder +
            "second.cgns, multifile=append\nDATA READER:\n  CASE COMPARISON:\n    Case Name 1 = Case first\n"
            "    Case Name 2 = Case second\n    Mode Is Active = On\n  END\nEND\n");
        // The second design is 15 K warmer at each place. So the least and the greatest difference
        // are both -15: any other number would come from the metal, the gas or a place elsewhere
        // in the coat.
        EXPECT_NEAR(evaluate("minVal(Temperature.Difference)@CASE:first.Coat"), -15, 0.01);
        EXPECT_NEAR(evaluate("maxVal(Temperature.Difference)@CASE:first.Coat"), -15, 0.01);
        // Nodes without a partner have no difference and aren't counted by the comparison with 0.
        EXPECT_EQ(evaluate("countTrue(Temperature.Difference < 0 [K])@CASE:first.Coat"), count);
    }
}

// Not even the time of the file that holds the values tells that they are others.
TEST_F(CgnsBlocks, ShowTheNewValuesOfALinkedFile) {
    // Writes the file that the links lead to, with one pressure everywhere, and then gives it back
    // the time it had before. `isNew` is set if there was no such file yet, and then the time is
    // left alone.
    const auto writeValues = [&](int container, double pressure) {
        const std::string path = folder + "values.cgns";
        BlockGrid grid{.blocks = {1, 1, 1}, .cells = {9, 9, 9}};
        grid.pressure = [=](double, double, double) { return pressure; };
        std::error_code isNew;
        const auto before = std::filesystem::last_write_time(path, isNew);
        writeFile(path, {base("Base", 3, grid.makeZones())}, container);
        if (!isNew)
            std::filesystem::last_write_time(path, before);
    };
    // Both containers that CGNS files come in are tried. The old file of values is removed first,
    // so that it is made anew in the container at hand.
    for (const int container : {CGIO_FILE_HDF5, CGIO_FILE_ADF}) {
        std::filesystem::remove(folder + "values.cgns");
        writeValues(container, 1);
        Nodes zones = BlockGrid{.blocks = {1, 1, 1}, .cells = {9, 9, 9}}.makeZones();
        for (Node& part : zones[0].children)
            if (part.label == "FlowSolution_t")
                part = {part.name, "", "/Base/Block 1/" + part.name, {}, "values.cgns"};
        const std::string path = folder + "links.cgns";
        writeFile(path, {base("Base", 3, zones)}, container);
        // The same path is loaded three times while just the linked file changes. The first load
        // has the pressure it was written with, and the later ones must not show that again.
        for (const double pressure : {1, 2, 3}) {
            writeValues(container, pressure);
            run("> load filename=" + path + "\n");
            forNodes("Pressure", [&](const Triplet&, float value) { ASSERT_EQ(value, float(pressure)); });
            EXPECT_TRUE(errors.empty()) << errors.front();
        }
        // Here nothing is loaded anew: asking for a time step alone has to bring the values that
        // the linked file has by now.
        writeValues(container, 4);
        run("> load timestep=-1\n");
        forNodes("Pressure", [&](const Triplet&, float value) { ASSERT_EQ(value, 4.f); });
    }
}

// Such as a solid beside a fluid, in whichever order the file has them.
TEST_F(CgnsBlocks, GiveTheValuesOfTheirJointWhereOneHasNone) {
    // The block without any values is the first or the second of the file.
    for (const size_t without : {0u, 1u}) {
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}}.makeZones();
        std::erase_if(zones[without].children, [](const Node& part) { return part.label == "FlowSolution_t"; });
        const std::string path = folder + "solid" + std::to_string(without) + ".cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path + "\nPLANE: Joint\n  Option = YZ Plane\n  X = 2 [m]\nEND\n");
        // The joint spans y from 0 to 2, so its mean is 1, and it has an area of 4 m^2 just once,
        // not for each block.
        EXPECT_NEAR(evaluate("areaAve(Y)@Joint"), 1, 1e-5);
        EXPECT_NEAR(evaluate("area()@Joint"), 4, 1e-4);
        // The pressure is above 100 everywhere in the grid. A lower value would mean that the
        // plane was given zeros from the block that has none.
        EXPECT_GT(evaluate("minVal(Pressure)@Joint"), 100) << without;
    }
}

// A zone with a temperature alone is a solid, through which nothing is expected to flow.
TEST_F(CgnsBlocks, TellFlowsBesideSolidsWithoutAWarning) {
    // Air and a plate of the same size, built by hand and laid end to end along x.
    Nodes zones;
    for (const bool isSolid : {false, true}) {
        Nodes places = lattice(3, 3, 3), values{array("Temperature", Reals(27, 300))};
        for (double& x : std::get<Reals>(places[0].data))
            x += isSolid ? 2 : 0;
        // The fluid gets other fields in place of the temperature. So the two zones have no field
        // in common, and the flow is undefined in the plate.
        if (!isSolid)
            values = {array("Density", Reals(27, 2)), array("VelocityX", Reals(27, 0)),
                      array("VelocityY", Reals(27, 3)), array("VelocityZ", Reals(27, 0))};
        zones.push_back(
            with(zone(isSolid ? "Plate" : "Air", {3, 3, 3, 2, 2, 2, 0, 0, 0}, places), {solution("Values", values)}));
    }
    writeFile(folder + "cooled.cgns", {base("Base", 3, zones)});
    run("> load filename=" + folder + "cooled.cgns\nPLANE:Cut\n  Option = ZX Plane\n  Y = 0.5 [m]\nEND\n");
    // The plane cuts 2 m x 2 m of both zones.
    EXPECT_NEAR(evaluate("area()@Cut / 1 [m^2]"), 8, 1e-5);
    // Density 2 times 3 m/s on the 4 m^2 of air makes 24 kg/s. The plate adds nothing, and that it
    // has no velocity isn't worth a warning.
    EXPECT_NEAR(evaluate("massFlow()@Cut / 1 [kg s^-1]"), -24, 1e-4);
    EXPECT_TRUE(warnings.empty()) << warnings.front();
}

// Whichever side the file names first.
TEST_F(CgnsBlocks, TurnAboutTheAxisOfTheirPeriodicSidesInAnyUnits) {
    Nodes zones = BlockGrid{.blocks = {1, 1, 1}, .isPeriodic = true}.makeZones();
    // Changes its sign with each periodic side that is found, so the two sides turn opposite ways
    // and the first turns backwards.
    double angle = -1;
    // A std::function, because the lambda has to call itself to get down to the periodic nodes at
    // any depth.
    const std::function<void(Nodes&)> turn = [&](Nodes& nodes) {
        for (Node& node : nodes)
            if (node.label == "Periodic_t") {
                node.children = {array("RotationCenter", Reals{300, 100, 0}),
                                 array("RotationAngle", Reals{0, 0, angle})};
                angle = -angle;
            } else {
                turn(node.children);
            }
    };
    turn(zones);
    // The text has five names, each filled up with blanks to 32 characters, which is the layout
    // CGNS reads them in. A name of another length would shift those behind it.
    const std::string path = folder + "sector.cgns",
                      units = "Kilogram                        Millimeter                      "
                              "Second                          Kelvin                          "
                              "Radian                          ";
    zones.insert(zones.begin(), {"Units", "DimensionalUnits_t", units});
    writeFile(path, {base("Base", 3, zones)});
    run("> load filename=" + path + "\n");
    for (const trovdi::DIDomainInterfaceInfo& sides : TROVDI::instance()->getImp(domains()[0], "")->getPeriodicInfo()) {
        // The axis goes through 300, 100 in the file's own millimetres, along z. The numbers are
        // expected as they stand there, not in metres.
        EXPECT_FLOAT_EQ(sides.axisFrom[0], 300);
        EXPECT_FLOAT_EQ(sides.axisTo[1], 100);
        EXPECT_GT(sides.axisTo[2], 100); // a nearer point would be rounded onto another line
    }
}

// A sector of half a radian. For one block the periodic side is the first, for the other one the last. The file may
// tell of one alone, and not where it leads.
TEST_F(CgnsBlocks, OfOnePassageAreRepeatedTheSameWay) {
    // The two blocks share one passage along x, so each has one periodic side.
    Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .isPeriodic = true}.makeZones();
    // The angle is that of the first block and is turned round for the next, since one side of the
    // passage leads forwards and the other backwards.
    for (double pitch = 0.5; Node & zone : zones) {
        Nodes& places = zone.children[1].children;
        auto &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data);
        for (size_t i = 0; i < x.size(); ++i) {
            // Bends the box into a sector: its 4 m along x become an angle from 0 to 0.5 and y
            // becomes the radius, beginning at 1.
            const double angle = x[i] / 4 * 0.5, radius = 1 + y[i];
            x[i] = radius * std::cos(angle);
            y[i] = radius * std::sin(angle);
        }
        const std::function<void(Nodes&)> turn = [&](Nodes& nodes) {
            for (Node& node : nodes)
                if (node.label == "Periodic_t")
                    node.children = {array("RotationCenter", Reals(3, 0)), array("RotationAngle", Reals{0, 0, pitch})};
                else
                    turn(node.children);
        };
        turn(zone.children);
        pitch = -pitch;
    }
    // Loads the file as the zones are now and collects by which angle the blocks are repeated, in
    // hundredths of a degree. One entry means that they all agree, in direction too.
    const auto findSteps = [&] {
        writeFile(folder + "passage.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "passage.cgns\n");
        std::set<long> steps;
        for (const std::string& domain : domains())
            steps.insert(std::lround(
                100 * DomainInstances::findDrawnCopies(*ObjectDB::instance()->getObjectByPath(domain), 1).angle));
        return steps;
    };
    const std::set<long> steps = findSteps();
    ASSERT_EQ(steps.size(), 1u);
    // Half a radian is 28.65 degrees. The direction is left open, as it is the same passage either
    // way.
    EXPECT_EQ(std::abs(*steps.begin()), 2865);
    for (Node& zone : zones)
        for (Node& list : zone.children) {
            // Takes out the joints between the two blocks. What remains are the periodic sides,
            // which then lose the range on the other side as well, so the file no longer tells
            // where they lead.
            std::erase_if(list.children, [](const Node& joint) { return joint.name.starts_with("on to"); });
            for (Node& joint : list.children)
                std::erase_if(joint.children, [](const Node& part) { return part.name == "PointRangeDonor"; });
        }
    // The repetition has to be the same as with the full information, in its direction as well.
    EXPECT_EQ(findSteps(), steps);
}

// The block in the middle has no periodic side, and turns its copies as its neighbours do.
TEST_F(CgnsBlocks, KeepTheirDataInstancesWithinOnePitch) {
    // Writes a sector of three blocks that spans `pitch` radians. The files differ in nothing but
    // that.
    const auto writeSector = [&](const std::string& name, double pitch) {
        Nodes zones = BlockGrid{.blocks = {3, 1, 1}, .isPeriodic = true}.makeZones();
        double last = 0;
        // The largest x over all blocks, so that the whole row is spread over the pitch, whatever
        // its length.
        for (const Node& zone : zones)
            last = std::max(last, std::ranges::max(std::get<Reals>(zone.children[1].children[0].data)));
        double turn = pitch;
        const std::function<void(Nodes&)> turnSides = [&](Nodes& nodes) {
            for (Node& node : nodes)
                if (node.label == "Periodic_t") {
                    node.children = {array("RotationCenter", Reals(3, 0)), array("RotationAngle", Reals{0, 0, turn})};
                    // The sign changes over all zones and not within each: the first block has the
                    // side that leads one way, the last the other.
                    turn = -turn;
                } else {
                    turnSides(node.children);
                }
        };
        for (Node& zone : zones) {
            Nodes& places = zone.children[1].children;
            auto &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data);
            for (size_t i = 0; i < x.size(); ++i) {
                const double angle = x[i] / last * pitch, radius = 1 + y[i];
                x[i] = radius * std::cos(angle);
                y[i] = radius * std::sin(angle);
            }
            turnSides(zone.children);
        }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
    };
    const auto load = [&](const std::string& name) { run("> load filename=" + folder + name + ".cgns\n"); };
    writeSector("first", 0.5);
    writeSector("alike", 0.5);
    writeSector("narrow", 0.4);
    // The next file takes the place of the loaded one, or is loaded by itself and then gets the
    // saved state. The settings of the first case come to it in different ways.
    for (const std::string way : {"in its place", "under its state"})
        for (const auto& [next, kept] : {std::pair{"alike", "3"}, {"narrow", "1"}}) {
            SCOPED_TRACE(next + (" " + way));
            run("> close\n");
            load("first");
            for (const std::string& domain : domains())
                run("DATA READER:\nCASE: Case first\nDOMAIN: " + ZAQPath(domain).getLastName() +
                    "\nNumber of Data Instances = 3\nEND\nEND\nEND\n");
            // Saved for both ways, but read in the second alone. There the case is closed first,
            // so that nothing but the state can carry the number over.
            run("> savestate filename=" + folder + "first.cst, mode=overwrite\n");
            if (way == "under its state")
                run("> close\n");
            load(next);
            if (way == "under its state")
                run("> readstate filename=" + folder + "first.cst, mode=append, load=false\n");
            ASSERT_EQ(domains().size(), 3u);
            // Includes the block in the middle, which has no periodic side of its own to compare
            // the pitch by.
            for (const std::string& domain : domains())
                EXPECT_EQ(value(domain, "Number of Data Instances"), kept) << domain;
        }
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// Whichever of the two comes first.
TEST_F(CgnsBlocks, ArePlacesOfTheFluidWhereItTouchesASolid) {
    const Nodes temperature{array("Temperature", Reals(27, 300))};
    Nodes withPressure = temperature; // that of its surroundings
    withPressure.insert(withPressure.end(), {array("Pressure", Reals(27, 3)), array("VelocityX", Reals(27, 0))});
    // The fluid is called "Near", so the solid comes before it or after it in the order of names.
    // Two solids have a temperature alone, the others also a pressure of 3 and a velocity of 0.
    for (const auto& [solid, values] : {std::pair<std::string, Nodes>("Chip", temperature),
                                        {"Plate", temperature},
                                        {"Block", withPressure},
                                        {"Slab", withPressure}}) {
        SCOPED_TRACE(solid);
        Nodes fluidPlaces = lattice(3, 3, 3), solidPlaces = fluidPlaces;
        // The solid begins at x = 2, where the fluid ends, so the faces of the two coincide.
        for (double& x : std::get<Reals>(solidPlaces[0].data))
            x += 2;
        const Nodes flow{array("Pressure", Reals(27, 5)), array("Density", Reals(27, 2)),
                         array("VelocityX", Reals(27, 1))};
        const std::string path = folder + solid + ".cgns";
        writeFile(path,
                  {base("Base", 3,
                        {with(zone("Near", {3, 3, 3, 2, 2, 2, 0, 0, 0}, fluidPlaces), {solution("Values", flow)}),
                         with(zone(solid, {3, 3, 3, 2, 2, 2, 0, 0, 0}, solidPlaces), {solution("Values", values)})})});
        run("> load filename=" + path + "\nPOINT:Tap\n  Point = 2, 1, 1\nEND\n" +
            "POINT:Typed\n  Point = 2.00001, 1, 1\nEND\nPOINT:Inside\n  Point = 2.01, 1, 1\nEND\n" +
            "LINE:Along\n  Point 1 = 2, 0, 1\n  Point 2 = 2, 2, 1\nEND\n");
        // A tap at the joint is meant to tell the pressure of the flow, 5 and not the 3 of the
        // solid. That holds for a point typed a hair beyond the joint too.
        EXPECT_EQ(evaluate("probe(Pressure)@Tap"), 5);
        EXPECT_EQ(evaluate("probe(Pressure)@Typed"), 5);
        // A hundredth of a metre inside is far enough to mean the solid.
        EXPECT_EQ(evaluate("probe(Temperature)@Inside"), 300);
        // 5 Pa along the 2 m of a line that lies in the joint as a whole.
        EXPECT_NEAR(evaluate("lengthInt(Pressure)@Along"), 10, 1e-4);
    }
}

// They are small beside the mesh, so a gap of its tolerance would be much of them.
TEST_F(CgnsBlocks, HoldAllOfASurfaceThatGoesFromAFluidIntoASolid) {
    // Two blocks of 50 m along x and two along z, lifted by 0.3 per metre. The mesh is 100 m long
    // and the surfaces below are 0.2 m wide.
    const BlockGrid grid{.blocks = {2, 1, 2},
                         .cells = {50, 2, 2},
                         .lift = [](double x, double) { return 0.3 * x; },
                         .hasVelocity = true};
    Nodes zones = grid.makeZones();
    // The first block stays a fluid and the other three become solids with a temperature, 50 * 2 *
    // 2 = 200 cells each.
    for (size_t z = 1; z < zones.size(); ++z)
        for (Node& part : zones[z].children)
            if (part.label == "FlowSolution_t")
                part.children = {location("CellCenter"), array("Temperature", Reals(200, 300))};
    const std::string path = folder + "plate.cgns";
    writeFile(path, {base("Base", 3, zones)});
    // A square of 0.2 m around a point just behind the joint at x = 50. The text ends before the
    // height, which the two planes add.
    const std::string sample = " Option = Point and Normal\n Plane Type = Sample\n Plane Bound = Rectangular\n"
                               " Direction 1 Bound = 0.2\n Direction 2 Bound = 0.2\n Point = 50.03, 1, ";
    // At x = 50.03 the lower blocks end at 0.3 * 50.03 + 2 = 17.009. With the normal -0.3, 0, 1
    // the second plane lies in that slanted joint. The pipe runs across the joint at x = 50.
    run("> load filename=" + path + "\nPLANE:Across\n" + sample + "16\n Normal = 0, 1, 0.1\nEND\nPLANE:In The Joint\n" +
        sample + "17.009\n Normal = -0.3, 0, 1\nEND\n" +
        "SURFACE OF REVOLUTION:Pipe\n Rotation Axis Type = Rotation Axis\n Theta Points = 60\n"
        " Rotation Axis From = 0, 1, 16\n Rotation Axis To = 1, 1, 16\n"
        " Meridional Point 1 = 49.93, 0.1\n Meridional Point 2 = 50.13, 0.1\nEND\n");
    // Two squares of 0.2 m x 0.2 m. The pipe has 60 flat strips of 0.2 m length, each a chord of
    // 0.2 * sin(pi / 60) for a radius of 0.1.
    for (const auto& [name, whole] : {std::pair("Across", 0.04),
                                      {"In The Joint", 0.04},
                                      {"Pipe", 0.2 * 60 * 0.2 * std::sin(std::numbers::pi / 60)}})
        EXPECT_NEAR(evaluate(std::string("area()@") + name), whole, 2e-4 * whole) << name;
}

// The air goes straight on at 5 m/s along each axis; the first block turns about x and sees it turn the other way.
TEST_F(CgnsBlocks, KeepWhatEachFrameSeesWhereTheyTurnDifferently) {
    for (const bool isFinished : {false, true}) {
        SCOPED_TRACE(isFinished);
        // Values at the vertices need no rind, while those in the cells come with one layer from
        // the neighbour here. What lies in that layer belongs to the other frame.
        BlockGrid grid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .hasVelocity = true, .rind = isFinished ? 0 : 1};
        grid.pressure = [](double, double, double) { return 5; };
        if (isFinished)
            grid.finished = {1, 2};
        Nodes zones = grid.makeZones();
        // The first block turns at 10 radians per second about x, the second doesn't.
        zones[0].children.push_back(
            {"Turning",
             "RotatingCoordinates_t",
             {},
             {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{10, 0, 0})}});
        const std::string path = folder + "stage" + std::to_string(isFinished) + ".cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path +
            "\nPLANE:Near\n  Option = YZ Plane\n  X = 2.999 [m]\nEND\n"
            "USER SCALAR VARIABLE:Twice\n  Expression = 2 * Velocity v\nEND\n"
            "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Velocity v\nEND\n"
            "USER VECTOR VARIABLE:Other Slope\n  Recipe = Gradient\n  Variable to Gradient = Twice\nEND\n");
        // Seen from the rotor the air also moves at 10 * z along y. A plane a millimetre before
        // the joint must show the rotor's view in full, not a mean with that of the second block.
        EXPECT_NEAR(evaluate("maxVal(abs(Velocity v - 5 [m s^-1] - 10 [s^-1] * Z))@Near"), 0, 0.01);
        EXPECT_NEAR(evaluate("maxVal(abs(Velocity v - 5 [m s^-1]))@Block 2"), 0, 1e-4);
        // In the rotor the velocity along y changes by 10 per metre of z, and a rigid turn of -10
        // has a curl of -20. The doubled variable gives twice the slope. Both ends of the range
        // are checked, so the nodes at the joint are included.
        for (const auto& [variable, inRotor] :
             {std::pair("Velocity.Curl X", -20), {"Slope Z", 10}, {"Other Slope Z", 20}})
            for (const std::string extreme : {"minVal(", "maxVal("}) {
                EXPECT_NEAR(evaluate(extreme + variable + ")@Block 1"), inRotor, 1e-3) << extreme << variable;
                EXPECT_NEAR(evaluate(extreme + variable + ")@Block 2"), 0, 1e-3) << extreme << variable;
            }
        EXPECT_TRUE(errors.empty()) << errors.front();
    }
}

// The file tells what an observer at rest sees: 5 m/s along each axis, and twice that at the second timestep.
TEST_F(CgnsBlocks, TellTheRangeOfARotorsVelocityOverTheRun) {
    // The velocity has the numbers of the pressure, 5 on each axis, and twice that in the second
    // step.
    BlockGrid grid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .hasVelocity = true, .steps = 2};
    grid.pressure = [](double, double, double) { return 5; };
    Nodes parts = grid.makeZones();
    // The first block is the rotor, so the engine has to compute what is seen from there.
    parts[0].children.push_back({"Turning",
                                 "RotatingCoordinates_t",
                                 {},
                                 {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{10, 0, 0})}});
    parts.push_back({"Times", "BaseIterativeData_t", Ints{2}, {array("TimeValues", Reals{1, 2})}});
    const std::string path = folder + "run.cgns";
    writeFile(path, {base("Base", 3, parts)});
    // The first step is loaded, and the plane lies in the second block. The range asked for is
    // still that of all blocks and both steps.
    run("> load filename=" + path + ", timestep=1\nPLANE:Cut\n  Option = YZ Plane\n  X = 4.5 [m]\nEND\n");
    const auto [low, high] = findLocations("Cut").at(0)->getVariableRangeForType("Global", "Velocity", {}, {});
    // In the second step the outermost cells of the rotor, at y = z = 2.5, see 10 on the x axis,
    // 10 + 25 along y and 10 - 25 along z.
    EXPECT_NEAR(high, std::hypot(10, 10 + 25, 10 - 25), 1e-3);
    // The lowest is 5 on each axis, in the block that doesn't turn, at the first step. If the
    // file's own numbers were used for the rotor as well, the upper end would be wrong and this
    // one still right.
    EXPECT_NEAR(low, std::sqrt(75), 1e-3);
}

// Programs list the faces of a joint a second time, as a mere part of the mesh.
TEST_F(CgnsBlocks, LetStreamlinesThroughJointsWithASectionOfTheirOwn) {
    BlockGrid grid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .hasVelocity = true, .isUnstructured = true};
    grid.pressure = [](double, double, double) { return 5; };
    Nodes zones = grid.makeZones();
    // Without the conditions the extra section is all that could be taken for a wall at the joint.
    for (Node& zone : zones)
        std::erase_if(zone.children, [](const Node& part) { return part.label == "ZoneBC_t"; });
    // Nodes count from 1, 4 in a row along x and 16 in a layer. Node 4 ends the first row, so the
    // first face has the corners 4, 8, 24 and 20, and all nine lie in the plane x = 3.
    Longs corners;
    for (const int first : {0, 4, 8, 16, 20, 24, 32, 36, 40})
        for (const int step : {4, 8, 24, 20})
            corners.push_back(first + step);
    constexpr int quad4 = 7;
    // The numbers 28 to 36 follow those of the block's 27 cells.
    zones[0].children.push_back(section("Again", quad4, {28, 36}, {array("ElementConnectivity", corners)}));
    const std::string path = folder + "again.cgns";
    writeFile(path, {base("Base", 3, zones)});
    run("> load filename=" + path +
        "\nPOINT:Start\n  Option = XYZ\n  Point = 1.5 [m], 0.3 [m], 0.4 [m]\nEND\n"
        "STREAMLINE:Way\n  Location List = Start\n  Streamline Direction = Forward\nEND\n");
    // The section exists as a place of its own, nine faces of 1 m^2, though it is no wall.
    EXPECT_NEAR(evaluate("area()@Again"), 9, 1e-4);
    // The flow is diagonal, so the line climbs from z = 0.4 to the upper side at 3 and goes 2.6
    // along x meanwhile. From 1.5 that leads to 4.1, beyond the joint at 3.
    EXPECT_NEAR(evaluate("maxVal(X)@Way"), 4.1, 1e-3);
}
