#pragma once

#include "yol/Geometry/SlopesOnFaces.h"

namespace yol {

// The corners of each face share its force evenly, as it is known for the whole face. Afterwards each bears what
// presses there: the pressure goes on to the corners, as far as it meets that of the faces beside. What a face bears
// stays the same. `areas` and `forces` are those of all corners, one face after the other.
void shareByPressure(const FacesOfSurface& surface, const SlopesOnFaces& slopes, const TripletYOLVector& areas,
                     TripletYOLVector& forces);

} // namespace yol
