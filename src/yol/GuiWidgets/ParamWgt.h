#pragma once

#include "yol/GuiApplication/HelpLink.h"
#include "yol/GuiProxy/ParamMap.h"

#include <functional>
#include <QWidget>
#include <vector>

class QGridLayout;
class QLabel;
class QToolButton;

// Shows and edits one parameter of an object. Its value is a text of the command language, and stays the very text that
// it was given until the user changes it: with all digits, its expression, or a name that is not offered just now.
//
// A new kind of widget shows a text in doSetValue and calls edit with what the user made of it.
class ParamWgt : public QWidget, public HelpLink {
    Q_OBJECT
  public:
    ParamWgt(QWidget* parent, const QString& name);

    const QString& getName() const { return name_; }
    // The child that has the parameter ("/OBJECT VIEW TRANSFORM"); empty for the edited object itself.
    const QString& getParentPath() const { return parentPath_; }
    void setParentPath(const QString& path) { parentPath_ = path; }
    virtual void setLabel(const QString&) {}
    virtual QString getLabel() const { return name_; }

    const QString& getValue() const { return value_; }
    void setValue(const QString& value);
    void edit(const QString& value); // as the user does it
    // What is wrong with the value, as a sentence for the user; empty when it can be applied.
    QString getProblem() const;
    void addCheck(std::function<QString()> check) { checks_.push_back(std::move(check)); } // gives a problem or nothing

    enum class Binding {
        both,     // to its parameter
        readOnly, // filled from it, never written
        none,     // a switch of the form alone; rules find it by its name
    };
    Binding getBinding() const { return binding_; }
    void setBinding(Binding binding) { binding_ = binding; }
    // A widget that is not shown is written all the same; one that is not used isn't.
    void setShown(bool isShown);
    bool isShown() const { return isShown_; }
    void setUsed(bool isUsed) { isUsed_ = isUsed; }

    virtual void setState(const ParamCollection& state); // keeps its value when the state has none for it
    virtual void getState(ParamCollection& state, QStringList& deletedPaths) const;
    virtual void getNullState(ParamCollection& state) const; // its name, with an empty value
    void setState(const ParamMap& state);                    // these two: of the widget's own object
    void getState(ParamMap& state) const;

    virtual ParamWgt* findParamWgt(const QString& name, const QString& parentPath);
    virtual void collectProblems(std::vector<ParamWgt*>& widgets); // those that are shown and have one
    ParamWgt* findProblem();                                       // the first of them

    // Asks the engine again for what goes with the value (units, ranges): now, or as soon as the widget is on screen.
    virtual void refresh();
    void addRefresher(std::function<void()> refresher);

    // A point that was picked in the view, after the widget has asked for one.
    virtual void setPickedValueInBaseUnits(const std::vector<float>&) {}
    virtual void setPicking(bool) {}

  Q_SIGNALS:
    void valueChanged(const QString& value);     // by setValue, also for the same text, and by the user
    void stateChanged(const QString& value);     // by the user only
    void changed(ParamWgt* widget, bool byUser); // this widget, or one inside it, has another value
    void shown();                                // and refreshed

  protected:
    virtual QString findProblemInValue() const { return {}; }
    virtual void doSetValue(const QString&) {}
    virtual void doRefresh() {}
    void takeEdit(const QString& value); // edit, for a value that is on screen already
    bool isUsed() const { return isUsed_; }
    void showEvent(QShowEvent* event) override;

  private:
    void runRefreshers();
    bool isInUse() const;

    QString name_, parentPath_, value_;
    Binding binding_;
    bool isShown_ = true, isUsed_ = true, hasValue_ = false, isStale_ = true, isAnnouncing_ = false;
    std::vector<std::function<void()>> refreshers_;
    std::vector<std::function<QString()>> checks_;
};

// A row of a form: label, editor, and an extension (a button, the units). All labels of a form stand in one column.
class FullParamWgt : public ParamWgt {
    Q_OBJECT
  public:
    FullParamWgt(QWidget* parent, const QString& name);

    void setLabel(const QString& text) override; // translated already; the name until then
    QString getLabel() const override;
    void useMinimalGui(); // no label column
    void setEditor(QWidget* editor);
    void setExtension(QWidget* extension);

  protected:
    void addLine(QWidget* widget);                                       // under editor and extension
    QToolButton* addButton(const QString& text, const QString& toolTip); // as the extension
    void showEvent(QShowEvent* event) override;

  private:
    QGridLayout* grid_;
    QLabel* label_;
};

QString translated(const QString& text);
// The wheel scrolls the form instead of changing a field that lacks the focus.
void ignoreWheelWithoutFocus(QWidget* field);
