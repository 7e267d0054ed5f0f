#pragma once

#include "yol/GuiProxy/ParamMap.h"

// How the turbo workspace arranges its views in the viewports.

bool showsSingleView();
bool showsThreeViews(); // the machine in 3-D, blade to blade and meridional
void layOutThreeViews();
// Alone, or in its place among the three views.
void showTurboView(const QString& path);

void ensureInitialisationView();
// What every turbo view has. With `pinsCase` it shows the first of several cases only.
ParamMap turboViewSettings(bool pinsCase);
bool isShownIn(const QString& view, const QString& path);

QString cameraOf(const QString& view); // the object by which a state keeps what the user saw
void releaseFigures();                 // they are fitted when they are shown next, and keep their direction
void fitNewView(const QString& view);  // the viewer may know a view of this name from another machine
