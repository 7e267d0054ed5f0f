/*
 * Puts the turbo workspace on a page of the main window and ties it to the window's commands and
 * signals. The page is found again by its title, so "Turbo" has to read the same wherever it is
 * added, shown or compared.
 */
#include "Orvo/src/turbo/TurboArea.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/TurboPlots.h"
#include "Orvo/src/turbo/TurboWorkspace.h"

void plugInTurbo(MainWindowIF& window) {
    auto* workspace = new TurboWorkspace;
    window.addPage(MainWindowIF::panels, "Turbo", workspace);
    window.provide("editTurboPlot", [workspace](const QString& path) {
        // Showing the page comes first, so that a pageChanged it causes reaches the workspace
        // before the plot is edited.
        mainWindow().showPage("Turbo");
        workspace->editPlot(getTurboPlotKind(path));
    });
    window.provide("resumeTurbo", [workspace](const QString&) { workspace->resumeState(); });
    QObject::connect(&window, &MainWindowIF::pageChanged, workspace, [workspace] {
        workspace->activateWorkspace(mainWindow().currentPage(MainWindowIF::panels) == "Turbo");
    });
    QObject::connect(&window, &MainWindowIF::resultsLoaded, workspace, &TurboWorkspace::offerInitialisation);
    QObject::connect(&window, &MainWindowIF::aboutToCloseCases, workspace, &TurboWorkspace::resetWorkspace);
}
