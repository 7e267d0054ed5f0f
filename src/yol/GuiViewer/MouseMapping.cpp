/*
 * Turns the words held in the preferences into mouse actions of a VWindow. One table gives the
 * drag and click action for a word, the other the button and modifier for a preference key.
 * applyMouseMapping walks the second table and looks up the word of each preference in the first.
 * The left button without a modifier has no key and is set through setLeftButtonFunction.
 */
#include "yol/GuiViewer/MouseMapping.h"

#include "ogl/window/VWindow.h"
#include "yol/GuiApplication/PreferencesIF.h"

namespace {

using enum VWindow::Action;

// Rotate is the one word that sets both gestures: a drag rotates and a click sets the pivot. The
// order here is also that of getMouseFunctions.
constexpr struct Function {
    const char* word;
    VWindow::Action drag, click;
} functions[] = {{"Rotate", VWindow::Action::rotate, setPivot},
                 {"Zoom", zoom, none},
                 {"Translate", translate, none},
                 {"Zoom Box", zoomBox, none},
                 {"Zoom In", none, zoomIn},
                 {"Zoom Out", none, zoomOut},
                 {"Roll", roll, none},
                 {"Move Light", moveLight, none},
                 {"Set Pivot Point", none, setPivot},
                 {"None", none, none}};

constexpr struct {
    const char* key;
    VWindow::Button button;
    VWindow::Modifier modifier;
} buttons[] = {{"Middle Button Function", VWindow::middle, VWindow::noModifier},
               {"Right Button Function", VWindow::right, VWindow::noModifier},
               {"Shift Left Button Function", VWindow::left, VWindow::shift},
               {"Shift Middle Button Function", VWindow::middle, VWindow::shift},
               {"Shift Right Button Function", VWindow::right, VWindow::shift},
               {"Ctrl Middle Button Function", VWindow::middle, VWindow::control},
               {"Ctrl Right Button Function", VWindow::right, VWindow::control}};

void setMouseMapping(VWindow& window, int button, int modifier, const QString& word) {
    // A word that is not in the table matches no row, so SetMouseAction isn't called for that
    // button.
    for (const Function& function : functions)
        if (word == function.word)
            window.SetMouseAction(button, modifier, function.drag, function.click);
}

} // namespace

QStringList getMouseFunctions() {
    QStringList words;
    for (const Function& function : functions)
        words << function.word;
    return words;
}

QStringList getMouseMappingKeys() {
    QStringList keys;
    for (const auto& each : buttons)
        keys << each.key;
    return keys;
}

void applyMouseMapping(VWindow& window) {
    for (const auto& [key, button, modifier] : buttons)
        setMouseMapping(window, button, modifier, preferences().getPrefValue(key));
}

void setLeftButtonFunction(VWindow& window, const QString& function) {
    setMouseMapping(window, VWindow::left, VWindow::noModifier, function);
}
