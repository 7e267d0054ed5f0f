/*
 * Draws a colour map as a vertical bar with markers and turns mouse and key input into edits of
 * it. The value arrives as text in doSetValue, the one place that sets map_; painting, hit tests
 * and selection read from there. A change is made on a copy of map_ and handed to take(), which
 * sends it out as text through edit() and then selects a point by its position. Indices such as
 * selected_ hold for the present map_ alone, so they are found again or clamped whenever the map
 * changes.
 */
#include "Orvo/src/widgets/ColourMapPanel.h"

#include <QMouseEvent>

using yol::ColourMap;

namespace {

// The margin must exceed markerHalfHeight, or the markers at positions 0 and 1 would be cut off at
// the widget's edge.
constexpr int margin = 6, barWidth = 25, markerLength = 30, selectedLength = 40, markerHalfHeight = 4;
constexpr int decimals = 5;
// One unit of the last of the five decimals. It keeps moved points off the ends, and half of it is
// the tolerance when a point is looked up by position.
constexpr float leastDistance = 1e-5f;

QColor toQt(const yol::Colour& colour) {
    // Shares outside 0 to 1 are cut to the nearer bound, so 1.2 is drawn as 1.
    const auto part = [](float share) { return std::clamp(share, 0.f, 1.f); };
    return QColor::fromRgbF(part(colour.red), part(colour.green), part(colour.blue), part(colour.opacity));
}

// Shines through what is transparent.
QBrush checkers() {
    QImage tile(8, 8, QImage::Format_RGB32);
    tile.fill(Qt::white);
    QPainter painter(&tile);
    painter.fillRect(0, 0, 4, 4, Qt::lightGray);
    painter.fillRect(4, 4, 4, 4, Qt::lightGray);
    // The painter must let go of the image before a brush is made from it.
    painter.end();
    return tile;
}

} // namespace

ColourMapPanel::ColourMapPanel(QWidget* parent, const QString& name) : ParamWgt(parent, name) {
    // Without tracking, move events would come only while a button is down, and neither hover nor
    // cursor would follow the mouse.
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::MinimumExpanding);
}

QSize ColourMapPanel::sizeHint() const {
    return {barWidth + selectedLength + 4, 230};
}

void ColourMapPanel::doSetValue(const QString& value) {
    map_ = ColourMap::fromString(value.toStdString());
    // The inner max keeps the upper bound at 0 for an empty map; std::clamp is undefined when the
    // upper bound lies below the lower.
    selected_ = std::clamp(selected_, 0, std::max(markerCount() - 1, 0));
    update();
    Q_EMIT pointSelected();
}

void ColourMapPanel::setZebraDivisions(int divisions) {
    // The marker count depends on the divisions, so the value is read again to clamp the
    // selection: index 4 of a gradient becomes 1 in a zebra map.
    if (std::exchange(divisions_, divisions) != divisions)
        doSetValue(getValue());
}

int ColourMapPanel::markerCount() const {
    // The result also serves as an index limit, so points beyond 1 have to come last in
    // getPoints().
    const auto count =
        int(std::ranges::count_if(map_.getPoints(), [](const auto& point) { return point.position <= 1; }));
    return divisions_ > 0 ? std::min(count, 2) : count;
}

// ---- Points

ColourMap::Point ColourMapPanel::selectedPoint() const {
    return markerCount() > 0 ? map_.getPoints()[selected_] : ColourMap::Point{};
}

// If no point lies within half of leastDistance, the old selection stays; the signal is sent in
// either case.
void ColourMapPanel::selectPoint(float position) {
    for (int index = 0; index < markerCount(); ++index)
        if (std::abs(map_.getPoints()[index].position - position) < leastDistance / 2)
            selected_ = index;
    update();
    Q_EMIT pointSelected();
}

void ColourMapPanel::selectNeighbour(int direction) {
    // Adding count keeps the index from going negative: with 5 markers, going down from 0 gives (0
    // - 1 + 5) % 5 = 4.
    if (const int count = markerCount(); count > 0)
        selectPoint(map_.getPoints()[(selected_ + direction + count) % count].position);
}

// selectPoint searches map_, which is not set here, so the edit must have come back through
// doSetValue before the second line runs.
void ColourMapPanel::take(const ColourMap& map, float selectedPosition) {
    edit(QString::fromStdString(map.toString(true)));
    selectPoint(selectedPosition);
}

float ColourMapPanel::halfwayToNeighbour() const {
    // The last marker has no upper neighbour and takes the lower one. With points at 0, 0.5 and 1,
    // both index 1 and index 2 give 0.75. At least two markers are required, or the index would be
    // -1.
    const int neighbour = selected_ + 1 < markerCount() ? selected_ + 1 : selected_ - 1;
    return ColourMap::fround((selectedPoint().position + map_.getPoints()[neighbour].position) / 2, decimals);
}

bool ColourMapPanel::canInsert() const {
    // The count is tested before halfwayToNeighbour(), which needs two markers. A place that is
    // already taken after rounding is refused.
    return canChangePoints() && markerCount() > 1 && !map_.hasColourAtIndex(halfwayToNeighbour());
}

void ColourMapPanel::insertPoint() {
    if (canInsert())
        addPoint(halfwayToNeighbour());
}

void ColourMapPanel::addPoint(float position) {
    ColourMap map = map_;
    map.addColour(position, map.getColourAt(position));
    take(map, position);
}

void ColourMapPanel::deletePoint() {
    if (!isSelectionMovable())
        return;
    ColourMap map = map_;
    map.deleteColour(selectedPoint().position);
    // The point above has moved down to the deleted index and gets selected. It exists because the
    // last marker is not movable.
    take(map, map.getPoints()[selected_].position);
}

void ColourMapPanel::movePoint(float position) {
    if (!isSelectionMovable())
        return;
    // The ends keep 0 and 1 for themselves: a request for 1.2 ends up at 0.99999.
    position = std::clamp(ColourMap::fround(position, decimals), leastDistance, 1 - leastDistance);
    ColourMap map = map_;
    // selectedPoint() reads map_, not the copy, so the colour is still at hand after the deletion.
    map.deleteColour(selectedPoint().position);
    map.addColour(position, selectedPoint().colour);
    take(map, position);
}

void ColourMapPanel::setPointColour(const yol::Colour& colour) {
    // Tests isEditable_ rather than canChangePoints(), since the ends and the colours of a zebra
    // map may be recoloured though they cannot be moved.
    if (!isEditable_ || markerCount() < 2)
        return;
    ColourMap map = map_;
    map.addColour(selectedPoint().position, colour);
    // The stripes are made anew from the first two colours; otherwise the change would stay with a
    // single point.
    if (divisions_ > 0)
        map = ColourMap::makeZebra(map.getPoints()[0].colour, map.getPoints()[1].colour, divisions_, decimals);
    take(map, map.getPoints()[selected_].position);
}

void ColourMapPanel::distribute() {
    const int count = markerCount();
    if (!canChangePoints() || count < 3)
        return;
    ColourMap map;
    // Order and colours stay, only the positions change: four points go to 0, 0.33333, 0.66667 and
    // 1.
    for (int index = 0; index < count; ++index)
        map.addColour(ColourMap::fround(float(index) / float(count - 1), decimals), map_.getPoints()[index].colour);
    take(map, map.getPoints()[selected_].position);
}

// ---- Picture and mouse

QPoint ColourMapPanel::markerAt(float position) const {
    // The y axis points down, so the position is turned over: at height 230, position 1 lies at y
    // 6, 0.5 at 115 and 0 at 224.
    return {barWidth + 1, margin + int(std::lround(float(height() - 2 * margin) * (1 - position)))};
}

float ColourMapPanel::positionAt(int y) const {
    // Inverse of markerAt, but it never returns 0 or 1, so a click or drag beyond the bar cannot
    // land on an end point.
    const float position = 1 - float(y - margin) / float(height() - 2 * margin);
    return std::clamp(ColourMap::fround(position, decimals), leastDistance, 1 - leastDistance);
}

int ColourMapPanel::markerUnder(const QPoint& place) const {
    const auto isUnder = [&](int index) {
        const QPoint offset = place - markerAt(map_.getPoints()[index].position);
        return offset.x() >= 0 && offset.x() <= selectedLength && std::abs(offset.y()) <= markerHalfHeight + 1;
    };
    if (markerCount() > 0 && isUnder(selected_)) // it lies on top
        return selected_;
    // Later markers are painted over earlier ones, so the search runs backwards to find the one
    // that is seen.
    for (int index = markerCount() - 1; index >= 0; --index)
        if (isUnder(index))
            return index;
    return -1;
}

void ColourMapPanel::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QBrush ground = checkers();
    const QRect bar(0, margin, barWidth, height() - 2 * margin);
    painter.fillRect(bar, ground);
    for (int y = bar.top(); y <= bar.bottom(); ++y)
        painter.fillRect(0, y, barWidth, 1, toQt(map_.getInterpolatedColourAt(positionAt(y))));
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawRect(bar);

    const auto drawMarker = [&](int index) {
        const int length = index == selected_ ? selectedLength : markerLength, half = markerHalfHeight;
        const ColourMap::Point& point = map_.getPoints()[index];
        const QPolygon shape = QPolygon({{0, 0}, {half, -half}, {length, -half}, {length, half}, {half, half}})
                                   .translated(markerAt(point.position));
        const bool isLit = index == hovered_ || (index == selected_ && hasFocus());
        painter.setPen(QPen(palette().color(isLit ? QPalette::Highlight : QPalette::WindowText), isLit ? 2 : 1));
        // Painted twice, so that the checkers show through a transparent colour.
        for (const QBrush& brush : {ground, QBrush(toQt(point.colour))}) {
            painter.setBrush(brush);
            painter.drawPolygon(shape);
        }
    };
    for (int index = 0; index < markerCount(); ++index)
        drawMarker(index);
    if (markerCount() > 0)
        drawMarker(selected_);
}

void ColourMapPanel::keyPressEvent(QKeyEvent* event) {
    switch (event->key()) {
    case Qt::Key_Insert:
        return insertPoint();
    case Qt::Key_Delete:
        return deletePoint();
    case Qt::Key_Up:
        return selectNeighbour(1);
    case Qt::Key_Down:
        return selectNeighbour(-1);
    case Qt::Key_Left:
        return Q_EMIT basicColourAsked(-1);
    case Qt::Key_Right:
        return Q_EMIT basicColourAsked(1);
    default:
        ParamWgt::keyPressEvent(event);
    }
}

void ColourMapPanel::mousePressEvent(QMouseEvent* event) {
    const bool isLeft = event->button() == Qt::LeftButton;
    if (const int marker = markerUnder(event->pos()); marker >= 0) {
        // Any button selects, which the context menu relies on: deletePoint works on the
        // selection, not on the marker under the mouse.
        selectPoint(map_.getPoints()[marker].position);
        isDragging_ = isLeft && isSelectionMovable();
    } else if (isLeft && canChangePoints() && event->pos().x() <= barWidth) {
        // addPoint selects the new point, so the same press can go on to drag it.
        addPoint(positionAt(event->pos().y()));
        isDragging_ = true;
    }
}

void ColourMapPanel::mouseMoveEvent(QMouseEvent* event) {
    // Taken positions are skipped, or a point dragged past another would replace it.
    if (const float position = positionAt(event->pos().y()); isDragging_ && !map_.hasColourAtIndex(position))
        movePoint(position);
    hovered_ = markerUnder(event->pos());
    const bool isOnBar = canChangePoints() && event->pos().x() <= barWidth;
    setCursor(isDragging_           ? Qt::ClosedHandCursor
              : isMovable(hovered_) ? Qt::OpenHandCursor
              : isOnBar             ? Qt::CrossCursor
                                    : Qt::ArrowCursor);
    update();
}

void ColourMapPanel::mouseReleaseEvent(QMouseEvent* event) {
    isDragging_ = false;
    // Run with the drag already ended, this renews hover and cursor without moving the point
    // again.
    mouseMoveEvent(event);
}

void ColourMapPanel::contextMenuEvent(QContextMenuEvent* event) {
    if (!isMovable(markerUnder(event->pos())))
        return;
    QMenu menu;
    menu.addAction(translated("Delete"), this, &ColourMapPanel::deletePoint);
    menu.exec(event->globalPos());
}
