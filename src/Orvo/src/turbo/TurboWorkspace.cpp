/*
 * Runs the turbo page: it swaps the user's viewport layout for the turbo views on entry, puts it
 * back on leaving, and opens the page and view that belong to what is selected. The selector's
 * signals lead to the show methods, which fetch a page through plotPanel or make it, put it on the
 * stack and bring up its view. The layout to give back is held in the engine, while the last turbo
 * view and the machine's extents are members. An empty kept layout means that the page has not
 * been entered in the present scene, and both enter and updatePanels act on that.
 */
#include "Orvo/src/turbo/TurboWorkspace.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/TurboPlots.h"
#include "Orvo/src/turbo/TurboCalculator.h"
#include "Orvo/src/turbo/TurboChartPanel.h"
#include "Orvo/src/turbo/TurboEditor.h"
#include "Orvo/src/turbo/TurboSelector.h"
#include "Orvo/src/turbo/TurboSetup.h"
#include "Orvo/src/turbo/TurboViewPanels.h"
#include "Orvo/src/turbo/TurboViews.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiExpressions/MacroCalculator.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/Look.h"
#include "yol/GuiProxy/ViewUtilities.h"

#include <QStackedWidget>

namespace {

// What comes back with the end of the turbo views stands in the engine, so that it belongs to the scene that is shown.
const QString layoutBefore = "Layout Before Turbo";
// The values are stored and read back by position, so this order must agree with the list of eight
// in resumeState.
const QStringList layoutParameters = {"Viewport Layout",    "Maximized Viewport",    "Viewport 1 View",
                                      "Viewport 2 View",    "Viewport 3 View",       "Viewport 4 View",
                                      "Synchronize Camera", "Synchronize Visibility"};

void keepLayout(QStringList values) {
    engine().setParameters({{paths::viewportManager, {{layoutBefore, values.join(", ")}}}});
}

// Empty when nothing was kept.
ParamMap readKeptLayout() {
    // Splitting an empty text gives one entry, not eight, so the map stays empty. No value may
    // contain a comma, or the count would differ.
    const QStringList values = engine().getObjectParamValueByPath(paths::viewportManager, layoutBefore).split(',');
    ParamMap layout;
    if (values.size() == layoutParameters.size())
        for (qsizetype i = 0; i < values.size(); ++i)
            layout[layoutParameters[i]] = values[i].trimmed();
    return layout;
}

} // namespace

TurboWorkspace::TurboWorkspace()
    : SelectorEditorWorkspace(nullptr, "Turbo"), selector_(new TurboSelector(this)), pages_(new QStackedWidget),
      setup_(new TurboSetup(this)) {
    addToLayout(selector_);
    addToLayout(pages_);
    setCharHeights(19, 34);
    pages_->addWidget(setup_);

    connect(setup_, &TurboSetup::threeViewsSelected, this, &TurboWorkspace::setThreeViews);
    // Pages of plots may no longer fit the components, so the setup is shown before the views are
    // compared with the machine.
    connect(selector_, &TurboSelector::componentsChanged, this, [this] {
        selector_->selectSetup();
        showSetup();
        followMachine();
    });
    connect(selector_, &TurboSelector::setupSelected, this, &TurboWorkspace::showSetup);
    connect(selector_, &TurboSelector::componentSelected, this, &TurboWorkspace::showComponent);
    connect(selector_, &TurboSelector::plotSelected, this, &TurboWorkspace::showPlot);
    connect(selector_, &TurboSelector::macroSelected, this, &TurboWorkspace::showMacro);
    connect(selector_, &TurboSelector::objectSelectedForZAQ, this, &ObjectWorkspace::objectSelectedForZAQ);
    connect(selector_, &TurboSelector::promotePlotObjects, this,
            [this](const QString& name) { viewPanel(name).promote(); });
    // The cast holds because plotPanel makes a chart panel for each name other than the three
    // views.
    connect(selector_, &TurboSelector::chartSelectedForViewing, this, [this](const QString& name) {
        if (static_cast<TurboChartPanel&>(plotPanel(name)).ensureChart())
            mainWindow().run("showChartInViewer", TurboChartPanel::chartPath(name));
    });
}

// ---- Coming and going

void TurboWorkspace::activateWorkspace(bool isEntering) {
    // A repeated call does nothing. The flag is already set when enter runs, so the updatePanels
    // at its end is not turned away.
    if (std::exchange(isActive_, isEntering) == isEntering)
        return;
    const Look look;
    isEntering ? enter() : leave();
    selector_->setHighlighting(isEntering);
}

void TurboWorkspace::enter() {
    if (readKeptLayout().empty()) { // else a state goes on here
        ParamMap viewports = engine().getObjectParamsByPath(paths::viewportManager);
        QStringList values;
        for (const QString& parameter : layoutParameters)
            values << viewports[parameter];
        // This must come before the synchronization is switched off below, or "false" would be
        // given back as the user's own setting.
        keepLayout(values);
    }
    // The turbo views have frames and objects of their own.
    engine().setParameters(
        {{paths::viewportManager, {{"Synchronize Visibility", "false"}, {"Synchronize Camera", "false"}}}});
    // Asked before the next call, which writes to that view.
    const bool isFirstVisit = !engine().doesObjectExist(turbo::initialisationView);
    ensureInitialisationView();
    const bool isTurbo = engine().isTurboInitialized();
    // Plots need an initialized machine. Without one the initialisation view is shown, whatever
    // was there last.
    if (isTurbo && hadThreeViews_)
        setThreeViews(true);
    else
        ViewUtilities::setSingleView(isTurbo && engine().doesObjectExist(lastView_) ? lastView_
                                                                                    : turbo::initialisationView);
    if (isFirstVisit)
        fitNewView(turbo::initialisationView);
    updatePanels();
}

void TurboWorkspace::leave() {
    // Both are read while the turbo views are still in the viewports; once the layout is given
    // back they would describe the user's own views.
    hadThreeViews_ = showsThreeViews();
    lastView_ = ViewUtilities::getViewPathForCurrentViewport();
    if (ViewUtilities::isADefaultView(lastView_))
        lastView_.clear();
    ParamMap layout = readKeptLayout();
    if (layout.empty())
        return;
    // A missing view gives way to the default one of the same number: a deleted figure in viewport
    // 2 becomes "View 2".
    for (int viewport = 1; viewport <= 4; ++viewport) // a figure may have been deleted since
        if (QString& view = layout[QString("Viewport %1 View").arg(viewport)];
            !view.isEmpty() && !engine().doesObjectExist("/VIEW:" + QStringUtils::getNameFromPath(view)))
            view = QString("View %1").arg(viewport);
    // Clearing the kept text in the same step as the layout tells the next enter to keep a new
    // one.
    layout[layoutBefore].clear();
    engine().setParameters({{paths::viewportManager, layout}});
}

void TurboWorkspace::resumeState() {
    // The name of the current view tells whether the state was saved on this page; with other
    // views nothing happens.
    const QString view = ViewUtilities::getViewPathForCurrentViewport();
    if (isActive_ || !isTurboViewName(QStringUtils::getNameFromPath(view)))
        return;
    const Look look;
    // These are set before the page is shown, because enter chooses the views from them.
    hadThreeViews_ = showsThreeViews();
    lastView_ = view;
    if (readKeptLayout().empty()) // in states of earlier releases
        keepLayout({"No Split", "-1", "View 1", "View 2", "View 3", "View 4", "Off", "Off"});
    mainWindow().showPage("Turbo");
    // With three views, or with the initialisation view, none of these matches and the setup stays
    // in front.
    for (const auto& [plot, its] : {QStringPair{turbo::regions, turbo::regionsView},
                                    {turbo::bladeToBlade, turbo::bladeToBladeView},
                                    {turbo::meridional, turbo::meridionalView}})
        if (its == view && !hadThreeViews_)
            editPlot(plot);
}

void TurboWorkspace::resetWorkspace() {
    // Leaving comes first because it sets lastView_ and hadThreeViews_ anew; they are cleared
    // afterwards.
    activateWorkspace(false);
    lastView_.clear();
    machine_.clear();
    hadThreeViews_ = isOfferPending_ = false;
    selector_->selectSetup();
    pages_->setCurrentWidget(setup_);
    for (const auto& [name, panel] : plots_)
        panel->resetPlot();
}

// Out of sight there is nothing to follow.
void TurboWorkspace::updatePanels() {
    if (!isActive_)
        return;
    // enter calls updatePanels again at its end. By then a layout is kept, so the second call goes
    // past this block.
    if (readKeptLayout().empty() && !loadedCaseNames().empty()) { // a session has opened another scene
        const Look look;
        return enter();
    }
    selector_->updateZAQ();
    // Plots and macros need an initialized machine; the setup and the editor are the pages that do
    // without.
    QWidget* page = pages_->currentWidget();
    if (page != setup_ && page != editor_ && !engine().isTurboInitialized()) {
        selector_->selectSetup();
        showSetup();
    }
    static_cast<ZAQObjectWidget*>(pages_->currentWidget())->updateZAQ();
    // The question waits for the event loop, so that it does not open in the middle of an update.
    // Several updates may queue it, but the first that gets through takes the offer.
    if (isOfferPending_)
        QTimer::singleShot(0, this, &TurboWorkspace::askToInitialise);
}

void TurboWorkspace::offerInitialisation() {
    isOfferPending_ = true;
    updatePanels();
}

void TurboWorkspace::askToInitialise() {
    static const QString preference = "Dont Prompt Auto Turbo Init";
    // The exchange stands last so that the offer remains pending while the user is elsewhere or
    // the engine is busy.
    if (!isActive_ || !engine().isIdle() || !std::exchange(isOfferPending_, false)) // an update follows the work
        return;
    const TurboComponents components = readTurboComponents();
    // There is nothing to offer without a component from the file, and a machine that is partly
    // initialized is left as it is.
    if (std::ranges::none_of(components, &TurboComponent::isFromFile) || countInitialised(components) > 0 ||
        preferences().getBoolValue(preference))
        return;
    enum Answer { yes, never, no };
    const int answer = MessageHandler::ask(
        QUserMsg("Turbo Initialization"), QUserMsg("Auto-initialize all turbo components?"),
        {QUserMsg("&Yes"), QUserMsg("No, &don't ask again"), QUserMsg("&No")}, QMessageBox::Information);
    if (answer == yes)
        initTurboAll();
    if (answer == never) {
        preferences().setPrefValue(preference, true);
        preferences().saveData();
    }
}

// The least and the greatest coordinate along each axis.
static std::vector<double> readExtents() {
    std::vector<double> ends;
    for (const char* axis : {"X", "Y", "Z"}) {
        const auto [min, max] = engine().getVariableRange(axis);
        // The least comes before the greatest, so the ends of an axis stand at 0 and 1, 2 and 3,
        // or 4 and 5. areAlike relies on these pairs.
        for (const QString& end : {min, max})
            if (!end.isEmpty())
                ends.push_back(end.section(' ', 0, 0).toDouble()); // "1.5 [m]"
    }
    // An axis without a range leaves fewer than six ends, and the caller then leaves the views
    // alone.
    return ends.size() == 6 ? ends : std::vector<double>();
}

// Variants of one design are the same machine.
static bool areAlike(const std::vector<double>& machine, const std::vector<double>& other) {
    constexpr double tolerance = 0.05; // of the size
    double size = 0, change = 0;
    for (size_t i = 0; i < machine.size(); ++i) {
        // i ^ 1 is the other end of the same axis: 0 and 1 swap, as do 2 and 3. If the longest
        // axis runs from -1 to 1, the size is 2 and an end may move by 0.05 * 2 = 0.1.
        size = std::max(size, std::abs(machine[i] - machine[i ^ 1]));
        change = std::max(change, std::abs(machine[i] - other[i]));
    }
    return change <= tolerance * size;
}

// A view that was fitted to one machine shows little or nothing of another.
void TurboWorkspace::followMachine() {
    TurboChartPanel::followMachine();
    const std::vector<double> extents = readExtents();
    if (extents.empty())
        return;
    // The new extents are stored even when the machines are alike, so each machine is compared
    // with the one just before it. The first has nothing to be compared with, and no view is
    // fitted again.
    const std::vector<double> before = std::exchange(machine_, extents);
    if (before.empty() || areAlike(before, extents))
        return;
    fitNewView(turbo::initialisationView);
    for (const QString& name : {turbo::regions, turbo::bladeToBlade, turbo::meridional})
        if (plots_.contains(name))
            static_cast<TurboViewPanel*>(plots_.at(name))->fitLater();
    releaseFigures();
}

// ---- The pages

void TurboWorkspace::showPage(ZAQObjectWidget* page) {
    if (pages_->indexOf(page) < 0)
        pages_->addWidget(page);
    pages_->setCurrentWidget(page);
}

void TurboWorkspace::showSetup() {
    const Look look;
    setup_->updateZAQ();
    showPage(setup_);
    ensureInitialisationView();
    showTurboView(turbo::initialisationView);
}

void TurboWorkspace::showComponent(const TurboComponent& component) {
    if (!editor_)
        editor_ = new TurboEditor(pages_);
    editor_->editObject(component); // applies what the user has typed, if he wants that
    const Look look;
    showPage(editor_);
    ensureInitialisationView();
    showTurboView(turbo::initialisationView);
}

void TurboWorkspace::editPlot(const QString& name) {
    selector_->selectPlot(name);
    showPlot(name);
}

void TurboWorkspace::showPlot(const QString& name) {
    const Look look;
    if (!engine().isTurboInitialized())
        return showSetup();
    TurboPlotPanel& panel = plotPanel(name);
    showPage(&panel);
    panel.showPlot();
}

void TurboWorkspace::showMacro(const QString& name) {
    const Look look;
    if (!engine().isTurboInitialized())
        return showSetup();
    if (!calculator_)
        calculator_ = makeTurboCalculator(pages_);
    calculator_->setMacro(name);
    showPage(calculator_);
    // Among three views the machine has its place already; otherwise its regions are brought up
    // beside the macro.
    if (!showsThreeViews())
        viewPanel(turbo::regions).showPlot();
    mainWindow().showPage("3D Viewer");
}

void TurboWorkspace::setThreeViews(bool isThree) {
    const Look look;
    if (!isThree)
        return ViewUtilities::setSingleView(ViewUtilities::getViewPathForCurrentViewport());
    const QStringList plots = {turbo::regions, turbo::bladeToBlade, turbo::meridional};
    // The views must exist before the layout names them.
    for (const QString& name : plots)
        viewPanel(name).initialize();
    ensureInitialisationView();
    layOutThreeViews();
    for (const QString& name : plots) {
        // Applying counts as a look while the panel has no unapplied edits; with edits it is a
        // step of its own.
        const Look lookOrStep(!viewPanel(name).hasUnappliedEdits());
        viewPanel(name).apply();
    }
    // Fitting follows the layout and the plots, since a view has to be on screen for it.
    for (const QString& name : {turbo::bladeToBlade, turbo::meridional})
        viewPanel(name).fitIfDue();
    mainWindow().showPage("3D Viewer");
}

TurboPlotPanel& TurboWorkspace::plotPanel(const QString& name) {
    // The reference goes straight into the map, so a new panel is stored by the assignments below.
    // Entries of a std::map stay where they are when others are added.
    TurboPlotPanel*& panel = plots_[name];
    if (!panel) {
        if (name == turbo::regions) {
            panel = new RegionsPanel(pages_);
        } else if (name == turbo::bladeToBlade) {
            panel = new BladeToBladePanel(pages_);
        } else if (name == turbo::meridional) {
            panel = new MeridionalPanel(pages_);
        } else {
            auto* chart = new TurboChartPanel(pages_, name);
            // A new line belongs in these two views as well; asking for them here makes their
            // panels if need be.
            connect(chart, &TurboChartPanel::lineForChartCreated, this, [this] {
                for (const QString& view : {turbo::regions, turbo::meridional})
                    viewPanel(view).showChartLines();
            });
            panel = chart;
        }
        pages_->addWidget(panel);
    }
    panel->updateZAQ();
    return *panel;
}

TurboViewPanel& TurboWorkspace::viewPanel(const QString& name) {
    // Valid just for the three names that plotPanel turns into view panels; a chart's name must
    // not come here.
    return static_cast<TurboViewPanel&>(plotPanel(name));
}
