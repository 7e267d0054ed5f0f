/*
 * Finds the definitions of names whose meaning depends on the case, its current timestep or the
 * domain in scope. A lookup goes from the timestep's names to the definitions in the results, and
 * then, for cases with turbo components, to those of the machine's domains. An empty text means
 * "not found" throughout, which is what sends the search on to the next source. For many domains
 * at once, getNamesOfDomains evaluates one domain of each kind and spreads the values to the
 * others.
 */
#include "Corvane/src/variables/CaseExpressions.h"

#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/Environment.h"
#include "yol/Expressions/ExpressionEvaluator.h"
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
    // A timestep missing from the map keeps its number, and the other fields stay at their
    // defaults.
    if (const auto found = timesteps.find(shown.timestep); found != timesteps.end())
        shown = found->second;
    // A negative accumulated step counts as unknown: step 40 with 140 accumulated gives "140",
    // with -1 it gives "40".
    const std::string accumulated =
        std::to_string(shown.accumulatedTimestep >= 0 ? shown.accumulatedTimestep : shown.timestep);
    // The short names are defined by the long ones, so "t" needs a second lookup, of "Time", to
    // reach a value.
    ParamMap told{{"Time", StringUtilities::toString(shown.time) + " [" + getTimeUnits(results.getCaseName()) + "]"},
                  {"t", "Time"},
                  {"Accumulated Time Step", accumulated},
                  {"atstep", "Accumulated Time Step"},
                  {"Current Time Step", accumulated},
                  {"ctstep", "Current Time Step"},
                  {"Sequence Step", std::to_string(shown.timestep)},
                  {"sstep", "Sequence Step"}};
    // findOfCase prefers this map to the results, so an entry made here would hide the results'
    // own definition. Hence "Phase" and "omega" are added only where the results define none.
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

std::string findOfCase(const std::string& name, const TROVDIImp& results) {
    const ParamMap ofTimestep = getOfTimestep(results);
    const auto found = ofTimestep.find(name);
    return found == ofTimestep.end() ? results.getExpressionDefinition(name) : found->second;
}

static std::string getMaster(const std::string& domain) {
    return SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
}

std::string find(const std::string& name, const TROVDIImp& results) {
    if (std::string ofCase = findOfCase(name, results); !ofCase.empty())
        return ofCase;
    if (results.getTurboComponentInfoMap().empty())
        return ""; // asked for each domain, and there may be thousands
    // The domain in scope is asked first, by its master's path. If it isn't among the loaded ones,
    // or has no definition of its own, all loaded domains are asked together.
    const std::set<std::string> domains = DataStorage::instance()->getLoadedDomainsForCase(results.getCaseName());
    const std::string here = getMaster(ExpressionScope::getDomain());
    if (domains.contains(here)) // each rotor has a speed, and what stands still speaks of the first one's
        if (const std::string own = findOfMachine(name, results, {here}); !own.empty())
            return own;
    return findOfMachine(name, results, domains);
}

static std::string findDefinition(const std::string& name, const std::string& domain) {
    // The scope must stand before the name is looked up, as the same name can mean different
    // things in different domains. Anything but an expression gives an empty text.
    const ExpressionScope scope(domain);
    const expressions::Meaning meaning = expressions::findMeaning(name);
    return meaning.kind == expressions::Meaning::expression ? meaning.definition->definition : "";
}

// The list must not be empty, and its domains should share a case, since the results are taken
// from the first one's. The values returned stand in the order of this list.
GeometryInfoInterface::NamesOfDomains getNamesOfDomains(const Names& domains) {
    const TROVDIImp* results = OpenCases::getDI(getMaster(domains.front()), "");
    if (!results || results->getTurboComponentInfoMap().empty())
        return {};
    Names masters;
    std::ranges::transform(domains, std::back_inserter(masters), getMaster);
    // For each domain, the index of the one that stands for its kind. With {0, 1, 0} only domains
    // 0 and 1 are evaluated, and the third gets the value of the first.
    const std::vector<size_t> alike = RegionUtilities::findDomainsAlike(*results, masters);
    const std::set<size_t> kinds(alike.begin(), alike.end()); // few, however many domains there are
    GeometryInfoInterface::NamesOfDomains found;
    for (const char* name : {"Angular Velocity", "Reference Pressure"}) {
        std::map<size_t, std::string> definitions;
        for (const size_t kind : kinds)
            definitions[kind] = findDefinition(name, domains[kind]);
        const std::string first = definitions.begin()->second;
        // A name defined alike for all kinds is left out of the result, which also covers a single
        // kind and a name without any definition.
        if (std::ranges::all_of(definitions, [&](const auto& entry) { return entry.second == first; }))
            continue; // perhaps the user has one for all
        std::map<size_t, float> values;
        for (const auto& [kind, definition] : definitions) {
            // Each definition is evaluated within its own domain, because names inside it may
            // differ there too.
            const ExpressionScope scope(domains[kind]);
            values[kind] = float(ExpressionEvaluator::evalSingleValue(definition, name).convertToBase().getVal());
        }
        GeometryInfoInterface::ValuesOfDomains& ofName = found[name];
        // One set of dimensions, from the first kind's definition, serves all values, which are in
        // base units.
        ofName.dimensions = ExpressionEvaluator::getDimensions(first, name);
        std::ranges::transform(alike, std::back_inserter(ofName.values), [&](size_t kind) { return values.at(kind); });
    }
    return found;
}

} // namespace yol::CaseExpressions
