#pragma once

#include "io/DataSetWriter.h"
#include "io/samples/Topology.h"

namespace resultswriter {

// Writes everything that a definition file holds: regions, meshes, interfaces and physics. The model must be in file
// order (sortForFile).
void writeDefinition(solverfile::DataSetWriter& file, const Model& model);

// Only the names and sizes of the domains, for the files of single timesteps.
void writeDomainList(solverfile::DataSetWriter& file, const Model& model);

std::string zoneTag(size_t zoneIndex);

} // namespace resultswriter
