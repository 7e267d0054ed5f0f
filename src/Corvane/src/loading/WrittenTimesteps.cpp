/*
 * Turns a timestep that a text has written into a case object into a load of that timestep. Before
 * each update, the observer goes through the cases with initialized results and asks findWanted
 * what each is to show. It collects the load actions and runs them together after the loop.
 */
#include "Corvane/src/loading/WrittenTimesteps.h"

#include "Corvane/src/loading/BladeRowTimesteps.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"

namespace yol {

static constexpr const char *parameter = "Current Timestep", *finalState = "-1";

WrittenTimesteps::WrittenTimesteps() {
    ZAQCoreAPI::instance()->attach(this, zaqNotify::aboutToUpdate);
}

WrittenTimesteps::~WrittenTimesteps() {
    ZAQCoreAPI::instance()->detach(this);
}

static bool isWritten(const std::string& path) {
    // Only changes made by text count. When the program itself sets the parameter, as a load or
    // update() may do, no further load follows.
    for (const ZAQUpdateInfo::Record& record : ZAQCoreAPI::instance()->getUpdateInfo()->getRecords())
        if (record.kind == ZAQUpdateInfo::changedByText && record.path == path && record.parameters.contains(parameter))
            return true;
    return false;
}

// What a case is to show from now on; nothing when it stays as it is.
static std::optional<std::string> findWanted(const ZAQObject& object, TROVDIImp& results) {
    const std::string told = object.getValue(parameter);
    // The final state is written as "-1" and must become its real number before it can be compared
    // with the current timestep.
    const std::string wanted = told == finalState ? std::to_string(results.getTimestepOfFinalState()) : told;
    // This is settled before the blade row timesteps are remade, because that call may change the
    // results which the comparison reads.
    const bool isAsked = wanted != std::to_string(results.getCurrentTimestep()) && isWritten(object.getPath());
    const std::optional<int> nearest = remakeBladeRowTimesteps(object.getName(), results);
    // What was written goes before the nearest timestep. "-1" is passed on as it stands, so that
    // the load finds the final state among the remade timesteps.
    if (isAsked || (nearest && told == finalState))
        return told;
    return nearest ? std::optional(std::to_string(*nearest)) : std::nullopt;
}

void WrittenTimesteps::update(NotifyType) {
    std::string actions;
    for (ZAQObject* object : CaseObjects::getCases()) {
        if (!TROVDI::instance()->isInitialized(object->getName()))
            continue;
        TROVDIImp& results = *OpenCases::getDI("", object->getName());
        const std::optional<std::string> wanted = findWanted(*object, results);
        if (!wanted)
            continue;
        object->setValue(parameter, std::to_string(results.getCurrentTimestep())); // until the load has come to it
        ActionBuilder load("load");
        load.addParam("timestep", *wanted);
        load.addParam("case", object->getName());
        actions += load.getZAQ();
    }
    // With no actions nothing is processed, so an ordinary update doesn't start another one from
    // here.
    if (!actions.empty())
        ZAQCoreAPI::instance()->processZAQ(actions, zaqUpdateNormal);
}

} // namespace yol
