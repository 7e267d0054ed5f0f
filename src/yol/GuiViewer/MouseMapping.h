#pragma once

#include <QStringList>

class VWindow;

// What the mouse buttons do in the 3-D view. Functions go by the words that the preferences hold.
QStringList getMouseFunctions();
QStringList getMouseMappingKeys(); // the preferences, one for each button with its modifier

void applyMouseMapping(VWindow& window);
void setLeftButtonFunction(VWindow& window, const QString& function);
