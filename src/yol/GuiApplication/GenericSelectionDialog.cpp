/*
 * Offers entries in a list that a filter line narrows, and returns the chosen ones as text joined
 * by commas. The constructor marks the entries that the value names, and getValue() reads the
 * marks back: both go by the same count, with check marks for several and the list's selection for
 * one. chooseColourMap() runs such a dialog over sorted names from the engine.
 */
#include "yol/GuiApplication/GenericSelectionDialog.h"

#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <QBoxLayout>
#include <QLineEdit>
#include <QListWidget>

namespace {

QString chooseSorted(QWidget* parent, const QString& title, QStringList names, const QString& current) {
    names.sort(Qt::CaseInsensitive);
    // Case matters here, so "Jet" and "jet" both stay, side by side after the sort.
    names.removeDuplicates();
    GenericSelectionDialog dialog(parent, title, names, current);
    return yol::gui::runModal(dialog) == QDialog::Accepted ? dialog.getValue() : QString();
}

} // namespace

GenericSelectionDialog::GenericSelectionDialog(QWidget* parent, const QString& title, const QStringList& entries,
                                               const QString& value, Count count)
    : DialogWindow(parent, title), list_(new QListWidget), count_(count) {
    const QStringList chosen = QStringUtils::qStringToQStringList(value);
    for (const QString& entry : entries) {
        auto* item = new QListWidgetItem(entry, list_);
        if (count == several)
            item->setCheckState(chosen.contains(entry) ? Qt::Checked : Qt::Unchecked);
        else if (entry == value)
            list_->setCurrentItem(item);
    }
    auto* filter = new QLineEdit;
    filter->setPlaceholderText(QUserMsg("Filter"));
    filter->setClearButtonEnabled(true);
    // Entries are only hidden, so a check mark on one that no longer fits still counts in
    // getValue().
    connect(filter, &QLineEdit::textChanged, this, [this](const QString& text) {
        for (int i = 0; i < list_->count(); ++i)
            list_->item(i)->setHidden(!list_->item(i)->text().contains(text, Qt::CaseInsensitive));
    });
    if (count == one)
        connect(list_, &QListWidget::itemDoubleClicked, this, &DialogWindow::accept);
    setWidget(list_);
    layout_->insertWidget(0, filter);
    filter->setFocus();
    setCharWidth(44);
    setCharHeight(26);
}

QString GenericSelectionDialog::getValue() const {
    QStringList chosen;
    // Goes through the list, so the names come in its order; with none chosen the text is empty,
    // as after a cancel in chooseSorted().
    for (int i = 0; i < list_->count(); ++i)
        if (const QListWidgetItem* item = list_->item(i);
            count_ == several ? item->checkState() == Qt::Checked : item->isSelected())
            chosen << item->text();
    return chosen.join(',');
}

QString GenericSelectionDialog::chooseColourMap(QWidget* parent, const QString& current) {
    const QStringVector names = engine().getColourMapNames();
    return chooseSorted(parent, QUserMsg("Color Map Selector"), {names.begin(), names.end()}, current);
}
