#pragma once

#include "Corvane/src/store/CaseObjects.h"

namespace yol {

struct ParameterFacets;

// The value of a parameter at a fraction of the way from one keyframe to the next. Numbers move evenly, directions and
// rotations turn. Texts, choices and expressions keep the earlier value. Throws internal::error for lists that don't
// pair.
std::string interpolateValue(const ParameterFacets& parameter, const std::string& earlier, const std::string& later,
                             float fraction);

// By a "Timestep Interpolation Method". -1 stands for the last one, also in the result.
int interpolateTimestep(const CaseObjects::Timesteps& timesteps, const std::string& method, int earlier, int later,
                        float fraction);

// Gives planes by point and normal and cameras by a quaternion, in which forms any two can be interpolated. Planes that
// are given alike stay as they are, and so do those of which one has an expression for its place.
void normalise(const std::string& type, ParamMap& one, ParamMap& other);

} // namespace yol
