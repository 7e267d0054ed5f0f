/*
 * Takes cases to other timesteps and brings them back. ShownTimesteps notes what the cases show
 * when it is built; TimeTravel holds such a note, suspends updates while it lives, loads timesteps
 * in goTo and returns through goBack, which its destructor calls too. An empty suspended_ marks a
 * journey that has ended.
 */
#include "Corvane/src/loading/TimeTravel.h"

#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/OwnCases.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/ZAQCore/StepRecord.h"

namespace yol {

static bool shows(const std::string& caseName, int timestep) {
    const ZAQObject* object = CaseObjects::findCase(caseName);
    return object && object->getIntValue("Current Timestep") == timestep;
}

// The program's own way there and back is nothing for the user to undo.
static bool load(const std::string& caseName, int timestep) {
    const StepRecord::Scope isNoStep(nullptr);
    DataReader::instance()->changeTimestepByCase(timestep, caseName, true);
    return shows(caseName, timestep);
}

ShownTimesteps::ShownTimesteps()
    : activeCase_(CaseObjects::getReader().getValue("Active Case Name")), giveBackOwnCases_(rememberOwnCases()) {
    for (const ZAQObject* object : CaseObjects::getCases()) {
        timesteps_[object->getName()] = object->getIntValue("Current Timestep");
        previous_[object->getName()] = object->getValue("Previous Timestep");
    }
}

bool ShownTimesteps::restore() const {
    const StepRecord::Scope isNoStep(nullptr);
    bool isRestored = true;
    // A case that already shows its timestep isn't loaded again. "&=" doesn't stop at a failure,
    // so the cases after it are still put back.
    for (const auto& [caseName, timestep] : timesteps_)
        isRestored &= shows(caseName, timestep) || load(caseName, timestep);
    // This follows the loads, so that whatever they leave in the parameter is replaced. It is set
    // even where a load failed.
    for (const auto& [caseName, timestep] : previous_)
        if (ZAQObject* object = CaseObjects::findCase(caseName))
            object->setValueWithoutPending("Previous Timestep", timestep);
    CaseUpdates::activateCase(activeCase_);
    giveBackOwnCases_();
    return isRestored;
}

void ShownTimesteps::loadAgain() const {
    // Unlike restore(), this loads a case even when it shows the right timestep, since the
    // timestep isn't what has changed.
    for (const auto& [caseName, timestep] : timesteps_)
        load(caseName, timestep);
    CaseUpdates::activateCase(activeCase_);
    CaseUpdates::updateObjects();
}

TimeTravel::TimeTravel(const Names& followers) : updatesEverything_(followers.empty()) {
    CaseUpdates::updateObjects(); // changes from before must not pass for ours
    suspended_.emplace(followers);
    // goBack() updates the objects itself once the guard is gone.
    suspended_->setUpdateOnResume(false);
}

bool TimeTravel::goTo(const std::string& caseName, int timestep) {
    const bool isThere = load(caseName, timestep);
    if (updatesEverything_)
        CaseUpdates::updateObjects();
    return isThere;
}

bool TimeTravel::goBack() noexcept {
    // After an explicit goBack() the destructor ends here and doesn't load anything twice.
    if (!suspended_)
        return true;
    const UninterruptedWork puttingBack;
    const KnownTroubles knownTroubles; // objects become what they were
    bool isRestored = true;
    try {
        isRestored = before_.restore();
        // The cases are put back while updates are still suspended, so the objects are updated
        // once, from the restored timesteps.
        suspended_.reset();
        CaseUpdates::updateObjects();
    } catch (...) { // a load has told the reason itself
        // The guard must go on this way too, or updates would stay suspended and a later call
        // would start again.
        suspended_.reset();
        isRestored = false;
    }
    return isRestored;
}

} // namespace yol
