// What holds for every editor.

#include "Orvo/journey/User.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/editors/Editors.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <QSlider>

namespace {

// Each sample makes two objects, one from plain alone and one from plain followed by unusual. A
// parameter may therefore stand in both, as Location List does for the point cloud, with the
// unusual value coming second.
struct Sample {
    QString type;
    QString plain;   // what it needs in any case
    QString unusual; // and what the other object of the type has too; ";" ends a line
};

// Appended to many samples, so what precedes it has to end its last line with a semicolon. Middle
// and Fast are expressions that the test defines before it sends the first sample. The long
// decimals and mixed units are there to show whether Apply rounds or converts a value that nobody
// touched.
const QString looks =
    "Colour Mode = Variable; Colour Variable = Velocity; Range = User Specified; Min = 1.23456789 [mm s^-1];"
    "Max = Fast; OBJECT VIEW TRANSFORM:; Apply Rotation = true; Rotation Angle = 0.123456789 [radian];"
    "Apply Translation = On; Translation Vector = 1 [mm], 2 [in], Middle; END;";

// The order matters: the polyline and the clip plane refer to Plain PLANE and the legend to Plain
// CONTOUR, so those objects have to be made earlier in the list.
const Sample samples[] = {
    {"PLANE", "X = 1 [m]",
     "Option = Point and Normal; Point = 1000.00001 [mm], Middle, 0.123456789 [m]; Normal = 1, 0.1, 0;"
     "Plane Bound = Rectangular; Plane Type = Sample; Direction 1 Points = 12; Apply Texture = On;" +
         looks},
    {"LINE", "", "Point 2 = 1.99999999 [m], 500 [mm], Middle; " + looks},
    {"POINT", "", "Option = Variable Maximum; Location = Walls; Variable = Velocity; Point Symbol = Ball;" + looks},
    {"POINT CLOUD", "Location List = Inlet",
     "Location List = Inlet, Outlet; Locator Sampling Method = Random;" + looks},
    {"VOLUME", "",
     "Option = Isovolume; Isovolume Intersection Mode = Between Values; Value 1 = 0.101234567 [kPa];"
     "Value 2 = 110 [Pa]; Element Type List = Hex, Tet;" +
         looks},
    {"ISOSURFACE", "Value = 107 [Pa]", "Variable = X; Value = 2 * Middle;" + looks},
    {"ISO CLIP", "Location List = Walls; ISO CLIP LIMITER: A; END",
     "Location List = Walls, Outlet; ISO CLIP LIMITER: Größe; Variable = X; Value = 300 [mm]; END;" + looks},
    {"SURFACE OF REVOLUTION", "",
     "Option = Cone; Meridional Point 1 = 0 [mm], 100.000001 [mm]; Use Angle Range = On;" + looks},
    {"SURFACE GROUP", "Location List = Inlet", "Location List = Outlet, Walls;" + looks},
    {"USER SURFACE", "Option = Transformed Surface; Surface Name = Inlet",
     "Apply Rotation = On; Rotation Angle = 12.3456789 [degree]; Apply Scale = On;" + looks},
    {"POLYLINE", "Option = Boundary Intersection; Boundary List = Walls; Location = Plain PLANE", looks},
    {"CONTOUR", "Location List = Walls",
     "Contour Range = Value List; Value List = 0.101 [kPa], 110.123456 [Pa]; Show Numbers = On;"},
    {"VECTOR", "Location List = Inlet",
     "Projection Type = Coord Frame; Direction = Z; Locator Sampling Method = Rectangular Grid;" + looks},
    {"STREAMLINE", "Location List = Inlet",
     "Stream Drawing Mode = Ribbon; Draw Symbols = On; Symbol Time Interval = 123.456789 [ms];" + looks},
    {"VOLUME RENDERING", "Volume Resolution = 4",
     "Volume Rendering Range = User Specified; Volume Rendering Max = 0.12 [kPa];" + looks},
    {"TEXT", "TEXT ITEM: Text Item 1; Text Item Active = On; END",
     "Position Mode = Three Coords; Text Position = 1 [mm], 2 [mm], 3 [mm]; TEXT ITEM: Text Item 3; Text Item Active = "
     "On;"
     "Text String = Größe <aa>; Embed Auto Annotation = On; Auto Annotation Expression = Middle; END;"},
    {"LEGEND", "Legend Plot = Plain CONTOUR",
     "Legend Title Mode = User Specified; Legend Title = Δp; Legend Format = %14.9f; Text Height = 0.2;"},
    {"CLIP PLANE", "", "Option = From Slice Plane; Slice Plane = Plain PLANE; Flip Normal = true;"},
    {"COORDINATE FRAME", "", "Origin Point = 1 [mm], 2 [mm], 3.00000001 [mm]; Symbol Size = 12;"},
    {"INSTANCE TRANSFORM", "",
     "Number of Copies = 3; Full Circle = Off; Angle Definition Method = Value; Apply Reflection = On;"},
    {"COLOUR MAP", "", "Colour Map Colours = 0, 0.123456789, 0, 0, 1, 0.333333333, 1, 1, 0, 0.5, 1, 0, 0, 1, 1;"},
    {"USER SCALAR VARIABLE", "Expression = Pressure",
     "Expression = Pressure * 1.23456789; Calculate Global Range = On;"},
    {"USER VECTOR VARIABLE", "Recipe = Gradient; Variable to Gradient = Pressure",
     "Recipe = Frozen Copy; Variable to Copy = Velocity;"},
};

// Throws instead of recording a failure, because without exactly one visible editor for this path
// there is nothing to return a reference to.
ZAQObjectEditor& open(User& user, const QString& path) {
    user.perform([path] { mainWindow().editObject(path); });
    const QList<ZAQObjectEditor*> editors = user.visible<ZAQObjectEditor>();
    if (editors.size() != 1 || editors[0]->getPath() != path)
        throw std::runtime_error("no editor for " + path.toStdString());
    return *editors[0];
}

// From field to field each lies further down or to the right, until the last of them leads to Apply.
void expectTabInReadingOrder(ZAQObjectEditor& editor) {
    auto* page = editor.getTabs()->currentWidget()->findChild<ParamPanel*>(); // which scrolls
    editor.getTabs()->tabBar()->setFocus();
    // Starts out empty at the origin, so the first field passes wherever it lies on the page.
    QRect before;
    std::set<const QWidget*> fields;
    // A widget that is reached a second time ends the walk too; otherwise a closed circle of
    // fields that leaves out Apply would keep it going forever.
    for (const QWidget* field = editor.focusWidget(); field != editor.getApplyButton() && fields.insert(field).second;
         field = editor.focusWidget()) {
        if (page->isAncestorOf(field)) {
            const QRect place(field->mapTo(page, QPoint()), field->size());
            // The top is compared with the middle of the field before, so that neighbours of
            // slightly different height still count as one line. After a field at left 0 and top
            // 10 that is 100 wide and 21 high, the next one must begin at 20 or lower down, or at
            // 99 or further right.
            EXPECT_TRUE(place.top() >= before.center().y() || place.left() >= before.right())
                << field->metaObject()->className() << " at " << place.left() << ", " << place.top();
            before = place;
        }
        QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, {}, "\t");
        QApplication::sendEvent(QApplication::focusWidget(), &tab);
    }
    // Looks for line edits that the walk has missed. One that is hidden, disabled or hands its
    // focus to another widget can't be expected to take part.
    for (const QWidget* field : page->findChildren<QLineEdit*>())
        EXPECT_TRUE(fields.contains(field) || !field->isVisible() || !field->isEnabled() || field->focusProxy())
            << field->parentWidget()->objectName().toStdString();
}

// With LUMORA_PICTURES set to a folder, each tab is saved there to be looked at.
void visitTabs(User& user, ZAQObjectEditor& editor, bool takesPictures) {
    const QString folder = qEnvironmentVariable("LUMORA_PICTURES");
    // Goes from the last tab to the first, so the editor is left on its first tab for the steps
    // that follow.
    for (int tab = editor.getTabs()->count() - 1; tab >= 0; --tab) {
        user.perform([&] { editor.getTabs()->setCurrentIndex(tab); });
        user.perform([&] { expectTabInReadingOrder(editor); });
        const QWidget* page = editor.getTabs()->currentWidget()->findChild<ParamPanel*>();
        EXPECT_LE(page->minimumSizeHint().width(), 370) << "tab " << tab << " is too wide for its panel";
        if (takesPictures && !folder.isEmpty())
            const_cast<QWidget*>(page)->grab().save(QString("%1/%2 %3.png").arg(folder, editor.getType()).arg(tab));
    }
}

// Texts have to agree exactly, except that a value shown in degrees is converted back to the units
// it is held in. An angle held as 0.123456789 [radian] appears as about 7.07 degrees, and its text
// could not match.
bool meanTheSame(const QString& shown, const QString& held) {
    const auto one = NumberText::parse(shown), other = NumberText::parse(held);
    const bool isInDegrees = one && other && one->units == "degree";
    return isInDegrees ? std::abs(*one->in(other->units) - other->value) < 1e-8 : shown == held;
}

// Takes the stored parameters before the editor opens, compares each value in the form with the
// engine's, then applies without any edit and expects the same parameters again. Stored units are
// used for the first and last look, so a value rewritten in other units counts as a change.
void expectShownAndKept(User& user, const QString& path, bool takesPictures) {
    SCOPED_TRACE(path.toStdString());
    const ParamCollection stored = engine().getParameters(path, EngineInterface::storedUnits, true);
    ZAQObjectEditor& editor = open(user, path);
    visitTabs(user, editor, takesPictures);
    for (const auto& [child, shown] : editor.getState()) {
        // The form can hold a child object that the engine doesn't have yet. Its rows are then
        // compared with the parameters that its type starts with.
        const ParamMap held = engine().doesObjectExist(path + child)
                                  ? engine().getObjectParamsByPath(path + child)
                                  : engine().getParamsForObjectType(QStringUtils::getTypeFromPath(child));
        for (const auto& [name, value] : shown)
            EXPECT_TRUE(meanTheSame(value, held.value(name))) << (child + '/' + name + " = " + value).toStdString();
    }
    user.press("Apply");
    EXPECT_TRUE(engine().getParameters(path, EngineInterface::storedUnits, true) == stored);
}

// A row that is neither a combo box nor a group of radio buttons gives an empty list, so the loop
// over its choices does nothing.
Choices choicesOf(const ParamWgt* row) {
    if (const auto* combo = qobject_cast<const ComboParamWgt*>(row))
        return combo->getChoices();
    const auto* radio = qobject_cast<const RadioButtonParamWgt*>(row);
    return radio ? radio->getChoices() : Choices();
}

} // namespace

TEST(AllEditors, ShowWhatTheirObjectHoldsAndLeaveItAsItIs) {
    QLocale::setDefault(QLocale::German); // whose decimal comma must get nowhere
    User user("duct");
    user.send("LIBRARY:\nWYL:\nEXPRESSIONS:\nMiddle = 0.5 [m]\nFast = 3 [m s^-1]\nEND\nEND\nEND\n");
    for (const Sample& sample : samples) {
        // The umlaut takes a name beyond ASCII on its way through the commands, the paths and the
        // editor.
        const QString plain = "Plain " + sample.type, unusual = "Übrige " + sample.type;
        const QString text = sample.type + ':' + plain + ';' + sample.plain + ";END;" + //
                             sample.type + ':' + unusual + ';' + sample.plain + ';' + sample.unusual + ";END;";
        // Semicolons become line ends throughout the text, so no value in a sample can contain
        // one.
        user.send(QString(text).replace(';', '\n'));
        expectShownAndKept(user, '/' + sample.type + ':' + unusual, true);
        expectShownAndKept(user, '/' + sample.type + ':' + plain, false);
    }
    user.send("> show Inlet\n"); // as Apply would
    // These objects come with the results or the session and are not made here; at(0) relies on
    // there being at least one of each type.
    for (const char* type : {"BOUNDARY", "DOMAIN", "CASE", "WIREFRAME", "DEFAULT LEGEND", "DEFAULT INSTANCE TRANSFORM",
                             "SYSTEM COLOUR MAP", "SCALAR VARIABLE", "VECTOR VARIABLE"})
        expectShownAndKept(user, engine().getObjectPathsByType(type).at(0), true);
    // The default locale belongs to the whole process, so it is put back for the tests that run
    // after this one.
    QLocale::setDefault(QLocale::system());
}

// Uses the swirling flow, because a vortex core needs swirl to be found and the duct has none.
TEST(AllEditors, ServeVortexCores) {
    User user("swirl");
    user.send("VORTEX CORE REGION:Core\nMethod Name = Swirling Strength\nFractional Value = 0.123456789\nEND\n");
    expectShownAndKept(user, "/VORTEX CORE REGION:Core", true);
}

// Starts with tracks that the results already contain, then makes new ones. The limit of two
// tracks shows up as the total once the diameter filter is off.
TEST(AllEditors, ServeTracks) {
    User user("swirl");
    expectShownAndKept(user, engine().getObjectPathsByType("RES PARTICLE TRACK").at(0), true);
    user.menu("Insert", "Particle Track").name("Few").type("Max Tracks", "2").check("Filter").check("Diameter");
    user.choose("OR", "<").press("Apply");
    visitTabs(user, *user.visible<ZAQObjectEditor>().at(0), true);
    user.tab("Info");
    EXPECT_EQ(user.read("Total Shown"), "0"); // none is thinner than nothing
    user.tab("Geometry").check("Diameter", false).press("Apply").tab("Info");
    EXPECT_EQ(user.read("Total Shown"), "2");
    user.tab("Geometry").choose("Limits Option", "User Specified");
    EXPECT_TRUE(user.visible<QSlider>().at(0)->isEnabled()); // it knows the times of the tracks
}

TEST(AllEditors, ServeTurboObjectsAndParticleClouds) {
    User user("annulus");
    // Comes first because the turbo surface, the turbo line and Span Normalized depend on the
    // turbo setup.
    user.send("> turbo init\n");
    user.perform([] { mainWindow().newObject("TURBO SURFACE"); }).name("Inner").type("Value", "0.25").press("Apply");
    // Checks the span itself and not just the form: a surface at value 0.25 has to lie a quarter
    // of the way from hub to shroud.
    EXPECT_NEAR(user.evaluate("areaAve(Span Normalized)@Inner"), 0.25, 1e-3);
    user.choose("Method", "Constant Theta")
        .type("Value", "10")
        .choose("Type", "Rectangular")
        .press("Sample")
        .press("Apply");
    // If the value came back in radians after Apply, it would read about 0.1745.
    EXPECT_EQ(user.read("Value"), "10"); // still in degrees
    expectShownAndKept(user, "/TURBO SURFACE:Inner", true);
    // A cylindrical point has two numbers, axial and radial, while a Cartesian one has three.
    // Applying both in turn makes the row shrink and grow again, and an incomplete point would
    // bring up a message.
    user.choose("Method", "Cone").choose("Coord. System", "Cylindrical").type("Point 1 (a,r)", "1.2", 1).press("Apply");
    user.choose("Coord. System", "Cartesian").press("Apply"); // the point gets its third number back
    ASSERT_EQ(user.box(), "");

    user.perform([] { mainWindow().newObject("TURBO LINE"); })
        .name("Across")
        .choose("Method", "Hub to Shroud")
        .press("Apply");
    // A line from hub to shroud covers spans from 0 to 1, which average 0.5; the tolerance leaves
    // room for uneven spacing along it.
    EXPECT_NEAR(user.evaluate("lengthAve(Span Normalized)@Across"), 0.5, 0.02);
    expectShownAndKept(user, "/TURBO LINE:Across", true);

    user.send("> close\n> load filename=" + user.makeResults("pump") + "\n");
    expectShownAndKept(user, engine().getObjectPathsByType("PARTICLE CLOUD").at(0), true);
}

// Creates each editor without an object and looks up its rows in the type definitions, so a
// misspelt parameter or a choice that the engine would refuse is found without opening the form by
// hand.
TEST(AllEditors, BindRowsAndChoicesToTheDefinitionsOfTheirTypes) {
    User user("duct");
    for (const QString& type : typesWithEditors() + QStringList{"DEFORMATION INFO", "DIFFERENCE OBJECT"}) {
        const std::unique_ptr<ZAQObjectEditor> editor(createObjectEditor(nullptr, type, "New"));
        editor->updateZAQ();
        for (const ParamWgt* row : editor->findChildren<ParamWgt*>()) {
            // Rows without a binding stand for no parameter, so there is no definition to compare
            // them with.
            if (row->getBinding() == ParamWgt::Binding::none)
                continue;
            // A row with a parent path belongs to a child object, such as a text item, and has to
            // be looked up in the type of that child.
            const QString owner =
                row->getParentPath().isEmpty() ? type : QStringUtils::getTypeFromPath(row->getParentPath());
            SCOPED_TRACE((owner + '/' + row->getName()).toStdString());
            // A variable's editor serves scalars and vectors alike.
            const yol::TypeDefinition* definition = findTypeDefinition(QString(owner).replace("SCALAR", "VECTOR"));
            const int index = definition ? definition->indexOf(row->getName().toStdString()) : -1;
            // An unknown type and an unknown parameter both give -1. The test has to stop here,
            // since the loop below dereferences the definition and uses the index.
            ASSERT_GE(index, 0);
            for (const Choice& choice : choicesOf(row))
                EXPECT_TRUE(yol::isAllowedValue(*definition->parameters[index], choice.value.toStdString()))
                    << choice.value.toStdString();
        }
    }
}
