/*
 * Turns typed arrays, strings and file offsets into text lines or binary values on a stdio stream,
 * and back. The array functions are thin wrappers: they pick a field width, a text conversion and
 * the routine name used in messages, then writeValues or readValues checks the arguments and
 * branches on the channel's format. Binary values of foreign byte order pass through reverseBytes,
 * on a copy when writing and in place when reading. The only state carried between calls is the
 * stream and its position, so items must be read in the order in which they were written.
 * Functions that take a Channel report a failure to its callback and return its code, while the
 * stream helpers signal it by their return value alone.
 */
#include "io/TypedIo.h"

#include <sys/stat.h>

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstring>
#include <type_traits>
#include <vector>

namespace solverfile {

namespace {

// The longest finite number realText makes has 19 characters: sign, digit, point, 11 decimals and
// an exponent such as E-100. A field of 20 therefore keeps at least one blank before each number.
constexpr int realWidth = 20;
// Four blanks and the character, which keeps neighbours apart for nextWord.
constexpr int logicalWidth = 5;
// Returned by trovgotoIndexLocation without a report to the callback, as an empty file is no
// failure there.
constexpr int emptyFile = 5;

// Takes an int so that EOF can be passed; it doesn't count as blank, which ends the skipping loop
// in nextWord at the end of the file.
bool isBlank(int c) {
    return c == ' ' || c == '\t' || c == '\r' || c == '\n';
}

// An empty array counts as a wrong argument, so callers must skip the call when there is nothing
// to move. The check that perLine is positive also keeps the loop in writeText advancing. Callers
// without a line layout pass 1 for perLine and width.
int checkArguments(const Channel& channel, size_t count, int perLine, int width, const char* routine) {
    if (channel.stream && count > 0 && perLine > 0 && width > 0)
        return IO_OK;
    return report(channel.callback, IO_MEMORY_ERR, "%s: passing parameters are wrong\n", routine);
}

int badFormat(const Channel& channel, const char* routine) {
    return report(channel.callback, IO_FORMAT_ERR, "%s: wrong dataset format %c%c\n", routine, channel.format.letter,
                  channel.format.level);
}

// The result points into the buffer and is valid only until the next conversion into it. The
// longest 32-bit integer, -2147483648, needs 11 characters, far less than the 64 that writeText
// provides.
template <class T>
std::string_view asText(T value, std::span<char> buffer) {
    const auto result = std::to_chars(buffer.data(), buffer.data() + buffer.size(), value);
    return {buffer.data(), static_cast<size_t>(result.ptr - buffer.data())};
}

// Floats arrive here widened to double. For example, 1.5 becomes 1.50000000000E+00, which has 17
// characters.
std::string_view realText(double value, std::span<char> buffer) {
    constexpr int decimals = 11;
    const auto result =
        std::to_chars(buffer.data(), buffer.data() + buffer.size(), value, std::chars_format::scientific, decimals);
    // Only the exponent can contain an 'e'; inf and nan have none and stay as they are.
    std::replace(buffer.data(), result.ptr, 'e', 'E');
    return {buffer.data(), static_cast<size_t>(result.ptr - buffer.data())};
}

// Writes right-justified values in lines. One that fills its field gets a blank in front, so that it doesn't run into
// its neighbour.
template <class T, class ToText>
int writeText(const Channel& channel, std::span<const T> values, int perLine, int width, ToText toText,
              const char* routine) {
    // Reused for each value, which works because the text is appended to the line before the next
    // conversion overwrites it.
    std::array<char, 64> buffer;
    std::string line;
    // The last line may be shorter: 10 values at 8 per line give a line of 8 and one of 2. Each
    // line, the last included, ends with a line feed.
    for (size_t begin = 0; begin < values.size(); begin += perLine) {
        line.clear();
        for (const T value : values.subspan(begin, std::min<size_t>(perLine, values.size() - begin))) {
            const std::string_view text = toText(value, std::span<char>(buffer));
            const auto fieldWidth = static_cast<size_t>(width);
            // With a width of 10, the value 42 gets 8 blanks in front. A value of 10 or more
            // digits fills its field and gets one blank, unless it is the first in the line; the
            // line then grows beyond perLine * width.
            if (text.size() < fieldWidth)
                line.append(fieldWidth - text.size(), ' ');
            else if (!line.empty())
                line += ' ';
            line += text;
        }
        line += '\n';
        if (std::fwrite(line.data(), 1, line.size(), channel.stream) != line.size())
            return trovsystemErr(channel.callback, IO_WRITE_ERR, "%s: (fputs failed) syserr:", routine);
    }
    return IO_OK;
}

// Has no lower limit on the number of values: none at all succeeds, which trovwriteHdrString needs
// for an empty string.
template <class T>
int writeBinary(const Channel& channel, std::span<const T> values, const char* routine) {
    // Single bytes have no byte order, so they take the direct way in either format.
    if (channel.format.isNative() || sizeof(T) == 1) {
        if (std::fwrite(values.data(), sizeof(T), values.size(), channel.stream) != values.size())
            return trovsystemErr(channel.callback, IO_WRITE_ERR, "%s: (fwrite failed) syserr:", routine);
        return IO_OK;
    }
    // Counted in elements, so a block of doubles takes 128 KiB. The caller's values are const and
    // must not be swapped in place; copying them block by block keeps the extra memory bounded
    // however long the array is.
    constexpr size_t blockSize = 16384;
    std::vector<T> block;
    for (size_t begin = 0; begin < values.size(); begin += blockSize) {
        const auto part = values.subspan(begin, std::min(blockSize, values.size() - begin));
        block.assign(part.begin(), part.end());
        reverseBytes(block.data(), block.size(), sizeof(T));
        if (std::fwrite(block.data(), sizeof(T), block.size(), channel.stream) != block.size())
            return trovsystemErr(channel.callback, IO_WRITE_ERR, "%s: (fwrite failed) syserr:", routine);
    }
    return IO_OK;
}

// The arguments are checked before the format, so a wrong perLine or width is refused for binary
// output too, although writeBinary doesn't use them.
template <class T, class ToText>
int writeValues(const Channel& channel, std::span<const T> values, int perLine, int width, ToText toText,
                const char* routine) {
    if (const int code = checkArguments(channel, values.size(), perLine, width, routine))
        return code;
    if (channel.format.isText())
        return writeText(channel, values, perLine, width, toText, routine);
    if (channel.format.isBinary())
        return writeBinary(channel, values, routine);
    return badFormat(channel, routine);
}

// Takes the next blank-separated word; a line end right behind it is taken too.
std::string_view nextWord(std::FILE* stream, std::span<char> buffer) {
    int c = getc_unlocked(stream);
    while (isBlank(c))
        c = getc_unlocked(stream);
    // A word longer than the buffer is split: its first 64 characters are returned, and the next
    // call continues with the rest. An empty result means that the file ended before any word
    // began.
    size_t length = 0;
    while (c != EOF && !isBlank(c) && length < buffer.size()) {
        buffer[length++] = static_cast<char>(c);
        c = getc_unlocked(stream);
    }
    // Treats \r\n as one line end. After "12\r\n" the stream stands at the start of the next line,
    // so a following readLine gets that line and not an empty remainder.
    if (c == '\r')
        c = getc_unlocked(stream);
    // Whatever else ended the word goes back: a blank, or the first character that no longer
    // fitted into the buffer.
    if (c != '\n' && c != EOF)
        std::ungetc(c, stream);
    return {buffer.data(), length};
}

// Succeeds only when the whole word is a number, so "12x" is refused.
template <class T>
bool parseNumber(std::string_view word, T& value) {
    // std::from_chars accepts a minus sign but no plus sign.
    if (word.starts_with('+'))
        word.remove_prefix(1);
    const auto result = std::from_chars(word.data(), word.data() + word.size(), value);
    if constexpr (std::is_floating_point_v<T>) {
        if (result.ec == std::errc::result_out_of_range) { // too small or too large for the type: zero or infinity
            value = static_cast<T>(std::strtod(std::string(word).c_str(), nullptr));
            return true;
        }
    }
    return result.ec == std::errc() && result.ptr == word.data() + word.size();
}

// Text values may be spread over lines in any way, since nextWord ignores the layout. If reading
// fails midway, the values before the failure have already been stored.
template <class T>
int readValues(const Channel& channel, std::span<T> values, const char* routine, const char* textRoutine) {
    if (const int code = checkArguments(channel, values.size(), 1, 1, routine))
        return code;
    if (channel.format.isText()) {
        std::array<char, 64> buffer;
        for (T& value : values) {
            const std::string_view word = nextWord(channel.stream, buffer);
            if (word.empty())
                return trovsystemErr(channel.callback, IO_READ_ERR, "%s: (fgets failed) syserr:", textRoutine);
            // Only the first character of the word counts, so "TRUE" is read as 'T'.
            if constexpr (std::is_same_v<T, char>)
                value = word[0];
            else if (!parseNumber(word, value))
                return report(channel.callback, IO_READ_ERR, "%s: \"%s\" is not a number", textRoutine, word);
        }
        return IO_OK;
    }
    if (!channel.format.isBinary())
        return badFormat(channel, routine);
    // A short read at the end of the file doesn't set errno; clearing it first keeps an older
    // error from being taken for the cause.
    errno = 0;
    const size_t count = std::fread(values.data(), sizeof(T), values.size(), channel.stream);
    if (count != values.size())
        return trovsystemErr(channel.callback, IO_READ_ERR, "%s: fread failed or short read of %d/%d items, syserr",
                             routine, count, values.size());
    if (!channel.format.isNative())
        reverseBytes(values.data(), values.size(), sizeof(T));
    return IO_OK;
}

// The length 2 must be given, because the literal starts with a zero byte and would otherwise
// count as empty. If neither character occurs, end is npos and substr returns the whole text.
std::string_view upToLineEnd(std::string_view text) {
    const size_t end = text.find_first_of(std::string_view("\0\n", 2));
    return text.substr(0, end);
}

// Writes exactly width + 1 characters: "ab\ncd" with a width of 5 becomes "ab", three blanks and a
// line feed. The readers find the end of the text by dropping trailing blanks, so blanks that
// belonged to the text are lost.
int writePaddedLine(const Channel& channel, std::string_view text, size_t width, const char* routine) {
    std::string line(upToLineEnd(text).substr(0, width));
    line.resize(width, ' ');
    line += '\n';
    if (std::fwrite(line.data(), 1, line.size(), channel.stream) != line.size())
        return trovsystemErr(channel.callback, IO_WRITE_ERR, "%s: (fputs failed) syserr:", routine);
    return IO_OK;
}

} // namespace

int trovwriteIntr(const Channel& channel, std::span<const int32_t> values, int perLine, int width) {
    return writeValues(channel, values, perLine, width, asText<int32_t>, "trovwriteIntr");
}

int trovwriteLong(const Channel& channel, std::span<const uint32_t> values, int perLine, int width) {
    return writeValues(channel, values, perLine, width, asText<uint32_t>, "trovwriteLong");
}

int trovwriteReal(const Channel& channel, std::span<const float> values, int perLine) {
    return writeValues(channel, values, perLine, realWidth, realText, "trovwriteReal");
}

int trovwriteDble(const Channel& channel, std::span<const double> values, int perLine) {
    // Only a notice: its result is ignored and the values are written all the same.
    if (channel.format.isText())
        report(channel.callback, IO_OK,
               "Warning: formatted floating point data is only written to single-precision accuracy");
    return writeValues(channel, values, perLine, realWidth, realText, "trovwriteDble");
}

int trovwriteLogl(const Channel& channel, std::span<const char> values, int perLine) {
    const auto character = [](char value, std::span<char> buffer) {
        buffer[0] = value;
        return std::string_view(buffer.data(), 1);
    };
    return writeValues(channel, values, perLine, logicalWidth, character, "trovwriteLogl");
}

int trovreadIntr(const Channel& channel, std::span<int32_t> values) {
    return readValues(channel, values, "trovreadIntr", "readIntFmtData");
}

int trovreadLong(const Channel& channel, std::span<uint32_t> values) {
    return readValues(channel, values, "trovreadLong", "readLongFmtData");
}

int trovreadReal(const Channel& channel, std::span<float> values) {
    return readValues(channel, values, "trovreadReal", "readRealFmtData");
}

int trovreadDble(const Channel& channel, std::span<double> values) {
    return readValues(channel, values, "trovreadDble", "readDbleFmtData");
}

int trovreadLogl(const Channel& channel, std::span<char> values) {
    return readValues(channel, values, "trovreadLogl", "readLoglFmtData");
}

// Neither format stores the length. The reader must pass a span of the same size, or in binary it
// would stop short of the next item or run into it.
int trovwriteString(const Channel& channel, std::span<const char> text) {
    if (const int code = checkArguments(channel, text.size(), 1, 1, "trovwriteString"))
        return code;
    if (channel.format.isText())
        return writePaddedLine(channel, {text.data(), text.size()}, text.size(), "trovwriteString");
    return channel.format.isBinary() ? writeBinary(channel, text, "trovwriteString")
                                     : badFormat(channel, "trovwriteString");
}

int trovreadString(const Channel& channel, std::span<char> text) {
    if (const int code = checkArguments(channel, text.size(), 1, 1, "trovreadString"))
        return code;
    if (channel.format.isText()) {
        std::string line;
        // The extra character lets a line that is just one too long reach the clearer message
        // below. For a span of 4, a line of 5 characters gets there unless its last is a blank,
        // which is dropped; longer lines already fail in readLine.
        if (!readLine(channel.stream, line, text.size() + 1))
            return trovsystemErr(channel.callback, IO_READ_ERR, "trovreadString: (fgets failed) syserr:");
        if (line.size() > text.size())
            return report(channel.callback, IO_MEMORY_ERR, "trovreadString: read too many characters: %s\n", line);
        // Fills the tail with zero bytes, so a shorter line leaves nothing of the span's old
        // content. A text that fills the span has no terminator.
        std::fill(std::copy(line.begin(), line.end(), text.begin()), text.end(), '\0');
        return IO_OK;
    }
    if (!channel.format.isBinary())
        return badFormat(channel, "trovreadString");
    errno = 0;
    const size_t count = std::fread(text.data(), 1, text.size(), channel.stream);
    if (count != text.size())
        return trovsystemErr(channel.callback, IO_READ_ERR, "trovreadString: fread failed: read %d bytes, expected %d",
                             count, text.size());
    return IO_OK;
}

// Text gives a line padded to width; binary gives a 4-byte length and then the characters without
// padding or terminator. Too long a string is refused before anything is written, so it is never
// cut here.
int trovwriteHdrString(const Channel& channel, std::string_view text, int width) {
    if (text.size() > static_cast<size_t>(width))
        return report(channel.callback, IO_WRITE_ERR, "trovwriteHdrString: string too long for format (%d > %d)",
                      text.size(), width);
    if (channel.format.isText())
        return writePaddedLine(channel, text, width, "trovwriteHdrString");
    if (!channel.format.isBinary())
        return report(channel.callback, IO_FORMAT_ERR, "trovwriteHdrString: bad format %c%c\n", channel.format.letter,
                      channel.format.level);
    // The length follows the channel's byte order. A failure of either part is reported twice: by
    // writeBinary with the system error, then here with the part that failed.
    const auto length = static_cast<int32_t>(text.size());
    if (const int code = writeBinary<int32_t>(channel, {&length, 1}, "trovwriteHdrString"))
        return report(channel.callback, code, "trovwriteHdrString: fail to write string length\n");
    if (const int code = writeBinary<char>(channel, text, "trovwriteHdrString"))
        return report(channel.callback, code, "trovwriteHdrString: fail to write string\n");
    return IO_OK;
}

int trovreadHdrString(const Channel& channel, std::string& text, int width) {
    if (channel.format.isText()) {
        if (!readLine(channel.stream, text, width))
            return report(channel.callback, IO_READ_ERR, "trovreadHdrString: error reading from file\n");
        return IO_OK;
    }
    if (!channel.format.isBinary())
        return report(channel.callback, IO_FORMAT_ERR, "trovreadHdrString: bad format %c%c\n", channel.format.letter,
                      channel.format.level);
    int32_t length = 0;
    if (const int code = trovreadIntr(channel, {&length, 1}))
        return report(channel.callback, code, "trovreadHdrString: fail to read string length\n");
    // Must come before resize: a negative length would turn into a huge size, and a damaged one
    // could take gigabytes. A length of 0 is valid and gives an empty string.
    if (length < 0 || length > width)
        return report(channel.callback, IO_MEMORY_ERR,
                      "trovreadHdrString: not enough buffer space for string: have %d, require > %d\n", width, length);
    text.resize(length);
    if (std::fread(text.data(), 1, text.size(), channel.stream) != text.size())
        return report(channel.callback, IO_READ_ERR, "trovreadHdrString: unable to read string data\n");
    return IO_OK;
}

int trovwriteOffset(const Channel& channel, int64_t offset) {
    const Format format = channel.format;
    if (format.isText()) {
        const std::string digits = std::to_string(offset);
        if (digits.size() > static_cast<size_t>(channel.offsetWidth))
            return report(channel.callback, IO_FORMAT_ERR,
                          "writeOffset: offset %I64d too large for current offset format %d.  Possibly a dataset >2Gb.",
                          offset, channel.offsetWidth);
        // Right-justified, so that the line has offsetWidth + 1 characters whatever the number.
        // trovgotoIndexLocation relies on this when it steps back from the end of the file.
        const std::string line = std::string(channel.offsetWidth - digits.size(), ' ') + digits + '\n';
        return writeBytes(channel, line, "trovwriteOffset");
    }
    if (!format.isNative() && (format.hasWideLengths() || format.hasNarrowLengths()))
        trace("trovwriteOffset: byte-swapping offset for format %c%c", format.letter, format.level);
    if (format.hasWideLengths())
        return writeBinary<int64_t>(channel, {&offset, 1}, "trovwriteOffset");
    if (!format.hasNarrowLengths())
        return report(channel.callback, IO_FORMAT_ERR, "trovwriteOffset: bad dataset format %c%c\n", format.letter,
                      format.level);
    // Comparing after the cast catches offsets beyond 32 bits: 3000000000 would become
    // -1294967296, which differs and is refused.
    const auto narrow = static_cast<int32_t>(offset);
    if (narrow != offset)
        return report(
            channel.callback, IO_FORMAT_ERR,
            "writeOffset: offset %I64d too large for integer,\nwould be written as %I64d.  Possibly a dataset "
            ">2Gb.",
            offset, narrow);
    return writeBinary<int32_t>(channel, {&narrow, 1}, "trovwriteOffset");
}

int trovreadOffset(const Channel& channel, int64_t& offset) {
    const Format format = channel.format;
    if (format.isText()) {
        std::string line;
        constexpr size_t longestLine = 1023;
        if (!readLine(channel.stream, line, longestLine))
            return trovsystemErr(channel.callback, IO_READ_ERR, "trovreadOffset: (fgets failed) syserr:");
        // std::from_chars doesn't skip blanks, and the number is right-justified. A line of blanks
        // ends up empty and is reported as not a number. Characters behind the digits are ignored.
        line.erase(0, line.find_first_not_of(' '));
        const auto result = std::from_chars(line.data(), line.data() + line.size(), offset);
        if (result.ec != std::errc())
            return report(channel.callback, IO_READ_ERR, "trovreadOffset: \"%s\" is not a number", line);
        return IO_OK;
    }
    // The type of the variable passed in decides whether 8 or 4 bytes are read. A narrow value is
    // widened with its sign, so -1 stays -1. The offset is assigned only after a successful read.
    const auto read = [&]<class T>(T& value) {
        errno = 0;
        if (std::fread(&value, sizeof(T), 1, channel.stream) != 1)
            return trovsystemErr(channel.callback, IO_READ_ERR, "trovreadOffset: (fread failed) syserr:");
        if (!format.isNative())
            reverseBytes(&value, 1, sizeof(T));
        offset = value;
        // The cast gives both returns the type int, as the deduced return type of a lambda
        // requires.
        return static_cast<int>(IO_OK);
    };
    if (int64_t wide = 0; format.hasWideLengths())
        return read(wide);
    if (int32_t narrow = 0; format.hasNarrowLengths())
        return read(narrow);
    return report(channel.callback, IO_FORMAT_ERR, "trovreadOffset: bad dataset format %c%c\n", format.letter,
                  format.level);
}

int readBytes(const Channel& channel, std::span<char> bytes, const char* what) {
    errno = 0;
    if (std::fread(bytes.data(), 1, bytes.size(), channel.stream) == bytes.size())
        return IO_OK;
    return trovsystemErr(channel.callback, IO_READ_ERR, "%s: (fread failed) syserr:", what);
}

int writeBytes(const Channel& channel, std::span<const char> bytes, const char* what) {
    if (std::fwrite(bytes.data(), 1, bytes.size(), channel.stream) == bytes.size())
        return IO_OK;
    return trovsystemErr(channel.callback, IO_WRITE_ERR, "%s: (fwrite failed) syserr:", what);
}

// An empty line is a success, and so is a last line without a line feed. After too long a line,
// the stream stands behind the first character beyond the limit and not at the next line, so the
// caller can't simply read on.
bool readLine(std::FILE* stream, std::string& line, size_t limit) {
    line.clear();
    int c = getc_unlocked(stream);
    if (c == EOF)
        return false;
    for (; c != EOF && c != '\n'; c = getc_unlocked(stream)) {
        // The limit applies before trailing blanks are dropped, so a line padded beyond it fails
        // even if its text is short.
        if (line.size() == limit)
            return false;
        line += static_cast<char>(c);
    }
    // For a line of blanks only, find_last_not_of returns npos; adding 1 wraps to 0 and the whole
    // line is erased. Only blanks are dropped, so a carriage return stays and protects the blanks
    // before it.
    line.erase(line.find_last_not_of(' ') + 1);
    return true;
}

int64_t tellPosition(std::FILE* stream) {
    return ftello(stream);
}

// Negative positions occur when a file is shorter than the piece that should end it, as in
// trovgotoIndexLocation; they are refused without moving the stream.
bool seekTo(std::FILE* stream, int64_t position) {
    return position >= 0 && fseeko(stream, position, SEEK_SET) == 0;
}

bool seekBy(std::FILE* stream, int64_t distance) {
    return fseeko(stream, distance, SEEK_CUR) == 0;
}

int64_t fileSize(std::FILE* stream) {
    struct stat status;
    // fstat sees only what has left the stdio buffer. Without the flush, the size would lack the
    // bytes written last.
    if (std::fflush(stream) != 0 || fstat(fileno(stream), &status) != 0)
        return -1;
    return status.st_size;
}

// Doesn't flush, unlike fileSize. If the size can't be found, the result is 0, as at the end of
// the file.
int64_t bytesLeft(std::FILE* stream) {
    struct stat status;
    return fstat(fileno(stream), &status) == 0 ? status.st_size - tellPosition(stream) : 0;
}

int trovgotoIndexLocation(const Channel& channel, int64_t& position) {
    position = 0;
    const int64_t size = fileSize(channel.stream);
    if (size < 0)
        return trovsystemErr(channel.callback, IO_SEEK_ERR, "trovgotoIndexLocation: (fseek to end failed) syserr:");
    if (size == 0)
        return emptyFile;
    // One more for the line feed. With the default width of 20 and a file of 1021 bytes, the last
    // line starts at 1000. A file shorter than the line gives a negative position, which seekTo
    // refuses.
    const int lineLength = channel.offsetWidth + 1;
    if (!seekTo(channel.stream, size - lineLength))
        return trovsystemErr(channel.callback, IO_SEEK_ERR,
                             "trovgotoIndexLocation: (fseek rel %d failed) syserr:", -lineLength);
    // This line is text in binary files too, hence the channel with format 'F' on the same stream
    // in place of the caller's. The width is passed on.
    if (trovreadOffset({channel.callback, 'F', channel.stream, channel.offsetWidth}, position))
        return trovsystemErr(channel.callback, IO_READ_ERR, "trovgotoIndexLocation: (fgets failed) syserr:");
    if (!seekTo(channel.stream, position))
        return trovsystemErr(channel.callback, IO_SEEK_ERR,
                             "trovgotoIndexLocation: (fseek to %I64d failed) syserr:", position);
    return IO_OK;
}

// Swaps in place. Sizes other than 4 and 8 leave the values as they are, which is right for single
// bytes.
void reverseBytes(void* values, size_t count, size_t elementSize) {
    // The first parameter only selects the type. Copying with memcpy lets the function work on
    // floats and doubles as integers without breaking the aliasing rules, and needs no alignment.
    const auto reverse = [&]<class T>(T, auto swap) {
        auto* bytes = static_cast<char*>(values);
        for (size_t i = 0; i < count; ++i) {
            T value;
            std::memcpy(&value, bytes + i * sizeof(T), sizeof(T));
            value = swap(value);
            std::memcpy(bytes + i * sizeof(T), &value, sizeof(T));
        }
    };
    if (elementSize == 4)
        reverse(uint32_t{}, [](uint32_t v) { return __builtin_bswap32(v); });
    else if (elementSize == 8)
        reverse(uint64_t{}, [](uint64_t v) { return __builtin_bswap64(v); });
}

} // namespace solverfile
