#pragma once

#include "yol/CoordTransform/Outline.h"

#include <vector>

namespace yol {

class CTransformImp_XYZ2ART;
class Geometry;

// The curves that hub, shroud, inlet and outlet of a component draw in the meridional plane. They run in either
// direction, may reach beyond their neighbours, and are empty when nothing was found.
using MeridionalCurve = std::vector<MeridionalPoint>;

// Pieces are joined at their nearest ends.
MeridionalCurve makeOutlineOfLines(const std::vector<const Geometry*>& lines, const CTransformImp_XYZ2ART& converter);

// Along the edges that regions of a domain share with its periodic side; where a blade stands in the way, the curve
// follows the other vertices of the regions. Without a periodic side along the whole of the regions, which may then lie
// in several domains. An inlet or outlet is given its walls, hub and shroud: a slot in one of them is no part of it,
// and slots alone give none.
MeridionalCurve makeOutlineOfRegions(const std::vector<const Geometry*>& regions,
                                     const std::vector<const Geometry*>& periodic,
                                     const CTransformImp_XYZ2ART& converter, const std::vector<Outline>& walls = {});

} // namespace yol
