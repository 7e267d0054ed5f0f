#pragma once

#include "yol/GuiWidgets/ResultSources.h"
#include "yol/GuiWidgets/ZAQObjectWidget.h"

class ParamPanel;
class QBoxLayout;
class QCheckBox;
class QTextEdit;

// What the function and the mesh calculator share: arguments, a box of results, and the button "Calculate".
class CalculatorPage : public ZAQObjectWidget {
    Q_OBJECT
  public:
    void clearResults();

  protected:
    CalculatorPage(QWidget* parent, const char* title);

    void doUpdateZAQ() override;
    void calculate();
    virtual void calculateCases() = 0; // waits for each, and stops at the first that fails or is stopped

    void appendResult(const QString& html);
    QCheckBox* addOption(const char* text, bool isChecked);

    ParamPanel* arguments_;
    QBoxLayout* buttons_;

  private:
    void dropOldResults();

    ResultSources sources_;
    QTextEdit* results_;
    QBoxLayout* options_;
    QCheckBox* clearsResults_;
};
