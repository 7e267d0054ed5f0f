// Gradients in thin layers of cells at walls, against closed forms.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>
#include <map>

using namespace yol;

namespace {

constexpr int penta6 = 14, tetra4 = 10;
constexpr double radius = 0.05;

// Layers of cells within the wall of a pipe along x, or on a flat one. The origin lies in the wall, where places are
// told exactly. Each hexahedron may be cut into other shapes, or is a polyhedron by its faces.
struct Layers {
    double height;     // of the first one, over the radius
    double ratio;      // of a cell: (length along the wall)^2 / (radius * height)
    std::string shape; // "hexahedra", "prisms", "tetrahedra", "polyhedra"
    bool isInCells;    // where the values lie
    bool isFlat = false;
    double fromOrigin = 0, alongWall = 0; // where the wall begins: its height, and X
    double longer = 1;                    // than wide are the cells
    int up = 8;
    double growth = 1.2; // of the layers

    static constexpr int along = 6;

    Node makeZone(const std::function<double(double depth, double x)>& field) const {
        const double length = std::sqrt(ratio * height) * radius;
        std::vector<std::array<double, 3>> points;
        double depth = 0;
        for (int k = 0; k <= up; depth += height * radius * std::pow(growth, k++))
            for (int j = 0; j <= along; ++j)
                for (int i = 0; i <= along; ++i) {
                    const double way = (j - along / 2) * length, angle = isFlat ? 0 : way / radius;
                    points.push_back({alongWall + i * length * longer,
                                      (radius - depth) * std::cos(angle) - radius + fromOrigin,
                                      isFlat ? way : (radius - depth) * std::sin(angle)});
                }
        std::vector<Longs> cells;
        Longs corners, faceEnds = {0}, faceCorners, cellFaces, cellEnds = {0};
        std::map<std::set<int64_t>, int64_t> faces;
        for (int k = 0; k < up; ++k)
            for (int j = 0; j < along; ++j)
                for (int i = 0; i < along; ++i) {
                    constexpr int row = along + 1, layer = row * row;
                    const int64_t first = 1 + i + j * row + k * layer;
                    const int64_t nodes[] = {
                        first,         first + 1,         first + row + 1,         first + row,
                        first + layer, first + layer + 1, first + layer + row + 1, first + layer + row};
                    for (const char* cell : cut()) {
                        Longs& own = cells.emplace_back();
                        for (; *cell; ++cell)
                            own.push_back(nodes[*cell - '0']);
                        corners.insert(corners.end(), own.begin(), own.end());
                    }
                    for (const char* face : {"0321", "4567", "0154", "1265", "2376", "3047"}) {
                        std::set<int64_t> key;
                        for (const char* corner = face; *corner; ++corner)
                            key.insert(nodes[*corner - '0']);
                        const auto [known, isNew] = faces.emplace(key, int64_t(faces.size()) + 1);
                        for (const char* corner = face; isNew && *corner; ++corner)
                            faceCorners.push_back(nodes[*corner - '0']);
                        if (isNew)
                            faceEnds.push_back(int64_t(faceCorners.size()));
                        cellFaces.push_back(isNew ? known->second : -known->second);
                    }
                    cellEnds.push_back(int64_t(cellFaces.size()));
                }
        const auto depthAt = [&](const std::array<double, 3>& point) {
            const double y = point[1] - fromOrigin + radius;
            return radius - (isFlat ? y : std::hypot(y, point[2]));
        };
        Reals xyz[3], values;
        for (const auto& point : points)
            for (size_t c = 0; c < 3; ++c)
                xyz[c].push_back(point[c]);
        // The solver's wall is as flat as the faces are: a cell's depth is the mean of its corners'.
        for (const auto& point : points)
            if (!isInCells)
                values.push_back(field(depthAt(point), point[0]));
        for (const Longs& cell : cells) {
            double middle = 0, x = 0;
            for (const int64_t node : cell) {
                middle += depthAt(points[size_t(node) - 1]) / double(cell.size());
                x += points[size_t(node) - 1][0] / double(cell.size());
            }
            if (isInCells)
                values.push_back(field(middle, x));
        }
        const auto count = int64_t(cells.size()), faceCount = int64_t(faces.size());
        Nodes parts = {
            solution("Values", {location(isInCells ? "CellCenter" : "Vertex"), array("Temperature", values)}),
            conditions({condition("Wall", "Vertex", {1, (along + 1) * (along + 1)})})};
        if (shape == "polyhedra") {
            parts.push_back(section("Faces", ngon, {1, faceCount},
                                    {connectivity(faceCorners), array("ElementStartOffset", faceEnds)}));
            parts.push_back(section("Cells", nface, {faceCount + 1, faceCount + count},
                                    {connectivity(cellFaces), array("ElementStartOffset", cellEnds)}));
        } else
            parts.push_back(section("Cells",
                                    shape == "prisms"       ? penta6
                                    : shape == "tetrahedra" ? tetra4
                                                            : hexa8,
                                    {1, count}, {connectivity(corners)}));
        return with(zone("Pipe", {int64_t(points.size()), count, 0},
                         {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                    parts);
    }

  private:
    std::vector<const char*> cut() const {
        if (shape == "prisms")
            return {"012456", "023467"};
        if (shape == "tetrahedra")
            return {"0126", "0236", "0376", "0746", "0456", "0516"};
        return {"01234567"};
    }
};

class WallGradients : public CgnsWriters {
  protected:
    void openWithSlope(const Layers& layers, const std::function<double(double, double)>& field) {
        open({base("Base", 3, {layers.makeZone(field)})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    }
};

} // namespace

// Where cells beside each other lie below the tangent by more than a layer.
TEST_F(WallGradients, HoldInThinLayers) {
    for (const char* shape : {"hexahedra", "prisms", "tetrahedra", "polyhedra"})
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

// What is heated cools down within a few layers.
TEST_F(WallGradients, GoOnToTheWall) {
    for (const char* shape : {"hexahedra", "prisms", "tetrahedra", "polyhedra"})
        for (const bool isInCells : {false, true}) {
            constexpr double height = 1e-4, reach = 10 * height * radius;
            openWithSlope({height, 20, shape, isInCells},
                          [&](double depth, double) { return 300 + reach * 1e5 * std::exp(-depth / reach); });
            const bool isFitted = isInCells && shape == std::string("tetrahedra"); // over several layers
            EXPECT_NEAR(calculate("areaAve", "Wall", "Slope"), 1e5, isFitted ? 8e3 : 3e3) << shape << isInCells;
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
    for (const auto& [fromOrigin, alongWall] : {std::pair(0., 0.), {5., 0.}, {0., 5.}}) {
        openWithSlope({1e-4, 20, "hexahedra", true, false, fromOrigin, alongWall},
                      [](double depth, double) { return depth; });
        EXPECT_EQ(allWarnings().find("too thin") != std::string::npos, fromOrigin > 0) << allWarnings();
    }
}

// What the cells at a side tell is the slope half a cell within, and nothing where all of their nodes lie on sides.
TEST_F(WallGradients, AreThoseOfTheSideItself) {
    for (const char* shape : {"hexahedra", "prisms", "tetrahedra", "polyhedra"})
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

// The gradient at a side is made of what lies on one side of it.
TEST_F(WallGradients, OfGradientsHoldUpToTheSides) {
    for (const char* shape : {"hexahedra", "prisms", "tetrahedra"})
        for (const bool isInCells : {false, true}) {
            SCOPED_TRACE(std::string(shape) + (isInCells ? " in cells" : " at vertices"));
            openWithSlope({0.1, 1, shape, isInCells, true},
                          [](double depth, double x) { return depth * depth + 3 * x * x + 4 * depth * x; });
            run("USER SCALAR VARIABLE:Flux\n  Expression = 5 * Slope Y\nEND\n"
                "USER VECTOR VARIABLE:Second\n  Recipe = Gradient\n  Variable to Gradient = Flux\nEND\n"
                "USER VECTOR VARIABLE:Along\n  Recipe = Gradient\n  Variable to Gradient = Slope X\nEND\n");
            const bool isLoose = isInCells && shape == std::string("tetrahedra"); // at single corners
            for (const char* extreme : {"minVal", "maxVal"})
                for (const auto& [which, expected] :
                     {std::pair("Second Y", 10.), {"Second X", -20.}, {"Along X", 6.}, {"Along Y", -4.}})
                    EXPECT_NEAR(calculate(extreme, "Pipe", which), expected,
                                (isLoose ? 0.25 : 0.05) * std::abs(expected))
                        << which;
        }
}
