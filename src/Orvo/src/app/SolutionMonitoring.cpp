/*
 * Follows a running solver as a small state machine of idle, monitoring and updating. monitorRun
 * waits for the run's files, has the engine open the directory and enters monitoring;
 * setAutoUpdate moves between monitoring and updating. Outside idle a timer looks every 500 ms for
 * the watched file and goes back to idle once it has gone. Each change passes through setState,
 * which keeps the window's lock, the timer, the tool bar and the menu actions in step.
 */
#include "Orvo/src/app/SolutionMonitoring.h"

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Menus.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"

#include <QDeadlineTimer>
#include <QProgressDialog>
#include <QToolBar>

using namespace std::chrono_literals;

namespace {

const QString monitorFile = "monpost"; // it is there as long as the solver runs

// Whoever only watches has nothing to save.
void send(const char* action) {
    engine().sendZAQ(action, false);
}

void tellFailure(const QString& text) {
    MessageHandler::displayMessage(text, QMessageBox::Information, QUserMsg("Error"));
}

// A solver that has just been started needs a while to write its files.
bool waitForSolver(const QDir& run, QWidget* parent) {
    const auto isReady = [&run] { return run.exists("def") && run.exists(monitorFile); };
    // A directory without "gui-err.txt" fails at once below, without a dialog; one that has all
    // three files needs no wait.
    if (run.exists("gui-err.txt") && !isReady()) {
        QProgressDialog dialog(QUserMsg("Connecting to running solver ..."), QUserMsg("Cancel"), 0, 0, parent);
        dialog.setWindowTitle(QUserMsg("Monitoring"));
        QTimer poll;
        // The deadline is made once, with the lambda, so the ten minutes count from here and not
        // from each tick.
        poll.callOnTimeout([&, patience = QDeadlineTimer(10min)] {
            if (isReady() || patience.hasExpired())
                dialog.accept();
        });
        poll.start(200ms);
        if (yol::gui::runModal(dialog) != QDialog::Accepted)
            return false;
    }
    // The dialog is accepted both when the files are there and when time is up, so they are
    // checked again. Cancelling has already returned and shows no failure.
    if (run.exists("gui-err.txt") && isReady())
        return true;
    tellFailure(QUserMsg("Unable to start monitoring run in progress.\n\nThis may be because the solver has terminated "
                         "before Lumora was able to connect or that the solver hasn't generated the required files for "
                         "Lumora to be able to monitor the run at this time. Please try monitoring again later."));
    return false;
}

} // namespace

SolutionMonitoring::SolutionMonitoring(AppWindow& window) : window_(window) {
    window.provide("monitorRun", [this](const QString& directory) { monitorRun(directory); });
    window.provide("startAutoUpdate", [this](const QString&) { setAutoUpdate(true); });
    window.provide("stopAutoUpdate", [this](const QString&) { setAutoUpdate(false); });
    window.provide("updateOnce", [](const QString&) { send("> solmon update=1\n"); });
    timer_.setInterval(500ms);
    connect(&timer_, &QTimer::timeout, this, &SolutionMonitoring::checkForEnd);
    window.addWidgetActiveDuringProcessing(&window.menus().toolBar("Solution Monitoring Tools"));
    setState(idle);
}

void SolutionMonitoring::monitorRun(QString directory) {
    if (directory.isEmpty())
        directory = FileSelectionDialog(&window_).getFileName("Solution Monitoring");
    if (directory.isEmpty())
        return window_.showStatus(QUserMsg("Solution Monitoring aborted."));
    const QDir run(directory);
    if (!run.exists())
        return tellFailure(QUserMsg("Directory %1 does not exist.").arg(directory));
    // The engine gets the command only after the wait has succeeded. A failure of either leaves
    // the state as it was.
    if (!waitForSolver(run, &window_) ||
        !engine().runZAQ(yol::QStringActionBuilder("solmon").addParam("directory", run.absolutePath()).getZAQ(), false))
        return;
    watchedFile_ = run.absoluteFilePath(monitorFile);
    setState(monitoring);
}

void SolutionMonitoring::setAutoUpdate(bool isOn) {
    send(isOn ? "> solmon autoupdate=on\n" : "> solmon autoupdate=off\n");
    // The page must be noted before the viewer is shown, or switching off would lead back to the
    // viewer.
    if (isOn)
        pageBeforeUpdates_ = window_.currentPage(AppWindow::views);
    window_.showPage(isOn ? "3D Viewer" : pageBeforeUpdates_);
    setState(isOn ? updating : monitoring);
}

void SolutionMonitoring::checkForEnd() {
    if (QFileInfo::exists(watchedFile_))
        return;
    // Going idle stops the timer first, so that the end is handled once even if the command or the
    // message lets events through.
    setState(idle);
    if (!engine().runZAQ("> solmon gui_wait\n", false))
        return; // the engine tells what went wrong
    MessageHandler::displayMessage(QUserMsg("Solution monitoring has completed."), QMessageBox::Information,
                                   QUserMsg("Info"));
}

void SolutionMonitoring::stopMonitoring() {
    if (state_ == idle)
        return;
    setState(idle);
    send("> solmon stop\n");
}

void SolutionMonitoring::setState(State state) {
    // The lock changes only on the way into or out of updating: from updating to idle it is
    // released, from idle to monitoring it is not touched.
    if ((std::exchange(state_, state) == updating) != (state == updating))
        window_.lockForAutoUpdate(state == updating);
    state == idle ? timer_.stop() : timer_.start();
    const Menus& menus = window_.menus();
    menus.toolBar("Solution Monitoring Tools").setVisible(state != idle);
    menus.action("Monitor Run in Progress").setEnabled(state == idle);
    menus.action("Start Auto Update").setEnabled(state == monitoring);
    menus.action("Update Once").setEnabled(state == monitoring);
    menus.action("Stop Auto Update").setEnabled(state == updating);
}
