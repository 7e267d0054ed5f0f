#pragma once

#include "yol/ZAQCore/GenericZAQObject.h"

#include <boost/core/demangle.hpp>
#include <typeinfo>

namespace yol {

// What each class of objects has: it makes more of its kind, and type definitions know it by its name.
//
//     class PlaneZAQObject : public ZAQObjectClass<PlaneZAQObject, GeometricZAQObject> { … };
//     PlaneZAQObject::registerBaseType(); // as "PlaneZAQObject"
template <class Derived, class Base = GenericZAQObject>
class ZAQObjectClass : public Base {
  public:
    static void registerBaseType() {
        const std::string name = boost::core::demangle(typeid(Derived).name());
        ZAQObject::registerBaseTypeWithFactory(new Derived, name.substr(name.rfind(':') + 1));
    }
    ZAQObject* clone() const override { return this->fillClone(new Derived); }
};

} // namespace yol
