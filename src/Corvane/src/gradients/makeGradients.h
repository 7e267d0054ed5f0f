#pragma once

#include "Corvane/src/gradients/GradientsOfHeat.h"

namespace yol {

// The gradients of a variable in those domains that need them and have it.
Gradients makeGradients(const std::string& variable, const std::vector<DomainGeometry*>& meshes,
                        const std::vector<bool>& isNeeded, TROVDIImp& results);

// Those of three variables that have values at the vertices of all domains, and nothing but places in common with heat:
// such as the components of a velocity. They take little more time than one of them.
std::array<std::vector<TripletYOLVector>, 3> makeThreeGradients(const std::array<std::string, 3>& variables,
                                                                const std::vector<DomainGeometry*>& meshes,
                                                                TROVDIImp& results);

} // namespace yol
