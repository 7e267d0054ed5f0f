// Timesteps of cases: further ones from other files, changing them, and keeping several cases in step.

#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/TimestepMatch.h"
#include "Corvane/src/store/RunRanges.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerUpdateSentry.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <cstdlib>

namespace yol {

using CaseObjects::set;

namespace {

// In any order.
std::set<std::string> getDomainNames(const std::string& file) {
    const Names names = TROVDI::getDomainNameList(file);
    return {names.begin(), names.end()};
}

// An empty name stays empty when there is no reader object.
std::string nameOrActiveCase(const std::string& caseName) {
    const ZAQObject* reader = CaseObjects::findReader();
    return caseName.empty() && reader ? reader->getValue("Active Case Name") : caseName;
}

// A count that isn't known fits any other.
bool haveEqualMeshes(const std::vector<int>& a, const std::vector<int>& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](int one, int other) { return one <= 0 || other <= 0 || one == other; });
}

} // namespace

// Those that were added so far come back when the user stops what changes them.
void DataReader::keepAddedTimesteps(const std::string& caseName) {
    const std::map<int, trovdi::DITransientInfo> before = getDI("", caseName)->getTransientInfoMap();
    ZAQInterface::instance()->keepWayBack([=] {
        // Asked for anew, as the data interface may be another one by the time this runs.
        TROVDIImp& results = *getDI("", caseName);
        // A copy, because the loops below change the map of the results.
        const std::map<int, trovdi::DITransientInfo> stopped = results.getTransientInfoMap();
        for (const auto& [number, timestep] : stopped)
            if (timestep.isAdded && !before.contains(number))
                results.removeTimestep(number);
        for (const auto& [number, timestep] : before)
            if (timestep.isAdded && !stopped.contains(number))
                results.addTimestep(timestep);
        for (const auto& [number, timestep] : stopped)
            RunRanges::instance().forgetTimestep(caseName, number);
        VariableUtilities::markResults(results.getVariableInfoMap());
    });
}

// First come all the checks, then the change, then the objects and observers. A file that is
// refused has thus changed nothing: it must exist, be of the solver's type like that of the case,
// and agree with it in domains and node counts.
void DataReader::addTimestep(const std::string& fileName, const std::string& wantedCase, bool ignoreDuplicates) {
    const std::string caseName = nameOrActiveCase(wantedCase);
    const auto fail = [&](const char* text, const std::string& argument) {
        return file::error(UserMsg(text).arg(argument));
    };
    const std::string caseFile = getFileForCase(caseName);
    // A path that doesn't exist as given gets a second try through getFilePath(). The message
    // names what the caller has passed.
    const std::string file = YOLFile::exists(fileName) ? fileName : YOLFile::getFilePath(fileName);
    if (!YOLFile::exists(file))
        throw fail("Cannot add timestep. File not found:\n %1", fileName);
    TROVDIImp* results = getDI("", caseName);
    if (!results)
        throw data::error(UserMsg("Cannot add timesteps. Please load a results file first."));
    if (const std::string type = TROVDI::getFileType(caseFile); type != "TROV5")
        throw data::error(UserMsg("Timestep addition is not supported for %1 results.").arg(type));
    if (TROVDI::getFileType(file) != "TROV5")
        throw fail("Cannot add timestep. File is not TROV-Solver results:\n %1", file);
    // Copied before the change, so that the variables which the new file brings can be told from
    // the others afterwards.
    const std::map<std::string, trovdi::DIVariableInfo> before = results->getVariableInfoMap();
    const bool isAdded = trovdi::readFor(UserMsg("Cannot add timestep of file:\n %1\n%2").arg(file), [&] {
        // A file that lists no domains is let through here and left to the comparison of node
        // counts.
        if (const std::set<std::string> domains = getDomainNames(file);
            !domains.empty() && domains != getDomainNames(caseFile))
            throw fail("Cannot add timestep. Domain list is different in file:\n %1", file);
        if (!haveEqualMeshes(TROVDI::getNumberOfNodes(caseFile), TROVDI::getNumberOfNodes(file)))
            throw fail("Cannot add timestep. Number of nodes is different in file:\n %1", file);
        const trovdi::DITransientInfo info = TROVDI::getTransientInfo(file);
        // A duplicate ends the whole call quietly: no way back is recorded, and the observers hear
        // nothing.
        if (ignoreDuplicates && results->getTransientInfoMap().contains(info.timestep))
            return false;
        keepAddedTimesteps(caseName);
        results->addTimestep(info);
        // This goes for every added timestep of the case, not just for the new one.
        for (const auto& [number, timestep] : results->getTransientInfoMap())
            if (timestep.isAdded)
                RunRanges::instance().forgetTimestep(caseName, number);
        return true;
    });
    if (!isAdded)
        return;
    VariableUtilities::Options options;
    options.keepsSettings = true;
    for (const auto& [name, variable] : results->getVariableInfoMap())
        if (!before.contains(name))
            VariableUtilities::createVariableZAQObject(variable, options);
    VariableUtilities::markResults(results->getVariableInfoMap());
    CaseUpdates::writeTimesteps(*CaseObjects::findCase(caseName), *results);
    tell(&CaseObserver::timestepsListed);
}

// Timesteps that belong to the results file itself can't be removed. The case object and the
// observers learn of the change last, when the results and the variables are up to date.
void DataReader::removeTimestep(int timestep, const std::string& wantedCase) {
    const std::string caseName = nameOrActiveCase(wantedCase);
    const auto fail = [&](const char* text) { return data::error(UserMsg(text).arg(timestep)); };
    TROVDIImp* results = getDI("", caseName);
    if (!results)
        throw data::error(UserMsg("Cannot remove timesteps. Please load a results file first."));
    // Negative numbers are no timesteps: -1 asks for the final state.
    if (timestep < 0)
        throw fail("Cannot remove timestep %1: it is no valid timestep number.");
    const auto& timesteps = results->getTransientInfoMap();
    const auto found = timesteps.find(timestep);
    if (found == timesteps.end())
        throw fail("Cannot remove timestep %1: it has not been added yet.");
    if (!found->second.isAdded)
        throw fail("Cannot remove timestep %1: only added timesteps can be removed.");
    // The timestep on display must be left before it goes, so the case moves to its final state
    // first.
    if (results->getCurrentTimestep() == timestep)
        changeTimestepByCase(-1, caseName, false);
    // Still before the removal, or the record would lack the very timestep that is to come back.
    keepAddedTimesteps(caseName);
    results->removeTimestep(timestep);
    RunRanges::instance().forgetTimestep(caseName, timestep);
    CaseObjects::deleteObjects(VariableUtilities::getVariablesToUnload()); // that it alone has had
    VariableUtilities::markResults(results->getVariableInfoMap());
    CaseUpdates::writeTimesteps(*CaseObjects::findCase(caseName), *results);
    tell(&CaseObserver::timestepsListed);
}

// As master, the file is only written into the reader object, and the request goes out without any
// name. load() then passes it to reload(), which finds the file there if cases are kept in step.
// Otherwise just the given file is loaded, or again all if its name is empty.
void DataReader::changeTimestep(int timestep, const std::string& fileName, bool setMasterFile, bool quiet) {
    const ViewerUpdateSentry oneChange;
    const QuietChange quietly(quiet);
    if (setMasterFile && !fileName.empty())
        set(CaseObjects::getReader(), "Master Results File", fileName);
    load({.fileName = setMasterFile ? "" : fileName, .timestep = std::to_string(timestep)});
}

// With the name of a case the request doesn't get to reload(), so the other cases stay at the
// timesteps they show.
void DataReader::changeTimestepByCase(int timestep, const std::string& caseName, bool quiet) {
    const ViewerUpdateSentry oneChange;
    const QuietChange quietly(quiet);
    load({.caseName = caseName, .fileName = getFileForCase(caseName), .timestep = std::to_string(timestep)});
}

// --- Several cases in step

void DataReader::reload(const LoadRequest& request) {
    ZAQObject& reader = CaseObjects::getReader();
    const bool append = keepsOthers(request);
    // Any mode but "Off" keeps the cases in step, an empty one too.
    const bool isSynchronised = append && reader.getValue("Timestep Sync Mode") != "Off";
    std::string masterFile = isSynchronised ? reader.getValue("Master Results File") : "";
    if (masterFile.empty())
        masterFile = reader.getValue("Current Results File");
    if (masterFile.empty())
        throw internal::error(UserMsg("Can't resolve filename to load."));

    const std::string activeName = reader.getValue("Active Case Name");
    const ZAQObject* active = CaseObjects::findCase(activeName);
    // The active case is the master unless it shows another file than the one that leads. Then the
    // case with that file takes its place.
    if (!active || (isSynchronised && active->getValue("Current Results File") != masterFile))
        active = getCaseObject(masterFile, true);
    const std::string master = active ? active->getName() : activeName;
    LoadRequest own = request;
    own.caseName = master;
    own.fileName = masterFile;
    // Must stand before the timestep is filled in below. Only when the request leaves it open may
    // a neighbour be taken in place of one that the results lack.
    own.takesNearestTimestep = own.timestep.empty();
    if (own.timestep.empty())
        own.timestep = (active ? active : &reader)->getValue("Current Timestep");
    own.appendResults = append ? "true" : "false";
    if (!append) {
        load(own);
        return;
    }

    TimestepMatch match;
    // Text that is no number counts as timestep 0.
    const int wanted = std::atoi(own.timestep.c_str());
    const TROVDIImp* masterResults = getDI("", master);
    // If the master lacks the timestep nothing is loaded at all, as the others would otherwise
    // move on without it.
    if (isSynchronised && masterResults && !match.setMaster(master, wanted)) {
        Shortfalls::report({CaseObjects::describeMissingTimestep(wanted, master), errorType::warning});
        return;
    }
    std::vector<LoadRequest> loads;
    for (ZAQObject* object : CaseObjects::getCases()) {
        LoadRequest each = own;
        each.caseName = object->getName();
        each.fileName = object->getValue("Current Results File");
        TROVDIImp* results = getDI("", each.caseName);
        if (each.caseName != master) {
            // Each other case keeps the timestep it shows, unless it is kept in step: then it gets
            // the one that matches the master's.
            each.timestep = object->getValue("Current Timestep");
            if (isSynchronised && masterResults && results)
                each.timestep = std::to_string(match.find(each.caseName));
            // If the master goes to 20 and the match for this case is the 10 it shows already, it
            // isn't read again. Without synchronisation this leaves out all other cases that have
            // results. A request without a timestep is a true reload and skips none.
            if (results && !request.timestep.empty() && each.timestep == object->getValue("Current Timestep"))
                continue; // it shows that already
        }
        // Only the first request in the list may clear objects, whichever case it is for.
        each.clearsObjects &= loads.empty();
        loads.push_back(std::move(each));
    }
    // The master becomes the active case, wherever it stands in the order of loading.
    loadTogether(loads, master);
}

} // namespace yol
