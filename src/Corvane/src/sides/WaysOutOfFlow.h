#pragma once

#include "yol/DataHandling/Triplet.h"

#include <cfloat>
#include <vector>

namespace yol {

class DomainGeometry;

// A way from a face straight out of the flow, or from a place within a body, to where it meets the flow again.
struct WayOut {
    static constexpr double nextTo = 0.5; // of a face's width: no further apart are zones whose flow is one

    TripletD from, direction;
    double area; // of the face
    size_t mesh; // that the face belongs to
    uint32_t element;
    double length = DBL_MAX;
    size_t endMesh = 0;
    uint32_t endElement = 0;
    bool entersFlow = false; // else it leaves the meshes, or has no end

    bool endsInNextZone() const;
};

// Gives each way the nearest end on the surfaces of the meshes.
void findEnds(std::vector<WayOut>& ways, const std::vector<const DomainGeometry*>& meshes);

} // namespace yol
