#pragma once

#include "yol/GuiUtilities/QUserMsg.h"

#include <functional>
#include <QMessageBox>

namespace yol::gui {
// Runs a modal dialog, which takes input and shows the ordinary cursor even while the engine works.
int runModal(QDialog& dialog);
// Plain text. Of a long one the box shows the beginning, and the rest on demand, so that it fits on every screen.
void setMessage(QMessageBox& box, const QString& text);
// Below a field, for some seconds. Unlike a tool tip it stays when the focus moves on.
void showHint(const QWidget& field, const QString& text);
} // namespace yol::gui

// Modal boxes above the active window. Their texts are plain, so names and paths need no care.
namespace MessageHandler {

// The kind is a QMessageBox::Icon; without a title the kind gives one.
void displayMessage(const QString& text, int kind = QMessageBox::Information, const QString& title = {});

// The position of the button chosen. The first is the default, and Escape chooses the last.
int ask(const QString& title, const QString& text, const QStringList& buttons, int kind = QMessageBox::Question);

// Before typed text that was not applied would go: asks whether to apply it, drop it, or stay with it. False: it stays,
// because the user wants that or because `apply` has failed.
bool settleEdits(const QString& name, const std::function<bool()>& apply);

// A notice with a box "don't show again", shown while the preference is on. With `cancellable` it has OK and Cancel:
// false for Cancel.
bool displayNotice(const QString& preference, const QString& title, const QString& text, bool cancellable = false);

} // namespace MessageHandler

// False when it cannot be written; the user has then been told.
namespace FileChecker {
bool isGoodForWriting(const QString& file);
bool dirIsGoodForWriting(const QString& directory);
} // namespace FileChecker
