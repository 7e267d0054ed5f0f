#pragma once

#include "Orvo/src/files/FileLoadParameters.h"
#include "yol/GuiApplication/FileSelectionDialogBase.h"

class QCheckBox;
class QLineEdit;
class ResultsLoadOptions;
class TableExportOptions;
class QRadioButton;

// Lumora's file dialog: the types of FileTypes.cpp, six of them with options. One is made for each use:
//
//     FileSelectionDialog dialog(window);
//     dialog.setStateLoadResults(true);
//     const QString file = dialog.getFileName("Read State");
//     if (!file.isEmpty() && dialog.isStateOverwrite()) ...
class FileSelectionDialog : public FileSelectionDialogBase {
    Q_OBJECT
  public:
    explicit FileSelectionDialog(QWidget* parent = nullptr);

    // "Load Results"
    void setFileLoadParameters(const FileLoadParameters&);
    FileLoadParameters getFileLoadParameters() const;

    // "Load Timesteps"
    bool isIgnoreDuplicates() const;

    // "Read State"
    void setStateLoadResults(bool);
    bool isStateLoadResults() const;
    bool isStateOverwrite() const;
    bool isStateKeepExpressions() const;

    // "Load Comment", "Load Table"
    void proposeUniqueCommentName();
    void proposeUniqueTableName();
    QString getCommentName() const;
    QString getTableName() const;

    // "Save Table": the table's own settings, and the text that gives it those of the dialog.
    void setTableExportSettings(const QString& tablePath);
    QString getTableExportSettingsZAQ(const QString& tablePath) const;

  private:
    QWidget* createTimestepOptions();
    QWidget* createStateOptions();

    ResultsLoadOptions* loadOptions_;
    TableExportOptions* tableOptions_;
    QCheckBox *ignoreDuplicates_, *loadResults_, *keepExpressions_;
    QRadioButton* replaceState_;
    QLineEdit *commentName_, *tableName_;
};
