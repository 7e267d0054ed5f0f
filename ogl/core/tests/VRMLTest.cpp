/*
 * Exports small scenes as VRML and checks the text of the resulting file. The tests fill the
 * fixture's stream through ObjectStream, then call write(), which replays the stream into the
 * viewer, exports it and returns the file as one string. Assertions count nodes in that string or
 * cut sections out of it. Objects have to be in the stream before write(), as the replay happens
 * there.
 */
#include "SceneStream.h"

#include <gtest/gtest.h>

#include <fstream>
#include <QRegularExpression>
#include <QTemporaryDir>

namespace {

class VRML : public ::testing::Test {
  protected:
    // Braces and brackets are counted across the whole text, quoted strings included, so a label
    // with an unpaired one would fail here. The checks are EXPECT because ASSERT can't be used in
    // a function that returns a value.
    QString write() {
        viewer.SetWindowSize(700, 700);
        lookFromFront(stream);
        stream.replayInto(viewer);
        viewer.output().type = 7;
        viewer.SetOutputFileName(folder.filePath("scene").toStdString());
        EXPECT_TRUE(viewer.WriteOutputFile(true, false));
        // Opened under the name the viewer holds after writing, not the one set above, which has
        // no extension.
        std::ifstream file(viewer.output().fileName);
        const QString text = QString::fromStdString({std::istreambuf_iterator<char>(file), {}});
        EXPECT_EQ(text.count('{'), text.count('}'));
        EXPECT_EQ(text.count('['), text.count(']'));
        return text;
    }

    // Declared before the viewer and so destroyed after it; its destructor removes the exported
    // file.
    QTemporaryDir folder;
    jeqViewer viewer;
    SceneStream stream;
};

TEST_F(VRML, CopiesShareTheirShapeAndNothingElseStandsInTheScene) {
    ObjectStream(stream, "blade")
        .rectangle(1, 0, 2, 1, 0, 1)
        .show({{ViewerToken::OBJECT_INSTANCE_ANGLE, "90"}, {ViewerToken::OBJECT_MIRROR_PLANE, "0 0 1 1 0 1 0 1 1"}},
              {{ViewerToken::OBJECT_INSTANCES, 3}});
    const QString text = write();
    // Of three instances the first defines the shape and the other two reuse it.
    EXPECT_EQ(text.count("USE myShape"), 2);
    EXPECT_TRUE(text.contains(QRegularExpression("rotation 0 0 (1|0.9999.*) 1.5707")));
    EXPECT_EQ(text.count("IndexedFaceSet"), 1 + 3) << "mirror images are written out, the axes not at all";
    EXPECT_EQ(text.count("emissiveColor 1 0 0"), 4);
}

TEST_F(VRML, WhatAPlaneCutsAwayIsNotInTheFile) {
    ObjectStream(stream, "half")
        .rectangle(1, 0, 2, 1, 0, 1)
        .show({{ViewerToken::OBJECT_CLIP_PLANE, "1.5 0 0 1.5 0 1 1.5 1 0"}});
    const QString shape = write().section("IndexedFaceSet", 1);
    // Each point ends in a comma and a newline. Two corners stay at x = 1, and the cut at 1.5 adds
    // a point on the bottom edge, the top edge and the diagonal: 5.
    EXPECT_EQ(shape.section("point [\n", 1).section("]", 0, 0).count(",\n"), 5); // the diagonal is cut too
}

TEST_F(VRML, FacesAreDrawnAsTheViewerDrawsThem) {
    ObjectStream(stream, "grid").rectangle(1, 0, 2, 1, 0, 1).show({{ViewerToken::OBJECT_POLYGON_MODE, "LINE"}});
    ObjectStream(stream, "nodes").rectangle(1, 0, 2, 1, 0, 1).show({{ViewerToken::OBJECT_POLYGON_MODE, "POINT"}});
    const QString text = write();
    EXPECT_EQ(text.count("IndexedFaceSet"), 0);
    EXPECT_EQ(text.count("IndexedLineSet"), 1);
    // One sphere per corner of the rectangle.
    EXPECT_EQ(text.count("Sphere {"), 4);
    EXPECT_EQ(text.count("emissiveColor 1 0 0"), 1 + 4);
}

TEST_F(VRML, NumbersOfCopiesDontLieOnOneAnother) {
    ObjectStream(stream, "frame").rectangle(-1, -1, 1, 1, -1, 0).show();
    ObjectStream object(stream, "number");
    object->Write(TextsRecord{1, 2, 1, {-.5f, 0, 0}, {1}, {0}, {.05f}, {0}, {"118"}});
    object.show({{ViewerToken::OBJECT_INSTANCE_TRANSLATION, "0.1 0 0"}},
                {{ViewerToken::OBJECT_OVERLAY, 1}, {ViewerToken::OBJECT_INSTANCES, 11}});
    // Eleven labels only 0.1 apart overlap, so some must be dropped; the bounds accept 4 to 8.
    const qsizetype written = write().count("\"118\"");
    EXPECT_GT(written, 3);
    EXPECT_LT(written, 9);
}

TEST_F(VRML, LegendsAndTextsFollowTheEyeAndTextsInTheSceneFaceIt) {
    for (const int kind : {0, 1}) {
        ObjectStream object(stream, "texts" + std::to_string(kind));
        // Covers escaping and markup at once: the quote and backslash gain a backslash each, the
        // break starts a second string, and the colour tag disappears.
        object->Write(TextsRecord{1, 2, kind, {.5f, .75f, 0}, {1}, {0}, {.05f}, {0}, {"a \"b\\<BR> <COLOR=FF0000>c"}});
        if (kind == 0)
            object->Write(LegendRecord{{.1f, .1f}, .5f, 0, 0, 0, 1, 1, 2, {0, 0, 0, 0, 1}, {"Heat", "", "", "1", "2"}});
        object.show({}, {{ViewerToken::OBJECT_OVERLAY, 1}});
    }
    const QString text = write();
    const QString scene = text.section("DEF myStaticOverlay0", 0, 0), overlay = text.section("DEF myStaticOverlay0", 1);
    const QString lines = "string [\n\"a \\\"b\\\\\",\n\"c\",\n]";
    EXPECT_TRUE(scene.section("Billboard", 1).contains(lines));
    // The viewport fraction (0.5, 0.75) becomes 2 * 0.5 - 1 = 0 and 2 * 0.75 - 1 = 0.5.
    EXPECT_TRUE(overlay.section("translation 0 0.5 0", 1).contains(lines));
    EXPECT_TRUE(overlay.contains("\"Heat\""));
    EXPECT_TRUE(overlay.contains("color [\n0 0 1,\n0 0 1,\n0 1 0,\n0 1 0,\n1 0 0,")) << "the bar";
}

TEST_F(VRML, APictureLiesOnItsSurfaceWithinThePlainColour) {
    const std::string blueOverGreen = "P3 1 2 255 0 0 255 0 255 0 ";
    TextureRecord texture;
    texture.direction[2] = 1;
    texture.encoded.assign(blueOverGreen.begin(), blueOverGreen.end());
    ObjectStream object(stream, "wall");
    object.rectangle(-.25f, -.5f, .25f, .5f, 0, 1);
    object->Write(texture);
    object.show();
    const QString text = write();
    // VRML lists rows from the bottom, PPM from the top, so green comes before blue. The picture
    // fills column 3 of rows 3 and 4, with the surface's red around it.
    const QString row = "0xff0000 0xff0000 0xff0000 0x00ff00 0xff0000 0xff0000 0xff0000 0xff0000\n";
    EXPECT_TRUE(text.contains("image 8 8 3\n")) << "readers make powers of two of other sizes, and blur the border";
    EXPECT_TRUE(text.contains(row + QString(row).replace("0x00ff00", "0x0000ff")));
    // Column 3 of 8 spans 0.375 to 0.5, rows 3 and 4 span 0.375 to 0.625.
    EXPECT_TRUE(text.contains("TextureCoordinate {\npoint [\n0.375 0.375,\n0.5 0.375,\n0.5 0.625,"));
}

TEST_F(VRML, APictureBehindTheSceneLeavesItsColour) {
    const std::string greenInBlack = "P3 2 1 255 0 0 0 0 255 0 ";
    TextureRecord picture;
    picture.mode = 4;
    picture.encoded.assign(greenInBlack.begin(), greenInBlack.end());
    ObjectStream background(stream, "/BACKGROUND IMAGE");
    background->Write(picture);
    background.show();
    const QStringList colour = write().section("skyColor ", 1).section('\n', 0, 0).split(' ');
    ASSERT_EQ(colour.size(), 3);
    EXPECT_EQ(colour[0], "0");
    // A plain mean of the black and the green pixel would give only 0.5.
    EXPECT_GT(colour[1].toDouble(), 0.8);
}

TEST_F(VRML, WhatFadesHasItsOpacityAtEachPoint) {
    ObjectStream object(stream, "cloud");
    object.rectangle(0, 0, 1, 1, 0, 1);
    object->WriteValues(ViewerToken::VERTEX_TRANSPARENCIES, std::array{0.f, .5f, 1.f, 1.f});
    object->WriteTransparencyMap(std::array{0.f, 0.f, 1.f, 1.f});
    object.show();
    const QString text = write();
    EXPECT_TRUE(text.contains("image 2 32 4\n0xff000000")) << "from clear to solid red";
    const QStringList points = text.section("TextureCoordinate {\npoint [\n", 1).section("]", 0, 0).split(",\n");
    // The separator after the last point leaves an empty fifth piece.
    ASSERT_EQ(points.size(), 4 + 1);
    // The second texture coordinate is the opacity, 1 minus the transparency: 0, 0.5, 1, 1 become
    // 1, 0.5, 0, 0. Half a row of the 32 is 1/64, about 0.016, which the tolerance admits.
    for (const auto& [point, opacity] : {std::pair{0, 1.}, {1, .5}, {2, 0.}, {3, 0.}})
        EXPECT_NEAR(points[point].section(' ', 1).toDouble(), opacity, .02);
}

} // namespace
