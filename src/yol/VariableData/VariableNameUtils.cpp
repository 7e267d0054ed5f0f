/*
 * Recognizes coordinates and vector components of a turbomachine by name and chooses what to tell
 * the user when one is missing. isCoordinate compares whole names and isComponent only endings;
 * the messages and the actions both rest on these two. Two helpers join parts of names and find a
 * phase's volume fraction.
 */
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
// The space in front belongs to the ending: a component needs the name of its vector before it, so
// "Axial" alone is none.
constexpr std::string_view turboComponents[] = {" Axial",          " Radial",     " Circumferential", " Meridional",
                                                " Blade To Blade", " Flow Angle", " Spanwise",        " Streamwise"};

bool isCoordinate(std::string_view name) {
    return std::ranges::find(turboNames, name) != std::end(turboNames);
}

// Places too, but not of a turbomachine, so messages and actions about turbo variables leave them
// out.
constexpr std::string_view otherPlaces[] = {
    "X", "Y", "Z", "BA Streamwise Location", "Linear BA Streamwise Location", "TurbulentDistance"};

bool isComponent(std::string_view name) {
    return std::ranges::any_of(turboComponents, [&](std::string_view component) { return name.ends_with(component); });
}

} // namespace

void VariableNameUtils::addSuffix(std::string& name, const std::string& part, const std::string& separator) {
    if (!name.empty() && !part.empty())
        name += separator;
    name += part;
}

bool VariableNameUtils::isPlace(const std::string& name) {
    return isCoordinate(name) || std::ranges::find(otherPlaces, name) != std::end(otherPlaces);
}

std::string VariableNameUtils::findVolumeFraction(const std::string& phase,
                                                  const std::function<bool(const std::string& name)>& exists) {
    // The order of the list decides when several exist. The name returned at the end may not
    // exist, so callers that need the variable must check.
    for (const char* name : volumeFractions)
        if (exists(phase + "." + name))
            return phase + "." + name;
    return phase + "." + volumeFractions[0];
}

std::string VariableNameUtils::getActionsFor(const std::string& name) {
    // Matched as endings, to cover both whole coordinates and components. "Velocity Axial" gives
    // "'> turbo setup_cyl', '> turbo more_vars'", while "Span" gives "'> turbo init'".
    constexpr std::string_view ofAxis[] = {"Radius",           "Theta",           "Axial Distance", "Axial Direction",
                                           "Radial Direction", "Theta Direction", " Axial",         " Radial",
                                           " Circumferential", " Meridional"};
    if (!isCoordinate(name) && !isComponent(name))
        return "";
    const bool needsAxis = std::ranges::any_of(ofAxis, [&](std::string_view ending) { return name.ends_with(ending); });
    const std::string first = needsAxis ? "'> turbo setup_cyl'" : "'> turbo init'";
    return isComponent(name) ? first + ", '> turbo more_vars'" : first;
}

UserMsg VariableNameUtils::describeMissing(const std::string& name, const UserMsg& otherwise,
                                           const std::vector<std::string>& known) {
    // "Span" among the known variables is taken as the sign that turbo mode is initialized. If
    // there are components as well, a missing one is just an unknown name and gets `otherwise`.
    const bool isTurbo = std::ranges::find(known, "Span") != known.end();
    if (!isCoordinate(name) && (!isComponent(name) || (isTurbo && std::ranges::any_of(known, isComponent))))
        return otherwise;
    // With the default empty list, a component ends here and a coordinate gets the message below.
    if (isComponent(name) && std::ranges::none_of(known, isComponent))
        return UserMsg(
                   "Cannot find turbo variable '%1'.\nThe components of velocities are made by '> turbo more_vars', "
                   "or by 'Calculate Velocity Components' in the window.")
            .arg(name);
    return UserMsg("Cannot find turbo variable '%1'.\nTurbo mode may not be initialized properly.").arg(name);
}

} // namespace yol
