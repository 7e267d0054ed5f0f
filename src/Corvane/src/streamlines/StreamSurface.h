#pragma once

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/SideTable.h"

namespace yol {

// A surface as streamlines see it: faces, the velocity at their corners, and which face lies behind which side. It may
// be read side by side.
struct StreamSurface {
    // The geometry must live as long as this.
    StreamSurface(const Geometry& geometry, TripletYOLVector velocities)
        : mesh(&geometry), velocity(std::move(velocities)), sides(geometry.getFaceSets()) {
        geometry.getFaceTree();
    }

    const Geometry* mesh;
    TripletYOLVector velocity; // at the vertices
    SideTable sides;
};

} // namespace yol
