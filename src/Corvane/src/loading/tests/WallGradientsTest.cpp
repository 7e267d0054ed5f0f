// Gradients in thin layers of cells at walls, against closed forms.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>
#include <complex>
#include <numbers>

using namespace yol;

namespace {

constexpr int penta6 = 14, pyra5 = 12, tetra4 = 10;
constexpr double radius = 0.05;

// Layers of cells within the wall of a pipe along x, or on a flat one. The origin lies in the wall, where places are
// told exactly. Each hexahedron may be cut into other shapes, or is a polyhedron by its faces.
struct Layers {
    double height;     // of the first one, over the radius
    double ratio;      // of a cell: (length along the wall)^2 / (radius * height)
    std::string shape; // see `cut`, or "polyhedra"
    bool isInCells;    // where the values lie
    bool isFlat = false;
    double fromOrigin = 0, alongWall = 0; // where the wall begins: its height, and X
    double longer = 1;                    // than wide are the cells
    int up = 8;
    double growth = 1.2;                         // of the layers
    double lean = 0;                             // of the columns against the layers, along X
    int wide = along;                            // along X
    std::function<double(double depth)> speed{}; // along X, of a fluid
    std::function<double(double depth)> viscosity{};
    std::string phase{}; // whose speed that is, with a point
    std::string variable = "Temperature";

    static constexpr int along = 6;

    Node makeZone(const std::function<double(double depth, double x)>& field) const {
        const double length = std::sqrt(ratio * height) * radius;
        std::vector<std::array<double, 3>> points;
        std::vector<double> depths; // of the points
        double depth = 0;
        for (int k = 0; k <= up; depth += height * radius * std::pow(growth, k++))
            for (int j = 0; j <= along; ++j)
                for (int i = 0; i <= wide; ++i) {
                    const double way = (j - along / 2) * length, angle = isFlat ? 0 : way / radius;
                    points.push_back({alongWall + i * length * longer + lean * depth,
                                      (radius - depth) * std::cos(angle) - radius + fromOrigin,
                                      isFlat ? way : (radius - depth) * std::sin(angle)});
                    depths.push_back(depth);
                }
        std::vector<Longs> cells;
        for (int k = 0; k < up; ++k)
            for (int j = 0; j < along; ++j)
                for (int i = 0; i < wide; ++i) {
                    const int row = wide + 1, layer = row * (along + 1);
                    const int64_t first = 1 + i + j * row + k * layer;
                    Longs nodes = {first,         first + 1,         first + row + 1,         first + row,
                                   first + layer, first + layer + 1, first + layer + row + 1, first + layer + row};
                    if (shape == "pyramids") { // the solver's wall is as flat as the faces are
                        nodes.push_back(int64_t(points.size()) + 1);
                        points.emplace_back();
                        depths.push_back(0);
                        for (size_t corner = 0; corner < 8; ++corner) {
                            const auto point = size_t(nodes[corner]) - 1;
                            for (size_t c = 0; c < 3; ++c)
                                points.back()[c] += points[point][c] / 8;
                            depths.back() += depths[point] / 8;
                        }
                    }
                    for (const char* cell : cut(k)) {
                        Longs& own = cells.emplace_back();
                        for (; *cell; ++cell)
                            own.push_back(nodes[size_t(*cell - '0')]);
                    }
                }
        std::ranges::stable_sort(cells, {}, &Longs::size); // as the sections have them
        Reals xyz[3], values, speeds, viscosities;
        for (size_t i = 0; i < points.size(); ++i) {
            for (size_t c = 0; c < 3; ++c)
                xyz[c].push_back(points[i][c]);
            if (isInCells)
                continue;
            values.push_back(field(depths[i], points[i][0]));
            if (speed)
                speeds.push_back(speed(depths[i]));
        }
        for (const Longs& cell : isInCells ? cells : std::vector<Longs>()) {
            double depth = 0, x = 0;
            for (size_t i = 0; i < cell.size(); ++i) {
                const double part = shape != "pyramids" ? 1 / double(cell.size()) : i < 4 ? 3. / 16 : 0.25;
                depth += depths[size_t(cell[i]) - 1] * part;
                x += points[size_t(cell[i]) - 1][0] * part;
            }
            values.push_back(field(depth, x));
            if (speed)
                speeds.push_back(speed(depth));
            if (viscosity)
                viscosities.push_back(viscosity(depth));
        }
        Nodes parts = isByFaces() ? sectionsByFaces(cells) : makeSections(cells);
        Nodes variables = {location(isInCells ? "CellCenter" : "Vertex"), array(variable, values)};
        if (const Reals none(speeds.size()); speed)
            variables.insert(variables.end(), {array(phase + "VelocityX", speeds), array(phase + "VelocityY", none),
                                               array(phase + "VelocityZ", none), array("CO2", values)});
        if (viscosity)
            variables.push_back(array("ViscosityMolecular", viscosities));
        parts.push_back(solution("Values", variables));
        parts.push_back(conditions({condition("Wall", "Vertex", {1, (along + 1) * (wide + 1)})}));
        return with(zone("Pipe", {int64_t(points.size()), int64_t(cells.size()), 0},
                         {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                    parts);
    }

  private:
    bool isByFaces() const { return shape == "polyhedra" || shape == "tetrahedra by faces"; }
    std::vector<const char*> cut(int layer) const {
        if (shape == "prisms")
            return {"012456", "023467"};
        if (shape == "prisms along") // with their triangles across the pipe
            return {"037126", "074165"};
        if (shape == "prisms around")
            return {"015326", "054367"};
        if (shape == "pyramids")
            return {"01238", "76548", "45108", "56218", "67328", "74038"};
        if (shape == "tetrahedra" || shape == "tetrahedra by faces" ||
            (shape == "tetrahedra on hexahedra" && layer > 0))
            return {"0126", "0236", "0376", "0746", "0456", "0516"};
        if (shape == "hexahedra across") // whose numbers begin with an edge across the layer
            return {"04513762"};
        return {"01234567"};
    }

    static Nodes makeSections(const std::vector<Longs>& cells) {
        Nodes sections;
        for (const auto& [size, kind] : {std::pair(4, tetra4), {5, pyra5}, {6, penta6}, {8, hexa8}}) {
            const auto ofKind = std::ranges::equal_range(cells, size_t(size), {}, &Longs::size);
            Longs corners;
            for (const Longs& cell : ofKind)
                corners.insert(corners.end(), cell.begin(), cell.end());
            const int64_t first = ofKind.begin() - cells.begin();
            if (!corners.empty())
                sections.push_back(section("Cells " + std::to_string(size), kind,
                                           {first + 1, first + std::ssize(ofKind)}, {connectivity(corners)}));
        }
        return sections;
    }
};

class WallGradients : public CgnsWriters {
  protected:
    void openWithSlope(const Layers& layers, const std::function<double(double, double)>& field) {
        open({base("Base", 3, {layers.makeZone(field)})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = " + layers.variable + "\nEND\n");
    }
};

} // namespace

// Where cells beside each other lie below the tangent by more than a layer.
TEST_F(WallGradients, HoldInThinLayers) {
    for (const char* shape : {"hexahedra", "prisms", "prisms along", "prisms around", "pyramids", "tetrahedra",
                              "tetrahedra by faces", "polyhedra"})
        for (const bool isInCells : {false, true})
            for (const bool isFlat : {false, true})
                for (const double height : {1e-3, 1e-5}) {
                    SCOPED_TRACE(std::string(shape) + (isInCells ? " in cells " : " at vertices ") +
                                 (isFlat ? "flat " : "curved ") + std::to_string(height));
                    openWithSlope({height, 20, shape, isInCells, isFlat},
                                  [&](double depth, double) { return depth / (height * radius); });
                    for (const char* place : {"Wall", "Pipe"})
                        for (const char* extreme : {"minVal", "maxVal"})
                            EXPECT_NEAR(calculate(extreme, place, "Slope") * height * radius, 1, 0.02) << place;
                    EXPECT_EQ(allWarnings(), "");
                }
}

// Where rounding makes one end of each cell higher than the other, and the flat faces lie many layers within the wall.
TEST_F(WallGradients, HoldInThinLayersFarFromTheOrigin) {
    constexpr double height = 2e-4;
    for (const char* shape : {"hexahedra", "prisms", "polyhedra"}) {
        openWithSlope({.height = height, .ratio = 500, .shape = shape, .isInCells = true, .fromOrigin = 3},
                      [](double depth, double) { return depth / (height * radius); });
        run("USER SCALAR VARIABLE:Layers\n  Expression = Temperature / 1 [K]\nEND\n"
            "USER VECTOR VARIABLE:Change\n  Recipe = Gradient\n  Variable to Gradient = Layers\nEND\n");
        for (const char* extreme : {"minVal", "maxVal"})
            EXPECT_NEAR(calculate(extreme, "Wall", "Change") * height * radius, 1, 0.06) << shape;
        EXPECT_EQ(allWarnings(), "");
    }
}

// There the layers are thinner than the last digit of the way along it. The file names none of the other sides.
TEST_F(WallGradients, HoldFarAlongAPipe) {
    constexpr double height = 2e-4;
    for (const bool isFlat : {false, true}) {
        openWithSlope({.height = height,
                       .ratio = 500,
                       .shape = "hexahedra",
                       .isInCells = true,
                       .isFlat = isFlat,
                       .alongWall = 200,
                       .longer = 4},
                      [](double depth, double) { return depth / (height * radius); });
        for (const char* extreme : {"minVal", "maxVal"})
            EXPECT_NEAR(calculate(extreme, "Wall", "sqrt(Slope Y^2 + Slope Z^2)") * height * radius, 1, 0.02) << isFlat;
    }
}

// Below a wall that slopes against them, as in a duct that narrows.
TEST_F(WallGradients, HoldWhereColumnsOfCellsLean) {
    constexpr double height = 1e-3;
    for (const bool isInCells : {false, true}) {
        SCOPED_TRACE(isInCells);
        openWithSlope({.height = height,
                       .ratio = 36 * height, // six times as long as high
                       .shape = "hexahedra",
                       .isInCells = isInCells,
                       .isFlat = true,
                       .growth = 1,
                       .lean = 0.1},
                      [](double depth, double) {
                          const double layers = depth / (height * radius);
                          return layers - layers * layers / 20;
                      });
        EXPECT_NEAR(calculate("areaAve", "Wall", "Slope") * height * radius, 1, 0.02);
    }
}

// With heat made within, so that what leaves through the wall is the difference of two large parts.
TEST_F(WallGradients, HoldInRoundWallsThatMakeHeat) {
    constexpr double height = 0.02;
    for (const char* shape : {"hexahedra", "prisms", "pyramids", "tetrahedra", "polyhedra"})
        for (const bool isInCells : {false, true}) {
            openWithSlope({.height = height, .ratio = 1, .shape = shape, .isInCells = isInCells, .growth = 1},
                          [](double depth, double) {
                              const double layers = depth / (height * radius);
                              return layers - layers * layers / 8;
                          });
            EXPECT_NEAR(calculate("areaAve", "Wall", "Slope") * height * radius, 1, 0.03) << shape << isInCells;
        }
}

// From one side to the other there are two values, while the field bends along the wall.
TEST_F(WallGradients, HoldInPipesOfTwoCells) {
    constexpr double height = 0.04;
    for (const char* shape : {"hexahedra", "tetrahedra", "pyramids", "polyhedra"}) {
        openWithSlope({.height = height, .ratio = 0.5, .shape = shape, .isInCells = true, .up = 2, .growth = 1},
                      [](double depth, double x) {
                          return -std::log(1 - depth / radius) / height + 4 * std::cos(x / radius * 6);
                      });
        const double half = Layers::along / 2 * std::sqrt(0.5 * height); // an angle
        EXPECT_NEAR(calculate("areaAve", "Wall", "Slope Y") * height * radius, -std::sin(half) / half, 0.02) << shape;
    }
}

// What flows through all of the wall has less room farther inside.
TEST_F(WallGradients, AreThoseOfHeatThroughThickPipesOfTwoCells) {
    constexpr double height = 0.15;
    for (const char* shape : {"hexahedra", "prisms", "tetrahedra", "polyhedra"}) {
        openWithSlope({.height = height, .ratio = height, .shape = shape, .isInCells = true, .up = 2, .growth = 1},
                      [](double depth, double) { return -radius * std::log(1 - depth / radius); });
        EXPECT_NEAR(calculate("minVal", "Pipe", "Slope"), 1, 0.01) << shape;
        EXPECT_NEAR(calculate("maxVal", "Pipe", "Slope") * (1 - 2 * height), 1, 0.01) << shape;
    }
}

// A quarter of a layer deep is what lies between the flat side of a cell and the round wall.
TEST_F(WallGradients, HoldInPipesOfFewFaces) {
    constexpr double height = 0.03;
    for (const char* shape : {"hexahedra", "polyhedra"}) {
        openWithSlope({.height = height, .ratio = 2, .shape = shape, .isInCells = true, .up = 4, .growth = 1},
                      [](double depth, double) { return -radius * std::log(1 - depth / radius); });
        EXPECT_NEAR(calculate("areaAve", "Wall", "Slope"), 1, 0.02) << shape;
    }
}

// As at the flat foot of a heat pipe, whose wall is bent by much of a layer within each cell.
TEST_F(WallGradients, HoldWhereBentLayersEnd) {
    constexpr double height = 0.0125;
    for (const std::string shape : {"hexahedra", "prisms", "prisms along", "prisms around", "polyhedra", "tetrahedra"})
        for (const bool isInCells : {false, true}) {
            if (isInCells && shape == "tetrahedra") // whose centres don't lie in layers
                continue;
            SCOPED_TRACE(shape + (isInCells ? " in cells" : " at vertices"));
            openWithSlope({.height = height, .ratio = 3, .shape = shape, .isInCells = isInCells, .growth = 1},
                          [](double depth, double x) { return 100 * depth + 10 * std::exp(-x / 0.1); });
            run("USER SCALAR VARIABLE:Along\n"
                "  Expression = Slope X + 100 [K m^-1] * exp(-X / 0.1 [m])\nEND\n"
                "USER SCALAR VARIABLE:Around\n"
                "  Expression = (Slope Z * (Y + 0.05 [m]) - Slope Y * Z) / 0.05 [m]\nEND\n");
            for (const char* extreme : {"minVal", "maxVal"}) {
                EXPECT_NEAR(calculate(extreme, "Pipe", "Along"), 0, 2.5); // each of 100
                EXPECT_NEAR(calculate(extreme, "Pipe", "Around"), 0, 5);
            }
        }
}

// Where the first layer has other cells than the next.
TEST_F(WallGradients, HoldBelowOtherCells) {
    constexpr double height = 1e-3;
    openWithSlope({height, 2, "tetrahedra on hexahedra", true},
                  [&](double depth, double) { return depth / (height * radius); });
    for (const char* extreme : {"minVal", "maxVal"})
        EXPECT_NEAR(calculate(extreme, "Wall", "Slope") * height * radius, 1, 0.05);
}

// Between two plates, of which the lower one heats it, or as much of it is made or lost on the way.
TEST_F(WallGradients, AreThoseOfWhatAFluidCarriesAway) {
    constexpr int cells = 6;
    constexpr double height = 0.1, gap = cells * height * radius;
    struct Fluid {
        const char* name;
        std::array<double, 4> field; // by powers of the depth
        std::array<double, 3> speed;
    };
    const auto findMean = [](const auto& factors, int first, double depth) { // in a cell
        const auto integral = [&](double end) {
            double sum = 0;
            for (size_t i = 0; i < factors.size(); ++i)
                sum += factors[i] * std::pow(end, int(i) + first + 1) / (int(i) + first + 1);
            return sum;
        };
        constexpr double half = 0.5 / cells;
        return (integral(depth / gap + half) - integral(depth / gap - half)) / (2 * half);
    };
    for (const auto& [name, field, speed] : {Fluid{"past walls at rest", {-1, 0, 1, -0.5}, {0, 1, -1}},
                                             {"with the heated wall", {-1, 1.5, -0.5, 0}, {1, -1, 0}},
                                             {"past walls, and makes heat", {-1, -1.5, 0, 0}, {0, 1, -1}},
                                             {"with the heated wall, and warms up", {-1, 1.5, 0.5, -0.5}, {1, -1, 0}}})
        for (const auto& [shape, lean, phase] : {std::tuple("hexahedra", 0., ""),
                                                 {"hexahedra", 0., "Water."},
                                                 {"prisms", 0., ""},
                                                 {"hexahedra", 0.05, ""}}) {
            openWithSlope({.height = height,
                           .ratio = 9 * height, // three times as long as high
                           .shape = shape,
                           .isInCells = true,
                           .isFlat = true,
                           .longer = lean > 0 ? 4. : 1.,
                           .up = cells,
                           .growth = 1,
                           .lean = lean,
                           .speed = [&](double depth) { return findMean(speed, 0, depth); },
                           .phase = phase},
                          [&](double depth, double x) { return findMean(field, 1, depth) + 0.1 * x / gap; });
            for (const char* variable : {"Temperature", "CO2"}) {
                run("USER VECTOR VARIABLE:Slope\n  Variable to Gradient = " + std::string(variable) + "\nEND\n");
                EXPECT_NEAR(calculate("areaAve", "Wall", "Slope Y") * gap, 1, 0.03)
                    << shape << ' ' << lean << ' ' << phase << name << variable;
            }
        }
}

// Where a flow along a wall has just met the heat, this reaches two elements far. The speed grows with the depth, so
// the field is straight on the wall itself, and bends behind it.
TEST_F(WallGradients, AreThoseOfWhatAFluidCarriesAwayFromNodes) {
    constexpr double height = 0.1, size = height * radius, reach = 2 * size,
                     middle = 2.45; // along the wall, where it reaches so far
    const double whole = std::tgamma(4. / 3);
    const auto thicknessAt = [](double x) { return reach * std::cbrt(x / middle); };
    const auto warmthAt = [&](double depth, double x) {
        constexpr int steps = 200;
        double sum = 0;
        for (int i = 0; i < steps; ++i)
            sum += std::exp(-std::pow((i + 0.5) / steps * depth / thicknessAt(x), 3)) / steps;
        return 1 - sum * depth / thicknessAt(x) / whole;
    };
    for (const char* shape : {"hexahedra", "prisms", "tetrahedra"}) {
        openWithSlope({.height = height,
                       .ratio = 9 * height,
                       .shape = shape,
                       .isInCells = false,
                       .isFlat = true,
                       .alongWall = 2,
                       .longer = 10,
                       .growth = 1,
                       .speed = [](double depth) { return depth; }},
                      warmthAt);
        EXPECT_NEAR(calculate("areaAve", "Wall", "Slope Y") * reach * whole, 1, 0.03) << shape;
    }
}

// A fluid flows along Y between walls that heat it everywhere alike.
TEST_F(WallGradients, AreTheSameOnAllWallsOfAFluid) {
    constexpr int wide = 6;
    using Integral = double (*)(double part); // over the way from wall to wall
    constexpr Integral warmth = [](double s) { return s * s * (s * s / 2 - s * s * s / 5 - 0.5) * wide; },
                       speed = [](double s) { return s * s * (6 - 4 * s) / wide; };
    struct Channel {
        BlockGrid grid;
        std::vector<std::string> walls;
    };
    for (const auto& [grid, walls] :
         {Channel{{.blocks = {1, 2, 1}, .cells = {wide, 4, wide}}, {"Low X", "High X", "Low Z", "High Z"}},
          Channel{{.blocks = {1, 1, 1}, .cells = {4, 6, wide}, .isPeriodic = true}, {"Low Z", "High Z"}}}) {
        const auto makeZones = [&](Integral integral, double alongY) {
            const auto findMean = [&](double place) { // in a cell
                return (integral((place + 0.5) / wide) - integral((place - 0.5) / wide)) * wide;
            };
            BlockGrid filled = grid;
            filled.hasVelocity = true;
            filled.pressure = [&](double x, double y, double z) {
                return findMean(z) + (grid.isPeriodic ? 0 : findMean(x)) + alongY * y;
            };
            return filled.makeZones();
        };
        const auto fieldsOf = [](Node& zone) -> Nodes& {
            return std::ranges::find(zone.children, "FlowSolution_t", &Node::label)->children;
        };
        Nodes zones = makeZones(warmth, 1), moving = makeZones(speed, 0);
        for (size_t i = 0; i < zones.size(); ++i) {
            Nodes& fields = fieldsOf(zones[i]);
            const Reals speeds = std::get<Reals>(fieldsOf(moving[i])[1].data), none(speeds.size());
            fields = {fields[0], array("Temperature", std::get<Reals>(fields[1].data)), array("VelocityX", none),
                      array("VelocityY", speeds), array("VelocityZ", none)};
        }
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        for (const std::string& wall : walls)
            for (const char* extreme : {"minVal", "maxVal"})
                EXPECT_NEAR(calculate(extreme, wall.c_str(), ("Slope " + wall.substr(wall.size() - 1)).c_str()),
                            wall.starts_with("Low") ? -1 : 1, 0.06)
                    << wall;
    }
}

// Eddies carry away the more of the heat and of the momentum, the farther from the wall. Depths are counted in the
// height at which the friction alone would slow the flow down.
TEST_F(WallGradients, AreThoseOfWhatEddiesCarryAway) {
    constexpr double most = 400, step = 0.01;
    const auto findEddies = [](double depth) { // beside what friction and conduction do
        const double length = 0.41 * depth * (1 - std::exp(-depth / 26));
        return (std::sqrt(1 + 4 * length * length) - 1) / 2;
    };
    struct Flow {
        const char* name;
        double ofHeat; // how much more of it the eddies carry than of the momentum
        double depth;  // of the middle of the first cells
        bool isTold = false;
        double thinner = 0; // it gets with the temperature
        double made = 0;    // by friction, of the heat on the wall, for each unit of the speed
        double taken = 0;   // by what flows past the far end, likewise for each unit of the depth
        double wall = 0;    // how fast that moves
        double half = 0;    // of the way between walls, if the flow has no eddies, and makes heat
    };
    for (const auto& [name, ofHeat, depth, isTold, thinner, made, taken, wall, half] :
         {Flow{"air", 0.8, 0.5}, Flow{"air", 0.8, 1}, Flow{"air", 0.8, 2}, Flow{"water", 6, 0.5}, Flow{"water", 6, 1},
          Flow{"warm water on a cold wall", 6, 1, false, 0.008}, Flow{"air over thick cells", 0.8, 6, true},
          Flow{"water over thick cells", 6, 5, true}, Flow{"air over the thickest cells", 0.8, 30, true},
          Flow{"fast air", 0.8, 0.5, false, 0, 0.06}, Flow{"fast air", 0.8, 1, false, 0, 0.06},
          Flow{"air on a belt", 0.8, 0.9, false, 0, 0, 0.03, -20}, Flow{"oil", 0, 0.5, false, 0, 0, 0, 0, 20}})
        for (const char* shape : {"hexahedra", "prisms"}) {
            SCOPED_TRACE(std::string(name) + ", " + shape + ' ' + std::to_string(depth));
            Reals speeds = {0}, warmth = {0}, atFarEnd = {0}, viscosities = {1};
            for (double place = step / 2; place < most; place += step) {
                viscosities.push_back(std::exp(-thinner * warmth.back()));
                const double eddies = half > 0 ? 0 : findEddies(place), left = half > 0 ? 1 - place / half : 1;
                speeds.push_back(speeds.back() + step * left / (viscosities.back() + eddies));
                const double passed = left - made * speeds.back(), carried = 1 + ofHeat * eddies;
                warmth.push_back(warmth.back() + step * passed / carried);
                atFarEnd.push_back(atFarEnd.back() + step * std::max(passed - taken * place, 0.) / carried);
            }
            constexpr double height = 1e-4, size = height * radius, ratio = 1000; // of the first cells
            const double unit = size / 2 / depth, farEnd = Layers::along / 2 * std::sqrt(ratio * height) * radius; // m
            const auto valueAt = [&](const Reals& values, double place) {
                const double steps = std::min(place / unit / step, double(values.size()) - 2);
                const auto below = size_t(steps);
                return std::lerp(values[below], values[below + 1], steps - double(below));
            };
            openWithSlope(
                {.height = height,
                 .ratio = ratio,
                 .shape = shape,
                 .isInCells = true,
                 .isFlat = true,
                 .speed = [&](double place) { return (valueAt(speeds, place) + wall) * unit; },
                 .viscosity = [&](double place) { return valueAt(viscosities, place); }},
                [&](double place, double x) { return valueAt(x > farEnd ? atFarEnd : warmth, place) * unit; });
            warnings.clear();
            const double slope = -calculate("areaAve", "Wall", "Slope Y");
            EXPECT_EQ(allWarnings().find("thinner than the first cells") != std::string::npos, isTold) << slope;
            if (!isTold) {
                EXPECT_NEAR(slope, 1, wall == 0 ? 0.02 : 0.035); // beside a belt the first cells alone tell it
            }
        }
}

// The centre of a tetrahedron lies deep in the layer that conducts the heat, though eddies carry it in most of the
// cell. So they do in the first elements where they are strong at the nodes behind the wall.
TEST_F(WallGradients, NameAWallWhereEddiesHideTheHeatFromCentresAndNodes) {
    const std::string inexact = "may be far off", missing = "is too little";
    for (const auto& [shape, isInCells, eddies, told] : {std::tuple("hexahedra", true, 0.1, std::string()),
                                                         {"tetrahedra", true, 0.1, inexact},
                                                         {"tetrahedra", true, 0.01, ""},
                                                         {"hexahedra", false, 0.1, ""},
                                                         {"hexahedra", false, 0.3, inexact},
                                                         {"hexahedra", true, 2, missing},
                                                         {"hexahedra", false, 2, missing}}) {
        SCOPED_TRACE(std::string(shape) + (isInCells ? " in cells " : " at nodes ") + std::to_string(eddies));
        Node zone = Layers{
            .height = 0.1,
            .ratio = 0.1,
            .shape = shape,
            .isInCells = isInCells,
            .isFlat = true,
            .speed = [](double depth) {
                return depth;
            }}.makeZone([](double depth, double) { return 300 + depth; });
        Nodes& fields = std::ranges::find(zone.children, "FlowSolution_t", &Node::label)->children;
        const size_t size = std::get<Reals>(fields[1].data).size();
        fields.push_back(array("ViscosityMolecular", Reals(size, 1)));
        fields.push_back(array("ViscosityEddy", Reals(size, eddies)));
        open({base("Base", 3, {zone})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        calculate("areaAve", "Wall", "Slope Y");
        EXPECT_EQ(warnings.size(), told.empty() ? 0 : 1) << allWarnings();
        EXPECT_NE(allWarnings().find(told), std::string::npos) << allWarnings();
    }
}

// In a boundary layer whose first cells are nearly half as thick.
TEST_F(WallGradients, OfVelocitiesLeadFromRestWhereTheFlowSticks) {
    constexpr double height = 1e-3, cell = height * radius, reach = 2.5 * cell, ratio = 4;
    struct Wall {
        const char* name;
        std::function<double(double depth)> speed; // over its slope on the wall
        double slope, tolerance;
        bool isFlat = true;
    };
    const auto sticking = [](double depth) { return reach * std::tanh(depth / reach); };
    for (const auto& [name, speed, slope, tolerance, isFlat] :
         {Wall{"at rest", sticking, 1, 0.015}, Wall{"at rest, round", sticking, 1, 0.015, false},
          Wall{"exactly round", [&](double depth) { return sticking(depth + cell * ratio / 8); }, 1, 0.2, false},
          Wall{"that moves", [&](double depth) { return sticking(depth) + 3 * reach; }, 1.1, 0.1},
          Wall{"without friction", [](double) { return reach; }, 0, 1e-3}})
        for (const char* shape : {"hexahedra", "prisms", "polyhedra"}) {
            SCOPED_TRACE(std::string(name) + ", " + shape);
            const Layers layers{
                .height = height, .ratio = ratio, .shape = shape, .isInCells = true, .isFlat = isFlat, .speed = speed};
            open({base("Base", 3, {layers.makeZone([](double, double) { return 300; })})});
            run("USER SCALAR VARIABLE:Half\n  Expression = Velocity / 2\nEND\n" // the speed's
                "USER SCALAR VARIABLE:Whole\n  Expression = Half + Velocity u / 2 - 3 [m s^-1]\nEND\n"
                "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Velocity u\nEND\n"
                "USER VECTOR VARIABLE:Slope of Formula\n  Recipe = Gradient\n  Variable to Gradient = Whole\nEND\n");
            for (const char* variable : {"Slope", "Slope of Formula", "Velocity.Curl"})
                EXPECT_NEAR(calculate("areaAve", "Wall", variable), slope, tolerance) << variable;
        }
}

// All as high as long, on a plate.
static Layers makeThickCells(double height, const std::string& shape, const std::function<double(double)>& speed) {
    return {.height = height,
            .ratio = height,
            .shape = shape,
            .isInCells = true,
            .isFlat = true,
            .growth = 1,
            .speed = speed};
}

// A turbulent flow over cells as thick as for a wall function: the slope on the wall is that up to the first centres,
// and over the whole mesh the slopes add up to the speed at its end.
TEST_F(WallGradients, OfVelocitiesAddUpOverThickCells) {
    constexpr double height = 0.1, cell = height * radius, whole = 8 * cell;
    const auto speed = [](double depth) { return std::cbrt(depth / whole); };
    for (const auto& [shape, depth] : {std::pair("hexahedra", 0.5), {"tetrahedra", 0.25}}) {
        SCOPED_TRACE(shape);
        const Layers layers = makeThickCells(height, shape, speed);
        open({base("Base", 3, {layers.makeZone([](double, double) { return 300; })})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Velocity u\nEND\n");
        const double onWall = speed(depth * cell) / (depth * cell);
        for (const char* variable : {"-Slope Y", "abs(Velocity.Curl Z)"}) {
            EXPECT_NEAR(calculate("areaAve", "Wall", variable), onWall, 0.01 * onWall) << variable;
            EXPECT_NEAR(calculate("volumeAve", "Pipe", variable) * whole, 1, 0.06) << variable;
        }
    }
}

// A flow that pulses turns back beside the wall, where the cells alone tell the slope badly.
TEST_F(WallGradients, OfVelocitiesThatPulseHoldWithinTheFirstTetrahedra) {
    constexpr double height = 0.1, cell = height * radius;
    const auto speed = [](double depth) {
        const std::complex<double> phase(0, -0.6 * std::numbers::pi), inLayer(depth / cell / 1.2, depth / cell / 1.2);
        return std::real((1. - std::exp(-inLayer)) * std::exp(phase));
    };
    const Layers layers = makeThickCells(height, "tetrahedra", speed);
    open({base("Base", 3, {layers.makeZone([](double, double) { return 300; })})});
    run("PLANE:Within\n  Option = ZX Plane\n  Y = " + std::to_string(-cell / 2) + " [m]\nEND\n");
    const double slope = (speed(0.51 * cell) - speed(0.49 * cell)) / 0.02;
    EXPECT_NEAR(calculate("areaAve", "Within", "Velocity.Curl Z") * cell, slope, 0.025);
}

// The cells alone tell less than half of the slope beside a belt, whose air is turbulent. How fast the belt is they
// tell roughly, and with that most of it.
TEST_F(WallGradients, OfVelocitiesLeadFromTheSpeedOfABeltOverThickCells) {
    constexpr double height = 0.1, cell = height * radius;
    const auto speed = [](double depth) { return 1 - (0.7 + 0.05 * depth / cell) * std::tanh(depth / cell / 0.7); };
    for (const auto& [shape, depth] : {std::pair("hexahedra", 0.5), {"tetrahedra", 0.25}}) {
        SCOPED_TRACE(shape);
        const Layers layers = makeThickCells(height, shape, speed);
        open({base("Base", 3, {layers.makeZone([](double, double) { return 300; })})});
        const double onWall = (1 - speed(depth * cell)) / (depth * cell);
        EXPECT_NEAR(calculate("areaAve", "Wall", "abs(Velocity.Curl Z)"), onWall, 0.35 * onWall);
    }
}

// Rounded places leave the centres of a section's cells a little before and behind its plane.
TEST_F(WallGradients, HoldInSectionsThatLeanAgainstTheAxes) {
    constexpr double height = 0.01, cell = height * radius, angle = 0.5;
    for (const char* shape : {"hexahedra", "prisms along"}) {
        Node zone = Layers{
            .height = height,
            .ratio = height,
            .shape = shape,
            .isInCells = true,
            .isFlat = true,
            .longer = 200,
            .growth = 1,
            .wide = 1,
            .speed = [&](double depth) {
                return depth * depth / cell;
            }}.makeZone([](double, double) { return 300; });
        Nodes& places = std::ranges::find(zone.children, "GridCoordinates_t", &Node::label)->children;
        Reals &xs = std::get<Reals>(places[0].data), &ys = std::get<Reals>(places[1].data);
        for (size_t i = 0; i < xs.size(); ++i)
            std::tie(xs[i], ys[i]) = std::pair(xs[i] * std::cos(angle) - ys[i] * std::sin(angle),
                                               xs[i] * std::sin(angle) + ys[i] * std::cos(angle));
        open({base("Base", 3, {zone})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Velocity u\nEND\n");
        EXPECT_NEAR(calculate("maxVal", "Pipe", "Slope"), 16, 2) << shape; // twice the depth, in cells
    }
}

// What is heated cools down within a few layers.
TEST_F(WallGradients, GoOnToTheWall) {
    for (const char* shape : {"hexahedra", "prisms", "prisms along", "tetrahedra", "polyhedra"})
        for (const bool isInCells : {false, true}) {
            constexpr double height = 1e-4, reach = 10 * height * radius;
            openWithSlope({height, 20, shape, isInCells},
                          [&](double depth, double) { return 300 + reach * 1e5 * std::exp(-depth / reach); });
            EXPECT_NEAR(calculate("areaAve", "Wall", "Slope"), 1e5, 3.5e3) << shape << isInCells;
        }
    for (const int wide : {2, 6}) { // in a slice of two cells, too, which is beside its ends everywhere
        constexpr double height = 6e-4, reach = 27 * height * radius;
        openWithSlope({.height = height, .ratio = 12, .shape = "hexahedra", .isInCells = true, .up = 16, .wide = wide},
                      [&](double depth, double) { return 300 + reach * 1e5 * std::exp(-depth / reach); });
        EXPECT_NEAR(calculate("areaAve", "Wall", "Slope"), 1e5, 1e3) << wide;
    }
    for (const bool isInCells : {false, true}) { // as bent as others, but longer along the pipe
        Layers layers{1e-4, 20, "hexahedra", isInCells};
        layers.longer = 8;
        openWithSlope(layers, [](double depth, double) { return -100 * std::exp(-depth * 1e3); });
        EXPECT_NEAR(calculate("minVal", "Wall", "Slope"), 1e5, 3e3) << isInCells;
    }
}

// As in a duct ten cells wide, whose middle is the warmest.
TEST_F(WallGradients, BendAlongTheWallToo) {
    constexpr double height = 0.01, cell = height * radius, half = 5 * cell;
    for (const char* shape : {"hexahedra", "polyhedra"}) {
        openWithSlope(
            {.height = height, .ratio = height, .shape = shape, .isInCells = true, .isFlat = true, .growth = 1},
            [&](double depth, double x) {
                return depth * (2 * half - depth) * (1 - std::pow((x - 3 * cell) / half, 2));
            });
        EXPECT_NEAR(calculate("maxVal", "Wall", "Slope") / (2 * half), 1, 0.05) << shape;
    }
}

TEST_F(WallGradients, WarnWhereTheMeshIsTooFineForItsPlace) {
    for (const char* shape : {"hexahedra", "hexahedra across"})
        for (const auto& [fromOrigin, alongWall] : {std::pair(0., 0.), {5., 0.}, {0., 5.}}) {
            openWithSlope({1e-4, 20, shape, true, false, fromOrigin, alongWall},
                          [](double depth, double) { return depth; });
            EXPECT_EQ(allWarnings().find("too thin") != std::string::npos, fromOrigin > 0) << allWarnings();
        }
}

// What the cells at a side tell is the slope half a cell within, and nothing where all of their nodes lie on sides.
TEST_F(WallGradients, AreThoseOfTheSideItself) {
    for (const char* shape : {"hexahedra", "prisms", "prisms along", "tetrahedra", "polyhedra"})
        for (const bool isInCells : {false, true}) {
            SCOPED_TRACE(std::string(shape) + (isInCells ? " in cells" : " at vertices"));
            constexpr double height = 0.1, cell = height * radius;
            openWithSlope({height, 1, shape, isInCells, true},
                          [](double depth, double x) { return depth * depth + 3 * x * x + 4 * depth * x; });
            run("USER SCALAR VARIABLE:Along\n  Expression = Slope X - (6 * X - 4 * Y) * 1 [K m^-2]\nEND\n"
                "USER SCALAR VARIABLE:Across\n  Expression = Slope Y - (2 * Y - 4 * X) * 1 [K m^-2]\nEND\n");
            for (const char* extreme : {"minVal", "maxVal"})
                for (const char* error : {"Along", "Across"}) // the layers grow by a fifth
                    EXPECT_NEAR(calculate(extreme, "Wall", error), 0, 0.6 * cell) << error;
        }
}

TEST_F(WallGradients, HoldInNarrowChannels) {
    constexpr double height = 0.1, cell = height * radius;
    for (const char* shape : {"hexahedra", "prisms", "tetrahedra", "polyhedra"})
        for (const auto& [isInCells, fewest] : {std::pair(false, 2), {true, 3}})
            for (int cells = fewest; cells < 6; ++cells) {
                openWithSlope({.height = height,
                               .ratio = height,
                               .shape = shape,
                               .isInCells = isInCells,
                               .isFlat = true,
                               .up = cells,
                               .growth = 1},
                              [&](double depth, double) { return 4 * depth / cell * (1 - depth / cell / cells); });
                for (const char* extreme : {"minVal", "maxVal"})
                    EXPECT_NEAR(calculate(extreme, "Wall", "Slope Y") * cell, -4, 0.01) << shape << isInCells << cells;
            }
}

// Whose flat faces lie beside the round wall by up to three layers, as in bearings and seals.
TEST_F(WallGradients, HoldInNarrowRoundGaps) {
    constexpr double height = 1e-3, cell = height * radius;
    const auto tryGap = [&](const char* shape, bool isInCells, int cells) {
        for (const double ratio : {0.5, 8., 24.}) {
            openWithSlope(
                {.height = height, .ratio = ratio, .shape = shape, .isInCells = isInCells, .up = cells, .growth = 1},
                [&](double depth, double) { return 4 * depth / cell * (1 - depth / cell / cells); });
            EXPECT_NEAR(calculate("areaAve", "Wall", "Slope") * cell, 4, 0.1)
                << shape << isInCells << cells << ' ' << ratio;
        }
    };
    for (const auto& [shape, fewest] :
         {std::pair("hexahedra", 3), {"prisms", 4}, {"prisms along", 3}, {"polyhedra", 3}})
        for (int cells = fewest; cells < 8; ++cells)
            tryGap(shape, true, cells);
    for (const char* shape : {"hexahedra", "prisms", "polyhedra"})
        for (int cells = 2; cells < 5; ++cells)
            tryGap(shape, false, cells);
}

TEST_F(WallGradients, DontGoOnFromAJumpNearby) {
    constexpr double height = 0.3, cell = height * radius;
    for (const bool isInCells : {false, true})
        for (const double jump : {1.5, 2.5, 3.7}) { // in layers
            openWithSlope({height, height, "hexahedra", isInCells, true},
                          [&](double depth, double) { return depth > jump * cell ? 1. : 0.; });
            const double expected = isInCells && jump < 2 ? -1 / 1.1 : 0; // between the first two cells
            for (const char* extreme : {"minVal", "maxVal"})
                EXPECT_NEAR(calculate(extreme, "Wall", "Slope Y") * cell, expected, 0.01) << jump << isInCells;
        }
    openWithSlope({height, height, "hexahedra", false, true},
                  [&](double, double x) { return x > 2.5 * cell ? 1. : 0.; });
    for (const char* extreme : {"minVal", "maxVal"})
        EXPECT_NEAR(calculate(extreme, "Wall", "Slope Y") * cell, 0, 0.01);
    EXPECT_NEAR(calculate("maxVal", "Wall", "Slope X") * cell, 0.5, 0.01);
}

// Such as a shear stress, for which the file has 0 everywhere else.
TEST_F(WallGradients, OfWhatBelongsToAWallRunAlongIt) {
    constexpr double height = 0.1, cell = height * radius;
    for (const char* shape : {"hexahedra", "prisms", "tetrahedra"})
        for (const bool isInCells : {false, true})
            for (const bool isFlat : {false, true}) {
                const double deepest = cell * (std::string(shape) == "tetrahedra" ? 0.3 : 0.6); // with a face there
                openWithSlope({.height = height,
                               .ratio = height,
                               .shape = shape,
                               .isInCells = isInCells,
                               .isFlat = isFlat,
                               .variable = "WSS"},
                              [&](double depth, double x) { return depth < deepest ? 1 + 3 * x : 0; });
                for (const char* extreme : {"minVal", "maxVal"}) {
                    EXPECT_NEAR(calculate(extreme, "Wall", "Slope X"), 3, 0.3) << shape << isInCells << isFlat;
                    EXPECT_NEAR(calculate(extreme, "Wall", "Slope Y"), 0, 0.3) << shape << isInCells << isFlat;
                }
            }
}

// All cells of a gap lie at walls: six in a row and one or two over its height, before a wider part without a tracer.
TEST_F(WallGradients, OfWhatFlowsThroughANarrowGapRunAcrossIt) {
    constexpr int ni = 11, nj = 6, nk = 5, length = 6;
    const auto node = [](int i, int j, int k) { return 1 + i + ni * (j + nj * k); };
    for (const int height : {1, 2}) {
        Longs cells;
        Ints floor, others;
        Reals tracer;
        for (int k = 0; k + 1 < nk; ++k)
            for (int j = 0; j + 1 < nj; ++j)
                for (int i = 0; i + 1 < ni; ++i)
                    if (i >= length || j < height) {
                        for (const int level : {k, k + 1})
                            for (const auto& [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
                                cells.push_back(node(i + a, j + b, level));
                        tracer.push_back(i < length ? 3 + i + 2 * j : 0);
                    }
        for (int v = 0; v < ni * nj * nk; ++v) {
            const int i = v % ni, j = v / ni % nj;
            if (j == 0 && i <= length)
                floor.push_back(v + 1);
            if ((j == height && i <= length) || (i == length && j >= height) || j + 1 == nj)
                others.push_back(v + 1);
        }
        const int count = int(tracer.size());
        open({base("Base", 3,
                   {with(zone("Air", {ni * nj * nk, count, 0}, lattice(ni, nj, nk)),
                         {section("Cells", hexa8, {1, count}, {connectivity(cells)}),
                          solution("Flow", {location("CellCenter"), array("Tracer", tracer)}),
                          conditions({verticesOf("Floor", floor), verticesOf("Others", others)})})})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Tracer\nEND\n"
            "PLANE:Across\n  Option = YZ Plane\n  X = 2.5 [m]\nEND\n");
        EXPECT_NEAR(calculate("areaAve", "Across", "Slope X"), 1, 0.01) << height;
        EXPECT_NEAR(calculate("areaAve", "Across", "Slope Y"), height == 1 ? 0 : 2, 0.01) << height;
    }
}

// Only the first row of the water moves yet, beside a lid that has just been started.
TEST_F(WallGradients, OfAVelocityRunAcrossTheWallFromTheBeginning) {
    constexpr double height = 0.1, cell = height * radius;
    openWithSlope({.height = height,
                   .ratio = height,
                   .shape = "hexahedra",
                   .isInCells = true,
                   .isFlat = true,
                   .speed = [&](double depth) { return depth < cell ? 0.3 : 0; }},
                  [](double, double) { return 300; });
    run("USER VECTOR VARIABLE:Shear\n  Recipe = Gradient\n  Variable to Gradient = Velocity u\nEND\n");
    EXPECT_GT(std::abs(calculate("areaAve", "Wall", "Shear Y")) * cell, 0.2);
}

// The solver held half of the wall at a temperature. What it wrote for the other half means none.
TEST_F(WallGradients, OfWhatBelongsToAWallEndWhereItsValuesDo) {
    constexpr double height = 0.1, cell = height * radius;
    for (const double none : {0., -1.})
        for (const bool isInCells : {false, true}) {
            SCOPED_TRACE(std::to_string(none) + (isInCells ? " in cells" : " at vertices"));
            openWithSlope(
                {.height = height,
                 .ratio = height,
                 .shape = "hexahedra",
                 .isInCells = isInCells,
                 .isFlat = true,
                 .variable = "WallTemperature"},
                [&](double depth, double x) { return depth < cell * 0.6 && x < cell * 4.1 ? 300 + 3 * x : none; });
            EXPECT_NEAR(calculate("minVal", "Wall", "Slope X"), 0, 0.01);
            EXPECT_NEAR(calculate("maxVal", "Wall", "Slope X"), 3, 0.1);
        }
}

// The gradient at a side is made of what lies on one side of it.
TEST_F(WallGradients, OfGradientsHoldUpToTheSides) {
    for (const char* shape : {"hexahedra", "prisms", "prisms along", "tetrahedra"})
        for (const bool isInCells : {false, true}) {
            SCOPED_TRACE(std::string(shape) + (isInCells ? " in cells" : " at vertices"));
            openWithSlope({0.1, 1, shape, isInCells, true},
                          [](double depth, double x) { return depth * depth + 3 * x * x + 4 * depth * x; });
            run("USER SCALAR VARIABLE:Flux\n  Expression = 5 * Slope Y\nEND\n"
                "USER VECTOR VARIABLE:Second\n  Recipe = Gradient\n  Variable to Gradient = Flux\nEND\n"
                "USER VECTOR VARIABLE:Along\n  Recipe = Gradient\n  Variable to Gradient = Slope X\nEND\n");
            for (const char* extreme : {"minVal", "maxVal"})
                for (const auto& [which, expected] :
                     {std::pair("Second Y", 10.), {"Second X", -20.}, {"Along X", 6.}, {"Along Y", -4.}})
                    EXPECT_NEAR(calculate(extreme, "Pipe", which), expected, 0.05 * std::abs(expected)) << which;
        }
}

// Solvers differ in how they find what flows into a tetrahedron from a wall whose temperature they were told.
TEST_F(WallGradients, HoldInTetrahedraBesideAWallOfAGivenTemperature) {
    constexpr double height = 0.02, cell = height * radius, longer = 2; // than high
    Node zone = Layers{
        .height = height,
        .ratio = height * longer * longer,
        .shape = "tetrahedra",
        .isInCells = true,
        .isFlat = true,
        .growth = 1,
        .speed = [](double depth) {
            return depth;
        }}.makeZone([](double depth, double) { return 310 + 10 * std::exp(-depth / cell / 4); });
    Node& wall = zone.children.back().children.back();
    wall.data = "BCWall";
    wall.children.push_back(
        {"Kept", "BCDataSet_t", "BCWall", {{"DirichletData", "BCData_t", {}, {array("Temperature", Reals{320})}}}});
    open({base("Base", 3, {zone})});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    EXPECT_NEAR(calculate("areaAve", "Wall", "Slope Y") * cell, 2.5, 0.1);
}
