#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The lines of text in which state files and dumps keep settings: a TAB, the key, " =", then the values. Blocks of them
// stand between lines of plain text such as "++ VIEWPORT" and "-- VIEWPORT". Files are open descriptors, since binary
// data lie between the lines.

// All that write throw std::system_error when the file takes no more.
void KeyWriteFloats(int file, std::string_view key, std::span<const float> values);
void KeyWriteInts(int file, std::string_view key, std::span<const int> values);
void KeyWriteOnOff(int file, std::string_view key, bool value);
void KeyWriteText(int file, std::string_view key, std::string_view value);
void WriteTextLine(int file, std::string_view text);

// Takes no byte beyond the end of the line. False at the end of the file.
bool ReadTextLine(int file, std::string& line);

struct KeyLine {
    enum Kind { plain = 0, opens = 1, closes = 2 }; // "++ ..." opens a block, "-- ..." closes it
    Kind kind = plain;
    std::string key;   // without blanks around it; empty for a line without any
    std::string value; // without blanks and ";" at its end
};
KeyLine ParseKeyLine(std::string_view line);

// The first n numbers of a text, which other words may follow; false, and nothing changed, when there are fewer.
bool parseFloats(std::string_view text, std::span<float> values);
float parseFloat(std::string_view text, float otherwise = 0);
int parseInt(std::string_view text, int otherwise = 0);
// As "%g" writes it, whatever the user's language.
std::string formatFloat(double value);
std::string formatFloats(std::span<const float> values); // with blanks between

bool equalIgnoringCase(std::string_view a, std::string_view b);

// A choice out of `count`: one below the first is the last, and the other way round.
inline int wrapped(int value, int count) {
    return value < 0 ? count - 1 : value >= count ? 0 : value;
}
