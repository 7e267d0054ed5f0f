/*
 * Edits the three reader parameters that decide how the cases follow each other's timesteps. The
 * form has the user's choice and held_ the values last read from the engine; getChangesZAQ
 * compares the two. Nothing is sent from here, as the strings and options are handed to the
 * caller.
 */
#include "Orvo/src/animation/TimestepSyncWgt.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/Queries.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/FormBuilder.h"

namespace {

// These are both the parameter names in the engine and the names of the form's rows, so getOptions
// and held_ can be compared directly.
const QString mode = "Timestep Sync Mode", stepMatch = "Timestep Match Criterion",
              valueMatch = "Timevalue Match Criterion";

Choices listModes(const Values&) {
    Choices modes = {"Off", "By Time Step", "By Time Value", "By Index"};
    const QStringVector cases = loadedCaseNames();
    // One case of another kind is enough to withhold this mode.
    if (areAllCasesICE({cases.begin(), cases.end()}))
        modes.emplace_back("By Crank Angle");
    return modes;
}

} // namespace

TimestepSyncWgt::TimestepSyncWgt(QWidget* parent) : QWidget(parent), rows_(new ParamWgtContainer(this)) {
    (new QVBoxLayout(this))->setContentsMargins({});
    layout()->addWidget(rows_);
    form_.addPanel(rows_);
    const Rows rows(form_, *rows_, "DATA READER");
    rows.row(mode, "Sync Cases").choices(listModes);
    rows.add<ComboParamWgt>(stepMatch, "Match")
        .choices(Choices{Choice("Same Step"), Choice("Nearest Available")})
        .shownIf(is(mode, "By Time Step"));
    rows.add<ComboParamWgt>(valueMatch, "Match")
        .choices({"Same Value", "Nearest Available", "Within 1 %", "Within 5 %", "Within 10 %"})
        .shownIf(isOneOf(mode, {"By Time Value", "By Crank Angle"}));
}

void TimestepSyncWgt::updateFromEngine() {
    ParamMap options;
    for (const QString& name : {mode, stepMatch, valueMatch})
        options[name] = engine().getObjectParamValueByPath(paths::dataReader, name);
    setVisible(hasMultipleCases());
    // Only a change in the engine resets the form: while it keeps reporting "Off", a choice of "By
    // Index" not yet applied survives. held_ is replaced first because reset copies from it.
    if (std::exchange(held_, options) != options)
        reset();
    else
        form_.update();
}

void TimestepSyncWgt::reset() {
    form_.setState({{"", held_}});
}

ParamMap TimestepSyncWgt::getOptions() const {
    ParamMap options;
    rows_->getState(options);
    return options;
}

QString TimestepSyncWgt::getChangesZAQ() const {
    return getOptions() == held_ ? QString() : EngineInterface::makeZAQ({{paths::dataReader, getOptions()}});
}

bool TimestepSyncWgt::isSyncOn() const {
    // Judged by the choice in the form, even before it is applied.
    return getOptions().value(mode) != "Off" && hasMultipleCases();
}
