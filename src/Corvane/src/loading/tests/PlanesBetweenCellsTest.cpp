// Planes between cells that have unlike flows: in the mouth of a branch, and beside a shock.

#include "Corvane/src/loading/tests/CgnsWriters.h"

using namespace yol;

namespace {

// Counts of cells that are cubes of 1 m, so they are also coordinates. The branch takes the
// columns 8 to 11 below row 4, and the duct all columns from row 4 up to 9.
constexpr int length = 20, height = 10, slices = 2, floorOfDuct = 4, first = 8, last = 12; // the branch lies below
constexpr double fromBranch = 40;                                                          // m^3/s in each slice

bool isFluid(int i, int j) {
    return j >= floorOfDuct || (i >= first && i < last);
}

// What flows below a node, in each slice. The stream from the branch is pressed to one side on its way, and turned as
// soon as it comes into the duct.
double flowAt(int i, int j) {
    // The exponent of across is 1 at the bottom of the branch, where the flow enters evenly, and 2
    // at its mouth, where more passes near the far wall. The clamp keeps what entered constant on
    // both sides of the branch.
    const double above = std::max(j - floorOfDuct, 0) / double(height - floorOfDuct),
                 across = std::clamp(i - first, 0, last - first) / double(last - first),
                 entered = fromBranch * std::pow(across, 1 + std::pow(j / double(floorOfDuct), 2));
    // The duct's share goes smoothly from 0 at the floor to 1000 at the top. What came from the
    // branch counts fully at the floor, from 0 at i = 8 to -40 at i = 12, and fades to 0 at the
    // top. So 1000 comes in at the left and 1040 leaves at the right.
    return 1000 * above * above * (3 - 2 * above) - entered * std::pow(1 - above, 4);
}

Node makeTee() {
    Reals xyz[3], u, v;
    Longs corners;
    Ints ends, in, out, branch, walls;
    // Nodes outside the fluid are kept, too, so that a node's number follows from i, j and k by
    // the same formula everywhere.
    for (int k = 0; k <= slices; ++k)
        for (int j = 0; j <= height; ++j)
            for (int i = 0; i <= length; ++i) {
                xyz[0].push_back(i);
                xyz[1].push_back(j);
                xyz[2].push_back(k);
                const int node = int(xyz[0].size());
                // These nodes belong to no cell and may not get into a boundary.
                if (j < floorOfDuct && (i < first || i > last))
                    continue;
                if (k == 0 || k == slices)
                    ends.push_back(node);
                if (i == 0)
                    in.push_back(node);
                if (i == length)
                    out.push_back(node);
                if (j == 0)
                    branch.push_back(node);
                // The floor between the walls of the branch is open: at j = 4 the nodes 9 to 11
                // are no wall, while 8 and 12 are, as the corners of the mouth.
                if (j == height || (j <= floorOfDuct && (i <= first || i >= last)))
                    walls.push_back(node);
            }
    for (int k = 0; k < slices; ++k)
        for (int j = 0; j < height; ++j)
            for (int i = 0; i < length; ++i) {
                if (!isFluid(i, j))
                    continue;
                for (const int level : {k, k + 1})
                    for (const auto& [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
                        corners.push_back(1 + i + a + (length + 1) * (j + b + (height + 1) * level));
                // The flow through a face is the difference of flowAt between its ends, and the
                // velocity is the mean of two opposite faces, each 1 m^2 in area. What enters a
                // cell by these four values leaves it again, whatever flowAt returns.
                const double here = flowAt(i, j), right = flowAt(i + 1, j), above = flowAt(i, j + 1),
                             beyond = flowAt(i + 1, j + 1);
                u.push_back((above + beyond - here - right) / 2);
                v.push_back((here + above - right - beyond) / 2);
            }
    Nodes boundaries;
    for (const auto& [name, kind, nodes] : {std::tuple("Ends", "BCSymmetryPlane", &ends),
                                            {"In", "BCInflow", &in},
                                            {"Out", "BCOutflow", &out},
                                            {"Branch", "BCInflow", &branch},
                                            {"Walls", "BCWall", &walls}}) {
        boundaries.push_back(verticesOf(name, *nodes));
        boundaries.back().data = kind;
    }
    // There are 240 cells in the duct and 32 in the branch. Only cells of the fluid are counted,
    // as the values and corners were skipped together for the others.
    const auto count = int64_t(u.size());
    return base(
        "Base", 3,
        {with(zone("Flow", {int64_t(xyz[0].size()), count, 0},
                   {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
              {section("Cells", hexa8, {1, count}, {connectivity(corners)}),
               solution("Values", {location("CellCenter"), array("Density", Reals(u.size(), 1)), array("VelocityX", u),
                                   array("VelocityY", v), array("VelocityZ", Reals(u.size()))}),
               conditions(boundaries)})});
}

} // namespace

// The cells below the mouth of the branch have all of its flow, those above it have hardly three quarters.
TEST_F(CgnsWriters, HaveTheFlowOfABranchInItsMouth) {
    open({makeTee()});
    struct Case {
        const char* option;
        int place;
        double flow;
    };
    // The planes just below, in and just above the mouth, then those along both walls of the
    // branch. One cell above the mouth the net flow upwards is 40 * (5/6)^4 = 19.3 in each slice,
    // as the rest has already turned into the duct.
    const Case cases[] = {
        {"ZX Plane\n  Y", floorOfDuct - 1, fromBranch},
        {"ZX Plane\n  Y", floorOfDuct, fromBranch},
        {"ZX Plane\n  Y", floorOfDuct + 1, -flowAt(length, floorOfDuct + 1) + flowAt(0, floorOfDuct + 1)},
        {"YZ Plane\n  X", first, 1000},
        {"YZ Plane\n  X", last, 1000 + fromBranch}};
    for (const Case& c : cases) {
        run("PLANE:Between\n  Option = " + std::string(c.option) + " = " + std::to_string(c.place) + " [m]\nEND\n");
        // flowAt is for one slice, hence the factor. The sign depends on which way the plane faces
        // and does not matter here.
        EXPECT_NEAR(std::abs(evaluate("massFlow()@Between")), slices * c.flow, 0.02 * slices * c.flow)
            << c.option << " = " << c.place;
    }
}

// The cell in which it stands has more than what passes.
TEST_F(CgnsWriters, HaveTheFlowThatComesToAShock) {
    constexpr int cells = 12, shock = 6, wide = 2;
    constexpr double flow = 10;
    Node zone = BlockGrid{.blocks = {1, 1, 1}, .cells = {cells, wide, wide}, .isUnstructured = true}.makeZones()[0];
    Reals densities, speeds;
    for (int i = 0; i < cells * wide * wide; ++i) {
        // The values run along x first, so the remainder is the place along the flow.
        const int x = i % cells;
        densities.push_back(x < shock ? 1 : x == shock ? 1.5 : 2);
        // Each cell but one carries 10 per m^2: 1 * 10 before the shock and 2 * 5 behind it. The
        // cell of the shock has 1.5 * 7.2 = 10.8.
        speeds.push_back((x == shock ? 1.08 : 1) * flow / densities.back());
    }
    for (Node& part : zone.children)
        if (part.label == "FlowSolution_t")
            part.children = {location("CellCenter"), array("Density", densities), array("VelocityX", speeds),
                             array("VelocityY", Reals(speeds.size())), array("VelocityZ", Reals(speeds.size()))};
    open({base("Base", 3, {zone})});
    // The plane is the face between the cells 5 and 6, the last before the shock and that of the
    // shock itself. The mean of both would be 10.4, which is 4 % too much and beyond the tolerance
    // of 1 %.
    run("PLANE:Before\n  X = " + std::to_string(shock) + " [m]\nEND\n");
    EXPECT_NEAR(std::abs(evaluate("massFlow()@Before")), wide * wide * flow, 0.01 * wide * wide * flow);
}
