#pragma once

#include "Orvo/src/widgets/VariableListUtilities.h"
#include "yol/GuiWidgets/ZAQObjectWidget.h"

class CaseParamWgt;
class Float3ParamWgt;
class QComboBox;
class QLineEdit;
class QToolButton;

// The strip below the 3-D view that shows the value of a variable at a point, typed or picked.
class ProbeWindow : public ZAQObjectWidget {
    Q_OBJECT
  public:
    ProbeWindow();

    // The point is in base units. An empty variable or case leaves the one that is chosen.
    void setPointToProbe(const std::vector<float>& point, const QString& variable, const QString& caseName);
    void reset();     // for other results
    void hideValue(); // up to the next update

  private:
    class PointField;

    void doUpdateZAQ() override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void startPicking();
    void takePick(std::vector<float> point);
    void chooseVariable(const QString& variable);
    void updateVariableList();
    void probe(); // as the user asks for it
    void measure(bool movesMark);
    void showValue();
    void forget();

    Float3ParamWgt* point_;
    QToolButton* stick_;
    QComboBox* variables_;
    CaseParamWgt* case_;
    QLineEdit* result_;
    VariableListUtilities lists_;
    QString variable_;
    bool isProbed_ = false; // the point that is shown
};
