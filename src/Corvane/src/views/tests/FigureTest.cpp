#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/views/ViewportUtilities.h"

using namespace yol;

using FigureTest = EngineFixture;

TEST_F(FigureTest, KeepsWhatAViewportShowed) {
    load("duct.res", resultswriter::writeDuct);
    run("VIEW:View 1\n  CAMERA:\n    Scale = 3\n  END\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n"
        "DEFAULT LEGEND:Default Legend View 1\nEND\nPLANE:Plane 1\n  Option = YZ Plane\n  X = 1 [m]\nEND\n"
        "CONTOUR:Contour 1\n  Location List = Plane 1\n  Variable = Pressure\nEND\n"
        "> show Contour 1, Default Legend View 1, view=View 1\n"
        "> autolegend view=View 1\n"
        "> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n"
        "PLANE:Plane 1\n  X = 0.5 [m]\nEND\n");
    EXPECT_EQ(value("/VIEW:Figure 1", "Is A Figure"), "true");
    EXPECT_EQ(value("/VIEW:Figure 1/CAMERA", "Scale"), "3");
    const std::string shown = value("/VIEW:Figure 1", "Object Visibility List");
    EXPECT_NE(shown.find("/CONTOUR:Contour 1 Figure 1, /DEFAULT LEGEND:Default Legend Figure 1"), std::string::npos)
        << shown;
    EXPECT_EQ(value("/CONTOUR:Contour 1 Figure 1", "Location List"), "Plane 1 Figure 1");
    EXPECT_EQ(value("/PLANE:Plane 1 Figure 1", "X"), "1 [m]");
    EXPECT_EQ(getNameOfOriginal(*ObjectDB::instance()->getObjectByPath("/PLANE:Plane 1 Figure 1")), "Plane 1");
    EXPECT_EQ(value("/DEFAULT LEGEND:Default Legend Figure 1", "Legend Plot"), "/CONTOUR:Contour 1 Figure 1");

    run("> setViewportView view=/VIEW:Figure 2, viewport=1\n");
    EXPECT_NE(value("/VIEW:Figure 2", "Object Visibility List").find("/CONTOUR:Contour 1,"), std::string::npos);
    EXPECT_THROW(run("> setViewportView view=/VIEW:View 1, viewport=1\n"), Error);
    EXPECT_NO_THROW(run("> autolegend view=VIEW:Figure 2\n"));
    EXPECT_THROW(run("> autolegend view=/VIEW:Figure 3\n"), Error);
}

TEST_F(FigureTest, HasItsOwnBoundariesAndTheVariablesOfItsOwnLines) {
    load("duct.res", resultswriter::writeDuct);
    const auto makeWalls = [](const std::string& line) {
        return "DATA READER:\n CASE:Case duct\n  BOUNDARY:Walls\n" + line + "\n  END\n END\nEND\n";
    };
    run("VIEW:View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n" + makeWalls("Transparency = 0.5") +
        "STREAMLINE:Lines\n Location List = Inlet\n Colour Mode = Variable\n Colour Variable = Time on Lines\nEND\n"
        "> show Walls, Lines\n> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n" +
        makeWalls("Transparency = 0"));
    EXPECT_EQ(value("/SURFACE GROUP:Walls Figure 1", "Transparency"), "0.5");
    EXPECT_EQ(value("/SURFACE GROUP:Walls Figure 1", "Location List"), "/DATA READER/CASE:Case duct/BOUNDARY:Walls");
    EXPECT_EQ(value("/STREAMLINE:Lines Figure 1", "Colour Variable"), "Time on Lines Figure 1");
    EXPECT_EQ(value("/VIEW:Figure 1", "Object Visibility List").find("BOUNDARY"), std::string::npos);
}

TEST_F(FigureTest, IsWholeAlsoWhereAnObjectFails) {
    load("duct.res", resultswriter::writeDuct);
    run("VIEW:View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n");
    EXPECT_THROW(run("ISOSURFACE:Faulty\n  Variable = Nothing\nEND\n> show Wireframe, Faulty, view=View 1\n"), Error);
    EXPECT_THROW(run("> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n"), Error);
    EXPECT_EQ(value("/VIEW:Figure 1", "Is A Figure"), "true");
    EXPECT_EQ(value("/VIEW:Figure 1", "Object Visibility List"), "/WIREFRAME:Wireframe, /ISOSURFACE:Faulty Figure 1");
}
