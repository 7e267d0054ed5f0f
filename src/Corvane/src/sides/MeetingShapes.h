#pragma once

#include "Corvane/src/sides/Balance.h"
#include "yol/DataHandling/TripletYOLVector.h"

#include <memory>
#include <vector>

namespace yol {

class DomainGeometry;
class PeriodicNodes;
class SharedNodes;

// Where elements of different shapes or sizes meet, many small ones on one side would outweigh the few large ones on
// the other. So each counts more or less by the side on which it lies, and a linear field has its own value at the
// vertex. On the outside of the mesh this holds along the surface: beyond it there is nothing to balance. In thin
// layers it holds along them, and within rows of hexahedra that bend, as in a round pipe, for a field that bends as
// they do.
class MeetingShapes {
  public:
    // Null when all are balanced already. The last ones are kept while these meshes stay as they are.
    static std::shared_ptr<const MeetingShapes> find(const std::vector<const DomainGeometry*>& meshes,
                                                     const std::shared_ptr<const SharedNodes>& shared,
                                                     const std::shared_ptr<const PeriodicNodes>& periodic);

    // What the weight of an element is to be multiplied with; `offset` leads from the vertex to its middle.
    double getFactor(size_t mesh, int vertex, const Triplet& offset) const {
        return FallingWeight::at(double(slopes_[mesh][size_t(vertex)].dot(offset)));
    }

  private:
    static std::shared_ptr<const MeetingShapes> make(const std::vector<const DomainGeometry*>& meshes,
                                                     const SharedNodes& shared, const PeriodicNodes& periodic);

    std::vector<TripletYOLVector> slopes_; // of the factor at each vertex
};

} // namespace yol
