/*
 * Finds the rotation of a named camera in a fixed table and throws data::notFound for a name that
 * isn't there.
 */
#include "yol/Viewer/ViewportState.h"

#include "yol/Error/UserMsg.h"
#include "yol/Utilities/NameHints.h"

#include <algorithm>
#include <string_view>

namespace yol {

namespace {

struct StandardCamera {
    std::string_view name;
    std::array<float, 4> quaternion;
};
// Components are x, y, z, w, as in CameraState. "-Y" for example is a turn of -90 degrees about x:
// it gives y' = z, so the z axis of the scene points up the screen.
constexpr StandardCamera standardCameras[] = {
    {"+X", {0, -0.7071068f, 0, 0.7071068f}},
    {"-X", {0, 0.7071068f, 0, 0.7071068f}},
    {"+Y", {0, 0.7071068f, 0.7071068f, 0}},
    {"-Y", {-0.7071068f, 0, 0, 0.7071068f}},
    {"+Z", {0, 0, 0, -1}}, // turns nothing, yet differs from a camera that nobody has set
    {"-Z", {0, 1, 0, 0}},
    {"Isometric", {0.2798481f, -0.3647052f, -0.1159169f, 0.8804762f}},
    {"Isometric X", {0.455768f, 0.060003f, 0.7045563f, 0.5406251f}},
    {"Isometric Y", {0.2798481f, -0.3647052f, -0.1159169f, 0.8804762f}},
    {"Isometric Z", {0.1759199f, 0.4247082f, 0.8204732f, -0.3398511f}},
};

} // namespace

std::array<float, 4> getStandardCamera(const std::string& name) {
    const auto* found = std::ranges::find_if(standardCameras, [&](const StandardCamera& c) { return c.name == name; });
    if (found == std::end(standardCameras)) {
        // Names are compared exactly, so "+x" ends up here. The list is built only for the error.
        std::vector<std::string> names;
        for (const StandardCamera& camera : standardCameras)
            names.emplace_back(camera.name);
        throw data::notFound(withNameHint(UserMsg("There is no camera '%1'.").arg(name), name, names));
    }
    return found->quaternion;
}

} // namespace yol
