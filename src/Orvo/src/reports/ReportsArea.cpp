/*
 * Connects the views of tables, comments, the report and the probe with the main window. Each
 * plugIn function creates its widgets, provides commands under fixed names, and ties the widgets
 * to the signals of the window. The parts work together through these commands: making or
 * publishing a report, for instance, first runs "sendPendingComment", so that text still being
 * typed is part of it. The widgets are captured as pointers and must live as long as the commands
 * can be run.
 */
#include "Orvo/src/reports/ReportsArea.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/reports/CommentView.h"
#include "Orvo/src/reports/ProbeWindow.h"
#include "Orvo/src/reports/PublishReportDialog.h"
#include "Orvo/src/reports/ReportEditors.h"
#include "Orvo/src/reports/ReportView.h"
#include "Orvo/src/reports/TableView.h"
#include "Orvo/src/reports/ViewCaseFilterWgt.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiViewer/ViewerWindow.h"

#include <memory>

namespace {

bool isComment(const QString& path) {
    return QStringUtils::getTypeFromPath(path) == "COMMENT";
}

void plugInTablesAndComments(MainWindowIF& window) {
    auto* tables = new TableView;
    auto* comments = new CommentView;
    window.addPage(MainWindowIF::views, "Table Viewer", tables);
    window.addPage(MainWindowIF::views, "Comment Viewer", comments);

    // Shared by the two commands below, as each lambda is a copy: "newInViewerWorkspace" stores
    // the path, and the next "editInViewerWorkspace" takes it.
    const auto created = std::make_shared<QString>(); // is what the user goes on typing into
    const auto edit = [=](const QString& path) {
        isComment(path) ? comments->editComment(path) : tables->editTable(path);
        mainWindow().showPage(isComment(path) ? "Comment Viewer" : "Table Viewer");
        // The exchange empties the stored path whichever object is opened, so typing starts just
        // once, and only if the new object is the next one to be opened.
        if (path == std::exchange(*created, {}))
            isComment(path) ? comments->startTyping() : tables->startTyping();
    };
    const auto commitTyping = [=] {
        tables->commitTyping();
        comments->sendCommentZAQ();
    };
    window.provide("editInViewerWorkspace", edit);
    window.provide("newInViewerWorkspace", [created](const QString& path) {
        *created = path;
        // Setting the parameter is all that is done here; the editor is opened by the separate
        // command "editInViewerWorkspace".
        engine().setParameters({{path, {{isComment(path) ? "Comment Exists" : "Table Exists", "True"}}}});
    });
    // An object that is not the one on display needs nothing. An empty path takes the closed one
    // out of its view.
    window.provide("closeInViewerWorkspace", [=](const QString& path) {
        if (path == tables->tablePath())
            tables->editTable({});
        if (path == comments->commentPath())
            comments->editComment({});
    });
    window.provide("sendPendingComment", [commitTyping](const QString&) { commitTyping(); });
    // Typed text is committed before the cases close, while the objects it belongs to are still
    // there.
    QObject::connect(&window, &MainWindowIF::aboutToCloseCases, tables, commitTyping);
}

void plugInReportView(MainWindowIF& window) {
    auto* view = new ReportView;
    window.addPage(MainWindowIF::views, "Report Viewer", view);
    // The order matters. The typed text must reach the engine first, and the preview must be
    // marked as requested before the page is shown, since the change of page calls
    // refreshIfNeeded, which would otherwise start a second report.
    window.provide("generatingNewReport", [view](const QString&) {
        mainWindow().run("sendPendingComment");
        view->clearPreview();
        mainWindow().showPage("Report Viewer");
    });
    window.provide("publishReport", [](const QString&) {
        mainWindow().run("sendPendingComment");
        runPublishReportDialog(&mainWindow());
    });
    // Makes a report only when its page is the current one, so that loading results behind another
    // page costs nothing until the user turns to it.
    const auto refreshInSight = [view] {
        if (mainWindow().currentPage(MainWindowIF::views) == "Report Viewer")
            view->refreshIfNeeded();
    };
    QObject::connect(&window, &MainWindowIF::aboutToCloseCases, view, &ReportView::resetView);
    QObject::connect(&window, &MainWindowIF::resultsLoaded, view, &ReportView::resetView);
    // Queued, so it runs after the direct call of resetView for the same signal; refreshIfNeeded
    // then finds the marks cleared and asks for a report of the new results.
    QObject::connect(&window, &MainWindowIF::resultsLoaded, view, refreshInSight, Qt::QueuedConnection);
    QObject::connect(&window, &MainWindowIF::pageChanged, view, refreshInSight, Qt::QueuedConnection);
}

void plugInProbe(MainWindowIF& window) {
    auto* probe = new ProbeWindow;
    probe->hide();
    // The cast is unchecked and relies on the viewer window being a direct child of an
    // ObjectWorkspace.
    static_cast<ObjectWorkspace*>(ViewerWindow::instance()->parentWidget())->addPanel(probe);
    const auto show = [probe](const QString&) {
        mainWindow().showPage("3D Viewer");
        probe->show();
    };
    window.provide("showProbeTool", show);
    // From "1,2.5,3|Temperature|Case 1" the point becomes 1, 2.5, 3, the variable "Temperature"
    // and the case "Case 1". The last section runs to the end of the text, so a '|' in the case
    // name is kept. A part that is no number counts as 0.
    window.provide("probePoint", [probe, show](const QString& text) {
        std::vector<float> point;
        for (const QString& number : text.section('|', 0, 0).split(','))
            point.push_back(number.toFloat());
        show({});
        probe->setPointToProbe(point, text.section('|', 1, 1), text.section('|', 2));
    });
    QObject::connect(&window, &MainWindowIF::aboutToCloseCases, probe, &ProbeWindow::reset);
    QObject::connect(&window, &MainWindowIF::aboutToPlayTimesteps, probe, &ProbeWindow::hideValue);
    QObject::connect(&window, &MainWindowIF::autoUpdateLockChanged, probe, &QWidget::setDisabled);
}

void plugInCaseFilters(MainWindowIF& window) {
    // The viewports are counted from 1. Each gets a filter of its own in its caption.
    for (const int viewport : {1, 2, 3, 4}) {
        auto* filter = new ViewCaseFilterWgt(viewport);
        ViewerWindow::instance()->addCaptionWidget(viewport, filter);
        QObject::connect(&window, &MainWindowIF::panelsUpdated, filter, &ViewCaseFilterWgt::updateVisibility);
        QObject::connect(&window, &MainWindowIF::aboutToPlayTimesteps, filter, &ViewCaseFilterWgt::hideTime);
    }
}

} // namespace

void plugInReports(MainWindowIF& window) {
    registerReportEditors();
    plugInTablesAndComments(window);
    plugInReportView(window);
    plugInProbe(window);
    plugInCaseFilters(window);
}
