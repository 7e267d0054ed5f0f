/*
 * Keeps what a load may change, and puts it back when the load fails or is stopped. take copies it
 * while nothing has changed; beginChange marks the point from which bringBack has something to
 * undo. Meanwhile the new case can take over settings, edited expressions and references from the
 * remembered ones. The way back first tries to show the earlier timestep again; only when that
 * can't be done are the remembered cases loaded again from their requests.
 */
#include "Corvane/src/loading/CasesBefore.h"

#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ReplacedResults.h"
#include "yol/ZAQCore/StepRecord.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

void DataReader::CasesBefore::take(const std::string& loadedCase, bool all) {
    loadedCase_ = loadedCase;
    order_ = ObjectDB::instance()->getAllObjectPaths();
    activeCase_ = CaseObjects::getReader().getValue("Active Case Name");
    for (const ZAQObject* object : CaseObjects::getCases())
        if (object->getName() == loadedCase ||
            (all && TROVDI::instance()->isInitialized(object->getName()))) // a state may name others to load yet
            cases_.push_back({.caseName = object->getName(),
                              .fileName = object->getValue("Current Results File"),
                              .timestep = object->getValue("Current Timestep"),
                              .domainsToLoad = object->getValue("Domains to Load"),
                              .multiConfiguration = object->getValue("Multi Configuration File Load Option"),
                              .configuration = object->getValue("Current Configuration Name"),
                              .constructFromFourier = object->getValue("Construct Variables From Fourier Coefficients"),
                              .platformId = object->getValue("Tovalin ID")});
    for (const LoadRequest& each : cases_)
        if (const TROVDIImp* open = getDI("", each.caseName); open && open->hasFileChanged())
            ReplacedResults::forget(); // it would come back with other values
    // getNames reads cases_, so the list must be complete before this.
    objects_.takeCases(getNames());
    settings_.take();
    settings_.addLeftOut(reader_.settings_);
    reader_.settings_ = settings_;
    // These two have no default, unlike giveBackReferences_, and calling an empty std::function
    // throws. So take must have run before bringBack has anything to undo.
    giveBackFrozenCopies_ = FrozenCopies::remember();
    giveBackOwnCases_ = rememberOwnCases();
    unloaded_ = reader_.unloaded_;
    viewports_ = reader_.viewports_;
    readings_ = reader_.readings_;
}

Names DataReader::CasesBefore::getNames() const {
    Names names;
    for (const LoadRequest& each : cases_)
        names.push_back(each.caseName);
    return names;
}

// --- What those have of them that come

void DataReader::CasesBefore::giveBackSettings(const std::string& oldCase, const std::string& newCase) const {
    settings_.giveBack(oldCase, newCase);
}

// The loaded case that a new one is another design of: it has the most parts of the same names. Of several the active
// one, and that, too, where none has any. And whether it has any domain of the new one.
static std::pair<std::string, bool> findSameDesign(const std::string& newCase, const std::string& activeCase) {
    // A part's path without that of its parent, put behind the path of the new case, is where its
    // namesake would be.
    const std::string after = OpenCases::getCasePath(newCase);
    const auto countShared = [&](const std::string& caseName) {
        // Pairs compare by their first number, then by the second: 2 shared domains with 3 parts
        // in all beat 1 domain with 9 parts.
        std::pair<size_t, size_t> shared; // of domains, of all parts
        for (const ZAQObject* part : CaseObjects::findCase(caseName)->getChildObjects())
            if (!CaseObjects::isOwnSetting(*part) &&
                ObjectDB::instance()->hasObject(after + part->getPath().substr(part->getParentPath().size()))) {
                shared.first += part->getType() == "DOMAIN";
                ++shared.second;
            }
        return shared;
    };
    std::string design = activeCase;
    // The active case sets the mark, and another must exceed it, so a tie leaves the active one.
    // Where that isn't open the mark is 0 and 0, and its name is returned if no other shares a
    // part.
    auto most = CaseObjects::findCase(activeCase) ? countShared(activeCase) : std::pair<size_t, size_t>();
    for (const ZAQObject* object : CaseObjects::getCases())
        if (object->getName() != newCase)
            if (const auto shared = countShared(object->getName()); shared > most) {
                most = shared;
                design = object->getName();
            }
    return {design, most.first > 0};
}

void DataReader::CasesBefore::shareMachine(const std::string& newCase) const {
    const auto [design, hasDomains] = findSameDesign(newCase, activeCase_);
    settings_.shareMachine(design, newCase);
    // Unloaded cases are asked only when no open one shares a domain and the new case isn't alone.
    // The first that has something to share ends the search.
    if (hasDomains || CaseObjects::getCases().size() < 2)
        return;
    for (const auto& [file, gone] : unloaded_) // the last one comes first
        if (gone.shareUnloadedMachine(newCase))
            return;
}

void DataReader::CasesBefore::giveBackEditedExpressions(const std::string& oldCase, const std::string& newCase) const {
    using Results = LoadBackup::Results;
    // Without remembered cases there is nothing to compare, so that is asked first; only then does
    // the machine decide.
    const Results results = cases_.empty()                              ? Results::further
                            : settings_.isSameMachine(oldCase, newCase) ? Results::ofSameMachine
                                                                        : Results::ofOtherMachine;
    objects_.giveBackEditedExpressions(newCase, results);
}

void DataReader::CasesBefore::clearUserObjects(bool othersStay) {
    objects_.clearUserObjects(othersStay);
    if (reader_.makeInitialState_)
        reader_.makeInitialState_();
    bringBackOrder(); // of what that has made anew
}

void DataReader::CasesBefore::renameReferences(const std::string& oldCase, const std::string& newCase) {
    // What comes back undoes the renaming. It is kept for bringBackCases, which may call it
    // without any renaming too, as it does nothing by default.
    giveBackReferences_ = CaseSettings::renameReferences(oldCase, newCase);
}

// --- The way back

void DataReader::CasesBefore::beginChange(std::optional<int> shownTimestep) {
    isChanging_ = true;
    shownTimestep_ = shownTimestep;
    // A case that only shows another timestep stays open, so the observers needn't remember
    // anything for it.
    if (!shownTimestep)
        for (const std::unique_ptr<CaseObserver>& observer : reader_.observers_)
            giveBackOthers_.push_back(observer->remember());
    if (isTimestepChangeInProgress())
        return;
    // The history must be fetched before the stacks are cleared. During a change of timestep
    // history_ stays empty, and giveBackHistory then does nothing.
    history_ = ZAQInterface::instance()->getHistory();
    ZAQInterface::instance()->clearUndoStacks();
}

void DataReader::CasesBefore::giveBackHistory(bool isStopped) const {
    if (history_)
        ZAQInterface::instance()->giveBack(*history_, isStopped);
}

void DataReader::CasesBefore::bringBack(bool isStopped) {
    // The flag is cleared before any work, so a second call returns here, as does one before
    // beginChange.
    if (!std::exchange(isChanging_, false))
        return;
    const UninterruptedWork backToBefore;
    giveBackFrozenCopies_();
    // The cases are loaded again only if returnToTimestep gives false. The members of the reader
    // are set after that, because closing and loading work on the same reader and would leave
    // their own traces in them.
    const bool areAllBack = returnToTimestep() || bringBackCases();
    giveBackOwnCases_();
    reader_.settings_ = settings_;
    reader_.unloaded_ = unloaded_;
    reader_.viewports_ = viewports_;
    reader_.readings_ = readings_;
    if (reader_.isRestoring_)
        return;       // the file from before can't be read any more either
    bringBackOrder(); // in which charts list their cases
    // What the user has stopped, he gets back with the plots that were there.
    if (!isTimestepChangeInProgress() && !(isStopped && ReplacedResults::willBeTakenBack()))
        CaseUpdates::updateObjects();
    bringBackOrder(); // of what that has made
    // The user's steps come back only with all of their cases; if one can't be read any more, they
    // stay cleared.
    if (areAllBack)
        giveBackHistory(isStopped);
}

void DataReader::CasesBefore::bringBackOrder() const {
    // It needs a name to live until the end of the method; a temporary would be gone before the
    // objects are put in order.
    const StepRecord::Scope isNoStep(nullptr);
    ObjectDB::instance()->putInOrder(order_);
}

// The mesh is still that from before, but for its place.
bool DataReader::CasesBefore::returnToTimestep() {
    // Results are looked up only if there is a timestep to return to, so below, where they exist,
    // shownTimestep_ has a value. setCurrentTimestep stands last in the condition: it alone
    // switches, and a refusal before it leaves the results as they are.
    TROVDIImp* const results = shownTimestep_ ? getDI("", loadedCase_) : nullptr;
    if (!results || !results->isCurrentTimestepValid() || *shownTimestep_ == TROVDIImp::noTimestep ||
        results->configurationChangedSince(*shownTimestep_) || !results->setCurrentTimestep(*shownTimestep_))
        return false;
    const std::set<std::string> domains = reader_.getLoadedDomains(loadedCase_);
    CaseUpdates::followTimestep(loadedCase_, *results, domains);
    CaseUpdates::moveMeshes(loadedCase_, domains);
    // After the meshes have moved, so that the remembered values of the case objects have the last
    // word over what those steps have written.
    objects_.giveBackCases();
    CaseUpdates::activateCase(activeCase_);
    results->endDataStep();
    reader_.tell(&CaseObserver::timestepChanged, loadedCase_);
    return true;
}

bool DataReader::CasesBefore::bringBackCases() {
    // Nothing was there before, or a restore is under way: the loaded case is just closed, and
    // nothing takes its place here.
    if (cases_.empty() || reader_.isRestoring_) {
        keepFiguresFrom(loadedCase_);
        if (TROVDI::instance()->isInitialized(loadedCase_))
            reader_.closeCase(loadedCase_, false);
    } else {
        if (TROVDI::instance()->isInitialized(loadedCase_)) { // else it was unloaded
            // The observers hear of it while the case can still be read; then its data go, and
            // after them its objects.
            reader_.tell(&CaseObserver::aboutToGo, loadedCase_, true);
            TROVDI::instance()->unloadCaseOrFile(loadedCase_);
            reader_.removeCase(loadedCase_, false);
        }
        reader_.remakeVariables();
    }
    if (reader_.isRestoring_)
        return false;
    // The objects come back before the loads. If all loads succeed they are given back once more,
    // otherwise the reader follows the cases that remain.
    objects_.giveBackCases();
    const bool areAllBack = reader_.loadAgain(cases_);
    if (areAllBack)
        objects_.giveBackCases(); // the loads have written the DATA READER
    else
        reader_.followRemainingCases();
    CaseUpdates::activateCase(activeCase_);
    giveBackReferences_();
    settings_.giveBack("", "");
    objects_.giveBackUserObjects();
    reader_.tell(&CaseObserver::loadUndone);
    // Last, when cases and user objects are there again. The list is empty if the change was only
    // one of timestep.
    for (const auto& giveBack : giveBackOthers_)
        giveBack();
    return areAllBack;
}

} // namespace yol
