/*
 * Lets one number of a chosen object be changed by text field, slider or step buttons, which all
 * meet in the text field. settingOf() turns the object's parameters into a Setting: label, range,
 * value in display units, and a function that makes parameters of a new number. updateZAQ() fills
 * the widgets from it, showSliderValue() writes the slider's position into the field, and send()
 * checks the field and passes the parameters to the engine. sentText_ holds the text last loaded
 * or sent, so that unchanged text is not sent again.
 */
#include "Orvo/src/viewer/QuickEditor.h"

#include "Orvo/src/viewer/Placement.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QDoubleValidator>
#include <QSlider>
#include <QToolTip>

using namespace QStringUtils;

namespace {

using Setting = QuickEditor::Setting;
constexpr int positions = 1000, buttonStep = 25;

// The value is taken in the base units and shown in the preferred ones. If it can't be read or
// converted there is no setting, and updateZAQ() disables the field. A new number is written with
// its units, so it needs no converting back.
std::optional<Setting> parameterSetting(const ParamMap& object, const QString& parameter, const Range& range,
                                        const UnitsOffer& units) {
    const auto value = readQuantity(object.value(parameter), units);
    const auto shown = value ? NumberText{*value, {}, units.base}.in(units.preferred) : std::nullopt;
    if (!shown)
        return {};
    return Setting{"Value", range.in(units.preferred), *shown, [parameter, units](double number) {
                       return ParamMap{{parameter, withUnits(number, units.preferred)}};
                   }};
}

std::optional<Setting> planeSetting(const QString& path) {
    const auto plane = Placement::of(path);
    if (!plane)
        return {};
    const UnitsOffer units = lengthUnits();
    // Preferred units in one base unit: 1000 if these are mm and m, so that a typed 250 goes back
    // as 0.25.
    const double scale = NumberText{1, {}, units.base}.in(units.preferred).value_or(1);
    const Range range = DomainBox::current().along(*plane->normal());
    return Setting{plane->coordinate().isEmpty() ? "Distance" : plane->coordinate(),
                   {range.min * scale, range.max * scale, units.preferred},
                   plane->distance() * scale,
                   [plane, scale](double distance) {
                       // The plane is a copy from when the setting was made, and the shift is
                       // measured from its distance then: from 0.1 to 0.25 it is 0.15 along the
                       // normal. Several numbers sent from one setting therefore don't add up.
                       return plane->movedBy(*plane->normal() *
                                             static_cast<float>(distance / scale - plane->distance()));
                   }};
}

std::optional<Setting> turboSetting(const ParamMap& surface) {
    const QString option = surface.value("Option");
    if (option == "Constant Span")
        return parameterSetting(surface, "Span", Range::ofVariable("Span Normalized"), {});
    if (option == "Constant Streamwise Location" || option.startsWith("Constant Blade Aligned"))
        return parameterSetting(surface, "Streamwise Location", Range::ofVariable("Streamwise Location"), {});
    if (option == "Constant Theta")
        return parameterSetting(surface, "Theta", Range::ofVariable("Theta"), UnitsOffer::forQuantity("Angle"));
    return {};
}

std::optional<Setting> settingOf(const QString& path) {
    const QString type = getTypeFromPath(path);
    const ParamMap object = engine().getObjectParamsByPath(path, EngineInterface::storedUnits);
    if (type == "PLANE")
        return planeSetting(path);
    if (type == "TURBO SURFACE")
        return turboSetting(object);
    if (type == "ISOSURFACE") {
        const QString variable = object.value("Variable");
        return parameterSetting(object, "Value", Range::ofVariable(variable, object.value("Variable Boundary Values")),
                                UnitsOffer::forVariable(variable));
    }
    auto level = type == "VORTEX CORE REGION" ? parameterSetting(object, "Fractional Value", {0, 1}, {}) : std::nullopt;
    if (level) {
        level->label = "Level";
        level->exponent = std::log2(10.0); // small levels matter most: 0.1 lies in the middle
    }
    return level;
}

// The ends as they are written may lie a little outside.
bool isAllowed(const Range& range, double value) {
    // The slack follows the larger end: for a range from 0 to 250 it is 0.0025, so 250.002 passes
    // and 250.01 does not.
    const double rounding = 1e-5 * std::max(std::abs(range.min), std::abs(range.max));
    return range.isEmpty() || (value >= range.min - rounding && value <= range.max + rounding);
}

int sliderPosition(const Setting& setting) {
    if (setting.range.isEmpty())
        return 0;
    const double part = (setting.value - setting.range.min) / (setting.range.max - setting.range.min);
    return qRound(std::pow(std::clamp(part, 0.0, 1.0), 1 / setting.exponent) * positions);
}

} // namespace

QuickEditor::QuickEditor(QWidget* parent)
    : QWidget(parent), objects_(new QComboBox), label_(new QLabel), units_(new QLabel), field_(new QLineEdit),
      slider_(new QSlider(Qt::Horizontal)), sliderRow_(new QWidget) {
    auto* numbers = new QDoubleValidator(this);
    numbers->setLocale(QLocale::c());
    field_->setValidator(numbers);
    label_->setBuddy(field_);
    slider_->setRange(0, positions);
    slider_->setPageStep(buttonStep);
    slider_->setTickPosition(QSlider::TicksBelow);
    slider_->setTickInterval(positions / 10);
    auto* close = new QPushButton(QUserMsg("Close"));
    close->setAutoDefault(false);

    auto* valueRow = new QHBoxLayout;
    valueRow->addWidget(label_);
    valueRow->addWidget(field_, 1);
    valueRow->addWidget(units_);
    auto* steps = new QHBoxLayout(sliderRow_);
    steps->setContentsMargins({});
    steps->addWidget(makeStepButton(Qt::LeftArrow, QUserMsg("Go Back a Step"), -buttonStep));
    steps->addWidget(slider_, 1);
    steps->addWidget(makeStepButton(Qt::RightArrow, QUserMsg("Go Forward a Step"), buttonStep));
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(objects_);
    layout->addLayout(valueRow);
    layout->addWidget(sliderRow_);
    layout->addWidget(close, 0, Qt::AlignRight);

    connect(objects_, &QComboBox::activated, this, [this] { setObjectToEdit(objects_->currentData().toString()); });
    connect(field_, &QLineEdit::editingFinished, this, &QuickEditor::send);
    connect(slider_, &QSlider::sliderReleased, this, &QuickEditor::send);
    // A drag only updates the text and is sent on release; keys and the wheel move the slider
    // without holding it down and are sent at once. The field must be written first, since send()
    // reads it.
    connect(slider_, &QSlider::valueChanged, this, [this] {
        showSliderValue();
        if (!slider_->isSliderDown())
            send();
    });
    connect(close, &QPushButton::clicked, this, [this] { window()->hide(); });
}

// While the button is held, only the slider moves.
QToolButton* QuickEditor::makeStepButton(Qt::ArrowType arrow, const QString& tip, int step) {
    auto* button = new QToolButton;
    button->setArrowType(arrow);
    button->setToolTip(tip);
    button->setAutoRepeat(true);
    connect(button, &QToolButton::clicked, this, [this, button, step] {
        // Blocked, because valueChanged would send at each repeat; the text must then be updated
        // by hand. Repeated clicks arrive with the button still down, the one at release with it
        // up, so only that one sends. QSlider limits the sum: 990 + 25 gives 1000.
        const QSignalBlocker quiet(slider_);
        slider_->setValue(slider_->value() + step);
        showSliderValue();
        if (!button->isDown())
            send();
    });
    return button;
}

void QuickEditor::setObjectToEdit(const QString& path) {
    path_ = path;
    // Otherwise text typed for the previous object could make updateZAQ() return early and leave
    // the old setting under the new path.
    field_->setModified(false);
    updateZAQ();
}

void QuickEditor::updateZAQ() {
    if (slider_->isSliderDown() || (field_->hasFocus() && field_->isModified()))
        return;
    // Must come before settingOf(), since it replaces path_ if the object is no longer listed.
    refreshObjectList();
    setting_ = path_.isEmpty() ? std::nullopt : settingOf(path_);
    const Setting shown = setting_.value_or(Setting{"Param", {}, 0, {}});
    label_->setText(QUserMsg(shown.label));
    units_->setText(shown.range.units);
    field_->setText(sentText_ = setting_ ? digitsOf(shown.value) : QString());
    field_->setEnabled(setting_.has_value());
    sliderRow_->setEnabled(setting_.has_value());
    // Unblocked, the slider would send its rounded position back as a new value: 0.12345 in a
    // range from 0 to 1 lies at position 123 and would become 0.123.
    const QSignalBlocker quiet(slider_);
    slider_->setValue(sliderPosition(shown));
}

void QuickEditor::refreshObjectList() {
    QStringVector paths = engine().getObjectPathsByCategory("quick-editable");
    std::ranges::sort(paths, {}, getNameFromPath);
    objects_->clear();
    for (const QString& path : paths)
        objects_->addItem(getNameFromPath(path), path);
    // An unknown or empty path gives -1 and so selects the first object. In an empty list nothing
    // becomes current, path_ ends up empty and the editor is disabled.
    objects_->setCurrentIndex(std::max(0, objects_->findData(path_)));
    path_ = objects_->currentData().toString();
}

void QuickEditor::showSliderValue() {
    if (!setting_)
        return;
    const double part = std::pow(static_cast<double>(slider_->value()) / positions, setting_->exponent);
    field_->setText(digitsOf(std::lerp(setting_->range.min, setting_->range.max, part)));
}

void QuickEditor::send() {
    bool isNumber = false;
    const double value = field_->text().toDouble(&isNumber);
    if (setting_ && isNumber && !isAllowed(setting_->range, value)) {
        const auto end = [this](double number) { return digitsOf(number) + ' ' + setting_->range.units; };
        return QToolTip::showText(field_->mapToGlobal(QPoint(0, field_->height())),
                                  QUserMsg("The value must lie between %1 and %2.")
                                      .arg(end(setting_->range.min))
                                      .arg(end(setting_->range.max)));
    }
    field_->setModified(false);
    // The exchange stores the new text and compares the old one with it, so Return followed by a
    // loss of focus sends once. It is reached only for a usable number.
    if (setting_ && isNumber && std::exchange(sentText_, field_->text()) != field_->text())
        engine().setParameters({{path_, setting_->parameters(value)}});
}
