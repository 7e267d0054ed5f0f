#include "yol/DataInterfaceBase/BoundaryNames.h"

#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <array>

namespace trovdi {

bool namesNoWall(const std::string& boundary) {
    static constexpr std::array words = {"symm", "period", "cyclic", "interface", "interior", "monitor"};
    const std::string name = yol::StringUtilities::toLowerCase(boundary);
    return std::ranges::any_of(words, [&](const char* word) { return name.find(word) != std::string::npos; });
}

} // namespace trovdi
