/*
 * Asks the engine to evaluate an expression at a point or along a range, and shows the answer as a
 * value or a plot. PreviewPage keeps a row for each variable that the expression needs; its
 * subclasses decide what a row is and what becomes of the answer. showExpression() drives it: with
 * nothing changed it leads to updateResult(), otherwise to adjusted rows and startAfresh(). Both
 * pages write to the same preview object, so ask() sends its values again when the object holds
 * others. A subclass must call createForm() before it uses panel_.
 */
#include "Orvo/src/expressions/ExpressionPreview.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/expressions/ExpressionLibrary.h"
#include "Orvo/src/widgets/CaseParamWgt.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiPlot/Plot.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/Containers.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/TextWidgets.h"

#include <QScrollArea>
#include <QStackedWidget>

using namespace QStringUtils;

namespace {

const QString preview = "/EXPRESSION PREVIEW";

// Asking changes nothing that the user would want to save.
void setQuestion(const ParamCollection& objects, const QString& action = {}) {
    engine().sendZAQWithoutUpdate(EngineInterface::makeZAQ(objects, {}, action), false);
}

FloatParamWgt* makeField(QWidget* parent, const QString& variable, const QString& number) {
    auto* field = new FloatParamWgt(parent, variable);
    const UnitsOffer units = UnitsOffer::forVariable(variable);
    field->setUnitsOffer(units);
    // The number counts in the preferred unit, so the "1.0" at the end of a range means one of
    // that unit.
    field->setValue(withUnits(number, units.preferred));
    return field;
}

// What is no number leaves a gap in the line.
std::vector<float> readNumbers(const QString& text) {
    std::vector<float> numbers;
    // Dropping a bad item would shift those after it against the other axis: "1;x;3" becomes 1,
    // NaN, 3.
    for (const QString& item : qStringToQStringList(text, ';')) {
        bool isNumber = false;
        const float number = item.toFloat(&isNumber);
        numbers.push_back(isNumber ? number : std::numeric_limits<float>::quiet_NaN());
    }
    return numbers;
}

QWidget* withButton(QWidget* content, QPushButton* button) {
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->addWidget(content, 1);
    column->addWidget(button, 0, Qt::AlignLeft);
    return page;
}

// A variable of the plot: it runs through a range while its box is ticked, and is fixed otherwise.
class PreviewParamGroup : public ParamWgtGroup {
  public:
    PreviewParamGroup(QWidget* parent, const QString& variable)
        : ParamWgtGroup(parent, {}), varies(new SimpleLogicalParamWgt(this, variable)),
          start_(makeField(this, variable, "0.0")), end_(makeField(this, variable, "1.0")) {
        end_->setLabel(QUserMsg("End of Range"));
        for (ParamWgt* row : std::initializer_list<ParamWgt*>{varies, start_, end_})
            addParamWgt(row);
        connect(varies, &ParamWgt::valueChanged, this, [this] {
            start_->setLabel(QUserMsg(varies->isChecked() ? "Start of Range" : "Fixed Value"));
            end_->setShown(varies->isChecked());
        });
        // Set after the connection, so that the change can reach the handler above, which labels
        // the first field and hides the second.
        varies->setValue("Off");
    }

    // A fixed variable gives its value as both ends, such as 5 and 5, whatever the hidden end_
    // holds.
    QStringList range() const { return {start_->getValue(), (varies->isChecked() ? end_ : start_)->getValue()}; }

    SimpleLogicalParamWgt* const varies;

  private:
    FloatParamWgt *start_, *end_;
};

PreviewParamGroup& asGroup(ParamWgt* row) {
    // Holds for the rows of ExpressionPreviewStack, whose createRow() makes nothing else. Rows of
    // ExpressionEvalTab must not come here.
    return static_cast<PreviewParamGroup&>(*row);
}

} // namespace

// --- What both tabs share

QWidget* PreviewPage::createForm() {
    panel_ = new ParamPanel;
    panel_->layout()->setContentsMargins({});
    case_ = new CaseParamWgt(panel_, "Case Name", {.followComparison = true, .difference = true});
    case_->setLabel(QUserMsg("Case"));
    panel_->addParamWgt(case_);
    auto* form = new QScrollArea;
    form->setWidgetResizable(true);
    form->setFrameShape(QFrame::NoFrame);
    form->setWidget(panel_);
    // QScrollArea::setWidget() turns the filling of the background on, so it has to be turned off
    // afterwards.
    panel_->setAutoFillBackground(false);
    form->viewport()->setAutoFillBackground(false);
    return form;
}

void PreviewPage::showExpression(const QString& name) {
    case_->setShown(expressionUsesUnqualifiedLocation(name));
    case_->refresh();
    const ParamMap definitions = ExpressionLibrary::all();
    // All definitions are compared, not just the one shown, because an expression can use others.
    // Even if they are the same, the data behind them may have changed, so a result on display is
    // asked for again.
    if (name == name_ && definitions == definitions_)
        return updateResult();
    name_ = name;
    definitions_ = definitions;
    QString variables;
    if (!name.isEmpty()) {
        setQuestion({{preview, {{"Preview Expression", name}, {"Preview Mode", "Query"}}}},
                    ">forceupdate EXPRESSION PREVIEW");
        variables = engine().getObjectParamValueByPath(preview, "Preview Required Variables");
    }
    setRequiredVariables(qStringToQStringList(variables));
    startAfresh();
}

void PreviewPage::setRequiredVariables(const QStringList& variables) {
    // From x, y to y, z: the row of x is deleted, that of y stays with the user's value, and z
    // gets a new one. Widget and entry have to go together, or rows_ would point to a deleted
    // widget.
    std::erase_if(rows_, [&](const auto& row) {
        const bool isGone = !variables.contains(row.first);
        if (isGone)
            panel_->deleteParamWgt(row.second);
        return isGone;
    });
    for (const QString& variable : variables)
        if (!rows_.contains(variable))
            panel_->addParamWgt(rows_[variable] = createRow(variable));
}

ParamMap PreviewPage::ask(ParamMap values, const QString& query) {
    if (const ParamWgt* faulty = panel_->findProblem()) {
        MessageHandler::displayMessage(faulty->getProblem(), QMessageBox::Warning);
        return {};
    }
    values["Preview Expression"] = name_;
    values["Case Name"] = case_->getValue();
    const ParamMap held = engine().getObjectParamsByPath(preview, EngineInterface::storedUnits);
    // std::ranges::includes() relies on both maps being sorted by name. The question is sent when
    // a value is missing or different, as it can be after the other page has asked.
    if (!std::ranges::includes(held, values))
        setQuestion({{preview, values}});
    ParamMap answer;
    for (const QString& item : qStringToQStringList(engine().sendQuery(query)))
        answer.insert(splitNameValue(item));
    return answer;
}

// --- At a point

ExpressionEvalTab::ExpressionEvalTab()
    : value_(new InternalParamWgt(this, "Value")), evaluate_(new QPushButton(QUserMsg("Evaluate Expression"))) {
    auto* column = new QVBoxLayout(this);
    column->addWidget(createForm(), 1);
    column->addWidget(value_);
    column->addWidget(evaluate_, 0, Qt::AlignLeft);
    panel_->addWidgetToLayout(new QLabel(QUserMsg("Expression Variables:")));
    evaluate_->setEnabled(false);
    connect(evaluate_, &QPushButton::clicked, this, &ExpressionEvalTab::evaluateExpression);
    // A change that the user did not make must leave the value: showExpression() refreshes the
    // case before updateResult(), which would take an emptied value as nothing to evaluate.
    connect(panel_, &ParamWgt::changed, value_, [this](ParamWgt*, bool byUser) {
        if (byUser)
            value_->setValue(""); // it was that of other numbers
    });
}

ParamWgt* ExpressionEvalTab::createRow(const QString& variable) {
    return makeField(panel_, variable, "0.0");
}

void ExpressionEvalTab::startAfresh() {
    value_->setValue("");
    evaluate_->setEnabled(!name_.isEmpty());
}

void ExpressionEvalTab::updateResult() {
    if (!value_->getValue().isEmpty())
        evaluateExpression();
}

void ExpressionEvalTab::evaluateExpression() {
    // Cleared first, so that a failure leaves no old value. updateResult() then stays quiet as
    // well, rather than repeating the message at the next update.
    value_->setValue("");
    QStringList values;
    for (const auto& [variable, row] : rows_)
        values << variable << row->getValue();
    const ParamMap answer = ask({{"Preview Mode", "Evaluate Point"}, {"Preview Variable Values", values.join(", ")}},
                                "expression preview data, point");
    if (!answer.empty())
        value_->setValue(isTrue(answer.value("Is Undefined")) ? "undefined" : answer.value("Value", "<unknown>"));
}

// --- Along a range

ExpressionPreviewStack::ExpressionPreviewStack()
    : pages_(new QStackedWidget), plotButton_(new QPushButton(QUserMsg("Plot Expression"))),
      plot_(new Plot(this, "Expression Preview")) {
    auto* define = new QPushButton(QUserMsg("Define Plot"));
    pages_->addWidget(withButton(createForm(), plotButton_));
    pages_->addWidget(withButton(plot_, define));
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(pages_);

    auto* steps = new IntParamWgt(panel_, "Preview Range Steps");
    steps->setLabel(QUserMsg("# of Points"));
    steps->setRange(2, 1000);
    steps->setValue("100");
    panel_->addParamWgt(steps_ = steps);
    // Rows for variables are added later, by showExpression(), and so come after this label.
    panel_->addWidgetToLayout(new QLabel(QUserMsg("Expression Variables:")));
    plotButton_->setEnabled(false);
    connect(plotButton_, &QPushButton::clicked, this, &ExpressionPreviewStack::viewPlot);
    connect(define, &QPushButton::clicked, this, &ExpressionPreviewStack::startAfresh);
}

ParamWgt* ExpressionPreviewStack::createRow(const QString& variable) {
    auto* group = new PreviewParamGroup(panel_, variable);
    // The others are switched off whether this box was ticked or cleared. So at most one variable
    // runs through a range, and clearing its box disables the button.
    connect(group->varies, &ParamWgt::stateChanged, this, [this, group] {
        for (const auto& [name, row] : rows_)
            if (row != group)
                asGroup(row).varies->setValue("Off");
        checkValidRange();
    });
    return group;
}

void ExpressionPreviewStack::checkValidRange() {
    plotButton_->setEnabled(
        std::ranges::any_of(rows_, [](const auto& row) { return asGroup(row.second).varies->isChecked(); }));
}

void ExpressionPreviewStack::startAfresh() {
    // The rows may just have changed, and the ticked one may be gone, so the button is judged
    // anew.
    pages_->setCurrentIndex(0);
    checkValidRange();
}

void ExpressionPreviewStack::updateResult() {
    if (pages_->currentIndex() == 1)
        viewPlot();
}

void ExpressionPreviewStack::viewPlot() {
    QStringList ranges;
    // With x ticked from 0 to 1 and y fixed at 5, this gives "x, 0, 1, y, 5, 5", leaving units
    // aside.
    for (const auto& [variable, row] : rows_)
        ranges << variable << asGroup(row).range();
    const ParamMap line = ask({{"Preview Mode", "Evaluate"},
                               {"Preview Variable Ranges", ranges.join(", ")},
                               {"Preview Range Steps", steps_->getValue()}},
                              "expression preview data");
    // The empty answer after a faulty field ends here too, and the user is back at the form to
    // correct it. The old lines are cleared further down, once both lists are known to be there.
    if (!line.contains("Line X Data") || !line.contains("Line Y Data"))
        return startAfresh();
    plot_->setXLabel(line.value("X Label"));
    plot_->setYLabel(line.value("Y Label"));
    plot_->clearLines();
    plot_->addLine(line.value("Line Name"), readNumbers(line.at("Line X Data")), readNumbers(line.at("Line Y Data")));
    pages_->setCurrentIndex(1);
}
