#include "Orvo/src/reports/ProbeWindow.h"
#include "Orvo/src/reports/tests/ReportsUser.h"

namespace {

QString probed(User& user) {
    return user.visible<ProbeWindow>().at(0)->findChildren<QLineEdit*>(Qt::FindDirectChildrenOnly).at(0)->text();
}

void typePoint(User& user, const char* x) {
    user.type("Probe At", x).type("Probe At", "0.5", 1).type("Probe At", "0.5", 2).key(Qt::Key_Return);
}

TEST(Probe, ShowsTheValueAtATypedOrPickedPoint) {
    User user("duct");
    user.send("PLANE: Cut\n  Option = YZ Plane\n  X = 1 [m]\n  Colour Mode = Variable\n  Colour Variable = X\nEND\n"
              "> show Cut\n");
    user.menu("Tools", "Probe");
    typePoint(user, "0.7");
    EXPECT_NEAR(probed(user).section(' ', 0, 0).toDouble(), 107, 1e-3) << probed(user).toStdString();
    user.screenshot("/tmp/guireports/probe.png");
    typePoint(user, "70");
    EXPECT_EQ(probed(user).toStdString(), "undef");
    EXPECT_EQ(user.box().toStdString(), "");

    EXPECT_EQ(probed(user.clickInView({0.5, 0.5})).toStdString(), "1 [m]"); // the variable of the plane
    user.press("Close the probe");
    EXPECT_EQ(user.value("/INTERNAL POINT:Probe Point", "Point"), "");
}

TEST(Probe, AndTablesFollowTheirOwnCasesAndTheTimestep) {
    ReportsUser user("duct");
    user.send("> load filename=" + user.makeResults("pump") + ", multifile=append\n");
    user.send("TABLE: T\nTABLE CELLS:\nA1 = \"=areaAve(Pressure)@Outlet\"\nEND\nEND\n");
    user.menu("Tools", "Probe");
    typePoint(user, "0.7");
    user.screenshot("/tmp/guireports/cases.png");
    const QImage both = user.picture();
    user.press("All Cases");
    user.screenshot("/tmp/guireports/cases1.png");
    user.menu("duct");
    EXPECT_EQ(user.value("/VIEW:View 1", "Valid Case"), "Case duct");
    EXPECT_GT(difference(both, user.picture()), 0.001);

    user.doubleClick("T");
    EXPECT_EQ(user.shown("A1"), "1.200e+02 [Pa]");
    user.screenshot("/tmp/guireports/cases2.png");
    user.send("TABLE: T\nTable Default Case Name = Case pump\nEND\n");
    const std::string last = user.shown("A1");
    EXPECT_NE(last, "1.200e+02 [Pa]");
    user.send("> load timestep=0, case=Case pump\n");
    EXPECT_NE(user.shown("A1"), last);
    user.send("> unload case=Case duct\n");
    EXPECT_EQ(user.value("/VIEW:View 1", "Valid Case"), "All Cases");
}

} // namespace
