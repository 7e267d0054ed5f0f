/*
 * Writes, reads and copies the data sets of a file. On disk a data set is two format characters
 * and a newline, its length, a start tag, the header, the values behind a data tag, an end tag and
 * the length again. write_dataset and copy_dataset append at file.endOfData, and enter the result
 * in the index and move that end once the bytes are written; abortWrite undoes a failed attempt.
 * Reading starts with the stream at the format characters and goes through the header to
 * read_blocked_data, which calls read_data block by block. Records of one item are handled as
 * arrays, those of several items are packed or written as lines.
 */
#include "io/DataSet.h"

#include "io/Compression.h"
#include "io/DataSetHeader.h"
#include "io/Structure.h"
#include "yol/Utilities/parallelFor.h"

#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstring>

namespace solverfile {

namespace {

constexpr char escape = 27;
constexpr std::string_view startTag = "*DATASET";
constexpr std::string_view endTag = "*ENDDATASET";
constexpr std::string_view crashTag = "*CRASH";
// Part of the file layout: reader and writer both decide by it whether a length stands in front of
// a block, and the file itself has no mark for that. Another value would make existing compressed
// files unreadable.
constexpr int64_t smallestCompressed = 100; // elements of an array, bytes of a block of records
constexpr int64_t largestShrinking = 1040;  // zlib makes nothing smaller than by this factor

// Bytes of one counted element; texts are counted by their characters.
int64_t elementBytes(const Structure::Item& item) {
    return item.type == ElementType::STRI ? 1 : elementSize(item.type);
}

// Tags are lines in formatted data sets and bare characters in binary ones.
int writeTag(const Channel& channel, std::string_view tag) {
    return trovwriteString(channel, tag);
}

int readTag(const Channel& channel, std::string& tag, size_t length) {
    tag.resize(length);
    return trovreadString(channel, tag);
}

// Writer and reader must get the same answer here, so it may depend only on the format, the
// structure and the number of records in the block. With one DBLE item of count 3, 33 records are
// 99 elements and stay plain, while 34 records are 102 and get a length in front. For several
// items the limit counts bytes: records of 24 bytes stay plain up to 4 and are compressed from 5.
bool isStoredCompressed(const Channel& channel, const Structure& structure, int64_t records) {
    if (!channel.format.isCompressible())
        return false;
    if (!structure.isSingle())
        return records * structure_sizes(structure, channel.format) >= smallestCompressed;
    const Structure::Item& item = structure.items[0];
    // True means that a length comes first, not that the values are compressed: for arrays the
    // length may be -1 with plain values behind it.
    return item.type != ElementType::STRI && channel.format.compressionLevel() > 0 &&
           records * item.count >= smallestCompressed;
}

// ---- one-item records: arrays

int writePlainArray(const Channel& channel, const Structure::Item& item, int64_t records, const IO_data& data) {
    const size_t count = records * item.count;
    switch (item.type) {
    case ElementType::STRI:
        // Strings are reached through their own entries in stringarray, so they go out one at a
        // time, item.count characters each.
        for (int64_t i = 0; i < records; ++i)
            if (const int code = trovwriteString(channel, {data.stringarray[i], static_cast<size_t>(item.count)}))
                return code;
        return IO_OK;
    case ElementType::CHAR:
        return trovwriteString(channel, {data.chararray, count});
    case ElementType::INTR:
        return trovwriteIntr(channel, {data.intrarray, count});
    case ElementType::REAL:
        return trovwriteReal(channel, {data.realarray, count});
    case ElementType::DBLE:
        return trovwriteDble(channel, {data.dblearray, count});
    case ElementType::LOGL:
        return trovwriteLogl(channel, {data.loglarray, count});
    }
    return IO_FORMAT_ERR;
}

int readPlainArray(const Channel& channel, const Structure::Item& item, int64_t records, IO_data& data) {
    const size_t count = records * item.count;
    switch (item.type) {
    case ElementType::STRI:
        for (int64_t i = 0; i < records; ++i) {
            const std::span<char> slot(data.stringarray[i], item.count);
            if (const int code = trovreadString(channel, slot))
                return code;
            // The terminator takes the last place of the slot, so an item of count 8 keeps at most
            // 7 characters of text.
            slot.back() = '\0';
        }
        return IO_OK;
    case ElementType::CHAR:
        return trovreadString(channel, {data.chararray, count});
    case ElementType::INTR:
        return trovreadIntr(channel, {data.intrarray, count});
    case ElementType::REAL:
        return trovreadReal(channel, {data.realarray, count});
    case ElementType::DBLE:
        return trovreadDble(channel, {data.dblearray, count});
    case ElementType::LOGL:
        return trovreadLogl(channel, {data.loglarray, count});
    }
    return IO_FORMAT_ERR;
}

// A zlib stream padded to whole elements; empty when it wouldn't be shorter than the array.
std::vector<char> compressArray(std::span<const char> bytes, int level, int64_t elementBytes) {
    std::vector<char> stream = gzip(bytes, level);
    // Rounds up to a multiple of the element size: a stream of 21 bytes with elements of 8 becomes
    // (21 + 7) / 8 * 8 = 24. The added zeros do no harm, as io_gunzip stops at the stream's own
    // end. An empty stream from a failed gzip stays empty, and the array is then written plain.
    stream.resize((stream.size() + elementBytes - 1) / elementBytes * elementBytes);
    // Compared after padding, since the padded length is what goes into the file. A stream exactly
    // as long as the array is kept.
    if (stream.size() > bytes.size())
        stream.clear();
    return stream;
}

// Writes an array in units of `unit` records. Several are compressed at once, then written in turn.
int writeCompressedArray(const Channel& channel, const Structure::Item& item, int64_t records, int64_t unit,
                         const IO_data& data) {
    // Bounds how many compressed units are in memory at the same time.
    constexpr int64_t unitsAtOnce = 64;
    const int64_t recordBytes = item.count * elementBytes(item);
    const char* const array = data.array(item.type);
    std::vector<std::vector<char>> streams(unitsAtOnce);
    // The last unit may be shorter than the others.
    const auto recordsOf = [&](int64_t begin) { return std::min(unit, records - begin); };

    for (int64_t batch = 0; batch < records; batch += unitsAtOnce * unit) {
        // Rounds up so that a short last unit counts. For 10000 records in units of 100 the first
        // batch has 64 units and the second (3600 + 99) / 100 = 36.
        const int64_t units = std::min(unitsAtOnce, (records - batch + unit - 1) / unit);
        // Workers touch different entries of `streams` and leave the channel alone, so no lock is
        // needed. Writing waits for the loop below, which keeps the units in file order.
        yol::parallelFor(units, 1, [&](size_t first, size_t last) {
            for (size_t i = first; i < last; ++i) {
                const int64_t begin = batch + static_cast<int64_t>(i) * unit;
                const size_t size = recordsOf(begin) * recordBytes;
                streams[i] = compressArray({array + begin * recordBytes, size}, channel.format.compressionLevel(),
                                           elementBytes(item));
            }
        });
        for (int64_t i = 0; i < units; ++i) {
            const int64_t begin = batch + i * unit;
            const std::span<const char> bytes(array + begin * recordBytes, recordsOf(begin) * recordBytes);
            // Three forms can follow. A unit under the limit is bare bytes with no length, a
            // compressed one is its length and stream, and one that didn't shrink is -1 and its
            // bytes. readers tell the first form from the others by calling isStoredCompressed
            // with the same record count.
            const bool isLongEnough = recordsOf(begin) * item.count >= smallestCompressed;
            int code = IO_OK;
            if (isLongEnough && !streams[i].empty())
                code = write_compressed_data(channel, streams[i]);
            else if (isLongEnough)
                code = trovwriteOffset(channel, -1);
            if (!code && (!isLongEnough || streams[i].empty()))
                code = writeBytes(channel, bytes, "write_compressed_dataarray");
            if (code)
                return code;
        }
    }
    return IO_OK;
}

int readCompressedArray(const Channel& channel, const Structure::Item& item, int64_t records, IO_data& data) {
    int64_t length = 0;
    if (const int code = readChunkLength(channel, length, "read_compressed_dataarray"))
        return code;
    // -1 is the one negative length that readChunkLength lets through.
    if (length < 0)
        return readPlainArray(channel, item, records, data);
    std::vector<char> stream(length);
    if (const int code = readBytes(channel, stream, "compressed_dataarray"))
        return code;
    const size_t count = records * item.count;
    const std::span<char> array(data.array(item.type), count * elementBytes(item));
    if (const int code = io_gunzip(channel.callback, stream, array))
        return report(channel.callback, code, "read_compressed_dataarray: decompression failed");
    // The stream holds the bytes in the order of the machine that wrote them, so they can be
    // swapped only after expansion.
    if (!channel.format.isNative())
        reverseBytes(array.data(), count, elementBytes(item));
    return IO_OK;
}

// ---- records of several items

// Calls fn(item, array index) for each item of each record; the elements of one type follow one another.
template <class F>
int forEachItem(const Structure& structure, int64_t records, F fn) {
    // Each element type has an array of its own, hence one running index per type. With items of 3
    // DBLE and 2 INTR, the second record starts at DBLE index 3 and INTR index 2. A string takes
    // one entry whatever its count, while CHAR items advance by their characters.
    int64_t next[elementTypes] = {};
    for (int64_t record = 0; record < records; ++record)
        for (const Structure::Item& item : structure.items) {
            int64_t& index = next[static_cast<int>(item.type)];
            // A nonzero code stops the walk at once and becomes the result.
            if (const int code = fn(item, index))
                return code;
            index += item.type == ElementType::STRI ? 1 : item.count;
        }
    return IO_OK;
}

std::string realText(double value) {
    char text[32];
    // Gives 12 significant digits, so a DBLE doesn't generally survive a formatted file bit for
    // bit. The longest form, such as -1.12345678901E+308, has 19 characters and fits the buffer.
    // The padding in front is removed again by parseElement.
    std::snprintf(text, sizeof text, "%20.11E", value);
    return text;
}

std::string elementText(const IO_data& data, ElementType type, int64_t index) {
    switch (type) {
    case ElementType::INTR:
        return std::to_string(data.intrarray[index]);
    case ElementType::REAL:
        return realText(data.realarray[index]);
    case ElementType::DBLE:
        return realText(data.dblearray[index]);
    // LOGL is stored as a single character. Text items don't come this way, as
    // writeFormattedRecords handles them through textOf.
    default:
        return {data.loglarray[index]};
    }
}

bool isTextItem(const Structure::Item& item) {
    return item.type == ElementType::STRI || item.type == ElementType::CHAR;
}

// The characters of a text item in its array.
char* textOf(const IO_data& data, const Structure::Item& item, int64_t index) {
    return item.type == ElementType::STRI ? data.stringarray[index] : data.chararray + index;
}

int writeFormattedRecords(const Channel& channel, const Structure& structure, int64_t records, const IO_data& data) {
    std::string lines;
    forEachItem(structure, records, [&](const Structure::Item& item, int64_t index) {
        // forEachItem passes the items by reference, so the address tells where a record begins.
        // The newline goes in front of each record but the first, and the last line is closed
        // after the walk.
        if (&item == &structure.items[0] && !lines.empty())
            lines += '\n';
        if (isTextItem(item)) {
            // Text is cut at the first NUL, newline or escape, because the latter two would break
            // the line or the field for the reader. The explicit length 3 is needed since the set
            // itself begins with a NUL. An item of 8 characters holding "ab" and NULs is written
            // as "ab" and the escape.
            const std::string_view text(textOf(data, item, index), item.count);
            (lines += text.substr(0, text.find_first_of(std::string_view("\0\n\x1b", 3)))) += escape;
        } else {
            for (int i = 0; i < item.count; ++i)
                (lines += elementText(data, item.type, index + i)) += escape;
        }
        return 0;
    });
    lines += '\n';
    return writeBytes(channel, lines, "write_fmt_structure");
}

// Takes the next field of a record's line, which ends with an escape character.
std::string_view takeField(std::string_view& line) {
    // If no escape is left, the field is the rest of the line. On an exhausted line the field is
    // empty: a number then fails to parse, and a text becomes all NULs.
    const size_t end = std::min(line.find(escape), line.size());
    std::string_view field = line.substr(0, end);
    line.remove_prefix(std::min(end + 1, line.size()));
    return field;
}

bool parseElement(std::string_view field, IO_data& data, ElementType type, int64_t index) {
    // from_chars accepts neither leading blanks nor a plus sign. A field of nothing else becomes
    // empty, which is an error for numbers.
    field.remove_prefix(std::min(field.find_first_not_of(" +"), field.size()));
    const auto parse = [&](auto& value) {
        // Just the start of the field has to be a number: "12abc" gives 12. A value out of the
        // type's range is refused.
        return std::from_chars(field.data(), field.data() + field.size(), value).ec == std::errc();
    };
    switch (type) {
    case ElementType::INTR:
        return parse(data.intrarray[index]);
    case ElementType::REAL:
        return parse(data.realarray[index]);
    case ElementType::DBLE:
        return parse(data.dblearray[index]);
    default:
        data.loglarray[index] = field.empty() ? '\0' : field[0];
        return true;
    }
}

int readFormattedRecords(const Channel& channel, const Structure& structure, int64_t records, IO_data& data) {
    std::string line;
    // Views the text in `line`, so it must be set again after each readLine.
    std::string_view rest;
    return forEachItem(structure, records, [&](const Structure::Item& item, int64_t index) -> int {
        // One record is one line, read when its first item comes up; the remaining items take
        // their fields from what is left of it.
        if (&item == &structure.items[0]) {
            if (!readLine(channel.stream, line, structure_sizes(structure, channel.format)))
                return report(channel.callback, IO_READ_ERR, "read_data: read data failed\n");
            rest = line;
            if (rest.find(escape) == std::string_view::npos)
                return report(channel.callback, IO_PARSE_ERR,
                              "read_data: no string terminator to seperate different data\n");
        }
        if (isTextItem(item)) {
            const std::string_view field = takeField(rest).substr(0, item.count);
            char* const text = textOf(data, item, index);
            // Restores what writeFormattedRecords cut off by filling up with NULs to the item's
            // count. A text that uses the full count has no terminator.
            std::fill(std::copy(field.begin(), field.end(), text), text + item.count, '\0');
            return IO_OK;
        }
        for (int i = 0; i < item.count; ++i)
            if (const std::string_view field = takeField(rest); !parseElement(field, data, item.type, index + i))
                return report(channel.callback, IO_PARSE_ERR, "read_fmt_structure: \"%s\" is not a number", field);
        return IO_OK;
    });
}

// Gathers the values from the arrays of their types into consecutive records, so items of 3 DBLE
// and 2 INTR alternate in the block. The bytes are copied as they are in memory, which relies on
// write_dataset having made the format native.
int writeBinaryRecords(const Channel& channel, const Structure& structure, int64_t records, const IO_data& data) {
    std::vector<char> block(records * structure_sizes(structure, channel.format));
    char* packed = block.data();
    forEachItem(structure, records, [&](const Structure::Item& item, int64_t index) {
        const size_t size = item.count * elementBytes(item);
        packed = std::copy_n(data.array(item.type) + index * elementSize(item.type), size, packed);
        return 0;
    });
    if (!isStoredCompressed(channel, structure, records))
        return writeBytes(channel, block, "write_data");
    // Unlike arrays, these blocks have no plain fallback: above the limit the stream is written
    // even if it is longer than the block. readBinaryRecords therefore treats a length of -1 as an
    // error.
    return write_compressed_data(channel, gzip(block, channel.format.compressionLevel()));
}

int readBinaryRecords(const Channel& channel, const Structure& structure, int64_t records, IO_data& data) {
    std::vector<char> block(records * structure_sizes(structure, channel.format));
    if (isStoredCompressed(channel, structure, records)) {
        int64_t length = 0;
        if (const int code = readChunkLength(channel, length, "read_unfmt_structure"))
            return code;
        if (length < 0)
            return report(channel.callback, IO_COMPRESSION_ERR,
                          "read_unfmt_structure: invalid input or output buffer too small\n");
        std::vector<char> stream(length);
        if (const int code = readBytes(channel, stream, "read_unfmt_structure"))
            return code;
        // The block has exactly the size of the requested records, so a count other than the one
        // used for writing fails here.
        if (const int code = io_gunzip(channel.callback, stream, block))
            return report(channel.callback, code, "read_unfmt_structure: error decompressing data");
    } else if (const int code = readBytes(channel, block, "read_unfmt_structure")) {
        return report(channel.callback, code, "read_unfmt_structure: read data failed\n");
    }
    const char* packed = block.data();
    return forEachItem(structure, records, [&](const Structure::Item& item, int64_t index) {
        const size_t size = item.count * elementBytes(item);
        char* const values = data.array(item.type) + index * elementSize(item.type);
        // Items follow one another in the block without regard to alignment, so their bytes are
        // copied rather than read through a typed pointer.
        std::memcpy(values, packed, size);
        packed += size;
        // Swapping has to be done item by item, because element sizes differ within a record. Text
        // has no byte order.
        if (!channel.format.isNative() && !isTextItem(item))
            reverseBytes(values, item.count, elementSize(item.type));
        return 0;
    });
}

// ---- data areas

// Parses the type and checks that the arrays hold the records.
int prepare(const Channel& channel, int64_t records, std::string_view type, IO_data& data, Structure& structure,
            const char* routine) {
    if (type.empty())
        return report(channel.callback, IO_PARSE_ERR, "%s: datatype string is null\n", routine);
    if (const int code = parseStructure(channel.callback, type, structure))
        return report(channel.callback, code, "%s: parseStructure failed\n", routine);
    if (!channel.format.isValid())
        return report(channel.callback, IO_FORMAT_ERR, "Bad format string in %s", routine);
    return check_memory(channel.callback, records, type, data);
}

int writeUnits(const Channel& channel, int64_t records, int64_t unit, std::string_view type, IO_data& data) {
    Structure structure;
    if (const int code = prepare(channel, records, type, data, structure, "write_data"))
        return code == IO_MEMORY_ERR ? report(channel.callback, code, "write_data: checkdata failed\n") : code;
    // The first unit decides for the whole array. If it is below the limit, so is each later unit,
    // which can't be longer, and everything is written plain with no lengths. Otherwise
    // writeCompressedArray judges the units one by one, since the last may still be too short.
    if (structure.isSingle())
        return isStoredCompressed(channel, structure, std::min(records, unit))
                   ? writeCompressedArray(channel, structure.items[0], records, unit, data)
                   : writePlainArray(channel, structure.items[0], records, data);
    const auto write = channel.format.isText() ? writeFormattedRecords : writeBinaryRecords;
    // The write functions count from index 0 of what they are given, so a view is moved along the
    // arrays block by block while the caller's `data` keeps its place.
    IO_data view;
    iodata_view(view, data);
    for (int64_t begin = 0; begin < records; begin += unit) {
        const int64_t count = std::min(unit, records - begin);
        if (const int code = write(channel, structure, count, view))
            return code;
        move_datapoints(view, structure, count);
    }
    return IO_OK;
}

// Memory for the values is taken before they are read, so a damaged record count must not pass: the rest of the file
// has to be able to hold that much.
int checkRecordCount(const Channel& channel, const IO_header& header, const Structure& structure) {
    // A lower bound for the bytes of one record, so good files aren't refused. In text an element,
    // or an item of a longer record, takes at least one character. The maximum with 1 also keeps
    // the division below from a zero divisor.
    int64_t smallestRecord = 0;
    if (channel.format.isText())
        smallestRecord = std::max<int64_t>(1, structure.isSingle() ? structure.items[0].count : structure.items.size());
    else if (structure.isSingle())
        smallestRecord = structure.items[0].count * elementBytes(structure.items[0]);
    else
        smallestRecord = structure_sizes(structure, channel.format);
    // With 1000 bytes left, a compressible format may expand to 1040000 bytes, which allows 43333
    // records of 24 bytes.
    const int64_t room = bytesLeft(channel.stream) * (channel.format.isCompressible() ? largestShrinking : 1);
    // Dividing the room avoids the product of record count and record size, which a damaged count
    // could make overflow.
    if (*header.nstrct <= room / smallestRecord)
        return IO_OK;
    return report(channel.callback, IO_BAD_FILE, "read_blocked_data: the file is too short for %d records of %s",
                  *header.nstrct, header.istrct);
}

int writeBlock(const Channel& channel, IO_header& header, IO_data& data, const IifHandle& file, int64_t& length) {
    // The length field comes after the three bytes of formatBytes. The position is kept because
    // the field is written twice.
    const int64_t lengthPosition = file.endOfData + 3;
    const char formatBytes[] = {channel.format.letter, channel.format.level, '\n'};
    if (!seekTo(file.stream, file.endOfData))
        return trovsystemErr(file.callback, IO_SEEK_ERR, "write_dataset: (can't go to the dataset location) syserr:");
    if (writeBytes(channel, formatBytes, "write_dataset"))
        return report(file.callback, IO_WRITE_ERR, "write_dataset: (can't write the format string) syserr:");
    // The length stays 0 until everything else is in the file: what a reader finds after a crash.
    if (const int code = trovwriteOffset(channel, 0))
        return report(file.callback, code, "write_dataset: can't write dataset length\n");
    // The length counts from here, so it covers the tags, the header and the values but neither
    // the format characters nor the length fields.
    const int64_t start = tellPosition(file.stream);
    if (const int code = writeTag(channel, startTag))
        return report(file.callback, code, "write_dataset: can't write dataset tag\n");
    if (const int code = write_header(channel, header))
        return report(file.callback, code, "write_dataset: can't write dataset header\n");
    const int64_t records = *header.nstrct;
    if (records > 0) {
        if (const int code = write_datatag(channel))
            return report(file.callback, code, "write_dataset: can't write datatag\n");
        // A compressible data set is split by the block factor that write_header has just stored,
        // and read_blocked_data splits it by the same number. Other formats are written as one
        // block.
        const int64_t unit = channel.format.isCompressible() ? *header.blockfactor : records;
        if (const int code = writeUnits(channel, records, unit, header.istrct, data))
            return report(file.callback, code, "write_dataset: can't write dataset data\n");
    }
    if (const int code = writeTag(channel, endTag))
        return report(file.callback, code, "write_dataset: can't write dataset end tag\n");
    const int64_t end = tellPosition(file.stream);
    length = end - start;
    if (const int code = trovwriteOffset(channel, length))
        return report(file.callback, code, "write_dataset: can't write dataset length\n");
    // The crash tag lies behind the data set and isn't part of its length. The next data set
    // starts at endOfData, which doesn't include the tag, and so overwrites it. Flushing before
    // the seek hands the contents over ahead of the length that declares them complete.
    if (writeTag(channel, crashTag) || std::fflush(file.stream) != 0)
        return trovsystemErr(file.callback, IO_WRITE_ERR, "write_dataset: can't write file end tag\n");
    if (!seekTo(file.stream, lengthPosition) || trovwriteOffset(channel, length) || std::fflush(file.stream) != 0)
        return trovsystemErr(file.callback, IO_WRITE_ERR, "write_dataset: can't write dataset length\n");
    return IO_OK;
}

// Takes back a data set that couldn't be written.
void abortWrite(const Channel& channel, const IifHandle& file) {
    trace("write_dataset aborting");
    // endOfData hasn't moved yet, so it still marks the end of the last complete data set. The tag
    // is flushed before ftruncate, which works on the descriptor and knows nothing of stdio's
    // buffer. The cut comes right behind the tag, and the final seek puts the stream where the
    // next data set goes.
    if (!seekTo(file.stream, file.endOfData) || writeTag(channel, crashTag) || std::fflush(file.stream) != 0 ||
        ftruncate(fileno(file.stream), tellPosition(file.stream)) != 0 || !seekTo(file.stream, file.endOfData))
        trace("write_dataset abort: can't write file end tag\n");
}

} // namespace

int write_dataset(Format format, IO_header& header, IO_data& data, IifHandle& file) {
    constexpr int64_t largestNarrow = 1610612736; // bytes; the length fields of narrow formats end at 2 GiB
    // This has to happen before the first byte is written, as the letter decides how wide the
    // length fields are. Switching at 1.5 GiB leaves 512 MiB for what is written besides the
    // values.
    if (format.hasNarrowLengths() && iodata_size(data) > largestNarrow)
        format.letter = 'L';
    // Values are partly written straight from memory, so the format stored in the file has to name
    // this machine's byte order.
    if (const int code = iofmt_make_native(file.callback, format))
        return code;
    if (!format.isWritable())
        return report(file.callback, IO_FORMAT_ERR, "write_dataset: nothing can be written in format %c%c",
                      format.letter, format.level);
    // The header carries the block factor to the reader, so it is settled before writeBlock. It is
    // also the step of the block loops, which wouldn't advance with 0.
    if (format.isCompressible() && *header.blockfactor <= 1)
        *header.blockfactor = standardBlockFactor;
    if (const int code = dropStoredIndex(file))
        return code;
    const Channel channel = file.channel(format);
    int64_t length = 0;
    // On failure neither the index nor endOfData has changed, and the first error is returned
    // whatever happens while aborting.
    if (const int code = writeBlock(channel, header, data, file, length)) {
        abortWrite(channel, file);
        return code;
    }
    // Must come before endOfData moves on, since its old value is where this data set begins.
    file.index.insert({header.what, header.where, *header.when, length, file.endOfData});
    const int64_t lengthField = format.isText() ? file.offsetWidth + 1 : format.hasWideLengths() ? 8 : 4;
    // Three format bytes, a length field at either end and the counted part. With 8-byte fields
    // and a length of 500 this is 3 + 16 + 500 = 519; with 4-byte fields it is 511. In text a
    // field is offsetWidth characters and a newline.
    file.endOfData += 3 + 2 * lengthField + length;
    return seekTo(file.stream, file.endOfData)
               ? static_cast<int>(IO_OK)
               : trovsystemErr(file.callback, IO_SEEK_ERR,
                               "write_dataset: (can't go to the end of the dataset) syserr:");
}

int write_data(const Channel& channel, int64_t records, std::string_view type, IO_data& data) {
    // The unit equals the record count, so the values form a single block.
    return records > 0 ? writeUnits(channel, records, records, type, data) : static_cast<int>(IO_OK);
}

// Reads one block. For compressible formats `records` must be the count with which the block was
// written, because both its size and the question whether a length precedes it follow from that.
int read_data(const Channel& channel, int64_t records, std::string_view type, IO_data& data) {
    if (records <= 0)
        return IO_OK;
    Structure structure;
    if (const int code = prepare(channel, records, type, data, structure, "read_data"))
        return code;
    if (!structure.isSingle())
        return (channel.format.isText() ? readFormattedRecords : readBinaryRecords)(channel, structure, records, data);
    const auto read = isStoredCompressed(channel, structure, records) ? readCompressedArray : readPlainArray;
    return read(channel, structure.items[0], records, data);
}

// Expects the stream at the format characters and leaves it behind the start tag, where the header
// begins.
int read_located_dataset_start(IifHandle& file, Format& format) {
    char start[3];
    const size_t count = std::fread(start, 1, sizeof start, file.stream);
    if (count < sizeof start)
        return trovsystemErr(file.callback, IO_READ_ERR,
                             "read_located_dataset_start: short read %d reading dataset format", count);
    format = {start[0], start[1]};
    if (!format.isValid() || format.isMarker())
        return report(file.callback, IO_READ_ERR,
                      "read_located_dataset_start: the data set location is incorrect (invalid format char '%c'\n",
                      format.letter);
    const Channel channel = file.channel(format);
    int64_t length = 0;
    if (const int code = trovreadOffset(channel, length))
        return report(file.callback, code, "read_located_dataset_start: can't read data set length\n");
    // Zero is what writeBlock leaves in the field until the data set is complete, so an
    // interrupted one is refused here.
    if (length <= 0 || length > bytesLeft(file.stream))
        return report(file.callback, IO_BAD_FILE, "read_located_dataset_start: bad dataset length %I64d", length);
    std::string tag;
    if (const int code = readTag(channel, tag, startTag.size()))
        return report(file.callback, code, "read_located_dataset_start: can't read data set tag\n");
    return IO_OK;
}

int read_located_dataset_as(IifHandle& file, IO_header& header, IO_data& data, std::string_view wantedType,
                            Format* formatOut) {
    const std::string wanted(wantedType); // it may stand in the header, which is about to be read
    Format format;
    if (const int code = read_located_dataset_start(file, format))
        return report(file.callback, code, "read_located_dataset_as: can't read data set start block\n");
    if (formatOut)
        *formatOut = format;
    const Channel channel = file.channel(format);
    if (const int code = read_header(channel, header))
        return report(file.callback, code, "read_located_dataset_as: can't read data set header\n");
    // Must be decided before read_datatag, because writeBlock leaves out the data tag when there
    // are no records. The end tag isn't read in this case.
    if (*header.nstrct <= 0) // no values: the counts say so
        return check_memory(file.callback, 0, header.istrct, data);
    if (const int code = read_datatag(channel))
        return report(file.callback, code, "read_located_dataset_as: read_datatag failed\n");
    if (const int code = read_blocked_data(channel, header, data, wanted))
        return code;
    std::string tag;
    if (const int code = readTag(channel, tag, endTag.size()))
        return report(file.callback, code, "read_located_dataset_as: can't read data set end tag, error %d\n", code);
    // Values read with a wrong size or count would leave the stream at another place, which this
    // comparison brings to light.
    if (tag != endTag)
        return report(file.callback, IO_PARSE_ERR,
                      "read_located_dataset_as: bad data set end tag: expected *ENDDATASET got \"%s\"\n", tag);
    return IO_OK;
}

int read_blocked_data(const Channel& channel, const IO_header& header, IO_data& data, std::string_view wantedType) {
    const std::string_view stored = header.istrct;
    const std::string_view wanted = wantedType.empty() ? stored : wantedType;
    const int64_t records = *header.nstrct;
    Structure structure;
    if (const int code = parseStructure(channel.callback, stored, structure))
        return report(channel.callback, code, "read_located_dataset_as: parse of actual structure failed\n");
    if (const int code = checkRecordCount(channel, header, structure))
        return code;
    bool converts = false;
    IO_data temporary;
    // A call for 0 records moves no values: it finds out whether the types are compatible and
    // whether values need converting. Types may be spelled differently and still need none, and
    // are then read straight into the caller's arrays.
    if (wanted != stored)
        if (const int code = convert_data(channel.callback, 0, stored, wanted, &converts, temporary, data))
            return report(channel.callback, code, "read_located_dataset_as: data not compatible with conversion");
    if (const int code = check_memory(channel.callback, records, wanted, data)) {
        trace("Not enough memory to read %d records of %s\n", records, wanted);
        return code;
    }

    // Plain arrays can be read in any portions, plain records of several items only as the one block that they are.
    int64_t unit = records;
    // Compressed blocks can't be entered in the middle, so the step must be the block factor
    // stored in the header.
    if (channel.format.isCompressible())
        unit = *header.blockfactor;
    else if (converts && structure.isSingle())
        unit = standardBlockFactor;
    Structure wantedStructure;
    parseStructure(channel.callback, wanted, wantedStructure);
    IO_data view;
    iodata_view(view, data);
    int code = IO_OK;
    // Errors end the loop through `code` instead of returning, so that the temporary arrays are
    // freed below.
    for (int64_t begin = 0; begin < records && !code; begin += unit) {
        const int64_t count = std::min(unit, records - begin);
        if (converts) {
            // The temporary arrays take one portion in the stored type, and convert_data puts it
            // into the caller's arrays through the view. They are sized in each pass, as the last
            // portion may be shorter.
            check_memory(channel.callback, count, stored, temporary);
            code = iodata_alloc_arrays(channel.callback, temporary);
            if (!code)
                code = read_data(channel, count, stored, temporary);
            if (!code)
                code = convert_data(channel.callback, count, stored, wanted, nullptr, temporary, view);
        } else {
            code = read_data(channel, count, stored, view);
        }
        // The view runs over the caller's arrays, so it moves by the wanted structure, whose types
        // can differ from the stored ones.
        move_datapoints(view, wantedStructure, count);
    }
    iodata_free_arrays(temporary);
    return code ? report(channel.callback, code, "read_blocked_data: read_data_block failed\n") : code;
}

namespace {

int copyBytes(const Channel& from, const Channel& to, int64_t count) {
    constexpr int64_t largestBlock = 16777216;
    // The clamp also turns a negative count into an empty block; the loop is then skipped and the
    // result is IO_OK.
    std::vector<char> block(std::clamp<int64_t>(count, 0, largestBlock));
    // The step subtracts the size that the body has just given the block. 40 MiB are copied as 16,
    // 16 and 8 MiB.
    for (; count > 0; count -= static_cast<int64_t>(block.size())) {
        block.resize(std::min<int64_t>(count, largestBlock));
        if (readBytes(from, block, "copy_dataset"))
            return report(from.callback, IO_READ_ERR, "copy_dataset: read remaining data failed");
        if (writeBytes(to, block, "copy_dataset"))
            return report(to.callback, IO_WRITE_ERR, "copy_dataset: write data block failed");
    }
    return IO_OK;
}

// Adds a data set of this header to the file. `from` stands behind its own header, with `rest` bytes to come.
int writeCopy(const Channel& from, const Channel& to, std::span<const char> start, const IO_header& header,
              int64_t rest, IifHandle& file) {
    if (!seekTo(file.stream, file.endOfData))
        return trovsystemErr(file.callback, IO_SEEK_ERR, "copy_dataset: (seek index location) syserr:");
    // The format characters are taken over unchanged, since the values behind them are copied
    // undecoded and keep their byte order and compression. As in writeBlock, the length is 0 until
    // the copy is complete.
    if (writeBytes(to, start, "copy_dataset") || trovwriteOffset(to, 0))
        return report(file.callback, IO_WRITE_ERR, "copy_dataset: writing data length failed\n");
    const int64_t begin = tellPosition(file.stream);
    if (const int code = writeTag(to, startTag))
        return report(file.callback, code, "write_dataset: can't write dataset tag\n");
    if (const int code = write_header(to, header))
        return report(file.callback, code, "copy_dataset: error writing header\n");
    // The remaining bytes include the source's end tag, so none is written here.
    if (const int code = copyBytes(from, to, rest))
        return code;
    // Measured anew, because the header has a new name and may differ in size from the one in the
    // source.
    const int64_t length = tellPosition(file.stream) - begin;
    if (trovwriteOffset(to, length) || std::fflush(file.stream) != 0)
        return report(file.callback, IO_WRITE_ERR, "copy_dataset: writing data length failed\n");
    // Taken before the seek back to the first length field, as it becomes the new endOfData.
    const int64_t end = tellPosition(file.stream);
    if (!seekTo(file.stream, file.endOfData + static_cast<int64_t>(start.size())) || trovwriteOffset(to, length) ||
        std::fflush(file.stream) != 0)
        return trovsystemErr(file.callback, IO_SEEK_ERR, "copy_dataset: (seek starting dslength location) syserr:");
    file.index.insert({header.what, header.where, *header.when, length, file.endOfData});
    file.endOfData = end;
    return IO_OK;
}

} // namespace

// The source stream has to stand at the data set's format characters. Only the header is decoded
// and written again under the new name; the values pass through as bytes.
int copy_dataset(std::string_view what, std::string_view where, int32_t when, IifHandle& destination,
                 IifHandle& source) {
    char start[3];
    if (readBytes(source.channel('u'), start, "copy_dataset"))
        return report(source.callback, IO_READ_ERR, "copy_dataset: (read format) syserr:");
    const Format format(start[0], start[1]);
    // A marker isn't a data set: there is nothing to copy, and this counts as success.
    if (format.isMarker())
        return IO_OK;
    if (!format.isValid())
        return report(source.callback, IO_READ_ERR,
                      "copy_dataset: the source data set location is incorrect: bad format type in %c%c", format.letter,
                      format.level);
    const Channel from = source.channel(format);
    int64_t length = 0;
    if (const int code = trovreadOffset(from, length))
        return report(source.callback, code, "copy_dataset: reading data length failed\n");
    // Fixed while the stream stands right behind the length field, where the counted part begins.
    // Once the header has been read, the distance from there to `end` is what is left to copy.
    const int64_t end = tellPosition(source.stream) + length;
    if (length <= 0 || length > bytesLeft(source.stream))
        return report(source.callback, IO_BAD_FILE, "copy_dataset: bad dataset length %I64d", length);
    std::string tag;
    if (const int code = readTag(from, tag, startTag.size()))
        return report(source.callback, code, "copy_dataset: can't read data set tag\n");
    if (tag != startTag)
        return report(source.callback, IO_OK, "copy_dataset: bad data set tag %s\n", tag);
    IO_header header;
    if (const int code = read_header(from, header))
        return report(source.callback, code, "copy_dataset: error reading header\n");
    trace("Copying dataset %s:%s:%d to %s:%s:%d", header.what, header.where, *header.when, what, where, when);
    header.setName(what, where, when);

    if (const int code = dropStoredIndex(destination))
        return code;
    const Channel to = destination.channel(format);
    const int code = writeCopy(from, to, start, header, end - tellPosition(source.stream), destination);
    // The destination's index and endOfData are still as they were before the call, which is what
    // abortWrite builds on.
    if (code)
        abortWrite(to, destination);
    return code;
}

int copy_all_ds(IifHandle& destination, IifHandle& source, CopyWhen which) {
    // Must come before the loop, which skips the entries marked invalid here.
    source.index.invalidateSuperseded();
    for (const DatasetLocation& entry : source.index.entries()) {
        if (!entry.isValid || (which == CopyWhen::zeroOnly && entry.when != 0))
            continue;
        // Compressing maps values above 1 to 1 and leaves the others alone: 0 stays 0 and 7
        // becomes 1.
        const int32_t when = which == CopyWhen::compress ? std::min(entry.when, 1) : entry.when;
        // Needed for each entry, as copy_dataset starts wherever the source stream stands.
        if (!seekTo(source.stream, entry.location))
            return trovsystemErr(source.callback, IO_SEEK_ERR, "copy_all_ds: (tell the indexlocation) syserr:");
        // The first failure ends the run, and data sets copied before it stay in the destination.
        if (const int code = copy_dataset(entry.what, entry.where, when, destination, source))
            return report(source.callback, code, "copy_all_ds: copy_dataset failed on %s/%s/%d", entry.what,
                          entry.where, entry.when);
    }
    return IO_OK;
}

} // namespace solverfile
