/*
 * Runs two modal windows: a warning that the user can switch off, and a read-only viewer for long
 * texts. Only the warning gives an answer and touches the preferences.
 */
#include "Orvo/src/files/WarningDialogs.h"

#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"

#include <QPlainTextEdit>

bool showWarningWithPreference(const QString& preference, const QString& title, const QString& text,
                               const QString& acceptText, const QString& rejectText) {
    if (!preferences().getBoolValue(preference))
        return true;
    QMessageBox box(QMessageBox::Warning, title, text, QMessageBox::NoButton, QApplication::activeWindow());
    // The default format guesses, and could take a text with tags for markup.
    box.setTextFormat(Qt::PlainText);
    box.setCheckBox(new QCheckBox(QUserMsg("Don't show this warning again.")));
    box.setDefaultButton(box.addButton(acceptText, QMessageBox::AcceptRole));
    if (!rejectText.isEmpty())
        box.addButton(rejectText, QMessageBox::RejectRole);
    yol::gui::runModal(box);
    // Stored whichever button was pressed: a warning rejected with the box ticked stays away too,
    // and later calls give true without asking.
    preferences().setPrefValue(preference, !box.checkBox()->isChecked());
    preferences().saveData();
    // Escape presses the button to reject; where there is just the accepting one, it presses that,
    // and the result is true.
    return box.buttonRole(box.clickedButton()) == QMessageBox::AcceptRole;
}

void showErrorMessageViewer(const QString& text, const QString& title, QWidget* parent) {
    QDialog dialog(parent);
    dialog.setObjectName("Error Or Warning Message Viewer");
    dialog.setWindowTitle(title);
    dialog.setSizeGripEnabled(true);
    dialog.resize(dialog.fontMetrics().averageCharWidth() * 90, dialog.fontMetrics().height() * 16);
    auto* view = new QPlainTextEdit(text);
    view->setReadOnly(true);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    buttons->setCenterButtons(true);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    auto* column = new QVBoxLayout(&dialog);
    column->addWidget(view);
    column->addWidget(buttons);
    yol::gui::runModal(dialog);
}
