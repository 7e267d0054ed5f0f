// How a results file becomes a case, and how an open case shows another timestep.

#include "Corvane/src/loading/CaseLoad.h"

#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/loading/BladeRowTimesteps.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/FileWarnings.h"
#include "Corvane/src/loading/TimestepMatch.h"
#include "Corvane/src/loading/TypedNumbers.h"
#include "Corvane/src/regions/PostUserNameGenerator.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "Corvane/src/store/TimeUnits.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerUpdateSentry.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/withoutActions.h"

namespace yol {

using CaseObjects::set;

namespace {

void report(const MessageText& text, int type, const CodePlace& place = CodePlace::current()) {
    ErrorReporter::instance().reportError({text, type, place});
}

} // namespace

// An empty name passes, so callers can hand on what they got when a timestep has no file of its
// own to check.
void DataReader::CaseLoad::requireReadable(const std::string& file) {
    if (!file.empty() && !YOLFile::isRegularFile(file))
        throw data::error(UserMsg("File '%1' does not exist or is not readable.").arg(file));
}

std::set<std::string> DataReader::CaseLoad::getWantedDomains(const TROVDIImp& results) const {
    const int timestep = results.getCurrentTimestep();
    const auto& infos = results.getDomainInfoMap();
    // A domain with an empty set of timesteps counts as present at all of them. With sets {} and
    // {5}, timestep 7 is accepted because of the first; with {5} alone it is refused.
    if (std::none_of(infos.begin(), infos.end(), [&](const auto& entry) {
            return entry.second.timesteps.empty() || entry.second.timesteps.contains(timestep);
        }))
        throw data::error(UserMsg("No domains are available for timestep %1.").arg(timestep));
    // Relies on writeCase having made the case object. It has also stored the plan's domains
    // there, if any were given, so the value read below is either the new choice or the one kept
    // from before.
    ZAQObject& caseObject = *CaseObjects::findCase(plan_.caseName);
    set(caseObject, "Available Domains", StringUtilities::setToString(LoadPlan::getDomains(results), ','));
    return plan_.chooseDomains(results, caseObject.getValue("Domains to Load"));
}

void DataReader::CaseLoad::tellUnknownDomains(const TROVDIImp& results) const {
    const std::set<std::string> known = LoadPlan::getDomains(results);
    Names names;
    for (const std::string& path : known)
        names.push_back(StringUtilities::pathBaseName(path));
    // Whole paths are compared, but the message and its hint show base names only. An unknown name
    // is no error: the case is loaded already, and this only adds a warning.
    for (const std::string& path :
         CaseObjects::getDomainPaths(plan_.caseName, StringUtilities::stringToVector(plan_.domainsToLoad, ',')))
        if (const std::string name = StringUtilities::pathBaseName(path);
            !known.contains(path) && name != "All Domains")
            Shortfalls::report(
                {withNameHint(
                     UserMsg("All domains of '%1' are loaded: '%2' is none of them.").arg(plan_.fileName).arg(name),
                     name, names),
                 errorType::warning});
}

// Who adds a case may not know that its name is in use. In the window he has chosen the case whose results he replaces.
void DataReader::CaseLoad::tellReplacedFile() const {
    for (const LoadRequest& previous : before_.getCases())
        if (previous.caseName == plan_.caseName && previous.fileName != plan_.fileName && !RunningEngine::hasGui())
            warn(UserMsg("'%1' has been the name of '%2', which '%3' replaces. With another name both stay.")
                     .arg(plan_.caseName)
                     .arg(previous.fileName)
                     .arg(plan_.fileName));
}

// Has a solver done so with a file that is merely to show another timestep?
bool DataReader::CaseLoad::isWrittenAgain() const {
    const bool isWanted = plan_.isNewCase || plan_.isOtherFile || plan_.isOfUser || plan_.isForced;
    // `open` stays null when the file is to be read for another reason anyway, or while a state is
    // restored, and then the answer is no. Otherwise the data interface that is still open
    // compares its file, so this has to be asked before a load replaces it.
    const TROVDIImp* const open = isWanted || reader_.isRestoring_ ? nullptr : getDI("", plan_.caseName);
    return open && open->hasFileChanged();
}

// --- A case from scratch

Names DataReader::CaseLoad::findViewsOfGone() const {
    // One case is spared, since the new one steps into its place: the active case if the new case
    // has a new name, else the case with the same name.
    Names views;
    for (const std::string& name : before_.getNames())
        if (name != (plan_.isNewCase ? before_.getActiveCase() : plan_.caseName))
            std::ranges::copy(getViewsOfCase(name), std::back_inserter(views));
    return views;
}

// From here on the data interface serves the new file. When it can't, nothing has changed.
void DataReader::CaseLoad::openFile() {
    DIOpenOptions options = plan_.getOpenOptions();
    options.generator = std::make_unique<PostUserNameGenerator>(plan_.caseName);
    TROVDI& data = *TROVDI::instance();
    // The flag is set on the shared instance before initialize, and from `options` before they are
    // moved away.
    data.setLoadVarsFromNearestFullTimestepFlag(options.takeVariablesFromNearestFullTimestep);
    try {
        data.initialize(std::move(options), plan_.appends ? TROVDI::appendCase : TROVDI::replaceCases);
    } catch (const trovdi::DIFailure& failure) {
        // Passes on the place of the original failure, so that the report points there and not at
        // this line.
        throw file::error(UserMsg("Error reading file '%1':\n%2").arg(plan_.fileName).arg(failure.getText()),
                          failure.getPlace());
    }
    // Noted only once the file is open. At the next load, run() hands this to needsEverything,
    // which decides whether the file has to be read again; a failed attempt must not look like a
    // finished reading.
    reader_.readings_[plan_.caseName] = plan_.describeReading();
}

void DataReader::CaseLoad::writeCase(TROVDIImp& results) {
    ZAQObject& readerObject = CaseObjects::getReader();
    // A case that is there already keeps its object and with it the settings that aren't written
    // below.
    if (!CaseObjects::findCase(plan_.caseName))
        ZAQCoreAPI::instance()->processZAQ("DATA READER:\n  CASE:" + plan_.caseName + "\n  END\nEND\n", zaqUpdateLater);
    ZAQObject& caseObject = *CaseObjects::findCase(plan_.caseName);
    // The reader holds a copy of these for the case loaded last. "Current Case Name" holds a file,
    // not the name of the case: the source file where the plan has one, else the results file.
    for (ZAQObject* object : {&readerObject, &caseObject}) {
        set(*object, "Current Results File", plan_.fileName);
        set(*object, "Current Case Name", plan_.sourceFile.empty() ? plan_.fileName : plan_.sourceFile);
        set(*object, "Current File Type", plan_.fileType);
        set(*object, "Current Results File Version", std::to_string(results.getFileVersion()));
    }
    set(readerObject, "Active Case Name", plan_.caseName);
    set(readerObject, "Append Results", plan_.appends);
    set(caseObject, "Multi Configuration File Load Option", plan_.multiConfiguration);
    set(caseObject, "Construct Variables From Fourier Coefficients", plan_.constructFromFourier);
    set(caseObject, "File Has Multiple Configurations", results.hasMultiConfigurations());
    set(caseObject, "Case Is Transient", results.isTransientCase());
    // An empty value counts only if the user was asked anew, and then it clears the old choice.
    // Otherwise it means that the plan says nothing, and the case keeps what it had. The
    // platform's ID below follows the same rule.
    if (plan_.isAskedAnew || !plan_.domainsToLoad.empty())
        set(caseObject, "Domains to Load", plan_.domainsToLoad);
    if (plan_.isAskedAnew || !plan_.platformId.empty())
        set(caseObject, "Tovalin ID", plan_.platformId);
    for (const auto& [quantity, units] : plan_.fileUnits)
        if (!units.empty())
            set(caseObject, "File " + UnitDimensions::getQuantityFor(quantity) + " Units", units);
}

// Makes the domain objects and gives them geometry. Regions, variables and settings need these
// objects, so loadEverything calls this before all of those.
void DataReader::CaseLoad::buildDomains(TROVDIImp& results, const std::set<std::string>& domains) {
    RegionUtilities::createDomainZAQObjects(domains, results.getDomainInfoMap());
    std::vector<DomainGeometricZAQObject*> available;
    for (const std::string& path : domains) {
        auto* domain = dynamic_cast<DomainGeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
        // The cast gives null both for a missing object and for one of another type. The exception
        // ends the load, and run() then brings the former state back.
        if (!domain)
            throw internal::error(SystemMsg("Failed to make geometry for domain '%1'").arg(path));
        // The timestep comes first, as the domain is asked next whether it is available. One that
        // isn't gets no geometry, but is set pending like the rest.
        domain->setCurrentTimestep(results.getCurrentTimestep());
        if (domain->isAvailable())
            available.push_back(domain);
        domain->setPending();
    }
    DomainGeometricZAQObject::rebuildGeometries(
        available, CaseObjects::getReader().getBoolValue("Load Domain Geometry On Demand"));
    reader_.loadedDomains_ = CaseUpdates::updateDomainGroups();
}

// Surfaces and clouds that only another configuration has get their objects too. Else it would depend on the timesteps
// that were shown whether a plot or a state finds them.
void DataReader::CaseLoad::createRegions(TROVDIImp& results, const std::set<std::string>& domains) const {
    const int shown = results.getCurrentTimestep();
    std::map<std::string, int> configurations; // with a timestep of each
    if (results.hasMultiConfigurations())
        for (const auto& [timestep, info] : results.getTransientInfoMap())
            configurations[info.configurationName] = timestep;
    // The map keeps a single timestep for each configuration, so two configurations over ten
    // timesteps cost two passes, not ten. A timestep that can't be set is passed over.
    for (const auto& [name, timestep] : configurations)
        if (results.setCurrentTimestep(timestep))
            RegionUtilities::createRegionZAQObjects(results, domains);
    // Back to the timestep that is to be shown, before its own regions are made and its number is
    // told. Without this the case would stay at the last configuration visited.
    results.setCurrentTimestep(shown);
    RegionUtilities::createRegionZAQObjects(results, domains);
    CaseUpdates::tellTimestep(plan_.caseName, results);
}

// Runs in three stages. First it notes what depends on the old results, then it opens the file and
// removes the old cases, and then it builds the new one: case object, units, timesteps, domains,
// regions, variables, settings. Each step uses what those before it made, so the order matters. An
// error at any point leaves through run(), which restores what `before_` holds.
void DataReader::CaseLoad::loadEverything() {
    const bool isFirstFile = getDI() == nullptr || !plan_.appends;
    // Has to come before anything changes, since removePrevious, takeOverSettings and the way back
    // all draw on it.
    before_.take(plan_.caseName, !plan_.appends);
    if (!reader_.isRestoring_)
        countedNumbers_ = findCountedNumbers();
    // Place and views are looked up while the old domains are still loaded; after removePrevious
    // they could no longer be found.
    placeBefore_ = findPlace(DataStorage::instance()->getLoadedDomains());
    viewsOfGone_ = findViewsOfGone();
    std::optional<TypedNumbers> typedNumbers;
    // Made while the old units still hold. keepMeaning is called after the new solution units have
    // been taken, so both sides of the conversion are known by then.
    if (isFirstFile && (getDI() || reader_.unloaded_.contains(""))) // else there were no results yet that told units
        typedNumbers.emplace();
    // The last step that can fail without a trace: only when the file is open does the change
    // begin and do the old cases go.
    openFile();
    before_.beginChange();
    removePrevious();

    TROVDIImp& results = *getDI("", plan_.caseName);
    writeCase(results);
    // Given back before timesteps and domains are chosen, because both choices read options of the
    // case.
    if (plan_.isNewCase && areBackAgain())
        reader_.unloaded_.at(plan_.fileName).giveBackOptions(plan_.caseName);
    CaseUpdates::takeSolutionUnits(plan_.caseName, isFirstFile);
    if (typedNumbers)
        typedNumbers->keepMeaning();
    makeBladeRowTimesteps(plan_.caseName, results);
    addUserTimesteps(results);
    chooseTimestep(results);

    // Asked only now, as the domains to choose from depend on the timestep that chooseTimestep has
    // set.
    const std::set<std::string> domains = getWantedDomains(results);
    buildDomains(results, domains);
    createRegions(results, domains);
    RegionUtilities::setPeriodicBoundaries(results);
    VariableUtilities::createVariableObjects(plan_.caseName, results, plan_.appends);
    updateDomains(results, domains);
    for (const std::string& path : domains)
        dynamic_cast<DomainGeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(path)).rememberResultsSettings();
    takeOverSettings(results);
    CaseUpdates::updateDeformation(&results);
    CaseUpdates::writeTurboComponents(plan_.caseName, results);
    CaseUpdates::moveBesideOthers(plan_.caseName, domains);
    readSurfaceGroups(results);
    tellOmissions(plan_.fileName, results);
    warnOfDomainsInOnePlace(results);
    // References to the replaced case are moved to the new name at the end, when the objects they
    // are to point at exist.
    before_.renameReferences(getReplaced(), plan_.caseName);
}

void DataReader::CaseLoad::removePrevious() {
    for (const LoadRequest& previous : before_.getCases()) {
        // Kept under the file's name before the objects go, so that the settings are there when
        // the same file is loaded again. A file that is merely read anew needs no such store.
        if (previous.fileName != plan_.fileName)
            reader_.unloaded_[previous.fileName].takeReplaced(previous.caseName);
        // Observers hear of it while the case still has its objects.
        reader_.tell(&CaseObserver::aboutToGo, previous.caseName, true);
        // The flag is true only for the case whose name is used again, and only if the plan
        // doesn't clear objects.
        reader_.removeCase(previous.caseName, previous.caseName == plan_.caseName && !plan_.clearsObjects);
        if (previous.fileName != plan_.fileName &&
            previous.fileName == CaseObjects::getReader().getValue("Master Results File"))
            set(CaseObjects::getReader(), "Master Results File", "");
    }
    reader_.removeCase(plan_.caseName, true); // parts that a text has named before there were results
    // When a case is added, the others still use the variables, so they stay.
    if (!plan_.appends)
        CaseUpdates::removeVariables();
    if (plan_.clearsObjects) {
        reader_.forgetSettings();
        before_.clearUserObjects(plan_.appends);
    }
}

// Results that were there before. Those that only are read anew have their settings.
bool DataReader::CaseLoad::areBackAgain() const {
    // Both name and file must match for a mere rereading. The same file under another case name
    // counts as back again, if something was kept for it.
    const auto isReadAnew = [this](const LoadRequest& previous) {
        return previous.caseName == plan_.caseName && previous.fileName == plan_.fileName;
    };
    return reader_.unloaded_.contains(plan_.fileName) && std::ranges::none_of(before_.getCases(), isReadAnew);
}

// The first and only case, with none before it. It inherits what is kept under the empty file
// name, that is, what was set while there were no results.
bool DataReader::CaseLoad::isSuccessor() const {
    return plan_.isNewCase && before_.getCases().empty() && CaseObjects::getCases().size() == 1;
}

// Where a case is added or a state restored, nothing is replaced, and the case's own name comes
// back. Renaming references from it to itself then changes no name.
const std::string& DataReader::CaseLoad::getReplaced() const {
    return plan_.appends || reader_.isRestoring_ ? plan_.caseName : before_.getActiveCase();
}

void DataReader::CaseLoad::takeOverSettings(const TROVDIImp& results) const {
    // With the objects cleared there is nothing to take over but the expressions in the file.
    if (plan_.clearsObjects) {
        CaseUpdates::takeFileExpressions(plan_.caseName, results, plan_.appends);
        return;
    }
    const std::string& predecessor = plan_.isNewCase ? getReplaced() : plan_.caseName; // whose settings it has
    before_.giveBackSettings(predecessor, plan_.caseName);
    if (plan_.isNewCase && plan_.appends && !reader_.isRestoring_)
        before_.shareMachine(plan_.caseName);
    // Settings kept for this very file go before those from the time without results. At most one
    // of the two stores is used.
    if (areBackAgain())
        reader_.unloaded_.at(plan_.fileName).giveBackUnloaded(plan_.caseName);
    else if (isSuccessor() && reader_.unloaded_.contains(""))
        reader_.unloaded_.at("").giveBackUnloaded(plan_.caseName);
    // The file's expressions come first and the user's edits after them, so that an edit wins over
    // a definition of the same name in the file.
    CaseUpdates::takeFileExpressions(plan_.caseName, results, plan_.appends);
    before_.giveBackEditedExpressions(predecessor, plan_.caseName);
}

// Serves both a fresh load and a change of configuration, after the regions have been made in
// either case.
void DataReader::CaseLoad::updateDomains(TROVDIImp& results, const std::set<std::string>& domains) const {
    if (results.isFileTurbo() && plan_.fileType == "TROV5" &&
        Preferences::instance()->getBoolValue("Disable Region Load"))
        warn(UserMsg("Please note that turbo auto initialization may fail, since region load is currently disabled. "
                     "To turn it back on, visit Edit > Options > Lumora > Files."));
    // With geometry on demand the meshes may not be there yet, so the transforms aren't calculated
    // here.
    if (results.isFileTurbo() && !CaseObjects::getReader().getBoolValue("Load Domain Geometry On Demand"))
        RegionUtilities::calculatePeriodicTransforms();
    RegionUtilities::updateDomainsInformation(domains);
}

// Surface groups that came with the file, as command text. The file may be anybody's, so no action in it runs.
void DataReader::CaseLoad::readSurfaceGroups(TROVDIImp& results) const {
    // Being static, it is set up at the first call and kept for the rest of the run. Unless it is
    // set, the file's groups are ignored.
    static const BoolFromEnvironment isWanted("TROVPOST_READ_SURFACE_GROUPS");
    if (!isWanted)
        return;
    Names actions;
    // withoutActions fills `actions` with what it takes out, so the list can be checked only after
    // this line.
    ZAQCoreAPI::instance()->processZAQ(withoutActions(results.getSurfaceGroupsZAQ(), actions), zaqUpdateLater);
    if (!actions.empty())
        warn(UserMsg("The surface groups of '%1' hold actions, which were left out: %2")
                 .arg(plan_.fileName)
                 .arg(StringUtilities::vectorToString(actions, "; ")));
}

// Those that the user has added to the case before. They keep their numbers, also when some between them have gone.
void DataReader::CaseLoad::addUserTimesteps(TROVDIImp& results) {
    const ZAQObject& known = *CaseObjects::findCase(plan_.caseName);
    const Names files = StringUtilities::stringToVector(known.getValue("Additional Timestep Files"), ',');
    std::vector<int> numbers = known.getIntArray("Timestep List");
    // What is left are the numbers of the added files. With the list 1, 2, 3, 7, 9 and a results
    // file that has 1 to 3, two added files get 7 and 9 in their order.
    std::erase_if(numbers, [&](int number) { return results.getTransientInfoMap().contains(number); });
    for (size_t i = 0; i < files.size(); ++i)
        try {
            trovdi::DITransientInfo info = TROVDI::getTransientInfo(files[i]);
            // If the counts differ, for example because the results file now has timestep 7
            // itself, it is unclear which number belongs to which file. Then each keeps the number
            // that its own info gives.
            if (numbers.size() == files.size())
                info.timestep = numbers[i];
            results.addTimestep(info);
        } catch (const trovdi::DIFailure& failure) {
            // One unreadable file costs only its own timestep; the loop goes on with the next.
            warn(UserMsg("Case '%1' lacks the timestep of file '%2', which can't be read any more.\n%3")
                     .arg(plan_.caseName)
                     .arg(files[i])
                     .arg(failure.getText()));
        }
}

void DataReader::CaseLoad::chooseTimestep(TROVDIImp& results) {
    // To show no timestep, the case is still built at the state the file was opened in. Afterwards
    // run() starts a second, smaller load that switches to none.
    if (plan_.getTimestep() == TROVDIImp::noTimestep) {
        timestep_ = "-1"; // until its objects are there
        return;
    }
    // Comes before joinOthers, which may replace the number again if other cases run over time.
    takeKeptTimestep();
    if (plan_.joinsOthers)
        joinOthers();
    // A missing timestep doesn't stop the load: it is reported, and the case stays at the state in
    // which the file was opened.
    if (!results.setCurrentTimestep(getTimestep())) {
        reportMissingTimestep();
        timestep_ = "-1"; // the file was opened at its final state
    }
}

void DataReader::CaseLoad::takeKeptTimestep() {
    // Without a kept timestep, `timestep_` stays as it is. Both callers use it right afterwards,
    // so this must run before they set the timestep.
    if (!plan_.keptTimestep)
        return;
    const auto [timestep, warning] = plan_.keptTimestep->findIn(plan_.caseName);
    if (warning)
        warn(*warning);
    timestep_ = std::to_string(timestep);
}

// Where none of its timesteps goes with theirs, a run begins at its last one, as it does alone.
void DataReader::CaseLoad::joinOthers() {
    const auto leads = [this](const std::string& caseName) {
        return caseName != plan_.caseName && isRunOverTime(caseName) && getDI("", caseName)->isCurrentTimestepValid();
    };
    // The active case stands first, so it leads if it qualifies. Otherwise the first of the
    // current cases that runs over time and shows a valid timestep does.
    Names others = {before_.getActiveCase()};
    std::ranges::copy(getCurrentCaseList(), std::back_inserter(others));
    const auto leader = std::ranges::find_if(others, leads);
    if (leader == others.end() || !isRunOverTime(plan_.caseName) || !TimestepMatch::keepsStep())
        return;
    TimestepMatch match;
    match.setMaster(*leader, getDI("", *leader)->getCurrentTimestep());
    // If no timestep matches, `timestep_` keeps its former value.
    if (const int found = match.find(plan_.caseName); found != TROVDIImp::noTimestep)
        timestep_ = std::to_string(found);
}

void DataReader::CaseLoad::reportMissingTimestep() const {
    Shortfalls::report({CaseObjects::describeMissingTimestep(getTimestep(), plan_.caseName), errorType::warning});
}

// --- Another timestep of an open case

bool DataReader::CaseLoad::showTimestep() {
    // Returns false only if the timestep can't be set, and run() then leaves out finish(). A case
    // that is to show nothing counts as success.
    TROVDIImp& results = *getDI("", plan_.caseName);
    const int before = results.getCurrentTimestep();
    before_.take(plan_.caseName, false);
    takeKeptTimestep();
    // Checked before the data interface is touched, so an unreadable file leaves it at the
    // timestep it had.
    requireReadable(reader_.getFileForTimestepAndCase(getTimestep(), plan_.caseName));
    results.openTimestep(getTimestep());
    if (!results.setCurrentTimestep(getTimestep())) {
        reportMissingTimestep();
        return false;
    }
    // The change begins only now that the timestep is set, and `before` tells the way back where
    // to return to.
    before_.beginChange(before);
    const std::set<std::string> domains = reader_.getLoadedDomains(plan_.caseName);
    CaseUpdates::followTimestep(plan_.caseName, results, domains);
    if (!results.isCurrentTimestepValid())
        return true; // the case shows nothing
    // After no timestep there is no configuration to compare with, so the mesh is treated as
    // another one. Within a configuration the meshes only move, which spares rebuilding geometry
    // and regions.
    if (before == TROVDIImp::noTimestep || results.configurationChangedSince(before))
        takeOtherMesh(results, domains);
    else
        CaseUpdates::moveMeshes(plan_.caseName, domains);
    RegionUtilities::updateBoundaryTypes(results, domains);
    return true;
}

// Another configuration has its own. What the user has made of those stays.
void DataReader::CaseLoad::takeOtherExpressions(const TROVDIImp& results) const {
    // A copy, taken before the old expressions are removed. The edits are written last, over the
    // definitions from the file.
    const ParamMap edited = ResultsExpressions::instance().getEdited();
    const std::string before = CaseObjects::findCase(plan_.caseName)->getValue("Expression List");
    CaseUpdates::removeExpressions(StringUtilities::stringToVector(before, ','));
    CaseUpdates::takeFileExpressions(plan_.caseName, results, true);
    for (const auto& [name, definition] : edited)
        ExpressionsZAQObject::find()->setValue(name, definition);
}

void DataReader::CaseLoad::takeOtherMesh(TROVDIImp& results, const std::set<std::string>& domains) {
    // The data interface learns of the change before any geometry is built from it.
    results.notifyMeshChanged(domains);
    std::vector<DomainGeometricZAQObject*> available;
    for (const std::string& path : domains) {
        // The domain objects were made when the case was loaded, so none are created here. If one
        // has gone, the cast of a reference throws, and run() handles that as a system exception.
        auto& domain = dynamic_cast<DomainGeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(path));
        if (domain.isAvailable())
            available.push_back(&domain);
        domain.setPending();
    }
    DomainGeometricZAQObject::rebuildGeometries(
        available, CaseObjects::getReader().getBoolValue("Load Domain Geometry On Demand"));
    RegionUtilities::createRegionZAQObjects(results, domains);
    RegionUtilities::setPeriodicBoundaries(results);
    updateDomains(results, domains);
    VariableUtilities::createVariableObjects(plan_.caseName, results, true); // its file may have others
    takeOtherExpressions(results);
}

// Not every error says which file it is about.
void DataReader::CaseLoad::reportFailure(const Error& error) const {
    // An error that already names the file is reported as it is. The others get the file put in
    // front, in the same words that openFile uses, so the name doesn't appear twice.
    if (error.getEnglishMessage().find(plan_.fileName) != std::string::npos)
        ErrorReporter::instance().reportError(error);
    else
        report(UserMsg("Error reading file '%1':\n%2").arg(plan_.fileName).arg(error.getText()), errorType::error);
}

// The one place where a load's errors are caught. Each handler restores the former state through
// `before_`, also when openFile failed and the change hadn't begun.
void DataReader::CaseLoad::run() {
    if (plan_.refusal) {
        report(*plan_.refusal, errorType::error);
        return;
    }
    const ViewerUpdateSentry oneChange;
    const Scheduler::Catching catching; // an object that fails is no reason to refuse the results
    try {
        // Asked before the load, after which the data interface would know the new file; the
        // warning waits until the load has succeeded.
        const bool hasNewNumbers = isWrittenAgain();
        // A case that was never read gets an empty entry here, which is what needsEverything then
        // compares with.
        isWholeCase_ = plan_.needsEverything(reader_, reader_.readings_[plan_.caseName]);
        if (isWholeCase_)
            loadEverything();
        else if (!showTimestep())
            return;
        if (plan_.isOfUser || (isWholeCase_ && !reader_.isRestoring_))
            tellUnknownDomains(*getDI("", plan_.caseName));
        if (plan_.isOfUser && plan_.appends)
            tellReplacedFile();
        if (hasNewNumbers)
            warn(UserMsg("'%1' has been written again since it was loaded. '%2' shows what it holds now.")
                     .arg(plan_.fileName)
                     .arg(plan_.caseName));
        finish(isWholeCase_);
        // Runs after finish(), when the case is complete. This inner load has a plan with just the
        // case, the file and no timestep, and so takes the path of an open case.
        if (isWholeCase_ && plan_.getTimestep() == TROVDIImp::noTimestep)
            CaseLoad(reader_, // its way back is part of this one's
                     {.caseName = plan_.caseName,
                      .fileName = plan_.fileName,
                      .timestep = std::to_string(TROVDIImp::noTimestep)},
                     true)
                .run();
    } catch (const Interrupt&) {
        // Unlike the errors below, an interrupt isn't reported but passed on after the state is
        // back, so that the caller stops too.
        before_.bringBack(true);
        throw;
    } catch (const Error& error) {
        reportFailure(error);
        before_.bringBack(false);
    } catch (const std::bad_alloc&) {
        before_.bringBack(false);
        report(UserMsg("Operation failed. Insufficient memory."), errorType::severe);
    } catch (const std::exception& error) {
        report(UserMsg("Operation failed. (System exception: %1)").arg(error.what()), errorType::severe);
        before_.bringBack(false);
    }
}

} // namespace yol
