/*
 * Chooses a format from the environment, converts letters to the native byte order, and packs a
 * format into the two bytes of a deletion marker and back, so that a deleted data set's length
 * fields stay readable.
 */
#include "io/Format.h"

#include <cstdlib>

namespace solverfile {

std::optional<Format> Format::fromEnvironment() {
    const char* const variable = std::getenv("TROV_FORMAT");
    if (!variable)
        return {};
    const Format chosen{std::string_view(variable)};
    return chosen.isWritable() ? chosen : Format('F');
}

int iofmt_make_native(const ErrorCallback& callback, Format& format) {
    switch (format.letter) {
    case 'U':
        format.letter = 'u';
        break;
    case 'L':
        format.letter = 'l';
        break;
    case 'X':
        format.letter = 'x';
        break;
    case 'd':
        format.letter = 'D';
        break;
    case 'D':
    case 'F':
    case 'u':
    case 'l':
    case 'x':
        break;
    default:
        return report(callback, IO_FORMAT_ERR, "iofmt_make_native: unrecognised format %c%c", format.letter,
                      format.level);
    }
    return IO_OK;
}

// The second byte keeps the digit or, without one, the old letter. So "l5" becomes 'x' and 0xB5,
// which is '5' (0x35) with the top bit set.
Format deletedMarker(Format format) {
    constexpr char littleEndian = static_cast<char>(0x80); // set in the digit of little-endian data sets
    switch (format.letter) {
    case 'U':
        return {'D', format.level ? format.level : 'U'};
    case 'u':
        return {'D', format.level ? static_cast<char>(format.level | littleEndian) : 'u'};
    case 'L':
        return {'X', format.level ? format.level : 'L'};
    case 'l':
        return {'x', format.level ? static_cast<char>(format.level | littleEndian) : 'l'};
    default:
        return {'D', 'F'};
    }
}

// A valid letter in the second byte is the whole former format. For 'x' and 0xB5 the top bit means
// little-endian and the rest is '5', which gives "l5" again.
std::optional<Format> formatBeforeDeletion(Format marker) {
    if (marker.level == 0)
        return std::nullopt;
    if (Format(marker.level).isValid())
        return Format(marker.level);
    const bool littleEndian = marker.level & 0x80;
    const char digit = static_cast<char>(marker.level & 0x7f);
    if (marker.letter == 'D' || marker.letter == 'd')
        return Format(littleEndian ? 'u' : 'U', digit);
    return Format(littleEndian ? 'l' : 'L', digit);
}

} // namespace solverfile
