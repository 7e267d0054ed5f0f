#pragma once

#include "yol/ZAQCore/DataZAQObject.h"

#include <set>

namespace yol {

class SchedulerObject;

// An object that is computed: a changed parameter makes its events pending, and those of the objects that depend on it.
// Base of all object classes of the engine, which derive from it by ZAQObjectClass.
class GenericZAQObject : public DataZAQObject {
  public:
    GenericZAQObject();
    ~GenericZAQObject() override;

    static void registerBaseType(); // as "GenericZAQObject"

    ZAQObject* clone() const override;
    void calculate(const std::string& event) override;
    std::string setValue(const std::string& name, const std::string& value) override;
    virtual void paramChanged(const ParamDefinition& parameter);

    // --- Objects that a parameter names, of the kind that its definition tells
    std::vector<ZAQObject*> getValueAsObjects(const std::string& parameter, Names& notFound) const; // in each case
    ZAQObject* getValueAsObject(const std::string& parameter) const; // the one, or first of a list; or null

    // --- Events
    SchedulerObject* findScheduler(const std::string& event) const; // null when the type has no such event
    const std::vector<std::unique_ptr<SchedulerObject>>& getSchedulers() const { return schedulers_; }
    std::set<ZAQObject*> getSchedulerParentObjects() const; // the objects that this one depends on
    void setPending();                                      // the first event, and with it all others
    void update() override;

    enum UpdateMode { automatic = 0, suspended = 4 }; // 1 to 3 are free for callers
    int getUpdateMode() const { return updateMode_; }
    void setUpdateMode(int mode);
    bool isBeingCalculated() const { return running_ > 0; }

    // One event that waits for another.
    struct Dependency {
        SchedulerObject* dependent = nullptr;
        SchedulerObject* parent = nullptr;
    };

  protected:
    void typeChanged() override;

    // Gives the parameter its new value and makes pending what follows from it; an equal value does nothing.
    // Throws yol::zaq::invalid, and keeps the old value, when the new one would make objects depend on each other.
    std::string setValueInternal(ParamDefinition* parameter, const std::string& value);

    // For clone(): gives a new object of the same class this one's type and internals, and returns it.
    ZAQObject* fillClone(GenericZAQObject* copy) const;
    // Parameters and update mode; not name, place, links or pending state. The target is of the same class.
    virtual void copyInternals(GenericZAQObject& target) const;

    // Events beyond those of the type (the expression library has one per expression).
    SchedulerObject* addScheduler(const std::string& event);
    void removeScheduler(const std::string& event);

    // The event that a changed parameter makes pending, and the one that follows the objects it names; or null.
    SchedulerObject* eventOf(const ParameterFacets& facets) const;
    SchedulerObject* followingEventOf(const ParameterFacets& facets) const;

    // The events that must run before those of this object because of a parameter's value.
    // `mentioned` receives every object name in the value: when one appears later, the links are made again.
    virtual void findDependencies(const ParameterFacets& facets, const std::string& value,
                                  std::vector<Dependency>& found, std::set<std::string>& mentioned) const;

    // The same for the text of an expression that the event follows.
    static void findExpressionDependencies(SchedulerObject* dependent, const std::string& text,
                                           std::vector<Dependency>& found, std::set<std::string>& mentioned);

  private:
    friend class DependencyLinks;
    friend class Scheduler;

    // What a parameter's value makes this object depend on.
    struct Links {
        std::vector<Dependency> dependencies;
        std::set<std::string> mentioned;
    };

    std::vector<std::unique_ptr<SchedulerObject>> schedulers_; // in the type's order
    std::map<std::string, Links> links_;                       // by parameter
    int updateMode_ = automatic;
    int running_ = 0; // calculations of this object under way
};

} // namespace yol
