#include "yol/GeometricZAQ/CameraPositionHandler.h"

#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"

namespace yol {

static bool isOff = false;

bool CameraPositionHandler::deactivateHandler(bool off) {
    return std::exchange(isOff, off);
}

template <size_t n>
static std::string write(const std::array<float, n>& numbers, const std::string& units = "") {
    Names texts;
    for (const float number : numbers)
        texts.push_back(StringUtilities::toString(number) + units);
    return StringUtilities::vectorToString(texts, ", ");
}

void CameraPositionHandler::updateCameraZAQ() {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    for (int viewport = 1; manager && !isOff && viewport <= manager->getNumViewports(); ++viewport) {
        const ViewZAQObject* view = manager->getViewObjectInViewport(viewport);
        const std::vector<ZAQObject*> cameras =
            view ? view->getChildObjectsByType("CAMERA") : std::vector<ZAQObject*>();
        if (cameras.empty())
            continue;
        const CameraState seen = ViewerInterface::instance()->getCamera(view->getName(), viewport);
        if (seen == view->getCamera())
            continue;
        ZAQObject& camera = *cameras.front();
        camera.setValueWithoutPending("Option", "Pivot Point and Quaternion");
        camera.setValueWithoutPending(
            "Pivot Point", write(seen.pivot, " [" + UnitsConverter::instance().getBaseUnitsFromQuant("Length") + "]"));
        camera.setValueWithoutPending("Scale", StringUtilities::toString(seen.scale));
        camera.setValueWithoutPending("Pan", write(seen.pan));
        camera.setValueWithoutPending("Rotation Quaternion", write(seen.quaternion));
    }
}

} // namespace yol
