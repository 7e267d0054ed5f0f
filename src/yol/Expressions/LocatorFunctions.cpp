/*
 * Describes the functions that draw one number from a location and takes apart the names under
 * which they are called. A name consists of an optional fluid, a keyword and an optional axis with
 * its frame; parseLocatorFunction splits off the fluid and leaves the rest to parseWithoutFluid.
 * Only the form of the name is judged here: whether a required axis is missing or a fluid is out
 * of place is checked by the expression parser.
 */
#include "yol/Expressions/LocatorFunctions.h"

#include <algorithm>

namespace yol {

namespace {

using Argument = LocatorFunction::Argument;
using Axis = LocatorFunction::Axis;
using Location = LocatorFunction::Location;

// A keyword must not contain an underscore, since reading stops at the first one to look for the
// axis.
constexpr LocatorFunction table[] = {
    {"area", "Area", Argument::none, Axis::optional, false, Location::surface},
    {"areaAve", "Average over the area", Argument::value, Axis::optional, false, Location::surface},
    {"areaInt", "Integral over the area", Argument::value, Axis::optional, false, Location::surface},
    {"ave", "Average of the values at the points", Argument::value, Axis::none, false, Location::any},
    {"count", "Number of points", Argument::none, Axis::none, false, Location::any},
    {"countTrue", "Number of points where a condition holds", Argument::condition, Axis::none, false, Location::any},
    {"force", "Force on the surface", Argument::none, Axis::required, true, Location::surface},
    {"forceNorm", "Force per width on the line", Argument::none, Axis::required, true, Location::line},
    {"length", "Length", Argument::none, Axis::none, false, Location::line},
    {"lengthAve", "Average over the length", Argument::value, Axis::none, false, Location::line},
    {"lengthInt", "Integral over the length", Argument::value, Axis::none, false, Location::line},
    {"massFlow", "Mass flow through the surface", Argument::none, Axis::none, true, Location::surface},
    {"massFlowAve", "Average weighted with the mass flow", Argument::value, Axis::none, true, Location::surface},
    {"massFlowAveAbs", "Average weighted with the mass flow in either direction", Argument::value, Axis::none, true,
     Location::surface},
    {"massFlowInt", "Sum weighted with the mass flow", Argument::value, Axis::none, true, Location::surface},
    {"maxVal", "Largest value", Argument::value, Axis::none, false, Location::any},
    {"minVal", "Smallest value", Argument::value, Axis::none, false, Location::any},
    {"probe", "Value at a point", Argument::value, Axis::none, false, Location::point},
    {"sum", "Sum of the values at the points", Argument::value, Axis::none, false, Location::any},
    {"torque", "Torque on the surface about an axis", Argument::none, Axis::required, true, Location::surface},
    {"volume", "Volume", Argument::none, Axis::none, false, Location::volume},
    {"volumeAve", "Average over the volume", Argument::value, Axis::none, false, Location::volume},
    {"volumeInt", "Integral over the volume", Argument::value, Axis::none, false, Location::volume},
};

// "force_x_Coord 1": keyword, letter of the axis, coordinate frame. Without a frame it is the global one.
const LocatorFunction* parseWithoutFluid(std::string_view text, LocatorCall& call) {
    // Without an underscore the whole text is the keyword.
    const size_t keywordEnd = std::min(text.find('_'), text.size());
    const LocatorFunction* function = findLocatorFunction(text.substr(0, keywordEnd));
    if (!function)
        return nullptr;
    // From here on call is changed even if the axis then turns out wrong, so its contents count
    // only when the result is not null.
    call.function = function->name;
    call.axis.clear();
    if (keywordEnd == text.size())
        return function;
    const std::string_view axis = text.substr(keywordEnd + 1);
    // An underscore must be followed by x, y or z in lower case, and only for functions that know
    // an axis: "length_x" is refused.
    if (function->axis == Axis::none || axis.empty() || std::string_view("xyz").find(axis[0]) == std::string_view::npos)
        return nullptr;
    // "x_Coord 1" becomes "Coord 1_X", the frame before the letter, and a plain "x" becomes "X".
    // "xy" and "x_" are refused.
    if (axis.size() > 2 && axis[1] == '_')
        call.axis = std::string(axis.substr(2)) + "_";
    else if (axis.size() > 1)
        return nullptr;
    call.axis += static_cast<char>(axis[0] - 'x' + 'X');
    return function;
}

} // namespace

// A function for any place gives the same text as null does.
const char* getKindOfPlace(const LocatorFunction* function) {
    switch (function ? function->location : Location::any) {
    case Location::point:
        return "point-only, geometry";
    case Location::line:
        return "line, geometry";
    case Location::surface:
        return "surface, geometry";
    case Location::volume:
        return "volume, geometry";
    default:
        return "geometry";
    }
}

std::span<const LocatorFunction> locatorFunctions() {
    return table;
}

// Compares whole names with their case, so "ave" doesn't match "areaAve".
const LocatorFunction* findLocatorFunction(std::string_view name) {
    const auto found = std::find_if(std::begin(table), std::end(table), [&](const auto& f) { return name == f.name; });
    return found == std::end(table) ? nullptr : found;
}

// The text is tried without a fluid first, so that a dot in the name of a frame, as in
// "force_x_Frame.1", isn't taken for the end of a fluid.
const LocatorFunction* parseLocatorFunction(std::string_view text, LocatorCall& call) {
    call.fluid.clear();
    if (const LocatorFunction* function = parseWithoutFluid(text, call))
        return function;
    // Names of fluids may contain dots themselves. In "Air.v2.massFlow" the rest after the first
    // dot, "v2.massFlow", is no function, so the next dot is tried and the fluid is "Air.v2".
    for (size_t dot = text.find('.'); dot != std::string_view::npos; dot = text.find('.', dot + 1)) {
        if (const LocatorFunction* function = parseWithoutFluid(text.substr(dot + 1), call)) {
            call.fluid = text.substr(0, dot);
            return function;
        }
    }
    return nullptr;
}

} // namespace yol
