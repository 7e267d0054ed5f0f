#pragma once

#include "Corvane/src/sides/Turn.h"
#include "Corvane/src/store/DomainGeometry.h"

#include <optional>

namespace yol {

// A domain that has a single layer of cells between two planes that meet at an axis, as discs and cavities have that
// are the same all around. Whether the planes are periodic or of symmetry, behind each of them lies the same flow,
// turned.
struct ThinSector {
    // For each mesh. None where it is no such sector, or the nodes on its planes don't fit together. The last ones are
    // kept while these meshes stay as they are.
    static std::shared_ptr<const std::vector<std::optional<ThinSector>>>
    find(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results);

    Turn turnBy(double sectors) const { return {origin, axis, angle * sectors}; }

    TripletD origin, axis;
    double angle;                           // from the first plane to the second
    std::vector<std::pair<int, int>> nodes; // on the first, and where they are turned to
};

} // namespace yol
