/*
 * Keeps a set of actions in step with the selection of the tree. An action becomes one QAction
 * that the context menu shares with the tool bar, if it has an icon, so enabling it once changes
 * both. When the selection changes, the entries are judged again from their availability and path
 * test. The state of the Edit action also decides whether a double click edits or folds.
 */
#include "yol/GuiTrees/ZAQTreeWgt.h"

#include "yol/GuiApplication/Icons.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QToolBar>

ZAQTreeWgt::ZAQTreeWgt(QWidget* parent, const QString& name, const QStringList& standardActions)
    : ZAQTreeAdaptor(parent, name) {
    const Action standard[] = {
        {c_NewAction, [this] { newObject(); }, always, {}, "new"},
        {c_EditAction, [this] { editObject(); }, withOne, {}, "edit"},
        {c_EditInZAQAction, [this] { editObjectInCommandEditor(); }, withOne},
        {c_DuplicateAction, [this] { duplicateObject(); }, withOne, {}, "Duplicate"},
        {c_DeleteAction, [this] { deleteObject(); }, withSelection, {}, "trash"},
    };
    for (const Action& action : standard)
        if (standardActions.contains(action.text))
            addAction(action);
    // The action is added to the tree with a widget shortcut, so the Delete key acts only while
    // the tree itself has the focus.
    if (const Entry* entry = find(c_DeleteAction)) {
        entry->shown->setShortcut(QKeySequence::Delete);
        entry->shown->setShortcutContext(Qt::WidgetShortcut);
        treeWidget()->addAction(entry->shown);
    }
    connect(this, &ZAQTreeAdaptor::selectionChanged, this, [this] { updateWidgetState(); });
}

void ZAQTreeWgt::addAction(const Action& action) {
    auto* shown = new QAction(yol::getIcon(action.icon), QUserMsg(action.text), this);
    connect(shown, &QAction::triggered, this, action.run);
    if (!action.icon.isEmpty())
        toolBar()->addAction(shown);
    menu_ << shown;
    entries_.push_back({action, shown});
    shown->setEnabled(isAvailable(entries_.back(), getSelected()));
}

void ZAQTreeWgt::addSeparator() {
    menu_ << new QAction(this);
    menu_.back()->setSeparator(true);
}

// The pointer leads into entries_, so it holds only until the next addAction.
ZAQTreeWgt::Entry* ZAQTreeWgt::find(const QString& text) {
    const auto entry = std::ranges::find_if(entries_, [&](const Entry& e) { return text == e.action.text; });
    return entry == entries_.end() ? nullptr : &*entry;
}

// The new test is first asked when the selection next changes or the context menu opens.
void ZAQTreeWgt::setAvailabilityFilter(const QString& text, PathTest test) {
    if (Entry* entry = find(text))
        entry->action.test = std::move(test);
}

void ZAQTreeWgt::setActionEnabled(const QString& text, bool enabled) {
    if (Entry* entry = find(text)) {
        entry->enabled = enabled;
        entry->shown->setEnabled(isAvailable(*entry, getSelected()));
    }
}

bool ZAQTreeWgt::isAvailable(const Entry& entry, const std::set<QString>& selected) const {
    // One answer for each ActionAvailability, in the order of that enum: with two paths selected,
    // withOne finds false and withSeveral true. A path test passes on an empty selection, as
    // all_of holds for an empty range.
    const bool suits[] = {true, !selected.empty(), selected.size() == 1, selected.size() > 1, entry.enabled};
    return suits[entry.action.availability] && (!entry.action.test || std::ranges::all_of(selected, entry.action.test));
}

void ZAQTreeWgt::updateWidgetState() {
    const std::set<QString> selected = getSelected();
    for (const Entry& entry : entries_)
        entry.shown->setEnabled(isAvailable(entry, selected));
}

void ZAQTreeWgt::activateCurrentItem() {
    const Entry* edit = find(c_EditAction);
    if (!edit || edit->shown->isEnabled())
        editObject();
    else if (QTreeWidgetItem* folder = treeWidget()->currentItem())
        folder->setExpanded(!folder->isExpanded());
}

void ZAQTreeWgt::fillContextMenu(QMenu& menu) {
    updateWidgetState();
    menu.addActions(menu_);
}
