#pragma once

#include "Corvane/src/gradients/ContactSlopes.h"

namespace yol {

// The parts of a solid that are a single cell thick, as many fins, foils and coats are. Its one value doesn't tell the
// slope from side to side, but what comes into it has to leave.
struct ThinParts {
    const DomainGeometry& mesh;
    const TemperatureInCells& field;
    const SideCells::SingleCells& free;
};

// What comes in through all other faces leaves through the free sides, as much through each by its area; nothing is
// taken to be made there. Cells between other solids tell what they make, and so what their neighbours in the rim give
// off. `onFaces`: what passes the others is known. Where cells lean, only a whole layer tells that of its rim, and fins
// are left as they are.
void balanceSingleCells(const ThinParts& parts, TripletYOLVector& atNodes, TripletYOLVector& onFaces);

} // namespace yol
