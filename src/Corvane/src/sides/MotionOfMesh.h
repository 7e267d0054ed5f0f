#pragma once

#include "Corvane/src/sides/RigidMotion.h"
#include "Corvane/src/store/DomainGeometry.h"

#include <optional>

namespace yol {

class TROVDIImp;

// How fast the vertices of a mesh move at the timestep that is shown, as those around it tell.
class MotionOfMesh {
  public:
    static const MotionOfMesh& find(const DomainGeometry& mesh, TROVDIImp& results); // good until another is shown
    MotionOfMesh(const DomainGeometry& mesh, TROVDIImp& results);

    // What flows along with a side of an element as that moves outwards. Not a number where nothing tells it.
    double findFlow(const Shape& element, int side) const;
    // Of these face sets. Nothing where they stand still, or are no single body: as the side of a cylinder, which the
    // mesh only slides along.
    std::optional<RigidMotion> of(const std::vector<int>& faceSets) const;

  private:
    const DomainGeometry& mesh_;
    TripletYOLVector velocities_; // of the vertices; none where they can't be told
};

} // namespace yol
