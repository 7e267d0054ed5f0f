/*
 * Sends charts as text messages through QtServicesInterface, the data of a chart going ahead of
 * the command to show or print it. One shared instance remembers the path of the current chart,
 * not the object, and looks it up anew at each use. While nothing is shown, a change of chart is
 * only remembered.
 */
#include "Corvane/src/charts/ChartViewer.h"

#include "Corvane/src/charts/ChartDataGenerator.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "yol/ChartChannel/QtServicesInterface.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/YOLFile.h"

namespace yol {

static void send(const std::string& text) {
    QtServicesInterface::instance().sendMessage(text);
}

ChartViewer& ChartViewer::instance() {
    static ChartViewer viewer;
    return viewer;
}

void ChartViewer::setChart(const ChartZAQObject& chart) {
    path_ = chart.getPath();
    if (isShown_)
        send(">ChartData" + getChartData(chart));
}

ChartZAQObject& ChartViewer::getChart() const {
    const std::vector<ChartZAQObject*> charts = ChartZAQObject::getAll();
    if (charts.empty())
        throw data::notFound(UserMsg("There is no chart."));
    // A path that matches none, for example because it was never set, gives the last chart of the
    // list.
    const auto shown = std::ranges::find(charts, path_, &ZAQObject::getPath);
    return shown == charts.end() ? *charts.back() : **shown;
}

void ChartViewer::show() {
    if (!ChartZAQObject::getAll().empty())
        send(">ChartData" + getChartData(getChart()));
    send(">Show");
    isShown_ = true;
}

void ChartViewer::hide() {
    if (std::exchange(isShown_, false))
        send(">Hide");
}

// Everything is sent each time: Graphel may have been started anew.
void ChartViewer::print(ChartZAQObject& chart, ChartMessage parameters) {
    for (const auto& [name, value] : {std::pair("Filename", "Chart"),
                                      {"X Size", "800"},
                                      {"Y Size", "800"},
                                      {"Format", "png"},
                                      {"BandW", "false"},
                                      {"Factor", "1"}}) {
        // An empty value counts as missing too.
        if (parameters.get(name).empty())
            parameters.set(name, value);
    }
    parameters.set("Filename", YOLFile::getFilePath(parameters.get("Filename")));
    // Forced, as a time chart would otherwise only note that it needs a refresh, and the message
    // below carries the numbers.
    chart.getChartUpdater().updateChart(true);
    send(">ChartData" + getChartData(chart));
    send(">PrintParams " + parameters.getText());
    send(">Print");
}

} // namespace yol
