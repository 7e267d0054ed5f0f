/*
 * Keeps a loaded case in step with a running solver. The case is loaded from its definition file,
 * then take adds results files one at a time, and replaceBy puts the final file in its place.
 * Before new files are added, findResults tells whether the case is still the one of the
 * definition file, as others may replace it through the same reader. takenFiles_ remembers what
 * was added, so that a case which was loaded anew gets its timesteps back.
 */
#include "Corvane/src/session/MonitoredCase.h"

#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/KeptTimestep.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/warn.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <ranges>

namespace yol {

MonitoredCase::MonitoredCase(DataReader& reader, std::string caseName, std::string definitionFile)
    : reader_(reader), name_(std::move(caseName)), definitionFile_(std::move(definitionFile)) {}

TROVDIImp* MonitoredCase::findResults() const {
    // The name alone isn't enough: another file may have been loaded under it, and then this is
    // null.
    return DataReader::getFileForCase(name_) == definitionFile_ ? DataReader::getDI("", name_) : nullptr;
}

bool MonitoredCase::load() {
    reader_.replaceCase(name_, definitionFile_); // also when an earlier run has left its steps in the case
    TROVDIImp* results = findResults();
    if (!results)
        return false;
    results->startSolutionMonitoring();
    CaseUpdates::writeTimesteps(*CaseObjects::findCase(name_), *results);
    return true;
}

bool MonitoredCase::take(const std::string& resultsFile, bool showLatest) {
    // Comes first, as a case that was loaded anew needs its earlier files before the next one.
    // With a and b taken and the case reloaded, take(b) adds both again here, finds b known below,
    // and returns true without adding it twice.
    const bool isBack = takeBackLostFiles();
    const bool isKnown = !takenFiles_.empty() && takenFiles_.back() == resultsFile;
    const bool isNew = !isKnown && addFiles({resultsFile});
    if (isNew)
        takenFiles_.push_back(resultsFile);
    if (showLatest && (isNew || isBack))
        showLatestTimestep();
    else
        CaseUpdates::updateObjects();
    return isKnown || isNew;
}

// The case must exist. The counts from before tell whether region and variable objects have to be
// made again.
bool MonitoredCase::addFiles(const std::vector<std::string>& files) {
    TROVDIImp& results = *findResults();
    const size_t variableCount = results.getVariableInfoMap().size();
    const size_t surfaceCount = results.getSurfaceInfoMap().size();
    bool hasGrown = false;
    for (const std::string& file : files)
        hasGrown |= results.updateFromResultsFile(file);
    if (hasGrown) {
        const std::set<std::string> domains = reader_.getLoadedDomains(name_);
        if (results.getSurfaceInfoMap().size() != surfaceCount)
            RegionUtilities::createRegionZAQObjects(results, domains);
        if (results.getVariableInfoMap().size() != variableCount) {
            VariableUtilities::createVariableObjects(name_, results, true);
        }
        VariableUtilities::markResults(results.getVariableInfoMap());
        CaseUpdates::writeTimesteps(*CaseObjects::findCase(name_), results);
    }
    // Closes the step also when no file could be added.
    results.endDataStep();
    return hasGrown;
}

// When the definition file was loaded anew, by the user or after a load that failed, it has come without them.
bool MonitoredCase::takeBackLostFiles() {
    // No timesteps although files were taken is the sign of a fresh load.
    TROVDIImp* results = findResults();
    if (!results || takenFiles_.empty() || !results->getTransientInfoMap().empty())
        return false;
    results->startSolutionMonitoring();
    return addFiles(takenFiles_);
}

static std::map<int, std::string> findTimesteps(const std::vector<std::string>& resultsFiles) {
    std::map<int, std::string> files;
    for (const std::string& file : resultsFiles)
        try {
            // The map sorts by timestep; of two files with the same one, the later in the list
            // stays.
            files[TROVDI::getTransientInfo(file).timestep] = file;
        } catch (const trovdi::DIFailure&) { // it has gone, or isn't finished
        }
    return files;
}

void MonitoredCase::bringBack(const std::vector<std::string>& resultsFiles, const Before& before) {
    std::map<int, std::string> files = findTimesteps(resultsFiles);
    // If 20 was shown and {10, 20} were there, a file for 30 is left out. If the file for 20 has
    // gone, 10 and 30 both stay, and KeptTimestep chooses.
    if (files.contains(before.shown))
        std::erase_if(files, [&](const auto& entry) { return !before.timesteps.contains(entry.first); });
    const auto ofFiles = std::views::values(files);
    if (!findResults() || !addFiles({ofFiles.begin(), ofFiles.end()}))
        return;
    const auto [timestep, warning] = KeptTimestep(before.shown).findIn(name_);
    if (warning)
        warn(*warning);
    reader_.changeTimestepByCase(timestep, name_, false);
}

// Cases that are kept in step follow it, if it is the one that leads them.
void MonitoredCase::showLatestTimestep() {
    // The last key is the highest timestep. There must be one, so callers come here only after
    // files were added.
    const int timestep = findResults()->getTransientInfoMap().rbegin()->first;
    const ZAQObject& settings = CaseObjects::getReader();
    const std::string master = settings.getValue("Master Results File");
    if (settings.getValue("Active Case Name") == name_ && (master.empty() || master == definitionFile_))
        reader_.changeTimestep(timestep, "", false, false);
    else
        showBesideActiveCase(timestep);
}

// The user has loaded another one since: what he computes means that.
void MonitoredCase::showBesideActiveCase(int timestep) const {
    // Read before the timestep changes, because this case is activated only for the moment.
    const std::string active = CaseObjects::getReader().getValue("Active Case Name");
    reader_.changeTimestepByCase(timestep, name_, true);
    ZAQInterface::instance()->clearUndoStacks();
    CaseUpdates::activateCase(active);
    CaseUpdates::updateObjects();
}

bool MonitoredCase::replaceBy(const std::string& finalFile) {
    reader_.replaceCase(name_, finalFile);
    if (DataReader::getFileForCase(name_) == finalFile)
        return true;
    // A failed load may have left the definition file without its steps; they are added again, and
    // the latest is shown.
    if (takeBackLostFiles())
        showLatestTimestep();
    return false;
}

void MonitoredCase::release() {
    if (TROVDIImp* results = findResults())
        results->stopSolutionMonitoring();
}

} // namespace yol
