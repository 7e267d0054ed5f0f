#pragma once

#include "yol/DataHandling/Triplet.h"

#include <map>
#include <span>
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

  private:
    using Ends = std::pair<int, int>; // of a side, the smaller number first

    void findNormals(const std::vector<std::span<const int>>& near);
    std::vector<Ends> findEdges(const std::vector<std::span<const int>>& near);
    void followEdges(const std::vector<Ends>& edges);
    TripletD getBulge(int from, int to) const; // in the middle between two corners of a face

    const Geometry& faces_;
    std::vector<Triplet> normals_;     // none at a sharp edge
    std::map<Ends, TripletD> ofEdges_; // bulges of sides at which the wall ends or has a sharp edge
};

} // namespace yol
