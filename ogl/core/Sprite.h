#pragma once

#include "ogl/core/Vector.h"

#include <QImage>

// A text within the scene: an upright picture that is seen whole where its anchor is seen, and else not at all.
struct Sprite {
    QImage picture;
    QPoint origin; // the pixel that lies at the anchor, from the upper left corner
    Vec3f anchor;  // pixels of the window from the lower left corner, and the depth
    int reach = 0; // so many pixels around the anchor count as it: a thin thing before it hides no text

    int left() const { return static_cast<int>(std::lround(anchor.x)) - origin.x(); }
    int bottom() const { return static_cast<int>(std::lround(anchor.y)) + origin.y() - picture.height(); }
};
