// What heat leaves bodies with corners, edges and hot spots, as a solver has balanced it in their cells.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>
#include <functional>
#include <map>
#include <numbers>
#include <numeric>
#include <set>

using namespace yol;

namespace {

using Cell = std::array<int, 3>;

// Of a block with pressures in its cells.
void makeSolid(Node& zone, double conductivity) {
    // The values are expected as the second child of the solution, behind its location. They are
    // renamed in place, so nothing may be put before them earlier.
    for (Node& part : zone.children)
        if (part.label == "FlowSolution_t") {
            part.children[1].name = "Temperature";
            // The count is read from the values themselves and not from the grid, so it also fits
            // a zone whose cells have been cut into prisms before.
            const size_t count = std::get<Reals>(part.children[1].data).size();
            part.children.push_back(array("ThermalConductivity", Reals(count, conductivity)));
        }
}

// Cubes of 1 m^3 with a conductivity of 1 W/m/K. A part of their faces is heated, and a film cools the others.
struct Body {
    const char* name;
    // The number of cells along x, y and z of the box around the body. Arrays over the cells cover
    // this whole box, with the gaps in it.
    Cell size;
    // Asked only for cells within the box, as `has` checks the bounds first. Plain function
    // pointers suffice because the lambdas of the tests capture nothing.
    bool (*isInside)(const Cell&);
    // Asked only for sides behind which the body has no cell. A function that says true for a side
    // between two cells does no harm.
    bool (*isHeated)(const Cell&, int side); // sides look along -x, x, -y …
    bool isFluid = false;
    // The share by which the heat through a wall may differ from what goes in.
    double accuracy = 0.01;
    double density = 0; // of metal that moves along
    // If false, the file lacks the conductivity, while the solver still balances with 1 W/m/K.
    bool isConductivityKnown = true;
    // The temperatures are then written a second time as moisture, so both fields have the same
    // slopes.
    bool isMoist = false; // as it is warm

    static constexpr double heat = 1, film = 0.03, outside = 300; // W/m^2, W/m^2/K, K

    // The bounds come first: `isInside` never sees a cell beyond the box, and all that lies there
    // counts as outside of the body.
    bool has(const Cell& cell) const {
        for (size_t c = 0; c < 3; ++c)
            if (cell[c] < 0 || cell[c] >= size[c])
                return false;
        return isInside(cell);
    }
    // Half the side is the axis, and odd sides look upwards along it: side 3 leads to the next
    // cell along y, side 4 to the one below. The result may lie outside of the box.
    static Cell beyond(Cell cell, int side) {
        cell[size_t(side / 2)] += side % 2 ? 1 : -1;
        return cell;
    }
    // x runs fastest. In a box of 11 x 6 x 9 cells, cell (1, 2, 3) has the number 1 + 11 * (2 + 6
    // * 3) = 221. Gaps keep their numbers.
    size_t numberOf(const Cell& cell) const { return size_t(cell[0] + size[0] * (cell[1] + size[1] * cell[2])); }
    template <class F>
    void forCells(F visit) const {
        // One cell is counted on through all three loops, so the inner ones have to start again at
        // 0. The order, with x fastest, is also that in which `makeZone` numbers the cells it
        // writes.
        for (Cell cell{}; cell[2] < size[2]; ++cell[2])
            for (cell[1] = 0; cell[1] < size[1]; ++cell[1])
                for (cell[0] = 0; cell[0] < size[0]; ++cell[0])
                    if (has(cell))
                        visit(cell);
    }

    // Balances the heat of each cell in turn until nothing changes any more. New values are used
    // at once by the cells that follow, and each step is lengthened by the relaxation, which has
    // to stay below 2 to converge.
    Reals solve() const {
        // Half a cell of metal and the film lie one behind the other: 1 / (0.5 + 1 / 0.03) is
        // about 0.0296 W/K for a side of 1 m^2.
        constexpr double half = 1 / (0.5 + 1 / film), relaxation = 1.9;
        // Cells of the box that don't belong to the body keep the outside temperature. No balance
        // reads them.
        Reals temperatures(size_t(size[0] * size[1] * size[2]), outside);
        for (double change = 1; change > 1e-9;) {
            change = 0;
            forCells([&](const Cell& cell) {
                double heats = 0, films = 0;
                // Each neighbour adds its temperature with a conductance of 1, a heated side adds
                // its heat without any conductance, and a cooled side pulls towards the outside.
                // With three neighbours at 310 K, one heated and two cooled sides, the cell gets
                // (930 + 1 + 2 * 0.02956 * 300) / (3 + 2 * 0.02956), about 310.13 K.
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
                // The divisor is above zero as long as a cell has a neighbour or a cooled side. A
                // lone cell heated on all sides would have no balance.
                const double more = (heats / films - own) * relaxation;
                own += more;
                change = std::max(change, std::abs(more));
            });
        }
        return temperatures;
    }

    Node makeZone() const {
        return makeZone("Body", [](const Cell&) { return true; });
    }
    // Of some of its cells.
    Node makeZone(const std::string& name, const std::function<bool(const Cell&)>& isInZone) const {
        // The corners of each side of a hexahedron, in the order of the sides that `beyond` uses.
        // They run so that the normal points outwards: for side 0 they are 0, 4, 7, 3, whose
        // normal is -x.
        static constexpr std::array<std::array<int, 4>, 6> faces = {
            {{0, 4, 7, 3}, {1, 2, 6, 5}, {0, 1, 5, 4}, {3, 7, 6, 2}, {0, 3, 2, 1}, {4, 5, 6, 7}}};
        // The whole body is solved even if only a part of it is written. So the pieces of a cut
        // body fit each other as if a solver had balanced them together.
        const Reals all = solve();
        Reals temperatures;
        Longs cells, heated, cooled;
        forCells([&](const Cell& cell) {
            if (!isInZone(cell))
                return;
            // Nodes are numbered from 1 over the whole box, not over the zone. All pieces of a
            // body thus share their numbers, on which `listJoints` relies. With 12 nodes in a row
            // and 84 in a layer, cell (1, 2, 3) begins at node 1 + 1 + 24 + 252 = 278.
            const int row = size[0] + 1, layer = row * (size[1] + 1);
            const int first = 1 + cell[0] + row * cell[1] + layer * cell[2];
            const std::array nodes = {first,         first + 1,         first + row + 1,         first + row,
                                      first + layer, first + layer + 1, first + layer + row + 1, first + layer + row};
            cells.insert(cells.end(), nodes.begin(), nodes.end());
            temperatures.push_back(all[numberOf(cell)]);
            // Only sides without a cell of the body behind them become walls. A side to a cell of
            // another zone gets none, which leaves the cut open. Where there is a neighbour, the
            // loop runs over four zeros, as both results of the choice need the same type, and the
            // check inside drops them.
            for (int side = 0; side < 6; ++side)
                for (const int corner : has(beyond(cell, side)) ? std::array<int, 4>() : faces[size_t(side)])
                    if (!has(beyond(cell, side)))
                        (isHeated(cell, side) ? heated : cooled).push_back(nodes[size_t(corner)]);
        });
        // Four corners make one side. The elements are numbered through: cells up to `count`, then
        // the heated sides up to `hot`, and the cooled ones up to `last`.
        const int count = int(temperatures.size()), hot = count + int(heated.size()) / 4,
                  last = hot + int(cooled.size()) / 4;
        Nodes fields = {location("CellCenter"), array("Temperature", temperatures)};
        if (isConductivityKnown)
            fields.push_back(array("ThermalConductivity", Reals(temperatures.size(), 1)));
        // A fluid gets a velocity so small that it carries hardly any heat, and metal that moves
        // along gets 1 m/s. For all other bodies the string is empty and no velocity is written.
        for (const char axis : std::string_view(isFluid || density > 0 ? "XYZ" : ""))
            fields.push_back(array(std::string("Velocity") + axis, Reals(temperatures.size(), isFluid ? 1e-9 : 1)));
        if (density > 0)
            fields.push_back(array("Density", Reals(temperatures.size(), density)));
        if (isMoist)
            fields.push_back(array("Moisture", temperatures));
        // All nodes of the box are written, also those that no cell of this zone uses. Leaving
        // them out would change the numbers that the corners refer to.
        Node made = with(zone(name, {(size[0] + 1) * (size[1] + 1) * (size[2] + 1), count, 0},
                              lattice(size[0] + 1, size[1] + 1, size[2] + 1)),
                         {section("Cells", hexa8, {1, count}, {connectivity(cells)}), solution("Values", fields)});
        Nodes sides;
        // A piece of a cut body may have no heated or no cooled side at all. Then neither a
        // section nor a condition is written for it, as an empty range can't be expressed by a
        // first and a last element.
        const auto addSide = [&](const char* side, const Longs& corners, int first, int end) {
            if (corners.empty())
                return;
            made.children.push_back(section(side, quad4, {first, end}, {connectivity(corners)}));
            sides.push_back(condition(side, "FaceCenter", {first, end}));
        };
        addSide("Heated", heated, count + 1, hot);
        addSide("Cooled", cooled, hot + 1, last);
        // A piece from the inside of a body has no walls, and then gets no node for conditions
        // either.
        return sides.empty() ? made : with(made, {conditions(sides)});
    }
};

class HeatBalances : public CgnsWriters {
  protected:
    // With a conductivity of 1 W/m/K.
    static double findHeatInto(const char* place, const std::string& variable = "Temperature") {
        // Defines the gradient anew for whichever file is open and integrates it over the place,
        // one axis after the other: the sum is the integral of the slope along the outward normal.
        // It is above zero where the temperature rises outwards, that is, where heat comes in. For
        // other conductivities the caller has to multiply. `Slope` stays defined, so tests may
        // read its components afterwards.
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = " + variable + "\nEND\n");
        double sum = 0;
        for (const char* axis : {"x", "y", "z"})
            sum += calculate(("areaInt_" + std::string(axis)).c_str(), place,
                             ("Slope " + std::string(1, char(std::toupper(*axis)))).c_str());
        return sum;
    }
};

TEST_F(HeatBalances, TellTheHeatThatLeavesBodiesWithCornersAndHotSpots) {
    const auto below = [](const Cell& cell, int side) { return side == 4 && cell[2] == 0; };
    // A spot of 3 x 3 cells on the lower side, which therefore takes in 9 W.
    const auto inTheMiddle = [](const Cell& cell, int side) {
        return side == 4 && cell[2] == 0 && cell[0] >= 4 && cell[0] < 7 && cell[1] >= 3 && cell[1] < 6;
    };
    // Spread over bodies whose edges, narrow gaps and few cells make a slope hard to find: three
    // fins 3 cells wide with gaps of one cell between them, a channel with a hole of 3 x 3 cells
    // heated from inside, thin plates and a pin. What comes in through the heated sides is known
    // beforehand in all cases.
    const Body bodies[] = {
        {"fins", {11, 6, 9}, [](const Cell& cell) { return cell[2] < 3 || cell[0] % 4 < 3; }, below},
        {"channel",
         {9, 9, 4},
         [](const Cell& cell) { return std::max(std::abs(cell[0] - 4), std::abs(cell[1] - 4)) > 1; },
         [](const Cell& cell, int side) { return side < 4 && std::abs(cell[0] - 4) < 3 && std::abs(cell[1] - 4) < 3; }},
        {"thin plate", {12, 9, 4}, [](const Cell&) { return true; }, inTheMiddle},
        {"thin plate that moves along", {12, 9, 4}, [](const Cell&) { return true; }, inTheMiddle, false, 0.01, 7800},
        {"pin of two cells", {2, 2, 12}, [](const Cell&) { return true; }, below, false, 0.02, 0, false},
        {"thin plate of two cells", {12, 9, 2}, [](const Cell&) { return true; }, inTheMiddle, false, 0.01, 0, false},
        {"water around a block",
         {12, 4, 12},
         [](const Cell& cell) { return cell[0] > 5 || cell[2] > 5; },
         [](const Cell& cell, int side) { return (side == 4 && cell[2] == 6) || (side == 0 && cell[0] == 6); },
         true,
         0.02}};
    for (const Body& body : bodies) {
        open({base("Base", 3, {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}), body.makeZone()})});
        // In a steady body as much leaves as comes in, so the area of the heated sides alone gives
        // both expected values. For the fins these are 11 * 6 = 66 W.
        const double heat = calculate("area", "Heated") * Body::heat;
        // The first pair fixes the type of the list; those behind it may then be written with
        // braces alone. The quotient is near 1 only if the sign is right, too.
        for (const auto& [place, expected] : {std::pair("Heated", heat), {"Cooled", -heat}})
            EXPECT_NEAR(findHeatInto(place) / expected, 1, body.accuracy) << body.name << place;
    }
}

// Of zones that number their nodes alike.
static void listJoints(Nodes& zones) {
    // Sets are sorted and hold each node once. The intersection below needs the former, and a list
    // of points in a joint the latter.
    std::vector<std::set<int64_t>> nodes;
    for (const Node& zone : zones) {
        // Each zone has to contain a section called Cells with its connectivity, as `makeZone`
        // writes it. The results of the searches are used without a check.
        const Node& cells = *std::ranges::find(zone.children, "Cells", &Node::name);
        const auto& corners =
            std::get<Longs>(std::ranges::find(cells.children, "ElementConnectivity", &Node::name)->data);
        nodes.emplace_back(corners.begin(), corners.end());
    }
    for (size_t i = 0; i < zones.size(); ++i) {
        Node joints{"Joints", "ZoneGridConnectivity_t"};
        for (size_t k = 0; k < zones.size(); ++k) {
            Ints common;
            // Any common node makes a joint. Zones that touch along an edge or in one corner only
            // are therefore listed as neighbours, too.
            std::ranges::set_intersection(nodes[i], nodes[k], std::back_inserter(common));
            // A zone shares all nodes with itself and has to be left out. Since equal numbers mean
            // the same node, one list serves for both sides of the joint, point by point.
            if (k != i && !common.empty())
                joints.children.push_back({"To " + zones[k].name,
                                           "GridConnectivity_t",
                                           zones[k].name,
                                           {{"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"},
                                            {"PointList", "IndexArray_t", common},
                                            {"PointListDonor", "IndexArray_t", common}}});
        }
        // The node is added even if it is empty, as for a body that wasn't divided.
        zones[i].children.push_back(joints);
    }
}

// A solver that runs on several processors writes a zone for each. Its cuts leave edges and corners inside, where the
// rest of the body tells how the heat flows. Some list the joints, too.
TEST_F(HeatBalances, DontDependOnWhereASolverHasCutABody) {
    // An L of two arms, 4 cells wide and 5 deep. It is heated at the end of the arm along y, over
    // 4 * 5 = 20 m^2.
    const Body angle{.name = "angle",
                     .size = {12, 8, 5},
                     .isInside = [](const Cell& cell) { return cell[0] < 4 || cell[1] < 4; },
                     .isHeated = [](const Cell& cell, int side) { return side == 3 && cell[1] == 7; }};
    using PartOf = int (*)(const Cell&);
    // The first function leaves the body whole, which has to stay the first case because the
    // others are compared with it. The other two cut it in stairs aslant to the axes, into four
    // parts each.
    const PartOf divisions[] = {[](const Cell&) { return 0; },
                                [](const Cell& cell) { return (cell[0] + cell[1] + cell[2]) / 5; },
                                [](const Cell& cell) { return (2 * cell[0] + cell[1] + cell[2]) / 8; }};
    std::vector<double> ofWhole;
    const auto check = [&](PartOf partOf, bool areListed) {
        Nodes zones;
        // Cell (11, 3, 4) lies at the far end of the longer arm and has the highest number in each
        // division: 18 / 5 = 3 and 29 / 8 = 3. A new division has to keep to that, or parts would
        // be missing.
        for (int part = 0; part <= partOf({11, 3, 4}); ++part)
            zones.push_back(
                angle.makeZone("Part " + std::to_string(part), [&](const Cell& cell) { return partOf(cell) == part; }));
        if (areListed)
            listJoints(zones);
        open({base("Base", 3, zones)});
        std::vector<double> found{findHeatInto("Heated"), findHeatInto("Cooled")};
        // The integrals could hide errors that cancel out. The extremes of each component on the
        // cooled wall also show the values beside cuts and edges.
        for (const char* extreme : {"minVal", "maxVal"})
            for (const char* slope : {"Slope X", "Slope Y", "Slope Z"})
                found.push_back(calculate(extreme, "Cooled", slope));
        // The first call only stores its values and then compares them with themselves.
        if (ofWhole.empty())
            ofWhole = found;
        // All values, also the slopes, may differ by 1e-4 of the heat that comes in. That is about
        // 20 W here, so the limit is about 0.002.
        for (size_t i = 0; i < found.size(); ++i)
            EXPECT_NEAR(found[i], ofWhole[i], 1e-4 * std::abs(ofWhole[0])) << i;
        EXPECT_EQ(allWarnings(), "");
    };
    for (const bool areListed : {false, true})
        for (const PartOf partOf : divisions)
            check(partOf, areListed);
}

TEST_F(HeatBalances, TellWhatMoistureLeavesASolid) {
    const Body brick{.name = "brick",
                     .size = {8, 6, 5},
                     .isInside = [](const Cell&) { return true; },
                     .isHeated = [](const Cell& cell, int side) { return side == 4 && cell[2] == 0; },
                     .isMoist = true};
    open({base("Base", 3, {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}), brick.makeZone()})});
    // The moisture has the numbers of the temperature, so 1 for each m^2 of the heated side comes
    // in: 8 * 6 = 48 in all. The same has to leave through the cooled sides.
    const double moisture = calculate("area", "Heated") * Body::heat;
    for (const auto& [place, expected] : {std::pair("Heated", moisture), {"Cooled", -moisture}})
        EXPECT_NEAR(findHeatInto(place, "Moisture") / expected, 1, 0.01) << place;
}

// A fin on a plate: squares of 1 m^2 in x and z, 2 m deep, with a conductivity of 1 W/m/K. Finite elements have
// balanced the temperatures at their corners: 1 W/m^2 comes from below, and a film cools all other sides.
struct FinAtNodes {
    static constexpr int wide = 9, deep = 2, high = 10, plate = 3, row = wide + 1;
    static constexpr double film = 0.03, outside = 300; // W/m^2/K, K
    struct Edge {
        // Tells to which zone the edge goes when the plate and the fin are written apart.
        int square; // the row of them to which it belongs
        std::array<int, 2> ends;
        std::string wall;
    };

    // One value for each node of the section in x and z, with x fastest. It covers the whole
    // rectangle around the body, and nodes of no square keep the outside temperature.
    std::vector<double> temperatures = std::vector<double>(size_t(row * (high + 1)), outside);
    std::vector<Edge> edges;
    std::map<std::string, double> heats; // out of the walls

    // The plate is 9 squares wide and 3 high. Above it only the squares with x from 3 to 5 belong
    // to the body, which makes a fin 3 wide and 7 high.
    static bool has(int x, int z) { return x >= 0 && x < wide && z >= 0 && (z < plate || (z < high && x / 3 == 1)); }
    static std::array<int, 4> cornersOf(int x, int z) { // around the square
        const int first = x + row * z;
        return {first, first + 1, first + row + 1, first + row};
    }

    // `isSpot`: volumes around the nodes are balanced in place of elements, and all heat is made at one end of the
    // plate.
    explicit FinAtNodes(bool isSpot = false) {
        // The conductances between the corners of a square with 1 W/m/K. Elements with linear
        // sides give 1/6 along an edge and 1/3 across, so that a corner has 2/3 in all. Volumes
        // around the nodes give 1/2 along each edge and nothing across.
        const double beside = isSpot ? 1. / 2 : 1. / 6, across = isSpot ? 0 : 1. / 3, throughWall = isSpot ? 0 : 1. / 2;
        std::vector<std::map<int, double>> conductances(temperatures.size());
        for (int z = 0; z < high; ++z)
            for (int x = 0; x < wide; ++x) {
                const std::array<int, 4> corners = cornersOf(x, z);
                // The steps 1 and 3 around the square lead to the neighbours of a corner, 2 leads
                // to the opposite one. An edge between two squares is met twice and gets the sum
                // of both.
                for (size_t i = 0; i < 4 && has(x, z); ++i)
                    for (const size_t way : {1, 2, 3})
                        conductances[size_t(corners[i])][corners[(i + way) % 4]] += way == 2 ? across : beside;
                // In the order of the edges: from corner 0 to 1 lies the lower one, then come the
                // right, the upper and the left one.
                const std::array beyond = {has(x, z - 1), has(x + 1, z), has(x, z + 1), has(x - 1, z)};
                // An edge is a wall if no square lies behind it. The choice goes from special to
                // general: what faces down is heated, all else above the plate belongs to the fin,
                // the plate's top beside the fin is the ground, and only its two ends remain.
                for (size_t side = 0; side < 4 && has(x, z); ++side)
                    if (!beyond[side])
                        edges.push_back({z,
                                         {corners[side], corners[(side + 1) % 4]},
                                         side == 0                     ? "Heated"
                                         : z >= plate                  ? "Fin"
                                         : side == 2 && z + 1 == plate ? "Ground"
                                                                       : "Ends"});
            }
        // Half of what passes an edge of 1 m goes to each of its ends. An end that two walls share
        // collects from both.
        std::vector<double> heated(temperatures.size()), cooled(temperatures.size());
        for (const Edge& edge : edges)
            for (const int end : edge.ends)
                (edge.wall == "Heated" ? heated : cooled)[size_t(end)] +=
                    edge.wall == "Heated" ? throughWall : film / 2;
        // The spot makes as much as the whole lower side would take in: 9 W for each metre of
        // depth, 2.25 W at each corner of one square.
        for (const int corner : cornersOf(1, 1))
            heated[size_t(corner)] += isSpot ? wide / 4. : 0;
        // Each node takes the value that balances it with its neighbours. Here `change` is the
        // heat still left over, not the step of the temperature.
        for (double change = 1; change > 1e-9;) {
            change = 0;
            for (size_t i = 0; i < temperatures.size(); ++i) {
                double heat = heated[i] + cooled[i] * (outside - temperatures[i]), conductance = cooled[i];
                for (const auto& [other, one] : conductances[i]) {
                    heat += one * (temperatures[size_t(other)] - temperatures[i]);
                    conductance += one;
                }
                // Nodes outside of the body have neither heat nor conductance. They are left
                // alone, which also keeps the division from 0 / 0.
                temperatures[i] += conductance > 0 ? heat / conductance : 0;
                change = std::max(change, std::abs(heat));
            }
        }
        // Sums what the solver itself let through, with the same halves for each end as above. The
        // film thus takes exactly what the balance gave it, and the walls add up to zero when all
        // heat comes from below: -18 W through the heated side, 18 W through the rest.
        for (const Edge& edge : edges)
            for (const int end : edge.ends)
                heats[edge.wall] +=
                    deep * (edge.wall == "Heated" ? -throughWall : film / 2 * (temperatures[size_t(end)] - outside));
    }

    // Turns a corner of the flat section and a layer in y into a node of the whole mesh, from 1,
    // with x fastest, then y. Corner 13 lies at x = 3 and z = 1; in layer 1 it is node 1 + 3 + 10
    // * (1 + 3) = 44.
    static int64_t nodeAt(int corner, int y) { return 1 + corner % row + row * (y + (deep + 1) * (corner / row)); }

    // Of these rows of squares.
    Node makeZone(const std::string& name, int first, int last, const Node& joints, bool hasConductivity,
                  bool isByFaces = false) const {
        Longs cells;
        std::map<std::string, Longs> walls;
        for (int y = 0; y < deep; ++y) {
            // The corners run from x towards z, and their normal is -y. The layer y + 1 therefore
            // has to come before y, or the hexahedra would be turned inside out.
            for (int z = first; z < last; ++z)
                for (int x = 0; x < wide; ++x)
                    for (const int layer : {y + 1, y})
                        for (const int corner : has(x, z) ? cornersOf(x, z) : std::array<int, 4>())
                            if (has(x, z))
                                cells.push_back(nodeAt(corner, layer));
            // Only edges of the rows that go into this zone become walls. Their numbers come from
            // `nodeAt` and hold for both zones of a body written in two parts.
            for (const auto& [square, ends, wall] : edges)
                if (square >= first && square < last)
                    for (const int64_t corner :
                         {nodeAt(ends[0], y), nodeAt(ends[1], y), nodeAt(ends[1], y + 1), nodeAt(ends[0], y + 1)})
                        walls[wall].push_back(corner);
        }
        Reals atNodes;
        // Each row along x is repeated for all layers in y, since the section is the same
        // everywhere. The loops have to run as `nodeAt` counts.
        for (int z = 0; z <= high; ++z)
            for (int y = 0; y <= deep; ++y)
                atNodes.insert(atNodes.end(), temperatures.begin() + z * row, temperatures.begin() + (z + 1) * row);
        int count = int(cells.size()) / 8;
        Nodes values = {location("Vertex"), array("Temperature", atNodes)};
        if (hasConductivity)
            values.push_back(array("ThermalConductivity", Reals(atNodes.size(), 1)));
        Nodes parts = {joints, solution("Values", values)}, bounds;
        const Node mesh = zone(name, {int64_t(atNodes.size()), count, 0}, lattice(row, deep + 1, high + 1));
        // The same cells as faces with the cells on both sides. The walls are then given by their
        // nodes, as there are no sections of sides to refer to.
        if (isByFaces) {
            std::vector<Longs> each;
            for (auto cell = cells.begin(); cell != cells.end(); cell += 8)
                each.emplace_back(cell, cell + 8);
            std::ranges::copy(sectionsByFaces(each), std::back_inserter(parts));
            for (const auto& [wall, corners] : walls)
                bounds.push_back(verticesOf(wall, Ints(corners.begin(), corners.end())));
            parts.push_back(conditions(bounds));
            return with(mesh, parts);
        }
        parts.push_back(section("Cells", hexa8, {1, count}, {connectivity(cells)}));
        // Each wall takes the element numbers that follow on the wall before it. The map holds
        // them in the order of their names, and the section and the condition have to use the same
        // range.
        int64_t end = count;
        for (const auto& [wall, corners] : walls) {
            const int64_t begin = end + 1;
            end += int64_t(corners.size()) / 4;
            parts.push_back(section(wall, quad4, {begin, end}, {connectivity(corners)}));
            bounds.push_back(condition(wall, "FaceCenter", {int(begin), int(end)}));
        }
        parts.push_back(conditions(bounds));
        return with(mesh, parts);
    }

    // The nodes at the root of the fin, x from 3 to 6 on top of the plate, in each layer: 4 * 3 =
    // 12. Both zones number them alike, so the list serves for both sides.
    static Node joint(const std::string& other) {
        Ints nodes;
        for (int y = 0; y <= deep; ++y)
            for (int x = 3; x <= 6; ++x)
                nodes.push_back(int(nodeAt(x + row * plate, y)));
        return {"Joints",
                "ZoneGridConnectivity_t",
                {},
                {{"to " + other,
                  "GridConnectivity_t",
                  other,
                  {{"PointList", "IndexArray_t", nodes},
                   {"PointListDonor", "IndexArray_t", nodes},
                   {"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"}}}}};
    }
};

TEST_F(HeatBalances, TellTheHeatOfAFinFromTheTemperaturesAtItsNodes) {
    const FinAtNodes fin;
    const Node none = {"Joints", "ZoneGridConnectivity_t"};
    // The whole body by elements, the same by faces, and the plate and the fin as two zones with
    // and without the conductivity in the file.
    for (const auto& [isApart, hasConductivity, isByFaces] :
         {std::tuple(false, true, false), {false, true, true}, {true, true, false}, {true, false, false}}) {
        Nodes parts = {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"})};
        if (isApart) {
            parts.push_back(fin.makeZone("Plate", 0, fin.plate, fin.joint("Blade"), hasConductivity));
            parts.push_back(fin.makeZone("Blade", fin.plate, fin.high, fin.joint("Plate"), hasConductivity));
        } else
            parts.push_back(fin.makeZone("Sink", 0, fin.high, none, hasConductivity, isByFaces));
        open({base("Base", 3, parts)});
        std::map<std::string, double> heats = fin.heats;
        // All that leaves through the fin has to come through its root first. So the joint has the
        // heat of the fin's walls, with opposite signs from its two sides.
        if (isApart) {
            heats["Plate to Blade"] = heats["Fin"];
            heats["Blade to Plate"] = -heats["Fin"];
        }
        // `heats` counts what goes out of the walls and `findHeatInto` what comes in, hence the
        // minus.
        for (const auto& [place, heat] : heats)
            EXPECT_NEAR(-findHeatInto(place.c_str()) / heat, 1, 0.02)
                << place << isApart << hasConductivity << isByFaces;
        EXPECT_EQ(evaluate("countTrue(Temperature > 0 [K])@Fin"), evaluate("count()@Fin")) << "all points are nodes";
    }
}

TEST_F(HeatBalances, TellHowASolverHasBalancedNodesBesideAHeater) {
    // Only the heat of the fin is compared. The lower side passes nothing in this case, and a
    // quotient with its zero would tell nothing.
    const FinAtNodes sink(true);
    open({base("Base", 3, {sink.makeZone("Sink", 0, sink.high, {"Joints", "ZoneGridConnectivity_t"}, true)})});
    EXPECT_NEAR(-findHeatInto("Fin") / sink.heats.at("Fin"), 1, 0.03);
}

// Nodes inside its base tell that it does so, but none of those on a fin that is a single element thick lies inside.
TEST_F(HeatBalances, NameAHeatSinkWithAThinFinThatWarmsUp) {
    // A plate of 5 x 5 x 4 cubes with a fin above it that is 1 wide and 6 high. It runs through
    // the middle, where x is 2.
    constexpr int wide = 5, high = 10, thick = 4, row = wide + 1, layer = row * row;
    Longs cells;
    for (int z = 0; z < high; ++z)
        for (int square = 0; square < wide * wide; ++square)
            for (const int corner : {0, 1, row + 1, row, layer, layer + 1, layer + row + 1, layer + row})
                if (z < thick || square % wide == 2)
                    cells.push_back(1 + square % wide + square / wide * row + z * layer + corner);
    const int count = int(cells.size()) / 8;
    for (const bool isWarming : {false, true}) {
        Reals temperatures;
        for (int node = 0; node < layer * (high + 1); ++node) {
            // The whole numbers are divided before they become doubles, which gives the place of
            // the node.
            const double x = node % row, y = node / row % row, z = node / layer;
            // Without the squares the temperature is linear, and as much leaves each node as comes
            // in. With them the slopes grow by 2 along each axis, so 6 W/m^3 stay behind
            // everywhere at 1 W/m/K.
            temperatures.push_back(300 + z + (isWarming ? x * x + y * y + z * z : 0));
        }
        open({base("Base", 3,
                   {with(zone("Sink", {int64_t(temperatures.size()), count, 0}, lattice(row, row, high + 1)),
                         {section("Cells", hexa8, {1, count}, {connectivity(cells)}),
                          solution("Values", {location("Vertex"), array("Temperature", temperatures)})})})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // The value isn't needed. Asking for it makes the gradient be worked out, which is when
        // the message comes up.
        calculate("maxVal", "Sink", "Slope Z");
        EXPECT_EQ(allWarnings().find("too thin to tell") != std::string::npos, isWarming) << allWarnings();
    }
}

// It is hot at one end and loses heat through both faces. Some conduct better along them than from one to the other,
// and of one a plane of symmetry cuts off the lower half.
TEST_F(HeatBalances, TellTheHeatOfASheetThatIsOneElementThickFromTheTemperaturesAtItsNodes) {
    constexpr int along = 8, wide = 4, row = along + 1, layer = row * (wide + 1), tetra4 = 10;
    // Offsets from the first node of a cube to its eight corners. `split` picks from them: once
    // each for a hexahedron, or four at a time for six tetrahedra that all share the diagonal from
    // corner 0 to 6.
    static constexpr std::array corners = {0, 1, row + 1, row, layer, layer + 1, layer + row + 1, layer + row};
    static constexpr std::array hexahedron = {0, 1, 2, 3, 4, 5, 6, 7};
    static constexpr std::array tetrahedra = {0, 1, 2, 6, 0, 2, 3, 6, 0, 3, 7, 6, 0, 7, 4, 6, 0, 4, 5, 6, 0, 5, 1, 6};
    struct Sheet {
        int type;
        std::span<const int> split;
        double conductivity = 1; // along it
        bool isHalf = false;
    };
    // A hexahedral sheet, the same in tetrahedra, one that conducts 4 times as well along x and y,
    // and one of which symmetry leaves only the upper half.
    for (const auto& [type, split, conductivity, isHalf] :
         {Sheet{hexa8, hexahedron}, {tetra4, tetrahedra}, {hexa8, hexahedron, 4}, {hexa8, hexahedron, 1, true}}) {
        Reals temperatures;
        std::map<std::string, Ints> walls;
        for (int i = 0; i < 2 * layer; ++i) {
            // The slope along x changes by 2 for each metre, from -16 at the hot end to 0 at the
            // other. In the half sheet the upper nodes are 1 K colder, as heat flows from the
            // plane of symmetry to the upper side.
            temperatures.push_back(300 + std::pow(along - i % row, 2) - (isHalf && i >= layer ? 1 : 0));
            walls[i < layer ? "Lower" : "Upper"].push_back(i + 1);
            if (i % row == 0)
                walls["Hot"].push_back(i + 1);
        }
        Nodes bounds;
        // The plane of symmetry differs from the other walls only in its type. The test of its
        // heat is that the type is heeded.
        for (const auto& [name, nodes] : walls)
            bounds.push_back({name,
                              "BC_t",
                              isHalf && name == "Lower" ? "BCSymmetryPlane" : "BCWall",
                              {location("Vertex"), {"PointList", "IndexArray_t", nodes}}});
        Longs cells;
        for (int i = 0; i < along * wide; ++i)
            for (const int corner : split)
                cells.push_back(1 + i % along + row * (i / along) + corners[size_t(corner)]);
        // Eight corners make a hexahedron and four a tetrahedron: 32 cells in the first case, 192
        // in the second.
        const int count = int(cells.size()) / (type == hexa8 ? 8 : 4);
        const auto conducts = [&](const char* axis, double value) {
            return array(std::string("ThermalConductivity") + axis, Reals(temperatures.size(), value));
        };
        open({base(
            "Base", 3,
            {with(zone("Sheet", {2 * layer, count, 0}, lattice(row, wide + 1, 2)),
                  {section("Cells", type, {1, count}, {connectivity(cells)}),
                   solution("Values", {location("Vertex"), array("Temperature", temperatures),
                                       conducts("X", conductivity), conducts("Y", conductivity), conducts("Z", 1)}),
                   conditions(bounds)})})});
        // Along x each cell gains twice the conductivity in W, and gives it off through its faces
        // above and below. A whole sheet shares it evenly; of the half one all leaves above.
        // Across the sheet it conducts 1 W/m/K, so there the slope is the heat.
        const double area = along * wide, lower = isHalf ? 0 : conductivity, upper = 2 * conductivity - lower;
        // The hot end lies at x = 0, where the slope is -16 and the normal points to -x: 16 on 4
        // m^2 give 64, which is twice the area of 32 m^2.
        for (const auto& [place, heat] : {std::pair("Lower", -lower), {"Upper", -upper}, {"Hot", 2.}})
            EXPECT_NEAR(findHeatInto(place), heat * area, 0.01 * conductivity * area) << place << type << isHalf;
        // On the lower side the normal points down, so the same heat has the opposite sign as a
        // slope along z.
        for (const auto& [face, slope] : {std::pair("Lower", lower), {"Upper", -upper}})
            for (const char* extreme : {"minVal", "maxVal"})
                EXPECT_NEAR(calculate(extreme, face, "Slope Z"), slope, (type == hexa8 ? 0.01 : 0.25) * conductivity)
                    << "at the nodes" << face << type << isHalf;
        // The nodes of a whole sheet all lie on its surface and can't tell whether it makes heat
        // itself, which a message has to say. The plane of symmetry settles that for the half one.
        EXPECT_EQ(allWarnings().find("a single element") == std::string::npos, isHalf)
            << "a whole one may make heat, too";
    }
}

// Squares of 1 m^2 in x and z, 2 m deep. Finite elements have balanced the temperatures at their corners: one solid
// makes 1 W/m^3, and the lower side has 300 K.
struct SolidsAtNodes {
    static constexpr int wide = 9, deep = 2, high = 6, row = wide + 1;
    static constexpr std::array names = {"Lowest", "Middle", "Highest"};
    using Picture = std::array<std::string_view, high>;

    Picture picture; // from below, with the number of the solid in each square, or a dot
    std::array<double, 3> conductivities;
    size_t heated;
    // The lowest row of nodes keeps these 300 K throughout, because the balance begins with the
    // second one.
    std::vector<double> temperatures = std::vector<double>(size_t(row * (high + 1)), 300);

    // A dot comes before the digits. Its difference to '0' is below zero and turns into a huge
    // number, which the callers recognize as no solid since it isn't below the number of names.
    size_t solidAt(int x, int z) const { return size_t(picture[size_t(z)][size_t(x)] - '0'); }
    // Counts the squares of the heated solid, each 2 m^3 with 1 W/m^3. A chip of 3 x 2 squares
    // makes 12 W.
    double findMade() const {
        double made = 0;
        for (const std::string_view squares : picture)
            made += double(std::ranges::count(squares, char('0' + heated))) * deep;
        return made;
    }

    SolidsAtNodes(const Picture& picture, const std::array<double, 3>& conductivities, size_t heated)
        : picture(picture), conductivities(conductivities), heated(heated) {
        // The same balance of square elements as for the fin, with the conductivity of the solid
        // in each square. Corners between two solids collect from both, so that temperatures are
        // shared at the joints.
        std::vector<std::map<int, double>> conductances(temperatures.size());
        std::vector<double> made(temperatures.size());
        for (int z = 0; z < high; ++z)
            for (int x = 0; x < wide; ++x) {
                const int first = x + row * z;
                const std::array corners = {first, first + 1, first + row + 1, first + row};
                const size_t solid = solidAt(x, z);
                for (size_t i = 0; i < 4 && solid < names.size(); ++i) {
                    // A quarter of what a square makes goes to each of its corners.
                    made[size_t(corners[i])] += solid == heated ? 0.25 : 0;
                    for (const size_t way : {1, 2, 3})
                        conductances[size_t(corners[i])][corners[(i + way) % 4]] +=
                            conductivities[solid] / (way == 2 ? 3 : 6);
                }
            }
        for (double change = 1; change > 1e-9;) {
            change = 0;
            // All sides but the lowest are left without any heat, as nothing is added for them.
            // Therefore all that is made has to leave below.
            for (size_t i = row; i < temperatures.size(); ++i) {
                double heat = made[i], conductance = 0;
                for (const auto& [other, one] : conductances[i]) {
                    heat += one * (temperatures[size_t(other)] - temperatures[i]);
                    conductance += one;
                }
                // Steps are lengthened by 1.6 to converge sooner. Nodes that no solid touches have
                // no conductance and keep their 300 K.
                temperatures[i] += conductance > 0 ? 1.6 * heat / conductance : 0;
                change = std::max(change, std::abs(heat));
            }
        }
    }

    // The corners of each hexahedron in a circle, first the lower four and then those above them.
    // Node numbers run over the whole box and are therefore the same in all solids.
    Longs listCells(size_t solid) const {
        Longs cells;
        for (int z = 0; z < high; ++z)
            for (int y = 0; y < deep; ++y)
                for (int x = 0; x < wide; ++x)
                    for (const int up : {0, 1})
                        for (const auto& [right, back] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
                            if (solidAt(x, z) == solid)
                                cells.push_back(1 + x + right + row * (y + back + (deep + 1) * (z + up)));
        return cells;
    }

    // The nodes that two solids have in common, sorted and each of them once. A solid shares
    // nothing with itself, and solids that don't touch give an empty list, from which no joint is
    // made.
    Ints listShared(size_t solid, size_t other) const {
        const Longs cells = listCells(solid);
        const std::set<int64_t> own(cells.begin(), cells.end());
        std::set<int> shared;
        for (const int64_t node : listCells(other))
            if (other != solid && own.contains(node))
                shared.insert(int(node));
        return {shared.begin(), shared.end()};
    }

    Node makeZone(size_t solid, bool hasConductivity, const char* family) const {
        const Longs cells = listCells(solid);
        Node joints = {"Joints", "ZoneGridConnectivity_t"};
        for (size_t other = 0; other < names.size(); ++other) {
            // Joints are found from the cells alone, so a new picture needs no list of its
            // contacts.
            const Ints nodes = listShared(solid, other);
            if (!nodes.empty())
                joints.children.push_back({std::string("to ") + names[other],
                                           "GridConnectivity_t",
                                           names[other],
                                           {{"PointList", "IndexArray_t", nodes},
                                            {"PointListDonor", "IndexArray_t", nodes},
                                            {"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"}}});
        }
        // Each zone holds the temperatures of all nodes of the box, also of those its cells don't
        // use, to match the numbers in its cells.
        Reals atNodes;
        for (int z = 0; z <= high; ++z)
            for (int y = 0; y <= deep; ++y)
                atNodes.insert(atNodes.end(), temperatures.begin() + z * row, temperatures.begin() + (z + 1) * row);
        const int count = int(cells.size()) / 8;
        Nodes values = {location("Vertex"), array("Temperature", atNodes)};
        // If the solids conduct differently but the file doesn't say so, the reader has only the
        // temperatures on both sides to go by.
        if (hasConductivity)
            values.push_back(array("ThermalConductivity", Reals(atNodes.size(), conductivities[solid])));
        return with(zone(names[solid], {int64_t(atNodes.size()), count, 0}, lattice(row, deep + 1, high + 1)),
                    {section("Cells", hexa8, {1, count}, {connectivity(cells)}),
                     joints,
                     solution("Values", values),
                     {"FamilyName", "FamilyName_t", family}});
    }
};

// Each row of a picture is a layer, the lowest first. Solid 0 touches the cold side; 1 and 2 lie
// on it or on each other.
TEST_F(HeatBalances, TellTheHeatBetweenThreeSolidsFromTheTemperaturesAtTheirNodes) {
    constexpr SolidsAtNodes::Picture
        thickChip = {"000000000", "000000000", "222111222", "222111222", "222222222", "222222222"},
        chip = {"000000000", "000000000", "222111222", "222222222", "222222222", "222222222"},
        steps = {"000000000", "000000000", ".1111111.", "..22222..", "..22222..", "........."},
        onFoil = {"000000000", "...111...", "...111...", "...222...", "...222...", "........."},
        fins = {"000000000", "000000000", ".1.1.1.1.", ".1.1.1.1.", "222222222", "222222222"},
        ribs = {"000000000", "000000000", ".1.1.1.1.", "222222222", "222222222", "........."},
        pile = {"000000000", "000000000", "111111111", "222222222", ".........", "........."};
    constexpr std::array moulded = {0.1, 10., 0.3}, layers = {0.5, 1., 0.3}, alike = {1., 1., 1.};
    const struct {
        const char* name;
        SolidsAtNodes::Picture picture;
        std::array<double, 3> conductivities;
        size_t heated;
        bool isKnown = true, isOneMetal = false;
        double accuracy = 0.005;
    } cases[] = {{"a chip on a board, moulded in", thickChip, moulded, 1},
                 {"the same without conductivities", thickChip, moulded, 1, false},
                 {"a chip one element thick", chip, moulded, 1, true, false, 0.02},
                 {"a layer that ends an element before the edge of the plate", steps, layers, 2},
                 {"one metal whose thin block makes heat", steps, alike, 1, true, true},
                 {"one metal through whose thin block heat passes", steps, alike, 2, true, true},
                 {"a wide plate one element thick, without a name for its sides", onFoil, layers, 2},
                 {"fins one element wide without conductivities", fins, layers, 2, false},
                 {"ribs of one metal, one element wide and high", ribs, alike, 2, true, true},
                 {"one metal whose outermost block is thin and makes heat", pile, alike, 2, true, true}};
    // The names of the solids serve as families unless all are one metal. Then the family no
    // longer tells where one ends and the next begins.
    for (const auto& [name, picture, conductivities, heated, isKnown, isOneMetal, accuracy] : cases) {
        SCOPED_TRACE(name);
        const SolidsAtNodes solids(picture, conductivities, heated);
        const double made = solids.findMade();
        Nodes parts = {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"})};
        for (size_t i = 0; i < 3; ++i)
            parts.push_back(solids.makeZone(i, isKnown, isOneMetal ? "Metal" : SolidsAtNodes::names[i]));
        open({base("Base", 3, parts)});
        // The share of all heat that passes from one solid to the other, times the conductivity on
        // the side from which it is seen.
        const auto findHeatFrom = [&](size_t one, size_t other) {
            const std::string joint = std::string(SolidsAtNodes::names[one]) + " to " + SolidsAtNodes::names[other];
            return -findHeatInto(joint.c_str()) * solids.conductivities[one] / made;
        };
        // If the third row begins with solid 2, that one surrounds the chip and touches the board
        // as well. Otherwise the three lie on top of each other.
        const bool isMoulded = picture[2][0] == '2';
        // The heat leaves a moulded chip both into the board and into its cover, which makes 1 in
        // all. In a pile the two terms are both joints: if the middle one is heated, 1 passes
        // below it and nothing comes from above; if the highest is, 1 passes through each, which
        // makes 2.
        EXPECT_NEAR(findHeatFrom(1, 0) + findHeatFrom(isMoulded ? 1 : 2, isMoulded ? 2 : 1),
                    isMoulded || heated == 1 ? 1 : 2, accuracy);
        for (const auto& [one, other] : {std::pair<size_t, size_t>(0, 1), {0, 2}, {1, 2}})
            if (isMoulded || other == one + 1) {
                EXPECT_NEAR(findHeatFrom(one, other) + findHeatFrom(other, one), 0, 0.005) << one << other;
            }
    }
}

// As they get them to read the heat there, and files call all that has a name a wall.
TEST_F(HeatBalances, TellTheHeatOfAChipWhoseContactsHaveNames) {
    const SolidsAtNodes solids({"000000000", "000000000", "222111222", "222111222", "222222222", "222222222"},
                               {0.1, 10., 0.3}, 1);
    for (const bool areJointsListed : {false, true}) {
        Nodes parts = {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"})};
        for (size_t i = 0; i < 3; ++i) {
            parts.push_back(solids.makeZone(i, true, SolidsAtNodes::names[i]));
            // Without the listed joints only the names of the contacts and the places of the nodes
            // remain to tell that the solids touch.
            if (!areJointsListed)
                std::erase_if(parts.back().children, [](const Node& part) { return part.name == "Joints"; });
        }
        // The units come first in `parts`, so index 2 is solid 1, the chip.
        parts[2].children.push_back(
            conditions({verticesOf("Base", solids.listShared(1, 0)), verticesOf("Cover", solids.listShared(1, 2))}));
        open({base("Base", 3, parts)});
        // Base and cover together enclose the chip. What goes out through both is all that it
        // makes, 12 W.
        const double heat = -(findHeatInto("Base") + findHeatInto("Cover")) * solids.conductivities[1];
        EXPECT_NEAR(heat / solids.findMade(), 1, 0.005) << areJointsListed;
    }
}

// Each is a single element thick. If the highest makes heat, no other can have made it.
TEST_F(HeatBalances, NameThinBlocksOfOneMetalOfWhichAnyMayMakeTheHeat) {
    for (const size_t heated : {2u, 1u}) {
        // Three layers of one element each, so that no node lies inside any of them.
        const SolidsAtNodes pile({"000000000", "111111111", "222222222", ".........", ".........", "........."},
                                 {1, 1, 1}, heated);
        Nodes parts;
        for (size_t i = 0; i < 3; ++i)
            parts.push_back(pile.makeZone(i, true, "Metal"));
        open({base("Base", 3, parts)});
        const double heat = -findHeatInto("Middle to Lowest");
        // If the middle one makes the heat, the temperatures leave open which of them did, and a
        // message is due. If the highest does, all heat passes the joint below the middle one, and
        // the result has to be right without a message.
        EXPECT_EQ(allWarnings().find("too thin to tell") != std::string::npos, heated == 1);
        if (heated == 2) {
            EXPECT_NEAR(heat / pile.findMade(), 1, 0.005);
        }
    }
}

// Heat is made at its tip, and leaves through the plate.
TEST_F(HeatBalances, TellTheHeatInASectionThroughAFinAboveItsRoot) {
    // Two layers of plate, then a fin that is a single square wide, whose last square is the
    // heated tip. It makes 2 W.
    const SolidsAtNodes fin({"000000000", "000000000", "....0....", "....0....", "....0....", "....1...."}, {1, 1, 1},
                            1);
    open({base("Base", 3, {fin.makeZone(0, true, "Fin"), fin.makeZone(1, true, "Tip")})});
    // Called only to define the gradient that the section reads.
    findHeatInto("Lowest to Middle");
    run("PLANE:Section\n  Option = XY Plane\n  Z = 2.2 [m]\nEND\n");
    // All 2 W pass the section on their way down, so the temperature rises upwards and the
    // integral is above zero. The limit of 0.6 demands most of it, as a single element across
    // tells the slope only roughly.
    EXPECT_GT(calculate("areaInt_z", "Section", "Slope Z"), 0.6 * fin.findMade());
}

// A fin on a plate, heated from below: rectangles in x and z, 1 m wide and split into triangles, are prisms along y.
// From one to the next heat flows aslant.
struct SplitFin {
    using Plane = std::array<double, 2>;
    // One side of a lower triangle with the corners (0, 0), (1, 0) and (1, tall). `area` is its
    // normal, as long as the side; `way` leads from the middle of the triangle at (2/3, tall/3) to
    // the middle of the next one.
    struct Side {
        std::array<int, 2> beyond; // the rectangle
        Plane area, way;           // to the next triangle; half of it leads to the middle of the side
    };
    double tall;                       // each rectangle
    // Needs `tall` and therefore has to stay behind it, as do the sides below, since members are
    // initialized in the order in which they are declared.
    double film = 0.1 / (tall * tall); // W/m^2/K: the fin cools down as slowly from cell to cell
    // Of the lower triangle of a rectangle. What belongs to the upper one points the other way.
    std::array<Side, 3> sides = {{{{0, 0}, {-tall, 1}, {-1. / 3, tall / 3}},
                                  {{1, 0}, {tall, 0}, {2. / 3, tall / 3}},
                                  {{0, -1}, {0, -1}, {-1. / 3, -2 * tall / 3}}}};
    // Two triangles in each rectangle: number 2 * (x + 9 * z) is the lower one and the next number
    // the upper one. Numbers of rectangles outside of the body stay unused.
    static constexpr int wide = 9, high = 12, along = 5, count = 2 * wide * high;
    static constexpr double heat = 1, outside = 300; // W/m^2, K

    // The plate is 4 rows high and 9 wide. The fin above it takes the three columns in the middle.
    static bool has(int x, int z) { return x >= 0 && x < wide && z >= 0 && (z < 4 || (z < high && x / 3 == 1)); }
    static double dot(const Plane& a, const Plane& b) { return a[0] * b[0] + a[1] * b[1]; }

    std::vector<double> temperatures = std::vector<double>(count, outside);
    std::map<std::string, double> heats; // into the walls
    std::array<double, high> ofRows{};   // into the cooled ones of each row of rectangles
    std::map<std::string, Longs> walls;  // the corners of their faces
    Reals inCells;
    Longs cells;

    // First balances temperatures and slopes together until no triangle has heat left over, and
    // then writes the cells. `addCells` has to wait, since it takes both the temperatures and the
    // heats of the walls from the final state.
    explicit SplitFin(double tall) : tall(tall) {
        std::vector<Plane> slopes(count);
        for (double change = 1; change > 1e-9;) {
            change = 0;
            for (int i = 0; i < count; ++i)
                if (has(i / 2 % wide, i / 2 / wide))
                    change = std::max(change, balance(i, slopes));
        }
        for (int i = 0; i < count; ++i)
            if (has(i / 2 % wide, i / 2 / wide))
                addCells(i, slopes);
    }

    // `conductance` is 0 where the heat is given and doesn't depend on the temperature.
    struct Flow {
        double conductance, heat, onSide; // the heat that comes in, and how much higher the temperature is there
    };
    // Finds the heat that enters a triangle through one side. An upper triangle uses the sides of
    // the lower one with the sign turned.
    Flow findFlow(int triangle, const Side& side, const std::vector<Plane>& slopes) const {
        const int up = triangle % 2, sign = up ? -1 : 1;
        const int x = triangle / 2 % wide + sign * side.beyond[0], z = triangle / 2 / wide + sign * side.beyond[1];
        // The part of the way that crosses the side, over its length: the resistance. For the
        // slanted side at a height of 1 m it is (2/3) / 2 = 1/3, for the right one 2/3.
        const double across = dot(side.way, side.area) / dot(side.area, side.area),
                     own = temperatures[size_t(triangle)];
        // What remains of the way runs along the side. For the right side at a height of 1 m it is
        // (2/3, 1/3) - (2/3, 0) = (0, 1/3). Without it, the difference of the two middles would
        // count a slope along the side as heat through it.
        const Plane shift = {sign * (side.way[0] - across * side.area[0]),
                             sign * (side.way[1] - across * side.area[1])};
        // The slopes bring both middles to the line that crosses the side at a right angle, half
        // the shift from each end.
        const double before = dot(slopes[size_t(triangle)], shift) / 2;
        Flow flow{};
        if (has(x, z)) {
            // Behind a side of a lower triangle lies an upper one, and the other way round.
            const auto next = size_t(2 * (x + wide * z) + 1 - up);
            flow.conductance = 1 / across;
            flow.heat = (temperatures[next] - dot(slopes[next], shift) / 2 - own - before) / across;
        } else if (z < 0)
            flow.heat = heat;
        else {
            // At a cooled wall only half the way lies in the metal, and the film follows. At a
            // height of 1 m the right end of the plate has 1 / (1/3 + 1 / 0.1), about 0.097 W/K
            // for each metre of depth.
            flow.conductance = 1 / (across / 2 + 1 / (film * std::sqrt(dot(side.area, side.area))));
            flow.heat = (outside - own - before) * flow.conductance;
        }
        // How much warmer the middle of the side is than the triangle, from the shift along the
        // side and the slope across it. `balance` fits the slopes to these values.
        flow.onSide = before + flow.heat * across / 2;
        return flow;
    }
    // Does one step for a triangle: sets its slopes to those that fit the three sides best, then
    // its temperature to what balances the heat. Returns the heat that was left over before, by
    // which the caller tells when to stop.
    double balance(int triangle, std::vector<Plane>& slopes) {
        double conductance = 0, heatIn = 0, xx = 0, xz = 0, zz = 0;
        Plane sum{};
        for (const Side& side : sides) {
            const Flow flow = findFlow(triangle, side, slopes);
            conductance += flow.conductance;
            heatIn += flow.heat;
            // Near neighbours count more, by the square of their distance.
            const double weight = 1 / dot(side.way, side.way);
            xx += side.way[0] * side.way[0] * weight;
            xz += side.way[0] * side.way[1] * weight;
            zz += side.way[1] * side.way[1] * weight;
            // The value on the side belongs to half the way, hence the factor 2. For an upper
            // triangle all ways point the other way.
            for (size_t c = 0; c < 2; ++c)
                sum[c] += (triangle % 2 ? -2 : 2) * side.way[c] * flow.onSide * weight;
        }
        // Solves the two equations for the slopes. The three ways of a triangle aren't parallel,
        // so the determinant isn't zero.
        const double determinant = xx * zz - xz * xz;
        slopes[size_t(triangle)] = {(zz * sum[0] - xz * sum[1]) / determinant,
                                    (xx * sum[1] - xz * sum[0]) / determinant};
        // The other triangle of the same rectangle is there in any case, so the conductance is
        // above zero.
        temperatures[size_t(triangle)] += heatIn / conductance;
        return std::abs(heatIn);
    }
    void addCells(int triangle, const std::vector<Plane>& slopes) {
        const int x = triangle / 2 % wide, z = triangle / 2 / wide, up = triangle % 2, row = wide + 1;
        const auto node = [&](int i, int y, int k) { return int64_t(1 + x + i + row * (y + (along + 1) * (z + k))); };
        for (int y = 0; y < along; ++y) {
            // The corners run from x towards z and their normal is -y. So the layer y + 1 comes
            // first, to give the prisms the right orientation.
            for (const int layer : {y + 1, y})
                for (const int64_t corner : {node(0, layer, 0), up ? node(1, layer, 1) : node(1, layer, 0),
                                             up ? node(0, layer, 1) : node(1, layer, 1)})
                    cells.push_back(corner);
            // One value for each prism, pushed in the same order as its corners. All along y it is
            // the same.
            inCells.push_back(temperatures[size_t(triangle)]);
        }
        for (const Side& side : sides) {
            // The slanted side leads to the same rectangle and is passed over at the check below,
            // so only outer sides become walls.
            const int sign = up ? -1 : 1, toX = sign * side.beyond[0], toZ = sign * side.beyond[1];
            if (has(x + toX, z + toZ))
                continue;
            // What faces down from the lowest row is heated. The plate's upper side beside the fin
            // belongs to row 3 and counts as plate.
            const std::string wall = z + toZ < 0 ? "Heated" : z < 4 ? "Plate" : "Fin";
            // Taken from the solver's own balance, so that the expected heat has no error of a
            // gradient in it.
            const double into = findFlow(triangle, side, slopes).heat * along;
            heats[wall] += into;
            // The heated side is left out: the sum over the rows above a height is then just what
            // has to pass that height.
            ofRows[size_t(z)] += z + toZ < 0 ? 0 : into;
            const int i = toX > 0, k = toZ > 0; // where the side begins
            // Three kinds of sides share this line. With `toX` not 0 the side stands upright and
            // goes from k = 0 to 1; otherwise it lies flat at k and goes from x = 0 to 1.
            for (int y = 0; y < along; ++y)
                for (const int64_t corner : {node(i, y, k), node(i, y + 1, k), node(toX ? i : 1, y + 1, toX ? 1 : k),
                                             node(toX ? i : 1, y, toX ? 1 : k)})
                    walls[wall].push_back(corner);
        }
    }

    Node makeZone() const {
        constexpr int penta6 = 14;
        int last = int(inCells.size());
        Nodes parts = {section("Cells", penta6, {1, last}, {connectivity(cells)}),
                       solution("Values", {location("CellCenter"), array("Temperature", inCells),
                                           array("ThermalConductivity", Reals(inCells.size(), 1))})};
        Nodes bounds;
        for (const auto& [name, corners] : walls) {
            // The walls follow on the prisms in the numbering of the elements, in the order of the
            // map.
            const int first = last + 1;
            last += int(corners.size()) / 4;
            parts.push_back(section(name, quad4, {first, last}, {connectivity(corners)}));
            bounds.push_back(condition(name, "FaceCenter", {first, last}));
        }
        parts.push_back(conditions(bounds));
        Nodes nodes = lattice(wide + 1, along + 1, high + 1);
        // The lattice has steps of 1 m along all axes and is stretched afterwards. The node
        // numbers don't change by that.
        for (double& z : std::get<Reals>(nodes[2].data))
            z *= tall;
        return with(zone("Sink", {(wide + 1) * (along + 1) * (high + 1), int(inCells.size()), 0}, nodes), parts);
    }
};

TEST_F(HeatBalances, TellTheHeatOfAFinThatIsMadeOfPrisms) {
    // Squares, tall and very flat rectangles. The flatter or taller they are, the more aslant the
    // heat flows between the triangles, which is why more error is allowed.
    for (const auto& [tall, accuracy] : {std::pair(1., 0.01), {4., 0.02}, {0.04, 0.07}}) {
        const SplitFin fin(tall);
        open({base("Base", 3, {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}), fin.makeZone()})});
        for (const auto& [wall, heat] : fin.heats)
            EXPECT_NEAR(findHeatInto(wall.c_str()) / heat, 1, accuracy) << wall << tall;
        // The plate ends at 4 * tall, so the section lies in the fin's lowest row of cells.
        const double root = 4.2 * tall; // right above the plate
        run("PLANE:Root\n  Option = XY Plane\n  Z = " + std::to_string(root) + " [m]\nEND\n");
        EXPECT_NEAR(evaluate("areaInt(Slope Z)@Root") / fin.heats.at("Fin"), 1, 0.1) << tall;
        for (const int row : {2, 6, 9}) {
            run("PLANE:Between Rows\n  Option = XY Plane\n  Z = " + std::to_string(row * tall) + " [m]\nEND\n");
            // For row 6 these are the sides of rows 6 to 11. What leaves through them has to pass
            // the plane below them, and both values are below zero, as the heat goes upwards.
            const double above = std::accumulate(fin.ofRows.begin() + row, fin.ofRows.end(), 0.);
            EXPECT_NEAR(evaluate("areaInt(Slope Z)@Between Rows") / above, 1, 0.03) << row << " of " << tall;
        }
    }
}

// All that its cells tell is what rounding leaves.
TEST_F(HeatBalances, TellTheHeatOfAFinBesideACasingThatNoneHasReached) {
    const SplitFin fin(1);
    // Counted up at each call, so that each cell gets another value. The lambda changes it and has
    // to hold it by reference.
    int cells = 0;
    Node casing = BlockGrid{.blocks = {1, 1, 1},
                            .cells = {12, 12, 8},
                            .pressure = [&](double, double, double) { return 300 + 3e-5 * std::sin(++cells); },
                            .lift = [](double, double) { return 100.; },
                            .isUnstructured = true}
                      .makeZones()[0];
    makeSolid(casing, 20);
    cutIntoPrisms(casing);
    // A family of its own keeps it apart from the fin.
    casing.children.push_back({"FamilyName", "FamilyName_t", "Casing"});
    open({base("Base", 3, {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}), fin.makeZone(), casing})});
    for (const auto& [wall, heat] : fin.heats)
        EXPECT_NEAR(findHeatInto(wall.c_str()) / heat, 1, 0.01) << wall;
    // Noise like this isn't a solid out of balance, so no message may come up for it either.
    EXPECT_TRUE(warnings.empty()) << allWarnings();
}

// Cubes of 1 m^3, each cut in six tetrahedra unless they are kept.
struct Block {
    static constexpr int wide = 10, high = 4, row = wide + 1, layer = row * row;
    using Place = std::array<double, 3>;

    // The corners of each cell by the digits of the cube's corners. The default gives six
    // tetrahedra around the diagonal from 0 to 6. A single entry with eight digits keeps the cube,
    // and `makeZone` tells the type by the number of entries.
    std::vector<std::string_view> cellsOfCube = {"0126", "0236", "0376", "0746", "0456", "0516"};
    // Moves the nodes after they are numbered. The neighbours of a cell stay the same.
    Place (*move)(const Place&) = [](const Place& node) { return node; };
    double (*conductivityAt)(double z) = [](double) { return 1.; };

    // The rows around the middle become round, the outer ones stay square.
    static Place roundOff(const Place& node) {
        // Pulls the nodes of each square ring towards a circle, most in the corners and less the
        // farther out the ring lies. Node (7, 7) has a ring of 2 and a distance of 2.83 and is
        // moved by the share 0.293 * 0.6 = 0.176, to about (6.65, 6.65). Nodes on the axes and on
        // the rim stay. The middle is left out, as it would divide by zero.
        constexpr double middle = wide / 2.;
        const double x = node[0] - middle, y = node[1] - middle, ring = std::max(std::abs(x), std::abs(y));
        const double nearer = ring > 0 ? (1 - ring / std::hypot(x, y)) * (1 - ring / middle) : 0;
        return {node[0] - nearer * x, node[1] - nearer * y, node[2]};
    }

    // `temperatureAt`: by the middle of each cell.
    Node makeZone(const std::function<double(double x, double y, double z)>& temperatureAt) const {
        constexpr int tetra4 = 10;
        Longs cells;
        Reals temperatures, conductivities;
        for (int cube = 0; cube < wide * wide * high; ++cube) {
            const int x = cube % wide, y = cube / wide % wide, z = cube / wide / wide;
            constexpr std::array<std::array<int, 3>, 8> corners = {
                {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}}};
            for (const std::string_view cell : cellsOfCube) {
                // The mean of the moved corners. The temperature is asked for there, so it fits
                // the mesh that is written and not the one before moving.
                Place middle{};
                for (const char number : cell) {
                    const auto& [right, behind, above] = corners[size_t(number - '0')];
                    cells.push_back(1 + x + right + row * (y + behind) + layer * (z + above));
                    const Place node = move({double(x + right), double(y + behind), double(z + above)});
                    for (size_t c = 0; c < 3; ++c)
                        middle[c] += node[c] / double(cell.size());
                }
                temperatures.push_back(temperatureAt(middle[0], middle[1], middle[2]));
                conductivities.push_back(conductivityAt(middle[2]));
            }
        }
        const int count = int(temperatures.size());
        Nodes nodes = lattice(row, row, high + 1);
        for (size_t i = 0; i < size_t(layer * (high + 1)); ++i) {
            const auto coordinate = [&](size_t c) -> double& { return std::get<Reals>(nodes[c].data)[i]; };
            // All three coordinates are read before any of them is written. Otherwise the second
            // would be moved by the new value of the first.
            const Place moved = move({coordinate(0), coordinate(1), coordinate(2)});
            for (size_t c = 0; c < 3; ++c)
                coordinate(c) = moved[c];
        }
        // The condition names the nodes of the highest layer: with 121 in a layer, 485 to 605.
        return with(zone("Block", {layer * (high + 1), count, 0}, nodes),
                    {section("Cells", cellsOfCube.size() == 1 ? hexa8 : tetra4, {1, count}, {connectivity(cells)}),
                     solution("Values", {location("CellCenter"), array("Temperature", temperatures),
                                         array("ThermalConductivity", conductivities)}),
                     conditions({condition("Top", "Vertex", {layer * high + 1, layer * (high + 1)})})});
    }
};

// A source of 4 pi 10 W at a height of 1 m above a block.
TEST_F(HeatBalances, TellTheHeatBelowAHotSpot) {
    // The temperature falls with 10 / r around a point above the block, which conducts 1 W/m/K.
    // Such a field makes no heat inside the block.
    constexpr double middle = Block::wide / 2., source = Block::high + 1;
    const auto findHeatThrough = [&](double z) {
        const double below = source - z;
        // The heat through a square is 10 W for each unit of the angle that it fills as seen from
        // the source. For the top, 1 m below it, this gives 40 * atan(25 / sqrt(51)), about 51.7
        // W.
        return 40 * std::atan(middle * middle / below / std::hypot(middle, middle, below));
    };
    for (const auto& [name, block] :
         {std::pair("tetrahedra", Block()),
          {"round hexahedra", Block{.cellsOfCube = {"01234567"}, .move = Block::roundOff}}}) {
        open({base("Base", 3,
                   {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}),
                    block.makeZone([](double x, double y, double z) {
                        return 300 + 10 / std::hypot(x - middle, y - middle, z - source);
                    })})});
        EXPECT_NEAR(findHeatInto("Top") / findHeatThrough(Block::high), 1, 0.05) << name;
        for (const double z : {1., 3.}) {
            run("PLANE:Below\n  Option = XY Plane\n  Z = " + std::to_string(z) + " [m]\nEND\n");
            EXPECT_NEAR(evaluate("areaInt(Slope Z)@Below") / findHeatThrough(z), 1, 0.015) << z << name;
        }
        // Steep slopes beside a source aren't a reason to doubt the solver.
        EXPECT_EQ(allWarnings().find("no balance of heat"), std::string::npos) << name;
    }
}

// As in a brake disc a moment after it was heated from both sides, here of leaning cells. The middle of a cell has the
// mean of what flows through its two faces.
TEST_F(HeatBalances, TellTheHeatThroughPlanesWhereCellsStoreItUnevenly) {
    static constexpr std::array temperatures = {314., 311., 304., 300., 300., 304., 311., 314.};
    Nodes zones = BlockGrid{.blocks = {1, 1, 1},
                            .cells = {int(temperatures.size()), 4, 4},
                            .pressure = [](double x, double, double) { return temperatures[size_t(x)]; },
                            .lift = [](double x, double) { return 0.03 * x; }}
                      .makeZones();
    for (Node& part : zones[0].children)
        if (part.label == "FlowSolution_t") {
            part.children[1].name = "Temperature";
            part.children.push_back(array("ThermalConductivity", Reals(16 * temperatures.size(), 1)));
        } else if (part.label == "GridCoordinates_t")
            for (const size_t axis : {1, 2}) // flat cells
                for (double& place : std::get<Reals>(part.children[axis].data))
                    place *= 10;
    open({base("Base", 3, zones)});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    // In cell 1, around x = 1.5, the faces have the slopes 311 - 314 = -3 and 304 - 311 = -7,
    // whose mean is -5. In cell 2 they are -7 and -4, which gives -5.5.
    for (const auto& [place, slope] : {std::pair("1.5 [m]", -5.), {"2.5 [m]", -5.5}}) {
        run(std::string("PLANE:Across\n  Option = YZ Plane\n  X = ") + place + "\nEND\n");
        EXPECT_NEAR(evaluate("areaAve(Slope X)@Across"), slope, 0.02) << place;
    }
}

// The upper half conducts 20 times as well. Heat flows along x in both, and far more of it down through both.
TEST_F(HeatBalances, TellTheHeatAlongTwoMaterialsInOneZone) {
    // A wave along x that fits both halves: below it grows with cosh from the lower side, through
    // which nothing of it flows, and above it goes on with the same temperature and the same heat
    // at the contact. The part that flows down has its slope divided by 20 there.
    constexpr double wave = std::numbers::pi / Block::wide, contact = Block::high / 2., ratio = 20,
                     down = 10; // W/m^2
    const double bend = std::cosh(wave * contact), slope = std::sinh(wave * contact);
    const Block block{.conductivityAt = [](double z) { return z < contact ? 1 : ratio; }};
    open({base(
        "Base", 3,
        {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}), block.makeZone([&](double x, double, double z) {
             const double above = z - contact, along = std::cos(wave * x);
             return above < 0 ? 300 + down * above + along * std::cosh(wave * z)
                              : 300 + down * above / ratio +
                                    along * (bend * std::cosh(wave * above) + slope / ratio * std::sinh(wave * above));
         })})});
    // Called for the definition of the gradient, and done before the planes read it.
    findHeatInto("Top");
    for (const double x : {2.5, 5., 6.2}) {
        run("PLANE:Across\n  Option = YZ Plane\n  X = " + std::to_string(x) + " [m]\nEND\n");
        // Integrated over the height, the lower half passes slope * sin and the upper one (20 *
        // bend + bend - 1) * slope * sin. Both together are 21 * bend * slope * sin. The steady
        // flow down has no part in it, as it doesn't change along x.
        const double heat = Block::wide * bend * slope * (1 + ratio) * std::sin(wave * x);
        EXPECT_NEAR(evaluate("areaInt(-ThermalConductivity * Slope X)@Across") / heat, 1, 0.07) << x;
    }
}

TEST_F(HeatBalances, NameASolidWhoseTemperaturesFitNone) {
    // The sine jumps by up to 2 K from one cell to the next, more than the 1 K/m of the slope
    // beneath it. So no balance between neighbours can explain the values.
    open({base(
        "Base", 3,
        {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}), Block().makeZone([](double x, double y, double z) {
             return 300 + z + std::sin(100 * x + 70 * y * y + 30 * z * x); // hardly converged
         })})});
    findHeatInto("Top");
    EXPECT_NE(allWarnings().find("no balance of heat"), std::string::npos);
}

// Of three layers only the middle one tells what warms them up. Both others take as much if the heat has had its time,
// but not where it has just come in. More layers tell it once it has reached some of them.
TEST_F(HeatBalances, NameASolidThatHasJustBegunToWarmUp) {
    // What a middle layer takes in is the bend of the temperature: 303 - 2 * 301 + 300 = 1 in the
    // first case and 2.5 in the second, where the slope drops from 3.2 to 0.7 within it. With four
    // layers, the third case falls from 29 to 4.5 between the two middle ones, the last one only
    // from 10 to 7.
    const struct {
        Reals inLayers;
        bool isInstant, isTold; // the former: of a run
    } cases[] = {{{303, 301, 300}, false, false},
                 {{304, 300.8, 300.1}, false, true},
                 {{460, 494, 499, 499.5}, true, true},
                 {{460, 480, 490, 493}, true, false}};
    for (const auto& [inLayers, isInstant, isTold] : cases) {
        const int count = int(inLayers.size());
        Nodes zones = BlockGrid{
            .blocks = {1, 1, 1}, .cells = {count, 5, 5}, .pressure = [&](double x, double, double) {
                return inLayers[size_t(x)];
            }}.makeZones();
        for (Node& part : zones[0].children)
            if (part.label == "FlowSolution_t") {
                part.children[1].name = "Temperature";
                part.children.push_back(array("ThermalConductivity", Reals(inLayers.size() * 25, 1)));
            }
        // A time makes the file a moment of a run, in which cells may warm up or cool down.
        if (isInstant)
            zones.push_back({"Times", "BaseIterativeData_t", Ints{1}, {array("TimeValues", Reals{0.5})}});
        open({base("Base", 3, zones)});
        findHeatInto("Low X");
        EXPECT_EQ(allWarnings().find("no balance of heat") != std::string::npos, isTold) << inLayers[1];
    }
}

// An eighth of a pipe with few cells around.
TEST_F(HeatBalances, LetNothingThroughPlanesOfSymmetry) {
    constexpr int across = 8, around = 4, along = 3;
    Reals x, y, z, temperatures;
    for (int k = 0; k <= along; ++k)
        for (int j = 0; j <= around; ++j)
            for (int i = 0; i <= across; ++i) {
                // The nodes sway around their rays, but not for j = 0 and j = 4, where the sine is
                // 0. So both planes of symmetry stay flat while the cells inside lean.
                const double radius = 4 + i, lean = 0.1 * i * std::sin(std::numbers::pi * j / around),
                             angle = std::numbers::pi / 4 * (j + lean) / around;
                x.push_back(radius * std::cos(angle));
                y.push_back(radius * std::sin(angle));
                z.push_back(k);
                // Nodes have one more place along each axis than cells. Only pushing below all
                // three limits gives each cell one value, in the same order. The logarithm lets
                // the same heat pass at each radius.
                if (i < across && j < around && k < along)
                    temperatures.push_back(300 + 10 * std::log(radius + 0.5));
            }
    Nodes sides = {condition("Low", "Vertex", {1, 1, 1, across + 1, 1, along + 1}),
                   condition("High", "Vertex", {1, around + 1, 1, across + 1, around + 1, along + 1}),
                   condition("Near", "Vertex", {1, 1, 1, across + 1, around + 1, 1}),
                   condition("Far", "Vertex", {1, 1, along + 1, across + 1, around + 1, along + 1})};
    // Has to come before the bore is added, which stays a wall.
    for (Node& side : sides)
        side.data = "BCSymmetryPlane";
    sides.push_back(condition("Bore", "Vertex", {1, 1, 1, 1, around + 1, along + 1}));
    open({base("Base", 3,
               {with(zone("Pipe", {across + 1, around + 1, along + 1, across, around, along, 0, 0, 0},
                          {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                     {solution("Values", {location("CellCenter"), array("Temperature", temperatures),
                                          array("ThermalConductivity", Reals(temperatures.size(), 1))}),
                      conditions(sides)})})});
    const double heat = findHeatInto("Bore");
    // The slope at the radius r is 10 / r, and the area of an eighth is pi / 4 * r * 3, so the
    // radius drops out: about 23.6 W. It is negative because heat rises outwards in temperature
    // and the normal of the bore points inwards.
    EXPECT_NEAR(heat / (-10 * std::numbers::pi / 4 * along), 1, 0.02);
    EXPECT_NEAR(findHeatInto("Low") / heat, 0, 1e-3);
    EXPECT_NEAR(findHeatInto("High") / heat, 0, 1e-3);
}

// Two cells don't tell how much that is, but what the solid behind them takes in does.
TEST_F(HeatBalances, TellThatNoHeatLeavesTheClosedSideOfAThinHeater) {
    // The differences are 2, 2, 2, 2 and 1. Each of the last two cells therefore adds 1, and
    // nothing is left at the far end, while 2 W/m^2 leave at the near one.
    const Reals inCells = {300, 302, 304, 306, 308, 309}; // 1 W/m^3 is made in the last two
    Nodes zones = BlockGrid{.blocks = {3, 1, 1},
                            .cells = {2, 3, 3},
                            .pressure = [&](double x, double, double) { return inCells[size_t(x)]; },
                            .isUnstructured = true}
                      .makeZones();
    for (size_t i = 0; i < zones.size(); ++i) {
        // Three zones of two cells. The first two are one family, and the heater is another one
        // that itself has too few cells to tell its heat.
        makeSolid(zones[i], 1);
        zones[i].children.push_back({"FamilyName", "FamilyName_t", i < 2 ? "Metal" : "Heater"});
    }
    open({base("Base", 3, zones)});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    // Both extremes are asked for, so that each point of the side has to have the value and not
    // only their mean.
    for (const auto& [place, expected] : {std::pair("High X", 0.), {"Low X", 2.}})
        for (const char* extreme : {"minVal", "maxVal"})
            EXPECT_NEAR(calculate(extreme, place, "Slope X"), expected, 0.01) << place;
}

// A bar of which some cells make 1 W/m^3, between two walls at 300 K.
TEST_F(HeatBalances, TellWhatLeavesSolidsThatAreHeatedInAPart) {
    // Between a wall and the middle of its cell lies half a metre. In the second case this gives
    // 1.125 / 0.5 = 2.25 below and 0.375 / 0.5 = 0.75 above: the first three cells make 3 W/m^2
    // together.
    const struct {
        Reals inCells;
        double atLow, atHigh; // slopes
        double lean = 0;      // of the cells, upwards
    } cases[] = {{{300.5, 301.5, 302.5, 302.5, 301.5, 300.5}, 1, -1},
                 {{301.125, 302.375, 302.625, 301.875, 301.125, 300.375}, 2.25, -0.75},
                 {{300.5, 301.5, 302.5, 303.5, 303.5, 302.5, 301.5, 300.5}, 1, -1, 0.3},
                 {{301, 303, 305, 307, 308, 308}, 2, 0}}; // one cell before the end
    for (const auto& [inCells, atLow, atHigh, lean] : cases) {
        const int count = int(inCells.size());
        // The lean moves each column of cells upwards by its share of x, so that the line between
        // two middles no longer crosses their face at a right angle.
        Nodes zones = BlockGrid{.blocks = {1, 1, 1},
                                .cells = {count, 3, 3},
                                .pressure = [&](double x, double, double) { return inCells[size_t(x)]; },
                                .lift = [&](double x, double) { return lean * x; }}
                          .makeZones();
        makeSolid(zones[0], 1);
        zones[0].children.push_back({"FamilyName", "FamilyName_t", "Metal"});
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // In the last case the heat is made in the two cells before the last one, whose own
        // temperature equals that of its neighbour. The slope at the high end has to be 0 and not
        // go on from inside.
        for (const char* extreme : {"minVal", "maxVal"}) {
            EXPECT_NEAR(calculate(extreme, "Low X", "Slope X"), atLow, 0.01);
            EXPECT_NEAR(calculate(extreme, "High X", "Slope X"), atHigh, 0.01);
        }
    }
}

// Two blocks side by side: 1 W/m^2 comes from below into the first one, and a film cools both above.
struct SideBySide {
    static constexpr int wide = 4, deep = 3, high = 4; // cells of 1 m^3 in each
    static constexpr double film = 0.2, outside = 300; // W/m^2/K, K
    static constexpr std::array conductivities = {1., 10.};

    // Only heat that passes the joint meets it. With 0 both blocks touch.
    double coat = 0; // between them, in m^2 K/W
    // By x over both blocks, and then by z. They start at 0 K, which the iteration leaves behind;
    // only the films pull them to their level.
    std::array<std::array<double, high>, size_t(2 * wide)> temperatures{};

    // Sets each cell to the temperature that balances it with its neighbours until the largest
    // remainder is below 1e-10 W. The lower side of the second block and all ends get nothing
    // added and are therefore insulated.
    explicit SideBySide(double coat) : coat(coat) {
        for (double change = 1; change > 1e-10;) {
            change = 0;
            for (int x = 0; x < 2 * wide; ++x)
                for (int z = 0; z < high; ++z) {
                    double heat = z == 0 && x < wide ? 1 : 0, conductance = 0;
                    // Adds one path to the balance: the heat that comes along it, and the
                    // conductance by which that would drop if the cell got warmer.
                    const auto add = [&](double one, double temperature) {
                        heat += one * (temperature - at(x, z));
                        conductance += one;
                    };
                    for (const int next : {x - 1, x + 1})
                        if (next >= 0 && next < 2 * wide)
                            add(findConductance(x, next), at(next, z));
                    if (z > 0)
                        add(conductivityAt(x), at(x, z - 1));
                    if (z + 1 < high)
                        add(conductivityAt(x), at(x, z + 1));
                    else
                        add(findConductanceAbove(x), outside);
                    // Each cell has a neighbour above or the film, so the conductance isn't zero.
                    at(x, z) += heat / conductance;
                    change = std::max(change, std::abs(heat));
                }
        }
    }
    double& at(int x, int z) { return temperatures[size_t(x)][size_t(z)]; }
    double at(int x, int z) const { return temperatures[size_t(x)][size_t(z)]; }
    static double conductivityAt(int x) { return conductivities[x >= wide]; }
    // Two halves of cells, with the coat between them if they lie in different blocks. At the
    // joint this gives 1 / (0.5 + 0.05), about 1.82 W/m^2/K, and with a coat of 0.5 about 0.95.
    double findConductance(int x, int next) const {
        const double between = (x < wide) == (next < wide) ? 0 : coat;
        return 1 / (0.5 / conductivityAt(x) + between + 0.5 / conductivityAt(next));
    }
    // Half a cell and the film: 1 / (0.5 + 5) for the first block and 1 / (0.05 + 5) for the
    // second.
    static double findConductanceAbove(int x) { return 1 / (0.5 / conductivityAt(x) + 1 / film); }

    // Uses the same conductance as the balance. As only the upper sides are cooled, both blocks
    // together give off the 4 * 3 = 12 W that come from below.
    double findHeatAbove(int block) const {
        double heat = 0;
        for (int x = wide * block; x < wide * (block + 1); ++x)
            heat += findConductanceAbove(x) * (at(x, high - 1) - outside) * deep;
        return heat;
    }
};

TEST_F(HeatBalances, TellWhatLeavesTwoBlocksWhoseJointEndsAtACooledWall) {
    struct Way {
        const char* name;
        bool isJoined;
        double coat;
    };
    // Blocks that share their nodes in a joint, blocks that the file doesn't join, and the latter
    // with a coat that resists between them.
    for (const Way& way : {Way{"joined", true, 0}, {"walls", false, 0}, {"walls with a coat", false, 0.5}}) {
        const SideBySide blocks(way.coat);
        Nodes zones = BlockGrid{.blocks = {2, 1, 1},
                                .cells = {SideBySide::wide, SideBySide::deep, SideBySide::high},
                                .pressure = [&](double x, double, double z) { return blocks.at(int(x), int(z)); },
                                .hasJoints = way.isJoined}
                          .makeZones();
        // Both zones come with sides of the same names. The upper ones are renamed so that each
        // can be asked for on its own.
        for (size_t i = 0; i < zones.size(); ++i)
            for (Node& part : zones[i].children)
                if (part.label == "FlowSolution_t") {
                    part.children[1].name = "Temperature";
                    const size_t count = std::get<Reals>(part.children[1].data).size();
                    part.children.push_back(array("ThermalConductivity", Reals(count, SideBySide::conductivities[i])));
                } else if (part.label == "ZoneBC_t")
                    std::ranges::find(part.children, "High Z", &Node::name)->name = i == 0 ? "Top One" : "Top Two";
        open({base("Base", 3, zones)});
        const std::array heats = {blocks.findHeatAbove(0), blocks.findHeatAbove(1)};
        // The slope is multiplied with the conductivity of the block from which it is seen.
        const auto findHeatOut = [](const char* place, size_t block) {
            return -findHeatInto(place) * SideBySide::conductivities[block];
        };
        EXPECT_NEAR(findHeatOut("Top One", 0) / heats[0], 1, 0.005) << way.name;
        EXPECT_NEAR(findHeatOut("Top Two", 1) / heats[1], 1, 0.005) << way.name;
        // The second block gets no heat but through the joint and loses it only above. So what
        // leaves its top is what passes the joint, with opposite signs from the two sides.
        if (way.isJoined) {
            EXPECT_NEAR(findHeatOut("Block 1 to Block 2", 0) / heats[1], 1, 0.005);
            EXPECT_NEAR(findHeatOut("Block 2 to Block 1", 1) / heats[1], -1, 0.005);
        }
    }
}

// Solids above and beside each other, in cells of 1 m^3: 1 W/m^2 comes from below into those in the middle of the
// lowest row, and a film cools all other sides along x and z.
struct Stack {
    static constexpr int columns = 3, deep = 2;
    static constexpr double film = 0.1, outside = 300; // W/m^2/K, K
    std::array<int, 2> cells;                          // of each block, along x and z
    // Row by row from below, three in each. Their number therefore has to be a multiple of
    // `columns`.
    std::vector<double> conductivities;                // of the blocks; 0 where there is none
    // By x and z, and only for cells that exist. `at` would throw for any other.
    std::map<std::pair<int, int>, double> temperatures{};

    Stack(std::array<int, 2> itsCells, std::vector<double> itsConductivities)
        : cells(itsCells), conductivities(std::move(itsConductivities)) {
        // All cells are put in first, because the balance looks up neighbours that it hasn't come
        // to yet.
        for (int x = 0; x < columns * cells[0]; ++x)
            for (int z = 0; z < int(conductivities.size()) / columns * cells[1]; ++z)
                if (blockAt(x, z) >= 0)
                    temperatures[{x, z}] = outside;
        for (double change = 1; change > 1e-10;) {
            change = 0;
            for (auto& [cell, temperature] : temperatures) {
                double heat = 0, conductance = 0;
                for (const auto& [x, z] : {std::pair(-1, 0), {1, 0}, {0, -1}, {0, 1}}) {
                    // Heat from a neighbour and heat from the film have the same form: what comes
                    // in at 0 K, less the conductance times the own temperature.
                    const auto [one, more] = findPassage(cell, {cell.first + x, cell.second + z});
                    heat += more - one * temperature;
                    conductance += one;
                }
                // Steps of 1.5 times the needed length converge sooner.
                temperature += heat / conductance * 1.5;
                change = std::max(change, std::abs(heat));
            }
        }
    }

    int blockAt(int x, int z) const {
        // With blocks of 3 x 4 cells, cell (4, 5) lies in block 1 + 3 * 1 = 4. Numbers below zero
        // would round towards block 0, so the check of x and z has to decide and not the block
        // alone.
        const int block = x / cells[0] + columns * (z / cells[1]);
        const bool isWithin = x >= 0 && x < columns * cells[0] && z >= 0 && block < int(conductivities.size());
        // The block is only looked up if it is within the list, since the conductivities are read
        // with it.
        return isWithin && conductivities[size_t(block)] > 0 ? block : -1;
    }
    // The conductance, and that times the temperature beyond.
    std::pair<double, double> findPassage(std::pair<int, int> cell, std::pair<int, int> next) const {
        const double own = 0.5 / conductivities[size_t(blockAt(cell.first, cell.second))];
        if (const int beyond = blockAt(next.first, next.second); beyond >= 0) {
            const double one = 1 / (own + 0.5 / conductivities[size_t(beyond)]);
            return {one, one * temperatures.at(next)};
        }
        // Below the lowest row there is no film. The middle column gets 1 W there without a
        // conductance, and the two others get nothing.
        if (next.second < 0)
            return {0, cell.first / cells[0] == 1 ? 1 : 0};
        return {1 / (own + 1 / film), outside / (own + 1 / film)};
    }
    // What enters the lowest row of cells of a block from below, over the whole depth. It comes
    // from the same passages that the balance has used.
    double findHeatUpInto(int block) const {
        double heat = 0;
        const int z = block / columns * cells[1];
        for (int x = block % columns * cells[0]; x < (block % columns + 1) * cells[0]; ++x) {
            const auto [one, more] = findPassage({x, z}, {x, z - 1});
            heat += (more - one * temperatures.at({x, z})) * deep;
        }
        return heat;
    }

    Nodes makeZones(const std::string& family, bool hasConductivity = true) const {
        BlockGrid grid{.blocks = {columns, 1, int(conductivities.size()) / columns},
                       .cells = {cells[0], deep, cells[1]},
                       .pressure = [&](double x, double, double z) {
                           return temperatures.at({int(x), int(z)});
                       }};
        // Missing blocks don't become zones, so the zones need a list of conductivities without
        // the gaps. The grid counts the missing ones from 1.
        std::vector<double> ofZones;
        for (size_t i = 0; i < conductivities.size(); ++i)
            if (conductivities[i] > 0)
                ofZones.push_back(conductivities[i]);
            else
                grid.missing.insert(int(i) + 1);
        Nodes zones = grid.makeZones();
        for (size_t i = 0; i < zones.size(); ++i) {
            for (Node& part : zones[i].children)
                if (part.label == "FlowSolution_t") {
                    part.children[1].name = "Temperature";
                    const size_t count = std::get<Reals>(part.children[1].data).size();
                    // Left out in one case, where the reader then has to treat the slopes
                    // themselves as the heat.
                    if (hasConductivity)
                        part.children.push_back(array("ThermalConductivity", Reals(count, ofZones[i])));
                }
            if (!family.empty())
                zones[i].children.push_back({"FamilyName", "FamilyName_t", family});
        }
        return zones;
    }
};

TEST_F(HeatBalances, TellWhatPassesFromSolidToSolid) {
    const struct {
        const char* name;
        Stack stack;
        const char* family;
        // Each pile has a block 4 in the middle of the second row. The grid counts from 1, so it
        // is called Block 5 there and stands on Block 2.
        bool hasConductivity;
    } cases[] = {{"a fin of the same metal", {{3, 4}, {5, 5, 5, 0, 5, 0}}, "Metal", true},
                 {"a fin, and no conductivity in the file", {{3, 4}, {5, 5, 5, 0, 5, 0}}, "Metal", false},
                 {"a layer of one cell", {{3, 1}, {5, 5, 5, 0.1, 1, 0.1, 0.1, 5, 0.1}}, "", true}};
    for (const auto& [name, stack, family, hasConductivity] : cases) {
        SCOPED_TRACE(name);
        open({base("Base", 3, stack.makeZones(family, hasConductivity))});
        const double heat = stack.findHeatUpInto(4);
        // The slopes are multiplied with the conductivity on their own side. Out of the lower
        // solid goes what comes into the upper one, so the first term has a minus and the second
        // hasn't.
        EXPECT_NEAR(-findHeatInto("Block 2 to Block 5") * stack.conductivities[1] / heat, 1, 0.005);
        EXPECT_NEAR(findHeatInto("Block 5 to Block 2") * stack.conductivities[4] / heat, 1, 0.005);
    }
}

TEST_F(HeatBalances, TellWhatLeavesBothSidesOfAFinThatIsASingleCellThick) {
    for (const char* family : {"Metal", ""}) {
        // Block 4 is missing, so the fin, Block 5, is the fourth zone.
        const Stack stack({1, 4}, {5, 5, 5, 0, 5, 0});
        Nodes zones = stack.makeZones(family);
        for (Node& part : zones[3].children)
            if (part.label == "ZoneBC_t") {
                for (Node& side : part.children)
                    if (side.name.ends_with("Y"))
                        side.data = "BCSymmetryPlane";
                // The nodes of one side: 3 along y and 5 along z for 2 x 4 cells. These two walls
                // stand in for the joints to neighbours that aren't there.
                for (const auto& [name, x] : {std::pair("Left", 1), {"Right", 2}})
                    part.children.push_back(
                        {name, "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{x, 1, 1, x, 3, 5}}}});
            } else if (part.label == "ZoneGridConnectivity_t")
                std::erase_if(part.children,
                              [](const Node& joint) { return std::get<std::string>(joint.data) != "Block 2"; });
        open({base("Base", 3, zones)});
        double heat = 0; // through each side
        // Half a cell of metal and the film lie in the way: 0.1 + 10 = 10.1 m^2 K/W. The stack is
        // symmetric, so both sides give off the same.
        for (int z = 4; z < 8; ++z)
            heat += (stack.temperatures.at({1, z}) - Stack::outside) / (0.5 / 5 + 1 / Stack::film) * Stack::deep;
        for (const char* side : {"Left", "Right"})
            EXPECT_NEAR(-findHeatInto(side) * 5 / heat, 1, 0.035) << family << side;
        // One cell across the fin can't tell how its heat is shared between its sides, so a
        // message has to come with the result.
        EXPECT_NE(allWarnings().find("a single cell"), std::string::npos);
    }
}

// A winding makes heat and conducts it far better along its wires, which run along Z. Oil cools their upper ends, and
// the metal beside it, which leads the rest away. Or that is another winding, whose wires run along X under the oil.
struct WindingInMetal {
    static constexpr int wide = 8, deep = 3, high = 8; // cells of 1 m^3 in each
    static constexpr double across = 1, along = 30, ofMetal = 10;
    static constexpr double film = 0.5, outside = 300; // W/m^2/K, K
    std::array<std::array<double, high>, size_t(2 * wide)> temperatures{};
    bool isBesideWinding;

    // With false the neighbour is metal that is cooled at its far end, with true another winding
    // that is cooled above. In both cases only the first block makes heat, 1 W in each cell.
    explicit WindingInMetal(bool isInWinding = false) : isBesideWinding(isInWinding) {
        for (double change = 1; change > 1e-9;) {
            change = 0;
            for (int x = 0; x < 2 * wide; ++x)
                for (int z = 0; z < high; ++z) {
                    double heat = x < wide ? 1 : 0, conductance = 0;
                    const auto add = [&](double one, double temperature) {
                        heat += one * (temperature - at(x, z));
                        conductance += one;
                    };
                    if (x > 0)
                        add(findConductance(x, x - 1), at(x - 1, z));
                    // The far end of the second block has a film only if it is metal. Otherwise it
                    // ends without any passage and is insulated.
                    if (x + 1 < 2 * wide)
                        add(findConductance(x, x + 1), at(x + 1, z));
                    else if (!isBesideWinding)
                        add(toOutside(ofMetal), outside);
                    if (z > 0)
                        add(findUpwards(x), at(x, z - 1));
                    if (z + 1 < high)
                        add(findUpwards(x), at(x, z + 1));
                    else if (x < wide || isBesideWinding)
                        add(toOutside(findUpwards(x)), outside);
                    at(x, z) += heat / conductance;
                    change = std::max(change, std::abs(heat));
                }
        }
    }
    double& at(int x, int z) { return temperatures[size_t(x)][size_t(z)]; }
    double at(int x, int z) const { return temperatures[size_t(x)][size_t(z)]; }
    // The wires of the first winding run upwards and conduct 30 W/m/K, those of the second run
    // along X and leave only 1 upwards.
    double findUpwards(int x) const { return x < wide ? along : isBesideWinding ? across : ofMetal; }
    double findConductance(int x, int next) const {
        // The resistance of half a cell along X, where the roles are swapped: 1 W/m/K in the first
        // winding, 30 in the second.
        const auto resistance = [&](int cell) {
            return 0.5 / (cell < wide ? across : isBesideWinding ? along : ofMetal);
        };
        return 1 / (resistance(x) + resistance(next));
    }
    // 1 / (0.5 / 30 + 2) is about 0.496 W/m^2/K for the ends of the wires: nearly all of the
    // resistance lies in the film.
    static double toOutside(double conductivity) { return 1 / (0.5 / conductivity + 1 / film); }

    double findHeatThroughEnds() const {
        double heat = 0;
        for (int x = 0; x < wide; ++x)
            heat += toOutside(along) * (at(x, high - 1) - outside) * deep;
        return heat;
    }
};

TEST_F(HeatBalances, TellWhatLeavesASolidThatConductsBetterInOneDirection) {
    const WindingInMetal solids;
    // 8 * 3 * 8 cells of 1 m^3 with 1 W each make 192 W. The same number is the count of cells in
    // a zone and is used as that below.
    const double throughEnds = solids.findHeatThroughEnds(),
                 made = WindingInMetal::wide * WindingInMetal::deep * WindingInMetal::high;
    // The solver has used a different conductivity across the wires, but a file with a single
    // number gives only one of them. The slopes have to be right nevertheless.
    for (const double inFile : {0., WindingInMetal::along, WindingInMetal::across}) { // the first: one for each axis
        SCOPED_TRACE(inFile);
        Nodes zones = BlockGrid{
            .blocks = {2, 1, 1},
            .cells = {WindingInMetal::wide, WindingInMetal::deep, WindingInMetal::high},
            .pressure = [&](double x, double, double z) {
                return solids.at(int(x), int(z));
            }}.makeZones();
        for (size_t i = 0; i < zones.size(); ++i)
            for (Node& part : zones[i].children)
                if (part.label == "FlowSolution_t") {
                    part.children[1].name = "Temperature";
                    const auto add = [&](const char* name, double ofWinding) {
                        part.children.push_back(
                            array(name, Reals(size_t(made), i == 0 ? ofWinding : WindingInMetal::ofMetal)));
                    };
                    // Either the one number or the three for the axes is written, not both.
                    if (inFile > 0) {
                        add("ThermalConductivity", inFile);
                        continue;
                    }
                    add("ThermalConductivityX", WindingInMetal::across);
                    add("ThermalConductivityY", WindingInMetal::across);
                    add("ThermalConductivityZ", WindingInMetal::along);
                } else if (part.label == "ZoneBC_t")
                    std::ranges::find(part.children, "High Z", &Node::name)->name = i == 0 ? "Ends" : "Top of Metal";
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // What doesn't leave through the ends has to go into the metal, as all other sides of the
        // winding are insulated. Each slope is multiplied with the conductivity along its own
        // axis, and all may be off by 1% of the 192 W.
        EXPECT_NEAR(-calculate("areaInt_z", "Ends", "Slope Z") * WindingInMetal::along, throughEnds, 0.01 * made);
        // Nothing cools the metal above, though it is as hot as the winding beside it.
        EXPECT_NEAR(-calculate("areaInt_z", "Top of Metal", "Slope Z") * WindingInMetal::ofMetal, 0, 0.01 * made);
        EXPECT_NEAR(-calculate("areaInt_x", "Block 1 to Block 2", "Slope X") * WindingInMetal::across,
                    made - throughEnds, 0.01 * made);
        EXPECT_NEAR(-calculate("areaInt_x", "Block 2 to Block 1", "Slope X") * WindingInMetal::ofMetal,
                    throughEnds - made, 0.01 * made);
    }
}

// They are one family, and the file has one conductivity for all.
TEST_F(HeatBalances, TellWhatLeavesWindingsWhoseWiresRunUnlikeWays) {
    const WindingInMetal solids(true);
    const double throughEnds = solids.findHeatThroughEnds(),
                 made = WindingInMetal::wide * WindingInMetal::deep * WindingInMetal::high;
    // The balance is linear, so scaling what the cells have above the outside scales all heat
    // alike. With 0.01 the differences are small and mustn't drown in a fixed limit.
    for (const double load : {1., 0.01}) {
        SCOPED_TRACE(load);
        Nodes zones = BlockGrid{
            .blocks = {2, 1, 1},
            .cells = {WindingInMetal::wide, WindingInMetal::deep, WindingInMetal::high},
            .pressure = [&](double x, double, double z) {
                return WindingInMetal::outside + load * (solids.at(int(x), int(z)) - WindingInMetal::outside);
            }}.makeZones();
        for (size_t i = 0; i < zones.size(); ++i) {
            for (Node& part : zones[i].children)
                if (part.label == "FlowSolution_t") {
                    part.children[1].name = "Temperature";
                    // The file claims 30 W/m/K for all axes of both windings, which holds along X
                    // only in the second one and along Z only in the first.
                    part.children.push_back(array("ThermalConductivity", Reals(size_t(made), WindingInMetal::along)));
                } else if (part.label == "ZoneBC_t")
                    std::ranges::find(part.children, "High Z", &Node::name)->name = i == 0 ? "Ends" : "Side";
            zones[i].children.push_back({"FamilyName", "FamilyName_t", "Windings"});
        }
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        EXPECT_NEAR(-calculate("areaInt_z", "Ends", "Slope Z") * WindingInMetal::along / load, throughEnds,
                    0.02 * made);
        // The second winding makes nothing and is closed at its far end. So all that passes the
        // joint leaves through its upper side, across its wires.
        EXPECT_NEAR(-calculate("areaInt_z", "Side", "Slope Z") * WindingInMetal::across / load, made - throughEnds,
                    0.02 * made);
        EXPECT_NEAR(-calculate("areaInt_x", "High X", "Slope X") * WindingInMetal::along / load, 0, 0.02 * made);
        EXPECT_EQ(allWarnings(), "");
    }
}

// As much heat leaves one solid as enters the other, unless the joint makes some, as by friction, or a solid conducts
// otherwise than the file tells. Then both sides know what they conduct.
TEST_F(HeatBalances, TellWhatLeavesAJointThatMakesHeat) {
    const struct {
        const char* name;
        std::array<double, 2> conductivities;
        Reals inCells;
        // Where a joint makes no heat, the slopes times the conductivities agree: -2 * 1 and -0.2
        // * 10 in the last case. With friction between plates of 1 and 10 W/m/K they don't: 2
        // W/m^2 go to one side and 10 to the other, so 12 are made.
        double before, behind;   // the slopes at the joint
        bool isDoubtful = false; // then the cells on one side contradict it
        bool isInstant = false;  // of a run: then they may just have begun to cool down or warm up
    } cases[] = {
        {"friction", {1, 10}, {301, 303, 305, 307, 307.5, 306.5, 305.5, 304.5}, 2, -1},
        {"friction between like plates", {1, 1}, {301, 303, 305, 307, 307, 305, 303, 301}, 2, -2},
        {"weak friction", {1, 10}, {301, 303, 305, 307, 308.105, 308.315, 308.525, 308.735}, 2, 0.21},
        {"a lining that has just begun to warm up", {100, 1}, {301, 303, 305, 307, 304, 300.8, 300.1, 300}, 2, -8.303},
        {"a plate that warms up and has just reached the next one",
         {100, 1},
         {303, 301, 300.3, 300.2, 300, 300, 300, 300},
         -0.00396,
         -0.396,
         true},
        {"conductivities along the plates", {20, 1}, {301, 303, 305, 307, 308.5, 309.5, 310.5, 311.5}, 2, 1},
        {"none", {1, 10}, {300.5, 301.5, 302.5, 303.5, 304.05, 304.15, 304.25, 304.35}, 1, 0.1},
        {"made in the last cells of a good conductor before a poor one",
         {100, 1},
         {300, 300.02, 300.04, 300.06, 299.8075, 299.3075, 298.8075, 298.3075},
         -0.005,
         -0.5,
         true},
        {"none below a heater whose last cells are balanced less exactly",
         {100, 1},
         {300, 302.96, 304.92, 305.88, 305.375, 304.375, 303.375, 302.375},
         -0.01,
         -1},
        {"one that warms up the last cells alone",
         {100, 1},
         {310.15, 310.1, 310.05, 310, 307.475, 307.375, 307.37, 307.37},
         -0.05,
         -5,
         false,
         true},
        {"made in the last cells before it",
         {1, 10},
         {300.5, 301.5, 302.5, 303.5, 302.4, 302.2, 302, 301.8},
         -2,
         -0.2,
         true}};
    for (const auto& [name, conductivities, inCells, before, behind, isDoubtful, isInstant] : cases) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{
            .blocks = {2, 1, 1}, .cells = {4, 3, 3}, .pressure = [&](double x, double, double) {
                return inCells[size_t(x)];
            }}.makeZones();
        for (size_t i = 0; i < zones.size(); ++i)
            for (Node& part : zones[i].children)
                if (part.label == "FlowSolution_t") {
                    part.children[1].name = "Temperature";
                    // 4 * 3 * 3 = 36 cells in each block.
                    part.children.push_back(array("ThermalConductivity", Reals(36, conductivities[i])));
                }
        if (isInstant)
            zones.push_back({"Times", "BaseIterativeData_t", Ints{1}, {array("TimeValues", Reals{0.5})}});
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        for (const char* extreme : {"minVal", "maxVal"}) {
            // The joint is read from both sides, and each side has to keep its own slope. Taking a
            // mean of both would fail in nearly all cases.
            EXPECT_NEAR(calculate(extreme, "Block 1 to Block 2", "Slope X"), before, 0.003);
            EXPECT_NEAR(calculate(extreme, "Block 2 to Block 1", "Slope X"), behind, 0.003);
        }
        // The message has to come just where the cells don't fit the slope that the joint shows,
        // and not for friction alone.
        EXPECT_EQ(allWarnings().find("no balance of heat") != std::string::npos, isDoubtful) << allWarnings();
    }
}

// The same where the other solid conducts a tenth across the joint, and the faces of prisms lie aslant to it.
TEST_F(HeatBalances, TellWhatLeavesAJointThatMakesHeatInPrismsThatConductByDirection) {
    constexpr std::array slopes = {2., -1.};
    // Both formulas give 308 K at the joint, so only the slope changes there.
    Nodes zones = BlockGrid{.blocks = {2, 1, 1},
                            .cells = {4, 3, 3},
                            .pressure = [](double x, double, double) { return x < 4 ? 300 + 2 * x : 312 - x; },
                            .isUnstructured = true}
                      .makeZones();
    for (size_t i = 0; i < zones.size(); ++i) {
        // The cells have to be cut first. The loop below then corrects two values for each former
        // hexahedron.
        cutIntoPrisms(zones[i], prismsAlongZ);
        for (Node& part : zones[i].children)
            if (part.label == "FlowSolution_t") {
                part.children[1].name = "Temperature";
                Reals& values = std::get<Reals>(part.children[1].data);
                const size_t cells = values.size();
                // A prism has its middle a sixth of a cell to the side, to the right for the even
                // ones. With a slope of 2 the values become 1/3 K higher and lower than in the
                // hexahedron, and the field stays linear.
                for (size_t cell = 0; cell < cells; ++cell) // their middles lie beside those of the hexahedra
                    values[cell] += slopes[i] * (cell % 2 == 0 ? 1 : -1) / 6;
                for (const char* axis : {"X", "Y", "Z"})
                    part.children.push_back(array("ThermalConductivity" + std::string(axis),
                                                  Reals(cells, i == 1 && *axis == 'X' ? 1 : 10)));
            }
    }
    open({base("Base", 3, zones)});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    for (const char* extreme : {"minVal", "maxVal"}) {
        EXPECT_NEAR(calculate(extreme, "Block 1 to Block 2", "Slope X"), slopes[0], 0.01);
        EXPECT_NEAR(calculate(extreme, "Block 2 to Block 1", "Slope X"), slopes[1], 0.01);
    }
    EXPECT_EQ(allWarnings().find("no balance of heat"), std::string::npos) << allWarnings();
}

// A plate, a pad of one or two cells and a third solid, each of a family, in cells of 1 m.
struct PadBetween {
    static constexpr int thick = 4; // cells of the other solids
    std::array<double, 3> conductivities, slopes;
    double jump = 0; // of the temperature behind the pad

    // Straight lines that follow on each other, with the jump added behind the pad. For the slopes
    // 1, 2 and -1 and a pad of one cell, x = 4.5 gives 300 + 4 + 1 = 305 K and x = 5.5 gives 300 +
    // 4 + 2 - 0.5 = 305.5 K.
    double findTemperature(double x, int cellsOfPad) const {
        const double front = thick, behind = thick + cellsOfPad;
        return 300 + slopes[0] * std::min(x, front) + slopes[1] * std::clamp(x - front, 0., behind - front) +
               (x > behind ? jump + slopes[2] * (x - behind) : 0);
    }
    Nodes makeZones(int cellsOfPad, bool hasPlate = true) const {
        // All blocks of the grid have the same size, that of the pad. So the solids beside it are
        // made of several: four of one cell or two of two cells.
        const int around = thick / cellsOfPad; // blocks
        const BlockGrid grid{.blocks = {2 * around + 1, 1, 1},
                             .cells = {cellsOfPad, 3, 3},
                             .pressure = [&](double x, double, double) { return findTemperature(x, cellsOfPad); }};
        Nodes zones = grid.makeZones();
        for (int i = 0; i <= 2 * around; ++i) {
            const size_t solid = i < around ? 0 : i == around ? 1 : 2;
            makeSolid(zones[size_t(i)], conductivities[solid]);
            // The family joins the blocks of each solid again.
            zones[size_t(i)].children.push_back({"FamilyName", "FamilyName_t", "Solid " + std::to_string(solid)});
        }
        // Without the plate the other zones keep their names, so the pad is still Block 5 if it is
        // one cell thick.
        if (!hasPlate)
            zones.erase(zones.begin(), zones.begin() + around);
        return zones;
    }
};

// Thin layers don't tell what heat they make, and the solids beside them may tell it wrong.
TEST_F(HeatBalances, TellWhatPassesThinLayers) {
    const struct {
        const char* name;
        // The heat in the pad is 1 * 2 = 2 W/m^2 in all cases. In the first one the neighbours
        // agree: 2 * 1 and 4 * 0.5. The battery and the board have slopes that fit their true
        // conductivity, not the one in the file.
        PadBetween solids;
    } cases[] = {{"nothing else", {{2, 1, 4}, {1, 2, 0.5}}},
                 {"a battery that conducts 20 W/m/K along this axis", {{2, 1, 1}, {1, 2, 0.1}}},
                 {"a board that conducts 0.5 W/m/K through it", {{2, 1, 18}, {1, 2, 4}}},
                 {"friction", {{2, 1, 10}, {1, 2, -1}}},
                 {"a coat", {{2, 1, 4}, {1, 2, 0.5}, 3}}};
    for (const auto& [name, solids] : cases)
        for (const int cellsOfPad : {1, 2}) {
            SCOPED_TRACE(name + std::string(", cells: ") + std::to_string(cellsOfPad));
            open({base("Base", 3, solids.makeZones(cellsOfPad))});
            run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
            // With one cell the pad is Block 5, with two it is Block 3.
            const int pad = PadBetween::thick / cellsOfPad + 1;
            // The slope on one side of a joint, as its least and its greatest value. All three
            // solids have to keep their own on both joints of the pad.
            const auto expectSlope = [](int block, int beyond, double slope) {
                const std::string joint = "Block " + std::to_string(block) + " to Block " + std::to_string(beyond);
                for (const char* extreme : {"minVal", "maxVal"})
                    EXPECT_NEAR(calculate(extreme, joint.c_str(), "Slope X"), slope, 0.01) << joint;
            };
            expectSlope(pad - 1, pad, solids.slopes[0]);
            expectSlope(pad, pad - 1, solids.slopes[1]);
            expectSlope(pad, pad + 1, solids.slopes[1]);
            expectSlope(pad + 1, pad, solids.slopes[2]);
            // Inside the pad, too, nothing of the slopes beside it may come in.
            const std::string inside = "Block " + std::to_string(pad);
            for (const char* extreme : {"minVal", "maxVal"})
                EXPECT_NEAR(calculate(extreme, inside.c_str(), "Slope X"), solids.slopes[1], 0.01) << inside;
            EXPECT_EQ(allWarnings().find("contradict"), std::string::npos) << allWarnings();
        }
}

// A board lies in a frame, each two cells thick, and both are cooled from above and below: all cells at their joint
// have a free side, too.
TEST_F(HeatBalances, TellWhatPassesThinSolidsSideBySide) {
    constexpr int wide = 4;
    const struct {
        const char* name;
        std::array<double, 2> conductivities;
        double film, coat = 0; // W/m^2/K, and m^2 K/W in the joint
    } cases[] = {{"plastic", {1, 0.2}, 0.1},
                 {"metal", {1, 15}, 0.5},
                 {"a good conductor in a poor one", {20, 1}, 2},
                 {"a thick coat", {1, 15}, 0.1, 4}};
    for (const auto& [name, conductivities, film, coat] : cases) {
        SCOPED_TRACE(name);
        Reals inCells = {301}; // from the end of the board
        double passing = 0, atJoint = 0;
        // Goes from the insulated end towards the joint and adds up what the cells passed so far
        // lose through their free side. All of that has to come from the next cell, so it gives
        // the step to its temperature. With plastic the first cell loses 1 / 10.5 = 0.095 W/m^2,
        // and the second one is 0.095 K warmer.
        for (int i = 0; i + 1 < 2 * wide; ++i) {
            const double own = conductivities[size_t(i / wide)], next = conductivities[size_t((i + 1) / wide)];
            passing += (inCells.back() - 300) / (1 / film + 0.5 / own);
            // The heat at the joint is kept before the loop goes on into the second solid. Both
            // sides have to show it, each with its own conductivity, and only there the coat adds
            // to the step.
            const bool isLast = i + 1 == wide;
            atJoint = isLast ? passing : atJoint;
            inCells.push_back(inCells.back() + passing * (0.5 / own + 0.5 / next + (isLast ? coat : 0)));
        }
        Nodes zones = BlockGrid{
            .blocks = {2, 1, 1}, .cells = {wide, 3, 2}, .pressure = [&](double x, double, double) {
                return inCells[size_t(x)];
            }}.makeZones();
        for (size_t i = 0; i < zones.size(); ++i)
            makeSolid(zones[i], conductivities[i]);
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        EXPECT_NEAR(calculate("areaAve", "Block 1 to Block 2", "Slope X") * conductivities[0] / atJoint, 1, 0.02);
        EXPECT_NEAR(calculate("areaAve", "Block 2 to Block 1", "Slope X") * conductivities[1] / atJoint, 1, 0.02);
        EXPECT_EQ(allWarnings(), "");
    }
}

// A chip of two cells heats the middle of a board, which a single layer of cells covers. That spreads the heat sideways
// if it conducts well. Cells of 1 m^3, all sides but those along Y are cooled.
struct ChipOnLayer {
    static constexpr int wide = 4, deep = 3, board = 3, high = board + 3; // the first of one block
    static constexpr double film = 0.05, made = 1;                        // W/m^2/K, W/m^3
    static constexpr std::array<const char*, 3> names = {"Board", "Layer", "Chip"};
    // Of the board, the layer and the chip, in the order of `solidAt`.
    std::array<double, 3> conductivities;
    double coat = 0; // below the chip, in m^2 K/W
    // Measured from the outside, so the air is 0 and the cells that don't exist hold 0 as well.
    std::array<std::array<double, high>, size_t(3 * wide)> temperatures{};

    ChipOnLayer(double ofLayer, double ofChip, double coat) : conductivities{1, ofLayer, ofChip}, coat(coat) {
        constexpr double relaxation = 1.9;
        for (double change = 1; change > 1e-7;) {
            change = 0;
            for (int x = 0; x < 3 * wide; ++x)
                for (int z = 0; z < high; ++z) {
                    if (!has(x, z))
                        continue;
                    // Only the chip above the layer makes heat, 1 W in each of its cells.
                    double heat = z > board ? made : 0, conductance = 0;
                    for (const auto& [nextX, nextZ] : {std::pair(x - 1, z), {x + 1, z}, {x, z - 1}, {x, z + 1}}) {
                        const double one = findConductance({x, z}, {nextX, nextZ});
                        // Beyond a free side the temperature is 0. A neighbour and the film are
                        // thus treated alike.
                        heat += one * ((has(nextX, nextZ) ? at(nextX, nextZ) : 0) - at(x, z));
                        conductance += one;
                    }
                    temperatures[size_t(x)][size_t(z)] += relaxation * heat / conductance;
                    change = std::max(change, std::abs(heat));
                }
        }
    }
    // The lowest three rows are the board, the fourth is the layer, and the two above are the
    // chip.
    static int solidAt(int z) { return z < board ? 0 : z == board ? 1 : 2; }
    // Board and layer are three blocks wide, the chip only covers the middle one.
    static bool has(int x, int z) {
        return z >= 0 && (z <= board ? x >= 0 && x < 3 * wide : z < high && x / wide == 1);
    }
    double at(int x, int z) const { return temperatures[size_t(x)][size_t(z)]; } // above that outside
    double findConductance(std::pair<int, int> cell, std::pair<int, int> next) const {
        const auto [x, z] = next;
        const double own = 0.5 / conductivities[size_t(solidAt(cell.second))];
        if (!has(x, z))
            return 1 / (own + 1 / film);
        // The coat lies between the layer and the chip: the upper one of the two cells is the
        // chip's first, and they differ in height. Neighbours side by side don't meet it.
        const bool isCoated = std::max(cell.second, z) == board + 1 && cell.second != z;
        return 1 / (own + (isCoated ? coat : 0) + 0.5 / conductivities[size_t(solidAt(z))]);
    }
    // Seen from the layer: what comes down from the chip's lowest cells, through the coat if there
    // is one.
    double findHeatBelowChip() const {
        double heat = 0;
        for (int x = wide; x < 2 * wide; ++x)
            heat += findConductance({x, board}, {x, board + 1}) * (at(x, board + 1) - at(x, board)) * deep;
        return heat;
    }
    Nodes makeZones() const {
        // The blocks are a single cell high and numbered from 1, three in a row. Rows five and six
        // keep only their middle ones, 14 and 17, which are the chip.
        Nodes zones =
            BlockGrid{.blocks = {3, 1, high},
                      .cells = {wide, deep, 1},
                      .pressure = [&](double x, double,
                                      double z) { return 300 + (has(int(x), int(z)) ? at(int(x), int(z)) : 0); },
                      .missing = {13, 15, 16, 18}}
                .makeZones();
        for (Node& zone : zones) {
            // The number in the name gives the row: Block 14 has (14 - 1) / 3 = 4 and so belongs
            // to the chip. The index of the zone wouldn't do, as missing blocks shift it.
            const auto solid = size_t(solidAt((std::stoi(zone.name.substr(6)) - 1) / 3));
            makeSolid(zone, conductivities[solid]);
            zone.children.push_back({"FamilyName", "FamilyName_t", names[solid]});
        }
        return zones;
    }
};

TEST_F(HeatBalances, TellWhatLeavesAChipOnALayerThatSpreadsItsHeat) {
    const struct {
        const char* name;
        double ofLayer, ofChip, coat = 0;
    } cases[] = {{"copper", 4000, 10},
                 {"solder", 5, 1},
                 {"solder under a coat", 20, 10, 0.3},
                 {"copper under a coat", 400, 1, 2}};
    for (const auto& [name, ofLayer, ofChip, coat] : cases) {
        SCOPED_TRACE(name);
        const ChipOnLayer solids(ofLayer, ofChip, coat);
        open({base("Base", 3, solids.makeZones())});
        // 2 * 4 * 3 = 24 cells of 1 W. What doesn't go down has to leave through the chip's free
        // sides.
        const double below = solids.findHeatBelowChip(),
                     all = ChipOnLayer::made * 2 * ChipOnLayer::wide * ChipOnLayer::deep;
        double intoAir = 0;
        // The sides of the chip that face missing blocks and its top. Each value counts heat
        // coming in and is therefore taken off.
        for (const char* side :
             {"Block 14 to Block 13", "Block 14 to Block 15", "Block 17 to Block 16", "Block 17 to Block 18", "High Z"})
            intoAir -= findHeatInto(side) * ofChip;
        EXPECT_NEAR(intoAir / (all - below), 1, 0.03);
        // Both sides of the joint below the chip have to tell the same heat, also with a coat
        // between them and with very unequal conductivities.
        EXPECT_NEAR(-findHeatInto("Block 14 to Block 11") * ofChip / below, 1, 0.01);
        EXPECT_NEAR(findHeatInto("Block 11 to Block 14") * ofLayer / below, 1, 0.01);
    }
}

// A pad that is a single cell thick ends within a mold, and heat passes it from below, too.
TEST_F(HeatBalances, TellWhatPassesTheEndOfAPad) {
    constexpr int pad = 4, wide = 4;
    // The bends of x^2 and -z^2 cancel each other, so no cell makes or takes heat, though it flows
    // along both axes.
    Nodes zones = BlockGrid{
        .blocks = {2, 1, 5}, .cells = {wide, 3, 1}, .pressure = [](double x, double, double z) {
            return 300 + x * x - z * z;
        }}.makeZones();
    for (int i = 0; i < std::ssize(zones); ++i) {
        // Two blocks in a row, so index 4 is Block 5, the first one in the third layer. Block 6
        // beside it belongs to the mold.
        makeSolid(zones[size_t(i)], 1);
        zones[size_t(i)].children.push_back({"FamilyName", "FamilyName_t", i == pad ? "Pad" : "Mold"});
    }
    open({base("Base", 3, zones)});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    // The joint lies at x = 4, where the slope of x^2 is 8.
    for (const char* joint : {"Block 5 to Block 6", "Block 6 to Block 5"})
        EXPECT_NEAR(calculate("areaAve", joint, "Slope X"), 2 * wide, 0.01) << joint;
}

// Solids of one material, which only their families tell apart, lie behind each other. A layer that is a single cell
// thick passes on what comes in from beside and behind it, however unevenly: through its free side as a coat does, or
// through its rim where it lies between the others.
TEST_F(HeatBalances, TellWhatLeavesALayerOfSingleCells) {
    constexpr int wide = 4, blocks = 5, deep = 3;
    const struct {
        const char* side;
        int layer;
        // In the second field the differences between cells add 4 for the terms of fourth order
        // and -4 for -2 x^2, which leaves nothing to be made.
        double (*findTemperature)(double x, double y, double z); // balanced in each cell of 1 m^3
        // At the end x = 5 the first field has a slope of 10, which is 40 over four cells. For the
        // rim, in the layer with x = 2.5, the difference across y = 4 is -6 * 6.25 * 8 + 260 =
        // -40.
        double slopes;                                           // outwards, of all cells along x or y
    } cases[] = {
        {"High X", blocks, [](double x, double y, double) { return 900 + x * x - y * y; }, 2 * blocks * wide},
        {"Rim", 3,
         [](double x, double y, double) { return 900 + x * x * x * x - 6 * x * x * y * y + y * y * y * y - 2 * x * x; },
         -40}};
    for (const auto& [side, layer, findTemperature, slopes] : cases) {
        Nodes zones =
            BlockGrid{.blocks = {blocks, 1, 1}, .cells = {1, wide, deep}, .pressure = findTemperature}.makeZones();
        for (int i = 1; i <= blocks; ++i) {
            Node& zone = zones[size_t(i) - 1];
            makeSolid(zone, 1);
            zone.children.push_back({"FamilyName", "FamilyName_t", i == layer ? "Layer" : i < layer ? "Low" : "High"});
            for (Node& part : zone.children)
                for (Node& wall : part.children)
                    if (i == layer && wall.name == "High Y")
                        wall.name = "Rim";
        }
        open({base("Base", 3, zones)});
        EXPECT_NEAR(findHeatInto(side) / slopes / deep, 1, 0.01) << side;
    }
}

// The same for a good conductor of prisms between two plates, whose cells tell little of what flows from one to the
// next.
TEST_F(HeatBalances, TellWhatLeavesTheRimOfALayerOfPrisms) {
    constexpr int wide = 4, layers = 5, middle = 2;
    constexpr double conductivity = 50;
    // Beside each other the cells have a bend of -4 from the squares, and the terms of fourth
    // order add a wave to it that changes from cell to cell.
    const auto findBeside = [](double x, double y) { // a wave over the bend by which as much leaves each cell
        const double a = x - 0.5 * wide, b = y - 0.5 * wide;
        return -a * a - b * b + std::pow(a, 4) - 6 * a * a * b * b + std::pow(b, 4);
    };
    const auto conductivityOf = [](int layer) { return layer == middle ? conductivity : 1; };
    Reals along = {900};
    // Along the pile the heat has to grow by 4 times the conductivity in each layer, which makes
    // up for the bend beside. The step to the next layer crosses half of this one and half of the
    // next.
    for (double i = 0, heat = 300; i + 1 < layers; ++i) { // as much more leaves each layer above as comes in beside it
        const double own = conductivityOf(int(i));
        heat += 4 * own;
        along.push_back(along.back() + heat * (0.5 / own + 0.5 / conductivityOf(int(i) + 1)));
    }
    Nodes zones = BlockGrid{.blocks = {1, 1, layers},
                            .cells = {wide, wide, 1},
                            .pressure = [&](double, double, double z) { return along[size_t(z)]; },
                            .isUnstructured = true}
                      .makeZones();
    for (int i = 0; i < layers; ++i) {
        Node& zone = zones[size_t(i)];
        // Cut before the conductivity is added, whose length is taken from the values. The values
        // are then raised in pairs for the two prisms of a square.
        cutIntoPrisms(zone, prismsAlongZ);
        makeSolid(zone, conductivityOf(i));
        zone.children.push_back({"FamilyName", "FamilyName_t", i == middle ? "Layer" : i < middle ? "Low" : "High"});
        for (Node& part : zone.children) {
            if (part.label == "FlowSolution_t")
                for (int cell = 0; cell < 2 * wide * wide; ++cell) {
                    const int square = cell / 2;
                    // The middle of an even prism lies a sixth to the right and a sixth down from
                    // that of the square, that of an odd one the other way.
                    const double aside = (cell % 2 == 0 ? 1 : -1) / 6.;
                    std::get<Reals>(part.children[1].data)[size_t(cell)] +=
                        findBeside(square % wide + 0.5 + aside, square / wide + 0.5 - aside);
                }
            // Only sides of the conditions are renamed and only in the middle layer, so the four
            // names below mean its rim alone.
            for (Node& wall : part.children)
                if (wall.label == "BC_t" && i == middle)
                    wall.name = "Rim " + wall.name;
        }
    }
    open({base("Base", 3, zones)});
    double intoRim = 0;
    for (const char* side : {"Rim Low X", "Rim High X", "Rim Low Y", "Rim High Y"})
        intoRim += findHeatInto(side);
    // Each of the 16 squares has a bend of -4, which has to go through the rim: -64 for a layer 1
    // m thick. The slopes aren't multiplied with the conductivity, so it doesn't appear here.
    EXPECT_NEAR(intoRim / (-4 * wide * wide), 1, 0.03);
}

// A plate and its coat warm up from outside. What the coat takes for that comes in through its free side, too.
TEST_F(HeatBalances, TellWhatACoatOfSingleCellsTakesToWarmUp) {
    constexpr int blocks = 5, wide = 3, steps = 3, shown = 2;
    // With 2 steps shown, each cell takes 2e6 / 1e7 / 2 = 0.1 times its temperature as a bend.
    constexpr double capacity = 2e6, step = 1e7;                // J/m^3/K, s
    const auto findTemperature = [](double x, double, double) { // at the first step; balanced at the one shown
        double before = 100, own = 100;
        // Each value follows from the two before it: 100, 110, 131, 165.1, 215.71 and so on,
        // beginning with two equal ones at the closed side. The bend at 110 is 131 - 220 + 100 =
        // 11, a tenth of it.
        for (int i = 0; i < int(x); ++i)
            before = std::exchange(own, (2 + capacity / step / shown) * own - before);
        return own;
    };
    Nodes zones =
        BlockGrid{.blocks = {blocks, 1, 1}, .cells = {1, wide, wide}, .pressure = findTemperature, .steps = steps}
            .makeZones();
    for (Node& zone : zones) {
        makeSolid(zone, 1);
        for (Node& part : zone.children)
            if (part.label == "FlowSolution_t") {
                part.children.push_back(array("Density", Reals(wide * wide, 4000)));
                // Density times heat capacity gives back the 2e6 J/m^3/K, here as 4000 kg/m^3 and
                // 500 J/kg/K.
                part.children.push_back(array("SpecificHeatPressure", Reals(wide * wide, capacity / 4000)));
            }
        zone.children.push_back({"FamilyName", "FamilyName_t", &zone == &zones.back() ? "Coat" : "Plate"});
    }
    // Inserted last, because the loop above treats all entries as zones and the last one as the
    // coat.
    zones.insert(zones.begin(),
                 {"Times", "BaseIterativeData_t", Ints{steps}, {array("TimeValues", Reals{step, 2 * step, 3 * step})}});
    open({base("Base", 3, zones)});
    run("> load timestep=" + std::to_string(shown) + "\n");
    // One more step of the series gives the cell that would follow on the coat, 287.89 K. The
    // difference to the coat's 215.71, times 2 for the second timestep, is the slope through its
    // free side, about 144.4.
    const double slope = shown * (findTemperature(blocks, 0, 0) - findTemperature(blocks - 1, 0, 0));
    EXPECT_NEAR(findHeatInto("High X") / wide / wide / slope, 1, 0.01);
}

// Solids above each other, each some cells of 1 m^3 high. Heat that they make leaves through the lowest side, but for
// what is told.
struct Pile {
    // What is made below a solid lies between it and the coat: the coat passes this heat, too.
    struct Solid {
        int cells;
        double conductivity;
        double made = 0; // W/m^3
        double coat = 0; // below it, in m^2 K/W
        double rub = 0;  // W/m^2, made below it
    };
    std::vector<Solid> solids;
    bool areSplit = false;
    double above = 0; // W/m^2, that leave through the highest side
    bool isOneBody = false;
    int wide = 3;
    const char* told = nullptr; // what a message says

    // Of a row of cells, from below.
    Reals findTemperatures() const {
        // The walk starts at the lowest side, where all heat passes that is made anywhere, less
        // what leaves above. A negative `above` brings heat in.
        double passing = -above; // W/m^2
        for (const Solid& solid : solids)
            passing += solid.made * solid.cells + solid.rub;
        Reals temperatures;
        double temperature = 300; // at the lower side of the next cell, as that below it tells it
        for (const auto& [cells, conductivity, made, coat, rub] : solids) {
            // The coat comes first, with the heat of the friction still in it. Only then is that
            // taken off.
            temperature += passing * coat;
            passing -= rub;
            for (int i = 0; i < cells; ++i) {
                // The cell's middle lies half its height above its lower side. The heat passes
                // there before the cell's own is taken off, and the upper half has only what comes
                // from above. A chip cell with 2 W/m^2 below it and 1.2 W/m/K lies 0.833 K above
                // its lower side, and its upper side 0.417 K above that.
                temperatures.push_back(temperature + passing * 0.5 / conductivity);
                passing -= made;
                temperature = temperatures.back() + passing * 0.5 / conductivity;
            }
        }
        return temperatures;
    }
    Nodes makeZones() const {
        const Reals temperatures = findTemperatures();
        const int high = int(temperatures.size()), ofLayer = (wide + 1) * (wide + 1);
        Nodes zones;
        // `first` has to be counted on with the old index, so it stands before the increment.
        for (int i = 0, first = 0; i < std::ssize(solids); first += solids[size_t(i)].cells, ++i) {
            const int last = first + solids[size_t(i)].cells;
            Longs cells;
            Reals inCells;
            for (int z = first; z < last; ++z)
                for (int cell = 0; cell < wide * wide; ++cell) {
                    inCells.push_back(temperatures[size_t(z)]);
                    // The corners in a circle within a layer of (wide + 1)^2 nodes, then the same
                    // ones a layer higher.
                    for (const int up : {0, 1})
                        for (const int corner : {0, 1, wide + 2, wide + 1})
                            cells.push_back(1 + cell % wide + cell / wide * (wide + 1) + corner + ofLayer * (z + up));
                }
            // All nodes at a height, by their numbers over the whole pile. With 3 cells in a row a
            // layer has 16 of them, so height 2 has 33 to 48.
            const auto nodesAt = [&](int z) {
                Ints nodes(size_t(ofLayer), 0);
                std::iota(nodes.begin(), nodes.end(), 1 + ofLayer * z);
                return nodes;
            };
            Node joints = {"Joints", "ZoneGridConnectivity_t"}, walls = {"Walls", "ZoneBC_t"};
            // Below the lowest and above the highest solid there is no other one, so the side
            // becomes a wall there and a joint elsewhere. The condition names all nodes of the
            // layer in both cases.
            for (const auto& [other, z] : {std::pair(i - 1, first), {i + 1, last}}) {
                const std::string name = "Solid " + std::to_string(other);
                if (other >= 0 && other < std::ssize(solids))
                    joints.children.push_back({"to " + name,
                                               "GridConnectivity_t",
                                               name,
                                               {{"PointList", "IndexArray_t", nodesAt(z)},
                                                {"PointListDonor", "IndexArray_t", nodesAt(z)},
                                                {"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"}}});
                else
                    walls.children.push_back(
                        {other < 0 ? "Below" : "Above", "BC_t", "BCWall", {{"PointList", "IndexArray_t", nodesAt(z)}}});
            }
            const int count = int(inCells.size());
            // Each zone holds the nodes of the whole pile. That keeps the numbers the same on both
            // sides of a joint.
            zones.push_back(with(zone("Solid " + std::to_string(i), {ofLayer * (high + 1), count, 0},
                                      lattice(wide + 1, wide + 1, high + 1)),
                                 {section("Cells", hexa8, {1, count}, {connectivity(cells)}), joints, walls,
                                  solution("Values", {location("CellCenter"), array("Temperature", inCells),
                                                      array("ThermalConductivity",
                                                            Reals(size_t(count), solids[size_t(i)].conductivity))})}));
            if (areSplit)
                cutIntoPrisms(zones.back(), prismsAlongZ);
            // One family for all solids lets them count as one body.
            if (isOneBody)
                zones.back().children.push_back({"FamilyName", "FamilyName_t", "Metal"});
        }
        return zones;
    }
};

// A plate of two cells that takes in 3 W/m^2 on one side: 1 W/m^2 leaves on the other, and the rest warms it up.
TEST_F(HeatBalances, TellWhatAThinPlateTakesToWarmUp) {
    // 0.5 K in each step of 1e6 s take 2e6 * 0.5 / 1e6 = 1 W/m^3. Two cells store 2 W/m^2, and 2
    // W/m^2 pass between their middles: so 3 come in and 1 leaves.
    constexpr double capacity = 2e6, step = 1e6; // J/m^3/K, s
    const struct {
        const char* name;
        std::array<double, 3> rises; // at each timestep, in K
        // Without it the rise can't be turned into heat. The result is then the mean on both
        // sides, and a message has to name the plate.
        bool isCapacityKnown;
        double in, out;
        bool isNamed;
    } cases[] = {{"with its heat capacity", {0, 0.5, 1}, true, 3, 1, false},
                 {"steady", {0, 0, 0}, false, 2, 2, false},
                 {"without it", {0, 0.5, 1}, false, 2, 2, true},
                 {"from the last timestep but one on", {0, 0, 0.5}, true, 2, 2, true}};
    for (const auto& [name, rises, isCapacityKnown, in, out, isNamed] : cases) {
        SCOPED_TRACE(name);
        Nodes parts = {conditions(
            {condition("In", "Vertex", {1, 1, 1, 1, 4, 4}), condition("Out", "Vertex", {3, 1, 1, 3, 4, 4})})};
        for (size_t i = 0; i < rises.size(); ++i) {
            Reals temperatures;
            // Cells run along x first, so each even one lies on the side where heat comes in and
            // is 2 K warmer.
            for (int cell = 0; cell < 18; ++cell)
                temperatures.push_back(302 - 2 * (cell % 2) + rises[i]);
            Nodes fields = {location("CellCenter"), array("Temperature", temperatures),
                            array("ThermalConductivity", Reals(18, 1))};
            if (isCapacityKnown) {
                fields.push_back(array("Density", Reals(18, 4000)));
                fields.push_back(array("SpecificHeatPressure", Reals(18, capacity / 4000)));
            }
            parts.push_back(solution("Step" + std::to_string(i), fields));
        }
        open({base("Base", 3,
                   {{"Times", "BaseIterativeData_t", Ints{3}, {array("TimeValues", Reals{step, 2 * step, 3 * step})}},
                    with(zone("Plate", {3, 4, 4, 2, 3, 3, 0, 0, 0}, lattice(3, 4, 4)), parts)})});
        EXPECT_NEAR(findHeatInto("In") / 9, in, 0.01);
        EXPECT_NEAR(findHeatInto("Out") / 9, -out, 0.01);
        EXPECT_EQ(allWarnings().find("too thin to tell") != std::string::npos, isNamed) << allWarnings();
    }
}

// At the first timestep, a run may have begun before: then the cells or nodes inside take in what warms them up until
// the next one, and tell how much heat that takes if the file doesn't. Or it begins there, and nothing flows yet.
TEST_F(HeatBalances, TellWhatAPlateTakesAtTheFirstTimestep) {
    constexpr double capacity = 2e6, step = 1e6; // J/m^3/K, s
    const struct {
        const char* name;
        // The first one lies beside the closed side. In cells only four are used, the fifth stays
        // 0 and isn't read.
        std::array<double, 5> temperatures;
        double in;
        bool isCapacityKnown = true, areAtNodes = false;
        // Chosen so that they fit the bends. In the first case the steps are 0.1, 0.4 and 1.4, so
        // the cells take 0.1, 0.3 and 1, and the last needs 1.4 + 3 = 4.4 from outside. At the
        // nodes the last one holds half a cell: 4.35 + 10 / 2 = 9.35.
        std::array<double, 5> stored = {0.1, 0.3, 1, 3, 10}; // W/m^3, in cells or at nodes
    } cases[] = {
        {"begun before", {300, 300.1, 300.5, 301.9}, 4.4},
        {"begins", {300, 300, 300, 300}, 0},
        {"begun before, without the heat capacity", {300, 300.1, 300.5, 301.9}, 4.4, false},
        {"the same at the nodes", {300, 300.05, 300.4, 301.75, 306.1}, 9.35, false, true},
        {"begins at the nodes", {300, 300, 300, 300, 300}, 0, false, true},
        {"warms up twenty times as fast as it should", {300, 300.1, 300.5, 301.9}, 4.4, true, false, {2, 6, 20, 60}},
        {"cools down, but is warmer a cycle later", {300, 299, 297, 294}, -4, true, false, {0, 0.5, 1, 0.8}},
        {"makes 3 W/m^3 besides", {300, 302, 303, 309}, 23, true, false, {5, 2, 8, 20}},
        {"the same without the heat capacity", {300, 302, 303, 309}, 23, false, false, {5, 2, 8, 20}}};
    for (const auto& [name, temperatures, in, isCapacityKnown, areAtNodes, stored] : cases) {
        SCOPED_TRACE(name);
        Nodes parts = {conditions(
            {condition("Out", "Vertex", {1, 1, 1, 1, 4, 4}), condition("In", "Vertex", {5, 1, 1, 5, 4, 4})})};
        for (int i = 0; i < 3; ++i) {
            Reals values;
            // 5 x 4 x 4 nodes or 4 x 3 x 3 cells, with x fastest. The rest of the division is the
            // place in a row.
            const size_t inRow = areAtNodes ? 5 : 4;
            for (size_t place = 0; place < (areAtNodes ? 80 : 36); ++place)
                values.push_back(temperatures[place % inRow] + stored[place % inRow] * step / capacity * i);
            Nodes fields = {location(areAtNodes ? "Vertex" : "CellCenter"), array("Temperature", values),
                            array("ThermalConductivity", Reals(values.size(), 1))};
            if (isCapacityKnown) {
                fields.push_back(array("Density", Reals(values.size(), 4000)));
                fields.push_back(array("SpecificHeatPressure", Reals(values.size(), capacity / 4000)));
            }
            parts.push_back(solution("Step" + std::to_string(i), fields));
        }
        open({base("Base", 3,
                   {{"Times", "BaseIterativeData_t", Ints{3}, {array("TimeValues", Reals{step, 2 * step, 3 * step})}},
                    with(zone("Plate", {5, 4, 4, 4, 3, 3, 0, 0, 0}, lattice(5, 4, 4)), parts)})});
        run("> load timestep=1\n");
        // Opening and loading may have left messages. Only those of the gradient at the first
        // timestep count below.
        warnings.clear();
        EXPECT_NEAR(findHeatInto("In") / 9, in, 0.01);
        EXPECT_NEAR(findHeatInto("Out") / 9, 0, 0.01);
        // The guess from the next timestep is good enough in all these cases, so none of them may
        // be called uncertain.
        EXPECT_EQ(allWarnings().find("may be far off"), std::string::npos) << allWarnings();
    }
}

// Through the closed side of a plate flows nothing, but its last cell takes 1 W/m^2 to warm up. Those before it only
// let guess that where they take as much but warm up more or less than each other. Where the heat capacity tells it, or
// a heater makes as much in a steady plate, it isn't guessed.
TEST_F(HeatBalances, NameAWallWhereWhatWarmsUpTheCellsHidesItsHeat) {
    constexpr double capacity = 3e6, step = 1e6; // J/m^3/K, s
    const struct {
        const char* name;
        // Also sets the bend of the temperatures: the steps from the closed side on are 1, 2, 3
        // and 4 times this, so each cell takes or makes the same.
        double warming; // W/m^3; it is made where it is below 0
        double more;    // that every other cell warms up
        bool isSteady, isCapacityKnown, isNamed;
        // Added to the cell at the closed side between the last two timesteps, beyond what the
        // steady rise gives.
        double atOnce = 0; // that warms up the closed side since the last timestep but one
    } cases[] = {{"warms up", 1, 2, false, false, true},
                 {"cools down", -1, 2, false, false, true},
                 {"warms up evenly", 1, 0, false, false, false},
                 {"has a heater", -1, 0, true, false, false},
                 {"with its heat capacity", 1, 0, false, true, false},
                 {"has just been heated", 1, 0, false, true, true, 1}};
    for (const auto& [name, warming, more, isSteady, isCapacityKnown, isNamed, atOnce] : cases) {
        SCOPED_TRACE(name);
        Nodes parts = {conditions(
            {condition("Closed", "Vertex", {1, 1, 1, 1, 4, 4}), condition("Open", "Vertex", {6, 1, 1, 6, 4, 4})})};
        for (int i = 0; i < 3; ++i) {
            Reals temperatures;
            for (int cell = 0; cell < 45; ++cell) {
                const int inRow = cell % 5;
                // 0 at the last timestep and negative before it. Each step of a cell is step /
                // capacity = 1/3 K, which is 1 W/m^3, and every other cell warms up three times as
                // fast if `more` is 2.
                const double before = inRow == 0 && i < 2 ? atOnce : 0,
                             rise = isSteady ? 0 : ((1 + more * (inRow % 2)) * (i - 2) - before) * step / capacity;
                // 0, 1, 3, 6 and 10 from the closed side on.
                temperatures.push_back(300 + warming * (inRow * (inRow + 1) / 2 + rise));
            }
            Nodes fields = {location("CellCenter"), array("Temperature", temperatures),
                            array("ThermalConductivity", Reals(45, 1))};
            if (isCapacityKnown) {
                fields.push_back(array("Density", Reals(45, 4000)));
                fields.push_back(array("SpecificHeatPressure", Reals(45, capacity / 4000)));
            }
            parts.push_back(solution("Step" + std::to_string(i), fields));
        }
        open({base("Base", 3,
                   {{"Times", "BaseIterativeData_t", Ints{3}, {array("TimeValues", Reals{step, 2 * step, 3 * step})}},
                    with(zone("Plate", {6, 4, 4, 5, 3, 3, 0, 0, 0}, lattice(6, 4, 4)), parts)})});
        warnings.clear();
        // The five cells together take 5 W/m^2, and all of it has to come through the open side.
        EXPECT_NEAR(findHeatInto("Open") / 9, 5 * warming, 0.01);
        EXPECT_EQ(allWarnings().find("through 'Open'"), std::string::npos) << allWarnings();
        // The last three values of the closed cell are -3, -2 and 0 if it was heated at once. The
        // slope at the end of a curve through them is (4 * 2 - 3) / 2 = 2.5 for each step, 1.5
        // more than the steady 1.
        EXPECT_NEAR(findHeatInto("Closed") / 9, 1.5 * atOnce, 0.01); // by the curve through the timesteps
        EXPECT_EQ(allWarnings().find("through 'Closed'") != std::string::npos, isNamed) << allWarnings();
    }
}

// A plate melts from its hot side on: the cell behind the last one takes 4 W/m^3 and hardly gets warmer. Only its
// enthalpy, or how much of it is liquid, tells that the last one doesn't do so any more. Where only the last one melts,
// the liquid tells that it takes heat, but not how much.
TEST_F(HeatBalances, TellWhatMeltsBehindAWallByItsEnthalpyOrLiquidAndNameThatWithoutThem) {
    constexpr double step = 1e6, density = 4000, heatCapacity = 500, latent = 4e8; // s, kg/m^3, J/kg/K, J/m^3
    const struct {
        const char* name;
        // In cells the steps are 0.1, 0.2, 0.3 and 4.3. Each cell takes 0.1 but the one before the
        // last, which takes 4; the last needs 4.3 + 0.1 = 4.4 W/m^2. At the nodes the last one
        // counts half: 4.35 + 0.05.
        Reals temperatures; // in a row from the closed side, in cells or at nodes
        bool areAtNodes;
        const char* telling; // field
        // 1 means that the cell or node before the last one melts, 0 that the last one does.
        size_t behind = 1;   // the hot side lies what melts
    } cases[] = {{"in cells", {300, 300.1, 300.3, 300.6, 304.9}, false, ""},
                 {"in cells, with its enthalpy", {300, 300.1, 300.3, 300.6, 304.9}, false, "Enthalpy"},
                 {"in cells, with what is liquid", {300, 300.1, 300.3, 300.6, 304.9}, false, "LiquidFraction"},
                 {"in cells, with what is solid", {300, 300.1, 300.3, 300.6, 304.9}, false, "Solid Fraction"},
                 {"in the last cells", {300, 300.1, 300.3, 300.6, 301}, false, "MeltFraction", 0},
                 {"at nodes", {300, 300.05, 300.2, 300.45, 300.8, 305.15}, true, ""},
                 {"at nodes, with its enthalpy", {300, 300.05, 300.2, 300.45, 300.8, 305.15}, true, "Enthalpy"},
                 {"at nodes, with what is liquid", {300, 300.05, 300.2, 300.45, 300.8, 305.15}, true, "LiquidFraction"},
                 {"at the last nodes", {300, 300.05, 300.2, 300.45, 300.8, 301.25}, true, "MeltFraction", 0}};
    for (const auto& [name, inRow, areAtNodes, telling, behind] : cases) {
        SCOPED_TRACE(name);
        const size_t count = inRow.size() * (areAtNodes ? 16 : 9);
        Nodes sides = {
            condition("Around 1", "Vertex", {1, 1, 1, 6, 1, 4}), condition("Around 2", "Vertex", {1, 4, 1, 6, 4, 4}),
            condition("Around 3", "Vertex", {1, 1, 1, 6, 4, 1}), condition("Around 4", "Vertex", {1, 1, 4, 6, 4, 4})};
        // Sides without heat leave only the hot wall open. That one is added behind the loop to
        // stay a wall.
        for (Node& side : sides)
            side.data = "BCSymmetryPlane";
        sides.push_back(condition("Hot", "Vertex", {6, 1, 1, 6, 4, 4}));
        Nodes parts = {conditions(sides)};
        for (int i = 0; i < 3; ++i) {
            Reals temperatures, enthalpies, liquid, solid;
            for (size_t place = 0; place < count; ++place) {
                // Time before the last timestep over the density, so that W/m^3 times it give
                // J/kg. At the last timestep it is 0 and the values are those of the row.
                const double before = inRow[place % inRow.size()], since = step * (i - 2) / density; // m^3 s/kg
                const bool isMelting = place % inRow.size() == inRow.size() - 1 - behind;
                temperatures.push_back(before + 0.1 * since / heatCapacity);
                // The enthalpy grows by all that a cell takes, while its temperature shows only
                // the 0.1 W/m^3 of warming.
                enthalpies.push_back(heatCapacity * (before - 300) + (isMelting ? 4 : 0.1) * since);
                // The melting part takes 3.9 W/m^3 as latent heat, which with the 0.1 of warming
                // makes 4. The division by 5 is one of whole numbers: it gives 0 everywhere but at
                // the sixth node, the hot one, which is all liquid.
                liquid.push_back(isMelting ? 0.5 + 3.9 * since * density / latent : place % inRow.size() / 5);
                solid.push_back(1 - liquid.back());
            }
            Nodes fields = {location(areAtNodes ? "Vertex" : "CellCenter"), array("Temperature", temperatures),
                            array("ThermalConductivity", Reals(count, 1)), array("Density", Reals(count, density)),
                            array("SpecificHeatPressure", Reals(count, heatCapacity))};
            // An empty name writes no such field. Of the others, only the one asked for goes into
            // the file.
            if (*telling)
                fields.push_back(array(telling, telling == std::string("Enthalpy")         ? enthalpies
                                                : telling == std::string("Solid Fraction") ? solid
                                                                                           : liquid));
            parts.push_back(solution("Step" + std::to_string(i), fields));
        }
        open({base("Base", 3,
                   {{"Times", "BaseIterativeData_t", Ints{3}, {array("TimeValues", Reals{step, 2 * step, 3 * step})}},
                    with(zone("Plate", {6, 4, 4, 5, 3, 3, 0, 0, 0}, lattice(6, 4, 4)), parts)})});
        warnings.clear();
        const double in = findHeatInto("Hot") / 9;
        // What melts in the last cell or node itself can't be measured by its neighbours. Then the
        // message has to come, whatever field there is, and the value isn't checked.
        const bool isKnown = *telling && behind > 0;
        EXPECT_TRUE(!isKnown || std::abs(in - 4.4) < 0.01) << in;
        EXPECT_EQ(allWarnings().find("through 'Hot'") == std::string::npos, isKnown) << allWarnings();
    }
}

// A tray that warms up fastest at its rim. What its cells gain along the axes adds up to that, and not to the same in
// all cells, as it would if the tray conducted less well along X.
TEST_F(HeatBalances, TellARimThatWarmsUpFromASolidThatConductsBetterAlongAnAxis) {
    constexpr double step = 1e4, density = 4000, heatCapacity = 500, even = 6; // s, kg/m^3, J/kg/K, W/m^3
    constexpr int length = 12, width = 3, height = 3;
    // With 0.3 times the conductivity along X, all cells would gain the same.
    const double ratio = 0.3, bend = 2 * std::cosh(1) - 2, wave = std::acos(1 - ratio * bend / 2);
    const auto along = [](double x) { return std::exp(x - length) * 200; };
    Nodes sides = {condition("Around 1", "Vertex", {1, 1, 1, length + 1, 1, height + 1}),
                   condition("Around 2", "Vertex", {1, width + 1, 1, length + 1, width + 1, height + 1}),
                   condition("Around 3", "Vertex", {1, 1, 1, length + 1, width + 1, 1})};
    for (Node& side : sides)
        side.data = "BCSymmetryPlane";
    sides.push_back(condition("Hot", "Vertex", {length + 1, 1, 1, length + 1, width + 1, height + 1}));
    Nodes parts = {conditions(sides)};
    for (int i = 0; i < 3; ++i) {
        Reals temperatures;
        for (int place = 0; place < length * width * height; ++place) {
            // At 1 W/m/K a cell gains 0.7 * bend * own beside the even part. With only 0.3 along X
            // both parts of the wave would cancel, and all cells would gain 6 W/m^3: the wrong
            // reading that the test is about.
            const double x = place % length + 0.5, z = place / (length * width) + 0.5,
                         own = along(x) * std::cos(wave * z), stored = even + (1 - ratio) * bend * own;
            // The term with z^2 / 2 has a bend of 6 and brings in the even part. The last one is 0
            // at the last timestep.
            temperatures.push_back(300 + own + even * z * z / 2 + stored * step * (i - 2) / density / heatCapacity);
        }
        parts.push_back(solution("Step" + std::to_string(i),
                                 {location("CellCenter"), array("Temperature", temperatures),
                                  array("ThermalConductivity", Reals(temperatures.size(), 1)),
                                  array("Density", Reals(temperatures.size(), density)),
                                  array("SpecificHeatPressure", Reals(temperatures.size(), heatCapacity))}));
    }
    open({base("Base", 3,
               {{"Times", "BaseIterativeData_t", Ints{3}, {array("TimeValues", Reals{step, 2 * step, 3 * step})}},
                with(zone("Tray", {length + 1, width + 1, height + 1, length, width, height, 0, 0, 0},
                          lattice(length + 1, width + 1, height + 1)),
                     parts)})});
    // Sums the slope through the hot side row by row: the difference between the cell beside it
    // and the one that would follow outside, times the three cells along y.
    double in = 0;
    for (double z = 0.5; z < height; ++z)
        in += width * (along(length + 0.5) - along(length - 0.5)) * std::cos(wave * z);
    EXPECT_NEAR(findHeatInto("Hot"), in, 0.15 * in); // the cells in its edge share it with the side above
}

// The timesteps around tell well what a die stores whose side swings: also when hardly any heat passes that for a
// moment. Where the side becomes hot at once between two timesteps, they don't.
TEST_F(HeatBalances, NameAHotSideOnlyWhereItChangesAtOnce) {
    // A cycle of this length lets the wave sink in by 1 m: it fades by a factor of e over that
    // depth, and is late by the same angle.
    constexpr double capacity = 2e6, depth = 1, cycle = std::numbers::pi * capacity * depth * depth; // 1 W/m/K
    constexpr int steps = 20, cells = 12;
    const struct {
        const char* name;
        std::function<double(double, double)> warmth; // by the depth and the part of the cycle
        bool isNamed;
    } cases[] = {
        {"swings",
         [](double x, double part) { return std::exp(-x / depth) * std::sin(2 * std::numbers::pi * part - x / depth); },
         false},
        {"becomes hot at once",
         [](double x, double part) {
             // The side gets hot after 0.42 of the cycle, between the timesteps at 0.40 and 0.45.
             // Before that nothing has come in, and the check keeps the root from a number that
             // isn't above zero.
             const double since = part - 0.42;
             return since > 0 ? std::erfc(x / std::sqrt(4 * since * cycle / capacity)) : 0;
         },
         true}};
    for (const auto& [name, warmth, isNamed] : cases) {
        SCOPED_TRACE(name);
        Nodes parts = {conditions({condition("Hot", "Vertex", {1, 1, 1, 1, 4, 4})})};
        Reals times;
        for (int i = 0; i < steps; ++i) {
            times.push_back(cycle * (i + 1) / steps);
            Reals temperatures;
            for (int cell = 0; cell < cells * 9; ++cell)
                temperatures.push_back(500 + 100 * warmth(cell % cells + 0.5, double(i) / steps));
            parts.push_back(
                solution("Step" + std::to_string(i),
                         {location("CellCenter"), array("Temperature", temperatures),
                          array("ThermalConductivity", Reals(cells * 9, 1)), array("Density", Reals(cells * 9, 4000)),
                          array("SpecificHeatPressure", Reals(cells * 9, capacity / 4000))}));
        }
        open({base("Base", 3,
                   {{"Times", "BaseIterativeData_t", Ints{steps}, {array("TimeValues", times)}},
                    with(zone("Die", {cells + 1, 4, 4, cells, 3, 3, 0, 0, 0}, lattice(cells + 1, 4, 4)), parts)})});
        // Cleared once before all timesteps, so that the messages of any of them are found after
        // the loop.
        warnings.clear();
        for (int i = 3; i <= steps - 2; ++i) { // those with two others on each side
            run("> load timestep=" + std::to_string(i) + "\n");
            findHeatInto("Hot");
        }
        EXPECT_EQ(allWarnings().find("through 'Hot'") != std::string::npos, isNamed) << allWarnings();
    }
}

// Between two flows: 3 W/m^2 come from the first one, 1 W/m^2 goes into the other, and the rest warms up a plate of two
// cells, which by themselves would pass on 2 W/m^2.
TEST_F(HeatBalances, TellWhatFlowsGiveAThinPlateThatWarmsUp) {
    // Across the joints of the plate the differences are 312 - 309 = 3 and 307 - 306 = 1, but
    // between its own two cells 309 - 307 = 2. Each of them therefore keeps 1 W/m^2.
    const Reals inCells = {321, 318, 315, 312, 309, 307, 306, 305, 304, 303};
    Nodes zones = BlockGrid{.blocks = {5, 1, 1},
                            .cells = {2, 3, 3},
                            .pressure = [&](double x, double, double) { return inCells[size_t(x)]; },
                            .isUnstructured = true}
                      .makeZones();
    for (size_t i = 0; i < zones.size(); ++i)
        for (Node& part : zones[i].children)
            if (part.label == "FlowSolution_t") {
                part.children[1].name = "Temperature";
                part.children.push_back(array("ThermalConductivity", Reals(18, 1)));
                // Only the third block gets no velocity and stays a solid. The flows run along y,
                // beside the plate, and carry nothing through it.
                for (const char axis : std::string_view(i == 2 ? "" : "XYZ"))
                    part.children.push_back(array(std::string("Velocity") + axis, Reals(18, axis == 'Y' ? 1 : 0)));
            }
    open({base("Base", 3, zones)});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    for (const auto& [joint, slope] : {std::pair("Block 2 to Block 3", -3.),
                                       {"Block 3 to Block 2", -3.},
                                       {"Block 3 to Block 4", -1.},
                                       {"Block 4 to Block 3", -1.}})
        EXPECT_NEAR(calculate("areaAve", joint, "Slope X"), slope, 0.02) << joint;
}

// Solids of one or two cells don't tell what heat they make, but the temperatures on both sides of their joints do.
TEST_F(HeatBalances, TellWhatPassesAPileOfThinSolids) {
    // Each solid is written as cells, conductivity, heat made, coat and friction. What follows the
    // list are the fields of the pile in their order.
    const struct {
        const char* name;
        Pile pile;
    } cases[] = {
        {"a chip on solder", {{{6, 4}, {1, 0.5}, {2, 1.2, 1}}}},
        {"a chip on glue", {{{6, 4}, {1, 0.02}, {2, 1.2, 1}}}},
        {"the same in prisms", {{{6, 4}, {1, 0.02}, {2, 1.2, 1}}, true}},
        {"a thin plate", {{{2, 4}, {1, 0.02}, {2, 1.2, 1}}}},
        {"a power module", {{{2, 4}, {1, 0.5}, {1, 4}, {2, 0.25}, {1, 4}, {1, 0.5}, {2, 1.2, 1}}}},
        {"all of them make heat", {{{2, 4, 0.2}, {1, 0.5, 0.2}, {2, 1.2, 0.5}}}},
        {"a heater of one cell", {{{6, 4}, {1, 0.02, 1}, {2, 1.2}}}},
        {"a heater on a heater of one cell", {{{6, 4}, {1, 1.2, 1}, {2, 0.8, 0.5}}}},
        {"little heat beside what passes", {{{6, 4}, {2, 0.25, 0.05}, {2, 4}, {3, 1.2, 1}}}},
        {"a chip on grease", {{{6, 4}, {2, 1.2, 1, 3}}}},
        {"a chip on a heated bar on grease", {{{6, 4}, {2, 4, 0.5, 3}, {2, 1.2, 1}}}},
        {"a coat between thin solids that make no heat", {{{2, 4}, {2, 1.2, 0, 3}}, false, -1}},
        {"a chip that warms up its lid", {{{6, 4}, {2, 1.2, 1}, {2, 4, -0.6}}}},
        {"a chip that warms up all around it", {{{2, 1.2, -0.4}, {2, 1.2, 1}, {2, 4, -0.6}}}},
        {"two like heaters", {{{2, 1, 1}, {2, 1, 1}}}},
        {"a heater cooled alike on both sides", {{{6, 4}, {2, 1.2, 1}}, false, 1}},
        {"one heated block of a body", {{{1, 4}, {4, 4, 1}, {3, 4}}, false, 0, true}},
        {"a body heated all over", {{{1, 4, 1}, {4, 4, 1}, {3, 4, 1}}, false, 0, true}},
        {"a block of a single cell beside a heated one", {{{1, 4}, {4, 4, 1}}, false, 0, true, 3, "single cell"}},
        {"a chip two cells wide", {{{6, 4}, {4, 1.2, 1}}, false, 0, false, 2}},
        {"a chip on grease, two cells wide", {{{6, 4}, {4, 1.2, 1, 3}}, false, 0, false, 2}},
        {"friction below a chip", {{{6, 4}, {2, 1.2, 1, 0, 5}}}},
        {"friction on a heater", {{{2, 4, 1}, {6, 1.2, 0, 0, 2}}}},
        {"friction between thin solids", {{{2, 4, 1}, {2, 1.2, 0, 0, 2}}}},
        {"friction between a thin plate and a pad", {{{2, 4}, {1, 0.5, 0, 0, 3}, {5, 1.2}}, false, -1}}};
    for (const auto& [name, pile] : cases) {
        SCOPED_TRACE(name);
        open({base("Base", 3, pile.makeZones())});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // Heat that flows down has a slope above zero along z. Times the conductivity of the solid
        // it has to be the flow, at each point of the place.
        const auto expectFlow = [&](const std::string& place, const Pile::Solid& solid, double flow) {
            for (const char* extreme : {"minVal", "maxVal"})
                EXPECT_NEAR(calculate(extreme, place.c_str(), "Slope Z") * solid.conductivity, flow, 0.01) << place;
        };
        double passing = -pile.above;
        // Walks from the top down and adds what each solid makes and then what rubs below it. So
        // both sides of a joint get their own value, and `passing` ends with all that leaves
        // below.
        for (size_t i = pile.solids.size(); i-- > 0;) {
            const Pile::Solid& solid = pile.solids[i];
            const std::string own = "Solid " + std::to_string(i);
            const bool isTop = i + 1 == pile.solids.size();
            expectFlow(isTop ? "Above" : own + " to Solid " + std::to_string(i + 1), solid, passing);
            passing += solid.made * solid.cells;
            expectFlow(i == 0 ? "Below" : own + " to Solid " + std::to_string(i - 1), solid, passing);
            passing += solid.rub;
        }
        // An empty text is found anywhere, so this only checks the piles that expect a message.
        // The next line makes sure that the others get none about values that are far off.
        EXPECT_NE(allWarnings().find(pile.told ? pile.told : ""), std::string::npos) << allWarnings();
        EXPECT_EQ(allWarnings().find("far off") == std::string::npos, !pile.told) << allWarnings();
    }
}

// Two cells tell neither what they make or store nor whether it is grease or friction that lies beside them.
TEST_F(HeatBalances, NameThinSolidsThatTellTooLittleOfTheirJoint) {
    const std::pair<const char*, Pile> cases[] = {
        {"a heater below friction", {{{2, 4, 1}, {6, 1.2, 0.5, 0, 2}}}},
        {"two batteries that are cooled alike, or friction between them", {{{2, 1, 1}, {2, 1, 1}}, false, 2}},
        {"friction between a plate and a heater", {{{2, 4}, {2, 0.1, 1, 0, 2}}, false, -1}},
        {"a hot plate cools down on a cold one", {{{2, 4, -1}, {2, 4, 1}}}}};
    // The slopes aren't compared, as the temperatures fit more than one answer. The message has to
    // name the solid below the joint.
    for (const auto& [name, pile] : cases) {
        open({base("Base", 3, pile.makeZones())});
        findHeatInto("Solid 0 to Solid 1");
        EXPECT_NE(allWarnings().find("joints of 'Solid 0'"), std::string::npos) << name << allWarnings();
    }
}

// A fluid between two walls stores some of their heat, carries some away, and makes some. What lies beside the walls
// does so, too, in cells or around nodes: the timesteps around, the places inside and the friction of the flow tell how
// much, or a message that it isn't sure.
TEST_F(HeatBalances, TellWhatWallsGiveAFluidThatWarmsUpOrMakesHeat) {
    constexpr int across = 12, along = 8;
    constexpr double step = 0.1, in = 3; // s, W/m^2; the gas takes 1 J/m^3/K
    // The speed has its greatest value of 1 m/s halfway between the walls and vanishes at both, so
    // the cells beside them carry little heat away.
    const auto findSpeed = [](double place) { return place * (across - place) / 36; };
    // The square of the slope of that speed, (12 - 2 place) / 36. One of the fluids takes 20 times
    // as much, which fits the viscosity of 20 that is written for it.
    const auto findFriction = [](double place) { return std::pow((across - 2 * place) / 36, 2); }; // with 1 Pa s
    struct Fluid {
        const char* name;
        std::function<double(double place)> stored, made; // W/m^3
        double warmer;                                    // that it gets on its way, in K/m
        double accuracy = 0.01, accuracyAtNodes = 0.04;
        bool hasViscosity = false, isNamed = false;
        bool isSudden = false; // it has begun to warm up after the timestep before
    };
    const auto none = [](double) { return 0; };
    const Fluid fluids[] = {{"warms up", [](double place) { return 2 - place / across; }, none, 0.5},
                            {"cools down", [](double place) { return std::pow(place / across, 2) - 1; }, none, 0},
                            {"has met a hot wall", [](double place) { return 6 * std::exp(-place); }, none, 0, 0.01,
                             0.04, false, true, true},
                            {"is heated by a current", none, [](double) { return 3; }, 2.5, 0.01, 0.12},
                            {"is heated by its friction", none, [&](double place) { return 20 * findFriction(place); },
                             1, 0.06, 0.25, true},
                            {"reacts beside the walls", none,
                             [](double place) { return std::abs(place - 6) > 4 ? 3 : 0; }, 2, 0.35, 0.35, false, true}};
    for (const bool isAtNodes : {false, true})
        for (const auto& [name, stored, made, warmer, inCells, atNodes, hasViscosity, isNamed, isSudden] : fluids) {
            SCOPED_TRACE(std::string(name) + (isAtNodes ? ", at nodes" : ", in cells"));
            // Nodes have one more place than cells along each axis.
            const int places = across + isAtNodes, rows = (along + isAtNodes) * (3 + isAtNodes);
            const auto placeOf = [&](int i) { return isAtNodes ? i : i + 0.5; };
            Reals temperatures = {300};
            double flow = in;
            for (int i = 0; i < places; ++i) {
                // The volume around a node on a wall is only half as wide.
                const double place = placeOf(i), part = isAtNodes && i % across == 0 ? 0.5 : 1;
                // The heat that goes on to the next place: what came in, plus what is made, less
                // what is stored and what the flow takes along. At the end it is what leaves
                // through the far wall.
                flow += (made(place) - stored(place) - warmer * findSpeed(place)) * part;
                // With 1 W/m/K and 1 m between the places the temperature falls by just the heat.
                // The value behind the last place isn't read.
                temperatures.push_back(temperatures.back() - flow);
            }
            const auto side = [](const char* name, const char* type, const Ints& range) {
                // The new variable hides the function of the same name from its own initialization
                // on, so that has to be named with the colons.
                Node condition = ::condition(name, "Vertex", range);
                condition.data = type;
                return condition;
            };
            Nodes parts = {conditions({side("In", "BCWall", {1, 1, 1, 1, along + 1, 4}),
                                       side("Out", "BCWall", {across + 1, 1, 1, across + 1, along + 1, 4}),
                                       side("Begin", "BCInflow", {1, 1, 1, across + 1, 1, 4}),
                                       side("End", "BCOutflow", {1, along + 1, 1, across + 1, along + 1, 4})})};
            for (int i = 0; i < 3; ++i) {
                Reals warmth, speeds;
                for (int number = 0; number < places * rows; ++number) {
                    const double place = placeOf(number % places);
                    // Rises with the timesteps up to the last, at which nothing is added. A sudden
                    // change has the same values at the first two, so that only the last step
                    // shows the warming.
                    warmth.push_back(temperatures[size_t(number % places)] +
                                     warmer * (number / places % (along + isAtNodes)) +
                                     stored(place) * step * (isSudden ? std::max(i - 2, -1) : i - 2));
                    speeds.push_back(findSpeed(place));
                }
                const Reals still(speeds.size(), 0), one(speeds.size(), 1);
                Nodes fields = {location(isAtNodes ? "Vertex" : "CellCenter"),
                                array("Temperature", warmth),
                                array("ThermalConductivity", one),
                                array("VelocityX", still),
                                array("VelocityY", speeds),
                                array("VelocityZ", still),
                                array("Density", one)};
                if (hasViscosity)
                    fields.push_back(array("ViscosityMolecular", Reals(speeds.size(), 20)));
                parts.push_back(solution("Step" + std::to_string(i), fields));
            }
            open({base(
                "Base", 3,
                {{"Times", "BaseIterativeData_t", Ints{3}, {array("TimeValues", Reals{step, 2 * step, 3 * step})}},
                 with(zone("Fluid", {across + 1, along + 1, 4, across, along, 3, 0, 0, 0},
                           lattice(across + 1, along + 1, 4)),
                      parts)})});
            warnings.clear();
            const double accuracy = isAtNodes ? atNodes : inCells;
            // Over the area of 8 * 3 m^2 of each wall.
            EXPECT_NEAR(findHeatInto("In") / along / 3, in, accuracy);
            EXPECT_NEAR(findHeatInto("Out") / along / 3, -flow, accuracy);
            EXPECT_EQ(allWarnings().find("perhaps by") != std::string::npos, isNamed) << allWarnings();
        }
}

// A wall gives off what a liquid uses up, half of it within three cells, and takes along: all along the wall there is
// more by a tenth from cell to cell.
TEST_F(HeatBalances, TellWhatAWallGivesToALiquidInWhichItReacts) {
    constexpr int across = 12, along = 8;
    constexpr double more = 1.1, rate = 0.05;
    for (const bool isAtNodes : {false, true}) {
        SCOPED_TRACE(isAtNodes ? "at nodes" : "in cells");
        const int places = across + isAtNodes, rows = (along + isAtNodes) * (3 + isAtNodes);
        const auto findSpeed = [&](int i) {
            const double place = isAtNodes ? i : i + 0.5;
            return place * (across - place) / 36;
        };
        Reals shares(size_t(places), 1); // from the far wall, which gives off nothing
        // Starts at the far wall, through which nothing goes, and adds up what is used and taken
        // along on the way to the near one.
        double flow = 0;
        for (int i = places - 1; i >= 0; --i) {
            const double part = isAtNodes && i % across == 0 ? 0.5 : 1;
            // Along the wall the shares grow by 1.1 from row to row. That gives three terms for
            // each place: what reacts, what the flow carries off by the slope between the rows
            // before and behind, and what spreads along the wall.
            flow += (rate + findSpeed(i) * (more - 1 / more) / 2 - (more + 1 / more - 2)) * shares[size_t(i)] * part;
            // The next share is higher by what has to pass there, as the diffusivity is 1 and the
            // places lie 1 m apart.
            if (i > 0)
                shares[size_t(i) - 1] = shares[size_t(i)] + flow;
        }
        Reals all, speeds;
        double given = 0;
        for (int number = 0; number < places * rows; ++number) {
            const int row = number / places % (along + isAtNodes);
            all.push_back(shares[size_t(number % places)] * std::pow(more, row));
            speeds.push_back(findSpeed(number % places));
        }
        // In cells each row has its own value. At nodes a side lies between two rows and takes
        // their mean, which the added `isAtNodes` brings about.
        for (int row = 0; row < along; ++row)
            given += flow * (std::pow(more, row) + std::pow(more, row + isAtNodes)) / 2;
        const Reals still(all.size());
        const auto side = [](const char* name, const char* type, const Ints& range) {
            Node condition = ::condition(name, "Vertex", range);
            condition.data = type;
            return condition;
        };
        open({base("Base", 3,
                   {with(zone("Liquid", {across + 1, along + 1, 4, across, along, 3, 0, 0, 0},
                              lattice(across + 1, along + 1, 4)),
                         {conditions({side("In", "BCWall", {1, 1, 1, 1, along + 1, 4}),
                                      side("Out", "BCWall", {across + 1, 1, 1, across + 1, along + 1, 4}),
                                      side("Begin", "BCInflow", {1, 1, 1, across + 1, 1, 4}),
                                      side("End", "BCOutflow", {1, along + 1, 1, across + 1, along + 1, 4})}),
                          solution("Values", {location(isAtNodes ? "Vertex" : "CellCenter"), array("CO2", all),
                                              array("VelocityX", still), array("VelocityY", speeds),
                                              array("VelocityZ", still), array("Density", Reals(all.size(), 1))})})})});
        EXPECT_NEAR(findHeatInto("In", "CO2") / 3 / given, 1, isAtNodes ? 0.025 : 0.02);
        // Compared with what the near wall gives, since a quotient with nothing in it would not
        // do.
        EXPECT_NEAR(findHeatInto("Out", "CO2") / 3 / given, 0, 0.02);
    }
}

// A plate of two cells makes 100 W/m^2, which only the liquid on it tells.
TEST_F(HeatBalances, TellWhatALiquidTakesFromAThinHeater) {
    constexpr double heat = 100, ofMetal = 10, ofLiquid = 0.5;
    // The joint has 900 K. In the liquid the slope is 100 / 0.5 = 200 K/m. The first cell of the
    // plate passes 100 W/m^2 over half a metre at 10 W/m/K and is 5 K warmer; the second one
    // passes only its own 50 over a metre and is another 5 K warmer.
    const BlockGrid grid{.blocks = {2, 1, 1}, .cells = {2, 4, 4}, .pressure = [](double x, double, double) {
                             return x < 2 ? 900 - heat / ofLiquid * (2 - x)
                                          : 900 + heat / 4 / ofMetal * (x < 3 ? 2 : 4); // as finite volumes have it
                         }};
    Nodes zones = grid.makeZones();
    for (const size_t side : {0u, 1u})
        for (Node& part : zones[side].children)
            if (part.label == "FlowSolution_t") {
                // Renamed first, so that the pressure added for the liquid below isn't taken for
                // the temperature.
                std::ranges::find(part.children, "Pressure", &Node::name)->name = "Temperature";
                part.children.push_back(array("ThermalConductivity", Reals(32, side == 0 ? ofLiquid : ofMetal)));
                // The pressure marks the first block as a fluid. Its field is missing in the
                // plate.
                if (side == 0)
                    part.children.push_back(array("Pressure", Reals(32, 5)));
            }
    open({base("Base", 3, zones)});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    EXPECT_NEAR(calculate("areaAve", "Block 1 to Block 2", "Slope X") * ofLiquid, heat, 0.5);
    EXPECT_NE(allWarnings().find("how much heat it makes"), std::string::npos) << allWarnings();
}

TEST_F(HeatBalances, NameALayerOfOneCellThatNothingTells) {
    // The pad passes 1 * 2 = 2 W/m^2, but the solid behind it only 0.1 by the conductivity in the
    // file. With the plate gone, nothing tells which of them is right.
    open({base("Base", 3, PadBetween{{2, 1, 1}, {1, 2, 0.1}}.makeZones(1, false))});
    findHeatInto("Block 5 to Block 6");
    EXPECT_NE(allWarnings().find("contradict"), std::string::npos) << allWarnings();
}

// A chip that is a single element thick lies on a board of two blocks and makes 2 W/m^2, or the joint below it does.
TEST_F(HeatBalances, TellWhatAChipMakesFromWhatTheJointBelowItDoes) {
    // The chip conducts 10 W/m/K. If it makes 2 W/m^2, its slope falls from 0.2 at the joint to 0
    // at the top, and the nodes show the mean of 0.1. If the joint makes them, the chip has the
    // same temperature all over.
    for (const auto& [inChip, intoJoint] : {std::pair(0.1, 0.2), {0., 0.}}) { // slopes
        const auto temperature = [rise = inChip](double x, double, double) {
            return x < 2 ? 300 + 2 * x : 304 + rise * (x - 2);
        };
        const BlockGrid grid{.blocks = {3, 1, 1}, .cells = {1, 3, 3}, .pressure = temperature, .finished = {1, 2, 3}};
        Nodes zones = grid.makeZones();
        for (size_t i = 0; i < zones.size(); ++i)
            makeSolid(zones[i], i < 2 ? 1 : 10);
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        for (const char* extreme : {"minVal", "maxVal"}) {
            EXPECT_NEAR(calculate(extreme, "High X", "Slope X"), 0, 0.001) << inChip;
            EXPECT_NEAR(calculate(extreme, "Block 3 to Block 2", "Slope X"), intoJoint, 0.001) << inChip;
            // The board gets the 2 W/m^2 in both cases, so only the chip's side of the joint tells
            // them apart.
            EXPECT_NEAR(calculate(extreme, "Block 2 to Block 3", "Slope X"), 2, 0.01) << inChip;
        }
    }
}

// Three blocks around an inner edge, and a wave that dies out against X as the solver has balanced it. Nothing flows
// through its crest at the insulated lower side, which is far from the edge.
TEST_F(HeatBalances, TellThatNoHeatLeavesAnInsulatedSideFarFromAnEdge) {
    const double wave = std::numbers::pi / 4, bend = std::cos(wave);
    // How a solver balances decides how fast the wave dies out from node to node. Each formula
    // solves its balance for the hyperbolic cosine of that growth: with volumes along edges, 4 = 2
    // * growing + 2 * bend gives 2 - bend, about 1.293. The other two also count the nodes across.
    for (const auto& [balanced, growing] : {std::pair("elements", (4 - bend) / (1 + 2 * bend)),
                                            {"volumes by slopes in their faces", (3 - bend) / (1 + bend)},
                                            {"volumes by slopes along edges", 2 - bend}}) {
        SCOPED_TRACE(balanced);
        const auto temperature = [wave, growth = std::acosh(growing)](double x, double, double z) {
            // The cosine has its crest at z = 0, so the slope there is 0. At x = 12 the wave has
            // 100 K.
            return 300 + 100 * std::exp(growth * (x - 12)) * std::cos(wave * z);
        };
        const BlockGrid grid{
            .blocks = {2, 1, 2}, .cells = {6, 2, 8}, .pressure = temperature, .missing = {4}, .finished = {1, 2, 3}};
        Nodes zones = grid.makeZones();
        for (Node& zone : zones)
            makeSolid(zone, 1);
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // The limit of 0.1 is small beside the slopes of the wave, which reach many K/m near the
        // high end.
        for (const char* extreme : {"minVal", "maxVal"})
            EXPECT_NEAR(calculate(extreme, "Low Z", "Slope Z"), 0, 0.1);
    }
}

// In leaning cells the slopes settle step by step. What noise in the metal leaves over meanwhile isn't heat that is
// made in its joint with the coat: 1.25 W pass each of the 12 faces on the way.
TEST_F(HeatBalances, TellWhatPassesALeaningCoatOnNoisyMetal) {
    // The noise lies between -0.1 and 0.1 K in the metal and has no pattern along any axis.
    // Without it the metal has a slope of 1 and the coat one of 10, which is the same heat at 1
    // and 0.1 W/m/K.
    const auto temperature = [](double x, double y, double z) {
        const int place = int(x) * 7 + int(y) * 5 + int(z) * 3;
        return 300 + (z < 3 ? z - 3 + 0.05 * (place % 5 - 2) : 10 * (z - 3));
    };
    Nodes zones = BlockGrid{
        .blocks = {1, 1, 2}, .cells = {4, 3, 3}, .pressure = temperature, .lift = [](double x, double) {
            return 0.5 * x;
        }}.makeZones();
    for (size_t i = 0; i < zones.size(); ++i) {
        makeSolid(zones[i], i == 0 ? 1 : 0.1);
        zones[i].children.push_back({"FamilyName", "FamilyName_t", i == 0 ? "Metal" : "Coat"});
    }
    open({base("Base", 3, zones)});
    // A face that rises by 0.5 on 1 m has the area vector (-0.5, 0, 1). The temperature grows by 1
    // from layer to layer of the leaning cells, which is a slope of the same (-0.5, 0, 1), and the
    // product is 1.25.
    EXPECT_NEAR(findHeatInto("Block 1 to Block 2"), 15, 0.3);
    EXPECT_NEAR(findHeatInto("Block 2 to Block 1") * 0.1, -15, 0.3);
}

// A pad rubs on a disc that is longer, and made of two blocks. Whatever else the solver writes, nothing of that heat
// leaves through the pad's end.
TEST_F(HeatBalances, TellWhatLeavesTheEndOfAPadThatRubs) {
    const struct {
        const char* name;
        // Only a slope that the temperatures show may come out at the end: 0.1 where they have it,
        // and 0 in the other cases.
        double along; // the slope through the end
        std::vector<const char*> zeros = {};
        bool areSplit = false;
    } cases[] = {{"temperatures alone", 0.1},
                 {"no flow", 0, {"VelocityX", "VelocityY", "VelocityZ", "Pressure"}},
                 {"no pressure", 0, {"Pressure"}},
                 {"prisms", 0, {}, true}};
    for (const auto& [name, along, zeros, areSplit] : cases) {
        SCOPED_TRACE(name);
        // Both sides meet at 308 K in the joint. Into the disc go 2 W/m^2 and into the pad 10, so
        // the joint makes heat.
        const auto temperature = [&](double x, double, double z) {
            return (x < 4 ? 300 + 2 * x : 312 - x) + along * z;
        };
        const BlockGrid grid{.blocks = {2, 1, 2},
                             .cells = {4, 3, 3},
                             .pressure = temperature,
                             .isUnstructured = areSplit,
                             .missing = {4}};
        Nodes zones = grid.makeZones();
        for (size_t i = 0; i < zones.size(); ++i) {
            const bool isPad = i == 1;
            for (Node& part : zones[i].children)
                if (part.label == "FlowSolution_t") {
                    part.children[1].name = "Temperature";
                    part.children.push_back(array("ThermalConductivity", Reals(36, isPad ? 10 : 1)));
                    // Fields that are all zero, as some solvers write them for solids. They
                    // mustn't turn the pad into a fluid.
                    for (const char* field : zeros)
                        part.children.push_back(array(field, Reals(36, 0)));
                }
            // Cut after all fields are there, so that each of them is carried over to the prisms,
            // unlike where the values are changed by hand afterwards.
            if (areSplit)
                cutIntoPrisms(zones[i]);
            zones[i].children.push_back({"FamilyName", "FamilyName_t", isPad ? "Pad" : "Disc"});
        }
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        for (const char* extreme : {"minVal", "maxVal"}) {
            EXPECT_NEAR(calculate(extreme, "Block 1 to Block 2", "Slope X"), 2, 0.01);
            EXPECT_NEAR(calculate(extreme, "Block 2 to Block 1", "Slope X"), -1, 0.01);
            // Block 4 is missing, but the side that faces its place is named after it. It is the
            // end of the pad.
            EXPECT_NEAR(calculate(extreme, "Block 2 to Block 4", "Slope Z"), along, 0.01);
        }
    }
}

// All of a pad that is two cells wide lies in edges.
TEST_F(HeatBalances, TellWhatLeavesANarrowPadThatRubs) {
    const auto temperature = [](double x, double, double) { return x < 4 ? 300 + 2 * x : 312 - x; };
    // Blocks 1, 3 and 5 make up the disc, and Block 4 is the pad beside its middle.
    const BlockGrid grid{.blocks = {2, 1, 3}, .cells = {4, 3, 2}, .pressure = temperature, .missing = {2, 6}};
    Nodes zones = grid.makeZones();
    for (size_t i = 0; i < zones.size(); ++i) {
        // Told by the name, because the missing blocks shift the indices of the zones.
        const bool isPad = zones[i].name == "Block 4";
        makeSolid(zones[i], isPad ? 10 : 1);
        zones[i].children.push_back({"FamilyName", "FamilyName_t", isPad ? "Pad" : "Disc"});
    }
    open({base("Base", 3, zones)});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    for (const char* extreme : {"minVal", "maxVal"}) {
        EXPECT_NEAR(calculate(extreme, "Block 3 to Block 4", "Slope X"), 2, 0.01);
        EXPECT_NEAR(calculate(extreme, "Block 4 to Block 3", "Slope X"), -1, 0.01);
    }
}

// The same of temperatures at the nodes.
TEST_F(HeatBalances, TellThatNoHeatLeavesTheInsulatedSidesOfAJointThatMakesIt) {
    const auto temperature = [](double x, double, double) { return x < 3 ? 300 + 2 * x : 309 - x; };
    // Both formulas give 306 K at the joint, x = 3.
    const BlockGrid grid{.blocks = {2, 1, 1}, .cells = {3, 3, 3}, .pressure = temperature, .finished = {1, 2}};
    Nodes zones = grid.makeZones();
    for (size_t i = 0; i < zones.size(); ++i)
        makeSolid(zones[i], i == 0 ? 1 : 10);
    open({base("Base", 3, zones)});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    for (const char* extreme : {"minVal", "maxVal"}) {
        EXPECT_NEAR(calculate(extreme, "Block 1 to Block 2", "Slope X"), 2, 0.01);
        EXPECT_NEAR(calculate(extreme, "Block 2 to Block 1", "Slope X"), -1, 0.01);
        // The sides along z have no slope at all. The turn at the joint, which ends there, mustn't
        // leave a trace in them.
        EXPECT_NEAR(calculate(extreme, "High Z", "Slope Z"), 0, 0.01);
    }
}

// Blocks of one family are one piece of metal if nothing in the file contradicts that, as a sharp turn of the
// temperature, another conductivity, or a jump over a joint in which grease or an oxide resists.
TEST_F(HeatBalances, TellASolidFromAnAssemblyOfOneFamily) {
    const char *const heat = "Temperature", *const current = "ElectricPotential";
    const struct {
        const char* name;
        const char* variable;
        // By x, with the joint at x = 4. Blocks with a turn or a jump have to keep two slopes, the
        // others need the same one from both sides.
        double (*value)(double x);
        // For the solid with warm and cold ends the slope is the difference of the cells at 3.5
        // and 4.5: 300 + 5 / e - (350 - 5 / e), about -46.3. For the field without a jump it is
        // the slope of the formula.
        double before, behind; // the slopes at the joint
        // Copper conducts 40 times as well as the steel, and its slope is 0.1 instead of 4. So the
        // same current passes both, and the turn isn't a source.
        double ratio = 1;      // of the electrical conductivities
    } cases[] = {
        {"an assembly", heat, [](double x) { return x < 4 ? 300 + 0.1 * x : 300.4 + 4 * (x - 4); }, 0.1, 4},
        {"an assembly through which less and less flows", heat,
         [](double x) { return 300 + (x < 4 ? 1 : 2) * (x - 4) + (x < 4 ? 0.25 : -0.25) * (x - 4) * (x - 4); }, 1, 2},
        {"one solid, hottest in the joint", heat, [](double x) { return 310 - 0.5 * (x - 4) * (x - 4); }, 0, 0},
        {"parts with grease between them", heat, [](double x) { return (x < 4 ? 300 : 305) + x; }, 1, 1},
        {"parts with a little grease between them", heat, [](double x) { return (x < 4 ? 300 : 300.3) + x; }, 1, 1},
        {"parts with grease between them, the thinner of which takes heat from beside", heat,
         [](double x) { return x < 4 ? 300 + 4 * (x - 4) : 320 + 4 * (x - 4) - 0.8 * (x - 4) * (x - 4); }, 4, 4},
        {"one solid, whose ends have just got warm and cold", heat,
         [](double x) { return x < 4 ? 350 - 5 * std::exp(2 * (x - 4)) : 300 + 5 * std::exp(2 * (4 - x)); },
         10 * std::exp(-1) - 50, 10 * std::exp(-1) - 50},
        {"bars with an oxide between them", current, [](double x) { return (x < 4 ? 0 : 9) + x; }, 1, 1},
        {"copper and steel", current, [](double x) { return x < 4 ? 0.1 * x : 0.4 + 4 * (x - 4); }, 0.1, 4, 1. / 40}};
    for (const auto& [name, variable, value, before, behind, ratio] : cases) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{
            .blocks = {2, 1, 1}, .cells = {4, 3, 3}, .pressure = [&](double x, double, double) {
                return value(x);
            }}.makeZones();
        for (Node& zone : zones) {
            for (Node& part : zone.children)
                if (part.label == "FlowSolution_t") {
                    part.children[1].name = variable;
                    part.children.push_back(array("Density", Reals(36, 7800)));
                    // A potential needs the electrical conductivity to be judged. The even
                    // temperature is written beside it and must not be mistaken for the field
                    // asked for.
                    if (variable == current) {
                        part.children.push_back(array(heat, Reals(36, 300)));
                        part.children.push_back(
                            array("ElectricalConductivity", Reals(36, &zone == &zones[0] ? 5e7 : 5e7 * ratio)));
                    }
                }
            zone.children.push_back({"FamilyName", "FamilyName_t", "Solids"});
        }
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = " + std::string(variable) +
            "\nEND\n");
        for (const char* extreme : {"minVal", "maxVal"}) {
            EXPECT_NEAR(calculate(extreme, "Block 1 to Block 2", "Slope X"), before, 0.01);
            EXPECT_NEAR(calculate(extreme, "Block 2 to Block 1", "Slope X"), behind, 0.01);
        }
    }
}

// A plate that is heated along the joint of its ends, on both sides of it or on one. All waves of which that is made
// up are balanced from cell to cell, and add nothing on the whole.
TEST_F(HeatBalances, GoOnBehindPeriodicSides) {
    constexpr int around = 6, deep = 3, high = 4;
    constexpr double upwards = -2; // K/m, on the whole
    // One block that is joined to itself, two blocks with a second joint between them, and the
    // hottest place moved from the joint into the middle of the first cell.
    for (const auto& [blocks, hottest] : {std::pair(1, 0.), {2, 0.}, {1, 0.5}}) {
        const auto temperature = [&](double x, double, double z) {
            double sum = 300 + upwards * z;
            // Six cells around can carry waves of 1, 2 and 3 periods. Each dies out downwards at
            // the rate at which the cells balance it: the bend along z equals that around.
            for (int waves = 1; waves <= around / 2; ++waves) {
                const double wave = 2 * std::numbers::pi * waves / around, growth = std::acosh(2 - std::cos(wave));
                // Over a whole turn each cosine adds up to zero, so the heat through the upper and
                // lower sides comes from the even slope alone: 2 * 6 * 3 = 36 W.
                sum += 20 * std::cos(wave * (x - hottest)) * std::exp(growth * (z - high));
            }
            return sum;
        };
        Nodes zones = BlockGrid{.blocks = {blocks, 1, 1},
                                .cells = {around / blocks, deep, high},
                                .pressure = temperature,
                                .isPeriodic = true}
                          .makeZones();
        for (Node& zone : zones)
            for (Node& part : zone.children)
                if (part.label == "FlowSolution_t") {
                    part.children[1].name = "Temperature";
                    const size_t count = std::get<Reals>(part.children[1].data).size();
                    part.children.push_back(array("ThermalConductivity", Reals(count, 1)));
                }
        open({base("Base", 3, zones)});
        EXPECT_NEAR(findHeatInto("High Z") / (upwards * around * deep), 1, 1e-3) << blocks << " " << hottest;
        EXPECT_NEAR(findHeatInto("Low Z") / (-upwards * around * deep), 1, 1e-3) << blocks << " " << hottest;
    }
}

// Beyond the joint no cell lies beside an edge.
TEST_F(HeatBalances, GoOnWhereWaterFlowsOverAStepIntoAnotherBlock) {
    constexpr int wide = 4, deep = 3, high = 4;
    Nodes zones = BlockGrid{.blocks = {2, 1, 1},
                            .cells = {wide, deep, high},
                            .pressure = [](double, double, double z) { return 300 + z; },
                            .hasVelocity = true,
                            .isUnstructured = true}
                      .makeZones();
    // Works for any array that has the same number of entries for each cell: one for the fields,
    // eight for the corners. It drops the cells with x and z below 2, 12 of the 48, and returns
    // how many are left.
    const auto keepCells = [&](auto& ofCells) { // all but those of the step
        const size_t each = ofCells.size() / (wide * deep * high);
        std::remove_reference_t<decltype(ofCells)> kept;
        for (size_t i = 0; i < ofCells.size(); ++i)
            if (const size_t cell = i / each; cell % wide >= 2 || cell / (wide * deep) >= 2)
                kept.push_back(ofCells[i]);
        ofCells = kept;
        return int64_t(kept.size() / each);
    };
    for (Node& zone : zones)
        for (Node& part : zone.children)
            if (part.label == "FlowSolution_t") {
                part.children[1].name = "Temperature";
                // Starts behind the location. Only the first zone has the step, the second one
                // keeps all its cells.
                for (size_t field = 1; field < part.children.size() && &zone == &zones[0]; ++field)
                    keepCells(std::get<Reals>(part.children[field].data));
            } else if (part.label == "Elements_t" && &zone == &zones[0]) {
                Longs corners = std::get<Longs>(part.children[0].data);
                // The number of cells stands in the zone as well and has to change with the
                // corners. These are copied before the section is replaced, as it holds them.
                const int64_t count = std::get<Longs>(zone.data)[1] = keepCells(corners);
                part = section("Cells", hexa8, {1, count}, {connectivity(corners)});
            }
    open({base("Base", 3, zones)});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    // The water gets warmer by 1 K/m upwards all over. The step must not disturb that at the upper
    // side of either block.
    for (const char* extreme : {"minVal", "maxVal"})
        EXPECT_NEAR(calculate(extreme, "High Z", "Slope Z"), 1, 1e-3);
}

} // namespace

// A block of metal in parts with stairs between them, as processors have them. Nothing but its own values tells which
// of these are one piece.
struct DividedMetal {
    static constexpr int length = 12, high = 8, wide = 4, parts = 3;
    // Corners of the cells that take the place of each hexahedron.
    struct Cut {
        const char* name;
        int type, corners;
        // Indices into the corners of a hexahedron, `corners` of them for each cell. 0 to 3 lie in
        // one layer along z, 4 to 7 in the next.
        std::vector<size_t> cells;
    };
    static inline const std::vector<Cut> cuts = {
        {"hexahedra", hexa8, 8, {0, 1, 2, 3, 4, 5, 6, 7}},
        {"prisms", 14, 6, {prismsAlongZ.begin(), prismsAlongZ.end()}},
        {"tetrahedra", 10, 4, {0, 1, 2, 6, 0, 2, 3, 6, 0, 3, 7, 6, 0, 7, 4, 6, 0, 4, 5, 6, 0, 5, 1, 6}}};

    // Only needed without a flow. If `findSpeed` is set, its speeds are written in place of
    // temperatures.
    std::function<double(double y)> findTemperature;
    bool isInHalves = false; // each of which has parts of its own, below and above its middle
    bool hasConductivity = true;
    std::function<double(double y, double z)> findSpeed{}; // of a flow along X, between walls where y and z are 0
    bool isWhole = false;

    // A flow is divided in two parts that alternate along the stairs. Metal is cut aslant into
    // three: the sum x + y / 2 + z reaches 11 + 3 + 3 = 17, so a sixth of it is 0, 1 or 2.
    int findPart(int x, int y, int z) const {
        if (isWhole || findSpeed)
            return isWhole ? 0 : ((x + z) / 2 + y) % 2;
        const int part = std::clamp((x + y / 2 + z) / 6, 0, parts - 1);
        // The upper half gets the numbers 3 to 5. No part then reaches across the middle, where
        // the lid begins.
        return isInHalves && 2 * y >= high ? parts + part : part;
    }

    Node makeZone(int part, const Cut& cut) const {
        std::map<std::array<int, 3>, int> nodes; // from 1
        Reals xyz[3], temperatures;
        Longs cells;
        Ints lowest;
        // Gives each place a number the first time it is met, counting from 1, and stores its
        // coordinates with it. The new number is worked out before the node goes in. Each part
        // counts for itself, so equal numbers in two parts mean nothing.
        const auto numberOf = [&](const std::array<int, 3>& place) {
            const auto [node, isNew] = nodes.try_emplace(place, int(nodes.size()) + 1);
            for (size_t c = 0; c < 3 && isNew; ++c)
                xyz[c].push_back(place[c]);
            // Nodes on the wall at y = 0, and for a flow also on the one at z = 0. As a node is
            // new only once, none is listed twice.
            if (isNew && (place[1] == 0 || (findSpeed && place[2] == 0)))
                lowest.push_back(node->second);
            return node->second;
        };
        const auto addCells = [&](int x, int y, int z) {
            static constexpr std::array<std::array<int, 2>, 4> around = {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
            double depth = 0, across = 0; // of a cell's middle
            for (size_t i = 0; i < cut.cells.size(); ++i) {
                // The rest of the division by 4 gives the corner within a layer, the quotient the
                // layer. So one table serves for all three kinds of cells.
                const auto& [right, up] = around[cut.cells[i] % 4];
                cells.push_back(numberOf({x + right, y + up, z + int(cut.cells[i] / 4)}));
                depth += double(y + up) / cut.corners;
                across += (z + double(cut.cells[i] / 4)) / cut.corners;
                // After the last corner of a cell, both sums are the coordinates of its middle.
                // They have to be set back for the next one.
                if (int(i + 1) % cut.corners == 0) {
                    temperatures.push_back(findSpeed ? findSpeed(depth, across) : findTemperature(depth));
                    depth = across = 0;
                }
            }
        };
        for (int x = 0; x < length; ++x)
            for (int y = 0; y < high; ++y)
                for (int z = 0; z < wide; ++z)
                    if (findPart(x, y, z) == part)
                        addCells(x, y, z);
        const size_t count = temperatures.size();
        Node values = solution("Values", {location("CellCenter"), array("Temperature", temperatures)});
        // Here `temperatures` holds speeds, so the solution is built anew and without a
        // temperature.
        if (findSpeed)
            values = solution("Values", {location("CellCenter"), array("Density", Reals(count, 1)),
                                         array("VelocityX", temperatures), array("VelocityY", Reals(count)),
                                         array("VelocityZ", Reals(count))});
        if (hasConductivity)
            values.children.push_back(array("ThermalConductivity", Reals(count, 1)));
        Node made =
            with(zone("Part " + std::to_string(part), {int64_t(nodes.size()), int64_t(count), 0},
                      {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                 {section("Cells", cut.type, {1, int64_t(count)}, {connectivity(cells)}), values});
        // Parts that touch no wall get no condition, as a list without points isn't one.
        return lowest.empty()
                   ? made
                   : with(made, {conditions({{"Cold", "BC_t", "BCWall", {{"PointList", "IndexArray_t", lowest}}}})});
    }
    Nodes makeZones(const Cut& cut) const {
        Nodes zones;
        // Has to cover all numbers that `findPart` gives: one, two, three or six parts.
        for (int part = 0; part < (isWhole ? 1 : findSpeed ? 2 : isInHalves ? 2 * parts : parts); ++part)
            zones.push_back(makeZone(part, cut));
        return zones;
    }
};

// It makes heat and gives it off below.
TEST_F(HeatBalances, AreThoseOfOnePieceWhereASolverHasDividedIt) {
    constexpr double made = 2;                  // W/m^3, with 1 W/m/K
    const auto findTemperature = [](double y) { // as a solver has balanced it in hexahedra
        // All the heat above passes the lowest side: 2 * 8 = 16 W/m^2. Over the half metre to the
        // middle of the first cell that makes 8 K, and the formula gives 2 * (4 - 0.125 + 0.125) =
        // 8 there. The eighth is the part that the cells need beyond the smooth curve.
        return 300 + made * (DividedMetal::high * y - y * y / 2 + 1. / 8);
    };
    // Prisms and tetrahedra take the same formula at their own middles, which fits them less
    // exactly. The limit of 2% has room for that.
    for (const DividedMetal::Cut& cut : DividedMetal::cuts)
        for (const bool hasConductivity : {true, false}) {
            SCOPED_TRACE(cut.name + std::string(hasConductivity ? "" : " of an unknown conductivity"));
            open({base("Base", 3, DividedMetal{findTemperature, false, hasConductivity}.makeZones(cut))});
            // 2 W/m^3 in 12 * 8 * 4 m^3 are 768 W, which all leave through the cold side.
            EXPECT_NEAR(-findHeatInto("Cold") / (made * DividedMetal::length * DividedMetal::high * DividedMetal::wide),
                        1, 0.02);
            EXPECT_EQ(allWarnings(), "");
        }
}

TEST_F(HeatBalances, AreNoOthersInAFlowWhereASolverHasDividedIt) {
    // Vanishes at both walls, and has no slope at y = 8 and z = 4, so these sides look like planes
    // of symmetry.
    const auto findSpeed = [](double y, double z) { return y * (16 - y) * z * (8 - z); };
    for (const DividedMetal::Cut& cut : DividedMetal::cuts) {
        SCOPED_TRACE(cut.name);
        std::vector<double> ofWhole;
        // The whole flow has to come first, since the divided one is compared with it. Its own
        // values only have to agree with themselves.
        for (const bool isWhole : {true, false}) {
            const DividedMetal flow{
                .findTemperature = {}, .hasConductivity = false, .findSpeed = findSpeed, .isWhole = isWhole};
            open({base("Base", 3, flow.makeZones(cut))});
            run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Velocity u\nEND\n");
            // The integrals and the steepest place on the walls, which are called Cold here, too.
            // The limit of 1e-4 leaves no room for a trace of the cuts.
            const std::vector found{calculate("areaInt_y", "Cold", "Slope Y"),
                                    calculate("areaInt_z", "Cold", "Slope Z"), calculate("maxVal", "Cold", "Slope Y")};
            if (isWhole)
                ofWhole = found;
            for (size_t i = 0; i < found.size(); ++i)
                EXPECT_NEAR(found[i] / ofWhole[i], 1, 1e-4) << i;
        }
    }
}

// Where a lid rubs or grease lies below it, each side keeps its own slope, however both are divided.
TEST_F(HeatBalances, TellWhatOnlyTouchesFromWhatASolverHasDivided) {
    // The half where `findPart` begins to count the upper parts. The turn or the jump lies just
    // there, between two layers of cells.
    constexpr double middle = DividedMetal::high / 2.;
    const struct {
        const char* name;
        double below, above, jump;
    } cases[] = {{"friction", 2, 1, 0}, {"grease", 1, 1, 3}};
    for (const auto& [name, below, above, jump] : cases)
        for (const DividedMetal::Cut& cut : DividedMetal::cuts) {
            SCOPED_TRACE(name + std::string(" in ") + cut.name);
            const auto findTemperature = [&](double y) {
                return 300 + (y < middle ? below * (y - middle) : jump + above * (y - middle));
            };
            // No conductivities differ and no families are given. The parts above and below have
            // to be told apart by the temperatures alone, while those within a half have to be
            // joined.
            open({base("Base", 3, DividedMetal{findTemperature, true}.makeZones(cut))});
            run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n"
                "PLANE:Below\n  Option = ZX Plane\n  Y = 3.9 [m]\nEND\n"
                "PLANE:Above\n  Option = ZX Plane\n  Y = 4.1 [m]\nEND\n");
            // The planes at 3.9 and 4.1 m cut the cells right beside the contact. A slope that was
            // smoothed across it would show up there first.
            EXPECT_NEAR(calculate("areaAve", "Below", "Slope Y"), below, 0.02);
            EXPECT_NEAR(calculate("areaAve", "Above", "Slope Y"), above, 0.02);
        }
}
