#pragma once

// An editor is a form. The definitions of the object types know each parameter's kind, quantity and choices; the form
// adds order, labels and rules. Labels, titles and choices are given in English and translated here.
//
//     FormBuilder form(*this, "Plane Editor");
//     Rows bounds = form.tab("Geometry").group("Plane Bounds");
//     bounds.row("Plane Bound", "Type");
//     bounds.row("Bound Radius", "Radius").slider(timesExtent(0, 1)).shownIf(is("Plane Bound", "Circular"));
//     bounds.row("Invert Plane Bound").shownIf(!is("Plane Bound", "None"));
//
// A dialog that is no editor has a Form and a ParamPanel of its own, and starts from Rows(form, panel, type).

#include "yol/GuiWidgets/ChoiceWidgets.h"
#include "yol/GuiWidgets/Form.h"
#include "yol/GuiWidgets/Ranges.h"

class ZAQObjectEditor;
namespace yol {
struct ParameterFacets;
struct TypeDefinition;
} // namespace yol

template <class Result>
using Reader = std::function<Result(const Values&)>;
using Rule = Reader<void>;

struct Condition {
    Reader<bool> holds;
};
Condition is(const QString& name, const QString& value);
Condition isOneOf(const QString& name, const QStringList& values);
Condition isOn(const QString& name);
Condition always();
Condition operator!(const Condition& a);
Condition operator&&(const Condition& a, const Condition& b);
Condition operator||(const Condition& a, const Condition& b);

// What a slider spans, for each of the numbers of its row.
using RangeSource = std::function<Range(const Values&, int component)>;
RangeSource between(double min, double max, const QString& units = {});
RangeSource rangeOf(const QString& variable);
RangeSource coordinates();                       // of the meshes, along each axis
RangeSource timesExtent(double min, double max); // multiples of the longest side of their box

// A widget that was just added. Every operation gives the row back, so that they chain.
class Row {
  public:
    Row(Form& form, ParamWgt& widget, const QString& path) : form_(&form), widget_(&widget), values_(form, path) {}
    template <class Widget>
    Widget& as() const {
        return dynamic_cast<Widget&>(*widget_);
    }
    ParamWgt* operator->() const { return widget_; }

    Row shownIf(Condition condition) const;
    Row usedIf(Condition condition) const; // neither shown nor written otherwise
    Row enabledIf(Condition condition) const;
    Row labelIf(Condition condition, const QString& label) const; // of several that hold the last one counts
    Row local(const QString& value) const;                        // a switch of the form, not a parameter
    Row bare() const;                                             // without the label column

    Row choices(const Choices& choices) const; // in place of those of the definition
    Row choices(Reader<Choices> choices) const;
    Row range(double min, double max) const; // that a number must keep
    Row slider() const;                      // over the range of a whole number
    Row slider(double min, double max, const QString& units = {}) const { return slider(between(min, max, units)); }
    Row slider(RangeSource range) const;
    Row unitsOf(Reader<QString> variable) const;
    Row notBelow(const QString& minimum) const; // the value of that row, which is there already

    Row rule(Rule rule) const;         // after every change
    Row whileInSight(Rule rule) const; // the same, but only on screen: for what asks the engine
    Row onEdit(Rule rule) const;       // when the user changes this row; it may set others
    Row onShow(Rule rule) const;       // whenever it comes into sight

  protected:
    Form* form_;
    ParamWgt* widget_;
    Values values_;
};

// A place to add rows to: a tab, or a group in one.
class Rows : public Row {
  public:
    Rows(Form& form, ParamWgtContainer& container, const QString& type, const QString& path = {});

    // The widget that fits the parameter's definition. The label is the name unless one is given.
    Row row(const QString& name, const QString& label = {}) const;
    Row radio(const QString& name, const QString& label, const Choices& choices = {}) const;
    Row readOnly(const QString& name, const QString& label = {}) const;
    Row hidden(const QString& name) const;                         // for rules to read and set
    void fact(const QString& name) const;                          // for rules to read
    Row display(const QString& label, Reader<QString> text) const; // of something that is no parameter
    Row note(const QString& text) const;
    Row button(const QString& text, std::function<void()> run) const;
    template <class Widget, class... Arguments>
    Row add(const QString& name, const QString& label = {}, Arguments&&... arguments) const {
        return adopt(new Widget(container_, name, std::forward<Arguments>(arguments)...), label);
    }
    Row adopt(ParamWgt* widget, const QString& label = {}) const;
    void separator() const { container_->addSeparator(); }

    Rows group(const QString& title) const;
    Rows rollingGroup(const QString& title) const;
    Rows checkGroup(const QString& name, const QString& title = {}) const; // switched by a logical parameter
    Rows section() const;                                                  // without a frame: to share a condition
    Rows sideBySide() const;
    Rows inside(ParamWgtContainer* container, const QString& title = {}) const;
    Rows ofChild(const QString& path) const; // the same place, for the parameters of "/OBJECT VIEW TRANSFORM"

    Rows shownIf(Condition condition) const;
    Rows usedIf(Condition condition) const;
    Rows enabledIf(Condition condition) const;

    bool hasParameter(const QString& name) const; // in the definition of the type
    ParamWgtContainer& container() const { return *container_; }
    const Values& values() const { return values_; }

  private:
    ParamWgtContainer* container_;
    QString type_, path_;
};

class FormBuilder {
  public:
    // The title stands in front of the help identifier of each tab: "Plane Editor:Geometry".
    FormBuilder(ZAQObjectEditor& editor, const QString& title) : editor_(editor), title_(title) {}
    Rows tab(const QString& title, const QString& helpWord = {}) const; // a single tab may go without a title
    ZAQObjectEditor& editor() const { return editor_; }

  private:
    ZAQObjectEditor& editor_;
    QString title_;
};

// Null for an unknown type. The definitions are read on first use.
const yol::TypeDefinition* findTypeDefinition(const QString& type);
const yol::ParameterFacets* findParameterFacets(const QString& type, const QString& name);
