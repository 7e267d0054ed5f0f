#pragma once

#include "ogl/core/Graphics.h"
#include "ogl/core/ObjectGeometry.h"
#include "ogl/core/TextPainter.h"

#include <map>
#include <QRectF>
#include <span>

class jeqGraphicObj;
class QPainter;

// Of the square that holds the axis triad, as a part of the viewport's smaller side.
constexpr double triadSize = 0.2;

// Everything flat that lies over a viewport's scene, painted the same way by every back end. Lengths are fractions of
// the viewport's smaller side, places are fractions of its width and height from the lower left corner.
class Overlays {
  public:
    Overlays(const Graphics&, QPainter&);

    // With the colours of the object they belong to; `shift` moves them.
    void drawTexts(const TextsRecord&, const ColorMap&, const float shift[3]);
    void drawLabel(const LabelRecord&, const ColorMap&, const float shift[3], bool keepInside = false);
    void drawLegend(const LegendRecord&, const ColorMap&, const float shift[3]);
    void drawImage(const ImageRecord&, const QImage&, const float shift[3]);

    // Where these come to lie, in pixels from the upper left corner of the viewport.
    struct PlacedText {
        QPointF at;
        TextStyle style;
        QRectF area; // empty for a text that is turned
    };
    struct PlacedLabel {
        QRectF area;
        double x0, y0, unit; // the label's own coordinates of the lower left corner, and the pixels of one
    };
    std::vector<PlacedText> layOut(const TextsRecord&, const float shift[3]) const;
    PlacedLabel layOut(const LabelRecord&, const float shift[3], bool keepInside = false) const;
    // With larger texts where the viewport is so small that nobody could read them.
    LabelRecord readable(const LabelRecord&) const;

    // How long a round length of the model is at this scale of the view. What lies at the lower border and is drawn
    // after room was made for the ruler stands above it.
    void makeRoomForRuler(float scale);
    // What is anchored to the right border stands above the axis triad in the lower right corner.
    void makeRoomForTriad();
    // Of the legends that stand at a side, those that would lie on others stand beside them, as long as there is room.
    void makeRoomForLegends(std::span<jeqGraphicObj* const>);
    std::array<float, 3> shiftOf(const jeqGraphicObj&) const; // as the functions above take it
    void drawRuler(float scale) const;
    void drawFrame(bool current);
    void drawAxisLetters(const std::array<std::string, 3>& letters, const std::array<Vec3f, 3>& windowPoints);

  private:
    struct Ruler {
        int divisions = 0; // none: the ruler can't be drawn
        double step = 0;   // in the units shown
        double left = 0, length = 0;
    };
    Ruler layOutRuler(float scale) const;
    bool hasRoom(const LabelRecord&) const;
    QPointF findFreeCorner(const QRectF& area, const std::vector<QRectF>& taken) const;
    QRectF place(const float position[2], const float shift[3], int anchor, double width, double height,
                 bool keepInside) const;
    void drawShapes(const LabelRecord&, const ColorMap&, const QRectF& place, double x0, double y0, double unit);

    const Graphics& g_;
    QPainter& painter_;
    double width_, height_, side_;                    // of the viewport, in pixels
    QRectF ruler_, triad_;                            // with their texts
    std::map<const jeqGraphicObj*, QPointF> detours_; // of legends, in pixels
};

// The height of a text in pixels, which doesn't shrink with the viewport until nobody can read it.
float readableHeight(const Graphics&, float height);
// The lower left corner of something placed in a viewport, from the viewport's own lower left corner.
QPointF anchoredCorner(const float position[2], int anchor, QSizeF size, QSizeF viewport);
// Of texts and the lines of labels.
Rgba textColour(const Graphics&, float value, const ColorMap&);
// Of a label with its frame, in its own units.
QRectF extentOf(const LabelRecord&);
Shapes shapesOf(const LabelRecord&);
// Pixels of the viewport for each one of the picture.
double zoomOf(const ImageRecord&, const QImage& picture, QSizeF viewport, double otherwise);
QImage inOutputColours(const Graphics&, const ImageRecord&, const QImage& picture);

// The picture behind the scene: a gradient between the two background colours.
QImage makeGradient(const GraphicsSettings&, int width, int height);
// The view into a panorama, which turns with the scene, or a picture fitted into the viewport.
QImage makeBackdrop(const TextureRecord&, const QImage& picture, const Matrix4& rotation, Vec3f background, int width,
                    int height);
// The legend as a drawing of faces, lines and texts; empty without colours.
LabelRecord legendAsLabel(const LegendRecord&, const ColorMap&);
