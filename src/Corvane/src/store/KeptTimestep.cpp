/*
 * Finds the timestep of an open case that stands for one kept earlier. The constructor reads
 * number, time and file from text parameters, and keeps a time only for a transient case whose
 * time is known. findIn then chooses: by time through findByTime and getTimeFor, or else by
 * number. Both ways fall back on the nearest timestep and add a warning when it isn't the one
 * meant.
 */
#include "Corvane/src/store/KeptTimestep.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Units/UnitDimensions.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

static const CaseObjects::Timesteps& getTimesteps(const std::string& caseName) {
    return OpenCases::getDI("", caseName)->getTransientInfoMap();
}

// "-1" stands for no time, and 0 for that of each timestep where the file tells none.
static bool isTimeKnown(const std::string& time, int number, const std::string& timestepList) {
    // With a list that starts with 5, "0" is taken as the time of timestep 5 but as no time for
    // timestep 10: atoi reads just the first number.
    return !time.empty() && time != "-1" && (time != "0" || std::atoi(timestepList.c_str()) == number);
}

KeptTimestep::KeptTimestep(const Parameters& get) : number_(-1), file_(get("Current Results File")) {
    StringUtilities::toNumber(get("Current Timestep"), number_);
    const std::string time = get("Current Timevalue"), units = get("File Time Units");
    if (StringUtilities::isTrue(get("Case Is Transient")) && isTimeKnown(time, number_, get("Timestep List")))
        time_.emplace(std::atof(time.c_str()), units.empty() ? "s" : units);
}

KeptTimestep::Found KeptTimestep::findIn(const std::string& caseName) const {
    if (number_ < 0) // the final state, or none
        return {number_};
    if (getTimesteps(caseName).empty())
        return {-1, CaseObjects::describeMissingTimestep(number_, caseName)};
    const bool hasPhases = OpenCases::getDI("", caseName)->isTBRCase(); // of a period, which depends on the speed
    // time_ has to be tested here, since getTimeFor reads it unchecked.
    return time_ && !hasPhases && isRunOverTime(caseName) ? findByTime(caseName) : findByNumber(caseName);
}

// In the units of the case. A file that names none has the same times whatever the user calls their unit.
double KeptTimestep::getTimeFor(const std::string& caseName) const {
    const bool isSameFile = file_ == OpenCases::getFileForCase(caseName);
    const bool areUnitsTold = OpenCases::getDI("", caseName)->getFileUnits().contains(UnitDimensions::TIME);
    return isSameFile && !areUnitsTold ? time_->getVal() : Quantity(*time_).convertTo(getTimeUnits(caseName)).getVal();
}

KeptTimestep::Found KeptTimestep::findByTime(const std::string& caseName) const {
    const CaseObjects::Timesteps& timesteps = getTimesteps(caseName);
    const double wanted = getTimeFor(caseName), rounding = findRoundingOfTimes(caseName);
    const auto isWanted = [&](double time) { return std::abs(time - wanted) <= rounding; };
    // The kept number goes first, so that it wins over another timestep whose time is as near.
    if (const auto same = timesteps.find(number_); same != timesteps.end() && isWanted(same->second.time))
        return {number_};
    int nearest = number_;
    const double time = CaseObjects::findNearestTimestep(timesteps, wanted, CaseObjects::TimeMeasure::time, nearest);
    // A run kept at timestep 200, 1 s, and written again with steps twice as long has this time at
    // 100: that is the one meant, so there is no warning.
    if (isWanted(time))
        return {nearest};
    const auto write = [&](double value) {
        // Fourteen digits drop the noise of binary fractions: 0.1 + 0.2 comes out as 0.3.
        return StringUtilities::toString(value, "%.14g") + " " + getTimeUnits(caseName);
    };
    return {nearest, UserMsg("'%1' has no results at %2. Those at %3 are shown, which are the nearest.")
                         .arg(caseName)
                         .arg(write(wanted))
                         .arg(write(time))};
}

KeptTimestep::Found KeptTimestep::findByNumber(const std::string& caseName) const {
    const int nearest = CaseObjects::findNearestTimestep(getTimesteps(caseName), number_);
    if (nearest == number_)
        return {number_};
    return {
        nearest,
        UserMsg("%1 Timestep %2 is shown.").arg(CaseObjects::describeMissingTimestep(number_, caseName)).arg(nearest)};
}

} // namespace yol
