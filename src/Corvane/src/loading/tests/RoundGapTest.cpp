// Oil between a shaft that turns and its casing, in a sector of a few cells: it tells the same as the whole ring.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>
#include <numbers>

using namespace yol;

namespace {

constexpr double inner = 0.03, outer = 0.05, length = 0.04; // m
constexpr double spin = 40;                                 // of the shaft, in 1 / s
constexpr double hot = 380, cold = 330;                     // K, on the shaft and on the casing

// The angle and where it starts are in radians. When sides is empty, makeRound drops the
// conditions at the sides and joins them by makeJoint instead.
struct Sector {
    int around, outwards; // cells
    double angle, start = 0.2;
    std::string sides{}; // a condition; none for periodic ones
};

struct Place {
    double radius, angle;
};

// As a solver has it that balances the moment of what flows in and out of each cell.
Reals findSpins(int outwards) {
    const double step = (outer - inner) / outwards;
    // A moment passes a face in proportion to the cube of its radius times the change of spin over
    // the distance, so the resistance goes with the inverse cube. The faces at the walls have only
    // half a cell between wall and middle and count half.
    const auto resistanceAt = [&](int face) {
        return (face == 0 || face == outwards ? 0.5 : 1) / std::pow(inner + face * step, 3);
    };
    double all = 0, passed = 0;
    for (int face = 0; face <= outwards; ++face)
        all += resistanceAt(face);
    Reals spins;
    // The spin falls from the shaft by the share of resistance that is passed on the way to the
    // cell's middle, including the cell's inner face. With a single cell the two walls have 18519
    // and 4000, so its spin is 40 * 4000 / 22519 = 7.1. The last face is left over and brings the
    // spin to 0 at the casing.
    for (int cell = 0; cell < outwards; ++cell)
        spins.push_back(spin * (1 - (passed += resistanceAt(cell)) / all));
    return spins;
}

Node makeJoint(const std::string& name, const Sector& sector, bool isHigh) {
    // Ranges count nodes from 1, so the low side is column 1 and the high one around + 1. The 5 in
    // the ranges are the nodes of the 4 cells along the axis.
    const int rows = sector.outwards + 1, own = isHigh ? sector.around + 1 : 1, other = isHigh ? 1 : sector.around + 1;
    const Node periodic{"Periodic",
                        "Periodic_t",
                        {},
                        {array("RotationCenter", Reals(3, 0)),
                         array("RotationAngle", Reals{0, 0, isHigh ? -sector.angle : sector.angle}),
                         array("Translation", Reals(3, 0))}};
    // The block is its own donor, and the transform keeps the directions, as only the column
    // differs between the two ranges.
    return {name,
            "GridConnectivity1to1_t",
            "Block 1",
            {{"PointRange", "IndexRange_t", Ints{1, own, 1, rows, own, 5}},
             {"PointRangeDonor", "IndexRange_t", Ints{1, other, 1, rows, other, 5}},
             {"Transform", "\"int[IndexDimension]\"", Ints{1, 2, 3}},
             {"GridConnectivityProperty", "GridConnectivityProperty_t", {}, {periodic}}}};
}

// Gives what was a box of cubes the shape of the sector, or of the next one outwards. Calls add(place, cell outwards)
// for each value.
void makeRound(Node& zone, const Sector& sector, bool isAtNodes, auto add, int from = 0) {
    const double step = (outer - inner) / sector.outwards;
    // Takes a place counted in cells, where halves are the middles of cells, outwards as i and
    // around as j.
    const auto find = [&](double i, double j) {
        return Place{inner + i * step, sector.start + sector.angle * j / sector.around};
    };
    for (Node& part : zone.children) {
        // x and y still count cells here. Both are read before either is overwritten, as each new
        // coordinate needs the two old ones. from is not added: in a block further outwards x has
        // to begin there already.
        if (part.label == "GridCoordinates_t") {
            Reals &x = std::get<Reals>(part.children[0].data), &y = std::get<Reals>(part.children[1].data);
            for (size_t i = 0; i < x.size(); ++i) {
                const auto [radius, angle] = find(x[i], y[i]);
                x[i] = radius * std::cos(angle);
                y[i] = radius * std::sin(angle);
            }
            for (double& z : std::get<Reals>(part.children[2].data))
                z *= length / 4;
        }
        if (part.label == "ZoneBC_t") {
            // Sides joined by periodic joints may not keep a condition as well. The names end with
            // the axis that a boundary is normal to: Y are the sides, Z the ends, and X the shaft
            // and the casing, which keep what they have.
            if (sector.sides.empty())
                std::erase_if(part.children, [](const Node& side) { return side.name.ends_with("Y"); });
            for (Node& side : part.children)
                if (!side.name.ends_with("X"))
                    side.data = side.name.ends_with("Z") ? "BCSymmetryPlane" : sector.sides;
        }
        if (part.label == "ZoneGridConnectivity_t" && sector.sides.empty())
            part.children = {makeJoint("Low", sector, false), makeJoint("High", sector, true)};
    }
    // Values at nodes need one more in each direction and lie on whole numbers, those in cells on
    // halves. The order, i fastest, is that of a structured block.
    const int more = isAtNodes ? 1 : 0;
    const double middle = isAtNodes ? 0 : 0.5;
    for (int k = 0; k < 4 + more; ++k)
        for (int j = 0; j < sector.around + more; ++j)
            for (int i = 0; i < sector.outwards + more; ++i)
                add(find(from + i + middle, j + middle), size_t(i));
}

// makeRound has to be called with the same isAtNodes, or the number of values does not fit.
Node makeBlock(const Sector& sector, bool isAtNodes) {
    BlockGrid grid{.blocks = {1, 1, 1}, .cells = {sector.outwards, sector.around, 4}};
    if (isAtNodes)
        grid.finished = {1};
    return grid.makeZones()[0];
}

// The zone must have a solution already. The result refers into the zone, so assigning to it
// replaces all fields there.
Nodes& fieldsOf(Node& zone) {
    return std::ranges::find(zone.children, "FlowSolution_t", &Node::label)->children;
}

} // namespace

TEST_F(CgnsWriters, KnowThatAShaftTurnsInASectorOfOneCell) {
    // Between a shaft that turns and a casing at rest the speed is a * radius + b / radius, and
    // only the first part has a curl, 2 * a. It is the same throughout the gap, here -2 * 40 *
    // 0.0009 / 0.0016 = -45 per second, and so is expected at both walls.
    constexpr double curl = -2 * spin * inner * inner / (outer * outer - inner * inner);
    constexpr int outwards = 12;
    // With one cell around, both neighbours of a cell are its own turned copies. The last case has
    // no joints, and there the condition alone tells that the flow goes round.
    for (const Sector& sector : {Sector{1, outwards, 0.13},
                                 {2, outwards, 0.26},
                                 {1, outwards, 0.01},
                                 {1, outwards, 0.1, 1, "BCAxisymmetricWedge"}}) {
        SCOPED_TRACE(std::to_string(sector.around) + " " + std::to_string(sector.angle));
        const Reals spins = findSpins(outwards);
        Node zone = makeBlock(sector, false);
        Reals u, v;
        makeRound(zone, sector, false, [&](const Place& place, size_t cell) {
            const double speed = spins[cell] * place.radius;
            u.push_back(-speed * std::sin(place.angle));
            v.push_back(speed * std::cos(place.angle));
        });
        fieldsOf(zone) = {location("CellCenter"), array("VelocityX", u), array("VelocityY", v),
                          array("VelocityZ", Reals(u.size()))};
        open({base("Base", 3, {zone})});
        EXPECT_NEAR(calculate("areaAve", "Low X", "Velocity.Curl Z"), curl, 0.05 * spin);
        EXPECT_NEAR(calculate("areaAve", "High X", "Velocity.Curl Z"), curl, 0.05 * spin);
    }
}

// What the flow carries there is nothing but rounding, unless half of what is around a node is missing.
TEST_F(CgnsWriters, HaveTheHeatOfAWholeRingAtTheNodesOfASector) {
    // The temperature falls with the logarithm of the radius, so its slope at the shaft is 50 /
    // ln(5/3) / 0.03, about 3263 K/m.
    const double slope = (hot - cold) / std::log(outer / inner) / inner;
    // Two cells leave one line of nodes between the sides, so most nodes on the shaft lie on a
    // side. Different starts keep the sides from lining up with the axes.
    for (const int around : {2, 3})
        for (const double start : {2, 7, 14, 33, 71}) {
            const Sector sector{around, 14, std::numbers::pi / 12, start * std::numbers::pi / 180};
            SCOPED_TRACE(std::to_string(around) + " from " + std::to_string(start));
            Node zone = makeBlock(sector, true);
            Reals u, v, w, temperatures;
            makeRound(zone, sector, true, [&](const Place& place, size_t) {
                const auto& [radius, angle] = place;
                // The exact flow instead of findSpins, as the values belong to nodes: 40 * 0.03 =
                // 1.2 m/s at the shaft and 0 at the casing.
                const double speed =
                    spin * inner * inner / (outer * outer - inner * inner) * (outer * outer / radius - radius);
                u.push_back(-speed * std::sin(angle));
                v.push_back(speed * std::cos(angle));
                w.push_back(1e3 * (radius - inner) * (outer - radius));
                temperatures.push_back(hot - (hot - cold) * std::log(radius / inner) / std::log(outer / inner));
            });
            fieldsOf(zone) = {location("Vertex"),
                              array("VelocityX", u),
                              array("VelocityY", v),
                              array("VelocityZ", w),
                              array("Density", Reals(u.size(), 900)),
                              array("Temperature", temperatures)};
            open({base("Base", 3, {zone})});
            run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
            // Both extremes are checked, as a mean could hide a few nodes at the sides that have
            // only half of what is around them.
            for (const char* extreme : {"minVal", "maxVal"})
                EXPECT_NEAR(calculate(extreme, "Low X", "sqrt(Slope X^2 + Slope Y^2)"), slope, 0.02 * slope);
        }
}

// A pipe is no plate there: behind its sides lies more of it.
TEST_F(CgnsWriters, KnowThatAPipeGoesOnBehindTheSidesOfAWedge) {
    for (const bool isAtNodes : {false, true}) {
        const Sector sector{1, 4, 0.1, 0.2, "BCAxisymmetricWedge"};
        // Two blocks in a row outwards: the gap from 0.03 to 0.05 and the pipe from 0.05 to 0.07.
        // isPipe serves as index of the zones and chooses from, so that the pipe's values start
        // where the gap ends.
        BlockGrid grid{.blocks = {2, 1, 1}, .cells = {sector.outwards, sector.around, 4}};
        if (isAtNodes)
            grid.finished = {1, 2};
        Nodes zones = grid.makeZones();
        for (const bool isPipe : {false, true}) {
            Node& zone = zones[isPipe];
            Reals temperatures;
            makeRound(
                zone, sector, isAtNodes,
                [&](const Place& place, size_t) { temperatures.push_back(300 - 10 * std::log(place.radius)); },
                isPipe ? sector.outwards : 0);
            const size_t count = temperatures.size();
            fieldsOf(zone) = {location(isAtNodes ? "Vertex" : "CellCenter"), array("Temperature", temperatures),
                              array("ThermalConductivity", Reals(count, 15))};
            // Only the gap gets a velocity, 1 along the axis, which makes the other zone a solid.
            for (const char* axis : {"X", "Y", "Z"})
                if (!isPipe)
                    fieldsOf(zone).push_back(array("Velocity" + std::string(axis), Reals(count, *axis == 'Z')));
        }
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // The temperature is -10 * ln(radius) but for a constant, so its slope is 10 / radius, at
        // the outer wall of the pipe 10 / 0.07 = 143 K/m.
        const double slope = 10 / (2 * outer - inner);
        EXPECT_NEAR(calculate("areaAve", "High X", "sqrt(Slope X^2 + Slope Y^2)"), slope, 0.02 * slope);
        EXPECT_EQ(allWarnings(), "");
    }
}

// As much comes in through one side as leaves through the other.
TEST_F(CgnsWriters, KnowWhatLeavesAHeaterInAWedgeOfTwoCells) {
    // The square term stands for heat released evenly in the solid, the logarithm for heat that
    // only passes through.
    constexpr double bend = 4e4, steep = 90; // K/m^2, K
    const Sector sector{2, 10, 0.25, 0.1, "BCAxisymmetricWedge"};
    Node zone = makeBlock(sector, false);
    Reals temperatures;
    makeRound(zone, sector, false, [&](const Place& place, size_t) {
        temperatures.push_back(600 + steep * std::log(place.radius) - bend * place.radius * place.radius);
    });
    fieldsOf(zone) = {location("CellCenter"), array("Temperature", temperatures),
                      array("ThermalConductivity", Reals(temperatures.size(), 15))};
    open({base("Base", 3, {zone})});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    for (const auto& [side, radius] : {std::pair("Low X", inner), {"High X", outer}}) {
        // 90 / 0.03 - 2400 = 600 K/m at the inner wall and 1800 - 4000 = -2200 K/m at the outer
        // one. The sign changes in between, so the heat leaves at both walls, and the slopes there
        // are compared without it.
        const double slope = std::abs(steep / radius - 2 * bend * radius);
        EXPECT_NEAR(calculate("areaAve", side, "sqrt(Slope X^2 + Slope Y^2)"), slope, 0.03 * slope) << side;
    }
}
