/*
 * Runs the context menu of the 3-D view and offers its parts to derived menus. showAt picks at the
 * pointer and has either addObjectMenu or addViewMenu fill a menu that lives only for that call.
 * Entries for axis, ruler and projection send parameters to the engine. The camera entries turn
 * the viewer itself and then go through fitView, which also has the window save the view.
 */
#include "yol/GuiViewer/ViewerPopupBase.h"

#include "ogl/window/GLWindow.h"
#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiViewer/ViewerWindow.h"

ViewerPopupBase::ViewerPopupBase(ViewerWindow& window) : QObject(&window), window_(window) {}

void ViewerPopupBase::showAt(QPoint position) {
    // Only the first picked object gets a menu. With nothing picked the menu is that of the view.
    const PickHandler::Picked picked = window_.getPickHandler().pickAt(position);
    QMenu menu(&window_);
    if (picked.objects.empty())
        addViewMenu(menu);
    else
        addObjectMenu(menu, picked.objects.front(), picked.point);
    // exec returns once the menu is closed, so the menu may live on the stack.
    menu.exec(window_.getWindow3D().mapToGlobal(position));
}

void ViewerPopupBase::fitView() {
    window_.getViewer().SetViewportParameter(viewportParameter::fitView, 1, true);
    // ViewerWindow sets this callback to storeViews. Without the call a view that comes back later
    // would have the camera it had before the fit.
    window_.getViewer().viewChangedCallback();
}

void ViewerPopupBase::addObjectMenu(QMenu& menu, const PickData& object, const PickHandler::Point&) {
    menu.addSection(yol::getIcon(ConfigStoreBase::baseInstance()->getIconForType(object.type)), object.name);
    // Each lambda keeps its own copy of the path and doesn't rely on the picked object.
    menu.addAction(QUserMsg("Edit"), [this, path = object.path] { Q_EMIT window_.editObjectRequested(path); });
    menu.addAction(QUserMsg("Hide"), [this, path = object.path] {
        ViewUtilities::setObjectVisibility(path, false);
        recordHiddenObject(path);
    });
}

void ViewerPopupBase::addViewMenu(QMenu& menu) {
    addPredefinedCameraMenu(*menu.addMenu(QUserMsg("Predefined Camera")));
    addFitViewItem(menu);
    addProjectionMenu(*menu.addMenu(QUserMsg("Projection")));
    menu.addSeparator();
    addViewerItems(menu);
}

void ViewerPopupBase::addFitViewItem(QMenu& menu) {
    menu.addAction(yol::getIcon("fitview"), QUserMsg("Fit View"), [this] { fitView(); });
}

void ViewerPopupBase::addViewerItems(QMenu& menu) {
    addSwitch(menu, QUserMsg("Axis"), "/VIEWPORT MANAGER", "Axis Visibility");
    addSwitch(menu, QUserMsg("Ruler"), "/VIEWPORT MANAGER", "Ruler Visibility");
    menu.addSeparator();
    menu.addAction(yol::getIcon("fileprint"), QUserMsg("Save Picture..."), &window_, &ViewerWindow::printRequested);
    menu.addAction(yol::getIcon("options"), QUserMsg("Viewer Options..."), &window_,
                   &ViewerWindow::viewerOptionsRequested);
}

QAction* ViewerPopupBase::addSwitch(QMenu& menu, const QString& text, const QString& path, const QString& parameter) {
    // The entry is checkable, so isOn is its state after the click.
    QAction* entry = menu.addAction(text, [path, parameter](bool isOn) {
        engine().setParameters({{path, {{parameter, QStringUtils::stringFromBool(isOn)}}}});
    });
    entry->setCheckable(true);
    // setChecked doesn't emit triggered, so showing the engine's value doesn't send it back.
    entry->setChecked(QStringUtils::isTrue(engine().getObjectParamValueByPath(path, parameter)));
    return entry;
}

void ViewerPopupBase::addProjectionMenu(QMenu& menu) {
    // The path is read once, so both entries show and change the view that was current when the
    // menu was built.
    const QString view = ViewUtilities::getViewPathForCurrentViewport();
    const QString current = engine().getObjectParamValueByPath(view, "Projection");
    for (const char* projection : {"Orthographic", "Perspective"}) {
        QAction* entry = menu.addAction(QUserMsg(projection), [view, projection] {
            engine().setParameters({{view, {{"Projection", projection}}}});
        });
        entry->setCheckable(true);
        entry->setChecked(current == projection);
    }
}

void ViewerPopupBase::addPredefinedCameraMenu(QMenu& menu) {
    // The up vector must not be parallel to the direction of sight. From +Y, for example, Y can't
    // be up, and -Z takes its place.
    const struct {
        const char* text;
        Vec3f from, up;
    } cameras[] = {{"Isometric View (X up)", {1, 1, 1}, {1, 0, 0}}, {"Isometric View (Y up)", {1, 1, 1}, {0, 1, 0}},
                   {"Isometric View (Z up)", {1, 1, 1}, {0, 0, 1}}, {"View From +X", {1, 0, 0}, {0, 1, 0}},
                   {"View From -X", {-1, 0, 0}, {0, 1, 0}},         {"View From +Y", {0, 1, 0}, {0, 0, -1}},
                   {"View From -Y", {0, -1, 0}, {0, 0, 1}},         {"View From +Z", {0, 0, 1}, {0, 1, 0}},
                   {"View From -Z", {0, 0, -1}, {0, 1, 0}}};
    for (const auto& camera : cameras)
        menu.addAction(QUserMsg(camera.text), [this, camera] {
            window_.getViewer().LookAt(camera.from, {0, 0, 0}, camera.up, 1);
            fitView();
        });
}
