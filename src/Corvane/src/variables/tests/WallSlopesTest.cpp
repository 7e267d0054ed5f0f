#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/loading/tests/HotWall.h"

using namespace yol;

namespace {

// Metal from x = -1 m to 0, and air that flows along it. At its wall the air has the means of half a cell, and the
// wall's own values beside them, and so has the metal if `areInMetal`. 1600 W/m^2 pass the metal from the wall "Hot"
// on, and go on through a layer of the air that is far thinner than its cells.
void writeMetalInWind(const std::string& file, bool areInMetal) {
    using namespace resultswriter;
    struct Part {
        const char *name, *type, *end, *wall;
        int cells; // from one end to the other
        double from, size;
        float conductivity, ofWall, shownOnWall;
        float (*temperature)(double x);
    };
    const Part parts[] = {
        {"Metal", "Solid", "Hot", "Metal end", 1, -1, 1, 16, 400, areInMetal ? 375.F : 400.F,
         [](double x) { return float(300 - 100 * x); }},
        {"Air", "Fluid", "Far", "Air joint", 4, 0, 2, 0.03F, 300, 280, [](double x) { return float(280 - x); }}};
    Model model;
    for (const Part& part : parts) {
        BlockMesh mesh;
        mesh.cells = {part.cells, 4, 1};
        mesh.position = [&](double i, double j, double k) { return Position{part.from + part.size * i, j, k}; };
        mesh.surface = [&](BlockMesh::Side side, int, int, int) {
            const bool isJoint = side == (part.from < 0 ? BlockMesh::iHigh : BlockMesh::iLow);
            const bool isEnd = side == BlockMesh::iLow || side == BlockMesh::iHigh;
            return part.name + std::string(isJoint ? " joint" : isEnd ? " end" : " sides");
        };
        model.zones.push_back(mesh.makeZone(part.name, {"cells"}));
        model.zones.back().type = part.type;
        const std::string name = part.name;
        model.boundaries.push_back({name + " Joint", name, "INTERFACE", {name + " joint"}});
        model.boundaries.push_back({part.end, name, "WALL", {name + " end"}});
        model.boundaries.push_back({name + " Sides", name, "SYMMETRY", {name + " sides"}});
    }
    model.interfaces = {{"Joint", "Metal Joint", "Air Joint", Interface::Kind::general, {}, true}};
    const resultswriter::Variable conductivity{{"Thermal Conductivity", 1, "Thermal Conductivity", {1, 1, -3, -1}}},
        ofFluid{{"Dynamic Viscosity", 1, "Dynamic Viscosity", {1, -1, -1}}},
        ofEddies{{"Eddy Viscosity", 1, "Dynamic Viscosity", {1, -1, -1}}};
    ResultsWriter results(file, model);
    results.addTimestep({1});
    for (const Part& part : parts) {
        const size_t number = results.zone(part.name);
        results.write(variables::temperature, number, 1, [&](const Position& place) {
            return place[0] > part.from ? part.temperature(place[0]) : part.shownOnWall;
        });
        results.writeConstant(conductivity, number, 1, {part.conductivity});
        if (part.shownOnWall == part.ofWall)
            continue;
        const Zone& zone = results.model().zones[number];
        const auto wall = std::ranges::find(zone.surfaces, part.wall, &Surface::name);
        const std::vector<int32_t> nodes = ElementFinder(zone).surfaceVertices(*wall);
        results.writeHybrid(variables::temperature, number, 1, nodes, std::vector<float>(nodes.size(), part.ofWall));
    }
    const size_t air = results.zone("Air");
    results.writeConstant(variables::velocity, air, 1, {0, 10, 0});
    results.writeConstant(ofFluid, air, 1, {2e-5F});
    results.writeConstant(ofEddies, air, 1, {2e-3F});
    results.close();
}

// Water that flows along a floor, as a solver has it that balances the heat around the nodes. The middle of the floor
// is a heater of 400 K, the rest insulated, and far from it the water has 300 K. Returns the heat that leaves the
// heater, for a conductivity of 1 W/m/K.
double writeHeaterInFloor(const std::string& file) {
    using namespace resultswriter;
    constexpr int length = 24, height = 10, first = 8, last = 16; // in cells of 1 m
    constexpr double speed = 1;                                   // as far as heat goes within a second
    std::array<std::array<double, length + 1>, height + 1> water;
    for (auto& row : water)
        row.fill(300);
    std::fill(water[0].begin() + first, water[0].begin() + last + 1, 400);
    const auto findGain = [&](int x, int y) { // of a node
        const double beside = (1 + speed / 2) * water[y][x - 1] + (1 - speed / 2) * water[y][x + 1] - 2 * water[y][x];
        return y > 0 ? beside + water[y - 1][x] + water[y + 1][x] - 2 * water[y][x]
                     : beside / 2 + water[1][x] - water[0][x];
    };
    for (int sweep = 0; sweep < 1000; ++sweep)
        for (int y = 0; y < height; ++y)
            for (int x = 1; x < length; ++x)
                if (y > 0 || x < first || x > last)
                    water[y][x] += findGain(x, y) / (y > 0 ? 4 : 2);
    double heat = 0;
    for (int x = first; x <= last; ++x)
        heat -= findGain(x, 0);

    BlockMesh mesh;
    mesh.cells = {length, height, 2};
    mesh.position = [](double i, double j, double k) { return Position{length * i, height * j, k}; };
    mesh.surface = [](BlockMesh::Side side, int i, int, int) {
        return side == BlockMesh::jLow   ? i < first || i >= last ? "floor" : "heater"
               : side >= BlockMesh::kLow ? "sides"
                                         : "far";
    };
    Model model;
    model.zones = {mesh.makeZone("Water", {"cells"})};
    model.boundaries = {{"Floor", "Water", "WALL", {"floor"}},
                        {"Heater", "Water", "WALL", {"heater"}},
                        {"Far", "Water", "WALL", {"far"}},
                        {"Sides", "Water", "SYMMETRY", {"sides"}}};
    ResultsWriter results(file, model);
    results.addTimestep({1});
    results.write(variables::temperature, 0, 1, [&](const Position& place) {
        return float(water[size_t(std::lround(place[1]))][size_t(std::lround(place[0]))]);
    });
    results.writeConstant(variables::velocity, 0, 1, {speed, 0, 0});
    results.close();
    return heat;
}

} // namespace

class WallSlopes : public EngineFixture {};

// Whatever is shown. The first nodes off the wall take no part in the leap to its own values: where the solver models
// the thin layer there, the flow beside that has hardly any slope.
TEST_F(WallSlopes, FollowFromTheWallsOwnValues) {
    writeHotWall(folder + "wall.res");
    run("> load filename=" + folder +
        "wall.res\n"
        "USER SCALAR VARIABLE: Rise\n  Expression = Temperature - 300 [K]\nEND\n"
        "USER SCALAR VARIABLE: Twice\n  Expression = 2 * Rise\nEND\n"
        "USER VECTOR VARIABLE: Both\n  X Expression = Rise\n  Y Expression = 3 * Rise\n  Z Expression = Rise\nEND\n"
        "POINT: Beside\n  Option = XYZ\n  Point = 0.5 [m], 1 [m], 1 [m]\nEND\n");
    for (const auto& [source, slope] : {std::pair("Temperature", -100), {"Twice", -200}, {"Both Y", -300}}) {
        run("USER VECTOR VARIABLE: Slope\n  Recipe = Gradient\n  Variable to Gradient = " + std::string(source) +
            "\nEND\n");
        EXPECT_NEAR(evaluate("areaAve(Slope X)@Low X"), slope, 0.01) << source;
    }
    EXPECT_GT(evaluate("areaAve(Velocity.Curl Z)@Low X"), 19); // 10 m/s within half a metre, or less
    EXPECT_NEAR(evaluate("probe(Velocity.Curl Z)@Beside"), 0, 1e-4);
    EXPECT_NEAR(evaluate("areaAve(Temperature)@Low X"), 387.5, 0.01);
}

// What turns there is the wall. Its friction follows from that all the same, whichever is asked for first.
TEST_F(WallSlopes, MakeNoVortexOfAWallThatTurns) {
    const char* const vortex = "Velocity.Invariant Q";
    writeHotWall(folder + "wall.res", 20);
    for (const auto& order : {std::vector{vortex, "Velocity.Curl X"},
                              {"Velocity.Curl X", vortex},
                              {"Velocity v.Gradient Z", vortex, "Velocity.Curl X"}}) {
        run("> load filename=" + folder + "wall.res\n");
        for (const char* variable : order) {
            SCOPED_TRACE(std::string(variable) + " after " + order.front());
            const double onWall = std::abs(evaluate("areaAve(" + std::string(variable) + ")@Low X"));
            if (variable == vortex)
                EXPECT_LT(onWall, 1e-3);
            else
                EXPECT_GT(onWall, 10);
        }
    }
}

TEST_F(WallSlopes, TellTheSameHeatOfMetalAndOfTheFlowBesideIt) {
    for (const bool areInMetal : {false, true}) {
        SCOPED_TRACE(areInMetal);
        writeMetalInWind(folder + "metal.res", areInMetal);
        run("> load filename=" + folder +
            "metal.res\n"
            "USER VECTOR VARIABLE: Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        for (const char* place : {"Hot", "Metal Joint", "Air Joint"})
            EXPECT_NEAR(evaluate("areaAve(Thermal Conductivity * Slope X)@" + std::string(place)), -1600, 1) << place;
    }
}

TEST_F(WallSlopes, GiveAHeaterItsHeatAndNoneToTheInsulatedWallBesideIt) {
    const double heat = writeHeaterInFloor(folder + "floor.res");
    run("> load filename=" + folder +
        "floor.res\n"
        "USER VECTOR VARIABLE: Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    EXPECT_NEAR(-evaluate("areaInt(Slope Y)@Heater") / heat, 1, 0.15);
    EXPECT_NEAR(-evaluate("areaInt(Slope Y)@Floor") / heat, 0, 0.15);
}
