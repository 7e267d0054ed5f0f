#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/variables/ElementsAround.h"
#include "Corvane/src/variables/QuadraticFit.h"

#include <functional>

namespace yol {

// The slopes at the sides of a mesh. What the elements on one side of a node tell is the slope half an element within,
// and nothing where all of their nodes lie on sides. The next nodes inside see the field all around them: how it bends
// there tells how it goes on to the side.
class SideSlopes {
  public:
    enum class Values { atVertices, inElements };
    // Gives the values at some vertices or in some elements, by their numbers; they may be undefined.
    using Reader = std::function<void(std::span<const uint32_t> numbers, std::span<float> values)>;

    struct FaceValue { // in the middle of a face
        uint32_t element;
        TripletD place;
        float value;
    };

    // `joints`: nodes where the mesh goes on in another.
    SideSlopes(const DomainGeometry& mesh, const std::vector<int>& joints, Values values);

    // Takes slopes that hold inside. `onFaces`: values that elements have on sides, by their elements.
    void extend(TripletYOLVector& slopes, const Geometry& mesh, const Reader& read,
                const std::vector<FaceValue>& onFaces = {}) const;

  private:
    struct Next { // a node inside, beside a side
        int node;
        int anchor;                     // the nearest one whose slope no side spoils; -1 when there is none
        float trust;                    // less in thin layers that are bent
        std::vector<uint32_t> places;   // vertices or elements around it
        std::vector<int> inner;         // vertices around it that don't lie on sides
        std::vector<uint32_t> beyond{}; // elements behind the anchor
        int like = -1;                  // another one whose anchor it has, in edges and corners
    };
    struct Side {
        int node;
        std::vector<uint32_t> nexts; // the nearest
        std::vector<int> beside{};   // for a node whose elements have all their nodes on sides: others on the side
    };
    struct Field {
        Quadratic aroundNext;
        double trust = 0;
        double bendInside = 1; // as a part of that here, a layer farther inside
    };

    static int findBeyond(const Next& next, const TripletYOLVector& vertices);
    void borrowAnchors(const TripletYOLVector& vertices);
    void findFartherNexts(const TripletYOLVector& vertices, const ElementsAround& around);
    void keepNearest(Side& side, std::vector<uint32_t>& nexts, const TripletYOLVector& vertices) const;
    Field findField(const Next& next, const TripletYOLVector& slopes, const TripletYOLVector& vertices,
                    std::span<const ValueAt> places, std::span<const ValueAt> beyond) const;

    Values values_;
    std::vector<Next> nexts_; // both by their nodes
    std::vector<Side> sides_;
};

} // namespace yol
