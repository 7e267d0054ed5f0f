#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <utility>
#include <vector>

namespace yol {

// A side of a face, between two vertices. It keeps its direction, but the same side seen from the neighbouring face,
// which runs the other way, compares equal.
class Edge {
  public:
    Edge() = default;
    Edge(int first, int second) : first_(first), second_(second) {}

    int firstVertex() const { return first_; }
    int secondVertex() const { return second_; }
    bool operator==(const Edge& o) const { return sorted() == o.sorted(); }
    bool operator<(const Edge& o) const { return sorted() < o.sorted(); }

    // Two weights for the place along the edge that is nearest to the point. False for an edge without length.
    bool constructWeights(const Triplet& point, const TripletYOLVector& vertices, std::vector<float>& weights) const;

  private:
    std::pair<int, int> sorted() const { return std::minmax({first_, second_}); }

    int first_ = -1;
    int second_ = -1;
};

} // namespace yol
