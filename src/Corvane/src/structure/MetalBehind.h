#pragma once

#include "yol/DataHandling/FloatYOLVector.h"

#include <functional>

namespace yol {

class Geometry;

// The temperatures at the vertices of a wall, as a structural solver finds them on its own surface: where metal lies
// behind the wall of a fluid, those of the metal. The fluid's may be that of a coat, or of the cells beside the wall.
FloatYOLVectorConcrete takeTemperaturesOfMetal(Geometry& wall);

// Those that the fluid touches: its own where the results have them at the wall, else the same.
FloatYOLVectorConcrete takeTemperaturesUnderFilm(Geometry& wall);

// At which temperature the solver held a wall of a fluid, where the results have no more than that of the cells beside
// it. UNDEFINED elsewhere.
FloatYOLVectorConcrete takeGivenTemperatures(Geometry& wall);

// Whether nothing but these cells tells the temperature at a wall, though it must clearly be another.
bool isToldByCells(Geometry& wall);

// The heat of a wall, or what tells its film: take(part) gives it at the vertices, or throws data::invalid where there
// is none. Solvers write it into the cells of the fluid, and 0 or nothing into the metal behind, which takes that of
// the fluid's side.
using WallValues = std::function<FloatYOLVectorConcrete(Geometry& part)>;
FloatYOLVectorConcrete takeFromFluid(Geometry& wall, const WallValues& take);

} // namespace yol
