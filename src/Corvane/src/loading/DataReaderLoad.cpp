// The ways into a load.

#include "Corvane/src/loading/CaseLoad.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/regions/RegionHighlights.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/Meanwhile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerUpdateSentry.h"
#include "yol/ZAQCore/ZAQInterface.h"

#include <filesystem>

namespace yol {

namespace {

bool timestepChangeInProgress = false;

std::string firstNotEmpty(const std::string& a, const std::string& b) {
    return a.empty() ? b : a;
}

} // namespace

bool DataReader::isTimestepChangeInProgress() {
    return timestepChangeInProgress;
}

// The old value goes into before_, and the flag can only be raised here, not lowered. So a change
// that isn't quiet stays quiet inside a quiet one, and the destructors put back the values in
// reverse order.
DataReader::QuietChange::QuietChange(bool isQuiet)
    : before_(std::exchange(timestepChangeInProgress, timestepChangeInProgress || isQuiet)) {}

DataReader::QuietChange::~QuietChange() {
    timestepChangeInProgress = before_;
}

// Picks one of four ways: without any name all goes to reload(), a file with several
// configurations to loadConfigurations(), a forced file that several cases show to loadTogether(),
// and the rest is a single CaseLoad. The first three come back here with requests that name more,
// until each ends in a single run.
void DataReader::load(const LoadRequest& request) {
    if (request.caseName.empty() && request.fileName.empty()) {
        reload(request);
        return;
    }
    CaseLoad::requireReadable(request.fileName);
    if (loadConfigurations(request))
        return;
    // Without a data interface there is nothing to add the case to, whatever the request says.
    const bool appends = keepsOthers(request) && getDI() != nullptr;
    std::vector<LoadRequest> loads; // by force, a file is read again wherever it is shown
    // Only for a request without a case name. The ones made here carry a name, so they don't get
    // into this branch again when loadTogether() hands them back.
    if (appends && request.isForced && request.caseName.empty())
        for (const ZAQObject* object : CaseObjects::getCases())
            if (object->getValue("Current Results File") == request.fileName) {
                loads.push_back(request);
                loads.back().caseName = object->getName();
                loads.back().takeStandardUnits();
            }
    // With just one such case the request goes on as it came, still without the name of that case.
    if (loads.size() > 1) {
        loadTogether(loads, CaseObjects::getReader().getValue("Active Case Name"));
        return;
    }
    // Must be asked before the run, which may open the case itself.
    const bool wasOpen = TROVDI::instance()->isInitialized(request.caseName);
    // Shared, because the way back and reloaded_ hold on to it after this function has returned.
    const auto single = std::make_shared<CaseLoad>(*this, request, appends);
    single->run();
    ZAQInterface::instance()->keepWayBack([single] { single->takeBack(); }, single->getPlaceBefore());
    if (isReloading_ && wasOpen)
        reloaded_.push_back(single);
}

// What the next load of the user shall do says nothing of cases that are open: to show another timestep of one costs
// none of them.
bool DataReader::keepsOthers(const LoadRequest& request) {
    // What the request says outright goes first. Otherwise, with two files open, another timestep
    // of one case keeps both, even if "Append Results" is off; with one file open that option
    // decides.
    if (!request.appendResults.empty())
        return StringUtilities::isTrue(request.appendResults);
    const TROVDI& data = *TROVDI::instance();
    const bool isOfOpen = !request.isOfUser && (request.fileName.empty() || data.isInitialized(request.caseName));
    return (isOfOpen && data.getFileCount() > 1) || CaseObjects::getReader().getBoolValue("Append Results");
}

// Runs CaseLoad directly and not through load(), so no configurations are split up and no further
// way back is recorded. The data interface is asked for anew in each round: if nothing is open the
// first case starts afresh and the next ones are appended to it.
bool DataReader::loadAgain(const std::vector<LoadRequest>& cases) {
    const Meanwhile restoring(isRestoring_, true);
    bool areAllBack = true;
    for (const LoadRequest& each : cases) {
        CaseLoad(*this, each, getDI() != nullptr).run();
        if (!TROVDI::instance()->isInitialized(each.caseName)) {
            CaseObjects::deleteObjects({getCasePath(each.caseName)});
            areAllBack = false;
        }
    }
    return areAllBack;
}

// Loads one after the other with isReloading_ set, so that load() collects in reloaded_ the cases
// that were open before. The active case is chosen and the objects are updated once after the last
// of them.
void DataReader::loadTogether(const std::vector<LoadRequest>& loads, const std::string& activeCase) {
    const ViewerUpdateSentry oneChange;
    const Meanwhile reloading(isReloading_, true);
    // What an earlier call has left must not be taken back by an interrupt of this one.
    reloaded_.clear();
    try {
        for (const LoadRequest& each : loads)
            try {
                load(each);
            } catch (const Error& error) { // a missing file doesn't keep the others from it
                ErrorReporter::instance().reportError(error);
                if (!TROVDI::instance()->isInitialized(each.caseName)) // a state has named it
                    CaseObjects::deleteObjects({getCasePath(each.caseName)});
                CaseUpdates::writeCaseList();
            }
        CaseUpdates::activateCase(activeCase);
        const KnownTroubles knownTroubles; // none when whole cases were read
        if (!isTimestepChangeInProgress())
            CaseUpdates::updateObjects();
        redrawRegionHighlights("");
    } catch (const Interrupt&) { // else some cases would be ahead of the others
        // From the last to the first, so each is taken back from the state that its own run has
        // left.
        for (; !reloaded_.empty(); reloaded_.pop_back())
            reloaded_.back()->takeBack();
        throw;
    }
    reloaded_.clear();
}

// False means that nothing was loaded and load() goes on with the request itself. An open case
// that the request names is one configuration already, and isn't split again.
bool DataReader::loadConfigurations(const LoadRequest& request) {
    const TROVDI& data = *TROVDI::instance();
    if (request.fileName.empty() || (!request.caseName.empty() && data.isInitialized(request.caseName)))
        return false;
    ZAQObject& readerObject = CaseObjects::getReader();
    const std::string option =
        firstNotEmpty(request.multiConfiguration, readerObject.getValue("Multi Configuration File Load Option"));
    // This also ends the recursion: loadNext calls load(), which comes here again, but then with a
    // configuration set or with "Last Case" as the option.
    if (option != "Separate Cases" || !request.configuration.empty())
        return false;
    const std::vector<std::string> files = TROVDI::getMultiConfigurationFileList(request.fileName);
    const ZAQObject* known = request.caseName.empty() ? nullptr : CaseObjects::findCase(request.caseName);
    if (files.size() < 2 && known && !known->getValue("Current Configuration Name").empty())
        return false; // a state's case, which is one of them
    // The bases within the file are asked for only when there are no separate files. So just one
    // of the two loops below has anything to do.
    const Names bases = files.size() < 2 ? TROVDI::getConfigurationNames(request.fileName) : Names();
    if (files.size() < 2 && bases.empty())
        return false;

    // One request serves all rounds, and loadNext alters it: the first configuration follows the
    // wish to append or replace, the others are always appended, or each would push out the one
    // before. For the same reason objects are cleared in the first round only.
    LoadRequest each = request;
    if (request.isOfUser && request.caseName.empty())
        each.takeStandardUnits();
    bool appends =
        StringUtilities::isTrue(firstNotEmpty(request.appendResults, readerObject.getValue("Append Results")));
    const auto loadNext = [&](const std::string& source) {
        // A case that shows it is read anew, unless the user wants one more.
        const std::string name = data.getCaseName(source, true, true, true);
        // Looks at the request and not at the copy, whose appendResults is "true" after the first
        // round.
        const ZAQObject* shown = request.appendResults.empty() ? CaseObjects::findCase(name) : nullptr;
        const bool isAgain = shown && shown->getValue("Current Results File") == each.fileName;
        each.caseName = isAgain ? name : data.getCaseName(source, !appends, true, true);
        load(each);
        each.appendResults = "true";
        each.clearsObjects = false;
        appends = true;
    };
    for (const std::string& name : bases) {
        each.multiConfiguration = option; // each case keeps to its base
        each.configuration = name;
        // The name is made up for the title of the case only: base "Fine" of "duct.cgns" becomes
        // "duct Fine.cgns", while the file that is read stays the one of the request.
        loadNext(std::filesystem::path(request.fileName).stem().string() + " " + name + ".cgns");
    }
    for (const std::string& file : bases.empty() ? files : Names()) {
        each.multiConfiguration = "Last Case";
        each.fileName = file;
        if (YOLFile::isRegularFile(file))
            loadNext(file);
        else
            warn(UserMsg("File '%1' does not exist.").arg(file));
    }
    return true;
}

void DataReader::announceState() const {
    tell(&CaseObserver::stateRead);
}

// Without a name or an existing file nothing happens and nothing is reported. Otherwise the final
// state of the file is read, by force, as the path may be the same as before.
void DataReader::replaceCase(const std::string& caseName, const std::string& fileName) {
    if (caseName.empty() || !YOLFile::exists(fileName))
        return;
    const LoadRequest request{.caseName = caseName, .fileName = fileName, .timestep = "-1", .isForced = true};
    const std::string active = CaseObjects::getReader().getValue("Active Case Name");
    if (active != caseName && TROVDI::instance()->isInitialized(caseName))
        loadTogether({request}, active); // the user has loaded another one since: what he computes means that
    else
        load(request);
}

} // namespace yol
