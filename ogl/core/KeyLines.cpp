/*
 * Writes and parses settings as lines of text on an open descriptor. Each writer builds its whole
 * line in memory and hands it to writeAll, which throws when the file fails. Reading goes byte by
 * byte, so that the descriptor stands right behind the line for whoever reads next. ParseKeyLine
 * splits a line into kind, key and value, and the parse functions turn such values into numbers.
 */
#include "ogl/core/KeyLines.h"

#include <unistd.h>

#include <cctype>
#include <cerrno>
#include <charconv>
#include <cmath>
#include <system_error>

namespace {

void writeAll(int file, std::string_view text) {
    // write may take only a part of the text, so the rest is sent again until nothing is left; an
    // interrupted call has written nothing and is repeated.
    while (!text.empty()) {
        const ssize_t written = write(file, text.data(), text.size());
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            throw std::system_error(errno, std::generic_category());
        text.remove_prefix(static_cast<size_t>(written));
    }
}

template <class T, class Format>
std::string keyLine(std::string_view key, std::span<const T> values, Format format) {
    std::string line = "\t" + std::string(key) + " =";
    for (const T& value : values)
        line += " " + format(value);
    return line + "\n";
}

constexpr std::string_view blanks = " \t\r\n\v\f";

std::string_view trimmed(std::string_view text, std::string_view alsoAtEnd = {}) {
    const size_t first = text.find_first_not_of(blanks);
    if (first == std::string_view::npos)
        return {};
    const size_t last = text.find_last_not_of(std::string(blanks) + std::string(alsoAtEnd));
    // A text of blanks and `alsoAtEnd` alone, such as ";", has a first character but no last one
    // and gives an empty text.
    return last == std::string_view::npos || last < first ? std::string_view{} : text.substr(first, last + 1 - first);
}

} // namespace

void KeyWriteFloats(int file, std::string_view key, std::span<const float> values) {
    writeAll(file, keyLine(key, values, [](float v) { return formatFloat(v); }));
}

void KeyWriteInts(int file, std::string_view key, std::span<const int> values) {
    writeAll(file, keyLine(key, values, [](int v) { return std::to_string(v); }));
}

void KeyWriteOnOff(int file, std::string_view key, bool value) {
    KeyWriteText(file, key, value ? "On" : "Off");
}

void KeyWriteText(int file, std::string_view key, std::string_view value) {
    writeAll(file, "\t" + std::string(key) + " = " + std::string(value) + "\n");
}

void WriteTextLine(int file, std::string_view text) {
    writeAll(file, std::string(text) + "\n");
}

// A last line without a line end still counts: the result is false only when not one byte could be
// read.
bool ReadTextLine(int file, std::string& line) {
    line.clear();
    bool any = false;
    for (char c; read(file, &c, 1) == 1;) {
        any = true;
        if (c == '\n')
            return true;
        // What exceeds 65536 characters is dropped but still read, so that the next call begins at
        // the next line.
        if (c != '\r' && line.size() < 65536)
            line += c;
    }
    return any;
}

KeyLine ParseKeyLine(std::string_view line) {
    KeyLine result;
    line = trimmed(line);
    if (line.starts_with("++") || line.starts_with("--")) {
        result.kind = line[0] == '+' ? KeyLine::opens : KeyLine::closes;
        line.remove_prefix(2);
    }
    const size_t equals = line.find('=');
    // Without "=" the whole rest is the key: "++ VIEWPORT" opens with the key "VIEWPORT", while
    // "SIZE = 3 4;" gives "SIZE" and "3 4".
    result.key = trimmed(line.substr(0, equals), ";");
    if (equals != std::string_view::npos)
        result.value = trimmed(line.substr(equals + 1), ";");
    return result;
}

bool parseFloats(std::string_view text, std::span<float> values) {
    // Collected apart from `values`, which must stay unchanged when a later number is missing.
    std::vector<float> read;
    while (read.size() < values.size()) {
        text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
        // from_chars takes a minus sign but no plus sign.
        if (text.starts_with('+'))
            text.remove_prefix(1);
        float value = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
        // from_chars also reads "inf" and "nan", which are refused here.
        if (error != std::errc{} || !std::isfinite(value))
            return false;
        read.push_back(value);
        text.remove_prefix(static_cast<size_t>(end - text.data()));
    }
    std::copy(read.begin(), read.end(), values.begin());
    return true;
}

float parseFloat(std::string_view text, float otherwise) {
    float value = otherwise;
    parseFloats(text, {&value, 1});
    return value;
}

int parseInt(std::string_view text, int otherwise) {
    text = trimmed(text);
    // from_chars leaves this unchanged when there is no number or it doesn't fit an int.
    int value = otherwise;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

std::string formatFloat(double value) {
    // Six digits need 13 characters at most, as in "-1.23457e-308".
    char text[32];
    return {text, std::to_chars(text, std::end(text), value, std::chars_format::general, 6).ptr};
}

std::string formatFloats(std::span<const float> values) {
    std::string text;
    for (const float value : values)
        text += (text.empty() ? "" : " ") + formatFloat(value);
    return text;
}

bool equalIgnoringCase(std::string_view a, std::string_view b) {
    // tolower is undefined for negative characters, hence unsigned char.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); });
}
