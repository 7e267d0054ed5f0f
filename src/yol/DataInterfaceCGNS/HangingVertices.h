#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"

namespace yol {

// Where cells are refined, some files leave out of the large cells' faces the vertices that smaller neighbours have on
// the edges between. Polyhedra get them here, so that each is closed, and what is cut or summed up has no gaps. Then
// their faces are turned outwards. To be called when the patches have been found: files name these by the vertices that
// they tell. Faces keep their numbers.
void closePolyhedra(trovdi::DIDomainGeometry&);

} // namespace yol
