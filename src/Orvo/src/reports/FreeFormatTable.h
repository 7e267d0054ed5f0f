#pragma once

#include "Orvo/src/reports/TableCellData.h"

#include <functional>
#include <map>
#include <QPointer>
#include <QTableWidget>
#include <QTimer>

class FreeFormatLineEdit;
class QLabel;

// The grid of the table viewer. Every change goes to the engine at once, and the engine tells what the cells show, so
// that they read as they will in the report. FreeFormatTableActions.cpp has what is done to the selection.
class FreeFormatTable : public QTableWidget {
    Q_OBJECT
  public:
    using Cells = std::map<CellPosition, TableCellData>;

    // The line and the label show the input and the name of the current cell.
    FreeFormatTable(FreeFormatLineEdit& topLine, QLabel& cellName);

    // An empty path empties the grid. For the same table again, selection, sizes and typing stay.
    void loadTableObject(const QString& path);
    bool isGenerated() const { return path_.startsWith("/INTERNAL TABLE:"); } // its contents are the engine's

    FreeFormatLineEdit& activeEditor() const; // in the cell, or else the top line
    void commitTyping();

    void cutSelection();
    void copySelection();
    void pasteSelection();
    void deleteSelection();
    void toggle(bool TableCellData::*style);
    void justify(Qt::AlignmentFlag alignment);
    void toggleTextWrapping();
    void numberFormatting();
    void changeFontSize(int steps);
    void setBackgroundColour();
    void setTextColour();
    void mergeCells();
    void unmergeCells();

  protected:
    void changeEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;

  private:
    class Delegate;

    TableCellData cellAt(CellPosition position) const;
    void setInput(CellPosition position, const QString& input);
    void change(const Cells& changes, bool tellsErrors = false); // a blank cell removes one
    void place(CellPosition position, const TableCellData& cell);
    void mergeBlocks();
    void widenColumn(int column);
    QFont fontOf(const TableCellData& cell) const;
    void fitSectionsToFont();
    void showValues(const QStringList& names, bool tellsErrors); // without names: of all cells
    void showCurrentInput();
    CellPosition anchorOf(CellPosition position) const; // the cell that a merged block shows in its place
    void makeCurrent(CellPosition position);
    void commitTopLine();
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void moveDown();

    QRect selectionRange() const;
    Cells selectedCells() const; // those that exist
    Cells clearing(const QRect& range) const;
    void changeSelected(const std::function<void(TableCellData&)>& edit);
    std::optional<TableCellData> referenceCell() const;

    FreeFormatLineEdit& topLine_;
    QLabel& cellName_;
    QPointer<FreeFormatLineEdit> cellEditor_;
    std::optional<CellPosition> typedFor_; // while the top line holds text that its cell lacks
    QString path_;
    Cells cells_;
    std::map<CellPosition, QString> untold_; // errors of what was typed
    QTimer pause_;                           // in the typing: before, a box would take the keys meant for the next cell
    int calmTurns_ = 0;                      // of the pause so far

    struct CellRegion {
        Cells cells; // counted from its corner
        QSize size;
        QString text; // what other programs get
    } copied_;
};
