#pragma once

// Rows that only the options need. Preferences have no engine to refuse a value, so these take none that is wrong.

#include "yol/GuiWidgets/ChoiceWidgets.h"

class QButtonGroup;
class QDoubleSpinBox;
class QSlider;

// A number from 0 to a limit.
class DecimalParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    DecimalParamWgt(QWidget* parent, const QString& name, double max);

  private:
    void doSetValue(const QString& value) override;
    QDoubleSpinBox* number_;
};

// One of a few long sentences, one below the other.
class RadioColumnParamWgt : public ParamWgt {
    Q_OBJECT
  public:
    RadioColumnParamWgt(QWidget* parent, const QString& name, const Choices& choices);

  private:
    void doSetValue(const QString& value) override;
    Choices choices_;
    QButtonGroup* buttons_;
};

// A percentage: of the domain's extents, or with a minus sign of the average face's.
class LayerToleranceParamWgt : public ParamWgt {
    Q_OBJECT
  public:
    LayerToleranceParamWgt(QWidget* parent, const QString& name);

  private:
    void doSetValue(const QString& value) override;
    ParamWgt *size_, *sign_;
};

// 0 to 100, from "Weaker" to "Stronger".
class StrengthParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    StrengthParamWgt(QWidget* parent, const QString& name);

  private:
    void doSetValue(const QString& value) override;
    QSlider* slider_;
};
