/*
 * Turns stored strings into editors of a suitable form and back: number formats, fonts, texts of
 * several lines, lists of several choices and expressions. In each direction there is one path:
 * doSetValue shows a stored value in the controls, and a change by the user is put into a string
 * and passed on with takeEdit or edit. Controls that also signal changes made by the program are
 * blocked while a value is shown, or showing it would count as an edit.
 */
#include "Orvo/src/widgets/FormatWidgets.h"

#include "Orvo/src/base/Names.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NumberBox.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/LocatorSelectionDialog.h"
#include "yol/Utilities/FloatFormatUtilities.h"

#include <QFontDialog>
#include <QPlainTextEdit>

using namespace QStringUtils;
using yol::FloatFormatUtilities;

FloatFormatParamWgt::FloatFormatParamWgt(QWidget* parent, const QString& name, int maxDigits)
    : FullParamWgt(parent, name), digits_(new NumberBox(this)), notation_(new QComboBox(this)) {
    digits_->setRange(0, maxDigits);
    digits_->setToolTip(QUserMsg("Number of digits AFTER decimal"));
    notation_->addItems({QUserMsg("Fixed"), QUserMsg("Scientific")});
    notation_->setToolTip(QUserMsg("Format type"));
    ignoreWheelWithoutFocus(digits_);
    ignoreWheelWithoutFocus(notation_);
    setEditor(digits_);
    setExtension(notation_);
    const auto take = [this] {
        // The index of the entry is used as the format type itself, so the entries must stand in
        // the order of that enumeration, as doSetValue relies on too.
        const auto type = FloatFormatUtilities::FormatType(notation_->currentIndex());
        takeEdit(yol::MakeQString(FloatFormatUtilities::getFormatStringFromPrecisionAndType(digits_->value(), type)));
    };
    connect(digits_, &QSpinBox::valueChanged, this, take);
    // Unlike a change of the index, this signal comes only from the user, which is why doSetValue
    // needs no blocker for the notation.
    connect(notation_, &QComboBox::activated, this, take);
}

void FloatFormatParamWgt::doSetValue(const QString& value) {
    // Six fixed digits are what is shown if the parser leaves its two output arguments as they
    // are.
    int digits = 6;
    auto type = FloatFormatUtilities::fixed;
    FloatFormatUtilities::getPrecisionAndTypeFromFormat(value.toStdString(), digits, type);
    const QSignalBlocker quiet(digits_);
    // The box limits this to its range: with a maximum of 16, a format of 20 digits is shown as
    // 16, while the blocker keeps that from being taken as an edit.
    digits_->setValue(digits);
    notation_->setCurrentIndex(type);
}

FontParamWgt::FontParamWgt(QWidget* parent, const QString& name)
    : FullParamWgt(parent, name), button_(new QPushButton(this)) {
    // Otherwise Return pressed elsewhere in a dialog could click this button and open the font
    // dialog.
    button_->setAutoDefault(false);
    setEditor(button_);
    connect(button_, &QPushButton::clicked, this, &FontParamWgt::selectFont);
}

std::optional<QFont> FontParamWgt::toFont(const QString& value) {
    const QStringList parts = qStringToQStringList(value);
    // The number of parts is checked before the second is read, so an empty value is refused too.
    // A size that is no number becomes 0 and is refused with it.
    if ((parts.size() != 4 && parts.size() != 6) || parts[1].toInt() <= 0)
        return std::nullopt;
    QFont font(parts[0], parts[1].toInt());
    font.setBold(isTrue(parts[2]));
    font.setItalic(isTrue(parts[3]));
    // The form with four parts has none at 4 and 5, where value() gives an empty string and an
    // index would be out of range.
    font.setUnderline(isTrue(parts.value(4)));
    font.setStrikeOut(isTrue(parts.value(5)));
    return font;
}

QString FontParamWgt::toValue(const QFont& font) {
    // All six parts are written, so a value read in the short form comes back in the long one
    // after an edit.
    QStringList parts = {font.family(), QString::number(font.pointSize())};
    for (const bool isSet : {font.bold(), font.italic(), font.underline(), font.strikeOut()})
        parts << (isSet ? "True" : "False");
    return parts.join(", ");
}

void FontParamWgt::doSetValue(const QString& value) {
    const auto font = toFont(value);
    // What can't be read as a font is shown as it stands, so that the user sees the stored text.
    if (!font)
        return button_->setText(value);
    const auto mark = [](bool isSet, const char* letter) { return isSet ? letter : ""; };
    // For example, "Arial, 12, True, True, False, False" is shown as "Arial 12 BI".
    button_->setText(font->family() + ' ' + QString::number(font->pointSize()) + ' ' + mark(font->bold(), "B") +
                     mark(font->italic(), "I") + mark(font->underline(), "U") + mark(font->strikeOut(), "S"));
}

// The dialog shows another font for one that isn't installed here; what the user leaves alone stays as it is.
void FontParamWgt::selectFont() {
    // Starts from the stored font, or from the widget's own if the value can't be read.
    QFont chosen = toFont(getValue()).value_or(font());
    QFontDialog dialog(chosen, this);
    // Taken before the dialog runs, as the measure of what the user changes. If the stored family
    // is missing and the dialog shows a substitute, an untouched family compares equal and the
    // stored one is kept.
    const QFont shown = dialog.currentFont();
    if (yol::gui::runModal(dialog) != QDialog::Accepted)
        return;
    const QFont selected = dialog.selectedFont();
    if (selected.family() != shown.family())
        chosen.setFamily(selected.family());
    if (selected.pointSize() != shown.pointSize())
        chosen.setPointSize(selected.pointSize());
    if (selected.bold() != shown.bold())
        chosen.setBold(selected.bold());
    if (selected.italic() != shown.italic())
        chosen.setItalic(selected.italic());
    // These two are taken over without a comparison, so here the dialog's answer counts even if
    // the user left it alone.
    chosen.setUnderline(selected.underline());
    chosen.setStrikeOut(selected.strikeOut());
    edit(toValue(chosen));
}

MultiLineParamWgt::MultiLineParamWgt(QWidget* parent, const QString& name, bool isReadOnly)
    : FullParamWgt(parent, name), text_(new QPlainTextEdit(this)) {
    // The binding is set besides the editor's own flag, for the flag alone only stops typing and
    // tells the base class nothing.
    if (isReadOnly)
        setBinding(Binding::readOnly);
    text_->setReadOnly(isReadOnly);
    // Tab moves on to the next widget of the form instead of going into the text.
    text_->setTabChangesFocus(true);
    // About eight lines of text; the editor scrolls beyond that.
    text_->setMaximumHeight(8 * fontMetrics().height());
    setEditor(text_);
    connect(text_, &QPlainTextEdit::textChanged, this, [this] { takeEdit(makeStringZAQSafe(text_->toPlainText())); });
}

void MultiLineParamWgt::doSetValue(const QString& value) {
    // Setting the text emits textChanged, which would send the value straight back through
    // takeEdit.
    const QSignalBlocker quiet(text_);
    text_->setPlainText(getStringFromSafeZAQ(value));
}

MultiSelectComboParamWgt::MultiSelectComboParamWgt(QWidget* parent, const QString& name) : ComboParamWgt(parent, name) {
    connect(addButton("…", "Select several"), &QToolButton::clicked, this,
            &MultiSelectComboParamWgt::openMultiSelectDialog);
}

// Each item is named separately, so a value of several paths reads as a list of plain names.
QString MultiSelectComboParamWgt::describe(const QString& value) const {
    QStringList names;
    for (const QString& item : splitValue(value))
        names << getLocationDisplayName(item);
    return names.join(", ");
}

void MultiSelectComboParamWgt::openMultiSelectDialog() {
    // The last argument allows several items to be selected, and the current value gives the
    // selection to start with.
    LocatorSelectionDialog dialog(this, getLabel(), LocatorSelectionDialog::listOf(getChoices()),
                                  qStringToQStringList(getValue()), true);
    if (yol::gui::runModal(dialog) == QDialog::Accepted)
        edit(dialog.getValue());
}

ExpressionParamWgt::ExpressionParamWgt(QWidget* parent, const QString& name)
    : ComboParamWgt(parent, name, {.expression = true}) {
    // The source asks the engine when it is called and keeps no list, so expressions defined after
    // the widget was made can be offered as well.
    setChoiceSource([] {
        Choices names;
        // The expressions are the parameters of one object: the key is the name to offer, and the
        // definition isn't needed.
        for (const auto& [expression, definition] : engine().getObjectParamsByPath(paths::expressions))
            names.push_back(Choice::named(expression));
        return names;
    });
}
