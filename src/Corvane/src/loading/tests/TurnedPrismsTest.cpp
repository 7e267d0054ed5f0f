// A gap between a turning and a standing cone, with air that passes it outwards: triangles of its section, turned about
// the axis, or hexahedra along spirals.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <numbers>

using namespace yol;

namespace {

constexpr int penta6 = 14;

struct Gap {
    const char* name;
    double spin;  // of the one wall, beside the speed outwards
    double slope; // of the cones
    bool isWhole = false;
    double degrees = 6; // of a cell
    double further = 0; // so many degrees round lies each hexahedron than the one before it; 0: there are triangles
};

using Section = std::vector<std::pair<int, int>>; // of a cell: places of its corners outwards and upwards

std::vector<Section> findSections(const Gap& gap, int i, int k) {
    // The corners of each section run the same way round, from upwards to outwards, so that the
    // end at j + 1 lies on the same side of all cells. The two triangles share the diagonal from
    // (i, k) to (i + 1, k + 1).
    if (gap.further != 0)
        return {{{i, k}, {i, k + 1}, {i + 1, k + 1}, {i + 1, k}}};
    return {{{i, k}, {i + 1, k + 1}, {i + 1, k}}, {{i, k}, {i, k + 1}, {i + 1, k + 1}}};
}

Node makeGap(const Gap& gap) {
    constexpr int rows = 6, layers = 8, inSection = (rows + 1) * (layers + 1);
    constexpr double inner = 1, length = 2, height = 0.2;
    // A ring needs no last section, as it ends where it began: 60 sections for 60 steps of 6
    // degrees. A part of one has 6 steps between 7 sections.
    const int around = gap.isWhole ? int(360 / gap.degrees) : 6, sections = gap.isWhole ? around : around + 1;
    const auto angleAt = [&](double i, double j) {
        return (gap.degrees * j + gap.further * i) * std::numbers::pi / 180;
    };
    // This has to follow the order in which the vertices are made below: outwards, upwards, then
    // around. number(2, 1, 3) is 1 + 2 + 21 + 63 = 87. In a ring the remainder leads from the last
    // step back to section 0; elsewhere it changes nothing.
    const auto number = [&](int i, int j, int k) { return 1 + i + (rows + 1) * k + inSection * (j % sections); };
    Reals xyz[3], velocities[3];
    for (int j = 0; j < sections; ++j)
        for (int k = 0; k <= layers; ++k)
            for (int i = 0; i <= rows; ++i) {
                const double radius = inner + length * i / rows;
                xyz[0].push_back(radius * std::cos(angleAt(i, j)));
                xyz[1].push_back(radius * std::sin(angleAt(i, j)));
                xyz[2].push_back(gap.slope * (radius - inner) + height * k / layers);
            }
    Longs corners, inlet, outlet;
    for (int j = 0; j < around; ++j)
        for (int k = 0; k < layers; ++k) {
            for (int i = 0; i < rows; ++i)
                for (const Section& cell : findSections(gap, i, k)) {
                    // The middle is counted in steps, not metres, so that angleAt and the layers
                    // can take it as it is.
                    double x = 0, z = 0; // of its middle
                    for (const auto& [a, b] : cell) {
                        x += double(a) / double(cell.size());
                        z += double(b) / double(cell.size());
                    }
                    for (const int end : {j, j + 1})
                        for (const auto& [a, b] : cell)
                            corners.push_back(number(a, end, b));
                    // At a speed of 1 / radius the same flow passes each radius, 0.2 for each
                    // radian. The turning falls from the lower wall to zero at the upper one and
                    // adds nothing to that.
                    const double radius = inner + length * x / rows, angle = angleAt(x, j + 0.5), outwards = 1 / radius,
                                 turning = gap.spin * radius * (1 - z / layers);
                    velocities[0].push_back(outwards * std::cos(angle) - turning * std::sin(angle));
                    velocities[1].push_back(outwards * std::sin(angle) + turning * std::cos(angle));
                    // The air climbs as the cones do, so none of it passes the walls.
                    velocities[2].push_back(outwards * gap.slope);
                }
            // By swapping a and b the inlet and the outlet are run round in opposite ways, so both
            // face into the gap.
            for (const auto& [a, b] : {std::pair(0, 0), {0, 1}, {1, 1}, {1, 0}}) {
                inlet.push_back(number(0, j + b, k + a));
                outlet.push_back(number(rows, j + a, k + b));
            }
        }
    // Elements are numbered through all sections, and the conditions name the same ranges: 576
    // prisms, then the inlet from 577 to 624 and the outlet from 625 to 672.
    const int cells = int(velocities[0].size()), faces = around * layers;
    Node in = condition("In", "FaceCenter", {cells + 1, cells + faces}),
         out = condition("Out", "FaceCenter", {cells + faces + 1, cells + 2 * faces});
    in.data = "BCInflow";
    out.data = "BCOutflow";
    return with(
        zone("Gap", {int64_t(xyz[0].size()), cells, 0},
             {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
        {section("Cells", gap.further == 0 ? penta6 : hexa8, {1, cells}, {connectivity(corners)}),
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
                           {"few cells around", 5, 0.4, true, 12},
                           {"spirals", 1, 0, false, 6, 6}}) {
        SCOPED_TRACE(gap.name);
        open({base("Base", 3, {makeGap(gap)})});
        // The height times the angle in radians: 0.126 for 36 degrees, 1.257 for a ring. At the
        // outer end a wall with spin 5 moves at 15 while the air goes outwards at 0.33, so a small
        // share of the turning taken for flow would exceed the 2 %.
        const double flow = 0.2 * (gap.isWhole ? 360 : 6 * gap.degrees) * std::numbers::pi / 180;
        EXPECT_NEAR(evaluate("massFlow()@In"), flow, 0.02 * flow);
        EXPECT_NEAR(evaluate("massFlow()@Out"), -flow, 0.02 * flow);
    }
}
