#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"

namespace yol {

// Where cells are refined, some files leave out of the large cells' faces the vertices that smaller neighbours have on
// the edges between. Polyhedra get them here, so that each is closed, and what is cut or summed up has no gaps. Faces
// keep their numbers. To be called when the patches have been found, which files name by the vertices they tell.
void addHangingVertices(trovdi::DIDomainGeometry&);

} // namespace yol
