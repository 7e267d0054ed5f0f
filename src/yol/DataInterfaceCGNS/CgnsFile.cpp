/*
 * Reads arrays and texts out of the node tree that readCgnsTree makes of a CGNS file. The
 * constructor takes the tree and a stamp of each file in it, and later reads compare these stamps
 * so that values of two states of a file are never mixed. A node's values come from one of three
 * places: the tree itself, a known offset in a file, or else the CGNS library, opened at the first
 * need. Numbers are converted to the wanted type on the way, and texts are trimmed.
 */
#include "yol/DataInterfaceCGNS/CgnsFile.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/Utilities/FieldValues.h"

#include <cgns_io.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <system_error>

namespace yol {

namespace {

// Ends at the first null character, then drops trailing blanks. For nothing but blanks, npos + 1
// is 0, so all is erased.
std::string trimmed(std::string text) {
    text.resize(std::min(text.find('\0'), text.size()));
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

// Limits what becomes int to two thousand million either way, since casting a greater float is
// undefined: 3e9 gives 2000000000. Fractions are cut off.
template <class T, class Stored>
void convert(const Stored* stored, size_t count, T* values, size_t stride) {
    for (size_t i = 0; i < count; ++i)
        if constexpr (std::is_same_v<T, int> && !std::is_same_v<Stored, int>)
            values[i * stride] = int(std::max<Stored>(-2'000'000'000, std::min<Stored>(2'000'000'000, stored[i])));
        else
            values[i * stride] = T(stored[i]);
}

} // namespace

// The product of the sizes, 12 for {3, 4}, and 0 without sizes. It is formed as double because
// damaged sizes could overflow int64_t; a negative product gives at most -1 after rounding towards
// zero, or 0.
int64_t CgnsNode::count() const {
    double count = !sizes.empty();
    for (const int64_t size : sizes)
        count *= double(size);
    return int64_t(std::clamp(count, -1.0, 1e18));
}

// Looks at direct children only and gives the first match, or null. The pointer leads into the
// tree and lives no longer than it.
const CgnsNode* CgnsNode::named(std::string_view wanted) const {
    const auto child = std::ranges::find(children, wanted, &CgnsNode::name);
    return child == children.end() ? nullptr : &*child;
}

const CgnsNode* CgnsNode::labelled(std::string_view wanted) const {
    const auto child = std::ranges::find(children, wanted, &CgnsNode::label);
    return child == children.end() ? nullptr : &*child;
}

std::vector<const CgnsNode*> CgnsNode::all(std::string_view wanted) const {
    std::vector<const CgnsNode*> found;
    for (const CgnsNode& child : children)
        if (child.label == wanted)
            found.push_back(&child);
    return found;
}

CgnsFile::CgnsFile(const std::string& path) {
    const FileStamp before(path);
    tree_ = readCgnsTree(path);
    for (const std::string& file : tree_.files)
        stamps_.emplace_back(file);
    // The first stamp dates from before the tree was read, so that a change during the reading
    // shows in the next line.
    stamps_[0] = before;
    requireUnchanged(0);
    if (const CgnsNode* version = root().labelled("CGNSLibraryVersion_t"); version && version->count() == 1)
        readInto(*version, &version_);
}

bool CgnsFile::hasChanged() const {
    return !std::ranges::equal(tree_.files, stamps_, {}, [](const std::string& file) { return FileStamp(file); });
}

// A solver that writes a file anew would give new velocities over old pressures.
void CgnsFile::requireUnchanged(int file) const {
    const std::string& name = tree_.files[size_t(file)];
    if (FileStamp(name) != stamps_[size_t(file)])
        failChanged(name);
}

class CgnsFile::Open {
  public:
    Open(const CgnsFile& whole, int file)
        : whole_(whole), file_(file), name_(whole.tree_.files[size_t(file)]),
          descriptor_(::open(name_.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)) {
        // Kept at once, as later calls may overwrite errno.
        const int reason = errno;
        if (descriptor_ >= 0)
            return;
        whole.requireUnchanged(file);
        throw trovdi::DIFailure(trovdi::errorCode::couldNotOpen,
                                "Can't open " + name_ + ": " + std::generic_category().message(reason) + ".");
    }
    ~Open() { close(descriptor_); }
    Open(const Open&) = delete;
    Open& operator=(const Open&) = delete;

    // pread takes its own position and moves none, so several threads can share the descriptor.
    void read(const CgnsNode& node, size_t firstByte, size_t bytes, void* values) const {
        if (pread(descriptor_, values, bytes, node.offset + int64_t(firstByte)) == ssize_t(bytes))
            return;
        whole_.requireUnchanged(file_);
        throw trovdi::DIFailure(trovdi::errorCode::corrupt, name_ + " is damaged: it ends within " + node.name + ".");
    }

  private:
    const CgnsFile& whole_;
    const int file_;
    const std::string& name_;
    const int descriptor_;
};

const char* CgnsFile::nodeAtWork() {
    return AtCgnsNode::name();
}

void CgnsFile::failDamaged(const std::string& reason) const {
    throw trovdi::DIFailure(trovdi::errorCode::corrupt, path() + " is damaged: " + reason + ".");
}

void CgnsFile::checkSize(int64_t values) const {
    constexpr int64_t greatestRatio = 1032; // of compression, for the smallest elements
    // Dividing can't overflow, as multiplying the size could. With a size of 1000, 1033031 values
    // pass and 1033032 don't.
    if (values < 0 || values / greatestRatio > tree_.size)
        failDamaged("an array is longer than the file");
}

size_t CgnsFile::checkedCount(const CgnsNode& node) const {
    checkSize(node.count());
    return size_t(node.count());
}

// The caller provides room for all values in the stored type; nothing is converted here.
void CgnsFile::readAs(const CgnsNode& node, const char* type, void* values) const {
    const AtCgnsNode atNode(node);
    if (!node.values.empty()) {
        std::memcpy(values, node.values.data(), node.values.size());
        return;
    }
    const auto requireSameFiles = [&] {
        requireUnchanged(0);
        requireUnchanged(node.file);
    };
    requireSameFiles(); // the library may not notice
    // Threads that come together wait for one opening. If it throws, the next call tries again.
    std::call_once(isLibraryOpen_, [this] { library_ = std::make_unique<CgnsLibraryFile>(path()); });
    library_->read(node, type, values, tree_.files[size_t(node.file)]);
    requireSameFiles();
}

// Expects a count that has been checked, and room up to place (count - 1) * stride.
template <class T>
void CgnsFile::readInto(const CgnsNode& node, T* values, size_t stride) const {
    constexpr size_t piece = 1 << 13; // stays in the processor's cache
    const size_t count = size_t(node.count());
    const auto readStored = [&]<class Stored>(Stored, const char* type) {
        const bool isAsWanted = std::is_same_v<T, Stored> && stride == 1;
        if (node.offset >= 0) {
            const Open file(*this, node.file);
            // Without conversion each part goes straight to its destination and may be larger;
            // otherwise it has to fit into the buffer of one piece.
            parallelFor(count, isAsWanted ? 4 * piece : piece, [&](size_t begin, size_t end) {
                Stored stored[piece];
                void* const to = isAsWanted ? static_cast<void*>(values + begin) : stored;
                file.read(node, begin * sizeof(Stored), (end - begin) * sizeof(Stored), to);
                if (!isAsWanted)
                    convert(stored, end - begin, values + begin * stride, stride);
            });
            // Only after the last part is it certain that all of them belong to the same state of
            // the file.
            return requireUnchanged(node.file);
        }
        if (isAsWanted)
            return readAs(node, type, values);
        std::vector<Stored, UnfilledAllocator<Stored>> stored(count);
        readAs(node, type, stored.data());
        parallelFor(count, 8 * piece, [&](size_t begin, size_t end) {
            convert(stored.data() + begin, end - begin, values + begin * stride, stride);
        });
    };
    if (node.type == "I4" || node.type == "U4")
        readStored(int32_t(), "I4");
    else if (node.type == "I8" || node.type == "U8")
        readStored(int64_t(), "I8");
    else if (node.type == "R4")
        readStored(float(), "R4");
    else if (node.type == "R8")
        readStored(double(), "R8");
    else
        failDamaged(node.name + " holds no numbers");
}
// The template is defined here alone, so other sources can link to these three types only.
template void CgnsFile::readInto(const CgnsNode&, int*, size_t) const;
template void CgnsFile::readInto(const CgnsNode&, float*, size_t) const;
template void CgnsFile::readInto(const CgnsNode&, double*, size_t) const;

// No node, or one of another type than C1, gives an empty text.
std::string CgnsFile::characters(const CgnsNode* node) const {
    std::string all(node && node->type == "C1" ? checkedCount(*node) : 0, ' ');
    if (!all.empty() && node->offset >= 0) {
        Open(*this, node->file).read(*node, 0, all.size(), all.data());
        requireUnchanged(node->file);
    } else if (!all.empty())
        readAs(*node, "C1", all.data());
    return all;
}

std::string CgnsFile::text(const CgnsNode* node) const {
    return trimmed(characters(node));
}

std::vector<std::string> CgnsFile::names(const CgnsNode* node) const {
    const std::string all = characters(node);
    std::vector<std::string> names;
    // Two negative sizes have a positive product, so the count alone doesn't prove that the length
    // is usable.
    if (all.empty() || node->sizes[0] < 1)
        return names;
    // The first size is the length of a name: {32, 3} is cut at 0, 32 and 64. With a single size,
    // the library's name length serves.
    const size_t length = node->sizes.size() > 1 ? size_t(node->sizes[0]) : CGIO_MAX_NAME_LENGTH;
    for (size_t at = 0; at < all.size(); at += length)
        names.push_back(trimmed(all.substr(at, length)));
    return names;
}

} // namespace yol
