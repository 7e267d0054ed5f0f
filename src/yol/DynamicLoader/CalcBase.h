#pragma once

#include <string>

namespace yol {

class ZAQObject;

// The calculation behind an object type: computes what an object shows, event by event.
// One instance serves all objects of its types in turn, so it keeps nothing between two events except what it rebuilds
// in "geometry". An exception means that the event failed.
class CalcBase {
  public:
    virtual ~CalcBase() = default;
    virtual void operator()(ZAQObject* object, const std::string& event) = 0;
    // A fresh instance: used when an object's calculation asks for another one by the same function.
    virtual CalcBase* clone() const = 0;
};

} // namespace yol
