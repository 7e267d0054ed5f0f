/*
 * Shows choices as rows that each carry their value beside the text, and turns the selected rows
 * into one value. A value from outside comes through doSetValue, which selects the matching rows
 * while the list is silent; a selection by the user goes through takeSelection to takeEdit. Both
 * ways end in the state of the buttons that need a selection.
 */
#include "yol/GuiWidgets/ListParamWgt.h"

#include "yol/GuiApplication/Icons.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/selectOnly.h"

ListParamWgt::ListParamWgt(QWidget* parent, const QString& name, bool multiple)
    : ParamWgt(parent, name), list_(new QTreeWidget(this)), buttons_(new QVBoxLayout) {
    list_->setRootIsDecorated(false);
    list_->setHeaderHidden(true);
    list_->setUniformRowHeights(true);
    list_->setContextMenuPolicy(Qt::ActionsContextMenu);
    list_->setSelectionMode(multiple ? QAbstractItemView::ExtendedSelection : QAbstractItemView::SingleSelection);
    buttons_->setSpacing(2);
    buttons_->setAlignment(Qt::AlignTop);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(4);
    layout->addWidget(list_, 1);
    layout->addLayout(buttons_);
    setFocusProxy(list_);
    connect(list_, &QTreeWidget::itemSelectionChanged, this, &ListParamWgt::takeSelection);
}

void ListParamWgt::setChoices(const Choices& choices) {
    if (choices == choices_)
        return;
    choices_ = choices;
    // Removing a selected row would otherwise count as a change by the user, and takeSelection
    // would pass on a value without that entry.
    const QSignalBlocker quiet(list_);
    while (list_->topLevelItemCount() > int(choices.size()))
        delete list_->topLevelItem(int(choices.size()));
    for (int row = 0; row < int(choices.size()); ++row) {
        QTreeWidgetItem* item =
            row < list_->topLevelItemCount() ? list_->topLevelItem(row) : new QTreeWidgetItem(list_);
        item->setText(0, choices[row].text);
        item->setIcon(0, choices[row].icon);
        item->setData(0, Qt::UserRole, choices[row].value);
    }
    // Reused rows may stand for another choice now, so the selection is made anew from the kept
    // value.
    doSetValue(getValue());
}

void ListParamWgt::setColumns(const QStringList& titles) {
    list_->setHeaderLabels(titles);
    list_->setHeaderHidden(titles.isEmpty());
}

void ListParamWgt::setVisibleRows(int count) {
    // A visible header counts as one more row, so setColumns has to come before this.
    list_->setFixedHeight((count + !list_->isHeaderHidden()) * (fontMetrics().height() + 2) + 6);
}

QAction* ListParamWgt::addButton(const QString& icon, const QString& text, std::function<void()> run,
                                 bool needsSelection) {
    auto* action = new QAction(translated(text), this);
    action->setIcon(yol::getIcon(icon));
    connect(action, &QAction::triggered, this, std::move(run));
    list_->addAction(action);
    auto* button = new QToolButton(this);
    button->setDefaultAction(action);
    buttons_->addWidget(button);
    if (needsSelection)
        selectionActions_.push_back(action);
    // An action that needs a selection starts out disabled when nothing is selected.
    updateButtonStatus();
    return action;
}

void ListParamWgt::doSetValue(const QString& value) {
    const QStringList values = QStringUtils::qStringToQStringList(value, ',');
    const QSet<QString> selected(values.begin(), values.end());
    QModelIndexList items;
    for (int row = 0; row < list_->topLevelItemCount(); ++row)
        if (const QTreeWidgetItem* item = list_->topLevelItem(row);
            selected.contains(item->data(0, Qt::UserRole).toString()))
            items << list_->indexFromItem(item);
    // With the signal blocked takeSelection does not run, hence the call for the buttons below.
    const QSignalBlocker quiet(list_);
    selectOnly(*list_, items);
    updateButtonStatus();
}

void ListParamWgt::takeSelection() {
    QStringList selected;
    // Read from top to bottom, so the value follows the order of the list and not that of the
    // clicks.
    for (int row = 0; row < list_->topLevelItemCount(); ++row)
        if (const QTreeWidgetItem* item = list_->topLevelItem(row); item->isSelected())
            selected << item->data(0, Qt::UserRole).toString();
    updateButtonStatus();
    takeEdit(selected.join(','));
}

void ListParamWgt::updateButtonStatus() {
    for (QAction* action : selectionActions_)
        action->setEnabled(!list_->selectedItems().isEmpty());
}
