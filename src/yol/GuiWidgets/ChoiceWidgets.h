#pragma once

// Widgets for a value that is one of several.

#include "yol/GuiWidgets/ParamWgt.h"

#include <QIcon>

class QButtonGroup;
class QCheckBox;
class QComboBox;

// A value and what the user reads for it. Words written in the code are translated, names of objects are not.
struct Choice {
    Choice(const char* word) : Choice(word, word) {}
    Choice(const char* word, const char* shown) : value(word), text(translated(shown)) {}
    static Choice named(const QString& value, const QString& shown = {}, const QIcon& icon = {});
    bool operator==(const Choice& other) const { return value == other.value && text == other.text; }

    QString value, text;
    QIcon icon;
};
using Choices = std::vector<Choice>;
Choices namesAsChoices(const QStringList& names);

struct ComboOptions {
    bool editable = false;   // any text may be typed
    bool expression = false; // and is an expression
    QString pattern = {};    // that typed texts must match
};

// One of a list. A value that the list lacks is kept, and shown as an entry of its own.
class ComboParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    ComboParamWgt(QWidget* parent, const QString& name, const ComboOptions& options = {});

    void setChoices(const Choices& choices);
    void setValueList(const QStringList& names) { setChoices(namesAsChoices(names)); }
    // For long lists that follow the engine: asked only when the user turns to the list.
    void setChoiceSource(std::function<Choices()> source) { source_ = std::move(source); }
    Choices getChoices() const { return source_ ? source_() : choices_; }
    QComboBox* getCombo() const { return combo_; }

  protected:
    void doSetValue(const QString& value) override;
    void doRefresh() override;
    virtual QString describe(const QString& value) const { return value; } // one that is not in the list
    static QString markedAsMissing(const QString& text);

  private:
    void fill(const Choices& choices);
    void select(const QString& value);

    QComboBox* combo_;
    Choices choices_;
    std::function<Choices()> source_;
    bool hasExtraEntry_ = false; // the first
};

// One of a few, all in sight.
class RadioButtonParamWgt : public FullParamWgt {
    Q_OBJECT
  public:
    RadioButtonParamWgt(QWidget* parent, const QString& name, const Choices& choices);
    const Choices& getChoices() const { return choices_; }

  protected:
    void doSetValue(const QString& value) override;

  private:
    Choices choices_;
    QButtonGroup* buttons_;
};

// A check box with its own label: "On" or "Off".
class SimpleLogicalParamWgt : public ParamWgt {
    Q_OBJECT
  public:
    SimpleLogicalParamWgt(QWidget* parent, const QString& name);
    void setLabel(const QString& text) override;
    QString getLabel() const override;
    bool isChecked() const;

  protected:
    void doSetValue(const QString& value) override;

  private:
    QCheckBox* box_;
};

// "Hybrid" or "Conservative". While its value is empty, the variable's own setting holds and is shown.
class BoundaryValuesParamWgt : public RadioButtonParamWgt {
    Q_OBJECT
  public:
    BoundaryValuesParamWgt(QWidget* parent, const QString& name);
    void variableChanged(const QString& variable);

  protected:
    void doSetValue(const QString& value) override;

  private:
    QString ownSetting_ = "Conservative";
};

// The name of a colour map; "Default Colour Map" stands for whichever is the default.
class ColourMapParamWgt : public ComboParamWgt {
    Q_OBJECT
  public:
    ColourMapParamWgt(QWidget* parent, const QString& name);

  protected:
    QString describe(const QString& value) const override;
};

// An axis of the global or another coordinate frame: "Global_X", "My Frame_Z".
class AxisSelectorParamWgt : public ComboParamWgt {
    Q_OBJECT
  public:
    AxisSelectorParamWgt(QWidget* parent, const QString& name);
    void addNone(bool isOffered = true) { offersNone_ = isOffered; }

  protected:
    QString describe(const QString& value) const override;

  private:
    bool offersNone_ = false;
};
