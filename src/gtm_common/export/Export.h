#pragma once

#include "gtm_common/mesh/Graph.h"
#include "gtm_common/model/Model.h"

namespace gtm {

struct ExportRequest {
    std::string fileName;
    // The lines of the physics. Without them the file can be looked at, but not run.
    std::optional<Names> commands = {};
    // A data file that has those lines; its other data sets are kept too.
    std::string auxiliaryFile = {};
    std::string units = "m";       // of a file without physics
    std::string databaseName = {}; // noted in the file
    NodeOrdering ordering = {};
    bool simplifies = false; // each boundary's surfaces become as few as can be, in this file only
};

// Takes what the objects NODE ORDERING and TOPOLOGY SIMPLIFICATION of a text ask for.
void readControlText(const std::string& text, ExportRequest& request);

// After a failure any file of that name is as before. The model is in any case.
void writeDefFile(Model& model, const ExportRequest& request);

} // namespace gtm
