/*
 * Keeps a tree in step with the engine: the wanted paths are compared with those shown last, and
 * only the difference is removed or added.
 */
#include "Orvo/src/base/PostSelector.h"

#include "yol/GuiProxy/EngineInterface.h"

PostSelector::PostSelector(QWidget* parent, const QString& name, const QStringList& standardActions)
    : ZAQTreeWgt(parent, name, standardActions) {
    setExtendedSelect(true);
}

bool PostSelector::refreshTreeObjects() {
    QStringSet wanted = getRootObjects();
    // Inserting during the walk needs an ordered set whose iterators stay valid; a child that
    // sorted before its parent would be missed.
    for (const QString& path : wanted) // children sort behind their parent, so the walk comes to them too
        for (const QString& child : engine().getObjectsByParent(path))
            wanted.insert(child);
    if (wanted == shownObjects_)
        return false;
    for (const QString& path : shownObjects_)
        if (!wanted.contains(path))
            removeTreeObject(path);
    for (const QString& path : wanted)
        if (!shownObjects_.contains(path))
            addTreeObject(path);
    shownObjects_ = wanted;
    return true;
}

void PostSelector::clearTreeObjects() {
    // The record is emptied too, so the next refresh adds everything anew.
    for (const QString& path : std::exchange(shownObjects_, {}))
        removeTreeObject(path);
}

void PostSelector::editObjectInCommandEditor() {
    Q_EMIT objectSelectedForZAQ(objectPathForItem(currentItem()));
}
