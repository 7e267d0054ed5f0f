/*
 * Calculates a function such as an area average on a location, for one case or several, and writes
 * the results as HTML. The table of functions steers the page: setFunction() reads from it which
 * arguments are enabled and which locations are offered, and later steps take a disabled argument
 * as absent. calculateCases() then runs the engine's one calculator object for each case in turn
 * and reads its result before the next run. Header and equivalent expression are built from the
 * same widgets.
 */
#include "Orvo/src/calculators/Calculator.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/widgets/CaseParamWgt.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/VariableWidgets.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"

using namespace QStringUtils;

namespace {

const QString calculator = "/CALCULATOR";

// Each value is a bit of its own, so they add up in Function::takes: variable | optionalAxis is 1
// + 4 = 5, and a test with & finds either part.
enum Takes { nothing = 0, variable = 1, axis = 2, optionalAxis = 4, fluid = 8 };

struct Function {
    QString keyword;
    const char* title;
    const char* locations; // a category; none for objects of the type POINT
    int takes;
};

// The keywords fill the selector in this order and go to the engine as they stand; the titles are
// for the result's header.
const Function functions[] = {
    {"area", "Area", "surface", nothing},
    {"areaAve", "Area Average", "surface", variable | optionalAxis},
    {"areaInt", "Area Integral", "surface", variable | optionalAxis},
    {"ave", "Average", "point", variable},
    {"count", "Node Count", "point", nothing},
    {"countTrue", "Count Where True", "point", variable},
    {"force", "Force", "surface", axis | fluid},
    {"forceNorm", "Normalized Force", "line", axis | fluid},
    {"length", "Length", "line", nothing},
    {"lengthAve", "Length Average", "line", variable},
    {"lengthInt", "Length Integral", "line", variable},
    {"massFlow", "Mass Flow", "surface", fluid},
    {"massFlowAve", "Mass Flow Average", "surface", variable | fluid},
    {"massFlowAveAbs", "Absolute Mass Flow Average", "surface", variable | fluid},
    {"massFlowInt", "Mass Flow Integral", "surface", variable | fluid},
    {"maxVal", "Maximum Value", "point", variable},
    {"minVal", "Minimum Value", "point", variable},
    {"probe", "Value at Point", nullptr, variable},
    {"sum", "Sum", "point", variable},
    {"torque", "Torque", "surface", axis | fluid},
    {"volume", "Volume", "volume", nothing},
    {"volumeAve", "Volume Average", "volume", variable},
    {"volumeInt", "Volume Integral", "volume", variable},
};

// The selector must hold a keyword of the table, since the result of the search is used without a
// check for the end.
const Function& chosen(const ParamWgt* selector) {
    return *std::ranges::find(functions, selector->getValue(), &Function::keyword);
}

// Empty for what the function doesn't take, and for the entry that stands for no choice.
QString argument(const ParamWgt* widget, const QString& noChoice = {}) {
    return widget->isEnabled() && widget->getValue() != noChoice ? widget->getValue() : QString();
}

} // namespace

Calculator::Calculator(QWidget* parent)
    : CalculatorPage(parent, "Function Calculator"), function_(new ComboParamWgt(this, "Function")),
      fluid_(new FluidParamWgt(this, "Fluid")), location_(new LocatorParamWgt(this, "Location", {})),
      case_(new CaseParamWgt(this, "Case", {.allCases = true, .followComparison = true})),
      variable_(new PostVariableParamWgt(this, "Variable", {.expression = true})),
      axis_(new AxisSelectorParamWgt(this, "Direction")),
      showsExpression_(addOption("Show equivalent expression", false)) {
    setHelpId("Calculator");
    for (ParamWgt* row : std::initializer_list<ParamWgt*>{function_, location_, case_, variable_, axis_, fluid_})
        arguments_->addParamWgt(row);
    addBoundaryValuesButton("Hybrid", "Set all Variables to use Hybrid Values");
    addBoundaryValuesButton("Conservative", "Set all Variables to use Conservative Values");

    QStringList keywords;
    for (const Function& function : functions)
        keywords << function.keyword;
    function_->setValueList(keywords);
    // The location is read when the function is called, not here, so the widget gets the paths of
    // the location chosen at that time.
    variable_->setRelatedObjects([this] { return qStringToQStringList(expandLocationList(location_->getValue())); });
    variable_->setValue("Pressure");
    fluid_->setValue("All Fluids");
    // Connected before the first function is set, so that this change already reaches
    // setFunction(). Variable and fluid have their values by then.
    connect(function_, &ParamWgt::valueChanged, this, &Calculator::setFunction);
    function_->setValue("area");
}

// `values` is captured as a bare pointer, so it must outlive the button, as the string literals in
// the constructor do.
void Calculator::addBoundaryValuesButton(const char* values, const char* toolTip) {
    QPushButton* button = boundaryValuesButtons_.emplace_back(new QPushButton(QUserMsg(values)));
    button->setToolTip(QUserMsg(toolTip));
    buttons_->addWidget(button);
    connect(button, &QPushButton::clicked, this, [this, values] {
        // The setting holds for the variables in the engine, not just for this page. If the
        // command fails, nothing is calculated.
        if (engine().runZAQ(QString("> variables Boundary Values = ") + values + "\n"))
            calculate();
    });
}

// --- The arguments

void Calculator::setFunction() {
    const Function& function = chosen(function_);
    const bool takesVariable = function.takes & variable;
    variable_->setEnabled(takesVariable);
    // The difference between cases is offered only for functions of a variable; casesToCalculate()
    // follows the same rule.
    case_->options().difference = takesVariable;
    for (QPushButton* button : boundaryValuesButtons_)
        button->setEnabled(takesVariable);
    fluid_->setEnabled(function.takes & fluid);

    axis_->setEnabled(function.takes & (axis | optionalAxis));
    axis_->addNone(function.takes & optionalAxis);
    axis_->setLabel(QUserMsg(function.keyword == "torque" ? "Axis" : "Direction"));
    // Without a required axis the old direction is dropped: "None" where one is optional, empty
    // where none is taken. A required axis keeps a direction chosen before, so going from force to
    // torque changes nothing, while going from areaAve to force finds "None" and sets "Global_X".
    if (!(function.takes & axis))
        axis_->setValue(axis_->isEnabled() ? "None" : "");
    else if (argument(axis_, "None").isEmpty())
        axis_->setValue("Global_X");

    // The options are replaced as a whole, so nothing remains of the previous function. Only
    // "probe" has no category and takes objects of the type POINT.
    location_->options() =
        function.locations ? LocatorOptions{.categories = {function.locations}} : LocatorOptions{.types = {"POINT"}};
    if (location_->options().categories.contains("point"))
        location_->options().categories << "domain"; // its nodes are points too
    updateZAQ();
}

void Calculator::doUpdateZAQ() {
    // A hidden page leaves its location alone; showEvent() makes up for it.
    if (isVisible())
        chooseLocation();
    CalculatorPage::doUpdateZAQ();
}

void Calculator::showEvent(QShowEvent* event) {
    CalculatorPage::showEvent(event);
    chooseLocation();
}

// The first that suits the function, unless the chosen one does.
void Calculator::chooseLocation() {
    const QStringList offered = location_->getOfferedPaths();
    const auto isOffered = [&](const QString& path) { return offered.contains(path); };
    // A group is looked for by its own path, any other location by the paths behind it, of which
    // one offered path is enough to keep the choice.
    if (isOffered(groupPath()) || std::ranges::any_of(getLocationPaths(location_->getValue()), isOffered))
        return;
    const Choices choices = location_->getChoices();
    // With nothing to offer the location becomes empty, which calculateCases() reports to the
    // user.
    location_->setValue(choices.empty() ? "" : choices.front().value);
}

// --- Calculating

// Of the chosen location, should that be one such as "All Domains".
QString Calculator::groupPath() const {
    // This only builds a path, and the group need not exist: callers look for it among the offered
    // paths or ask the engine.
    return "/DOMAIN GROUP:" + getNameFromPath(location_->getValue());
}

QStringList Calculator::casesToCalculate() const {
    // Cases that were picked one by one are taken as they are; the filter below is for the choice
    // of all cases.
    QStringList cases = case_->getValue().split(',');
    if (!case_->isAllCasesSelected())
        return cases;
    const bool isGroup = engine().doesObjectExist(groupPath());
    QStringSet own; // a part of some cases has no value in the others
    for (const QString& path : getLocationPaths(isGroup ? engine().getObjectParamValueByPath(groupPath(), "Member List")
                                                        : location_->getValue()))
        own.insert(getCaseNameFromPath(path));
    // An empty case name comes from a path outside the cases, which can have a value in each, so
    // nothing is filtered then. If all paths lie in case A, then case B is dropped.
    if (!own.empty() && !own.contains(""))
        cases.removeIf([&](const QString& name) { return !own.contains(name); });
    // Added after the filter, which would otherwise remove it, as no path lies in a case of that
    // name.
    if (isCaseComparisonActive() && variable_->isEnabled())
        cases << differenceCaseLabel();
    return cases;
}

// The expression is passed even if the function takes no variable, whereas a disabled axis becomes
// empty and a disabled fluid "All Fluids".
ParamMap Calculator::arguments(const QString& caseName) const {
    return {{"Function", function_->getValue()},
            {"Location", location_->getValue()},
            {"Case Name", caseName},
            {"Expression", variable_->getValue()},
            {"Axis", argument(axis_, "None")},
            {"Fluid", fluid_->isEnabled() ? fluid_->getValue() : "All Fluids"}};
}

void Calculator::calculateCases() {
    if (location_->getValue().isEmpty())
        return MessageHandler::displayMessage(
            QUserMsg("There is no location on which this function can be calculated."));
    const QStringList cases = casesToCalculate();
    for (const QString& caseName : cases) {
        // The first case that fails ends the loop; results written before it stay.
        if (!engine().runZAQ(EngineInterface::makeZAQ({{calculator, arguments(caseName)}}, {}, "> calculate"), false))
            break;
        // Read at once, because the next case runs on the same calculator object.
        const ParamMap result = engine().getObjectInternalParamsByPath(calculator);
        // The header stands once, above the result of the first case.
        QString text = caseName == cases.front() ? header() : "";
        if (case_->hasSeveralCases())
            text += "<b>" + getCaseDisplayName(caseName, true, true).toHtmlEscaped() + "</b><br>";
        if (const QString same = equivalentExpression(caseName); showsExpression_->isChecked() && !same.isEmpty())
            text += "&nbsp;&nbsp;" + same.toHtmlEscaped() + "<br>";
        appendResult(text + "&nbsp;&nbsp;" + withUnits(result.value("Result"), result.value("Result Units")) + "<br>");
    }
}

QString Calculator::header() const {
    const QString value = argument(variable_), of = value.isEmpty() ? "" : " of " + value;
    const QString phase = argument(fluid_, "All Fluids"); // "Water.Mass Flow", as its variable is called
    // For massFlowAve with the fluid Water and the variable Pressure on Inlet this gives
    // "Water.Mass Flow Average of Pressure on Inlet". It is escaped afterwards, since names may
    // hold characters that HTML would read as markup.
    const QString title = (phase.isEmpty() ? "" : phase + ".") + QUserMsg(chosen(function_).title).str() + of + " on " +
                          getNameFromPath(location_->getValue());
    return "<b>" + title.toHtmlEscaped() + "</b><br><br>";
}

// The language knows no groups: only one domain, or all of a case with its immersed solids. Empty for others.
static QString getDomainsInExpression(const QString& group, const QString& caseName) {
    const QString casePath = "/DATA READER/CASE:" + caseName;
    QStringList domains = engine().getObjectParamValueByPath(group, "Member List").split(',');
    if (caseName != differenceCaseLabel())
        domains = domains.filter(casePath + "/");
    if (domains.size() == 1)
        return getNameFromPath(domains.front());
    // The group is the whole case if it has as many members there as the case has domains: three
    // of three give "_Entire_Case_", two of three give an empty text.
    const bool isWhole = domains.size() == engine().countObjectsByTypeAndPath("DOMAIN", casePath);
    return isWhole || caseName == differenceCaseLabel() ? "_Entire_Case_" : "";
}

// Water.force_x_Frame()@CASE:duct.Outlet; empty where the language has no such place
QString Calculator::equivalentExpression(const QString& chosenCase) const {
    // The label of a compared case is turned back into the name of the case, but the difference
    // has no single case and keeps its label.
    const bool isCompared = isCaseComparisonLabel(chosenCase) && chosenCase != differenceCaseLabel();
    const QString caseName = isCompared ? caseNameForComparisonLabel(chosenCase) : chosenCase;
    const QString phase = argument(fluid_, "All Fluids"), direction = argument(axis_, "None");
    QString text = (phase.isEmpty() ? "" : phase + ".") + function_->getValue();
    // The last letter is the axis and all before the last "_" is the frame: "Global_X" gives "_x",
    // and "My_Frame_Z" gives "_z_My_Frame".
    if (const QString frame = direction.section('_', 0, -2); !direction.isEmpty())
        text += "_" + direction.right(1).toLower() + (frame == "Global" ? "" : "_" + frame);
    text += "(" + argument(variable_) + ")@";
    if (engine().doesObjectExist(groupPath())) {
        const QString place = getDomainsInExpression(groupPath(), caseName);
        // An empty place makes the whole expression empty, and calculateCases() then leaves out
        // its line.
        return place.isEmpty() ? "" : text + "CASE:" + caseName + "." + place;
    }
    if (case_->hasSeveralCases())
        text += "CASE:" + (caseName.startsWith("Case ") ? caseName.mid(5) : caseName) + ".";
    const QString location = location_->getValue();
    // The type is kept only for a path outside the cases; a path within a case and a plain name
    // give the bare name.
    const bool needsType = location.startsWith('/') && getCaseNameFromPath(location).isEmpty();
    return text + (needsType ? location.mid(1) : getNameFromPath(location)); // "PLANE:Inlet" beside a boundary
}
