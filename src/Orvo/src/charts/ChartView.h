#pragma once

#include "yol/GuiWidgets/ZAQObjectWidget.h"

class Plot;
class QLabel;

// Shows a chart of the engine, and follows it with every updateZAQ():
//
//     auto* view = new ChartView(parent);
//     view->setChartPath("/CHART:Blade Loading Chart");
//     workspace->addPanel(view);
//
// While it is out of sight it asks for nothing.
class ChartView : public ZAQObjectWidget {
    Q_OBJECT
  public:
    // isPage: with the chart's name above; while its chart doesn't exist it shows another.
    explicit ChartView(QWidget* parent = nullptr, bool isPage = false);

    void setChartPath(const QString& path); // also that of a series or a line; empty for none
    const QString& getChartPath() const { return path_; }
    const Plot& getPlot(); // up to date

    static QString chartPathOf(const QString& path); // empty for what belongs to no chart

  protected:
    void doUpdateZAQ() override;
    void showEvent(QShowEvent* event) override;

  private:
    void read();
    void showChart(const QString& path);

    const bool showsAny_;
    QString chosen_, path_; // path_: that is shown
    std::string data_;      // as the engine has described the chart
    bool isStale_ = false;
    QLabel *name_, *hint_, *refreshNotice_;
    QWidget* refreshRow_;
    Plot* plot_;
};
