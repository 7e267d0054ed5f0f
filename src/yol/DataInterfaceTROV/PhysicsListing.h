#pragma once

#include "yol/DataInterfaceTROV/OpenCase.h"

#include <string>
#include <utility>
#include <vector>

namespace yol {

// The physical models and settings of a run as pairs of keyword and value, blocks closed by END, for the tables of a
// report: CONFIGURATION COUNT, then a CONFIGURATION block for each with its DOMAIN, DOMAIN INTERFACE or BOUNDARY
// blocks.
using PhysicsListing = std::vector<std::pair<std::string, std::string>>;

PhysicsListing listDomainPhysics(const OpenCase&);
PhysicsListing listBoundaryPhysics(const OpenCase&);

} // namespace yol
