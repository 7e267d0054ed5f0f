/*
 * Builds the pages of an editor from the definitions of an object type: tab makes a panel, and
 * Rows puts widgets into it, chosen by the facets of the parameter or by the method called. Row
 * then attaches behaviour to a widget. What goes through rule runs at each update of the form,
 * what goes through whileInSight is a refresher of the widget, and onEdit and onShow follow its
 * signals. Conditions, readers and range sources are functions that get the current Values when
 * they run, so they can be put together before the form holds any.
 */
#include "yol/GuiWidgets/FormBuilder.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/TextWidgets.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQAPI/ZAQAPI.h"

namespace {

// Throws instead of returning null, so a parameter name that the type lacks is noticed while the
// form is being built. The reference points into the type definitions, not to a copy.
const yol::ParameterFacets& facetsOf(const QString& type, const QString& name) {
    if (const yol::ParameterFacets* facets = findParameterFacets(type, name))
        return *facets;
    throw yol::zaq::invalid(
        yol::UserMsg("Objects of type '%1' have no parameter '%2'.").arg(type.toStdString()).arg(name.toStdString()));
}

Choices allowedValuesOf(const yol::ParameterFacets& facets) {
    Choices choices;
    for (const std::string& value : facets.allowedValues)
        choices.emplace_back(value.c_str());
    // Built from a plain C string, a Choice keeps the word itself as its value and shows the
    // translation.
    return choices;
}

ParamWgt* makeListWidget(QWidget* parent, const QString& name, const yol::ParameterFacets& facets) {
    // The number of components is taken from the default value: three entries show x, y and z, two
    // hide z, and any other count falls back to a text field.
    const size_t count = yol::splitListValue(facets.defaultValue).size();
    if (facets.category == "RGBColour")
        return new ColourParamWgt(parent, name);
    if (facets.type != "Real List" || count < 2 || count > 3)
        return new StringParamWgt(parent, name);
    auto* numbers = new Float3ParamWgt(parent, name);
    numbers->showZ(count == 3);
    numbers->setQuantityType(QString::fromStdString(facets.quantity));
    numbers->setPickable(facets.category == "Position");
    return numbers;
}

// The order of the tests decides. Internal parameters are read-only whatever their type, lists are
// sorted out before single values, and allowed values matter only for what is neither logical nor
// a number.
ParamWgt* makeWidget(QWidget* parent, const QString& name, const yol::ParameterFacets& facets) {
    if (facets.internal == yol::ParameterFacets::Internal::yes)
        return new InternalParamWgt(parent, name);
    if (facets.isList())
        return makeListWidget(parent, name, facets);
    if (facets.type == "Logical")
        return new SimpleLogicalParamWgt(parent, name);
    if (facets.type == "Integer") {
        auto* number = new IntParamWgt(parent, name);
        // Limits from the definition apply to integers alone. A real number gets its quantity
        // here, and its limits or slider from Row::range or Row::slider.
        if (facets.range)
            number->setLimits(facets.range->min, facets.range->max);
        return number;
    }
    if (facets.type == "Real") {
        auto* number = new FloatParamWgt(parent, name);
        number->setQuantityType(QString::fromStdString(facets.quantity));
        return number;
    }
    if (facets.allowedValues.empty())
        return new StringParamWgt(parent, name);
    auto* combo = new ComboParamWgt(parent, name);
    combo->setChoices(allowedValuesOf(facets));
    return combo;
}

} // namespace

const yol::TypeDefinition* findTypeDefinition(const QString& type) {
    // The initialiser of a static runs once, so the first lookup loads the extension data and
    // later ones go straight to the definitions. Should loading throw, the next call tries again.
    [[maybe_unused]] static const bool isLoaded = (yol::ZAQAPI().loadExtensionData(), true);
    return yol::TypeDefinitions::instance().find(type.toStdString()).get();
}

const yol::ParameterFacets* findParameterFacets(const QString& type, const QString& name) {
    const yol::TypeDefinition* definition = findTypeDefinition(type);
    // An unknown type and an unknown name both end in a negative index, and so in null.
    const int index = definition ? definition->indexOf(name.toStdString()) : -1;
    return index < 0 ? nullptr : definition->parameters[index].get();
}

// ---- Conditions and ranges

Condition is(const QString& name, const QString& value) {
    // Captured by value, as the condition outlives the arguments. A row that the form lacks reads
    // as empty, so the condition fails for any value that is not empty.
    return {[=](const Values& values) { return values[name] == value; }};
}

Condition isOneOf(const QString& name, const QStringList& candidates) {
    return {[=](const Values& values) { return candidates.contains(values[name]); }};
}

Condition isOn(const QString& name) {
    return {[=](const Values& values) { return values.isOn(name); }};
}

Condition always() {
    return {[](const Values&) { return true; }};
}

Condition operator!(const Condition& a) {
    // Negating a comparison with a value that is not empty also gives true when the form has no
    // such row.
    return {[=](const Values& values) { return !a.holds(values); }};
}

Condition operator&&(const Condition& a, const Condition& b) {
    // Both conditions are copied into the new one, and b is evaluated only if a holds.
    return {[=](const Values& values) { return a.holds(values) && b.holds(values); }};
}

Condition operator||(const Condition& a, const Condition& b) {
    return {[=](const Values& values) { return a.holds(values) || b.holds(values); }};
}

RangeSource between(double min, double max, const QString& units) {
    return [=](const Values&, int) { return Range{min, max, units}; };
}

RangeSource rangeOf(const QString& variable) {
    // The range is looked up at each call, so a slider can follow the variable as it changes. The
    // same range serves all components.
    return [=](const Values&, int) { return Range::ofVariable("/SCALAR VARIABLE:" + variable); };
}

RangeSource coordinates() {
    return [](const Values&, int axis) { return Range::ofCoordinate(axis); };
}

// Scales the longest side of the domain, measured in the units of the first axis. With sides of 2,
// 5 and 1, timesExtent(0.01, 0.1) gives 0.05 to 0.5.
RangeSource timesExtent(double min, double max) {
    return [=](const Values&, int) {
        const QString units = Range::ofCoordinate(0).units;
        double extent = 0;
        for (int axis = 0; axis < 3; ++axis) {
            const Range side = Range::ofCoordinate(axis).in(units);
            extent = std::max(extent, side.max - side.min);
        }
        return Range{min * extent, max * extent, units};
    };
}

// ---- Row

Row Row::rule(Rule rule) const {
    // The rule takes its own copy of values_ and so needs neither this Row nor the Rows it came
    // from, which are short-lived handles.
    form_->addRule([rule, values = values_] { rule(values); });
    return *this;
}

Row Row::whileInSight(Rule rule) const {
    widget_->addRefresher([rule, values = values_] { rule(values); });
    return *this;
}

Row Row::onEdit(Rule rule) const {
    // With the widget as context, the connection ends when the widget is deleted.
    QObject::connect(widget_, &ParamWgt::stateChanged, widget_, [rule, values = values_] { rule(values); });
    return *this;
}

Row Row::onShow(Rule rule) const {
    QObject::connect(widget_, &ParamWgt::shown, widget_, [rule, values = values_] { rule(values); });
    return *this;
}

Row Row::shownIf(Condition condition) const {
    return rule([condition, widget = widget_](const Values& values) { widget->setShown(condition.holds(values)); });
}

// Goes further than shownIf: out of sight, the widget is also marked as unused. For a container
// that keeps all its rows out of getState.
Row Row::usedIf(Condition condition) const {
    return rule([condition, widget = widget_](const Values& values) {
        widget->setShown(condition.holds(values));
        widget->setUsed(widget->isShown());
    });
}

Row Row::enabledIf(Condition condition) const {
    return rule([condition, widget = widget_](const Values& values) { widget->setEnabled(condition.holds(values)); });
}

Row Row::labelIf(Condition condition, const QString& label) const {
    constexpr char plainLabel[] = "plainLabel";
    // The first call also adds a rule that restores the plain label. Rules run in the order of
    // adding, so each update starts from the plain text and the last condition that holds wins:
    // with labelIf(a, "A") and labelIf(b, "B") both true, "B" is shown. The plain label must
    // therefore be set before the first labelIf.
    if (!widget_->property(plainLabel).isValid()) {
        widget_->setProperty(plainLabel, widget_->getLabel());
        rule([widget = widget_, text = widget_->getLabel()](const Values&) { widget->setLabel(text); });
    }
    return rule([condition, widget = widget_, text = translated(label)](const Values& values) {
        if (condition.holds(values))
            widget->setLabel(text);
    });
}

Row Row::local(const QString& value) const {
    widget_->setBinding(ParamWgt::Binding::none);
    widget_->setValue(value);
    return *this;
}

Row Row::bare() const {
    as<FullParamWgt>().useMinimalGui();
    return *this;
}

Row Row::choices(const Choices& choices) const {
    as<ComboParamWgt>().setChoices(choices);
    return *this;
}

Row Row::choices(Reader<Choices> choices) const {
    // The list is built anew at each refresh. The refresher belongs to the combo box itself, so
    // the captured reference does not outlast it.
    return whileInSight([choices, &combo = as<ComboParamWgt>()](const Values& now) { combo.setChoices(choices(now)); });
}

Row Row::range(double min, double max) const {
    if (auto* whole = qobject_cast<IntParamWgt*>(widget_))
        whole->setRange(int(min), int(max));
    else
        as<FloatParamWgtBase>().setLimits(min, max);
    return *this;
}

Row Row::slider() const {
    as<IntParamWgt>().setSliderVisibility(true);
    return *this;
}

Row Row::slider(RangeSource range) const {
    auto& numbers = as<FloatParamWgtBase>();
    // Starts with an empty range; the refresher then asks for one per component, so that
    // coordinates() can give each axis its own.
    numbers.setRange({});
    return whileInSight([range, &numbers](const Values& values) {
        for (int component = 0; component < numbers.getCount(); ++component)
            numbers.setRange(range(values, component), component);
    });
}

Row Row::unitsOf(Reader<QString> variable) const {
    // Done as a rule, so the units on offer follow at once when the row that names the variable
    // changes.
    return rule([variable, &numbers = as<FloatParamWgtBase>()](const Values& values) {
        numbers.setUnitsOffer(UnitsOffer::forVariable(variable(values)));
    });
}

Row Row::notBelow(const QString& minimum) const {
    // Looked up right here and not when the check runs, so the row for the minimum must be in the
    // form before this is called.
    ParamWgt* const lower = values_.widget(minimum);
    const auto problem = [lower, upper = widget_]() -> QString {
        const auto min = NumberText::parse(lower->getValue()), max = NumberText::parse(upper->getValue());
        // Compared in the units of the upper value: 50 cm against 1 m is 0.5 <= 1 and passes, 150
        // cm is 1.5 and gives the message. Equal values pass. If the units cannot be converted,
        // value_or puts the maximum in place of the minimum, so nothing is reported, as with texts
        // that are not numbers.
        if (!min || !max || min->in(max->units).value_or(max->value) <= max->value)
            return {};
        return QUserMsg("'%1' must not be larger than '%2'.").arg(lower->getLabel()).arg(upper->getLabel());
    };
    lower->addCheck(problem); // the user may change either of them alone
    widget_->addCheck(problem);
    return *this;
}

// ---- Rows

Rows::Rows(Form& form, ParamWgtContainer& container, const QString& type, const QString& path)
    : Row(form, container, path), container_(&container), type_(type), path_(path) {}

Row Rows::adopt(ParamWgt* widget, const QString& label) const {
    widget->setParentPath(path_);
    // A null label leaves the widget's own label alone, whereas an empty one that is not null
    // replaces it.
    if (!label.isNull())
        widget->setLabel(translated(label));
    container_->addParamWgt(widget);
    return {*form_, *widget, path_};
}

Row Rows::row(const QString& name, const QString& label) const {
    return adopt(makeWidget(container_, name, facetsOf(type_, name)), label);
}

Row Rows::radio(const QString& name, const QString& label, const Choices& choices) const {
    // The definition is consulted only if no choices are given, so with explicit ones the name is
    // not checked against the type.
    return add<RadioButtonParamWgt>(name, label, choices.empty() ? allowedValuesOf(facetsOf(type_, name)) : choices);
}

Row Rows::readOnly(const QString& name, const QString& label) const {
    return add<InternalParamWgt>(name, label);
}

// A row that is never meant to be seen but can be found by name, so that rules can read and set a
// value the page does not show.
Row Rows::hidden(const QString& name) const {
    const Row row = add<ParamWgt>(name);
    row->setShown(false);
    return row;
}

void Rows::fact(const QString& name) const {
    hidden(name)->setBinding(ParamWgt::Binding::readOnly);
}

Row Rows::display(const QString& label, Reader<QString> text) const {
    const Row line = add<InternalParamWgt>({}, label);
    // The line has no name and no parameter behind it; its text is worked out again at each
    // refresh.
    return line.whileInSight([text, line](const Values& values) { line->setValue(text(values)); });
}

Row Rows::note(const QString& text) const {
    return add<NoteWgt>({}).local(translated(text));
}

Row Rows::button(const QString& text, std::function<void()> run) const {
    const Row line = add<FullParamWgt>({});
    auto* button = new QPushButton(translated(text));
    // Otherwise the Enter key in a dialog could press this button instead of the dialog's default
    // one.
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, button, std::move(run));
    line.as<FullParamWgt>().setEditor(button);
    return line;
}

// The new container becomes a row of the present one, and the Rows returned add to the new one,
// under the same type and path. The caller's own Rows still add to the outer container.
Rows Rows::inside(ParamWgtContainer* container, const QString& title) const {
    adopt(container, title);
    return {*form_, *container, type_, path_};
}

Rows Rows::group(const QString& title) const {
    return inside(new ParamWgtGroup(container_, {}), title);
}

Rows Rows::rollingGroup(const QString& title) const {
    return inside(new ParamWgtGroup(container_, {}, ParamWgtGroup::rolling), title);
}

Rows Rows::checkGroup(const QString& name, const QString& title) const {
    // The name is that of the logical parameter behind the box, and serves as the title if none is
    // given.
    return inside(new ParamWgtGroup(container_, name, ParamWgtGroup::checked), title.isEmpty() ? name : title);
}

Rows Rows::section() const {
    return inside(new ParamWgtContainer(container_));
}

Rows Rows::sideBySide() const {
    return inside(new ParamWgtContainer(container_, Qt::Horizontal));
}

Rows Rows::ofChild(const QString& path) const {
    // The rows stay in the same container but take the type from the child's path, which is
    // appended to the present one. Their rules look for a name under the child first and then
    // among the rows of the edited object.
    return {*form_, *container_, QStringUtils::getTypeFromPath(path), path_ + path};
}

Rows Rows::shownIf(Condition condition) const {
    // The base class acts on the container's own widget, so the condition covers the whole group.
    // Returning Rows and not Row lets the caller go on adding rows.
    Row::shownIf(std::move(condition));
    return *this;
}

Rows Rows::usedIf(Condition condition) const {
    Row::usedIf(std::move(condition));
    return *this;
}

Rows Rows::enabledIf(Condition condition) const {
    Row::enabledIf(std::move(condition));
    return *this;
}

bool Rows::hasParameter(const QString& name) const {
    // Lets a caller test for a parameter that some types lack before calling row, which would
    // throw.
    return findParameterFacets(type_, name) != nullptr;
}

Rows FormBuilder::tab(const QString& title, const QString& helpWord) const {
    auto* panel = new ParamPanel(&editor_);
    // Made from the untranslated words, so the help id is the same in every language: title_ "A"
    // and tab "B" give "A:B". A help word replaces the title where the two differ.
    panel->setHelpId(title_ + ':' + (helpWord.isEmpty() ? title : helpWord));
    editor_.addPanel(panel, translated(title));
    return {editor_.getForm(), *panel, editor_.getType()};
}
