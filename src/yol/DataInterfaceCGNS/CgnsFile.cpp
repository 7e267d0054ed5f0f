#include "yol/DataInterfaceCGNS/CgnsFile.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/rehearse.h"
#include "yol/DataInterfaceCGNS/StoredArray.h"
#include "yol/Utilities/FieldValues.h"

#include <cgns_io.h>
#include <H5public.h>

#include <algorithm>
#include <climits>
#include <filesystem>
#include <set>

namespace yol {

namespace {

// Nodes whose children tell something about meshes and results.
bool isWorthEntering(const std::string& label) {
    static const std::set<std::string> labels = {"CGNSBase_t",
                                                 "Zone_t",
                                                 "Family_t",
                                                 "GridCoordinates_t",
                                                 "Elements_t",
                                                 "FlowSolution_t",
                                                 "DataArray_t",
                                                 "ZoneBC_t",
                                                 "BC_t",
                                                 "BCDataSet_t",
                                                 "BCData_t",
                                                 "ZoneGridConnectivity_t",
                                                 "GridConnectivity_t",
                                                 "GridConnectivity1to1_t",
                                                 "GridConnectivityProperty_t",
                                                 "Periodic_t",
                                                 "BaseIterativeData_t",
                                                 "ZoneIterativeData_t"};
    return labels.contains(label);
}

std::string trimmed(std::string text) {
    text.resize(std::min(text.find('\0'), text.size()));
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

thread_local const char* currentNode = "";

// Makes a node the current one while it lives.
class AtNode {
  public:
    explicit AtNode(const CgnsNode& node) : outer_(currentNode) {
        currentNode = node.name.empty() ? "/" : node.name.c_str();
    }
    ~AtNode() { currentNode = outer_; }
    AtNode(const AtNode&) = delete;
    AtNode& operator=(const AtNode&) = delete;

  private:
    const char* outer_;
};

int64_t sizeOfFile(const std::string& path) {
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    return error ? 0 : int64_t(size);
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

CgnsFile::CgnsFile(const std::string& path) : path_(path), size_(sizeOfFile(path)) {
    H5dont_atexit(); // after a damaged file its clearing up at the end of the program fails, with pages of messages
    if (!rehearse([this] { open(); }))
        failDamaged("its list of contents can't be read");
    open();
}

void CgnsFile::open() {
    check(cgio_open_file(path_.c_str(), CGIO_MODE_READ, CGIO_FILE_NONE, &handle_));
    try {
        int type = 0;
        check(cgio_get_file_type(handle_, &type));
        isHdf5_ = type == CGIO_FILE_HDF5;
        check(cgio_get_root_id(handle_, &root_.id));
        std::vector<std::string> labels;
        readChildren(root_, labels);
        if (const CgnsNode* version = root_.labelled("CGNSLibraryVersion_t"); version && version->count() == 1)
            readInto(*version, &version_);
    } catch (...) {
        cgio_close_file(handle_);
        throw;
    }
}

CgnsFile::~CgnsFile() {
    const AtNode atRoot(root_);
    cgio_close_file(handle_);
}

void CgnsFile::check(int status) const {
    if (status == CGIO_ERR_NONE)
        return;
    char reason[4 * CGIO_MAX_ERROR_LENGTH] = {};
    cgio_error_message(reason);
    const std::string place = *currentNode ? std::string("at the node '") + currentNode + "': " : "";
    throw trovdi::DIFailure(trovdi::errorCode::corrupt,
                            path_ + " is damaged, incomplete or no CGNS file (" + place + reason + ").");
}

const char* CgnsFile::nodeAtWork() {
    return currentNode;
}

void CgnsFile::failDamaged(const std::string& reason) const {
    throw trovdi::DIFailure(trovdi::errorCode::corrupt, path_ + " is damaged: " + reason + ".");
}

void CgnsFile::checkSize(int64_t values) const {
    constexpr int64_t greatestRatio = 1032; // of compression, for the smallest elements
    if (values < 0 || values / greatestRatio > size_)
        failDamaged("an array is longer than the file");
}

// False for a link that leads nowhere.
bool CgnsFile::followLink(const CgnsNode& node) {
    int length = 0;
    check(cgio_is_link(handle_, node.id, &length));
    if (length <= 0)
        return true;
    if (length > CGIO_MAX_FILE_LENGTH + CGIO_MAX_LINK_LENGTH)
        failDamaged("the link " + node.name + " is too long");
    char file[CGIO_MAX_FILE_LENGTH + CGIO_MAX_LINK_LENGTH + 2] = {}, target[sizeof file] = {};
    check(cgio_get_link(handle_, node.id, file, target));
    if (char label[CGIO_MAX_LABEL_LENGTH + 1] = {}; cgio_get_label(handle_, node.id, label) != CGIO_ERR_NONE) {
        brokenLinks_.push_back(node.name + " (" + (*file ? file : target) + ")");
        return false;
    }
    if (*file)
        size_ += std::max(sizeOfFile(std::filesystem::path(path_).parent_path() / file), sizeOfFile(file));
    return true;
}

void CgnsFile::readChildren(CgnsNode& parent, std::vector<std::string>& labelsAbove) {
    const AtNode atParent(parent);
    int count = 0;
    check(cgio_number_children(handle_, parent.id, &count));
    if (count < 0 || count > size_)
        failDamaged(parent.name + " has more parts than the file can hold");
    std::vector<double> ids(static_cast<size_t>(count));
    if (count > 0)
        check(cgio_children_ids(handle_, parent.id, 1, count, &count, ids.data()));
    for (const double id : ids) {
        noteProgressOfRehearsal();
        CgnsNode node;
        node.id = id;
        char text[256] = {};
        check(cgio_get_name(handle_, id, text));
        node.name = text;
        const AtNode atChild(node);
        if (!followLink(node))
            continue;
        check(cgio_get_label(handle_, id, text));
        node.label = text;
        check(cgio_get_data_type(handle_, id, text));
        node.type = text;
        if (node.type != "MT") {
            int dimensions = 0;
            cgsize_t sizes[32] = {};
            check(cgio_get_dimensions(handle_, id, &dimensions, sizes));
            node.sizes.assign(sizes, sizes + std::clamp(dimensions, 0, CGIO_MAX_DIMENSIONS));
        }
        // No such node holds one of its own kind, unless links run in a circle.
        if (isWorthEntering(node.label) && std::ranges::count(labelsAbove, node.label) == 0) {
            labelsAbove.push_back(node.label);
            readChildren(node, labelsAbove);
            labelsAbove.pop_back();
        }
        parent.children.push_back(std::move(node));
    }
}

size_t CgnsFile::checkedCount(const CgnsNode& node) const {
    checkSize(node.count());
    return size_t(node.count());
}

void CgnsFile::readAs(const CgnsNode& node, const char* type, void* values) const {
    const AtNode atNode(node);
    check(isHdf5_ ? cgio_read_all_data_type(handle_, node.id, type, values)
                  : cgio_read_all_data(handle_, node.id, values));
}

template <class T>
void CgnsFile::readInto(const CgnsNode& node, T* values, size_t stride) const {
    constexpr size_t piece = 1 << 13; // stays in the processor's cache
    const size_t count = size_t(node.count());
    const auto readStored = [&]<class Stored>(Stored, const char* type) {
        const bool isAsWanted = std::is_same_v<T, Stored> && stride == 1;
        if (const auto array = isHdf5_ && count > piece ? StoredArray::find(node.id, type, count) : std::nullopt)
            return parallelFor(count, isAsWanted ? 4 * piece : piece, [&](size_t begin, size_t end) {
                Stored stored[piece];
                void* const to = isAsWanted ? static_cast<void*>(values + begin) : stored;
                if (!array->read(begin * sizeof(Stored), (end - begin) * sizeof(Stored), to))
                    failDamaged("it ends within " + node.name);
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
}
template void CgnsFile::readInto(const CgnsNode&, int*, size_t) const;
template void CgnsFile::readInto(const CgnsNode&, float*, size_t) const;
template void CgnsFile::readInto(const CgnsNode&, double*, size_t) const;

std::string CgnsFile::characters(const CgnsNode* node) const {
    std::string all(node && node->type == "C1" ? checkedCount(*node) : 0, ' ');
    if (!all.empty())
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
