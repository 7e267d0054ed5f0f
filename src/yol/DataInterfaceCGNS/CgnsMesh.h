#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/DataInterfaceCGNS/CgnsZone.h"

#include <algorithm>
#include <span>

namespace yol {

// The elements of one shape in one section of a zone; structured zones have a single set.
struct CgnsElementSet {
    int section = -1; // from 0
    int shape = 0;    // of DIElementSet
    int count = 0;
    // Where the set's elements stand among the cells of the zone, for values at cells: one after the other from
    // firstCell, or one by one in `cells`, both from 0.
    int64_t firstCell = 0;
    std::vector<int> cells;

    size_t cellOf(size_t element) const { return cells.empty() ? size_t(firstCell) + element : size_t(cells[element]); }
    int find(size_t cell) const { // the element that it is; -1 for none of these
        if (cells.empty())
            return int64_t(cell) >= firstCell && int64_t(cell) < firstCell + count ? int(int64_t(cell) - firstCell)
                                                                                   : -1;
        const auto found = std::ranges::lower_bound(cells, int(cell));
        return found != cells.end() && *found == int(cell) ? int(found - cells.begin()) : -1;
    }
};

std::vector<CgnsElementSet> findElementSets(const CgnsZone&);

// In the solver's node and face order.
std::vector<trovdi::DIElementSet> readCgnsElements(const CgnsFile&, const CgnsZone&, const std::vector<CgnsElementSet>&,
                                                   const std::vector<float>& coordinates);
std::vector<trovdi::DIElementSet> readCgnsElements(const CgnsFile&, const CgnsZone&);

// The middles of all cells, in the order of values at cells. Most solvers see them in the centre of the volume, others
// in the mean of the corners.
enum class CellMiddle { OfCorners, OfVolume };
std::vector<Triplet> findMiddles(const CgnsFile&, const CgnsZone&, const std::vector<float>& coordinates, CellMiddle);

// The mesh of a zone, with one face set for each patch; `coordinates` are its vertices. `all` are the zones that its
// joints may lead to. Polyhedra are to be closed then.
trovdi::DIDomainGeometry readCgnsMesh(const CgnsFile&, const CgnsZone&, std::span<const CgnsZone> all,
                                      const std::vector<CgnsElementSet>&, std::vector<float> coordinates);

// The faces of a zone that is a surface, in the order of its values; without coordinates.
trovdi::DISurfaceGeometry readCgnsSurface(const CgnsFile&, const CgnsZone&);

} // namespace yol
