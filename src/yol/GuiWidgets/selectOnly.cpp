/*
 * Replaces a view's selection in a single call, with neighbouring rows merged into ranges.
 */
#include "yol/GuiWidgets/selectOnly.h"

#include <QAbstractItemView>

void selectOnly(QAbstractItemView& view, const QModelIndexList& items) {
    QItemSelection selection;
    for (const QModelIndex& item : items) {
        if (view.selectionMode() == QAbstractItemView::SingleSelection)
            selection.clear();
        // Only ascending neighbours under one parent merge: rows 3, 4, 5 make one range, but 5, 4,
        // 3 make three.
        if (!selection.isEmpty() && selection.last().parent() == item.parent() &&
            selection.last().bottom() + 1 == item.row())
            selection.last() = {selection.last().topLeft(), item};
        else
            selection << QItemSelectionRange(item);
    }
    view.selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}
