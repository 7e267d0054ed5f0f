// The heat of flows, however their mesh is divided, and where that is round.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>
#include <numbers>
#include <optional>

using namespace yol;

namespace {

using Cuts = std::vector<int>; // columns of nodes at which another block begins

// Writes flows whose wall heat is known from a formula or a fine integration, and checks that the
// gradient of the temperature at the walls gives that heat. One flow is turbulent air cut into a
// varying number of blocks, one a liquid around a shaft in a block that joins itself, and one
// water in long flat prisms. Each builder returns a complete base with coordinates, boundary
// conditions and values; the tests open it, define Slope and compare averages over a wall. The
// conductivity is 1 throughout, so a slope and a heat flux have the same size.
Node side(const char* name, const char* type, Ints range) {
    return {name, "BC_t", type, {{"PointRange", "IndexRange_t", std::move(range)}}};
}

// The lower half of a turbulent flow of air between two walls that give off 1 W/m^2. Depths are counted in the height
// at which the friction alone would slow it down.
class WarmedAir {
  public:
    explicit WarmedAir(double first) {
        // Cells grow by a quarter up to 40, and the last is cut off at the middle. A first height
        // of 4 gives nodes at 0, 4, 9, 15.25 and so on.
        for (double height = first; y_.back() < half; height = std::min(1.25 * height, 40.))
            y_.push_back(std::min(y_.back() + height, double(half)));
        constexpr double step = 0.02;
        double carried = 0; // up to a depth
        profile_.push_back({});
        for (double y = step / 2; y < half; y += step) {
            // The shear falls evenly from 1 at the wall to 0 in the middle. With a mixing length,
            // eddies = length^2 * gradient and (1 + eddies) * gradient = shear, so eddies solves
            // e^2 + e = length^2 * shear, and this is its positive root.
            const double length = 0.41 * y * (1 - std::exp(-y / 26)), shear = 1 - y / half,
                         eddies = (std::sqrt(1 + 4 * length * length * shear) - 1) / 2;
            const Depth last = profile_.back();
            carried += last.speed * step;
            profile_.push_back({last.speed + shear / (1 + eddies) * step, last.temperature, carried, eddies});
        }
        // This needs a second pass, since the heat still on its way at a depth is 1 - carried /
        // total, and the total is known only after the first. At the wall the share is 1 and there
        // are no eddies, so the slope there is -1.
        for (size_t i = 1; i < profile_.size(); ++i)
            profile_[i].temperature = profile_[i - 1].temperature - (1 - profile_[i].carried / carried) * step /
                                                                        (1 + prandtl / 0.85 * profile_[i].eddies);
        // What the wall gives off per metre, 1 W/m^2, has to warm the stream: rise * prandtl *
        // carried = 1.
        rise_ = 1 / (prandtl * carried);
    }

    Node makeBase(const Cuts& cuts, bool isAtNodes) const {
        Nodes zones;
        // There is one block more than there are cuts, which must ascend. Cuts at 5 and 9 give the
        // columns 0 to 5, 5 to 9 and 9 to 16, so that neighbours both contain the nodes on their
        // joint.
        for (size_t i = 0; i <= cuts.size(); ++i)
            zones.push_back(makeZone(i == 0 ? 0 : cuts[i - 1], i < cuts.size() ? cuts[i] : columns, isAtNodes));
        return base("Base", 3, zones);
    }

  private:
    static constexpr int half = 300, columns = 16, wide = 3;
    static constexpr double length = 60, prandtl = 0.7;
    struct Depth {
        double speed = 0, temperature = 0, carried = 0, eddies = 0;
    };

    Node makeZone(int from, int to, bool isAtNodes) const {
        // `less` is 1 when values belong to cells, of which there is one fewer than nodes in each
        // direction, and 0 when they belong to nodes.
        const int x = to - from + 1, y = int(y_.size()), z = wide + 1, less = isAtNodes ? 0 : 1;
        Reals xyz[3], temperatures, speeds;
        for (int k = 0; k < z; ++k)
            for (int j = 0; j < y; ++j)
                for (int i = from; i <= to; ++i) {
                    xyz[0].push_back(length * i);
                    xyz[1].push_back(y_[size_t(j)]);
                    xyz[2].push_back(k);
                    // Each node gives its coordinates, but the last one in a direction starts no
                    // cell. Leaving here also keeps y_[j + less] below from reading past the end.
                    if (k + less == z || j + less == y || i + less > to)
                        continue;
                    const double depth = (y_[size_t(j)] + y_[size_t(j + less)]) / 2;
                    // A node in the middle of the flow has depth == half, which would give the
                    // index one past the end, hence the limit.
                    const Depth& there =
                        profile_[std::min(size_t(depth / half * double(profile_.size())), profile_.size() - 1)];
                    temperatures.push_back(300 + there.temperature + rise_ * length * (i + less / 2.));
                    speeds.push_back(there.speed);
                }
        Nodes sides = {
            side("Wall", "BCWall", {1, 1, 1, x, 1, z}), side("Middle", "BCSymmetryPlane", {1, y, 1, x, y, z}),
            side("Front", "BCSymmetryPlane", {1, 1, 1, x, y, 1}), side("Back", "BCSymmetryPlane", {1, 1, z, x, y, z})};
        // Only the outer ends get a condition. Faces at a cut get none, and nothing in the zone
        // tells which block follows there.
        if (from == 0)
            sides.push_back(side("In", "BCInflow", {1, 1, 1, 1, y, z}));
        if (to == columns)
            sides.push_back(side("Out", "BCOutflow", {x, 1, 1, x, y, z}));
        const Reals one(speeds.size(), 1), none(speeds.size());
        return with(
            zone("From " + std::to_string(from), {x, y, z, x - 1, y - 1, wide, 0, 0, 0},
                 {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
            {conditions(sides),
             solution("Values", {location(isAtNodes ? "Vertex" : "CellCenter"), array("Temperature", temperatures),
                                 array("ThermalConductivity", one), array("Density", one), array("VelocityX", speeds),
                                 array("VelocityY", none), array("VelocityZ", none)})});
    }

    Reals y_ = {0};
    std::vector<Depth> profile_; // at even steps
    double rise_ = 0;            // along the flow
};

// A liquid between a shaft that turns and its sleeve, 1 K colder.
Node makeSleeve() {
    constexpr int high = 12, around = 48, x = high + 1, y = around + 1, z = 3;
    Reals xyz[3], temperatures, speeds[2];
    const auto radius = [](double j) { return 1 + j / high; };
    for (int k = 0; k < z; ++k)
        for (int i = 0; i < y; ++i)
            for (int j = 0; j < x; ++j) {
                const double step = 2 * std::numbers::pi / around;
                // The remainder puts the last row of nodes exactly onto the first, without the
                // rounding of a full turn.
                xyz[0].push_back(radius(j) * std::cos(step * (i % around)));
                xyz[1].push_back(radius(j) * std::sin(step * (i % around)));
                xyz[2].push_back(k);
                if (j == high || i == around || k + 1 == z)
                    continue;
                // The speed is 1 at the shaft and 0 at the sleeve, (4 / 2 - 2) / 3. The
                // temperature falls with the logarithm of the radius from 300 to 299, which is
                // conduction alone.
                const double r = radius(j + 0.5), speed = (4 / r - r) / 3;
                temperatures.push_back(300 - std::log(r) / std::log(2));
                speeds[0].push_back(-speed * std::sin(step * (i + 0.5)));
                speeds[1].push_back(speed * std::cos(step * (i + 0.5)));
            }
    const Nodes sides = {side("Shaft", "BCWall", {1, 1, 1, 1, y, z}), side("Sleeve", "BCWall", {x, 1, 1, x, y, z}),
                         side("Front", "BCSymmetryPlane", {1, 1, 1, x, y, 1}),
                         side("Back", "BCSymmetryPlane", {1, 1, z, x, y, z})};
    // The block is its own neighbour: its first row around the shaft meets its last.
    const Node ring{"Ring",
                    "GridConnectivity1to1_t",
                    "Liquid",
                    {{"PointRange", "IndexRange_t", Ints{1, 1, 1, x, 1, z}},
                     {"PointRangeDonor", "IndexRange_t", Ints{1, y, 1, x, y, z}}}};
    const Reals one(temperatures.size(), 1), none(temperatures.size());
    return base("Base", 3,
                {with(zone("Liquid", {x, y, z, high, around, z - 1, 0, 0, 0},
                           {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                      {conditions(sides), Node{"Joints", "ZoneGridConnectivity_t", {}, {ring}},
                       solution("Values", {location("CellCenter"), array("Temperature", temperatures),
                                           array("ThermalConductivity", one), array("Density", one),
                                           array("VelocityX", speeds[0]), array("VelocityY", speeds[1]),
                                           array("VelocityZ", none)})})});
}

// Water between two plates. Its prisms are far longer than high, and have what is in their own middles. `given`: the
// temperature that the file has for the lower plate.
Node makeWaterInPrisms(double (*temperature)(double x, double y), const std::optional<double>& given = {}) {
    constexpr int along = 10, high = 20;
    constexpr double length = 50;
    Node zone = BlockGrid{.blocks = {1, 1, 1}, .cells = {along, high, 2}, .isUnstructured = true}.makeZones()[0];
    cutIntoPrisms(zone, prismsAlongZ);
    Reals temperatures, speeds;
    for (int cell = 0; cell < along * high * 2; ++cell)
        for (const double part : {1. / 3, 2. / 3}) {
            // Each cell gives two prisms, whose middles lie at a third and two thirds. In cell 0
            // these are x = 33.3, y = 1/60 and x = 16.7, y = 1/30. The order must be that in which
            // cutIntoPrisms leaves the prisms. Here y is a fraction of the height, while the mesh
            // itself is 20 high.
            const double x = length * (cell % along + 1 - part), y = (cell / along % high + part) / high;
            speeds.push_back(6 * y * (1 - y));
            temperatures.push_back(temperature(x, y));
        }
    const Reals one(speeds.size(), 1), none(speeds.size());
    for (Node& part : zone.children)
        if (part.label == "FlowSolution_t")
            part.children = {
                location("CellCenter"),  array("Temperature", temperatures), array("ThermalConductivity", one),
                array("Density", one),   array("VelocityX", speeds),         array("VelocityY", none),
                array("VelocityZ", none)};
        else if (part.label == "GridCoordinates_t")
            for (double& x : std::get<Reals>(part.children[0].data))
                x *= length;
        else if (part.label == "ZoneBC_t") {
            // The sides are looked up by name without a check for a miss, so the names must be
            // those the grid gives them.
            for (const auto& [name, type] : {std::pair("Low X", "BCInflow"),
                                             {"High X", "BCOutflow"},
                                             {"Low Z", "BCSymmetryPlane"},
                                             {"High Z", "BCSymmetryPlane"}})
                std::ranges::find(part.children, name, &Node::name)->data = type;
            if (given)
                std::ranges::find(part.children, "Low Y", &Node::name)->children.push_back(keepAt(*given));
        }
    return base("Base", 3, {zone});
}

constexpr const char* slope =
    "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n";

} // namespace

TEST_F(CgnsWriters, TellTheSameHeatHoweverAFlowIsDivided) {
    for (const auto& [isAtNodes, first, exact] : {std::tuple(false, 4., 0.02), {true, 2., 0.02}, {true, 8., 0.15}}) {
        const WarmedAir air(first);
        double whole = 0;
        // The undivided mesh has to come first, because its heat is what the others are compared
        // with.
        for (const Cuts& cuts : {Cuts(), {8}, {5, 9}}) {
            SCOPED_TRACE(std::string(isAtNodes ? "nodes" : "cells") + ", the first at " + std::to_string(first) + ", " +
                         std::to_string(cuts.size()) + " cuts");
            open({air.makeBase(cuts, isAtNodes)});
            run(slope);
            const double heat = -calculate("areaAve", "Wall", "Slope Y");
            // The coarse mesh, with its first node at 8, may miss the exact heat by more, but
            // cutting it must not change the result by more than 0.001.
            EXPECT_NEAR(heat, 1, exact);
            whole = cuts.empty() ? heat : whole;
            EXPECT_NEAR(heat, whole, 0.001);
        }
    }
}

// Its friction falls with the radius as if eddies took its momentum away.
TEST_F(CgnsWriters, TellTheHeatOfALiquidAroundAShaft) {
    open({makeSleeve()});
    run(slope);
    for (const auto& [wall, radius] : {std::pair("Shaft", 1.), {"Sleeve", 2.}})
        EXPECT_NEAR(calculate("areaAve", wall, "sqrt(Slope X^2 + Slope Y^2)") * radius * std::log(2), 1, 0.015) << wall;
}

TEST_F(CgnsWriters, TellTheHeatOfWaterInFlatPrisms) {
    open({makeWaterInPrisms([](double x, double y) { // 1 W/m^2 comes from below
        // By the fraction y the slope is -20 * (1 - 3 y^2 + 2 y^3). Over a height of 20 that is -1
        // at the lower plate and 0 at the upper one. The part in brackets is the share of the
        // stream still above y.
        return 300 + x / 20 - 20 * (y - std::pow(y, 3) + std::pow(y, 4) / 2);
    })});
    run(slope);
    EXPECT_NEAR(-calculate("areaAve", "Low Y", "Slope Y"), 1, 0.02);
    EXPECT_NEAR(calculate("areaAve", "High Y", "Slope Y"), 0, 0.02);
    EXPECT_TRUE(warnings.empty()) << allWarnings();
}

// The middles of these cells lie far beside those of their faces on the wall, so that its temperature tells less of its
// heat than they do.
TEST_F(CgnsWriters, TellTheHeatOfAWallAtATemperatureInFlatPrisms) {
    open({makeWaterInPrisms([](double x, double y) { return 300 + x * y; }, 300)});
    run(slope);
    // The slope at the wall is x / 20, and x averages 250 over ten cells of 50, which gives 12.5.
    EXPECT_NEAR(calculate("areaAve", "Low Y", "Slope Y"), 12.5, 0.1);
}
