#include "yol/Utilities/EncodingUtilities.h"

#include <bit>
#include <cstdint>

namespace yol {

namespace {

static_assert(std::endian::native == std::endian::little, "the values are used as they are stored");

constexpr std::uint8_t invalid = 255;
constexpr std::uint8_t blank = 254;

constexpr std::array<std::uint8_t, 256> makeSixBitValues() {
    std::array<std::uint8_t, 256> values{};
    values.fill(invalid);
    constexpr std::string_view digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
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
    int digits = 0;
    int padding = 0;
    for (const char c : text) {
        const std::uint8_t value = sixBitValues[static_cast<std::uint8_t>(c)];
        if (value == blank)
            continue;
        if (c == '=')
            ++padding;
        else if (value == invalid || padding > 0)
            return false;
        bits = bits << 6 | (c == '=' ? 0 : value);
        if (++digits % 4 != 0)
            continue;
        for (const int shift : {16, 8, 0})
            bytes.push_back(std::uint8_t(bits >> shift));
    }
    if (digits % 4 != 0 || padding > 2)
        return false;
    bytes.resize(bytes.size() - size_t(padding));
    return true;
}

template <class T>
bool decode(const std::string& text, std::vector<T>& values) {
    values.clear();
    std::vector<std::uint8_t> bytes;
    if (!decodeBytes(text, bytes) || bytes.size() % sizeof(T) != 0)
        return false;
    values.resize(bytes.size() / sizeof(T));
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

} // namespace yol
