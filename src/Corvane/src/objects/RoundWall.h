#pragma once

#include "yol/DataHandling/Triplet.h"

#include <utility>
#include <vector>

namespace yol {

class Geometry;

// The wall for which faces stand. They are flat between their corners; it bends as the corners tell, up to its edges.
class RoundWall {
  public:
    // Near the marked vertices. The faces must outlive this.
    RoundWall(const Geometry& faces, const std::vector<char>& isNear);

    // A place on a face, as shares of its corners.
    using Mixture = std::vector<std::pair<int, double>>;
    using Parts = std::vector<std::pair<const Mixture*, double>>;
    static Mixture mix(const Parts& parts);

    TripletD getPlace(const Mixture& onFace) const;
    // Where it ends or has an edge, as a pipe at its outlet.
    bool isAtRim(int vertex) const { return isAtRim_[size_t(vertex)]; }

  private:
    TripletD getBulge(int from, int to) const; // in the middle between two corners of a face

    const Geometry& faces_;
    std::vector<Triplet> normals_; // none at an edge
    std::vector<char> isAtRim_;
};

} // namespace yol
