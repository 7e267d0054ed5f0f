/*
 * Answers what the viewer asks about its viewports and turns its wishes for a redraw into
 * scheduled work. Questions go through the viewport manager to the view in that viewport, with a
 * plain default where either is missing. redraw marks the objects and queues them; finishDrawing
 * has the pending updates done at once.
 */
#include "yol/GeometricZAQ/ViewerClient.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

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

std::string ViewerClient::getFrame(int viewport) const {
    const ViewZAQObject* view = viewIn(viewport);
    return view && view->hasParam("Coord Transform") ? view->getValue("Coord Transform") : "Cartesian";
}

bool ViewerClient::shouldDraw(int viewport, const ViewerObjectInfo& info, const GraphicObject& graphic) const {
    const ViewZAQObject* view = viewIn(viewport);
    return view && view->shouldDraw(info, graphic);
}

// Its turn doesn't come before it is released. Until then a viewer shows what there was.
static void drawSuspended(GeometricZAQObject& object) {
    // Only a suspended object that the viewer lacks is drawn on the spot; others wait for the
    // scheduler.
    if (object.getUpdateMode() != GenericZAQObject::suspended || !ViewerInterface::instance()->lacks(object.getPath()))
        return;
    // What is read while drawing is charged to nobody, so the calculation that happens to be
    // running doesn't come to depend on it.
    const Reads::Calculation ofNobody(nullptr);
    try {
        object.calculate("render");
    } catch (const Error& error) {
        // Reported here, so that one object that fails doesn't end the loop in redraw before the
        // others had their turn.
        ErrorReporter::instance().reportError(error);
    }
}

void ViewerClient::redrawAll() {
    const std::vector<std::string> paths = ObjectDB::instance()->getAllObjectPathsByCategory("viewer-viewable");
    redraw({paths.begin(), paths.end()});
}

// The viewer asks in the middle of an update: the objects are drawn when their turn comes, after what they depend on.
void ViewerClient::redraw(const std::set<std::string>& objectPaths) {
    for (const std::string& path : objectPaths) {
        auto* object = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
        if (!object)
            continue;
        // Has to precede drawSuspended, which may draw the object right away.
        object->setRenderNeed(GeometricZAQObject::everything);
        drawSuspended(*object);
        // The first event that has a scheduler is the one to follow. An object with "symbol" is
        // not queued for "render" as well.
        for (const char* event : {"symbol", "render"})
            if (SchedulerObject* scheduler = object->findScheduler(event)) {
                Scheduler::instance().follow(*scheduler);
                break;
            }
    }
}

void ViewerClient::finishDrawing() {
    // Named, so that it stays in force until updateNow has returned.
    const Scheduler::Catching catching;
    ZAQCoreAPI::instance()->updateNow();
}

} // namespace yol
