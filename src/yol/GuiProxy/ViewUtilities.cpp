/*
 * Turns questions and orders about views into parameter reads, parameter writes and actions for
 * the engine. The viewport manager in the engine holds the name of the view in a viewport; the
 * state kept here is just the number of the current viewport. The lookups build on each other,
 * from number to name to "VIEW:" text to path, and an empty name stays empty all the way.
 * Visibility and new views go by the viewport that is current at the time of the call.
 */
#include "yol/GuiProxy/ViewUtilities.h"

#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"

namespace ViewUtilities {

namespace {

const QString manager = "/VIEWPORT MANAGER";
int currentViewport = 1;

QString viewParameter(int viewport) {
    return QString("Viewport %1 View").arg(viewport);
}

// Gives one action for all the paths together. When the current viewport has no view, the view
// parameter is left out; when there are no paths, the result is an empty text instead of an action
// without objects.
QString makeVisibilityAction(const QString& word, const QStringList& paths) {
    yol::QStringActionBuilder action(word);
    for (const QString& path : paths)
        action.addParam(path);
    if (const QString view = getViewPathForCurrentViewport(); !view.isEmpty())
        action.addParam("view", view);
    return paths.isEmpty() ? QString() : action.getZAQ();
}

} // namespace

int getCurrentViewport() {
    return currentViewport;
}
void setCurrentViewport(int viewport) {
    currentViewport = viewport;
}

QString getViewNameForViewportNum(int viewport) {
    return QStringUtils::getNameFromPath(engine().getObjectParamValueByPath(manager, viewParameter(viewport)));
}

QString getViewNameForCurrentViewport() {
    return getViewNameForViewportNum(currentViewport);
}

QString getViewForViewport(const QString& viewport) {
    // A text that is no number becomes 0, which is none of the viewports 1 to 4.
    const QString name = getViewNameForViewportNum(viewport.toInt());
    return name.isEmpty() ? name : "VIEW:" + name;
}

QString getViewForCurrentViewport() {
    return getViewForViewport(QString::number(currentViewport));
}

QString getViewPathForCurrentViewport() {
    const QString view = getViewForCurrentViewport();
    return view.isEmpty() ? view : "/" + view;
}

void setView(const QString& path) {
    // The parameter holds a bare name, so "/VIEW:View 2" is written as "View 2".
    engine().setParameters({{manager, {{viewParameter(currentViewport), QStringUtils::getNameFromPath(path)}}}});
}

void setSingleView(const QString& path) {
    // View, layout and maximized viewport go in one call. The number of the current viewport stays
    // as it was.
    engine().setParameters({{manager,
                             {{viewParameter(1), QStringUtils::getNameFromPath(path)},
                              {"Viewport Layout", "No Split"},
                              {"Maximized Viewport", "-1"}}}});
}

void generateNewView(const QString& path, bool copyObjects) {
    engine().sendZAQ(yol::QStringActionBuilder("setViewportView")
                         .addParam("view", path)
                         .addParam("viewport", QString::number(currentViewport))
                         .addParam("copy", copyObjects ? "true" : "false")
                         .getZAQ());
}

bool isADefaultView(const QString& name) {
    return QStringList{"View 1", "View 2", "View 3", "View 4"}.contains(QStringUtils::getNameFromPath(name));
}

bool isVisibleInCurrentView(const QString& path) {
    return QStringUtils::isInList(
        engine().getObjectParamValueByPath(getViewPathForCurrentViewport(), "Object Visibility List"), path);
}

QString getSetObjectVisibilityZAQ(const QString& path, bool isVisible) {
    return makeVisibilityAction(isVisible ? "show" : "hide", {path});
}

void setObjectVisibility(const QString& path, bool isVisible) {
    setObjectsVisible({path}, isVisible);
}

void setObjectsVisible(const QStringList& paths, bool areVisible) {
    engine().sendZAQ(makeVisibilityAction(areVisible ? "show" : "hide", paths));
}

} // namespace ViewUtilities
