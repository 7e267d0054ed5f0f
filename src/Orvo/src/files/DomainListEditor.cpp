/*
 * Asks in a modal dialog which domains to load and turns the answer into a block for /DATA READER.
 * ask() gets the domains from the engine and decides whether to ask at all; the constructor
 * preselects what was chosen for the file before, which it reads back from the same parameter that
 * the block sets. The selection is read after the dialog is accepted.
 */
#include "Orvo/src/files/DomainListEditor.h"

#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/selectOnly.h"

#include <QListWidget>

namespace {

QString loadOnly(const QStringList& domains) {
    return EngineInterface::makeZAQ({{"/DATA READER", {{"Domains to Load", domains.join(',')}}}});
}

// The choice made for the file before.
QSet<QString> previousChoice() {
    const QStringList domains =
        QStringUtils::qStringToQStringList(engine().getObjectParamValueByPath("/DATA READER", "Domains to Load"));
    return {domains.begin(), domains.end()};
}

} // namespace

std::optional<QString> DomainListEditor::ask(QWidget* parent, const QString& file, const QString& fileType,
                                             bool namesFile) {
    const QStringList domains = QStringUtils::qStringToQStringList(engine().getResFileDomainList(file, fileType));
    // Even when nobody is asked, a block with an empty list is returned, so that the parameter
    // does not keep the choice made for another file.
    if (domains.size() < 2 || !preferences().getBoolValue("Show Domain Selector"))
        return loadOnly({});

    auto* editor = new DomainListEditor(domains, namesFile ? QFileInfo(file).fileName() : "");
    DialogWindow window(parent, QUserMsg("Domain Selector"));
    window.setWidget(editor);
    window.setHelpButtonVisible(false);
    // Connected after the constructor has made its selection, so this reacts to later changes. OK
    // is off while nothing is selected, because an empty list would be read as no restriction.
    connect(editor->list_, &QListWidget::itemSelectionChanged, &window,
            [&] { window.enableOkButton(!editor->selectedDomains().isEmpty()); });
    if (yol::gui::runModal(window) != QDialog::Accepted)
        return {};
    // Reached on OK alone: a cancelled dialog leaves the preference as it was, even with the box
    // checked.
    preferences().setPrefValue("Show Domain Selector", !editor->dontShowAgain_->isChecked());
    preferences().saveData();
    const QStringList selected = editor->selectedDomains();
    // With 3 of 3 domains selected the list is written empty, with 2 of 3 it holds the two names.
    return loadOnly(selected.size() == domains.size() ? QStringList() : selected);
}

DomainListEditor::DomainListEditor(QStringList domains, const QString& fileName)
    : HelpLink("Data Reader Editor:Domain Selector Panel"), list_(new QListWidget),
      dontShowAgain_(new QCheckBox(QUserMsg("Don't show this panel again"))) {
    domains.sort();
    const QIcon icon = yol::getIcon(ConfigStoreBase::baseInstance()->getIconForType("DOMAIN"));
    for (const QString& domain : domains)
        new QListWidgetItem(icon, domain, list_);
    list_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    // Names that this file lacks drop out: after "Rotor,Stator", a file with Casing and Rotor
    // starts with Rotor selected. If no name matches, the whole list is selected.
    const QSet<QString> before = previousChoice();
    QModelIndexList chosen;
    for (int row = 0; row < list_->count(); ++row)
        if (const QListWidgetItem* item = list_->item(row); before.contains(item->text()))
            chosen << list_->indexFromItem(item);
    if (chosen.isEmpty())
        list_->selectAll();
    else
        selectOnly(*list_, chosen);

    auto* heading = new QLabel(fileName.isEmpty() ? QUserMsg("Domains to load")
                                                  : QUserMsg("Select domains to load from file:\n\n%1").arg(fileName));
    heading->setTextFormat(Qt::PlainText);
    heading->setBuddy(list_);
    auto* note = new QLabel(
        QUserMsg("Note that you can enable this panel at any time from <i>Edit > Options > Lumora > Files</i>"));
    note->setWordWrap(true);

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    for (QWidget* widget : std::initializer_list<QWidget*>{heading, list_, dontShowAgain_, note})
        column->addWidget(widget);
}

QStringList DomainListEditor::selectedDomains() const {
    QStringList domains;
    for (const QListWidgetItem* item : list_->selectedItems())
        domains << item->text();
    // The selection comes in no promised order; sorting makes the block independent of the order
    // of clicks.
    domains.sort();
    return domains;
}
