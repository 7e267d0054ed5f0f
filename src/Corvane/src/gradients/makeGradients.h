#pragma once

#include "Corvane/src/gradients/GradientsOfHeat.h"

namespace yol {

// The gradients of a variable in those domains that need them and have it. docs/developers.md tells the steps.
Gradients makeGradients(const std::string& variable, const std::vector<DomainGeometry*>& meshes,
                        const GradientTask::Given& given, TROVDIImp& results);

// Those of a velocity's components, where all domains have values at the vertices: the first steps, as no balance
// corrects them. Three take little more time than one.
std::array<Gradients, 3> makeThreeGradients(const std::array<std::string, 3>& variables,
                                            const std::vector<DomainGeometry*>& meshes, TROVDIImp& results);

} // namespace yol
