// Water that draws together towards an outlet, in cubes of 1 m^3 that are cut in prisms or tetrahedra.

#include "Corvane/src/loading/tests/CgnsWriters.h"

using namespace yol;

namespace {

constexpr int wide = 8;
constexpr double beyond = 5; // the outlet: there the flow would meet

// So much flows between two places, for each metre of height.
double streamAt(double x, double y) {
    // What passes between two places is the difference of the values there, so a closed cell lets
    // out as much as it takes in. From x = 0 to x = 8 that is 8 / (y + 5): 1.6 at y = 0 and 0.62
    // at y = 8.
    return (x - wide / 2.) / (y + beyond);
}

using Cell = std::vector<int>; // corners of a cube
struct Cut {
    int type;
    std::vector<Cell> cells;
};
const Cut prisms{14, {{0, 1, 2, 4, 5, 6}, {0, 2, 3, 4, 6, 7}}},
    tetrahedra{10, {{0, 1, 2, 6}, {0, 2, 3, 6}, {0, 3, 7, 6}, {0, 7, 4, 6}, {0, 4, 5, 6}, {0, 5, 1, 6}}};

using Pair = std::pair<double, double>; // along x and y

// The mean of the corners is added to the place of the cube, which x and y bring in. The prism {0,
// 1, 2, 4, 5, 6} in the cube at (3, 1) has its middle at (3.67, 1.33).
Pair findMiddle(const Cell& cell, double x, double y) {
    constexpr std::array<std::array<int, 2>, 8> corners{
        {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}, {1, 0}, {1, 1}, {0, 1}}};
    for (const int corner : cell) {
        x += corners[size_t(corner)][0] / double(cell.size());
        y += corners[size_t(corner)][1] / double(cell.size());
    }
    return {x, y};
}

// By what passes their sides, as many solvers make it, or the true one in their middles.
Pair findVelocity(const Cell& cell, double x, double y, bool isBySides) {
    if (isBySides) {
        // Corner 1 or 5 marks the half with the right and the lower side of the cube; the other
        // half has the left and the upper one. In the cube at (0, 0) the halves get (0.1, -0.2)
        // and (0.133, -0.167), and by both 0.3 passes the diagonal between them.
        const bool isRight = std::ranges::any_of(cell, [](int corner) { return corner % 4 == 1; });
        const double across = isRight ? x + 1 : x, along = isRight ? y : y + 1;
        return {streamAt(across, y + 1) - streamAt(across, y), streamAt(x, along) - streamAt(x + 1, along)};
    }
    const auto [across, along] = findMiddle(cell, x, y);
    // These are the derivatives of streamAt: by y for u, and by x with the other sign for v. Their
    // divergence is zero.
    return {-streamAt(across, along) / (along + beyond), -1 / (along + beyond)};
}

// velocityIn(cell, x, y): of a cell in the cube there.
template <class F>
Node makeBasin(const Cut& cut, const char* lowY, const char* highY, F velocityIn) {
    constexpr size_t cubes = wide * wide * 2;
    Node zone = BlockGrid{.blocks = {1, 1, 1}, .cells = {wide, wide, 2}, .isUnstructured = true}.makeZones()[0];
    Node& section = *std::ranges::find(zone.children, "Elements_t", &Node::label);
    const Longs corners = std::get<Longs>(section.children[0].data);
    Longs nodes;
    Reals u, v;
    for (size_t cube = 0; cube < cubes; ++cube)
        for (const Cell& cell : cut.cells) {
            for (const int corner : cell)
                nodes.push_back(corners[cube * 8 + size_t(corner)]);
            // The cubes are taken to be counted along x first, then y, then z: cube 75 is at (3,
            // 1) in the upper layer.
            const auto [alongX, alongY] = velocityIn(cell, double(cube % wide), double(cube / wide % wide));
            u.push_back(alongX);
            v.push_back(alongY);
        }
    const auto count = int64_t(u.size());
    // The size of the zone has to agree with the range of the new section: 256 prisms or 768
    // tetrahedra take the place of 128 cubes.
    std::get<Longs>(zone.data)[1] = count;
    section = cgnsNodes::section("Cells", cut.type, {1, count}, {connectivity(nodes)});
    for (Node& part : zone.children) {
        // The flow to the outlet comes in from both ends of x, so these are inlets in each case.
        // Sides across z keep the condition they came with.
        for (Node& condition : part.children)
            if (part.label == "ZoneBC_t" && !condition.name.ends_with(" Z"))
                condition.data = condition.name == "Low Y" ? lowY : condition.name == "High Y" ? highY : "BCInflow";
        if (part.label == "FlowSolution_t")
            part.children = {location("CellCenter"), array("Density", Reals(u.size(), 1)), array("VelocityX", u),
                             array("VelocityY", v), array("VelocityZ", Reals(u.size()))};
    }
    return zone;
}

} // namespace

TEST_F(CgnsWriters, HaveTheFlowThatPassesTheSidesOfPrismsAndTetrahedra) {
    constexpr double places[] = {0.5, 1, 2.3};
    for (const double y : places)
        run("PLANE:At " + std::to_string(int(10 * y)) + "\n  Option = ZX Plane\n  Y = " + std::to_string(y) +
            " [m]\nEND\n");
    const auto findFlow = [](double y) { return 2 * (streamAt(wide, y) - streamAt(0, y)); };
    for (const Cut& cut : {prisms, tetrahedra})
        for (const bool isBySides : {true, false}) {
            SCOPED_TRACE(testing::Message() << cut.cells.size() << " cells in each cube, " << isBySides);
            open({base("Base", 3, {makeBasin(cut, "BCOutflow", "BCInflow", [&](const Cell& cell, double x, double y) {
                           return findVelocity(cell, x, y, isBySides);
                       })})});
            EXPECT_NEAR(evaluate("massFlow()@Low Y"), -findFlow(0), 0.01 * findFlow(0));
            EXPECT_NEAR(evaluate("massFlow()@High Y"), findFlow(wide), 0.01 * findFlow(0));
            // Which way a plane faces decides the sign, so the amount alone is compared. The
            // tolerance is 0.032 at each place, 1 % of the 3.2 that leave at y = 0.
            for (const double y : places)
                EXPECT_NEAR(std::abs(evaluate("massFlow()@At " + std::to_string(int(10 * y)))), findFlow(y),
                            0.01 * findFlow(0))
                    << y;
        }
}

// Nothing of the change passes the sides of the cells: rounding alone would tell how much of it there is.
TEST_F(CgnsWriters, HaveTheFlowBetweenWallsThatGlideInPrismsAndTetrahedra) {
    for (const Cut& cut : {prisms, tetrahedra}) {
        open({base("Base", 3, {makeBasin(cut, "BCWall", "BCWall", [](const Cell& cell, double x, double y) {
                       return Pair(findMiddle(cell, x, y).second, 0);
                   })})});
        // The heights 0.2 and 7.8 lie nearer to the walls than the middle of any cell: those of
        // the prisms end at 0.33 and 7.67, those of the tetrahedra at 0.25 and 7.75. So values
        // must go on beyond the outermost middles.
        for (const double y : {0.2, 1.1, 3.06, 7.8}) {
            run("PLANE:Across\n  Option = ZX Plane\n  Y = " + std::to_string(y) + " [m]\nEND\n");
            EXPECT_NEAR(evaluate("areaAve(Velocity u)@Across"), y, 1e-4) << cut.cells.size() << " cells in each cube";
        }
    }
}
