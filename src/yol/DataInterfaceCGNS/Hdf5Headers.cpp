/*
 * Reads the objects of an HDF5 file with `pread`, without the library. The constructor checks the
 * start of the file and sets `size_`, which bounds each later piece; in a file of another form it
 * is 0, so pieces come back empty and `read` fails. `read` verifies one object header by its
 * checksum, then passes its messages and those of its continuations to the functions that fill the
 * `Object`, with `LinkHeap` fetching links kept elsewhere. `Bytes` turns bad instead of running
 * past its piece, so several fields can be taken before one test. Nothing in the reader changes
 * after construction, so threads share no position.
 */
#include "yol/DataInterfaceCGNS/Hdf5Headers.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace yol {

namespace {

using namespace std::string_view_literals;

// An address with all bits set marks something that was not stored.
constexpr uint64_t nowhere = UINT64_MAX;
constexpr size_t sizeOfChecksum = sizeof(uint32_t);

// Takes numbers and texts from a piece of the file; what lies beyond its end turns it bad.
class Bytes {
  public:
    // Keeps a view only, so the string behind the piece must outlive this object and the texts
    // taken from it.
    explicit Bytes(std::string_view piece) : left_(piece) {}

    bool isGood() const { return isGood_; }
    size_t size() const { return left_.size(); }
    // Taking too much also drops what is left, so later fields come out as 0 or empty and one test
    // of `isGood` at the end covers them all.
    std::string_view take(size_t count) {
        if (count > left_.size()) {
            isGood_ = false;
            left_ = {};
            return {};
        }
        const std::string_view taken = left_.substr(0, count);
        left_.remove_prefix(count);
        return taken;
    }
    // Fills the low bytes of the value first, which needs a little-endian machine: the bytes 10 02
    // (hex) give 0x0210, or 528. Missing bytes give 0.
    uint64_t number(size_t bytes) {
        uint64_t value = 0;
        const std::string_view taken = take(bytes);
        taken.copy(reinterpret_cast<char*>(&value), sizeof value);
        return value;
    }

  private:
    std::string_view left_;
    bool isGood_ = true;
};

// The messages that make up an object header.
enum Message {
    dataspace = 1,
    linkInfo = 2,
    datatype = 3,
    link = 6,
    externalFiles = 7,
    layout = 8,
    attribute = 12,
    continuation = 16,
    attributeInfo = 21
};

// The sizes begin at byte 4 in version 2 and at byte 8 in version 1. A dataspace without
// dimensions is refused.
bool readSizes(Bytes bytes, std::vector<int64_t>& sizes) {
    // Declarators run from left to right, so fields must be declared in the order in which they
    // are stored.
    const uint64_t version = bytes.number(1), count = bytes.number(1);
    bytes.take(version == 2 ? 2 : 6);
    for (uint64_t i = 0; i < count; ++i)
        sizes.push_back(int64_t(bytes.number(8)));
    return bytes.isGood() && (version == 1 || version == 2) && count > 0;
}

// The lowest two flag bits tell how wide the length of the name is: 0, 1, 2, 3 mean 1, 2, 4, 8
// bytes. A link without its order of creation is refused, since `read` sorts by it.
bool readLink(Bytes bytes, Hdf5Headers::Link& link) {
    const uint64_t version = bytes.number(1), flags = bytes.number(1);
    const uint64_t kind = flags & 8 ? bytes.number(1) : 0; // 0: to an object in this file
    const bool hasOrder = flags & 4;
    link.order = hasOrder ? int64_t(bytes.number(8)) : 0;
    bytes.take(flags & 16 ? 1 : 0);
    link.name = bytes.take(bytes.number(size_t(1) << (flags & 3)));
    link.address = bytes.number(8);
    return bytes.isGood() && version == 1 && kind == 0 && hasOrder;
}

// Of the three that tell what a node is.
bool readAttribute(Bytes bytes, Hdf5Headers::Object& object) {
    const uint64_t version = bytes.number(1), flags = bytes.number(1);
    const size_t nameSize = bytes.number(2), typeSize = bytes.number(2), spaceSize = bytes.number(2);
    bytes.take(1);
    std::string_view name = bytes.take(nameSize);
    // The stored size of a name counts its closing zero, which would spoil the comparisons below.
    name = name.substr(0, name.find('\0'));
    std::string* const text = name == "name"    ? &object.name
                              : name == "label" ? &object.label
                              : name == "type"  ? &object.type
                                                : nullptr;
    Bytes type(bytes.take(typeSize));
    bytes.take(spaceSize);
    constexpr uint64_t string = 3;
    // Other versions arrange these parts differently, and flags mark parts kept elsewhere; then
    // even the name can't be relied on. This is why the test comes before attributes with other
    // names are let pass.
    if (!bytes.isGood() || version != 3 || flags != 0)
        return false;
    if (!text)
        return true;
    if ((type.number(1) & 15) != string)
        return false;
    type.take(3);
    // The size of the string type is the length of the value, which follows directly behind the
    // dataspace. Shorter strings are filled up, so the text ends at the first zero.
    const std::string_view value = bytes.take(type.number(4));
    *text = value.substr(0, value.find('\0'));
    return bytes.isGood();
}

// Where lists of links and attributes have moved that outgrew the header; nowhere when they didn't.
struct Elsewhere {
    // `sizeOfOrder` is the width of an optional field before the addresses: 8 bytes for links, 2
    // for attributes. A message cut short gives 0 rather than `nowhere`, so it isn't mistaken for
    // one without a heap.
    Elsewhere(Bytes bytes, size_t sizeOfOrder) {
        bytes.take(1);
        bytes.take(bytes.number(1) & 1 ? sizeOfOrder : 0);
        heap = bytes.number(8);
        index = bytes.number(8);
    }
    uint64_t heap, index;
};

// What the format writes behind each header: Jenkins' hash "lookup3".
uint32_t checksumOf(std::string_view text) {
    uint32_t words[3];
    std::ranges::fill(words, 0xdeadbeef + uint32_t(text.size()));
    auto& [a, b, c] = words;
    const auto add = [&] {
        // Zeros stand in for the bytes that a last, shorter piece lacks.
        uint32_t next[3] = {};
        std::memcpy(next, text.data(), std::min(text.size(), sizeof next));
        for (size_t i = 0; i < 3; ++i)
            words[i] += next[i];
    };
    const auto mix = [](uint32_t& from, uint32_t& by, uint32_t& to, int bits) {
        from = (from - by) ^ std::rotl(by, bits);
        by += to;
    };
    // Stops while 1 to 12 bytes are left, because the last piece is finished differently even when
    // it is full: 24 bytes take one round here and leave 12 for the end.
    for (; text.size() > sizeof words; text.remove_prefix(sizeof words)) {
        add();
        for (const std::array bits : {std::array{4, 6, 8}, {16, 19, 4}}) {
            mix(a, c, b, bits[0]);
            mix(b, a, c, bits[1]);
            mix(c, b, a, bits[2]);
        }
    }
    if (text.empty())
        return c;
    add();
    const auto finish = [](uint32_t& to, uint32_t by, int bits) { to = (to ^ by) - std::rotl(by, bits); };
    finish(c, b, 14);
    finish(a, c, 11);
    finish(b, a, 25);
    finish(c, b, 16);
    finish(a, c, 4);
    finish(b, a, 14);
    finish(c, b, 24);
    return c;
}

// The last four bytes must be the checksum of all before them. Texts of four bytes or fewer fail,
// as nothing would be left to sum up.
bool isIntact(std::string_view withChecksum) {
    const size_t size = withChecksum.size() - std::min(withChecksum.size(), sizeOfChecksum);
    return size > 0 &&
           Bytes(withChecksum.substr(size)).number(sizeOfChecksum) == checksumOf(withChecksum.substr(0, size));
}

// How many bytes the format spends on numbers up to `greatest`: 1 for 255, 2 for 256, and 1 even
// for 0.
size_t bytesFor(uint64_t greatest) {
    return (static_cast<size_t>(std::bit_width(std::max<uint64_t>(greatest, 1))) - 1) / 8 + 1;
}

} // namespace

// What a group keeps of its links outside of its header: their texts lie in blocks of growing size, which lists of
// addresses find, and a tree tells the place of each.
class Hdf5Headers::LinkHeap {
  public:
    // Collects every test in `isKnown_`, which `read` checks before it uses any of these numbers.
    LinkHeap(const Hdf5Headers& file, uint64_t address) : file_(file) {
        const std::string piece = file.readPiece(address, 146);
        Bytes header(piece);
        isKnown_ = header.take(4) == "FRHP" && header.number(1) == 0;
        header.take(2);
        isKnown_ &= header.number(2) == 0; // no filters
        constexpr uint64_t hasChecksums = 2;
        // Blocks with checksums have four more bytes in their header, and `isIntactBlock` counts
        // on them.
        isKnown_ &= (header.number(1) & hasChecksums) != 0;
        header.take(4 + 12 * 8);
        width_ = header.number(2);
        smallest_ = header.number(8);
        greatest_ = header.number(8);
        // The width of offsets is given in bits and rounded up to whole bytes: 32 bits make 4
        // bytes, 33 make 5.
        offsetBytes_ = (header.number(2) + 7) / 8;
        header.take(2);
        root_ = header.number(8);
        rows_ = header.number(2);
        // Powers of two let `readLinkAt` find a row by counting bits, and as 0 is none, its
        // divisions have a divisor. The upper limits keep damaged numbers from asking for huge
        // blocks or shifting too far.
        isKnown_ &= header.isGood() && std::has_single_bit(width_) && std::has_single_bit(smallest_) &&
                    std::has_single_bit(greatest_) && width_ < 1 << 12 && smallest_ <= greatest_ &&
                    greatest_ < 1 << 30 && offsetBytes_ <= 6 && rows_ <= 32;
    }

    // Adds the links that the tree names. False for what only the library can read.
    bool read(uint64_t treeAddress, std::vector<Link>& links) {
        const std::string piece = file_.readPiece(treeAddress, 38);
        Bytes header(piece);
        constexpr uint64_t linksByName = 5;
        if (!isKnown_ || header.take(4) != "BTHD" || header.number(1) != 0 || header.number(1) != linksByName)
            return false;
        nodeSize_ = header.number(4);
        recordSize_ = header.number(2);
        const uint64_t depth = header.number(2);
        header.take(2);
        const uint64_t root = header.number(8), count = header.number(2);
        constexpr uint64_t overhead = 10; // of a node
        // A record holds the checksum of a name (4), a byte of flags, the offset in the heap and a
        // length (2).
        if (!header.isGood() || depth > 8 || recordSize_ != 4 + 1 + offsetBytes_ + 2 || nodeSize_ < 64 ||
            nodeSize_ > 1 << 20)
            return false;
        // The widths of the counts aren't stored but follow from how many records fit. With nodes
        // of 512 bytes and records of 11, a leaf holds 502 / 11 = 45, so counts take 1 byte. A
        // node above has pointers of 9 bytes and holds 493 / 20 = 24 records, its branch 25 * 45 +
        // 24 = 1149, so the next level needs 2 bytes for sums.
        uint64_t most = (nodeSize_ - overhead) / recordSize_, mostBelow = most;
        countBytes_ = bytesFor(most);
        for (uint64_t level = 1; level <= depth; ++level) {
            sumBytes_.push_back(level == 1 ? 0 : bytesFor(mostBelow));
            const uint64_t pointer = 8 + countBytes_ + sumBytes_.back();
            most = (nodeSize_ - overhead - pointer) / (recordSize_ + pointer);
            mostBelow = (most + 1) * mostBelow + most;
        }
        return readNode(root, count, depth, links);
    }

  private:
    // Adds the links of this node, then those of its children. They come in the order of the tree,
    // not of their creation; `read` of the file sorts them afterwards.
    bool readNode(uint64_t address, uint64_t count, uint64_t depth, std::vector<Link>& links) {
        const std::string piece = file_.readPiece(address, nodeSize_);
        Bytes node(piece);
        if (node.take(4) != (depth == 0 ? "BTLF" : "BTIN"))
            return false;
        node.take(2);
        for (uint64_t i = 0; i < count; ++i) {
            const uint64_t checksum = node.number(4);
            constexpr uint64_t isElsewhere = 0x30, shortest = 12; // of the texts
            const uint64_t flags = node.number(1), offset = node.number(offsetBytes_), length = node.number(2);
            // The name found must give the checksum in the record, which shows that tree and heap
            // belong together. A failed link stays in the list, but false ends the whole read.
            if (!node.isGood() || flags & isElsewhere || !readLinkAt(offset, length, links.emplace_back()) ||
                checksumOf(links.back().name) != checksum ||
                links.size() > file_.size_ / shortest) // damage may lead in a circle
                return false;
        }
        // A node above the leaves has one child more than it has records, hence `<=`.
        for (uint64_t i = 0; i <= count && depth > 0; ++i) {
            const uint64_t child = node.number(8), ofChild = node.number(countBytes_);
            node.take(sumBytes_[depth - 1]);
            if (!node.isGood() || !readNode(child, ofChild, depth - 1, links))
                return false;
        }
        return node.isGood();
    }

    // Blocks that follow each other are as large as all before them; of each size there are `width_`, of the smallest
    // twice as many. Above the greatest size they hold lists like this one.
    bool readLinkAt(uint64_t offset, uint64_t length, Link& link) {
        // Neighbouring links often share a block, so it is read again only when the text isn't
        // wholly inside the one kept.
        if (offset < blockBegin_ || offset - blockBegin_ + length > block_.size()) {
            uint64_t address = root_, begin = 0, size = smallest_;
            for (uint64_t rows = rows_; rows > 0;) {
                // With 4 blocks per row and a smallest size of 512, row 0 covers 2048 bytes.
                // Offset 5000 gives 5000 / 2048 = 2, thus row 2, where blocks have 1024 bytes and
                // begin at 4096; column 0 holds it.
                const uint64_t inList = offset - begin, row = uint64_t(std::bit_width(inList / (smallest_ * width_)));
                if (row >= rows)
                    return false;
                size = row == 0 ? smallest_ : smallest_ << (row - 1);
                const uint64_t rowBegin = row == 0 ? 0 : size * width_, column = (inList - rowBegin) / size;
                // The addresses follow the signature and version (5), the address of the heap (8)
                // and the list's own offset.
                const std::string entry =
                    file_.readPiece(address + 5 + 8 + offsetBytes_ + 8 * (row * width_ + column), 8);
                if (file_.readPiece(address, 4) != "FHIB")
                    return false;
                begin += rowBegin + column * size;
                address = Bytes(entry).number(8);
                // A list has as many rows as fill its size: 131072 / 2048 = 64 gives 7 rows. With
                // 0 rows the address is that of a block with texts, which ends the search; a root
                // without rows is such a block from the start.
                rows = size <= greatest_ ? 0 : uint64_t(std::bit_width(size / (smallest_ * width_)));
            }
            block_ = file_.readPiece(address, size);
            blockBegin_ = begin;
            if (!isIntactBlock() || offset - begin + length > block_.size())
                return false;
        }
        return readLink(Bytes(std::string_view(block_).substr(offset - blockBegin_, length)), link);
    }

    // This checksum lies inside of the block and was formed with its own four bytes set to zero,
    // so a copy is cleared there before it is summed up.
    bool isIntactBlock() const {
        Bytes header(block_);
        const bool isBlock = header.take(4) == "FHDB" && header.number(1) == 0;
        header.take(8 + offsetBytes_);
        std::string summed = block_;
        const size_t at = summed.size() - header.size();
        const uint64_t checksum = header.number(sizeOfChecksum);
        if (header.isGood())
            std::fill_n(&summed[at], sizeOfChecksum, '\0');
        return isBlock && header.isGood() && checksumOf(summed) == checksum;
    }

    const Hdf5Headers& file_;
    bool isKnown_ = false;
    uint64_t width_ = 0, smallest_ = 0, greatest_ = 0, root_ = 0, rows_ = 0;
    size_t offsetBytes_ = 0;
    uint64_t nodeSize_ = 0, recordSize_ = 0;
    size_t countBytes_ = 0;        // of a number of records
    std::vector<size_t> sumBytes_; // of a number of records in a whole branch, by depth from 1
    std::string block_;            // the one read last
    uint64_t blockBegin_ = 0;
};

// Without O_NONBLOCK, opening a named pipe could wait for a writer. A file that can't be opened or
// isn't a regular one leaves `size_` at 0, and no exception tells of it.
Hdf5Headers::Hdf5Headers(const std::string& path) : file_(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)) {
    struct stat state = {};
    if (file_ >= 0 && fstat(file_, &state) == 0 && S_ISREG(state.st_mode))
        size_ = uint64_t(state.st_size);
    const std::string piece = readPiece(0, 48);
    Bytes start(piece);
    const bool isHdf5 = start.take(8) == "\x89HDF\r\n\x1a\n"sv;
    const uint64_t version = start.number(1), sizeOfOffsets = start.number(1), sizeOfLengths = start.number(1);
    const uint64_t flags = start.number(1), base = start.number(8), extension = start.number(8);
    const uint64_t end = start.number(8);
    root_ = start.number(8);
    // Only addresses of 8 bytes that count from the start of the file can serve as positions for
    // `readPiece`.
    if (!isHdf5 || version < 2 || version > 3 || sizeOfOffsets != 8 || sizeOfLengths != 8 || base != 0)
        size_ = 0;
    // Others are open for writing, lie in several files, or lack their end.
    isPlain_ = size_ > 0 && (version == 2 || flags == 0) && extension == nowhere && end <= size_;
}

Hdf5Headers::~Hdf5Headers() {
    if (file_ >= 0)
        close(file_);
}

// A failed read gives an empty piece, so callers must compare the size or go through `Bytes`.
std::string Hdf5Headers::readPiece(uint64_t at, uint64_t size) const {
    if (at >= size_)
        return {};
    std::string piece(std::min(size, size_ - at), '\0');
    const ssize_t count = pread(file_, piece.data(), piece.size(), off_t(at));
    piece.resize(size_t(std::max<ssize_t>(count, 0)));
    return piece;
}

// Expects a fresh `object`, since links and sizes are appended; after false it may be partly
// filled.
bool Hdf5Headers::read(uint64_t address, Object& object) const {
    constexpr size_t usualSize = 1 << 9;
    std::string piece = readPiece(address, usualSize);
    Bytes header(piece);
    if (header.take(4) != "OHDR" || header.number(1) != 2)
        return false;
    const uint64_t flags = header.number(1);
    // Optional times take 16 bytes and limits for attributes 4.
    header.take((flags & 32 ? 16 : 0) + (flags & 16 ? 4 : 0));
    const uint64_t sizeOfFirst = header.number(size_t(1) << (flags & 3));
    const size_t begin = piece.size() - header.size();
    // A size beyond the file is refused before it enters the sums below, which could otherwise
    // overflow.
    if (!header.isGood() || sizeOfFirst > size_)
        return false;
    if (piece.size() < begin + sizeOfFirst + sizeOfChecksum)
        piece = readPiece(address, begin + sizeOfFirst + sizeOfChecksum);
    // `isIntact` looks for the checksum at the very end, so what was read beyond it must go.
    piece.resize(std::min(piece.size(), begin + sizeOfFirst + sizeOfChecksum));
    if (piece.size() < begin + sizeOfFirst + sizeOfChecksum || !isIntact(piece))
        return false;
    std::vector<std::pair<uint64_t, uint64_t>> continuations; // their places and sizes
    if (!readMessages(std::string_view(piece).substr(begin, sizeOfFirst), flags, object, continuations))
        return false;
    constexpr size_t mostContinuations = 10'000; // damage may lead in a circle
    for (size_t i = 0; i < continuations.size(); ++i) {
        // A copy, because `readMessages` may append to `continuations` and move its elements; the
        // loop goes by index for the same reason.
        const auto [at, size] = continuations[i];
        piece = readPiece(at, size);
        if (size <= 8 || piece.size() != size || !piece.starts_with("OCHK") || !isIntact(piece) ||
            i == mostContinuations ||
            !readMessages(std::string_view(piece).substr(4, size - 4 - sizeOfChecksum), flags, object, continuations))
            return false;
    }
    std::ranges::sort(object.links, {}, &Link::order);
    return true;
}

bool Hdf5Headers::readMessages(std::string_view chunk, uint64_t flags, Object& object,
                               std::vector<std::pair<uint64_t, uint64_t>>& continuations) const {
    const size_t sizeOfHead = flags & 4 ? 6 : 4;
    // A rest too short for the head of a message is a gap and ends the chunk.
    for (Bytes left(chunk); left.size() >= sizeOfHead;) {
        const uint64_t kind = left.number(1), size = left.number(2), messageFlags = left.number(1);
        left.take(sizeOfHead - 4);
        const std::string_view text = left.take(size);
        Bytes message(text);
        constexpr uint64_t isShared = 2;
        // A shared message holds only a reference to its content, which the readers below would
        // take for the content itself.
        if (!left.isGood() || (kind != 0 && messageFlags & isShared))
            return false;
        // Kinds without a branch below are passed over and count as known.
        bool isKnown = true;
        if (kind == continuation) {
            // Read on its own line, because the order in which arguments are evaluated isn't
            // fixed, and the place is stored before the size.
            const uint64_t at = message.number(8);
            continuations.emplace_back(at, message.number(8));
        } else if (kind == link)
            isKnown = readLink(message, object.links.emplace_back());
        else if (kind == linkInfo) {
            const Elsewhere links(message, 8);
            isKnown = links.heap == nowhere || LinkHeap(*this, links.heap).read(links.index, object.links);
        } else if (kind == attributeInfo)
            isKnown = Elsewhere(message, 2).heap == nowhere;
        else if (kind == attribute)
            isKnown = readAttribute(message, object);
        else if (kind == dataspace)
            isKnown = readSizes(message, object.sizes);
        else if (kind == datatype)
            object.storedType = message.take(message.size());
        else if (kind == externalFiles)
            isKnown = false;
        else if (kind == layout)
            isKnown = readLayout(text, object);
        // The readers work on copies of `message` and report by their result; its own state covers
        // only what was taken from it here.
        if (!isKnown || !message.isGood())
            return false;
    }
    return true;
}

// Forms other than the two below still mark the object as data, but leave `size` at 0 and `offset`
// at -1.
bool Hdf5Headers::readLayout(std::string_view text, Object& object) const {
    Bytes message(text);
    constexpr uint64_t compact = 0, contiguous = 1;
    const uint64_t version = message.number(1), form = message.number(1);
    object.isData = true;
    if (form == compact) {
        object.values = message.take(message.number(2));
        object.size = object.values.size();
    } else if (form == contiguous) {
        const uint64_t at = message.number(8), length = message.number(8);
        // Data that was never written has no address, and `offset` stays -1.
        if (at != nowhere && length > 0) {
            // Compared by subtraction, since `at + length` could overflow.
            if (at > size_ || length > size_ - at)
                return false; // it lies beyond the end
            object.offset = int64_t(at);
            object.size = length;
        }
        if (length <= fewBytes && object.offset >= 0)
            object.values = readPiece(at, length);
    }
    return message.isGood() && (version == 3 || version == 4);
}

bool Hdf5Headers::isNative(std::string_view stored, std::string_view type) {
    // Class and properties of little-endian numbers; the upper half of the first byte is a version.
    static constexpr std::pair<std::string_view, std::string_view> forms[] = {
        {"C1", "\0\x08\0\0\x01\0\0\0\0\0\x08\0"sv},
        {"I4", "\0\x08\0\0\x04\0\0\0\0\0\x20\0"sv},
        {"I8", "\0\x08\0\0\x08\0\0\0\0\0\x40\0"sv},
        {"R4", "\x01\x20\x1f\0\x04\0\0\0\0\0\x20\0\x17\x08\0\x17\x7f\0\0\0"sv},
        {"R8", "\x01\x20\x3f\0\x08\0\0\0\0\0\x40\0\x34\x0b\0\x34\xff\x03\0\0"sv}};
    const auto form = std::ranges::find(forms, type, &std::pair<std::string_view, std::string_view>::first);
    // Only the class counts in the first byte; all further bytes of the form must match exactly,
    // while anything stored behind them is ignored. Types not in the table give false.
    return form != std::end(forms) && stored.size() >= form->second.size() && (stored[0] & 15) == form->second[0] &&
           stored.substr(1, form->second.size() - 1) == form->second.substr(1);
}

} // namespace yol
