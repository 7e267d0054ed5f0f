#pragma once

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/store/ElementValues.h"

namespace yol {

// How a variable changes in the elements that touch some nodes of a mesh, such as those on a wall, by what the elements
// around each of them have. So it goes on from their middles to the wall.
class SlopesBesideNodes {
  public:
    SlopesBesideNodes(const DomainGeometry& mesh, const std::vector<char>& isWanted); // nodes, by number

    // One for each of the elements. 0 across a single layer, which tells none, and where there are no values.
    std::vector<Triplet> find(const Variable& variable) const;
    // What it comes to at some of the nodes; UNDEFINED where it has no values, and beside a single layer.
    std::vector<float> extendTo(const IntYOLVector& nodes, const Variable& variable,
                                const std::vector<Triplet>& slopes) const;
    size_t findPosition(uint32_t element) const; // among them, which it must be
    // Whether there are others farther from that face of it: else nothing tells how the variable goes on to that.
    bool hasOthersBehind(uint32_t element, int side) const;

  private:
    std::vector<int> nodesAround(int node) const;

    const DomainGeometry& mesh_;     // outlives it
    std::vector<uint32_t> elements_; // ascending
    ElementsAround around_;          // all nodes of these
};

} // namespace yol
