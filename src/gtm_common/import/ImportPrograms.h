#pragma once

#include "gtm_common/import/Import.h"

// The programs that read what the converter doesn't. Each writes an intermediate file, and tells of warnings and errors
// in blocks of its output.
namespace gtm {

class ImportedMesh;

// The request's type names the filter.
void importUsingPandrel(ImportedMesh& mesh, const ImportRequest& request);

// One model of a simulation database, which the options choose with "-model".
void importFromWQDB(ImportedMesh& mesh, const ImportRequest& request);
int countModelsOfWQDB(const std::string& fileName);

} // namespace gtm
