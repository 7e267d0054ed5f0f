/*
 * Answers questions about the times of a case: their units, how far they are rounded, whether they
 * advance and whether the current result is an instant of a run. The answers come from the case
 * object and from its loaded results.
 */
#include "Corvane/src/store/TimeUnits.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/FloatUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

std::string getTimeUnits(const std::string& caseName) {
    const ZAQObject* object = CaseObjects::findCase(caseName);
    const std::string units = object ? object->getValue("File Time Units") : "";
    // Seconds stand in when the case is not found or names no units.
    return units.empty() ? "s" : units;
}

double findRoundingOfTimes(const std::string& caseName) {
    std::vector<double> times;
    for (const auto& [timestep, info] : OpenCases::getDI("", caseName)->getTransientInfoMap())
        times.push_back(info.time);
    return FloatUtilities::findRoundingOfTimes(times);
}

bool isRunOverTime(const std::string& caseName) {
    const TROVDIImp* results = OpenCases::hasSeveralTimesteps(caseName) ? OpenCases::getDI("", caseName) : nullptr;
    if (!results || !results->isTransientCase())
        return false;
    const auto& timesteps = results->getTransientInfoMap();
    // Comparing the ends is enough to tell a run over time from iterations that share one time.
    return timesteps.begin()->second.time != timesteps.rbegin()->second.time;
}

bool showsInstant(const std::string& caseName) {
    const TROVDIImp* results = OpenCases::getDI("", caseName);
    // A single timestep leaves no times to compare, so there the run type set in the results
    // decides.
    const bool isThere = results && results->isCurrentTimestepValid();
    return isThere && (results->getTransientInfoMap().size() > 1 ? isRunOverTime(caseName)
                                                                 : results->getSetting("Run Type") == "Transient");
}

} // namespace yol
