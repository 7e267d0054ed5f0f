#pragma once

// Small widgets for values with a form of their own.

#include "yol/GuiWidgets/ChoiceWidgets.h"

class QPlainTextEdit;
class QSpinBox;

// A number format such as "%10.3e", as digits and notation.
class FloatFormatParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    FloatFormatParamWgt(QWidget* parent, const QString& name, int maxDigits = 16);

  protected:
    void doSetValue(const QString& value) override;

  private:
    QSpinBox* digits_;
    QComboBox* notation_;
};

// "Family, 12, True, False, False, False": size, bold, italic, and optionally underlined and struck out.
class FontParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    FontParamWgt(QWidget* parent, const QString& name);
    static std::optional<QFont> toFont(const QString& value);
    static QString toValue(const QFont& font);

  protected:
    void doSetValue(const QString& value) override;

  private:
    void selectFont();
    QPushButton* button_;
};

// A text of several lines, in the safe form.
class MultiLineParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    MultiLineParamWgt(QWidget* parent, const QString& name, bool isReadOnly = false);

  protected:
    void doSetValue(const QString& value) override;

  private:
    QPlainTextEdit* text_;
};

// One of a list, or with its button several.
class MultiSelectComboParamWgt : public ComboParamWgt {
    Q_OBJECT
  public:
    MultiSelectComboParamWgt(QWidget* parent, const QString& name);

  protected:
    QString describe(const QString& value) const override;

  private:
    void openMultiSelectDialog();
};

// An expression that is typed, or the name of one that is defined. setChoices replaces that list.
class ExpressionParamWgt : public ComboParamWgt {
    Q_OBJECT
  public:
    ExpressionParamWgt(QWidget* parent, const QString& name);
};
