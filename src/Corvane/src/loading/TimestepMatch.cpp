/*
 * Finds the timestep of one case that goes with the timestep of another. setMaster comes first: it
 * reads the mode and criterion from the reader and keeps number, time, crank angle and position of
 * the master's timestep. find then compares one of these, as the mode says, with the timesteps of
 * the other case. Times are converted to the units of that case before they are compared.
 * showOtherTimes uses the same steps to tell whether two runs show times that don't belong
 * together.
 */
#include "Corvane/src/loading/TimestepMatch.h"

#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Units/Quantity.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <ranges>

namespace yol {

bool TimestepMatch::keepsStep() {
    const ZAQObject& reader = CaseObjects::getReader();
    return reader.getBoolValue("Append Results") && reader.getValue("Timestep Sync Mode") != "Off";
}

static const CaseObjects::Timesteps& getTimesteps(const std::string& caseName) {
    // Static because a reference is returned: it must outlive the call for a case without results.
    static const CaseObjects::Timesteps none;
    const TROVDIImp* results = OpenCases::getDI("", caseName);
    return results ? results->getTransientInfoMap() : none;
}

namespace {

struct Run {
    // Needs at least one timestep, as the least and greatest of an empty range are undefined.
    explicit Run(const CaseObjects::Timesteps& timesteps) {
        const auto [first, last] =
            std::ranges::minmax(timesteps | std::views::values, {}, &trovdi::DITransientInfo::time);
        start = first.time;
        end = last.time;
        // 11 timesteps from 0 to 1 have 10 steps between them, so the mean is 0.1. A single
        // timestep has none, and 0 avoids a division by zero.
        meanStep = timesteps.size() > 1 ? (end - start) / static_cast<double>(timesteps.size() - 1) : 0;
    }
    double start = 0, end = 0, meanStep = 0;
};

} // namespace

bool TimestepMatch::setMaster(const std::string& caseName, int wanted) {
    const CaseObjects::Timesteps& timesteps = getTimesteps(caseName);
    const ZAQObject& reader = CaseObjects::getReader();
    mode_ = reader.getValue("Timestep Sync Mode");
    // Only "By Time Step" has a criterion of its own. The other modes, "Off" among them, share the
    // one for time values.
    const char* criterion = mode_ == "By Time Step" ? "Timestep Match Criterion" : "Timevalue Match Criterion";
    takesNearest_ = reader.getValue(criterion) == "Nearest Available";
    static const std::map<std::string, double> tolerances = {
        {"Within 1 %", 0.01}, {"Within 5 %", 0.05}, {"Within 10 %", 0.1}};
    const auto tolerance = tolerances.find(reader.getValue(criterion));
    // A criterion that isn't in the table leaves 0, so that only the rounding is allowed for,
    // unless the nearest is taken.
    tolerance_ = tolerance == tolerances.end() ? 0 : tolerance->second;

    const auto shown = std::find_if(timesteps.begin(), timesteps.end(), [&](const auto& entry) {
        // A negative number asks for the final state: the first entry that is marked as such or
        // has the key -1.
        return wanted < 0 ? entry.second.isFinalState || entry.first == -1 : entry.first == wanted;
    });
    const bool isFound = shown != timesteps.end();
    timestep_ = isFound ? shown->first : wanted;
    if (isFound) {
        time_ = shown->second.time;
        timeUnits_ = getTimeUnits(caseName);
        rounding_ = findRoundingOfTimes(caseName);
        crankAngle_ = shown->second.crankAngle;
        index_ = std::distance(timesteps.begin(), shown);
    }
    // Matching by number needs nothing but the number, so it can go on where the master has no
    // such timestep. The other modes need the values taken from the entry.
    return isFound || mode_ == "By Time Step";
}

int TimestepMatch::find(const std::string& caseName) const {
    const CaseObjects::Timesteps& timesteps = getTimesteps(caseName);
    if (timesteps.empty())
        return TROVDIImp::noTimestep;
    if (mode_ == "By Time Step")
        return findByNumber(timesteps);
    if (mode_ == "By Index")
        return findByIndex(timesteps);
    // Angles count as equal within a millionth of the master's: 0.00036 for an angle of 360.
    if (mode_ == "By Crank Angle")
        return findNearest(timesteps, CaseObjects::TimeMeasure::crankAngle, crankAngle_, 1e-6 * std::abs(crankAngle_));
    const double time = convertFor(caseName, time_);
    // Both roundings are in the units of the other case here. The smaller one counts, so the more
    // finely written times decide what is equal.
    const double rounding = std::min(convertFor(caseName, rounding_), findRoundingOfTimes(caseName));
    // Only "Off" refuses times outside the run. With synchronization on, the criterion alone
    // decides, and "Nearest Available" may take the last timestep for a much later time.
    return mode_ == "Off" && !isWithin(timesteps, time)
               ? TROVDIImp::noTimestep
               : findNearest(timesteps, CaseObjects::TimeMeasure::time, time, rounding);
}

bool TimestepMatch::isBesideTime(const std::string& caseName, int found) const {
    const CaseObjects::Timesteps& timesteps = getTimesteps(caseName);
    const auto step = timesteps.find(found);
    const bool goesByTime = takesNearest_ && (mode_ == "Off" || mode_ == "By Time Value");
    // A single timestep never lies beside the time, because it goes with all times.
    return goesByTime && time_ != UNDEFINED && timesteps.size() > 1 && step != timesteps.end() &&
           liesBeside(step->second, caseName);
}

bool TimestepMatch::liesBeside(const trovdi::DITransientInfo& step, const std::string& caseName) const {
    // A hundredth of the mean step is still the same time: 0.001 where the steps are 0.1 apart.
    // The rounding takes over where it is coarser than that.
    const double near = std::max(0.01 * Run(getTimesteps(caseName)).meanStep, findRoundingOfTimes(caseName));
    return std::abs(step.time - convertFor(caseName, time_)) > near;
}

// Machines are compared at the same angle, whatever their speeds.
bool TimestepMatch::showOtherTimes(const std::string& oneCase, const std::string& otherCase) {
    for (const std::string& name : {oneCase, otherCase})
        if (!showsInstant(name) || OpenCases::getDI("", name)->isTBRCase())
            return false;
    TimestepMatch match;
    match.setMaster(oneCase, OpenCases::getDI("", oneCase)->getCurrentTimestep());
    const int shown = OpenCases::getDI("", otherCase)->getCurrentTimestep();
    // A single timestep goes with all others, whatever its time.
    const bool mayKeepStep = keepsStep() && isRunOverTime(oneCase) && isRunOverTime(otherCase);
    // When the timestep shown is the one that synchronization would choose, it only counts as
    // another time if it was taken as the nearest and misses the master's time.
    if (mayKeepStep && match.find(otherCase) == shown)
        return match.isBesideTime(otherCase, shown);
    const trovdi::DITransientInfo& step = getTimesteps(otherCase).at(shown);
    // Two undefined angles must not pass for equal ones, hence the first test.
    const bool isSameAngle = step.crankAngle != trovdi::undefined && step.crankAngle == match.crankAngle_;
    return !isSameAngle && match.liesBeside(step, otherCase);
}

double TimestepMatch::convertFor(const std::string& caseName, double time) const {
    const std::string units = getTimeUnits(caseName);
    // An undefined time is passed on as it is, since converting it would turn the marker into an
    // ordinary number.
    return time == UNDEFINED || units == timeUnits_ ? time : Quantity(time, timeUnits_).convertTo(units).getVal();
}

int TimestepMatch::findNearest(const CaseObjects::Timesteps& timesteps, CaseObjects::TimeMeasure measure, double target,
                               double rounding) const {
    if (target == UNDEFINED)
        return timestep_;
    int nearest = TROVDIImp::noTimestep;
    const double value = CaseObjects::findNearestTimestep(timesteps, target, measure, nearest);
    // The tolerance is a part of the larger amount. For a target of 2 and a nearest value of 2.08,
    // 5 % allows 0.104 and the timestep is taken; 1 % allows 0.0208 and none is found.
    const double farthest = std::max(rounding, tolerance_ * std::max(std::abs(target), std::abs(value)));
    return takesNearest_ || std::abs(value - target) <= farthest ? nearest : TROVDIImp::noTimestep;
}

// Half a step counts too. What doesn't change with time is there at all times.
bool TimestepMatch::isWithin(const CaseObjects::Timesteps& timesteps, double time) {
    if (timesteps.size() < 2 || time == UNDEFINED)
        return true;
    const Run run(timesteps);
    // A run from 0 to 1 with a mean step of 0.1 reaches from -0.05 to 1.05.
    return time >= run.start - run.meanStep / 2 && time <= run.end + run.meanStep / 2;
}

// What doesn't change with time goes with each timestep.
int TimestepMatch::findByIndex(const CaseObjects::Timesteps& timesteps) const {
    const long place = timesteps.size() == 1 ? 0 : index_;
    // The position counts from 0: a master at its fourth timestep has 3, and a case with only
    // three timesteps has none for it.
    return place < std::ssize(timesteps) ? std::next(timesteps.begin(), place)->first : TROVDIImp::noTimestep;
}

int TimestepMatch::findByNumber(const CaseObjects::Timesteps& timesteps) const {
    // Where the number itself is there, the nearest is that number. Otherwise only "Nearest
    // Available" may take another one.
    return takesNearest_ || timesteps.contains(timestep_) ? CaseObjects::findNearestTimestep(timesteps, timestep_)
                                                          : TROVDIImp::noTimestep;
}

} // namespace yol
