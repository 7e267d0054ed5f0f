#pragma once

class MainWindowIF;

// Gives the framework its file dialog, and provides the commands importFile (one of fileKinds) and exportFile
// ("Generic", "Voryn" or "External Data").
void plugInFiles(MainWindowIF& window);
