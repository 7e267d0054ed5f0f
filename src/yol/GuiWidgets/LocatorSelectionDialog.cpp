/*
 * Fills a tree from nested items, selects the given values and hides what the filter text does not
 * match. The constructor runs the recursive add first, which collects the rows to select, and
 * connects the selection signal last, so the initial selection is not announced. The answer is
 * read from the tree itself once the dialog is done.
 */
#include "yol/GuiWidgets/LocatorSelectionDialog.h"

#include "yol/GuiWidgets/selectOnly.h"

bool filterTree(QTreeWidgetItem* folder, const QString& wanted) {
    bool hasAny = false;
    for (int row = 0; row < folder->childCount(); ++row) {
        QTreeWidgetItem* item = folder->child(row);
        const bool matches = item->text(0).contains(wanted, Qt::CaseInsensitive);
        // Below a matching folder the search goes on with an empty text, which every name
        // contains: "pump" keeps all of a folder "Pumps". The descent is needed there too, to
        // bring back rows that an earlier text has hidden.
        const bool leadsToMatch = filterTree(item, matches ? QString() : wanted);
        item->setHidden(!matches && !leadsToMatch);
        // Only a folder that stays for the sake of its content is opened. An empty filter matches
        // everything, so it opens none.
        if (leadsToMatch && !matches)
            item->setExpanded(true);
        hasAny |= !item->isHidden();
    }
    return hasAny;
}

LocatorSelectionDialog::LocatorSelectionDialog(QWidget* parent, const QString& title, const Items& items,
                                               const QStringList& selected, bool multiple)
    : QDialog(parent), tree_(new QTreeWidget(this)) {
    setWindowTitle(title);
    auto* filter = new QLineEdit(this);
    filter->setPlaceholderText(translated("Filter"));
    filter->setClearButtonEnabled(true);
    tree_->setHeaderHidden(true);
    tree_->setUniformRowHeights(true);
    tree_->setSelectionMode(multiple ? QAbstractItemView::ExtendedSelection : QAbstractItemView::SingleSelection);
    // Without nested items there are no branches to draw, and the tree looks like a plain list.
    tree_->setRootIsDecorated(std::ranges::any_of(items, [](const auto& item) { return !item.children.empty(); }));
    QModelIndexList chosenItems;
    add(tree_->invisibleRootItem(), items, QSet<QString>(selected.begin(), selected.end()), chosenItems);
    selectOnly(*tree_, chosenItems);
    if (const auto chosen = tree_->selectedItems(); !chosen.isEmpty())
        tree_->scrollToItem(chosen.first()); // opens the folders around it
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(filter);
    layout->addWidget(tree_);
    layout->addWidget(buttons);
    resize(48 * fontMetrics().averageCharWidth(), 30 * fontMetrics().height());

    connect(filter, &QLineEdit::textChanged, this,
            [this](const QString& text) { filterTree(tree_->invisibleRootItem(), text); });
    connect(tree_, &QTreeWidget::itemSelectionChanged, this, &LocatorSelectionDialog::itemSelectionChanged);
    connect(tree_, &QTreeWidget::itemDoubleClicked, this, [this](QTreeWidgetItem* item) {
        // Folders cannot be selected, so a double click on one does not close the dialog.
        if (item->isSelected())
            accept();
    });
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

// A choice with an empty value becomes a row that cannot be chosen, since add takes it for a
// folder.
LocatorSelectionDialog::Items LocatorSelectionDialog::listOf(const Choices& choices) {
    Items items;
    for (const Choice& choice : choices)
        items.push_back({choice.text, choice.value, choice.icon});
    return items;
}

void LocatorSelectionDialog::add(QTreeWidgetItem* parent, const Items& items, const QSet<QString>& selected,
                                 QModelIndexList& chosen) {
    for (const LocatorSelectionDialogItem& source : items) {
        auto* item = new QTreeWidgetItem(parent, {source.text});
        item->setIcon(0, source.icon);
        item->setData(0, Qt::UserRole, source.value);
        // Enabled but not selectable: a folder can be opened, yet adds no empty entry to
        // getValues.
        if (source.value.isEmpty())
            item->setFlags(Qt::ItemIsEnabled);
        else if (selected.contains(source.value))
            chosen << tree_->indexFromItem(item);
        add(item, source.children, selected, chosen);
        if (!source.children.empty())
            item->setExpanded(source.isOpen);
    }
}

QStringList LocatorSelectionDialog::getValues() const {
    QStringList values;
    // The flag asks for selection alone, so a selected row counts even while the filter hides it.
    for (QTreeWidgetItemIterator item(tree_, QTreeWidgetItemIterator::Selected); *item; ++item)
        values << (*item)->data(0, Qt::UserRole).toString();
    return values;
}
