/*
 * Builds the form for one variable and turns its state into parameters and an optional command.
 * The type given to the constructor picks the layout: one that begins with USER gets a recipe with
 * its expressions or source variable, another gets units and a replacing expression. Until the
 * variable exists, edits of the recipe, size or source run chooseTypeAndName, which sets the
 * object's type. isVector reads that type to pick the expression rows, the caption and the filter
 * of sources.
 */
#include "Orvo/src/editors/VariableEditor.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/widgets/FormatWidgets.h"
#include "Orvo/src/widgets/VariableWidgets.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiUtilities/QUserMsg.h"

namespace {

// Both texts are the keys by which the rows are read back; the second is also the label by which
// the journey test finds its check box.
const QString dimension = "Size", replace = "Replace with expression (write to results)";

Condition exists() {
    return {[](const Values& values) { return engine().doesObjectExist(values.objectPath()); }};
}

QString nameOf(const Values& values) {
    return QStringUtils::getNameFromPath(values.objectPath());
}

void addRange(const Rows& rows) {
    // Each function holds its own copy of isMax, because it still runs after the loop has ended.
    for (const bool isMax : {false, true})
        rows.display(isMax ? "Max" : "Min", [isMax](const Values& values) {
            return describeRangeEnd(nameOf(values),
                                    engine().getVariableRange(values.objectPath(), values["Boundary Values"]), isMax);
        });
}

} // namespace

VariableEditor::VariableEditor(QWidget* parent, const QString& name, const QString& type)
    : ZAQObjectEditor(
          parent, name,
          {.type = type, .initial = {{"Variable to Copy", "Pressure"}, {"Variable to Gradient", "Pressure"}}}) {
    setHelpId("Variable Editor");
    const Rows tab = FormBuilder(*this, "Variable Editor").tab("Definition");
    const bool isUsers = type.startsWith("USER");
    if (isUsers)
        addUserDefinition(tab);
    else
        addResultsUnits(tab);
    // The range of an expression costs its values in all domains.
    addRange(tab.section().shownIf(isUsers ? exists() && (!is("Recipe", "Expression") || isOn("Calculate Global Range"))
                                           : always()));
    tab.radio("Boundary Values", "Boundary Data").shownIf(exists());
    if (!isUsers)
        addReplacement(tab);
    showResetButton(!isUsers);
    getDefaultButton()->hide();
    tab.rule([this](const Values&) {
        setCaptionText("<b>" + getName().toHtmlEscaped() + "</b>&nbsp;" + (isVector() ? "(vector)" : "(scalar)"));
    });
}

// The condition looks at the object's type and not at a row, so a type set by chooseTypeAndName
// swaps the single expression for the three components.
void VariableEditor::addExpressions(const Rows& rows) {
    const Condition hasComponents = {[this](const Values&) { return isVector(); }};
    rows.add<ExpressionParamWgt>("Expression").usedIf(!hasComponents);
    for (const char* component : {"X Expression", "Y Expression", "Z Expression"})
        rows.add<ExpressionParamWgt>(component).usedIf(hasComponents);
}

void VariableEditor::addUserDefinition(const Rows& tab) {
    const Rule follow = [this](const Values&) { chooseTypeAndName(); };
    const Condition byExpression = is("Recipe", "Expression");
    tab.row("Recipe", "Method").choices({"Expression", "Frozen Copy", "Gradient"}).enabledIf(!exists()).onEdit(follow);
    tab.radio(dimension, "", {"Scalar", "Vector"}).local("Scalar").shownIf(byExpression && !exists()).onEdit(follow);
    addExpressions(tab.section().usedIf(byExpression));
    const Row source =
        addVariable(tab, "Variable to Copy", "Copy From").usedIf(is("Recipe", "Frozen Copy")).onEdit(follow);
    // The source may be of either kind while it still decides the type of the new variable. After
    // that the type is settled, so a vector is offered vectors and a scalar is offered scalars.
    source.rule([this, &variables = source.as<VariableParamWgt>()](const Values&) {
        variables.setSelectionFilter(!isStateApplied() ? VariableOptions::all
                                     : isVector()      ? VariableOptions::vectors
                                                       : VariableOptions::scalars);
    });
    addVariable(tab, "Variable to Gradient", "Gradient of", {.selection = VariableOptions::scalars})
        .usedIf(is("Recipe", "Gradient"))
        .enabledIf(!exists())
        .onEdit(follow);
    tab.row("Calculate Global Range").shownIf(byExpression);
    const auto units = [](const Values& values) { return UnitsOffer::forVariable(nameOf(values)).preferred; };
    tab.display("Units", units).shownIf(exists() && Condition{[units](const Values& values) {
                                            return !units(values).isEmpty();
                                        }});
}

void VariableEditor::addResultsUnits(const Rows& tab) {
    const Row units = tab.add<ComboParamWgt>("User Units", "Units", ComboOptions{.editable = true});
    units.rule([&combo = units.as<ComboParamWgt>()](const Values& values) {
        const UnitsOffer offer = UnitsOffer::forVariable(nameOf(values));
        combo.setValueList(offer.all.split(',', Qt::SkipEmptyParts));
        combo.getCombo()->lineEdit()->setPlaceholderText(offer.preferred); // holds while none is chosen
        combo.setShown(!offer.preferred.isEmpty());
    });
}

void VariableEditor::addReplacement(const Rows& tab) {
    for (const char* fact : {"Recipe", "Variable Description", "Can Be Overwritten", "Replaced with Expression"})
        tab.fact(fact);
    const Row description = tab.note({}).shownIf(!is("Variable Description", ""));
    description.rule([description](const Values& values) {
        description->setValue(translated("<b>Description</b><br>") + values["Variable Description"].toHtmlEscaped());
    });

    const Rows group =
        tab.checkGroup(replace)
            .shownIf(isOn("Can Be Overwritten") && !isOneOf("Recipe", {"Vector Component", "Fourier Coefficients"}))
            .enabledIf({[](const Values&) { return !hasMultipleCases(); }});
    // The box is set from the stored flag just when the variable or its flag differs from what was
    // seen last; otherwise each run of the rule would undo the user's tick. Ticking it for Density
    // leaves the pair at (Density, false), so the tick stays. Moving on to Pressure changes the
    // path, and the box takes the flag of Pressure.
    group.local("Off").rule([this](const Values& values) {
        const std::pair now(getPath(), values.isOn("Replaced with Expression"));
        if (std::exchange(replaced_, now) != now)
            values.set(replace, QStringUtils::stringFromBool(now.second));
    });
    addExpressions(group.section().usedIf(isOn(replace)));
    group
        .note("The solution variable is <b>overwritten</b> in the file. To restore the original solution variable, "
              "turn off "
              "<i>Replace with expression</i> toggle.")
        .shownIf(isOn("Replaced with Expression"));
}

// Keeps the name from the start, since chooseTypeAndName may put a gradient's name in its place
// and must find the way back when another recipe is chosen.
void VariableEditor::setDefaultGuiState() {
    initialName_ = getName();
    setRegisteredValue(dimension, isVector() ? "Vector" : "Scalar");
}

// Leaves an applied variable alone, as its type and name are settled. A gradient is a vector, a
// copy takes after its source, and an expression follows the chosen size. A gradient of Twice is
// named Twice.Gradient, unless an object of that name exists; then the initial name stays.
void VariableEditor::chooseTypeAndName() {
    if (isStateApplied())
        return;
    const QString recipe = getValue("Recipe"), gradientName = getValue("Variable to Gradient") + ".Gradient";
    const bool makesVector =
        recipe == "Gradient" ||
        (recipe == "Frozen Copy" ? engine().isObjectInCategory(getValue("Variable to Copy"), "vector-variable")
                                 : getValue(dimension) == "Vector");
    setType(makesVector ? "USER VECTOR VARIABLE" : "USER SCALAR VARIABLE");
    setName(recipe == "Gradient" && !engine().doesObjectExistByName(gradientName) ? gradientName : initialName_);
}

// There are three outcomes. A ticked box writes the variable, a cleared box on a variable that is
// still replaced adds action=restore, and a variable that is neither gets an empty action, so that
// changing its units alone leaves the file as it is.
void VariableEditor::updateAction() {
    const bool replaces = QStringUtils::isTrue(getValue(replace));
    yol::QStringActionBuilder write("writevariable");
    write.addParam("variable", getName());
    if (!replaces)
        write.addParam("action", "restore");
    setAction(replaces || QStringUtils::isTrue(getValue("Replaced with Expression")) ? write.getZAQ() : QString());
}
