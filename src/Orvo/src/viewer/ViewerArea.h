#pragma once

class MainWindowIF;

// Work in the picture: the menus of the 3-D view, dragging, and the quick editor.
// Provides showQuickEditor and setCurrentlyEditedObject, each with a path, and clearQueuedZAQ.
void plugInViewer(MainWindowIF& window);
