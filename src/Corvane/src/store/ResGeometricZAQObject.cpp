#include "Corvane/src/store/ResGeometricZAQObject.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

ZAQObject* ResGeometricZAQObject::clone() const {
    return fillClone(new ResGeometricZAQObject);
}

void ResGeometricZAQObject::copyInternals(GenericZAQObject& target) const {
    GeometricZAQObject::copyInternals(target);
    auto& copy = dynamic_cast<ResGeometricZAQObject&>(target);
    copy.timesteps_ = timesteps_;
    copy.partiallyAvailable_ = partiallyAvailable_;
    copy.timestep_ = timestep_;
}

void ResGeometricZAQObject::calculate(const std::string&) {}

void ResGeometricZAQObject::setAvailableTimesteps(std::set<int> timesteps, bool partiallyAvailable) {
    timesteps_ = std::move(timesteps);
    partiallyAvailable_ = partiallyAvailable;
}

void ResGeometricZAQObject::setCurrentTimestep(int timestep) {
    timestep_ = timestep;
    available_ = timestep != TROVDIImp::noTimestep && isTimestepAvailable(timestep);
    setValue("Object State", available_ ? "available" : "unavailable");
}

ResGeometricZAQObject* ResGeometricZAQObject::findReady(const std::string& path) {
    auto* object = dynamic_cast<ResGeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
    return object && object->isAvailable() && object->hasGeometry() ? object : nullptr;
}

} // namespace yol
