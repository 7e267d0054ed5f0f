// Boundaries of which the file doesn't tell the type are what the flow shows them to be.

#include "Corvane/src/loading/tests/CgnsWriters.h"
#include "Corvane/src/store/OpenCases.h"

#include <array>
#include <functional>
#include <numbers>

using namespace yol;

namespace {

using Velocity = std::function<std::array<double, 3>(double x, double z)>;
using Law = std::function<double(double x)>;

// The floor of such a zone has 4 * 3 = 12 m², and each end in x has 3 * 3 = 9 m². The expected
// flows and forces below are built from these areas.
constexpr int cellsX = 4, cellsY = 3, cellsZ = 3;

// Cells of 1 m.
Node flowIn(const char* name, int firstX, const Velocity& velocity, const Law& pressure, const Law& temperature,
            const Nodes& named, int firstZ = 0) {
    std::map<std::string, Reals> values;
    for (int i = 0; i < cellsX * cellsY * cellsZ; ++i) {
        // The middle of cell i, with x running fastest and z slowest: cell 17 of a zone at the
        // origin has x = 1.5 and z = 1.5. Nothing depends on y, so it isn't worked out.
        const double x = firstX + i % cellsX + 0.5, z = firstZ + i / (cellsX * cellsY) + 0.5;
        const auto [u, v, w] = velocity(x, z);
        for (const auto& [variable, value] : {std::pair("Pressure", pressure(x)),
                                              {"Temperature", temperature(x)},
                                              {"Density", 2.},
                                              {"VelocityX", u},
                                              {"VelocityY", v},
                                              {"VelocityZ", w}})
            values[variable].push_back(value);
    }
    Nodes fields = {location("CellCenter")};
    for (const auto& [variable, numbers] : values)
        fields.push_back(array(variable, numbers));
    // The lattice is shifted just as the cell middles are, so zones with a suitable firstX and
    // firstZ touch or leave a gap between them.
    return with(zone(name, {cellsX + 1, cellsY + 1, cellsZ + 1, cellsX, cellsY, cellsZ, 0, 0, 0},
                     lattice(cellsX + 1, cellsY + 1, cellsZ + 1, firstX, firstZ)),
                {solution("Flow", fields), conditions(named)});
}

// The range holds the first and the last vertex as i, j, k, counted from 1. One of the three is
// the same in both, which makes it a face. The type is overwritten afterwards, so whatever
// condition() puts there doesn't count.
Node untold(const char* name, Ints range) {
    Node made = condition(name, "Vertex", std::move(range));
    made.data = "UserDefined";
    return made;
}
Node atLowX(const char* name) {
    return untold(name, {1, 1, 1, 1, cellsY + 1, cellsZ + 1});
}
Node atHighX(const char* name) {
    return untold(name, {cellsX + 1, 1, 1, cellsX + 1, cellsY + 1, cellsZ + 1});
}

// Serves as pressure as well as temperature. As a pressure, it puts 5 * 12 = 60 N on a floor.
double always(double) {
    return 5;
}
std::string typeOf(const char* boundary) {
    return GeometricZAQObject::find(boundary)->getValue("Boundary Type");
}

} // namespace

// The floor of one duct gets different flows and names. Each case checks the type that results and
// what hangs on it: the mass flow, the temperature that the file gives for the floor, the force
// and the warning.
TEST_F(CgnsWriters, ShowByTheFlowWhichUntoldBoundariesAreWalls) {
    struct Kind {
        const char* what;
        const char* name;
        Velocity velocity;
        const char* type;
        // Density 2 times the upward speed times 12 m², so 0.01 m/s makes 0.24. Where a wall is
        // expected it is 0, whatever the cells beside it say.
        double flow;     // into the duct, through the floor
        double time = 0; // of a run in which walls may move
    };
    for (const Kind& kind : std::initializer_list<Kind>{{"flow along it", "Part 7",
                                                         [](double, double) {
                                                             return std::array{3., 0., 0.};
                                                         },
                                                         "WALL", 0},
                                                        {"jet on it", "Part 7",
                                                         [](double x, double z) {
                                                             // The lowest cell middles, at z = 0.5, still have
                                                             // 0.5 m/s downwards, but the speed goes to zero at z
                                                             // = 0. A test that looks at the nearest cells alone
                                                             // would take this for an outlet.
                                                             return std::array{x - 2, 0., -z};
                                                         },
                                                         "WALL", 0},
                                                        {"torn off behind an edge", "Part 7",
                                                         [](double x, double z) {
                                                             // The lowest cells rise at 1 m/s and yet nothing
                                                             // comes through the floor: the flow along x slows by
                                                             // 1.1 per metre, which feeds the 1.1 m/s between the
                                                             // first two layers, the mean of 1 and 1.2. The
                                                             // balance of the cells tells this, not their speed.
                                                             return std::array{5 - 1.1 * x, 0., z < 1 ? 1 : 1.2};
                                                         },
                                                         "WALL", 0},
                                                        {"blown through", "Part 7",
                                                         [](double, double) {
                                                             // Nothing changes along x, so what rises through the
                                                             // cells must have come through the floor, little as
                                                             // it is beside the 3 m/s along it.
                                                             return std::array{3., 0., 0.01};
                                                         },
                                                         "", 0.24},
                                                        {"blown through at an instant", "Part 7",
                                                         [](double, double) {
                                                             return std::array{3., 0., 0.01};
                                                         },
                                                         "", 0.24, 2},
                                                        {"slow inlet", "Part 7",
                                                         [](double, double) {
                                                             // As slow as this is, there is no faster flow beside
                                                             // it, so it counts as an inlet.
                                                             return std::array{0., 0., 1e-4};
                                                         },
                                                         "", 0.0024},
                                                        {"slips along a curve", "Wall out",
                                                         [](double, double) {
                                                             // Ten times the rise of "blown through", but the
                                                             // boundary has "Wall" in its name and is expected to
                                                             // be one. The flow contradicts that, hence the
                                                             // warning.
                                                             return std::array{3., 0., 0.1};
                                                         },
                                                         "WALL", 0},
                                                        {"pushed", "Piston 2",
                                                         [](double, double) {
                                                             // Uniform flow away from the floor would be 72 kg/s
                                                             // through an opening. In a run with time, a wall
                                                             // that moves along explains it, and no flow may be
                                                             // counted.
                                                             return std::array{0., 0., 3.};
                                                         },
                                                         "WALL", 0, 2},
                                                        {"periodic side", "Rotor Per1",
                                                         [](double, double) {
                                                             // The same flow as in "blown through", but under
                                                             // this name no warning is expected.
                                                             return std::array{3., 0., 0.01};
                                                         },
                                                         "", 0.24},
                                                        {"shut", "Inlet 7",
                                                         [](double, double) {
                                                             // The same flow as in the first case. The name
                                                             // speaks for an opening through which nothing passes
                                                             // just now, so it mustn't become a wall.
                                                             return std::array{3., 0., 0.};
                                                         },
                                                         "", 0},
                                                        {"flow along it", "Inlet Wall",
                                                         [](double, double) {
                                                             // Both words are in the name, and with a flow that
                                                             // agrees, the wall wins.
                                                             return std::array{3., 0., 0.};
                                                         },
                                                         "WALL", 0},
                                                        {"plane of symmetry", "Symm",
                                                         [](double x, double z) {
                                                             return std::array{x, 0., -z};
                                                         },
                                                         "SYMMETRY", 0}}) {
        SCOPED_TRACE(kind.what);
        Node floor = untold(kind.name, {1, 1, 1, cellsX + 1, cellsY + 1, 1});
        // A temperature given for the boundary makes sense as a condition of a wall. The check
        // below expects it as a setting there, and no setting where the boundary is anything else.
        floor.children.push_back({"Given",
                                  "BCDataSet_t",
                                  "UserDefined",
                                  {{"DirichletData", "BCData_t", {}, {array("Temperature", Reals{340})}}}});
        open({base("Base", 3,
                   {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}),
                    {"Times", "BaseIterativeData_t", Ints{1}, {array("TimeValues", Reals{kind.time})}},
                    flowIn("Duct", 0, kind.velocity, always, always, {floor})})});
        EXPECT_EQ(typeOf(kind.name), kind.type);
        EXPECT_NEAR(calculate("massFlow", kind.name), kind.flow, 1e-6);
        const auto& boundary = *GeometricZAQObject::find(kind.name);
        EXPECT_EQ(
            OpenCases::getDI(boundary.getDomainNameList()[0], "")->getSetting("Temperature at " + boundary.getPath()),
            std::string(kind.type) == "WALL" ? "340" : "");
        // The pressure of 5 on 12 m², for walls and openings alike. The momentum of what is blown
        // through, 2 * 0.01 * 0.01 * 12 = 0.0024, stays within the tolerance.
        EXPECT_NEAR(calculate("force_z", kind.name), -5 * 12, 1e-2);
        const std::string name = kind.name;
        // A warning is due where name and flow disagree, where walls may move, and for the plain
        // case of a weak flow through the floor. Elsewhere the boundary mustn't be mentioned.
        const bool isInDoubt = name == "Wall out" || kind.time != 0 || std::string(kind.what) == "blown through";
        EXPECT_EQ(allWarnings().find("'" + name + "'") != std::string::npos, isInDoubt) << allWarnings();
    }
}

// Water flows along the floor, and gas with it or out of it.
TEST_F(CgnsWriters, ShowByTheFlowOfEachPhaseWhichUntoldBoundariesAreWalls) {
    // The third case adds a velocity without a phase, which runs along the floor and hides that
    // the gas rises.
    for (const auto& [rise, hasMixture] : {std::pair(0., false), {0.3, false}, {0.3, true}}) {
        SCOPED_TRACE(std::to_string(rise) + (hasMixture ? " beside the velocity of the mixture" : ""));
        const auto along = [](double, double) { return std::array{0.3, 0., 0.}; };
        Node column =
            flowIn("Column", 0, along, always, always, {untold("Floor", {1, 1, 1, cellsX + 1, cellsY + 1, 1})});
        for (Node& part : column.children)
            if (part.label == "FlowSolution_t") {
                // A copy from before the renaming. It still has the plain names for the mixture,
                // and it can be looped over while part.children grows.
                const Nodes fields = part.children;
                for (Node& field : part.children)
                    if (field.name.starts_with("Velocity") || field.name == "Density")
                        field.name = "Water." + field.name;
                for (const Node& field : fields)
                    if (hasMixture && (field.name.starts_with("Velocity") || field.name == "Density"))
                        part.children.push_back(field);
                // Gas is only a hundredth of the volume, so its rise hardly shows in any mean over
                // both phases. It is nevertheless enough to make the floor an opening.
                for (const auto& [variable, value] : {std::pair("Water.VolumeFraction", 0.99),
                                                      {"Gas.VolumeFraction", 0.01},
                                                      {"Gas.Density", 2.},
                                                      {"Gas.VelocityX", 0.3},
                                                      {"Gas.VelocityY", 0.},
                                                      {"Gas.VelocityZ", rise}})
                    part.children.push_back(array(variable, Reals(cellsX * cellsY * cellsZ, value)));
            }
        open({base("Base", 3, {column})});
        EXPECT_EQ(typeOf("Floor"), rise == 0 ? "WALL" : "");
        // For a rise of 0.3 this is 0.01 * 2 * 0.3 * 12 = 0.072.
        EXPECT_NEAR(evaluate("Gas.massFlow()@Floor"), 0.01 * 2 * rise * 12, 1e-5);
        // The momentum of the gas adds 0.01 * 2 * 0.3 * 0.3 * 12 = 0.0216 to the 60 of the
        // pressure. The tolerance is small enough to notice if it is left out.
        EXPECT_NEAR(calculate("force_z", "Floor"), -(5 + 0.01 * 2 * rise * rise) * 12, 1e-3);
    }
}

// Here the values lie on the vertices, so those of the floor are its own and needn't be derived
// from cells. The flow of the layers above may run against them.
TEST_F(CgnsWriters, ShowByTheirOwnNodesWhichUntoldBoundariesAreOpen) {
    struct Kind {
        const char* what;
        std::array<double, cellsZ + 1> upwards; // velocity by height
        bool isOpen;
    };
    // In the last case the vertices hold means of the cells around them: cells with -1, -9 and -25
    // give -1, -5, -17 and -25. The vertices on the floor then repeat the lowest cell and aren't
    // zero, although nothing passes.
    for (const Kind& kind :
         std::initializer_list<Kind>{{"slow grille below air that falls", {0.2, -0.2, -0.2, 0}, true},
                                     {"wall below air that falls", {0, -0.2, -0.2, 0}, false},
                                     {"wall, with means of cells", {-1, -5, -17, -25}, false}}) {
        SCOPED_TRACE(kind.what);
        const size_t layer = (cellsX + 1) * (cellsY + 1);
        Reals along(layer * (cellsZ + 1)), upwards, density(along.size(), 2.);
        // One speed for all 20 vertices of a layer, from the floor upwards, as z runs slowest in
        // the lattice.
        for (const double speed : kind.upwards)
            upwards.insert(upwards.end(), layer, speed);
        open({base("Base", 3,
                   {with(zone("Room", {cellsX + 1, cellsY + 1, cellsZ + 1, cellsX, cellsY, cellsZ, 0, 0, 0},
                              lattice(cellsX + 1, cellsY + 1, cellsZ + 1, 0)),
                         {solution("Flow", {location("Vertex"), array("VelocityX", along), array("VelocityY", along),
                                            array("VelocityZ", upwards), array("Density", density)}),
                          conditions({untold("Floor", {1, 1, 1, cellsX + 1, cellsY + 1, 1}),
                                      untold("Ceiling", {1, 1, cellsZ + 1, cellsX + 1, cellsY + 1, cellsZ + 1})})})})});
        EXPECT_EQ(typeOf("Floor"), kind.isOpen ? "" : "WALL");
        // The grille lets 2 * 0.2 * 12 = 4.8 in, by the speed on the floor itself and not by the
        // -0.2 above it.
        EXPECT_NEAR(calculate("massFlow", "Floor"), kind.isOpen ? 2 * 0.2 * 12 : 0, 1e-5);
        EXPECT_EQ(allWarnings(), "");
    }
}

// A body that stands between two parts of the flow, and moves with it or lets it pass.
TEST_F(CgnsWriters, ShowBodiesThatMoveByTheFlowAroundThem) {
    struct Kind {
        const char* what;
        // Speeds along x: beside the tail, beside the nose, at the far ends of the same zones, and
        // over the gap in which the body stands.
        double behind, before, farAway, above;
        bool isBody;
    };
    // Train and fan differ only in the air above the gap: a body drags it along, and a fan leaves
    // it at rest. The radiator has the same speed all around, so there is no sign that anything
    // moves.
    for (const Kind& kind : std::initializer_list<Kind>{{"train in air at rest", 7, 7, 0, 4, true},
                                                        {"fan in air at rest", 7, 7, 0, 0, false},
                                                        {"fan in a breeze", 7, 7, 1, 1, false},
                                                        {"radiator in the wind", 7, 7, 7, 7, false},
                                                        {"two passages", 7, 1, 1, 0, false}}) {
        SCOPED_TRACE(kind.what);
        const auto speed = [&](double near) {
            return [near, &kind](double x, double) {
                // Within 3 m of x = 5, the middle of the gap from 4 to 6, the cells have the near
                // speed. This takes in the last two columns behind, the first two before, and all
                // of the zone above.
                return std::array{std::abs(x - 5) < 3 ? near : kind.farAway, 0., 0.};
            };
        };
        open({base("Base", 3,
                   {flowIn("Behind", 0, speed(kind.behind), always, always, {atHighX("Tail")}),
                    flowIn("Before", 6, speed(kind.before), always, always, {atLowX("Nose")}),
                    flowIn("Above", 3, speed(kind.above), always, always, {}, 3)})});
        for (const char* end : {"Tail", "Nose"}) {
            EXPECT_EQ(typeOf(end), kind.isBody ? "WALL" : "");
            // The fans get a warning, too: equal speeds at both ends that drop farther away could
            // mean a moving body. With the wind all around or with unequal speeds there is no such
            // doubt.
            EXPECT_EQ(allWarnings().find(end) != std::string::npos,
                      kind.behind == kind.before && kind.farAway < kind.before)
                << allWarnings();
        }
        // An opening of 9 m² and density 2 gives 18 times the speed, so 126 at 7 m/s. A body that
        // moves with the flow lets nothing through.
        EXPECT_NEAR(calculate("massFlow", "Nose"), kind.isBody ? 0 : 18 * kind.before, 1e-4);
    }
}

// All of its surface is one boundary. The flow before and behind it is as fast as its ends, and slips along its roof.
TEST_F(CgnsWriters, ShowWhetherABoundaryIsAWholeBodyThatMoves) {
    struct Kind {
        const char* what;
        double before, farAway, suction; // behind it
        bool isBody;
    };
    // The flow behind always has 7 m/s. With -7 before it, both streams run into the gap, which no
    // single moving body can explain.
    for (const Kind& kind : std::initializer_list<Kind>{{"car in air at rest", 7, 0, 0, true},
                                                        {"car against the wind", 7, -5, 0, true},
                                                        {"fan in air at rest", 7, 0, 49, false},
                                                        {"radiator in the wind", 7, 7, 0, false},
                                                        {"two inlets", -7, 0, 0, false}}) {
        SCOPED_TRACE(kind.what);
        const auto speed = [&](double near) {
            return [near, &kind](double x, double) {
                return std::array{std::abs(x - 5) < 3 ? near : kind.farAway, 0., 0.};
            };
        };
        // Lowers the pressure in the last column before the tail. The 49 of the fan is the dynamic
        // pressure of its flow, 0.5 * 2 * 7 * 7, as where air at rest is sucked in. A car pushes
        // the air without such a drop.
        const Law pressure = [&](double x) { return x > 3 && x < 4 ? 100 - kind.suction : 100; };
        // The low side of the zone above joins the tail and the nose under one name, so the
        // boundary lies in three zones and must be judged as a whole.
        Node roof = untold("Car", {1, 1, 1, cellsX + 1, cellsY + 1, 1});
        open({base("Base", 3,
                   {flowIn("Behind", 0, speed(7), pressure, always, {atHighX("Car")}),
                    flowIn("Before", 6, speed(kind.before), pressure, always, {atLowX("Car")}),
                    flowIn("Above", 3, speed(kind.farAway), pressure, always, {roof}, 3)})});
        EXPECT_EQ(typeOf("Car"), kind.isBody ? "WALL" : "");
        EXPECT_EQ(allWarnings().find("as a wall that moves") != std::string::npos, kind.isBody) << allWarnings();
    }
}

using Place = std::array<double, 3>;
using Motion = std::function<Place(const Place&, double time)>;

// Five instants of a mesh that moves. `velocity`: of the fluid that is at a place then. The pressure jumps in the
// middle.
static Node runOf(const Motion& place, const Motion& velocity, const Nodes& named) {
    constexpr int steps = 5, cells = cellsX * cellsY * cellsZ;
    Node duct = zone("Duct", {cellsX + 1, cellsY + 1, cellsZ + 1, cellsX, cellsY, cellsZ, 0, 0, 0}, {});
    // It goes before the loop adds one mesh per instant, as pop_back() takes whatever is last.
    duct.children.pop_back(); // the mesh
    Reals times;
    for (int step = 0; step < steps; ++step) {
        const double time = times.emplace_back(step * 0.25);
        // Each instant starts from the mesh at rest, since `place` tells where a point of that
        // mesh is at a time and not how far it goes in a step.
        Nodes axes = lattice(cellsX + 1, cellsY + 1, cellsZ + 1);
        const auto at = [&](size_t axis, size_t i) -> double& { return std::get<Reals>(axes[axis].data)[i]; };
        for (size_t i = 0; i < std::get<Reals>(axes[0].data).size(); ++i) {
            // All three coordinates are read before the first is overwritten. A turn needs the old
            // x for the new y.
            const Place moved = place({at(0, i), at(1, i), at(2, i)}, time);
            for (const size_t c : {0u, 1u, 2u})
                at(c, i) = moved[c];
        }
        std::array<Reals, 3> velocities;
        Reals pressure;
        for (int i = 0; i < cells; ++i) {
            const int x = i % cellsX, y = i / cellsX % cellsY, z = i / (cellsX * cellsY);
            // The velocity belongs to the place where the middle of the cell is by then. With a
            // mesh stretched by 1.4, the first one is asked for x = 0.7 and not for 0.5.
            const Place own = velocity(place({x + 0.5, y + 0.5, z + 0.5}, time), time);
            for (const size_t c : {0u, 1u, 2u})
                velocities[c].push_back(own[c]);
            pressure.push_back(x < cellsX / 2 ? 100 : 0);
        }
        // Mesh and solution of an instant carry the same number, from Grid1 and Flow1 at time 0 to
        // Grid5 and Flow5 at time 1.
        duct.children.push_back({"Grid" + std::to_string(step + 1), "GridCoordinates_t", {}, axes});
        duct.children.push_back(solution("Flow" + std::to_string(step + 1),
                                         {location("CellCenter"), array("Density", Reals(cells, 2.)),
                                          array("Pressure", pressure), array("VelocityX", velocities[0]),
                                          array("VelocityY", velocities[1]), array("VelocityZ", velocities[2])}));
    }
    return base(
        "Base", 3,
        {{"Times", "BaseIterativeData_t", Ints{steps}, {array("TimeValues", times)}}, with(duct, {conditions(named)})});
}

// The faces of a wall move as far as the fluid beside them, whichever timestep is loaded first.
TEST_F(CgnsWriters, ShowByTheMeshWhichUntoldBoundariesMove) {
    // The duct is 1.4 times its length at rest at first, 1 at the third timestep and 0.6 at the
    // last. growth() is the derivative of this and must be changed along with it.
    const auto length = [](double t) { return 1 + 0.4 * std::cos(std::numbers::pi * t); };
    const auto growth = [](double t) { return -0.4 * std::numbers::pi * std::sin(std::numbers::pi * t); };
    const Motion resting = [](const Place& p, double) { return p; };
    const Motion stretched = [&](const Place& p, double t) { return Place{p[0] * length(t), p[1], p[2]}; };
    const Motion driving = [](const Place& p, double t) { return Place{p[0] + 20 * t, p[1], p[2]}; };
    const Motion turned = [](const Place& p, double t) {
        const double c = std::cos(t), s = std::sin(t);
        return Place{p[0] * c - p[1] * s, p[0] * s + p[1] * c, p[2]};
    };
    const auto withSpeed = [](double speed) { return [=](const Place&, double) { return Place{speed, 0, 0}; }; };
    const auto fromInflow = [&](double inflow) { // to the piston
        // Linear between the ends: the inflow at x = 0, and at x = 4 * length(t) exactly 4 *
        // growth(t), the speed of the mesh there. So nothing passes the piston, whatever comes in
        // at the other end.
        return [=](const Place& p, double t) {
            return Place{inflow + p[0] * (growth(t) - inflow / cellsX) / length(t), 0, 0};
        };
    };
    struct Kind {
        const char* what;
        Motion place, velocity;
        bool isFirstWall, isLastWall;
    };
    // What counts is the speed of the fluid against the mesh. The train has 20 for both, and its
    // nozzle leaves 40 - 20. The blades also have 0.5 along z, which only slips along their faces.
    // The inflow from rest is zero at the first instant, which alone would look like a wall.
    for (const Kind& kind :
         std::initializer_list<Kind>{{"piston", stretched, fromInflow(0), true, true},
                                     {"piston that draws fluid in", stretched, fromInflow(2), false, true},
                                     {"train", driving, withSpeed(20), true, true},
                                     {"nozzle on a train", driving, withSpeed(40), false, false},
                                     {"blades", turned,
                                      [](const Place&p, double) {
                                          return Place{-p[1], p[0], 0.5};
                                      },
                                      true, true},
                                     {"inflow from rest", resting,
                                      [](const Place&, double t) {
                                          return Place{t, 0, 0};
                                      },
                                      false, false}}) {
        const std::string path = open({runOf(kind.place, kind.velocity, {atLowX("First"), atHighX("Last")})});
        EXPECT_EQ(allWarnings().find("takes openings along: 'First', 'Last'") != std::string::npos,
                  std::string(kind.what).starts_with("nozzle"))
            << allWarnings();
        for (const char* timestep : {"5", "1"}) {
            SCOPED_TRACE(std::string(kind.what) + ", first at timestep " + timestep);
            // Loads the file afresh from either end of the run and then goes to the middle, where
            // the results must agree. From timestep 1, the inflow from rest has shown no flow yet.
            run("> load filename=" + path + ", timestep=" + timestep + "\n> load timestep=3\n");
            EXPECT_EQ(typeOf("First"), kind.isFirstWall ? "WALL" : "");
            EXPECT_EQ(typeOf("Last"), kind.isLastWall ? "WALL" : "");
            EXPECT_EQ(std::abs(calculate("massFlow", "First")) < 1e-3, kind.isFirstWall);
            EXPECT_EQ(std::abs(calculate("massFlow", "Last")) < 1e-3, kind.isLastWall);
        }
    }
    // A type given for one of the two ends doesn't silence the warning about both.
    Nodes oneTold = {atLowX("First"), atHighX("Last")};
    oneTold[0].data = "BCInflow";
    open({runOf(driving, withSpeed(40), oneTold)});
    EXPECT_NE(allWarnings().find("takes openings along: 'First', 'Last'"), std::string::npos) << allWarnings();
    // Now the file calls both ends walls. One is still an inlet of 2 m/s, which must give 2 * 2 *
    // 9 = 36 with a warning.
    Nodes calledWalls = {atLowX("Inlet"), atHighX("Last")};
    for (Node& end : calledWalls)
        end.data = "BCWall";
    open({runOf(stretched, fromInflow(2), calledWalls)});
    EXPECT_NEAR(calculate("massFlow", "Inlet"), 2 * 2 * 9, 1e-3);
    EXPECT_NE(allWarnings().find("leads through 'Inlet'"), std::string::npos) << allWarnings();
}

// It has no thickness, and lies between cells of one zone.
TEST_F(CgnsWriters, ShowByTheMeshThatAFlapMoves) {
    constexpr double middle = cellsX / 2;
    // 1 at the flap, falling evenly to 0 at both ends of the duct, which therefore stay where they
    // are.
    const auto nearness = [](double x, double ofFlap) {
        return x < ofFlap ? x / ofFlap : (cellsX - x) / (cellsX - ofFlap);
    };
    const auto way = [](double t) { return 0.5 * std::sin(2 * t); };
    const Motion place = [&](const Place& p, double t) {
        return Place{p[0] + way(t) * nearness(p[0], middle), p[1], p[2]};
    };
    // cos(2t) is the derivative of way(). The nearness is taken from where the flap is now, which
    // gives a moved point the same share as it had at rest, so the fluid goes exactly with the
    // mesh.
    const Motion velocity = [&](const Place& p, double t) {
        return Place{std::cos(2 * t) * nearness(p[0], middle + way(t)), 0, 0};
    };
    // The vertex in the middle, counted from 1: 3 of 5, at x = 2 while at rest. The pressure in
    // runOf() jumps between the same cells.
    const int i = cellsX / 2 + 1;
    const std::string path = open({runOf(place, velocity, {untold("Flap", {i, 1, 1, i, cellsY + 1, cellsZ + 1})})});
    for (const char* timestep : {"5", "1"}) {
        run("> load filename=" + path + ", timestep=" + timestep + "\n> load timestep=3\n");
        // 100 on one side and 0 on the other make 900 on 9 m². This fails if both sides of the
        // flap get the same pressure or if one is missing. The sign isn't checked.
        EXPECT_NEAR(std::abs(calculate("force_x", "Flap")), 100 * cellsY * cellsZ, 0.1) << timestep;
    }
}

// Not all timesteps of a large run are looked at when it is loaded.
TEST_F(CgnsWriters, ShowAtLastThatAnUntoldBoundaryOpensForAMoment) {
    constexpr int x = 30, y = 20, z = 20, steps = 1000;
    const auto flow = [](const std::string& name, double upwards) {
        const Reals cells(x * y * z);
        return solution(name,
                        {location("CellCenter"), array("VelocityX", Reals(cells.size(), 3.)), array("VelocityY", cells),
                         array("VelocityZ", Reals(cells.size(), upwards)), array("Density", Reals(cells.size(), 2.))});
    };
    // The file holds two solutions, and each of the 1000 timesteps points to one by a name filled
    // up to 32 characters. This makes a long run of 12000 cells without writing all of it. Only
    // the first timestep has the flow through the nozzle.
    std::string solutions = "Open" + std::string(28, ' ');
    Reals times(steps);
    for (int i = 1; i < steps; ++i) {
        solutions += "Shut" + std::string(28, ' ');
        times[size_t(i)] = i;
    }
    open({base("Base", 3,
               {{"Times", "BaseIterativeData_t", Ints{steps}, {array("TimeValues", times)}},
                with(zone("Duct", {x + 1, y + 1, z + 1, x, y, z, 0, 0, 0}, lattice(x + 1, y + 1, z + 1)),
                     {flow("Open", 1),
                      flow("Shut", 0),
                      {"Steps", "ZoneIterativeData_t", {}, {array("FlowSolutionPointers", solutions)}},
                      conditions({untold("Nozzle", {1, 1, 1, x + 1, y + 1, 1})})})})});
    // The opening hasn't been seen yet at this point. If loading should ever look at the first
    // timestep, this is the check that fails.
    EXPECT_EQ(typeOf("Nozzle"), "WALL");
    run("> load timestep=1\n");
    // Loading the timestep with the flow must correct the type, count the 2 * 30 * 20 = 1200 and
    // say so in a warning.
    EXPECT_EQ(typeOf("Nozzle"), "");
    EXPECT_NEAR(calculate("massFlow", "Nozzle"), 2 * x * y, 1e-2);
    EXPECT_NE(allWarnings().find("'Nozzle'"), std::string::npos) << allWarnings();
    // Back at a timestep without flow, the boundary that has been found open must give zero.
    run("> load timestep=" + std::to_string(steps) + "\n");
    EXPECT_NEAR(calculate("massFlow", "Nozzle"), 0, 1e-5);
}

// A careless converter tells nothing by that. What a piston pushes doesn't leave through another wall.
TEST_F(CgnsWriters, ShowOpeningsWhereAllBoundariesAreCalledWalls) {
    for (const bool leadsThrough : {true, false}) {
        SCOPED_TRACE(leadsThrough);
        Nodes ends = {atLowX("Inlet"), atHighX("Part 2")};
        for (Node& end : ends)
            end.data = "BCWall";
        // Either 3 m/s all the way, or falling evenly from 3 at the inlet to 0 at x = 4. The
        // latter is what a piston in place of the inlet would cause, so both ends can be walls
        // after all.
        const auto flow = [&](double x, double) { return std::array{leadsThrough ? 3. : 3 - x * 3 / cellsX, 0., 0.}; };
        open({base("Base", 3, {flowIn("Duct", 0, flow, always, always, ends)})});
        // 2 * 3 * 9 = 54 enters by the end that is called an inlet. "Part 2" keeps the type from
        // the file and has no flow, although the cells beside it have 3 m/s; the warning names
        // both.
        EXPECT_NEAR(calculate("massFlow", "Inlet"), leadsThrough ? 2 * 3 * 9 : 0, 1e-4);
        EXPECT_NEAR(calculate("massFlow", "Part 2"), 0, 1e-4);
        EXPECT_EQ(allWarnings().find("'Inlet', 'Part 2'") != std::string::npos, leadsThrough) << allWarnings();
    }
}

// Two zones touch at x = 4, and each names its face there "Cut". If the values go on across it,
// the boundary must become an interface; if something jumps or the flow is held back, it must stay
// shut.
TEST_F(CgnsWriters, ShowByTheValuesWhereUntoldBoundariesJoinTheirZones) {
    struct Kind {
        const char* what;
        Velocity velocity;
        Law pressure, temperature;
        bool isJoint;
        double spin = 0; // of the second zone, in which the file tells the velocity as seen from outside
    };
    const auto through = [](double, double) { return std::array{3., 0., 0.}; };
    const auto along = [](double, double) { return std::array{0., 3., 0.}; };
    const Law warmer = [](double x) { return 300 + 50 * x; };
    // The first three cases have no jump. The fan raises the pressure from 5 to 500, the walls
    // either part 300 from 350 K or slow the flow to zero from both sides, as |x - 4| does.
    for (const Kind& kind : std::initializer_list<Kind>{
             {"cut across the flow", through, always, warmer, true},
             {"cut along the flow", along, always, warmer, true},
             {"before a rotor", through, always, warmer, true, 20},
             {"fan", through, [](double x) { return x < 4 ? 5. : 500.; }, warmer, false},
             {"thin wall with hot and cold water", along, always, [](double x) { return x < 4 ? 300. : 350.; }, false},
             {"thin wall with friction",
              [](double x, double) {
                  return std::array{0., std::abs(x - 4), 0.};
              },
              always, warmer, false}}) {
        SCOPED_TRACE(kind.what);
        Node second = flowIn("Two", 4, kind.velocity, kind.pressure, kind.temperature, {atLowX("Cut")});
        // Adds a turning frame around x to the second zone. Its velocities are still those seen
        // from outside, so they match those of the first zone only if the spin isn't added to
        // them.
        if (kind.spin != 0)
            second.children.push_back(
                {"Turning",
                 "RotatingCoordinates_t",
                 {},
                 {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{kind.spin, 0, 0})}});
        open({base("Base", 3,
                   {flowIn("One", 0, kind.velocity, kind.pressure, kind.temperature, {atHighX("Cut")}), second})});
        EXPECT_EQ(typeOf("Cut") == "INTERFACE", kind.isJoint) << typeOf("Cut");
        // Two points just before and behind the cut. If the values are joined, the temperatures
        // differ by about 50 * 0.0002 = 0.01 K. The middles of the cells beside it have 475 and
        // 525 K, far more than the limit of 0.1.
        run("POINT:Before\n  Point = 3.9999, 1.5, 1.5\nEND\nPOINT:After\n  Point = 4.0001, 1.5, 1.5\nEND\n");
        EXPECT_EQ(std::abs(evaluate("probe(Temperature)@Before") - evaluate("probe(Temperature)@After")) < 0.1,
                  kind.isJoint);
    }
}

// The values end at a radiator between two zones, unless the file lists their joint, too.
TEST_F(CgnsWriters, AskForTheJointInWhichARadiatorLies) {
    const auto through = [](double, double) { return std::array{3., 0., 0.}; };
    const Law pressure = [](double x) { return x < 4 ? 500. : 5.; };
    // The last plane of vertices in x of one zone and the first of the next. Each zone lists its
    // own range first and that of the other as the donor, so the two entries mirror each other.
    const Ints high{cellsX + 1, 1, 1, cellsX + 1, cellsY + 1, cellsZ + 1}, low{1, 1, 1, 1, cellsY + 1, cellsZ + 1};
    // The transform 1, 2, 3 says that the axes of both zones run the same way.
    const auto joint = [](const char* donor, const Ints& own, const Ints& other) {
        const Node side{"Joint",
                        "GridConnectivity1to1_t",
                        donor,
                        {{"PointRange", "IndexRange_t", own},
                         {"PointRangeDonor", "IndexRange_t", other},
                         {"Transform", "\"int[IndexDimension]\"", Ints{1, 2, 3}}}};
        return Node{"Joints", "ZoneGridConnectivity_t", {}, {side}};
    };
    // Whether the second zone also names the radiator must make no difference: the warning depends
    // on the listed joint alone.
    for (const bool isListed : {false, true})
        for (const bool areBothNamed : {false, true}) {
            SCOPED_TRACE(std::string(isListed ? "listed" : "unlisted") + (areBothNamed ? ", named in both" : ""));
            Node one = flowIn("One", 0, through, pressure, always, {atHighX("Radiator")}),
                 two = flowIn("Two", 4, through, pressure, always,
                              areBothNamed ? Nodes{atLowX("Radiator")} : Nodes{atHighX("Outlet")});
            // Both zones must list the joint, each from its own side.
            if (isListed) {
                one.children.push_back(joint("Two", high, low));
                two.children.push_back(joint("One", low, high));
            }
            open({base("Base", 3, {one, two})});
            EXPECT_EQ(allWarnings().find("behind 'Radiator'") == std::string::npos, isListed) << allWarnings();
        }
}
