#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// Faces on their way into a geometry, sorted by their number of nodes.
class FaceLists {
  public:
    static constexpr std::array names = {"TRI", "QUAD", "POLYGON"}; // of the face sets

    // Returns the number of the face set, in the order of the names. Faces of less than three nodes are left out: -1.
    int add(std::span<const int> nodes);
    size_t count(size_t set) const { return lists_[set].count; }
    bool empty() const { return count(0) + count(1) + count(2) == 0; }
    // Makes the three face sets and empties the lists. Throws data::error when a face names a vertex that the geometry
    // doesn't have.
    void moveTo(Geometry& geometry);

  private:
    struct List {
        std::vector<int> nodes; // face after face
        std::vector<int> sizes; // of polygons
        size_t count = 0;
    };
    std::array<List, 3> lists_;
};

} // namespace yol
