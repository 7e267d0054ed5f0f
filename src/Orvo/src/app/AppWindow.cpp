/*
 * Holds the main window together: it starts the engine, connects the viewer, provides commands to
 * the other areas and ends everything in order. The constructor builds the frame without an
 * engine; initialize then starts the engine, adds the pages and shows the window, and
 * openStartFiles loads what the command line names. From then on the engine's signals lead to
 * updatePanels, which brings pages, menus and title up to date, or waits while the window is
 * minimized. Closing goes through closeEvent and quitApplication, which does its work once,
 * whoever calls it first.
 */
#include "Orvo/src/app/AppWindow.h"

#include "Orvo/src/animation/AnimationArea.h"
#include "Orvo/src/app/Areas.h"
#include "Orvo/src/app/ErrorBox.h"
#include "Orvo/src/app/HostChannel.h"
#include "Orvo/src/app/HostWindow.h"
#include "Orvo/src/app/InputLock.h"
#include "Orvo/src/app/Menus.h"
#include "Orvo/src/app/ResultsLoader.h"
#include "Orvo/src/app/SessionFiles.h"
#include "Orvo/src/app/SolutionMonitoring.h"
#include "Orvo/src/app/StateFiles.h"
#include "Orvo/src/app/WindowPreferences.h"
#include "Orvo/src/app/WorkBar.h"
#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/widgets/ColourMaps.h"
#include "yol/GuiApplication/HelpServer.h"
#include "yol/GuiApplication/Workspaces.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/EngineStarter.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiViewer/ViewerWindow.h"
#include "yol/GuiWidgets/ObjectEditControllerBase.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

#include <iostream>
#include <QCloseEvent>
#include <QOpenGLContext>
#include <QRandomGenerator>
#include <QSplashScreen>
#include <QSplitter>
#include <QStatusBar>

namespace {

constexpr int statusMilliseconds = 4000;

ConfigStore& store() {
    return *ConfigStore::instance();
}

// Comes up only when the start takes long enough to be noticed.
class Splash {
  public:
    // Until the screen is up this only keeps the text and starts the timer. A timer that runs
    // already is left alone, so quick steps do not put the screen off.
    void tell(const QString& step) {
        step_ = step;
        if (screen_)
            screen_->showMessage(step_, Qt::AlignBottom | Qt::AlignHCenter, screen_->palette().windowText().color());
        else if (!timer_.isActive())
            timer_.start(700);
    }
    Splash() {
        timer_.setSingleShot(true);
        timer_.callOnTimeout([this] { show(); });
    }

  private:
    void show() {
        QPixmap picture(360, 200);
        picture.fill(QApplication::palette().window().color());
        QPainter painter(&picture);
        yol::getIcon("Lumora").paint(&painter, QRect(116, 24, 128, 128));
        // The painter has to let go of the picture before the screen takes it.
        painter.end();
        screen_ = std::make_unique<QSplashScreen>(picture);
        screen_->show();
        // Now that there is a screen, this shows the step that was told last.
        tell(step_);
    }

    QString step_;
    QTimer timer_;
    std::unique_ptr<QSplashScreen> screen_;
};

// Text with the animation prefix is cut and offered to the animation area as well.
// "AnimationProgress Timestep 3" offers "Timestep 3" and returns "Loading Timestep 3"; text
// without the prefix comes back unchanged.
QString describeProgress(QString text) {
    static const QString animation = "AnimationProgress ", timestep = "Timestep ";
    if (!text.startsWith(animation))
        return text;
    text = text.mid(animation.size());
    mainWindow().offer("animationProgress", text);
    return text.startsWith(timestep) ? QUserMsg("Loading Timestep %1").arg(text.mid(timestep.size())).str() : text;
}

// The names as the user sees them, joined by commas; without cases the text is empty, and the
// title then leaves them out.
QString describeCases() {
    QStringList cases =
        QStringUtils::qStringToQStringList(engine().getObjectParamValueByPath(paths::dataReader, "Current Case List"));
    for (QString& name : cases)
        name = getCaseDisplayName(name, false, false);
    return cases.join(", ");
}

} // namespace

// ---- The start

AppWindow::AppWindow()
    : engine_(std::make_unique<EngineInterface>(&store())), errors_(std::make_unique<ErrorBox>()),
      inputLock_(std::make_unique<InputLock>([this] { interruptOperation(); })), splitter_(new QSplitter),
      panels_(new WorkspaceContainer({"Outline", "Variables", "Expressions", "Calculators", "Turbo"})),
      views_(new WorkspaceContainer({"3D Viewer", "Table Viewer", "Chart Viewer", "Comment Viewer", "Report Viewer"})) {
    // Comes before createStatusBar, which takes its sizes from the font that this may change.
    applyLookPreferences();
    setWindowTitle(store().getAppName());
    setWindowIcon(yol::getIcon("Lumora"));
    menus_ = std::make_unique<Menus>(*this);
    stateFiles_ = std::make_unique<StateFiles>(*this);
    sessionFiles_ = std::make_unique<SessionFiles>(*this);
    resultsLoader_ = std::make_unique<ResultsLoader>(*this);
    monitoring_ = std::make_unique<SolutionMonitoring>(*this);
    createStatusBar();

    views_->setTabPosition(QTabWidget::South);
    splitter_->addWidget(panels_);
    splitter_->addWidget(views_);
    // Room that the window gains goes to the views, and the next line keeps them from being folded
    // away.
    splitter_->setStretchFactor(1, 1);
    splitter_->setCollapsible(1, false);
    setCentralWidget(splitter_);
    for (WorkspaceContainer* pages : {panels_, views_})
        connect(pages, &WorkspaceContainer::currentWorkspaceChanged, this, &MainWindowIF::pageChanged);
    connect(this, &MainWindowIF::pageChanged, this, [this](const QString& title) {
        // Until the window is visible, selecting the outline leaves the views alone, as initialize
        // chooses the pages itself.
        if (title == "Outline" && isVisible())
            showPage("3D Viewer");
    });
}

// The pages ask the engine and this window while they go.
AppWindow::~AppWindow() {
    // Nobody is to hear from a window that is going. If it was closed before, quitApplication does
    // nothing more; otherwise it shuts the engine down here.
    disconnect();
    quitApplication(0);
    store().destroyFileDialog();
    qDeleteAll(findChildren<QDialog*>(Qt::FindDirectChildrenOnly));
    // Pages may change their current tab while they are deleted, and this window must no longer
    // react to it.
    panels_->disconnect(this);
    views_->disconnect(this);
    // Takes the panels and views with it. Left to the base class, they would go after the members,
    // when the engine interface and the helpers no longer exist.
    delete splitter_;
}

void AppWindow::createStatusBar() {
    auto* label = new QLabel;
    auto* bar = new WorkBar;
    auto* stop = new QToolButton;
    label->setTextFormat(Qt::PlainText);
    label->setMinimumWidth(1); // a long text must not push the button out of the window
    bar->setFixedSize(30 * fontMetrics().averageCharWidth(), fontMetrics().height());
    stop->setIcon(yol::getIcon("interrupt"));
    stop->setText(QUserMsg("Stop"));
    stop->setToolTip(QUserMsg("Interrupt the current operation (Esc)"));
    stop->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    stop->setAutoRaise(true);
    // A click on it leaves the keyboard focus in the field where the user was typing.
    stop->setFocusPolicy(Qt::NoFocus);
    statusBar()->setMinimumHeight(stop->sizeHint().height() + 6); // the views keep their size when these come and go
    for (QWidget* part : std::initializer_list<QWidget*>{label, bar, stop}) {
        statusBar()->addPermanentWidget(part);
        part->hide();
        connect(&store(), &ConfigStore::processingModeChanged, part, &QWidget::setVisible);
    }
    // Input is locked while the engine works, and this button is needed just then.
    addWidgetActiveDuringProcessing(stop);
    connect(stop, &QToolButton::clicked, this, &AppWindow::interruptOperation);
    connect(engine_.get(), &EngineInterface::progress, this, [label, bar](int percent, const QString& text) {
        // From 0 to 99 the bar shows the share done. A negative percentage keeps the text but sets
        // the empty range 0 to 0, for work of unknown length; 100 clears the text and sets the
        // same range.
        const bool isKnown = percent >= 0 && percent < 100;
        label->setText(percent < 100 ? describeProgress(text) : QString());
        bar->setRange(0, isKnown ? 100 : 0);
        bar->setValue(percent);
    });
    bar->setRange(0, 0);
}

void AppWindow::initialize() {
    // No parent window is given by an empty text or by "0".
    if (const QString& id = store().commandLine().parentWindow; !id.isEmpty() && id != "0") {
        hostWindow_ = std::make_unique<HostWindow>(id);
        connect(hostWindow_.get(), &HostWindow::closed, this, [this] {
            if (!host_) // the platform itself says when to end
                close();
        });
    }
    Splash splash;
    // The steps are told only while startEngine runs, so it may refer to the local splash screen.
    startEngine([&splash](const QString& step) { splash.tell(step); });
    splash.tell(QUserMsg("Generating panels..."));
    provideCommands();
    plugInAreas(*this);
    splash.tell(QUserMsg("Reading preferences..."));
    readWindowPreferences(*this);
    panels_->readPreferences();
    // The page exists since startEngine added it; a title without a page would give a message
    // instead.
    showPage("3D Viewer");
    panels_->setCurrentIndex(0);
    updatePanels();
    if (store().isInTovalin())
        host_ = std::make_unique<HostChannel>(*this, store().commandLine().externalPort);
    // Before show(), so that the window does not first appear on its own.
    if (hostWindow_)
        hostWindow_->takeIn(*this);
    show();
    showStatus(QUserMsg("Ready"));
}

void AppWindow::startEngine(const std::function<void(const QString&)>& tellStep) {
    const CommandLine& line = store().commandLine();
    tellStep(QUserMsg("Starting Lumora..."));
    yol::EngineStarter::Options options;
    // The upper bound is excluded, so a random port lies between 10000 and 20000.
    options.enginePort = line.useRandomPort ? QRandomGenerator::global()->bounded(10000, 20001) : line.port;
    options.join = line.useRemoteHost;
    options.host = line.useRemoteHost ? line.remoteHost.toStdString() : "";
    options.viewerPort = line.remotePort;
    yol::EngineStarter starter(options);
    starter.startEngine();
    QOpenGLContext().create(); // loads the graphics driver while the engine starts
    tellStep(QUserMsg("Connecting viewer..."));
    engine_->initialize(starter.makeConnection());
    if (line.useRemoteHost)
        std::cout << "\nGUI is now connected to the remote engine" << std::endl;

    viewer_ = new ViewerWindow(starter.graphicsHandle(), starter.replyHandle());
    auto* page = new ObjectWorkspace(nullptr, "3D Viewer");
    page->addPanel(viewer_);
    addPage(views, "3D Viewer", page);
    // While the engine is busy the panels are left alone, as their update asks it for values.
    connect(viewer_, &ViewerWindow::viewportChanged, this, [this] {
        if (engine_->isIdle())
            updatePanels();
    });
    connect(engine_.get(), &EngineInterface::updateObjectLists, this, &AppWindow::updatePanels);
    connect(engine_.get(), &EngineInterface::error, errors_.get(), &ErrorBox::add);
    connect(engine_.get(), &EngineInterface::ended, this, [this](bool wasAskedTo) {
        // Errors still waiting are shown before the window hides. Backups go only after an end
        // that was asked for; after any other they stay, and the exit code is 1.
        errors_->showPending();
        if (wasAskedTo)
            stateFiles_->removeBackups();
        quitApplication(wasAskedTo ? 0 : 1);
    });
}

void AppWindow::provideCommands() {
    provide("quit", [this](const QString&) { close(); });
    provide("closeCase", [this](const QString&) { closeCase(); });
    provide("takeInput", [this](const QString&) { inputLock_->takeInput(); });
    provide("undo", [this](const QString&) { undoOrRedo(false); });
    provide("redo", [this](const QString&) { undoOrRedo(true); });
    connect(this, &MainWindowIF::preferencesChanged, this, [this] {
        // The width of a letter before and after tells how much the font grew. From 6 to 7.5 the
        // panels are resized by 1.25; an unchanged width leaves the splitter as the user set it.
        const auto letter = [] { return QFontMetricsF(QApplication::font()).averageCharWidth(); };
        const double before = letter();
        applyLookPreferences();
        if (letter() != before)
            resizePanels(letter() / before);
        viewer_->applyPreferences();
    });
}

// The forms in them need as many letters as before; the views keep most of the window.
void AppWindow::resizePanels(double factor) {
    // If the panels are still as wide as they were last made, the calculation goes on from the
    // width that was wanted then; if the user moved the splitter, it starts from the present
    // width.
    const int width = splitter_->sizes()[0], whole = splitter_->width();
    // A font for which there was too little room must not narrow them for the next one.
    wantedPanels_ = factor * (width == givenPanels_ ? wantedPanels_ : width);
    // The panels get at most two fifths of the window, unless they had more already. With 300 of
    // 1000 and factor 2, 600 are wanted and 400 given; factor 0.5 then leads from 600 back to 300,
    // not from 400 to 200.
    givenPanels_ = std::min(static_cast<int>(std::lround(wantedPanels_)), std::max(width, whole * 2 / 5));
    splitter_->setSizes({givenPanels_, whole - givenPanels_});
    // The splitter may correct the sizes, so the real width is kept for the comparison next time.
    givenPanels_ = splitter_->sizes()[0];
}

// Results that the recovered work shows are open.
void AppWindow::tellWhatStaysClosed() {
    const CommandLine& line = store().commandLine();
    QStringList files = ResultsLoader::findNotLoaded(line.resultsFiles);
    files << line.stateFile << line.sessionFile << line.monitorDirectory;
    // Options that were not given are empty and would otherwise be named in the warning.
    files.removeAll("");
    if (!files.isEmpty())
        errors_->add("WARNING\n" + QUserMsg("'%1' was not opened, as you chose to recover the earlier work.\n"
                                            "Open it now if you need it, too.")
                                       .arg(files.join("', '"))
                                       .str());
}

// Warnings come first, then recovery, then the files of the command line. Recovery excludes those
// files, which are then only named in a warning. With a remote engine neither is done, as it has
// its own results.
void AppWindow::openStartFiles() {
    const CommandLine& line = store().commandLine();
    for (const QString& warning : line.warnings)
        errors_->add("WARNING\n" + warning);
    if (!line.useRemoteHost && stateFiles_->offerRecovery()) {
        // The engine may have ended during the recovery, and then there is nothing to open files
        // in.
        if (engine_->isConnected())
            tellWhatStaysClosed();
    } else if (!line.useRemoteHost) {
        // A directory to monitor goes before the other files: results, state and session are not
        // opened with it.
        if (!line.monitorDirectory.isEmpty()) {
            run("monitorRun", line.monitorDirectory);
        } else if (line.resultsFiles.isEmpty() || resultsLoader_->load(line.resultsFiles, {}, line.multiConfigMode)) {
            // A state or session stands on its results: without them it would only add errors.
            if (!line.stateFile.isEmpty())
                stateFiles_->loadAtStart(line.stateFile, line.resultsFiles.isEmpty());
            if (!line.sessionFile.isEmpty())
                sessionFiles_->play(line.sessionFile);
        }
        // Reached whether or not the files could be loaded, but not after a recovery, which leaves
        // the flag as it is.
        engine_->setZAQSentToEngineFlag(false);
    }
    // The platform hears that the start is done only when the engine is free again; if waiting for
    // that fails, it is not told.
    if (host_ && engine_->waitUntilNotBusy())
        host_->notifyInitialized();
}

// "cst" is a state and "cse" a session; any other type is taken as results, and only these use the
// options.
bool AppWindow::loadTypedFile(const QString& file, const QString& type, const QString& options) {
    if (type == "cst")
        return stateFiles_->load(file);
    return type == "cse" ? sessionFiles_->play(file) : resultsLoader_->load({file}, options);
}

// ---- For the areas

void AppWindow::addPage(Side side, const QString& title, QWidget* page) {
    (side == panels ? panels_ : views_)->addWorkspace(page, title);
    // Pages that list objects pass a selection on to whoever edits objects; for other pages the
    // cast gives null and nothing is connected.
    if (auto* workspace = qobject_cast<ObjectWorkspace*>(page))
        connect(workspace, &ObjectWorkspace::objectSelectedForZAQ, this, &MainWindowIF::editObjectZAQ);
}

void AppWindow::showPage(const QString& title) {
    // The views are asked only if no panel has this title, and the message comes only if neither
    // side has it.
    if (!panels_->showWorkspace(title) && !views_->showWorkspace(title))
        tellNotAvailable(QUserMsg(title));
}

QString AppWindow::currentPage(Side side) const {
    return (side == panels ? panels_ : views_)->currentTab();
}
void AppWindow::addWidgetActiveDuringProcessing(QWidget* widget) {
    inputLock_->keepActive(widget);
}
QString AppWindow::getDefaultFileName(const QString& extension) const {
    return stateFiles_->proposeName(extension);
}
bool AppWindow::isSessionRecording() const {
    return sessionFiles_->isRecording();
}
void AppWindow::showStatus(const QString& text) {
    statusBar()->showMessage(text, statusMilliseconds);
}
bool AppWindow::hasPendingErrors() const {
    return errors_->hasPending();
}
bool AppWindow::hasHeldInput() const {
    return inputLock_->hasInput();
}

// ---- In step with the engine

void AppWindow::updatePanels() {
    // A minimized window only remembers that it is behind, and changeEvent catches up when it is
    // restored. Any other call clears the mark.
    isUpdatePending_ = isMinimized();
    if (isUpdatePending_ || !engine_->isConnected())
        return;
    // Units and the current view are settled first, because the workspaces updated below show
    // values in them. The signal comes last, so its receivers find everything up to date.
    yol::GuiUnitSystemHandler::instance()->updateUnitsSettings();
    offer("setCurrentView", ViewUtilities::getViewPathForCurrentViewport());
    panels_->updateWorkspaces();
    views_->updateWorkspaces();
    menus_->followEngine();
    sessionFiles_->followEngine();
    stateFiles_->followEngine();
    updateTitle();
    Q_EMIT panelsUpdated();
}

void AppWindow::changeEvent(QEvent* event) {
    MainWindowIF::changeEvent(event);
    // If the engine is busy when the window comes back, the mark stays until a later update.
    if (event->type() == QEvent::WindowStateChange && isUpdatePending_ && engine_->isIdle())
        updatePanels();
}

void AppWindow::updateTitle() {
    QString title = store().getAppName();
    if (!store().isInTovalin() && !store().getShortHostName().isEmpty())
        title += QUserMsg(" (on %1)").arg(store().getShortHostName()).str();
    if (store().getUseRemoteHost())
        title += QUserMsg(" (remote server on %1)").arg(store().commandLine().remoteHost).str();
    // Two cases "pump" and "duct" add ": pump, duct" to the title. Under the platform the title
    // stays without them, and the names go to the platform instead.
    const QString cases = describeCases();
    setWindowTitle(cases.isEmpty() || store().isInTovalin() ? title : title + ": " + cases);
    if (host_)
        host_->updateCaseName(cases);
}

// An animation stops after its frame, and keeps what it has shown.
void AppWindow::interruptOperation() {
    // A running animation takes the request for itself, so the engine is not interrupted and
    // nothing is restored.
    if (stopRunningAnimation())
        return;
    // Waiting commands and editors that are still applying are stopped before the interruption, or
    // they could start new work right after it.
    offer("clearQueuedZAQ"); // of a drag
    for (ZAQObjectEditor* editor : findChildren<ZAQObjectEditor*>())
        editor->stopApplying();
    engine_->sendInterrupt(EngineInterface::stopEverything);
    const QString promise = QUserMsg("The operation has been interrupted. The previous state will be restored.");
    showStatus(promise);
    // Then a message tells that it was, or all was done before the interruption came.
    const auto withdraw = [this, promise] {
        // Clears the message only if it is still this one, as a newer message may have taken its
        // place.
        if (statusBar()->currentMessage() == promise)
            statusBar()->clearMessage();
    };
    // Good for one change of the mode, so later operations do not call it again.
    connect(&store(), &ConfigStore::processingModeChanged, this, withdraw, Qt::SingleShotConnection);
}

// An editor in the panels that can undo its own input comes first, and the first that does so ends
// the search. Only otherwise does the engine undo a step.
void AppWindow::undoOrRedo(bool isRedo) {
    for (QWidget* editor : panels_->findChildren<ZAQObjectEditor*>())
        if (auto* handler = dynamic_cast<EditorActionHandler*>(editor);
            handler && handler->handleAction(isRedo ? EditorActionHandler::redo : EditorActionHandler::undo))
            return;
    offer("sendPendingComment"); // what was typed is a step of its own
    saveChangesOfColourMaps([&] { engine_->sendZAQ(isRedo ? ">redo\n" : ">undo\n"); });
}

// Called with true and later with false: each line undoes itself then, so the parts must be locked
// and released together.
void AppWindow::lockForAutoUpdate(bool isLocked) {
    menus_->lockForAutoUpdate(isLocked);
    panels_->setEnabled(!isLocked);
    viewer_->disablePickingActionAvailability(isLocked);
    Q_EMIT autoUpdateLockChanged(isLocked);
}

// ---- Closing

bool AppWindow::settleEdits() {
    offer("sendPendingComment");
    // Stops at the first editor that cannot settle, so those after it keep their edits; without
    // editors the answer is true.
    return std::ranges::all_of(panels_->findChildren<ZAQObjectWidget*>(), &ZAQObjectWidget::settleEdits);
}

void AppWindow::resetGuiState() {
    offer("resetPanels");
    // Receivers drop what belongs to the old cases, such as the remembered names of animation
    // files.
    Q_EMIT aboutToCloseCases();
    panels_->showWorkspace("Outline");
    showPage("3D Viewer");
}

void AppWindow::closeCase() {
    // Asked before anything changes, so a user who cancels finds the case as it was.
    if (!stateFiles_->askToSave(StateFiles::closing))
        return;
    showStatus(QUserMsg("Closing the current case"));
    resetGuiState();
    monitoring_->stopMonitoring();
    engine_->sendZAQ(">close\n");
    // Last, since the state that was loaded or saved belonged to the case just closed.
    stateFiles_->forget();
}

// The first request is turned down even when the program does end: quitApplication hides the
// window and sets hasFinished_, and a later request is then accepted. Under a platform the user is
// not asked about saving, but the request has no effect while the engine works.
void AppWindow::closeEvent(QCloseEvent* event) {
    event->setAccepted(hasFinished_);
    if (hasFinished_ || (host_ ? store().isProcessing() : !stateFiles_->askToSave(StateFiles::quitting)))
        return;
    writeWindowPreferences(*this, [this] { panels_->writePreferences(); });
    if (host_)
        return host_->requestClose(); // the platform saves what it wants, and then says when to end
    // Only after the user has answered about saving, for until then the backups may still be
    // needed.
    stateFiles_->removeBackups();
    Q_EMIT aboutToCloseCases();
    // Work in progress is stopped, or the command to quit would have to wait for its end.
    if (engine_->isProcessing())
        engine_->sendInterrupt(EngineInterface::stopWork);
    engine_->sendZAQWithoutUpdate(">quit\n", false);
    quitApplication(0);
}

void AppWindow::quitApplication(int exitCode) {
    // closeEvent, the end of the engine and the destructor all lead here; the first call does the
    // work and decides the exit code.
    if (std::exchange(hasFinished_, true))
        return;
    hide();
    HelpServer::closeHelp();
    // Cuts the engine's signals before closing it, so that its end is not reported to this window
    // as an unexpected one.
    engine_->disconnect();
    // The viewer is made in startEngine, so there may be none when the program ends early.
    if (viewer_)
        viewer_->disconnectFromEngine();
    engine_->close();
    Q_EMIT finished(exitCode);
}
