#pragma once

#include "yol/DataInterfaceCGNS/CgnsZone.h"

namespace yol {

// A patch that lists vertices, or elements as if they were vertices, gets the faces that sections have there. `first`
// is the section of its name. Mesh tools put further faces into others, by their shapes or by parts.
void takeFacesBetween(const CgnsFile&, const CgnsZone&, const CgnsSection& first, CgnsZone::Patch&);

} // namespace yol
