#pragma once

class MainWindowIF;

// Lumora's own pages of the options dialog: calculation, files, solution units, turbo, the viewer, and "Advanced".
void plugInOptionPages(MainWindowIF& window);
