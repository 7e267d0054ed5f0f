#include "Orvo/src/calculators/CalculatorPage.h"

#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/Containers.h"

#include <QTextEdit>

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
}

void CalculatorPage::calculate() {
    if (clearsResults_->isChecked())
        clearResults();
    calculateCases();
}

void CalculatorPage::appendResult(const QString& html) {
    results_->append("<p>" + html + "</p>");
}

void CalculatorPage::clearResults() {
    results_->clear();
}
