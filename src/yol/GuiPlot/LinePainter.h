#pragma once

#include "yol/GuiPlot/Chart.h"

#include <QPen>
#include <QPolygonF>
#include <vector>

class AxisScale;
class QPainter;

// The rectangle within the axes of a chart.
struct PlotArea {
    QRectF rect;
    const AxisScale& x;
    const AxisScale& y;

    // Not finite for a value that has no place.
    double xOf(double value) const;
    double yOf(double value) const;
};

// Draws one line of a chart. The time depends on the pixels rather than on the points.
class LinePainter {
  public:
    LinePainter(QPainter&, const Chart&, size_t line);

    void paint(const PlotArea&) const;
    void paintSample(const QRectF&) const; // for the legend

  private:
    bool isHistogram() const { return !chart_.binEdges.empty(); }
    bool hasBars() const;
    std::vector<QPolygonF> getPieces(const PlotArea&) const; // between the breaks
    void paintCurve(const QPolygonF&, double baseline) const;
    void paintBars(const std::vector<QPolygonF>& pieces, double baseline) const;
    void paintBins(const PlotArea&, double baseline) const;
    void paintSymbols(const std::vector<QPolygonF>& pieces, const QRectF& area) const;

    QPainter& painter_;
    const Chart& chart_;
    const Chart::Line& line_;
    QPen pen_;
    QBrush fill_;
    QColor symbolColour_;
    double pixel_; // of the device, in the painter's units
};
