/*
 * Lays out a chart for a given size and paints it. The constructor finds the ranges of the data
 * once, then repeats the layout with smaller text until the plot has enough room and both axes
 * have two labels. A layout cuts strips for the title, an outside legend and the axis titles off
 * the free rectangle and gives the rest to the axes. paint() uses the stored rectangles and scales
 * and changes none of them. Measuring and painting must use the same fonts, flags and gaps, or
 * texts leave the places kept for them.
 */
#include "yol/GuiPlot/ChartPainter.h"

#include "yol/GuiPlot/LinePainter.h"

#include <algorithm>
#include <cmath>
#include <QPainter>

namespace {

// Shared by measuring and drawing, so that the lines break at the same words in both.
constexpr int wrapped = Qt::AlignCenter | Qt::TextWordWrap;
constexpr double sampleLength = 1.8; // of a line in the legend, in heights of its text

// The range of the values that have a place on an axis.
struct Extent {
    bool isLogarithmic;
    std::optional<Chart::Range> range{};

    bool accepts(double value) const { return std::isfinite(value) && (!isLogarithmic || value > 0); }
    // Skips values without a place, such as 0 on a logarithmic axis. A single value gives a range
    // of no length, which AxisScale widens.
    void add(double value) {
        if (accepts(value))
            range = range ? Chart::Range{std::min(range->min, value), std::max(range->max, value)}
                          : Chart::Range{value, value};
    }
};

// The ends are put in order here because a chosen range may be reversed.
bool isWithin(const std::optional<Chart::Range>& range, double value) {
    return !range || (value >= std::min(range->min, range->max) && value <= std::max(range->min, range->max));
}

// Where the line between two points enters or leaves the chosen part of the x axis, it belongs to the picture too.
void addCrossings(const Chart& chart, const Chart::Line& line, size_t point, Extent& y) {
    const double from = line.x[point - 1], to = line.x[point], fromY = line.y[point - 1], toY = line.y[point];
    // Interpolates in logarithms where the axis has them, since the line is straight on the
    // picture and not in the values. From y = 1 to 100 the middle is 10, not 50.5.
    const auto along = [](double value, bool isLogarithmic) { return isLogarithmic ? std::log(value) : value; };
    for (const double border : {chart.x.range->min, chart.x.range->max}) {
        // A border on a point is left out, as the point itself counts already. Points with the
        // same x are left out too, which keeps the division below from one by 0.
        if (!(border > std::min(from, to) && border < std::max(from, to)))
            continue;
        const double start = along(from, chart.x.isLogarithmic), startY = along(fromY, chart.y.isLogarithmic);
        const double part = (along(border, chart.x.isLogarithmic) - start) / (along(to, chart.x.isLogarithmic) - start);
        const double value = startY + part * (along(toY, chart.y.isLogarithmic) - startY);
        // A step keeps the value of its first point until the next x.
        const bool isStep = line.properties.type == Chart::LineType::steps;
        y.add(isStep ? fromY : chart.y.isLogarithmic ? std::exp(value) : value);
    }
}

// y: of what is drawn within the chosen part of the x axis.
std::pair<Extent, Extent> extentsOf(const Chart& chart) {
    // allY gathers the points outside the chosen part of the x axis.
    Extent x{chart.x.isLogarithmic}, y{chart.y.isLogarithmic}, allY = y;
    const bool isHistogram = !chart.binEdges.empty();
    for (const double edge : chart.binEdges)
        x.add(edge);
    for (const Chart::Line& line : chart.lines) {
        // Bars stand on 0, so it has to be in view. A logarithmic axis ignores it.
        if (isHistogram || line.properties.type == Chart::LineType::bars)
            y.add(0);
        // The loop keeps i within y; x may be shorter and needs its own check.
        const auto isPoint = [&](size_t i) {
            return i < line.x.size() && x.accepts(line.x[i]) && y.accepts(line.y[i]);
        };
        for (size_t i = 0; i < line.y.size(); ++i) {
            if (isHistogram) {
                y.add(line.y[i]);
            } else if (isPoint(i)) {
                x.add(line.x[i]);
                (isWithin(chart.x.range, line.x[i]) ? y : allY).add(line.y[i]);
                // A crossing needs a drawn connection: both points must be usable, and bars have
                // none between them.
                if (chart.x.range && i > 0 && isPoint(i - 1) && line.properties.type != Chart::LineType::bars)
                    addCrossings(chart, line, i, y);
            }
        }
    }
    // When nothing lies within the chosen part, the other points still give the y axis a sensible
    // range.
    return {x, y.range ? y : allY};
}

// Takes a strip off a side of the rectangle.
QRectF take(QRectF& free, Qt::Edge side, double size, double gap) {
    // The caller's rectangle shrinks by the strip and the gap: from a height of 100, a strip of 20
    // at the top with a gap of 5 leaves 25 to 100. Later calls get what is left, so their order
    // decides which strip lies further out.
    QRectF strip = free;
    switch (side) {
    case Qt::TopEdge:
        strip.setHeight(size);
        free.setTop(strip.bottom() + gap);
        break;
    case Qt::BottomEdge:
        strip.setTop(free.bottom() - size);
        free.setBottom(strip.top() - gap);
        break;
    case Qt::LeftEdge:
        strip.setWidth(size);
        free.setLeft(strip.right() + gap);
        break;
    case Qt::RightEdge:
        strip.setLeft(free.right() - size);
        free.setRight(strip.left() - gap);
        break;
    }
    return strip;
}

// Where something of a size starts that stands at a fraction of the way from `from` to `to`, but within the limits.
double startAlong(double from, double to, double fraction, double size, double lowest, double highest) {
    // From 0 to 100, a size of 20 at 0.5 starts at 40. The lower limit is applied last, so
    // something too large sticks out at the far end and not at the start.
    return std::max(lowest, std::min(from + fraction * (to - from - size), highest - size));
}

bool isAboveOrBelow(Qt::Edge side) {
    return side == Qt::TopEdge || side == Qt::BottomEdge;
}

QColor faint(QColor colour, float opacity) {
    colour.setAlphaF(opacity);
    return colour;
}

} // namespace

ChartPainter::ChartPainter(const Chart& chart, QSizeF size, const QPaintDevice* device)
    : chart_(chart), device_(device) {
    // The ranges don't depend on the size of the text, so one pass over the data serves all
    // layouts.
    const auto [x, y] = extentsOf(chart);
    xData_ = x.range;
    yData_ = y.range;
    largestText_ = 0;
    for (const QFont& font : {chart.titleFont, chart.axesFont, chart.axesTitlesFont, chart.legendFont})
        largestText_ = std::max(largestText_, pixelSizeOf(font));
    constexpr double step = 0.9, small = 9, smallest = 6;
    // Lays out before each test, so the last layout fits the final text size. For more plot room
    // the text shrinks while it is above 9 pixels, for two labels on each axis while it is above
    // 6. A step may pass the limit: 20 pixels come down to 9.57 and then 8.6.
    for (layOut(size);
         (largestText_ > small && !hasPlotRoom(size)) || (largestText_ > smallest && !haveAxesTwoLabels());
         layOut(size))
        largestText_ *= step;
}

void ChartPainter::layOut(QSizeF size) {
    // The gap follows the axes font, so distances shrink together with the text.
    gap_ = std::ceil(metrics(chart_.axesFont).height() / 3);
    // layOutLegendEntries() appends, so entries of an earlier attempt must go first.
    legendEntries_.clear();
    bounds_ = QRectF(QPointF(), size).adjusted(2 * gap_, 2 * gap_, -2 * gap_, -2 * gap_);
    QRectF free = bounds_;
    title_ = takeText(free, Qt::TopEdge, chart_.title, chart_.titleFont);
    const bool hasLegend = chart_.legend.isShown && !chart_.lines.empty();
    if (hasLegend && !chart_.legend.isInside)
        takeLegendOutside(free);
    xLabel_ = takeText(free, Qt::BottomEdge, fitAxisTitle(chart_.x, free.width()), chart_.axesTitlesFont);
    yLabel_ = takeText(free, Qt::LeftEdge, fitAxisTitle(chart_.y, free.height()), chart_.axesTitlesFont);
    // The plot area is known from here on. An inside legend is placed in it, and an outside one,
    // whose strip is already taken, is moved along it.
    layOutAxes(free);
    if (hasLegend && chart_.legend.isInside)
        placeLegendInside();
    else if (hasLegend)
        alignLegendOutside();
}

// thinLabels() blanks labels but keeps their ticks, so the texts are counted and not the ticks.
bool ChartPainter::haveAxesTwoLabels() const {
    const auto hasText = [](const AxisScale::Tick& tick) { return !tick.label.isEmpty(); };
    return std::ranges::count_if(x_->majorTicks(), hasText) > 1 && std::ranges::count_if(y_->majorTicks(), hasText) > 1;
}

// Beside the legend, which takes its own share.
bool ChartPainter::hasPlotRoom(QSizeF size) const {
    // The plot must have half the width and half the height that the legend leaves over. `size` is
    // a copy and may be reduced here.
    constexpr double share = 0.5;
    if (!legendEntries_.empty() && !chart_.legend.isInside)
        (isAboveOrBelow(chart_.legend.side) ? size.rheight() -= legend_.height() : size.rwidth() -= legend_.width());
    return area_.width() >= share * size.width() && area_.height() >= share * size.height();
}

// A font set in points has no pixel size and is converted: 12 points at 96 dots per inch are 16
// pixels.
double ChartPainter::pixelSizeOf(const QFont& font) const {
    return font.pixelSize() > 0 ? font.pixelSize() : font.pointSizeF() * device_->logicalDpiY() / 72;
}

QFont ChartPainter::sized(QFont font) const {
    // Hints would make texts wider or narrower than they were measured when the painter scales.
    font.setHintingPreference(QFont::PreferVerticalHinting);
    // Shrinks a font above the limit and leaves others alone. A pixel size must be a whole number
    // of at least 1, while points may be fractions: 15 points that take 20 pixels become 11.25
    // under a limit of 15.
    if (const double size = pixelSizeOf(font); size > largestText_ && font.pixelSize() > 0)
        font.setPixelSize(std::max(qRound(largestText_), 1));
    else if (size > largestText_)
        font.setPointSizeF(font.pointSizeF() * largestText_ / size);
    return font;
}

// Measures with the shrunken font and the resolution of the device, as the text will be painted.
QFontMetricsF ChartPainter::metrics(const QFont& font) const {
    return QFontMetricsF(sized(font), device_);
}

// Only the width limits the text; the height of 0 leaves the number of rows open.
double ChartPainter::heightOf(const QString& text, const QFont& font, double width) const {
    return metrics(font).boundingRect(QRectF(0, 0, width, 0), wrapped, text).height();
}

// An empty text takes neither a strip nor a gap. At the left or right the text runs along the
// height, and the height of its rows becomes the width of the strip.
QRectF ChartPainter::takeText(QRectF& free, Qt::Edge side, const QString& text, const QFont& font) const {
    if (text.isEmpty())
        return {};
    return take(free, side, heightOf(text, font, isAboveOrBelow(side) ? free.width() : free.height()), gap_);
}

// Lines may show many variables. Their names break between two of them, and end in dots after some rows: the legend
// tells the lines apart. What the user wrote stays whole.
QString ChartPainter::fitAxisTitle(const Chart::Axis& axis, double length) const {
    constexpr double rows = 1.7; // the first isn't full
    QString shown = axis.hasNames ? metrics(chart_.axesTitlesFont).elidedText(axis.label, Qt::ElideRight, rows * length)
                                  : axis.label;
    // The added character has no width, so the length measured before still holds.
    return shown.replace(';', QString(";") + QChar(0x200B)); // where it may break
}

double ChartPainter::widestLabel(const AxisScale& scale) const {
    const QFontMetricsF font = metrics(chart_.axesFont);
    double widest = 0;
    for (const AxisScale::Tick& tick : scale.majorTicks())
        widest = std::max(widest, font.horizontalAdvance(tick.label));
    return widest;
}

void ChartPainter::layOutAxes(const QRectF& free) {
    const double line = metrics(chart_.axesFont).height();
    // The topmost y label rises half a line above the area. Below it, the x labels need a line and
    // the 1.5 gaps at which paintAxes() puts them.
    area_ = free.adjusted(0, line / 2, 0, -line - 1.5 * gap_);
    // One interval for every 2.5 lines of text, ten at most: 200 pixels with lines of 16 give 5.
    // AxisScale raises 0 to 1.
    y_.emplace(chart_.y, yData_, std::min(int(area_.height() / (2.5 * line)), 10));
    constexpr int manyTicks = 10; // of which the outer ones are far apart
    // When the labels are still too close, the axis is divided finely, which brings the outer
    // ticks near its ends, and the labels between them are dropped.
    if (const double part = line / std::max(area_.height(), 1.); !y_->haveLabelsRoom(part))
        y_.emplace(chart_.y, yData_, manyTicks).thinLabels(part);

    // Two gaps hold the tick and the distance of 1.7 gaps at which the y labels end.
    const double left = free.left() + widestLabel(*y_) + 2 * gap_;
    // Tries fewer intervals until the labels fit. The area is set anew in each round, because half
    // of an outer label may hang over its ends and the widest label changes with the ticks.
    for (int intervals = std::clamp(int(free.width() / (4 * line)), 1, 10); intervals > 0; --intervals) {
        x_.emplace(chart_.x, xData_, intervals);
        const double label = widestLabel(*x_);
        area_.setLeft(std::max(left, bounds_.left() + label / 2));
        area_.setRight(free.right() - label / 2);
        const double width = std::max(area_.width(), 1.);
        if (x_->haveLabelsRoom((label + 2 * gap_) / width))
            break;
        if (intervals == 1)
            x_.emplace(chart_.x, xData_, manyTicks).thinLabels((label + gap_) / width);
    }
    // Rounded to whole pixels and at least 1 by 1, so there is an area even when the texts took
    // all the room.
    area_ = QRectF(area_.topLeft().toPoint(), area_.size().expandedTo({1, 1}).toSize());
}

// Fills rows first or columns first; returns the size of the legend.
QSizeF ChartPainter::layOutLegendEntries(QSizeF room, bool inRows) {
    const QFontMetricsF font = metrics(chart_.legendFont);
    room = room.shrunkBy({gap_, gap_, gap_, gap_}).expandedTo({1, 1});
    double widest = 0;
    for (const Chart::Line& line : chart_.lines)
        widest = std::max(widest, font.horizontalAdvance(line.name));
    // Wide enough for the sample, the longest name and the gaps around them, and high enough for
    // the text or the symbol.
    QSizeF entry(widest + sampleLength * font.height() + 3 * gap_, std::max(font.height(), 1. * chart_.symbolSize) + 2);

    const int count = int(chart_.lines.size());
    const int maxRows = std::max(int(room.height() / entry.height()), 1);
    const int neededColumns = (count + maxRows - 1) / maxRows;
    // There must be at least one line, as the callers see to; otherwise the limits of clamp()
    // would be crossed. With 7 lines and room for 3 rows, 3 columns are needed. Filled by rows
    // with room for 5 columns, it takes 5 and gets 2 rows.
    const int columns = inRows ? std::clamp(int(room.width() / entry.width()), neededColumns, count) : neededColumns;
    const int rows = (count + columns - 1) / columns;
    // Columns that don't fit become narrower, and paintLegend() shortens the names.
    entry.setWidth(std::min(entry.width(), room.width() / columns));
    for (int i = 0; i < count; ++i) {
        // Entry 6 of the 7 stands in column 1, row 1 when 5 columns are filled by rows, and in
        // column 2, row 0 when 3 rows are filled by columns. The places are relative to the
        // legend, which is moved later.
        const QPoint cell = inRows ? QPoint(i % columns, i / columns) : QPoint(i / rows, i % rows);
        legendEntries_.emplace_back(QPointF(gap_ + cell.x() * entry.width(), gap_ + cell.y() * entry.height()), entry);
    }
    return {columns * entry.width() + 2 * gap_, rows * entry.height() + 2 * gap_};
}

void ChartPainter::takeLegendOutside(QRectF& free) {
    const bool inRows = isAboveOrBelow(chart_.legend.side);
    // Offers the legend 40 percent of the free space across its side, and the whole length along
    // it.
    const QSizeF room = inRows ? QSizeF(free.width(), 0.4 * free.height()) : QSizeF(0.4 * free.width(), free.height());
    const QSizeF size = layOutLegendEntries(room, inRows);
    // The strip spans the whole side, but the legend keeps its own size at the start of the strip
    // until alignLegendOutside() moves it.
    legend_ = QRectF(take(free, chart_.legend.side, inRows ? size.height() : size.width(), gap_).topLeft(), size);
}

void ChartPainter::alignLegendOutside() {
    const double along = chart_.legend.along;
    // Aligned to the plot area but allowed to reach beyond it. Above or below, the limits are the
    // bounds of the chart; at the sides, the legend can't rise above its strip, which begins below
    // the title.
    if (isAboveOrBelow(chart_.legend.side))
        legend_.moveLeft(
            startAlong(area_.left(), area_.right(), along, legend_.width(), bounds_.left(), bounds_.right()));
    else
        legend_.moveTop(
            startAlong(area_.top(), area_.bottom(), along, legend_.height(), legend_.top(), bounds_.bottom()));
}

void ChartPainter::placeLegendInside() {
    const QRectF room = area_.adjusted(gap_, gap_, -gap_, -gap_);
    const Qt::Alignment alignment = chart_.legend.alignment;
    const QRectF& box = chart_.legend.box;
    // The size comes first, since both directions below calculate with it.
    legend_.setSize(layOutLegendEntries(room.size(), false));

    if (alignment & Qt::AlignHorizontal_Mask) {
        const double along = alignment & Qt::AlignLeft ? 0 : alignment & Qt::AlignRight ? 1 : 0.5;
        legend_.moveLeft(room.left() + along * (room.width() - legend_.width()));
    } else {
        // The box can enlarge the legend up to the plot area but not make it smaller than its
        // entries.
        legend_.setWidth(std::max(legend_.width(), std::min(box.width(), 1.) * area_.width()));
        const double left = area_.left() + box.x() * area_.width();
        // With both ends equal and a fraction of 0, the legend starts at `left` unless the plot
        // area's edges stop it.
        legend_.moveLeft(startAlong(left, left, 0, legend_.width(), area_.left(), area_.right()));
    }
    if (alignment & Qt::AlignVertical_Mask) {
        const double along = alignment & Qt::AlignTop ? 0 : alignment & Qt::AlignBottom ? 1 : 0.5;
        legend_.moveTop(room.top() + along * (room.height() - legend_.height()));
    } else {
        legend_.setHeight(std::max(legend_.height(), std::min(box.height(), 1.) * area_.height()));
        // The box counts upwards, the picture downwards. In an area from 0 to 200, a y of 0.25
        // puts the bottom at 150; the fraction of 1 then subtracts the height, so a legend of 50
        // starts at 100.
        const double bottom = area_.bottom() - box.y() * area_.height();
        legend_.moveTop(startAlong(bottom, bottom, 1, legend_.height(), area_.top(), area_.bottom()));
    }
}

void ChartPainter::paint(QPainter& painter, const QColor& text, const QColor& background) const {
    const PlotArea area{area_, *x_, *y_};
    painter.save();
    paintGrid(painter, area, text);
    paintAxes(painter, area, text);
    paintTitles(painter);

    // Switched on after the grid and the axes, which are drawn without smoothing. The data covers
    // the grid, and the legend comes last so that no line runs over it.
    painter.setRenderHint(QPainter::Antialiasing);
    for (size_t line = 0; line < chart_.lines.size(); ++line)
        LinePainter(painter, chart_, line).paint(area);
    paintLegend(painter, text, background);
    painter.restore();
}

void ChartPainter::paintGrid(QPainter& painter, const PlotArea& area, const QColor& text) const {
    const auto vertical = [&](double x) {
        painter.drawLine(QLineF(area.xOf(x), area_.top(), area.xOf(x), area_.bottom()));
    };
    const auto horizontal = [&](double y) {
        painter.drawLine(QLineF(area_.left(), area.yOf(y), area_.right(), area.yOf(y)));
    };
    // A width of 0 in the chart is still drawn as 1. The minor grid comes first, so the stronger
    // major lines lie on top.
    painter.setPen(QPen(faint(text, 0.07f), std::max(chart_.minorGridWidth, 1), Qt::SolidLine, Qt::FlatCap));
    if (chart_.x.hasMinorGrid)
        std::ranges::for_each(x_->minorTicks(), vertical);
    if (chart_.y.hasMinorGrid)
        std::ranges::for_each(y_->minorTicks(), horizontal);
    painter.setPen(QPen(faint(text, 0.2f), std::max(chart_.majorGridWidth, 1), Qt::SolidLine, Qt::FlatCap));
    if (chart_.x.hasMajorGrid)
        std::ranges::for_each(x_->majorTicks(), vertical, &AxisScale::Tick::value);
    if (chart_.y.hasMajorGrid)
        std::ranges::for_each(y_->majorTicks(), horizontal, &AxisScale::Tick::value);
}

void ChartPainter::paintAxes(QPainter& painter, const PlotArea& area, const QColor& text) const {
    painter.setPen(QPen(text, 1));
    painter.setBrush(Qt::NoBrush);
    painter.setFont(sized(chart_.axesFont));
    painter.drawRect(area_);
    // Ticks point out of the plot area, down and to the left, into the space that layOutAxes()
    // left free.
    const auto xTick = [&](double x, double length) {
        const QPointF start(area.xOf(x), area_.bottom());
        painter.drawLine(start, start + QPointF(0, length));
    };
    const auto yTick = [&](double y, double length) {
        const QPointF start(area_.left(), area.yOf(y));
        painter.drawLine(start, start - QPointF(length, 0));
    };
    for (const double x : x_->minorTicks())
        xTick(x, gap_ / 2);
    for (const double y : y_->minorTicks())
        yTick(y, gap_ / 2);
    for (const auto& [x, label] : x_->majorTicks()) {
        xTick(x, gap_);
        // A rectangle without a size serves as an anchor: the flags set the text around or beside
        // it, and TextDontClip lets it reach beyond.
        const QRectF anchor(area.xOf(x), area_.bottom() + 1.5 * gap_, 0, 0);
        painter.drawText(anchor, Qt::AlignHCenter | Qt::AlignTop | Qt::TextDontClip, label);
    }
    for (const auto& [y, label] : y_->majorTicks()) {
        yTick(y, gap_);
        // Right-aligned, so the labels end 1.7 gaps before the axis, whatever their width.
        const QRectF anchor(area_.left() - 1.7 * gap_, area.yOf(y), 0, 0);
        painter.drawText(anchor, Qt::AlignRight | Qt::AlignVCenter | Qt::TextDontClip, label);
    }
}

// Each is centred on the plot area as far as its strip allows.
void ChartPainter::paintTitles(QPainter& painter) const {
    const auto paintText = [&](QRectF strip, double centre, const QString& text, const QFont& font) {
        // Two pixels to spare keep the text from wrapping anew in the narrowed strip.
        const double width = metrics(font).boundingRect(strip, wrapped, text).width() + 2;
        if (width < strip.width()) {
            strip.moveLeft(startAlong(centre, centre, 0.5, width, strip.left(), strip.right()));
            strip.setWidth(width);
        }
        painter.setFont(sized(font));
        painter.drawText(strip, wrapped | Qt::TextDontClip, text);
    };
    paintText(title_, area_.center().x(), chart_.title, chart_.titleFont);
    paintText(xLabel_, area_.center().x(), fitAxisTitle(chart_.x, xLabel_.width()), chart_.axesTitlesFont);
    painter.save();
    // In the turned system x is the negative y of the picture, and y is its x. A strip with x from
    // 10 to 30 and y from 50 to 250 becomes x from -250 to -50 and y from 10 to 30, hence the
    // negative centre.
    painter.rotate(-90);
    paintText(QTransform().rotate(90).mapRect(yLabel_), -area_.center().y(), fitAxisTitle(chart_.y, yLabel_.height()),
              chart_.axesTitlesFont);
    painter.restore();
}

void ChartPainter::paintLegend(QPainter& painter, const QColor& text, const QColor& background) const {
    // Only a legend over the plot needs a frame and a background, which lets the lines shine
    // through a little.
    if (chart_.legend.isInside && !legendEntries_.empty()) {
        painter.setPen(faint(text, 0.4f));
        painter.setBrush(faint(background, 0.9f));
        painter.drawRoundedRect(legend_, 3, 3);
    }
    const QFontMetricsF font = metrics(chart_.legendFont);
    painter.setFont(sized(chart_.legendFont));
    for (size_t line = 0; line < legendEntries_.size(); ++line) {
        QRectF entry = legendEntries_[line].translated(legend_.topLeft() + QPointF(gap_ / 2, 0));
        // Cuts the sample off the entry, so that `entry` is the space for the name afterwards.
        LinePainter(painter, chart_, line).paintSample(take(entry, Qt::LeftEdge, sampleLength * font.height(), gap_));
        painter.setPen(text);
        // The name loses its middle when it is too long, so that its beginning and end can still
        // be read.
        painter.drawText(entry, Qt::AlignVCenter | Qt::TextDontClip,
                         font.elidedText(chart_.lines[line].name, Qt::ElideMiddle, entry.width() - gap_));
    }
}
