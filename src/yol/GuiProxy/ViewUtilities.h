#pragma once

#include <QStringList>

// Views, the viewports that show them, and which objects are visible in them. Viewports are numbered 1 to 4.
namespace ViewUtilities {

// The viewport that the user works in; the viewer's window keeps it.
int getCurrentViewport();
void setCurrentViewport(int viewport);

// All of these are empty when the viewport shows no view.
QString getViewNameForViewportNum(int viewport); // "View 1"
QString getViewNameForCurrentViewport();
QString getViewForViewport(const QString& viewport); // "VIEW:View 1"
QString getViewForCurrentViewport();
QString getViewPathForCurrentViewport(); // "/VIEW:View 1"

void setView(const QString& path);       // in the current viewport
void setSingleView(const QString& path); // in the only one
// A figure of what the current viewport shows, with copies of its objects or with the objects themselves.
void generateNewView(const QString& path, bool copyObjects);
bool isADefaultView(const QString& name); // "View 1" to "View 4": no figures, and not deletable

// In the view of the current viewport
bool isVisibleInCurrentView(const QString& path);
QString getSetObjectVisibilityZAQ(const QString& path, bool isVisible);
void setObjectVisibility(const QString& path, bool isVisible);
void setObjectsVisible(const QStringList& paths, bool areVisible);

} // namespace ViewUtilities
