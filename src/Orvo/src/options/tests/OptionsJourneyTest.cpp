#include "Orvo/journey/User.h"
#include "yol/GuiApplication/PreferencesIF.h"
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
    const auto own = [&row]<class Widget>(Widget*& found) { return found = row.findChild<Widget*>(); };
    const QList<QRadioButton*> radios = row.findChildren<QRadioButton*>();
    if (QCheckBox * box; own(box))
        box->toggle(), Q_EMIT box->clicked(box->isChecked());
    else if (QComboBox * choice; own(choice))
        choice->setCurrentIndex((choice->currentIndex() + 1) % choice->count()), Q_EMIT choice->activated(choice->currentIndex());
    else if (!radios.isEmpty())
        radios[radios.first()->isChecked() ? 1 : 0]->click();
    else if (QAbstractSpinBox * number; own(number))
        number->stepUp();
    else if (QSlider * slider; own(slider))
        slider->setValue(slider->value() + 1);
    else
        row.edit(qobject_cast<ColourParamWgt*>(&row) ? "0.1, 0.2, 0.3" : "a #1, b");
}

TEST(Options, AllLastToTheNextRunAndCancelChangesNothing) {
    User user;
    user.menu("Edit", "Options");
    for (const char* page : {"Lumora", "Files", "Solution Units", "Turbo", "Viewer"})
        user.select(page).screenshot(QString("/tmp/guireports/opt%1.png").arg(page));
    const ParamMap before = shownPreferences();
    const auto changeAll = [&before] {
        for (ParamWgt* row : QApplication::activeModalWidget()->findChildren<ParamWgt*>())
            if (!row->getName().isEmpty() && row->getValue() == before.at(row->getName()))
                changeRow(*row);
    };
    user.perform(changeAll).press("Cancel").menu("Edit", "Options");
    EXPECT_EQ(shownPreferences(), before);

    const ParamMap changed = (user.perform(changeAll), shownPreferences());
    user.select("Solution Units").check("Don't prompt for Solution Units before loading results").press("OK");
    user.restart().menu("Edit", "Options");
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
    const auto expectNew = [&](const std::function<void()>& choose) {
        user.menu("Edit", "Options").select("Viewer");
        choose();
        const QImage now = user.press("OK").picture();
        static int n = 0; now.save(QString("/tmp/guireports/bg%1.png").arg(n++));
        EXPECT_GT(difference(std::exchange(last, now), now), 0.05);
    };
    expectNew([&] { user.choose("Color Type", "Solid"); });
    expectNew([&] { user.choose("Mode", "Image"); });
    expectNew([&] { user.choose("Image", "Earth West"); });
    expectNew([&] { user.choose("Image", "Earth East"); });
    expectNew([&] { user.choose("Image Type", "Custom").type("Load Image", user.file("a&b.png")); });
    expectNew([&] { user.choose("Mapping", "Spherical"); });
    expectNew([&] { user.choose("Mode", "Color"); });
}

} // namespace
