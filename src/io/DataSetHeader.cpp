/*
 * Writes and reads the records in a fixed order: header tag, WHAT, WHERE, WHEN, NUMATTRB, the
 * attributes, DATATYPE, NUMBER and, for text and compressible formats, BLOCKFACTOR. The data tag
 * has its own pair of functions. Apart from the tags and attributes, a record is a name, an escape
 * character and a value. Both directions move the channel's stream forward, so a change of order
 * on one side needs the same change on the other. read_header drives HeaderReader, which stores
 * values in the caller's IO_header as it goes, so a failed read can leave that header partly
 * filled.
 */
#include "io/DataSetHeader.h"

#include <charconv>

namespace solverfile {

namespace {

constexpr char escape = 27;
constexpr int headerTagWidth = 7;
constexpr int recordWidth = slotLength;
constexpr std::string_view headerTag = "*HEADER";
constexpr std::string_view dataTag = "*DATA";

std::string record(std::string_view name, std::string_view value) {
    return std::string(name) + escape + std::string(value);
}

// Reads the records of one header and words the failures, which name as much of the data set as is known.
class HeaderReader {
  public:
    HeaderReader(const Channel& channel, IO_header& header)
        : channel_(channel), header_(header), start_(tellPosition(channel.stream)) {}

    // The text behind "NAME<ESC>".
    int readText(std::string_view name, const char* shownName, int width, std::string& value) {
        std::string text;
        if (trovreadHdrString(channel_, text, width))
            return report(channel_.callback, IO_READ_ERR, "read_header: fail to read %s for %s\n", shownName,
                          dataSet());
        // The size test has to come before the index, which would otherwise run past a record that
        // holds just the name. The escape character ends the name, so "WHENEVER" isn't taken for
        // "WHEN". An empty value passes here and is left to the caller.
        if (!text.starts_with(name) || text.size() <= name.size() || text[name.size()] != escape)
            return report(channel_.callback, IO_READ_ERR, "read_header: bad %s record %s in %s\n", shownName, text,
                          dataSet());
        value = text.substr(name.size() + 1);
        return IO_OK;
    }

    int readNumber(std::string_view name, const char* shownName, int32_t& value) {
        std::string text;
        if (const int code = readText(name, shownName, recordWidth, text))
            return code;
        // Parsing stops at the first character that isn't a digit, so "12 " gives 12. Text that
        // doesn't start with a number and values beyond 32 bits are refused; negative ones pass.
        if (std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc())
            return report(channel_.callback, IO_READ_ERR, "read_header: bad %s record %s in %s\n", shownName, text,
                          dataSet());
        return IO_OK;
    }

    // A name that fits its field and isn't empty.
    int readName(std::string_view name, const char* shownName, char* field) {
        std::string text;
        if (const int code = readText(name, shownName, recordWidth, text))
            return code;
        // The field also holds the closing zero, hence >=. A zero byte inside would cut the name
        // short.
        if (text.empty() || text.size() >= slotLength || text.find('\0') != std::string::npos)
            return report(channel_.callback, IO_READ_ERR, "read_header: bad %s record %s in %s\n", shownName, text,
                          dataSet());
        copyText(text, field, slotLength);
        // From here on dataSet() can quote the field just filled.
        ++namesKnown_;
        return IO_OK;
    }

    // The caller has to check nattrb first, as it bounds both the loop and the index into attrbs.
    int readAttributes() {
        for (int i = 0; i < *header_.nattrb; ++i) {
            std::string text;
            if (trovreadHdrString(channel_, text, recordWidth))
                return report(channel_.callback, IO_READ_ERR, "read_header: fail to read attribute %d for %s\n", i,
                              dataSet());
            // Without an array for the attributes their records are still read, so that the stream
            // ends up at DATATYPE.
            if (header_.attrbs)
                copyText(text, header_.attrbs[i], slotLength);
        }
        return IO_OK;
    }

    // Absent in older formatted data sets, where one record makes a block.
    int readBlockFactor() {
        // Whether the record exists shows only after reading it, so the place is kept to return
        // to.
        const int64_t position = tellPosition(channel_.stream);
        if (position < 0)
            return report(channel_.callback, IO_TELL_ERR,
                          "read_header: fail to tell the blockfactor location in the file for %s\n", dataSet());
        std::string text;
        if (trovreadHdrString(channel_, text, recordWidth))
            return report(channel_.callback, IO_READ_ERR, "read_header: fail to read blockfactor at %I64d in %s\n",
                          position, dataSet());
        constexpr std::string_view name = "BLOCKFACTOR";
        if (text.starts_with(name)) {
            int32_t value = 0;
            // The digits start behind the 11 letters and the separator, at index 12. A record that
            // holds the name alone has size 11, and the minimum then gives an empty range instead
            // of a pointer past the end.
            const char* const digits = text.data() + std::min(text.size(), name.size() + 1);
            std::from_chars(digits, text.data() + text.size(), value);
            // value stays 0 when parsing fails, so this one test refuses missing, unreadable and
            // overflowing numbers along with zero and negative ones.
            if (value < 1)
                return report(channel_.callback, IO_READ_ERR, "read_header: bad blockfactor record %s in %s\n", text,
                              dataSet());
            *header_.blockfactor = value;
            return IO_OK;
        }
        if (!channel_.format.isText())
            return report(channel_.callback, IO_READ_ERR,
                          "read_header: blockfactor missing for compressed dataset in %s", dataSet());
        // The record just read belongs to what follows the header, so it is given back for
        // read_datatag. The block factor keeps the 1 that read_header has set.
        if (!seekTo(channel_.stream, position))
            return report(channel_.callback, IO_SEEK_ERR,
                          "read_header: fail to go back to the data tag location %I64d for %s", position, dataSet());
        return IO_OK;
    }

    // readNumber also serves the counts, so it can't raise namesKnown_ itself; read_header calls
    // this after WHEN.
    void whenIsKnown() { ++namesKnown_; }

    // Parts of the name not read yet appear as question marks, because their fields may still hold
    // what the caller left there. The start position identifies the data set until all three parts
    // are known.
    std::string dataSet() const {
        const char letter = channel_.format.letter;
        const char level = channel_.format.level;
        switch (namesKnown_) {
        case 0:
            return formatMessage("dataset of format %c%c at %I64d", {letter, level, start_});
        case 1:
            return formatMessage("dataset %s:?:? of format %c%c at %I64d", {header_.what, letter, level, start_});
        case 2:
            return formatMessage("dataset %s:%s:? of format %c%c at %I64d",
                                 {header_.what, header_.where, letter, level, start_});
        default:
            return formatMessage("dataset %s:%s:%d of format %c%c",
                                 {header_.what, header_.where, *header_.when, letter, level});
        }
    }

  private:
    // Both are references, so the channel and the header have to outlive the reader.
    const Channel& channel_;
    IO_header& header_;
    // Taken at construction, so the reader must be made before the first record is read.
    int64_t start_;
    // Goes from 0 to 3 in the order WHAT, WHERE, WHEN, on which dataSet() relies.
    int namesKnown_ = 0;
};

} // namespace

// All checks come before the first write, so a refused header leaves the stream untouched. Records
// written before a later failure are not taken back here.
int write_header(const Channel& channel, const IO_header& header) {
    const auto isName = [](std::string_view text) { // other characters would break the lines of the index
        return !text.empty() && text.find_first_of("\x1b\n") == std::string_view::npos;
    };
    if (!isName(header.what) || !isName(header.where) || *header.when < 0)
        return report(channel.callback, IO_PARSE_ERR, "write_header: invalid dataset name %s:%s:%d", header.what,
                      header.where, *header.when);
    // Without an attribute array the count is written as 0 whatever nattrb says, since the reader
    // expects exactly that many records to follow.
    const int attributes = header.attrbs ? *header.nattrb : 0;
    if (attributes < 0 || attributes > maximumAttributes)
        return report(channel.callback, IO_WRITE_ERR, "write_header: fail to write number of attributes\n");

    // Gives zero on success, so each step below can test the code and skip itself after the first
    // failure.
    const auto write = [&](std::string_view text, int width, const char* failure) {
        return trovwriteHdrString(channel, text, width)
                   ? report(channel.callback, IO_WRITE_ERR, "write_header: fail to write %s\n", failure)
                   : static_cast<int>(IO_OK);
    };
    const auto number = [](int32_t value) { return std::to_string(value); };
    int code = write(headerTag, headerTagWidth, "header tag");
    if (!code)
        code = write(record("WHAT", header.what), recordWidth, "what");
    if (!code)
        code = write(record("WHERE", header.where), recordWidth, "where");
    if (!code)
        code = write(record("WHEN", number(*header.when)), recordWidth, "when");
    if (!code)
        code = write(record("NUMATTRB", number(attributes)), recordWidth, "number of attributes");
    for (int i = 0; i < attributes && !code; ++i) {
        // An attribute may fill its slot without a closing zero. The view is bounded by
        // slotLength, and find then gives npos, which takes the whole slot.
        const std::string_view text(header.attrbs[i], slotLength);
        code = write(text.substr(0, text.find('\0')), recordWidth, "attributes");
    }
    if (!code)
        code = write(record("DATATYPE", header.istrct), typeTextLength, "data type");
    if (!code)
        code = write(record("NUMBER", number(*header.nstrct)), recordWidth, "data number");
    // The same condition decides in read_header whether the record is looked for. Data sets in
    // other formats are read back with a factor of 1.
    if (!code && (channel.format.isText() || channel.format.isCompressible()))
        code = write(record("BLOCKFACTOR", number(*header.blockfactor)), recordWidth, "blockfactor");
    return code;
}

// Expects the stream at the header tag and on success leaves it at the data tag.
int read_header(const Channel& channel, IO_header& header) {
    if (!channel.format.isValid())
        return report(channel.callback, IO_FORMAT_ERR, "read_header: bad format string %c%c", channel.format.letter,
                      channel.format.level);
    *header.blockfactor = 1;
    HeaderReader reader(channel, header);
    std::string text;
    if (trovreadHdrString(channel, text, recordWidth))
        return report(channel.callback, IO_READ_ERR, "read_header: fail to read header tag for %s\n", reader.dataSet());
    if (!text.starts_with(headerTag))
        return report(channel.callback, IO_READ_ERR, "read_header: bad header tag %s in %s\n", text, reader.dataSet());

    if (const int code = reader.readName("WHAT", "what", header.what))
        return code;
    if (const int code = reader.readName("WHERE", "where", header.where))
        return code;
    if (const int code = reader.readNumber("WHEN", "when", *header.when))
        return code;
    reader.whenIsKnown();
    if (const int code = reader.readNumber("NUMATTRB", "numattrb", *header.nattrb))
        return code;
    // The count comes from the file and is about to index attrbs, so it is checked before the
    // first attribute is read.
    if (*header.nattrb < 0 || *header.nattrb > maximumAttributes)
        return report(channel.callback, IO_READ_ERR, "read_header: bad numattrb record %d in %s\n", *header.nattrb,
                      reader.dataSet());
    if (const int code = reader.readAttributes())
        return code;
    if (const int code = reader.readText("DATATYPE", "DATATYPE (istrct)", typeTextLength, text))
        return code;
    // Equal length is refused too, as istrct needs room for the closing zero.
    if (text.size() >= typeTextLength)
        return report(channel.callback, IO_READ_ERR, "read_header: bad DATATYPE (istrct) record %s in %s\n", text,
                      reader.dataSet());
    copyText(text, header.istrct, typeTextLength);
    if (const int code = reader.readNumber("NUMBER", "NUMBER", *header.nstrct))
        return code;
    if (channel.format.isText() || channel.format.isCompressible())
        return reader.readBlockFactor();
    return IO_OK;
}

// Binary formats put the length before the tag: the integer 5, then the five characters. Text has
// the tag alone.
int write_datatag(const Channel& channel) {
    if (!channel.format.isText()) {
        const auto length = static_cast<int32_t>(dataTag.size());
        if (const int code = trovwriteIntr(channel, {&length, 1}))
            return report(channel.callback, code, "write_data: write datatag length\n");
    }
    if (const int code = trovwriteString(channel, dataTag))
        return report(channel.callback, code, "write_data: write data tag failed\n");
    return IO_OK;
}

int read_datatag(const Channel& channel) {
    // Exactly five characters without a closing zero, so the comparison below gives the length
    // explicitly.
    char tag[dataTag.size()];
    if (!channel.format.isText()) {
        int32_t length = 0;
        if (const int code = trovreadIntr(channel, {&length, 1}))
            return report(channel.callback, code, "read_datatag: read data tag length failed\n");
        if (length != static_cast<int32_t>(dataTag.size()))
            return report(channel.callback, IO_FORMAT_ERR, "read_datatag: bad tag length, read %d, should be %d",
                          length, dataTag.size());
    }
    // The comparison runs after a successful read only; before that the array has no defined
    // content.
    if (trovreadString(channel, tag) || std::string_view(tag, dataTag.size()) != dataTag)
        return report(channel.callback, IO_READ_ERR, "read_datatag: read data tag failed\n");
    return IO_OK;
}

} // namespace solverfile
