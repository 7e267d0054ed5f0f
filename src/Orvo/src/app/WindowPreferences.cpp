/*
 * Carries the look and layout of the program between the stored preferences and the widgets.
 * Reading and writing use the same keys, so a key changed on one side has to change on the other.
 * The layout is written only if the user wants it, but the preferences are saved in either case.
 */
#include "Orvo/src/app/WindowPreferences.h"

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Menus.h"
#include "Orvo/src/base/ConfigStore.h"
#include "yol/GuiApplication/HighlightManager.h"
#include "yol/GuiApplication/PreferencesIF.h"

#include <QSplitter>
#include <QToolBar>

namespace {

const QStringMap toolBarKeys = {{"General Tools", "GeneralToolBar Visibility"},
                                {"Session Tools", "SessionToolBar Visibility"},
                                {"Creation Tools", "ObjectToolBar Visibility"},
                                {"Tools", "ToolsToolBar Visibility"}};

int number(const char* key) {
    return preferences().getIntValue(key);
}

} // namespace

void applyLookPreferences() {
    // Taken at the first call, before the font is changed below. Read anew each time, it would
    // give the family set last, and an empty preference couldn't lead back to the system's.
    static const QString systemFamily = QApplication::font().family();
    static constexpr int normalWeight = 50; // preferences keep weights on a scale up to 99
    ConfigStore::setAppStyle(preferences().getPrefValue("Style"));
    QFont font = QApplication::font();
    const QString family = preferences().getPrefValue("FontFamily");
    font.setFamily(family.isEmpty() ? systemFamily : family);
    // Qt accepts no point size of zero or less: 0 becomes 5 here, and 72 becomes 48.
    font.setPointSize(std::clamp(number("FontSize"), 5, 48));
    font.setBold(number("FontWeight") > normalWeight);
    font.setItalic(preferences().getBoolValue("FontItalic"));
    // Setting a font makes all widgets lay themselves out again, so an equal one is skipped.
    if (font != QApplication::font())
        QApplication::setFont(font);
}

void readWindowPreferences(AppWindow& window) {
    window.resize(number("WindowWidth"), number("WindowHeight"));
    window.move(number("WindowX"), number("WindowY"));
    // The stored place may lie on a screen that is no longer there, so this follows the move.
    ConfigStore::ensureWindowVisible(window);
    window.splitter().setSizes({number("PanelsWidth"), number("ViewerWidth")});
    for (const auto& [title, key] : toolBarKeys)
        window.menus().toolBar(title).setVisible(preferences().getBoolValue(key));
}

void writeWindowPreferences(AppWindow& window, const std::function<void()>& writePages) {
    if (preferences().getBoolValue("Save Panels on Exit")) {
        // The splitter must hold two widgets, the panels first.
        const QList<int> widths = window.splitter().sizes();
        std::vector<std::pair<const char*, int>> numbers = {{"PanelsWidth", widths[0]}, {"ViewerWidth", widths[1]}};
        if (!window.isHosted()) // the size is that of the host, also when that is gone
            numbers.insert(numbers.end(), {{"WindowWidth", window.width()},
                                           {"WindowHeight", window.height()},
                                           {"WindowX", window.x()},
                                           {"WindowY", window.y()}});
        for (const auto& [key, value] : numbers)
            preferences().setPrefValue(key, value);
        // isHidden() tells whether the bar itself was switched off. isVisible() would also be
        // false when only the window is closed, and all bars would be lost at the next start.
        for (const auto& [title, key] : toolBarKeys)
            preferences().setPrefValue(key, !window.menus().toolBar(title).isHidden());
        if (preferences().getBoolValue("Object Highlighting"))
            preferences().setPrefValue("Viewer Highlighting", HighlightManager::instance()->getHighlight());
        // Before saveData(), so that what the pages add is stored too.
        writePages();
    }
    preferences().saveData();
}
