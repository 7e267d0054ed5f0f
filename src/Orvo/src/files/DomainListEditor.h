#pragma once

#include "yol/GuiApplication/HelpLink.h"

#include <optional>
#include <QWidget>

class QCheckBox;
class QListWidget;

// Asks which domains of a results file to load.
class DomainListEditor : public QWidget, public HelpLink {
    Q_OBJECT
  public:
    // The DATA READER block that goes before the file's load action; none when the user cancels. The user is asked only
    // about a file of several domains, and while the preference "Show Domain Selector" is on.
    static std::optional<QString> ask(QWidget* parent, const QString& file, const QString& fileType,
                                      bool namesFile = false);

  private:
    DomainListEditor(QStringList domains, const QString& fileName);
    QStringList selectedDomains() const;

    QListWidget* list_;
    QCheckBox* dontShowAgain_;
};
