#include "yol/DataInterfaceBase/BoundaryNames.h"

#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

namespace trovdi {

using Words = std::initializer_list<const char*>;

// Where the last of them begins, from 1; 0 for none.
static size_t findLast(const std::string& boundary, Words words) {
    const std::string name = yol::StringUtilities::toLowerCase(boundary);
    size_t last = 0;
    for (const char* word : words)
        if (const size_t place = name.rfind(word); place != std::string::npos)
            last = std::max(last, place + 1);
    return last;
}

// "in" is also a part of "engine", and "per" of "upper": these stand alone, or before a number.
static bool hasWhole(const std::string& boundary, Words words) {
    std::string word;
    for (const char letter : yol::StringUtilities::toLowerCase(boundary) + ' ')
        if (letter >= 'a' && letter <= 'z')
            word += letter;
        else if (const std::string whole = std::exchange(word, {}); std::ranges::find(words, whole) != words.end())
            return true;
    return false;
}

bool namesNoWall(const std::string& boundary) {
    return namesSymmetry(boundary) || hasWhole(boundary, {"per"}) ||
           findLast(boundary, {"period", "cyclic", "interface", "interior", "monitor"}) > 0;
}

bool namesSymmetry(const std::string& boundary) {
    return findLast(boundary, {"symm"}) > 0;
}

static size_t findOpening(const std::string& boundary) {
    return findLast(boundary, {"inlet", "inflow", "intake", "outlet", "outflow", "exhaust", "opening", "farfield",
                               "far field", "far_field", "freestream"});
}

bool namesWall(const std::string& boundary) {
    const size_t opening = findOpening(boundary);
    // A piston pushes the flow as an inlet does.
    const bool isPushed =
        findLast(boundary, {"piston", "plunger", "paddle"}) > std::max(opening, findLast(boundary, {"port"}));
    return (findLast(boundary, {"wall"}) > opening || isPushed) && !namesNoWall(boundary);
}

bool namesOpening(const std::string& boundary) {
    const size_t part = findLast(boundary, {"wall", "pipe", "duct", "tube", "valve", "manifold", "casing", "housing",
                                            "blade", "vane", "hub", "shroud"});
    // The outer one of two is a "Wall out".
    return findOpening(boundary) > part || (part == 0 && hasWhole(boundary, {"in", "out"}));
}

} // namespace trovdi
