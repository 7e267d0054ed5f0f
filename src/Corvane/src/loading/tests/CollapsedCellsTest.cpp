// Slopes in blocks whose cells have collapsed: round the axis of a bar, along an edge, or into nothing.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>
#include <numbers>

using namespace yol;

namespace {

using Place = std::array<double, 3>;

// Builds small block meshes, bends them so that cells lose a face or their whole height, and
// checks the temperature gradient found there. Values are filled in on the straight grid, where x
// is a radius or a depth, and only then are the nodes moved, so that each expected slope can be
// worked out by hand. Every test opens its mesh first, which also defines the vector Slope that
// the calculations read.
constexpr int layers = 4, sectors = 12;
constexpr double angle = 2 * std::numbers::pi / sectors;

// As a solver has balanced it in a bar whose cells make 1 W/m^3 with a conductivity of 1 W/m/K.
double temperatureInBar(double x) {
    // The centroid of a flat-sided sector. The squares of the two radii differ by 2 * cell + 1.
    // Cell 0 has its middle at 0.644, cell 1 at 1.503.
    const auto middleOf = [](double cell) { // in the sector between two circles
        return 2 * std::cos(angle / 2) / 3 * (std::pow(cell + 1, 3) - std::pow(cell, 3)) / (2 * cell + 1);
    };
    double temperature = 300;
    // What is made inside a ring of chords leaves through them, which takes a slope of radius / 2
    // * cos(angle / 2). The first step is 0.483 * 0.859 = 0.415 K.
    for (int radius = 1; radius <= int(x); ++radius)
        temperature -= double(radius) / 2 * std::cos(angle / 2) * (middleOf(radius) - middleOf(radius - 1));
    return temperature;
}

Place putRound(const Place& place) {
    // The sine of a full turn is not exactly 0 in floating point, so the last row takes the angle
    // of the first and their nodes coincide.
    const double turn = place[1] == sectors ? 0 : place[1] * angle; // it closes
    return {place[0] * std::cos(turn), place[0] * std::sin(turn), place[2]};
}

class CollapsedCells : public CgnsWriters {
  protected:
    struct Mesh {
        const char* name;
        BlockGrid grid;
        Place (*put)(const Place&);
    };
    // It becomes warmer by 10 K from layer to layer.
    void open(const Mesh& mesh, double (*temperatureIn)(double x)) {
        BlockGrid grid = mesh.grid;
        grid.pressure = [&](double x, double, double z) { return temperatureIn(x) + 10 * z; };
        Nodes zones = grid.makeZones();
        for (Node& zone : zones)
            for (Node& part : zone.children)
                if (part.label == "FlowSolution_t")
                    part.children[1].name = "Temperature";
                else if (part.label == "GridCoordinates_t")
                    move(part.children, mesh.put);
        CgnsWriters::open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    }

  private:
    static void move(Nodes& coordinates, Place (*put)(const Place&)) {
        std::array<Reals*, 3> all;
        for (size_t c = 0; c < 3; ++c)
            all[c] = &std::get<Reals>(coordinates[c].data);
        for (size_t i = 0; i < all[0]->size(); ++i) {
            // All three old coordinates are read before one is overwritten, since a new one may
            // depend on several of them.
            const Place place = put({(*all[0])[i], (*all[1])[i], (*all[2])[i]});
            for (size_t c = 0; c < 3; ++c)
                (*all[c])[i] = place[c];
        }
    }
};

} // namespace

TEST_F(CollapsedCells, HaveTheSlopeOfThoseAround) {
    const Mesh meshes[] = {
        {"bar", {.blocks = {1, 1, 1}, .cells = {5, sectors, layers}}, putRound},
        {"bar at nodes", {.blocks = {1, 1, 1}, .cells = {5, sectors, layers}, .finished = {1}}, putRound},
        {"blocks that meet on an axis", {.blocks = {1, 3, 1}, .cells = {5, sectors / 3, layers}}, putRound},
        {"wedge with an edge", {.blocks = {1, 1, 1}, .cells = {8, 4, layers}}, [](const Place& place) -> Place {
             return {place[0], place[1] * place[0], place[2]};
         }}};
    for (const Mesh& mesh : meshes) {
        open(mesh, [](double) { return 300.; });
        for (const char* extreme : {"minVal", "maxVal"}) {
            EXPECT_NEAR(calculate(extreme, "Block 1", "Slope Z"), 10, 0.01) << mesh.name;
            EXPECT_NEAR(calculate(extreme, "Block 1", "Slope X"), 0, 0.01) << mesh.name;
        }
        EXPECT_TRUE(errors.empty()) << mesh.name;
    }
}

TEST_F(CollapsedCells, TellWhatLeavesABar) {
    const Mesh bar{"bar", {.blocks = {1, 1, 1}, .cells = {5, sectors, layers}}, putRound};
    open(bar, temperatureInBar);
    const double made = calculate("volume", "Block 1");
    const double heat = calculate("areaInt_x", "High X", "Slope X") + calculate("areaInt_y", "High X", "Slope Y");
    // With a conductivity of 1, the slope through the outside adds up to minus the heat made, here
    // that of twelve flat sectors.
    EXPECT_NEAR(heat / made, -1, 0.01);
    EXPECT_NEAR(evaluate("areaAve(Slope Z)@High Z"), 10, 0.01);
    // Only the warning about the axis, which has no area to average over, may be left for the
    // comparison.
    warnings.clear();
    calculate("areaAve", "Low X", "Temperature");
    EXPECT_EQ(allWarnings(), "'areaAve' has no result: 'Low X' has no extent.");
}

// Mesh generators leave such layers, here the last but one. Each metre makes 1 W/m^2, and nothing leaves at the other
// end.
TEST_F(CollapsedCells, TellWhatLeavesABlockWithALayerWithoutHeight) {
    // Steps are heat flux times the way between middles: 5 over 1 m gives 290 to 285, then 6 over
    // half a metre gives 3 K, twice.
    static constexpr std::array temperatures = {300., 299., 297., 294., 290., 285., 282., 279.};
    open({"block",
          {.blocks = {1, 1, 1}, .cells = {int(temperatures.size()), 4, layers}},
          [](const Place& place) -> Place {
              // Node 7 falls on node 6, which flattens the seventh of eight cells. The 7 m that
              // remain make the 7 W/m^2 expected at High X.
              return {place[0] - (place[0] > 6), place[1], place[2]};
          }},
         [](double x) { return temperatures[size_t(x)]; });
    for (const char* extreme : {"minVal", "maxVal"})
        EXPECT_NEAR(calculate(extreme, "High X", "Slope X"), -7, 0.05);
}
