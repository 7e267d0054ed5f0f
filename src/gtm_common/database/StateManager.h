#pragma once

#include "gtm_common/database/Object.h"

#include <unordered_map>

namespace gtm {

struct ObjectType {
    int id;
    const char* name;
    std::unique_ptr<Object> (*make)();
};

// The objects of one database, and its history: each commit makes a numbered state to which all objects can return.
class StateManager {
  public:
    // Builds the objects of the database's current state.
    StateManager(Database& database, std::span<const ObjectType> types);
    StateManager(const StateManager&) = delete;
    StateManager& operator=(const StateManager&) = delete;

    template <class T>
    T& create() {
        return static_cast<T&>(createObject(T::typeId));
    }

    // The one living object of a type; null when there are none or several.
    template <class T>
    T* getSingleton() const {
        return static_cast<T*>(getSingleton(T::typeId));
    }

    // Makes a state of what has changed, in place of any later ones. Returns the current state.
    int commit();
    // Commits, then takes all objects to a state. False when there is no such state.
    bool changeState(int state);

    // Runs an operation as a whole or not at all.
    void transact(const std::function<void()>& operation);

    // Copies the living objects of another database; references to its root go to ours. Returns the copy of `wanted`.
    Object& importObjects(StateManager& source, const Object& sourceRoot, Object& root, const Object& wanted);

    // Forgets the history.
    void compact();

  private:
    using ObjectsByUuid = std::unordered_map<std::string, Object*>;

    const ObjectType* findType(int id) const;
    Object& createObject(int type);
    Object& addObject(int type, const std::string& uuid);
    Object* getSingleton(int type) const;
    bool existsAt(const std::string& uuid, int state) const;
    void readStates();
    void recordStates();
    void checkAndRecordTypes();
    void restoreObjects();

    Database& database_;
    const std::span<const ObjectType> types_;
    std::vector<std::unique_ptr<Object>> objects_;
    int first_ = 0;
    int current_ = 0;
    int last_ = 0;
};

} // namespace gtm
