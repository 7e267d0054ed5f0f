#include "Corvane/src/streamlines/StreamlineCalcFunc.h"

#include "Corvane/src/streamlines/Frictionline.h"
#include "Corvane/src/streamlines/StreamDomains.h"
#include "Corvane/src/streamlines/StreamGeometry.h"
#include "Corvane/src/streamlines/Streamline.h"
#include "Corvane/src/streamlines/StreamlineZAQObject.h"
#include "Corvane/src/streamlines/StreamSeeds.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

bool areResultsLoaded() {
    return !ObjectDB::instance()->getAllObjectsByType("DOMAIN").empty();
}

StreamSettings readSettings(const ZAQObject& object) {
    const auto checkPositive = [](const char* parameter, double value) {
        if (!(value > 0))
            throw data::invalid(UserMsg("Parameter '%1' must have value greater than %2.").arg(parameter).arg(0));
    };
    const auto choose = [&]<class T>(const char* parameter, const std::map<std::string, T>& choices) {
        const auto choice = choices.find(object.getValue(parameter));
        if (choice == choices.end())
            throw data::invalid(
                UserMsg("Parameter '%1' cannot have value '%2'.").arg(parameter).arg(object.getValue(parameter)));
        return choice->second;
    };
    using Method = StreamSettings::Method;
    StreamSettings settings;
    settings.method =
        choose("Streamline Solver Type", std::map<std::string, Method>{{"", Method::rungeKutta2},
                                                                       {"Euler", Method::euler},
                                                                       {"RungeKutta2", Method::rungeKutta2},
                                                                       {"RungeKutta4", Method::rungeKutta4}});
    settings.isGridRelative =
        choose("Tolerance Mode", std::map<std::string, bool>{{"Grid Relative", true}, {"Absolute", false}});
    const char* const tolerance = settings.isGridRelative ? "Grid Tolerance" : "Absolute Tolerance";
    settings.tolerance = object.getFloatValue(tolerance);
    checkPositive(tolerance, settings.tolerance);
    settings.maximumSegments = object.getIntValue("Streamline Maximum Segments");
    checkPositive("Streamline Maximum Segments", settings.maximumSegments);
    settings.maximumTime = object.getFloatValue("Streamline Maximum Time");
    if (settings.maximumTime < 0)
        throw data::invalid(UserMsg(object.getValue("Streamline Type") == "3D Streamline"
                                        ? "Parameter '%1' must have value greater than or equal to %2."
                                        : "%1 must be greater than or equal to %2.")
                                .arg("Streamline Maximum Time")
                                .arg(0));
    settings.maximumPeriods =
        object.getBoolValue("Cross Periodics") ? object.getIntValue("Streamline Maximum Periods") : 0;
    return settings;
}

using Totals = std::map<std::string, int>; // by domain

bool isEmpty(const StreamParts& parts) {
    return std::ranges::all_of(parts, [](const StreamPoints& part) { return part.points.empty(); });
}

void keep(GeometricZAQObject& object, std::unique_ptr<StreamGeometry> lines, const StreamParts& parts, Totals& totals) {
    const std::string domain = lines->getDomain();
    for (const StreamPoints& part : parts)
        if (part.endedLines > 0)
            totals[domain] += part.endedLines;
    lines->setName(object.getPath());
    object.setGeometry(domain, std::move(lines));
}

// Such a line ends in the middle of the flow. Who lets none cross periodic sides wants that.
void reportLimits(const StreamlineZAQObject& object, const StreamSettings& settings,
                  const std::vector<StreamParts>& domains) {
    const auto report = [&](const char* parameter, int limit, int StreamPoints::*cutOff) {
        int lines = 0, all = 0;
        for (const StreamParts& parts : domains)
            for (const StreamPoints& part : parts) {
                lines += part.*cutOff;
                all += part.endedLines;
            }
        if (lines > 0 && limit > 0 && WarningsOnce::isNew(object.getPath() + " reaches " + parameter))
            warn(UserMsg("%1: %2 of %3 lines end in the middle of the flow, because '%4' is %5. Raise it to follow "
                         "them farther.")
                     .arg(object.getName())
                     .arg(lines)
                     .arg(all)
                     .arg(parameter)
                     .arg(limit));
    };
    report("Streamline Maximum Periods", settings.maximumPeriods, &StreamPoints::linesWithMostPeriods);
    report("Streamline Maximum Segments", settings.maximumSegments, &StreamPoints::linesWithMostSegments);
}

Totals calcStreamlines(StreamlineZAQObject& object, const StreamSettings& settings) {
    ProgressTracker progress(UserMsg("Streamline"), false);
    progress.add("Initializing Streams", 0.05f, 0);
    progress.add("Calculating Streams", 1, 0);
    progress.start("Initializing Streams");
    const std::vector<StreamDomainInfo> domains = setUpDomains(object);
    const std::vector<StreamSeed> seeds = findSeeds(object, domains);

    progress.start("Calculating Streams", static_cast<int>(seeds.size()));
    const std::vector<StreamParts> parts = Streamline::traceAll(domains, seeds, settings, progress);
    reportBrokenPeriodics(domains);
    reportLimits(object, settings, parts);
    Totals totals;
    for (size_t i = 0; i < domains.size(); ++i)
        if (!isEmpty(parts[i]))
            keep(object, std::make_unique<StreamGeometry>(parts[i], object.getName(), domains[i].path), parts[i],
                 totals);
    return totals;
}

Totals calcFrictionlines(StreamlineZAQObject& object, const StreamSettings& settings) {
    ProgressTracker progress(UserMsg("Surface Stream"), false);
    progress.add("Initializing Frictionlines", 0.05f, 0);
    progress.add("Calculating Frictionlines", 1, 0);
    progress.start("Initializing Frictionlines");
    const auto [groups, surfaces] = setUpSurfaces(object);
    const std::vector<StreamSeed> seeds = findSeeds(object, surfaces);

    progress.start("Calculating Frictionlines", static_cast<int>(seeds.size()));
    const std::vector<StreamParts> parts = Frictionline::traceAll(surfaces, seeds, settings, progress);
    reportLimits(object, settings, parts);
    Totals totals;
    for (size_t i = 0; i < surfaces.size(); ++i) {
        if (isEmpty(parts[i]))
            continue;
        auto lines = std::make_unique<StreamGeometry>(parts[i], object.getName(), *surfaces[i].mesh);
        if (object.getBoolValue("Simplify Geometry"))
            lines->simplify();
        keep(object, std::move(lines), parts[i], totals);
    }
    return totals;
}

std::string describeTotals(const Totals& totals) {
    Names items;
    for (const auto& [domain, count] : totals)
        items.insert(items.end(), {domain, std::to_string(count)});
    return StringUtilities::vectorToString(items, ',');
}

bool hasLength(const StreamlineZAQObject& object) {
    return std::ranges::any_of(object.getGeometryInStorage(),
                               [](const Geometry* lines) { return !lines->getLines().empty(); });
}

} // namespace

// Hidden lines can wait, once they have their variables.
bool StreamlineCalcFunc::isNeeded(const GeometricZAQObject& object) const {
    return GeometricCalcFunc::isNeeded(object) || !areResultsLoaded() ||
           !ObjectDB::instance()->hasObject("/SCALAR VARIABLE:" + StreamGeometry::getTimeName(object.getName()));
}

void StreamlineCalcFunc::build(GeometricZAQObject& geometric) {
    auto& object = dynamic_cast<StreamlineZAQObject&>(geometric);
    object.deleteAllGeometry();
    object.setValue("Streamline Totals", "");
    // Also when the lines turn out to be impossible: whether somebody has tried must make no difference.
    object.describeVariables(areResultsLoaded());
    const StreamSettings settings = readSettings(object);
    if (!areResultsLoaded())
        return;
    const bool isInSpace = object.getValue("Streamline Type") == "3D Streamline";
    const Totals totals = isInSpace ? calcStreamlines(object, settings) : calcFrictionlines(object, settings);
    object.setValue("Streamline Totals", describeTotals(totals));
    if (!object.hasGeometry())
        explainIfEmpty(object, getLocatorObjects(object, "Location List"),
                       UserMsg("'%1' has no values where its lines start.").arg(object.getValue("Variable")));
    else if (!hasLength(object) && WarningsOnce::isNew(object.getPath() + " has no length"))
        warn(UserMsg(isInSpace ? "%1: all lines end where they start. Choose another direction or another place."
                               : "%1: all lines end where they start. Choose another direction or another place. On a "
                                 "wall, where the flow stands still, take the wall shear for the variable.")
                 .arg(object.getName()));
}

} // namespace yol
