/*
 * Ties an object to the timesteps that its results have: setCurrentTimestep asks the virtual
 * isTimestepAvailable, and findReady gives out only what is available and has geometry.
 */
#include "Corvane/src/store/ResGeometricZAQObject.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

ZAQObject* ResGeometricZAQObject::clone() const {
    return fillClone(new ResGeometricZAQObject);
}

void ResGeometricZAQObject::copyInternals(GenericZAQObject& target) const {
    GeometricZAQObject::copyInternals(target);
    // The target must be of this class, else the cast throws.
    dynamic_cast<ResGeometricZAQObject&>(target).timesteps_ = timesteps_;
}

void ResGeometricZAQObject::calculate(const std::string&) {}

void ResGeometricZAQObject::setAvailableTimesteps(std::set<int> timesteps) {
    timesteps_ = std::move(timesteps);
}

void ResGeometricZAQObject::setCurrentTimestep(int timestep) {
    // Going from one available timestep to another doesn't make the object pending. noTimestep is
    // never available, even where an empty set stands for all.
    const bool before = std::exchange(available_, timestep != TROVDIImp::noTimestep && isTimestepAvailable(timestep));
    setValue("Object State", available_ ? "available" : "unavailable");
    if (available_ != before)
        setPending();
}

ResGeometricZAQObject* ResGeometricZAQObject::findReady(const std::string& path) {
    auto* object = dynamic_cast<ResGeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
    return object && object->isAvailable() && object->hasGeometry() ? object : nullptr;
}

} // namespace yol
