// What a CGNS file says exactly counts before what others would mean by the same.

#include "Corvane/src/loading/tests/CgnsWriters.h"
#include "Corvane/src/store/NoNumbers.h"

#include <functional>
#include <numbers>
#include <numeric>

using namespace yol;

namespace {

// CGNS tells units in the order mass, length, time, temperature, angle. The two sets differ only
// in the length, which reaches pressure as well: kg/(mm s^2) is 1000 Pa, so 0.007 in the second
// set is 7 Pa in the first.
const std::vector<std::string> si = {"Kilogram", "Meter", "Second", "Kelvin", "Radian"},
                               millimetres = {"Kilogram", "Millimeter", "Second", "Kelvin", "Radian"};

// Takes the arrays by value, so the lattice that a caller passes keeps its own numbers and may be
// used again. Each node has to hold Reals, or std::get throws; nodes of another kind, such as
// units, may therefore only join the list after the scaling. What is in "more" becomes children of
// each array, not of the list.
Nodes scaled(Nodes arrays, double factor, const Nodes& more = {}) {
    for (Node& node : arrays) {
        for (double& value : std::get<Reals>(node.data))
            value *= factor;
        node = with(node, more);
    }
    return arrays;
}

} // namespace

// A fence between two cells, which share its nodes. Its two faces differ only in the way round.
TEST_F(CgnsWriters, GiveAWallWithoutThicknessTheCellsOnBothSides) {
    // In a lattice of 3 x 2 x 2 nodes x runs fastest, so nodes 2, 5, 8 and 11 are those at x = 1.
    // Both cells use them, and nothing in the connectivity itself separates the two sides of the
    // fence.
    const Node cells =
        section("Cells", hexa8, {1, 2}, {connectivity({1, 2, 5, 4, 7, 8, 11, 10, 2, 3, 6, 5, 8, 9, 12, 11})});
    // Face 3 goes from node 2 along y and then along z, which gives a normal along +x, out of the
    // first cell. Face 4 has the same corners backwards and looks along -x, out of the second
    // cell. This order is all that assigns a face to one of the cells.
    const Node faces = section("Faces", quad4, {3, 4}, {connectivity({2, 5, 11, 8, 8, 11, 5, 2})});
    const Node flow = solution("Flow", {location("CellCenter"), array("Pressure", Reals{106, 96})});
    // Both openings have the same mesh and flow and differ only in how the faces are named: first
    // one name for each side, then one name for both.
    const auto openWith = [&](const Nodes& named) {
        open({base("Base", 3,
                   {with(zone("Air", {12, 2, 0}, lattice(3, 2, 2)), {cells, faces, flow, conditions(named)})})});
    };
    // Each face must take the pressure of the cell that it looks out of: 106 Pa on 1 m^2 pushes
    // along +x, 96 Pa along -x. A mean of both cells at the shared nodes would give 101 on either
    // side.
    openWith({condition("Front", "FaceCenter", {3, 3}), condition("Back", "FaceCenter", {4, 4})});
    EXPECT_NEAR(evaluate("force_x()@Front"), 106, 1e-3);
    EXPECT_NEAR(evaluate("force_x()@Back"), -96, 1e-3);
    // With both faces under one name the forces add up to 106 - 96 = 10 and the areas to 1 + 1 =
    // 2. The last two checks tell whether the faces kept their opposite normals: the integral of
    // Normal X cancels to 0, while the mean of its magnitude stays 1.
    openWith({condition("Fence", "FaceCenter", {3, 4})});
    EXPECT_NEAR(evaluate("force_x()@Fence"), 10, 1e-3);
    EXPECT_NEAR(evaluate("area()@Fence"), 2, 1e-6);
    EXPECT_NEAR(evaluate("areaAve(abs(Normal X))@Fence"), 1, 1e-6);
    EXPECT_NEAR(evaluate("areaInt(Normal X)@Fence"), 0, 1e-6);
}

// Whatever lies where such a range is cut off, it isn't what was meant.
TEST_F(CgnsWriters, MayNameBoundariesBeyondTheirZoneWhichAreLeftOutWithAWord) {
    // Ranges list the lowest i, j, k and then the highest, counted from 1. "Low" is the side i = 1
    // with 2 x 2 faces. The others leave the block in different ways: "Too High" begins inside but
    // runs to j = 9, "Behind" asks for the seventh layer of faces across i, and "Before" starts at
    // 0.
    const Node wide = conditions(
        {condition("Low", "Vertex", {1, 1, 1, 1, 3, 3}), condition("Too High", "Vertex", {4, 1, 1, 4, 9, 3}),
         condition("Behind", "IFaceCenter", {7, 1, 1, 7, 2, 2}), condition("Before", "Vertex", {0, 1, 1, 0, 3, 3})});
    // The cube is element 1, so these two squares are elements 2 and 3. "Sides" names just them, 1
    // m^2 each. "Lost" starts at element 3, which exists, and goes on to 90, which doesn't.
    const Node faces = section("Faces", quad4, {2, 3}, {connectivity({1, 2, 4, 3, 5, 6, 8, 7})});
    const Node ofElements =
        conditions({condition("Sides", "FaceCenter", {2, 3}), condition("Lost", "FaceCenter", {3, 90})});
    open({base("Base", 3, {units(si), with(block("Wide"), {wide}), cube({hexahedron(), faces, ofElements})})});
    EXPECT_NEAR(calculate("area", "Low"), 4, 1e-6);
    EXPECT_NEAR(calculate("area", "Sides"), 2, 1e-6);
    // A boundary that is partly in range isn't trimmed to the part that exists: there must be no
    // object of its name, and the warnings must contain the name so that a user learns which one
    // is gone.
    for (const char* name : {"Too High", "Behind", "Before", "Lost"}) {
        EXPECT_NE(allWarnings().find(name), std::string::npos) << name;
        EXPECT_EQ(GeometricZAQObject::find(name), nullptr) << name;
    }
}

// "wall:1" turns into "wall 1", which the second boundary is called already. The one whose name
// needs no change keeps it, though it comes later in the file, and the other gets " Boundary"
// appended. The areas tell them apart: 3 x 2 = 6 for the floor of the block, 2 x 2 = 4 for its
// side.
TEST_F(CgnsWriters, MeanABoundaryByItsNameBesideOneWhoseNameBecomesTheSame) {
    const Node sides = conditions(
        {condition("wall:1", "Vertex", {1, 1, 1, 1, 3, 3}), condition("wall 1", "Vertex", {1, 1, 1, 4, 3, 1})});
    open({base("Base", 3, {units(si), with(block("Wide"), {sides})})});
    EXPECT_NEAR(calculate("area", "wall 1"), 6, 1e-5);
    EXPECT_NEAR(calculate("area", "wall 1 Boundary"), 4, 1e-5);
}

// In CGNS, units and data classes hold for what lies below their node until a node further down
// says otherwise. Each way here overrides the SI units of the base at another depth, and has to
// arrive at the same volume of 1 m^3 and pressure of 7 Pa.
TEST_F(CgnsWriters, GiveZonesAndSingleArraysUnitsOfTheirOwn) {
    const Node normalised{"DataClass", "DataClass_t", "NormalizedByDimensional"};
    // A conversion turns a stored number into scale * number + offset. The pressure 1 becomes 5 *
    // 1 + 2 = 7, and a coordinate of 2 becomes 0.5 * 2 + 0 = 1.
    const auto factors = [](double scale, double offset) {
        return Node{"Factors", "DataConversion_t", Reals{scale, offset}};
    };
    // The zone has 2 x 2 x 2 vertices and one cell; the last three sizes are the boundary
    // vertices, which are 0 in a structured zone. The nodes for the zone as a whole become its
    // children, while those for one array must already be attached to the grid or the pressure
    // that comes in.
    const auto write = [&](const Nodes& ofZone, Nodes grid, const Node& pressure) {
        Node all = with(zone("Cube", {2, 2, 2, 1, 1, 1, 0, 0, 0}, std::move(grid)), ofZone);
        return with(all, {solution("Values", {pressure})});
    };
    const Nodes metres = lattice(2, 2, 2);
    // The units are added after the scaling because scaled() expects Reals in each node of the
    // list. As a member of the grid they apply to the coordinates but not to the pressure beside
    // it.
    Nodes withUnits = scaled(metres, 1000);
    withUnits.push_back(units(millimetres));
    // In "grid" the coordinates are 1000 mm while the pressure stays in the SI units of the base.
    // In "zone" both are in the units with millimetres, hence 0.007. In "array" only the pressure
    // is, so the coordinates are plain metres. In "normalised" the class stands at the zone and
    // the factors at each array.
    const std::map<std::string, Node> ways = {
        {"grid", write({}, withUnits, array("Pressure", Reals(8, 7)))},
        {"zone", write({units(millimetres)}, scaled(metres, 1000), array("Pressure", Reals(8, 0.007)))},
        {"array", write({}, metres, with(array("Pressure", Reals(8, 0.007)), {units(millimetres)}))},
        {"normalised", write({normalised}, scaled(metres, 2, {factors(0.5, 0)}),
                             with(array("Pressure", Reals(8, 1)), {factors(5, 2)}))}};
    // "Other" stands before the cube and has no units of its own. Its pressure must remain 7 Pa in
    // each way, which would fail if the units of one zone were applied to its neighbours.
    for (const auto& [way, own] : ways) {
        open({base("Base", 3,
                   {units(si), with(block("Other"), {solution("Values", {array("Pressure", Reals(36, 7))})}), own})});
        EXPECT_NEAR(calculate("volume", "Cube"), 1, 1e-6) << way;
        EXPECT_NEAR(calculate("volumeAve", "Cube", "Pressure"), 7, 1e-6) << way;
        EXPECT_NEAR(calculate("volumeAve", "Other", "Pressure"), 7, 1e-6) << way;
    }
    open({base("Base", 3, {ways.at("grid")})}); // only the mesh has units
    // Dividing by a quantity with a unit tests the unit along with the number: a volume without
    // one, or one in mm^3, wouldn't give a plain 1. The pressure has no units in this file and
    // still has to come out as 7 Pa.
    EXPECT_NEAR(evaluate("volume()@Cube / 1 [m^3]"), 1, 1e-6);
    EXPECT_NEAR(evaluate("volumeAve(Pressure)@Cube / 1 [Pa]"), 7, 1e-6);
}

// A vertex that no cell has may hold anything.
TEST_F(CgnsWriters, LeaveWhatIsNoNumberAfterARunThatBlewUp) {
    // Spoils one coordinate and one pressure in each of two zones and returns the warnings that
    // follow. Both arguments count from 0. Places 0 to 11 belong to the two cells, while 12 is the
    // extra vertex that no cell uses, so each argument decides whether its defect matters.
    const auto write = [this](size_t place, size_t value) {
        Reals pressure(13, 7);
        pressure[value] = INFINITY;
        const auto part = [&](const char* name, int firstX) {
            // The lattice has 12 nodes. One more number on each axis makes the 13 vertices that
            // the size of the zone promises, and the cells made by hexahedra() don't refer to the
            // last one. The NAN goes into the y axis alone, so one missing coordinate is enough to
            // leave a vertex without a place.
            Nodes places = lattice(3, 2, 2, firstX);
            for (Node& axis : places)
                std::get<Reals>(axis.data).push_back(0);
            std::get<Reals>(places[1].data)[place] = NAN;
            return with(zone(name, {13, 2, 0}, places),
                        {hexahedra(3, 2, 2), solution("Values", {array("Pressure", pressure)})});
        };
        {
            // The object must outlive the opening and the evaluations, and the inner block ends
            // its life before the warnings are read. "Duct" is evaluated twice on purpose: the
            // expected counts are those of 26 vertices in two zones, so a second look at a zone
            // mustn't add to them.
            const NoNumbers::Sums ofCommand;
            open({base("Base", 3, {part("Duct", 0), part("Tank", 9)})});
            for (const char* place : {"Duct", "Tank", "Duct"})
                evaluate(std::string("ave(Pressure)@") + place);
        }
        return allWarnings();
    };
    // Both defects sit at the vertex that no cell has, so nothing is said.
    EXPECT_EQ(write(12, 12), "");
    // Vertex 0 belongs to a cell and has no place, once in each zone: 2 of 13 + 13 = 26. The
    // infinite pressure still sits at the unused vertex and isn't mentioned. The size of the list
    // confirms that one warning covers both zones.
    EXPECT_NE(write(0, 12).find("2 of the 26 vertices of 'Duct', 'Tank' have no place"), std::string::npos)
        << allWarnings();
    EXPECT_EQ(warnings.size(), 1u);
    // Now the coordinate is missing only at the unused vertex, and the infinite pressure is at a
    // vertex of a cell. An infinite value counts as no value, just like NAN.
    EXPECT_NE(write(12, 5).find("'Pressure' has no value at 2 of the 26 vertices of 'Duct', 'Tank'"), std::string::npos)
        << allWarnings();
    EXPECT_EQ(warnings.size(), 1u);
}

// Some meshers write each cell as a hexahedron with repeated corners. The test cuts a cube into
// six tetrahedra of that form and asks whether named faces still find their cells and whether the
// faces between cells still cancel.
TEST_F(CgnsWriters, WriteTetrahedraAsCollapsedHexahedra) {
    Longs corners;
    // The six tetrahedra share the diagonal from node 1 to node 8, and the pairs walk once round
    // the other six corners: 2, 4, 3, 7, 5, 6 and back to 2. Each is written with its third corner
    // twice and with node 8 four times in place of the upper square, for example 1 2 4 4 8 8 8 8.
    for (const auto& [b, c] : {std::pair{2, 4}, {4, 3}, {3, 7}, {7, 5}, {5, 6}, {6, 2}})
        corners.insert(corners.end(), {1, b, c, c, 8, 8, 8, 8});
    const Node cells = section("Cells", hexa8, {1, 6}, {connectivity(corners)});
    // Both ways describe the top of the cube as the triangles 5 7 8 and 5 6 8, which are faces of
    // two of the tetrahedra. As squares one repeats its last corner and the other its first, so a
    // reader that drops only a repeated last corner would miss the second.
    const std::map<std::string, Node> lids = {
        {"triangles", section("Lid", tri3, {7, 8}, {connectivity({5, 7, 8, 5, 6, 8})})},
        {"squares", section("Lid", quad4, {7, 8}, {connectivity({5, 7, 8, 8, 5, 5, 6, 8})})}};
    for (const auto& [way, lid] : lids) {
        open({base("Base", 3, {cube({cells, lid})})});
        EXPECT_NEAR(calculate("area", "Lid"), 1, 1e-6) << way;
    }
    // Without a lid in the file, the outer faces have to be found from the cells. Twelve triangles
    // of 0.5 m^2 make 6. Were the inner triangles not recognised as shared by two collapsed cells,
    // the area would be larger.
    open({base("Base", 3, {cube({cells})})});
    EXPECT_NEAR(calculate("area", "Cube Outer Faces"), 6, 1e-6);
}

// A list of vertices doesn't say which faces are meant: a face on an edge of the body may have its
// vertices in several lists. The expected areas tell how such faces are shared out, once for a
// zone that lists its cells and once for a structured block.
TEST_F(CgnsWriters, NameTheVerticesOfBoundariesThatTouch) {
    // Both ends are included. In a lattice of 4 x 2 x 2 nodes, steps of 4 from node 1 give 1, 5,
    // 9, 13, the nodes at x = 0, and from node 4 those at x = 3.
    const auto numbers = [](int first, int last, int step = 1) {
        Ints all;
        for (int vertex = first; vertex <= last; vertex += step)
            all.push_back(vertex);
        return all;
    };
    // A structured zone names a vertex by i, j and k, counted from 1, so each number becomes
    // three. Node 13 becomes 12 % 4 + 1 = 1, 12 / 4 % 2 + 1 = 2 and 12 / 8 + 1 = 2. The divisors
    // hold only for the lattice of 4 x 2 x 2.
    const auto indices = [](const Ints& vertices) {
        Ints all;
        for (const int vertex : vertices)
            all.insert(all.end(), {(vertex - 1) % 4 + 1, (vertex - 1) / 4 % 2 + 1, (vertex - 1) / 8 + 1});
        return all;
    };
    // "Walls" lists all 16 vertices, so the faces at both ends also have their corners in it. The
    // channel has an outer area of 14, and 12 is expected for the walls: the faces of "Inlet" and
    // "Outlet" must go to the more specific names.
    const std::map<std::string, Node> ways = {
        {"elements", with(zone("Channel", {16, 3, 0}, lattice(4, 2, 2)),
                          {hexahedra(4, 2, 2),
                           conditions({verticesOf("Inlet", numbers(1, 16, 4)), verticesOf("Outlet", numbers(4, 16, 4)),
                                       verticesOf("Walls", numbers(1, 16))})})},
        {"block", with(zone("Channel", {4, 2, 2, 3, 1, 1, 0, 0, 0}, lattice(4, 2, 2)),
                       {conditions({verticesOf("Inlet", indices(numbers(1, 16, 4))),
                                    verticesOf("Outlet", indices(numbers(4, 16, 4))),
                                    verticesOf("Walls", indices(numbers(1, 16)))})})}};
    for (const auto& [way, channel] : ways) {
        open({base("Base", 3, {channel})});
        EXPECT_NEAR(calculate("area", "Inlet"), 1, 1e-6) << way;
        EXPECT_NEAR(calculate("area", "Outlet"), 1, 1e-6) << way;
        EXPECT_NEAR(calculate("area", "Walls"), 12, 1e-6) << way;
    }
    // One boundary may also be a part of another.
    open({base("Base", 3,
               {with(zone("Box", {18, 4, 0}, lattice(3, 3, 2)),
                     {hexahedra(3, 3, 2),
                      conditions({verticesOf("Skin", numbers(1, 18)), verticesOf("Lid", numbers(10, 18))})})})});
    // The lid is the top of a box of 2 x 2 x 1 cells, 4 m^2. The skin has 2 * 4 + 4 * 2 = 16 and
    // includes the lid, unlike the walls of the channel above, which leave out their ends. A rule
    // that simply gives each face to the smaller list would yield 12 here.
    EXPECT_NEAR(calculate("area", "Lid"), 4, 1e-6);
    EXPECT_NEAR(calculate("area", "Skin"), 16, 1e-6);
}

// Here the lists name cells rather than vertices. A cell in a corner has several outer faces and
// appears in several lists, so the right face has to be chosen for each name. With a single layer
// every cell touches the floor and the roof and is thus in the list of the walls, the hardest
// case.
TEST_F(CgnsWriters, NameTheCellsBesideBoundaries) {
    for (const int layers : {1, 3}) {
        Ints inlet, outlet, walls;
        for (int cell = 0; cell < 9 * layers; ++cell) {
            // Cells run along x first, then y, then z, with 3 x 3 in a layer. Cell 13, counted
            // from 0, has i = 1, j = 1, k = 1 and with three layers is the only one in none of the
            // lists.
            const int i = cell % 3, j = cell / 3 % 3, k = cell / 9;
            // The middle column in x touches neither end; the others go to the inlet or the
            // outlet. The next condition is separate and not an alternative, since a cell such as
            // the first belongs to both an end and the walls.
            if (i != 1)
                (i == 0 ? inlet : outlet).push_back(cell + 1);
            if (j != 1 || k == 0 || k == layers - 1)
                walls.push_back(cell + 1);
        }
        const auto cellsOf = [](const char* name, const Ints& list) {
            return with(verticesOf(name, list), {location("CellCenter")});
        };
        open({base("Base", 3,
                   {with(zone("Box", {16 * (layers + 1), 9 * layers, 0}, lattice(4, 4, layers + 1)),
                         {hexahedra(4, 4, layers + 1), conditions({cellsOf("Inlet", inlet), cellsOf("Outlet", outlet),
                                                                   cellsOf("Walls", walls)})})})});
        // An end has 3 faces in each layer. The walls have 9 on the floor, 9 on the roof and 3 in
        // each layer on each of two sides, which makes 24 for one layer and 36 for three. A face
        // given to two names, or to the wrong one, would change these sums.
        EXPECT_NEAR(calculate("area", "Inlet"), 3 * layers, 1e-5);
        EXPECT_NEAR(calculate("area", "Outlet"), 3 * layers, 1e-5);
        EXPECT_NEAR(calculate("area", "Walls"), 18 + 6 * layers, 1e-5);
    }

    // The second part mixes both kinds: the inlet is a list of the 9 cells with the lowest x, and
    // the floor a list of the 16 vertices at z = 0. Three of the inlet's cells also stand on the
    // floor, and those floor faces must not end up in the inlet.
    Ints inlet, floor;
    for (int i = 1; i <= 27; i += 3)
        inlet.push_back(i);
    for (int vertex = 1; vertex <= 16; ++vertex)
        floor.push_back(vertex);
    open({base("Base", 3,
               {with(zone("Box", {64, 27, 0}, lattice(4, 4, 4)),
                     {hexahedra(4, 4, 4), conditions({with(verticesOf("Inlet", inlet), {location("CellCenter")}),
                                                      verticesOf("Floor", floor)})})})});
    // Reads the sets of faces of the loaded mesh directly, because areas by name wouldn't show
    // what became of the faces without one. A box of 3 x 3 x 3 cells has 54 outer faces; after 9
    // for each of the two names the last set must hold the remaining 36.
    TROVDIImp& file = *TROVDI::instance()->getImp("", "");
    const trovdi::DIDomainGeometry mesh = file.getDomainGeometry(file.getDomainNames()[0]);
    std::vector<int> sizes;
    for (const trovdi::DIFaceSet& faces : mesh.faceSets)
        sizes.push_back(faces.count);
    EXPECT_EQ(sizes, (std::vector{9, 9, 54 - 2 * 9})) << "each face is in one";
}

// Eight cubes of 1 m beside 27 smaller ones. The joint comes in two parts, which have nodes in common.
TEST_F(CgnsWriters, GiveCellValuesThatGoOnWhereFacesDontMatch) {
    // The lambda below captures both flags by reference, so each must be set before openBoth()
    // builds the blocks anew.
    bool hasWall = false, isListedOnce = false;
    // Makes a block of 2 m with the given number of cells along each edge, starting at x = from.
    // The joint is on its last layer of nodes if it starts at 0 and on its first otherwise, so the
    // two blocks meet at x = 2. Cells are 1 m long in one and 2/3 m in the other.
    const auto box = [&](const char* name, const char* neighbour, int cells, double from) {
        const int nodes = cells + 1, side = from > 0 ? 1 : nodes;
        Nodes grid = scaled(lattice(nodes, nodes, nodes), 2.0 / cells);
        for (double& x : std::get<Reals>(grid[0].data))
            x += from;
        Reals pressure;
        // The pressure at the middle of each cell is 10 x + y. A linear field makes the value at
        // the joint known exactly, whatever the sizes of the cells on either side.
        for (int cell = 0; cell < cells * cells * cells; ++cell)
            pressure.push_back(10 * (from + (cell % cells + 0.5) * 2 / cells) +
                               (cell / cells % cells + 0.5) * 2 / cells);
        Nodes joints;
        // The parts cover the nodes 1 to 2 and 2 to the last one in z, so the row 2 is in both.
        // That row lies at z = 1 m in the left block but at 2/3 m in the right one: the parts
        // don't end in the same place either.
        for (const auto& [low, high] : {std::pair{1, 2}, {2, nodes}})
            joints.push_back({"Joint " + std::to_string(low),
                              "GridConnectivity_t",
                              neighbour,
                              {{"GridConnectivityType", "GridConnectivityType_t", "Abutting"},
                               {"PointRange", "IndexRange_t", Ints{side, 1, low, side, nodes, high}}}});
        // Takes the joint away from the right block only, so that the left one alone tells of it.
        if (isListedOnce && from > 0)
            joints.clear();
        Nodes walls;
        if (hasWall)
            walls.push_back(
                {"Plate", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{side, 1, 1, side, nodes, nodes}}}});
        return with(zone(name, {nodes, nodes, nodes, cells, cells, cells, 0, 0, 0}, grid),
                    {solution("Values", {location("CellCenter"), array("Pressure", pressure)}),
                     {"Joints", "ZoneGridConnectivity_t", {}, joints},
                     {"Conditions", "ZoneBC_t", {}, walls}});
    };
    const auto openBoth = [&] { open({base("Base", 3, {box("Left", "Right", 2, 0), box("Right", "Left", 3, 2)})}); };
    // Index 14 of the 3 x 3 x 3 nodes of the left block is the one with i = 2, j = 1, k = 1 from
    // 0, at x = 2, y = 1, z = 1 m. It is the centre of the joint and lies on the row that both
    // parts have in common.
    const auto inTheMiddle = [&] { return scalar("Pressure", *store.getLoadedDomains().begin()).at(14); };
    hasWall = true;
    openBoth();
    // With a wall over the joint the node may use only the cells on its own side. Their middles
    // are at x = 1.5, and their mean y is 1, so 15 + 1 = 16. Without the wall the field continues
    // and the node has 10 * 2 + 1 = 21.
    EXPECT_NEAR(inTheMiddle(), 16, 1e-4) << "from one side alone";
    hasWall = false;
    openBoth();
    EXPECT_NEAR(inTheMiddle(), 21, 1e-4);
    isListedOnce = true;
    openBoth();
    EXPECT_NEAR(inTheMiddle(), 21, 1e-4) << "the joint is listed for one of the blocks";
    // The limit of -1 m is below the lowest x, so the volume takes in both blocks. Together they
    // are 4 x 2 x 2 m with a surface of 2 * (8 + 8 + 4) = 40. Were the faces of the joint counted
    // as outside, each side would add another 4.
    run("VOLUME:Whole\n  Option = Isovolume\n  Variable = X\n  Isovolume Intersection Mode = Above Value\n"
        "  Value 1 = -1 [m]\nEND\n");
    EXPECT_NEAR(evaluate("sum(Area)@Whole"), 40, 1e-4) << "of the whole box";
}

// Two blocks side by side carry a third one, whose cells are longer.
TEST_F(CgnsWriters, GiveBlocksThatMeetAtAJointOneValueThere) {
    const auto range = [](const char* called, const Ints& ends) { return Node{called, "IndexRange_t", ends}; };
    // A length of 4 marks the block on top, which lies between z = 0 and 1 at 300 Pa. The two of
    // length 2 are moved down by 1 m and have 100 Pa. With 3 cells the upper block has nodes at
    // 4/3 and 8/3 m, the lower ones at whole metres, so they don't match.
    const auto box = [&](const char* name, int firstX, double length, int cells, const Nodes& joints) {
        Nodes grid = lattice(cells + 1, 3, 2);
        for (double& x : std::get<Reals>(grid[0].data))
            x = firstX + length / cells * x;
        const bool isAbove = length == 4;
        for (double& z : std::get<Reals>(grid[2].data))
            z -= isAbove ? 0 : 1;
        return with(zone(name, {cells + 1, 3, 2, cells, 2, 1, 0, 0, 0}, grid),
                    {solution("Values", {location("CellCenter"),
                                         array("Pressure", Reals(size_t(2 * cells), isAbove ? 300 : 100))}),
                     {"Joints", "ZoneGridConnectivity_t", {}, joints}});
    };
    // A joint of this kind gives only the range on its own side. Which faces lie opposite has to
    // be found from where they are.
    const auto abut = [&](const char* other, const Ints& ends) {
        return Node{other,
                    "GridConnectivity_t",
                    other,
                    {{"GridConnectivityType", "GridConnectivityType_t", "Abutting"}, range("PointRange", ends)}};
    };
    // This kind gives the ranges on both sides. The transform 1, 2, 3 says that the axes of both
    // blocks run alike, so node (3, j, k) of one is node (1, j, k) of the other.
    const auto join = [&](const char* other, int side, int otherSide) {
        return Node{other,
                    "GridConnectivity1to1_t",
                    other,
                    {range("PointRange", {side, 1, 1, side, 3, 2}),
                     range("PointRangeDonor", {otherSide, 1, 1, otherSide, 3, 2}),
                     {"Transform", "\"int[IndexDimension]\"", Ints{1, 2, 3}}}};
    };
    // "Left" and "Right" meet at x = 2 m, but the top block divides its own range at its second
    // node, x = 4/3 m. Its ranges thus don't end where the blocks below do, and its middle cell
    // stands on both of them.
    open({base("Base", 3,
               {box("Left", 0, 2, 2, {join("Right", 3, 1), abut("Top", {1, 1, 2, 3, 3, 2})}),
                box("Right", 2, 2, 2, {join("Left", 1, 3), abut("Top", {1, 1, 2, 3, 3, 2})}),
                box("Top", 0, 4, 3, {abut("Left", {1, 1, 1, 2, 3, 1}), abut("Right", {2, 1, 1, 4, 3, 1})})})});
    // Nodes at z = 0 belong to the joint with the upper block and should have about the mean of
    // 100 and 300, seen from each block. The one at x = 2 is the difficult one, since three blocks
    // meet there. Comparing with 0 exactly works because the z values are small whole numbers.
    for (const std::string& domain : TROVDI::instance()->getImp("", "")->getDomainNames()) {
        const std::vector<float> pressure = scalar("Pressure", domain);
        const TripletYOLVector& nodes = store.getGeometry(domain)->getVertices();
        for (size_t i = 0; i < nodes.size(); ++i)
            if (nodes[i].z() == 0) {
                EXPECT_NEAR(pressure[i], 200, 10) << domain << " at " << nodes[i].x();
            }
    }
}

// A hole of 2 x 2 cubes ends in the bottom of a plenum, whose cells are twice as high. Around its mouth all is at rest.
TEST_F(CgnsWriters, GiveTheMouthOfAHoleWhatFlowsThroughIt) {
    // The kinds differ in how the two blocks are tied: by ranges on both sides, by the range on
    // the own side only, the same with a wall over it, with larger cells in the plenum, and with a
    // note that the solver averages at the joint.
    enum class Joint { Listed, BySide, WithWall, Unequal, MixingPlane };
    // Builds the hole, which reaches from 0 to 2 m across, or the plenum from -2 to 4 m; first ==
    // 0 tells which. Only the plenum of the unequal kind has steps of 2 m and thus 3 cells across
    // instead of 6. The hole lies between z = -2 and 0, the plenum between 0 and 4.
    const auto box = [](const char* name, const char* neighbour, int first, int last, Joint kind) {
        const bool isHole = first == 0;
        const int step = kind == Joint::Unequal && !isHole ? 2 : 1, cells = (last - first) / step, nodes = cells + 1;
        Nodes grid = lattice(nodes, nodes, 3);
        for (double& x : std::get<Reals>(grid[0].data))
            x = first + step * x;
        for (double& y : std::get<Reals>(grid[1].data))
            y = first + step * y;
        for (double& z : std::get<Reals>(grid[2].data))
            z = isHole ? z - 2 : 2 * z;
        Reals pressure, speed, density;
        for (int cell = 0; cell < 2 * cells * cells; ++cell) {
            // The division is one of integers, so layer is 0 or 1 although it is stored as a
            // double. The middles of the cells are at z = -1.5 and -0.5 in the hole and at 1 and 3
            // in the plenum.
            const double x = first + step * (cell % cells + 0.5), y = first + step * (cell / cells % cells + 0.5),
                         layer = cell / (cells * cells), z = isHole ? layer - 1.5 : 2 * layer + 1;
            // Above the hole the pressure is 100 + 10 z and would be 100 at the mouth. Around it
            // are 5000 Pa at rest, so that even a small share of a cell beside the mouth would
            // show in the results.
            const bool flows = x > 0 && x < 2 && y > 0 && y < 2;
            pressure.push_back(flows ? 100 + 10 * z : 5000);
            speed.push_back(flows ? 10 : 0);
            density.push_back(1.5);
        }
        // Finds the nodes of the mouth, which lies between 0 and 2 m. The plenum starts at -2, so
        // with steps of 1 m they are 3 to 5 and with steps of 2 m they are 2 to 3. In the hole
        // they are simply the first to the last. The joint is on the top layer of the hole and the
        // bottom layer of the plenum.
        const int low = isHole ? 1 : 1 - first / step, high = isHole ? nodes : low + 2 / step, side = isHole ? 3 : 1;
        const auto range = [](const char* called, int from, int to, int k) {
            return Node{called, "IndexRange_t", Ints{from, from, k, to, to, k}};
        };
        Node joint{
            "Mouth",
            "GridConnectivity_t",
            neighbour,
            {{"GridConnectivityType", "GridConnectivityType_t", "Abutting"}, range("PointRange", low, high, side)}};
        // The fixed ranges of the other side, 3 to 5 in the plenum and 1 to 3 in the hole, hold
        // for steps of 1 m, which both blocks have in this kind.
        if (kind == Joint::Listed)
            joint = {joint.name,
                     "GridConnectivity1to1_t",
                     neighbour,
                     {range("PointRange", low, high, side),
                      isHole ? range("PointRangeDonor", 3, 5, 1) : range("PointRangeDonor", 1, 3, 3),
                      {"Transform", "\"int[IndexDimension]\"", Ints{1, 2, 3}}}};
        if (kind == Joint::MixingPlane)
            joint.children.push_back({"Kind", "GridConnectivityProperty_t", {}, {{"Means", "AverageInterface_t"}}});
        Nodes walls;
        if (kind == Joint::WithWall)
            walls.push_back({"Lid", "BC_t", "BCWall", {range("PointRange", low, high, side)}});
        return with(zone(name, {nodes, nodes, 3, cells, cells, 2, 0, 0, 0}, grid),
                    {solution("Values", {location("CellCenter"), array("Pressure", pressure), array("Density", density),
                                         array("VelocityX", Reals(speed.size(), 0)),
                                         array("VelocityY", Reals(speed.size(), 0)), array("VelocityZ", speed)}),
                     {"Joints", "ZoneGridConnectivity_t", {}, {joint}},
                     {"Conditions", "ZoneBC_t", {}, walls}});
    };
    struct Way {
        const char* name;
        Joint joint;
        double inHole, inPlenum; // the pressure on each side
    };
    // Where the flow goes on, both sides have the 100 Pa that the slope gives at z = 0. Behind a
    // lid or at a mixing plane each side keeps the value of its nearest cells: 100 - 10 * 0.5 = 95
    // in the hole and 100 + 10 * 1 = 110 in the plenum.
    for (const auto& [name, kind, inHole, inPlenum] : {Way{"faces that are listed", Joint::Listed, 100, 100},
                                                       {"faces in one place", Joint::BySide, 100, 100},
                                                       {"a lid", Joint::WithWall, 95, 110},
                                                       {"a mixing plane", Joint::MixingPlane, 95, 110},
                                                       {"larger faces beyond", Joint::Unequal, 100, 100}}) {
        SCOPED_TRACE(name);
        open({base("Base", 3, {box("Hole", "Plenum", 0, 2, kind), box("Plenum", "Hole", -2, 4, kind)})});
        // The flow is 1.5 kg/m^3 * 10 m/s * 4 m^2 = 60 kg/s from either side, in each of the ways.
        // Only its size is compared, as its sign depends on which side looks at it. The resting
        // cells around the mouth would lower it if they were mixed in.
        for (const auto& [side, pressure] : {std::pair{"Hole Mouth", inHole}, {"Plenum Mouth", inPlenum}}) {
            EXPECT_NEAR(calculate("areaAve", side, "Pressure"), pressure, 1e-4) << side;
            EXPECT_NEAR(std::abs(calculate("massFlow", side)), 1.5 * 10 * 4, 1e-4) << side;
        }
    }
}

// Two cubes of slow air before four prisms of fast air, whose triangles lie on their faces. A plate may cover the
// first.
TEST_F(CgnsWriters, ListTheNodesOfAJointWhoseFacesDontMatch) {
    // Whether the joint also lists the matching nodes of the neighbour, whether the zones have
    // elements for the faces on it, and whether a plate covers part of it. The plate is named by
    // its face elements, so hasPlate needs hasFaces.
    struct Way {
        const char* name;
        bool tellsPairs, hasFaces, hasPlate;
    };
    // The two lists of nodes are the two ends of a zone in x: the joint, and the wall opposite to
    // it. Cells and faces are sections whose element numbers follow each other, so the plate can
    // name its faces by number.
    struct Box {
        const char *name, *neighbour;
        double speed;
        int firstX;
        Ints joint, end; // nodes
        Node cells, faces;
        Ints plate; // its first and last face
    };
    // With two nodes along x, the odd nodes are at the lower x and the even ones at the higher.
    // The left zone has its joint on the even ones and the right zone on the odd ones.
    const Ints lowX = {1, 3, 5, 7, 9, 11}, highX = {2, 4, 6, 8, 10, 12};
    constexpr int prism6 = 14;
    const Box boxes[] = {
        {"Left",
         "Right",
         10,
         0,
         highX,
         lowX,
         section("Cells", hexa8, {1, 2}, {connectivity({1, 2, 4, 3, 5, 6, 8, 7, 5, 6, 8, 7, 9, 10, 12, 11})}),
         section("Faces", quad4, {3, 4}, {connectivity({2, 4, 8, 6, 6, 8, 12, 10})}),
         {3, 3}},
        {"Right",
         "Left",
         20,
         1,
         lowX,
         highX,
         section("Cells", prism6, {1, 4},
                 {connectivity({1, 3, 5, 2, 4, 6, 3, 7, 5, 4, 8, 6, 5, 7, 9, 6, 8, 10, 7, 11, 9, 8, 12, 10})}),
         section("Faces", tri3, {5, 8}, {connectivity({1, 5, 3, 3, 5, 7, 5, 9, 7, 7, 9, 11})}),
         {5, 6}}};
    // The first four ways combine the two ways to list nodes with the presence of faces; the last
    // two add the plate. Squares on one side and two triangles for each of them on the other mean
    // that no face of one zone equals one of the other, even though the nodes lie in the same
    // places.
    for (const Way& way :
         {Way{"nodes", false, false, false}, Way{"pairs of nodes", true, false, false},
          Way{"nodes, and faces of their own", false, true, false},
          Way{"pairs, and faces of their own", true, true, false}, Way{"nodes around a plate", false, true, true},
          Way{"pairs around a plate", true, true, true}}) {
        SCOPED_TRACE(way.name);
        Nodes zones;
        for (const Box& box : boxes) {
            Node joint{
                "Joint",
                "GridConnectivity_t",
                box.neighbour,
                {{"GridConnectivityType", "GridConnectivityType_t", way.tellsPairs ? "Abutting1to1" : "Abutting"},
                 {"PointList", "IndexArray_t", box.joint}}};
            // The list of the zone's own far end serves as the list of the neighbour here. Both
            // zones number their nodes alike, so the low nodes of the left zone have the same
            // numbers as the nodes of the right zone's joint, and the other way round.
            if (way.tellsPairs)
                joint.children.push_back({"PointListDonor", "IndexArray_t", box.end});
            Nodes walls = {{"End", "BC_t", "BCWall", {{"PointList", "IndexArray_t", box.end}}}};
            if (way.hasPlate)
                walls.push_back(condition("Plate", "FaceCenter", box.plate));
            // The cubes are 2 cells and the prisms 4. This is both the size of the zone and the
            // length of each array of values in cells.
            const int count = box.firstX == 0 ? 2 : 4;
            const auto everywhere = [&](const char* name, double value) {
                return array(name, Reals(size_t(count), value));
            };
            zones.push_back(
                with(zone(box.name, {12, count, 0}, lattice(2, 2, 3, box.firstX)),
                     {solution("Values", {location("CellCenter"), everywhere("Density", 1),
                                          everywhere("Pressure", 10 * box.speed), everywhere("VelocityX", box.speed),
                                          everywhere("VelocityY", 0), everywhere("VelocityZ", 0)}),
                      {"Joints", "ZoneGridConnectivity_t", {}, {joint}},
                      conditions(walls),
                      box.cells}));
            if (way.hasFaces)
                zones.back().children.push_back(box.faces);
        }
        open({base("Base", 3, zones)});
        for (const Box& box : boxes) {
            const std::string side = std::string(box.name) + " Joint";
            // The joint has two squares of 1 m^2 and the density is 1. An open square has the mean
            // speed (10 + 20) / 2 = 15, while the one under the plate keeps that of its own cells.
            // This gives 30 without a plate, and with one 25 on the left and 35 on the right. The
            // pressure is ten times the speed, so its mean over 2 m^2 is 10 * flow / 2.
            const double flow = 15 + (way.hasPlate ? box.speed : 15);
            EXPECT_NEAR(std::abs(calculate("massFlow", side.c_str())), flow, 1e-4) << side;
            EXPECT_NEAR(calculate("areaAve", side.c_str(), "Pressure"), 5 * flow, 1e-3) << side;
        }
    }
}

// A cube and two prisms that have no nodes in common.
TEST_F(CgnsWriters, JoinTwoPartsOfAZoneWhoseFacesDontMatch) {
    // Appends a second lattice, 1 m further along x, to the same three arrays. Nodes 9 to 16
    // belong to it, and those at x = 1 exist twice: 2, 4, 6, 8 for the cube and 9, 11, 13, 15 for
    // the prisms. Each axis must grow by the same number of values.
    Nodes grid = lattice(2, 2, 2);
    const Nodes behind = lattice(2, 2, 2, 1);
    for (size_t axis = 0; axis < 3; ++axis)
        std::ranges::copy(std::get<Reals>(behind[axis].data), std::back_inserter(std::get<Reals>(grid[axis].data)));
    // Both joints name "Box", the zone in which they are, as their neighbour. The other side must
    // be looked for within the same zone.
    const auto joint = [](const char* name, const Ints& nodes) {
        return Node{
            name,
            "GridConnectivity_t",
            "Box",
            {{"GridConnectivityType", "GridConnectivityType_t", "Abutting"}, {"PointList", "IndexArray_t", nodes}}};
    };
    constexpr int prism6 = 14;
    open(
        {base("Base", 3,
              {with(zone("Box", {16, 3, 0}, grid),
                    {hexahedron(),
                     section("Prisms", prism6, {2, 3}, {connectivity({9, 11, 13, 10, 12, 14, 11, 15, 13, 12, 16, 14})}),
                     solution("Values", {location("CellCenter"), array("Pressure", Reals{100, 200, 200})}),
                     {"Joints",
                      "ZoneGridConnectivity_t",
                      {},
                      {joint("Front", {2, 4, 6, 8}), joint("Back", {9, 11, 13, 15})}}})})});
    // The cube has 100 Pa and the prisms 200, and each side must have their mean. With its own
    // cells alone a side would have 100 or 200.
    for (const char* side : {"Box Front", "Box Back"})
        EXPECT_NEAR(calculate("areaAve", side, "Pressure"), 150, 1e-3) << side;
}

TEST_F(CgnsWriters, KeepTheCellsOfNeighboursInARind) {
    // The numbers tell how many entries before and after the zone's own are only copies from a
    // neighbour. They are still in the arrays and must be skipped there.
    const auto rind = [](int before, int after) { return Node{"Rind", "Rind_t", Ints{before, after}}; };
    Nodes grid = lattice(2, 2, 3);
    grid.push_back(rind(0, 4));
    // The grid has 12 vertices, the last 4 of which are in the rind. The zone's own cell uses the
    // first 8, and the cell of the neighbour stands on top of it with nodes 5 to 12.
    const Longs own = {1, 2, 4, 3, 5, 6, 8, 7}, ofNeighbour = {5, 6, 8, 7, 9, 10, 12, 11};
    for (const bool isFirst : {false, true}) {
        Longs corners = isFirst ? ofNeighbour : own;
        // Puts the second cell behind the first, in either order. Both uses of the condition name
        // the same vector, since choosing between two const variables of one type makes no copy;
        // the two iterators therefore belong together.
        corners.insert(corners.end(), (isFirst ? own : ofNeighbour).begin(), (isFirst ? own : ofNeighbour).end());
        const Node sizes = isFirst ? rind(1, 0) : rind(0, 1);
        open({base("Base", 3,
                   {with(zone("Cube", {8, 1, 0}, grid),
                         {with(section("Cells", hexa8, {1, 2}, {connectivity(corners)}), {sizes}),
                          solution("Values", {location("CellCenter"), sizes,
                                              array("Pressure", isFirst ? Reals{9, 7} : Reals{7, 9})})})})});
        // The cell of the neighbour has a pressure of 9 and comes first or last in both the
        // connectivity and the values. If it were kept, the volume would be 2 and the mean 8. If
        // only one of the two were trimmed at the wrong end, the mean would be 9.
        EXPECT_NEAR(calculate("volume", "Cube"), 1, 1e-6);
        EXPECT_NEAR(calculate("volumeAve", "Cube", "Pressure"), 7, 1e-6);
    }
}

// Several fields lay claim to the names that the program itself needs. The vector made from
// VelocityX, Y and Z takes "Velocity", and the number of that name becomes "Velocity 2".
// "Pressure" must be the field spelled exactly so, with 7, although "pressure" and
// "PressureStatic" stand before it with other values.
TEST_F(CgnsWriters, NameOtherFieldsLikeThoseThatEverythingNeeds) {
    const auto values = [](const char* name, double value) { return array(name, Reals(8, value)); };
    open({base("Base", 3,
               {cube({hexahedron(),
                      solution("Values", {values("Velocity", 5), values("pressure", 1), values("PressureStatic", 2),
                                          values("Pressure", 7), values("VelocityX", 3), values("VelocityY", 4),
                                          values("VelocityZ", 0)})})})});
    EXPECT_EQ(variable("Velocity").type, 3);
    EXPECT_NEAR(calculate("volumeAve", "Cube", "Velocity u"), 3, 1e-6);
    EXPECT_NEAR(calculate("volumeAve", "Cube", "Velocity 2"), 5, 1e-6);
    EXPECT_NEAR(calculate("volumeAve", "Cube", "Pressure"), 7, 1e-6);
}

// A file may leave out the units of what everybody knows, and of its means, extremes and parts.
TEST_F(CgnsWriters, TellWhatANameIsTheMeanOf) {
    // The base has no units, so what is expected here follows from the names alone. A mean, a
    // maximum or the root of a mean square has the unit of the quantity itself. A mean square or a
    // variance would have its square and gets no unit, and neither do source terms, of which the
    // name doesn't tell enough.
    const std::map<std::string, std::string> units = {{"PressureMean", "Pa"},
                                                      {"Max_Pressure", "Pa"},
                                                      {"PressureRootMeanSquare", "Pa"},
                                                      {"PressureMeanSquare", ""},
                                                      {"PressurePrime2Mean", ""},
                                                      {"PressureVariance", ""},
                                                      {"VelocityRMSX", "m s^-1"},
                                                      {"HeatFluxRadiative", "W m^-2"},
                                                      {"ConvectiveHeatFlux", "W m^-2"},
                                                      {"TemperatureMean", "K"},
                                                      {"TemperatureRMS", "K"},
                                                      {"SourceTermsMean", ""},
                                                      {"TemperatureRootMeanSquare", "K"}};
    Nodes fields = {array("Pressure", Reals(8, 1))};
    for (const auto& [name, expected] : units)
        fields.push_back(array(name, Reals(8, 2)));
    open({base("Base", 3, {cube({hexahedron(), solution("Values", fields)})})});
    for (const auto& [name, expected] : units)
        EXPECT_EQ(variable(name.c_str()).units, expected) << name;
    // 2 K from the mean are no -271 C.
    for (const auto& [name, isDifference] :
         {std::pair("TemperatureMean", "False"), {"TemperatureRMS", "True"}, {"TemperatureRootMeanSquare", "True"}})
        EXPECT_EQ(value(std::string("/SCALAR VARIABLE:") + name, "Is Temperature Difference"), isDifference) << name;
}

TEST_F(CgnsWriters, SayThatQuadraticElementsKeepTheirCorners) {
    constexpr int hexa20 = 18;
    const Longs corners = {1, 2, 4, 3, 5, 6, 8, 7};
    // Twelve more nodes make the 20 of a quadratic hexahedron. All of them are node 1, which is
    // far from the middle of most edges, so the volume is 1 only if they are left out and the
    // corners alone shape the cell.
    const auto withMiddles = [&](Longs nodes) {
        nodes.insert(nodes.end(), 12, 1);
        return connectivity(nodes);
    };
    // In a mixed section each element starts with its type, so the number goes before the corners.
    // With middles, it has to be in place before they are appended, as the calls below do.
    const auto typed = [&](int type) {
        Longs nodes = corners;
        nodes.insert(nodes.begin(), type);
        return nodes;
    };
    const Node atNodes = solution("Values", {array("Pressure", Reals(8, 1))}),
               inCells = solution("Values", {location("CellCenter"), array("Pressure", Reals(1, 1))});
    // A warning is due where values at nodes are lost with the middles. It isn't due for a mixed
    // section that holds only linear cells, nor where the values are in the cells, which lose
    // nothing.
    const struct {
        const char* what;
        Node cells, values;
        bool losesValues;
    } cases[] = {{"quadratic", section("Cells", hexa20, {1, 1}, {withMiddles(corners)}), atNodes, true},
                 {"among others", section("Cells", mixed, {1, 1}, {withMiddles(typed(hexa20))}), atNodes, true},
                 {"linear", section("Cells", mixed, {1, 1}, {connectivity(typed(hexa8))}), atNodes, false},
                 {"in cells", section("Cells", hexa20, {1, 1}, {withMiddles(corners)}), inCells, false}};
    for (const auto& [what, cells, values, losesValues] : cases) {
        open({base("Base", 3, {cube({cells, values})})});
        EXPECT_EQ(allWarnings().find("quadratic elements") != std::string::npos, losesValues) << what;
        EXPECT_NEAR(evaluate("volume()@Cube"), 1, 1e-6) << what;
    }
}

// Names that end like the components of a vector may be those of a tensor, or tell how far values spread along each
// axis, or how well a solid conducts.
TEST_F(CgnsWriters, NameWhatIsNoVectorLikeOne) {
    // Shorter lists leave the rest of the six names null, and the loop below skips those. The
    // first four groups must stay numbers, although each has names that end in X, Y and Z or in
    // pairs of them.
    const struct {
        const char* names[6];
        const char* vector; // "" for scalars
    } cases[] = {{{"ReynoldsStressXX", "ReynoldsStressXY", "ReynoldsStressXZ", "ReynoldsStressYY", "ReynoldsStressYZ",
                   "ReynoldsStressZZ"},
                  ""},
                 {{"tau_xx", "tau_xy", "tau_xz", "tau_yy", "tau_yz", "tau_zz"}, ""},
                 {{"VelocityRMSX", "VelocityRMSY", "VelocityRMSZ", "VarianceX", "VarianceY", "VarianceZ"}, ""},
                 {{"ThermalConductivityX", "ThermalConductivityY", "ThermalConductivityZ"}, ""},
                 {{"HeatFluxX", "HeatFluxY", "HeatFluxZ"}, "HeatFlux"},
                 {{"source_terms_x", "source_terms_y", "source_terms_z"}, "source_terms"}};
    for (const auto& [names, vector] : cases) {
        Nodes fields = {array("Pressure", Reals(8, 1))};
        for (const char* const name : names)
            if (name)
                fields.push_back(array(name, Reals(8, 2)));
        open({base("Base", 3, {cube({hexahedron(), solution("Values", fields)})})});
        const auto& variables = TROVDI::instance()->getVariableInfoMap("");
        // A group that does form a vector is only looked up by the name of the vector. For the
        // others the number of variables must equal that of the fields written, which shows that
        // no vector was added beside them, and each must have a single component.
        if (*vector) {
            EXPECT_EQ(variable(vector).type, 3) << vector;
            continue;
        }
        EXPECT_EQ(variables.size(), fields.size());
        for (const Node& field : fields)
            EXPECT_EQ(variable(field.name.c_str()).type, 1) << field.name;
    }
}

// A mean of lengths, a flux with a sign, or another species.
TEST_F(CgnsWriters, KeepANumberBesideTheVectorOfItsName) {
    // The components 0, 3 and 4 have a magnitude of 5, which is told apart from the lone numbers
    // -2 and 5 of the same name. For the heat flux the number keeps its name and the vector is
    // called "HeatFlux XYZ". For the velocity it is the vector that keeps the plain name.
    open({base("Base", 3,
               {cube({hexahedron(),
                      solution("Values", {array("HeatFluxX", Reals(8, 0)), array("HeatFluxY", Reals(8, 3)),
                                          array("HeatFluxZ", Reals(8, 4)), array("HeatFlux", Reals(8, -2)),
                                          array("Velocity", Reals(8, 5)), array("VelocityX", Reals(8, 0)),
                                          array("VelocityY", Reals(8, 3)), array("VelocityZ", Reals(8, 4))})})})});
    EXPECT_EQ(calculate("maxVal", "Cube", "HeatFlux"), -2);
    EXPECT_EQ(calculate("maxVal", "Cube", "HeatFlux Y"), 3);
    EXPECT_EQ(calculate("maxVal", "Cube", "HeatFlux XYZ"), 5);
    EXPECT_EQ(variable("Velocity").type, 3) << "which flows";
}

// Where X is along the radius and Y around it, a quarter turn makes each the other.
TEST_F(CgnsWriters, WarnOfTensorsInTurnedCopies) {
    open({base(
        "Base", 3,
        {cube({hexahedron(), solution("Values", {array("StressXX", Reals(8, 2)), array("StressYY", Reals(8, 0)),
                                                 array("StressZZ", Reals(8, 1)), array("TAUXX", Reals(8, 2)),
                                                 array("TAUXY", Reals(8, 2)), array("HEATFLUX", Reals(8, 3))})})})});
    // Four instances round Z turn the copies by a quarter each. The warnings are cleared after
    // this, so the checks see only what the calculations add.
    run("DATA READER:\n  CASE: Case file1\n    DOMAIN: Cube\n      Number of Data Instances = 4\n"
        "      Rotation Axis Type = Principal Axis\n      Principal Axis = Z\n    END\n  END\nEND\n");
    warnings.clear();
    EXPECT_NEAR(calculate("volumeAve", "Cube", "StressZZ"), 1, 1e-6);
    EXPECT_EQ(allWarnings(), "") << "along the axis";
    // "HEATFLUX" ends in X only because the word does. It stands beside "TAUXX" and "TAUXY", also
    // in capitals, whose last letters are axes.
    EXPECT_NEAR(calculate("volumeAve", "Cube", "HEATFLUX"), 3, 1e-6);
    EXPECT_EQ(allWarnings(), "") << "a word";
    // Stress along X is 2 and along Y 0, so in a copy turned by a quarter the number no longer
    // belongs to the X of the whole. The component along Z above is unchanged by the turn and must
    // not be warned of.
    for (const std::string tensor : {"StressXX", "TAUXX"}) {
        calculate("volumeAve", "Cube", tensor.c_str());
        EXPECT_NE(allWarnings().find('\'' + tensor + "' is told along the axes"), std::string::npos) << allWarnings();
    }
}

// A film of vapour, one layer of cells thick: no vertex has half of its value.
TEST_F(CgnsWriters, TellTheVapourInTheCellsOfAMixture) {
    // The block has 3 cells along x and 2 x 2 across, and the film is the middle layer of 4 cells.
    // A vertex beside it has the mean of 0.75 and 0, 0.375, so a limit of 0.5 tested at vertices
    // would find no vapour. The density of 250 is that of a quarter of liquid.
    Reals vapour, density;
    for (int cell = 0; cell < 12; ++cell) {
        vapour.push_back(cell % 3 == 1 ? 0.75 : 0);
        density.push_back(cell % 3 == 1 ? 250 : 1000);
    }
    open({base("Base", 3,
               {units(si),
                with(block("Valve"),
                     {solution("Values", {location("CellCenter"), array("Volume Fraction", vapour),
                                          array("Density", density), array("VelocityX", Reals(12, 2)),
                                          array("VelocityY", Reals(12, 0)), array("VelocityZ", Reals(12, 0))})})})});
    // The inlet lies in the first layer, where the density is 1000: 1000 * 2 m/s * 4 m^2 = 8000.
    // Mixing in the film's 250 would lower it. "Percent" checks that an expression of a value in
    // cells is also taken from the cells.
    run("PLANE:Inlet\n  Option = YZ Plane\n  X = 0 [m]\nEND\n"
        "USER SCALAR VARIABLE:Percent\n  Recipe = Expression\n  Expression = 100 * Volume Fraction\nEND\n");
    EXPECT_NEAR(evaluate("massFlow()@Inlet"), -8000, 1e-2) << "that of the mixture, where there is no vapour";

    // The limits are pasted into the command as they are, and the one for "Between Values" brings
    // the line for the second value along. Volumes are those of whole layers: 4 for the film and 8
    // for the rest. X is 1 to 2 m in the middle layer, so a limit of 1.4 cuts it; it counts only
    // when the volume is inclusive.
    const struct {
        const char *variable, *mode, *limits, *inclusive;
        double volume;
    } cases[] = {{"Volume Fraction", "Above Value", "0.5", "Off", 4},
                 {"Volume Fraction", "Above Value", "0.5", "On", 4},
                 {"Volume Fraction", "Below Value", "0.5", "Off", 8},
                 {"Volume Fraction", "Between Values", "0.7\n  Value 2 = 0.8", "Off", 4},
                 {"Percent", "Above Value", "50", "Off", 4},
                 {"X", "Above Value", "1.4 [m]", "Off", 4}, // whole elements
                 {"X", "Above Value", "1.4 [m]", "On", 8}};
    for (const auto& each : cases) {
        run(std::string("VOLUME:Part\n  Option = Isovolume\n  Variable = ") + each.variable +
            "\n  Isovolume Intersection Mode = " + each.mode + "\n  Value 1 = " + each.limits +
            "\n  Inclusive = " + each.inclusive + "\nEND\n");
        EXPECT_NEAR(evaluate("volume()@Part"), each.volume, 1e-5)
            << each.variable << " " << each.mode << " " << each.limits << ", Inclusive " << each.inclusive;
    }
}

// Where a liquid boils, solvers hold its pressure at that of the vapour: here from x = 1 to 1.7 m.
TEST_F(CgnsWriters, HoldAValueInManyCells) {
    constexpr double vapour = 2338.8;
    Reals xyz[3], pressure;
    // There are 21 x 4 x 4 nodes, so 21 leads to the next y and 84 to the next z. The powers make
    // the spacing in y and z uneven, so weights between cells aren't simple halves and rounding
    // has a chance to push a value off the level.
    for (int node = 0; node < 21 * 4 * 4; ++node) {
        xyz[0].push_back(0.1 * (node % 21));
        xyz[1].push_back(std::pow(node / 21 % 4, 1.3));
        xyz[2].push_back(std::pow(node / 84, 1.7));
    }
    // The largest of the three terms is 0 for the cells 10 to 16 along x, which reach from 1.0 to
    // 1.7 m. Outside them the pressure grows by 1000 Pa for each cell, in both directions, so
    // nothing in the file is below that of the vapour.
    for (int cell = 0; cell < 20 * 3 * 3; ++cell)
        pressure.push_back(vapour + 1000 * std::max({0, 10 - cell % 20, cell % 20 - 16}));
    open({base("Base", 3,
               {with(zone("Water", {21, 4, 4, 20, 3, 3, 0, 0, 0},
                          {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                     {solution("Fields", {location("CellCenter"), array("Pressure", pressure)})})})});
    run("PLANE: Cut\n Option = XY Plane\n Z = 2 [m]\nEND\nISOSURFACE: Boiling\n Value = 2338.8 [Pa]\nEND\n");
    // No point of the cut may fall below the level, not even by rounding, although many cells have
    // exactly this value. The surface at the level has one sheet at each end of the region, each
    // of 3^1.3 * 3^1.7 = 27 m^2. The region between, where the value is the level everywhere, must
    // not add any area.
    EXPECT_EQ(calculate("countTrue", "Cut", "Pressure < 2338.8 [Pa]"), 0);
    EXPECT_NEAR(calculate("area", "Boiling"), 2 * xyz[1].back() * xyz[2].back(), 1e-3) << "at both ends";
}

// A flow that turns where x is 1 m, and is strained at 3 m.
TEST_F(CgnsWriters, TellOnlyWhatAFlowKeeps) {
    // The file has only density and momentum, so the velocity must be found by dividing. It is 1,
    // -x z and (2 - x) y, which makes its invariant Q = x (2 - x): 1 where x is 1, and -3 where x
    // is 3.
    constexpr double density = 2;
    Reals momentum[3];
    for (int v = 0; v < 4 * 3 * 3; ++v) {
        const double x = v % 4, y = v / 4 % 3, z = v / 12;
        momentum[0].push_back(density);
        momentum[1].push_back(-density * x * z);
        momentum[2].push_back(density * (2 - x) * y);
    }
    open({base(
        "Base", 3,
        {units(si),
         with(block("Hill"),
              {solution("Values",
                        {array("Density", Reals(36, density)), array("MomentumX", momentum[0]),
                         array("MomentumY", momentum[1]), array("MomentumZ", momentum[2]),
                         array("EnergyStagnationDensity", Reals(36, 5)), array("ReynoldsStressXX", Reals(36, 1)),
                         array("SkinFrictionMagnitude", Reals(36, 1)),
                         array("RotatingPressureStagnation", Reals(36, 1)), array("VorticityPhi", Reals(36, 1))})})})});
    // The largest third component is (2 - 0) * 2 = 4, at x = 0 and y = 2. A result of 8 would mean
    // that momentum was taken for velocity.
    EXPECT_NEAR(calculate("maxVal", "Hill", "Velocity w"), 4, 1e-5);
    EXPECT_NEAR(calculate("maxVal", "Hill", "Velocity.Invariant Q"), 1, 1e-4);
    // The curl along Z is -z, so its gradient along Z is -1 everywhere. Asking for both extremes
    // also tests the nodes at the sides, where a derivative of a derivative has neighbours on one
    // side only.
    run("USER VECTOR VARIABLE:Bend\n  Recipe = Gradient\n  Variable to Gradient = Velocity.Curl Z\nEND\n");
    for (const char* extreme : {"minVal", "maxVal"}) // up to the sides
        EXPECT_NEAR(calculate(extreme, "Hill", "Bend Z"), -1, 1e-4);
    // The names have parts that mislead: a density that is an energy in a volume and so a
    // pressure, and a pressure in a rotating frame. With SI units in the base each should have the
    // unit of its quantity as a whole.
    for (const char* name :
         {"EnergyStagnationDensity", "ReynoldsStressXX", "SkinFrictionMagnitude", "RotatingPressureStagnation"})
        EXPECT_EQ(variable(name).units, "Pa") << name;
    EXPECT_EQ(variable("VorticityPhi").units, "s^-1");

    // The level lies between 0 and the strongest vortex, however strong the strain is elsewhere.
    for (const auto& [method, strongest] : {std::pair("Q-Criterion", "maxVal(Velocity.Invariant Q)@Hill"),
                                            {"Lambda 2-Criterion", "minVal(Velocity.Lambda 2)@Hill"}}) {
        run(std::string("VORTEX CORE REGION:Core\n  Method Name = ") + method + "\n  Fractional Value = 0.25\nEND\n");
        EXPECT_NEAR(std::stod(value("/VORTEX CORE REGION:Core", "Actual Isosurface Value")), evaluate(strongest) / 4,
                    1e-4)
            << method;
    }
}

// Pressure alone doesn't brake a disc. The friction counts where it is a stress, not a coefficient.
TEST_F(CgnsWriters, GiveTheFrictionOnWalls) {
    const Node lid = conditions({verticesOf("Lid", {5, 6, 7, 8})});
    // As a child of the friction arrays only, this makes them coefficients, while the pressure
    // remains in Pa. Coefficients have no share in a force.
    const Node dimensionless{"DataClass", "DataClass_t", "NondimensionalParameter"};
    // The lid is 1 m^2 at the top, with a pressure of 7 and a stress of 3 along X. The torque
    // round Z is the integral of -y times the force along X, so -3 * 0.5 = -1.5 at the mean y of
    // 0.5. Without the friction both the drag and the torque are 0, and the force along Z stays 7.
    for (const auto& [ofFriction, drag] : {std::pair(Nodes(), 3.), {Nodes{dimensionless}, 0.}}) {
        Nodes values = {array("Pressure", Reals(8, 7))};
        for (const auto& [axis, stress] : {std::pair("X", 3.), {"Y", 0.}, {"Z", 0.}})
            values.push_back(with(array(std::string("SkinFriction") + axis, Reals(8, stress)), ofFriction));
        open({base("Base", 3, {units(si), cube({hexahedron(), lid, solution("Values", values)})})});
        EXPECT_NEAR(calculate("force_x", "Lid"), drag, 1e-5);
        EXPECT_NEAR(calculate("force_z", "Lid"), 7, 1e-5);
        EXPECT_NEAR(calculate("torque_z", "Lid"), -drag / 2, 1e-5);
    }
}

// Makes a boundary from a range of vertices and then replaces its data, where CGNS keeps the type
// of a boundary. "Null" and "UserDefined" are valid types there that say nothing about the flow.
static Node bound(const std::string& name, const char* type, Ints range) {
    Node made = condition(name, "Vertex", std::move(range));
    made.data = type;
    return made;
}

// Many files don't tell the types of boundaries, and have some quantities in cells and others at the nodes.
TEST_F(CgnsWriters, GiveTheFrictionOnWallsOfWhichTheyDontTellTheType) {
    // Each entry lists the quantities that are at the nodes; the rest are in cells. The results
    // must not depend on this, though forces combine several quantities that may then come from
    // different places.
    for (const std::string atNodes : {"", "SkinFriction", "Pressure", "Velocity", "Density",
                                      "Pressure Density Velocity", "Pressure Density Velocity SkinFriction"}) {
        SCOPED_TRACE(atNodes);
        Nodes inCells = {location("CellCenter")}, others = {location("Vertex")};
        for (const auto& [name, value] : {std::pair("Pressure", 7.),
                                          {"Density", 2.},
                                          {"VelocityX", 2.},
                                          {"VelocityY", 0.},
                                          {"VelocityZ", 0.},
                                          {"SkinFrictionX", 3.},
                                          {"SkinFrictionY", 1.},
                                          {"SkinFrictionZ", 0.}}) {
            const std::string variable = name;
            // Cuts the letter of the axis off, so VelocityX is looked for as "Velocity" and the
            // three components go to the same place. Names without an axis stay whole. The block
            // has 36 vertices and 12 cells, which sets the length of each array.
            const bool isAtNodes =
                atNodes.find(variable.substr(0, variable.find_last_not_of("XYZ") + 1)) != std::string::npos;
            (isAtNodes ? others : inCells).push_back(array(variable, Reals(isAtNodes ? 36 : 12, value)));
        }
        // "Floor", "In" and "Symmetry" have types that tell nothing, while "Told" and "Out" have
        // useful ones. The flow is along X, so it passes through the two ends and along the other
        // three.
        const Node ends =
            conditions({bound("Floor", "UserDefined", {1, 1, 1, 4, 3, 1}), bound("Told", "BCWall", {1, 1, 3, 4, 3, 3}),
                        bound("In", "Null", {1, 1, 1, 1, 3, 3}), bound("Out", "BCOutflow", {4, 1, 1, 4, 3, 3}),
                        bound("Symmetry", "Null", {1, 1, 1, 4, 1, 3})});
        open({base("Base", 3,
                   {units(si), with(block("Duct"), {solution("Cells", inCells), solution("Nodes", others), ends})})});
        // A wall of 6 m^2 gets the stress times its area along X and Y, 18 and 6, and the pressure
        // of 7 times its area across. The wall of unknown type must give the same as the one that
        // is told.
        for (const char* wall : {"Floor", "Told"}) {
            EXPECT_NEAR(calculate("force_x", wall), 3 * 6, 1e-4) << wall;
            EXPECT_NEAR(calculate("force_y", wall), 1 * 6, 1e-4) << wall;
            EXPECT_NEAR(std::abs(calculate("force_z", wall)), 7 * 6, 1e-4) << wall;
        }
        // At the ends the momentum flux counts with the pressure: (7 + 2 * 2 * 2) * 4 = 60,
        // outwards on either side. The friction of 1 along Y in the file must not show there. The
        // mass flow of 2 * 2 * 4 = 16 is positive where it enters.
        for (const auto& [end, sign] : {std::pair("In", -1), {"Out", 1}}) {
            EXPECT_NEAR(calculate("force_x", end), sign * (7 + 2 * 2 * 2) * 4, 1e-4) << end;
            EXPECT_NEAR(calculate("force_y", end), 0, 1e-4) << end;
            EXPECT_NEAR(calculate("massFlow", end), -sign * 2 * 2 * 4, 1e-4) << end;
        }
        // The plane of symmetry has the pressure of 7 on 6 m^2 but no friction, although the file
        // has a stress there and the flow passes along it just as it does along the floor.
        EXPECT_NEAR(calculate("force_x", "Symmetry"), 0, 1e-4);
        EXPECT_NEAR(calculate("force_y", "Symmetry"), -7 * 6, 1e-4);
    }
}

// Grains that fall behind the gas which carries them: both push where they pass, and rub the walls.
TEST_F(CgnsWriters, AddUpTheMomentumAndTheFrictionOfAllFluids) {
    struct Way {
        const char *what, *gas, *grains;
        std::vector<std::pair<std::string, double>> others;
    };
    // These are the values of the mixture that belong to the two phases: 0.75 * 2 + 0.25 * 8 = 3.5
    // for the density, and (0.75 * 2 * 2 + 0.25 * 8 * 1) / 3.5 = 1.43 for the speed.
    const std::vector<std::pair<std::string, double>> mixture = {
        {"Density", 3.5}, {"VelocityX", 1.43}, {"VelocityY", 0}, {"VelocityZ", 0}};
    // Each phase adds its share * density * speed^2, 6 for the gas and 2 for the grains. The
    // mixture as one fluid would give only 3.5 * 1.43^2 = 7.2, so the result shows whether the
    // phases were added up one by one or counted twice.
    constexpr double momentum = 0.75 * 2 * 2 * 2 + 0.25 * 8 * 1 * 1;
    for (const auto& [what, gas, grains, others] :
         {Way{"each with a name", "Gas.", "Grains.", {}}, Way{"gas without a name", "", "Grains.", {}},
          Way{"and that of the mixture", "Gas.", "Grains.", mixture},
          Way{"a name with a hyphen", "phase-1.", "phase-2.", {}}})
        for (const bool isInCells : {true, false}) {
            SCOPED_TRACE(std::string(what) + (isInCells ? " in cells" : " at vertices"));
            Nodes values = {location(isInCells ? "CellCenter" : "Vertex")};
            const auto add = [&](const std::string& name, double value) {
                values.push_back(array(name, Reals(isInCells ? 12 : 36, value)));
            };
            add("Pressure", 7);
            for (const auto& [name, value] : others)
                add(name, value);
            // The prefix is part of the name of each array, dot included, and empty for a gas
            // without a name. Then its density and velocity have the plain names, though they are
            // those of one phase only and must be weighted by its share.
            for (const auto& [phase, density, share, speed, friction] :
                 {std::tuple(std::string(gas), 2., 0.75, 2., 2.), {std::string(grains), 8., 0.25, 1., 1.}}) {
                add(phase + "Density", density);
                add(phase + "VolumeFraction", share);
                for (const char* axis : {"X", "Y", "Z"}) {
                    add(phase + "Velocity" + axis, *axis == 'X' ? speed : 0);
                    // An empty gas prefix would turn this into the plain friction, which is that
                    // of the whole flow. Neither phase gets any in that case, and the expected
                    // drag on the floor is 0 instead of 18.
                    if (*gas) // else it is that of all
                        add(phase + "SkinFriction" + axis, *axis == 'X' ? friction : 0);
                }
            }
            const Node ends =
                conditions({bound("Floor", "BCWall", {1, 1, 1, 4, 3, 1}), bound("In", "BCInflow", {1, 1, 1, 1, 3, 3}),
                            bound("Out", "BCOutflow", {4, 1, 1, 4, 3, 3})});
            // Water alone flows beside them.
            const Node jacket =
                with(block("Jacket", 10),
                     {solution("Values", {location("CellCenter"), array("Pressure", Reals(12, 7)),
                                          array("Density", Reals(12, 1000)), array("VelocityX", Reals(12, 1)),
                                          array("VelocityY", Reals(12, 0)), array("VelocityZ", Reals(12, 0))})});
            open({base("Base", 3, {units(si), with(block("Riser"), {solution("Values", values), ends}), jacket})});
            // Both phases push at the ends, (7 + 8) * 4 = 60, and both rub the floor, (2 + 1) * 6
            // = 18. The last check weights a constant pressure with the mass flow of the grains,
            // so it gives 7 if that flow exists and isn't 0.
            EXPECT_NEAR(calculate("force_x", "Out"), (7 + momentum) * 4, 1e-4);
            EXPECT_NEAR(calculate("force_x", "In"), -(7 + momentum) * 4, 1e-4);
            EXPECT_NEAR(calculate("force_x", "Floor"), *gas ? 3 * 6 : 0, 1e-4);
            EXPECT_NEAR(evaluate(grains + std::string("massFlowAve(Pressure)@Out")), 7, 1e-4);
        }
}

// Cells beside a wall have its friction, also along the planes of symmetry that meet it.
TEST_F(CgnsWriters, GiveNoFrictionOnPlanesOfSymmetry) {
    // "Mirror" and "Floor" carry the same further name "Skin", under which they are asked for
    // together below. One has friction and the other doesn't, so a force on both has to be decided
    // face by face.
    Node mirror = condition("Mirror", "Vertex", {1, 1, 1, 4, 1, 3}, "Skin"),
         smooth = condition("Smooth", "Vertex", {1, 3, 1, 4, 3, 3});
    mirror.data = "BCSymmetryPlane";
    // An inviscid wall keeps whatever friction the file has for it: the expected 18 on "Smooth" is
    // the same as on the floor. Only the plane of symmetry is without.
    smooth.data = "BCWallInviscid";
    const Node sides = conditions({mirror, smooth, condition("Floor", "Vertex", {1, 1, 1, 4, 3, 1}, "Skin")});
    for (const bool isInCells : {true, false}) {
        SCOPED_TRACE(isInCells);
        Nodes values = {location(isInCells ? "CellCenter" : "Vertex")};
        for (const auto& [name, value] :
             {std::pair("Pressure", 7.), {"SkinFrictionX", 3.}, {"SkinFrictionY", 0.}, {"SkinFrictionZ", 0.}})
            values.push_back(array(name, Reals(isInCells ? 12 : 36, value)));
        open({base("Base", 3, {units(si), with(block("Duct"), {solution("Values", values), sides})})});
        // These places are all made from the boundaries: a group, surfaces that lie on them or
        // come from cutting them, and lines across them at x = 1.5 m. Each has to remember which
        // of its faces or edges came from the mirror.
        run(R"(PLANE: Middle
  X = 1.5 [m]
END
SURFACE GROUP: Corner
  Location List = Mirror, Floor
END
USER SURFACE: On Mirror
  Option = Offset From Surface
  Surface Name = Mirror
  Offset Distance = 0 [m]
END
USER SURFACE: Beyond
  Option = Boundary Intersection
  Boundary List = Mirror, Floor
  Location = Middle
END
POLYLINE: Upright
  Option = Boundary Intersection
  Boundary List = Mirror
  Location = Middle
END
POLYLINE: Angle
  Option = Boundary Intersection
  Boundary List = Mirror, Floor
  Location = Middle
END
)");
        // Clips keep the half up to x = 1.5 m of a single boundary, of a group and of the shared
        // name. The cut goes through the middle cells, so new faces appear that must still know
        // their origin.
        for (const std::string whole : {"Mirror", "Corner", "Skin"})
            run("ISO CLIP: Half " + whole + "\n  Location List = " + whole +
                "\n  ISO CLIP LIMITER: L\n    Limiter Operation = Less Or Equal To\n    Value = 1.5 [m]\n"
                "    Variable = X\n  END\nEND\n");
        // The number is the area that has friction, not that of the place. "Corner" consists of 12
        // m^2, but only the 6 of its floor count, and 3 of them after it is halved.
        for (const auto& [place, area] : {std::pair("Mirror", 0),
                                          {"Floor", 6},
                                          {"Smooth", 6},
                                          {"Corner", 6},
                                          {"Half Mirror", 0},
                                          {"Half Corner", 3},
                                          {"Skin", 6},
                                          {"Half Skin", 3},
                                          {"On Mirror", 0},
                                          {"Beyond", 3}})
            EXPECT_NEAR(calculate("force_x", place), 3 * area, 1e-4) << place;
        // Along a line the force is taken for each metre. The line on the mirror has none, and the
        // one round the corner has 3 Pa on the 2 m that cross the floor.
        for (const auto& [line, length] : {std::pair("Upright", 0), {"Angle", 2}})
            EXPECT_NEAR(calculate("forceNorm_x", line), 3 * length, 1e-4) << line;
        // Leaving out the friction must not take the pressure with it: 7 * 6 = 42 towards -Y, and
        // half of it on the clipped corner. The torque is that force at the mean x of 1.5 m.
        EXPECT_NEAR(calculate("force_y", "Mirror"), -7 * 6, 1e-4);
        EXPECT_NEAR(calculate("force_y", "Half Corner"), -7 * 3, 1e-4);
        EXPECT_NEAR(calculate("torque_z", "Mirror"), -7 * 6 * 1.5, 1e-4);
    }
}

// A swirl that passes from a rotor to a stator carries its whole angular momentum, whichever velocity the file tells.
TEST_F(CgnsWriters, CarryTheSwirlThroughTurningZones) {
    // The section is a square of 8 m with the axis at one corner, so the integral of x^2 + y^2 is
    // 2 * 8 * 8^3 / 3. The swirl turns like a solid body at 10 1/s while the flow passes along Z
    // at 3 m/s.
    constexpr double density = 2, spin = 10, through = 3,
                     radii = 2 * 8 * 512 / 3.; // the integral of r^2 over the section
    constexpr int across = 9;
    // Makes a zone with 8 x 8 x 2 cells that starts at z = floor. The flow is the same in each
    // zone as seen from outside; only the frame in which its velocity is written depends on the
    // names.
    const auto makeZone = [&](const std::string& name, int floor, double speed, bool atCells, const Names& velocities) {
        Nodes places = lattice(across, across, 3);
        for (double& z : std::get<Reals>(places[2].data))
            z += floor;
        Reals x, y;
        for (int cell = 0; cell < 8 * 8 * 2; ++cell) {
            x.push_back(cell % 8 + 0.5);
            y.push_back(cell / 8 % 8 + 0.5);
        }
        if (!atCells) {
            x = std::get<Reals>(places[0].data);
            y = std::get<Reals>(places[1].data);
        }
        Nodes fields = {location(atCells ? "CellCenter" : "Vertex"), array("Pressure", Reals(x.size(), 0))};
        std::map<std::string, double> densities; // of phases that share the space, or of all
        for (const std::string& velocity : velocities) {
            // The phase is what stands before the dot, with the dot. Without a dot, find() returns
            // npos, and adding 1 wraps it to 0, which leaves the phase empty. Water then has a
            // density of 3 and oil of 1; with half the space each they have 2 together, the same
            // as one fluid.
            const std::string phase = velocity.substr(0, velocity.find('.') + 1);
            densities[phase] = phase.empty() ? density : phase == "Water." ? 1.5 * density : 0.5 * density;
            // A plain "Velocity" is the one from outside and turns at the full rate. The rotating
            // one lacks the rate of the frame: it is 0 for a frame that turns with the flow, and
            // 10 + 25 = 35 for one that turns against it.
            const double seen = velocity == phase + "Velocity" ? spin : spin - speed;
            Reals u, v;
            for (size_t i = 0; i < x.size(); ++i) {
                u.push_back(-seen * y[i]);
                v.push_back(seen * x[i]);
            }
            fields.insert(fields.end(), {array(velocity + "X", u), array(velocity + "Y", v),
                                         array(velocity + "Z", Reals(x.size(), through))});
        }
        // Runs over the phases and not the velocities, so that a file with both velocities of one
        // fluid has its density only once.
        for (const auto& [phase, own] : densities)
            fields.insert(fields.end(), {array(phase + "Density", Reals(x.size(), own)),
                                         array(phase + "VolumeFraction", Reals(x.size(), phase.empty() ? 1 : 0.5))});
        // The nodes of the lowest layer are 1 to 81 and those of the highest 163 to 243. Their
        // boundaries get a general type, which doesn't tell where the flow enters.
        Ints low(across * across), high(across * across);
        std::iota(low.begin(), low.end(), 1);
        std::iota(high.begin(), high.end(), 2 * across * across + 1);
        Nodes ends = {verticesOf(name + " Inlet", low), verticesOf(name + " Outlet", high)};
        for (Node& end : ends)
            end.data = "BCGeneral";
        Nodes parts = {hexahedra(across, across, 3), conditions(ends), solution("Flow", fields)};
        // A resting zone gets no frame at all. Rotation is told by its centre, the origin here,
        // and its rate along each axis.
        if (speed != 0)
            parts.push_back({"Frame",
                             "RotatingCoordinates_t",
                             {},
                             {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{0, 0, speed})}});
        return with(zone(name, {across * across * 3, 8 * 8 * 2, 0}, places), parts);
    };
    // Defined before a file is open, and used for each one that follows. At z = 0.7 it lies inside
    // the rotor and between layers of nodes, so it tests values within the zone as well as at its
    // ends.
    run("PLANE:Within\n  Option = XY Plane\n  Z = 0.7 [m]\nEND\n");
    for (const Names& velocities : {Names{"Velocity"},
                                    {"RotatingVelocity"},
                                    {"Velocity", "RotatingVelocity"},
                                    {"Water.Velocity", "Oil.Velocity"},
                                    {"Water.RotatingVelocity", "Oil.RotatingVelocity"}})
        for (const bool atCells : {false, true})
            for (const double speed : {spin, -25.}) {
                SCOPED_TRACE(velocities.front() + (atCells ? " in cells " : " at vertices ") + std::to_string(speed));
                open({base("Base", 3,
                           {units(si), makeZone("Rotor", 0, speed, atCells, velocities),
                            makeZone("Stator", 2, 0, atCells, {"Velocity"})})});
                // Each particle carries r^2 times the spin, so the torque is 2 * 3 * 10 * 2730.7 =
                // 163840, whatever the frame turns at. It enters at one end and leaves at the
                // other with the opposite sign. The 3 % leave room for the coarse grid.
                const double torque = density * through * spin * radii;
                EXPECT_NEAR(calculate("torque_z", "Rotor Inlet"), -torque, 0.03 * torque);
                EXPECT_NEAR(calculate("torque_z", "Rotor Outlet"), torque, 0.03 * torque);
                EXPECT_NEAR(calculate("torque_z", "Stator Inlet"), -torque, 0.03 * torque);
                EXPECT_NEAR(std::abs(calculate("torque_z", "Within")), torque, 0.03 * torque);
                // The pressure is 0, so this is the momentum along the axis alone: 2 * 3^2 * 64 =
                // 1152. Turning the frame doesn't change this component.
                EXPECT_NEAR(calculate("force_z", "Rotor Outlet"), density * through * through * 64, 0.1);
            }
}

// Air flows out of a rotor and swirls. Each side of the joint sees it from its own frame, and all of it goes on.
TEST_F(CgnsWriters, GiveAJointOfARotorOneFlowOnBothSides) {
    // The flow leaves with a radial speed of out / r, which keeps the amount through each ring
    // alike, and turns at 10 1/s. The rotor turns at 40, so from within it the flow seems to turn
    // backwards at -30.
    constexpr double radius = 2, out = 3, swirl = 10, speed = 40; // m^2/s; 1/s
    constexpr int layers = 4, high = 2;
    // Makes a sixth of a ring, the rotor from 1 to 2 m and the stator from 2 to 3 m. The rate in
    // the velocity depends on the frame that its name stands for, while the frame node depends on
    // the zone: a rotor may also store the velocity as seen from outside.
    const auto ring = [](const char* name, const char* neighbour, int around, const std::string& velocity) {
        const bool isRotor = velocity == "RotatingVelocity" || std::string_view(name) == "Rotor";
        const double seen = velocity == "RotatingVelocity" ? swirl - speed : swirl;
        const double inner = isRotor ? radius - 1 : radius;
        Reals places[3], speeds[3];
        // Visits the vertices for a shift of 0, and the middles of cells for 0.5, of which there
        // is one fewer in each direction. It runs outwards first, as i must run fastest. Angles go
        // from 60 to 120 degrees, so the joint has its middle at x = 0, y = 2.
        const auto fill = [&](double shift, auto add) { // i goes outwards, j around a sixth of the ring
            const int less = shift > 0;
            for (int k = 0; k <= high - less; ++k)
                for (int j = 0; j <= around - less; ++j)
                    for (int i = 0; i <= layers - less; ++i)
                        add(inner + (i + shift) / layers, std::numbers::pi / 3 * (1 + (j + shift) / around), k + shift);
        };
        fill(0, [&](double r, double angle, double z) {
            places[0].push_back(r * std::cos(angle));
            places[1].push_back(r * std::sin(angle));
            places[2].push_back(z);
        });
        fill(0.5, [&](double r, double angle, double) {
            // The radial part points along (cos, sin) and the swirl along (-sin, cos). Velocity is
            // stored in cells only, so the values on the joint have to be found from both sides.
            speeds[0].push_back(out / r * std::cos(angle) - seen * r * std::sin(angle));
            speeds[1].push_back(out / r * std::sin(angle) + seen * r * std::cos(angle));
            speeds[2].push_back(0);
        });
        const int side = isRotor ? layers + 1 : 1;
        Nodes fields{location("CellCenter"), array("Density", Reals(speeds[0].size(), 1))};
        Nodes coordinates;
        for (size_t c = 0; c < 3; ++c) {
            coordinates.push_back(array(std::string("Coordinate") + "XYZ"[c], places[c]));
            fields.push_back(array(velocity + "XYZ"[c], speeds[c]));
        }
        const Node joint{"Gap",
                         "GridConnectivity_t",
                         neighbour,
                         {{"GridConnectivityType", "GridConnectivityType_t", "Abutting"},
                          {"PointRange", "IndexRange_t", Ints{side, 1, 1, side, around + 1, high + 1}}}};
        Nodes parts{solution("Values", fields), {"Joints", "ZoneGridConnectivity_t", {}, {joint}}};
        if (isRotor)
            parts.push_back({"Frame",
                             "RotatingCoordinates_t",
                             {},
                             {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{0, 0, speed})}});
        return with(zone(name, {layers + 1, around + 1, high + 1, layers, around, high, 0, 0, 0}, coordinates), parts);
    };
    // Lies on the joint, where both zones could answer. The loop below therefore limits the point
    // to one zone before it reads the velocity.
    run("POINT:Tap\n  Point = 0, 2, 1\nEND\n");
    for (const std::string velocity : {"Velocity", "RotatingVelocity"})
        for (const int aroundStator : {12, 8}) {
            SCOPED_TRACE(velocity + " beside " + std::to_string(aroundStator) + " cells");
            open({base("Base", 3,
                       {units(si), ring("Rotor", "Stator", 12, velocity),
                        ring("Stator", "Rotor", aroundStator, "Velocity")})});
            // The integral over the joint is out times the angle times the height, 3 * pi / 3 * 2
            // = 6.28 kg/s at a density of 1. It must leave the rotor and enter the stator in full.
            const double whole = out * std::numbers::pi / 3 * high;
            EXPECT_NEAR(calculate("massFlow", "Rotor Gap"), -whole, 0.01 * whole);
            EXPECT_NEAR(calculate("massFlow", "Stator Gap"), whole, 0.01 * whole);
            // At x = 0 and y = 2 the swirl is along X: 60 m/s as the rotor sees it and -20 from
            // the stator. A mean over the joint without changing frames would mix the two. The
            // radial part along Y is 3 / 2 = 1.5 on both sides, and x v - y u over the whole joint
            // is the rate times r^2.
            for (const auto& [side, rate] : {std::pair("Rotor", swirl - speed), {"Stator", swirl}}) {
                run(std::string("POINT:Tap\n  Domain List = ") + side + "\nEND\n");
                EXPECT_NEAR(evaluate("probe(Velocity u)@Tap"), -rate * radius, 0.01 * speed * radius) << side;
                EXPECT_NEAR(evaluate("probe(Velocity v)@Tap"), out / radius, 0.01 * out) << side;
                EXPECT_NEAR(
                    calculate("areaAve", (side + std::string(" Gap")).c_str(), "X * Velocity v - Y * Velocity u"),
                    rate * radius * radius, 0.01 * speed * radius * radius)
                    << side;
            }
        }
}

// The rate of 180 is in degrees only if the units hold for the zone. Units inside the grid apply
// to the coordinates, so then 180 is taken as it is. With the units at the base it becomes
// 3.14159, together with a warning that the number may have been in radians after all.
TEST_F(CgnsWriters, TurnAsFastAsTheUnitsOfTheFileSayAndNotThoseOfTheMesh) {
    const Node degrees = units({"Kilogram", "Meter", "Second", "Kelvin", "Degree"});
    const Node frame{"Frame", "RotatingCoordinates_t", {}, {array("RotationRateVector", Reals{0, 0, 180})}};
    for (const bool areOfMesh : {true, false}) {
        // Both variants start from the same rotor. In one the units go into its grid, in the other
        // they stand beside it in the base.
        Node rotor = cube({hexahedron(), frame});
        for (Node& part : rotor.children)
            if (areOfMesh && part.label == "GridCoordinates_t")
                part.children.push_back(degrees);
        open({base("Base", 3, areOfMesh ? Nodes{rotor} : Nodes{degrees, rotor})});
        EXPECT_NEAR(evaluate("omega"), areOfMesh ? 180 : 3.14159, 1e-4);
        EXPECT_EQ(allWarnings().find("may be in radians") == std::string::npos, areOfMesh) << allWarnings();
    }
    // The flow as seen from both frames tells the rate, too.
    for (const double rate : {180., 3.14159}) {
        const Nodes places = lattice(2, 2, 2);
        const Reals &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data);
        Reals u, v;
        for (size_t i = 0; i < x.size(); ++i) {
            u.push_back(-rate * y[i]);
            v.push_back(rate * x[i]);
        }
        const Reals none(x.size(), 0);
        open({base(
            "Base", 3,
            {degrees, cube({hexahedron(), frame,
                            solution("Flow", {array("VelocityX", u), array("VelocityY", v), array("VelocityZ", none),
                                              array("RotatingVelocityX", none), array("RotatingVelocityY", none),
                                              array("RotatingVelocityZ", none)})})})});
        EXPECT_NEAR(evaluate("omega"), rate, 1e-4);
        EXPECT_EQ(allWarnings().find("may be in radians"), std::string::npos) << "the flow tells it";
    }
}

// One file needn't tell that its zone turns, and then "Velocity" means another there.
TEST_F(CgnsWriters, WarnWhenVelocitiesOfTwoFramesAreCompared) {
    const Node frame{"Frame", "RotatingCoordinates_t", {}, {array("RotationRateVector", Reals{0, 0, 180})}};
    const Node turning = base("Base", 3, {units(si), cube({hexahedron(), frame})}),
               resting = base("Base", 3, {units(si), cube({hexahedron()})});
    // Each round writes files with new names, since the cases are named after them and the
    // comparison finds them by name.
    int number = 0;
    for (const auto& [first, second, areAlike] :
         {std::tuple(turning, turning, true), {resting, resting, true}, {turning, resting, false}}) {
        const std::string one = "one" + std::to_string(++number), other = "other" + std::to_string(number);
        writeFile(folder + one + ".cgns", {first});
        writeFile(folder + other + ".cgns", {second});
        run("> load filename=" + folder + one + ".cgns\n> load filename=" + folder + other +
            ".cgns, multifile=append\n");
        // Drops what loading had to say, so that only the comparison itself is checked. Two files
        // with the same frame need no word; if just one turns, the warning has to name the
        // velocity in the stationary frame as the one to compare.
        warnings.clear();
        run("DATA READER:\n  CASE COMPARISON:\n    Case Name 1 = Case " + one + "\n    Case Name 2 = Case " + other +
            "\n    Mode Is Active = On\n  END\nEND\n");
        EXPECT_EQ(allWarnings().find("in Stn Frame") == std::string::npos, areAlike) << allWarnings();
    }
}

// What turns with the rotor, or stands still in it, has no flow in that frame, not even what rounding leaves. A slow
// flow stays.
TEST_F(CgnsWriters, TellNoFlowWhereWallsTurnWithIt) {
    // An oblique axis that misses the origin uses all three components of the rate and of the
    // centre, so an error in any of them would leave some flow behind.
    const std::array<double, 3> rate = {300, -120, 77}, centre = {0.3, 0.1, -0.7};
    Nodes places = lattice(5, 5, 5);
    // Each velocity is stored so that the flow is uniform in the other frame. From outside, walls
    // that turn along have the rotation itself; from within, what rests outside has its negative.
    // The name asked for is the one in the frame where only the uniform flow remains.
    for (const auto& [velocity, seen, sign] :
         {std::tuple("Velocity", "Velocity", 1), {"RotatingVelocity", "Velocity in Stn Frame", -1}})
        for (const double flow : {0., 0.1}) {
            Nodes fields;
            for (size_t c = 0; c < 3; ++c) {
                // The two axes that follow c in a cycle give component c of the cross product of
                // rate and place: rate[a] * place[b] - rate[b] * place[a]. For c = 2 these are 0
                // and 1.
                const size_t a = (c + 1) % 3, b = (c + 2) % 3;
                Reals values;
                for (size_t i = 0; i < 125; ++i) {
                    const auto place = [&](size_t axis) {
                        return std::get<Reals>(places[axis].data)[i] - centre[axis];
                    };
                    values.push_back(flow + sign * (rate[a] * place(b) - rate[b] * place(a)));
                }
                fields.push_back(array(std::string(velocity) + "XYZ"[c], values));
            }
            const Node frame{"Frame",
                             "RotatingCoordinates_t",
                             {},
                             {array("RotationCenter", Reals(centre.begin(), centre.end())),
                              array("RotationRateVector", Reals(rate.begin(), rate.end()))}};
            open({base("Base", 3,
                       {units(si), with(zone("Rotor", {125, 64, 0}, places),
                                        {hexahedra(5, 5, 5), frame, solution("Flow", fields)})})});
            // The flow has the same size along each axis, hence the root of 3. For a flow of 0 the
            // tolerance is 0 as well, so the remainder of numbers above 1000 must be cleared
            // completely, while a flow of 0.17 m/s has to survive within 1 %.
            const double speed = std::sqrt(3) * flow;
            EXPECT_NEAR(calculate("maxVal", "Rotor", seen), speed, 0.01 * speed) << velocity;
        }
}

// Of the cells behind it, also where a wall ends at a block with another pressure.
TEST_F(CgnsWriters, GiveForcesOnWallsOfTheirOwnCells) {
    // Each zone has two cells in a row and a floor of 2 m^2. They touch at x = 2 without a joint
    // in the file, and their pressures are 9 and 1.
    const auto part = [](const std::string& name, int firstX, double pressure) {
        return with(zone(name, {12, 2, 0}, lattice(3, 2, 2, firstX)),
                    {hexahedra(3, 2, 2), conditions({verticesOf(name + " Floor", {1, 2, 3, 4, 5, 6})}),
                     solution("Values", {location("CellCenter"), array("Pressure", Reals(2, pressure))})});
    };
    open({base("Base", 3, {units(si), part("Fuel", 0, 9), part("Air", 2, 1)})});
    // The floor of the first zone has 9 * 2 = 18, and its torque is 9 times the integral of x from
    // 0 to 2, again 18. If the nodes at x = 2 had the mean 5 of both zones, the second face would
    // count with 7 and the force would be only 16.
    EXPECT_NEAR(calculate("force_z", "Fuel Floor"), -18, 1e-4);
    EXPECT_NEAR(calculate("torque_y", "Fuel Floor"), 18, 1e-4);
    EXPECT_NEAR(calculate("force_z", "Air Floor"), -2, 1e-4);
}

// The file names its faces once. Where it doesn't tell what they are, the flow does: it goes along a screen, but
// through a plane that the solver only watches.
TEST_F(CgnsWriters, GiveForcesOnBothSidesOfAScreen) {
    struct Kind {
        const char* type;
        double along, through; // velocities
        bool isScreen;
    };
    const Nodes places = lattice(3, 2, 2);
    // A type that tells it is a wall is enough, even with the flow at rest. Without one, a flow
    // along the face and none through it makes it a screen. A flow through it doesn't, and neither
    // does one at rest, which gives no evidence.
    for (const Kind& kind :
         {Kind{"BCWall", 0, 0, true}, {"Null", 3, 0, true}, {"Null", 3, 3, false}, {"Null", 0, 0, false}}) {
        const Node values =
            solution("Values", {location("CellCenter"), array("Pressure", Reals{9, 1}), array("Density", Reals(2, 1)),
                                array("VelocityX", Reals(2, kind.through)), array("VelocityY", Reals(2, kind.along)),
                                array("VelocityZ", Reals(2, 0))});
        // Names the same face either by a range of vertices or by the number of an element, and
        // replaces the type with the one under test.
        const auto screen = [&](const char* where, Ints range) {
            Node made = condition("Screen", where, std::move(range));
            made.data = kind.type;
            return conditions({made});
        };
        // The same two cells once as a structured block and once as lists of elements. In the
        // block the screen is the layer i = 2 between them, in the list it is element 3 with the
        // nodes at x = 1.
        const Node block =
            with(zone("Block", {3, 2, 2, 2, 1, 1, 0, 0, 0}, places), {values, screen("Vertex", {2, 1, 1, 2, 2, 2})});
        const Node list = with(
            zone("List", {12, 2, 0}, places),
            {section("Cells", hexa8, {1, 2}, {connectivity({1, 2, 5, 4, 7, 8, 11, 10, 2, 3, 6, 5, 8, 9, 12, 11})}),
             section("Faces", quad4, {3, 3}, {connectivity({2, 5, 11, 8})}), values, screen("FaceCenter", {3, 3})});
        for (const Node& mesh : {block, list}) {
            SCOPED_TRACE(testing::Message()
                         << mesh.name << " " << kind.type << " " << kind.along << " " << kind.through);
            open({base("Base", 3, {units(si), mesh})});
            // A screen has its face twice, once for each side, and so 2 m^2 and the difference 9 -
            // 1 = 8 as its force. A plane that is only watched keeps one face of 1 m^2.
            EXPECT_NEAR(calculate("area", "Screen"), kind.isScreen ? 2 : 1, 1e-5);
            if (kind.isScreen) {
                EXPECT_NEAR(std::abs(calculate("force_x", "Screen")), 8, 1e-5);
            }
        }
    }
}

// It reaches from the floor to the middle of the flow, and both sides have their nodes in common in the file.
TEST_F(CgnsWriters, GiveEachSideOfAScreenTheValuesOfItsOwnCells) {
    // The second value is built in the same declaration and may use "places", which is complete by
    // then. It is a copy moved up by 1 m, for a zone that stands on the first.
    const Nodes places = lattice(3, 3, 2), above = [&] {
        Nodes moved = places;
        for (double& z : std::get<Reals>(moved[2].data))
            ++z;
        return moved;
    }();
    // The cells before and behind the screen have 9 and 1, the two beyond its edge 5 each. The
    // height is y, stored at the nodes, so it must not be divided between the sides.
    const Node cells = solution("Values", {location("CellCenter"), array("Pressure", Reals{9, 1, 5, 5})});
    const Node nodes =
        solution("Places", {array("Height", Reals{0, 0, 0, 1, 1, 1, 2, 2, 2, 0, 0, 0, 1, 1, 1, 2, 2, 2})});
    // Pairs the nodes of two zones one by one. The top layer of the lower zone, 10 to 18, meets
    // the bottom layer of the upper one, 1 to 9, and the screen goes on through both.
    const auto joint = [](const std::string& other, const Ints& own, const Ints& others) {
        return Node{"ZoneGridConnectivity",
                    "ZoneGridConnectivity_t",
                    {},
                    {{"Joint",
                      "GridConnectivity_t",
                      other,
                      {{"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"},
                       {"PointList", "IndexArray_t", own},
                       {"PointListDonor", "IndexArray_t", others}}}}};
    };
    const Ints low = {1, 2, 3, 4, 5, 6, 7, 8, 9}, high = {10, 11, 12, 13, 14, 15, 16, 17, 18};
    const Node faces = section("Faces", quad4, {5, 5}, {connectivity({2, 5, 14, 11})});
    const Node ofList = conditions({condition("Screen", "FaceCenter", {5, 5})});
    const auto list = [&](const char* name, const Nodes& at, const Node& touching) {
        return with(zone(name, {18, 4, 0}, at), {hexahedra(3, 3, 2), faces, ofList, cells, nodes, touching});
    };
    const Node block = with(zone("Block", {3, 3, 2, 2, 2, 1, 0, 0, 0}, places),
                            {cells, nodes, conditions({condition("Screen", "Vertex", {2, 1, 1, 2, 2, 2})})});
    // First a single block, then two zones of elements, where the nodes of the screen at z = 1
    // belong to both zones and to both of its sides.
    for (const Nodes& zones : {Nodes{block}, Nodes{list("Low", places, joint("High", high, low)),
                                                   list("High", above, joint("Low", low, high))}}) {
        SCOPED_TRACE(zones[0].name);
        open({with(base("Base", 3, {units(si)}), zones)});
        run("PLANE:Across\n  Option = ZX Plane\n  Y = 0 [m]\nEND\n"
            "POINT:Before\n  Point = 0.99, 0, 1\nEND\nPOINT:Behind\n  Point = 1.01, 0, 1\nEND\n");
        // The screen has to show 9 and 1, not the mean 5 of the cells around its nodes. Points 1
        // cm before and behind it at z = 1, where the two zones meet, must have the same values,
        // so joining the zones mustn't join the sides. The height reaches 1 at the edge of the
        // screen.
        EXPECT_NEAR(calculate("maxVal", "Screen", "Pressure"), 9, 1e-5);
        EXPECT_NEAR(calculate("minVal", "Screen", "Pressure"), 1, 1e-5);
        EXPECT_NEAR(calculate("maxVal", "Screen", "Height"), 1, 1e-5);
        EXPECT_NEAR(evaluate("probe(Pressure)@Before"), 9, 1e-5);
        EXPECT_NEAR(evaluate("probe(Pressure)@Behind"), 1, 1e-5);
    }
}

// Four wedges around an axis, before a disc and behind it. Their nodes there lie in one place, but are no longer lines
// of the block.
TEST_F(CgnsWriters, GiveEachSideOfADiscAllCellsAroundItsAxis) {
    // The loops run with x fastest, then the radius, then the angle, in the order of a block of 3
    // x 2 x 5 nodes. The fifth angle repeats the first, and at radius 0 all five lie on the axis,
    // so these nodes can only be matched by place.
    Reals xyz[3];
    for (const auto& [y, z] : {std::pair(1, 0), {0, 1}, {-1, 0}, {0, -1}, {1, 0}})
        for (const int radius : {0, 1})
            for (const int x : {0, 1, 2}) {
                xyz[0].push_back(x);
                xyz[1].push_back(radius * y);
                xyz[2].push_back(radius * z);
            }
    open(
        {base("Base", 3,
              {units(si),
               with(zone("Drum", {3, 2, 5, 2, 1, 4, 0, 0, 0},
                         {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                    {solution("Values", {location("CellCenter"), array("Pressure", Reals{1, 10, 2, 20, 3, 30, 6, 60})}),
                     conditions({condition("Disc", "Vertex", {2, 1, 1, 2, 2, 5})})})})});
    run("POINT:Before\n  Point = 0.9999, 0.0001, 0.0001\nEND\nPOINT:Behind\n  Point = 1.0001, 0.0001, 0.0001\nEND\n");
    // Near the axis the value is the mean of the four wedges on the same side: (1 + 2 + 3 + 6) / 4
    // = 3 before the disc and ten times that behind it. The wedge in which the points lie has 1
    // and 10, so its value alone would differ, and so would a mean across the disc.
    EXPECT_NEAR(evaluate("probe(Pressure)@Before"), 3, 1e-2);
    EXPECT_NEAR(evaluate("probe(Pressure)@Behind"), 30, 1e-1);
}

// Two sides of a tower with an edge in common, in a file of surfaces alone.
TEST_F(CgnsWriters, GiveForcesOnSurfacesAndTheirParts) {
    // The first face is the roof with a pressure of 2, the second the side at x = 1 with 8. They
    // share the edge from node 6 to 8, and each must keep its own pressure there: mean values at
    // the shared nodes would change both forces.
    const Node tower = with(zone("Tower", {8, 2, 0}, lattice(2, 2, 2)),
                            {section("Faces", quad4, {1, 2}, {connectivity({5, 6, 8, 7, 2, 4, 8, 6})}),
                             solution("Values", {location("CellCenter"), array("Pressure", Reals{2, 8})})});
    open({base("Walls", 2, {units(si), tower})});
    EXPECT_NEAR(calculate("force_x", "Tower"), 8, 1e-5);
    EXPECT_NEAR(calculate("force_z", "Tower"), 2, 1e-5);
    // The limit at y = 0.5 halves the side, so the force and the integral along X are 4. The parts
    // of cut faces must still have the pressure of the face that they come from.
    run("ISO CLIP:Half\n  Location List = Tower\n  ISO CLIP LIMITER:Height\n    Variable = Y\n    Value = 0.5 [m]\n"
        "  END\nEND\n");
    EXPECT_NEAR(calculate("force_x", "Half"), 4, 1e-5);
    EXPECT_NEAR(evaluate("areaInt_x(Pressure)@Half"), 4, 1e-5);
    // A base of surfaces has no volume that a plane could cut, and the user is to be told so.
    run("PLANE:Cut\n  Z = 0.5 [m]\nEND\n");
    EXPECT_NE(allWarnings().find("surfaces alone"), std::string::npos) << allWarnings();
}

// The floor under a flow, once more as a surface with its own values in a base of its own.
TEST_F(CgnsWriters, GiveSurfacesBesideAVolumeTheirOwnFriction) {
    // The corners run so that the floor looks down, out of the air. The air above has other values
    // than the skin, 7 Pa and a velocity with a part along Z, so anything taken from the wrong one
    // shows.
    const Node faces = section("Faces", quad4, {2, 2}, {connectivity({1, 3, 4, 2})});
    const Node floor = conditions({condition("Floor", "FaceCenter", {2, 2})});
    const auto field = [](const char* name, double value) { return array(name, Reals{value}); };
    const Node air = cube({hexahedron(), faces, floor,
                           solution("Values", {location("CellCenter"), field("Pressure", 7), field("Density", 2),
                                               field("VelocityX", 3), field("VelocityY", 0), field("VelocityZ", 1)})});
    // Adds a friction of 5 along X, with the other two components at 0, to whatever the surface
    // already has.
    const auto rubbed = [&](Nodes more) {
        for (const char* zero : {"SkinFrictionY", "SkinFrictionZ"})
            more.push_back(field(zero, 0));
        more.push_back(field("SkinFrictionX", 5));
        return more;
    };
    const auto moving = [&](double along, double up) {
        return Nodes{field("VelocityX", along), field("VelocityY", 0), field("VelocityZ", up)};
    };
    // The expected numbers hold for a surface that looks down. Friction gives 5 and the pressure
    // of 100 pushes along -Z. A wall that blows at 3 m/s adds 2 * 3^2 = 18 and lets 2 * 3 = 6
    // pass, where the density of 2 comes from the air, as the skin has none. Motion along the
    // surface adds nothing.
    const struct {
        const char* what;
        Nodes values;
        double along, up, flow;
    } kinds[] = {
        {"a wall of which the file has no velocity", rubbed({}), 5, -100, 0},
        {"a wall at rest", rubbed(moving(0, 0)), 5, -100, 0},
        {"a belt", rubbed(moving(30, 0)), 5, -100, 0},
        {"a wall that blows", rubbed(moving(0, 3)), 5, -118, 6},
        {"a wall without friction", {}, 0, -100, 0},
    };
    for (const auto& kind : kinds)
        for (const bool looksIntoFlow : {false, true}) {
            SCOPED_TRACE(std::string(kind.what) + (looksIntoFlow ? ", turned" : ""));
            const Longs corners = looksIntoFlow ? Longs{1, 2, 4, 3} : Longs{1, 3, 4, 2};
            Nodes values = kind.values;
            values.insert(values.begin(), {location("CellCenter"), field("Pressure", 100)});
            const Node skin =
                with(zone("Skin", {4, 1, 0}, lattice(2, 2, 1)),
                     {section("Faces", quad4, {1, 1}, {connectivity(corners)}), solution("Values", values)});
            open({base("Base", 3, {units(si), air}), base("Walls", 2, {units(si), skin})});
            const double way = looksIntoFlow ? -1 : 1;
            EXPECT_NEAR(calculate("force_x", "Skin"), way * kind.along, 1e-4);
            EXPECT_NEAR(calculate("force_z", "Skin"), way * kind.up, 1e-4);
            EXPECT_NEAR(calculate("massFlow", "Skin"), way * kind.flow, 1e-4);
        }
}

// Their normals point outwards. Around a tower that is into the flow, in a duct out of it.
TEST_F(CgnsWriters, TellATowerFromADuct) {
    // The four sides look outwards, and so does the roof. Without the roof they are a tube that is
    // open at both ends; with it, they are a body that stands on the ground.
    const Longs sides = {1, 2, 6, 5, 2, 4, 8, 6, 4, 3, 7, 8, 3, 1, 5, 7}, roof = {5, 6, 8, 7};
    const auto openWith = [&](Longs corners) {
        const auto count = int64_t(corners.size() / 4);
        const auto field = [&](const char* name, double value) { return array(name, Reals(size_t(count), value)); };
        open({base("Walls", 2,
                   {units(si),
                    with(zone("Skin", {8, count, 0}, lattice(2, 2, 2)),
                         {section("Faces", quad4, {1, int(count)}, {connectivity(corners)}),
                          solution("Values", {location("CellCenter"), field("Pressure", 0), field("SkinFrictionX", 1),
                                              field("SkinFrictionY", 0), field("SkinFrictionZ", 0)})})})});
    };
    openWith(sides);
    // Each face has 1 m^2 and a friction of 1 along X. For a duct the four add up to 4. With the
    // roof the flow is on the outer side of the same faces, and the five give -5.
    EXPECT_NEAR(calculate("force_x", "Skin"), 4, 1e-5);
    Longs tower = sides;
    tower.insert(tower.end(), roof.begin(), roof.end());
    openWith(tower);
    EXPECT_NEAR(calculate("force_x", "Skin"), -5, 1e-5);
}

// Solvers write surfaces in patches that look as their blocks did. The pressure is 10 on the roof of a box, 2 on its
// floor and 0 elsewhere.
TEST_F(CgnsWriters, TurnThePatchesOfABodyAlike) {
    // Each of the six sides looks out of the cube; the last two are the floor and the roof. Only
    // these count in an integral along Z.
    const Longs sides[] = {{1, 2, 6, 5}, {2, 4, 8, 6}, {4, 3, 7, 8}, {3, 1, 5, 7}, {1, 3, 4, 2}, {5, 6, 8, 7}};
    // One face as a zone of its own. Reversing its corners turns its normal round. All patches
    // belong to the family "BODY", which is how the whole is asked for.
    const auto patch = [&](const std::string& name, size_t side, bool isTurned, double pressure, int firstX = 0) {
        Longs corners = sides[side];
        if (isTurned)
            std::ranges::reverse(corners);
        return with(zone(name, {8, 1, 0}, lattice(2, 2, 2, firstX)),
                    {section("Faces", quad4, {1, 1}, {connectivity(corners)}),
                     {"FamilyName", "FamilyName_t", "BODY"},
                     solution("Values", {location("CellCenter"), array("Pressure", Reals{pressure}),
                                         array("SkinFrictionX", Reals{0}), array("SkinFrictionY", Reals{0}),
                                         array("SkinFrictionZ", Reals{1})})});
    };
    const auto box = [&](const std::string& name, const std::set<size_t>& turned, int firstX = 0) {
        Nodes patches;
        for (size_t side = 0; side < 6; ++side)
            patches.push_back(patch(name + std::to_string(side), side, turned.contains(side),
                                    side == 5   ? 10
                                    : side == 4 ? 2
                                                : 0,
                                    firstX));
        return patches;
    };
    // Opens the patches alone or with a cube that fills the box, and returns the pressure integral
    // along Z. With normals outwards it is 10 - 2 = 8, and with all of them inwards -8. A single
    // patch that stays turned would give 12 or -12 if it is the floor or the roof.
    const auto openWith = [&](const Nodes& patches, bool isBesideVolume = false) {
        Nodes bases = {with(base("Walls", 2, {units(si)}), patches)};
        if (isBesideVolume)
            bases.insert(bases.begin(), base("Base", 3, {units(si), cube({hexahedron()})}));
        open(bases);
        return evaluate("areaInt_z(Pressure)@BODY");
    };
    // A group and a clip of the same patches are further ways to name the whole. They have to turn
    // the patches just as the family does. Both are deleted at the end, as their names are used
    // again for the next box.
    const auto compareWithGroups = [&](const Nodes& patches) {
        std::string names;
        for (const Node& patch : patches)
            names += (names.empty() ? "" : ", ") + patch.name;
        run("SURFACE GROUP:Group\n  Location List = " + names + "\nEND\nISO CLIP:Clip\n  Location List = " + names +
            "\nEND\n");
        for (const char* const place : {"Group", "Clip"}) {
            EXPECT_NEAR(calculate("force_z", place), calculate("force_z", "BODY"), 1e-5) << place;
            EXPECT_NEAR(calculate("areaInt_z", place, "Pressure"), calculate("areaInt_z", "BODY", "Pressure"), 1e-5);
        }
        run("> delete Group, Clip\n");
    };
    // Patches that already agree keep their direction, whichever it is. Otherwise they are aligned
    // with the flow: alone, the box counts as a body with the flow around it and gives -8; with
    // the cube inside, the normals point out of the cube and give 8. One turned patch is enough.
    const struct {
        std::set<size_t> turned;
        double around, within; // where the flow is
    } kinds[] = {{{}, 8, 8}, {{0, 1, 2, 3, 4, 5}, -8, -8}, {{0, 2, 5}, -8, 8}, {{4}, -8, 8}, {{1, 3, 4}, -8, 8}};
    for (const auto& [turned, around, within] : kinds) {
        SCOPED_TRACE(testing::PrintToString(turned));
        EXPECT_NEAR(openWith(box("Side", turned)), around, 1e-5);
        compareWithGroups(box("Side", turned));
        EXPECT_NEAR(openWith(box("Side", turned), true), within, 1e-5);
        compareWithGroups(box("Side", turned));
    }
    // Walls without an edge in common.
    EXPECT_NEAR(openWith({patch("Floor", 4, false, 2), patch("Roof", 5, true, 10)}, true), 8, 1e-5);
    // Both sides of a sail.
    for (const bool isTurned : {false, true})
        EXPECT_NEAR(std::abs(openWith({patch("Front", 5, isTurned, 10), patch("Back", 5, true, 2)})), 8, 1e-5);
    // Two boxes that touch.
    Nodes boxes = box("First", {});
    // The boxes touch at x = 1, where four patches meet along each edge. Both boxes must still be
    // outward, which makes 8 + 8 = 16.
    std::ranges::copy(box("Second", {}, 1), std::back_inserter(boxes));
    EXPECT_NEAR(openWith(boxes), 16, 1e-5);
    // A floor in two patches, and a section that ends between them.
    EXPECT_NEAR(openWith({patch("Left", 4, false, 2), patch("Right", 4, false, 2, 1), patch("Section", 1, true, 7)}),
                -4, 1e-5);
    // Another solver may have all of them the other way round.
    for (const bool isTurned : {false, true}) {
        // Two cases that are each consistent in themselves may still be opposite to one another.
        // The file is written first, and then the box that looks outwards is opened as the first
        // case.
        const std::string name = isTurned ? "turned" : "alike";
        writeFile(folder + name + ".cgns",
                  {with(base("Walls", 2, {units(si)}), box("Side", isTurned ? kinds[1].turned : std::set<size_t>()))});
        openWith(box("Side", {}));
        const std::string first = ObjectDB::instance()->getAllObjectsByType("CASE").at(0)->getName();
        run("> load filename=" + folder + name +
            ".cgns, multifile=append\nDATA READER:\n  CASE COMPARISON:\n"
            "    Case Name 1 = " +
            first + "\n    Case Name 2 = Case " + name + "\n    Mode Is Active = On\n  END\nEND\n");
        warnings.clear();
        // Alike boxes differ by 0. If the second is turned, its integral is -8 and the difference
        // 8 + 8 = 16, for which a warning has to appear.
        EXPECT_NEAR(evaluate("areaInt_z(Pressure)@CASE:Difference.BODY"), isTurned ? 16 : 0, 1e-5);
        EXPECT_EQ(warnings.empty(), !isTurned);
    }
}

// A body in two surfaces, one of them flat, whose normals point into the flow around it.
TEST_F(CgnsWriters, TellBodiesThatMoveFromFlowsThroughThem) {
    // The middles are in the order of the faces below: the front at x = 0 first, then the five
    // others. The lambda finds its places by an offset into this list, 0 for the front and 1 for
    // the rest, so both orders must be kept alike.
    const std::vector<Triplet> middles = {{0, .5, .5}, {1, .5, .5}, {.5, 0, .5}, {.5, 1, .5}, {.5, .5, 0}, {.5, .5, 1}};
    const Longs front = {3, 1, 5, 7}, rest = {2, 4, 8, 6, 1, 2, 6, 5, 4, 3, 7, 8, 1, 3, 4, 2, 5, 6, 8, 7};
    // Gliding and turning both have velocities across some faces, but they are motions of a rigid
    // body, so nothing flows through. Neither does the tiny remainder of a solver. Only the duct
    // has a flow through its two ends that no such motion explains, 2 m/s on 1 m^2 at a density of
    // 1.
    const struct {
        const char* what;
        std::function<Triplet(const Triplet& place)> velocity;
        double flow; // through the front
    } kinds[] = {
        {"at rest", [](const Triplet&) { return Triplet(); }, 0},
        {"what a solver leaves over", [](const Triplet& at) { return Triplet(1e-12f * (1 + at.x()), 0, 0); }, 0},
        {"gliding", [](const Triplet&) { return Triplet(-50, 0, 0); }, 0},
        {"turning", [](const Triplet& at) { return Triplet(0, 0, 7).cross(at - Triplet(2, 1, 0)); }, 0},
        {"a duct", [](const Triplet& at) { return Triplet(at.y() == .5f && at.z() == .5f ? 2 : 0, 0, 0); }, 2},
    };
    for (const auto& kind : kinds) {
        SCOPED_TRACE(kind.what);
        // Makes a surface of the given faces, with values for their middles. The velocity comes
        // from the kind under test, and the friction is 1 along X on each face.
        const auto skin = [&](const char* name, const Longs& corners, size_t first) {
            const size_t count = corners.size() / 4;
            Nodes values = {location("CellCenter")};
            const auto add = [&](const std::string& field, auto getValue) {
                Reals numbers;
                for (size_t i = 0; i < count; ++i)
                    numbers.push_back(getValue(middles[first + i]));
                values.push_back(array(field, numbers));
            };
            add("Pressure", [](const Triplet&) { return 0; });
            add("Density", [](const Triplet&) { return 1; });
            for (size_t c = 0; c < 3; ++c) {
                add(std::string("SkinFriction") + "XYZ"[c], [&](const Triplet&) { return c == 0 ? 1 : 0; });
                add(std::string("Velocity") + "XYZ"[c], [&](const Triplet& at) { return kind.velocity(at)[c]; });
            }
            return with(
                zone(name, {8, int64_t(count), 0}, lattice(2, 2, 2)),
                {section("Faces", quad4, {1, int(count)}, {connectivity(corners)}), solution("Values", values)});
        };
        // The base may be called like one of them.
        open({base("Rest", 2, {units(si), skin("Front", front, 0), skin("Rest", rest, 1)})});
        EXPECT_NEAR(std::abs(calculate("massFlow", "Front")), kind.flow, 1e-5);
        // For a body the normals look against those of the corners, into the flow, so the front
        // gives -1 and its five other faces -5. The front alone is flat and can't tell this by
        // itself; both surfaces have to be judged together.
        if (kind.flow == 0) {
            EXPECT_NEAR(calculate("force_x", "Front"), -1, 1e-5);
            EXPECT_NEAR(calculate("force_x", "Rest"), -5, 1e-5);
        }
    }
}

TEST_F(CgnsWriters, GiveForcesOnPartsWithMoreFacesThanVertices) {
    // With 11 x 11 nodes the floor has 121 vertices but 2 * 10 * 10 = 200 triangles. Code that
    // sizes a list by the wrong one of the two, or mixes up their indices, would fail here.
    constexpr int nodes = 11;
    std::vector<int64_t> prisms;
    for (int j = 0; j + 1 < nodes; ++j)
        for (int i = 0; i + 1 < nodes; ++i) {
            // The corners of one square, counted from 1, which is cut along the diagonal from a to
            // c. Each triangle is written at the lower level and then at the upper one, 121 nodes
            // further, which together are the six corners of a prism.
            const int a = 1 + i + nodes * j, b = a + 1, c = b + nodes, d = a + nodes;
            for (const std::array<int, 3>& triangle : {std::array{a, b, c}, {a, c, d}})
                for (const int level : {0, nodes * nodes})
                    for (const int corner : triangle)
                        prisms.push_back(corner + level);
        }
    const auto count = int64_t(prisms.size() / 6);
    const Node values = solution("Values", {location("CellCenter"), array("Pressure", Reals(size_t(count), 7))});
    // In a zone of elements a range has just two numbers, the first and the last vertex. These are
    // the whole lower layer.
    const std::vector<int> ofFloor{1, nodes * nodes};
    const Node wall{"Floor", "BC_t", "BCWall", {location("Vertex"), {"PointRange", "IndexRange_t", ofFloor}}};
    const Node gas =
        with(zone("Gas", {2 * nodes * nodes, count, 0}, lattice(nodes, nodes, 2)),
             {section("Cells", 14, {1, count}, {connectivity(prisms)}), values, {"ZoneBC", "ZoneBC_t", {}, {wall}}});
    open({base("Base", 3, {units(si), gas})});
    run("ISO CLIP:Strip\n  Location List = Floor\n  ISO CLIP LIMITER:From\n    Variable = X\n    Value = 1.5 [m]\n"
        "  END\n  ISO CLIP LIMITER:To\n    Variable = X\n    Limiter Operation = Less Or Equal To\n"
        "    Value = 8.5 [m]\n  END\nEND\n");
    // The strip is 8.5 - 1.5 = 7 m wide and 10 m long, so with 7 Pa it gives 490. Both limits cut
    // through triangles, and their parts have to keep the pressure of the whole.
    EXPECT_NEAR(std::abs(calculate("force_z", "Strip")), 7 * 7 * 10, 0.01);
}
