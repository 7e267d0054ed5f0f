#pragma once

#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiUtilities/QStringUtils.h"

class QLineEdit;

// Asks for the name of the case of each results file. Whether a name is taken is for the caller to check.
class CaseNameSelectDialog : public DialogWindow {
    Q_OBJECT
  public:
    CaseNameSelectDialog(const QStringList& files, QWidget* parent);

    QStringMap caseNames() const; // by file; a name may be empty

    // "3-stage rotor.res" gives "stage rotor".
    static QString proposeName(const QString& file);

  private:
    std::map<QString, QLineEdit*> names_;
};
