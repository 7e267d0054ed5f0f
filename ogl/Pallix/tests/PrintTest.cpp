/*
 * Tests the path from the engine's viewer interface to finished picture files, with the real
 * program as the print server. The fixture names the program, draws a simple square, prints into a
 * temporary folder and reads the pictures back to look at single pixels. The viewer interface is
 * one instance that the tests share, so the fixture sets the server before a test and clears up
 * after it. The last test starts the program directly and looks at its exit code and messages.
 */
#include "ogl/Pallix/tests/DemoScene.h"
#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerClients.h"
#include "yol/Viewer/ViewerInterface.h"

#include <unistd.h>

#include <QImage>
#include <QProcess>
#include <QTemporaryDir>

using namespace yol;

namespace {

// The engine's way to a picture, through the real program and without a display.
class PrintTest : public ::testing::Test {
  protected:
    // Set anew for each test, because one of them leaves another program in the shared interface.
    void SetUp() override { viewer->setPrintServer(LUMORA_BIN "/Pallix"); }
    void TearDown() override {
        viewer->shutdown();
        viewer->deleteFromViewer("/PLANE:Plane 1", "__ALL DOMAINS__", -1, true);
    }

    // A square across the view, blue on the left and red on the right.
    void drawSquare() {
        Geometry square;
        for (const auto& [x, y] : {std::pair{0.f, 0.f}, {1.f, 0.f}, {1.f, 1.f}, {0.f, 1.f}})
            square.getVertices().push_back(Triplet(x, y, 0));
        ShapeSet* faces = square.addFaceSet("QUAD", ShapeType::Quadrilateral, 1);
        for (int i = 0; i < 4; ++i)
            (*faces)[0].setVertex(i, i);
        // One value per corner, in the order of the vertices: 100 where x is 0 and 120 where x is
        // 1. With the range below, the middle has 110, which is 0.5 on the map and so green.
        ScalarVariable pressure({100, 120, 120, 100}, VarType::Conservative);
        ColourMap map;
        map.addColour(0, {0, 0, 1, 1});
        map.addColour(0.5f, {0, 1, 0, 1});
        map.addColour(1, {1, 0, 0, 1});
        GraphicObject object;
        object.setPath("/PLANE:Plane 1");
        object.setGeometry(&square);
        object.setColourMap(map);
        object.setColourMode("Variable");
        object.setColourVariable(&pressure, VarType::Current);
        object.setRange(100, 120);
        object.setFacesOn(true);
        viewer->draw(object);
    }
    void lookFromFront() {
        ViewerLayout layout;
        layout.viewports[0].view = "View 1";
        layout.viewports[0].camera.quaternion = getStandardCamera("+Z");
        // The middle of the square, which puts the value 110 at the centre of the picture.
        layout.viewports[0].camera.pivot = {0.5f, 0.5f, 0};
        layout.viewports[0].camera.scale = 1.5f;
        viewer->applyLayout(layout);
    }
    // The name is passed without an ending, and the file is read back with the format in small
    // letters: "PNG" gives square.png. This doesn't suit JPEG, whose files end in .jpg. A later
    // call writes to the same name, but an image returned earlier keeps its pixels.
    QImage print(const std::string& format, int width, int height) {
        const std::string name = folder.filePath("square").toStdString();
        viewer->print({.name = name, .format = format, .width = width, .height = height});
        return QImage(QString::fromStdString(name) + "." + QString::fromStdString(format).toLower());
    }

    ViewerInterface* viewer = ViewerInterface::instance();
    QTemporaryDir folder;
};

TEST_F(PrintTest, PictureShowsTheColoursOfTheData) {
    lookFromFront();
    // This print starts the server while there is no square yet, so the square has to reach a
    // program that is already running.
    viewer->print({.name = folder.filePath("first").toStdString(), .format = "PNG", .width = 50, .height = 50});
    drawSquare();
    const QImage picture = print("PNG", 400, 300);
    ASSERT_EQ(picture.size(), QSize(400, 300));
    const QColor middle = picture.pixelColor(200, 150), left = picture.pixelColor(100, 150);
    EXPECT_GT(middle.green(), 240);
    EXPECT_GT(left.blue(), 180);
    // Red is 0 from 100 up to 110, the whole left half, so it can be compared exactly. Blue and
    // green change from place to place and only get limits.
    EXPECT_EQ(left.red(), 0);
    EXPECT_EQ(picture.pixelColor(5, 290), QColor(Qt::black)); // beside the square

    const std::string paper = folder.filePath("paper").toStdString();
    // The scale is a percentage: 50 turns 400 x 300 into 200 x 150.
    viewer->print({.name = paper, .format = "JPEG", .width = 400, .height = 300, .scale = 50, .whiteBackground = true});
    const QImage onPaper(QString::fromStdString(paper + ".jpg"));
    ASSERT_EQ(onPaper.size(), QSize(200, 150));
    EXPECT_EQ(onPaper.pixelColor(2, 145), QColor(Qt::white));
}

// For a look at it: PICTURE_FOLDER keeps the files.
TEST_F(PrintTest, SceneWithSomethingOfEverything) {
    struct : RedrawClientIF {
        void redrawAll() override { demo::drawAll(); }
    } scene; // the picture server starts with the first picture and has to be told everything
    viewer->setRedrawClient(&scene);
    const char* keep = std::getenv("PICTURE_FOLDER");
    const std::string name = keep ? std::string(keep) + "/demo" : folder.filePath("demo").toStdString();
    for (const char* format : {"PNG", "WQS"})
        viewer->print({.name = name, .format = format, .width = 1000, .height = 800});
    const QImage picture(QString::fromStdString(name + ".png"));
    EXPECT_EQ(picture.size(), QSize(1000, 800));
    // The client lives on this test's stack, so the shared interface must forget it before the
    // test returns. The check above is an EXPECT, which goes on to this line even when it fails.
    viewer->setRedrawClient(nullptr);
}

TEST_F(PrintTest, AViewerThatWasKilledHasASuccessor) {
    lookFromFront();
    drawSquare();
    const QImage before = print("PNG", 40, 30);
    // The parent's number limits this to children of the test, sparing other running copies. KILL
    // can't be caught, so the program has no chance to say goodbye. The next print needs a new
    // program that is told the view and the square again, or the pictures would differ.
    QProcess::execute("pkill", {"-KILL", "-P", QString::number(::getpid()), "Pallix"});
    EXPECT_EQ(print("PNG", 40, 30), before);
}

TEST_F(PrintTest, WhatCannotBeWrittenIsAnError) {
    EXPECT_THROW(viewer->print({.name = "picture", .format = "XYZ"}), file::error);
    EXPECT_THROW(viewer->print({.name = folder.filePath("missing/picture").toStdString(), .format = "PNG"}),
                 file::error);
    // The running server has to go first, so that the next print starts the program named here.
    viewer->shutdown();
    viewer->setPrintServer("/no/such/program");
    EXPECT_THROW(print("PNG", 50, 50), comm::error);
    viewer->setPrintServer("/bin/true"); // ends without a word
    EXPECT_THROW(print("PNG", 50, 50), comm::error);
}

TEST(Pallix, SaysWhatIsMissingWithoutADisplay) {
    const struct {
        QStringList settings;
        int result;
        const char* message;
    } cases[] = {{{}, 1, "DISPLAY is not set"},
                 {{"DISPLAY=:54321"}, 1, "':54321' can't be opened"},
                 {{"RIMBECK_VIEWER_NOWINDOW="}, 0, ""}};
    for (const auto& [settings, result, message] : cases) {
        QProcess program;
        // An emptied environment keeps the tester's own DISPLAY out, so the program sees just the
        // settings of the case.
        program.start("env", QStringList{"-i"} + settings + QStringList{LUMORA_BIN "/Pallix"});
        ASSERT_TRUE(program.waitForFinished(120000));
        EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
        EXPECT_EQ(program.exitCode(), result);
        // An empty message is found in any output, so for the last case just the exit code counts.
        EXPECT_TRUE(program.readAllStandardError().contains(message)) << message;
    }
}

} // namespace
