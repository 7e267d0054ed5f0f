// What heat leaves bodies with corners, edges and hot spots, as a solver has balanced it in their cells.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>

using namespace yol;

namespace {

using Cell = std::array<int, 3>;

// Cubes of 1 m^3 with a conductivity of 1 W/m/K. A part of their faces is heated, and a film cools the others.
struct Body {
    const char* name;
    Cell size;
    bool (*isInside)(const Cell&);
    bool (*isHeated)(const Cell&, int side); // sides look along -x, x, -y …
    bool isFluid = false;
    double accuracy = 0.01;

    static constexpr double heat = 1, film = 0.03, outside = 300; // W/m^2, W/m^2/K, K

    bool has(const Cell& cell) const {
        for (size_t c = 0; c < 3; ++c)
            if (cell[c] < 0 || cell[c] >= size[c])
                return false;
        return isInside(cell);
    }
    static Cell beyond(Cell cell, int side) {
        cell[size_t(side / 2)] += side % 2 ? 1 : -1;
        return cell;
    }
    size_t numberOf(const Cell& cell) const { return size_t(cell[0] + size[0] * (cell[1] + size[1] * cell[2])); }
    template <class F>
    void forCells(F visit) const {
        for (Cell cell{}; cell[2] < size[2]; ++cell[2])
            for (cell[1] = 0; cell[1] < size[1]; ++cell[1])
                for (cell[0] = 0; cell[0] < size[0]; ++cell[0])
                    if (has(cell))
                        visit(cell);
    }

    Reals solve() const {
        constexpr double half = 1 / (0.5 + 1 / film), relaxation = 1.9;
        Reals temperatures(size_t(size[0] * size[1] * size[2]), outside);
        for (double change = 1; change > 1e-9;) {
            change = 0;
            forCells([&](const Cell& cell) {
                double heats = 0, films = 0;
                for (int side = 0; side < 6; ++side)
                    if (const Cell next = beyond(cell, side); has(next)) {
                        heats += temperatures[numberOf(next)];
                        films += 1;
                    } else if (isHeated(cell, side))
                        heats += heat;
                    else {
                        heats += half * outside;
                        films += half;
                    }
                double& own = temperatures[numberOf(cell)];
                const double more = (heats / films - own) * relaxation;
                own += more;
                change = std::max(change, std::abs(more));
            });
        }
        return temperatures;
    }

    Node makeZone() const {
        static constexpr std::array<std::array<int, 4>, 6> faces = {
            {{0, 4, 7, 3}, {1, 2, 6, 5}, {0, 1, 5, 4}, {3, 7, 6, 2}, {0, 3, 2, 1}, {4, 5, 6, 7}}};
        const Reals all = solve();
        Reals temperatures;
        Longs cells, heated, cooled;
        forCells([&](const Cell& cell) {
            const int row = size[0] + 1, layer = row * (size[1] + 1);
            const int first = 1 + cell[0] + row * cell[1] + layer * cell[2];
            const std::array nodes = {first,         first + 1,         first + row + 1,         first + row,
                                      first + layer, first + layer + 1, first + layer + row + 1, first + layer + row};
            cells.insert(cells.end(), nodes.begin(), nodes.end());
            temperatures.push_back(all[numberOf(cell)]);
            for (int side = 0; side < 6; ++side)
                for (const int corner : has(beyond(cell, side)) ? std::array<int, 4>() : faces[size_t(side)])
                    if (!has(beyond(cell, side)))
                        (isHeated(cell, side) ? heated : cooled).push_back(nodes[size_t(corner)]);
        });
        const int count = int(temperatures.size()), hot = count + int(heated.size()) / 4,
                  last = hot + int(cooled.size()) / 4;
        Nodes fields = {location("CellCenter"), array("Temperature", temperatures),
                        array("ThermalConductivity", Reals(temperatures.size(), 1))};
        for (const char axis : std::string_view(isFluid ? "XYZ" : ""))
            fields.push_back(array(std::string("Velocity") + axis, Reals(temperatures.size(), 1e-9)));
        return with(zone("Body", {(size[0] + 1) * (size[1] + 1) * (size[2] + 1), count, 0},
                         lattice(size[0] + 1, size[1] + 1, size[2] + 1)),
                    {section("Cells", hexa8, {1, count}, {connectivity(cells)}),
                     section("Heated", quad4, {count + 1, hot}, {connectivity(heated)}),
                     section("Cooled", quad4, {hot + 1, last}, {connectivity(cooled)}), solution("Values", fields),
                     conditions({condition("Heated", "FaceCenter", {count + 1, hot}),
                                 condition("Cooled", "FaceCenter", {hot + 1, last})})});
    }
};

TEST_F(CgnsWriters, TellTheHeatThatLeavesBodiesWithCornersAndHotSpots) {
    const auto below = [](const Cell& cell, int side) { return side == 4 && cell[2] == 0; };
    const auto inTheMiddle = [](const Cell& cell, int side) {
        return side == 4 && cell[2] == 0 && cell[0] >= 4 && cell[0] < 7 && cell[1] >= 3 && cell[1] < 6;
    };
    const Body bodies[] = {
        {"fins", {11, 6, 9}, [](const Cell& cell) { return cell[2] < 3 || cell[0] % 4 < 3; }, below},
        {"channel",
         {9, 9, 4},
         [](const Cell& cell) { return std::max(std::abs(cell[0] - 4), std::abs(cell[1] - 4)) > 1; },
         [](const Cell& cell, int side) { return side < 4 && std::abs(cell[0] - 4) < 3 && std::abs(cell[1] - 4) < 3; }},
        {"thin plate", {12, 9, 4}, [](const Cell&) { return true; }, inTheMiddle},
        {"water around a block",
         {12, 4, 12},
         [](const Cell& cell) { return cell[0] > 5 || cell[2] > 5; },
         [](const Cell& cell, int side) { return (side == 4 && cell[2] == 6) || (side == 0 && cell[0] == 6); },
         true,
         0.02}};
    for (const Body& body : bodies) {
        open({base("Base", 3, {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}), body.makeZone()})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        const double heat = calculate("area", "Heated") * Body::heat;
        for (const auto& [place, expected] : {std::pair("Heated", heat), {"Cooled", -heat}}) {
            double sum = 0;
            for (const char* axis : {"x", "y", "z"})
                sum += calculate(("areaInt_" + std::string(axis)).c_str(), place,
                                 ("Slope " + std::string(1, char(std::toupper(*axis)))).c_str());
            EXPECT_NEAR(sum / expected, 1, body.accuracy) << body.name << place;
        }
    }
}

// Two cells don't tell how much that is, but what the solid behind them takes in does.
TEST_F(CgnsWriters, TellThatNoHeatLeavesTheClosedSideOfAThinHeater) {
    const Reals inCells = {300, 302, 304, 306, 308, 309}; // 1 W/m^3 is made in the last two
    Nodes zones = BlockGrid{.blocks = {3, 1, 1},
                            .cells = {2, 3, 3},
                            .pressure = [&](double x, double, double) { return inCells[size_t(x)]; },
                            .isUnstructured = true}
                      .makeZones();
    for (size_t i = 0; i < zones.size(); ++i) {
        for (Node& part : zones[i].children)
            if (part.label == "FlowSolution_t") {
                part.children[1].name = "Temperature";
                part.children.push_back(array("ThermalConductivity", Reals(18, 1)));
            }
        zones[i].children.push_back({"FamilyName", "FamilyName_t", i < 2 ? "Metal" : "Heater"});
    }
    open({base("Base", 3, zones)});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    for (const auto& [place, expected] : {std::pair("High X", 0.), {"Low X", 2.}})
        for (const char* extreme : {"minVal", "maxVal"})
            EXPECT_NEAR(calculate(extreme, place, "Slope X"), expected, 0.01) << place;
}

} // namespace
