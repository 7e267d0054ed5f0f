#pragma once

#include "yol/ZAQParseUtilities/TableCell.h"

#include <optional>
#include <QColor>
#include <QSize>

// Where a cell lies, both counted from 0.
struct CellPosition {
    static constexpr int columns = yol::CellAddress::mostColumns, mostRows = yol::CellAddress::mostRows;
    int row = 0, column = 0;

    static std::optional<CellPosition> fromName(const QString& name); // "C12"; none for what no table has
    QString name() const;
    bool isInTable() const { return column < columns && row < mostRows; }
    auto operator<=>(const CellPosition&) const = default;
};

// One cell of a table as the window works on it; yol::TableCell tells how the engine keeps it.
struct TableCellData {
    static constexpr int largestFontStep = 3;

    QString input; // text, a number with units, or "=" and an expression
    bool bold = false, italic = false, underline = false;
    Qt::AlignmentFlag alignment = Qt::AlignLeft;
    bool wraps = false; // the same in all cells of a table
    int fontStep = 0;
    QSize span{1, 1};
    QString numberFormat = "%10.3e";
    bool showUnits = true, showValue = true;
    QColor background = Qt::white, textColour = Qt::black;

    static TableCellData fromStateText(const QString& text); // a damaged field keeps its default
    static QString formatFor(const QString& input);          // as long as the user chooses none
    QString stateText() const;                               // empty for a blank cell

    bool isBlank() const { return input.isEmpty() && background == Qt::white && !isMerged(); }
    bool isMerged() const { return span != QSize(1, 1); }
};
