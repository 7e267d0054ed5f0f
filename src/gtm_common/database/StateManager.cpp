/*
 * Keeps objects in memory in step with a database that records their attributes under state
 * numbers. An object passes its attributes through exchange(): Storing gathers those that differ
 * from the database, Restoring fills them in from it. Memory runs ahead of the database until
 * commit() writes the differences as a new state, so changeState(), importObjects() and compact()
 * begin with a commit. Objects are marked dead or alive rather than removed, which lets a change
 * of state revive them.
 */
#include "gtm_common/database/StateManager.h"

#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Errors.h"
#include "gtm_common/support/Uuid.h"

#include <climits>

namespace gtm {

namespace {

// An object exists at a state when its type key can be read there and its deleted key can't.
// Deletion leaves the type key in place, so the constructor can still make a deleted object.
constexpr const char* typeKey = "__TYPE__";
constexpr const char* deletedKey = "__DELETED__";

struct Change {
    std::string owner;
    std::string key;
    Value value;
};

// Collects the attributes that differ from those of a state.
class Storing final : public Attributes {
  public:
    Storing(const Object& object, const Database& database, int state, std::vector<Change>& changes)
        : Attributes(object.uuid()), database_(database), state_(state), changes_(changes) {}

    bool isRestoring() const override { return false; }

    void operator()(const std::string& key, Value& value) override {
        if (const Value* const stored = database_.read(owner_, key, state_); !stored || *stored != value)
            changes_.push_back({owner_, key, value});
    }

  private:
    bool isStored(const std::string& key) const override { return database_.read(owner_, key, state_); }

    // References are compared and stored as a list of UUID texts, in which Uuid::nullText holds
    // the place of a null pointer so that positions are kept.
    void exchangeReferences(const std::string& key, std::vector<Object*>& objects) override {
        Value::Uuids uuids;
        for (const Object* const object : objects)
            uuids.texts.emplace_back(object ? object->uuid() : Uuid::nullText);
        Value value(std::move(uuids));
        (*this)(key, value);
    }

    const Database& database_;
    const int state_;
    std::vector<Change>& changes_;
};

// Fills attributes from a state. The map decides what a stored UUID leads to: the living objects
// in restoreObjects(), the new copies in importObjects().
class Restoring final : public Attributes {
  public:
    Restoring(const std::string& owner, const Database& database, int state,
              const std::unordered_map<std::string, Object*>& objects)
        : Attributes(owner), database_(database), state_(state), objects_(objects) {}

    bool isRestoring() const override { return true; }

    void operator()(const std::string& key, Value& value) override {
        const Value* const stored = database_.read(owner_, key, state_);
        // An attribute without a stored value is reset, so nothing stays behind from the state the
        // object was in before.
        value = stored ? *stored : Value();
    }

  private:
    bool isStored(const std::string& key) const override { return database_.read(owner_, key, state_); }

    void exchangeReferences(const std::string& key, std::vector<Object*>& objects) override {
        Value value;
        (*this)(key, value);
        objects.clear();
        for (const std::string& uuid : value.uuids()) {
            const auto found = objects_.find(uuid);
            if (found == objects_.end() && uuid != Uuid::nullText)
                fail(GTM_I_INTERNAL_ERROR, "gtmStateManager_pointerFromUUIDString",
                     "Unable to determine in memory version of object %s.\n", uuid);
            objects.push_back(found == objects_.end() ? nullptr : found->second);
        }
    }

    const Database& database_;
    const int state_;
    const std::unordered_map<std::string, Object*>& objects_;
};

} // namespace

StateManager::StateManager(Database& database, std::span<const ObjectType> types) : database_(database), types_(types) {
    checkAndRecordTypes();
    readStates();
    // Needs last_ from readStates(). Reading there instead of at current_ also makes the objects
    // that were created after the current state, so that changeState() can revive them;
    // restoreObjects() settles which are alive now.
    for (const std::string& uuid : database.owners()) {
        const Value* const type = database.read(uuid, typeKey, last_);
        if (!type)
            continue;
        const int id = type->integer().value_or(-1);
        if (!findType(id))
            fail(GTM_I_INTERNAL_ERROR, "gtmStateManager_changeState",
                 "Unable to determine type of restored object %s.\n", uuid);
        addObject(id, uuid);
    }
    restoreObjects();
}

void StateManager::checkAndRecordTypes() {
    const Value* const storedNames = database_.read(Database::global, "Type - names", 0);
    const Value* const storedIds = database_.read(Database::global, "Type - ids", 0);
    // Types are matched by id, not by position, and a database that lacks either list passes. With
    // ids 1 and 2 stored, a table of 1, 2 and 3 is accepted and recorded, while a table of 1 alone
    // is refused.
    for (size_t i = 0; storedNames && storedIds && i < storedIds->array<int>().size(); ++i) {
        const ObjectType* const type = findType(storedIds->array<int>()[i]);
        if (!type || i >= storedNames->strings().size() || storedNames->strings()[i] != type->name)
            fail(GTM_I_INTERNAL_ERROR, "gtmStateManager_openDatabase",
                 "Unable to recognise some of the types of object in the GTM database:\n\n%s\n\n",
                 database_.fileName());
    }
    Names names;
    Array<int> ids;
    for (const ObjectType& type : types_) {
        names.emplace_back(type.name);
        ids.push_back(type.id);
    }
    database_.write(Database::global, "Type - names", 0, Value(std::move(names)));
    database_.write(Database::global, "Type - ids", 0, Value(std::move(ids)));
}

void StateManager::readStates() {
    // A state that its writer left open is stored with a minus sign.
    const auto read = [&](const char* key) {
        const Value* const value = database_.read(Database::global, key, 0);
        // Widened before abs(), because the absolute value of INT_MIN doesn't fit an int. A
        // missing value counts as 0.
        return std::abs(int64_t{value ? value->integer().value_or(0) : 0});
    };
    const int64_t first = read("State - first"), current = read("State - current"), last = read("State - last");
    // None of the three is negative here, so these comparisons bound them all and the casts below
    // lose nothing. The upper limit leaves commit() room to count on.
    if (first > current || current > last || last > INT_MAX / 2)
        fail(GTM_U_INVALID_DATA, "gtmStateManager_openDatabase",
             "The current state of the database is not between its first and its last state.\n");
    first_ = static_cast<int>(first);
    current_ = static_cast<int>(current);
    last_ = static_cast<int>(last);
}

void StateManager::recordStates() {
    database_.write(Database::global, "State - first", 0, Value(first_));
    database_.write(Database::global, "State - current", 0, Value(current_));
    database_.write(Database::global, "State - last", 0, Value(last_));
}

const ObjectType* StateManager::findType(int id) const {
    const auto found = std::ranges::find(types_, id, &ObjectType::id);
    return found == types_.end() ? nullptr : &*found;
}

Object& StateManager::addObject(int type, const std::string& uuid) {
    Object& object = *objects_.emplace_back(findType(type)->make());
    object.manager_ = this;
    object.uuid_ = uuid;
    object.type_ = type;
    return object;
}

// The new object is alive in memory at once, but the database learns of it only at the next
// commit().
Object& StateManager::createObject(int type) {
    Object& object = addObject(type, Uuid::generate());
    object.isAlive_ = true;
    return object;
}

Object* StateManager::getSingleton(int type) const {
    Object* found = nullptr;
    // exchange() yields the object found before, so a second match ends the search with null.
    for (const auto& object : objects_)
        if (object->isAlive_ && object->type_ == type && std::exchange(found, object.get()))
            return nullptr;
    return found;
}

bool StateManager::existsAt(const std::string& uuid, int state) const {
    return database_.read(uuid, typeKey, state) && !database_.read(uuid, deletedKey, state);
}

int StateManager::commit() {
    const Routine routine("gtmStateManager_flushCache", "Flush all cached changes.");
    std::vector<Change> changes;
    for (const auto& object : objects_) {
        const size_t before = changes.size();
        if (object->isAlive_ != existsAt(object->uuid_, current_))
            changes.push_back(object->isAlive_ ? Change{object->uuid_, typeKey, Value(object->type_)}
                                               : Change{object->uuid_, deletedKey, Value(0)});
        if (Storing attributes(*object, database_, current_, changes); object->isAlive_)
            object->exchange(attributes);
        if (const ObjectType* const type = findType(object->type_); changes.size() > before)
            routine.trace("Cached: %s %4d [%s]\n", object->uuid_, type - types_.data(), type->name);
    }
    // Without changes no state is made, and the later states stay within reach.
    if (changes.empty())
        return current_;
    // Later states are dropped before the new one takes their place: with current_ 3 and last_ 5,
    // a change makes state 4 and last_ becomes 4.
    database_.rollback(current_);
    last_ = ++current_;
    for (Change& change : changes)
        database_.write(change.owner, change.key, current_, std::move(change.value));
    recordStates();
    return current_;
}

// The commit can move last_, so the range is checked after it. At state 3 of 5 with unsaved
// changes, a request for 5 makes state 4 and returns false; the changes stay committed.
bool StateManager::changeState(int state) {
    commit();
    if (state < first_ || state > last_)
        return false;
    current_ = state;
    recordStates();
    restoreObjects();
    return true;
}

void StateManager::restoreObjects() {
    const Routine routine("gtmStateManager_changeState", "Make a change of state in the GTM database.");
    ObjectsByUuid living;
    int deleted = 0, restored = 0;
    // The map must be complete before any attribute is exchanged, since an object may refer to one
    // that comes later in objects_.
    for (const auto& object : objects_) {
        const bool wasAlive = std::exchange(object->isAlive_, existsAt(object->uuid_, current_));
        deleted += wasAlive && !object->isAlive_;
        restored += !wasAlive && object->isAlive_;
        if (object->isAlive_)
            living[object->uuid_] = object.get();
    }
    routine.trace("Number of deleted objects  = %d\nNumber of restored objects = %d\n", deleted, restored);
    for (const auto& object : objects_)
        if (Restoring attributes(object->uuid_, database_, current_, living); object->isAlive_)
            object->exchange(attributes);
}

// On failure, changeState() first commits the half-done work as a later state and then goes back;
// the next commit with changes drops that state. The operation must not call compact(), which
// renumbers the states and so makes `before` meaningless.
void StateManager::transact(const std::function<void()>& operation) {
    const int before = commit();
    try {
        operation();
    } catch (const Failure&) {
        changeState(before);
        throw;
    }
}

Object& StateManager::importObjects(StateManager& source, const Object& sourceRoot, Object& root,
                                    const Object& wanted) {
    const Routine routine("gtmStateManager_importModel", "Import objects from another GTM database.");
    // The copies are filled from the source's database, which therefore needs its unsaved changes
    // first.
    source.commit();
    ObjectsByUuid copies;
    std::vector<const Object*> originals;
    // All copies are made before any is filled, so they can refer to each other in any order. The
    // source's root gets no copy: references to it lead to `root`, whose own attributes aren't
    // touched. The source must be another manager, as createObject() extends this one's objects_
    // during the loop.
    for (const auto& object : source.objects_) {
        if (!object->isAlive_)
            continue;
        copies[object->uuid_] = object.get() == &sourceRoot ? &root : &createObject(object->type_);
        if (object.get() != &sourceRoot)
            originals.push_back(object.get());
    }
    routine.trace("Number of imported objects  = %d\n\nNumber  Type Original UUID           New UUID\n\n",
                  originals.size());
    for (size_t i = 0; i < originals.size(); ++i) {
        Object& copy = *copies[originals[i]->uuid_];
        Restoring attributes(originals[i]->uuid_, source.database_, source.current_, copies);
        copy.exchange(attributes);
        routine.trace("%6d  %4d %s  %s\n", i, copy.type_, originals[i]->uuid_, copy.uuid_);
    }
    return *copies.at(wanted.uuid_);
}

void StateManager::compact() {
    commit();
    // Objects that don't exist at the current state go with the history, including those created
    // only in a later state. State numbers that a caller still holds mean nothing after this.
    for (const std::string& uuid : database_.owners())
        if (!existsAt(uuid, current_))
            database_.eraseObject(uuid);
    database_.purgeModifiedData(current_);
    first_ = 0;
    current_ = last_ = 1;
    recordStates();
}

} // namespace gtm
