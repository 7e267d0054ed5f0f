// How a results file becomes a case, and how an open case shows another timestep.

#include "Corvane/src/loading/BladeRowTimesteps.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/CaseSettings.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/ForeignFiles.h"
#include "Corvane/src/loading/LoadBackup.h"
#include "Corvane/src/loading/TypedNumbers.h"
#include "Corvane/src/regions/PostUserNameGenerator.h"
#include "Corvane/src/regions/RegionHighlights.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "Corvane/src/store/RunRanges.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/FileUnits.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/Meanwhile.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/Viewer/ViewerUpdateSentry.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ReplacedResults.h"
#include "yol/ZAQCore/SchedulerObject.h"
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

std::string firstNotEmpty(const std::string& a, const std::string& b) {
    return a.empty() ? b : a;
}

Names getNames(const std::vector<ZAQObject*>& objects) {
    Names names;
    for (const ZAQObject* object : objects)
        names.push_back(object->getName());
    return names;
}

// Where the user names none: of how the file was loaded before nothing is left.
void takeStandardUnits(LoadRequest& request) {
    for (int quantity = 0; quantity < UnitDimensions::count; ++quantity)
        if (std::string& units = request.fileUnits[quantity]; units.empty())
            units = FileUnits::standard[quantity];
}

std::set<std::string> getDomains(const TROVDIImp& results) {
    std::set<std::string> domains;
    for (const auto& [path, info] : results.getDomainInfoMap())
        domains.insert(path);
    return domains;
}

// A list that names every domain, or something that is none, means all.
std::set<std::string> chooseDomains(const TROVDIImp& results, const std::string& caseName, const std::string& list) {
    const std::set<std::string> all = getDomains(results);
    const std::set<std::string> wanted =
        CaseObjects::getDomainPaths(caseName, StringUtilities::stringToVector(list, ','));
    const bool isSubset = !wanted.empty() && std::includes(all.begin(), all.end(), wanted.begin(), wanted.end());
    return isSubset ? wanted : all;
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
    CaseLoad(DataReader& reader, LoadRequest request) : reader_(reader), request_(std::move(request)) {}
    void run();
    void takeBack(bool isStopped = true); // all that it has changed; nothing when that has been done

  private:
    void findCase();
    void simplifyCaseName();
    bool refuseUnreadable();
    bool needsEverything() const;
    bool asksForOtherReading(const ZAQObject& caseObject) const;
    std::set<std::string> getWantedDomains(const TROVDIImp& results) const;
    void tellUnknownDomains(const TROVDIImp& results) const;

    void loadEverything();
    DIOpenOptions getOpenOptions() const;
    void openFile();
    void writeCase(TROVDIImp& results);
    void buildDomains(TROVDIImp& results, const std::set<std::string>& domains);
    void createRegions(TROVDIImp& results, const std::set<std::string>& domains) const;
    void tellTimestep(const TROVDIImp& results) const;
    void readSurfaceGroups(TROVDIImp& results) const;
    void updateDomains(TROVDIImp& results, const std::set<std::string>& domains) const;
    void giveBackEditedExpressions(const std::string& replacedCase) const;
    void addUserTimesteps();
    void reportMissingTimestep() const;
    bool showNearestTimestep(TROVDIImp& results); // false: there is none

    bool showTimestep(); // false: there is none, and nothing has changed
    void followTimestep(TROVDIImp& results, int before);
    bool returnToTimestep(); // after a stopped or failed change to another; false: that takes a whole load
    void takeOtherExpressions(const TROVDIImp& results) const;
    void takeOtherMesh(TROVDIImp& results, const std::set<std::string>& domains);
    void moveMesh(const std::set<std::string>& domains);

    void writeTimestep(const TROVDIImp& results);
    void finish(bool isWholeCase);
    Names getNamesOfPrevious() const;
    void updateObjectsAndViews(bool isOneOfMany) const;
    bool opensInNewView() const;
    void updateViews() const;
    void prepareHighlights() const;
    void reportFailure(const Error& error) const;
    void rememberPrevious(bool allCases);
    void beginChange();
    bool bringBackCases(); // false: not all can be read any more
    bool loadPrevious();

    int getTimestep() const { return std::atoi(request_.timestep.c_str()); }

    DataReader& reader_;
    LoadRequest request_;    // completed while the load goes on
    std::string sourceFile_; // that the file was converted from
    std::string fileType_ = "Unknown";
    bool isNewCase_ = false;
    bool isAskedAnew_ = false; // by a user who names no case: nothing is left of how the file was loaded before
    bool isOtherFile_ = false; // for a case that is loaded already, or the same file once more by force
    bool isOpen_ = false;      // the data interface has changed: a failure must be undone
    std::optional<int> timestepBefore_; // of an open case that only shows another
    std::vector<LoadRequest> previous_; // the cases that this load changes
    std::string previousActiveCase_;
    Names viewsOfGone_; // that were kept to one of the cases which this one replaces
    LoadBackup before_;
    std::shared_ptr<const ZAQInterface::History> history_;
    CaseSettings settings_;
    std::function<void()> giveBackReferences_ = [] {}; // of the user's objects, to the cases that go
};

// --- Which case, file and timestep

void DataReader::CaseLoad::findCase() {
    const ZAQObject& readerObject = CaseObjects::getReader();
    simplifyCaseName();
    const bool isKnownCase = !request_.caseName.empty(); // to the user, who wants it as it was
    isAskedAnew_ = request_.isOfUser && !isKnownCase;
    const ZAQObject* known = nullptr;
    if (!request_.caseName.empty())
        known = CaseObjects::findCase(request_.caseName);
    else if (!reader_.appendMode_) // one case stays, whichever it was
        known = reader_.getCaseObject(request_.fileName, true);
    else if (!request_.timestep.empty() || request_.isForced) // else the file is loaded once more
        known = reader_.getCaseObject(request_.fileName, false);
    if (!known && request_.fileName.empty() && isKnownCase)
        throw data::notFound(withNameHint(UserMsg("There is no case '%1'.").arg(request_.caseName), request_.caseName,
                                          getNames(CaseObjects::getCases())));
    if (!known) {
        isNewCase_ = true;
        if (request_.caseName.empty())
            request_.caseName = TROVDI::instance()->getCaseName(request_.fileName, !reader_.appendMode_, true, true);
    } else {
        request_.caseName = known->getName();
        const std::string shownFile = known->getValue("Current Results File");
        isOtherFile_ = !request_.fileName.empty() && (request_.fileName != shownFile || request_.isForced);
        if (request_.fileName.empty())
            request_.fileName = shownFile;
        if (request_.timestep.empty() && reader_.appendMode_ && request_.isForced) {
            request_.timestep = known->getValue("Current Timestep");
            request_.takesNearestTimestep = true;
        }
    }
    if (request_.timestep.empty())
        request_.timestep = firstNotEmpty(readerObject.getValue("Current Timestep"), "-1");

    const auto choose = [&](std::string& value, const char* parameter) {
        if (value.empty() && isAskedAnew_)
            value = readerObject.getValue(parameter); // where he has just said what he wants
        if (value.empty() && known && !isAskedAnew_)
            value = known->getValue(parameter);
        if (value.empty())
            value = readerObject.getValue(parameter);
    };
    choose(request_.multiConfiguration, "Multi Configuration File Load Option");
    if (isKnownCase && known && known->getValue("Current Results File") == request_.fileName &&
        request_.configuration.empty())
        request_.configuration = known->getValue("Current Configuration Name");
    choose(request_.domainsToLoad, "Domains to Load");
    choose(request_.constructFromFourier, "Construct Variables From Fourier Coefficients");
    if (isAskedAnew_)
        takeStandardUnits(request_);
}

void DataReader::CaseLoad::simplifyCaseName() {
    std::string& name = request_.caseName;
    std::replace_if(
        name.begin(), name.end(), [](char c) { return TROVDI::isIllegalNameChar(c); }, ' ');
    name = StringUtilities::simplifyWhitespace(name);
}

bool DataReader::CaseLoad::refuseUnreadable() {
    const auto conversion = ForeignFiles::convert(request_.fileName, request_.converterArguments);
    if (!conversion) {
        fileType_ = TROVDI::getFileType(request_.fileName);
    } else if (!conversion->definitionFile.empty()) {
        fileType_ = "TROV5";
        sourceFile_ = std::exchange(request_.fileName, conversion->definitionFile);
        if (!conversion->messages.empty())
            report(UserMsg("While converting '%1':\n\n%2").arg(sourceFile_).arg(conversion->messages),
                   errorType::warning);
    }
    if (fileType_ != "Unknown")
        return false; // whoever opens a damaged file learns what is wrong with it
    report(ForeignFiles::describeRefusal(request_.fileName, conversion), errorType::error);
    return true;
}

bool DataReader::CaseLoad::needsEverything() const {
    if (isNewCase_ || isOtherFile_ || !TROVDI::instance()->isInitialized(request_.caseName))
        return true;
    if (!reader_.appendMode_ && TROVDI::instance()->getFileCount() > 1)
        return true; // the others go
    const TROVDIImp& results = *getDI("", request_.caseName);
    if (results.hasFileChanged())
        return true;
    const ZAQObject& caseObject = *CaseObjects::findCase(request_.caseName);
    if (request_.isOfUser && asksForOtherReading(caseObject))
        return true;
    const std::string wanted = isAskedAnew_
                                   ? request_.domainsToLoad
                                   : firstNotEmpty(request_.domainsToLoad, caseObject.getValue("Domains to Load"));
    return chooseDomains(results, request_.caseName, wanted) != reader_.getLoadedDomains(request_.caseName);
}

// How a file is read, as a text to compare.
static std::string describeReading(const DIOpenOptions& options) {
    std::string text;
    for (const bool option :
         {options.lastConfigurationOnly, options.takeVariablesFromNearestFullTimestep, options.translateNames,
          options.precalculateRanges, options.disabled != trovdi::DIDisableLoadFlags::none})
        text += option ? " on" : " off";
    return text;
}

bool DataReader::CaseLoad::asksForOtherReading(const ZAQObject& caseObject) const {
    const auto toldByFile = TROVDI::instance()->getFileUnits(request_.caseName);
    for (const auto& [quantity, units] : request_.fileUnits)
        if (!units.empty() && !toldByFile.contains(quantity) &&
            units != caseObject.getValue("File " + UnitDimensions::getQuantityFor(quantity) + " Units"))
            return true;
    const auto reading = reader_.readings_.find(request_.caseName);
    return request_.clearsObjects || reading == reader_.readings_.end() ||
           reading->second != describeReading(getOpenOptions()) ||
           StringUtilities::isTrue(request_.constructFromFourier) !=
               caseObject.getBoolValue("Construct Variables From Fourier Coefficients") ||
           ((isAskedAnew_ || !request_.platformId.empty()) && request_.platformId != caseObject.getValue("Tovalin ID"));
}

std::set<std::string> DataReader::CaseLoad::getWantedDomains(const TROVDIImp& results) const {
    const int timestep = results.getCurrentTimestep();
    const auto& infos = results.getDomainInfoMap();
    if (std::none_of(infos.begin(), infos.end(), [&](const auto& entry) {
            return entry.second.timesteps.empty() || entry.second.timesteps.contains(timestep);
        }))
        throw data::error(UserMsg("No domains are available for timestep %1.").arg(timestep));
    ZAQObject& caseObject = *CaseObjects::findCase(request_.caseName);
    set(caseObject, "Available Domains", StringUtilities::setToString(getDomains(results), ','));
    return chooseDomains(results, request_.caseName, caseObject.getValue("Domains to Load"));
}

void DataReader::CaseLoad::tellUnknownDomains(const TROVDIImp& results) const {
    const std::set<std::string> known = getDomains(results);
    Names names;
    for (const std::string& path : known)
        names.push_back(StringUtilities::pathBaseName(path));
    for (const std::string& path :
         CaseObjects::getDomainPaths(request_.caseName, StringUtilities::stringToVector(request_.domainsToLoad, ',')))
        if (const std::string name = StringUtilities::pathBaseName(path);
            !known.contains(path) && name != "All Domains")
            Shortfalls::report(
                {withNameHint(
                     UserMsg("All domains of '%1' are loaded: '%2' is none of them.").arg(request_.fileName).arg(name),
                     name, names),
                 errorType::warning});
}

// --- A case from scratch

void DataReader::CaseLoad::rememberPrevious(bool allCases) {
    previousActiveCase_ = CaseObjects::getReader().getValue("Active Case Name");
    for (const ZAQObject* object : CaseObjects::getCases())
        if (object->getName() == request_.caseName ||
            (allCases && TROVDI::instance()->isInitialized(object->getName()))) // a state may name others to load yet
            previous_.push_back(
                {.caseName = object->getName(),
                 .fileName = object->getValue("Current Results File"),
                 .timestep = object->getValue("Current Timestep"),
                 .domainsToLoad = object->getValue("Domains to Load"),
                 .multiConfiguration = object->getValue("Multi Configuration File Load Option"),
                 .configuration = object->getValue("Current Configuration Name"),
                 .constructFromFourier = object->getValue("Construct Variables From Fourier Coefficients"),
                 .platformId = object->getValue("Tovalin ID")});
    for (const LoadRequest& previous : previous_)
        if (const TROVDIImp* open = getDI("", previous.caseName); open && open->hasFileChanged())
            ReplacedResults::forget(); // it would come back with other values
    for (const LoadRequest& previous : previous_)
        if (previous.caseName != (isNewCase_ ? previousActiveCase_ : request_.caseName))
            std::ranges::copy(getViewsOfCase(previous.caseName), std::back_inserter(viewsOfGone_));
    before_.takeCases(getNamesOfPrevious());
    settings_.take();
}

DIOpenOptions DataReader::CaseLoad::getOpenOptions() const {
    const Preferences& preferences = *Preferences::instance();
    const bool isForeign = fileType_ != "TROV5";
    DIOpenOptions options{.file = request_.fileName, .caseName = request_.caseName};
    options.lastConfigurationOnly = request_.multiConfiguration == "Last Case";
    options.configuration = request_.configuration;
    options.takeVariablesFromNearestFullTimestep = preferences.getBoolValue("Load Vars From Nearest Timestep");
    options.translateNames = !isForeign || preferences.getBoolValue("Convert to TROV5 Variable Names");
    options.precalculateRanges = isForeign && preferences.getBoolValue("Precalculate Global Ranges");
    if (!CaseObjects::getReader().getBoolValue("Load Particle Tracks"))
        options.disabled = trovdi::DIDisableLoadFlags::particleTracks;
    return options;
}

// From here on the data interface serves the new file. When it can't, nothing has changed.
void DataReader::CaseLoad::openFile() {
    DIOpenOptions options = getOpenOptions();
    options.generator = std::make_unique<PostUserNameGenerator>(request_.caseName);
    const std::string reading = describeReading(options);
    TROVDI& data = *TROVDI::instance();
    data.setLoadVarsFromNearestFullTimestepFlag(options.takeVariablesFromNearestFullTimestep);
    try {
        data.initialize(std::move(options), reader_.appendMode_ ? TROVDI::appendCase : TROVDI::replaceCases);
    } catch (const trovdi::DIFailure& failure) {
        throw file::error(UserMsg("Error reading file '%1':\n%2").arg(request_.fileName).arg(failure.getText()),
                          failure.getPlace());
    }
    reader_.readings_[request_.caseName] = reading;
}

void DataReader::CaseLoad::writeCase(TROVDIImp& results) {
    ZAQObject& readerObject = CaseObjects::getReader();
    if (!CaseObjects::findCase(request_.caseName))
        ZAQCoreAPI::instance()->processZAQ("DATA READER:\n  CASE:" + request_.caseName + "\n  END\nEND\n",
                                           zaqUpdateLater);
    ZAQObject& caseObject = *CaseObjects::findCase(request_.caseName);
    for (ZAQObject* object : {&readerObject, &caseObject}) {
        set(*object, "Current Results File", request_.fileName);
        set(*object, "Current Case Name", firstNotEmpty(sourceFile_, request_.fileName));
        set(*object, "Current File Type", fileType_);
        set(*object, "Current Results File Version", std::to_string(results.getFileVersion()));
        set(*object, "File Is Turbo", results.isFileTurbo());
    }
    set(readerObject, "Active Case Name", request_.caseName);
    set(readerObject, "Append Results", reader_.appendMode_);
    set(caseObject, "Multi Configuration File Load Option", request_.multiConfiguration);
    set(caseObject, "Construct Variables From Fourier Coefficients", request_.constructFromFourier);
    set(caseObject, "File Has Multiple Configurations", results.hasMultiConfigurations());
    set(caseObject, "Case Is Transient", results.isTransientCase());
    if (isAskedAnew_ || !request_.domainsToLoad.empty())
        set(caseObject, "Domains to Load", request_.domainsToLoad);
    if (isAskedAnew_ || !request_.platformId.empty())
        set(caseObject, "Tovalin ID", request_.platformId);
    for (const auto& [quantity, units] : request_.fileUnits)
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
    tellTimestep(results);
}

void DataReader::CaseLoad::tellTimestep(const TROVDIImp& results) const {
    for (ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (auto* part = dynamic_cast<ResGeometricZAQObject*>(object);
            part && object->getPath().starts_with(getCasePath(request_.caseName) + "/"))
            part->setCurrentTimestep(results.getCurrentTimestep());
}

void DataReader::CaseLoad::loadEverything() {
    const bool isFirstFile = getDI() == nullptr || !reader_.appendMode_;
    reader_.tell(&CaseObserver::aboutToLoad, request_.caseName);
    rememberPrevious(!reader_.appendMode_);
    std::optional<TypedNumbers> typedNumbers;
    if (isFirstFile && (getDI() || !reader_.unloaded_.empty())) // else there were no results yet that told units
        typedNumbers.emplace();
    openFile();
    beginChange();

    for (const LoadRequest& previous : previous_) {
        reader_.tell(&CaseObserver::aboutToGo, previous.caseName, true);
        reader_.removeCase(previous.caseName, previous.caseName == request_.caseName);
        if (previous.fileName != request_.fileName &&
            previous.fileName == CaseObjects::getReader().getValue("Master Results File"))
            set(CaseObjects::getReader(), "Master Results File", "");
    }
    reader_.removeCase(request_.caseName, true); // parts that a text has named before there were results
    if (!reader_.appendMode_)
        CaseUpdates::removeVariables();
    if (request_.clearsObjects) {
        before_.clearUserObjects();
        if (reader_.makeInitialState_)
            reader_.makeInitialState_();
    }
    TROVDIImp& results = *getDI("", request_.caseName);
    writeCase(results);
    const bool isBackAgain = isNewCase_ && reader_.unloaded_.contains(request_.fileName);
    if (isBackAgain)
        reader_.unloaded_.at(request_.fileName).giveBackOptions(request_.caseName);
    CaseUpdates::takeSolutionUnits(request_.caseName, isFirstFile);
    if (typedNumbers)
        typedNumbers->keepMeaning();
    makeBladeRowTimesteps(request_.caseName, results);
    addUserTimesteps();
    if (!results.setCurrentTimestep(getTimestep())) {
        if (!request_.takesNearestTimestep)
            reportMissingTimestep();
        if (!request_.takesNearestTimestep || !showNearestTimestep(results))
            request_.timestep = "-1"; // the file was opened at its final state
    }

    const std::set<std::string> domains = getWantedDomains(results);
    buildDomains(results, domains);
    createRegions(results, domains);
    RegionUtilities::setPeriodicBoundaries(results);
    VariableUtilities::createVariableObjects(request_.caseName, results, reader_.appendMode_);
    const bool isSameCase = reader_.appendMode_ || reader_.isRestoring_;
    const std::string& replaced = isSameCase ? request_.caseName : previousActiveCase_;
    updateDomains(results, domains);
    for (const std::string& path : domains)
        dynamic_cast<DomainGeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(path)).rememberResultsSettings();
    const std::string& predecessor = isNewCase_ ? replaced : request_.caseName; // whose settings it has
    settings_.giveBack(predecessor, request_.caseName);
    const bool isSuccessor = isNewCase_ && previous_.empty() && CaseObjects::getCases().size() == 1;
    if (isBackAgain)
        reader_.unloaded_.at(request_.fileName).giveBackUnloaded(request_.caseName);
    else if (isSuccessor && !request_.clearsObjects && reader_.unloaded_.contains(""))
        reader_.unloaded_.at("").giveBackUnloaded(request_.caseName);
    CaseUpdates::takeFileExpressions(request_.caseName, results, reader_.appendMode_);
    if (!request_.clearsObjects)
        giveBackEditedExpressions(predecessor);
    CaseUpdates::updateDeformation(&results);
    CaseUpdates::writeTurboComponents(request_.caseName, results);
    CaseUpdates::moveBesideOthers(request_.caseName, domains);
    readSurfaceGroups(results);
    if (const std::string omissions = results.getSetting("Omissions"); !omissions.empty())
        report(UserMsg("Some of what '%1' holds can't be shown:%2").arg(request_.fileName).arg(omissions),
               errorType::warning);
    if (const std::string renamed = results.getSetting("Renamed Variables"); !renamed.empty())
        report(UserMsg("Variables of '%1' that are named like the program's own are called otherwise here:%2")
                   .arg(request_.fileName)
                   .arg(renamed),
               errorType::warning);
    giveBackReferences_ = CaseSettings::renameReferences(replaced, request_.caseName);
}

void DataReader::CaseLoad::giveBackEditedExpressions(const std::string& replacedCase) const {
    using Results = LoadBackup::Results;
    const Results results = previous_.empty()                                          ? Results::further
                            : settings_.isSameMachine(replacedCase, request_.caseName) ? Results::ofSameMachine
                                                                                       : Results::ofOtherMachine;
    before_.giveBackEditedExpressions(request_.caseName, results);
}

void DataReader::CaseLoad::updateDomains(TROVDIImp& results, const std::set<std::string>& domains) const {
    if (results.isFileTurbo() && fileType_ == "TROV5" && Preferences::instance()->getBoolValue("Disable Region Load"))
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
                   .arg(request_.fileName)
                   .arg(StringUtilities::vectorToString(actions, "; ")),
               errorType::warning);
}

// Those that the user has added to the case before.
void DataReader::CaseLoad::addUserTimesteps() {
    const std::string files = CaseObjects::findCase(request_.caseName)->getValue("Additional Timestep Files");
    for (const std::string& file : StringUtilities::stringToVector(files, ','))
        try {
            TROVDI::instance()->getImp("", request_.caseName)->addTimestep(TROVDI::getTransientInfo(file));
        } catch (const trovdi::DIFailure& failure) {
            report(UserMsg("Case '%1' lacks the timestep of file '%2', which can't be read any more.\n%3")
                       .arg(request_.caseName)
                       .arg(file)
                       .arg(failure.getText()),
                   errorType::warning);
        }
}

bool DataReader::CaseLoad::showNearestTimestep(TROVDIImp& results) {
    const int nearest = CaseObjects::findNearestTimestep(results.getTransientInfoMap(), getTimestep());
    const bool isThere = results.setCurrentTimestep(nearest);
    const UserMsg missing = CaseObjects::describeMissingTimestep(getTimestep(), request_.caseName);
    report(isThere ? UserMsg("%1 Timestep %2 is shown.").arg(missing).arg(nearest) : missing, errorType::warning);
    if (isThere)
        request_.timestep = std::to_string(nearest);
    return isThere;
}

void DataReader::CaseLoad::reportMissingTimestep() const {
    Shortfalls::report({CaseObjects::describeMissingTimestep(getTimestep(), request_.caseName), errorType::warning});
}

// --- Another timestep of an open case

bool DataReader::CaseLoad::showTimestep() {
    TROVDIImp& results = *getDI("", request_.caseName);
    const int before = results.getCurrentTimestep();
    rememberPrevious(false);
    requireReadable(reader_.getFileForTimestepAndCase(getTimestep(), request_.caseName));
    results.openTimestep(getTimestep());
    if (!results.setCurrentTimestep(getTimestep())) {
        reportMissingTimestep();
        return false;
    }
    beginChange();
    timestepBefore_ = before;
    followTimestep(results, before);
    return true;
}

void DataReader::CaseLoad::followTimestep(TROVDIImp& results, int before) {
    Reads::changed(Reads::named("timestep", request_.caseName));
    const std::set<std::string> domains = reader_.getLoadedDomains(request_.caseName);
    DataStorage& store = *DataStorage::instance();
    for (const std::string& domain : domains)
        store.clearVariables(DataStorage::ClearResultsVariables | DataStorage::ClearSystemVariables, domain);

    tellTimestep(results);
    if (!results.isCurrentTimestepValid())
        return; // the case shows nothing
    if (before == TROVDIImp::noTimestep || results.configurationChangedSince(before))
        takeOtherMesh(results, domains);
    else
        moveMesh(domains);
}

// The mesh is still that from before, but for its place.
bool DataReader::CaseLoad::returnToTimestep() {
    TROVDIImp* const results = timestepBefore_ ? getDI("", request_.caseName) : nullptr;
    const int stopped = results ? results->getCurrentTimestep() : TROVDIImp::noTimestep;
    if (stopped == TROVDIImp::noTimestep || *timestepBefore_ == TROVDIImp::noTimestep ||
        results->configurationChangedSince(*timestepBefore_) || !results->setCurrentTimestep(*timestepBefore_))
        return false;
    followTimestep(*results, stopped);
    before_.giveBackCases();
    CaseUpdates::activateCase(previousActiveCase_);
    results->endDataStep();
    reader_.tell(&CaseObserver::timestepChanged, request_.caseName);
    return true;
}

// Another configuration has its own. What the user has made of those stays.
void DataReader::CaseLoad::takeOtherExpressions(const TROVDIImp& results) const {
    const ParamMap edited = ResultsExpressions::instance().getEdited();
    const std::string before = CaseObjects::findCase(request_.caseName)->getValue("Expression List");
    CaseUpdates::removeExpressions(StringUtilities::stringToVector(before, ','));
    CaseUpdates::takeFileExpressions(request_.caseName, results, true);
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
    VariableUtilities::createVariableObjects(request_.caseName, results, true); // its file may have others
    takeOtherExpressions(results);
}

void DataReader::CaseLoad::moveMesh(const std::set<std::string>& domains) {
    std::set<std::string> moved, reread;
    DataStorage::instance()->updateDomainVertices(request_.caseName, domains, moved, reread);
    moved.merge(reread);
    for (const std::string& path : moved)
        dynamic_cast<GenericZAQObject&>(*ObjectDB::instance()->getObjectByPath(path)).setPending();
}

// --- The end, good or bad

void DataReader::CaseLoad::writeTimestep(const TROVDIImp& results) {
    ZAQObject& caseObject = *CaseObjects::findCase(request_.caseName);
    const auto& timesteps = results.getTransientInfoMap();
    const auto shown = timesteps.find(results.getCurrentTimestep());
    set(caseObject, "Previous Timestep", caseObject.getValue("Current Timestep"));
    set(caseObject, "Current Timestep", request_.timestep);
    static const BoolFromEnvironment isToldToReader("TROVPOST_SET_DR_CURRENT_TS");
    if (isToldToReader)
        set(CaseObjects::getReader(), "Current Timestep", request_.timestep);
    set(caseObject, "Current Timevalue",
        shown == timesteps.end() ? "0" : StringUtilities::toString(shown->second.time));
    CaseUpdates::writeTimesteps(caseObject, results);
    set(caseObject, "Current Mesh File", results.getCurrentMeshFile());
    set(caseObject, "Current Configuration Name",
        shown == timesteps.end() ? request_.configuration : shown->second.configurationName);
}

void DataReader::CaseLoad::finish(bool isWholeCase) {
    std::optional<KnownTroubles> knownTroubles;
    isWholeCase ? KnownTroubles::forget() : void(knownTroubles.emplace());
    TROVDIImp& results = *getDI("", request_.caseName);
    writeTimestep(results);
    CaseUpdates::activateCase(request_.caseName);
    results.notifyDataLoaded();

    CaseUpdates::writeCaseList();
    const bool isBack = reader_.isRestoring_; // views and cameras are still there, and plots come when all cases are
    const bool isFirstCase = isNewCase_ && previousActiveCase_.empty() && !isBack;
    const bool isSeenAnew = (isNewCase_ || request_.isOfUser) && !request_.keepsCamera && !isBack;
    const bool mustCentre = isSeenAnew || request_.clearsObjects;
    if (isSeenAnew)
        resetCameras();
    CaseUpdates::updateWireframe(isNewCase_);
    if (isWholeCase)
        RunRanges::instance().forget(request_.caseName);
    DataStorage::instance()->readCustomVariables();
    reader_.unloaded_.erase(request_.fileName);
    reader_.tell(isWholeCase ? &CaseObserver::resultsRead : &CaseObserver::timestepChanged, request_.caseName);
    const bool isOneOfMany = reader_.isReloading_ && !isNewCase_;
    if (!isBack)
        updateObjectsAndViews(isOneOfMany);
    if (isNewCase_ || isOtherFile_)
        prepareHighlights();
    else if (!isOneOfMany)
        redrawRegionHighlights(request_.caseName);
    if (mustCentre)
        ViewerInterface::instance()->centerView(true);
    else if (isFirstCase)
        ViewerInterface::instance()->centerUnplacedViews();
    results.endDataStep();
    if (isWholeCase)
        reader_.tell(&CaseObserver::loaded, request_.caseName, isNewCase_);
    else if (const ZAQObject& now = *CaseObjects::findCase(request_.caseName);
             history_ && now.getValue("Previous Timestep") == now.getValue("Current Timestep"))
        ZAQInterface::instance()->giveBack(*history_); // nothing has changed
}

void DataReader::CaseLoad::updateObjectsAndViews(bool isOneOfMany) const {
    if (isNewCase_) // texts in a view mean its cases
        keepFiguresFrom(request_.caseName);
    if (opensInNewView())
        keepNumberedViewsFrom(request_.caseName);
    if (!timestepChangeInProgress && !isOneOfMany)
        CaseUpdates::updateObjects();
    removeViewportsOf(viewsOfGone_);
    if (isNewCase_)
        updateViews();
}

Names DataReader::CaseLoad::getNamesOfPrevious() const {
    Names names;
    for (const LoadRequest& previous : previous_)
        names.push_back(previous.caseName);
    return names;
}

bool DataReader::CaseLoad::opensInNewView() const {
    const ZAQObject& reader = CaseObjects::getReader();
    return isNewCase_ && reader_.appendMode_ && reader.getBoolValue("Open in New View") &&
           !reader.getBoolValue("Open to Compare") && !hasNumberedView(request_.caseName);
}

void DataReader::CaseLoad::updateViews() const {
    if (const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject())
        manager->applyToViewer(); // its ruler is in the units of the results
    if (CaseObjects::getReader().getBoolValue("Open to Compare"))
        return; // the comparison arranges them
    if (!reader_.appendMode_)
        updateViewportViewsForLoad(getNamesOfPrevious());
    else if (opensInNewView())
        updateNumberedViewsValidCase(request_.caseName);
}

void DataReader::CaseLoad::prepareHighlights() const {
    const Preferences& preferences = *Preferences::instance();
    const bool boundaries = preferences.getBoolValue("Object Highlighting");
    const bool otherRegions = preferences.getBoolValue("Pregenerate Region Highlight");
    Names regions;
    for (const GeometricZAQObject* region : getAllRegionObjects())
        if ((region->getType() == "BOUNDARY" ? boundaries : otherRegions) &&
            region->getValue("Case Name") == request_.caseName)
            regions.push_back(region->getPath());
    constexpr size_t most = 200; // more would slow each click down: the GUI asks for those that it comes to need
    if (!regions.empty() && regions.size() <= most)
        pregenerateRegionHighlights(regions, "");
}

// From here on a failure must be undone.
void DataReader::CaseLoad::beginChange() {
    isOpen_ = true;
    if (timestepChangeInProgress)
        return;
    history_ = ZAQInterface::instance()->getHistory();
    ZAQInterface::instance()->clearUndoStacks();
}

void DataReader::CaseLoad::takeBack(bool isStopped) {
    if (!std::exchange(isOpen_, false))
        return;
    const UninterruptedWork backToBefore;
    const bool areAllBack = returnToTimestep() || bringBackCases();
    if (reader_.isRestoring_)
        return; // the file from before can't be read any more either
    if (history_ && areAllBack)
        ZAQInterface::instance()->giveBack(*history_);
    // What the user has stopped, he gets back with the plots that were there.
    if (!timestepChangeInProgress && !(isStopped && ReplacedResults::willBeTakenBack()))
        CaseUpdates::updateObjects();
}

bool DataReader::CaseLoad::bringBackCases() {
    if (previous_.empty() || reader_.isRestoring_) {
        keepFiguresFrom(request_.caseName);
        const auto settings = reader_.unloaded_;
        reader_.unloadCase(request_.caseName, false);
        reader_.unloaded_ = settings; // not those of half a case
    } else {
        reader_.tell(&CaseObserver::aboutToGo, request_.caseName, true);
        TROVDI::instance()->unloadCaseOrFile(request_.caseName);
        reader_.removeCase(request_.caseName, false);
        reader_.remakeVariables();
    }
    if (reader_.isRestoring_)
        return false;
    before_.giveBackCases();
    const bool areAllBack = loadPrevious();
    giveBackReferences_();
    settings_.giveBack("", "");
    before_.giveBackUserObjects();
    reader_.tell(&CaseObserver::loadUndone);
    return areAllBack;
}

bool DataReader::CaseLoad::loadPrevious() {
    const bool wasAppending = reader_.appendMode_;
    bool areAllBack = true;
    reader_.isRestoring_ = true;
    for (const LoadRequest& previous : previous_) {
        reader_.appendMode_ = getDI() != nullptr;
        CaseLoad(reader_, previous).run();
        if (!TROVDI::instance()->isInitialized(previous.caseName)) {
            CaseObjects::deleteObjects({getCasePath(previous.caseName)});
            areAllBack = false;
        }
    }
    reader_.isRestoring_ = false;
    reader_.appendMode_ = wasAppending;
    if (areAllBack)
        before_.giveBackCases(); // the loads have written the DATA READER
    else
        reader_.followRemainingCases();
    CaseUpdates::activateCase(previousActiveCase_);
    return areAllBack;
}

// Not every error says which file it is about.
void DataReader::CaseLoad::reportFailure(const Error& error) const {
    if (error.getEnglishMessage().find(request_.fileName) != std::string::npos)
        ErrorReporter::instance().reportError(error);
    else
        report(UserMsg("Error reading file '%1':\n%2").arg(request_.fileName).arg(error.getText()), errorType::error);
}

void DataReader::CaseLoad::run() {
    findCase();
    if (refuseUnreadable())
        return;
    const ViewerUpdateSentry oneChange;
    try {
        const bool isWholeCase = needsEverything();
        if (isWholeCase)
            loadEverything();
        else if (!showTimestep())
            return;
        if (request_.isOfUser || (isWholeCase && !reader_.isRestoring_))
            tellUnknownDomains(*getDI("", request_.caseName));
        finish(isWholeCase);
    } catch (const Interrupt&) {
        takeBack();
        throw;
    } catch (const Error& error) {
        reportFailure(error);
        takeBack(false);
    } catch (const std::bad_alloc&) {
        takeBack(false);
        report(UserMsg("Operation failed. Insufficient memory."), errorType::severe);
    } catch (const std::exception& error) {
        report(UserMsg("Operation failed. (System exception: %1)").arg(error.what()), errorType::severe);
        takeBack(false);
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
    const std::string append =
        firstNotEmpty(request.appendResults, CaseObjects::getReader().getValue("Append Results"));
    appendMode_ = StringUtilities::isTrue(append) && getDI() != nullptr;
    std::vector<LoadRequest> loads; // by force, a file is read again wherever it is shown
    if (appendMode_ && request.isForced && request.caseName.empty())
        for (const ZAQObject* object : CaseObjects::getCases())
            if (object->getValue("Current Results File") == request.fileName) {
                loads.push_back(request);
                loads.back().caseName = object->getName();
                takeStandardUnits(loads.back());
            }
    if (loads.size() > 1) {
        loadTogether(loads, CaseObjects::getReader().getValue("Active Case Name"));
        return;
    }
    const bool wasOpen = TROVDI::instance()->isInitialized(request.caseName);
    const auto single = std::make_shared<CaseLoad>(*this, request);
    single->run();
    if (isReloading_ && wasOpen)
        reloaded_.push_back(single);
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
        takeStandardUnits(each);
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
