// How a results file becomes a case, and how an open case shows another timestep.

#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/loading/BladeRowTimesteps.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/CasesBefore.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/LoadPlan.h"
#include "Corvane/src/loading/TimestepMatch.h"
#include "Corvane/src/loading/TypedNumbers.h"
#include "Corvane/src/regions/PostUserNameGenerator.h"
#include "Corvane/src/regions/RegionHighlights.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainsInOnePlace.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "Corvane/src/store/RunRanges.h"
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
#include "yol/Error/WarningsOnce.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/Meanwhile.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/Viewer/ViewerUpdateSentry.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQParseUtilities/withoutActions.h"

#include <filesystem>

namespace yol {

using CaseObjects::set;

namespace {

bool timestepChangeInProgress = false;

void report(const MessageText& text, int type, const CodePlace& place = CodePlace::current()) {
    ErrorReporter::instance().reportError({text, type, place});
}

void requireReadable(const std::string& file) {
    if (!file.empty() && !YOLFile::isRegularFile(file))
        throw data::error(UserMsg("File '%1' does not exist or is not readable.").arg(file));
}

// The ball around the meshes of domains, in metres: results that come after others may have other units.
struct Place {
    Triplet centre;
    float radius = 0; // of none: 0
};

Place findPlace(const std::set<std::string>& domains) {
    Extents box;
    for (const std::string& domain : domains)
        if (const Geometry* mesh = DataStorage::instance()->getGeometryInStorage(domain))
            box.add(mesh->getExtents());
    if (box.min.isUndefined())
        return {};
    const std::string unit = UnitsConverter::instance().getBaseUnitsFromQuant("Length");
    const auto metre = static_cast<float>(Quantity(1, unit).convertTo("m").getVal());
    return {(box.min + box.max) * (metre / 2), box.diagonal() * metre / 2};
}

std::string firstNotEmpty(const std::string& a, const std::string& b) {
    return a.empty() ? b : a;
}

} // namespace

bool DataReader::isTimestepChangeInProgress() {
    return timestepChangeInProgress;
}

DataReader::QuietChange::QuietChange(bool isQuiet)
    : before_(std::exchange(timestepChangeInProgress, timestepChangeInProgress || isQuiet)) {}

DataReader::QuietChange::~QuietChange() {
    timestepChangeInProgress = before_;
}

// One results file on its way to a case.
class DataReader::CaseLoad {
  public:
    // appends: the other cases stay.
    CaseLoad(DataReader& reader, const LoadRequest& request, bool appends)
        : reader_(reader), plan_(request, reader, appends), timestep_(plan_.timestep), before_(reader) {}
    void run();
    void takeBack() { before_.bringBack(true); } // what run() has changed; nothing when that has been done
    // A name for where that leads; empty: it is more than another timestep.
    std::string getPlaceBefore() const { return isWholeCase_ ? "" : "timestep of " + plan_.caseName; }

  private:
    std::set<std::string> getWantedDomains(const TROVDIImp& results) const;
    void tellUnknownDomains(const TROVDIImp& results) const;
    void tellReplacedFile() const;
    bool isWrittenAgain() const;

    void loadEverything();
    Names findViewsOfGone() const;
    void openFile();
    void removePrevious();
    void writeCase(TROVDIImp& results);
    void buildDomains(TROVDIImp& results, const std::set<std::string>& domains);
    void createRegions(TROVDIImp& results, const std::set<std::string>& domains) const;
    void updateDomains(TROVDIImp& results, const std::set<std::string>& domains) const;
    bool areBackAgain() const;
    bool isSuccessor() const;                      // of cases that were unloaded
    const std::string& getReplaced() const;        // the case whose place this one takes, or itself when it is added
    void takeOverSettings(const TROVDIImp&) const; // that the user has made before
    void readSurfaceGroups(TROVDIImp& results) const;
    void tellOmissions(const TROVDIImp& results) const;
    void tellCountedNumbers() const;
    void warnOfDomainsInOnePlace(const TROVDIImp& results) const;
    void addUserTimesteps(TROVDIImp& results);
    void chooseTimestep(TROVDIImp& results);
    void takeKeptTimestep();
    void joinOthers(); // that keep step
    int getTimestep() const { return std::atoi(timestep_.c_str()); }
    void reportMissingTimestep() const;

    bool showTimestep(); // false: there is none, and nothing has changed
    void takeOtherExpressions(const TROVDIImp& results) const;
    void takeOtherMesh(TROVDIImp& results, const std::set<std::string>& domains);

    void writeTimestep(const TROVDIImp& results);
    void finish(bool isWholeCase);
    void updateObjectsAndViews(bool isOneOfMany) const;
    bool isOutOfSight() const;
    bool opensInNewView() const;
    void updateViews() const;
    void prepareHighlights() const;
    void reportFailure(const Error& error) const;

    DataReader& reader_;
    const LoadPlan plan_;
    std::string timestep_; // the wanted one, or what is shown in its place
    CasesBefore before_;
    bool isWholeCase_ = false;
    CountedNumbers countedNumbers_; // before
    Place placeBefore_;             // of all cases
    Names viewsOfGone_;             // that were kept to one of the cases which this one replaces
};

std::set<std::string> DataReader::CaseLoad::getWantedDomains(const TROVDIImp& results) const {
    const int timestep = results.getCurrentTimestep();
    const auto& infos = results.getDomainInfoMap();
    if (std::none_of(infos.begin(), infos.end(), [&](const auto& entry) {
            return entry.second.timesteps.empty() || entry.second.timesteps.contains(timestep);
        }))
        throw data::error(UserMsg("No domains are available for timestep %1.").arg(timestep));
    ZAQObject& caseObject = *CaseObjects::findCase(plan_.caseName);
    set(caseObject, "Available Domains", StringUtilities::setToString(LoadPlan::getDomains(results), ','));
    return plan_.chooseDomains(results, caseObject.getValue("Domains to Load"));
}

void DataReader::CaseLoad::tellUnknownDomains(const TROVDIImp& results) const {
    const std::set<std::string> known = LoadPlan::getDomains(results);
    Names names;
    for (const std::string& path : known)
        names.push_back(StringUtilities::pathBaseName(path));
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
    const TROVDIImp* const open = isWanted || reader_.isRestoring_ ? nullptr : getDI("", plan_.caseName);
    return open && open->hasFileChanged();
}

// --- A case from scratch

Names DataReader::CaseLoad::findViewsOfGone() const {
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
    data.setLoadVarsFromNearestFullTimestepFlag(options.takeVariablesFromNearestFullTimestep);
    try {
        data.initialize(std::move(options), plan_.appends ? TROVDI::appendCase : TROVDI::replaceCases);
    } catch (const trovdi::DIFailure& failure) {
        throw file::error(UserMsg("Error reading file '%1':\n%2").arg(plan_.fileName).arg(failure.getText()),
                          failure.getPlace());
    }
    reader_.readings_[plan_.caseName] = plan_.describeReading();
}

void DataReader::CaseLoad::writeCase(TROVDIImp& results) {
    ZAQObject& readerObject = CaseObjects::getReader();
    if (!CaseObjects::findCase(plan_.caseName))
        ZAQCoreAPI::instance()->processZAQ("DATA READER:\n  CASE:" + plan_.caseName + "\n  END\nEND\n", zaqUpdateLater);
    ZAQObject& caseObject = *CaseObjects::findCase(plan_.caseName);
    for (ZAQObject* object : {&readerObject, &caseObject}) {
        set(*object, "Current Results File", plan_.fileName);
        set(*object, "Current Case Name", firstNotEmpty(plan_.sourceFile, plan_.fileName));
        set(*object, "Current File Type", plan_.fileType);
        set(*object, "Current Results File Version", std::to_string(results.getFileVersion()));
    }
    set(readerObject, "Active Case Name", plan_.caseName);
    set(readerObject, "Append Results", plan_.appends);
    set(caseObject, "Multi Configuration File Load Option", plan_.multiConfiguration);
    set(caseObject, "Construct Variables From Fourier Coefficients", plan_.constructFromFourier);
    set(caseObject, "File Has Multiple Configurations", results.hasMultiConfigurations());
    set(caseObject, "Case Is Transient", results.isTransientCase());
    if (plan_.isAskedAnew || !plan_.domainsToLoad.empty())
        set(caseObject, "Domains to Load", plan_.domainsToLoad);
    if (plan_.isAskedAnew || !plan_.platformId.empty())
        set(caseObject, "Tovalin ID", plan_.platformId);
    for (const auto& [quantity, units] : plan_.fileUnits)
        if (!units.empty())
            set(caseObject, "File " + UnitDimensions::getQuantityFor(quantity) + " Units", units);
}

void DataReader::CaseLoad::buildDomains(TROVDIImp& results, const std::set<std::string>& domains) {
    RegionUtilities::createDomainZAQObjects(domains, results.getDomainInfoMap());
    std::vector<DomainGeometricZAQObject*> available;
    for (const std::string& path : domains) {
        auto* domain = dynamic_cast<DomainGeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
        if (!domain)
            throw internal::error(SystemMsg("Failed to make geometry for domain '%1'").arg(path));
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
    for (const auto& [name, timestep] : configurations)
        if (results.setCurrentTimestep(timestep))
            RegionUtilities::createRegionZAQObjects(results, domains);
    results.setCurrentTimestep(shown);
    RegionUtilities::createRegionZAQObjects(results, domains);
    CaseUpdates::tellTimestep(plan_.caseName, results);
}

void DataReader::CaseLoad::loadEverything() {
    const bool isFirstFile = getDI() == nullptr || !plan_.appends;
    before_.take(plan_.caseName, !plan_.appends);
    if (!reader_.isRestoring_)
        countedNumbers_ = findCountedNumbers();
    placeBefore_ = findPlace(DataStorage::instance()->getLoadedDomains());
    viewsOfGone_ = findViewsOfGone();
    std::optional<TypedNumbers> typedNumbers;
    if (isFirstFile && (getDI() || reader_.unloaded_.contains(""))) // else there were no results yet that told units
        typedNumbers.emplace();
    openFile();
    before_.beginChange();
    removePrevious();

    TROVDIImp& results = *getDI("", plan_.caseName);
    writeCase(results);
    if (plan_.isNewCase && areBackAgain())
        reader_.unloaded_.at(plan_.fileName).giveBackOptions(plan_.caseName);
    CaseUpdates::takeSolutionUnits(plan_.caseName, isFirstFile);
    if (typedNumbers)
        typedNumbers->keepMeaning();
    makeBladeRowTimesteps(plan_.caseName, results);
    addUserTimesteps(results);
    chooseTimestep(results);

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
    tellOmissions(results);
    warnOfDomainsInOnePlace(results);
    before_.renameReferences(getReplaced(), plan_.caseName);
}

void DataReader::CaseLoad::removePrevious() {
    for (const LoadRequest& previous : before_.getCases()) {
        if (previous.fileName != plan_.fileName)
            reader_.unloaded_[previous.fileName].takeReplaced(previous.caseName);
        reader_.tell(&CaseObserver::aboutToGo, previous.caseName, true);
        reader_.removeCase(previous.caseName, previous.caseName == plan_.caseName && !plan_.clearsObjects);
        if (previous.fileName != plan_.fileName &&
            previous.fileName == CaseObjects::getReader().getValue("Master Results File"))
            set(CaseObjects::getReader(), "Master Results File", "");
    }
    reader_.removeCase(plan_.caseName, true); // parts that a text has named before there were results
    if (!plan_.appends)
        CaseUpdates::removeVariables();
    if (plan_.clearsObjects) {
        reader_.forgetSettings();
        before_.clearUserObjects(plan_.appends);
    }
}

// Results that were there before. Those that only are read anew have their settings.
bool DataReader::CaseLoad::areBackAgain() const {
    const auto isReadAnew = [this](const LoadRequest& previous) {
        return previous.caseName == plan_.caseName && previous.fileName == plan_.fileName;
    };
    return reader_.unloaded_.contains(plan_.fileName) && std::ranges::none_of(before_.getCases(), isReadAnew);
}

bool DataReader::CaseLoad::isSuccessor() const {
    return plan_.isNewCase && before_.getCases().empty() && CaseObjects::getCases().size() == 1;
}

const std::string& DataReader::CaseLoad::getReplaced() const {
    return plan_.appends || reader_.isRestoring_ ? plan_.caseName : before_.getActiveCase();
}

void DataReader::CaseLoad::takeOverSettings(const TROVDIImp& results) const {
    if (plan_.clearsObjects) {
        CaseUpdates::takeFileExpressions(plan_.caseName, results, plan_.appends);
        return;
    }
    const std::string& predecessor = plan_.isNewCase ? getReplaced() : plan_.caseName; // whose settings it has
    before_.giveBackSettings(predecessor, plan_.caseName);
    if (plan_.isNewCase && plan_.appends && !reader_.isRestoring_)
        before_.shareMachine(plan_.caseName);
    if (areBackAgain())
        reader_.unloaded_.at(plan_.fileName).giveBackUnloaded(plan_.caseName);
    else if (isSuccessor() && reader_.unloaded_.contains(""))
        reader_.unloaded_.at("").giveBackUnloaded(plan_.caseName);
    CaseUpdates::takeFileExpressions(plan_.caseName, results, plan_.appends);
    before_.giveBackEditedExpressions(predecessor, plan_.caseName);
}

void DataReader::CaseLoad::tellOmissions(const TROVDIImp& results) const {
    if (const std::string omissions = results.getSetting("Omissions"); !omissions.empty())
        report(UserMsg("Some of what '%1' holds can't be shown:%2").arg(plan_.fileName).arg(omissions),
               errorType::warning);
    if (const std::string turning = results.getSetting("Speeds in Doubt"); !turning.empty())
        report(UserMsg("'%1' has angles in degrees, and so the speeds at which these turn count as degrees per second: "
                       "%2. They may be in radians, as many solvers write them: the value of 'omega' tells. Then give "
                       "'RotationRateVector' units of its own in the file.")
                   .arg(plan_.fileName)
                   .arg(turning),
               errorType::warning);
    if (const std::string thickness = results.getSetting("Layer Thickness"); !thickness.empty())
        report(
            UserMsg("'%1' is two-dimensional. It is shown as a sheet with a thickness of %2, and areas, flows and "
                    "forces are those of that width. In an axially symmetric flow, means count the axis as much as the "
                    "rim unless you weigh them, as in 'massFlowInt(Temperature * Y)@Outlet / massFlowInt(Y)@Outlet'.")
                .arg(plan_.fileName)
                .arg(thickness),
            errorType::warning);
    if (const std::string renamed = results.getSetting("Renamed Variables"); !renamed.empty())
        report(UserMsg("Variables of '%1' that are named like the program's own are called otherwise here:%2")
                   .arg(plan_.fileName)
                   .arg(renamed),
               errorType::warning);
}

void DataReader::CaseLoad::warnOfDomainsInOnePlace(const TROVDIImp& results) const {
    constexpr size_t most = 8;
    if (!isCgns(results)) // others have domains that are meant to lie within a flow
        return;
    std::vector<const DomainGeometry*> meshes;
    for (const auto& [path, info] : results.getDomainInfoMap())
        if (const auto* mesh = dynamic_cast<const DomainGeometry*>(DataStorage::instance()->getGeometryInStorage(path));
            mesh && mesh->getNumElements() > 0 && results.getSetting("May Overlap " + path).empty())
            meshes.push_back(mesh);
    Names names;
    for (const std::string& path : findDomainsInOnePlace(meshes))
        names.push_back(StringUtilities::pathBaseName(path));
    if (names.empty())
        return;
    const size_t more = names.size() - std::min(names.size(), most);
    names.resize(names.size() - more);
    const std::string list = "'" + StringUtilities::vectorToString(names, "', '") + "'";
    report(
        UserMsg("%1 have cells in the same place. Areas, volumes, forces and flows there are the sums of all. Choose "
                "one of them as Domains, or have each cell written once, and timesteps as timesteps of one zone.")
            .arg(more == 0 ? list : UserMsg("%1 and %2 more").arg(list).arg(more).str()),
        errorType::warning);
}

void DataReader::CaseLoad::updateDomains(TROVDIImp& results, const std::set<std::string>& domains) const {
    if (results.isFileTurbo() && plan_.fileType == "TROV5" &&
        Preferences::instance()->getBoolValue("Disable Region Load"))
        report(UserMsg("Please note that turbo auto initialization may fail, since region load is currently disabled. "
                       "To turn it back on, visit Edit > Options > Lumora > Files."),
               errorType::warning);
    if (results.isFileTurbo() && !CaseObjects::getReader().getBoolValue("Load Domain Geometry On Demand"))
        RegionUtilities::calculatePeriodicTransforms();
    RegionUtilities::updateDomainsInformation(domains);
}

// Surface groups that came with the file, as command text. The file may be anybody's, so no action in it runs.
void DataReader::CaseLoad::readSurfaceGroups(TROVDIImp& results) const {
    static const BoolFromEnvironment isWanted("TROVPOST_READ_SURFACE_GROUPS");
    if (!isWanted)
        return;
    Names actions;
    ZAQCoreAPI::instance()->processZAQ(withoutActions(results.getSurfaceGroupsZAQ(), actions), zaqUpdateLater);
    if (!actions.empty())
        report(UserMsg("The surface groups of '%1' hold actions, which were left out: %2")
                   .arg(plan_.fileName)
                   .arg(StringUtilities::vectorToString(actions, "; ")),
               errorType::warning);
}

// Those that the user has added to the case before. They keep their numbers, also when some between them have gone.
void DataReader::CaseLoad::addUserTimesteps(TROVDIImp& results) {
    const ZAQObject& known = *CaseObjects::findCase(plan_.caseName);
    const Names files = StringUtilities::stringToVector(known.getValue("Additional Timestep Files"), ',');
    std::vector<int> numbers = known.getIntArray("Timestep List");
    std::erase_if(numbers, [&](int number) { return results.getTransientInfoMap().contains(number); });
    for (size_t i = 0; i < files.size(); ++i)
        try {
            trovdi::DITransientInfo info = TROVDI::getTransientInfo(files[i]);
            if (numbers.size() == files.size())
                info.timestep = numbers[i];
            results.addTimestep(info);
        } catch (const trovdi::DIFailure& failure) {
            report(UserMsg("Case '%1' lacks the timestep of file '%2', which can't be read any more.\n%3")
                       .arg(plan_.caseName)
                       .arg(files[i])
                       .arg(failure.getText()),
                   errorType::warning);
        }
}

void DataReader::CaseLoad::chooseTimestep(TROVDIImp& results) {
    if (plan_.getTimestep() == TROVDIImp::noTimestep) {
        timestep_ = "-1"; // until its objects are there
        return;
    }
    takeKeptTimestep();
    if (plan_.joinsOthers)
        joinOthers();
    if (!results.setCurrentTimestep(getTimestep())) {
        reportMissingTimestep();
        timestep_ = "-1"; // the file was opened at its final state
    }
}

void DataReader::CaseLoad::takeKeptTimestep() {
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
    Names others = {before_.getActiveCase()};
    std::ranges::copy(getCurrentCaseList(), std::back_inserter(others));
    const auto leader = std::ranges::find_if(others, leads);
    if (leader == others.end() || !isRunOverTime(plan_.caseName) || !TimestepMatch::keepsStep())
        return;
    TimestepMatch match;
    match.setMaster(*leader, getDI("", *leader)->getCurrentTimestep());
    if (const int found = match.find(plan_.caseName); found != TROVDIImp::noTimestep)
        timestep_ = std::to_string(found);
}

void DataReader::CaseLoad::reportMissingTimestep() const {
    Shortfalls::report({CaseObjects::describeMissingTimestep(getTimestep(), plan_.caseName), errorType::warning});
}

// --- Another timestep of an open case

bool DataReader::CaseLoad::showTimestep() {
    TROVDIImp& results = *getDI("", plan_.caseName);
    const int before = results.getCurrentTimestep();
    before_.take(plan_.caseName, false);
    takeKeptTimestep();
    requireReadable(reader_.getFileForTimestepAndCase(getTimestep(), plan_.caseName));
    results.openTimestep(getTimestep());
    if (!results.setCurrentTimestep(getTimestep())) {
        reportMissingTimestep();
        return false;
    }
    before_.beginChange(before);
    const std::set<std::string> domains = reader_.getLoadedDomains(plan_.caseName);
    CaseUpdates::followTimestep(plan_.caseName, results, domains);
    if (!results.isCurrentTimestepValid())
        return true; // the case shows nothing
    if (before == TROVDIImp::noTimestep || results.configurationChangedSince(before))
        takeOtherMesh(results, domains);
    else
        CaseUpdates::moveMeshes(plan_.caseName, domains);
    RegionUtilities::updateBoundaryTypes(results, domains);
    return true;
}

// Another configuration has its own. What the user has made of those stays.
void DataReader::CaseLoad::takeOtherExpressions(const TROVDIImp& results) const {
    const ParamMap edited = ResultsExpressions::instance().getEdited();
    const std::string before = CaseObjects::findCase(plan_.caseName)->getValue("Expression List");
    CaseUpdates::removeExpressions(StringUtilities::stringToVector(before, ','));
    CaseUpdates::takeFileExpressions(plan_.caseName, results, true);
    for (const auto& [name, definition] : edited)
        ExpressionsZAQObject::find()->setValue(name, definition);
}

void DataReader::CaseLoad::takeOtherMesh(TROVDIImp& results, const std::set<std::string>& domains) {
    results.notifyMeshChanged(domains);
    std::vector<DomainGeometricZAQObject*> available;
    for (const std::string& path : domains) {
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

// --- The end, good or bad

void DataReader::CaseLoad::writeTimestep(const TROVDIImp& results) {
    ZAQObject& caseObject = *CaseObjects::findCase(plan_.caseName);
    const auto& timesteps = results.getTransientInfoMap();
    const auto shown = timesteps.find(results.getCurrentTimestep());
    set(caseObject, "Previous Timestep", caseObject.getValue("Current Timestep"));
    set(caseObject, "Current Timestep", timestep_);
    static const BoolFromEnvironment isToldToReader("TROVPOST_SET_DR_CURRENT_TS");
    if (isToldToReader)
        set(CaseObjects::getReader(), "Current Timestep", timestep_);
    set(caseObject, "Current Timevalue",
        shown == timesteps.end() ? "0" : StringUtilities::toString(shown->second.time, "%.14g"));
    CaseUpdates::writeTimesteps(caseObject, results);
    set(caseObject, "Current Mesh File", results.getCurrentMeshFile());
    set(caseObject, "Current Configuration Name",
        shown == timesteps.end() ? plan_.configuration : shown->second.configurationName);
}

void DataReader::CaseLoad::finish(bool isWholeCase) {
    std::optional<KnownTroubles> knownTroubles;
    isWholeCase ? KnownTroubles::forget() : void(knownTroubles.emplace());
    TROVDIImp& results = *getDI("", plan_.caseName);
    writeTimestep(results);
    CaseUpdates::activateCase(plan_.caseName);
    results.notifyDataLoaded();

    CaseUpdates::writeCaseList();
    const bool isBack = reader_.isRestoring_; // views and cameras are still there, and plots come when all cases are
    const bool isFirstCase = plan_.isNewCase && before_.getActiveCase().empty() && !isBack;
    const bool isSeenAnew = (plan_.isNewCase || plan_.isOfUser) && !plan_.keepsCamera && !isBack;
    const bool mustCentre = isSeenAnew || plan_.clearsObjects;
    if (isSeenAnew)
        resetCameras();
    CaseUpdates::updateWireframe(plan_.isNewCase);
    if (isWholeCase)
        RunRanges::instance().forget(plan_.caseName);
    DataStorage::instance()->readCustomVariables();
    if (const auto gone = reader_.unloaded_.find(plan_.fileName); // it may be another case that has shown this file
        gone != reader_.unloaded_.end() && (areBackAgain() || gone->second.isOf(plan_.caseName)))
        reader_.unloaded_.erase(gone);
    reader_.tell(isWholeCase ? &CaseObserver::resultsRead : &CaseObserver::timestepChanged, plan_.caseName);
    if (isWholeCase && !plan_.appends && !isBack && !before_.getActiveCase().empty())
        releaseOwnCases(true);
    const bool isOneOfMany = reader_.isReloading_ && !plan_.isNewCase;
    if (isFirstCase && !reader_.unloaded_.contains("")) // else its figures may be those of cases that come back
        releaseFiguresFor(plan_.caseName);
    if (!isBack)
        updateObjectsAndViews(isOneOfMany);
    if (plan_.isNewCase || plan_.isOtherFile)
        prepareHighlights();
    else if (!isOneOfMany)
        redrawRegionHighlights(plan_.caseName);
    if (mustCentre || (isWholeCase && !isBack && isOutOfSight()))
        ViewerInterface::instance()->centerView(true);
    else if (isFirstCase)
        ViewerInterface::instance()->centerUnplacedViews();
    results.endDataStep();
    if (isWholeCase) {
        if (!isBack)
            tellCountedNumbers();
        reader_.tell(&CaseObserver::loaded, plan_.caseName, plan_.isNewCase);
    } else if (const ZAQObject& now = *CaseObjects::findCase(plan_.caseName);
               now.getValue("Previous Timestep") == now.getValue("Current Timestep")) {
        before_.giveBackHistory(false); // nothing has changed
    }
}

DataReader::CountedNumbers DataReader::findCountedNumbers() {
    const CountingFormulas formulas = readCountingFormulas();
    return {findCountedRows(formulas), findCountedFlows(formulas)};
}

void DataReader::CaseLoad::tellCountedNumbers() const {
    const bool followsUnloaded = isSuccessor() && !plan_.clearsObjects;
    const auto& [rows, flows] = followsUnloaded ? reader_.numbersOfGone_.second : countedNumbers_;
    const std::string before = getCasePath(followsUnloaded ? reader_.numbersOfGone_.first : getReplaced()) + "/",
                      now = getCasePath(plan_.caseName) + "/";
    const auto findReplaced = [&]<class Numbers>(const Numbers& numbers) {
        Numbers replaced;
        for (const auto& [path, ofPath] : numbers)
            if (path.starts_with(before))
                replaced[now + path.substr(before.size())] = ofPath;
        return replaced;
    };
    const CountingFormulas formulas = readCountingFormulas();
    warnOfCountedRows(findReplaced(rows), formulas);
    warnOfCountedFlows(findReplaced(flows), formulas);
}

void DataReader::CaseLoad::updateObjectsAndViews(bool isOneOfMany) const {
    if (plan_.isNewCase) // texts in a view mean its cases
        keepFiguresFrom(plan_.caseName);
    if (plan_.isNewCase && plan_.appends)
        reader_.giveBackViews();
    else if (plan_.isNewCase && !before_.getCases().empty())
        reader_.forgetAbsentCases();
    if (opensInNewView() && CaseObjects::getCases().size() == 2)
        keepNumberedViewsFrom(plan_.caseName);
    if (!timestepChangeInProgress && !isOneOfMany)
        CaseUpdates::updateObjects();
    removeViewportsOf(viewsOfGone_);
    if (plan_.isNewCase)
        updateViews();
}

// Would cameras that have shown the cases before show a dot of this one, a detail that nobody has chosen, or nothing?
// Without a window each picture is fitted anew, unless a session has placed its camera.
bool DataReader::CaseLoad::isOutOfSight() const {
    constexpr float most = 10;                                            // times larger or smaller
    const bool isAlone = plan_.appends && hasOwnViewport(plan_.caseName); // in a view that has been fitted to it
    if (placeBefore_.radius == 0 || isAlone || !ViewerInterface::instance()->hasWindow())
        return false;
    const Place now = findPlace(reader_.getLoadedDomains(plan_.caseName));
    const bool isDot = !plan_.appends && now.radius * most < placeBefore_.radius; // beside others it stays one
    const float distance = (now.centre - placeBefore_.centre).length();
    return now.radius > 0 &&
           (isDot || now.radius > most * placeBefore_.radius || distance > now.radius + placeBefore_.radius);
}

bool DataReader::CaseLoad::opensInNewView() const {
    const ZAQObject& reader = CaseObjects::getReader();
    return plan_.isNewCase && plan_.appends && reader.getBoolValue("Open in New View") &&
           !reader.getBoolValue("Open to Compare") && !hasOwnViewport(plan_.caseName);
}

void DataReader::CaseLoad::updateViews() const {
    if (const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject())
        manager->applyToViewer(); // its ruler is in the units of the results
    if (CaseObjects::getReader().getBoolValue("Open to Compare"))
        return; // the comparison arranges them
    if (!plan_.appends)
        updateViewportViewsForLoad(before_.getNames());
    else if (opensInNewView())
        updateNumberedViewsValidCase(plan_.caseName);
}

void DataReader::CaseLoad::prepareHighlights() const {
    const Preferences& preferences = *Preferences::instance();
    const bool boundaries = preferences.getBoolValue("Object Highlighting");
    const bool otherRegions = preferences.getBoolValue("Pregenerate Region Highlight");
    Names regions;
    for (const GeometricZAQObject* region : getAllRegionObjects())
        if ((region->getType() == "BOUNDARY" ? boundaries : otherRegions) &&
            region->getValue("Case Name") == plan_.caseName)
            regions.push_back(region->getPath());
    constexpr size_t most = 200; // more would slow each click down: the GUI asks for those that it comes to need
    if (!regions.empty() && regions.size() <= most)
        pregenerateRegionHighlights(regions, "");
}

// Not every error says which file it is about.
void DataReader::CaseLoad::reportFailure(const Error& error) const {
    if (error.getEnglishMessage().find(plan_.fileName) != std::string::npos)
        ErrorReporter::instance().reportError(error);
    else
        report(UserMsg("Error reading file '%1':\n%2").arg(plan_.fileName).arg(error.getText()), errorType::error);
}

void DataReader::CaseLoad::run() {
    if (plan_.refusal) {
        report(*plan_.refusal, errorType::error);
        return;
    }
    const ViewerUpdateSentry oneChange;
    const Scheduler::Catching catching; // an object that fails is no reason to refuse the results
    try {
        const bool hasNewNumbers = isWrittenAgain();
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
        if (isWholeCase_ && plan_.getTimestep() == TROVDIImp::noTimestep)
            CaseLoad(reader_, // its way back is part of this one's
                     {.caseName = plan_.caseName,
                      .fileName = plan_.fileName,
                      .timestep = std::to_string(TROVDIImp::noTimestep)},
                     true)
                .run();
    } catch (const Interrupt&) {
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

// --- The ways into a load

void DataReader::load(const LoadRequest& request) {
    if (request.caseName.empty() && request.fileName.empty()) {
        reload(request);
        return;
    }
    requireReadable(request.fileName);
    if (loadConfigurations(request))
        return;
    const bool appends = keepsOthers(request) && getDI() != nullptr;
    std::vector<LoadRequest> loads; // by force, a file is read again wherever it is shown
    if (appends && request.isForced && request.caseName.empty())
        for (const ZAQObject* object : CaseObjects::getCases())
            if (object->getValue("Current Results File") == request.fileName) {
                loads.push_back(request);
                loads.back().caseName = object->getName();
                loads.back().takeStandardUnits();
            }
    if (loads.size() > 1) {
        loadTogether(loads, CaseObjects::getReader().getValue("Active Case Name"));
        return;
    }
    const bool wasOpen = TROVDI::instance()->isInitialized(request.caseName);
    const auto single = std::make_shared<CaseLoad>(*this, request, appends);
    single->run();
    ZAQInterface::instance()->keepWayBack([single] { single->takeBack(); }, single->getPlaceBefore());
    if (isReloading_ && wasOpen)
        reloaded_.push_back(single);
}

// What the next load of the user shall do says nothing of cases that are open: to show another timestep of one costs
// none of them.
bool DataReader::keepsOthers(const LoadRequest& request) {
    if (!request.appendResults.empty())
        return StringUtilities::isTrue(request.appendResults);
    const TROVDI& data = *TROVDI::instance();
    const bool isOfOpen = !request.isOfUser && (request.fileName.empty() || data.isInitialized(request.caseName));
    return (isOfOpen && data.getFileCount() > 1) || CaseObjects::getReader().getBoolValue("Append Results");
}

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

void DataReader::loadTogether(const std::vector<LoadRequest>& loads, const std::string& activeCase) {
    const ViewerUpdateSentry oneChange;
    const Meanwhile reloading(isReloading_, true);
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
        for (; !reloaded_.empty(); reloaded_.pop_back())
            reloaded_.back()->takeBack();
        throw;
    }
    reloaded_.clear();
}

bool DataReader::loadConfigurations(const LoadRequest& request) {
    const TROVDI& data = *TROVDI::instance();
    if (request.fileName.empty() || (!request.caseName.empty() && data.isInitialized(request.caseName)))
        return false;
    ZAQObject& readerObject = CaseObjects::getReader();
    const std::string option =
        firstNotEmpty(request.multiConfiguration, readerObject.getValue("Multi Configuration File Load Option"));
    if (option != "Separate Cases" || !request.configuration.empty())
        return false;
    const std::vector<std::string> files = TROVDI::getMultiConfigurationFileList(request.fileName);
    const ZAQObject* known = request.caseName.empty() ? nullptr : CaseObjects::findCase(request.caseName);
    if (files.size() < 2 && known && !known->getValue("Current Configuration Name").empty())
        return false; // a state's case, which is one of them
    const Names bases = files.size() < 2 ? TROVDI::getConfigurationNames(request.fileName) : Names();
    if (files.size() < 2 && bases.empty())
        return false;

    LoadRequest each = request;
    if (request.isOfUser && request.caseName.empty())
        each.takeStandardUnits();
    bool appends =
        StringUtilities::isTrue(firstNotEmpty(request.appendResults, readerObject.getValue("Append Results")));
    const auto loadNext = [&](const std::string& source) {
        // A case that shows it is read anew, unless the user wants one more.
        const std::string name = data.getCaseName(source, true, true, true);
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
        loadNext(std::filesystem::path(request.fileName).stem().string() + " " + name + ".cgns");
    }
    for (const std::string& file : bases.empty() ? files : Names()) {
        each.multiConfiguration = "Last Case";
        each.fileName = file;
        if (YOLFile::isRegularFile(file))
            loadNext(file);
        else
            report(UserMsg("File '%1' does not exist.").arg(file), errorType::warning);
    }
    return true;
}

void DataReader::announceState() const {
    tell(&CaseObserver::stateRead);
}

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
