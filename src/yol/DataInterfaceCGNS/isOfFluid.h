#pragma once

#include <string>

namespace yol {

// Whether a field's name tells what fluids have and solids can't or needn't have: velocities and pressures, also of one
// phase, species, and what else a flow carries along. False for heat and what it brings about, stresses and electric
// quantities, of which a solid may well have 0, and for names that tell nothing.
bool isOfFluid(const std::string& field);

} // namespace yol
