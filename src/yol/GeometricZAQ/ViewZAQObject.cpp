/*
 * Keeps what one view shows and answers from it which graphics are drawn, which plot a legend
 * explains and where the camera stands. calculate has the viewport manager pass the state of the
 * views to the viewer, then asks for those listed objects that the viewer doesn't have yet. The
 * parsed visibility list is cached with a stamp, since it is asked for far more often than it
 * changes.
 */
#include "yol/GeometricZAQ/ViewZAQObject.h"

#include "yol/GeometricZAQ/ViewerClient.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/Viewer/ViewerObjectInfo.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Scheduler.h"

namespace yol {

namespace {

template <size_t n>
void readNumbers(const ZAQObject& object, const char* parameter, std::array<float, n>& numbers) {
    // With too few numbers the array keeps what it held, so callers fill in their defaults first.
    // Numbers beyond n are ignored.
    if (const std::vector<float> values = object.getFloatArray(parameter); values.size() >= n)
        std::copy_n(values.begin(), n, numbers.begin());
}

} // namespace

// Needs at least three angles; the caller checks that.
std::array<float, 4> quaternionFromDegrees(const std::vector<float>& degrees) {
    // Turns about x, then y, then z.
    std::array<double, 4> q{0, 0, 0, 1};
    for (int axis = 0; axis < 3; ++axis) {
        // A quaternion holds half the angle, hence 360 and not 180: 90 degrees about x alone gives
        // pi / 4 and the result (0.7071, 0, 0, 0.7071).
        const double half = degrees[axis] * M_PI / 360;
        std::array<double, 4> turn{0, 0, 0, std::cos(half)};
        turn[axis] = std::sin(half);
        // This is the product turn * q. With the new turn on the left it acts after the earlier
        // ones, about the fixed axes; swapped factors would reverse the order of the turns.
        q = {turn[3] * q[0] + turn[0] * q[3] + turn[1] * q[2] - turn[2] * q[1],
             turn[3] * q[1] - turn[0] * q[2] + turn[1] * q[3] + turn[2] * q[0],
             turn[3] * q[2] + turn[0] * q[1] - turn[1] * q[0] + turn[2] * q[3],
             turn[3] * q[3] - turn[0] * q[0] - turn[1] * q[1] - turn[2] * q[2]};
    }
    return {float(q[0]), float(q[1]), float(q[2]), float(q[3])};
}

ViewZAQObject::ViewZAQObject() {
    setUseVisibility(false);
}

void ViewZAQObject::calculate(const std::string&) {
    // Happens at the first calculation only, as exchange clears the flag. Later ones must leave
    // the camera that the viewer holds under this name.
    if (std::exchange(isNew_, false))
        ViewerInterface::instance()->forgetCamera(getName());
    if (ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject())
        manager->applyToViewer();
    drawMissingObjects();
}

void ViewZAQObject::drawMissingObjects() const {
    const std::set<std::string> drawn = ViewerInterface::instance()->getObjectPaths(false);
    std::set<std::string> missing = getListed();
    std::erase_if(missing, [&](const std::string& path) { return drawn.contains(path); });
    ViewerClient().redraw(missing);
}

const std::set<std::string>& ViewZAQObject::getListed() const {
    if (list_.stamp.isOutdated()) {
        const Reads::Calculation ofNobody(nullptr); // else a click on one object would draw all others anew
        // Books the read on the stamp of the list, which isOutdated() consults at the next call.
        const Reads::Calculation reading(list_.stamp);
        list_.paths = StringUtilities::stringToSet(getValue("Object Visibility List"), ',');
        // An empty entry, should the split leave one, is no path and would count as a missing
        // object.
        list_.paths.erase("");
    }
    return list_.paths;
}

bool ViewZAQObject::owns(const std::string& object) const {
    return StringUtilities::isInList(getValue("Local Object List"), object);
}

GeometricZAQObject* ViewZAQObject::findExplainedPlot(const GenericZAQObject& legend) const {
    // Not getListed(), because a set would lose the order, and a default legend goes through the
    // list from its end.
    const Names shown = StringUtilities::stringToVector(getValue("Object Visibility List"), ',');
    const auto findColoured = [this](const std::string& path) {
        auto* plot = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
        const bool isColoured = plot && plot->isA("has-variable-colour") && !plot->getColourVariableName().empty();
        if (!isColoured || (plot->hasParam("Visibility") && !plot->getBoolValue("Visibility")))
            return static_cast<GeometricZAQObject*>(nullptr);
        (void)plot->getGeometry(); // whether it can be made
        return Scheduler::instance().hasFailed(*plot) || !mayShow(*plot) ? nullptr : plot;
    };
    const ZAQObject* named = legend.getValueAsObject("Legend Plot");
    Names candidates;
    // A named plot that the view doesn't list is no candidate.
    if (named && std::ranges::count(shown, named->getPath()) > 0)
        candidates.push_back(named->getPath());
    // With "A,B,C" shown and B named, a default legend tries B, C, B, A; the repetition does no
    // harm. Any other legend tries B alone.
    if (legend.getType() == "DEFAULT LEGEND")
        candidates.insert(candidates.end(), shown.rbegin(), shown.rend());
    GeometricZAQObject* firstEmpty = nullptr; // such as an isosurface that has left the range
    for (const std::string& path : candidates)
        if (GeometricZAQObject* plot = findColoured(path)) {
            if (!plot->getDomainList().empty())
                return plot;
            // The first empty plot is kept in case no later candidate has domains, so a coloured
            // plot without geometry still gets its legend.
            firstEmpty = firstEmpty ? firstEmpty : plot;
        }
    return firstEmpty;
}

bool ViewZAQObject::shouldDraw(const ViewerObjectInfo& info, const GraphicObject&) const {
    return getListed().contains(info.objectPath);
}

CameraState ViewZAQObject::getCamera() const {
    CameraState camera;
    camera.quaternion = getStandardCamera("Isometric");
    const std::vector<ZAQObject*> cameras = getChildObjectsByType("CAMERA");
    if (cameras.empty())
        return camera;
    const ZAQObject& object = *cameras.front();
    camera.scale = object.getFloatValue("Scale");
    readNumbers(object, "Pivot Point", camera.pivot);
    readNumbers(object, "Pan", camera.pan);
    if (object.getValue("Option") == "Pivot Point and Rotation") {
        // With fewer than three angles the isometric rotation stays.
        if (const std::vector<float> angles = object.getFloatArray("Rotation", "degree"); angles.size() >= 3)
            camera.quaternion = quaternionFromDegrees(angles);
        return camera;
    }
    // Put aside because the next line may overwrite it. It returns only when the state as a whole
    // equals a fresh CameraState; a view that has just been panned keeps the rotation it was
    // given.
    const auto isometric = camera.quaternion;
    readNumbers(object, "Rotation Quaternion", camera.quaternion);
    if (camera == CameraState()) // so files have a view that nobody has placed or turned
        camera.quaternion = isometric;
    return camera;
}

} // namespace yol
