/*
 * Recognises the encoding of a text and turns it into UTF-8. toUtf8 takes texts of single bytes:
 * it tests for ASCII and valid UTF-8 first and converts byte by byte only what is neither. UTF-16
 * has its own way, where isUtf16 should be asked before utf16ToUtf8. Both converters build their
 * result with append.
 */
#include "yol/Utilities/Utf8.h"

#include <algorithm>
#include <bit>

namespace yol {

namespace {

constexpr std::string_view mark = "\xef\xbb\xbf";

// What the bytes from 0x80 to 0x9f mean on Windows; 0 for none. The others are the letters of their own number.
constexpr char16_t windowsLetters[32] = {0x20ac, 0,      0x201a, 0x0192, 0x201e, 0x2026, 0x2020, 0x2021,
                                         0x02c6, 0x2030, 0x0160, 0x2039, 0x0152, 0,      0x017d, 0,
                                         0,      0x2018, 0x2019, 0x201c, 0x201d, 0x2022, 0x2013, 0x2014,
                                         0x02dc, 0x2122, 0x0161, 0x203a, 0x0153, 0,      0x017e, 0x0178};

bool isAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

void append(std::string& text, unsigned code) {
    if (code < 0x80) {
        text += static_cast<char>(code);
    } else if (code < 0x800) {
        text += static_cast<char>(0xc0 | code >> 6);
        text += static_cast<char>(0x80 | (code & 0x3f));
    } else {
        // Four-byte codes get their first byte here, and the next line then writes a following
        // byte instead of a first one. 0x20ac takes three: e2 82 ac.
        if (code >= 0x10000)
            text += static_cast<char>(0xf0 | code >> 18);
        text += static_cast<char>(code < 0x10000 ? 0xe0 | code >> 12 : 0x80 | (code >> 12 & 0x3f));
        text += static_cast<char>(0x80 | (code >> 6 & 0x3f));
        text += static_cast<char>(0x80 | (code & 0x3f));
    }
}

} // namespace

bool isUtf8(std::string_view text) {
    constexpr unsigned lowest[] = {0, 0, 0x80, 0x800, 0x10000}; // that needs so many bytes
    while (!text.empty()) {
        const auto first = static_cast<unsigned char>(text[0]);
        // The leading one bits give the length: 0xe2 has three, and the mask 0x0f leaves 2 as its
        // share of the code. A single one bit marks a following byte, which cannot come first.
        const int marks = std::countl_one(first);
        const size_t length = marks == 0 ? 1 : static_cast<size_t>(marks);
        if (marks == 1 || marks > 4 || text.size() < length)
            return false;
        unsigned code = first & (0xffu >> (marks + 1));
        for (size_t i = 1; i < length; ++i) {
            const auto next = static_cast<unsigned char>(text[i]);
            if ((next & 0xc0) != 0x80)
                return false;
            code = code << 6 | (next & 0x3f);
        }
        // Refuses codes written longer than needed, such as c0 80 for 0, those above the Unicode
        // range and the halves reserved for UTF-16.
        if (length > 1 && (code < lowest[length] || code > 0x10ffff || (code >= 0xd800 && code < 0xe000)))
            return false;
        text.remove_prefix(length);
    }
    return true;
}

std::string_view withoutMark(std::string_view text) {
    return text.starts_with(mark) ? text.substr(mark.size()) : text;
}

std::string toUtf8(std::string text) {
    if (isAscii(text))
        return text;
    if (isUtf8(text))
        return std::string(withoutMark(text));
    std::string converted;
    for (const char c : text) {
        const auto code = static_cast<unsigned char>(c);
        const char16_t letter = code >= 0x80 && code < 0xa0 ? windowsLetters[code - 0x80] : code;
        // Bytes without a letter become a blank, but a real zero byte is kept.
        append(converted, letter == 0 && code != 0 ? ' ' : letter);
    }
    return converted;
}

bool isUtf16(std::string_view contents) {
    return contents.starts_with("\xff\xfe") || contents.starts_with("\xfe\xff");
}

std::string utf16ToUtf8(std::string_view contents) {
    const size_t low = contents.starts_with("\xff\xfe") ? 0 : 1; // where the lower byte of each pair stands
    const auto isHalf = [](unsigned unit, unsigned first) { return unit >= first && unit < first + 0x400; };
    std::string text;
    unsigned upper = 0; // half of a letter that takes two pairs
    // Starts behind the two-byte mark; an odd byte at the end is ignored.
    for (size_t i = 2; i + 1 < contents.size(); i += 2) {
        const unsigned unit = static_cast<unsigned char>(contents[i + low]) |
                              static_cast<unsigned>(static_cast<unsigned char>(contents[i + 1 - low])) << 8;
        if (isHalf(unit, 0xd800)) {
            upper = unit;
            continue;
        }
        const bool isSecond = isHalf(unit, 0xdc00);
        // d83d and de00 together give 0x10000 + 0xf400 + 0x200 = 0x1f600. A half without its
        // partner is dropped.
        if (!isSecond || upper != 0)
            append(text, isSecond ? 0x10000 + ((upper - 0xd800) << 10) + (unit - 0xdc00) : unit);
        upper = 0;
    }
    return text;
}

} // namespace yol
