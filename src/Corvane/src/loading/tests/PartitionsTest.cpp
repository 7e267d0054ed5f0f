// A mesh in zones of any shape, as solvers write it that work on many processors. No file lists the joints between
// them.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>
#include <map>

using namespace yol;

namespace {

// In cells, each a cube with sides of 1, so these are also the measures of the mesh: 8 by 6 by 2.
constexpr int length = 8, height = 6, slices = 2;

using PartOf = int (*)(int i, int j, int k); // of a cell, from 0

// A flow that comes from above and spreads over the floor: each way its speed is as high as the place is far.
Node makeZone(int part, PartOf partOf) {
    // Cells of one zone share their nodes, but each zone numbers its own from 1. Nodes in a joint
    // are thus written once per zone, and only their equal places tell that the zones touch.
    std::map<std::array<int, 3>, int> nodes; // by their places
    Reals xyz[3], u, v, temperatures;
    Longs corners;
    Ints floor, side;
    for (int k = 0; k < slices; ++k)
        for (int j = 0; j < height; ++j)
            for (int i = 0; i < length; ++i) {
                if (partOf(i, j, k) != part)
                    continue;
                // The lower four corners go around the cell, then the upper four in the same
                // order, as CGNS wants them for a hexahedron. Another order would twist the cells.
                for (const int level : {k, k + 1})
                    for (const auto& [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
                        const std::array<int, 3> place{i + a, j + b, level};
                        // The number is worked out before the node goes in, so a new place gets
                        // the next one. For a known place emplace changes nothing and hands back
                        // the old number.
                        const auto [node, isNew] = nodes.emplace(place, int(nodes.size()) + 1);
                        corners.push_back(node->second);
                        // Coordinates are added just for new nodes, which keeps node n at index n
                        // - 1 of each array. The lists of the floor and the side hold each node
                        // once for the same reason.
                        for (size_t c = 0; c < 3 && isNew; ++c)
                            xyz[c].push_back(place[c]);
                        if (isNew && place[1] == 0)
                            floor.push_back(node->second);
                        if (isNew && place[0] == length)
                            side.push_back(node->second);
                    }
                // Values are those at the centres of cells: the cell with i = 3 gets 3.5. What u
                // gains along X, v loses along Y, so no mass appears or vanishes.
                u.push_back(i + 0.5);
                v.push_back(-j - 0.5);
                // Elsewhere it is 300 plus the X of the centre, but the last column has 307 + 1 =
                // 308 rather than 307.5.
                temperatures.push_back(300 + i + (i + 1 == length ? 1 : 0.5)); // it leaves as the last cell has it
            }
    const auto count = int64_t(u.size());
    Node made = with(zone("Part " + std::to_string(part + 1), {int64_t(nodes.size()), count, 0},
                          {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                     {section("Cells", hexa8, {1, count}, {connectivity(corners)}),
                      solution("Values", {location("CellCenter"), array("Density", Reals(u.size(), 1)),
                                          array("Pressure", u), array("VelocityX", u), array("VelocityY", v),
                                          array("VelocityZ", Reals(u.size())), array("Temperature", temperatures)})});
    // Floor goes in before Out, and the conditions become the last child of the zone. The test of
    // the wall's temperature finds the floor by that order. A zone that touches neither gets no
    // conditions.
    Nodes boundaries;
    if (!floor.empty())
        boundaries.push_back(verticesOf("Floor", floor));
    if (!side.empty()) {
        boundaries.push_back(verticesOf("Out", side));
        boundaries.back().data = "BCOutflow";
    }
    return boundaries.empty() ? made : with(made, {conditions(boundaries)});
}

// All sides of cells that lie on it, each once.
size_t countSidesOfOutline() {
    // Ends are sorted, so a side drawn from either end, or by two zones, counts once. This needs
    // both zones to give exactly the same coordinates.
    std::set<std::pair<std::array<float, 3>, std::array<float, 3>>> sides;
    for (const Geometry* part : GeometricZAQObject::find("/WIREFRAME:Wireframe")->getGeometry()) {
        const auto placeOf = [&](int end) {
            const Triplet& at = part->getVertices()[size_t(end)];
            return std::array{at[0], at[1], at[2]};
        };
        // Lines are pairs of indices into the vertices, hence the step of two.
        for (size_t i = 0; i < part->getLines().size(); i += 2)
            sides.insert(std::minmax(placeOf(part->getLines()[i]), placeOf(part->getLines()[i + 1])));
    }
    return sides.size();
}

// A layer of a fast wind that sinks a little, in so many columns of cells. All sides but one have a name.
Node makeLayer(int from, int to, int columns, int unnamed) {
    const int x = columns + 1, y = to - from + 1, z = slices + 1;
    Reals xyz[3], v;
    for (int k = 0; k < z; ++k)
        for (int j = from; j <= to; ++j)
            for (int i = 0; i < x; ++i) {
                // The length stays the same whatever the number of columns: 8 columns are 1 wide,
                // 5 are 1.6 wide. This is how the faces of two layers come not to match.
                xyz[0].push_back(double(length) * i / columns);
                xyz[1].push_back(j);
                xyz[2].push_back(k);
                // There is one more node than cells each way, so the last node of a row, column or
                // slice adds no value. Cells come in the order of the nodes, with i fastest.
                if (i < columns && j < to && k < slices)
                    v.push_back(-j - 0.5);
            }
    // First and last corner of each side, counted from 1: both ends in X, both in Z, then the
    // bottom (4) and the top (5).
    const Ints sides[] = {{1, 1, 1, 1, y, z}, {x, 1, 1, x, y, z}, {1, 1, 1, x, y, 1},
                          {1, 1, z, x, y, z}, {1, 1, 1, x, 1, z}, {1, y, 1, x, y, z}};
    Nodes named;
    for (int side = 0; side < 6; ++side)
        if (side != unnamed)
            named.push_back({"Side " + std::to_string(side),
                             "BC_t",
                             side < 2 ? "BCFarfield" : "BCSymmetryPlane",
                             {{"PointRange", "IndexRange_t", sides[side]}}});
    return with(zone("From " + std::to_string(from), {x, y, z, columns, to - from, slices, 0, 0, 0},
                     {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                {conditions(named), solution("Values", {location("CellCenter"), array("Density", Reals(v.size(), 1)),
                                                        array("VelocityX", Reals(v.size(), 100)), array("VelocityY", v),
                                                        array("VelocityZ", Reals(v.size()))})});
}

} // namespace

// Planes lie at round places, where faces are: partly in joints, and partly beside them.
TEST_F(CgnsWriters, HaveTheSameFlowHoweverAMeshIsDividedAmongProcessors) {
    // The first joint has a step: it lies at X = 4 below Y = 3 and at X = 5 above. The second
    // division gives ragged parts from 0 to 5, as the first term reaches (7 + 2 + 1) / 4 = 2 and
    // the other adds 3.
    const PartOf divisions[] = {[](int i, int j, int) { return int(i >= (j < 3 ? 4 : 5)); },
                                [](int i, int j, int k) { return (i + j % 3 + k) / 4 + (j + i % 2 > 3 ? 3 : 0); }};
    for (const PartOf partOf : divisions) {
        Nodes zones;
        for (int part = 0; part < (partOf == divisions[0] ? 2 : 6); ++part)
            zones.push_back(makeZone(part, partOf));
        open({base("Base", 3, zones)});
        for (int x = 1; x < length; ++x) {
            run("PLANE:Across\n  Option = YZ Plane\n  X = " + std::to_string(x) + " [m]\nEND\n");
            // Density is 1 and the speed across the plane equals its X, so at 4 m the flow is 4 *
            // 6 * 2 = 48. The sign depends on which way the plane faces, hence abs.
            EXPECT_NEAR(std::abs(evaluate("massFlow()@Across")), x * height * slices, 0.01 * x * height * slices)
                << "at " << x << " m, " << zones.size() << " zones";
        }
        // The last centres have 7.5, so the slope has to go on for half a cell to reach 8. A zone
        // with one column there can't find that slope by itself.
        EXPECT_NEAR(evaluate("areaAve(Pressure)@Out"), length, 0.02) << "some zones are one cell deep there";
        // Here the value of the last cell has to stay. Going on from 306.5 and 308 with their
        // slope would give 308.75.
        EXPECT_NEAR(evaluate("areaAve(Temperature)@Out"), 300 + length, 0.02);
    }
}

// It begins in the middle, in a joint without corners.
TEST_F(CgnsWriters, ShowWhereAFilterBeginsHoweverAMeshIsDividedAmongProcessors) {
    // Both divisions have a joint at X = 4, where the slope changes. The second also cuts each
    // half along a jagged line, which makes four zones.
    const PartOf divisions[] = {[](int i, int, int) { return int(i >= length / 2); },
                                [](int i, int j, int) { return 2 * int(i >= length / 2) + int(j + i % 2 > 2); }};
    for (const PartOf partOf : divisions) {
        Nodes zones;
        // The cell asked for lies just outside the mesh, but it still yields the highest part: 1,
        // then 2 + 1 = 3.
        for (int part = 0; part <= partOf(length, height, 0); ++part) {
            Node& zone = zones.emplace_back(makeZone(part, partOf));
            Nodes& fields = std::ranges::find(zone.children, "Values", &Node::name)->children;
            Reals& pressures = std::get<Reals>(std::ranges::find(fields, "Pressure", &Node::name)->data);
            // Pressure falls by 1 per metre up to the middle and by 20 behind it, and both lines
            // meet at -4. The centres beside the joint get -3.5 and -14.
            for (double& x : pressures)
                x = x < length / 2. ? -x : -length / 2. - 20 * (x - length / 2.);
        }
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n");
        // Both slopes have to appear unmixed. A plain difference across the joint would give -10.5
        // there, and neither limit would show that the sides are kept apart as well as both do
        // together.
        EXPECT_NEAR(calculate("maxVal", "Floor", "Slope X"), -1, 0.01) << zones.size() << " zones";
        EXPECT_NEAR(calculate("minVal", "Floor", "Slope X"), -20, 0.01) << zones.size() << " zones";
        // This plane cuts the last cells before the joint, where the steep side would show first
        // if it leaked over.
        run("PLANE:Before\n  Option = YZ Plane\n  X = 3.9 [m]\nEND\n");
        EXPECT_NEAR(calculate("areaAve", "Before", "Slope X"), -1, 0.01) << zones.size() << " zones";
    }
}

// Also where each zone has a single column of cells, which tells nothing of how a slope goes on to its sides.
TEST_F(CgnsWriters, HaveTheSlopesOfOneZoneHoweverAMeshIsDivided) {
    // One zone, then eight of one column each, then six: two that meet in a step and four single
    // columns. The whole mesh has to come first, as the others are compared with it.
    const PartOf divisions[] = {[](int, int, int) { return 0; }, [](int i, int, int) { return i; },
                                [](int i, int j, int) { return i < 4 ? int(i >= (j < 3 ? 1 : 2)) : i - 2; }};
    double whole = 0;
    for (const PartOf partOf : divisions) {
        Nodes zones;
        for (int part = 0; part <= partOf(length - 1, 0, 0); ++part) {
            Nodes& fields =
                std::ranges::find(zones.emplace_back(makeZone(part, partOf)).children, "Values", &Node::name)->children;
            const Reals &u = std::get<Reals>(std::ranges::find(fields, "VelocityX", &Node::name)->data),
                        &v = std::get<Reals>(std::ranges::find(fields, "VelocityY", &Node::name)->data);
            Reals& temperatures = std::get<Reals>(std::ranges::find(fields, "Temperature", &Node::name)->data);
            // It curves along X and grows with height, so a slope taken from too few cells shows.
            // The cell at i = 3, j = 0 has 300 + 12.25 * 1.5 / 8, about 302.3.
            for (size_t i = 0; i < u.size(); ++i)
                temperatures[i] = 300 + u[i] * u[i] * (1 - v[i]) / 8;
        }
        open({base("Base", 3, zones)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        const double along = calculate("areaAve", "Floor", "Slope X");
        // Only the division with one zone sets this, so its own comparison always holds and the
        // later ones count.
        whole = zones.size() == 1 ? along : whole;
        EXPECT_NEAR(along, whole, 1e-3 * whole) << zones.size() << " zones";
    }
}

// The temperature that the solver was told for the floor leads through the first cells, also where these lie in zones.
TEST_F(CgnsWriters, KnowTheTemperatureOfAWallHoweverAMeshIsDividedAmongProcessors) {
    const PartOf divisions[] = {[](int, int, int) { return 0; },
                                [](int i, int j, int) { return int(i >= (j < 3 ? 4 : 5)); }};
    for (const bool isTold : {false, true})
        for (const PartOf partOf : divisions) {
            Nodes zones;
            for (int part = 0; part <= partOf(length, 0, 0); ++part) {
                Node& zone = zones.emplace_back(makeZone(part, partOf));
                Nodes& fields = std::ranges::find(zone.children, "Values", &Node::name)->children;
                Reals temperatures;
                // The exponent is j, so the layers have 320, 304, 300.8 and so on: each is five
                // times nearer to 300 than the one below.
                for (const double v : std::get<Reals>(std::ranges::find(fields, "VelocityY", &Node::name)->data))
                    temperatures.push_back(300 + 20 * std::pow(0.2, -v - 0.5));
                std::ranges::find(fields, "Temperature", &Node::name)->data = temperatures;
                // This relies on makeZone putting the conditions last and the floor first in them,
                // and on each zone here reaching the floor.
                Node& floor = zone.children.back().children.front();
                floor.data = "BCWall";
                // A single value holds for the whole floor.
                if (isTold)
                    floor.children.push_back({"Kept",
                                              "BCDataSet_t",
                                              "BCWall",
                                              {{"DirichletData", "BCData_t", {}, {array("Temperature", Reals{350})}}}});
            }
            open({base("Base", 3, zones)});
            run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
            // The number doesn't matter. The question makes the slope at the wall needed, and with
            // it the warning that is looked for next.
            evaluate("areaInt(Slope Y)@Floor");
            // The warning has to be there when no temperature was given, and to be missing when
            // one was.
            EXPECT_EQ(allWarnings().find("thinner than the first cells") == std::string::npos, isTold)
                << zones.size() << " zones";
        }
}

// It looks like a wall beside all that runs along it.
TEST_F(CgnsWriters, HaveTheFlowBetweenZonesWhoseFacesDontMatchThoughNoJointIsListed) {
    // The layers meet at Y = 3, and the side left without a name is the top of the lower one and
    // the bottom of the upper one.
    open({base("Base", 3, {makeLayer(0, 3, 8, 5), makeLayer(3, height, 5, 4)})});
    run("PLANE:Between\n  Option = ZX Plane\n  Y = 3 [m]\nEND\n");
    // The cells beside the joint have -2.5 and -3.5, so 3 passes between them, over 8 * 2. The
    // fast wind runs along the plane and adds nothing.
    EXPECT_NEAR(std::abs(evaluate("massFlow()@Between")), 3 * length * slices, 0.01 * 3 * length * slices);
}

TEST_F(CgnsWriters, ShowTheOutlineOfAWholeMeshHoweverItIsDividedAmongProcessors) {
    // A box has four edges each way: 4 * (8 + 6 + 2) = 64 sides of cells. The joint in two parts
    // runs 6 up and 1 across, on both faces, and has 4 corners that each run through 2 slices: 14
    // + 8 = 22.
    constexpr size_t around = 4 * (length + height + slices), joint = 2 * (height + 1) + 4 * slices;
    const PartOf inTwo = [](int i, int j, int) { return int(i >= (j < 3 ? 4 : 5)); },
                 inSix = [](int i, int j, int k) { return (i + j % 3 + k) / 4 + (j + i % 2 > 3 ? 3 : 0); };
    Nodes zones;
    for (int part = 0; part < 6; ++part)
        zones.push_back(makeZone(part, inSix));
    open({base("Base", 3, zones)});
    EXPECT_EQ(countSidesOfOutline(), around);

    zones = {makeZone(0, inTwo), makeZone(1, inTwo)};
    open({base("Base", 3, zones)});
    EXPECT_EQ(countSidesOfOutline(), around);
    const std::string first = TROVDI::instance()->getImp("", "")->getDomainNames().front();
    run("WIREFRAME:Wireframe\n  Domain List = " + first + "\nEND\n");
    // Around the first zone it is 4 + 1 below, 5 above and 6 on either side, so 22 on each of two
    // faces. Six corners through 2 slices add 12, which makes 56.
    EXPECT_EQ(countSidesOfOutline(), 2 * (5 + 5 + 2 * height) + 6 * slices) << "a zone by itself ends at the joint";
    run("WIREFRAME:Wireframe\n  Domain List = All Domains\nEND\n");
    EXPECT_EQ(countSidesOfOutline(), around) << "and no longer once the other is back";

    // Without a velocity the second zone no longer counts as flow. Its temperature is the old
    // Density, the child after the location; just the shape matters here, not the value.
    for (Node& part : zones[1].children)
        if (part.label == "FlowSolution_t")
            part.children = {location("CellCenter"), array("Temperature", std::get<Reals>(part.children[1].data))};
    open({base("Base", 3, zones)});
    // The joint now parts two different things, so its 22 sides are drawn too: 86 in all.
    EXPECT_EQ(countSidesOfOutline(), around + joint) << "metal beside a flow";
}
