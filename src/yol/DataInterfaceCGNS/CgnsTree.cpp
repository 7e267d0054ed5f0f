/*
 * Reads the tree of nodes of a CGNS file into memory, with small values held in the nodes and
 * larger arrays known by their offset in the file or by a path for later reading. readCgnsTree
 * first tries the headers of the file alone; failing that, several copies of the process each read
 * a share of the tree by the library and send it back as text. The caller unpacks the texts in
 * threads and then merges them one by one into the first share, which works because all readers
 * see the children of a node in the same order. Broken links keep their places until that is done.
 * Errors of the library name the node that the current thread has marked as its own.
 */
#include "yol/DataInterfaceCGNS/CgnsTree.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/CgnsHeaderReader.h"
#include "yol/DataInterfaceCGNS/workInCopies.h"
#include "yol/Utilities/parallelFor.h"

#include <cgns_io.h>
#include <fcntl.h>
#include <hdf5.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <thread>

namespace yol {

using cgnsForm::brokenLink;
using cgnsForm::bytesOf;
using cgnsForm::failDamaged;
using cgnsForm::isWorthEntering;

namespace {

// Gives 0 for a file that is missing or can't be asked, so callers can't tell it from an empty
// one. addFile relies on this when it chooses between two places.
int64_t sizeOfFile(const std::string& path) {
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    return error ? 0 : int64_t(size);
}

// A pipe, for example, to which a file links: the libraries would wait for somebody who writes there.
bool isNoFile(const std::string& file, const std::string& link) {
    // With an error code these questions don't throw. A path that doesn't exist is not counted
    // here, a directory is.
    const auto isOther = [](const std::filesystem::path& path) {
        std::error_code error;
        return std::filesystem::exists(path, error) && !std::filesystem::is_regular_file(path, error);
    };
    // The link may be meant from the directory of the file or from the working directory, so both
    // are looked at. An absolute link replaces the directory before it, and both questions then
    // ask for the same path.
    return !link.empty() && (isOther(std::filesystem::path(file).parent_path() / link) || isOther(link));
}

// As HDF5 does it with files that it writes.
bool isLocked(const std::string& path) {
    // Without O_NONBLOCK, opening a pipe would wait for a writer.
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    // A shared lock is refused only while somebody else holds an exclusive one, so other readers
    // don't count as writers. LOCK_NB makes the refusal come at once, and closing the file gives
    // back a lock that was granted.
    const bool isLocked = file >= 0 && flock(file, LOCK_SH | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    if (file >= 0)
        close(file);
    return isLocked;
}

// HDF5 asks this before it follows a link into another file, whoever told it to.
herr_t checkLink(const char* file, const char*, const char* link, const char*, unsigned*, hid_t, void*) {
    // A negative answer makes HDF5 give up following the link, which then fails like one that
    // leads nowhere.
    return isNoFile(file, link) ? -1 : 0;
}

// --- Texts between the processes

class Sender {
  public:
    // Each number takes eight bytes, whatever integer type the caller has. Receiver relies on
    // this.
    void add(int64_t number) { text_.append(reinterpret_cast<const char*>(&number), sizeof number); }
    void add(const std::string& text) {
        // The length goes first, so a text may hold zero bytes, as values of nodes do. "abc" takes
        // 8 + 3 = 11 bytes.
        add(int64_t(text.size()));
        text_ += text;
    }
    template <class T>
    void add(const std::vector<T>& list) {
        add(int64_t(list.size()));
        for (const T& item : list)
            add(item);
    }
    // The order of the fields is the format: Receiver takes them in the same one. A field that is
    // added here must be added there at the same place. The children call this again for their own
    // subtrees.
    void add(const CgnsNode& node) {
        for (const std::string* text : {&node.name, &node.label, &node.type, &node.values, &node.path})
            add(*text);
        add(node.sizes);
        add(node.file);
        add(node.offset);
        add(node.children);
    }
    std::string take() { return std::move(text_); }

  private:
    std::string text_;
};

// Undoes what Sender did, call for call. It keeps only a pointer into the text, so the text must
// outlive it, and the lengths it finds there decide how far it moves on.
class Receiver {
  public:
    explicit Receiver(const std::string& text) : at_(text.data()) {}
    void take(int64_t& number) {
        // Numbers are copied rather than read in place, since after a text they may start at any
        // address: behind "abc", for example, the next one starts at byte 11.
        std::memcpy(&number, at_, sizeof number);
        at_ += sizeof number;
    }
    void take(std::string& text) {
        const int64_t size = number();
        text.assign(at_, size_t(size));
        at_ += size;
    }
    template <class T>
    void take(std::vector<T>& list) {
        list.resize(size_t(number()));
        for (T& item : list)
            take(item);
    }
    void take(CgnsNode& node) {
        for (std::string* text : {&node.name, &node.label, &node.type, &node.values, &node.path})
            take(*text);
        take(node.sizes);
        // The field is an int but travels as eight bytes, so it can't be taken directly.
        node.file = int(number());
        take(node.offset);
        take(node.children);
    }
    int64_t number() {
        int64_t number = 0;
        take(number);
        return number;
    }

  private:
    const char* at_;
};

// --- The library

class Handle {
  public:
    // Takes over one reference to an id of HDF5 of any kind. A negative id, from a call that
    // failed, is allowed and not released, so calls can follow each other and the result be tested
    // once at the end.
    explicit Handle(hid_t opened) : id(opened) {}
    Handle(const Handle&) = delete;
    Handle& operator=(const Handle&) = delete;
    ~Handle() {
        if (id >= 0)
            H5Idec_ref(id);
    }
    const hid_t id;
};

// One of several that read a tree together: of long lists of nodes each takes its share.
class TreeReader {
  public:
    // Reads the whole share at once; afterwards the result is in tree. The file itself must be the
    // first in the list before anything is read, because number 0 stands for it and errors name
    // it.
    TreeReader(const std::string& path, size_t share, size_t shares)
        : library_(path), share_(share), shares_(shares), size_(sizeOfFile(path)) {
        tree.files = {path};
        if (library_.isHdf5())
            isPlain_ = {isOrdinaryFile(library_.root())};
        if (library_.isHdf5() && isPlain_[0])
            headers_.emplace(path);
        std::vector<std::string> labels;
        // The root's path is empty, so that its children get "/Name" and not "//Name".
        readChildren(tree.root, library_.root(), "", 0, labels, true);
    }

    CgnsTree tree;

  private:
    // Not in parts, or by a driver that keeps it elsewhere.
    static bool isOrdinaryFile(double node) {
        // For HDF5 files the library hands out the handle of a node in the bits of a double. These
        // must be taken over as they are; converting the number would give another handle.
        const Handle file(H5Iget_file_id(std::bit_cast<hid_t>(node)));
        const Handle access(H5Fget_access_plist(file.id));
        return H5Pget_driver(access.id) == H5FD_SEC2;
    }

    static std::string readAttribute(hid_t node, const char* name) {
        const Handle attribute(H5Aopen(node, name, H5P_DEFAULT));
        const Handle type(attribute.id < 0 ? -1 : H5Aget_type(attribute.id));
        char text[256] = {};
        // A text of variable length would put a pointer into the buffer instead of characters, so
        // it is refused. The size must be below that of the buffer so that a zero remains at the
        // end. Whatever fails here gives an empty text, and readHead then leaves the node to
        // askForHead.
        const bool isRead = type.id >= 0 && H5Tget_class(type.id) == H5T_STRING && H5Tis_variable_str(type.id) == 0 &&
                            H5Tget_size(type.id) < sizeof text && H5Aread(attribute.id, type.id, text) >= 0;
        return isRead ? text : "";
    }

    // The library reads the type anew for each question. False for links and all that only it knows.
    bool readHead(CgnsNode& node, double id) const {
        if (!library_.isHdf5())
            return false;
        const auto group = std::bit_cast<hid_t>(id);
        node.type = readAttribute(group, "type");
        node.name = readAttribute(group, "name");
        node.label = readAttribute(group, "label");
        return !node.name.empty() && !node.label.empty() && !node.type.empty() && node.type != brokenLink;
    }

    // False for a link that leads nowhere.
    bool askForHead(CgnsNode& node, double id, int& file) {
        const int handle = library_.handle();
        char text[256] = {};
        library_.check(cgio_get_name(handle, id, text));
        node.name = text;
        // From here on, errors name this node. The mark points at the characters of its name, so
        // the name must not change while the mark exists.
        const AtCgnsNode atNode(node);
        int lengthOfLink = 0;
        // This comes before the questions for label and type, as the library answers those from
        // the node that the link leads to.
        library_.check(cgio_is_link(handle, id, &lengthOfLink));
        if (lengthOfLink > 0 && !followLink(node, id, lengthOfLink, file))
            return false;
        library_.check(cgio_get_label(handle, id, text));
        node.label = text;
        library_.check(cgio_get_data_type(handle, id, text));
        node.type = text;
        return true;
    }

    // False for a link that leads nowhere.
    bool followLink(const CgnsNode& node, double id, int length, int& file) {
        // cgio_get_link isn't told how large the buffers are, so the length must be tested first.
        // Each buffer could hold both parts of the link together.
        if (length > CGIO_MAX_FILE_LENGTH + CGIO_MAX_LINK_LENGTH)
            failDamaged(tree.files[0], "the link " + node.name + " is too long");
        char name[CGIO_MAX_FILE_LENGTH + CGIO_MAX_LINK_LENGTH + 2] = {}, target[sizeof name] = {};
        library_.check(cgio_get_link(library_.handle(), id, name, target));
        // Asking for the label makes the library follow the link, which shows whether it leads
        // anywhere. The test for a pipe must come before, since following would already open it.
        // An empty name means a link within the same file.
        if (char label[CGIO_MAX_LABEL_LENGTH + 1] = {};
            isNoFile(tree.files[0], name) || cgio_get_label(library_.handle(), id, label) != CGIO_ERR_NONE) {
            tree.brokenLinks.push_back(node.name + " (" + (*name ? name : target) + ")");
            if (*name)
                addFile(name);
            return false;
        }
        if (*name)
            file = addFile(name, id);
        return true;
    }

    // One that is missing belongs to them too: it may come later. node: one in it.
    int addFile(const std::string& name, std::optional<double> node = {}) {
        // The file beside the first one wins, unless it is missing or empty and the one seen from
        // the working directory is not. For "/data/flow.cgns", the name "grid.cgns" gives
        // "/data/grid.cgns", also when neither exists.
        const std::string beside = std::filesystem::path(tree.files[0]).parent_path() / name;
        const std::string path = sizeOfFile(name) > 0 && sizeOfFile(beside) == 0 ? name : beside;
        const auto found = std::ranges::find(tree.files, path);
        if (found == tree.files.end()) {
            // The bound on the number of nodes in readChildren depends on this sum, so it has to
            // grow before the nodes of the linked file are read.
            size_ += sizeOfFile(path);
            tree.files.push_back(path);
            isPlain_.push_back(node && library_.isHdf5() && isOrdinaryFile(*node));
            return int(tree.files.size()) - 1;
        }
        return int(found - tree.files.begin());
    }

    // A link of HDF5 itself leads into another file unseen.
    int findFile(double node, int fileOfParent) {
        // Compares the file that HDF5 has really opened for the node with that of its parent. If
        // HDF5 gives no name, the node is taken to be in its parent's file.
        char name[4096] = {};
        const bool isKnown =
            H5Fget_name(std::bit_cast<hid_t>(node), name, sizeof name) <= 0 || tree.files[size_t(fileOfParent)] == name;
        return isKnown ? fileOfParent : addFile(name, node);
    }

    // The library passes over those of them that lead nowhere.
    void noteBrokenLinks(double parent) {
        const auto note = [](hid_t group, const char* name, const H5L_info_t* link, void* reader) -> herr_t {
            // Hard links can't lead nowhere. For the others HDF5 tries to reach the object, and
            // those that succeed are passed over.
            if (link->type == H5L_TYPE_HARD || H5Oexists_by_name(group, name, H5P_DEFAULT) > 0)
                return 0;
            std::vector<char> value(link->u.val_size + 1);
            // The value of a soft link is the target itself. That of an external one holds a file
            // and an object; unpacking sets both pointers, so object is also the sign that target
            // names a file.
            const char *target = value.data(), *object = nullptr;
            if (H5Lget_val(group, name, value.data(), value.size(), H5P_DEFAULT) >= 0 &&
                link->type == H5L_TYPE_EXTERNAL)
                H5Lunpack_elink_val(value.data(), link->u.val_size, nullptr, &target, &object);
            auto& self = *static_cast<TreeReader*>(reader);
            self.tree.brokenLinks.push_back(std::string(name) + " (" + target + ")");
            if (object)
                self.addFile(target);
            return 0;
        };
        H5Literate(std::bit_cast<hid_t>(parent), H5_INDEX_NAME, H5_ITER_INC, nullptr, note, this);
    }

    // The library has rules of its own for where linked files are.
    bool isIn(int file, hid_t data) const {
        // An offset is of use only in the file it was found in. So the file HDF5 took the data
        // from must be the one noted for the node; otherwise readData falls back on the path.
        char name[4096] = {};
        return file == 0 || (H5Fget_name(data, name, sizeof name) > 0 && tree.files[size_t(file)] == name);
    }

    // The library opens the data once for each of these questions. False: only it can tell.
    static bool readSizes(CgnsNode& node, hid_t data) {
        const Handle space(data < 0 ? -1 : H5Dget_space(data));
        hsize_t sizes[H5S_MAX_RANK] = {};
        const int count = space.id < 0 ? -1 : H5Sget_simple_extent_dims(space.id, sizes, nullptr);
        // HDF5 names the slowest index first, CGNS the fastest, so the order is turned round: {5,
        // 3} becomes {3, 5}. After a failure count is -1 and the list stays empty.
        node.sizes.assign(std::make_reverse_iterator(sizes + std::max(count, 0)), std::make_reverse_iterator(sizes));
        return count > 0;
    }

    // In one piece, as this machine keeps numbers.
    static bool findPlace(CgnsNode& node, hid_t data, hid_t type) {
        const Handle storedType(H5Dget_type(data));
        const haddr_t offset = H5Dget_offset(data);
        // Chunked data have no single offset. The type must match in width and byte order, and the
        // stored size must be that of all values: 1000 of type R8 need 8000 bytes. Only then can
        // the array be read from the file as it lies there.
        const bool isOnePiece = offset != HADDR_UNDEF && H5Tequal(storedType.id, type) > 0 &&
                                H5Dget_storage_size(data) == size_t(node.count()) * bytesOf(node.type);
        if (isOnePiece)
            node.offset = int64_t(offset);
        return isOnePiece;
    }

    // Values may lie in further files.
    void checkFilesOf(const CgnsNode& node, hid_t data) const {
        const Handle form(data < 0 ? -1 : H5Dget_create_plist(data));
        if (form.id < 0)
            return;
        const auto check = [&](const char* name) {
            if (isNoFile(tree.files[0], name))
                failDamaged(tree.files[0], "the values of " + node.name + " lie in " + name + ", which is no file");
        };
        char name[4096] = {};
        // A name that is too long is cut without a zero at its end. With one byte less than the
        // buffer has, its last zero stays.
        for (int i = 0; i < H5Pget_external_count(form.id); ++i)
            if (H5Pget_external(form.id, unsigned(i), sizeof name - 1, name, nullptr, nullptr) >= 0)
                check(name);
        size_t sources = 0;
        if (H5Pget_layout(form.id) == H5D_VIRTUAL)
            H5Pget_virtual_count(form.id, &sources);
        for (size_t i = 0; i < sources; ++i)
            if (H5Pget_virtual_filename(form.id, i, name, sizeof name) > 0)
                check(name);
    }

    // Leaves the node in one of several states: sizes alone if there are no values, the values
    // themselves if they are few, an offset in its file, or the path by which
    // CgnsLibraryFile::read finds it again.
    void readData(CgnsNode& node, double id, bool isPlain, const std::string& path, int file) const {
        const Handle data(isPlain ? H5Dopen2(std::bit_cast<hid_t>(id), " data", H5P_DEFAULT) : -1);
        const bool isOpen = readSizes(node, data.id);
        checkFilesOf(node, data.id);
        if (!isOpen) {
            int dimensions = 0;
            cgsize_t sizes[32] = {};
            library_.check(cgio_get_dimensions(library_.handle(), id, &dimensions, sizes));
            node.sizes.assign(sizes, sizes + std::clamp(dimensions, 0, CGIO_MAX_DIMENSIONS));
        }
        const int64_t count = node.count();
        const size_t bytes = bytesOf(node.type);
        node.file = file;
        if (count <= 0 || bytes == 0)
            return;
        const hid_t type = node.type == "C1"                        ? H5T_NATIVE_CHAR
                           : node.type == "I4" || node.type == "U4" ? H5T_NATIVE_INT32
                           : node.type == "I8" || node.type == "U8" ? H5T_NATIVE_INT64
                           : node.type == "R4"                      ? H5T_NATIVE_FLOAT
                                                                    : H5T_NATIVE_DOUBLE;
        // Dividing the limit, instead of multiplying the count, can't overflow with a huge count
        // from a damaged file. If HDF5 can't read the few values directly, the library tries. For
        // more values an offset is sought, and the path is the last resort.
        if (size_t(count) <= Hdf5Headers::fewBytes / bytes) {
            node.values.resize(size_t(count) * bytes);
            if (!isOpen || H5Dread(data.id, type, H5S_ALL, H5S_ALL, H5P_DEFAULT, node.values.data()) < 0)
                library_.read(id, node.type, node.values.data());
        } else if (!isOpen || !isPlain_[size_t(file)] || !isIn(file, data.id) || !findPlace(node, data.id, type))
            node.path = path;
    }

    // The same without the library. False for a part that holds something only it can read.
    bool readByHeaders(CgnsNode& node, double id, const std::string& path,
                       std::vector<std::string>& labelsAbove) const {
        // The address is that of an object within its own file, while headers_ reads the first
        // file. Equal file numbers show that no link has led elsewhere.
        H5O_info_t info = {}, root = {};
        if (!headers_ || H5Oget_info2(std::bit_cast<hid_t>(id), &info, H5O_INFO_BASIC) < 0 ||
            H5Oget_info2(std::bit_cast<hid_t>(library_.root()), &root, H5O_INFO_BASIC) < 0 ||
            info.fileno != root.fileno)
            return false;
        // After a failure the node may be partly filled. It is emptied, so that the way by the
        // library starts afresh.
        const bool isRead = headers_->read(node, info.addr, path, labelsAbove);
        if (!isRead)
            node = {};
        return isRead;
    }

    // ---

    void readChildren(CgnsNode& parent, double parentId, const std::string& path, int file,
                      std::vector<std::string>& labelsAbove, bool isShared) {
        const AtCgnsNode atParent(parent);
        const int handle = library_.handle();
        int count = 0;
        library_.check(cgio_number_children(handle, parentId, &count));
        // Each node takes some least number of bytes, so the files can't hold more than their size
        // allows. This stops a damaged count before memory is taken for it, and also a tree that
        // grows through links without end.
        if (count < 0 || (nodes_ += count) > size_ / cgnsForm::leastBytesOfNode)
            failDamaged(tree.files[0], cgnsForm::tooManyNodes);
        std::vector<double> ids(size_t(count), 0.0);
        // count now becomes the number of children that were really given; fewer than expected
        // means that links were passed over.
        if (count > 0)
            library_.check(cgio_children_ids(handle, parentId, 1, count, &count, ids.data()));
        if (size_t(count) < ids.size() && library_.isHdf5())
            noteBrokenLinks(parentId);
        // The list is divided at the first level with at least two nodes for each reader. With 4
        // readers and 10 children, reader 1 takes 1, 5 and 9; a list of 7 is read by all of them,
        // and division is tried again below. A node left to others keeps its empty type, by which
        // the merging knows it.
        const bool isDivided = isShared && size_t(count) >= 2 * shares_;
        parent.children.resize(size_t(count));
        for (size_t i = 0; i < size_t(count); ++i) {
            if (isDivided && i % shares_ != share_)
                continue;
            noteProgressOfCopy();
            CgnsNode& node = parent.children[i];
            const double id = ids[i];
            int fileOfNode = file;
            // If this succeeds, the node's whole subtree is done and the library isn't asked for
            // its children.
            if (file == 0 && readByHeaders(node, id, path, labelsAbove))
                continue;
            const bool isPlain = readHead(node, id);
            const AtCgnsNode atChild(node);
            if (!isPlain && !askForHead(node, id, fileOfNode)) {
                // The node stays in the list instead of being dropped, since the merging matches
                // children by their positions.
                node.type = brokenLink;
                continue;
            }
            if (isPlain)
                fileOfNode = findFile(id, file);
            const std::string ownPath = path + "/" + node.name;
            if (node.type != "MT")
                readData(node, id, isPlain, ownPath, fileOfNode);
            // No such node holds one of its own kind, unless links run in a circle.
            if (isWorthEntering(node.label, labelsAbove)) {
                // One list serves the whole descent and holds the labels from the top down to this
                // node, so each label added must be taken off again.
                labelsAbove.push_back(node.label);
                readChildren(node, id, ownPath, fileOfNode, labelsAbove, isShared && !isDivided);
                labelsAbove.pop_back();
            }
        }
    }

    const CgnsLibraryFile library_;
    std::optional<CgnsHeaderReader> headers_; // of the file itself
    const size_t share_, shares_;
    int64_t size_;              // of all files
    int64_t nodes_ = 0;         // that were read
    std::vector<char> isPlain_; // of each file: its arrays may be read without the library
};

// --- The shares together

// Puts in what another reader has found.
void take(const std::string& path, CgnsNode& whole, CgnsNode& share) {
    // All readers list the children of a node alike, even those they skip. Different numbers
    // therefore mean that the file changed between them.
    if (whole.children.size() != share.children.size())
        failDamaged(path, "another program is writing it");
    for (size_t i = 0; i < whole.children.size(); ++i) {
        CgnsNode& node = share.children[i];
        if (node.type.empty())
            continue;
        // If the whole lacks the node, it gets the complete subtree. If both have it, it lay above
        // the level of division, and the difference can only be further down.
        if (whole.children[i].type.empty())
            whole.children[i] = std::move(node);
        else
            take(path, whole.children[i], node);
    }
}

// Each reader numbers the files in the order in which it met them. If its files stand at 0, 2 and
// 1 in the common list, a node of its file 1 gets 2. This must happen before merging, when it is
// still known whose numbers they are.
void renumberFiles(CgnsNode& node, const std::vector<int>& numbers) {
    node.file = numbers[size_t(node.file)];
    for (CgnsNode& child : node.children)
        renumberFiles(child, numbers);
}

// To be called after the last share is merged; earlier, it would shift positions that the shares
// have in common.
void removeBrokenLinks(CgnsNode& node) {
    std::erase_if(node.children, [](const CgnsNode& child) { return child.type == brokenLink; });
    std::ranges::for_each(node.children, removeBrokenLinks);
}

template <class T>
int positionIn(std::vector<T>& list, const T& item) {
    const auto found = std::ranges::find(list, item);
    // Taken before the item is added: for a new one this is the old length, which is then its
    // position.
    const int position = int(found - list.begin());
    if (found == list.end())
        list.push_back(item);
    return position;
}

// Failures are sent as a code and a message, which readCgnsTree throws again on its side; code 0
// means that a tree follows. The tree is read before anything is added, so a failure in reading
// finds the sender still empty.
std::string readShare(const std::string& path, size_t share, size_t shares) {
    Sender sender;
    try {
        const CgnsTree tree = TreeReader(path, share, shares).tree;
        sender.add(0);
        sender.add(std::string());
        sender.add(tree.files);
        sender.add(tree.brokenLinks);
        sender.add(tree.root);
    } catch (const trovdi::DIFailure& failure) {
        sender.add(failure.code);
        sender.add(failure.getMessage());
    } catch (const std::bad_alloc&) {
        sender.add(trovdi::errorCode::outOfMemory);
        sender.add(std::string("Not enough memory."));
    }
    return sender.take();
}

// Of each thread its own, so that errors of parallel reads don't name each other's nodes. It
// doesn't own the characters; an empty text means that no node is marked.
thread_local const char* currentNode = "";

// HDF5 has one state for the whole process.
std::mutex& libraryMutex() {
    static std::mutex mutex;
    return mutex;
}

} // namespace

CgnsTree readCgnsTree(const std::string& path) {
    if (auto root = CgnsHeaderReader(path).readRoot())
        return {std::move(*root), {path}, {}, sizeOfFile(path)};
    constexpr int64_t bytesPerReader = 4 << 20; // below, a further process costs more than it spares
    // One reader for each full 4 MiB, but at least one and no more than the machine has threads:
    // 18 MiB give 4 readers where there are 8 threads. The number of threads may be reported as 0,
    // which the inner max makes 1.
    const size_t readers = size_t(
        std::clamp<int64_t>(sizeOfFile(path) / bytesPerReader, 1, std::max(1u, std::thread::hardware_concurrency())));
    const auto answers = workInCopies(readers, [&](size_t number) { return readShare(path, number, readers); });
    if (!std::ranges::all_of(answers, [](const auto& answer) { return answer.has_value(); }))
        failDamaged(path, "its list of contents can't be read");
    std::vector<CgnsTree> shares(readers);
    parallelFor(readers, 1, [&](size_t i, size_t) {
        Receiver receiver(*answers[i]);
        // Code and message come first in every answer, also in one without a failure, as readShare
        // writes them.
        const auto code = int(receiver.number());
        std::string message;
        receiver.take(message);
        if (code != 0)
            throw trovdi::DIFailure(code, message);
        receiver.take(shares[i].files);
        receiver.take(shares[i].brokenLinks);
        receiver.take(shares[i].root);
    });
    // The first share is the base. Its files head the common list, so its own numbers stay valid.
    CgnsTree tree = std::move(shares[0]);
    for (size_t i = 1; i < readers; ++i) {
        std::vector<int> files;
        for (const std::string& file : shares[i].files)
            files.push_back(positionIn(tree.files, file));
        for (const std::string& link : shares[i].brokenLinks)
            positionIn(tree.brokenLinks, link);
        // With a single file all numbers are 0, and the file itself is at 0 in the common list
        // too.
        if (files.size() > 1)
            renumberFiles(shares[i].root, files);
        take(path, tree.root, shares[i].root);
    }
    if (!tree.brokenLinks.empty())
        removeBrokenLinks(tree.root);
    for (const std::string& file : tree.files)
        tree.size += sizeOfFile(file);
    return tree;
}

// --- The library

void failChanged(const std::string& file) {
    throw trovdi::DIFailure(trovdi::errorCode::fileChanged, file + " has changed since it was opened.");
}

CgnsLibraryFile::CgnsLibraryFile(const std::string& path) : path_(path) {
    const std::lock_guard guard(libraryMutex());
    H5dont_atexit(); // after a damaged file its clearing up at the end of the program fails, with pages of messages
    H5Pset_elink_cb(H5P_LINK_ACCESS_DEFAULT, checkLink, nullptr);
    const int status = cgio_open_file(path.c_str(), CGIO_MODE_READ, CGIO_FILE_NONE, &handle_);
    // Asked only after opening has failed, to tell a file that is still being written from a
    // damaged one.
    if (status != CGIO_ERR_NONE && isLocked(path))
        throw trovdi::DIFailure(trovdi::errorCode::couldNotOpen, "Another program is still writing " + path + ".");
    check(status);
    // The destructor doesn't run when a constructor throws, so the open file must be closed here.
    try {
        int type = 0;
        check(cgio_get_file_type(handle_, &type));
        isHdf5_ = type == CGIO_FILE_HDF5;
        check(cgio_get_root_id(handle_, &root_));
    } catch (...) {
        cgio_close_file(handle_);
        throw;
    }
}

CgnsLibraryFile::~CgnsLibraryFile() {
    if (isWorkOfCopy())
        return;
    const std::lock_guard guard(libraryMutex());
    // The temporary node has no name, so the mark points to the constant "/" and not into the
    // node, which is gone after this line.
    const AtCgnsNode atRoot({});
    cgio_close_file(handle_);
}

// To be called right after the call that gave the status, because the library keeps the text of
// its last error only. An empty file stands for the one that was opened.
void CgnsLibraryFile::check(int status, const std::string& file) const {
    if (status == CGIO_ERR_NONE)
        return;
    char reason[4 * CGIO_MAX_ERROR_LENGTH] = {};
    cgio_error_message(reason);
    const std::string place = *currentNode ? std::string("at the node '") + currentNode + "': " : "";
    throw trovdi::DIFailure(trovdi::errorCode::corrupt, (file.empty() ? path_ : file) +
                                                            " is damaged, incomplete or no CGNS file (" + place +
                                                            reason + ").");
}

// Takes no lock: the overload below already holds the mutex when it calls this, and locking it
// twice in one thread is not allowed. HDF5 converts to the type asked for; in other formats the
// values come as they are stored.
void CgnsLibraryFile::read(double node, const std::string& type, void* values, const std::string& file) const {
    check(isHdf5_ ? cgio_read_all_data_type(handle_, node, type.c_str(), values)
                  : cgio_read_all_data(handle_, node, values),
          file);
}

void CgnsLibraryFile::read(const CgnsNode& known, const std::string& type, void* values,
                           const std::string& file) const {
    const std::lock_guard guard(libraryMutex());
    double node = 0;
    check(cgio_get_node_id(handle_, root_, known.path.c_str(), &node), file);
    CgnsNode now;
    int dimensions = 0;
    cgsize_t sizes[32] = {};
    check(cgio_get_dimensions(handle_, node, &dimensions, sizes), file);
    now.sizes.assign(sizes, sizes + std::clamp(dimensions, 0, CGIO_MAX_DIMENSIONS));
    // The room behind values was measured by the known sizes, so another count must stop the
    // reading. Only the product is compared: 2 x 6 in place of 3 x 4 would pass.
    if (now.count() != known.count())
        failChanged(file);
    read(node, type, values, file);
    // Otherwise each array read would leave one more node open in the library.
    cgio_release_id(handle_, node);
}

// Marks may be nested: each keeps the one before and puts it back at its end, so they must end in
// reverse order, as local variables do. The node must outlive its mark.
AtCgnsNode::AtCgnsNode(const CgnsNode& node)
    : outer_(std::exchange(currentNode, node.name.empty() ? "/" : node.name.c_str())) {}
AtCgnsNode::~AtCgnsNode() {
    currentNode = outer_;
}
const char* AtCgnsNode::name() {
    return currentNode;
}

} // namespace yol
