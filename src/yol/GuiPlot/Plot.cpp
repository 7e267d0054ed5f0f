/*
 * A widget that keeps a chart and shows it through ChartPainter. Changes to the chart only request
 * a repaint; a new ChartPainter is made for each painting and each question about the ranges, so
 * no layout is stored that could become outdated. Pictures take the same way, but from a chart
 * that is passed in.
 */
#include "yol/GuiPlot/Plot.h"

#include "yol/GuiPlot/ChartPainter.h"
#include "yol/Utilities/FloatUtilities.h"

#include <QPainter>

namespace {

constexpr int dotsPerMetre = 3780; // 96 an inch, so that a picture is the same with any screen and without one

// Invalid values become NaN instead of being left out, so that x and y still pair up by index and
// LinePainter breaks the line there.
std::vector<double> withBreaks(const std::vector<float>& values) {
    std::vector<double> result;
    for (const float value : values)
        result.push_back(yol::FloatUtilities::isValidFloat(value) ? value : NAN);
    return result;
}

std::pair<double, double> endsOf(const AxisScale& scale) {
    return {scale.range().min, scale.range().max};
}

} // namespace

Plot::Plot(QWidget* parent, const char* name) : QWidget(parent) {
    setObjectName(name);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);
}

void Plot::setChart(Chart chart) {
    chart_ = std::move(chart);
    update();
}

void Plot::setXLabel(const QString& label) {
    chart_.x.label = label;
    update();
}

void Plot::setYLabel(const QString& label) {
    chart_.y.label = label;
    update();
}

void Plot::clearLines() {
    chart_.lines.clear();
    update();
}

void Plot::addLine(const QString& name, const std::vector<float>& x, const std::vector<float>& y,
                   const Chart::LineProperties& properties) {
    chart_.lines.push_back({name, withBreaks(x), withBreaks(y), properties});
    update();
}

// Uses the same chart, size and device as paintEvent, so the ends match the drawn axis, even
// before a pending repaint.
std::pair<double, double> Plot::getXAxisRanges() const {
    return endsOf(ChartPainter(chart_, size(), this).xScale());
}

std::pair<double, double> Plot::getYAxisRanges() const {
    return endsOf(ChartPainter(chart_, size(), this).yScale());
}

QImage Plot::print(const Chart& chart, QSize size, QSize layout) {
    QImage image(size, QImage::Format_RGB32);
    if (image.isNull())
        return image;
    image.setDotsPerMeterX(dotsPerMetre);
    image.setDotsPerMeterY(dotsPerMetre);
    image.fill(Qt::white);
    QPainter painter(&image);
    // The chart is laid out for `layout` and enlarged to `size`, texts and lines included: 400 x
    // 300 on 800 x 600 doubles everything. Neither side of `layout` may be zero.
    painter.scale(double(size.width()) / layout.width(), double(size.height()) / layout.height());
    ChartPainter(chart, layout, &image).paint(painter, Qt::black, Qt::white);
    painter.end();
    return image;
}

QSize Plot::sizeHint() const {
    return QSize(32, 24) * fontMetrics().height();
}

QSize Plot::minimumSizeHint() const {
    return QSize(12, 10) * fontMetrics().height();
}

void Plot::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    ChartPainter(chart_, size(), this).paint(painter, palette().color(QPalette::Text), palette().color(QPalette::Base));
}
