#include "Corvane/src/loading/WrittenTimesteps.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"

namespace yol {

static constexpr const char* parameter = "Current Timestep";

WrittenTimesteps::WrittenTimesteps() {
    ZAQCoreAPI::instance()->attach(this, zaqNotify::aboutToUpdate);
}

WrittenTimesteps::~WrittenTimesteps() {
    ZAQCoreAPI::instance()->detach(this);
}

static bool isWritten(const std::string& path) {
    for (const ZAQUpdateInfo::Record& record : ZAQCoreAPI::instance()->getUpdateInfo()->getRecords())
        if (const auto object = record.objects.find(path); record.kind == ZAQUpdateInfo::changedByText &&
                                                           object != record.objects.end() &&
                                                           object->second.contains(parameter))
            return true;
    return false;
}

void WrittenTimesteps::update(NotifyType) {
    std::string actions;
    for (ZAQObject* object : CaseObjects::getCases()) {
        const TROVDIImp* const results =
            TROVDI::instance()->isInitialized(object->getName()) ? OpenCases::getDI("", object->getName()) : nullptr;
        const std::string wanted = object->getValue(parameter);
        const std::string shown = results ? std::to_string(results->getCurrentTimestep()) : wanted;
        if (wanted == shown || !isWritten(object->getPath()))
            continue;
        object->setValue(parameter, shown); // until the load has come to it
        ActionBuilder load("load");
        load.addParam("timestep", wanted);
        load.addParam("case", object->getName());
        actions += load.getZAQ();
    }
    if (!actions.empty())
        ZAQCoreAPI::instance()->processZAQ(actions, zaqUpdateNormal);
}

} // namespace yol
