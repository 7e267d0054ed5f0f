// How cases go.

#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/CasesBefore.h"
#include "Corvane/src/loading/CaseSettings.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerUpdateSentry.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

using CaseObjects::set;

// The objects of a case and all that the store keeps for them. The data interface is the caller's.
void DataReader::removeCase(const std::string& caseName, bool keepsCaseObject) {
    DataStorage& store = *DataStorage::instance();
    std::set<std::string> domains;
    for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
        if (CaseObjects::belongsToCase(domain, caseName))
            domains.insert(domain->getPath());
    // The paths are gathered beforehand, as what the store keeps is found by path and the domain
    // objects themselves are deleted only at the end. The store is emptied even when no case
    // object is found afterwards.
    for (const std::string& domain : domains) { // with its copies
        store.clearVariables(DataStorage::ClearAllVariables, domain);
        store.clearGeometry(domain);
        loadedDomains_.erase(domain);
    }
    // An empty set is what clearAndReset passes when everything goes, so a case without domains
    // must not make this call.
    if (!domains.empty())
        transformer_->clearTransforms(domains);

    const ZAQObject* caseObject = CaseObjects::findCase(caseName);
    if (!caseObject)
        return;
    // The paths are listed first and deleted in one go, so that no child is deleted while its
    // parent's children are being walked. With keepsCaseObject, the case object and the children
    // that are its own settings stay, and its other children go.
    Names paths;
    if (!keepsCaseObject)
        paths.push_back(caseObject->getPath());
    else
        for (const ZAQObject* child : caseObject->getChildObjects())
            if (!CaseObjects::isOwnSetting(*child))
                paths.push_back(child->getPath());
    CaseObjects::deleteObjects(paths);
}

// Their objects tell what all open cases have. What users have set on them stays.
void DataReader::remakeVariables() {
    // The settings have to be taken before the variables are removed, since they are read from
    // those objects. They go back once the new objects exist.
    CaseSettings settings;
    settings.take();
    CaseUpdates::removeVariables();
    // The exchange passes false for the first case that has results and true for those after it.
    // With three cases of which the second has no results, the calls get false and true. After the
    // loop the flag tells whether any variables were made, and without any the custom variables
    // aren't read.
    bool isFurther = false;
    for (const ZAQObject* object : CaseObjects::getCases())
        if (const TROVDIImp* results = getDI("", object->getName()))
            VariableUtilities::createVariableObjects(object->getName(), *results, std::exchange(isFurther, true));
    if (isFurther)
        DataStorage::instance()->readCustomVariables();
    settings.giveBack("", "");
}

void DataReader::unloadCase(const std::string& nameOrFile, bool cleanReferences) {
    // Either a case name or a file name is turned into the case's own name here. An unknown one,
    // or a case whose results aren't initialized, ends the call without a change.
    const ZAQObject* caseObject = getCaseObject(nameOrFile, false);
    const std::string caseName = caseObject ? caseObject->getName() : "";
    if (caseName.empty() || !TROVDI::instance()->isInitialized(caseName))
        return;
    // It is shared because the function that is kept for undoing needs it long after this method
    // has returned. It has to take the case while that is still whole.
    const auto before = std::make_shared<CasesBefore>(*this);
    before->take(caseName, false);
    before->beginChange();
    closeCase(caseName, cleanReferences);
    // This comes after closeCase, which clears the undo stacks and would take the way back with
    // them.
    ZAQInterface::instance()->keepWayBack([before] { before->bringBack(true); });
}

// The case object must exist, because its values are read here without a check; unloadCase makes
// sure of that. First comes all that needs the case still in place, then its removal, then what
// adapts the rest to its absence.
void DataReader::closeCase(const std::string& caseName, bool cleanReferences) {
    const UninterruptedWork wholeCase;
    const ViewerUpdateSentry oneChange;
    ZAQInterface::instance()->clearUndoStacks();
    // The numbers are found now, while the case still counts among the open ones.
    numbersOfGone_ = {caseName, findCountedNumbers()};
    const ZAQObject* const caseObject = CaseObjects::findCase(caseName);
    // The entry goes by results file and not by case name, the same key that expectCase uses. A
    // missing entry is made here.
    CaseSettings& settings = unloaded_[caseObject->getValue("Current Results File")];
    settings.takeUnloaded(caseName);
    settings.addLeftOut(settings_);
    unloaded_[""] = settings; // for those that come in its place
    for (ZAQObject* calculator : ObjectDB::instance()->getAllObjectsByType("CALCULATOR"))
        if (calculator->getValue("Case Name") == caseName) // or it would find nothing in the others
            set(*calculator, "Case Name", "");
    // The list is read now since removeCase deletes the case object, while the expressions
    // themselves go only after that.
    const Names expressions = StringUtilities::stringToVector(caseObject->getValue("Expression List"), ',');

    keepOwnCasesBeforeUnload(caseName);
    tell(&CaseObserver::aboutToGo, caseName, false);
    // The closing case is still counted here, so more than one means that another stays. With two
    // open cases the figures are kept, with the last one they aren't.
    if (CaseObjects::getCases().size() > 1)
        keepFiguresFrom(""); // those of all cases mean this one too when it comes back
    // The choice is remembered before references to the case are cleared, and the returned
    // function is called when the remaining cases have settled.
    const std::function<void()> waitForChosenCases = rememberChosenCases();
    const Viewports viewports = getViewports();
    clearViewCaseReferences(caseName);
    // Viewports are noted under the case only if clearing its references has changed the views.
    // giveBackViews uses the entry when the case is there again.
    if (getViewportViews(false) != viewports.views)
        viewports_[caseName] = viewports;
    if (cleanReferences)
        CaseUpdates::removeDomainGroup(CaseObjects::getDomainGroupName(caseName));
    removeCase(caseName, false);
    TROVDI::instance()->unloadCaseOrFile(caseName);
    CaseUpdates::removeExpressions(expressions);
    CaseObjects::deleteObjects(VariableUtilities::getVariablesToUnload());
    followRemainingCases();
    releaseViews();
    waitForChosenCases();
    releaseOwnCases(false);
    tell(&CaseObserver::gone, caseName);
}

// A case is there beside others again.
void DataReader::giveBackViews() {
    returnViewsToCases();
    // An entry whose case is still absent stays for a later call. One that has been given back is
    // erased, so it can't be applied twice.
    std::erase_if(viewports_, [](const auto& entry) {
        const auto& [caseName, before] = entry;
        if (!CaseObjects::findCase(caseName))
            return false;
        giveBackViewports(before, caseName);
        return true;
    });
}

// Other results have taken the place of all. Of these cases only their settings are kept.
void DataReader::forgetAbsentCases() {
    // The entries of unloaded_ remain, each without its states, so a file that is loaded again
    // still finds its settings.
    viewports_.clear();
    for (auto& [file, settings] : unloaded_)
        settings.leaveStates();
}

// After one is gone.
void DataReader::followRemainingCases() {
    // The domain groups are made anew from what is left, so the closed case has to be removed
    // before this is called.
    loadedDomains_ = CaseUpdates::updateDomainGroups();
    remakeVariables();
    const std::vector<ZAQObject*> remaining = CaseObjects::getCases();
    if (remaining.empty()) {
        const std::set<std::string>& ofTime = getSystemExpressions();
        Names told;
        // Only names that are defined now are passed on for removal.
        std::ranges::copy_if(ofTime, std::back_inserter(told),
                             [](const std::string& name) { return ResultsExpressions::instance().isDefined(name); });
        CaseUpdates::removeExpressions(told);
        CaseUpdates::updateDeformation(nullptr);
        CaseUpdates::removeWireframe();
        // With no case left the reader object goes as well. The return is needed, since what
        // follows takes the first of the remaining cases.
        Names paths = ZAQCoreAPI::instance()->getTopObjectPathsByType("DOMAIN GROUP");
        paths.push_back("/DATA READER");
        CaseObjects::deleteObjects(paths);
        return;
    }
    ZAQObject& reader = CaseObjects::getReader();
    // If the closed case was the active one, its name finds nothing and the first remaining case
    // takes over. Otherwise the active case stays as it was.
    const ZAQObject* active = CaseObjects::findCase(reader.getValue("Active Case Name"));
    if (!active)
        active = remaining.front();
    CaseUpdates::activateCase(active->getName());
    CaseUpdates::writeCaseList();
    // The master file counts as gone only when no remaining case uses it. If two cases show the
    // same file and one closes, the value stays.
    const bool isMasterGone = std::none_of(remaining.begin(), remaining.end(), [&](const ZAQObject* object) {
        return object->getValue("Current Results File") == reader.getValue("Master Results File");
    });
    if (isMasterGone)
        set(reader, "Master Results File", "");
    CaseUpdates::updateDeformation(getDI("", active->getName()));
    CaseUpdates::updateWireframe(false);
}

void DataReader::unloadFile(const std::string& fileName, bool cleanReferences) {
    // The names are collected before anything is unloaded, because unloadCase deletes case objects
    // and so changes the list that is walked here. An empty file name matches no case, not even
    // one whose own value is empty.
    Names names;
    for (const ZAQObject* object : CaseObjects::getCases())
        if (!fileName.empty() && object->getValue("Current Results File") == fileName)
            names.push_back(object->getName());
    for (const std::string& name : names)
        unloadCase(name, cleanReferences);
}

void DataReader::expectCase(const std::string& resultsFile, const ObjectBlock& savedCase,
                            CaseSettings::Absence absence) {
    // Whatever was kept for this file before is dropped, so that the saved case isn't mixed with
    // older settings.
    CaseSettings& settings = unloaded_[resultsFile] = {};
    settings.takeSaved(savedCase);
    settings.noteAbsence(absence, savedCase);
}

std::vector<ObjectBlock> DataReader::describeCases(CaseSettings::Absence absence) const {
    std::vector<ObjectBlock> cases;
    for (const auto& [file, settings] : unloaded_)
        if (std::optional<ObjectBlock> described = settings.describe(absence, file);
            described && !CaseObjects::findCase(described->name)) // it may have come from another place
            cases.push_back(std::move(*described));
    return cases;
}

void DataReader::forgetSettings() {
    unloaded_.clear();
    viewports_.clear();
    settings_ = {};
}

void DataReader::clearAndReset() {
    const ViewerUpdateSentry oneChange;
    ZAQInterface::instance()->clearUndoStacks();
    loadedDomains_.clear();
    forgetSettings();
    numbersOfGone_ = {};

    // Colour maps are the user's, unless they came with a state.
    Names paths;
    // Top objects are picked by path and deleted later. The file processing object stays, and so
    // does a colour map unless its storage type is "State" and it isn't the default one.
    for (const ZAQObject* object : ObjectDB::instance()->getChildren(""))
        if (object->getType() != "FILE PROCESSING" &&
            (!object->isA("colourmap") ||
             (object->getType() != "COLOUR MAP DEFAULT" && object->getValue("Colour Map Storage Type") == "State")))
            paths.push_back(object->getPath());
    DataStorage::instance()->clearVariables(); // first: that a file has changed is no news of results that go
    CaseObjects::deleteObjects(paths);
    DataStorage::instance()->clearAllGeometries();
    // The empty set stands for the transforms of all domains.
    transformer_->clearTransforms({});
    ResultsExpressions::instance() = {};
    TROVDI::instance()->terminate();
    // Observers hear of it when objects, store and results are gone, but before the initial state
    // is made.
    tell(&CaseObserver::allGone);
    if (makeInitialState_)
        makeInitialState_();
    // The stacks are cleared a second time so that none of the steps above, nor the making of the
    // initial state, can be undone.
    ZAQInterface::instance()->clearUndoStacks();
}

} // namespace yol
