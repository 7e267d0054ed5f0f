/*
 * Stores records in word-addressed files through a few page buffers that lie in the caller's work
 * array. writeRecord and readRecord add or strip the frame and convert byte order and precision;
 * copyIn and copyOut below them split a run of words at page borders, and locate finds the page or
 * loads it, freeing the oldest buffer if none is empty. Changed pages reach the disk only when
 * they are freed or synchronised, so a failed write is remembered in writeFailed until close
 * reports it. An existing file must pass recognise before it can be used, and close brings its
 * header up to date before the last pages are written.
 */
#include "resultfiles/FileSlot.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <memory>

namespace rundak {
namespace {
// What Fortran programs get to know of a failed open.
enum OpenFailure : Int { NoPermission = 9, ExistsAlready = 10, NotFound = 29, CannotOpen = 30 };

// These bits stand in the second frame word of the current format; the old format keeps the kind
// itself there.
constexpr std::uint32_t integerFlag = 0x80000000u;
constexpr std::uint32_t singleFlag = 0x40000000u;
constexpr std::uint32_t compressedFlag = 0x20000000u;

// A read-only file system counts as missing permission, which lets openFile try again for reading
// only.
Int openFailure(int error) {
    switch (error) {
    case ENOENT:
        return NotFound;
    case EEXIST:
        return ExistsAlready;
    case EACCES:
    case EPERM:
    case EROFS:
        return NoPermission;
    default:
        return CannotOpen;
    }
}

// Converts words between the machine's order and the file's big-endian one.
void swapData(const void* from, void* to, Int words, bool isDouble) {
    const Int one = 1;
    // Doubles must be swapped as units of 8 bytes, since swapping each word alone would leave
    // their halves in the wrong order. From and to may be the same memory.
    if (isDouble)
        EXINDP(one, static_cast<const double*>(from), static_cast<double*>(to), words / 2);
    else
        EXINIT(one, static_cast<const Int*>(from), static_cast<Int*>(to), words);
}

// The size of what a zlib stream holds, in words; -1 when it is damaged or holds more than a record can. What it holds
// comes along, unless it is so much that only a caller who expects it should take the memory.
Int inflatedWords(const std::vector<Int>& stream, std::vector<Int>& held) {
    // 16777216 words, or 64 MiB. A longer stream is still counted to its end, but its content is
    // not kept.
    constexpr std::size_t most = std::size_t{1} << 24;
    z_stream state{};
    if (inflateInit(&state) != Z_OK)
        return -1;
    state.next_in = reinterpret_cast<Bytef*>(const_cast<Int*>(stream.data()));
    state.avail_in = static_cast<uInt>(std::min<std::size_t>(stream.size() * 4, UINT32_MAX));
    std::array<Int, 8192> window;
    held.clear();
    int status = Z_OK;
    while (status == Z_OK && state.total_out / 4 <= INT32_MAX) {
        state.next_out = reinterpret_cast<Bytef*>(window.data());
        state.avail_out = sizeof window;
        // A stream that breaks off makes inflate return Z_BUF_ERROR once the input is used up,
        // which ends the loop and leads to -1.
        status = inflate(&state, Z_NO_FLUSH);
        // Only the filled part of the window is taken: with 32000 of its 32768 bytes unused, the
        // last 8000 words are left out and 192 are added.
        if (state.total_out / 4 <= most)
            held.insert(held.end(), window.begin(), window.end() - state.avail_out / 4);
    }
    const auto words = state.total_out / 4;
    inflateEnd(&state);
    // Part of a record must never be kept; an empty vector makes inflateData inflate the stream
    // again.
    if (status != Z_STREAM_END || held.size() != words)
        held.clear();
    return status == Z_STREAM_END && words <= INT32_MAX ? static_cast<Int>(words) : -1;
}

// Cuts or pads the text with blanks to length, which should be a multiple of 4 because length / 4
// words are filled.
void putText(Int* words, const std::string& text, std::size_t length) {
    std::string padded = text.substr(0, length);
    padded.resize(length, ' ');
    INEXC4(padded.data(), words, static_cast<Int>(length / 4));
}
} // namespace

// A record as its first words describe it.
struct FileSlot::Frame {
    Long data = 0; // position of the first data word
    Int words = 0;
    Int kind = 0;
    bool isSingle = false;
    bool isCompressed = false;
};

// Built on the first call, so it can be used whatever the order in which static objects are set
// up.
std::array<FileSlot, 33>& allSlots() {
    static std::array<FileSlot, 33> slots;
    return slots;
}

FileSlot* slotAt(Int number) {
    return number >= 1 && number <= static_cast<Int>(allSlots().size()) ? &allSlots()[number - 1] : nullptr;
}

// Unit 0 goes to stderr, any other to stdout. The flush gets the text out even if the program ends
// abnormally afterwards.
void writeMessage(Int unit, const std::string& lines) {
    std::FILE* stream = unit == 0 ? stderr : stdout;
    std::fputs(lines.c_str(), stream);
    std::fflush(stream);
}

// ---- Opening and closing ----

Int FileSlot::openFile(const std::string& name) {
    // O_NONBLOCK keeps the open from waiting on a pipe or device, which the test for a regular
    // file then turns away. O_CLOEXEC keeps the descriptor from programs started later.
    const int flags = O_CLOEXEC | O_NONBLOCK;
    if (status == New) {
        // O_EXCL makes an existing file an error instead of letting it be overwritten.
        descriptor = ::open(name.c_str(), O_RDWR | O_CREAT | O_EXCL | flags, 0666);
    } else {
        descriptor = ::open(name.c_str(), O_RDWR | flags);
        if (descriptor < 0 && openFailure(errno) == NoPermission) {
            descriptor = ::open(name.c_str(), O_RDONLY | flags);
            status = Old; // it can only be read
        }
    }
    if (descriptor < 0) // an unknown file that isn't there is empty, thus not one of ours
        return status == Unknown && errno == ENOENT ? endOfFile : openFailure(errno);
    struct stat about {};
    // The descriptor stays open on this way out; open calls release, which closes it.
    if (::fstat(descriptor, &about) != 0 || !S_ISREG(about.st_mode))
        return CannotOpen;
    // Counted in whole words, so up to 3 bytes left over at the end are ignored.
    end = about.st_size / 4;
    std::error_code ignored;
    // Kept absolute so that close deletes the right file even after a change of the working
    // directory.
    path = std::filesystem::absolute(name, ignored).string();
    return 0;
}

Int FileSlot::open(Int unit, Int openStatus, const std::string& name, Int* work) {
    status = openStatus == 9 ? Int{Old} : openStatus;
    externalUnit = unit;
    // A unit of 0 or less has no file: writeRecord then only adds up lengths. That works with
    // status New alone, since any other goes on to recognise, which finds nothing to read.
    const Int failure = unit > 0 ? openFile(name) : 0;
    if (failure != 0) {
        release();
        return failure;
    }
    isSetUp = true;
    if (status == New)
        return 0;
    if (!recognise(work)) {
        release();
        return endOfFile;
    }
    return 0;
}

// Finds the byte order and the framing by the first words, and the length by the header.
bool FileSlot::recognise(Int* work) {
    std::array<Int, 2> start{};
    if (copyOut(0, 2, start.data(), work) != 0)
        return false;
    // The current format starts with the header's length in words, the old one with 4 * 100 + 4 =
    // 404. Up to 407 is accepted, as readFrame's division by 4 gives 100 words for all four. The
    // call also sets recordFormat, so the last one made decides.
    const auto isHeader = [&](Int first) {
        recordFormat = first == fileHeaderLength ? CurrentFormat : OldFormat;
        return first == fileHeaderLength || (first >= 404 && first <= 407);
    };
    // If the first word fits only after swapping, the file is taken as big-endian, and mode must
    // say so before readRecord runs.
    if (!isHeader(start[0])) {
        mode = FramedBigEndian;
        if (!isHeader(static_cast<Int>(__builtin_bswap32(static_cast<std::uint32_t>(start[0])))))
            return false;
    }
    std::array<Int, fileHeaderLength> header{};
    Long position = 0;
    Int kind = 0;
    if (readRecord(position, fileHeaderLength, header.data(), kind, work) < fileHeaderLength)
        return false;
    // Headers without the 64-bit length have it in word 26 alone.
    const Long long64 = LARGEINTGET(header[96], header[97]);
    length = long64 > 0 ? long64 : header[26];
    if (length < position || length > end) // a writer that didn't finish, or a cut file: only its size tells
        length = end;
    // Rounds up to whole pages: 1200 words in pages of 512 give 1199 / 512 + 1 = 3.
    pageCount = static_cast<Int>((length - 1) / pageLength + 1);
    return true;
}

// Returns 1 only if a file that is to be kept could not be written in full. A file opened as Old
// is not changed, though it is deleted when keep is false.
Int FileSlot::close(bool keep, Int* work) {
    if (descriptor >= 0) {
        if (status != Old) {
            // A writable file in which nothing was recorded is deleted, whatever the caller asked
            // for.
            keep = keep && length > 0;
            if (keep) {
                // The length is final only now. A new file gets its whole header again from the
                // current titles, another one keeps its own apart from time and size.
                if (status == New)
                    writeHeader(externalUnit, 20050401, work);
                else
                    refreshHeader(work);
                const Int padding = -1;
                // One word of -1 follows the last record if its page has room: at length 1200 it
                // goes to word 176 of page 3. After a full page it is left out, since it would
                // start another one.
                if (length % pageLength != 0)
                    copyIn(length, 1, &padding, work);
                // Has to follow the header and the padding, which so far exist only in the
                // buffers.
                synchronise(work);
            }
        }
        if (!keep)
            ::unlink(path.c_str());
        // Some file systems report a failed write only on closing.
        if (::close(descriptor) != 0)
            writeFailed = true;
        // Keeps release from closing the same descriptor twice.
        descriptor = -1;
    }
    const bool failed = writeFailed && keep;
    release();
    return failed ? 1 : 0;
}

// Without buffers openSlot refuses the slot, and with unit 0 firstFreeSlot offers it again. Fields
// not named here keep their values until BINSET rebuilds the slot.
void FileSlot::release() {
    if (descriptor >= 0)
        ::close(descriptor);
    descriptor = -1;
    path.clear();
    buffers.clear();
    inflated.clear();
    externalUnit = 0;
    base = 0;
    baseSwitch = 0;
    end = 0;
}

// ---- Pages ----

Int FileSlot::locate(Long position, bool toWrite, Int* work) {
    // Page numbers are Int, so a position whose page would not fit is refused before the cast.
    if (position < 0 || buffers.empty() || position / pageLength >= INT32_MAX)
        return -1;
    const Int page = static_cast<Int>(position / pageLength) + 1;
    // Consecutive accesses mostly hit the same page, which spares the search.
    if (buffers[lastBuffer].page == page)
        return lastBuffer;
    const auto holds = [](Int wanted) { return [wanted](const PageBuffer& buffer) { return buffer.page == wanted; }; };
    auto found = std::find_if(buffers.begin(), buffers.end(), holds(page));
    Int index = static_cast<Int>(found - buffers.begin());
    if (found == buffers.end()) {
        // Page 0 marks an empty buffer. A failed write while freeing isn't tested here, because
        // writePage notes it in writeFailed.
        if (std::none_of(buffers.begin(), buffers.end(), holds(0)))
            freeBuffer(page, work);
        if (const Int status = loadPage(page, index, toWrite, work); status != 0) {
            if (status != endOfFile) // zeros stand for what couldn't be read: neither data nor to be written back
                buffers[index] = {.offset = buffers[index].offset};
            return -1;
        }
    }
    lastBuffer = index;
    return index;
}

// Reads the page into an empty buffer, without which it returns endOfFile. Otherwise the result is
// 0 or the system's error number, and in both cases the buffer is taken.
Int FileSlot::loadPage(Int page, Int& index, bool toWrite, Int* work) {
    // Shared by all slots; freeBuffer needs only the order of the numbers to find the page loaded
    // first.
    static Int loads = 0;
    const auto free = std::find_if(buffers.begin(), buffers.end(), [](const PageBuffer& b) { return b.page == 0; });
    if (free == buffers.end() || page < 1)
        return endOfFile;
    index = static_cast<Int>(free - buffers.begin());
    auto* bytes = reinterpret_cast<char*>(work + free->offset);
    const std::size_t size = static_cast<std::size_t>(pageLength) * 4;
    std::size_t done = 0;
    int error = 0;
    // One pread may deliver less than a page, so it goes on until the page is full, the file ends
    // or an error occurs. Page 3 of 512 words starts at byte 2 * 2048 = 4096.
    while (done < size && descriptor >= 0) {
        const auto got = ::pread(descriptor, bytes + done, size - done, (page - 1) * static_cast<off_t>(size) + done);
        if (got < 0 && errno == EINTR)
            continue;
        if (got < 0)
            error = errno;
        if (got <= 0)
            break;
        done += static_cast<std::size_t>(got);
    }
    // A page with nothing on disk is valid in a new file or when it is about to be written in a
    // writable one; elsewhere it is the end of the file.
    const bool mayBeNew = status == New || (toWrite && status != Old);
    if (done == 0 && error == 0 && !mayBeNew) {
        pageCount = page - 1;
        return endOfFile;
    }
    // Clears the part the file didn't fill, which would otherwise still hold words of the page
    // that was in this buffer before.
    std::memset(bytes + done, 0, size - done);
    if (error != 0)
        writeMessage(6, " An error has occurred reading from the file = " + std::to_string(externalUnit) +
                            "\n The system I/O error = " + std::to_string(error) + "\n");
    free->page = page;
    free->loaded = ++loads;
    free->dirty = false;
    return error;
}

// Writes the page whole, so the file grows by full pages. On failure the buffer stays dirty and
// writeFailed is set.
bool FileSlot::writePage(PageBuffer& buffer, const Int* work) {
    const auto* bytes = reinterpret_cast<const char*>(work + buffer.offset);
    const std::size_t size = static_cast<std::size_t>(pageLength) * 4;
    std::size_t done = 0;
    while (done < size) {
        const auto put =
            ::pwrite(descriptor, bytes + done, size - done, (buffer.page - 1) * static_cast<off_t>(size) + done);
        if (put < 0 && errno == EINTR)
            continue;
        if (put <= 0) {
            writeMessage(6, " An error has occurred writing to the file = " + std::to_string(externalUnit) +
                                " which may imply a full disk.\n The system I/O error = " + std::to_string(errno) +
                                "\n");
            writeFailed = true;
            return false;
        }
        done += static_cast<std::size_t>(put);
    }
    buffer.dirty = false;
    return true;
}

// Frees the page loaded longest ago, however recently it was used, but never pageToKeep. Returns 1
// if it could not be written; the buffer is emptied all the same. With nothing to free the result
// is 0.
Int FileSlot::freeBuffer(Int pageToKeep, Int* work) {
    PageBuffer* oldest = nullptr;
    for (auto& buffer : buffers)
        if (buffer.page != 0 && buffer.page != pageToKeep && (!oldest || buffer.loaded < oldest->loaded))
            oldest = &buffer;
    if (!oldest)
        return 0;
    bool written = true;
    if (oldest->dirty) {
        pageCount = std::max(pageCount, oldest->page);
        written = writePage(*oldest, work);
    }
    *oldest = {.offset = oldest->offset};
    return written ? 0 : 1;
}

void FileSlot::synchronise(Int* work) {
    if (descriptor < 0 || status == Old)
        return;
    std::vector<PageBuffer*> changed;
    for (auto& buffer : buffers)
        if (buffer.dirty)
            changed.push_back(&buffer);
    // Writing in rising page order lets a growing file grow from front to back.
    std::sort(changed.begin(), changed.end(), [](auto* a, auto* b) { return a->page < b->page; });
    for (auto* buffer : changed)
        writePage(*buffer, work);
}

Int FileSlot::copyOut(Long position, Long words, void* destination, Int* work) {
    // The subtraction avoids the overflow that position + words could cause. A run reaching past
    // the end is refused before a word is copied.
    if (words > 0 && (position < 0 || words > end - position))
        return endOfFile;
    auto* to = static_cast<Int*>(destination);
    while (words > 0) {
        // Looked up anew for each page, because loading one may empty the buffer used before.
        const Int buffer = locate(position, false, work);
        if (buffer < 0)
            return endOfFile;
        const Long inPage = position % pageLength;
        // With pages of 512 words, 100 words from position 1000 come as 24 from page 2 and 76 from
        // page 3.
        const Long chunk = std::min(words, pageLength - inPage);
        std::memcpy(to, work + buffers[buffer].offset + inPage, chunk * 4);
        to += chunk;
        position += chunk;
        words -= chunk;
    }
    return 0;
}

Int FileSlot::copyIn(Long position, Long words, const void* source, Int* work) {
    // The record inflated ahead may be the one overwritten now, so it is dropped.
    inflated.clear();
    const auto* from = static_cast<const char*>(source);
    while (words > 0) {
        const Int buffer = locate(position, true, work);
        if (buffer < 0)
            return endOfFile;
        const Long inPage = position % pageLength;
        const Long chunk = std::min(words, pageLength - inPage);
        std::memcpy(work + buffers[buffer].offset + inPage, from, chunk * 4);
        buffers[buffer].dirty = true;
        from += chunk * 4;
        position += chunk;
        words -= chunk;
        // Lets copyOut reach words that are still only in the buffers.
        end = std::max(end, position);
    }
    return 0;
}

// ---- Records ----

Long FileSlot::writeRecord(Long& position, Int words, const void* data, Int kind, Int* work) {
    words = std::max(words, 0);
    // current already includes the base, while a position from the caller doesn't; it is taken off
    // again before position is returned.
    Long at = position == -1 ? current : position + base;
    if (externalUnit <= 0) {
        // Two frame words in front and one behind, as a framed record would take.
        at += words + 3;
    } else {
        const bool isSingle = kind == 0 && singlePrecision == 1;
        // Each double of two words becomes one float, so 2000 words shrink to 1000.
        if (isSingle)
            words /= 2;
        const auto flags = kind > 0 ? integerFlag : isSingle ? singleFlag : 0u;
        std::array<Int, 2> head{words, static_cast<Int>(flags)};
        // The old format counts bytes plus 4: 100 words give 404.
        if (recordFormat == OldFormat)
            head = {static_cast<Int>(4u * static_cast<std::uint32_t>(words) + 4u), kind};
        if (isBigEndian())
            swapData(head.data(), head.data(), 2, false);
        bool written = true;
        // After a failure nothing more is copied, but the position still moves on, so current and
        // length stay in step with the intended layout.
        const auto put = [&](const void* from, Long count) {
            written = written && copyIn(at, count, from, work) == 0;
            at += count;
        };
        if (isFramed())
            put(head.data(), 2);
        if (!isSingle && !isBigEndian()) {
            put(data, words);
        } else {
            // The size must be even so that no double is split between two rounds.
            std::array<Int, 1000> converted;
            for (Int done = 0; done < words; done += static_cast<Int>(converted.size())) {
                const Int count = std::min(words - done, static_cast<Int>(converted.size()));
                if (isSingle)
                    for (Int i = 0; i < count; ++i) {
                        const auto value = static_cast<float>(static_cast<const double*>(data)[done + i]);
                        std::memcpy(&converted[i], &value, 4);
                    }
                const void* from = isSingle ? converted.data() : static_cast<const Int*>(data) + done;
                if (isBigEndian())
                    swapData(from, converted.data(), count, kind == 0 && !isSingle);
                put(converted.data(), count);
            }
        }
        // The first frame word, already in the file's byte order, is repeated behind the data.
        if (isFramed())
            put(head.data(), 1);
        if (!written)
            writeFailed = true;
    }
    current = at;
    // Only grows, so rewriting the header at the start doesn't shorten the file.
    length = std::max(length, at);
    position = at - base;
    return length;
}

bool FileSlot::readFrame(Long start, Frame& frame, Int* work) {
    std::array<Int, 2> head{};
    if (copyOut(start, 2, head.data(), work) != 0)
        return false;
    if (isBigEndian())
        swapData(head.data(), head.data(), 2, false);
    frame.data = start + 2;
    if (recordFormat == OldFormat) {
        // Undoes the byte count of writeRecord: 404 / 4 - 1 = 100.
        frame.words = head[0] / 4 - 1;
        frame.kind = head[1];
    } else {
        const auto flags = static_cast<std::uint32_t>(head[1]);
        frame.words = head[0];
        frame.kind = flags & integerFlag ? 1 : 0;
        frame.isSingle = flags & singleFlag;
        frame.isCompressed = flags & compressedFlag;
    }
    // A record said to reach past the end is refused. A negative count passes and is treated as
    // empty by readRecord.
    return frame.words <= end - frame.data;
}

// Returns the words delivered. On failure it returns 0 and position stays. A question for the
// length moves position on like a read, so the caller must pass the old one again to get the data.
Int FileSlot::readRecord(Long& position, Int room, void* buffer, Int& kind, Int* work) {
    if (externalUnit <= 0)
        return 0;
    const Long start = position == -1 ? current : position + base;
    // Without frames, the caller's room and kind are the only description of the data.
    Frame frame{.data = start, .words = room, .kind = kind};
    if (isFramed() && !readFrame(start, frame, work))
        return 0;
    const Int trailer = isFramed() ? 1 : 0;
    // An empty record also returns 0 but moves position past it, which tells it from a failure.
    if (frame.words <= 0) {
        kind = frame.kind;
        position = frame.data + trailer - base;
        return 0;
    }
    const Int delivered = readData(frame, room, static_cast<Int*>(buffer), work);
    if (delivered <= 0)
        return 0;
    // The current format stores only whether the data are integers, so their kind becomes the
    // number of words: 40 integers give kind 40.
    kind = frame.kind > 0 && isFramed() && recordFormat == CurrentFormat ? delivered : frame.kind;
    // Steps over the words as stored, which are fewer than delivered if they were compressed or
    // single.
    current = frame.data + frame.words + trailer;
    position = current - base;
    return delivered;
}

// The data in the machine's form, or without room only its length; 0 when it is damaged or longer than the buffer.
Int FileSlot::readData(const Frame& frame, Int room, Int* buffer, Int* work) {
    const Int widening = frame.isSingle ? 2 : 1;
    const bool onlyLength = room <= 0;
    // With this limit the tests against room / widening also keep words * widening from
    // overflowing.
    if (onlyLength)
        room = INT32_MAX;
    Int words = frame.words;
    // The room is compared before widening: 60 floats need 120 words and don't fit into 100, since
    // 60 > 50.
    if (frame.isCompressed)
        words = inflateData(frame, room / widening, onlyLength ? nullptr : buffer, work);
    else if (words > room / widening || (!onlyLength && copyOut(frame.data, words, buffer, work) != 0))
        return 0;
    if (words <= 0 || words > room / widening)
        return 0;
    if (onlyLength)
        return words * widening;
    // Comes after inflating, as the stream holds the file's byte order, and before widening, while
    // floats are still 4 bytes long.
    if (isBigEndian())
        swapData(buffer, buffer, words, frame.kind == 0 && !frame.isSingle);
    if (frame.isSingle)
        for (Int i = words - 1; i >= 0; --i) { // from the last one, since both lie in the same memory
            float value;
            std::memcpy(&value, buffer + i, 4);
            const double wide = value;
            std::memcpy(buffer + 2 * static_cast<Long>(i), &wide, 8);
        }
    return words * widening;
}

// Whoever asks for the length of a record reads it next, so that what was inflated to learn it is kept until then.
Int FileSlot::inflateData(const Frame& frame, Int room, Int* buffer, Int* work) {
    // Taken out at once, so a kept record serves one call at most, whether it fits or not.
    const std::vector<Int> kept = std::exchange(inflated, {});
    if (buffer && !kept.empty() && inflatedFrom == frame.data) {
        const auto words = static_cast<Int>(kept.size());
        if (words > room)
            return 0;
        std::copy(kept.begin(), kept.end(), buffer);
        return words;
    }
    std::vector<Int> stream(frame.words);
    if (copyOut(frame.data, frame.words, stream.data(), work) != 0)
        return 0;
    if (!buffer) {
        inflatedFrom = frame.data;
        return inflatedWords(stream, inflated);
    }
    // uncompress takes the room in bytes and fails when the content is larger, which gives 0 like
    // a damaged stream.
    uLongf size = static_cast<uLongf>(room) * 4;
    const auto status =
        uncompress(reinterpret_cast<Bytef*>(buffer), &size, reinterpret_cast<Bytef*>(stream.data()), stream.size() * 4);
    return status == Z_OK ? static_cast<Int>(size / 4) : 0;
}

// ---- The file's header ----

namespace {
// Time is packed as decimal digits: 14:05:09 becomes 140509. The length goes in as two halves, and
// word 26 repeats the first for recognise to fall back on.
void putTimeAndLength(Int* header, const FileSlot& slot) {
    Int hour, minute, second, year, month, day;
    SYSTIM(hour, minute, second);
    SYSYR(month, day, year);
    header[2] = hour * 10000 + minute * 100 + second;
    header[3] = year * 10000 + month * 100 + day;
    header[27] = slot.pageCount;
    LARGEINTPUT(slot.length, header[96], header[97]);
    header[26] = header[96];
}
} // namespace

Long FileSlot::writeHeader(Int fileNumber, Int formatLevel, Int* work) {
    std::string titles(160, ' '), name(248, ' '), user(12, ' ');
    std::array<Int, fileHeaderLength> header{};
    BINTQR(titles.data(), name.data(), header[4], header[99], titles.size(), name.size());
    SYUSER(user.data(), user.size());
    header[0] = fileNumber;
    header[1] = recordFormat;
    putTimeAndLength(header.data(), *this);
    putText(&header[9], std::string(" \0\0\0", 4), 4); // no release
    header[10] = formatLevel;
    putText(&header[11], "WINDOWS x64", 12); // belongs to the format: little-endian, 64 bits
    putText(&header[14], name, 8);
    putText(&header[16], "FULL", 8);
    putText(&header[18], "", 4);
    putText(&header[19], user, 12);
    // The qualified name is needed, since the slot's own pageLength would hide the library's
    // constant.
    header[25] = rundak::pageLength;
    header[28] = 1;
    if (formatLevel >= 20050401)
        putText(&header[30], name, 32);
    putText(&header[40], titles, 160);
    if (header[99] == 100 || header[99] == 654321)
        header[99] = -100;
    const Long keptBase = base;
    // The header belongs at the very start of the file, so the base is set aside for this one
    // record.
    base = 0;
    Long position = 0;
    // A kind above 0 marks the record as integers, so the words are swapped singly and never
    // narrowed to floats.
    writeRecord(position, fileHeaderLength, header.data(), fileHeaderLength, work);
    base = keptBase;
    return position;
}

// A file that existed before keeps its titles and names.
void FileSlot::refreshHeader(Int* work) {
    std::array<Int, fileHeaderLength> header{};
    Int kind = 0;
    // Not restored, because close, which calls this, releases the slot afterwards.
    base = 0;
    Long position = 0;
    if (readRecord(position, fileHeaderLength, header.data(), kind, work) != fileHeaderLength)
        return;
    putTimeAndLength(header.data(), *this);
    // readRecord moved it past the header, which must be overwritten in place.
    position = 0;
    writeRecord(position, fileHeaderLength, header.data(), fileHeaderLength, work);
}
} // namespace rundak
