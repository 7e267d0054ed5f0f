#pragma once

#include "yol/GuiPlot/AxisScale.h"
#include "yol/GuiPlot/Chart.h"

#include <optional>
#include <QFontMetricsF>

class QPainter;
class QPaintDevice;
struct PlotArea;

// Lays a chart out for a size and draws it, on the screen and in pictures alike. Texts get the room that they need:
// titles wrap, ticks thin out, and the plot area takes the rest. In a small chart the largest texts shrink until that
// is at least half of the picture, and both axes have two labels, without which they tell nothing.
class ChartPainter {
  public:
    ChartPainter(const Chart&, QSizeF size, const QPaintDevice*); // the chart must outlive it

    void paint(QPainter&, const QColor& text, const QColor& background) const;

    const AxisScale& xScale() const { return *x_; }
    const AxisScale& yScale() const { return *y_; }
    QRectF plotArea() const { return area_; }

  private:
    void layOut(QSizeF size);
    bool haveAxesTwoLabels() const;
    bool hasPlotRoom(QSizeF size) const;
    double pixelSizeOf(const QFont&) const;
    QFont sized(QFont) const;
    QFontMetricsF metrics(const QFont&) const;
    double heightOf(const QString& text, const QFont&, double width) const;
    QRectF takeText(QRectF& free, Qt::Edge, const QString& text, const QFont&) const;
    QString fitAxisTitle(const Chart::Axis&, double length) const;
    double widestLabel(const AxisScale&) const;
    void layOutAxes(const QRectF& free);
    QSizeF layOutLegendEntries(QSizeF room, bool inRows);
    void takeLegendOutside(QRectF& free);
    void alignLegendOutside();
    void placeLegendInside();

    void paintGrid(QPainter&, const PlotArea&, const QColor& text) const;
    void paintAxes(QPainter&, const PlotArea&, const QColor& text) const;
    void paintTitles(QPainter&) const;
    void paintLegend(QPainter&, const QColor& text, const QColor& background) const;

    const Chart& chart_;
    const QPaintDevice* device_;
    std::optional<Chart::Range> xData_, yData_;
    double largestText_; // in pixels
    QRectF bounds_;
    double gap_ = 0; // between things
    std::optional<AxisScale> x_, y_;
    QRectF area_, title_, xLabel_, yLabel_, legend_;
    std::vector<QRectF> legendEntries_; // within the legend, one for each line
};
