/*
 * Warns once for each of rotation, reflection and scale that is switched on in a transform
 * belonging to a case, then passes on to the redraw of the base class whether or not it has
 * warned.
 */
#include "Corvane/src/views/ViewTransformCalcFunc.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

static void checkCaseSettings(const ZAQObject& transform) {
    const ZAQObject* owner = ObjectDB::instance()->getObjectByPath(transform.getParentPath());
    // A transform without a parent, or with one that is no case, gives no warning.
    if (!owner || owner->getType() != "CASE")
        return;
    for (const char* parameter : {"Apply Rotation", "Apply Reflection", "Apply Scale"})
        if (transform.getBoolValue(parameter))
            warn(UserMsg("'%1' has no effect on '%2': a case can only be shifted. Set it for its objects instead.")
                     .arg(parameter)
                     .arg(owner->getName()));
}

void ViewTransformCalcFunc::operator()(ZAQObject* object, const std::string& event) {
    checkCaseSettings(*object);
    RedrawCalcFunc::operator()(object, event);
}

} // namespace yol
