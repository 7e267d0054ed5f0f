/*
 * Turns commands, tokens and records into a stream of frames and blocks, and back again. A frame
 * is a key, a size and a name; a block is the number of blocks still to follow, its size in bytes
 * and its data. One layout function per record serves both directions, driven by a BlockWriter or
 * a BlockReader, so both ends agree on the order. A dry run first counts a record's blocks and
 * refuses misfits, so that no token goes out for them. Readers expect the command or token to be
 * taken already, since its name tells which reader fits.
 */
#include "ogl/proto/ViewerIF.h"

#include <algorithm>
#include <bit>
#include <cctype>
#include <cmath>
#include <concepts>
#include <cstring>
#include <iostream>
#include <type_traits>

namespace {

constexpr std::size_t longestName = 64; // with its NUL
// Numbers are swapped in a buffer of at most this size, so a long list needs 1 MiB beside it
// instead of a second copy of itself.
constexpr std::size_t sliceBytes = std::size_t{1} << 20;
constexpr std::size_t firstReadBytes = std::size_t{16} << 20; // memory given to a size that nothing has proved yet

// The result is false every time, so that a message can end an || chain: the step succeeded, or
// fail(...) makes the whole expression false.
bool fail(std::string_view operation, std::string_view reason) {
    std::cerr << "ERROR in " << operation << ": " << reason << std::endl;
    return false;
}

// 32-bit numbers travel with the highest byte first, floats as their bit pattern.
template <class Number>
void swapBytes(Number* numbers, std::size_t count) {
    // The swap undoes itself, so one function serves sending and receiving. In little-endian
    // memory 1 lies as 01 00 00 00 and leaves as 00 00 00 01; on a big-endian machine the swap
    // would spoil the order, hence the assertion.
    static_assert(sizeof(Number) == 4 && std::endian::native == std::endian::little);
    auto* bits = reinterpret_cast<unsigned char*>(numbers);
    for (std::size_t i = 0; i < count; ++i) {
        uint32_t word;
        // The bits move by memcpy because reading a float through a uint32_t pointer would break
        // the aliasing rules.
        std::memcpy(&word, bits + 4 * i, 4);
        word = __builtin_bswap32(word);
        std::memcpy(bits + 4 * i, &word, 4);
    }
}

// The head of a symbol must be a part of it.
void keepHeadInside(SymbolRecord& symbol) {
    // Written as a negation so that NaN, which fails both comparisons, gets the default too. The
    // bounds 0 and 1 themselves are also replaced.
    if (!(symbol.headLength > 0 && symbol.headLength < 1))
        symbol.headLength = 0.33333334f;
    if (!(symbol.headWidth > 0 && symbol.headWidth < 1))
        symbol.headWidth = 0.1f;
}

// Five blocks, told once for question and answer. ReplyCamera states its number of blocks by hand,
// so a field added here must change that number too.
void cameraBlocks(auto& blocks, auto& camera) {
    blocks.value(camera.scale);
    blocks.value(camera.defscale);
    blocks.value(camera.pivot);
    blocks.value(camera.pan);
    blocks.value(camera.quaternion);
}

} // namespace

// How commands and tokens begin, and what the messages call them.
struct ViewerIF::Frame {
    // The two keys must differ: findKey passes over whatever is not its key, which is how the
    // search for a command gets past leftover tokens and blocks.
    std::string_view key, reader, writer, noun;
};

static constexpr ViewerIF::Frame commandFrame = {"jeqCommandKey", "ReadCommand", "WriteCommand", "command"};
static constexpr ViewerIF::Frame tokenFrame = {"jeqTokenKey", "ReadToken", "WriteToken", "token"};

// Writes the blocks of one record; after the first failure nothing more. A dry run counts the blocks and checks that
// the lists fit together, before anything is sent.
class ViewerIF::BlockWriter {
  public:
    // The first header carries blocks - 1 and each later one a number lower by one, so 2 gives the
    // headers 1 and 0.
    BlockWriter(ViewerIF& link, int blocks) : link_(&link), remaining_(blocks) {}
    BlockWriter() = default; // dry run

    bool ok() const { return ok_; }
    // Meant for the dry run, which starts at 0 and counts down as well: after three blocks
    // remaining_ is -3 and the answer 3.
    int blocks() const { return -remaining_; }
    // Writers use the newest layout whatever the link's interfaceVersion says; that member changes
    // only what is read.
    int interfaceVersion() const { return 120; }

    template <class T>
    void value(const T& number) {
        list(std::span<const T>(&number, 1), 1);
    }
    template <class T, std::size_t n>
    void value(const T (&numbers)[n]) {
        list(std::span<const T>(numbers), n);
    }
    std::size_t count(std::size_t number) {
        // The count travels as int32_t. A larger one clears ok_ before the cast below, and begin
        // then sends nothing.
        ok_ = ok_ && number <= 0x7fffffff;
        value(static_cast<int32_t>(number));
        return number;
    }
    template <class T>
    void list(const std::vector<T>& numbers, std::size_t expected) {
        list(std::span<const T>(numbers), expected);
    }
    template <class T>
    void list(std::span<const T> numbers, std::size_t expected) {
        // The expected length comes from the count sent before. For an extrusion profile of 5
        // numbers the layout announces 2 corners and expects 4 numbers, so the record is refused.
        // The size in bytes must fit an int32_t as well, because the header carries it.
        ok_ = ok_ && numbers.size() == expected && numbers.size_bytes() <= 0x7fffffff;
        // An empty list still gets its header, with size 0, which keeps the countdown right; no
        // data follow it.
        if (!begin(numbers.size_bytes()) || numbers.empty())
            return;
        if constexpr (sizeof(T) == 1) {
            ok_ = link_->writeBytes(numbers.data(), numbers.size());
        } else {
            std::size_t sent = 0;
            // The input is const, so it can't be swapped in place and passes through this buffer,
            // at most 262144 numbers at a time. Refilling it relies on the transfer being done
            // with one piece before it asks for the next.
            std::vector<T> slice(std::min(numbers.size(), sliceBytes / 4));
            ok_ = link_->writeTransfer(numbers.size_bytes(), [&](std::size_t) {
                const std::size_t length = std::min(slice.size(), numbers.size() - sent);
                std::copy_n(numbers.data() + sent, length, slice.data());
                swapBytes(slice.data(), length);
                sent += length;
                return std::as_bytes(std::span<const T>(slice.data(), length));
            });
        }
    }
    void text(const std::string& text) {
        // Without a NUL inside, find gives npos and min picks the size; with one, the text is cut
        // there, where the reader would end it anyway. "ab" goes out as the count 3 and a block of
        // 3 bytes.
        const std::size_t length = std::min(text.find('\0'), text.size());
        count(length + 1);
        list(std::span<const char>(text.c_str(), length + 1), length + 1);
    }
    void texts(const std::vector<std::string>& texts, std::size_t expected) {
        require(texts.size() == expected);
        for (const std::string& each : texts)
            text(each);
    }
    // A false condition counts like a failed write: in the dry run it keeps the token back, later
    // it stops all further blocks.
    void require(bool condition) { ok_ = ok_ && condition; }

  private:
    bool begin(std::size_t size) {
        // Counted even in a dry run or after a failure, since blocks() depends on it. Lowering it
        // before the write makes the last header say 0.
        --remaining_;
        if (link_ && ok_)
            ok_ = (link_->writeNumber(remaining_) ||
                   fail("WriteDataBlockHeader", "Writing number of remaining blocks")) &&
                  (link_->writeNumber(static_cast<int32_t>(size)) ||
                   fail("WriteDataBlockHeader", "Writing size of block"));
        // False tells the caller to leave out the data, be it for a dry run or after a failure.
        return link_ && ok_;
    }

    ViewerIF* link_ = nullptr;
    int remaining_ = 0;
    bool ok_ = true;
};

// Reads the blocks of one record, the mirror image of BlockWriter.
class ViewerIF::BlockReader {
  public:
    explicit BlockReader(ViewerIF& link) : link_(link) {}

    bool ok() const { return ok_; }
    int interfaceVersion() const { return link_.interfaceVersion; }
    void require(bool condition) { ok_ = ok_ && condition; }
    // The number from the last header read: how many blocks the peer announced after that one.
    int remaining() const { return remaining_; }

    template <class T>
    void value(T& number) {
        numbers(&number, 1);
    }
    template <class T, std::size_t n>
    void value(T (&list)[n]) {
        numbers(list, n);
    }
    // The argument is there only because a layout passes the size of the record's list, which a
    // writer needs; here the number in the stream counts. A failure or a negative number gives 0,
    // so the optional parts and loops of a layout end by themselves.
    std::size_t count(std::size_t = 0) {
        int32_t number = 0;
        value(number);
        ok_ = ok_ && number >= 0;
        return ok_ ? static_cast<std::size_t>(number) : 0;
    }
    template <class T>
    void list(std::vector<T>& list, std::size_t expected) {
        // Emptied before the header is looked at, so that old contents don't outlive a failure.
        list.clear();
        if (!begin(expected * sizeof(T)) || expected == 0)
            return;
        if (size_ == 0) { // an empty block in place of the announced values
            ok_ = fail("ReadDataBlockHeader", "Data available not what expected");
            return;
        }
        constexpr std::size_t takenOnTrust = std::size_t{1} << 28; // bytes; more only as the data really come
        list.reserve(std::min(expected, takenOnTrust / sizeof(T)));
        ok_ = link_.readTransfer(size_, [&](std::size_t left) {
            const std::size_t have = list.size();
            // A piece is at most as large as what has arrived already, or 16 MiB if that is more.
            // A list of 100 MiB comes in pieces of 16, 16, 32 and 36 MiB, so under a false size
            // the memory filled stays in proportion to the data received.
            const std::size_t more = std::min(left / sizeof(T), std::max(have, firstReadBytes / sizeof(T)));
            // Growing may move the list, so the span is taken afterwards, and pieces handed out
            // earlier are no longer valid.
            list.resize(have + more);
            return std::as_writable_bytes(std::span<T>(list.data() + have, more));
        });
        if (!ok_) {
            // Swapping with an empty vector gives the memory back; clear would keep the capacity.
            std::vector<T>().swap(list);
            fail("ReadDataBlock", "Reading data");
        } else if constexpr (sizeof(T) == 4) {
            swapBytes(list.data(), list.size());
        }
    }
    void text(std::string& text) {
        std::vector<char> bytes;
        // The count is an argument and so is read before list reads the block it announces. If
        // that block holds no NUL, all of it becomes the text.
        list(bytes, count());
        text.assign(bytes.begin(), std::find(bytes.begin(), bytes.end(), '\0'));
    }

    void texts(std::vector<std::string>& texts, std::size_t count) {
        texts.clear();
        // A string is added only after the one before it was read, so a false count ends at the
        // first failed read and not in one huge allocation.
        for (std::size_t i = 0; i < count && ok_; ++i)
            text(texts.emplace_back());
    }

  private:
    // Numbers of fixed count; an empty block leaves them as they are.
    template <class T>
    void numbers(T* numbers, std::size_t count) {
        static_assert(sizeof(T) == 4);
        if (!begin(count * 4) || size_ == 0)
            return;
        ok_ = link_.readBytes(numbers, count * 4) || fail("ReadIntDataBlock", "Reading data");
        swapBytes(numbers, count);
    }
    bool begin(std::size_t expected) {
        int32_t size = 0;
        // After the first failure no further header is read, so a layout can run to its end
        // without touching the stream.
        if (!ok_)
            return false;
        if (!link_.readNumber(remaining_))
            return ok_ = fail("ReadDataBlockHeader", "Reading number of remaining blocks");
        if (!link_.readNumber(size))
            return ok_ = fail("ReadDataBlockHeader", "Reading block size");
        // A positive size must match exactly: 3 vertices need 36 bytes. A size of 0 or less passes
        // as an empty block whatever was expected; numbers then keeps its values, while list
        // refuses it if values were announced.
        if (size > 0 && static_cast<std::size_t>(size) != expected)
            return ok_ = fail("ReadDataBlockHeader", "Data available not what expected");
        size_ = size > 0 ? static_cast<std::size_t>(size) : 0;
        return true;
    }

    ViewerIF& link_;
    int32_t remaining_ = 0;
    std::size_t size_ = 0;
    bool ok_ = true;
};

// The layout of each record, told once for writing and reading. Record is const when it is written.
namespace {

// Accepts a record both const and not, so one layout serves writing and reading. Without the
// constraint the overloads, all taking auto&, would be ambiguous.
template <class T, class Record>
concept Of = std::same_as<std::remove_const_t<T>, Record>;

void layout(auto& blocks, Of<FaceSetsRecord> auto& sets) {
    const std::size_t slices = blocks.count(sets.faceCounts.size());
    const std::size_t entries = blocks.count(sets.faces.size());
    // An empty record fails here in the dry run, before its token is written; on reading, the same
    // line refuses an announced 0.
    blocks.require(slices > 0 && entries > 0);
    blocks.list(sets.faces, entries);
    blocks.list(sets.directions, 3 * slices);
    blocks.list(sets.faceCounts, slices);
}

void layout(auto& blocks, Of<ExtrusionRecord> auto& extrude) {
    const std::size_t corners = blocks.count(extrude.profile.size() / 2);
    blocks.list(extrude.profile, 2 * corners);
    const std::size_t paths = blocks.count(extrude.pathPoints.size());
    blocks.list(extrude.pathPoints, paths);
    const std::size_t points = blocks.count(extrude.values.size());
    // The check waits until all three counts are known. A writer loses nothing by that, since the
    // dry run passes here before the first byte leaves.
    blocks.require(corners > 0 && paths > 0 && points > 0);
    blocks.list(extrude.values, points);
    blocks.list(extrude.scales, points);
    blocks.list(extrude.ups, 3 * points);
    blocks.list(extrude.positions, 3 * points);
}

void layout(auto& blocks, Of<SymbolInstancesRecord> auto& symbols) {
    const std::size_t count = blocks.count(symbols.values.size());
    blocks.require(count > 0);
    blocks.value(symbols.symbol.type);
    // In the older layout this block doesn't exist, and the offset keeps the value that
    // readRecord's reset gave it. Reading it anyway would take the next block for the offset and
    // shift all that follow.
    if (blocks.interfaceVersion() >= 120)
        blocks.value(symbols.symbol.offset);
    blocks.value(symbols.symbol.headLength);
    blocks.value(symbols.symbol.headWidth);
    blocks.value(symbols.symbol.resolution);
    blocks.list(symbols.values, count);
    blocks.list(symbols.lineValues, count);
    blocks.list(symbols.scales, count);
    blocks.list(symbols.positions, 3 * count);
    blocks.list(symbols.frames, 6 * count);
}

void layout(auto& blocks, Of<SymbolRecord> auto& symbol) {
    blocks.value(symbol.type);
    blocks.value(symbol.size);
    blocks.value(symbol.offset);
    blocks.value(symbol.headLength);
    blocks.value(symbol.headWidth);
    blocks.value(symbol.resolution);
}

void layout(auto& blocks, Of<TextsRecord> auto& record) {
    const std::size_t count = blocks.count(record.strings.size());
    blocks.require(count > 0);
    blocks.value(record.family);
    blocks.value(record.colourValue);
    blocks.value(record.kind);
    blocks.list(record.positions, 3 * count);
    blocks.list(record.justifications, count);
    blocks.list(record.wrapWidths, count);
    blocks.list(record.sizes, count);
    blocks.list(record.angles, count);
    blocks.texts(record.strings, count);
}

void layout(auto& blocks, Of<LegendRecord> auto& legend) {
    blocks.value(legend.position);
    blocks.value(legend.size);
    blocks.value(legend.anchor);
    blocks.value(legend.frame);
    blocks.value(legend.stepped);
    blocks.value(legend.vertical);
    // Both ends branch on the count that travels. Without ticks the record ends here after 7
    // blocks; with 2 ticks it has 14, as each string takes two.
    if (const std::size_t count = blocks.count(legend.ticks.size())) {
        blocks.value(legend.family);
        blocks.value(legend.colourValue);
        blocks.list(legend.ticks, count);
        blocks.texts(legend.strings, count);
    }
}

void layout(auto& blocks, Of<LabelRecord> auto& label) {
    blocks.value(label.position);
    blocks.value(label.size);
    blocks.value(label.anchor);
    blocks.value(label.frame);
    // Vertices, segments and texts are optional parts, each led by its count; a 0 stands alone,
    // and the lists of that part are left out on both ends.
    if (const std::size_t vertices = blocks.count(label.vertexValues.size())) {
        blocks.list(label.vertices, 2 * vertices);
        blocks.list(label.vertexValues, vertices);
    }
    if (const std::size_t segments = blocks.count(label.segmentValues.size())) {
        blocks.list(label.segments, 2 * segments);
        blocks.list(label.segmentValues, segments);
    }
    blocks.value(label.numFaces);
    // The number itself travels even when it is 0, so the reader knows whether the blocks of the
    // faces follow. The test also keeps negative numbers from the cast below.
    if (label.numFaces > 0) {
        const std::size_t entries = blocks.count(label.faces.size());
        blocks.require(entries > 0);
        blocks.list(label.faces, entries);
        if (const std::size_t values = blocks.count(label.faceValues.size())) {
            // Values for the faces may be missing altogether, but not in part: 4 values for 5
            // faces are refused.
            blocks.require(values == static_cast<std::size_t>(label.numFaces));
            blocks.list(label.faceValues, values);
        }
    }
    if (const std::size_t count = blocks.count(label.strings.size())) {
        blocks.value(label.family);
        blocks.value(label.colourValue);
        blocks.list(label.textPositions, 2 * count);
        blocks.list(label.justifications, count);
        blocks.list(label.textSizes, count);
        blocks.list(label.textAngles, count);
        blocks.texts(label.strings, count);
    }
}

void layout(auto& blocks, Of<ImageRecord> auto& image) {
    blocks.value(image.position);
    blocks.value(image.zoom);
    blocks.value(image.exactZoom);
    blocks.value(image.convertColours);
    blocks.value(image.anchor);
    blocks.value(image.keyColour);
    blocks.value(image.transparency);
    // The count is an argument, so its block comes before the data. A count of 0 passes here; it
    // is Write that refuses an empty image.
    blocks.list(image.encoded, blocks.count(image.encoded.size()));
}

void layout(auto& blocks, Of<TextureRecord> auto& texture) {
    blocks.value(texture.direction);
    blocks.value(texture.offset);
    blocks.value(texture.scale);
    blocks.value(texture.angle);
    blocks.value(texture.mode);
    blocks.value(texture.repeat);
    blocks.value(texture.blend);
    blocks.list(texture.encoded, blocks.count(texture.encoded.size()));
}

} // namespace

template <class Describe>
bool ViewerIF::writeBlocks(ViewerToken token, const Describe& describe) {
    // describe runs twice and must make the same calls both times without changing anything else.
    // The first header already needs the number of all blocks, which is known only after the dry
    // run.
    BlockWriter dry;
    describe(dry);
    // The order matters: when the dry run fails, not a byte has left and the stream is still in
    // step.
    if (!dry.ok() || !WriteToken(token))
        return false;
    BlockWriter blocks(*this, dry.blocks());
    describe(blocks);
    return blocks.ok();
}

template <class Describe>
bool ViewerIF::readBlocks(const Describe& describe) {
    // A reader holds no data back, so several in a row can read on in the same stream, as the two
    // calls of ReadInt in RequestViewerSize do.
    BlockReader blocks(*this);
    describe(blocks);
    return blocks.ok();
}

template <class Record>
bool ViewerIF::writeRecord(ViewerToken token, const Record& record) {
    return writeBlocks(token, [&](BlockWriter& blocks) { layout(blocks, record); });
}

template <class Record>
bool ViewerIF::readRecord(Record& record) {
    // An empty block leaves its numbers as they are, so the record starts from its defaults and
    // not from what the caller had in it.
    record = {};
    if (readBlocks([&](BlockReader& blocks) { layout(blocks, record); }))
        return true;
    // The caller gets the defaults, not a record that is half read.
    record = {};
    return false;
}

// Frames

bool ViewerIF::writeBytes(const void* data, std::size_t size) {
    // One call is one unit of the stream. A block thus takes three, the remaining number, the size
    // and the data, or two when it is empty.
    return writeTransfer(size, [&](std::size_t) { return std::span(static_cast<const std::byte*>(data), size); });
}

bool ViewerIF::readBytes(void* data, std::size_t size) {
    return readTransfer(size, [&](std::size_t) { return std::span(static_cast<std::byte*>(data), size); });
}

bool ViewerIF::writeNumber(int32_t value) {
    swapBytes(&value, 1);
    return writeBytes(&value, 4);
}

bool ViewerIF::readNumber(int32_t& value) {
    // The swap follows even after a failed read, so value means something only when the result is
    // true.
    const bool read = readBytes(&value, 4);
    swapBytes(&value, 1);
    return read;
}

bool ViewerIF::writeFrame(const Frame& frame, std::string_view name) {
    // A string_view need not end with a NUL, but the NUL is sent with the name, hence the copy.
    const std::string terminated(name);
    // The key goes without a NUL, the name with one that its size includes: a name of 4 characters
    // has size 5.
    return (writeBytes(frame.key.data(), frame.key.size()) ||
            fail(frame.writer, "Writing " + std::string(frame.noun) + " key")) &&
           (writeNumber(static_cast<int32_t>(name.size() + 1)) ||
            fail(frame.writer, "Writing " + std::string(frame.noun) + " size")) &&
           (writeBytes(terminated.c_str(), name.size() + 1) ||
            fail(frame.writer, "Writing " + std::string(frame.noun)));
}

// Moves on byte by byte until the last bytes read are the key.
bool ViewerIF::findKey(std::string_view key) {
    std::string bytes(key.size(), '\0');
    // In a stream that is in step, the key arrives as the unit that writeFrame made of it; only
    // the search below reads outside the units.
    if (!readBytes(bytes.data(), bytes.size()))
        return false;
    while (bytes != key) {
        // As many bytes at once as surely aren't beyond the key's end.
        std::size_t skipped = 1;
        // Finds the smallest shift after which the rest could begin the key. For "xxjeqCommandK" a
        // shift of 1 fails and 2 leaves "jeqCommandK", so two bytes are read, and "ey" completes
        // the key. The loop ends at the key's length at the latest, because an empty rest fits any
        // key.
        while (!key.starts_with(std::string_view(bytes).substr(skipped)))
            ++skipped;
        bytes.erase(0, skipped);
        bytes.resize(key.size());
        if (!readPlain(reinterpret_cast<std::byte*>(&bytes[key.size() - skipped]), skipped))
            return false;
    }
    return true;
}

// The name behind the key, or nothing when there is none that could be right.
std::optional<std::string> ViewerIF::readName(const Frame& frame) {
    const std::string noun(frame.noun);
    int32_t length = 0;
    // Large enough for each length that passes the check below, which therefore comes before the
    // read. A name has at most 63 characters besides its NUL.
    std::array<char, longestName> name{};
    if (!readNumber(length))
        fail(frame.reader, "Reading " + noun + " size");
    else if (length > static_cast<int32_t>(longestName))
        fail(frame.reader, static_cast<char>(std::toupper(noun[0])) + noun.substr(1) + " size too large");
    else if (length < 0 || (length > 0 && !readBytes(name.data(), static_cast<std::size_t>(length))))
        fail(frame.reader, "Reading " + noun);
    else
        return std::string(name.begin(), std::find(name.begin(), name.begin() + length, '\0'));
    return std::nullopt;
}

ViewerCommand ViewerIF::ReadCommand() {
    if (!findKey(commandFrame.key))
        return ViewerCommand::failed; // the usual end of a connection: no message
    const std::optional<std::string> name = readName(commandFrame);
    // An unusable name gives the same result as a missing key; only the message on standard error
    // tells them apart.
    return name ? findCommand(*name) : ViewerCommand::failed;
}

bool ViewerIF::WriteCommand(ViewerCommand command) {
    return writeFrame(commandFrame, CommandName(command));
}

bool ViewerIF::SendCommand(ViewerCommand command) {
    return WriteCommand(command) && Flush();
}

bool ViewerIF::SendCommand(ViewerCommand command, const std::string& text) {
    // The chain stops at the first failure, so no argument follows a broken command and nothing is
    // flushed.
    return WriteCommand(command) && writeText(text) && Flush();
}

bool ViewerIF::SendCommand(ViewerCommand command, int32_t value) {
    return WriteCommand(command) && writeInt(value) && Flush();
}

bool ViewerIF::writeInt(int32_t value) {
    BlockWriter blocks(*this, 1);
    blocks.value(value);
    return blocks.ok();
}

bool ViewerIF::writeText(const std::string& text) {
    // Two blocks, the length and the characters: "Plane 1" goes out as the number 8 and then 8
    // bytes. The number is fixed, so no dry run is needed.
    BlockWriter blocks(*this, 2);
    blocks.text(text);
    return blocks.ok();
}

bool ViewerIF::ReadInt(int32_t& value) {
    return readBlocks([&](BlockReader& blocks) { blocks.value(value); });
}

bool ViewerIF::ReadString(std::string& text) {
    return readBlocks([&](BlockReader& blocks) { blocks.text(text); });
}

ViewerToken ViewerIF::ReadToken() {
    if (!findKey(tokenFrame.key)) {
        // Unlike a missing command this gets a message, because within a list at least DONE is
        // still due.
        fail(tokenFrame.reader, "Reading token key");
        return ViewerToken::failed;
    }
    const std::optional<std::string> name = readName(tokenFrame);
    return name ? findToken(*name) : ViewerToken::failed;
}

bool ViewerIF::WriteToken(ViewerToken token) {
    return writeFrame(tokenFrame, TokenName(token));
}

bool ViewerIF::LoadGraphicBracket(bool begin) {
    // && binds tighter than ?:, so the flush belongs to DONE alone. The opening command is only
    // written and waits for a later flush.
    return begin ? WriteCommand(ViewerCommand::LOAD_GRAPHIC) : WriteToken(ViewerToken::DONE) && Flush();
}

bool ViewerIF::SetParametersBracket(bool begin) {
    return begin ? WriteCommand(ViewerCommand::SET_PARAMETRS) : WriteToken(ViewerToken::DONE) && Flush();
}

// Parameters

bool ViewerIF::WriteIntParameter(ViewerToken token, int32_t value) {
    return WriteToken(token) && writeInt(value);
}

bool ViewerIF::WriteTextParameter(ViewerToken token, const std::string& text) {
    return WriteToken(token) && writeText(text);
}

bool ViewerIF::WriteCamera(std::span<const std::string, 7> texts) {
    // Each text is a message of its own with the headers 1 and 0, which lets ReadCamera take it
    // with one ReadString.
    return WriteToken(ViewerToken::CAMERA) &&
           std::ranges::all_of(texts, [this](const std::string& text) { return writeText(text); });
}

bool ViewerIF::WriteCamera2(std::span<const std::string, 6> texts) {
    return WriteToken(ViewerToken::CAMERA2) &&
           std::ranges::all_of(texts, [this](const std::string& text) { return writeText(text); });
}

bool ViewerIF::ReadCamera(std::span<std::string> texts) {
    // The length of the span decides how many texts are read, so it must fit the token: 7 after
    // CAMERA, 6 after CAMERA2. Otherwise the stream gets out of step.
    return std::ranges::all_of(texts, [this](std::string& text) { return ReadString(text); });
}

// Object data

// Every list of values is its count and a block of `width` numbers each.
template <class T>
bool ViewerIF::writeList(ViewerToken token, std::span<const T> numbers, std::size_t width) {
    return writeBlocks(token, [&](BlockWriter& blocks) {
        // The division drops a remainder, which list then notices: 7 numbers of width 3 give the
        // count 2, 6 are expected, and nothing is sent.
        const std::size_t count = blocks.count(numbers.size() / width);
        blocks.require(count > 0);
        blocks.list(numbers, width * count);
    });
}

template <class T>
bool ViewerIF::readList(std::vector<T>& numbers, std::size_t width, const ListCheck& check) {
    return readBlocks([&](BlockReader& blocks) {
        const std::size_t count = blocks.count();
        blocks.require(count > 0 && (!check.expected || *check.expected == count));
        // The last header read is that of the count, so 1 means that the list is the only block
        // left. The check must stand before list, which reads the next header.
        blocks.require(!check.alone || blocks.remaining() == 1);
        // After a refusal this only empties the vector; the data of the refused list stay unread
        // in the stream.
        blocks.list(numbers, width * count);
    });
}

bool ViewerIF::WriteVertices(std::span<const float> xyz) {
    return writeList(ViewerToken::VERTICES, xyz, 3);
}

bool ViewerIF::ReadVertices(std::vector<float>& xyz) {
    return readList(xyz, 3, {});
}

bool ViewerIF::WriteLines(std::span<const int32_t> pairs) {
    return writeList(ViewerToken::LINES, pairs, 2);
}

bool ViewerIF::ReadLines(std::vector<int32_t>& pairs) {
    return readList(pairs, 2, {});
}

bool ViewerIF::writePairList(ViewerToken token, int32_t count, std::span<const int32_t> entries) {
    return writeBlocks(token, [&](BlockWriter& blocks) {
        // Depending on the token, count means polygons or a dimension, so only its sign is checked
        // here and not its relation to the entries.
        blocks.require(count > 0 && !entries.empty());
        blocks.value(count);
        blocks.list(entries, blocks.count(entries.size()));
    });
}

bool ViewerIF::WriteFaces(int32_t count, std::span<const int32_t> entries) {
    return writePairList(ViewerToken::FACES, count, entries);
}

bool ViewerIF::WriteStreakLines(int32_t dimension, std::span<const int32_t> lengths) {
    return writePairList(ViewerToken::STREAK_LINES, dimension, lengths);
}

bool ViewerIF::ReadPairList(int32_t& count, std::vector<int32_t>& entries) {
    return readBlocks([&](BlockReader& blocks) {
        blocks.value(count);
        const std::size_t length = blocks.count();
        blocks.require(count > 0 && length > 0);
        blocks.list(entries, length);
    });
}

bool ViewerIF::WriteSingleValue(ViewerToken token, float value) {
    return writeBlocks(token, [&](BlockWriter& blocks) {
        // Refuses NaN as well as negative numbers, which leaves -1 free as the mark that
        // ReadSingleValue uses.
        blocks.require(value >= 0);
        blocks.value(value);
    });
}

bool ViewerIF::ReadSingleValue(float& value) {
    // Stays in place when the read fails early or the block is empty, so the caller can tell that
    // no value came.
    value = -1;
    return readBlocks([&](BlockReader& blocks) { blocks.value(value); });
}

bool ViewerIF::WriteValues(ViewerToken token, std::span<const float> values) {
    return writeList(token, values, 1);
}

bool ViewerIF::ReadCountedValues(std::size_t expected, std::vector<float>& values) {
    return readList(values, 1, {.expected = expected});
}

bool ViewerIF::ReadCheckedValues(std::size_t expected, std::vector<float>& values) {
    return readList(values, 1, {.expected = expected, .alone = true});
}

bool ViewerIF::WriteVectors(ViewerToken token, std::span<const float> xyz) {
    return writeList(token, xyz, 3);
}

bool ViewerIF::ReadCheckedVectors(std::size_t expected, std::vector<float>& xyz) {
    return readList(xyz, 3, {.expected = expected, .alone = true});
}

bool ViewerIF::WriteColorMap(std::span<const float> entries) {
    return writeList(ViewerToken::COLOR_MAP, entries, 4);
}

bool ViewerIF::ReadColorMap(std::vector<float>& entries) {
    return readList(entries, 4, {});
}

bool ViewerIF::WriteTransparencyMap(std::span<const float> entries) {
    return writeList(ViewerToken::TRANSPARENCY_MAP, entries, 2);
}

bool ViewerIF::ReadTransparencyMap(std::vector<float>& entries) {
    return readList(entries, 2, {});
}

bool ViewerIF::Write(const FaceSetsRecord& record) {
    return writeRecord(ViewerToken::FACE_SETS, record);
}
bool ViewerIF::Write(const ExtrusionRecord& record) {
    return writeRecord(ViewerToken::EXTRUDE, record);
}
bool ViewerIF::Write(const SymbolInstancesRecord& record) {
    return writeRecord(ViewerToken::OBJECT, record);
}
bool ViewerIF::Write(const SymbolRecord& record) {
    return writeRecord(ViewerToken::SYMBOL, record);
}
bool ViewerIF::Write(const TextsRecord& record) {
    return writeRecord(ViewerToken::TEXTS, record);
}
bool ViewerIF::Write(const LegendRecord& record) {
    return writeRecord(ViewerToken::LEGEND, record);
}
bool ViewerIF::Write(const LabelRecord& record) {
    return writeRecord(ViewerToken::LABEL, record);
}
bool ViewerIF::Write(const ImageRecord& record) {
    // The layout accepts an empty list of encoded data, so the test stands here, before the token
    // is written.
    return !record.encoded.empty() && writeRecord(ViewerToken::IMAGE, record);
}
bool ViewerIF::Write(const TextureRecord& record) {
    return !record.encoded.empty() && writeRecord(ViewerToken::TEXTURE, record);
}

bool ViewerIF::Read(FaceSetsRecord& record) {
    return readRecord(record);
}
bool ViewerIF::Read(ExtrusionRecord& record) {
    return readRecord(record);
}
bool ViewerIF::Read(TextsRecord& record) {
    return readRecord(record);
}
bool ViewerIF::Read(LegendRecord& record) {
    return readRecord(record);
}
bool ViewerIF::Read(LabelRecord& record) {
    return readRecord(record);
}
bool ViewerIF::Read(ImageRecord& record) {
    return readRecord(record);
}

bool ViewerIF::Read(SymbolInstancesRecord& record) {
    const bool read = readRecord(record);
    // Done here and not in the layout, which also handles const records. It runs after a failed
    // read too, so the defaults get the same check.
    keepHeadInside(record.symbol);
    return read;
}

bool ViewerIF::Read(SymbolRecord& record) {
    const bool read = readRecord(record);
    keepHeadInside(record);
    return read;
}

bool ViewerIF::Read(TextureRecord& record) {
    const bool read = readRecord(record);
    float* d = record.direction;
    // Scales the direction to length 1: (0, 3, 4) has length 5 and becomes (0, 0.6, 0.8). A zero
    // vector stays as it is, which avoids the division by 0.
    if (const float length = std::hypot(d[0], d[1], d[2]); length > 0)
        std::for_each(d, d + 3, [length](float& component) { component /= length; });
    return read;
}

// Questions

bool ViewerIF::RequestCamera(const std::string& view, CameraRecord& camera) {
    // The command is flushed before the wait, or both ends could wait for each other. The camera
    // isn't reset first, so an empty block in the answer leaves the caller's value.
    return SendCommand(ViewerCommand::GET_CAMERA, view) &&
           readBlocks([&](BlockReader& blocks) { cameraBlocks(blocks, camera); });
}

bool ViewerIF::ReplyCamera(const CameraRecord& camera) {
    // The headers thus run from 5 down to 1. A demand for 0 at the end of readBlocks would make
    // RequestCamera reject this answer.
    BlockWriter blocks(*this, 6); // the last block counts one more that never comes
    cameraBlocks(blocks, camera);
    return blocks.ok() && Flush();
}

bool ViewerIF::RequestViewerSize(int32_t& width, int32_t& height) {
    return SendCommand(ViewerCommand::GET_VIEWER_SIZE) && ReadInt(width) && ReadInt(height);
}

bool ViewerIF::ReplyViewerSize(int32_t width, int32_t height) {
    BlockWriter blocks(*this, 2);
    blocks.value(width);
    blocks.value(height);
    return blocks.ok() && Flush();
}

bool ViewerIF::RequestProjectedArea(const float (&direction)[3], const std::vector<std::string>& names, float& area) {
    // Counted by hand, since no dry run takes place: the direction, the number of names and two
    // blocks for each name, so 3 names make 8. Creating the writer sends nothing, and the command
    // still goes first.
    BlockWriter blocks(*this, 2 + 2 * static_cast<int>(names.size()));
    if (!WriteCommand(ViewerCommand::GET_PROJECTED_AREA))
        return false;
    blocks.value(direction);
    blocks.texts(names, blocks.count(names.size()));
    return blocks.ok() && Flush() && ReadSingleValue(area);
}

bool ViewerIF::ReadProjectedAreaRequest(float (&direction)[3], std::vector<std::string>& names) {
    return readBlocks([&](BlockReader& blocks) {
        blocks.value(direction);
        blocks.texts(names, blocks.count());
    });
}

bool ViewerIF::ReplyProjectedArea(float area) {
    // A bare block without a token, the form that ReadSingleValue expects at the end of
    // RequestProjectedArea.
    BlockWriter blocks(*this, 1);
    blocks.value(area);
    return blocks.ok() && Flush();
}
