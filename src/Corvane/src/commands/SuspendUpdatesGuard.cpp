/*
 * Suspends the suspendable objects that the kept ones don't need, and sets them to automatic when
 * the guard ends. It remembers paths instead of pointers, so objects deleted meanwhile are simply
 * passed over.
 */
#include "Corvane/src/commands/SuspendUpdatesGuard.h"

#include "Corvane/src/commands/ZAQObjectDependencyUtilities.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

GenericZAQObject* find(const std::string& path) {
    return dynamic_cast<GenericZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
}

} // namespace

SuspendUpdatesGuard::SuspendUpdatesGuard(const Names& keep) {
    if (keep.empty())
        return;
    std::set<std::string> kept(keep.begin(), keep.end());
    for (const std::string& path : keep)
        kept.merge(ZAQObjectDependencyUtilities::getAllObjectsThisItemDependsOn(path));
    // Objects that are suspended already are not recorded, otherwise the destructor would wake
    // them.
    for (const std::string& path : ZAQCoreAPI::instance()->getObjectPathsByCategory("suspendable"))
        if (GenericZAQObject* object = find(path);
            object && !kept.contains(path) && object->getUpdateMode() != GenericZAQObject::suspended) {
            object->setUpdateMode(GenericZAQObject::suspended);
            suspended_.push_back(path);
        }
}

SuspendUpdatesGuard::~SuspendUpdatesGuard() {
    // All objects are resumed before the single update below, so that it finds none of them still
    // suspended.
    for (const std::string& path : suspended_)
        if (GenericZAQObject* object = find(path))
            object->setUpdateMode(GenericZAQObject::automatic);
    if (!updatesOnResume_ || suspended_.empty())
        return;
    // Destructors are noexcept by default, so an error or interrupt that left this one would end
    // the program.
    try {
        ZAQCoreAPI::instance()->updateNow();
    } catch (const Error& error) {
        ErrorReporter::instance().reportError(error);
    } catch (const Interrupt& interrupt) {
        ErrorReporter::instance().reportError(interrupt);
    }
}

} // namespace yol
