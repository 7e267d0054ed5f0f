// The temperature at the nodes between two materials, beside cells of any shape.

#include "Corvane/src/loading/tests/CgnsWriters.h"

using namespace yol;

namespace {

// Builds small CGNS trees of one or two blocks whose temperatures follow a known course, opens
// them, and checks what becomes of the temperature and its gradient at walls and joints. A test
// lists its cases in a table of local structs, turns each into zones, adapts their fields and
// passes the whole tree to open(), so the fields have to be complete by then. Afterwards it
// compares either the temperatures at nodes, which this fixture hands out through forNodes(), or
// values that calculate() finds on surfaces, with numbers that follow from conductivity times
// slope on both sides. Several tests also demand or rule out a text in allWarnings().
class NodesInJoints : public CgnsWriters {
  protected:
    // Calls visit(position of the domain, place of a node, temperature there).
    template <class F>
    void forNodes(F visit) {
        // The position in this list is the `side` that visitors receive. The tests below take 0
        // for the zone written first and 1 for the second, so they rely on the names coming in
        // that order.
        const std::vector<std::string> domains = TROVDI::instance()->getImp("", "")->getDomainNames();
        for (size_t side = 0; side < domains.size(); ++side) {
            const std::vector<float> values = scalar("Temperature", domains[side]);
            const TripletYOLVector& nodes = store.getGeometry(domains[side])->getVertices();
            // Values and vertices are matched by index alone, so the temperature has to be stored
            // per node, with no more values than the domain has vertices.
            for (size_t i = 0; i < values.size(); ++i)
                visit(side, nodes[i], values[i]);
        }
    }
};

} // namespace

// As much heat comes from one side as goes into the other.
TEST_F(NodesInJoints, NodesBetweenMaterialsHaveTheirTemperatureBesideAnyCells) {
    // One pair of blocks that meet at x = 3. The arrays hold a value for the first block and one
    // for the second.
    struct Way {
        const char* name;
        std::array<bool, 2> arePrisms;
        double conductivity; // of the second block; that of the first is 1
        // How far the cells rise in z per metre along x, in each block.
        std::array<double, 2> lean{};
        bool isFluid = true;       // the first block
        double alongJoint = 0.0;   // another conductivity there, of the second block, if the file tells it by direction
        bool isFirstAlike = false; // then the file has a single conductivity of the first block
        bool isConductivityKnown = true;
    };
    // The conductivities vary, but the heat along x stays 10 W/m^2 in all cases, so the
    // temperature expected in the joint is the same for the whole table.
    for (const Way& way : {Way{"hexahedra", {false, false}, 10},
                           {"prisms beside hexahedra", {true, false}, 10},
                           {"hexahedra beside prisms", {false, true}, 1},
                           {"leaning cells", {false, false}, 2, {0.5, 0}},
                           {"leaning cells of both kinds", {false, true}, 2, {0.5, -0.3}},
                           {"two solids", {true, false}, 3, {0, 0.5}, false},
                           {"a board", {false, false}, 0.2, {}, false, 18},
                           {"a board beside metal", {false, false}, 0.2, {}, false, 18, true},
                           {.name = "two solids in a file without conductivities",
                           .arePrisms = {false, true},
                           .conductivity = 0.2,
                           .isFluid = false,
                           .isConductivityKnown = false}}) {
        SCOPED_TRACE(way.name);
        // Zero at x = 3 whatever the lean, so both blocks keep the same nodes in the joint, and
        // these keep whole numbers as y and z.
        const auto lift = [&](double x, double) { return (x - 3) * way.lean[x > 3]; };
        Nodes zones =
            BlockGrid{.blocks = {2, 1, 1},
                      .cells = {3, 4, 4},
                      .pressure =
                          [&](double x, double y, double z) {
                              // The slope along x is 10 K/m in the first block and 10 divided by
                              // the conductivity in the second: with 0.2 that is 50 K/m, and 0.2 *
                              // 50 = 10 W/m^2 again. The lift is added to z so that the
                              // temperature depends on where a leaning cell really lies. Otherwise
                              // the lean would add a slope along x that breaks the balance of
                              // heat. At x = 3 there remains 300 + 2y + 3z.
                              return 300 + 10 * (x - 3) / (x < 3 ? 1 : way.conductivity) + 2 * y + 3 * (z + lift(x, y));
                          },
                      .lift = lift,
                      .isUnstructured = true}
                .makeZones();
        for (const size_t side : {0u, 1u}) {
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    // The generated field at this place holds the temperatures from the function
                    // above. It gives up the name Pressure here, which the fluid takes for a field
                    // of its own further down.
                    part.children[1].name = "Temperature";
                    const auto addConductivity = [&](const char* name, double ofSecond) {
                        // 48 is 3 * 4 * 4, the cells of a block before any are cut into prisms.
                        part.children.push_back(array(name, Reals(48, side == 0 ? 1 : ofSecond)));
                    };
                    // With directions, X gets the conductivity across the joint and Y and Z the
                    // one along it. In the boards these are 0.2 and 18 on the second side, so a
                    // result that mixed them up would miss the expected temperature by far. The
                    // first block has 1 in all directions, and isFirstAlike merely decides whether
                    // it says so in one field or in three.
                    const bool isByDirection = way.alongJoint > 0 && !(side == 0 && way.isFirstAlike);
                    if (way.isConductivityKnown)
                        addConductivity(isByDirection ? "ThermalConductivityX" : "ThermalConductivity",
                                        way.conductivity);
                    for (const char* name : {"ThermalConductivityY", "ThermalConductivityZ"})
                        if (isByDirection)
                            addConductivity(name, way.alongJoint);
                    // Of the two blocks, just a fluid gets a pressure. That is how the files here
                    // differ between a fluid and a solid.
                    if (side == 0 && way.isFluid)
                        part.children.push_back(array("Pressure", Reals(48, 5)));
                }
            zones[side].children.push_back({"FamilyName", "FamilyName_t", side == 0 ? "First" : "Second"});
            if (way.arePrisms[side])
                cutIntoPrisms(zones[side]);
        }
        open({base("Base", 3, zones)});
        size_t count = 0;
        forNodes([&](size_t, const Triplet& place, float temperature) {
            const auto [x, y, z] = std::array{place[0], place[1], place[2]};
            // Nodes on the rim of the joint are left out. Comparing x with 3 exactly works because
            // the joint lies at a whole number that a float holds without rounding.
            if (x == 3 && y > 0 && y < 4 && z > 0 && z < 4) {
                EXPECT_NEAR(temperature, 300 + 2 * y + 3 * z, 1e-3) << y << " " << z;
                ++count;
            }
        });
        // Three values of y times three of z make 9 inner nodes, once for each side. Without this
        // count the test would pass if no node lay in the joint at all.
        EXPECT_EQ(count, 2 * 9u);
    }
}

// One conducts 1 W/m/K and the other 2, in layers of 1 m. The joint has one temperature unless the cells clearly tell
// two.
TEST_F(NodesInJoints, SolidsHaveTheirOwnTemperaturesOnBothSidesOfAGap) {
    // Temperatures of cells along x, 1 m apart, and what the nodes at x = 0 should get on each
    // side.
    struct Way {
        const char* name;
        std::array<Reals, 2> layers; // the joint lies between the last and the first
        std::array<double, 2> atJoint;
        std::array<Reals, 2> inOtherHalf{}; // where the layers have others there
    };
    // In the gap, both solids conduct 2 W/m^2 (1 * 2 K/m and 2 * 1 K/m), so half a cell further
    // the first has 306 + 1 = 307 and the second 341 - 0.5 = 340.5. Where a single temperature is
    // expected, it is the mean of the two cells beside the joint, weighted by conductivity: (1 *
    // 306 + 2 * 308) / 3 = 922 / 3 for the thin grease, and (1 * 309 + 2 * 390) / 3 = 363 for the
    // plates. Below the chip, the second solid's 2 * 2.5 = 5 W/m^2 gives 304.3 + 2.5 = 306.8 on
    // the first side.
    for (const auto& [name, layers, atJoint, inOtherHalf] :
         {Way{"a gap", {{{300, 302, 304, 306}, {341, 342, 343, 344}}}, {307, 340.5}},
          {"a gap beside a single layer", {{{300, 302, 304, 306}, {341}}}, {307, 340.5}},
          {"grease that resists as much as the cells", {{{300, 302, 304, 306}, {309, 310, 311, 312}}}, {307, 308.5}},
          {"grease that hardly resists", {{{300, 302, 304, 306}, {308, 309, 310, 311}}}, {922. / 3, 922. / 3}},
          {"grease below a small chip, from which heat spreads",
           {{{300, 300.3, 301.3, 304.3}, {341.25, 343.75, 346.25, 348.75}}},
           {306.8, 340}},
          {"plates that have just met", {{{300, 300, 300, 309}, {390, 400, 400, 400}}}, {363, 363}},
          {"friction", {{{300, 301, 303, 306}, {300}}}, {302, 302}},
          {"heat that comes from a third solid beside the joint",
           {{{300, 302, 304, 306}, {342, 343, 344, 345}}},
           {330, 330},
           {{{306, 306, 306, 306}, {342, 346, 350, 354}}}}}) {
        SCOPED_TRACE(name);
        Nodes zones;
        for (const size_t side : {0u, 1u}) {
            const int count = int(layers[side].size());
            Reals temperatures;
            for (int row = 0; row < 4; ++row) {
                // The four rows of cells form a square of 2 by 2. The first two rows are one half
                // of the joint and the last two the other, which may have its own layers. An empty
                // array means that both halves are alike.
                const Reals& ofRow = row < 2 || inOtherHalf[side].empty() ? layers[side] : inOtherHalf[side];
                temperatures.insert(temperatures.end(), ofRow.begin(), ofRow.end());
            }
            // Three nodes in both directions along the joint make 9 * (count + 1) nodes and 4 *
            // count cells. The first zone starts at x = -count and the second at 0, so they meet
            // at x = 0 even if one of them has a single layer.
            zones.push_back(with(
                zone(side == 0 ? "First" : "Second", {9 * (count + 1), 4 * count, 0},
                     lattice(count + 1, 3, 3, side == 0 ? -count : 0)),
                {hexahedra(count + 1, 3, 3),
                 solution("Fields", {location("CellCenter"), array("Temperature", temperatures),
                                     array("ThermalConductivity", Reals(temperatures.size(), side == 0 ? 1 : 2))})}));
        }
        open({base("Base", 3, zones)});
        forNodes([&](size_t side, const Triplet& place, float temperature) {
            if (place.x() == 0) {
                // Here the nodes on the rim are compared, too, since the temperatures don't vary
                // along the joint in what is expected.
                EXPECT_NEAR(temperature, atJoint[side], 1e-3) << side;
            }
        });
        // None of these joints may give rise to a warning, neither those with two temperatures nor
        // those with one.
        EXPECT_EQ(allWarnings(), "");
    }
}

// A heater covers a part of the first solid, and a film of grease or nothing lies in the joint. Each cell of 1 m passes
// on what comes into it, as a solver leaves them.
TEST_F(NodesInJoints, SolidsHaveTheirOwnTemperaturesHoweverUnevenlyHeatPassesAGap) {
    constexpr size_t wide = 8, deep = 4;
    using Layer = std::array<double, wide>;
    Layer heat; // through the joint, W/m^2
    // Falls from about 5.45 W/m^2 in the first column to 0.55 in the last without changing its
    // sign, so heat passes from the first solid to the second everywhere, but ten times as much at
    // one end as at the other.
    for (size_t i = 0; i < wide; ++i)
        heat[i] = 3 + 2.5 * std::cos(std::numbers::pi * (double(i) + 0.5) / wide);
    struct Way {
        const char* name;
        double resistance; // m^2 K/W
        // The temperatures are always made with these. Whether the file contains them is up to
        // areKnown.
        std::array<double, 2> conductivities;
        bool areKnown, areInOneFamily = false;
    };
    for (const auto& [name, resistance, conductivities, areKnown, areInOneFamily] :
         {Way{"grease", 3, {1, 1}, false}, Way{"grease between unlike metals", 3, {1, 4}, false},
          Way{"the same where the file tells how they conduct", 3, {1, 4}, true},
          Way{"grease between parts of one family", 3, {1, 1}, false, true}, Way{"nothing", 0, {1, 1}, false},
          Way{"nothing between unlike metals", 0, {4, 1}, true}}) {
        SCOPED_TRACE(name);
        Nodes zones;
        std::array<Layer, 2> atJoint{};
        for (const size_t side : {0u, 1u}) {
            const double conductivity = conductivities[side], leaves = side == 0 ? 1 : -1;
            std::vector<Layer> layers(deep + 1); // the first one beyond the joint, if that went on as the solid does
            for (size_t i = 0; i < wide; ++i) {
                // The second solid's first cells get 300 K in all columns, as the half cell's drop
                // is added here and taken off again for layers[1]. The first solid's side of the
                // joint lies above the second's by heat times resistance: with 3 m^2 K/W, that is
                // 16.4 K in the first column and 1.6 K in the last. Without resistance both sides
                // agree.
                atJoint[side][i] = 300 + heat[i] * (0.5 / conductivities[1] + (side == 0 ? resistance : 0));
                // Layers are counted away from the joint on both sides, and `leaves` tells whether
                // it gets warmer that way (first solid) or colder (second). Layers 0 and 1 lie
                // half a metre on either side of the joint, so their difference is the heat
                // divided by the conductivity.
                layers[0][i] = atJoint[side][i] - leaves * heat[i] / conductivity / 2;
                layers[1][i] = atJoint[side][i] + leaves * heat[i] / conductivity / 2;
            }
            for (size_t layer = 1; layer < deep; ++layer)
                for (size_t i = 0; i < wide; ++i) {
                    const Layer& own = layers[layer];
                    // At both ends a column takes itself for the missing neighbour, so no heat
                    // leaves there.
                    const double fromBesides = own[i > 0 ? i - 1 : i] + own[std::min(i + 1, wide - 1)] - 2 * own[i];
                    // Solves the steady balance of a cell for the next layer: what its four
                    // neighbours have together is four times its own temperature. The conductivity
                    // cancels out because it is uniform within a solid. Each layer needs the two
                    // before it, so they have to be filled in this order.
                    layers[layer + 1][i] = 2 * own[i] - layers[layer - 1][i] - fromBesides;
                }
            Reals temperatures;
            for (size_t row = 0; row < 2 * wide; ++row)
                for (size_t i = 0; i < deep; ++i)
                    temperatures.push_back(layers[side == 0 ? deep - i : i + 1][row % wide]);
            Node fields = solution("Fields", {location("CellCenter"), array("Temperature", temperatures)});
            if (areKnown)
                fields.children.push_back(
                    array("ThermalConductivity", Reals(temperatures.size(), conductivities[side])));
            zones.push_back(with(zone(side == 0 ? "First" : "Second", {(deep + 1) * (wide + 1) * 3, 2 * deep * wide, 0},
                                      lattice(deep + 1, wide + 1, 3, side == 0 ? -int(deep) : 0)),
                                 {hexahedra(deep + 1, wide + 1, 3), fields}));
            // Both zones get the same family, so they can't be told apart as two materials by that
            // name.
            if (areInOneFamily)
                zones.back().children.push_back({"FamilyName", "FamilyName_t", "Parts"});
        }
        open({base("Base", 3, zones)});
        forNodes([&](size_t side, const Triplet& place, float temperature) {
            if (const auto i = size_t(place.y()); place.x() == 0 && i > 0 && i < wide) {
                // A node lies between columns i - 1 and i, so it should have the mean of what both
                // have at the joint. The tolerance of 0.5 K is wide because the heat varies along
                // the joint, but still small against the steps that the grease makes where much
                // heat passes.
                EXPECT_NEAR(temperature, (atJoint[side][i - 1] + atJoint[side][i]) / 2, 0.5) << side << " " << i;
            }
        });
    }
}

// The wall has 318 K. Metal gets 10 K warmer on the first metre from there, and the first cells of the water reach 1 m.
// Its own nodes on the wall have that temperature where it gets to it within its cells.
TEST_F(NodesInJoints, MetalTellsTheTemperatureOfAWallUnderAFilm) {
    // A case with water or gas before x = layers and metal behind it. Both have cells of 1 m, so
    // the middles of the first ones lie 0.5 m from the wall.
    struct Way {
        const char* name;
        double conductivity;   // of the water; that of the metal is 10
        double besideWall;     // at the water's own nodes there
        int layers = 3;        // on each side
        double made = 0;       // heat: how much less the metal warms up on each further metre
        double lean = 0;       // of its cells
        bool isCoated = false; // by a layer of cells that makes none, and conducts a tenth
        double first = 300;    // in the first cells of the water
        double cools = 0;      // the water, on each further metre
        double heat = 0;       // that it takes from the wall; 0 for all that the metal conducts to it
        bool isTurbulent = true;
        // The one warning that is expected of the three looked for at the end. Empty means none of
        // them.
        const char* told = "";
        double off = 0.01; // the temperature of the wall, where both sides conduct nearly the same heat
    };
    // The metal's first cells tell 10 * 10 = 100 W/m^2 in all cases, and the fluid's own first
    // cells tell conductivity * (318 - first) / 0.5. Where `heat` is given, it is this second
    // number: 0.6 * 18 / 0.5 = 21.6 beside the thin plate, 10 * 10 / 0.5 = 200 for the wall that
    // makes heat, and 4 * 10 / 0.5 = 80 for the one that radiates. In the last case the
    // conductivity is chosen so that both numbers are 100.
    for (const Way& way :
         {Way{"wall functions", 0.6, 300},
          {"the same where nothing tells how the water conducts", 0, 300},
          {.name = "the same beside a thin plate",
          .conductivity = 0.6,
          .besideWall = 300,
          .layers = 1,
          .heat = 0.6 * 18 / 0.5,
          .told = "thinner than the first cells"},
          {"the same beside a winding that makes heat", 0.6, 300, 4, 2.5},
          {"the same where its cells lean", 0.6, 300, 4, 2.5, 0.6},
          {"the same with a coat", 0.6, 300, 5, 2.5, 0, true},
          {.name = "the same where the water gets colder away from the wall",
          .conductivity = 0.6,
          .besideWall = 300,
          .cools = 20},
          {.name = "the same where it gets warmer", .conductivity = 0.6, .besideWall = 300, .cools = -20},
          {.name = "a gas at rest that lets radiation through",
          .conductivity = 1,
          .besideWall = 318,
          .first = 308,
          .cools = 20,
          .heat = 20,
          .isTurbulent = false},
          {.name = "a gas in which radiation reaches the wall, beside cells far thicker than the layer that it warms",
          .conductivity = 0.6,
          .besideWall = 300,
          .heat = 0.6 * 18 / 0.5,
          .isTurbulent = false,
          .told = "conducts more"},
          {.name = "a coat or a wall that makes heat, beside cells far thicker than the layer that it warms",
          .conductivity = 10,
          .besideWall = 300,
          .isTurbulent = false,
          .told = "as through a coat"},
          {.name = "a coat", .conductivity = 10, .besideWall = 300, .first = 300, .cools = 10, .isTurbulent = false},
          {.name = "a wall that makes heat",
          .conductivity = 10,
          .besideWall = 318,
          .first = 308,
          .cools = 20,
          .heat = 200,
          .isTurbulent = false},
          {.name = "a wall that radiates a fifth of the heat",
          .conductivity = 4,
          .besideWall = 318,
          .first = 308,
          .cools = 20,
          .heat = 80,
          .isTurbulent = false,
          .off = 1},
          {"cells through which the water conducts all the heat", 10 * 10 * 0.5 / 18, 318}}) {
        SCOPED_TRACE(way.name);
        const auto temperature = [&](double x, double y, double) { // as finite volumes have it
            // Depth counts from the wall into the solid. A coat takes up its first metre, so the
            // metal starts one metre later, since the flag counts as 1.
            const double depth = x - way.layers, inMetal = depth - way.isCoated;
            // Half a metre before the wall this gives `first`, and each metre further into the
            // fluid takes `cools` off. The coat rises by 100 K/m, which with its conductivity of 1
            // is the same 100 W/m^2 that the metal conducts.
            if (inMetal < 0)
                return 2 * y + (depth < 0 ? way.first + way.cools * (depth + 0.5) : 318 + 100 * depth);
            // The last term vanishes in the first cell, at 0.5 m. With made = 2.5 the next cells
            // are 7.5 K and then 5 K warmer than the one before, so the rise shrinks by 2.5 K per
            // metre as heat made inside joins in.
            return 2 * y + 318 + 100 * way.isCoated + 10 * inMetal - way.made * (inMetal * inMetal - 0.25) / 2;
        };
        const auto lift = [&](double x, double) { return std::max(x - way.layers, 0.) * way.lean; };
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {way.layers, 4, 2}, .pressure = temperature, .lift = lift}
                          .makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    // Has to come before the new Pressure is added below, or the solution would
                    // hold two fields of that name.
                    std::ranges::find(part.children, "Pressure", &Node::name)->name = "Temperature";
                    const auto add = [&, count = size_t(8 * way.layers)](const char* name, double value) {
                        part.children.push_back(array(name, Reals(count, value)));
                    };
                    if (side == 0) {
                        add("Pressure", 5);
                        add("HeatFlux", 100);
                        add("TurbulentEnergyKinetic", way.isTurbulent ? 4 : 0);
                        add("TurbulentDissipation", way.isTurbulent ? 6.4 : 0);
                    }
                    // A conductivity of 0 stands for a file that has no such field for the water.
                    if (side == 1 || way.conductivity > 0)
                        add("ThermalConductivity", side == 0 ? way.conductivity : 10);
                    // Relies on the conductivity being the field added last, and on x running
                    // fastest among the cells: those whose index is a multiple of the number of
                    // layers touch the wall. They get 1 instead of 10.
                    if (side == 1 && way.isCoated)
                        for (auto& values = std::get<Reals>(part.children.back().data); double& value : values)
                            if ((&value - values.data()) % way.layers == 0)
                                value = 1;
                }
        open({base("Base", 3, zones)});
        forNodes([&](size_t side, const Triplet& place, float temperature) {
            if (place.x() == float(way.layers) && place.y() > 0 && place.y() < 4) {
                // The volume's own nodes may keep the temperature of the water's cells, such as
                // 300 K, while those of the metal have the wall's 318 K.
                EXPECT_NEAR(temperature, (side == 0 ? way.besideWall : 318) + 2 * place.y(), way.off) << side;
            }
        });
        run("POINT CLOUD:Dots\n  Location List = Block 1 to Block 2\nEND\n"); // as colours and isolines there
        // On the surfaces, unlike at the nodes just checked, both sides must show the wall's
        // temperature: 318 K at y = 0 up to 326 K at y = 4, and 322 K on average. A water node
        // left at 300 K would pull the minimum down.
        for (const char* place : {"Block 1 to Block 2", "Block 2 to Block 1", "Dots"}) {
            EXPECT_GT(calculate("minVal", place, "Temperature"), 317.9 - way.off) << place;
            EXPECT_LT(calculate("maxVal", place, "Temperature"), 326.1 + way.off) << place;
        }
        EXPECT_NEAR(calculate("areaAve", "Block 1 to Block 2", "Temperature"), 322, way.off);
        EXPECT_NEAR(calculate("areaAve", "Block 2 to Block 1", "Temperature"), 322, way.off);
        EXPECT_EQ(allWarnings().find("the temperatures of their own cells"), std::string::npos)
            << "both sides have one";
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // Without a conductivity no heat can be worked out from the slope, so neither the heat nor
        // the warnings are compared then.
        if (way.conductivity > 0) {
            // If the case names no heat, the metal's side sets the measure. The first cell there
            // conducts 1 if it is coated and 10 otherwise.
            const double heat = way.heat > 0
                                    ? way.heat
                                    : (way.isCoated ? 1 : 10) * calculate("areaAve", "Block 2 to Block 1", "Slope X");
            EXPECT_NEAR(calculate("areaAve", "Block 1 to Block 2", "Slope X") * way.conductivity, heat, 0.1);
            for (const std::string told : {"thinner than the first cells", "conducts more", "as through a coat"})
                EXPECT_EQ(allWarnings().find(told) < std::string::npos, told == way.told) << allWarnings();
        }
    }
}

// The metal conducts 100 W/m^2 to a wall that has 318 K and a condition in the file. The first cells of the water reach
// 1 m and have 300 K, as all others do. So they tell no heat, and hold unless the water takes just that from such a
// wall.
TEST_F(CgnsWriters, AFlowTakesTheHeatOfMetalBehindAWallWhereNothingLiesBetween) {
    // The water's half cell would conduct conductivity * 18 / 0.5 to the wall. For 100 * 0.5 / 18
    // = 2.78 W/m/K that is just the metal's 100 W/m^2, and so the slope has to show it. With 5 it
    // would be 180 and with 2 it would be 72. Neither agrees, so the slope stays at the 0 of the
    // uniform cells.
    const struct {
        const char* name;
        double conductivity; // of the water
        double heat;
        bool isJointListed = true;
    } ways[] = {{"a bare wall", 100 * 0.5 / 18, 100},
                {"the same without a joint in the file", 100 * 0.5 / 18, 100, false},
                {"a coat or a heater", 5, 0},
                {"radiation or eddies", 2, 0}};
    for (const auto& [name, conductivity, heat, isJointListed] : ways) {
        SCOPED_TRACE(name);
        const auto temperature = [&](double x, double, double) { return x < 3 ? 300 : 318 + 10 * (x - 3); };
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 4, 4}, .pressure = temperature}.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children) {
                if (part.label == "FlowSolution_t") {
                    std::ranges::find(part.children, "Pressure", &Node::name)->name = "Temperature";
                    part.children.push_back(array("ThermalConductivity", Reals(48, side == 0 ? conductivity : 10)));
                    if (side == 0)
                        part.children.push_back(array("Pressure", Reals(48, 5)));
                }
                // The wall condition borrows its place from the joint that the block already has,
                // so it covers the same faces. Both blocks get a condition of the same name.
                if (part.label == "ZoneBC_t")
                    for (const Node& joint : zones[side].children)
                        if (joint.label == "ZoneGridConnectivity_t")
                            part.children.push_back({"Plate", "BC_t", "BCWall", {joint.children[0].children[0]}});
            }
        // Comes after the conditions have copied their place from the joints. Erased earlier,
        // these would leave the walls without one.
        if (!isJointListed)
            for (Node& zone : zones)
                std::erase_if(zone.children, [](const Node& part) { return part.label == "ZoneGridConnectivity_t"; });
        open({base("Base", 3, zones)});
        // Plate exists in both blocks, so the group is limited to the domain of the water. The
        // metal's slope would otherwise enter the average.
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n"
            "SURFACE GROUP:Wet\n  Location List = Plate\n  Domain List = Block 1\nEND\n");
        EXPECT_NEAR(calculate("areaAve", "Wet", "Slope X") * conductivity, heat, 0.1);
    }
}

// The metal conducts 100 W/m^2 to water whose nodes lie 1 m apart. Those in the joint have the temperature of the wall.
TEST_F(CgnsWriters, AFlowTakesTheHeatOfMetalAlsoWithTemperaturesAtTheNodes) {
    // The first entry of `cooler` belongs to the wall itself, and the others to nodes 1, 2 and 3 m
    // away from it. Conductivity times the second entry is what the water's first cells tell: 10 *
    // 10 = 100 for water at rest, 10 * 5 = 50 for the wall that radiates, but just 0.6 * 20 = 12
    // with wall functions, where the metal's 100 has to win.
    const struct {
        const char* name;
        double conductivity;          // of the water
        std::array<double, 4> cooler; // than the wall, from there
        bool isTurbulent;
        double heat; // that it takes
        const char* told = "";
    } ways[] = {
        {"wall functions", 0.6, {0, 20, 20.5, 20.8}, true, 100},
        {"water at rest", 10, {0, 10, 20, 30}, false, 100},
        {"a wall that radiates, too", 10, {0, 5, 10, 15}, false, 50, "conducts more"},
        {"a wall that makes heat", 10, {0, 20, 40, 60}, false, 200},
        {"a wall that makes heat below a thin layer", 10, {0, 20, 20.5, 20.8}, true, 202.7, "thinner than the first"}};
    for (const auto& [name, conductivity, cooler, isTurbulent, heat, told] : ways) {
        SCOPED_TRACE(name);
        const auto temperature = [&](double x, double, double) {
            // The nodes have whole x, so 3 - x is a valid index from 1 to 3 on the water's side.
            // At x = 3 both blocks get 330 K.
            return 330 + (x < 3 ? -cooler[size_t(3 - x)] : 10 * (x - 3));
        };
        Nodes zones =
            BlockGrid{.blocks = {2, 1, 1}, .cells = {3, 4, 4}, .pressure = temperature, .finished = {1, 2}}.makeZones();
        for (const size_t side : {0u, 1u})
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    std::ranges::find(part.children, "Pressure", &Node::name)->name = "Temperature";
                    const auto add = [&](const char* field, double value) {
                        // 100 is 4 * 5 * 5, the nodes of a block rather than its 48 cells.
                        part.children.push_back(array(field, Reals(100, value)));
                    };
                    add("ThermalConductivity", side == 0 ? conductivity : 10);
                    if (side == 0) {
                        add("Pressure", 5);
                        add("TurbulentEnergyKinetic", isTurbulent ? 4 : 0);
                        add("TurbulentDissipation", isTurbulent ? 6.4 : 0);
                    }
                }
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // The extremes show that the heat is right all over the joint, its rim included, and not
        // merely on average.
        for (const char* function : {"areaAve", "minVal", "maxVal"})
            EXPECT_NEAR(calculate(function, "Block 1 to Block 2", "Slope X") * conductivity, heat, 0.01 * heat);
        for (const std::string each : {"thinner than the first", "conducts more"})
            EXPECT_EQ(allWarnings().find(each) < std::string::npos, each == told) << allWarnings();
    }
}

// A plate that cools down through its far side gives 77 W/m^2 off from the nodes in the joint alone. Air takes 0.5
// W/m^2, which the plate's balance can't tell from nothing.
TEST_F(CgnsWriters, NameMetalThatConductsMoreOnlyWhereItsBalanceTellsThat) {
    constexpr double capacity = 2e6, conductivity = 10, ofAir = 0.03;                 // J/m^3/K, W/m/K
    constexpr double bend = std::numbers::pi / 8;                                     // the plate is 4 m thick
    // A cosine of this bend decays at this rate in the plate, so the temperatures satisfy its heat
    // equation exactly. The step is chosen to make the exponent 0.4, which leaves 67 % of the
    // excess temperature after each one. Half a metre of plate at 100 K of excess loses 2e6 * 0.5
    // * rate * 100 = 77 W/m^2.
    constexpr double rate = conductivity * bend * bend / capacity, step = 0.4 / rate; // 1/s, s
    for (const double radiated : {0., 20.}) {                                         // W/m^2
        SCOPED_TRACE(radiated);
        const auto findTemperature = [&](double x, int timestep) { // 4 m: the joint
            const double inJoint = 100 * std::exp(-0.4 * timestep);
            // The cosine is level at the joint and zero at the far side, 4 m on, so by itself it
            // conducts nothing to the joint. Just the term with `radiated` adds a slope there: 20
            // / 10 = 2 K/m, or 20 W/m^2. In the air the slope is 0.05 / 0.03 K/m, which makes the
            // 0.05 W/m^2 expected below.
            return 300 + (x < 4 ? inJoint - 0.05 / ofAir * (4 - x)
                                : inJoint * std::cos(bend * (x - 4)) + radiated / conductivity * (x - 4));
        };
        Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {4, 4, 4}, .steps = 3, .finished = {1, 2}}.makeZones();
        for (const size_t side : {0u, 1u}) {
            // Counts the solutions of one zone, which stand in the order of time, and starts again
            // for the other.
            int timestep = 0;
            for (Node& part : zones[side].children)
                if (part.label == "FlowSolution_t") {
                    Reals temperatures;
                    // A block has 5 * 5 * 5 nodes with x running fastest, so the remainder is the
                    // distance from its first plane. The second block begins at 4 m.
                    for (int node = 0; node < 125; ++node)
                        temperatures.push_back(findTemperature(double(4 * side) + node % 5, timestep));
                    const auto add = [&](const char* field, double value) {
                        part.children.push_back(array(field, Reals(125, value)));
                    };
                    *std::ranges::find(part.children, "Pressure", &Node::name) = array("Temperature", temperatures);
                    add("ThermalConductivity", side == 0 ? ofAir : conductivity);
                    add("Density", side == 0 ? 1 : 4000);
                    // Density times this gives the heat capacity per volume: 4000 * 500 = 2e6
                    // J/m^3/K in the plate and 1 * 1000 in the air.
                    add("SpecificHeatPressure", side == 0 ? 1000 : capacity / 4000);
                    if (side == 0)
                        add("Pressure", 5);
                    ++timestep;
                }
        }
        // The times are needed to turn the differences between steps into rates. They stand beside
        // the zones in the base.
        zones.push_back(
            {"Times", "BaseIterativeData_t", Ints{3}, {array("TimeValues", Reals{step, 2 * step, 3 * step})}});
        open({base("Base", 3, zones)});
        run("> load timestep=2\nUSER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = "
            "Temperature\nEND\n");
        EXPECT_NEAR(calculate("areaAve", "Block 1 to Block 2", "Slope X") * ofAir, 0.05, 0.001);
        EXPECT_EQ(allWarnings().find("conducts more") != std::string::npos, radiated > 0) << allWarnings();
    }
}

// The middles of the first cells lie 0.5 m above the wall. Eddies grow with that distance where they carry the heat.
TEST_F(CgnsWriters, NameAWallWhoseHeatIsHiddenInItsFirstCells) {
    struct Way {
        const char* name;
        // The pair tells in one of three ways how strong the eddies are. The first two cases agree
        // by the usual relation between dissipation and frequency: 0.09 * 4 * 18 = 6.48, close to
        // the 6.4 given as dissipation.
        std::array<const char*, 2> fields; // besides the velocity: the second tells how fast the first is lost
        std::array<double, 2> values;
        const char *place = "Low Z", *variable = "Temperature";
        bool isTold = false;
        double hot = 0; // how much warmer the first cells are
        bool isAtNodes = false;
    };
    const std::array energy = {"TurbulentEnergyKinetic", "TurbulentDissipation"};
    // No case changes the grid. Thick or thin is a matter of the turbulence: energy squared over
    // dissipation is 16 / 6.4 = 2.5 in the thick cells, but 0.0001 / 0.04 = 0.0025 in those within
    // the layer that conducts.
    for (const auto& [name, fields, values, place, variable, isTold, hot, isAtNodes] :
         {Way{"thick cells", energy, {4, 6.4}, "Low Z", "Temperature", true},
          Way{"thick cells, by the frequency",
              {energy[0], "TurbulentDissipationRate"},
              {4, 18},
              "Low Z",
              "Temperature",
              true},
          Way{"thick cells, by the viscosity",
              {"ViscosityEddy", "ViscosityMolecular"},
              {2, 0.1},
              "Low Z",
              "Temperature",
              true},
          Way{"a plane beside it", energy, {4, 6.4}, "Beside"},
          Way{"another gradient", energy, {4, 6.4}, "Low Z", "Pressure"},
          Way{"cells in the layer that conducts", energy, {0.01, 0.04}}, Way{"no turbulence", energy, {0, 0}},
          Way{"a layer of a laminar flow", energy, {0, 0}, "Low Z", "Temperature", true, 200},
          Way{"thick cells at an insulated wall", energy, {4, 6.4}, "Low Z", "Temperature", false, 20},
          Way{"thick cells, at their nodes", energy, {4, 6.4}, "Low Z", "Temperature", true, 0, true},
          Way{"no turbulence at the nodes", energy, {0, 0}, "Low Z", "Temperature", false, 0, true},
          Way{"a layer of a laminar flow, at the nodes", energy, {0, 0}, "Low Z", "Temperature", true, 200, true}}) {
        SCOPED_TRACE(name);
        // Values per edge of the cube: 4 cells, or 5 nodes if the solution lies there.
        const size_t row = isAtNodes ? 5 : 4;
        Nodes zones = BlockGrid{.blocks = {1, 1, 1},
                                .cells = {4, 4, 4},
                                .hasVelocity = true,
                                .finished = isAtNodes ? std::set{1} : std::set<int>()}
                          .makeZones();
        for (Node& part : zones[0].children)
            if (part.label == "FlowSolution_t") {
                // The temperature starts as a copy of the pressure, which stays because one case
                // takes its gradient. The standard lets push_back take an element of the same
                // vector.
                part.children.push_back(std::ranges::find(part.children, "Pressure", &Node::name)[0]);
                part.children.back().name = "Temperature";
                // x and y run before z, so the first row * row values are the layer at Low Z: the
                // cells next to the wall, or the nodes on it.
                for (size_t cell = 0; cell < row * row; ++cell)
                    std::get<Reals>(part.children.back().data)[cell] += hot;
                for (const size_t i : {0u, 1u})
                    part.children.push_back(array(fields[i], Reals(row * row * row, values[i])));
            }
        open({base("Base", 3, zones)});
        // Drops what opening the file may have warned of, so that the count below covers the
        // gradient alone.
        warnings.clear();
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = " + std::string(variable) +
            "\nEND\nPLANE:Beside\n  Option = XY Plane\n  Z = 1 [m]\nEND\n");
        // Asks for two components of the same gradient on the same place, which must not repeat
        // the warning.
        for (const char* component : {"Slope X", "Slope Z"})
            calculate("areaInt", place, component);
        const std::string told = allWarnings(), text = "thinner than the first cells";
        EXPECT_EQ(told.find(text) != std::string::npos, isTold) << told;
        // The first and the last find agree if the text occurs once. They also do if it is absent,
        // as both are npos then.
        EXPECT_EQ(told.find(text), told.rfind(text)) << "once";
    }
}

// Heat takes `density` seconds to pass the first cells, and the next timestep comes after 1 s.
TEST_F(CgnsWriters, NameAWallWhoseHeatChangesFasterThanItPassesTheFirstCells) {
    // With a conductivity and a specific heat of 1 and cells of 1 m, the time to pass a cell is
    // density * 1 * 1^2 / 1. It is 1 s in the first case, as long as the timestep, and 0.01 s in
    // the second.
    const struct {
        const char* name;
        double density, first, others; // the latter: how much warmer the cells get
        bool isTold = false;
    } cases[] = {{"a gas that is let out", 1, 5, 0, true},
                 {"as fast, in thin cells", 0.01, 5, 0},
                 {"a flow that gets warmer everywhere", 1, 5, 5}};
    for (const auto& [name, density, first, others, isTold] : cases) {
        SCOPED_TRACE(name);
        constexpr size_t layer = 16;
        Nodes zones = BlockGrid{.blocks = {1, 1, 1},
                                .cells = {4, 4, 4},
                                .pressure = [](double, double, double z) { return 300 + z; },
                                .hasVelocity = true}
                          .makeZones();
        const auto solution = std::ranges::find(zones[0].children, "FlowSolution_t", &Node::label);
        for (const auto& [field, value] :
             {std::pair("ThermalConductivity", 1.), {"Density", density}, {"SpecificHeatPressure", 1.}})
            solution->children.push_back(array(field, Reals(4 * layer, value)));
        // Looked up after the other fields are added, as push_back may move the children and leave
        // an earlier iterator dangling.
        const auto temperature = std::ranges::find(solution->children, "Pressure", &Node::name);
        temperature->name = "Temperature";
        solution->name = "Step0";
        // Copied once the first step has its name and all its fields, so the second one differs in
        // nothing but its own name and the temperatures changed below.
        Node next = *solution;
        next.name = "Step1";
        auto& values = std::get<Reals>(std::ranges::find(next.children, "Temperature", &Node::name)->data);
        // The first 16 values are the cells at Low Z. They get `first` warmer and the rest
        // `others`. With 5 for both, the wall's cells don't change against the flow, and no
        // warning may come.
        for (size_t cell = 0; cell < values.size(); ++cell)
            values[cell] += cell < layer ? first : others;
        // May move the children and so ends the use of `solution` and `temperature`, which point
        // into them.
        zones[0].children.push_back(next);
        zones.push_back({"Times", "BaseIterativeData_t", Ints{2}, {array("TimeValues", Reals{1, 2})}});
        open({base("Base", 3, zones)});
        warnings.clear();
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        calculate("areaInt", "Low Z", "Slope Z");
        EXPECT_EQ(allWarnings().find("changes faster than heat passes") != std::string::npos, isTold) << allWarnings();
    }
}
