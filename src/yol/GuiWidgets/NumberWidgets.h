#pragma once

// Widgets for numbers. A slider only helps to find a value: it never limits one.

#include "yol/GuiWidgets/ParamWgt.h"
#include "yol/GuiWidgets/Ranges.h"

class QComboBox;
class QLineEdit;
class QSlider;

// A whole number. It stays as it was typed; one outside the range is not applied.
class IntParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    IntParamWgt(QWidget* parent, const QString& name);
    void setRange(int min, int max);  // of the numbers that can be applied
    void setLimits(int min, int max); // those of the parameter: the range, which can only be narrowed afterwards
    void setSliderVisibility(bool isVisible);

  protected:
    QString findProblemInValue() const override;
    void doSetValue(const QString& value) override;

  private:
    void step(int steps);
    void placeSlider(const QString& value);

    class Field;
    Field* field_;
    QSlider* slider_;
    int min_ = -1000000000, max_ = 1000000000;
    int lowest_ = std::numeric_limits<int>::min(), highest_ = std::numeric_limits<int>::max();
};

// One to three numbers or expressions in the same units, each with a range for the slider.
class FloatParamWgtBase : public FullParamWgt {
    Q_OBJECT
  public:
    int getCount() const { return count_; }

    void setQuantityType(const QString& quantityType);    // "Length"; follows the user's choice of units
    void setUnitsOffer(const UnitsOffer& offer);          // for the values of a variable
    void setRange(const Range& range, int component = 0); // of the slider
    void setSliderPower(double power) { power_ = power; } // above 1: finer at the lower end
    void setLimits(double min, double max);               // numbers outside are not applied

  protected:
    QString findProblemInValue() const override;
    FloatParamWgtBase(QWidget* parent, const QString& name, int count);
    void setCount(int count);
    QLineEdit* field(int component) const { return fields_[component]; }
    QString shownUnits() const;
    void takeFields();
    void doSetValue(const QString& value) override;
    void doRefresh() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

  private:
    void showUnits(const QString& units);
    void arrange();
    void placeSlider();
    void takeSlider(int position);

    std::vector<QLineEdit*> fields_;
    int count_, current_ = 0; // the component that the slider moves
    QComboBox* units_;
    QSlider* slider_;
    QWidget *firstLine_, *secondLine_;
    QString quantityType_;
    UnitsOffer offer_;
    std::array<Range, 3> ranges_;
    std::optional<Range> limits_;
    double power_ = 1;
    bool hasSlider_ = false;
};

// "2.5 [m]", "0.3" or an expression.
class FloatParamWgt : public FloatParamWgtBase {
    Q_OBJECT
  public:
    FloatParamWgt(QWidget* parent, const QString& name) : FloatParamWgtBase(parent, name, 1) {}
};

// "1 [m], 0 [m], 2 [m]", or two such numbers.
class Float3ParamWgt : public FloatParamWgtBase {
    Q_OBJECT
  public:
    Float3ParamWgt(QWidget* parent, const QString& name) : FloatParamWgtBase(parent, name, 3) {}
    ~Float3ParamWgt() override;

    void showZ(bool isShown) { setCount(isShown ? 3 : 2); }
    void enableX(bool isEnabled);
    void enableY(bool isEnabled);

    void setPickable(bool isPickable); // with a button that takes the next point clicked in the view
    // Turns that point into the numbers of this row, all in base units; none leave the row as it is.
    using PickConversion = std::function<std::vector<float>(const std::vector<float>& point)>;
    void setPickConversion(PickConversion convert) { convertPick_ = std::move(convert); }
    void setPicking(bool isPicking) override;
    void setPickedValueInBaseUnits(const std::vector<float>& picked) override;

  protected:
    void hideEvent(QHideEvent* event) override;

  private:
    void stopPicking();
    QToolButton* pickButton_ = nullptr;
    PickConversion convertPick_;
};

// Any count of numbers or expressions, separated by commas. Numbers that are typed without units get those that are
// shown.
class ValueListParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    ValueListParamWgt(QWidget* parent, const QString& name);
    void setUnits(const QString& units);

  protected:
    void doSetValue(const QString& value) override;

  private:
    QLineEdit* line_;
    QLabel* units_;
};
