/*
 * Turns arbitrary names into ones that the command language takes, and back. By default unsuitable
 * characters are blanked, which can't be undone; with GTM_ENCODE_NAMES they are escaped byte by
 * byte, and the decoder relies on the same UTF-8 check as the encoder to know where an escape
 * ends. isKeptByZaq runs both directions and compares. An empty result stands for failure in
 * either direction.
 */
#include "gtm_common/support/ZaqNames.h"

#include "gtm_common/support/Program.h"
#include "yol/Utilities/StringUtilities.h"

#include <bit>
#include <charconv>

namespace gtm {

namespace {

bool isEncoding() {
    return Program::isSet("GTM_ENCODE_NAMES");
}

bool isDigit(char c) {
    return c >= '0' && c <= '9';
}

bool isNameCharacter(char c) {
    return static_cast<unsigned char>(c) >= 128 || isDigit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
           std::string_view(" .[]_{|}").find(c) != std::string_view::npos;
}

// Bytes of the first character of a UTF-8 text; 0 when there is no valid one.
size_t characterLength(std::string_view text) {
    if (text.empty())
        return 0;
    const auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
    if (byte(0) < 128)
        return 1;
    const size_t length = std::countl_one(byte(0));
    // Lead bytes below 0xC2 are continuation bytes or could only start an overlong form of two
    // bytes.
    if (byte(0) < 0xC2 || length > 6 || length > text.size())
        return 0;
    for (size_t i = 1; i < length; ++i)
        if ((byte(i) & 0xC0) != 0x80)
            return 0;
    // For three bytes this refuses 0xE0 followed by less than 0xA0, for four 0xF0 followed by less
    // than 0x90: such values fit into fewer bytes.
    const bool isOverlong = length > 2 && (byte(0) & (0x7F >> length)) == 0 && byte(1) < 0x80 + (0x100 >> length);
    return isOverlong ? 0 : length;
}

std::string toPrintedQuotable(std::string_view text) {
    std::string name;
    while (!text.empty()) {
        const size_t length = characterLength(text);
        if (length == 0)
            return {};
        // The first character is escaped even if it is plain, so "x/y" becomes "%78%2Fy". A
        // character of several bytes gets a single "%" before all its digits.
        if (name.empty() || length > 1 || !isNameCharacter(text[0])) {
            name += '%';
            for (const unsigned char byte : text.substr(0, length))
                name += format("%02X", byte);
        } else {
            name += text[0];
        }
        text.remove_prefix(length);
    }
    return name;
}

// The bytes that pairs of hexadecimal digits at the start of a text stand for, as many as a character may have.
std::string leadingBytes(std::string_view text) {
    std::string bytes;
    for (; text.size() >= 2 && bytes.size() < 6; text.remove_prefix(2)) {
        unsigned char byte = 0;
        if (std::from_chars(text.data(), text.data() + 2, byte, 16).ptr != text.data() + 2)
            break;
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

} // namespace

std::string zaqEncodeName(std::string_view name) {
    if (isEncoding())
        return toPrintedQuotable(yol::StringUtilities::simplifyWhitespace(name));
    std::string plain(name);
    std::ranges::replace_if(plain, std::not_fn(isNameCharacter), ' ');
    plain = yol::StringUtilities::simplifyWhitespace(plain);
    return !plain.empty() && isDigit(plain[0]) ? "n" + plain : plain;
}

std::string zaqUnencodeName(std::string_view name) {
    if (!isEncoding())
        return std::string(name);
    std::string text;
    for (size_t i = 0; i < name.size(); ++i) {
        if (name[i] != '%') {
            text += name[i];
            continue;
        }
        const std::string bytes = leadingBytes(name.substr(i + 1));
        // Plain letters behind an escape may look like digits too, as in "%78ab"; the length of
        // the first character tells how many bytes really belong to it.
        const size_t length = characterLength(bytes);
        if (length == 0)
            return {};
        text.append(bytes, 0, length);
        i += 2 * length;
    }
    return text;
}

bool isKeptByZaq(std::string_view name) {
    const std::string encoded = zaqEncodeName(name);
    return !encoded.empty() && zaqUnencodeName(encoded) == name;
}

Names zaqWrapLines(const Names& lines) {
    constexpr size_t width = 79;
    Names wrapped;
    for (std::string_view rest : lines) {
        while (rest.size() > width) {
            // The cut falls before the last character that isn't blank, so the next line doesn't
            // start with a blank. At most 78 characters and the backslash make 79.
            size_t cut = rest.find_last_not_of(" \t", width - 1);
            // A cut at 0 would take nothing off `rest`, and the loop would never end.
            if (cut == 0 || cut == std::string_view::npos)
                cut = width - 1;
            wrapped.emplace_back(rest.substr(0, cut)) += '\\';
            rest.remove_prefix(cut);
        }
        wrapped.emplace_back(rest);
    }
    return wrapped;
}

} // namespace gtm
