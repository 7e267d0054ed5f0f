/*
 * Drives the options dialog as a user would and checks that values survive a restart, that Cancel
 * drops them, and that background settings alter the picture. The helpers read and change rows of
 * the active modal dialog by their type, without a list of preferences, so a newly added row is
 * tested without a change here. They need the dialog to be open.
 */
#include "Orvo/journey/User.h"
#include "yol/Exception/ApplicationFolders.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/TextWidgets.h"

#include <QAbstractSpinBox>
#include <QSlider>

namespace {

ParamMap shownPreferences() {
    ParamMap values;
    for (const ParamWgt* row : QApplication::activeModalWidget()->findChildren<ParamWgt*>())
        if (!row->getName().isEmpty())
            values[row->getName()] = row->getValue();
    return values;
}

void changeRow(ParamWgt& row) {
    const QList<QRadioButton*> radios = row.findChildren<QRadioButton*>();
    // Picks the way to change a row by the first kind of input found in it, so the order matters:
    // the layer tolerance holds both radio buttons and a number, and is changed by its buttons. A
    // combo box goes on to the next entry and wraps, so with three entries index 2 leads to 0.
    if (auto* box = row.findChild<QCheckBox*>())
        row.edit(box->isChecked() ? "Off" : "On");
    else if (auto* choice = row.findChild<QComboBox*>())
        row.edit(choice->itemData((choice->currentIndex() + 1) % choice->count()).toString());
    else if (!radios.isEmpty())
        radios[radios.first()->isChecked() ? 1 : 0]->click();
    else if (auto* number = row.findChild<QAbstractSpinBox*>())
        number->stepUp();
    else if (auto* slider = row.findChild<QSlider*>())
        slider->setValue(slider->value() + 1);
    else if (qobject_cast<FileParamWgt*>(&row))
        row.edit(yol::MakeQString(yol::applicationDataFolder() + "/textures/Brick.png"));
    else
        row.edit(qobject_cast<ColourParamWgt*>(&row) ? "0.1, 0.2, 0.3" : "a #1, b");
}

TEST(Options, AllLastToTheNextRunAndCancelChangesNothing) {
    User user;
    user.menu("Edit", "Options");
    const ParamMap before = shownPreferences();
    // Rows that already differ are left alone. Editing "Disable Region Load" also sets the switch
    // for auto-splitting, and changing that one again would bring it back to its first value.
    const auto changeAll = [&before] {
        for (ParamWgt* row : QApplication::activeModalWidget()->findChildren<ParamWgt*>())
            if (!row->getName().isEmpty() && row->getValue() == before.at(row->getName()))
                changeRow(*row);
    };
    user.perform(changeAll).press("Cancel").menu("Edit", "Options");
    EXPECT_EQ(shownPreferences(), before);

    user.perform(changeAll);
    // Taken before OK, as the values that the next run has to show.
    const ParamMap changed = shownPreferences();
    user.select("Solution Units").check("Don't prompt for Solution Units before loading results").press("OK");
    // The stereo mode was changed along with the rest and takes effect only at the next start,
    // hence this box.
    EXPECT_EQ(user.restart().box(), "Viewer: WARNING Stereo not available");
    user.press("OK").menu("Edit", "Options");
    // The first check catches rows that were never changed, the second those that were not kept.
    for (const auto& [key, value] : shownPreferences()) {
        EXPECT_NE(value, before.at(key)) << key.toStdString();
        EXPECT_EQ(value, changed.at(key)) << key.toStdString();
    }
    EXPECT_TRUE(preferences().getBoolValue("Dont Prompt Solution Units"));
    user.press("Cancel");
}

TEST(Options, EachBackgroundShowsAtOnce) {
    User user("duct");
    QImage own(64, 32, QImage::Format_RGB32);
    own.fill(Qt::green);
    own.save(user.file("a&b.png"));
    QImage last = user.picture();
    // Compares with the picture of the step before, not with the first one: exchange stores the
    // new picture in last and returns the old.
    const auto expectNew = [&](const std::function<void()>& choose) {
        user.menu("Edit", "Options").select("Viewer");
        choose();
        const QImage now = user.press("OK").picture();
        EXPECT_GT(difference(std::exchange(last, now), now), 0.05);
    };
    expectNew([&] { user.choose("Color Type", "Solid"); });
    expectNew([&] { user.choose("Mode", "Image"); });
    expectNew([&] { user.choose("Image", "Earth West"); });
    expectNew([&] { user.choose("Image", "Earth East"); });
    expectNew([&] { user.choose("Image Type", "Custom").type("Load Image", user.file("a&b.png")); });
    expectNew([&] { user.choose("Mapping", "Spherical"); });
    // Choices are picked by the text on screen, "Color", while the stored value is "Colour".
    expectNew([&] { user.choose("Mode", "Color"); });
}

} // namespace
