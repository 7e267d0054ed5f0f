#pragma once

#include "yol/GuiExpressions/Macro.h"
#include "yol/GuiWidgets/ResultSources.h"
#include "yol/GuiWidgets/ZAQObjectWidget.h"

class ComboParamWgt;
class ParamPanel;
class QLabel;
class QPushButton;
class QScrollArea;
class WidgetFactory;

// Lets the user choose a macro, give its inputs, run it and read its report.
class MacroCalculator : public ZAQObjectWidget {
    Q_OBJECT
  public:
    MacroCalculator(const WidgetFactory& factory, QWidget* parent, const QString& name);

    void setCaptionText(const QString& text);
    // A macro replaces one of the same name. A missing file is left out silently; faults in one are told.
    // Reports go into the folder, without one into the current one. False when the file gave no macro.
    bool loadMacro(const QString& file, const QString& reportFolder = {});
    void setMacro(const QString& name);
    void openMacro(); // asks for a file

  protected:
    void doUpdateZAQ() override;

  private:
    struct Entry {
        Macro macro;
        QString reportFile;
        ParamPanel* inputs = nullptr; // made when it is first chosen
        ResultSources sources{};      // of the report
    };
    Entry* current();
    void add(const Macro&, const QString& reportFolder);
    void showCurrent();
    ParamPanel* makeInputs(const Macro&);
    void calculate();
    void dropOldReport();
    void viewReport();

    const WidgetFactory& factory_;
    std::vector<Entry> entries_;
    QString addedLast_;
    QLabel *caption_, *status_;
    ComboParamWgt* choice_;
    QScrollArea* inputs_;
    QPushButton *calculate_, *viewReport_;
};
