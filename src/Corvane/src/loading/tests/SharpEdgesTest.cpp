// Around the corner of a building the flow separates, and its pressure jumps from one facade to the next.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <functional>

using namespace yol;

// Cubes of 1 m around a corner at x = y = 2 m, with a facade of 2 m by 2 m on each side of it.
TEST_F(CgnsWriters, GiveEachFacadeItsOwnPressureUpToTheEdge) {
    constexpr int nodes = 5, layers = 3;
    const auto node = [](int i, int j, int k) { return 1 + i + nodes * (j + nodes * k); };
    const struct {
        const char* what;
        std::function<double(double x, double y)> pressure;
        double limit, areaBelow; // on the facade at y = 2 m, whose cells have their middles at y = 1.5 m
    } flows[] = {{"separated", [](double x, double) { return x < 2 ? 50. : -60.; }, -50, 4},
                 {"smooth", [](double x, double y) { return 10 * x + 3 * y; }, 27, 0.25 * 2}};
    for (const auto& [what, pressure, limit, areaBelow] : flows) {
        SCOPED_TRACE(what);
        Longs cells, south, west;
        Reals values;
        for (int k = 0; k + 1 < layers; ++k)
            for (int j = 0; j + 1 < nodes; ++j)
                for (int i = 0; i + 1 < nodes; ++i) {
                    if (i >= 2 && j >= 2)
                        continue;
                    for (const int level : {k, k + 1})
                        for (const auto& [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
                            cells.push_back(node(i + a, j + b, level));
                    values.push_back(pressure(i + 0.5, j + 0.5));
                    if (i >= 2 && j == 1)
                        for (const int corner :
                             {node(i, 2, k), node(i + 1, 2, k), node(i + 1, 2, k + 1), node(i, 2, k + 1)})
                            south.push_back(corner);
                    if (j >= 2 && i == 1)
                        for (const int corner :
                             {node(2, j, k), node(2, j + 1, k), node(2, j + 1, k + 1), node(2, j, k + 1)})
                            west.push_back(corner);
                }
        const int count = int(values.size());
        open({base("Base", 3,
                   {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}),
                    with(zone("Air", {nodes * nodes * layers, count, 0}, lattice(nodes, nodes, layers)),
                         {section("Cells", hexa8, {1, count}, {connectivity(cells)}),
                          section("Quads", quad4, {count + 1, count + 8}, {connectivity([&] {
                                      Longs both = south;
                                      both.insert(both.end(), west.begin(), west.end());
                                      return both;
                                  }())}),
                          solution("Flow", {location("CellCenter"), array("Pressure", values)}),
                          conditions({condition("South", "FaceCenter", {count + 1, count + 4}),
                                      condition("West", "FaceCenter", {count + 5, count + 8})})})})});
        run("ISO CLIP:Part\n  Location List = South\n  ISO CLIP LIMITER:Low\n    Variable = Pressure\n"
            "    Limiter Operation = Less Or Equal To\n    Value = " +
            std::to_string(limit) + " [Pa]\n  END\nEND\n");
        EXPECT_NEAR(calculate("area", "Part"), areaBelow, 1e-4);
    }
}
