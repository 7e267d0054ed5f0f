#pragma once

#include "yol/GuiApplication/DialogWindow.h"

class QListWidget;

// Chooses from a list with a filter line: one entry, or several with check marks.
class GenericSelectionDialog : public DialogWindow {
    Q_OBJECT
  public:
    enum Count { one, several };
    // The value names what is chosen at first, joined by ",".
    GenericSelectionDialog(QWidget* parent, const QString& title, const QStringList& entries, const QString& value,
                           Count count = one);
    QString getValue() const;

    // One of the engine's colour maps; empty when the user cancels.
    static QString chooseColourMap(QWidget* parent, const QString& current);

  private:
    QListWidget* list_;
    Count count_;
};
