/*
 * Gives the main window its animation commands and makes the two floating tools when they are
 * first wanted. No pointer to a tool is kept: each command looks it up among the main window's
 * children by its type. Progress and stop requests therefore do nothing as long as no editor has
 * been made.
 */
#include "Orvo/src/animation/AnimationArea.h"

#include "Orvo/src/animation/AnimationEditor.h"
#include "Orvo/src/animation/TimestepSelectors.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "yol/GuiWidgets/ParamWgt.h"

namespace {

// Made when it is first asked for; it follows the engine while it is on screen. It is out of sight while a
// monitored run chooses the timestep.
template <class Tool>
Tool& showTool(const char* title, int characters, int lines, QPoint place) {
    auto* tool = mainWindow().findChild<Tool*>();
    if (!tool) {
        auto* frame = new PanelWindow(&mainWindow(), translated(title));
        frame->setWidget(tool = new Tool(frame));
        frame->setCharWidth(characters);
        frame->setCharHeight(lines);
        frame->setFirstPlace(place);
        // A hidden tool skips these updates and catches up when showTool updates it before showing
        // it again.
        QObject::connect(&mainWindow(), &MainWindowIF::panelsUpdated, tool, [tool] {
            if (tool->isVisible())
                tool->updateZAQ();
        });
        QObject::connect(&mainWindow(), &MainWindowIF::autoUpdateLockChanged, frame,
                         [frame, wasShown = false](bool isLocked) mutable {
                             // On locking, the lambda notes whether the frame was visible; on
                             // unlocking it restores just that. A tool that was closed before the
                             // run stays closed after it.
                             wasShown = isLocked ? frame->isVisible() : wasShown;
                             frame->setVisible(wasShown && !isLocked);
                         });
    }
    tool->updateZAQ();
    tool->window()->show();
    tool->window()->raise();
    tool->window()->activateWindow();
    return *tool;
}

} // namespace

void plugInAnimation(MainWindowIF& window) {
    window.provide("showTimestepSelector", [](const QString&) {
        showTool<TimestepSelectors>("Timestep Selector", 52, 20, {20, 250});
    });
    const auto showAnimation = [](const QString& path) {
        AnimationEditor& editor = showTool<AnimationEditor>("Animation", 54, 20, {20, 160});
        // An empty path just shows the tool. "Timesteps" selects its page without playing; any
        // other path is played at once.
        if (!path.isEmpty())
            editor.animateObject(path, path != "Timesteps");
    };
    window.provide("showAnimation", showAnimation);
    window.provide("animateObject", showAnimation);
    window.provide("animationProgress", [](const QString& text) {
        if (auto* editor = mainWindow().findChild<AnimationEditor*>())
            editor->showAnimationProgress(text);
    });
}

bool stopRunningAnimation() {
    auto* editor = mainWindow().findChild<AnimationEditor*>();
    return editor && editor->stopRunningAnimation();
}
