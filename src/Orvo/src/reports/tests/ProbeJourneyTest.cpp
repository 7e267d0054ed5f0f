/*
 * Acts as a user who probes points, and checks the values, marks, tables and captions on screen
 * while cases, timesteps and the mesh change. Each test makes its own user, changes things through
 * the widgets or by text sent to the engine, and reads what is then shown. The expected numbers
 * follow from the fields of the results: in "duct" the pressure is 100 Pa at x = 0 and grows by 10
 * Pa per metre.
 */
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/reports/ProbeWindow.h"
#include "Orvo/src/reports/tests/ReportsUser.h"
#include "Orvo/src/reports/ViewCaseFilterWgt.h"
#include "Orvo/src/widgets/CaseParamWgt.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

namespace {

// Searches the direct children alone, so that line edits nested deeper in the window are not taken
// for the result. The window has to be visible.
QString probed(User& user) {
    return user.visible<ProbeWindow>().at(0)->findChildren<QLineEdit*>(Qt::FindDirectChildrenOnly).at(0)->text();
}

// Just x varies between the tests; y and z are set to 0.5. Return comes after the third field,
// when the point is complete.
void typePoint(User& user, const char* x) {
    user.type("Probe At", x).type("Probe At", "0.5", 1).type("Probe At", "0.5", 2).key(Qt::Key_Return);
}

TEST(Probe, ShowsTheValueAtATypedOrPickedPoint) {
    User user("duct");
    user.send("PLANE: Cut\n  Option = YZ Plane\n  X = 1 [m]\n  Colour Mode = Variable\n  Colour Variable = X\nEND\n"
              "> show Cut\n");
    user.menu("Tools", "Probe");
    typePoint(user, "0.7");
    // 100 + 10 * 0.7 = 107.
    EXPECT_NEAR(probed(user).section(' ', 0, 0).toDouble(), 107, 1e-3) << probed(user).toStdString();
    user.tab("Chart Viewer").tab("3D Viewer");
    // The value has to be there again after a visit to another page.
    EXPECT_NEAR(probed(user).section(' ', 0, 0).toDouble(), 107, 1e-3);
    typePoint(user, "70");
    // x = 70 lies outside the mesh, which has to give an undefined value and no message box.
    EXPECT_EQ(probed(user).toStdString(), "undef");
    EXPECT_EQ(user.box().toStdString(), "");

    EXPECT_NEAR(probed(user.clickInView({0.5, 0.5})).remove(" [m]").toDouble(), 1, 1e-3); // the variable of the plane
    const char* const formula = "USER SCALAR VARIABLE: Formula\n  Expression = %1 * Pressure\nEND\n";
    // The clicked point lies on the plane at x = 1, where the pressure is 110 Pa. The formula
    // gives 2 * 110 = 220 there, and 3 * 110 = 330 once its factor has changed, without another
    // click.
    user.send(QString(formula).arg(2) + "PLANE: Cut\n  Colour Variable = Formula\nEND\n");
    EXPECT_EQ(probed(user.clickInView({0.5, 0.5})), "220 [Pa]");
    EXPECT_EQ(probed(user.send(QString(formula).arg(3))), "330 [Pa]");
    user.press("Close the probe");
    // Closing the probe also removes its point from the engine.
    EXPECT_EQ(user.value("/INTERNAL POINT:Probe Point", "Point"), "");
}

// Which moves along z, so that the line of sight meets it elsewhere in the mesh.
TEST(Probe, ReadsADeformedMeshWhereTheUserPoints) {
    User user("annulus-vibrating");
    user.send("DATA READER:\nCASE: Case annulus-vibrating\nBOUNDARY: Rotor Hub\nColour Mode = Variable\n"
              "Colour Variable = Z\nEND\nEND\nEND\n> show Rotor Hub\n> hide Wireframe\n"
              "> setcamera viewport=1, camera=-X\n");
    user.menu("Tools", "Probe");
    const auto probe = [](const QString& variable) {
        return engine().evaluateExpression("probe(" + variable + ")@Probe Point").section(' ', 0, 0).toDouble();
    };
    // Has to be the same place as in the click after the scale has changed, since the two are
    // compared.
    user.clickInView({0.6, 0.5});
    double seen = 0, z = 0, way = 0;
    user.perform([&] { seen = probe("Z"); });
    user.send("DEFORMATION INFO:\nDeformation Scale = 3\nEND\n").clickInView({0.6, 0.5});
    user.perform([&] { z = probe("Z"), way = probe("Total Mesh Displacement Z"); });
    // With hardly any displacement the next check would pass even if the deformation were ignored.
    EXPECT_GT(std::abs(way), 0.01);
    // Z already holds the displacement once, and scale 3 draws it three times, so the mesh is seen
    // at z + 2 * way. The same click has to meet the same place as before.
    EXPECT_NEAR(z + 2 * way, seen, 5e-3); // coarse faces, bent by the deformation
}

TEST(Probe, ItsMarkIsInTheViewWhereTheUserProbed) {
    User user("duct");
    // The second results open in a view of their own, so there are two viewports side by side.
    user.send("DATA READER:\nOpen in New View = On\nEND\n> load filename=" + user.makeResults("pump") +
              ", multifile=append\nPLANE:Cut\nOption = XY Plane\nZ = 0.5 [m]\nEND\n> show Cut, view=View 1\n"
              "> show Cut, view=View 2\n");
    user.menu("Tools", "Probe");
    const auto getViewsWithMark = [&user] {
        QString views;
        // A mark in both views would give "View 1View 2", which matches neither expected name.
        for (const QString view : {"View 1", "View 2"})
            if (user.value("/VIEW:" + view, "Object Visibility List").contains("Probe Point"))
                views += view;
        return views;
    };
    // Pairs of how far across the user clicks and which view lies there. Going back to View 2
    // shows that the mark moves both ways.
    for (const auto& [x, view] : {std::pair(0.75, "View 2"), {0.25, "View 1"}, {0.75, "View 2"}}) {
        user.clickInView({x, 0.5});
        EXPECT_EQ(getViewsWithMark(), view);
    }
    // Makes the other view current, so that a mark which follows the current view instead of the
    // user's click would be noticed.
    user.perform([] { ViewUtilities::setCurrentViewport(1); });
    user.send("> load timestep=0, case=Case pump\n"); // probed again, but not by the user
    EXPECT_EQ(getViewsWithMark(), "View 2");
}

TEST(Probe, AndTablesFollowTheirOwnCasesAndTheTimestep) {
    ReportsUser user("duct");
    user.send("> load filename=" + user.makeResults("pump") + ", multifile=append\n");
    user.send("TABLE: T\nTABLE CELLS:\nA1 = \"=areaAve(Pressure)@Inlet\"\nEND\nEND\n");
    user.menu("Tools", "Probe");
    typePoint(user, "0.7");
    const QImage before = user.picture();
    user.press("duct").menu("pump at 1s");
    // The caption tells the time as well, but the view keeps the plain name of the case.
    EXPECT_EQ(user.value("/VIEW:View 1", "Valid Case"), "Case pump");
    EXPECT_GT(difference(before, user.picture()), 0.001);

    user.doubleClick("T");
    // The table has no case of its own choice yet, so this is the value for the active one, and it
    // serves for comparison below.
    const std::string last = user.shown("A1");
    EXPECT_EQ(user.value("/TABLE:T", "Table Default Case Name"), "") << "who only looks changes nothing";
    user.choose("Default Case", "duct");
    // The inlet lies at x = 0, where "duct" has 100 Pa.
    EXPECT_EQ(user.shown("A1"), "1.000e+02 [Pa]");
    user.send("TABLE: T\nTable Default Case Name = Case pump\nEND\n");
    EXPECT_EQ(user.shown("A1"), last) << "the active one, with which it was made";
    user.send("> load timestep=0, case=Case pump\n");
    EXPECT_NE(user.shown("A1"), last);

    user.tab("3D Viewer");
    const auto lists = user.visible<CaseParamWgt>();
    user.perform([cases = lists.at(0)] { cases->edit("Case pump"); });
    typePoint(user, "0.2");
    // The value itself does not matter, as long as it belongs to the pressure and changes with the
    // timestep.
    const QString atFirst = probed(user);
    EXPECT_TRUE(atFirst.endsWith("[Pa]"));
    EXPECT_NE(probed(user.send("> load timestep=5, case=Case pump\n")), atFirst);
    user.send("> unload case=Case pump\n");
    // The chosen case is gone, so the probe shows "duct" again: 100 + 10 * 0.2 = 102.
    EXPECT_EQ(probed(user), "102 [Pa]");
    // With a single case left the caption needs no filter any more.
    EXPECT_FALSE(user.sees("All Cases"));
}

TEST(Probe, AndCaptionsTellNothingOfTheTimestepBeforeWhileOthersPlay) {
    User user("duct");
    user.send("> load filename=" + user.makeResults("pump") + ", multifile=append\n").menu("Tools", "Probe");
    typePoint(user, "0.2");
    // Joins the probed value and the captions of the viewports, so that one comparison covers them
    // together.
    const auto read = [&user] {
        QStringList texts = {probed(user)};
        for (const ViewCaseFilterWgt* caption : user.visible<ViewCaseFilterWgt>())
            texts << caption->text().trimmed();
        return texts.join(", ").toStdString();
    };
    EXPECT_EQ(read(), "102 [Pa], duct, pump at 1s");
    user.menu("Tools", "Animation").press("Timestep Animation").check("More Animation Options");
    // An animation that repeats forever does not come to rest, so waiting after the press would
    // not end. Escape stops it within the block.
    user.press("Repeat forever").withoutWaiting([&] {
        user.press("Play the animation").waitUntil([] { return ConfigStore::instance()->isProcessing(); }, "the start");
        // While it plays, the probe is empty and the caption leaves out the time, since both would
        // tell of a timestep that is no longer shown.
        EXPECT_EQ(read(), ", duct, pump");
        user.key(Qt::Key_Escape);
    });
    user.waitUntil([] { return engine().isSettled(); }, "the end");
    EXPECT_EQ(read(), "102 [Pa], duct, pump at 1s");
}

TEST(Probe, AndTablesShowTheDifferenceOfComparedCases) {
    ReportsUser user("duct");
    user.send("> load filename=" + user.makeResults("pump") + ", multifile=append\n");
    user.send("DATA READER:\nCASE COMPARISON:\nCase Name 1 = Case duct\nCase Name 2 = Case pump\n"
              "Mode Is Active = On\nEND\nEND\n");
    user.menu("Tools", "Probe").perform([&user] { user.visible<CaseParamWgt>().at(0)->edit("Difference"); });
    typePoint(user, "0.7");
    // At this point "duct" has 107 Pa and "pump" 110.7 Pa.
    EXPECT_NEAR(probed(user).section(' ', 0, 0).toDouble(), 107 - 110.7, 1e-3);

    user.send("POINT: P\nPoint = 0.7, 0.5, 0.5\nEND\nTABLE: T\nTABLE CELLS:\nA1 = \"=probe(Pressure)@P\"\n"
              "A2 = \"=probe(Pressure)@CASE:2.P\"\nEND\nEND\n");
    user.doubleClick("T");
    EXPECT_EQ(user.shown("A1"), "1.107e+02 [Pa]");
    user.choose("Default Case", "Difference");
    // A1 names no case and follows the default one, 107 - 110.7 = -3.7. A2 names the second case
    // itself, so it keeps its 110.7.
    EXPECT_EQ(user.shown("A1") + ", " + user.shown("A2"), "-3.700e+00 [Pa], 1.107e+02 [Pa]");
}

} // namespace
