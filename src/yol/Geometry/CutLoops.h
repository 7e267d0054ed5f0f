#pragma once

#include "yol/Geometry/Shape.h"

#include <functional>

namespace yol {

// How a surface passes through one element, told from the sides on which the element's nodes lie.
//
// The rule looks at the faces alone: walking around a face, each run of inside nodes is left over one edge and was
// entered over another; the surface crosses the face from the first to the second. Two neighbours see the same face, so
// a cut has no cracks, whatever the element types and however ambiguous the case. The crossings form closed loops that
// turn toward the inside, where values are higher.

struct Crossing {
    LocalNode outside;
    LocalNode inside;
    bool operator==(const Crossing&) const = default;
};

// An edge of the mesh that a surface crosses, from the node behind it to the one in front.
struct CutEdge {
    int outside;
    int inside;
};

struct CutLoops {
    std::vector<Crossing> corners; // loop after loop
    std::vector<uint8_t> sizes;    // corners of each loop

    void clear() { corners.clear(), sizes.clear(); }
};

using PlaceOfEdge = std::function<TripletD(const CutEdge&)>; // where the surface crosses it

// The loops of an element whose local node i is inside when isInside[i] is not 0, in place of what the list held.
// Polyhedra need not be convex, as at the edge of a step: there the places of the crossings tell how they belong
// together, and a loop that isn't convex, or is large and bent, comes in triangles.
void findCutLoops(const Shape& element, const TripletYOLVector& vertices, const uint8_t* isInside,
                  const PlaceOfEdge& placeOf, CutLoops& loops);

// The loops of all cases of an element type with a fixed number of nodes: bit i of the case tells that node i is
// inside.
const std::vector<CutLoops>& getCutTable(ShapeType type);

} // namespace yol
