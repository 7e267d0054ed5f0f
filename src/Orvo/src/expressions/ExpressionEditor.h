#pragma once

#include "yol/GuiWidgets/ZAQObjectWidget.h"

class MultiLineExpressionEditor;
class ParamWgt;
class QLabel;
class QPushButton;
class QTabWidget;

// One expression: its definition with its value, its plot, and its value at a point. What is typed stays until it is
// applied or reset. An input parameter of the host platform can only be read.
class ExpressionEditor : public ZAQObjectWidget {
    Q_OBJECT
  public:
    explicit ExpressionEditor(QWidget* parent);

    void editExistingExpression(const QString& name);
    void editNewExpression(const QString& name);
    void clearEditor();
    bool settleEdits() override;
    const QString& getName() const { return name_; }

  Q_SIGNALS:
    void selectOnNextUpdate(const QString& name);

  protected:
    void doUpdateZAQ() override; // evaluates only while it is seen, for that may take long
    void showEvent(QShowEvent*) override;

  private:
    QWidget* createDefinitionPage();
    void open(const QString& name, bool isNew);
    void showDefinition(const QString& text);
    void showValue();
    bool apply();

    QString name_, savedDefinition_; // as it was opened
    bool isNew_ = false;
    QLabel* details_;
    QTabWidget* tabs_;
    MultiLineExpressionEditor* definition_;
    ParamWgt* value_;
    QPushButton* apply_;
};
