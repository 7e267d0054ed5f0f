#pragma once

#include "gtm_common/database/Database.h"

#include <functional>

namespace gtm {

class Attributes;
class StateManager;

// What a database holds. The state manager makes and owns all objects, and a pointer to one stays good as long as the
// manager lives, also when the object is destroyed: going back to an earlier state may bring it to life again.
//
// A type has a `typeId`, which files store, and says in exchange() what its attributes are. Its fields are simply
// changed; the next commit finds what differs from the database.
class Object {
  public:
    Object() = default;
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;
    virtual ~Object() = default;

    const std::string& uuid() const { return uuid_; }
    StateManager& manager() const { return *manager_; }
    bool isAlive() const { return isAlive_; }

    // Nothing that stays may refer to it.
    void destroy() { isAlive_ = false; }

    virtual void exchange(Attributes& attributes) = 0;

  private:
    friend class StateManager;
    StateManager* manager_ = nullptr;
    std::string uuid_;
    int type_ = 0;
    bool isAlive_ = false;
};

// Stores the fields of one object as attributes, or restores them. A missing attribute restores zero, nothing or null.
class Attributes {
  public:
    virtual bool isRestoring() const = 0;

    virtual void operator()(const std::string& key, Value& value) = 0;
    void operator()(const std::string& key, int& value);
    void operator()(const std::string& key, std::string& text);
    void operator()(const std::string& key, Names& texts);
    void operator()(const std::string& key, std::vector<int>& values) { exchangeArray(key, values); }
    void operator()(const std::string& key, std::vector<double>& values) { exchangeArray(key, values); }

    template <std::derived_from<Object> T>
    void operator()(const std::string& key, T*& object) {
        std::vector<Object*> objects{object};
        exchangeReferences(key, objects);
        object = objects.empty() || !objects[0] ? nullptr : &as<T>(key, objects[0]);
    }

    template <std::derived_from<Object> T>
    void operator()(const std::string& key, std::vector<T*>& list) {
        std::vector<Object*> objects(list.begin(), list.end());
        exchangeReferences(key, objects);
        list.clear();
        for (Object* const object : objects)
            list.push_back(&as<T>(key, object));
    }

    // One that isn't stored until it has a value.
    template <class T>
    void optional(const std::string& key, T& value) {
        if (isRestoring() || value != T{} || isStored(key))
            (*this)(key, value);
    }

    template <class T>
    T& as(const std::string& key, Object* object) const {
        T* const typed = dynamic_cast<T*>(object);
        if (!typed)
            refuse(key);
        return *typed;
    }

    // The stored value makes no sense.
    [[noreturn]] void refuse(const std::string& key) const;

  protected:
    explicit Attributes(const std::string& owner) : owner_(owner) {}
    ~Attributes() = default;

    virtual bool isStored(const std::string& key) const = 0;
    virtual void exchangeReferences(const std::string& key, std::vector<Object*>& objects) = 0;

    const std::string& owner_;

  private:
    template <class T>
    void exchangeArray(const std::string& key, std::vector<T>& values) {
        Value value = Value::copyOf(values);
        (*this)(key, value);
        values.assign(value.array<T>().begin(), value.array<T>().end());
    }
};

} // namespace gtm
