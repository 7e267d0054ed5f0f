#pragma once

#include "yol/GuiWidgets/ZAQObjectEditor.h"

class Rows;

// Sets up the engine's object EXPORT and starts the export. It starts from the settings of the last one.
class ExportEditor : public ZAQObjectEditor {
    Q_OBJECT
  public:
    enum ExportType { GenericExport, VorynExport, ExternalDataExport };

    // In a dialog of its own. True when an export was started.
    static bool open(QWidget* parent, ExportType);

    bool isReadyToApply() override; // completes the file's name, and asks before it is overwritten

  private:
    explicit ExportEditor(ExportType);
    void addOptions(const Rows&);
    void start();
    bool mayWrite(const QString& file);

    ExportType mode_;
    QString overwrittenFile_; // to which the user has agreed
};
