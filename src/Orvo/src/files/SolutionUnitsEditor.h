#pragma once

#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiUtilities/QStringUtils.h"

#include <optional>
#include <QWidget>

class QCheckBox;
class QComboBox;

// The units of mass, length, time, temperature and angle in which a results file is written.
class SolutionUnitsEditor : public QWidget, public HelpLink, public WindowContent {
    Q_OBJECT
  public:
    using LoadOptions = std::vector<QStringPair>; // of the load action: {"lengthUnit", "mm"}

    // For a file that doesn't tell its units. None when the user cancels. The units chosen are offered for the next
    // file, and are taken for it when he wants no such questions.
    static std::optional<LoadOptions> ask(QWidget* parent, const QString& file, bool namesFile = false);

    struct Options {
        bool isEditable = false; // otherwise it shows the units of the loaded results
        QString fileName = {};
        QString boxLabel = {};
        QString note = {}; // rich text
    };
    SolutionUnitsEditor(QWidget* parent, const Options&);

    void setDontShowAgain(bool);
    bool dontShowAgain() const;
    bool isReadyToApply() override;

  private:
    QStringList chosenUnits() const;

    std::vector<QComboBox*> units_;
    QCheckBox* dontShowAgain_;
};
