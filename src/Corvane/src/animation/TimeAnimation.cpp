/*
 * Plays the timesteps of one case in turn. The constructor does what can fail on bad settings: it
 * finds the control case, has selectTimesteps() choose from its timesteps, turns the list so that
 * it begins at the one shown, and records the parameters of the reader and of all cases. After
 * that run() warns of texts and colours that would mislead, then hands the cycles and the putting
 * back to the Playback. Measure lets the same selection work on timestep numbers, times or crank
 * angles.
 */
#include "Corvane/src/animation/TimeAnimation.h"

#include "Corvane/src/animation/Playback.h"
#include "Corvane/src/commands/SuspendUpdatesGuard.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/RunsAtRest.h"
#include "Corvane/src/loading/TimestepMatch.h"
#include "Corvane/src/loading/TimeTravel.h"
#include "Corvane/src/store/TimeUnits.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/StepRecord.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// What timesteps are told apart by: "Timestep", "Time" or "Crank Angle", as the names of the parameters have it.
class Measure {
  public:
    // The members are initialised in the order of their declaration, so name_ is ready when units_
    // reads it; the argument has been moved from by then. The timesteps are held by reference:
    // they must outlive the measure, and there must be at least one.
    Measure(std::string name, const CaseObjects::Timesteps& timesteps, const std::string& timeUnits)
        : name_(std::move(name)), timesteps_(timesteps), units_(name_ == "Time" ? timeUnits : "") {
        if (name_ == "Crank Angle" && timesteps.begin()->second.crankAngle == trovdi::undefined)
            throw data::invalid(UserMsg("The timesteps of this case have no crank angles."));
    }

    const std::string& getName() const { return name_; }
    double of(int timestep) const {
        const trovdi::DITransientInfo& info = timesteps_.at(timestep);
        return name_ == "Time" ? info.time : name_ == "Crank Angle" ? info.crankAngle : timestep;
    }
    // All timesteps of the map are candidates, not only those of a list that was already cut down.
    // At times of 0, 6, 7, 8 and 10 s the value 4 finds the timestep at 6 s, and 6.5 the one at 7
    // s.
    int findNearest(double value) const { // of two the later one
        int nearest = timesteps_.begin()->first;
        for (const auto& [timestep, info] : timesteps_)
            if (std::abs(of(timestep) - value) <= std::abs(of(nearest) - value))
                nearest = timestep;
        return nearest;
    }
    // An empty parameter is told apart from 0, so that callers can fall back on something else.
    std::optional<double> read(const std::string& parameter) const {
        const ZAQObject& settings = getAnimationObject();
        if (settings.getValue(parameter).empty())
            return std::nullopt;
        Quantity value = settings.getQuantityValue(parameter);
        return (units_.empty() ? value.convertToBase() : value.convertTo(units_)).getVal();
    }
    // The end of the range ("Start" or "End") as the user has given it in this measure, else that of the timestep.
    double getBound(const std::string& end, int timestep) const {
        const ZAQObject& settings = getAnimationObject();
        // A range given in another measure has already cut the list by its timesteps. The bound
        // then comes from the timestep at that end, expressed in this measure.
        const bool isGiven =
            settings.getBoolValue("TimeAnim Specify Range") && settings.getValue("TimeAnim Control Variable") == name_;
        return (isGiven ? read("TimeAnim " + end + " " + name_) : std::nullopt).value_or(of(timestep));
    }

  private:
    std::string name_;
    const CaseObjects::Timesteps& timesteps_;
    std::string units_;
};

constexpr int mostFrames = 1000000; // their pictures are numbered with six digits

// The list must not be empty. Each bound moves to its nearest timestep, which may lie outside what
// was typed: with timesteps 20 and 40 an end of 35 becomes 40. The result can be empty if the list
// lacks the timesteps between the bounds.
std::vector<int> applyRange(std::vector<int> list, const CaseObjects::Timesteps& timesteps,
                            const std::string& timeUnits) {
    if (!getAnimationObject().getBoolValue("TimeAnim Specify Range"))
        return list;
    const Measure measure(getAnimationObject().getValue("TimeAnim Control Variable"), timesteps, timeUnits);
    const int first = measure.findNearest(measure.getBound("Start", list.front()));
    const int last = measure.findNearest(measure.getBound("End", list.back()));
    if (last < first)
        throw data::invalid(
            UserMsg("The Start Timestep for the animation '%1' must be less than the End Timestep '%2'.")
                .arg(first)
                .arg(last));
    std::erase_if(list, [&](int timestep) { return timestep < first || timestep > last; });
    return list;
}

std::vector<int> takeEvery(const std::vector<int>& list, const Measure& measure) {
    const double interval = measure.read("TimeAnim " + measure.getName() + " Interval").value_or(0);
    const double start = measure.getBound("Start", list.front()), end = measure.getBound("End", list.back());
    // Written as a negation so that NaN is refused as well. A missing interval counts as 0 and
    // ends here too. The quotient bounds the number of frames before the loop makes any.
    if (!(interval > 0) || (end - start) / interval > mostFrames)
        throw data::invalid(UserMsg("No valid %1 Interval is provided.").arg(measure.getName()));
    // An interval of one timestep means all of them. Counting through the numbers would repeat
    // neighbours wherever the numbers have gaps.
    if (measure.getName() == "Timestep" && interval == 1)
        return list;
    // Times 0, 6, 7, 8 and 10 s with an interval of 4 s give marks at 4 and 8 s, hence the
    // timesteps at 6 and 8 s between the two ends. The margin keeps a mark that rounding puts just
    // before the end from adding the end twice.
    const double beforeEnd = measure.getName() == "Timestep" ? 1 : 0.01 * interval; // the end itself comes anyway
    std::vector<int> chosen = {list.front()};
    for (int i = 1; i < mostFrames && start + i * interval <= end - beforeEnd; ++i)
        chosen.push_back(measure.findNearest(start + i * interval));
    chosen.push_back(list.back());
    return chosen;
}

std::vector<int> takeNumber(const std::vector<int>& list, const Measure& measure) {
    const int frames = getAnimationObject().getIntValue("TimeAnim Number Of Frames");
    // With at least 2 frames the divisor below is at least 1. Both ends are always taken, so 2
    // frames are just the ends.
    if (frames < 2)
        throw data::invalid(
            UserMsg("The Number Of Frames '%1' provided for the animation must be at least 2.").arg(frames));
    const double start = measure.getBound("Start", list.front()), end = measure.getBound("End", list.back());
    std::vector<int> chosen = {list.front()};
    // Three frames from 0 to 10 s put one mark at 5 s, between the first timestep and the last.
    for (int i = 1; i < frames - 1; ++i)
        chosen.push_back(measure.findNearest(start + i * (end - start) / (frames - 1)));
    chosen.push_back(list.back());
    return chosen;
}

// The order matters: a name that matches no case is an error and doesn't fall through to some
// other case. Without a name a single case is taken as it is; of several, the first one that shows
// the master results file, or simply the first if no such file is set.
const ZAQObject& findControlCase() {
    const std::string name = getAnimationObject().getValue("TimeAnim Control Case");
    std::vector<ZAQObject*> cases = CaseObjects::getCases();
    if (const ZAQObject* named = CaseObjects::findCase(name))
        return *named;
    if (!name.empty())
        throw data::invalid(
            UserMsg("The Control Case '%1' provided for the animation does not match any loaded case.").arg(name));
    if (cases.size() == 1)
        return *cases.front();
    const std::string master = cases.empty() ? "" : CaseObjects::getReader().getValue("Master Results File");
    std::erase_if(cases, [&](const ZAQObject* object) {
        return !master.empty() && object->getValue("Current Results File") != master;
    });
    if (cases.empty())
        throw data::invalid(UserMsg("An animation cannot play without at least 2 timesteps."));
    return *cases.front();
}

class TimeAnimation {
  public:
    TimeAnimation() : cycles_(getCycles("TimeAnim Looping Cycles")) {
        const ZAQObject& control = findControlCase();
        caseName_ = control.getName();
        const TROVDIImp* const loaded = DataReader::getDI("", caseName_);
        if (!loaded) // a CASE object alone is no results
            throw data::invalid(UserMsg("The results of case '%1' are not loaded.").arg(caseName_));
        const TROVDIImp& results = *loaded;
        // With one timestep or none the list stays empty, and the check below gives the message.
        if (results.getTransientInfoMap().size() > 1)
            timesteps_ = selectTimesteps(control.getIntArray("Timestep List"), results.getTransientInfoMap(),
                                         getTimeUnits(results.getCaseName()));
        if (timesteps_.size() < 2)
            throw data::invalid(UserMsg("An animation cannot play without at least 2 timesteps."));
        // It goes on from the timestep that is shown, unless that is the last one.
        const int shown = control.getIntValue("Current Timestep");
        // A current timestep of -1 stands for the final state. If 8 is shown of 0 to 10, the order
        // becomes 8, 9, 10, 0 and so on up to 7. A timestep that wasn't chosen leaves the list as
        // it is.
        const auto start = std::ranges::find(timesteps_, shown == -1 ? results.getTimestepOfFinalState() : shown);
        if (start != timesteps_.end() && *start != timesteps_.back())
            std::rotate(timesteps_.begin(), start, timesteps_.end());

        // Taken before anything plays; putBack() writes exactly these values.
        before_["/DATA READER"] = CaseObjects::getReader().getParams();
        for (const ZAQObject* object : CaseObjects::getCases())
            before_[object->getPath()] = object->getParams();
    }

    void run() const {
        const StepRecord::Scope isNoStep(nullptr); // all is put back
        warnOfTexts();
        warnOfColours();
        Playback playback(
            {"TimeAnim Save MPEG", "TimeAnim MPEG Filename", "TimeAnim Looping Cycles", "TimeAnimationStop"});
        const std::set<std::string> shown = getObjectsVisibleInViewports();
        const SuspendUpdatesGuard others({shown.begin(), shown.end()});
        playback.run(
            [&] {
                // The work happens in the condition: the number of cycles is tested first, then a
                // cycle is played, and a stop by the user ends the loop. Negative cycles play
                // without end.
                for (int64_t cycle = 0; (cycles_ < 0 || cycle < cycles_) && playCycle(playback); ++cycle) {
                }
            },
            [&] { putBack(); });
    }

  private:
    // Only visible texts count, and nothing is said when the cases keep step anyway.
    void warnOfTexts() const {
        if (TimestepMatch::keepsStep())
            return;
        for (const std::string& path : getObjectsVisibleInViewports())
            if (const ZAQObject* text = ObjectDB::instance()->getObjectByPath(path); text && text->getType() == "TEXT")
                for (const ZAQObject* line : text->getChildObjects())
                    if (const std::string formula = getFormulaIn(*line); mixesTimes(formula, caseName_))
                        warn(UserMsg("'%1' names cases that don't keep step: while '%2' plays, the others stay at the "
                                     "timestep that they show. The Timestep Selector lets them keep step, such as by "
                                     "their times ('Timestep Sync Mode' of the DATA READER).")
                                 .arg(formula)
                                 .arg(caseName_));
    }
    static std::string getFormulaIn(const ZAQObject& line) {
        // A line counts only if it is active and shows an annotation of the kind "Expression".
        // Otherwise the formula is empty.
        const bool isShown = line.getBoolValue("Text Item Active") && line.getBoolValue("Embed Auto Annotation") &&
                             line.getValue("Auto Annotation Type") == "Expression";
        return isShown ? line.getValue("Auto Annotation Expression") : "";
    }

    static void warnOfColours() {
        std::set<std::string> changing;
        for (const std::string& path : getObjectsVisibleInViewports()) {
            // A path without a plot gives an empty name and so no variable. Because the variable
            // is tested first below, the plot is used only where there is one.
            const GeometricZAQObject* const plot = GeometricZAQObject::find(path);
            const std::string name = plot ? plot->getColourVariableName() : "";
            VariableZAQObject* const variable = name.empty() ? nullptr : VariableUtilities::findVariableObject(name);
            if (variable && plot->getRangeKind() == "Global" &&
                variable->getRange(false, plot->getCasesOfRanges()).isOfTimestep)
                changing.insert(name);
        }
        if (!changing.empty())
            warn(UserMsg("The global range of these variables is that of the timestep shown, so their colours mean "
                         "other values in each frame: '%1'. Plots with a range of your own ('User Specified') keep "
                         "theirs.")
                     .arg(StringUtilities::setToString(changing, ',')));
    }

    // False: the user has stopped it.
    bool playCycle(Playback& playback) const {
        ProgressTracker progress(UserMsg("Animating Timesteps"), true);
        const auto stepName = [](int timestep) { return "AnimationProgress Timestep " + std::to_string(timestep); };
        for (const int timestep : timesteps_) // in the order of playing, or the progress is complete too early
            progress.add(stepName(timestep), 1, 0);
        for (const int timestep : timesteps_) {
            // A stop is asked for before each timestep, so the last one shown stays until the next
            // question. A stop returns false, whereas an abort leaves by an exception.
            if (playback.isStopped())
                return false;
            progress.start(stepName(timestep));
            progress.throwWhenAborted();
            show(timestep);
            playback.showFrame();
        }
        return true;
    }

    void show(int timestep) const {
        DataReader& reader = *DataReader::instance();
        // Without synchronisation only the control case changes. Otherwise it is made the active
        // case first, and the change then goes through the reader for its file.
        if (CaseObjects::getReader().getValue("Timestep Sync Mode") == "Off") {
            reader.changeTimestepByCase(timestep, caseName_, false);
            return;
        }
        CaseObjects::set(CaseObjects::getReader(), "Active Case Name", caseName_);
        reader.changeTimestep(timestep, DataReader::getFileForCase(caseName_), true, false);
    }

    // The timesteps come back first and the parameters after them, so that the recorded values
    // have the last word. The update follows once, after all values are set.
    void putBack() const {
        const UninterruptedWork backToBefore;
        shownBefore_.restore();
        for (const auto& [path, parameters] : before_)
            for (const auto& [name, value] : parameters)
                if (ZAQObject* object = ObjectDB::instance()->getObjectByPath(path))
                    object->setValueWithoutPending(name, value);
        CaseUpdates::updateObjects();
    }

    int cycles_;
    std::string caseName_;
    std::vector<int> timesteps_; // in the order of playing
    // As a member it is constructed before the body of the constructor runs, and thus before the
    // first frame.
    ShownTimesteps shownBefore_;
    // Keyed by path, so that putBack() can pass over an object that has gone.
    ObjectMap before_; // the reader and its cases
};

} // namespace

std::vector<int> selectTimesteps(const std::vector<int>& all, const CaseObjects::Timesteps& timesteps,
                                 const std::string& timeUnits) {
    // An empty list must not reach applyRange(), which reads its first and last elements.
    const std::vector<int> list = all.empty() ? all : applyRange(all, timesteps, timeUnits);
    const std::string interval = getAnimationObject().getValue("TimeAnim Frame Interval");
    if (list.empty())
        return list;
    // The name of the measure is part of the setting's text, such as "Specified Crank Angle
    // Interval" or "Equal In Time". A Measure is built only for the one that matches, so missing
    // crank angles matter only when they are asked for.
    for (const std::string measure : {"Timestep", "Time", "Crank Angle"}) {
        if (interval == "Specified " + measure + " Interval")
            return takeEvery(list, Measure(measure, timesteps, timeUnits));
        if (interval == "Specified Number Of Frames" &&
            getAnimationObject().getValue("TimeAnim Frame Spacing") == "Equal In " + measure)
            return takeNumber(list, Measure(measure, timesteps, timeUnits));
    }
    if (interval == "Specified Number Of Frames")
        throw data::invalid(UserMsg("No valid Frame Spacing is provided."));
    // With another frame interval all timesteps of the range are played.
    return list;
}

void playTimeAnimation() {
    TimeAnimation().run();
}

} // namespace yol
