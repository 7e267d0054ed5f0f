/*
 * Plays through whole tasks as a user would, by menus, labels, keys and clicks. Each test starts
 * its own User with a named set of results, and then checks what the form reads, what the engine
 * has stored or what an expression evaluates to. Values typed into a form reach the object with
 * Apply, so the order of typing, applying, resetting and sending commands is what many tests are
 * about. Many numbers expected for the duct follow from a pressure that rises evenly from 100 Pa
 * at X = 0 to 120 Pa at X = 2 m.
 */
#include "ogl/core/jeqViewer.h"
#include "Orvo/journey/User.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/widgets/ColourMapPanel.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiViewer/ViewerWindow.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <QAbstractItemView>
#include <QFile>
#include <QKeyEvent>
#include <QSlider>
#include <QTest>
#include <QThread>
#include <span>

namespace {

// Finds a row by its parameter, such as Location List, whereas User goes by the label, here
// Locations. An editor has to be visible and its form has to contain the parameter.
ParamWgt& row(User& user, const QString& parameter) {
    return *user.visible<ZAQObjectEditor>().at(0)->getForm().find(parameter);
}

// The cast is unchecked, so the parameter must belong to a combo box row.
QStringList offered(User& user, const QString& parameter) {
    QStringList texts;
    for (const Choice& choice : static_cast<ComboParamWgt&>(row(user, parameter)).getChoices())
        texts << choice.text;
    return texts;
}

// Doesn't wait for the editor to be there, because unapplied changes in the one before may bring
// up a question first. Returning the user lets one call wrap another, so that typing in one editor
// is followed directly by opening the next.
User& edit(User& user, const QString& path) {
    return user.perform([path] { mainWindow().editObject(path); });
}

// The preview is green. Comparing whole pictures would also see the outline of the place that is pointed at, which
// follows the mouse by a tenth of a second.
bool showsSeeds(User& user) {
    const QImage picture = user.picture();
    // Treats the picture as one unbroken run of 32-bit pixels, which holds for a format of that
    // size, whose rows need no padding.
    const std::span pixels(reinterpret_cast<const QRgb*>(picture.constBits()), picture.width() * picture.height());
    return std::ranges::count(pixels, qRgb(0, 255, 0)) > 0;
}

// The part of the text that is passed in should name the culprit. After OK there must be no box
// left, so a second message about the same mistake fails the test.
void expectOneMessage(User& user, const QString& naming) {
    EXPECT_TRUE(user.box().contains(naming)) << user.box().toStdString();
    user.press("OK");
    EXPECT_EQ(user.box(), "");
}

} // namespace

TEST(Editors, MakeLocationsAndAVariableFromTheInsertMenu) {
    User user("duct");
    const QImage empty = user.picture();
    user.menu("Insert", "Location", "Plane").name("Cut").choose("Method", "YZ Plane").type("X", "1");
    user.tab("Color").choose("Mode", "Variable").choose("Range", "Local").press("Apply");
    // The plane lies at X = 1 m, where the pressure is 100 + 10 * 1 = 110 Pa throughout, so both
    // ends of its local range are the same.
    EXPECT_EQ(user.read("Min"), "110 [Pa]");
    EXPECT_EQ(user.read("Max"), "110 [Pa]");
    EXPECT_TRUE(user.isTicked("Cut"));
    EXPECT_GT(difference(empty, user.picture()), 0.01);
    EXPECT_TRUE(user.value("/DEFAULT LEGEND:Default Legend View 1", "Legend Plot").endsWith("Cut"));

    // The line end that is typed after 107 works as the Enter key and applies the form, so no
    // button is pressed. The pressure is 107 Pa at X = 0.7 m.
    user.menu("Insert", "Location", "Isosurface").name("Level").type("Value", "107\n");
    EXPECT_NEAR(user.evaluate("areaAve(X)@Level"), 0.7, 1e-4);

    // An iso clip without a limit is incomplete, and Apply asks whether to create one. Escape must
    // close that question without making the object.
    user.menu("Insert", "Location", "Iso Clip").name("High").choose("Locations", "Walls").press("Apply");
    EXPECT_TRUE(user.box().startsWith("Data Is Missing"));
    EXPECT_EQ(user.key(Qt::Key_Escape).box(), "");
    EXPECT_FALSE(engine().doesObjectExist("/ISO CLIP:High")) << "Escape doesn't apply";
    user.press("Apply").press("Create").type("Value", "110").press("Apply");
    // The walls have 4 square metres for each metre of length. Pressures from 110 Pa up leave X
    // from 1 to 2 and thus 4; the limit X <= 1.5 halves that to 2; without the pressure limit X
    // from 0 to 1.5 remains, which is 6.
    EXPECT_NEAR(user.evaluate("area()@High"), 4, 1e-3);
    user.press("New").choose("Variable", "X").choose("Visible where", "<=").type("Value", "1.5").press("Apply");
    EXPECT_NEAR(user.evaluate("area()@High"), 2, 1e-3);
    user.select("Pressure >= 110 [Pa]").press("Delete").press("Apply");
    EXPECT_NEAR(user.evaluate("area()@High"), 6, 1e-3);
    user.menu("Edit", "Undo");
    EXPECT_TRUE(user.hasItem("Pressure >= 110 [Pa]"));

    user.menu("Insert", "Variable").name("Twice").type("Expression", "2*Pressure").press("Apply");
    user.menu("Insert", "Variable")
        .name("Slope")
        .choose("Method", "Gradient")
        .choose("Gradient of", "Twice")
        .press("Apply");
    // Twice is 2 * 120 = 240 at the outlet, and its slope is 2 * 10 = 20 along X. The gradient is
    // found as Twice.Gradient and not as Slope, because choosing the recipe gives the variable
    // that name.
    EXPECT_NEAR(user.evaluate("areaAve(Twice)@Outlet"), 240, 1e-2);
    EXPECT_NEAR(user.evaluate("areaAve(Twice.Gradient X)@Cut"), 20, 1e-2);
}

TEST(Editors, MakeEveryOtherKindOfObjectWithItsFirstSettings) {
    User user("duct");
    user.send("PLANE:Cut\nX = 1 [m]\nEND\n");
    for (const QString type : {"Point", "Point Cloud", "Line", "Volume", "Vortex Core Region", "Surface of Revolution",
                               "Surface Group", "Vector", "Contour", "Streamline", "Volume Rendering", "Text",
                               "Coordinate Frame", "Legend", "Instance Transform", "Clip Plane"}) {
        user.perform([type] { mainWindow().newObject(type); }).name("My " + type).press("Apply");
        // The message is expected here, and the core has to appear in the tree all the same.
        if (type == "Vortex Core Region" && user.box().contains("is 0 [s^-1] everywhere")) // this flow has none
            user.press("OK");
        // Stops at the first kind that is refused, since a box left open would get in the way of
        // the kinds after it.
        ASSERT_EQ(user.box().toStdString(), "") << type.toStdString();
        EXPECT_TRUE(user.hasItem("My " + type)) << type.toStdString();
    }
}

// Lists search by the letters typed in quick succession. What counts as quick has to come from the
// time stamps of the key events and not from the moment they are handled, or a busy window would
// split one word into several searches.
TEST(Editors, FindWhatIsTypedHoweverLateTheWindowGetsToIt) {
    User user("duct");
    user.send("PLANE:upper\nX = 1 [m]\nEND\n").menu("Insert", "Contour").name("C");
    QComboBox* list = static_cast<ComboParamWgt&>(row(user, "Location List")).getCombo();
    const int interval = QApplication::keyboardInputInterval();
    QApplication::setKeyboardInputInterval(0); // each letter comes too late to be handled with the one before
    // All letters of one call carry the same time stamp, while the pause of 2 ms is longer than
    // the interval of 0. Judged by the clock each letter would start a new search; judged by the
    // stamps they form one word.
    const auto type = [](QWidget* where, const QString& text, quint64 time) {
        for (const QChar letter : text) {
            QKeyEvent key(QEvent::KeyPress, 0, Qt::NoModifier, letter);
            key.setTimestamp(time);
            QApplication::sendEvent(where, &key);
            QThread::msleep(2);
        }
    };
    user.perform([&] { type(list, "Ou", 1000); });
    EXPECT_EQ(user.read("Locations").toLower(), "outlet"); // a boundary, or its region
    // A second after the word before, this letter starts a new search. Added to the old one it
    // would look for Ouu and find nothing.
    user.perform([&] { type(list, "u", 2000); });
    EXPECT_EQ(user.read("Locations"), "upper");
    // With the list open the keys go to its view and no longer to the combo box, so the same
    // search is tried there.
    user.perform([&] {
        list->showPopup();
        type(list->view(), "Ou", 3000);
        QTest::keyClick(list->view(), Qt::Key_Return);
    });
    EXPECT_EQ(user.read("Locations").toLower(), "outlet"); // a boundary, or its region
    // The interval applies to the whole application, so later tests need the old value back.
    QApplication::setKeyboardInputInterval(interval);
}

// The right side is just a proposal for a legend that is added while another is shown. What the
// user chooses instead has to be stored unchanged.
TEST(Editors, PutANewLegendBesideTheOthers) {
    User user("duct");
    user.menu("Insert", "Contour").name("C").press("Apply").menu("Insert", "Legend").name("L");
    EXPECT_EQ(user.read("X Justification"), "Right");
    user.choose("X Justification", "Center").press("Apply");
    EXPECT_EQ(user.value("/LEGEND:L", "Legend X Justification"), "Center");
}

// The place proposed for a new plot changes with what is there: the inlet at first, then the plane
// that is shown. A plane without any area is no use, even though it is newer.
TEST(Editors, StartPlotsWhereThereIsSomethingToSee) {
    User user("duct");
    user.menu("Insert", "Vector").name("Arrows");
    EXPECT_EQ(user.read("Locations"), "Inlet");
    user.press("Apply").send("PLANE:Cut\nX = 1 [m]\nEND\n> show Cut\n");
    // X = 9 m lies far outside a duct that ends at 2 m, so the engine reports the empty plane and
    // the message has to be closed.
    user.perform([] { engine().sendZAQ("PLANE:Beside\nX = 9 [m]\nEND\n"); }).press("OK"); // it is empty
    user.menu("Insert", "Figure").name("F").press("F").menu("View 1"); // its copy of the plane is newer
    for (const auto& [plot, label] :
         {std::pair("Vector", "Locations"), {"Contour", "Locations"}, {"Streamline", "Start From"}}) {
        user.menu("Insert", plot).name(QString("My ") + plot);
        EXPECT_EQ(user.read(label), "Cut") << plot;
        user.press("Apply");
    }
}

// A refused value must stay in its field, so that the user can correct it without typing it all
// again. The cases are a text that is no number, an empty field, a normal without direction, a
// misspelt variable and one that has been deleted.
TEST(Editors, KeepWhatWasTypedWhenItIsRefused) {
    User user("duct");
    user.menu("Insert", "Location", "Plane").name("Cut").type("X", "abc").press("Apply");
    expectOneMessage(user, "abc");
    EXPECT_EQ(user.read("X"), "abc");
    user.type("X", "").press("Apply");
    expectOneMessage(user, "'X'");
    user.type("X", "0.5").press("Apply");
    EXPECT_NEAR(user.evaluate("areaAve(X)@Cut"), 0.5, 1e-5);
    EXPECT_TRUE(user.isTicked("Cut"));

    user.choose("Method", "Point and Normal").type("Normal", "0").press("Apply");
    expectOneMessage(user, "ormal");
    EXPECT_EQ(user.read("Normal"), "0");
    // X belongs to the method chosen before, and its row has to make way for those of the new
    // method.
    EXPECT_FALSE(row(user, "X").isVisible());
    user.press("Reset");

    user.menu("Insert", "Variable").name("Wrong").type("Expression", "2 * Presure").press("Apply");
    expectOneMessage(user, "Presure");
    EXPECT_EQ(user.read("Expression"), "2 * Presure");

    user.send("USER SCALAR VARIABLE:Gone\nExpression = Pressure\nEND\n");
    user.menu("Insert", "Location", "Isosurface").name("Level").choose("Variable", "Gone");
    // The variable disappears between being chosen and being applied. Both the surface and its
    // legend depend on it, yet the name may turn up just once in the message.
    user.send("> delete Gone\n").press("Apply");
    EXPECT_EQ(user.box().count("'Gone'"), 1); // its legend does not say it again
    expectOneMessage(user, "Gone");
    EXPECT_EQ(user.read("Variable"), "Gone (missing)");
}

// Opening another object, closing the case or inserting something new while changes are unapplied
// leads to a question. Cancel stays where the user was, Apply stores the changes and goes on, and
// Discard goes on without them.
TEST(Editors, AskBeforeTypingIsLost) {
    User user("duct");
    user.send("PLANE:Cut\nOption = YZ Plane\nX = 1 [m]\nEND\nLINE:Rake\nEND\n");
    edit(edit(user, "/PLANE:Cut").type("X", "0.5"), "/LINE:Rake");
    ASSERT_TRUE(user.box().contains("'Cut' have not been applied")) << user.box().toStdString();
    user.press("Cancel");
    EXPECT_EQ(user.read("X"), "0.5");
    edit(user, "/LINE:Rake").press("Apply");
    EXPECT_NEAR(user.evaluate("areaAve(X)@Cut"), 0.5, 1e-5);
    EXPECT_EQ(user.visible<ZAQObjectEditor>().at(0)->getPath(), "/LINE:Rake");

    // Here Apply is chosen in the question but fails for the empty field, so the editor has to
    // stay open, with the field still empty.
    edit(edit(user, "/PLANE:Cut").type("X", ""), "/LINE:Rake").press("Apply");
    expectOneMessage(user, "'X' needs a value");
    EXPECT_EQ(user.read("X"), "");
    // The question about the editor comes before the one about the case. Cancelling the second
    // keeps the case open for the charts below.
    user.menu("File", "Close").press("Discard");
    EXPECT_TRUE(user.box().startsWith("Close case"));
    user.press("Cancel");

    user.menu("Insert", "Chart").name("Rise").choose("Type", "Histogram").menu("Insert", "Chart").name("Fall");
    EXPECT_TRUE(user.box().contains("'Rise'"));
    user.press("Discard").choose("Type", "Histogram").menu("Insert", "Comment").name("Note");
    EXPECT_TRUE(user.box().contains("'Fall'"));
    EXPECT_EQ(user.press("Cancel").read("Type"), "Histogram");
}

// Proposed numbers are derived from the data: an isosurface starts in the middle of its variable's
// range, at (100 + 120) / 2 = 110, and limits given by the user start at 100 and 120.
TEST(Editors, TellWhatNumbersAreAllowedAndStartWithinTheRange) {
    User user("duct");
    user.menu("Insert", "Location", "Surface of Revolution").name("Drum").type("# of Samples", "20000").press("Apply");
    expectOneMessage(user, "between 2 and 1000");
    EXPECT_EQ(user.read("# of Samples"), "20000");
    user.type("# of Samples", "20").press("Apply");

    user.menu("Insert", "Location", "Isosurface").name("Level").press("Apply");
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Level"), 110, 0.01);
    user.tab("Color").choose("Mode", "Variable").choose("Range", "User Specified");
    EXPECT_EQ(user.read("Min") + "," + user.read("Max"), "100,120");
    user.type("Min", "130").press("Apply");
    expectOneMessage(user, "'Min' must not be larger than 'Max'");
    // Now Min is the one changed value, so it has to be compared with the Max that is already
    // stored. In the step before, both limits were new.
    user.type("Min", "105").press("Apply").type("Min", "130").press("Apply"); // alone
    expectOneMessage(user, "'Min' must not be larger than 'Max'");
    // Going to another kind of range and back must bring up the user's own limit again, not the
    // proposed 100.
    user.type("Min", "105").press("Apply").choose("Range", "Global").choose("Range", "User Specified");
    EXPECT_EQ(user.read("Min"), "105");
    user.press("Reset");

    user.tab("Geometry").type("Value", "115").press("Apply").press("Default");
    EXPECT_EQ(user.read("Value"), "110");
    // A constant variable has a range of no width, whose middle is the constant itself.
    // Multiplying the pressure by 0 keeps it a field with values everywhere.
    user.send("USER SCALAR VARIABLE:Flat\nExpression = 0*Pressure + 7.25 [Pa]\nEND\n").press("Reset");
    user.menu("Insert", "Location", "Isosurface").name("Even").choose("Variable", "Flat");
    EXPECT_EQ(user.read("Value"), "7.25");
    edit(user, "/ISOSURFACE:Level").press("Discard");

    // The engine objects to a pressure given as a position, but the plane is there nevertheless
    // and must be open to repair. Its other values have to be shown as usual.
    user.perform([] {
        engine().sendZAQ(
            "PLANE:Odd\nOption = YZ Plane\nX = 5 [Pa]\nBound Radius = 0.7 [m]\nPlane Bound = Circular\nEND\n");
    });
    expectOneMessage(user, "Pa");
    EXPECT_EQ(edit(user, "/PLANE:Odd").read("Radius"), "0.7"); // a value in wrong units hides no other
    EXPECT_EQ(user.read("X"), "5");
}

// A limit of 105 Pa makes no sense as a length. When the variable changes from Pressure to X, the
// applied limits give way to the range of X, which is 0 to 2 m.
TEST(Editors, TakeNoNumberOverToAnotherQuantity) {
    User user("duct");
    user.send("PLANE:Cut\nOption = YZ Plane\nX = 1 [m]\nEND\n");
    edit(user, "/PLANE:Cut").tab("Color").choose("Mode", "Variable").choose("Variable", "Pressure");
    user.choose("Range", "User Specified").type("Min", "105").press("Apply").choose("Variable", "X").press("Apply");
    EXPECT_EQ(user.value("/PLANE:Cut", "Min") + ", " + user.value("/PLANE:Cut", "Max"), "0 [m], 2 [m]");
    // X and Y are both lengths, so a limit that was just typed for one still fits the other and
    // stays.
    EXPECT_EQ(user.type("Max", "0.5").choose("Variable", "Y").read("Max"), "0.5");
    user.press("Reset");

    // The value was proposed for the pressure and not typed, so X gets a proposal of its own: the
    // middle between 0 and 2 m, which is 1.
    user.menu("Insert", "Location", "Isosurface").name("Level").press("Apply").choose("Variable", "X").press("Apply");
    EXPECT_NEAR(user.evaluate("areaAve(X)@Level"), 1, 1e-3);
}

// Apply should send the edited parameters and no others. A value written from elsewhere in the
// meantime would otherwise be overwritten with what the form showed when it was opened.
TEST(Editors, ChangeOnlyWhatTheUserChanged) {
    User user("duct");
    const QString cut = "/PLANE:Cut";
    user.send("PLANE:Cut\nX = 123.456789 [mm]\nBound Radius = 2 [in]\nEND\n");
    edit(user, cut).choose("Type", "Circular");
    user.send("PLANE:Cut\nTransparency = 0.5\nEND\n"); // from elsewhere, meanwhile
    EXPECT_EQ(user.read("Type"), "Circular");
    user.press("Apply");
    const ParamMap stored = engine().getObjectParamsByPath(cut, EngineInterface::storedUnits);
    // The form shows X in metres, but the stored text keeps its millimetres and all its digits
    // because nobody touched it.
    EXPECT_EQ(stored.value("X"), "123.456789 [mm]");
    EXPECT_EQ(stored.value("Transparency"), "0.5");
    EXPECT_EQ(stored.value("Plane Bound"), "Circular");

    user.type("Radius", "7").press("Reset");
    // Reset returns to the stored 2 inches, which are 2 * 0.0254 = 0.0508 m.
    EXPECT_EQ(user.read("Radius"), "0.0508");
    user.press("Default").press("Apply");
    EXPECT_EQ(user.value(cut, "Transparency"), "0");
    user.send("> delete Cut\n");
    EXPECT_TRUE(user.visible<ZAQObjectEditor>().isEmpty());
}

// A method that needs a location gets one proposed, here the plane. A point that searches
// everywhere has an empty location on purpose, and choosing another variable must not fill it in.
TEST(Editors, GiveALocationToANewMethodAndKeepItByDefault) {
    User user("duct");
    user.send("PLANE:Cut\nX = 1 [m]\nEND\nVOLUME:Cells\nEND\nPOINT:Top\nOption = Variable Maximum\nEND\n");
    edit(user, "/VOLUME:Cells").choose("Method", "From Surface").press("Apply");
    EXPECT_EQ(user.value("/VOLUME:Cells", "Location List"), "Cut");
    edit(user, "/POINT:Top").choose("Variable", "X").press("Apply");
    EXPECT_EQ(user.value("/POINT:Top", "Location"), ""); // anywhere, as before
    // The nearest node is reported for a point given by coordinates and not for one that is found
    // by a minimum or maximum.
    EXPECT_TRUE(user.choose("Method", "XYZ").press("Apply").sees("Nearest Node"));
    EXPECT_FALSE(user.choose("Method", "Variable Minimum").press("Apply").sees("Nearest Node"));

    user.menu("Insert", "Contour").name("Bands").choose("Locations", "Walls").press("Apply");
    // Default puts back the settings but leaves the location that the user has chosen, since
    // without it the contour would move somewhere else.
    user.press("Default").press("Apply");
    EXPECT_EQ(user.value("/CONTOUR:Bands", "Location List"), "Walls");
}

TEST(Editors, DrawContoursAtListedValuesWithTheirLegend) {
    User user("duct");
    user.menu("Insert", "Contour").name("Bands").choose("Locations", "Walls").choose("Range", "Value List");
    user.type("Value List", "105, 115").press("Apply");
    ASSERT_EQ(user.box(), "");
    const QImage withLegend = user.picture();
    // Hiding the legend has to change the picture, which proves that it had been drawn for the
    // listed values.
    user.tick("Default Legend View 1", false);
    EXPECT_GT(difference(withLegend, user.picture()), 0.001);
}

// With three instances the volume has to be three times that of the single domain, which shows
// that the data is copied and not just the picture.
TEST(Editors, ExpandTheDataOfBladeRows) {
    User user("annulus-blade-row");
    const QString domain = engine().getObjectPathsByType("DOMAIN").at(0),
                  volume = "volume()@" + QStringUtils::getNameFromPath(domain);
    const double single = user.evaluate(volume);
    edit(user, domain).tab("Data Instancing").type("Number of Data Instances", "3").press("Apply");
    EXPECT_NEAR(user.evaluate(volume), 3 * single, 1e-3 * single);
}

TEST(Editors, FollowThePreferredUnits) {
    User user("duct");
    user.send("UNIT SYSTEM:\nPreferred Units System = Custom\nCustom Units Setting = Length,mm\nEND\n");
    user.menu("Insert", "Location", "Plane").name("Cut");
    // The slider runs over the length of the duct in 1000 steps, so 250 stands for a quarter of
    // 2000 mm, which is 500 mm. The pressure there is 100 + 10 * 0.5 = 105 Pa.
    user.perform([&] { row(user, "X").findChild<QSlider*>()->setValue(250); });
    EXPECT_EQ(user.read("X"), "500");
    user.press("Apply");
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Cut"), 105, 1e-3);

    user.menu("Insert", "Location", "Isosurface")
        .name("Level")
        .type("Value", "107")
        .choose("Variable", "X")
        .press("Apply");
    // The typed 107 is taken as 107 mm once the variable is X. At 0.107 m the pressure is 100 +
    // 1.07 = 101.07 Pa.
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Level"), 101.07,
                1e-3); // the number stays, in the units of the variable
}

// A formula without units counts in those beside its field, as a plain number does.
TEST(Editors, TakeFormulasInTheUnitsBesideThem) {
    User user("duct");
    user.send(
        "UNIT SYSTEM:\nPreferred Units System = Custom\nCustom Units Setting = Length,mm\nEND\n"
        "PLANE:Cut\nOption = YZ Plane\nX = 1 [m]\nEND\nLIBRARY:\nWYL:\nEXPRESSIONS:\nHalf = 0.5\nEND\nEND\nEND\n");
    // The first two formulas yield bare numbers, 1200 and 500, and are read as millimetres. The
    // other two carry units of their own: 0.2 m and 10 cm make 300 mm, and 2 * 0.5 * 1 m makes
    // 1000 mm.
    for (const auto& [typed, millimetres] : std::map<QString, double>{
             {"500*2 + 200", 1200}, {"Half * 1000", 500}, {"0.2 [m] + 10 [cm]", 300}, {"2 * Half * 1 [m]", 1000}}) {
        edit(user, "/PLANE:Cut").type("X", typed).press("Apply");
        ASSERT_EQ(user.box(), "");
        EXPECT_NEAR(user.evaluate("ave(X)@Cut"), millimetres, 1e-3) << typed.toStdString();
        // The formula itself stays in the field and is not replaced by its result, so it can be
        // edited again.
        EXPECT_EQ(user.read("X"), typed);
    }
}

// Typed numbers that are not yet applied have to keep their meaning when the units change, so the
// digits change instead: 105.4 Pa becomes 0.1054 kPa. The cases cover a single number, a point and
// a list.
TEST(Editors, KeepWhatIsTypedWhenTheUnitsChange) {
    User user("duct");
    user.send("ISOSURFACE:Level\n  Variable = Pressure\n  Value = 103 [Pa]\nEND\n"
              "PLANE:Cut\n  Option = Point and Normal\n  Point = 1 [m], 0.5 [m], 0.5 [m]\nEND\n"
              "CONTOUR:Bands\n  Location List = Walls\n  Colour Variable = Pressure\n  Contour Range = Value List\n"
              "  Value List = 101 [Pa], 105 [Pa]\nEND\n");
    struct {
        const char *path, *row, *typed, *shown, *parameter, *applied;
    } const cases[] = {
        {"/ISOSURFACE:Level", "Value", "105.4", "0.1054", "Value", "0.1054 [kPa]"},
        {"/PLANE:Cut", "Point", "1.25", "1250", "Point", "1250 [mm], 500 [mm], 500 [mm]"},
        {"/CONTOUR:Bands", "Value List", "102, 106", "0.102, 0.106", "Value List", "0.102 [kPa], 0.106 [kPa]"},
    };
    for (const auto& each : cases) {
        // Puts the units back, since the case before has left millimetres and kilopascals behind.
        user.send("UNIT SYSTEM:\n  Preferred Units System = SI\nEND\n");
        edit(user, each.path).type(each.row, each.typed);
        user.send("UNIT SYSTEM:\n  Preferred Units System = Custom\n"
                  "  Custom Units Setting = Length,mm,Pressure,kPa\nEND\n");
        EXPECT_EQ(user.read(each.row), each.shown) << each.path;
        EXPECT_EQ(user.press("Apply").value(each.path, each.parameter), each.applied) << each.path;
    }
}

// The extent of the geometry has to be taken in the units of its mesh. The expected place is
// worked out from the domains themselves: 300 of 1000 slider steps lie at 0.7 * low + 0.3 * high,
// and the tolerance grows with the size.
TEST(Editors, KnowTheSizeOfAMeshInMillimetres) {
    User user("exchanger");
    double low = 1e9, high = -1e9;
    for (const QString& name : engine().getObjectsByType("DOMAIN")) {
        low = std::min(low, user.evaluate("minVal(X)@" + name));
        high = std::max(high, user.evaluate("maxVal(X)@" + name));
    }
    user.menu("Insert", "Location", "Plane").name("Cut");
    user.perform([&] { row(user, "X").findChild<QSlider*>()->setValue(300); }).press("Apply");
    EXPECT_NEAR(user.evaluate("areaAve(X)@Cut"), 0.7 * low + 0.3 * high, 1e-3 * (high - low));

    const QString domain = engine().getObjectPathsByType("DOMAIN").at(0);
    user.menu("Insert", "Location", "Point").name("Last").choose("Domains", QStringUtils::getNameFromPath(domain));
    user.choose("Method", "Node Number");
    // The slider for node numbers must end at the last node of the chosen domain, not of some
    // other one.
    EXPECT_EQ(row(user, "Node Number").findChild<QSlider*>()->maximum(),
              engine().getObjectInternalParamsByPath(domain).value("Number of Nodes").toInt());
}

// With two cases loaded a name like Inlet is ambiguous. The list offers it for both cases together
// and then once for each, and the choice is stored as a full path so that it stays unique.
TEST(Editors, OfferLocationsAsTheyAreAndKeepThoseThatAreMissing) {
    User user("duct");
    user.send("> load filename=" + user.makeResults("duct", "other.res") + ", multifile=append\n");
    user.menu("Insert", "Contour").name("Bands");
    EXPECT_EQ(offered(user, "Location List").filter("Inlet").mid(0, 3),
              (QStringList{"Inlet", "Inlet (duct)", "Inlet (other)"}));
    user.choose("Locations", "Inlet (other)").press("Apply");
    const QString chosen = "/DATA READER/CASE:Case other/BOUNDARY:Inlet";
    EXPECT_EQ(user.value("/CONTOUR:Bands", "Location List"), chosen);

    // The plane is made while the editor is open, and the list has to take it in without being
    // reopened.
    user.send("PLANE:Later\nEND\n");
    EXPECT_TRUE(offered(user, "Location List").contains("Later"));
    const QString ofFirstCase = offered(user, "Domain List").filter("(duct)").value(0);
    user.choose("Domains", ofFirstCase);
    EXPECT_FALSE(offered(user, "Location List").contains("Inlet (other)"));
    // The chosen inlet is not in the domain of the first case and is no longer offered. It is
    // marked as missing instead of being replaced, and the value of the row keeps its path.
    EXPECT_EQ(user.read("Locations"), "Inlet (other) (missing)");
    EXPECT_EQ(row(user, "Location List").getValue(), chosen);
    user.press("Reset");

    // Holding Ctrl adds the plane to what is selected already, so the value becomes a list
    // separated by a comma.
    user.perform([&] { static_cast<LocatorParamWgt&>(row(user, "Location List")).selectMultiple(); });
    user.select("Later", Qt::ControlModifier).press("OK");
    EXPECT_EQ(row(user, "Location List").getValue(), chosen + ",Later");

    edit(user, chosen).press("Discard").send("> delete Bands\n> unload case=Case other\n");
    ASSERT_FALSE(user.visible<ZAQObjectEditor>().isEmpty());
    // The boundary that is being edited goes away with its case. The editor turns to the boundary
    // of the same name in the case that remains.
    EXPECT_EQ(user.visible<ZAQObjectEditor>().at(0)->getPath(), "/DATA READER/CASE:Case duct/BOUNDARY:Inlet");
}

TEST(Editors, LightUpTheLastLocationPointedAtAndPickAPoint) {
    User user("duct");
    // Follows which outlines are lit at the moment. The watcher is declared after the set, so it
    // is destroyed first and no signal can reach the set once that is gone.
    QStringSet lit;
    QObject watcher;
    QObject::connect(HighlightManager::instance(), &HighlightManager::outlinesChanged, &watcher,
                     [&](const QStringSet& now) { lit = now; });
    user.menu("Insert", "Contour").name("Bands").choose("Locations", "Inlet");
    const QImage before = user.send("> print plain.png\n").picture();
    QComboBox* list = static_cast<ComboParamWgt&>(row(user, "Location List")).getCombo();
    // Points at two entries right after each other. In the end just the walls may be lit; an
    // outline of the outlet that arrives late would make it two.
    user.perform([list] {
        list->showPopup();
        for (const char* name : {"Outlet", "Walls"})
            Q_EMIT list->highlighted(list->findText(name));
    });
    user.waitUntil([&] { return lit.size() == 1 && lit.begin()->endsWith("BOUNDARY:Walls"); }, "the outline of Walls");
    user.perform([list] { list->hidePopup(); }).choose("Locations", "Walls");
    // With the list closed, moving the mouse onto the box is enough to show the chosen location in
    // the view.
    user.perform([list] { QApplication::postEvent(list, new QEnterEvent({}, {}, {})); });
    user.waitUntil([&] { return difference(before, user.picture()) > 0.001; }, "the outline in the view");
    user.send("> print lit.png\n");
    // The outline helps with pointing and is no part of the scene, so printed pictures with and
    // without it must be identical.
    EXPECT_EQ(difference(QImage(user.file("plain.png")), QImage(user.file("lit.png"))), 0) << "pictures leave it out";
    user.press("Apply");

    user.menu("Insert", "Location", "Point").name("Probe");
    row(user, "Point").setPickedValueInBaseUnits({565123.5f, 5932153, 1.75f});
    // Map coordinates need seven digits. With the usual six they would read 565124 and
    // 5.93215e+06.
    EXPECT_EQ(user.read("Point", 0) + ' ' + user.read("Point", 1), "565123.5 5932153") << "a place on a map";
    user.press("Pick a point in the view").clickInView({0.5, 0.5}).press("Apply");
    const double x = user.evaluate("probe(X)@Probe");
    // A click in the middle of the view has to land on the duct, well inside its length from 0 to
    // 2 m.
    EXPECT_TRUE(x > 0.1 && x < 1.9) << x;
}

TEST(Editors, TheOutlineOfABoundaryFollowsItsMesh) {
    User user("pump");
    // Measures the outline of the piston in the viewer as the largest Z of its bounds. Asking for
    // the case name as well keeps the piston of the second case out of it.
    const auto height = [] {
        Box box;
        for (const auto& [id, object] : ViewerWindow::instance()->getViewer().objects())
            if (object->name().starts_with('\t') &&
                object->name().find("Case pump/BOUNDARY:Piston") != std::string::npos)
                box = object->geometry()->bounds;
        return box.max.z;
    };
    user.send("> load timestep=0\n> highlight regionlist=Piston\n");
    user.waitUntil([&] { return std::abs(height() - 1) < 1e-4; }, "the outline");
    // Two steps are loaded directly after each other, so an outline that is left over from step 5
    // would have the wrong height.
    user.send("> load timestep=5\n> load timestep=2\n"); // 0.2 s: 1 + 0.2 sin(0.4 pi)
    user.waitUntil([&] { return std::abs(height() - 1.1902f) < 1e-3; }, "the outline where the piston is now");
    user.send("> load filename=" + user.makeResults("pump", "other.res") +
              ", multifile=append\nDATA READER:\n  Timestep Sync Mode = By Index\nEND\n> load timestep=0\n");
    // Loading a step now moves two cases at once, and the outline has to be back at the height of
    // 1 that belongs to step 0.
    user.waitUntil([&] { return std::abs(height() - 1) < 1e-4; }, "the outline, while two cases keep step");
}

// One click in the middle of the view is turned into an axial and a radial position for different
// axes. The plane at Z = 0.25 m gives the click something to hit, and the point made first tells
// which x and y it hits.
TEST(Editors, PickAxialAndRadialPositionsAboutTheAxisOfTheirObject) {
    User user("annulus");
    user.send(">turbo init\nPLANE: Cut\nOption = XY Plane\nZ = 0.25 [m]\nEND\n>show /PLANE:Cut\n>hide Wireframe\n");
    user.press("Fit View");
    const auto pick = [&user](const QString& label) {
        user.press("Pick a point in the view").clickInView({0.5, 0.5});
        return std::pair(user.read(label, 0).toDouble(), user.read(label, 1).toDouble());
    };
    user.menu("Insert", "Location", "Point").name("Spot");
    const auto [x, y] = pick("Point");
    ASSERT_NEAR(user.read("Point", 2).toDouble(), 0.25, 0.01);
    const auto expectPick = [&pick](double axial, double radial) {
        const auto [a, r] = pick("Point 1 (a,r)");
        EXPECT_NEAR(a, axial, 0.01);
        EXPECT_NEAR(r, radial, 0.01);
    };
    user.menu("Insert", "Location", "Surface of Revolution").name("Drum").press("Discard").choose("Axis", "X");
    // About the X axis the axial position is x, and the radius is taken from y and z = 0.25.
    expectPick(x, std::hypot(y, 0.25));
    user.menu("Insert", "Location", "Turbo Surface").name("Funnel").press("Discard").choose("Method", "Cone");
    user.choose("Coord. System", "Cylindrical");
    // The turbo surface measures about the axis of the machine, here Z. The same click is
    // therefore at 0.25 along it, with the radius taken from x and y.
    expectPick(0.25, std::hypot(x, y));
}

TEST(Editors, SampleLinesAtTheirVerticesAndPreviewSeeds) {
    User user("duct");
    user.send("LINE:Rake\nPoint 1 = 0.1 [m], 0.2 [m], 0.5 [m]\nPoint 2 = 0.1 [m], 0.8 [m], 0.5 [m]\nEND\n");
    user.menu("Insert", "Streamline").name("Flow").choose("Start From", "Inlet").choose("Sampling", "Rectangular Grid");
    user.choose("Start From", "Rake");
    // A line can be sampled at its vertices alone, so the grid disappears from the choices. It
    // must come back with the inlet, as the user had chosen it there.
    EXPECT_EQ(offered(user, "Locator Sampling Method"), QStringList{"Vertex"});
    user.choose("Start From", "Inlet");
    EXPECT_EQ(user.read("Sampling"), "Rectangular Grid");

    EXPECT_FALSE(showsSeeds(user));
    user.press("Preview Seed Points");
    user.waitUntil([&] { return showsSeeds(user); }, "the seeds");
    // Seeds that were previewed for the inlet say nothing about the line, so another start
    // location has to remove the preview together with its hidden object.
    user.choose("Start From", "Rake");
    user.waitUntil([&] { return !showsSeeds(user); }, "the seeds to go");
    EXPECT_FALSE(engine().doesObjectExist("/INTERNAL POINT CLOUD:Streamline Seed Preview"))
        << "it would miss the inlet";
    user.press("Apply");
    // The line lies at X = 0.1 m, so each streamline runs 1.9 m to the end of the duct at 2 m, and
    // ten of them make 19.
    EXPECT_NEAR(user.evaluate("length()@Flow"), 10 * 1.9, 0.1);
}

// The marker <aa> stands where the annotation will go. Choosing a type writes it into an empty
// text and appends it to one that lacks it.
TEST(Editors, WriteTextsWithAnyCharacterAndTheirAnnotations) {
    User user("duct");
    const QString item = "/TEXT:Note/TEXT ITEM:Text Item ";
    user.menu("Insert", "Text").name("Note").check("Embed Auto Annotation").choose("Type", "Timestep");
    EXPECT_EQ(user.read("Text String"), "Timestep = <aa>");
    // The hash and the backslash could mean something in a command, so the text is applied and
    // read back with Reset to see that both survive.
    user.type("Text String", "Run #3 \\").choose("Type", "Filename").press("More").press("Apply").press("Reset");
    EXPECT_EQ(user.read("Text String"), "Run #3 \\ <aa>");
    EXPECT_EQ(user.read("Format"), "Entire Path"); // without a format there would be no name
    EXPECT_EQ(user.value(item + "2", "Text Item Active"), "On");
    user.press("Fewer").press("Apply");
    // An item that is taken away is switched off and stays with the text object, so its value can
    // still be read here.
    EXPECT_EQ(user.value(item + "2", "Text Item Active"), "Off");
}

// The editor goes from Density, which is replaced, to Pressure, which is not. The ticked box must
// not carry over, or changing the units of Pressure would write it to the file as well.
TEST(Editors, ReplaceOnlyTheVariableThatWasMeantAndRestoreIt) {
    User user("duct");
    const QString replace = "Replace with expression (write to results)";
    edit(user, "/SCALAR VARIABLE:Density").check(replace).type("Expression", "3 [kg m^-3]").press("Apply");
    EXPECT_NEAR(user.evaluate("areaAve(Density)@Inlet"), 3, 1e-5);
    edit(user, "/SCALAR VARIABLE:Pressure").choose("Units", "kPa").press("Apply");
    // The maximum of 120 Pa has to follow the new units at once, as 0.12 kPa.
    EXPECT_EQ(user.read("Max"), "0.12 [kPa]");
    edit(user, "/SCALAR VARIABLE:Density").check(replace, false).press("Apply");
    // Clearing the box has to bring back the density of 1 that the results had before it was
    // replaced by 3.
    EXPECT_NEAR(user.evaluate("areaAve(Density)@Inlet"), 1, 1e-5);
}

TEST(Editors, KeepAColourMapForTheNextStart) {
    User user("duct");
    user.menu("Insert", "Color Map").name("Wärme");
    auto* panel = user.visible<ColourMapPanel>().at(0);
    const int points = panel->colourMap().getNumColours();
    user.perform([panel] { QTest::mouseClick(panel, Qt::LeftButton, {}, panel->markerAt(0.6f) - QPoint(10, 0)); });
    EXPECT_NEAR(user.read("Position (%)").toDouble(), 60, 1);
    user.type("Transparency (%)", "25");
    const QString gradient = panel->getValue();
    // Trying another style and coming back must not lose the points and transparencies that were
    // set by hand.
    user.press("Zebra").press("Gradient");
    EXPECT_EQ(panel->getValue(), gradient);
    user.check("Set as default").press("Apply").restart();

    EXPECT_EQ(engine().getDefaultColourMapName(), "Wärme");
    const auto kept = yol::ColourMap::fromString(user.value("/COLOUR MAP:Wärme", "Colour Map Colours").toStdString());
    // The click has added one point to those the map started with. Its transparency of 25 % is
    // kept as an opacity of 1 - 0.25 = 0.75.
    EXPECT_EQ(kept.getNumColours(), points + 1);
    EXPECT_NEAR(kept.getColourAt(0.6f).opacity, 0.75, 0.02);
}

// Follows a map through three starts: it is made and kept for other cases, then used with other
// results, then deleted. After that it must not return from the saved settings.
TEST(Editors, ForgetAColourMapThatWasDeletedFromItsSelector) {
    User user("duct");
    const QString map = "/COLOUR MAP:Heat", selector = "Insert, edit, duplicate or delete a color map";
    user.menu("Insert", "Contour").name("Bands").press(selector).menu("Duplicate").name("Heat");
    // Ticking the box is a change like any other, so Escape asks before throwing it away.
    EXPECT_TRUE(user.check("Make available for other cases").key(Qt::Key_Escape).box().startsWith("Changes Not"));
    user.press("Apply").press("Apply");
    EXPECT_TRUE(user.value("/CONTOUR:Bands", "Colour Map").endsWith("Heat"));

    user.restart({"-f", user.makeResults("duct", "other.res")});
    user.menu("Insert", "Contour").name("Bands").choose("Color Map", "Heat").press("Apply");
    user.press(selector).menu("Delete").press("Delete").press("Apply").restart();
    EXPECT_FALSE(engine().doesObjectExist(map));
}

TEST(Editors, RereadImportedTracksAndKeepTheirLimit) {
    User user("swirl");
    const QString tracks = "/PARTICLE TRACK:DRELIN PT for Water Liquid";
    // The comma in the file name also separates the parameters of a command, so both the import
    // and the reread have to protect it.
    ASSERT_TRUE(QFile::rename(user.file("swirl.xml"), user.file("a,b.xml")));
    user.send(yol::QStringActionBuilder("import")
                  .addParam("filename", user.file("a,b.xml"))
                  .addParam("type", "DRELIN PT")
                  .getZAQ());
    edit(user, tracks).choose("Limits Option", "User Specified").choose("Limit Type", "Diameter").press("Apply");
    user.press("Reread");
    EXPECT_EQ(user.box().toStdString(), "");
    EXPECT_EQ(user.read("Limit Type"), "Diameter");
    // Reading the file again replaces the tracks, but the limit that the user has set must be the
    // same in the form and in the engine.
    EXPECT_EQ(user.value(tracks, "Track Limit Type"), "Diameter");
}

// A filter for diameters below 1 m lets all particles pass, so as many tracks have to be shown as
// before. Applying the form without an edit must not narrow it.
TEST(Editors, ADiameterBeyondAllParticlesHidesNoTrack) {
    User user("swirl");
    const QString tracks = engine().getObjectPathsByType("RES PARTICLE TRACK").at(0);
    const QString all = user.value(tracks, "Number of Displayed Tracks");
    user.send("RES PARTICLE TRACK:" + QStringUtils::getNameFromPath(tracks) +
              "\nActivate Filter = On\nFilter On Diameter = On\nParticle Diameter Condition = lt\n"
              "Particle Diameter = 1 [m]\nEND\n");
    edit(user, tracks).press("Apply").tab("Info");
    EXPECT_EQ(user.read("Total Shown"), all);
}

// With two cases loaded the search has to begin in all domains and not in those of one case. The
// highest pressure of the duct, 120 Pa, must be found.
TEST(Editors, TheHottestPointIsSearchedEverywhere) {
    User user("duct");
    user.send("> load filename=" + user.makeResults("duct", "all.res") + ", multifile=append\n");
    user.menu("Insert", "Location", "Point").name("Peak").choose("Method", "Variable Maximum").press("Apply");
    EXPECT_EQ(user.read("Location"), "All Domains");
    EXPECT_NEAR(user.evaluate("maxVal(Pressure)@Peak"), 120, 1e-3);
}

// Choosing the other case as the first one would leave it compared with itself, so the second has
// to move to the duct.
TEST(Editors, CompareTwoDifferentCases) {
    User user("duct");
    user.send("> load filename=" + user.makeResults("duct", "other.res") + ", multifile=append\n");
    const QString comparison = "/DATA READER/CASE COMPARISON";
    edit(user, comparison).check("Case Comparison Active").choose("Case 1", "other").press("Apply");
    EXPECT_EQ(user.value(comparison, "Case Name 1"), "Case other");
    EXPECT_EQ(user.value(comparison, "Case Name 2"), "Case duct");

    user.send("> load filename=" + user.makeResults("duct", "third.res") + ", multifile=append\n");
    // The unloaded case is part of the comparison, which has to change by itself. That is no edit
    // by the user, so opening another object must not ask about unapplied changes.
    user.send("> unload case=Case other\n");
    EXPECT_EQ(user.doubleClick("Wireframe").box().toStdString(), "") << "nobody has changed anything";
}

// There is a single case here, so taking it for the second one as well would need a copy. When the
// user declines with Escape, the second stays empty and the first is left as it was.
TEST(Editors, DontCompareACaseWithItselfAfterCancel) {
    User user("pump");
    edit(user, "/DATA READER/CASE COMPARISON").check("Case Comparison Active").choose("Case 2", "pump at 1s");
    EXPECT_TRUE(user.box().startsWith("Copy Case"));
    EXPECT_EQ(user.key(Qt::Key_Escape).read("Case 2"), "");
    EXPECT_EQ(user.read("Case 1"), "pump at 1s");
}

// Half of 20 K is 10 K, and no temperature of -263 C.
TEST(Editors, ADifferenceOfTemperaturesIsShownAsOne) {
    User user("heated-plate");
    user.send("UNIT SYSTEM:\n  Preferred Units System = Custom\n  Custom Units Setting = Temperature,C\nEND\n"
              "USER SCALAR VARIABLE:Above\n  Expression = Temperature - minVal(Temperature)@Channel\nEND\n");
    user.menu("Insert", "Location", "Isosurface").name("Level").choose("Variable", "Above").press("Apply");
    EXPECT_NEAR(user.read("Value").toDouble(), 10, 0.1);
    // The value is stored in kelvins although the form works in Celsius, which keeps the offset of
    // 273.15 out of it.
    EXPECT_EQ(user.value("/ISOSURFACE:Level", "Value").section('[', 1), "K]");
    user.type("Value", "15").press("Apply");
    EXPECT_EQ(user.read("Value"), "15");
    user.tab("Color").choose("Range", "User Specified").press("Apply");
    // The differences run from 0 to 20, so the upper limit must read 20 and not be shifted by the
    // offset either.
    EXPECT_NEAR(user.read("Max").toDouble(), 20, 0.1);
}
