/*
 * Keeps the in-memory index of a solver file in step with the data sets on disk. create_indextable
 * loads the index stored behind the data; recreate_indextable does without it and walks the blocks
 * with IndexRebuilder, relying on the length recorded before and after a data set. A complete
 * stored index, or the walk, sets file.endOfData, which is where write_index puts the index.
 * Searches and deletions work on index slots and, where file.state is 'w', also mark data sets as
 * deleted in the file. Those keep their length fields, so a later walk can step over them.
 */
#include "io/FileIndex.h"

#include "io/DataSetHeader.h"

#include <unistd.h>

#include <algorithm>
#include <cstring>

namespace solverfile {

namespace {

constexpr int tagLength = 8; // of "*DATASET"
constexpr std::string_view indexStart = "*INDEX";
constexpr std::string_view indexEnd = "*ENDINDEX";
const ErrorCallback silent;

// Walks through a file from data set to data set.
class IndexRebuilder {
  public:
    explicit IndexRebuilder(IifHandle& file) : file_(file), size_(fileSize(file.stream)) {}

    // Each turn takes one block at position_, and the methods below move position_ behind a
    // complete one. Since endOfData is set before the block is examined, an unfinished or bad
    // block leaves it at that block's start. Fewer than three bytes left count as the end of the
    // file.
    int run() {
        while (!isFinished_) {
            file_.endOfData = position_;
            char start[3];
            if (!seekTo(file_.stream, position_))
                return report(file_.callback, IO_SEEK_ERR, "recreate_indextable: fseek failed\n");
            if (std::fread(start, 1, sizeof start, file_.stream) < sizeof start) {
                // An index that ends the file isn't data: with data up to byte 500 and an index
                // from 500 to 700, endOfData goes back from 700 to 500. Had another data set
                // followed at 700, indexAtEnd_ would have been reset below.
                if (indexAtEnd_ >= 0)
                    file_.endOfData = indexAtEnd_;
                return IO_OK;
            }
            indexAtEnd_ = -1;
            if (const int code = takeBlock(start))
                return code;
        }
        return IO_OK;
    }

  private:
    // Markers must be tested first, because isValid() accepts their letters as well. write_index
    // puts a format before "*INDEX", so that tag is met in takeDataSet, and "*IN" at the start of
    // a block means the information block.
    int takeBlock(const char (&start)[3]) {
        const Format format(start[0], start[1]);
        if (format.isMarker())
            return skipDeleted(format);
        if (format.isValid())
            return takeDataSet(format);
        const std::string_view text(start, sizeof start);
        if (text == "*IN")
            return skipInformation();
        if (text == "*CR")
            return takeCrashTag();
        return badFile(text);
    }

    int badFile(std::string_view found) {
        return report(file_.callback, IO_BAD_FILE,
                      "recreate_indextable: Bad file: expected dataset, index or end, got \"%s\" at byte %I64d\n",
                      found, position_);
    }

    // Both length fields of a data set, where `position` is that of the first one; false when they disagree.
    bool readLengths(Format format, int64_t position, int64_t& first, int64_t& last) {
        // Lengths that are zero, negative or larger than the file are refused before seeking by
        // them. On success the stream stands behind the second field, which is where skipDeleted
        // takes the next block's position from.
        const Channel channel{silent, format, file_.stream, file_.offsetWidth};
        first = last = 0;
        if (!seekTo(file_.stream, position) || trovreadOffset(channel, first) || first <= 0 || first > size_ ||
            !seekBy(file_.stream, first) || trovreadOffset(channel, last))
            return false;
        return first == last;
    }

    // A marker that kept the format tells how the length fields are encoded. Otherwise big-endian,
    // little-endian and text are tried in turn until both fields agree; no further trial follows,
    // so the stream stays behind the right field.
    int skipDeleted(Format marker) {
        const int64_t lengthPosition = position_ + 3;
        int64_t first = 0;
        int64_t last = 0;
        if (const auto format = formatBeforeDeletion(marker)) {
            if (!readLengths(*format, lengthPosition, first, last))
                return report(file_.callback, IO_BAD_FILE,
                              "recreate_indextable: Bad file: final dataset length field %I64d is bad, or differs from "
                              "original dataset length field %I64d in deleted dataset with byte-order-specific format "
                              "%c%c\n",
                              last, first, format->letter, format->level);
        } else if (!readLengths('U', lengthPosition, first, last) && !readLengths('u', lengthPosition, first, last) &&
                   !readLengths('F', lengthPosition, first, last)) {
            return report(file_.callback, IO_BAD_FILE,
                          "recreate_indextable: Bad file: final dataset length field %I64d is bad, or differs from "
                          "original dataset length field %I64d in deleted dataset with old-style format %c%c\n",
                          last, first, marker.letter, marker.level);
        }
        position_ = tellPosition(file_.stream);
        return IO_OK;
    }

    // A block is three bytes with the format, a length, that many bytes beginning with the tag,
    // and the length again. With the tag at byte 11 and a length of 400, the second length is read
    // at byte 411. A data set enters the index only if both lengths agree; its location is
    // position_, the place of the format bytes, which delete_process_sub overwrites.
    int takeDataSet(Format format) {
        const Channel channel = file_.channel(format);
        int64_t length = 0;
        if (trovreadOffset({silent, format, file_.stream, file_.offsetWidth}, length))
            return endAtUnfinished("recreate_indextable: the file ends in a dataset length at offset %I64d: assuming "
                                   "interrupted write and terminating scan.");
        if (length < 0 || length > size_)
            return report(file_.callback, IO_FORMAT_ERR, "recreate_indextable: bad dataset length %I64d", length);
        const int64_t tagPosition = tellPosition(file_.stream);
        if (length == 0)
            return endAtUnfinished("recreate_indextable: dataset length of zero in dataset at offset %I64d: assuming "
                                   "interrupted write and terminating scan.");

        if (size_ - tagPosition < tagLength)
            return endAtUnfinished("recreate_indextable: the file ends in a starting tag at offset %I64d: assuming "
                                   "interrupted write and terminating scan.");
        char tag[tagLength] = {};
        readBytes(channel, tag, "recreate_indextable");
        // An index is handed on before the check against the file size, since a truncated index
        // merely ends the walk with a warning, whereas a data set reaching past the end is an
        // error.
        if (std::string_view(tag, tagLength).starts_with(indexStart))
            return skipIndex(channel, tagPosition, length);
        if (std::string_view(tag, tagLength) != "*DATASET")
            return report(file_.callback, IO_BAD_FILE, "recreate_indextable: can't find the starting tag\n");
        if (format.isText())
            std::getc(file_.stream); // the tag's line end
        if (tagPosition + length > size_)
            return report(file_.callback, IO_FORMAT_ERR, "recreate_indextable: bad dataset length %I64d", length);

        IO_header header;
        if (const int code = read_header(channel, header))
            return report(file_.callback, code, "recreate_indextable: read header failed\n");
        int64_t trailingLength = 0;
        if (!seekTo(file_.stream, tagPosition + length))
            return report(file_.callback, IO_SEEK_ERR, "recreate_indextable: fseek failed\n");
        const int code = trovreadOffset(channel, trailingLength);
        if (code || trailingLength != length)
            return report(file_.callback, code ? code : static_cast<int>(IO_BAD_FILE),
                          "recreate_indextable: error %d reading final dataset length for %s:%s:%d at offset %I64d\n",
                          code, header.what, header.where, *header.when, position_);
        DatasetLocation entry{header.what, header.where, *header.when, length, position_};
        if (isTracing())
            trace("%s", indexLine(entry));
        file_.index.insert(std::move(entry));
        position_ = tellPosition(file_.stream);
        return IO_OK;
    }

    // An interrupted write counts as the end of the data, not as a failure, hence IO_OK. position_
    // isn't moved, so endOfData stays at the start of this block and the data sets found before it
    // remain in the index.
    int endAtUnfinished(const char* message) {
        isFinished_ = true;
        return report(file_.callback, IO_OK, message, position_);
    }

    int skipIndex(const Channel& channel, int64_t tagPosition, int64_t length) {
        const int64_t closingLines = 2 * (file_.offsetWidth + 1); // its length again, and its position
        if (tagPosition + length + closingLines > size_) {
            isFinished_ = true;
            return report(file_.callback, IO_OK,
                          "recreate_indextable: warning: truncated (or bad) index data at end of file while rebuilding "
                          "index, file is corrupt but probably recoverable, continuing.  [%I64d + %I64d > %I64d]",
                          tagPosition, length, size_);
        }
        int64_t number = 0;
        if (!seekTo(file_.stream, tagPosition + length) || trovreadOffset(channel, number))
            return report(file_.callback, IO_READ_ERR,
                          "recreate_indextable: failed to read first offset from skipped index");
        if (trovreadOffset(channel, number))
            return report(file_.callback, IO_READ_ERR,
                          "recreate_indextable: failed to read second offset from skipped index");
        // Must be noted before position_ moves on: this is the start of the index, to which run()
        // returns endOfData if the file ends here.
        indexAtEnd_ = position_;
        position_ = tellPosition(file_.stream);
        return IO_OK;
    }

    int skipInformation() {
        constexpr int startLine = 6; // "*INFO" and its line end
        constexpr int endLine = 9;
        int64_t recordedSize = 0;
        if (!seekTo(file_.stream, position_ + startLine))
            return report(file_.callback, IO_SEEK_ERR, "recreate_indextable: fseek +IO_INFO failed");
        if (const int code = trovreadOffset(file_.channel('F'), recordedSize))
            return code;
        if (!seekBy(file_.stream, endLine))
            return report(file_.callback, IO_SEEK_ERR, "recreate_indextable: fseek +IO_ENDINFO failed");
        position_ = tellPosition(file_.stream);
        return IO_OK;
    }

    // The walk ends here whatever the tag turns out to be. position_ isn't moved, so endOfData
    // stays at the tag's start; a tag cut short by the end of the file is accepted without a
    // message.
    int takeCrashTag() {
        char tag[6];
        seekTo(file_.stream, position_);
        isFinished_ = true;
        if (std::fread(tag, 1, sizeof tag, file_.stream) < sizeof tag)
            return IO_OK;
        const std::string_view text(tag, sizeof tag);
        if (text != "*CRASH")
            return badFile(text);
        return report(file_.callback, IO_OK,
                      "recreate_indextable: warning: file was not closed correctly, data may be inconsistent");
    }

    IifHandle& file_;
    int64_t size_;
    int64_t position_ = 0;
    int64_t indexAtEnd_ = -1; // a stored index behind which nothing has come yet
    bool isFinished_ = false;
};

// Overwrites a data set's format with the marker of deleted ones; the rest stays.
int delete_process_sub(IifHandle& file, int64_t location) {
    char start[3];
    const Channel channel = file.channel('u');
    if (!seekTo(file.stream, location))
        return trovsystemErr(file.callback, IO_SEEK_ERR, "delete_process_sub: can't go to the dataset location");
    if (readBytes(channel, start, "delete_process_sub"))
        return report(file.callback, IO_READ_ERR, "delete_process_sub: error reading format tag");
    const Format format(start[0], start[1]);
    if (format.isMarker())
        return IO_OK;
    if (!format.isValid())
        return report(file.callback, IO_FORMAT_ERR,
                      "delete_process_sub: invalid format tag or dataset already deleted");
    const Format marker = deletedMarker(format);
    const char bytes[] = {marker.letter, marker.level};
    // The seek goes back over the three bytes just read, and C also requires repositioning between
    // reading and writing on one stream. Only two bytes are written, so the length fields survive
    // for skipDeleted.
    if (!seekTo(file.stream, location) || writeBytes(channel, bytes, "delete_process_sub") ||
        std::fflush(file.stream) != 0)
        return trovsystemErr(file.callback, IO_WRITE_ERR, "delete_process_sub: (can't write the delete tag) syserr:");
    return IO_OK;
}

int indexError(IifHandle& file, const char* message) {
    return report(file.callback, IO_PARSE_ERR, "create_indextable: %s\n", message);
}

} // namespace

// Parses what write_index lays out: format, length, start tag, count, the data set lines and end
// tag. An empty file gives an empty index and IO_OK. A failure can leave the entries read so far
// in file.index, but endOfData and hasStoredIndex are set only after the end tag was found.
int create_indextable(IifHandle& file) {
    constexpr int emptyFile = 5;
    file.index.clear();
    const Channel channel = file.channel('F');
    int64_t position = 0;
    if (const int code = trovgotoIndexLocation(channel, position))
        return code == emptyFile ? static_cast<int>(IO_OK)
                                 : report(file.callback, code, "create_indextable: can't go to the index location\n");
    char format[3];
    if (readBytes(channel, format, "create_indextable"))
        return trovsystemErr(file.callback, IO_READ_ERR, "create_indextable: (can't read format string) syserr:");
    if (format[0] != 'F')
        return indexError(file, "index dataset is not formatted, file may be corrupt.");
    int64_t length = 0;
    if (const int code = trovreadOffset(channel, length))
        return report(file.callback, code, "create_indextable: can't read index length\n");
    if (length <= 0 || length > bytesLeft(file.stream))
        return trovsystemErr(file.callback, IO_READ_ERR, "create_indextable: (can't read the whole index) syserr:");
    std::string text(length, '\0');
    if (const int code = readBytes(channel, text, "create_indextable"))
        return code;

    std::string_view rest = text;
    // Yields the next line that isn't blank, without its line feed, and an empty view once the
    // text is used up; the checks below take that for a missing line.
    const auto nextLine = [&] {
        rest.remove_prefix(std::min(rest.find_first_not_of('\n'), rest.size()));
        const std::string_view line = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(line.size());
        return line;
    };
    if (!nextLine().starts_with(indexStart))
        return indexError(file, "stored index is wrong: missing start tag");
    const std::string countLine(nextLine());
    const long long count = std::strtoll(countLine.c_str(), nullptr, 10);
    if (countLine.empty() || count < 0 || count > length)
        return indexError(file, "index is wrong: missing count");
    file.index.reserve(count);
    for (long long i = 0; i < count; ++i) {
        const std::string_view line = nextLine();
        DatasetLocation entry;
        if (line.empty() || line.starts_with(indexEnd))
            return report(file.callback, IO_PARSE_ERR, "create_indextable: index is wrong: line %d/%d missing\n", i,
                          count);
        if (const int code = parseindex(file.callback, line, entry))
            return code;
        // Comparing with position - location avoids the overflow that location + length could
        // cause. With the index at byte 1000 and a location of 900, a length of 100 passes and 101
        // doesn't.
        if (entry.location < 0 || entry.length < 0 || entry.location > position ||
            entry.length > position - entry.location)
            return report(file.callback, IO_PARSE_ERR,
                          "create_indextable: index is wrong: dataset %s:%s:%d lies outside the data\n", entry.what,
                          entry.where, entry.when);
        file.index.insert(std::move(entry));
    }
    if (!nextLine().starts_with(indexEnd))
        return indexError(file, "index is wrong: missing end tag");
    file.endOfData = position;
    file.hasStoredIndex = true;
    return IO_OK;
}

int recreate_indextable(IifHandle& file) {
    if (!file.stream)
        return IO_MEMORY_ERR;
    file.index.clear();
    file.hasStoredIndex = false;
    return IndexRebuilder(file).run();
}

// The length covers the text from the start tag through the end tag's line feed and is written on
// both sides of it. The index's own position follows as the last line. endOfData itself isn't
// changed.
int write_index(IifHandle& file) {
    std::string lines = std::string(indexStart) + '\n';
    const auto offsetLine = [&](int64_t value) {
        const std::string digits = std::to_string(value);
        // Pads on the left: for an offsetWidth of 20, the value 345 becomes 17 spaces, the digits
        // and a line feed. Longer numbers keep all their digits, and min() stops the unsigned
        // subtraction from wrapping round.
        return std::string(file.offsetWidth - std::min<size_t>(digits.size(), file.offsetWidth), ' ') + digits + '\n';
    };
    lines += offsetLine(static_cast<int64_t>(file.index.size()));
    for (const DatasetLocation& entry : file.index.entries())
        lines += indexLine(entry) + '\n';
    lines += std::string(indexEnd) + '\n';

    const std::string length = offsetLine(static_cast<int64_t>(lines.size()));
    // The explicit size of 3 keeps the zero byte, at which a plain literal would end.
    const std::string block = std::string("F\0\n", 3) + length + lines + length + offsetLine(file.endOfData);
    if (!seekTo(file.stream, file.endOfData))
        return trovsystemErr(file.callback, IO_SEEK_ERR, "write_index: fseek to index position failed");
    if (writeBytes(file.channel('F'), block, "write_index") || std::fflush(file.stream) != 0)
        return trovsystemErr(file.callback, IO_WRITE_ERR, "write_index: failed to flush index data to disc");
    // Whatever an interrupted write left behind the data must not follow the index: its position is the last line.
    if (ftruncate(fileno(file.stream), file.endOfData + static_cast<int64_t>(block.size())) != 0)
        return trovsystemErr(file.callback, IO_WRITE_ERR, "write_index: can't end the file behind the index");
    return IO_OK;
}

// A search can change the file: matches that invalidateSuperseded reports are also marked as
// deleted on disk when the state is 'w'.
std::vector<size_t> findDataSets(const IO_header& name, IifHandle& file) {
    trace("start to locate %s:%s:%d", name.what, name.where, *name.when);
    std::vector<size_t> slots = file.index.find(name.what, name.where, *name.when);
    const std::vector<size_t> superseded = file.index.invalidateSuperseded(slots);
    if (file.state == 'w')
        for (const size_t slot : superseded)
            delete_process_sub(file, file.index[slot].location);
    trace("matched %d datasets in locate_dataset, %d were deleted", slots.size(), superseded.size());
    // Superseded matches are still among the slots and must go before locate_dataset counts them.
    // For a negative WHEN the rest is then sorted, so that 10, 30, 20 becomes 30, 20, 10.
    std::erase_if(slots, [&](size_t slot) { return !file.index[slot].isValid; });
    if (*name.when < 0)
        std::stable_sort(slots.begin(), slots.end(),
                         [&](size_t a, size_t b) { return file.index[a].when > file.index[b].when; });
    return slots;
}

int locate_dataset(const IO_header& name, IO_data& found, IifHandle& file) {
    const std::vector<size_t> slots = findDataSets(name, file);
    const size_t count = slots.size();
    const auto has = [](const int32_t* room, size_t needed) {
        return *room >= 0 && static_cast<size_t>(*room) >= needed;
    };
    // Must be worked out before the counts are overwritten with the need. Three matches need 6
    // strings, 3 integers and 6 offsets; a caller that gets IO_MEMORY_ERR can enlarge its arrays
    // and ask again.
    const bool fits = has(found.numstring, 2 * count) && has(found.numintr, count) && has(found.numoffset, 2 * count);
    *found.numstring = *found.numoffset = static_cast<int32_t>(2 * count);
    *found.numintr = static_cast<int32_t>(count);
    if (count == 0)
        return IO_NOT_FOUND;
    if (!fits)
        return IO_MEMORY_ERR;
    for (size_t k = 0; k < count; ++k) {
        const DatasetLocation& entry = file.index[slots[k]];
        copyText(entry.what, found.stringarray[2 * k], slotLength);
        copyText(entry.where, found.stringarray[2 * k + 1], slotLength);
        found.intrarray[k] = entry.when;
        found.offsetarray[2 * k] = entry.location;
        found.offsetarray[2 * k + 1] = entry.length;
    }
    trace("Returning %d matches", count);
    return IO_OK;
}

// Finding nothing counts as success. Unless the state is 'w', the data sets only become invalid in
// memory and the file isn't touched. If marking one fails, those before it stay deleted and the
// remaining ones stay valid.
int delete_ds(const IO_header& name, IifHandle& file) {
    const std::vector<size_t> slots = file.index.find(name.what, name.where, *name.when);
    if (slots.empty())
        return IO_OK;
    // Comes before the first marker is written, so a failure here leaves every matching data set
    // as it was.
    if (file.state == 'w')
        if (const int code = dropStoredIndex(file))
            return code;
    for (const size_t slot : slots) {
        DatasetLocation& entry = file.index[slot];
        if (file.state == 'w')
            if (const int code = delete_process_sub(file, entry.location))
                return report(file.callback, code, "delete_ds: delete_bywhat failed\n");
        entry.isValid = false;
    }
    return IO_OK;
}

// Works on memory alone: unlike findDataSets it writes no deletion markers, even when the state is
// 'w'.
void update_index(IifHandle& file) {
    file.index.invalidateSuperseded();
}

} // namespace solverfile
