/*
 * Drives the page of expressions through a User, as a person at the window would, and checks what
 * can then be seen. The helpers define() and insert() hold steps that the tests share. Each test
 * starts a User of its own, but within a test expressions, typed values and the point P stay from
 * step to step, so the order of the steps matters.
 */
#include "Orvo/journey/User.h"
#include "Orvo/src/app/AppWindow.h"
#include "yol/GuiPlot/Plot.h"

#include <QContextMenuEvent>
#include <QPlainTextEdit>

namespace {

User& define(User& user, const QString& name, const QString& definition) {
    user.tab("Expressions").rightClick("Expressions").menu("New").name(name);
    return user.type("", definition).press("Apply");
}

// Sends the context menu event to the viewport of the first visible text box, since a scroll area
// takes its mouse events there, then picks the entry along menuPath.
User& insert(User& user, const QStringList& menuPath) {
    QWidget* box = user.visible<QPlainTextEdit>().at(0)->viewport();
    user.perform([box] {
        QContextMenuEvent event(QContextMenuEvent::Mouse, {9, 9}, box->mapToGlobal(QPoint(9, 9)));
        QApplication::sendEvent(box, &event);
    });
    return user.menuPath(menuPath);
}

} // namespace

TEST(Expressions, AreEvaluatedAtAPointAndPlotted) {
    User user("duct");
    define(user, "Twice", "2*X").tab("Evaluate").type("X", "1.5").press("Evaluate Expression");
    EXPECT_TRUE(user.sees("3 [ m ]"));
    user.tab("Plot").check("X").type("End of Range", "4").press("Plot Expression");
    const auto [least, most] =
        dynamic_cast<Plot&>(*user.window().findChild<QWidget*>("Expression Preview")).getYAxisRanges();
    EXPECT_FLOAT_EQ(least, 0);
    EXPECT_FLOAT_EQ(most, 8);

    define(user, "Thrice", "3*X").tab("Evaluate");
    EXPECT_FALSE(user.sees("3 [ m ]")); // of the one before
    // X still holds 1.5 from the expression before, so 3*1.5 = 4.5.
    EXPECT_TRUE(user.press("Evaluate Expression").sees("4.5 [ m ]"));
    EXPECT_FALSE(user.type("X", "2").sees("4.5 [ m ]")); // of the point before

    user.send("POINT: P\n  Point = 1, 0.5, 0.5\nEND\n");
    define(user, "Way", "X + maxVal(X)@P").tab("Evaluate").type("X", "3").press("Evaluate Expression");
    EXPECT_TRUE(user.sees("4 [ m ]"));
    // X = 3 and the point's X of 1 gave 4; moving the point to 2 gives 5 without another press.
    EXPECT_TRUE(user.send("POINT: P\n  Point = 2, 0.5, 0.5\nEND\n").sees("5 [ m ]"));
}

TEST(Expressions, ArePutTogetherFromMenus) {
    User user("duct");
    user.tab("Expressions").press("New").name("Mean");
    insert(user, {"Functions", "Lumora", "areaAve"});
    // Pressure lands between the parentheses of areaAve. End takes the cursor behind them, so that
    // @Outlet follows.
    insert(user, {"Variables", "Pressure"}).key(Qt::Key_End);
    insert(user, {"Locations", "Outlet"}).press("Apply");
    EXPECT_TRUE(user.sees("areaAve(Pressure)@Outlet"));
    EXPECT_TRUE(user.sees("120 [Pa]"));
}

TEST(Expressions, WhatIsTypedOutlastsUpdates) {
    User user("duct");
    define(user, "Size", "2 [m]").doubleClick("Size").type("", "3 [m] +");
    // An update from the engine must leave the unapplied text alone, even though it is no complete
    // expression.
    user.send("POINT: P\nEND\n");
    EXPECT_EQ(user.read(""), "3 [m] +");
    EXPECT_EQ(user.press("Reset").read(""), "2 [m]");
    user.send("LIBRARY:\nWYL:\nEXPRESSIONS:\nSize = 5 [m]\nEND\nEND\nEND\n");
    EXPECT_EQ(user.read(""), "5 [m]");
}

TEST(Expressions, NeedNamesThatMeanNothingElse) {
    User user("duct");
    define(user, "Size", "2 [m]").rightClick("Size").menu("Duplicate");
    for (const char* name : {"2nd", "a_b", "Size", "Time", "sqrt", "areaAve", "pi"}) {
        EXPECT_TRUE(user.name(name).box().contains(name)) << name;
        user.press("OK");
    }
    // Case counts: "Time" is refused above, "time" is accepted. As the copy of 2 [m] it evaluates
    // to 2.
    user.name("time");
    EXPECT_EQ(user.evaluate("time"), 2);
    user.rightClick("time").menu("Delete");
    EXPECT_FALSE(user.hasItem("time") || user.sees("Details of"));
}
