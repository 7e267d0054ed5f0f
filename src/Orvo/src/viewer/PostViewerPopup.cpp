/*
 * Builds the context menu for an object picked in the viewer. addObjectMenu stores the picked
 * object and the point in model coordinates, then runs the sections that sectionsFor lists for the
 * object's type, each of which adds its entries to the menu. The sections and the actions behind
 * them read that stored state, so it has to be set before they run. Changes go to the engine as
 * parameters of the picked object, or of all instance transforms for a reflection.
 */
#include "Orvo/src/viewer/PostViewerPopup.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

using namespace QStringUtils;

std::vector<PostViewerPopup::Section> PostViewerPopup::sectionsFor(const QString& type) {
    using P = PostViewerPopup;
    // Short names for member functions, so that each row below reads like the menu from top to
    // bottom. QMenu by default collapses neighbouring separators, so a section that adds nothing
    // leaves no double line.
    const Section line = &P::addSeparator, quickEdit = &P::addQuickEditItem, animate = &P::addAnimateItem,
                  parent = &P::addShowParentItem, colour = &P::addColourMenu, render = &P::addRenderMenu,
                  symbol = &P::addSymbolMenu, number = &P::addNumberMenu, averaging = &P::addAveragingMenu,
                  insert = &P::addInsertMenu, probe = &P::addProbeItem;
    const std::pair<const char*, std::vector<Section>> menus[] = {
        {"PLANE", {quickEdit, animate, line, colour, render, line, insert, &P::addPlaneCentreItem, probe}},
        {"WIREFRAME", {line, &P::addSurfaceMeshItem, line, insert, line, &P::addReflectionItem}},
        {".*CONTOUR.*", {parent, colour, render, &P::addContourItems, probe}},
        {"BOUNDARY|PRIMITIVE[23]D|COMPOSITE|SUBDOMAIN|ISO CLIP|VOLUME|SURFACE OF REVOLUTION|USER SURFACE|SURFACE GROUP",
         {line, colour, render, line, insert, probe}},
        {".*VECTOR.*", {parent, &P::addVectorVariableMenu, colour, line, symbol, number, probe}},
        {"POINT", {line, colour, line, insert, probe}},
        {"INTERNAL POINT", {line, insert, probe}},
        {"LINE|POLYLINE", {line, colour, line, &P::addChartItems, line, insert, probe}},
        {"STREAMLINE|(RES )?PARTICLE TRACK", {animate, line, colour, symbol, number, line, insert, probe}},
        {"ISOSURFACE|VORTEX CORE REGION", {quickEdit, animate, line, colour, render, line, insert, probe}},
        {"TURBO SURFACE", {quickEdit, animate, line, colour, render, averaging, line, insert, probe}},
        {"INTERNAL TURBO SURFACE", {line, colour, render, averaging, line, probe}},
        {".*TURBO LINE.*", {line, colour, averaging, line, insert, probe}},
        {"POINT CLOUD", {line, colour, symbol, render, line, &P::addSamplingMenu, number, line, insert, probe}},
        {"VOLUME RENDERING", {line, colour, render, line, insert}}};
    for (const auto& [types, sections] : menus)
        if (QRegularExpression(QRegularExpression::anchoredPattern(QString(types))).match(type).hasMatch())
            return sections;
    return {};
}

void PostViewerPopup::addObjectMenu(QMenu& menu, const PickData& object, const PickHandler::Point& point) {
    picked_ = object;
    pickedIsDifference_ = isCaseDifferenceObject(object.path);
    if (pickedIsDifference_) { // it follows the plot that it was made of
        const QString source = getDifferenceSourcePath(object.path);
        // Without a source there is nothing to redirect the entries to, so the base menu for the
        // difference object itself has to do.
        if (source.isEmpty())
            return ViewerPopupBase::addObjectMenu(menu, object, point);
        // Only path, name and type change to those of the source. The context stays that of the
        // picked object and still serves to convert the point.
        picked_.path = source;
        picked_.name = getNameFromPath(source);
        picked_.type = getTypeFromPath(source);
    }
    ViewerPopupBase::addObjectMenu(menu, picked_, point);
    if (picked_.name == "Streamline Seed Preview" || picked_.name == "Meridional Blade Wireframe") {
        // These two objects get no sections of their own, and their Edit entry is disabled. The
        // entry is found by its translated text, so this must stay the text that the base class
        // gives it.
        for (QAction* entry : menu.actions())
            entry->setEnabled(entry->text() != QUserMsg("Edit").str());
        return;
    }
    // Has to come before the sections, some of which enable their entries by whether there is a
    // point.
    pickPoint_ = convertPickToCartesian(point, picked_);
    for (const Section section : sectionsFor(picked_.type))
        (this->*section)(menu);
}

void PostViewerPopup::recordHiddenObject(const QString& path) {
    constexpr int remembered = 20;
    // Removing the path first moves an object hidden again to the front instead of listing it
    // twice. The list runs from newest to oldest and holds at most 20: the new path and 19 earlier
    // ones.
    recentlyHidden_.removeAll(path);
    recentlyHidden_ = QStringList{path} + recentlyHidden_.mid(0, remembered - 1);
}

void PostViewerPopup::addChoices(QMenu& menu, Texts texts, const QStringList& values, const QString& current,
                                 const Chosen& chosen) {
    for (const QString& value : values) {
        // Qt takes a single & in a menu text for the mark of a shortcut key, so names have it
        // doubled: "A&B" is written "A&&B" to be shown as "A&B". The callback receives the value
        // itself, not the shown text.
        const QString text = texts == Texts::words ? QUserMsg(value).str() : QString(value).replace("&", "&&");
        QAction* entry = menu.addAction(text, [chosen, value] { chosen(value); });
        entry->setCheckable(true);
        entry->setChecked(value == current);
    }
}

std::optional<int> chooseAxis(const QString& title, const QString& question, const std::vector<int>& axes) {
    // One candidate needs no question.
    if (axes.size() == 1)
        return axes.front();
    QStringList buttons;
    for (const int axis : axes)
        buttons << QUserMsg(axisNames[axis] + " Axis");
    // The buttons stand in the order of axes with Cancel last, so the answer is an index into
    // axes, and an answer past its end means that no axis was chosen.
    const size_t answer = MessageHandler::ask(title, question, buttons << QUserMsg("Cancel"));
    return answer < axes.size() ? std::optional(axes[answer]) : std::nullopt;
}

// ---- The picked object

QString PostViewerPopup::value(const QString& parameter) const {
    // Asks for the parameters anew with each call, so a section sees the current state and not
    // that of the pick.
    return engine().getObjectParamsByPath(picked_.path).value(parameter);
}
bool PostViewerPopup::isOn(const QString& parameter) const {
    return isTrue(value(parameter));
}
void PostViewerPopup::modify(const ParamMap& values) const {
    engine().setParameters({{picked_.path, values}});
}
QString PostViewerPopup::locations() const {
    return expandLocationList({}, picked_.path);
}
QAction* PostViewerPopup::addSwitch(QMenu& menu, const char* text, const QString& parameter) const {
    return addSwitch(menu, QUserMsg(text), picked_.path, parameter);
}

// ---- Single entries

void PostViewerPopup::addSeparator(QMenu& menu) {
    menu.addSeparator();
}

void PostViewerPopup::addQuickEditItem(QMenu& menu) {
    menu.addAction(yol::getIcon("quickEdit"), QUserMsg("Quick Edit..."),
                   [this] { mainWindow().run("showQuickEditor", picked_.path); });
}

void PostViewerPopup::addAnimateItem(QMenu& menu) {
    menu.addAction(yol::getIcon("animation"), QUserMsg("Animate..."),
                   [this] { mainWindow().run("animateObject", picked_.path); });
}

void PostViewerPopup::addShowParentItem(QMenu& menu) {
    if (mainWindow().currentPage(MainWindowIF::panels) == "Turbo")
        return;
    const QStringList parents = getLocationPaths(value("Location List"));
    menu.addSeparator();
    QAction* entry = menu.addAction(yol::getIcon("showparent"), QUserMsg("Show Parent"), [this, parents] {
        // The object is hidden and remembered before its parents appear. If there are several
        // parents, all are shown but only the first is opened for editing.
        ViewUtilities::setObjectVisibility(picked_.path, false);
        recordHiddenObject(picked_.path);
        ViewUtilities::setObjectsVisible(parents, true);
        mainWindow().editObject(parents.first());
    });
    // The action takes the first parent, so it must not run without one.
    entry->setEnabled(!parents.isEmpty());
    menu.addSeparator();
}

void PostViewerPopup::addPlaneCentreItem(QMenu& menu) {
    // The other plane options are not set by a centre point. The entry writes only "Point", so the
    // normal stays as it is.
    if (value("Option") != "Point and Normal")
        return;
    menu.addSeparator();
    menu.addAction(yol::getIcon("planePoint"), QUserMsg("Set Plane Center"),
                   [this] {
                       // The point is read when the entry is chosen; disabling the entry without a
                       // point is what allows the dereference.
                       modify({{"Point", pointText(*pickPoint_)}});
                   })
        ->setEnabled(pickPoint_.has_value());
}

void PostViewerPopup::addSurfaceMeshItem(QMenu& menu) {
    addSwitch(menu, "Show surface mesh", "Show Surface Mesh");
}

void PostViewerPopup::addProbeItem(QMenu& menu) {
    if (monitorRunActive_)
        return;
    // The symbol of a point is larger than the point.
    const bool isPoint = picked_.type.endsWith("POINT") && value("Option") == "XYZ";
    // So for a point given by coordinates its own position is probed, not the spot on the symbol
    // that was hit. Other objects, and points with another option, use the picked place.
    const std::optional<QVector3D> place = isPoint ? readPoint(value("Point")) : pickPoint_;
    menu.addSeparator();
    QAction* entry = menu.addAction(yol::getIcon("probetool"), QUserMsg("Probe Variable"), [this, place] {
        // Nine significant digits are enough to get the same float back: 0.1f is written as
        // 0.100000001. QString::number writes a decimal point in every locale, so the commas can
        // separate the coordinates.
        const auto exact = [&place](int axis) { return QString::number((*place)[axis], 'g', 9); };
        const QString variable = value("Colour Mode") == "Constant" ? QString() : value("Colour Variable");
        const QString caseName =
            pickedIsDifference_ ? differenceCaseLabel() : caseComparisonLabel(getCaseNameFromPath(picked_.context));
        // The argument has three parts divided by bars: the coordinates, the variable, which is
        // empty for a constant colour, and the case label.
        mainWindow().run("probePoint", exact(0) + ',' + exact(1) + ',' + exact(2) + '|' + variable + '|' + caseName);
    });
    entry->setEnabled(place.has_value());
}

void PostViewerPopup::addReflectionItem(QMenu& menu) {
    // Half the extent is 0.5, so this admits points within 2.5 percent of the extent from a face,
    // or beyond it. On an axis from 0 to 100, 98 gives 0.48 and passes, while 97 gives 0.47 and
    // does not.
    constexpr float nearFace = 0.475f;
    menu.addAction(yol::getIcon("transformation"), QUserMsg("Reflect/Mirror"), [this] { createInstanceReflection(); })
        ->setEnabled(pickPoint_ && DomainBox::current().distancesFromMiddle(*pickPoint_).back().distance >= nearFace);
}

void PostViewerPopup::createInstanceReflection() {
    constexpr float ambiguous = 0.025f;
    const DomainBox box = DomainBox::current();
    const auto distances = box.distancesFromMiddle(*pickPoint_);
    std::vector<int> axes;
    // Collects the axes that come nearly as close to a face as the best one. With 0.49 on X, 0.48
    // on Y and 0.1 on Z, both X and Y are offered. Distances ascend, so inserting at the front
    // puts the best axis on the first button; its own difference is 0, so there is at least one
    // candidate.
    for (const auto& [axis, distance] : distances)
        if (distances.back().distance - distance < ambiguous)
            axes.insert(axes.begin(), axis);
    const auto axis =
        chooseAxis(QUserMsg("Ambiguous Pick Point!"), QUserMsg("Which direction do you want the normal in?"), axes);
    if (!axis)
        return;
    const float min = box.min[*axis], max = box.max[*axis];
    ParamCollection transforms;
    // Every object with an instance transform gets the same reflection, and all are set in one
    // call, so the parts of the model are mirrored together.
    for (const QString& path : engine().getObjectPathsByCategory("has-instance-transform"))
        transforms[path] = {{"Apply Rotation", "Off"},
                            {"Apply Reflection", "On"},
                            {"Reflection Plane Option", axisPlaneOptions[*axis]},
                            {axisNames[*axis], lengthText((*pickPoint_)[*axis] < (min + max) / 2 ? min : max)}};
    engine().setParameters(transforms);
}
