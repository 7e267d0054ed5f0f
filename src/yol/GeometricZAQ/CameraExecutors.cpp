/*
 * Carries out the actions that fit a view, turn it to a standard camera and set the size of the
 * viewer. Numbers are checked before the viewer is changed, so a bad viewport or size throws and
 * leaves it as it was. The two camera actions end by having CameraPositionHandler copy the new
 * state into the CAMERA objects, which don't follow the viewer by themselves. The size can also be
 * written out as the text of the action that sets it.
 */
#include "yol/GeometricZAQ/CameraExecutors.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ActionOptions.h"

namespace yol {

namespace {

int readViewport(const std::string& text) {
    int viewport = 0;
    if (!StringUtilities::toNumber(text, viewport) || viewport < 1 || viewport > 4)
        throw zaq::invalid(UserMsg("'%1' is not a viewport: there are 1 to 4.").arg(text));
    return viewport;
}

int readSide(const ActionOptions& options, const std::string& name) {
    constexpr int largest = 32768;
    int pixels = 0;
    // The limits are inclusive: 1 and 32768 pass, 0 and 32769 throw. The message names the option,
    // so that a bad width can be told from a bad height.
    if (!StringUtilities::toNumber(options.get(name), pixels) || pixels < 1 || pixels > largest)
        throw zaq::invalid(UserMsg("%1 must be a number from %2 to %3, not '%4'.")
                               .arg(name)
                               .arg(1)
                               .arg(largest)
                               .arg(options.get(name)));
    return pixels;
}

} // namespace

void CenterViewExecutor::invoke(const Names& tokens) {
    if (tokens.size() < 2)
        ViewerInterface::instance()->centerView(true);
    else
        ViewerInterface::instance()->centerView(readViewport(tokens[1]));
    CameraPositionHandler().updateCameraZAQ(); // or the old camera, set again, would be no change
}

void SetCameraExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"viewport", "camera"});
    const int viewport = readViewport(options.get("viewport", "1"));
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    const ViewZAQObject* view = manager ? manager->getViewObjectInViewport(viewport) : nullptr;
    if (!view)
        throw zaq::invalid(UserMsg("Viewport %1 shows no view.").arg(viewport));

    ViewerInterface* viewer = ViewerInterface::instance();
    CameraState camera = viewer->getCamera(view->getName(), viewport);
    // Only the rotation is replaced; the rest of the state stays as the viewer has it. The view is
    // centred after the turn, since what fits into the viewport depends on the direction it is
    // seen from.
    camera.quaternion = getStandardCamera(options.get("camera", "Isometric"));
    viewer->setCamera(viewport, view->getName(), camera);
    viewer->centerView(viewport);
    CameraPositionHandler().updateCameraZAQ(); // or the next change of the view would bring the old camera back
}

void ViewerSizeExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"width", "height"});
    // Both sides are read before the call is made, so a bad height doesn't leave a new width
    // behind.
    ViewerInterface::instance()->setViewerSize(readSide(options, "width"), readSide(options, "height"));
}

std::string ViewerSizeExecutor::describeWindow() {
    int width = 0, height = 0;
    if (!ViewerInterface::instance()->getViewerSize(width, height))
        return "";
    return ">viewersize width=" + std::to_string(width) + ", height=" + std::to_string(height) + "\n";
}

} // namespace yol
