#pragma once

#include "yol/DataInterfaceCGNS/CgnsTree.h"
#include "yol/Utilities/FileStamp.h"
#include "yol/Utilities/largeList.h"

#include <memory>
#include <mutex>

namespace yol {

// A CGNS file of any version open for reading, HDF5 or ADF: a tree of nodes. Several threads may read at once. Failures
// throw trovdi::DIFailure.
class CgnsFile {
  public:
    explicit CgnsFile(const std::string& path);
    CgnsFile(const CgnsFile&) = delete;
    CgnsFile& operator=(const CgnsFile&) = delete;

    const std::string& path() const { return tree_.files[0]; }
    const CgnsNode& root() const { return tree_.root; }
    double version() const { return version_; } // of the library that wrote it; 0 when it doesn't tell
    const std::vector<std::string>& brokenLinks() const { return tree_.brokenLinks; } // "name (file)"
    bool hasChanged() const; // or one that it links to, since it was opened: then its arrays can't be read any more

    // All values of a node as int, float or double, whichever way they are stored. No node has no values.
    template <class T, class Vector = std::vector<T>>
    Vector read(const CgnsNode* node) const {
        const size_t count = node ? checkedCount(*node) : 0;
        Vector values;
        if constexpr (std::is_same_v<Vector, std::vector<T>>)
            values = largeList<T>(count);
        else
            values.resize(count);
        if (!values.empty())
            readInto(*node, values.data());
        return values;
    }
    // The same into every `stride`th place of a list that has room for them.
    template <class T>
    void readInto(const CgnsNode&, T* values, size_t stride = 1) const;
    std::string text(const CgnsNode*) const;
    std::vector<std::string> names(const CgnsNode*) const; // a table of texts

    // Refuses arrays that can't be in a file of this size, before memory is taken for them.
    void checkSize(int64_t values) const;
    [[noreturn]] void failDamaged(const std::string& reason) const;
    // The name of the node that this thread is reading, else "". Some damage crashes the library: a handler of that
    // signal may call this.
    static const char* nodeAtWork();

  private:
    size_t checkedCount(const CgnsNode&) const;
    std::string characters(const CgnsNode*) const;
    void readAs(const CgnsNode&, const char* type, void* values) const;
    void requireUnchanged(int file) const;

    // One of the tree's files, open for its arrays. There may be more of them than a process can have open.
    class Open;

    CgnsTree tree_;
    std::vector<FileStamp> stamps_; // of the tree's files, as they were when it was read
    double version_ = 0;
    mutable std::once_flag isLibraryOpen_;
    mutable std::unique_ptr<CgnsLibraryFile> library_; // once a node needs it
};

} // namespace yol
