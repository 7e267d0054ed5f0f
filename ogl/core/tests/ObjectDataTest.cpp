/*
 * Tests the way from an object's data to what is drawn: loading and saving lists, making symbols,
 * tubes and pulses, building meshes, and keeping attributes and views. Data is sent through a real
 * link into a temporary file and loaded from there, while shapes and meshes are built directly.
 * Expected numbers mostly come from geometry, such as areas, lengths and counts of corners, so a
 * change in how a shape is divided may need new counts although the shape is still right.
 */
#include "ogl/core/FaceList.h"
#include "ogl/core/GeneratedShapes.h"
#include "ogl/core/KeyLines.h"
#include "ogl/core/MeshBuilder.h"
#include "SceneStream.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

// Reads what `write` sends as one object's data.
std::vector<std::string> load(ObjectGeometry& geometry, const std::function<void(ViewerIFSocket&)>& write) {
    // One link writes the file and then reads it, through the same descriptor. So the writing must
    // be flushed and the position set back before Load starts, and DONE tells it where the data
    // ends. Load has to succeed even when it refuses a list; what it refused is found in the
    // complaints.
    std::FILE* file = std::tmpfile();
    ViewerIFSocket link;
    link.SetWriteSocket(fileno(file), false);
    write(link);
    link.WriteToken(ViewerToken::DONE);
    link.Flush();
    lseek(fileno(file), 0, SEEK_SET);
    link.SetReadSocket(fileno(file), false);
    std::vector<std::string> complaints;
    EXPECT_TRUE(geometry.Load(link, [&](const std::string& text) { complaints.push_back(text); }));
    std::fclose(file);
    return complaints;
}

float areaOf(const Shapes& shapes) {
    const auto points = asPoints(std::span(shapes.vertices));
    const FaceList faces(shapes.numFaces, shapes.faces);
    float area = 0;
    for (size_t f = 0; f < faces.size(); ++f) {
        // The cross products of a fan around the first corner are added as vectors before the
        // length is taken. In a flat face with a notch, triangles that turn the other way are thus
        // subtracted. A face with fewer than three corners counts as 0.
        Vec3f sum;
        for (size_t i = 2; i < faces[f].size(); ++i)
            sum = sum + cross(points[static_cast<size_t>(faces[f][i - 1])] - points[static_cast<size_t>(faces[f][0])],
                              points[static_cast<size_t>(faces[f][i])] - points[static_cast<size_t>(faces[f][0])]);
        area += length(sum) / 2;
    }
    return area;
}

} // namespace

TEST(ObjectData, ListsThatDontFitAreRefusedAndTheRestStays) {
    // Four corners, so the numbers 0 to 3 are valid in the lists below.
    const std::vector<float> square{0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0};
    const std::pair<const char*, std::function<void(ViewerIFSocket&)>> cases[] = {
        {"FACES",
         [](ViewerIFSocket& l) {
             l.WriteFaces(1, std::array{3, 0, 1, 4});
         }},
        {"FACES",
         [](ViewerIFSocket& l) {
             l.WriteFaces(1, std::array{3, 0, 1, -1});
         }},
        {"FACES",
         [](ViewerIFSocket& l) {
             // Two faces are announced but the list holds one.
             l.WriteFaces(2, std::array{3, 0, 1, 2});
         }},
        {"FACES",
         [](ViewerIFSocket& l) {
             // The number of corners goes far beyond the end of the list.
             l.WriteFaces(1, std::array{2000000000, 0, 1, 2});
         }},
        {"LINES",
         [](ViewerIFSocket& l) {
             l.WriteLines(std::array{0, 4});
         }},
        {"VERTEX_COLORS",
         [](ViewerIFSocket& l) {
             // Two values for four vertices.
             l.WriteValues(ViewerToken::VERTEX_COLORS, std::array{0.f, 1.f});
         }},
        {"STREAK_LINES",
         [](ViewerIFSocket& l) {
             // The lengths add up to 6, more than the four vertices there are.
             l.WriteStreakLines(1, std::array{3, 3});
         }},
        {"FACE_SETS",
         [](ViewerIFSocket& l) {
             // The last list asks for two faces where the first holds one.
             l.Write(FaceSetsRecord{{3, 0, 1, 2}, {0, 0, 1}, {2}});
         }},
        {"OBJECT_FACES", [](ViewerIFSocket& l) { l.WriteIntParameter(ViewerToken::OBJECT_FACES, 1); }},
    };
    for (const auto& [token, write] : cases) {
        ObjectGeometry geometry;
        // The bad list stands between two good ones. The value after it arrives only if the reader
        // skips exactly the refused part, and one complaint must name the token.
        const auto complaints = load(geometry, [&](ViewerIFSocket& link) {
            link.WriteVertices(square);
            write(link);
            link.WriteSingleValue(ViewerToken::FACE_COLOR, 1);
        });
        ASSERT_EQ(complaints.size(), 1u) << token;
        EXPECT_EQ(complaints[0], std::string("ERROR in LoadData: ") + token + "\n");
        EXPECT_EQ(geometry.vertices, square);
        EXPECT_EQ(geometry.faceValue, 1);
        EXPECT_EQ(geometry.numFaces, 0);
    }
}

TEST(ObjectData, FaceSetsGoWithTheirVertices) {
    ObjectGeometry geometry;
    const auto complaints = load(geometry, [](ViewerIFSocket& link) {
        link.WriteVertices(std::vector<float>(300));
        // The face uses the last three of 100 vertices. The next list brings only three, numbers 0
        // to 2, so the face sets have to go, and without a complaint.
        link.Write(FaceSetsRecord{{3, 97, 98, 99}, {0, 0, 1}, {1}});
        link.WriteVertices(std::vector<float>(9));
    });
    EXPECT_TRUE(complaints.empty());
    EXPECT_FALSE(geometry.faceSets);
}

TEST(ObjectData, SavedDataCanBeLoadedAgain) {
    const auto write = [](ViewerIFSocket& link) {
        link.WriteColorMap(std::array{0.f, 0.f, 0.f, 1.f, 1.f, 1.f, 0.f, 0.f});
        link.WriteVertices(std::array{0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 2.f, 0.f, 0.f, 0.f, 1.f, 0.f});
        link.WriteValues(ViewerToken::VERTEX_COLORS, std::array{0.f, .25f, .5f, 1.f});
        link.WriteValues(ViewerToken::VERTEX_TIMES, std::array{0.f, 1.f, 2.f, 3.f});
        link.WriteLines(std::array{0, 1});
        link.WriteFaces(1, std::array{3, 0, 1, 3});
        LabelRecord label;
        label.vertices = {0, 0, 1, 1};
        label.vertexValues = {0, 1};
        label.textPositions = {0, 0};
        label.justifications = {1};
        label.textSizes = {.1f};
        label.textAngles = {0};
        label.strings = {"Pressure"};
        link.Write(label);
        link.WriteStreakLines(2, std::array{4});
    };
    ObjectGeometry first, second;
    EXPECT_TRUE(load(first, write).empty());
    // The second object loads what the first one saves, so the two are compared after a full round
    // through the file format.
    EXPECT_TRUE(load(second, [&](ViewerIFSocket& link) { EXPECT_TRUE(first.Save(link)); }).empty());
    EXPECT_EQ(second.vertices, first.vertices);
    EXPECT_EQ(second.vertexValues, first.vertexValues);
    EXPECT_EQ(second.faces, first.faces);
    ASSERT_TRUE(second.streakLines && second.label);
    EXPECT_EQ(second.streakLines->times, first.streakLines->times);
    EXPECT_EQ(second.label->strings, first.label->strings);
    // Halfway between blue at 0 and red at 1, which shows that both entries came back.
    EXPECT_EQ(second.colorMap.at(0.5f), (std::array{.5f, 0.f, .5f}));
    EXPECT_FALSE(second.drawn().faces.empty()) << "the ribbon is made again";
}

TEST(GeneratedShapes, SymbolsStandWhereAndHowTheyShould) {
    struct Case {
        int type, vertices, faces, lines;
    };
    // Octahedron, ball, cube, solid arrow, cone, flat arrow, triangle, line arrow, open head, cross, point.
    const Case cases[] = {{1, 6, 8, 12},  {2, 8, 6, 12}, {4, 9, 5, 8},  {19, 14, 2, 14},
                          {20, 6, 2, 6},  {33, 7, 0, 5}, {36, 6, 0, 4}, {50, 30, 44, 63},
                          {51, 13, 8, 9}, {7, 6, 0, 3},  {52, 0, 0, 0}};
    for (const Case& c : cases) {
        SymbolRecord symbol;
        symbol.type = c.type;
        symbol.resolution = 4;
        const Shapes shape = symbolShape(symbol);
        EXPECT_EQ(shape.numVertices(), c.vertices) << c.type;
        EXPECT_EQ(shape.numFaces, c.faces) << c.type;
        EXPECT_EQ(shape.numLineSegs(), c.lines) << c.type;
        EXPECT_TRUE(FaceList(shape.numFaces, shape.faces).isValid(static_cast<size_t>(c.vertices))) << c.type;
    }
    // A ball of diameter 1 has the surface pi. The flat faces stay slightly below it, hence the
    // tolerance.
    EXPECT_NEAR(areaOf(sphereShape(100)), 3.1416, 0.01);

    SymbolInstancesRecord arrows;
    arrows.symbol.type = 33;
    arrows.values = {1, 2, 3};
    arrows.lineValues = {4, 5, 6};
    // The second arrow has the scale 0 and must leave no vertices, so 14 remain from two arrows of
    // seven. The third has a frame of zeros and is still expected.
    arrows.scales = {2, 0, 1};
    arrows.positions = {1, 1, 1, 5, 5, 5, 0, 0, 0};
    arrows.frames = {1, 0, 0, 0, 0, 1, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0};
    const Shapes placed = placeSymbols(arrows);
    EXPECT_EQ(placed.numVertices(), 14) << "the second one is hidden";
    const Vec3f tip = asPoints(std::span(placed.vertices))[0];
    // The first vertex is the tip. It lies at the position 1 1 1 plus the scale 2 along the
    // frame's first vector 1 0 0, which gives 3 1 1.
    EXPECT_NEAR(length(tip - Vec3f{3, 1, 1}), 0, 1e-5);
    EXPECT_EQ(placed.lineValues[5], 6);
}

TEST(GeneratedShapes, FlatArrowsHaveAHeadFromEverySide) {
    for (const int type : {19, 20, 33, 35, 36}) {
        const Shapes arrow = symbolShape({.type = type, .headLength = .3f, .headWidth = .2f});
        // Looks from directions over half a turn and takes how far the arrow extends sideways. A
        // head lying in a single plane would shrink to nothing when seen edge-on. Half the head's
        // width is .1, and .1 * cos(45 degrees) is about .0707, just above the bound.
        for (float angle = 0; angle < 3.2f; angle += .1f) {
            float reach = 0;
            for (const Vec3f p : asPoints(std::span(arrow.vertices)))
                reach = std::max(reach, std::cos(angle) * p.x + std::sin(angle) * p.y);
            EXPECT_GE(reach, .07f) << type << " seen at " << angle;
        }
    }
}

TEST(GeneratedShapes, TubesAndRibbonsHaveTheRightWidth) {
    ExtrusionRecord tube;
    constexpr int sides = 64;
    // The last point repeats the first, which closes the profile. It gives no vertices of its own:
    // 5 path points times 64 sides are expected.
    for (int i = 0; i <= sides; ++i) {
        const float angle = static_cast<float>(i) * 6.2831853f / sides;
        tube.profile.insert(tube.profile.end(), {0.5f * std::cos(angle), 0.5f * std::sin(angle)});
    }
    tube.pathPoints = {3, 2};
    tube.values = {0, 0, 0, 1, 1};
    tube.scales = {2, 2, 2, 1, 1};
    // Zero vectors give no direction, so the sweep has to find one by itself.
    tube.ups.assign(15, 0);
    tube.positions = {0, 0, 0, 0, 0, 5, 0, 0, 10, 9, 0, 0, 9, 1, 0};
    const Shapes shape = sweepProfile(tube);
    EXPECT_EQ(shape.numVertices(), 5 * sides);
    // Paths of three and two points have 2 + 1 = 3 pieces, and each side of a piece is two
    // triangles.
    EXPECT_EQ(shape.numFaces, 3 * 2 * sides);
    // The radius is 0.5 times the scale. The first path has radius 1 and length 10, so 2 * pi *
    // 10; the second has radius 0.5 and length 1, so pi.
    EXPECT_NEAR(areaOf(shape), 6.2832 * 10 + 3.1416, 0.2);

    // An open profile of width 1 gives a ribbon: width 2 over the length 10, and width 1 over the
    // length 1.
    tube.profile = {-.5f, 0, .5f, 0};
    EXPECT_NEAR(areaOf(sweepProfile(tube)), 2 * 10 + 1, 0.01);
}

TEST(GeneratedShapes, PulsesTravelAlongStreakLines) {
    Shapes line;
    StreakLines streaks;
    // The time at each point equals its x, so a length in time can be read as a length along the
    // line.
    for (int i = 0; i <= 10; ++i) {
        line.vertices.insert(line.vertices.end(), {static_cast<float>(i), 0, 0});
        streaks.times.push_back(static_cast<float>(i));
    }
    streaks.lengths = {11};
    const auto lengthOf = [&](const PulseTimes& times) {
        const Shapes pulses = makePulses(line, streaks, times);
        float sum = 0;
        for (size_t i = 0; i < pulses.lineSegs.size(); i += 2)
            sum += length(asPoints(std::span(pulses.vertices))[static_cast<size_t>(pulses.lineSegs[i])] -
                          asPoints(std::span(pulses.vertices))[static_cast<size_t>(pulses.lineSegs[i + 1])]);
        return sum;
    };
    EXPECT_FLOAT_EQ(lengthOf({}), 10);
    // Without an interval and a length the pulse reaches from the start of the line to its front.
    EXPECT_FLOAT_EQ(lengthOf({4.5f, -1, -1}), 4.5f);
    EXPECT_FLOAT_EQ(lengthOf({10, 4, 1}), 3) << "9 to 10, 5 to 6, 1 to 2";
    // Pulses of length 2 start every 1, so they overlap; the overlap must not be counted twice.
    EXPECT_FLOAT_EQ(lengthOf({8, 1, 2}), 8) << "no gap between pulses: one long one";
    EXPECT_FLOAT_EQ(lengthOf({0, 4, 1}), 0);
    // The front is a million intervals of 4 past 10, so the pulses stand exactly as for 10. Going
    // through them one by one from the front would take a million steps.
    EXPECT_FLOAT_EQ(lengthOf({4000010, 4, 1}), 3) << "pulses that left the line cost nothing";

    const SymbolRecord symbol{.type = 2}; // a cube of size 1
    const auto countSymbols = [&](const PulseTimes& times) {
        return placeStreakSymbols(line, streaks, times, symbol, false).vertices.size() /
               symbolShape(symbol).vertices.size();
    };
    // From 10 down to 0 in steps of 0.125 there are 80 gaps and thus 81 symbols.
    EXPECT_EQ(countSymbols({10, 0.125f, 1}), 81u) << "symbols may overlap";
    // An interval far below what a float can resolve next to 10 would put endless symbols in the
    // same place.
    EXPECT_EQ(countSymbols({10, 1e-20f, 1}), 1u) << "but are not heaped on one spot";
}

TEST(Meshes, FacesMeetingAtASharpEdgeKeepTheirOwnNormals) {
    // Two squares that share an edge and enclose an angle.
    Shapes roof;
    // The faces lie in the planes z = 0 and x = 0 and meet at a right angle along the edge from
    // vertex 0 to vertex 1.
    roof.vertices = {0, 0, 0, 0, 1, 0, 1, 0, 0, 1, 1, 0, 0, 0, 1, 0, 1, 1};
    roof.faces = {4, 0, 2, 3, 1, 4, 0, 1, 5, 4};
    roof.numFaces = 2;
    const auto verticesFor = [&](float creaseAngle) {
        return buildFaceMesh(roof, {}, {true, creaseAngle, false})->mesh.positions.size();
    };
    // 90 degrees is sharper than 75, so the two vertices of the edge are doubled: 6 + 2 = 8. With
    // a limit of 100 the faces share them and the normals are smoothed.
    EXPECT_EQ(verticesFor(75), 8u);
    EXPECT_EQ(verticesFor(100), 6u);

    // A normal of zeros counts as none. Vertex 0 now has one and is not split, so only vertex 1 is
    // doubled and 7 remain. Vertex 2 belongs to the face in z = 0 alone, so its normal points
    // along z.
    roof.vertexNormals.resize(18); // the first vertex brings its own
    roof.vertexNormals[1] = 1;
    const auto mesh = buildFaceMesh(roof, {}, {true, 75, false});
    EXPECT_EQ(mesh->mesh.positions.size(), 7u);
    EXPECT_EQ(mesh->mesh.normals[0], (Vec3f{0, 1, 0}));
    EXPECT_EQ(std::abs(mesh->mesh.normals[2].z), 1);
}

// From blue over green to red, and on to a point without a value, which is grey.
TEST(Meshes, LinesShowNoColoursBesideThoseOfTheScale) {
    Shapes line;
    line.vertices = {0, 0, 0, 1, 0, 0, 2, 0, 0};
    line.lineSegs = {0, 1, 1, 2};
    line.vertexValues = {0, 1, 3};
    ColorMap colours;
    colours.SetEntries(std::array{0.f, 0.f, 0.f, 1.f, .5f, 0.f, 1.f, 0.f, 1.f, 1.f, 0.f, 0.f, 3.f, .5f, .5f, .5f});
    // Blending just the end colours of the first segment would go from blue to red through purple.
    // The line has to be cut where the scale has green, at 0.5.
    const auto made = buildLineMesh(line, {&colours}, true);
    const LineMesh& mesh = made->mesh;
    float length = 0;
    for (size_t i = 0; i < mesh.segments.size(); i += 2) {
        const uint32_t from = mesh.segments[i], to = mesh.segments[i + 1];
        const float middle = (mesh.positions[from].x + mesh.positions[to].x) / 2;
        // Up to x = 1 the value equals x, so the scale can be asked with the position. Beyond it
        // the whole piece must be grey and not fade from red.
        const Rgba wanted = middle > 1 ? Rgba{128, 128, 128} : ColourSource{&colours}.at(middle);
        EXPECT_NEAR((mesh.colours[from].r + mesh.colours[to].r) / 2, wanted.r, 10) << middle;
        EXPECT_NEAR((mesh.colours[from].g + mesh.colours[to].g) / 2, wanted.g, 10) << middle;
        length += mesh.positions[to].x - mesh.positions[from].x;
    }
    // The pieces together cover the line once, without gaps or overlaps.
    EXPECT_FLOAT_EQ(length, 2);
}

TEST(Meshes, ASimplifiedCopyKeepsShapeAndColours) {
    ObjectGeometry ball;
    static_cast<Shapes&>(ball) = sphereShape(256);
    // One half gets values from 0 to 0.5 and the other the value 3, so neighbouring vertices
    // differ strongly at the border.
    for (const Vec3f p : asPoints(ball.vertices))
        ball.vertexValues.push_back(p.x > 0 ? p.x : 3);
    ball.FinishLoad();
    ASSERT_TRUE(ball.StartSimplifying(0.5f)); // 40 cells along each side
    // The simplified copy is made while this thread goes on, so the test waits before asking for
    // it.
    while (ball.IsSimplifying())
        std::this_thread::yield();
    ColorMap colours; // blue, and a single red
    colours.SetEntries(std::array{0.f, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 1.f, 3.f, 1.f, 0.f, 0.f});
    const FaceMesh* mesh = ball.simplifiedMesh({&colours}, {});
    ASSERT_NE(mesh, nullptr);
    EXPECT_LT(mesh->triangles.size() / 3, 20000u);
    EXPECT_GT(mesh->triangles.size() / 3, 1000u);
    // Points averaged over a cell that is too large would sink below the surface; the radius is
    // 0.5.
    for (const Vec3f p : mesh->positions)
        EXPECT_NEAR(length(p), 0.5, 0.01);
    ASSERT_FALSE(mesh->colours.empty());
    for (const Rgba colour : mesh->colours)
        EXPECT_EQ(colour.r % 255, 0) << "the two don't mix";
}

TEST(Meshes, ConcavePolygonsAreCutCorrectly) {
    Shapes arrow = symbolShape({19, 1, 0, .4f, .6f, 4});
    arrow.numFaces = 1; // of its two
    // The first face takes eight entries, its count and seven corners. Cutting it gives 7 - 2 = 5
    // triangles, or 15 indices.
    arrow.faces.resize(8);
    const auto mesh = buildFaceMesh(arrow, {}, {});
    ASSERT_EQ(mesh->triangles.size(), 15u);
    float area = 0;
    const auto points = mesh->mesh.positions;
    for (size_t i = 0; i < 15; i += 3)
        area += cross(points[mesh->triangles[i + 1]] - points[mesh->triangles[i]],
                      points[mesh->triangles[i + 2]] - points[mesh->triangles[i]])
                    .y /
                2;
    // The polygon has y as its normal, so that component of the cross products holds the area. A
    // head of .4 by .6 gives .12 and the shaft of .6 by .2 another .12.
    EXPECT_NEAR(std::abs(area), .4f * .6f / 2 + .6f * .2f, 1e-5) << "head and shaft, no part twice";
}

TEST(Attributes, ValuesAreFittedIntoTheirRanges) {
    jeqViewer viewer;
    viewer.CreateObject("thing");
    jeqGraphicObj& object = *viewer.GetObjectByName("thing");
    using namespace objectAttribute;
    // A value outside its range is accepted and changed, so the setter still returns true. Angles
    // outside go to 0 and not to the nearest limit: 360 becomes 0 while 359 stays. Widths lose
    // their fraction, 3.7 to 3, and NAN turns into 0.
    const std::tuple<unsigned, float, float> cases[] = {
        {creaseAngle, 360, 0}, {creaseAngle, -1, 0}, {creaseAngle, 359, 359}, {transparencyLevel, 1.5f, 1},
        {pointSize, 0.5f, 1},  {lineWidth, 3.7f, 3}, {lineWidth, 0, 1},       {numInstances, 1e9f, 3600},
        {drawMode, NAN, 0}};
    for (const auto& [id, given, expected] : cases) {
        EXPECT_TRUE(object.SetFloatAttribute(id, given));
        EXPECT_EQ(object.GetFloatAttribute(id), expected) << id;
    }
    EXPECT_FALSE(object.SetIntAttribute(999, 1));
    EXPECT_TRUE(object.SetIntAttribute(visibility2, 0));
    EXPECT_FALSE(object.IsShown());
    // A null pointer takes the colour away, which is kept as -1 in its first component.
    EXPECT_TRUE(object.SetArrayAttribute(faceColour, nullptr));
    EXPECT_EQ(object.attributes().faceColour[0], -1);
}

TEST(Attributes, KeyLinesBringEveryAttributeBack) {
    jeqViewer viewer;
    viewer.CreateObject("first");
    viewer.CreateObject("second");
    jeqGraphicObj &first = *viewer.GetObjectByName("first"), &second = *viewer.GetObjectByName("second");
    for (const auto& [key, value] : {std::pair{"faces", "On"},
                                     {"lighting", "On"},
                                     {"faceColour", "0.1 0.2 0.3"},
                                     {"creaseAngle", "30.5"},
                                     {"lineWidth", "4"},
                                     {"mirrorPlanePt2", "1 2 3"},
                                     {"offsetRotAxis", "1 2 3 4 5 6"},
                                     {"polygonMode", "1"},
                                     {"pulseFrontTime", "2.5"}})
        EXPECT_TRUE(first.ParseKeyValue(key, value)) << key;
    std::FILE* file = std::tmpfile();
    // The lines go straight to the descriptor, past the FILE, so no fflush is needed, only the way
    // back to the start.
    first.WriteKeyLines(fileno(file), false);
    lseek(fileno(file), 0, SEEK_SET);
    for (std::string line; ReadTextLine(fileno(file), line);) {
        const KeyLine parsed = ParseKeyLine(line);
        EXPECT_TRUE(second.ParseKeyValue(parsed.key, parsed.value)) << line;
    }
    std::fclose(file);
    EXPECT_EQ(second.GetEditorLines().size(), 51u + 0);
    for (size_t i = 1; i < first.GetEditorLines().size(); ++i)
        EXPECT_EQ(second.GetEditorLines()[i], first.GetEditorLines()[i]);
    // This point needs three numbers, so a list of two is refused.
    EXPECT_FALSE(first.ParseKeyValue("cuttingPlanePt2", "1 2"));
    EXPECT_FALSE(first.ParseKeyValue("unheard of", "1"));
}

TEST(KeyLines, AreReadAsTheyWereMeant) {
    // Blanks, a carriage return and a closing semicolon are cut off. The key ends at the first
    // equals sign, so it may contain blanks and the value may contain further equals signs. An
    // empty line is plain, not an error.
    const std::tuple<const char*, KeyLine::Kind, const char*, const char*> cases[] = {
        {"\tpan = 1 2 3\r", KeyLine::plain, "pan", "1 2 3"},
        {"++ VIEWPORT", KeyLine::opens, "VIEWPORT", ""},
        {"-- VIEWPORT", KeyLine::closes, "VIEWPORT", ""},
        {"  rotation quaternion=0 0 0 1 ; ", KeyLine::plain, "rotation quaternion", "0 0 0 1"},
        {"", KeyLine::plain, "", ""},
        {"name = a = b", KeyLine::plain, "name", "a = b"},
    };
    for (const auto& [text, kind, key, value] : cases) {
        const KeyLine line = ParseKeyLine(text);
        EXPECT_EQ(line.kind, kind) << text;
        EXPECT_EQ(line.key, key);
        EXPECT_EQ(line.value, value);
    }
    std::array<float, 2> two{7, 7};
    // As many numbers are read as the array holds, and the text behind them is ignored.
    EXPECT_TRUE(parseFloats(" +1.5 -2e3 rest", two));
    EXPECT_EQ(two, (std::array{1.5f, -2000.f}));
    EXPECT_FALSE(parseFloats("1 x", two));
    // The 1 was readable, but a failed call leaves the array with its earlier 1.5.
    EXPECT_EQ(two[0], 1.5f);
}

TEST(Views, ZoomStaysWithinItsLimitsAndUndoLeadsBack) {
    Transform view;
    const Vec3f up = [&] {
        MatrixStack matrices;
        view.Apply(matrices);
        return matrices.GetMatrix(MatrixStack::modelView).transformPoint({0, 0, 1});
    }();
    EXPECT_NEAR(length(up - Vec3f{0, 1, 0}), 0, 1e-6) << "z points up";
    // The factor would lead far beyond the upper limit, so the scale stops at 50000. The next one
    // would make 0.00005 of that and stops at 0.05.
    view.ModifyValues(Transform::zoomTowards, 0, 0, 0, 1e6f, true, true);
    EXPECT_EQ(view.scale, 50000);
    view.ModifyValues(Transform::zoomAbout, 0.3f, 0.2f, 0, 1e-9f, true, true);
    EXPECT_FLOAT_EQ(view.scale, 0.05f);
    EXPECT_FALSE(view.ModifyValues(99, 0, 0, 0, 0, true, true));

    jeqViewer viewer;
    Viewport& viewport = *viewer.currentViewport();
    // Each round remembers the view before it changes the scale, so round 60 remembers 59. Three
    // steps back from 60 therefore lead to 57.
    for (int i = 1; i <= 60; ++i) {
        viewport.ModifyTransform(Transform::rememberView, 0, 0, 0, 0);
        viewport.ModifyTransform(Transform::setScale, 0, 0, 0, static_cast<float>(i));
    }
    for (int i = 0; i < 3; ++i)
        viewport.ModifyTransform(Transform::undoView, 0, 0, 0, 0);
    EXPECT_EQ(viewport.view().scale, 57);
    viewport.ModifyTransform(Transform::redoView, 0, 0, 0, 0);
    EXPECT_EQ(viewport.view().scale, 58);
    // More steps than there are views must do nothing at the end. Of the 60 remembered views the
    // last fifty remain, with the scales 10 to 59, and redo leads up to 60 again.
    for (int i = 0; i < 100; ++i)
        viewport.ModifyTransform(Transform::undoView, 0, 0, 0, 0);
    EXPECT_EQ(viewport.view().scale, 10) << "fifty views are kept";
    for (int i = 0; i < 100; ++i)
        viewport.ModifyTransform(Transform::redoView, 0, 0, 0, 0);
    EXPECT_EQ(viewport.view().scale, 60);
}
