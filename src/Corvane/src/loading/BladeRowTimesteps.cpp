/*
 * Gives a blade-row case its timesteps as phases, counted in periods. makeBladeRowTimesteps has
 * getChosenPhases turn the case's options into phases, falls back on the solver's number per
 * period when that yields none, and hands them to the results. A stamp for each case links the two
 * public functions: remakeBladeRowTimesteps does nothing until the stamp is outdated.
 */
#include "Corvane/src/loading/BladeRowTimesteps.h"

#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/FloatUtilities.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

constexpr double smallestStep = 0.0001;
constexpr double maxTimesteps = 1e6;

// Phase 1 is the end of the first period.
std::vector<float> spreadPhases(int perPeriod, double from, double to) {
    if (from < -smallestStep)
        throw data::invalid(UserMsg("The Minimum Phase '%1' cannot be less than 0.0.").arg(from));
    from = std::max(from, 0.0);
    if (from > to - smallestStep)
        throw data::invalid(
            UserMsg("The Maximum Phase '%1' must be greater than the Minimum Phase '%2'.").arg(to).arg(from));
    // The added 0.0001 saves a last step that rounding would cut. With 20 per period, 0 to 1 gives
    // 20.002, so 20 steps; 0 to 0.99 gives 19.802, so 19 steps, and the range ends at 0.95. A
    // range shorter than one step still gets one.
    const double count = std::clamp((to - from + smallestStep) * perPeriod, 1.0, maxTimesteps);
    const std::vector<double> phases =
        FloatUtilities::getUniformValuesInRange(int(count), from, from + double(int(count)) / perPeriod);
    return {phases.begin(), phases.end()};
}

std::vector<float> getChosenPhases(const ZAQObject& options, int lastPhase) {
    const std::string sampling = options.getValue("Timestep Sampling");
    if (sampling == "Value List")
        return options.getFloatArray("Phase Positions");
    // Empty means that the options choose nothing, and the caller then takes the solver's phases.
    if (sampling != "Uniform")
        return {};
    const int perPeriod = std::max(options.getIntValue("Number of Timesteps"), 1);
    return options.getBoolValue("Specify Phase Range")
               ? spreadPhases(perPeriod, options.getFloatValue("Minimum Phase"), options.getFloatValue("Maximum Phase"))
               : spreadPhases(perPeriod, 0, lastPhase);
}

// Tells when the options from which a case's timesteps were made have changed.
Reads::Stamp& stampOf(const std::string& caseName) {
    static std::map<std::string, Reads::Stamp> stamps;
    return stamps[caseName];
}

} // namespace

void makeBladeRowTimesteps(const std::string& caseName, TROVDIImp& results) {
    if (!results.isTBRCase())
        return;
    // Has to exist before the first option is read, for the stamp to cover them.
    const Reads::Calculation reading(stampOf(caseName));
    const ZAQObject& options = CaseObjects::getOrCreate(DataReader::getCasePath(caseName) + "/TBR OPTIONS");
    const trovdi::DITBRTimeInfo times = results.getTBRTimeInfo();
    const int lastPhase = std::max(times.maximumPhase, 1);
    std::vector<float> phases;
    try {
        phases = getChosenPhases(options, lastPhase);
    } catch (const Error& error) {
        ErrorReporter::instance().reportError({error, errorType::warning});
    }
    // Also reached after the warning above. A range from 0 to at least 1 passes both checks of
    // spreadPhases, so nothing is thrown here, outside the try.
    if (phases.empty() && times.timestepsPerPeriod > 0)
        phases = spreadPhases(times.timestepsPerPeriod, 0, lastPhase);
    if (!phases.empty() && times.period > 0)
        results.setTBRTimesteps(phases);
}

std::optional<int> remakeBladeRowTimesteps(const std::string& caseName, TROVDIImp& results) {
    if (!results.isTBRCase() || !stampOf(caseName).isOutdated())
        return std::nullopt;
    // The time is kept before the timesteps are made anew, because `shown` points into the map
    // that changes then.
    const auto shown = results.getTransientInfoMap().find(results.getCurrentTimestep());
    const double time = shown == results.getTransientInfoMap().end() ? 0 : shown->second.time;
    makeBladeRowTimesteps(caseName, results);
    int nearest = TROVDIImp::noTimestep;
    CaseObjects::findNearestTimestep(results.getTransientInfoMap(), time, CaseObjects::TimeMeasure::time, nearest);
    return nearest;
}

} // namespace yol
