// Two-dimensional files of flows and solids that are the same all around an axis, and plane ones that lie beside it.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>
#include <functional>

using namespace yol;

namespace {

enum class Written { aroundX, aroundY, asHexahedra }; // the last: around X, in a single layer

// Cells in a rectangle, 1 m along the axis.
struct Sheet {
    using Field = std::function<double(double along, double radius)>;
    double from, to; // radii
    int cells;       // from one to the other
    std::vector<std::pair<std::string, Field>> fields;
    int along = 10; // the cells in a row
    Written written = Written::aroundX;
    std::string inner = "BCSymmetryPlane";

    Node makeBase() const {
        const int ni = along + 1, nj = cells + 1, nk = written == Written::asHexahedra ? 2 : 1;
        const auto radius = [&](double j) { return from + (to - from) * j / cells; };
        Reals x, y, z;
        for (int v = 0; v < ni * nj * nk; ++v) {
            x.push_back(double(v % ni) / along);
            y.push_back(radius(v / ni % nj));
            z.push_back(0.1 * (v / ni / nj));
        }
        if (written == Written::aroundY)
            x.swap(y);
        Nodes values{location("CellCenter")};
        for (const auto& [name, field] : fields) {
            Reals all;
            for (int cell = 0; cell < along * cells; ++cell)
                all.push_back(field((cell % along + 0.5) / along, radius(cell / along + 0.5)));
            values.push_back(array(name, all));
        }
        const bool isSheet = nk == 1;
        const auto side = [&](const char* name, const std::string& type, int i0, int i1, int j0, int j1) {
            Node one = condition(name, "Vertex", isSheet ? Ints{i0, j0, i1, j1} : Ints{i0, j0, 1, i1, j1, 2});
            one.data = type;
            return one;
        };
        const Longs size = isSheet ? Longs{ni, nj, along, cells, 0, 0} : Longs{ni, nj, nk, along, cells, 1, 0, 0, 0};
        return base(
            "Base", isSheet ? 2 : 3,
            {with(zone("Body", size, {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                  {solution("Values", values),
                   conditions({side("Start", "BCInflow", 1, 1, 1, nj), side("End", "BCOutflow", ni, ni, 1, nj),
                               side("Inner", inner, 1, ni, 1, 1), side("Wall", "BCWall", 1, ni, nj, nj)})})});
    }
};

class AxialFlows : public CgnsWriters {
  protected:
    double findSlope(const Sheet& sheet, const char* wall) {
        open({sheet.makeBase()});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        return calculate("areaAve", wall, sheet.written == Written::aroundY ? "Slope X" : "Slope Y");
    }
};

} // namespace

// A developed flow along a pipe of 1 m whose wall heats it evenly, and a metal through which heat flows from its bore
// to the outside.
TEST_F(AxialFlows, TellTheHeatOfTheirWalls) {
    const auto warmed = [](double x, double r) { return 300 + 8 * x + 4 * r * r - r * r * r * r; };
    const auto conducting = [](double, double r) { return 300 + 10 * std::log(r); };
    for (const Written written : {Written::aroundX, Written::aroundY, Written::asHexahedra}) {
        SCOPED_TRACE(int(written));
        const auto none = [](double, double) { return 0; };
        const auto speed = [](double, double r) { return 2 * (1 - r * r); };
        const bool isAroundY = written == Written::aroundY;
        const Sheet pipe{0,
                         1,
                         6,
                         {{"Temperature", warmed},
                          {"VelocityX", isAroundY ? Sheet::Field(none) : speed},
                          {"VelocityY", isAroundY ? Sheet::Field(speed) : none},
                          {"VelocityZ", none},
                          {"Pressure", [](double x, double) { return 1 - x; }}},
                         10,
                         written};
        EXPECT_NEAR(findSlope(pipe, "Wall"), 4, 0.02);
        const Sheet metal{0.4, 1, 3, {{"Temperature", conducting}}, 10, written, "BCWall"};
        EXPECT_NEAR(findSlope(metal, "Wall"), 10, 0.02);
        EXPECT_NEAR(findSlope(metal, "Inner"), 25, 0.4);
    }
}

// Where the coordinates begin tells nothing of a plane flow, nor of a fin that is cooled on the faces of its sheet.
TEST_F(AxialFlows, AreToldFromPlaneOnesBesideTheAxis) {
    const auto find = [&](double from, bool isFin) {
        const Sheet::Field fin = [from](double, double y) { return 300 + std::cosh(3 * (from + 1 - y)); },
                           warmed =
                               [from](double x, double y) {
                                   const double h = y - from;
                                   return 300 + x + 2 * h * h * h - h * h * h * h - h;
                               },
                           speed = [from](double, double y) { return (y - from) * (from + 1 - y); };
        Sheet sheet{from, from + 1, 10, {{"Temperature", isFin ? fin : warmed}}};
        sheet.inner = "BCWall";
        if (isFin)
            sheet.fields.emplace_back("ThermalConductivity", [](double, double) { return 16; });
        else
            sheet.fields.insert(sheet.fields.end(), {{"VelocityX", speed},
                                                     {"VelocityY", [](double, double) { return 0; }},
                                                     {"Pressure", [](double x, double) { return 1 - x; }}});
        return std::pair(findSlope(sheet, "Inner"), findSlope(sheet, "Wall"));
    };
    for (const bool isFin : {true, false}) {
        const auto [inner, wall] = find(-0.5, isFin); // on both sides of the axis
        for (const double from : {0., 0.4}) {
            const auto [innerThere, wallThere] = find(from, isFin);
            EXPECT_NEAR(innerThere, inner, 1e-3) << isFin << " from " << from;
            EXPECT_NEAR(wallThere, wall, 1e-3) << isFin << " from " << from;
        }
    }
}

// It enters evenly, and is slower at the wall and faster at the axis from the first cells on.
TEST_F(AxialFlows, HaveAllThatEntersThem) {
    constexpr double change = 0.05;  // m, on which it happens
    const auto part = [](double x) { // of the change, up to the middle of a cell
        constexpr double half = 0.5 / 40;
        return 1 - change * (std::exp((half - x) / change) - std::exp((-half - x) / change)) / (2 * half);
    };
    const Sheet pipe{
        0,
        0.1,
        6,
        {{"VelocityX",
          [&](double x, double r) { return 1 + part(x) * (1 - 200 * r * r - 200 * std::pow(0.1 / 12, 2)); }},
         {"VelocityY", [&](double x, double r) { return (part(x) - 1) / change * (r / 2 - 50 * r * r * r); }},
         {"Pressure", [](double x, double) { return 1 - x; }},
         {"Density", [](double, double) { return 1; }}},
        40};
    open({pipe.makeBase()});
    const double all = 0.1 * 0.1 / 2;
    EXPECT_NEAR(calculate("massFlowInt", "Start", "Y") / all, 1, 0.01);
    EXPECT_NEAR(calculate("massFlowInt", "End", "Y") / all, -1, 0.01);
}
