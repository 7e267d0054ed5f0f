// Converters and mesh tools write the parts of a CGNS file otherwise than solvers do.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <numeric>

using namespace yol;

namespace {

// Both ends are included, so count(5, 8) gives 5, 6, 7, 8. A last of first - 1 gives an empty
// list; a smaller one would wrap to a huge size_t.
Ints count(int first, int last) {
    Ints all(size_t(last - first + 1));
    std::iota(all.begin(), all.end(), first);
    return all;
}

// The last element number follows from the corners, four to a face: first 6 with 12 corners gives
// the range 6 to 8. Corners beyond a multiple of four would not be counted in the range.
Node faces(const std::string& name, int first, const Longs& corners) {
    return section(name, quad4, {first, first - 1 + int64_t(corners.size() / 4)}, {connectivity(corners)});
}

// Gives the number of times and their values, but no pointers from a time to a zone, grid or
// solution. The tests that use it depend on names and counts to find what belongs to each time.
Node timesAt(const Reals& times) {
    return {"Times", "BaseIterativeData_t", Ints{int(times.size())}, {array("TimeValues", times)}};
}

} // namespace

// Four cubes in a row. The faces of the floor lie in two sections, whose second has a name of its own.
TEST_F(CgnsWriters, PutTheFacesOfABoundaryIntoTwoSections) {
    // The numbers run on through the sections: the cubes come before 5, Floor is 5, Floor_2 is 6
    // to 8, Front 9 and End 10. Vertices 1 to 10 are the floor, counted along x first, and 11 to
    // 20 lie above them.
    const Node row = with(zone("Row", {20, 4, 0}, lattice(5, 2, 2)),
                          {hexahedra(5, 2, 2), faces("Floor", 5, {1, 6, 7, 2}),
                           faces("Floor_2", 6, {2, 7, 8, 3, 3, 8, 9, 4, 4, 9, 10, 5}),
                           faces("Front", 9, {1, 2, 12, 11}), faces("End", 10, {5, 10, 20, 15})});
    struct Case {
        const char* way;
        Nodes conditions;
        double floor, front, end;
    };
    // In the second case 5 to 8 are the numbers of the four floor faces, though the list is made
    // like one of vertices. As vertices they would hold no whole face, since the first needs 1, 6,
    // 7 and 2. In the third, 1 to 20 are all vertices of the zone, so the faces of Front and End
    // have to stay with their own conditions. In the last, 1, 2, 6 and 7 enclose just the face of
    // the first section, so Floor_2 must not be added because of its name.
    const Case cases[] = {
        {"by vertices", {verticesOf("Floor", count(1, 10))}, 4, 1, 1},
        {"by elements, of which it doesn't tell", {verticesOf("Floor", count(5, 8))}, 4, 1, 1},
        {"with a row of vertices of the next one",
         {verticesOf("Floor", count(1, 20)), verticesOf("Front", {1, 2, 11, 12}), verticesOf("End", {5, 10, 15, 20})},
         4,
         1,
         1},
        {"the first section alone", {verticesOf("Floor", {1, 2, 6, 7})}, 1, 1, 1}};
    for (const auto& [way, list, floor, front, end] : cases) {
        open({base("Base", 3, {with(row, {conditions(list)})})});
        EXPECT_NEAR(calculate("area", "Floor"), floor, 1e-5) << way;
        EXPECT_NEAR(calculate("area", "Front"), front, 1e-5) << way;
        EXPECT_NEAR(calculate("area", "End"), end, 1e-5) << way;
    }
}

// A mesh of 1, 2 and 3 m at its three times. The one with the name of the standard may be what the run began from.
TEST_F(CgnsWriters, MoveTheMeshWithoutPointers) {
    // Only the first axis is stretched, so the volume of the unit cube equals the length given.
    const auto grid = [](const std::string& name, double length) {
        Nodes axes = lattice(2, 2, 2);
        for (double& x : std::get<Reals>(axes[0].data))
            x *= length;
        return Node{name, "GridCoordinates_t", {}, std::move(axes)};
    };
    // One solution for each of the three times, all with the same pressure, so that only the mesh
    // differs between the timesteps.
    Nodes values;
    for (const char* name : {"Flow1", "Flow2", "Flow3"})
        values.push_back(solution(name, {array("Pressure", Reals(8, 1))}));
    struct Case {
        const char* way;
        Nodes grids;
        double volumes[3];
        const char* warning;
    };
    // The cube has a grid of length 1 of its own. With two more it makes up the three times, and
    // as #3 stands before #2, the numbers and not the order in the file must decide. Three more
    // grids suffice for all times, so its own isn't used. A single further one fits neither way:
    // the mesh stays as it is and a warning names the grid.
    const Case cases[] = {
        {"in a row", {grid("GridCoordinates#3", 3), grid("GridCoordinates#2", 2)}, {1, 2, 3}, ""},
        {"beside the original", {grid("At 1", 4), grid("At 2", 5), grid("At 3", 6)}, {4, 5, 6}, ""},
        {"one without a time", {grid("Undeformed", 7)}, {1, 1, 1}, "no known timestep: Cube Undeformed"}};
    for (const auto& [way, grids, volumes, warning] : cases) {
        open({base("Base", 3, {timesAt({0, 1, 2}), with(with(cube({hexahedron()}), grids), values)})});
        // An empty text is found in any string, so this line alone would accept unexpected
        // warnings. The next one demands that there are none exactly where none is expected.
        EXPECT_NE(allWarnings().find(warning), std::string::npos) << way << allWarnings();
        EXPECT_EQ(allWarnings().empty(), std::string_view(warning).empty()) << way << allWarnings();
        // The first timestep comes last, so that going back has to restore its mesh too, and no
        // step can pass with what the one before it left behind.
        for (const int step : {2, 3, 1}) {
            run("> load timestep=" + std::to_string(step) + "\n");
            EXPECT_NEAR(calculate("volume", "Cube"), volumes[step - 1], 1e-5) << way << step;
        }
    }
}

// The ninth vertex lies at -5 on each axis and belongs to no cell. If it counted, the minimum
// would be -5 and the average (4 - 5) / 9 instead of 4 / 8.
TEST_F(CgnsWriters, LeaveNodesThatNoElementUses) {
    Nodes places = lattice(2, 2, 2);
    for (Node& axis : places)
        std::get<Reals>(axis.data).push_back(-5);
    open({base("Base", 3, {with(zone("Cube", {9, 1, 0}, places), {hexahedron()})})});
    EXPECT_EQ(calculate("minVal", "Cube"), 0);
    EXPECT_EQ(calculate("ave", "Cube"), 0.5);
    // The plane lies at X = 0.5 * (0 + 1) = 0.5 and cuts the cube in a unit square. With the
    // unused vertex it would lie at -2 and miss the cube.
    run("PLANE: Cut\n  Option = YZ Plane\n  X = 0.5 * (minVal(X)@Cube + maxVal(X)@Cube)\nEND\n");
    EXPECT_NEAR(calculate("area", "Cut"), 1, 1e-6);
}

// All zones of a run fill the same place, so they must be taken for one zone at several times
// rather than for overlapping ones.
TEST_F(CgnsWriters, WriteAZoneForEachTimestep) {
    const auto at = [](const std::string& name, double pressure) {
        return with(zone(name, {8, 1, 0}, lattice(2, 2, 2)),
                    {hexahedron(), solution("Flow", {array("Pressure", Reals(8, pressure))})});
    };
    using Names = std::array<const char*, 3>; // of the timesteps in order
    // The numbers need not be written like the times, nor be equal to them: 9e-05, 0.0001 and
    // 0.00011 stand for 0.9, 1 and 1.1 by their order. They have to be compared as numbers, since
    // as text 9e-05 would come last. The 1 of Fluid_1 and the 3 of Block 3 are the same in all
    // names and tell nothing.
    for (const auto& [first, second, third] : {Names{"At 0.90", "At 1.00", "At 1.10"},
                                               {"Fluid_1 at 0.9", "Fluid_1 at 1", "Fluid_1 at 1.1"},
                                               {"Block 3 at 9e-05", "Block 3 at 0.0001", "Block 3 at 0.00011"}}) {
        // The zones stand in the file as third, first, second, so their order there gives the
        // wrong times.
        open({base("Base", 3, {timesAt({0.9, 1, 1.1}), at(third, 3), at(first, 1), at(second, 2)})});
        EXPECT_EQ(allWarnings(), "");
        for (const int step : {2, 3, 1}) {
            run("> load timestep=" + std::to_string(step) + "\n");
            // The zone keeps the name of the first timestep whichever one is loaded, while its
            // pressure is the number of the step.
            EXPECT_NEAR(calculate("volume", first), 1, 1e-6);
            EXPECT_NEAR(calculate("volumeAve", first, "Pressure"), step, 1e-6);
        }
    }
    // Two zones for two times, but no numbers in their names: they remain two zones, and as both
    // are the same unit cube, the warning about a shared place is due.
    open({base("Base", 3, {timesAt({1, 2}), at("Water", 1), at("Oil", 2)})});
    EXPECT_NE(allWarnings().find("'Oil', 'Water' have cells in the same place"), std::string::npos) << allWarnings();
}

// Without pointers the numbers in their names tell the order, and not those that all of them have.
TEST_F(CgnsWriters, NameSolutionsWithFurtherNumbers) {
    const auto at = [](const std::string& name, double pressure) {
        return solution(name, {array("Pressure", Reals(8, pressure))});
    };
    // The 3 of Flow3D is common to all names, which leaves 1.0, 0.1 and 0.2 to sort. The pressures
    // 3, 1 and 2 are the steps that should result.
    open({base("Base", 3,
               {timesAt({0.1, 0.2, 1}),
                cube({hexahedron(), at("Flow3D 1.0", 3), at("Flow3D 0.1", 1), at("Flow3D 0.2", 2)})})});
    EXPECT_EQ(allWarnings(), "");
    for (const int step : {2, 3, 1}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        EXPECT_NEAR(calculate("volumeAve", "Cube", "Pressure"), step, 1e-6);
    }
}

// Each of these zones is one that a user might have beside another.
TEST_F(CgnsWriters, PutZonesIntoOnePlace) {
    // A block of cells with edges of the given size. It is moved by `from` along x alone, after
    // the scaling, so 10 cells of size 0.5 from 10 reach from 10 to 15. In y and z every block
    // starts at 0.
    const auto box = [](const std::string& name, Ints cells, double from, double size, const Nodes& more = {}) {
        const int ni = cells[0] + 1, nj = cells[1] + 1, nk = cells[2] + 1;
        Nodes places = lattice(ni, nj, nk);
        for (Node& axis : places)
            for (double& place : std::get<Reals>(axis.data))
                place = place * size + (&axis == places.data() ? from : 0);
        return with(
            with(zone(name, {ni * nj * nk, cells[0] * cells[1] * cells[2], 0}, places), {hexahedra(ni, nj, nk)}), more);
    };
    // Half a ring of so many flat faces.
    const auto ring = [](const std::string& name, double inner, double outer, int faces) {
        // Three cells across, one for each flat face along the arc and two in height, which makes
        // 6 cells for each face and 12 vertices for each of the faces + 1 angles.
        Nodes places = lattice(4, faces + 1, 3);
        auto &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data);
        for (size_t i = 0; i < x.size(); ++i) {
            // Both polar values are needed before x and y are overwritten, as each of the new
            // coordinates depends on both. The lattice's x of 0 to 3 becomes the radius from inner
            // to outer, its y of 0 to faces the angle from 0 to pi.
            const double radius = inner + (outer - inner) * x[i] / 3, angle = M_PI * y[i] / faces;
            x[i] = radius * std::cos(angle);
            y[i] = radius * std::sin(angle);
        }
        return with(zone(name, {12 * (faces + 1), 6 * faces, 0}, places), {hexahedra(4, faces + 1, 3)});
    };
    // Vertices count along x first, so vertex % 5 is the position in x. With 2, those at x = 0 and
    // 1 are marked 1 and the rest 0; with 5 there is no hole.
    const auto marks = [](int firstInHole) { // of vertices along x
        Reals all;
        for (int vertex = 0; vertex < 5 * 5 * 5; ++vertex)
            all.push_back(vertex % 5 < firstInHole ? 1 : 0);
        return solution("Holes", {array("Iblank", all)});
    };
    // The flag tells whether the warning is due. Blocks that only touch, as at x = 10, must not
    // cause it. With marks(2), A keeps its cells up to x = 1, short of B at 1.5. At the round
    // joints the middle of a flat face lies inside the circle of radius 1, by 0.025 with 7 faces
    // and by less than 0.001 with 40. The first joint therefore has gaps, while in the second the
    // coarse ring B really reaches into A, which has to be tolerated.
    const std::map<std::string, std::pair<Nodes, bool>> ways = {
        {"cells of the neighbour", {{box("A", {10, 8, 8}, 0, 1), box("B", {10, 8, 8}, 9, 1)}, true}},
        {"a fine block in a coarse one", {{box("A", {10, 8, 8}, 0, 1), box("B", {8, 8, 8}, 2, 0.5)}, true}},
        {"a sheet in one cell", {{box("A", {10, 8, 1}, 0, 1), box("B", {8, 8, 1}, 2.25, 1)}, true}},
        {"beside each other", {{box("A", {10, 8, 8}, 0, 1), box("B", {10, 16, 16}, 10, 0.5)}, false}},
        {"a grid with a hole", {{box("A", {4, 4, 4}, 0, 1, {marks(2)}), box("B", {4, 4, 4}, 1.5, 1)}, false}},
        {"a grid without its hole", {{box("A", {4, 4, 4}, 0, 1, {marks(5)}), box("B", {4, 4, 4}, 1.5, 1)}, true}},
        {"a round joint", {{ring("A", 0.5, 1, 7), ring("B", 1, 1.1, 40)}, false}},
        {"a round joint from outside", {{ring("A", 0.5, 1, 40), ring("B", 1, 1.1, 7)}, false}}};
    for (const auto& [way, zones] : ways) {
        open({base("Base", 3, zones.first)});
        EXPECT_EQ(allWarnings().find("'A', 'B' have cells in the same place") != std::string::npos, zones.second)
            << way << allWarnings();
    }
}

// The last of four cubes in a row lies in a hole, where another grid has the flow.
TEST_F(CgnsWriters, MarkTheHolesOfOversetGrids) {
    // The same four cubes twice: here as a structured block with its vertices and cells along each
    // axis, below as a list of hexahedra.
    const Node block = zone("Row", {5, 2, 2, 4, 1, 1, 0, 0, 0}, lattice(5, 2, 2));
    const Node row = with(zone("Row", {20, 4, 0}, lattice(5, 2, 2)), {hexahedra(5, 2, 2)});
    // Fills the place of the fourth cube, from x = 3 to 4, with a pressure that occurs nowhere in
    // the row.
    const Node fine = with(zone("Fine", {8, 1, 0}, lattice(2, 2, 2, 3)),
                           {hexahedron(), solution("Flow", {array("Pressure", Reals(8, 7))})});
    // Repeats the five values along x for each of the four lines of vertices, which gives the 20
    // that the zone needs.
    const auto atVertices = [](const Reals& alongRow) {
        Reals all;
        for (int line = 0; line < 4; ++line)
            all.insert(all.end(), alongRow.begin(), alongRow.end());
        return all;
    };
    // Only 0 marks a hole: the cells with -5 and 2 stay. The pressures 1, 2 and 3 of the three
    // that remain average 2, and the 0 in the hole would show as the minimum.
    const Node inCells = solution(
        "Flow", {location("CellCenter"), array("Pressure", Reals{1, 2, 3, 0}), array("Iblank", Reals{1, -5, 2, 0})});
    // The zeros at the last vertices suffice to take out the fourth cell, though its other
    // vertices are marked 1. The cells left have means of 1.5, 2 and 2.5, so 2 on average again.
    const Node onVertices = solution(
        "Flow", {array("Pressure", atVertices({1, 2, 2, 3, 0})), array("IBLANK", atVertices({1, 1, 1, 1, 0}))});
    for (const auto& [way, grid] : {std::pair("cells of a block", with(block, {inCells})),
                                    {"cells", with(row, {inCells})},
                                    {"vertices of a block", with(block, {onVertices})},
                                    {"vertices", with(row, {onVertices})}}) {
        open({base("Base", 3, {grid, fine})});
        // The point lies in the hole of the row, so its value must come from Fine. The plane is
        // confined to Row, as Fine would otherwise fill the gap and make the area 4.
        run("POINT:Inside\n  Point = 3.5 [m], 0.5 [m], 0.5 [m]\nEND\n"
            "PLANE:Cut\n  Option = XY Plane\n  Z = 0.5 [m]\n  Domain List = Row\nEND\n");
        EXPECT_EQ(calculate("probe", "Inside", "Pressure"), 7) << way;
        EXPECT_NEAR(calculate("volume", "Row"), 3, 1e-5) << way;
        EXPECT_NEAR(calculate("volumeAve", "Row", "Pressure"), 2, 1e-5) << way;
        EXPECT_EQ(calculate("minVal", "Row", "Pressure"), 1) << way;
        EXPECT_NEAR(calculate("area", "Cut"), 3, 1e-5) << way;
        EXPECT_EQ(allWarnings(), "") << way;
    }
    // Where nothing would be left, zeros mean something else.
    open({base("Base", 3, {with(block, {solution("Flow", {array("Iblank", Reals(20))})})})});
    EXPECT_NEAR(calculate("volume", "Row"), 4, 1e-5);
}

// It moves on through a row of four cubes, and is as large at all times.
TEST_F(CgnsWriters, MoveTheHolesOfOversetGrids) {
    const auto at = [](const std::string& name, size_t hole) {
        // The pressure in the hole is 0 too, so the sum is 10 less the value of that cell: 9, 8
        // and 6 at the steps 1, 2 and 3. A hole left over from step 1 would give 5 at step 3.
        Reals pressure = {1, 2, 3, 4}, marks(4, 1);
        pressure[hole] = marks[hole] = 0;
        return solution(name, {location("CellCenter"), array("Pressure", pressure), array("Iblank", marks)});
    };
    open({base("Base", 3,
               {timesAt({0, 1, 2}), with(zone("Row", {5, 2, 2, 4, 1, 1, 0, 0, 0}, lattice(5, 2, 2)),
                                         {at("Flow1", 0), at("Flow2", 1), at("Flow3", 3)})})});
    // Made once, before the steps, so the cut has to follow the hole as it moves. As the number of
    // cells left never changes, only the marks show that something did.
    run("PLANE:Cut\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n");
    for (const auto& [step, sum] : {std::pair(1, 9), {3, 6}, {2, 8}}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        EXPECT_NEAR(calculate("volumeInt", "Row", "Pressure"), sum, 1e-5) << step;
        EXPECT_NEAR(calculate("area", "Cut"), 3, 1e-5) << step;
    }
}

// The stated location contradicts the number of values: 20 fit the vertices and 4 the cells, and
// the number has to win.
TEST_F(CgnsWriters, CallValuesAtVerticesThoseOfCells) {
    Reals atVertices, inCells;
    for (int vertex = 0; vertex < 20; ++vertex)
        atVertices.push_back(vertex % 5);
    for (int cell = 0; cell < 4; ++cell)
        inCells.push_back(cell + 0.5);
    const auto values = [](const char* where, const Reals& pressure, const Nodes& more = {}) {
        return with(solution("Flow", {location(where), array("Pressure", pressure)}), more);
    };
    const Node block = zone("Row", {5, 2, 2, 4, 1, 1, 0, 0, 0}, lattice(5, 2, 2));
    const Node row = with(zone("Row", {20, 4, 0}, lattice(5, 2, 2)), {hexahedra(5, 2, 2)});
    const std::map<std::string, Node> ways = {{"vertices", with(row, {values("CellCenter", atVertices)})},
                                              {"vertices of a block", with(block, {values("CellCenter", atVertices)})},
                                              {"cells", with(row, {values("Vertex", inCells)})}};
    for (const auto& [way, node] : ways) {
        open({base("Base", 3, {node})});
        EXPECT_NEAR(calculate("volumeAve", "Row", "Pressure"), 2, 1e-5) << way;
        // The mean is 2 either way, so the maximum tells them apart: 4 at the last vertices, 3.5
        // in the last cell.
        EXPECT_NEAR(calculate("maxVal", "Row", "Pressure"), way == "cells" ? 3.5 : 4, 1e-5) << way;
    }
    // One more plane of cells at the far end of each axis makes them as many as the vertices.
    Reals withRind(20, 100);
    // With the additional planes there are 5 * 2 * 2 = 20 values, as many as vertices, but here
    // the location is right. The planes lie at the far ends, so the four real cells come first,
    // and any 100 that got in would raise the mean above 7.
    for (size_t cell = 0; cell < 4; ++cell)
        withRind[cell] = 7;
    open({base("Base", 3,
               {with(block, {values("CellCenter", withRind, {{"Rind", "Rind_t", Ints{0, 1, 0, 1, 0, 1}}})})})});
    EXPECT_NEAR(calculate("volumeAve", "Row", "Pressure"), 7, 1e-5);
}

TEST_F(CgnsWriters, CountTheElementsOfEachSectionFromOne) {
    // The ranges overlap: the number 1 belongs to a cube, to a face of Floor and to that of End.
    // Hence a number alone doesn't identify an element.
    const Nodes sections = {hexahedra(5, 2, 2), faces("Floor", 1, {1, 6, 7, 2, 2, 7, 8, 3}),
                            faces("End", 1, {5, 10, 20, 15})};
    const Node row = with(zone("Row", {20, 4, 0}, lattice(5, 2, 2)), sections);
    open({base("Base", 3, {row})});
    EXPECT_EQ(allWarnings(), "");
    EXPECT_NEAR(calculate("area", "Floor"), 2, 1e-5);
    EXPECT_NEAR(calculate("areaAve", "End"), 4, 1e-5);
    EXPECT_NEAR(calculate("volume", "Row"), 4, 1e-5);
    // End has the name of a section, which settles whose face 1 it is. Below asks for face 2,
    // which among the sections of faces only Floor has; it reaches from x = 1 to 2, hence 1.5.
    // Either matches no name, and both sections have a face 1, so it can only be reported.
    open({base("Base", 3,
               {with(row, {conditions({condition("End", "FaceCenter", {1, 1}), condition("Below", "FaceCenter", {2, 2}),
                                       condition("Either", "FaceCenter", {1, 1})})})})});
    EXPECT_NEAR(calculate("areaAve", "End"), 4, 1e-5);
    EXPECT_NEAR(calculate("areaAve", "Below"), 1.5, 1e-5) << "only one section has so many";
    EXPECT_NE(allWarnings().find("numbers that elements of several sections have: Either"), std::string::npos)
        << allWarnings();
}

// Cubes in two zones of 2 x 2. One of them lists the joint, by faces; a face of the other one's floor is told by the
// cell above it.
TEST_F(CgnsWriters, CountTheElementsBehindOthersFromOne) {
    // The numbers 1 and 2 mean the faces of End here and those of Start in the other zone,
    // although the hexahedra of both have these numbers as well, and Floor a 1.
    const Node joint{"End",
                     "GridConnectivity_t",
                     "Second",
                     {location("FaceCenter"),
                      {"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"},
                      {"PointList", "IndexArray_t", Ints{1, 2}},
                      {"PointListDonor", "IndexArray_t", Ints{1, 2}}}};
    // This section has no corners. It names cell 4 and the first face of that cell, and 0 stands
    // for no cell on the other side. Cell 4 reaches from x = 3 to 4, which gives the 3.5 below,
    // and is found only if the hexahedra count from 1 although they stand last.
    const Node floor = section("Floor", quad4, {1, 1},
                               {array("ParentElements", Longs{4, 0}), array("ParentElementsPosition", Longs{1, 0})});
    open({base("Base", 3,
               {with(zone("First", {18, 4, 0}, lattice(3, 3, 2)), {hexahedra(3, 3, 2),
                                                                   faces("End", 1, {3, 6, 15, 12, 6, 9, 18, 15}),
                                                                   {"Joints", "ZoneGridConnectivity_t", {}, {joint}}}),
                with(zone("Second", {18, 4, 0}, lattice(3, 3, 2, 2)),
                     {floor, faces("Start", 1, {1, 10, 13, 4, 4, 13, 16, 7}), hexahedra(3, 3, 2)})})});
    EXPECT_EQ(allWarnings(), "");
    // Second doesn't mention the joint itself, so Start can have this type only from the donor
    // list in First.
    EXPECT_EQ(GeometricZAQObject::find("Start")->getValue("Boundary Type"), "INTERFACE");
    EXPECT_NEAR(calculate("area", "Start"), 2, 1e-5);
    EXPECT_NEAR(calculate("area", "Floor"), 1, 1e-5);
    EXPECT_NEAR(calculate("areaAve", "Floor"), 3.5, 1e-5);
}

// Hexahedra list the corners of a face going round it. Here they come as two parallel lines,
// which, read the usual way, would give twisted cells.
TEST_F(CgnsWriters, ListTheCornersOfHexahedraLineByLine) {
    Node cells = hexahedra(4, 3, 3);
    for (Node& part : cells.children)
        if (part.name == "ElementConnectivity") {
            auto& corners = std::get<Longs>(part.data);
            // Each cell has eight corners, so steps of four take its lower and its upper face in
            // turn. Swapping the last two turns 1, 2, 6, 5 into 1, 2, 5, 6.
            for (size_t i = 0; i < corners.size(); i += 4)
                std::swap(corners[i + 2], corners[i + 3]);
        }
    open({base(
        "Base", 3,
        {with(zone("Box", {36, 12, 0}, lattice(4, 3, 3)), {cells, conditions({verticesOf("Floor", count(1, 12))})})})});
    EXPECT_EQ(allWarnings(), "");
    // There are 3 * 2 * 2 unit cells. The floor shows that their faces are right too: its 3 * 2
    // squares are found by the vertices 1 to 12.
    EXPECT_NEAR(calculate("volume", "Box"), 12, 1e-5);
    EXPECT_NEAR(calculate("area", "Floor"), 6, 1e-5);
}
