#include "Corvane/src/variables/CaseExpressions.h"

#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/Reads.h"

namespace yol::CaseExpressions {

ParamMap getOfTimestep(const TROVDIImp& results) {
    Reads::note(Reads::named("timestep", results.getCaseName()));
    trovdi::DITransientInfo shown;
    shown.timestep = results.getCurrentTimestep();
    const auto& timesteps = results.getTransientInfoMap();
    if (const auto found = timesteps.find(shown.timestep); found != timesteps.end())
        shown = found->second;
    const std::string accumulated =
        std::to_string(shown.accumulatedTimestep >= 0 ? shown.accumulatedTimestep : shown.timestep);
    ParamMap told{{"Time", StringUtilities::toString(shown.time) + " [" + getTimeUnits(results.getCaseName()) + "]"},
                  {"t", "Time"},
                  {"Accumulated Time Step", accumulated},
                  {"atstep", "Accumulated Time Step"},
                  {"Current Time Step", accumulated},
                  {"ctstep", "Current Time Step"},
                  {"Sequence Step", std::to_string(shown.timestep)},
                  {"sstep", "Sequence Step"}};
    if (results.hasPhaseValue() && results.getExpressionDefinition("Phase").empty())
        told["Phase"] = StringUtilities::toString(results.getCurrentPhase());
    if (results.getExpressionDefinition("omega").empty())
        told["omega"] = "Angular Velocity";
    return told;
}

static std::string findOfMachine(const std::string& name, const TROVDIImp& results,
                                 const std::set<std::string>& domains) {
    const ParamMap definitions = RegionUtilities::getDomainExpressions(results, domains);
    const auto found = definitions.find(name);
    return found == definitions.end() ? "" : found->second;
}

std::string find(const std::string& name, const TROVDIImp& results) {
    if (const ParamMap ofTimestep = getOfTimestep(results); ofTimestep.contains(name))
        return ofTimestep.at(name);
    if (std::string ofFile = results.getExpressionDefinition(name); !ofFile.empty())
        return ofFile;
    if (results.getTurboComponentInfoMap().empty())
        return ""; // asked for each domain, and there may be thousands
    const std::set<std::string> domains = DataStorage::instance()->getLoadedDomainsForCase(results.getCaseName());
    const std::string here =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(ExpressionScope::getDomain());
    if (domains.contains(here)) // each rotor has a speed, and what stands still speaks of the first one's
        if (const std::string own = findOfMachine(name, results, {here}); !own.empty())
            return own;
    return findOfMachine(name, results, domains);
}

} // namespace yol::CaseExpressions
