/*
 * Edits whole numbers, numbers with units, points and lists of values, and keeps field, slider and
 * stored value in step. A value from outside comes through doSetValue, which fills the fields and
 * places the slider silently. Typing, a slider move or a picked point goes the other way and ends
 * in an edit of the parameter. Numbers typed without units are stored with those shown, and the
 * fields leave these out again. Finding the units of an expression takes a query to the engine, so
 * the result is dropped if the text has changed in the meantime.
 */
#include "yol/GuiWidgets/NumberWidgets.h"

#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/PickHandlerIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/FormulaText.h"
#include "yol/GuiWidgets/TextWidgets.h"
#include "yol/ZAQAPI/ParameterValues.h"

#include <QFocusEvent>
#include <QPointer>
#include <QSlider>
#include <QSpinBox>

namespace {

// A QSlider counts in whole numbers, so the one for decimals has positions from 0 to 1000 that are
// mapped to its range: with a power of 1, position 250 in a range from 0 to 2 means 0.5.
constexpr int sliderSteps = 1000;

QWidget* newLine(QWidget* parent) {
    auto* line = new QWidget(parent);
    auto* layout = new QHBoxLayout(line);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(4);
    return line;
}

void addTo(QWidget* line, QWidget* widget, int stretch) {
    static_cast<QBoxLayout*>(line->layout())->addWidget(widget, stretch);
}

QSlider* newSlider(QWidget* parent) {
    auto* slider = new QSlider(Qt::Horizontal, parent);
    ignoreWheelWithoutFocus(slider);
    // The Tab key passes the slider by and goes on to the next field.
    slider->setFocusPolicy(Qt::ClickFocus);
    slider->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    slider->hide();
    return slider;
}

QStringList splitComponents(const QString& value) {
    QStringList components;
    for (const std::string& component : yol::splitListValue(value.toStdString()))
        components << QString::fromStdString(component);
    return components;
}

// "0,5" means a half to those whose keyboards have it so.
QString withDecimalPoint(const QString& text) {
    // Only a text that is one number as a whole is changed. In "1,2,3" or "max(1,2)" the commas
    // separate, and they stay.
    static const QRegularExpression decimalComma(R"(^[-+]?\d+,\d+([eE][-+]?\d+)?$)");
    return QLocale().decimalPoint() == "," && decimalComma.match(text).hasMatch() ? QString(text).replace(',', '.')
                                                                                  : text;
}

bool isWithoutUnits(const QString& formula) {
    return engine().sendQuery("units of expression, " + formula) == "[]";
}

// What is typed without units counts in those beside the field.
QString withShownUnits(const QString& text, const QString& units) {
    // With bar shown, "5" takes on bar, "5 [Pa]" stays as it is and "0.3 + 0.05" becomes "(0.3 +
    // 0.05) * 1 [bar]". Numbers are settled first, so that the engine is asked about expressions
    // only.
    if (const auto number = NumberText::parse(text))
        return number->units.isEmpty() ? withUnits(text, units) : text;
    return !text.isEmpty() && !units.isEmpty() && isWithoutUnits(text) ? FormulaText{text, units}.toText() : text;
}

} // namespace

// ---- Whole numbers

// The text is the parameter widget's, which also knows the steps.
class IntParamWgt::Field : public QAbstractSpinBox {
  public:
    explicit Field(IntParamWgt& owner) : QAbstractSpinBox(&owner), owner_(owner) {
        setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        ignoreWheelWithoutFocus(this);
        // textEdited comes from typing alone, so a text set by doSetValue does not return as an
        // edit.
        connect(lineEdit(), &QLineEdit::textEdited, &owner, [&owner](const QString& text) {
            owner.takeEdit(text.trimmed());
            owner.placeSlider(text);
        });
    }
    void setText(const QString& text) {
        // Setting the same text again would send the cursor to the end while the user is typing.
        if (text != lineEdit()->text())
            lineEdit()->setText(text);
    }
    void stepBy(int steps) override { owner_.step(steps); }

  protected:
    // Both arrows stay enabled, as IntParamWgt::step does the clamping.
    StepEnabled stepEnabled() const override { return StepUpEnabled | StepDownEnabled; }

  private:
    IntParamWgt& owner_;
};

IntParamWgt::IntParamWgt(QWidget* parent, const QString& name)
    : FullParamWgt(parent, name), field_(new Field(*this)), slider_(newSlider(this)) {
    QWidget* line = newLine(this);
    addTo(line, field_, 2);
    addTo(line, slider_, 3);
    line->setFocusProxy(field_);
    setEditor(line);
    slider_->setRange(min_, max_);
    connect(slider_, &QSlider::valueChanged, this, [this](int number) { edit(QString::number(number)); });
}

// The limits are lasting bounds, within which setRange may narrow what is allowed: after limits of
// 0 and 100, a range from -5 to 50 becomes 0 to 50.
void IntParamWgt::setLimits(int min, int max) {
    lowest_ = min;
    highest_ = max;
    setRange(min, max);
}

void IntParamWgt::setRange(int min, int max) {
    min_ = std::max(min, lowest_);
    max_ = std::min(max, highest_);
    placeSlider(getValue());
}

void IntParamWgt::setSliderVisibility(bool isVisible) {
    slider_->setVisible(isVisible);
}

void IntParamWgt::doSetValue(const QString& value) {
    field_->setText(value);
    placeSlider(value);
}

void IntParamWgt::placeSlider(const QString& value) {
    // The slider clamps what it is given. With a range up to 10 and a value of 50 it stands at 10,
    // and unless it is silent that 10 would replace the value, which findProblemInValue is to
    // report.
    const QSignalBlocker quiet(slider_);
    slider_->setRange(min_, max_);
    slider_->setValue(value.toInt());
}

void IntParamWgt::step(int steps) {
    // In 64 bits a step from the largest int cannot overflow. An empty or unreadable value counts
    // as 0, so one step up in a range from 1 to 9 gives 1.
    const qint64 wanted = getValue().toLongLong() + steps;
    edit(QString::number(std::clamp<qint64>(wanted, min_, max_)));
}

QString IntParamWgt::findProblemInValue() const {
    if (getValue().isEmpty())
        return QUserMsg("'%1' needs a value.").arg(getLabel());
    bool isWhole = false;
    const int number = getValue().toInt(&isWhole);
    static const QRegularExpression digits("^[-+]?\\d+$");
    // A number with too many digits for an int is still a whole number; it passes here and gets
    // the message about the range below.
    if (!isWhole && !digits.match(getValue()).hasMatch())
        return QUserMsg("'%1' must be a whole number.").arg(getLabel());
    if (!isWhole || number < min_ || number > max_)
        return QUserMsg("'%1' must lie between %2 and %3.").arg(getLabel()).arg(min_).arg(max_);
    return {};
}

// ---- Numbers with units

FloatParamWgtBase::FloatParamWgtBase(QWidget* parent, const QString& name, int count)
    : FullParamWgt(parent, name), count_(count), units_(new QComboBox(this)), slider_(newSlider(this)),
      firstLine_(newLine(this)), secondLine_(newLine(this)) {
    // All fields are made here. setCount only shows or hides them, so the count given here is the
    // most there can be.
    for (int component = 0; component < count; ++component) {
        QLineEdit* line = fields_.emplace_back(new SingleLineExpressionEditor(firstLine_));
        line->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        line->installEventFilter(this);
        addTo(firstLine_, line, 2);
        connect(line, &QLineEdit::textEdited, this, &FloatParamWgtBase::takeFields);
    }
    firstLine_->setFocusProxy(fields_[0]);
    setEditor(firstLine_);
    addLine(secondLine_);
    secondLine_->hide();
    units_->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    units_->setToolTip(translated("Units"));
    units_->hide();
    ignoreWheelWithoutFocus(units_);
    slider_->setRange(0, sliderSteps);
    slider_->setSingleStep(sliderSteps / 100);
    slider_->setPageStep(sliderSteps / 10);
    // activated is sent for a choice by the user, not when showUnits fills the box. The digits
    // stay and count in the new units: "5" in bar becomes 5 in Pa, without conversion.
    connect(units_, &QComboBox::activated, this, &FloatParamWgtBase::takeFields);
    connect(slider_, &QSlider::valueChanged, this, &FloatParamWgtBase::takeSlider);
}

// A plain number shares its line with the slider; units, or more numbers, send the slider to a second one.
void FloatParamWgtBase::arrange() {
    const bool hasUnits = units_->count() > 0, isSingle = fields_.size() == 1;
    QWidget* const sliderLine = isSingle && !hasUnits ? firstLine_ : secondLine_;
    QWidget* const unitsLine = isSingle || !hasSlider_ ? firstLine_ : secondLine_;
    // Both are added again together, so that the units stay behind the slider when they share a
    // line. Reparenting hides a widget, which is why visibility is set afterwards.
    if (slider_->parentWidget() != sliderLine || units_->parentWidget() != unitsLine) {
        addTo(sliderLine, slider_, 3);
        addTo(unitsLine, units_, 0);
    }
    slider_->setVisible(hasSlider_);
    units_->setVisible(hasUnits);
    secondLine_->setVisible(hasSlider_ && sliderLine == secondLine_);
}

void FloatParamWgtBase::setCount(int count) {
    if (std::exchange(count_, count) == count)
        return;
    // The field that the slider served may be hidden now, so the slider returns to the first one.
    current_ = 0;
    for (int component = 0; component < int(fields_.size()); ++component)
        fields_[component]->setVisible(component < count);
}

void FloatParamWgtBase::setQuantityType(const QString& quantityType) {
    if (std::exchange(quantityType_, quantityType) != quantityType)
        setUnitsOffer(UnitsOffer::forQuantity(quantityType));
}

void FloatParamWgtBase::doRefresh() {
    // The offer for the same quantity may have changed since. If it has not, setUnitsOffer returns
    // at once.
    if (!quantityType_.isEmpty())
        setUnitsOffer(UnitsOffer::forQuantity(quantityType_));
}

void FloatParamWgtBase::setUnitsOffer(const UnitsOffer& offer) {
    if (offer == offer_)
        return;
    offer_ = offer;
    doSetValue(getValue());
}

void FloatParamWgtBase::setRange(const Range& range, int component) {
    ranges_[component] = range;
    if (!std::exchange(hasSlider_, true))
        arrange();
    placeSlider();
}

// The ranges only say what the slider spans; these limits are what findProblemInValue checks.
void FloatParamWgtBase::setLimits(double min, double max) {
    limits_ = Range{min, max};
}

QString FloatParamWgtBase::shownUnits() const {
    return units_->currentText();
}

void FloatParamWgtBase::showUnits(const QString& units) {
    QStringList all = offer_.all.split(',', Qt::SkipEmptyParts);
    // A value may name units that are not on offer. They join the list, or the box could not show
    // them.
    if (!units.isEmpty() && !all.contains(units))
        all.prepend(units);
    units_->clear();
    units_->addItems(all);
    units_->setCurrentText(units);
    arrange();
}

void FloatParamWgtBase::doSetValue(const QString& value) {
    // A single field takes the value unsplit, commas included.
    const QStringList components = fields_.size() == 1 ? QStringList{value} : splitComponents(value);
    // The first number that names units decides. One without is in base units, which for a zero matters only on
    // scales with an offset.
    QString units;
    bool needsBaseUnits = false;
    for (const QString& component : components)
        if (const auto number = NumberText::parse(component); number && units.isEmpty()) {
            units = number->units;
            // Converting from base to preferred units tells whether the difference matters. With K
            // as base and C preferred, 0 K is -273.15 C, so the field must show K; 0 m is also 0
            // mm, so the preferred mm will do.
            needsBaseUnits |= NumberText{number->value, {}, offer_.base}.in(offer_.preferred) != number->value;
        } else if (const auto formula = FormulaText::parse(component); formula && units.isEmpty()) {
            units = formula->units;
        } else if (!number && !component.isEmpty() && units.isEmpty() && offer_.base != offer_.preferred) {
            // Base and preferred units must differ for this query to be worth its time.
            needsBaseUnits |= isWithoutUnits(component);
        }
    if (units.isEmpty())
        units = needsBaseUnits ? offer_.base : offer_.preferred;
    showUnits(units);

    for (int index = 0; index < int(fields_.size()); ++index) {
        // Numbers missing at the end show as 0, so "1, 2" in three fields gives 1, 2 and 0. An
        // empty list leaves every field blank.
        QString text = components.value(index, index > 0 && !components.isEmpty() ? "0" : "");
        if (const auto number = NumberText::parse(text)) {
            // What differs from the units beside the fields is written out. With m as base, "5, 3
            // [mm]" shows mm for the row; the first field then names its m, and the second holds a
            // plain 3.
            const QString own = number->units.isEmpty() && number->value != 0 ? offer_.base : number->units;
            text = own.isEmpty() || own == units ? number->digits : withUnits(number->digits, own);
        } else if (const auto formula = FormulaText::parse(text); formula && formula->units == units) {
            text = formula->formula;
        }
        fields_[index]->setText(text);
        fields_[index]->setCursorPosition(0);
    }
    placeSlider();
}

void FloatParamWgtBase::takeFields() {
    const QString units = shownUnits();
    const auto readFields = [this] {
        QStringList texts;
        for (int index = 0; index < count_; ++index)
            texts << withDecimalPoint(fields_[index]->text().trimmed());
        return texts;
    };
    const QStringList typed = readFields();
    // While the engine is asked the widget may be destroyed, so this pointer is tested before
    // readFields touches a field again.
    const QPointer<FloatParamWgtBase> self(this);
    QStringList components;
    for (const QString& text : typed)
        components << withShownUnits(text, units);
    if (!self || readFields() != typed)
        return; // a busy engine has answered late: what stands there since has been taken already
    placeSlider();
    takeEdit(components.join(", "));
}

void FloatParamWgtBase::placeSlider() {
    // One slider serves all fields: it follows the one that had the focus last, with the range of
    // that component.
    const Range range = ranges_[current_].in(shownUnits());
    // isEnabledTo leaves out whether the whole widget is disabled, so the slider needs no new
    // placing when that changes.
    slider_->setEnabled(!range.isEmpty() && fields_[current_]->isEnabledTo(this));
    const auto number = NumberText::parse(fields_[current_]->text());
    // During a drag takeSlider comes back here through takeFields, and the rounded number would
    // tug at the handle.
    if (range.isEmpty() || !number || slider_->isSliderDown())
        return;
    const double share = (number->in(shownUnits()).value_or(range.min) - range.min) / (range.max - range.min);
    const QSignalBlocker quiet(slider_);
    // The inverse of the curve in takeSlider: with a power of 2, a share of 0.25 stands at
    // position 500, and position 500 gives 0.25 again.
    slider_->setValue(int(std::lround(std::pow(std::clamp(share, 0.0, 1.0), 1 / power_) * sliderSteps)));
}

void FloatParamWgtBase::takeSlider(int position) {
    const Range range = ranges_[current_].in(shownUnits());
    if (range.isEmpty())
        return;
    const auto valueAt = [&](int step) {
        return range.min + std::pow(double(step) / sliderSteps, power_) * (range.max - range.min);
    };
    const double value = valueAt(position);
    const bool isAtEnd = position == 0 || position == sliderSteps;
    // The ends are written unrounded, so that the bounds themselves can be reached. Elsewhere the
    // distance to the step before sets the rounding: from 0 to 50 with a power of 1, position 333
    // means 16.65 and the distance is 0.05. As position 0 is an end, there is always a step
    // before.
    fields_[current_]->setText(isAtEnd ? digitsOf(value) : roundedTo(value, value - valueAt(position - 1)));
    takeFields();
}

bool FloatParamWgtBase::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::FocusIn) {
        // The slider now belongs to the field that got the focus, so it moves to that field's
        // number and range.
        current_ = int(std::ranges::find(fields_, watched) - fields_.begin());
        placeSlider();
    } else if (event->type() == QEvent::FocusOut) { // of a long number the first digits matter
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        if (reason != Qt::PopupFocusReason && reason != Qt::ActiveWindowFocusReason) // or the typing goes on
            static_cast<QLineEdit*>(watched)->setCursorPosition(0);
    }
    return false;
}

QString FloatParamWgtBase::findProblemInValue() const {
    for (int index = 0; index < count_; ++index) {
        const QString text = withDecimalPoint(fields_[index]->text().trimmed());
        if (text.isEmpty())
            return QUserMsg("'%1' needs a value.").arg(getLabel());
        // A decimal comma gets this far where the locale uses a point, or when units follow it, as
        // in "0,5 [m]".
        static const QRegularExpression decimalComma(R"(^[-+]?\d+,\d+([eE][-+]?\d+)?(\s*\[[^\]]*\])?$)");
        if (decimalComma.match(text).hasMatch())
            return QUserMsg("'%1': decimals follow a point, as in '%2'.")
                .arg(getLabel())
                .arg(QString(text).replace(text.indexOf(','), 1, '.'));
        const auto number = NumberText::parse(text);
        static const QRegularExpression mistypedNumber(R"(^[-+]?[\d.][\d.eE]*(\s*\[[^\]]*\])?$)"); // "0.0.9"
        // Only what is made up like a number is refused; an expression such as "2 * 3" passes.
        if (!number && mistypedNumber.match(text).hasMatch())
            return QUserMsg("'%1' must be a number, not '%2'.").arg(getLabel()).arg(text);
        if (limits_ && number && (number->value < limits_->min || number->value > limits_->max))
            return QUserMsg("'%1' must lie between %2 and %3.").arg(getLabel()).arg(limits_->min).arg(limits_->max);
    }
    return {};
}

Float3ParamWgt::~Float3ParamWgt() {
    // The handler was given a pointer to this widget and must not keep notifying it once it is
    // gone.
    stopPicking();
}

void Float3ParamWgt::enableX(bool isEnabled) {
    field(0)->setEnabled(isEnabled);
}

void Float3ParamWgt::enableY(bool isEnabled) {
    field(1)->setEnabled(isEnabled);
}

void Float3ParamWgt::setPickable(bool isPickable) {
    // The button is made on first demand and from then on only shown or hidden.
    if (isPickable && !pickButton_) {
        pickButton_ = addButton("⌖", "Pick a point in the view");
        pickButton_->setCheckable(true);
        pickButton_->setIcon(yol::getIcon("pick"));
        connect(pickButton_, &QToolButton::clicked, this, [this](bool isOn) {
            PickHandlerIF* handler = PickHandlerIF::current();
            if (handler && isOn)
                handler->notifyPointPicking(this);
            else if (handler)
                handler->stopPickNotification();
            // A click has already checked the button. Without a handler no picking has begun, so
            // this releases it again.
            setPicking(handler && isOn);
        });
    }
    if (pickButton_)
        pickButton_->setVisible(isPickable);
}

void Float3ParamWgt::setPicking(bool isPicking) {
    if (pickButton_)
        pickButton_->setChecked(isPicking);
}

void Float3ParamWgt::stopPicking() {
    // Only the widget that is picking may stop the handler; otherwise hiding one would end the
    // picking of another.
    if (!pickButton_ || !pickButton_->isChecked())
        return;
    setPicking(false);
    if (PickHandlerIF* handler = PickHandlerIF::current())
        handler->stopPickNotification();
}

void Float3ParamWgt::hideEvent(QHideEvent* event) {
    stopPicking();
    FloatParamWgtBase::hideEvent(event);
}

void Float3ParamWgt::setPickedValueInBaseUnits(const std::vector<float>& picked) {
    const std::vector<float> point = convertPick_ ? convertPick_(picked) : picked;
    const QString base = UnitsOffer::forQuantity("Length").base;
    for (int axis = 0; axis < 3 && axis < int(point.size()); ++axis) {
        // The point comes in base units of length and is shown in those of the fields: 0.5 becomes
        // 500 if the base is m and mm are shown. Where no conversion exists the number is taken as
        // it is.
        const double value = NumberText{point[axis], {}, base}.in(shownUnits()).value_or(point[axis]);
        field(axis)->setText(digitsOf(value));
        field(axis)->setCursorPosition(0);
    }
    // Setting the texts has sent no edit, so the point is taken here, all axes at once.
    takeFields();
}

ValueListParamWgt::ValueListParamWgt(QWidget* parent, const QString& name)
    : FullParamWgt(parent, name), line_(new SingleLineExpressionEditor(this)), units_(new QLabel(this)) {
    setEditor(line_);
    setExtension(units_);
    connect(line_, &QLineEdit::textEdited, this, [this](const QString& text) {
        QStringList items = splitComponents(text);
        const QPointer<QLineEdit> line(line_);
        const QString units = units_->text(); // the widget may have gone when the first answer comes
        // Each item is completed for itself: with bar shown, "1, 2 [Pa]" gives bar to the first
        // and leaves the second.
        for (QString& item : items)
            item = withShownUnits(item, units);
        if (line && line->text() == text) // or a busy engine has answered late
            takeEdit(items.join(", "));
    });
}

void ValueListParamWgt::setUnits(const QString& units) {
    if (units == units_->text())
        return;
    units_->setText(units);
    // Which items leave out their units depends on the label, so the stored value is written out
    // again.
    doSetValue(getValue());
}

void ValueListParamWgt::doSetValue(const QString& value) {
    QStringList items = splitComponents(value);
    // Only units equal to the label are left out: beside bar, "1 [bar], 2 [Pa]" shows as "1, 2
    // [Pa]".
    for (QString& item : items)
        if (const auto number = NumberText::parse(item); number && number->units == units_->text())
            item = number->digits;
        else if (const auto formula = FormulaText::parse(item); formula && formula->units == units_->text())
            item = formula->formula;
    line_->setText(items.join(", "));
}
