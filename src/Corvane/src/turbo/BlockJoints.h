#pragma once

#include "yol/CoordTransform/Outline.h"

#include <array>
#include <set>
#include <utility>
#include <vector>

namespace yol {

class CTransformImp_XYZ2ART;
class DomainGeometry;
class TROVDIImp;

// Where blocks of a fluid touch, their surfaces meet at the rim of the joint. Either the walls run on from one block to
// the other, and the joint is a cut through one flow path. Or it lies flush in the wall of one of them: then it is a
// hole, a slot or a gap through which cooling air, bleed or leakage passes. Where it is flush with an edge, as holes
// behind a blunt blade are, it looks like both: then it is a cut unless the main flow can't pass what lies behind it.
struct BlockJoints {
    using Pairs = std::set<std::pair<size_t, size_t>>; // positions of the meshes, the lower one first
    using Ends = std::array<MeridionalPoint, 2>;       // of an opening, as the meridional plane shows it

    Pairs cuts;     // also where nothing tells which it is
    Pairs openings; // that are no cuts elsewhere
    std::vector<Ends> endsOfOpenings;

    static BlockJoints find(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                            const CTransformImp_XYZ2ART& axis);
};

} // namespace yol
