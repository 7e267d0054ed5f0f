/*
 * Arranges the turbo views in the viewports by reading and writing parameters of engine objects.
 * No state is held here, so each question is answered from what the engine holds at that moment.
 * showTurboView depends on showsThreeViews, which rules out a single view before it looks at the
 * names.
 */
#include "Orvo/src/turbo/TurboViews.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/base/TurboPlots.h"
#include "Orvo/src/turbo/TurboMacroText.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

using namespace QStringUtils;
using namespace turbo;

bool showsSingleView() {
    const ParamMap manager = engine().getObjectParamsByPath(paths::viewportManager);
    // A split layout still counts as single while one viewport is maximized. Without a "Maximized
    // Viewport" the value reads as "-1", which means none.
    return manager.value("Viewport Layout") == "No Split" || manager.value("Maximized Viewport", "-1") != "-1";
}

bool showsThreeViews() {
    QStringList views;
    for (int viewport = 1; viewport <= 4; ++viewport)
        views << typeNameToPath("VIEW", ViewUtilities::getViewNameForViewportNum(viewport));
    // The place for the machine may hold either of two views. Which viewport holds which view is
    // not compared.
    return !showsSingleView() && (views.contains(initialisationView) || views.contains(regionsView)) &&
           views.contains(bladeToBladeView) && views.contains(meridionalView);
}

void layOutThreeViews() {
    engine().setParameters({{paths::viewportManager,
                             {{"Viewport Layout", "Horizontal And Right Split"},
                              {"Maximized Viewport", "-1"},
                              {"Viewport 1 View", getNameFromPath(initialisationView)},
                              {"Viewport 2 View", getNameFromPath(bladeToBladeView)},
                              {"Viewport 3 View", getNameFromPath(meridionalView)}}}});
}

void showTurboView(const QString& path) {
    // With three views up, a path other than the two for the machine changes no viewport; the page
    // is merely raised.
    if (!showsThreeViews())
        ViewUtilities::setSingleView(path);
    else if (path == initialisationView || path == regionsView)
        engine().setParameters({{paths::viewportManager, {{"Viewport 1 View", getNameFromPath(path)}}}});
    mainWindow().showPage("3D Viewer");
}

void ensureInitialisationView() {
    const QString shownCase = engine().getObjectParamValueByPath(initialisationView, "Valid Case");
    // A case that was chosen for this view is kept: "Valid Case" is then left out of the map and
    // so is not written.
    ParamMap view = turboViewSettings(shownCase.isEmpty() || shownCase == "All Cases");
    QStringVector shown = getViewerObjectPathsByTypes("COMPBGMESH,COMPHIGHLIGHT");
    if (const QString wireframe = "/WIREFRAME:Wireframe"; engine().doesObjectExist(wireframe))
        shown.insert(shown.begin(), wireframe);
    view["Object Visibility List"] = qStringVectorToQString(shown);
    engine().setParameters({{initialisationView, view}, {cameraOf(initialisationView), {}}});
}

QString cameraOf(const QString& view) {
    return view + "/CAMERA";
}

void fitNewView(const QString& view) {
    TurboMacroText text("Turbo Views", "initialize");
    text.centre(view);
    text.send();
}

void releaseFigures() {
    ParamCollection cameras;
    // The direction of the camera is left out of these values, so it is not written.
    for (const QString& view : engine().getObjectPathsByType("VIEW"))
        if (isTrue(engine().getObjectParamValueByPath(view, "Is A Figure")))
            cameras[cameraOf(view)] = {{"Pivot Point", "0, 0, 0"}, {"Scale", "1"}, {"Pan", "0, 0"}};
    if (!cameras.empty())
        engine().setParameters(cameras);
}

ParamMap turboViewSettings(bool pinsCase) {
    ParamMap view = {{"Is A Figure", "false"}};
    if (pinsCase && hasMultipleCases())
        view["Valid Case"] = loadedCaseNames().front();
    return view;
}

bool isShownIn(const QString& view, const QString& path) {
    return isInList(engine().getObjectParamValueByPath(view, "Object Visibility List"), path);
}
