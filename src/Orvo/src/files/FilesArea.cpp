/*
 * Connects the file dialogs with the framework and the main window. plugInFiles() registers a
 * factory for file selection dialogs and the two commands; importFile turns the user's choices
 * into an engine action, while exportFile picks the mode in which the export editor opens.
 */
#include "Orvo/src/files/FilesArea.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/files/ExportEditor.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "Orvo/src/files/ImportFileDialog.h"
#include "Orvo/src/files/WarningDialogs.h"
#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QStatusBar>

namespace {

void importFile(const QString& kind) {
    // An empty text stands for a cancelled dialog and also for one accepted without a file name.
    const QString action = runImportDialog(&mainWindow(), kind);
    if (action.isEmpty())
        mainWindow().statusBar()->showMessage(QUserMsg("Import file aborted"), 2000);
    engine().sendZAQ(action);
}

// Asks nothing when no results file is current or when the current one is a DRELIN file, because
// the conditions are tried from left to right.
bool confirmExternalData() {
    const QString file = engine().getObjectParamValueByPath(paths::dataReader, "Current Results File");
    return file.isEmpty() || engine().getResFileType(file) == fileKinds::drelin ||
           showWarningWithPreference(
               "Show Non Drelin File Warning", QUserMsg("Warning"),
               QUserMsg("Export to Voryn External Data is fully supported for DRELIN cases only."),
               QUserMsg("Proceed anyway"), QUserMsg("Cancel"));
}

// Any kind other than "Voryn" and "External Data" opens the generic export.
void exportFile(const QString& kind) {
    if (kind != "External Data")
        ExportEditor::open(&mainWindow(), kind == "Voryn" ? ExportEditor::VorynExport : ExportEditor::GenericExport);
    else if (confirmExternalData())
        ExportEditor::open(&mainWindow(), ExportEditor::ExternalDataExport);
}

} // namespace

void plugInFiles(MainWindowIF& window) {
    // The lambda holds a reference, so the window must outlive the factory. Each call makes a new
    // dialog with the window as its parent.
    ConfigStoreBase::baseInstance()->setFileDialogFactory([&window] { return new FileSelectionDialog(&window); });
    window.provide("importFile", importFile);
    window.provide("exportFile", exportFile);
}
