#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <functional>
#include <map>
#include <set>

namespace yol {

class ZAQObject;

// How the window is split, and which views it shows.
struct Viewports {
    std::string layout;
    Names views;
    std::map<std::string, Names> objects; // by view: what it shows
};

// Which views the viewports show, and which cases each of these views is kept to ("Valid Case").

Names getViewportViews(bool skipFigures);             // names, in the order of the viewports
Names getUnusedNumberedViews();                       // of "View 1" to "View 4" those in no viewport
std::set<std::string> getObjectsVisibleInViewports(); // paths
Names getViewsOfCase(const std::string& caseName);    // of that one alone; no figures of a difference
bool hasOwnViewport(const std::string& caseName);     // whose view shows that one alone; no figure
Names getCasesOfView(const std::string& validCase);   // what "Valid Case" names; none: all

// What the user calls an object: a copy in a figure or for a difference of cases has the name of its original.
std::string getNameOfOriginal(const ZAQObject& object);

std::string getLayoutWithOneMoreViewport(const std::string& layout); // the same when it has four
std::string getLayoutWithoutViewport(const std::string& layout, int viewport);

// Splits the window once more. An empty name becomes that of an unused view. Returns the new viewport, or 0.
int addViewportForView(std::string& viewName);
void removeViewport(int viewport);
Viewports getViewports();
void removeViewportsOf(const Names& views); // one viewport always stays, and with it what only the others have shown

// New results: every view shows all cases, also figures of those that they replace.
void updateViewportViewsForLoad(const Names& replacedCases);
// These three leave it to the caller to update objects.
void keepFiguresFrom(const std::string& newCase); // they go on showing what they showed
// Figures of a state that was read without its results show this one, unless it is one of them.
void releaseFiguresFor(const std::string& firstCase);
void releaseViews(); // those of just the cases that are left show all again, as if there had been no other
// Before a case goes. What this gives makes the views that have left their cases since then wait for them.
std::function<void()> rememberChosenCases();
void returnViewsToCases(); // that have waited for these
// The views so far, also those that nobody has seen yet, become those of the other cases.
void keepNumberedViewsFrom(const std::string& newCase);
// The case is back: so are the viewports that only it had, and what only they have shown leaves the others.
void giveBackViewports(const Viewports& before, const std::string& caseName);
void updateNumberedViewsValidCase(const std::string& caseName); // an appended case gets a view of its own
// Three viewports: one for each of two cases, and one for their difference.
void createDefaultViewportViews(const std::string& firstCase, const std::string& secondCase, bool synchronizeCamera);
void renameViewCase(const std::string& caseName, const std::string& newName);
void resetCameras();              // the numbered views look from the direction that a fresh engine has
void scaleCameras(double factor); // lengths count that many times more from now on: pictures stay as they are
void clearViewCaseReferences(const std::string& caseName); // the case goes, and its viewports with it; not for figures

} // namespace yol
