#include "yol/VariableData/VariableNameUtils.h"

#include <algorithm>
#include <string_view>

namespace yol {

namespace {

// Coordinates, directions and vector components in the system of a turbomachine.
constexpr std::string_view turboNames[] = {
    "r",
    "theta",
    "Axial Distance",
    "Radius",
    "Theta",
    "M Prime",
    "M Prime Local",
    "M Prime Normalized",
    "M Length",
    "M Length Local",
    "M Length Normalized",
    "Streamwise Location",
    "Span",
    "Span Normalized",
    "Axial Direction",
    "Radial Direction",
    "Theta Direction",
    "Streamwise Direction",
    "Span Direction",
};
constexpr std::string_view turboComponents[] = {" Axial",          " Radial",     " Circumferential", " Meridional",
                                                " Blade To Blade", " Flow Angle", " Spanwise",        " Streamwise"};

bool isTurboName(std::string_view name) {
    return std::ranges::find(turboNames, name) != std::end(turboNames) ||
           std::ranges::any_of(turboComponents, [&](std::string_view component) { return name.ends_with(component); });
}

} // namespace

void VariableNameUtils::addSuffix(std::string& name, const std::string& part, const std::string& separator) {
    if (!name.empty() && !part.empty())
        name += separator;
    name += part;
}

UserMsg VariableNameUtils::describeMissing(const std::string& name, const UserMsg& otherwise) {
    if (!isTurboName(name))
        return otherwise;
    return UserMsg("Cannot find turbo variable '%1'.\nTurbo mode may not be initialized properly.").arg(name);
}

} // namespace yol
