/*
 * Writes a small duct mesh with chosen speeds and temperatures, opens it as results, and compares
 * integrals and averages on its boundaries with values worked out by hand. Fields depend on x and
 * z alone, and one node order serves both the values and the boundary node lists. Each case opens
 * its own duct before it evaluates anything.
 */
#include "Corvane/src/loading/tests/CgnsWriters.h"

namespace yol {

// A duct of 8 m x 2 m x 6 m between two walls, with a node each metre.
class InletRims : public CgnsWriters {
  protected:
    static constexpr int along = 8, deep = 2, high = 6;
    using Field = std::function<double(int x, int z)>;

    // x runs fastest, then y, then z, so the node at (x, y, z) has the index x + 9 * (y + 3 * z).
    // The values of all fields and the numbers in side() depend on this order.
    static Reals list(const Field& field) {
        Reals values;
        for (int z = 0; z <= high; ++z)
            for (int y = 0; y <= deep; ++y)
                for (int x = 0; x <= along; ++x)
                    values.push_back(field(x, z));
        return values;
    }
    // Point lists count from 1, hence the added one. Nodes on a rim belong to two sides: that at x
    // = 0, z = 0 is in both "In" and "Wall".
    static Node side(const std::string& name, const char* type, const Field& isThere) {
        const Reals areThere = list(isThere);
        Ints nodes;
        for (size_t i = 0; i < areThere.size(); ++i)
            if (areThere[i] != 0)
                nodes.push_back(int(i) + 1);
        return {name, "BC_t", type, {{"PointList", "IndexArray_t", nodes}}};
    }
    void openDuct(const Field& speed, const Field& temperature) {
        const Reals none = list([](int, int) { return 0; });
        open({base(
            "Base", 3,
            {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}),
             with(zone("Duct", {(along + 1) * (deep + 1) * (high + 1), along * deep * high, 0},
                       lattice(along + 1, deep + 1, high + 1)),
                  {hexahedra(along + 1, deep + 1, high + 1),
                   conditions({side("In", "BCInflow", [](int x, int) { return x == 0; }),
                               side("Out", "BCOutflow", [](int x, int) { return x == along; }),
                               side("Wall", "BCWall", [](int, int z) { return z == 0; }),
                               side("Lid", "BCWall", [](int, int z) { return z == high; })}),
                   solution("Values", {location("Vertex"), array("VelocityX", list(speed)), array("VelocityY", none),
                                       array("VelocityZ", none), array("Density", list([](int, int) { return 1; })),
                                       array("Temperature", list(temperature))})})})});
    }
};

TEST_F(InletRims, LetInAsMuchAsTheNodesBehindThemPassOn) {
    const auto isOnWall = [](int z) { return z == 0 || z == high; };
    // With density 1, the flow is the sum of the speeds over z, times the depth. Behind the first
    // inlet it is 5 * 1.2 * 2 = 12, though the inlet's own nodes would give only 10. The profile's
    // five inner values add up to 35 / 35, which gives 2.
    const struct {
        const char* name;
        Field speed;
        double massFlow;
    } cases[] = {{"one speed all over the inlet",
                  [&](int x, int z) { return isOnWall(z) ? 0
                                             : x == 0    ? 1
                                                         : double(high) / (high - 1); }, high * deep},
                 {"finite elements, which let in less at the rim", [&](int, int z) { return isOnWall(z) ? 0 : 1; },
                  (high - 1) * deep},
                 {"a developed profile", [](int, int z) { return z * (high - z) / 35.; }, 2}};
    for (const auto& [name, speed, massFlow] : cases) {
        openDuct(speed, [](int, int) { return 300; });
        EXPECT_NEAR(calculate("massFlow", "In", ""), massFlow, 1e-4) << name;
        EXPECT_NEAR(calculate("massFlow", "Out", ""), -massFlow, 1e-4) << name;
    }
}

// Solvers leave the first node of the wall as warm as that, or as what comes in: then nothing passes it.
TEST_F(InletRims, HaveTheSlopeOfTheWallBehindThem) {
    // A corner at 350 K below 300 K would itself have a slope of -50, but must take the -5 from
    // behind it. At 300 K its slope is 0, and it counts for half a cell of eight: -5 * (1 - 1 /
    // 16) = -4.6875, which the tolerance still tells from -5.
    for (const auto& [first, slope] : {std::pair(350., -5.), {300., -5 * (1 - 0.5 / along)}}) {
        openDuct([](int, int z) { return 1e-3 * z * (high - z); },
                 [&, corner = first](int x, int z) { return x > 0   ? 350 - 5 * z
                                                            : z > 0 ? 300
                                                                    : corner; });
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        EXPECT_NEAR(calculate("areaAve", "Wall", "Slope Z"), slope, 0.1) << first;
    }
}

} // namespace yol
