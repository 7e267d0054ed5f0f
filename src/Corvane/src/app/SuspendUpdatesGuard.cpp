/*
 * Holds back the updates of objects while a guard lives, except for a given list and what it
 * depends on. The constructor walks from the kept objects up to their parents, suspends the other
 * suspendable objects and notes their paths; the destructor sets these back to automatic and, if
 * asked to, updates at once.
 */
#include "Corvane/src/app/SuspendUpdatesGuard.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/SchedulerObject.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

GenericZAQObject* find(const std::string& path) {
    return dynamic_cast<GenericZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
}

std::set<const GenericZAQObject*> withParents(const Names& paths) {
    std::set<const GenericZAQObject*> found;
    std::vector<GenericZAQObject*> toVisit;
    for (const std::string& path : paths)
        toVisit.push_back(find(path));
    while (!toVisit.empty()) {
        const GenericZAQObject* object = toVisit.back();
        toVisit.pop_back();
        // find gives null for an unknown path or another class. Objects seen before are skipped
        // too, so the walk ends even if parents form a loop.
        if (!object || !found.insert(object).second)
            continue;
        for (const auto& event : object->getSchedulers())
            for (const SchedulerObject* parent : event->getParents())
                toVisit.push_back(parent->getOwner());
    }
    return found;
}

} // namespace

SuspendUpdatesGuard::SuspendUpdatesGuard(const Names& keep) {
    // An empty list suspends nothing, rather than everything.
    if (keep.empty())
        return;
    const std::set<const GenericZAQObject*> kept = withParents(keep);
    for (const std::string& path : ZAQCoreAPI::instance()->getObjectPathsByCategory("suspendable"))
        if (GenericZAQObject* object = find(path);
            object && !kept.contains(object) && object->getUpdateMode() != GenericZAQObject::suspended) {
            object->setUpdateMode(GenericZAQObject::suspended);
            // A path is noted, not a pointer, as the object may be deleted meanwhile. Objects that
            // were suspended before are not noted and so stay suspended.
            suspended_.push_back(path);
        }
}

SuspendUpdatesGuard::~SuspendUpdatesGuard() {
    for (const std::string& path : suspended_)
        if (GenericZAQObject* object = find(path))
            object->setUpdateMode(GenericZAQObject::automatic);
    if (!updatesOnResume_ || suspended_.empty())
        return;
    // An exception that left the destructor would end the program, so both kinds are reported
    // here.
    try {
        ZAQCoreAPI::instance()->updateNow();
    } catch (const Error& error) {
        ErrorReporter::instance().reportError(error);
    } catch (const Interrupt& interrupt) {
        ErrorReporter::instance().reportError(interrupt);
    }
}

} // namespace yol
