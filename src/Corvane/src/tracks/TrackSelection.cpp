/*
 * Decides which tracks an object shows and between which limits they are cut. The object's
 * parameters become a list of filters, each a function on the facts of one track, and the tracks
 * that pass are then thinned out by the reduction. What the source doesn't know about its tracks
 * yields a warning instead of a filter. Limits are found separately: either the user gives them,
 * or they follow the current timestep of the results, whose times are converted to base units.
 */
#include "Corvane/src/tracks/TrackSelection.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/ReductionUtility.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

using Filter = std::function<bool(const TrackFacts&)>;

// "3, 5-8, 12-"
Filter filterByNumber(const ZAQObject& object, uint64_t first, uint64_t last, const TrackKnowledge& knowledge) {
    const auto read = [&](const std::string& text, uint64_t ifEmpty) {
        // An open end takes the default, so "-5" starts at the first track and "12-" runs to the
        // last.
        const uint64_t number = StringUtilities::trimmed(text).empty() ? ifEmpty : std::strtoull(text.c_str(), {}, 10);
        // With tracks 1 to 20, "25" means 20. Identifiers are left as they are, since the nearest
        // one would be a different track.
        return knowledge.hasInjections ? number : std::clamp(number, first, last);
    };
    std::vector<std::pair<uint64_t, uint64_t>> ranges;
    for (const std::string& item : StringUtilities::stringToSet(object.getValue("Track Selection"), ',')) {
        const auto dashes = std::ranges::count(item, '-');
        if (dashes > 1)
            throw data::invalid(SystemMsg("Parameter '%1' has invalid format.").arg("Track Selection"));
        const auto [before, after] = StringUtilities::splitString(item, '-');
        const uint64_t from = read(before, first),
                       to = dashes == 0 ? from : read(after, last + (from & ~knowledge.identifierBits));
        // Bits that don't tell tracks apart are taken off both ends. With identifier bits 0xFF and
        // a last track 0x40, "773-" starts at 0x305; its open end became 0x340 above, and the
        // range is 0x05 to 0x40. With all bits in use nothing is taken off. Ends in reverse order,
        // as in "8-5", are swapped.
        const uint64_t ignored = std::min(from, to) & ~knowledge.identifierBits;
        ranges.emplace_back(std::min(from, to) - ignored, std::max(from, to) - ignored);
    }
    // The ranges are copied into the filter, which outlives this function.
    return [ranges](const TrackFacts& track) {
        return std::ranges::any_of(
            ranges, [&](const auto& range) { return range.first <= track.number && track.number <= range.second; });
    };
}

// A diameter that differs from the limit by rounding alone, as after a change of units, is equal to it.
bool matchesCondition(const std::string& condition, float limit, float value) {
    // The tolerance is relative to the limit, so a limit of 0 is matched by 0 alone.
    if (std::fabs(value - limit) <= 4 * FLT_EPSILON * std::fabs(limit))
        return condition == "eq" || condition == "gte" || condition == "lte";
    // The prefix covers both "gt" and "gte", or "lt" and "lte". "eq" and "NA" fail here.
    return condition.starts_with(value > limit ? "gt" : "lt");
}

// Two conditions that bound an interval must both hold; of any other pair one is enough.
Filter filterByDiameter(const ZAQObject& object) {
    const std::string first = object.getValue("Particle Diameter Condition");
    const std::string second = object.getValue("Particle Diameter Condition Two");
    const float firstLimit = object.getFloatValue("Particle Diameter");
    const float secondLimit = second == "NA" ? 0 : object.getFloatValue("Particle Diameter Two");
    // "gt 1" with "lt 5" is an interval, and 3 passes since both hold. "lt 1" with "gt 5" is not,
    // and 0.5 passes by the first alone. A second condition "NA" never holds nor makes an
    // interval, so the first decides.
    const bool isInterval = firstLimit > secondLimit ? first.starts_with("lt") && second.starts_with("gt")
                                                     : first.starts_with("gt") && second.starts_with("lt");
    return [=](const TrackFacts& track) {
        const bool a = matchesCondition(first, firstLimit, track.diameter);
        const bool b = matchesCondition(second, secondLimit, track.diameter);
        // An undefined diameter is rejected here, whatever the comparisons gave.
        return isDefined(track.diameter) && (isInterval ? a && b : a || b);
    };
}

// Both sides are reduced to their base names, so the listed boundaries and those of the tracks may
// carry different paths. `boundary` picks the start or the end of the track.
Filter filterByBoundary(const std::string& list, std::string TrackFacts::*boundary) {
    std::set<std::string> names;
    for (const std::string& item : StringUtilities::stringToSet(list, ','))
        names.insert(StringUtilities::pathBaseName(item));
    return [=](const TrackFacts& track) { return names.contains(StringUtilities::pathBaseName(track.*boundary)); };
}

std::vector<Filter> makeFilters(const ZAQObject& object, const std::vector<TrackFacts>& tracks,
                                const TrackKnowledge& knowledge) {
    std::vector<Filter> filters;
    const auto isOn = [&](const char* filter) {
        return object.getBoolValue("Activate Filter") && object.getBoolValue(filter);
    };
    // Added whether or not "Activate Filter" is on, unlike the filters below.
    if (knowledge.hasInjections)
        filters.emplace_back(&TrackFacts::isInjected);
    // The first and last numbers bound open ranges, which relies on ascending numbers. Without
    // tracks, front() and back() would be undefined.
    if (isOn("Filter On Track Selection") && !tracks.empty())
        filters.push_back(filterByNumber(object, tracks.front().number, tracks.back().number, knowledge));
    // A filter that is on but lacks its data is dropped after the warning, so it neither rejects
    // tracks nor counts for "Match ANY".
    const auto canFilter = [&](const char* filter, bool isKnown) {
        if (isOn(filter) && !isKnown)
            warnOfMissingData(object, filter);
        return isOn(filter) && isKnown;
    };
    if (canFilter("Filter On Diameter", knowledge.hasDiameters))
        filters.push_back(filterByDiameter(object));
    if (canFilter("Filter On Start", knowledge.hasBoundaries))
        filters.push_back(filterByBoundary(object.getValue("Starting Boundary"), &TrackFacts::startBoundary));
    if (canFilter("Filter On End", knowledge.hasBoundaries))
        filters.push_back(filterByBoundary(object.getValue("Ending Boundary"), &TrackFacts::endBoundary));
    return filters;
}

using Timesteps = std::map<int, trovdi::DITransientInfo>;

// A current timestep of -1 stands for the final state. The result is the map's end when the step
// isn't listed, so check it before use.
Timesteps::const_iterator findCurrentStep(const TROVDIImp& results) {
    Reads::note(Reads::named("timestep", results.getCaseName()));
    const Timesteps& steps = results.getTransientInfoMap();
    const int current = results.getCurrentTimestep();
    return steps.find(current == -1 ? results.getTimestepOfFinalState() : current);
}

float getTime(const TROVDIImp& results, const trovdi::DITransientInfo& step) {
    Quantity time(step.time, getTimeUnits(results.getCaseName()));
    return static_cast<float>(time.convertToBase().getVal());
}

} // namespace

TrackChoice selectTracks(const ZAQObject& object, const std::vector<TrackFacts>& tracks,
                         const TrackKnowledge& knowledge) {
    const std::vector<Filter> filters = makeFilters(object, tracks, knowledge);
    // With no filters any_of would be false and hide every track, whereas all_of is true and lets
    // them through.
    const bool isOneEnough = !filters.empty() && object.getValue("Any All Condition") == "Match ANY";
    std::vector<size_t> passed;
    for (size_t i = 0; i < tracks.size(); ++i) {
        const auto passes = [&](const Filter& filter) { return filter(tracks[i]); };
        if (isOneEnough ? std::ranges::any_of(filters, passes) : std::ranges::all_of(filters, passes))
            passed.push_back(i);
    }
    ReductionUtility reduction(object.getValue("Reduction or Max Tracks") == "Max Tracks",
                               object.getFloatValue("Reduction Factor"),
                               object.getIntValue("Maximum Number of Tracks"));
    // The reduction is told how many tracks passed before it is asked about the first one.
    reduction.initialize(static_cast<int>(passed.size()));
    std::vector<size_t> shown;
    // Asked once for each passing track, in ascending order; the position itself doesn't matter to
    // it.
    std::ranges::copy_if(passed, std::back_inserter(shown), [&](size_t) { return reduction.useThisItem(); });
    const size_t leftOut = passed.size() - shown.size();
    return {std::move(shown), leftOut};
}

void warnOfMissingData(const ZAQObject& object, const std::string& parameter) {
    warn(UserMsg("'%1' has no effect on '%2': its track file does not tell what that takes.")
             .arg(parameter)
             .arg(object.getName()));
}

// The user's limits are passed on as given; otherwise the time of the current step is the upper
// limit.
std::optional<TrackLimits> findTrackLimits(const ZAQObject& object, const TROVDIImp& results) {
    const std::string option = object.getValue("Limit Track Option");
    if (option == "User Specified") {
        const std::string type = object.getValue("Track Limit Type");
        // The type completes the parameter names: "Time" reads "Track Start Time" and "Track End
        // Time".
        const TrackLimits limits{type, object.getFloatValue("Track Start " + type),
                                 object.getFloatValue("Track End " + type)};
        if (type == "Diameter" && limits.lower == 0 && limits.upper == 0) // none are given: its editor has no fields
            return {};
        return limits;
    }
    // The steps of a steady run have no time, and at the very start there would be nothing to see.
    const Timesteps& steps = results.getTransientInfoMap();
    const auto current = findCurrentStep(results);
    if (steps.size() < 2 || current == steps.end() || current->second.time < FLT_EPSILON)
        return {};
    TrackLimits limits{.type = "Time", .upper = getTime(results, current->second)};
    // With steps at 0.1, 0.2 and 0.3 and the last one current, the window is 0.2 to 0.3. The first
    // step has none before it, so its lower limit stays open, as it does for other options.
    if (option == "Since Last Timestep" && current != steps.begin())
        limits.lower = getTime(results, std::prev(current)->second);
    return limits;
}

std::optional<float> findCurrentTime(const TROVDIImp& results) {
    const auto current = findCurrentStep(results);
    if (current == results.getTransientInfoMap().end())
        return {};
    return getTime(results, current->second);
}

} // namespace yol
