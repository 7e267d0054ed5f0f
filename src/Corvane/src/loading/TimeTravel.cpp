#include "Corvane/src/loading/TimeTravel.h"

#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

static bool load(const std::string& caseName, int timestep) {
    DataReader::instance()->changeTimestepByCase(timestep, caseName, true);
    const ZAQObject* object = CaseObjects::findCase(caseName);
    return object && object->getIntValue("Current Timestep") == timestep;
}

TimeTravel::TimeTravel(const Names& followers)
    : updatesEverything_(followers.empty()), activeCase_(CaseObjects::getReader().getValue("Active Case Name")) {
    CaseUpdates::updateObjects(); // changes from before must not pass for ours
    suspended_.emplace(followers);
    suspended_->setUpdateOnResume(false);
}

bool TimeTravel::goTo(const std::string& caseName, int timestep) {
    timesteps_.try_emplace(caseName, CaseObjects::findCase(caseName)->getIntValue("Current Timestep"));
    const bool isThere = load(caseName, timestep);
    if (updatesEverything_)
        CaseUpdates::updateObjects();
    return isThere;
}

bool TimeTravel::goBack() noexcept {
    if (!suspended_)
        return true;
    const UninterruptedWork puttingBack;
    bool isRestored = true;
    try {
        for (const auto& [caseName, timestep] : std::exchange(timesteps_, {}))
            isRestored &= load(caseName, timestep);
        CaseUpdates::activateCase(activeCase_);
        suspended_.reset();
        CaseUpdates::updateObjects();
    } catch (...) { // a load has told the reason itself
        isRestored = false;
    }
    return isRestored;
}

} // namespace yol
