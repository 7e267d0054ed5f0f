/*
 * Drives the export and import menus as a user does and checks the files and objects that come
 * out. Exported planes are read back and measured, the export types are tried in turn, and loads
 * are written for an imported mesh. Steps within a test build on each other, because the export
 * dialog keeps earlier choices and the files stay in place.
 */
#include "Orvo/journey/Files.h"
#include "Orvo/journey/User.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/Containers.h"

TEST(Export, APlaneComesBackAsItWent) {
    User user("duct");
    user.send("PLANE: Cut\n  Option = YZ Plane\n  X = 1 [m]\nEND\n");
    user.menu("File", "Export", "Export").type("File", "größe, #1").choose("Locations", "Cut");
    user.select("Pressure").press("Save");
    EXPECT_TRUE(readFile("größe, #1.csv").contains("1.10000000e+02")) << readFile("größe, #1.csv").toStdString();
    user.menu("File", "Export", "Export").choose("Type", "STL").press("Save"); // all else as before

    for (const char* file : {"größe, #1.csv", "größe, #1.stl"})
        user.menu("File", "Import", "Import Surface or Line Data").type("File", file).press("OK");
    const QStringVector surfaces = engine().getObjectPathsByType("USER SURFACE");
    ASSERT_EQ(surfaces.size(), 2u);
    for (const QString& surface : surfaces) {
        // The group Back is pointed at each imported surface in turn, so area()@Back measures that
        // one alone. Both formats must bring back the plane's area of 1.
        user.send(EngineInterface::makeZAQ({{"/SURFACE GROUP:Back", {{"Location List", surface}}}}));
        EXPECT_NEAR(user.evaluate("area()@Back"), 1, 1e-5) << surface.toStdString();
    }
}

TEST(Export, EachTypeWritesItsFileAndOverwritesOnlyWhenAsked) {
    User user("duct");
    user.menu("File", "Export", "Export").choose("Type", "Geometry Only").choose("Locations", "Inlet").press("Save");
    const QString geometry = readFile("export.csv");
    EXPECT_TRUE(geometry.contains("[Faces]"));
    // Geometry Only has just written export.csv, so the same name brings up the question. The
    // answer holds for this one save: the engine's Overwrite parameter must be off afterwards.
    user.menu("File", "Export", "Export").choose("Type", "BC Profile").press("Save").press("Overwrite");
    EXPECT_TRUE(readFile("export.csv").contains("Velocity u"));
    EXPECT_FALSE(QStringUtils::isTrue(user.value("/EXPORT", "Overwrite")));
    user.menu("File", "Export", "Export").choose("Type", "Case Summary").press("Save");
    EXPECT_TRUE(readFile("export.xml").contains("Duct"));
    user.menu("File", "Export", "Export External Data File").press("Proceed anyway").choose("Location", "Walls");
    user.perform([&] { user.visible<ParamWgtGroup>().at(0)->rollDown(); });
    user.select("Pressure").press("Save");
    EXPECT_FALSE(readFile("export.mrlx").isEmpty());
}

TEST(Export, LoadsGoToAnImportedStructuralSurface) {
    User user("duct");
    QFile mesh("end-plate.cdb"); // one square on the outlet
    ASSERT_TRUE(mesh.open(QFile::WriteOnly));
    // The columns are fixed: by (3i2,3e4.1) an integer takes two characters and a real number
    // four, so the blanks matter. The nodes form a square with sides of 1 at x = 2, and the one
    // element joins nodes 1 to 4.
    mesh.write("ET,1,154\nNBLOCK\n(3i2,3e4.1)\n 1 0 0 2.0 0.0 0.0\n 2 0 0 2.0 1.0 0.0\n 3 0 0 2.0 1.0 1.0\n"
               " 4 0 0 2.0 0.0 1.0\nN,R5.3,LOC,-1\nEBLOCK\n(19i2)\n 1 1 1 1 0 0 0 0 4 0 1 1 2 3 4\n-1\n");
    // Closing writes out what is still buffered, before the import reads the file.
    mesh.close();
    user.menu("File", "Import", "Import Stavra CDB Surface").type("File", mesh.fileName());
    user.choose("Length Units", "m").choose("Boundary", "Outlet").press("OK");
    // The import named the object after the file: "end-plate.cdb" without its punctuation.
    user.menu("File", "Export", "Export Stavra Load File").choose("Location", "endplatecdb");
    EXPECT_TRUE(user.sees("exclude the reference pressure"));
    user.press("Save");
    EXPECT_TRUE(readFile("export.sfe").contains("SFE", Qt::CaseInsensitive));
    // The proposed file name must follow the format at once, before anything is saved.
    user.menu("File", "Export", "Export Stavra Load File").choose("File Format", "QZ Simulation Input (XML)");
    EXPECT_TRUE(user.sees("export.xml"));
    user.press("Cancel");
}
