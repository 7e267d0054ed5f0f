#include "yol/GeometricZAQ/GeometricCalcFunc.h"

#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

void GeometricCalcFunc::operator()(ZAQObject* zaqObject, const std::string& event) {
    auto* object = dynamic_cast<GeometricZAQObject*>(zaqObject);
    if (!object)
        throw internal::bad_cast("'" + zaqObject->getPath() + "' is not a graphic object.");
    if (event == "top") {
        object->topSchedulerFired();
        object->deleteAllGeometry();
    } else if (event == "geometry") {
        if (SchedulerObject* scheduler = object->findScheduler(event); scheduler && scheduler->takeOutdated())
            object->deleteAllGeometry(); // it was made from something else
        object->geometrySchedulerFired();
        object->postponed_ = !object->demanded_ && !isNeeded(*object);
        if (object->postponed_) {
            object->deleteAllGeometry();
            return;
        }
        try {
            build(*object);
        } catch (...) {
            object->deleteAllGeometry();
            object->purgeFromViewer();
            throw;
        }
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

bool GeometricCalcFunc::isNeeded(const GeometricZAQObject& object) const {
    return object.isVisible(false);
}

void GeometricCalcFunc::draw(GeometricZAQObject& object) {
    object.render();
}

} // namespace yol
