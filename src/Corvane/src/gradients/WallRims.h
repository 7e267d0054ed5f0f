#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <cstdint>
#include <span>

namespace yol {

class DomainGeometry;

// A node at the rim of a heater has a single slope across that and the insulated wall beside it. Its heat belongs to
// the heater: the wall goes on as at its next nodes, and the heater has the rest. Returns the slopes on all outer
// faces; none where no walls of one side differ like that. `walls`: outer faces, ascending.
TripletYOLVector divideAtRims(const DomainGeometry& mesh, std::span<const uint32_t> walls,
                              const TripletYOLVector& atNodes);

} // namespace yol
