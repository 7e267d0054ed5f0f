#pragma once

// The tabs "Plot" and "Evaluate" of the expression editor. Both ask the engine's object EXPRESSION PREVIEW.

#include "yol/GuiProxy/ParamMap.h"

#include <QWidget>

class CaseParamWgt;
class ParamPanel;
class ParamWgt;
class Plot;
class QPushButton;
class QStackedWidget;

// A form with a row for each variable of an expression, and the case where the expression leaves that open.
class PreviewPage : public QWidget {
    Q_OBJECT
  public:
    // After every update. Rows of variables that stay keep their values; the result goes when a definition changes.
    void showExpression(const QString& name);

  protected:
    QWidget* createForm(); // with the case
    virtual ParamWgt* createRow(const QString& variable) = 0;
    virtual void startAfresh() = 0;
    virtual void updateResult() {}

    // Sets the values and reads the answer "name=value,name=value". Empty after a failure, which the user was told.
    ParamMap ask(ParamMap values, const QString& query);

    ParamPanel* panel_ = nullptr;
    std::map<QString, ParamWgt*> rows_;
    QString name_;

  private:
    void setRequiredVariables(const QStringList& variables);

    CaseParamWgt* case_ = nullptr;
    ParamMap definitions_; // of all expressions, when the rows were made
};

class ExpressionEvalTab : public PreviewPage {
    Q_OBJECT
  public:
    ExpressionEvalTab();

  private:
    ParamWgt* createRow(const QString& variable) override;
    void startAfresh() override;
    void updateResult() override;
    void evaluateExpression();

    ParamWgt* value_;
    QPushButton* evaluate_;
};

// One variable runs through a range while the others are fixed.
class ExpressionPreviewStack : public PreviewPage {
    Q_OBJECT
  public:
    ExpressionPreviewStack();

  private:
    ParamWgt* createRow(const QString& variable) override;
    void startAfresh() override;
    void updateResult() override;
    void viewPlot();
    void checkValidRange();

    QStackedWidget* pages_;
    ParamWgt* steps_;
    QPushButton* plotButton_;
    Plot* plot_;
};
