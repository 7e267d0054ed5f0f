#pragma once

class MainWindowIF;

// The page "Turbo": components of turbomachines, their views, charts and performance figures.
// Command: editTurboPlot(path), for an object that getTurboPlotKind knows.
void plugInTurbo(MainWindowIF& window);
