/*
 * Connects the chart views with the main window. One view is a page that follows the edited chart,
 * while a controller keeps further windows by chart path. Commands arrive with a path, which is
 * first reduced to that of its chart, so a series or line leads to the chart it belongs to. When
 * the panels are updated, the controller refreshes its windows and removes those whose chart is
 * gone.
 */
#include "Orvo/src/charts/ChartsArea.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/charts/ChartEditor.h"
#include "Orvo/src/charts/ChartPicture.h"
#include "Orvo/src/charts/ChartView.h"
#include "Orvo/src/editors/Editors.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/Workspaces.h"
#include "yol/GuiPlot/Plot.h"
#include "yol/GuiProxy/EngineInterface.h"

namespace {

// At most one window for each chart, until that chart is deleted.
class ChartViewController : public QObject {
  public:
    using QObject::QObject;

    void addChart(const QString& path) {
        if (path.isEmpty())
            return;
        // A reference into the map: for a new path the entry is created as null, and the
        // assignment below fills it. A second call for the same chart finds the window and just
        // brings it to the front.
        PanelWindow*& window = windows_[path];
        if (!window) {
            window =
                new PanelWindow(&mainWindow(), QUserMsg("Chart Viewer - %1").arg(QStringUtils::getNameFromPath(path)));
            auto* view = new ChartView(window);
            view->setChartPath(path);
            window->setWidget(view);
            window->layout()->setContentsMargins({});
            window->setCharWidth(80);
            window->setCharHeight(30);
        }
        window->show();
        window->raise();
        window->activateWindow();
    }

    void updateAllCharts() {
        // Goes through a copy, because erasing from the map would invalidate the iterator of the
        // loop.
        for (const auto& [path, window] : std::map(windows_))
            if (engine().doesObjectExist(path)) {
                static_cast<ChartView*>(window->getWidget())->updateZAQ();
            } else {
                windows_.erase(path);
                window->hide();
                // Deletion waits for the event loop, so the window is hidden at once and its entry
                // erased before; a later chart of the same name gets a new window.
                window->deleteLater();
            }
    }

  private:
    std::map<QString, PanelWindow*> windows_;
};

void printChart(ChartView& view) {
    if (view.getChartPath().isEmpty() || !engine().doesObjectExist(view.getChartPath()))
        return MessageHandler::displayMessage(QUserMsg("There is no chart to show."));
    // getPlot() reads the chart first if it is stale, so the size is taken from an up-to-date
    // plot.
    saveChartPicture(&mainWindow(), view.getChartPath(), view.getPlot().size());
}

} // namespace

void plugInCharts(MainWindowIF& window) {
    registerEditor("CHART",
                   [](QWidget* parent, const QString&, const QString& name) { return new ChartEditor(parent, name); });
    auto* page = new ObjectWorkspace(nullptr, "Chart Viewer");
    auto* view = new ChartView(page, true);
    page->addPanel(view);
    window.addPage(MainWindowIF::views, "Chart Viewer", page);
    const auto showChart = [view](const QString& path) {
        // This also runs whenever another object is edited. A path outside the charts leaves the
        // page with its chart and doesn't bring it to the front.
        if (ChartView::chartPathOf(path).isEmpty())
            return;
        view->setChartPath(path);
        mainWindow().showPage("Chart Viewer");
    };
    window.provide("showChart", showChart);
    window.provide("editedObjectChanged", showChart);
    window.provide("printChart", [view](const QString&) { printChart(*view); });

    // The main window is its parent and so deletes it; until then the lambda below can use the
    // pointer.
    auto* windows = new ChartViewController(&window);
    window.provide("showChartInViewer",
                   [windows](const QString& path) { windows->addChart(ChartView::chartPathOf(path)); });
    QObject::connect(&window, &MainWindowIF::panelsUpdated, windows, &ChartViewController::updateAllCharts);
}
