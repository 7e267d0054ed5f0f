#pragma once

#include <QString>

class QWidget;

// A warning with the box "Don't show this warning again.", shown while the preference is on; the box turns that off.
// Without a text for it there is no button to reject. False when the user rejects the warning.
bool showWarningWithPreference(const QString& preference, const QString& title, const QString& text,
                               const QString& acceptText, const QString& rejectText = {});

// A long message in full and letter for letter, in a window that can be resized.
void showErrorMessageViewer(const QString& text, const QString& title, QWidget* parent = nullptr);
