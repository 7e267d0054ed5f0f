/*
 * Declares the calculator page that evaluates a chosen function from its parameter widgets. The
 * inherited calculate() drives it: it calls calculateCases() and records afterwards which sources
 * the results rest on.
 */
#pragma once

#include "Orvo/src/calculators/CalculatorPage.h"
#include "yol/GuiProxy/ParamMap.h"

class AxisSelectorParamWgt;
class CaseParamWgt;
class ComboParamWgt;
class LocatorParamWgt;
class QPushButton;
class VariableParamWgt;

// The function calculator: an area, average, force or the like on a location, for one case or for each.
class Calculator : public CalculatorPage {
    Q_OBJECT
  public:
    explicit Calculator(QWidget* parent);

  private:
    void doUpdateZAQ() override;
    void showEvent(QShowEvent*) override;
    void addBoundaryValuesButton(const char* values, const char* toolTip);
    void setFunction();
    void chooseLocation();

    // Runs inside CalculatorPage::calculate(), after earlier results have been cleared if that
    // option is checked. An early return still lets the base class record the sources.
    void calculateCases() override;
    QString groupPath() const;
    QStringList casesToCalculate() const;
    ParamMap arguments(const QString& caseName) const;
    QString header() const;
    QString equivalentExpression(const QString& chosenCase) const;

    ComboParamWgt *function_, *fluid_;
    LocatorParamWgt* location_;
    CaseParamWgt* case_;
    VariableParamWgt* variable_;
    AxisSelectorParamWgt* axis_;
    QCheckBox* showsExpression_;
    std::vector<QPushButton*> boundaryValuesButtons_;
};
