/*
 * Turns the bytes at a data set's location into a Header. readHeader checks the format letter, the
 * length and the tags at both ends, then hands the bytes between them to parseHeader, which takes
 * the header strings in their fixed order through HeaderStrings. Format and level must be set
 * before that, since they decide how strings are stored and whether a block factor follows. Bad
 * content is thrown as an Error and gets the data set's name and position on its way out.
 */
#include "io/reader/HeaderReader.h"

#include <array>
#include <bit>
#include <charconv>

namespace trovfile {

namespace {

constexpr char escape = 27;

int64_t number(std::string_view text) {
    // from_chars does not skip blanks itself. It stops at the first character that is no digit, so
    // "  42\n" gives 42 and "2:16" gives 2, which parseDataType relies on.
    const size_t begin = text.find_first_not_of(' ');
    int64_t value = 0;
    if (begin == std::string_view::npos ||
        std::from_chars(text.data() + begin, text.data() + text.size(), value).ec != std::errc())
        throw Error(Error::badHeader, "a number is missing");
    return value;
}

// A count that fits the file format.
int count(std::string_view text) {
    const int64_t value = number(text);
    if (value < 0 || value > INT_MAX)
        throw Error(Error::badHeader, "a number is out of range");
    return int(value);
}

// The strings of a header: lines in text data sets, else each behind its length.
class HeaderStrings {
  public:
    HeaderStrings(std::string_view bytes, char format) : rest_(bytes), format_(format) {}

    // `all` must be the view given to the constructor: of 200 bytes with 80 left, the position is
    // 120.
    size_t position(std::string_view all) const { return all.size() - rest_.size(); }

    std::string_view next() {
        std::string_view text;
        if (format_ == 'F') {
            // Without a line end find gives npos, which take() refuses as longer than the rest.
            // Trailing blanks are dropped in text only; binary strings keep theirs.
            text = take(rest_.find('\n'));
            take(1);
            text = text.substr(0, text.find_last_not_of(' ') + 1);
        } else {
            uint32_t length = 0;
            std::memcpy(&length, take(sizeof length).data(), sizeof length);
            text = take(isSwapped(format_) ? __builtin_bswap32(length) : length);
        }
        return text;
    }

    // The text behind the record's name.
    std::string_view value(std::string_view name) {
        const std::string_view text = next();
        // Asking for the escape behind the name keeps a longer name with the same start from
        // matching.
        if (!text.starts_with(name) || text.size() <= name.size() || text[name.size()] != escape)
            throw Error(Error::badHeader, "no " + std::string(name));
        return text.substr(name.size() + 1);
    }

    // Looks without taking. It suits text only, as binary strings start with their length.
    bool nextLineStartsWith(std::string_view name) const { return rest_.starts_with(name); }

  private:
    std::string_view take(size_t count) {
        if (count > rest_.size())
            throw Error(Error::badHeader, "it ends too early");
        const std::string_view taken = rest_.substr(0, count);
        rest_.remove_prefix(count);
        return taken;
    }

    std::string_view rest_;
    char format_;
};

struct ElementName {
    std::string_view name;
    Element element;
};
constexpr std::array elementNames = {ElementName{"STRI", Element::string},  ElementName{"CHAR", Element::character},
                                     ElementName{"INTR", Element::integer}, ElementName{"REAL", Element::real},
                                     ElementName{"DBLE", Element::real64},  ElementName{"LOGL", Element::logical}};

// "INTR", "STRI:32", "STRC{REAL:3}", "STRC{INTR:2 REAL:1}".
void parseDataType(std::string_view type, Header& header) {
    const bool isRecord = type.starts_with("STRC");
    if (isRecord) {
        const size_t open = type.find('{'), close = type.find('}');
        if (open == std::string_view::npos || close == std::string_view::npos || close < open)
            throw Error(Error::badHeader, "bad data type");
        type = type.substr(open + 1, close - open - 1);
        type.remove_prefix(std::min(type.find_first_not_of(' '), type.size()));
        type = type.substr(0, type.find_last_not_of(' ') + 1);
        if (type.find(' ') != std::string_view::npos) {
            // count stays 0 here, so size() is 0 for mixed records.
            header.element = Element::mixed;
            return;
        }
    }
    const auto known = std::find_if(elementNames.begin(), elementNames.end(),
                                    [&](const ElementName& e) { return type.starts_with(e.name); });
    if (known == elementNames.end())
        throw Error(Error::badHeader, "bad data type");
    header.element = known->element;
    header.count = header.element == Element::string ? 80 : 1;
    if (type.size() > 4 && type[4] == ':') {
        // "REAL:3" gives 3 elements in a record, and "STRI:2:16" gives 2 * 16 = 32 characters.
        const std::string_view counts = type.substr(5);
        header.count = count(counts);
        if (const size_t colon = counts.find(':'); colon != std::string_view::npos) // strings and their length
            header.count *= count(counts.substr(colon + 1));
    }
    // Two factors of at most INT_MAX can't overflow 64 bits, so testing the product afterwards is
    // enough.
    if (header.count < 1 || header.count > INT_MAX)
        throw Error(Error::badHeader, "bad data type");
}

void parseHeader(std::string_view bytes, int64_t position, Header& header) {
    HeaderStrings strings(bytes, header.format);
    if (!strings.next().starts_with("*HEADER"))
        throw Error(Error::badHeader, "no header");
    header.what = strings.value("WHAT");
    header.where = strings.value("WHERE");
    header.when = count(strings.value("WHEN"));
    const int attributes = count(strings.value("NUMATTRB"));
    // Each string takes at least one byte or throws, so a count that is far too large ends with an
    // error and not in a long loop.
    for (int i = 0; i < attributes; ++i)
        header.attributes.emplace_back(strings.next());
    header.dataType = strings.value("DATATYPE");
    parseDataType(header.dataType, header);
    header.records = count(strings.value("NUMBER"));

    // Level '0' is a digit, not the null character, so it counts as compressible. Text data sets
    // have the block factor only at times, hence the look ahead.
    const bool isCompressible = header.format != 'F' && header.level != 0;
    if (isCompressible || (header.format == 'F' && strings.nextLineStartsWith("BLOCKFACTOR")))
        header.blockFactor = count(strings.value("BLOCKFACTOR"));
    if (header.blockFactor < 1)
        throw Error(Error::badHeader, "bad block factor");
    if (header.records > 0 && strings.next() != "*DATA")
        throw Error(Error::badHeader, "no data");
    // The view ends at dataEnd or before, so dataBegin can't lie behind dataEnd.
    header.dataBegin = position + int64_t(strings.position(bytes));
}

} // namespace

bool isWide(char format) {
    return format == 'L' || format == 'l';
}

bool isSwapped(char format) {
    // True when the bytes must be turned around on this machine: U and L on a little-endian one, u
    // and l on a big-endian one.
    return (format == 'U' || format == 'L') == (std::endian::native == std::endian::little);
}

int64_t readOffset(const Stream& stream, char format, int offsetWidth, int64_t& position) {
    if (format == 'F') {
        // The line end is read along with the digits, so a width of 10 moves position by 11.
        const std::string line = stream.text(position, offsetWidth + 1);
        position += offsetWidth + 1;
        return number(line);
    }
    if (isWide(format)) {
        int64_t value = 0;
        stream.read(&value, position, sizeof value);
        position += sizeof value;
        return isSwapped(format) ? int64_t(__builtin_bswap64(uint64_t(value))) : value;
    }
    int32_t value = 0;
    stream.read(&value, position, sizeof value);
    position += sizeof value;
    // The signed type keeps a negative length negative when it is widened, so the callers' range
    // checks catch it.
    return isSwapped(format) ? int32_t(__builtin_bswap32(uint32_t(value))) : value;
}

Header readHeader(const Stream& stream, int offsetWidth, int64_t location) {
    // Longer than any header: 30 strings of 80 characters and one of 256.
    constexpr int64_t longestHeader = 4096;
    constexpr std::string_view endTag = "*ENDDATASET";

    Header header;
    try {
        const std::string format = stream.text(location, 3);
        header.format = format[0];
        header.level = format[1];
        if (std::string_view("FUuLl").find(header.format) == std::string_view::npos || format[2] != '\n')
            throw Error(Error::badHeader, "unknown format");
        if (header.format == 'F' || header.level < '0' || header.level > '9')
            header.level = 0;

        int64_t position = location + 3;
        const int64_t length = readOffset(stream, header.format, offsetWidth, position);
        const int lineEnd = header.format == 'F';
        // 19 is the 8 bytes of *DATASET and the 11 of *ENDDATASET. Subtracting position, not
        // adding length, keeps a huge length from overflowing.
        if (length < 19 || length > stream.size() - position)
            throw Error(Error::corrupt, "bad length");
        // Behind a first length that ends at byte 1000, a length of 500 puts dataEnd at 1489 in
        // binary and at 1488 in text, where the tag has a line end.
        header.dataEnd = position + length - int64_t(endTag.size()) - lineEnd;
        if (stream.text(position, 8) != "*DATASET" || stream.text(header.dataEnd, int64_t(endTag.size())) != endTag)
            throw Error(Error::badHeader, "no start or end");
        position += 8 + lineEnd;
        parseHeader(stream.text(position, std::min(longestHeader, header.dataEnd - position)), position, header);
    } catch (const Error& error) {
        // Other errors pass unchanged. `header` is declared outside the try block so that its name
        // can be given here; it is empty if the failure came before WHAT was read.
        if (error.code != Error::badHeader && error.code != Error::corrupt)
            throw;
        throw Error(error.code, stream.path() + " is damaged: data set " + header.what + " at byte " +
                                    std::to_string(location) + ": " + error.what());
    }
    return header;
}

} // namespace trovfile
