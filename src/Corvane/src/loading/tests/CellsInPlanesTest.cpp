// Sums over planes through a flow of which a file tells the means of the cells.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <fstream>
#include <numbers>

using namespace yol;

namespace {

// A channel along x whose layers grow from its lower wall. The velocity is the same in a whole layer.
class CellsInPlanes : public CgnsWriters {
  protected:
    // Also the height of the channel in metres, since heightOf(6) is 6.
    static constexpr int layers = 6;
    // Layer k is (2k + 1) / 6 m thick: 1/6 m at the lower wall, 11/6 m at the top.
    static double heightOf(double layer) { return layer * layer / layers; }
    // A parabola over the number of the layer, not over its height, and 0 at both walls. Cells
    // take it at half numbers: 2.75, 6.75, 8.75, 8.75, 6.75 and 2.75 m/s from below.
    static double velocityIn(double layer) { return layer * (layers - layer); }

    // The factor 2 is the width of the channel. As the velocity is constant in a layer, the sum is
    // exact for the steps that the file holds, not for the parabola: addUp(1) is 73 and addUp(2)
    // is 518.75.
    static double addUp(int power) { // of the velocity, over the cross-section
        double sum = 0;
        for (int layer = 0; layer < layers; ++layer)
            sum += 2 * std::pow(velocityIn(layer + 0.5), power) * (heightOf(layer + 1) - heightOf(layer));
        return sum;
    }

    // The four cells along x are shared out, so blocks has to divide 4; with 3 the channel would
    // lose a cell. The joint of two blocks lies at x = 2. A spin other than 0 gives the first
    // block a frame that turns about the x axis and leaves the other one at rest.
    void openChannel(int blocks, double spinOfFirst = 0) {
        Nodes zones = BlockGrid{.blocks = {blocks, 1, 1},
                                .cells = {4 / blocks, 2, layers},
                                .pressure = [](double, double, double layer) { return velocityIn(layer); },
                                .hasVelocity = true}
                          .makeZones();
        // The lattice is stretched after it has been made, because the function above wants the
        // number of the layer. Given stretched heights it would return other velocities, while
        // addUp counts in layers.
        for (Node& zone : zones)
            for (Node& part : zone.children)
                if (part.label == "GridCoordinates_t")
                    for (double& z : std::get<Reals>(part.children[2].data))
                        z = heightOf(z);
        if (spinOfFirst != 0)
            zones[0].children.push_back(
                {"Turning",
                 "RotatingCoordinates_t",
                 {},
                 {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{spinOfFirst, 0, 0})}});
        open({base("Base", 3, zones)});
    }

    // A surface from a file, with smaller faces than the cells have.
    void drawAcross(double x, double height, double depth) {
        // 17 shares no divisor with the 4 or 6 rows of cells that the callers have, so the edges
        // between the triangles fall inside cells and not on their borders.
        constexpr int rows = 17;
        std::ofstream file(folder + "across.stl");
        file << "solid across\n";
        // Each pair of numbers is a step up in rows and one in depth. Both triangles go round the
        // same way, so the surface has one front side; the order of the corners has to tell it, as
        // the normals are written as 0.
        for (int i = 0; i < rows; ++i)
            for (const std::array<int, 6> corners : {std::array{0, 0, 1, 0, 1, 1}, {0, 0, 1, 1, 0, 1}}) {
                file << "facet normal 0 0 0\nouter loop\n";
                for (size_t c = 0; c < 6; c += 2)
                    file << "vertex " << x << " " << height * (i + corners[c]) / rows << " " << depth * corners[c + 1]
                         << "\n";
                file << "endloop\nendfacet\n";
            }
        file << "endsolid\n";
        // The text has to be in the file before the command below has it read; without closing,
        // its end could still be in the buffer.
        file.close();
        run("USER SURFACE: Drawing\n  Option = From STL File\n  Input File = " + folder +
            "across.stl\n  File Units = m\nEND\n");
    }
};

} // namespace

// A flow that does not change along x has to pass any full cut undiminished, 73 here: at the ends,
// within a cell, between cells, at the joint of two blocks, and through a leaning plane, whose
// area has the same x component.
TEST_F(CellsInPlanes, HaveTheWholeFlowWhereverThePlaneLies) {
    const double flow = addUp(1);
    for (const int blocks : {1, 2}) {
        openChannel(blocks);
        // X = 2 is the joint when there are two blocks, and a border of cells otherwise. The
        // leaning plane reaches from x = 2 at y = 0 to x = 1 at y = 2, so it stays inside the
        // channel.
        for (const char* plane : {"X = 0 [m]", "X = 0.3 [m]", "X = 1 [m]", "X = 2 [m]", "X = 4 [m]",
                                  "Option = Point and Normal\n  Point = 2, 0, 0\n  Normal = 1, 0.5, 0"}) {
            // The last entry brings its own Option, which comes after YZ Plane and has to win over
            // it.
            run(std::string("PLANE:Across\n  Option = YZ Plane\n  Plane Bound = None\n  ") + plane + "\nEND\n");
            EXPECT_NEAR(evaluate("areaInt_x(Velocity u)@Across"), flow, 1e-3) << plane << " in blocks: " << blocks;
        }
        // Of the 2 m in y, 1 m remains, and the bound of 100 m cuts off nothing. The velocity does
        // not change with y, so half the flow is left, 36.5.
        run("PLANE:Across\n  Option = YZ Plane\n  X = 0.3 [m]\n  Plane Bound = Rectangular\n"
            "  Direction 1 Bound = 1 [m]\n  Direction 2 Bound = 100 [m]\nEND\n");
        EXPECT_NEAR(evaluate("areaInt_x(Velocity u)@Across"), flow / 2, 1e-3) << "half of it, in blocks: " << blocks;
        // The surface goes from x = 2.3 at y = 0 to x = 1.3 at y = 2 and so crosses the joint at x
        // = 2. The square shows whether points have the velocity of their layer: values blended
        // between layers may keep the sum of the velocity, yet miss that of its square.
        run("USER SCALAR VARIABLE:Way\n  Recipe = Expression\n  Expression = X + 0.5 * Y\nEND\n"
            "ISOSURFACE:Leaning\n  Variable = Way\n  Value = 2.3 [m]\nEND\n");
        EXPECT_NEAR(evaluate("areaInt_x(Velocity u^2)@Leaning"), addUp(2), 0.01) << "in blocks: " << blocks;
    }
}

// So that a mean over a part is the integral over it by its size, whatever is asked for.
TEST_F(CellsInPlanes, ConditionsLeaveOutTheSameBesideAVariableAsAlone) {
    openChannel(1);
    run("PLANE:Across\n  Option = YZ Plane\n  X = 0.3 [m]\nEND\n"
        "ISOSURFACE:Way\n  Variable = Velocity u\n  Value = 5 [m s^-1]\nEND\n");
    // The volume, a plane, an isosurface and a boundary, asked for integrals, a count and a mean.
    // The isosurface at 5 m/s lies between layers of 2.75 and 6.75 m/s, so it does not coincide
    // with the middle of one.
    const std::pair<const char*, const char*> places[] = {{"volumeInt", "Block 1"},
                                                          {"countTrue", "Block 1"},
                                                          {"areaInt", "Across"},
                                                          {"areaInt", "Way"},
                                                          {"ave", "Low X"}};
    for (const auto& [function, place] : places)
        for (const char* condition :
             {"(Z < 0.9 [m]) * (Y > 0.7 [m])", "step(0.9 [m] - Z)", "if(Velocity.Curl > 3 [s^-1], 1, 0)"}) {
            // Makes, for example, areaInt(step(0.9 [m] - Z))@Across.
            const auto take = [&](const std::string& value) {
                return evaluate(function + ("(" + value + ")@") + place);
            };
            // The cells have pressures from 2.75 to 8.75, so the added factor is 1 everywhere. It
            // changes nothing but the fact that a variable of the file takes part; if the edge of
            // the condition were then cut in another way, the two results would differ.
            EXPECT_NEAR(take(condition), take(condition + std::string(" * (Pressure > -1000 [Pa])")), 1e-5)
                << function << " of " << condition << " at " << place;
        }
}

// Its rows get narrower towards the outlet, and the flow faster from cell to cell.
TEST_F(CellsInPlanes, HaveTheFlowOfANozzleAsItsEndsHave) {
    // The sides shrink to 0.3 of their size over 6 m, and so the cross-section from 4 to 0.36 m².
    constexpr int rows = 6;
    const auto widthAt = [](double x) { return 1 - 0.7 * x / rows; };
    Nodes zones = BlockGrid{.blocks = {1, 1, 1},
                            .cells = {rows, 2, 2},
                            .pressure =
                                [&](double x, double, double) {
                                    // The mean of the squared width over a cell is (a² + ab + b²)
                                    // / 3, and the velocity is 1 over that, which makes a flow of
                                    // 4. The first row has 1.13 m/s and the last 7.72, while the
                                    // outlet itself needs 11.1. With the last cells' value taken
                                    // as it is, only 7.72 * 0.36 = 2.8 would leave.
                                    const double before = widthAt(x - 0.5), behind = widthAt(x + 0.5);
                                    return 3 / (before * before + before * behind + behind * behind);
                                },
                            .hasVelocity = true}
                      .makeZones();
    for (Node& part : zones[0].children) {
        // The x coordinates serve as the measure and stay as they are, so y and z may be narrowed
        // in either order.
        if (part.label == "GridCoordinates_t")
            for (const size_t c : {1u, 2u})
                for (size_t i = 0; i < std::get<Reals>(part.children[c].data).size(); ++i)
                    std::get<Reals>(part.children[c].data)[i] *= widthAt(std::get<Reals>(part.children[0].data)[i]);
        if (part.label == "ZoneBC_t")
            for (Node& condition : part.children)
                if (condition.name.ends_with(" X"))
                    condition.data = condition.name == "Low X" ? "BCInflow" : "BCOutflow";
        // Between walls that lean, a flow would also move across. The file says 0 for that, and
        // the sums of the x component have to come out right all the same.
        for (Node& values : part.children)
            if (values.name == "VelocityY" || values.name == "VelocityZ")
                std::ranges::fill(std::get<Reals>(values.data), 0);
    }
    open({base("Base", 3, zones)});
    // This lies in the last row, beyond the middle of its cells at 5.5, where the velocity still
    // rises towards the outlet.
    run("PLANE:Across\n  Option = YZ Plane\n  X = 5.9 [m]\nEND\n");
    // The sign depends on which way a surface faces, so amounts are compared.
    for (const char* place : {"Low X", "Across", "High X"})
        EXPECT_NEAR(std::abs(evaluate(std::string("areaInt_x(Velocity u)@") + place)), 4, 0.03) << place;
}

// Only there, at its end, the flow goes through it.
TEST_F(CellsInPlanes, HaveTheFlowOfAnInletBesideAJointWhetherOrNotTheFileListsThat) {
    constexpr size_t length = 12, height = 4, depth = 2;
    std::vector<double> flows;
    // Once the file names the joint, and once nothing but the places of the nodes tells that the
    // blocks touch.
    for (const bool isListed : {true, false}) {
        Nodes zones =
            BlockGrid{.blocks = {1, 2, 1}, .cells = {length, height, depth}, .hasVelocity = true, .hasJoints = isListed}
                .makeZones();
        for (size_t block = 0; block < 2; ++block)
            for (Node& part : zones[block].children) {
                if (part.label == "ZoneBC_t")
                    for (Node& condition : part.children)
                        if (condition.name.ends_with(" X"))
                            condition.data = condition.name == "Low X" ? "BCInflow" : "BCOutflow";
                // The name is part of the loop's condition, so that arrays other than velocities
                // are left untouched.
                for (Node& values : part.children)
                    for (size_t i = 0; values.name.starts_with("Velocity") && i < length * height * depth; ++i) {
                        // Cells count along x first, then y, then z: cell 40 has x = 4 and y = 3.
                        const size_t x = i % length, y = i / length % height;
                        // The top row of the lower block lies against the joint. Its first cell
                        // has 1 m/s along x and 0.2 across, and behind it 0.8 remain. Without
                        // knowledge of the joint, the 0.2 would seem to run into a side that is
                        // closed.
                        const bool isAtJoint = block == 0 && y == height - 1;
                        std::get<Reals>(values.data)[i] = values.name == "VelocityX"   ? (isAtJoint && x > 0 ? 0.8 : 1)
                                                          : values.name == "VelocityY" ? (isAtJoint && x == 0 ? 0.2 : 0)
                                                                                       : 0;
                    }
            }
        open({base("Base", 3, zones)});
        flows.push_back(evaluate("areaInt_x(Velocity u)@Low X"));
    }
    // The two are compared with each other alone, so this holds the readings together and does not
    // fix the flow itself.
    EXPECT_NEAR(flows[0], flows[1], 1e-3);
}

// The air that leaves a filter is slower than that beside it, up to the joint between them.
TEST_F(CellsInPlanes, HaveTheirOwnFlowWhereOneOutletLeadsOutOfUnlikeBlocks) {
    // y counts through both blocks: below 4 is Block 1 with 4 m/s, above it Block 2 with 0.5.
    constexpr int height = 4;
    Nodes zones = BlockGrid{.blocks = {1, 2, 1},
                            .cells = {3, height, 2},
                            .pressure = [](double, double y, double) { return y < height ? 4 : 0.5; },
                            .hasVelocity = true,
                            .isUnstructured = true}
                      .makeZones();
    for (Node& zone : zones) {
        cutIntoPrisms(zone);
        for (Node& part : zone.children)
            for (Node& condition : part.children)
                if (condition.name.ends_with(" X"))
                    condition.data = condition.name == "Low X" ? "BCInflow" : "BCOutflow";
    }
    open({base("Base", 3, zones)});
    for (const auto& [block, speed] : {std::pair("Block 1", 4.), {"Block 2", 0.5}}) {
        // High X lies on both blocks; the list of domains keeps the part of one.
        run(std::string("SURFACE GROUP:Part\n  Location List = High X\n  Domain List = ") + block + "\nEND\n");
        // Blending the cells on both sides of the joint would give 2.25 m/s along it and spoil
        // both means, hence the narrow tolerance.
        EXPECT_NEAR(evaluate("areaAve(Velocity u)@Part"), speed, 1e-5) << block;
    }
}

// It comes in at 1 m/s everywhere. Beside the walls it may slow down within the first cell, and give way to the middle.
// One wall may move, as that of a vessel does, and push the flow on through the outlet.
TEST_F(CellsInPlanes, HaveTheWholeFlowOfAnInletBehindWhichItGivesWay) {
    constexpr size_t length = 8, height = 4, depth = 2;
    struct Inlet {
        const char* name;
        // If so, the rows at the walls lag and the middle gets faster. If not, the velocity
        // differs from 1 m/s by nothing but what the moving wall pushes.
        bool slowsDown;
        double widening; // of the channel, in 1 / s
        // With 3, the grid differs from moment to moment and shows how fast the wall goes; with 1
        // there is no second grid to compare with.
        int timesteps;
    };
    for (const auto& [name, slowsDown, widening, timesteps] :
         {Inlet{"between walls at rest", true, 0, 1}, Inlet{"that contracts", true, -0.05, 3},
          Inlet{"that widens", true, 0.05, 3}, Inlet{"that contracts below an even flow", false, -0.05, 3},
          Inlet{"of which the file has one moment", false, -0.05, 1}}) {
        SCOPED_TRACE(name);
        // This hides the fixture's method of the same name, which is why that is called by its
        // class below.
        Node run;
        Reals times;
        for (int step = 0; step < timesteps; ++step) {
            // timesteps / 2 is a division of whole numbers, 1 for three steps and 0 for one, so
            // the factor is exactly 1 at the step that is loaded. With -0.05 it goes 1.05, 1,
            // 0.95.
            const double time = times.emplace_back(step), wide = 1 + widening * (time - timesteps / 2);
            Node now =
                BlockGrid{.blocks = {1, 1, 1}, .cells = {length, height, depth}, .hasVelocity = true}.makeZones()[0];
            for (Node& part : now.children) {
                if (part.label == "ZoneBC_t")
                    for (Node& condition : part.children)
                        if (condition.name.ends_with(" X"))
                            condition.data = condition.name == "Low X" ? "BCInflow" : "BCOutflow";
                if (part.label == "GridCoordinates_t")
                    for (double& y : std::get<Reals>(part.children[1].data))
                        y *= wide;
                // Parts without the component are passed over, so this may be called for whatever
                // part the loop is at.
                const auto fill = [&](const char* component, auto findValue) {
                    for (Node& values : part.children)
                        if (values.name == component)
                            for (size_t i = 0; i < length * height * depth; ++i)
                                std::get<Reals>(values.data)[i] = findValue(i % length, i / length % height);
                };
                const auto isAtWall = [](size_t y) { return y == 0 || y == height - 1; };
                fill("VelocityX", [&](size_t x, size_t y) {
                    // With walls, the first column has 0.6, 1.2, 1.2 and 0.6 over the height,
                    // which makes 7.2 m³/s on 8 m²; from the second on it is 0.4, 1.6, 1.6 and
                    // 0.4, the full 8. Taking the first column for the inlet would therefore miss
                    // a tenth of the flow.
                    const double own = !slowsDown ? 1 : isAtWall(y) ? (x == 0 ? 0.6 : 0.4) : (x == 0 ? 1.2 : 1.6);
                    // A channel that widens by a part w each second draws in w x over the length
                    // x, so the flow loses that much speed on its way. At the outlet, x = 8, a
                    // widening of -0.05 adds 0.4 m/s.
                    return own - widening * (double(x) + 0.5);
                });
                fill("VelocityY", [&](size_t x, size_t y) {
                    // Towards the middle from both walls, in the first two columns. The second
                    // term is the movement of the channel itself: it grows with y at the rate at
                    // which the grid is scaled above, and balances what the x component gains or
                    // loses.
                    const double own = (x == 0 ? 0.5 : x == 1 ? 0.1 : 0) * (y < height / 2 ? 1 : -1);
                    return (slowsDown ? own : 0) + widening * (double(y) + 0.5);
                });
                fill("VelocityZ", [](size_t, size_t) { return 0.; });
                if (part.label == "GridCoordinates_t" || part.label == "FlowSolution_t") {
                    // The names need the number of the step, since the coordinates and solutions
                    // of all moments end up beside each other in one zone.
                    part.name += std::to_string(step);
                    if (step > 0)
                        run.children.push_back(part);
                }
            }
            // The zone of the first moment collects the parts of the later ones. Its own come
            // along with it, hence none is pushed at step 0.
            if (step == 0)
                run = now;
        }
        open({base("Base", 3, {{"Times", "BaseIterativeData_t", Ints{timesteps}, {array("TimeValues", times)}}, run})});
        // Timesteps count from 1 here: the second of three, or the first. The grid then has its
        // plain height of 4 m and a depth of 2 m, hence the 8 m² below.
        CgnsWriters::run("> load timestep=" + std::to_string(timesteps / 2 + 1) + "\n");
        // The area of a boundary points outwards, so what comes in along x is negative.
        EXPECT_NEAR(evaluate("areaInt_x(Velocity u)@Low X"), -8, 1e-3);
        // 11.2 for a channel that contracts, 4.8 for one that widens and 8 between walls at rest.
        EXPECT_NEAR(evaluate("areaInt_x(Velocity u)@High X"), 8 * (1 - widening * length), 1e-3);
        // No face may take over the 1.2 m/s of the cells behind it, or more, as the fluid comes in
        // evenly.
        EXPECT_NEAR(evaluate("maxVal(Velocity u)@Low X"), 1, 1e-3);
    }
}

// The lower half of the end is open, and the flow comes down to it from the upper one. Most solvers give the last cells
// what leaves them, others the mean of what comes in and leaves.
TEST_F(CellsInPlanes, HaveTheFlowOfAnOutletThatDrawsFromAllSides) {
    constexpr int length = 4, height = 4, depth = 2;
    const struct {
        const char* name;
        std::array<double, length> speeds; // towards the outlet
        // The last face has the mean of the last two cells and 0.2 more, which each cell of the
        // open rows gets from above: 0.4 come down into the upper one, and 0.2 of them go on to
        // the lower. So (1 + 1.4) / 2 + 0.2 = 1.4 in the first case, and (1.4 + 1.2) / 2 + 0.2 =
        // 1.5 in the last.
        double leaves;
    } cases[] = {{"what leaves the last cell", {1, 1, 1, 1.4}, 1.4},
                 {"a little less than that", {1, 1, 1, 1.24}, 1.32},
                 {"the mean in the cell", {0.6, 0.8, 1, 1.2}, 1.3},
                 {"less than before, as a fan lets out", {1.4, 1.4, 1.4, 1.2}, 1.5}};
    for (const auto& [name, speeds, leaves] : cases)
        for (const bool isGas : {false, true})
            for (const int blocks : {1, 2, 4}) {
                SCOPED_TRACE(testing::Message() << name << ", in blocks: " << blocks << ", gas: " << isGas);
                // Each block has 4, 2 or 1 rows. With four blocks the outlet consists of two of
                // them.
                const int high = height / blocks;
                Nodes zones = BlockGrid{.blocks = {1, blocks, 1}, .cells = {length, high, depth}, .hasVelocity = true}
                                  .makeZones();
                for (int block = 0; block < blocks; ++block)
                    for (Node& part : zones[size_t(block)].children) {
                        if (part.label == "ZoneBC_t") {
                            // A reference into the vector, so the vector must not grow before its
                            // last use. That is why the wall made from it below is pushed at the
                            // very end.
                            Node& end = *std::ranges::find(part.children, "High X", &Node::name);
                            const bool isOpen = block * high < height / 2;
                            end.data = isOpen ? "BCOutflow" : "BCWall";
                            end.name = isOpen ? "Outlet" : "Above it";
                            // A single block has its whole end as one condition, which is split in
                            // the middle: nodes 1 to 3 in y for the outlet, 3 to 5 for the wall.
                            // With more blocks the border falls between two of them.
                            if (blocks == 1) {
                                Node above = end;
                                above.name = "Above it";
                                above.data = "BCWall";
                                above.children[0].data =
                                    Ints{length + 1, 1 + height / 2, 1, length + 1, 1 + height, 1 + depth};
                                end.children[0].data = Ints{length + 1, 1, 1, length + 1, 1 + height / 2, 1 + depth};
                                part.children.push_back(above);
                            }
                        }
                        if (part.label != "FlowSolution_t")
                            continue;
                        Reals densities;
                        // The gas has densities of 1, 1.01, 1.02 and 1.03 along the way, and so
                        // 1.035 at the outlet, half a cell further on.
                        for (int i = 0; i < length * high * depth; ++i)
                            densities.push_back(isGas ? 1 + 0.01 * (i % length) : 1);
                        for (Node& values : part.children)
                            for (int i = 0; values.name.starts_with("Velocity") && i < length * high * depth; ++i) {
                                // The height counts through all blocks, so the field is the same
                                // however it is divided.
                                const int x = i % length, y = i / length % high + block * high;
                                // This is the flow of mass per area. Divided by the density it
                                // becomes the velocity, so the same mass leaves whether the
                                // density changes or not.
                                const double flow = values.name == "VelocityX"   ? (y < 2 ? speeds[size_t(x)] : 0.2)
                                                    : values.name == "VelocityY" ? -0.1 - 0.2 * y
                                                                                 : 0;
                                std::get<Reals>(values.data)[size_t(i)] = flow / densities[size_t(i)];
                            }
                        part.children.push_back(array("Density", densities));
                    }
                open({base("Base", 3, zones)});
                // The plane lies on the end itself and also covers the wall above the outlet,
                // which must add nothing.
                run("PLANE:Across\n  Option = YZ Plane\n  X = 4 [m]\nEND\n"
                    "POINT:In Its Middle\n  Option = XYZ\n  Point = 4, 1, 1\nEND\n");
                // The outlet is 2 m by 2 m, hence the 4. What leaves counts as negative.
                EXPECT_NEAR(evaluate("massFlow()@Outlet"), -4 * leaves, 0.01);
                EXPECT_NEAR(std::abs(evaluate("massFlow()@Across")), 4 * leaves, 0.01);
                EXPECT_NEAR(evaluate("ave(Velocity u)@In Its Middle"), isGas ? leaves / 1.035 : leaves, 0.01);
            }
}

// Water leaves a chamber through the middle third of its end, where a solver held no pressure: within the last cells it
// gets faster from all sides. These are such a solver's values; the upper half is like the lower one.
TEST_F(CellsInPlanes, HaveThePressureThatASolverHeldAtAnOutletInAWall) {
    constexpr int length = 8, height = 6;
    using Half = std::array<std::array<double, length>, height / 2>;
    // A row for each cell from the wall to the middle, a column for each along x, the last one
    // beside the end. The third row leads to the outlet: there u jumps from 0.543 to 0.853 and p
    // falls from 0.418 to 0.294, which is still far above the 0.06 expected at the outlet.
    constexpr Half u{{{0.321, 0.291, 0.257, 0.224, 0.196, 0.165, 0.137, 0.070},
                      {0.344, 0.361, 0.374, 0.381, 0.381, 0.364, 0.349, 0.147},
                      {0.336, 0.348, 0.369, 0.395, 0.425, 0.479, 0.543, 0.853}}},
        v{{{0.024, 0.038, 0.032, 0.025, 0.022, 0.023, 0.017, 0.043},
           {0.016, 0.031, 0.035, 0.036, 0.041, 0.056, 0.119, 0.280},
           {0.003, 0.008, 0.011, 0.014, 0.021, 0.037, 0.070, 0.269}}},
        p{{{0.539, 0.522, 0.512, 0.504, 0.497, 0.493, 0.490, 0.484},
           {0.523, 0.519, 0.512, 0.504, 0.497, 0.491, 0.492, 0.475},
           {0.519, 0.517, 0.511, 0.501, 0.489, 0.470, 0.418, 0.294}}};
    const struct {
        const char* name;
        // It is multiplied by the way left to the outlet: -4.905 in the last cells for 9.81, and 0
        // at the outlet itself, so the expected value stays.
        double weight;              // by which the pressure rises in each cell towards the outlet
        // Empty if the file tells nothing, which is not the same as 0. A told 0 is expected as it
        // is; 1000 is far from what the cells have, and the result is to be the same as without
        // it.
        std::optional<double> told; // by the file
        double atOutlet;
    } cases[] = {{"as it is", 0, {}, 0.06},
                 {"above a drain", 9.81, {}, 0.06},
                 {"told", 0, 0, 0},
                 {"told on another scale", 0, 1000, 0.06}};
    for (const auto& each : cases)
        for (const int blocks : {1, 2}) { // that meet in the middle of the outlet
            SCOPED_TRACE(testing::Message() << each.name << ", in blocks: " << blocks);
            const int high = height / blocks;
            Nodes zones =
                BlockGrid{.blocks = {1, blocks, 1}, .cells = {length, high, 1}, .hasVelocity = true}.makeZones();
            for (int block = 0; block < blocks; ++block)
                for (Node& part : zones[size_t(block)].children) {
                    if (part.label == "ZoneBC_t") {
                        // A copy, since the original is removed next and this serves as the
                        // pattern for up to three pieces.
                        const Node end = *std::ranges::find(part.children, "High X", &Node::name);
                        std::erase_if(part.children, [](const Node& one) { return one.name == "High X"; });
                        // Two rows each: wall, outlet, wall.
                        for (const int first : {0, 2, 4}) {
                            // The piece in the block's own rows, cut to its ends. With two blocks
                            // of 3 rows, the outlet has row 2 of the lower one and row 0 of the
                            // upper. The piece from 0 would go from 0 to -1 in the upper block and
                            // is left out.
                            const int from = std::max(first - block * high, 0),
                                      to = std::min(first + 2 - block * high, high);
                            if (from >= to)
                                continue;
                            Node& some = part.children.emplace_back(end);
                            some.name = first == 2 ? "Outlet" : "Beside " + std::to_string(first);
                            some.data = first == 2 ? "BCOutflow" : "BCWall";
                            // Nodes count from 1 and there is one more of them than of cells: rows
                            // 2 and 3 lie between nodes 3 and 5.
                            some.children[0].data = Ints{length + 1, from + 1, 1, length + 1, to + 1, 2};
                            if (first == 2 && each.told)
                                some.children.push_back(
                                    {"Given",
                                     "BCDataSet_t",
                                     "BCOutflow",
                                     {{"DirichletData", "BCData_t", {}, {array("Pressure", Reals{*each.told})}}}});
                        }
                    }
                    if (part.label != "FlowSolution_t")
                        continue;
                    Reals values[3];
                    for (int y = block * high; y < (block + 1) * high; ++y)
                        for (int x = 0; x < length; ++x) {
                            // The upper half mirrors the lower one: row 5 takes the values of row
                            // 0, and the velocity across turns its sign. With the same sign, the
                            // upper flow would move away from the middle of the outlet.
                            const bool isLower = y < height / 2;
                            const auto row = size_t(isLower ? y : height - 1 - y), column = size_t(x);
                            values[0].push_back(u[row][column]);
                            values[1].push_back(isLower ? v[row][column] : -v[row][column]);
                            values[2].push_back(p[row][column] + each.weight * (x + 0.5 - length));
                        }
                    // This replaces whatever makeZones put into the solution, so the place of the
                    // values, the density and the third component have to be given anew as well.
                    part.children = {location("CellCenter"),        array("Density", Reals(values[0].size(), 1)),
                                     array("Pressure", values[2]),  array("VelocityX", values[0]),
                                     array("VelocityY", values[1]), array("VelocityZ", Reals(values[0].size()))};
                }
            open({base("Base", 3, zones)});
            // The cells in front of the outlet have 0.294 without the weight, so with a tolerance
            // of 0.02 their own value does not pass: the fall within the last half cell has to be
            // accounted for.
            EXPECT_NEAR(evaluate("areaAve(Pressure)@Outlet"), each.atOutlet, 0.02);
        }
}

// What leaves a vessel that empties through its whole end comes from its inside, not from beside. The halves of a cell
// pass each other some of it.
TEST_F(CellsInPlanes, HaveTheFlowOfTheEndOfADuctThatEmpties) {
    constexpr int length = 6, height = 2, depth = 2;
    // With two, their joint runs along the duct and ends at the outlet.
    for (const int blocks : {1, 2}) { // side by side
        Nodes zones = BlockGrid{.blocks = {1, blocks, 1},
                                .cells = {length, height / blocks, depth},
                                .pressure = [](double x, double, double) { return x; },
                                .isUnstructured = true}
                          .makeZones();
        for (Node& zone : zones) {
            cutIntoPrisms(zone, prismsAlongZ);
            for (Node& part : zone.children) {
                if (part.label == "ZoneBC_t")
                    for (Node& condition : part.children)
                        condition.data = condition.name == "High X" ? "BCOutflow" : "BCWall";
                if (part.label != "FlowSolution_t")
                    continue;
                // The speed grows by 1 m/s per metre, from 0 at the closed end to 6 at the open
                // one. On 4 m² that is the 24 expected below.
                part.children.back().name = "VelocityX";
                Reals& speeds = std::get<Reals>(part.children.back().data);
                // The two halves of a cell follow one another. The centre of a triangle is a third
                // of the way from its sides, so 1/6 from the middle of the cell, the even half
                // further along x and the odd one before it: 5.67 and 5.33 in the last cells.
                for (size_t i = 0; i < speeds.size(); ++i)
                    speeds[i] += (i % 2 == 0 ? 1 : -1) / 6.;
                // Taken now, because pushing into the children may move them, and the reference to
                // the speeds would then no longer hold.
                const size_t cells = speeds.size();
                for (const auto& [name, value] : {std::pair("Density", 1), {"VelocityY", 0}, {"VelocityZ", 0}})
                    part.children.push_back(array(name, Reals(cells, value)));
            }
        }
        open({base("Base", 3, zones)});
        // The last cells have 5.5 m/s on average, which would make 22. The tolerance does not
        // allow that.
        EXPECT_NEAR(evaluate("massFlow()@High X"), -length * height * depth, 0.05) << blocks;
    }
}

// A bubble, or a shock, runs through two blocks and out of the second one.
TEST_F(CellsInPlanes, HaveNoMoreThanTheCellsBesideAFront) {
    constexpr int rows = 6;
    constexpr double least = 100, most = 1000, area = 4;
    // Denser fluid is faster here, 4 m/s against 2.2, so the flow per area lies between 220 and
    // 4000.
    const auto speedAt = [](double density) { return 2 + density / 500; };
    // These are made before a file is opened and have to hold for each one that follows. One lies
    // on the joint, the other a tenth of a cell behind it.
    run("PLANE:Across\n  Option = YZ Plane\n  X = 6 [m]\nEND\nPLANE:Beside\n  Option = YZ Plane\n  X = 6.1 [m]\nEND\n");
    // The light part is 2 or 3 cells long as a bubble. With 100 it reaches back beyond the inlet,
    // so that a single front remains.
    for (const double length : {2., 3., 100.})
        for (double end = rows - 2.25; end < 2 * rows + 3; end += 0.75) {
            const auto densityIn = [&](double x, double, double) {
                // How much of the cell the light part covers. The clamp also catches the negative
                // number of a cell that it does not touch. With a length of 2 and an end at 6.75,
                // the cell from 6 to 7 is covered by 0.75 and has 1000 - 675 = 325.
                const double part = std::min(x + 0.5, end) - std::max(x - 0.5, end - length);
                return most - (most - least) * std::clamp(part, 0., 1.);
            };
            Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {rows, 2, 2}, .pressure = densityIn}.makeZones();
            for (Node& zone : zones)
                for (Node& part : zone.children) {
                    if (part.label == "ZoneBC_t")
                        for (Node& condition : part.children)
                            if (condition.name.ends_with(" X"))
                                condition.data = condition.name == "Low X" ? "BCInflow" : "BCOutflow";
                    if (part.label != "FlowSolution_t")
                        continue;
                    // Copied, as the vector that holds them grows below.
                    const Reals densities = std::get<Reals>(part.children[1].data);
                    Reals speeds;
                    std::ranges::transform(densities, std::back_inserter(speeds), speedAt);
                    part.children.push_back(array("Density", densities));
                    part.children.push_back(array("VelocityX", speeds));
                    for (const char* other : {"VelocityY", "VelocityZ"})
                        part.children.push_back(array(other, Reals(speeds.size(), 0)));
                }
            open({base("Base", 3, zones)});
            for (const std::string place : {"High X", "Across", "Beside"}) {
                SCOPED_TRACE(place + ", " + std::to_string(length) + " m up to " + std::to_string(end));
                for (const char* variable : {"Pressure", "Density"}) {
                    const double value = evaluate("areaAve(" + std::string(variable) + ")@" + place);
                    // The value is compared with itself cut to the range of the cells. Anything
                    // from 100 to 1000 passes, and what lies outside may miss the range by 30 at
                    // most.
                    EXPECT_NEAR(value, std::clamp(value, least, most), 0.03 * most) << variable;
                }
                if (place != "High X" && length == 3) // which looks like a wave there
                    continue;
                const double flow = std::abs(evaluate("massFlow()@" + place)) / area;
                // Asked in the same way: the flow per area may leave the range from 220 to 4000 by
                // 120.
                EXPECT_NEAR(flow, std::clamp(flow, least * speedAt(least), most * speedAt(most)),
                            0.03 * most * speedAt(most));
            }
        }
}

// A nozzle in two blocks, with a parabola over its height. The rows of cells lean against the joint.
TEST_F(CellsInPlanes, HaveTheFlowOfANozzleAsItsJointHas) {
    constexpr int joint = 4; // so many rows lie before it
    // The width goes from 1 at x = 0 over 0.75 at the joint to 0.5 at x = 8.
    constexpr double slope = -0.5 / (2 * joint);
    const auto widthAt = [](double x) { return 1 + slope * x; };
    const auto makeBlock = [&](const char* name, const char* neighbour, int from, int rows, int layers) {
        // The x coordinates begin at from, so both blocks use the same widthAt and have the same
        // cross-section where they meet.
        Nodes grid = lattice(rows + 1, layers + 1, 3, from);
        Reals &x = std::get<Reals>(grid[0].data), &y = std::get<Reals>(grid[1].data),
              &z = std::get<Reals>(grid[2].data);
        for (size_t i = 0; i < x.size(); ++i) {
            // Centred first and narrowed then, so that the walls on both sides lean towards the
            // axis alike.
            y[i] = (y[i] / layers - 0.5) * widthAt(x[i]);
            z[i] = (z[i] / 2 - 0.5) * widthAt(x[i]);
        }
        Reals velocities[3]; // means of the cells
        for (int cell = 0; cell < 2 * layers * rows; ++cell) {
            // Means within a cell: area is that of the squared width along x, and height * height
            // + bend that of the squared height, as a layer of thickness t adds t² / 12. The
            // parabola 1.5 (1 - 4 h²) has a mean of 1 over the whole height, so the flow is 1. The
            // lowest of 6 layers, at h = -0.417, gets 0.444, where its middle alone would give
            // 0.458.
            const double before = widthAt(from + cell % rows), behind = before + slope,
                         area = (before * before + before * behind + behind * behind) / 3, thickness = 1. / layers,
                         height = (cell / rows % layers + 0.5) * thickness - 0.5, bend = thickness * thickness / 12,
                         flow = 1.5 * (1 - 4 * (height * height + bend));
            velocities[0].push_back(flow / area);
            // The flow follows lines of equal h, so its velocity across is u h times the slope.
            // The mean of h³ in a layer is h³ + 3 h bend, which is where the 12 bend come from.
            velocities[1].push_back((flow - 12 * bend) * height * slope / area);
            // The two cells over the depth have their middles at -0.25 and 0.25 of the width.
            velocities[2].push_back(flow * (cell / rows / layers - 0.5) / 2 * slope / area);
        }
        // The joint is the first plane of nodes in the right block and the last one in the left.
        const int side = from == joint ? 1 : rows + 1;
        // It has the block's own range and the neighbour's name, but not which faces meet. With 6
        // layers against 9 they overlap in part.
        const Node contact{"Joint",
                           "GridConnectivity_t",
                           neighbour,
                           {{"GridConnectivityType", "GridConnectivityType_t", "Abutting"},
                            {"PointRange", "IndexRange_t", Ints{side, 1, 1, side, layers + 1, 3}}}};
        return with(zone(name, {rows + 1, layers + 1, 3, rows, layers, 2, 0, 0, 0}, grid),
                    {solution("Values", {location("CellCenter"), array("VelocityX", velocities[0]),
                                         array("VelocityY", velocities[1]), array("VelocityZ", velocities[2])}),
                     {"Joints", "ZoneGridConnectivity_t", {}, {contact}}});
    };
    // 6 layers against 12 put two faces on one, and 6 against 9 cut some. In the last case the
    // left block has one row, so along x it has no second value of its own to go by.
    for (const auto& [rows, layersBeyond] : {std::pair(joint, 6), {joint, 9}, {joint, 12}, {1, 6}}) {
        SCOPED_TRACE(std::to_string(rows) + " rows, layers beyond the joint: " + std::to_string(layersBeyond));
        open({base("Base", 3,
                   {makeBlock("Left", "Right", joint - rows, rows, 6),
                    makeBlock("Right", "Left", joint, joint, layersBeyond)})});
        const double left = std::abs(evaluate("areaInt_x(Velocity u)@Left Joint")),
                     right = std::abs(evaluate("areaInt_x(Velocity u)@Right Joint"));
        // Matching layers with four rows before the joint have to meet the flow ten times closer
        // than the other cases.
        EXPECT_NEAR(left, 1, rows == joint && layersBeyond == 6 ? 1e-3 : 1e-2);
        // This is narrower than the tolerance above: even where the flow is a little off, both
        // sides have to be off alike, or mass would appear or vanish in the joint.
        EXPECT_NEAR(left, right, 1e-4) << "what leaves the one block enters the other";
    }
}

// The elements have their values half a cell inside.
TEST_F(CellsInPlanes, ReachUpToInletsAndOutlets) {
    // The point lies on the inlet and, with two blocks, also on their joint at y = 2.
    run("PLANE:Along\n  Option = XY Plane\n  Z = 0.7 [m]\nEND\nPOINT:Place\n  Option = XYZ\n  Point = 0, 2, 1\nEND\n");
    for (const int blocks : {1, 2})
        for (const bool isOpen : {true, false}) {
            SCOPED_TRACE((isOpen ? "openings, blocks: " : "walls, blocks: ") + std::to_string(blocks));
            Nodes zones = BlockGrid{
                .blocks = {1, blocks, 1}, .cells = {4, 4 / blocks, 2}, .pressure = [](double x, double y, double) {
                    return 100 + 10 * x + y;
                }}.makeZones();
            for (Node& zone : zones)
                for (Node& part : zone.children)
                    for (Node& condition : part.children)
                        if (isOpen && condition.name.ends_with(" X"))
                            condition.data = condition.name == "Low X" ? "BCInflow" : "BCOutflow";
            open({base("Base", 3, zones)});
            // Half a cell at 10 per metre: beside a wall, the values end with those of the middles
            // of the cells.
            const double inside = isOpen ? 0 : 5;
            EXPECT_NEAR(evaluate("probe(Pressure)@Place"), 102 + inside, 1e-3);
            // The sides along y are not opened in either case, so there the values stay half a
            // cell inside, at y = 0.5 and 3.5. That gives 100.5 and 143.5 between openings, 105.5
            // and 138.5 between walls.
            EXPECT_NEAR(evaluate("minVal(Pressure)@Along"), 100.5 + inside, 1e-3);
            EXPECT_NEAR(evaluate("maxVal(Pressure)@Along"), 143.5 - inside, 1e-3);
        }
}

// The value rises by 40 per metre between x = 4 and 8, from 300 to 460, and is even outside. Both
// bends lie on borders of cells, so the middle of each cell has its mean. At x = 4 the mean of the
// two neighbours, 300 and 320, would be 310, which the tolerance of 4 rejects: the rows on both
// sides lead to 300.
TEST_F(CellsInPlanes, HaveTheMeansOfAHeaterAlsoBetweenTwoCells) {
    constexpr double rise = 40, start = 4, end = 8;
    open({base("Base", 3,
               BlockGrid{.blocks = {1, 1, 1},
                         .cells = {12, 2, 2},
                         .pressure = [=](double x, double,
                                         double) { return 300 + rise * (std::clamp(x, start, end) - start); },
                         .hasVelocity = true}
                   .makeZones())});
    // Half steps fall on borders and middles of cells by turns.
    for (double x = 2; x <= 10; x += 0.5) {
        run("PLANE:Across\n  Option = YZ Plane\n  X = " + std::to_string(x) + " [m]\nEND\n");
        EXPECT_NEAR(evaluate("areaAve(Pressure)@Across"), 300 + rise * (std::clamp(x, start, end) - start), 0.1 * rise)
            << x;
    }
}

// The triangles before a row of faces are of another kind than those behind it. Some solvers leave the values of both
// kinds a little apart. A front, as where a catalyst begins, jumps there alone: the flow brings what was before it.
TEST_F(CellsInPlanes, HaveWhatBothKindsOfPrismsTellBetweenThem) {
    constexpr int length = 8, height = 4, depth = 2;
    for (const bool isFront : {false, true})
        for (const int blocks : {1, 2})
            for (const int ahead : {1, -1}) {
                SCOPED_TRACE(testing::Message() << "front: " << isFront << ", blocks: " << blocks << ", " << ahead);
                // ahead is the direction of the flow along x. With a front, the cells behind x = 4
                // in that direction have 20 and those before it 10, whichever way it goes. Without
                // one, all begin with 10.
                Nodes zones =
                    BlockGrid{.blocks = {blocks, 1, 1},
                              .cells = {length / blocks, height, depth},
                              .pressure = [&](double x, double,
                                              double) { return isFront && ahead * (x - length / 2.) > 0 ? 20 : 10; },
                              .isUnstructured = true}
                        .makeZones();
                for (Node& zone : zones) {
                    cutIntoPrisms(zone, prismsAlongZ);
                    for (Node& part : zone.children) {
                        if (part.label != "FlowSolution_t")
                            continue;
                        part.children.back().name = "CO";
                        Reals& values = std::get<Reals>(part.children.back().data);
                        // The halves of a cell get 11 and 9 by turns, so that 10 is the mean of
                        // both kinds.
                        for (size_t i = 0; i < values.size() && !isFront; ++i)
                            values[i] += i % 2 == 0 ? 1 : -1;
                        // Kept before the children grow, which may leave the reference to the
                        // values without its target.
                        const size_t cells = values.size();
                        for (const auto& [name, value] :
                             {std::pair("Density", 1), {"VelocityX", ahead}, {"VelocityY", 0}, {"VelocityZ", 0}})
                            part.children.push_back(array(name, Reals(cells, value)));
                    }
                }
                open({base("Base", 3, zones)});
                run("PLANE:Across\n  Option = YZ Plane\n  X = 4 [m]\nEND\n");
                // At a front the mean of both sides is 15, which must not pass; 2 is what the
                // value may differ from the one that the flow brings. Without a front, 0.3 rejects
                // the value of a single kind, 9 or 11.
                const double rounding = isFront ? 2 : 0.3;
                EXPECT_NEAR(evaluate("massFlowAve(CO)@Across"), 10, rounding);
                // With two blocks the drawn surface would lie on their joint; it is asked for
                // within one block.
                if (blocks > 1)
                    continue;
                drawAcross(length / 2., height, depth);
                EXPECT_NEAR(evaluate("massFlowAve(CO)@Drawing"), 10, rounding);
            }
}

// A duct that becomes half as high: beside the step the flow turns aside, into the opening. The step may begin within
// cells, which have the mean of what flows there. Or a plate on a larger one that conducts half as well.
TEST_F(CellsInPlanes, HaveWhatWallsHaveBesideAnOpening) {
    constexpr int length = 4, height = 6, opening = 3, depth = 2;
    struct Case {
        bool isFluid;
        // 3.5 ends within the fourth row of the higher block, whose cells then tell 0.4 m/s as the
        // mean of an open and a closed part.
        double top; // of the opening
        // It may be more than the opening has. The joint of the higher block then also names faces
        // that have nothing but the step in front of them.
        int listed; // rows of the higher side that the file counts to the joint
        const char *whole, *half;
        // If not, the file has no condition for the faces of the step.
        bool isStepNamed = true;
    };
    for (const auto& [isFluid, top, listed, whole, half, isStepNamed] :
         {Case{true, opening, opening, "Whole", "Half"},
          {true, opening, opening, "Whole", "Half", false},
          {true, opening, height, "Whole", "Half"},
          {true, opening + 0.5, opening + 1, "Whole", "Half"},
          {true, opening + 0.5, height, "A whole", "Half"},
          {false, opening, opening, "Whole", "Half"}}) {
        SCOPED_TRACE(testing::Message() << isFluid << top << listed << isStepNamed);
        const auto makeBlock = [&](const char* name, const char* neighbour, int from, int rows) {
            std::map<std::string, Reals> values;
            for (int z = 0; z < depth; ++z)
                for (int y = 0; y < rows; ++y)
                    for (int x = 0; x < length; ++x) {
                        const bool isBefore = y < opening;
                        // The two sides agree at the joint: the left one has 30 in its last cells
                        // and 35 half a cell on, the right one begins with 37.5 and changes by 5 a
                        // cell, so with 35 too. Conductivities of 1 and 2 make the heat the same
                        // on both sides, 10. Above the opening the flow slows down towards the
                        // step: 0.8, 0.6, 0.4, 0.2.
                        const double rise = from == 0 ? 10 * x : 37.5 + 5 * x, along = isBefore  ? 1
                                                                                       : y < top ? 0.4
                                                                                                 : 0.2 * (length - x);
                        // Rows above the opening stay at 300, so values of the step that got into
                        // the opening, or the other way round, would show in the sums.
                        values[isFluid ? "Pressure" : "Temperature"].push_back(300 + (isBefore ? rise : 0));
                        if (isFluid)
                            for (const char axis : {'X', 'Y', 'Z'})
                                values[std::string("Velocity") + axis].push_back(axis == 'X' ? along
                                                                                 : isBefore  ? 0
                                                                                             : -0.5);
                        else
                            values["ThermalConductivity"].push_back(from == 0 ? 1 : 2);
                    }
            Nodes fields = {location("CellCenter")};
            for (const auto& [field, inCells] : values)
                fields.push_back(array(field, inCells));
            // Nodes 1 and 5 along x: the left block has its joint at 5 and its far end at 1, the
            // right block the other way round.
            const int side = from == 0 ? length + 1 : 1, otherSide = length + 2 - side;
            Nodes ends = {condition("End", "Vertex", {otherSide, 1, 1, otherSide, rows + 1, depth + 1})};
            if (isFluid)
                ends[0].data = from == 0 ? "BCInflow" : "BCOutflow";
            // The lower block has 3 rows and at least 3 are listed, so this concerns the higher
            // one alone. With all 6 listed, no row is left for a step.
            if (rows > listed && isStepNamed)
                ends.push_back(condition("Step", "Vertex", {side, listed + 1, 1, side, rows + 1, depth + 1}));
            // A block names its own rows at most: for the lower one these are 3, whatever is
            // listed.
            const Node joint{
                "Joint",
                "GridConnectivity_t",
                neighbour,
                {{"GridConnectivityType", "GridConnectivityType_t", "Abutting"},
                 {"PointRange", "IndexRange_t", Ints{side, 1, 1, side, std::min(rows, listed) + 1, depth + 1}}}};
            Nodes places = lattice(length + 1, rows + 1, depth + 1, from);
            // The lower block keeps its 3 rows and is stretched to the height of the opening, by
            // 3.5 / 3 in some cases, so its nodes no longer fit those of the neighbour. The higher
            // block stays as it is.
            for (double& y : std::get<Reals>(places[1].data))
                y *= rows > opening ? 1 : top / opening;
            return with(
                zone(name, {length + 1, rows + 1, depth + 1, length, rows, depth, 0, 0, 0}, places),
                {solution("Values", fields), conditions(ends), {"Joints", "ZoneGridConnectivity_t", {}, {joint}}});
        };
        open({base("Base", 3, {makeBlock(whole, half, 0, height), makeBlock(half, whole, length, opening)})});
        run("PLANE:Across\n  Option = YZ Plane\n  X = 4 [m]\nEND\n");
        if (!isFluid)
            run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        const auto sumUp = [&](const std::string& value, const char* place) {
            return evaluate("areaInt(" + value + ")@" + place);
        };
        if (isFluid) {
            // 1 m/s through the opening alone: 6 m³/s, or 7 where it is 3.5 m high. The plane
            // covers the step as well, which must add nothing.
            EXPECT_NEAR(sumUp("Velocity u", "Across"), top * depth, 1e-4);
        }
        if (top != opening)
            continue;
        drawAcross(length, height, depth);
        if (isFluid) {
            EXPECT_NEAR(sumUp("Velocity u", "Drawing"), top * depth, 1e-3);
        }
        // The sums below need a surface named Step, and a joint that ends where the opening does.
        if (listed != opening || !isStepNamed)
            continue;
        // What the plane has at x = 4 must be the joint and the step put together. In the solid,
        // the second value is the flow of heat: conductivity and slope both jump at the joint, yet
        // their product is 10 on either side.
        for (const char* value :
             {isFluid ? "Pressure" : "Temperature", isFluid ? "Velocity v" : "ThermalConductivity * Slope X"})
            EXPECT_NEAR(sumUp(value, "Across"), sumUp(value, "Whole Joint") + sumUp(value, "Step"), 1e-3) << value;
    }
}

TEST_F(CellsInPlanes, KnowWhatLiesBeyondAJoint) {
    const BlockGrid grid{
        .blocks = {2, 1, 1}, .cells = {3, 2, 2}, .pressure = [](double x, double, double) { return 100 + 10 * x; }};
    open({base("Base", 3, grid.makeZones())});
    for (const double x : {2.9, 3.0, 3.1}) {
        run("PLANE:Across\n  Option = YZ Plane\n  X = " + std::to_string(x) + " [m]\nEND\n");
        EXPECT_NEAR(evaluate("areaAve(Pressure)@Across"), 100 + 10 * x, 1e-3) << x;
    }
}

// The corners of a face over the seam of two blocks belong to both. In a wall, and in what touches it, cells tell
// nothing.
TEST_F(CellsInPlanes, CountFacesOverTheSeamsOfBlocks) {
    // The field is linear and has 200 at (4, 3), where the four blocks meet. The surfaces below
    // lie evenly around that point, so each has a mean of 200, whatever its size.
    open({base("Base", 3,
               BlockGrid{.blocks = {2, 2, 1},
                         .cells = {4, 3, 4},
                         .pressure = [](double x, double y, double) { return 100 + 10 * x + 20 * y; }}
                   .makeZones())});
    const auto disc = [](const std::string& z) {
        return "SURFACE OF REVOLUTION:Place\n  Option = Disc\n  Rotation Axis Type = Rotation Axis\n"
               "  Rotation Axis From = 4, 3, 0\n  Rotation Axis To = 4, 3, 1\n  Theta Points = 20\n"
               "  Meridional Point 1 = " +
               z + ", 0\n  Meridional Point 2 = " + z + ", 2.5\n";
    };
    const auto sampled = [](const std::string& z) {
        return "PLANE:Place\n  Option = Point and Normal\n  Normal = 0, 0, 1\n  Plane Type = Sample\n"
               "  Plane Bound = Rectangular\n  Direction 1 Bound = 5\n  Direction 2 Bound = 5\n  Point = 4, 3, " +
               z + "\n";
    };
    const std::string lowered = "USER SURFACE:Place\n  Option = Transformed Surface\n  Surface Name = High Z\n"
                                "  Apply Translation = On\n  Translation Vector = 0, 0, -4\n",
                      offset = "USER SURFACE:Place\n  Option = Offset From Surface\n  Surface Name = Low Z\n"
                               "  Offset Distance = -4 [m]\n";
    // They lie on the walls at both ends, in the middle, and at 0.0004 m, all but touching a wall.
    // High Z lowered by 4 m lands on Low Z.
    for (const std::string& place :
         {disc("0"), disc("2"), disc("4"), sampled("0"), sampled("0.0004"), sampled("2"), lowered, offset}) {
        // Discs, planes and user surfaces take turns under one name, so the former has to go
        // before the next is made.
        run("> delete Place\n");
        run(place + "END\n");
        const double area = evaluate("area()@Place");
        // Faces lost evenly over the seams would leave the mean at 200, so the size is asked for
        // too. The disc is the smallest: a regular polygon with 20 corners and a radius of 2.5 has
        // 19.3 m².
        EXPECT_GT(area, 19) << place;
        EXPECT_NEAR(evaluate("areaInt(Pressure)@Place") / area, 200, 0.02) << place;
    }
}

// Points in the joint lie in both blocks.
TEST_F(CellsInPlanes, HaveAsMuchFlowBetweenTwoFramesAsBeside) {
    // The first block turns about the x axis, which leaves the x component of a velocity alone. So
    // the flow at the joint, x = 2, has to match that at 2.1, which lies in the second block
    // alone.
    openChannel(2, 10);
    const auto getFlowAt = [&](const std::string& x) {
        // This plane has a lattice of its own, 61 by 61 points, instead of cuts through the cells.
        // Its sum need not be exactly 73, so the two places are compared with each other.
        run("PLANE:Across\n  Option = YZ Plane\n  X = " + x +
            " [m]\n  Plane Bound = None\n  Plane Type = Sample\n"
            "  Direction 1 Points = 61\n  Direction 2 Points = 61\nEND\n");
        return evaluate("areaInt_x(Velocity u)@Across");
    };
    EXPECT_NEAR(getFlowAt("2"), getFlowAt("2.1"), 0.2);
}

// What it is made by is exact there, and so is what follows from that.
TEST_F(CellsInPlanes, LeaveAnIsosurfaceItsValue) {
    openChannel(1);
    // It follows from the velocity, so an isosurface of either has 6 m/s in all its points.
    run("USER SCALAR VARIABLE:Twice\n  Recipe = Expression\n  Expression = 2 * Velocity u\nEND\n");
    for (const char* made : {"Velocity u\n  Value = 6 [m s^-1]", "Twice\n  Value = 12 [m s^-1]"}) {
        run(std::string("ISOSURFACE:Fast\n  Variable = ") + made + "\nEND\n");
        // The layers on both sides have 2.75 and 6.75 m/s. Values taken from them instead of the
        // surface's own would miss 6, and their squares 36. The last expression brings in another
        // variable, which cancels out again.
        for (const auto& [value, expected] : {std::pair("Velocity u", 6.),
                                              {"Velocity u^2", 36.},
                                              {"Twice", 12.},
                                              {"Velocity u * Pressure / Pressure", 6.}})
            EXPECT_NEAR(evaluate("areaAve(" + std::string(value) + ")@Fast"), expected, 1e-4) << value << made;
    }
}

// Each case has its isosurface elsewhere: what counts is how much they differ where the one that is asked has it.
TEST_F(CellsInPlanes, CompareCasesAtAnIsosurface) {
    // The second case has one cell more and a pressure higher by 1 everywhere, so 2.5 Pa lies at x
    // = 2.5 in the first and at x = 1.5 in the second.
    for (const int more : {0, 1}) {
        const BlockGrid grid{.blocks = {1, 1, 1},
                             .cells = {5 + more, 2, 2},
                             .pressure = [&](double x, double, double) { return x + more; },
                             .hasVelocity = true};
        const std::string name = "case" + std::to_string(more + 1);
        writeFile(folder + name + ".cgns", {base("Base", 3, grid.makeZones())});
        run("> load filename=" + folder + name + ".cgns" + (more ? ", multifile=append" : "") + "\n");
    }
    run("DATA READER:\n  CASE COMPARISON:\n    Case Name 1 = Case case1\n    Case Name 2 = Case case2\n"
        "    Mode Is Active = On\n  END\nEND\nISOSURFACE:Iso\n  Variable = Pressure\n  Value = 2.5 [Pa]\nEND\n");
    // At x = 2.5 the cases have 2.5 and 3.5, which makes -1. If each were asked at its own
    // isosurface, both would have 2.5 and the difference would be 0.
    EXPECT_NEAR(evaluate("areaAve(Velocity u.Difference)@CASE:1.Iso"), -1, 1e-3);
}

// Averages are those of each case, wherever that lies. A difference within them is that of what both have.
TEST_F(CellsInPlanes, CompareCasesThatLieElsewhere) {
    // The field goes by the x before the move, so it travels with the shape.
    const auto write = [&](const std::string& name, double first, double slope, const auto& move) {
        Nodes zones = BlockGrid{
            .blocks = {1, 1, 1}, .cells = {10, 2, 2}, .pressure = [=](double x, double, double) {
                return first + slope * x;
            }}.makeZones();
        for (Node& part : zones[0].children)
            if (part.label == "GridCoordinates_t") {
                const auto coordinates = [&](size_t axis) -> Reals& {
                    return std::get<Reals>(part.children[axis].data);
                };
                // Both new coordinates are worked out before either is stored, so a turn such as
                // (-y, x) does not read one that has just been overwritten.
                for (size_t i = 0; i < coordinates(0).size(); ++i)
                    std::tie(coordinates(0)[i], coordinates(1)[i]) = move(coordinates(0)[i], coordinates(1)[i]);
            }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
    };
    using Place = std::pair<double, double>;
    // The first asks each case for its own mean and subtracts; the second averages the difference
    // at the places that both cases have.
    const std::string ofEach = "areaAve(Pressure)@CASE:Difference.", ofBoth = "areaAve(Pressure.Difference)@CASE:1.";
    const struct {
        std::string question;
        // Over 10 m the means are 50 and 200, so -150 wherever the second case lies. Moved by 3 m,
        // the difference at x is 10 x - 260, and its mean over the common part from 3 to 10 is
        // -195. Moved by 30 m they share nothing. High X has the values of the last cells, at 9.5:
        // 5 - 110 = -105.
        double expected;
        std::function<Place(double, double)> move;
    } pairs[] = {
        {ofEach + "Cut", -150, [](double x, double y) { return Place(x, y); }},
        {ofBoth + "Cut", -195, [](double x, double y) { return Place(x + 3, y); }},
        {ofBoth + "High Y", -195, [](double x, double y) { return Place(x + 3, y); }},
        {ofBoth + "Both", -195, [](double x, double y) { return Place(x + 3, y); }},
        {ofBoth + "Cut", UNDEFINED, [](double x, double y) { return Place(x + 30, y); }},
        {ofEach + "Cut", -150, [](double x, double y) { return Place(x + 30, y); }},
        {ofEach + "High Y", -150, [](double x, double y) { return Place(x + 30, y); }},
        {ofEach + "High X", -105, [](double x, double y) { return Place(x / 2, y); }},
        {ofEach + "High Y", -150, [](double x, double y) { return Place(-y, x); }},
    };
    // Written once, with the move that leaves it in place; the second file is written anew for
    // each question.
    write("first", 100, -10, pairs[0].move);
    for (const auto& [question, expected, move] : pairs) {
        write("second", 300, -20, move);
        // The former pair is closed first, as the files have the same names again but other
        // content.
        run("> close\n> load filename=" + folder + "first.cgns\n> load filename=" + folder +
            "second.cgns, multifile=append\nPLANE:Cut\n  Option = XY Plane\n  Z = 1 [m]\nEND\n"
            "SURFACE GROUP:Both\n  Location List = High Y, Low Y\nEND\n"
            "DATA READER:\n  CASE COMPARISON:\n    Case Name 1 = Case first\n    Case Name 2 = Case second\n"
            "    Mode Is Active = On\n  END\nEND\n");
        EXPECT_NEAR(evaluate(question), expected, 0.01 * std::abs(expected)) << question << " at " << move(0, 0).first;
    }
}

// A cell tells one value, and those around it how that changes within.
TEST_F(CellsInPlanes, HaveTheMeansOfTheirParts) {
    const auto clip = [](const std::string& place, const std::string& variable, double from, double to) {
        const auto limiter = [&](const char* name, const char* operation, double value) {
            return std::string("  ISO CLIP LIMITER:") + name + "\n    Variable = " + variable +
                   "\n    Limiter Operation = " + operation + " Or Equal To\n    Value = " + std::to_string(value) +
                   "\n  END\n";
        };
        // The former strip may lie on another place or be cut by another variable, so it is not
        // changed but made anew.
        run("> delete Strip\n");
        run("ISO CLIP:Strip\n  Location List = " + place + "\n" + limiter("Low", "Greater", from) +
            limiter("High", "Less", to) + "END\n");
    };
    const auto openWith = [&](double (*pressure)(double, double, double)) {
        open({base("Base", 3,
                   BlockGrid{.blocks = {2, 1, 1}, .cells = {2, 3, 5}, .pressure = pressure, .hasVelocity = true}
                       .makeZones())});
        // At 1.2 the surfaces lie in the second row of cells, off its middle at 1.5. The leaning
        // plane goes from x = 1.3 to 0.4 and so through two rows.
        run("PLANE:Across\n  Option = YZ Plane\n  X = 1.2 [m]\nEND\n"
            "PLANE:Leaning\n  Option = Point and Normal\n  Point = 1, 1, 2.5\n  Normal = 1, 0.3, 0\nEND\n"
            "ISOSURFACE:Iso\n  Variable = X\n  Value = 1.2 [m]\nEND\n"
            "PLANE:Bounded\n  Option = YZ Plane\n  X = 1.2 [m]\n  Plane Bound = Rectangular\n"
            "  Direction 1 Bound = 0.5 [m]\n  Direction 2 Bound = 100 [m]\nEND\n");
    };
    const char* const places[] = {"Across", "Leaning", "Iso", "Bounded", "Low X", "High X", "Low Y"};

    openWith([](double, double, double z) { return 100 + 10 * z; });
    // One strip within a cell, one below the lowest middle at 0.5, one above the highest at 4.5,
    // and one across several cells.
    for (const std::string place : places)
        for (const auto& [from, to] : {std::pair(2.1, 2.3), {0.1, 0.4}, {4.55, 4.85}, {0.7, 3.2}}) {
            clip(place, "Z", from, to);
            // From 2.1 to 2.3 that is 122, while the cell around it tells 125: the values have to
            // follow the field within the cell.
            EXPECT_NEAR(evaluate("areaAve(Pressure)@Strip"), 100 + 5 * (from + to), 1e-3) << place << from;
            // The same strip cut by the field itself: 121 to 123 is again z from 2.1 to 2.3.
            clip(place, "Pressure", 100 + 10 * from, 100 + 10 * to);
            EXPECT_NEAR(evaluate("areaAve(Z)@Strip"), (from + to) / 2, 1e-4) << place << from;
            EXPECT_NEAR(evaluate("areaAve(Pressure)@Strip"), 100 + 5 * (from + to), 1e-3) << place << from;
        }

    // However the field bends or jumps, all parts have what the whole has.
    openWith([](double x, double y, double z) { return (z < 2 ? 1 : 40) + z * z + x * y; });
    for (const std::string place : places) {
        double sum = 0;
        // These follow each other without a gap from 0 to 5, the whole height. The limit at 1.9 is
        // close to the jump at z = 2.
        for (const auto& [from, to] : {std::pair(0., 0.3), {0.3, 1.6}, {1.6, 1.9}, {1.9, 4.8}, {4.8, 5.}}) {
            clip(place, "Z", from, to);
            sum += evaluate("areaInt(Velocity u)@Strip");
        }
        // The tolerance of the sum goes with this, one part in 100000, so that parts which overlap
        // or lose some area do not pass.
        const double whole = evaluate("areaInt(Velocity u)@" + place);
        EXPECT_NEAR(sum, whole, 1e-5 * whole) << place;
    }
}

// Cells tell nothing of an opening itself, and vertices do. Each case knows what it has there.
TEST_F(CellsInPlanes, CompareWhatCasesHaveInOpenings) {
    const struct {
        const char* name;
        int cells;
        bool isAtVertices;
    } cases[] = {{"cells", 6, false}, {"others", 4, false}, {"vertices", 6, true}};
    for (const auto& [name, cells, isAtVertices] : cases) {
        // Each channel is 12 m long, with cells of 2 or 3 m. The slope per metre is 5 plus the
        // number of cells, 11 or 9, so the difference below can be told from the numbers of cells.
        const double length = 12. / cells, rise = 5. + cells;
        Nodes zones = BlockGrid{.blocks = {1, 1, 1},
                                .cells = {cells, 2, 2},
                                .pressure = [&](double x, double, double) { return 100 + rise * length * x; },
                                .finished = isAtVertices ? std::set{1} : std::set<int>()}
                          .makeZones();
        for (Node& part : zones[0].children) {
            // The lattice comes with cells of 1 m, so its x is stretched here by the same length
            // that the function for the pressure applied.
            if (part.label == "GridCoordinates_t")
                for (double& x : std::get<Reals>(part.children[0].data))
                    x *= length;
            if (part.label == "ZoneBC_t")
                for (Node& condition : part.children)
                    if (condition.name.ends_with(" X"))
                        condition.data = condition.name == "Low X" ? "BCInflow" : "BCOutflow";
        }
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ".cgns, multifile=append\n");
    }
    run("PLANE:Last\n  Option = YZ Plane\n  X = 11.8 [m]\nEND\n"
        "USER SCALAR VARIABLE:More\n  Expression = 2 * Pressure.Difference\nEND\n");
    for (const auto& first : cases)
        for (const auto& second : cases) {
            // The pointers are compared, which is enough, as both loops go through the same array.
            // A case is not compared with itself.
            if (first.name == second.name)
                continue;
            run(std::string("DATA READER:\n  CASE COMPARISON:\n    Case Name 1 = Case ") + first.name +
                "\n    Case Name 2 = Case " + second.name + "\n    Mode Is Active = On\n  END\nEND\n");
            for (const auto& [place, x] : {std::pair("Low X", 0.), {"Last", 11.8}, {"High X", 12.}}) {
                // Six cells against four make 12 * 2 = 24 at the outlet, and 0 at the inlet, where
                // each case has 100. The two cases with six cells do not differ, though one tells
                // at vertices what the other tells in cells.
                const double difference = x * (first.cells - second.cells);
                for (const auto& [question, times] : {std::pair("areaAve(Pressure)@CASE:Difference.", 1),
                                                      {"areaAve(Pressure.Difference)@CASE:1.", 1},
                                                      {"areaAve(More)@CASE:1.", 2}})
                    EXPECT_NEAR(evaluate(std::string(question) + place), times * difference, 1e-3)
                        << first.name << " less " << second.name;
                if (place == std::string("Last")) // whose points have other values, between the cells
                    continue;
                EXPECT_NEAR(evaluate(std::string("maxVal(Pressure.Difference)@CASE:1.") + place), difference, 1e-3)
                    << first.name << " less " << second.name;
            }
        }
}

// A jet ten cells wide: the rows on both sides lead beyond its crest, if each goes on by itself. In the corner of the
// mouth of a drain pipe a flow has none, though it gets faster up to there from both sides.
TEST_F(CellsInPlanes, HaveTheCrestThatLiesBetweenThem) {
    // The cells beside the crest have 958 each, so their mean falls short of 1000. Either side
    // carried on straight from its last two cells, 677 and 958, would reach 1098. Neither is
    // within the 15 allowed.
    const auto jet = [](double x) { return 1000 * std::exp(-std::pow((x - 8) / 2.4, 2)); };
    const auto mouth = [](double x) {
        // Values of the cells outwards from x = 8, in the tank before it and in the pipe behind
        // it; cells further away repeat the last. No cell has its middle at 8, so the 1035 does
        // not get into the file and serves as the expected value alone.
        constexpr std::array tank{725., 320., 190., 135., 105.}, pipe{1000., 953., 940., 936.5, 935.6};
        return x == 8 ? 1035 : (x < 8 ? tank : pipe)[std::min(size_t(std::abs(x - 8)), tank.size() - 1)];
    };
    const struct {
        const char* name;
        std::function<double(double)> pressure;
        std::vector<int> places;
    } courses[] = {{"jet", jet, {7, 8, 9}}, {"mouth", mouth, {8}}};
    for (const auto& [name, pressure, places] : courses)
        for (const int blocks : {1, 2}) {
            // With two blocks of 8 cells, the crest lies on the joint.
            open({base("Base", 3,
                       BlockGrid{.blocks = {blocks, 1, 1},
                                 .cells = {16 / blocks, 2, 2},
                                 .pressure = [&](double x, double, double) { return pressure(x); }}
                           .makeZones())});
            for (const int x : places) {
                run("PLANE:Between\n  Option = YZ Plane\n  X = " + std::to_string(x) + " [m]\nEND\n");
                EXPECT_NEAR(evaluate("areaAve(Pressure)@Between"), pressure(x), 15)
                    << name << ", " << blocks << " blocks, at " << x;
            }
        }
}

// Cells tell what is half a cell inside: a flow that gets faster on its way comes in slower than that.
TEST_F(CgnsWriters, TellWhatIsAtAnInletItself) {
    const struct {
        const char *name, *condition;
        std::function<double(double)> pressure; // along the channel
        // Half a cell before the first middle. A straight course is carried on: 105 and 115 lead
        // to 100. A front is not: 100 and 200 would lead to 50, or 300 and 1050 to -75, so the
        // first cell's value stays. A wall also keeps what its cell has, 105.
        double atInlet;
    } cases[] = {
        {"rises", "BCInflow", [](double x) { return 100 + 10 * x; }, 100},
        {"falls", "BCOutflow", [](double x) { return 100 - 10 * x; }, 100},
        {"is counted from the outlet", "BCOutflow", [](double x) { return 10 * x; }, 0},
        {"gets below 0 there", "BCOutflow", [](double x) { return 10 * x - 3; }, -3},
        {"has a front", "BCInflow", [](double x) { return x < 1 ? 100 : 200; }, 100},
        {"has a front two cells away", "BCOutflow", [](double x) { return x < 1   ? 1
                                                                          : x < 2 ? 500
                                                                                  : 1000; }, 1},
        {"burns at once", "BCInflow", [](double x) { return x < 1   ? 300
                                                            : x < 2 ? 1050
                                                                    : 1800; }, 300},
        {"begins at a wall", "BCWall", [](double x) { return 100 + 10 * x; }, 105}};
    for (const auto& each : cases) {
        Nodes zones = BlockGrid{
            .blocks = {1, 1, 1}, .cells = {6, 2, 2}, .pressure = [&](double x, double, double) {
                return each.pressure(x);
            }}.makeZones();
        for (Node& part : zones[0].children)
            if (part.label == "ZoneBC_t")
                for (Node& condition : part.children)
                    if (condition.name == "Low X")
                        condition.data = each.condition;
        open({base("Base", 3, zones)});
        EXPECT_NEAR(evaluate("areaAve(Pressure)@Low X"), each.atInlet, 1e-3) << each.name;
        // For a straight course, the mean of the values at 0 and 0.4 is that at 0.2. This holds
        // beside the wall as well: the plane has 102 there, although the wall itself has 105.
        for (const auto& [x, pressure] :
             {std::pair(0., each.atInlet), {0.2, (each.pressure(0) + each.pressure(0.4)) / 2}}) {
            run("PLANE:Across\n  Option = YZ Plane\n  X = " + std::to_string(x) + " [m]\nEND\n");
            // The tolerance goes by the pressure further in, because that at the inlet may be 0.
            EXPECT_NEAR(evaluate("areaAve(Pressure)@Across"), pressure, 1e-3 * each.pressure(5))
                << each.name << " at " << x;
        }
    }
}

// In the first cells it has met hot fluid. The file tells once with what it came in: of a run over time that may have
// been at any moment.
TEST_F(CgnsWriters, TellWithWhatAFluidComesIn) {
    for (const int steps : {1, 2}) {
        Nodes parts = BlockGrid{.blocks = {1, 1, 1},
                                .cells = {6, 2, 2},
                                .pressure = [](double x, double, double) { return x < 1 ? 330 : 390; },
                                .steps = steps}
                          .makeZones();
        // Rows of 6 cells take turns, so fluid comes in through half the area of Low X.
        Reals velocity; // in below, and out again above
        for (int cell = 0; cell < 6 * 2 * 2; ++cell)
            velocity.push_back(cell / 6 % 2 == 0 ? 2 : -1);
        for (Node& part : parts[0].children) {
            // The ninth letter of the name is the axis. 24 is the number of cells.
            if (part.label == "FlowSolution_t")
                for (const char* component : {"VelocityX", "VelocityY", "VelocityZ"})
                    part.children.push_back(array(component, component[8] == 'X' ? velocity : Reals(24, 0)));
            for (Node& child : part.children) {
                if (child.name == "Pressure")
                    child.name = "Temperature";
                if (child.name == "Low X") {
                    child.data = "BCInflow";
                    // The file tells 300 for what comes in, while the first cells have 330.
                    child.children.push_back({"Given",
                                              "BCDataSet_t",
                                              "BCInflow",
                                              {{"DirichletData", "BCData_t", {}, {array("Temperature", Reals{300})}}}});
                }
            }
        }
        // This has to follow the loop above, since parts[0] is the zone only until the times are
        // put before it.
        if (steps > 1)
            parts.insert(parts.begin(),
                         {"Times", "BaseIterativeData_t", Ints{steps}, {array("TimeValues", Reals{0, 1})}});
        open({base("Base", 3, parts)});
        run("> load timestep=1\n");
        // With one moment, the half that takes fluid in has the 300 and the other half the 330 of
        // its cells, which makes 315. With two, the 300 is left aside and 330 holds on the whole
        // side.
        EXPECT_NEAR(evaluate("areaAve(Temperature)@Low X"), steps == 1 ? 315 : 330, 1e-3);
        EXPECT_NEAR(evaluate("minVal(Temperature)@Low X"), steps == 1 ? 300 : 330, 1e-3);
        EXPECT_NEAR(evaluate("maxVal(Temperature)@Low X"), 330, 1e-3);
    }
}

// What comes at an angle changes from cell to cell, but not on its way out. Many solvers let it out as the last cell
// has it, which is half a step ahead of its row then.
TEST_F(CgnsWriters, TellWhatLeavesWithTheFlow) {
    constexpr int length = 8;
    std::map<std::pair<int, int>, double> plume; // released in the first row, and taken along from cell to cell
    // Each cell is in balance: what is released, what comes from the left at speed 1 and from
    // below at 0.5 leaves at 1.5 in all. The source cell has 1 / 1.5 = 0.667, the next one along x
    // 0.444 and the one above the source 0.222. The loops do the cells upstream first; those
    // outside the field are made by the map as 0.
    for (int x = 0; x < length; ++x)
        for (int y = 0; y < length; ++y)
            plume[{x, y}] = ((x == 0 && y == 3) + plume[{x - 1, y}] + 0.5 * plume[{x, y - 1}]) / 1.5;
    const struct {
        const char* name;
        double sideways;
        std::function<double(double, double)> value;
        // High X lets out its value at speed 1, High Y at the speed sideways. Heated at an angle,
        // 80 * 8 = 640 leave at the end and 0.5 * 320 above, 800 together. The plume gives back
        // the 1 that was released.
        double leaves; // through both outlets, each 8 m long
    } cases[] = {
        {"a plume at an angle", 0.5,
         [&](double x, double y) {
             return plume.at({int(x), int(y)});
         },
         1},
        {"heated on its way", 0, [](double x, double) { return 10 * x; }, 80. * length},
        {"heated, at an angle", 0.5, [](double x, double) { return 10 * x; }, 80. * length + 0.5 * 40 * length},
        {"let out as in its last cell", 0, [](double x, double) { return x < 7 ? 10 * x : 80; }, 80. * length}};
    // In the last case the row ends with 65 and 80. Carried on straight it would lead to 87.5, but
    // 80 is what leaves.
    for (const auto& each : cases) {
        Nodes zones = BlockGrid{.blocks = {1, 1, 1},
                                .cells = {length, length, 2},
                                .pressure = [&](double x, double y, double) { return each.value(x, y); },
                                .hasVelocity = true}
                          .makeZones();
        for (Node& part : zones[0].children)
            for (Node& child : part.children) {
                if (child.name == "Pressure")
                    child.name = "CO2";
                if (child.name.starts_with("Velocity"))
                    std::ranges::fill(std::get<Reals>(child.data), child.name == "VelocityX"   ? 1
                                                                   : child.name == "VelocityY" ? each.sideways
                                                                                               : 0);
                if (child.name.ends_with(" X") || child.name.ends_with(" Y"))
                    child.data = child.name.starts_with("Low") ? "BCInflow" : "BCOutflow";
            }
        open({base("Base", 3, zones)});
        const double ofX = evaluate("areaInt(CO2)@High X"), ofY = evaluate("areaInt(CO2)@High Y");
        // The integrals are over a depth of 2 m, while leaves counts per metre of it.
        EXPECT_NEAR((ofX + each.sideways * ofY) / 2, each.leaves, 2e-3 * each.leaves) << each.name;
    }
}

// A drain or a vent draws from a layer that ends a few cells away, a flame stands beside an outlet, and a jet passes
// one that lies in the wall of a vessel: the flow gets faster up to there. In a wave it turns by itself.
TEST_F(CgnsWriters, TellTheMassFlowOfThinLayersAndFlames) {
    // They stay within 2 m, the depth of the thinnest layer below, so the planes lie in the layer
    // or flame and not behind it.
    constexpr std::array places{0.2, 1., 1.6};
    // The name is made in the same way for defining a plane and for asking it: 0.2 gives Plane 2
    // and 1.6 gives Plane 16.
    const auto nameOf = [](double x) { return "Plane " + std::to_string(int(10 * x)); };
    for (const double x : places)
        run("PLANE:" + nameOf(x) + "\n  Option = YZ Plane\n  X = " + std::to_string(x) + " [m]\nEND\n");
    // x counts from the opening. The first cells have 0.95, so water would leave with 950 instead
    // of 1000 if they were taken as they are.
    const auto towardsOpening = [](double x) { return 1 - 0.1 * x; };
    // The speed falls from 1 at the opening to 0.4 just before the jet, and is 0.9 within it.
    const auto besideJet = [](double x) { return x < 3 ? 1 - 0.2 * x : 0.9; };
    const auto wave = [](double x) { return 1 + 0.3 * std::sin(std::numbers::pi / 3 * x); };
    const struct {
        const char* name;
        std::function<double(double)> density, speed; // in cells, by the way to the opening
        // Density times speed at the opening itself, per m². In the flame that is 0.2 * 5 = 1, and
        // beyond it 1.2 / 1.2 = 1 again: the density jumps, the flow of mass does not.
        double flow;
        bool isEven = true;      // so that planes have it, too
        double tolerance = 2e-3; // in parts of the flow
    } cases[] = {
        {"water 4 cells deep", [](double x) { return x < 4 ? 1000 : 1; }, towardsOpening, 1000},
        {"water 2 cells deep", [](double x) { return x < 2 ? 1000 : 1; }, towardsOpening, 1000},
        {"hot gas 4 cells deep", [](double x) { return x < 4 ? 0.6 : 1.2; }, towardsOpening, 0.6},
        {"water with a thick surface", [](double x) { return x < 2   ? 1000
                                                             : x < 3 ? 400
                                                                     : 1; }, towardsOpening, 1000},
        {"flame", [](double x) { return x < 2 ? 0.2 : 1.2; }, [](double x) { return x < 2 ? 5 : 1 / 1.2; }, 1},
        {"cooled on its way", [](double x) { return 1 / (1 + 0.4 * x); }, [](double x) { return 1 + 0.4 * x; }, 1},
        {"water that a jet crosses 3 cells away", [](double) { return 1000; }, besideJet, 1000, false},
        {"gas that a jet crosses there", [](double x) { return 1.2 + 1e-4 * x; }, besideJet, 1.2, false},
        {"water in waves of 6 cells", [](double) { return 1000; }, wave, 1000, false, 0.03}};
    for (const auto& each : cases) {
        // The pressure carries the density into the file, from where it is copied below.
        Nodes zones = BlockGrid{
            .blocks = {1, 1, 1}, .cells = {8, 2, 2}, .pressure = [&](double x, double, double) {
                return each.density(x);
            }}.makeZones();
        for (Node& part : zones[0].children) {
            for (Node& condition : part.children)
                if (condition.name == "Low X")
                    condition.data = "BCOutflow";
            if (part.label != "FlowSolution_t")
                continue;
            Reals speeds;
            // The speeds get a minus because the opening is at Low X, so the flow goes against x.
            for (int cell = 0; cell < 8 * 2 * 2; ++cell)
                speeds.push_back(-each.speed(cell % 8 + 0.5));
            part.children.push_back(array("Density", std::get<Reals>(part.children[1].data)));
            part.children.push_back(array("VelocityX", speeds));
            for (const char* other : {"VelocityY", "VelocityZ"})
                part.children.push_back(array(other, Reals(speeds.size(), 0)));
        }
        open({base("Base", 3, zones)});
        EXPECT_NEAR(std::abs(evaluate("massFlow()@Low X")) / 4, each.flow, each.tolerance * each.flow) << each.name;
        // At a plane the product at its own place counts: 1000 * 0.84 = 840 in water at 1.6 m.
        // Where the water is 2 cells deep, the next middle behind that plane is air with a density
        // of 1, which must not be mixed in.
        for (const double x : each.isEven ? std::vector(places.begin(), places.end()) : std::vector<double>())
            EXPECT_NEAR(std::abs(evaluate("massFlow()@" + nameOf(x))) / 4, each.density(x) * each.speed(x),
                        2e-3 * each.flow)
                << each.name << ", " << x << " cells away";
    }
}

// So do its vertices, also where it goes on in another block or a copy of the flow, or lies in a wall.
TEST_F(CgnsWriters, TellAtTheVerticesOfAnInletWhatItsFacesHave) {
    // The wave rises by 1 per metre to 106 at x = 6, and then falls by 3 per metre to 100 at 8,
    // where a copy would begin with 100 again. The patch has its 100 between 2 and 6 alone.
    const std::function<double(double)> slope = [](double x) { return 100 + x; },
                                        wave = [](double x) { return 100 + (x < 6 ? x : 3 * (8 - x)); },
                                        patch = [](double x) { return x > 2 && x < 6 ? 100 : 0; };
    const struct {
        const char* name;
        int blocks;
        bool isPeriodic;
        std::set<std::string> walls; // blocks without an inlet
        std::function<double(double)> across;
        // On the slope the vertices have the field itself, also at both ends. At the crest of the
        // wave the faces beside it have a mean of 105 while the wave reaches 106, and 105.5 is
        // expected. At 0 and 8 these are 101 and 100, and both vertices get 100.5, being the same
        // place in two copies.
        std::vector<double> atVertices; // from x = 0 or the end of the wall
    } cases[] = {
        {"one block", 1, false, {}, slope, {100, 101, 102, 103, 104, 105, 106, 107, 108}},
        {"four blocks", 4, false, {}, slope, {100, 101, 102, 103, 104, 105, 106, 107, 108}},
        {"a copy on both sides", 1, true, {}, wave, {100.5, 101, 102, 103, 104, 105, 105.5, 103, 100.5}},
        {"walls beside it", 4, false, {"Block 1", "Block 4"}, patch, {100, 100, 100, 100, 100}},
    };
    run("SURFACE GROUP:Group\n  Location List = Inlet\nEND\n");
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        // The pressure also rises by 10 per metre away from the inlet, so the cells beside it have
        // 5 more than the inlet itself. Where the patch has 0, it stays 0 at any height.
        Nodes zones = BlockGrid{.blocks = {each.blocks, 1, 1},
                                .cells = {8 / each.blocks, 6, 2},
                                .pressure = [&](double x, double y,
                                                double) { return each.across(x) + (each.across(x) > 0 ? 10 * y : 0); },
                                .isPeriodic = each.isPeriodic}
                          .makeZones();
        for (Node& zone : zones)
            for (Node& part : zone.children)
                for (Node& condition : part.children)
                    if (condition.name == "Low Y" && !each.walls.contains(zone.name)) {
                        // With one name in all these blocks, their sides are found together as one
                        // place.
                        condition.name = "Inlet";
                        condition.data = "BCInflow";
                    }
        open({base("Base", 3, zones)});
        // Where there are walls, the blocks are 2 m long, so the inlet begins at x = 2.
        const double first = each.walls.empty() ? 0 : 2;
        double sum = 0;
        for (const char* place : {"Inlet", "Group"})
            for (Geometry* part : GeometricZAQObject::find(place)->getGeometry()) {
                const auto& pressures = static_cast<ScalarVariable*>(part->getVariable("Pressure"))->getFloatValues();
                for (size_t i = 0; i < pressures.size(); ++i) {
                    const float x = part->getVertices()[i].x();
                    EXPECT_NEAR(pressures[i], each.atVertices.at(size_t(x - first)), 0.3) << place << " at " << x;
                    sum += pressures[i] * part->getVertexAreas()[i];
                }
            }
        // The loop went through the inlet and through the group that holds the same, hence twice.
        // This ties the vertices to the faces: weighted by their areas, they have to give the same
        // integral.
        EXPECT_NEAR(sum, 2 * evaluate("areaInt(Pressure)@Inlet"), 0.01);
    }
}

// A little passes a membrane between two zones, and much more runs along it. The file lists no joint.
TEST_F(CellsInPlanes, TellWhatPassesAMembrane) {
    // 0.001 m/s at a density of 1000 makes 4 on 4 m². A wall in the same place lets nothing
    // through, whatever the cells beside it tell.
    for (const auto& [type, flow] : {std::pair("BCTypeNull", 4.), {"BCWall", 0.}}) {
        const auto side = [&](const char* name, int x) {
            return Node{name, "BC_t", type, {{"PointRange", "IndexRange_t", Ints{x, 1, 1, x, 3, 3}}}};
        };
        // There are 3 by 2 by 2 cells in a zone. The z component runs along the membrane, a
        // thousand times faster than what passes it, and must not get into the flow through it.
        const auto values = [](double pressure) {
            return solution("Values", {location("CellCenter"), array("VelocityX", Reals(12, 0.001)),
                                       array("VelocityY", Reals(12, 0)), array("VelocityZ", Reals(12, 1)),
                                       array("Density", Reals(12, 1000)), array("Pressure", Reals(12, pressure))});
        };
        // The zones touch at x = 3, which is node 4 of the first and node 1 of the second. Both
        // sides have a condition of the same type, and that type has to decide whether the flow
        // goes on from one zone into the other.
        open({base("Base", 3,
                   {with(block("Feed"), {values(5), conditions({side("Membrane", 4)})}),
                    with(block("Permeate", 3), {values(1), conditions({side("Other Side", 1)})})})});
        run("PLANE:Across\n  Option = YZ Plane\n  X = 3 [m]\nEND\n");
        EXPECT_NEAR(std::abs(calculate("massFlow", "Across")), flow, 1e-4) << type;
        EXPECT_NEAR(std::abs(calculate("massFlow", "Membrane")), flow, 1e-4) << type;
    }
}
