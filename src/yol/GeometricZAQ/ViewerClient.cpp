#include "yol/GeometricZAQ/ViewerClient.h"

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

const ViewZAQObject* viewIn(int viewport) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    return manager ? manager->getViewObjectInViewport(viewport) : nullptr;
}

} // namespace

int ViewerClient::getNumViewports() const {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    return manager ? manager->getNumViewports() : 0;
}

std::string ViewerClient::getViewName(int viewport) const {
    const ViewZAQObject* view = viewIn(viewport);
    return view ? view->getName() : std::string();
}

std::string ViewerClient::getFrame(int viewport) const {
    const ViewZAQObject* view = viewIn(viewport);
    return view && view->hasParam("Coord Transform") ? view->getValue("Coord Transform") : "Cartesian";
}

bool ViewerClient::shouldDraw(int viewport, const ViewerObjectInfo& info, const GraphicObject& graphic) const {
    const ViewZAQObject* view = viewIn(viewport);
    return view && view->shouldDraw(info, graphic);
}

void ViewerClient::redrawAll() {
    for (const std::string& path : ObjectDB::instance()->getAllObjectPathsByCategory("viewer-viewable"))
        if (auto* object = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
            object && object->isVisible(true)) {
            object->setRenderNeed(GeometricZAQObject::everything);
            object->calculate("symbol");
            object->calculate("render");
        }
}

} // namespace yol
