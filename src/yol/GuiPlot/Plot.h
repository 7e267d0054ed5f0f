#pragma once

#include "yol/GuiPlot/Chart.h"

#include <QWidget>
#include <utility>

// The widget that shows a chart: one of the engine,
//
//     plot->setChart(Chart::from(yol::ChartMessage(answerToChartViewData)));
//
// or lines of the caller's own:
//
//     plot->clearLines();
//     plot->setXLabel("T [ K ]");
//     plot->addLine("Density", temperatures, densities);
//
// It redraws by itself after every change.
class Plot : public QWidget {
  public:
    explicit Plot(QWidget* parent = nullptr, const char* name = nullptr);

    const Chart& chart() const { return chart_; }
    void setChart(Chart);
    void clear() { setChart({}); }

    void setXLabel(const QString&);
    void setYLabel(const QString&);
    void clearLines();
    // FLT_MAX, NaN and infinite values break the line.
    void addLine(const QString& name, const std::vector<float>& x, const std::vector<float>& y,
                 const Chart::LineProperties& = {});

    // Minimum and maximum as shown.
    std::pair<double, double> getXAxisRanges() const;
    std::pair<double, double> getYAxisRanges() const;

    // Black on white: laid out for the one size and enlarged to the other. Null when there is no memory for it.
    static QImage print(const Chart&, QSize image, QSize layout);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

  protected:
    void paintEvent(QPaintEvent*) override;

  private:
    Chart chart_;
};
