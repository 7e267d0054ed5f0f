/*
 * Draws a mark that jumps through five places, one every 400 ms, while the progress is unknown,
 * and leaves a known one to Qt. The timer runs only while the bar is shown.
 */
#include "Orvo/src/app/WorkBar.h"

#include <QStyleOptionProgressBar>

WorkBar::WorkBar(QWidget* parent) : QProgressBar(parent) {
    constexpr int stepMilliseconds = 400;
    steps_.setInterval(stepMilliseconds);
    steps_.callOnTimeout([this] {
        ++place_;
        if (!isKnown())
            update();
    });
}

void WorkBar::paintEvent(QPaintEvent* event) {
    if (isKnown())
        return QProgressBar::paintEvent(event);
    constexpr int places = 5;
    QStyleOptionProgressBar option;
    initStyleOption(&option);
    option.maximum = 1; // empty: for an unknown value the style would start its own motion
    option.progress = 0;
    option.textVisible = false;
    QPainter painter(this);
    style()->drawControl(QStyle::CE_ProgressBar, &option, &painter, this);
    const QRect groove = rect().adjusted(2, 2, -2, -2);
    const int length = groove.width() / places;
    // In a groove of 100 pixels each place has 20; with place_ at 7 the mark starts 40 from the
    // left.
    painter.fillRect(groove.left() + place_ % places * length, groove.top(), length, groove.height(),
                     palette().highlight());
}
