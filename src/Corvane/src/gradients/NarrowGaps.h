#pragma once

#include "Corvane/src/sides/ElementRows.h"

namespace yol {

// Where a few layers of elements reach from one side of a mesh to another that faces it, as in bearings and seals.
class NarrowGaps {
  public:
    // `depths`: 0 for nodes on sides. `joints`: nodes where the mesh goes on in another, ascending. Others than the
    // marked nodes lie in no gap.
    NarrowGaps(const Geometry& mesh, const std::vector<float>& depths, const std::vector<int>& joints,
               const std::vector<char>& mayBeWithin);

    struct Column {
        std::vector<int> nodes; // right above each other, from a side to the other one
        bool endsAtJoint = false;
    };
    // Without nodes outside of gaps.
    void findColumn(int node, Column& column) const;

  private:
    bool isOnSide(const EndOfRow& end) const;
    bool isAtJoint(const EndOfRow& end) const;
    bool follow(EndOfRow start, Column& column) const;

    const std::vector<float>& depths_;
    const std::vector<int>& joints_;
    ElementsAround around_;
};

} // namespace yol
