#pragma once

// Widgets for texts, files and colours, and for values that are only read.

#include "yol/GuiApplication/ExpressionPopupsIF.h"
#include "yol/GuiWidgets/ParamWgt.h"

#include <QLineEdit>

class QPushButton;

// A line for a number or an expression. A text that does not fit is its tool tip; such a number is
// drawn with fewer digits while it isn't edited, or its exponent would be out of sight.
class SingleLineExpressionEditor : public QLineEdit, public yol::IExpressionPopupEditor {
    Q_OBJECT
  public:
    explicit SingleLineExpressionEditor(QWidget* parent = nullptr) : QLineEdit(parent) {}
    void insertText(const QString& text, int cursorOffset) override;
    void takeFocus() override { setFocus(); }

  protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

  private:
    bool fits(const QString& text) const;
};

struct StringOptions {
    bool freeText = false; // a title or caption: any character may stand in it, and travels in the safe form
    QString pattern = {};  // that the whole text must match
};

class StringParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    StringParamWgt(QWidget* parent, const QString& name, const StringOptions& options = {});
    void setReadOnly(bool isReadOnly);
    QLineEdit* getLineEdit() const { return line_; }

  protected:
    void doSetValue(const QString& value) override;

  private:
    QLineEdit* line_;
    bool isFreeText_;
};

// A file name, with a button that opens the file dialog for a type of files.
class FileParamWgt : public StringParamWgt {
    Q_OBJECT
  public:
    FileParamWgt(QWidget* parent, const QString& name, const QString& fileType = {});
    void setFileType(const QString& type) { fileType_ = type; }

  private:
    void browse();
    QString fileType_;
};

// Shows a value, or a text without parameter; writes nothing.
class InternalParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    InternalParamWgt(QWidget* parent, const QString& name);

  protected:
    void doSetValue(const QString& value) override;

  private:
    QLabel* text_;
};

// A paragraph of rich text across the whole form.
class NoteWgt : public ParamWgt {
    Q_OBJECT
  public:
    NoteWgt(QWidget* parent, const QString& name);

  protected:
    void doSetValue(const QString& value) override;

  private:
    QLabel* text_;
};

// "r, g, b", each from 0 to 1.
class ColourParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    ColourParamWgt(QWidget* parent, const QString& name);
    QColor getColour() const { return toColour(getValue()); }
    static QColor toColour(const QString& value);
    static QString toValue(const QColor& colour);

    void goNext() { step(1); } // through the basic colours
    void goPrevious() { step(-1); }

  protected:
    void doSetValue(const QString& value) override;

  private:
    void choose();
    void step(int direction);
    QPushButton* button_;
};
