/*
 * Wraps Qt inputs as form rows whose value is a string. A user's change is turned into text and
 * handed to takeEdit, while doSetValue goes the other way and parses text into the widget. The
 * tolerance row has no input of its own: it joins the strings of a number row and a radio row into
 * one, and takes them apart again.
 */
#include "Orvo/src/options/OptionWidgets.h"

#include "yol/GuiApplication/NumberBox.h"
#include "yol/GuiWidgets/Containers.h"

#include <QButtonGroup>
#include <QSlider>
#include <QToolTip>

DecimalParamWgt::DecimalParamWgt(QWidget* parent, const QString& name, double max)
    : FullParamWgt(parent, name), number_(new DecimalBox(this)) {
    number_->setLocale(QLocale::c());
    // With Qt's default of two decimals, the step of 0.001 that a limit of 0.1 gives would be
    // rounded away.
    number_->setDecimals(6);
    number_->setRange(0, max);
    number_->setSingleStep(max / 100);
    ignoreWheelWithoutFocus(number_);
    setEditor(number_);
    connect(number_, &QDoubleSpinBox::valueChanged, this, [this](double value) { takeEdit(QString::number(value)); });
}

void DecimalParamWgt::doSetValue(const QString& value) {
    // Without the blocker, setting a value would come back through valueChanged as an edit. Text
    // that is no number becomes 0, and the box clamps what lies beyond its range.
    const QSignalBlocker quiet(number_);
    number_->setValue(value.toDouble());
}

RadioColumnParamWgt::RadioColumnParamWgt(QWidget* parent, const QString& name, const Choices& choices)
    : ParamWgt(parent, name), choices_(choices), buttons_(new QButtonGroup(this)) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    for (const Choice& choice : choices) {
        auto* button = new QRadioButton(choice.text);
        // The count before the button is added serves as its id, so ids run from 0 and equal the
        // index in choices_.
        buttons_->addButton(button, column->count());
        column->addWidget(button);
    }
    // idClicked comes from clicks but not from setChecked, so doSetValue needs no blocker here.
    connect(buttons_, &QButtonGroup::idClicked, this, [this](int index) { takeEdit(choices_[index].value); });
}

void RadioColumnParamWgt::doSetValue(const QString& value) {
    const auto chosen = std::ranges::find(choices_, value, &Choice::value);
    // A value that isn't among the choices leaves the buttons as they are.
    if (chosen != choices_.end())
        buttons_->button(static_cast<int>(chosen - choices_.begin()))->setChecked(true);
}

// Both parts have empty names, so code that binds rows by name, such as addFormPage, sees only the
// combined row.
LayerToleranceParamWgt::LayerToleranceParamWgt(QWidget* parent, const QString& name)
    : ParamWgt(parent, name), size_(new DecimalParamWgt(this, {}, 100)),
      sign_(new RadioColumnParamWgt(
          this, {}, {{"", "Percentage of Domain Extents"}, {"-", "Percentage of Average Face Extents"}})) {
    size_->setLabel(translated("Layer Tolerance"));
    auto* mode = new ParamWgtGroup(this, {});
    mode->setLabel(translated("Tolerance Mode"));
    mode->addParamWgt(sign_);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(size_);
    column->addWidget(mode);
    // Either part's change sends the whole value: "-" and "5" give "-5", an empty sign and "5"
    // give "5".
    for (const ParamWgt* part : {size_, sign_})
        connect(part, &ParamWgt::stateChanged, this, [this] { takeEdit(sign_->getValue() + size_->getValue()); });
}

void LayerToleranceParamWgt::doSetValue(const QString& value) {
    size_->setValue(QString::number(std::abs(value.toDouble())));
    // The sign is taken from the text and not the number, so that "-0" still selects the average
    // face extents.
    sign_->setValue(value.trimmed().startsWith('-') ? "-" : "");
}

StrengthParamWgt::StrengthParamWgt(QWidget* parent, const QString& name)
    : FullParamWgt(parent, name), slider_(new QSlider(Qt::Horizontal)) {
    slider_->setRange(0, 100);
    slider_->setPageStep(5);
    slider_->setTickPosition(QSlider::TicksBelow);
    slider_->setTickInterval(10);
    ignoreWheelWithoutFocus(slider_);
    auto* line = new QWidget;
    auto* row = new QHBoxLayout(line);
    row->setContentsMargins({});
    row->addWidget(new QLabel(translated("<i>Weaker</i>")));
    row->addWidget(slider_);
    row->addWidget(new QLabel(translated("<i>Stronger</i>")));
    setEditor(line);
    connect(slider_, &QSlider::valueChanged, this, [this](int value) { takeEdit(QString::number(value)); });
    // sliderMoved is sent only while the handle is dragged, so values set by code show no tool
    // tip.
    connect(slider_, &QSlider::sliderMoved, this,
            [this](int value) { QToolTip::showText(QCursor::pos(), QString::number(value), slider_); });
}

void StrengthParamWgt::doSetValue(const QString& value) {
    const QSignalBlocker quiet(slider_);
    slider_->setValue(value.toInt());
}
