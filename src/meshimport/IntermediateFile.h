#pragma once

#include "meshimport/SourceMesh.h"

namespace meshimport {

// Makes the topology of a mesh and writes both as the converter reads them, in place of any file of that name.
void writeIntermediateFile(const std::string& path, SourceMesh mesh, bool printsCounts);

// Throws unless `source` is a file, and another one than `target`.
void checkFiles(const std::string& source, const std::string& target);

} // namespace meshimport
