#pragma once

#include "yol/Geometry/RowThroughElement.h"

#include <cstdint>
#include <utility>
#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;

// The outer sides of a mesh through which the flow goes, or behind which other meshes lie. A joint is one whether the
// results list it, or its faces alone tell it, as between the zones that a solver writes for each of its processors.
class OpenSides {
  public:
    OpenSides() = default;
    OpenSides(const DomainGeometry& mesh, TROVDIImp& results);
    RowThroughElement::End find(uint32_t element, int side) const; // all others are walls
    bool isInWall(int node) const { return !areInWalls_.empty() && areInWalls_[size_t(node)]; }

  private:
    using Faces = std::vector<std::pair<uint32_t, int>>; // elements and their sides, in order
    Faces joints_, openings_;
    std::vector<char> areInWalls_; // nodes
};

} // namespace yol
