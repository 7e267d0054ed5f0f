/*
 * Gives each distinct results file a line edit that starts with a name proposed from the file's
 * own. names_ keys the edits by the paths as given, so caseNames() can tell apart files of the
 * same name in different folders.
 */
#include "Orvo/src/files/CaseNameSelectDialog.h"

#include "yol/GuiUtilities/QUserMsg.h"

CaseNameSelectDialog::CaseNameSelectDialog(const QStringList& files, QWidget* parent)
    : DialogWindow(parent, QUserMsg("Edit Case Names")) {
    setHelpId("Edit Case Name Dialog");
    setHelpButtonVisible(false);
    const auto* validator = new QRegularExpressionValidator(QRegularExpression(R"([a-zA-Z][_a-zA-Z0-9\s|]*)"), this);
    auto* table = new QWidget;
    auto* grid = new QGridLayout(table);
    grid->setContentsMargins({});
    grid->addWidget(new QLabel(QUserMsg("Case Name")), 0, 0);
    grid->addWidget(new QLabel(QUserMsg("Results File")), 0, 1);
    for (const QString& file : QStringSet(files.begin(), files.end())) {
        QLineEdit* name = names_[file] = new QLineEdit(proposeName(file));
        name->setValidator(validator);
        name->setMinimumWidth(fontMetrics().averageCharWidth() * 30);
        auto* label = new QLabel(QFileInfo(file).fileName());
        label->setTextFormat(Qt::PlainText);
        // The label is set to plain text; a tool tip has no such setting, so the path is escaped
        // instead.
        label->setToolTip(file.toHtmlEscaped());
        name->setAccessibleName(label->text());
        const int row = grid->rowCount();
        grid->addWidget(name, row, 0);
        grid->addWidget(label, row, 1);
    }
    grid->setRowStretch(grid->rowCount(), 1);
    setWidget(table);
}

QStringMap CaseNameSelectDialog::caseNames() const {
    QStringMap names;
    for (const auto& [file, name] : names_)
        names[file] = name->text().simplified();
    return names;
}

// For "01_fan-A.v2.res", baseName() stops at the first dot and leaves "01_fan-A"; the hyphen
// becomes a blank, and what stands before the first letter goes, which gives "fan A". Without a
// letter the result is empty.
QString CaseNameSelectDialog::proposeName(const QString& file) {
    static const QRegularExpression illegal(R"([^_A-Za-z0-9\s|])"), beforeFirstLetter(R"(^[_0-9\s|]*)");
    return QFileInfo(file).baseName().replace(illegal, " ").remove(beforeFirstLetter);
}
