// The friction on walls at rest and on moving ones, by the gradient of a velocity that is known in cells alone.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>
#include <complex>
#include <numbers>

using namespace yol;

namespace {

// The blocks are this many cells wide along x and y, and as high unless a test says otherwise. As
// cells are 1 m, the first centres lie 0.5 m over the wall, so tests expect (speed at 0.5 m -
// speed of the wall) / 0.5 wherever the wall's speed is to be found. It is an int: `wide / 2` is
// exactly 4, but another value would need care with such divisions.
constexpr int wide = 8; // cells, 1 m each

// A case of the first test. The speed is a std::function so that lambdas of different types, some
// of which capture, fit into one list.
struct Flow {
    const char* name;
    std::function<double(double x, double height)> speed; // along x, over the wall
    std::optional<double> ofWall;                         // none: only the cells tell the slope
    double tolerance;                                     // of the slope on the wall, whose scale is 1 / s
};

// The real part of a complex wave gives a flow that swings over a wall at rest: at height 0 the
// bracket vanishes at any phase, and far above it the speed tends to cos(phase). At phase 0 and
// 0.5 m it is 1 - exp(-1/3) * cos(1/3), about 0.32.
double pulsate(double height, double phase) {
    using namespace std::complex_literals;
    return std::real((1. - std::exp(-(1. + 1i) * height / 1.5)) * std::exp(1i * phase));
}

// The speed is 0 on both walls at any phase, since heights 0 and `wide` turn the inner bracket
// into -1 and 1 and cosh is even, so that the quotient is 1. In the middle the quotient is below a
// thousandth and the fluid swings as a block with cos(phase).
double pulseInDuct(double height, double phase) {
    using namespace std::complex_literals;
    // Counted in half the duct's height: 4 m / 8 makes layers of 0.5 m, no thicker than the way
    // from the wall to the first cell's centre.
    const std::complex<double> thickness = 8. * (1. + 1i);
    return std::real((1. - std::cosh(thickness * (height / wide * 2 - 1)) / std::cosh(thickness)) *
                     std::exp(1i * phase));
}

// Gives a block the velocity(x, y, height) in its cells over the wall "Low Z".
template <class F>
void fill(Node& zone, F velocity, int high = wide, int from = 0, int to = wide) {
    // One list for each component. The loops run with x fastest and the height slowest, the order
    // in which CGNS stores a block's cells, so another nesting would put the speeds into the wrong
    // cells. `from` and `to` are places in the whole domain: the second of two blocks gets its own
    // x instead of starting again at 0.5.
    std::array<Reals, 3> xyz;
    for (int k = 0; k < high; ++k)
        for (int j = 0; j < wide; ++j)
            for (int i = from; i < to; ++i)
                for (size_t c = 0; const double value : velocity(i + 0.5, j + 0.5, k + 0.5))
                    xyz[c++].push_back(value);
    // The zone must have a flow solution already: the result of the search is dereferenced without
    // a check.
    Nodes& fields = std::ranges::find(zone.children, "FlowSolution_t", &Node::label)->children;
    // Overwrites the children 2 to 4 in place, so the solution must have five or more of them, and
    // the first two stay. Tests that exchange fields later count on this order, too.
    for (size_t c = 0; c < 3; ++c)
        fields[2 + c] = array("Velocity" + std::string(1, char('X' + c)), xyz[c]);
}

// Builds the single block that most tests start from: `wide` by `wide` by `high` cells, with the
// given velocity in their centres. Callers change the returned zone, for example its boundary
// types, its mesh or further fields, before they open it.
template <class F>
Node makeFlow(F velocity, int high = wide) {
    Node zone = BlockGrid{.blocks = {1, 1, 1}, .cells = {wide, wide, high}, .hasVelocity = true}.makeZones()[0];
    fill(zone, velocity, high);
    return zone;
}

// A period of a flow that changes with its phase, while the mesh goes along the wall as `shift` tells.
template <class F, class Shift>
Node makePeriod(F speed, Shift shift) {
    // Tests that step through a period count on 16 timesteps as well, so a change here must be
    // made there, too.
    constexpr int steps = 16;
    Node run;
    Reals times;
    for (int step = 0; step < steps; ++step) {
        // The phase is stored as the time, too, so the flow swings by 1 rad in a unit of time.
        // Hence a mesh shifted by sin(phase) moves at cos(phase), without a further factor. The
        // last step is at 15/16 of the period, as the next one would repeat the first.
        const double phase = times.emplace_back(2 * std::numbers::pi * step / steps);
        Node now = makeFlow([&](double, double, double z) { return std::array{speed(z, phase), 0., 0.}; });
        for (Node& part : now.children)
            if (part.label == "GridCoordinates_t" || part.label == "FlowSolution_t") {
                // The number keeps the names of the meshes and solutions apart once they are
                // children of one zone. Another test finds the first mesh by the name
                // "GridCoordinates0" that arises here.
                part.name += std::to_string(step);
                if (part.label == "GridCoordinates_t")
                    for (double& x : std::get<Reals>(part.children[0].data))
                        x += shift(phase);
                // The first step is left out because `run` isn't a zone yet and is overwritten
                // below. That zone brings the first mesh and solution along with the boundary
                // conditions; later steps add just what changes. The shift isn't summed up either,
                // as each step begins with a fresh mesh.
                if (step > 0)
                    run.children.push_back(part);
            }
        if (step == 0)
            run = now;
    }
    return base("Base", 3, {{"Times", "BaseIterativeData_t", Ints{steps}, {array("TimeValues", times)}}, run});
}

// Swirl in tetrahedra: a row between them leans, and the swirl is another there.
Node makeSwirl(double axis) {
    constexpr int tetra4 = 10, cells = wide * wide * wide;
    // Where the nodes of a hexahedron lie in its cell, in the order in which its connectivity
    // lists them: round the lower face, then round the upper one. Both the splitting and the
    // centres below depend on this order.
    constexpr std::array<std::array<int, 3>, 8> corners{
        {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}}};
    Node zone = BlockGrid{.blocks = {1, 1, 1}, .cells = {wide, wide, wide}, .isUnstructured = true}.makeZones()[0];
    Node& section = *std::ranges::find(zone.children, "Elements_t", &Node::label);
    const Longs hexahedra = std::get<Longs>(section.children[0].data);
    Longs tetrahedra;
    Reals u, v;
    // The pairs are edges that form a closed ring round the diagonal from corner 0 to corner 6.
    // Each edge makes a tetrahedron with the diagonal, so six of them fill the hexahedron without
    // a gap.
    for (size_t cell = 0; cell < cells; ++cell)
        for (const auto& [one, other] : {std::pair(1, 2), {2, 3}, {3, 7}, {7, 4}, {4, 5}, {5, 1}}) { // round a diagonal
            // Begins at the cell's lowest corner, relative to the axis, and adds a quarter of each
            // corner's offset, which leads to the tetrahedron's centre. With the corners 0, 1, 2
            // and 6 the offsets in x sum up to 3 and those in y to 2, so the centre lies at 0.75
            // and 0.5 in the cell.
            double x = double(cell % wide) - axis, y = double(cell / wide % wide) - wide / 2.;
            for (const int corner : {0, one, other, 6}) {
                tetrahedra.push_back(hexahedra[cell * 8 + size_t(corner)]);
                x += corners[size_t(corner)][0] / 4.;
                y += corners[size_t(corner)][1] / 4.;
            }
            // Together with the next line this is a rigid turn by 1 rad in a unit of time: u = -y
            // and v = x, taken at the centre of the tetrahedron rather than at that of the
            // hexahedron.
            u.push_back(-y);
            v.push_back(x);
        }
    // The second number of an unstructured zone is that of its cells. It must grow from 512 to
    // 3072 together with the section's range and the length of the fields, or the zone contradicts
    // itself. The nodes stay as they were.
    std::get<Longs>(zone.data)[1] = 6 * cells;
    section = cgnsNodes::section("Cells", tetra4, {1, 6 * cells}, {array("ElementConnectivity", tetrahedra)});
    for (Node& part : zone.children)
        if (part.label == "FlowSolution_t")
            part.children = {location("CellCenter"), array("Density", Reals(u.size(), 1)), array("VelocityX", u),
                             array("VelocityY", v), array("VelocityZ", Reals(u.size()))};
    return zone;
}

// Adds to the writers of CGNS files one way to measure what these tests are about: the slope that
// a gradient has on a wall.
class WallMotion : public CgnsWriters {
  protected:
    // Defines the vector "Slope" as the gradient of a variable and averages one of its values over
    // the wall "Low Z". "Slope Z" is positive where the variable grows away from that wall; plain
    // "Slope" is the length of the vector, without a sign. The definition outlives the call, so
    // some tests call this just to ask for "Slope" elsewhere or for its extremes, and a later call
    // replaces it.
    static double findSlope(const std::string& component, const char* value = "Slope Z") {
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = " + component + "\nEND\n");
        return calculate("areaAve", "Low Z", value);
    }
};

} // namespace

TEST_F(WallMotion, IsToldByTheCellsBesideTheWall) {
    constexpr double pi = 3.14159265358979;
    // A little faster than the parabola: a solver takes the slope on the wall as that to the first cell.
    const auto leak = [](double height) { return (height * (wide - height) + 0.25) / wide; };
    for (const auto& [name, speed, ofWall, tolerance] :
         {Flow{"a piston that is slower than the leakage beside it",
               [&](double, double z) { return leak(z) - 0.2 * (1 - z / wide); }, -0.2, 0.03},
          Flow{"a wall at rest beside a pulse", [](double, double z) { return pulsate(z, 0); }, 0, 0.04},
          Flow{"as the pulse turns back", [&](double, double z) { return pulsate(z, 0.4 * pi); }, 0, 0.03},
          Flow{"a wall at rest below a jet", [](double, double z) { return z * std::exp(-z * z / 4.5); }, 0, 0.03},
          Flow{"a belt under a jet that spreads both ways",
               [](double x, double z) { return 0.3 + (x - 3) / 4 * z * std::exp(-z / 1.5); }, 0.3, 0.03},
          Flow{"a train in still air, below thick cells",
               [](double x, double z) { return 1 - std::pow(z / (9 + x * x * x), 1. / 7); }, std::nullopt, 0.03},
          Flow{"a wall at rest where a solver lets the flow slip a little",
               [&](double, double z) { return leak(z) + 0.02; }, 0, 0.01},
          Flow{"a plate that has just set off", [](double, double z) { return std::erfc(z); }, std::nullopt, 0.4},
          Flow{"a lid", [](double x, double z) { return std::exp(-z / (1 + x / 4)); }, 1, 0.03},
          Flow{"a lid whose ends glide past walls at rest",
               [](double x, double z) { return std::exp(-z / 6) / (x < 1 || x > wide - 1 ? 2 : 1); }, 1, 0.03},
          Flow{"a lid over few cells from corner to corner",
               [&](double x, double z) { return std::exp(-z / (6 * std::pow(std::sin(pi * x / wide), 2))); }, 1,
               0.03}}) {
        SCOPED_TRACE(name);
        open({base("Base", 3, {makeFlow([&](double x, double, double z) {
                       return std::array{speed(x, z), 0., 0.};
                   })})});
        // Averages the expected slope over the 8 columns of cells along x. For the piston, the
        // leakage is (0.5 * 7.5 + 0.25) / 8 = 0.5 at the first centre, less 0.2 * 0.9375, which
        // leaves 0.3125. Against a wall at -0.2 this gives 0.5125 / 0.5 = 1.025 in all columns.
        double slope = 0;
        for (double x = 0.5; x < wide; ++x) {
            // Where no speed of the wall is given, the slope at height 0 is that of the parabola
            // through the centres at 0.5, 1.5 and 2.5 m. For height^2 the formula gives 3 * 2.25 -
            // 2 * 0.25 - 6.25 = 0, as it must.
            const double first = speed(x, 0.5), byParabola = 3 * speed(x, 1.5) - 2 * first - speed(x, 2.5);
            slope += (ofWall ? (first - *ofWall) / 0.5 : byParabola) / wide;
        }
        EXPECT_NEAR(findSlope("Velocity u"), slope, tolerance);
    }
}

// Over thick cells a turbulent flow seems to glide along a wall at rest, as one without friction does.
TEST_F(WallMotion, IsToldAlikeByOneTimestepAndByEqualOnes) {
    const auto turbulent = [](double, double z) { return std::cbrt(z / 9); };
    const auto train = [](double x, double z) { return 1 - std::pow(z / (9 + x * x * x), 1. / 7); };
    // The first two rows have the same speeds and differ just in the type of the wall. With
    // friction the wall is at rest and the slope is cbrt(0.5 / 9) / 0.5, about 0.76; without it
    // the cells tell a much smaller one.
    const struct {
        const char* name;
        std::function<double(double x, double height)> speed;
        const char* type;
        double slope, tolerance;
        bool isVague = false; // a message says so
    } flows[] = {{"turbulent", turbulent, "BCWall", turbulent(0, 0.5) / 0.5, 1e-3},
                 {"the same along a wall without friction", turbulent, "BCWallInviscid", 0.2, 0.1},
                 {"towards a corner, without friction", [](double x, double) { return x; }, "BCWall", 0, 1e-3},
                 {"beside a train", train, "BCWall", -0.12, 0.03, true}};
    // Four times, though the zone has a single solution: the run consists of equal timesteps. It
    // can't tell more about the wall than the lone one does, so slope and message must be the same
    // in both.
    const Node times{"Times", "BaseIterativeData_t", Ints{4}, {array("TimeValues", Reals{0, 1, 2, 3})}};
    for (const auto& [name, speed, type, slope, tolerance, isVague] : flows)
        for (const bool isRun : {false, true}) {
            SCOPED_TRACE(std::string(name) + (isRun ? ", in a run" : ", alone"));
            Node zone = makeFlow([&](double x, double, double z) { return std::array{speed(x, z), 0., 0.}; });
            // Retypes the conditions on all sides of the block, not just the one that is measured.
            for (Node& part : zone.children)
                for (Node& wall : part.children)
                    if (wall.label == "BC_t")
                        wall.data = type;
            open({base("Base", 3, isRun ? Nodes{times, zone} : Nodes{zone})});
            EXPECT_NEAR(findSlope("Velocity u"), slope, tolerance);
            // Compares both ways: a missing message is as wrong where the motion is vague as a
            // needless one is where it is clear.
            EXPECT_EQ(allWarnings().find("'Low Z' may be off") != std::string::npos, isVague) << allWarnings();
        }
}

// In a flow in two dimensions, whose sides may be typed as walls, nothing comes to rest there.
TEST_F(WallMotion, IsNotLookedForAtTheSidesOfASingleLayer) {
    constexpr int steps = 4, length = 8;
    // A wave that runs along y and moves on by 0.6 from step to step. As y counts through both
    // blocks, the wave goes on smoothly where they meet.
    const auto phaseAt = [](double y, int step) { return 0.6 * step + 0.2 * y; };
    Nodes zones = BlockGrid{.blocks = {1, 2, 1}, .cells = {length, length, 1}, .steps = steps}.makeZones();
    // Walks through the solutions of a block in their order; `step` counts just those, as the zone
    // has other children, too. The sides across z keep their type, which is what the test is
    // about, while the others become open.
    for (size_t block = 0; block < zones.size(); ++block)
        for (int step = 0; Node & part : zones[block].children) {
            for (Node& side : part.children)
                if (side.label == "BC_t" && !side.name.ends_with("Z"))
                    side.data = "BCFarfield";
            if (part.label == "FlowSolution_t") {
                Reals speeds; // of waves between layers
                // Dividing by `length` as an integer yields the cell's row along y, since x runs
                // fastest. In the second block 8 m are added.
                for (int cell = 0; cell < length * length; ++cell)
                    speeds.push_back(0.5 + std::cos(phaseAt(cell / length + 0.5 + double(length * block), step)));
                part.children = {location("CellCenter"), array("VelocityX", speeds),
                                 array("VelocityY", Reals(speeds.size())), array("VelocityZ", Reals(speeds.size()))};
                ++step;
            }
        }
    // The times belong to the base and stand before its zones.
    zones.insert(zones.begin(),
                 {"Times", "BaseIterativeData_t", Ints{steps}, {array("TimeValues", Reals{0, 1, 2, 3})}});
    open({base("Base", 3, zones)});
    for (int step = 0; step < steps; ++step) {
        run("> load timestep=" + std::to_string(step + 1) + "\n");
        for (const int block : {0, 1}) {
            // As the flow goes along x, its curl about z is minus the change of speed along y,
            // whose mean over a block follows from the block's two ends alone. The constant 0.5
            // drops out. In the first block at step 0 it is (cos 0 - cos 1.6) / 8, about 0.129.
            const double above = phaseAt(length * (block + 1), step), below = phaseAt(length * block, step);
            EXPECT_NEAR(evaluate("volumeAve(Velocity.Curl Z)@Block " + std::to_string(block + 1)),
                        (std::cos(below) - std::cos(above)) / length, 0.02)
                << step;
        }
    }
}

// At single moments a wall at rest looks as if it moved, where thick cells hide how the flow comes to rest on it.
TEST_F(WallMotion, IsToldByTheWholeRunAndByTheMesh) {
    using Wave = std::function<double(double phase)>;
    // The layer over a plate that swings in its own plane: exp(-height / depth) * cos(phase -
    // height / depth). It is cos(phase) on the plate, and fades and lags with the height. Taken
    // from cos(phase) it leaves a flow that swings over a plate at rest.
    const auto swing = [](double height, double phase, double depth) {
        return std::real(std::exp(std::complex(-height / depth, phase - height / depth)));
    };
    // Stands for a wall that doesn't move as well as for a mesh that isn't shifted.
    const Wave still = [](double) { return 0.; };
    for (const auto& [name, speed, ofWall, shift, tolerance] :
         std::initializer_list<std::tuple<const char*, std::function<double(double, double)>, Wave, Wave, double>>{
             {"waves over the bed of a sea",
              [&](double z, double phase) { return std::cos(phase) - swing(z, phase, 0.75); }, still, still, 1e-3},
             {"the same as they turn back",
              [&](double z, double phase) {
                  // Over the run this goes from 0.9 to about 1.37, so the timesteps cover a small
                  // part of a wave, before the outer flow stops at pi / 2. The run as a whole
                  // tells less than a full period does.
                  const double now = 0.9 + 0.08 * phase;
                  return std::cos(now) - swing(z, now, 0.75);
              },
              still, still, 1e-3},
             {"a piston that is slower than the leakage beside it, which changes",
              [](double z, double phase) {
                  // The leakage grows and shrinks between 1 and 3 times its size while the wall
                  // keeps its speed of -0.2, so what is constant in the run is the wall's motion
                  // and not the slope.
                  return (2 + std::sin(phase)) * (z * (wide - z) + 0.25) / wide - 0.2 * (1 - z / wide);
              },
              [](double) { return -0.2; }, still, 0.1},
             {"a plate that swings in still water and takes the mesh along",
              [&](double z, double phase) { return swing(z, phase, 2); }, [](double phase) { return std::cos(phase); },
              [](double phase) { return std::sin(phase); }, 0.06}}) {
        SCOPED_TRACE(name);
        open({makePeriod(speed, shift)});
        // Timesteps are loaded by numbers from 1 on, while makePeriod counts phases from 0: number
        // 5 has the phase pi / 2. The slope is checked at each of them, as the motion could be
        // right on average and wrong at the moments when the flow turns.
        for (int step = 1; step <= 16; ++step) {
            run("> load timestep=" + std::to_string(step) + "\n");
            const double phase = 2 * std::numbers::pi * (step - 1) / 16;
            EXPECT_NEAR(findSlope("Velocity u"), (speed(0.5, phase) - ofWall(phase)) / 0.5, tolerance) << step;
        }
    }
}

// The thin layers of a pulse bend as a steady flow does beside walls that move. But a duct doesn't travel with what
// flows through it, unless that bends evenly, as in a tunnel that is seen from a train.
TEST_F(WallMotion, IsNoneAroundAFlowThatPulses) {
    // A parabola that pulses, seen from a frame in which both walls move at -1. At phase 0 the
    // slope is 0.1 * 0.5 * 0.9375 / 0.5, about 0.094, so taking the walls to be at rest would miss
    // it by far.
    const auto tunnel = [](double height, double phase) {
        return 0.1 * height * (1 - height / wide) * std::cos(phase) - 1;
    };
    for (const auto& [name, speed, ofWalls, tolerance] :
         {std::tuple<const char*, std::function<double(double, double)>, double, double>{"a duct", pulseInDuct, 0,
                                                                                         0.05},
          {"a tunnel seen from a train", tunnel, -1, 0.01}})
        for (int step = 0; step < 16; ++step) {
            SCOPED_TRACE(name + std::string(", ") + std::to_string(step));
            const double phase = step * std::numbers::pi / 8;
            Node zone = makeFlow([&](double, double, double z) { return std::array{speed(z, phase), 0., 0.}; });
            // Leaves walls just below and above. The ends along x become open and the sides across
            // y mirror the flow, so that nothing else holds it back.
            for (Node& part : zone.children)
                for (Node& side : part.children)
                    if (side.label == "BC_t" && !side.name.ends_with("Z"))
                        side.data = side.name.ends_with("X") ? "BCFarfield" : "BCSymmetryPlane";
            open({base("Base", 3, {zone})});
            EXPECT_NEAR(findSlope("Velocity u"), (speed(0.5, phase) - ofWalls) / 0.5, tolerance);
        }
}

// Splits the duct's floor and roof into three strips along the flow. Each strip is one boundary
// that holds faces of both, so a single name covers two walls which face each other.
TEST_F(WallMotion, IsNoneInTheMiddleOfADuctEither) {
    constexpr int nodes = wide + 1;
    // Each range goes from the lowest to the highest node in i, j and k, counted from 1. One index
    // is the same at both ends and picks the side.
    Nodes sides = {condition("In", "Vertex", {1, 1, 1, 1, nodes, nodes}),
                   condition("Out", "Vertex", {nodes, 1, 1, nodes, nodes, nodes}),
                   condition("Front", "Vertex", {1, 1, 1, nodes, 1, nodes}),
                   condition("Back", "Vertex", {1, nodes, 1, nodes, nodes, nodes})};
    sides[0].data = sides[1].data = "BCFarfield";
    sides[2].data = sides[3].data = "BCSymmetryPlane";
    // Neighbouring strips share the nodes at 3 and at 7, since a face belongs to a strip when its
    // corners do. Ranges without common nodes would leave faces between them that belong to none.
    for (const auto& [name, from, to] : {std::tuple("First", 1, 3), {"Middle", 3, 7}, {"Last", 7, nodes}}) {
        Ints corners; // of its faces below and above
        for (const int k : {1, nodes})
            for (int j = 1; j <= nodes; ++j)
                for (int i = from; i <= to; ++i)
                    corners.insert(corners.end(), {i, j, k});
        sides.push_back(verticesOf(name, corners));
    }
    // Half a period is enough: in the other half the speeds are the same with the opposite sign.
    for (int step = 0; step < 8; ++step) {
        const double phase = step * std::numbers::pi / 8;
        Node zone = makeFlow([&](double, double, double z) { return std::array{pulseInDuct(z, phase), 0., 0.}; });
        // Replaces the conditions that the block came with, so there is no "Low Z" any more, and
        // the gradient is defined here instead of by findSlope.
        std::ranges::find(zone.children, "ZoneBC_t", &Node::label)->children = sides;
        open({base("Base", 3, {zone})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Velocity u\nEND\n");
        // The profile is symmetric, so "Slope Z" on the roof is the opposite of that on the floor
        // and their mean vanishes. A motion found for the walls by mistake could hide in that
        // mean; the maximum on the next line shows it, as one of the two walls has the positive
        // slope, whatever the direction of the flow.
        EXPECT_NEAR(calculate("areaAve", "Middle", "Slope Z"), 0, 0.05) << step;
        EXPECT_NEAR(calculate("maxVal", "Middle", "Slope Z"), std::abs(pulseInDuct(0.5, phase)) / 0.5, 0.05) << step;
    }
}

// Its cells have felt little of that yet. Beside a plate that swings, and that only the first ones follow, they never
// tell enough: a message says so.
TEST_F(WallMotion, IsToldByTheTimestepsAroundWhereItChangesAtOnce) {
    constexpr int when = 8; // of 16 timesteps
    // Turns a phase back into the number of its step. Rounding is needed, as the phase was
    // calculated with pi and may fall a little short of a whole step.
    const auto stepAt = [](double phase) { return int(std::lround(phase * 16 / (2 * std::numbers::pi))); };
    const auto stops = [&](double z, double phase) {
        // The 0.02 makes the change happen just before step 8. There the root below is about 0.63
        // m, so the first cell has lost 0.26 of its 0.94 while the second has hardly changed. The
        // wall is at rest, yet the cells above still show the old profile.
        const double since = stepAt(phase) - when + 0.02;
        return (1 - z / wide) - (since > 0 ? std::erfc(z / std::sqrt(20 * since)) : 0);
    };
    // The mirrored case: all is at rest until step 8, then the wall moves at 1 and what `stops`
    // takes away is the speed.
    const auto starts = [&](double z, double phase) { return 1 - z / wide - stops(z, phase); };
    const auto swings = [](double z, double phase) {
        return std::real(std::exp(std::complex(-z / 1.5, phase - z / 1.5)));
    };
    const auto load = [&](const std::function<double(double, double)>& speed, int step) {
        // This local name hides the method `run`, which is why the command below is given through
        // the base class.
        Node run = makePeriod(speed, [](double) { return 0.; });
        std::erase_if(std::ranges::find(run.children, "Zone_t", &Node::label)->children, [](const Node& part) {
            return part.label == "GridCoordinates_t" && part.name != "GridCoordinates0"; // the mesh stays
        });
        open({run});
        CgnsWriters::run("> load timestep=" + std::to_string(step + 1) + "\n");
    };
    for (const auto& [speed, ofWall] :
         {std::pair<std::function<double(double, double)>, double>{stops, 0}, {starts, 1}}) {
        // Step 8 has the phase pi, so the expected slope is calculated there. The tolerance is a
        // share of the slope, since the two cases differ in it: about 1.35 and -1.47.
        load(speed, when);
        const double slope = (speed(0.5, std::numbers::pi) - ofWall) / 0.5;
        EXPECT_NEAR(findSlope("Velocity u"), slope, 0.03 * std::abs(slope)) << ofWall;
        EXPECT_EQ(allWarnings().find("'Low Z' may be off"), std::string::npos) << allWarnings();
    }
    // The slope itself isn't checked here, as just the message counts; findSlope is called to have
    // the gradient worked out on the wall.
    load(swings, 1);
    findSlope("Velocity u");
    EXPECT_NE(allWarnings().find("'Low Z' may be off"), std::string::npos) << allWarnings();
}

// The flow beside a lid that has just set off tells too low a speed, and at a single timestep none for certain.
TEST_F(WallMotion, IsThatOfTheBoundaryConditionWhichGivesIt) {
    // Tells that the fluid on the wall moves along x at 1, which is what erfc gives at height 0.
    const Node given{
        "Lid", "BCDataSet_t", "BCWall", {{"DirichletData", "BCData_t", {}, {array("VelocityX", Reals{1})}}}};
    const Node time{"Times", "BaseIterativeData_t", Ints{1}, {array("TimeValues", Reals{0.25})}};
    for (const bool isGiven : {false, true}) {
        Node zone = makeFlow([](double, double, double z) { return std::array{std::erfc(z), 0., 0.}; });
        // Just "Low Z" gets the speed. The other sides are left without one, which is why some
        // remain in the message even then.
        for (Node& part : zone.children)
            for (Node& wall : part.children)
                if (isGiven && wall.label == "BC_t" && wall.name == "Low Z")
                    wall.children.push_back(given);
        open({base("Base", 3, {time, zone})});
        const double slope = findSlope("Velocity u");
        // Tests both ways: with the given speed the slope is (erfc(0.5) - 1) / 0.5, about -1.04,
        // and without it the slope has to differ from that. Should the cells one day tell the
        // right speed by themselves, the first pass would fail.
        EXPECT_EQ(std::abs(slope - (std::erfc(0.5) - 1) / 0.5) < 0.01, isGiven) << slope;
        // The message names one wall and counts the others: 4 in doubt with the given speed and 5
        // without it, the difference being "Low Z".
        const char* const doubtful = isGiven ? "'High X' and 3 more may be off" : "'High X' and 4 more may be off";
        EXPECT_NE(allWarnings().find(doubtful), std::string::npos) << allWarnings();
    }
}

// As a solver has it, which takes the friction as the first cell's viscosity times the slope up to there.
TEST_F(WallMotion, IsToldApartFromAViscosityThatChangesBesideTheWall) {
    constexpr int high = 24;
    for (const auto& [atWalls, ofWall] : {std::pair(10., 0.), {10., 3.}, {1., 0.}, {0.2, 0.}, {0.2, 3.}}) {
        SCOPED_TRACE(std::to_string(atWalls) + " times as viscous as in the middle, at " + std::to_string(ofWall));
        Reals viscosities, speeds;
        for (int k = 0; k < high; ++k) {
            // The exponent is near 1 beside both walls and near 0 in the middle, so the viscosity
            // changes from about `atWalls` to 1 and back. For 10 the first cell has 10^0.918,
            // about 8.3.
            viscosities.push_back(std::pow(atWalls, std::pow((2 * k + 1.) / high - 1, 2)));
            // The viscosity on the face below a cell is the mean of the two cells that meet there.
            // The first cell has a wall below it and counts with its own.
            const double between = k > 0 ? (viscosities[size_t(k)] + viscosities[size_t(k) - 1]) / 2 : viscosities[0];
            // Sums up the speeds from the balance of forces: the friction is 1 on the lower wall,
            // falls evenly and vanishes in the middle, at k = 12. Each step adds friction /
            // viscosity over 1 m, and the first one over half a metre. Hence slope times first
            // viscosity is 1 in the end, whatever the wall's speed.
            speeds.push_back(k > 0 ? speeds.back() + (1 - 2. * k / high) / between : ofWall + 0.5 / between);
        }
        // A centre's height ends in .5, so cutting it off yields the number of its layer.
        Node zone = makeFlow([&](double, double, double z) { return std::array{speeds[size_t(z)], 0., 0.}; }, high);
        Reals inCells;
        // A layer has `wide * wide` cells of equal viscosity, appended from the wall upwards in
        // the order that `fill` uses.
        for (const double viscosity : viscosities)
            inCells.insert(inCells.end(), wide * wide, viscosity);
        std::ranges::find(zone.children, "FlowSolution_t", &Node::label)
            ->children.push_back(array("ViscosityMolecular", inCells));
        open({base("Base", 3, {zone})});
        EXPECT_NEAR(findSlope("Velocity u") * viscosities[0], 1, ofWall > 0 ? 0.05 : 0.005);
    }
}

// Eddies let the speed change less and less away from a wall, so that a parabola through the first cells misses how it
// moves. Depths and speeds are counted in the viscosity and by the friction.
TEST_F(WallMotion, UnderATurbulentFlowIsToldByTheLawOfTheWall) {
    // Prandtl's mixing length with van Driest's damping beside the wall. Where the friction is 1,
    // the eddies' viscosity e fulfils e * (1 + e) = length^2, and this is its positive root. At a
    // depth of 30 the length is about 8.4 and the eddies are about 7.9 times as viscous as the
    // fluid.
    const auto findEddies = [](double depth) { // beside the viscosity
        const double length = 0.41 * depth * (1 - std::exp(-depth / 26));
        return (std::sqrt(1 + 4 * length * length) - 1) / 2;
    };
    // Sums up the slope 1 / (1 + eddies) from the wall to the depth, taken at the middle of 1000
    // thin slices. Close to the wall the eddies vanish and the speed equals the depth; farther up
    // it grows more slowly.
    const auto findSpeed = [&](double depth) {
        constexpr int steps = 1000;
        double speed = 0;
        for (int i = 0; i < steps; ++i)
            speed += depth / steps / (1 + findEddies(depth * (i + 0.5) / steps));
        return speed;
    };
    const struct {
        const char* name;
        bool isTurbulent;
        double first, ofWall, tolerance; // the depth of the first cell's middle
    } flows[] = {{"a train seen from the ground", true, 2, -20, 0.05},
                 {"a slow belt below a wind", true, 2, 3, 0.05},
                 {"a belt below thick cells", true, 30, 20, 0.1},
                 {"a wall at rest below thick cells", true, 50, 0, 1e-3},
                 {"a belt in a laminar flow of the same solver", false, 5, 40, 1e-3}};
    for (const auto& [name, isTurbulent, first, ofWall, tolerance] : flows) {
        SCOPED_TRACE(name);
        const auto speedAt = [&](double height) {
            // Scales the height so that the first centre, at 0.5 m, has the depth `first`. With 30
            // the next centre, at 1.5 m, is at 90 already, far beyond the part that is ruled by
            // the viscosity.
            const double depth = 2 * first * height;
            return isTurbulent ? findSpeed(depth) : depth;
        };
        Node zone = makeFlow([&](double, double, double z) { return std::array{ofWall + speedAt(z), 0., 0.}; });
        Reals eddies;
        // The same depths as in speedAt, as the centres are at k + 0.5: 2 * first * (k + 0.5).
        // Speeds and eddies must be taken at equal depths or they contradict each other.
        for (int k = 0; k < wide; ++k)
            eddies.insert(eddies.end(), wide * wide, isTurbulent ? findEddies(first * (2 * k + 1)) : 0);
        Nodes& fields = std::ranges::find(zone.children, "FlowSolution_t", &Node::label)->children;
        std::erase_if(fields, [](const Node& field) { return field.name == "Density"; });
        // The density makes the units fit. With a viscosity of 1 the friction on the wall is 2 *
        // first, and the root of friction / density is then 1, so that depths and speeds need no
        // further factor. The old density goes first, lest there be two fields of that name.
        fields.push_back(array("Density", Reals(eddies.size(), 2 * first)));
        fields.push_back(array("ViscosityMolecular", Reals(eddies.size(), 1)));
        fields.push_back(array("ViscosityEddy", eddies));
        open({base("Base", 3, {zone})});
        // The wall's speed cancels out, as it was added to all cells. In the laminar case the
        // slope is 5 / 0.5 = 10.
        const double slope = speedAt(0.5) / 0.5;
        EXPECT_NEAR(findSlope("Velocity u"), slope, tolerance * slope);
    }
}

// The flow along x is stronger and bends differently, while the slope is asked for along y. Half a
// metre over the shaft the former is about 3 and the latter 0.94, so a motion judged by the total
// speed would be ruled by the wrong component.
TEST_F(WallMotion, AcrossAStrongerFlowIsToldForItself) {
    using Profile = std::function<double(double height)>;
    struct Crossing {
        const char* name;
        Profile along, across;
        double ofWall; // across
    };
    for (const auto& [name, along, across, ofWall] :
         {Crossing{"a slow shaft in mud", [](double z) { return 8 * (1 - std::pow(std::abs(z / 4 - 1), 3.5)); },
                   [](double z) { return 1 - z / wide; }, 1},
          Crossing{"a layer that turns with its height over a wall at rest",
                   [](double z) { return 1 - std::exp(-2 * z) * std::cos(2 * z); },
                   [](double z) { return std::exp(-2 * z) * std::sin(2 * z); }, 0}}) {
        SCOPED_TRACE(name);
        open({base("Base", 3, {makeFlow([&](double, double, double z) {
                       return std::array{along(z), across(z), 0.};
                   })})});
        EXPECT_NEAR(findSlope("Velocity v"), (across(0.5) - ofWall) / 0.5, 0.01);
    }
}

// A parabola that leads to rest on the far side, too, tells how the wall moves; another course doesn't.
TEST_F(WallMotion, AtAGapOfThreeCellsIsToldByTheFarSide) {
    constexpr int high = 3;
    // The two slopes are calculated differently. The belt's is that of its parabola on the wall,
    // (1.8 - 0.2) / 3, about 0.53, whereas the way to the first cell would give 0.43. The paste
    // counts as at rest: its first centre is at a sixth of the gap, where the speed is 1 - (2/3)^3
    // = 19/27, which is reached over half a metre.
    const struct {
        const char* name;
        std::function<double(double part)> speed; // across the gap
        double slope;
    } gaps[] = {
        {"a slow belt", [](double part) { return 0.2 * (1 - part) + 1.8 * part * (1 - part); }, 1.6 / high},
        {"paste at rest on both sides", [](double part) { return 1 - std::pow(std::abs(2 * part - 1), 3); },
         19. / 13.5},
    };
    for (const auto& [name, speed, slope] : gaps) {
        SCOPED_TRACE(name);
        open({base("Base", 3,
                   {makeFlow(
                       [&](double, double, double z) {
                           return std::array{speed(z / high), 0., 0.};
                       },
                       high)})});
        EXPECT_NEAR(findSlope("Velocity u"), slope, 0.02);
    }
}

// The oil on a sleeve that turns around an eccentric shaft: the cells tell its slope exactly.
TEST_F(WallMotion, ThatIsNotQuiteThatOfOneBodyLeavesTheSlopeToTheCells) {
    // The wall's speed is 1.01 at both ends and 1 in the middle. This makes the slopes differ by
    // one percent, less than the tolerance; a single speed for the whole wall would instead put an
    // error of up to 0.01 over half a metre into them.
    const auto ofWall = [](double x) { return 1 + 0.01 * std::pow(2 * x / wide - 1, 2); };
    open({base("Base", 3, {makeFlow([&](double x, double, double z) {
                   return std::array{ofWall(x) * (1 - z / wide), 0., 0.};
               })})});
    findSlope("Velocity u");
    // Both extremes are checked, because errors of opposite signs at the ends and in the middle
    // would cancel in a mean.
    for (const char* extreme : {"minVal", "maxVal"})
        EXPECT_NEAR(calculate(extreme, "Low Z", "Slope Z"), -1. / wide, 0.002) << extreme;
}

// A sleeve and a rod that glide past each other, with few cells between them: those beside each other aren't a row.
TEST_F(WallMotion, OfAHollowWallIsToldByTheCellsAboveIt) {
    constexpr int high = 4;
    constexpr double radius = 20, turn = 0.3; // of each cell
    // The velocity goes along y, the axis round which the mesh is bent below, so bending the mesh
    // doesn't change its direction.
    Node zone = makeFlow([](double, double, double z) { return std::array{0., 1 - 2 * z / high, 0.}; }, high);
    Nodes& axes = std::ranges::find(zone.children, "GridCoordinates_t", &Node::label)->children;
    Reals &x = std::get<Reals>(axes[0].data), &z = std::get<Reals>(axes[2].data);
    for (size_t i = 0; i < x.size(); ++i) {
        // Both values are read before x and z are overwritten. The height is taken from the
        // radius, so "Low Z" becomes the outer, hollow wall at 20 m and the top lies at 16 m. A
        // cell is about 6 m long there but 1 m high.
        const double angle = turn * (x[i] - wide / 2), distance = radius - z[i];
        x[i] = distance * std::sin(angle);
        z[i] = -distance * std::cos(angle);
    }
    open({base("Base", 3, {zone})});
    // The direction away from the wall changes along it, so the length of the slope is compared
    // and not its z component: the speed falls from 1 to -1 over 4 m.
    EXPECT_NEAR(findSlope("Velocity v", "Slope"), 2. / high, 0.02);
}

// In an engine's cylinder the layers on the walls are thinner than the cells.
TEST_F(WallMotion, IsNotToldBySwirlBesideLeaningRows) {
    open({base("Base", 3, {makeSwirl(wide / 2.)})});
    // The swirl is u = -(y - 4), so it changes by -1 along y and not at all with the height. A
    // wall taken to be at rest would give a slope along z instead.
    EXPECT_NEAR(findSlope("Velocity u", "Slope Y"), -1, 1e-3);
    EXPECT_NEAR(findSlope("Velocity u"), 0, 1e-3);
}

// A box of water that turns with its domain.
TEST_F(WallMotion, IsAnotherBelowEachLeaningCellWhereTheWallTurns) {
    Node zone = makeSwirl(wide / 2.);
    // The rate and the centre are those of the swirl from makeSwirl, so that water and walls turn
    // as one body.
    zone.children.push_back(
        {"Turning",
         "RotatingCoordinates_t",
         {},
         {array("RotationCenter", Reals{wide / 2., wide / 2., 0}), array("RotationRateVector", Reals{0, 0, 1})}});
    open({base("Base", 3, {zone})});
    // Called for the definition of "Slope". On "Low X" the component u depends on y alone, so its
    // slope away from that wall is 0 below each cell. The extremes show single faces that a mean
    // would hide.
    findSlope("Velocity in Stn Frame u");
    for (const char* extreme : {"minVal", "maxVal"})
        EXPECT_NEAR(calculate(extreme, "Low X", "Slope X"), 0, 1e-3) << extreme;
}

// The layer where a belt begins is too thin to tell how fast it is.
TEST_F(WallMotion, IsToldByAllBlocksThatTheWallRunsThrough) {
    // The wall moves at 1 in both halves, but the layer is 0.8 m thick in the first and 6 m in the
    // second. The slopes to the first cells are about -0.93 and -0.16, so the mean is about -0.54.
    const auto speed = [](double x, double z) { return std::exp(-z / (x < wide / 2 ? 0.8 : 6)); };
    Nodes zones = BlockGrid{.blocks = {2, 1, 1}, .cells = {wide / 2, wide, wide}, .hasVelocity = true}.makeZones();
    double slope = 0;
    for (const int block : {0, 1}) {
        // The bounds are whole cells, and `speed` switches exactly where the blocks meet.
        const int from = block * wide / 2, to = from + wide / 2;
        fill(
            zones[size_t(block)],
            [&](double x, double, double z) {
                return std::array{speed(x, z), 0., 0.};
            },
            wide, from, to);
        for (double x = from + 0.5; x < to; ++x)
            slope += (speed(x, 0.5) - 1) / 0.5 / wide;
    }
    open({base("Base", 3, zones)});
    EXPECT_NEAR(findSlope("Velocity u"), slope, 0.01);
}

// Water that a disc drags along, which turns with its domain.
TEST_F(WallMotion, IsThatOfTheDomainInEitherFrame) {
    constexpr double rate = 0.25, thickness = 1.5;
    // The disc's own velocity at (x, y), faded with the height: at height 0 the share is 1 and the
    // water turns with the disc.
    Node zone = makeFlow([](double x, double y, double height) {
        const double share = std::exp(-height / thickness);
        return std::array{-rate * y * share, rate * x * share, 0.};
    });
    zone.children.push_back(
        {"Turning",
         "RotatingCoordinates_t",
         {},
         {array("RotationCenter", Reals{0, 0, 0}), array("RotationRateVector", Reals{0, 0, rate})}});
    open({base("Base", 3, {zone})});
    // The mean of u over the wall: the wall has -rate * y, the first cell exp(-1/3) of that, and
    // the mean of y is 4. This gives about 0.57, positive since u rises towards 0. The frame's own
    // turn doesn't change with the height, so both velocities have the same slope.
    const double slope = rate * wide / 2 * (1 - std::exp(-0.5 / thickness)) / 0.5;
    for (const char* velocity : {"Velocity", "Velocity in Stn Frame"})
        EXPECT_NEAR(findSlope(std::string(velocity) + " u"), slope, 0.05 * slope) << velocity;
    run("USER SCALAR VARIABLE:Swirl\n  Expression = (X * Velocity v - Y * Velocity u) / sqrt(X^2 + Y^2)\nEND\n");
    run("> turbo setup_cyl\n> turbo more_vars\n");
    // The mean distance of a square's points from one of its corners is (sqrt(2) + ln(1 +
    // sqrt(2))) / 3 sides, here about 6.1 m. The domain's axis goes through that corner.
    const double meanRadius = 0.7652 * wide;
    // The circumferential speed grows with the radius where u grows with y, so the slope is
    // rescaled from the mean y, 4, to the mean radius. It is negative because that speed is
    // positive on the disc and fades above it.
    for (const char* swirl : {"Swirl", "Velocity Circumferential", "Velocity in Stn Frame Circumferential"})
        EXPECT_NEAR(findSlope(swirl), -slope * meanRadius / (wide / 2.), 0.05 * slope) << swirl;
}

// A flow that turns with the height over the floor on which it rests.
TEST_F(WallMotion, CountsInFormulasThatFollowTheVelocityEvenly) {
    // The direction turns by 0.1 rad with each metre. Both components vanish on the floor, so the
    // angle and the quotient have no value of their own there and must follow from the cells
    // above: tan(0.1 * z) and 0.1 * z both start with the slope 0.1. The difference of the
    // logarithms is -log(cos(0.1 * z)), which starts level.
    constexpr double turn = 0.1;
    const auto speed = [](double height) { return 1 - std::exp(-height / 2); };
    open({base("Base", 3, {makeFlow([&](double, double, double z) {
                   return std::array{speed(z) * std::cos(turn * z), speed(z) * std::sin(turn * z), 0.};
               })})});
    for (const auto& [formula, slope] : {std::pair("Velocity / 4 [m s^-1]", speed(0.5) / 0.5 / 4),
                                         {"atan2(Velocity v, Velocity u)", turn},
                                         {"Velocity v / Velocity u", turn},
                                         {"log(Velocity / 1 [m s^-1]) - log(Velocity u / 1 [m s^-1])", 0.}}) {
        run("USER SCALAR VARIABLE:Formula\n  Expression = " + std::string(formula) + "\nEND\n");
        EXPECT_NEAR(findSlope("Formula"), slope, 0.01) << formula;
    }
}

// A laminar flow between two plates. No flow carries its own speed along as it does a share of salt.
TEST_F(WallMotion, GivesNumbersWithoutUnitsTheSameSlopeAsSpeeds) {
    constexpr int high = 2 * wide;
    // The slope is exactly 1 on the wall, while the way to the first cell gives 0.969, beyond the
    // tolerance. The parabola through the first three centres does give 1: 3 * 1.359375 - 2 *
    // 0.484375 - 2.109375.
    const auto speed = [](double height) { return height * (1 - height / high); };
    Node zone = makeFlow([&](double, double, double z) { return std::array{speed(z), 0., 0.}; }, high);
    Nodes& fields = std::ranges::find(zone.children, "FlowSolution_t", &Node::label)->children;
    // A copy, as the fields change below: appending to them may move their storage, and a
    // reference into it would be left dangling.
    const Reals speeds = std::get<Reals>(fields[2].data);
    // Takes the place of the field before the velocity, so the density is appended again below.
    // Pressure and Mach number hold the same numbers as the speed, hence the same slope is due for
    // them.
    fields[1] = array("Pressure", speeds);
    fields.push_back(array("Mach", speeds));
    fields.push_back(array("Density", Reals(speeds.size(), 1)));
    open({base("Base", 3, {zone})});
    for (const char* formula : {"Velocity u / 1 [m s^-1]", "Pressure / 1 [Pa]"}) {
        run("USER SCALAR VARIABLE:Formula\n  Expression = " + std::string(formula) + "\nEND\n");
        EXPECT_NEAR(findSlope("Formula"), 1, 1e-3) << formula;
    }
    EXPECT_NEAR(findSlope("Mach Number"), 1, 1e-3);
}

// Between cells that lean, what a solver has balanced seems to slip along the walls.
TEST_F(WallMotion, IsNoneInARhombicDuct) {
    constexpr double lean = 0.5; // by 60 degrees
    constexpr int speeds[wide][wide] = {
        {730, 1528, 2140, 2569, 2806, 2818, 2475, 1328},   {1528, 3638, 5199, 6209, 6643, 6397, 5199, 2475},
        {2140, 5199, 7352, 8616, 8974, 8317, 6397, 2818},  {2569, 6209, 8616, 9866, 10000, 8974, 6643, 2806},
        {2806, 6643, 8974, 10000, 9866, 8616, 6209, 2569}, {2818, 6397, 8317, 8974, 8616, 7352, 5199, 2140},
        {2475, 5199, 6397, 6643, 6209, 5199, 3638, 1528},  {1328, 2475, 2818, 2806, 2569, 2140, 1528, 730}};
    Node zone = makeFlow([&](double, double y, double z) {
        return std::array{double(speeds[int(y)][int(z)]), 0., 0.};
    });
    for (Node& part : zone.children)
        for (Node& side : part.children)
            if (side.label == "BC_t" && side.name.ends_with("X"))
                side.data = "BCFarfield";
    // The cells' sides stay 1 m long when they lean, since 0.5^2 + 0.866^2 = 1, but the layers are
    // just 0.866 m high.
    const double height = std::sqrt(1 - lean * lean); // of a cell
    Nodes& places = std::ranges::find(zone.children, "GridCoordinates_t", &Node::label)->children;
    auto &y = std::get<Reals>(places[1].data), &z = std::get<Reals>(places[2].data);
    for (size_t i = 0; i < y.size(); ++i) {
        // Must come before z is scaled on the next line, as the lean is counted along the old
        // height.
        y[i] += lean * z[i];
        z[i] *= height;
    }
    open({base("Base", 3, {zone})});
    double first = 0;
    // The table is read by y first and then by z, so the first number of each row lies beside the
    // wall "Low Z". Their mean is 2049.25.
    for (const auto& ofColumn : speeds)
        first += double(ofColumn[0]) / wide;
    // A centre is half a layer's height away from the wall, about 0.433 m and not 0.5. The
    // quotient is compared because the speeds are in the thousands.
    EXPECT_NEAR(findSlope("Velocity u") / (first / (height / 2)), 1, 0.01);
}

namespace {

// A point or a direction in the section of the pipe. `cross` is positive where the second
// direction lies to the left of the first, which the tests below use to measure how far inside a
// wall a cell's centre is.
struct Place {
    double x, y;
    friend Place operator+(Place a, Place b) { return {a.x + b.x, a.y + b.y}; }
    friend Place operator-(Place a, Place b) { return {a.x - b.x, a.y - b.y}; }
    friend Place operator*(Place a, double factor) { return {a.x * factor, a.y * factor}; }
    friend double dot(Place a, Place b) { return a.x * b.x + a.y * b.y; }
    friend double cross(Place a, Place b) { return a.x * b.y - a.y * b.x; }
};

// The centre of the area, which isn't the mean of the corners where a cell is distorted. Each edge
// counts with twice the area of its triangle to the origin, and the sign cancels, so either sense
// of rotation works. For a unit square the sum is (3, 3) and `area` 6, which gives (0.5, 0.5). The
// area mustn't be 0.
Place findCentre(const std::array<Place, 4>& corners) {
    Place sum{};
    double area = 0;
    for (size_t i = 0; i < 4; ++i) {
        const Place &a = corners[i], &b = corners[(i + 1) % 4];
        sum = sum + (a + b) * cross(a, b);
        area += 3 * cross(a, b);
    }
    return sum * (1 / area);
}

} // namespace

// A square that was rounded to the section of a pipe has four corners whose cells lie on the wall with two faces. What
// a solver has balanced there depends on whether it looks at a wall from the cells' centres, or from above its faces.
TEST_F(WallMotion, IsNoneInPipesOfASquareBlock) {
    constexpr int cells = 12, high = 4;
    // Maps a square onto a disc of radius 1. On the edge u = 1 the squares of the coordinates are
    // 1 - v^2 / 2 and v^2 / 2, whose sum is 1, so the outermost nodes lie exactly on the pipe.
    const auto findPlace = [](int i, int j) {
        const double u = 2. * i / cells - 1, v = 2. * j / cells - 1;
        return Place{u * std::sqrt(1 - v * v / 2), v * std::sqrt(1 - u * u / 2)};
    };
    for (const bool isFromMiddles : {false, true}) {
        Reals x, y, z, speeds;
        for (int k = 0; k <= high; ++k)
            for (int j = 0; j <= cells; ++j)
                for (int i = 0; i <= cells; ++i) {
                    const Place place = findPlace(i, j);
                    x.push_back(place.x);
                    y.push_back(place.y);
                    z.push_back(0.2 * k);
                }
        for (int k = 0; k < high; ++k)
            for (int j = 0; j < cells; ++j)
                for (int i = 0; i < cells; ++i) {
                    // In counterclockwise order, so that edge n goes from corner n to the next one
                    // and has the inside of the cell on its left.
                    const std::array corners{findPlace(i, j), findPlace(i + 1, j), findPlace(i + 1, j + 1),
                                             findPlace(i, j + 1)};
                    const Place centre = findCentre(corners);
                    speeds.push_back((1 - dot(centre, centre)) / 2); // whose slope on the wall is 1
                    // The number of the edge that lies on the wall, or -1 inside. A cell in a
                    // corner of the block has two such edges and gets the first that matches, so
                    // its speed is balanced for one of its faces.
                    const int side = j == 0 ? 0 : i == cells - 1 ? 1 : j == cells - 1 ? 2 : i == 0 ? 3 : -1;
                    if (side < 0)
                        continue;
                    const Place &from = corners[size_t(side)], &to = corners[size_t(side + 1) % 4],
                                along = (to - from) * (1 / std::sqrt(dot(to - from, to - from))),
                                way = centre - (from + to) * 0.5;
                    const double aside = dot(way, along);
                    // The distance of the centre from the face times a slope of 1. From the face's
                    // middle the way to the centre also leads sideways, where the speed changes by
                    // -dot(centre, along) per metre, so the second variant adds that part. The
                    // direction of `along` makes the distance positive.
                    speeds.back() = cross(along, way) - (isFromMiddles ? dot(centre, along) * aside : 0);
                }
        const Reals none(speeds.size());
        const int row = cells + 1;
        // The sizes of a structured zone: its nodes, its cells and three zeros, with one node more
        // than cells in each direction.
        Node pipe = zone("Pipe", {row, row, high + 1, cells, cells, high, 0, 0, 0},
                         {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)});
        // The four sides belong to one family, so that "Wall" means the whole pipe below.
        const auto side = [&](const char* name, Ints range) { return condition(name, "Vertex", range, "Wall"); };
        open({base(
            "Base", 3,
            {with(pipe,
                  {solution("Values", {location("CellCenter"), array("VelocityX", none), array("VelocityY", none),
                                       array("VelocityZ", speeds)}),
                   conditions({side("A", {1, 1, 1, row, 1, high + 1}), side("B", {row, 1, 1, row, row, high + 1}),
                               side("C", {1, row, 1, row, row, high + 1}), side("D", {1, 1, 1, 1, row, high + 1})})}),
             Node{"Wall", "Family_t"}})});
        // The direction away from the wall turns round the pipe, so no single component would do;
        // the length of the gradient does.
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Velocity w\nEND\n"
            "USER SCALAR VARIABLE:Friction\n  Expression = sqrt(Slope X^2 + Slope Y^2 + Slope Z^2)\nEND\n");
        EXPECT_NEAR(calculate("areaAve", "Wall", "Friction"), 1, 0.02) << isFromMiddles;
        // The mean could hide the few cells in the block's corners, so the lowest value is
        // checked, too, with more room.
        EXPECT_NEAR(calculate("minVal", "Wall", "Friction"), 1, 0.08) << isFromMiddles;
    }
}
