#pragma once

#include "io/reader/File.h"
#include "io/reader/Stream.h"

namespace trovfile {

// Lengths and positions as a data set of this format stores them: a line of `offsetWidth` digits, or 4 or 8 bytes.
// Moves position behind the number.
int64_t readOffset(const Stream&, char format, int offsetWidth, int64_t& position);

bool isWide(char format);    // 64-bit lengths
bool isSwapped(char format); // big-endian

// The header of the data set at a location. Checks that the whole data set lies within the file.
Header readHeader(const Stream&, int offsetWidth, int64_t location);

} // namespace trovfile
