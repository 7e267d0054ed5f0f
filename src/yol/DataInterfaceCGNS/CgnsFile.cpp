#include "yol/DataInterfaceCGNS/CgnsFile.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/Utilities/FieldValues.h"

#include <cgns_io.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

namespace yol {

namespace {

std::string trimmed(std::string text) {
    text.resize(std::min(text.find('\0'), text.size()));
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

template <class T, class Stored>
void convert(const Stored* stored, size_t count, T* values, size_t stride) {
    for (size_t i = 0; i < count; ++i)
        if constexpr (std::is_same_v<T, int> && !std::is_same_v<Stored, int>)
            values[i * stride] = int(std::max<Stored>(-2'000'000'000, std::min<Stored>(2'000'000'000, stored[i])));
        else
            values[i * stride] = T(stored[i]);
}

} // namespace

int64_t CgnsNode::count() const {
    double count = !sizes.empty();
    for (const int64_t size : sizes)
        count *= double(size);
    return int64_t(std::clamp(count, -1.0, 1e18));
}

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

CgnsFile::CgnsFile(const std::string& path) : stamps_{getStamp(path)}, tree_(readCgnsTree(path)) {
    for (size_t i = 1; i < tree_.files.size(); ++i)
        stamps_.push_back(getStamp(tree_.files[i]));
    requireUnchanged();
    if (const CgnsNode* version = root().labelled("CGNSLibraryVersion_t"); version && version->count() == 1)
        readInto(*version, &version_);
    for (const std::string& file : tree_.files)
        descriptors_.push_back(::open(file.c_str(), O_RDONLY | O_CLOEXEC));
}

CgnsFile::~CgnsFile() {
    for (const int descriptor : descriptors_)
        if (descriptor >= 0)
            close(descriptor);
}

CgnsFile::Stamp CgnsFile::getStamp(const std::string& path) {
    struct stat status {};
    if (stat(path.c_str(), &status) != 0)
        return {};
    return {int64_t(status.st_ino), status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

void CgnsFile::requireUnchanged() const {
    for (size_t i = 0; i < stamps_.size(); ++i)
        if (getStamp(tree_.files[i]) != stamps_[i])
            throw trovdi::DIFailure(trovdi::errorCode::fileChanged,
                                    tree_.files[i] + " has changed since it was opened.");
}

const char* CgnsFile::nodeAtWork() {
    return AtCgnsNode::name();
}

void CgnsFile::failDamaged(const std::string& reason) const {
    throw trovdi::DIFailure(trovdi::errorCode::corrupt, path() + " is damaged: " + reason + ".");
}

void CgnsFile::checkSize(int64_t values) const {
    constexpr int64_t greatestRatio = 1032; // of compression, for the smallest elements
    if (values < 0 || values / greatestRatio > tree_.size)
        failDamaged("an array is longer than the file");
}

size_t CgnsFile::checkedCount(const CgnsNode& node) const {
    checkSize(node.count());
    return size_t(node.count());
}

void CgnsFile::readPlace(const CgnsNode& node, size_t firstByte, size_t bytes, void* values) const {
    if (pread(descriptors_[size_t(node.file)], values, bytes, node.offset + int64_t(firstByte)) == ssize_t(bytes))
        return;
    requireUnchanged();
    failDamaged("it ends within " + node.name);
}

void CgnsFile::readAs(const CgnsNode& node, const char* type, void* values) const {
    const AtCgnsNode atNode(node);
    if (!node.values.empty()) {
        std::memcpy(values, node.values.data(), node.values.size());
        return;
    }
    std::call_once(isLibraryOpen_, [this] { library_ = std::make_unique<CgnsLibraryFile>(path()); });
    library_->read(node.path, type, values);
    requireUnchanged();
}

template <class T>
void CgnsFile::readInto(const CgnsNode& node, T* values, size_t stride) const {
    constexpr size_t piece = 1 << 13; // stays in the processor's cache
    const size_t count = size_t(node.count());
    const auto readStored = [&]<class Stored>(Stored, const char* type) {
        const bool isAsWanted = std::is_same_v<T, Stored> && stride == 1;
        if (node.file >= 0)
            return parallelFor(count, isAsWanted ? 4 * piece : piece, [&](size_t begin, size_t end) {
                Stored stored[piece];
                void* const to = isAsWanted ? static_cast<void*>(values + begin) : stored;
                readPlace(node, begin * sizeof(Stored), (end - begin) * sizeof(Stored), to);
                if (!isAsWanted)
                    convert(stored, end - begin, values + begin * stride, stride);
            });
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
    if (node.file >= 0)
        requireUnchanged();
}
template void CgnsFile::readInto(const CgnsNode&, int*, size_t) const;
template void CgnsFile::readInto(const CgnsNode&, float*, size_t) const;
template void CgnsFile::readInto(const CgnsNode&, double*, size_t) const;

std::string CgnsFile::characters(const CgnsNode* node) const {
    std::string all(node && node->type == "C1" ? checkedCount(*node) : 0, ' ');
    if (!all.empty() && node->file >= 0) {
        readPlace(*node, 0, all.size(), all.data());
        requireUnchanged();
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
    if (all.empty() || node->sizes[0] < 1)
        return names;
    const size_t length = node->sizes.size() > 1 ? size_t(node->sizes[0]) : CGIO_MAX_NAME_LENGTH;
    for (size_t at = 0; at < all.size(); at += length)
        names.push_back(trimmed(all.substr(at, length)));
    return names;
}

} // namespace yol
