#pragma once

#include "yol/GuiApplication/DialogWindow.h"

class QTreeWidget;

// Asks with which of the loaded cases a new one is to be compared. The first is selected at the start.
class SelectCompareDialog : public DialogWindow {
    Q_OBJECT
  public:
    explicit SelectCompareDialog(QWidget* parent, bool showsFiles = false);

    int caseCount() const;
    // Both are empty without cases.
    QString selectedCase() const; // its name in the engine
    QString selectedResultsFile() const;

  private:
    QTreeWidget* list_;
};
