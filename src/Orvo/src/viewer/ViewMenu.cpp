// The menu of a right click that hits no object.

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/TurboPlots.h"
#include "Orvo/src/viewer/PostViewerPopup.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QInputDialog>

using namespace QStringUtils;

namespace {

const QString deformation = "/DEFORMATION INFO";
// These are both the menu's words and the values sent as "Coord Transform", so they must stay as
// the engine knows them. addViewMenu() also relies on the "2D" prefix to leave out the camera
// entries.
const QStringList frames = {"Cartesian", "3D Meridional", "3D Turbo", "2D Meridional", "2D Blade-to-blade"};

QStringList namesOfType(const QString& type) {
    const QStringVector names = engine().getObjectsByType(type);
    return {names.begin(), names.end()};
}

// An internal parameter takes precedence; the object's ordinary value serves only where there is
// no internal one.
QString deformationValue(const QString& parameter) {
    return engine()
        .getObjectInternalParamsByPath(deformation)
        .value(parameter, engine().getObjectParamValueByPath(deformation, parameter));
}

// Types with the same label share one submenu, as submenu() looks for the text: turbo surfaces and
// turbo lines both land under "Turbo". A type without an entry is labelled with its own name in
// title case.
QString hiddenObjectGroupLabel(const QString& type) {
    static const ParamMap labels = {{"BOUNDARY", "Boundaries"},
                                    {"STREAMLINE", "Streamlines"},
                                    {"TURBO SURFACE", "Turbo"},
                                    {"TURBO LINE", "Turbo"},
                                    {"POINT", "Points"},
                                    {"POINT CLOUD", "Points"},
                                    {"POLYLINE", "User Lines and Surfaces"},
                                    {"USER SURFACE", "User Lines and Surfaces"},
                                    {"VOLUME", "Volumes"},
                                    {"LINE", "Lines"},
                                    {"CONTOUR", "Contours"},
                                    {"SURFACE GROUP", "Surface Groups"},
                                    {"LEGEND", "Legends"},
                                    {"COORDINATE FRAME", "Coordinate Frames"},
                                    {"PLANE", "Planes"},
                                    {"ISOSURFACE", "Isosurfaces"},
                                    {"ISO CLIP", "Iso Clips"},
                                    {"VECTOR", "Vectors"},
                                    {"SUBDOMAIN", "Subdomains"},
                                    {"PRIMITIVE2D", "2D Primitives"},
                                    {"PRIMITIVE3D", "3D Primitives"},
                                    {"COMPOSITE", "Composites"},
                                    {"COMPOSITE PERIODIC", "Composites"},
                                    {"COMPOSITE INTER BLOCK", "Composites"},
                                    {"RES PARTICLE TRACK", "Particle Tracks"},
                                    {"PARTICLE TRACK", "Particle Tracks"},
                                    {"VOLUME RENDERING", "Volume Renderings"}};
    return QUserMsg(labels.value(type, toTitleCase(type)));
}

// Finds a submenu by its title or adds it, so callers can name a group for each object without
// keeping track of it. The title must be the translated text, as that is what the entries carry.
QMenu& submenu(QMenu& menu, const QString& title) {
    for (QAction* entry : menu.actions())
        if (entry->menu() && entry->text() == title)
            return *entry->menu();
    return *menu.addMenu(title);
}

// Default legends are left out here, and so are case difference objects. Sorting by path gives the
// groups and their entries a fixed order.
QStringList findHiddenObjects() {
    QStringList hidden;
    for (const QString& path : engine().getObjectPathsByCategory("viewer-viewable"))
        if (!getTypeFromPath(path).startsWith("DEFAULT LEGEND") && !ViewUtilities::isVisibleInCurrentView(path) &&
            !isCaseDifferenceObject(path))
            hidden << path;
    hidden.sort();
    return hidden;
}

} // namespace

// Without a named view in the current viewport the base class supplies the whole menu. Otherwise
// the name decides which entries apply, while the path addresses the view in the engine. The
// actions capture copies of both, because they run after this method has returned.
void PostViewerPopup::addViewMenu(QMenu& menu) {
    const QString name = ViewUtilities::getViewNameForCurrentViewport();
    if (name.isEmpty())
        return ViewerPopupBase::addViewMenu(menu);
    const QString view = ViewUtilities::getViewPathForCurrentViewport();
    const QString frame = engine().getObjectParamValueByPath(view, "Coord Transform");

    menu.addSection(name);
    menu.addAction(yol::getIcon("view"), QUserMsg("Copy to New Figure..."), [] { mainWindow().newObject("Figure"); });
    if (!ViewUtilities::isADefaultView(name))
        menu.addAction(yol::getIcon("trash"), QUserMsg("Delete Figure"),
                       [name] { mainWindow().run("deleteView", name); });
    menu.addSeparator();
    if (mainWindow().currentPage(MainWindowIF::panels) != "Turbo")
        addHiddenObjectsMenu(menu);
    if (!frame.startsWith("2D")) {
        addCopyCameraMenu(menu, view);
        addPredefinedCameraMenu(*menu.addMenu(QUserMsg("Predefined Camera")));
    }
    addFitViewItem(menu);
    addSwitch(menu, QUserMsg("Auto-Fit View"), view, "Auto Center");
    addProjectionMenu(*menu.addMenu(QUserMsg("Projection")));
    menu.addSeparator();
    if (engine().isTurboInitialized())
        addChoices(*menu.addMenu(QUserMsg("Transformation")), Texts::words, frames, frame,
                   [view](const QString& chosen) {
                       engine().setParameters({{view, {{"Coord Transform", chosen}}}});
                   });
    if (!deformationValue("Deformation Variable").isEmpty())
        addDeformationMenu(*menu.addMenu(QUserMsg("Deformation")));
    menu.addSeparator();
    addClipMenu(*menu.addMenu(QUserMsg("Clip Scene")), view);
    menu.addSeparator();
    if (!isTurboViewName(name)) {
        const QString legend = defaultLegendPath(name);
        QAction* entry = menu.addAction(QUserMsg("Default Legend"), [legend](bool isShown) {
            ViewUtilities::setObjectVisibility(legend, isShown);
        });
        entry->setCheckable(true);
        // Setting the check mark emits toggled, not triggered, so it doesn't run the action above
        // and change the legend's visibility.
        entry->setChecked(ViewUtilities::isVisibleInCurrentView(legend));
    }
    addViewerItems(menu);
}

// Those hidden last come first, the others by their type. An entry stands for all objects of its name.
void PostViewerPopup::addHiddenObjectsMenu(QMenu& menu) {
    constexpr int maxRecent = 5;
    const QStringList hidden = findHiddenObjects();
    if (hidden.isEmpty())
        return;
    // Hidden paths by object name, each name staying here until it has been offered. Two paths
    // that end in the same name thus make one entry, which shows both.
    std::map<QString, QStringList> waiting;
    for (const QString& path : hidden)
        waiting[getNameFromPath(path)] << path;
    const auto isWaiting = [&waiting](const QString& path) { return waiting.contains(getNameFromPath(path)); };
    // Taking the name out of the map is what prevents a second entry for it. The name must still
    // be there, since an empty node has no key to read; so each call is preceded by isWaiting().
    const auto offer = [&waiting](QMenu& where, const QString& path) {
        const auto named = waiting.extract(getNameFromPath(path));
        where.addAction(named.key(), [paths = named.mapped()] { ViewUtilities::setObjectsVisible(paths, true); });
    };

    QMenu& show = *menu.addMenu(QUserMsg("Show Object"));
    // A remembered object may have been shown again or be gone by now, hence the check against the
    // hidden ones. Names beyond the limit of five stay in the map and appear in their groups
    // below.
    for (const QString& path : recentlyHidden_)
        if (show.actions().size() < maxRecent && hidden.contains(path) && isWaiting(path))
            offer(show, path);
    // The first pass puts ordinary objects into groups directly under the menu, the second puts
    // mesh regions into groups under "Regions". Submenus are made only when an object is offered,
    // so none is empty. If objects of one name have different types, the first path reached
    // decides the group.
    for (const bool regions : {false, true}) {
        show.addSeparator();
        for (const QString& path : hidden)
            if (isMeshRegionType(getTypeFromPath(path)) == regions && isWaiting(path))
                offer(submenu(regions ? submenu(show, QUserMsg("Regions")) : show,
                              hiddenObjectGroupLabel(getTypeFromPath(path))),
                      path);
    }
    menu.addSeparator();
}

void PostViewerPopup::addCopyCameraMenu(QMenu& menu, const QString& view) {
    // The submenu is made with the first other view, so it doesn't appear when there is none to
    // copy from.
    for (const QString& other : engine().getObjectPathsByType("VIEW"))
        if (other != view)
            submenu(menu, QUserMsg("Copy Camera From")).addAction(getNameFromPath(other), [view, other] {
                // The present camera is deleted before the copy takes its path; in the other order
                // the new one would be lost. Both paths are filled in by one arg() call, so a
                // percent sign in the first can't be taken for a place marker.
                engine().sendZAQ(
                    QString(">delete %1/CAMERA\n>copy from = %2/CAMERA, to = %1/CAMERA\n").arg(view, other));
            });
}

void PostViewerPopup::addDeformationMenu(QMenu& menu) {
    constexpr double tolerance = 0.01;
    const double scale = deformationValue("Deformation Scale").toDouble(),
                 automatic = deformationValue("Deformation Auto Scale").toDouble();
    const auto setScale = [](double value) {
        // Six significant digits are kept: 1234567 is sent as 1.23457e+06.
        engine().setParameters({{deformation, {{"Deformation Scale", QString::number(value, 'g', 6)}}}});
    };
    const std::pair<const char*, double> choices[] = {
        {"Undeformed", 0},   {"True Scale", 1},          {"0.5x Auto", automatic / 2},
        {"Auto", automatic}, {"2x Auto", 2 * automatic}, {"5x Auto", 5 * automatic}};
    // A choice matches within 1 % of its own value; for zero, where that would leave no room,
    // within 0.01. With an automatic scale of 40, a scale of 40.3 counts as "Auto" and 30 as
    // "Custom...". The first match wins, so an automatic scale of 1 marks "True Scale".
    const auto* current = std::ranges::find_if(choices, [scale](const auto& choice) {
        return std::abs(scale - choice.second) < tolerance * (choice.second == 0 ? 1 : choice.second);
    });
    const QString checked = current == std::end(choices) ? "Custom..." : current->first;
    for (const auto& [label, value] : choices)
        addChoices(menu, Texts::words, {label}, checked,
                   [setScale, value = value](const QString&) { setScale(value); });
    // The dialog starts from the scale read when the menu was built, and cancelling it sends
    // nothing.
    addChoices(menu, Texts::words, {"Custom..."}, checked, [setScale, scale](const QString&) {
        bool isAccepted = false;
        const double value =
            QInputDialog::getDouble(&mainWindow(), QUserMsg("Deformation Scale"),
                                    QUserMsg("Enter custom scale (True Scale = 1):"), scale, 0, 1e10, 6, &isAccepted);
        if (isAccepted)
            setScale(value);
    });
    menu.addSeparator();
    menu.addAction(yol::getIcon("animation"), QUserMsg("Animate..."),
                   [] { mainWindow().run("animateObject", "Mesh Deformation Scaling"); });
}

void PostViewerPopup::addClipMenu(QMenu& menu, const QString& view) {
    const ParamMap settings = engine().getObjectParamsByPath(view);
    const bool isClipped = isTrue(settings.value("Clip Scene"));
    // While clipping is off no plane is marked as current, even if the view still names one.
    // Choosing a plane sets it and switches clipping on in one call.
    addChoices(menu, Texts::names, namesOfType("CLIP PLANE"),
               isClipped ? getNameFromPath(settings.value("Clip Plane")) : QString(), [view](const QString& plane) {
                   engine().setParameters({{view, {{"Clip Scene", "On"}, {"Clip Plane", plane}}}});
               });
    // Only the switch is changed here; the view's "Clip Plane" is not touched.
    addChoices(menu, Texts::words, {"No Clipping"}, isClipped ? "" : "No Clipping", [view](const QString&) {
        engine().setParameters({{view, {{"Clip Scene", "Off"}}}});
    });
}
