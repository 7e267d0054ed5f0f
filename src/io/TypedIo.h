#pragma once

#include "io/Format.h"

#include <cstdint>
#include <cstdio>
#include <span>
#include <string>

// Moves arrays of one element type between memory and a stream, as text or as binary values of either byte order.
namespace solverfile {

// Where values go to or come from, in which format, and who hears about failures.
struct Channel {
    const ErrorCallback& callback;
    Format format;
    std::FILE* stream;
    int offsetWidth = 20; // characters of a formatted offset, the same in the whole file
};

constexpr int formattedIntegerWidth = 10;
constexpr int integersPerLine = 8;
constexpr int realsPerLine = 4;
constexpr int logicalsPerLine = 16;

int trovwriteIntr(const Channel&, std::span<const int32_t> values, int perLine = integersPerLine,
                  int width = formattedIntegerWidth);
int trovwriteLong(const Channel&, std::span<const uint32_t> values, int perLine = integersPerLine,
                  int width = formattedIntegerWidth);
int trovwriteReal(const Channel&, std::span<const float> values, int perLine = realsPerLine);
// As text, doubles keep single precision only; the callback is warned.
int trovwriteDble(const Channel&, std::span<const double> values, int perLine = realsPerLine);
int trovwriteLogl(const Channel&, std::span<const char> values, int perLine = logicalsPerLine);

// Text is read value after value: the next read goes on right behind the last value taken.
int trovreadIntr(const Channel&, std::span<int32_t> values);
int trovreadLong(const Channel&, std::span<uint32_t> values);
int trovreadReal(const Channel&, std::span<float> values);
int trovreadDble(const Channel&, std::span<double> values);
int trovreadLogl(const Channel&, std::span<char> values);

// All characters of a text; formatted as one line up to the first zero byte or line feed.
int trovwriteString(const Channel&, std::span<const char> text);
int trovreadString(const Channel&, std::span<char> text);

// A record of a data set's header, at most `width` characters.
int trovwriteHdrString(const Channel&, std::string_view text, int width);
int trovreadHdrString(const Channel&, std::string& text, int width);

// A length or a position in the file.
int trovwriteOffset(const Channel&, int64_t offset);
int trovreadOffset(const Channel&, int64_t& offset);

// Raw bytes; `what` names them in the message of a failure.
int readBytes(const Channel&, std::span<char> bytes, const char* what);
int writeBytes(const Channel&, std::span<const char> bytes, const char* what);

// Reads up to the end of the line, which isn't kept, and drops trailing blanks. False at the end of the file or when
// the line is longer than the limit.
bool readLine(std::FILE* stream, std::string& line, size_t limit);

int64_t tellPosition(std::FILE* stream);
bool seekTo(std::FILE* stream, int64_t position);
bool seekBy(std::FILE* stream, int64_t distance);
// The file's size after everything pending is written, or -1.
int64_t fileSize(std::FILE* stream);
// What lies behind the current position of a file that is being read.
int64_t bytesLeft(std::FILE* stream);

// Goes to the index, whose position is the last line of the file; 0 in an empty file, which has none (code 5).
int trovgotoIndexLocation(const Channel&, int64_t& position);

void reverseBytes(void* values, size_t count, size_t elementSize);

} // namespace solverfile
