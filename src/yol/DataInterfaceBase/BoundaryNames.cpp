#include "yol/DataInterfaceBase/BoundaryNames.h"

#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

namespace trovdi {

static bool hasAny(const std::string& boundary, std::initializer_list<const char*> words) {
    const std::string name = yol::StringUtilities::toLowerCase(boundary);
    return std::ranges::any_of(words, [&](const char* word) { return name.find(word) != std::string::npos; });
}

bool namesNoWall(const std::string& boundary) {
    return namesSymmetry(boundary) || hasAny(boundary, {"period", "cyclic", "interface", "interior", "monitor"});
}

bool namesSymmetry(const std::string& boundary) {
    return hasAny(boundary, {"symm"});
}

bool namesOpening(const std::string& boundary) {
    std::string word; // "in" is also a part of "engine"
    for (const char letter : yol::StringUtilities::toLowerCase(boundary) + ' ')
        if (letter >= 'a' && letter <= 'z')
            word += letter;
        else if (const std::string whole = std::exchange(word, {}); whole == "in" || whole == "out")
            return true;
    return hasAny(boundary, {"inlet", "inflow", "intake", "outlet", "outflow", "exhaust", "opening", "farfield",
                             "far field", "far_field", "freestream"});
}

} // namespace trovdi
