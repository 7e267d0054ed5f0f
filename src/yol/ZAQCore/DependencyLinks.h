#pragma once

#include "yol/ZAQCore/GenericZAQObject.h"

namespace yol {

// Keeps the links between objects in step with the parameters that name objects, also while the named objects come and
// go.
class DependencyLinks {
  public:
    static DependencyLinks& instance();

    // A parameter gets this value. Throws yol::zaq::invalid, and nothing has changed, when the value would make two
    // objects wait for each other.
    void replace(GenericZAQObject& object, const ParameterFacets& facets, const std::string& value);

    void connect(GenericZAQObject& object);    // it entered the database; refuses circles like replace
    void disconnect(GenericZAQObject& object); // it leaves; what depended on it becomes pending
    void disconnect(SchedulerObject& event);
    // An object or an expression of that name has come or gone: link those that mention it anew.
    void nameAppeared(const std::string& name);
    // While it lives, many come or go: those that mention them are linked anew once, when the last of these ends.
    class Many {
      public:
        Many() { ++instance().many_; }
        ~Many() noexcept(false);
        Many(const Many&) = delete;
        Many& operator=(const Many&) = delete;
    };
    void orderChanged(const std::vector<ZAQObject*>& all); // the serial numbers of objects are others now

  private:
    using Links = GenericZAQObject::Links;
    using Dependency = GenericZAQObject::Dependency;

    static Links find(const GenericZAQObject& object, const ParameterFacets& facets, const std::string& value);
    void findAgain(GenericZAQObject& object, const ParameterFacets& facets);
    void findAgain(const std::set<std::string>& names);
    static void refuseCircles(const Links& links);
    void linkToParent(GenericZAQObject& object);
    void install(GenericZAQObject& object, const std::string& parameter, Links links);
    void drop(GenericZAQObject& object, const std::string& parameter);
    void stopWatching(GenericZAQObject& object, const std::string& name);

    // Object name -> objects with a parameter that mentions it, in order of creation.
    std::unordered_map<std::string, std::map<std::uint64_t, GenericZAQObject*>> watchers_;
    int many_ = 0;
    std::set<std::string> appeared_; // meanwhile
};

} // namespace yol
