#include "yol/DataInterfaceCGNS/Hdf5Headers.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

namespace yol {

namespace {

using namespace std::string_view_literals;

constexpr uint64_t nowhere = UINT64_MAX;

// Takes numbers and texts from a piece of the file; what lies beyond its end turns it bad.
class Bytes {
  public:
    explicit Bytes(std::string_view piece) : left_(piece) {}

    bool isGood() const { return isGood_; }
    size_t size() const { return left_.size(); }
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
    uint64_t number(size_t bytes) {
        uint64_t value = 0;
        const std::string_view taken = take(bytes);
        std::memcpy(&value, taken.data(), std::min(taken.size(), sizeof value));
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

bool readSizes(Bytes bytes, std::vector<int64_t>& sizes) {
    const uint64_t version = bytes.number(1), count = bytes.number(1);
    bytes.take(version == 2 ? 2 : 6);
    for (uint64_t i = 0; i < count; ++i)
        sizes.push_back(int64_t(bytes.number(8)));
    return bytes.isGood() && (version == 1 || version == 2) && count > 0;
}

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
    name = name.substr(0, name.find('\0'));
    std::string_view* const text = name == "name"    ? &object.name
                                   : name == "label" ? &object.label
                                   : name == "type"  ? &object.type
                                                     : nullptr;
    Bytes type(bytes.take(typeSize));
    bytes.take(spaceSize);
    constexpr uint64_t string = 3;
    if (!bytes.isGood() || version != 3 || flags != 0)
        return false;
    if (!text)
        return true;
    if ((type.number(1) & 15) != string)
        return false;
    type.take(3);
    *text = bytes.take(type.number(4));
    *text = text->substr(0, text->find('\0'));
    return bytes.isGood();
}

// Lists of links and attributes move out of the header when they grow.
bool isKeptElsewhere(Bytes bytes, size_t sizeOfOrder) {
    bytes.take(1);
    bytes.take(bytes.number(1) & 1 ? sizeOfOrder : 0);
    return bytes.number(8) != nowhere;
}

} // namespace

Hdf5Headers::Hdf5Headers(const std::string& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    struct stat state = {};
    if (file >= 0 && fstat(file, &state) == 0 && S_ISREG(state.st_mode) && state.st_size > 0)
        if (void* const start = mmap(nullptr, size_t(state.st_size), PROT_READ, MAP_SHARED, file, 0);
            start != MAP_FAILED)
            file_ = {static_cast<const char*>(start), size_t(state.st_size)};
    if (file >= 0)
        close(file);
    Bytes start(file_);
    const bool isHdf5 = start.take(8) == "\x89HDF\r\n\x1a\n"sv;
    const uint64_t version = start.number(1), sizeOfOffsets = start.number(1), sizeOfLengths = start.number(1);
    start.take(1);
    const uint64_t base = start.number(8);
    if (!isHdf5 || version < 2 || version > 3 || sizeOfOffsets != 8 || sizeOfLengths != 8 || base != 0) {
        if (!file_.empty())
            munmap(const_cast<char*>(file_.data()), file_.size());
        file_ = {};
    }
}

Hdf5Headers::~Hdf5Headers() {
    if (!file_.empty())
        munmap(const_cast<char*>(file_.data()), file_.size());
}

bool Hdf5Headers::read(uint64_t address, Object& object) const {
    const auto pieceAt = [&](uint64_t at, uint64_t size) {
        return at < file_.size() ? file_.substr(at, size) : std::string_view();
    };
    Bytes header(pieceAt(address, nowhere));
    if (header.take(4) != "OHDR" || header.number(1) != 2)
        return false;
    const uint64_t flags = header.number(1);
    header.take((flags & 32 ? 16 : 0) + (flags & 16 ? 4 : 0));
    std::vector<std::string_view> chunks{header.take(header.number(size_t(1) << (flags & 3)))};
    if (!header.isGood())
        return false;

    constexpr size_t mostChunks = 10'000; // damage may lead in a circle
    const size_t sizeOfHead = flags & 4 ? 6 : 4;
    for (size_t c = 0; c < chunks.size(); ++c)
        for (Bytes chunk(chunks[c]); chunk.size() >= sizeOfHead;) {
            const uint64_t kind = chunk.number(1), size = chunk.number(2), messageFlags = chunk.number(1);
            chunk.take(sizeOfHead - 4);
            Bytes message(chunk.take(size));
            constexpr uint64_t isShared = 2;
            if (!chunk.isGood() || (kind != 0 && messageFlags & isShared))
                return false;
            bool isKnown = true;
            if (kind == continuation) {
                const uint64_t at = message.number(8), length = message.number(8);
                const std::string_view next = pieceAt(at, length);
                isKnown = next.size() == length && length > 8 && next.starts_with("OCHK") && chunks.size() < mostChunks;
                if (isKnown)
                    chunks.push_back(next.substr(4, length - 8)); // without the checksum
            } else if (kind == link)
                isKnown = readLink(message, object.links.emplace_back());
            else if (kind == linkInfo)
                isKnown = !isKeptElsewhere(message, 8);
            else if (kind == attributeInfo)
                isKnown = !isKeptElsewhere(message, 2);
            else if (kind == attribute)
                isKnown = readAttribute(message, object);
            else if (kind == dataspace)
                isKnown = readSizes(message, object.sizes);
            else if (kind == datatype)
                object.storedType = message.take(message.size());
            else if (kind == externalFiles)
                isKnown = false;
            else if (kind == layout) {
                constexpr uint64_t compact = 0, contiguous = 1;
                const uint64_t version = message.number(1), form = message.number(1);
                object.isData = true;
                isKnown = version == 3 || version == 4;
                std::string_view values;
                if (form == compact)
                    values = message.take(message.number(2));
                else if (form == contiguous) {
                    const uint64_t at = message.number(8), length = message.number(8);
                    values = pieceAt(at, length);
                    isKnown &= values.size() == length;
                }
                if (!values.empty())
                    object.offset = values.data() - file_.data();
                object.values = values;
            }
            if (!isKnown || !message.isGood())
                return false;
        }
    std::ranges::sort(object.links, {}, &Link::order);
    return true;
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
    return form != std::end(forms) && stored.size() >= form->second.size() && (stored[0] & 15) == form->second[0] &&
           stored.substr(1, form->second.size() - 1) == form->second.substr(1);
}

} // namespace yol
