#pragma once

#include "Corvane/src/gradients/GradientTask.h"

namespace yol {

// Goes on with gradients to the sides of each domain, and where joints reach these, of all domains together.
void extendTogether(const GradientTask& task, std::vector<TripletYOLVector>& gradients);
// The same for one of several variables, all of which have values at the vertices of each domain.
void extendTogether(const std::vector<const FloatYOLVector*>& atVertices, const std::vector<DomainGeometry*>& meshes,
                    const GradientJoints& joints, std::vector<TripletYOLVector>& gradients);

} // namespace yol
