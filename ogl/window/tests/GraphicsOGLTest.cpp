/*
 * Draws small scenes with OpenGL into an offscreen Qt surface and judges the result by the colours
 * of pixels. The first tests call the drawing interface directly within one frame set up by a
 * common helper. The later ones write objects into a stream, replay it into a viewer and let that
 * draw, once with OpenGL and once with the raster that needs no graphics card, so both must keep
 * the same rules of visibility. The surface is declared before the graphics that draw on it, hence
 * it outlives them. Strong plain colours tell which object a pixel belongs to.
 */
#include "ogl/window/GraphicsOGL.h"

#include "ogl/core/GraphicsZeltRaster.h"
#include "ogl/core/Sprite.h"
#include "ogl/core/tests/SceneStream.h"

#include <cmath>
#include <numbers>
#include <QBuffer>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QPainter>

namespace {

// A context without a window.
struct Offscreen : GraphicsOGL::Surface {
    // The surface takes its format from the context after that has been created, since the driver
    // may grant another format than the one asked for, and a context becomes current only on a
    // surface that is compatible with it.
    Offscreen() {
        QSurfaceFormat format;
        format.setVersion(3, 3);
        format.setProfile(QSurfaceFormat::CoreProfile);
        context.setFormat(format);
        context.create();
        surface.setFormat(context.format());
        surface.create();
    }
    // Null tells the caller that there is no context to draw with.
    QOpenGLContext* MakeCurrent() override { return context.makeCurrent(&surface) ? &context : nullptr; }
    void PictureChanged() override {}

    QOpenGLContext context;
    QOffscreenSurface surface;
};

// A ball of radius 0.8 with smooth normals, one colour per vertex.
struct Ball {
    // These make 49 x 25 vertices and 48 x 24 x 2 triangles.
    static constexpr uint32_t across = 48, down = 24;
    Ball() {
        // Both loops include their last value. The column i = across lies where i = 0 does, so the
        // quadrilaterals need no wrap-around, and in the first and last row the vertices meet in
        // the poles on the y axis.
        for (uint32_t j = 0; j <= down; ++j)
            for (uint32_t i = 0; i <= across; ++i) {
                const float a = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / across;
                const float b = std::numbers::pi_v<float> * static_cast<float>(j) / down;
                const Vec3f n{std::sin(b) * std::cos(a), std::cos(b), std::sin(b) * std::sin(a)};
                normals.push_back(n);
                positions.push_back(0.8f * n);
                // Red is 200 at each vertex, so a test can predict it without knowing the height.
                // Green runs from 0 at the lower pole to 200 at the upper one, which stays within
                // a byte.
                colours.push_back({200, static_cast<uint8_t>(100 + 100 * n.y), 50, 255});
            }
        for (uint32_t j = 0; j < down; ++j)
            for (uint32_t i = 0; i < across; ++i) {
                // A row has across + 1 vertices, so k + across + 1 is the vertex below k. For k =
                // 0 the two triangles are 0, 1, 50 and 0, 50, 49.
                const uint32_t k = j * (across + 1) + i;
                triangles.insert(triangles.end(), {k, k + 1, k + across + 2, k, k + across + 2, k + across + 1});
            }
        mesh.positions = positions;
        mesh.normals = normals;
        mesh.colours = colours;
        mesh.triangles = triangles;
        for (const Vec3f& p : positions)
            mesh.bounds.add(p);
    }
    std::vector<Vec3f> positions, normals;
    std::vector<Rgba> colours;
    std::vector<uint32_t> triangles;
    FaceMesh mesh;
};

// Runs `draw` within one frame and one pass, with an identity matrix and a parallel projection. At
// 300 x 200 pixels one unit is 100 pixels and the origin lies in the middle: x = -0.5 is column
// 100, and y = -0.9 is row 190 of the image, counted from the top. A failed ASSERT leaves this
// function but not the test that called it, so `draw` is then skipped and the test goes on to its
// own checks.
template <class Draw>
void drawFrame(Graphics& graphics, const Draw& draw) {
    // In bytes this background is about 26, 51 and 77, the numbers that the expected mixtures
    // below are reckoned with.
    graphics.SetBackground(0, {0.1f, 0.2f, 0.3f}, {});
    graphics.SetSize(300, 200);
    ASSERT_TRUE(graphics.BeginFrame());
    graphics.SetViewport(0, 0, 1, 1);
    ASSERT_TRUE(graphics.BeginPass(true));
    graphics.SetProjection(Graphics::orthographic);
    graphics.matrices.LoadIdentity();
    draw();
    graphics.EndPass();
    graphics.EndFrame();
}

// Faces, a line and painted overlays go into one frame, each checked at a place that the others
// leave free. The ball ends at row 180 and the line lies at row 190.
TEST(GraphicsOGL, LitBallWithLinesAndOverlay) {
    Offscreen surface;
    GraphicsOGL graphics({}, surface);
    Ball ball;
    const std::vector<Vec3f> ends = {{-1.4f, -0.9f, 0}, {1.4f, -0.9f, 0}};
    const std::vector<uint32_t> segment = {0, 1};
    const std::vector<Rgba> white = {{255, 255, 255, 255}};
    LineMesh line;
    line.positions = ends;
    line.segments = segment;
    line.segmentColours = white;
    drawFrame(graphics, [&] {
        SurfaceStyle style;
        style.lit = true;
        graphics.DrawFaces(ball.mesh, style);
        style.lineWidth = 3;
        graphics.DrawLines(line, style);
        // The painter counts from the upper left corner as the image does, so the square is looked
        // up at (5, 5).
        QPainter* painter = graphics.BeginOverlays();
        ASSERT_TRUE(painter);
        painter->fillRect(0, 0, 10, 10, Qt::yellow);
        graphics.EndOverlays();
    });
    const QImage image = graphics.GetImage();
    ASSERT_EQ(image.size(), QSize(300, 200));
    EXPECT_EQ(image.pixelColor(5, 5), QColor(Qt::yellow));
    // Column 290 is x = 1.4, outside the ball, where the background has 0.3 * 255 = 76.5 of blue.
    EXPECT_NEAR(image.pixelColor(290, 100).blue(), 77, 1);
    EXPECT_EQ(image.pixelColor(150, 190), QColor(Qt::white));
    const QColor middle = image.pixelColor(150, 100);
    // In the middle the normal is (0, 0, 1), so its product with the light direction is just the z
    // of the light. The test of flat faces checks the same formula with a second normal.
    EXPECT_NEAR(middle.red(), 200 * (0.75 + 0.45 * graphics.LightDirection().z), 3);
}

// Each face is lit by its own normal.
TEST(GraphicsOGL, FlatFaces) {
    Offscreen surface;
    GraphicsOGL graphics({}, surface);
    // Corners 1 and 2 belong to both faces. A normal or colour kept per corner could not serve
    // both, so the values must come through the face of the triangle.
    const std::vector<Vec3f> corners = {{-1, -1, 0}, {0, -1, 0}, {0, 1, 0}, {-1, 1, 0}, {1, -1, 0}, {1, 1, 0}};
    // The second list names the face of each triangle: the first two belong to face 0 on the left,
    // the other two to face 1 on the right.
    const std::vector<uint32_t> triangles = {0, 1, 2, 0, 2, 3, 1, 4, 5, 1, 5, 2}, faces = {0, 0, 1, 1};
    const Vec3f light = graphics.LightDirection();
    // The second normal is the light direction itself, whatever that is, so this face is turned
    // fully to the light.
    const std::vector<Vec3f> normals = {{0, 0, 1}, light};
    const std::vector<Rgba> colours = {{100, 0, 0, 255}, {0, 100, 0, 255}};
    FaceMesh mesh;
    mesh.positions = corners;
    mesh.triangles = triangles;
    mesh.triangleFaces = faces;
    mesh.faceNormals = normals;
    mesh.faceColours = colours;
    drawFrame(graphics, [&] {
        SurfaceStyle style;
        style.lit = true;
        graphics.DrawFaces(mesh, style);
    });
    const QImage image = graphics.GetImage();
    EXPECT_NEAR(image.pixelColor(100, 100).red(), 100 * (0.75 + 0.45 * light.z), 2);
    // Both expected values fit a brightness of 0.45 + 0.45 * (normal · light) + 0.3 * normal.z.
    // The normal (0, 0, 1) makes it 0.75 + 0.45 * light.z, and the light's own direction, of
    // length 1, makes it 0.9 + 0.3 * light.z. A change of the shading has to change both lines.
    EXPECT_NEAR(image.pixelColor(200, 100).green(), 100 * (0.9 + 0.3 * light.z), 2);
}

// One layer mixes with what is behind it by its transparency; what is hidden stays hidden.
TEST(GraphicsOGL, TransparentLayer) {
    Offscreen surface;
    GraphicsOGL graphics({}, surface);
    const std::vector<Vec3f> corners = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
    // Greater z is nearer to the eye, so the wall at -1 lies behind the layer at 0. It fills the
    // left half only, which leaves the layer before the bare background on the right.
    const std::vector<Vec3f> behind = {{-1, -1, -1}, {0, -1, -1}, {0, 1, -1}, {-1, 1, -1}};
    const std::vector<uint32_t> triangles = {0, 1, 2, 0, 2, 3};
    // One face colour without a list of faces holds for the whole mesh.
    const std::vector<Rgba> halfRed = {{255, 0, 0, 128}}, green = {{0, 255, 0, 255}};
    FaceMesh layer, wall;
    layer.positions = corners;
    wall.positions = behind;
    layer.triangles = wall.triangles = triangles;
    layer.faceColours = halfRed;
    wall.faceColours = green;
    drawFrame(graphics, [&] {
        SurfaceStyle style;
        graphics.DrawFaces(wall, style);
        style.transparent = true;
        graphics.DrawFaces(layer, style);
    });
    const QImage image = graphics.GetImage();
    const QColor overWall = image.pixelColor(100, 100), overBackground = image.pixelColor(200, 100);
    // The layer covers 128 / 255 = 0.502. Over the wall this leaves 255 * 0.498 = 127 of green;
    // over the background 51 * 0.498 = 25 of green and 76.5 * 0.498 = 38 of blue.
    EXPECT_NEAR(overWall.red(), 128, 2);
    EXPECT_NEAR(overWall.green(), 127, 2);
    EXPECT_NEAR(overBackground.green(), 25, 2);
    EXPECT_NEAR(overBackground.blue(), 38, 2);
}

// In the window and in pictures that need none.
TEST(GraphicsOGL, TransparentLayersVeilOnlyTheTextsBehindThem) {
    Offscreen surface;
    GraphicsOGL window({}, surface);
    GraphicsSettings size;
    size.width = 300;
    size.height = 200;
    GraphicsZeltRaster picture(size);
    const std::vector<Vec3f> corners = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
    const std::vector<uint32_t> triangles = {0, 1, 2, 0, 2, 3};
    const std::vector<Rgba> halfRed = {{255, 0, 0, 128}};
    FaceMesh layer;
    layer.positions = corners;
    layer.triangles = triangles;
    layer.faceColours = halfRed;
    QImage letter(20, 20, QImage::Format_ARGB32_Premultiplied);
    letter.fill(Qt::white);
    // The same calls go through the common base class to both kinds of graphics, so the checks
    // below hold for the two pictures alike.
    for (Graphics* graphics : std::initializer_list<Graphics*>{&window, &picture})
        drawFrame(*graphics, [&] {
            // The number serves as x and as z: one text stands at column 100 behind the layer, the
            // other at column 200 before it. Both are drawn before the layer, so their depth must
            // decide and not the order of the calls.
            for (const float z : {-0.5f, 0.5f}) {
                Vec3f anchor;
                // The projection has to be asked for within the frame, after drawFrame has set
                // size, viewport and matrices.
                graphics->Project({z, 0, z}, anchor);
                graphics->DrawSprite({letter, {10, 10}, anchor, 2});
            }
            SurfaceStyle style;
            style.transparent = true;
            graphics->DrawFaces(layer, style);
        });
    for (const QImage& image : {window.GetImage(), picture.GetImage()}) {
        // White loses half of its green to the red layer, 255 * 0.498 = 127. Red would show
        // nothing here, as both colours have 255 of it.
        EXPECT_NEAR(image.pixelColor(100, 100).green(), 127, 2);
        EXPECT_EQ(image.pixelColor(200, 100), QColor(Qt::white));
    }
}

// The slices of a volume come from behind and cover one another in that order.
TEST(GraphicsOGL, SlicesAreMixedInTheirOrder) {
    Offscreen surface;
    GraphicsOGL graphics({}, surface);
    const std::vector<Vec3f> corners = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0},
                                        {-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}};
    const std::vector<uint32_t> triangles = {0, 1, 2, 0, 2, 3, 4, 5, 6, 4, 6, 7}, faces = {0, 0, 1, 1};
    const std::vector<Rgba> colours = {{255, 0, 0, 204}, {0, 0, 255, 204}}; // red behind blue, both almost opaque
    FaceMesh slices;
    slices.positions = corners;
    slices.triangles = triangles;
    slices.triangleFaces = faces;
    slices.faceColours = colours;
    drawFrame(graphics, [&] {
        SurfaceStyle style;
        style.transparent = style.fromBehind = true;
        graphics.DrawFaces(slices, style);
    });
    const QColor middle = graphics.GetImage().pixelColor(150, 100);
    // An opacity of 204 / 255 is 0.8. Red first becomes 0.8 * 255 + 0.2 * 26 = 209, and the blue
    // slice leaves a fifth of that, 42. Blue ends at 204 + 3 = 207. In the opposite order red
    // would be the strong one.
    EXPECT_NEAR(middle.red(), 0.2 * (0.8 * 255 + 0.2 * 26), 3);
    EXPECT_NEAR(middle.blue(), 0.8 * 255 + 0.2 * 0.2 * 77, 3);
}

// A cloud drawn from behind is mixed correctly with a transparent surface that cuts through it:
// part of the cloud lies behind the surface and part before it.
TEST(GraphicsOGL, ASurfaceWithinACloudIsVeiledByWhatLiesBeforeIt) {
    Offscreen surface;
    GraphicsOGL graphics({}, surface);
    const std::vector<uint32_t> triangles = {0, 1, 2, 0, 2, 3};
    const auto drawSquare = [&](float z, Rgba colour, bool fromBehind) {
        const std::vector<Vec3f> corners = {{-1, -1, z}, {1, -1, z}, {1, 1, z}, {-1, 1, z}};
        const std::vector<Rgba> colours(4, colour);
        FaceMesh square;
        square.positions = corners;
        square.triangles = triangles;
        square.colours = colours;
        SurfaceStyle style;
        style.transparent = true;
        style.fromBehind = fromBehind;
        graphics.DrawFaces(square, style);
    };
    drawFrame(graphics, [&] {
        drawSquare(0, {0, 255, 0, 128}, false);
        // The same two squares are offered in both rounds, and a round is left out when
        // BeginClouds declines it. Yet each square may count once only: were the opaque red also
        // laid over the green, no green would remain.
        for (const bool beforeSurfaces : {false, true})
            if (graphics.BeginClouds(beforeSurfaces)) {
                drawSquare(-0.5f, {255, 0, 0, 255}, true);
                drawSquare(0.5f, {0, 0, 255, 128}, true);
            }
    });
    const QColor middle = graphics.GetImage().pixelColor(150, 100);
    // From the front: blue covers half, 128; green covers half of the rest, 64; the opaque red
    // takes what remains, 64, and hides the background.
    EXPECT_NEAR(middle.blue(), 128, 3);
    EXPECT_NEAR(middle.green(), 64, 3);
    EXPECT_NEAR(middle.red(), 64, 3);
}

// Between the corners the value changes and the colour follows the table, through colours that no corner has.
TEST(GraphicsOGL, ColoursFollowTheTable) {
    Offscreen surface;
    GraphicsOGL graphics({}, surface);
    const std::vector<Vec3f> corners = {{-1.5f, -1, 0}, {1.5f, -1, 0}, {1.5f, 1, 0}, {-1.5f, 1, 0}};
    const std::vector<uint32_t> triangles = {0, 1, 2, 0, 2, 3};
    // The grey of the corners must not appear, since the table takes its place. It would show at
    // once if the values were ignored.
    const std::vector<Rgba> colours(4, Rgba{9, 9, 9, 255}),
        table = {{0, 0, 255, 255}, {0, 255, 0, 255}, {255, 0, 0, 255}};
    // The value rises from 0 at the left edge to 1 at the right one, so column 150 has 0.5 and
    // must show the middle entry, which lies at no corner.
    const std::vector<float> values = {0, 1, 1, 0};
    FaceMesh mesh;
    mesh.positions = corners;
    mesh.triangles = triangles;
    mesh.colours = colours;
    mesh.values = values;
    mesh.colourTable = table;
    drawFrame(graphics, [&] { graphics.DrawFaces(mesh, {}); });
    const QImage image = graphics.GetImage();
    // The comparison is exact because entries are not blended. Column 10 has the value 0.035,
    // where a linear mixture of blue and green would already hold about 18 of green.
    EXPECT_EQ(image.pixelColor(10, 100), QColor(0, 0, 255));
    EXPECT_EQ(image.pixelColor(150, 100), QColor(0, 255, 0));
    EXPECT_EQ(image.pixelColor(290, 100), QColor(255, 0, 0));
}

// --- Against the pictures that need no graphics card

// A picture that lies on a square once, and a text that stands at a wall which falls away steeply.
void fillScene(SceneStream& stream, bool withScreen) {
    QImage flag(8, 8, QImage::Format_RGB32);
    flag.fill(Qt::yellow);
    // The blue patch fills one corner and is not square, so a picture that is mirrored or turned
    // differs from the right one. The painter is a temporary and has finished when the statement
    // ends, before the image is read.
    QPainter(&flag).fillRect(0, 0, 4, 2, Qt::blue);
    QBuffer png;
    flag.scaled(64, 64).save(&png, "png");
    TextureRecord texture;
    texture.scale = 0.3f;
    texture.encoded.assign(png.data().begin(), png.data().end());
    ObjectStream papered(stream, "papered");
    papered.rectangle(-.9f, -.4f, .2f, .4f, 0, 0)->Write(texture);
    papered.show();

    ObjectStream wall(stream, "wall");
    // The wall rises from z = -3 at x = 0.3 to z = 3 at x = 1.1, that is by 7.5 per unit. It
    // passes z = 0 at x = 0.7, just where the text is anchored, so to the right of the anchor the
    // wall is nearer to the eye than the anchor.
    wall->WriteVertices(std::array{.3f, -.4f, -3.f, 1.1f, -.4f, 3.f, 1.1f, .4f, 3.f, .3f, .4f, -3.f});
    wall->WriteFaces(1, std::array{4, 0, 1, 2, 3});
    wall->WriteSingleValue(ViewerToken::FACE_COLOR, 1);
    wall.show();
    // The screen covers the same rectangle in x and y as the wall and is meant to hide the text.
    if (withScreen)
        ObjectStream(stream, "screen").rectangle(.3f, -.4f, 1.1f, .4f, 3, 1).show();
    TextsRecord number;
    number.kind = 1;
    number.colourValue = 2;
    number.positions = {.7f, 0, 0};
    number.justifications = {1};
    number.wrapWidths = number.angles = {0};
    number.sizes = {.12f};
    number.strings = {"26280"};
    ObjectStream text(stream, "number");
    text->Write(number);
    text.show({}, {{ViewerToken::OBJECT_OVERLAY, 1}});
    lookFromFront(stream);
}

// Its corners lie in the plane but for the rounding of their numbers, on either side.
TEST(GraphicsOGL, ASliceInAClipPlaneStaysWhole) {
    constexpr int side = 20;
    // u and v are perpendicular and of length 1, so cross(u, v) is the unit normal of the slice.
    // It is oblique to the axes, which makes the corners subject to rounding.
    const Vec3f u = normalised(Vec3f{1, 0.3f, 0.2f}), v = normalised(cross({0.1f, 0.2f, 1}, u));
    Vec3f origin;
    float size = 1;
    const auto at = [&](float a, float b) { return origin + size * a * u + size * b * v; };
    // Counts the pixels of a slice that is moved by `away` along the normal, in units of `size`,
    // while the clip plane stays. It reads `origin` and `size` by reference, so these have to be
    // set before the call.
    const auto countPixels = [&](float away, bool isClipped, bool withOpenGL) {
        const Vec3f shift = size * away * cross(u, v);
        std::vector<float> corners;
        std::vector<int> faces;
        for (int j = 0; j <= side; ++j)
            for (int i = 0; i <= side; ++i) {
                const Vec3f p = at(static_cast<float>(i) * 0.1f - 1, static_cast<float>(j) * 0.1f - 1) + shift;
                corners.insert(corners.end(), {p.x, p.y, p.z});
                const int k = i + j * (side + 1);
                if (i < side && j < side)
                    faces.insert(faces.end(), {4, k, k + 1, k + side + 2, k + side + 1});
            }
        SceneStream stream;
        ObjectStream slice(stream, "slice");
        slice->WriteVertices(corners);
        slice->WriteFaces(side * side, faces);
        slice->WriteSingleValue(ViewerToken::FACE_COLOR, 1);
        std::ostringstream points;
        // Nine digits bring a float back exactly. With the usual six, a coordinate such as
        // 5932123.5 would move, and the plane with it.
        points.precision(9);
        for (const Vec3f& p : {origin, at(1, 0), at(0, 1)})
            points << p.x << ' ' << p.y << ' ' << p.z << ' ';
        // The plane is given by three points: the origin, one along u and one along v. Their order
        // sets the side that is kept, the one cross(u, v) points to.
        slice.show({{ViewerToken::VIEWPORT_CLIP_PLANE, isClipped ? points.str() : "OFF"}},
                   {{ViewerToken::OBJECT_LIGHTING, 0}});
        lookFromFront(stream);
        jeqViewer viewer;
        viewer.SetWindowSize(300, 200);
        stream.replayInto(viewer);
        Offscreen surface;
        GraphicsOGL graphics(viewer.graphics().settings, surface);
        graphics.SetSize(300, 200);
        // EXPECT and not ASSERT, because the lambda returns a number and ASSERT would need a void
        // one.
        EXPECT_TRUE(viewer.DrawWith(graphics));
        const QImage image = withOpenGL ? graphics.GetImage() : drawScene(viewer, 300, 200, false);
        int count = 0;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                count += image.pixelColor(x, y) == QColor(255, 0, 0);
        return count;
    };
    // Near 5932000 neighbouring floats are 0.5 apart, so corners of the second slice miss the
    // plane by up to 0.25 in y. The shift of 0.02 * 200 = 4 used below is well beyond that.
    const std::pair<Vec3f, float> places[] = {{{300, -200, 100}, 1},
                                              {{565000, 5932000, 20}, 200}}; // the second of a map
    for (const bool withOpenGL : {true, false})
        for (const auto& place : places) {
            std::tie(origin, size) = place;
            const int whole = countPixels(0, false, withOpenGL);
            // Without this an empty picture would satisfy the comparison that follows.
            EXPECT_GT(whole, 3000);
            EXPECT_EQ(countPixels(0, true, withOpenGL), whole);
            EXPECT_EQ(countPixels(0.02f, true, withOpenGL), countPixels(0.02f, false, withOpenGL));
            // On the side that is cut away nothing may remain, so the tolerance for rounding must
            // stay smaller than 0.02 of the size.
            EXPECT_EQ(countPixels(-0.02f, true, withOpenGL), 0);
        }
}

// A clip plane in a slice takes no line away that is seen on it, such as the outline of a joint close behind.
TEST(GraphicsOGL, LinesAreSeenOnASliceButNotThroughIt) {
    Offscreen surface;
    // countPixels reads these by reference; the loop below changes them between its calls.
    bool withOpenGL = false, isOrthographic = false, isHalved = false;
    const auto countPixels = [&](int width, float behind, bool isClipped) {
        SceneStream stream;
        ObjectStream slice(stream, "slice"); // falls away by 45 degrees
        slice->WriteVertices(std::array{-1.f, -1.f, 1.f, 1.f, -1.f, 1.f, 1.f, 1.f, -1.f, -1.f, 1.f, -1.f});
        slice->WriteFaces(1, std::array{4, 0, 1, 2, 3});
        slice->WriteSingleValue(ViewerToken::FACE_COLOR, 1);
        // The slice is the plane y + z = 0. These three points span the same plane, and its kept
        // side points to the eye along (0, 1, 1).
        slice.show({{ViewerToken::VIEWPORT_CLIP_PLANE, isClipped ? "0 0 0 1 0 0 0 1 -1" : "OFF"}},
                   {{ViewerToken::OBJECT_LIGHTING, 0}});
        ObjectStream line(stream, "line");
        // Moving y and z by -behind * 0.707 each puts the line at the distance `behind` from the
        // slice: 0.01 gives -0.00707 in both. It is then on the side the clip plane would cut
        // away.
        const float away = -behind * std::numbers::sqrt2_v<float> / 2;
        line->WriteVertices(std::array{-.8f, away, away, .8f, away, away});
        line->WriteLines(std::array{0, 1});
        line->WriteSingleValue(ViewerToken::LINE_COLOR, 0);
        line.show({{ViewerToken::OBJECT_LINE_WIDTH, std::to_string(width)},
                   {ViewerToken::OBJECT_CLIP_PLANE, isHalved ? "0 0 0 0 1 0 0 0 1" : "OFF"}},
                  {{ViewerToken::OBJECT_FACES, 0}, {ViewerToken::OBJECT_LINES, 1}});
        lookFromFront(stream);
        jeqViewer viewer;
        viewer.SetWindowSize(300, 200);
        stream.replayInto(viewer);
        viewer.SetViewportParameter(viewportParameter::axisVisible, 0, false);
        viewer.SetViewportParameter(viewportParameter::orthographic, isOrthographic, false);
        const auto drawWithOpenGL = [&] {
            GraphicsOGL graphics(viewer.graphics().settings, surface);
            graphics.SetSize(300, 200);
            EXPECT_TRUE(viewer.DrawWith(graphics));
            return graphics.GetImage();
        };
        const QImage image = withOpenGL ? drawWithOpenGL() : drawScene(viewer, 300, 200);
        int count = 0;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x) {
                const QColor c = image.pixelColor(x, y);
                // The faces are red and the line blue. The limits are loose so that pixels in
                // which the line is mixed with the slice still count.
                count += c.blue() > 100 && c.green() < 50;
            }
        return count;
    };
    for (int i = 0; i < 8; ++i) {
        withOpenGL = i % 2, isOrthographic = i / 2 % 2;
        const int width = i / 4 ? 6 : 1;
        EXPECT_GT(countPixels(width, 0, false), 100 * width) << i;
        // Only the equality matters here: clipping may not change what is seen, whether or not the
        // slice itself hides some of the line.
        for (const float behind : {.01f, .03f})
            EXPECT_EQ(countPixels(width, behind, true), countPixels(width, behind, false)) << i << ' ' << behind;
        // The line's own plane is x = 0 and keeps the right half, so the allowance made for the
        // plane in the slice must also work beside a second plane.
        isHalved = true; // by a plane of its own
        EXPECT_EQ(countPixels(width, .01f, true), countPixels(width, .01f, false)) << i;
        isHalved = false;
        // The distance at which a line must vanish grows with its width: 0.04 for width 1, 0.24
        // for width 6.
        EXPECT_EQ(countPixels(width, .04f * static_cast<float>(width), false), 0) << i;
    }
}

// Both sides lie in one place, with values and lines of their own. The faces of a wall look away from the flow at it.
TEST(GraphicsOGL, OfAWallWithoutThicknessOneSeesTheSideBeforeIt) {
    Offscreen surface;
    for (int i = 0; i < 8; ++i) {
        // Again one bit per choice: the renderer, whether the green side's flow lies behind the
        // wall, and lighting.
        const bool withOpenGL = i % 2, isBehind = i / 2 % 2, isLit = i / 4;
        const std::array<std::array<int32_t, 5>, 2> windings{{{4, 0, 1, 2, 3}, {4, 3, 2, 1, 0}}};
        SceneStream stream;
        for (const int side : {0, 1}) {
            // With isBehind false, red gets -1 and green 1, so green is seen; with isBehind true
            // it is the other way round.
            const float z = side == isBehind ? -1.f : 1.f; // where its flow is; the eye is at 1
            const float y = side ? .5f : -.5f;
            ObjectStream wall(stream, side ? "green" : "red");
            wall->WriteVertices(std::array{-1.f, -1.f, 0.f, 1.f, -1.f, 0.f, 1.f, 1.f, 0.f, -1.f, 1.f, 0.f});
            // For a flow at z = 1 the corners run 3, 2, 1, 0, which is clockwise for the eye and
            // turns the face to -z, away from its flow.
            wall->WriteFaces(1, windings[z > 0]);
            wall->WriteSingleValue(ViewerToken::FACE_COLOR, side ? .5f : 1.f);
            wall.show({}, {{ViewerToken::OBJECT_LIGHTING, isLit}});
            ObjectStream line(stream, side ? "line on green" : "line on red");
            line->WriteVertices(std::array{-.8f, y, 0.f, .8f, y, 0.f});
            // The lines carry normals that point to the flow, opposite to those of their faces.
            // They tell to which side a line belongs, as its place alone does not.
            line->WriteVectors(ViewerToken::VERTEX_NORMALS, std::array{0.f, 0.f, z, 0.f, 0.f, z});
            line->WriteLines(std::array{0, 1});
            line->WriteSingleValue(ViewerToken::LINE_COLOR, 0);
            line.show({{ViewerToken::OBJECT_LINE_WIDTH, "3"}}, {{ViewerToken::OBJECT_LINES, 1}});
        }
        lookFromFront(stream);
        jeqViewer viewer;
        viewer.SetWindowSize(300, 200);
        stream.replayInto(viewer);
        QImage image;
        if (withOpenGL) {
            GraphicsOGL graphics(viewer.graphics().settings, surface);
            graphics.SetSize(300, 200);
            ASSERT_TRUE(viewer.DrawWith(graphics));
            image = graphics.GetImage();
        } else {
            image = drawScene(viewer, 300, 200);
        }
        const QColor wall = image.pixelColor(150, 100);
        // Green is compared with red and not with a fixed number, since lighting changes the
        // brightness. The middle pixel lies between the two lines.
        EXPECT_EQ(wall.green() > wall.red(), !isBehind) << i;
        const auto hasLine = [&](int y) {
            int blue = 0;
            // Twenty rows are searched, because the exact row depends on the projection. Row 50 is
            // in the upper half, where the green side has its line, and row 150 in the lower half
            // with that of the red side.
            for (int row = y - 10; row < y + 10; ++row)
                blue += image.pixelColor(150, row).blue() > 150;
            return blue > 0;
        };
        EXPECT_EQ(hasLine(50), !isBehind) << i << ", on green";
        EXPECT_EQ(hasLine(150), isBehind) << i << ", on red";
    }
}

// A bent square of quadrilaterals, 2 wide.
struct Sheet {
    float height = 0;
    bool looksUp = true; // the normals of its faces
    float colour = 0;    // of ObjectStream: 0.5 green, 1 red
    int offset = 2;      // 1 for contours
    int firstCorner = 0; // of the faces, which decides how they are cut into triangles
    int cells = 10;
    std::string domain = "Solid";
};
// How high the corners rise above the middle: twisted, or round as a pipe.
struct Bend {
    // The height is height + twist * x * y - arch * x * x. A twist of 0.002 moves the corners by
    // 0.002 up or down; an arch of 0.3 lowers the edges at x = -1 and 1 by 0.3.
    float twist = 0, arch = 0;
};

// The share of the sheets' pixels that shows red, seen from above and turned by an angle.
float findRed(Offscreen& surface, const std::vector<Sheet>& sheets, Bend bend, float degrees, bool withOpenGL) {
    // Each sheet becomes an object of its own, bent first and then turned about the x axis, so
    // that the camera can stay where it is.
    SceneStream stream;
    for (const Sheet& sheet : sheets) {
        std::vector<float> vertices;
        std::vector<int32_t> faces;
        const float radians = degrees * std::numbers::pi_v<float> / 180;
        for (int j = 0; j <= sheet.cells; ++j)
            for (int i = 0; i <= sheet.cells; ++i) {
                const float x = 2 * static_cast<float>(i) / static_cast<float>(sheet.cells) - 1,
                            y = 2 * static_cast<float>(j) / static_cast<float>(sheet.cells) - 1,
                            z = sheet.height + bend.twist * x * y - bend.arch * x * x;
                vertices.insert(vertices.end(), {x, y * std::cos(radians) + z * std::sin(radians),
                                                 z * std::cos(radians) - y * std::sin(radians)});
                const int k = i + j * (sheet.cells + 1);
                std::array corners{k, k + 1, k + sheet.cells + 2, k + sheet.cells + 1};
                // The reversed order of corners turns the normal of the face without moving the
                // face.
                if (!sheet.looksUp)
                    std::ranges::reverse(corners);
                // Starting at another corner changes the diagonal along which a cell is cut. With
                // ten cells, 0.2 wide, and a twist of 0.002 the two diagonals differ in the middle
                // by 0.002 * 0.04 / 2 = 0.00004, so sheets with equal corners still cross one
                // another.
                std::ranges::rotate(corners, corners.begin() + sheet.firstCorner);
                // The vertices have one row and one column more than the cells, and from these
                // last ones no cell starts.
                if (i < sheet.cells && j < sheet.cells) {
                    faces.push_back(4);
                    faces.insert(faces.end(), corners.begin(), corners.end());
                }
            }
        // The place in the list makes the names differ; therefore the loop has to run over
        // references to the list's own elements.
        const std::string number = std::to_string(&sheet - sheets.data());
        ObjectStream object(stream, "/CASE:a/DOMAIN:" + sheet.domain + ":/BOUNDARY:" + number + ":Global:0");
        object->WriteVertices(vertices);
        object->WriteFaces(sheet.cells * sheet.cells, faces);
        object->WriteSingleValue(ViewerToken::FACE_COLOR, sheet.colour);
        object.show({}, {{ViewerToken::OBJECT_LIGHTING, 0}, {ViewerToken::OBJECT_POLYGON_OFFSET, sheet.offset}});
    }
    lookFromFront(stream);
    jeqViewer viewer;
    viewer.SetWindowSize(600, 400);
    stream.replayInto(viewer);
    for (const unsigned aid : {viewportParameter::axisVisible, viewportParameter::rulerVisible})
        viewer.SetViewportParameter(aid, 0, false);
    GraphicsOGL graphics(viewer.graphics().settings, surface);
    graphics.SetSize(600, 400);
    EXPECT_TRUE(viewer.DrawWith(graphics));
    const QImage image = withOpenGL ? graphics.GetImage() : drawScene(viewer, 600, 400, false);
    int red = 0, green = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) {
            const QColor colour = image.pixelColor(x, y);
            red += colour.red() > 200 && colour.green() < 50;
            green += colour.green() > 200 && colour.red() < 50;
        }
    // Ensures that the share rests on enough pixels. The maximum in the next line avoids a
    // division of 0 by 0 when nothing was drawn.
    EXPECT_GT(red + green, 10000);
    return static_cast<float>(red) / static_cast<float>(std::max(red + green, 1));
}

// However thin it is; yet what lies in one place has an order of its own.
TEST(GraphicsOGL, OfTheSidesOfAThinPartOneSeesTheNearer) {
    constexpr float green = .5f, red = 1;
    constexpr Bend flat, twisted{.twist = .002f}, round{.arch = .3f};
    // The part is 0.0004 thick, red above and green below with the faces looking outwards. In each
    // scene further down the sheet that must win is red, so one check serves them all.
    const Sheet above{.colour = red}, below{.height = -4e-4f, .looksUp = false, .colour = green};
    // These two share the same height. The flow looks down, away from its own side, as the
    // boundary of a flow does, and starts its cells at another corner than the solid.
    const Sheet solid{.colour = green, .firstCorner = 1}, flow{.looksUp = false, .colour = red, .domain = "Air"};
    // Takes the sheet by value and changes this copy, so the sheets above can serve several
    // scenes.
    const auto with = [](Sheet sheet, const auto& change) {
        change(sheet);
        return sheet;
    };
    const auto contour = [](Sheet& sheet) { sheet.offset = 1; };
    const auto fine = [](Sheet& sheet) { sheet.cells = 40; };
    // Meshes of 40 and 53 cells have few corners in common. On the arch of 0.3 their chords miss
    // the true curve by up to about 0.00019 and 0.00011, so the flat pieces pass through one
    // another although both follow one surface.
    const auto finer = [](Sheet& sheet) { sheet.cells = 53; };
    struct Scene {
        const char* name;
        std::vector<Sheet> sheets;
        std::vector<Bend> bends;
    };
    const Scene scenes[] = {
        {"a thin part", {above, below}, {flat, twisted, round}},
        {"contours on its far side", {above, with(below, contour)}, {flat, twisted}},
        {"a slice close before a floor",
         {with(solid, [](Sheet& floor) { floor.looksUp = false; }), with(above,
                                                                         [](Sheet& slice) {
                                                                             slice.height = 4e-4f;
                                                                             slice.cells = 7;
                                                                         })},
         {flat, twisted}},
        {"contours on a surface", {solid, with(above, contour)}, {flat, twisted, round}},
        {"a flow before a solid", {solid, flow}, {flat, twisted, round}},
        {"a flow before a solid with another mesh", {with(solid, fine), with(flow, finer)}, {flat, round}},
    };
    Offscreen offscreen;
    for (const auto& [name, sheets, bends] : scenes)
        for (const Bend& bend : bends)
            for (const float degrees : {0.f, 35.f, 80.f})
                for (const bool withOpenGL : {false, true})
                    for (const bool isReversed : {false, true}) {
                        // The same result is demanded in either order, so it cannot come from
                        // which sheet is drawn first or last. Reversing also swaps the numbers in
                        // the names.
                        const std::vector<Sheet> order =
                            isReversed ? std::vector(sheets.rbegin(), sheets.rend()) : sheets;
                        EXPECT_GT(findRed(offscreen, order, bend, degrees, withOpenGL), .99f)
                            << name << (withOpenGL ? " with OpenGL" : "") << " at " << degrees
                            << " degrees, twisted by " << bend.twist << ", arch " << bend.arch;
                    }
}

// Compares the two renderers pixel by pixel on one scene with a texture and a text, and checks
// that the text is hidden by a screen before it but not by the wall it stands at.
TEST(GraphicsOGL, ShowsWhatPicturesWithoutADisplayShow) {
    for (const bool withScreen : {false, true}) {
        SceneStream stream;
        fillScene(stream, withScreen);
        jeqViewer viewer;
        viewer.SetWindowSize(300, 200);
        stream.replayInto(viewer);
        for (const unsigned aid : {viewportParameter::axisVisible, viewportParameter::rulerVisible})
            viewer.SetViewportParameter(aid, 0, false);
        const QImage ours = drawScene(viewer, 300, 200, false);
        Offscreen surface;
        GraphicsOGL graphics(viewer.graphics().settings, surface);
        graphics.SetSize(300, 200);
        ASSERT_TRUE(viewer.DrawWith(graphics));
        const QImage theirs = graphics.GetImage();
        int different = 0, white = 0, beyondAnchor = 0;
        for (int y = 0; y < 200; ++y)
            for (int x = 0; x < 300; ++x) {
                const QColor a = ours.pixelColor(x, y), b = theirs.pixelColor(x, y);
                // The three differences are added, 765 at most, and small ones from smoothing or
                // rounding pass. Fewer than 300 of the 60000 pixels may differ strongly, half a
                // percent.
                different +=
                    std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) + std::abs(a.blue() - b.blue()) > 150;
                // White has much green and much blue. The yellow and blue of the flag and the red
                // of the faces each lack one of them, so what counts is the text.
                white += b.green() > 200 && b.blue() > 200;
                beyondAnchor += b.green() > 200 && b.blue() > 200 && x > 245;
            }
        EXPECT_LT(different, 300);
        EXPECT_EQ(white > 50, !withScreen);
        // Columns beyond 245 lie to the right of the anchor, where the wall is nearer than the
        // anchor. The text must be judged by the depth of its anchor as a whole, or this half
        // would disappear.
        EXPECT_EQ(beyondAnchor > 20, !withScreen) << "the half that would lie within the wall";
    }
}

} // namespace
