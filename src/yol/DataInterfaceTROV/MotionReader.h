#pragma once

#include "yol/DataInterfaceBase/DIMotionInfo.h"
#include "yol/DataInterfaceTROV/ExpressionList.h"
#include "yol/DataInterfaceTROV/OpenCase.h"

namespace yol {

// How domains and surfaces stand and move.

// The transformation stored for a domain ("ZN1") or surface ("SF1") at a timestep; flags 0 when there is none.
trovdi::DITransformInfo readTransform(const OpenCase&, const std::string& where, int timestep);

// Domains that turn with time have their angle (radians) stored for every timestep.
bool hasAngles(const OpenCase&, const OpenCase::DomainPlace&);
float angleAt(const OpenCase&, const OpenCase::DomainPlace&, int timestep);

trovdi::DIRotationAxis rotationAxis(const OpenCase&, const OpenCase::DomainPlace&, const ExpressionList&);
trovdi::DIFrameMotion frameMotion(const OpenCase&, const OpenCase::DomainPlace&, const ExpressionList&);

} // namespace yol
