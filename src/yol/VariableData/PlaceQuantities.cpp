/*
 * Tells by its name whether a variable belongs to faces, is a share of the elements around a
 * vertex, or holds for a whole cell or only for surfaces. One table of names with two flags
 * answers the first two questions. The third takes both answers and adds a search for words about
 * walls, while the last has its own short list and looks at the whole name.
 */
#include "yol/VariableData/PlaceQuantities.h"

#include "yol/Utilities/NameParseUtilities.h"

#include <algorithm>
#include <set>
#include <string_view>

namespace yol {

namespace {

struct Quantity {
    std::string_view name;
    bool isForFaces, isShare;
};

// The flags are independent. A flux or a stress is written for faces but is no share, as it is
// counted per area, while "Volume" is a share but not written for faces.
constexpr Quantity quantities[] = {{"Length", false, true},
                                   {"Area", true, true},
                                   {"Area Vector", false, true},
                                   {"Volume", false, true},
                                   {"Mass Flow", true, true},
                                   {"Interpolated Mass Flow", true, true},
                                   {"Approximated Mass Flow", true, true},
                                   {"Force", true, true},
                                   {"Mass Flux", true, false},
                                   {"Heat Flux", true, false},
                                   {"Wall Heat Flux", true, false},
                                   {"Radiation Heat Flux", true, false},
                                   {"Shear", true, false},
                                   {"Stress", true, false},
                                   {"Normal", true, false}};

bool isAny(std::string_view name, bool Quantity::*kind) {
    return std::ranges::any_of(quantities, [&](const Quantity& known) { return known.*kind && known.name == name; });
}

// Only the last dot cuts, and either side may match whole: "Water.Mass Flow" is known by what
// stands behind the dot, "Area.Difference" by what stands before it.
template <class F>
bool isAnyPart(std::string_view variable, F isKnown) {
    const size_t point = variable.rfind('.');
    return point == std::string_view::npos ? isKnown(variable)
                                           : isKnown(variable.substr(0, point)) || isKnown(variable.substr(point + 1));
}

} // namespace

bool isWrittenForFaces(const std::string& variable) {
    return isAnyPart(variable, [](std::string_view name) { return isAny(name, &Quantity::isForFaces); });
}

bool isShareOfPlace(const std::string& variable) {
    return isAnyPart(variable, [](std::string_view name) {
        // "Force X" is looked up as "Force". At least one character must stand before the space.
        const bool isComponent = name.size() > 2 && name[name.size() - 2] == ' ';
        return isAny(isComponent ? name.substr(0, name.size() - 2) : name, &Quantity::isShare);
    });
}

bool isOfWholeCell(const std::string& variable) {
    constexpr std::string_view ofWalls[] = {"wall", "skinfriction", "heatflux", "heattransfercoef", "yplus"};
    // The words above are searched anywhere in this form of the name, so they must be spelled as
    // toPlainLetters writes names.
    const std::string plain = NameParseUtilities::toPlainLetters(variable);
    return isShareOfPlace(variable) || isWrittenForFaces(variable) ||
           std::ranges::any_of(ofWalls, [&](std::string_view word) { return plain.find(word) != std::string::npos; });
}

bool isOfSurfaces(const std::string& variable) {
    static const std::set<std::string> ofShape = {"Area", "Length", "Normal", "Normal X", "Normal Y", "Normal Z"};
    return ofShape.contains(variable);
}

} // namespace yol
