#include "Orvo/src/calculators/CalculatorPage.h"

#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/Containers.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

#include <QTextEdit>

namespace {

bool isLook(const QString& path, const QString& parameter) {
    const yol::ParameterFacets* facets = findParameterFacets(QStringUtils::getTypeFromPath(path), parameter);
    return facets && (facets->event == "colour" || facets->event == "symbol" || facets->event == "render");
}

// The cases with their timesteps, the locations, variables and expressions, without their looks.
ParamCollection readSources() {
    ParamCollection sources;
    for (const QString& root : engine().getObjectsByParent("/")) {
        const QString type = QStringUtils::getTypeFromPath(root);
        const yol::TypeDefinition* definition = findTypeDefinition(type);
        const bool isSource = type == "DATA READER" || type == "LIBRARY" ||
                              (definition && (definition->isA("geometry") || definition->isA("variable")));
        if (isSource)
            sources.merge(engine().getParameters(root, EngineInterface::storedUnits, true));
    }
    for (auto& [path, parameters] : sources)
        std::erase_if(parameters, [&path](const auto& parameter) { return isLook(path, parameter.first); });
    return sources;
}

// New objects change no result.
bool areUnchanged(const ParamCollection& before, const ParamCollection& now) {
    return std::ranges::all_of(before, [&now](const auto& object) {
        const auto found = now.find(object.first);
        return found != now.end() && std::ranges::includes(found->second, object.second);
    });
}

} // namespace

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
    if (sources_.empty() || areUnchanged(sources_, readSources()))
        return;
    sources_.clear();
    if (clearsResults_->isChecked())
        clearResults();
    else
        appendResult("<i>" + QUserMsg("The timestep, a case or an object has changed since.").str() + "</i>");
}

void CalculatorPage::calculate() {
    sources_.clear(); // what changes meanwhile is the calculation's own doing
    if (clearsResults_->isChecked())
        clearResults();
    calculateCases();
    sources_ = readSources();
}

void CalculatorPage::appendResult(const QString& html) {
    results_->append("<p>" + html + "</p>");
}

void CalculatorPage::clearResults() {
    sources_.clear();
    results_->clear();
}
