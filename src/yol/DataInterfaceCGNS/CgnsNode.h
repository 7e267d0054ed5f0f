#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace yol {

// A node of a CGNS file. Links are followed.
struct CgnsNode {
    std::string name, label, type; // "Pressure", "DataArray_t", "R8"
    std::vector<int64_t> sizes;
    std::vector<CgnsNode> children;

    int64_t count() const; // of its values
    // The first such child; null when there is none.
    const CgnsNode* named(std::string_view name) const;
    const CgnsNode* labelled(std::string_view label) const;
    std::vector<const CgnsNode*> all(std::string_view label) const;

    // Where its values are, for CgnsFile: here, when they are few; or in one piece from this byte of a file on, as this
    // machine keeps numbers; or else only the library can read them, by the node's path.
    std::string values;
    int file = 0; // position in CgnsTree::files
    int64_t offset = -1;
    std::string path;
};

} // namespace yol
