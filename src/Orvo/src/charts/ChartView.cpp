/*
 * Draws one chart from data that the engine sends as a message, and reads it again after an
 * update. An update marks the view as stale, and read() follows at once if the view is visible,
 * otherwise when it is shown or its plot is asked for. The chart that was chosen and the one shown
 * are kept apart, because a page may fall back to another chart while the chosen one doesn't
 * exist.
 */
#include "Orvo/src/charts/ChartView.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "yol/ChartChannel/ChartMessage.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiPlot/Plot.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiUtilities/QUserMsg.h"

ChartView::ChartView(QWidget* parent, bool isPage)
    : ZAQObjectWidget(parent), showsAny_(isPage), name_(new QLabel(this)), hint_(new QLabel(this)),
      refreshNotice_(new QLabel), refreshRow_(new QWidget(this)), plot_(new Plot(this, "Chart View")) {
    setHelpId("Chart View");
    name_->setTextFormat(Qt::RichText);
    name_->setMargin(4);
    name_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    name_->setHidden(!isPage);
    hint_->setText(QUserMsg("There is no chart to show."));
    hint_->setAlignment(Qt::AlignCenter);
    hint_->setEnabled(false);

    auto* refresh = new QPushButton(yol::getIcon("refresh"), QUserMsg("Refresh"));
    refresh->setAutoDefault(false);
    connect(refresh, &QPushButton::clicked, this,
            [this] { sendZAQ(yol::QStringActionBuilder("chart").addParam("refresh", path_).getZAQ()); });
    connect(&mainWindow(), &MainWindowIF::autoUpdateLockChanged, refresh, &QWidget::setDisabled);
    auto* row = new QHBoxLayout(refreshRow_);
    row->setContentsMargins(4, 0, 4, 4);
    row->addWidget(refresh);
    row->addWidget(refreshNotice_, 1);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(name_);
    layout->addWidget(refreshRow_);
    layout->addWidget(plot_, 1);
    layout->addWidget(hint_, 1);
    refreshRow_->hide();
    plot_->hide();
}

QString ChartView::chartPathOf(const QString& path) {
    return path.startsWith("/CHART:") ? path.section('/', 0, 1) : QString();
}

void ChartView::setChartPath(const QString& path) {
    chosen_ = chartPathOf(path);
    showChart(chosen_);
    updateZAQ();
}

// Data and plot are cleared only when the path changes. Without that, a new chart that has no data
// yet would appear with the curves of the former one.
void ChartView::showChart(const QString& path) {
    if (std::exchange(path_, path) != path_) {
        data_.clear();
        plot_->clear();
    }
}

// Reads even while the view is hidden, so a caller such as the printing gets the present state.
const Plot& ChartView::getPlot() {
    if (isStale_)
        read();
    return *plot_;
}

void ChartView::doUpdateZAQ() {
    isStale_ = true;
    if (isVisible())
        read();
}

void ChartView::showEvent(QShowEvent* event) {
    ZAQObjectWidget::showEvent(event);
    if (isStale_ && engine().isIdle()) // else an update follows the work
        read();
}

void ChartView::read() {
    // Reset first, so an update that arrives during the queries below marks the view as stale
    // again.
    isStale_ = false;
    const bool isThere = !chosen_.isEmpty() && engine().doesObjectExist(chosen_);
    const QStringVector others = showsAny_ && !isThere ? engine().getObjectPathsByType("CHART") : QStringVector();
    // Has to come before the query, which uses path_. With no other chart to fall back to, the
    // chosen path stays, even if nothing exists there.
    showChart(others.empty() ? chosen_ : others.back());
    const bool exists = isThere || !others.empty();
    std::string data = exists ? engine().sendLongQuery("chart view data, " + path_) : std::string();
    name_->setText(exists ? "<b>" + QStringUtils::getNameFromPath(path_).toHtmlEscaped() + "</b>" : QString());
    hint_->setVisible(!exists);
    plot_->setVisible(exists);
    // A chart over time is computed only when the user asks for it.
    const bool isOutOfDate = exists && data.empty();
    refreshRow_->setVisible(isOutOfDate ||
                            (exists && engine().getObjectParamValueByPath(path_, "Chart Type") == "Time"));
    refreshNotice_->setText(isOutOfDate ? QUserMsg("<b>To update the Chart, press Refresh</b>").str() : QString());
    // An outdated chart keeps the plot it had, with the notice above it. Equal data save building
    // the same plot again. For a chart that has just been deleted, the data are empty and differ
    // from the old ones, so the plot is emptied.
    if (isOutOfDate || data == data_)
        return;
    data_ = std::move(data);
    plot_->setChart(exists ? Chart::from(yol::ChartMessage(data_)) : Chart());
}
