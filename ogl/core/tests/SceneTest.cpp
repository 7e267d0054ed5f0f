/*
 * Checks what a viewer shows, picks and measures, without a window. Most tests record objects into
 * a SceneStream, replay it into a viewer, draw with drawScene and compare pixels; others ask the
 * viewer for hits, areas or viewport rectangles. colourAt links the two worlds: it projects a
 * model point with the viewport's own view to find the pixel to look at. Pixels of a picture count
 * from the top, window coordinates from the bottom. The Qt application that texts need is set up
 * once for all tests.
 */
#include "ogl/core/Overlays.h"
#include "SceneStream.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <QBuffer>
#include <QGuiApplication>
#include <QPainter>
#include <QTemporaryDir>

namespace {

// Texts need Qt's fonts, which need an application; it shows nothing.
class Application : public ::testing::Environment {
  public:
    // The platform has to be in the environment before the application is constructed, because Qt
    // chooses its platform plugin then. The 1 replaces a value that is already set.
    void SetUp() override {
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        application_ = std::make_unique<QGuiApplication>(count_, names_);
    }
    // Ends the application while the program still runs normally, not during the destruction of
    // static objects.
    void TearDown() override { application_.reset(); }

  private:
    // QGuiApplication keeps referring to the argument count and the arguments for as long as it
    // lives. They are therefore members, declared before the application so that they are
    // destroyed after it. The array is writable because argv isn't const, and it ends with a null
    // pointer like a real one.
    char name_[16] = "tests";
    char* names_[2] = {name_, nullptr};
    int count_ = 1;
    std::unique_ptr<QGuiApplication> application_;
};
// Runs before main, and GoogleTest takes ownership of the object, so nobody deletes it here.
[[maybe_unused]] auto* const application = ::testing::AddGlobalTestEnvironment(new Application);

// Both the object's name and the one by which it is added to the viewport; the two have to agree.
const std::string plane = "/DATA READER/CASE:Case A/DOMAIN:Fluid:/PLANE:Plane 1:Cartesian:0";

// A square of two triangles, coloured from blue at the left over green to red at the right, with white mesh lines.
void sendSquare(ViewerIFSocket& link) {
    // Updates are held back until the object is complete and in its viewport. Centring comes after
    // that, when there is something to centre on.
    link.SendCommand(ViewerCommand::DONT_UPDATE, 1);
    link.SendCommand(ViewerCommand::NEW_GRAPHIC, plane);
    link.LoadGraphicBracket(true);
    // Groups of four: a value, then red, green and blue. The scale runs from 0 to 1; 2 and 3 lie
    // outside it and serve as fixed colours.
    link.WriteColorMap(
        std::array{0.f, 0.f, 0.f, 1.f, .5f, 0.f, 1.f, 0.f, 1.f, 1.f, 0.f, 0.f, 2.f, 1.f, 1.f, 1.f, 3.f, .5f, .5f, .5f});
    // With the values below, the value at any point of the square is (x + y) / 2, which gives the
    // expected colours in the tests.
    link.WriteVertices(std::array{0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 1.f, 0.f});
    link.WriteValues(ViewerToken::VERTEX_COLORS, std::array{0.f, .5f, 1.f, .5f});
    // Each face starts with its number of corners, while lines are plain pairs of points. The pair
    // 2, 0 is the diagonal that both triangles share.
    link.WriteFaces(2, std::array{3, 0, 1, 2, 3, 0, 2, 3});
    link.WriteLines(std::array{0, 1, 1, 2, 2, 0, 2, 3, 3, 0});
    link.WriteSingleValue(ViewerToken::LINE_COLOR, 2);
    link.LoadGraphicBracket(false);
    link.SetParametersBracket(true);
    link.WriteIntParameter(ViewerToken::OBJECT_FACES, 1);
    link.WriteIntParameter(ViewerToken::OBJECT_LIGHTING, 0);
    link.WriteIntParameter(ViewerToken::VIEWER_LAYOUT, 1);
    link.WriteIntParameter(ViewerToken::VIEWER_PORT, 1);
    link.WriteTextParameter(ViewerToken::VIEWPORT_ADD_OBJECT, plane);
    link.SetParametersBracket(false);
    link.SendCommand(ViewerCommand::DONT_UPDATE, 0);
    link.SendCommand(ViewerCommand::CENTER_VIEW);
}

// The colour where a model point is seen, or some pixels to the right and above.
QColor colourAt(jeqViewer& viewer, const QImage& picture, Vec3f point, int beside = 0) {
    // The size has to be known before the view is set up, as the viewport is laid out in it. It is
    // that of the picture, which may differ from the window's.
    Graphics g;
    g.SetSize(picture.width(), picture.height());
    viewer.currentViewport()->SetupView(g);
    Vec3f window;
    g.Project(point, window);
    // Rows count from the top: window y = 100 in a picture of 400 is row 299. A point outside the
    // picture gives an invalid colour.
    return picture.pixelColor(static_cast<int>(window.x) + beside,
                              picture.height() - 1 - static_cast<int>(window.y) - beside);
}

// The tolerance holds for each channel on its own and allows for rounding when colours are mixed.
void expectNear(QColor colour, int r, int g, int b, int tolerance = 3) {
    EXPECT_NEAR(colour.red(), r, tolerance);
    EXPECT_NEAR(colour.green(), g, tolerance);
    EXPECT_NEAR(colour.blue(), b, tolerance);
}

} // namespace

TEST(Scene, AReplayedStreamShowsTheSquaresColours) {
    jeqViewer viewer;
    viewer.SetWindowSize(800, 600);
    SceneStream stream;
    sendSquare(stream.link());
    stream.replayInto(viewer);
    const QImage picture = drawScene(viewer, 800, 600);
    ASSERT_EQ(picture.size(), QSize(800, 600));
    expectNear(picture.pixelColor(0, 0), 0, 0, 0);
    // The value here is 0.015, which is 0.03 of the way from blue to green: 0.03 * 255 = 8 green,
    // and 247 blue are left.
    expectNear(colourAt(viewer, picture, {0.02f, 0.01f, 0}), 0, 8, 247, 5);
    expectNear(colourAt(viewer, picture, {0.75f, 0.25f, 0}), 0, 255, 0, 5);
    expectNear(colourAt(viewer, picture, {0.25f, 0.75f, 0}), 0, 255, 0, 5);
    // The line is smoothed at its edges, so its pixel may have taken some of the green beneath.
    expectNear(colourAt(viewer, picture, {0.5f, 0.5f, 0}), 255, 255, 255, 60); // the diagonal's line
}

// Two corners have no value and are grey: what lies between them and the others mixes with no colour of the scale.
TEST(Scene, AFaceWithoutAValueAtACornerHasNone) {
    // The result must not depend on whether faces are drawn smooth.
    for (const int smooth : {0, 1}) {
        jeqViewer viewer;
        viewer.SetWindowSize(400, 400);
        SceneStream stream;
        ObjectStream squares(stream, "squares"); // the second one has values everywhere
        squares->WriteVertices(
            std::array{0.f, 0.f, 0.f, 4.f, 0.f, 0.f, 4.f, 4.f, 0.f, 0.f, 4.f, 0.f, 4.f, -4.f, 0.f, 0.f, -4.f, 0.f});
        squares->WriteFaces(2, std::array{4, 0, 1, 2, 3, 4, 5, 4, 1, 0});
        // Points 2 and 3, the upper corners of the first square, have the grey 3. The second
        // square uses points 5, 4, 1 and 0, which all have 0.
        squares->WriteValues(ViewerToken::VERTEX_COLORS, std::array{0.f, 0.f, 3.f, 3.f, 0.f, 0.f});
        squares.show({}, {{ViewerToken::OBJECT_FACE_SMOOTH, smooth}});
        lookFromFront(stream);
        stream.replayInto(viewer);
        const QImage picture = drawScene(viewer, 400, 400);
        // Close to the edge with values, where plain interpolation would give 3 * 0.3 / 4 = 0.225,
        // a bluish colour of the scale. The whole face has to be grey instead.
        expectNear(colourAt(viewer, picture, {1, 0.3f, 0}), 128, 128, 128);
        expectNear(colourAt(viewer, picture, {1, -0.3f, 0}), 0, 0, 255);
    }
}

TEST(Scene, NearThingsHideFarOnesAndTransparentOnesMixInOrder) {
    jeqViewer viewer;
    viewer.SetWindowSize(400, 400);
    SceneStream stream;
    ObjectStream(stream, "far").rectangle(0, 0, 4, 4, 0, 1).show();  // red
    ObjectStream(stream, "near").rectangle(0, 0, 1, 4, 1, 0).show(); // blue
    // The nearer glass at z = 3 is sent before the one at z = 2, so mixing in the order of sending
    // would give the wrong colour where they overlap.
    ObjectStream(stream, "glass 2")
        .rectangle(1, 0, 4, 2, 3, 0.5f)
        .show({{ViewerToken::OBJECT_FACE_TRANSPARENCY, "0.5"}}); // green
    ObjectStream(stream, "glass 1")
        .rectangle(2, 0, 4, 4, 2, 2)
        .show({{ViewerToken::OBJECT_FACE_TRANSPARENCY, "0.5"}}); // white
    lookFromFront(stream);
    stream.replayInto(viewer);
    const QImage picture = drawScene(viewer, 400, 400);
    expectNear(colourAt(viewer, picture, {0.5f, 3, 0}), 0, 0, 255);
    expectNear(colourAt(viewer, picture, {1.5f, 3, 0}), 255, 0, 0);
    expectNear(colourAt(viewer, picture, {1.5f, 1, 0}), 128, 128, 0);
    expectNear(colourAt(viewer, picture, {3, 3, 0}), 255, 128, 128);
    // Red under half white is 255, 128, 128, and half green over that is 128, 192, 64. The other
    // order would give about 192, 192, 128.
    expectNear(colourAt(viewer, picture, {3, 1, 0}), 128, 192, 64);
}

TEST(Scene, ATransparentSurfaceShowsNoTraceOfItsTriangles) {
    jeqViewer viewer;
    viewer.SetWindowSize(300, 300);
    SceneStream stream;
    ObjectStream fan(stream, "fan");
    // The hub of the fan lies off the centre, so its triangles differ in shape and their edges run
    // in many directions.
    std::vector<float> points{0.37f, 0.41f, 0};
    std::vector<int32_t> faces;
    constexpr int n = 48;
    for (int i = 0; i < n; ++i) {
        const float angle = static_cast<float>(i) * 6.2831853f / n;
        points.insert(points.end(), {std::cos(angle), std::sin(angle), 0});
        // The remainder closes the ring: the last triangle has the corners 0, 48 and 1.
        faces.insert(faces.end(), {3, 0, 1 + i, 1 + (i + 1) % n});
    }
    fan->WriteVertices(points);
    fan->WriteFaces(n, faces);
    fan->WriteSingleValue(ViewerToken::FACE_COLOR, 2);
    fan.show({{ViewerToken::OBJECT_FACE_TRANSPARENCY, "0.5"}});
    lookFromFront(stream);
    stream.replayInto(viewer);
    const QImage picture = drawScene(viewer, 300, 300);
    // Half white over black is 128. A pixel painted by both triangles at a shared edge would be
    // about 192, and one painted by neither would be 0. The tested square stays inside the fan, as
    // its corners are only 0.85 from the centre.
    for (float y = -0.6f; y < 0.6f; y += 0.01f)
        for (float x = -0.6f; x < 0.6f; x += 0.01f)
            ASSERT_EQ(colourAt(viewer, picture, {x, y, 0}), QColor(128, 128, 128)) << x << " " << y;
}

TEST(Scene, ManyThinLayersAddUp) {
    constexpr int layers = 60;
    std::vector<float> vertices;
    std::vector<int32_t> faces;
    for (int i = 0; i < layers; ++i) {
        // Layers go from the back to the front, from z = 0 to 59/60, so that no two lie in one
        // plane.
        const float z = static_cast<float>(i) / layers;
        vertices.insert(vertices.end(), {-1, -1, z, 1, -1, z, 1, 1, z, -1, 1, z});
        faces.insert(faces.end(), {4, 4 * i, 4 * i + 1, 4 * i + 2, 4 * i + 3});
    }
    jeqViewer viewer;
    viewer.SetWindowSize(100, 100);
    SceneStream stream;
    ObjectStream cloud(stream, "cloud");
    cloud->WriteVertices(vertices);
    cloud->WriteFaces(layers, faces);
    cloud->WriteSingleValue(ViewerToken::FACE_COLOR, 3); // grey, 128
    // Each layer covers only 1 % of what is behind it. The background is 0.4 in each channel,
    // which is 102.
    cloud.show({{ViewerToken::OBJECT_FACE_TRANSPARENCY, "0.99"},
                {ViewerToken::VIEWER_BACKGROUND_COLOR, "0 0.4 0.4 0.4 0.4 0.4 0.4"}},
               {{ViewerToken::OBJECT_LIGHTING, 0}});
    lookFromFront(stream);
    stream.replayInto(viewer);
    const int seen = drawScene(viewer, 100, 100).pixelColor(50, 50).red();
    // What is left of the background after 60 layers is 0.99^60 = 0.547, so the result is 127.5 -
    // 0.547 * 25.5 = 113.5. Rounding to whole steps after each layer would stay at 102, since the
    // first one adds just 0.26.
    EXPECT_GT(seen, 110) << "each changes the colour by a third of a step";
    EXPECT_LT(seen, 120);
}

TEST(Scene, MeshLinesAreSeenWholeOnATiltedSurface) {
    jeqViewer viewer;
    viewer.SetWindowSize(600, 600);
    SceneStream stream;
    ObjectStream slope(stream, "slope");
    // Rises by 60 degrees towards the eye; the line runs across it.
    slope->WriteVertices(std::array{0.f, 0.f, 0.f,   1.f, 0.f, 0.f,   1.f, 1.f, -1.7f, 0.f, 1.f, -1.7f,
                                    0.f, .5f, -.85f, 1.f, .5f, -.85f, .5f, 0.f, 0.f,   .5f, 1.f, -1.7f});
    slope->WriteFaces(1, std::array{4, 0, 1, 2, 3});
    slope->WriteSingleValue(ViewerToken::FACE_COLOR, 0);
    // Points 4 to 7 lie exactly in the surface, so the lines have the same depth as the face and
    // could lose pixels to it.
    slope->WriteLines(std::array{4, 5, 6, 7});
    slope->WriteSingleValue(ViewerToken::LINE_COLOR, 2);
    slope.show({{ViewerToken::OBJECT_LINE_WIDTH, "3"}});
    lookFromFront(stream);
    stream.replayInto(viewer);
    for (const int scale : {1, 4}) { // on the screen, and on paper, where the lines have as many more pixels
        // Widens the lines along with the picture: 3 pixels become 12 at a scale of 4. drawScene
        // copies these settings, so they have to be set before.
        viewer.graphics().settings.pixelScale = static_cast<float>(scale);
        const QImage picture = drawScene(viewer, 600 * scale, 600 * scale);
        for (float t = 0.03f; t < 0.97f; t += 0.01f)
            for (const int beside : {0, 1 - scale, scale - 1}) {
                // The face is blue and has no red, so the red channel alone tells whether the line
                // is there. At a scale of 4 the places 3 pixels beside the middle are tested too,
                // which lie within the 12 pixels of the line; at a scale of 1 all three are the
                // middle itself. The ends are left out by the range of t.
                EXPECT_GT(colourAt(viewer, picture, {t, 0.5f, -.85f}, beside).red(), 200) << t << " " << scale;
                EXPECT_GT(colourAt(viewer, picture, {0.5f, t, -1.7f * t}, beside).red(), 200) << t << " " << scale;
            }
    }
}

TEST(Scene, LightFallsFromTheGivenSideOnBothFacesOfASurface) {
    for (const bool turned : {false, true}) {
        jeqViewer viewer;
        viewer.SetWindowSize(200, 200);
        SceneStream stream;
        ObjectStream plate(stream, "plate");
        plate->WriteVertices(std::array{0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 1.f, 0.f});
        // The reversed corners turn the face's normal away from the eye. Both ways have to look
        // equally bright.
        plate->WriteFaces(1, turned ? std::array{4, 3, 2, 1, 0} : std::array{4, 0, 1, 2, 3});
        plate->WriteSingleValue(ViewerToken::FACE_COLOR, 3);
        plate.show({{ViewerToken::VIEWPORT_LIGHT, "90 150"}},
                   {{ViewerToken::OBJECT_LIGHTING, 1}, {ViewerToken::OBJECT_LIGHTING_SPECULAR, 0}});
        lookFromFront(stream);
        stream.replayInto(viewer);
        // The light stands 60 degrees above the line of sight: 0.45 + 0.3 + 0.45 cos 60.
        const int expected = static_cast<int>(127.5 * 0.975);
        expectNear(colourAt(viewer, drawScene(viewer, 200, 200), {0.5f, 0.5f, 0}), expected, expected, expected, 2);
    }
}

TEST(Scene, CopiesMirrorImagesAndCutsArePlacedAsAsked) {
    // The lists of a case stay valid because the array below is an aggregate initialised with
    // braces, which extends their lifetime to that of the array. A constructor for Case, or copies
    // that outlive the array, would leave them dangling.
    struct Case {
        std::initializer_list<std::pair<ViewerToken, std::string>> texts;
        std::initializer_list<std::pair<ViewerToken, int>> numbers;
        // Places in the plane of the plate that have to be red, and places that must not be. For
        // example, the middle 1.5, 0.5 turned by 90 degrees is -0.5, 1.5. The mirror plane is
        // given by three points and is x = 0, so the image lies at -1.5. Halving the width leaves
        // 1.25 to 1.75, since the plate shrinks about its own middle and not about the origin.
        std::vector<std::array<float, 2>> shown, empty;
    };
    // The object covers 1..2 by 0..1.
    const Case cases[] = {
        {{}, {}, {{1.5f, .5f}}, {{2.5f, .5f}, {-1.5f, .5f}}},
        {{{ViewerToken::OBJECT_INSTANCE_ANGLE, "90"}},
         {{ViewerToken::OBJECT_INSTANCES, 4}},
         {{1.5f, .5f}, {-.5f, 1.5f}, {-1.5f, -.5f}, {.5f, -1.5f}},
         {{.5f, .5f}}},
        {{{ViewerToken::OBJECT_MIRROR_PLANE, "0 0 0 0 1 0 0 0 1"}}, {}, {{1.5f, .5f}, {-1.5f, .5f}}, {{0, .5f}}},
        {{{ViewerToken::OBJECT_MIRROR_PLANE, "0 0 0 0 1 0 0 0 1"}},
         {{ViewerToken::OBJECT_VISIBILITY_MIRROR_BASE, 0}},
         {{-1.5f, .5f}},
         {{1.5f, .5f}}},
        {{{ViewerToken::OBJECT_TRANSLATION, "-2 0 0"}}, {}, {{-.5f, .5f}}, {{1.5f, .5f}}},
        {{{ViewerToken::OBJECT_TRANSLATION, "-2 0 0"}},
         {{ViewerToken::OBJECT_VISIBILITY_TRANSFORM_BASE, 1}},
         {{-.5f, .5f}, {1.5f, .5f}},
         {{.5f, .5f}}},
        {{{ViewerToken::OBJECT_SCALE, "0.5 1 1"}}, {}, {{1.5f, .5f}}, {{1.1f, .5f}, {1.9f, .5f}}},
        // u x v points to -x, the side that stays.
        {{{ViewerToken::OBJECT_CLIP_PLANE, "1.5 0 0 1.5 0 1 1.5 1 0"}}, {}, {{1.2f, .5f}}, {{1.8f, .5f}}},
        {{{ViewerToken::VIEWPORT_CLIP_PLANE, "1.5 0 0 1.5 1 0 1.5 0 1"}}, {}, {{1.8f, .5f}}, {{1.2f, .5f}}},
        {{}, {{ViewerToken::OBJECT_CULLING_MODE, 1}}, {{1.5f, .5f}}, {}},
        {{}, {{ViewerToken::OBJECT_CULLING_MODE, 2}}, {}, {{1.5f, .5f}}},
    };
    // Each case has a viewer and a stream of its own, so no attribute passes from one to the next.
    for (size_t i = 0; i < std::size(cases); ++i) {
        jeqViewer viewer;
        viewer.SetWindowSize(300, 300);
        SceneStream stream;
        ObjectStream(stream, "frame").rectangle(-3, -3, 3, 3, -1, 0).show(); // keeps the view the same
        ObjectStream(stream, "plate").rectangle(1, 0, 2, 1, 0, 1).show(cases[i].texts, cases[i].numbers);
        lookFromFront(stream);
        stream.replayInto(viewer);
        const QImage picture = drawScene(viewer, 300, 300);
        for (const auto& [x, y] : cases[i].shown)
            EXPECT_EQ(colourAt(viewer, picture, {x, y, 0}), QColor(255, 0, 0))
                << "case " << i << " at " << x << " " << y;
        // Anything but pure red will do; mostly it is the blue of the frame behind.
        for (const auto& [x, y] : cases[i].empty)
            EXPECT_NE(colourAt(viewer, picture, {x, y, 0}), QColor(255, 0, 0))
                << "case " << i << " at " << x << " " << y;
    }
}

namespace {

// Two copies of a number in the scene, and a flat text with a word of its own colour.
QImage drawTexts(float colour, const std::string& wordColour, bool whiteToBlack) {
    // One record serves for both texts: it is sent as the number first, then changed and sent as
    // the title. Its lists run in parallel, with one entry per text.
    TextsRecord texts{.family = 1,
                      .colourValue = colour,
                      .kind = 1,
                      .positions = {-1, 0, 0},
                      .justifications = {1},
                      .wrapWidths = {0},
                      .sizes = {0.1f},
                      .angles = {0},
                      .strings = {"118"}};
    jeqViewer viewer;
    viewer.SetWindowSize(300, 300);
    SceneStream stream;
    ObjectStream number(stream, "number");
    // Replaces the map that ObjectStream has sent, because here 3 has to be black and not grey.
    number->WriteColorMap(std::array{0.f, 0.f, 0.f, 1.f, 1.f, 1.f, 0.f, 0.f, 2.f, 1.f, 1.f, 1.f, 3.f, 0.f, 0.f, 0.f});
    number->Write(texts);
    // The copy is moved by 2, from x = -1 to x = 1, which puts one number into each half of the
    // picture.
    number.show({{ViewerToken::OBJECT_INSTANCE_TRANSLATION, "2 0 0"}},
                {{ViewerToken::OBJECT_OVERLAY, 1}, {ViewerToken::OBJECT_INSTANCES, 2}});
    ObjectStream title(stream, "title");
    texts.kind = 0;
    // A flat text is placed in the picture and not in the scene: 0.8 of the height from below is
    // row 60 of 300.
    texts.positions = {0.5f, 0.8f, 0};
    texts.strings = {"<COLOR=" + wordColour + ">word</COLOR>"};
    title->Write(texts);
    title.show();
    ObjectStream(stream, "frame").rectangle(-2, -2, 2, 2, -1, 2).show();
    lookFromFront(stream);
    stream.replayInto(viewer);
    // drawScene takes the viewer's settings, so a raster with its own background and
    // white-to-black setting is used here.
    GraphicsSettings settings = viewer.graphics().settings;
    settings.width = settings.height = 300;
    settings.background1 = settings.background2 = {1, 1, 1};
    settings.backgroundGradient = GraphicsSettings::solid;
    settings.whiteToBlack = whiteToBlack;
    GraphicsZeltRaster raster(settings);
    EXPECT_TRUE(raster.DrawScene(viewer));
    return raster.GetImage();
}

} // namespace

TEST(Scene, WhiteTextsArePrintedLikeBlackOnes) {
    const QImage black = drawTexts(3, "000000", false);
    // The frame behind the texts is white in both pictures. Equality therefore also shows that
    // only the texts turn black and the surface stays as it is.
    EXPECT_EQ(drawTexts(2, "FFFFFF", true), black);
    // Keeps the comparison from passing with two empty pictures: each text must have left
    // something dark in its own area.
    const auto darkestIn = [&](const QRect& area) {
        int darkest = 255;
        for (int y = area.top(); y <= area.bottom(); ++y)
            for (int x = area.left(); x <= area.right(); ++x)
                darkest = std::min(darkest, black.pixelColor(x, y).value());
        return darkest;
    };
    EXPECT_LT(darkestIn({0, 120, 149, 60}), 50) << "the number";
    EXPECT_LT(darkestIn({150, 120, 149, 60}), 50) << "that of the copy";
    EXPECT_LT(darkestIn({0, 0, 299, 100}), 50) << "the word";
}

// A ball hides what lies behind it, but not its own name.
TEST(Scene, APlaceIsNamedBeforeItsMark) {
    const auto countWhite = [](float textAt, bool withWall) {
        SceneStream stream;
        ObjectStream ball(stream, "ball");
        // The ball has a diameter of 1, so it reaches from z = -0.5 to z = 0.5. It is blue and
        // adds nothing to the count of white pixels.
        ball->Write(SymbolInstancesRecord{{1}, {0}, {0}, {1}, {0, 0, 0}, {0, 0, 1, 0, 1, 0}});
        ball.show();
        ObjectStream name(stream, "name");
        name->Write(TextsRecord{.family = 1,
                                .colourValue = 2,
                                .kind = 1,
                                .positions = {0, 0, textAt},
                                .justifications = {1},
                                .wrapWidths = {0},
                                .sizes = {0.1f},
                                .angles = {0},
                                .strings = {"HERE"}});
        name.show({}, {{ViewerToken::OBJECT_OVERLAY, 1}});
        // The same red rectangle is a backdrop behind the ball or, at z = 1, a wall in front of
        // it.
        ObjectStream(stream, "frame").rectangle(-2, -2, 2, 2, withWall ? 1 : -1, 1).show();
        lookFromFront(stream);
        jeqViewer viewer;
        viewer.SetWindowSize(300, 300);
        stream.replayInto(viewer);
        // Axes and ruler could add bright pixels of their own to the count.
        for (const unsigned aid : {viewportParameter::axisVisible, viewportParameter::rulerVisible})
            viewer.SetViewportParameter(aid, 0, false);
        const QImage image = drawScene(viewer, 300, 300);
        int white = 0;
        // Only the middle third of the rows is counted. Red and blue surfaces have no green, so
        // just the text passes both conditions.
        for (int y = 100; y < 200; ++y)
            for (int x = 0; x < 300; ++x)
                white += image.pixelColor(x, y).green() > 200 && image.pixelColor(x, y).blue() > 200;
        return white;
    };
    // At z = 0 the name stands at the centre of the ball, within it, and has to be seen all the
    // same. At -0.9 it lies beyond the ball's back.
    EXPECT_GT(countWhite(0, false), 50);
    EXPECT_EQ(countWhite(-0.9f, false), 0) << "behind the ball";
    EXPECT_EQ(countWhite(0, true), 0) << "behind a wall";
}

static LabelRecord makeLegend() {
    ColorMap colours;
    colours.SetEntries(std::array{0.f, 0.f, 0.f, 1.f, 1.f, 1.f, 0.f, 0.f});
    LegendRecord legend;
    legend.size = 0.5f;
    // Ticks and strings belong together by index, six of each. The numbers 1, 2 and 3 stand at 0,
    // 0.5 and 1.
    legend.ticks = {0, 0, 0, 0, 0.5f, 1};
    legend.strings = {"Heat", "Plane", "", "1", "2", "3"};
    return legendAsLabel(legend, colours);
}

// Three views beside one another, on a small screen.
TEST(Scene, TextsOfSmallViewportsStayReadable) {
    const LabelRecord label = makeLegend();
    const auto barOf = [](const Overlays& overlays, const LabelRecord& drawn) {
        const std::array<float, 3> unmoved{};
        // Part of the label's own size times the pixels per unit that the layout finds, hence a
        // length in pixels.
        return (drawn.vertices[5] - drawn.vertices[1]) * overlays.layOut(drawn, unmoved.data()).unit;
    };
    // At 700 pixels the text is 16.8 high, 0.024 of the height. The same share of 290 would be
    // just 7 pixels, so there the text has to be enlarged to 11.
    for (const auto& [side, height] : {std::pair{290, 11.f}, {700, 16.8f}}) {
        GraphicsSettings settings;
        settings.width = 2 * side;
        settings.height = side;
        GraphicsZeltRaster raster(settings);
        raster.SetViewport(0, 0, 1, 1);
        QPainter unused;
        const Overlays overlays(raster, unused);
        const LabelRecord readable = overlays.readable(label);
        EXPECT_NEAR(readable.textSizes.front() * static_cast<float>(side), height, 0.1) << side;
        // Only the text may grow; the bar keeps its length to within a pixel.
        EXPECT_NEAR(barOf(overlays, readable), barOf(overlays, label), 1) << side;
    }
}

TEST(Scene, LegendsAtOneSideStandBesideEachOther) {
    constexpr int left = 7, right = 11, centre = 15; // each at half the height
    // A map is sorted by name, so "a" is sent before "c" and "b" before "e". The first at each
    // side gets the place at the edge.
    const std::map<std::string, int> anchors = {{"a", left}, {"b", right}, {"c", left}, {"d", centre}, {"e", right}};
    jeqViewer viewer;
    viewer.SetWindowSize(800, 600);
    SceneStream stream;
    for (const auto& [name, anchor] : anchors) {
        ObjectStream object(stream, name);
        LabelRecord legend = makeLegend();
        legend.anchor = anchor;
        object->Write(legend);
        object.show({{ViewerToken::VIEWPORT_ADD_OBJECT, name}});
    }
    stream.replayInto(viewer);
    GraphicsSettings settings = viewer.graphics().settings;
    settings.width = 800;
    settings.height = 600;
    std::map<std::string, QRectF> areas;
    // Areas are fractions of the viewport, so everything has to lie between 0 and 1.
    for (const auto& [name, anchor] : anchors)
        areas[name] = viewer.currentViewport()->OverlayArea(settings, *viewer.GetObjectByName(name));
    for (const auto& [name, area] : areas) {
        EXPECT_TRUE(QRectF(0, 0, 1, 1).contains(area)) << name;
        for (const auto& [other, taken] : areas)
            EXPECT_TRUE(name == other || !area.intersects(taken)) << name << " lies on " << other;
    }
    EXPECT_LT(areas["a"].left(), 0.02);
    EXPECT_GT(areas["b"].right(), 0.98);
    // The second legend at the left has moved inwards, but not as far as the one in the centre.
    EXPECT_LT(areas["c"].right(), areas["d"].left());
}

// Which show what was there before where no pane is.
TEST(Scene, PanesLeaveJustTheRoomForTheirCaptions) {
    constexpr int caption = 23;
    jeqViewer viewer;
    viewer.SetMargins(caption, 0);
    viewer.SetIntParameter(viewerParameter::viewportLayout, 2);
    // Forty heights in a row include those that can't be halved. With 601, two captions leave 555
    // pixels, which two equal panes can't share.
    for (int height = 600; height < 640; ++height) {
        viewer.SetWindowSize(800, height);
        GraphicsSettings settings = viewer.graphics().settings;
        settings.width = 800;
        settings.height = height;
        Graphics upper(settings), lower(settings);
        viewer.GetViewportByNumber(1)->SetupView(upper);
        viewer.GetViewportByNumber(2)->SetupView(lower);
        // y counts from below. Above each pane there are exactly 23 pixels: no gap that nobody
        // paints, and no overlap.
        EXPECT_EQ(lower.viewport().y + lower.viewport().height + caption, upper.viewport().y) << height;
        EXPECT_EQ(upper.viewport().y + upper.viewport().height + caption, height);
    }
}

TEST(Scene, NumbersOfOneObjectDontLieOnOneAnother) {
    const auto draw = [](const std::vector<std::string>& numbers) {
        TextsRecord texts;
        texts.colourValue = 2;
        texts.kind = 1;
        texts.strings = numbers;
        for (size_t i = 0; i < numbers.size(); ++i) {
            // The numbers stand 0.05 apart in a scene 2 wide, a few pixels in this picture and
            // much less than the width of three digits.
            texts.positions.insert(texts.positions.end(), {0.05f * static_cast<float>(i), 0, 0});
            texts.justifications.push_back(1);
            texts.wrapWidths.push_back(0);
            texts.sizes.push_back(0.1f);
            texts.angles.push_back(0);
        }
        jeqViewer viewer;
        viewer.SetWindowSize(300, 300);
        SceneStream stream;
        ObjectStream(stream, "frame").rectangle(-1, -1, 1, 1, -1, 0).show();
        ObjectStream object(stream, "numbers");
        object->Write(texts);
        object.show({}, {{ViewerToken::OBJECT_OVERLAY, 1}});
        lookFromFront(stream);
        stream.replayInto(viewer);
        return drawScene(viewer, 300, 300);
    };
    const auto countWhite = [&](const std::vector<std::string>& numbers) {
        const QImage picture = draw(numbers);
        int white = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                white += picture.pixelColor(x, y).red() > 128;
        return white;
    };
    // The second number has to be left out wholly. If some of it were drawn, there would be more
    // white pixels than with the first alone.
    EXPECT_EQ(countWhite({"118", "106"}), countWhite({"118"}));
    // Makes sure that the equality above isn't one of two pictures without any number.
    EXPECT_GT(countWhite({"118"}), countWhite({}));
}

TEST(Scene, PickingFindsTheNearestFaceAndItsPoint) {
    jeqViewer viewer;
    viewer.SetWindowSize(400, 400);
    SceneStream stream;
    ObjectStream(stream, "far").rectangle(0, 0, 4, 4, 0, 1).show();
    ObjectStream(stream, "near").rectangle(0, 0, 2, 4, 1, 0).show();
    ObjectStream(stream, "untouchable").rectangle(0, 0, 4, 4, 2, 0).show({}, {{ViewerToken::OBJECT_PICKABLE, 0}});
    lookFromFront(stream);
    stream.replayInto(viewer);
    // The middle of the window is the middle of the scene; 20 pixels to its left lies "near".
    const auto hits = viewer.Pick(180, 200, 180, 200, true);
    // Nearest first. The rectangle in front of both can't be picked and must not appear, nor may
    // it hide the others. This is an assertion since the hits are read by index below.
    ASSERT_EQ(hits.size(), 2u);
    EXPECT_EQ(viewer.GetObjectById(hits[0].objectId)->name(), "near");
    EXPECT_EQ(hits[0].element, 0);
    EXPECT_NEAR(hits[0].point.z, 1, 1e-3);
    EXPECT_NEAR(hits[0].point.y, 2, 0.05);
    EXPECT_EQ(viewer.GetObjectById(hits[1].objectId)->name(), "far");
    // The corner of the window lies in the margin around the scene.
    EXPECT_TRUE(viewer.Pick(1, 1, 2, 2).empty());
    // Boxes around objects are none themselves.
    viewer.SetViewportParameter(viewportParameter::showBoundingBoxes, 1, false);
    // A hit on a box would have an id that leads to no object.
    for (const PickHit& hit : viewer.Pick(0, 0, 399, 399))
        EXPECT_TRUE(viewer.GetObjectById(hit.objectId)) << hit.objectId;
    // The axis triad, whose z axis points at the eye.
    EXPECT_EQ(viewer.PickTriad(360, 40), 3);
    // 360, 40 is the middle of the triad. 18 pixels to the right lies the x axis, answered with 1;
    // as far the other way in y the answer is 5. Away from the triad it is 0.
    EXPECT_EQ(viewer.PickTriad(378, 40), 1);
    EXPECT_EQ(viewer.PickTriad(360, 22), 5);
    EXPECT_EQ(viewer.PickTriad(200, 200), 0);
}

TEST(Scene, TheProjectedAreaIsThatOfTheOutline) {
    jeqViewer viewer;
    viewer.SetWindowSize(300, 300);
    SceneStream stream;
    ObjectStream(stream, "plate").rectangle(0, 0, 3, 2, 0, 1).show({{ViewerToken::OBJECT_FACE_TRANSPARENCY, "0.5"}});
    ObjectStream ball(stream, "ball");
    SymbolInstancesRecord places;
    places.symbol.type = 1;
    // A ball of so many segments has an outline close enough to a circle for the tolerance below:
    // a polygon of 64 sides and radius 1 has an area of 3.137.
    places.symbol.resolution = 64;
    places.values = places.lineValues = {0};
    // The scale is the diameter, so the radius is 1 and the area is pi from every direction.
    places.scales = {2};
    places.positions = {10, 0, 0};
    places.frames = {0, 0, 1, 0, 1, 0};
    ball->Write(places);
    ball.show();
    stream.replayInto(viewer);
    const Transform before = viewer.currentViewport()->view();
    EXPECT_NEAR(viewer.ProjectedArea({0, 0, 1}, {"plate"}), 6, 0.05);
    // The direction needn't have length 1. The plate is seen at 45 degrees, and 6 * 0.707 = 4.24.
    EXPECT_NEAR(viewer.ProjectedArea({1, 0, 1}, {"plate"}), 6 * std::sqrt(0.5), 0.05);
    EXPECT_NEAR(viewer.ProjectedArea({1, 2, 3}, {"ball"}), 3.1416, 0.03);
    // An empty list means all objects. Plate and ball don't overlap from here, so their areas add
    // up: 6 + 3.1416.
    EXPECT_NEAR(viewer.ProjectedArea({0, 0, 1}, {}), 9.1416, 0.08);
    EXPECT_EQ(viewer.ProjectedArea({0, 0, 1}, {"nothing"}), 0);
    // Measuring must leave no trace: view and transparency have to be what they were before.
    EXPECT_EQ(viewer.currentViewport()->view().rotation.values(), before.rotation.values());
    EXPECT_EQ(viewer.GetObjectByName("plate")->attributes().transparencyLevel, 0.5f);
    EXPECT_TRUE(viewer.GetObjectByName("plate")->attributes().transparent);
}

TEST(Scene, AFittedViewFillsTheViewportButForAMargin) {
    for (const bool orthographic : {true, false}) {
        jeqViewer viewer;
        viewer.SetWindowSize(500, 250);
        SceneStream stream;
        // Lies far from the origin, so the view has to be centred on the object. Its shape is 8 to
        // 1 in a window of 2 to 1, thus the width decides the fit.
        ObjectStream(stream, "plate")
            .rectangle(100, 200, 108, 201, 5, 1)
            .show({}, {{ViewerToken::VIEWPORT_ORTHO, orthographic}});
        lookFromFront(stream);
        stream.replayInto(viewer);
        const QImage picture = drawScene(viewer, 500, 250);
        // If no pixel is red, both stay -1 and the width comes out as 1, which fails below.
        int first = -1, last = -1;
        for (int x = 0; x < 500; ++x)
            if (picture.pixelColor(x, 125) == QColor(255, 0, 0)) {
                first = first < 0 ? x : first;
                last = x;
            }
        // The fit leaves a tenth more than the scene needs: 500 / 1.1 = 455 pixels, with about 23
        // free at each side.
        EXPECT_NEAR(last - first + 1, 500 / 1.1, 3) << orthographic;
        EXPECT_NEAR(first, 499 - last, 2);
    }
}

namespace {

// Two views side by side with one design each, which have one view of them. The second design is longer.
void showTwoDesigns(jeqViewer& viewer, int first, bool orthographic) {
    // The objects are replayed before there are two viewports, and each is then put into one and
    // taken out of the other.
    SceneStream stream;
    ObjectStream(stream, "short").rectangle(1, 0, 3, 1, 0, 1).show();
    ObjectStream(stream, "long").rectangle(1, 0, 9, 1, 0, 1).show();
    stream.replayInto(viewer);
    viewer.SetWindowSize(600, 300);
    // Layout 3 is two panes beside one another, and with a synchronised source both share one
    // view.
    viewer.SetLayout(3);
    viewer.SetIntParameter(viewerParameter::syncSource, 1);
    viewer.ModifyTransform(Transform::setRotation, 0, 0, 0, 1, false); // from the front
    for (const int number : {1, 2}) {
        Viewport* const viewport = viewer.GetViewportByNumber(number);
        viewport->SetIntParameter(viewportParameter::orthographic, orthographic);
        viewport->AddObject(number == first ? "short" : "long");
        viewport->RemoveObject(number == first ? "long" : "short");
    }
}

// In fractions of the viewport's width.
std::array<float, 2> findEndsOfScene(const jeqViewer& viewer, int number) {
    const Viewport& viewport = *viewer.GetViewportByNumber(number);
    Graphics g;
    g.SetSize(viewer.windowWidth(), viewer.windowHeight());
    viewport.SetupView(g);
    // Starts reversed, so that the first corner replaces both. The left end can't come out above 1
    // nor the right one below 0, even if the scene lies wholly outside.
    std::array<float, 2> ends{1, 0};
    for (int i = 0; i < 8; ++i) {
        Vec3f window;
        // All eight corners are needed, since in perspective the outermost one on the screen
        // depends on depth.
        g.Project(viewport.GetSceneBounds().corner(i), window);
        const float place = (window.x - static_cast<float>(g.viewport().x)) / static_cast<float>(g.viewport().width);
        ends = {std::min(ends[0], place), std::max(ends[1], place)};
    }
    return ends;
}

} // namespace

TEST(Scene, ViewportsWithOneViewSeeTheirWholeScenes) {
    for (const bool orthographic : {true, false})
        for (const int shorter : {1, 2})
            for (const int fitted : {1, 2}) {
                jeqViewer viewer;
                showTwoDesigns(viewer, shorter, orthographic);
                viewer.SetViewportParameter(viewportParameter::fitView, 1, false, viewer.GetViewportByNumber(fitted));
                // 3 - shorter is the number of the other viewport, the one with the longer design.
                const auto [left, right] = findEndsOfScene(viewer, 3 - shorter);
                // With the margin of 1.1 the scene takes 0.909 of the width, which leaves 0.045 at
                // each side.
                EXPECT_NEAR(left, 0.045, 0.01) << "the longer one fills its viewport";
                EXPECT_NEAR(right, 0.955, 0.01);
                // Both designs begin at x = 1, so with one common view their left ends stand at
                // the same place, whichever viewport was fitted.
                EXPECT_NEAR(findEndsOfScene(viewer, shorter)[0], left, 0.001) << "and the other is seen like it";
            }
}

// An engine speaks to others meanwhile.
TEST(Scene, AMaximizedViewportKeepsTheWindowAndIsFittedAlone) {
    for (const int number : {1, 2}) {
        jeqViewer viewer;
        showTwoDesigns(viewer, 1, true);
        viewer.SetCurrentViewportByNumber(number);
        viewer.MaximizeViewport(true);
        // The current viewport is now the hidden one. Resizing and fitting must nevertheless act
        // on the maximized one.
        viewer.SetCurrentViewportByNumber(3 - number);
        viewer.SetWindowSize(500, 300);
        viewer.SetViewportParameter(viewportParameter::fitView, 1, false);
        EXPECT_EQ(viewer.ViewportAt(250, 150), viewer.GetViewportByNumber(number));
        // Holds for the short design as well, which would end well before this if the long one in
        // the hidden viewport still counted for the fit.
        EXPECT_NEAR(findEndsOfScene(viewer, number)[1], 0.955, 0.01);
    }
}

TEST(Scene, LayoutsDivideTheWindow) {
    jeqViewer viewer;
    viewer.SetWindowSize(1000, 1000);
    viewer.SetFloatParameter(viewerParameter::xSplit, 0.25f);
    // One row for each layout, starting with 1, with the middles of its panes in the order of
    // their numbers. The split at 0.25 makes columns of 250 and 750 pixels with middles at 125 and
    // 625. y counts from below, so 750 is the upper half.
    const std::vector<std::vector<std::array<int, 2>>> paneMiddles{
        {{500, 500}},
        {{500, 750}, {500, 250}},
        {{125, 500}, {625, 500}},
        {{125, 750}, {625, 500}, {125, 250}},
        {{125, 750}, {625, 750}, {500, 250}},
        {{125, 500}, {625, 750}, {625, 250}},
        {{500, 750}, {625, 250}, {125, 250}},
        {{125, 750}, {625, 750}, {625, 250}, {125, 250}},
    };
    for (size_t layout = 1; layout <= paneMiddles.size(); ++layout) {
        viewer.SetLayout(static_cast<int>(layout));
        const auto& middles = paneMiddles[layout - 1];
        for (size_t pane = 0; pane < 4; ++pane) {
            Viewport* viewport = viewer.GetViewportByNumber(static_cast<int>(pane) + 1);
            // Viewports that the layout has no pane for still exist but have to be invisible.
            ASSERT_EQ(viewport->GetIntParameter(viewportParameter::visible), pane < middles.size()) << layout;
            if (pane >= middles.size())
                continue;
            const auto area = viewport->GetPixelRect();
            EXPECT_NEAR((area.x0 + area.x1) / 2, middles[pane][0], 1) << layout;
            EXPECT_NEAR((area.y0 + area.y1) / 2, middles[pane][1], 1) << layout;
            EXPECT_EQ(viewer.ViewportAt(middles[pane][0], middles[pane][1]), viewport);
        }
    }
    // There is no layout 9, so the viewer takes the first.
    viewer.SetLayout(9);
    EXPECT_EQ(viewer.layout(), 1);
    viewer.SetIntParameter(viewerParameter::stereoMode, 3);
    viewer.SetLayout(8);
    EXPECT_EQ(viewer.layout(), 3) << "two eyes need their two panes";
}

TEST(Scene, APictureDrawnInBandsShowsTheSame) {
    jeqViewer viewer;
    viewer.SetWindowSize(300, 200);
    SceneStream stream;
    sendSquare(stream.link());
    ObjectStream(stream, "text")
        .rectangle(0, 0, 1, 1, -1, 3)
        .show({{ViewerToken::VIEWER_BACKGROUND_COLOR, "1 0 0 0 1 1 1"}}, {{ViewerToken::VIEWER_LAYOUT, 2}});
    stream.replayInto(viewer);
    const QImage whole = drawScene(viewer, 300, 200);
    GraphicsSettings settings = viewer.graphics().settings;
    GraphicsZeltRaster raster(settings);
    // With room for 300 * 37 pixels, the 200 rows take five bands of 37 and one of 15. Their
    // borders don't fall on row 100, where the two panes meet.
    ASSERT_TRUE(raster.DrawScene(viewer, 300 * 37));
    int different = 0;
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 300; ++x) {
            const QColor a = whole.pixelColor(x, y), b = raster.GetImage().pixelColor(x, y);
            // Counts a pixel if its channels differ by more than 12 in sum, so slight roundings
            // don't matter.
            different +=
                std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) + std::abs(a.blue() - b.blue()) > 12;
        }
    EXPECT_LT(different, 20) << "but for roundings at edges";
}

TEST(Scene, AStateFileKeepsBothBackgroundsAndLargeSurfacesTurnSimplified) {
    SceneStream stream;
    ObjectStream sheet(stream, "sheet");
    std::vector<float> vertices;
    std::vector<int32_t> faces;
    for (int i = 0; i < 20 * 20; ++i) {
        const int x = i % 20, y = i / 20;
        vertices.insert(vertices.end(), {static_cast<float>(x), static_cast<float>(y), 0});
        // Points in the first row or column have no face to their lower left. For i = 21 the
        // corners are 0, 1, 21 and 20, which makes 19 * 19 faces in all.
        if (x > 0 && y > 0)
            faces.insert(faces.end(), {4, i - 21, i - 20, i, i - 1});
    }
    sheet->WriteVertices(vertices);
    sheet->WriteFaces(19 * 19, faces);
    sheet.show();
    jeqViewer viewer, other;
    viewer.SetWindowSize(100, 100);
    stream.replayInto(viewer);
    // A solid background needs just one colour, yet the second has to be found in the file too.
    viewer.SetBackground(GraphicsSettings::solid, {1, 0, 0}, {0, 0, 1});
    const QTemporaryDir folder;
    const std::string path = folder.filePath("scene.wqs").toStdString();
    ASSERT_TRUE(viewer.SaveState(path));
    ASSERT_TRUE(other.LoadStateFile(path));
    EXPECT_EQ(other.graphics().settings.background2, (Vec3f{0, 0, 1}));
    other.PollLevelOfDetail();
    const ObjectGeometry& loaded = *other.GetObjectByName("sheet")->geometry();
    // Either will do: the simplified faces may still be in the making when this is asked.
    EXPECT_TRUE(loaded.IsSimplifying() || loaded.HasSimplifiedFaces());
}

// It ends up in editors and expressions.
TEST(Scene, APickedPointLiesOnItsSurface) {
    jeqViewer viewer;
    viewer.SetWindowSize(300, 300);
    SceneStream stream;
    ObjectStream(stream, "wall").rectangle(-1, -1, 1, 1, 0.123f, 1).show();
    stream.replayInto(viewer);
    // In perspective the line of sight is slanted at this pixel beside the middle, so both
    // projections are tried.
    for (const int orthographic : {0, 1}) {
        viewer.SetViewportParameter(viewportParameter::orthographic, orthographic, false);
        viewer.SetViewportParameter(viewportParameter::fitView, 1, false);
        const std::vector<PickHit> hits = viewer.PickAt(140, 160);
        ASSERT_EQ(hits.size(), 1u);
        // The tolerance is so small that the point has to be computed from the surface itself.
        EXPECT_NEAR(hits[0].point.z, 0.123f, 1e-6);
        EXPECT_LT(std::abs(hits[0].point.x) + std::abs(hits[0].point.y), 1);
    }
}

// What the window shows is in the picture too, however wide or high that is.
TEST(Scene, PicturesOfOtherProportionsCutNothing) {
    jeqViewer viewer;
    SceneStream stream;
    ObjectStream(stream, "bar").rectangle(-4, -1, 4, 1, 0, 1).show({}, {{ViewerToken::OBJECT_LIGHTING, 0}});
    lookFromFront(stream);
    // Each pair has a window and a picture of clearly different proportions, in both directions.
    for (const auto& [window, picture] : {std::pair{QSize(800, 200), QSize(300, 300)},
                                          {QSize(800, 200), QSize(100, 400)},
                                          {QSize(300, 300), QSize(800, 200)}}) {
        viewer.SetWindowSize(window.width(), window.height());
        stream.replayInto(viewer);
        viewer.SetViewportParameter(viewportParameter::fitView, 1, false);
        const QImage image = drawScene(viewer, picture.width(), picture.height());
        // One hundredth of the width is well within the margin of a fitted view, about 0.045 at
        // each side. For 300 pixels, columns 3 and 296 are tested.
        const int middle = picture.height() / 2, edge = picture.width() / 100;
        EXPECT_EQ(image.pixelColor(picture.width() / 2, middle), QColor(Qt::red));
        for (const int x : {edge, picture.width() - 1 - edge})
            EXPECT_EQ(image.pixelColor(x, middle), QColor(Qt::black)) << window.width() << ' ' << picture.width();
    }
}

// Six pictures below each other are the sides of a cube around the scene.
TEST(Scene, ACubePanoramaStandsUprightAroundTheScene) {
    const QColor sides[] = {Qt::red, Qt::green, Qt::blue, Qt::yellow, Qt::black, Qt::white};
    QImage cube(64, 6 * 64, QImage::Format_RGB32);
    for (int y = 0; y < cube.height(); ++y)
        for (int x = 0; x < cube.width(); ++x)
            cube.setPixelColor(x, y, y / 64 == 3 && y % 64 < 32 ? Qt::cyan : sides[y / 64]);
    TextureRecord panorama;
    panorama.mode = 3;
    QByteArray file;
    QBuffer buffer(&file);
    // PNG loses nothing, so the colours can be compared exactly.
    ASSERT_TRUE(cube.save(&buffer, "PNG"));
    panorama.encoded.assign(file.begin(), file.end());

    SceneStream stream;
    ObjectStream background(stream, "/BACKGROUND IMAGE");
    background->Write(panorama);
    background.show();
    lookFromFront(stream);
    jeqViewer viewer;
    stream.replayInto(viewer);
    // The wide picture reaches the sides at the left and right, the high one those above and
    // below.
    const QImage wide = drawScene(viewer, 600, 200), high = drawScene(viewer, 200, 600);
    // The fourth picture is straight ahead, the first to the right, the third to the left, the
    // fifth above and the sixth below. The second isn't seen from here.
    EXPECT_EQ(wide.pixelColor(300, 60), QColor(Qt::cyan));
    EXPECT_EQ(wide.pixelColor(300, 140), QColor(Qt::yellow));
    EXPECT_EQ(wide.pixelColor(590, 60), QColor(Qt::red));
    EXPECT_EQ(wide.pixelColor(10, 60), QColor(Qt::blue));
    EXPECT_EQ(high.pixelColor(60, 10), QColor(Qt::black));
    EXPECT_EQ(high.pixelColor(60, 590), QColor(Qt::white));
}

TEST(Scene, TheEngineHearsOfAnUpdateAlsoWithoutAWindow) {
    std::array<int, 2> ends{};
    ASSERT_EQ(::socketpair(AF_UNIX, SOCK_STREAM, 0, ends.data()), 0);
    jeqViewer viewer;
    // Reading and writing get descriptors of their own through dup, so closing one leaves the
    // other open.
    viewer.socket().SetReadSocket(::dup(ends[0]), true);
    viewer.socket().SetWriteSocket(ends[0], true);
    ViewerIFSocket engine;
    engine.SetReadSocket(::dup(ends[1]), true);
    engine.SetWriteSocket(ends[1], true);
    engine.SendCommand(ViewerCommand::DONT_UPDATE, 1);
    engine.SendCommand(ViewerCommand::RESPOND_AFTER_UPDATE);
    viewer.CheckForCommand(0);
    // The request came while updates were held back, so it has to wait. The 0 only asks whether
    // data is there; on a local socket pair, an answer already sent would be seen at once.
    EXPECT_FALSE(engine.waitForData(0));
    engine.SendCommand(ViewerCommand::DONT_UPDATE, 0);
    viewer.CheckForCommand(0);
    // Releasing the updates answers the pending request, although nothing was drawn in a window.
    ASSERT_TRUE(engine.waitForData(0));
    EXPECT_EQ(engine.ReadCommand(), ViewerCommand::UPDATE_DONE);
}
