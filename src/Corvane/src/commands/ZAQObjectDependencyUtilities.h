#pragma once

#include <set>
#include <string>
#include <vector>

namespace yol {

class SchedulerObject;
class ZAQObject;

// Who depends on whom, directly or through other objects and expressions. Circles end the search.
class ZAQObjectDependencyUtilities {
  public:
    // The paths of the objects that an item depends on. The item is an object path, else the name of objects, which all
    // count, else an expression. Switched-off items of texts don't count.
    static std::set<std::string> getAllObjectsThisItemDependsOn(const std::string& item);

    // What a formula is worked out from: itself, and the formulas of the variables, expressions and places in it,
    // however deep. What only the looks of a place are made from doesn't count, nor does what a frozen copy was taken
    // from.
    static std::set<std::string> getFormulasBehind(const std::string& formula);
    static std::set<std::string> getFormulasBehind(const std::vector<ZAQObject*>& places);

    static SchedulerObject* getExpressionSchedulerObject(const std::string& name); // null when there is none
};

} // namespace yol
