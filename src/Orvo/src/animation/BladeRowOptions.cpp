/*
 * Turns the sampling options of a case into a list of phases, and that list into a timestep table
 * that can be shown before the engine has it. read() comes first: it stores the path and the
 * period data which the other methods combine with the present form values. phases() gives nothing
 * when describeProblem() finds fault with the range, and preview() then hands back the table it
 * was given. takeZAQ() writes the options out and ends the edited state.
 */
#include "Orvo/src/animation/BladeRowOptions.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Queries.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/NumberWidgets.h"

namespace {

const QString type = "TBR OPTIONS", sampling = "Timestep Sampling";
// smallestStep is a tolerance in phase, so that rounding neither rejects a range nor costs a
// timestep.
constexpr double smallestStep = 0.0001, maxTimesteps = 1e6;

} // namespace

BladeRowOptions::BladeRowOptions(QWidget* parent) : ParamWgtContainer(parent) {
    form_.addPanel(this);
    const Rows rows(form_, *this, type);
    rows.row(sampling);
    const Rows uniform = rows.section().usedIf(is(sampling, "Uniform"));
    uniform.row("Number of Timesteps", "# of Timesteps per Phase").range(2, 100000);
    const Rows range = uniform.checkGroup("Specify Phase Range");
    // The sliders reach at least phase 10: a lastPhase_ of 3 gives 0 to 10, one of 25 gives 0 to
    // 25.
    const RangeSource allPhases = [this](const Values&, int) { return Range{0, double(std::max(lastPhase_, 10))}; };
    range.row("Minimum Phase", "Min. Phase").slider(allPhases);
    range.row("Maximum Phase", "Max. Phase").slider(allPhases);
    rows.add<ValueListParamWgt>("Phase Positions").usedIf(is(sampling, "Value List"));
    const Row problem = rows.note({});
    problem.rule([this, problem](const Values&) {
        problem->setValue(describeProblem().toHtmlEscaped());
        problem->setShown(!problem->getValue().isEmpty());
    });
    connect(&form_, &Form::edited, this, [this] {
        isEdited_ = true;
        Q_EMIT edited();
    });
}

void BladeRowOptions::read(const QString& caseName) {
    const QStringList times = getTBRTransientInfo(caseName).split(',');
    // Entries are taken by position, and a missing one reads as 0.
    timeOffset_ = times.value(0).toDouble();
    firstStep_ = times.value(2).toInt();
    period_ = getTBRTimePeriod(caseName).toDouble();
    stepsPerPeriod_ = getTBRNumberOfTimestepsFromFile(caseName).toInt();
    // At least 1, or the default range from 0 to lastPhase_ would be empty and count as a problem.
    lastPhase_ = std::max(getTBRMaximumPeriodPhase(caseName).toInt(), 1);
    path_ = casePath(caseName) + '/' + type;
    isEdited_ = false;
    form_.setState({{"", engine().getObjectParamsByPath(path_)}});
}

std::pair<double, double> BladeRowOptions::phaseRange() const {
    if (values_[sampling] != "Uniform" || !values_.isOn("Specify Phase Range"))
        return {0, lastPhase_};
    return {values_["Minimum Phase"].toDouble(), values_["Maximum Phase"].toDouble()};
}

QString BladeRowOptions::describeProblem() const {
    const auto [from, to] = phaseRange();
    // A minimum of -0.00005 still passes here; phases() then starts at 0.
    if (from < -smallestStep)
        return QUserMsg("The Minimum Phase '%1' cannot be less than 0.0.").arg(from);
    if (std::max(from, 0.0) > to - smallestStep)
        return QUserMsg("The Maximum Phase '%1' must be greater than the Minimum Phase '%2'.").arg(to).arg(from);
    return {};
}

std::vector<double> BladeRowOptions::phases() const {
    std::vector<double> phases;
    if (values_[sampling] == "Value List") {
        for (const QString& phase : values_["Phase Positions"].split(',', Qt::SkipEmptyParts))
            phases.push_back(phase.toDouble());
        return phases;
    }
    const int perPeriod = values_[sampling] == "Uniform" ? values_["Number of Timesteps"].toInt() : stepsPerPeriod_;
    if (perPeriod <= 0 || !describeProblem().isEmpty())
        return phases;
    const double from = std::max(phaseRange().first, 0.0), to = phaseRange().second;
    // The end of the range is left out: 0 to 1 with 20 per period gives int(20.002) = 20 phases,
    // the last at 0.95. The tolerance keeps a product just below a whole number from losing a
    // step. The clamp comes before the conversion, so a huge range cannot overflow the int.
    const int count = int(std::clamp((to - from + smallestStep) * perPeriod, 1.0, maxTimesteps));
    for (int i = 0; i < count; ++i)
        phases.push_back(from + double(i) / perPeriod);
    return phases;
}

TimestepTable BladeRowOptions::preview(TimestepTable table) const {
    const std::vector<double> wanted = phases();
    if (wanted.empty() || period_ <= 0)
        return table;
    const int shown = table.currentIndex();
    // Taken before the rows are cleared, since the new rows have other step numbers and only the
    // phase can be compared.
    const std::optional<double> shownPhase = shown < 0 ? std::nullopt : table.rows[shown].phase;
    table.rows.clear();
    // Phase 0.5 of a period of 0.02 with an offset of 0.1 is file time 0.11, which the table
    // converts to its own units.
    for (const double phase : wanted)
        table.rows.push_back({.step = firstStep_ + int(table.rows.size()),
                              .time = table.fromFileTime(phase * period_ + timeOffset_),
                              .phase = phase});
    const auto distance = [&](const Timestep& row) { return std::abs(*row.phase - *shownPhase); };
    // The current row becomes the one nearest in phase to the row shown before; without such a
    // phase, distance must not run.
    table.current = shownPhase ? std::ranges::min(table.rows, {}, distance).step : TimestepTable::none;
    return table;
}

QString BladeRowOptions::takeZAQ() {
    ParamMap options;
    getState(options);
    isEdited_ = false;
    return EngineInterface::makeZAQ({{path_, options}});
}
