/*
 * Recognises a picture by its first bytes and, for some formats, looks for an end mark or compares
 * the stated size.
 */
#include "yol/Utilities/PictureFormats.h"

#include <algorithm>

namespace yol {

static size_t readLittleEndian(std::string_view bytes) {
    size_t number = 0;
    // Starts at the last byte, the highest: 36 01 00 00 in hexadecimal gives 310.
    for (size_t i = bytes.size(); i-- > 0;)
        number = number << 8 | static_cast<unsigned char>(bytes[i]);
    return number;
}

bool isWholePicture(std::string_view contents) {
    using namespace std::string_view_literals;
    if (contents.starts_with("\x89PNG"))
        return contents.rfind("IEND") != contents.npos;
    if (contents.starts_with("\xff\xd8\xff"))
        return contents.rfind("\xff\xd9") != contents.npos;
    if (contents.starts_with("BM"))
        return readLittleEndian(contents.substr(2, 4)) <= contents.size();
    if (contents.starts_with("RIFF"))
        return contents.substr(std::min<size_t>(8, contents.size())).starts_with("WEBP");
    // The suffix sv keeps zero bytes, at which a plain literal would end.
    static constexpr std::string_view others[] = {"P1",   "P2",      "P3",      "P4",     "P5",        "P6",
                                                  "GIF8", "II*\0"sv, "MM\0*"sv, "/* XPM", "\0\0\1\0"sv};
    return std::ranges::any_of(others, [&](std::string_view start) { return contents.starts_with(start); });
}

} // namespace yol
