#pragma once

#include "yol/DataHandling/SharedArray.h"
#include "yol/Geometry/ShapeSet.h"

namespace yol {

// One side of one face, running as in that face.
struct Side {
    int first = -1;
    int second = -1;
    Shape face = {};
};

// Which faces share a side. Sides are known by their vertices; the faces of all sets count together.
class SideTable {
  public:
    explicit SideTable(const std::vector<const ShapeSet*>& faceSets);

    // The number of different sides; they are ordered by the first face that has them.
    size_t size() const { return groups_.size(); }
    size_t getNumFaces(size_t side) const { return groups_[side].count; }
    // The side as its n-th face has it.
    Side get(size_t side, size_t n = 0) const;         // n: 0 or 1
    size_t getFaceNumber(size_t side, size_t n) const; // of that face, counted through the sets

    Side getOpposite(const Side& side) const; // as the face behind it has it; without a face when there is none
    std::vector<Side> getFreeSides() const;   // those of one face only

  private:
    struct Use {
        uint32_t face;   // counted through all sets
        uint32_t corner; // where the side begins
    };
    struct Group {
        Use uses[2];
        uint32_t count;
        int high;      // its greater vertex
        uint32_t next; // with the same lower vertex, from 1
    };
    std::vector<const ShapeSet*> sets_;
    std::vector<Group> groups_;
    SharedArray<uint32_t> newestOfVertex_; // group, from 1, whose lower vertex it is
};

} // namespace yol
