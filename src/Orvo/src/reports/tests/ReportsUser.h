/*
 * Lets a test work on a table as a person would, by mouse clicks and keys, with cells named like
 * "B2". Calls that act return the user, so that they can be chained; those that read look straight
 * into the first visible table or into a saved file.
 */
#pragma once

#include "Orvo/journey/Files.h"
#include "Orvo/journey/User.h"
#include "Orvo/src/reports/TableCellData.h"

#include <QTableWidget>
#include <QTest>

// A user who knows his way around tables.
class ReportsUser : public User {
  public:
    using User::User;

    QTableWidget& grid() { return *visible<QTableWidget>().at(0); }

    // With a last cell, the second click holds Shift and so stretches the selection from the first
    // cell to it.
    ReportsUser& selectCells(const QString& first, const QString& last = {}) {
        perform([=, this] {
            click(first, {});
            if (!last.isEmpty())
                click(last, Qt::ShiftModifier);
        });
        return *this;
    }

    // Into the cell, and Return.
    ReportsUser& enter(const QString& cell, const QString& input) {
        selectCells(cell).key(Qt::Key_F2).key(QKeySequence::SelectAll);
        perform([input] { QTest::keyClicks(QApplication::focusWidget(), input); }).key(Qt::Key_Return);
        return *this;
    }

    QTableWidgetItem* item(const QString& cell) {
        const CellPosition position = CellPosition::fromName(cell).value();
        return grid().item(position.row, position.column);
    }
    std::string shown(const QString& cell) { return item(cell) ? item(cell)->text().toStdString() : ""; }

    QString contents(const QString& name) const { return readFile(file(name)); }

  private:
    void click(const QString& cell, Qt::KeyboardModifiers modifiers) {
        const CellPosition position = CellPosition::fromName(cell).value();
        const QModelIndex index = grid().model()->index(position.row, position.column);
        QApplication::setActiveWindow(grid().window());
        grid().setFocus();
        grid().scrollTo(index);
        // scrollTo has to come first: visualRect counts from the viewport's corner, so a cell out
        // of view would give a point outside the viewport.
        QTest::mouseClick(grid().viewport(), Qt::LeftButton, modifiers, grid().visualRect(index).center());
    }
};
