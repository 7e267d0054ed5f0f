/*
 * Runs command texts on the object database, tells observers what they changed, and answers
 * lookups. processZAQ gives each text a TextRun; run_ points to the innermost one, since actions
 * and calculations may run further texts. The outermost text starts and stops the journal of
 * changes, and told_ holds how far into that journal observers have been told. While they are
 * told, a Notification keeps the journal aside, so that texts they run have a record of their own.
 */
#include "yol/ZAQCore/ZAQCoreAPI.h"

#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ChangeJournal.h"
#include "yol/ZAQCore/FilesRead.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/TextRun.h"
#include "yol/ZAQCore/ZAQInterface.h"

namespace yol {

// Made at the first call and not deleted, so it is still there while static objects are destroyed
// at exit.
ZAQCoreAPI* ZAQCoreAPI::instance() {
    static ZAQCoreAPI* core = new ZAQCoreAPI;
    return core;
}

// ---- Running text

void ZAQCoreAPI::processZAQ(const std::string& text, int updateMode) {
    // Between beginFileReading and endFileReading no text is outermost: they share one journal,
    // and observers hear of their changes when the reading ends.
    const bool isOutermost = run_ == nullptr && filesRead_ == 0;
    if (isOutermost) {
        ++texts_;
        startJournal();
    }
    // A text within another one updates only what it made pending itself.
    TextRun run(updateMode, run_ ? Scheduler::instance().queueLength() : 0, isOutermost && !notification_);
    TextRun* const outer = std::exchange(run_, &run);
    const auto finish = [&] {
        // Put back before observers are told, so that a text one of them runs counts as outermost
        // here and starts its own journal. Its TextRun still isn't called outermost, because
        // notification_ is set then.
        run_ = outer;
        errorLine_ = run.getDoubtfulLine();
        if (isOutermost) {
            ChangeJournal::instance().stop();
            tellChanges(zaqNotify::textProcessed);
        }
    };
    try {
        run.run(ZAQInterface::instance()->convertWhenAsked(text));
    } catch (...) {
        // Both are fetched before finish, because observers may run texts there that fail
        // themselves.
        const int line = run.getLine();
        const std::string object = Scheduler::instance().takeFailedObject();
        finish(); // observers hear of it too: what stood before the failure has changed
        // Has to follow finish, which stores the doubtful line in the same place.
        errorLine_ = line;
        // One exception passes through each text around the failure. The innermost finds another
        // error in error_ and stores its object; the outer ones find the same error and leave that
        // object alone. errorLine_, in contrast, ends up as the line of the outermost text.
        if (const auto error = std::current_exception(); std::exchange(error_, error) != error)
            errorObject_ = object; // else a text within this one has told
        throw;
    }
    finish();
}

// Without a running text, a passing TextRun takes the queue from its very beginning.
void ZAQCoreAPI::updateNow() {
    if (run_)
        run_->update();
    else
        TextRun(zaqUpdateNormal, 0, false).update();
}

void ZAQCoreAPI::forceUpdate(const Names& paths) {
    std::vector<SchedulerObject*> events;
    for (const std::string& path : paths)
        if (auto* object = dynamic_cast<GenericZAQObject*>(getObjectByPath(path))) {
            // Makes even an object that is up to date calculate again. Paths without a
            // GenericZAQObject are passed over.
            object->setPending();
            for (const auto& event : object->getSchedulers())
                events.push_back(event.get());
        }
    Scheduler::instance().update(Scheduler::instance().withDependents(events));
}

// ---- Telling observers

// Holds the changes while observers are told: they may run texts of their own, which begin a new record.
class ZAQCoreAPI::Notification {
  public:
    // told_ is put aside along with the journal, because its numbers are positions in it and mean
    // nothing in the empty one that takes its place.
    Notification(ZAQCoreAPI& core, std::size_t firstChange)
        : changes_(std::exchange(ChangeJournal::instance(), ChangeJournal())), firstChange_(firstChange), core_(core),
          told_(std::exchange(core.told_, {})), outer_(std::exchange(core.notification_, this)) {}
    // Restores the state from before, the outer notification included, so notifications must end
    // in the reverse order of their beginning.
    ~Notification() {
        core_.notification_ = outer_;
        core_.told_ = told_;
        ChangeJournal::instance() = std::move(changes_);
    }
    // core.notification_ holds the address of this object, so a copy would not be the one that is
    // registered.
    Notification(const Notification&) = delete;
    Notification& operator=(const Notification&) = delete;

    const ChangeJournal& changes() const { return changes_; }
    const ZAQUpdateInfo& getInfo() const { // gathered only when somebody asks
        if (!info_)
            changes_.fill(info_.emplace(), firstChange_);
        return *info_;
    }

  private:
    ChangeJournal changes_;
    std::size_t firstChange_;
    mutable std::optional<ZAQUpdateInfo> info_;
    ZAQCoreAPI& core_;
    const Told told_;
    const Notification* const outer_;
};

// Positions in a new journal count from zero, so told_ has to begin anew with it.
void ZAQCoreAPI::startJournal() {
    ChangeJournal::instance().start();
    told_ = {};
    isStopped_ = false;
}

void ZAQCoreAPI::tellOfUpdate() {
    if (Scheduler::instance().isCalculating())
        return; // a text that a calculation runs is part of the update around it
    // Comes before the size is taken, so that changes it records belong to this notification.
    FilesRead::followReplaced();
    const std::size_t size = ChangeJournal::instance().size();
    // The new position is stored before the Notification puts told_ aside. The journal can be
    // shorter than at the last update, when changes were taken back: with 12 told and 9 left, min
    // gives 9 and nothing counts as new.
    const Notification notification(*this, std::min(std::exchange(told_.updates, size), size));
    notify(zaqNotify::aboutToUpdate);
}

void ZAQCoreAPI::tellChanges(int type) {
    // Must be stored before the Notification exists, since its end restores told_ as it found it
    // and would undo a later change. If 5 changes were told and the journal has 8, first is 5 and
    // the last three are told.
    const std::size_t first = std::exchange(told_.changes, ChangeJournal::instance().size());
    const Notification notification(*this, first);
    if (notification.changes().hasCreated(first)) {
        warnOfSharedNames(notification.changes().getNewPaths(first));
        notify(zaqNotify::objectsCreated);
    }
    if (notification.changes().hasDeleted(first))
        notify(zaqNotify::objectsDeleted);
    notify(type);
}

// Null unless observers are being told. The pointer is good only until that notification ends.
const ZAQUpdateInfo* ZAQCoreAPI::getUpdateInfo() const {
    return notification_ ? &notification_->getInfo() : nullptr;
}

// Readings may be nested, and each beginning needs its end: only the first and the last of them
// tell observers.
void ZAQCoreAPI::beginFileReading() {
    if (filesRead_++ > 0)
        return;
    // Within a running text the reading goes on in the journal of that text; a restart would lose
    // what it has recorded.
    if (!run_)
        startJournal();
    notify(zaqNotify::fileReadingBegins);
}

void ZAQCoreAPI::endFileReading() {
    if (--filesRead_ == 0)
        tellChanges(zaqNotify::fileReadingEnded);
}

// ---- Looking up

namespace {

using ZAQObjects = ZAQCoreAPI::ZAQObjects;

ObjectDB& objects() {
    return *ObjectDB::instance();
}

// Takes the list by value, so the caller's own list stays whole.
ZAQObjects onlyTop(ZAQObjects all) {
    std::erase_if(all, [](const ZAQObject* object) { return !object->getParentPath().empty(); });
    return all;
}

} // namespace

ZAQObject* ZAQCoreAPI::getObjectByPath(const std::string& path) const {
    return objects().getObjectByPath(path);
}
bool ZAQCoreAPI::hasObject(const std::string& nameOrPath) const {
    return findNamedObject(nameOrPath);
}

bool ZAQCoreAPI::hasObjectGotParam(const std::string& path, const std::string& parameter) const {
    const ZAQObject* object = getObjectByPath(path);
    return object && object->hasParam(parameter);
}

bool ZAQCoreAPI::toValidatedPath(std::string& name) const {
    // The category is tested once more on the object found, so one of another kind is refused. The
    // name changes only on success.
    const ZAQObject* variable = findNamedObject(name, {"variable"});
    if (!variable || !variable->isA("variable"))
        return false;
    name = variable->getPath();
    return true;
}

ZAQObjects ZAQCoreAPI::getAllObjectsByType(const std::string& type) const {
    return objects().getAllObjectsByType(type);
}
ZAQObjects ZAQCoreAPI::getTopObjectsByType(const std::string& type) const {
    return onlyTop(getObjectsByType(type));
}
Names ZAQCoreAPI::getObjectPathsByType(const std::string& type) const {
    return pathsOf(getObjectsByType(type));
}
Names ZAQCoreAPI::getTopObjectPathsByType(const std::string& type) const {
    return pathsOf(getTopObjectsByType(type));
}

// What only the engine asks for stands on no list.
ZAQObjects ZAQCoreAPI::getObjectsByCategory(const std::string& category) const {
    ZAQObjects listed = objects().getObjectsByCategory(category);
    std::erase_if(listed, [](const ZAQObject* object) { return object->isA("unlisted"); });
    return listed;
}

ZAQObjects ZAQCoreAPI::getTopObjectsByCategory(const std::string& category) const {
    return onlyTop(getObjectsByCategory(category));
}

Names ZAQCoreAPI::getObjectPathsByCategory(const std::string& category) const {
    return pathsOf(getObjectsByCategory(category));
}

Names ZAQCoreAPI::getTypesByCategory(const std::string& category) const {
    return TypeDefinitions::instance().getTypesByCategory(category);
}

ZAQObjects ZAQCoreAPI::getChildObjectsByType(const std::string& parentPath, const std::string& type) const {
    return objects().getObjectsByType(parentPath, type);
}

Names ZAQCoreAPI::getChildObjectNamesByType(const std::string& parentPath, const std::string& type) const {
    Names names;
    for (const ZAQObject* child : getChildObjectsByType(parentPath, type))
        names.push_back(child->getName());
    return names;
}

// ---- Parameters

ParamMap ZAQCoreAPI::getObjectParamsByPath(const std::string& path, int unitsType) const {
    const ZAQObject* object = getObjectByPath(path);
    return object ? object->getParams(unitsType) : ParamMap();
}

ParamMap ZAQCoreAPI::getParamsForObjectType(const std::string& type, int unitsType) const {
    if (!TypeDefinitions::instance().find(type))
        return {};
    // Lives on the stack and isn't added to the database, so asking for defaults leaves the model
    // as it is.
    GenericZAQObject object; // one that has all defaults
    object.setType(type, true);
    return object.getParams(unitsType);
}

bool ZAQCoreAPI::isParameterKnown(const std::string& pathOrType, const std::string& parameter) const {
    // The leading slash decides: "/PLANE:Plane 1" asks the object, "PLANE" the definition of the
    // type.
    if (pathOrType.starts_with('/'))
        return hasObjectGotParam(pathOrType, parameter);
    const auto definition = TypeDefinitions::instance().find(pathOrType);
    return definition && definition->indexOf(parameter) >= 0;
}

std::string ZAQCoreAPI::getUniqueObjectName(const std::string&, const std::string& base) const {
    // Gaps are filled: with "Plane 1" and "Plane 3" present, the base "Plane" gives "Plane 2".
    // Objects of all types count, not just those of one.
    for (int number = 1;; ++number)
        if (const std::string name = base + " " + std::to_string(number); objects().getAllObjectsByName(name).empty())
            return name;
}

std::string ZAQCoreAPI::getErrorPrefix(const std::string& message) const {
    // errorObject_ stays from the last failure that set it, so the prefix belongs to the message
    // of that failure.
    return Scheduler::getErrorPrefix(errorObject_, message);
}

} // namespace yol
