/*
 * Traces lines through small flows whose paths can be worked out by hand, and compares length,
 * number of pieces, end points and times with those values. Most tests follow one path: a writer
 * makes a results file, `run` loads it and defines seeds, cuts and variables by commands, `set`
 * changes parameters of the object at `path`, and `measure`, `range` or `countLines` read the
 * outcome. Parameters stay as they are between calls of `set`, so that a later check in a test
 * often rests on what an earlier one has set. `StreamWalls` alone is tested without a file, on a
 * geometry made in memory. The writers give their blocks simple shapes and mostly constant
 * velocities, and the tests replace these by user variables where the flow has to bend.
 */
#include "Corvane/src/loading/tests/TwoPitches.h"
#include "Corvane/src/streamlines/StreamGeometry.h"
#include "Corvane/src/streamlines/StreamWalls.h"
#include "Corvane/src/tracks/tests/LinesFixture.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/HalfDuct.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"

#include <tbb/global_control.h>

using namespace yol;

namespace {

class Streamlines : public LinesFixture {
  protected:
    // `countLines` reads the totals at this path, and several tests delete the object through it.
    // The name "Lines" comes back in expected warnings and in expressions that end with `@Lines`.
    Streamlines() { path = "/STREAMLINE:Lines"; }

    // One line from the middle of the passage.
    void loadSwirl() {
        // The seed has a radius of 1.5 m, as the square root of 1.448889² + 0.388229² is 1.5, and
        // lies at 15 degrees. The passage spans 30 degrees, so a line has 15 degrees to go to the
        // first periodic side and 30 in each full passage after it.
        load("swirl.res", resultswriter::writeSwirl, "", 30000);
        run("POINT: Seed\n  Option = XYZ\n  Point = 1.448889 [m], 0.388229 [m], 0 [m]\nEND\n");
        set("Location List = Seed; Streamline Solver Type = RungeKutta4");
    }
    // Adds up the lines of all domains in the totals of the object.
    int countLines() const {
        // The text has domains and numbers in turn, such as "/DATA READER/CASE:Case
        // exchanger/DOMAIN:Outlet Box,16".
        const Names totals = StringUtilities::stringToVector(value(path, "Streamline Totals"), ',');
        int count = 0;
        // The numbers are at the odd places. In the example, i = 1 gives 16. A text without a
        // comma leaves the sum at 0.
        for (size_t i = 1; i < totals.size(); i += 2)
            count += std::stoi(totals[i]);
        return count;
    }
};

// Four blocks of 1 m^3 around the edge x = y = 0. The flow crosses it aslant.
void writeFourBlocks(const std::string& file) {
    using namespace resultswriter;
    // The zones are made in the order Low Front, Low Back, High Front, High Back, as x runs in the
    // inner loop. The interfaces below find their boundaries by the names that are put together
    // here, so both places must spell them alike.
    Model model;
    for (const double y : {-1, 0})
        for (const double x : {-1, 0}) {
            // A block is named after the corner where it begins: -1 puts it on the low or front
            // side of the edge, 0 on the other one.
            const std::string name = std::string(y < 0 ? "Low " : "High ") + (x < 0 ? "Front" : "Back");
            BlockMesh mesh;
            mesh.cells = {4, 4, 2};
            // The lambdas refer to x, y and the name of this round of the loop, so the zone has to
            // be made before the round ends.
            mesh.position = [&](double i, double j, double k) { return Position{x + i, y + j, k}; };
            mesh.surface = [&](BlockMesh::Side side, int, int, int) {
                // The side at x = 0 is the high one of a front block and the low one of a back
                // block, and likewise for y = 0. These two sides get names of their own. The other
                // four share " Outside", so that the flow can leave there.
                return name + (side == (x < 0 ? BlockMesh::iHigh : BlockMesh::iLow)   ? " Across"
                               : side == (y < 0 ? BlockMesh::jHigh : BlockMesh::jLow) ? " Along"
                                                                                      : " Outside");
            };
            model.zones.push_back(mesh.makeZone(name, {name}));
            for (const auto& [side, type] :
                 {std::pair{" Across", "INTERFACE"}, {" Along", "INTERFACE"}, {" Outside", "OPENING"}})
                model.boundaries.push_back({name + side, name, type, {name + side}});
        }
    // Joins the faces at x = 0: one interface in the low row, one in the high row.
    for (const std::string row : {"Low ", "High "})
        model.interfaces.push_back({row + "Joint", row + "Front Across", row + "Back Across"});
    // Joins the faces at y = 0. Blocks that lie diagonally across the edge have no interface with
    // each other, as they share nothing but that edge. A line through it has to find its way
    // without one.
    for (const std::string column : {"Front", "Back"})
        model.interfaces.push_back({column + " Joint", "Low " + column + " Along", "High " + column + " Along"});
    ResultsWriter results(file, model);
    results.addTimestep({1});
    // A line through the edge enters at (-1, -0.5) and leaves at (1, 0.5), from the low front
    // block straight into the high back one.
    for (int zone = 0; zone < 4; ++zone)
        results.writeConstant(variables::velocity, zone, 1, {1, 0.5, 0});
    results.close();
}

// A duct along x that is twisted about its axis, in layers of blocks with as many cells along x as given.
void writeTwistedDuct(const std::string& file, const std::vector<int>& layers) {
    using namespace resultswriter;
    // With one layer the duct is a single block without a joint, which gives the length to compare
    // with. Two layers split the same shape.
    Model model;
    const auto count = static_cast<int>(layers.size());
    for (int layer = 0; layer < count; ++layer) {
        const std::string name = "Layer " + std::to_string(layer);
        BlockMesh mesh;
        // The layers share four cells across the height: one layer has 4, two have 2 each. The
        // number of layers must divide 4 to keep that sum.
        mesh.cells = {layers[static_cast<size_t>(layer)], 4, 4 / count};
        mesh.position = [=](double i, double j, double k) {
            // The angle grows from 0 to 0.5 rad over the 2 m of length. For two layers, z is (1 +
            // 0) / 2 - 0.5 = 0 at the bottom of the upper one, so the joint holds the axis, and
            // the twist warps its faces.
            const double angle = 0.5 * i, y = j - 0.5, z = (layer + k) / count - 0.5;
            return Position{2 * i, y * std::cos(angle) - z * std::sin(angle),
                            y * std::sin(angle) + z * std::cos(angle)};
        };
        mesh.surface = [=](BlockMesh::Side side, int, int, int) {
            // The lowest layer has nothing below it and the highest nothing above. Their sides
            // there count as outside. A single layer therefore has no other surface than "
            // Outside".
            return name + (side == BlockMesh::kLow && layer > 0            ? " Below"
                           : side == BlockMesh::kHigh && layer + 1 < count ? " Above"
                                                                           : " Outside");
        };
        model.zones.push_back(mesh.makeZone(name, {name}));
        model.boundaries.push_back({name + " Outside", name, "OPENING", {name + " Outside"}});
        // The same conditions as for the surface names, so that no boundary refers to a surface
        // that the mesh does not have.
        if (layer > 0)
            model.boundaries.push_back({name + " Below", name, "INTERFACE", {name + " Below"}});
        if (layer + 1 < count)
            model.boundaries.push_back({name + " Above", name, "INTERFACE", {name + " Above"}});
    }
    // The interface needs both of its boundaries, which exist from two layers on.
    if (count == 2)
        model.interfaces = {{"Joint", "Layer 0 Above", "Layer 1 Below"}};
    ResultsWriter results(file, model);
    results.addTimestep({1});
    // One velocity for each layer. The test that uses this duct traces a variable of its own.
    for (int zone = 0; zone < count; ++zone)
        results.writeConstant(variables::velocity, zone, 1, {1, 0, 0});
    results.close();
}

// A channel of 1 m that repeats in y after `pitch`. The flow moves 1 m sideways on its way through.
void writeCascade(const std::string& file, double pitch, const std::string& sideType) {
    using namespace resultswriter;
    BlockMesh mesh;
    mesh.cells = {8, 4, 2};
    mesh.position = [&](double i, double j, double k) { return Position{i, j * pitch, k}; };
    mesh.surface = [](BlockMesh::Side side, int, int, int) {
        // The side serves as index, so the names must follow the order of `BlockMesh::Side`. The
        // array is gone after the call, but the texts it points to are literals and remain.
        return std::array{"inlet", "outlet", "low", "high", "walls", "walls"}[side];
    };
    Model model;
    model.zones = {mesh.makeZone("Channel", {"body"})};
    model.boundaries = {{"Inlet", "Channel", "INLET", {"inlet"}},
                        {"Outlet", "Channel", "OUTLET", {"outlet"}},
                        {"Walls", "Channel", "WALL", {"walls"}},
                        {"Low", "Channel", sideType, {"low"}},
                        {"High", "Channel", sideType, {"high"}}};
    // The sides are joined by a shift along y instead of a rotation. `sideType` decides as what
    // kind of boundary they are written, so that the same channel serves as cascade and as closed
    // box.
    model.interfaces = {{"Sides", "Low", "High", Interface::Kind::translational}};
    ResultsWriter results(file, model);
    results.addTimestep({1});
    results.writeConstant(variables::velocity, 0, 1, {1, 1, 0});
    results.close();
}

// A ring around z with radii of 1 m and 2 m and cells of 0.2 m. A plate across the x axis slits it.
void writeSlitRing(const std::string& file, double thickness, const std::string& front, const std::string& back) {
    using namespace resultswriter;
    BlockMesh mesh;
    // At the middle radius of 1.5 m, 47 cells on a circumference of 9.42 m are 0.2 m long, as are
    // 5 cells on the 1 m between the radii.
    mesh.cells = {47, 5, 5};
    mesh.position = [&](double i, double j, double k) {
        // `low` is the angle at which a point of this radius lies `thickness / 2` above the x
        // axis. As it is larger for smaller radii, the two sides of the plate are flat and
        // parallel. The radius falls with j, which keeps i, j and k right-handed.
        const double radius = 2 - j, angle = 2 * M_PI * i, low = std::asin(thickness / 2 / radius);
        // Squeezes the full circle into what the plate leaves. An angle of 0 gives `low`, and 2 pi
        // gives low + 2 pi - 2 low, the same distance before the end. With a thickness of 0 both
        // ends meet on the x axis.
        const double inside = low + angle * (1 - low / M_PI);
        return Position{radius * std::cos(inside), radius * std::sin(inside), k};
    };
    mesh.surface = [](BlockMesh::Side side, int, int, int) {
        // The front is the side of the plate at y = thickness / 2, the back the one at -thickness
        // / 2. A flow towards -y meets the front first.
        return side == BlockMesh::iLow ? "front" : side == BlockMesh::iHigh ? "back" : "outside";
    };
    Model model;
    model.zones = {mesh.makeZone("Ring", {"body"})};
    model.boundaries = {{"Front", "Ring", front, {"front"}},
                        {"Back", "Ring", back, {"back"}},
                        {"Outside", "Ring", "OPENING", {"outside"}}};
    // Both types have to be INTERFACE for this, though the front alone is asked.
    if (front == "INTERFACE")
        model.interfaces = {{"Joint", "Front", "Back"}};
    ResultsWriter results(file, model);
    results.addTimestep({1});
    results.writeConstant(variables::velocity, 0, 1, {0, -1, 0});
    results.close();
}

// Two blocks of 1 m along x with a joint and a gap of 0.05 m between them, which metal fills below Y = 0.6 m.
void writeCoveredJoint(const std::string& file) {
    using namespace resultswriter;
    Model model;
    for (const std::string name : {"Front", "Back"}) {
        BlockMesh mesh;
        mesh.cells = {5, 5, 5};
        // The front block ends at x = 1 and the back one starts at 1.05, which leaves the gap. The
        // back block ends at 2.05.
        mesh.position = [&](double i, double j, double k) { return Position{i + (name == "Back" ? 1.05 : 0), j, k}; };
        mesh.surface = [&](BlockMesh::Side side, int, int j, int) {
            // The joint has to be tested before the start, because both lie on the low side of the
            // back block. Its faces are 0.2 m high, so those with j of 3 and 4 begin at y = 0.6
            // and belong to the joint, and the three below become the start.
            return name + (name == "Front" && side == BlockMesh::iHigh           ? " Joint"
                           : name == "Back" && side == BlockMesh::iLow && j >= 3 ? " Joint"
                           : side == BlockMesh::iLow                             ? " Start"
                                                                                 : " Outside");
        };
        model.zones.push_back(mesh.makeZone(name, {name}));
        model.boundaries.push_back({name + " Joint", name, "INTERFACE", {name + " Joint"}});
        // The start of the front block lets the flow in. The start of the back block is the metal
        // that covers part of the joint.
        model.boundaries.push_back({name + " Start", name, name == "Back" ? "WALL" : "INLET", {name + " Start"}});
        model.boundaries.push_back({name + " Outside", name, "OPENING", {name + " Outside"}});
    }
    model.interfaces = {{"Joint", "Front Joint", "Back Joint"}};
    ResultsWriter results(file, model);
    results.addTimestep({1});
    for (int zone = 0; zone < 2; ++zone)
        results.writeConstant(variables::velocity, zone, 1, {1, 0, 0});
    results.close();
}

// A room of 1 m before a duct that is 0.6 m wide. The joint has the whole side of the room.
void writeNarrowDuct(const std::string& file) {
    using namespace resultswriter;
    Model model;
    for (const std::string name : {"Room", "Duct"}) {
        const bool isRoom = name == "Room";
        BlockMesh mesh;
        // Three cells on 0.6 m are as wide as five on 1 m, so that the faces on both sides of the
        // joint match where the duct is.
        mesh.cells = {5, isRoom ? 5 : 3, 5};
        mesh.position = [=](double i, double j, double k) {
            // The duct takes y from 0.2 to 0.8. The strips of the room's side below and above
            // belong to the joint as well, but have nothing behind them.
            return isRoom ? Position{i, j, k} : Position{1 + i, 0.2 + 0.6 * j, k};
        };
        mesh.surface = [=](BlockMesh::Side side, int, int, int) {
            // The joint comes first, since it is also one of the two sides in i that would
            // otherwise be an end.
            return name + (side == (isRoom ? BlockMesh::iHigh : BlockMesh::iLow) ? " Joint"
                           : side == BlockMesh::iLow || side == BlockMesh::iHigh ? " End"
                                                                                 : " Walls");
        };
        model.zones.push_back(mesh.makeZone(name, {name}));
        for (const auto& [part, type] : {std::pair{" Joint", "INTERFACE"}, {" End", "OPENING"}, {" Walls", "WALL"}})
            model.boundaries.push_back({name + part, name, type, {name + part}});
    }
    model.interfaces = {{"Joint", "Room Joint", "Duct Joint"}};
    ResultsWriter results(file, model);
    results.addTimestep({1});
    for (int zone = 0; zone < 2; ++zone)
        results.writeConstant(variables::velocity, zone, 1, {1, 0, 0});
    results.close();
}

// A round zone in another one, with a radius of 1 m between them. As their flat faces differ, a gap of up to 0.03 m
// lies there. The flow turns, and moves outwards by a part of that.
void writeRoundZone(const std::string& file, bool isListed, double outwards, double upwards = 0) {
    using namespace cgnsNodes;
    // Makes a ring between the radius `inside` and twice of it. Around the axis, the last nodes
    // lie on the first ones and close it.
    const auto ring = [&](const char* name, const char* neighbour, double inside, int cellsAround) {
        constexpr int ni = 6, nk = 4;
        // The joint is at a radius of 1 m: on the last node in i for the inner ring, which reaches
        // from 0.5 m to 1 m, and on the first one for the outer ring. CGNS counts nodes from 1.
        const int nj = cellsAround + 1, joint = inside < 1 ? ni : 1;
        std::array<Reals, 3> places, flow;
        for (int v = 0; v < ni * nj * nk; ++v) {
            // CGNS stores i fastest, then j, then k, so v splits into v % ni, v / ni % nj and v /
            // ni / nj. For ni = 6, the last node in i has a radius of inside * (1 + 5 / 5).
            const double radius = inside * (1 + double(v % ni) / (ni - 1)),
                         angle = 2 * M_PI * (v / ni % nj) / cellsAround;
            const double x = radius * std::cos(angle), y = radius * std::sin(angle), z = 0.2 * (v / ni / nj);
            for (size_t axis = 0; axis < 3; ++axis) {
                places[axis].push_back(std::array{x, y, z}[axis]);
                // The fluid turns at 1 rad/s, which gives a speed equal to the radius, and moves
                // outwards at `outwards` times the radius. Both grow alike, so a line keeps its
                // slope to the radius and is a spiral.
                flow[axis].push_back(std::array{outwards * x - y, outwards * y + x, upwards}[axis]);
            }
        }
        // The nine sizes are the nodes, the cells and the boundary nodes along i, j and k, with
        // zeros for the last three.
        Node made = with(
            zone(name, {ni, nj, nk, ni - 1, nj - 1, nk - 1, 0, 0, 0},
                 {array("CoordinateX", places[0]), array("CoordinateY", places[1]), array("CoordinateZ", places[2])}),
            {solution("Values", {location("Vertex"), array("VelocityX", flow[0]), array("VelocityY", flow[1]),
                                 array("VelocityZ", flow[2])})});
        // Without this node the file does not tell that the rings touch, and only their places
        // show it.
        if (isListed)
            made.children.push_back({"Joints",
                                     "ZoneGridConnectivity_t",
                                     {},
                                     {{"Joint",
                                       "GridConnectivity_t",
                                       neighbour,
                                       {{"GridConnectivityType", "GridConnectivityType_t", "Abutting"},
                                        {"PointRange", "IndexRange_t", Ints{joint, 1, 1, joint, nj, nk}}}}}});
        return made;
    };
    // The middle of an inner face, at 15 degrees from its nodes, has a radius of cos 15° = 0.966
    // m. There the outer ring has cos 5° = 0.996 m, which makes the gap of 0.03 m. At the shared
    // nodes both have 1 m, so the gap closes there 12 times around.
    writeFile(file, {base("Base", 3, {ring("Inside", "Outside", 0.5, 12), ring("Outside", "Inside", 1, 36)})});
}

// A block that is one metre long, with an inlet at its start.
void writeBlock(const std::string& file, const std::array<int, 3>& cells, const resultswriter::Position& size,
                bool isSheet = false) {
    using namespace resultswriter;
    // The fractions along i, j and k are scaled by the size, so a cell measures size[n] / cells[n]
    // along axis n. The tests that use this block trace a variable of their own instead of the
    // velocity written here.
    BlockMesh mesh;
    mesh.cells = cells;
    mesh.position = [&](double i, double j, double k) { return Position{i * size[0], j * size[1], k * size[2]}; };
    mesh.surface = [](BlockMesh::Side side, int, int, int) { return side == BlockMesh::iLow ? "inlet" : "outside"; };
    Model model;
    model.zones = {mesh.makeZone("Block", {"body"})};
    model.boundaries = {{"Inlet", "Block", "INLET", {"inlet"}}, {"Outside", "Block", "OPENING", {"outside"}}};
    ResultsWriter results(file, model);
    // Marks the file as two-dimensional. The mesh stays one cell thick.
    if (isSheet)
        results.setSetting("Two Dimensional", "true");
    results.addTimestep({1});
    results.writeConstant(variables::velocity, 0, 1, {1, 0, 0});
    results.close();
}

} // namespace

TEST_F(Streamlines, CrossPeriodicBoundariesAsFarAsAllowed) {
    loadSwirl();
    // The line takes 0.1 s for 1 m in z and turns by 100 rad/s * 0.1 s = 10 rad, or 573 degrees.
    // After the first 15 degrees, 558 are left, which makes 19 crossings and 20 pieces. At a speed
    // of hypot(150, 10) = 150.33 m/s its length is 15.033 m.
    EXPECT_EQ(measure().pieces, 20);
    EXPECT_NEAR(measure().length, 15.033, 0.03);
    EXPECT_LT(measure().longestSegment, 0.1);
    expectRange("Z", 0, 1, 1e-5);
    expectRange("Time on Lines", 0, 0.1, 1e-5);

    // The argument closes the quotation mark itself: "Periods' is 3" becomes "'Streamline Maximum
    // Periods' is 3".
    const auto tellLimit = [](const std::string& limit) {
        return "Lines: 1 of 1 lines end in the middle of the flow, because 'Streamline Maximum " + limit +
               ". Raise it to follow them farther.";
    };
    // 15 degrees at 100 rad/s take 0.00262 s.
    const double halfPassage = M_PI / 12 / 100; // the time for it
    // Three periods allow three crossings and so four pieces. The first has half a passage and the
    // others two halves, which makes 2 * 4 - 1 = 7 halves or 0.0183 s.
    for (const auto& [limit, pieces] : {std::pair{"Streamline Maximum Periods = 3", 4},
                                        {"Streamline Maximum Periods = 0", 1},
                                        {"Streamline Maximum Periods = -1; Cross Periodics = Off", 1}}) {
        // Warnings add up, so those of the last round would be taken for new ones.
        warnings.clear();
        set(limit);
        EXPECT_EQ(measure().pieces, pieces) << limit;
        // A line that may not cross at all ends at the side as at a boundary, without a warning.
        // Only a line that has used up its periods is reported.
        EXPECT_EQ(warnings, pieces == 1 ? Names() : Names{tellLimit("Periods' is 3")}) << limit;
        expectRange("Time on Lines", 0, (2 * pieces - 1) * halfPassage, 2e-5);
        // The global range has to follow the shorter lines instead of keeping the 0.1 s from
        // before.
        EXPECT_LT(object().getVariableRangeForType("Global", "Time on Lines", {}, {}).second, 0.02);
    }
    set("Cross Periodics = On");
    // The limit is still -1 from the last round above, so the lines may cross as often as they
    // like. They must take the same time whether the next passage is a copy that exists or the
    // same one once more.
    for (const char* instances : {"12", "1"}) { // all around, each copy touches the next
        run("DATA READER:\n  CASE: Case swirl\n    DOMAIN: Passage\n      Number of Data Instances = " +
            std::string(instances) + "\n    END\n  END\nEND\n");
        expectRange("Time on Lines", 0, 0.1, 1e-5);
    }
    set("Streamline Maximum Time = 0.0537 [s]"); // within a step
    // The last step is cut so that the line ends at this very time, not at the end of the step.
    expectRange("Time on Lines", 0, 0.0537, 1e-5);
    warnings.clear();
    set("Streamline Maximum Segments = 3");
    EXPECT_EQ(warnings, Names{tellLimit("Segments' is 3")});
    // Three segments with two vertices each.
    EXPECT_EQ(object().getGeometry()[0]->getLines().size(), 6u);
}

// The boundaries of both cases have the same names.
TEST_F(Streamlines, CrossThePeriodicSidesOfTheirOwnCase) {
    // The narrow channel has periodic boundaries and the wide one an interface, so both ways to
    // describe repeating sides are followed. A side looked up by its name alone could be that of
    // the other case.
    writeCascade(folder + "narrow.res", 0.25, "PERIODIC");
    writeCascade(folder + "wide.res", 0.4, "INTERFACE");
    run("> load filename=" + folder + "narrow.res\n> load filename=" + folder + "wide.res, multifile=append\n");
    run("POINT: Seed\n  Option = XYZ\n  Point = 0 [m], 0.1 [m], 0.4 [m]\nEND\n");
    set("Location List = Seed; Streamline Solver Type = RungeKutta4");
    // The seed at y = 0.1 lies in both channels, and each line ends 1 m farther in y. The narrow
    // one crosses its side at 0.25, 0.5, 0.75 and 1, which gives 5 pieces, the wide one at 0.4 and
    // 0.8, which gives 3.
    EXPECT_EQ(measure().pieces, 5 + 3);
    EXPECT_NEAR(measure().length, 2 * std::sqrt(2), 1e-4);
    expectRange("Time on Lines", 0, 1, 1e-4);
    set("Location List = Inlet; Number of Samples = 6");
    // The samples are counted for each case, not shared between them.
    EXPECT_EQ(countLines(), 6 + 6);
}

// The second line leaves the front where the narrower rear has no passage.
TEST_F(Streamlines, GoOnInASectorOfAnotherPitch) {
    for (const bool isFlat : {false, true}) {
        writeTwoPitches(folder + "rows.res", isFlat, false);
        run("> load filename=" + folder + "rows.res\n");
        for (const double angle : {0.1, 0.4}) {
            SCOPED_TRACE((isFlat ? "flat, " : "round, ") + std::to_string(angle));
            // The same number is a place along y in the flat case and an angle at a radius of 1.5
            // m in the round one.
            const double x = isFlat ? 1.5 : 1.5 * std::cos(angle), y = isFlat ? angle : 1.5 * std::sin(angle);
            run("POINT: Seed\n  Point = " + std::to_string(x) + ", " + std::to_string(y) + ", 0.1\nEND\n");
            set("Location List = Seed; Cross Periodics = On");
            // The flow moves at 1 m/s along Z, so that 1.9 m take 1.9 s with either seed.
            expectRange("Z", 0.1, 2, 1e-4);
            expectRange("Time on Lines", 0, 1.9, 1e-4);
            set("Cross Periodics = Off");
            // Without crossing, the line at 0.1 still meets the rear, while the one at 0.4 has to
            // end at Z = 1, where the rear begins. To go on there, it has to be moved by a pitch
            // first.
            expectRange("Z", 0.1, angle < 0.2 ? 2 : 1, 1e-4);
        }
    }
}

// In the stationary frame the flow winds through the copies of the passage, as far as there are any.
TEST_F(Streamlines, RunOnIntoTheCopiesOfABladeRow) {
    load("rows.res", resultswriter::writeBladeRowAnnulus, "", 20000);
    run("POINT: Seed\n  Option = XYZ\n  Point = 1.448889 [m], 0.388229 [m], 0.1 [m]\nEND\n");
    set("Location List = Seed; Variable = Velocity in Stn Frame; Domain List = Rotor");
    // From the middle of the passage to its side are 15 degrees, or 0.39 m at a radius of 1.5 m.
    EXPECT_NEAR(measure().length, 1.5 * M_PI / 12, 0.01);
    run("DATA READER:\n  CASE: Case rows\n    DOMAIN: Rotor\n      Number of Data Instances = 3\n    END\n  "
        "END\nEND\n");
    // Three copies let the line go 15 + 30 + 30 = 75 degrees, five times as far. It starts at 15
    // degrees and thus ends at 90, where Y equals the radius of 1.5 m.
    EXPECT_NEAR(measure().length, 5 * 1.5 * M_PI / 12, 0.02);
    expectRange("Y", 0.388, 1.5, 0.01);
}

// The fluid turns about z at 100 rad/s, of which the part along the line twists a ribbon.
TEST_F(Streamlines, TwistRibbonsWithTheFluid) {
    loadSwirl();
    set("Cross Periodics = Off");
    auto& line = dynamic_cast<StreamGeometry&>(*object().getGeometry()[0]);
    const float degrees = line.getVariable("Vorticity Angle on Lines - internal")->getSum();
    // The variable holds the turn of single steps, so its sum is that of the whole line. The fluid
    // turns by 15 degrees on the way to the side. The line rises by 10 m/s and runs around at 150
    // m/s, so the share along it is 10 / 150.3, about 1 degree.
    EXPECT_NEAR(degrees, 15 * 10 / std::hypot(150, 10), 0.01);
    // Has to run before `getDirections`. Even with a start direction of zero length, the results
    // must have unit length.
    StreamGeometry::findDirections({&line}, {0, 0, 0});
    const TripletYOLVector& directions = line.getDirections()->getTripletValues();
    for (const Triplet& direction : directions)
        EXPECT_NEAR(direction.length(), 1, 1e-5);
    EXPECT_GT(directions[directions.size() - 1].x(), directions[0].x() + 0.005); // from z towards the outside
}

// A ribbon is the same one in the next domain.
TEST_F(Streamlines, TwistOnThroughAllDomains) {
    load("half.res", resultswriter::writeHalfDuct, "", 1000);
    // The seed lies on the axis of the screw at Y = Z = 0.4 m, so the line is straight while the
    // fluid around it turns at 1 rad/s and moves on at 1 m/s.
    run("POINT: Seed\n  Option = XYZ\n  Point = 0.1 [m], 0.4 [m], 0.4 [m]\nEND\n"
        "USER VECTOR VARIABLE: Screw\n  X Expression = 1 [m s^-1]\n  Y Expression = -(Z - 0.4 [m]) * 1 [s^-1]\n"
        "  Z Expression = (Y - 0.4 [m]) * 1 [s^-1]\nEND\n");
    set("Location List = Seed; Variable = Screw");
    std::vector<StreamGeometry*> domains;
    for (Geometry* geometry : object().getGeometry())
        domains.push_back(dynamic_cast<StreamGeometry*>(geometry));
    // The checks below would pass without lines, or with those of one domain alone.
    ASSERT_EQ(domains.size(), 2u);
    // Gets both domains at once, so that the second can take up the direction with which the first
    // ends. Started anew, the ribbon would point along z again behind the interface.
    StreamGeometry::findDirections(domains, {0, 0, 1});
    for (const StreamGeometry* lines : domains)
        for (size_t i = 0; i < lines->getVertices().size(); ++i) {
            const double angle = lines->getVertices()[i].x() - 0.1; // 1 rad in each m
            // The ribbon starts along z and turns about x, so z of its direction is the cosine of
            // the angle. At X = 2 that is cos 1.9 = -0.32.
            EXPECT_NEAR(lines->getDirections()->getTripletValues()[i].z(), std::cos(angle), 0.1) << angle;
        }
}

TEST_F(Streamlines, PassUnmatchedInterfacesAndLeaveSolidsOut) {
    load("exchanger.res", resultswriter::writeExchanger, "", 2000);
    set("Location List = Inlet; Variable = Water.Velocity; Number of Samples = 16");
    EXPECT_EQ(value(path, "Streamline Totals"), "/DATA READER/CASE:Case exchanger/DOMAIN:Outlet Box,16");
    EXPECT_NEAR(measure().length, 16 * 150, 0.01);
    expectRange("Time on Lines", 0, 0.15, 1e-6);
    expectRange("Temperature", 300, 315, 1e-3);

    run("PLANE: Cut\n  Option = XY Plane\n  Z = 5 [mm]\nEND\n"); // through fluids and the wall
    set("Streamline Type = Surface Streamline; Location List = Cut");
    // The cut also passes through the wall, which must not appear among the domains.
    EXPECT_EQ(object().getDomainList().size(), 2u);
    expectRange("Time on Lines", 0, 0.15, 1e-3); // through both domains
    EXPECT_NEAR(object().getVariableRangeForType("Global", "Time on Lines", {}, {}).second, 0.15, 1e-3);

    // The next `set` begins with a new object, without the surface type and the variable of the
    // exchanger.
    run("> delete " + path + "\n");
    load("half.res", resultswriter::writeHalfDuct, "", 1000);
    // Five samples are 0.45 m apart and put one at X = 1. Six are 0.36 m apart, with 0.82 and 1.18
    // next to the interface.
    for (const char* samples : {"5", "6"}) { // one at the interface, or one on each side of it
        run("LINE: Across\n  Point 1 = 0.1 [m], 0.5 [m], 0.5 [m]\n  Point 2 = 1.9 [m], 0.5 [m], 0.5 [m]\n"
            "  Line Samples = " +
            std::string(samples) + "\nEND\n");
        set("Location List = Across; Number of Samples = 1");
        expectRange("X", 1, 2, 1e-5);
    }
}

// Wherever a line starts, its turned surface begins upstream.
TEST_F(Streamlines, RunWithTheFlowWhenTheyAreTurned) {
    load("half.res", resultswriter::writeHalfDuct, "", 1000);
    // Traces a line, turns it about an axis along x and gives the area of the surface and its
    // projection on x. The projection has a sign, so it also tells which way the surface faces,
    // which depends on the order of the points on the line.
    const auto turn = [this](const std::string& seed, const std::string& direction) {
        run("POINT: Seed\n  Point = " + seed +
            ", 0.6\nEND\nSTREAMLINE: Flow\n  Location List = Seed\n  Streamline Direction = " + direction +
            "\nEND\nSURFACE OF REVOLUTION: Turned\n  Option = From Line\n  Location List = Flow\n"
            "  Rotation Axis Type = Rotation Axis\n  Rotation Axis From = 0, 0.25, 0.5\n"
            "  Rotation Axis To = 1, 0.25, 0.5\n  Ending Radial Shift = 0.1\nEND\n");
        return std::pair(evaluate("area()@Turned"), evaluate("areaInt_x(1)@Turned"));
    };
    const auto [area, across] = turn("1.7, 0.25", "Forward and Backward");
    // The lowest Y is read from the first line before `turn` replaces it. With X = 0 it gives the
    // start of the same line at the inlet.
    const auto [fromInlet, acrossFromInlet] = turn("0, " + std::to_string(evaluate("minVal(Y)@Flow")), "Forward");
    EXPECT_NEAR(area, fromInlet, 0.01 * fromInlet);
    EXPECT_NEAR(across, acrossFromInlet, 0.002);
    // Two projections close to 0 would agree whichever way the surfaces face.
    EXPECT_GT(std::abs(across), 0.03);
}

TEST_F(Streamlines, StartInTheFlowWhereItMeetsASolid) {
    load("exchanger.res", resultswriter::writeExchanger, "", 2000);
    run("POINT CLOUD: Cloud\n  Location List = Wall Side\n  Locator Sampling Method = Vertex\nEND\n"
        "PLANE: Inside\n  Option = ZX Plane\n  Y = 22 [mm]\nEND\n");
    // Gives 0 for a place where no line starts, without measuring.
    const auto getLength = [&](const char* location) {
        set(std::string("Variable = Water.Velocity; Locator Sampling Method = Vertex; Location List = ") + location);
        return countLines() > 0 ? measure().length : 0;
    };
    const double length = getLength("Tube Side");
    EXPECT_GT(length, 100);
    // The side of the wall and the free points taken from it must lead to the same lines as the
    // side of the tube, although the wall itself has no flow.
    for (const char* side : {"Wall Side", "Cloud"})
        EXPECT_NEAR(getLength(side), length, 1e-3 * length) << side;
    // This plane finds no fluid, so not even a line without length may be counted.
    EXPECT_EQ(getLength("Inside"), 0);
}

// Cells that are thin along the flow have much volume, which must not make the steps long.
TEST_F(Streamlines, SeeJetsThatAreNarrowerThanTheirCellsAreWide) {
    const struct {
        std::array<int, 3> cells;
        resultswriter::Position size;
        bool isSheet;
        // The offset follows from the nodes, between which the flow is linear. Cells of 0.01 m
        // have 7 layers of nodes within 0.035 m of X = 0.5, each of which counts for 0.01 m, so at
        // 1 m/s along x the jet moves a line by 7 * 0.01 * 3 = 0.21 m. The single layer gives 0.01
        // * 20 = 0.2 m, and the fast jet 7 * 0.001 * 500 = 3.5 m.
        double halfWidth, speed, offset; // of the jet at X = 0.5; along Y behind it
    } cases[] = {
        {{100, 4, 4}, {1, 4, 4}, false, 0.035, 3, 0.21},      // 7 layers
        {{100, 4, 4}, {1, 4, 4}, false, 0.005, 20, 0.2},      // a single one
        {{1000, 4, 1}, {1, 40, 10}, false, 0.0035, 500, 3.5}, // a fast one in a room where the air is still
        {{100, 100, 1}, {1, 1, 1}, true, 0.035, 3, 0.21},
    };
    for (const auto& jet : cases) {
        writeBlock(folder + "block.res", jet.cells, jet.size, jet.isSheet);
        run("> load filename=" + folder + "block.res\n");
        // The speed along x is the same everywhere, so the seed gives no hint of the jet. A step
        // that is chosen by the flow at its start can leap over it, and Y would then stay too low.
        run("USER VECTOR VARIABLE: Flow\n  X Expression = 1 [m s^-1]\n  Y Expression = if(abs(X - 0.5 [m]) < " +
            std::to_string(jet.halfWidth) + " [m], " + std::to_string(jet.speed) +
            " [m s^-1], 0 [m s^-1])\n  Z Expression = 0 [m s^-1]\nEND\nPOINT: Seed\n  Point = 0.003, 0.1, 0.4\nEND\n");
        for (const char* solver : {"Euler", "RungeKutta2", "RungeKutta4"}) {
            set(std::string("Location List = Seed; Variable = Flow; Streamline Solver Type = ") + solver);
            SCOPED_TRACE(std::string(solver) + " at " + std::to_string(jet.speed));
            expectRange("X", 0.003, 1, 1e-5);
            expectRange("Y", 0.1, 0.1 + jet.offset, 0.01 * jet.offset);
        }
    }
}

// The flow leaves their layers at a small angle, and they are a thousand times as long as thick.
TEST_F(Streamlines, TakeLongStepsAlongFlatCells) {
    // A cell is 0.1 m long and 0.0001 m thick. On its 0.99 m the line rises by 0.00198 m and so
    // passes about 20 layers.
    writeBlock(folder + "block.res", {10, 100, 10}, {1, 0.01, 1});
    run("> load filename=" + folder +
        "block.res\nPOINT: Seed\n  Point = 0.01, 0.002, 0.4\nEND\n"
        "USER VECTOR VARIABLE: Flow\n  X Expression = 1 [m s^-1]\n  Y Expression = 0.002 [m s^-1]\n"
        "  Z Expression = 0 [m s^-1]\nEND\n");
    set("Location List = Seed; Variable = Flow");
    EXPECT_NEAR(measure().length, 0.99, 1e-4);
    // A step that is bound to the thickness of the cells would be hundreds of times shorter than
    // this.
    EXPECT_GT(measure().longestSegment, 0.019);
}

// Steps may be longer than a fence is thick, as at cells of some metres, and end on it.
TEST(StreamWalls, StandBetweenTheTwoSidesOfAFence) {
    struct Way {
        TripletD from, to;
        bool isBlocked;
    };
    // Without thickness, both sides lie in one plane and the top has no area.
    for (const float thickness : {0.f, 0.05f}) {
        Geometry fence; // across x, 2 m wide and high
        // Vertices 0 to 3 are the side at x = 0 and 4 to 7 the one at `thickness`, in the same
        // order, so that n and n + 4 face each other.
        for (const float x : {0.f, thickness})
            for (const auto& [y, z] : {std::pair{0.f, 0.f}, {2.f, 0.f}, {2.f, 2.f}, {0.f, 2.f}})
                fence.getVertices().push_back({x, y, z});
        // The second side lists its vertices backwards, so the two sides face away from each
        // other. The remaining edges stay open.
        fence.addFaceSet("QUAD", ShapeType::Quadrilateral, 0)
            ->adopt({0, 1, 2, 3, 7, 6, 5, 4, 3, 2, 6, 7}, 4, 0, 8, "fence"); // both sides and the top
        const StreamWalls walls({&fence});
        const bool isSheet = thickness == 0;
        const double back = thickness, rounding = 1e-6;
        // A way that ends on the back is blocked, since the next one would start beyond the fence.
        // One that ends on the front of a thick fence is not, because the next one from there is.
        // A sheet has front and back in one place, so there the first rule holds, and a way that
        // starts on it is free.
        const Way ways[] = {
            {{-1, 0.5, 0.7}, {1, 0.6, 0.8}, true},
            {{1, 0.5, 0.7}, {-0.01, 0.6, 0.8}, true},
            {{-1, 1, 1}, {back, 1, 1}, true}, // it would go on from there
            {{-1, 1, 1}, {back - rounding, 1, 1}, true},
            {{-1, 1, 1}, {0, 1, 1}, isSheet}, // on its front
            {{-1, 1, 1}, {rounding, 1, 1}, isSheet},
            {{0, 1, 1}, {1, 1, 1}, !isSheet}, // from there
            {{-rounding, 1, 1}, {1, 1, 1}, !isSheet},
            {{rounding, 1, 1}, {1, 1, 1}, !isSheet},
            {{rounding, 1, 1}, {-1, 1, 1}, false},
            {{back, 0.5, 0.5}, {1, 0.5, 0.5}, false},
            {{-1, 0.5, 1.9}, {1, 0.5, 2.2}, false},
            {{-0.02, 0.5, 1.97}, {0.03, 0.5, 2.02}, isSheet}, // cuts off a corner, if there is one
            {{-0.02, 0.5, 1.94}, {0.06, 0.5, 2.02}, true},    // too much of it
            {{-1, 0.5, 0.5}, {-0.1, 0.5, 0.5}, false},
            {{0, 0.1, 0.1}, {0, 1.9, 1.9}, false}, // runs along it
            {{rounding, 0.1, 0.1}, {-rounding, 1.9, 1.9}, false},
        };
        // The 0.02 lies between the two corner cases. The first way passes x = 0 at z = 1.99 and
        // cuts 0.01 off the thick fence, which is let through. The second passes it at 1.96 and
        // cuts off 0.04, which is blocked.
        for (size_t i = 0; i < std::size(ways); ++i)
            EXPECT_EQ(walls.areBetween(ways[i].from, ways[i].to, 0.02), ways[i].isBlocked)
                << "way " << i << ", " << thickness << " m thick";
    }
}

// Wherever their steps end before it, and also backward in time.
TEST_F(Streamlines, EndAtPlatesOfEveryThickness) {
    struct Plate {
        double thickness; // in cells
        std::string front, back;
        bool isPassed;
    };
    // The thickness goes from a plain sheet to most of a cell, as a step can end before, within or
    // behind the plate. A plate with a wall on one side alone still stops the flow, whichever side
    // that is. Joined sides without a gap let it pass.
    const Plate plates[] = {
        {0, "WALL", "WALL", false},     {0.004, "WALL", "WALL", false},      {0.1, "WALL", "WALL", false},
        {0.4, "WALL", "WALL", false},   {0.8, "WALL", "WALL", false},        {0.1, "WALL", "INLET", false},
        {0.1, "OUTLET", "WALL", false}, {0, "INTERFACE", "INTERFACE", true},
    };
    for (const Plate& plate : plates) {
        // A cell has 0.2 m, so the thickest plate has 0.16 m. Its front at 0.08 m is still below
        // the lowest seed at 0.1 m.
        const double thickness = plate.thickness * 0.2;
        writeSlitRing(folder + "ring.res", thickness, plate.front, plate.back);
        run("> load filename=" + folder + "ring.res\n");
        // The 40 seeds are 0.015 m apart, so that the steps end at many different distances before
        // the plate.
        run("LINE: Seeds\n  Point 1 = 1.5, 0.1, 0.45\n  Point 2 = 1.5, 0.7, 0.45\n  Line Samples = 40\nEND\n");
        for (const char* direction : {"Forward", "Backward"}) {
            SCOPED_TRACE(std::to_string(plate.thickness) + ' ' + plate.front + ' ' + plate.back + ' ' + direction);
            // The flow is turned round together with the direction, so both rounds must give the
            // same path downwards.
            run(std::string("USER VECTOR VARIABLE: Flow\n  X Expression = 0 [m s^-1]\n  Y Expression = ") +
                (direction == std::string("Forward") ? "-1" : "1") + " [m s^-1]\n  Z Expression = 0 [m s^-1]\nEND\n");
            set(std::string("Location List = Seeds; Variable = Flow; Locator Sampling Method = Vertex;"
                            "Number of Samples = 40; Streamline Direction = ") +
                direction);
            // Shows that no seed was lost. A missing line would not be noticed in the range.
            EXPECT_EQ(countLines(), 40);
            // A line that passes leaves the ring at its outer radius: at x = 1.5 that is y =
            // -sqrt(4 - 2.25) = -1.32. At this x it stays clear of the inner radius of 1 m.
            expectRange("Y", plate.isPassed ? -std::sqrt(4 - 1.5 * 1.5) : thickness / 2, 0.7, 0.01);
        }
    }
}

TEST_F(Streamlines, PassAGapInAJointButNotTheMetalBehindIt) {
    writeCoveredJoint(folder + "joint.res");
    run("> load filename=" + folder + "joint.res\n");
    // The lower two lines meet the metal, which reaches up to 0.6, and end at the joint of the
    // front block. The upper two cross the gap and run to the end at 2.05.
    for (const auto& [y, end] : {std::pair{"0.1", 1.}, {"0.5", 1.}, {"0.7", 2.05}, {"0.9", 2.05}}) {
        run(std::string("POINT: Seed\n  Point = 0.1, ") + y + ", 0.45\nEND\n");
        set("Location List = Seed");
        expectRange("X", 0.1, end, 1e-5);
    }
}

// Also where they start in the gap, or hardly leave the joint on their way round.
TEST_F(Streamlines, GoOnThroughTheGapOfARoundJoint) {
    for (const bool isListed : {true, false})
        for (const double outwards : {0.01, 0.1, 1.}) {
            SCOPED_TRACE(std::to_string(isListed) + ' ' + std::to_string(outwards));
            writeRoundZone(folder + "round.cgns", isListed, outwards);
            // The file has the same name in every round, so it has to be read again even if it is
            // loaded already.
            run("> load filename=" + folder + "round.cgns, force_reload=true\n");
            // Inside the inner ring, in the gap and in the outer ring. At the three angles the gap
            // begins at 0.966 to 0.970 m and ends at 0.996 m or more, so 0.98 m lies in it.
            for (const double radius : {0.9, 0.98, 1.1})
                for (const double degrees : {15., 100., 200.}) {
                    const double angle = degrees * M_PI / 180;
                    run("POINT: Seed\n  Point = " + std::to_string(radius * std::cos(angle)) + ", " +
                        std::to_string(radius * std::sin(angle)) + ", 0.27\nEND\n");
                    set("Location List = Seed; Variable = Velocity; Streamline Direction = Forward and Backward");
                    // Both directions together lead from a radius of 0.5 m to 2 m. For each metre
                    // outwards, a line moves 1 / outwards metres around, so its length does not
                    // depend on the seed: 150 m for 0.01, but 2.1 m for 1.
                    EXPECT_NEAR(measure().length / (1.5 * std::hypot(1, 1 / outwards)), 1, 0.03)
                        << radius << " m, " << degrees << " degrees";
                }
        }
}

// Where the mesh ends, the gap does, too, but for half of its width.
TEST_F(Streamlines, LeaveTheGapOfARoundJointAtItsEnd) {
    for (const bool isListed : {true, false}) {
        // Nothing moves outwards here. The lines circle at a fixed radius and rise by 0.1 m/s.
        writeRoundZone(folder + "round.cgns", isListed, 0, 0.1);
        run("> load filename=" + folder + "round.cgns, force_reload=true\n");
        // The radii are 0.980, 0.975 and 0.990 m, between the 0.966 m where the gap is widest and
        // the 0.996 m where the outer ring begins. A circle of such a radius goes in and out of
        // the gap at the inner faces.
        for (const char* place : {"0.9466, 0.2536", "0.97, 0.1", "0.1, 0.985"}) {
            run("POINT: Seed\n  Point = " + std::string(place) + ", 0.27\nEND\n");
            set("Location List = Seed; Variable = Velocity");
            EXPECT_NEAR(range("Z").second, 0.6, 0.015) << place;
            // From 0.27 m to the end of the mesh at 0.6 m are 0.33 m, which take 3.3 s. A line
            // that ended in the gap would have less.
            EXPECT_NEAR(range("Time on Lines").second, 3.3, 0.15) << place;
        }
    }
}

TEST_F(Streamlines, EndBesideADuctThatIsNarrowerThanItsJoint) {
    writeNarrowDuct(folder + "duct.res");
    run("> load filename=" + folder + "duct.res\n");
    // The duct is open from 0.2 to 0.8. Beside it the lines have to end at the joint, though the
    // room's interface covers that place.
    for (const auto& [y, end] : {std::pair{"0.1", 1.}, {"0.15", 1.}, {"0.25", 2.}, {"0.5", 2.}, {"0.85", 1.}}) {
        run(std::string("POINT: Seed\n  Point = 0.1, ") + y + ", 0.45\nEND\n");
        set("Location List = Seed");
        expectRange("X", 0.1, end, 1e-5);
    }
}

// The cut misses a node on the joint by a rounding error, so that it has two vertices there.
TEST_F(Streamlines, PassNodesOnAJointOverACut) {
    load("half.res", resultswriter::writeHalfDuct, "", 1000);
    run("PLANE: Cut\n  Option = Point and Normal\n  Point = 1, 0.5, 0.5\n  Normal = 1, 0.5, 0.3\nEND\n");
    set("Streamline Type = Surface Streamline; Location List = Cut; Seed Point Type = Face Centers");
    // The sum over the whole cut shows if a line stops at one of these nodes, since each such end
    // makes it smaller.
    EXPECT_NEAR(measure().length, 49.787, 0.01); // all run up to the wall
}

TEST_F(Streamlines, LeaveAnEdgeWhereManyBlocksMeet) {
    // `load` passes a size and expects a text back. This writer has no use for either.
    load("blocks.res", [](const std::string& file, int64_t) {
        writeFourBlocks(file);
        return std::string();
    });
    run("POINT: Edge\n  Point = 0, 0, 0.4\nEND\n");
    set("Location List = Edge; Streamline Direction = Forward and Backward");
    // From (-1, -0.5) to (1, 0.5), which is sqrt(4 + 1). A line that knew interfaces alone would
    // stop at the edge.
    EXPECT_NEAR(measure().length, std::sqrt(5), 1e-3);

    // Folded, so that the surface is straighter towards the block across the edge than towards that behind a side.
    run("USER SCALAR VARIABLE: Height\n  Expression = Z - X * abs(Y) * 1 [m^-1]\nEND\n"
        "ISOSURFACE: Cut\n  Variable = Height\n  Value = 0.4 [m]\nEND\n");
    // The directions from 5 to 355 degrees lead into each of the four blocks, the diagonals such
    // as 45 degrees included. None runs exactly along a joint.
    for (int degrees = 5; degrees < 360; degrees += 10) {
        const double angle = degrees * M_PI / 180, x = std::cos(angle), y = std::sin(angle);
        run("USER VECTOR VARIABLE: Flow\n  X Expression = " + std::to_string(x) +
            " [m s^-1]\n  Y Expression = " + std::to_string(y) + " [m s^-1]\n  Z Expression = 0 [m s^-1]\nEND\n");
        set("Streamline Type = Surface Streamline; Location List = Cut; Seed Point Type = Locations;"
            "Seed Location List = Edge; Surface Streamline Direction = Forward and Backward; Variable = Flow");
        // The two halves have about 1 m or more each, so a line that ends at the edge on one of
        // its ways falls short of this.
        EXPECT_GT(measure().length, 1.9) << degrees;
    }
}

// They begin in the joint and stay close to it, so that they cross its warped faces to and fro. Where the blocks' cells
// differ, there are gaps between them.
TEST_F(Streamlines, RunAlongATwistedJointAsThroughOneBlock) {
    // Set by the first round, with a single block, so this has to stay the first of the list.
    double expected = 0;
    for (const std::vector<int>& layers : {std::vector{6}, {6, 6}, {6, 9}}) {
        writeTwistedDuct(folder + "twisted.res", layers);
        run("> load filename=" + folder + "twisted.res\n");
        // The seeds lie on the axis, which is part of the joint when there are two layers.
        run("USER VECTOR VARIABLE: Flow\n  X Expression = 2 [m s^-1] + Y * 1 [s^-1]\n"
            "  Y Expression = 0.2 [m s^-1] * sin(X * 3 [m^-1]) - Z * 0.3 [s^-1]\n  Z Expression = Y * 0.3 [s^-1]\nEND\n"
            "LINE: Seeds\n  Point 1 = 0.05, 0, 0\n  Point 2 = 1.95, 0, 0\n  Line Samples = 39\nEND\n");
        set("Location List = Seeds; Variable = Flow; Locator Sampling Method = Vertex; Number of Samples = 39;"
            "Streamline Direction = Forward and Backward");
        const double length = measure().length;
        if (layers.size() == 1)
            expected = length;
        // Each line has to go through the 2 m of the duct, whether it starts near its beginning or
        // its end.
        EXPECT_GT(length, 39 * 2);
        EXPECT_NEAR(length, expected, 0.001 * expected) << layers.back();
    }
}

TEST_F(Streamlines, RunThroughEveryShapeAlikeOnAnyNumberOfCores) {
    load("duct.res", resultswriter::writeDuct, "", 2000);
    for (const char* seeds : {"Vertex", "Face Center", "Random", "Equally Spaced"})
        for (const char* solver : {"Euler", "RungeKutta2", "RungeKutta4"}) {
            set(std::string("Location List = Inlet; Number of Samples = 600; Locator Sampling Method = ") + seeds +
                "; Streamline Solver Type = " + solver);
            EXPECT_GT(countLines(), 50);
            // The duct is 2 m long, so the mean length shows whether lines end early in cells of
            // some shape.
            EXPECT_NEAR(measure().length / countLines(), 2, 1e-5) << seeds << ' ' << solver;
        }
    // A copy, because the update below replaces the vertices that it is compared with.
    const TripletYOLVector parallel = object().getGeometry()[0]->getVertices();
    {
        // The limit holds as long as this object lives, so the block ends it before the rest of
        // the test.
        const tbb::global_control oneCore(tbb::global_control::max_allowed_parallelism, 1);
        run("> forceupdate " + path + "\n");
    }
    const Geometry* lines = object().getGeometry()[0];
    // Compares the vertices for equality, without tolerance. The order of the lines must not
    // depend on which thread is done first either.
    EXPECT_TRUE(std::ranges::equal(parallel, lines->getVertices()));

    const uint64_t revision = lines->getRevision();
    set("Colour Mode = Time; Symbol Start Time = 1 [s]; Stream Initial Direction = 0, 0, 1");
    // These settings change how the lines are drawn but not where they run, so the geometry must
    // not be made again.
    EXPECT_EQ(object().getGeometry()[0]->getRevision(), revision);

    set("Location List = Outlet; Streamline Direction = Backward");
    EXPECT_NEAR(measure().length / countLines(), 2, 1e-5);
    // Time counts from the seed, so a line that is followed upstream has negative times up to 0.
    EXPECT_LT(range("Time on Lines").first, 0);
    EXPECT_EQ(range("Time on Lines").second, 0);
}

// The pump's fluid rises at step 0 and sinks at step 5.
TEST_F(Streamlines, FollowTheTimestep) {
    load("pump.res", resultswriter::writePump, ", timestep=0", 1000);
    run("POINT: Seed\n  Option = XYZ\n  Point = 0.5 [m], 0.5 [m], 0.5 [m]\nEND\n");
    set("Location List = Seed");
    expectRange("Z", 0.5, 1, 0.01);
    // The lines have to follow without a change of their own parameters.
    reader.changeTimestepByCase(5, "Case pump", false);
    expectRange("Z", 0, 0.5, 0.01);
    for (const char* point : {"0.5 [m], 0.5 [m], 0 [m]", "5 [m], 0 [m], 0 [m]"}) { // at rest, and outside
        run(std::string("POINT: Seed\n  Point = ") + point + "\nEND\n");
        EXPECT_EQ(measure().length, 0);
    }
}

TEST_F(Streamlines, StartOnSurfacesInEveryWayAndPassSeams) {
    load("swirl.res", resultswriter::writeSwirl, "", 1000);
    run("PLANE: Cut\n  Option = XY Plane\n  Z = 0.45 [m]\nEND\n"
        "POINT: Seed\n  Option = XYZ\n  Point = 1.448889 [m], 0.388229 [m], 0.1 [m]\nEND\n");
    set("Streamline Type = Surface Streamline; Location List = Cut; Seed Location List = Seed;"
        "Surface Streamline Direction = Forward and Backward");
    for (const char* seeds : {"Equally Spaced Samples", "Random Samples", "Rectangular Grid", "Vertices",
                              "Face Centers", "Free Edges", "Locations"}) {
        set(std::string("Seed Point Type = ") + seeds);
        // Divided by the number of lines, as the ways to choose seeds give different ones.
        EXPECT_GT(measure().length / countLines(), 0.15) << seeds; // half an arc has 0.26 to 0.52 m
        expectRange("Z", 0.45, 0.45, 1e-6);
    }
    // The last round has left "Locations", so one line is measured. It runs 15 degrees to either
    // side at a radius of 1.5 m, which makes 30 degrees or 0.785 m.
    EXPECT_NEAR(measure().length, 1.5 * M_PI / 6, 0.01);
    expectRange("Pressure", 1500, 1500, 15);
    // 15 degrees each way at 100 rad/s are pi / 1200 s, negative before the seed.
    expectRange("Time on Lines", -M_PI / 1200, M_PI / 1200, 3e-5);
    run("DATA READER:\n  CASE: Case swirl\n    DOMAIN: Passage\n      Number of Data Instances = 3\n    END\n  "
        "END\nEND\n");
    EXPECT_NEAR(measure().length, 3 * 1.5 * M_PI / 6, 0.03);

    load("duct.res", resultswriter::writeDuct, "", 1000);
    run("PLANE: Cut\n  Z = 0.45 [m]\nEND\nPOINT: Seed\n  Point = 0.2 [m], 0.33 [m], 0.5 [m]\nEND\n");
    // Both parts hold the edge at X = 0.87, where the line has to pass from one location to the
    // other.
    for (const auto& [name, relation] : {std::pair{"Front", "Less"}, {"Back", "Greater"}})
        run(std::string("ISO CLIP: ") + name +
            "\n  Location List = Cut\n  ISO CLIP LIMITER: Limit\n    Variable = X\n" +
            "    Limiter Operation = " + relation + " Or Equal To\n    Value = 0.87 [m]\n  END\nEND\n");
    set("Location List = Front, Back; Simplify Geometry = On");
    EXPECT_NEAR(measure().length, 2, 1e-5);
    // Two straight segments are left of the 2 m once the geometry is simplified.
    EXPECT_EQ(object().getGeometry()[0]->getLines().size(), 4u);
}

// One turn and a half around the axis at 100 rad/s, through the copies of the passage.
TEST_F(Streamlines, CircleOverSurfacesToTheirLastMoment) {
    load("swirl.res", resultswriter::writeSwirl, "", 20000);
    run("DATA READER:\n  CASE: Case swirl\n    DOMAIN: Passage\n      Number of Data Instances = 12\n    END\n  "
        "END\nEND\nPLANE: Cut\n  Option = XY Plane\n  Z = 0.45 [m]\nEND\n"
        "LINE: Seeds\n  Point 1 = 1.05 [m], 0.1 [m], 0.45 [m]\n  Point 2 = 1.85 [m], 0.2 [m], 0.45 [m]\n"
        "  Line Samples = 40\nEND\n");
    set("Streamline Type = Surface Streamline; Location List = Cut; Seed Point Type = Locations;"
        "Seed Location List = Seeds; Streamline Maximum Time = 0.1 [s]");
    // The sum below counts on a line from every seed.
    ASSERT_EQ(countLines(), 40);
    double radii = 0;
    // Repeats the places of the 40 seeds. In 0.1 s the fluid turns by 10 rad, so a line has ten
    // times its radius as length.
    for (int i = 0; i < 40; ++i)
        radii += std::hypot(1.05 + 0.8 * i / 39, 0.1 + 0.1 * i / 39);
    EXPECT_NEAR(measure().length / (radii * 10), 1, 0.01);
}

// Such a cut has faces without width.
TEST_F(Streamlines, CircleOverACutThroughTheVerticesOfTheMesh) {
    // The plane X = Y meets nodes of the mesh, as the cells have 0.125 m along x and 0.25 m along
    // y.
    writeCascade(folder + "cube.res", 1, "WALL");
    run("> load filename=" + folder + "cube.res\n");
    run("PLANE: Cut\n  Option = Point and Normal\n  Point = 0.5 [m], 0.5 [m], 0.5 [m]\n  Normal = 1, -1, 0\nEND\n"
        "USER VECTOR VARIABLE: Whirl\n  X Expression = (0.5 [m] - Z) * 1 [s^-1]\n"
        "  Y Expression = (0.5 [m] - Z) * 1 [s^-1]\n  Z Expression = (X + Y - 1 [m]) * 1 [s^-1]\nEND\n"
        "POINT: Seed\n  Option = XYZ\n  Point = 0.5 [m], 0.5 [m], 0.1 [m]\nEND\n");
    set("Streamline Type = Surface Streamline; Location List = Cut; Seed Point Type = Locations; Variable = Whirl;"
        "Seed Location List = Seed; Streamline Maximum Time = 8 [s]");
    // Within the cut the flow turns about its centre at sqrt(2) rad/s, since the speeds along X
    // and Y add up to sqrt(2) times the distance in Z. At a radius of 0.4 m that makes 0.4 *
    // sqrt(2) m/s for 8 s, or 4.5 m.
    EXPECT_NEAR(measure().length, 8 * 0.4 * std::sqrt(2), 0.1);
}

// As at the trailing edge of a wing, where the flow leaves the surface: it presses from both sides on a line in faces
// that are 500 times as long as wide. A fast flow runs on along such a line.
TEST_F(Streamlines, EndWhereTheyWouldCreepAlongAnEdge) {
    // The cells are 1 m long and 0.002 m wide. The line on which the flow presses, near Y = 0.039,
    // lies inside a row of them, so no side of a cell marks it.
    writeBlock(folder + "block.res", {4, 40, 2}, {4, 0.08, 1}, false);
    run("> load filename=" + folder + "block.res\n");
    run("PLANE: Cut\n  Option = XY Plane\n  Z = 0.3 [m]\nEND\nPOINT: Seed\n  Point = 0.1, 0.03, 0.3\nEND\n");
    // At 0.2 m/s the pressing flow is five times as fast as the one along the edge, and the line
    // has to end soon after it gets there. At 5 m/s the way along the edge prevails and leads to
    // the end of the block at 4 m.
    for (const auto& [speed, end] : {std::pair{"0.2", 0.2}, {"5", 4.}}) {
        warnings.clear();
        run(std::string("USER VECTOR VARIABLE: Flow\n  X Expression = ") + speed +
            " [m s^-1]\n  Y Expression = if(Y < 0.039 [m], 1 [m s^-1], -1 [m s^-1])\n"
            "  Z Expression = 0 [m s^-1]\nEND\n");
        set("Streamline Type = Surface Streamline; Location List = Cut; Seed Point Type = Locations; Variable = Flow;"
            "Seed Location List = Seed; Streamline Maximum Segments = 1000");
        expectRange("X", 0.1, end, 0.1);
        // The lines must end by themselves. Had they crept on until the 1000 segments were used
        // up, a warning would tell so.
        EXPECT_TRUE(warnings.empty()) << warnings.front();
    }
}

// Three turns at 1 rad/s, in a mesh of few cells.
TEST_F(Streamlines, CircleWithoutDriftingOutwards) {
    writeCascade(folder + "cube.res", 1, "WALL");
    run("> load filename=" + folder + "cube.res\n");
    run("USER VECTOR VARIABLE: Whirl\n  X Expression = (0.5 [m] - Y) * 1 [s^-1]\n"
        "  Y Expression = (X - 0.5 [m]) * 1 [s^-1]\n  Z Expression = 0 [m s^-1]\nEND\n"
        "POINT: Seed\n  Option = XYZ\n  Point = 0.5 [m], 0.1 [m], 0.5 [m]\nEND\n");
    for (const std::string solver : {"RungeKutta2", "RungeKutta4"}) {
        SCOPED_TRACE(solver);
        set("Location List = Seed; Variable = Whirl; Streamline Maximum Time = 18.849556 [s];"
            "Streamline Solver Type = " +
            solver);
        // The seed is 0.4 m from the axis. The smallest radius shows a drift inwards and the
        // largest one outwards. The time is 6 pi, three turns at 1 rad/s.
        for (const std::string extreme : {"minVal", "maxVal"})
            EXPECT_NEAR(evaluate(extreme + "(sqrt((X - 0.5 [m])^2 + (Y - 0.5 [m])^2))@Lines"), 0.4, 0.004) << extreme;
    }
}

// Ten turns, each over 12 periodic sides or over the joints of four blocks.
TEST_F(Streamlines, CircleOverPeriodicSidesAndJointsWithoutDrifting) {
    // Takes an expression for the distance from the axis, its expected value and the speed in
    // rad/s. Ten turns take 20 pi divided by that speed.
    const auto expectCircles = [this](const std::string& radius, double expected, double angularSpeed) {
        for (const std::string solver : {"RungeKutta2", "RungeKutta4"})
            for (const std::string direction : {"Forward", "Backward"}) {
                SCOPED_TRACE(solver + ' ' + direction);
                set("Location List = Seed; Variable = Circles; Streamline Maximum Periods = -1;"
                    "Streamline Maximum Time = " +
                    std::to_string(20 * M_PI / angularSpeed) + " [s]; Streamline Solver Type = " + solver +
                    "; Streamline Direction = " + direction);
                for (const std::string extreme : {"minVal", "maxVal"})
                    EXPECT_NEAR(evaluate(extreme + "(" + radius + ")@Lines"), expected, 3e-3 * expected) << extreme;
                // The radius alone would also be right for a line that ended early, so the length
                // has to be that of ten turns.
                EXPECT_NEAR(measure().length / (20 * M_PI * expected), 1, 0.01);
            }
    };
    load("swirl.res", resultswriter::writeSwirl, "", 3000);
    // Without the part along z the lines do not leave through the outlet. The ten turns cross a
    // periodic side about 120 times, and a small error at each crossing would add up.
    run("USER VECTOR VARIABLE: Circles\n  X Expression = Velocity u\n  Y Expression = Velocity v\n"
        "  Z Expression = 0 [m s^-1]\nEND\nPOINT: Seed\n  Point = 1.448889 [m], 0.388229 [m], 0.47 [m]\nEND\n");
    expectCircles("sqrt(X^2 + Y^2)", 1.5, 100);

    writeFourBlocks(folder + "blocks.res");
    run("> load filename=" + folder + "blocks.res\n");
    // The circle around (0.2, 0.1) with a radius of 0.6 m passes x = 0 at y = 0.67 and -0.47, and
    // y = 0 at x = 0.79 and -0.39. These are the four joints, met at different angles.
    run("USER VECTOR VARIABLE: Circles\n  X Expression = (0.1 [m] - Y) * 1 [s^-1]\n"
        "  Y Expression = (X - 0.2 [m]) * 1 [s^-1]\n  Z Expression = 0 [m s^-1]\nEND\n"
        "POINT: Seed\n  Point = 0.8, 0.1, 0.47\nEND\n");
    expectCircles("sqrt((X - 0.2 [m])^2 + (Y - 0.1 [m])^2)", 0.6, 1);
}

// The flow swings to and fro on its way from the axis, so that some lines turn back just behind a side.
TEST_F(Streamlines, GoOnWhereABendTouchesAPeriodicSide) {
    load("swirl.res", resultswriter::writeSwirl, "", 30000);
    // `Swing` moves the fluid around the axis alone, to and fro as the radius grows. The speed
    // outwards equals the radius, so the radius after t seconds is that of the seed times exp(t).
    run("USER SCALAR VARIABLE: Swing\n  Expression = 5 [s^-1] * sin(sqrt(X^2 + Y^2) * 25 [m^-1])\nEND\n"
        "USER VECTOR VARIABLE: Flow\n  X Expression = X * 1 [s^-1] - Y * Swing\n"
        "  Y Expression = Y * 1 [s^-1] + X * Swing\n  Z Expression = 0 [m s^-1]\nEND\n");
    // The seeds lie 2 mm beside y = 0, a periodic side, at radii from 1.01 to 1.6 m. Each one
    // meets the bends at another phase.
    for (int i = 0; i < 60; ++i) {
        const double x = 1.01 + 0.01 * i;
        run("POINT: Seed\n  Point = " + std::to_string(x) + ", 0.002, 0.47\nEND\n");
        set("Location List = Seed; Variable = Flow; Streamline Maximum Periods = -1");
        // The way to the outer radius of 2 m takes log(2 / x), for example 0.68 s from 1.01. A
        // line that is lost at a side has a shorter time.
        expectRange("Time on Lines", 0, std::log(2 / x), 0.01);
    }
}

// What solvers leave at a wall is the rounding of the flow beside it, unless all of the flow is as slow.
TEST_F(Streamlines, KnowAWallWhereTheFlowStandsStill) {
    using namespace cgnsNodes;
    struct Case {
        double atWall, beside; // m/s
        bool isStill;
    };
    // What counts is the ratio of the two speeds: 1e-7 beside 30 is still, at 3e-9, while 1e-3 is
    // not, at 3e-5. The third case has 1e-9 everywhere, which is flow although it is slower than
    // the second one's wall.
    for (const auto& [atWall, beside, isStill] :
         {Case{1e-13, 30, true}, {1e-7, 30, true}, {1e-9, 1e-9, false}, {1e-3, 30, false}}) {
        SCOPED_TRACE(atWall);
        BlockGrid room{.blocks = {1, 1, 1}, .cells = {4, 4, 4}, .hasVelocity = true};
        room.finished = {1};
        // The nodes of the low side have z = 0 exactly, so they can be told by comparison.
        room.pressure = [&](double, double, double z) { return z == 0 ? atWall : beside; };
        writeFile(folder + "room.cgns", {base("Base", 3, room.makeZones())});
        run("> load filename=" + folder + "room.cgns, force_reload=true\n");
        warnings.clear();
        set("Streamline Type = Surface Streamline; Location List = Low Z; Variable = Velocity");
        EXPECT_EQ(measure().length == 0, isStill);
        // A wall gives one warning, and a flow none.
        EXPECT_EQ(warnings.size(), size_t(isStill));
        run("> delete " + path + "\n");
    }
}

TEST_F(Streamlines, RefuseBadParametersAndLeaveNothingBehind) {
    load("duct.res", resultswriter::writeDuct, "", 100);
    set("Location List = Inlet; Colour Mode = Time");
    run("> show Lines\n");
    // Holds a valid value for each parameter that one of the cases below spoils, so that no error
    // carries over to the next case.
    const std::string good = "Location List = Inlet; Variable = Velocity; Tolerance Mode = Grid Relative;"
                             "Streamline Maximum Segments = 100; Streamline Maximum Time = 0 [s]";
    for (const auto& [bad, message] :
         {std::pair{"Tolerance Mode = Absolute; Absolute Tolerance = 0 [m]",
                    "Parameter 'Absolute Tolerance' must have value greater than 0."},
          {"Streamline Maximum Time = -1 [s]", "greater than or equal to 0."},
          {"Variable = Pressure", "'Pressure' is not a Vector Variable."},
          {"Variable = Wind", "Variable 'Wind' is not valid in domain"},
          {"Location List = Nowhere",
           "No locators provided in location parameter 'Location List'. 'Nowhere' is no location."}}) {
        set(good);
        // Something has to be drawn first, or the checks after the error would find nothing in any
        // case.
        EXPECT_FALSE(drawnParts().empty());
        set(bad);
        expectError(message);
        EXPECT_EQ(relatedVariables(),
                  (Names{"Time on Lines", "Streamline Number on Lines"})); // as when they are hidden
        EXPECT_TRUE(drawnParts().empty());
        // The geometry of the valid parameters must go, as it would show lines that do not belong
        // to the present ones.
        EXPECT_FALSE(object().hasGeometry());
    }
    warnings.clear();
    set(good);
    // After the last error the valid parameters must work again, without a warning left from
    // before.
    EXPECT_EQ(warnings, Names());
    set(good + "; Location List = Outlet");
    // Forward from the outlet there is no flow to follow. That is reported once for all lines and
    // is no error.
    EXPECT_EQ(warnings, Names{"Lines: all lines end where they start. Choose another direction or another place."});
    set(good + "; Domain List = All duct Domains");
    // Loading and unloading another case must leave the two variables of these lines in place.
    load("pump.res", resultswriter::writePump, ", multifile=append", 8);
    run("> unload case=Case pump\n");
    EXPECT_EQ(relatedVariables().size(), 2u);
    run("> delete " + path + "\n");
    EXPECT_EQ(relatedVariables(), Names());
    set(good + "; Visibility = Off");
    // Here the case of the lines themselves goes while they are hidden, and their variables have
    // to go with it.
    run("> unload case=Case duct\n");
    EXPECT_EQ(relatedVariables(), Names());
}

TEST_F(Streamlines, CanBeStoppedWhileTheyGoRoundForEver) {
    const auto stopSoon = [] {
        // The time is taken at the call and copied into the lambda, so every user that is made
        // here has its own 200 ms.
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(200);
        return StoppingUser([end] { return std::chrono::steady_clock::now() > end; });
    };
    loadSwirl();
    run("USER VECTOR VARIABLE: Circles\n  X Expression = Velocity u\n  Y Expression = Velocity v\n"
        "  Z Expression = 0 [m s^-1]\nEND\nPOINT: Seed\n  Point = 1.448889 [m], 0.388229 [m], 0.5 [m]\nEND\n");
    set("Variable = Circles; Streamline Maximum Periods = -1; Streamline Maximum Segments = 1000");
    // There is no limit of periods and no way out along z, so the segments alone end this circle.
    EXPECT_GT(measure().pieces, 30);

    // Kept to see later that an interrupted command has changed neither. The address tells whether
    // the lines are the same ones and not equal ones made again.
    const Geometry* const lines = object().getGeometry().front();
    const Names variables = relatedVariables();
    {
        // Lives up to the end of this block, so that the checks behind it and the second user are
        // not disturbed by its time.
        const StoppingUser user = stopSoon();
        const std::string endless = object().getName() + "\n  Streamline Maximum Segments = 10000000\nEND\n";
        EXPECT_THROW(ZAQInterface::instance()->runUserText("STREAMLINE:" + endless), Interrupt);
    }
    // A command that is stopped is undone: the parameter has its old value, and the finished lines
    // are still there.
    EXPECT_EQ(object().getValue("Streamline Maximum Segments"), "1000");
    EXPECT_EQ(object().getGeometryInStorage().front(), lines) << "nobody waits for them once more";
    EXPECT_EQ(relatedVariables(), variables);

    const StoppingUser user = stopSoon();
    // Set directly, without a command that could be undone. The long run is then stopped in the
    // middle, and no half-made geometry may remain.
    object().setValue("Streamline Maximum Segments", "10000000");
    EXPECT_THROW(object().computeObjectGeometry(), Interrupt);
    EXPECT_FALSE(object().hasGeometry());
}
