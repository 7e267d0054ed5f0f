/*
 * Shows the preview of the report together with a tool bar and a notice that the preview is
 * outdated. The view starts a report through the command "refreshReport"; clearPreview marks it as
 * requested and awaited, and updatePanels fetches the result once the engine is idle. resetView
 * drops both marks, so that the next refreshIfNeeded asks again.
 */
#include "Orvo/src/reports/ReportView.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/reports/TextTools.h"
#include "yol/GuiApplication/HtmlView.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QLabel>
#include <QToolBar>

ReportView::ReportView()
    : ObjectWorkspace(nullptr, "Report View"), preview_(new HtmlView),
      notice_(new QLabel(QUserMsg("<b>To update the Report, press Refresh</b>"))) {
    QToolBar* bar = makeToolBar(this, "Report View Options",
                                {{"Refresh", "refresh", [] { mainWindow().run("refreshReport"); }},
                                 {"Publish", "publish", [] { mainWindow().run("publishReport"); }},
                                 {},
                                 {"Enlarge preview text", "format-font-size-more", [this] { zoom(1); }},
                                 {"Shrink preview text", "format-font-size-less", [this] { zoom(-1); }}});
    for (const auto& [name, tip] :
         {std::pair{"Refresh", "Refresh report preview"}, {"Publish", "Save report as HTML or Text"}}) {
        // The actions are found by the names given to makeToolBar above, so both places must
        // agree.
        auto* tool = bar->findChild<QAction*>(name);
        tool->setToolTip(QUserMsg(tip));
        static_cast<QToolButton*>(bar->widgetForAction(tool))->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    }
    notice_->setMargin(4);
    notice_->hide();
    addToLayout(bar);
    addToLayout(notice_);
    addToLayout(preview_);
}

// Does not set wasRequested_ itself; clearPreview does so when a report is being made, however
// that was started.
void ReportView::refreshIfNeeded() {
    if (!wasRequested_)
        mainWindow().run("refreshReport");
    noticeChanges();
}

void ReportView::clearPreview() {
    wasRequested_ = isAwaited_ = true;
    preview_->setHtml({});
}

void ReportView::resetView() {
    wasRequested_ = isAwaited_ = false;
    preview_->setHtml({});
    // Taking away all the steps brings the zoom back to 0, the normal size.
    zoom(-zoomSteps_);
}

// When the engine has failed it has told why; asking again would only repeat that.
void ReportView::updatePanels() {
    // The engine is tested first, so the mark survives updates that come while it is busy. The
    // exchange clears it, and the preview is fetched once for each request.
    if (engine().isIdle() && std::exchange(isAwaited_, false))
        preview_->setHtml(getReportPreviewData());
    noticeChanges();
}

void ReportView::noticeChanges() {
    if (!isVisible() || !engine().isIdle())
        return; // an update follows
    // The query is sent only for a preview that was requested and has arrived; otherwise the
    // notice is hidden without asking the engine.
    notice_->setVisible(wasRequested_ && !isAwaited_ &&
                        QStringUtils::isTrue(engine().sendQuery("report preview is outdated")));
}

// The steps are kept from 0 to 31, which gives factors from 1 to 4.1; 5 steps, for example, give
// 1.5. The text never gets smaller than its normal size.
void ReportView::zoom(int steps) {
    static constexpr int mostSteps = 31;
    zoomSteps_ = std::clamp(zoomSteps_ + steps, 0, mostSteps);
    preview_->setZoomFactor(1 + 0.1 * zoomSteps_);
}
