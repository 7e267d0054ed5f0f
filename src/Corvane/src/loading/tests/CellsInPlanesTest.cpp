// Sums over planes through a flow of which a file tells the means of the cells.

#include "Corvane/src/loading/tests/CgnsWriters.h"

using namespace yol;

namespace {

// A channel along x whose layers grow from its lower wall. The velocity is the same in a whole layer.
class CellsInPlanes : public CgnsWriters {
  protected:
    static constexpr int layers = 6;
    static double heightOf(double layer) { return layer * layer / layers; }
    static double velocityIn(double layer) { return layer * (layers - layer); }

    void openChannel(int blocks) {
        Nodes zones = BlockGrid{.blocks = {blocks, 1, 1},
                                .cells = {4 / blocks, 2, layers},
                                .pressure = [](double, double, double layer) { return velocityIn(layer); },
                                .hasVelocity = true}
                          .makeZones();
        for (Node& zone : zones)
            for (Node& part : zone.children)
                if (part.label == "GridCoordinates_t")
                    for (double& z : std::get<Reals>(part.children[2].data))
                        z = heightOf(z);
        open({base("Base", 3, zones)});
    }
};

} // namespace

TEST_F(CellsInPlanes, HaveTheWholeFlowWhereverThePlaneLies) {
    double flow = 0;
    for (int layer = 0; layer < layers; ++layer)
        flow += 2 * velocityIn(layer + 0.5) * (heightOf(layer + 1) - heightOf(layer));
    for (const int blocks : {1, 2}) {
        openChannel(blocks);
        for (const char* plane : {"X = 0 [m]", "X = 0.3 [m]", "X = 1 [m]", "X = 2 [m]", "X = 4 [m]",
                                  "Option = Point and Normal\n  Point = 2, 0, 0\n  Normal = 1, 0.5, 0"}) {
            run(std::string("PLANE:Across\n  Option = YZ Plane\n  Plane Bound = None\n  ") + plane + "\nEND\n");
            EXPECT_NEAR(evaluate("areaInt_x(Velocity u)@Across"), flow, 1e-3) << plane << " in blocks: " << blocks;
        }
        run("PLANE:Across\n  Option = YZ Plane\n  X = 0.3 [m]\n  Plane Bound = Rectangular\n"
            "  Direction 1 Bound = 1 [m]\n  Direction 2 Bound = 100 [m]\nEND\n");
        EXPECT_NEAR(evaluate("areaInt_x(Velocity u)@Across"), flow / 2, 1e-3) << "half of it, in blocks: " << blocks;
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

// It is no plane: what it was made by is exact there.
TEST_F(CellsInPlanes, LeaveAnIsosurfaceItsValue) {
    openChannel(1);
    run("ISOSURFACE:Fast\n  Variable = Velocity u\n  Value = 6 [m s^-1]\nEND\n");
    EXPECT_NEAR(evaluate("areaAve(Velocity u)@Fast"), 6, 1e-5);
}

// Cells tell what is half a cell inside: a flow that gets faster on its way comes in slower than that.
TEST_F(CgnsWriters, TellWhatIsAtAnInletItself) {
    const struct {
        const char *name, *condition;
        std::function<double(double)> pressure; // along the channel
        double atInlet;
    } cases[] = {
        {"rises", "BCInflow", [](double x) { return 100 + 10 * x; }, 100},
        {"falls", "BCOutflow", [](double x) { return 100 - 10 * x; }, 100},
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
        for (const auto& [x, pressure] :
             {std::pair(0., each.atInlet), {0.2, (each.pressure(0) + each.pressure(0.4)) / 2}}) {
            run("PLANE:Across\n  Option = YZ Plane\n  X = " + std::to_string(x) + " [m]\nEND\n");
            EXPECT_NEAR(evaluate("areaAve(Pressure)@Across"), pressure, 1e-3) << each.name << " at " << x;
        }
    }
}
