// Histories: a variable at a point, or an expression, at each timestep.

#include "Corvane/src/charts/ChartLocations.h"
#include "Corvane/src/charts/ChartUpdater.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/NamedCases.h"
#include "Corvane/src/charts/SeriesCalculations.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/RunsAtRest.h"
#include "Corvane/src/loading/TimestepMatch.h"
#include "Corvane/src/loading/TimeTravel.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/FloatUtilities.h"
#include "yol/Utilities/OperationTimer.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

namespace {

// When this is set, ChartTravel gives TimeTravel no names instead of the path of the chart.
const BoolFromEnvironment updatesEverything("LUMORA_DEACTIVATE_CHART_SPEEDUP");
// A plain flag and no count, so it relies on one ChartTravel living at a time.
bool isStepping = false;

// While it lives, cases may be taken to other timesteps, and nothing but what a chart asks for follows them.
class ChartTravel {
  public:
    explicit ChartTravel(const ChartZAQObject& chart)
        : companions_(findCompanions(chart)), travel_(updatesEverything ? Names() : Names{chart.getPath()}) {
        isStepping = true;
        // Noted before any case is moved, since returnToStart leads the cases back to these
        // timesteps.
        for (const ZAQObject* object : CaseObjects::getCases())
            start_[object->getName()] = getShown(object->getName());
    }
    // Runs also when an exception ends the walk, so the cases go back then too. A failure becomes
    // a warning, as a destructor shouldn't throw. The flag is cleared last: the way back still
    // counts as stepping.
    ~ChartTravel() {
        if (!travel_.goBack())
            reportChartWarning(UserMsg("The original state wasn't restored after the generation of the chart.\nThe "
                                       "application is likely to be unstable or inconsistent state."));
        isStepping = false;
    }

    // With the cases that expressions name, when these keep step, and always with both of a difference.
    bool goTo(const std::string& caseName, int timestep) {
        // The case of the line goes first. If it can't, its companions stay where they are.
        if (!travel_.goTo(caseName, timestep))
            return false;
        // Without companions, or when no match can be made from this timestep, it is enough that
        // the case itself has arrived.
        TimestepMatch match;
        if (companions_.empty() || !match.setMaster(caseName, timestep))
            return true;
        // Stops at the first companion that can't follow. The result is then false and the caller
        // makes a gap, although some cases have moved already; the next call takes them on from
        // there.
        return std::ranges::all_of(companions_, [&](const std::string& name) {
            if (name == caseName)
                return true;
            // Such a companion is held at its last timestep, the last key of the map, and no match
            // by time is sought for it.
            if (lastsBeside(caseName, name))
                return follow(name, DataReader::getDI("", name)->getTransientInfoMap().rbegin()->first);
            const int timestep = match.find(name);
            // A set, so a companion that misses many times is still reported once.
            if (match.isBesideTime(name, timestep))
                besideTime_.insert(name);
            return follow(name, timestep);
        });
    }
    void reportOtherTimes() const {
        for (const std::string& name : besideTime_)
            reportChartWarning(
                UserMsg("'%1' has no timesteps at some times of the case that it is compared with. The "
                        "chart takes the nearest ones there. In a chart of the variable itself, the line "
                        "of the difference has the values between them.")
                    .arg(name));
    }
    // Whether a case arrives isn't checked here: the destructor goes back as well, and warns when
    // that fails.
    void returnToStart() {
        for (const auto& [name, timestep] : start_)
            follow(name, timestep);
    }

  private:
    static int getShown(const std::string& caseName) {
        return CaseObjects::findCase(caseName)->getIntValue("Current Timestep");
    }
    // Asks nothing of TimeTravel when the case shows this timestep already, as when a companion
    // matches several steps of the other case with the same one of its own.
    bool follow(const std::string& caseName, int timestep) {
        return getShown(caseName) == timestep || travel_.goTo(caseName, timestep);
    }

    std::set<std::string> companions_, besideTime_;
    TimeTravel travel_;
    std::map<std::string, int> start_;
};

// Without wanted units the value stays in those that it came in.
double inUnits(Quantity quantity, const std::string& units) {
    if (!quantity.isValid())
        return UNDEFINED;
    return (units.empty() ? quantity : quantity.convertTo(units)).getVal();
}

// Throws for an expression that has no meaning, before any timestep is loaded for it.
ChartValues describeExpression(const std::string& text, const ChartSeriesZAQObject& series) {
    if (text.empty())
        throw data::invalid(UserMsg("Value for parameter RHS '%1' is empty.").arg(text));
    // The dimensions themselves aren't used: the call is here for the error that it throws.
    ExpressionEvaluator::getDimensions(text, series.getName());
    return {text, getPreferredUnits(text)};
}

// One line while its points are being gathered.
class History {
  public:
    History(const ChartSeriesZAQObject& series, const ChartLineZAQObject& line) : series_(series), line_(line) {
        // Has to stand before the expressions are described, so that their names are looked up in
        // the case of this line. An error from here on leaves the constructor, and the line gets
        // no History.
        const ExpressionScope ofCase(DataReader::getCasePath(line.getCase()) + "/");
        const std::string variable = series.getSetting("Time Chart Variable");
        data_.x = describeExpression(series.getSetting("Time Chart X Expression"), series);
        data_.y = series.plotsExpression() ? describeExpression(series.getSource(), series)
                                           : ChartValues{variable, getPreferredUnits(variable)};
        const ChartZAQObject& chart = series.getChart();
        // The ends may come in either order: an axis from 10 to 0 gives the range 0 to 10. An FFT
        // chart keeps the widest range, so that no timestep is left out of the transform.
        if (const auto range = chart.findRange("X", data_.x.units); range && !chart.isFFTChart())
            range_ = std::minmax(range->first, range->second);
    }

    // A line without a case takes part in the walk through each case, and its points gather in the
    // same data.
    bool isOf(const std::string& caseName) const { return line_.getCase().empty() || line_.getCase() == caseName; }

    // The line reaches the edges of the chart: one timestep more on each side.
    void startCase(const std::string& caseName, const CaseObjects::Timesteps& steps) {
        // Set anew for each case, since the times of the case before say nothing about this one.
        drawn_ = {-FLT_MAX, FLT_MAX};
        ChartNumbers known;
        for (const auto& [timestep, step] : steps)
            if (const std::optional<double> x = findKnownX(caseName, step))
                known.push_back(*x);
        // The sizes are compared before the iterators are read, because these point nowhere when
        // no X is known. One step alone is no reason to warn.
        if (const auto [first, last] = std::ranges::minmax_element(known);
            steps.size() > 1 && known.size() == steps.size() && *first == *last)
            reportChartWarning(UserMsg("All timesteps of '%1' have the same time, as where its file has none. To plot "
                                       "them by their numbers, choose 'Accumulated Time Step' for the X axis.")
                                   .arg(caseName));
        const auto wanted = withRounding(range_, known);
        // Moves each edge to the nearest known X outside the range. With a range of 2 to 5 and
        // times 0, 1, 3, 6 and 7, the lower edge goes to 0 and then 1, the upper one to 6 and
        // stays there. So 1, 3 and 6 are loaded, and the line crosses both edges of the chart.
        for (const double x : known)
            if (!isInRange(x, wanted))
                x < wanted.first ? drawn_.first = std::max(drawn_.first, x)
                                 : drawn_.second = std::min(drawn_.second, x);
    }

    bool needs(const std::string& caseName, const trovdi::DITransientInfo& step) const {
        // An X that isn't known beforehand can't rule the timestep out: it has to be loaded to
        // find out.
        const std::optional<double> x = findKnownX(caseName, step);
        return !x || isInRange(*x, drawn_);
    }

    // The first reason stands for all timesteps that have none.
    void tryPoint(const std::string& caseName, const trovdi::DITransientInfo& step) {
        // An Error costs the line this one point and not the others. addPoint changes the data in
        // its last step, after all that may throw, so the gap doesn't follow a half-added point.
        // Anything that isn't an Error passes on and ends the walk.
        try {
            addPoint(caseName, step);
        } catch (const Error& error) {
            if (!failure_)
                failure_.emplace(error);
            addGap();
        }
    }
    void addGap() {
        data_.addBreak();
        hasGaps_ = true;
    }

    // Hands over what has been gathered.
    void finish(XYDataStorage& chart, LineFailures& failures) {
        // A line that failed and has no point at all counts as a failure and gets no entry in the
        // chart. With at least one point it is drawn, and the failure becomes a warning.
        if (failure_ && !data_.hasPoints()) {
            failures.add(line_, *failure_);
            return;
        }
        // Has to come before the data is moved away, since the warnings take the name of the
        // variable from it. For the same reason finish is the last call to a History.
        reportGaps();
        chart[series_.getName()][line_.getName()] = std::move(data_);
    }

  private:
    // With the locations and variables that chart and series name. One that fails is told of, once: whether it leaves
    // this line without a value shows where that is read.
    void follow() {
        const Scheduler::Catching catching;
        series_.getChart().findScheduler("top")->update(false);
        series_.findScheduler("top")->update(false);
    }

    // At the timestep that is loaded.
    void addPoint(const std::string& caseName, const trovdi::DITransientInfo& step) {
        // Has to come before any value is read: places that depend on the timestep would otherwise
        // still be those of the one before.
        follow();
        // The case that is being walked through, which for a line without a case differs from the
        // scope in the constructor.
        const ExpressionScope ofCase(DataReader::getCasePath(caseName) + "/");
        const std::optional<double> known = findKnownX(caseName, step);
        const double x = known ? *known : evaluate(data_.x);
        // A break without the mark for gaps: a timestep that has no X of its own brings no warning
        // about missing values.
        if (!FloatUtilities::isValidFloat(x))
            return data_.addBreak();
        const double y = series_.plotsExpression() ? evaluate(data_.y) : getValueAtPoint(caseName);
        // The absolute value of an expression is taken here, and that of a variable in getValues.
        // The kind of matter is looked up in comparison mode alone, which spares the work
        // elsewhere.
        if (FloatUtilities::isValidFloat(y))
            data_.add(x, series_.plotsExpression() && series_.isOn("Time Variable Absolute Value") ? std::abs(y) : y,
                      isComparisonModeActive() ? findMatter(caseName) : Matter::Unknown); // for their difference
        else
            addGap();
    }

    void reportGaps() const {
        if (hasMorePoints_)
            reportChartWarning(UserMsg("'%1' shows only the first point of '%2'. Make a series for each point, or plot "
                                       "an expression such as 'ave(%3)@%2'.")
                                   .arg(series_.getName())
                                   .arg(series_.getSource())
                                   .arg(data_.y.name));
        if (failure_)
            reportChartWarning(failure_->getText());
        // Without a name for Y the general messages would have nothing to name. For a variable,
        // missing locations are the better explanation, so the general message follows only when
        // none were reported.
        if (hasGaps_ && data_.y.name.empty())
            reportChartWarning(explainEmptySeries(series_));
        else if (hasGaps_ && (series_.plotsExpression() || !reportMissingLocations(series_)))
            reportChartWarning(
                series_.plotsExpression()
                    ? SystemMsg("The expression '%1' has no value for at least one timestep.").arg(data_.y.name)
                    : SystemMsg("No value for the variable '%1' could be obtained on locator '%2' for at "
                                "least one timestep.")
                          .arg(data_.y.name)
                          .arg(series_.getSource()));
    }

    // What is known without loading the timestep.
    std::optional<double> findKnownX(const std::string& caseName, const trovdi::DITransientInfo& step) const {
        // The whole expression has to be one of these words. "Time * 2" isn't, so each of its
        // timesteps is loaded and X is evaluated there.
        const std::string& word = data_.x.name;
        if (word == "Time" || word == "t")
            return inUnits(Quantity(step.time, getTimeUnits(caseName)), data_.x.units);
        // A negative accumulated number counts as none: with -1 and timestep 40, X is 40.
        if (word == "Accumulated Time Step" || word == "atstep" || word == "Current Time Step" || word == "ctstep")
            return step.accumulatedTimestep >= 0 ? step.accumulatedTimestep : step.timestep;
        if (word == "Sequence Step" || word == "sstep")
            return step.timestep;
        // Without a defined phase the result is empty, and X is evaluated after loading.
        if (word == "Phase" && isDefined(step.phase))
            return step.phase;
        return {};
    }

    // The units were fixed in the constructor, so the points of all timesteps and cases share
    // them.
    double evaluate(const ChartValues& axis) const {
        return inUnits(ExpressionEvaluator::evalSingleValue(axis.name, series_.getName()), axis.units);
    }

    // Reads the first value of the first location and leaves the rest. Several values, or several
    // places in the source, are noted for a warning at the end, and one timestep is enough for
    // that. Whenever getValues gives a result, it has to hold at least one value.
    double getValueAtPoint(const std::string& caseName) {
        const std::vector<LocationPart> parts =
            getLocationParts(series_.getSource(), caseName, series_.getKindOfLocation());
        if (parts.empty())
            return UNDEFINED;
        const auto values = parts.front().getValues(data_.y.name, series_.getSetting("Time Variable Boundary Values"),
                                                    series_.isOn("Time Variable Absolute Value"));
        hasMorePoints_ |= values && (values->values.size() > 1 || splitListValue(series_.getSource()).size() > 1);
        return values ? values->values.front() : UNDEFINED;
    }

    // Of the point that the line tells of. An expression may name several.
    Matter findMatter(const std::string& caseName) const {
        // A variable has its own source as the point. For an expression, the places in it are
        // searched for points, and those that name their case are left out. Without any point the
        // result stays Unknown.
        const std::string kind = series_.getKindOfLocation();
        Names points;
        if (!series_.plotsExpression())
            points = {series_.getSource()};
        else
            for (const std::string& place : ExpressionEvaluator::getLocatorsUsed(series_.getSource(), ""))
                if (splitCaseLocator(place).first.empty()) // else each line shows the same
                    for (const ZAQObject* object : findNamedInEachCase(place, kind))
                        if (object->getType() == "POINT")
                            points.push_back(object->getPath());
        Matter matter = Matter::Unknown;
        for (const std::string& point : points)
            if (const std::vector<LocationPart> parts = getLocationParts(point, caseName, kind); !parts.empty())
                matter = matter + parts.front().getMatter().front();
        return matter;
    }

    // References, so the series and its line have to outlive the History.
    const ChartSeriesZAQObject& series_;
    const ChartLineZAQObject& line_;
    XYData data_;
    // range_ is what the user wants to see, and drawn_ what is loaded for it in the current case.
    // The copy is made before the constructor sets range_, so drawn_ holds nothing of use until
    // startCase.
    std::pair<double, double> range_{-FLT_MAX, FLT_MAX}, drawn_ = range_;
    std::optional<Error> failure_;
    bool hasGaps_ = false, hasMorePoints_ = false;
};

void reportCasesOutOfStep(const ChartZAQObject& chart, const std::vector<ChartSeriesZAQObject*>& wanted) {
    for (const std::string& formula : findFormulasOutOfStep(chart, wanted))
        reportChartWarning(
            UserMsg("'%1' names cases that don't keep step: in the line of another case they stay at the "
                    "timestep that they show. The Timestep Selector lets them keep step, such as by "
                    "their times ('Timestep Sync Mode' of the DATA READER).")
                .arg(formula));
}

// One walk serves all lines: a timestep is loaded once, and each History that needs it takes its
// point.
void walkThroughCase(const std::string& caseName, std::vector<History>& histories, ChartTravel& travel,
                     ProgressTracker& progress) {
    const TROVDIImp* results = DataReader::getDI("", caseName);
    // Nothing is loaded for a case without results or one that no line shows.
    if (!results || std::ranges::none_of(histories, [&](const History& each) { return each.isOf(caseName); }))
        return;
    const CaseObjects::Timesteps steps = results->getTransientInfoMap(); // a copy: loads may make them anew
    if (steps.empty())
        reportChartWarning(SystemMsg("No transient steps in data reader."));
    for (History& history : histories)
        history.startCase(caseName, steps);
    progress.start(caseName, int(steps.size()));
    for (const auto& [timestep, step] : steps) {
        progress.increment();
        // Asked before each load, so a stop needn't wait for the next timestep. The exception
        // passes through ChartTravel, which takes the cases back.
        throwWhenChartIsStopped();
        const auto takesPart = [&](const History& each) { return each.isOf(caseName) && each.needs(caseName, step); };
        // Timesteps outside what any line draws are passed over, which spares their loading.
        if (std::ranges::none_of(histories, takesPart))
            continue;
        // When the case or a companion can't get there, the lines that need this timestep get a
        // gap, and the walk goes on.
        const bool isThere = travel.goTo(caseName, timestep);
        for (History& history : histories) {
            if (takesPart(history))
                isThere ? history.tryPoint(caseName, step) : history.addGap();
        }
    }
    travel.returnToStart(); // lines of the next cases may name this one
}

} // namespace

bool isSteppingThroughTime() {
    return isStepping;
}

XYDataStorage calcSequenceChart(ChartZAQObject& chart, const std::vector<ChartSeriesZAQObject*>& wanted,
                                LineFailures& failures) {
    const OperationTimer timer("calcSequenceChart");
    const Names cases = DataReader::getCurrentCaseList();
    XYDataStorage data;
    std::vector<History> histories;
    for (const ChartSeriesZAQObject* series : wanted) {
        // Makes the entry at once, so that a series has one even when none of its lines can be
        // calculated.
        SeriesData& lines = data[series->getName()];
        // These series read finished columns and need no timestep, so they are done here and get
        // no History.
        if (!series->isRegular()) {
            const std::string y = series->plotsExpression() ? series->getValue("Time Chart Expression")
                                                            : series->getSetting("Time Chart Variable");
            failures.tryTo(*series, [&] {
                lines = readSeriesData(*series, {series->getSetting("Time Chart X Expression")},
                                       {y, series->isOn("Time Variable Absolute Value")});
            });
        } else if (!series->getSource().empty() && !cases.empty()) {
            for (const ChartLineZAQObject* line : series->getValidLines()) {
                // A History walks through single cases, so the line of a difference gets none.
                if (!line->isDifference())
                    failures.tryTo(*line, [&] { histories.emplace_back(*series, *line); });
            }
        }
    }
    // When all data came from files, or no line can be calculated, no case is moved at all.
    if (histories.empty())
        return data;
    reportCasesOutOfStep(chart, wanted);

    ProgressTracker progress(UserMsg("Calculating Sequence Chart"), false);
    // Each case is announced under its name, by which walkThroughCase starts it with its number of
    // timesteps.
    for (const std::string& caseName : cases)
        progress.add(caseName, 1, 0);
    // Lives to the end of the function, so the cases go back to their old timesteps also when
    // something below throws.
    ChartTravel travel(chart);
    for (const std::string& caseName : cases)
        walkThroughCase(caseName, histories, travel, progress);
    // The companions come from the whole chart, but perhaps not all of its series are wanted. The
    // warning is given when the wanted ones can be affected.
    if (readOtherCases(wanted))
        travel.reportOtherTimes();
    // After all cases, since a line without a case gathers points from each of them.
    for (History& history : histories)
        history.finish(data, failures);
    return data;
}

} // namespace yol
