#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"

namespace yol {

class DomainGeometry;

// What a file says of vertices that no element has belongs to nothing: it becomes undefined.
void forgetLooseValues(trovdi::DIFieldData& field, const DomainGeometry& mesh);
// The domain doesn't reach to such vertices, as the centres of arcs that a mesh tool has left: those outside the box
// around all others come to its side.
void drawInLooseVertices(TripletYOLVector& vertices, const DomainGeometry& mesh);

} // namespace yol
