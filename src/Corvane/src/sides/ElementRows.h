#pragma once

#include "Corvane/src/sides/ElementsAround.h"

#include <optional>

namespace yol {

// Rows of elements that meet in whole sides, as hexahedra and the prisms of layers do.
struct EndOfRow {
    Shape element; // none where there is no row
    uint32_t number = 0;
    int side = -1; // of the element, at which the row ends
};

// The only side that has no node in common with this one, and is like it. -1: there is none.
int findOppositeSide(const EndOfRow& end);
// The element beyond a side, with its own side there; none where the mesh ends. `around` must know the nodes.
EndOfRow findBeyond(const EndOfRow& end, const ElementsAround& around);
// The element before it in the row, with the side towards it.
EndOfRow findNextInRow(const EndOfRow& end, const ElementsAround& around);
// The elements behind a side, from there on: as many as this, or as the row has.
std::vector<EndOfRow> collectRow(EndOfRow last, size_t most, const ElementsAround& around);
// Of a row there: the root of its side's area.
float findWidth(const EndOfRow& end, const TripletYOLVector& vertices);

// A prism whose two ends aren't parallel, as where the triangles of a section were turned about an axis. The flow may
// turn with them: then its components change from layer to layer, though it is the same in each.
struct TurnedPrism {
    std::span<const LocalNode> lower, upper; // the ends, which have all nodes
    TripletD axis;                           // from one to the other
};
std::optional<TurnedPrism> findTurnedPrism(const Shape& element, const TripletYOLVector& vertices);

} // namespace yol
