/*
 * Converts lines of another release to the current language. The release is read or inferred from
 * the lines, which then become a tree of statements. The converters of later releases change that
 * tree one after the other, variable names follow, and the tree is written back together with the
 * source line of each result line.
 */
#include "Corvane/src/session/PostBackCompatibilityFunctor.h"

#include "Corvane/src/session/Converters.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

using Release = std::pair<int, int>; // major, minor

constexpr Release currentRelease{18, 2};

// Each runs for the texts from before its release.
constexpr std::pair<Release, void (*)(OldText&)> converters[] = {
    {{11, 0}, convertPre11To11}, {{12, 0}, convert11To12},  {{13, 0}, convert12To13},   {{14, 0}, convert13To14},
    {{14, 5}, convert14To145},   {{15, 0}, convert145To15}, {{17, 0}, convert160To170}, {{17, 1}, convert170To171},
    {{18, 0}, convert172To180},  {{18, 1}, convert180To181}};

// Parameters that only texts of that release or later contain.
const std::map<std::string, Release> markerParameters = {{"Default Chart X Variable", {12, 0}},
                                                         {"Default Time Chart Variable", {12, 0}},
                                                         {"Default Time Chart X Expression", {12, 0}},
                                                         {"Generate 3D Viewer Files", {18, 1}}};

// "17.1" gives {17, 1} and "17" gives {17, 0}; parts that are no numbers count as 0.
Release readRelease(const std::string& text) {
    const Names parts = StringUtilities::stringToVector(text, '.');
    const auto part = [&](size_t index) { return parts.size() > index ? std::atoi(parts[index].c_str()) : 0; };
    return {part(0), part(1)};
}

Release findRelease(const Names& lines) {
    Release inferred{0, 0};
    std::string name, value;
    for (const std::string& line : lines) {
        if (MiniZAQParser::determineLineType(line, name, value) != MiniZAQParser::PARAMETER)
            continue;
        // Ends the search. Markers above it can only raise the release: "11.0" after a marker of
        // 12.0 gives 12.0.
        if (name == "TROV Post Version")
            return std::max(readRelease(value), inferred);
        if (const auto marker = markerParameters.find(name); marker != markerParameters.end())
            inferred = std::max(inferred, marker->second);
    }
    return inferred;
}

} // namespace

void PostBackCompatibilityFunctor::componentBackCompatibilityChanges(Names& lines, bool flag) {
    // Before the early return, so that a current text leaves no line numbers of the last one.
    sourceLines_.clear();
    const Release release = findRelease(lines);
    if (release == currentRelease)
        return;
    OldText text{EditableText::read(lines), flag, {}};
    // The table must stay in ascending order, as each step builds on the one before. A text of
    // 17.0 starts with convert170To171.
    for (const auto& [since, convert] : converters)
        if (release < since)
            convert(text);
    convertVariableNames(text);
    lines = EditableText::write(text.statements, &sourceLines_);
    if (notes_ == Notes::reported)
        for (const ErrorMsg& note : text.notes)
            ErrorReporter::instance().reportError(note);
}

} // namespace yol
