#pragma once

#include <QScreen>
#include <QWidget>

namespace yol::gui {

// With its title bar, which a window manager adds only when the window shows.
inline QSize getFrameSize(const QWidget& window) {
    const QSize known = window.frameSize();
    return known != window.size() ? known : known + QSize(0, 2 * window.fontMetrics().height());
}

// What the screen has for the contents of a window.
inline QSize getRoomFor(const QWidget& window) {
    return window.screen()->availableSize() - (getFrameSize(window) - window.size());
}

} // namespace yol::gui
