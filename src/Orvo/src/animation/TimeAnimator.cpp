/*
 * Steps through the timesteps of the control case and plays them, over a range and with a choice
 * of frames if the user wants. readTable() fetches the table, and nearly all else depends on it:
 * the slider holds a row index, not a timestep number, and showTimestep() writes that row as step,
 * time or crank angle. Moves by the user end in load(), which asks the engine for the timestep.
 * Playing moves the slider alone.
 */
#include "Orvo/src/animation/TimeAnimator.h"

#include "Orvo/src/animation/TimestepSelector.h"
#include "Orvo/src/animation/TimestepSyncWgt.h"
#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/widgets/CaseParamWgt.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiWidgets/TextWidgets.h"

#include <QSlider>
#include <QToolButton>

namespace {

const QString controlCase = "TimeAnim Control Case", controlVariable = "TimeAnim Control Variable";

// One of the steps of a table: typed, or chosen in a dialog.
class TimestepParamWgt : public StringParamWgt {
  public:
    // Keeps a reference, so the check sees each newly read table; the table must outlive this
    // widget.
    TimestepParamWgt(QWidget* parent, const QString& name, const TimestepTable& table)
        : StringParamWgt(parent, name, {.pattern = "-?\\d*"}), table_(table) {
        connect(addButton("...", "Select a timestep"), &QToolButton::clicked, this, [this] {
            if (const auto step = chooseTimestep(this, table_.caseName, getValue().toInt()))
                edit(QString::number(*step));
        });
    }

  protected:
    QString findProblemInValue() const override {
        const int step = getValue().toInt();
        // An empty field and the final state are valid without a row in the table.
        if (getValue().isEmpty() || step == TimestepTable::finalState || table_.indexOf(step) >= 0)
            return {};
        return QUserMsg("%1: the case has no timestep %2.").arg(getLabel()).arg(getValue());
    }

  private:
    const TimestepTable& table_;
};

} // namespace

TimeAnimator::TimeAnimator(QWidget* parent)
    : Animator(parent, {"Time Animator", ">animate timestepAnimate\n", EngineInterface::stopTimestepAnimation, "",
                        "TimeAnim Looping Cycles", "TimeAnim Save MPEG", "TimeAnim MPEG Filename"}) {
    addNavigation();
    const Rows cases =
        rows().group("Multiple Case Control").shownIf({[](const Values&) { return hasMultipleCases(); }});
    // Another control case has other timesteps, so the table is read again at once.
    cases.add<CaseParamWgt>(controlCase, "Control Case", CaseOptions{.transientOnly = true})
        .onEdit([this](const Values&) { readTable(); });
    cases.container().addWidgetToLayout(sync_ = new TimestepSyncWgt(this));
    // A new measure changes neither the row nor the engine's timestep, just how the current row is
    // written.
    rows()
        .row(controlVariable, "Control By")
        .choices([this](const Values&) {
            return offered({"Timestep", "Time", "Crank Angle"});
        })
        .onEdit([this](const Values&) { showTimestep(slider_->value()); });
    addRange();
    addFrameSelection();
    addMoreOptions();
}

void TimeAnimator::addNavigation() {
    QBoxLayout* line = addLine();
    navigation_ = line->parentWidget();
    addTool(line, "toBegin", "To First Timestep", [this] { load(0); });
    // At the first row this asks for -1, which load() ignores, so the tools need no limits of
    // their own.
    addTool(line, "prevFrame", "Previous Timestep", [this] { load(slider_->value() - 1); });
    slider_ = addSlider(line, [this](int index) { load(index); });
    addTool(line, "nextFrame", "Next Timestep", [this] { load(slider_->value() + 1); });
    addTool(line, "toEnd", "To Last Timestep", [this] { load(slider_->maximum()); });
    connect(slider_, &QSlider::valueChanged, this, &TimeAnimator::showTimestep);

    line = addPlayLine();
    line->addStretch(1);
    line->addWidget(label_ = new QLabel(translated("Current Timestep:")));
    line->addWidget(current_ = new QLineEdit);
    label_->setBuddy(current_);
    current_->setMaximumWidth(14 * fontMetrics().averageCharWidth());
    connect(current_, &QLineEdit::editingFinished, this, &TimeAnimator::takeTypedValue);
    addTool(line, "timestep", "Select the current timestep", [this] {
        if (const auto step = chooseTimestep(this, table_.caseName, table_.current))
            load(table_.indexOf(*step));
    });
}

void TimeAnimator::addRange() {
    const Rows range = rows().checkGroup("TimeAnim Specify Range", "Specify Range for Animation");
    range.onEdit([this](const Values&) { fillRange(); });
    // Makes a start and an end field for each measure; the control variable decides which pair is
    // seen. The names built here must agree with those in fillRange().
    for (const QString end : {"Start", "End"}) {
        const QString name = "TimeAnim " + end;
        range.add<TimestepParamWgt>(name + " Timestep", end + " Timestep", table_)
            .shownIf(is(controlVariable, "Timestep") && isOn("TimeAnim Specify Range"));
        range.row(name + " Time", end + " Time").shownIf(is(controlVariable, "Time"));
        range.row(name + " Crank Angle", end + " Angle").shownIf(is(controlVariable, "Crank Angle"));
    }
}

// From the first to the last timestep.
static std::map<QString, std::array<QString, 2>> getWholeRun(const TimestepTable& table) {
    // Without timesteps there are no measures, and fillRange() then leaves the fields alone.
    if (table.rows.empty())
        return {};
    const int end = int(table.rows.size()) - 1;
    const auto write = [&](double Timestep::*measure, int row, const QString& units) {
        return withUnits(table.write(measure, row), units);
    };
    // The keys are the words that complete the parameter names: "Time" leads to "TimeAnim Start
    // Time".
    std::map<QString, std::array<QString, 2>> run = {
        {"Timestep", {QString::number(table.rows.front().step), QString::number(table.rows.back().step)}},
        {"Time", {write(&Timestep::time, 0, table.timeUnits), write(&Timestep::time, end, table.timeUnits)}}};
    if (table.hasCrankAngles)
        run["Crank Angle"] = {write(&Timestep::crankAngle, 0, table.angleUnits),
                              write(&Timestep::crankAngle, end, table.angleUnits)};
    return run;
}

// A range that was never set is the whole run, and one that was the whole of the run before is so of this one.
void TimeAnimator::fillRange() {
    // Stores the new whole run and keeps the old one, since the fields can only be judged against
    // the run they were filled from.
    const auto before = std::exchange(wholeRun_, getWholeRun(table_));
    for (const auto& [measure, ends] : wholeRun_) {
        const QString start = "TimeAnim Start " + measure, end = "TimeAnim End " + measure;
        const std::array range = {getValue(start), getValue(end)};
        const auto known = before.find(measure);
        // Equal ends, two empty ones included, count as never set. If the run was 0 to 100 and is
        // now 0 to 200, a range of 0 to 100 grows with it, while 20 to 60 stays. A range with
        // different ends also stays when the measure was not known before.
        if (range[0] != range[1] && (known == before.end() || known->second != range))
            continue;
        setRegisteredValue(start, ends[0]);
        setRegisteredValue(end, ends[1]);
    }
}

void TimeAnimator::addFrameSelection() {
    const QString selection = "TimeAnim Frame Interval";
    const Rows frames = rows().rollingGroup("Advanced Frame Selection Controls");
    frames.as<ParamWgtGroup>().rollUp();
    frames.row(selection, "Selection").choices([this](const Values&) {
        return offered({{"All Timesteps", "All Timesteps In Range"},
                        {"Specified Number Of Frames", "Specified Number of Frames"},
                        "Specified Time Interval",
                        "Specified Crank Angle Interval",
                        "Specified Timestep Interval"});
    });
    const Rows counted = frames.section().shownIf(is(selection, "Specified Number Of Frames"));
    counted.row("TimeAnim Number Of Frames", "# of Frames").range(1, 1000000);
    counted.row("TimeAnim Frame Spacing", "Spacing").choices([this](const Values&) {
        return offered({"Equal In Time", "Equal In Crank Angle", "Equal In Timestep"});
    });
    // The condition is put together from the measure, so the words must match the values of the
    // selection above.
    for (const QString measure : {"Time", "Crank Angle", "Timestep"})
        frames.row("TimeAnim " + measure + " Interval", "Interval")
            .shownIf(is(selection, "Specified " + measure + " Interval"));
}

Choices TimeAnimator::offered(Choices choices) const {
    const bool hasTime = table_.variesIn(&Timestep::time);
    const bool hasAngle = table_.hasCrankAngles && table_.variesIn(&Timestep::crankAngle);
    std::erase_if(choices, [&](const Choice& choice) {
        // Compares whole words of the value, not of the label: without varying times "Equal In
        // Time" goes, but "Specified Timestep Interval" stays, because "Timestep" is another word.
        const QStringList words = choice.value.split(' ');
        return (words.contains("Time") && !hasTime) || (words.contains("Angle") && !hasAngle);
    });
    return choices;
}

void TimeAnimator::doUpdateZAQ() {
    Animator::doUpdateZAQ();
    // The case list and the sync options are brought up to date first, as readTable() starts from
    // the control case.
    static_cast<CaseParamWgt*>(getForm().find(controlCase))->updateListFromZAQ();
    sync_->updateFromEngine();
    readTable();
}

void TimeAnimator::readTable() {
    table_ = TimestepTable::read(getValue(controlCase));
    // An empty table gives 0 like a table of one row; in both cases there is nothing to step
    // through or play, and the controls are disabled below.
    const int last = std::max(int(table_.rows.size()) - 1, 0);
    slider_->setRange(0, last);
    // If the engine's current timestep is not in the table, the slider goes to the last row.
    slider_->setValue(table_.currentIndex() < 0 ? last : table_.currentIndex());
    // Called directly because the slider gives no signal when the index is the same, though the
    // row behind it may be new.
    showTimestep(slider_->value());
    navigation_->setEnabled(last > 0);
    current_->parentWidget()->setEnabled(last > 0);
    setPlayable(last > 0);
    if (last > 0 && getValues().isOn("TimeAnim Specify Range"))
        fillRange();
    // The choices on offer and the step checks read table_, which is not a value of the form, so
    // the form must be told to look again.
    getForm().update();
}

double Timestep::*TimeAnimator::getMeasure() const {
    const QString variable = getValue(controlVariable);
    // A null member pointer stands for the timestep number, and callers test for it before they
    // use the pointer.
    return variable == "Time" ? &Timestep::time : variable == "Crank Angle" ? &Timestep::crankAngle : nullptr;
}

void TimeAnimator::showTimestep(int index) {
    // With an empty table the slider is at 0, which is no row.
    if (index >= std::ssize(table_.rows))
        return current_->clear();
    const auto measure = getMeasure();
    label_->setText(!measure                     ? translated("Current Timestep:")
                    : measure == &Timestep::time ? translated("Current Time [ %1 ]:").arg(table_.timeUnits)
                                                 : translated("Current Crank Angle [ %1 ]:").arg(table_.angleUnits));
    current_->setText(measure ? table_.write(measure, index) : QString::number(table_.rows[index].step));
}

void TimeAnimator::takeTypedValue() {
    // editingFinished also comes when the field merely loses the focus; without typed text nothing
    // may be loaded.
    if (current_->isModified() && !table_.rows.empty()) {
        bool isNumber = false;
        const double value = current_->text().toDouble(&isNumber);
        // A time or an angle takes the nearest row, but a timestep must match exactly. Text that
        // is no number gives -1.
        const int index = !isNumber      ? -1
                          : getMeasure() ? table_.indexNearest(getMeasure(), value)
                                         : table_.indexOf(current_->text().toInt());
        if (index < 0)
            yol::gui::showHint(*current_, QUserMsg("'%1' is none of the timesteps, which lie between %2 and %3.")
                                              .arg(current_->text())
                                              .arg(table_.rows.front().step)
                                              .arg(table_.rows.back().step));
        // After the hint the index is still negative, and load() returns without doing anything.
        load(index);
    }
    // Puts the text of the slider's row back, so a rejected or rounded entry does not stay in the
    // field.
    showTimestep(slider_->value());
}

void TimeAnimator::load(int index) {
    // Nothing may be loaded during play, and callers rely on this check for indexes outside the
    // table.
    if (isPlaying() || index < 0 || index >= std::ssize(table_.rows))
        return;
    slider_->setValue(index);
    // The exchange records the new step and compares it with the old one in a single move, so
    // choosing the current timestep again sends no command.
    if (const int step = table_.rows[index].step; std::exchange(table_.current, step) != step)
        sendZAQ(makeTimestepZAQ(table_.caseName, step, sync_->getOptions()));
}

bool TimeAnimator::prepareToPlay() {
    // The sync changes must be in the engine before the first timestep plays.
    sendZAQ(sync_->getChangesZAQ());
    return true;
}

void TimeAnimator::showPlayedTimestep(int step) {
    // The slider's valueChanged leads to showTimestep() and not to load(), so following the engine
    // sends nothing back. table_.current is left as it was, and steps without a row are passed
    // over.
    if (isPlaying() && table_.indexOf(step) >= 0)
        slider_->setValue(table_.indexOf(step));
}
