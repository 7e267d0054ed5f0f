/*
 * Exports scenes and holds the result against the viewer's own picture, a checking script and
 * known numbers. ViewerExport fills a viewer from streamed records, while EngineExport has the
 * engine run a command file that prints the scene. Both read the document back through
 * ExportTest::read, which runs the script first and leaves its output for tests that look at the
 * measures. Pictures are compared by the share of pixels that differ clearly, because edges and
 * letters need not fall on the same pixels. The tests work in a folder, where later steps may rely
 * on files of earlier ones.
 */
#include "ExportedScene.h"
#include "ogl/core/gltf/exportGLTF.h"
#include "ogl/core/StrokeFont.h"
#include "ogl/core/tests/SceneStream.h"
#include "testing/TestFolder.h"

#include <fstream>
#include <numbers>
#include <QBuffer>

namespace {

using enum ViewerToken;

// The part of the pixels in which two pictures differ clearly.
double difference(const QImage& a, const QImage& b, int tolerance) {
    if (a.size() != b.size())
        return 1;
    int different = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x) {
            const QRgb p = a.pixel(x, y), q = b.pixel(x, y);
            different += std::max({std::abs(qRed(p) - qRed(q)), std::abs(qGreen(p) - qGreen(q)),
                                   std::abs(qBlue(p) - qBlue(q))}) > tolerance;
        }
    return static_cast<double>(different) / a.width() / a.height();
}

// Does nothing unless the environment variable names a folder. Failing to save doesn't fail the
// test.
void keep(const QImage& picture, const std::string& name) {
    if (const char* folder = std::getenv("LUMORA_KEEP_PICTURES"))
        picture.save(QString("%1/%2.png").arg(folder, name.c_str()));
}

class ExportTest : public FolderTest {
  protected:
    std::string contents(const std::string& name) const { return FolderTest::read(name); }
    // The name may lead into a subfolder. Each call overwrites measures.txt, so a test has to read
    // the measures before it reads another scene.
    ExportedScene read(const std::string& name = "scene.gltf") const {
        EXPECT_EQ(shell("python3 " LUMORA_TEST_DATA "/check_scene.py " + name + " > measures.txt"), 0);
        return ExportedScene(folder + name);
    }
};

// --- Scenes made by hand ---

class ViewerExport : public ExportTest {
  protected:
    // May be called again after more objects were streamed. The objects exist only after the
    // replay, so they are put into the viewport after it. Axes and ruler go off to leave the
    // objects alone in the picture.
    void load() {
        viewer.SetWindowSize(300, 300);
        stream.replayInto(viewer);
        Viewport& viewport = *viewer.currentViewport();
        for (const auto& [id, object] : viewer.objects())
            if (!object->IsDecoration())
                viewport.AddObject(object->name());
        viewport.SetIntParameter(viewportParameter::axisVisible, 0);
        viewport.SetIntParameter(viewportParameter::rulerVisible, 0);
        Transform front;
        front.rotation.Reset();
        viewport.SetView(front);
    }
    ExportedScene exported() {
        EXPECT_TRUE(exportGLTF(viewer, folder + "scene.gltf"));
        return read();
    }

    SceneStream stream;
    jeqViewer viewer;
};

TEST_F(ViewerExport, LooksAsInTheViewer) {
    const auto square = [&](const std::string& name, float x, float y) {
        ObjectStream object(stream, name);
        object->WriteVertices(std::array{x, y, 0.f, x + .4f, y, 0.f, x + .4f, y + .4f, 0.f, x, y + .4f, 0.f});
        object->WriteFaces(2, std::array{3, 0, 1, 2, 3, 0, 2, 3});
        return object;
    };
    ObjectStream byFace = square("Values per face", -.95f, .5f);
    byFace->WriteValues(FACE_COLORS, std::array{.2f, 3.f});
    byFace.show();
    ObjectStream singles = square("Two single colours", -.45f, .5f);
    singles->WriteValues(VERTEX_COLORS, std::array{2.f, 3.f, 3.f, 2.f});
    singles.show();
    ObjectStream fading = square("Transparency alone", .05f, .5f);
    fading->WriteSingleValue(VERTEX_COLOR, 1);
    fading->WriteTransparencyMap(std::array{0.f, 0.f, 1.f, 1.f});
    fading->WriteValues(VERTEX_TRANSPARENCIES, std::array{0.f, 1.f, 1.f, 0.f});
    fading.show();
    ObjectStream both = square("Both maps", .55f, .5f);
    both->WriteValues(VERTEX_COLORS, std::array{0.f, 0.f, 1.f, 1.f});
    both->WriteTransparencyMap(std::array{0.f, 0.f, 1.f, 1.f});
    both->WriteValues(VERTEX_TRANSPARENCIES, std::array{0.f, 1.f, 1.f, 0.f});
    both.show();

    ObjectStream(stream, "Corners in one colour")
        .rectangle(.55f, 0, .9f, .35f, 0, 1)
        .show({{OBJECT_POLYGON_MODE, "POINT"}});

    // The face begins at its inward corner, number 1. A fan from there, (1, 2, 3) and (1, 3, 0),
    // stays within the outline, while one from corner 0 would fill the hollow with (0, 1, 2).
    ObjectStream concave(stream, "Concave");
    concave->WriteVertices(std::array{-.9f, 0.f, 0.f, -.7f, .3f, 0.f, -.5f, 0.f, 0.f, -.7f, .45f, 0.f});
    concave->WriteFaces(1, std::array{4, 1, 2, 3, 0});
    concave.show();

    // One blue quarter on yellow has no symmetry that would hide a picture turned upside down or
    // sideways. The painter is a temporary, so it has finished before the flag is scaled.
    QImage flag(8, 8, QImage::Format_RGB32);
    flag.fill(Qt::yellow);
    QPainter(&flag).fillRect(0, 0, 4, 4, Qt::blue);
    QBuffer png;
    flag.scaled(64, 64).save(&png, "png");
    TextureRecord picture;
    picture.scale = 0.4f;
    picture.repeat = 1;
    picture.encoded.assign(png.data().begin(), png.data().end());
    ObjectStream papered = square("Picture", 0, 0);
    papered->Write(picture);
    papered.show();

    SymbolInstancesRecord arrows;
    arrows.symbol.type = 3;
    arrows.symbol.headWidth = 0.2f;
    arrows.values = arrows.lineValues = {.5f, 1};
    arrows.scales = {.4f, .4f};
    arrows.positions = {.1f, -.9f, 0, .1f, -.7f, 0};
    arrows.frames = {1, 0, 0, 0, 1, 0, .7f, 0, .7f, 0, 1, 0};
    ObjectStream plot(stream, "Arrows");
    plot->Write(arrows);
    plot.show({}, {{OBJECT_LIGHTING, 1}});
    // The same record again with another symbol. The shift applies to z too, so the dots lie at z
    // = 0.5.
    arrows.symbol.type = 52;
    arrows.scales = {12, 20};
    for (float& place : arrows.positions)
        place += .5f;
    ObjectStream cloud(stream, "Dots");
    cloud->Write(arrows);
    cloud.show();

    ObjectStream(stream, "Copies")
        .rectangle(-.9f, -.3f, -.8f, -.2f, 0, .5f)
        .show({}, {{OBJECT_INSTANCES, 3}, {OBJECT_VISIBILITY_TRANSFORM_BASE, 1}});
    load();
    jeqGraphicObj& copies = *viewer.GetObjectByName("Copies");
    using namespace objectAttribute;
    copies.SetIntAttribute(cullingMode, 1); // mirror images that face inwards would vanish
    copies.SetFloatAttribute(replicationRotAngle, 10);
    copies.SetArrayAttribute(replicationTrans, std::array{.2f, 0.f, 0.f}.data());
    // The plane goes through (0, 0, 0), (0, 1, 0) and (0, 0, 1), which is x = 0: copies on the
    // left get their images on the right. The uneven offset scale then shows whether the
    // transforms are applied in the right order.
    copies.SetIntAttribute(mirrorPlaneVisible, 1);
    copies.SetArrayAttribute(mirrorPlane, std::array{0.f, 0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 0.f, 1.f}.data());
    copies.SetFloatAttribute(offsetAngle, 5);
    copies.SetArrayAttribute(offsetScale, std::array{.9f, 2.f, 1.f}.data());
    copies.SetArrayAttribute(offsetTrans, std::array{0.f, -.2f, 0.f}.data());

    const QImage ours = exported().draw(300, 300, Qt::black), theirs = drawScene(viewer, 300, 300, false);
    keep(ours, "exported");
    // Of 90000 pixels, fewer than 540 may differ.
    EXPECT_LT(difference(ours, theirs, 20), 0.006); // edges fall on other pixels
}

TEST_F(ViewerExport, TextsKeepTheirLettersColoursAndPlaces) {
    TextsRecord notes;
    notes.colourValue = 2;
    notes.positions = {.06f, .2f, 0, .06f, .8f, 0};
    notes.justifications = {0, 0};
    notes.wrapWidths = notes.angles = {0, 0};
    notes.sizes = {.1f, .1f};
    notes.strings = {"20 µm at 45°", "<COLOR=FF0000>Größe Ω</COLOR> Ж"};
    ObjectStream written(stream, "Notes");
    written->Write(notes);
    written.show();
    // Only kind and places change; strings, sizes and colour stay those of the first record. The
    // overlay attribute below is what lets makeObjectNode build nodes for texts in the scene.
    notes.kind = 1;
    notes.positions = {-.5f, .2f, 0, 0, -.2f, .5f};
    ObjectStream within(stream, "Notes in the scene");
    within->Write(notes);
    within.show({}, {{OBJECT_OVERLAY, 1}});
    load();
    const QImage ours = exported().draw(300, 300, Qt::black), theirs = drawScene(viewer, 300, 300);
    keep(ours, "exported texts");
    EXPECT_LT(difference(ours, theirs, 150), 0.02); // letters have soft edges here, and a shade
    // Letters cover little of the picture, so the limit above might hold even if some were
    // missing. Comparing with black counts the lit pixels, and the export must have between 0.75
    // and 1.25 times those of the viewer.
    const auto inkOf = [](const QImage& picture) {
        QImage black(picture.size(), QImage::Format_RGB32);
        black.fill(Qt::black);
        return difference(picture, black, 150);
    };
    EXPECT_NEAR(inkOf(ours) / inkOf(theirs), 1, 0.25);
}

TEST_F(ViewerExport, ATextIsSeenWholeOrNotAtAll) {
    // The wall is the plane z = -2y. At y = 0 it passes through the number's place, and just
    // below, at y = -0.05, it already stands 0.1 in front: a test by depth alone would cut the
    // digits.
    ObjectStream wall(stream, "Wall"); // which goes back by twice its height
    wall->WriteVertices(std::array{-1.f, -1.f, 2.f, 1.f, -1.f, 2.f, 1.f, 1.f, -2.f, -1.f, 1.f, -2.f});
    wall->WriteFaces(1, std::array{4, 0, 1, 2, 3});
    wall->WriteSingleValue(FACE_COLOR, 0);
    wall.show();
    TextsRecord number;
    number.kind = 1;
    number.colourValue = 2;
    number.justifications = {0};
    number.wrapWidths = number.angles = {0};
    number.sizes = {.1f};
    number.strings = {"26280"};
    // Streams the number again under the same name and gives the lit pixels of the export first,
    // then those of the viewer. The wall must stay below the red of 150 to be left out of the
    // count.
    const auto inkWith = [&](Vec3f place) {
        number.positions = {place.x, place.y, place.z};
        ObjectStream shown(stream, "Number");
        shown->Write(number);
        shown.show({}, {{OBJECT_OVERLAY, 1}});
        load();
        const auto inkOf = [](const QImage& picture) {
            int white = 0;
            for (int y = 0; y < picture.height(); ++y)
                for (int x = 0; x < picture.width(); ++x)
                    white += qRed(picture.pixel(x, y)) > 150;
            return white;
        };
        return std::pair(inkOf(exported().draw(300, 300, Qt::black)), inkOf(drawScene(viewer, 300, 300)));
    };
    const auto [onWall, onWallInViewer] = inkWith({-.5f, 0, 0});
    EXPECT_GT(onWallInViewer, 200);
    EXPECT_NEAR(onWall, onWallInViewer, 0.25 * onWallInViewer);
    // Here the wall passes 0.5 in front of the number, which must vanish from both pictures.
    EXPECT_EQ(inkWith({-.5f, 0, -.5f}), std::pair(0, 0));
    // The pane at z = 2.5 stands before wall and number alike. Being transparent, it mustn't count
    // as something that hides a text.
    ObjectStream(stream, "Pane").rectangle(-1, -1, 1, 1, 2.5f, 0).show({{OBJECT_FACE_TRANSPARENCY, "0.2"}});
    EXPECT_GT(inkWith({-.5f, 0, 0}).first, 200) << "through a transparent pane";
}

TEST_F(ViewerExport, ReflectionsVolumesAndOddDataGiveValidFiles) {
    QBuffer png;
    QImage(4, 4, QImage::Format_RGB32).save(&png, "png");
    TextureRecord mirror;
    mirror.mode = 1;
    mirror.encoded.assign(png.data().begin(), png.data().end());
    // Named like the camera's node, to see that the object gets the number 2 instead.
    ObjectStream shiny(stream, "Camera0");
    shiny.rectangle(0, 0, 1, 1, 0, 2)->Write(mirror);
    shiny.show({}, {{OBJECT_LIGHTING, 1}});

    // The name holds a quote, a backslash, a control character and a byte that isn't valid UTF-8,
    // and the data below hold values that are infinite or not a number. JSON can take none of
    // these as they are.
    ObjectStream volume(stream, "Volume \"\\\x01\xff");
    volume->WriteVertices(std::array{0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 0.f, 1.f, 0.f});
    volume->WriteValues(VERTEX_COLORS, std::array{0.f, NAN, 1.f});
    volume->Write(FaceSetsRecord{{3, 0, 1, 2, 3, 2, 1, 0}, {0, 0, 1, INFINITY, NAN, 1}, {1, 1}});
    volume.show();

    // Both points of the line are at height 0, so the label has a width but no height.
    LabelRecord line;
    line.vertices = {0, 0, 1, 0};
    line.vertexValues = {0, 0};
    ObjectStream flat(stream, "Without height");
    flat->Write(line);
    flat.show();
    load();

    const ExportedScene scene = exported();
    ASSERT_EQ(scene.drawn.size(), 3u);
    EXPECT_EQ(scene.drawn[0].name, "Camera0_2");
    EXPECT_TRUE(scene.drawn[2].values.contains("faceNormal"));
}

TEST_F(ViewerExport, AChangedObjectChangesOnlyItsOwnChecksum) {
    // The first two names have the same components and come out as A and A_2, the third as B. With
    // the camera that makes the four checksums expected below.
    for (const char* name : {":/CONTOUR:A:Cartesian:0", ":1/CONTOUR:A:Cartesian:0", ":/PLANE:B:Cartesian:0"}) {
        ObjectStream object(stream, name);
        object.rectangle(0, 0, 1, 1, 0, 2)->WriteValues(VERTEX_COLORS, std::array{0.f, 0.f, 1.f, 1.f});
        object.show();
    }
    load();
    const ExportedScene before = exported();
    auto expected = before.checksums();
    ASSERT_EQ(expected.size(), 4u);

    viewer.GetObjectByName(":/CONTOUR:A:Cartesian:0")->SetIntAttribute(objectAttribute::numInstances, 360);
    const ExportedScene after = exported();
    // The exchange puts the new checksum of A into the expected ones and hands back the old, which
    // must differ. The next comparison then shows that the other three have stayed.
    EXPECT_NE(std::exchange(expected.at("A"), after.checksums().at("A")), after.checksums().at("A"));
    EXPECT_EQ(after.checksums(), expected);
    // 360 copies of A and one drawing each of the other two. The number of buffers stays, since
    // makeCopies lets the copies share one mesh.
    EXPECT_EQ(after.drawn.size(), 362u);
    EXPECT_EQ(after.document["buffers"].toObject().size(), before.document["buffers"].toObject().size());
}

TEST_F(ViewerExport, AnArchiveHoldsTheFilesInOrderAndLeavesNothingElse) {
    // Nothing has been streamed yet: this exports an empty scene, whose document must survive the
    // archive exports further down unchanged.
    load();
    EXPECT_TRUE(exported().drawn.empty());
    const std::string document = contents("scene.gltf");
    ObjectStream object(stream, "Plane");
    object.rectangle(0, 0, 1, 1, 0, 2)->WriteValues(VERTEX_COLORS, std::array{0.f, 0.f, 1.f, 1.f});
    object.show();
    load();

    ASSERT_EQ(shell("mkdir tmp"), 0);
    // Temporary files now go to a folder of the test's own. That rmdir succeeds proves it empty
    // after one export that worked and one that failed. Without the folder the third export has
    // nowhere to write.
    setenv("TMPDIR", (folder + "tmp").c_str(), 1);
    // The ending is in capitals here, and must still give an archive.
    EXPECT_TRUE(exportGLTF(viewer, folder + "scene.QZV"));
    EXPECT_FALSE(exportGLTF(viewer, folder + "missing/scene.qzv"));
    EXPECT_EQ(shell("rmdir tmp"), 0);
    EXPECT_FALSE(exportGLTF(viewer, folder + "scene.qzv")); // no place for the files
    unsetenv("TMPDIR");

    EXPECT_EQ(contents("scene.gltf"), document);
    // Reduces the list of entries to their endings. As uniq merges neighbours only, a kind that
    // came back later would appear twice, so the line compared next proves the order too.
    EXPECT_EQ(shell("unzip -Z1 scene.QZV | sed 's/.*[.]//' | uniq | xargs > kinds && unzip -q scene.QZV -d out"), 0);
    EXPECT_EQ(contents("kinds"), "gltf bin glsl png\n");
    EXPECT_EQ(read("out/scene.gltf").drawn.size(), 1u);

    // On Linux this device can be opened but refuses what is written to it for want of space, so
    // the failure comes while writing, not on opening.
    ASSERT_EQ(shell("ln -s /dev/full full.gltf"), 0);
    EXPECT_FALSE(exportGLTF(viewer, folder + "full.gltf"));
}

TEST(StrokeFont, ReadsStrokesAndContoursAndRefusesDamagedFiles) {
    StrokeFont font;
    const auto read = [&](const char* text) {
        std::istringstream file(text);
        return font.read(file);
    };
    ASSERT_TRUE(read("0\n32  \n0\n33 !\n1\n10 -5 110 50\n"));
    EXPECT_EQ(font.glyph('!')->strokes.size(), 2u);
    EXPECT_EQ(font.LineWidth("!!"), 210);
    EXPECT_EQ(font.lineHeight(), 60);
    // A contour of three points comes out as one triangle, kept as three entries.
    ASSERT_TRUE(read("2\n32\n0\n33 !\n4\n3\n0 0\n10 0\n0 20\n"));
    EXPECT_EQ(font.glyph('!')->triangles.size(), 3u);
    // The second text ends after one of the three points it announces. In both the space comes
    // before the damage, yet a refused file must leave no glyph behind, not even those read
    // before.
    for (const char* damaged : {"2\n32\n0\n34\n0\n", "2\n32\n4\n3\n0 0\n"}) {
        EXPECT_FALSE(read(damaged));
        EXPECT_EQ(font.glyph(' '), nullptr);
    }
}

// --- Scenes of the engine ---

class EngineExport : public ExportTest {
  protected:
    // The stream is a temporary and closes at the end of its statement, so the command file is
    // complete when the engine starts. The engine runs only if the sample results were made;
    // otherwise the result is not 0.
    int run(const std::string& sample, const std::string& commands) const {
        std::ofstream(folder + "session.cse") << "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n" << commands;
        return shell(LUMORA_BIN "/makeresults " + sample +
                     " results.res > output.txt && " LUMORA_BIN "/engine -b session.cse > output.txt");
    }
    // Some is left: the viewer has its ruler and axes.
    double differenceFromViewer(const std::string& sample, const std::string& commands) const {
        // Both prints belong to one session and show the same state. The white background matches
        // the one that the exported scene is drawn on.
        EXPECT_EQ(run(sample, commands + "> print viewer.png, Width=800, Height=450, White Background=On\n"
                                         "> print scene.gltf, Width=800, Height=450\n"),
                  0);
        const QImage ours = read().draw(800, 450, Qt::white), theirs((folder + "viewer.png").c_str());
        keep(ours, sample + " exported");
        keep(theirs, sample);
        return difference(ours, theirs, 100);
    }
};

TEST_F(EngineExport, TheSampleSessionLooksAsInTheViewer) {
    std::stringstream sample;
    sample << std::ifstream(LUMORA_TEST_DATA "/../../../../samples/turbine-stage.cse").rdbuf();
    EXPECT_LT(differenceFromViewer("stage", sample.str()), 0.03);
    EXPECT_EQ(shell(LUMORA_BIN "/Pallix -c qzv scene.wqs && unzip -tq scene.qzv"), 0);
}

TEST_F(EngineExport, TwelveCopiesOfAContourCloseTheRing) {
    // Twelve copies over twelve passages in 360 degrees stand 30 degrees apart, so together they
    // close the ring.
    EXPECT_LT(differenceFromViewer("annulus", "> load filename=results.res\n"
                                              "DEFAULT INSTANCE TRANSFORM: Default Transform\n"
                                              "  Instancing Info From Domain = Off\n"
                                              "  Number of Copies = 12\n"
                                              "  Number of Passages in 360 = 12\n"
                                              "END\n"
                                              "CONTOUR: Rings\n"
                                              "  Location List = Stator Inlet\n"
                                              "  Colour Variable = Pressure\n"
                                              "END\n"
                                              "> show Rings\n"
                                              "> hide Wireframe\n"
                                              "> autolegend plot=/CONTOUR:Rings\n"
                                              "> setcamera viewport=1, camera=+Z\n"),
              0.05);
    // The first measure is the area. Each of the twelve copies adds a quarter of pi, about 0.785,
    // so one missing would lie far outside the tolerance.
    EXPECT_NEAR(std::stod(contents("measures.txt")), 3 * std::numbers::pi, 0.02);
    // In WebGL primitive 1 stands for lines: the contour must come with its lines, not just its
    // filled bands.
    EXPECT_TRUE(std::ranges::any_of(ExportedScene(folder + "scene.gltf").drawn, [](const auto& what) {
        return what.name.startsWith("Rings") && what.primitive["primitive"] == 1;
    }));
}

TEST_F(EngineExport, APlaneKeepsItsSizeAndItsPressures) {
    // The expectations don't depend on the scale: the document has to carry pressures as they are,
    // not places in a colour map that a logarithm has moved.
    for (const char* scale : {"Linear", "Logarithmic"}) {
        SCOPED_TRACE(scale);
        ASSERT_EQ(run("duct", std::string("> load filename=results.res\n"
                                          "PLANE: Plane 1\n"
                                          "  Option = XY Plane\n"
                                          "  Z = 0.2 [m]\n"
                                          "  Colour Mode = Variable\n"
                                          "  Colour Variable = Pressure\n"
                                          "  Colour Scale = ") +
                                  scale +
                                  "\nEND\n"
                                  "> show Plane 1\n"
                                  "> hide Wireframe\n"
                                  "> autolegend plot=/PLANE:Plane 1\n"
                                  "> print scene.gltf\n"),
                  0);
        const ExportedScene scene = read();
        const auto plane = std::ranges::find_if(scene.drawn, [](auto& d) { return d.name.contains("Plane 1"); });
        ASSERT_NE(plane, scene.drawn.end());
        const auto positions = scene.attribute(*plane, "POSITION"), pressures = scene.attribute(*plane, "TEXCOORD0");
        // Positions have three numbers to a vertex and pressures one, so 3 * i is the x of vertex
        // i. The pressure rises from 100 at x = 0 to 120 at x = 2.
        for (size_t i = 0; i < pressures.size(); ++i)
            ASSERT_NEAR(pressures[i], 100 + 10 * positions[3 * i], 0.06);
        std::istringstream measures(contents("measures.txt"));
        for (const double expected : {2., 0., 2., 0., 1., .2, .2}) { // area, then the ranges of x, y and z
            double found = -1;
            measures >> found;
            EXPECT_NEAR(found, expected, 1e-4);
        }
    }
    // A failed export must reach the caller as the engine's exit code.
    EXPECT_NE(run("duct", "> load filename=results.res\n> print missing/scene.gltf\n"), 0);
}

} // namespace
