/*
 * Checks the PostScript that a viewer writes for small recorded scenes. The tests record objects
 * into the fixture's stream, and write() replays them into the viewer, writes a file into a
 * temporary folder and returns its text. The tests then search that text for colours, line widths
 * and page commands. What is painted later covers what came before, so the places of the colours
 * in the text tell what is seen on top.
 */
#include "SceneStream.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <QTemporaryDir>

namespace {

class PostScript : public ::testing::Test {
  protected:
    // The name set here is "scene" alone, so the file is opened by the name that output() holds
    // after writing. Each call adds the camera to the stream and replays the whole recording from
    // its start. A failed write is only expected against, not asserted, because ASSERT macros
    // can't return from a function with a result.
    std::string write(int type, int width = 700, int height = 700) {
        lookFromFront(stream);
        stream.replayInto(viewer);
        viewer.output().type = type;
        viewer.SetOutputFileName(folder.filePath("scene").toStdString());
        EXPECT_TRUE(viewer.WriteOutputFile(true, false, width, height));
        std::ifstream file(viewer.output().fileName);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    static constexpr int ps = 5, eps = 6;

    // Members are destroyed in reverse order, so the folder and its files go last, after the
    // viewer and the stream.
    QTemporaryDir folder;
    jeqViewer viewer;
    SceneStream stream;
};

// The places where the given colours (as they are written) appear last.
std::vector<size_t> lastPlaces(const std::string& text, std::initializer_list<const char*> colours) {
    std::vector<size_t> places;
    // A colour that isn't found gives npos, the largest size_t, which would pass for a place
    // behind all others. Callers have to test for it.
    for (const char* colour : colours)
        places.push_back(text.rfind(colour));
    return places;
}

} // namespace

TEST_F(PostScript, FarThingsArePaintedBeforeNearOnesHoweverTheyCross) {
    viewer.SetWindowSize(700, 700);
    // A blue wall that leans through a red one: behind it on the left, before it on the right.
    ObjectStream(stream, "upright").rectangle(-1, -1, 1, 1, 0, 1).show({}, {{ViewerToken::OBJECT_LIGHTING, 0}});
    ObjectStream leaning(stream, "leaning");
    // Here z equals x in every corner, so this wall passes through the red one at x = 0.
    leaning->WriteVertices(std::array{-1.f, -.5f, -1.f, 1.f, -.5f, 1.f, 1.f, .5f, 1.f, -1.f, .5f, -1.f});
    leaning->WriteFaces(1, std::array{4, 0, 1, 2, 3});
    leaning->WriteSingleValue(ViewerToken::FACE_COLOR, 0);
    leaning.show({}, {{ViewerToken::OBJECT_LIGHTING, 0}});
    const std::string text = write(eps);
    const size_t red = text.find("1.00 0.00 0.00 tc"), blue = text.find("0.00 0.00 1.00 tc");
    ASSERT_NE(red, std::string::npos);
    ASSERT_NE(blue, std::string::npos);
    // One of them is cut at the crossing, so its colour comes before and after the other's.
    const auto last = lastPlaces(text, {"1.00 0.00 0.00 tc", "0.00 0.00 1.00 tc"});
    // If red is the one that was cut, blue's first place lies between red's first and last;
    // otherwise it is the other way round.
    EXPECT_TRUE((red < blue && blue < last[0]) || (blue < red && red < last[1]));
}

TEST_F(PostScript, ContoursArePaintedOverTheirSurface) {
    viewer.SetWindowSize(700, 700);
    // All three lie in the same plane, and red is sent between the others. Neither depth nor order
    // of sending can put it on top, only its smaller offset.
    for (const auto& [colour, offset] : {std::pair(0.f, 2), {1.f, 1}, {.5f, 2}}) // red lies on blue and green
        ObjectStream(stream, "with " + std::to_string(colour))
            .rectangle(-1, -1, 1, 1, 0, colour)
            .show({}, {{ViewerToken::OBJECT_LIGHTING, 0}, {ViewerToken::OBJECT_POLYGON_OFFSET, offset}});
    const auto last = lastPlaces(write(eps), {"1.00 0.00 0.00 tc", "0.00 1.00 0.00 tc", "0.00 0.00 1.00 tc"});
    ASSERT_NE(last[0], std::string::npos);
    // A surface that is wholly covered may be left out of the file, so npos is accepted for green
    // and blue but not for red.
    for (const size_t surface : {last[1], last[2]})
        EXPECT_TRUE(surface == std::string::npos || surface < last[0]);
}

TEST_F(PostScript, PagesAndPicturesStandWhereTheyShould) {
    // The upright box is 576 - 36 = 540 points wide and 756 - 36 = 720 high, the other has these
    // swapped. A square picture counts as upright.
    const struct {
        int type, width, height;
        const char *contains, *lacks;
    } cases[] = {
        {eps, 700, 700, "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 36 36 576 756\n", "90 rotate"},
        {eps, 800, 600, "%%BoundingBox: 36 36 756 576\n", "90 rotate"},
        {ps, 700, 700, "%!PS-Adobe-3.0\n", "90 rotate"},
        {ps, 800, 600, "612 0 translate\n90 rotate\n", "BoundingBox"},
    };
    viewer.SetWindowSize(700, 700);
    ObjectStream(stream, "wall").rectangle(-1, -1, 1, 1, 0, 1).show();
    for (const auto& c : cases) {
        const std::string text = write(c.type, c.width, c.height);
        EXPECT_NE(text.find(c.contains), std::string::npos) << c.contains << text.substr(0, 200);
        EXPECT_EQ(text.find(c.lacks), std::string::npos) << c.contains;
        EXPECT_TRUE(text.ends_with("grestore\nshowpage\n"));
    }
}

// 540 points for a window of 700 pixels.
TEST_F(PostScript, LinesAreAsThickAsInAWindow) {
    viewer.SetWindowSize(700, 700);
    for (const int width : {1, 3}) {
        ObjectStream line(stream, "line" + std::to_string(width));
        // The second end lies at y = 1 or y = 3, so the two lines don't cover each other.
        line->WriteVertices(std::array{-1.f, 0.f, 0.f, 1.f, static_cast<float>(width), 0.f});
        line->WriteLines(std::array{0, 1});
        line.show({{ViewerToken::OBJECT_LINE_WIDTH, std::to_string(width)}}, {{ViewerToken::OBJECT_LINES, 1}});
    }
    // 540 / 700 is 0.771, so width 1 becomes 0.77 and width 3 becomes 2.31.
    const std::string text = write(eps);
    EXPECT_NE(text.find("0.77 setlinewidth"), std::string::npos);
    EXPECT_NE(text.find("2.31 setlinewidth"), std::string::npos);
}

// What has no equal in PostScript makes the whole scene a picture instead of vanishing.
TEST_F(PostScript, TransparentScenesBecomePictures) {
    viewer.SetWindowSize(700, 700);
    ObjectStream(stream, "glass").rectangle(-1, -1, 1, 1, 0, 1).show({}, {{ViewerToken::OBJECT_LIGHTING, 0}});
    // First the opaque scene, to show that the picture comes from the transparency and not from
    // the rectangle itself.
    EXPECT_EQ(write(eps).find("colorimage"), std::string::npos);
    jeqGraphicObj* glass = viewer.GetObjectByName("glass");
    ASSERT_TRUE(glass);
    viewer.SetObjectFloatAttribute(objectAttribute::transparencyLevel, 0.5f, false, glass);
    viewer.SetObjectAttribute(objectAttribute::transparent, 1, false, glass);
    // This replays the recording again, so the attributes set above have to outlast the same
    // object being sent anew.
    EXPECT_NE(write(eps).find("colorimage"), std::string::npos);
}

TEST_F(PostScript, AFolderThatIsMissingIsAFailure) {
    viewer.SetWindowSize(700, 700);
    ObjectStream(stream, "wall").rectangle(-1, -1, 1, 1, 0, 1).show();
    // The helper write() expects success, so the steps are done here one by one.
    stream.replayInto(viewer);
    viewer.output().type = eps;
    viewer.SetOutputFileName(folder.filePath("missing/scene").toStdString());
    EXPECT_FALSE(viewer.WriteOutputFile(true, false, 700, 700));
}
