/*
 * Connects the 3-D viewer to the main window. plugInViewer() gives the viewer its pick handler and
 * popup menu, offers commands to the window by name, and lets the window's signals reach the
 * popup. The quick editor is made only when its command is first run.
 */
#include "Orvo/src/viewer/ViewerArea.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/viewer/PostPickHandler.h"
#include "Orvo/src/viewer/PostViewerPopup.h"
#include "Orvo/src/viewer/QuickEditor.h"
#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiViewer/ViewerWindow.h"

namespace {

void showQuickEditor(const QString& path) {
    // The panel is a child of the main window, so later calls find the same editor again.
    auto* editor = mainWindow().findChild<QuickEditor*>();
    if (!editor) {
        auto* frame = new PanelWindow(&mainWindow(), QUserMsg("Quick Editor"));
        frame->setHelpId("Quick Editor");
        frame->setWidget(editor = new QuickEditor(frame));
        frame->setCharWidth(44);
        frame->setFirstPlace({20, -50});
        // A hidden editor skips updates and may be out of date, so setObjectToEdit() below reloads
        // it before it is shown.
        QObject::connect(&mainWindow(), &MainWindowIF::panelsUpdated, editor, [editor] {
            if (editor->isVisible())
                editor->updateZAQ();
        });
    }
    editor->setObjectToEdit(path);
    editor->window()->show();
    editor->window()->raise();
    editor->window()->activateWindow();
}

} // namespace

void plugInViewer(MainWindowIF& window) {
    ViewerWindow& viewer = *ViewerWindow::instance();
    auto* picks = new PostPickHandler(viewer);
    viewer.setPickHandler(picks);
    auto* popup = new PostViewerPopup(viewer);
    viewer.setPopup(popup);

    window.provide("showQuickEditor", showQuickEditor);
    window.provide("setCurrentlyEditedObject", [picks](const QString& path) { picks->setCurrentlyEditedObject(path); });
    window.provide("clearQueuedZAQ", [picks](const QString&) { picks->clearQueuedZAQ(); });
    QObject::connect(&window, &MainWindowIF::resultsLoaded, popup, &PostViewerPopup::reset);
    QObject::connect(&window, &MainWindowIF::autoUpdateLockChanged, popup, &PostViewerPopup::setMonitorRunActive);
}
