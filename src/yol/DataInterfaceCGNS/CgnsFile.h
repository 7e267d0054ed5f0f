#pragma once

#include "yol/Utilities/largeList.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace yol {

// A node of a CGNS file, without its data. Links are followed.
struct CgnsNode {
    std::string name, label, type; // "Pressure", "DataArray_t", "R8"
    std::vector<int64_t> sizes;
    std::vector<CgnsNode> children;
    double id = 0;

    int64_t count() const; // of its values
    // The first such child; null when there is none.
    const CgnsNode* named(std::string_view name) const;
    const CgnsNode* labelled(std::string_view label) const;
    std::vector<const CgnsNode*> all(std::string_view label) const;
};

// A CGNS file of any version open for reading, HDF5 or ADF: a tree of nodes. Failures throw trovdi::DIFailure.
class CgnsFile {
  public:
    explicit CgnsFile(const std::string& path);
    ~CgnsFile();
    CgnsFile(const CgnsFile&) = delete;
    CgnsFile& operator=(const CgnsFile&) = delete;

    const std::string& path() const { return path_; }
    const CgnsNode& root() const { return root_; }
    double version() const { return version_; } // of the library that wrote it; 0 when it doesn't tell
    const std::vector<std::string>& brokenLinks() const { return brokenLinks_; } // "name (file)"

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
    void open();
    void check(int status) const; // of a call of the library
    void readChildren(CgnsNode&, std::vector<std::string>& labelsAbove);
    bool followLink(const CgnsNode&);
    size_t checkedCount(const CgnsNode&) const;
    std::string characters(const CgnsNode*) const;
    void readAs(const CgnsNode&, const char* type, void* values) const;

    std::string path_;
    int handle_ = 0;
    bool isHdf5_ = false;
    double version_ = 0;
    int64_t size_ = 0; // with that of linked files
    CgnsNode root_;
    std::vector<std::string> brokenLinks_;
};

} // namespace yol
