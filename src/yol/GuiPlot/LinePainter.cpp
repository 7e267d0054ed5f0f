/*
 * Turns the values of one chart line into pixel coordinates and draws them as a curve, steps, bars
 * or histogram bins, with symbols on top. The constructor settles pen, fill and symbol colour;
 * paint then splits the points into unbroken pieces, thins them to a few for each pixel column and
 * strokes them over a baseline. Values without a place become NaN in PlotArea, and this is what
 * later breaks a curve. The painter and the chart are held by reference, so both must outlive the
 * LinePainter, and the chart's lines must not change meanwhile.
 */
#include "yol/GuiPlot/LinePainter.h"

#include "yol/GuiPlot/AxisScale.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <QPainter>
#include <QPainterPath>

namespace {

// Told apart also by those who confuse red and green.
constexpr QRgb automaticColours[] = {0x0072b2, 0xd55e00, 0x009e73, 0xcc79a7, 0xe69f00, 0x56b4e9, 0x7a4fa3, 0x7f7f7f};
constexpr Qt::PenStyle automaticStyles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine,
                                            Qt::DashDotDotLine};
constexpr int manyPoints = 400; // beyond these, joins are too small to see and too slow to make

// Infinities become NaN too, so callers need to test for NaN alone. The clamp keeps far-off points
// finite, so that a line towards them still leaves the plot in about the right direction.
double drawable(double coordinate) {
    return std::isfinite(coordinate) ? std::clamp(coordinate, -1e7, 1e7) : NAN;
}

// Of the points that follow each other within one column of pixels: the first, the extremes and the last.
QPolygonF reduced(const QPolygonF& points, double pixel) {
    // At most four points remain for each run in a column, in their old order, so the stroke
    // covers the same height. With y = 5, 9, 2, 4, 3 in one column, 5, 9, 2 and 3 stay.
    QPolygonF result;
    for (qsizetype first = 0, end = 0; first < points.size(); first = end) {
        const double column = std::floor(points[first].x() / pixel);
        qsizetype lowest = first, highest = first;
        for (end = first + 1; end < points.size() && std::floor(points[end].x() / pixel) == column; ++end) {
            lowest = points[end].y() < points[lowest].y() ? end : lowest;
            highest = points[end].y() > points[highest].y() ? end : highest;
        }
        // The four indices never decrease, so comparing each with the one before is enough to drop
        // repeats; a run of one point gives one point.
        qsizetype previous = -1;
        for (const qsizetype i : {first, std::min(lowest, highest), std::max(lowest, highest), end - 1}) {
            if (i != std::exchange(previous, i))
                result << points[i];
        }
    }
    return result;
}

// Holds each y until the next x: (0,1), (2,3) becomes (0,1), (2,1), (2,3).
QPolygonF staircase(const QPolygonF& points) {
    QPolygonF steps;
    for (const QPointF& point : points) {
        if (!steps.isEmpty())
            steps << QPointF(point.x(), steps.last().y());
        steps << point;
    }
    return steps;
}

// Corners on the unit circle from the top on; every other one at the radius `inner`.
QPainterPath polygon(int corners, double inner = 1) {
    QPolygonF outline;
    for (int i = 0; i <= corners; ++i) {
        // The last round repeats the first corner to close the outline; `i % corners` gives it the
        // first one's radius as well.
        const double angle = 2 * std::numbers::pi * i / corners;
        outline << QPointF(std::sin(angle), -std::cos(angle)) * (i % corners % 2 ? inner : 1);
    }
    QPainterPath path;
    path.addPolygon(outline);
    return path;
}

// Each stroke runs through the centre to the opposite point. Such shapes enclose no area, so only
// the pen makes them visible.
QPainterPath strokes(std::initializer_list<QPointF> ends) {
    QPainterPath path;
    for (const QPointF& end : ends) {
        path.moveTo(-end);
        path.lineTo(end);
    }
    return path;
}

// Shapes are centred on the origin with a radius of about 1, for paintSymbols to scale. The 0.7 in
// star1 makes its diagonals about as long as its upright strokes.
QPainterPath unitShape(Chart::Symbol symbol) {
    using enum Chart::Symbol;
    QPainterPath path;
    switch (symbol) {
    case none:
        break;
    case ellipse:
        path.addEllipse(QPointF(), 1, 1);
        break;
    case rectangle:
        path.addRect(-1, -1, 2, 2);
        break;
    case diamond:
        return polygon(4);
    case triangle:
        return polygon(3);
    case hexagon:
        return polygon(6);
    case star2:
        return polygon(12, 0.55);
    case cross:
        return strokes({{1, 0}, {0, 1}});
    case xCross:
        return strokes({{1, 1}, {1, -1}});
    case hLine:
        return strokes({{1, 0}});
    case vLine:
        return strokes({{0, 1}});
    case star1:
        return strokes({{1, 0}, {0, 1}, {0.7, 0.7}, {0.7, -0.7}});
    }
    return path;
}

} // namespace

double PlotArea::xOf(double value) const {
    return drawable(rect.left() + x.fraction(value) * rect.width());
}

// Measured from the bottom, as y grows downwards in the painter.
double PlotArea::yOf(double value) const {
    return drawable(rect.bottom() - y.fraction(value) * rect.height());
}

LinePainter::LinePainter(QPainter& painter, const Chart& chart, size_t line)
    : painter_(painter), chart_(chart), line_(chart.lines[line]), pixel_(1 / painter.deviceTransform().m11()) {
    const Chart::LineProperties& properties = line_.properties;
    // A negative index stands for the line's own position in the chart.
    const size_t index = properties.index < 0 ? line : size_t(properties.index);
    // Colours change first and styles only after a full round: index 10 gets colour 2 and style 1.
    // In black and white there is one colour, so the style changes with every index.
    const size_t colours = chart.isBlackAndWhite ? 1 : std::size(automaticColours);
    QColor colour = properties.colour.value_or(QColor(automaticColours[index % colours]));
    symbolColour_ = properties.symbolColour.value_or(colour);
    if (chart.isBlackAndWhite)
        colour = symbolColour_ = Qt::black;
    const Qt::PenStyle style = properties.style.value_or(automaticStyles[index / colours % std::size(automaticStyles)]);
    pen_ = QPen(colour, std::max(chart.lineWidth, 1), style, Qt::SquareCap, Qt::RoundJoin);
    // Pen and symbol colour have their copies by now, so only the fill becomes translucent.
    colour.setAlphaF(0.35f);
    fill_ = properties.isFilled || properties.type == Chart::LineType::bars ? QBrush(colour) : QBrush();
}

// In a histogram, every type but steps separates the bins; steps draw just the outline around them
// all.
bool LinePainter::hasBars() const {
    return isHistogram() ? line_.properties.type != Chart::LineType::steps
                         : line_.properties.type == Chart::LineType::bars;
}

void LinePainter::paint(const PlotArea& area) const {
    // Zero, or the end of the range nearest to it: for a range of 5 to 10 the baseline lies at 5.
    const double baseline = area.yOf(std::clamp(0., area.y.range().min, area.y.range().max));
    const std::vector<QPolygonF> pieces = getPieces(area);
    const double overhang = pen_.widthF() / 2 + 1; // lines along the frame keep their width
    painter_.setClipRect(area.rect.adjusted(-overhang, -overhang, overhang, overhang).toAlignedRect());
    if (isHistogram()) {
        paintBins(area, baseline);
    } else if (hasBars()) {
        paintBars(pieces, baseline);
    } else {
        for (const QPolygonF& piece : pieces) {
            const bool hasSteps = line_.properties.type == Chart::LineType::steps;
            paintCurve(reduced(hasSteps ? staircase(piece) : piece, pixel_), baseline);
        }
    }
    // Symbols come after the clipping, so that one on the frame is drawn whole.
    painter_.setClipping(false);
    paintSymbols(pieces, area.rect);
}

void LinePainter::paintSample(const QRectF& rect) const {
    painter_.setPen(pen_);
    painter_.setBrush(fill_);
    // A histogram may have bars without a fill, so hasBars is asked as well.
    if (hasBars() || fill_ != QBrush())
        painter_.drawRect(rect.adjusted(0, rect.height() / 4, 0, -rect.height() / 4));
    else
        painter_.drawLine(QLineF(rect.left(), rect.center().y(), rect.right(), rect.center().y()));
    paintSymbols({QPolygonF({rect.center()})}, rect);
}

std::vector<QPolygonF> LinePainter::getPieces(const PlotArea& area) const {
    const std::vector<double>& edges = chart_.binEdges;
    const size_t count = std::min(isHistogram() ? edges.size() - 1 : line_.x.size(), line_.y.size());
    std::vector<QPolygonF> pieces;
    // Starts as broken so that the first valid point opens a piece. Hence no piece is empty, which
    // paintCurve relies on, and several gaps in a row make one break: y = 1, 2, NaN, NaN, 4 gives
    // pieces of two points and one.
    bool isBroken = true;
    for (size_t i = 0; i < count; ++i) {
        const double x = isHistogram() ? (area.xOf(edges[i]) + area.xOf(edges[i + 1])) / 2 : area.xOf(line_.x[i]);
        const double y = area.yOf(line_.y[i]);
        const bool wasBroken = std::exchange(isBroken, std::isnan(x + y));
        if (isBroken)
            continue;
        if (wasBroken)
            pieces.emplace_back();
        pieces.back() << QPointF(x, y);
    }
    return pieces;
}

// Needs at least one point. The fill reaches from the curve to the baseline and is drawn first,
// without a pen, so that the line lies over it.
void LinePainter::paintCurve(const QPolygonF& points, double baseline) const {
    if (fill_ != QBrush()) {
        QPolygonF region = points;
        region << QPointF(points.last().x(), baseline) << QPointF(points.first().x(), baseline);
        painter_.save();
        painter_.setRenderHint(QPainter::Antialiasing, points.size() < manyPoints);
        painter_.setPen(Qt::NoPen);
        painter_.setBrush(fill_);
        painter_.drawPolygon(region);
        painter_.restore();
    }
    painter_.setPen(pen_);
    if (points.size() == 1) { // between two gaps, where a dot as wide as the line would be overlooked
        painter_.setPen(QPen(pen_.brush(), 3 * pen_.widthF(), pen_.style(), Qt::RoundCap));
        painter_.drawPoint(points.first());
    } else if (points.size() < manyPoints || pen_.style() != Qt::SolidLine) {
        painter_.drawPolyline(points);
    } else {
        // Separate segments have no joins to compute. Dashed lines stay a polyline above, since
        // the pattern would start anew with each segment.
        QList<QLineF> segments;
        for (qsizetype i = 1; i < points.size(); ++i)
            segments << QLineF(points[i - 1], points[i]);
        painter_.drawLines(segments);
    }
}

void LinePainter::paintBars(const std::vector<QPolygonF>& pieces, double baseline) const {
    // The closest neighbours set the width for all bars, so that these keep apart: at 10 units,
    // bars are 7 wide. The start value limits them to 42, also for a lone point.
    double spacing = 60;
    for (const QPolygonF& piece : pieces) {
        for (qsizetype i = 1; i < piece.size(); ++i)
            spacing = std::min(spacing, std::abs(piece[i].x() - piece[i - 1].x()));
    }
    const double width = 0.7 * spacing;
    const bool areSticks = width < 2 * pen_.widthF();
    QPen pen = pen_;
    // The square cap of pen_ would lengthen sticks beyond the value and the baseline.
    pen.setCapStyle(Qt::FlatCap);
    painter_.setPen(pen);
    painter_.setBrush(fill_);
    for (const QPolygonF& piece : pieces) {
        for (const QPointF& top : reduced(piece, pixel_)) {
            if (areSticks)
                painter_.drawLine(QPointF(top.x(), baseline), top);
            else
                painter_.drawRect(QRectF(top.x() - width / 2, top.y(), width, baseline - top.y()).normalized());
        }
    }
}

void LinePainter::paintBins(const PlotArea& area, double baseline) const {
    const std::vector<double>& edges = chart_.binEdges;
    QPolygonF outline;
    for (size_t i = 0; i < std::min(edges.size() - 1, line_.y.size()); ++i) {
        const double left = area.xOf(edges[i]), right = area.xOf(edges[i + 1]), y = area.yOf(line_.y[i]);
        if (std::isnan(left + right))
            continue;
        // With bars, each bin returns to the baseline, which draws the sides between bins.
        // Otherwise the outline goes from top to top: heights 3 and 5 give 0, 3, 3, 5, 5, 0.
        if (outline.isEmpty() || hasBars())
            outline << QPointF(left, baseline);
        // A bin without a valid height lies flat on the baseline, so the outline stays in one
        // piece.
        const double top = std::isnan(y) ? baseline : y;
        outline << QPointF(left, top) << QPointF(right, top);
    }
    if (outline.isEmpty())
        return;
    outline << QPointF(outline.last().x(), baseline);
    paintCurve(reduced(outline, pixel_), baseline);
}

void LinePainter::paintSymbols(const std::vector<QPolygonF>& pieces, const QRectF& area) const {
    if (line_.properties.symbol == Chart::Symbol::none)
        return;
    const double radius = std::max(chart_.symbolSize, 2) / 2.;
    // The path is scaled rather than the painter, so the pen keeps its own width.
    const QPainterPath shape = QTransform::fromScale(radius, radius).map(unitShape(line_.properties.symbol));
    painter_.setPen(QPen(symbolColour_.darker(140), 1 + radius / 10));
    painter_.setBrush(symbolColour_);

    // Of the symbols that would nearly cover each other, one is enough.
    const double cell = std::max(pixel_, radius / 2);
    // The margin of one cell admits points on the frame despite rounding. Points outside are
    // skipped below, which keeps the grid index in range.
    const QRectF bounds = area.adjusted(-cell, -cell, cell, cell);
    const size_t columns = size_t(bounds.width() / cell) + 1;
    std::vector<bool> isTaken(columns * (size_t(bounds.height() / cell) + 1));
    for (const QPolygonF& piece : pieces) {
        for (const QPointF& point : piece) {
            if (!bounds.contains(point))
                continue;
            const QPointF place = (point - bounds.topLeft()) / cell;
            // This is a reference into the vector, not a bool, so the assignment below marks the
            // cell in the grid.
            auto taken = isTaken[size_t(place.y()) * columns + size_t(place.x())];
            if (!taken)
                painter_.drawPath(shape.translated(point));
            taken = true;
        }
    }
}
