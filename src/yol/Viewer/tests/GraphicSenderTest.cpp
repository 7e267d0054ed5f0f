/*
 * Checks what is written to the viewer for a graphic object by reading it back, and calls the
 * helpers for edges, shared normals and legends directly. The fixture gives one link the same
 * temporary file for writing and reading: send() writes the object, rewinds and takes the command,
 * after which a test reads token by token in the order of sending. The object has to be set up
 * before that. Reading out of order would leave the link in the middle of other data, so the order
 * of tokens is part of what is checked.
 */
#include "yol/Viewer/GraphicSender.h"

#include "ogl/proto/ViewerIFSocket.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/LegendLayout.h"
#include "yol/Viewer/ViewerObjectInfo.h"

#include <unistd.h>

using namespace yol;

namespace {

// The unit cube of six squares.
void makeCube(Geometry& cube) {
    // The bits of the index are the coordinates: vertex 5, binary 101, is (1, 0, 1). Vertices are
    // appended while the faces count from 0, so the geometry must come in empty.
    TripletYOLVector& vertices = cube.getVertices();
    for (int i = 0; i < 8; ++i)
        vertices.push_back(
            Triplet(static_cast<float>(i & 1), static_cast<float>(i >> 1 & 1), static_cast<float>(i >> 2)));
    // Corners run anticlockwise seen from outside: {0, 2, 3, 1} at z = 0 goes along y, then x, and
    // y cross x is -z. The last two faces lie at x = 0 and x = 1, on which the test of the angle's
    // border relies.
    constexpr int faces[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
    ShapeSet* set = cube.addFaceSet("QUAD", ShapeType::Quadrilateral, 6);
    for (size_t f = 0; f < 6; ++f)
        for (int k = 0; k < 4; ++k)
            (*set)[f].setVertex(k, faces[f][k]);
    cube.clearCache();
}

ColourMap blueToRed() {
    ColourMap map;
    map.addColour(0, {0, 0, 1, 1});
    map.addColour(1, {1, 0, 0, 1});
    return map;
}

TEST(SurfaceMesh, FindsEachSideOnce) {
    Geometry cube;
    makeCube(cube);
    const FaceList faces = collectFaces(cube);
    EXPECT_EQ(faces.count, 6);
    // 8 vertices of 3 floats. The cast holds only as long as a Triplet is nothing but its three
    // floats.
    const std::span<const float> xyz(reinterpret_cast<const float*>(cube.getVertices().data()), 24);
    // Six squares have 24 sides, two to an edge, which leaves 12 edges of two vertex numbers each.
    // The faces meet at 90 degrees, so a limit of 80 keeps them all and one of 100 drops them.
    EXPECT_EQ(collectEdges(faces, xyz, 0).size(), 2 * 12u);
    EXPECT_EQ(collectEdges(faces, xyz, 80).size(), 2 * 12u);
    EXPECT_EQ(collectEdges(faces, xyz, 100).size(), 0u);
    // Two triangles in one plane: the diagonal is no edge of the shape, the free sides are.
    const FaceList square{2, {3, 0, 1, 3, 3, 0, 3, 2}};
    // In the list each face is preceded by its number of corners. With a limit of 0 even the flat
    // diagonal 0-3 counts; with 30 only the four free sides remain, which have no second face to
    // form an angle with.
    EXPECT_EQ(collectEdges(square, xyz, 0).size(), 2 * 5u);
    EXPECT_EQ(collectEdges(square, xyz, 30).size(), 2 * 4u);
}

// What the viewer receives of one object.
class GraphicSenderTest : public ::testing::Test {
  protected:
    void SetUp() override {
        char name[] = "/tmp/graphicsender-XXXXXX";
        // mkstemp writes the real name into the array, which therefore must be writable. Once
        // unlinked, the file lives only until its descriptor is closed, so nothing stays behind
        // when a test fails.
        file = ::mkstemp(name);
        ::unlink(name);
        link.SetWriteSocket(file, false);
        makeCube(cube);
        object.setPath("/PLANE:Plane 1");
        object.setGeometry(&cube);
        object.setColourMap(blueToRed());
    }
    void TearDown() override { ::close(file); }

    // Sends the object and leaves the reader before the first token.
    void send() {
        GraphicSender(link, nullptr, object, info).sendData();
        // What the link still holds must reach the file before the position goes back to the
        // start: writing and reading share one descriptor and hence one position.
        link.Flush();
        ::lseek(file, 0, SEEK_SET);
        link.SetReadSocket(file, false);
        // ASSERT returns from send() alone, not from the test that called it. It also needs a
        // function without a result, so sentColours() has to use EXPECT.
        ASSERT_EQ(link.ReadCommand(), ViewerCommand::LOAD_GRAPHIC);
    }
    std::vector<float> sentColours() {
        send();
        // One vector serves all reads. What is returned is the last: a value for each of the
        // cube's 8 vertices.
        std::vector<float> values;
        EXPECT_EQ(link.ReadToken(), ViewerToken::COLOR_MAP);
        EXPECT_TRUE(link.ReadColorMap(values));
        EXPECT_EQ(link.ReadToken(), ViewerToken::VERTICES);
        EXPECT_TRUE(link.ReadVertices(values));
        EXPECT_EQ(link.ReadToken(), ViewerToken::VERTEX_COLORS);
        EXPECT_TRUE(link.ReadCountedValues(8, values));
        return values;
    }
    // Between the names of two attributes that follow each other.
    std::string sentBetween(const std::string& name, const std::string& next) {
        // Bytes of an earlier send would be searched too, so the file is emptied first. Whatever a
        // test wants from it must have been read by then.
        EXPECT_EQ(::ftruncate(file, 0), 0);
        ::lseek(file, 0, SEEK_SET);
        link.SetParametersBracket(true);
        GraphicSender(link, nullptr, object, info).sendAttributes();
        link.SetParametersBracket(false);
        std::string bytes(10000, '\0');
        // pread leaves the file position alone. A failure gives -1, which max turns into an empty
        // string; cast directly it would become a huge size.
        bytes.resize(static_cast<size_t>(std::max<ssize_t>(0, ::pread(file, bytes.data(), bytes.size(), 0))));
        // A missing name is npos, the largest value: without `name` begin < end fails, without
        // `next` the second condition does. Both cases, and a reversed order, give "".
        const size_t begin = bytes.find(name), end = bytes.find(next);
        return begin < end && end != std::string::npos ? bytes.substr(begin, end - begin) : "";
    }

    ViewerIFSocket link;
    int file = -1;
    Geometry cube;
    GraphicObject object;
    ViewerObjectInfo info{"x", "", "", 0, "Cartesian", 0, false};
};

// Positions in the map; what has no place there takes the single colour at 2.
TEST_F(GraphicSenderTest, ValuesBecomePositionsInTheColourMap) {
    ScalarVariable pressure({100, 110, 120, 90, 1e30f, UNDEFINED, NAN, -1}, VarType::Conservative);
    object.setColourMode("Variable");
    object.setColourVariable(&pressure, VarType::Current);
    object.setColourIndex(object.getColourMap().addCustomColour({1, 1, 1, 1}));
    // (110 - 100) / 20 = 0.5. 90 and -1 are clamped to 0 and 1e30 to 1, whereas UNDEFINED and NAN
    // take the index of the custom colour.
    object.setRange(100, 120);
    object.setFacesOn(true);
    EXPECT_EQ(sentColours(), (std::vector<float>{0, .5f, 1, 0, 1, 2, 2, 0}));
}

TEST_F(GraphicSenderTest, WhatHasNoLogarithmLiesBelowTheRange) {
    ScalarVariable turbulence({1, 10, 100, 1000, 0, -5, UNDEFINED, 10}, VarType::Conservative);
    object.setColourMode("Variable");
    object.setColourVariable(&turbulence, VarType::Current);
    object.setColourIndex(3);
    object.setRange(1, 100);
    object.setColourScale("Logarithmic");
    const std::vector<float> colours = sentColours();
    // log 10 / log 100 = 0.5, and 1000 is clamped to 1. 0 and -5 go to the lower end, but
    // UNDEFINED is no value at all and takes colour index 3. Logarithms are rounded, hence the
    // tolerance below.
    const float expected[] = {0, .5f, 1, 1, 0, 0, 3, .5f};
    for (size_t i = 0; i < 8; ++i)
        EXPECT_NEAR(colours[i], expected[i], 1e-6) << i;
}

TEST_F(GraphicSenderTest, ValuesOfAnotherMeshAreRefused) {
    // Three values for eight vertices: values belong to vertices by their place, so these can't be
    // assigned.
    ScalarVariable other({1, 2, 3}, VarType::Conservative);
    object.setColourMode("Variable");
    object.setColourVariable(&other, VarType::Current);
    object.setFacesOn(true);
    EXPECT_THROW(GraphicSender(link, nullptr, object, info).sendData(), data::error);
}

// In turbo coordinates x is the angle: what seems to reach over more than half a turn runs across its border.
TEST_F(GraphicSenderTest, ContoursAreCutAtTheBorderOfTheAngle) {
    // x becomes 0 or 4, and 4 is more than pi, half a turn.
    for (Triplet& vertex : cube.getVertices())
        vertex[0] *= 4;
    // Pairs of vertices: 0-1 runs from x = 0 to 4 and is dropped, while 0-2 stays at 0 and 1-3 at
    // 4.
    for (const int vertex : {0, 1, 0, 2, 1, 3})
        cube.getLines().push_back(vertex);
    info.frame = "3D Turbo";
    object.setRange(0, 10);
    object.setFaceValues(FloatYOLVectorConcrete({0, 1, 2, 3, 4, 5}));
    object.setLineValues(FloatYOLVectorConcrete({6, 7, 8}));
    object.setFacesOn(true);
    object.setLinesOn(true);
    send();
    std::vector<float> values;
    std::vector<int32_t> corners;
    int32_t count = 0;
    ASSERT_EQ(link.ReadToken(), ViewerToken::COLOR_MAP);
    ASSERT_TRUE(link.ReadColorMap(values));
    ASSERT_EQ(link.ReadToken(), ViewerToken::VERTICES);
    ASSERT_TRUE(link.ReadVertices(values));
    ASSERT_EQ(link.ReadToken(), ViewerToken::LINES);
    ASSERT_TRUE(link.ReadLines(corners));
    EXPECT_EQ(corners, (std::vector<int32_t>{0, 2, 1, 3}));
    ASSERT_EQ(link.ReadToken(), ViewerToken::LINE_COLORS);
    ASSERT_TRUE(link.ReadCountedValues(2, values));
    // A value has to go with its line: 6 leaves with 0-1, and 7 and 8 in the range 0 to 10 become
    // 0.7 and 0.8. If only the line went, the others would get their neighbours' colours.
    EXPECT_EQ(values, (std::vector<float>{.7f, .8f}));
    ASSERT_EQ(link.ReadToken(), ViewerToken::FACES);
    ASSERT_TRUE(link.ReadPairList(count, corners));
    ASSERT_EQ(link.ReadToken(), ViewerToken::FACE_COLORS);
    ASSERT_TRUE(link.ReadCountedValues(2, values));
    // The first four faces have corners at both x = 0 and x = 4 and are dropped. The last two keep
    // to one x each and bring their values 4 and 5.
    EXPECT_EQ(values, (std::vector<float>{.4f, .5f}));
}

// Two squares of a gentle roof that lie in two domains.
TEST_F(GraphicSenderTest, PartsOfASurfaceAreShadedAsOne) {
    Geometry sides[2];
    for (int side = 0; side < 2; ++side) {
        const float outside = side == 0 ? -1.f : 1.f;
        // Both squares rise to 0.1 at the common side x = 0. Each slopes by atan 0.1, about 5.7
        // degrees, so they meet at about 11.4.
        for (const auto& [x, y] : {std::pair(0.f, 0.f), {0.f, 1.f}, {outside, 1.f}, {outside, 0.f}})
            sides[side].getVertices().push_back({x, y, x == 0 ? 0.1f : 0.f});
        ShapeSet* set = sides[side].addFaceSet("QUAD", ShapeType::Quadrilateral, 1);
        // The second square is a mirror image of the first, so its corners are taken backwards.
        // Otherwise one normal would point up and the other down.
        for (int corner = 0; corner < 4; ++corner)
            (*set)[0].setVertex(corner, side == 0 ? corner : 3 - corner);
        sides[side].clearCache();
    }
    const JointNormals joints({&sides[0], &sides[1]});
    for (const Geometry& side : sides) {
        const FaceList faces = collectFaces(side);
        const std::span<const float> xyz(reinterpret_cast<const float*>(side.getVertices().data()), 12);
        // 20 is more than 11.4, so the common side is no edge, although in its own domain it has a
        // single face: 3 remain. 5 is less, and all 4 count.
        EXPECT_EQ(collectEdges(faces, xyz, 20, joints.getSides(side)).size(), 2 * 3u);
        EXPECT_EQ(collectEdges(faces, xyz, 5, joints.getSides(side)).size(), 2 * 4u);
    }

    object.setGeometry(&sides[1]);
    object.setJoints(&joints);
    object.setFacesOn(true);
    send();
    std::vector<float> values;
    EXPECT_EQ(link.ReadToken(), ViewerToken::COLOR_MAP);
    EXPECT_TRUE(link.ReadColorMap(values));
    EXPECT_EQ(link.ReadToken(), ViewerToken::VERTICES);
    EXPECT_TRUE(link.ReadVertices(values));
    EXPECT_EQ(link.ReadToken(), ViewerToken::VERTEX_NORMALS);
    EXPECT_TRUE(link.ReadCheckedVectors(4, values));
    // Only vertices 0 and 1 lie on the ridge. The normals (-0.1, 0, 1) and (0.1, 0, 1) cancel in
    // x, which leaves a vertical one; the outer vertices have zeros. Comparing values[2] with
    // itself accepts either sign, and the next line demands length 1.
    EXPECT_EQ(values, (std::vector<float>{0, 0, values[2], 0, 0, values[2], 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(std::abs(values[2]), 1);
}

// Pieces of lines that share a point make one tube; a gap begins another.
TEST_F(GraphicSenderTest, LinesBecomeTubes) {
    for (const int vertex : {0, 1, 1, 3, 4, 5})
        cube.getLines().push_back(vertex);
    SymbolInstancing tubes;
    tubes.setMode(SymbolInstancing::alongLines);
    tubes.setSymbol("Polygon");
    tubes.setSymbolResolution(6);
    tubes.setScaleFactor(0.1f);
    object.setSymbolInstancing(tubes);
    send();
    std::vector<float> map;
    ExtrusionRecord sent;
    ASSERT_EQ(link.ReadToken(), ViewerToken::COLOR_MAP);
    ASSERT_TRUE(link.ReadColorMap(map));
    ASSERT_EQ(link.ReadToken(), ViewerToken::EXTRUDE);
    ASSERT_TRUE(link.Read(sent));
    // 0-1 and 1-3 join to the path 0, 1, 3 of three points; 4-5 touches neither and is a path of
    // two. There is a scale for each of these 5 points. The profile has one point more than the
    // resolution of 6, at two floats each.
    EXPECT_EQ(sent.pathPoints, (std::vector<int32_t>{3, 2}));
    EXPECT_EQ(sent.profile.size(), 2 * 7u);
    EXPECT_EQ(sent.scales, std::vector<float>(5, 0.1f));
}

// A body's edges have a colour of their own; a symbol of lines has nothing but its lines to show the object's with.
TEST_F(GraphicSenderTest, SymbolsOfLinesHaveTheObjectsColour) {
    object.setFacesOn(true);
    object.setTransparency("0.75");
    // `edges` is the colour index expected of the lines: 2 is the object's, 3 the line colour.
    for (const auto& [symbol, edges] : {std::pair("Crosshair", 2.f), {"Line Arrow", 2.f}, {"Cube", 3.f}}) {
        object.setColourIndex(2);
        object.setLineColourIndex(3);
        SymbolInstancing symbols;
        symbols.setSymbol(symbol);
        symbols.setLocations(cube.getVertices());
        object.setSymbolInstancing(symbols);
        // The round before has left attributes in the file and the position behind them. This
        // round would write from there, while send() reads from 0.
        ASSERT_EQ(::ftruncate(file, 0), 0);
        ::lseek(file, 0, SEEK_SET);
        send();
        std::vector<float> map;
        SymbolInstancesRecord sent;
        ASSERT_EQ(link.ReadToken(), ViewerToken::COLOR_MAP);
        ASSERT_TRUE(link.ReadColorMap(map));
        ASSERT_EQ(link.ReadToken(), ViewerToken::OBJECT);
        ASSERT_TRUE(link.Read(sent));
        EXPECT_EQ(sent.values, std::vector<float>(8, 2)) << symbol;
        EXPECT_EQ(sent.lineValues, std::vector<float>(8, edges)) << symbol;
        // Where lines show the object they take its transparency as well; those of the cube don't.
        // The call empties the file, so it comes after the record has been read.
        const std::string transparency = sentBetween("OBJECT_LINE_TRANSPARENCY", "OBJECT_CREASE_ANGLE");
        EXPECT_EQ(transparency.find("0.75") != std::string::npos, edges == 2) << symbol;
    }
}

// Whoever reads a legend back knows variable, plot and units by their place at the end.
TEST(LegendLayout, CoversItsTextsAndEndsWithItsTitle) {
    LegendSpec legend;
    legend.ticks = {{0, "100"}, {.5f, "110"}, {1, "120"}};
    legend.variable = "Pressure";
    legend.plot = "Plane 1";
    legend.units = "[Pa]";
    for (const bool vertical : {true, false}) {
        legend.vertical = vertical;
        const LabelRecord label = layOutLegend(legend, blueToRed());
        ASSERT_EQ(label.strings, (std::vector<std::string>{"100", "110", "120", "Pressure", "Plane 1", "[Pa]"}));
        float width = 0, height = 0;
        // vertexValues has one entry per vertex, vertices two: x and y.
        for (size_t i = 0; i < label.vertexValues.size(); ++i) {
            width = std::max(width, label.vertices[2 * i]);
            height = std::max(height, label.vertices[2 * i + 1]);
        }
        EXPECT_FLOAT_EQ(label.size, std::max(width, height)); // lengths stay as they are
        for (size_t i = 0; i < label.strings.size(); ++i) {
            EXPECT_LE(label.textPositions[2 * i], width) << label.strings[i];
            EXPECT_LE(label.textPositions[2 * i + 1] + legend.textHeight, height) << label.strings[i];
        }
        EXPECT_EQ(label.numFaces, 1); // between two colours
    }
}

TEST(LegendLayout, LabelsLieNeitherOnOneAnotherNorOnTheBar) {
    const struct {
        bool vertical;
        int ticks;
        float textHeight, rotation;
        // Indices of the ticks that keep their text. Flat labels below a bar clash by their width,
        // so more ticks or taller text thin them out; aslant or beside a vertical bar there is
        // room for all 7, until the text is 0.1 high. Every second of 6 ticks would be 0, 2, 4,
        // but the last tick keeps its label and 4 gives way to 5.
        std::vector<int> labelled;
    } cases[] = {
        {false, 5, 0.024f, 0, {0, 1, 2, 3, 4}},
        {false, 7, 0.024f, 0, {0, 2, 4, 6}},
        {false, 6, 0.024f, 0, {0, 2, 5}},
        {false, 5, 0.035f, 0, {0, 2, 4}},
        {false, 7, 0.024f, 45, {0, 1, 2, 3, 4, 5, 6}},
        {true, 7, 0.024f, 0, {0, 1, 2, 3, 4, 5, 6}},
        {true, 7, 0.1f, 0, {0, 2, 4, 6}},
    };
    for (const auto& c : cases) {
        LegendSpec legend;
        legend.vertical = c.vertical;
        legend.textHeight = c.textHeight;
        legend.textRotation = c.rotation;
        // Evenly spaced from 0 to 1, with 5 ticks at 0, 0.25, 0.5 and so on. The division needs at
        // least two ticks.
        for (int i = 0; i < c.ticks; ++i)
            legend.ticks.emplace_back(static_cast<float>(i) / static_cast<float>(c.ticks - 1), "1.000e+02");
        const LabelRecord label = layOutLegend(legend, blueToRed());
        std::vector<int> labelled;
        // A dropped label leaves an empty string in its place, so the index is still that of the
        // tick.
        for (int i = 0; i < c.ticks; ++i)
            if (!label.strings[static_cast<size_t>(i)].empty())
                labelled.push_back(i);
        EXPECT_EQ(labelled, c.labelled) << c.ticks << " ticks, " << c.textHeight << ", " << c.rotation;
        EXPECT_EQ(label.justifications[0], c.vertical ? 0 : c.rotation > 0 ? 2 : 1); // aslant they end at their ticks
    }
}

} // namespace
