/*
 * Lists the loaded cases and reads the answer back from the current row, which shows a display
 * name while the engine's name travels along as item data.
 */
#include "Orvo/src/files/SelectCompareDialog.h"

#include "Orvo/src/base/CaseComparison.h"
#include "yol/GuiUtilities/QUserMsg.h"

SelectCompareDialog::SelectCompareDialog(QWidget* parent, bool showsFiles)
    : DialogWindow(parent, QUserMsg("Select Case for Comparison")), list_(new QTreeWidget) {
    setHelpId("Select Comparison Dialog");
    setHelpButtonVisible(false);
    list_->setRootIsDecorated(false);
    list_->setHeaderLabels({"Case", "Location"});
    // A hidden column still holds its text, so selectedResultsFile() works either way.
    list_->setColumnHidden(1, !showsFiles);
    for (const QString& name : loadedCaseNames())
        (new QTreeWidgetItem(list_, {getCaseDisplayName(name, false, true), caseResultsFile(name)}))
            ->setData(0, Qt::UserRole, name);
    // Without cases topLevelItem(0) is null and no row becomes current, which is why both getters
    // test currentItem() first.
    list_->setCurrentItem(list_->topLevelItem(0));

    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins({});
    column->addWidget(new QLabel(QUserMsg("Select a loaded case to compare with:")));
    column->addWidget(list_);
    setWidget(page);
}

int SelectCompareDialog::caseCount() const {
    return list_->topLevelItemCount();
}

QString SelectCompareDialog::selectedCase() const {
    return list_->currentItem() ? list_->currentItem()->data(0, Qt::UserRole).toString() : QString();
}

QString SelectCompareDialog::selectedResultsFile() const {
    return list_->currentItem() ? list_->currentItem()->text(1) : QString();
}
