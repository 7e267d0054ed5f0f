/*
 * Checks the comparison of two cases from end to end. Small result files are written and loaded,
 * compare() names two of the cases, and questions such as areaAve(Pressure)@CASE:Difference.Cut
 * are evaluated against numbers that follow from the formulas in the files. The fixture drives the
 * engine through its command language, while the structs beside it write meshes whose fields have
 * simple answers. Engine, loaded cases and the lists of errors and warnings are shared by all
 * steps of a test, so a step that counts messages has to clear them first.
 */
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/loading/tests/CellRow.h"
#include "Corvane/src/loading/tests/CgnsWriters.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/loading/tests/SmallRun.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/CgnsDuct.h"
#include "io/samples/HalfDuct.h"
#include "io/samples/Variables.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/Scheduler.h"

#include <numbers>

using namespace yol;

namespace {

// Plots of differences live below the path of the comparison itself. The second path is the one
// where the counterpart of /PLANE:Cut is expected, so a test that reads it has to run the text in
// cut first and has to have a comparison active.
const std::string counterparts = std::string(comparisonPath) + "/";
const std::string planeDifference = counterparts + "DIFFERENCE OBJECT:Cut Difference Plot Object";
const char* const cut = "PLANE:Cut\n Option = YZ Plane\n X = 1 [m]\n Colour Mode = Variable\nEND\n";

class Comparison : public EngineFixture {
  protected:
    // The reader is told first what its initial state is, and the reset then brings that state
    // about. The other way round, the reset would not know of the start objects, and tests that
    // rely on views and viewports would begin without them.
    Comparison() {
        reader.setInitialState([] { run(makeInitialObjects()); });
        reader.clearAndReset();
    }
    // An error that nobody expected fails the test here, at its very end. A test that provokes
    // errors on purpose therefore has to empty the list itself, as some below do with
    // errors.clear() or std::exchange.
    ~Comparison() override { EXPECT_EQ(errors, Names()); }

    // The lines are merged into the comparison object, so what they don't name keeps its value. A
    // test that turns on the absolute value keeps it on through later calls of compare(), which
    // names only the two cases and the mode.
    static void set(const std::string& lines) { run("DATA READER:\n CASE COMPARISON:\n" + lines + "\n END\nEND\n"); }
    static void compare(const std::string& first, const std::string& second) {
        set("Case Name 1 = " + first + "\nCase Name 2 = " + second + "\nMode Is Active = On");
    }
    // The numbers expected of this pair fit pressures of 100 + 10 x in the first duct and 90 + 25
    // x in the second. Their difference is 10 - 15 x: 10 at the inlet and -5 at x = 1, where the
    // two have 110 and 115 Pa. The first duct is 2 m long and the second 1.5 m, and the velocities
    // differ by 0.5 m/s.
    void compareDucts() {
        load("duct.res", resultswriter::writeDuct, "", 200);
        load("variant.res", resultswriter::writeDuctVariant, ", multifile=append", 300);
        compare("Case duct", "Case variant");
    }
    // Both cases come from one file, so their meshes are the same and only the time differs. The
    // name of each load keeps them apart. The returned list is in the order of loading: the first
    // case stands at step 10 and the second at step 30, and tests choose by index which one is
    // subtracted.
    Names openCellsAtTwoTimes() {
        writeCgnsDuct(folder + "cells.cgns");
        for (const std::string name : {"early", "late"})
            run("> load filename=" + folder + "cells.cgns, case=" + name + ", multifile=append\n");
        const Names cases = DataReader::getCurrentCaseList();
        reader.changeTimestepByCase(10, cases[0], false);
        reader.changeTimestepByCase(30, cases[1], false);
        return cases;
    }
    static void showPassages(const std::string& name, int count) {
        run("DATA READER:\n CASE: Case " + name +
            "\n  DOMAIN: Rotor\n   Number of Data Instances = " + std::to_string(count) + "\n  END\n END\nEND\n");
    }
    // This is a search for a piece of text in the list, not for a whole entry. A path that begins
    // or continues another one is found as well, so callers need paths that are distinct enough.
    // The counterpart of a plane doesn't contain "/PLANE:Cut", and the two can be asked for
    // separately.
    static bool isShown(const std::string& path, int view) {
        const std::string list = value("/VIEW:View " + std::to_string(view), "Object Visibility List");
        return list.find(path) != std::string::npos;
    }
    static Names getLeftovers() {
        Names found;
        for (const ZAQObject* object : ObjectDB::instance()->getAllObjects()) {
            // Three texts are joined and searched at once: where the object lives, which case a
            // view shows, and what it lists as visible. "Case:" finds the names Case:1 and Case:2
            // of the compared cases, but not the paths of loaded ones, which spell it "CASE:". An
            // empty result means that no object refers to the comparison any more.
            const std::string all =
                object->getPath() + object->getValue("Valid Case") + object->getValue("Object Visibility List");
            if (all.find("Difference") != std::string::npos || all.find("Case:") != std::string::npos)
                found.push_back(all);
        }
        return found;
    }
};

// Blocks side by side along x, 1 m wide and high, with values in their cells.
struct CellBlocks {
    // Each direction is cut into the same number of cells, whatever the length along x. {"Gas", 0,
    // 1.5, 5} has cells 0.3 m long, but 0.2 m wide and high. Blocks that touch share no nodes:
    // each zone writes its own ones at the joint.
    struct Block {
        const char* name;
        double from, to;
        int cells; // along each direction
    };
    struct Values {
        double temperature, velocityX, velocityY;
    };

    std::vector<Block> blocks;
    std::function<Values(double x, double y)> values;

    // Every block becomes a zone of its own in one base, with a wall called "Floor". As all blocks
    // use that same name for it, a question about the floor of a case reaches over the floors of
    // all its blocks, which the tests with chips in a row rely on.
    void write(const std::string& path) const {
        using namespace cgnsNodes;
        Nodes zones;
        for (const auto& [name, from, to, cells] : blocks) {
            const int nodes = cells + 1;
            const auto placeOf = [&](double i) { return from + (to - from) * i / cells; };
            Reals x, y, z, temperature, velocityX, velocityY;
            // The first index runs fastest, as CGNS wants it for structured zones. With 4 cells
            // there are 5 nodes in each direction, and node 32 has i = 2, j = 1, k = 1. In a block
            // from 1 to 3 m that is x = 1 + 2 * 2 / 4 = 2 m. The integer divisions are meant to
            // drop the remainder; the double() comes after them.
            for (int node = 0; node < nodes * nodes * nodes; ++node) {
                x.push_back(placeOf(node % nodes));
                y.push_back(double(node / nodes % nodes) / cells);
                z.push_back(double(node / nodes / nodes) / cells);
            }
            for (int cell = 0; cell < cells * cells * cells; ++cell) {
                // Adding a half leads to the middle of the cell: the first of 4 cells in a block
                // from 0 to 1 m is asked at x = 0.125. The function sees only x and y, so the
                // fields are constant through the depth. Cells are counted with i fastest, like
                // the nodes, and there is one fewer in each direction.
                const Values in = values(placeOf(cell % cells + 0.5), (cell / cells % cells + 0.5) / cells);
                temperature.push_back(in.temperature);
                velocityX.push_back(in.velocityX);
                velocityY.push_back(in.velocityY);
            }
            // A point range holds the first corner and then the last one. Here i and k run over
            // all nodes while j stays 1, which makes it the side at y = 0. Gradients along y can
            // therefore be checked right at this wall.
            const Node floor{
                "Floor", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, nodes, 1, nodes}}}};
            // The nine numbers of the zone are nodes, cells and boundary nodes for the three
            // directions, the last unused in structured zones. Without the location the values
            // would count as those of nodes, since CGNS takes that for granted, and their number
            // would not fit. The third component of the velocity is written as zeros to make the
            // vector complete.
            zones.push_back(with(
                zone(name, {nodes, nodes, nodes, cells, cells, cells, 0, 0, 0},
                     {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                {{"ZoneBC", "ZoneBC_t", {}, {floor}},
                 with(solution("Fields", {array("Temperature", temperature), array("VelocityX", velocityX),
                                          array("VelocityY", velocityY), array("VelocityZ", Reals(velocityX.size()))}),
                      {location("CellCenter")})}));
        }
        writeFile(path, {base("Base", 3, zones)});
    }
};

// A duct, 1 m high or more, of one layer of cells, with temperatures in these or at their corners.
struct Duct {
    using Place = std::array<double, 2>;

    // The duct is first thought of as a unit square of along x across cells, and bend turns that
    // into its real shape. The temperature is given in real places, after the bend. So two ducts
    // with different meshes or shapes can share one field, and what remains as a difference comes
    // from mesh and shape alone.
    int along, across;
    bool isInCells;
    std::function<Place(double, double)> bend; // places from 0 to 1 to those in m
    std::function<double(const Place&)> temperature;
    std::string outlet = "Outlet";

    void write(const std::string& path) const {
        using namespace cgnsNodes;
        const int ni = along + 1, nj = across + 1;
        // The indices arrive as doubles, which keeps the division from being cut to whole numbers
        // and also allows halves. placeOf(0.5, 0.5) is the bent middle of the first cell. In a
        // strongly bent duct that isn't exactly the mean of the cell's corners.
        const auto placeOf = [&](double i, double j) { return bend(i / along, j / across); };
        Reals x, y, z, values;
        // Two equal layers of nodes make one layer of cells, 0.1 m thick. With 4 x 6 cells there
        // are 35 nodes in a layer, so node 36 is the second one of the upper layer, with i = 1 and
        // j = 0. Only nodal fields are filled in this loop.
        for (int node = 0; node < 2 * ni * nj; ++node) {
            const Place place = placeOf(node % ni, node / ni % nj);
            x.push_back(place[0]);
            y.push_back(place[1]);
            z.push_back(node < ni * nj ? 0 : 0.1);
            if (!isInCells)
                values.push_back(temperature(place));
        }
        // The values of a duct are either those pushed above or these, not both: the condition on
        // isInCells ends this loop before its first step for nodal results. The list then has as
        // many entries as its location promises, which is along * across for cells and twice ni *
        // nj for nodes.
        for (int cell = 0; isInCells && cell < along * across; ++cell)
            values.push_back(temperature(placeOf(cell % along + 0.5, cell / along + 0.5)));
        // The floor is the side with j = 1, where bend is called with 0 as its second argument.
        // The outlet is the side with i = ni, where the first argument is 1. Its name can be
        // chosen, so that a test can give the same place another name in the second case.
        const Node floor{"Floor", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, ni, 1, 2}}}},
            end{outlet, "BC_t", "BCOutflow", {{"PointRange", "IndexRange_t", Ints{ni, 1, 1, ni, nj, 2}}}},
            fields = solution("Fields", {array("Temperature", values)});
        writeFile(path, {base("Base", 3,
                              {with(zone("Flow", {ni, nj, 2, along, across, 1, 0, 0, 0},
                                         {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                                    {{"ZoneBC", "ZoneBC_t", {}, {floor, end}},
                                     isInCells ? with(fields, {location("CellCenter")}) : fields})})});
    }
};

// Two flows of 1000 and 3000 Pa, each of 4 x 4 x 3 cells 1 m wide, with a thin plate between them.
struct FlowsAtPlate {
    // In one zone the flows can touch only by sharing nodes, and in two zones by lying on each
    // other. Both files describe the same plate, and the tests mix them to see that the way a
    // solver cuts its zones doesn't matter. With one zone there is only "Flow 0", so that name
    // exists in either file.
    bool areOneZone;
    double height; // of the plate
    double more;   // Pa in both
    double thickness = 0.02;
    int edge = 4; // m: from there on both are one flow, if they are one zone and the plate has no thickness

    void write(const std::string& path) const {
        using namespace cgnsNodes;
        using Zones = std::vector<std::vector<int>>;
        Nodes zones;
        for (const std::vector<int>& flows : areOneZone ? Zones{{0, 1}} : Zones{{0}, {1}}) {
            Reals x, y, z, pressures;
            Longs corners;
            Ints wall; // the nodes at the plate
            for (const int flow : flows) {
                // The number of nodes written so far in this zone is where those of this flow
                // start: 0 for the first one, and 100 for the second when it shares the zone. It
                // has to be read before the loop below adds nodes. Wall and cells count from it,
                // and add 1 since CGNS counts from 1.
                const auto first = int64_t(x.size());
                // The lower flow reaches from 0 to the plate and the upper one from the plate's
                // other face to 6 m. Both have three layers of cells, whatever the height. For a
                // plate at 3 m with its usual thickness, the layers are 1 m high below and (6 -
                // 3.02) / 3 = 0.993 m above.
                const double low = flow == 0 ? 0 : height + thickness, high = flow == 0 ? height : 6;
                for (int v = 0; v < 100; ++v) {
                    x.push_back(v % 5);
                    y.push_back(v / 5 % 5);
                    z.push_back(low + (high - low) * (v / 25) / 3);
                    // The plate touches the top layer of nodes in the lower flow and the bottom
                    // layer in the upper one. With an edge of 3 the nodes at x = 0 to 3 m belong
                    // to it, and those at 4 m do not, since both flows are one there.
                    if (v / 25 == (flow == 0 ? 3 : 0) && v % 5 <= edge)
                        wall.push_back(int(first) + v + 1);
                }
                for (int cell = 0; cell < 48; ++cell) {
                    // Nodes go 5 to a row and 25 to a layer, cells 4 and 16. Cell 21 has column 1,
                    // row 1 and layer 1, so its first corner is first + 1 + 1 + 5 + 25 = first +
                    // 32. The steps then walk around the lower face and around the upper one, the
                    // order in which CGNS lists the corners of a hexahedron.
                    const int64_t corner = first + 1 + cell % 4 + cell / 4 % 4 * 5 + cell / 16 * 25;
                    for (const int step : {0, 1, 6, 5, 25, 26, 31, 30}) {
                        const int64_t above = corner + step - first - 1; // the plate, as far as it is a node of it
                        const bool isOpen = flow == 1 && edge < 4 && above < 25 && above % 5 >= edge;
                        // Beyond the edge the upper flow takes its bottom corners from the top
                        // layer of the lower one, whose nodes begin at number 76. For edge 3 the
                        // node with above = 3 becomes 79, the one at the same x and y below. That
                        // makes the flows neighbours there. It fits only when both are one zone
                        // and have no gap between them, as the lower nodes are named without an
                        // offset.
                        corners.push_back(isOpen ? 76 + above : corner + step);
                    }
                    pressures.push_back(1000 + 2000 * flow + more);
                }
            }
            const auto cells = int64_t(pressures.size());
            const Node side{"Wall", "BC_t", "BCWall", {location("Vertex"), {"PointList", "IndexArray_t", wall}}};
            zones.push_back(with(zone("Flow " + std::to_string(flows.front()), {int64_t(x.size()), cells, 0},
                                      {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                                 {section("Cells", hexa8, {1, cells}, {array("ElementConnectivity", corners)}),
                                  {"ZoneBC", "ZoneBC_t", {}, {side}},
                                  solution("Values", {location("CellCenter"), array("Pressure", pressures)})}));
        }
        writeFile(path, {base("Base", 3, zones)});
    }
};

// A duct of 8 x 17 x 1 cells with vanes in it, each one cell thick. From the inlet to the outlet they part the flow.
struct DuctWithVanes {
    // The test cases choose the vanes by their row across the duct: {5, 10} takes out the sixth
    // and the eleventh row of cells. With ends = 1 the first and last of the 8 cells along stay
    // open, and air goes around the vanes. With 0 they reach from inlet to outlet, and the
    // channels between them don't touch.
    std::vector<int> vanes;     // where they stand: numbers of cells across the duct
    int ends;                   // cells before and behind them
    double more;                // Pa
    double size = 1;            // along the duct and in depth
    double bend = 0;            // Pa: a parabola on each side of the middle
    bool hasMetal = false;      // the vanes, at 350 K in air of 300 K
    const char* name = "Vanes"; // of their wall
    int shift = 0;              // cells along the duct, by which the vanes and the pressure have moved
    double slope = 0;           // Pa for each cell along it; then the ends of the vanes have a wall of their own

    void write(const std::string& path) const {
        using namespace cgnsNodes;
        constexpr int along = 8, across = 17;
        Reals x, y, z, pressures;
        Longs corners, cornersOfMetal;
        Ints outlet;
        std::set<int> wall;
        // Numbers start at 1 and count 9 nodes along, 18 across and 2 in depth. nodeAt(2, 3, 1) is
        // 1 + 2 + 9 * (3 + 18) = 192. The loops that fill the coordinates run in the same order, i
        // innermost, so node n has its place at index n - 1. makeMetal() relies on that.
        const auto nodeAt = [](int i, int j, int k) { return 1 + i + (along + 1) * (j + (across + 1) * k); };
        for (int k = 0; k < 2; ++k)
            for (int j = 0; j <= across; ++j)
                for (int i = 0; i <= along; ++i) {
                    x.push_back(10 * i * size);
                    y.push_back(j);
                    z.push_back(20 * k * size);
                    if (i == along)
                        outlet.push_back(nodeAt(i, j, k));
                }
        for (int j = 0; j < across; ++j)
            for (int i = 0; i < along; ++i) {
                const std::array nodes{nodeAt(i, j, 0),         nodeAt(i + 1, j, 0), nodeAt(i + 1, j + 1, 0),
                                       nodeAt(i, j + 1, 0),     nodeAt(i, j, 1),     nodeAt(i + 1, j, 1),
                                       nodeAt(i + 1, j + 1, 1), nodeAt(i, j + 1, 1)};
                // A cell of a vane is left out of the air, which makes a hole with walls around
                // it. Its corners are kept apart for the metal, and the set gathers them without
                // duplicates and in rising order. For a file without metal the hole just stays
                // empty. The jump to the next cell also skips the pressure, which has to have one
                // value for each cell of air.
                if (std::ranges::count(vanes, j) > 0 && i >= ends + shift && i < along - ends + shift) {
                    wall.insert(nodes.begin(), nodes.end());
                    cornersOfMetal.insert(cornersOfMetal.end(), nodes.begin(), nodes.end());
                    continue;
                }
                corners.insert(corners.end(), nodes.begin(), nodes.end());
                // Nine rows make one period, so that with a vane in row 8 each side of it gets the
                // same profile over its 8 rows. The term is the mean of t - t * t over the cell.
                // For row 3, t goes from 0.375 to 0.5 and the mean is 0.4375 - 0.1927 = 0.2448,
                // which for 600 Pa gives 147. A value from the middle would miss the mean a
                // little.
                const double low = j % 9 / 8., high = low + 1 / 8.;
                pressures.push_back(more + slope * (i - shift) +
                                    bend * ((low + high) / 2 - (low * low + low * high + high * high) / 3)); // its mean
            }
        const auto boundary = [](const char* name, const char* type, const Ints& nodes) {
            return Node{name, "BC_t", type, {location("Vertex"), {"PointList", "IndexArray_t", nodes}}};
        };
        const auto cells = int64_t(pressures.size());
        Node conditions{
            "ZoneBC",
            "ZoneBC_t",
            {},
            {boundary(name, "BCWall", Ints(wall.begin(), wall.end())), boundary("Outlet", "BCOutflow", outlet)}};
        // With a slope, the end faces matter for telling how far a vane has slid. Their nodes are
        // those whose column, less the shift, is the first or the last of the vane. For ends = 3
        // and shift = 1 the vane covers nodes 4 to 6 along the duct, and taking off 1 gives 3 and
        // 5 at its ends. The condition is put before the others.
        if (slope != 0) {
            Ints atEnds;
            std::ranges::copy_if(wall, std::back_inserter(atEnds), [&](int node) {
                const int i = (node - 1) % (along + 1) - shift;
                return i == ends || i == along - ends;
            });
            conditions.children.insert(conditions.children.begin(), boundary("Ends", "BCWall", atEnds));
        }
        Nodes values{location("CellCenter"), array("Pressure", pressures)};
        // Temperature and velocity are written only when there is metal to be told from air. The
        // air moves at 2 m/s and has 300 K, while the metal rests at 350 K. A place that mixed the
        // two would be off by up to 50 K.
        if (hasMetal) {
            values.push_back(array("Temperature", Reals(size_t(cells), 300)));
            values.push_back(array("VelocityX", Reals(size_t(cells), 2)));
        }
        Nodes zones{with(zone("Air", {int64_t(x.size()), cells, 0},
                              {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                         {section("Cells", hexa8, {1, cells}, {array("ElementConnectivity", corners)}), conditions,
                          solution("Values", values)})};
        if (hasMetal)
            zones.push_back(makeMetal(cornersOfMetal, wall, {x, y, z}));
        writeFile(path, {base("Base", 3, zones)});
    }

  private:
    // Its solver writes the pressure of the surroundings there, as in a fluid that rests.
    static cgnsNodes::Node makeMetal(cgnsNodes::Longs corners, const std::set<int>& nodes,
                                     const std::array<cgnsNodes::Reals, 3>& places) {
        using namespace cgnsNodes;
        // The metal becomes a zone of its own and needs its own list of nodes. They are copied in
        // the order of the set, with one taken off the number since coordinates count from 0. A
        // node that several cells share appears once.
        std::array<Reals, 3> own;
        for (const int node : nodes)
            for (size_t axis = 0; axis < 3; ++axis)
                own[axis].push_back(places[axis][size_t(node) - 1]);
        // Each corner still bears the number that it has in the air. Its new one is its rank in
        // the set, plus 1, the same order in which the coordinates were copied. If nodes 20 and 21
        // are the first in the set, they become 1 and 2. The vector is a copy, so the caller's
        // list stays as it was.
        for (int64_t& corner : corners)
            corner = 1 + std::distance(nodes.begin(), nodes.find(int(corner)));
        const auto cells = int64_t(corners.size() / 8);
        const auto fill = [&](const char* name, double value) { return array(name, Reals(size_t(cells), value)); };
        return with(zone("Metal", {int64_t(nodes.size()), cells, 0},
                         {array("CoordinateX", own[0]), array("CoordinateY", own[1]), array("CoordinateZ", own[2])}),
                    {section("Cells", hexa8, {1, cells}, {array("ElementConnectivity", corners)}),
                     solution("Values", {location("CellCenter"), fill("Pressure", 7), fill("Temperature", 350),
                                         fill("VelocityX", 0)})});
    }
};

} // namespace

TEST_F(Comparison, FunctionsOfTheCaseDifferenceTakeDifferences) {
    compareDucts();
    run(cut);
    run("LIBRARY:\n WYL:\n EXPRESSIONS:\n Thrice = 3 * Pressure\n END\n END\nEND\n"
        "USER SCALAR VARIABLE:Slope\n Recipe = Gradient\n Variable to Gradient = Pressure\nEND\n"
        "USER SCALAR VARIABLE:Along\n Recipe = Vector Component\n Variable = Velocity\n Component Index = 1\nEND\n"
        "USER SCALAR VARIABLE:Lead\n Expression = -2 * Pressure.Difference\nEND\n");
    // At x = 1 the pressures are 110 and 115 Pa, and the table follows from that. Thrice * X gives
    // 3 * -5 * 1 = -15. The gradients 10 and 25 Pa/m also differ by -15. With the mean at the
    // inlet taken off in each case, (110 - 100) - (115 - 90) is -15 again. The integral over the
    // mass flow is 10 because the flow through the plane counts as negative: -5 * -2.
    const std::pair<const char*, double> answers[] = {{"areaAve(Pressure)@CASE:Difference.Cut", -5},
                                                      {"areaAve(Pressure.Difference)@CASE:Difference.Cut", -5},
                                                      {"massFlowAve(Thrice * X)@CASE:Difference.Cut", -15},
                                                      {"areaAve(Velocity u)@CASE:Difference.Cut", 0.5},
                                                      {"areaAve(Slope X)@CASE:Difference.Cut", -15},
                                                      {"areaAve(Pressure)@CASE:Difference.Inlet", 10},
                                                      {"ave(Pressure-ave(Pressure)@Inlet)@CASE:Difference.Cut", -15},
                                                      {"area()@CASE:Difference.Cut", 0},
                                                      {"massFlow()@CASE:Difference.Inlet", 0.5},
                                                      {"massFlowAve(Pressure.Difference)@CASE:Difference.Cut", -5},
                                                      {"massFlowInt(Pressure.Difference)@CASE:Difference.Cut", 10},
                                                      {"massFlowAve(Lead)@CASE:Difference.Cut", 10},
                                                      {"areaAve(Lead)@CASE:Difference.Cut", 10},
                                                      {"areaAve(Along.Difference)@CASE:1.Cut", 0.5}};
    for (const auto& [expression, answer] : answers)
        EXPECT_NEAR(evaluate(expression), answer, 1e-3) << expression;
    for (const std::string function : {"massFlowInt", "massFlowAve"}) { // each case has its own flow
        const std::string result = function + "(Thrice * Y)@CASE:";
        EXPECT_NEAR(evaluate(result + "Difference.Inlet"), evaluate(result + "1.Inlet - " + result + "2.Inlet"), 1e-3);
    }
    EXPECT_THROW(evaluate("maxVal(Mass Flow)@CASE:Difference.Cut"), Error); // not that of the first case
    // The list is emptied so that the next count sees only what the question about Velocity has to
    // say. The question still gets its number, 0.5, and one warning goes with it.
    warnings.clear();
    EXPECT_NEAR(evaluate("maxVal(Velocity)@CASE:Difference.Cut"), 0.5, 1e-3);
    EXPECT_EQ(warnings.size(), 1u) << "a length has no sign";

    // This number is asked while no case is chosen, and has to be exactly the same after each
    // calculation. The calculator has a case of its own, which must not leak into expressions that
    // are evaluated elsewhere.
    const double ofBoth = evaluate("areaAve(Pressure)@Cut");
    for (const auto& [name, answer] : {std::pair{"Case:1", 110}, {"Difference", -5}, {"Case:2", 115}}) {
        run("CALCULATOR:\n Function = areaAve\n Location = Cut\n Expression = Pressure\n Case Name = " +
            std::string(name) + "\nEND\n> calculate\n");
        EXPECT_NEAR(std::stod(value("/CALCULATOR", "Result")), answer, 1e-3) << name;
        EXPECT_EQ(evaluate("areaAve(Pressure)@Cut"), ofBoth) << "a question changes no other one";
        // From here to the end of the pass, expressions without a case mean the chosen one. It has
        // to come after the comparison with ofBoth, which asks for the answer without a choice.
        // The object ends with the pass, so the next one begins without it.
        const ExpressionCases chosen(name);
        EXPECT_NEAR(evaluate("areaAve(Pressure)@Cut"), answer, 1e-3) << name;
    }

    run("USER SCALAR VARIABLE:Warmth\n Expression = Pressure * 3 [K Pa^-1]\nEND\n"
        "UNIT SYSTEM:\n Preferred Units System = US Customary\nEND\n");
    // A difference of -5 Pa times 3 K/Pa is -15 K, and as a step in temperature that is -15 * 1.8
    // = -27 F. Converted like a temperature it would lose another 459.67. The same answer is asked
    // in two ways, once through the case and once through the name of the variable.
    for (const char* question : {"Warmth\n Case Name = Difference", "Warmth.Difference\n Case Name = Case:1"}) {
        run("CALCULATOR:\n Expression = " + std::string(question) + "\nEND\n> calculate\n");
        EXPECT_NEAR(std::stod(value("/CALCULATOR", "Result")), -27, 1e-2) << question; // not -486.67 F
    }
}

TEST_F(Comparison, PlacesByTheDifferenceOfAComponentAreInBothCases) {
    compareDucts();
    // The limit lies far above the true difference of 0.5 m/s, so wherever a difference exists it
    // is below. A volume of zero in one of the cases would mean that the variable has no values on
    // that case's mesh.
    run("VOLUME:Slower\n Option = Isovolume\n Variable = Velocity u.Difference\n"
        " Isovolume Intersection Mode = Below Value\n Value 1 = 100 [m s^-1]\nEND\n");
    for (const char* place : {"CASE:1.Slower", "CASE:2.Slower"})
        EXPECT_GT(evaluate(std::string("volume()@") + place), 0) << place;
}

// Each point counts as it does in the first case: on the same mesh the result is that of one case less that of the
// other.
TEST_F(Comparison, SumsGoOverTheCellsOfTheFirstCase) {
    const Names cases = openCellsAtTwoTimes();
    run("USER SCALAR VARIABLE:Product\n Expression = Cell Number * Pressure\nEND\n");
    compare(cases[1], cases[0]);
    // The later time is the first case and has 1 Pa more at every place, so Product differs by
    // just the number of the cell. The answers fit nine cells: 1 + 2 + ... + 9 = 45, a mean of 5
    // and a maximum of 9. For the limit of 4.5 the cells 5 to 9 count. If the numbers were
    // subtracted too, little of this would remain.
    const std::pair<const char*, double> answers[] = {{"sum(Product)@CASE:Difference.Cells", 45},
                                                      {"ave(Product)@CASE:Difference.Cells", 5},
                                                      {"maxVal(Product)@CASE:Difference.Cells", 9},
                                                      {"sum(Product.Difference)@CASE:1.Cells", 45},
                                                      {"countTrue(Product > 4.5 [Pa])@CASE:Difference.Cells", 5}};
    for (const auto& [expression, answer] : answers)
        EXPECT_NEAR(evaluate(expression), answer, 1e-3) << expression;
    // Closing the first pair leaves the engine free for another one with unlike meshes. On those
    // no sum is known in advance, so the next part checks how three functions agree with each
    // other.
    run("> close\n");

    load("faces.res", resultswriter::writeElementDuct, "", 1000);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append", 300);
    run("USER SCALAR VARIABLE:Twice\n Expression = 2 * Pressure\nEND\n");
    compare("Case faces", "Case variant");
    for (const std::string variable : {"Pressure", "Twice"})
        for (const std::string place : {"Inlet", "Duct"}) {
            const std::string ofDifference = "(" + variable + ".Difference)@CASE:1." + place;
            // A sum divided by the mean is the number of points that took part. The condition
            // holds for any difference above -1000 Pa, so countTrue counts the points that have
            // one at all. Both have to agree, at a boundary as well as in the volume, or sum and
            // mean would have gone over different points.
            EXPECT_NEAR(evaluate("sum" + ofDifference) / evaluate("ave" + ofDifference),
                        evaluate("countTrue(" + variable + ".Difference > -1000 [Pa])@CASE:1." + place), 1e-2);
        }
}

// Neither the mean of a product nor what a domain knows: a wall has normals, and cells end there.
TEST_F(Comparison, FormulasAreWorkedOutAtThePlaceInEachCase) {
    const Names cases = openCellsAtTwoTimes();
    const std::string variable = "USER SCALAR VARIABLE:", end = "\nEND\n";
    run(variable + "Push\n Expression = Pressure * Normal X" + end + variable +
        "Lever\n Expression = Cell Number * Pressure * X" + end + variable + "Both\n Expression = Lever * Normal X" +
        end + variable + "Squared\n Expression = Pressure^2" + end +
        "USER VECTOR VARIABLE:Moved\n X Expression = Lever\n Y Expression = Lever\n Z Expression = Lever" + end +
        "PLANE:Near\n Option = YZ Plane\n X = 3.9 [m]\nEND\nSURFACE GROUP:Group\n Location List = Outlet\nEND\n"
        "ISO CLIP:Half\n Location List = Outlet\n ISO CLIP LIMITER:L\n  Variable = Y\n  Value = 0.5 [m]\n END\nEND\n");
    compare(cases[1], cases[0]);
    // The percent sign is replaced by the name of a case. Time adds 1 Pa, so Push at the outlet,
    // where the normal is 1, gives 1. For Squared at x = 3.9 m the pressures are 139 and 140 Pa,
    // and 140^2 - 139^2 = 279. The difference of the squares has to come out, not the square of
    // the difference.
    const std::pair<const char*, double> answers[] = {{"Push)@CASE:%.Outlet", 1},  {"Lever)@CASE:%.Outlet", 20},
                                                      {"Both)@CASE:%.Outlet", 20}, {"Both)@CASE:%.Group", 20},
                                                      {"Both)@CASE:%.Half", 20},   {"Moved X)@CASE:%.Outlet", 20},
                                                      {"Push)@CASE:%.Near", 1},    {"Squared)@CASE:%.Near", 279}};
    for (const auto& [call, answer] : answers) {
        const auto evaluateIn = [&, text = "areaAve(" + std::string(call)](const char* name) {
            return evaluate(StringUtilities::replaceSubstring(text, "%", name));
        };
        EXPECT_NEAR(evaluateIn("Difference"), answer, 1e-2) << call;
        // The same number has to come from two separate questions, one for each case, subtracted
        // outside of the engine's own difference. This keeps the table honest: a wrong constant in
        // it would fail here.
        EXPECT_NEAR(evaluateIn("1") - evaluateIn("2"), answer, 1e-2) << call;
    }
    set("Absolute Value of Difference = On");
    EXPECT_NEAR(evaluate("areaAve(Push.Difference)@CASE:2.Inlet"), 1, 1e-3) << "where the normal points back";
}

// Each mesh knows its own cells best: nothing is lost on the way to the other one.
TEST_F(Comparison, OfDomainsWithValuesInCellsIsThatOfTheirMeans) {
    const auto write = [&](const std::string& name, const std::array<const char*, 2>& blocks, int cells, double peak) {
        // The warm spot has its middle 0.1 m before the joint at x = 1 and on the floor. At the
        // joint it still has exp(-20 * 0.01) = 82 % of its height, so both blocks get a part of
        // it. Coarse and fine cells catch it differently, and that error must be the same in the
        // difference as in the two means.
        CellBlocks{{{blocks[0], 0, 1, cells}, {blocks[1], 1, 2, cells}},
                   [=](double x, double y) {
                       return CellBlocks::Values{300 + peak * std::exp(-20 * (std::pow(x - 0.9, 2) + y * y)), 0, 0};
                   }}
            .write(folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    write("coarse", {"Left", "Right"}, 5, 100);
    write("fine", {"Left", "Right"}, 8, 150);
    write("exchanged", {"Right", "Left"}, 8, 150);
    run("USER SCALAR VARIABLE:Twice\n Expression = 2 * Temperature\nEND\n");
    for (const std::string function : {"volumeAve(Temperature)", "volumeInt(Temperature)", "volumeAve(Twice)"}) {
        const auto at = [&](const char* place) { return evaluate(function + "@CASE:" + place); };
        for (const std::string other : {"fine", "exchanged"}) {
            compare("Case coarse", "Case " + other);
            EXPECT_NEAR(at("Difference.Left"), at("1.Left") - at("2.Left"), 1e-3) << function << ", " << other;
            // Nothing after the dot means all domains of the case. For the whole the order of the
            // names can't matter, as both blocks are in it either way, while for "Left" alone the
            // file with the exchanged names asks more.
            EXPECT_NEAR(at("Difference."), at("1.") - at("2."), 1e-3) << function << ", " << other;
            EXPECT_NEAR(evaluate("volumeAve(Temperature.Difference)@CASE:Difference.Left"),
                        evaluate("volumeAve(Temperature.Difference)@CASE:1.Left"), 1e-3)
                << other;
        }
    }
}

// As the gas in a cylinder, and the heat to its liner: amounts, of which each case has its own.
TEST_F(Comparison, OfIntegralsIsThatOfBothWholes) {
    const auto write = [&](const std::string& name, const std::vector<CellBlocks::Block>& blocks, double temperature) {
        CellBlocks{blocks,
                   [=](double, double) {
                       return CellBlocks::Values{temperature, 0, 0};
                   }}
            .write(folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    // The amounts are equal by design: 600 K in 1 m3 and 400 K in 1.5 m3 both make 600. On the
    // floor the areas are 1 and 1.5 m2 and give the same. A difference taken at each point would
    // be 200 K over the shorter block, and thus far from the 0 that is asked.
    write("short", {{"Gas", 0, 1, 4}}, 600);
    write("long", {{"Gas", 0, 1.5, 5}}, 400);
    for (const std::string integral :
         {"volumeInt(Temperature)@CASE:Difference.Gas", "areaInt(Temperature)@CASE:Difference.Floor"})
        for (const bool isBack : {false, true}) {
            compare(isBack ? "Case long" : "Case short", isBack ? "Case short" : "Case long");
            EXPECT_NEAR(evaluate(integral), 0, 1e-2) << integral;
        }
    // Now the joint between two blocks moves, from 1 m to 2 m. "First" holds 300 K * 1 m3 in one
    // case and 400 K * 2 m3 in the other, which makes 300 - 800 = -500. A difference at the same
    // places would stop at 1 m and give only -100.
    write("early", {{"First", 0, 1, 4}, {"Second", 1, 3, 5}}, 300);
    write("late", {{"First", 0, 2, 5}, {"Second", 2, 3, 4}}, 400);
    compare("Case early", "Case late");
    EXPECT_NEAR(evaluate("volumeInt(Temperature)@CASE:Difference.First"), -500, 1e-2);
}

// Results with values in cells know none on the wall itself.
TEST_F(Comparison, TheGradientOfADifferenceIsThatOfBothGradients) {
    // Temperatures rise with the height by 20 K/m in the first case and by 50 in both others, so
    // the slope of the difference is -30. The second file has the mesh of the first, the third
    // another one. The variable in the capture is named anew, since a lambda's copy of a
    // structured binding was not possible before C++20.
    for (const auto& [name, cells, slope] :
         {std::tuple("warm", 6, 20.), {"same mesh", 6, 50.}, {"other mesh", 9, 50.}}) {
        CellBlocks{{{"Left", 0, 1, cells}, {"Right", 1, 2, cells}},
                   [slope = slope](double, double y) {
                       return CellBlocks::Values{300 + slope * y, 0, 0};
                   }}
            .write(folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    for (const std::string other : {"same mesh", "other mesh"}) {
        compare("Case warm", "Case " + other);
        // Each of these builds on the one before it. Rise is the difference itself, More doubles
        // it and adds a constant that a gradient drops, which makes -60. Against Height adds 10
        // K/m and gives -20. A formula made of a difference has to be derived as a whole, not just
        // its first part.
        run("USER SCALAR VARIABLE:Rise\n Expression = Temperature.Difference\nEND\n"
            "USER SCALAR VARIABLE:More\n Expression = Rise * 2 + 5 [K]\nEND\n"
            "USER SCALAR VARIABLE:Against Height\n Expression = Rise + 10 [K m^-1] * Y\nEND\n");
        for (const auto& [source, slope] :
             {std::pair("Temperature.Difference", -30), {"Rise", -30}, {"More", -60}, {"Against Height", -20}}) {
            run("USER VECTOR VARIABLE:Slope\n Recipe = Gradient\n Variable to Gradient = " + std::string(source) +
                "\nEND\n");
            // Lowest and highest value must both be the slope, so no cell and no point on the wall
            // may stray. A mean could hide errors of opposite sign, for instance at the floor,
            // where a one-sided gradient is weakest.
            for (const std::string& place : Names{"warm.Floor", "warm.Left", "warm.Right", other + ".Floor"})
                for (const std::string extreme : {"minVal", "maxVal"})
                    EXPECT_NEAR(evaluate(extreme + "(Slope Y)@CASE:" + place), slope, 0.01)
                        << extreme << " of " << source << " at " << place << ", " << other;
        }
    }
}

// Two flows against each other are equally fast, but far apart at each point.
TEST_F(Comparison, OfAVectorAtAPointIsTheLengthOfItsDifference) {
    // The velocities are (3, 4) and (-3, -4) m/s, as the second component is 4/3 of the first.
    // Each has a length of 5, and their difference (6, 8) one of 10. These two numbers tell apart
    // which of the two ways a function went.
    for (const auto& [name, cells, speed] :
         {std::tuple("there", 4, 3.), {"same mesh", 4, -3.}, {"other mesh", 5, -3.}}) {
        CellBlocks{{{"Flow", 0, 1, cells}},
                   [speed = speed](double, double) {
                       return CellBlocks::Values{300, speed, speed * 4 / 3};
                   }}
            .write(folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    run("PLANE:Cut\n Option = YZ Plane\n X = 0.45 [m]\nEND\nPOINT:Probe\n Point = 0.4 [m], 0.5 [m], 0.5 [m]\nEND\n"
        "LINE:Axis\n Point 1 = 0 [m], 0.5 [m], 0.5 [m]\n Point 2 = 1 [m], 0.5 [m], 0.5 [m]\n Line Type = Sample\nEND\n"
        "USER SCALAR VARIABLE:Speed\n Expression = Velocity\nEND\n");
    for (const char* other : {"Case same mesh", "Case other mesh"}) {
        compare("Case there", other);
        // A probe and an extreme ask for points, so they give the length of the vector between
        // both velocities. Means and integrals are worked out for each case and subtracted
        // afterwards: 5 - 5 = 0. Speed, a scalar made from the velocity, has lost its direction
        // already and is 0 in either way.
        for (const auto& [call, ofVector] : {std::pair("probe(%)@CASE:Difference.Probe", 10),
                                             {"minVal(%)@CASE:Difference.Flow", 10},
                                             {"areaAve(%)@CASE:Difference.Cut", 0},
                                             {"areaInt(%)@CASE:Difference.Floor", 0},
                                             {"volumeAve(%)@CASE:Difference.Flow", 0},
                                             {"lengthAve(%)@CASE:Difference.Axis", 0}}) {
            EXPECT_NEAR(evaluate(StringUtilities::replaceSubstring(call, "%", "Velocity")), ofVector, 1e-3)
                << call << other;
            EXPECT_NEAR(evaluate(StringUtilities::replaceSubstring(call, "%", "Speed")), 0, 1e-3) << call << other;
        }
    }
}

TEST_F(Comparison, OfTheHottestPointIsThatOfTheHottestOneInEachCase) {
    // The peaks are 360 K at x = 0.3 and 340 K at x = 0.7, which makes 20. The cells are 0.1 m
    // long, and their middles miss each peak by 0.05 m. There the heights are 54.3 and 36.2 K,
    // 18.1 apart, which the tolerance of 2 allows. At one common place the answer would be far
    // off.
    for (const auto& [name, place, height] : {std::tuple("left", 0.3, 60.), {"right", 0.7, 40.}}) {
        CellBlocks{{{"Board", 0, 1, 10}},
                   [&, place = place, height = height](double x, double) {
                       return CellBlocks::Values{300 + height * std::exp(-40 * std::pow(x - place, 2)), 0, 0};
                   }}
            .write(folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    run("POINT:Hot\n Option = Variable Maximum\n Variable = Temperature\nEND\n");
    compare("Case left", "Case right");
    EXPECT_NEAR(evaluate("probe(Temperature)@CASE:Difference.Hot"), 20, 2);
}

// Both cases of each pair have the value of the formula, not that of the differences of its variables.
TEST_F(Comparison, AFormulaAtAPointIsWorkedOutInEachCase) {
    compareDucts();
    run(cut);
    run("LIBRARY:\n WYL:\n EXPRESSIONS:\n Square = Pressure^2\n High = Pressure > 112 [Pa]\n END\n END\nEND\n"
        "POINT:Probe\n Point = 1 [m], 0.5 [m], 0.5 [m]\nEND\nUSER SCALAR VARIABLE:Squared\n Expression = "
        "Pressure^2\nEND\n");
    // This is the number of points of the plane in the first case, the answer for a condition that
    // holds at each of them. It is asked rather than written down, since it depends on how the
    // mesh cuts the plane.
    const double points = evaluate("count()@CASE:1.Cut");
    // Formulas are worked out for each case before the subtraction: 110^2 - 115^2 = 12100 - 13225
    // = -1125, and 5 Pa added to both change nothing. In a condition, each side is a difference
    // instead. So -5 > 0 and -1125 < -1200 are both false and count 0. A coordinate still means
    // the place there, or X > 0.5 would fail.
    const std::pair<const char*, double> answers[] = {
        {"maxVal(Pressure^2)@CASE:Difference.Cut", -1125}, // 110 and 115 Pa
        {"minVal(Square)@CASE:Difference.Cut", -1125},
        {"maxVal(Squared)@CASE:Difference.Cut", -1125},
        {"probe(Pressure^2)@CASE:Difference.Probe", -1125},
        {"maxVal(Pressure + 5 [Pa])@CASE:Difference.Cut", -5},
        {"maxVal(Pressure * X)@CASE:Difference.Cut", -5},
        {"maxVal(Pressure - maxVal(Pressure)@Inlet)@CASE:Difference.Cut", -15},
        {"countTrue(Pressure^2 < -1100 [Pa^2])@CASE:Difference.Cut", points}, // a condition compares differences
        {"countTrue(Pressure > 0 [Pa] || (Pressure^2) / 1 [Pa] < -1200 [Pa])@CASE:Difference.Cut", 0},
        {"countTrue(Pressure < 0 [Pa] && X > 0.5 [m])@CASE:Difference.Cut", points},
        {"countTrue(High)@CASE:Difference.Cut", 0}};
    for (const auto& [expression, answer] : answers)
        EXPECT_NEAR(evaluate(expression), answer, 0.01) << expression;
    set("Absolute Value of Difference = On");
    EXPECT_NEAR(evaluate("maxVal(Pressure^2)@CASE:Difference.Cut"), 1125, 0.01);

    // What is made of such a number follows it.
    run("PLANE:At Number\n Option = YZ Plane\n X = maxVal(2 * Squared)@CASE:Difference.Cut / 2250 [Pa^2 m^-1]\nEND\n");
    // The plane stands at 2 * 1125 / 2250 = 1 m, positive because the absolute value was turned on
    // above. Halving the formula behind that number has to move the plane to 0.5 m, although
    // nothing in the text of the plane itself has changed.
    EXPECT_NEAR(evaluate("ave(X)@CASE:1.At Number"), 1, 1e-3);
    run("USER SCALAR VARIABLE:Squared\n Expression = 0.5 * Pressure^2\nEND\n");
    EXPECT_NEAR(evaluate("ave(X)@CASE:1.At Number"), 0.5, 1e-3);
}

// Also within another function, and when that fails half-way.
TEST_F(Comparison, FormulasOfFunctionsGoWithTheirLastReader) {
    compareDucts();
    run(cut);
    // Questions about a formula in the difference leave helper objects of this type behind for as
    // long as something reads them. Counting these objects is how the test sees when they come and
    // go.
    const auto count = [] { return ObjectDB::instance()->getAllObjectsByType("FORMULA").size(); };
    const std::string square = "maxVal(Pressure^2)@CASE:Difference.Cut";
    EXPECT_NEAR(evaluate("areaAve(X * " + square + ")@CASE:1.Cut"), -1125, 0.01);
    EXPECT_EQ(count(), 0);
    // The first half of this expression makes a formula, and then the second half fails because
    // its place doesn't exist. The formula of the first half must go all the same, which the count
    // after it checks.
    EXPECT_THROW(evaluate("areaAve(X * " + square + " + maxVal(Pressure^3)@CASE:Difference.Nowhere)@CASE:1.Cut"),
                 Error);
    EXPECT_EQ(count(), 0);

    const auto place = [](const std::string& number) {
        run("PLANE:At Number\n Option = YZ Plane\n X = " + number + "\nEND\n");
    };
    // At a pressure of -1125 Pa2 the plane stands at 1 m. It keeps the number as its own, and so
    // its formula has to stay. A question about another power in between must remove its own
    // helpers and leave those of the plane alone.
    place(square + " / -1125 [Pa^2 m^-1]");
    EXPECT_EQ(count(), 2); // with its difference
    evaluate("maxVal(Pressure^4)@CASE:Difference.Cut");
    EXPECT_EQ(count(), 2);
    // The helpers may exist, but none of them may have filled values into a domain. The place is a
    // plane with few points, and storing the formula on whole domains would cost time and memory
    // that nothing here needs.
    for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
        for (const ZAQObject* formula : ObjectDB::instance()->getAllObjectsByType("FORMULA"))
            EXPECT_FALSE(store.hasVariable(formula->getName(), domain->getPath())) << formula->getName();
    // The plane gives up the number and with it the last use of the formula. Another question
    // follows before the count, so the count asks only that the formula be gone by the end of the
    // next evaluation.
    place("1 [m]");
    evaluate("maxVal(Pressure^4)@CASE:Difference.Cut");
    EXPECT_EQ(count(), 0);
}

// On the same mesh and on another one.
TEST_F(Comparison, ComponentsOfAnAbsoluteDifferenceHaveNoSign) {
    for (const auto& [name, cells, speed] : {std::tuple("there", 4, 3.), {"same mesh", 4, 5.}, {"other mesh", 5, 5.}}) {
        CellBlocks{{{"Flow", 0, 1, cells}},
                   [speed = speed](double, double) {
                       return CellBlocks::Values{300, speed, -speed};
                   }}
            .write(folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    run("PLANE:Cut\n Option = YZ Plane\n X = 0.45 [m]\nEND\n");
    for (const char* other : {"Case same mesh", "Case other mesh"})
        for (const bool isAbsolute : {false, true}) {
            // The switch is set in each pass, off as well as on, because comparing the next pair
            // doesn't reset it. The first component is 3 - 5 = -2 and becomes 2 with the switch
            // on. Both spellings, the difference of the component and the component of the
            // difference, must obey it.
            compare("Case there", other);
            set(std::string("Absolute Value of Difference = ") + (isAbsolute ? "On" : "Off"));
            for (const std::string place : {"Cut", "Flow", "Floor"})
                for (const std::string extreme : {"minVal", "maxVal"})
                    for (const std::string name : {"Velocity u.Difference", "Velocity.Difference X"})
                        EXPECT_NEAR(evaluate(extreme + "(" + name + ")@CASE:1." + place), isAbsolute ? 2 : -2, 1e-3)
                            << extreme << " of " << name << " at " << place << ", " << other;
        }
}

// How much warmer it has become is no temperature.
TEST_F(Comparison, AHistogramHasTheCategoriesOfTheCasesOrOfTheirDifference) {
    compareDucts();
    // The edges of the columns come as one text with commas, and the first and last of them are
    // the range. At the inlet the pressures are 100 and 90 Pa, so a histogram of the cases begins
    // above 80. Their difference is 10, and it ends below 20.
    const auto getRange = [] {
        const Names edges = StringUtilities::stringToVector(value("/CHART:C", "Histogram Divisions"), ',');
        return std::pair(std::stod(edges.front()), std::stod(edges.back()));
    };
    run("CHART:C\n Chart Type = Histogram\n Default Chart X Variable = Pressure\n"
        " CHART SERIES:S\n  Location = Inlet\n END\nEND\n");
    EXPECT_GT(getRange().first, 80);
    // All lines but those of the difference are turned off. The range has to follow what is still
    // visible: if it went on covering the pressures, its upper end would stay near 100.
    for (ZAQObject* line : ObjectDB::instance()->getAllObjectsByType("CHART LINE"))
        if (line->getValue("Case Name") != "Difference")
            run("CHART:C\n CHART SERIES:S\n  CHART LINE:" + line->getName() +
                "\n   Chart Line Visibility = Off\n  END\n END\nEND\n");
    EXPECT_LT(getRange().second, 20);
}

// What is smaller than 10 cm becomes a thinner sheet.
TEST_F(Comparison, TellsThatTwoDimensionalResultsHaveAnotherThickness) {
    using namespace cgnsNodes;
    // Two lengths lie below 10 cm and one above. The first pair therefore gets sheets of the same
    // thickness and no warning, though 95 and 97 mm differ. With 105 mm the thickness changes and
    // one warning is expected. The base has two dimensions in both cells and space, which makes
    // the reader add the third.
    for (const auto& [name, length] : {std::pair("short", 0.095), {"similar", 0.097}, {"long", 0.105}}) {
        const Node sheet = with(
            zone("Duct", {2, 2, 1, 1, 0, 0},
                 {array("CoordinateX", Reals{0, length, 0, length}), array("CoordinateY", Reals{0, 0, 0.01, 0.01})}),
            {solution("Flow", {array("Pressure", Reals(4, 1))})});
        writeFile(folder + name + ".cgns", {{"Base", "CGNSBase_t", Ints{2, 2}, {sheet}}});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    for (const auto& [other, count] : {std::pair("similar", 0u), {"long", 1u}}) {
        warnings.clear();
        compare("Case short", std::string("Case ") + other);
        EXPECT_EQ(warnings.size(), count) << other;
    }
}

// Pressures that count from another one, or from zero as those of many files do. Where nothing tells it, they may be
// relative as well.
TEST_F(Comparison, TellsThatPressuresCountFromOtherReferences) {
    using namespace resultswriter;
    const auto open = [&](const std::string& name, const std::string& reference, float pressure) {
        Model model;
        BlockMesh cube;
        cube.position = [](double x, double y, double z) { return Position{x, y, z}; };
        cube.surface = [](BlockMesh::Side, int, int, int) { return "sides"; };
        model.zones = {cube.makeZone("Tank", {"body"})};
        model.zones[0].settings = {{"Reference Pressure", reference}};
        model.boundaries = {{"Walls", "Tank", "WALL", {"sides"}}};
        ResultsWriter results(folder + name + ".res", std::move(model));
        results.addTimestep({1});
        results.writeConstant(variables::pressure, 0, 1, {pressure});
        results.close();
        run("> load filename=" + folder + name + ".res, multifile=append\n");
    };
    // Pressure and reference add up to 102000 Pa in three of the files: 101325 + 675, 100000 +
    // 2000 and 0 + 102000. For these the sum has no difference, although the relative pressures
    // do. In the last file, 700 Pa with a reference of 0 could hardly be absolute, and no warning
    // is expected.
    open("atm", "101325 [Pa]", 675);
    open("alike", "101325 [Pa]", 900);
    open("bar", "1 [bar]", 2000);
    open("whole", "0 [Pa]", 102000);
    open("untold", "0 [Pa]", 700);
    for (const auto& [other, difference] :
         {std::pair("alike", ""), {"bar", "1325 [Pa]"}, {"whole", "101325 [Pa]"}, {"untold", ""}})
        for (const bool isFirst : {true, false}) {
            warnings.clear();
            const std::string otherCase = std::string("Case ") + other;
            isFirst ? compare(otherCase, "Case atm") : compare("Case atm", otherCase);
            // An assertion that stops the test is used here, since the next lines read the first
            // warning. The list was emptied before compare(), so the count is that of this pair
            // and this order. Either order has to name the same distance between the references.
            ASSERT_EQ(warnings.size(), *difference ? 1u : 0u) << other;
            if (!*difference)
                continue;
            EXPECT_NE(warnings[0].find(std::string("differs by ") + difference), std::string::npos) << warnings[0];
            EXPECT_NEAR(evaluate("areaAve(Pressure + Reference Pressure)@CASE:Difference.Walls"), 0, 0.1) << other;
        }
}

TEST_F(Comparison, TakesCasesByTheNamesThatUsersRead) {
    load("duct.res", resultswriter::writeDuct);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    // A case can be named with or without its prefix, and the two forms are mixed here on purpose.
    // What is stored has to be the full name, as the next lines show, because other parts look the
    // case up by it. The calculator and the unload command below take the short form too.
    compare("duct", "Case variant");
    EXPECT_EQ(value(comparisonPath, "Mode Is Active"), "On");
    EXPECT_EQ(value(comparisonPath, "Case Name 1"), "Case duct");
    run("CALCULATOR:\n Function = volume\n Location = All Domains\n Case Name = variant\nEND\n> calculate\n");
    EXPECT_NEAR(std::stod(value("/CALCULATOR", "Result")), 1.5, 1e-3);
    set("Mode Is Active = Off");
    run("> unload case=variant\n");
    EXPECT_FALSE(exists("/DATA READER/CASE:Case variant"));
}

// "CASE:1" is the first compared case, unless a file is called so.
TEST_F(Comparison, ACaseThatIsCalledOneIsMeantByThatName) {
    load("1.res", resultswriter::writeDuct);
    EXPECT_NEAR(evaluate("volume()@CASE:1."), 2, 1e-3);
    load("2.res", resultswriter::writeDuctVariant, ", multifile=append");
    // The case called 2 is put first, so its place in the comparison and its name disagree. The
    // volumes are 2 for the file called 1 and 1.5 for the other. "CASE:1." follows the name and
    // gives 2, while "CASE:Case:1." means the first one compared and gives 1.5. Their difference
    // is 1.5 - 2 = -0.5.
    compare("Case 2", "Case 1");
    for (const auto& [question, answer] : {std::pair{"volume()@CASE:1.", 2.},
                                           {"volume()@CASE:2.", 1.5},
                                           {"volume()@CASE:Case:1.", 1.5},
                                           {"volume()@CASE:Difference.", -0.5}})
        EXPECT_NEAR(evaluate(question), answer, 1e-3) << question;
}

TEST_F(Comparison, FunctionsWithoutAVariableSubtractTheirResults) {
    compareDucts();
    // The case is given once, and the calculations after it set only function and location. They
    // keep the choice of the difference, since running a text changes just the parameters that it
    // names.
    run(cut + std::string("CALCULATOR:\n Case Name = Difference\nEND\n"));
    for (const auto& [location, flow] :
         {std::pair{"/DATA READER/CASE:Case duct/BOUNDARY:Inlet", 0.5}, {"/PLANE:Cut", -0.5}, {"Inlet", 0.5}}) {
        // The flows are 2 and 1.5 in size. At the inlet they count as positive, through the plane
        // as negative, and so the difference changes its sign with the place: 0.5 and -0.5. The
        // same boundary is given once by its full path in one case and once by its bare name, and
        // both must be paired with the one in the other case.
        run("CALCULATOR:\n Function = massFlow\n Location = " + std::string(location) + "\nEND\n> calculate\n");
        EXPECT_NEAR(std::stod(value("/CALCULATOR", "Result")), flow, 1e-3) << location;
    }
    EXPECT_NEAR(evaluate("volume()@CASE:Difference."), 0.5, 1e-3);
    run("USER SCALAR VARIABLE:Way\n Expression = sqrt(X^2)\nEND\n");
    // A coordinate has no difference of its own at a point, but its maximum at the outlet has: 2 -
    // 1.5 = 0.5. The same holds for a formula of coordinates. In the last one, 2 * 2 - 2 = 2 in
    // the longer duct and 2 * 1.5 - 1.5 = 1.5 in the other.
    for (const std::string place : {"X", "Way", "2 * Way - X"}) // one duct is longer
        EXPECT_NEAR(evaluate("maxVal(" + place + ")@CASE:Difference.Outlet"), 0.5, 1e-3) << place;
    // While this object exists, questions without a case mean the difference. Flow leaves through
    // the outlet and counts as negative: -2 + 1.5 = -0.5. With the absolute value on, the same
    // question gives 0.5.
    const ExpressionCases difference("Difference");
    EXPECT_NEAR(evaluate("massFlow()@Outlet"), -0.5, 1e-3);
    set("Absolute Value of Difference = On");
    EXPECT_NEAR(evaluate("massFlow()@Outlet"), 0.5, 1e-3);
}

TEST_F(Comparison, IsCaseOneMinusCaseTwoOnBothMeshes) {
    compareDucts();
    run(cut);
    run("POINT:Probe\n Point = 0.4 [m], 0.5 [m], 0.5 [m]\nEND\n"
        "LINE:Axis\n Point 1 = 0 [m], 0.5 [m], 0.5 [m]\n Point 2 = 1 [m], 0.5 [m], 0.5 [m]\n Line Type = Sample\nEND\n"
        "USER SCALAR VARIABLE:Twice\n Expression = 2 * Pressure\nEND\n"
        "USER SCALAR VARIABLE:Push\n Expression = Pressure * Normal X\nEND\n"
        "USER SCALAR VARIABLE:Squared\n Expression = Pressure^2\nEND\n");
    // Questions about a difference go to either case and have to agree, though the meshes differ.
    // Push is -10 at the inlet because the normal looks out of the duct, against x. At 0.4 m the
    // pressures are 104 and 100 Pa, which leaves 4. Along the first metre the second duct has a
    // mean of 90 + 25 / 2 = 102.5, and 105 - 102.5 is 2.5.
    const std::pair<const char*, double> answers[] = {
        {"areaAve(Push.Difference)@CASE:1.Inlet", -10},
        {"areaAve(Push.Difference)@CASE:2.Inlet", -10},
        {"areaAve(Squared.Difference)@CASE:1.Cut", -1125},
        {"areaAve(Squared.Difference)@CASE:2.Cut", -1125},
        {"areaAve(Pressure.Difference)@CASE:1.Cut", -5},
        {"areaAve(Pressure.Difference)@CASE:2.Cut", -5},
        {"areaAve(Velocity.Difference X)@CASE:2.Cut", 0.5},
        {"areaAve(Twice.Difference)@CASE:1.Cut", -10},
        {"probe(Pressure)@CASE:1.Probe", 104},
        {"probe(Pressure)@CASE:2.Probe", 100},
        {"probe(Pressure.Difference)@CASE:2.Probe", 4},
        {"probe(Pressure)@CASE:Difference.Probe", 4},
        {"lengthAve(Pressure)@CASE:2.Axis", 102.5},
        {"lengthAve(Pressure.Difference)@CASE:1.Axis", 2.5},
    };
    for (const auto& [expression, answer] : answers)
        EXPECT_NEAR(evaluate(expression), answer, 1e-3) << expression;
    run("CALCULATOR:\n Function = areaAve\n Expression = Pressure\n Location = Cut\n Case Name = Difference\nEND\n"
        "> calculate\n");
    EXPECT_NEAR(std::stod(value("/CALCULATOR", "Result")), -5, 1e-3);
    // The point lies 2 cm outside both ducts. It has to stay without a value: taking one from the
    // nearest cell would make up a pressure where there is no flow.
    run("POINT:Beside\n Point = 0.4 [m], 1.02 [m], 0.5 [m]\nEND\n");
    EXPECT_FALSE(isDefined(float(evaluate("probe(Pressure)@CASE:Difference.Beside"))));

    const std::string duct = "/DATA READER/CASE:Case duct/DOMAIN:Duct";
    const std::vector<float> x = scalar("X", duct), difference = scalar("Pressure.Difference", duct);
    ASSERT_EQ(x.size(), difference.size());
    for (size_t i = 0; i < x.size(); ++i) { // the other duct ends at 1.5, within a cell that has its middle there
        constexpr float lengthOfCell = 2.f / 9;
        // Points a little beyond the end of the shorter duct take the difference at its end, 10 -
        // 15 * 1.5 = -12.5. Half a cell, 0.11 m, is how far that may go. A point at 1.55 m still
        // has a value, one at 1.7 m has none. Without the min the expected number would go on
        // falling where the other duct is over.
        const float atEnd = 10 - 15 * std::min(x[i], 1.5f);
        EXPECT_NEAR(difference[i], x[i] > 1.5f + lengthOfCell / 2 ? UNDEFINED : atEnd, 1e-3) << x[i];
    }

    // Both velocities are constant, and the way from mesh to mesh leaves them so.
    EXPECT_EQ(value("/VECTOR VARIABLE:Velocity.Difference", "VarMin"),
              value("/VECTOR VARIABLE:Velocity.Difference", "VarMax"));

    // Exchanging the cases turns the sign, from -5 to 5. The absolute value, once on, is kept
    // through the exchanges that follow, so the velocity gives 0.5 there although case one is now
    // the slower of the two.
    compare("Case variant", "Case duct");
    EXPECT_NEAR(evaluate("areaAve(Pressure.Difference)@CASE:1.Cut"), 5, 1e-3);
    compare("Case duct", "Case variant");
    set("Absolute Value of Difference = On");
    EXPECT_NEAR(evaluate("areaAve(Pressure.Difference)@CASE:1.Cut"), 5, 1e-3);
    compare("Case variant", "Case duct");
    EXPECT_NEAR(evaluate("areaAve(Velocity.Difference X)@CASE:1.Cut"), 0.5, 1e-3);
}

// Beside the same air, in faces of the same kind or another.
// Colours follow the range. The plate keeps its mesh, and with it the differences in its cells.
TEST_F(Comparison, ReachesOverDomainsWithAnotherMesh) {
    // The difference is 10 x, at most 10 within the plate but between 25 and 30 near the end of
    // the air. The plates have the same cells in both files and the air hasn't. A maximum above 25
    // is reached only if the range takes in the air and not just the domain whose cells match.
    for (const auto& [name, cells, rise] : {std::tuple{"coarse", 4, 10.}, {"fine", 5, 20.}}) {
        const auto values = [rise = rise](double x, double) { return CellBlocks::Values{300 + rise * x, 0, 0}; };
        CellBlocks{{{"Plate", 0, 1, 2}, {"Air", 1, 3, cells}}, values}.write(folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, case=" + name + ", multifile=append\n");
    }
    compare("fine", "coarse");
    EXPECT_GT(Quantity(value("/SCALAR VARIABLE:Temperature.Difference", "VarMax")).getVal(), 25);
}

TEST_F(Comparison, TakesSurfacesByTheirOwnValues) {
    using namespace cgnsNodes;
    // A surface of its own, with one square or the two triangles that its diagonal makes: {1, 3,
    // 4, 2} becomes {1, 3, 4} and {1, 4, 2}. It lies in a second base of surface cells, beside a
    // block of air. The pressure exists on the surface, so the answer 100 - 130 = -30 has to come
    // from there.
    const auto write = [&](const std::string& name, const Longs& corners, int64_t count, double pressure) {
        const Node skin =
            with(zone("Skin", {4, count, 0}, lattice(2, 2, 1)),
                 {section("Faces", count == 1 ? quad4 : tri3, {1, count}, {connectivity(corners)}),
                  solution("Values", {location("CellCenter"), array("Pressure", Reals(size_t(count), pressure))})});
        const Node air = base("Base", 3, BlockGrid{.blocks = {1, 1, 1}}.makeZones());
        writeFile(folder + name + ".cgns", {air, base("Walls", 2, {skin})});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    write("old", {1, 3, 4, 2}, 1, 100);
    write("alike", {1, 3, 4, 2}, 1, 130);
    write("finer", {1, 3, 4, 1, 4, 2}, 2, 130);
    for (const std::string other : {"Case alike", "Case finer"}) {
        compare("Case old", other);
        EXPECT_NEAR(evaluate("areaAve(Pressure)@CASE:Difference.Skin"), -30, 1e-4) << other;
    }
}

// Large meshes take their time, and a plane needs few of their nodes.
TEST_F(Comparison, PairsCellsOnlyWhereBothFilesListThemAlike) {
    CellRow{}.write(folder + "old.cgns");
    // The two flags turn round the order of the cells or of the nodes in one of the files, while
    // the row in space stays as it is. Its values are raised by 5 in the new file, and that has to
    // be the difference at each point. Pairing reversed cells one by one would instead subtract
    // the far end of the row from the near one.
    for (const auto& [hasCellsReversed, hasNodesReversed] : {std::pair(false, false), {true, false}, {false, true}}) {
        reader.clearAndReset();
        CellRow{true, hasCellsReversed, hasNodesReversed, 5}.write(folder + "new.cgns");
        run("> load filename=" + folder + "new.cgns\n> load filename=" + folder + "old.cgns, multifile=append\n");
        compare("Case new", "Case old");
        for (const std::string mode : {"Auto Detect", "Same Mesh"}) {
            if (mode == "Same Mesh" && hasNodesReversed)
                continue; // the user would be wrong
            set("Same Mesh Detection Mode = " + mode);
            for (const std::string function : {"minVal", "maxVal", "volumeAve"})
                EXPECT_NEAR(evaluate(function + "(Temperature)@CASE:Difference.Row"), 5, 1e-3)
                    << function << ", " << mode << hasCellsReversed << hasNodesReversed;
        }
    }
}

// One case has it in its file. For the other one the user has a formula, whose values in the cells are no means of
// those at the nodes.
TEST_F(Comparison, SubtractsAVariableOfOneFileAndAFormulaForTheOther) {
    CellRow{.variable = "Warmth"}.write(folder + "old.cgns");
    CellRow{.add = 5, .variable = "Glow"}.write(folder + "new.cgns");
    run("> load filename=" + folder + "old.cgns\n> load filename=" + folder +
        "new.cgns, multifile=append\n"
        "USER SCALAR VARIABLE: Glow\n Expression = (Warmth - 300)^3 + 300\nEND\n");
    // These means are asked before the comparison, one from the formula and one from the file, and
    // serve as the truth. Afterwards, the difference asked on either case must give their
    // difference. The formula is a cube, and the mean of cubes isn't the cube of the mean, so the
    // order of averaging shows.
    const double inOld = evaluate("volumeAve(Glow)@CASE:old.Row"), inNew = evaluate("volumeAve(Glow)@CASE:new.Row");
    compare("Case old", "Case new");
    for (const std::string name : {"old", "new"})
        EXPECT_NEAR(evaluate("volumeAve(Glow.Difference)@CASE:" + name + ".Row"), inOld - inNew, 1e-2) << name;
    // The number fits a row that reaches 330. There the formula gives 30^3 + 300 = 27300, and the
    // file of the other case has 330 + 5 = 335. Their difference is 27000 - 35.
    EXPECT_NEAR(evaluate("maxVal(Glow)@CASE:Difference.Row"), 27000 - 35, 1e-2);
}

// Each block is compared with the one in its place, also at the joint, where the other one has its nodes, too.
TEST_F(Comparison, PairsBlocksThatAreCalledOtherwise) {
    using namespace cgnsNodes;
    const auto write = [&](const std::string& name, const std::array<const char*, 2>& blocks, double second) {
        Nodes zones;
        for (const size_t i : {0, 1})
            zones.push_back(with(zone(blocks[i], {3, 3, 3, 2, 2, 2, 0, 0, 0}, lattice(3, 3, 3, 2 * int(i))),
                                 {solution("Flow", {array("Temperature", Reals(27, i == 0 ? 300 : second)),
                                                    array("VelocityX", Reals(27, 1))})}));
        writeFile(folder + name, {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ", multifile=append\n");
    };
    // In both files the first block has 300 K and lies in the same place, and the second is the
    // hot one. Paired by place, the differences are 0 and 1000 - 900 = 100. Paired crosswise they
    // would be 300 - 900 = -600 and 1000 - 300 = 700. Lowest and highest value are asked so that
    // the nodes at the joint are included.
    write("old.cgns", {"Pipe", "Burner"}, 900);
    write("new.cgns", {"Block 2", "Block 1"}, 1000);
    compare("Case new", "Case old");
    for (const auto& [block, difference] : {std::pair("Block 2", 0), {"Block 1", 100}})
        for (const char* function : {"minVal", "maxVal"})
            EXPECT_NEAR(evaluate(std::string(function) + "(Temperature)@CASE:Difference." + block), difference, 1e-3)
                << function << " in " << block;
}

// Straight lines between the nodes of the other mesh would cut off a bend, everywhere on the same side.
TEST_F(Comparison, BetweenTheNodesOfTheOtherMeshFieldsBendAndJump) {
    using namespace cgnsNodes;
    constexpr int cells = 12;
    // Between the nodes of a mesh with cells 1 m long, a chord of 10 x^2 lies above the curve by
    // 10 * a * (1 - a) at the share a. The moved nodes stand at a = 0.3, which gives 2.1. The ends
    // of the row don't move, so both rows cover the same length.
    constexpr double cutOff = 2.1; // by a straight line
    for (const auto& [name, moved] : {std::pair("even", 0.), {"moved", 0.3}}) {
        Reals x, y, z, bent, jump;
        for (int v = 0; v < (cells + 1) * 9; ++v) {
            const int i = v % (cells + 1);
            x.push_back(i + (i > 0 && i < cells ? moved : 0));
            y.push_back(v / (cells + 1) % 3);
            z.push_back(v / (cells + 1) / 3);
            bent.push_back(10 * x.back() * x.back());
            jump.push_back(x.back() < 4.2 ? 0 : 1);
        }
        const Node floor{"Floor", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, cells + 1, 3, 1}}}};
        const std::string path = folder + name + ".cgns";
        writeFile(path, {base("Base", 3,
                              {with(zone("Row", {cells + 1, 3, 3, cells, 2, 2, 0, 0, 0},
                                         {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                                    {{"ZoneBC", "ZoneBC_t", {}, {floor}},
                                     solution("Flow", {array("Bent", bent), array("Jump", jump)})})})});
        run("> load filename=" + path + ", multifile=append\n");
    }
    run("PLANE:Cut\n Option = YZ Plane\n X = 6.1 [m]\nEND\nUSER SCALAR VARIABLE:Formula\n Expression = Bent\nEND\n");
    for (const auto& [first, second] : {std::pair("moved", "even"), {"even", "moved"}}) {
        compare(std::string("Case ") + first, std::string("Case ") + second);
        for (const char* variable : {"Bent", "Formula"}) // for which few nodes are needed
            EXPECT_NEAR(evaluate(std::string("areaAve(") + variable + ".Difference)@CASE:1.Cut"), 0, 0.1 * cutOff)
                << variable << ", " << first;
        for (const char* mean : {"volumeAve(Bent)@CASE:Difference.Row", "volumeAve(Formula)@CASE:Difference.Row",
                                 "areaAve(Bent)@CASE:Difference.Floor", "areaAve(Formula)@CASE:Difference.Floor"})
            EXPECT_NEAR(evaluate(mean), 0, 0.1 * cutOff) << mean << ", " << first;
        // The step lies at 4.2, between the even node at 4 and the moved one at 4.3. In either
        // order, one layer of 3 x 3 nodes falls between a 0 and a 1 of the other mesh, and these 9
        // may differ. The curved way that serves the parabola must not swing over next to a step,
        // or more nodes would be counted.
        EXPECT_EQ(evaluate("countTrue(abs(Jump.Difference) > 0.001)@CASE:1.Row"), 9) << "beside the jump, " << first;
    }
}

// Nodes on a round joint lie beside the flat faces of a coarser mesh, in the ring beyond. Each ring has its own
// pressure, density goes on over the joint, and temperature does neither.
TEST_F(Comparison, OfRingsThatTouchTakesNothingOfTheOtherRing) {
    using namespace cgnsNodes;
    const auto write = [&](const std::string& name, const std::array<int, 2>& around) {
        Nodes zones;
        // The inner ring reaches from a radius of 1 to 2 m and the outer one from 2 to 3, so each
        // writes its own nodes at the joint. The pressure jumps there by 2000 Pa. Density is
        // linear in x and y and doesn't notice the joint. Temperature rises with 10 K/m inside and
        // is 400 K outside.
        for (const int ring : {0, 1}) {
            const int ni = around[size_t(ring)] + 1;
            Reals x, y, z, pressure, density, temperature, speed;
            for (int v = 0; v < ni * 3 * 2; ++v) {
                const double angle = v % ni * std::numbers::pi / 2 / (ni - 1), r = 1 + ring + v / ni % 3 * 0.5;
                x.push_back(r * std::cos(angle));
                y.push_back(r * std::sin(angle));
                z.push_back(v / ni / 3);
                pressure.push_back(1e5 + 2000 * ring);
                density.push_back(1 + 10 * x.back() + 20 * y.back());
                temperature.push_back(300 + 100 * ring + 10 * (1 - ring) * r);
                speed.push_back(5 * ring);
            }
            zones.push_back(with(zone(ring == 0 ? "Inner" : "Outer", {ni, 3, 2, ni - 1, 2, 1, 0, 0, 0},
                                      {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                                 {solution("Flow", {array("Pressure", pressure), array("Density", density),
                                                    array("VelocityX", speed), array("VelocityY", speed),
                                                    array("VelocityZ", speed), array("Temperature", temperature)})}));
        }
        writeFile(folder + name, {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ", multifile=append\n");
    };
    write("coarse.cgns", {6, 6});
    write("fine.cgns", {9, 9});
    write("unlike.cgns", {8, 11}); // the flat faces of its rings leave gaps
    run("PLANE:Cut\n Option = XY Plane\n Z = 0.4 [m]\nEND\n"
        "USER SCALAR VARIABLE:Push\n Expression = Pressure * Density\nEND\n");
    // A quarter in 6 cells has faces of 15 degrees. At a radius of 2 m their middles lie 2 * (1 -
    // cos 7.5) = 0.017 m inside the circle, for which 0.018 is the bound. With 10 K/m that allows
    // 0.36 K in the table below. For the pressure, 0.001 of 2000 Pa betrays even one part in two
    // million of the other ring.
    constexpr double slope = 10, bulge = 0.018; // of the coarse ring at the joint
    for (const auto& [first, second] :
         {std::pair("coarse", "fine"), {"fine", "coarse"}, {"fine", "unlike"}, {"unlike", "coarse"}}) {
        compare(std::string("Case ") + first, std::string("Case ") + second);
        for (const auto& [variable, most] : {std::pair("Pressure", 1e-3),
                                             {"Density", 1e-4},
                                             {"Velocity u", 1e-5},
                                             {"Push", 10.},
                                             {"Temperature", 2 * slope * bulge}})
            for (const std::string function : {"minVal", "maxVal"})
                for (const std::string place : {"1.Inner", "2.Inner"})
                    EXPECT_NEAR(evaluate(function + "(" + variable + ".Difference)@CASE:" + place), 0, most)
                        << function << " of " << variable << " at " << place << ", " << first << " and " << second;
        EXPECT_NEAR(evaluate("maxVal(abs(Pressure.Difference))@CASE:1.Cut"), 0, 1e-3) << first << " and " << second;
    }
}

// A rotor below a stator, the second run 10 K colder. Where their joint has moved, or each bears the other's name, a
// place is compared with the same place. Where only the rotor has turned, the stator tells nothing of its rim.
TEST_F(Comparison, OfRotorsAndStatorsIsThatOfTheirPlace) {
    using namespace cgnsNodes;
    const auto write = [&](const std::string& name, const std::array<std::string, 2>& blocks, double joint,
                           double rotorAngle, double temperature, double statorIsHotterBy) {
        Nodes zones;
        for (const bool isRotor : {true, false}) {
            Reals x, y, z, temperatures, u, v;
            for (int node = 0; node < 7 * 3 * 5; ++node) {
                // Each block covers 0.6 rad and radii from 1 to 2 m, in four layers. The rotor
                // fills the height up to the joint and the stator the rest up to 2 m. A turned
                // rotor has 0.25 rad more, so nearly half of it lies where the other rotor has
                // nothing.
                const double angle = node % 7 * 0.1 + (isRotor ? rotorAngle : 0), r = 1 + node / 7 % 3 * 0.5,
                             share = node / 21 * 0.25;
                x.push_back(r * std::cos(angle));
                y.push_back(r * std::sin(angle));
                z.push_back(isRotor ? joint * share : joint + (2 - joint) * share);
                // The temperature depends on the height alone, apart from the offset of the
                // stator. Two runs with a joint at 1 and at 1.3 m thus have the same profile at
                // the same height, and their difference is that of the two base temperatures. The
                // velocity is a rigid rotation and doesn't change with the angle of the rotor.
                temperatures.push_back(temperature + 50 * z.back() + (isRotor ? 0 : statorIsHotterBy));
                u.push_back(-3 * y.back());
                v.push_back(3 * x.back());
            }
            const Node rim{"Rim", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 3, 1, 7, 3, 5}}}};
            Node block = with(zone(blocks[isRotor ? 0 : 1], {7, 3, 5, 6, 2, 4, 0, 0, 0},
                                   {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                              {{"ZoneBC", "ZoneBC_t", {}, {rim}},
                               solution("Flow", {array("Temperature", temperatures), array("VelocityX", u),
                                                 array("VelocityY", v), array("VelocityZ", Reals(u.size(), 0))})});
            if (isRotor)
                block = with(block,
                             {{"Turning",
                               "RotatingCoordinates_t",
                               {},
                               {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{0, 0, 20})}}});
            zones.push_back(block);
        }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    write("first", {"Low", "High"}, 1, 0, 310, 0);
    write("moved", {"Low", "High"}, 1.3, 0, 300, 0);
    write("swapped", {"High", "Low"}, 1, 0, 300, 0);
    write("both", {"High", "Low"}, 0.8, 0, 300, 0);
    write("plane", {"Low", "High"}, 1, 0, 310, 500);
    write("turned", {"Low", "High"}, 1, 0.25, 300, 500);
    write("turned and swapped", {"High", "Low"}, 1, 0.25, 300, 500);
    run("PLANE:Cut\n Option = XY Plane\n Z = 1.1 [m]\nEND\n"
        "USER SCALAR VARIABLE:Energy\n Expression = Velocity^2\nEND\n");
    // The plane at 1.1 m lies in the stator of the first run and in the rotor of the moved one.
    // With blocks paired by name it would be compared with another height. In the last pairs the
    // stator is 500 K hotter, so even a small share of it in the uncovered part of the rotor would
    // break the limit of 0.01.
    for (const auto& [first, second] : {std::pair("first", "moved"),
                                        {"first", "swapped"},
                                        {"first", "both"},
                                        {"moved", "first"},
                                        {"plane", "turned"},
                                        {"plane", "turned and swapped"}}) {
        compare(std::string("Case ") + first, std::string("Case ") + second);
        const double difference = std::string(first) == "moved" ? -10 : 10;
        for (const std::string place : {"Low", "High", "Rim", "Cut"})
            for (const std::string function : {"minVal", "maxVal"})
                for (const auto& [variable, answer, rounding] :
                     {std::tuple("Temperature", difference, 0.01), {"Velocity v", 0., 0.05}, {"Energy", 0., 5.}})
                    EXPECT_NEAR(evaluate(function + "(" + variable + ")@CASE:Difference." + place), answer, rounding)
                        << function << " of " << variable << " at " << place << ", " << first << " and " << second;
    }
}

// Two plates with values in cells, whose difference grows with the height. A cell of the thicker one belongs to both
// when it reaches beyond the other by less than half. What only one design has doesn't count.
TEST_F(Comparison, OfDesignsThatEndWithinACellIsThatOfWhatBothHave) {
    using namespace cgnsNodes;
    constexpr int cells = 12;
    const auto write = [&](const std::string& name, double thickness, double slope) {
        Reals x, y, z, temperature;
        for (int node = 0; node < 9 * (cells + 1); ++node) {
            x.push_back(node % 3);
            y.push_back(node / 3 % 3);
            z.push_back(thickness * (node / 9) / cells);
        }
        for (int cell = 0; cell < 4 * cells; ++cell)
            temperature.push_back(300 + slope * thickness * (cell / 4 + 0.5) / cells);
        const Node flow{"Flow", "FlowSolution_t", {}, {location("CellCenter"), array("Temperature", temperature)}};
        writeFile(folder + name + ".cgns",
                  {base("Base", 3,
                        {with(zone("Plate", {3, 3, cells + 1, 2, 2, cells, 0, 0, 0},
                                   {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                              {flow})})});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    write("thin", 1, 50);
    // The fields differ by 50 K per metre of height, which over the common metre has a mean of 25.
    // For 1.9 m the cells are 0.158 m high. The seventh goes from 0.95 to 1.108 m and lies mostly
    // outside, so six remain with a mean of 50 * 0.475 = 23.75. For 1.03 m the last cell reaches
    // out by only 0.03 of 0.086 m and counts.
    for (const auto& [name, thickness, atEdge] :
         {std::tuple("slightly", 1.01, 0.5), {"by a part of a cell", 1.03, 1.}, {"by layers", 1.9, 1.5}}) {
        write(name, thickness, 100);
        compare("Case " + std::string(name), "Case thin");
        EXPECT_NEAR(evaluate("volumeAve(Temperature.Difference)@CASE:1."), 25, atEdge) << name;
        compare("Case thin", "Case " + std::string(name));
        EXPECT_NEAR(evaluate("volumeAve(Temperature.Difference)@CASE:1."), -25, atEdge) << name;
    }
}

// From the floor to the roof the temperature rises, in cells of any size.
TEST_F(Comparison, OfDuctsOfAnotherHeightIsThatOfTheirMeans) {
    const auto write = [&](const std::string& name, double height, int cells, double more) {
        Duct{4, cells, true,
             [=](double x, double y) {
                 return Duct::Place{x, height * y};
             },
             [=](const auto& at) { return 300 + more + 1000 * at[1]; }}
            .write(folder + name + ".cgns");
    };
    for (const auto& [cells, othersCells] : {std::pair(6, 6), {6, 30}, {30, 6}}) {
        // The means are 350 + 1000 * 1.53 = 1880 K and 300 + 1000 * 1.5 = 1800 K, so 80 is asked.
        // At each common point the two differ by 50 only. The other 30 K come from the duct being
        // higher, and they must appear whatever the cells are. Both files are written anew in each
        // pass, and loading the first one replaces the pair before.
        write("high", 3.06, cells, 50);
        write("low", 3, othersCells, 0);
        run("> load filename=" + folder + "high.cgns\n> load filename=" + folder + "low.cgns, multifile=append\n");
        for (const bool isBack : {false, true}) {
            compare(isBack ? "Case low" : "Case high", isBack ? "Case high" : "Case low");
            for (const std::string place : {"", "Flow"})
                EXPECT_NEAR(evaluate("volumeAve(Temperature)@CASE:Difference." + place), isBack ? -80 : 80, 0.1)
                    << cells << ", " << othersCells;
        }
    }
}

// Whole cells, a part of a plane and an isosurface lie elsewhere in each case. Wherever the two have their values, the
// places of the one that is asked count. Integrals are amounts of each case, one of which may have none.
TEST_F(Comparison, OfWhatValuesTellThePlaceOfIsThatWhereTheAskedCaseHasIt) {
    const auto straight = [](double x, double y) { return Duct::Place{x, y}; };
    run("PLANE:Cut\n Option = XY Plane\n Z = 0.04 [m]\nEND\n"
        "ISO CLIP:Warm\n Location List = Cut\n ISO CLIP LIMITER:Least\n  Variable = Temperature\n"
        "  Limiter Operation = Greater Or Equal To\n  Value = 336 [K]\n END\nEND\n"
        "VOLUME:Warm Cells\n Option = Isovolume\n Variable = Temperature\n"
        " Isovolume Intersection Mode = Above Value\n Value 1 = 336 [K]\nEND\n"
        "VOLUME:Hot Cells\n Option = Isovolume\n Variable = Temperature\n"
        " Isovolume Intersection Mode = Above Value\n Value 1 = 345 [K]\nEND\n"
        "ISOSURFACE:Level\n Variable = Temperature\n Value = 336 [K]\nEND\n");
    for (const bool isInCells : {true, false})
        for (const bool isOtherInCells : {true, false}) {
            Duct{20, 4, isInCells, straight, [](const auto& at) { return 300 + 60 * at[0]; }}.write(folder + "a.cgns");
            Duct{25, 5, isOtherInCells, straight, [](const auto& at) { return 320 + 20 * at[0]; }}.write(folder +
                                                                                                         "b.cgns");
            run("> load filename=" + folder + "a.cgns\n> load filename=" + folder + "b.cgns, multifile=append\n");
            for (const bool isBack : {false, true}) {
                compare(isBack ? "Case b" : "Case a", isBack ? "Case a" : "Case b");
                // At the same place the fields differ by (300 + 60 x) - (320 + 20 x) = 40 x - 20,
                // with the sign turned when b comes first. Which x counts depends on the case
                // asked. At least 336 K is reached from 0.6 m on in a, with a middle at 0.8, and
                // from 0.8 m on in b, with a middle at 0.9.
                const auto at = [&](double x) { return (40 * x - 20) * (isBack ? -1 : 1); };
                const std::string which = isBack ? ", b less a, " : ", a less b, ",
                                  where = which + std::to_string(isInCells) + std::to_string(isOtherInCells);
                EXPECT_NEAR(evaluate("areaAve(Temperature.Difference)@CASE:1.Warm"), at(isBack ? 0.9 : 0.8), 0.1)
                    << where;
                EXPECT_NEAR(evaluate("areaAve(Temperature.Difference)@CASE:1.Level"), at(isBack ? 0.8 : 0.6), 0.1)
                    << where;
                // An isovolume may take whole cells, so its middle depends on the mesh. It is
                // therefore measured and put into the formula, rather than assumed as for the
                // clipped plane.
                const double middle = evaluate("volumeAve(X)@CASE:1.Warm Cells");
                EXPECT_NEAR(evaluate("volumeAve(Temperature.Difference)@CASE:1.Warm Cells"), at(middle), 0.5) << where;
                // Integrals are taken over each case's own region. At 345 K that is the last
                // quarter of a, while b ends at 340 K and has none. The difference then has to be
                // the whole amount of a, with b counting as 0 and not as an error.
                for (const std::string integral :
                     {"volumeInt(Temperature)@CASE:%.Warm Cells", "volumeInt(Temperature)@CASE:%.Hot Cells",
                      "areaInt(Temperature)@CASE:%.Warm", "areaInt(Temperature)@CASE:%.Level"}) {
                    const auto in = [&](const char* name) {
                        return evaluate(StringUtilities::replaceSubstring(integral, "%", name));
                    };
                    EXPECT_NEAR(in("Difference"), in("1") - in("2"), 1e-3) << integral << where;
                }
            }
        }
}

// Flat faces cut off another part of a round design in each mesh. For a wider one, the difference tells of what both
// have, and the means of what each has.
TEST_F(Comparison, OfRoundDesignsIsThatOfTheirMeansOnAnyMesh) {
    struct Ring {
        const char* name;
        int around, across; // cells of a quarter
        double width;       // m
    };
    const auto write = [&](const Ring& ring) {
        const auto bend = [&](double x, double y) {
            // A quarter of a ring, with an inner radius of 0.3 m. The temperature depends on the
            // radius alone and is the same function in all of these files, so at any common place
            // two meshes agree but for their own errors. What differs is how much of the ring each
            // one covers.
            const double angle = x * std::numbers::pi / 2, radius = 0.3 + ring.width * y;
            return Duct::Place{radius * std::cos(angle), radius * std::sin(angle)};
        };
        Duct{ring.around, ring.across, true, bend, [](const auto& at) { return 300 + 2000 * std::hypot(at[0], at[1]); }}
            .write(folder + ring.name + ".cgns");
        run("> load filename=" + folder + ring.name + ".cgns, multifile=append\n");
    };
    write({"coarse", 6, 8, 0.1});
    run("PLANE:Cut\n Option = XY Plane\n Z = 0.04 [m]\nEND\n"
        "PLANE:Along\n Option = YZ Plane\n X = 0.25 [m]\nEND\n");
    for (const Ring& ring : {Ring{"finer", 8, 8, 0.1}, {"fine", 15, 10, 0.1}, {"wider", 9, 8, 0.12}}) {
        write(ring);
        compare("Case coarse", std::string("Case ") + ring.name);
        // The percent sign takes the place of the closing bracket and the case, so that
        // ".Difference" can be put inside the bracket as well. ")@CASE:1" makes
        // areaAve(Temperature)@CASE:1.Cut, and ".Difference)@CASE:1" asks for the difference at
        // the points.
        for (const std::string mean :
             {"areaAve(Temperature%.Cut", "areaAve(Temperature%.Along", "volumeAve(Temperature%.Flow"}) {
            const auto ask = [&](const char* which) {
                return evaluate(StringUtilities::replaceSubstring(mean, "%", which));
            };
            const double ofWholes = ask(")@CASE:1") - ask(")@CASE:2");
            EXPECT_NEAR(ask(")@CASE:Difference"), ofWholes, 1e-3) << mean << ", " << ring.name;
            // For the wider ring the mean radius grows by about 0.01 m, which at 2000 K/m moves
            // the whole means by some 20 K. At the same points almost nothing differs. Half of the
            // first number is a mild limit that still keeps the two kinds of answer apart.
            if (ring.width > 0.1) {
                EXPECT_LT(std::abs(ask(".Difference)@CASE:1")), std::abs(ofWholes) / 2) << mean << ", " << ring.name;
            }
        }
    }
}

// A floor rises, and none of its points stands for as much of it as before. Others are longer or lie elsewhere.
TEST_F(Comparison, OfAWallOfAnotherShapeIsThatOfItsMeans) {
    const auto write = [&](const std::string& name, bool isInCells, int cells, double rise, double length, double slope,
                           double lift = 0) {
        // The floor is lifted by a smooth bump that is zero at both ends, and the points above it
        // are squeezed while the roof stays at 1 m. For y = 0 the height itself comes out, for y =
        // 1 it drops out. With the higher bumps the floor gets longer, and longest where it is
        // steep, so equal parts of the two floors don't have equal weights.
        const auto bend = [=](double x, double y) {
            const double height = lift + rise * std::pow(std::sin(std::numbers::pi * x), 2);
            return Duct::Place{length * x, y + (1 - y) * height};
        };
        Duct{cells, 6, isInCells, bend, [=](const auto& at) { return 300 + slope * at[0] + 200 * at[1]; }}.write(
            folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    run("SURFACE GROUP:Floor and Outlet\n Location List = Floor, Outlet\nEND\n"
        "USER SCALAR VARIABLE:Excess\n Expression = Temperature - 300 [K]\nEND\n");
    const std::string mean = "areaAve(Temperature)@CASE:";
    for (const bool isInCells : {true, false}) {
        const std::string kind = isInCells ? " of cells" : " of nodes";
        write("flat" + kind, isInCells, 30, 0, 1, 0);
        for (const double rise : {0.03, 0.08, 0.15}) {
            const std::string name = "rise " + std::to_string(int(100 * rise)) + kind;
            write(name, isInCells, 40, rise, 1, 50);
            for (const bool isBack : {false, true}) {
                compare("Case " + (isBack ? "flat" + kind : name), "Case " + (isBack ? name : "flat" + kind));
                for (const std::string place : {"Floor", "Floor and Outlet"}) {
                    // The truth is worked out by the engine too, but as two means that are
                    // subtracted in the expression. Excess has the same answer, as the 300 K taken
                    // off both cases cancel. The group adds an outlet that hasn't changed its
                    // place, so a moved and an unmoved wall are averaged together.
                    const double difference = evaluate(mean + "1." + place + " - " + mean + "2." + place);
                    EXPECT_NEAR(evaluate(mean + "Difference." + place), difference, 1e-3) << name << ", " << place;
                    EXPECT_NEAR(evaluate("areaAve(Excess)@CASE:Difference." + place), difference, 1e-3)
                        << name << ", " << place;
                }
            }
        }
        write("long" + kind, isInCells, 40, 0, 1.2, 100);
        compare("Case long" + kind, "Case flat" + kind);
        // The longer floor rises by 100 K/m over 1.2 m, so its mean is 360 K against 300 K of the
        // flat one. Taking only the common metre would give 50, clearly outside the tolerance of
        // 2. The lifted one after it stands 0.3 m higher, too far to be a slight motion of the
        // same wall.
        EXPECT_NEAR(evaluate(mean + "Difference.Floor"), 60, 2) << kind;
        write("lifted" + kind, isInCells, 40, 0, 1.01, 100, 0.3);
        for (const bool isBack : {false, true}) {
            compare((isBack ? "Case flat" : "Case lifted") + kind, (isBack ? "Case lifted" : "Case flat") + kind);
            EXPECT_NEAR(evaluate(mean + "Difference.Floor"), evaluate(mean + "1.Floor - " + mean + "2.Floor"), 1e-3)
                << kind;
        }
    }
}

// The outlets are parts of a cylinder, off which flat faces lie. Each case knows its own better than the cells before
// it. At each point, it doesn't matter what the other one is called.
TEST_F(Comparison, OfAWiderOutletIsThatOfBothOutlets) {
    struct Nozzle {
        const char *name, *outlet;
        int cells;
        double angle, slope;
    };
    for (const auto& [name, outlet, cells, angle, slope] : {Nozzle{"narrow", "Outlet", 8, 0.2, 1000},
                                                            {"wide", "Outlet", 9, 0.21, 4000},
                                                            {"named", "Exit", 9, 0.21, 4000}}) {
        // The first argument leads from a radius of 2 m inwards to 1 m, where the outlet lies, and
        // the second one across the angle. The temperature rises along the way, so it is 1300 K at
        // the outlet of the narrow nozzle and 4300 K at that of the others.
        const auto bend = [angle](double x, double y) {
            const double radius = 2 - x, turn = 2 * angle * (0.5 - y);
            return Duct::Place{radius * std::cos(turn), radius * std::sin(turn)};
        };
        const auto temperature = [slope](const auto& at) { return 300 + slope * (2 - std::hypot(at[0], at[1])); };
        Duct{10, cells, true, bend, temperature, outlet}.write(folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    for (const auto& [first, second, mean, answer] :
         {std::tuple("narrow", "wide", "areaAve(Temperature)@CASE:Difference.Outlet", -3000),
          {"wide", "narrow", "areaAve(Temperature)@CASE:Difference.Outlet", 3000},
          {"narrow", "named", "areaAve(Temperature.Difference)@CASE:1.Outlet", -3000}}) {
        compare(std::string("Case ") + first, std::string("Case ") + second);
        // The values lie in cells whose last middles are 0.05 m before the outlet. There the
        // difference is 950 - 3800 = -2850. Only with the slope carried on to the outlet itself
        // does it become -3000, within the 15 allowed. In the last row the outlet has another
        // name, so the question is one about points.
        EXPECT_NEAR(evaluate(mean), answer, 15) << first << ", " << second;
    }
}

// Thin layers of blocks move with the wall that they lie on: then another one lies in the place of the first.
TEST_F(Comparison, OfAWallThatHasMovedWithLayersOfBlocksIsThatOfTheSamePointOfIt) {
    using namespace cgnsNodes;
    // Both layers sink by 8 mm together with the floor, and each is 10 mm thick. At the old place
    // of the floor the second case has a point 8 mm above its own wall, which is 8 K warmer. The
    // expected 0 comes only from comparing floor with floor. The coordinate Z, by contrast, has to
    // show the motion.
    for (const auto& [name, floor] : {std::pair("before", 0.), {"after", -0.008}}) {
        Nodes zones;
        for (const int layer : {0, 1}) {
            Reals x, y, z, temperature;
            for (int node = 0; node < 27; ++node) {
                x.push_back(node % 3);
                y.push_back(node / 3 % 3);
                z.push_back(floor + 0.01 * layer + 0.005 * (node / 9));
                temperature.push_back(300 + 1000 * (z.back() - floor));
            }
            Nodes conditions;
            if (layer == 0)
                conditions = {{"Floor", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, 3, 3, 1}}}}};
            zones.push_back(
                with(zone(layer == 0 ? "Film" : "Flow", {3, 3, 3, 2, 2, 2, 0, 0, 0},
                          {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                     {{"ZoneBC", "ZoneBC_t", {}, conditions}, solution("Flow", {array("Temperature", temperature)})}));
        }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    compare("Case before", "Case after");
    EXPECT_NEAR(evaluate("maxVal(abs(Temperature.Difference))@CASE:1.Floor"), 0, 0.01);
    EXPECT_NEAR(evaluate("areaAve(Z)@CASE:Difference.Floor"), 0.008, 1e-5);
}

// A quarter of a shaft grows with its temperature, alike all along it or more at one end. Its faces are flat, and
// another mesh has its nodes beside them.
TEST_F(Comparison, OfAWallThatHasMovedIsThatOfTheSamePointOfIt) {
    using namespace cgnsNodes;
    const auto write = [&](const std::string& name, int faces, double growth, double growthAtEnd, double pressure) {
        const int ni = faces + 1;
        Reals x, y, z;
        for (int v = 0; v < ni * 2 * 5; ++v) {
            const double angle = v % ni * std::numbers::pi / 2 / faces, along = v / ni / 2 * 0.25;
            // The outer side stays at 2 m while the hub may grow by one amount at the front and
            // another at the end. "warm" and "hot" grow alike all along, with the same and with
            // another number of faces than "cold". "cone" grows from 0 to 0.02 m, which is 0.01 in
            // the mean.
            const double r = v / ni % 2 == 1 ? 2 : 1 + growth * (1 - along) + growthAtEnd * along;
            x.push_back(r * std::cos(angle));
            y.push_back(r * std::sin(angle));
            z.push_back(along);
        }
        const Node hub{"Hub", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, ni, 1, 5}}}};
        writeFile(folder + name + ".cgns",
                  {base("Base", 3,
                        {with(zone("Flow", {ni, 2, 5, faces, 1, 4, 0, 0, 0},
                                   {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                              {{"ZoneBC", "ZoneBC_t", {}, {hub}},
                               solution("Fields", {array("Pressure", Reals(x.size(), pressure))})})})});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    write("cold", 12, 0, 0, 1000);
    write("same", 17, 0, 0, 1000);
    write("warm", 12, 0.01, 0.01, 1100);
    write("hot", 17, 0.01, 0.01, 1100);
    write("cone", 12, 0, 0.02, 1000);
    run("USER SCALAR VARIABLE:R\n Expression = sqrt(X^2 + Y^2)\nEND\n"
        "USER SCALAR VARIABLE:Lever\n Expression = Pressure * R\nEND\n"
        "USER SCALAR VARIABLE:Push\n Expression = Pressure * Normal Z\nEND\n");
    struct Answer {
        const char *first, *variable;
        double mean, tolerance;
    };
    // Lever is 1100 * 1.01 - 1000 * 1 = 111, which needs the pressure and the radius of the same
    // point of the hub in each case. Push is 0 on a straight shaft, as the normal has no part
    // along z. On the cone the radius changes by 0.02 over 1 m, and the normal tilts by as much:
    // 1000 * 0.02 = 20.
    for (const auto& [first, variable, mean, tolerance] : {Answer{"same", "R", 0, 1e-4},
                                                           {"warm", "R", 0.01, 1e-5},
                                                           {"hot", "R", 0.01, 1e-4},
                                                           {"cone", "R", 0.01, 1e-4},
                                                           {"hot", "Pressure", 100, 1e-3},
                                                           {"hot", "Lever", 111, 0.1},
                                                           {"hot", "Push", 0, 0.1},
                                                           {"cone", "Push", 20, 0.1}}) {
        compare(std::string("Case ") + first, "Case cold");
        EXPECT_NEAR(evaluate(std::string("areaAve(") + variable + ")@CASE:Difference.Hub"), mean, tolerance)
            << first << ", " << variable;
    }
}

// Chips in a row, each 10 K warmer than the one before it and warmer at its far end. All are 5 K colder in the second
// design.
TEST_F(Comparison, OfPiecesOfAWallThatStandElsewhereIsThatOfTheSamePiece) {
    const auto write = [&](const std::string& name, const std::vector<CellBlocks::Block>& chips, double more) {
        const auto valuesAt = [&](double x, double) {
            // The cells are asked at their middles, which lie strictly inside a chip, so the
            // search finds one. The temperature counts from the start of that chip and not from x
            // = 0. A chip that is moved takes its profile with it, and its own letter decides its
            // level.
            const auto chip = std::ranges::find_if(chips, [&](const auto& one) { return one.from < x && x < one.to; });
            return CellBlocks::Values{300 + 10. * (chip->name[0] - 'A') + 5 * (x - chip->from) + more, 0, 0};
        };
        CellBlocks{chips, valuesAt}.write(folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    write("first", {{"A", 0, 1, 4}, {"B", 2, 3, 4}, {"C", 4, 5, 4}, {"D", 6, 7, 4}}, 5);
    struct Design {
        const char* name;
        std::vector<CellBlocks::Block> chips;
        double covered; // of the first one's chips
    };
    // The last number is how many chips of the first design have a partner, at 1 m2 of floor each.
    // In "wider" the gaps grow, so that D stands 2.4 m further on, and still all four count. A
    // chip that jumps over the others to the far end has none, and neither has one that is gone.
    const Design designs[] = {
        {"wider", {{"A", 0, 1, 4}, {"B", 2.8, 3.8, 4}, {"C", 5.6, 6.6, 4}, {"D", 8.4, 9.4, 4}}, 4},
        {"beside", {{"A", 0.3, 1.3, 4}, {"B", 2.3, 3.3, 4}, {"C", 4.3, 5.3, 4}, {"D", 6.3, 7.3, 4}}, 4},
        {"lastMoved", {{"A", 0, 1, 4}, {"B", 2, 3, 4}, {"C", 4, 5, 4}, {"D", 7.5, 8.5, 4}}, 4},
        {"firstToTheEnd", {{"B", 2, 3, 4}, {"C", 4, 5, 4}, {"D", 6, 7, 4}, {"A", 8, 9, 4}}, 3},
        {"oneGone", {{"A", 0, 1, 4}, {"C", 4, 5, 4}, {"D", 6, 7, 4}}, 3},
        {"longer", {{"A", 0, 1.01, 4}, {"B", 2, 3.01, 4}, {"C", 4, 5.01, 4}, {"D", 6, 7.01, 4}}, 4},
    };
    for (const auto& [name, chips, covered] : designs) {
        write(name, chips, 0);
        compare("Case first", std::string("Case ") + name);
        // A chip compared with its neighbour would be off by 10 K, and one compared at the same
        // place in space by the 5 K/m within it. Both extremes at 5 exclude that. The integral
        // then tells how much of the floor has a value at all: four chips make 5 * 4 = 20, three
        // make 15.
        EXPECT_NEAR(evaluate("minVal(Temperature.Difference)@CASE:1.Floor"), 5, 0.01) << name;
        EXPECT_NEAR(evaluate("maxVal(Temperature.Difference)@CASE:1.Floor"), 5, 0.01) << name;
        EXPECT_NEAR(evaluate("areaInt(Temperature.Difference)@CASE:1.Floor"), 5 * covered, 0.05) << name;
    }
}

// The flat faces of a coarse mesh cut off more of a round shaft than the film on it is thick, in which the flow becomes
// 100 K colder. Only what lies on a shaft that has grown is compared at the same place in space.
TEST_F(Comparison, OfWhatLiesOnAWallIsThatOfTheWall) {
    using namespace cgnsNodes;
    const auto write = [&](const std::string& name, const std::string& wall, int faces, double radius, double more) {
        const int ni = faces + 1;
        Reals x, y, z, temperature;
        for (int v = 0; v < ni * 3 * 3; ++v) {
            // The film is 1 mm thick. With 12 faces on a quarter, their middles lie 1 - cos 3.75 =
            // 0.0021 m inside the circle, twice the film. So a node on the fine wall lies outside
            // the film of the coarse mesh, where it is 100 K colder. The answers below would be
            // off by most of that if wall points were looked up by their place.
            const double angle = v % ni * std::numbers::pi / 2 / faces, film = 0.001;
            const int layer = v / ni % 3;
            const double r = radius + (layer == 2 ? 1 : film * layer);
            x.push_back(r * std::cos(angle));
            y.push_back(r * std::sin(angle));
            z.push_back(v / ni / 3);
            temperature.push_back((layer == 0 ? 400 : 300) + more);
        }
        const Node hub{wall, "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, ni, 1, 3}}}};
        writeFile(folder + name + ".cgns",
                  {base("Base", 3,
                        {with(zone("Flow", {ni, 3, 3, faces, 2, 2, 0, 0, 0},
                                   {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                              {{"ZoneBC", "ZoneBC_t", {}, {hub}},
                               solution("Fields", {array("Temperature", temperature)})})})});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    write("fine", "Hub", 31, 1, 0);
    write("coarse", "Hub", 12, 1, 10);
    write("renamed", "Shaft", 12, 1, 10);
    write("grown", "Hub", 12, 1.01, 10);
    run("USER SCALAR VARIABLE:Formula\n Expression = Temperature * 1\nEND\n"
        "PLANE:Cut\n Option = XY Plane\n Z = 0.7 [m]\nEND\n"
        "POLYLINE:Line\n Option = Boundary Intersection\n Boundary List = Hub\n Location = Cut\nEND\n"
        "ISO CLIP:Clip\n Location List = Hub\n ISO CLIP LIMITER:Limit\n  Variable = Z\n  Value = 0.7 [m]\n END\nEND\n"
        "POINT:Point\n Option = XYZ\n Point = 0.8 [m], 0.6 [m], 0.7 [m]\nEND\n");
    const Names places{"Line", "Clip", "Point"}, partsOfHub{"Line", "Clip"}; // the point lies in a shaft that has grown
    struct Answer {
        const char *first, *second;
        double ofWall;
        Names places;
        double there;
    };
    // For the same shaft, the wall and what lies on it both differ by the 10 K between the files.
    // For the grown one the hub as a whole is compared with the hub, 410 - 400 = 10. A line or a
    // clip of it is compared at its place in space, where the other case has flow: 410 - 300 =
    // 110.
    for (const auto& [first, second, ofWall, places, there] : {Answer{"fine", "coarse", -10, places, -10},
                                                               {"coarse", "fine", 10, places, 10},
                                                               {"fine", "renamed", -10, places, -10},
                                                               {"grown", "fine", 10, partsOfHub, 110}}) {
        compare(std::string("Case ") + first, std::string("Case ") + second);
        for (const std::string variable : {"Temperature", "Formula"})
            for (const std::string function : {"minVal", "maxVal"}) {
                const std::string value = function + "(" + variable + ")@CASE:Difference.";
                EXPECT_NEAR(evaluate(value + "Hub"), ofWall, 0.01) << value << ", " << first << " and " << second;
                for (const std::string& place : places)
                    EXPECT_NEAR(evaluate(value + place), there, 0.01)
                        << value << place << ", " << first << " and " << second;
            }
    }
}

// A thin layer has none where the other case has gas, though metal is near. The flat faces of these meshes lie further
// off their round joints than the layers are thick.
TEST_F(Comparison, OfAPartIsThatOfTheMetalInItsPlace) {
    using namespace cgnsNodes;
    struct Ring {
        const char* name;
        double inside, outside, from = 0, to = 1; // parts of a right angle
    };
    using Rings = std::vector<Ring>;
    const auto write = [&](const std::string& name, const Rings& rings, int cells, double temperature) {
        Nodes zones;
        for (const auto& [ring, inside, outside, from, to] : rings) {
            // A ring may cover only a part of the quarter, and gets its share of the cells: with 6
            // around, a half has 3 cells and 4 nodes. That keeps the nodes of neighbouring pieces
            // at equal angles. The share is rounded before the node is added, so a small error in
            // the product can't lose a cell.
            const int around = int(std::lround(cells * (to - from))) + 1;
            Reals x, y, z;
            for (int v = 0; v < around * 3 * 2; ++v) {
                const double angle = std::numbers::pi / 2 * (from + (to - from) * (v % around) / (around - 1)),
                             radius = inside + (outside - inside) * (v / around % 3) / 2;
                x.push_back(radius * std::cos(angle));
                y.push_back(radius * std::sin(angle));
                z.push_back(v / around / 3);
            }
            Nodes fields{array("Temperature", Reals(x.size(), temperature))};
            // The two fluids get a pressure and the solid rings don't. This is what the files
            // offer to tell metal from gas, as all rings have the same temperature within one
            // case.
            if (std::string(ring) == "Gas" || std::string(ring) == "Water")
                fields.push_back(array("Pressure", Reals(x.size(), 1e5)));
            zones.push_back(with(zone(ring, {around, 3, 2, around - 1, 2, 1, 0, 0, 0},
                                      {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                                 {solution("Flow", fields)}));
        }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    const Rings bareRod{{"Rod", 1, 2}, {"Gas", 2, 3}}, bareBore{{"Gas", 1, 2}, {"Sleeve", 2, 3}},
        pipe{{"Gas", 1, 2}, {"Pipe", 2, 2.01}, {"Water", 2.01, 3}};
    struct Pair {
        Rings rings, others;
        const char* part;
        bool isThere;
    };
    int number = 0;
    // The layers are 0.01 m thick, while 6 faces on a quarter lie up to 0.017 m inside a circle of
    // 2 m. So the place alone can't decide. A coat outside the bare rod lies in gas and has no
    // partner, the same coat inside the rod has. A pipe made of two halves, or shifted by 0.0005
    // m, is still there.
    for (const auto& [rings, others, part, isThere] :
         {Pair{{{"Rod", 1, 2}, {"Coat", 2, 2.01}, {"Gas", 2.01, 3}}, bareRod, "Coat", false},
          Pair{{{"Gas", 1, 1.99}, {"Coat", 1.99, 2}, {"Sleeve", 2, 3}}, bareBore, "Coat", false},
          Pair{{{"Rod", 1, 1.99}, {"Coat", 1.99, 2}, {"Gas", 2, 3}}, bareRod, "Coat", true},
          Pair{pipe,
               {{"Gas", 1, 2}, {"Low", 2, 2.01, 0, 0.5}, {"High", 2, 2.01, 0.5, 1}, {"Water", 2.01, 3}},
               "Pipe",
               true},
          Pair{{{"Rod", 1, 1.5}, {"Wire", 1.5, 1.51}, {"Cover", 1.51, 2}, {"Gas", 2, 3}}, bareRod, "Wire", true},
          Pair{{{"Low", 1, 1.5}, {"High", 1.5, 2}, {"Gas", 2, 3}},
               {{"Core", 1, 1.54}, {"Cover", 1.54, 2}, {"Gas", 2, 3}},
               "High",
               true},
          Pair{pipe, {{"Gas", 1, 2.0005}, {"Tube", 2.0005, 2.0105}, {"Water", 2.0105, 3}}, "Pipe", true}})
        for (const auto& [cells, othersCells] : {std::pair(6, 6), {6, 10}, {10, 6}}) {
            // Cases aren't closed between the passes, so each pair needs names of its own, and the
            // counter gives them. The trace names the pass if an assertion fails, as the assertion
            // itself shows only two numbers.
            const std::string name = std::to_string(++number);
            SCOPED_TRACE(name);
            write(name, rings, cells, 405);
            write(name + " other", others, othersCells, 400);
            for (const bool isFirst : {true, false}) {
                compare("Case " + name + (isFirst ? "" : " other"), "Case " + name + (isFirst ? " other" : ""));
                for (const float difference :
                     scalar("Temperature.Difference", "/DATA READER/CASE:Case " + name + "/DOMAIN:" + part))
                    ASSERT_NEAR(difference, isThere ? (isFirst ? 5 : -5) : UNDEFINED, 1e-3);
            }
        }
}

// What was brick is wool now, by far less than the joint is wide.
TEST_F(Comparison, BetweenBothPlacesOfAJointOfPartsIsThatOfThePartThere) {
    using namespace cgnsNodes;
    for (const auto& [name, joint] : {std::pair("thick", 0.2), {"thin", 0.19}}) {
        Nodes zones;
        for (const bool isBrick : {true, false}) {
            Reals x, y, z;
            for (int node = 0; node < 27; ++node) {
                x.push_back(0.5 * (node % 3));
                y.push_back(0.5 * (node / 3 % 3));
                // In both files the two parts fill 0.3 m together, and only the joint moves by 1
                // cm. The point below is at 0.195 m, thus in the brick of one case and in the wool
                // of the other. That gives 900 - 400 = 500, though both parts have a wall of the
                // same name near it.
                z.push_back(isBrick ? joint * (node / 9) / 2 : joint + (0.3 - joint) * (node / 9) / 2);
            }
            const int side = isBrick ? 3 : 1;
            const Node boundary{
                "Joint", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, side, 3, 3, side}}}};
            zones.push_back(with(zone(isBrick ? "Brick" : "Wool", {3, 3, 3, 2, 2, 2, 0, 0, 0},
                                      {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                                 {{"ZoneBC", "ZoneBC_t", {}, {boundary}},
                                  solution("Fields", {array("Temperature", Reals(27, isBrick ? 900 : 400))})}));
        }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    run("POINT:Between\n Point = 0.6 [m], 0.6 [m], 0.195 [m]\nEND\n");
    for (const auto& [first, second, difference] : {std::tuple("thick", "thin", 500), {"thin", "thick", -500}}) {
        compare(std::string("Case ") + first, std::string("Case ") + second);
        EXPECT_NEAR(evaluate("probe(Temperature)@CASE:Difference.Between"), difference, 1e-3) << first;
    }
}

// A warm floor with a bulge. Beyond its round rim lies another ring, and straight sides cut off a little of the rim.
TEST_F(Comparison, OfABentWallThatEndsAtARoundJointIsThatOfTheWall) {
    using namespace cgnsNodes;
    for (const int cells : {6, 9}) {
        Nodes zones;
        for (const int ring : {0, 1}) {
            const int nodes = cells + 1;
            Reals x, y, z, temperature;
            for (int v = 0; v < nodes * nodes * 2; ++v) {
                const double angle = v % nodes * std::numbers::pi / 2 / cells, way = v / nodes % nodes / double(cells);
                const int level = v / nodes / nodes;
                x.push_back((1 + ring + way) * std::cos(angle));
                y.push_back((1 + ring + way) * std::sin(angle));
                // The inner floor rises to 0.1 m halfway and is back at 0 at both rims, while the
                // outer one is flat. The temperature falls from 400 K at the floor to 300 K at the
                // top. A point taken only 0.00001 m above the floor would already be off by about
                // 0.001 K, the limit below.
                z.push_back(level == 1 ? 1 : ring == 0 ? 0.1 * std::sin(way * std::numbers::pi) : 0);
                temperature.push_back(400 - 100 * level);
            }
            const Node floor{ring == 0 ? "Floor" : "Outer Floor",
                             "BC_t",
                             "BCWall",
                             {{"PointRange", "IndexRange_t", Ints{1, 1, 1, nodes, nodes, 1}}}};
            zones.push_back(with(zone(ring == 0 ? "Inner" : "Outer", {nodes, nodes, 2, cells, cells, 1, 0, 0, 0},
                                      {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                                 {{"ZoneBC", "ZoneBC_t", {}, {floor}},
                                  solution("Flow", {array("Temperature", temperature), array("Pressure", z)})}));
        }
        const std::string path = folder + std::to_string(cells) + ".cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path + ", multifile=append\n");
    }
    compare("Case 6", "Case 9");
    for (const char* floor : {"1.Floor", "2.Floor"})
        EXPECT_NEAR(evaluate(std::string("maxVal(abs(Temperature.Difference))@CASE:") + floor), 0, 1e-3) << floor;
}

// Whatever some of its points do: the end of a shoulder slides along itself, the faces at a sharp edge look elsewhere
// than the edge, a wall goes on in another block, and a fin is gone. Or a rib is smaller, a wall ends earlier, and of
// two fins one is gone: only what isn't there has no difference. The flow beside the walls is 100 K colder.
TEST_F(Comparison, OfAWallThatHasMovedIsThatOfTheWholeWall) {
    using namespace cgnsNodes;
    using Line = std::vector<std::array<double, 2>>;
    struct Block {
        const char* boundary;
        Line wall, beside;
    };
    const auto write = [&](const std::string& name, const std::vector<Block>& blocks, double x, double y, double more) {
        Nodes zones;
        for (const auto& [boundary, wall, beside] : blocks) {
            const int count = int(wall.size());
            std::array<Reals, 3> places;
            Reals temperature;
            // Nodes go along the line first, then from the wall to the row beside it, and then in
            // depth. That makes the wall the side with j = 1, which the range of the boundary
            // names. Only the wall is moved by x and y. The row beside it stays, so the cells are
            // stretched a little.
            for (const double z : {0., 0.1})
                for (const bool isWall : {true, false})
                    for (const auto& point : isWall ? wall : beside) {
                        places[0].push_back(point[0] + (isWall ? x : 0));
                        places[1].push_back(point[1] + (isWall ? y : 0));
                        places[2].push_back(z);
                        temperature.push_back((isWall ? 400 : 300) + more);
                    }
            const Node side{boundary, "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, count, 1, 2}}}};
            zones.push_back(
                with(zone("Block " + std::to_string(zones.size()), {count, 2, 2, count - 1, 1, 1, 0, 0, 0},
                          {array("CoordinateX", places[0]), array("CoordinateY", places[1]),
                           array("CoordinateZ", places[2])}),
                     {{"ZoneBC", "ZoneBC_t", {}, {side}}, solution("Flow", {array("Temperature", temperature)})}));
        }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    const std::vector<Block> shoulder = {{"Wall",
                                          {{0, 0}, {0, 0.5}, {0, 1}, {-0.1, 1}, {-0.2, 1}},
                                          {{-1, 0}, {-1, 0.3}, {-1, 0.6}, {-1, 0.8}, {-1, 1}}},
                                         {"Next Wall", {{-0.2, 1}, {-0.2, 1.5}}, {{-1, 1}, {-1, 1.5}}}},
                             wedge = {{"Wall",
                                       {{1, -0.1}, {0.5, -0.05}, {0, 0}, {0.5, 0.05}, {1, 0.1}},
                                       {{1, -1}, {0.5, -1}, {-1, 0}, {0.5, 1}, {1, 1}}}},
                             finned = {{"Wall",
                                        {{0, 0}, {0.5, 0}, {0.5, 0.008}, {0.502, 0.008}, {0.502, 0}, {1, 0}},
                                        {{0, 1}, {0.45, 1}, {0.49, 1}, {0.51, 1}, {0.55, 1}, {1, 1}}}},
                             plain = {{"Wall", {{0, 0}, {0.5, 0}, {1, 0}}, {{0, 1}, {0.5, 1}, {1, 1}}}};
    const auto ribbed = [](double halfWidth, double height) {
        const double from = 0.5 - halfWidth, to = 0.5 + halfWidth;
        return std::vector<Block>{{"Wall",
                                   {{0, 0}, {from, 0}, {from, height}, {to, height}, {to, 0}, {1, 0}},
                                   {{0, 1}, {0.3, 1}, {0.4, 1}, {0.6, 1}, {0.7, 1}, {1, 1}}}};
    };
    // A fin is 0.02 m wide and 0.05 m high, and the next one stands 0.07 m further on. The row
    // beside the wall is spread evenly instead of following the fins. The lines need equal counts
    // of points, since they are two sides of one structured block.
    const auto withFins = [](int count) {
        Block block{"Wall", {{0, 0}}, {{0, 1}}};
        for (int fin = 0; fin < count; ++fin)
            for (const auto& [x, y] : {std::pair(0., 0.), {0., 0.05}, {0.02, 0.05}, {0.02, 0.}}) {
                block.wall.push_back({0.5 + 0.07 * fin + x, y});
                block.beside.push_back({0.1 * double(block.wall.size()), 1});
            }
        block.wall.push_back({1, 0});
        block.beside.push_back({1, 1});
        return std::vector<Block>{block};
    };
    const auto until = [](const Line& ends) {
        Block block{"Wall", ends, ends};
        for (auto& point : block.beside)
            point[1] = 1;
        return std::vector<Block>{block};
    };
    const auto split = [](double at) {
        return std::vector<Block>{{"Wall", {{0, 0}, {at, 0}}, {{0, 1}, {at, 1}}},
                                  {"Wall", {{at, 0}, {2, 0}}, {{at, 1}, {2, 1}}}};
    };
    struct Pair {
        std::string name;
        std::vector<Block> before, after;
        double x, y;
        double missing = 0; // of the area of the wall before
    };
    // The last number is a share of the wall's length. In "long", the wall ends at 0.7 instead of
    // 1 m. The node at 1 has no partner, and half of the face of 0.3 m goes with it: 0.15. Two
    // fins make the wall 1.2 m long. Of the missing one, the top and half of each side have none:
    // 0.02 + 2 * 0.025 = 0.07.
    for (const auto& [name, before, after, x, y, missing] :
         {Pair{"shoulder", shoulder, shoulder, 0.015, 0},
          {"wedge", wedge, wedge, 0, 0.02},
          {"split", split(1), split(0.8), 0, 0.01},
          {"finned", finned, plain, 0, 0.01},
          {"ribbed", ribbed(0.1, 0.2), ribbed(0.08, 0.17), 0, 0},
          {"long", until({{0, 0}, {0.5, 0}, {0.7, 0}, {1, 0}}), until({{0, 0}, {0.6, 0}, {0.7, 0}}), 0, 0.01, 0.15},
          {"fins", withFins(2), withFins(1), 0, 0, 0.07 / 1.2}}) {
        write(name, before, 0, 0, 0);
        write(name + " moved", after, x, y, 10);
        for (const bool isBack : {false, true}) {
            compare("Case " + name + (isBack ? " moved" : ""), "Case " + name + (isBack ? "" : " moved"));
            for (const char* function : {"minVal", "maxVal"})
                EXPECT_NEAR(evaluate(std::string(function) + "(Temperature)@CASE:Difference.Wall"), isBack ? 10 : -10,
                            1e-3)
                    << function << ", " << name;
            // The difference is 10 K in size wherever there is one, so the integral divided by
            // that is the area that has one. Asked from the second case, nothing may be missing
            // there, as all of its wall has a partner in the first.
            const double covered = evaluate("areaInt(Temperature.Difference)@CASE:1.Wall") / (isBack ? 10 : -10);
            EXPECT_NEAR(covered / evaluate("area()@CASE:1.Wall"), isBack ? 1 : 1 - missing, 0.01) << name;
        }
    }
}

TEST_F(Comparison, IsWorkedOutWhereItIsNeeded) {
    load("duct.res", resultswriter::writeDuct, "", 10000);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append", 12000);
    compare("Case duct", "Case variant");
    run(cut);
    EXPECT_NEAR(evaluate("areaAve(Pressure.Difference)@CASE:1.Cut"), -5, 1e-3);
    EXPECT_NEAR(evaluate("areaAve(Velocity.Difference X)@CASE:1.Cut"), 0.5, 1e-3);
    // Questions about the plane were answered before this. The domain must not hold the
    // difference, which means that it was worked out at the points of the plane and nowhere else.
    // A question about the whole domain before this line would spoil the check.
    for (const char* variable : {"Pressure.Difference", "Velocity.Difference"})
        EXPECT_FALSE(store.hasVariable(variable, "/DATA READER/CASE:Case duct/DOMAIN:Duct")) << variable;
}

TEST_F(Comparison, FollowsTheTimestepsOfEitherCase) {
    load("pump.res", resultswriter::writePump, ", timestep=10", 200);
    run("> load filename=" + folder + "pump.res, multifile=append\n");
    const Names cases = DataReader::getCurrentCaseList();
    run("POINT:Probe\n Point = 0.5 [m], 0.5 [m], 0.5 [m]\nEND\n");
    reader.changeTimestepByCase(0, cases[1], false);
    // An empty name leaves the choice to the engine, which here has just one other case. Both come
    // from the same file, opened twice, and stand at steps 10 and 0.
    compare(cases[0], ""); // the other one of its file
    run("LIBRARY:\n WYL:\n  EXPRESSIONS:\n   Rise = probe(Pressure)@CASE:1.Probe - probe(Pressure)@CASE:2.Probe\n"
        "  END\n END\nEND\n");
    // The steps add up from one pass to the next, as only one case moves at a time. The cases
    // stand at 10 and 0, then at 10 and 5, then at 0 and 5, which gives 10, 5 and -5. The
    // expression in the library has to follow as well, though it reads the two cases by itself.
    for (const auto& [which, step, answer] : {std::tuple{0, 10, 10}, {1, 5, 5}, {0, 0, -5}}) {
        reader.changeTimestepByCase(step, cases[which], false);
        for (const char* expression :
             {"probe(Pressure.Difference)@CASE:1.Probe", "probe(Pressure.Difference)@CASE:2.Probe", "Rise",
              "maxVal(Current Time Step)@CASE:Difference.Probe"})
            EXPECT_NEAR(evaluate(expression), answer, 1e-3) << expression << " at step " << step;
    }
}

// Pressure = 100 + 10 x + t, at 0 and 1 s.
TEST_F(Comparison, OfAPointThatGoesAlongWithItsRunIsThatOfBothPlaces) {
    const Names cases = openCellsAtTwoTimes();
    run("POINT:Carried\n Point = 1 [m] + 1 [m s^-1] * Time, 0.5, 0.5\nEND\n");
    compare(cases[0], cases[1]);
    // At 0 s the point is at 1 m and has 110 Pa, and at 1 s it is at 2 m and has 100 + 20 + 1 =
    // 121 Pa. Their difference is -11. With the point held at one place in both cases it would be
    // only -1.
    EXPECT_NEAR(evaluate("probe(Pressure)@CASE:Difference.Carried"), -11, 1e-3);
}

// In each of the 12 passages of a blade row the pressure is a twelfth of a period ahead.
TEST_F(Comparison, EachPassageOfAWheelHasItsOwnDifference) {
    load("first.res", resultswriter::writeBladeRowAnnulus, ", timestep=100", 2000);
    load("second.res", resultswriter::writeBladeRowAnnulus, ", multifile=append, timestep=104", 2000);
    compare("Case first", "Case second");
    EXPECT_NEAR(evaluate("maxVal(Pressure)@CASE:Difference.Rotor"), 50 - 50 * std::cos(0.4 * std::numbers::pi), 0.01);
    for (const char* name : {"first", "second"})
        showPassages(name, 12);
    // Four steps turn the phase by 0.4 pi. Two waves of 50 Pa with that distance differ by a wave
    // of 2 * 50 * sin(0.2 pi). The twelve passages sample it every 30 degrees, and the nearest one
    // misses its crest by 6 degrees, which the factor cos(pi / 30) takes into account. Around the
    // whole wheel the mean is 0, as the last line asks.
    const double greatest = 100 * std::sin(0.2 * std::numbers::pi) * std::cos(std::numbers::pi / 30);
    for (const std::string place : {"Rotor", "Rotor Hub"}) {
        EXPECT_NEAR(evaluate("maxVal(Pressure)@CASE:Difference." + place), greatest, 0.01) << place;
        EXPECT_NEAR(evaluate("minVal(Pressure)@CASE:Difference." + place), -greatest, 0.01) << place;
    }
    EXPECT_NEAR(evaluate("areaAve(Pressure)@CASE:Difference.Rotor Hub"), 0, 0.01);
}

// Where the passages of one case end within those of the other, and at the rim, where corners of one stand out.
TEST_F(Comparison, OfWholeWheelsHasNoHoles) {
    load("first.res", resultswriter::writeTurningAnnulus, ", timestep=0", 2000);
    load("second.res", resultswriter::writeTurningAnnulus, ", multifile=append, timestep=3", 2000);
    run("PLANE: Cut\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n");
    compare("Case first", "Case second");
    showPassages("first", 12);
    // The 1000 Pa make every covered part of the plane count, even where the difference is 0 or
    // changes its sign. A hole then shows as a loss in the integral. The first evaluation leaves a
    // result from the time when the other case had one passage, and the answer after the change
    // must not come from it.
    const std::string covered = "areaInt(Pressure.Difference + 1000 [Pa])@CASE:1.Cut";
    evaluate(covered); // with one passage in the other case
    showPassages("second", 12);
    EXPECT_NEAR(evaluate(covered), 1000 * evaluate("area()@CASE:1.Cut"), 20);
    EXPECT_NEAR(evaluate("maxVal(Velocity in Stn Frame v)@CASE:Difference.Rotor"), 0, 0.1)
        << "the stator that touches the rim has another";
}

// The nodes at the edge of an inlet have the pressure of the walls, where results lie on faces.
TEST_F(Comparison, OnABoundaryIsTheDifferenceOfWhatBothHaveThere) {
    load("duct.res", resultswriter::writeDuct, "", 200);
    load("faces.res", resultswriter::writeElementDuct, ", multifile=append", 1000);
    for (const auto& [first, second] : {std::pair("Case duct", "Case faces"), {"Case faces", "Case duct"}}) {
        compare(first, second);
        for (const std::string end : {"Inlet", "Outlet"}) {
            // Lowest and highest value are both 0, so no node may stray. At the edge of an inlet a
            // node belongs to the walls as well, and a value taken from there would show in one of
            // the extremes.
            EXPECT_NEAR(evaluate("minVal(Pressure)@CASE:Difference." + end), 0, 1e-3) << first;
            EXPECT_NEAR(evaluate("maxVal(Pressure)@CASE:Difference." + end), 0, 1e-3) << first;
        }
    }
}

// A channel becomes wider. On the faces of its walls it is 100 K warmer than in the cells beside them.
TEST_F(Comparison, OfAWallWithValuesOnItsFacesIsThatOfTheWall) {
    using namespace resultswriter;
    const auto write = [&](const std::string& name, double width, float wall) {
        BlockMesh mesh;
        mesh.cells = {8, 8, 8};
        mesh.position = [width](double i, double j, double k) {
            return Position{2 * i, width * (j - 0.5), width * (k - 0.5)};
        };
        mesh.surface = [](BlockMesh::Side side, int, int, int) { return side <= BlockMesh::iHigh ? "ends" : "walls"; };
        Model model;
        model.zones = {mesh.makeZone("Duct", {"body"})};
        model.boundaries = {{"Ends", "Duct", "OPEN", {"ends"}}, {"Walls", "Duct", "WALL", {"walls"}}};
        ResultsWriter results(folder + name + ".res", std::move(model));
        results.setSetting("Results Kind", "5");
        results.addTimestep({1});
        const Zone& zone = results.model().zones[0];
        // Cells and end faces get 100 K less than the faces of the walls. The names of the sets
        // count from 1 while the list of surfaces counts from 0. If the walls took the values of
        // the cells beside them in only one of the cases, the difference would be off by 100
        // instead of being 10.
        results.writeValues(variables::temperature, 0, "ES1", 1,
                            std::vector<float>(size_t(zone.elementSets[0].size()), wall - 100));
        for (size_t i = 0; i < zone.surfaces.size(); ++i)
            results.writeValues(variables::temperature, 0, "FS" + std::to_string(i + 1), 1,
                                std::vector<float>(zone.surfaces[i].faces.size(),
                                                   zone.surfaces[i].name == "walls" ? wall : wall - 100));
        results.close();
        run("> load filename=" + folder + name + ".res, multifile=append\n");
    };
    write("narrow", 1, 400);
    write("wide", 1.1, 410);
    for (const bool isBack : {false, true}) {
        compare(isBack ? "Case wide" : "Case narrow", isBack ? "Case narrow" : "Case wide");
        EXPECT_NEAR(evaluate("areaAve(Temperature)@CASE:Difference.Walls"), isBack ? 10 : -10, 1e-3);
    }
}

// The second duct ends where a quarter of the first one is still to come.
TEST_F(Comparison, TellsHowMuchOfAPlaceHasNoDifference) {
    compareDucts();
    run("PLANE:Along\n Option = ZX Plane\n Y = 0.5 [m]\nEND\n"
        "USER SCALAR VARIABLE:Lead\n Expression = -2 * Pressure.Difference\nEND\n");
    // By length a quarter of the first duct lies beyond the second: 0.5 of 2 m. The shares told
    // are smaller, since points slightly past the end still get a value. Ratios count points and
    // vary with the place. An empty text means that no warning may come, as for the last row,
    // which subtracts whole means.
    const std::pair<const char*, const char*> shares[] = {{"areaAve(Pressure.Difference)@CASE:Difference.Along", "24%"},
                                                          {"areaInt(Pressure.Difference)@CASE:1.Walls", "20%"},
                                                          {"minVal(Pressure)@CASE:Difference.Duct", "18%"},
                                                          {"volumeAve(Lead)@CASE:Difference.Duct", "18%"},
                                                          {"ave(Velocity u.Difference)@CASE:1.Along", "24%"},
                                                          {"areaAve(Pressure.Difference)@CASE:1.Inlet", ""},
                                                          {"areaAve(Pressure)@CASE:Difference.Along", ""}};
    const auto check = [&](const std::string& expression, const std::string& share) {
        warnings.clear();
        evaluate(expression);
        EXPECT_EQ(warnings.size(), share.empty() ? 0u : 1u) << expression;
        for (const std::string& warning : warnings)
            EXPECT_NE(warning.find("no value at " + share + " of the points"), std::string::npos) << warning;
    };
    for (const auto& [expression, share] : shares)
        check(expression, share);
    // Asked from the shorter duct, each place lies within the longer one, so there is nothing to
    // tell.
    compare("Case variant", "Case duct");
    check("areaAve(Pressure.Difference)@CASE:1.Along", "");
}

// An amount is 0 where there is nothing of the place. There is no mean of that.
TEST_F(Comparison, CountsWhatOnlyOneCaseHas) {
    compareDucts();
    run("SURFACE GROUP:Group\n Location List = Downstream Walls\nEND\n"
        "ISO CLIP:Clip of group\n Location List = Group\n"
        " ISO CLIP LIMITER:Limit\n  Variable = Y\n  Value = 0.5 [m]\n END\nEND\n");
    for (const bool isFirst : {false, true}) {
        compare(isFirst ? "Case variant" : "Case duct", isFirst ? "Case duct" : "Case variant");
        for (const std::string place : {"Downstream Walls", "Group", "Clip of group"}) {
            // These functions give amounts, for which nothing is a valid 0. The number of the one
            // case that has the place is asked first and has to pass without a warning, because
            // the count of one after both questions covers the two of them. Its sign turns with
            // the order of the cases.
            for (const std::string amount : {"areaInt(Pressure)", "sum(Pressure)", "area()", "force_x()"}) {
                warnings.clear();
                const double there = evaluate(amount + "@CASE:variant." + place);
                EXPECT_NEAR(evaluate(amount + "@CASE:Difference." + place), there * (isFirst ? 1 : -1), 1e-3)
                    << amount << place;
                ASSERT_EQ(warnings.size(), 1u) << amount << place;
                EXPECT_NE(warnings[0].find("'Case duct' has no '" + place + "'"), std::string::npos) << warnings[0];
            }
            EXPECT_THROW(evaluate("areaAve(Pressure)@CASE:Difference." + place), Error);
        }
    }
}

TEST_F(Comparison, TellsWhyAPlaceOfOneCaseAloneHasNoDifference) {
    compareDucts();
    for (const auto& [expression, reason] :
         {std::pair{"areaAve(Pressure)@CASE:Difference.Downstream Walls", "only 'Case variant' has"},
          {"areaAve(Pressure)@CASE:Difference.Walls", "only 'Case duct' has"},
          {"areaInt(Pressure)@CASE:Difference.Nothing", "'CASE:Difference.Nothing' does not exist"},
          {"area()@CASE:duct.Downstream Walls", "'Case duct' has no 'Downstream Walls', but 'Case variant' has"},
          {"area()@CASE:duct.Nothing", "'CASE:duct.Nothing' does not exist"}})
        try {
            // The number is asked while the message is being put together. When evaluate() throws,
            // as it should, the failure is not recorded, and the catch below takes over. Only a
            // call that returns lets the failure through, with the number that it gave.
            ADD_FAILURE() << expression << " = " << evaluate(expression);
        } catch (const Error& error) {
            EXPECT_NE(error.getMessage().find(reason), std::string::npos) << error.getMessage();
        }
}

// Both end at the same edges of the boundaries around them, and other blocks come first in each case.
TEST_F(Comparison, OfTwoFlowsIsThatOfEachOnItsSideOfTheWallBetween) {
    using namespace cgnsNodes;
    for (const int blocks : {1, 2}) {
        const BlockGrid grid{.blocks = {blocks, 1, 2},
                             .cells = {8 / blocks, 4, 3},
                             .pressure = [=](double, double, double z) { return (z < 3 ? 1000 : 3000) + 100 * blocks; },
                             .hasJoints = false};
        Nodes zones = grid.makeZones();
        for (size_t i = 0; i < zones.size(); ++i) {
            // The wall is the top side of the lower blocks and the bottom side of the upper ones.
            // The first half of the zones are the lower ones, with three cells in height and so
            // the fourth layer of nodes on top. The width follows the number of blocks: 9 nodes
            // for one and 5 for each of two.
            const int wide = 8 / blocks + 1, at = i < zones.size() / 2 ? 4 : 1;
            for (Node& part : zones[i].children)
                if (part.label == "ZoneBC_t")
                    part.children.push_back(condition("Wall", "Vertex", {1, 1, at, wide, 5, at}));
        }
        const std::string name = "flows" + std::to_string(blocks);
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    // Pressures are 1100 and 3100 Pa in the one case and 1200 and 3200 Pa in the other, so -100 is
    // the answer in either flow. A point that took the wrong side of the wall would be off by
    // 2000.
    compare("Case flows1", "Case flows2");
    run("PLANE:Across\n Option = YZ Plane\n X = 5.5\nEND\nPLANE:Beside\n Option = XY Plane\n Z = 3.2\nEND\n");
    for (const std::string place : {"Across", "Beside", "Low Y", "Low X"})
        for (const std::string extreme : {"minVal", "maxVal"})
            EXPECT_NEAR(evaluate(extreme + "(Pressure)@CASE:Difference." + place), -100, 0.1) << extreme << place;
}

// However the zones are cut, and though the plate has moved by more than it is thick, so that points of one flow lie
// where the other case has the other.
TEST_F(Comparison, BesideAThinPlateIsThatOfTheFlowOnThisSide) {
    run("USER SCALAR VARIABLE:Twice\n Expression = 2 * Pressure\nEND\n"
        "PLANE:Low\n Option = XY Plane\n Z = 2.99\nEND\nPLANE:High\n Option = XY Plane\n Z = 3.08\nEND\n"
        "PLANE:Across\n Option = YZ Plane\n X = 1.3\nEND\n"
        "LINE:Line\n Line Type = Cut\n Point 1 = 1.3, -1, 3.08\n Point 2 = 1.3, 9, 3.08\nEND\n");
    // The plates stand at 3 m and up to 5 cm away from there, on either side, and are 2 cm thick
    // or have no thickness. The plane at 2.99 lies above a plate at 2.95, though it is below the
    // first one. It must still be compared with the lower flow. The plane at 3.08 lies just above
    // 3.05 + 0.02.
    const struct {
        bool isFirstOneZone, isSecondOneZone;
        double height;
        double thickness = 0.02;
    } cases[] = {{true, false, 3},     {false, true, 3.05},   {true, true, 3.05},   {true, false, 3.05},
                 {false, false, 3.05}, {true, true, 3.05, 0}, {true, true, 2.95, 0}};
    for (const auto& [isFirstOneZone, isSecondOneZone, height, thickness] : cases) {
        FlowsAtPlate{isFirstOneZone, 3, 0, thickness}.write(folder + "before.cgns");
        FlowsAtPlate{isSecondOneZone, height, 100, thickness}.write(folder + "after.cgns");
        run("> load filename=" + folder + "before.cgns\n> load filename=" + folder + "after.cgns, multifile=append\n");
        compare("Case before", "Case after");
        for (const std::string place : {"Low", "High", "Across", "Line", "Wall", "Flow 0"})
            for (const std::string extreme : {"minVal", "maxVal"}) {
                const std::string end = ")@CASE:Difference." + place;
                EXPECT_NEAR(evaluate(extreme + "(Pressure" + end), -100, 0.1) << place << height << isFirstOneZone;
                EXPECT_NEAR(evaluate(extreme + "(Twice" + end), -200, 0.1) << place << height << isFirstOneZone;
            }
    }
}

// The plate has moved by more than a cell. What lies between its two places belongs to another flow in each case: it
// has no difference.
TEST_F(Comparison, OfTwoFlowsIsThatOfEachHoweverFarTheWallBetweenThemHasMoved) {
    run("USER SCALAR VARIABLE:Twice\n Expression = 2 * Pressure\nEND\n"
        "PLANE:Low\n Option = XY Plane\n Z = 2.99\nEND\nPLANE:High\n Option = XY Plane\n Z = 4.33\nEND\n"
        "PLANE:Across\n Option = YZ Plane\n X = 1.3\nEND\nPLANE:Between\n Option = XY Plane\n Z = 3.7\nEND\n"
        "LINE:Line\n Line Type = Cut\n Point 1 = 1.3, -1, 4.33\n Point 2 = 1.3, 9, 4.33\nEND\n"
        "POINT:Point\n Point = 1.3, 1.3, 4.33\nEND\nPOINT:Middle\n Point = 1.3, 1.3, 3.7\nEND\n");
    // The plates stand at 3 and 4.3 m. With their thickness the upper one ends at 4.32, so the
    // plane at 4.33 is in the upper flow of both cases, and the one at 2.99 in the lower flow of
    // both. At 3.7 the cases have different flows, and the mean over that plane has to be
    // undefined rather than near 2000.
    const struct {
        bool isFirstOneZone, isSecondOneZone;
        double thickness;
    } cases[] = {{true, true, 0.02}, {true, false, 0.02}, {false, true, 0.02}, {false, false, 0.02}, {true, true, 0}};
    for (const auto& [isFirstOneZone, isSecondOneZone, thickness] : cases) {
        FlowsAtPlate{isFirstOneZone, 3, 0, thickness}.write(folder + "low.cgns");
        FlowsAtPlate{isSecondOneZone, 4.3, 100, thickness}.write(folder + "high.cgns");
        run("> load filename=" + folder + "low.cgns\n> load filename=" + folder + "high.cgns, multifile=append\n");
        for (const bool isLowFirst : {true, false}) {
            compare(isLowFirst ? "Case low" : "Case high", isLowFirst ? "Case high" : "Case low");
            const double difference = isLowFirst ? -100 : 100;
            const auto ask = [&](const std::string& question, const std::string& place) {
                return evaluate(question + ")@CASE:Difference." + place);
            };
            // Both extremes have to be the plain difference between the cases. In the plane across
            // and in the whole flow, the points between the two plates have none and are left out.
            // If they took part, one of the extremes would show the 2000 Pa between the flows.
            for (const std::string place : {"Low", "High", "Across", "Line", "Point", "Wall", "Flow 0"})
                for (const std::string extreme : {"minVal", "maxVal"}) {
                    EXPECT_NEAR(ask(extreme + "(Pressure", place), difference, 0.1) << place << isFirstOneZone;
                    EXPECT_NEAR(ask(extreme + "(Twice", place), 2 * difference, 0.1) << place << isFirstOneZone;
                }
            EXPECT_FALSE(isDefined(float(evaluate("areaAve(Pressure.Difference)@CASE:1.Between"))));
            EXPECT_FALSE(isDefined(float(ask("probe(Pressure", "Middle"))));
        }
    }
}

// Both sides are one flow, but only around its edge.
TEST_F(Comparison, BesideAPlateThatEndsInTheFlowIsThatOfTheSameSide) {
    // The plate has no thickness and ends at x = 3 m, where the cells of both flows share their
    // nodes. The first point is below both plates, the third above both, and the second between
    // them, where the sides differ. The last one lies past the end at 3.5 m. There it's one flow,
    // so a value has to exist, but none is foretold.
    FlowsAtPlate{true, 3, 0, 0, 3}.write(folder + "low.cgns");
    FlowsAtPlate{true, 3.4, 100, 0, 3}.write(folder + "high.cgns");
    run("> load filename=" + folder + "low.cgns\n> load filename=" + folder + "high.cgns, multifile=append\n");
    for (const auto& [name, place] : {std::pair("Under", "0.5, 2, 2.9"),
                                      {"Between", "0.5, 2, 3.2"},
                                      {"Over", "0.5, 2, 3.5"},
                                      {"Beyond", "3.5, 2, 3.2"}})
        run("POINT:" + std::string(name) + "\n Point = " + place + "\nEND\n");
    compare("Case low", "Case high");
    const auto probe = [&](const std::string& point) { return evaluate("probe(Pressure)@CASE:Difference." + point); };
    EXPECT_NEAR(probe("Under"), -100, 0.1);
    EXPECT_NEAR(probe("Over"), -100, 0.1);
    EXPECT_FALSE(isDefined(float(probe("Between"))));
    EXPECT_TRUE(isDefined(float(probe("Beyond"))));
}

// Between the places of two vanes is air in both designs, however many these have.
TEST_F(Comparison, BetweenVanesOfAnotherNumberIsThatOfTheAirThere) {
    run("POINT:Point\n Point = 39.1, 4.5, 7.3\nEND\nPLANE:Across\n Option = YZ Plane\n X = 39.1\nEND\n");
    // With an open cell at both ends the air is one connected flow. Without it, the vanes cut it
    // into 3 channels in one case and 4 in the other, which have no counterparts by number. The
    // answer has to be the same, since the pressure is constant within each case.
    for (const int ends : {1, 0}) {
        DuctWithVanes{{5, 10}, ends, 0}.write(folder + "two.cgns");
        DuctWithVanes{{3, 8, 13}, ends, 10}.write(folder + "three.cgns");
        run("> load filename=" + folder + "two.cgns\n> load filename=" + folder + "three.cgns, multifile=append\n");
        for (const auto& [first, second, answer] : {std::tuple("two", "three", -10), {"three", "two", 10}}) {
            compare(std::string("Case ") + first, std::string("Case ") + second);
            for (const std::string mean :
                 {"probe(Pressure)@CASE:Difference.Point", "areaAve(Pressure)@CASE:Difference.Across",
                  "volumeAve(Pressure)@CASE:Difference.Air"})
                EXPECT_NEAR(evaluate(mean), answer, 1e-3) << mean << ends << first;
        }
    }
}

// The sides of a vane slide along themselves. Its ends tell that it has moved.
TEST_F(Comparison, OfAWallThatSlidesAlongItselfGoesByItsEnds) {
    for (const int shift : {0, 1}) {
        const std::string file = folder + "at" + std::to_string(shift) + ".cgns";
        // The pressure moves with the vane. At one place in space the second case is a cell
        // behind, which makes 5 + 100 = 105 Pa, while at the same point of the vane the difference
        // is 5. The mesh of the duct stays where it is, so the mode is set below to keep the nodes
        // from being paired as the same mesh.
        DuctWithVanes{{2}, 3, shift == 0 ? 5. : 0., 0.1, 0, false, "Vanes", shift, 100}.write(file);
        run("> load filename=" + file + ", multifile=append\n");
    }
    set("Same Mesh Detection Mode = Different Mesh");
    compare("Case at0", "Case at1");
    for (const std::string wall : {"Vanes", "Ends"})
        for (const std::string extreme : {"minVal", "maxVal"})
            EXPECT_NEAR(evaluate(extreme + "(Pressure.Difference)@CASE:1." + wall), 5, 0.01) << wall;
}

// A vane that is far away, or that only one design has, isn't compared with the air in its place. One that is merely
// called otherwise is.
TEST_F(Comparison, OfAWallThatStandsInTheFlowOfTheOtherCaseIsNone) {
    const auto load = [&](const std::string& name, const DuctWithVanes& duct) {
        duct.write(folder + name + ".cgns");
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    };
    load("first", {{2}, 3, 5, 0.1});
    load("far", {{14}, 3, 0, 0.11});
    load("other", {{14}, 3, 0, 0.11, 0, false, "Ribs"});
    load("renamed", {{2}, 3, 0, 0.1, 0, false, "Ribs"});
    // In the two files whose vane stands in row 14 instead of row 2, the old place is air and a
    // difference must not exist, whatever the wall is called. In the last file the vane is in its
    // place under another name, and 5 - 0 is expected. The formula in the second question must not
    // turn undefined into a number.
    for (const auto& [name, difference] : {std::pair("far", UNDEFINED), {"other", UNDEFINED}, {"renamed", 5.f}}) {
        compare("Case first", std::string("Case ") + name);
        for (const std::string mean : {"areaAve(Pressure.Difference)", "areaAve(2 * Pressure.Difference / 2)"})
            EXPECT_FLOAT_EQ(float(evaluate(mean + "@CASE:first.Vanes")), difference) << name << mean;
    }
}

// The file leaves in doubt whether the vanes are metal or a fluid that rests. They stay apart from the air in any case.
TEST_F(Comparison, OfMetalInThePlaceOfAirIsNone) {
    run("LINE:Line\n Line Type = Cut\n Point 1 = 39.1, -1, 7.3\n Point 2 = 39.1, 18, 7.3\nEND\n"
        "PLANE:Across\n Option = YZ Plane\n X = 39.1\nEND\n");
    // Air has 300 K and metal 350 K in both files, so air against air and metal against metal give
    // 0. The vanes stand in different rows. Where one case has metal and the other air, a value of
    // 50 K in either direction would move the means away from 0.
    DuctWithVanes{{5, 10}, 1, 0, 1, 600, true}.write(folder + "two.cgns");
    DuctWithVanes{{3, 8, 13}, 1, 0, 1, 600, true}.write(folder + "three.cgns");
    run("> load filename=" + folder + "two.cgns\n> load filename=" + folder + "three.cgns, multifile=append\n");
    for (const auto& [first, second] : {std::pair("two", "three"), {"three", "two"}}) {
        compare(std::string("Case ") + first, std::string("Case ") + second);
        for (const std::string mean :
             {"areaAve(Temperature.Difference)@CASE:1.Across", "lengthAve(Temperature.Difference)@CASE:1.Line",
              "volumeAve(Temperature.Difference)@CASE:1."})
            EXPECT_NEAR(evaluate(mean), 0, 1e-3) << mean << first;
    }
}

// The outlet of the first ends within the second one. A wall that hasn't moved keeps the other flow away.
TEST_F(Comparison, AtAnOutletBesideAnotherFlowIsThatOfTheCellsThere) {
    run("USER SCALAR VARIABLE:Square\n Expression = Pressure * Pressure\nEND\n");
    // The vane in the middle row reaches from inlet to outlet and makes two flows, each with its
    // own arch of pressure. The second duct is 3 % longer, so the outlet of the first lies at 80 m
    // within its last cells. The arches depend only on the height, and the square has no true
    // difference. One per cent of it is allowed for the way between meshes.
    DuctWithVanes{{8}, 0, 0, 1, 600}.write(folder + "short.cgns");
    DuctWithVanes{{8}, 0, 0, 1.03, 600}.write(folder + "long.cgns");
    run("> load filename=" + folder + "short.cgns\n> load filename=" + folder + "long.cgns, multifile=append\n");
    compare("Case short", "Case long");
    EXPECT_NEAR(evaluate("areaAve(Square.Difference)@CASE:1.Outlet"), 0,
                0.01 * evaluate("areaAve(Square)@CASE:1.Outlet"));
}

// The walls have other names in each case: a group that names both is whole.
TEST_F(Comparison, TellsWhichPartOfAGroupACaseLacks) {
    compareDucts();
    run("SURFACE GROUP:Some\n Location List = Inlet, Downstream Walls\nEND\n"
        "SURFACE GROUP:All\n Location List = Inlet, Walls, Upstream Walls, Downstream Walls\nEND\n");
    // The first case has one wall where the second has two, so the group named Some is incomplete
    // in one of them. The group All names the walls of both designs. Each case finds its full set
    // there, and the names that it lacks are no reason for a warning.
    const std::string missing = "'Case duct' has no 'Downstream Walls', which 'Some' names";
    for (const auto& [place, warning] : {std::pair("duct.Some", missing),
                                         {"variant.Some", ""},
                                         {"duct.All", ""},
                                         {"variant.All", ""},
                                         {"Difference.Some", missing}}) {
        warnings.clear();
        evaluate("area()@CASE:" + std::string(place));
        ASSERT_EQ(warnings.size(), warning.empty() ? 0u : 1u) << place;
        EXPECT_TRUE(warning.empty() || warnings[0].find(warning) != std::string::npos) << warnings[0];
    }
}

TEST_F(Comparison, TellsCasesAndVariablesApartByTheirWholeNames) {
    load("duct.res", resultswriter::writeDuct, ", case=A");
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append, case=Case A");
    run(cut);
    // Two names that could be taken for something else. The first variable ends like a difference
    // but belongs to the user and is 7 everywhere. The second ends in u like a component of a
    // vector, yet is a scalar equal to the pressure. Its difference has to be -5 at the plane, and
    // the first one has to stay 7.
    run("USER SCALAR VARIABLE:Density.Difference\n Expression = 7\nEND\n"
        "USER SCALAR VARIABLE:Head u\n Expression = Pressure\nEND\n");
    warnings.clear();
    compare("A", "Case A");
    EXPECT_NEAR(evaluate("areaAve(Pressure.Difference)@CASE:2.Cut"), -5, 1e-3);
    EXPECT_NEAR(evaluate("areaAve(Head u.Difference)@CASE:2.Cut"), -5, 1e-3);
    EXPECT_NEAR(evaluate("areaAve(Density.Difference)@CASE:2.Cut"), 7, 1e-3);
    EXPECT_EQ(warnings.size(), 1u);
    set("Mode Is Active = Off");
    // Ending the comparison removes the variables of the differences. The one of the user has the
    // same form of name and must survive that.
    EXPECT_TRUE(exists("/USER SCALAR VARIABLE:Density.Difference"));
}

TEST_F(Comparison, DifferencesOfTemperatureHaveNoOffset) {
    load("exchanger.res", resultswriter::writeExchanger, "", 500);
    load("other.res", resultswriter::writeExchanger, ", multifile=append", 500);
    compare("Case exchanger", "Case other");
    run("SCALAR VARIABLE:Temperature.Difference\n User Units = F\nEND\n");
    // The step of 10 K is 18 F. As a temperature it would become -441.67 F. The conversion writes
    // its result back into the same variable, and the units are shown only if the check fails.
    float difference = 10;
    std::string units;
    EngineUnitSystemHandler::instance()->convertToPreferredUnits("Temperature.Difference", difference, units);
    EXPECT_FLOAT_EQ(difference, 18) << units;
    run("UNIT SYSTEM:\n Preferred Units System = Custom\n Custom Units Setting = Temperature, C\nEND\n"
        "CALCULATOR:\n Case Name = Difference\n Location = Inlet\n Expression = Temperature\nEND\n");
    for (const std::string function : {"areaAve", "massFlowAve"}) {
        run("CALCULATOR:\n Function = " + function + "\nEND\n> calculate\n");
        // Number and unit are joined, so one comparison checks both. The user wants degrees
        // Celsius, but for a difference of 0 that scale would suggest -273.15. The answer stays in
        // K.
        EXPECT_EQ(value("/CALCULATOR", "Result") + value("/CALCULATOR", "Result Units"), "0K") << function;
    }
}

TEST_F(Comparison, DifferencesHaveTheUnitsOfTheirVariable) {
    compareDucts();
    const auto getUnits = [] {
        return EngineUnitSystemHandler::instance()->getPreferredUnitsForVariable("Pressure.Difference");
    };
    run("SCALAR VARIABLE:Pressure\n User Units = kPa\nEND\n");
    // First the difference has no units of its own and follows those of the pressure. After the
    // user has given it some, these win. The order matters: set the other way round, the first
    // check could not tell following from choosing.
    EXPECT_EQ(getUnits(), "kPa");
    run("SCALAR VARIABLE:Pressure.Difference\n User Units = bar\nEND\n");
    EXPECT_EQ(getUnits(), "bar");
}

TEST_F(Comparison, CounterpartsFollowTheirOriginals) {
    compareDucts();
    run(cut + std::string("> show Cut\nCONTOUR:Bands\n Location List = Cut\nEND\nVOLUME RENDERING:Cloud\nEND\n"));
    EXPECT_EQ(value(planeDifference, "Colour Variable"), "Pressure.Difference");
    EXPECT_EQ(value(counterparts + "INTERNAL CONTOUR:Bands Difference Plot Object", "Colour Variable"),
              "Pressure.Difference");
    EXPECT_TRUE(isShown(planeDifference, 3));
    EXPECT_NEAR(evaluate("areaAve(X)@CASE:1.Cut Difference Plot Object"), 1, 1e-5);

    // A range of pressures is none of their difference.
    run("PLANE:Cut\n Range = User Specified\n Min = 90 [Pa]\n Max = 120 [Pa]\n Colour Scale = Logarithmic\nEND\n"
        "CONTOUR:Bands\n Contour Range = Value List\n Value List = 95, 100 [Pa]\nEND\n");
    // A range, a logarithmic scale and a list of levels were all given for pressures around 100
    // Pa. The difference is near -5, outside of all of them, and has no logarithm. The counterpart
    // therefore keeps a global range and a linear scale. Other parameters, such as the place of
    // the plane, do go over.
    EXPECT_EQ(value(planeDifference, "Range"), "Global");
    EXPECT_EQ(value(planeDifference, "Colour Scale"), "Linear");
    EXPECT_EQ(value(counterparts + "INTERNAL CONTOUR:Bands Difference Plot Object", "Contour Range"), "Global");
    run("PLANE:Cut\n Range = Global\n Colour Scale = Linear\nEND\n");

    run("PLANE:Cut\n X = 0.5 [m]\n Colour Variable = Velocity u\n OBJECT VIEW TRANSFORM:\n  Apply Scale = On\n "
        "END\nEND\n"
        "VOLUME RENDERING:Cloud\n Variable = Density\nEND\n");
    // One change of the plane has to arrive in several ways: its place, its scaling in a child
    // object, and its variable. A component becomes the component of the vector's difference, so
    // "Velocity u" turns into "Velocity.Difference X".
    EXPECT_NEAR(evaluate("areaAve(X)@CASE:1.Cut Difference Plot Object"), 0.5, 1e-5);
    EXPECT_EQ(value(planeDifference, "Colour Variable"), "Velocity.Difference X");
    EXPECT_EQ(value(planeDifference + "/OBJECT VIEW TRANSFORM", "Apply Scale"), "On");
    EXPECT_EQ(value(counterparts + "INTERNAL VOLUME RENDERING:Cloud Difference Plot Object", "Variable"),
              "Density.Difference");

    run("> hide " + planeDifference + ", view=/VIEW:View 3\n");
    // Hiding the counterpart in the third view also hides the plane in the first. The two stand
    // for one plot that the user sees in each of the views.
    EXPECT_FALSE(isShown("/PLANE:Cut", 1) || isShown(planeDifference, 3));
    run("> delete /CONTOUR:Bands\nPLANE:Cut\n Colour Variable = X\nEND\n");
    EXPECT_FALSE(exists(counterparts + "INTERNAL CONTOUR:Bands Difference Plot Object"));
    EXPECT_FALSE(exists(planeDifference)); // a coordinate has no difference
}

TEST_F(Comparison, LinesAndAveragesAroundTheAxisHaveCounterpartsToo) {
    load("first.res", resultswriter::writeAnnulus, "", 2000);
    load("second.res", resultswriter::writeAnnulus, ", multifile=append", 4000);
    run("> turbo init\n> turbo more_vars\n");
    compare("Case first", "Case second");
    // The variable isn't made as soon as the comparison begins. Showing the line that is coloured
    // by it brings it about, and the checks after that read it on the counterpart.
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Velocity Axial.Difference")); // until something shows it
    run("STREAMLINE:Flow\n Location List = Stator Inlet\n Colour Mode = Time\nEND\n"
        "TURBO LINE:Across\n Option = Hub to Shroud\n Colour Mode = Variable\n Colour Variable = Velocity Axial\n"
        " Circumferential Average Mode = Area\nEND\n> show Flow, Across\n");
    const std::string flow = "Flow Difference Plot Object", across = "Across Difference Plot Object";
    EXPECT_TRUE(isShown(flow, 3) && isShown(across, 3));
    EXPECT_NEAR(evaluate("maxVal(Time on " + flow + ")@CASE:1." + flow), 0.2, 1e-3);
    EXPECT_NEAR(evaluate("ave(Velocity Axial.Difference ACA on " + across + ")@CASE:1." + across), 0, 1e-4);
    // The streamlines of the counterpart are those of the first case with its times on them.
    // Colouring by time in the view of the difference would show the first case alone as if it
    // were a difference, so they have one colour.
    EXPECT_EQ(value(counterparts + "INTERNAL STREAMLINE:" + flow, "Colour Mode"), "Constant") << "not case 1's times";
    set("Mode Is Active = Off");
    EXPECT_EQ(getLeftovers(), Names());
}

TEST_F(Comparison, TwinsLookAlike) {
    compareDucts();
    const std::string twin = "/DATA READER/CASE:Case duct/BOUNDARY:Inlet";
    // The twin takes the colour mode and the visibility from the other case, but the list of its
    // domains has to stay its own. It is read before the change and compared afterwards.
    const std::string domains = value(twin, "Domain List");
    run("DATA READER:\n CASE:Case variant\n  BOUNDARY:Inlet\n   Colour Mode = Variable\n  END\n END\nEND\n"
        "> show /DATA READER/CASE:Case variant/BOUNDARY:Inlet\n");
    EXPECT_EQ(value(twin, "Colour Mode"), "Variable");
    EXPECT_EQ(value(twin, "Domain List"), domains);
    EXPECT_TRUE(isShown(twin, 1));
    EXPECT_NEAR(evaluate("areaAve(Pressure.Difference)@CASE:1.Inlet Difference Plot Object"), 10, 1e-3);
}

// Whether the same text begins the comparison, and goes on with another one, or not.
TEST_F(Comparison, TwinsTakeTheLookThatWasGivenAfterItsBeginning) {
    compareDucts();
    const std::string begin = "DATA READER:\n CASE COMPARISON:\n  Mode Is Active = On\n END\nEND\n";
    const std::string figure = "> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n";
    const auto colour = [](const std::string& mode) {
        return "DATA READER:\n CASE:Case variant\n  BOUNDARY:Inlet\n   Colour Mode = " + mode + "\n  END\n END\nEND\n";
    };
    for (const auto& [text, mode] : {std::pair{colour("Variable") + begin, "Constant"},
                                     {colour("Variable") + begin + figure, "Constant"},
                                     {begin + colour("Variable"), "Variable"}}) {
        // The comparison of the pass before is still active here, so the colour mode reaches the
        // boundary in both cases. It's ended after that. Each text then starts from the same look,
        // whatever the last one left.
        run(colour("Constant"));
        set("Mode Is Active = Off");
        run(text);
        // What was given before the beginning of the comparison loses to the look of the first
        // case, which is Constant. What is given after it goes to both twins. The figure in the
        // second text makes sure that a command behind the beginning doesn't make the earlier
        // lines count as later ones.
        for (const std::string& name : DataReader::getCurrentCaseList())
            EXPECT_EQ(value("/DATA READER/CASE:" + name + "/BOUNDARY:Inlet", "Colour Mode"), mode) << text;
    }
}

TEST_F(Comparison, LeavesNothingBehind) {
    const std::string synchronised = value("/VIEWPORT MANAGER", "Synchronize Visibility");
    compareDucts();
    run(cut + std::string("> show Cut\n> autolegend plot=Cut\n"));
    run("CONTOUR:Lines\n Location List = Cut\n Colour Variable = Pressure\nEND\n> show Lines\n");
    for (const std::string end :
         {"DATA READER:\n CASE COMPARISON:\n  Mode Is Active = Off\n END\nEND\n",
          "DATA READER:\n CASE COMPARISON:\n  Case Name 2 = Nobody\n END\nEND\n", "> unload case=Case variant\n"}) {
        // Each pass begins the comparison again, after the pass before has ended it in another
        // way: by turning it off, by naming a case that isn't there, or by unloading one. The
        // legend of the third view explains the difference before the end, so there is something
        // that could be left.
        compare("Case duct", "Case variant");
        EXPECT_EQ(value("/DEFAULT LEGEND:Default Legend View 3", "Legend Plot"), planeDifference);
        warnings.clear();
        run(end);
        for (const std::string& warning : warnings)
            EXPECT_EQ(warning.find("Difference"), std::string::npos) << warning;
        EXPECT_FALSE(isComparisonModeActive()) << end;
        EXPECT_EQ(getLeftovers(), Names()) << end;
        EXPECT_EQ(value("/VIEWPORT MANAGER", "Synchronize Visibility"), synchronised) << end;
    }
    EXPECT_FALSE(exists(comparisonPath));
}

// Not a single parameter differs, whatever the user had arranged.
TEST_F(Comparison, TheEndBringsBackWhatWasThere) {
    compareDucts();
    set("Mode Is Active = Off");
    run(cut);
    const std::string inlet = "DATA READER:\n CASE:Case variant\n  BOUNDARY:Inlet\n";
    const auto getAll = [] {
        // A snapshot of the parameters of all objects, by path. The comparison itself is left out,
        // because it may remember its settings after it has ended. Two snapshots can be compared
        // as a whole.
        ObjectMap all;
        for (const ZAQObject* object : ObjectDB::instance()->getAllObjects())
            if (object->getPath() != comparisonPath)
                all[object->getPath()] = object->getParams();
        return all;
    };
    for (const std::string& arranged :
         {std::string("> hide Wireframe\n"), std::string("> show Cut\n> autolegend plot=Cut\n"),
          inlet + "   Colour = 1, 0, 0\n   OBJECT VIEW TRANSFORM:\n    Apply Scale = On\n   END\n  END\n END\nEND\n",
          std::string("VIEWPORT MANAGER:\n Viewport Layout = Vertical Split\n Viewport 1 View = View 2\n"
                      " Viewport 2 View = View 1\nEND\n"
                      "VIEW:View 1\n Valid Case = Case variant\n CAMERA:\n  Scale = 3\n END\nEND\n"),
          std::string("DATA READER:\n CASE:Case duct\n  BOUNDARY:Outlet\n   OBJECT VIEW TRANSFORM:\n"
                      "    Apply Scale = On\n   END\n  END\n END\nEND\n")}) {
        run(arranged);
        const ObjectMap before = getAll();
        set("Mode Is Active = On");
        // If the beginning changed nothing, the check after the end would prove nothing. So the
        // test first makes sure that the two states do differ.
        EXPECT_NE(getAll(), before);
        set("Mode Is Active = Off");
        // An object that was not there before is compared with an empty set of parameters and
        // fails with its path in the message. One that has vanished would not appear in this loop,
        // and the number of objects after it finds that out.
        for (const auto& [path, parameters] : getAll())
            EXPECT_EQ(parameters, before.contains(path) ? before.at(path) : ParamMap()) << arranged << path;
        EXPECT_EQ(getAll().size(), before.size()) << arranged;
    }
}

TEST_F(Comparison, TheEndShowsTheCaseThatAViewOfItsOwnHadBefore) {
    compareDucts();
    set("Mode Is Active = Off");
    run("VIEW:Meridional View\n Valid Case = Case variant\nEND\n");
    set("Mode Is Active = On");
    // Both views were turned to the difference by the user, one of them after it had shown a
    // single case. When the difference ends, the first goes back to that case. The newer one has
    // no earlier choice and gets one of the two cases.
    run("VIEW:Meridional View\n Valid Case = Difference\nEND\nVIEW:Newer View\n Valid Case = Difference\nEND\n");
    set("Mode Is Active = Off");
    EXPECT_EQ(value("/VIEW:Meridional View", "Valid Case"), "Case variant");
    EXPECT_EQ(value("/VIEW:Newer View", "Valid Case"), "Case duct") << "not both on top of each other";
}

TEST_F(Comparison, BegunAtAFigureShowsWhatTheViewBehindItShows) {
    load("duct.res", resultswriter::writeDuct, "", 200);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append", 300);
    run(cut + std::string("> show Cut\n> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n"
                          "VIEWPORT MANAGER:\n Viewport 1 View = Figure 1\nEND\n"));
    compare("Case duct", "Case variant");
    for (const int view : {1, 2, 3})
        EXPECT_TRUE(isShown("/PLANE:Cut", view)) << view;
    EXPECT_TRUE(isShown(planeDifference, 3));
    set("Mode Is Active = Off");
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport 1 View"), "Figure 1");
}

// With a legend of what it shows: the difference, and nothing while no cases are compared.
TEST_F(Comparison, AFigureOfTheDifferenceOutlivesItsEnd) {
    compareDucts();
    run(cut + std::string("> show Cut\n> autolegend plot=Cut\n> setViewportView view=/VIEW:Figure 1, viewport=3\n"
                          "VIEWPORT MANAGER:\n Viewport 3 View = Figure 1\nEND\n"));
    // The legend is asked which plot it explains. It gives none when there is no comparison, and
    // an empty text stands for that. The references are cast with dynamic_cast, which throws if
    // the figure or the legend is missing.
    const auto getExplained = [] {
        const auto& view = dynamic_cast<ViewZAQObject&>(*ObjectDB::instance()->getObjectByPath("/VIEW:Figure 1"));
        const GeometricZAQObject* plot = view.findExplainedPlot(dynamic_cast<GenericZAQObject&>(
            *ObjectDB::instance()->getObjectByPath("/DEFAULT LEGEND:Default Legend Figure 1")));
        return plot ? plot->getPath() : "";
    };
    for (const auto& [isOn, explained, shown] :
         {std::tuple{"Off", std::string(), Names{"View 1"}}, {"On", planeDifference, {"View 1", "View 2", "View 3"}}}) {
        set(std::string("Mode Is Active = ") + isOn);
        // The figure keeps its choice of the difference while there is none, so that it comes back
        // to life with the next comparison. In the meantime it isn't shown, and a single view is
        // left in the viewports.
        EXPECT_EQ(value("/VIEW:Figure 1", "Valid Case"), "Difference") << isOn;
        EXPECT_EQ(getExplained(), explained) << isOn;
        EXPECT_EQ(getViewportViews(false), shown) << isOn;
    }
}

TEST_F(Comparison, AFigureOfTheDifferenceKeepsItsColoursWhenAThirdCaseGoes) {
    compareDucts();
    load("third.res", resultswriter::writeDuct, ", multifile=append");
    // The product has its highest value inside a cell, between nodes. Meshes that cut the plane
    // differently would find slightly different tops, so the local range depends on which cases
    // are taken into account. The third case is a copy of the first duct under another name.
    run("USER SCALAR VARIABLE:Bulge\n Expression = Pressure * X * (1.5 [m] - X)\nEND\n" // no two meshes reach its top
        "PLANE:Along\n Option = XY Plane\n Z = 0.5\n Colour Mode = Variable\n Colour Variable = Bulge\n"
        " Range = Local\nEND\n> show Along\n> setViewportView view=/VIEW:Figure 1, viewport=3, copy=true\n"
        "VIEWPORT MANAGER:\n Viewport Layout = No Split\n Viewport 1 View = Figure 1\nEND\n");
    const auto getColours = [] {
        return dynamic_cast<GeometricZAQObject&>(
                   *ObjectDB::instance()->getObjectByPath(createDifferenceObjectPath("/PLANE:Along Figure 1")))
            .getColourVariableRange();
    };
    const auto colours = getColours();
    run("> unload case=Case third\n");
    // The range was read while the third case was loaded and must be exactly the same without it.
    // That case is no part of the comparison.
    EXPECT_EQ(getColours(), colours);
}

TEST_F(Comparison, AFaultyPlotTellsItOnce) {
    compareDucts();
    // The guard collects errors instead of letting them end the text. The plot and its counterpart
    // would both fail for the same missing place, and the user should read it once, under the name
    // that he gave. The list is cleared at the end since the fixture checks it.
    const Scheduler::Catching catching;
    run("STREAMLINE:Lines\n Location List = Nowhere\nEND\n> show Lines\n");
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_EQ(errors.front().find("Difference"), std::string::npos) << errors.front();
    errors.clear();
}

TEST_F(Comparison, ItsEndIsTheReasonWhyThereAreNoDifferences) {
    compareDucts();
    run("ISOSURFACE:Iso\n Variable = Pressure.Difference\n Value = 5 [Pa]\nEND\n"
        "CALCULATOR:\n Function = areaAve\n Location = Inlet\n Expression = Pressure\n Case Name = Difference\nEND\n");
    {
        const Scheduler::Catching catching;
        set("Mode Is Active = Off");
    }
    // The list is taken and emptied in one step, which also satisfies the check at the end of the
    // fixture. The isosurface gave the first reason, and three questions add theirs below. All
    // four have to name the missing comparison, and not just an unknown variable or case.
    Names reasons = std::exchange(errors, {});
    ASSERT_EQ(reasons.size(), 1u);
    EXPECT_EQ(reasons[0].find("Iso: "), 0u) << reasons[0];
    for (const std::function<void()>& ask :
         {std::function<void()>([] { run("> calculate\n"); }), // else it would be the value of the first case
          {[] { evaluate("areaAve(Pressure)@CASE:Difference.Inlet"); }},
          {[] { evaluate("areaAve(Pressure.Difference)@CASE:duct.Inlet"); }}})
        try {
            ask();
            ADD_FAILURE() << "no error";
        } catch (const Error& error) {
            reasons.push_back(error.getMessage());
        }
    for (const std::string& reason : reasons)
        EXPECT_NE(reason.find("only while two cases are compared"), std::string::npos) << reason;
}

TEST_F(Comparison, ADifferenceIsAVectorWhileItsVariableIsOne) {
    compareDucts();
    run("USER SCALAR VARIABLE: G\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n");
    // The gradient is a vector, so its difference is one, too. When the same variable becomes a
    // scalar, the vector and its components have to go before or while the scalar difference
    // comes, or the name would exist twice with different meanings.
    EXPECT_TRUE(exists("/VECTOR VARIABLE:G.Difference"));
    run("USER SCALAR VARIABLE: G\n  Recipe = Expression\n  Expression = Pressure * 2\nEND\n");
    EXPECT_FALSE(exists("/VECTOR VARIABLE:G.Difference"));
    EXPECT_FALSE(exists("/SCALAR VARIABLE:G.Difference X"));
    EXPECT_TRUE(exists("/SCALAR VARIABLE:G.Difference"));
}

TEST_F(Comparison, AnUndoneEndStillKnowsWhatWasThere) {
    compareDucts();
    run(cut + std::string("> show Cut\n"));
    const std::string layout = value("/VIEWPORT MANAGER", "Viewport Layout");
    ZAQInterface& user = *ZAQInterface::instance();
    // The text is run as if the user had given it, which makes it one step that can be undone.
    // Texts from run() are not used for this step, as the test needs one to go back to.
    user.runUserText("DATA READER:\n CASE COMPARISON:\n  Mode Is Active = Off\n END\nEND\n");
    user.undo();
    EXPECT_TRUE(isComparisonModeActive());
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), layout);
    // Going forward and back once more leads to an active comparison again. When it's ended for
    // good, the arrangement from before it has to return: one viewport and all cases in the first
    // view. What the comparison remembers of that time must have survived the undoing.
    user.redo();
    user.undo();
    set("Mode Is Active = Off");
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), "No Split");
    EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "All Cases");
}

TEST_F(Comparison, TheEndKeepsWhatTheUserHasChangedMeanwhile) {
    compareDucts();
    // Three things happen while the comparison is on: a plane is shown, the wireframe is hidden,
    // and a third file asks for a view of its own. The end must not undo them. The first view
    // keeps just the plane, and the new view is still there beside it.
    run(cut + std::string("> show Cut\n> hide Wireframe\nDATA READER:\n Open in New View = On\nEND\n"));
    load("third.res", resultswriter::writeDuct, ", multifile=append");
    EXPECT_TRUE(isComparisonModeActive());
    EXPECT_NEAR(evaluate("areaAve(Pressure)@CASE:Difference.Cut"), -5, 1e-3);
    set("Mode Is Active = Off");
    EXPECT_EQ(value("/VIEW:View 1", "Object Visibility List"), "/PLANE:Cut");
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), "Horizontal Split");
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport 2 View"), "View 4");
    EXPECT_EQ(value("/VIEW:View 4", "Valid Case"), "Case third");

    set("Mode Is Active = On");
    // The comparison is indifferent to the third case when that goes. When one of the two compared
    // cases goes, it ends, and the first view shows all the cases that are left.
    run("> unload case=Case third\n");
    EXPECT_NEAR(evaluate("areaAve(Pressure)@CASE:Difference.Cut"), -5, 1e-3);
    run("> unload case=Case variant\n");
    EXPECT_FALSE(isComparisonModeActive());
    EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "All Cases");
}

// View 1 begins with a plane and its legend, View 2 with neither.
TEST_F(Comparison, WhatIsShownMeanwhileStaysWithItsLegend) {
    compareDucts();
    set("Mode Is Active = Off");
    run(cut + std::string("CONTOUR:Bands\n Location List = Cut\n Colour Variable = Pressure\nEND\n"
                          "VIEWPORT MANAGER:\n Viewport Layout = Vertical Split\n Viewport 1 View = View 1\n"
                          " Viewport 2 View = View 2\nEND\n> show Cut, view=View 1\n> autolegend plot=Cut\n"));
    const std::string legend = "/DEFAULT LEGEND:Default Legend View 2";
    set("Mode Is Active = On");
    // While it lasts, the second view has the plane and the legend of it as well. Both were put
    // there by the comparison and go when it ends, even though the wireframe was hidden by the
    // user in between.
    EXPECT_TRUE(isShown(legend, 2));
    run("> hide Wireframe\n");
    set("Mode Is Active = Off");
    EXPECT_FALSE(isShown("/PLANE:Cut", 2) || isShown(legend, 2));

    set("Mode Is Active = On");
    run("> hide Cut\n> show Bands\n");
    set("Mode Is Active = Off");
    // In this round the user replaces the plane with a contour while the cases are compared. That
    // is his own choice, and it stays in the second view after the end. Its legend has to stay
    // with it.
    EXPECT_TRUE(isShown("/CONTOUR:Bands", 2) && isShown(legend, 2));
}

TEST_F(Comparison, WhatFollowsInTheSameTextIsDoneAfterIt) {
    compareDucts();
    // Ending, beginning and breaking the comparison each rearrange the viewports. The same text
    // goes on with an arrangement of its own, and this has to win, as it comes later. The
    // wireframe is shown again after each pass, so that the next one starts alike.
    for (const char* change : {"Mode Is Active = Off", "Mode Is Active = On", "Case Name 2 = Case gone"}) {
        run("DATA READER:\n CASE COMPARISON:\n" + std::string(change) +
            "\n END\nEND\nVIEWPORT MANAGER:\n Viewport Layout = Horizontal Split\n Viewport 1 View = View 4\n"
            " Viewport 2 View = View 1\nEND\n> hide Wireframe, view=View 1\n");
        EXPECT_EQ(getViewportViews(false), (Names{"View 4", "View 1"})) << change;
        EXPECT_FALSE(isShown("/WIREFRAME:Wireframe", 1)) << change;
        run("> show Wireframe, view=View 1\n");
    }
    EXPECT_FALSE(isComparisonModeActive());
}

// Each with the view that it had, in one viewport.
TEST_F(Comparison, EndsWhenOtherResultsTakeThePlaceOfBothCases) {
    // The next file bears the name of the first case, of the second case or of neither.
    // Overwriting takes both away in each of these, even where the new case has a familiar name.
    // The comparison must not go on with it.
    for (const char* next : {"duct.res", "variant.res", "next.res"}) {
        compareDucts();
        load(next, resultswriter::writeDuct, ", multifile=overwrite");
        EXPECT_FALSE(isComparisonModeActive()) << next;
        EXPECT_EQ(getLeftovers(), Names()) << next;
        EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), "No Split") << next;
    }
    EXPECT_EQ(warnings, Names());
}

TEST_F(Comparison, LeavesOutWhatOneOfTheDesignsLacks) {
    using namespace cgnsNodes;
    for (const std::string name : {"hot", "cold"}) {
        Nodes fields{array("Pressure", Reals(8, 5))};
        // Only one design has a temperature, and both have a pressure. Twice is a formula that
        // can't be worked out for the other case either. So two of the three variables have no
        // counterpart, and one warning for each of those names what is missing.
        if (name == "hot")
            fields.push_back(array("Temperature", Reals{300, 301, 302, 303, 304, 305, 306, 307}));
        writeFile(
            folder + name + ".cgns",
            {base("Base", 3,
                  {with(zone("Cube", {8, 1, 0}, lattice(2, 2, 2)),
                        {section("Cells", 17, {1, 1}, {array("ElementConnectivity", Longs{1, 2, 4, 3, 5, 6, 8, 7})}),
                         solution("Flow", fields)})})});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    run("USER SCALAR VARIABLE:Twice\n Expression = 2 * Temperature\nEND\n");
    compare("Case hot", "Case cold");
    for (const std::string variable : {"Temperature", "Twice", "Pressure"}) {
        const bool isInBoth = variable == "Pressure";
        run("PLANE:" + variable + " Cut\n Option = XY Plane\n Z = 0.5 [m]\nEND\nCONTOUR:" + variable +
            " Bands\n Location List = " + variable + " Cut\n Colour Variable = " + variable + "\nEND\n> show " +
            variable + " Bands\n> update\n");
        EXPECT_EQ(exists(createDifferenceObjectPath("/CONTOUR:" + variable + " Bands")), isInBoth) << variable;
        ASSERT_EQ(warnings.size(), isInBoth ? 0u : 1u) << variable;
        if (!isInBoth) {
            EXPECT_NE(warnings[0].find("'Case cold' has no '" + variable + "'"), std::string::npos) << warnings[0];
        }
        warnings.clear();
    }
}

TEST_F(Comparison, TellsOnceOfRunsAtUnlikeTimes) {
    writeSmallRun(folder + "a.cgns", {0, 1, 2, 3, 4, 5});
    writeSmallRun(folder + "b.cgns", {0, 1, 2, 3, 4});
    writeSmallRun(folder + "late.cgns", {10, 11, 12, 13, 14, 15});
    writeSmallRun(folder + "steady.cgns", {}, {1, 2, 3});
    writeSmallRun(folder + "rounds.cgns", {10, 20, 30}, {}, "NonTimeAccurate");
    for (const int tenth : {1, 2, 3}) { // a run may have a file for each of its times
        writeSmallRun(folder + "t" + std::to_string(tenth) + ".cgns", {0.1 * tenth});
        writeSmallRun(folder + "end" + std::to_string(tenth) + ".cgns", {100. * tenth}, {}, "NonTimeAccurate");
        writeSmallRun(folder + "count" + std::to_string(tenth) + ".cgns", {100. * tenth}, {100 * tenth});
    }
    writeSmallRun(folder + "again.cgns", {0.1}, {}, "TimeAccurate");
    struct Pair {
        std::string first, second, mode;
        int atFirst, later; // when one of them has gone on, and back
    };
    // Only warnings that speak of different times are counted, as loads and comparisons may have
    // others. They are emptied once for each pair, so the second count includes the first: 1 and 1
    // means that nothing was told again, while 0 and 1 means that it came later.
    const auto countTold = [this] {
        return std::ranges::count_if(warnings,
                                     [](const std::string& each) { return each.find("different times") != each.npos; });
    };
    // The fifth step of the first file is at 4 s, the last time of the second one, so these two
    // agree until one goes on. A case from the same file at another time is chosen on purpose and
    // isn't told. Neither are steady results, nor counts of rounds, which are no times. Files with
    // one time each have only that to go by.
    for (const auto& [first, second, mode, atFirst, later] :
         {Pair{"a.cgns", "b.cgns", "Off", 1, 1},
          {"a.cgns, timestep=5", "b.cgns", "Off", 0, 1},
          {"a.cgns", "b.cgns, timestep=2", "By Time Value", 1, 1},
          {"a.cgns, timestep=2", "b.cgns", "By Time Value", 0, 0},
          {"a.cgns", "late.cgns", "By Index", 0, 0},
          {"a.cgns", "a.cgns, case=Earlier, timestep=2", "Off", 0, 0},
          {"a.cgns", "steady.cgns", "Off", 0, 0},
          {"a.cgns", "rounds.cgns", "Off", 0, 0},
          {"t1.cgns", "t2.cgns", "Off", 1, 1},
          {"t1.cgns", "t3.cgns", "By Time Value", 1, 1},
          {"t1.cgns", "again.cgns", "Off", 0, 0},
          {"a.cgns, timestep=2", "t1.cgns", "Off", 1, 1},
          {"end1.cgns", "end2.cgns", "Off", 0, 0},
          {"count1.cgns", "count2.cgns", "Off", 0, 0}}) {
        run("> load filename=" + folder + first + "\nDATA READER:\n Timestep Sync Mode = " + mode +
            "\nEND\n> load filename=" + folder + second + ", multifile=append\n");
        warnings.clear();
        compare(DataReader::getCurrentCaseList()[0], DataReader::getCurrentCaseList()[1]);
        EXPECT_EQ(countTold(), atFirst) << first << " and " << second;
        run("> load timestep=2\n> load timestep=3\n> load timestep=2\n");
        EXPECT_EQ(countTold(), later) << first << " and " << second;
        reader.clearAndReset();
    }
}

TEST_F(Comparison, StartsFromALoadAndComesBackFromAState) {
    // The pair is named before any file is loaded, once as a case and once as a file. The
    // comparison has to begin by itself when the second file arrives. The state saved afterwards
    // is read back into an engine from which the files were closed.
    run("DATA READER:\n Open to Compare = On\n Files to Compare = Case duct," + folder + "variant.res\nEND\n");
    load("duct.res", resultswriter::writeDuct);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    run(cut + std::string("> show Cut\n> autolegend plot=Cut\n> savestate filename=") + folder + "both.cst\n> close\n");
    EXPECT_EQ(getLeftovers(), Names());
    run("> readstate filename=" + folder + "both.cst, mode=overwrite, load=true\n");
    EXPECT_NEAR(evaluate("areaAve(Pressure.Difference)@CASE:1.Cut"), -5, 1e-3);
    EXPECT_TRUE(isShown(planeDifference, 3));
    EXPECT_EQ(value("/DEFAULT LEGEND:Default Legend View 3", "Legend Plot"), planeDifference);
    set("Mode Is Active = Off");
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), "No Split");

    // Now the state names a file that is gone. One case remains, the comparison can't begin, and
    // the viewports must not stay split for it.
    std::filesystem::remove(folder + "variant.res");
    run("> readstate filename=" + folder + "both.cst, mode=overwrite, load=true\n");
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), "No Split") << "there is nothing to compare";
    EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "All Cases");
}

TEST_F(Comparison, GoesOnAfterADamagedFileAndWithAnotherOne) {
    compareDucts();
    run(cut);
    resultswriter::writeDuct(folder + "cut.res", 200);
    // The file is cut off after 600 bytes, so it begins as a valid one and then breaks. It is
    // loaded under the name of the second case. The load fails and is expected to leave an error,
    // while the case from before stays in place and the difference is still -5.
    std::filesystem::resize_file(folder + "cut.res", 600);
    run("> load filename=" + folder + "cut.res, case=Case variant, multifile=append\n");
    EXPECT_FALSE(std::exchange(errors, {}).empty());
    EXPECT_NEAR(evaluate("areaAve(Pressure.Difference)@CASE:2.Cut"), -5, 1e-3);

    // A whole file then takes the place of the second case under the same name. It holds the same
    // results as the first case, so the comparison goes on with it and gives 0. The old -5 would
    // mean that the values were kept from the file before.
    load("same.res", resultswriter::writeDuct, ", case=Case variant, multifile=append", 200);
    EXPECT_NEAR(evaluate("areaAve(Pressure.Difference)@CASE:2.Cut"), 0, 1e-3);
}
