#pragma once

#include "yol/DataInterfaceBase/FileUnits.h"
#include "yol/DataInterfaceCGNS/CgnsFile.h"

namespace yol {

// Of mass, length, time, temperature and angle, as FileUnits calls them; empty where a file doesn't tell.
using CgnsUnits = std::vector<std::string>;

// An array and the nodes that it stands in, the innermost first: whatever one of them says counts before what those
// around it say. Null for none.
using CgnsPlaces = std::vector<const CgnsNode*>;

CgnsUnits readCgnsUnits(const CgnsFile&, const CgnsPlaces&);

// True for data that the file calls normalised or dimensionless, and doesn't tell how to make physical values of.
bool isDimensionless(const CgnsFile&, const CgnsPlaces&);

// Makes physical values of normalised ones, where the file tells how.
FileUnits::Conversion readNormalisation(const CgnsFile&, const CgnsPlaces&);

} // namespace yol
