#pragma once

#include "yol/Geometry/Edge.h"
#include "yol/Geometry/GeometrySearch.h"

namespace yol {

class Geometry;

// A surface as streamlines see it: faces, the velocity on them, and which face lies behind which side. The parts of a
// group are joined where their sides have the same ends.
class StreamSurface {
  public:
    // `velocity` has a value for each vertex. The geometry must live as long as this.
    StreamSurface(const Geometry& geometry, TripletYOLVector velocity);

    const Geometry& getGeometry() const { return *geometry_; }
    const TripletYOLVector& getVelocity() const { return velocity_; }

    struct Side {
        Edge edge;
        Shape face;
    };
    Side getOpposite(const Side& side) const; // without a face at the rim of the surface

  private:
    void joinSeams();

    const Geometry* geometry_;
    TripletYOLVector velocity_;
    std::vector<Side> sides_;    // sorted by their edges
    std::map<Edge, Side> seams_; // what lies behind sides that share no vertices with it
};

} // namespace yol
