/*
 * On a "render" event, sets the "instance" scheduler pending in each child DOMAIN that has one;
 * other events do nothing.
 */
#include "Corvane/src/store/CaseCalcFunc.h"

#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

void CaseCalcFunc::operator()(ZAQObject* object, const std::string& event) {
    if (event != "render")
        return;
    for (ZAQObject* child : object->getChildObjectsByType("DOMAIN"))
        if (auto* domain = dynamic_cast<GenericZAQObject*>(child))
            if (SchedulerObject* instance = domain->findScheduler("instance"))
                instance->setPending();
}

} // namespace yol
