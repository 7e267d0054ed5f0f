#include "Orvo/src/files/FilesArea.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "yol/GuiApplication/ConfigStoreBase.h"

void plugInFiles(MainWindowIF& window) {
    ConfigStoreBase::baseInstance()->setFileDialogFactory([&window] { return new FileSelectionDialog(&window); });
}
