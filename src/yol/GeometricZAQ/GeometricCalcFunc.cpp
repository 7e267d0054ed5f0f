#include "yol/GeometricZAQ/GeometricCalcFunc.h"

#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ReplacedResults.h"
#include "yol/ZAQCore/Scheduler.h"

namespace yol {

void GeometricCalcFunc::operator()(ZAQObject* zaqObject, const std::string& event) {
    auto* object = dynamic_cast<GeometricZAQObject*>(zaqObject);
    if (!object)
        throw internal::bad_cast("'" + zaqObject->getPath() + "' is not a graphic object.");
    const SchedulerObject* const running = object->findScheduler(event);
    const bool isTakenBack = ReplacedResults::areTakenBack() && running && running->isBusy();
    if (event == "top") {
        object->topSchedulerFired();
        // The geometry stays until its own event replaces it, which may have to wait for a suspended object.
        if (!isTakenBack) // else it may be what the geometry needs
            if (SchedulerObject* geometry = object->findScheduler("geometry"))
                geometry->beginAnew();
    } else if (event == "geometry") {
        SchedulerObject* const scheduler = object->findScheduler(event);
        const bool isOutdated = scheduler && scheduler->takeOutdated();
        if (isTakenBack && takeBack(*object))
            return;
        if (isOutdated || isTakenBack)
            object->deleteAllGeometry(); // it was made from something else
        object->geometrySchedulerFired();
        object->postponed_ = !object->demanded_ && !isNeeded(*object);
        if (object->postponed_) {
            object->deleteAllGeometry();
            return;
        }
        object->tellOfMissingDomains();
        object->reasonIfEmpty_.reset();
        try {
            build(*object);
        } catch (...) {
            object->deleteAllGeometry();
            object->purgeFromViewer();
            throw;
        }
        object->tellIfEmpty();
    } else if (event == "colour") {
        object->colourSchedulerFired();
    } else if (event == "symbol") {
        object->symbolSchedulerFired();
        if (object->isVisible(true))
            drawSymbols(*object);
    } else if (event == "render") {
        if (SchedulerObject* scheduler = object->findScheduler(event); scheduler && scheduler->takeOutdated())
            object->setRenderNeed(GeometricZAQObject::everything);
        draw(*object);
        object->updateDefaultLegend();
        // What is hidden has left the viewer, so that it must go there as a whole when it is shown again.
        object->setRenderNeed(object->isVisible(true) ? GeometricZAQObject::nothing : GeometricZAQObject::everything);
    }
}

// What is kept aside hears of no variable that throws its values away.
static void forgetValues(Geometry& geometry) {
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("variable"))
        if (variable->isA("user-variable") || !variable->getBoolValue("Is Local Variable"))
            geometry.deleteVariable(variable->getName());
}

// The user has stopped what would have replaced it.
bool GeometricCalcFunc::takeBack(GeometricZAQObject& object) const {
    ReplacedResults::Result* const before = ReplacedResults::takeBack(*object.findScheduler("geometry"));
    if (!before || !isAllInGeometry() || Scheduler::instance().isCalculatingFor())
        return false;
    before->isLost = true; // unless all goes well
    if (const auto value = std::exchange(before->value, nullptr)) {
        auto& [geometries, wholeParts] = *static_cast<GeometricZAQObject::Built*>(value.get());
        for (auto& [domain, stored] : geometries)
            object.geometries_[domain] = std::move(stored);
        std::erase_if(object.geometries_, [](const auto& entry) { return !entry.second.geometry; }); // new ones
        if (wholeParts.erase("") > 0)
            object.wholeParts_ = std::move(wholeParts);
    }
    if (object.geometries_.empty())
        return false;
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    for (auto& [domain, stored] : object.geometries_) { // a stopped load has read the meshes anew, as they were
        const Geometry* const mesh = info && !domain.empty() ? info->getDomainGeometry(domain) : nullptr;
        const uint64_t revision = mesh ? mesh->getRevision() : 0;
        if (std::exchange(stored.domainRevision, revision) != revision && (!mesh || stored.geometry->getValueOwners()))
            return false; // it asks others for values, and they have gone
        forgetValues(*stored.geometry);
    }
    for (const auto& [domain, part] : object.wholeParts_)
        forgetValues(*part);
    object.geometrySchedulerFired();
    object.setRenderNeed(GeometricZAQObject::everything);
    object.postponed_ = false;
    before->isLost = false;
    return true;
}

bool GeometricCalcFunc::isNeeded(const GeometricZAQObject& object) const {
    return object.isVisible(false);
}

void GeometricCalcFunc::draw(GeometricZAQObject& object) {
    object.render();
}

} // namespace yol
