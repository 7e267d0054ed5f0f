// Meshes of other programs on their way through the converter into the engine.

#include "gtm_common/tests/ConverterFixture.h"
#include "io/samples/Cases.h"
#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

#include <cmath>

namespace {

using namespace yol::cgnsNodes;

// `kind` is PointList or PointRange. A range holds the first corner and then the last, each as I,
// J, K: {1, 1, 1, 5, 5, 1} is the plane K = 1 with 4 x 4 faces.
Node condition(const std::string& name, const char* kind, Data points, const Nodes& more = {}) {
    return with({name, "BC_t", "BCWall", {{kind, "IndexRange_t", std::move(points)}}}, more);
}
Node conditions(Nodes all) {
    return {"ZoneBC", "ZoneBC_t", {}, std::move(all)};
}
Node joints(const std::string& donor, const std::vector<Ints>& ranges) {
    Node all{"ZoneGridConnectivity", "ZoneGridConnectivity_t"};
    for (const Ints& range : ranges)
        all.children.push_back({"Joint " + std::to_string(all.children.size()),
                                "GridConnectivity1to1_t",
                                donor,
                                {{"PointRange", "IndexRange_t", range}}});
    return all;
}
// The zone has one more vertex than cubes each way, and its cubes have edges of 1. With `cubes` =
// 4 that is 125 vertices and a volume of 64.
Node block(const std::string& name, int cubes, int firstX) {
    const int n = cubes + 1;
    return zone(name, {n, n, n, cubes, cubes, cubes, 0, 0, 0}, lattice(n, n, n, firstX));
}
// Counts on the coordinates being the second child of the zone, so whatever a test adds has to
// come behind them. The reference lets tests change them in place.
Reals& coordinate(Node& zone, int axis) {
    return std::get<Reals>(zone.children[1].children[axis].data);
}

// Two cubes in one section; `faces` follow as the section "Plate".
Node twoCubes(int type, Ints nodes, const Ints& faces = {}) {
    Node cubes = with(zone("Cubes", {12, 2, 0}, lattice(3, 2, 2)),
                      {section("Cells", type, {1, 2}, {array("ElementConnectivity", std::move(nodes))})});
    // The face is element 3, as its number goes on from the two cubes.
    return faces.empty() ? cubes : with(cubes, {section("Plate", 7, {3, 3}, {array("ElementConnectivity", faces)})});
}
// Each cube goes round its lower four nodes and then the upper four. Nodes 2, 5, 8 and 11 are in
// both, which makes 2, 5, 11, 8 their common face.
const Ints cubeNodes = {1, 2, 5, 4, 7, 8, 11, 10, 2, 3, 6, 5, 8, 9, 12, 11};

class Import : public Converter {
  protected:
    void writeZones(const std::string& name, const Nodes& zones) const {
        fs::remove(path(name));
        writeFile(path(name), {base("Base", 3, zones)});
    }

    // The mesh of the duct, 2 m x 1 m x 1 m with elements of all shapes, of which every third is inside out.
    void writeBox(const std::string& name) const {
        resultswriter::writeDuct(path("duct.res"), 300);
        const Def duct(path("duct.res"));
        const std::vector<Position> points = duct.points();
        Nodes coordinates, sides;
        for (int axis = 0; axis < 3; ++axis) {
            Reals values;
            Ints ends[2];
            // Place 0 of `points` is skipped, as vertices count from 1. A vertex is on a side if
            // its distance to the nearer end is below 1e-6: Y = 1 gives min(1, 0) = 0 and goes to
            // ends[1], the "max" side.
            for (int vertex = 1; vertex < std::ssize(points); ++vertex)
                if (const double value = values.emplace_back(points[vertex][axis]);
                    std::min(value, (axis == 0 ? 2 : 1) - value) < 1e-6)
                    ends[value > 0.5].push_back(vertex);
            coordinates.push_back(array(std::string("Coordinate") + "XYZ"[axis], values));
            for (const int end : {0, 1})
                sides.push_back(condition("XYZ"[axis] + std::string(end ? "max" : "min"), "PointList", ends[end]));
        }
        // By the solver's shape: the type, and the nodes the right and the wrong way round.
        const std::map<int, std::tuple<int, Ints, Ints>> shapes = {
            {4, {10, {0, 1, 2, 3}, {1, 0, 2, 3}}},
            {5, {14, {0, 1, 2, 3, 4, 5}, {3, 4, 5, 0, 1, 2}}},
            {6, {17, {0, 1, 3, 2, 4, 5, 7, 6}, {4, 5, 7, 6, 0, 1, 3, 2}}},
            {7, {12, {0, 1, 2, 3, 4}, {3, 2, 1, 0, 4}}}};
        Node box = with(zone("Box", {std::ssize(points) - 1, duct.ints("G/NEL", "ZN1")[0], 0}, coordinates),
                        {conditions(sides)});
        int64_t elements = 0;
        for (int set = 0; const int shape : duct.ints("G/ILTPES", "ZN1")) {
            // The solver's cube has its nodes row by row, so `right` swaps 2 with 3 and 6 with 7
            // to go round. `wrong` exchanges two nodes or the two ends, or turns the base round,
            // which makes the volume negative.
            const auto& [type, right, wrong] = shapes.at(shape);
            const Ints stored = duct.ints("G/KVXPE", gtm::format("ZN1/ES%d", ++set));
            const int64_t first = elements + 1;
            Ints nodes;
            // The inner range is evaluated once for each element, so `elements` counts elements,
            // and 3, 6, 9 and so on come out wrong. The count runs on over the sets, as the
            // sections number their elements through.
            for (size_t at = 0; at < stored.size(); at += right.size())
                for (const int node : ++elements % 3 ? right : wrong)
                    nodes.push_back(stored[at + node]);
            box.children.push_back(
                section(gtm::format("Cells %d", set), type, {first, elements}, {array("ElementConnectivity", nodes)}));
        }
        writeZones(name, {box});
    }

    // Answers are whole numbers, as "area()@Inlet = 2". What the engine has said stays in `output`.
    void expectInEngine(const std::string& commands, const Names& answers) {
        std::string session = commands + "\n";
        for (const std::string& answer : answers) {
            // In "area()@Inlet = 2" the brackets are at 4, which gives the function "area"; the
            // location is the 12 - 4 - 3 = 5 letters from place 7, "Inlet".
            const size_t at = answer.find("()@");
            session += gtm::format("CALCULATOR:\nFunction = %s\nLocation = %s\nEND\n> calculate\n",
                                   answer.substr(0, at), answer.substr(at + 3, answer.find(" = ") - at - 3));
        }
        write("session", session + "> quit\n");
        const std::string engine = "HOME=$PWD TROVPOST_READ_SURFACE_GROUPS=1 " LUMORA_BIN "/engine";
        // The exit code is not needed: an engine that fails leaves answers out of `output`, and
        // the search for them fails.
        std::ignore = std::system(gtm::format("cd '%s' && %s <session >output 2>&1", path(""), engine).c_str());
        output = read("output");
        // The bracket that follows the number ends it, so that "= 2" does not match "= 27".
        for (const std::string& answer : answers)
            expectIn(output, answer + " [");
    }
};

TEST_F(Import, ABoxOfAllShapesKeepsItsVolumeAndSides) {
    writeBox("box.cgns");
    const auto mesh = convert("box.cgns").mesh();
    expectIn(output, "elements were inside out");
    // The next conversion writes out.def again, so this one is moved to serve as its source.
    fs::rename(path("out.def"), path("box.def"));
    EXPECT_TRUE(convert("-Def box.def").mesh() == mesh);
    EXPECT_EQ(Def(path("out.def")).ints("G/ILTPES", "ZN1").size(), 4u);
    expectInEngine("> load filename=out.def",
                   {"volume()@Box = 2", "area()@Xmin = 1", "area()@Xmax = 1", "area()@Ymin = 2", "area()@Ymax = 2",
                    "area()@Zmin = 2", "area()@Zmax = 2"});

    const Def def(path("out.def")); // a corner of each shape and its three neighbours make a right-handed frame
    for (const std::vector<Position>& p : def.elements("ZN1")) {
        if (p.empty())
            continue;
        // Corner 0 is taken with 1, 2, 3 for a tetrahedron and a prism, with 1, 3, 4 for a
        // pyramid, and with 1, 2, 4 for a cube.
        const Position &a = p[1], &b = p[p.size() == 5 ? 3 : 2], &c = p[p.size() == 5 || p.size() == 8 ? 4 : 3];
        double volume = 0;
        // i, j, k run through 0 1 2, 1 2 0 and 2 0 1, which sums up the triple product; it is
        // positive for a right-handed frame.
        for (int i = 0, j = 1, k = 2; i < 3; j = k, k = i++)
            volume += (a[i] - p[0][i]) * ((b[j] - p[0][j]) * (c[k] - p[0][k]) - (b[k] - p[0][k]) * (c[j] - p[0][j]));
        EXPECT_GT(volume, 0) << p.size();
    }
}

TEST_F(Import, OneOfSeveralBasesCanBeTaken) {
    fs::remove(path("bases.cgns"));
    writeFile(path("bases.cgns"), {base("Coarse", 3, {block("Coarse", 1, 0)}), base("Fine", 3, {block("Fine", 2, 0)})});
    EXPECT_EQ(convert("-ig '-model 1' bases.cgns").ints("G/NEL", "ZN1")[0], 8);
    convert("bases.cgns");
    expectIn(output, "several bases");
}

TEST_F(Import, JoinedZonesMakeOneDomainInTheFilesUnitsAndPrecision) {
    Nodes zones = {with(block("Front", 10, 0), {joints("Back", {{11, 1, 1, 11, 11, 11}})}),
                   with(block("Back", 10, 10), {joints("Front", {{1, 1, 1, 1, 11, 11}})})};
    // At 1e6 a float has steps of 0.0625, so the added 1e-6 survives only if the coordinates stay
    // double on the whole way.
    for (Node& each : zones)
        for (double& y : coordinate(each, 1))
            y += 1e6 + 1e-6;
    for (double& z : coordinate(zones[1], 2)) // the sides of a joint need not agree exactly
        z *= 1.001;
    std::string units;
    for (const std::string name : {"Kilogram", "Millimeter", "Second", "Kelvin", "Radian"})
        units += name + std::string(32 - name.size(), ' ');
    zones.push_back({"DimensionalUnits", "DimensionalUnits_t", units});
    writeZones("blocks.cgns", zones);

    const Def def = convert("blocks.cgns", "-u mm");
    EXPECT_EQ(def.ints("G/NZN")[0], 1);
    EXPECT_NEAR(def.points()[1][1], 1e6 + 1e-6, 1e-9);

    write("physics.zaq", physicsOf("Front, Back", {{"Wall", "Front Outer Faces, Back Outer Faces"}}));
    // Two blocks of 11 x 11 x 11 vertices share the 121 of the joint: 2 x 1331 - 121 = 2541.
    EXPECT_EQ(convert("blocks.cgns", "physics.zaq").ints("G/NVX", "ZN1")[0], 2541);
}

TEST_F(Import, NamesMayOverlapAndReachOverSeveralZones) {
    Nodes zones = {block("Front", 4, 0), block("Back", 4, 4)};
    const Node family{"FamilyName", "FamilyName_t", "Solid"};
    for (Node& each : zones)
        each.children.push_back(conditions({condition("Floor", "PointRange", Ints{1, 1, 1, 5, 5, 1}, {family}),
                                            condition("Side", "PointRange", Ints{1, 1, 1, 5, 1, 3}, {family}),
                                            condition("Strip", "PointRange", Ints{1, 1, 1, 5, 2, 1})}));
    writeZones("blocks.cgns", zones);
    convert("blocks.cgns");
    // Each zone has 16 faces in Floor, 8 in Side and 4 in Strip, which lies within Floor. Solid is
    // the family of Floor and Side, 32 + 16. Of Front's 96 outer faces the joint takes 16, Floor
    // 16 and Side 8, which leaves 56.
    expectInEngine("> load filename=out.def", {"area()@Floor = 32", "area()@Side = 16", "area()@Strip = 8",
                                               "area()@Solid = 48", "area()@Front Outer Faces = 56"});
}

TEST_F(Import, FacesMeetOnlyWhereTheyShould) {
    Node ring = zone("Ring", {9, 2, 2, 8, 1, 1, 0, 0, 0}, lattice(9, 2, 2));
    // Bends the row of 8 cubes into a full circle: X = 8 gets the angle -2 pi and falls on X = 0.
    // Angle and radius are read before either coordinate is overwritten. The minus keeps the cells
    // right-handed.
    for (size_t v = 0; v < 36; ++v) {
        const double angle = -M_PI / 4 * coordinate(ring, 0)[v], radius = 1 + coordinate(ring, 1)[v];
        coordinate(ring, 0)[v] = radius * std::cos(angle);
        coordinate(ring, 1)[v] = radius * std::sin(angle);
    }
    Node apart = block("B", 1, 1);
    for (double& x : coordinate(apart, 0))
        x += 0.01;
    // Two cubes that touch keep 8 vertices each. Two in the same place have no faces against each
    // other, so they stay two domains. The joint of the ring merges 4 of its 36 vertices, and
    // without it the ends stay apart although they touch. The plate doubles its 4 vertices: 12 + 4
    // = 16.
    const struct {
        Nodes zones;
        int domains, vertices; // without physics both sides of a joint are boundaries, with vertices of their own
        Names surfaces;        // of the first domain
    } cases[] = {
        {{block("A", 1, 0), block("B", 1, 1)}, 1, 16, {"A Joint", "A Outer Faces", "B Joint", "B Outer Faces"}},
        {{block("A", 1, 0), apart}, 2, 8, {"A Outer Faces"}},
        {{block("A", 1, 0), block("B", 1, 0)}, 2, 8, {"A Outer Faces"}},
        {{with(ring, {joints("Ring", {{1, 1, 1, 1, 2, 2}, {9, 1, 1, 9, 2, 2}})})}, 1, 32, {"Ring Outer Faces"}},
        {{ring}, 1, 36, {"Ring Outer Faces"}},
        {{twoCubes(17, cubeNodes, {2, 5, 11, 8})}, 1, 16, {"Cubes Outer Faces", "Plate", "Plate Other Side"}},
    };
    for (const auto& [zones, domains, vertices, surfaces] : cases) {
        writeZones("in.cgns", zones);
        const Def def = convert("in.cgns");
        EXPECT_EQ(output, "");
        EXPECT_EQ(def.ints("G/NZN")[0], domains);
        EXPECT_EQ(def.ints("G/NVX", "ZN1")[0], vertices);
        EXPECT_EQ(def.texts("G/CLBSF", "ZN1"), surfaces);
    }
}

TEST_F(Import, TheFilterAndTheDirectRoadGiveTheSameMesh) {
    for (const auto write : {resultswriter::writeDuct, resultswriter::writeExchanger, resultswriter::writePassage}) {
        fs::remove(path("in.res"));
        write(path("in.res"), 300);
        // The plain call takes the direct road and -Def the filter. Mesh and points are kept,
        // since the second call replaces out.def.
        const auto mesh = convert("in.res", "-cmd in.res").mesh();
        const std::string last = gtm::format("ZN%d/VX", Def(path("out.def")).ints("G/NZN")[0]);
        const std::vector<Position> points = Def(path("out.def")).points(last);
        EXPECT_TRUE(convert("-Def in.res", "-cmd in.res").mesh() == mesh);
        EXPECT_TRUE(Def(path("out.def")).points(last) == points);
    }
}

TEST_F(Import, AnEmptyFaceSetLeavesAFileToTheFilter) {
    BlockFile().write(path("in.gmo"));
    ASSERT_EQ(run("in.gmo in.def"), 0);
    // Empties the first face set of a good file. Its faces have to come back without their name,
    // as outer faces of the body.
    std::vector<int> counts = Def(path("in.def")).ints("G/NFCFS", "ZN1");
    counts[0] = 0;
    DataSetWriter(path("in.def")).write({"G/NFCFS", "ZN1"}, counts);
    EXPECT_EQ(convert("in.def").texts("G/CLBSF", "ZN1"),
              (Names{"body Outer Faces", "inlet", "low", "outlet", "walls"}));
}

TEST_F(Import, OldAndIncompleteDefinitionFilesKeepTheirMesh) {
    BlockFile block;
    block.joint = 1;
    block.write(path("in.gmo"));
    write("in.zaq", physicsOf("body, tail", {{"Wall", std::string(allSides) + ", tail low, tail high, tail walls"}}));
    ASSERT_EQ(run("in.gmo good.def in.zaq"), 0) << output;
    const Def good(path("good.def"));
    // `good` reads a file that stays unchanged, so the second write gets the old numbers of FS1
    // and not those just written.
    const auto swapSidesOfJoint = [&](DataSetWriter& file) {
        file.write({"G/KELPF", "ZN1/FS1"}, good.ints("G/KELPF", "ZN1/FS2"), 2);
        file.write({"G/KELPF", "ZN1/FS2"}, good.ints("G/KELPF", "ZN1/FS1"), 2);
    };
    // `needsFilter` tells if the plain call must hand the file over. A joint with its sides
    // exchanged is no reason for that; another text in G/CRELNO or a missing data set is.
    const struct {
        std::function<void(DataSetWriter&)> change;
        bool needsFilter;
    } cases[] = {{swapSidesOfJoint, false},
                 {[](DataSetWriter& file) { file.writeCharacters({"G/CRELNO"}, "5.3"); }, true},
                 {[](DataSetWriter& file) { file.erase({"G/KSFSF"}); }, true},
                 {[](DataSetWriter& file) {
                      file.erase({"G/NEL", "ZN1"});
                  },
                  true}};
    for (const auto& [change, needsFilter] : cases) {
        // Starts from the good file again, so that the changes do not add up.
        fs::copy_file(path("good.def"), path("in.def"), fs::copy_options::overwrite_existing);
        DataSetWriter file(path("in.def"));
        change(file);
        file.close();
        EXPECT_TRUE(convert("-Def in.def", "in.zaq").mesh() == good.mesh()) << output;
        EXPECT_TRUE(convert("in.def", "in.zaq").mesh() == good.mesh()) << output;
        EXPECT_EQ(output.find("left to the import filter") != std::string::npos, needsFilter) << output;
    }
}

TEST_F(Import, EachBaseOfADatabaseIsAModel) {
    writeFile(path("a.wqdb"), {base("One", 3, {block("A", 1, 0)}), base("Two", 3, {block("A", 2, 1)}),
                               base("Three", 3, {block("A", 3, 3)})});
    // The blocks touch at X = 1 and X = 3, yet they stay three domains, as different bases are not
    // joined. That their zones have the same name must not matter.
    EXPECT_EQ(convert("a.wqdb").ints("G/NZN")[0], 3);
    const Def second = convert("a.wqdb", "-ig '-model 1'");
    EXPECT_EQ(second.ints("G/NZN")[0], 1);
    EXPECT_EQ(second.ints("G/NEL", "ZN1")[0], 8);
    expectRefusal("a.wqdb new.def -ig '-model 3'", "no model 3");
    expectRefusal("a.wqdb new.def -ig -model", "-model lacks the number");
}

TEST_F(Import, SaysWhatItChangesOrCannotRead) {
    Ints quadratic, beyond = cubeNodes;
    // Two elements with 20 nodes each: the first 8 are the corners, from cubeNodes[0] and
    // cubeNodes[8] on. The rest are dropped, so node 1 will do for them.
    for (size_t i = 0; i < 40; ++i)
        quadratic.push_back(i % 20 < 8 ? cubeNodes[i / 20 * 8 + i % 20] : 1);
    writeZones("in.cgns", {twoCubes(18, quadratic)});
    EXPECT_EQ(convert("in.cgns", "-ig '-n -x 2' -is -v").ints("G/NEL", "ZN1")[0], 2);
    for (const char* const words : {"keep only their corners: Cells", "ignored: -x 2\n", "Volume Cubes: 2 elements"})
        expectIn(output, words);

    // The zone has 12 vertices, so 13 is the first number beyond them.
    beyond[3] = 13;
    writeZones("beyond.cgns", {twoCubes(17, beyond)});
    writeZones("polyhedra.cgns", {twoCubes(23, {1, 3, 1, 3}, {2, 5, 11, 8})});
    Node infinite = block("A", 1, 0);
    coordinate(infinite, 1)[2] = NAN;
    writeZones("infinite.cgns", {infinite});
    // in.cgns and out.def are still whole here, from the conversion above. The cut copy of out.def
    // has to be made before its own node numbers are spoilt.
    write("cut.cgns", read("in.cgns").substr(0, 3000));
    write("cut.def", read("out.def").substr(0, 2000));
    DataSetWriter(path("out.def")).write({"G/KVXPE", "ZN1/ES1"}, beyond, 8);
    write("a.cdb", "mesh");
    write("a.wqdb", "mesh");
    for (const auto& [source, words] :
         std::map<std::string, std::string>{{"beyond.cgns", "section Cells at zone Cubes"},
                                            {"polyhedra.cgns", "zone Cubes has polyhedra"},
                                            {"infinite.cgns", "GridCoordinates of zone A"},
                                            {"cut.cgns", "cut.cgns is damaged"},
                                            {"-Def cut.def", "cut.def is damaged: no data set at byte"},
                                            {"-Def out.def", "[G/KVXPE, ZN1/ES1] holds the number 13"},
                                            {"a.cdb", "of the type \"VORYN\""},
                                            {"-generic a.cdb", "TROV5_PANDREL_EXEC"},
                                            {"a.wqdb", "Only databases that are CGNS files"}})
        expectRefusal(source + " new.def", words);
}

TEST_F(Import, TheEngineLoadsDatabasesAndKeepsItsCaseWhenItCannot) {
    writeZones("cube.wqmb", {block("Cube", 3, 0)});
    writeZones("cube.cgns", {block("Cube", 2, 0)});
    ASSERT_EQ(run("cube.cgns a.gtm"), 0);
    write("a.cdb", "mesh");
    for (const char* const name : {"A.GTM", "-it's > \"b\".gtm", "a.trov"})
        fs::copy_file(path("a.gtm"), path(name));
    for (const std::string name : {"a.gtm", "A.GTM", "-it's > \"b\".gtm", "a.trov"})
        expectInEngine("> load filename=" + name, {"volume()@Cube = 8"});
    EXPECT_FALSE(fs::exists(path("A.GTM.gtm")));
    // The second load fails, and the volume of the first, 3 x 3 x 3, must still be there.
    expectInEngine("> load filename=cube.wqmb\n> load filename=a.cdb", {"volume()@Cube = 27"});
    expectIn(output, "no import filter for meshes of the type \"VORYN\"");
}

} // namespace
