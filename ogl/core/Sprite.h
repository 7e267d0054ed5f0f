#pragma once

#include "ogl/core/Vector.h"

#include <QImage>

// A text within the scene: an upright picture that is seen whole where its anchor is seen, and else not at all.
struct Sprite {
    QImage picture;
    QPoint origin;     // the pixel that lies at the anchor, from the upper left corner
    Vec3f anchor;      // pixels of the window from the lower left corner, and the depth
    int reach = 0;     // so many pixels around the anchor count as it: a thin thing before it hides no text
    int objectId = -1; // texts of one object don't lie on one another: the first that is seen stays

    int left() const { return static_cast<int>(std::lround(anchor.x)) - origin.x(); }
    int bottom() const { return static_cast<int>(std::lround(anchor.y)) + origin.y() - picture.height(); }
    bool isUnder(const Sprite& shown) const {
        return objectId >= 0 && objectId == shown.objectId && area().intersects(shown.area());
    }

  private:
    QRect area() const { return {left(), bottom(), picture.width(), picture.height()}; }
};
