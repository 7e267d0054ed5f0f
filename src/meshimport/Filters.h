#pragma once

#include "meshimport/SourceMesh.h"

namespace yol {
class CgnsFile;
struct CgnsNode;
} // namespace yol

// One function for each format. They throw what is wrong with a file, and where.
namespace meshimport {

// Zones become volumes, boundary conditions named faces and families groups. Without a base all bases are read.
SourceMesh readCgns(const yol::CgnsFile& file, const yol::CgnsNode* base = nullptr);
// The base that the option "-model N" names, counted from 0; it leaves the list. Null without that option.
const yol::CgnsNode* takeModel(const yol::CgnsFile& file, std::vector<std::string>& options);

// A definition or results file of the solver. The converter calls a mesh `assemblyName` of its own accord.
SourceMesh readDef(const std::string& path, const std::string& assemblyName);

} // namespace meshimport
