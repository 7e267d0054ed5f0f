/*
 * Hands out the elements, weights and nodes that belong to a way, which is known by its number.
 * The lists of all ways lie one behind the other in common vectors, and a list of starts cuts out
 * the piece for one way. The spans point into these vectors, so they hold only while the object
 * lives and its lists stay unchanged.
 */
#pragma once

#include "Corvane/src/store/ElementWeights.h"
#include "yol/DataHandling/Triplet.h"
#include "yol/Geometry/WaysInElements.h"

namespace yol {

class DomainGeometry;
class ElementsAround;
class Geometry;
class TripletYOLVector;
class TROVDIImp;

// The faces of a mesh through which the flow enters or leaves it, with the elements behind them.
class Openings {
  public:
    Openings() = default;
    Openings(const DomainGeometry& mesh, TROVDIImp& results);

    const std::vector<char>& getNodes() const { return isAtNode_; } // empty without openings
    bool leadsOut(uint32_t element, const Triplet& way) const;

  private:
    struct Face {
        uint32_t element;
        Triplet area; // outwards
    };
    std::vector<Face> faces_; // by element
    std::vector<char> isAtNode_;
};

class ElementsAroundWays : public WaysInElements {
  public:
    ElementsAroundWays(const Geometry& mesh, const std::vector<int>& elements, const std::vector<Triplet>& ways,
                       const Openings& openings);

  private:
    static Row findRow(const TripletYOLVector& vertices, const ElementsAround& around, uint32_t element,
                       const Triplet& way);
    // Needs one start more than there are ways, so that the last one has an end, too: with firsts
    // {0, 3, 5}, way 1 has the 2 entries from 3 on. Equal starts give empty spans.
    static Around get(const ElementWeights& all, size_t way) {
        const size_t first = all.firsts[way], count = all.firsts[way + 1] - first;
        return {{all.elements.data() + first, count}, {all.weights.data() + first, count}};
    }
    Around getAround(size_t way) const override { return get(around_, way); }
    Row getRow(size_t way) const override { return rows_[way]; }
    Around getBefore(size_t way) const override { return get(before_, way); }
    std::span<const int> getNodes(size_t way) const override {
        return {nodes_.data() + firstNodes_[way], firstNodes_[way + 1] - firstNodes_[way]};
    }

    ElementWeights around_, before_;
    std::vector<Row> rows_;
    // The 0 is where the first element starts; after a tetrahedron and a hexahedron the list is
    // {0, 4, 12}.
    std::vector<size_t> firstNodes_{0}; // as those of the elements
    std::vector<int> nodes_;
};

} // namespace yol
