/*
 * Keeps at most one reason for each object and turns it into a warning after the calculation.
 * Reading a reason also removes it. The key is the bare address, so a reason left behind could be
 * told of a later object at the same place.
 */
#include "yol/GeometricZAQ/EmptyObjects.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

#include <map>

namespace yol {

static std::map<const GeometricZAQObject*, UserMsg> reasons;

void setReasonIfEmpty(const GeometricZAQObject& object, const UserMsg& reason) {
    reasons.insert_or_assign(&object, reason);
}

void forgetReasonIfEmpty(const GeometricZAQObject& object) {
    reasons.erase(&object);
}

void tellIfEmpty(const GeometricZAQObject& object) {
    const auto given = reasons.extract(&object);
    const bool isOfUser = object.isA("deletable"); // others follow those of the user, or wait for something
    // A given reason skips all these conditions, so it is also told of objects that have geometry
    // but no values, or that aren't the user's.
    if (!given && (object.hasGeometry() || !isOfUser || object.getAvailableDomainNameList().empty()))
        return;
    const UserMsg reason = given ? given.mapped() : UserMsg("nothing of its domains belongs to it.");
    if (reason.str().empty() || !WarningsOnce::isNew(object.getPath() + " is empty"))
        return;
    const char* const text = object.hasGeometry() ? "%1 has no values: %2" : "%1 is empty: %2";
    ErrorReporter::instance().reportError({UserMsg(text).arg(object.getName()).arg(reason), errorType::warning});
}

} // namespace yol
