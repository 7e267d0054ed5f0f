#include "Corvane/src/store/SeenTimesteps.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/LooseValues.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Geometry/GeometryTypes.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

namespace {

Reads::Fact factOf(const std::string& caseName) {
    return Reads::named("seen timesteps", caseName);
}

trovdi::DIVarRanges readRanges(const std::string& variable, const std::string& domain, int timestep,
                               TROVDIImp& results) {
    trovdi::DIVarRanges ranges;
    ranges.isValid = false;
    const auto locations = static_cast<VarLocation>(results.getVariableLocationFlags(variable));
    try {
        if (includes(locations, VarLocation::Element)) {
            const trovdi::DISetValues elements = results.readElementVariable(variable, domain, timestep);
            for (const auto& [set, values] : elements.sets)
                ranges.merge(trovdi::DIVarRanges::of(values, elements.components));
        }
        if (!ranges.isValid && includes(locations, VarLocation::Vertex)) {
            trovdi::DIFieldData vertices = results.readVertexVariable(variable, domain, timestep);
            if (const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(domain))
                forgetLooseValues(vertices, *mesh);
            ranges = trovdi::DIVarRanges::of(vertices.values, vertices.components);
        }
    } catch (const trovdi::DIFailure& failure) {
        ErrorReporter::instance().reportError(
            {UserMsg("The range of %1 leaves out timestep %2:\n %3").arg(variable).arg(timestep).arg(failure.getText()),
             errorType::warning, failure.getPlace()});
    }
    return ranges;
}

trovdi::DIVarRanges readRanges(const std::string& variable, int timestep, TROVDIImp& results) {
    trovdi::DIVarRanges all;
    all.isValid = false;
    for (const std::string& domain : DataStorage::instance()->getLoadedDomainsForCase(results.getCaseName()))
        all.merge(readRanges(variable, domain, timestep, results));
    return all;
}

} // namespace

SeenTimesteps& SeenTimesteps::instance() {
    static SeenTimesteps timesteps;
    return timesteps;
}

void SeenTimesteps::begin(const std::string& caseName) {
    timesteps_.erase(caseName);
    known_.clear(); // all may be in other units now
    Reads::changed(factOf(caseName));
}

void SeenTimesteps::add(const std::string& caseName, const std::set<int>& timesteps) {
    std::set<int>& seen = timesteps_[caseName];
    const size_t before = seen.size();
    seen.insert(timesteps.begin(), timesteps.end());
    if (seen.size() > before)
        Reads::changed(factOf(caseName));
}

void SeenTimesteps::set(const Timesteps& timesteps) {
    const Timesteps before = std::exchange(timesteps_, timesteps);
    for (const auto& [caseName, seen] : before)
        if (timesteps_[caseName] != seen)
            Reads::changed(factOf(caseName));
}

trovdi::DIVarRanges SeenTimesteps::findRanges(const std::string& variable, TROVDIImp& results) {
    const std::string caseName = results.getCaseName();
    Reads::note(factOf(caseName));
    const std::set<int>& seen = timesteps_[caseName];
    ProgressTracker progress(UserMsg("Reading the range of %1").arg(variable), false);
    progress.add("Timesteps", 1, static_cast<int>(seen.size()));
    progress.start("Timesteps");
    trovdi::DIVarRanges ranges;
    ranges.isValid = false;
    for (const int timestep : seen) {
        progress.throwWhenAborted();
        const Place place{caseName, variable, timestep};
        if (!known_.contains(place))
            known_[place] = readRanges(variable, timestep, results);
        ranges.merge(known_[place]);
        progress.increment();
    }
    return ranges;
}

} // namespace yol
