#include "yol/GeometricZAQ/CameraPositionHandler.h"

#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"

namespace yol {

namespace {

bool isOff = false;

template <size_t n>
std::string write(const std::array<float, n>& numbers, const std::string& units = "") {
    Names items;
    for (const float number : numbers)
        items.push_back(StringUtilities::toString(number) + (units.empty() ? "" : " [" + units + "]"));
    return StringUtilities::vectorToString(items, ", ");
}

void writeCamera(ZAQObject& object, const CameraState& camera) {
    object.setValueWithoutPending("Option", "Pivot Point and Quaternion");
    object.setValueWithoutPending("Pivot Point",
                                  write(camera.pivot, UnitsConverter::instance().getBaseUnitsFromQuant("Length")));
    object.setValueWithoutPending("Scale", StringUtilities::toString(camera.scale));
    object.setValueWithoutPending("Pan", write(camera.pan));
    object.setValueWithoutPending("Rotation Quaternion", write(camera.quaternion));
}

} // namespace

void CameraPositionHandler::updateCameraZAQ() {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    for (int viewport = 1; !isOff && manager && viewport <= manager->getNumViewports(); ++viewport) {
        const ViewZAQObject* view = manager->getViewObjectInViewport(viewport);
        const std::vector<ZAQObject*> cameras =
            view ? view->getChildObjectsByType("CAMERA") : std::vector<ZAQObject*>();
        if (cameras.empty())
            continue;
        CameraState seen = ViewerInterface::instance()->getCamera(view->getName(), viewport);
        seen.defscale = view->getCamera().defscale; // of the viewer's window, no part of the view
        if (seen != view->getCamera())
            writeCamera(*cameras.front(), seen);
    }
}

void CameraPositionHandler::deactivateHandler(bool off) {
    isOff = off;
}

} // namespace yol
