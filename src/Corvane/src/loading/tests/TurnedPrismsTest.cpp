// A gap between a turning and a standing cone, with air that passes it outwards: triangles of its section, turned about
// the axis.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <numbers>

using namespace yol;

namespace {

struct Gap {
    const char* name;
    double spin;  // of the one wall, beside the speed outwards
    double slope; // of the cones
    bool isWhole = false;
    double degrees = 6; // of a cell
};

Node makeGap(const Gap& gap) {
    constexpr int rows = 6, layers = 8, inSection = (rows + 1) * (layers + 1);
    constexpr double inner = 1, length = 2, height = 0.2;
    const int around = gap.isWhole ? int(360 / gap.degrees) : 6, sections = gap.isWhole ? around : around + 1;
    const double step = gap.degrees * std::numbers::pi / 180;
    const auto number = [&](int i, int j, int k) { return 1 + i + (rows + 1) * k + inSection * (j % sections); };
    Reals xyz[3], velocities[3];
    for (int j = 0; j < sections; ++j)
        for (int k = 0; k <= layers; ++k)
            for (int i = 0; i <= rows; ++i) {
                const double radius = inner + length * i / rows;
                xyz[0].push_back(radius * std::cos(j * step));
                xyz[1].push_back(radius * std::sin(j * step));
                xyz[2].push_back(gap.slope * (radius - inner) + height * k / layers);
            }
    Longs corners, inlet, outlet;
    for (int j = 0; j < around; ++j)
        for (int k = 0; k < layers; ++k) {
            for (int i = 0; i < rows; ++i)
                for (const bool isUpper : {false, true}) {
                    for (const int end : {j, j + 1})
                        for (const int corner :
                             {number(i, end, k), number(i + !isUpper, end, k + 1), number(i + 1, end, k + isUpper)})
                            corners.push_back(corner);
                    const double radius = inner + length * (i + (isUpper ? 1 : 2) / 3.) / rows,
                                 part = (k + (isUpper ? 2 : 1) / 3.) / layers, angle = (j + 0.5) * step,
                                 outwards = 1 / radius, turning = gap.spin * radius * (1 - part);
                    velocities[0].push_back(outwards * std::cos(angle) - turning * std::sin(angle));
                    velocities[1].push_back(outwards * std::sin(angle) + turning * std::cos(angle));
                    velocities[2].push_back(outwards * gap.slope);
                }
            for (const auto& [a, b] : {std::pair(0, 0), {0, 1}, {1, 1}, {1, 0}}) {
                inlet.push_back(number(0, j + b, k + a));
                outlet.push_back(number(rows, j + a, k + b));
            }
        }
    const int cells = int(corners.size() / 6), faces = around * layers;
    Node in = condition("In", "FaceCenter", {cells + 1, cells + faces}),
         out = condition("Out", "FaceCenter", {cells + faces + 1, cells + 2 * faces});
    in.data = "BCInflow";
    out.data = "BCOutflow";
    return with(
        zone("Gap", {int64_t(xyz[0].size()), cells, 0},
             {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
        {section("Cells", 14, {1, cells}, {connectivity(corners)}),
         section("Inlet", quad4, {cells + 1, cells + faces}, {connectivity(inlet)}),
         section("Outlet", quad4, {cells + faces + 1, cells + 2 * faces}, {connectivity(outlet)}),
         conditions({in, out}),
         solution("Flow", {location("CellCenter"), array("VelocityX", velocities[0]), array("VelocityY", velocities[1]),
                           array("VelocityZ", velocities[2]), array("Density", Reals(size_t(cells), 1))})});
}

} // namespace

TEST_F(CgnsWriters, HaveTheFlowThatPassesTurnedPrismsHoweverFastItTurns) {
    for (const Gap& gap : {Gap{"at rest", 0, 0.4},
                           {"flat", 5, 0},
                           {"cone", 5, 0.4},
                           {"cone the other way", 5, -0.4},
                           {"ring", 5, 0.4, true},
                           {"few cells around", 5, 0.4, true, 12}}) {
        SCOPED_TRACE(gap.name);
        open({base("Base", 3, {makeGap(gap)})});
        const double flow = 0.2 * (gap.isWhole ? 360 : 6 * gap.degrees) * std::numbers::pi / 180;
        EXPECT_NEAR(evaluate("massFlow()@In"), flow, 0.02 * flow);
        EXPECT_NEAR(evaluate("massFlow()@Out"), -flow, 0.02 * flow);
    }
}
