#pragma once

#include "gtm_common/database/DefFile.h"

namespace gtm {

// Adds the wanted data sets of an auxiliary file to a file whose mesh has been written. Values at vertices, edges,
// elements and faces go to the new numbers of those. When they can't, as on another mesh, all results are left out
// with a warning.
void copyAuxiliaryData(const std::string& path, const std::function<bool(const DataSetName&)>& isWanted,
                       NewDefFile& file);

} // namespace gtm
