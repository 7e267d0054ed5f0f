#pragma once

#include <QModelIndexList>

class QAbstractItemView;

// Selects these items of a view and no others, all at once: one by one, each takes the longer the more there are.
void selectOnly(QAbstractItemView& view, const QModelIndexList& items);
