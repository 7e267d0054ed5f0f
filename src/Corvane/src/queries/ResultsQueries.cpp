// Questions about results files and loaded cases.

#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/ForeignFiles.h"
#include "Corvane/src/queries/Queries.h"
#include "Corvane/src/regions/RegionHighlights.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

using Timesteps = std::map<int, trovdi::DITransientInfo>;

// A plain function in this namespace, so that the many answers below stay short.
std::string truth(bool value) {
    return IQHCorvane::truth(value);
}

std::string join(const Names& names) {
    return StringUtilities::vectorToString(names, ',');
}

// For questions about a single case or file. Further arguments are ignored, and an empty argument
// gives an empty name.
std::string first(const std::string& argument) {
    const Names arguments = IQHCorvane::splitArguments(argument);
    return arguments.empty() ? "" : arguments.front();
}

// The open results of a case, or of a file that a case was loaded from; null otherwise.
TROVDIImp* findResults(const std::string& caseOrFile) {
    // The name is resolved to a case object first, because the open results are found by the name
    // of the case and not by that of the file. A missing reader or an unknown name ends in null.
    const DataReader* reader = DataReader::instance();
    const ZAQObject* object = reader ? reader->getCaseObject(caseOrFile, true) : nullptr;
    return object ? DataReader::getDI("", object->getName()) : nullptr;
}

// Of a loaded case or of a file that nobody has opened yet.
Timesteps getTimesteps(const std::string& caseOrFile) {
    // Open results go first. For anything else the argument is taken as the name of a file and its
    // timesteps are asked of TROVDI. The map is returned by value, so callers may keep it.
    if (const TROVDIImp* results = findResults(caseOrFile))
        return results->getTransientInfoMap();
    return TROVDI::instance()->getTransientInfoMap(caseOrFile);
}

// The text starts with the name of the case, the flag for configurations and the current timestep.
// Then comes one line for each timestep, and two END lines close it. A case that isn't open gives
// an empty text.
std::string describeTimesteps(const std::string& caseName) {
    const TROVDIImp* results = findResults(caseName);
    if (!results)
        return "";
    std::string text = caseName + "\nSHOWCONFIGNAME = " + truth(results->hasMultiConfigurations()) + "\nTIMESTEPS:\n" +
                       std::to_string(results->getCurrentTimestep()) + "\n";
    // Phase and crank angle may be missing from a timestep. The marker for that is written as
    // "undef" so that it isn't taken for a number.
    const auto number = [](float value) {
        return value == trovdi::undefined ? std::string("undef") : StringUtilities::toString(value);
    };
    for (const auto& [timestep, info] : results->getTransientInfoMap()) {
        // 2 stands for a case that isn't transient, whatever its timesteps say; in a transient one
        // 1 is a full timestep and 0 one that isn't.
        const int kind = !results->isTransientCase() ? 2 : info.isFull ? 1 : 0;
        // The fields are told apart by position alone, so their order is part of the format. A
        // full timestep 10 at time 0.5 in configuration "Start", without phase and angle, gives a
        // line such as "10,10,0.5,1,0,Start,undef,undef".
        const Names fields = {std::to_string(timestep),
                              std::to_string(info.accumulatedTimestep),
                              StringUtilities::toString(info.time),
                              std::to_string(kind),
                              info.isAdded ? "1" : "0",
                              info.configurationName,
                              number(info.phase),
                              number(info.crankAngle)};
        text += join(fields) + "\n";
    }
    return text + "END\nEND\n";
}

// An empty argument asks for the current cases. The texts are joined in the order of the names.
std::string answerTransientInfo(const std::string& argument) {
    const Names cases = argument.empty() ? DataReader::getCurrentCaseList() : IQHCorvane::splitArguments(argument);
    Names texts;
    for (const std::string& name : cases)
        texts.push_back(describeTimesteps(name));
    return StringUtilities::vectorToString(texts, "\n");
}

// Open results know their final timestep. For a file that isn't open the timesteps are searched
// for the one marked final, and "-1" says that there is none.
std::string answerFinalState(const std::string& argument) {
    const std::string name = first(argument);
    if (const TROVDIImp* results = findResults(name))
        return std::to_string(results->getTimestepOfFinalState());
    for (const auto& [timestep, info] : getTimesteps(name))
        if (info.isFinalState)
            return std::to_string(timestep);
    return "-1";
}

// A single timestep with a defined angle is enough.
bool hasCrankAngles(const std::string& caseOrFile) {
    const Timesteps timesteps = getTimesteps(caseOrFile);
    return std::any_of(timesteps.begin(), timesteps.end(),
                       [](const auto& each) { return each.second.crankAngle != trovdi::undefined; });
}

std::string answerAllCrankAngles(const std::string& argument) {
    const Names cases = argument.empty() ? DataReader::getCurrentCaseList() : IQHCorvane::splitArguments(argument);
    // The test for an empty list is needed because all_of is true for an empty range, which would
    // answer "true" with no case loaded.
    return truth(!cases.empty() && std::all_of(cases.begin(), cases.end(), hasCrankAngles));
}

// Answers from the open results of the case or file in the argument; `otherwise` when they are not open.
IQHCorvane::QueryFunction ask(std::string (*question)(const TROVDIImp&), const char* otherwise) {
    // The function returned outlives this call, so it captures by value. Of `otherwise` that
    // copies just the pointer, so the text must live as long as the query does; the string
    // literals passed below do.
    return [=](const std::string& argument) {
        // An empty argument goes straight to `otherwise` without a search.
        const TROVDIImp* results = argument.empty() ? nullptr : findResults(first(argument));
        return results ? question(*results) : std::string(otherwise);
    };
}

// Zero, negative values and NaN all give "0", since the comparison is false for each of them.
std::string positiveOrZero(double value) {
    return value > 0 ? StringUtilities::toString(value) : "0";
}

// The four values are told apart by position: time offset, reference time, first timestep,
// reference timestep.
std::string answerBladeRowTimes(const TROVDIImp& results) {
    const trovdi::DITBRTimeInfo times = results.getTBRTimeInfo();
    return join({StringUtilities::toString(times.timeOffset), StringUtilities::toString(times.referenceTime),
                 std::to_string(times.firstTimestep), std::to_string(times.referenceTimestep)});
}

// One immersed domain is enough for "true".
std::string answerImmersedSolids(const TROVDIImp& results) {
    const auto& domains = results.getDomainInfoMap();
    return truth(
        std::any_of(domains.begin(), domains.end(), [](const auto& domain) { return domain.second.isImmersed; }));
}

// Gives the files that belong to the first argument. The query for multiple configurations splits
// this answer again.
std::string answerConfigurations(const std::string& argument) {
    const Names arguments = IQHCorvane::splitArguments(argument);
    return arguments.empty() ? "" : join(TROVDI::getMultiConfigurationFileList(arguments[0]));
}

std::string answerFileDomains(const std::string& argument) {
    const Names arguments = IQHCorvane::splitArguments(argument);
    try {
        // The names are read from the file itself, so it need not be loaded. A failure to read it
        // answers like a file without domains.
        return arguments.empty() ? "" : join(TROVDI::getDomainNameList(arguments[0]));
    } catch (const trovdi::DIFailure&) { // a load will tell why
        return "";
    }
}

// The arguments are domains. The search ends at the first one with values on its faces, and
// domains without open results are passed over.
std::string answerFaceData(const std::string& argument) {
    for (const std::string& domain : IQHCorvane::splitArguments(argument)) {
        const TROVDIImp* results = DataReader::getDI(domain, "");
        if (results && hasValuesOnFaces(*results))
            return truth(true);
    }
    return truth(false);
}

// Takes the name of the setting and then the case or file. Without the second argument nothing is
// looked up and the answer is empty.
std::string answerSetting(const std::string& argument) {
    const Names arguments = IQHCorvane::splitArguments(argument);
    const TROVDIImp* results = arguments.size() > 1 ? findResults(arguments[1]) : nullptr;
    return results ? results->getSetting(arguments[0]) : "";
}

// Phases of a kind in all open cases.
IQHCorvane::QueryFunction phases(int kind) {
    // The kind is fixed when the query is registered: 1 for the fluid list and 2 for the solid
    // list. The set merges phases that occur in several cases.
    return [=](const std::string&) {
        std::set<std::string> names;
        for (const std::string& name : DataReader::getCurrentCaseList())
            if (const TROVDIImp* results = findResults(name))
                for (const std::string& phase : results->getPhases(kind, ""))
                    names.insert(phase);
        return StringUtilities::setToString(names, ',');
    };
}

// The last argument is the domain and the ones before it are the regions, so a single argument
// means a domain with an empty list of regions.
std::string answerHighlight(const std::string& argument) {
    Names regions = IQHCorvane::splitArguments(argument);
    const std::string domain = regions.empty() ? "" : regions.back();
    // Calling pop_back on an empty vector is undefined, hence the test.
    if (!regions.empty())
        regions.pop_back();
    return truth(pregenerateRegionHighlights(regions, domain));
}

} // namespace

void registerResultsQueries() {
    const std::pair<const char*, IQHCorvane::QueryFunction> queries[] = {
        {"results file count",
         [](const std::string&) {
             // Without open results the count is 0, and TROVDI isn't asked.
             return std::to_string(DataReader::getDI() ? TROVDI::instance()->getFileCount() : 0);
         }},
        {"transient info", answerTransientInfo},
        {"timestep of final state", answerFinalState},
        {"is file ICE", [](const std::string& argument) { return truth(hasCrankAngles(first(argument))); }},
        {"are all cases ICE", answerAllCrankAngles},
        {"is file TBR", ask([](const TROVDIImp& r) { return truth(r.isTBRCase()); }, "false")},
        {"is TBR FC complete", ask([](const TROVDIImp& r) { return truth(r.getTBRTimeInfo().complete); }, "false")},
        {"tbr transient info", ask(answerBladeRowTimes, "")},
        {"tbr time period", ask([](const TROVDIImp& r) { return positiveOrZero(r.getTBRTimeInfo().period); }, "false")},
        {"tbr number of timesteps from file",
         ask([](const TROVDIImp& r) { return positiveOrZero(r.getTBRTimeInfo().timestepsPerPeriod); }, "false")},
        {"tbr maximum period phase",
         ask([](const TROVDIImp& r) { return std::to_string(r.getTBRTimeInfo().maximumPhase); }, "false")},
        {"does file have immersed solids", ask(answerImmersedSolids, "false")},
        {"does file have multi configurations",
         [](const std::string& argument) {
             // Several files mean several configurations at once. A single file still has to be
             // asked, because it may hold more than one itself.
             const Names files = IQHCorvane::splitArguments(answerConfigurations(argument));
             return truth(files.size() > 1 ||
                          (files.size() == 1 && TROVDI::getConfigurationNames(files[0]).size() > 1));
         }},
        {"domains have face data", answerFaceData},
        {"get expert param value", answerSetting},
        {"fluid list", phases(1)},
        {"solid list", phases(2)},
        {"results file type", [](const std::string& argument) { return ForeignFiles::getFileType(first(argument)); }},
        {"results file has units",
         [](const std::string& argument) {
             const std::string file = first(argument); // the converter finds the units of what it reads
             // The type is tested first, so a convertible file isn't asked for units at all.
             return truth(ForeignFiles::getFileType(file) == "Convertible" || TROVDI::doesFileHaveUnits(file));
         }},
        {"results file configurations", answerConfigurations},
        {"results file domains", answerFileDomains},
        {"pregenerate highlight", answerHighlight},
    };
    // Each name becomes the key of its query. The table itself is needed just until this loop
    // ends.
    for (const auto& [name, function] : queries)
        IQHCorvane::registerQueryFunction(name, function);
}

} // namespace yol
