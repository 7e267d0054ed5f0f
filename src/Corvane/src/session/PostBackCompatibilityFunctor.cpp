#include "Corvane/src/session/PostBackCompatibilityFunctor.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/MiniZAQParser.h"

namespace yol {

namespace {

using Release = std::pair<int, int>; // major, minor

constexpr Release currentRelease{18, 2};
constexpr Release unknownRelease{0, 0};

// Parameters that only texts of that release or later contain.
const std::map<std::string, Release> markerParameters = {{"Default Chart X Variable", {12, 0}},
                                                         {"Default Time Chart Variable", {12, 0}},
                                                         {"Default Time Chart X Expression", {12, 0}},
                                                         {"Generate 3D Viewer Files", {18, 1}}};

Release readRelease(const std::string& text) {
    const Names parts = StringUtilities::stringToVector(text, '.');
    const auto part = [&](size_t index) { return parts.size() > index ? std::atoi(parts[index].c_str()) : 0; };
    return {part(0), part(1)};
}

// Texts without a release line are taken as they stand: people write them by hand.
Release findRelease(const Names& lines) {
    Release declared = unknownRelease, inferred = unknownRelease;
    std::string name, value;
    for (const std::string& line : lines) {
        if (MiniZAQParser::determineLineType(line, name, value) != MiniZAQParser::PARAMETER)
            continue;
        if (name == "TROV Post Version") {
            declared = readRelease(value);
            return std::max(declared, inferred);
        }
        if (const auto marker = markerParameters.find(name); marker != markerParameters.end())
            inferred = std::max(inferred, marker->second);
    }
    return unknownRelease;
}

} // namespace

void PostBackCompatibilityFunctor::componentBackCompatibilityChanges(Names& lines, bool) {
    const Release release = findRelease(lines);
    if (release == unknownRelease || release >= currentRelease)
        return;
    throw zaq::invalid("PostBackCompatibilityFunctor", "componentBackCompatibilityChanges",
                       UserMsg("The text was written by release %1.%2. Texts from before release %3.%4 cannot be read.")
                           .arg(release.first)
                           .arg(release.second)
                           .arg(currentRelease.first)
                           .arg(currentRelease.second));
}

} // namespace yol
