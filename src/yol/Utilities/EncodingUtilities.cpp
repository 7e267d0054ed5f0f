/*
 * Converts lists of numbers to Base64 text and back by way of their bytes in memory. Decoding
 * first turns the text into bytes through a lookup table, then copies these into numbers if they
 * fill whole ones. Encoding reads the bytes of the floats directly.
 */
#include "yol/Utilities/EncodingUtilities.h"

#include <bit>
#include <cstdint>

namespace yol {

namespace {

static_assert(std::endian::native == std::endian::little, "the values are used as they are stored");

// Both marks lie above 63, so they can't be mistaken for a six-bit value.
constexpr std::uint8_t invalid = 255;
constexpr std::uint8_t blank = 254;

constexpr std::string_view digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr std::array<std::uint8_t, 256> makeSixBitValues() {
    std::array<std::uint8_t, 256> values{};
    values.fill(invalid);
    for (size_t i = 0; i < digits.size(); ++i)
        values[static_cast<std::uint8_t>(digits[i])] = std::uint8_t(i);
    for (const char c : {' ', '\t', '\n', '\v', '\f', '\r'})
        values[static_cast<std::uint8_t>(c)] = blank;
    return values;
}

constexpr auto sixBitValues = makeSixBitValues();

bool decodeBytes(const std::string& text, std::vector<std::uint8_t>& bytes) {
    bytes.reserve(text.size() / 4 * 3 + 3);
    std::uint32_t bits = 0;
    int count = 0;
    int padding = 0;
    for (const char c : text) {
        const std::uint8_t value = sixBitValues[static_cast<std::uint8_t>(c)];
        if (value == blank)
            continue;
        // '=' is no digit in the table, so it has to be tested before the check for invalid
        // characters. After the first '=' only more of them or white space may follow.
        if (c == '=')
            ++padding;
        else if (value == invalid || padding > 0)
            return false;
        // Padding adds zero bits to keep groups of four complete. Bits of earlier groups needn't
        // be cleared, since the casts below keep only the lowest 24. "AACAPw==" gives six bytes,
        // of which the two for the padding are dropped at the end; 00 00 80 3F remain, the float
        // 1.
        bits = bits << 6 | (c == '=' ? 0 : value);
        if (++count % 4 != 0)
            continue;
        for (const int shift : {16, 8, 0})
            bytes.push_back(std::uint8_t(bits >> shift));
    }
    if (count % 4 != 0 || padding > 2)
        return false;
    bytes.resize(bytes.size() - size_t(padding));
    return true;
}

template <class T>
bool decode(const std::string& text, std::vector<T>& values) {
    // Cleared first, so that a failure leaves the list empty.
    values.clear();
    std::vector<std::uint8_t> bytes;
    if (!decodeBytes(text, bytes) || bytes.size() % sizeof(T) != 0)
        return false;
    values.resize(bytes.size() / sizeof(T));
    // An empty vector may have a null data pointer, which memcpy must not be given.
    if (!bytes.empty())
        std::memcpy(values.data(), bytes.data(), bytes.size());
    return true;
}

} // namespace

bool EncodingUtilities::DecodeBase64ToFloatVector(const std::string& text, std::vector<float>& values) {
    return decode(text, values);
}
bool EncodingUtilities::DecodeBase64ToIntVector(const std::string& text, std::vector<int>& values) {
    return decode(text, values);
}
bool EncodingUtilities::DecodeBase64ToSizeTVector(const std::string& text, std::vector<std::size_t>& values) {
    return decode(text, values);
}

std::string EncodingUtilities::EncodeBase64(std::span<const float> values) {
    constexpr size_t lineLength = 72;
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(values.data());
    const size_t size = values.size_bytes();
    std::string text;
    text.reserve(size / 3 * 4 + size / 3 * 4 / lineLength + 8);
    for (size_t i = 0; i < size; i += 3) {
        // 54 bytes make 72 digits. As 54 is a multiple of 3, the blank falls between groups of
        // four.
        if (i > 0 && i % (lineLength / 4 * 3) == 0)
            text += ' ';
        const size_t count = std::min<size_t>(3, size - i);
        std::uint32_t bits = 0;
        for (size_t byte = 0; byte < 3; ++byte)
            bits = bits << 8 | (byte < count ? bytes[i + byte] : 0u);
        for (size_t digit = 0; digit < 4; ++digit)
            text += digit <= count ? digits[bits >> (18 - 6 * digit) & 63] : '=';
    }
    return text;
}

} // namespace yol
