#pragma once

#include "yol/DataInterfaceCGNS/CgnsTree.h"
#include "yol/Utilities/largeList.h"

#include <memory>
#include <mutex>

namespace yol {

// A CGNS file of any version open for reading, HDF5 or ADF: a tree of nodes. Several threads may read at once. Failures
// throw trovdi::DIFailure.
class CgnsFile {
  public:
    explicit CgnsFile(const std::string& path);
    ~CgnsFile();
    CgnsFile(const CgnsFile&) = delete;
    CgnsFile& operator=(const CgnsFile&) = delete;

    const std::string& path() const { return tree_.files[0]; }
    const CgnsNode& root() const { return tree_.root; }
    double version() const { return version_; } // of the library that wrote it; 0 when it doesn't tell
    const std::vector<std::string>& brokenLinks() const { return tree_.brokenLinks; } // "name (file)"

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
    void readPlace(const CgnsNode&, size_t firstByte, size_t bytes, void* values) const;
    // A solver that writes the file anew would give new velocities over old pressures.
    void requireUnchanged() const;

    struct Stamp {
        int64_t file = 0, size = 0, seconds = 0, nanoseconds = 0;
        bool operator==(const Stamp&) const = default;
    };
    static Stamp getStamp(const std::string& path);

    std::vector<Stamp> stamps_; // of the tree's files, as they were when it was read
    CgnsTree tree_;
    double version_ = 0;
    std::vector<int> descriptors_; // of the tree's files; -1 for one that can't be opened
    mutable std::once_flag isLibraryOpen_;
    mutable std::unique_ptr<CgnsLibraryFile> library_; // once a node needs it
};

} // namespace yol
