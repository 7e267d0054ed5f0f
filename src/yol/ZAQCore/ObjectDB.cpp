/*
 * Keeps the model's objects under their paths, which own them, and lists them again by name, type,
 * parent and overall, in order of serial number; these lists change only in file(). addObject and
 * deleteObject keep lists, dependency links, journal and step record in agreement. Look-ups by
 * path or name are noted in Reads, which is told when an object comes or goes. An object deleted
 * during its own calculation waits in condemned_ until destroyIfCondemned finds it idle.
 */
#include "yol/ZAQCore/ObjectDB.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQCore/ChangeJournal.h"
#include "yol/ZAQCore/DependencyLinks.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/StepRecord.h"

namespace yol {

namespace {

using ZAQObjects = ObjectDB::ZAQObjects;

template <class Listings>
ZAQObjects listed(const Listings& listings, const std::string& key) {
    ZAQObjects objects;
    if (const auto found = listings.find(key); found != listings.end())
        for (const auto& [serial, object] : found->second)
            objects.push_back(object);
    return objects;
}

// The lists of some types put together in order of creation. One object tells for all of its type: there may be
// thousands.
template <class Listings, class Matches>
ZAQObjects listTypes(const Listings& byType, const Matches& matches) {
    ZAQObjects objects;
    const auto isOlder = [](const ZAQObject* a, const ZAQObject* b) { return a->getSerial() < b->getSerial(); };
    for (const auto& [type, listing] : byType) {
        // The first element exists because file() erases a listing that has become empty.
        if (!matches(*listing.begin()->second))
            continue;
        const auto known = static_cast<std::ptrdiff_t>(objects.size());
        for (const auto& [serial, object] : listing)
            objects.push_back(object);
        // Both halves are already in serial order: 2, 5 merged with 3, 9 gives 2, 3, 5, 9.
        std::inplace_merge(objects.begin(), objects.begin() + known, objects.end(), isOlder);
    }
    return objects;
}

} // namespace

Names pathsOf(const ZAQObjects& objects) {
    Names paths;
    for (const ZAQObject* object : objects)
        paths.push_back(object->getPath());
    return paths;
}

ObjectDB* ObjectDB::instance() {
    static ObjectDB* database = new ObjectDB; // never destroyed: objects use other parts of the program when they go
    return database;
}

ObjectDB::~ObjectDB() = default;

// ---- Looking up

// Another object may get the name or the path, or this one go.
static void note(std::string_view nameOrPath) {
    if (Reads::areNoted())
        Reads::note(Reads::named("object", nameOrPath));
}

static void tellReaders(const ZAQObject& object) {
    Reads::changed(Reads::named("object", object.getPath()));
    Reads::changed(Reads::named("object", object.getName()));
}

ZAQObject* ObjectDB::getObjectByPath(const std::string& path) const {
    // Noted before the search, so a path that is missing now counts as read too.
    note(path);
    const auto found = byPath_.find(path);
    return found == byPath_.end() ? nullptr : found->second.get();
}

ZAQObjects ObjectDB::getAllObjects() const {
    ZAQObjects objects;
    for (const auto& [serial, object] : all_)
        objects.push_back(object);
    return objects;
}

ZAQObjects ObjectDB::getAllObjectsByName(const std::string& name) const {
    note(name);
    return listed(byName_, name);
}
ZAQObjects ObjectDB::getAllObjectsByType(const std::string& type) const {
    return listed(byType_, type);
}
ZAQObjects ObjectDB::getChildren(const std::string& parentPath) const {
    return listed(byParent_, parentPath);
}

ZAQObjects ObjectDB::getAllObjectsByCategory(const std::string& category) const {
    return listTypes(byType_, [&](const ZAQObject& object) { return object.isA(category); });
}
ZAQObjects ObjectDB::getObjectsWithParameter(const std::string& parameter) const {
    return listTypes(byType_, [&](const ZAQObject& object) {
        return object.getDefinition() && object.getDefinition()->indexOf(parameter) >= 0;
    });
}

ZAQObjects ObjectDB::getObjectsByType(const std::string& parentPath, const std::string& type) const {
    ZAQObjects children = getChildren(parentPath);
    std::erase_if(children, [&](const ZAQObject* child) { return child->getType() != type; });
    return children;
}

Names ObjectDB::getAllObjectPaths() const {
    return pathsOf(getAllObjects());
}
Names ObjectDB::getAllObjectPathsByType(const std::string& type) const {
    return pathsOf(getAllObjectsByType(type));
}

Names ObjectDB::getAllObjectPathsByCategory(const std::string& category) const {
    return pathsOf(getAllObjectsByCategory(category));
}

Names ObjectDB::getNamesByType(const std::string& type) const {
    Names names;
    for (const ZAQObject* object : getAllObjectsByType(type))
        names.push_back(object->getName());
    return names;
}

// ---- Coming and going

// Enters the object into every list, or takes it out.
void ObjectDB::file(ZAQObject* object, bool add) {
    const auto list = [&](auto& listings, const std::string& key) {
        if (add) {
            listings[key].emplace(object->serial_, object);
            return;
        }
        // Found by the object's present name, type or parent path, so these must be the same as
        // when it was filed.
        const auto found = listings.find(key);
        found->second.erase(object->serial_);
        if (found->second.empty())
            listings.erase(found);
    };
    if (add)
        all_.emplace(object->serial_, object);
    else
        all_.erase(object->serial_);
    list(byName_, object->getName());
    list(byType_, object->getType());
    list(byParent_, object->getParentPath());
    Reads::changed(Reads::named("objects of type", object->getType()));
}

void ObjectDB::addObject(ZAQObject* object) {
    // An existing path leaves its object in place; a new one gets an empty slot, which takes
    // ownership below.
    const auto [place, isFree] = byPath_.try_emplace(object->getPath());
    if (!isFree)
        throw data::invalid(UserMsg("'%1' exists already.").arg(object->getPath()));
    place->second.reset(object);
    object->serial_ = ++lastSerial_;
    file(object, true);

    if (auto* computed = dynamic_cast<GenericZAQObject*>(object)) {
        try {
            DependencyLinks::instance().connect(*computed);
        } catch (...) { // the caller keeps the object
            // Takes back the links, the lists and the path in turn. The node is extracted and its
            // pointer released, since erasing it would destroy an object that the caller still
            // owns. The serial number is used up all the same.
            DependencyLinks::instance().disconnect(*computed);
            file(object, false);
            (void)byPath_.extract(object->getPath()).mapped().release();
            object->serial_ = 0;
            throw;
        }
        computed->setPending();
        for (const auto& event : computed->getSchedulers())
            if (event->isPending())
                Scheduler::instance().enqueue(*event);
    }
    tellReaders(*object);
    ChangeJournal::instance().objectCreated(*object);
    StepRecord::objectCreated(*object);
}

void ObjectDB::deleteObject(const std::string& path) {
    // NOLINTNEXTLINE(performance-unnecessary-copy-initialization)
    const std::string wanted = path; // the caller's text may belong to the object
    ZAQObject* object = getObjectByPath(wanted);
    if (!object)
        return;
    // Recorded while the object is still filed and its children exist, and ahead of the children's
    // own entries.
    ChangeJournal::instance().objectDeleted(*object);
    StepRecord::objectDeleted(*object);
    // Paths instead of pointers, because deleting one child may remove another; a path that is
    // gone is then ignored.
    for (const std::string& child : pathsOf(getChildren(wanted)))
        deleteObject(child);

    const auto found = byPath_.find(wanted);
    if (found == byPath_.end()) // went with a child
        return;
    // Moved out before the entry is erased, so the object outlives its removal and can still be
    // disconnected and unlisted by its name and type.
    std::unique_ptr<ZAQObject> owned = std::move(found->second);
    byPath_.erase(found);
    auto* computed = dynamic_cast<GenericZAQObject*>(owned.get());
    if (computed)
        DependencyLinks::instance().disconnect(*computed);
    file(owned.get(), false);
    tellReaders(*owned);
    owned->serial_ = 0;
    // Comes after the unlisting, so a look-up by name made from here no longer finds this object.
    DependencyLinks::instance().nameAppeared(owned->getName());
    if (computed && computed->isBeingCalculated())
        condemned_.push_back(std::move(owned));
}

void ObjectDB::destroyIfCondemned(ZAQObject* object) {
    const auto found = std::find_if(condemned_.begin(), condemned_.end(),
                                    [&](const auto& condemned) { return condemned.get() == object; });
    // The cast holds because deleteObject condemns only what passed its dynamic_cast. The object
    // stays while any calculation of it is under way.
    if (found == condemned_.end() || static_cast<GenericZAQObject*>(object)->isBeingCalculated())
        return;
    // The vector entry goes first and the object is destroyed at the end of the scope, so a
    // destructor that gets back here meets a consistent list.
    const std::unique_ptr<ZAQObject> last = std::move(*found);
    condemned_.erase(found);
}

// Shares out the serial numbers that the objects already have: if they hold 5, 9 and 7 in the
// wanted order, the second gets 7 and the third 9. Other objects keep their places, and unknown
// paths are skipped.
void ObjectDB::putInOrder(const Names& paths) {
    ZAQObjects objects;
    std::vector<std::uint64_t> places;
    for (const std::string& path : paths)
        if (ZAQObject* object = getObjectByPath(path)) {
            objects.push_back(object);
            places.push_back(object->serial_);
        }
    if (std::is_sorted(places.begin(), places.end()))
        return;
    std::sort(places.begin(), places.end());
    places.erase(std::unique(places.begin(), places.end()), places.end());
    if (places.size() != objects.size())
        throw internal::error("An object is named twice.");
    for (std::size_t i = 0; i < objects.size(); ++i)
        if (objects[i]->serial_ != places[i])
            StepRecord::objectMoved(*objects[i]);
    // All leave before any number is given anew: the lists are keyed by serial number, and emplace
    // would drop an object whose new number another still holds.
    for (ZAQObject* object : objects)
        file(object, false);
    for (std::size_t i = 0; i < objects.size(); ++i) {
        objects[i]->serial_ = places[i];
        file(objects[i], true);
    }
    DependencyLinks::instance().orderChanged(getAllObjects());
}

void ObjectDB::clear() {
    // The newest goes first, and the last entry is read afresh each time, since one deletion can
    // take several objects.
    while (!all_.empty())
        deleteObject(all_.rbegin()->second->getPath());
}

} // namespace yol
