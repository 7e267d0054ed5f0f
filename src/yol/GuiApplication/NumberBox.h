#pragma once

#include "yol/GuiApplication/MessageHandler.h"

#include <QDoubleSpinBox>

// A spin box that takes every digit. When the typing is over, it brings a number outside its range back, and says what
// is allowed. (Qt's own ignores the key that would lead outside: 20000 becomes 2000.)
template <class SpinBox>
class TolerantBox : public SpinBox {
  public:
    using SpinBox::SpinBox;

  protected:
    QValidator::State validate(QString& input, int& cursor) const override {
        const QValidator::State state = SpinBox::validate(input, cursor);
        return state == QValidator::Invalid && numberIn(input) ? QValidator::Intermediate : state;
    }

    void fixup(QString& input) const override {
        const auto typed = numberIn(input);
        if (!typed)
            return SpinBox::fixup(input);
        const double allowed = std::clamp<double>(*typed, this->minimum(), this->maximum());
        if (allowed != *typed)
            yol::gui::showHint(*this, QUserMsg("The number must lie between %1 and %2.")
                                          .arg(this->textFromValue(this->minimum()))
                                          .arg(this->textFromValue(this->maximum())));
        using Value = decltype(this->value());
        input = this->prefix() + this->textFromValue(static_cast<Value>(allowed)) + this->suffix();
    }

  private:
    std::optional<double> numberIn(const QString& input) const {
        QString text = input;
        if (text.startsWith(this->prefix()))
            text.remove(0, this->prefix().size());
        if (text.endsWith(this->suffix()))
            text.chop(this->suffix().size());
        bool isNumber = false;
        const double number = this->locale().toDouble(text.trimmed(), &isNumber);
        return isNumber ? std::optional(number) : std::nullopt;
    }
};

using NumberBox = TolerantBox<QSpinBox>;
using DecimalBox = TolerantBox<QDoubleSpinBox>;
