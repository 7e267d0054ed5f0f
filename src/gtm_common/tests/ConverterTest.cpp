/*
 * Runs the converter on generated meshes and compares what comes out with values worked out from
 * their geometry. Most tests follow one pattern: write a BlockFile or a sample, add physics as
 * text, convert, then check counts, names or positions in the result. Meshes are compared by
 * position, since reordering and databases may renumber them. The later tests cover refusals,
 * where the exit code, the words of the message and the untouched files matter, and the logs and
 * notices of runs that succeed.
 */
#include "gtm_common/tests/ConverterFixture.h"
#include "io/samples/Cases.h"

namespace {

// Each sample goes straight to a definition file and by way of a database, both without physics,
// with physics and with a reordering. All six results must have the elements and named faces of
// the source.
TEST_F(Converter, SamplesKeepTheirMeshOnEveryRoad) {
    for (const auto write : {resultswriter::writeDuct, resultswriter::writePump, resultswriter::writePassage}) {
        fs::remove(path("in.res"));
        write(path("in.res"), 300);
        const auto mesh = Def(path("in.res")).mesh();
        ASSERT_EQ(run("-o in.res in.gtm"), 0) << output;
        for (const char* const source : {"in.res", "in.gtm"})
            for (const char* const physics : {"", "-cmd in.res", "-cmd in.res -nr RCM"})
                EXPECT_TRUE(convert(source, physics).mesh() == mesh) << source << " " << physics;
    }
}

TEST_F(Converter, VolumesThatIgnoreTheSurfacesStayOneDomain) {
    resultswriter::writeExchanger(path("in.res"), 500); // its tube is two volumes, and matched to one wall
    const Def source(path("in.res")), def = convert("in.res", "-cmd in.res");
    // Vertices doubled or merged at the border of two volumes would change these counts.
    for (const char* const zone : {"ZN1", "ZN2", "ZN3", "ZN4"})
        EXPECT_EQ(def.ints("G/NVX", zone), source.ints("G/NVX", zone));
    EXPECT_EQ(def.ints("G/NFCZIF", "ZIF2"), source.ints("G/NFCZIF", "ZIF2"));
}

// With -u mm the duct measures 2000 x 1000 x 1000. The smallest distance to its six planes is 0
// for a point on the surface, positive inside and negative outside. The unused first entry of
// points() is the origin and passes as well.
TEST_F(Converter, FacesOfAllShapesLieOnTheSurface) {
    resultswriter::writeDuct(path("in.res"), 300);
    const Def def = convert("in.res", "-u mm", "GTM_WRITE_FACE_MESH=1");
    // Four element sets make sure that the sample really mixes shapes; otherwise the loop would
    // prove less than it seems to.
    ASSERT_EQ(def.ints("G/NES", "ZN1")[0], 4);
    for (const char* const where : {"ZN1/FS1", "ZN1/FS2", "ZN1/FS3"})
        for (const auto& [x, y, z] : def.points(where))
            EXPECT_NEAR(std::min({x, y, z, 2000 - x, 1000 - y, 1000 - z}), 0, 1e-6);
}

TEST_F(Converter, BothRoadsGiveEqualDataSetsAndAnAuxiliaryFileKeepsItsOwn) {
    resultswriter::writeAnnulus(path("in.res"), 300);
    // The sum of the exit codes is 0 only if all three runs succeed. a.def is made directly, b.def
    // through the database.
    ASSERT_EQ(run("in.res a.def in.res") + run("in.res in.gtm") + run("in.gtm b.def in.res"), 0) << output;
    const trovfile::File a(path("a.def")), b(path("b.def"));
    // Each data set of a.def must be in b.def with equal content. Names are compared as text
    // because each file has its own numbers for them.
    for (const trovfile::DataSet& set : a.sets()) {
        const trovfile::DataSet* const other = b.find(a.name(set.what), a.name(set.where), set.when);
        EXPECT_TRUE(other && a.isEqual(set, b, *other)) << a.name(set.what);
    }
    EXPECT_FALSE(b.sets("V/PRESSURE").empty());
    EXPECT_EQ(convert("in.gtm").texts("G/CNAMGTM"), Names{"in.gtm"});
}

TEST_F(Converter, ResultsFollowTheNewNumbersOrAreLeftOut) {
    resultswriter::writeDuct(path("in.res"), 300);
    const Def source(path("in.res")), def = convert("in.res", "in.res -nr RCM");
    const std::vector<Position> points = def.points();
    // If the reordering changed nothing, the checks below would pass without showing anything.
    ASSERT_NE(points, source.points());
    const std::vector<float> pressures = def.file.floats(def.set("V/PRESSURE", "ZN1/VX"));
    ASSERT_EQ(pressures.size() + 1, points.size());
    // The sample's pressure is 100 + 10 x, so the position alone tells the right value: 115 at x =
    // 1.5. points() has one entry more in front, hence i + 1.
    for (size_t i = 0; i < pressures.size(); ++i)
        ASSERT_NEAR(pressures[i], 100 + 10 * points[i + 1][0], 1e-4);

    // Maps the position of each hybrid vertex to the first of its three velocity components, which
    // makes files with different numbering comparable.
    const auto hybrids = [](const Def& of) {
        const std::vector<Position> all = of.points();
        const std::vector<int> vertices = of.ints("R/KVXHX", "ZN1/HX");
        const std::vector<float> velocities = of.file.floats(of.set("V/VELOCITY", "ZN1/HX"));
        std::map<Position, float> byPosition;
        for (size_t i = 0; i < vertices.size(); ++i)
            byPosition[all[vertices[i]]] = velocities.at(3 * i);
        return byPosition;
    };
    EXPECT_EQ(hybrids(def), hybrids(source));

    // Back in the first numbering, the flows along the edges have their places and signs again.
    fs::rename(path("out.def"), path("reordered.res"));
    const auto flows = [](const Def& of) { return of.file.floats(of.set("G/MFLOIP", "ZN1/ED")); };
    const std::vector<float> plain = flows(convert("in.res", "in.res"));
    // The reordered flows must differ first, or getting them back would be no evidence.
    EXPECT_NE(flows(Def(path("reordered.res"))), plain);
    EXPECT_EQ(flows(convert("in.res", "reordered.res")), plain);

    resultswriter::writeDuct(path("finer.res"), 900);
    resultswriter::writeElementDuct(path("elements.res"), 300); // merging would put two shapes into one face set
    write("merge.txt", "TOPOLOGY SIMPLIFICATION:\nOption = Simplify 2D Regions\nEND");
    // In both cases the mesh and the results don't fit together: one mesh is finer than the
    // results, the other has its surfaces merged. The conversion still succeeds, but says so and
    // writes no results.
    for (const auto& [mesh, more] :
         {std::pair("finer.res", "in.res"), {"elements.res", "elements.res -simp merge.txt"}}) {
        const Def other = convert(mesh, more);
        expectIn(output, "have been left out");
        EXPECT_TRUE(other.file.sets("V/PRESSURE").empty() && other.file.sets("R/FORMAT").empty()) << mesh;
    }
}

// Pairs each coordinate with its time step. The multiset ignores the vertex order, so a reordering
// may move the values about within a step but not change them or shift them to another step.
TEST_F(Converter, AMovingMeshKeepsTheShapeOfEachStep) {
    resultswriter::writeImmersedBody(path("in.res"), 300);
    const auto shapes = [](const Def& of) {
        std::multiset<std::pair<int, double>> coordinates;
        for (const trovfile::DataSet& set : of.file.sets("G/CRDVX"))
            for (const double coordinate : of.file.doubles(set))
                coordinates.emplace(set.when, coordinate);
        return coordinates;
    };
    for (const char* const options : {"in.res", "in.res -nr CM"})
        EXPECT_TRUE(shapes(convert("in.res", options)) == shapes(Def(path("in.res")))) << options;
}

// 21 x 11 x 11 vertices make 2541 when the volumes share their joint. If "front" and "back" are
// boundaries, the 11 x 11 vertices of the joint are there twice, which makes 2662.
TEST_F(Converter, ConnectedVolumesShareTheirJointUnlessItHasBoundaries) {
    BlockFile block;
    block.cells = {20, 10, 10};
    block.joint = 10;
    block.isShuffled = true;
    block.write(path("in.gmo"));
    const std::string sides = std::string(allSides) + ", tail low, tail high, tail walls";
    write("glued.zaq", physicsOf("body, tail", {{"Wall", sides}}));
    write("parted.zaq", physicsOf("body, tail", {{"Wall", sides + ", front, back"}}));
    EXPECT_EQ(convert("in.gmo", "parted.zaq").ints("G/NVX", "ZN1")[0], 2662);
    EXPECT_EQ(convert("in.gmo", "glued.zaq").ints("G/NVX", "ZN1")[0], 2541);
    fs::rename(path("out.def"), path("glued.def"));
    // The definition files are converted again with the other physics, so a shared joint must also
    // be split and a split one joined when the source isn't an intermediate file.
    EXPECT_EQ(convert("glued.def", "parted.zaq").ints("G/NVX", "ZN1")[0], 2662);
    fs::rename(path("out.def"), path("parted.def"));
    EXPECT_EQ(convert("parted.def", "glued.zaq").ints("G/NVX", "ZN1")[0], 2541);
}

// The block has 125 vertices. Of the 15 on the wall, the 5 on its free edge stay single and the
// other 10 are doubled. Physics that give the wall no boundary close it again.
TEST_F(Converter, AThinWallIsDoubledButForItsInnerRim) {
    BlockFile block;
    block.joint = 2;
    block.isWall = [](int j, int) { return j < 2; }; // 3 x 5 vertices, of which 5 lie on its free edge
    block.write(path("in.gmo"));
    EXPECT_EQ(convert("in.gmo").ints("G/NVX", "ZN1")[0], 125 + 10);
    write("open.zaq", physicsOf("body", {{"Wall", allSides}}));
    EXPECT_EQ(convert("in.gmo", "open.zaq").ints("G/NVX", "ZN1")[0], 125);
}

TEST_F(Converter, PeriodicSidesAreMatchedFaceByFace) {
    BlockFile block;
    block.isShuffled = true;
    // A sector of a ring around the point (0, 2): four cells of pi / 24 each span pi / 6, so
    // "high" is "low" turned by 30 degrees about an axis parallel to z.
    block.position = [](int i, int j, int k) {
        return Position{(1 + 0.1 * i) * std::cos(j * M_PI / 24), (1 + 0.1 * i) * std::sin(j * M_PI / 24) + 2, 0.1 * k};
    };
    block.write(path("in.gmo"));
    // The frame's origin lies at the centre of the ring, given in mixed units. Its axis 3 points
    // along x and the plane point lies along z, so axis 1, used as "Hub.1", is the axis of the
    // ring.
    const auto physics = [](const std::string& axis) {
        return "LIBRARY:\nCOORDINATE FRAME DEFINITIONS:\nCOORDINATE FRAME: Hub\nCoord Frame Type = Cartesian\n"
               "Origin Point = 0 [m], 2000 [mm], 0 [m]\nAxis 3 Point = 1 [m], 2 [m], 0 [m]\n"
               "Plane 13 Point = 0 [m], 2 [m], 5 [m]\nEND\nEND\nEND\n" +
               physicsOf("body", {{"Low", "low"}, {"High", "high"}, {"Wall", "inlet, outlet, walls"}},
                         interfaceOf("Rotational Periodicity", "Rotation Axis = " + axis));
    };
    write("in.zaq", physics("Hub.1"));
    const Def def = convert("in.gmo", "in.zaq -nr CMA");
    // "low" lies at angle 0, where y is 2 and x is the radius. Turned by 30 degrees, a point gets
    // x = r cos(pi / 6) and y = r / 2 + 2.
    const auto expectTurned = [](const Position& low, const Position& high) {
        EXPECT_NEAR(high[0], low[0] * std::cos(M_PI / 6), 1e-9);
        EXPECT_NEAR(high[1], low[0] * 0.5 + 2, 1e-9);
        EXPECT_EQ(high[2], low[2]);
    };
    const std::vector<Position> points = def.points();
    const std::vector<int> pairs = def.ints("G/KZVXZVX", "ZIF1");
    // A side has 5 x 5 vertices, each listed with its partner: low first, then high.
    ASSERT_EQ(pairs.size(), 2u * 25);
    for (size_t i = 0; i < pairs.size(); i += 2)
        expectTurned(points[pairs[i]], points[pairs[i + 1]]);
    const auto elements = def.elements("ZN1");
    // Surfaces are numbered by name, so "high" is FS1 and "low" FS3. The faces must stand in the
    // same order on both sides: corner 0 of a low element, turned, is corner 2 of the high element
    // at the same place.
    const std::vector<int> high = def.ints("G/KELPF", "ZN1/FS1"), low = def.ints("G/KELPF", "ZN1/FS3");
    for (size_t i = 0; i < low.size(); i += 2)
        expectTurned(elements[low[i]][0], elements[high[i]][2]);

    // About an axis that misses the ring's centre the sides don't match. The run must name the
    // interface and leave no target file.
    write("in.zaq", physics("Coord 0.3"));
    expectRefusal("in.gmo bad.def in.zaq", "The problem interfaces are:\n\nSides\n");
    EXPECT_FALSE(fs::exists(path("bad.def")));
}

// A long bar with 200 layers of 4 x 4 vertices, numbered at random. A good ordering goes along the
// bar layer by layer, so neighbours should differ by no more than two layers, that is 32.
TEST_F(Converter, EveryOrderingNarrowsTheBand) {
    BlockFile block;
    block.cells = {3, 3, 199};
    block.isShuffled = true;
    block.write(path("in.gmo"));
    write("in.zaq", physicsOf("body", {{"Wall", allSides}}));
    const auto mesh = convert("in.gmo", "in.zaq").mesh();
    std::set<std::vector<int>> numberings;
    for (const std::string ordering : {"CM", "CMA", "CuthillMcKeeDescending", "RCM", "RCMA", "RCMD"}) {
        const Def def = convert("in.gmo", "in.zaq -nr " + ordering);
        EXPECT_TRUE(def.mesh() == mesh) << ordering;
        const std::vector<int> vertices = def.ints("G/KVXPE", "ZN1/ES1");
        int bandwidth = 0;
        // Flipping one bit of the corner's index gives its neighbour along an edge of the same
        // element, as each has 8 corners in a row. Both directions are visited, so the largest
        // difference is also the largest absolute one.
        for (size_t corner = 0; corner < vertices.size(); ++corner)
            for (const int direction : {1, 2, 4})
                bandwidth = std::max(bandwidth, vertices[corner] - vertices[corner ^ direction]);
        EXPECT_LE(bandwidth, 32) << ordering;
        numberings.insert(vertices);
    }
    // Six different vertex lists show that no two of the options do the same.
    EXPECT_EQ(numberings.size(), 6u);
}

TEST_F(Converter, AppendingKeepsBothMeshesAndTheirNames) {
    BlockFile block;
    // The first two names differ only in the last byte of their UTF-8 form, so cutting or
    // comparing them carelessly would mix them up. "x/y" has another composite as a member.
    block.composites = {
        {"Einlaß", {"inlet"}}, {"Einlaä", {"outlet"}}, {"[a]", {"low", "high"}}, {"x/y", {"[a]", "walls"}}};
    block.write(path("in.gmo"));
    ASSERT_EQ(run("in.gmo two.gtm") + run("-a in.gmo two.gtm"), 0) << output;
    // The appended mesh gets names ending in " 2", and "x/y" becomes "x y" as a slash isn't taken.
    // Each boundary mixes surfaces of both meshes.
    write("in.zaq",
          physicsOf("body, body 2", {{"A", "Einlaß, Einlaä 2, x y 2"}, {"B", "Einlaß 2, Einlaä, [a], walls"}}));
    // The second pass reads the result of the first, so the names must also survive a definition
    // file.
    for (const char* const source : {"two.gtm", "again.def"}) {
        const Def def = convert(source, "in.zaq");
        EXPECT_EQ(def.texts("G/CLBSF", "ZN1"), (Names{"high", "high 2", "inlet", "inlet 2", "low", "low 2", "outlet",
                                                      "outlet 2", "walls", "walls 2"}));
        // A takes "inlet" (3), "outlet 2" (8) and, through "x y 2", "high 2", "low 2" and "walls
        // 2" (2, 6, 10). B takes the other five. Each boundary's numbers are sorted.
        EXPECT_EQ(def.ints("G/KSFBCP"), (std::vector{2, 3, 6, 8, 10, 1, 4, 5, 7, 9}));
        EXPECT_EQ(def.texts("G/ATLAS/CLBAS"), (Names{"Assembly", "Assembly 2"}));
        fs::rename(path("out.def"), path("again.def"));
    }
    // Encoding matters when the mesh is imported: the conversion that follows runs without the
    // variable and still shows the encoded name.
    ASSERT_EQ(run("-o in.gmo two.gtm", "GTM_ENCODE_NAMES=1"), 0) << output;
    expectIn(gtm::joinLines(convert("two.gtm").texts("G/ATLAS/PRIMARY")), "Real Name = %78%2Fy");
}

// "3D" would become "n3D", which another surface already has, so it is the changed name that moves
// on to "n3D 2". In the same way "a-b" yields to the composite "a b" and "5" to "n5".
TEST_F(Converter, NamesThatNeedNoChangeStayWithTheirSurfaces) {
    BlockFile block;
    block.cells = {4, 2, 2};
    block.surface = [](BlockFile::Side side, int, int, int) {
        return std::array{"3D", "a-b", "n3D", "rest", "rest", "rest"}[side];
    };
    block.composites = {{"5", {"3D"}}, {"n5", {"n3D"}}, {"a b", {"rest"}}};
    block.write(path("in.gmo"));
    write("in.zaq", physicsOf("body", {{"A", "n5"}, {"B", "a b"}, {"C", "n3D 2, a b 2"}}));
    const Def def = convert("in.gmo", "in.zaq");
    expectIn(output, "\"3D\" is \"n3D 2\"\n  \"a-b\" is \"a b 2\"\n  \"5\" is \"n5 2\"\n");
    EXPECT_EQ(def.texts("G/CLBSF", "ZN1"), (Names{"a b 2", "n3D", "n3D 2", "rest"}));
    // The face counts show which surface has which name: "a-b" and "3D" lie across x with 4 faces
    // each, "n3D" has 8, and "rest" has 8 + 16.
    EXPECT_EQ(def.ints("G/NFCFS", "ZN1"), (std::vector{4, 8, 4, 24}));
    EXPECT_EQ(def.ints("G/KSFBCP"), (std::vector{2, 4, 1, 3}));

    // The solver's files may have a name twice.
    fs::rename(path("out.def"), path("in.def"));
    // The second "a" has 8 faces. It becomes "a 3" and not "a 2", since the third surface, with 4
    // faces, already has that name and keeps it.
    DataSetWriter(path("in.def")).writeStrings({"G/CLBSF", "ZN1"}, {"a", "a", "a 2", "b"});
    for (const char* const source : {"in.def", "-Def in.def"}) {
        const Def again = convert(source);
        EXPECT_EQ(again.texts("G/CLBSF", "ZN1"), (Names{"a", "a 2", "a 3", "b"})) << source;
        EXPECT_EQ(again.ints("G/NFCFS", "ZN1"), (std::vector{4, 4, 8, 24})) << source;
    }
}

TEST_F(Converter, NoFileIsBelievedToHaveMoreZonesThanDataSets) {
    BlockFile().write(path("in.gmo"));
    write("in.zaq", physicsOf("body", {{"Wall", allSides}}));
    convert("in.gmo", "in.zaq");
    fs::rename(path("out.def"), path("in.def"));
    // A loop or an allocation that trusted this count would run away; the run must refuse it and
    // name the number instead.
    DataSetWriter(path("in.def")).write({"G/NZN"}, INT_MAX);
    for (const char* const source : {"in.def out.def", "-Def in.def out.def"})
        expectRefusal(source, "2147483647");
}

TEST_F(Converter, SimplifyingMergesSurfaces) {
    BlockFile block;
    block.composites = {{"sides", {"low", "high"}}, {"entry", {"inlet"}}};
    block.write(path("in.gmo"));
    ASSERT_EQ(run("in.gmo in.gtm"), 0) << output;
    const std::string database = read("in.gtm");
    write("in.zaq", physicsOf("body", {{"In", "entry"}, {"Out", "outlet"}, {"Casing", "sides, walls"}}));
    write("merge.txt", "TOPOLOGY SIMPLIFICATION:\nOption = Simplify 2D Regions\nEND\n> quit");
    const Def def = convert("in.gtm", "in.zaq -simp merge.txt");
    // "Casing" merges four sides of 16 faces and takes the name of its boundary. The other two
    // boundaries have one surface each and keep the name of their location, so "In" gives "entry".
    EXPECT_EQ(def.texts("G/CLBSF", "ZN1"), (Names{"Casing", "entry", "outlet"}));
    EXPECT_EQ(def.ints("G/NFCFS", "ZN1"), (std::vector{64, 16, 16}));
    // The merge applies to the converted mesh alone; the database is only read.
    EXPECT_TRUE(read("in.gtm") == database);
    // Its physics names the new surfaces, also behind a line that goes on: so the file serves as its own physics.
    fs::rename(path("out.def"), path("simple.def"));
    EXPECT_EQ(convert("simple.def", "simple.def -simp merge.txt").texts("G/CLBSF", "ZN1"),
              (Names{"Casing", "entry", "outlet"}));

    const std::string simplify = "GTM_SIMPLIFY_TOPOLOGY=1 ";
    // Without physics the composites decide: "low" and "high" become "sides". With the second
    // variable, "outlet" and "walls", which are in no composite, are merged too, as "body 2".
    EXPECT_EQ(convert("in.gmo", "", simplify).texts("G/CLBSF", "ZN1"), (Names{"entry", "outlet", "sides", "walls"}));
    EXPECT_EQ(convert("in.gmo", "", simplify + "GTM_COMBINE_UNREFERENCED_PRIMITIVES_ON_SIMPLIFY_TOPOLOGY=1")
                  .texts("G/CLBSF", "ZN1"),
              (Names{"body 2", "entry", "sides"}));
}

TEST_F(Converter, ProjectionDataSurviveAReordering) {
    BlockFile().write(path("in.gmo"));
    DataSetWriter file(path("in.gmo"));
    for (const std::string count : {"NCB", "NCF", "NCE", "NCX", "NEN", "NFN"})
        file.write({"M/MESHTOCAD/" + count}, 3);
    // These vertices count from 1, unlike those of the elements: 2 is the point at x = 0.1 and 125
    // the far corner.
    file.write({"M/MESHTOCAD/KVXEN"}, std::vector{2, 0, 125});
    file.write({"M/MESHTOCAD/KUVEN"}, std::vector{0.5, 0.25, 1.0});
    file.close();
    write("in.zaq", physicsOf("body", {{"Wall", allSides}}));
    ASSERT_EQ(run("in.gmo in.gtm"), 0) << output;
    const Def def = convert("in.gtm", "in.zaq -nr CM");
    const std::vector<int> vertices = def.ints("M/MESHTOCAD/KVXEN");
    // The reordering must have changed the number, or the comparison of positions below would show
    // nothing.
    EXPECT_NE(vertices[0], 2);
    EXPECT_EQ((std::vector{def.points()[vertices[0]], def.points()[vertices[1]], def.points()[vertices[2]]}),
              (std::vector<Position>{{0.1, 0, 0}, {}, {0.4, 0.4, 0.4}}));
    EXPECT_EQ(def.file.doubles(def.set("M/MESHTOCAD/KUVEN", "EVERY")), (std::vector{0.5, 0.25, 1.0}));
}

TEST_F(Converter, FaultsOfThePhysicsAreNamed) {
    BlockFile().write(path("in.gmo"));
    const std::map<std::string, std::string> sides = {
        {"Low", "low"}, {"High", "high"}, {"Wall", "inlet, outlet, walls"}};
    // Pairs of physics and words that the refusal must contain. In the case of the axis without
    // length, both ends are the same point in different units: 1000 mm is 1 m, and 0.002 m is 2
    // mm.
    const std::pair<std::string, const char*> cases[] = {
        {physicsOf("body", {{"Wall", "inlet, outlet, low, high"}}), "Region \"walls\" which bounds domain \"Fluid\"."},
        {physicsOf("body", {{"A", allSides}, {"B", "low"}}), "Region \"low\" appears in boundaries:\n\"A\".\n\"B\"."},
        {physicsOf("body", {{"Wall", "roof"}}), "boundary \"Wall\" is invalid:\n  Region \"roof\" is not recognised."},
        {physicsOf("body\nSUBDOMAIN: Heater\nLocation = walls\nEND", {{"Wall", allSides}}),
         "subdomain \"Heater\" does not contain any 3D regions"},
        {physicsOf("body", {{"Extra", "body"}, {"Wall", allSides}}),
         "boundary \"Extra\" does not contain any 2D regions"},
        {physicsOf("body", {{"Low", allSides}}, interfaceOf("General")), "Boundary High for interface Sides could not"},
        {physicsOf("body", {{"Wall", allSides}}, "DOMAIN: Twin\nLocation = body\nEND\n"), "and in domain \"Twin\""},
        {physicsOf("body", sides, interfaceOf("Rotational Periodicity")), "\"Rotational Periodicity\" without an axis"},
        {physicsOf("body", sides,
                   interfaceOf("Rotational Periodicity", "Rotation Axis From = 1 [m], 0 [m], 2 [mm]\n"
                                                         "Rotation Axis To = 1000 [mm], 0 [m], 0.002 [m]")),
         "interface \"Sides\" has no length"},
        {physicsOf("body", sides, interfaceOf("Rotationl Periodicity")),
         "\"Rotationl Periodicity\", was not recognised"},
        {"FLOW:\n", "error from ZAQ API"},
        {"\n", "problem reading the generic physics ZAQ from\nthe file \"out.def\"."}};
    // The runs don't use -o, so a refusal that left an out.def behind would make the next case
    // fail with another message.
    for (const auto& [physics, words] : cases) {
        write("in.zaq", physics);
        expectRefusal("in.gmo out.def in.zaq", words);
    }
    // A 2D name in a domain's location is only reported; the conversion goes through.
    write("in.zaq", physicsOf("body, walls", {{"Wall", allSides}}));
    convert("in.gmo", "in.zaq");
    expectIn(output, "domain \"Fluid\" has names that do not contain\nany 3D regions:\n\n  \"walls\"\n");
}

TEST_F(Converter, DamagedDataSetsAreNamed) {
    BlockFile().write(path("good.gmo"));
    ASSERT_EQ(run("good.gmo good.def"), 0) << output;
    // Each entry replaces one data set of a good file. Several are just out of range: vertex 125
    // where the last is 124, element 65 of 64, local face 7 of 6. Others name a surface twice.
    const std::pair<solverfile::DataSetName, std::vector<int>> cases[] = {
        {{"GTM/TYPE", "ES0"}, {9}},           {{"GTM/KVXPE", "ES0"}, {0, 1, 2, 3, 4, 5, 6, 125}},
        {{"GTM/KSFVL"}, {0, 1, 2, 3, 3}},     {{"GTM/KRFPF", "FS0"}, std::vector(16, 7)},
        {{"GTM/IPFSSF"}, {0, 3, 2, 3, 4, 5}}, {{"G/ILTPES", "ZN1"}, {0}},
        {{"G/KELPF", "ZN1/FS1"}, {65, 1}},    {{"G/KSFFS", "ZN1"}, {1, 1, 2, 3, 4}}};
    for (const auto& [name, values] : cases) {
        // The two kinds of file have different data sets, so the prefix of the name decides which
        // good file is copied and damaged.
        const std::string ending = name.what.starts_with("GTM") ? ".gmo" : ".def";
        fs::copy_file(path("good" + ending), path("bad" + ending), fs::copy_options::overwrite_existing);
        DataSetWriter(path("bad" + ending)).write(name, values);
        expectRefusal("bad" + ending + " out.gtm", "What  = " + name.what + "\n");
        EXPECT_FALSE(fs::exists(path("out.gtm")));
    }
}

TEST_F(Converter, ExistingFilesStayWhenAnythingIsWrong) {
    BlockFile().write(path("in.gmo"));
    ASSERT_EQ(run("in.gmo a.def") + run("in.gmo a.gtm") + run("in.gmo locked.gtm"), 0) << output;
    write("junk.res", "junk");
    write("in.zaq", physicsOf("body", {{"Wall", allSides}}));
    write("locked.gtm.lck", "-1\n");
    hasLock = true;
    // Taken before the refusals and compared after all of them, so a change made by any case is
    // noticed.
    const std::string before = read("a.def") + read("a.gtm") + read("locked.gtm");
    // Nearly all cases pass -o or -a, so the permission to overwrite is given and it is the other
    // fault that must stop the run. "./a.def" checks that the same file is recognised under
    // another spelling.
    const std::pair<const char*, const char*> cases[] = {
        {"in.gmo a.def", "already exists"},
        {"-o a.def ./a.def", "not allowed to be the same"},
        {"-o in.gmo a.def ./a.def", "not allowed to be the same"},
        {"-o junk.res a.def", "can not\nbe opened as a Trov data file"},
        {"-a junk.res a.gtm", "Unable to import"},
        {"-o mesh.xyz a.gtm a.def", "has been skipped"},
        {"-o in.gmo a.def in.zaq -simp none", "can not be read"},
        {"-o in.gmo a.def -u kg", "units for coordinates were: kg"},
        {"-o in.gmo a.def -def a.gtm", "does not contain any physics ZAQ. This\nshould appear"},
        {"-o in.gmo -def .", "Unable to overwrite the target file ."},
        {"-a in.gmo a.def", "not permitted to append"},
        {"-o in.gmo locked.gtm", "lock file"},
        {"-o -gtm a.def a.gtm", "not a valid GTM database"},
        {"-o in.gmo a.gtm -simp none", "can not be read"},
        {"-o in.gmo a.def -nr fast", "fast is no value of the option -nr"},
        {"-o in.gmo a.def -tolerence 1", "The option -tolerence is not known"}};
    for (const auto& [arguments, words] : cases)
        expectRefusal(arguments, words);
    // ulimit caps the size of the files written. Ignoring XFSZ turns the signal, which would kill
    // the process, into an ordinary write error, as on a full disk.
    EXPECT_EQ(run("-o in.gmo a.gtm", "trap '' XFSZ; ulimit -f 8;"), 1) << "the disk is full";
    EXPECT_TRUE(read("a.def") + read("a.gtm") + read("locked.gtm") == before);
}

TEST_F(Converter, LogsTellOfARun) {
    BlockFile().write(path("in.gmo"));
    // The later line switches off one zone that the pattern before it switched on. The unknown tag
    // must end up in the error log without stopping the run.
    write("control",
          "<FOO>\n</FOO>\n<DEBUG>\nZone_.* = 1\nZone_new = 0\n</DEBUG>\n<LOGS>\ndebug: debug.log\n</LOGS>\n");
    convert("in.gmo", "-t 0.01 -v -v",
            "GTM_DEBUG_CONTROL=control GTM_SESSION_FILE=session GTM_ERROR_LOG=errors GTM_MEMORY_LOG=memory");
    expectIn(output, "Trying to convert in.gmo [Trov-5 intermediate file] \ninto out.def [Trov-5 Def/Res file].\n");
    // 4 x 4 x 4 cells make the 64 elements.
    expectIn(read("debug.log"), "  NEL   = 64\n");
    EXPECT_EQ(read("debug.log").find("Zone_new"), std::string::npos);
    expectIn(read("errors"), "\"<FOO>\" is an unrecognised tag.");
    expectIn(read("session"),
             "MeshMatching_relativeTolerance\n1.000000e-02\ngtmModel_importMesh\n0\nGTM_INTERMEDIATE\n");
    expectIn(gtm::splitLines(read("memory")).back(), " 0 F ");
}

TEST_F(Converter, SaysWhatItDoesNotUse) {
    BlockFile().write(path("in.gmo"));
    write("in.zaq", "\xef\xbb\xbf" + physicsOf("body", {{"Wall", allSides}})); // as editors on Windows write UTF-8
    // The misspelt keyword is meant: the converter must report it as unused and not pass over it
    // in silence.
    write("simplify.txt", "TOPOLOGY SIMPLIFICATON:\nOption = Simplify 2D Regions\nEND\n");
    convert("in.gmo", "in.zaq -simp simplify.txt", "TROV_FORMAT=text");
    expectIn(output, "not\n\nTOPOLOGY SIMPLIFICATON\n");
    write("simplify.txt", "# later\n");
    convert("in.gmo", "in.zaq -simp simplify.txt");
    // A file with nothing but a comment asks for nothing, so there is nothing to report either.
    EXPECT_EQ(output, "");
    // A decimal comma, a value that is no number and a negative one: each is reported and replaced
    // by 0.001, and the conversion still succeeds.
    for (const std::string tolerance : {"0,01", "nan", "-1"}) {
        convert("in.gmo", "-t " + tolerance);
        expectIn(output, tolerance + "\n\nis no number from 0 on. It is 0.001.");
    }
    // Physics and reordering have no effect when the target is a database. The run succeeds but
    // must say so.
    for (const char* const more : {"in.zaq", "-nr CM"}) {
        ASSERT_EQ(run("-o in.gmo a.gtm " + std::string(more)), 0) << output;
        expectIn(output, "A database holds a mesh only.");
    }
}

} // namespace
