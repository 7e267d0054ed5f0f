#pragma once

#include <optional>
#include <QColor>
#include <QFont>
#include <QRectF>
#include <QString>
#include <vector>

namespace yol {
class ChartMessage;
}

// Everything that a chart shows, as plain data. Plot draws it.
struct Chart {
    struct Range {
        double min = 0, max = 0;
        bool operator==(const Range&) const = default;
    };

    struct Axis {
        QString label;
        bool hasNames = false;      // the label is a list of variables, with ";" between them
        std::optional<Range> range; // none: round numbers that hold all lines
        bool isLogarithmic = false; // values that are not above 0 are left out
        bool isInverted = false;
        bool hasMajorGrid = true, hasMinorGrid = false;
        QString numberFormat; // "%10.3e"; empty: as few digits as tell the ticks apart
    };

    enum class LineType { lines, bars, steps };
    enum class Symbol {
        none,
        ellipse,
        rectangle,
        diamond,
        triangle,
        cross,
        xCross,
        hLine,
        vLine,
        star1,
        star2,
        hexagon
    };

    // What is left open follows from the index, so that a line keeps its look when another is hidden.
    struct LineProperties {
        int index = -1; // below 0: the line's place among the lines
        std::optional<QColor> colour{};
        std::optional<Qt::PenStyle> style{};
        LineType type = LineType::lines;
        bool isFilled = false;
        Symbol symbol = Symbol::none;
        std::optional<QColor> symbolColour{};
    };

    struct Line {
        QString name;
        std::vector<double> x, y; // drawn up to the shorter one; NaN and infinite values break the line
        LineProperties properties{};
    };

    struct Legend {
        bool isShown = true;
        bool isInside = false;
        Qt::Edge side = Qt::BottomEdge; // outside
        double along = 0.5;             // outside: 0 at the top or left end of the side, 1 at the other
        // Inside. A direction without an alignment takes place and size from the box, which is in fractions of the
        // plot area with y upwards.
        Qt::Alignment alignment = Qt::AlignRight | Qt::AlignTop;
        QRectF box;
    };

    QString title;
    Axis x, y;
    std::vector<Line> lines;
    std::vector<double> binEdges; // of a histogram, whose lines have one y for each bin and need no x
    Legend legend;

    QFont titleFont, axesFont, axesTitlesFont, legendFont;
    int lineWidth = 2, symbolSize = 6, majorGridWidth = 1, minorGridWidth = 1;
    bool isBlackAndWhite = false; // lines differ by their dashes

    // What the engine sends to Graphel, and answers to the query "chart view data".
    static Chart from(const yol::ChartMessage&);
    // "family, points, bold, italic", with or without ", underlined, struck out"; the default font for other texts.
    static QFont fontFromText(const QString& text);
    void scaleFonts(double factor);
};
