#pragma once

#include <set>
#include <string>

namespace yol {

class SchedulerObject;

// Who depends on whom, directly or through other objects and expressions. Circles end the search.
class ZAQObjectDependencyUtilities {
  public:
    // The paths of the objects that an item depends on. The item is an object path, else the name of objects, which all
    // count, else an expression. Switched-off items of texts don't count.
    static std::set<std::string> getAllObjectsThisItemDependsOn(const std::string& item);

    static SchedulerObject* getExpressionSchedulerObject(const std::string& name); // null when there is none
};

} // namespace yol
