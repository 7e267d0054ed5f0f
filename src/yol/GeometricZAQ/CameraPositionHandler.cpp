/*
 * Copies the cameras of the viewer into the parameters of the CAMERA objects. An update first
 * takes the live camera of each view in a viewport, then the last one known for the remaining
 * views, and writes only where the state differs from that of the view. SeenCameras wraps such an
 * update: without a window it remembers the parameters first and puts them back when it is
 * destroyed. One static switch, shared by all instances, stops updates and descriptions, but not
 * the keeping of cameras for undo.
 */
#include "yol/GeometricZAQ/CameraPositionHandler.h"

#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/StepRecord.h"

namespace yol {

static bool isOff = false;

// Gives back the old setting so that a caller can restore it; setting false outright would end the
// pause of an outer caller too early.
bool CameraPositionHandler::deactivateHandler(bool off) {
    return std::exchange(isOff, off);
}

static ParamMap toParameters(const CameraState& camera) {
    const std::string units = UnitsConverter::instance().getBaseUnitsFromQuant("Length");
    return {{"Option", "Pivot Point and Quaternion"},
            {"Pivot Point", StringUtilities::numbersToString(camera.pivot, ", ", units)},
            {"Scale", StringUtilities::toString(camera.scale)},
            {"Pan", StringUtilities::numbersToString(camera.pan, ", ")},
            {"Rotation Quaternion", StringUtilities::numbersToString(camera.quaternion, ", ")}};
}

// With each view that a viewport shows, and the camera that the user sees.
template <class Visitor>
static void forEachShownView(const Visitor& visit) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    for (int viewport = 1; manager && !isOff && viewport <= manager->getNumViewports(); ++viewport) {
        if (const ViewZAQObject* view = manager->getViewObjectInViewport(viewport))
            visit(*view, ViewerInterface::instance()->getCamera(view->getName(), viewport));
    }
}

static void writeCamera(const ViewZAQObject& view, ZAQObject& camera, const ParamMap& parameters) {
    const StepRecord::Scope turnedBefore(nullptr); // whatever the user does now
    for (const auto& [name, value] : parameters)
        camera.setValueWithoutPending(name, value);
    // The camera is read from the view only now, after all parameters are set; one read before the
    // loop would be the old one.
    ViewerInterface::instance()->noteCamera(view.getName(), view.getCamera());
}

static void takeCamera(const ViewZAQObject& view, const CameraState& seen) {
    const std::vector<ZAQObject*> cameras = view.getChildObjectsByType("CAMERA");
    if (!cameras.empty() && seen != view.getCamera())
        writeCamera(view, *cameras.front(), toParameters(seen));
}

void CameraPositionHandler::updateCameraZAQ() {
    if (isOff)
        return;
    // Starts with all views and strikes out the shown ones. A view in viewports 1 and 2 is taken
    // twice, so the camera of viewport 2 is the one that stays.
    std::vector<ZAQObject*> hidden = ObjectDB::instance()->getAllObjectsByType("VIEW");
    forEachShownView([&hidden](const ViewZAQObject& view, const CameraState& seen) {
        takeCamera(view, seen);
        std::erase(hidden, &view);
    });
    for (const ZAQObject* object : hidden)
        if (const auto* view = dynamic_cast<const ViewZAQObject*>(object))
            takeCamera(*view, ViewerInterface::instance()->getLastCamera(view->getName(), view->getCamera()));
}

void CameraPositionHandler::takeTurned() {
    if (ViewerInterface::instance()->hasWindow())
        CameraPositionHandler().updateCameraZAQ();
}

// The parameters must be saved before the update, or the destructor would restore the cameras that
// the viewer reported. With a window the map stays empty and the destructor changes nothing.
SeenCameras::SeenCameras() {
    if (!ViewerInterface::instance()->hasWindow())
        for (const ZAQObject* camera : ObjectDB::instance()->getAllObjectsByType("CAMERA"))
            chosen_[camera->getPath()] = camera->getParams();
    CameraPositionHandler().updateCameraZAQ();
}

SeenCameras::~SeenCameras() {
    for (const auto& [path, parameters] : chosen_) {
        // Looked up again by path, because the object may have been deleted since the constructor
        // ran.
        ZAQObject* camera = ObjectDB::instance()->getObjectByPath(path);
        if (!camera)
            continue;
        const auto* view =
            dynamic_cast<const ViewZAQObject*>(ObjectDB::instance()->getObjectByPath(camera->getParentPath()));
        if (view && camera->getParams() != parameters)
            writeCamera(*view, *camera, parameters);
    }
}

// Walks the viewports itself, as forEachShownView would stop while the handler is off and would
// ask the viewer for cameras that aren't needed here.
void CameraPositionHandler::keepForUndo() {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    for (int viewport = 1; manager && viewport <= manager->getNumViewports(); ++viewport)
        if (const ViewZAQObject* view = manager->getViewObjectInViewport(viewport))
            for (const ZAQObject* camera : view->getChildObjectsByType("CAMERA"))
                StepRecord::keep(*camera);
}

// The set merges equal texts: a view in two viewports gives one text if both show it through the
// same camera, and two if they differ.
std::set<std::string> CameraPositionHandler::describeCameras() {
    std::set<std::string> texts;
    forEachShownView([&texts](const ViewZAQObject& view, const CameraState& seen) {
        if (seen.isUnset())
            return;
        std::string text = "VIEW:" + view.getName() + "\n  CAMERA:\n";
        for (const auto& [name, value] : toParameters(seen))
            text += "    " + name + " = " + value + "\n";
        texts.insert(text + "  END\nEND\n");
    });
    return texts;
}

} // namespace yol
