#pragma once

#include <functional>

class AppWindow;

void applyLookPreferences(); // the style and font of the whole program

// Size, place, splitter and tool bars. They, and what `writePages` adds, are written only with "Save Panels on Exit".
void readWindowPreferences(AppWindow& window);
void writeWindowPreferences(AppWindow& window, const std::function<void()>& writePages);
