#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/GeometryAPI.h"

#include <vector>

namespace yol {

// The edges of a surface, or of the part of it that one domain has.
class SurfaceEdges {
  public:
    // Where its faces meet at an angle whose cosine is below the given one, and where it ends; from 0.99 on, all sides.
    // `mayClose`: to a ring.
    SurfaceEdges(const Geometry& faces, double cosine, bool mayClose);

    struct Part {
        SurfaceEdges* edges;
        size_t surface; // equal for the parts of one
        size_t domain;
    };
    // Where a part ends and the surface goes on in another domain without a bend, it has no edge.
    static void joinParts(const std::vector<Part>& parts, double cosine);

    const Geometry& getLines() const { return *lines_; }

  private:
    struct Rim;
    std::vector<Rim> listRims(uint32_t part) const;

    GeometryAutoPtr lines_;
    TripletYOLVector besideRims_; // see SurfaceOps::featureEdges
};

} // namespace yol
