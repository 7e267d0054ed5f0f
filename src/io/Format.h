#pragma once

#include "io/ErrorReporting.h"

#include <optional>

namespace solverfile {

// How one data set is encoded: a letter (F text; U, L big-endian; u, l little-endian; L, l with 64-bit lengths) and
// perhaps a digit, the zlib level of its arrays (0 leaves arrays as they are). "l5" suits large arrays, "l" those that
// are mapped or read in part. A deleted data set carries a marker letter (D, d, X, x) in place of its own.
struct Format {
    char letter = 'u';
    char level = 0;

    constexpr Format() = default;
    constexpr Format(char letter, char level = 0) : letter(letter), level(level) {}
    explicit Format(std::string_view text)
        : letter(text.empty() ? '\0' : text[0]), level(text.size() > 1 ? text[1] : '\0') {}

    // What the user wants all data sets to be, with TROV_FORMAT. A text that is no format asks for text.
    static std::optional<Format> fromEnvironment();

    bool isValid() const { return letter != 0 && std::string_view("FDdUuLlXx").find(letter) != std::string_view::npos; }
    bool isMarker() const { return letter == 'D' || letter == 'd' || letter == 'X' || letter == 'x'; }
    bool isText() const { return letter == 'F'; }
    bool isWritable() const { return isValid() && !isMarker(); }
    bool isBinary() const { return isValid() && !isText(); }
    bool isNative() const { return letter == 'F' || letter == 'l' || letter == 'u'; }
    bool hasWideLengths() const { return letter == 'L' || letter == 'l'; }
    bool hasNarrowLengths() const { return letter == 'U' || letter == 'u'; }
    bool isCompressible() const { return (hasWideLengths() || hasNarrowLengths()) && level >= '0' && level <= '9'; }
    int compressionLevel() const { return level - '0'; }
    bool operator==(const Format&) const = default;
};

// Replaces the letter by that of this machine's byte order.
int iofmt_make_native(const ErrorCallback& callback, Format& format);

// The two bytes that mark a data set of this format as deleted, and the way back.
Format deletedMarker(Format format);
// None for the markers of an old writer, which didn't keep the format.
std::optional<Format> formatBeforeDeletion(Format marker);

} // namespace solverfile
