/*
 * Fills a tree whose items are named by slash-separated paths, and turns clicks and actions on
 * them into signals or engine commands. Plots, charts and macros are recognised from their path
 * alone, components by their key in components_. An engine update first rebuilds the component
 * items and that map, then greys or ungreys the rest from it, and then works out the enabled
 * actions, so these steps must keep their order. Signals for plots, charts and macros carry the
 * last part of the path, which makes the item names part of the contract with the receivers.
 */
#include "Orvo/src/turbo/TurboSelector.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/TurboPlots.h"
#include "Orvo/src/turbo/TurboCalculator.h"
#include "Orvo/src/turbo/TurboChartPanel.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiViewer/ViewerWindow.h"
#include "yol/Utilities/ViewerName.h"

#include <QToolBar>

namespace {

// The charts group lies inside the plots group, so code that walks or tests the children of
// "/Plots" has to step around it.
const QString setupItem = "/Initialization", plotsItem = "/Plots", chartsItem = "/Plots/Turbo Charts",
              macrosItem = "/Turbo Macros";

QString nameOf(const QString& item) {
    return item.section('/', -1);
}

// "/Plots/Turbo Charts/X" gives "/Plots/Turbo Charts", while a top-level item such as "/Plots"
// gives an empty group and so matches none of the tests below.
QString groupOf(const QString& item) {
    return item.section('/', 0, -2);
}

bool isChart(const QString& item) {
    return groupOf(item) == chartsItem;
}

bool isPlot(const QString& item) {
    return groupOf(item) == plotsItem && item != chartsItem;
}

bool isPromotable(const QString& item) {
    return isPlot(item) && nameOf(item) != turbo::regions;
}

// What the command editor shows for an item; empty when it has no object of its own.
QString objectOf(const QString& item) {
    if (isChart(item))
        return TurboChartPanel::chartPath(nameOf(item));
    if (!isPromotable(item))
        return {};
    // Regions have been turned away above, and the constructor adds three plots, so what is not
    // blade-to-blade is meridional. A fourth plot would need its own case here.
    return nameOf(item) == turbo::bladeToBlade ? turbo::bladeToBladeSurface : turbo::meridionalSurface;
}

QString viewerName(const QString& path) {
    return yol::MakeQString(yol::ViewerName::buildViewerName("", path.toStdString(), "Cartesian", 0, true));
}

} // namespace

TurboSelector::TurboSelector(QWidget* parent)
    : ZAQTreeWgt(parent, "Turbo Selector", {c_EditAction, c_EditInZAQAction}) {
    setHelpId("Turbo Selector");
    setExtendedSelect(true);
    toolBar()->hide();
    setStateFormat("root", {.bold = true});
    setStateFormat("disabled", {.faint = true});
    setStateFormat("failed", {.colour = Qt::red});
    addActions();

    const auto addItems = [this](const QString& group, const QStringList& names) {
        for (const QString& name : names)
            addObject(group + '/' + name);
    };
    addGroup(setupItem, true);
    setObjectProperties(setupItem, {QUserMsg("Initialization"), yol::getIcon("turboinit"), "root"});
    addGroup(plotsItem, true);
    addItems(plotsItem, {turbo::bladeToBlade, turbo::meridional, turbo::regions});
    addGroup(chartsItem, true);
    addItems(chartsItem, TurboChartPanel::kinds());
    addGroup(macrosItem, false);
    addItems(macrosItem, getTurboMacroNames());
    // components_ is still empty here, so plots, charts and macros start out grey until an engine
    // update finds an initialised component.
    updatePlotItems();

    connect(treeWidget(), &QTreeWidget::itemClicked, this, &TurboSelector::editObject);
    // Items outside the map are ignored. The component is passed as a copy, because an update
    // during the call would replace components_ and leave a reference into it dangling.
    connect(this, &ZAQTreeAdaptor::stateChanged, this, [this](const QString& item, bool isChecked) {
        if (components_.contains(item))
            setComponentIgnored(TurboComponent(components_.at(item)), !isChecked);
    });
}

void TurboSelector::addActions() {
    setAvailabilityFilter(c_EditAction, [this](const QString& item) {
        return item == setupItem || components_.contains(item) || isPlot(item) || isChart(item) ||
               groupOf(item) == macrosItem;
    });
    setAvailabilityFilter(c_EditInZAQAction, [](const QString& item) {
        return !objectOf(item).isEmpty() && engine().doesObjectExist(objectOf(item));
    });
    addSeparator();
    addAction({"Initialize", [this] { initialiseComponents(selectedComponents()); }, whenEnabled});
    addAction({"Uninitialize", [this] { uninitialiseComponents(selectedComponents()); }, whenEnabled});
    addSeparator();
    addAction({"Initialize All", initTurboAll, whenEnabled});
    addAction({"Uninitialize All", uninitTurboAll, whenEnabled});
    addSeparator();
    addAction({"Show in Separate Window", [this] { Q_EMIT chartSelectedForViewing(nameOf(currentItem())); }, withOne,
               [](const QString& item) { return isChart(item) && engine().isTurboInitialized(); }});
    const auto promote = [this] {
        for (const QString& item : getSelected())
            Q_EMIT promotePlotObjects(nameOf(item));
    };
    addAction({"Promote to General Mode", promote, withSelection,
               [](const QString& item) { return isPromotable(item) && engine().isTurboInitialized(); }});
}

void TurboSelector::addGroup(const QString& item, bool isOpen) {
    addObject(item);
    setObjectProperties(item, {.label = QUserMsg(nameOf(item)), .state = "root"});
    setObjectOpenState(item, isOpen);
}

// ---- Following the engine

void TurboSelector::doUpdateZAQ() {
    // The signal waits until the end so that its receivers find the tree and the actions already
    // up to date.
    const bool hasOtherComponents = updateComponentItems();
    updatePlotItems();
    updateWidgetState();
    if (hasOtherComponents)
        Q_EMIT componentsChanged();
}

// Compares the engine's components with those of the last update: new ones get items, vanished
// ones lose theirs. The result is true when an item was added or deleted; a mere change of state
// or check mark does not count.
bool TurboSelector::updateComponentItems() {
    // component.state is the index into both arrays, so their order has to match the values of
    // that enumeration.
    static const char* const icons[] = {"turbocompInit", "turbocompUninit", "turbocompError"};
    static const char* const toolTips[] = {"Initialized", "Not initialized", "Initialization has failed"};
    const std::map<QString, TurboComponent> before = std::exchange(components_, {});
    bool hasChanged = false;
    for (const TurboComponent& component : readTurboComponents()) {
        const QString caseName = getCaseNameFromPath(component.domain), caseItem = setupItem + '/' + caseName,
                      item = caseItem + '/' + component.label();
        // Label and open state are set when the case item is new, so a case that the user has
        // closed stays closed on later updates.
        if (addObject(caseItem)) {
            setObjectProperties(caseItem, {.label = getCaseDisplayName(caseName, false, false), .state = "root"});
            setObjectOpenState(caseItem, true);
        }
        // With |= the item is added in any case; a short-circuiting || would skip addObject after
        // the first change.
        hasChanged |= addObject(item, caseItem);
        setObjectProperties(item, {.label = component.label(),
                                   .icon = yol::getIcon(icons[component.state]),
                                   .state = component.state == TurboComponent::failed ? "failed" : "default",
                                   .checked = !component.isIgnored,
                                   .toolTip = QUserMsg(toolTips[component.state])});
        components_[item] = component;
    }
    for (const auto& [item, component] : before)
        if (!components_.contains(item)) {
            deleteItem(item);
            hasChanged = true;
        }
    // Comes after the deletions above, which may have taken the last component of a case and left
    // its item empty.
    for (const QString& caseItem : getChildren(setupItem))
        if (getChildren(caseItem).isEmpty())
            deleteItem(caseItem);
    return hasChanged;
}

// One initialised component is enough to offer the whole set; failed and uninitialised ones do not
// count.
void TurboSelector::updatePlotItems() {
    const bool isOffered = std::ranges::any_of(
        components_, [](const auto& entry) { return entry.second.state == TurboComponent::initialised; });
    for (const auto& [group, icon] :
         {QStringPair{plotsItem, "turbosurface"}, {chartsItem, "turboplotter"}, {macrosItem, "turbomacro"}}) {
        // "disabled" names the faint format from the constructor. It changes the look, while
        // editObject still answers a click on such an item.
        const QIcon shown = isOffered ? yol::getIcon(icon) : yol::getIcon(icon).pixmap(32, QIcon::Disabled);
        // The charts group turns up among the children of the plots and must keep its bold "root"
        // format.
        for (const QString& item : getChildren(group))
            if (item != chartsItem)
                setObjectProperties(item, {QUserMsg(nameOf(item)), shown, isOffered ? "default" : "disabled"});
    }
}

// ---- The selection

void TurboSelector::selectSetup() {
    setCurrentItem(setupItem);
}

void TurboSelector::selectPlot(const QString& name) {
    setCurrentItem(plotsItem + '/' + name);
}

// Items that are no components drop out silently; updateWidgetState compares the sizes to notice
// that.
TurboComponents TurboSelector::selectedComponents() const {
    TurboComponents selected;
    for (const QString& item : getSelected())
        if (components_.contains(item))
            selected.push_back(components_.at(item));
    return selected;
}

// Runs on a click as well as for the edit action. Case items and the headings of plots, charts and
// macros match no branch and emit nothing.
void TurboSelector::editObject() {
    const QString item = currentItem();
    if (item == setupItem)
        Q_EMIT setupSelected();
    else if (components_.contains(item))
        Q_EMIT componentSelected(TurboComponent(components_.at(item)));
    else if (isPlot(item) || isChart(item))
        Q_EMIT plotSelected(nameOf(item));
    else if (groupOf(item) == macrosItem)
        Q_EMIT macroSelected(nameOf(item));
}

void TurboSelector::editObjectInCommandEditor() {
    Q_EMIT objectSelectedForZAQ(objectOf(currentItem()));
}

void TurboSelector::updateWidgetState() {
    const std::set<QString> items = getSelected();
    const TurboComponents chosen = selectedComponents();
    // Two components and a plot give 2 chosen of 3 items, which turns both actions off.
    const bool onlyComponents = !chosen.empty() && chosen.size() == items.size();
    // A mixed selection enables neither action: with 1 of 3 initialised, the count is neither 0
    // nor 3.
    setActionEnabled("Initialize", onlyComponents && countInitialised(chosen) == 0);
    setActionEnabled("Uninitialize", onlyComponents && countInitialised(chosen) == std::ssize(chosen));

    // True for an empty selection too, so the two actions for all components are available when
    // nothing is selected.
    const bool noPlots = std::ranges::all_of(items, [](const QString& item) { return item.startsWith(setupItem); });
    const TurboComponents all = readTurboComponents();
    setActionEnabled("Initialize All", noPlots && countInitialised(all) < std::ssize(all));
    setActionEnabled("Uninitialize All", noPlots && countInitialised(all) > 0);
    ZAQTreeWgt::updateWidgetState();
    updateHighlighting();
}

void TurboSelector::setHighlighting(bool isOn) {
    isHighlighting_ = isOn;
    updateHighlighting();
}

// The outlines of the selected components, among the background meshes of all.
void TurboSelector::updateHighlighting() {
    QStringSet names;
    if (isHighlighting_)
        for (const TurboComponent& component : selectedComponents())
            names.insert(viewerName("/COMPHIGHLIGHT:" + component.name));
    // Relies on the loop above having run: names is empty when highlighting is off or no component
    // is selected, and then no background meshes are added either.
    for (const auto& [item, component] : components_)
        if (!names.empty() && component.state == TurboComponent::initialised)
            names.insert(viewerName("/COMPBGMESH:" + component.name));
    ViewerWindow::instance()->updateTemporaryVisibleItems(names);
}
