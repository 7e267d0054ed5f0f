/*
 * Builds the common layout of a calculator page and ties its results to the state they were
 * computed from. The button runs calculate(), which lets the derived class append results and then
 * records their sources; a later doUpdateZAQ() compares against that record and clears or marks
 * the results.
 */
#include "Orvo/src/calculators/CalculatorPage.h"

#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/Containers.h"

#include <QTextEdit>

// addOption() adds to options_, so options_ has to be declared before clearsResults_ in the class:
// members are initialised in order of declaration.
CalculatorPage::CalculatorPage(QWidget* parent, const char* title)
    : ZAQObjectWidget(parent, title), arguments_(new ParamPanel), buttons_(new QHBoxLayout), results_(new QTextEdit),
      options_(new QVBoxLayout), clearsResults_(addOption("Clear previous results on calculate", true)) {
    arguments_->layout()->setContentsMargins({});
    results_->setAccessibleName(QUserMsg("Results"));
    results_->setTabChangesFocus(true);
    auto* start = new QPushButton(QUserMsg("Calculate"));
    connect(start, &QPushButton::clicked, this, &CalculatorPage::calculate);
    buttons_->addWidget(start);
    buttons_->addStretch();

    auto* column = new QVBoxLayout(this);
    column->addWidget(new QLabel("<b>" + QUserMsg(title).str() + "</b>"));
    column->addWidget(arguments_);
    column->addWidget(new QLabel(QUserMsg("Results")));
    column->addWidget(results_, 1);
    column->addLayout(options_);
    column->addLayout(buttons_);
}

QCheckBox* CalculatorPage::addOption(const char* text, bool isChecked) {
    auto* box = new QCheckBox(QUserMsg(text));
    box->setChecked(isChecked);
    options_->addWidget(box);
    return box;
}

void CalculatorPage::doUpdateZAQ() {
    arguments_->refresh();
    dropOldResults();
}

// Whoever collects results keeps them, with a line below those that are out of date.
void CalculatorPage::dropOldResults() {
    if (!sources_.haveChanged())
        return;
    // Forgetting here reports a change once, instead of adding the same note at each later update.
    sources_.forget();
    if (clearsResults_->isChecked())
        clearResults();
    else
        appendResult("<i>" + QUserMsg("The timestep, a case or an object has changed since.").str() + "</i>");
}

void CalculatorPage::calculate() {
    sources_.forget(); // what changes meanwhile is the calculation's own doing
    if (clearsResults_->isChecked())
        clearResults();
    calculateCases();
    sources_.take();
}

void CalculatorPage::appendResult(const QString& html) {
    results_->append("<p>" + html + "</p>");
}

void CalculatorPage::clearResults() {
    // An empty box has nothing to go out of date, so no note must follow.
    sources_.forget();
    results_->clear();
}
