#include "Orvo/journey/User.h"
#include "Orvo/src/app/AppWindow.h"
#include "yol/GuiProxy/EngineInterface.h"

namespace {

const QString colouredWalls = "PLANE: Cut\n  Option = XY Plane\n  Z = 0.5 [m]\n  Colour Mode = Variable\n"
                              "  Colour Variable = Pressure\nEND\n> show Cut\n";

TEST(Window, ShowsTheSceneAndTurnsIt) {
    User user("duct");
    EXPECT_TRUE(user.window().windowTitle().endsWith(": duct")) << user.window().windowTitle().toStdString();
    const QImage bare = user.picture();
    const QImage withPlane = user.send(colouredWalls).picture();
    EXPECT_GT(difference(bare, withPlane), 0.03);
    EXPECT_GT(difference(withPlane, user.drag({0.5, 0.5}, {0.7, 0.6}).picture()), 0.03);
}

TEST(Window, AStateSavedClosedAndLoadedGivesTheSamePicture) {
    User user("duct");
    const QImage before = user.send(colouredWalls).drag({0.5, 0.5}, {0.6, 0.55}).picture();
    user.menu("File", "Save State As").chooseFile("run#1, a&b.cst");
    ASSERT_TRUE(QFile::exists(user.file("run#1, a&b.cst")));

    user.menu("File", "Close");
    EXPECT_GT(difference(before, user.picture()), 0.03);
    user.restart().menu("File", "Recent State Files", "1. " + user.file("run#1, a&b.cst"));
    EXPECT_LT(difference(before, user.picture()), 0.002);
}

} // namespace
