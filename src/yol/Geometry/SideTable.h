#pragma once

#include "yol/Geometry/ShapeSet.h"

namespace yol {

// One side of one face, running as in that face.
struct Side {
    int first;
    int second;
    Shape face;
};

// Which faces share a side. Sides are known by their vertices; the faces of all sets count together.
class SideTable {
  public:
    explicit SideTable(const std::vector<const ShapeSet*>& faceSets);

    // The number of different sides; they are ordered by the first face that has them.
    size_t size() const { return groups_.size(); }
    size_t getNumFaces(size_t side) const { return groups_[side].count; }
    // The side as its n-th face has it.
    const Side& get(size_t side, size_t n = 0) const { return sides_[order_[groups_[side].begin + n]]; }

    std::vector<Side> getFreeSides() const; // those of one face only

  private:
    struct Group {
        uint32_t begin;
        uint32_t count;
    };
    std::vector<Side> sides_;     // face after face
    std::vector<uint32_t> order_; // equal sides together
    std::vector<Group> groups_;
};

} // namespace yol
