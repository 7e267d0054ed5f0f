/*
 * Drives the 3-D view with a simulated user and compares what is picked, drawn and stored by the
 * engine. A test makes a User with a case, sends it object definitions as text, and asks placeOf
 * for a spot where an object is in front. That spot is a fraction of the view's width and height,
 * which rightClick and the User's clicks and drags take and pixelOf turns back into pixels.
 * Results are then read as parameters, as evaluated expressions or as differences between
 * pictures. The helpers reach the view through the single ViewerWindow instance, so the tests call
 * them once the User is there.
 */
#include "ogl/core/jeqViewer.h"
#include "Orvo/journey/User.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/reports/ProbeWindow.h"
#include "Orvo/src/viewer/Placement.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiViewer/PickHandler.h"
#include "yol/GuiViewer/ViewerWindow.h"

#include <gtest/gtest.h>

#include <QMouseEvent>
#include <QTest>
#include <ranges>

namespace {

// Paths as the engine knows them. Without the leading slash, the same text heads a definition that
// is sent, which is why the tests below use path.mid(1).
const QString wireframe = "/WIREFRAME:Wireframe", plane = "/PLANE:Plane 1";
// A right click here must meet no object, so that the menu of the view itself opens.
const QPointF emptyPlace(0.97, 0.2);

// Looked up anew on each call by class name. The viewer window must already hold such a widget,
// since the result of the search is dereferenced directly.
QWidget& view() {
    const QList<QWidget*> parts = ViewerWindow::instance()->findChildren<QWidget*>();
    return **std::ranges::find_if(parts, [](QWidget* part) { return part->inherits("QOpenGLWidget"); });
}

// In a view of 1000 by 800 pixels, (0.97, 0.2) becomes (970, 160).
QPoint pixelOf(QPointF place) {
    return {qRound(place.x() * view().width()), qRound(place.y() * view().height())};
}

// Only the front object counts. An empty path means that nothing was hit.
QString objectAt(QPointF place) {
    const auto picked = ViewerWindow::instance()->getPickHandler().pickAt(pixelOf(place));
    return picked.objects.empty() ? QString() : picked.objects[0].path;
}

// Where in the scene the first thing at a pixel is drawn, which may be a copy.
PickHandler::Point drawnAt(QPoint pixel) {
    // The widget counts rows from the top and PickAt from the bottom, so row 0 of 800 is passed on
    // as 799. Something must be drawn at the pixel, because the first hit is taken with at(0).
    jeqViewer& viewer = ViewerWindow::instance()->getViewer();
    const Vec3f point = viewer.PickAt(pixel.x(), viewer.windowHeight() - 1 - pixel.y()).at(0).point;
    return {point.x, point.y, point.z};
}

float xUnder(QPointF place) {
    return drawnAt(pixelOf(place))[0];
}

// A move names no button of its own but reports the left one as held, which makes it part of a
// drag. sendEvent returns only after the view has handled the event, so a caller can look at the
// picture straight away.
void sendMouse(QEvent::Type type, QPointF place) {
    QMouseEvent event(type, pixelOf(place), view().mapToGlobal(pixelOf(place)),
                      type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, Qt::LeftButton, {});
    QApplication::sendEvent(&view(), &event);
}

// Where in the view an object is in front, as near to the middle as can be.
QPointF placeOf(const QString& path, const std::function<bool(const PickHandler::Point&)>& fits = {}) {
    const ViewerWindow& viewer = *ViewerWindow::instance();
    const QSize size = view().size();
    // Tries circles around the middle, 5 pixels apart. The angle step shrinks with the radius to
    // keep neighbours at most some 20 pixels apart: radius 0 gives one point, radius 5 gives two,
    // and radius 100 gives 32 with a step of 0.198. Circles stop at half the height, so things far
    // out at the sides of a wide view aren't found.
    for (int radius = 0; radius < size.height() / 2; radius += 5)
        for (double angle = 0; angle < 6.3; angle += 20.0 / (radius + 1)) {
            const QPoint at(size.width() / 2 + qRound(radius * std::cos(angle)),
                            size.height() / 2 + qRound(radius * std::sin(angle)));
            const auto picked = viewer.getPickHandler().pickAt(at);
            // The extra condition gets the scene point drawn at the pixel, not the pixel. With it
            // a caller picks one part of an object, or a copy instead of the original.
            if (!picked.objects.empty() && picked.objects[0].path == path && (!fits || fits(drawnAt(at))))
                return {double(at.x()) / size.width(), double(at.y()) / size.height()};
        }
    // Ends the test with the path in the message. HidesShowsAndMirrors uses the absence of this
    // exception as its check.
    throw std::runtime_error("Not in the picture: " + path.toStdString());
}

// Clicks only while no menu is open, so a menu left over from before would be used in place of a
// new one. Returns the user so that the choice of an entry can follow in the same expression.
User& rightClick(User& user, QPointF place) {
    // Without a window manager, the focus that a closed window leaves may come late, and closes the menu.
    for (int attempt = 0; attempt < 3 && !QApplication::activePopupWidget(); ++attempt)
        user.clickInView(place, Qt::RightButton).perform([] {});
    return user;
}

// State of a menu entry at the time its menu was read.
struct Entry {
    bool isCheckable, isChecked;
};

// Fills the map with the entries that can be chosen, keyed by the texts that lead to them, such as
// {"Color", "Velocity"}. A submenu is entered but is no entry itself; separators and disabled
// entries are left out.
void listEntries(const QWidget& menu, const QStringList& above, std::map<QStringList, Entry>& entries) {
    for (const QAction* action : menu.actions())
        if (action->menu())
            listEntries(*action->menu(), above + QStringList{action->text()}, entries);
        else if (!action->isSeparator() && action->isEnabled())
            entries[above + QStringList{action->text()}] = {action->isCheckable(), action->isChecked()};
}

// Escape closes the menu again. Otherwise the next rightClick would find it still open and not
// click.
std::map<QStringList, Entry> entriesAt(User& user, QPointF place) {
    std::map<QStringList, Entry> entries;
    rightClick(user, place);
    listEntries(*QApplication::activePopupWidget(), {}, entries);
    user.key(Qt::Key_Escape);
    return entries;
}

// Reads the first line edit that lies directly in the probe window; those nested deeper in other
// widgets are passed over.
QString probed(User& user) {
    return user.visible<ProbeWindow>().at(0)->findChildren<QLineEdit*>(Qt::FindDirectChildrenOnly).at(0)->text();
}

TEST(Viewer, APlaneIsInsertedColouredMovedAndProbed) {
    User user("duct");
    // The duct reaches from x = 0 to x = 2. Keeping away from both ends leaves the edges that run
    // along it.
    const auto onLongEdge = [](const auto& point) { return point[0] > 0.2 && point[0] < 1.8; };
    rightClick(user, placeOf(wireframe, onLongEdge)).menu("Insert", "YZ Plane");
    rightClick(user, placeOf(plane)).menu("Color", "Velocity");
    rightClick(user, placeOf(plane)).menu("Color", "Pressure");
    rightClick(user, placeOf(plane)).menu("Quick Edit...");
    QSlider* slider = user.visible<QSlider>().at(0);
    user.perform([slider] { slider->setValue(500); });
    // The slider has 500 steps to the metre here: 500 is 1 m, and 250 further down is 0.5 m.
    EXPECT_EQ(user.read("Distance"), "1");
    // Pressure is 110 at x = 1 and 107 at x = 0.7, which fits 100 + 10 x. Other tests rely on the
    // same values.
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Plane 1"), 110, 1e-3);

    // A change from elsewhere is where the next step starts.
    user.send("PLANE: Plane 1\nPoint = 2 * 0.25 [m], 50 [cm], 500 [mm]\nEND\n");
    // The sent point mixes an expression, centimetres and millimetres, and all three come to 0.5
    // m.
    EXPECT_EQ(slider->value(), 250);
    user.type("Distance", "0.7\n");
    // Typing a distance changes x alone; y and z stay at the 0.5 that was sent.
    EXPECT_EQ(*readPoint(user.value(plane, "Point")), QVector3D(0.7f, 0.5f, 0.5f));
    user.press("Close");
    rightClick(user, placeOf(plane)).menu("Probe Variable");
    EXPECT_EQ(probed(user), "107 [Pa]");
}

TEST(Viewer, CopiesAndMovedCasesAreProbedWhereTheirDataLie) {
    User user("duct");
    user.send(R"(
        PLANE: Plane 1
          Option = YZ Plane
          X = 0.7 [m]
          Colour Mode = Variable
        END
        DATA READER:
          CASE: Case duct
            OBJECT VIEW TRANSFORM:
              Apply Translation = On
              Translation Vector = 0.2 [m], 0 [m], 0 [m]
            END
            DOMAIN: Duct
              Apply Rotation = Off
              Apply Reflection = On
              Reflection Plane Option = YZ Plane
              X = 1 [m]
            END
          END
        END
        > show Plane 1)");
    for (const bool mirrored : {false, true}) {
        // The plane at 0.7 is drawn at 0.9 after the shift of 0.2. Its mirror image about x = 1
        // lies at 1.3 and is drawn at 1.5. The shifted mirror at 1.2 separates the two, and both
        // must read the 107 that belongs to x = 0.7.
        const auto isIt = [mirrored](const auto& point) { return (point[0] > 1.2) == mirrored; };
        rightClick(user, placeOf(plane, isIt)).menu("Probe Variable");
        EXPECT_EQ(probed(user), "107 [Pa]") << mirrored;
    }
}

TEST(Viewer, LimitsOfTheUsersEndWithTheQuantityThatTheyAreOf) {
    User user("duct");
    // Both objects carry limits in pascals, which mean nothing for a velocity. The balls are large
    // because placeOf samples the view in steps and could miss thin arrows.
    user.send(R"(
        PLANE: Cut
          Option = YZ Plane
          X = 1 [m]
        END
        CONTOUR: Bands
          Location List = Cut
          Contour Range = Value List
          Value List = 105 [Pa], 115 [Pa]
        END
        VECTOR: Arrows
          Location List = Outlet
          Symbol = Ball
          Symbol Size = 10
          Colour Mode = Variable
          Colour Variable = Pressure
          Range = User Specified
          Min = 100 [Pa]
          Max = 120 [Pa]
        END
        > show Bands, Arrows)");
    rightClick(user, placeOf("/CONTOUR:Bands")).menu("Color", "Velocity");
    // The list of 105 and 115 Pa no longer applies, so the range falls back to that of the new
    // variable.
    EXPECT_EQ(user.value("/CONTOUR:Bands", "Contour Range"), "Global");
    rightClick(user, placeOf("/VECTOR:Arrows")).menu("Vector Variable", "Velocity");
    EXPECT_EQ(user.value("/VECTOR:Arrows", "Range"), "Global");
}

TEST(Viewer, TheEditedPlaneIsDraggedUpToTheEndOfTheDomain) {
    User user("duct");
    user.send("UNIT SYSTEM:\nPreferred Units System = Custom\nCustom Units Setting = Length,mm\nEND\n");
    user.send("PLANE: Plane 1\nOption = YZ Plane\nX = 100 [cm]\nEND\n>show " + plane);
    // With Select pressed, a left drag moves objects. The camera tests further down leave it out,
    // and there the same drag turns the view.
    user.press("Select");
    // Drags from wherever the plane is now and returns its new place in metres; dividing by 1 [m]
    // makes it a plain number. The wait is for the stored X to change, since the drag has to reach
    // the engine first.
    const auto dragBy = [&user](QPointF way) {
        const QString before = user.value(plane, "X");
        const QPointF from = placeOf(plane);
        user.drag(from, from + way).waitUntil([&] { return user.value(plane, "X") != before; });
        return user.evaluate("areaAve(X)@Plane 1 / 1 [m]");
    };
    user.clickInView(placeOf(plane)); // opens its editor
    const double x = dragBy({0.1, 0});
    EXPECT_GT(x, 1.05);
    EXPECT_LT(x, 1.9);
    // The custom unit of length is the millimetre, so the editor shows 1000 times the value in
    // metres.
    EXPECT_NEAR(user.read("X").toDouble(), 1000 * x, 0.1);
    // Two view widths to the left lead far out of the duct. The plane stops at 0.002, a thousandth
    // of the 2 m length inside the end, where it still cuts the domain.
    EXPECT_NEAR(dragBy({-2, 0}), 0.002, 1e-5);

    user.menu("Tools", "Quick Editor");
    // The quick editor shows the same 0.002 m as 2 mm.
    EXPECT_NEAR(user.read("X").toDouble(), 2, 0.01);
    user.type("X", "700\n").press("Go Forward a Step");
    // From 700 mm, one step forward adds 50 mm, a fortieth of the length.
    EXPECT_NEAR(user.evaluate("areaAve(X)@Plane 1 / 1 [m]"), 0.75, 1e-5);
}

TEST(Viewer, PointsLinesIsosurfacesAndObliquePlanesFollowThePointer) {
    User user("duct");
    user.press("Select");
    const std::pair<QString, QString> objects[] = {
        {"/POINT:P", "Point = 1 [m], 0.25 * 2 [m], 50 [cm]\nPoint Symbol = Ball"},
        {"/LINE:L", "Point 1 = 0.5 [m], 0.2 [m], 0.5 [m]\nPoint 2 = 1 [m], 0.8 [m], 0.4 [m]"},
        {"/PLANE:Oblique", "Option = Point and Normal\nPoint = 1 [m], 0.5 [m], 0.5 [m]\nNormal = 3, -1, 0"},
        {"/ISOSURFACE:Iso", "Variable = Pressure\nValue = 110 [Pa]"}};
    for (const auto& [path, definition] : objects) {
        user.send(path.mid(1) + '\n' + definition + "\nEND\n>show " + path);
        const QPointF from = placeOf(path), to = from + QPointF(0.08, 0);
        // Taken before the click, so that any change of the object by the drag shows against it.
        const ParamMap before = engine().getObjectParamsByPath(path);
        user.clickInView(from).drag(from, to);
        // Both conditions are needed: the engine may be settled because the drag hasn't arrived
        // yet, and a changed value may still be followed by others.
        user.waitUntil([&] { return engine().isSettled() && engine().getObjectParamsByPath(path) != before; }, path);
        // A point or a line must lie under the pointer afterwards. The plane and the isosurface
        // are judged by their averages at the end.
        if (path.startsWith("/POINT") || path.startsWith("/LINE")) {
            EXPECT_EQ(objectAt(to), path);
        }
        // A visible object could cover the next one, and placeOf takes only what is in front.
        user.send(">hide " + path);
    }
    // The plane started with its middle at x = 1, and the isosurface at 110 Pa.
    EXPECT_GT(user.evaluate("areaAve(X)@Oblique / 1 [m]"), 1.1);
    EXPECT_GT(user.evaluate("areaAve(Pressure)@Iso"), 110.5);
}

TEST(Viewer, MirroredTurnedAndScaledCopiesFollowThePointer) {
    User user("duct");
    // Definitions and transforms must end in a line break, because dragCopy joins the next keyword
    // straight on.
    const QString mirror = "Apply Reflection = On\nReflection Plane Option = YZ Plane\nX = 1 [m]\n";
    const auto dragCopy = [&user](const QString& path, const QString& definition, const QString& transform) {
        user.send(path.mid(1) + '\n' + definition + "OBJECT VIEW TRANSFORM:\n" + transform + "END\nEND\n>show " + path);
        // The point itself is at x = 0.5 and is passed over. Its copies lie at 1.5 when mirrored
        // about x = 1, at about (0.5 + 0.6) * 0.707 = 0.78 when turned, and at 1.5 when scaled by
        // 3.
        const QPointF from = placeOf(path, [](const auto& point) { return point[0] > 0.6; });
        const QPointF to = from + QPointF(0.06, 0);
        const ParamMap before = engine().getObjectParamsByPath(path);
        user.clickInView(from).drag(from, to);
        user.waitUntil([&] { return engine().isSettled() && engine().getObjectParamsByPath(path) != before; }, path);
        // The spot where the pointer ended, so that the caller can check that the copy came along.
        return to;
    };
    user.press("Select");
    const std::pair<QString, QString> points[] = {
        {"/POINT:Mirrored", mirror},
        {"/POINT:Turned", "Apply Rotation = On\nPrincipal Axis = Z\nRotation Angle = -45 [degree]\n"},
        {"/POINT:Scaled", "Apply Scale = On\nScale Vector = 3, 1, 1\n"}};
    for (const auto& [path, transform] : points) {
        EXPECT_EQ(objectAt(dragCopy(path, "Point = 0.5 [m], 0.6 [m], 0.5 [m]\nPoint Symbol = Ball\n", transform)),
                  path);
        user.send(">hide " + path);
    }
    dragCopy(plane, "Option = YZ Plane\nX = 0.5 [m]\n", mirror);
    // Mirroring reverses the direction: pulling the copy from 1.5 to the right moves the plane
    // from 0.5 to the left.
    EXPECT_LT(user.evaluate("areaAve(X)@Plane 1 / 1 [m]"), 0.45);
}

// The graphic that was taken hold of vanishes on the way: the plane leaves its domain.
TEST(Viewer, APlaneIsDraggedFromOneDomainIntoTheNextAndShownAheadOfTheEngine) {
    User user("half-duct");
    user.send("PLANE: Plane 1\nOption = YZ Plane\nX = 0.2 [m]\nEND\n>show " + plane).press("Select");
    const QPointF from = placeOf(plane);
    user.clickInView(from);
    const auto x = [&user] { return user.evaluate("areaAve(X)@Plane 1 / 1 [m]"); };
    // The events are sent one by one instead of with User::drag, so that the picture can be
    // checked between the moves while the button is held.
    user.perform([&] { sendMouse(QEvent::MouseButtonPress, from); });
    for (QPointF at = from; x() < 1.6; user.perform([] {})) {
        // The pointer advances by a tenth of the width inside the assertion, which evaluates it
        // once. The limit of 2 ends the loop if the plane stops following.
        ASSERT_LT((at += {0.1, 0}).x(), 2) << "It stays at " << x();
        // Looking, moving and looking again happen in one call, so the second look sees what the
        // view drew by itself. It must already have moved by more than 0.05.
        user.perform([&] {
            const float drawn = xUnder(placeOf(plane));
            sendMouse(QEvent::MouseMove, at);
            EXPECT_GT(xUnder(placeOf(plane)), drawn + 0.05f);
        });
    }
    // The button is let go at the starting point, not at the last one. What counts then is that
    // the picture and the engine agree on where the plane is.
    user.perform([&] { sendMouse(QEvent::MouseButtonRelease, from); });
    EXPECT_NEAR(xUnder(placeOf(plane)), x(), 1e-3);
}

TEST(Viewer, KeysAndUnitsReachAllViewports) {
    User user("duct");
    const QString manager = "/VIEWPORT MANAGER";
    // Compares the picture with one drawn again by force. Only a difference of exactly 0 shows
    // that nothing in the first was out of date.
    const auto areRulersFresh = [&] {
        const QImage shown = user.picture();
        user.perform([] {
            ViewerWindow::instance()->getViewer().MarkDirty();
            ViewerWindow::instance()->getViewer().Redraw();
        });
        return difference(shown, user.picture()) == 0;
    };
    // Upper and lower case are different keys here: 'w' goes on to another layout, while 'W'
    // switches between one view and all of them.
    const auto press = [&](char key) { user.perform([key] { QTest::keyClick(&view(), key); }); };
    press('w');
    EXPECT_EQ(user.value(manager, "Viewport Layout"), "Vertical Split");
    press('w');
    EXPECT_TRUE(user.sees("View 2"));
    user.send("UNIT SYSTEM:\nPreferred Units System = Custom\nCustom Units Setting = Length,mm\nEND\n");
    // A new unit of length changes the numbers on the rulers, which must be redrawn without being
    // asked.
    EXPECT_TRUE(areRulersFresh());
    press('g');
    // The setting belongs to the manager of the viewports, not to a single view.
    EXPECT_EQ(user.value(manager, "Ruler Visibility"), "Off");
    press('W');
    EXPECT_FALSE(user.sees("View 2") && user.sees("View 1"));
    press('W');
    EXPECT_TRUE(user.sees("View 2") && user.sees("View 1"));
}

TEST(Viewer, StatesAndUndoKeepTheProjection) {
    User user("duct");
    const auto save = [&](const char* file) {
        user.send(QString("> savestate filename=%1, mode=overwrite\n").arg(file));
    };
    // Loads a saved state in place of the current one and returns the picture that results.
    const auto open = [&](const char* file) {
        return user.send(QString("> readstate filename=%1, mode=overwrite, load=true\n").arg(file)).picture();
    };
    const QImage straight = user.picture();
    save("straight.cst");
    const QImage vanishing = rightClick(user, emptyPlace).menu("Projection", "Perspective").picture();
    // Throughout the file, a difference above 0.005 means another picture and one below 0.002
    // means the same one.
    EXPECT_GT(difference(straight, vanishing), 0.005);
    save("vanishing.cst");
    EXPECT_LT(difference(straight, user.menu("Edit", "Undo").picture()), 0.002);
    EXPECT_LT(difference(vanishing, open("vanishing.cst")), 0.002);
    user.perform([] { QTest::keyClick(&view(), 'n'); });
    EXPECT_LT(difference(straight, user.picture()), 0.002);
    // The key 'n' has just brought back the straight projection, so this one can only come from
    // the state file.
    EXPECT_LT(difference(vanishing, open("vanishing.cst")), 0.002);
    EXPECT_LT(difference(straight, open("straight.cst")), 0.002) << "it isn't the last project's";
}

TEST(Viewer, ALegendHasAMenu) {
    User user("duct");
    user.send("PLANE: Plane 1\nColour Mode = Variable\nColour Variable = Pressure\nEND\n>show " + plane +
              "\n>autolegend");
    const QString legend = "/DEFAULT LEGEND:Default Legend View 1";
    // Goes down along the left edge in steps of 0.05 until the legend is hit or the view ends.
    QPointF place(0.04, 0.1);
    while (place.y() < 1 && objectAt(place) != legend)
        place.ry() += 0.05;
    rightClick(user, place).menu("Hide");
    EXPECT_FALSE(ViewUtilities::isVisibleInCurrentView(legend));
    EXPECT_NE(objectAt(place), legend);
}

TEST(Viewer, TheBoxOfAFlatDomainHasAnOrderAndLimitsForObliquePlanes) {
    const DomainBox box{{0, 0, 0}, {2, 1, 0}};
    const auto distances = box.distancesFromMiddle({2.5f, 0.75f, 0});
    // The box has no thickness along axis 2, where 0 / 0 would give a NaN that can't be sorted.
    // The axis must still take its place, here the first.
    EXPECT_EQ((std::array{distances[0].axis, distances[1].axis, distances[2].axis}), (std::array{2, 1, 0}));
    EXPECT_EQ(distances[2].distance, 0.5f);
    // The extremes of x - 2y over the box lie at two of its corners: 0 - 2 = -2 at (0, 1) and 2 -
    // 0 = 2 at (2, 0).
    const Range range = box.along({1, -2, 0});
    EXPECT_EQ(std::pair(range.min, range.max), std::pair(-2.0, 2.0));
}

TEST(Viewer, AVolumeOnAPlaneBetweenTwoElementsTakesOneOfThem) {
    User user("duct");
    user.send("PLANE: Plane 1\nOption = YZ Plane\nX = 1 [m]\nEND\n>show " + plane);
    rightClick(user, placeOf(plane)).menu("Insert", "Volume");
    // The plane lies exactly on the face between two elements. A volume of 1 means that one of
    // them was taken, not none.
    EXPECT_NEAR(user.evaluate("volume()@Volume 1"), 1, 1e-5);
}

TEST(Viewer, HidesShowsAndMirrors) {
    User user("duct");
    rightClick(user, placeOf(wireframe)).menu("Hide");
    EXPECT_FALSE(ViewUtilities::isVisibleInCurrentView(wireframe));
    // Nothing of the hidden wireframe is left to click on, so it comes back through the menu of
    // the empty place.
    rightClick(user, emptyPlace).menu("Show Object", "Wireframe");

    // Clicking on the end at x = 2 makes that the place of the mirror, so the copy reaches x = 4.
    // Fit View must bring it into the picture before placeOf can find it.
    const auto onOutlet = [](const auto& point) { return point[0] > 1.99; };
    rightClick(user, placeOf(wireframe, onOutlet)).menu("Reflect/Mirror").press("X Axis");
    rightClick(user, emptyPlace).menu("Fit View");
    EXPECT_NO_THROW(placeOf(wireframe, [](const auto& point) { return point[0] > 3.9; }));
}

// The last entry of each list of choices, and each other one that brings no dialog.
void chooseEntries(User& user, const QString& path, const std::function<void()>& restore, std::set<QString>& done) {
    const auto place = [&path] { return path.isEmpty() ? emptyPlace : placeOf(path); };
    const QPointF start = place();
    const auto entries = entriesAt(user, start);
    // The map is sorted by text, so going backwards meets the alphabetically last entry of each
    // list first.
    for (const auto& [texts, entry] : entries | std::views::reverse) {
        const QString name = texts.join(" > ");
        // A nested entry counts as one choice out of a list, except in the three named menus,
        // whose entries are each taken on their own.
        const bool isOfList =
            texts.size() > 1 && !QStringList{"Insert", "Render", "Symbol"}.contains(texts[texts.size() - 2]);
        // An entry of a list is remembered by the list: after "Color > Velocity", the name "Color"
        // is done and its other entries are skipped. Names ruled out by the pattern aren't
        // remembered, so they don't use up the turn of their list. The set is shared between
        // objects, which keeps common entries from being tried again.
        if (name.contains(QRegularExpression("[.]{3}|Edit|Map > Insert|Probe|Reflect")) ||
            !done.insert(isOfList ? texts.first(texts.size() - 1).join(" > ") : name).second)
            continue;
        SCOPED_TRACE((path + ": " + name).toStdString());
        rightClick(user, start).menuPath(texts);
        if (user.box().startsWith("Ambiguous"))
            user.press("Cancel");
        // Leaves only this function on failure; the calling test goes on with its next object.
        ASSERT_EQ(user.box(), "");
        // An entry may have brought another page to the front.
        user.perform([] { mainWindow().showPage("3D Viewer"); });
        if (entry.isCheckable && !name.contains(QRegularExpression("Show (Faces|Contour Bands)"))) {
            // A choice from a list must be checked afterwards, even if it was before, while a
            // single check mark must have flipped. The place is searched again because the entry
            // may have changed where the object is drawn.
            EXPECT_EQ(entriesAt(user, place())[texts].isChecked, isOfList || !entry.isChecked);
        }
        // The next entry is chosen at the same starting place, so the object has to be back as it
        // was.
        restore();
    }
}

void showAlone(User& user, const QString& path, const ParamMap& values) {
    // Only values that differ are sent; if none do, no definition is sent at all.
    ParamMap changed;
    for (const auto& [name, value] : values)
        if (user.value(path, name) != value)
            changed[name] = value;
    QString text = changed.empty() ? QString() : EngineInterface::makeZAQ({{path, changed}});
    for (const QString& shown :
         QStringUtils::qStringToQStringList(user.value("/VIEW:View 1", "Object Visibility List")))
        if (engine().doesObjectExist(shown))
            text += ">hide " + shown + '\n';
    user.send(text + ">show " + path);
}

TEST(Viewer, TheEntriesOfAllMenusAreTakenAndKeepTheirCheckMarks) {
    User user("duct");
    user.send(R"(
        PLANE: Cut
          Option = Point and Normal
          Point = 1 [m], 0.5 [m], 0.5 [m]
          Normal = 1, 0, 0
        END
        CONTOUR: Bands
          Location List = Cut
          Colour Variable = Y
        END
        VECTOR: Arrows
          Location List = Cut
          Variable = Velocity
        END
        LINE: Axis
          Point 1 = 0 [m], 0.5 [m], 0.5 [m]
          Point 2 = 2 [m], 0.5 [m], 0.5 [m]
        END
        STREAMLINE: Streams
          Location List = Inlet
          Variable = Velocity
        END
        POINT CLOUD: Cloud
          Location List = Cut
        END
        CLIP PLANE: Half
        END)");
    std::set<QString> done;
    for (const QString path : {"/PLANE:Cut", "/WIREFRAME:Wireframe", "/CONTOUR:Bands", "/VECTOR:Arrows", "/LINE:Axis",
                               "/STREAMLINE:Streams", "/POINT CLOUD:Cloud"}) {
        // Read before any entry is taken, as the state that showAlone restores after each one.
        const ParamMap values = engine().getObjectParamsByPath(path, EngineInterface::storedUnits);
        showAlone(user, path, values);
        chooseEntries(
            user, path, [&] { showAlone(user, path, values); }, done);
    }
    // The empty path stands for the menu of the view itself, with nothing to restore.
    chooseEntries(
        user, {}, [] {}, done);
}

TEST(Viewer, ATextStaysWhereItWasDragged) {
    User user("duct");
    user.send("TEXT: Note\nText Position = 0.4, 0.5\nText Height = 0.1\nTEXT ITEM: Text Item 1\nText String = "
              "Note\nEND\nEND\n"
              "> show Note\n");
    // Shift and Ctrl move the text without Select being pressed. The way of 0.2 to the right takes
    // it from 0.4 to 0.6.
    user.drag({0.45, 0.45}, {0.65, 0.45}, Qt::LeftButton, Qt::ShiftModifier | Qt::ControlModifier);
    const auto place = [&] { return user.value("/TEXT:Note", "Text Position").section(',', 0, 0).toDouble(); };
    user.waitUntil([&] { return std::abs(place() - 0.6) < 0.02; }, "the text's new place");
}

} // namespace

// Also when he turns views in between.
TEST(Viewer, UndoBringsBackTheCamerasOfViewsThatSharedOne) {
    User user("duct");
    user.send("> load filename=" + user.makeResults("duct-variant") + ", multifile=append\n"); // into a second view
    const QString compare = "DATA READER:\n CASE COMPARISON:\n  Case Name 1 = Case duct\n"
                            "  Case Name 2 = Case duct-variant\n  Mode Is Active = %1\n END\nEND\n";
    const QString share = "VIEWPORT MANAGER:\n Synchronize Camera = On\nEND\n";
    // Redo at the end of each round leaves the step in force, so switching the comparison off
    // starts from one that is on.
    for (const QString& step : {compare.arg("On"), compare.arg("Off"), share}) {
        const QImage before = user.drag({0.25, 0.3}, {0.3, 0.35}).picture();
        const QImage after = user.send(step).picture();
        EXPECT_GT(difference(before, after), 0.005) << qPrintable(step);
        const QImage turned = user.drag({0.25, 0.3}, {0.2, 0.4}).picture();
        // One Undo takes back the step together with the turn made after it, and lands on the
        // cameras from before.
        EXPECT_LT(difference(before, user.menu("Edit", "Undo").picture()), 0.002) << qPrintable(step);
        // Redo must bring back the later turn as well, not just the picture right after the step.
        EXPECT_LT(difference(turned, user.menu("Edit", "Redo").picture()), 0.002) << qPrintable(step);
    }
}

// Whatever takes its place, in as many viewports as there are then, and though these share a camera.
TEST(Viewer, AFigureKeepsItsCameraWhileCasesAreCompared) {
    User user("duct");
    user.send("> load filename=" + user.makeResults("duct-variant") + ", multifile=append\n");
    user.menu("Insert", "Figure").name("F1");
    for (const char* place : {"Viewport 1 View = F1", "Viewport 1 View = View 1\n Viewport 2 View = F1",
                              "Viewport Layout = No Split\n Viewport 1 View = F1"}) {
        user.send("VIEWPORT MANAGER:\n " + QString(place) + "\nEND\n");
        // One drag in each half turns both views of a split layout; without a split, both act on
        // the same view.
        const QImage turned = user.drag({0.25, 0.3}, {0.3, 0.45}).drag({0.75, 0.3}, {0.7, 0.4}).picture();
        user.send("DATA READER:\n CASE COMPARISON:\n  Case Name 1 = Case duct\n  Case Name 2 = Case duct-variant\n"
                  "  Mode Is Active = On\n END\nEND\n");
        EXPECT_LT(difference(turned, user.menu("Edit", "Undo").picture()), 0.002) << place;
        // The second Undo checks that a repeated comparison also gives the camera back. It leaves
        // the comparison off for the next arrangement.
        user.menu("Edit", "Redo");
        EXPECT_LT(difference(turned, user.menu("Edit", "Undo").picture()), 0.002) << place;
    }
}
