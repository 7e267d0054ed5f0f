// The many ways in which programs write CGNS files.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include "yol/ApplicationSupport/Preferences.h"

#include <filesystem>

using namespace yol;

// Ten descriptions of the unit cube, each written in both containers, have to give the same volume
// and the same lid at z = 1. The integral of Normal Z tells whether the lid faces out of the cube,
// which neither area nor volume would show. Some ways name the lid by a condition on element 2,
// the others by a section called Lid.
TEST_F(CgnsWriters, DescribeOneCubeAndItsLidInManyWays) {
    const Node lid = conditions({condition("Lid", "FaceCenter", {2, 2})});
    // Six faces whose normals point outwards: 1 3 4 2 is the floor, 5 6 8 7 the lid. The lid comes
    // second, so that element 2 is the lid in the polygon ways too.
    const Longs faces = {1, 3, 4, 2, 5, 6, 8, 7, 1, 2, 6, 5, 2, 4, 8, 6, 4, 3, 7, 8, 3, 1, 5, 7};
    Longs counted, cubic = {1, 2, 4, 3, 5, 6, 8, 7};
    // Puts the number of corners before each face: 4 1 3 4 2 and so on. The way that uses this has
    // no offsets, so the reader has to walk from count to count.
    for (size_t i = 0; i < faces.size(); i += 4)
        counted.insert(counted.end(), {4, faces[i], faces[i + 1], faces[i + 2], faces[i + 3]});
    // A hexahedron of 64 nodes has its corners first. The other 56 all name vertex 1 here, and the
    // volume stays 1 only if the corners alone shape the cell.
    cubic.resize(64, 1);
    // One type and eight nodes, then one type and four nodes: 9 + 5 = 14 numbers, hence the
    // offsets 0, 9, 14 in the way that has them.
    const Node both = connectivity({hexa8, 1, 2, 4, 3, 5, 6, 8, 7, quad4, 5, 6, 8, 7});
    const Node polygons = section("Faces", ngon, {1, 6},
                                  {connectivity(faces), array("ElementStartOffset", Ints{0, 4, 8, 12, 16, 20, 24})});
    // In the way by its parent, ParentData replaces the connectivity: the quad belongs to element
    // 1 and to no second one, and is its face 6. The last way has no section of cells; its six
    // polygons name 7 as their one parent. Where the faces are inwards or signed at random, the
    // polygons keep their winding and the signs contradict it, so the signs alone cannot decide
    // which side is inside.
    const std::map<std::string, Nodes> ways = {
        {"mixed", {section("All", mixed, {1, 2}, {both}), lid}},
        {"mixed with offsets",
         {section("All", mixed, {1, 2}, {both, array("ElementStartOffset", Longs{0, 9, 14})}), lid}},
        {"section alone",
         {hexahedron(), section("Lid", mixed, {2, 3}, {connectivity({tri3, 1, 1, 1, quad4, 5, 6, 8, 7})})}},
        {"cubic",
         {section("Cells", hexa64, {1, 1}, {connectivity(cubic)}),
          section("Lid", quad4, {2, 2}, {connectivity({5, 6, 8, 7})})}},
        {"by its parent", {hexahedron(), section("Top", quad4, {2, 2}, {array("ParentData", Ints{1, 0, 6, 0})}), lid}},
        {"counted polyhedra",
         {section("Faces", ngon, {1, 6}, {connectivity(counted)}),
          section("Cells", nface, {7, 7}, {connectivity({6, 1, 2, 3, 4, 5, 6})}), lid}},
        {"inside out",
         {section("Cells", hexa8, {1, 1}, {connectivity({5, 6, 8, 7, 1, 2, 4, 3})}),
          section("Lid", quad4, {2, 2}, {connectivity({5, 6, 8, 7})})}},
        {"faces inwards",
         {polygons, section("Cells", nface, {7, 7}, {connectivity({6, -1, -2, -3, -4, -5, -6})}), lid}},
        {"signs at random", {polygons, section("Cells", nface, {7, 7}, {connectivity({6, 1, -2, 3, -4, 5, 6})}), lid}},
        {"parents of polygons",
         {with(polygons, {array("ParentElements", Ints{7, 7, 7, 7, 7, 7, 0, 0, 0, 0, 0, 0})}), lid}}};
    for (const int container : {CGIO_FILE_HDF5, CGIO_FILE_ADF})
        for (const auto& [way, parts] : ways) {
            SCOPED_TRACE(way);
            open({base("Base", 3, {cube(parts)})}, container);
            EXPECT_NEAR(calculate("volume", "Cube"), 1, 1e-6);
            EXPECT_NEAR(calculate("areaInt", "Lid", "Z"), 1, 1e-6);
            EXPECT_NEAR(calculate("areaInt", "Lid", "Normal Z"), 1, 1e-6);
        }
    // In this file of version 3.0 the hexahedron is 18 and mixed is 21, one more than the
    // constants. The volume comes out right only if the numbers are read by the version of the
    // file.
    const Node shifted = section("All", mixed + 1, {1, 1}, {connectivity({hexa8 + 1, 1, 2, 4, 3, 5, 6, 8, 7})});
    open({base("Base", 3, {cube({shifted})})}, CGIO_FILE_ADF, 3.0);
    EXPECT_NEAR(calculate("volume", "Cube"), 1, 1e-6);
}

// Cubes of 2 m up to x = 8 m, then some of 1 m: each of the last large ones touches four small ones, whose nodes its
// other faces leave out.
TEST_F(CgnsWriters, HalveTheirCells) {
    // Both maps give numbers from 1 in the order of first use. Cells that share a node or a face
    // thereby refer to the same number.
    std::map<std::array<int, 3>, int64_t> nodes;
    std::map<std::set<int64_t>, int64_t> faces;
    Reals xyz[3], pressure;
    Longs corners, cellFaces;
    Ints faceEnds{0}, cellEnds{0};
    const auto nodeAt = [&](const std::array<int, 3>& place) {
        const auto [node, isNew] = nodes.emplace(place, int64_t(nodes.size()) + 1);
        // Coordinates are added only with a new number, which keeps node n at index n - 1 of each
        // list.
        for (size_t c = 0; c < 3 && isNew; ++c)
            xyz[c].push_back(place[c]);
        return node->second;
    };
    const auto addFace = [&](std::array<int, 3> start, size_t across, int size, bool isUpper) {
        // u and v follow across cyclically, so the corners turn about the positive axis: for
        // across = 0 they step in y, then in z, and the normal points to +x. That is outwards for
        // the cell whose upper face it is and inwards for the next one, hence the sign at the end.
        const size_t u = (across + 1) % 3, v = (across + 2) % 3;
        Longs around;
        for (const auto& [du, dv] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
            std::array<int, 3> place = start;
            place[u] += du * size;
            place[v] += dv * size;
            around.push_back(nodeAt(place));
        }
        const auto [face, isNew] = faces.emplace(std::set(around.begin(), around.end()), int64_t(faces.size()) + 1);
        if (isNew) {
            corners.insert(corners.end(), around.begin(), around.end());
            faceEnds.push_back(int(corners.size()));
        }
        cellFaces.push_back(isUpper ? face->second : -face->second);
    };
    // x takes 0, 2, 4, 6 with cells of 2 m and then 8 to 11 with cells of 1 m, which makes 64
    // large and 256 small cells.
    for (int x = 0; x < 12; x += x < 8 ? 2 : 1)
        for (int size = x < 8 ? 2 : 1, y = 0; y < 8; y += size)
            for (int z = 0; z < 8; z += size) {
                for (size_t across = 0; across < 3; ++across) {
                    std::array<int, 3> start{x, y, z};
                    addFace(start, across, size, false);
                    start[across] += size;
                    // Only the upper x faces of the cells at x = 6 are split into four of 1 m.
                    // These cells get nine faces, and the small cells beyond find the same four in
                    // the map. Elsewhere part equals size and both inner loops run once.
                    const int part = across == 0 && x == 6 ? 1 : size;
                    for (int dy = 0; dy < (part < size ? size : 1); ++dy)
                        for (int dz = 0; dz < (part < size ? size : 1); ++dz)
                            addFace({start[0], start[1] + dy, start[2] + dz}, across, part, true);
                }
                cellEnds.push_back(int(cellFaces.size()));
                // Linear in x at the centres: the last large cells have 1000 + 3 * 7 = 1021, the
                // first small ones 1025.5. Their plain mean is 1023.25, while the field at x = 8
                // is 1024, so the check on that plane tells whether distances are taken into
                // account.
                pressure.push_back(1000 + 3 * (x + size / 2.0));
            }
    const auto faceCount = int64_t(faces.size()), cells = int64_t(pressure.size());
    open({base(
        "Base", 3,
        {with(zone("Air", {int64_t(nodes.size()), cells, 0},
                   {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
              {solution("Flow", {location("CellCenter"), array("Pressure", pressure)}),
               section("Faces", ngon, {1, faceCount}, {connectivity(corners), array("ElementStartOffset", faceEnds)}),
               section("Cells", nface, {faceCount + 1, faceCount + cells},
                       {connectivity(cellFaces), array("ElementStartOffset", cellEnds)})})})});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n"
        "PLANE:Between\n  Option = YZ Plane\n  X = 8 [m]\nEND\n"
        "PLANE:Along\n  Option = ZX Plane\n  Y = 4.25 [m]\nEND\n");
    // The plane reaches from x = 0 to 12, so the mean is 1000 + 3 * 6.
    EXPECT_NEAR(calculate("areaAve", "Along", "Pressure"), 1018, 1e-3);
    // Minimum and maximum together pin the value at each point, where a mean would let errors
    // cancel.
    for (const char* function : {"minVal", "maxVal"}) {
        EXPECT_NEAR(calculate(function, "Between", "Pressure"), 1024, 1e-3) << function;
        EXPECT_NEAR(calculate(function, "Air", "Slope X"), 3, 1e-3) << function;
    }
}

// Towards one end, so that the centre of each lies beside the mean of its corners.
TEST_F(CgnsWriters, TaperTheirCells) {
    // The width falls from 1 at x = 0 to 0.375 at x = 5, so each cell is a trapezium with its
    // longer side at the lower x.
    const auto widthAt = [](int x) { return 1 - x / 8.; };
    for (const double height : {1., 0.01}) {
        SCOPED_TRACE(height);
        reader.clearAndReset();
        Reals x, y, z, pressure;
        // x runs fastest with 6 vertices, then y with 4, then z with 4; hence % 6, / 6 % 4 and /
        // 24.
        for (int node = 0; node < 6 * 4 * 4; ++node) {
            x.push_back(node % 6);
            y.push_back(widthAt(node % 6) * (node / 6 % 4));
            z.push_back(height * (node / 24));
        }
        for (int cell = 0; cell < 5 * 3 * 3; ++cell) {
            const double here = widthAt(cell % 5), next = widthAt(cell % 5 + 1);
            // Three times the x of the centroid, which lies (here + 2 * next) / (3 * (here +
            // next)) from the side of width here. In the first cell that is 2.75 / 5.625 = 0.489,
            // where the mean of the corners is 0.5, so its pressure is 1.467.
            pressure.push_back(3 * (cell % 5 + (here + 2 * next) / (3 * (here + next))));
        }
        open({base("Base", 3,
                   {with(zone("Air", {6, 4, 4, 5, 3, 3, 0, 0, 0},
                              {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                         {solution("Flow", {location("CellCenter"), array("Pressure", pressure)})})})});
        // The point is a vertex of the mesh: at x = 3 the width is 0.625, so the second row of
        // vertices lies at y = 0.625, and the second layer lies at z = height. There the pressure
        // 3 x is 9.
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n"
            "USER SCALAR VARIABLE:Ratio\n  Recipe = Expression\n  Expression = Pressure / X\nEND\n"
            "POINT:Node\n  Option = XYZ\n  Point = 3 [m], 0.625 [m], " +
            std::to_string(height) + " [m]\nEND\n");
        EXPECT_NEAR(calculate("ave", "Node", "Pressure"), 9, 1e-3);
        // With the values placed at the means of the corners the field would no longer be 3 x, and
        // both the slope and the ratio would stray from 3.
        for (const char* function : {"minVal", "maxVal"})
            for (const char* variable : {"Slope X", "Ratio"})
                EXPECT_NEAR(calculate(function, "Air", variable), 3, 1e-3) << function << " of " << variable;
    }
}

// The middles of all cells around a point lie below it, as the wall falls away to both sides.
TEST_F(CgnsWriters, HaveLayersOnACurvedWall) {
    constexpr double angle = 0.1;
    for (const double height : {0.02, 0.1, 0.25}) {
        reader.clearAndReset();
        Reals x, y, z, pressure;
        // Five vertices along x, five round the axis from -0.2 to 0.2 rad, and five layers
        // outwards from radius 5.
        for (int node = 0; node < 5 * 5 * 5; ++node) {
            const double radius = 5 + height * (node / 25), along = angle * (node / 5 % 5 - 2);
            x.push_back(0.5 * (node % 5));
            y.push_back(radius * std::sin(along));
            z.push_back(radius * std::cos(along));
        }
        // The integer division gives the layer, so the pressure is 0.5, 1.5, 2.5 and 3.5 from the
        // wall outwards.
        for (int cell = 0; cell < 4 * 4 * 4; ++cell)
            pressure.push_back(cell / 16 + 0.5);
        open({base("Base", 3,
                   {with(zone("Air", {5, 5, 5, 4, 4, 4, 0, 0, 0},
                              {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                         {solution("Flow", {location("CellCenter"), array("Pressure", pressure)})})})});
        // The point is the vertex between the second layer and the third, where 1.5 and 2.5 make
        // 2. In layers of 0.02 even the cells above it have their middles at about 5.05 * (1 + cos
        // 0.1) / 2 = 5.037, while the point is at 5.04.
        run("POINT:Between\n  Option = XYZ\n  Point = 1 [m], 0 [m], " + std::to_string(5 + 2 * height) + " [m]\nEND\n");
        EXPECT_NEAR(calculate("ave", "Between", "Pressure"), 2, 0.01) << "layers of " << height;
    }
}

// Long enough to be read by all cores.
TEST_F(CgnsWriters, GiveCylindricalCoordinates) {
    // Radii from 1 to 3 in two cells, angles from 0 to 90 in steps of one degree, and 40 m along
    // the axis. The names given below are what makes this a ring instead of a box.
    Nodes grid = lattice(3, 91, 41, 1);
    grid[0].name = "CoordinateR";
    grid[1].name = "CoordinateTheta";
    grid[2].name = "CoordinateX";
    for (const int container : {CGIO_FILE_HDF5, CGIO_FILE_ADF}) {
        run("> close\n");
        open({base("Base", 3,
                   {units({"Kilogram", "Meter", "Second", "Kelvin", "Degree"}),
                    zone("Quarter", {3, 91, 41, 2, 90, 40, 0, 0, 0}, grid)})},
             container);
        // A quarter of the ring has (9 - 1) * pi / 4 = 2 pi of area, over a length of 40. Chords
        // of one degree cut off about 0.013 of the 251.3, which the tolerance of 0.02 has to
        // cover.
        EXPECT_NEAR(calculate("volume", "Quarter"), 40 * 2 * M_PI, 0.02);
        EXPECT_NEAR(calculate("maxVal", "Quarter", "Z"), 3, 1e-5);
        EXPECT_NEAR(calculate("minVal", "Quarter", "Y"), 0, 1e-5);
    }
    // Without units the file does not say how its angles are measured, so the load command does.
    writeFile(folder + "silent.cgns", {base("Base", 3, {zone("Quarter", {3, 91, 41, 2, 90, 40, 0, 0, 0}, grid)})});
    run("> load filename=" + folder + "silent.cgns, angleUnit=degree\n");
    EXPECT_NEAR(calculate("volume", "Quarter"), 40 * 2 * M_PI, 0.02);
}

// The lid is element 1 and the cell element 2, and in each way 7 is the value of the cell. One
// value without a location cannot serve eight vertices; of two values the second is the cell's; of
// two solutions the last counts; and where the zone claims two cells, the one value still belongs
// to the only volume.
TEST_F(CgnsWriters, GiveValuesOfCellsCarelessly) {
    const Node lid = section("Lid", quad4, {1, 1}, {connectivity({5, 6, 8, 7})});
    const Node cells = section("Cells", hexa8, {2, 2}, {connectivity({1, 2, 4, 3, 5, 6, 8, 7})});
    // Adds a field called X with the same values. The check on X holds only while the coordinate
    // keeps that name: its mean is 0.5, not 7.
    const auto values = [](const char* name, Reals pressure) {
        return solution(name, {location("CellCenter"), array("Pressure", pressure), array("X", pressure)});
    };
    const std::map<std::string, Node> ways = {
        {"no location", cube({lid, cells, solution("Values", {array("Pressure", Reals{7})})})},
        {"for faces too", cube({lid, cells, values("Values", {1, 7})})},
        {"after the first guess", cube({lid, cells, values("Flow#Init", {1}), values("Flow#Last", {7})})},
        {"faces counted as cells",
         with(zone("Cube", {8, 2, 0}, lattice(2, 2, 2)), {lid, cells, values("Values", {7})})}};
    for (const auto& [way, node] : ways) {
        open({base("Base", 3, {node})});
        EXPECT_NEAR(calculate("volumeAve", "Cube", "Pressure"), 7, 1e-5) << way;
        EXPECT_NEAR(calculate("volumeAve", "Cube", "X"), 0.5, 1e-5) << way;
    }
}

TEST_F(CgnsWriters, MakeTheMeshAnewBetweenSteps) {
    // Names in pointer arrays take 32 characters each, filled up with blanks, and stand one after
    // the other in the order of the steps.
    const auto padded = [](const std::string& name) { return name + std::string(32 - name.size(), ' '); };
    const Node times{"Times",
                     "BaseIterativeData_t",
                     Ints{2},
                     {array("TimeValues", Reals{1, 2}), array("ZonePointers", padded("Cube") + padded("Block"))}};
    // Each zone has a solution at its own step and Null at the other, which agrees with
    // ZonePointers: the cube exists at step 1, the block at step 2. The pressure equals the step,
    // so a value from the wrong step shows.
    const auto flowAt = [&](int step, size_t nodes) -> Nodes {
        const std::string own = padded("Values"), none = padded("Null");
        Node values = solution("Values", {array("Pressure", Reals(nodes, step))});
        for (const char* field : {"Temperature", "Density", "VelocityX"})
            values.children.push_back(array(field, Reals(nodes, 1)));
        for (const char* field : {"VelocityY", "VelocityZ"})
            values.children.push_back(array(field, Reals(nodes, 0)));
        return {
            values,
            {"Steps", "ZoneIterativeData_t", {}, {array("FlowSolutionPointers", step == 1 ? own + none : none + own)}}};
    };
    open({base("Base", 3, {times, with(cube({hexahedron()}), flowAt(1, 8)), with(block("Block"), flowAt(2, 36))})});
    run("PLANE: Cut\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n");
    // The cut is 1 m^2 through the cube with pressure 1 and 3 * 2 m^2 through the block with
    // pressure 2, which gives 1 and 12. Going from 2 to 1 and back shows that neither mesh
    // outlives its step.
    for (const auto& [step, integral] : {std::pair{2, 12}, {1, 1}, {2, 12}}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        EXPECT_NEAR(calculate("areaInt", "Cut", "Pressure"), integral, 1e-5);
        // The velocity lies in the plane of the cut, so nothing flows through and the force is the
        // pressure integral alone. Its sign is left open.
        EXPECT_NEAR(std::abs(calculate("force_z", "Cut")), integral, 1e-5) << "it is no solid";
    }
}

// Both blocks are in FLUID with 12 m^3 each. WALL gathers 6 m^2 from either top, although one
// condition has a name of its own and the other bears that of the family. Top is given by cells:
// those with k = 2 reach from z = 1 to 2, and a mean Z of 2 demands their upper faces. End is two
// faces of 1 m^2.
TEST_F(CgnsWriters, GroupBlocksAndBoundariesInFamilies) {
    const Node fluid{"FamilyName", "FamilyName_t", "FLUID"};
    open({base("Base", 3,
               {with(block("A"), {fluid, conditions({condition("Top", "CellCenter", {1, 1, 2, 3, 2, 2}, "WALL"),
                                                     condition("End", "IFaceCenter", {1, 1, 1, 1, 2, 1})})}),
                with(block("B", 3), {fluid, conditions({condition("WALL", "Vertex", {1, 1, 3, 4, 3, 3}, "WALL")})})})});
    EXPECT_NEAR(calculate("area", "WALL"), 12, 1e-5);
    EXPECT_NEAR(calculate("areaAve", "WALL", "Z"), 2, 1e-5);
    EXPECT_NEAR(calculate("area", "End"), 2, 1e-5);
    EXPECT_NEAR(calculate("volume", "FLUID"), 24, 1e-5);
}

// Where they touch, the vertices have the mean of both sides.
TEST_F(CgnsWriters, GivePartsOfTheVolumeAndBoundariesTheValuesOfTheirCells) {
    // Both conditions carry the family WALL, while the family of the zone and the temperature of
    // its cells differ between the parts.
    const auto part = [](const char* name, int firstX, const char* family, double temperature) {
        return with(block(name, firstX),
                    {{"FamilyName", "FamilyName_t", family},
                     solution("Values", {location("CellCenter"), array("Temperature", Reals(12, temperature))}),
                     conditions({condition(std::string("Top ") + name, "Vertex", {1, 1, 3, 4, 3, 3}, "WALL")})});
    };
    open({base("Base", 3, {part("A", 0, "FLUID", 300), part("B", 3, "SOLID", 900)})});
    // What lies beyond x = 4 is inside B and clear of the plane x = 3 where the blocks touch.
    run("VOLUME:Beside\n  Option = Isovolume\n  Variable = X\n  Value 1 = 4 [m]\n"
        "  Isovolume Intersection Mode = Above Value\nEND\n");
    // The extremes matter here: the shared vertices hold a mean of 600, yet each place has to show
    // the value of its own cells right up to x = 3.
    for (const auto& [place, temperature] : {std::pair("B", 900), {"SOLID", 900}, {"FLUID", 300}, {"Beside", 900}})
        for (const char* function : {"volumeAve", "minVal", "maxVal", "ave"})
            EXPECT_NEAR(calculate(function, place, "Temperature"), temperature, 1e-2) << function << " on " << place;
    // The two tops have 6 m^2 each, so WALL has the mean of 300 and 900.
    for (const auto& [place, temperature] : {std::pair("Top A", 300), {"Top B", 900}, {"WALL", 600}})
        EXPECT_NEAR(calculate("areaAve", place, "Temperature"), temperature, 1e-2) << place;
    EXPECT_NEAR(calculate("minVal", "Top B", "Temperature"), 900, 1e-2);
    // The mean x of a block from 3 to 6 is 4.5; it is multiplied by 900 and by the area 6, or
    // below by the volume 12.
    EXPECT_NEAR(calculate("areaInt", "Top B", "Temperature * X"), 900 * 6 * 4.5, 1);
    EXPECT_NEAR(calculate("volumeInt", "B", "Temperature * X"), 900 * 12 * 4.5, 1);
    EXPECT_NEAR(calculate("maxVal", "Top B", "X"), 6, 1e-5);
}

// The sheet is the vertex plane i = 2, between cells with 1 and cells with 2, hence 1.5. The cells
// with 4 do not touch it and must not pull on it.
TEST_F(CgnsWriters, GiveASheetBetweenCellsTheMeanOfBothSides) {
    open({base("Base", 3,
               {with(block("A"), {solution("Values", {location("CellCenter"),
                                                      array("Pressure", Reals{1, 2, 4, 1, 2, 4, 1, 2, 4, 1, 2, 4})}),
                                  conditions({condition("Sheet", "Vertex", {2, 1, 1, 2, 3, 3})})})})});
    EXPECT_NEAR(calculate("areaAve", "Sheet", "Pressure"), 1.5, 1e-5);
}

TEST_F(CgnsWriters, ArrangeFamiliesInTrees) {
    const auto family = [](const std::string& name, Nodes children) { return Node{name, "Family_t", {}, children}; };
    const Node rotating{"Frame", "RotatingCoordinates_t", {}, {array("RotationRateVector", Reals{0, 0, 7})}};
    // Writes a row with three families below its tree: MESH for the zone, HUB for its lower faces,
    // and for the end one that bears the name of the row.
    const auto row = [](const std::string& name, int firstX, const std::string& tree) {
        const Node ends =
            conditions({condition(name + " low", "KFaceCenter", {1, 1, 1, 3, 2, 1}, tree + "/HUB"),
                        condition(name + " end", "IFaceCenter", {1, 1, 1, 1, 2, 1}, tree + "/" + name + " FACE")});
        return with(block(name, firstX), {{"FamilyName", "FamilyName_t", tree + "/MESH"}, ends});
    };
    // ROTOR is defined in the base and named by its full path; STATOR is named without the base
    // and has no Family_t node. Both come out with blanks for slashes and without the base. Row A
    // ends at x = 3 where row B starts, so the two extremes below show that the hubs stay apart
    // although both end in HUB.
    open({base("Base", 3,
               {family("ROTOR", {family("MESH", {rotating}), family("HUB", {})}), row("A", 0, "/Base/ROTOR"),
                row("B", 3, "STATOR")})});
    EXPECT_NEAR(calculate("maxVal", "ROTOR HUB", "X"), 3, 1e-5);
    EXPECT_NEAR(calculate("minVal", "STATOR HUB", "X"), 3, 1e-5);
    EXPECT_NEAR(calculate("volume", "ROTOR MESH"), 12, 1e-5);
    // The zone itself says nothing of rotation; it comes from the frame in its family MESH.
    EXPECT_EQ(value("/DATA READER/CASE:Case file1/DOMAIN:A", "Is Rotating"), "true");
    EXPECT_NEAR(calculate("area", "B FACE"), 2, 1e-5) << "the last name is enough where no other family has it";
}

TEST_F(CgnsWriters, GiveFamiliesTheForcesAndFlowsOfTheirBoundaries) {
    // Pressure 5, density 3 and velocity (2, 0, 1) are uniform, so that the flow through a surface
    // follows from its area and normal.
    const Node flow = solution("Flow", {array("Pressure", Reals(36, 5)), array("Density", Reals(36, 3)),
                                        array("VelocityX", Reals(36, 2)), array("VelocityY", Reals(36, 0)),
                                        array("VelocityZ", Reals(36, 1))});
    Node inflow = condition("Inflow", "Vertex", {1, 1, 1, 1, 3, 3}, "Skin");
    // condition() writes BCWall, which would let nothing through.
    inflow.data = "BCInflow";
    // Top has a family and an additional one, Floor an additional one besides the default, so Lids
    // is formed from additional names alone.
    const Node top =
        with(condition("Top", "Vertex", {1, 1, 3, 4, 3, 3}, "Skin"), {{"More", "AdditionalFamilyName_t", "Lids"}});
    const Node floor =
        with(condition("Floor", "Vertex", {1, 1, 1, 4, 3, 1}), {{"More", "AdditionalFamilyName_t", "Lids"}});
    open({base("Base", 3, {with(block("Block"), {flow, conditions({inflow, top, floor})})})});
    // The inflow is 2 m by 2 m: 3 * 2 * 4 = 24. The velocity would also carry 3 * 1 * 6 = 18
    // through Top, but that is a wall.
    EXPECT_NEAR(calculate("massFlow", "Skin"), 3 * 2 * 4, 1e-4) << "none through the wall";
    EXPECT_NEAR(calculate("force_x", "Skin"), calculate("force_x", "Inflow"), 1e-4);
    // Top adds its pressure times its area, 30, to the z force and nothing to the x force, as its
    // normal is along z.
    EXPECT_NEAR(calculate("force_z", "Skin"), calculate("force_z", "Inflow") + 5 * 6, 1e-4);
    // Top and Floor are pushed with 30 each in opposite directions.
    EXPECT_NEAR(calculate("force_z", "Lids"), 0, 1e-4);
    EXPECT_EQ(calculate("massFlow", "Lids"), 0);
    // The limit at -1 lies outside the block, whose x runs from 0 to 3, so the clip cuts through
    // neither wall and the forces still cancel.
    run("ISO CLIP:Part\n  Location List = Lids\n  ISO CLIP LIMITER:A\n    Variable = X\n    Value = -1\n  END\nEND\n");
    EXPECT_NEAR(calculate("force_z", "Part"), 0, 1e-4);
}

// Conjugate walls and mixing planes are often both a condition and a joint, over the same faces or over others.
TEST_F(CgnsWriters, KeepConditionsAndJointsOfOneNameApart) {
    // Joins the vertex plane i = x of one block to i = donorX of the other. The transform 1, 2, 3
    // says that both count their indices in the same directions.
    const auto joint = [](const char* name, const char* donor, int x, int donorX) {
        const Node connection{name,
                              "GridConnectivity1to1_t",
                              donor,
                              {{"PointRange", "IndexRange_t", Ints{x, 1, 1, x, 3, 3}},
                               {"PointRangeDonor", "IndexRange_t", Ints{donorX, 1, 1, donorX, 3, 3}},
                               {"Transform", "\"int[IndexDimension]\"", Ints{1, 2, 3}}}};
        return Node{"Joints", "ZoneGridConnectivity_t", {}, {connection}};
    };
    struct Way {
        const char *condition, *joint, *nameOfCondition, *nameOfJoint;
        int length = 3; // of the condition
    };
    // Where the names differ, the condition keeps its own and the joint gets that of the block in
    // front. Where both are Wall, each gets the block in front and the joint a suffix as well. In
    // the last way the joint would become A Outlet, which the condition already has, so the suffix
    // parts them.
    for (const auto& [ofFile, jointOfFile, ofCondition, ofJoint, length] :
         {Way{"Wall", "Joint", "Wall", "A Joint"},
          {"Wall", "Wall", "A Wall", "A Wall Joint"},
          {"Wall", "Wall", "A Wall", "A Wall Joint", 2},
          {"A Outlet", "Outlet", "A Outlet", "A Outlet Joint"}}) {
        SCOPED_TRACE(std::string(ofFile) + " and " + jointOfFile);
        const Node pressure = solution("Flow", {array("Pressure", Reals(36, 5))});
        open({base("Base", 3,
                   {with(block("A"), {pressure, conditions({condition(ofFile, "Vertex", {4, 1, 1, 4, 3, length})}),
                                      joint(jointOfFile, "B", 4, 1)}),
                    with(block("B", 3), {pressure, joint("Back", "A", 1, 4)})})});
        // length is the last vertex in k: 3 gives the whole end of 2 m by 2 m, 2 its lower half
        // with 2 m^2. The joint has 4 m^2 in each way, so neither may take faces from the other.
        EXPECT_NEAR(calculate("area", ofCondition), 2 * (length - 1), 1e-5);
        EXPECT_NEAR(calculate("force_x", ofCondition), 5 * 2 * (length - 1), 1e-4);
        EXPECT_NEAR(calculate("area", ofJoint), 4, 1e-5);
    }
}

TEST_F(CgnsWriters, CountOnceInFamiliesWhatTheseNameTwice) {
    // Top names Skin twice, and the faces of Front of Top are among its own. Added up plainly,
    // Skin would have 6 + 6 + 2 = 14 m^2 instead of 6.
    const Node whole =
        with(condition("Top", "Vertex", {1, 1, 3, 4, 3, 3}, "Skin"), {{"More", "AdditionalFamilyName_t", "Skin"}});
    const Node part = condition("Front of Top", "Vertex", {1, 1, 3, 2, 3, 3}, "Skin");
    // The zone names Fluid twice as well, which must not double its 12 m^3.
    open({base("Base", 3,
               {with(block("Block"), {solution("Flow", {array("Pressure", Reals(36, 5))}),
                                      conditions({whole, part}),
                                      {"FamilyName", "FamilyName_t", "Fluid"},
                                      {"More", "AdditionalFamilyName_t", "Fluid"}})})});
    EXPECT_NEAR(calculate("volume", "Fluid"), 12, 1e-5);
    EXPECT_NEAR(calculate("area", "Front of Top"), 2, 1e-5);
    EXPECT_NEAR(calculate("area", "Skin"), 6, 1e-5);
    EXPECT_NEAR(calculate("force_z", "Skin"), 5 * 6, 1e-4);
}

TEST_F(CgnsWriters, NeverShowTheValuesOfAnotherStep) {
    const auto pressure = [](const char* name, double value) {
        return solution(name, {array("Pressure", Reals(8, value))});
    };
    const Node times{"Times", "BaseIterativeData_t", Ints{3}, {array("TimeValues", Reals{1, 2, 3})}};
    // 96 characters are three names of 32, one for each step, and none of them is a solution of
    // the zone. The steps then have to be found by the names of the solutions.
    const Node pointers{"Steps", "ZoneIterativeData_t", {}, {array("FlowSolutionPointers", std::string(96, 'x'))}};
    // Loads the file at a step and returns the pressure at the nodes of its first domain.
    const auto at = [&](const std::string& path, int step) {
        run("> load filename=" + path + ", timestep=" + std::to_string(step) + "\n");
        return scalar("Pressure", TROVDI::instance()->getImp("", "")->getDomainNames()[0]);
    };
    // The file has the solutions in the order 10, 8, 9, and sorting them as text would put At10
    // first as well. Only in the order of their numbers do they hold 1, 2, 3.
    std::string path = open(
        {base("Base", 3,
              {times, cube({hexahedron(), pointers, pressure("At10", 3), pressure("At8", 1), pressure("At9", 2)})})});
    for (const int step : {1, 2, 3})
        EXPECT_EQ(at(path, step), std::vector(8, float(step)));

    path = open({base("Base", 3, {times, cube({hexahedron(), pressure("At1", 1), pressure("At3", 3)})})});
    // Stands before the calls of at(), since further loads may add warnings and the message is
    // expected at the end.
    EXPECT_TRUE(allWarnings().ends_with("has no solution: 2")) << allWarnings();
    EXPECT_EQ(at(path, 1), std::vector(8, 1.f));
    // Two solutions for three times leave step 2 without one. Its values are undefined rather than
    // those of a neighbour.
    for (const float value : at(path, 2))
        EXPECT_FALSE(isDefined(value));
}

// An hour after the start, when a step is less than the seventh digit of the time.
TEST_F(CgnsWriters, GiveWallsOfAnotherBaseTheirOwnStepsAlsoLateInARun) {
    // Around 3600 single-precision numbers are about 0.00024 apart, but the steps only 0.0001, so
    // as floats neighbouring times can coincide. Double precision keeps them apart.
    const auto at = [](Reals steps) {
        for (double& step : steps)
            step = 3600 + 1e-4 * step;
        return Node{"Times", "BaseIterativeData_t", Ints{int(steps.size())}, {array("TimeValues", steps)}};
    };
    Nodes ofCube = {hexahedron()}, ofWall;
    for (int step = 1; step <= 3; ++step) {
        const std::string name = "At" + std::to_string(step);
        ofCube.push_back(solution(name, {array("Pressure", Reals(8, step))}));
        // The wall begins one step later, so its first solution belongs to the second step of the
        // cube.
        if (step > 1)
            ofWall.push_back(solution(name, {array("Pressure", Reals(4, 10 * step))}));
    }
    const Node wall = with(zone("Wall", {2, 2, 1, 1, 0, 0},
                                {array("CoordinateX", Reals{0, 1, 0, 1}), array("CoordinateY", Reals{0, 0, 1, 1}),
                                 array("CoordinateZ", Reals(4, 5))}),
                           ofWall);
    open({base("Base", 3, {at({1, 2, 3}), cube(ofCube)}), base("Walls", 2, {at({2, 3}), wall})});
    // Matched by time, the wall shows 20 and 30; matched by position, timestep 2 would already
    // show 30.
    for (const int step : {2, 3}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        EXPECT_NEAR(calculate("areaAve", "Wall", "Pressure"), 10 * step, 1e-4);
    }
}

TEST_F(CgnsWriters, ShowWhatAPartialStepLacksAsItIsAtTheNearestFullOne) {
    // Four steps at uneven times. Each has a pressure, but only the first and the last have a
    // temperature, 301 and 304.
    Nodes parts = {{"Times", "BaseIterativeData_t", Ints{4}, {array("TimeValues", Reals{0, 1, 3, 4})}}};
    Nodes ofZone = {hexahedron()};
    for (int step = 1; step <= 4; ++step) {
        Nodes fields = {array("Pressure", Reals(8, step))};
        if (step == 1 || step == 4)
            fields.push_back(array("Temperature", Reals(8, 300 + step)));
        ofZone.push_back(solution("At" + std::to_string(step), fields));
    }
    parts.push_back(cube(ofZone));
    const std::string path = open({base("Base", 3, parts)});
    const auto at = [&](const char* variable, int step) {
        run("> load filename=" + path + ", timestep=" + std::to_string(step) + "\n");
        return evaluate(std::string("ave(") + variable + ")@Cube");
    };
    // Step 2 is at time 1, one away from step 1 and three from step 4, so it borrows 301; step 3
    // at time 3 borrows 304. Pressure is there at each step and stays its own.
    for (const auto& [step, nearest] : {std::pair(1, 1), {2, 1}, {3, 4}, {4, 4}}) {
        EXPECT_NEAR(at("Temperature", step), 300 + nearest, 1e-3) << step;
        EXPECT_NEAR(at("Pressure", step), step, 1e-5);
    }
    EXPECT_NE(allWarnings().find("'Temperature' has no values at timestep 2"), std::string::npos) << allWarnings();
    // The preference belongs to a singleton that outlives this test, so it is turned on again
    // below.
    Preferences::instance()->setPrefValue("Load Vars From Nearest Timestep", "Off");
    EXPECT_FALSE(isDefined(float(at("Temperature", 2))));
    Preferences::instance()->setPrefValue("Load Vars From Nearest Timestep", "On");
}

// Such as the state at the end of a run beside its mean.
TEST_F(CgnsWriters, GiveTwoStatesOfWhichTheUserIsTold) {
    const auto pressure = [](const char* name, const char* where, size_t count) {
        return solution(name, {location(where), array("Pressure", Reals(count, 1))});
    };
    // The second solution is tried at the same location as the first and at another; either way
    // the warning ends with its name.
    for (const Node& mean : {pressure("Mean", "CellCenter", 1), pressure("Mean", "Vertex", 8)}) {
        open({base("Base", 3, {cube({hexahedron(), pressure("Last", "CellCenter", 1), mean})})});
        EXPECT_TRUE(allWarnings().ends_with(": Mean")) << allWarnings();
    }
}

TEST_F(CgnsWriters, MakeALayerOfTwoDimensions) {
    // 3 and 4 make a speed of 5, whose integral over the 2 m^2 of the plane is 10. The spellings
    // velocity_x, Velocity_1 and VelocityX in this test all have to end in the one variable
    // Velocity.
    const Node values = solution("Values", {array("velocity_x", Reals(6, 3)), array("velocity_y", Reals(6, 4))});
    // West is the edge at i = 1, 1 m long; with the thickness of the layer it becomes a surface of
    // 1 m^2.
    const Node west = conditions({condition("West", "Vertex", {1, 1, 1, 2})});
    const Node sheet = with(zone("Plane", {3, 2, 2, 1, 0, 0}, lattice(3, 2, 1)), {values, west});
    // The vertices are 1 2 3 below and 4 5 6 above. The quad and the polygon turn clockwise and
    // the triangle the other way, yet together they have to form one layer of 2 m^2.
    const Node faces =
        with(zone("Plane", {6, 3, 0}, lattice(3, 2, 1)),
             {values, section("Mixed", mixed, {1, 2}, {connectivity({quad4, 1, 4, 5, 2, tri3, 2, 3, 6})}),
              section("Polygon", ngon, {3, 3}, {connectivity({3, 2, 5, 6})}),
              section("West", bar2, {4, 4}, {connectivity({1, 4})})});
    // One cell bounded by edges of two ends each: left, right, lower, upper, which is not their
    // order round the cell. The lower edge goes from 1 to 3 and the upper from 4 to 6, so no
    // element uses vertices 2 and 5.
    const Node edges = with(zone("Plane", {6, 1, 0}, lattice(3, 2, 1)),
                            {solution("Values", {array("Velocity_1", Reals(6, 3)), array("Velocity_2", Reals(6, 4))}),
                             section("Edges", ngon, {1, 4}, {connectivity({2, 1, 4, 2, 3, 6, 2, 1, 3, 2, 4, 6})}),
                             section("Cells", nface, {5, 5}, {connectivity({4, 1, 2, 3, 4})}),
                             conditions({condition("West", "EdgeCenter", {1, 1})})});
    Nodes planes = {sheet, faces, edges};
    // The same as blocks that are one vertex thick.
    const std::tuple<Longs, const char*, Ints> blocks[] = {{{3, 2, 1}, "Vertex", {1, 1, 1, 1, 2, 1}},
                                                           {{3, 1, 2}, "IFaceCenter", {1, 1, 1, 1, 1, 1}},
                                                           {{1, 3, 2}, "JFaceCenter", {1, 1, 1, 1, 1, 1}},
                                                           {{1, 3, 2}, "Vertex", {1, 1, 1, 1, 1, 2}}};
    // Builds the nine sizes of a zone: {3, 2, 1} becomes 3 2 1 vertices, 2 1 0 cells and three
    // zeros. The vertices have the same places in all four blocks; what differs is which index
    // counts them and which one is a single vertex thick.
    for (const auto& [size, where, range] : blocks) {
        Longs whole = size;
        for (const int64_t side : size)
            whole.push_back(side - 1);
        whole.resize(9);
        planes.push_back(
            with(zone("Plane", whole, lattice(3, 2, 1)), {values, conditions({condition("West", where, range)})}));
    }
    // All seven planes are 2 m by 1 m, so one set of numbers holds for them.
    for (const Node& plane : planes) {
        open({base("Base", 2, {plane})});
        EXPECT_NEAR(calculate("volume", "Plane"), 2, 1e-5) << "a metre thick";
        EXPECT_NEAR(calculate("area", "West"), 1, 1e-5);
        EXPECT_NE(allWarnings().find("thickness of 1 m"), std::string::npos) << allWarnings();
        EXPECT_NEAR(calculate("areaInt", "Plane Front", "Velocity"), 10, 1e-5);
        EXPECT_EQ(variable("Velocity").units, "m s^-1");
    }
    Node inlet = condition("West", "Vertex", {1, 1, 1, 2});
    // As a wall West would let nothing through; as an inflow it carries 2 * 3 * 1 = 6.
    inlet.data = "BCInflow";
    // Sheets that stand upright in the xz and the yz plane. Their layer has to grow along y or x,
    // the direction that the vertices do not span.
    for (const auto& [nodes, along, up] :
         {std::tuple(lattice(3, 1, 2), "VelocityX", "VelocityZ"), {lattice(1, 3, 2), "VelocityY", "VelocityZ"}}) {
        const Node upright =
            solution("Values", {array(along, Reals(6, 3)), array(up, Reals(6, 4)), array("Density", Reals(6, 2))});
        open({base("Base", 2, {with(zone("Plane", {3, 2, 2, 1, 0, 0}, nodes), {upright, conditions({inlet})})})});
        EXPECT_NEAR(calculate("areaInt", "Plane Front", "Velocity"), 10, 1e-5) << along;
        EXPECT_NEAR(std::abs(calculate("massFlow", "West")), 6, 1e-5) << along;
    }
    // In millimetres the layer is 1 mm thick. In feet it is a metre thick, so that West is then 1
    // ft by 3.28084 ft.
    open({base("Base", 2, {units({"Kilogram", "Millimeter", "Second", "Kelvin", "Degree"}), sheet})});
    EXPECT_NEAR(calculate("area", "West"), 1, 1e-5) << "mm^2";
    EXPECT_NE(allWarnings().find("thickness of 1 mm"), std::string::npos) << allWarnings();
    open({base("Base", 2, {units({"Kilogram", "Foot", "Second", "Kelvin", "Degree"}), sheet})});
    EXPECT_NEAR(calculate("area", "West"), 3.28084, 1e-4) << "ft^2: a metre, though the case is 0.6 m long";

    const Node swirling = solution(
        "Values", {array("VelocityX", Reals(6, 3)), array("VelocityY", Reals(6)), array("VelocityZ", Reals(6, 9))});
    open({base("Base", 2, {with(zone("Plane", {3, 2, 2, 1, 0, 0}, lattice(3, 2, 1)), {swirling, west})})});
    // With 9 along z against 3 along x, the velocity would leave a layer 1 m thick long before the
    // far end. A maximum X of 2 says that the lines get there.
    run("STREAMLINE:Lines\n  Location List = West\nEND\n");
    EXPECT_NEAR(calculate("maxVal", "Lines"), 2, 1e-4) << "lines stay in the sheet";
}

TEST_F(CgnsWriters, GiveSurfacesWithOrWithoutVolumes) {
    // One extra layer before the first cell in i and none elsewhere, so -1 belongs to a cell
    // outside the zone and 7 to the only cell within.
    const Node rind{"Rind", "Rind_t", Ints{1, 0, 0, 0}};
    // The sheet is 1 m wide and rises by 3 in y and 4 in z, so it is 5 m long: 5 m^2 with pressure
    // 7 give 35.
    const Node wall = with(zone("Wall", {2, 2, 1, 1, 0, 0},
                                {array("CoordinateX", Reals{0, 1, 0, 1}), array("CoordinateY", Reals{0, 0, 3, 3}),
                                 array("CoordinateZ", Reals{0, 0, 4, 4})}),
                           {solution("Values", {location("CellCenter"), rind, array("pressure", Reals{-1, 7})})});
    const Node walls = base("Walls", 2, {{"DataClass", "DataClass_t", "NormalizedByUnknownDimensional"}, wall});
    for (const Nodes& bases : {Nodes{walls}, Nodes{base("Base", 3, {cube({hexahedron()})}), walls}}) {
        open(bases);
        EXPECT_EQ(allWarnings(), "");
        EXPECT_NEAR(calculate("areaInt", "Wall", "Pressure"), 35, 1e-4);
        EXPECT_EQ(variable("Pressure").units, "");
        // The wall alone has its four edges; beside the cube the count is 12, as many as a cube
        // has.
        EXPECT_EQ(countEdgesOfWireframe(), bases.size() == 1 ? 4u : 12u);
    }
}

// A force is pressure times area, whatever units those have in the file.
TEST_F(CgnsWriters, GiveUnitsOnlyToWhatFollowsFromUnits) {
    const auto dataClass = [](const char* kind) { return Node{"DataClass", "DataClass_t", kind}; };
    // The first class holds for the whole base, the second for the solution alone. With Null the
    // values follow the base, as the expected units show.
    const auto write = [&](const char* ofAll, const char* ofValues) {
        const Node values =
            solution("Values", {dataClass(ofValues), array("Pressure", Reals(8, 2)), array("MassFlow", Reals(8, 3)),
                                array("Density", Reals(8, 1)), array("VelocityX", Reals(8, 1)),
                                array("VelocityY", Reals(8, 0)), array("VelocityZ", Reals(8, 3))});
        const Node lid = conditions({condition("Lid", "FaceCenter", {2, 2})});
        const Node face = section("Faces", quad4, {2, 2}, {connectivity({5, 6, 8, 7})});
        return base("Base", 3, {dataClass(ofAll), cube({hexahedron(), face, lid, values})});
    };
    const auto unitsOf = [](const std::string& expression) {
        return ExpressionEvaluator::evalSingleValue(expression, "").getUnits();
    };
    struct Case {
        const char* expression;
        const char* units[3]; // with all units, without those of the values, without any
    };
    // In the middle column the values are plain numbers in a space of metres: a force comes out as
    // m^2, a gradient as m^-1, and Head, which is made of values alone, without a unit.
    const Case cases[] = {
        {"force_z()@Lid", {"N", "m^2", ""}},
        {"torque_x()@Lid", {"N m", "m^3", ""}},
        {"area()@Lid", {"m^2", "m^2", ""}},
        {"volumeInt(Pressure)@Cube", {"J", "m^3", ""}},
        {"massFlow()@Lid", {"kg s^-1", "m^2", ""}},
        {"areaAve(Mass Flow)@Lid", {"kg s^-1", "m^2", ""}},
        {"areaInt(MassFlow)@Lid", {"kg s^-1", "m^2", ""}},
        {"maxVal(Force Z)@Lid", {"N", "m^2", ""}},
        {"maxVal(X)@Cube", {"m", "m", ""}},
        {"maxVal(Slope X)@Cube", {"Pa m^-1", "m^-1", ""}},
        {"maxVal(Velocity.Curl)@Cube", {"s^-1", "m^-1", ""}},
        {"maxVal(Velocity.Helicity)@Cube", {"m s^-2", "m^-1", ""}},
        {"maxVal(Head)@Cube", {"Pa", "", ""}},
    };
    // These rows stand in the order of the units in Case and of the headers below; kind picks from
    // all three.
    const char* classes[][2] = {{"Dimensional", "Null"},
                                {"Dimensional", "NormalizedByUnknownDimensional"},
                                {"NondimensionalParameter", "Null"}};
    // The line break at the end matters: without it the second header would also be found in a
    // file that has the first, since both agree up to Pressure.
    const char* headers[] = {"X [ m ], Y [ m ], Z [ m ], Pressure [ Pa ]", "X [ m ], Y [ m ], Z [ m ], Pressure\n",
                             "X, Y, Z, Pressure\n"};
    for (size_t kind = 0; kind < std::size(classes); ++kind) {
        open({write(classes[kind][0], classes[kind][1])});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n"
            "USER SCALAR VARIABLE:Head\n  Expression = Density * Velocity^2\nEND\n");
        for (const Case& c : cases)
            EXPECT_EQ(unitsOf(c.expression), c.units[kind]) << c.expression << ", " << classes[kind][1];
        // The number is the same for each class: pressure 2 on 1 m^2. The velocity has 3 along z,
        // but the lid is a wall, so no momentum adds to the force.
        EXPECT_NEAR(ExpressionEvaluator::evalSingleValue("force_z()@Lid", "").getVal(), 2, 1e-5);
        run("EXPORT:\n  Location List = Lid\n  Variable List = Pressure\nEND\n> export overwrite=on, filename=" +
            folder + "lid.csv\n");
        EXPECT_NE(read("lid.csv").find(headers[kind]), std::string::npos) << read("lid.csv");
    }
    // Beside another case each keeps its own.
    writeFile(folder + "pipe.cgns", {write("Dimensional", "Null")});
    // file3, from the last round, has no units and stays loaded, so a case with units and one
    // without are now side by side.
    run("> load filename=" + folder + "pipe.cgns, multifile=append\n");
    for (const Case& c : cases) {
        const std::string call = c.expression;
        // Puts the case behind the @: force_z()@Lid becomes force_z()@CASE:pipe.Lid.
        const size_t at = call.find('@') + 1;
        EXPECT_EQ(unitsOf(call.substr(0, at) + "CASE:pipe." + call.substr(at)), c.units[0]) << call;
        EXPECT_EQ(unitsOf(call.substr(0, at) + "CASE:file3." + call.substr(at)), c.units[2]) << call;
    }
    // Newtons less plain numbers are nothing.
    run("DATA READER:\n  CASE COMPARISON:\n    Case Name 1 = Case pipe\n    Case Name 2 = Case file3\n"
        "    Mode Is Active = On\n  END\nEND\n");
    for (const char* difference : {"force_z()@CASE:Difference.Lid", "areaAve(Pressure.Difference)@CASE:pipe.Lid"})
        EXPECT_THROW(unitsOf(difference), Error) << difference;
    // A ratio has no unit in either case, so here a difference can be formed: 2 / 2 less 2 / 2.
    EXPECT_NEAR(evaluate("maxVal(Pressure / minVal(Pressure)@Cube)@CASE:Difference.Lid"), 0, 1e-5);
}

// Whatever the program makes itself: a field of that name can be used, if need be under another that the user is told.
TEST_F(CgnsWriters, MayNameFieldsLikeTheProgramDoes) {
    const Node flow = solution("Flow", {array("Pressure", Reals(8, 2)), array("Density", Reals(8, 1)),
                                        array("VelocityX", Reals(8, 1)), array("VelocityY", Reals(8, 0)),
                                        array("VelocityZ", Reals(8, 0))});
    const Node lid = conditions({condition("Lid", "FaceCenter", {2, 2})});
    const Node face = section("Faces", quad4, {2, 2}, {connectivity({5, 6, 8, 7})});
    // This first load shows which names the program makes from such a flow. The second one, with a
    // field for each name, is the one under test.
    open({base("Base", 3, {cube({hexahedron(), face, lid, flow})})});
    std::set<std::string> names = DataReader::getSystemExpressions();
    names.insert({"Radius", "Theta"}); // of machines
    // Leaves out vector components, names with a dot, and names that are variables after the first
    // load, such as Pressure.
    for (const ZAQObject* own : ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable"))
        if (const std::string& name = own->getName(); name.find('.') == std::string::npos &&
                                                      own->getValue("Recipe") != "Vector Component" &&
                                                      !TROVDI::instance()->hasVariable(name, ""))
            names.insert(name);
    // Shows that the program's own names did get into the list; otherwise the loops below could
    // pass with little more than Radius and Theta.
    EXPECT_TRUE(names.contains("Force"));

    Node more = flow;
    for (const std::string& name : names)
        more.children.push_back(array(name, Reals(8, 7)));
    open({base("Base", 3, {cube({hexahedron(), face, lid, more})})});
    run("PLANE:Cut\n  X = 0.5 [m]\nEND\n");
    for (const std::string& name : names) {
        // Which fields are renamed is left to the program, but a name "... in File" and its
        // warning have to go together. Under either name each place has to show the 7 of the file.
        const bool isRenamed = TROVDI::instance()->hasVariable(name + " in File", "");
        EXPECT_EQ(isRenamed, allWarnings().find(name + ": " + name + " in File") != std::string::npos) << name;
        for (const char* place : {"Cut", "Lid", "Cube"})
            EXPECT_NEAR(calculate("ave", place, (isRenamed ? name + " in File" : name).c_str()), 7, 1e-5)
                << name << " on " << place;
    }
}

TEST_F(CgnsWriters, KeepTheValuesOfFacesInSurfacesAndTheirFamilies) {
    const Node wall{"FamilyName", "FamilyName_t", "WALL"};
    // Triangle, quad and triangle with areas 0.5, 1 and 0.5. The pressures follow this order: for
    // A 2 * 0.5 + 10 + 4 * 0.5 = 13, whereas elements sorted by shape would give 1 + 5 + 4 = 10.
    const auto strip = [&](const char* name, int firstX, Reals pressure) {
        return with(
            zone(name, {6, 3, 0}, lattice(3, 2, 1, firstX)),
            {wall, solution("Values", {location("CellCenter"), array("Pressure", std::move(pressure))}),
             section("Faces", mixed, {1, 3}, {connectivity({tri3, 2, 3, 6, quad4, 1, 2, 5, 4, tri3, 2, 6, 5})})});
    };
    open({base("Base", 3, {cube({hexahedron()})}),
          base("Walls", 2, {strip("A", 0, {2, 10, 4}), strip("B", 2, {0, 1, 0})})});
    EXPECT_NEAR(calculate("areaInt", "A", "Pressure"), 13, 1e-5);
    EXPECT_NEAR(calculate("minVal", "A", "Pressure"), 2, 1e-5);
    // Sums pressure times area times the x of each centroid: 5/3, 1/2 and 4/3 in A, and 2.5 in B
    // for the one quad with a pressure. The two strips overlap in x and still count separately.
    EXPECT_NEAR(calculate("areaInt", "WALL", "Pressure * X"), 2 * 5 / 6. + 5 + 4 * 4 / 6. + 2.5, 1e-4);
}

TEST_F(CgnsWriters, GiveWholeGradientsBesideBoundariesAndNoEmptyBoundary) {
    Reals pressure;
    // Rises by 10 per metre along x and is constant across it, so the slope is 10 everywhere, also
    // beside the boundaries, where cells lie on one side only.
    for (int cell = 0; cell < 12; ++cell)
        pressure.push_back(10 * (cell % 3));
    // The joint takes all eight vertices and hence each face of the cube, which leaves nothing for
    // a surface of outer faces.
    const Node joint{"All", "GridConnectivity_t", "Block", {{"PointRange", "IndexRange_t", Ints{1, 8}}}};
    open({base("Base", 3,
               {with(block("Block"), {solution("Values", {location("CellCenter"), array("Pressure", pressure)})}),
                cube({hexahedron(), {"Joints", "ZoneGridConnectivity_t", {}, {joint}}})})});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n");
    EXPECT_NEAR(calculate("minVal", "Block", "Slope"), 10, 1e-3);
    EXPECT_NEAR(calculate("maxVal", "Block", "Slope"), 10, 1e-3);
    EXPECT_FALSE(TROVDI::instance()->isResObject("Cube Outer Faces", ""));
}

TEST_F(CgnsWriters, HaveNoGradientAtNodesThatNoElementUses) {
    Reals pressure;
    for (int node = 0; node < 12; ++node)
        pressure.push_back(10 * (node % 3));
    // The hexahedron uses 8 of the 12 vertices; 3, 6, 9 and 12, those at x = 2, belong to no
    // element.
    const Node cell = section("Cells", hexa8, {1, 1}, {connectivity({1, 2, 5, 4, 7, 8, 11, 10})});
    // Tried with values at all vertices, the unused ones included, and with one value for the
    // cell. The slope has to be defined at 8 nodes either way.
    for (const Node& values : {solution("Values", {array("Pressure", pressure)}),
                               solution("Values", {location("CellCenter"), array("Pressure", Reals{5})})}) {
        open({base("Base", 3, {with(zone("Cube", {12, 1, 0}, lattice(3, 2, 2)), {cell, values})})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n");
        const std::vector<float> slopes = scalar("Slope X", *store.getLoadedDomains().begin());
        EXPECT_EQ(std::ranges::count_if(slopes, [](float slope) { return isDefined(slope); }), 8);
    }
}

TEST_F(CgnsWriters, HaveAWholeWireframeWhereOnlySomeFacesAreNamed) {
    // The lid brings its four edges. The other five faces have no name, but together they touch
    // all 12 edges of the cube, so the wireframe has 16.
    open({base("Base", 3, {cube({hexahedron(), section("Lid", quad4, {2, 2}, {connectivity({5, 6, 8, 7})})})})});
    EXPECT_EQ(countEdgesOfWireframe(), 4u + 12) << "those of the lid and of the rest";
}

TEST_F(CgnsWriters, NameSomeSurfacesByVerticesAndOthersByTheirFaces) {
    // Top names the vertices 5 to 8, whose face is the one in Lid, so that face appears as Top
    // alone. No condition covers Floor, which therefore keeps the surface of its section.
    open({base("Base", 3,
               {cube({hexahedron(), section("Lid", quad4, {2, 2}, {connectivity({5, 6, 8, 7})}),
                      section("Floor", quad4, {3, 3}, {connectivity({1, 2, 4, 3})}),
                      conditions({condition("Top", "Vertex", {5, 8})})})})});
    EXPECT_NEAR(calculate("area", "Top"), 1, 1e-5);
    EXPECT_NEAR(calculate("area", "Floor"), 1, 1e-5);
    EXPECT_FALSE(TROVDI::instance()->isResObject("Lid", "")) << "the same as Top";
}

TEST_F(CgnsWriters, MayUseCoordinatesOfAMap) {
    // Near 5000000 single-precision numbers are 0.5 apart, half the length of a cell here; near
    // 500 the spacing does not matter.
    for (const int east : {500, 5000000}) {
        open({base("Base", 3, {block("Hill", east)})});
        EXPECT_EQ(allWarnings().find("far from the origin") != std::string::npos, east > 500) << allWarnings();
    }
}

// Several prisms or tetrahedra stand in the place of each hexahedron on one side.
TEST_F(CgnsWriters, KeepALinearFieldWhereShapesMeet) {
    // Steps from the first vertex of a cell to its eight corners in a lattice of 3 x 3 x 3: +1 in
    // x, +3 in y, +9 in z, round the lower face and then round the upper.
    constexpr int corners[8] = {0, 1, 4, 3, 9, 10, 13, 12};
    // Mean over the vertices of 10 x + 3 y - 5 z. As the field is linear, this is also its value
    // at the mean of the corners.
    const auto pressureAt = [](const Longs& nodes) {
        double sum = 0;
        for (const int64_t node : nodes)
            sum += 10 * double((node - 1) % 3) + 3 * double((node - 1) / 3 % 3) - 5 * double((node - 1) / 9);
        return sum / double(nodes.size());
    };
    struct Shape {
        int type;
        std::vector<std::vector<int>> parts;
    };
    // Each hexahedron on the far side is cut into two prisms of six corners or into six tetrahedra
    // of four.
    for (const auto& [type, parts] :
         {Shape{14, {{0, 1, 2, 4, 5, 6}, {0, 2, 3, 4, 6, 7}}},
          Shape{10, {{0, 1, 2, 6}, {0, 2, 3, 6}, {0, 3, 7, 6}, {0, 7, 4, 6}, {0, 4, 5, 6}, {0, 5, 1, 6}}}}) {
        Longs hexahedra, others;
        Reals pressure, inOthers;
        // These are the first vertices of the four cells at x = 0. With a shift of 1 the same
        // corners give the cells from x = 1 to 2, which are cut into parts.
        for (const int first : {1, 4, 10, 13}) {
            const auto add = [&](int shift, const std::vector<int>& chosen, Longs& all, Reals& values) {
                Longs nodes;
                for (const int corner : chosen)
                    nodes.push_back(first + shift + corners[corner]);
                all.insert(all.end(), nodes.begin(), nodes.end());
                values.push_back(pressureAt(nodes));
            };
            add(0, {0, 1, 2, 3, 4, 5, 6, 7}, hexahedra, pressure);
            for (const std::vector<int>& part : parts)
                add(1, part, others, inOthers);
        }
        // Values follow the numbers of the elements, and the hexahedra are 1 to 4, so their
        // pressures come first. count is 4 + 8 = 12 with prisms and 4 + 24 = 28 with tetrahedra.
        pressure.insert(pressure.end(), inOthers.begin(), inOthers.end());
        const auto count = int64_t(pressure.size());
        open({base("Base", 3,
                   {with(zone("Box", {27, count, 0}, lattice(3, 3, 3)),
                         {section("Core", hexa8, {1, 4}, {connectivity(hexahedra)}),
                          section("Layer", type, {5, count}, {connectivity(others)}),
                          solution("Values", {location("CellCenter"), array("Pressure", pressure)})})})});
        // Index 13 is vertex 14 at (1, 1, 1). More cells meet there from the side of the parts
        // than from that of the hexahedra, so a plain mean of the cells would lean to that side
        // instead of giving 8.
        constexpr size_t middle = 13;
        EXPECT_NEAR(scalar("Pressure", *store.getLoadedDomains().begin())[middle], 10 + 3 - 5, 1e-4) << type;
    }
}

TEST_F(CgnsWriters, FollowLinksAndTellWhatIsLeftOutOrWrong) {
    for (const int container : {CGIO_FILE_HDF5, CGIO_FILE_ADF}) {
        // The link names this file without its folder, so it has to be sought beside the file that
        // links to it.
        const std::string grid = "grid" + std::to_string(container) + ".cgns";
        writeFile(folder + grid, {base("Base", 3, {cube({hexahedron()})})}, container);
        const Node overlap{
            "Chimera", "GridConnectivity_t", "Cube", {{"GridConnectivityType", "GridConnectivityType_t", "Overset"}}};
        // Only the cells can be used, and they come through the link. Lost points to a file that
        // the test never writes, Wire is a line, Odd has a type that the reader does not know, and
        // Chimera is an overset joint.
        const std::string path = open({base("Base", 3,
                                            {cube({{"Cells", "", "/Base/Cube/Cells", {}, grid},
                                                   {"Joints", "ZoneGridConnectivity_t", {}, {overlap}},
                                                   {"Lost", "", "/Base/Lost", {}, "lost.cgns"},
                                                   section("Wire", bar2, {2, 2}, {connectivity({1, 2})}),
                                                   section("Odd", 99, {3, 3}, {connectivity({1})})})})},
                                      container);
        // All that is left out goes into a single warning.
        ASSERT_EQ(warnings.size(), 1u);
        for (const char* part : {"Lost (lost.cgns)", "Wire", "Odd", "overlap"})
            EXPECT_NE(warnings[0].find(part), std::string::npos) << warnings[0];

        const std::string cut = path + ".cut.cgns";
        std::filesystem::copy_file(path, cut);
        // Keeps the first 1500 bytes, so the file begins as it did but ends too early.
        std::filesystem::resize_file(cut, 1500);
        // The refusal may come as an exception or through the fixture's errors; both end in the
        // one list that is counted below.
        try {
            run("> load filename=" + cut + "\n");
        } catch (const std::exception& refusal) {
            errors.push_back(refusal.what());
        }
        ASSERT_EQ(errors.size(), 1u);
        EXPECT_NE(errors[0].find("incomplete"), std::string::npos) << errors[0];
        // open() expects an empty list in the next round. The check after this shows that the
        // refused load left the earlier cube in place.
        errors.clear();
        EXPECT_NEAR(calculate("volume", "Cube"), 1, 1e-6);
    }
}

// A question about a file leaves it open for the load that follows.
TEST_F(CgnsWriters, ReadAFileAnewWhenItHasChangedSinceSomeoneAsked) {
    const std::string path = folder + "asked.cgns";
    // The path stays the same while the content changes, so in the second round neither the
    // question nor the load may be answered from what was read in the first.
    for (const char* name : {"Before", "After"}) {
        writeFile(path, {base("Base", 3, {block(name)})});
        EXPECT_EQ(TROVDI::getDomainNameList(path), std::vector<std::string>{name});
        run("> load filename=" + path + ", force_reload=true\n");
        EXPECT_NEAR(calculate("volume", name), 12, 1e-5);
    }
}

// As one case, bases with the same mesh are its timesteps. Rounding leaves a little between metres and feet.
TEST_F(CgnsWriters, ReadEachTimestepInTheUnitsOfItsBase) {
    constexpr double size = 0.9, foot = 0.3048;
    const auto cubeOf = [](double length, double temperature, double density) {
        // The lattice has a spacing of 1, so its coordinates are scaled in place.
        Nodes places = lattice(2, 2, 2);
        for (Node& axis : places)
            for (double& place : std::get<Reals>(axis.data))
                place *= length;
        return with(zone("Cube", {8, 1, 0}, places),
                    {hexahedron(), solution("Values", {array("Temperature", Reals(8, temperature)),
                                                       array("Density", Reals(8, density))})});
    };
    run("DATA READER:\n  Multi Configuration File Load Option = Single Case\nEND\n");
    // Both bases describe a cube of 0.9 m; in the second it is 0.9 / 0.3048 = 2.953 ft long. 50
    // degrees Celsius are 323.15 K, and 33.98 g/ft^3 are 1200 g/m^3 or 1.2 kg/m^3. Read in the
    // units of the first base, step 2 would show 50 and 33.98.
    open({base("First", 3, {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}), cubeOf(size, 300, 1)}),
          base("Second", 3,
               {units({"Gram", "Foot", "Second", "Celsius", "Radian"}),
                cubeOf(size / foot, 50, 1200 * std::pow(foot, 3))})});
    for (const auto& [timestep, temperature, density] : {std::tuple(1, 300.0, 1.0), {2, 323.15, 1.2}}) {
        run("> load timestep=" + std::to_string(timestep) + "\n");
        EXPECT_NEAR(calculate("maxVal", "Cube", "Temperature"), temperature, 1e-3);
        EXPECT_NEAR(calculate("maxVal", "Cube", "Density"), density, 1e-5);
    }
}

TEST_F(CgnsWriters, HaveACaseForEachBaseWithVolumes) {
    const auto cubeOf = [](double pressure) {
        return cube({hexahedron(), solution("Values", {array("Pressure", Reals(8, pressure))})});
    };
    const auto choose = [](const std::string& option) {
        run("DATA READER:\n  Multi Configuration File Load Option = " + option + "\nEND\n");
    };
    // Takes one value from each loaded domain. A multiset keeps equal values and makes the order
    // of the domains irrelevant.
    const auto pressures = [&] {
        std::multiset<float> all;
        for (const std::string& domain : store.getLoadedDomains())
            all.insert(scalar("Pressure", domain).at(0));
        return all;
    };
    const Nodes bases = {base("Coarse", 3, {cubeOf(1)}), base("Fine", 3, {cubeOf(2)})};
    const std::string path = open(bases);
    // Before an option is chosen, one base is loaded and the warning names the other.
    EXPECT_EQ(pressures(), std::multiset{1.f});
    EXPECT_NE(allWarnings().find("Fine"), std::string::npos) << allWarnings();
    // Bases with the same mesh become the steps of one case. The last is shown at first, hence 2,
    // and timestep 1 brings back the pressure of Coarse.
    choose("Single Case");
    open(bases);
    EXPECT_EQ(pressures(), std::multiset{2.f}) << "the same mesh at its last timestep";
    run("> load timestep=1\n");
    EXPECT_EQ(pressures(), std::multiset{1.f});
    EXPECT_NEAR(calculate("volume", "Cube"), 1, 1e-6);
    // The same cube one metre further along x is another mesh, so these bases cannot be steps;
    // both are loaded at once, still as one case.
    Node beside = with(zone("Cube", {8, 1, 0}, lattice(2, 2, 2, 1)), {hexahedron()});
    beside.children.push_back(solution("Values", {array("Pressure", Reals(8, 2))}));
    open({base("Coarse", 3, {cubeOf(1)}), base("Fine", 3, {beside})});
    EXPECT_EQ(pressures(), (std::multiset{1.f, 2.f}));
    EXPECT_EQ(TROVDI::instance()->getFileCount(), 1);
    choose("Separate Cases");
    open(bases);
    // The first round ends with a forced reload, the later ones save a state, close and read it
    // back. Both cases have to return each time without a warning. The state written last is the
    // one that is read again further down.
    for (int reload = 0; reload < 3; ++reload) {
        EXPECT_EQ(pressures(), (std::multiset{1.f, 2.f}));
        EXPECT_EQ(TROVDI::instance()->getFileCount(), 2);
        EXPECT_EQ(allWarnings(), "");
        run(reload == 0 ? "> load force_reload=true\n"
                        : "> savestate filename=" + folder + "bases.cst\n> close\n> readstate filename=" + folder +
                              "bases.cst, load=true\n");
    }
    // The solver writes the file anew: once with other values, then without one of the bases.
    const std::string separate = value("/DATA READER/CASE:Case file4 Fine", "Current Results File");
    // The path comes from the case of Fine, but both cases share the file, so loading it has to
    // bring new values to both.
    writeFile(separate, {base("Coarse", 3, {cubeOf(3)}), base("Fine", 3, {cubeOf(4)})});
    run("> load filename=" + separate + "\n");
    EXPECT_EQ(pressures(), (std::multiset{3.f, 4.f}));
    EXPECT_EQ(TROVDI::instance()->getFileCount(), 2);
    // The state still asks for both bases: Fine comes with its 5, and Coarse is reported as an
    // error instead of just being absent.
    writeFile(separate, {base("Fine", 3, {cubeOf(5)})});
    run("> close\n> readstate filename=" + folder + "bases.cst, load=true\n");
    EXPECT_EQ(pressures(), std::multiset{5.f});
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_NE(errors[0].find("no base 'Coarse'"), std::string::npos) << errors[0];
    // open() expects no errors in the loop below.
    errors.clear();
    choose("Last Case");
    for (const int container : {CGIO_FILE_HDF5, CGIO_FILE_ADF}) {
        run("> close\n");
        // Whole comes first in the file although Part would come first by the alphabet, and the
        // pressure of 3 is that of Whole.
        open({base("Whole", 3, {cubeOf(3)}), base("Part", 3, {cubeOf(4)})}, container);
        EXPECT_EQ(pressures(), std::multiset{3.f}) << "the first one, whatever the names";
    }
}

// A state names the zones that were loaded.
TEST_F(CgnsWriters, TellWhenTheZoneThatAStateShowsIsGone) {
    const std::string path = folder + "zones.cgns";
    writeFile(path, {base("Base", 3, {block("A"), block("B", 3)})});
    // B is the only zone chosen when the state is saved, so it is the one that the state asks for
    // after the file has lost it.
    run("DATA READER:\n  Domains to Load = B\nEND\n> load filename=" + path + "\n> savestate filename=" + folder +
        "zones.cst\n> close\n");
    writeFile(path, {base("Base", 3, {block("A")})});
    // Empties what the first load may have said, so that the check sees the warnings of the state
    // alone.
    warnings.clear();
    run("> readstate filename=" + folder + "zones.cst, load=true\n");
    EXPECT_NE(allWarnings().find("'B' is none of them"), std::string::npos) << allWarnings();
}

TEST_F(CgnsWriters, TakeCarelessZonesAsTheyAreMeant) {
    // Elements 2 and 3 are the lid and the floor. Backwards runs from 3 to 2 and has to cover
    // both, 2 m^2; Top runs from vertex 8 down to 5 and has to be the lid.
    Node carelessCube =
        cube({hexahedron(), section("Faces", quad4, {2, 3}, {connectivity({5, 6, 8, 7, 1, 2, 4, 3})}),
              conditions({condition("Backwards", "FaceCenter", {3, 2}), condition("Top", "Vertex", {8, 5})})});
    // Without this node the file does not say whether the zone is structured, so the reader has to
    // conclude it from the rest.
    std::erase_if(carelessCube.children, [](const Node& part) { return part.label == "ZoneType_t"; });
    open({base("Base", 3, {carelessCube})});
    EXPECT_NEAR(calculate("volume", "Cube"), 1, 1e-6);
    EXPECT_NEAR(calculate("area", "Backwards"), 2, 1e-6);
    EXPECT_NEAR(calculate("area", "Top"), 1, 1e-6);
}
