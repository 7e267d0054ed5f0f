/*
 * Builds a ring-shaped CGNS grid whose cells hold a known velocity profile, loads it, and compares
 * the mass flow through sampled surfaces with the sum over the cells. SetUp derives the nodes, the
 * cell means and the expected flow from one table of layer sides. Nodes and cells both count
 * across the gap first, then around, then along; the values fit their cells only in this order.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

#include <numbers>

using namespace yol;

namespace {

// The flow along the space between two pipes, with radii of 0.5 and 1 m, in thin layers on both walls. Each has the
// mean of a parabola, which is 1 m/s in the middle.
class LayersInRing : public EngineFixture {
  protected:
    static constexpr int layers = 8, around = 48, along = 4;

    void SetUp() override {
        using namespace cgnsNodes;
        Reals places{0}; // of the sides of the layers, from 0 to 1
        // The widths grow by 1.3 from either wall to the middle: 1, 1.3, 1.69, 2.197 and back,
        // 12.374 in all. Each layer at a wall thus takes 8 % of the gap.
        for (int layer = 0; layer < layers; ++layer)
            places.push_back(places.back() + std::pow(1.3, std::min(layer, layers - 1 - layer)));
        for (const double width = places.back(); double& place : places)
            place /= width;
        Reals x, y, z, speed, still(size_t(layers * around * along)), density(still.size(), 1);
        for (int k = 0; k <= along; ++k)
            for (int j = 0; j <= around; ++j)
                for (const double place : places) {
                    // The nodes at j = around repeat the places of those at j = 0, which closes
                    // the ring.
                    const double radius = 0.5 + 0.5 * place, angle = 2 * std::numbers::pi * j / around;
                    x.push_back(radius * std::cos(angle));
                    y.push_back(radius * std::sin(angle));
                    z.push_back(double(k) / along);
                }
        for (int cell = 0; cell < along * around * layers; ++cell) {
            const double a = places[size_t(cell % layers)], b = places[size_t(cell % layers) + 1];
            // The mean of 4 * s * (1 - s) from a to b, by its integral: the first layer, from 0 to
            // 0.081, gets 0.153.
            speed.push_back(4 * ((a + b) / 2 - (a * a + a * b + b * b) / 3));
            const double outer = 0.5 + 0.5 * b, inner = 0.5 + 0.5 * a;
            // One of the four slices is enough, as each carries the same flow. The sine gives the
            // area between straight chords, which the cells have, instead of arcs.
            if (cell < around * layers)
                flow += speed.back() * (outer * outer - inner * inner) / 2 * std::sin(2 * std::numbers::pi / around);
        }
        Node values = solution("Flow", {location("CellCenter"), array("Density", density), array("VelocityX", still),
                                        array("VelocityY", still), array("VelocityZ", speed)});
        writeFile(folder + "ring.cgns",
                  {base("Base", 3,
                        {with(zone("Ring", {layers + 1, around + 1, along + 1, layers, around, along, 0, 0, 0},
                                   {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                              {values})})});
        run("> load filename=" + folder + "ring.cgns\n");
    }

    double flow = 0; // kg/s
};

} // namespace

// Straight lines between the nodes lose a twentieth of it.
TEST_F(LayersInRing, HaveTheirFlowOnSampledSurfaces) {
    const auto revolve = [](const char* points, const char* first, const char* last) {
        return "SURFACE OF REVOLUTION: Cut\n  Option = Cone\n  Meridional Points = " + std::string(points) +
               "\n  Meridional Point 1 = " + first + "\n  Meridional Point 2 = " + last + "\n";
    };
    const std::string plane = "PLANE: Cut\n  Option = XY Plane\n  Z = 0.3\n  Plane Type = Sample\n";
    struct Case {
        const char* name;
        std::string surface;
        double share;
    };
    // The flow runs along z and is the same at each height, so a cone from radius 0.5 to 1 passes
    // as much as a flat ring.
    for (const auto& [name, surface, share] :
         {Case{"faces larger than the layers", revolve("6", "0.3, 0.5", "0.3, 1") + "  Theta Points = 48\n", 1},
          {"smaller ones", revolve("40", "0.3, 0.5", "0.3, 1") + "  Theta Points = 96\n", 1},
          {"a cone", revolve("12", "0.3, 0.5", "0.6, 1") + "  Theta Points = 96\n", 1},
          {"a half",
           revolve("12", "0.3, 0.5", "0.3, 1") +
               "  Theta Points = 49\n  Use Angle Range = On\n  Theta Min = 0 [degree]\n"
               "  Theta Max = 180 [degree]\n",
           0.5},
          {"a plane",
           plane + "  Plane Bound = Circular\n  Bound Radius = 1\n  Direction 1 Points = 31\n"
                   "  Direction 2 Points = 96\n",
           1}}) {
        run(surface + "END\n");
        EXPECT_NEAR(std::abs(evaluate("massFlow()@Cut")), share * flow, 0.01 * share * flow) << name;
        // The text before the colon is the type, PLANE for the last case. Deleting the object
        // frees the name Cut for the next one.
        run("> delete " + surface.substr(0, surface.find(':')) + ":Cut\n");
    }
    EXPECT_TRUE(errors.empty()) << errors.front();
}
