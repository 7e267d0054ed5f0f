#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// The nodes at the sides of a mesh that has thin layers there. A slope that is made there of elements on one side alone
// is that of a place within the mesh, but what it is at the next nodes tells how it goes on to the side. How deep these
// places lie is counted through the layers of elements, so that it doesn't matter how a thin layer is curved.
class MeshSides {
  public:
    // Where the values are from which the slopes are made. `joints`: nodes where the mesh goes on in another.
    enum class Values { atVertices, inElements, inElementsAndOnSides };
    MeshSides(const Geometry& mesh, const std::vector<int>& joints, Values values);

    void extend(TripletYOLVector& slopes) const;

  private:
    struct Part {
        int node;
        float weight;
    };
    struct End { // changes by the sum of its parts, whose weights add up to 0
        int node;
        size_t first, last;
    };

    void addMiddles(const std::vector<Shape>& elements, const std::vector<float>& depths);

    std::vector<End> ends_;
    std::vector<Part> parts_;
};

} // namespace yol
