#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/DataInterfaceTROV/OpenCase.h"

namespace yol {

// The vertices of a domain as they stand at a timestep, in base units.
std::vector<float> readVertices(const OpenCase&, const OpenCase::DomainPlace&, int timestep);

// The whole mesh of a domain. Proves that every vertex, element and face number in it is in range: who takes the record
// can index with them.
trovdi::DIDomainGeometry readMesh(const OpenCase&, const OpenCase::DomainPlace&, int timestep);

} // namespace yol
