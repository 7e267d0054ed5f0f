#pragma once

class MainWindowIF;

// Gives the framework its file dialog, and provides the commands that import and export.
void plugInFiles(MainWindowIF& window);
