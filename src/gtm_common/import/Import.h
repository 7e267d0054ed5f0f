#pragma once

#include "gtm_common/model/Repository.h"

namespace gtm {

struct ImportRequest {
    // "GTM" another database, "GTM_DIRECT" a definition or results file, "GTM_INTERMEDIATE" an intermediate file,
    // "GTM_WQDB" a simulation database; any other names the filter of an import program.
    std::string type;
    std::string fileName;
    std::string genericOptions = {};                                      // for the import program
    std::string specificOptions = {};                                     // for its filter
    std::string units = "m";                                              // of coordinates that have none
    std::vector<std::pair<std::string, std::string>> auxiliaryFiles = {}; // for the filter: an option and a name each
    std::optional<std::string> workingDirectory = {};
};

// Adds a mesh to the model, and returns its assemblies. After a failure the model is as before.
std::vector<Assembly*> importMesh(Repository& repository, const ImportRequest& request);

} // namespace gtm
