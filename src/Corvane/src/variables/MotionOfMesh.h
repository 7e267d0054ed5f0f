#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/variables/BodyMotion.h"

#include <optional>

namespace yol {

class TROVDIImp;

// How fast the vertices of a mesh move at the timestep that is shown, as those around it tell.
class MotionOfMesh {
  public:
    MotionOfMesh(const DomainGeometry& mesh, TROVDIImp& results);

    // Of these face sets. Nothing where they stand still, or are no single body: as the side of a cylinder, which the
    // mesh only slides along.
    std::optional<MeanMotion> of(const std::vector<int>& faceSets) const;

    // x y z of each vertex in the file. Empty where they can't have moved, or the mesh is another one then.
    static std::vector<float> readVertices(const DomainGeometry& mesh, TROVDIImp& results, int timestep);

  private:
    const DomainGeometry& mesh_;
    TripletYOLVector velocities_; // of the vertices; none where they can't be told
};

} // namespace yol
