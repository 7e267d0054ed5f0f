#pragma once

#include "ogl/core/Vector.h"

#include <QPointF>
#include <QSizeF>
#include <string>
#include <vector>

class Graphics;
class QFont;
class QPainter;

// How texts look on the scene. Lines break at "\n" and "<BR>"; <COLOR=RRGGBB>...</COLOR> gives words a colour of their
// own.
struct TextStyle {
    int family = 1;                   // 0 serif, else sans serif
    float height = 12;                // of a line, in pixels
    int justification = 0;            // 0 left, 1 centred, 2 right
    float angle = 0;                  // degrees, counter-clockwise
    float wrapWidth = 0;              // pixels, 0: no wrapping
    Rgba colour;                      // as the output shows it
    bool halo = true;                 // a thin shade around the letters, so that they are read on everything
    const Graphics* output = nullptr; // tells how words with a colour of their own are shown
};

QFont fontOf(const TextStyle&);

// The point is where the text begins, is centred or ends, in the middle of the first line's height.
void drawText(QPainter&, QPointF, const std::string& text, const TextStyle&);
// Of the text before it is turned.
QSizeF measureText(const std::string& text, const TextStyle&);

// Pieces of a text that share a colour, line by line, each without the blanks before it.
struct TextPiece {
    std::string text;
    bool hasColour = false;
    Rgba colour;
};
std::vector<std::vector<TextPiece>> parseMarkup(const std::string& text);
